#include "Reports.h"
#include "TwoUsers.h"
#include "Windows.h"
#include "ar/clsARInvoice.h"
#include "gl/clsGLAccount.h"
#include "pr/clsPREmployee.h"
#include "shared/data/Files.h"
#include "shared/data/SharedFolder.h"
#include "shell/Backup.h"
#include "shell/OtherComputer.h"
#include "shell/Restore.h"
#include "shell/windows/Shell.h"
#include "shell/windows/frmBackup.h"
#include "shell/windows/frmCalculator.h"
#include "shell/windows/frmCompany.h"
#include "shell/windows/frmControlInfo.h"
#include "shell/windows/frmLogin.h"
#include "shell/windows/frmOverride.h"
#include "shell/windows/frmPreferences.h"
#include "shell/windows/frmProcessingDate.h"
#include "shell/windows/frmTW.h"
#include "shell/windows/frmUserFields.h"
#include "shell/windows/frmUsers.h"
#include <QLockFile>

namespace {

class frmProbe : public Window {
public:
    frmProbe() : Window(QStringLiteral("Probe")) {
        Body().Text("fldProbe", QStringLiteral("Probe"));
        Button("btnSave", QStringLiteral("&Save"), [this] { ++Saved; });
    }
    int Saved = 0;
};

// The main window at its first start.
class ShellWindowsTest : public WindowTest {
protected:
    ShellWindowsTest() {
        Session() = {};
        Main.show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&Main));
    }
    void Enter(const QString& user = SystemManager) {
        ASSERT_TRUE(EnterCompany(2, user));
        Main.Refresh();
    }
    void Consent() {
        WhenOpens<frmOverride>([](frmOverride&) { Press(Qt::Key_Return); });
    }
    // A menu item, as if it was chosen.
    void Choose(const char* item) {
        QAction& action = *Main.findChild<QAction*>(QString::fromLatin1(item));
        ASSERT_TRUE(action.isEnabled()) << item;
        action.trigger();
        Settle();
    }

    FirstStart Start;
    // Entries of modules whose own windows do not matter here.
    const Command Process{"mnuGLProcess", [] { OpenWindow<frmProbe>(); }};
    const Command Report{"mnuPRJournal", [] { OpenWindow<frmProbe>(); }};
    frmTW Main;
};

} // namespace

TEST_F(ShellWindowsTest, ANewcomerPressesEnterAndIsInTheDemonstrationCompany) {
    Picture(Main, QStringLiteral("frmTW-first"));
    WhenOpens<frmLogin>([](frmLogin& login) {
        Picture(login, QStringLiteral("frmLogin"));
        Press(Qt::Key_Return);
    });
    WhenOpens<frmProcessingDate>([](frmProcessingDate& date) {
        Picture(date, QStringLiteral("frmProcessingDate"));
        EXPECT_EQ(Shown(date, "fldDate"), u"09/15/2010");
        Press(Qt::Key_Return);
    });
    EXPECT_TRUE(Main.Start({}));
    EXPECT_EQ(Session().CompanyName, u"Demonstration Company, Inc.");
    EXPECT_EQ(Shown(Main, "txtUser"), SystemManager);
    Picture(Main, QStringLiteral("frmTW"));
}

TEST_F(ShellWindowsTest, TheMainWindowStandsWholeOnASmallerScreen) {
    const QRect small(0, 0, 1280, 800);
    for (const QRect& kept :
         {QRect(100, 50, 1700, 950), QRect(900, 300, 1000, 600), QRect(-80, -20, 1000, 600)}) {
        const QRect place = Main.Reachable(kept, small);
        EXPECT_TRUE(small.contains(place) && place.bottom() + 15 < small.bottom()); // and the frame's title
        EXPECT_EQ(place.size(), kept.size().boundedTo(place.size()));
    }
    EXPECT_EQ(Main.Reachable({40, 30, 1000, 600}, small), QRect(40, 30, 1000, 600));
    EXPECT_GT(Main.FirstSize({1920, 1080}).height(), 850);
}

TEST_F(ShellWindowsTest, AWindowLargerThanTheScreenFollowsTheKeyboard) {
    Enter();
    Main.resize(500, 300);
    Choose("mnuARCustomers");
    Window& customer = *OpenWindows().first();
    TypeIn(customer, "fldCustomer", QStringLiteral("NEW\t"));
    const QWidget& area = *WorkArea()->viewport();
    for (const char* field : {"fldPager", "fldJob"}) {
        QWidget& entry = Find<QWidget>(customer, field);
        entry.setFocus();
        Settle();
        EXPECT_TRUE(area.rect().contains(QRect(entry.mapTo(&area, QPoint()), entry.size()))) << field;
    }
}

TEST_F(ShellWindowsTest, TodayIsProposedWhereABookkeeperWorksThoughTheLedgerStandsStill) {
    Enter();
    const QDate today = QDate::currentDate();
    for (const auto& [kept, proposed] :
         {std::pair{today.addDays(-1), today}, {today.addDays(-300), today.addDays(-300)}}) {
        ControlInfo().Update([&](clsControlInfo& information) { information.CompanyDate = kept; });
        EXPECT_EQ(Shown(*std::make_unique<frmProcessingDate>(frmProcessingDate::Today), "fldDate"),
                  DateText(proposed));
        EXPECT_EQ(Shown(*std::make_unique<frmProcessingDate>(frmProcessingDate::Kept), "fldDate"),
                  DateText(kept));
    }
    const QDate next = today.addDays(1 - today.day()).addMonths(1); // this month was closed on its last day
    ControlInfo().Update([&](clsControlInfo& information) {
        information.CompanyDate = next;
        information.CurrentlyOpenMonth = short(next.month());
        information.CurrentlyOpenYear = short(next.year());
    });
    EXPECT_EQ(Shown(*std::make_unique<frmProcessingDate>(frmProcessingDate::Today), "fldDate"),
              DateText(next));
    ControlInfo().Update([](clsControlInfo& information) { information.CurrentlyOpenYear = 2072; }); // a slip
    EXPECT_EQ(Shown(*std::make_unique<frmProcessingDate>(frmProcessingDate::Today), "fldDate"),
              DateText(today));
}

