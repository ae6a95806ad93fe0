#include "Company.h"

#include "gl/GLBatch.h"
#include "gl/clsGLPosting.h"
#include "shared/Colleagues.h"
#include "shared/Settings.h"
#include "shared/data/Files.h"
#include "shared/data/SharedFolder.h"
#include "shell/Backup.h"
#include "shell/Companies.h"
#include "shell/Opening.h"
#include "shell/Restore.h"
#include "shell/clsSecurity.h"
#include <QCoreApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QSettings>
#include <QStorageInfo>
#include <QThread>
#include <csignal>
#include <fcntl.h>
#include <grp.h>
#include <sched.h>
#include <sqlite3.h>
#include <sys/mount.h>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

// The books of an office lie on a share, and two computers work in them. machine.sh has mounted it for each.

namespace {

struct Computer {
    const char* Name;
    const char* Share;
    uid_t User; // in the group that has the books
    QString Books() const { return QLatin1String(Share) + QStringLiteral("/books"); }
    QString File(const char* name) const { return Books() + u'/' + QLatin1String(name); }
};
constexpr Computer Office{"office", "/mnt", 1001}, Yard{"yard", "/media", 1002},
    Beside{"yard", "/run/beside", 1002}, // keeps nothing to itself
    Alone{"yard", "/run/alone", 1002},   // sees no locks of others
    Server{"server", "/srv", 1003};      // has the folder

// What one computer tells the test or the other one, not through the share.
QString SignOf(const char* event) {
    return QDir::temp().filePath(QLatin1String(event));
}
void Tell(const char* event) {
    QFile(SignOf(event)).open(QFile::WriteOnly);
}
void WaitFor(const char* what, const std::function<bool()>& isTrue) {
    QElapsedTimer time;
    time.start();
    while (!isTrue()) {
        if (time.elapsed() > 90'000 || QFile::exists(SignOf("given up")))
            throw std::runtime_error(std::string("Still waiting: ") + what);
        QThread::msleep(200); // each look takes the machine's only core
    }
}
void RemoveSigns() {
    for (const QFileInfo& sign : QDir::temp().entryInfoList(QDir::Files)) QFile::remove(sign.filePath());
}
void Await(const char* event) {
    WaitFor(event, [&] { return QFile::exists(SignOf(event)); });
}

// A name, a number and settings of its own make it another computer.
void SitDownAt(const Computer& computer) {
    const QString home = QDir::temp().filePath(QLatin1String(computer.Name)),
                  number = home + QStringLiteral("/number");
    mkdir(qPrintable(home), 0700);
    for (const char* folder : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR"})
        qputenv(folder, QFile::encodeName(home));
    QFile file(number);
    file.open(QFile::WriteOnly);
    file.write(QByteArray(computer.Name).toHex().leftJustified(32, '0'));
    file.close();
    if (unshare(CLONE_NEWUTS | CLONE_NEWNS) != 0 || sethostname(computer.Name, strlen(computer.Name)) != 0 ||
        mount(nullptr, "/", nullptr, MS_REC | MS_PRIVATE, nullptr) != 0 ||
        (QFile::exists(QStringLiteral("/etc/machine-id")) &&
         mount(qPrintable(number), "/etc/machine-id", nullptr, MS_BIND, nullptr) != 0) ||
        chown(qPrintable(home), computer.User, 0) != 0 || setgroups(0, nullptr) != 0 ||
        setuid(computer.User) != 0)
        throw std::runtime_error("This is no other computer.");
    QSettings(SettingsFolder() + QStringLiteral("/TW.ini"), QSettings::IniFormat)
        .setValue(QStringLiteral("TWWin/User"), computer.Books());
}

// Somebody works on a computer, in a program of his own.
class AtWork {
public:
    AtWork(const Computer& computer, const std::function<void()>& work) {
        fflush(stdout);
        program = fork();
        if (program != 0) return;
        try {
            SitDownAt(computer);
            Database::LockedTries = 100; // the machine is slow
            SecondsForTheRest = 4;       // as in the program
            work();
            EndSession();
        } catch (const std::exception& problem) {
            ADD_FAILURE() << computer.Name << ": " << problem.what();
            Tell("given up");
        }
        fflush(stdout);
        _exit(testing::Test::HasFailure());
    }
    ~AtWork() {
        if (program) kill(program, SIGKILL);
        End();
    }
    int End() { // 0 when all went well
        int status = 0;
        if (program) waitpid(std::exchange(program, 0), &status, 0);
        return status;
    }
    void Kill() { kill(program, SIGKILL); }
    bool IsRunning() {
        if (program && waitpid(program, nullptr, WNOHANG) != 0) program = 0;
        return program;
    }

private:
    pid_t program;
};

void LogIn(const QString& user) {
    QString problem = Security().Open();
    if (problem.isEmpty() && Security().Companies().isEmpty()) RegisterSampleCompanies();
    if (problem.isEmpty()) problem = StartSession(2, user).Reason;
    if (!problem.isEmpty()) throw std::runtime_error(problem.toStdString());
}

// A run that pays so many bills. Something may happen before it is saved.
bool Pay(const char* what, int bills, const std::function<void()>& happens = {}) {
    return RunInTransaction(CompanyDatabase(), QStringLiteral("Pay"), [&] {
        QString reference;
        QDate date;
        ControlInfo().Update([&](clsControlInfo& information) {
            date = information.EarliestGLPostingDate();
            reference = BeginGLBatch(information, "AP", date);
        });
        GLBatch batch("AP", date, reference);
        for (int bill = 1; bill <= bills; ++bill) {
            const Money amount = Money::FromUnits(1'234'500 + bill * 100);
            batch.Post(50400, 'D', amount, QLatin1String(what));
            batch.Post(10100, 'C', amount, QLatin1String(what));
        }
        if (happens) happens();
    });
}

// The bills that the books hold; never half a one.
int Paid(const char* what, Database& books = CompanyDatabase()) {
    const Values found = books.Query(
        QStringLiteral(R"(SELECT count(*), total(Amount) FROM "GL Postings" WHERE Description = ?)"),
        {QString::fromLatin1(what)})[0];
    EXPECT_EQ(found[1].ToDouble(), 0) << "debits and credits differ";
    EXPECT_EQ(found[0].ToInt() % 2, 0);
    return int(found[0].ToInt() / 2);
}

void ExpectSound() {
    EXPECT_EQ(CompanyDatabase().QueryValue(QStringLiteral("PRAGMA integrity_check")).ToText(), u"ok");
}

// Something happens just before SQLite asks one thing of the system: that the power goes, or that others work meanwhile.
class Before {
public:
    enum Call { Header, Page, Written, JournalIsEmpty, GivingLocksBack, DeletingMark, MarkGoes, Copying };
    Before(Call call, int times, const std::function<void()>& event) {
        awaited = call;
        left = times;
        happens = event;
        real = sqlite3_vfs_find(nullptr);
        slow = *real;
        slow.zName = "slow";
        slow.xOpen = Open;
        slow.xDelete = Delete;
        sqlite3_vfs_register(&slow, 1);
        if (CompanyDatabase().IsOpen()) CompanyDatabase().Open(CompanyDatabasePath());
    }
    ~Before() { left = -1; }
    static inline int PageTakes = 0; // ms

    static void MindSystem() { // before any file is opened
        sqlite3_vfs* system = sqlite3_vfs_find(nullptr);
        system->xSetSystemCall(system, "close", sqlite3_syscall_ptr(Close));
        system->xSetSystemCall(system, "unlink", sqlite3_syscall_ptr(Unlink));
        system->xSetSystemCall(system, "pwrite64", sqlite3_syscall_ptr(Write));
    }

private:
    static int Close(int file) {
        if ((fcntl(file, F_GETFL) & O_ACCMODE) == O_WRONLY) Comes(JournalIsEmpty);
        return close(file);
    }
    static int Unlink(const char* name) {
        if (QByteArray(name).contains("-mj")) Comes(MarkGoes);
        return unlink(name);
    }
    static ssize_t Write(int file, const void* from, size_t size, off_t to) {
        if (size == 12 && to == 0) Comes(Header); // makes a journal valid
        return pwrite(file, from, size, to);
    }
    static void Comes(Call call) {
        if (call == awaited && left >= 0 && left-- == 0) happens();
    }
    static int Open(sqlite3_vfs*, const char* name, sqlite3_file* file, int flags, int* given) {
        const int code = real->xOpen(real, name, file, flags, given);
        if (code != SQLITE_OK || !(flags & SQLITE_OPEN_MAIN_DB) || !QByteArray(name).endsWith("TW002.MDB"))
            return code;
        system = file->pMethods;
        methods = *system;
        methods.xWrite = [](sqlite3_file* books, const void* from, int size, sqlite3_int64 to) {
            Comes(Page);
            QThread::msleep(PageTakes);
            isWritten = true;
            return system->xWrite(books, from, size, to);
        };
        methods.xSync = [](sqlite3_file* books, int flags) {
            const int written = system->xSync(books, flags);
            Comes(Written);
            return written;
        };
        methods.xUnlock = [](sqlite3_file* books, int lock) {
            if (std::exchange(isWritten, false)) Comes(GivingLocksBack);
            return system->xUnlock(books, lock);
        };
        methods.xRead = [](sqlite3_file* books, void* to, int size, sqlite3_int64 from) {
            if (size > 65536) Comes(Copying);
            return system->xRead(books, to, size, from);
        };
        file->pMethods = &methods;
        return code;
    }
    static int Delete(sqlite3_vfs*, const char* name, int waits) {
        if (QByteArray(name).contains("-mj")) Comes(DeletingMark);
        return real->xDelete(real, name, waits);
    }

    static inline Call awaited;
    static inline int left = -1;
    static inline bool isWritten = false;
    static inline std::function<void()> happens;
    static inline sqlite3_vfs* real = nullptr;
    static inline sqlite3_vfs slow;
    static inline const sqlite3_io_methods* system = nullptr;
    static inline sqlite3_io_methods methods;
};

// The one who waits tells what he does, and goes on when a colleague has done something.
std::function<void()> While(const char* own, const char* others) {
    return [=] {
        Tell(own);
        Await(others);
    };
}

bool IsSMB() {
    return qgetenv("KIND") == "smb";
}
void SetCable(const char* state) { // of the yard: "down" or "up"
    EXPECT_EQ(system((std::string("ip link set server ") + state).c_str()), 0);
}
// A Windows server forgets all locks when it restarts, one of NFS those of a computer that it hasn't heard of for some time.
void LetServerForgetLocks() {
    EXPECT_EQ(system(IsSMB() ? "sleep 2; pkill -9 smbd; sleep 1; smbd -D -l /run/samba -s /run/samba/smb.conf"
                             : "sleep 12"),
              0);
}
void AwaitServer() {
    if (!IsSMB()) return;
    for (const Computer& each : {Office, Yard, Beside, Alone}) // one Linux counts the connections of all
        WaitFor("for the server", [&] { // not by the books, which Linux would lock again
            return QFile(each.File("back")).open(QFile::WriteOnly);
        });
}

// What is on its way then Linux sends again, and takes the locks for that back. So it arrives before.
void RestartServer() {
    EXPECT_EQ(system("sync"), 0);
    LetServerForgetLocks();
    AwaitServer();
}

class OfficeTest : public testing::Test {
protected:
    OfficeTest() { RemoveSigns(); }
    ScriptedUser User; // nobody is told anything else
};

} // namespace

TEST_F(OfficeTest, TheProgramStartsForTheFirstTimeAndOnASecondComputer) {
    const auto start = [](const char* user) {
        return [user] {
            const QByteArray program =
                QFile::encodeName(QCoreApplication::applicationDirPath()) + "/trestlewood";
            execl(program.constData(), program.constData(), "CO=2", user, nullptr);
            throw std::runtime_error("The program is missing.");
        };
    };
    const auto hasOpened = [](AtWork& program, const QString& session) {
        WaitFor("for the company to open", [&] {
            if (!program.IsRunning()) throw std::runtime_error("The program has ended.");
            return QFileInfo(session).size() > 0;
        });
    };
    AtWork office(Office, start("USER=Manager"));
    hasOpened(office, Office.File("TW002-manager.session"));
    AtWork yard(Yard, start("USER=Bookkeeper"));
    hasOpened(yard, Yard.File("TW002-bookkeeper.session"));
    EXPECT_TRUE(office.IsRunning());
}

TEST_F(OfficeTest, TwoPostAndReadAtTheSameTime) {
    constexpr int runs = 10, bills = 5;
    const auto work = [](const char* own, const char* others) {
        return [=] {
            LogIn(QLatin1String(own));
            Tell(own);
            Await(others);
            const int before = Paid(own);
            for (int run = 1, seen = 0; run <= runs; ++run) {
                EXPECT_TRUE(Pay(own, bills));
                EXPECT_EQ(Paid(own), before + run * bills);
                const int theirs = Paid(others);
                EXPECT_GE(theirs, seen) << "what was posted stays";
                seen = theirs;
            }
        };
    };
    int all = 0; // of each
    for (const auto& [first, second] :
         {std::pair(Office, Yard), std::pair(Alone, Alone), std::pair(Server, Beside)}) {
        RemoveSigns();
        AtWork manager(first, work("Manager", "Bookkeeper")),
            bookkeeper(second, work("Bookkeeper", "Manager"));
        EXPECT_EQ(bookkeeper.End(), 0);
        EXPECT_EQ(manager.End(), 0);
        all += runs;
        AtWork later(Office, [all] {
            LogIn(SystemManager);
            EXPECT_EQ(Paid("Manager"), all * bills);
            EXPECT_EQ(Paid("Bookkeeper"), all * bills);
            EXPECT_EQ(CompanyDatabase()
                          .QueryValue(QStringLiteral(R"(SELECT count(DISTINCT Reference) FROM "GL Postings" )"
                                                     R"(WHERE Description IN ('Manager', 'Bookkeeper'))"))
                          .ToInt(),
                      2 * all);
            ExpectSound();
        });
        EXPECT_EQ(later.End(), 0);
    }
}

TEST_F(OfficeTest, NobodySeesASaveThatWasCutShort) {
    AtWork office(Office, [] {
        LogIn(SystemManager);
        for (const char* cut : {"first", "second", "third"}) {
            Await(cut);
            EXPECT_EQ(Paid("cut short"), 0); // there is no journal yet, as this computer remembers
            Tell("go on");
            while (!QFile::exists(SignOf(cut) + QStringLiteral(" is over"))) EXPECT_EQ(Paid("cut short"), 0);
            EXPECT_EQ(Paid("cut short"), 0);
            EXPECT_TRUE(Pay(cut, 20));
            EXPECT_EQ(Paid("cut short"), 0);
            EXPECT_EQ(Paid(cut), 20);
            EXPECT_EQ(Paid("yard"), 5);
            ExpectSound();
        }
    });
    // The first page only, and about half of them
    for (const auto& [cut, pages] : {std::pair{"first", 1}, {"second", 5}, {"third", 10}}) {
        AtWork yard(Yard, [cut = cut, pages = pages] {
            LogIn(Bookkeeper);
            EXPECT_TRUE(Paid("yard") > 0 || Pay("yard", 5));
            const Before soon(Before::Page, pages, [] { raise(SIGKILL); });
            QFile::remove(SignOf("go on"));
            Tell(cut);
            Await("go on");
            Pay("cut short", 200);
        });
        ASSERT_EQ(yard.End(), SIGKILL) << cut;
        Tell(qPrintable(QLatin1String(cut) + QStringLiteral(" is over")));
    }
    EXPECT_EQ(office.End(), 0);
}

TEST_F(OfficeTest, WhatAFullServerRefusesIsToldAndDoesNotComeBack) {
    AtWork office(Office, [] {
        LogIn(SystemManager);
        EXPECT_TRUE(Pay("before", 3));
        const QString backups = Office.File("before");
        EXPECT_EQ(MakeBackup(backups), QString());
        QFile rest(Office.File("rest"));
        ASSERT_TRUE(rest.open(QFile::WriteOnly));
        const QByteArray block(1 << 20, 'x');
        while (rest.write(block) == block.size() && rest.flush() && fsync(rest.handle()) == 0) {
        }
        const qint64 size = rest.size();
        ScriptedUser user;
        user.Expect(QStringLiteral("TW002.MDB could not be read or written, so nothing was saved."));
        EXPECT_FALSE(Pay("refused", 200));
        EXPECT_EQ(Paid("refused"), 0);
        EXPECT_TRUE(
            RestoreBackup(BackupFileName(backups)).startsWith(QStringLiteral("There is not enough space")));
        EXPECT_THROW(CompanyDatabase().ExecuteScript(QStringLiteral(R"(DELETE FROM "GL Postings")")),
                     DatabaseError);
        rest.remove();
        WaitFor("for space", [size] { return QStorageInfo(Office.Books()).bytesAvailable() > size / 2; });
        EXPECT_TRUE(Pay("after", 3));
        EXPECT_EQ(Paid("refused"), 0);
        EXPECT_EQ(Paid("before") + Paid("after"), 6);
        ExpectSound();
    });
    EXPECT_EQ(office.End(), 0);
}

TEST_F(OfficeTest, TwoWhoLookForSomebodyWhoSavesDoNotFindEachOther) {
    const auto look = [](const char* own, const char* others) {
        return [=] {
            LogIn(QLatin1String(own));
            sqlite3_file* file = nullptr;
            sqlite3_file_control(sqlite3_db_handle(CompanyDatabase().Prepared("SELECT 1")), "main",
                                 SQLITE_FCNTL_FILE_POINTER, &file);
            Tell(own);
            Await(others);
            int found = 0;
            for (int look = 0; look < 300; ++look) {
                int isSaving = 0;
                file->pMethods->xCheckReservedLock(file, &isSaving);
                found += isSaving;
            }
            EXPECT_EQ(found, 0);
            Tell(qPrintable(QLatin1String(own) + QStringLiteral(" has looked")));
            Await(
                qPrintable(QLatin1String(others) + QStringLiteral(" has looked"))); // who logs out does save
        };
    };
    AtWork office(Office, look("Manager", "Bookkeeper")), yard(Yard, look("Bookkeeper", "Manager"));
    EXPECT_EQ(yard.End(), 0);
    EXPECT_EQ(office.End(), 0);
}

TEST_F(OfficeTest, ASaveHoldsWhoseJournalSomebodyTidiesUp) {
    AtWork office(Office, [] {
        LogIn(SystemManager);
        EXPECT_TRUE(RunInTransaction(CompanyDatabase(), QStringLiteral("Pay"), [] {
            Pay("tidied up", 3);
            EXPECT_TRUE(QFile::remove(CompanyDatabase().FileName() + QStringLiteral("-journal")));
        }));
        EXPECT_EQ(Paid("tidied up"), 3);
        EXPECT_TRUE(Pay("tidied up", 1));
        ExpectSound();
    });
    EXPECT_EQ(office.End(), 0);
}

// The computer comes back before its save has written anything, or when all is written but the save doesn't hold yet.
TEST_F(OfficeTest, WhoeverWasCutOffInASaveLeavesTheBooksAsOthersHaveSavedThem) {
    if (IsSMB()) GTEST_SKIP() << "Here the connection tells it";
    for (const auto& [moment, isOvertaken] :
         {std::pair(Before::Page, true), {Before::Written, true}, {Before::Written, false}}) {
        RemoveSigns();
        AtWork yard(Yard, [&] {
            LogIn(Bookkeeper);
            CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM "GL Postings")"));
            const Before pause(moment, 0, While("in the midst", "back"));
            if (isOvertaken) User.Expect(QStringLiteral("nothing was saved"));
            EXPECT_EQ(Pay("cut off", 3), !isOvertaken);
            EXPECT_EQ(Paid("cut off"), isOvertaken ? 0 : 3);
            EXPECT_TRUE(Pay("afterwards", 1));
        });
        Await("in the midst");
        SetCable("down");
        LetServerForgetLocks();
        if (isOvertaken) {
            AtWork office(Office, [] {
                LogIn(SystemManager);
                EXPECT_TRUE(Pay("overtaking", 200));
            });
            EXPECT_EQ(office.End(), 0);
        }
        SetCable("up");
        Tell("back");
        EXPECT_EQ(yard.End(), 0);
        AtWork later(Office, [&] {
            LogIn(SystemManager);
            EXPECT_EQ(Paid("overtaking"), isOvertaken ? 200 : 0);
            EXPECT_EQ(Paid("afterwards"), 1);
            ExpectSound();
        });
        EXPECT_EQ(later.End(), 0);
    }
}

// A colleague is in the midst of a save by then, and fails in it: his journal is still needed.
TEST_F(OfficeTest, WhoeverComesBackWhileOthersSaveLeavesThemTheirJournal) {
    for (const Before::Call moment : {Before::Page, Before::Written, Before::GivingLocksBack}) {
        const bool holds = moment == Before::GivingLocksBack;
        RemoveSigns();
        AtWork yard(Yard, [&] {
            LogIn(Bookkeeper);
            CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM "GL Postings")"));
            const Before pause(moment, 0, While("in the midst", "back"));
            if (!holds) User.Expect(QStringLiteral("nothing was saved"));
            EXPECT_EQ(Pay("cut off", 3), holds);
            Tell("told");
            EXPECT_TRUE(Pay("afterwards", 1));
        });
        Await("in the midst");
        SetCable("down");
        LetServerForgetLocks();
        AtWork office(Office, [] {
            LogIn(SystemManager);
            const Before end(Before::Page, 5, [] {
                While("saving", "told")();
                raise(SIGKILL);
            });
            Pay("cut short", 200);
        });
        Await("saving");
        SetCable("up");
        AwaitServer();
        Tell("back");
        EXPECT_EQ(office.End(), SIGKILL);
        EXPECT_EQ(yard.End(), 0);
        AtWork later(Office, [&] {
            LogIn(SystemManager);
            EXPECT_EQ(Paid("cut off"), holds ? 3 : 0);
            EXPECT_EQ(Paid("cut short"), 0);
            EXPECT_EQ(Paid("afterwards"), 1);
            ExpectSound();
        });
        EXPECT_EQ(later.End(), 0);
    }
}

