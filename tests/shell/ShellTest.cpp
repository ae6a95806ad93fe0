#include "FailingDisk.h"
#include "FullDisk.h"
#include "OtherComputer.h"
#include "RefusedRights.h"
#include "WindowsShare.h"

#include "ap/APInvoiceRun.h"
#include "ap/APLibrary.h"
#include "ap/clsAPCheck.h"
#include "ap/clsAPInvoice.h"
#include "ar/ARProcess.h"
#include "ar/clsARInvoice.h"
#include "exchange/XmlFile.h"
#include "gl/GLArchive.h"
#include "gl/GLBatch.h"
#include "gl/GLProcess.h"
#include "gl/MergeArchives.h"
#include "gl/clsGLAccount.h"
#include "gl/clsGLPosting.h"
#include "shared/clsMultiUser.h"
#include "shared/data/Files.h"
#include "shared/data/SharedFolder.h"
#include "shell/Backup.h"
#include "shell/Repair.h"
#include "shell/Restore.h"
#include <QLockFile>
#include <QThread>
#include <csignal>
#include <fcntl.h>
#include <quazip/JlCompress.h>
#include <sqlite3.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

class CompanyFileTest : public ProgramTest {
protected:
    CompanyFileTest() { Open(); }
    static void Open() {
        const OpeningResult result = StartSession(2, SystemManager);
        EXPECT_EQ(result.State, Opened::Yes) << qPrintable(result.Reason);
    }
    static void Rename(const char* name) {
        ControlInfo().Update([&](clsControlInfo& information) { information.Address2 = name; });
    }
    static QString Name() {
        ControlInfo().Read();
        return ControlInfo().Address2();
    }
};

// Kills the work some microseconds after it tells that it has begun.
void KillAfter(int time, const std::function<void(const std::function<void()>& begun)>& work) {
    int started[2];
    ASSERT_EQ(pipe(started), 0);
    const pid_t child = fork();
    if (child == 0) {
        work([&started] {
            if (write(started[1], "1", 1) != 1) _exit(1);
        });
        _exit(0);
    }
    char first;
    ASSERT_EQ(read(started[0], &first, 1), 1);
    QThread::usleep(ulong(time));
    ::kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    for (int end : started) close(end);
}

QStringList KeptBackups(int company) {
    return QDir(DefaultBackupFolder()).entryList({QStringLiteral("TWDATA%1-kept-*.Zip").arg(company)});
}

} // namespace

TEST_F(ProgramTest, TakesTheRightPasswordOnly) {
    EXPECT_EQ(Security().Companies().size(), 2);
    clsUser user;
    ASSERT_TRUE(user.Read("=", 2, "bookkeeper"));
    user.SetPassword(QStringLiteral("oak & ash"));
    user.Save();
    EXPECT_TRUE(CheckPassword(2, QStringLiteral("BOOKKEEPER"), QStringLiteral("oak & ash")));
    EXPECT_FALSE(CheckPassword(2, QStringLiteral("Bookkeeper"), QStringLiteral("oak")));
    EXPECT_FALSE(CheckPassword(2, QStringLiteral("Bookkeeper"), QString()));
    EXPECT_TRUE(CheckPassword(1, QStringLiteral("Bookkeeper"), QString()));
    EXPECT_FALSE(CheckPassword(2, QStringLiteral("Nobody"), QString()));
    EXPECT_FALSE(Content(InData("TWUser.mdb")).contains("oak & ash"));
}

TEST_F(ProgramTest, OtherLedgersNeedTheRightAndThePasswordThere) {
    const auto setUser = [](int company, const QString& access, const char* password) {
        clsUser user;
        ASSERT_TRUE(user.Read("=", company, "Bookkeeper"));
        user.Access = access;
        user.SetPassword(QString::fromLatin1(password));
        user.Save();
    };
    ASSERT_EQ(StartSession(2, QStringLiteral("Bookkeeper")).State, Opened::Yes);
    setUser(1, QStringLiteral("GLM,GLP"), "oak");
    EXPECT_TRUE(Security().OtherLedgers().isEmpty());
    setUser(1, QStringLiteral("GLR"), "oak");
    EXPECT_EQ(Security().OtherLedgers().size(), 1);
    for (const char* typed : {"", "elm", "oak"}) Security().GivePassword(QString::fromLatin1(typed));
    EXPECT_EQ(Session().OtherCompanies, QList<int>{1});
    Session().OtherCompanies.clear();
    Security().GivePassword(QStringLiteral("elm"));
    EXPECT_TRUE(Session().OtherCompanies.isEmpty());
}

// Each line of a session file: the program's number and name, the computer's name and number, and when it was started.
TEST_F(ProgramTest, ASessionCountsWhileItsProgramRunsAndOfAnotherComputerUntilSomebodyAnswers) {
    const QString file = InData("TW002-manager.session"), computer = QSysInfo::machineHostName(),
                  number = QString::fromLatin1(QSysInfo::machineUniqueId()),
                  start = QString::fromLatin1(QSysInfo::bootUniqueId()), own = QString::number(getpid()),
                  program = QStringLiteral("booktests");
    const struct {
        const char* What;
        QStringList Lines;
        Opened Result;
    } cases[] = {
        {"runs", {own, program, computer, number, start, {}}, Opened::LoggedInHere},
        {"its number is another program's by now",
         {own, QStringLiteral("trestlewood"), computer, number, start, {}},
         Opened::Yes},
        {"has ended", {QStringLiteral("99999999"), program, computer, number, start, {}}, Opened::Yes},
        {"the computer was started again",
         {own, program, computer, number, QStringLiteral("1"), {}},
         Opened::Yes},
        {"on a copy of this computer",
         {QStringLiteral("99999999"), program, QStringLiteral("copy"), number, start, {}},
         Opened::LoggedInElsewhere},
        {"ended before it had written its lines", {QString()}, Opened::Yes},
    };
    for (const auto& [what, lines, result] : cases) {
        SCOPED_TRACE(what);
        WriteFile(file, lines.join(u'\n').toUtf8());
        EXPECT_EQ(StartSession(2, SystemManager).State, result);
        ForgetSession(SystemManager); // what the system manager's answer does
        EXPECT_EQ(StartSession(2, SystemManager).State, Opened::Yes);
        EndSession();
        EXPECT_FALSE(QFile::exists(file));
    }
}

TEST_F(ProgramTest, NobodyWorksBesideSomebodyWhoDoesNotSeeTheLocksOfOthers) {
    const auto annWorks = [this](const char* connection) {
        EndSession();
        WriteFile(InData("TW002-ann.session"), QByteArray("1\ntrestlewood\nyard-office\n\n\n") + connection);
        return StartSession(2, SystemManager);
    };
    // On the server too; by SMB with "nolease"; with an older program
    for (const char* connection : {"\nother", "\n", ""}) EXPECT_EQ(annWorks(connection).State, Opened::Yes);
    const auto number = [path = CompanyDatabasePath()] {
        return Database(path).QueryValue(QStringLiteral("PRAGMA user_version")).ToInt();
    };
    // By a mount that keeps its locks to itself; by SMB
    for (const char* connection : {"0:57", "\nSMB"}) {
        const OpeningResult refused = annWorks(connection);
        EXPECT_EQ(refused.InTheWay, QStringList{QStringLiteral("ann")});
        EXPECT_TRUE(refused.Reason.contains(u"yard-office"));
        const qint64 hers = number();
        ForgetSession(QStringLiteral("ann"));
        EXPECT_NE(number(), hers) << "she could go on saving";
        EXPECT_EQ(StartSession(2, SystemManager).State, Opened::Yes);
    }
    WriteFile(InData("TW002-bob.session"), "1\ntrestlewood\nattic\n\n\n\nSMB");
    EXPECT_TRUE(annWorks("\nSMB").Reason.contains(u"computer yard-office and computer attic"));
}

TEST_F(ProgramTest, ASessionThatBeginsWhileAnotherEndsStays) {
    const QString file = InData("TW002-manager.session");
    const auto logInMeanwhile = [&file] {
        WindowsShare::Meanwhile = [&file] {
            QFile::remove(file);
            LogInElsewhere("manager");
        };
    };
    const WindowsShare share;
    WriteFile(file, "99999999\nbooktests\n" + QSysInfo::machineHostName().toUtf8()); // after a crash
    logInMeanwhile();
    EXPECT_EQ(StartSession(2, SystemManager).State, Opened::LoggedInElsewhere);
    ForgetSession(SystemManager);
    ASSERT_EQ(StartSession(2, SystemManager).State, Opened::Yes);
    logInMeanwhile();
    EndSession();
    EXPECT_TRUE(Content(file).contains("yard-office"));
}

TEST_F(ProgramTest, ASessionWhoseShareWasOutOfReachAtItsEndShutsNobodyOut) {
    const QString file = InData("TW002-manager.session"), away = InData("away");
    ASSERT_EQ(StartSession(2, SystemManager).State, Opened::Yes);
    ASSERT_TRUE(QFile::rename(file, away));
    EndSession();
    ASSERT_TRUE(QFile::rename(away, file));
    ASSERT_EQ(StartSession(2, QStringLiteral("Bookkeeper")).State, Opened::Yes);
    EXPECT_TRUE(OthersAtWork().isEmpty());
}

