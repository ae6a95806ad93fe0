#include "shell/BackupFile.h"

#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/data/Files.h"
#include <QDir>
#include <QTemporaryDir>
#include <quazip/quazip.h>
#include <quazip/quazipfile.h>
#include <sqlite3.h>

namespace {

void AddToArchive(QuaZip& archive, const QString& path, const QString& comment) {
    QFile source(path);
    const QString name = QFileInfo(path).fileName();
    QuaZipNewInfo information(name, path);
    information.comment = comment;
    QuaZipFile entry(&archive);
    if (!source.open(QFile::ReadOnly) ||
        !entry.open(QFile::WriteOnly, information, nullptr, 0, Z_DEFLATED, Z_BEST_SPEED))
        throw Failure{QStringLiteral("%1 cannot be added to the backup.").arg(name)};
    QByteArray block;
    while (!(block = source.read(1 << 20)).isEmpty())
        if (entry.write(block) != block.size())
            throw Failure{QStringLiteral("The backup cannot be written.  The disk may be full.")};
    entry.close();
    if (entry.getZipError() != ZIP_OK || source.error() != QFile::NoError)
        throw Failure{QStringLiteral("The backup cannot be written.  The disk may be full.")};
}

Failure ReadingFailed(const QString& file) {
    if (QFile backup(file); !backup.open(QFile::ReadOnly)) // a stick from another computer, or pulled out
        return Failure{
            QStringLiteral("The backup %1 cannot be read: %2.\n\nIf its drive was removed, please connect it "
                           "again.  If it belongs to another user, please have the administrator give you "
                           "permission to read it.")
                .arg(Shown(file), backup.errorString())};
    return Failure{QStringLiteral("The backup %1 is damaged or not complete.").arg(Shown(file))};
}

// Hands the archive's current file on, which must read it to its end: that proves its check sum.
void ReadEntry(QuaZip& archive, const std::function<void(const NextBlock&)>& take) {
    const auto failed = [&archive] { return ReadingFailed(archive.getZipName()); };
    QuaZipFile entry(&archive);
    if (!entry.open(QFile::ReadOnly)) throw failed();
    take([&] {
        const QByteArray block = entry.read(1 << 20);
        if (entry.getZipError() != UNZ_OK) throw failed();
        return block;
    });
    const bool atEnd = entry.atEnd();
    entry.close();
    if (!atEnd || entry.getZipError() != UNZ_OK) throw failed();
}

bool IsDataFile(const QString& path) {
    QFile file(path);
    return QFileInfo(path).suffix().compare(u"mdb", Qt::CaseInsensitive) == 0 ||
           (file.open(QFile::ReadOnly) && file.read(15) == "SQLite format 3");
}

} // namespace

QString Shown(const QString& path) {
    return QDir::toNativeSeparators(path);
}

QString CompanyFileName() {
    return QFileInfo(CompanyDatabasePath()).fileName();
}

void WriteArchive(const QString& file, const QStringList& files, const QString& comment,
                  const std::function<void(int)>& added) {
    QFile::remove(file);
    QuaZip archive(file);
    archive.setZip64Enabled(true);
    if (!archive.open(QuaZip::mdCreate))
        throw Failure{QStringLiteral("%1 cannot be written.").arg(Shown(file))};
    QFile::setPermissions(file, DataFilePermissions);
    for (int i = 0; i < files.size(); ++i) {
        AddToArchive(archive, files[i], i == 0 ? comment : QString());
        added(i + 1);
    }
    archive.close();
    if (archive.getZipError() != ZIP_OK)
        throw Failure{QStringLiteral("%1 cannot be written.  The disk may be full.").arg(Shown(file))};
    WriteThrough(file);
    ReadArchive(file, [](const QString&, const NextBlock& next) {
        while (!next().isEmpty()) {
        }
    });
}

void ReadArchive(const QString& file, const std::function<void(const QString&, const NextBlock&)>& take) {
    if (IsDataFile(file))
        throw Failure{
            QStringLiteral("%1 is a data file, not a backup.\n\nTo use one that a restore has replaced, see "
                           "\"A restore by mistake\" in the help.")
                .arg(Shown(file))};
    QuaZip archive(file);
    if (!archive.open(QuaZip::mdUnzip)) throw ReadingFailed(file);
    int entries = 0;
    for (bool more = archive.goToFirstFile(); more; more = archive.goToNextFile(), ++entries)
        ReadEntry(archive, [&](const NextBlock& next) { take(archive.getCurrentFileName(), next); });
    if (archive.getZipError() != UNZ_OK || entries == 0 || entries != archive.getEntriesCount())
        throw ReadingFailed(file);
}

QStringList NamesIn(const QString& file) {
    QuaZip archive(file);
    return archive.open(QuaZip::mdUnzip) ? archive.getFileNameList() : QStringList();
}

void Extract(const QString& file, const QString& name, const QString& target) {
    QuaZip archive(file);
    if (!archive.open(QuaZip::mdUnzip) || !archive.setCurrentFile(name, QuaZip::csInsensitive))
        throw ReadingFailed(file);
    const DatabaseError noRoom(
        SQLITE_FULL, QStringLiteral("%1 cannot be written.  The disk may be full.").arg(Shown(target)));
    QFile extracted(target);
    if (!extracted.open(QFile::WriteOnly)) throw noRoom;
    ReadEntry(archive, [&](const NextBlock& next) {
        for (QByteArray block = next(); !block.isEmpty(); block = next())
            if (extracted.write(block) != block.size() || !extracted.flush()) throw noRoom;
    });
}

QStringList CommentOn(const QString& backup) {
    QuaZip archive(backup);
    QuaZipFileInfo64 company;
    if (archive.open(QuaZip::mdUnzip) && archive.setCurrentFile(CompanyFileName(), QuaZip::csInsensitive))
        archive.getCurrentFileInfo(&company);
    return company.comment.split(u'\n');
}

std::optional<QString> CompanyIn(const QString& file) {
    std::optional<QString> name;
    try {
        const QTemporaryDir folder;
        const QString books = folder.filePath(CompanyFileName());
        Extract(file, CompanyFileName(), books);
        name = Database(books, Database::ReadOnly)
                   .QueryValue(QStringLiteral(R"(SELECT "Company name" FROM "Control Information")"))
                   .ToText();
    } catch (const DatabaseError& problem) {
        if (problem.Code() == SQLITE_FULL) throw;
        qWarning("%s", qPrintable(problem.Text()));
    }
    return name;
}

bool IsThisCompany(const std::optional<QString>& name) {
    return name && name->compare(Session().CompanyName, Qt::CaseInsensitive) == 0;
}

bool IsMeant(const QString& company, const QString& file, const char* question) {
    return IsThisCompany(company) ||
           AskCarefully(QStringLiteral("This is a backup of \"%1\", not of \"%2\":\n%3\n\n%4")
                            .arg(company, Session().CompanyName, Shown(file), QLatin1String(question)));
}
