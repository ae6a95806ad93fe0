#include "shell/Repair.h"

#include "gl/GLArchive.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/data/Files.h"
#include "shared/data/Layouts.h"
#include "shell/Backup.h"
#include "shell/Restore.h"
#include <QDir>
#include <QFileInfo>
#include <sqlite3.h>

namespace {

QString Quoted(QString name) {
    return u'"' + name.replace(u'"', QStringLiteral("\"\"")) + u'"';
}

// Reads one table of a damaged file in the order of its rows. Where a part cannot be read it looks for the
// next place where reading succeeds.
class TableRescue {
public:
    TableRescue(Database& damaged, Database& fresh, const QString& table, const QStringList& columns)
        : damaged(damaged), fresh(fresh), table(Quoted(table)) {
        QStringList places;
        for (const QString& column : columns) {
            names << Quoted(column);
            places << QStringLiteral("?");
        }
        insert = QStringLiteral("INSERT INTO %1(%2) VALUES(%3)")
                     .arg(this->table, names.join(u','), places.join(u','));
    }

    bool Run() { // false: rows were lost
        qint64 last = std::numeric_limits<qint64>::min();
        for (int size = 500;;) {
            const Rows rows = Read(last, size);
            if (failed && size > 1) {
                size = 1;
                continue;
            }
            if (failed) {
                complete = false;
                if (!StepOver(last)) return false;
                continue;
            }
            if (rows.IsEmpty()) return complete;
            for (const Values& row : rows) Write(row.mid(1));
            last = rows[rows.Count() - 1][0].ToInt();
            size = std::min(500, size * 2);
        }
    }

private:
    Rows Read(qint64 after, int count) {
        failed = false;
        try {
            return damaged.Query(
                QStringLiteral("SELECT rowid, %2 FROM %1 NOT INDEXED WHERE rowid > ? ORDER BY rowid LIMIT ?")
                    .arg(table, names.join(u',')),
                {after, count});
        } catch (const DatabaseError&) {
            failed = true;
            return {};
        }
    }

    // Goes to the first row number behind the unreadable part: doubling the step, then halving it.
    bool StepOver(qint64& last) {
        qint64 bad = std::max<qint64>(last, 0), good = bad;
        for (qint64 step = 1;; step *= 2) {
            if (step > (qint64(1) << 40)) return false;
            good = bad + step;
            Read(good, 1);
            if (!failed) break;
        }
        while (good - bad > 1) {
            const qint64 middle = bad + (good - bad) / 2;
            Read(middle, 1);
            (failed ? bad : good) = middle;
        }
        last = good;
        return true;
    }

    void Write(const Values& row) {
        try {
            fresh.Execute(insert, row);
        } catch (const DatabaseError&) {
            complete = false;
        }
    }