// His Linux sends what is left of the journal when it is connected again, even if the program was ended meanwhile.
TEST_F(OfficeTest, AJournalThatArrivesAfterOthersHaveSavedUndoesNothing) {
    Before::MindSystem();
    int paid = 0;
    for (const auto& [isWhole, isEnded] : {std::pair(false, false), {true, false}, {true, true}}) {
        RemoveSigns();
        AtWork yard(Yard, [&] {
            LogIn(Bookkeeper);
            const std::function<void()> isCutOff = While("in the midst", "cut off");
            const Before pause(Before::Header, isWhole ? 0 : INT_MAX, isCutOff);
            User.Expect(QStringLiteral("nothing was saved"));
            EXPECT_FALSE(Pay("too late", 3, isWhole ? nullptr : isCutOff));
        });
        Await("in the midst");
        SetCable("down");
        Tell("cut off");
        LetServerForgetLocks();
        if (isEnded) yard.Kill();
        AtWork office(Office, [] {
            LogIn(SystemManager);
            EXPECT_TRUE(Pay("meanwhile", 500));
        });
        EXPECT_EQ(office.End(), 0);
        SetCable("up");
        EXPECT_EQ(yard.End(), isEnded ? SIGKILL : 0);
        AwaitServer();
        EXPECT_EQ(QFileInfo(QStringLiteral("/srv/books/TW002.MDB-journal")).size() > 0, isEnded);
        paid += 500;
        AtWork later(IsSMB() ? Office : Server, [&] {
            LogIn(SystemManager);
            EXPECT_EQ(Paid("meanwhile"), paid);
            EXPECT_EQ(Paid("too late"), 0);
            ExpectSound();
        });
        EXPECT_EQ(later.End(), 0);
    }
}

