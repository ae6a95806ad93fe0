#include "shell/Restore.h"

#include "gl/GLArchive.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/data/Files.h"
#include "shared/data/Layouts.h"
#include "shell/Backup.h"
#include "shell/BackupFile.h"
#include "shell/Opening.h"
#include <QDir>
#include <QRegularExpression>

namespace {

// A restore goes through folders beside the company: the backup is unpacked and tested in the first, whose renaming to
// the second is the moment from which it holds. Without the company's file the second means nothing.
QString RestorePath(const char* stage) {
    return QStringLiteral("%1/TW%2.%3")
        .arg(Session().DataPath)
        .arg(Session().Company, 3, 10, QLatin1Char('0'))
        .arg(QLatin1String(stage));
}
QString UnpackedFolder() {
    return RestorePath("unpacked");
}
QString AcceptedFolder() {
    return RestorePath("restore");
}

QString AcceptedBooks() {
    return AcceptedFolder() + u'/' + CompanyFileName();
}

void Delete(const QString& file) {
    if (QFileInfo(file).isFile() && !QFile::remove(file))
        throw Failure{QStringLiteral("%1 cannot be deleted.").arg(Shown(file))};
}

QString OwnerOf(const QString& books) {
    static const QRegularExpression form(QStringLiteral("^TW0*(\\d+)\\.MDB$"),
                                         QRegularExpression::CaseInsensitiveOption);
    const QString number = form.match(books).captured(1);
    return number.isEmpty() ? QString()
                            : QStringLiteral("  It belongs to a company with number %1.").arg(number);
}

void Unpack(const QString& file, const QString& folder) {
    const QString company = CompanyFileName();
    ReadArchive(file, [&](const QString& name, const std::function<QByteArray()>& next) {
        const bool isCompany = name.compare(company, Qt::CaseInsensitive) == 0;
        const QDate month = MonthOfArchive(name);
        if (!isCompany && !month.isValid())
            throw Failure{QStringLiteral("%1 is not a backup of company %2: it holds \"%3\".%4")
                              .arg(Shown(file))
                              .arg(Session().Company)
                              .arg(name, OwnerOf(name))};
        QFile unpacked(folder + u'/' + (isCompany ? company : GLArchiveFileName(month, false)));
        if (!unpacked.open(QFile::WriteOnly | QFile::NewOnly))
            throw Failure{QStringLiteral("%1 cannot be written.").arg(Shown(unpacked.fileName()))};
        bool isWritten = true;
        for (QByteArray block = next(); isWritten && !block.isEmpty(); block = next())
            isWritten = unpacked.write(block) == block.size();
        if (!isWritten || !ReachesDisk(unpacked)) // a full server may only tell it then
            throw Failure{QStringLiteral("There is not enough space on the disk to unpack the backup.")};
    });
    if (!QFileInfo::exists(folder + u'/' + company))
        throw Failure{QStringLiteral("The backup %1 holds no company database.").arg(Shown(file))};
}

// Lets only sound files with our own tables pass, and brings them to the present layout. A month that was
// already without its table when the backup was made stays as an empty file; gives the names of these.
QStringList Test(const QString& folder) {
    QStringList emptied;
    for (const QString& name : QDir(folder).entryList(QDir::Files)) {
        const bool isCompany = name == CompanyFileName();
        Database unpacked(folder + u'/' + name);
        const Value foreign = unpacked.QueryValue(
            QStringLiteral("SELECT name FROM sqlite_master WHERE type IN ('trigger', 'view')"));
        if (!foreign.IsNull() || !unpacked.IsSound() ||
            (isCompany && !unpacked.HasTable(QStringLiteral("Control Information"))))
            throw Failure{QStringLiteral("\"%1\" in the backup is damaged or holds no books.").arg(name)};
        if (!isCompany && !unpacked.HasTable(QStringLiteral("GL Postings"))) {
            unpacked.Close();
            QFile::resize(folder + u'/' + name, 0);
            emptied << name;
            continue;
        }
        const LayoutSet& layout = isCompany ? CompanyLayout() : ArchiveLayout();
        if (!layout.Matches(unpacked)) layout.Upgrade(unpacked);
    }
    return emptied;
}

// Makes the unpacked books those of this company, and gives their name. When the present ones no longer tell where its
// archives lie, the backup does, if there are some.
QString Adopt(const QString& folder, const std::optional<QString>& archives) {
    Database company(folder + u'/' + CompanyFileName());
    Transaction transaction(company);
    clsControlInfo information(company);
    if (!information.Read()) throw Failure{QStringLiteral("The backup holds no Control Information.")};
    information.CompanyNumber = short(Session().Company); // the file may have been copied to this number
    const QString path = archives.value_or(information.ArchiveDataPath()), there = ResolveDataPath(path);
    const bool holds = archives ? QFileInfo(there).isDir() : !MonthArchives(there).isEmpty();
    information.ArchiveDataPath = holds ? path : QString();
    information.SaveMoved();
    transaction.Commit();
    return information.CompanyName();
}

QString PlanFile(const QString& folder) {
    return folder + QStringLiteral("/plan");
}

// What a restore goes by: the time in the names of what it replaces, the open month, the folder of the archives, and
// those that were there before. An older version has left no plan.
QStringList PlanOf(const QString& folder) {
    if (const QStringList plan = ReadLines(PlanFile(folder)); !plan.isEmpty()) return plan;
    const QString books = folder + u'/' + CompanyFileName();
    const Values information =
        Database(books, Database::ReadOnly)
            .Query(QStringLiteral(R"(SELECT "Currently open year", "Currently open month", )"
                                  R"("Archive data path" FROM "Control Information")"))[0];
    const QDate openMonth(int(information[0].ToInt()), int(information[1].ToInt()), 1);
    const QString archives = information[2].ToText();
    return QStringList{QFileInfo(books).lastModified().toString(Qt::ISODateWithMs),
                       openMonth.toString(Qt::ISODate), archives} +
           MonthArchives(ResolveDataPath(archives));
}

// The restore whose backup lies in a folder, with a plan by which another program can finish or undo it after a crash.
class Restoration {
public:
    explicit Restoration(const QString& folder) : folder(folder) {
        const QStringList plan = PlanOf(folder);
        time = QDateTime::fromString(plan.value(0), Qt::ISODateWithMs);
        openMonth = QDate::fromString(plan.value(1), Qt::ISODate);
        archives = ResolveDataPath(plan.value(2));
        present = plan.mid(3);
    }
    QString KeptCompany() const { return Kept(CompanyDatabasePath()); }

