#include "Company.h"
#include <QRandomGenerator>
#include <QTemporaryDir>
#include <QThread>
#include <csignal>
#include <fcntl.h>
#include <sqlite3.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

class clsTotal : public Record {
public:
    explicit clsTotal(Database& database) : Record(database, "Totals", "clsTotal") {}
    AutoNumber Key{this, "Key"};
    Field<Money> Amount{this, "Amount"};
    Field<QString> Note{this, "Note"};

protected:
    void Describe(TableLayout&) const override {}
};

class DatabaseTest : public testing::Test {
protected:
    DatabaseTest() {
        Layout.Add<clsTotal>();
        Data.Open(Make("TW001.MDB"), Database::Create);
    }
    ~DatabaseTest() override { Database::LockedTries = 20; }

    QString Make(const char* name) { // a file with one total of 0
        const QString path = Folder.filePath(QString::fromLatin1(name));
        Database made(path, Database::Create);
        Layout.CreateTables(made);
        clsTotal total(made);
        total.AddNew();
        EXPECT_TRUE(total.Save());
        return path;
    }
    static Money TotalIn(Database& database) {
        return database.QueryValue(QStringLiteral("SELECT sum(Amount) FROM Totals")).ToMoney();
    }
    // The work in a process of its own; it must not touch this one's databases.
    static pid_t Start(const std::function<void()>& work) {
        const pid_t child = fork();
        if (child != 0) return child;
        try {
            work();
            _exit(0);
        } catch (const std::exception& problem) {
            qWarning("%s", problem.what());
            _exit(1);
        }
    }
    // Ends this process in the last moment before a commit to several files holds.
    static void DieBeforeCommit() {
        static sqlite3_vfs dying = *sqlite3_vfs_find(nullptr);
        static const auto remove = dying.xDelete;
        dying.zName = "dying";
        dying.xDelete = [](sqlite3_vfs* disk, const char* name, int waits) {
            if (waits && strstr(name, "-mj")) raise(SIGKILL);
            return remove(disk, name, waits);
        };
        sqlite3_vfs_register(&dying, true);
    }
    static bool Ended(pid_t child) {
        int status = 0;
        waitpid(child, &status, 0);
        return WIFEXITED(status) && WEXITSTATUS(status) == 0;
    }

    ScriptedUser User;
    // In memory where there is such a folder: what is tested needs no disk, only many commits.
    QTemporaryDir Folder{
        (QFileInfo(QStringLiteral("/dev/shm")).isWritable() ? QStringLiteral("/dev/shm") : QDir::tempPath()) +
        QStringLiteral("/databasetest-XXXXXX")};
    LayoutSet Layout;
    Database Data;
};

} // namespace

TEST_F(DatabaseTest, TwoProcessesThatAddToOneTotalLoseNothing) {
    const auto addThousand = [path = Data.FileName()] {
        Database database(path);
        database.ExecuteScript(QStringLiteral("PRAGMA synchronous = OFF"));
        clsTotal total(database);
        for (int i = 0; i < 1000; ++i) {
            if (!total.Read("=", 1)) throw std::runtime_error("not read");
            total.Amount.Add(0.01_usd);
            if (!total.Save()) throw std::runtime_error("not saved");
        }
    };
    const pid_t first = Start(addThousand), second = Start(addThousand);
    EXPECT_TRUE(Ended(first));
    EXPECT_TRUE(Ended(second));
    EXPECT_EQ(TotalIn(Data), 20_usd);
}

TEST_F(DatabaseTest, AProcessKilledAtAnyMomentLeavesBothFilesAsBeforeOrAsAfter) {
    const QString company = Data.FileName(), archive = Make("Sep10-1.mdb");
    Data.Close();
    for (int round = 0; round < 50; ++round) {
        int started[2];
        ASSERT_EQ(pipe(started), 0);
        const pid_t child = Start([&] {
            Database database(company);
            database.Attach(archive, "archive");
            const QString filler(20000, u'x'); // several pages, so that there are many moments
            for (;;) {
                Transaction transaction(database);
                for (const char* schema : {"main", "archive"})
                    database.Execute(QStringLiteral("UPDATE %1.Totals SET Amount = Amount + 10000, Note = ?")
                                         .arg(QString::fromLatin1(schema)),
                                     {filler});
                transaction.Commit();
                if (write(started[1], "1", 1) != 1) _exit(1);
            }
        });
        char first;
        ASSERT_EQ(read(started[0], &first, 1), 1);
        QThread::usleep(ulong(QRandomGenerator::global()->bounded(10000)));
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        close(started[0]);
        close(started[1]);
        Database one(company), other(archive);
        ASSERT_EQ(TotalIn(one), TotalIn(other)) << "after " << round << " kills";
    }
}