class RestartTest : public OfficeTest {
protected:
    void SetUp() override {
        if (!IsSMB()) GTEST_SKIP() << "Linux minds it on NFS";
        Before::MindSystem();
    }
    // The yard saves, or copies the books. Its computer stands still in the midst of it, the server restarts, and the
    // office works. It had the books open before, or opens them then: while one has them alone, his Linux locks without
    // asking the server.
    void Overtakes(const std::function<void()>& save, const std::function<void()>& work,
                   const std::vector<bool>& ways = {true, false}) {
        for (const bool areTogether : ways) {
            SCOPED_TRACE(areTogether ? "together" : "alone");
            RemoveSigns();
            AtWork office(Office, [&] {
                SecondsForTheRest = 0; // the yard stands still for longer
                if (areTogether) LogIn(SystemManager);
                Tell("office is ready");
                Await("server is back");
                work();
            });
            AtWork yard(Yard, [&] {
                Await("office is ready");
                LogIn(Bookkeeper);
                CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM "GL Postings")"));
                save();
            });
            Await("in the midst");
            RestartServer();
            Tell("server is back");
            EXPECT_EQ(yard.End(), 0);
            EXPECT_EQ(office.End(), 0);
            AtWork later(Office, [] {
                LogIn(SystemManager);
                ExpectSound();
            });
            EXPECT_EQ(later.End(), 0);
        }
    }
    static void OpenBooks() {
        if (!CompanyDatabase().IsOpen()) LogIn(SystemManager);
    }
    void Refuses(const std::function<bool()>& save) {
        bool isTold = false;
        User.Expect(QStringLiteral("nothing was saved"), AnswerOK, [&] { isTold = true; });
        EXPECT_FALSE(save());
        EXPECT_TRUE(isTold);
    }
};

