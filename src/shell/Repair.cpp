#include "shell/Repair.h"

#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/data/Database.h"
#include <QDir>
#include <QFileInfo>
#include <filesystem>

namespace {

QString Quoted(QString name) {
    return u'"' + name.replace(u'"', QStringLiteral("\"\"")) + u'"';
}

// Reads one table of a damaged file in the order of its rows. Where a part cannot be read it looks for the
// next place where reading succeeds.
class TableRescue {
public:
    TableRescue(Database& damaged, Database& fresh, const QString& table)
        : damaged(damaged), fresh(fresh), table(Quoted(table)) {}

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
            for (const Values& row : rows) Write(rows.Columns(), row);
            last = rows[rows.Count() - 1][0].ToInt();
            size = std::min(500, size * 2);
        }
    }

private:
    Rows Read(qint64 after, int count) {
        failed = false;
        try {
            return damaged.Query(
                QStringLiteral("SELECT rowid AS rowid, * FROM %1 NOT INDEXED WHERE rowid > ? ORDER BY rowid "
                               "LIMIT ?")
                    .arg(table),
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

    void Write(const QStringList& columns, const Values& row) {
        QStringList names, places;
        for (const QString& column : columns) {
            names << Quoted(column);
            places << QStringLiteral("?");
        }
        try {
            fresh.Execute(QStringLiteral("INSERT INTO %1(%2) VALUES(%3)")
                              .arg(table, names.join(u','), places.join(u',')),
                          row);
        } catch (const DatabaseError&) {
            complete = false;
        }
    }

    Database& damaged;
    Database& fresh;
    QString table;
    bool failed = false, complete = true;
};

// The names of the tables that lost rows.
QStringList Rescue(Database& damaged, Database& fresh) {
    const Rows parts = damaged.Query(QStringLiteral(
        "SELECT type, name, sql FROM sqlite_master WHERE sql IS NOT NULL AND name NOT LIKE 'sqlite_%' "
        "ORDER BY type DESC")); // tables before their indexes
    fresh.ExecuteScript(QStringLiteral("PRAGMA foreign_keys = OFF"));
    Transaction transaction(fresh);
    for (const Values& part : parts) fresh.ExecuteScript(part[2].ToText());
    QStringList incomplete;
    Progress progress(QStringLiteral("Reading the damaged data file"), parts.Count());
    for (const Values& part : parts) {
        if (part[0].ToText() == u"table" && !TableRescue(damaged, fresh, part[1].ToText()).Run())
            incomplete << part[1].ToText();
        progress.Advance();
    }
    fresh.Execute(QStringLiteral("DELETE FROM Locks"));
    transaction.Commit();
    return incomplete;
}

QString KeptName(const QString& path) {
    const QFileInfo file(path);
    return QStringLiteral("%1/%2-damaged-%3.MDB")
        .arg(file.absolutePath(), file.completeBaseName(),
             QDateTime::currentDateTime().toString(QStringLiteral("yyyy-MM-dd-hh-mm-ss")));
}

RepairResult Rebuild(const QString& path) {
    const QString rebuilt = path + QStringLiteral(".new"), kept = KeptName(path);
    QFile::remove(rebuilt);
    QStringList incomplete;
    {
        Database damaged(path), fresh(rebuilt, Database::Create);
        incomplete = Rescue(damaged, fresh);
    }
    if (!QFile::copy(path, kept))
        return {false, QStringLiteral("%1 cannot be written.").arg(QDir::toNativeSeparators(kept))};
    std::filesystem::rename(rebuilt.toStdU16String(), path.toStdU16String());
    const QString lost =
        incomplete.isEmpty()
            ? QStringLiteral("All records could be read.")
            : QStringLiteral("Not all records could be read in: %1.\n\nRestore the latest backup "
                             "if it is recent.")
                  .arg(incomplete.join(QStringLiteral(", ")));
    return {true,
            QStringLiteral("The data file was damaged and has been rebuilt.  %1\n\nThe damaged file is kept "
                           "as %2.")
                .arg(lost, QDir::toNativeSeparators(kept))};
}

bool IsSound(const QString& path) {
    try {
        return Database(path).IsSound();
    } catch (const DatabaseError& problem) {
        if (problem.IsBusy()) throw;
        return false;
    }
}

} // namespace

RepairResult RepairCompany() {
    const QString path = CompanyDatabasePath();
    try {
        if (!IsSound(path)) return Rebuild(path);
        Progress progress(QStringLiteral("Compacting the data file"), 1);
        const qint64 before = QFileInfo(path).size();
        Database company(path);
        company.ExecuteScript(QStringLiteral("REINDEX; VACUUM;"));
        company.Close();
        const auto size = [](qint64 bytes) { return QLocale::c().formattedDataSize(bytes); };
        return {true, QStringLiteral("The data file is sound.  It was %1 and is now %2.")
                          .arg(size(before), size(QFileInfo(path).size()))};
    } catch (const DatabaseError& problem) {
        return {false, QStringLiteral("The data file cannot be repaired: %1\n\nRestore the latest backup.")
                           .arg(problem.Text())};
    } catch (const std::filesystem::filesystem_error& problem) {
        return {false, QString::fromLocal8Bit(problem.what())};
    }
}