// While a journal may come back, a power cut undoes the save that it belongs to.
TEST_F(DatabaseTest, ASaveOnADiskWaitsUntilItsJournalHasGoneThere) {
    const QTemporaryDir disk;
    const QString path = disk.filePath(QStringLiteral("TW001.MDB"));
    ASSERT_TRUE(QFile::copy(Data.FileName(), path));
    EXPECT_TRUE(Ended(Start([&path] {
        static sqlite3_vfs watched = *sqlite3_vfs_find(nullptr);
        static const auto remove = watched.xDelete;
        static bool waited = false;
        watched.zName = "watched";
        watched.xDelete = [](sqlite3_vfs* files, const char* name, int waits) {
            waited = waits;
            return remove(files, name, waits);
        };
        sqlite3_vfs_register(&watched, true);
        Database(path).Execute(QStringLiteral("UPDATE Totals SET Amount = 1"));
        if (!waited) throw std::runtime_error("not waited");
    })));
}

TEST_F(DatabaseTest, ACrashIsUndoneInBothFilesWhereverTheyAreByThen) {
    const QString folder = Folder.filePath(QStringLiteral("Archive")), away = folder + u'2';
    ASSERT_TRUE(QDir().mkdir(folder));
    const QString company = Data.FileName(), archive = Make("Archive/Sep10-1.mdb");
    Data.Close();
    const pid_t child = Start([&] {
        DieBeforeCommit();
        Database database(company);
        database.Attach(archive, "archive");
        Transaction transaction(database);
        for (const char* schema : {"main", "archive"})
            database.Execute(
                QStringLiteral("UPDATE %1.Totals SET Amount = 10000").arg(QLatin1String(schema)));
        transaction.Commit();
    });
    EXPECT_FALSE(Ended(child));
    // The next computer has the folder under another name, and the archive's drive is connected later.
    ASSERT_TRUE(QDir().rename(folder, away));
    const QTemporaryDir other;
    const QString moved = other.filePath(QStringLiteral("Company"));
    ASSERT_TRUE(QDir().mkdir(moved));
    for (const QString& name : QDir(Folder.path()).entryList(QDir::Files))
        ASSERT_TRUE(QFile::copy(Folder.filePath(name), moved + u'/' + name) &&
                    QFile::remove(Folder.filePath(name)));
    // While nobody can tell whether the save was completed, neither file may take it for that.
    const QString mark = moved + u'/' + QDir(moved).entryList({QStringLiteral("*-mj*")}).value(0);
    ASSERT_TRUE(QFile::remove(mark) && QFile::link(mark, mark));
    EXPECT_THROW(Database(moved + QStringLiteral("/TW001.MDB")), DatabaseError);
    // A colleague may have no right to read it. Nobody can read a folder.
    ASSERT_TRUE(QFile::remove(mark) && QDir().mkdir(mark));
    Database first(moved + QStringLiteral("/TW001.MDB")), second(away + QStringLiteral("/Sep10-1.mdb"));
    EXPECT_EQ(TotalIn(first), 0_usd);
    EXPECT_EQ(TotalIn(second), 0_usd);
}

TEST_F(DatabaseTest, ASaveInTwoFilesNeedsNoFolderThatItIsNotIn) {
    const QString archive = Make("Sep10-1.mdb"), share = Folder.filePath("Share");
    ASSERT_TRUE(QDir().mkdir(share));
    Make("Share/TW003.MDB");
    ASSERT_TRUE(QDir(share).removeRecursively() &&
                QFile::link(share, share)); // nobody can tell what it holds
    Data.Attach(archive, "archive");
    Transaction transaction(Data);
    for (const char* schema : {"main", "archive"})
        Data.Execute(QStringLiteral("UPDATE %1.Totals SET Amount = 10000").arg(QLatin1String(schema)));
    transaction.Commit();
    EXPECT_EQ(TotalIn(Data), 1_usd);
}