TEST_F(ProgramTest, AFullDiskKeepsWhatWasThereAndNothingElse) {
    const QString notes = InData("notes");
    ASSERT_TRUE(WriteLines(notes, {QStringLiteral("old")}));
    clsUser user;
    ASSERT_TRUE(user.Read("=", 2, SystemManager));
    const auto files = [] { return QDir(UserDataFolder()).entryList(QDir::Files); };
    const QStringList before = files();
    {
        const FullDisk full(0);
        for (int length : {100, 20'000}) // it is written at the end, or when there is more than 16 KB
            EXPECT_FALSE(WriteLines(notes, {QString(length, u'x')}));
        EXPECT_TRUE(StartSession(2, SystemManager).Reason.contains(u"The disk may be full"));
    }
    {
        const FullDisk lacksRoomForACopyOfTheUsers(rlim_t(QFileInfo(UserStore().FileName()).size()) - 100);
        user.SetPassword("oak");
        User.Expect("The disk may be full");
        EXPECT_FALSE(user.Save());
    }
    EXPECT_EQ(ReadLines(notes), QStringList("old"));
    EXPECT_EQ(files(), before);
    EXPECT_EQ(StartSession(2, SystemManager).State, Opened::Yes);
}

TEST_F(ProgramTest, RefusesASecondLogInButForgetsACrashedOne) {
    const QString file = InData("TW002-manager.session");
    {
        QLockFile otherProgram(file);
        ASSERT_TRUE(otherProgram.lock());
        EXPECT_EQ(StartSession(2, SystemManager).State, Opened::LoggedInHere);
        EXPECT_EQ(StartSession(2, QStringLiteral("Bookkeeper")).State, Opened::Yes);
        EXPECT_EQ(OthersAtWork(), QStringList{QStringLiteral("manager")});
    }
    const pid_t crashing = fork();
    if (crashing == 0) {
        (new QLockFile(file))->lock();
        _exit(0); // without unlocking
    }
    waitpid(crashing, nullptr, 0);
    ASSERT_TRUE(QFile::exists(file));
    for (const char* left : {"MSF", "M01S2F02"}) // while others are at work
        CompanyDatabase().Execute(
            QStringLiteral(R"(INSERT INTO Locks("User", "Function", "Module Lock") VALUES(?, ?, 'AP'))"),
            {SystemManager, QString::fromLatin1(left)});
    QString reason;
    EXPECT_TRUE(MultiUser().LockMe(QStringLiteral("M01S2F02"), {}, {}, &reason)) << qPrintable(reason);
    EXPECT_EQ(StartSession(2, SystemManager).State, Opened::Yes);
}

TEST_F(ProgramTest, WhatAUserChoseEndsWithTheCompany) {
    ASSERT_EQ(StartSession(2, SystemManager).State, Opened::Yes);
    PayablesSettings() = {.QuickCheckDueLimit = QDate(2011, 4, 1), .YearEndOffered = true};
    const QDate farAhead(QDate::currentDate().year() + 20, 1, 1);
    const auto asksAbout = [&](const QDate& date) {
        User.Expect(QStringLiteral("Is the year %1 right?").arg(date.year()), AnswerYes);
        EXPECT_TRUE(IsYearRight(date, {}));
        EXPECT_TRUE(IsYearRight(date, {})); // once is enough
    };
    asksAbout(farAhead);
    ASSERT_EQ(StartSession(1, SystemManager).State, Opened::Yes);
    EXPECT_FALSE(PayablesSettings().QuickCheckDueLimit.isValid());
    EXPECT_FALSE(PayablesSettings().YearEndOffered);
    asksAbout(farAhead);
}

TEST(CommandLineTest, TakesKeysInAnyCase) {
    const CommandLine line = ReadCommandLine(
        {QStringLiteral("co=12"), QStringLiteral("User=Ann Pwd=a=b"), QStringLiteral("backup=no")});
    EXPECT_EQ(line.Company, 12);
    EXPECT_EQ(line.User, u"Ann");
    EXPECT_EQ(line.Password, u"a=b");
    EXPECT_TRUE(line.NoBackup);
    EXPECT_EQ(ReadCommandLine({QStringLiteral("ECO=1")}).Company, 0);
}

TEST_F(ProgramTest, CreatesAndDeletesACompany) {
    NewCompany company;
    company.Number = 7;
    company.Name = QStringLiteral("Seven Gables");
    company.DataFolder = InData("seven");
    EXPECT_EQ(CreateCompany(company), QString());
    EXPECT_NE(CreateCompany(company), QString());
    EXPECT_EQ(Security().Users(7), QStringList{SystemManager});
    ASSERT_EQ(StartSession(7, SystemManager).State, Opened::Yes);
    EXPECT_EQ(Session().CompanyName, company.Name);
    EndSession();
    WriteFile(InData("seven/Sep10-7.mdb"), {});
    WriteFile(InData("seven/Sep10-8.mdb"), {});
    ASSERT_TRUE(QFile::rename(company.DataFolder, InData("elsewhere"))); // as a share that is not connected
    User.Expect("cannot be reached", AnswerNo);
    EXPECT_THROW(DeleteCompany(7), Abandoned);
    EXPECT_EQ(Security().Users(7).size(), 1);
    ASSERT_TRUE(QFile::rename(InData("elsewhere"), company.DataFolder));
    const QString inTheWay = UpgradePath(InData("seven/TW007.MDB"));
    ASSERT_TRUE(QDir().mkdir(inTheWay));
    EXPECT_TRUE(DeleteCompany(7).contains(u"cannot be deleted"));
    ASSERT_TRUE(QDir().rmdir(inTheWay));
    EXPECT_EQ(DeleteCompany(7), QString());
    EXPECT_EQ(QDir(company.DataFolder).entryList(QDir::Files), QStringList{QStringLiteral("Sep10-8.mdb")});
    EXPECT_TRUE(Security().Users(7).isEmpty());
    company.DataFolder = InData("lost");
    EXPECT_EQ(CreateCompany(company), QString());
    ASSERT_TRUE(QDir(company.DataFolder).removeRecursively());
    User.Expect("cannot be reached", AnswerYes);
    EXPECT_EQ(DeleteCompany(7), QString());
    EXPECT_TRUE(Security().Users(7).isEmpty());
    company.DataFolder = InData("x/") + QString(250, u'x');
    EXPECT_TRUE(CreateCompany(company).contains(u"too long"));
}

TEST_F(ProgramTest, TheCopyOfTheUsersFileStandsInForOneThatIsLostOrDamaged) {
    const QString store = InData("TWUser.mdb"), copy = InData("TWUser-copy.mdb");
    clsUser user;
    ASSERT_TRUE(user.Read("=", 1, SystemManager));
    user.SetPassword(QStringLiteral("oak"));
    ASSERT_TRUE(user.Save());
    ASSERT_TRUE(user.Delete(2, "Bookkeeper"));
    UserStore().Close();
    const QByteArray sound = Content(store);
    const auto opens = [&](const char* message) {
        if (*message) User.Expect(QString::fromLatin1(message));
        EXPECT_EQ(Security().Open(), QString()) << message;
        EXPECT_TRUE(CheckPassword(1, SystemManager, QStringLiteral("oak")));
        EXPECT_EQ(Security().Users(2), QStringList{SystemManager});
        EXPECT_TRUE(QFile::exists(copy));
        UserStore().Close();
    };
    const QByteArray page(4096, '\xff');
    const auto group = QFile::ReadOwner | QFile::WriteOwner | QFile::ReadGroup | QFile::WriteGroup;
    for (const QByteArray& damaged :
         {QByteArray(), QByteArray("x"), page + sound.mid(4096), QByteArray(sound).replace(4096, 4096, page),
          QByteArray(sound).replace(sound.indexOf("Password hash"), 1, "X")}) {
        WriteFile(store, damaged);
        opens("was damaged.  Its copy");
        EXPECT_EQ(QFile::permissions(store) & ~(QFile::ReadUser | QFile::WriteUser), group);
    }
    EXPECT_EQ(QDir(UserDataFolder()).entryList({QStringLiteral("TWUser-damaged-*")}).size(), 5);
    ASSERT_TRUE(QFile::remove(store));
    opens("was missing.  Its copy");
    ASSERT_TRUE(QFile::remove(copy));
    opens("");
    {
        const FailingDisk disk(store.toStdString(), 1);
        opens("");
        EXPECT_EQ(disk.Left(), 0);
    }
    WriteFile(store, {});
    WriteFile(copy, "x");
    EXPECT_TRUE(Security().Open().contains(u"no good copy"));
    // Whoever removes both does not become the manager of books that are in use.
    ASSERT_TRUE(QFile::remove(store) && QFile::remove(copy));
    WriteFile(InData("TW001.MDB"), sound);
    EXPECT_EQ(Security().Open(), QString());
    RegisterSampleCompanies();
    EXPECT_EQ(Security().Companies().size(), 1);
}

TEST_F(ProgramTest, ASharedFolderThatIsNotConnectedIsNamedAndStaysEmpty) {
    UserStore().Close();
    const QTemporaryDir share;
    const auto name = [](const QString& folder) {
        ProgramSettings().setValue(QStringLiteral("TWWin/User"), folder);
    };
    name(share.filePath("books"));
    EXPECT_TRUE(Security().Open().contains(share.filePath("books, cannot be reached")));
    name(share.path());
    ProgramSettings().setValue("TWWin/LastCompany", 2);
    User.Expect("Begin a new list there?", AnswerNo);
    EXPECT_THROW(Security().Open(), Abandoned);
    EXPECT_TRUE(QDir(share.path()).isEmpty());
    User.Expect("Begin a new list there?", AnswerYes);
    EXPECT_EQ(Security().Open(), QString());
}

TEST_F(ProgramTest, AfterAnotherProgramHasReplacedTheUsersFileNoOldPasswordCounts) {
    const QString store = InData("TWUser.mdb"), replacing = InData("replacing");
    clsUser manager, bookkeeper;
    ASSERT_TRUE(manager.Read("=", 1, SystemManager) && bookkeeper.Read("=", 1, Bookkeeper));
    manager.SetPassword(QStringLiteral("new"));
    ASSERT_TRUE(manager.Save() && QFile::copy(store, replacing));
    manager.SetPassword(QStringLiteral("old"));
    ASSERT_TRUE(manager.Save() && QFile::remove(store) && QFile::rename(replacing, store));
    bookkeeper.Access = "GLR";
    EXPECT_TRUE(bookkeeper.Save());
    UserStore().Close();
    ASSERT_TRUE(QFile::remove(store));
    User.Expect(QStringLiteral("was missing.  Its copy"));
    EXPECT_EQ(Security().Open(), QString());
    EXPECT_TRUE(CheckPassword(1, SystemManager, QStringLiteral("new")));
    EXPECT_TRUE(bookkeeper.Read("=", 1, Bookkeeper) && bookkeeper.Access() == u"GLR");
}

TEST_F(ProgramTest, NeitherAChangeOfUsersNorTheReturnOfTheirFileSuffersFromBeingKilled) {
    const QString store = InData("TWUser.mdb"), copy = InData("TWUser-copy.mdb");
    const auto access = [](const QString& file) {
        Database database(file);
        clsUser user(database);
        EXPECT_TRUE(database.IsSound() && user.Read("=", 2, "Bookkeeper"));
        return user.Access().toInt();
    };
    const auto open = [] {
        Consenting consenting;
        UserInterface* before = SetUserInterface(&consenting);
        EXPECT_EQ(Security().Open(), QString());
        SetUserInterface(before);
        UserStore().Close();
    };
    UserStore().Close();
    int last = 0;
    for (int moment = 0; moment < 21; ++moment) {
        KillAfter(moment * 700, [&](const auto& begun) {
            UserStore().Open(store);
            clsUser user;
            user.Read("=", 2, "Bookkeeper");
            for (int i = last + 1; i < last + 100; ++i) {
                user.Access = QString::number(i);
                user.Save();
                if (i == last + 1) begun();
            }
        });
        const int kept = access(copy), stored = access(store);
        EXPECT_GT(stored, last);
        EXPECT_TRUE(kept == stored || kept == stored + 1) << kept << " beside " << stored;
        last = kept;

        const QByteArray sound = Content(store), page(4096, 'x');
        if (moment % 3 == 0)
            QFile::remove(store);
        else
            WriteFile(store, moment % 3 == 1 ? page : QByteArray(sound).replace(4096, 4096, page));
        KillAfter(moment * 1500, [&](const auto& begun) {
            begun();
            open();
        });
        open();
        EXPECT_EQ(access(store), last);
        EXPECT_EQ(access(copy), last);
    }
}

TEST_F(ProgramTest, AllOfANewPathIsOpenToTheGroup) {
    ASSERT_TRUE(MakeSharedFolder(InData("firm/books/2010")));
    for (const char* folder : {"firm", "firm/books", "firm/books/2010"}) {
        const QFile::Permissions may = QFile::permissions(InData(folder));
        EXPECT_TRUE(may & QFile::WriteGroup && may & QFile::ExeGroup && !(may & QFile::ReadOther)) << folder;
    }
}

TEST_F(CompanyFileTest, ABackupBringsDamagedBooksBack) {
    Rename("before");
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    Rename("after");
    ASSERT_TRUE(QFile::copy(InData("Sep10-2.mdb"), InData("Oct10-2.mdb"))); // will be processed again

    WriteFile(InData("TW002.MDB"), QByteArray(50000, 'x'));
    QString told;
    try {
        Name();
    } catch (const DatabaseError& problem) {
        told = problem.Text();
    }
    EXPECT_TRUE(told.contains(u"\"Repair and Compact Data\"")) << qPrintable(told);
    EndSession();
    WriteFile(InData("Sep10-2.mdb"), "x");
    EXPECT_EQ(StartSession(2, SystemManager).State, Opened::Damaged);
    EXPECT_EQ(RestoreBackup(LatestBackup()), QString());
    Open();
    EXPECT_EQ(Name(), u"before");
    EXPECT_TRUE(Database(InData("Sep10-2.mdb")).HasTable(QStringLiteral("GL Postings")));
    EXPECT_FALSE(QFile::exists(InData("Oct10-2.mdb")));
    for (const char* kept : {"TW002-replaced-*.MDB", "Sep10-2-replaced-*.mdb", "Oct10-2-replaced-*.mdb"})
        EXPECT_EQ(QDir(UserDataFolder()).entryList({QString::fromLatin1(kept)}).size(), 1) << kept;
}

TEST_F(CompanyFileTest, UnderTheirOldNamesTheReplacedFilesUndoARestore) {
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    Rename("after");
    Database(InData("Sep10-2.mdb")).Execute(QStringLiteral(R"(DELETE FROM "GL Postings")"));
    const QByteArray month = Content(InData("Sep10-2.mdb"));
    ASSERT_TRUE(QFile::copy(InData("Sep10-2.mdb"), InData("Oct10-2.mdb")));
    QString replaced;
    ASSERT_EQ(RestoreBackup(LatestBackup(), &replaced), QString());
    EXPECT_TRUE(RestoreBackup(replaced).contains(u"is a data file, not a backup"));
    Open();
    EXPECT_NE(Name(), u"after");
    EndSession();

    const QString mark = QFileInfo(replaced).completeBaseName().mid(int(qstrlen("TW002")));
    for (const QFileInfo& kept : QDir(UserDataFolder()).entryInfoList({u'*' + mark + u'*'})) {
        const QString old = kept.filePath().remove(mark);
        EXPECT_TRUE(QFile::remove(old) || !QFile::exists(old));
        EXPECT_TRUE(QFile::rename(kept.filePath(), old));
    }
    Open();
    EXPECT_EQ(Name(), u"after");
    EXPECT_EQ(Content(InData("Sep10-2.mdb")), month);
    EXPECT_TRUE(QFile::exists(InData("Oct10-2.mdb")));
}

TEST_F(CompanyFileTest, NobodyLogsInDuringARepairOrSavesIntoAFileThatWasMovedAway) {
    const QString books = InData("TW002.MDB"), kept = InData("Wrong-TW002.MDB");
    ASSERT_TRUE(QFile::copy(books, InData("TW002-old.MDB")));
    ASSERT_TRUE(QFile::rename(books, kept));
    User.Expect(QStringLiteral("could not be read or written")); // as when the server is out of reach
    Rename("lost");
    ASSERT_TRUE(QFile::rename(InData("TW002-old.MDB"), books));
    User.Expect(QStringLiteral("was moved or replaced while it was open"));
    Rename("lost");
    const QString lock = ReplacementLock();
    EndSession();
    {
        const FileReplacement repair(lock);
        const int tries = std::exchange(Database::LockedTries, 0);
        const OpeningResult result = StartSession(2, SystemManager);
        Database::LockedTries = tries;
        EXPECT_EQ(result.State, Opened::InUse);
        EXPECT_TRUE(result.Reason.contains(u"is being restored or repaired")) << qPrintable(result.Reason);
    }
    Open();
}

TEST_F(CompanyFileTest, WhoWorksOnThoughHisComputerSeemedToHaveStoppedIsSeenAgain) {
    const QString file = InData("TW002-manager.session"), vendors = QStringLiteral("M01S1F02");
    HeldLock entry;
    for (const bool byCommand : {true, false}) {
        ForgetSession(SystemManager);
        CompanyDatabase().Execute(QStringLiteral("DELETE FROM Locks"));
        if (byCommand)
            NoteActivity();
        else
            EXPECT_TRUE(entry.Take(vendors, QStringLiteral("BRIGHT")));
        EXPECT_TRUE(Content(file).startsWith(QByteArray::number(getpid()) + '\n'));
        EXPECT_FALSE(CompanyDatabase()
                         .QueryValue(QStringLiteral(R"(SELECT 1 FROM Locks WHERE "Function" = 'MSF')"))
                         .IsNull());
    }
    ForgetSession(SystemManager);
    LogInElsewhere("manager");
    QString reason;
    EXPECT_FALSE(entry.Take(vendors, QStringLiteral("BRIGHT"), {}, &reason));
    EXPECT_EQ(reason, u"User 'Manager' is already logged in to this company on computer yard-office.");
    EndSession();
    EXPECT_TRUE(QFile::exists(file)) << "it is the other computer's";
}

TEST_F(CompanyFileTest, WhoWakesUpInTheMidstOfASaveLeavesBooksAloneThatOthersGuardSince) {
    const QString file = CompanyDatabasePath();
    EndSession();
    Database asleep(file);
    Transaction save(asleep);
    asleep.ExecuteScript(QStringLiteral("CREATE TABLE Late (Row)"));
    {
        QFile books(file); // by somebody who doesn't see the locks
        ASSERT_TRUE(books.open(QFile::ReadWrite) && books.seek(68));
        books.write("same", 4);
    }
    const QByteArray present = Content(file);
    QThread::sleep(2);
    EXPECT_THROW(save.Commit(), DatabaseError);
    save.Rollback();
    EXPECT_TRUE(Content(file) == present);
}

// Up to version 3.40 SQLite locks the first of these bytes before it undoes half a save, later only the others.
TEST_F(CompanyFileTest, HalfASaveStaysForSomeSecondsAndNobodyComesWhileItIsUndone) {
    const QByteArray path = QFile::encodeName(CompanyDatabasePath());
    EndSession();
    WriteFile(QString::fromUtf8(path) + QStringLiteral("-journal"), "half a save");
    sqlite3_vfs* system = sqlite3_vfs_find("unix");
    const auto opens = (int (*)(const char*, int, int))system->xGetSystemCall(system, "open");
    const auto locks = (int (*)(int, int, ...))system->xGetSystemCall(system, "fcntl");
    const auto closes = (int (*)(int))system->xGetSystemCall(system, "close");
    constexpr off_t newcomers = 0x40000000, readers = newcomers + 2;
    for (const off_t first : {newcomers, readers}) {
        const int books = opens(path.constData(), O_RDWR, 0);
        struct flock lock = {F_WRLCK, SEEK_SET, first, 1, 0};
        const QScopedValueRollback stays(SecondsForTheRest, 4);
        EXPECT_EQ(locks(books, F_SETLK, &lock), -1);
        SecondsForTheRest = 0;
        EXPECT_EQ(locks(books, F_SETLK, &lock), 0);
        const pid_t other = fork();
        if (other == 0) {
            lock = {F_RDLCK, SEEK_SET, newcomers, 1, 0};
            _exit(fcntl(books, F_SETLK, &lock) == 0);
        }
        int getsIn = -1;
        waitpid(other, &getsIn, 0);
        EXPECT_EQ(getsIn, 0);
        closes(books);
    }
}

TEST_F(CompanyFileTest, OnTheOwnDiskHalfASaveIsUndoneAtOnceUnlessOthersAreAtWork) {
    const QString path = CompanyDatabasePath(), archive = GLArchiveFileName({2010, 5, 1}, true);
    for (const bool isShared : {false, true}) {
        EndSession();
        const pid_t killed = fork();
        if (killed == 0) {
            Database books(path);
            books.Attach(archive, "archive");
            books.ExecuteScript(QStringLiteral(
                R"(PRAGMA cache_spill = 1; PRAGMA main.cache_size = 1; PRAGMA archive.cache_size = 1; )"
                R"(BEGIN; UPDATE "GL Accounts" SET Name = 'half'; UPDATE "JC Detail" SET Amount = 0; )"
                R"(UPDATE archive."GL Postings" SET Amount = 0)"));
            _exit(0);
        }
        waitpid(killed, nullptr, 0);
        for (const QString& file : {path, archive})
            ASSERT_GT(QFileInfo(file + QStringLiteral("-journal")).size(), 0);
        if (isShared) LogInElsewhere("ann");
        const QScopedValueRollback stays(SecondsForTheRest, isShared ? 1 : 3600); // nobody waits that long
        QElapsedTimer timer;
        timer.start();
        Open();
        const Database month(archive);
        EXPECT_GE(timer.elapsed(), isShared ? 1000 : 0);
        EXPECT_EQ(CompanyDatabase()
                      .QueryValue(QStringLiteral(R"(SELECT count(*) FROM "GL Accounts" WHERE Name = 'half')"))
                      .ToInt(),
                  0);
    }
}

TEST_F(CompanyFileTest, NobodyGoesOnInBooksThatWereRestoredConvertedOrRebuiltMeanwhile) {
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    Rename("after");
    for (const char* done : {"restored", "converted", "rebuilt"}) {
        Database asleep(CompanyDatabasePath()); // on another computer
        EXPECT_EQ(asleep.Execute(QStringLiteral(R"(DELETE FROM Locks WHERE "User" = 'BOB')")), 0);
        if (done == QByteArray("restored")) {
            ASSERT_EQ(RestoreBackup(LatestBackup()), QString());
        } else if (done == QByteArray("rebuilt")) {
            CompanyDatabase().Close();
            QByteArray file = Content(CompanyDatabasePath());
            WriteFile(CompanyDatabasePath(),
                      file.replace(file.size() - 4096, 4096, QByteArray(4096, '\xff')));
            EXPECT_TRUE(RepairCompany().Report.contains(u"rebuilt"));
        } else {
            CompanyDatabase().ExecuteScript(QStringLiteral(R"(DROP INDEX "Locks By user")"));
            EndSession();
        }
        Open();
        EXPECT_NE(Name(), u"after");
        EXPECT_TRUE(CompanyLayout().Matches(CompanyDatabase()));
        EXPECT_TRUE(asleep.IsReplaced());
        EXPECT_THROW(asleep.Execute(QStringLiteral(R"(DELETE FROM "Control Information")")), DatabaseError);
        EXPECT_FALSE(CompanyDatabase().IsReplaced());
    }
}

TEST_F(CompanyFileTest, WhatARepairCannotWriteOverGivesWayWithItsJournal) {
    Rename("kept");
    CompanyDatabase().Close();
    const QByteArray file = Content(CompanyDatabasePath()), lost(4096, '\xff');
    for (const qsizetype page : {file.size() - 4096, qsizetype(0)}) { // without the first it is no database
        WriteFile(CompanyDatabasePath(), QByteArray(file).replace(page, 4096, lost));
        {
            const FailingDisk disk(CompanyDatabasePath().toStdString(), 1000, FailingDisk::Writing);
            EXPECT_TRUE(RepairCompany().Report.contains(u"rebuilt"));
            EXPECT_EQ(disk.Left() < 1000, page > 0);
        }
        EXPECT_FALSE(QFile::exists(CompanyDatabasePath() + QStringLiteral("-journal")));
        Open();
        EXPECT_EQ(Name(), u"kept");
        EXPECT_TRUE(CompanyDatabase().IsSound());
        CompanyDatabase().Close();
    }
}

TEST_F(CompanyFileTest, NobodySavesBetweenTheCopiesOfABackupButSoonAfter) {
    class : public Consenting {
        bool ProgressMade(int percent) override {
            const auto save = [] {
                Database(CompanyDatabasePath()).Execute(QStringLiteral("DELETE FROM Locks"));
            };
            if (percent == 15) { // the company has been copied, the months not all
                EXPECT_THROW(save(), DatabaseError);
            } else if (percent == 25) { // the copies are being tested
                EXPECT_NO_THROW(save());
            }
            return true;
        }
    } other;
    const int tries = std::exchange(Database::LockedTries, 0);
    SetUserInterface(&other);
    EXPECT_EQ(MakeBackup(BackupFolder()), QString());
    SetUserInterface(&User);
    Database::LockedTries = tries;
}

TEST_F(CompanyFileTest, WhatCannotBeOpenedIsToldFromWhatIsLost) {
    CompanyDatabase().ExecuteScript(
        QStringLiteral("CREATE TABLE Future(Number INTEGER) STRICT; INSERT INTO Future VALUES(1);"));
    EndSession();
    EXPECT_EQ(StartSession(2, SystemManager).State, Opened::Failed) << "a newer program's books";
    WriteFile(InData("TW002.MDB"), {});
    EXPECT_EQ(StartSession(2, SystemManager).State, Opened::NoBooks);
    WriteFile(InData("TW002.MDB"), Content(InData("Sep10-2.mdb")));
    EXPECT_EQ(StartSession(2, SystemManager).State, Opened::NoBooks);
    EXPECT_EQ(Content(InData("TW002.MDB")), Content(InData("Sep10-2.mdb")));
    QFile::remove(InData("TW002.MDB"));
    EXPECT_EQ(StartSession(2, SystemManager).State, Opened::NoFile);
    clsCompany company;
    ASSERT_TRUE(company.Read("=", 2));
    company.DataPath = "unmounted";
    company.Save();
    EXPECT_EQ(StartSession(2, SystemManager).State, Opened::Failed);
}

TEST_F(CompanyFileTest, BooksOfANewerProgramStayAsTheyAreAndItsUserLearnsToUpdateThisOne) {
    const QByteArray own = Content(InData("TW002.MDB"));
    const int number = LayoutNumber(CompanyDatabase());
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "Tmp Layout" SET Number = Number + 1)"));
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    EndSession();
    const QByteArray newer = Content(InData("TW002.MDB"));
    const auto isTold = [](const QString& text) { return text.contains(u"update the program"); };
    const OpeningResult opening = StartSession(2, SystemManager);
    EXPECT_EQ(opening.State, Opened::Failed);
    EXPECT_TRUE(isTold(opening.Reason)) << qPrintable(opening.Reason);
    EXPECT_EQ(Content(InData("TW002.MDB")), newer);
    WriteFile(InData("TW002.MDB"), own);
    Open();
    const QString refusal = RestoreBackup(LatestBackup());
    EXPECT_TRUE(isTold(refusal)) << qPrintable(refusal);
    EXPECT_EQ(LayoutNumber(CompanyDatabase()), number);
}

TEST_F(CompanyFileTest, WithoutControlInformationThereIsNoBackup) {
    CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM "Control Information")"));
    EXPECT_NE(MakeBackup(BackupFolder()), QString());
    EXPECT_EQ(LatestBackup(), QString());
}

