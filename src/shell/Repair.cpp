#include "shell/Repair.h"

#include "gl/GLArchive.h"
#include "gl/MergeArchives.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/data/Files.h"
#include "shared/data/Layouts.h"
#include "shell/Backup.h"
#include "shell/DamagedFile.h"
#include "shell/Restore.h"
#include <QDir>
#include <QFileInfo>
#include <sqlite3.h>

namespace {

QString Quoted(QString name) {
    return u'"' + name.replace(u'"', QStringLiteral("\"\"")) + u'"';
}

struct Copied {
    int Rows = 0;
    bool IsWhole = true; // none is lost
};
Copied CopyRows(DamagedFile& damaged, Database& fresh, const QString& table, const QStringList& columns) {
    QStringList names, places;
    for (const QString& column : columns) {
        names << Quoted(column);
        places << QStringLiteral("?");
    }
    const QString insert = QStringLiteral("INSERT INTO %1(%2) VALUES(%3)")
                               .arg(Quoted(table), names.join(u','), places.join(u','));
    Copied copied;
    const bool isRead = damaged.Read(table, columns, [&](const Values& row) {
        try {
            copied.Rows += fresh.Execute(insert, row);
        } catch (const DatabaseError& problem) {
            if ((problem.Code() & 0xff) != SQLITE_CONSTRAINT) throw; // the disk may be full
            copied.IsWhole = false;
        }
    });
    copied.IsWhole = copied.IsWhole && isRead;
    return copied;
}

// Numbers once given away stay taken, also those of lost rows.
void KeepNumbers(DamagedFile& damaged, Database& fresh) {
    const QString sequence = QStringLiteral("sqlite_sequence");
    damaged.Read(sequence, {QStringLiteral("name"), QStringLiteral("seq")}, [&](const Values& row) {
        const QString table = row[0].ToText();
        const qint64 left =
            fresh.QueryValue(QStringLiteral("SELECT seq FROM sqlite_sequence WHERE name = ?"), {table})
                .ToInt();
        if (row[1].ToInt() <= left || !fresh.HasTable(table)) return;
        fresh.Execute(QStringLiteral("DELETE FROM sqlite_sequence WHERE name = ?"), {table});
        fresh.Execute(QStringLiteral("INSERT INTO sqlite_sequence(name, seq) VALUES(?, ?)"), row);
    });
}

// What an older file lacks begins as after an upgrade: an empty one with its tables is copied into the new one.
void Complete(const QList<std::pair<QString, QStringList>>& known, int number, const QString& rebuilt,
              const LayoutSet& layout) {
    Database older(Database::InMemory(), Database::Create);
    for (const auto& [table, columns] : known)
        older.Execute(QStringLiteral(R"(CREATE TABLE %1("%2"))")
                          .arg(Quoted(table), columns.join(QStringLiteral("\",\""))));
    SetLayoutNumber(older, number);
    older.ExecuteScript(QStringLiteral("PRAGMA foreign_keys = OFF"));
    older.Attach(rebuilt, "rebuilt");
    layout.CopyRows(older, "rebuilt");
}

// Lines of what is lost would come twice, or keep it out, when it is entered again. Payments join an invoice then: the
// foreign keys must be off. Gives the tables that had some.
QStringList DeleteLostLines(Database& books) {
    QStringList tables;
    for (const QString& lines :
         {QStringLiteral("AP Lines"), QStringLiteral("AR InvoiceLines"), QStringLiteral("AR RecurringLines"),
          QStringLiteral("CB Detail"), QStringLiteral("PO Pending Line")})
        if (books.Execute(QStringLiteral(R"(DELETE FROM %1 WHERE rowid IN )"
                                         R"((SELECT "rowid" FROM pragma_foreign_key_check(?)))")
                              .arg(Quoted(lines)),
                          {lines}) > 0)
            tables << lines;
    return tables;
}

// Only rows come out of the damaged file, never its own definitions. Gives the tables that may have lost some.
QStringList Rescue(Database& damaged, Database& fresh, const LayoutSet& layout) {
    fresh.ExecuteScript(QStringLiteral("PRAGMA foreign_keys = OFF"));
    Transaction transaction(fresh);
    layout.CreateTables(fresh);
    try {
        CommonColumns(damaged, fresh, QStringLiteral("main"));
    } catch (const DatabaseError& problem) {
        if (problem.Code() == 0) throw; // it holds what only a newer program can read
    }
    DamagedFile file(damaged, fresh);
    int number = FirstLayout;
    file.Read(LayoutTable, {LayoutColumn}, [&](const Values& row) { number = int(row[0].ToInt()); });
    layout.RefuseNewer(damaged, number);
    const auto tables = CommonColumns(file.Tables(), fresh, QStringLiteral("main"));
    QStringList incomplete;
    Progress progress(QStringLiteral("Reading the damaged data file"), int(tables.size()));
    bool isEmpty = true;
    for (const auto& [table, columns] : tables) {
        progress.Advance();
        if (table == u"Locks") continue; // they have ended
        const Copied copied = CopyRows(file, fresh, table, columns);
        if (!copied.IsWhole) incomplete << table;
        isEmpty = isEmpty && (copied.Rows == 0 || table == u"Control Information");
    }
    if (isEmpty && !incomplete.isEmpty())
        throw DatabaseError(SQLITE_CORRUPT, QStringLiteral("None of its records can be read."));
    KeepNumbers(file, fresh);
    if (&layout == &CompanyLayout())
        for (const QString& lines : DeleteLostLines(fresh))
            if (!incomplete.contains(lines)) incomplete << lines;
    transaction.Commit();
    Complete(tables, number, fresh.FileName(), layout);
    return incomplete;
}

// Which is better, the rebuilt file or the backup, only the user can tell: by what he would have to enter again.
QString TellOfLost(const QStringList& tables) {
    if (tables.isEmpty()) return QStringLiteral("All records could be read.");
    const QList<KnownBackup> backups = KnownBackups();
    return QStringLiteral("Records may be missing in: %1.\n\n").arg(tables.join(QStringLiteral(", "))) +
           (backups.isEmpty()
                ? QStringLiteral(
                      "There is no backup of this company, so please enter again what is missing: ")
                : QStringLiteral(
                      "If you can enter again what came after the latest backup, restore it.  It was "
                      "made on %1.  Otherwise, ")
                      .arg(backups.first().Text())) +
           QStringLiteral("see \"Records are missing after a repair\" in the help.");
}

QString Rebuild(const QString& path) {
    const PassingFile rebuilt(path + QStringLiteral(".new"));
    const QString kept = KeptName(path, "damaged", QDateTime::currentDateTime());
    QStringList incomplete;
    {
        Database damaged(path, Database::Damaged), fresh(rebuilt.Path, Database::Create);
        std::optional<SoleUse> nobodySaves; // what the new file would lack
        try {
            nobodySaves.emplace(damaged);
        } catch (const DatabaseError& problem) {
            if (!problem.IsDamage()) throw; // else nobody can
        }
        incomplete = Rescue(damaged, fresh, CompanyLayout());
        fresh.Close();
        try {
            ReplaceLocked(damaged, rebuilt.Path, kept);
        } catch (const DatabaseError&) { // it can't be read or written everywhere
            TakePlace(rebuilt.Path, path, kept);
        }
    }
    return QStringLiteral(
               "The data file was damaged and has been rebuilt.  %1\n\nThe damaged file is kept as %2.")
        .arg(TellOfLost(incomplete), QDir::toNativeSeparators(kept));
}

QString Compact(const QString& path) {
    const auto size = [&path] { return QLocale::c().formattedDataSize(QFileInfo(path).size()); };
    const QString before = size();
    Database company(path);
    company.ExecuteScript(QStringLiteral("PRAGMA foreign_keys = OFF; REINDEX;"));
    const QStringList lost = DeleteLostLines(company); // which repairs by older versions have left
    company.ExecuteScript(QStringLiteral("VACUUM"));
    company.Close();
    QString report =
        QStringLiteral("The data file has no errors.  It was %1 and is now %2.").arg(before, size());
    if (!lost.isEmpty())
        report += QStringLiteral("\n\nAn earlier repair has lost records.  What was left of them in %1 is "
                                 "deleted, so you can enter them again.")
                      .arg(lost.join(QStringLiteral(", ")));
    return report;
}

// With all postings that can still be read; false: some may be lost.
bool RebuildMonth(const QString& path, const QString& rebuilt) {
    Database fresh(rebuilt, Database::Create);
    try {
        Database damaged(path, Database::Damaged);
        return !Rescue(damaged, fresh, ArchiveLayout()).contains(u"GL Postings");
    } catch (const DatabaseError& problem) {
        if (!problem.IsDamage()) throw;
        ArchiveLayout().CreateTables(fresh); // it is no database at all
        return false;
    }
}

// Tells what was done to month archives that were damaged. Their own postings come first, since a backup lacks what was
// processed later; those that are lost come from there.
void RepairMonths(const QString& folder, MonthsInBackups& backups, QString& report) {
    for (const QString& name : MonthArchives(folder)) {
        const QString path = folder + u'/' + name,
                      kept = KeptName(path, "damaged", QDateTime::currentDateTime());
        if (!IsDamaged(path, "GL Postings", ArchiveLayout())) continue;
        const PassingFile fresh(path + QStringLiteral(".new")), former(path + QStringLiteral(".former"));
        QString done = QStringLiteral("All its postings could be read.");
        if (!RebuildMonth(path, fresh.Path)) {
            const QDateTime made = backups.FetchMonth(name, former.Path);
            if (made.isValid()) AddPostings(former.Path, fresh.Path);
            done =
                made.isValid()
                    ? QStringLiteral("What could not be read was brought back from the backup of %1, without "
                                     "what was processed later.")
                          .arg(made.toString(QStringLiteral("MM/dd/yyyy hh:mm")))
                    : QStringLiteral(
                          "Postings may be missing now, since no backup that can be reached has them.");
        }
        ReplaceDatabase(fresh.Path, path, kept);
        report += QStringLiteral("\n\nThe month archive %1 was damaged.  %2  The damaged file is kept as %3.")
                      .arg(name, done, QDir::toNativeSeparators(kept));
    }
}

// After an older backup was restored, later months will be processed again.
void BringMonthsBack(const QString& folder, MonthsInBackups& backups, QString& report) {
    QDate openMonth;
    bool isProcessed = false;
    {
        Database company(CompanyDatabasePath(), Database::ReadOnly);
        const Rows rows =
            company.Query(QStringLiteral(R"(SELECT "Currently open year", "Currently open month", )"
                                         R"("May change GL open month" FROM "Control Information")"));
        if (rows.IsEmpty()) return;
        openMonth = QDate(int(rows[0][0].ToInt()), int(rows[0][1].ToInt()), 1);
        isProcessed = !rows[0][2].ToBool();
    }
    const QStringList missing = MonthsMissingFrom(folder, backups.Find([&](const QString& name) {
        const QDate month = MonthOfArchive(name);
        return (month < openMonth || (month == openMonth && isProcessed)) &&
               !MonthsMissingFrom(folder, {name}).isEmpty();
    }));
    if (const QString open = GLArchiveFileName(openMonth, false);
        isProcessed && !MonthsMissingFrom(folder, {open}).isEmpty() &&
        !missing.contains(open, Qt::CaseInsensitive))
        report += QStringLiteral(
                      "\n\nThe General Ledger archive %1 is missing, and no backup that can be reached has "
                      "it.  If it is lost, let the next process begin a new one.")
                      .arg(open);
    if (missing.isEmpty()) return;
    const QString shown = QDir::toNativeSeparators(folder);
    if (AppMsgBox(
            FirstLines(QStringLiteral("These General Ledger archives are missing from\n%1,\nbut backups have "
                                      "them:")
                           .arg(shown),
                       missing) +
                QStringLiteral("\n\nBring them back?"),
            YesNo | QuestionIcon, QStringLiteral("Repair and Compact Data")) != AnswerYes) {
        report += QStringLiteral("\n\n") +
                  FirstLines(QStringLiteral("These General Ledger archives are still missing:"), missing);
        return;
    }
    QStringList lines;
    for (const QString& name : missing) {
        const QString path = folder + u'/' + name;
        const PassingFile fresh(path + QStringLiteral(".new"));
        const QDateTime made = backups.FetchMonth(name, fresh.Path);
        if (made.isValid())
            ReplaceDatabase(fresh.Path, path, KeptName(path, "damaged", QDateTime::currentDateTime()));
        lines << name + (made.isValid() ? QStringLiteral(", backup of ") +
                                              made.toString(QStringLiteral("MM/dd/yyyy hh:mm"))
                                        : QStringLiteral(": damaged in all backups, still missing"));
    }
    report += QStringLiteral("\n\n") +
              FirstLines(QStringLiteral("These General Ledger archives were brought back, without what was "
                                        "processed after the backup:"),
                         lines);
}

} // namespace