TEST_F(ShellWindowsTest, ADateOfOnesOwnHoldsUntilAnotherIsTyped) {
    Enter();
    const auto type = [this](const char* date) {
        WhenOpens<frmProcessingDate>([date](frmProcessingDate& window) {
            if (*date) TypeIn(window, "fldDate", QString::fromLatin1(date));
            Press(Qt::Key_Return);
        });
        Choose("mnuProcessingDate");
    };
    const auto setForAll = [this](const char* date) {
        Choose("mnuControlInfo");
        Window& window = *OpenWindows().first();
        EXPECT_EQ(Shown(window, "fldSysDate"), u"09/20/2010");
        if (*date) TypeIn(window, "fldSysDate", QString::fromLatin1(date));
        Click(window, "btnOK");
        Settle();
    };
    type(""); // as it is proposed
    ColleagueMovesProcessingDate({2010, 9, 20});
    Main.Refresh();
    ControlInfo().Read();
    EXPECT_EQ(ControlInfo().SysDate(), QDate(2010, 9, 20));
    type("091010");
    EXPECT_EQ(Shown(Main, "txtDate"), u"09/10/2010");
    type("");
    setForAll("");
    EXPECT_EQ(Shown(Main, "txtDate"), u"09/10/2010");
    setForAll("092210");
    EXPECT_EQ(Shown(Main, "txtDate"), u"09/22/2010");
}

TEST_F(ShellWindowsTest, AMissingStickGivesWayToTheFolderOfTheLatestBackup) {
    Enter();
    for (const QString& latest : {InData("elsewhere"), QString()}) {
        if (!latest.isEmpty()) {
            ASSERT_TRUE(QDir().mkpath(latest));
            ASSERT_EQ(MakeBackup(latest), QString());
        }
        ControlInfo().Update([&](clsControlInfo& information) { information.BackupPath = InData("stick"); });
        WhenOpens<frmBackup>([&](frmBackup& backup) {
            EXPECT_EQ(Shown(backup, "fldFolder"), InData("stick"));
            User.Expect(QStringLiteral("There is no folder"), AnswerNo);
            Press(Qt::Key_Return);
            EXPECT_EQ(Shown(backup, "fldFolder"), latest.isEmpty() ? DefaultBackupFolder() : latest);
            Press(Qt::Key_Return);
        });
        Choose("mnuBackup");
        EXPECT_TRUE(QFileInfo::exists(BackupFileName(latest.isEmpty() ? DefaultBackupFolder() : latest)));
        EXPECT_EQ(ControlInfo().BackupPath(), InData("stick")) << "whoever forgets it again is told again";
        QFile::remove(BackupFileName(latest));
    }
}

TEST_F(ShellWindowsTest, AnotherArchiveFolderHidesNoMonthsUnasked) {
    Enter();
    ASSERT_TRUE(QDir().mkpath(InData("elsewhere")));
    Choose("mnuControlInfo");
    Window& window = *OpenWindows().first();
    Find<QTabWidget>(window, "").setCurrentIndex(8);
    const auto choose = [&](int answer) {
        TypeIn(window, "fldArchivePath", QStringLiteral("elsewhere"));
        User.Expect(QStringLiteral("Change the folder anyway?"), answer);
        Click(window, "btnOK");
        return ControlInfo().ArchiveDataPath();
    };
    EXPECT_EQ(choose(AnswerNo), QString());
    EXPECT_EQ(Focus()->objectName(), u"fldArchivePath");
    EXPECT_EQ(choose(AnswerYes), u"elsewhere");
}

TEST_F(ShellWindowsTest, EveryCommandHasItsMenuItem) {
    Main.menuBar(); // some desktops' styles ask for it, which makes a new one where none is
    for (const QString& name : KnownCommands())
        EXPECT_TRUE(Main.findChild<QAction*>(name)) << qPrintable(name);
    for (const auto* menu : Main.findChildren<QMenu*>()) {
        QStringList captions;
        for (const QAction* action : menu->actions()) captions << action->text();
        ExpectOwnLetters(menu->title(), captions);
    }
}

TEST_F(ShellWindowsTest, EnterOpensAModulesMenu) {
    Enter();
    Find(Main, "btnAP").setFocus();
    QTimer::singleShot(0, &Main, [] {
        const auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget());
        ASSERT_TRUE(menu);
        EXPECT_EQ(menu->objectName(), u"mnuAP");
        QApplication::activePopupWidget()->close();
    });
    Press(Qt::Key_Return);
}

TEST_F(ShellWindowsTest, RefusesAWrongPasswordAndASecondLogIn) {
    clsUser user;
    ASSERT_TRUE(user.Read("=", 2, SystemManager));
    user.SetPassword(QStringLiteral("oak"));
    user.Save();
    auto otherProgram = std::make_unique<QLockFile>(InData("TW002-manager.session"));
    ASSERT_TRUE(otherProgram->lock());
    WhenOpens<frmLogin>([&](frmLogin& login) {
        User.Expect(QStringLiteral("not correct"));
        TypeIn(login, "fldPassword", QStringLiteral("elm"));
        Press(Qt::Key_Return);
        EXPECT_EQ(Shown(login, "fldPassword"), QString());
        User.Expect(QStringLiteral("already logged in"));
        Type(QStringLiteral("oak"));
        Press(Qt::Key_Return);
    });
    WhenOpens<frmLogin>([&](frmLogin& login) {
        otherProgram.reset();
        TypeIn(login, "fldPassword", QStringLiteral("oak"));
        User.Expect(QStringLiteral("as \"Bookkeeper\", who has no password"));
        Press(Qt::Key_Return);
    });
    WhenOpens<frmProcessingDate>([](frmProcessingDate&) { Press(Qt::Key_Return); });
    EXPECT_TRUE(Main.Start({}));
    EXPECT_EQ(Session().User, SystemManager);
    Enter(); // told once
    WhenOpens<frmLogin>([](frmLogin&) {
        EXPECT_EQ(Focus()->objectName(), u"fldPassword") << "the rest is remembered";
        Press(Qt::Key_Escape);
    });
    EXPECT_FALSE(Main.Start({}));
    WhenOpens<frmLogin>([](frmLogin&) {
        EXPECT_EQ(Focus()->objectName(), u"fldCompany");
        Press(Qt::Key_Escape);
    });
    Choose("mnuChangeCompany");
}

TEST_F(ShellWindowsTest, AShortcutLeadsToItsCompanyAlsoWhereThePasswordIsTyped) {
    Enter(); // the last one
    EndSession();
    WhenOpens<frmLogin>([this](frmLogin& login) {
        EXPECT_EQ(login.CompanyNumber(), 1);
        EXPECT_EQ(login.UserName(), u"Ann");
        EXPECT_EQ(Focus()->objectName(), u"fldPassword");
        Main.StartedAgain(2); // the shortcut of another one, while nobody has logged in yet
        EXPECT_EQ(login.CompanyNumber(), 2);
        Press(Qt::Key_Escape);
    });
    EXPECT_FALSE(Main.Start({.Company = 1, .User = QStringLiteral("Ann")}));
}