TEST_F(CompanyFileTest, OnlyTheBooksOfThisCompanyAreRestored) {
    const QByteArray good = Content(InData("TW002.MDB"));
    for (const char* change :
         {R"(CREATE TRIGGER Evil AFTER DELETE ON Locks BEGIN DELETE FROM "GL Accounts"; END)",
          "CREATE VIEW Evil AS SELECT 1", "CREATE TABLE Future AS SELECT 1 AS Number"}) {
        CompanyDatabase().Execute(QString::fromLatin1(change));
        ASSERT_EQ(MakeBackup(BackupFolder()), QString());
        EndSession();
        WriteFile(InData("TW002.MDB"), good);
        Open();
        EXPECT_NE(RestoreBackup(LatestBackup()), QString()) << change;
        EXPECT_TRUE(CompanyDatabase().IsOpen());
    }
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    Rename("after");
    Session().CompanyName = QStringLiteral("Oak & Sons");
    User.Expect(QStringLiteral("\"Demonstration Company, Inc.\", not of \"Oak & Sons\""), AnswerNo);
    EXPECT_NE(RestoreBackup(LatestBackup()), QString());
    EXPECT_EQ(Name(), u"after");
}

TEST_F(CompanyFileTest, BooksCopiedToAnotherNumberAreRestoredUnderIt) {
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "Control Information" SET "Company number" = 3)"));
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    Rename("after");
    ASSERT_EQ(RestoreBackup(LatestBackup()), QString());
    Open();
    EXPECT_NE(Name(), u"after");
    EXPECT_EQ(ControlInfo().CompanyNumber(), 2);
}

