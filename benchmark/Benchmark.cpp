#include "gl/FinancialStatements.h"
#include "gl/GLProcess.h"
#include "gl/clsGLAccount.h"
#include "gl/clsGLPosting.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/data/Layouts.h"
#include <QCoreApplication>
#include <QElapsedTimer>
#include <QTemporaryDir>
#include <cstdio>
#include <sqlite3.h>

// The record layer, General Ledger processing and reports beside the same statements run on SQLite directly.

namespace {

constexpr int RowCount = 500000;

class clsCost : public Record {
public:
    explicit clsCost(Database& database) : Record(database, "Costs", "clsCost") {}
    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<int> Line{this, "Line"};
    Field<Money> Amount{this, "Amount"};
    Field<QDate> Date{this, "Date"};
    Field<QString> Name{this, "Name", 30};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Job", "Line"}); }
};

QString JobOf(int i) {
    return QString::number(i / 100);
}

// Rows in no order, so that neither side lives on the page that it last touched.
int Scattered(int i) {
    return int(qint64(i) * 7919 % RowCount);
}

double PerSecond(const std::function<void()>& work, int rows = RowCount) {
    QElapsedTimer timer;
    timer.start();
    work();
    return rows / (double(timer.nsecsElapsed()) / 1e9);
}

class Plain {
public:
    explicit Plain(const QString& path) {
        Demand(sqlite3_open(path.toUtf8().constData(), &handle));
        Run("PRAGMA cache_size = -64000"); // as Database sets it
        Run("CREATE TABLE IF NOT EXISTS Costs(Job TEXT NOT NULL COLLATE NOCASE, Line INTEGER NOT NULL, "
            "Amount INTEGER NOT "
            "NULL, Date TEXT, Name TEXT NOT NULL COLLATE NOCASE, PRIMARY KEY(Job, Line)) STRICT");
    }
    ~Plain() { sqlite3_close(handle); }
    void Run(const QByteArray& sql) {
        Demand(sqlite3_exec(handle, sql.constData(), nullptr, nullptr, nullptr));
    }
    // Runs the statement for each row, which binds its values.
    void Each(const char* sql, const std::function<void(sqlite3_stmt*, int)>& bind, bool reads) {
        sqlite3_stmt* statement = nullptr;
        Demand(sqlite3_prepare_v2(handle, sql, -1, &statement, nullptr));
        qint64 sum = 0;
        for (int i = 0; i < RowCount; ++i) {
            bind(statement, i);
            if (sqlite3_step(statement) != (reads ? SQLITE_ROW : SQLITE_DONE)) qFatal("%s", sql);
            for (int column = 0; reads && column < sqlite3_column_count(statement); ++column)
                sum += sqlite3_column_bytes(statement, column);
            sqlite3_reset(statement);
        }
        if (reads && sum == 0) qFatal("nothing read");
        sqlite3_finalize(statement);
    }