TEST_F(ShellWindowsTest, WithoutTheRightAWindowStaysClosed) {
    Enter();
    frmUsers& users = OpenWindow<frmUsers>();
    TypeIn(users, "fldUser", QStringLiteral("Ann"));
    Press(Qt::Key_Tab);
    Click(users, "chkNoPassword");
    Click(users, "chkGLP");
    Click(users, "chkGLR");
    Picture(users, QStringLiteral("frmUsers"));
    Click(users, "btnSave");
    Click(users, "btnExit");
    Enter(QStringLiteral("Ann"));
    EXPECT_EQ(Session().Access, u"GLP,GLR");
    User.Expect(QStringLiteral("access to Payroll reports."));
    Choose("mnuPRJournal");
    clsUser ann;
    ASSERT_TRUE(ann.Read("=", 2, "Ann"));
    ann.Access = "PRR"; // by the manager, at another computer
    ASSERT_TRUE(ann.Save());
    Choose("mnuPRJournal");
    ASSERT_EQ(OpenWindows().size(), 1);
    OpenWindows().first()->Close();
    Settle();
    ASSERT_TRUE(ann.Delete());
    User.Expect(QStringLiteral("access to Payroll reports."));
    Choose("mnuPRJournal");
    User.Expect(QStringLiteral("Only the system manager"));
    Choose("mnuUsers");
    EXPECT_TRUE(OpenWindows().isEmpty());
}

TEST_F(ShellWindowsTest, WhoIsDeletedCanSaveWhatHeHasBegunInAnOpenWindowAndSeesNothingElse) {
    Enter(Bookkeeper);
    ReportTray tray;
    for (const char* item : {"mnuPREmployees", "mnuPREmployeeReport"}) Choose(item);
    Window &employees = *OpenWindows().first(), &report = *OpenWindows().last();
    TypeIn(employees, "fldEmployee", QStringLiteral("101\t"));
    TypeIn(employees, "fldFirstName", QStringLiteral("Ash"));
    ASSERT_TRUE(clsUser().Delete(2, Bookkeeper)); // by the manager, at another computer
    Click(employees, "btnSave");
    clsPREmployee employee;
    ASSERT_TRUE(employee.Read("=", "101"));
    EXPECT_EQ(employee.FirstName(), u"Ash");

    User.Expect(QStringLiteral("access to Payroll add/edit functions."));
    Type(QStringLiteral("102\t"));
    EXPECT_EQ(Focus()->objectName(), u"fldEmployee");
    EXPECT_EQ(Shown(employees, "fldEmployee") + Shown(employees, "fldFirstName"), u"");
    Click(employees, "btnExit");
    User.Expect(QStringLiteral("access to Payroll reports."));
    Click(report, "btnPreview");
    EXPECT_TRUE(tray.Shown.isEmpty());
}

TEST_F(ShellWindowsTest, WhoMayEntersAnUnknownCodeInItsOwnWindow) {
    Enter(Bookkeeper);
    clsUser user;
    ASSERT_TRUE(user.Read("=", 2, Bookkeeper));
    struct Case {
        const char *Item, *Code, *Next, *Unknown;
    };
    for (const Case& c :
         {Case{"mnuAPAdd", "fldVendor", "fldName", "ZZZ is not in this company's list of Vendors."},
          Case{"mnuARRecurringInvoices", "fldCustomer", "fldJob", "ZZZ is not in the customer file."}}) {
        Choose(c.Item);
        Window& invoices = *OpenWindows().last();
        for (const char* access : {"APM,ARM", ""}) {
            user.Access = access;
            ASSERT_TRUE(user.Save());
            User.Expect(QLatin1String(c.Unknown) + QStringLiteral("  Do you want to add it now?"), AnswerYes);
            if (!*access) User.Expect(QStringLiteral("add/edit functions."));
            TypeIn(invoices, c.Code, QStringLiteral("ZZZ\t"));
            EXPECT_EQ(Focus()->objectName(), QLatin1String(*access ? c.Next : c.Code));
        }
        for (Window* window : OpenWindows()) delete window;
        user.Access = "ALL";
        ASSERT_TRUE(user.Save());
    }
}

TEST_F(ShellWindowsTest, EnterLeadsThroughANewPasswordWhichIsNeverBlank) {
    clsUser user;
    ASSERT_TRUE(user.Read("=", 2, SystemManager));
    user.SetPassword(QStringLiteral("oak"));
    ASSERT_TRUE(user.Save());
    WhenOpens<frmPassword>([this](frmPassword& window) {
        Type(QStringLiteral("oak"));
        Press(Qt::Key_Return);
        EXPECT_EQ(Focus()->objectName(), u"fldNew");
        User.Expect(QStringLiteral("Please enter the new password."));
        Press(Qt::Key_Return);
        EXPECT_TRUE(CheckPassword(2, SystemManager, QStringLiteral("oak")));
        Type(QStringLiteral("elm"));
        Press(Qt::Key_Return);
        EXPECT_EQ(Focus()->objectName(), u"fldRepeated");
        EXPECT_EQ(Shown(window, "fldOld"), u"oak");
        Type(QStringLiteral("elm"));
        Press(Qt::Key_Return);
    });
    EXPECT_TRUE(frmPassword(2, SystemManager).Run());
    EXPECT_TRUE(CheckPassword(2, SystemManager, QStringLiteral("elm")));
}

TEST_F(ShellWindowsTest, AComputerThatWasSwitchedOffHoldsUpNoProcess) {
    Enter();
    const Command close("mnuGLClosePeriod", [] { OpenWindow<frmProbe>(); });
    const QString invoices = QStringLiteral("M01S1F01B"), vendor = QStringLiteral("BRIGHT"),
                  stopped = QStringLiteral("User 'Ann' is working in 'AP Invoices and Credit Memos'.\n\nDid "
                                           "their computers stop without logging out?");
    const auto leave = [&] {
        LogInElsewhere("ann");
        ASSERT_TRUE(MultiUser().LockMe(invoices, vendor, {}, nullptr, QStringLiteral("Ann")));
    };
    leave();
    QString reason;
    EXPECT_FALSE(MultiUser().LockMe(invoices, vendor, {}, &reason));
    EXPECT_TRUE(reason.contains(u"choose \"Backup\"")) << "an entry asks nothing";
    User.Expect(stopped, AnswerNo);
    Choose("mnuBackup");
    MultiUser().ReleaseAll(QStringLiteral("Ann"));
    for (const char* item : {"mnuBackup", "mnuGLProcess", "mnuGLClosePeriod", "mnuRestore", "mnuRepair"}) {
        leave();
        User.Expect(stopped, AnswerYes);
        Consent(); // once
        const QByteArray name = item;
        if (name == "mnuBackup" || name == "mnuGLProcess")
            WhenOpens<frmBackup>([](frmBackup& backup) { Click(backup, "btnCancel"); });
        if (name == "mnuRestore") WhenOpens<frmRestore>([](frmRestore&) { Press(Qt::Key_Escape); });
        if (name == "mnuRepair") User.Expect(QStringLiteral("Continue?"), AnswerNo);
        Choose(item);
        EXPECT_EQ(OpenWindows().size(), name == "mnuGLClosePeriod" ? 1 : 0) << item;
        for (Window* window : OpenWindows()) window->Close();
        Settle();
        EXPECT_TRUE(OthersAtWork().isEmpty()) << item;
    }
}