TEST_F(CompanyFileTest, MissingMonthsOutliveTheNextBackupAndComeBack) {
    const QByteArray august = Content(InData("Aug10-2.mdb"));
    ASSERT_TRUE(QFile::copy(InData("Aug10-2.mdb"), InData("Oct10-2.mdb"))); // of a later month
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    for (const char* month : {"Aug10-2.mdb", "Sep10-2.mdb", "Oct10-2.mdb"})
        ASSERT_TRUE(QFile::remove(InData(month)));
    User.Expect(QStringLiteral("\"Repair and Compact Data\":\n\nAug10-2.mdb\nSep10-2.mdb\nOct10-2.mdb"));
    for (int i = 0; i < 2; ++i) EXPECT_EQ(MakeBackup(BackupFolder()), QString());
    EXPECT_EQ(KeptBackups(2).size(), 1);

    User.Expect(QStringLiteral("Aug10-2.mdb\nSep10-2.mdb\n\nBring them back?"), AnswerNo);
    EXPECT_TRUE(RepairCompany().Report.contains(u"still missing"));
    EXPECT_FALSE(QFile::exists(InData("Aug10-2.mdb")));
    Open();
    ControlInfo().Update([](clsControlInfo& information) { information.MayChangeGLOpenMonth = true; });
    User.Expect(QStringLiteral("\n\nAug10-2.mdb\n\nBring them back?"), AnswerYes);
    EXPECT_TRUE(RepairCompany().Report.contains(u"Aug10-2.mdb, backup of "));
    EXPECT_EQ(Content(InData("Aug10-2.mdb")).size(), august.size());
    EXPECT_FALSE(QFile::exists(InData("Sep10-2.mdb")));
    EXPECT_FALSE(RepairCompany().Report.contains(u"missing"));
    Open();
    ControlInfo().Update([](clsControlInfo& information) { information.MayChangeGLOpenMonth = false; });
    ASSERT_TRUE(QDir(BackupFolder()).removeRecursively());
    EXPECT_TRUE(RepairCompany().Report.contains(u"Sep10-2.mdb is missing, and no backup"));
}

TEST_F(CompanyFileTest, TheWholeMonthOutlivesOneThatWasBegunAnew) {
    const QString month = InData("Sep10-2.mdb");
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    Database(month).Execute(QStringLiteral(R"(UPDATE "GL Postings" SET Cleared = 1)"));
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    EXPECT_TRUE(KeptBackups(2).isEmpty()) << "nothing was lost";

    const auto count = [&month] {
        Database archive(month);
        return clsGLPosting(archive).RecordCount();
    };
    const int postings = count();
    ASSERT_TRUE(QFile::remove(month));
    User.Expect(QStringLiteral("Begin a new archive for"), AnswerYes);
    {
        const GLWaitingPostings waiting = CountGLPostings();
        ASSERT_TRUE(ProcessGLPostings(waiting.AP, waiting.AR, waiting.PR, waiting.GJ));
    }
    const int processed = count();
    User.Expect(QStringLiteral("\"Merge General Ledger Archives\":\n\nSep10-2.mdb"));
    for (int i = 0; i < 2; ++i) EXPECT_EQ(MakeBackup(BackupFolder()), QString());
    ASSERT_EQ(KeptBackups(2).size(), 1);
    const QString whole = InData("whole.mdb"); // as the message says
    JlCompress::extractFile(DefaultBackupFolder() + u'/' + KeptBackups(2)[0], QStringLiteral("Sep10-2.mdb"),
                            whole);
    EXPECT_EQ(MergeArchives(QDate(2010, 9, 1), {whole}, {}).size(), 1);
    EXPECT_EQ(count(), postings + processed);
}