    void Note(const QString& backup) const {
        NoteRestore(TimeMade(backup), openMonth,
                    QFileInfo(KeptCompany()).completeBaseName().section(u'-', 2));
    }

    void PutInPlace() const {
        WriteNamesThrough(Session().DataPath);
        RequireArchives();
        const QStringList months = MonthArchives(folder);
        for (const QString& month : months)
            if (QFileInfo(folder + u'/' + month).size() > 0)
                ReplaceDatabase(folder + u'/' + month, Archive(month), Kept(Archive(month)));
        // Months that were opened after the backup will be processed again.
        for (const QString& month : MonthArchives(archives))
            if (openMonth.isValid() && MonthOfArchive(month) >= openMonth &&
                !months.contains(month, Qt::CaseInsensitive))
                SetDatabaseAside(Archive(month), Kept(Archive(month)));
        WriteNamesThrough(archives);
        // Nothing is replaced then, but the next backups must know of this restore.
        if (QFile missing(Missing()); !QFileInfo::exists(CompanyDatabasePath()))
            missing.open(QFile::WriteOnly);
        ReplaceDatabase(folder + u'/' + CompanyFileName(), CompanyDatabasePath(), KeptCompany());
    }

    void TakeBack() const {
        RequireArchives();
        for (const QString& month : present + MonthArchives(folder)) {
            PutBack(Kept(Archive(month)), Archive(month));
            if (!present.contains(month, Qt::CaseInsensitive)) Delete(Archive(month));
        }
        WriteNamesThrough(archives);
        PutBack(KeptCompany(), CompanyDatabasePath());
        QFile::remove(Missing());
    }

private:
    QString Archive(const QString& month) const { return archives + u'/' + month; }
    QString Kept(const QString& path) const { return KeptName(path, "replaced", time); }
    QString Missing() const { return KeptName(CompanyDatabasePath(), "missing", time); }
    void RequireArchives() const {
        const QDir there(archives); // without the disk or share that belongs there it may be an empty folder
        if (!there.exists() || (there.isEmpty() && !present.isEmpty()))
            throw Failure{QStringLiteral("The archive folder %1 cannot be reached.  Connect it, or log in on "
                                         "a computer that reaches it.  If it is lost, restore once more.")
                              .arg(Shown(archives))};
    }