TEST_F(RestartTest, ASaveThatTheServerHasForgottenWritesNothingMore) {
    Overtakes(
        [this] {
            const Before pause(Before::Page, 5, While("in the midst", "overtaken"));
            Refuses([] { return Pay("forgotten", 200); });
            EXPECT_EQ(Paid("forgotten"), 0);
            EXPECT_EQ(Paid("overtaking"), 5);
        },
        [] {
            OpenBooks();
            EXPECT_TRUE(Pay("overtaking", 5));
            Tell("overtaken");
        });
}

TEST_F(RestartTest, NothingIsWrittenWhereAColleagueIsUndoingIt) {
    Overtakes(
        [this] {
            const Before pause(Before::Page, 5, While("in the midst", "half undone"));
            Refuses([] { return Pay("undone", 200); });
            Tell("refused");
            EXPECT_EQ(Paid("undone"), 0);
            EXPECT_TRUE(Pay("after it", 1));
        },
        [] {
            EXPECT_EQ(Security().Open(), QString());
            const Before pause(Before::Page, 2, While("half undone", "refused"));
            OpenBooks();
            EXPECT_EQ(Paid("undone"), 0);
            EXPECT_TRUE(Pay("after it", 1));
        });
}

TEST_F(RestartTest, HalfASaveStaysWhileTheRestOfItMayStillCome) {
    for (const Computer& next : {Office, Server}) {
        AtWork yard(Beside, [] {
            LogIn(Bookkeeper);
            const Before soon(Before::Page, 5, [] { raise(SIGKILL); });
            Pay("cut short", 200);
        });
        ASSERT_EQ(yard.End(), SIGKILL);
        AtWork manager(next, [] {
            EXPECT_EQ(Security().Open(), QString());
            EXPECT_EQ(StartSession(2, Bookkeeper).State, Opened::LoggedInElsewhere);
            ForgetSession(Bookkeeper); // since his computer has stopped
            QElapsedTimer time;
            time.start();
            LogIn(SystemManager);
            EXPECT_GT(time.elapsed(), 3900);
            EXPECT_EQ(Paid("cut short"), 0);
            ExpectSound();
        });
        EXPECT_EQ(manager.End(), 0) << next.Name;
    }
}