TEST_F(CompanyFileTest, ABackupFromBeforeARestoreOrRepairOutlivesTheNextOneInEachPlace) {
    const QStringList sticks{InData("one"), InData("two")};
    const auto kept = [](const QString& stick) {
        return int(QDir(stick).entryList({QStringLiteral("TWDATA2-kept-*")}).size());
    };
    class : public Consenting {
        int Message(const QString& text, int, const QString&) override { return Said << text, AnswerOK; }

    public:
        QStringList Said;
    } listener;
    const auto backUpTwice = [&](const char* message, int number) {
        SetUserInterface(&listener);
        for (const QString& stick : sticks) {
            listener.Said.clear();
            for (int i = 0; i < 2; ++i) EXPECT_EQ(MakeBackup(stick), QString());
            EXPECT_EQ(kept(stick), number) << message;
            ASSERT_EQ(listener.Said.size(), 1) << message;
            EXPECT_TRUE(listener.Said[0].contains(QLatin1String(message))) << qPrintable(listener.Said[0]);
            EXPECT_FALSE(listener.Said[0].contains(u"archives")) << "their postings would come twice";
        }
        SetUserInterface(&User);
    };
    for (const QString& stick : sticks) ASSERT_EQ(MakeBackup(stick), QString());
    const QString friday = InData("friday.Zip");
    ASSERT_TRUE(QFile::copy(BackupFileName(sticks[0]), friday));
    Rename("monday");
    {
        Database month(InData("Sep10-2.mdb"));
        clsGLPosting posting(month);
        posting.AddNew();
        posting.Description = "Monday's";
        ASSERT_TRUE(posting.Save());
    }
    ASSERT_TRUE(QFile::copy(InData("Sep10-2.mdb"), InData("Oct10-2.mdb")));
    for (const QString& stick : sticks) {
        ASSERT_EQ(MakeBackup(stick), QString());
        QFile backup(BackupFileName(stick)); // by a computer whose clock is ahead
        ASSERT_TRUE(backup.open(QFile::ReadWrite));
        backup.setFileTime(QDateTime::currentDateTime().addDays(1), QFile::FileModificationTime);
    }
    ASSERT_EQ(RestoreBackup(friday), QString());
    Open();
    backUpTwice("If that restore was a mistake, restore this backup.", 1);
    ASSERT_EQ(RestoreBackup(sticks[1] + u'/' + QDir(sticks[1]).entryList({QStringLiteral("*-kept-*")})[0]),
              QString());
    Open();
    EXPECT_EQ(Name(), u"monday");
    backUpTwice("from before the books were restored", 2);

    CompanyDatabase().Close();
    WriteFile(InData("TW002.MDB"), Content(InData("TW002.MDB")).chopped(4096) + QByteArray(4096, '\xff'));
    const RepairResult repaired = RepairCompany();
    ASSERT_TRUE(repaired.Report.contains(u"has been rebuilt")) << qPrintable(repaired.Report);
    Open();
    backUpTwice("from before the books were repaired", 3);

    CompanyDatabase().Close(); // nothing is replaced
    ASSERT_TRUE(QFile::remove(InData("TW002.MDB")));
    ASSERT_EQ(RestoreBackup(friday), QString());
    Open();
    backUpTwice("from before the books were restored", 4);
}

TEST_F(CompanyFileTest, ARepairTakesNoPostingsThatARestoreHasUndone) {
    const QStringList months{InData("Aug10-2.mdb"), InData("Sep10-2.mdb")}; // closed, and open
    const QString friday = InData("friday");
    ASSERT_EQ(MakeBackup(friday), QString());
    for (const QString& month : months)
        Database(month).Execute(QStringLiteral(R"(UPDATE "GL Postings" SET Description = 'Monday''s')"));
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    ASSERT_EQ(RestoreBackup(BackupFileName(friday)), QString());
    for (const char* september : {"brought back from the backup", "missing now, since no backup"}) {
        Open();
        for (const QString& month : months) WriteFile(month, {});
        const QString report = RepairCompany().Report;
        EXPECT_TRUE(report.contains(QLatin1String(september))) << qPrintable(report);
        EXPECT_TRUE(Content(months[0]).contains("Monday's"));
        EXPECT_FALSE(Content(months[1]).contains("Monday's"));
        QDir(friday).removeRecursively();
    }
    ASSERT_EQ(RestoreBackup(LatestBackup()), QString()); // which undoes the first restore
    WriteFile(months[1], {});
    EXPECT_TRUE(RepairCompany().Report.contains(u"brought back from the backup"));
    EXPECT_TRUE(Content(months[1]).contains("Monday's"));
}

TEST_F(CompanyFileTest, ABackupThatIsKilledLosesNoMonth) {
    const QString august = InData("Aug10-2.mdb"), saved = InData("saved");
    ASSERT_TRUE(QFile::copy(august, saved));
    for (const QString& month : MonthArchives(UserDataFolder()))
        if (month != u"Aug10-2.mdb" && month != u"Sep10-2.mdb") QFile::remove(InData("") + month);
    for (int moment = 0; moment < 15; ++moment) {
        QDir(DefaultBackupFolder()).removeRecursively();
        if (!QFile::exists(august)) QFile::copy(saved, august);
        ASSERT_EQ(MakeBackup(BackupFolder()), QString());
        ASSERT_TRUE(QFile::remove(august));
        const QString backup = LatestBackup();
        EndSession();
        KillAfter(moment * 30000, [](const auto& begun) {
            Consenting consenting;
            SetUserInterface(&consenting);
            Open();
            begun();
            MakeBackup(BackupFolder());
        });
        Open();
        EXPECT_TRUE(QFile::exists(backup));
        EXPECT_TRUE(MonthsInBackups().FetchMonth(QStringLiteral("Aug10-2.mdb"), InData("fetched")).isValid())
            << moment;
        ASSERT_EQ(RestoreBackup(backup), QString());
        Open();
    }
}

TEST_F(ProgramTest, ANewCompanyNeitherReplacesTheBackupOfADeletedOneNorTakesItsMonths) {
    NewCompany company;
    company.Number = 7;
    company.DataFolder = InData("seven");
    const auto create = [&company](const char* name) {
        company.Name = QString::fromLatin1(name);
        company.OpenYear = 2010;
        ASSERT_EQ(CreateCompany(company), QString());
        ASSERT_EQ(StartSession(7, SystemManager).State, Opened::Yes);
    };
    create("Seven Gables");
    const QString month = InData("seven/Dec09-7.mdb");
    ASSERT_TRUE(QFile::copy(InData("Aug10-2.mdb"), month));
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    const QString notes =
        InData("seven/TW007.backups"); // another computer names the shared folder differently
    WriteFile(notes, Content(notes).replace(BackupFolder().toUtf8(), "Z:/Backup"));
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    EXPECT_TRUE(KeptBackups(7).isEmpty());
    EndSession();
    ASSERT_EQ(DeleteCompany(7), QString());

    create("Oak & Sons");
    User.Expect(QStringLiteral("TWDATA7-kept-"));
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    ASSERT_EQ(KeptBackups(7).size(), 1);
    const QString question = QStringLiteral("a backup of \"Seven Gables\", not of \"Oak & Sons\"");
    User.Expect(question, AnswerNo);
    EXPECT_FALSE(RepairCompany().Report.contains(u"Dec09"));
    WriteFile(month, {}); // damaged
    User.Expect(question, AnswerNo);
    EXPECT_TRUE(RepairCompany().Report.contains(u"missing now, since no backup"));
}

TEST_F(CompanyFileTest, TwoFirmsThatShareABackupFolderKeepTheirBackups) {
    const QString backup = BackupFileName(BackupFolder()), notes = InData("TW002.backups");
    const auto longAgo = [&notes] {
        const QByteArray year = QDateTime::currentDateTimeUtc().toString(QStringLiteral("yyyy-")).toUtf8();
        WriteFile(notes, Content(notes).replace(year, "2011-"));
    };
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    longAgo(); // a copy of the file, for instance, has a time of its own
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    EXPECT_TRUE(KeptBackups(2).isEmpty());

    ASSERT_TRUE(MakeSharedFolder(InData("oak")));
    CopyWhole(InData("TW002.MDB"), InData("oak/TW002.MDB"));
    const SessionRecord own = Session();
    const auto enter = [](const QString& folder, const QString& name) {
        Session().DataPath = folder;
        Session().CompanyName = name;
        CompanyDatabase().Open(CompanyDatabasePath());
        ControlInfo().Update([&name](clsControlInfo& information) { information.CompanyName = name; });
    };
    longAgo();
    enter(InData("oak"), QStringLiteral("Oak & Sons"));
    User.Expect(QStringLiteral("Another backup was there already."));
    for (int i = 0; i < 2; ++i) EXPECT_EQ(MakeBackup(DefaultBackupFolder()), QString());
    EXPECT_EQ(KeptBackups(2).size(), 1);

    enter(own.DataPath, own.CompanyName);
    const QByteArray theirs = Content(backup);
    const QString refusal = MakeBackup(BackupFolder());
    EXPECT_TRUE(refusal.contains(u"\"Oak & Sons\"") && refusal.contains(u"another folder"))
        << qPrintable(refusal);
    EXPECT_EQ(Content(backup), theirs);
    EXPECT_EQ(KeptBackups(2).size(), 1);
}

TEST_F(CompanyFileTest, SticksByTurnsTakeBackupsUnderACorrectedName) {
    const QString stick = InData("stick"), other = InData("other");
    const auto change = [&] {
        EXPECT_TRUE(QFile::rename(stick, InData("pocket")) && QFile::rename(other, stick) &&
                    QFile::rename(InData("pocket"), other));
    };
    ASSERT_EQ(MakeBackup(stick), QString());
    ASSERT_TRUE(MakeSharedFolder(other));
    change();
    QThread::msleep(4000); // their times tell them apart
    ASSERT_EQ(MakeBackup(stick), QString());
    ControlInfo().Update([](clsControlInfo& information) { information.CompanyName = "Oak & Sons"; });
    Session().CompanyName = QStringLiteral("Oak & Sons");
    for (int turn = 0; turn < 3; ++turn) {
        EXPECT_EQ(MakeBackup(stick), QString());
        change();
    }
    EXPECT_TRUE(QDir(stick).entryList({QStringLiteral("*-kept-*")}).isEmpty());
    EXPECT_TRUE(QDir(other).entryList({QStringLiteral("*-kept-*")}).isEmpty());
}

