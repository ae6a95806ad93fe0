#include "gl/MergeArchives.h"

#include "gl/GLArchive.h"
#include "gl/clsGLAccount.h"
#include "gl/clsGLPosting.h"
#include "shared/Messages.h"
#include "shared/clsControlInfo.h"
#include "shared/data/Layouts.h"
#include <QDir>
#include <filesystem>

namespace {

namespace fs = std::filesystem;

fs::path Path(const QString& name) {
    return fs::path(name.toStdU16String());
}
// Whether both are one file, even when its folder is reached by two names, as a network drive is.
bool IsSame(const QString& one, const QString& other) {
    std::error_code problem;
    return fs::equivalent(Path(one), Path(other), problem);
}

// What another file holds and the archive lacks, of two attached databases. Postings are the same when all their fields are,
// but for the mark of the bank reconciliation. Two checks of one run may leave two that are the same, so these are counted.
QString Lacking(const clsGLPosting& posting, const char* other, const char* archive) {
    QStringList values;
    for (const FieldBase* field : posting.Fields())
        if (!field->IsAutoNumber() && field != &posting.Cleared)
            values << QStringLiteral(R"(ifnull("%1", ''))").arg(QString::fromLatin1(field->Name()));
    const QString content = values.join(u',');
    const auto numbered = [&content](const char* schema, const QString& columns) {
        return QStringLiteral(R"(SELECT %1, row_number() OVER (PARTITION BY %2) AS Nth )"
                              R"(FROM %3."GL Postings")")
            .arg(columns, content, QLatin1String(schema));
    };
    return QStringLiteral("FROM (%1) WHERE (%2, Nth) NOT IN (%3)")
        .arg(numbered(other, QStringLiteral("*")), content, numbered(archive, content));
}

// Adds the postings of the attached source that the archive doesn't hold already.
void AddFromSource(Database& archive) {
    const clsGLPosting posting(archive);
    archive.Execute(QStringLiteral(R"(INSERT INTO main."GL Postings"(%1) SELECT %1 %2 ORDER BY Key)")
                        .arg(posting.ColumnList(), Lacking(posting, "source", "main")));
}

bool Merge(Database& primary, const QString& file, const QString& title) {
    try {
        {
            Database source(file);
            if (!source.HasTable(QStringLiteral("GL Postings")))
                throw DatabaseError(0, QStringLiteral("%1 is not a General Ledger archive.")
                                           .arg(QDir::toNativeSeparators(file)));
            CheckArchiveVersion(source);
        }
        primary.Attach(file, "source");
    } catch (const DatabaseError& problem) {
        AppMsgBox(problem.Text(), ExclamationIcon, title);
        return false;
    }
    const bool merged = RunInTransaction(primary, title, [&] { AddFromSource(primary); });
    primary.Detach("source");
    return merged;
}

} // namespace

QList<QDate> MonthsWithArchive() {
    ControlInfo().Read();
    QList<QDate> months;
    for (int back = 0; back < clsGLAccount::MonthsKept; ++back) {
        const QDate month = ControlInfo().EarliestGLPostingDate().addMonths(-back);
        if (QFileInfo::exists(FindFile(GLArchiveFileName(month, true)))) months << month;
    }
    return months;
}

ArchiveSearch FindArchiveCopies(const QDate& month, const QStringList& folders) {
    const QString name = GLArchiveFileName(month, false);
    const QString archives = QFileInfo(GLArchiveFileName(month, true)).path();
    // Nobody keeps files in what the system only shows as folders.
    static const QStringList unreal{QStringLiteral("/proc"), QStringLiteral("/sys"), QStringLiteral("/dev")};
    ArchiveSearch search;
    QStringList waiting = folders;
    Progress progress(QStringLiteral("Searching for General Ledger archives. . ."), 0, true);
    while (!waiting.isEmpty()) {
        const QString folder = waiting.takeLast();
        progress.Reached(QDir::toNativeSeparators(folder));
        if (!progress.Advance()) return {{}, true};
        for (const QFileInfo& entry :
             QDir(folder).entryInfoList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot)) {
            if (entry.isDir()) {
                if (!entry.isSymLink() && !unreal.contains(entry.filePath())) waiting << entry.filePath();
            } else if (entry.fileName().compare(name, Qt::CaseInsensitive) == 0 &&
                       !IsSame(entry.path(), archives) && !search.Found.contains(entry.filePath())) {
                search.Found << entry.filePath();
            }
        }
    }
    search.Found.sort();
    return search;
}

QStringList MergeArchives(const QDate& month, const QStringList& files, const QString& title) {
    const QString path = FindFile(GLArchiveFileName(month, true));
    QStringList renamed;
    Database primary;
    try {
        primary.Open(path);
        CheckArchiveVersion(primary);
    } catch (const DatabaseError& problem) {
        AppMsgBox(problem.Text(), ExclamationIcon, title);
        return renamed;
    }
    Progress progress(QStringLiteral("Copying . . ."), int(files.size()));
    for (const QString& file : files) {
        progress.Reached(QStringLiteral("Copying ") + QDir::toNativeSeparators(file));
        if (!IsSame(file, path) && Merge(primary, file, title)) {
            const QString done = file.chopped(3) + QStringLiteral("GL");
            std::error_code problem;
            fs::rename(Path(file), Path(done), problem); // in place of an older one
            if (problem)
                AppMsgBox(
                    QStringLiteral("The postings of %1 were copied, but the file could not be renamed.\n%2")
                        .arg(QDir::toNativeSeparators(file), QString::fromStdString(problem.message())),
                    ExclamationIcon, title);
            else
                renamed << done;
        }
        progress.Advance();
    }
    return renamed;
}

bool HasPostingsOf(const QString& file, const QString& archive) {
    Database other(file);
    CheckArchiveVersion(other);
    other.Attach(archive, "archive");
    return other
        .QueryValue(
            QStringLiteral("SELECT 1 %1 LIMIT 1").arg(Lacking(clsGLPosting(other), "main", "archive")))
        .IsNull();
}

void AddPostings(const QString& file, const QString& archive) {
    Database primary(archive);
    primary.Attach(file, "source");
    AddFromSource(primary);
}
