#pragma once

#include "Company.h"
#include "shared/clsMultiUser.h"
#include <QTemporaryDir>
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

// Two users do the same at once, each in a process of his own, in the company of the test. They agree to all that is
// said.
inline void AtOnce(const std::function<void()>& work) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("TW001.MDB"));
    CompanyDatabase().Execute(QStringLiteral("VACUUM INTO ?"), {path});
    CompanyDatabase().Close();
    Consenting user;
    UserInterface* before = SetUserInterface(&user);
    const pid_t other = fork();
    CompanyDatabase().Open(path);
    CompanyDatabase().ExecuteScript(QStringLiteral("PRAGMA synchronous = OFF"));
    work();
    if (other == 0) _exit(testing::Test::HasFailure());
    int status = 0;
    waitpid(other, &status, 0);
    EXPECT_EQ(status, 0);
    SetUserInterface(before);
    CompanyDatabase().Open(Database::InMemory());
    CompanyDatabase().ReplaceContent(path);
}