// An older disk takes as long for each page that it has to find as for a hundred in a row.
TEST_F(DatabaseTest, TheSystemReadsAFileOnceAndKeepsItWhileOthersSave) {
    const QTemporaryDir disk(QStringLiteral("disk-XXXXXX")); // the other folders of the tests lie in memory
    const QString path = disk.filePath(QStringLiteral("TW001.MDB"));
    Data.ExecuteScript(
        QStringLiteral("CREATE TABLE Letters (Text); INSERT INTO Letters VALUES (zeroblob(30000000))"));
    Data.Execute(QStringLiteral("VACUUM INTO ?"), {path});
    const int file = open(QFile::encodeName(path).constData(), O_RDONLY);
    const auto length = size_t(lseek(file, 0, SEEK_END));
    void* const content = mmap(nullptr, length, PROT_READ, MAP_SHARED, file, 0);
    const auto isInMemory = [&] {
        std::vector<uchar> pages((length + 4095) / 4096);
        return mincore(content, length, pages.data()) == 0 &&
               std::all_of(pages.begin(), pages.end(), [](uchar is) { return is & 1; });
    };
    fsync(file);
    posix_fadvise(file, 0, 0, POSIX_FADV_DONTNEED);
    Database own(path), colleague(path);
    for (int tries = 0; tries < 6000 && !isInMemory(); ++tries) QThread::msleep(10);
    EXPECT_TRUE(isInMemory());
    for (Database* user : {&colleague, &own}) {
        EXPECT_EQ(user->Execute(QStringLiteral("UPDATE Totals SET Amount = 1")), 1);
        EXPECT_TRUE(isInMemory());
    }
    munmap(content, length);
    close(file);
}

TEST_F(DatabaseTest, FilesThatCannotBeUsedAreNamedAndStayAsTheyAre) {
    const QString text = Folder.filePath(QStringLiteral("notes.MDB"));
    QFile notes(text);
    ASSERT_TRUE(notes.open(QIODevice::WriteOnly));
    notes.write(QByteArray(5000, 'n'));
    notes.close();
    const auto error = [](const std::function<void()>& work) {
        try {
            work();
            return QString();
        } catch (const DatabaseError& problem) {
            return problem.Text();
        }
    };
    EXPECT_TRUE(error([&] { Database database(text); }).contains(u"notes.MDB is damaged or not a database."));
    EXPECT_TRUE(
        error([&] { Data.Attach(text, "other"); }).contains(u"notes.MDB is damaged or not a database."));
    EXPECT_EQ(QFileInfo(text).size(), 5000);
    EXPECT_TRUE(error([&] { Database database(text + u'x'); }).contains(u"cannot be opened"));
    EXPECT_TRUE(error([&] { Data.Attach(text + u'x', "other"); }).endsWith(u"does not exist."));
    EXPECT_FALSE(QFileInfo::exists(text + u'x'));

    Data.ExecuteScript(QStringLiteral("ALTER TABLE Totals ADD COLUMN Foreign_ TEXT"));
    clsTotal total(Data);
    User.Expect(QStringLiteral("The Totals Table in ") + Data.FileName() +
                QStringLiteral(" does not match the expected format."));
    EXPECT_FALSE(total.Read("=", 1));
    EXPECT_FALSE(total.Save()); // said once
}

TEST_F(DatabaseTest, AReadOnlyFileOrFolderIsSaidAndNothingIsLost) {
    const QByteArray folder = Folder.path().toLocal8Bit(), file = Data.FileName().toLocal8Bit();
    for (const bool fileWritable : {false, true}) {
        chmod(file.constData(), fileWritable ? 0666 : 0444);
        chmod(folder.constData(), 0555);
        EXPECT_TRUE(Ended(Start([&] {
            if (getuid() == 0 && setuid(65534) != 0)
                throw std::runtime_error("setuid"); // root may write anywhere
            Database database(Data.FileName());
            ScriptedUser user;
            user.Expect(QStringLiteral("or its folder is read-only."));
            clsTotal total(database);
            if (!total.Read("=", 1)) throw std::runtime_error("not read");
            total.Amount = 5_usd;
            if (total.Save()) throw std::runtime_error("saved");
            if (testing::Test::HasFailure()) throw std::runtime_error("another message");
        })));
    }
    chmod(folder.constData(), 0755);
    EXPECT_EQ(TotalIn(Data), 0_usd);
}

TEST_F(DatabaseTest, AFullDiskUndoesTheWholeProcess) {
    Data.ExecuteScript(QStringLiteral("PRAGMA max_page_count = 20"));
    const auto fill = [&] {
        clsTotal total(Data);
        for (int i = 0; i < 100; ++i) {
            try {
                const Transaction part(Data);
                total.AddNew();
                total.Amount = 1_usd;
                total.Note = QString(5000, u'x');
                total.Save();
            } catch (const DatabaseError&) {
                // Whoever goes on after it must not write outside of the transaction that was undone.
            }
            total.AddNew();
            total.Amount = 1_usd;
            total.Note = QString(5000, u'x');
            total.Save();
        }
    };
    User.Expect(QStringLiteral("no space left on the disk"));
    EXPECT_FALSE(RunInTransaction(Data, QStringLiteral("Fill"), fill));
    EXPECT_EQ(TotalIn(Data), 0_usd);
    clsTotal total(Data);
    ASSERT_TRUE(total.Read("=", 1));
    total.Amount = 3_usd;
    EXPECT_TRUE(total.Save());
}