TEST_F(RestartTest, ASaveHoldsThatOthersHaveWrittenOver) {
    Overtakes(
        [] {
            const Before pause(Before::JournalIsEmpty, 0, While("in the midst", "overtaken"));
            EXPECT_TRUE(Pay("held", 2));
            EXPECT_EQ(Paid("held"), 2);
        },
        [] {
            OpenBooks();
            EXPECT_TRUE(Pay("overtaking", 2));
            Tell("overtaken");
        },
        {true});
}

TEST_F(RestartTest, ASaveHoldsThatMakesTheBooksShorter) {
    Overtakes(
        [] {
            EXPECT_TRUE(Pay("deleted", 400));
            CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM "GL Postings")"));
            const Before pause(Before::JournalIsEmpty, 0, While("in the midst", "overtaken"));
            EXPECT_NO_THROW(CompanyDatabase().ExecuteScript(QStringLiteral("VACUUM")));
            EXPECT_EQ(Paid("overtaking"), 200);
        },
        [] {
            OpenBooks();
            EXPECT_TRUE(Pay("overtaking", 200));
            Tell("overtaken");
        },
        {true});
}

TEST_F(RestartTest, ASaveHoldsWhoseLocksCanNotBeGivenBack) {
    constexpr int runs = 5;
    const auto payOften = [](const char* own) {
        for (int run = 0; run < runs; ++run) EXPECT_TRUE(Pay(own, 2));
    };
    Overtakes(
        [&] {
            const Before pause(Before::GivingLocksBack, 0, While("in the midst", "reading"));
            EXPECT_TRUE(Pay("from the yard", 2));
            Tell("saved");
            payOften("from the yard");
            Tell("yard is done");
            Await("office is done");
            EXPECT_EQ(Paid("from the office"), 2 * runs);
        },
        [&] {
            OpenBooks();
            {
                const ReadLock together(CompanyDatabase());
                EXPECT_EQ(Paid("from the yard"), 2);
                Tell("reading");
                Await("saved");
                EXPECT_EQ(Paid("from the yard"), 2);
            }
            payOften("from the office");
            Tell("office is done");
            Await("yard is done");
            EXPECT_EQ(Paid("from the yard"), 2 * runs + 2);
        });
}

