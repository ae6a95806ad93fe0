#include "FailingDisk.h"
#include "TwoUsers.h"
#include "shared/Colleagues.h"
#include "shared/clsLock.h"
#include <QTemporaryDir>

namespace {

class MultiUserTest : public CompanyTest {
protected:
    bool Lock(const char* user, const char* function, const char* key1 = "", const char* key2 = "") {
        return MultiUser().LockMe(QString::fromLatin1(function), QString::fromLatin1(key1),
                                  QString::fromLatin1(key2), &Reason, QString::fromLatin1(user));
    }
    QString Reason;
};

} // namespace

TEST_F(MultiUserTest, LocksKeepOutWhomTheyConcern) {
    struct Case {
        const char *Holder, *Held, *HeldKey, *User, *Wanted, *WantedKey;
        bool Granted;
    };
    for (const Case& c : std::initializer_list<Case>{
             {"BOB", "M01S1F02", "ACE", "ANN", "M01S1F02", "ACE", false}, // the same record
             {"BOB", "M01S1F02", "ACE", "ANN", "M01S1F02", "BEE", true},
             {"BOB", "M01S1F02", "ACE", "ANN", "M01S2F03A", "ACE", false}, // by way of another function
             {"ANN", "M01S1F02", "ACE", "ANN", "M01S1F02", "ACE", true},   // one's own
             {"BOB", "M01S1F02", "ACE", "ANN", "M01S2F02", "", false}, // a process and entry in its module
             {"BOB", "M01S2F02", "", "ANN", "M01S1F02", "ACE", false},
             {"BOB", "M01S2F02", "", "ANN", "M01S2F01B", "", false}, // two processes
             {"BOB", "M01S2F02", "", "ANN", "M02S2F01", "", true},
             {"ANN", "M01S1F02", "ACE", "ANN", "M01S2F02", "", true},
             {"BOB", "M03S1F01", "7", "ANN", "M01S2F01C", "", false},
             {"BOB", "M01S2F02", "", "ANN", "M03S2F02", "", false}, // a month is closed while nobody posts
             {"BOB", "M03S2F02", "", "ANN", "M02S1F01", "ACE", false},
             {"BOB", "M01S2F02", "", "ANN", "M03S2F01", "", true},
             {"BOB", "T35P3Z4", "", "ANN", "T35P3Z4", "", false},
             {"BOB", "MSF", "", "ANN", "M01S2F02", "", true}, // being logged in is in nobody's way
             {"BOB", "MSF", "", "ANN", "MSF", "", true},
             {"ANN", "MSF", "", "ANN", "MSF", "", false},
             {"BOB", "MSF", "", "ANN", "M10S0F01", "", true}, // the backup
             {"ANN", "M01S1F02", "ACE", "ANN", "M10S0F01", "", false},
             {"BOB", "J84K2N48", "1", "ANN", "M10S0F01", "", false},
             {"BOB", "M10S0F01", "", "ANN", "M01S1F02", "ACE", false},
             {"BOB", "M10S0F01", "", "ANN", "MSF", "", true},
             {"BOB", "MSF", "", "ANN", "I47B8H10", "", false}, // the conversion wants the company alone
             {"BOB", "I47B8H10", "", "ANN", "MSF", "", false},
             {"ANN", "MSF", "", "ANN", "M10S0F02", "", true}, // so does restoring, from one's own windows too
             {"ANN", "M01S1F02", "ACE", "ANN", "M10S0F02", "", false},
         }) {
        CompanyDatabase().Execute(QStringLiteral("DELETE FROM Locks"));
        ASSERT_TRUE(Lock(c.Holder, c.Held, c.HeldKey));
        EXPECT_EQ(Lock(c.User, c.Wanted, c.WantedKey), c.Granted)
            << c.Holder << ' ' << c.Held << " against " << c.User << ' ' << c.Wanted;
        EXPECT_TRUE(c.Granted || Reason.contains(QString::fromLatin1(c.Holder))) << qPrintable(Reason);
    }
}

TEST_F(MultiUserTest, ReasonsNameTheUserAndTheirWork) {
    ASSERT_TRUE(Lock("BOB", "M01S2F03A", "ACE"));
    EXPECT_FALSE(Lock("ANN", "M01S1F02", "ace"));
    EXPECT_EQ(Reason, u"The record is in use by user 'BOB'.  (AP Process Quick Check)");
    EXPECT_FALSE(Lock("ANN", "M01S2F02"));
    EXPECT_EQ(Reason, u"User 'BOB' is working in 'AP Process Quick Check'.");
}

TEST_F(MultiUserTest, AWindowReleasesOnlyItsOwnLock) {
    HeldLock first, second;
    ASSERT_TRUE(first.Take(QStringLiteral("T35P3Z4")));
    ASSERT_TRUE(second.Take(QStringLiteral("T35P3Z4")));
    first.Release();
    EXPECT_FALSE(Lock("BOB", "T35P3Z4"));
    second.Release();
    EXPECT_TRUE(Lock("BOB", "T35P3Z4"));
}