TEST_F(ShellWindowsTest, AComputerThatWasSwitchedOffKeepsNobodyOutNorOnFile) {
    const QString stopped = QStringLiteral("\n\nDid their computers stop without logging out?");
    Enter();
    LogInElsewhere("ann");
    CompanyDatabase().Execute(QStringLiteral(
        R"(INSERT INTO Locks("User", "Function", "System lock") VALUES('Ann', 'M10S0F02', 'EX'))"));
    EndSession();
    User.Expect(QStringLiteral("User 'Ann' is working in 'Restore'.") + stopped, AnswerYes);
    Consent();
    Enter();

    CompanyDatabase().ExecuteScript(QStringLiteral(R"(DROP INDEX "Locks By user")"));
    LogInElsewhere("ann");
    LogInElsewhere("bookkeeper");
    EndSession();
    User.Expect(QStringLiteral(
                    "ann, bookkeeper must exit first, since the company's data must be converted to "
                    "this version.  To work together, all computers need the same version of the program.") +
                    stopped,
                AnswerYes);
    Consent();
    Enter();

    LogInElsewhere("bookkeeper");
    frmUsers& users = OpenWindow<frmUsers>();
    TypeIn(users, "fldUser", Bookkeeper);
    Press(Qt::Key_Tab);
    User.Expect(QStringLiteral("User 'Bookkeeper' is logged in.") + stopped, AnswerYes);
    Consent();
    User.Expect(QStringLiteral("elete"), AnswerYes);
    Click(users, "btnDelete");
    EXPECT_FALSE(clsUser().Read("=", 2, Bookkeeper));
}

// The restore's own lock stands in the file that it has replaced.
TEST_F(ShellWindowsTest, WhoWakesUpAfterARestoreIsToldOfItAndCanCloseTheChecksHeWasPrinting) {
    Enter();
    Session().SkipBackup = true;
    ReportTray tray;
    Choose("mnuPRPrintChecks");
    Window& checks = *OpenWindows().first();
    for (int page = 0; page < 2; ++page) Click(checks, "btnNext");
    EXPECT_FALSE(tray.Printed.isEmpty());
    const QString restored = InData("restored.MDB"),
                  told = QStringLiteral("was moved or replaced while it was open");
    ASSERT_TRUE(QFile::copy(CompanyDatabasePath(), restored));
    LogInElsewhere("ann");
    ForgetSession(SystemManager);
    CompanyDatabase().Execute(QStringLiteral("DELETE FROM Locks"));
    ASSERT_TRUE(MultiUser().LockMe(QStringLiteral("M10S0F02"), {}, {}, nullptr, QStringLiteral("Ann")));
    ReplaceDatabase(restored, CompanyDatabasePath(), InData("kept.MDB"));
    User.Expect(told);
    Click(checks, "btnNext");
    User.Expect(told);
    Choose("mnuBackup");
    Click(checks, "btnCancel");
    EXPECT_TRUE(OpenWindows().isEmpty());
}

TEST_F(ShellWindowsTest, AProcessNeedsABackupAndItsLockEndsWithItsWindow) {
    Enter();
    WhenOpens<frmBackup>([](frmBackup& backup) {
        EXPECT_TRUE(Shown(backup, "txtProcess").startsWith(u"\"Postings\""));
        Click(backup, "btnCancel");
    });
    RunMenuItem("mnuGLProcess"); // as other windows do
    EXPECT_TRUE(OpenWindows().isEmpty());
    EXPECT_EQ(Shown(Main, "txtStatus1"), u"\"Postings\" was not run.");
    Choose("mnuGLAccounts");
    EXPECT_EQ(Shown(Main, "txtStatus1"), u"");
    OpenWindows().first()->Close();

    WhenOpens<frmBackup>([this](frmBackup& backup) {
        Picture(backup, QStringLiteral("frmBackup"));
        const QString former = Shown(backup, "fldFolder");
        TypeIn(backup, "fldFolder", QStringLiteral("12/4/26")); // meant for the window that follows
        User.Expect(QStringLiteral("There is no folder"), AnswerNo);
        Press(Qt::Key_Return);
        EXPECT_EQ(Shown(backup, "fldFolder"), former);
        EXPECT_FALSE(QFileInfo::exists(InData("12")));
        Click(backup, "btnBackup");
    });
    Choose("mnuGLProcess");
    ASSERT_EQ(OpenWindows().size(), 1);
    EXPECT_FALSE(LatestBackup().isEmpty());
    User.Expect(QStringLiteral("Everybody, including you, must close all windows before a backup."));
    EXPECT_FALSE(OfferBackup(QStringLiteral("Postings")));
    OpenWindows().first()->Close();
    Settle();
    for (const char* last : {"The last backup was made on", "There is no backup of this company yet."}) {
        WhenOpens<frmBackup>([last](frmBackup& backup) {
            EXPECT_TRUE(Shown(backup, "txtLast").startsWith(QLatin1String(last)));
            Click(backup, "btnCancel");
        });
        EXPECT_FALSE(OfferBackup(QStringLiteral("Postings")));
        ForgetBackups(); // the company was deleted, and a new one has its number
        Session().CompanyName = QStringLiteral("New Company");
    }
}