    QString folder, archives;
    QDateTime time;
    QDate openMonth;
    QStringList present; // the archives that were there before
};

// Puts the accepted backup in place, or everything back when that fails.
void FinishAccepted() {
    if (QFileInfo::exists(AcceptedBooks())) {
        const Restoration restoration(AcceptedFolder());
        try {
            restoration.PutInPlace();
        } catch (const DatabaseError&) {
            restoration.TakeBack();
            AbandonRestore();
            throw;
        }
    }
    AbandonRestore();
}

QString ReasonOfFailedRestore(const std::function<void()>& restore) {
    const QString reason = ReasonOfFailure(restore);
    if (reason.isEmpty()) return {};
    return QFileInfo::exists(AcceptedFolder())
               ? QStringLiteral("The restore is not finished.  The next log-in will continue it.\n\n") +
                     reason
               : reason + QStringLiteral("\n\nThe books are as they were.");
}

} // namespace

std::optional<QString> ArchivePath() {
    try {
        const Value path =
            Database(CompanyDatabasePath(), Database::ReadOnly)
                .QueryValue(QStringLiteral(R"(SELECT "Archive data path" FROM "Control Information")"));
        if (path.IsNull()) return {}; // a repair has lost it
        return path.ToText();
    } catch (const DatabaseError& problem) {
        if (problem.IsBusy()) throw;
        return {};
    }
}

QString RestoreBackup(const QString& file, QString* replaced) {
    const QString failure = ReasonOfFailedRestore([&] {
        const FileReplacement replacement(ReplacementLock());
        const QString unpacked = UnpackedFolder();
        const std::optional<QString> archives = ArchivePath();
        QDir(unpacked).removeRecursively();
        if (!MakeSharedFolder(unpacked))
            throw Failure{QStringLiteral("%1 cannot be written.").arg(Shown(unpacked))};
        QString name;
        QStringList emptied;
        {
            Progress progress(QStringLiteral("Testing %1").arg(Shown(file)), 2);
            Unpack(FindFile(file), unpacked);
            progress.Advance();
            emptied = Test(unpacked);
            name = Adopt(unpacked, archives);
            progress.Advance();
        }
        if (!IsMeant(name, file, "Restore it anyway?"))
            throw Failure{QStringLiteral("The backup was not restored.")};
        if (const QStringList others = OthersAtWork(); !others.isEmpty())
            throw Failure{
                QStringLiteral("%1 must exit the company first.").arg(others.join(QStringLiteral(", ")))};
        if (!WriteLines(PlanFile(unpacked), PlanOf(unpacked)))
            throw Failure{QStringLiteral("%1 cannot be written.").arg(Shown(unpacked))};
        for (const QString& part : QDir(unpacked).entryList(QDir::Files))
            WriteThrough(unpacked + u'/' + part);

        Progress progress(QStringLiteral("Restoring %1").arg(Shown(file)), 1);
        CompanyDatabase().Close();
        AbandonRestore();
        const Restoration restoration(unpacked);
        restoration.Note(FindFile(file));
        Rename(unpacked, AcceptedFolder());
        FinishAccepted();
        if (const QString kept = restoration.KeptCompany(); replaced && QFileInfo::exists(kept))
            *replaced = kept;
        progress.Advance();
        if (!emptied.isEmpty())
            AppMsgBox(QStringLiteral("These month archives are damaged in the backup.  They stay as they are "
                                     "now: %1")
                          .arg(emptied.join(QStringLiteral(", "))),
                      ExclamationIcon);
    });
    if (!failure.isEmpty()) QDir(UnpackedFolder()).removeRecursively();
    return failure;
}

QString FinishRestore() {
    LookAnew(Session().DataPath);
    // Whoever has restored or repaired the books here may be doing so now, and nobody works in them before the end.
    if (!QFileInfo::exists(UnpackedFolder()) && !QFileInfo::exists(AcceptedFolder()) &&
        !QFileInfo(ReplacementLock()).isWritable())
        return {};
    std::optional<FileReplacement> replacement;
    try {
        replacement.emplace(ReplacementLock());
    } catch (const DatabaseError& problem) {
        if (!problem.IsBusy()) throw;
        throw DatabaseError(problem.Code(),
                            QStringLiteral("The company's data is being restored or repaired.  "
                                           "Please try again later."));
    }
    FinishMove(CompanyDatabasePath());
    QDir(UnpackedFolder()).removeRecursively();
    const QString failure = ReasonOfFailedRestore(FinishAccepted);
    if (QFileInfo::exists(AcceptedFolder())) return failure;
    if (!failure.isEmpty()) AppMsgBox(failure, ExclamationIcon, QStringLiteral("Restore"));
    return {};
}

void AbandonRestore() {
    Delete(AcceptedBooks());
    QDir(AcceptedFolder()).removeRecursively();
}

QString ReplacementLock() {
    return RestorePath("replacement");
}