TEST_F(MultiUserTest, ALockThatEndsWhileTheFileIsBusyGoesWithTheNextOne) {
    const QTemporaryDir folder;
    const QString file = folder.filePath(QStringLiteral("TW001.MDB"));
    CompanyDatabase().Open(file, Database::Create);
    CompanyLayout().CreateTables(CompanyDatabase());
    ASSERT_TRUE(Lock("ANN", "M01S2F02"));
    Database elsewhere(file);
    const int tries = std::exchange(Database::LockedTries, 1);
    {
        const Transaction busy(elsewhere);
        EXPECT_FALSE(MultiUser().UnlockMe(QStringLiteral("M01S2F02")));
    }
    Database::LockedTries = tries;
    EXPECT_TRUE(Lock("ANN", "M03S2F01"));
    EXPECT_TRUE(Lock("BOB", "M01S2F02"));
}

TEST_F(MultiUserTest, ALockThatCannotBeWrittenAwayGoesWithTheNextOne) {
    const QTemporaryDir folder;
    const QString file = folder.filePath(QStringLiteral("TW001.MDB"));
    {
        Database books(file, Database::Create);
        CompanyLayout().CreateTables(books);
    }
    const FailingDisk disk(file.toStdString(), 0, FailingDisk::Writing);
    CompanyDatabase().Open(file);
    ASSERT_TRUE(Lock("ANN", "M01S2F02"));
    FailingDisk::Fail(1);
    EXPECT_FALSE(MultiUser().UnlockMe(QStringLiteral("M01S2F02")));
    EXPECT_TRUE(Lock("ANN", "M03S2F01"));
    EXPECT_TRUE(Lock("BOB", "M01S2F02"));
    CompanyDatabase().Close();
}

TEST_F(MultiUserTest, WhatAProcessTellsAtItsEndIsReadWhenItsLocksAreGivenBack) {
    HeldLock window; // of the same user, open beside it
    ASSERT_TRUE(window.Take(QStringLiteral("M01S1F02"), QStringLiteral("ACE")));
    for (const bool succeeds : {true, false}) {
        User.Expect("Go on?", AnswerYes, [this] {
            EXPECT_FALSE(Lock("BOB", "M02S2F01"));
            EXPECT_FALSE(Lock("BOB", "J84K2N48", "1"));
        });
        for (const char* text : {"First", "Second"})
            User.Expect(text, AnswerOK, [this] {
                ExpectFree("M02S2F01");
                ExpectFree("J84K2N48", "1");
                EXPECT_FALSE(Lock("BOB", "M01S1F02", "ACE"));
            });
        ProcessLock receivables;
        ASSERT_TRUE(receivables.Take(QStringLiteral("M02S2F02")));
        const bool done = RunWithControlInfo(QStringLiteral("%1"), ProgramTitle, [&] {
            AppMsgBox(QStringLiteral("First"));
            if (AppMsgBox(QStringLiteral("Go on?"), YesNo) != AnswerYes || !succeeds) throw Abandoned{};
        });
        EXPECT_EQ(done, succeeds);
        AppMsgBox(QStringLiteral("Second"));
    }
}

TEST_F(MultiUserTest, AProcessLeavesTheSettingsLockedThatTheSameUserHasOpen) {
    HeldLock window;
    ASSERT_TRUE(window.Take(QStringLiteral("J84K2N48"), QStringLiteral("1")));
    EXPECT_TRUE(RunWithControlInfo(QStringLiteral("%1"), ProgramTitle, [] {}));
    EXPECT_FALSE(Lock("BOB", "J84K2N48", "1"));
}

TEST_F(MultiUserTest, AWindowTakesTheLockAgainThatSomebodyHasEnded) {
    struct Case {
        const char *Held, *Key, *Colleagues, *Reason;
    };
    for (const Case& c :
         {Case{"M05S2F01", "", "M05S2F02", "User 'BOB' is working in 'PR Print Checks'."},
          Case{"J84K2N48", "1", "J84K2N48", "The record is in use by user 'BOB'.  (Control Information)"}}) {
        HeldLock command, window;
        ASSERT_TRUE(command.Take(QString::fromLatin1(c.Held), QString::fromLatin1(c.Key)));
        window = std::move(command);
        CompanyDatabase().Execute(QStringLiteral("DELETE FROM Locks"));
        ASSERT_TRUE(Lock("BOB", c.Colleagues, c.Key));
        EXPECT_EQ(window.Renew(), QLatin1String(c.Reason));
        MultiUser().ReleaseAll(QStringLiteral("BOB"));
        EXPECT_EQ(window.Renew(), QString());
        EXPECT_FALSE(Lock("BOB", c.Colleagues, c.Key));
        window.Release();
        EXPECT_EQ(clsLock().RecordCount(), 0);
    }
}