TEST_F(RestartTest, ASaveInTwoFilesHoldsInBothOrInNone) {
    const auto saved = [](const QString& archive) {
        return Paid("in two files") +
               Database(archive).QueryValue(QStringLiteral("SELECT count(*) FROM Month")).ToInt();
    };
    const QString archive = QStringLiteral("/books/Month.mdb");
    for (const auto& [moment, areTogether] :
         {std::pair(Before::DeletingMark, true), {Before::DeletingMark, false}, {Before::MarkGoes, true}})
        Overtakes(
            [&] {
                const QString own = QLatin1String(Yard.Share) + archive;
                QFile::remove(own);
                Database(own, Database::Create).ExecuteScript(QStringLiteral("CREATE TABLE Month (Posting)"));
                const Before pause(moment, 0, While("in the midst", "undone"));
                CompanyDatabase().Attach(own, "month");
                Refuses([] {
                    return RunInTransaction(CompanyDatabase(), QStringLiteral("Pay"), [] {
                        EXPECT_TRUE(Pay("in two files", 3));
                        CompanyDatabase().Execute(QStringLiteral("INSERT INTO month.Month VALUES (3)"));
                    });
                });
                CompanyDatabase().Detach("month");
                EXPECT_EQ(saved(own), 0);
            },
            [&] {
                OpenBooks();
                EXPECT_EQ(Paid("in two files"), 0);
                Tell("undone");
            },
            {areTogether});
}

TEST_F(RestartTest, ASaveHoldsInNoFileWhenOnlyTheArchiveLiesOnTheServer) {
    const QString company = QDir::temp().filePath(QStringLiteral("Company.mdb")),
                  archive = QStringLiteral("/books/Month.mdb");
    const auto saved = [](const QString& file) {
        return Database(file).QueryValue(QStringLiteral("SELECT count(*) FROM Month")).ToInt();
    };
    Overtakes(
        [&] {
            const QString own = QLatin1String(Yard.Share) + archive;
            for (const QString& file : {company, own}) {
                QFile::remove(file);
                Database(file, Database::Create)
                    .ExecuteScript(QStringLiteral("CREATE TABLE Month (Posting)"));
                QFile::setPermissions(file, DataFilePermissions | QFile::ReadOther | QFile::WriteOther);
            }
            const Before pause(Before::DeletingMark, 0, While("in the midst", "undone"));
            {
                Database both(company);
                both.Attach(own, "month");
                EXPECT_THROW(
                    both.ExecuteScript(QStringLiteral("BEGIN IMMEDIATE; INSERT INTO main.Month VALUES (3); "
                                                      "INSERT INTO month.Month VALUES (3); COMMIT")),
                    DatabaseError);
            }
            EXPECT_EQ(saved(company), 0);
            EXPECT_EQ(saved(own), 0);
        },
        [&] {
            EXPECT_EQ(saved(QLatin1String(Office.Share) + archive), 0);
            Tell("undone");
        },
        {true});
}

TEST_F(RestartTest, ABackupFailsThatHasLostItsLock) {
    Overtakes(
        [] {
            const Before pause(Before::Copying, 0, While("in the midst", "others may save"));
            const QString problem = MakeBackup(Yard.File("mixed"));
            EXPECT_TRUE(problem.startsWith(QStringLiteral("The connection"))) << qPrintable(problem);
        },
        [] { Tell("others may save"); }, {true});
}