TEST_F(ShellWindowsTest, AWindowsKeysGoBeforeThoseOfTheMenusAndItsChangesShow) {
    Enter();
    frmProbe& probe = OpenWindow<frmProbe>();
    TypeIn(probe, "fldProbe", QStringLiteral("x"));
    PressAlt(Qt::Key_S); // "System Supervisor" has it too
    EXPECT_EQ(probe.Saved, 1);
    EXPECT_EQ(Shown(probe, "fldProbe"), u"x");
    Find<QLineEdit>(probe, "fldProbe").selectAll();
    QTest::keyClick(Focus(), Qt::Key_J, Qt::AltModifier);
    ASSERT_TRUE(QApplication::activePopupWidget());
    Press(Qt::Key_Escape);
    Main.activateWindow(); // which a real screen does
    Settle();
    Type(QStringLiteral("y"));
    EXPECT_EQ(Shown(probe, "fldProbe"), u"y");
    OpenWindow<frmUsers>(); // in front of it, as a report
    ControlInfo().Update([](clsControlInfo& information) { information.CompanyDate = QDate(2010, 10, 1); });
    probe.Close();
    Settle();
    EXPECT_EQ(Shown(Main, "txtDate"), u"10/01/2010");
    ColleagueMovesProcessingDate({2010, 10, 4});
    OpenWindow<frmProbe>(); // proposes it
    Settle();
    EXPECT_EQ(Shown(Main, "txtDate"), u"10/04/2010");
}

TEST_F(ShellWindowsTest, RestoresABackupButNoTruncatedOne) {
    Enter();
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    ControlInfo().Update([](clsControlInfo& information) { information.City = "Elsewhere"; });
    const QByteArray whole = Content(LatestBackup());
    const auto restore = [this](const char* outcome) {
        Consent();
        WhenOpens<frmRestore>([this, outcome](frmRestore& window) {
            Picture(window, QStringLiteral("frmRestore"));
            User.Expect(QStringLiteral("Replace the books"), AnswerYes);
            User.Expect(QString::fromLatin1(outcome));
            Click(window, "btnOK");
        });
    };
    WriteFile(LatestBackup(), whole.left(whole.size() / 2));
    restore("damaged or not complete");
    Choose("mnuRestore");
    ControlInfo().Read();
    EXPECT_EQ(ControlInfo().City(), u"Elsewhere");

    WriteFile(LatestBackup(), whole);
    restore("as it was when the backup was made");
    WhenOpens<frmProcessingDate>([](frmProcessingDate&) { Press(Qt::Key_Return); });
    Choose("mnuRestore");
    EXPECT_EQ(ControlInfo().City(), u"Springfield");
    EXPECT_EQ(Session().User, SystemManager);
}

TEST_F(ShellWindowsTest, WhoeverSavesWhileAnotherIsShutOutIsToldAndTheLogInGoesOn) {
    WriteFile(InData("TW002-ann.session"), "1\ntrestlewood\nyard-office\n\n\n\nSMB");
    const QScopedValueRollback nobodyWaits(Database::LockedTries, 0), nothingIsOnItsWay(SecondsForTheRest, 0);
    const auto answer = [this] {
        User.Expect(QStringLiteral("Did their computers stop"), AnswerYes);
        Consent();
    };
    {
        Database colleague(InData("TW002.MDB"));
        const Transaction saves(colleague);
        answer();
        User.Expect(QStringLiteral("TW002.MDB is in use by another user"));
        EXPECT_FALSE(EnterCompany(2, SystemManager));
    }
    answer();
    EXPECT_TRUE(EnterCompany(2, SystemManager));
}

TEST_F(ShellWindowsTest, ADamagedCompanyIsRestoredAtTheLogIn) {
    Enter();
    ASSERT_EQ(MakeBackup(BackupFolder()), QString());
    EndSession();
    const QByteArray sound = Content(InData("TW002.MDB"));
    for (const QByteArray& damaged :
         {QByteArray(9000, 'x'), QByteArray(sound).replace(sound.indexOf("SaleTaxRate"), 1, "X")}) {
        EndSession();
        WriteFile(InData("TW002.MDB"), damaged);
        User.Expect(QStringLiteral("Repair it now?"), AnswerNo);
        User.Expect(QStringLiteral("Restore the most recent backup"), AnswerYes);
        User.Expect(QStringLiteral("TW002-replaced-"));
        Consent();
        EXPECT_TRUE(EnterCompany(2, SystemManager));
        EXPECT_EQ(ControlInfo().City(), u"Springfield");
    }

    const QString latest = LatestBackup(), stick = InData("stick.zip");
    ASSERT_TRUE(QFile::copy(latest, stick));
    for (const bool isThere : {true, false}) {
        EndSession();
        QFile::remove(InData("TW002.MDB"));
        if (isThere) {
            WriteFile(latest, "half");
            User.Expect(QStringLiteral("Restore the most recent backup"), AnswerYes);
            User.Expect(QStringLiteral("damaged or not complete"));
        } else {
            QFile::remove(latest);
            User.Expect(QStringLiteral("Restore a backup that you choose?"), AnswerYes);
        }
        Consent();
        WhenOpens<frmRestore>([&](frmRestore& window) {
            TypeIn(window, "fldFile", stick);
            User.Expect(QStringLiteral("Replace the books"), AnswerYes);
            User.Expect(QStringLiteral("as it was when the backup was made"));
            Click(window, "btnOK");
        });
        EXPECT_TRUE(EnterCompany(2, SystemManager));
    }

    ControlInfo().Update([](clsControlInfo& information) { information.City = "Shelbyville"; });
    EndSession();
    const QString books = InData("TW002.MDB"), away = InData("away.MDB");
    ASSERT_TRUE(QFile::rename(books, away));
    User.Expect(QStringLiteral("Restore "), AnswerYes, [&] { EXPECT_TRUE(QFile::rename(away, books)); });
    User.Expect(QStringLiteral("Another user may have restored"), AnswerNo);
    Consent();
    EXPECT_TRUE(EnterCompany(2, SystemManager));
    EXPECT_EQ(ControlInfo().City(), u"Shelbyville");
}