TEST_F(CompanyFileTest, NothingIsRenamedOverAFileThatColleaguesHaveOpen) {
    const WindowsShare share;
    const QString stick = InData("stick"), backup = BackupFileName(stick), document = InData("sales.xml");
    QString problem;
    for (const char* name : {"before", "after"}) {
        Rename(name);
        EXPECT_EQ(MakeBackup(stick), QString());
        clsUser user;
        ASSERT_TRUE(user.Read("=", 2, "Bookkeeper"));
        user.SetPassword(QString::fromLatin1(name));
        user.Save();
        EXPECT_TRUE(WriteXml(document, {QString::fromLatin1(name), {}, {}}, problem)) << qPrintable(problem);
        EXPECT_TRUE(Content(document).contains(name));
        EXPECT_EQ(KnownBackups().size(), 1);
    }
    WindowsShare::Kept = "sales.xml";
    EXPECT_FALSE(WriteXml(document, {QStringLiteral("later"), {}, {}}, problem));
    EXPECT_TRUE(problem.contains(u"sales.xml is open in another program")) << qPrintable(problem);
    EXPECT_TRUE(Content(document).contains("after"));
    EXPECT_EQ(QDir(UserDataFolder()).entryList({QStringLiteral("sales.*")}).size(), 1);
    Rename("later");
    ASSERT_EQ(RestoreBackup(backup), QString());
    Open();
    EXPECT_EQ(Name(), u"after");
    EndSession();
    UserStore().Close();
    WriteFile(InData("TWUser.mdb"), "no database");
    User.Expect(QStringLiteral("Its copy has taken its place"));
    EXPECT_EQ(Security().Open(), QString());
    EXPECT_TRUE(CheckPassword(2, QStringLiteral("Bookkeeper"), QStringLiteral("after")));
    for (const char* folder : {"", "stick"})
        EXPECT_TRUE(QDir(InData(folder))
                        .entryList({QStringLiteral("*.standby"), QStringLiteral("*.dismissed")})
                        .isEmpty());
}

TEST_F(ProgramTest, AFileThatIsWrittenAnewIsOldOrNewAfterACrash) {
    const QString notes = InData("notes");
    for (const bool isKept : {false, true})
        for (int renamings = 0;; ++renamings) {
            const QString kept = isKept ? InData("kept") : QString(), fresh = InData("fresh");
            ASSERT_TRUE(WriteLines(notes, {QStringLiteral("old")}));
            WriteFile(fresh, "new");
            const pid_t writing = fork();
            if (writing == 0) {
                const WindowsShare share(renamings);
                MoveOver(fresh, notes, notes, kept);
                _exit(1);
            }
            int ended = 0;
            waitpid(writing, &ended, 0);
            const QString text = ReadLines(notes).value(0);
            EXPECT_TRUE(text == u"old" || text == u"new") << renamings;
            FinishMove(notes);
            EXPECT_EQ(Content(notes), text.toUtf8()) << renamings;
            if (isKept && text == u"new") {
                EXPECT_EQ(Content(kept), "old") << renamings;
            }
            if (isKept) QFile::remove(kept);
            if (ended != 0) {
                EXPECT_EQ(text, u"new");
                break;
            }
        }
}

TEST_F(CompanyFileTest, AShareThatRefusesChangesOfRightsTakesAllFiles) {
    const QTemporaryDir otherDisk(QStringLiteral("/dev/shm/XXXXXX"));
    const QString document = otherDisk.filePath(QStringLiteral("sales.xml"));
    WriteFile(document, "<a/>");
    const RefusedRights share;
    EXPECT_FALSE(QFile::setPermissions(InData("TW002.MDB"), DataFilePermissions));
    ASSERT_TRUE(QFile::remove(InData("TWArch.MDB")) || !QFile::exists(InData("TWArch.MDB")));
    EXPECT_TRUE(StartMonthArchive({2010, 10, 1}));

    const QString folder = InData("new/backups");
    ASSERT_EQ(MakeBackup(folder), QString());
    Rename("after");
    WriteFile(InData("Sep10-2.mdb"), {});
    const RepairResult repaired = RepairCompany();
    EXPECT_TRUE(repaired.Done && repaired.Report.contains(u"brought back")) << qPrintable(repaired.Report);
    ASSERT_EQ(RestoreBackup(BackupFileName(folder)), QString());
    Open();
    EXPECT_NE(Name(), u"after");

    QString problem;
    EXPECT_TRUE(FileAway(document, QFileInfo(document).lastModified(), problem)) << qPrintable(problem);
    EXPECT_FALSE(QFile::exists(document));
    const QDir processed(InData("Processed"));
    ASSERT_EQ(processed.entryList(QDir::Files).size(), 1);
    EXPECT_EQ(Content(processed.filePath(processed.entryList(QDir::Files)[0])), "<a/>");

    NewCompany company;
    company.Number = 7;
    company.Name = QStringLiteral("Seven Gables");
    company.DataFolder = InData("seven");
    company.OpenYear = 2010;
    EXPECT_EQ(CreateCompany(company), QString());
    EXPECT_EQ(StartSession(7, SystemManager).State, Opened::Yes);
}

TEST_F(CompanyFileTest, AnOlderBackupIsRestoredIntoThePresentArchiveFolder) {
    ASSERT_TRUE(QDir().mkpath(InData("elsewhere")));
    ASSERT_TRUE(QFile::copy(InData("Sep10-2.mdb"), InData("elsewhere/Oct10-2.mdb")));
    CompanyDatabase().Execute(QStringLiteral(R"(ALTER TABLE "GL Accounts" DROP COLUMN "Blank lines")"));
    ControlInfo().Update([](clsControlInfo& information) { information.ArchiveDataPath = "elsewhere"; });
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    ControlInfo().Update([](clsControlInfo& information) { information.ArchiveDataPath = ""; });
    ASSERT_EQ(RestoreBackup(LatestBackup()), QString());
    EXPECT_TRUE(QFile::exists(InData("elsewhere/Oct10-2.mdb")));
    EXPECT_TRUE(QFile::exists(InData("Oct10-2.mdb")));
    Open();
    EXPECT_EQ(ControlInfo().ArchiveDataPath(), QString());
    EXPECT_TRUE(CompanyLayout().Matches(CompanyDatabase()));

    CompanyDatabase().Close(); // only the backup knows the folder now
    WriteFile(InData("TW002.MDB"), QByteArray(9000, 'x'));
    ASSERT_EQ(RestoreBackup(LatestBackup()), QString());
    Open();
    EXPECT_EQ(ControlInfo().ArchiveDataPath(), u"elsewhere");
}

TEST_F(CompanyFileTest, ACrashWhileAnArchiveIsWrittenStopsNoBackupAndSpoilsNoLaterArchive) {
    const QString archive = InData("Sep10-2.mdb"), journal = archive + QStringLiteral("-journal");
    const auto crash = [&] {
        const pid_t crashing = fork();
        if (crashing == 0) {
            Database half(archive);
            half.ExecuteScript(
                QStringLiteral(R"(PRAGMA cache_spill = 1; PRAGMA cache_size = 1; )"
                               R"(BEGIN; CREATE TABLE Big(Text TEXT);WITH RECURSIVE n(i) AS (SELECT 1 )"
                               R"(UNION ALL SELECT i + 1 FROM n WHERE i < 900)INSERT INTO Big )"
                               R"(SELECT hex(zeroblob(2000)) FROM n;UPDATE "GL Postings" SET Amount = 0;)"));
            _exit(0);
        }
        waitpid(crashing, nullptr, 0);
        ASSERT_TRUE(QFile::exists(journal));
    };
    crash();
    EXPECT_EQ(MakeBackup(BackupFolder()), QString());
    EXPECT_FALSE(QFile::exists(journal));
    crash();
    ASSERT_TRUE(StartMonthArchive(ControlInfo().EarliestGLPostingDate()));
    Database fresh(archive);
    EXPECT_TRUE(fresh.IsSound());
    EXPECT_EQ(clsGLPosting(fresh).RecordCount(), 0);
}

TEST_F(CompanyFileTest, ABrokenOrForeignBackupChangesNothing) {
    const QString stick = UserDataFolder() + QStringLiteral("/stick");
    ASSERT_TRUE(QDir().mkpath(BackupFileName(stick))); // unreadable, even for an administrator
    EXPECT_TRUE(MakeBackup(stick).contains(u"Please choose another folder."));
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    Rename("after");
    const QString backup = LatestBackup();
    const QByteArray whole = Content(backup);
    QByteArray flipped = whole;
    flipped[1000] = char(~flipped[1000]); // within the first file; some bytes between them mean nothing
    for (const QByteArray& broken :
         {whole.left(whole.size() / 2), whole.chopped(10), flipped, QByteArray()}) {
        WriteFile(backup, broken);
        EXPECT_NE(RestoreBackup(backup), QString());
    }
    EXPECT_TRUE(RestoreBackup(UserDataFolder()).contains(u"cannot be read")); // which is no damage
    ASSERT_EQ(StartSession(1, SystemManager).State, Opened::Yes);
    WriteFile(backup, whole);
    EXPECT_TRUE(RestoreBackup(backup).contains(u"belongs to a company with number 2."));
    Open();
    EXPECT_EQ(Name(), u"after");
    EXPECT_TRUE(QDir(UserDataFolder()).entryList({QStringLiteral("*.unpacked")}).isEmpty());
}

TEST_F(CompanyFileTest, ARestoreThatWasCutShortIsFinishedAtTheNextOpening) {
    Rename("restored");
    EndSession();
    ASSERT_TRUE(QDir().mkpath(InData("TW002.restore")));
    ASSERT_TRUE(QFile::copy(InData("TW002.MDB"), InData("TW002.restore/TW002.MDB")));
    ASSERT_TRUE(QFile::copy(InData("Sep10-2.mdb"), InData("Oct10-2.mdb")));
    WriteFile(InData("TW002.MDB"), "half");
    Open();
    EXPECT_EQ(Name(), u"restored");
    EXPECT_FALSE(QFile::exists(InData("TW002.restore")));
    EXPECT_FALSE(QFile::exists(InData("Oct10-2.mdb"))) << "what is processed again would come twice";
}