// Linux doesn't hear of what others change in a folder that is neither on a disk nor a share that it knows.
TEST_F(OfficeTest, TwoWhoTakeTurnsInAFolderOfTheHostSeeWhatTheOtherOneHasSaved) {
    AtWork both({"host", "/opt", 0}, [] {
        Database first(QStringLiteral("/opt/TW001.MDB"), Database::Create);
        first.ExecuteScript(QStringLiteral("CREATE TABLE Bills (Number)"));
        Database second(QStringLiteral("/run/again/TW001.MDB"));
        for (int bill = 1; bill <= 3; ++bill) {
            Database& books = bill % 2 ? first : second;
            books.Execute(QStringLiteral("INSERT INTO Bills VALUES (?)"), {bill});
            EXPECT_EQ(books.QueryValue(QStringLiteral("SELECT count(*) FROM Bills")).ToInt(), bill);
            QThread::sleep(2);
        }
    });
    EXPECT_EQ(both.End(), 0);
}

TEST_F(OfficeTest, WhoeverHasRenamedBooksOpenIsToldAndLeavesTheOthersAlone) {
    AtWork yard(Yard, [this] {
        LogIn(Bookkeeper);
        Tell("open");
        Await("in the midst");
        EXPECT_THROW(Paid("good"), DatabaseError); // the journal of the others isn't his
        for (const char* moment : {"told", "told again"}) {
            bool isTold = false;
            User.Expect(QStringLiteral("exit the program and start it again"), AnswerOK,
                        [&] { isTold = true; });
            EXPECT_FALSE(Pay("lost", 1));
            EXPECT_TRUE(isTold);
            Tell(moment);
            Await("saved");
        }
        LogIn(Bookkeeper);
        EXPECT_EQ(Paid("good"), 200);
    });
    AtWork office(Office, [] {
        Await("open");
        const QString books = Office.File("TW002.MDB"), good = Office.File("TW002-replaced.MDB");
        EXPECT_TRUE(QFile::copy(books, good));
        EXPECT_TRUE(QFile::rename(books, Office.File("Wrong-TW002.MDB")));
        EXPECT_TRUE(QFile::rename(good, books));
        LogIn(SystemManager);
        const Before pause(Before::Page, 5, While("in the midst", "told"));
        EXPECT_TRUE(Pay("good", 200));
        EXPECT_EQ(Paid("good"), 200);
        ExpectSound();
        Tell("saved");
    });
    EXPECT_EQ(office.End(), 0);
    EXPECT_EQ(yard.End(), 0);
}

TEST_F(OfficeTest, WhoHasWorkedAtTheServerMeanwhileGoesOnAtHisOwnComputerAtOnce) {
    const Computer& own = IsSMB() ? Beside : Yard;
    AtWork yard(own, [] {
        LogIn(Bookkeeper);
        Tell("gone over");
        Await("at the server");
        EXPECT_TRUE(Colleagues().ReturnToWork().contains(u"computer server"));
        Tell("comes back");
        Await("logged out");
        EXPECT_EQ(Colleagues().ReturnToWork(), QString());
    });
    AtWork server(Server, [] {
        Await("gone over");
        EXPECT_EQ(Security().Open(), QString());
        EXPECT_EQ(StartSession(2, Bookkeeper).State, Opened::LoggedInElsewhere);
        ForgetSession(Bookkeeper); // since that was his own session
        LogIn(Bookkeeper);
        Tell("at the server");
        Await("comes back");
        EndSession();
        Tell("logged out");
    });
    EXPECT_EQ(yard.End(), 0);
    EXPECT_EQ(server.End(), 0);
}

TEST_F(OfficeTest, NobodyWorksBesideSomebodyWhoseSavesHeDoesNotSee) {
    if (!IsSMB()) GTEST_SKIP() << "NFS 4 has no such mounts";
    int saved = 0;
    for (const auto& [asleep, next] :
         {std::pair(Office, Alone), std::pair(Yard, Server), std::pair(Server, Yard)}) {
        RemoveSigns();
        AtWork first(asleep, [this] {
            LogIn(SystemManager);
            const Before asleep(Before::Page, 5, While("open", "alone"));
            for (int bills : {200, 1}) { // the save in whose midst that is, and the next one
                User.Expect(QStringLiteral("exit the program and start it again"));
                EXPECT_FALSE(Pay("shut out", bills));
            }
            EXPECT_EQ(StartSession(2, SystemManager).InTheWay, QStringList{QStringLiteral("bookkeeper")});
            Tell("refused");
        });
        AtWork second(next, [&saved] {
            Await("open");
            EXPECT_EQ(Security().Open(), QString());
            EXPECT_EQ(StartSession(2, Bookkeeper).InTheWay, QStringList{QStringLiteral("manager")});
            QThread::sleep(2);            // while the question is answered
            ForgetSession(SystemManager); // since his computer seems to have stopped
            LogIn(Bookkeeper);
            Tell("alone");
            Await("refused");
            EXPECT_TRUE(Pay("alone", 3));
            EXPECT_EQ(Paid("alone"), saved + 3);
            EXPECT_EQ(Paid("shut out"), 0);
            ExpectSound();
        });
        EXPECT_EQ(first.End(), 0) << asleep.Share;
        EXPECT_EQ(second.End(), 0) << next.Share;
        saved += 3;
    }
}

TEST_F(OfficeTest, WhoeverIsTakenForGoneInALongSaveLeavesNoneOfItBehind) {
    if (!IsSMB()) GTEST_SKIP() << "All see his locks";
    AtWork server(Server, [] {
        LogIn(SystemManager);
        EXPECT_TRUE(Pay("sent", 500));
        const Before first(Before::Page, 1, [] { Tell("saving"); });
        Before::PageTakes = 150;
        EXPECT_THROW(CompanyDatabase().Execute(QStringLiteral(
                         R"(UPDATE "GL Postings" SET Description = 'cleared' WHERE Description = 'sent')")),
                     DatabaseError);
        Tell("refused");
    });
    AtWork yard(Yard, [] {
        Await("saving");
        EXPECT_EQ(Security().Open(), QString());
        EXPECT_EQ(StartSession(2, Bookkeeper).InTheWay, QStringList{QStringLiteral("manager")});
        ForgetSession(SystemManager);
        LogIn(Bookkeeper);
        Await("refused");
        EXPECT_EQ(Paid("sent"), 500);
        ExpectSound();
    });
    EXPECT_EQ(yard.End(), 0);
    EXPECT_EQ(server.End(), 0);
}