TEST_F(DatabaseTest, AnInnerTransactionCanFailAlone) {
    Transaction outer(Data);
    const auto add = [&] { Data.Execute(QStringLiteral("UPDATE Totals SET Amount = Amount + 10000")); };
    add();
    {
        Transaction inner(Data);
        add();
        inner.Rollback();
    }
    {
        Transaction inner(Data);
        add();
        inner.Commit();
    }
    EXPECT_EQ(TotalIn(Data), 2_usd);
    outer.Rollback();
    EXPECT_EQ(TotalIn(Data), 0_usd);
}

TEST_F(DatabaseTest, QuestionsOfAProcessAreAskedBetweenAttemptsWhileOthersMayWrite) {
    Database other(Data.FileName());
    const auto othersWrite = [&] {
        other.Execute(QStringLiteral("UPDATE Totals SET Amount = Amount + 10000"));
    };
    User.Expect(QStringLiteral("Post 0?"), AnswerYes, othersWrite);
    User.Expect(QStringLiteral("Post 1?"), AnswerYes); // what it rests on has changed
    User.Expect(QStringLiteral("Print?"), AnswerNo, othersWrite);
    User.Expect(QStringLiteral("Post 2?"), AnswerYes);
    User.Expect(QStringLiteral("Print?"), AnswerNo);
    User.Expect(QStringLiteral("Posted."), AnswerOK, othersWrite);
    EXPECT_TRUE(RunInTransaction(Data, QStringLiteral("Post"), [&] {
        const int found = int(TotalIn(Data).ToDouble());
        if (AppMsgBox(QStringLiteral("Post %1?").arg(found), YesNo) != AnswerYes) throw Abandoned{};
        Data.Execute(QStringLiteral("UPDATE Totals SET Amount = Amount * 10"));
        AppMsgBox(QStringLiteral("Posted."));
        EXPECT_EQ(AppMsgBox(QStringLiteral("Print?"), YesNo), AnswerNo);
    }));
    EXPECT_EQ(TotalIn(Data), 21_usd);

    User.Expect(QStringLiteral("Stop."));
    EXPECT_FALSE(RunInTransaction(Data, QStringLiteral("Post"), [&] {
        Data.Execute(QStringLiteral("UPDATE Totals SET Amount = 0"));
        AppMsgBox(QStringLiteral("The total is 0 now."), AlsoPrinted);
        AppMsgBox(QStringLiteral("Stop."));
        throw Abandoned{};
    }));
    EXPECT_EQ(TotalIn(Data), 21_usd);
}

TEST_F(DatabaseTest, WhileTheFileIsLockedTheUserMayTryAgain) {
    Database::LockedTries = 0;
    Database other(Data.FileName());
    clsTotal total(Data);
    ASSERT_TRUE(total.Read("=", 1));
    for (const bool process : {false, true}) {
        Transaction posting(other);
        const auto save = [&] {
            total.Amount = 4_usd;
            const auto run = [&] { total.Save(); };
            return process ? RunInTransaction(Data, QStringLiteral("Process"), run) : total.Save();
        };
        User.Expect(QStringLiteral("in use by another user"), AnswerCancel);
        EXPECT_FALSE(SayErrors([&] {
            if (!save()) throw Abandoned{};
        }));
        User.Expect(QStringLiteral("in use by another user"), AnswerRetry, [&] { posting.Rollback(); });
        EXPECT_TRUE(save());
    }
    EXPECT_EQ(TotalIn(Data), 4_usd);
}

TEST_F(DatabaseTest, WhatCannotBeReadIsNotTakenForMissing) {
    Database::LockedTries = 0;
    clsTotal total(Data);
    total.AddNew();
    ASSERT_TRUE(total.Save());
    Database other(Data.FileName());
    const auto hold = [&] { other.ExecuteScript(QStringLiteral("BEGIN EXCLUSIVE")); };
    const auto release = [&] { other.ExecuteScript(QStringLiteral("ROLLBACK")); };
    const QString locked = QStringLiteral("in use by another user");

    hold();
    User.Expect(locked, AnswerCancel);
    EXPECT_THROW(total.Read("=", 1), Abandoned);
    User.Expect(locked, AnswerRetry, release);
    EXPECT_TRUE(total.Read("=", 1));

    int seen = 0;
    const auto count = [&] {
        for ([[maybe_unused]] const clsTotal& each : Each(total))
            if (++seen == 1) hold();
    };
    User.Expect(locked, AnswerCancel);
    EXPECT_THROW(count(), Abandoned);
    EXPECT_EQ(seen, 1);
    release();
}