RepairResult RepairCompany() {
    Progress progress(QStringLiteral("Testing and compacting the data"), 3);
    const QString path = FindFile(CompanyDatabasePath());
    CompanyDatabase().Close();
    QString report;
    bool isDamaged = false;
    try {
        const FileReplacement replacement(ReplacementLock());
        isDamaged = IsDamaged(path, "Control Information", CompanyLayout());
        progress.Advance();
        report = isDamaged ? Rebuild(path) : Compact(path);
        progress.Advance();
        const QString archives = ResolveDataPath(ArchivePath().value_or(QString()));
        if (!QFileInfo(archives).isDir())
            throw DatabaseError(
                0,
                QStringLiteral("The folder %1 cannot be reached.").arg(QDir::toNativeSeparators(archives)));
        MonthsInBackups backups;
        RepairMonths(archives, backups, report);
        BringMonthsBack(archives, backups, report);
        return {true, report};
    } catch (const DatabaseError& problem) {
        // What is only in use or out of reach must not be replaced by older books.
        const bool isLost = isDamaged && report.isEmpty() && problem.IsDamage();
        report += report.isEmpty() ? QStringLiteral("The data file cannot be repaired: ")
                                   : QStringLiteral("\n\nThe month archives could not all be tested: ");
        report += problem.Text() + (isLost ? QStringLiteral("\n\nRestore the latest backup.")
                                           : QStringLiteral("\n\nPlease try again later."));
        return {false, report, isLost};
    }
}