TEST_F(OfficeTest, WhoeverIsTakenForGoneIsNotLetInWhileOthersShutHimOut) {
    if (!IsSMB()) GTEST_SKIP() << "All see his locks";
    AtWork yard(Yard, [] {
        LogIn(Bookkeeper);
        Tell("open");
        Await("answered");
        QThread::sleep(1);
        EXPECT_EQ(StartSession(2, Bookkeeper).InTheWay, QStringList{QStringLiteral("computer server")});
    });
    AtWork server(Server, [] {
        Await("open");
        EXPECT_EQ(Security().Open(), QString());
        EXPECT_EQ(StartSession(2, SystemManager).InTheWay, QStringList{QStringLiteral("bookkeeper")});
        Tell("answered");
        ForgetSession(Bookkeeper);
        LogIn(SystemManager);
    });
    EXPECT_EQ(yard.End(), 0);
    EXPECT_EQ(server.End(), 0);
}

class SleepTest : public OfficeTest {
protected:
    // A computer is asleep with the books open while others replace them. When it wakes up, it saves nothing into the
    // new ones, says so, and works in them after a new log-in.
    void Replaces(const char* books, const std::function<void()>& before,
                  const std::function<void()>& replace) {
        AtWork yard(Yard, [&] {
            LogIn(Bookkeeper);
            EXPECT_TRUE(Pay(books, 3));
            before();
            Tell("asleep");
            Await("replaced");
            bool isTold = false;
            User.Expect(QStringLiteral("exit the program and start it again"), AnswerOK,
                        [&] { isTold = true; });
            EXPECT_FALSE(Pay(books, 1));
            EXPECT_TRUE(isTold);
            EXPECT_THROW(CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM "GL Postings")")),
                         DatabaseError);
            LogIn(Bookkeeper);
            EXPECT_EQ(Paid(books), 3);
            EXPECT_TRUE(Pay(books, 2));
        });
        AtWork office(Office, [&] {
            Await("asleep");
            EXPECT_EQ(Security().Open(), QString());
            replace();
            EXPECT_TRUE(CompanyLayout().Matches(CompanyDatabase()));
            EXPECT_EQ(Paid(books), 3);
            Tell("replaced");
        });
        EXPECT_EQ(office.End(), 0);
        EXPECT_EQ(yard.End(), 0);
        AtWork later(Office, [&] {
            LogIn(SystemManager);
            EXPECT_EQ(Paid(books), 5);
            ExpectSound();
        });
        EXPECT_EQ(later.End(), 0);
    }
};

TEST_F(SleepTest, BooksThatWereConvertedMeanwhile) {
    Replaces(
        "converted",
        [] {
            CompanyDatabase().ExecuteScript(QStringLiteral(R"(DROP INDEX "Locks By user")"));
        }, // an older layout
        [] {
            EXPECT_EQ(StartSession(2, SystemManager).InTheWay, QStringList{QStringLiteral("bookkeeper")});
            Session().Company = 2;
            Session().DataPath = Office.Books();
            ForgetSession(Bookkeeper); // since his computer seems to have stopped
            LogIn(SystemManager);
        });
}

TEST_F(SleepTest, BooksThatWereRestoredMeanwhile) {
    Replaces(
        "restored", [] {},
        [] {
            LogIn(SystemManager);
            for (const QString& month : MonthArchives(Office.Books()).mid(2)) // each takes seconds
                QFile::remove(Office.Books() + u'/' + month);
            const QString backups = Office.File("backups");
            EXPECT_EQ(MakeBackup(backups), QString());
            EXPECT_EQ(MakeBackup(backups), QString()); // over the first one
            EXPECT_TRUE(Pay("restored", 7));
            ForgetSession(Bookkeeper);
            QString kept;
            EXPECT_EQ(RestoreBackup(BackupFileName(backups), &kept), QString());
            Database former(kept, Database::ReadOnly);
            EXPECT_EQ(Paid("restored", former), 10);
            LogIn(SystemManager);
        });
}

// Linux can't be kept from sending pages that were on their way to a Windows server. An NFS server refuses them.
// The last test: nobody can rely on these books afterwards.
class LastTest : public RestartTest {}; // those of one class run together
TEST_F(LastTest, WhoMayHaveOverwrittenWhatOthersHaveSavedIsTold) {
    AtWork yard(Yard, [&] {
        LogIn(Bookkeeper);
        const Before pause(Before::Page, 5, While("in the midst", "cut off"));
        User.Expect(QStringLiteral("Others have worked on while this computer was cut off"));
        EXPECT_FALSE(Pay("cut off", 200));
    });
    Await("in the midst");
    SetCable("down");
    Tell("cut off");
    LetServerForgetLocks();
    AtWork office(Office, [] {
        LogIn(SystemManager);
        EXPECT_TRUE(Pay("meanwhile", 200));
    });
    EXPECT_EQ(office.End(), 0);
    SetCable("up");
    EXPECT_EQ(yard.End(), 0);
}

int main(int argumentCount, char** arguments) {
    // They remove all files in the temporary folder, which is their own only there.
    if (QDir::tempPath() != u"/run/tmp") qFatal("These tests are started by tests/office/run.sh.");
    testing::InitGoogleTest(&argumentCount, arguments);
    const QCoreApplication application(argumentCount, arguments);
    SecondsForTheRest = 0; // whoever is killed here sends nothing more
    return RUN_ALL_TESTS();
}