TEST_F(DatabaseTest, AReadLockKeepsOthersFromSavingOnlyUntilAWriteOrAMessage) {
    Database::LockedTries = 0;
    Database other(Data.FileName());
    const auto othersCanSave = [&] {
        try {
            return other.Execute(QStringLiteral("UPDATE Totals SET Note = 'saved'")) == 1;
        } catch (const DatabaseError&) {
            return false;
        }
    };
    clsTotal total(Data);
    const std::pair<const char*, std::function<void()>> endings[] = {
        {"its scope", [] {}},
        {"a save",
         [&] {
             total.Note = "mine";
             EXPECT_TRUE(total.Save());
             EXPECT_TRUE(othersCanSave());
         }},
        {"a transaction",
         [&] {
             Transaction transaction(Data);
             total.Amount.Add(Money(1));
             EXPECT_TRUE(total.Save());
             transaction.Commit();
             EXPECT_TRUE(othersCanSave());
         }},
        {"a message",
         [&] {
             User.Expect(QStringLiteral("Note"));
             AppMsgBox(QStringLiteral("Note"));
             EXPECT_TRUE(othersCanSave());
         }},
    };
    for (const auto& [name, end] : endings) {
        SCOPED_TRACE(name);
        {
            const ReadLock together(Data), inner(Data);
            ASSERT_TRUE(total.MoveFirst());
            EXPECT_FALSE(othersCanSave());
            end();
            EXPECT_TRUE(total.MoveFirst());
        }
        EXPECT_TRUE(othersCanSave());
    }
}

TEST_F(DatabaseTest, TablesInMemoryAreFilledWhileOthersProcess) {
    Database::LockedTries = 0;
    Data.Attach(Database::InMemory(), "work");
    Data.ExecuteScript(QStringLiteral("CREATE TABLE work.Found(Amount INTEGER)"));
    Database other(Data.FileName());
    Transaction process(other);
    other.Execute(QStringLiteral("UPDATE Totals SET Amount = 10000"));
    {
        Transaction filling(Data, Transaction::FillsMemory);
        const QString fill = QStringLiteral("INSERT INTO work.Found SELECT Amount FROM main.Totals");
        Data.Execute(fill);
        EXPECT_THROW(process.Commit(), DatabaseError) << "what is read belongs together";
        Data.Execute(fill);
        filling.Commit();
    }
    process.Commit();
    EXPECT_EQ(Data.QueryValue(QStringLiteral("SELECT sum(Amount) FROM work.Found")).ToInt(), 0);
    EXPECT_EQ(TotalIn(Data), 1_usd);
}

TEST_F(DatabaseTest, ManyDifferentStatementsDoNotDisturbTheOnesInUse) {
    clsTotal total(Data);
    for (int i = 0; i < 1500; ++i) {
        ASSERT_EQ(Data.QueryValue(QStringLiteral("SELECT %1").arg(i)).ToInt(), i);
        ASSERT_TRUE(total.Read("=", 1));
    }
}

TEST(SharedFolder, IsRefusedWhereSQLiteLacksACallWhileTheOwnDiskGoesOn) {
    GTEST_FLAG_SET(death_test_style, "threadsafe"); // begins anew, before any file is opened
    const auto work = [] {
        static sqlite3_vfs* const system = sqlite3_vfs_find("unix");
        static const auto find = system->xGetSystemCall;
        system->xGetSystemCall = [](sqlite3_vfs*, const char* name) {
            return qstrcmp(name, "fstat") == 0 ? nullptr : find(system, name);
        };
        const QTemporaryDir folder;
        Database own(folder.filePath("own.mdb"), Database::Create);
        own.ExecuteScript(QStringLiteral("CREATE TABLE Books(Text); INSERT INTO Books VALUES('kept')"));
        const auto isRefused = [](const auto& open) {
            try {
                open();
            } catch (const DatabaseError& problem) {
                return problem.Text().startsWith(u"/proc/version is in a shared folder");
            }
            return false;
        };
        const QString elsewhere = QStringLiteral("/proc/version"); // on no disk of this computer
        const bool isSafe = isRefused([&] { Database shared(elsewhere); }) &&
                            isRefused([&] { own.Attach(elsewhere, "archive"); }) &&
                            own.QueryValue(QStringLiteral("SELECT Text FROM Books")).ToText() == u"kept";
        _exit(isSafe ? 0 : 1);
    };
    EXPECT_EXIT(work(), testing::ExitedWithCode(0), "");
}