class RestoreTest : public CompanyFileTest {
protected:
    RestoreTest() {
        const QString there = InData("months");
        MakeSharedFolder(there);
        for (const QString& month : MonthArchives(UserDataFolder()))
            EXPECT_TRUE(QFile::rename(UserDataFolder() + u'/' + month, there + u'/' + month));
        ControlInfo().Update([](clsControlInfo& information) { information.ArchiveDataPath = "months"; });
        EXPECT_EQ(MakeBackup(BackupFolder()), QString());
        backup = LatestBackup();
        Rename("after");
        Database(InData("months/Aug10-2.mdb")).Execute(QStringLiteral(R"(DELETE FROM "GL Postings")"));
        EXPECT_TRUE(QFile::remove(InData("months/Apr09-2.mdb")));
        EXPECT_TRUE(QFile::copy(InData("months/Aug10-2.mdb"), InData("months/Oct10-2.mdb")));
    }
    // The last of the archives can't be read, nor can anything take its place.
    static void Spoil() {
        EXPECT_TRUE(QFile::remove(InData("months/Sep10-2.mdb")));
        EXPECT_TRUE(QDir().mkdir(InData("months/Sep10-2.mdb")));
    }
    static QMap<QString, QByteArray> Archives() {
        QMap<QString, QByteArray> found;
        for (const QFileInfo& file : QDir(InData("months")).entryInfoList(QDir::Files))
            found[file.fileName()] = Content(file.filePath()).mid(100); // the first bytes count changes
        return found;
    }
    void CutShort() const {
        const QString accepted = InData("TW002.restore/TW002.MDB");
        for (int tries = 0; tries < 20 && !QFileInfo::exists(accepted); ++tries) {
            const pid_t restoring = fork();
            if (restoring == 0) {
                RestoreBackup(backup);
                _exit(0);
            }
            while (!QFileInfo::exists(accepted) && waitpid(restoring, nullptr, WNOHANG) == 0)
                QThread::usleep(50);
            ::kill(restoring, SIGKILL);
            waitpid(restoring, nullptr, 0);
        }
        ASSERT_TRUE(QFileInfo::exists(accepted));
    }
    QString backup;
};

TEST_F(RestoreTest, WhatFailsIsUndoneAtOnceAndAfterACrash) {
    Spoil();
    const QMap<QString, QByteArray> before = Archives();
    const auto check = [&before] {
        Open();
        EXPECT_EQ(Name(), u"after");
        EXPECT_EQ(Archives(), before);
        EXPECT_FALSE(QFileInfo::exists(InData("TW002.restore")));
        EXPECT_TRUE(QDir(UserDataFolder()).entryList({QStringLiteral("*replaced*")}).isEmpty());
        EndSession();
    };
    const QString failure = RestoreBackup(backup);
    EXPECT_TRUE(failure.contains(u"Sep10-2") && failure.contains(u"The books are as they were."))
        << qPrintable(failure);
    check();

    Open();
    CutShort();
    EndSession();
    User.Expect(QStringLiteral("The books are as they were."));
    check();

    JlCompress::extractDir(backup, InData("TW002.restore")); // as an older version has left it
    User.Expect(QStringLiteral("The books are as they were."));
    check();
}

TEST_F(RestoreTest, WhatWasCutShortIsFinishedByAComputerThatReachesTheArchives) {
    CutShort();
    EndSession();
    const QString there = InData("months"), elsewhere = InData("elsewhere");
    ASSERT_TRUE(QFile::rename(there, elsewhere));
    for (int isMounted = 0; isMounted < 2; ++isMounted) {
        const OpeningResult result = StartSession(2, SystemManager);
        EXPECT_EQ(result.State, Opened::NoFile);
        EXPECT_TRUE(result.Reason.contains(u"months cannot be reached")) << qPrintable(result.Reason);
        EXPECT_TRUE(isMounted ? QDir(there).isEmpty() : QDir().mkdir(there));
    }
    ASSERT_TRUE(QDir().rmdir(there) && QFile::rename(elsewhere, there));
    Open();
    EXPECT_NE(Name(), u"after");
    EXPECT_TRUE(Archives().contains(QStringLiteral("Apr09-2.mdb")));
    EXPECT_FALSE(Archives().contains(QStringLiteral("Oct10-2.mdb")));
    EXPECT_FALSE(QFileInfo::exists(InData("TW002.restore")));
}

TEST_F(CompanyFileTest, AnEmptiedMonthIsRefusedAndComesBackFromABackup) {
    const QString month = InData("Sep10-2.mdb");
    const auto postings = [&month] {
        Database archive(month);
        return clsGLPosting(archive).RecordCount();
    };
    const int before = postings();
    ASSERT_GT(before, 0);
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    const QString backup = LatestBackup();
    {
        QFile onStick(backup); // once summer time has ended
        ASSERT_TRUE(onStick.open(QFile::ReadWrite));
        onStick.setFileTime(QFileInfo(backup).lastModified().addSecs(-3600), QFile::FileModificationTime);
    }
    EXPECT_EQ(UnreachedBackup(), QString());
    const QByteArray good = Content(backup);
    {
        const FailingDisk disk(month.toStdString(), 1);
        EXPECT_FALSE(RepairCompany().Report.contains(u"damaged"));
        EXPECT_EQ(disk.Left(), 0);
        Open();
    }
    WriteFile(month, {});
    User.Expect(QStringLiteral("Repair and Compact Data"));
    EXPECT_FALSE(OpenMonthArchive().IsOpen());
    EXPECT_TRUE(MakeBackup(BackupFolder()).contains(u"Sep10-2.mdb"));
    EXPECT_EQ(Content(backup), good);
    {
        const FullDisk full(100);
        EXPECT_THROW(MonthsInBackups().FetchMonth("Sep10-2.mdb", InData("fresh")), DatabaseError)
            << "it is there, and must not be begun anew";
    }
    RepairResult result = RepairCompany();
    EXPECT_TRUE(result.Done && result.Report.contains(u"brought back")) << qPrintable(result.Report);
    EXPECT_EQ(postings(), before);
    EXPECT_EQ(QDir(UserDataFolder()).entryList({QStringLiteral("Sep10-2-damaged-*")}).size(), 1);

    // A backup made when nobody noticed restores all the rest.
    const QTemporaryDir folder;
    WriteFile(folder.filePath(QStringLiteral("Sep10-2.mdb")), {});
    ASSERT_TRUE(QFile::copy(InData("TW002.MDB"), folder.filePath(QStringLiteral("TW002.MDB"))));
    ASSERT_TRUE(JlCompress::compressDir(backup, folder.path()));
    Open();
    Rename("after");
    User.Expect(QStringLiteral("stay as they are now: Sep10-2.mdb"));
    EXPECT_EQ(RestoreBackup(backup), QString());
    EXPECT_EQ(postings(), before);
    Open();
    EXPECT_NE(Name(), u"after");

    EXPECT_EQ(UnreachedBackup(), QString());
    QFile::remove(backup);
    EXPECT_TRUE(UnreachedBackup().contains(u"by Manager on ")) << "the one that others made";
    WriteFile(month, {});
    result = RepairCompany();
    EXPECT_TRUE(result.Report.contains(u"missing now, since no backup")) << qPrintable(result.Report);
    EXPECT_EQ(postings(), 0);
}

TEST_F(CompanyFileTest, ADamagedMonthKeepsItsPostingsAndTakesTheLostOnesFromABackup) {
    const QString month = InData("Sep10-2.mdb");
    const auto postings = [&month] {
        Database archive(month);
        return clsGLPosting(archive).RecordCount();
    };
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    {
        Database archive(month);
        clsGLPosting later(archive);
        later.AddNew();
        later.Description = "later";
        ASSERT_TRUE(later.Save());
    }
    const int all = postings();
    const QByteArray sound = Content(month);
    const auto page = [&month](const char* table, const char* which) {
        return (Database(month)
                    .QueryValue(QStringLiteral("SELECT %1(pageno) FROM dbstat WHERE name = ? AND pagetype = "
                                               "'leaf'")
                                    .arg(QLatin1String(which)),
                                {table})
                    .ToInt() -
                1) *
               4096;
    };
    const qint64 index = page("sqlite_autoindex_JC Jobs_1", "min"), first = page("GL Postings", "min"),
                 last = page("GL Postings", "max");
    ASSERT_LT(first, last);
    const QByteArray lost(4096, '\xff');
    const auto repair = [&](const QByteArray& damaged, const char* told) {
        WriteFile(month, damaged);
        const QString report = RepairCompany().Report;
        EXPECT_TRUE(report.contains(QLatin1String(told))) << qPrintable(report);
        return postings();
    };
    EXPECT_EQ(repair(QByteArray(sound).replace(index, 4096, lost), "All its postings could be read."), all);
    EXPECT_EQ(repair(QByteArray(sound).replace(first, 4096, lost), "brought back from the backup"), all);
    QFile::remove(LatestBackup());
    const int left = repair(sound.left(last), "missing now, since no backup");
    EXPECT_TRUE(left > 0 && left < all) << left;
    EXPECT_EQ(repair(QByteArray(sound).replace(0, 4096, lost), "All its postings could be read."), all);
    EXPECT_EQ(repair(QByteArray(sound).replace(sound.indexOf("\"Description\"") + 1, 1, "X"),
                     "All its postings could be read."),
              all);
    EXPECT_EQ(repair(lost, "missing now"), 0);
}

TEST_F(CompanyFileTest, InvoicesAndOrdersThatARepairHasLostCanBeEnteredAgain) {
    clsAPInvoice lift, bill;
    ASSERT_TRUE(lift.Read("=", "HEART", "R5093", clsAPInvoice::Processed) && lift.Paid());
    clsARInvoice door, sale;
    ASSERT_TRUE(door.Read("=", "OAKTER", "2024", clsARInvoice::ProcessedCopy));
    bill.Assign(lift);
    bill.InvType = clsAPInvoice::Pending;
    bill.Operation = "0";
    bill.Paid = false;
    for (const clsAPLine& line : lift.Lines()) bill.Lines.Add().Assign(line);
    sale.Assign(door);
    sale.Processed = clsARInvoice::PendingCopy;
    for (const clsARLine& line : door.Lines()) sale.Lines.Add().CopyFields(line);
    const size_t lines = door.Lines().size();
    clsAPCheck check; // it still pays the same
    ASSERT_TRUE(check.Read("=", lift.Payments().front().Check()));
    check.Cleared = true;
    ASSERT_TRUE(check.Save());
    EndSession();

    QByteArray file = Content(InData("TW002.MDB"));
    for (const char* lost :
         {"Lift, two weeks", "Unit 14: balcony door", "Monthly maintenance", "Roof of the clinic"})
        file.replace(file.indexOf(lost) / 4096 * 4096, 4096, QByteArray(4096, '\xff'));
    WriteFile(InData("TW002.MDB"), file);
    NoteActivity(); // after a crash the file is tested
    EXPECT_EQ(StartSession(2, SystemManager).State, Opened::Damaged);
    const QString report = RepairCompany().Report;
    EXPECT_TRUE(
        report.contains(u"PO Pending, AP Lines, AR InvoiceLines, AR RecurringLines, PO Pending Line."))
        << qPrintable(report);
    Open();
    ASSERT_FALSE(clsAPInvoice().Read("=", "HEART", "R5093") || clsARInvoice().Read("=", "OAKTER", "2024"));
    const Rows left = CompanyDatabase().Query(R"(SELECT DISTINCT "table" FROM pragma_foreign_key_check)");
    for (const Values& table : left) EXPECT_TRUE(table[0].ToText().endsWith(u"Payments"));
    bill.SaveWhole();
    sale.SaveWhole();
    ARInvoiceBatch batch;
    EXPECT_TRUE(APInvoiceRun().Process() && ProcessPendingInvoices({2010, 9, 15}, batch));
    ASSERT_TRUE(lift.Read("=", "HEART", "R5093", clsAPInvoice::Processed));
    EXPECT_TRUE(lift.Paid()) << "the next check run would pay it again";
    ASSERT_TRUE(door.Read("=", "OAKTER", "2024", clsARInvoice::ProcessedCopy));
    EXPECT_EQ(door.Lines().size(), lines);
    EXPECT_EQ(door.Balance(), Money());
}

