#pragma once

#include "Company.h"
#include "shared/clsMultiUser.h"
#include <QTemporaryDir>
#include <sqlite3.h>
#include <sys/wait.h>
#include <unistd.h>

// A colleague can do now what that function locks.
inline void ExpectFree(const char* function, const char* key = "") {
    const QString locked = QString::fromLatin1(function), colleague = QStringLiteral("BOB");
    QString reason;
    EXPECT_TRUE(MultiUser().LockMe(locked, QString::fromLatin1(key), {}, &reason, colleague))
        << qPrintable(reason);
    MultiUser().UnlockMe(locked, {}, {}, colleague);
}

// At another computer, so that this program has yet to read it.
inline void ColleagueMovesProcessingDate(const QDate& date) {
    clsControlInfo theirs;
    EXPECT_TRUE(theirs.Update([&](clsControlInfo& information) { information.CompanyDate = date; }));
}

// The company of the test lies in a file meanwhile, where colleagues reach it.
class SharedBooks {
public:
    SharedBooks() {
        CompanyDatabase().Execute(QStringLiteral("VACUUM INTO ?"), {Path});
        Open();
    }
    ~SharedBooks() {
        CompanyDatabase().Open(Database::InMemory());
        CompanyDatabase().ReplaceContent(Path);
    }
    void Open() const {
        CompanyDatabase().Open(Path);
        CompanyDatabase().ExecuteScript(QStringLiteral("PRAGMA synchronous = OFF"));
    }

private:
    const QTemporaryDir folder;

public:
    const QString Path = folder.filePath(QStringLiteral("TW001.MDB"));
};

// A colleague whose long report keeps all others from saving, or whose computer stands still in the middle of a save, so
// that they can't even read.
class BusyColleague : public SharedBooks {
public:
    ~BusyColleague() { Database::LockedTries = tries; }
    void Reports() { Books.ExecuteScript(QStringLiteral(R"(BEGIN; SELECT * FROM "Control Information")")); }
    void StandsStill() { Books.ExecuteScript(QStringLiteral("BEGIN EXCLUSIVE")); }
    void Ends() { Books.ExecuteScript(QStringLiteral("COMMIT")); }
    // Once the test has saved what this query finds, and has used the books so many times since.
    void StandsStillAfter(const char* query, int uses = 0) {
        saved = QString::fromLatin1(query);
        left = uses;
        const auto use = [](unsigned, void* self, void* statement, void*) {
            static_cast<BusyColleague*>(self)->Used(static_cast<sqlite3_stmt*>(statement));
            return 0;
        };
        sqlite3* books = sqlite3_db_handle(CompanyDatabase().Prepared("SELECT 1"));
        sqlite3_trace_v2(books, SQLITE_TRACE_STMT, use, this);
    }

    Database Books{Path};

private:
    void Used(sqlite3_stmt* statement) {
        const bool isFree = sqlite3_txn_state(sqlite3_db_handle(statement), nullptr) == SQLITE_TXN_NONE;
        if (saved.isEmpty() || !isFree || !Books.QueryValue(saved).ToBool() || left-- > 0) return;
        saved.clear();
        StandsStill();
    }

    const int tries = std::exchange(Database::LockedTries, 0);
    QString saved;
    int left = 0;
};
inline const QString InUse = QStringLiteral("TW001.MDB is in use by another user.");

// Two users do the same at once, each in a process of his own, in the company of the test. They agree to all that is
// said.
inline void AtOnce(const std::function<void()>& work) {
    const SharedBooks books;
    CompanyDatabase().Close();
    Consenting user;
    UserInterface* before = SetUserInterface(&user);
    const pid_t other = fork();
    books.Open();
    work();
    if (other == 0) _exit(testing::Test::HasFailure());
    int status = 0;
    waitpid(other, &status, 0);
    EXPECT_EQ(status, 0);
    SetUserInterface(before);
}