TEST_F(ShellWindowsTest, NoDamageKeepsTheRepairFromTheMenuAndTheLogIn) {
    Enter();
    const QByteArray sound = Content(InData("TW002.MDB"));
    const auto damage = [&sound](const char* table) {
        const Value page =
            Database(InData("TW002.MDB"))
                .QueryValue(QStringLiteral("SELECT rootpage FROM sqlite_master WHERE name = ?"), {table});
        QByteArray file = sound;
        file.replace((page.ToInt() - 1) * 4096, 4096, QByteArray(4096, '\xff'));
        ++file.data()[27]; // counts the changes, so that it is read again
        WriteFile(InData("TW002.MDB"), file);
    };
    damage("Locks");
    Consent();
    User.Expect(QStringLiteral("Continue?"), AnswerYes);
    User.Expect(QStringLiteral("has been rebuilt.  All records could be read."));
    WhenOpens<frmProcessingDate>([](frmProcessingDate&) { Press(Qt::Key_Return); });
    Choose("mnuRepair");
    EXPECT_EQ(Session().User, SystemManager);

    const QByteArray present = Content(InData("TW002.MDB")), cutShort = present.left(present.size() * 9 / 10);
    WriteFile(InData("TW002.MDB"), cutShort);
    Consent();
    User.Expect(QStringLiteral("use \"Repair and Compact Data\"")); // as in every window now
    User.Expect(QStringLiteral("Continue?"), AnswerYes);
    User.Expect(QStringLiteral("has been rebuilt.  Records may be missing in"));
    WhenOpens<frmProcessingDate>([](frmProcessingDate&) { Press(Qt::Key_Return); });
    Choose("mnuRepair");
    EXPECT_EQ(Session().User, SystemManager);
    EndSession();
    WriteFile(InData("TW002.MDB"), cutShort);
    User.Expect(QStringLiteral("Repair it now?"), AnswerYes);
    User.Expect(QStringLiteral("has been rebuilt.  Records may be missing in"));
    Consent();
    EXPECT_TRUE(EnterCompany(2, SystemManager));

    for (const char* table : {"Locks", "Control Information"}) {
        EndSession();
        WriteFile(InData("TW002.MDB"), sound);
        damage(table);
        User.Expect(QStringLiteral("Repair it now?"), AnswerYes);
        User.Expect(QStringLiteral("has been rebuilt"));
        Consent();
        EXPECT_TRUE(EnterCompany(2, SystemManager)) << table;
    }
}

TEST_F(ShellWindowsTest, CreatesACompanyAndOpensIt) {
    Enter();
    WhenOpens<frmNewCompany>([&](frmNewCompany& company) {
        User.Expect(QStringLiteral("company's name"));
        Press(Qt::Key_Return);
        Type(QStringLiteral("Oak & Sons"));
        Picture(company, QStringLiteral("frmNewCompany"));
        User.Expect(QStringLiteral("Open it now?"), AnswerYes);
        Press(Qt::Key_Return);
    });
    WhenOpens<frmProcessingDate>([](frmProcessingDate&) { Press(Qt::Key_Return); });
    Choose("mnuNewCompany");
    EXPECT_EQ(Session().Company, 3);
    EXPECT_EQ(Session().CompanyName, u"Oak & Sons");
}

TEST_F(ShellWindowsTest, AnotherCompanyIsDeletedOrReadOnlyWithItsOwnPassword) {
    clsUser user;
    ASSERT_TRUE(user.Read("=", 1, SystemManager));
    user.SetPassword(QStringLiteral("oak"));
    user.Save();
    Enter();
    const auto answer = [this](const char* name) { // first wrong, as an empty one
        WhenOpens<frmOverride>([this, name](frmOverride& window) {
            Picture(window, QString::fromLatin1(name));
            User.Expect(QStringLiteral("not correct"));
            Press(Qt::Key_Return);
            Type(QStringLiteral("oak"));
            Press(Qt::Key_Return);
        });
    };
    Choose("mnuGLBalanceSheet");
    Window& report = *OpenWindows().first();
    WhenOpens<Window>([](Window& ranges) {
        TypeIn(ranges, "fldCompany", QStringLiteral("1-9"));
        Click(ranges, "btnOK");
    });
    answer("frmOverride-ledger");
    Click(report, "btnCompanies");
    EXPECT_TRUE(Shown(report, "btnCompanies").contains(u"1-9"));
    report.Close();

    WhenOpens<frmDeleteCompany>([&](frmDeleteCompany& window) {
        User.Expect(QStringLiteral("Delete company 1"), AnswerYes);
        answer("frmOverride-delete");
        Click(window, "btnOK");
    });
    Choose("mnuDeleteCompany");
    EXPECT_EQ(Security().Companies().size(), 1);
}

TEST_F(ShellWindowsTest, ControlInformationWritesWhatWasChanged) {
    Enter();
    ControlInfo().Update([](clsControlInfo& information) { information.BackupPath = "/media/pulled out"; });
    Choose("mnuControlInfo");
    Window& window = *OpenWindows().first();
    QTabWidget& tabs = Find<QTabWidget>(window, "");
    for (int page = 0; page < tabs.count(); ++page) {
        tabs.setCurrentIndex(page);
        Picture(window, QStringLiteral("frmControlInfo%1").arg(page));
    }
    tabs.setCurrentIndex(0);
    for (int page = 1; page < tabs.count(); ++page) {
        Press(Qt::Key_PageDown, Qt::ControlModifier);
        EXPECT_EQ(tabs.currentIndex(), page);
    }
    tabs.setCurrentIndex(5); // a tax after the other
    Click(window, "fldPayrollEmployer'sFUTliabilityaccount");
    QStringList order;
    for (int i = 0; i < 4; ++i) {
        order << Focus()->objectName().remove(QStringLiteral("fldPayrollEmployer's")).left(8);
        Press(Qt::Key_Tab);
    }
    EXPECT_EQ(order.join(u' '), u"FUTliabi FUTdirec FUTindir FICAliab");
    tabs.setCurrentIndex(0);
    ControlInfo().Update([](clsControlInfo& information) { information.NextCheckNumber = 77; }); // meanwhile
    tabs.setCurrentIndex(4);
    TypeIn(window, "fldPeriodStart", QStringLiteral("090110"));
    struct Case {
        int Page;
        const char *Field, *Typed, *Refusal, *Right;
    };
    for (const Case& c :
         {Case{0, "fldSysDate", "", "Please enter a processing date.", "091510"},
          Case{2, "fldPurchasingYear", "10", "Please enter a year from 1994 on.", "2010"},
          Case{3, "fldSalesYear", "10", "Please enter a year from 1994 on.", "2010"},
          Case{4, "fldPeriodEnd", "010199", "The pay period ends before it begins.", "123130"},
          Case{6, "fldPOJobFirst", "70000", "The first number of a job can be 32767 at most.", "1"},
          Case{7, "fldTMFormName", "none", "There is no form None.rpt.", "tminvstd"}}) {
        tabs.setCurrentIndex(c.Page);
        Find(window, c.Field).setEnabled(true);
        TypeIn(window, c.Field, QString::fromLatin1(c.Typed));
        if (!*c.Typed) Press(Qt::Key_Delete);
        User.Expect(QString::fromLatin1(c.Refusal));
        Click(window, "btnOK");
        TypeIn(window, c.Field, QString::fromLatin1(c.Right));
    }
    tabs.setCurrentIndex(0);
    TypeIn(window, "fldCity", QStringLiteral("Joliet"));
    TypeIn(window, "fldCompanyName", QStringLiteral("Elm Builders"));
    User.Expect("Save the changes?", AnswerCancel);
    window.Close();
    User.Expect("Save the changes?", AnswerYes);
    Press(Qt::Key_Escape);
    EXPECT_EQ(ControlInfo().City(), u"Joliet");
    EXPECT_EQ(ControlInfo().NextCheckNumber(), 77);
    Settle();
    EXPECT_TRUE(Main.windowTitle().contains(u"Elm Builders"));
    EXPECT_EQ(Security().Companies().last().Name, u"Elm Builders"); // at the log-in
}