TEST_F(CompanyFileTest, LinesThatAnOlderRepairHasLeftGoWithTheNextOne) {
    const auto count = [](const char* table) {
        return CompanyDatabase()
            .QueryValue(QStringLiteral(R"(SELECT count(*) FROM "%1")").arg(QLatin1String(table)))
            .ToInt();
    };
    const qint64 payments = count("AP JC Payments");
    ASSERT_GT(payments, 0);
    CompanyDatabase().ExecuteScript(QStringLiteral(R"(PRAGMA foreign_keys = OFF; )"
                                                   R"(DELETE FROM "AP Invoices")"));
    const QString report = RepairCompany().Report;
    EXPECT_TRUE(report.contains(u"left of them in AP Lines is deleted")) << qPrintable(report);
    Open();
    EXPECT_EQ(count("AP Lines"), 0);
    EXPECT_EQ(count("AP JC Payments"), payments);
    EXPECT_FALSE(RepairCompany().Report.contains(u"deleted"));
}

TEST_F(CompanyFileTest, BooksWithADamagedBeginningOrDefinitionAreRepairedWholeAtTheLogIn) {
    const auto records = [] {
        qint64 count = 0;
        for (const Values& table : CompanyDatabase().Query(
                 QStringLiteral("SELECT name FROM sqlite_master WHERE type = 'table' AND name <> ''")))
            count += CompanyDatabase()
                         .QueryValue(QStringLiteral(R"(SELECT count(*) FROM "%1")").arg(table[0].ToText()))
                         .ToInt();
        return count;
    };
    const qint64 all = records();
    CompanyDatabase().ExecuteScript(QStringLiteral(R"(CREATE TABLE ""(Evil))"));
    EndSession();
    const QString books = InData("TW002.MDB");
    const QByteArray sound = Content(books);
    const qsizetype checks = sound.indexOf(R"(CREATE TABLE "AP Checks")");
    const struct {
        const char* What;
        qsizetype Place;
        QByteArray Bytes;
    } cases[] = {
        {"lost sector", 0, QByteArray(512, '\0')},
        {"lost page", 0, QByteArray(4096, '\xff')},
        {"size of the pages", 16, "\x02"},
        {"can only be read", 18, "\x81"},
        {"reserved part of each page", 20, "\x40"},
        {"unknown format", 47, "\x05"},
        {"number of pages with definitions", 103, "\xff"},
        {"number of rows in a page", sound.indexOf("Lift, two weeks") / 4096 * 4096 + 4, "\x01"},
        {"kind of a column", sound.indexOf("NOCASE", checks), "M"},
        {"name of a column", sound.indexOf("Cleared", checks), "X"},
        {"name of a table", sound.indexOf(R"(CREATE TABLE "GL Postings")") + 14, "X"},
    };
    for (const auto& [what, place, bytes] : cases) {
        SCOPED_TRACE(what);
        WriteFile(books, QByteArray(sound).replace(place, bytes.size(), bytes));
        NoteActivity(); // after a crash the file is tested
        EXPECT_EQ(StartSession(2, SystemManager).State, Opened::Damaged);
        const QString report = RepairCompany().Report;
        EXPECT_TRUE(report.contains(u"All records could be read")) << qPrintable(report);
        Open();
        EXPECT_EQ(records(), all);
        EndSession();
    }
}

TEST_F(CompanyFileTest, ARepairNamesTheTablesOfWhichAnotherFileHasTakenThePlace) {
    EndSession();
    const QByteArray sound = Content(InData("TW002.MDB")), month = Content(InData("Dec09-2.mdb"));
    WriteFile(InData("TW002.MDB"), month + sound.mid(month.size()));
    EXPECT_EQ(StartSession(2, SystemManager).State, Opened::NoBooks);
    const QString report = RepairCompany().Report;
    for (const char* table : {"Control Information", "GL Accounts"})
        EXPECT_TRUE(report.contains(QLatin1String(table))) << qPrintable(report);
}

TEST_F(CompanyFileTest, ASectorThatReadsAsOnesGivesNoAccountWrongBalances) {
    QByteArray books = Content(InData("TW002.MDB"));
    int number = 0;
    qsizetype balances = 0; // of an account that reaches into the next sector of its page
    clsGLAccount row;
    for (const clsGLAccount& account : Each(row)) {
        const qsizetype name = books.indexOf(account.Name().toUtf8() + "PD");
        if (name < 0 || name % 512 < 420 || name % 4096 > 3584) continue;
        number = account.Account();
        balances = (name / 512 + 1) * 512;
    }
    ASSERT_GT(number, 0);
    EndSession();
    WriteFile(InData("TW002.MDB"), books.replace(balances, 512, QByteArray(512, '\xff')));
    NoteActivity(); // after a crash the file is tested
    EXPECT_EQ(StartSession(2, SystemManager).State, Opened::Damaged);
    EXPECT_TRUE(RepairCompany().Report.contains(u"missing in: GL Accounts."));
    Open();
    EXPECT_FALSE(clsGLAccount().Read("=", number));
}

TEST_F(CompanyFileTest, RepairKeepsAllRowsThatCanBeReadAndNothingElse) {
    const QString countMonths = QStringLiteral(R"(SELECT count(*) FROM "Invoice Months")"),
                  books = InData("TW002.MDB"), original = InData("original");
    const qint64 months = CompanyDatabase().QueryValue(countMonths).ToInt();
    ASSERT_GT(months, 0);
    CompanyDatabase().ExecuteScript(QStringLiteral(
        R"(DROP TABLE "Invoice Months";CREATE TRIGGER Evil AFTER INSERT ON "JC Projects" )"
        R"(BEGIN DELETE FROM "GL Accounts"; END;DELETE FROM "JC Projects";WITH RECURSIVE n(i) AS (SELECT 1 )"
        R"(UNION ALL SELECT i + 1 FROM n WHERE i < 20000)INSERT INTO "JC Projects"(Project, Name)SELECT i, )"
        R"('row ' || i || hex(zeroblob(CASE WHEN i % 500 THEN 40 ELSE 5000 END)) FROM n;)"));
    const qint64 root =
        CompanyDatabase()
            .QueryValue(QStringLiteral("SELECT rootpage FROM sqlite_master WHERE name = 'JC Projects'"))
            .ToInt();
    const qint64 inner =
        CompanyDatabase() // which leads to the rows before it
            .QueryValue(QStringLiteral("SELECT min(pageno) FROM dbstat WHERE name = 'JC "
                                       "Projects' AND pagetype = 'internal' AND path <> '/'"))
            .ToInt();
    ASSERT_GT(inner, 0);
    EndSession();
    ASSERT_TRUE(QFile::copy(books, original));
    const QByteArray sound = Content(books);
    const qsizetype page = sound.indexOf("row 2501") / 4096 * 4096,
                    other = sound.indexOf("row 7501") / 4096 * 4096;
    const struct {
        const char* What;
        QByteArray File;
        int Least; // rows that are left
    } cases[] = {
        {"lost page", QByteArray(sound).replace(page, 4096, QByteArray(4096, '\xff')), 19900},
        {"other rows in its place", QByteArray(sound).replace(page, 4096, sound.mid(other, 4096)), 19900},
        {"half a page is zero", QByteArray(sound).replace(page + 2048, 2048, QByteArray(2048, '\0')), 19900},
        {"rows in the place of the page that leads to all",
         QByteArray(sound).replace((root - 1) * 4096, 4096, sound.mid(page, 4096)), 0},
        {"cut within a page", sound.left(other + 3000), 7400},
        {"cut before a page that leads to others", sound.left((inner - 1) * 4096), 15000},
    };
    for (const auto& damaged : cases) {
        SCOPED_TRACE(damaged.What);
        WriteFile(books, damaged.File);
        NoteActivity(); // after a crash the file is tested
        EXPECT_EQ(StartSession(2, SystemManager).State, Opened::Damaged);
        const RepairResult result = RepairCompany();
        EXPECT_TRUE(result.Done && result.Report.contains(u"JC Projects")) << qPrintable(result.Report);
        Open();
        Database& rebuilt = CompanyDatabase();
        EXPECT_TRUE(CompanyLayout().Matches(rebuilt)) << "the damaged file's own definitions came along";
        EXPECT_GE(rebuilt.QueryValue(countMonths).ToInt(), months) << "an older file was not completed";
        rebuilt.Attach(original, "original");
        const qint64 left =
            rebuilt.QueryValue(QStringLiteral(R"(SELECT count(*) FROM main."JC Projects")")).ToInt();
        EXPECT_GT(left, damaged.Least);
        EXPECT_LT(left, 20000);
        for (const Values& table : rebuilt.Query(QStringLiteral(
                 "SELECT name FROM original.sqlite_master WHERE type = 'table' AND name NOT IN "
                 "('Locks', 'sqlite_sequence')")))
            EXPECT_TRUE(rebuilt
                            .QueryValue(QStringLiteral(R"(SELECT * FROM main."%1" )"
                                                       R"(EXCEPT SELECT * FROM original."%1")")
                                            .arg(table[0].ToText()))
                            .IsNull())
                << qPrintable(table[0].ToText());
        EndSession();
        EXPECT_NE(StartSession(2, SystemManager).State, Opened::Damaged);
        EndSession();
    }
}