    Database& damaged;
    Database& fresh;
    QString table, insert;
    QStringList names;
    bool failed = false, complete = true;
};

// Numbers once given away stay taken, also those of lost rows.
void KeepNumber(Database& damaged, Database& fresh, const QString& table) {
    const auto last = [&table](Database& database) {
        try {
            return database
                .QueryValue(QStringLiteral("SELECT seq FROM sqlite_sequence WHERE name = ?"), {table})
                .ToInt();
        } catch (const DatabaseError&) { // not readable, or none of its tables counted
            return qint64(0);
        }
    };
    const qint64 taken = last(damaged), left = last(fresh);
    if (taken <= left) return;
    fresh.Execute(QStringLiteral("DELETE FROM sqlite_sequence WHERE name = ?"), {table});
    fresh.Execute(QStringLiteral("INSERT INTO sqlite_sequence(name, seq) VALUES(?, ?)"), {table, taken});
}

// What an older file lacks begins as after an upgrade: an empty one with its tables is copied into the new one.
void Complete(const QList<std::pair<QString, QStringList>>& known, const QString& rebuilt) {
    Database older(Database::InMemory(), Database::Create);
    for (const auto& [table, columns] : known)
        older.Execute(QStringLiteral("CREATE TABLE %1(\"%2\")")
                          .arg(Quoted(table), columns.join(QStringLiteral("\",\""))));
    older.ExecuteScript(QStringLiteral("PRAGMA foreign_keys = OFF"));
    older.Attach(rebuilt, "rebuilt");
    CompanyLayout().CopyRows(older, "rebuilt");
}

// Lines of what is lost would come twice, or keep it out, when it is entered again. Payments join an invoice then: the
// foreign keys must be off. Gives the tables that had some.
QStringList DeleteLostLines(Database& books) {
    QStringList tables;
    for (const QString& lines :
         {QStringLiteral("AP Lines"), QStringLiteral("AR InvoiceLines"), QStringLiteral("AR RecurringLines"),
          QStringLiteral("CB Detail"), QStringLiteral("PO Pending Line")})
        if (books.Execute(QStringLiteral("DELETE FROM %1 WHERE rowid IN "
                                         "(SELECT \"rowid\" FROM pragma_foreign_key_check(?))")
                              .arg(Quoted(lines)),
                          {lines}) > 0)
            tables << lines;
    return tables;
}

// Only rows come out of the damaged file, never its own definitions. Gives the tables that lost some.
QStringList Rescue(Database& damaged, Database& fresh) {
    fresh.ExecuteScript(QStringLiteral("PRAGMA foreign_keys = OFF"));
    Transaction transaction(fresh);
    CompanyLayout().CreateTables(fresh);
    const auto tables = CommonColumns(damaged, fresh, QStringLiteral("main"));
    QStringList incomplete;
    Progress progress(QStringLiteral("Reading the damaged data file"), int(tables.size()));
    for (const auto& [table, columns] : tables) {
        if (table != u"Locks" && // they have ended
            !TableRescue(damaged, fresh, table, columns).Run())
            incomplete << table;
        KeepNumber(damaged, fresh, table);
        progress.Advance();
    }
    for (const QString& lines : DeleteLostLines(fresh))
        if (!incomplete.contains(lines)) incomplete << lines;
    transaction.Commit();
    Complete(tables, fresh.FileName());
    return incomplete;
}

QString Rebuild(const QString& path) {
    const PassingFile rebuilt(path + QStringLiteral(".new"));
    const QString kept = KeptName(path, "damaged", QDateTime::currentDateTime());
    QStringList incomplete;
    {
        Database damaged(path), fresh(rebuilt.Path, Database::Create);
        const SoleUse nobodySaves(damaged); // what the new file would lack
        if (!damaged.HasTable(QStringLiteral("Control Information")))
            throw DatabaseError(SQLITE_CORRUPT, QStringLiteral("It holds no books."));
        incomplete = Rescue(damaged, fresh);
        fresh.Close();
        try {
            ReplaceLocked(damaged, rebuilt.Path, kept);
        } catch (const DatabaseError&) { // it can't be read or written everywhere
            TakePlace(rebuilt.Path, path, kept);
        }
    }
    const QString lost =
        incomplete.isEmpty()
            ? QStringLiteral("All records could be read.")
            : QStringLiteral("Records are lost in: %1.\n\nIf the latest backup is recent, restore it.")
                  .arg(incomplete.join(QStringLiteral(", ")));
    return QStringLiteral(
               "The data file was damaged and has been rebuilt.  %1\n\nThe damaged file is kept as %2.")
        .arg(lost, QDir::toNativeSeparators(kept));
}

QString Compact(const QString& path) {
    Progress progress(QStringLiteral("Compacting the data file"), 1);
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

// Tells what was done to month archives that were damaged.
void RepairMonths(const QString& folder, MonthsInBackups& backups, QString& report) {
    for (const QString& name : MonthArchives(folder)) {
        const QString path = folder + u'/' + name,
                      kept = KeptName(path, "damaged", QDateTime::currentDateTime());
        if (!IsDamaged(path, "GL Postings")) continue;
        const PassingFile fresh(path + QStringLiteral(".new"));
        const QDateTime made = backups.FetchMonth(name, fresh.Path);
        if (!made.isValid()) {
            QFile::remove(fresh.Path);
            Database empty(fresh.Path, Database::Create);
            ArchiveLayout().CreateTables(empty);
        }
        ReplaceDatabase(fresh.Path, path, kept);
        report +=
            QStringLiteral("\n\nThe month archive %1 was damaged.  %2  The damaged file is kept as %3.")
                .arg(name,
                     made.isValid()
                         ? QStringLiteral("It was brought back from the backup of %1, without what was "
                                          "processed later.")
                               .arg(made.toString(QStringLiteral("MM/dd/yyyy hh:mm")))
                         : QStringLiteral(
                               "Its postings are missing now, since no backup that can be reached has them."),
                     QDir::toNativeSeparators(kept));
    }
}

// After an older backup was restored, later months will be processed again.
void BringMonthsBack(const QString& folder, MonthsInBackups& backups, QString& report) {
    QDate openMonth;
    bool isProcessed = false;
    {
        Database company(CompanyDatabasePath(), Database::ReadOnly);
        const Rows rows = company.Query(
            QStringLiteral("SELECT \"Currently open year\", \"Currently open month\", \"May change GL open "
                           "month\" FROM \"Control Information\""));
        if (rows.IsEmpty()) return;
        openMonth = QDate(int(rows[0][0].ToInt()), int(rows[0][1].ToInt()), 1);
        isProcessed = !rows[0][2].ToBool();
    }
    const QStringList missing = MonthsMissingFrom(folder, backups.Find([&](const QString& name) {
        const QDate month = MonthOfArchive(name);
        return (month < openMonth || (month == openMonth && isProcessed)) &&
               !MonthsMissingFrom(folder, {name}).isEmpty();
    }));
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
    const QString path = FindFile(CompanyDatabasePath());
    CompanyDatabase().Close();
    QString report;
    bool isDamaged = false;
    try {
        const FileReplacement replacement(ReplacementLock());
        isDamaged = IsDamaged(path, "Control Information");
        report = isDamaged ? Rebuild(path) : Compact(path);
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