TEST_F(ShellWindowsTest, WhatCustomersOweFollowsToTheBankThatIsTyped) {
    Enter();
    CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM "GL Accounts")"));
    CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM "AR Invoices")"));
    ControlInfo().Update([](clsControlInfo& information) { information.ARCashAccount = 10100; });
    clsARInvoice invoice;
    invoice.AddNew();
    invoice.Customer = "12";
    invoice.Invoice = "1001";
    invoice.CashAccount = 10100;
    ASSERT_TRUE(invoice.Save());
    for (int account : {10200, 10300}) {
        Choose("mnuControlInfo");
        Window& window = *OpenWindows().first();
        Find<QTabWidget>(window, "").setCurrentIndex(3);
        if (account == 10200) { // mistyped first
            TypeIn(window, "fldSalesYear", QStringLiteral("2013"));
            TypeIn(window, "fldARcashaccount", QStringLiteral("10300"));
            User.Expect("Let it go to 10300 from now on?", AnswerCancel);
            Click(window, "btnOK");
            EXPECT_EQ(ControlInfo().ARCashAccount(), 10100);
        }
        TypeIn(window, "fldARcashaccount", QString::number(account));
        User.Expect(QStringLiteral("1 open invoice\n2 recurring invoices\n1 contract\n1 T&M invoice\n\nLet "
                                   "it go to %1 from now on?")
                        .arg(account),
                    account == 10200 ? AnswerYes : AnswerNo);
        Click(window, "btnOK");
        EXPECT_EQ(ControlInfo().ARCashAccount(), account);
        EXPECT_EQ(ControlInfo().CurrentSalesYear(), 2013);
        ASSERT_TRUE(invoice.Read("=", "12", "1001", clsARInvoice::PendingCopy));
        EXPECT_EQ(invoice.CashAccount(), 10200);
    }
}

TEST_F(ShellWindowsTest, WhatWasTypedForAMonthStaysWithItWhenAnotherIsOpened) {
    Enter();
    CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM "GL Accounts")"));
    ControlInfo().Update([](clsControlInfo& information) {
        information.MayChangeGLOpenMonth = true;
        information.CurrentlyOpenMonth = 9;
    });
    clsGLAccount account;
    account.AddNew();
    account.Account = 30100;
    account.AccountType = "P";
    account.Balance(1) = 8_usd; // with the number of its month
    account.Balance(2) = 7_usd;
    account.Balance(3) = 6_usd;
    account.Budget(0) = 9_usd;
    account.Budget(-1) = 10_usd;
    ASSERT_TRUE(account.Save());
    const auto open = [&](const char* month) {
        Choose("mnuControlInfo");
        Window& window = *OpenWindows().first();
        Find<QTabWidget>(window, "").setCurrentIndex(1);
        Find(window, "fldOpenMonth").setFocus();
        Type(QString::fromLatin1(month));
        Click(window, "btnOK");
        Settle();
        EXPECT_TRUE(account.Read("=", 30100, 0));
        return OpenWindows().isEmpty();
    };
    EXPECT_TRUE(open("November"));
    EXPECT_EQ(account.Balance(1)(), 0_usd);
    EXPECT_EQ(account.Balance(3)(), 8_usd);
    EXPECT_EQ(account.Balance(5)(), 6_usd);
    EXPECT_EQ(account.Budget(1)(), 10_usd);
    const QString lost = QStringLiteral("Open July 2010 anyway?");
    User.Expect(lost, AnswerNo);
    EXPECT_FALSE(open("July"));
    EXPECT_EQ(account.Balance(3)(), 8_usd);
    User.Expect(lost, AnswerYes);
    Click(*OpenWindows().first(), "btnOK");
    ASSERT_TRUE(account.Read("=", 30100, 0));
    EXPECT_EQ(account.Balance(0)(), 0_usd);
    EXPECT_EQ(account.Balance(1)(), 6_usd);
    EXPECT_EQ(account.Budget(-2)(), 9_usd);
    EXPECT_EQ(ControlInfo().CurrentlyOpenMonth(), 7);

    // The year of the vendors' payments goes with it, one that was typed doesn't.
    ControlInfo().Update([](clsControlInfo& information) {
        information.CurrentPurchasingYear = 2010;
        information.CurrentSalesYear = 2008;
    });
    Choose("mnuControlInfo");
    Window& window = *OpenWindows().first();
    Find<QTabWidget>(window, "").setCurrentIndex(1);
    TypeIn(window, "fldOpenYear", QStringLiteral("2011"));
    const QString paid = QStringLiteral("What the vendors were paid in 2010 will count for 2011");
    User.Expect(paid, AnswerNo);
    Click(window, "btnOK");
    EXPECT_EQ(ControlInfo().CurrentPurchasingYear(), 2010);
    User.Expect(paid, AnswerYes);
    Click(window, "btnOK");
    EXPECT_EQ(ControlInfo().CurrentPurchasingYear(), 2011);
    EXPECT_EQ(ControlInfo().CurrentSalesYear(), 2008);
    ASSERT_TRUE(account.Read("=", 30100, 0));
    EXPECT_EQ(account.Balance(13)(), 6_usd);
    Settle();

    Choose("mnuControlInfo");
    Window& late = *OpenWindows().first();
    Find<QTabWidget>(late, "").setCurrentIndex(1);
    TypeIn(late, "fldOpenYear", QStringLiteral("2010"));
    ControlInfo().Update([](clsControlInfo& information) { information.MayChangeGLOpenMonth = false; });
    User.Expect("July 2011 stays open, because postings have been processed.");
    Click(late, "btnOK");
    EXPECT_EQ(ControlInfo().CurrentlyOpenYear(), 2011);
}