    // Fetches everything that the query gives.
    void Fetch(const char* sql) {
        sqlite3_stmt* statement = nullptr;
        Demand(sqlite3_prepare_v2(handle, sql, -1, &statement, nullptr));
        qint64 sum = 0;
        while (sqlite3_step(statement) == SQLITE_ROW)
            for (int column = 0; column < sqlite3_column_count(statement); ++column)
                sum +=
                    QString::fromUtf8(reinterpret_cast<const char*>(sqlite3_column_text(statement, column)))
                        .size();
        if (sum == 0) qFatal("nothing read");
        sqlite3_finalize(statement);
    }

private:
    static void Demand(int code) {
        if (code != SQLITE_OK) qFatal("%s", sqlite3_errstr(code));
    }
    sqlite3* handle = nullptr;
};

void BindText(sqlite3_stmt* statement, int parameter, const QString& text) {
    const QByteArray bytes = text.toUtf8();
    sqlite3_bind_text(statement, parameter, bytes.constData(), int(bytes.size()), SQLITE_TRANSIENT);
}

void BindKey(sqlite3_stmt* statement, int parameter, int row) {
    BindText(statement, parameter, JobOf(row).rightJustified(6));
    sqlite3_bind_int(statement, parameter + 1, row % 100);
}

void Print(const char* what, double records, double direct) {
    std::printf("%-8s %10.0f a second   SQLite directly %10.0f   %.1f times\n", what, records, direct,
                direct / records);
}

void CompareRecords(const QString& folder) {
    Database database(folder + QStringLiteral("/records.MDB"), Database::Create);
    LayoutSet layout;
    layout.Add<clsCost>();
    layout.CreateTables(database);
    clsCost cost(database);
    Plain plain(folder + QStringLiteral("/plain.db"));

    const auto inTransaction = [&](const std::function<void(int)>& work) {
        return PerSecond([&] {
            Transaction transaction(database);
            for (int i = 0; i < RowCount; ++i) work(i);
            transaction.Commit();
        });
    };
    const auto directly = [&](const char* sql, const std::function<void(sqlite3_stmt*, int)>& bind) {
        return PerSecond([&] {
            plain.Run("BEGIN");
            plain.Each(sql, bind, false);
            plain.Run("COMMIT");
        });
    };

    const double inserts = inTransaction([&](int i) {
        cost.AddNew();
        cost.Job = JobOf(i);
        cost.Line = i % 100;
        cost.Amount = Money::FromCents(i);
        cost.Date = QDate(2010, 9, 1 + i % 30);
        cost.Name = QStringLiteral("Concrete and forms");
        cost.Save();
    });
    const double plainInserts =
        directly("INSERT INTO Costs VALUES(?,?,?,?,?)", [](sqlite3_stmt* statement, int i) {
            BindKey(statement, 1, i);
            sqlite3_bind_int64(statement, 3, i * 100);
            BindText(statement, 4, QDate(2010, 9, 1 + i % 30).toString(Qt::ISODate));
            BindText(statement, 5, QStringLiteral("Concrete and forms"));
        });
    Print("inserts", inserts, plainInserts);

    const double seeks = inTransaction([&](int i) {
        if (!cost.Read("=", JobOf(Scattered(i)), Scattered(i) % 100)) qFatal("not found");
    });
    const double plainSeeks = PerSecond([&] {
        plain.Run("BEGIN");
        plain.Each(
            "SELECT * FROM Costs WHERE Job=? AND Line=?",
            [](sqlite3_stmt* statement, int i) { BindKey(statement, 1, Scattered(i)); }, true);
        plain.Run("COMMIT");
    });
    Print("seeks", seeks, plainSeeks);

    const double loops = PerSecond([&] {
        Transaction transaction(database);
        Money sum;
        for (int job = 0; job < RowCount / 100; ++job)
            for (const clsCost& line : Each(cost, "PrimaryKey", JobOf(job * 100))) sum += line.Amount();
        if (sum.IsZero()) qFatal("no rows");
    });
    Print("loops", loops, plainSeeks); // a loop reads each row when its turn comes

    const double updates = inTransaction([&](int i) {
        cost.Read("=", JobOf(Scattered(i)), Scattered(i) % 100);
        cost.Amount.Add(1_usd);
        cost.Save();
    });
    const double plainUpdates =
        directly("UPDATE Costs SET Amount=Amount+10000 WHERE Job=? AND Line=?",
                 [](sqlite3_stmt* statement, int i) { BindKey(statement, 1, Scattered(i)); });
    Print("updates", updates, plainUpdates);
}

constexpr int PostingCount = 100000, AccountCount = 250;

// The posting report with a line for each of them, and the income statement of a year.
void CompareReports(const QString& folder, const QString& path) {
    QFile::link(QStringLiteral(SOURCE_FOLDER "/reports"), folder + QStringLiteral("/Reports"));
    qputenv("TW_PROGRAM_FOLDER", folder.toUtf8());
    clsReport report;
    const auto layOut = [&] {
        InitReport(report, QStringLiteral("glproc.rpt"));
        if (!report.LayOut()) qFatal("not printed");
    };
    layOut(); // the first run also takes its memory from the system
    const double lines = PerSecond(layOut, PostingCount);
    Plain plain(path);
    const double fetched = PerSecond(
        [&] {
            plain.Fetch(
                R"(SELECT "Posting date", Source, Reference, Description, Job, Amount, a.Account, a.Name )"
                R"(FROM "GL Postings" p JOIN "GL Accounts" a ON a.Account = p.Account )"
                R"(AND a.Sequence = p.Sequence ORDER BY p.Account, "Posting date", Key)");
        },
        PostingCount);
    Print("report", lines, fetched);

    const auto prepare = [&] { PrepareIncomeStatement(report, {.OldestMonth = 11, .NewestMonth = 0}); };
    prepare();
    const double accounts = PerSecond(prepare, AccountCount);
    const double read = PerSecond(
        [&] { plain.Fetch(R"(SELECT * FROM "GL Accounts" WHERE Account >= 30000)"); }, AccountCount);
    Print("accounts", accounts, read);
}

// 100,000 payables postings over 250 accounts, processed by the General Ledger and by its statements alone.
void CompareProcessing(const QString& folder) {
    Session().Company = 1;
    Session().DataPath = folder;
    MakeTemplates(folder);
    const QString path = folder + QStringLiteral("/twblank.MDB"),
                  copy = folder + QStringLiteral("/direct.MDB");
    CompanyDatabase().Open(path);
    clsControlInfo& information = ControlInfo();
    information.AddNew();
    information.CompanyNumber = 1;
    information.CurrentlyOpenMonth = 9;
    information.CurrentlyOpenYear = 2010;
    information.Save();
    {
        Transaction transaction(CompanyDatabase());
        clsGLAccount account;
        for (int i = 0; i < AccountCount; ++i) {
            account.AddNew();
            account.Account = 30000 + i;
            account.AccountType = "P";
            account.Save();
        }
        clsGLPosting posting;
        for (int i = 0; i < PostingCount; ++i) {
            posting.AddNew();
            posting.Account = 30000 + i % AccountCount;
            posting.Sequence = 0;
            posting.Amount = Money::FromCents(i);
            posting.Source = "AP";
            posting.PostingDate = QDate(2010, 9, 1 + i % 30);
            posting.Description = "Concrete and forms";
            posting.Reference = "20100915 01";
            posting.Save();
        }
        transaction.Commit();
    }
    QFile::copy(path, copy);
    QFile::copy(folder + QStringLiteral("/TWArch.MDB"), folder + QStringLiteral("/direct.archive"));
    CompareReports(folder, copy);
    QElapsedTimer timer;
    timer.start();
    if (!ProcessGLPostings(PostingCount, 0, 0, 0)) qFatal("not processed");
    const double processed = PostingCount / (double(timer.nsecsElapsed()) / 1e9);

    Plain plain(copy);
    timer.start();
    plain.Run("ATTACH '" + folder.toUtf8() + "/direct.archive' AS archive");
    plain.Run("BEGIN");
    const QByteArray selected =
        R"( FROM main."GL Postings" WHERE Source='AP' AND "Posting date">='2010-09-01' )"
        R"(AND "Posting date"<'2010-10-01')";
    plain.Run(R"(INSERT INTO archive."GL Postings" SELECT *)" + selected);
    plain.Run(R"(UPDATE "GL Accounts" )"
              R"(SET "Current Month"="Current Month"+t.s FROM (SELECT Account a,Sequence q,sum(Amount) s)" +
              selected + " GROUP BY 1,2) t WHERE Account=t.a AND Sequence=t.q");
    plain.Run("DELETE" + selected);
    plain.Run("COMMIT");
    Print("postings", processed, PostingCount / (double(timer.nsecsElapsed()) / 1e9));
    CompanyDatabase().Close();
}

} // namespace

int main(int argumentCount, char** arguments) {
    const QCoreApplication application(argumentCount, arguments);
    const QTemporaryDir folder;
    CompareRecords(folder.path());
    CompareProcessing(folder.path());
    return 0;
}