TEST_F(ShellWindowsTest, EnterPreviewsAReportAndEscClosesHelp) {
    Enter();
    ReportTray tray;
    Choose("mnuAPVendorList"); // whose first button chooses vendors
    Press(Qt::Key_Return);
    EXPECT_EQ(tray.Shown.size(), 1);
    Press(Qt::Key_F1);
    EXPECT_EQ(OpenWindows().size(), 2);
    Press(Qt::Key_Escape);
    EXPECT_EQ(OpenWindows().size(), 1);

    // Over a dialog, too
    WhenOpens<frmProcessingDate>([&](frmProcessingDate& date) {
        WhenOpens<Window>([](Window& help) {
            EXPECT_TRUE(help.findChild<QTextBrowser*>());
            Press(Qt::Key_Escape);
        });
        Press(Qt::Key_F1);
        Click(date, "btnCancel");
    });
    Choose("mnuProcessingDate");
}

TEST_F(ShellWindowsTest, TheHelpListsItsHeadingsWhichLeadToTheirPlaces) {
    Enter();
    Choose("mnuContents");
    Window& help = *OpenWindows().first();
    auto& text = *help.findChild<QTextBrowser*>();
    Picture(help, QStringLiteral("frmHelp"));
    EXPECT_EQ(text.verticalScrollBar()->value(), 0);
    for (int link = 0; link < 3; ++link) Press(Qt::Key_Tab);
    Press(Qt::Key_Return);
    Picture(help, QStringLiteral("frmHelp-linked"));
    QStringList headings;
    for (QTextBlock block = text.document()->begin(); block.isValid(); block = block.next())
        if (block.blockFormat().headingLevel()) headings << block.text();
    EXPECT_EQ(text.cursorForPosition({2, 2}).block().text(), headings.value(2));
    Press(Qt::Key_Left, Qt::AltModifier);
    EXPECT_EQ(text.verticalScrollBar()->value(), 0);
}

TEST_F(ShellWindowsTest, TheHelpIsSearched) {
    Enter();
    Choose("mnuContents");
    Window& help = *OpenWindows().first();
    const auto& text = *help.findChild<QTextBrowser*>();
    const auto place = [&text] {
        const QTextCursor found = text.textCursor();
        EXPECT_EQ(found.selectedText().toLower(), u"check bounces");
        EXPECT_TRUE(text.viewport()->rect().contains(text.cursorRect()));
        return found.position();
    };
    Type("Check bounces"); // wherever the reader is
    const int listed = place();
    Press(Qt::Key_Return);
    const int heading = place();
    Picture(help, QStringLiteral("frmHelp-found"));
    EXPECT_GT(heading, listed);
    Press(Qt::Key_F3, Qt::ShiftModifier);
    EXPECT_EQ(place(), listed);
    for (int at = 0, next = 0; next != listed; at = next) { // through all, and anew
        Press(Qt::Key_F3);
        next = place();
        ASSERT_TRUE(next > at || next == listed);
    }

    Type("q");
    EXPECT_EQ(Shown(help, "txtNotFound"), u"Not found");
    EXPECT_FALSE(text.textCursor().hasSelection());
    Press(Qt::Key_Escape); // ends the search
    EXPECT_EQ(Shown(help, "fldFind"), u"");
    EXPECT_EQ(Shown(help, "txtNotFound"), u"");
    Press(Qt::Key_F, Qt::ControlModifier);
    Type("GLI");
    EXPECT_EQ(text.textCursor().selectedText(), u"GLI");
    Press(Qt::Key_Escape);
    Press(Qt::Key_Escape);
    EXPECT_TRUE(OpenWindows().isEmpty());
}

TEST_F(ShellWindowsTest, AKeyIsTypedGivenUpAndTypedAgain) {
    Enter();
    for (const char* item : {"mnuJCJobs", "mnuAPAdd", "mnuPOPending", "mnuARAdd"}) {
        Choose(item);
        Type("12");
        Press(Qt::Key_Escape);
        QWidget& background = *WorkArea()->viewport();
        QTest::mouseClick(Main.windowHandle(), Qt::LeftButton, {},
                          background.mapTo(&Main, QPoint(3, background.height() - 3)));
        Settle();
        Type("3");
        auto* line = qobject_cast<QLineEdit*>(Focus());
        EXPECT_TRUE(line && line->text() == u"3") << item;
        for (Window* window : OpenWindows()) delete window;
    }
}

TEST_F(ShellWindowsTest, ANewKeyStaysAsItWasTypedThoughOthersBeginSo) {
    Enter();
    CompanyDatabase().Execute(
        QStringLiteral(R"(INSERT INTO "PO Catalog Divisions" (Division, Name) VALUES ('PAINT', 'Paint'))"));
    const struct {
        const char *Item, *Customer, *Key, *Typed;
    } cases[] = {{"mnuPRDeductions", nullptr, "fldCode", "HEAL"},
                 {"mnuPOCatalogDivisions", nullptr, "fldDivision", "PAI"},
                 {"mnuCBInformation", "fldCustomer", "fldContract", "LOCK"},
                 {"mnuCBCopyContract", "fldCustomer", "fldContract", "LOCK"},
                 {"mnuUsers", nullptr, "fldUser", "Man"}};
    for (const auto& [item, customer, key, typed] : cases) {
        Choose(item);
        Window& window = *OpenWindows().value(0);
        if (customer) TypeIn(window, customer, "school");
        TypeIn(window, key, QString::fromLatin1(typed));
        EXPECT_EQ(Shown(window, key), QString::fromLatin1(typed)) << item;
        delete &window;
    }
}

TEST_F(ShellWindowsTest, TheOtherWindowsLookRight) {
    Enter();
    const auto show = [](auto&& window, const char* name) {
        window.show();
        Picture(window, QString::fromLatin1(name));
    };
    show(frmUserFields(), "frmUserFields");
    show(frmPreferences(), "frmPreferences");
    show(frmOverride(QStringLiteral("Supervisor Override"), QStringLiteral("Why"),
                     [](const QString&) { return true; }),
         "frmOverride");
    show(frmDeleteCompany(), "frmDeleteCompany");
    show(frmPassword(2, SystemManager), "frmPassword");
    frmCalculator calculator(nullptr);
    calculator.show();
    for (const QChar key : QStringLiteral("12.5*4+0.1=")) calculator.Key(key);
    EXPECT_EQ(Shown(calculator, "txtDisplay"), u"50.1");
    QTest::keyClicks(&calculator, QStringLiteral("1,234.50+1="));
    EXPECT_EQ(Shown(calculator, "txtDisplay"), u"1235.5");
    QTest::keyClick(&calculator, '2');
    QTest::keyClick(&calculator, ',', Qt::KeypadModifier);
    QTest::keyClicks(&calculator, QStringLiteral("5="));
    EXPECT_EQ(Shown(calculator, "txtDisplay"), u"2.5");
    show(calculator, "frmCalculator");
}
