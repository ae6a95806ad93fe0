#include "TwoUsers.h"
#include "Windows.h"
#include "ap/windows/frmAPManualCheck.h"
#include "ar/windows/frmARVoidReceipts.h"
#include "gl/windows/frmGLJournal.h"
#include "shared/Today.h"
#include "shell/Program.h"
#include "shell/windows/frmLogin.h"
#include "shell/windows/frmOverride.h"
#include "shell/windows/frmProcessingDate.h"
#include "shell/windows/frmTW.h"

namespace {

// Somebody leaves the program open for days. His company works in the present.
class NewDayTest : public WindowTest {
protected:
    NewDayTest() {
        Session() = {};
        Main.show();
        EXPECT_TRUE(QTest::qWaitForWindowActive(&Main));
    }
    ~NewDayTest() override { TurnDay(0); }

    void LogIn(const QDate& companyDate) {
        ASSERT_TRUE(EnterCompany(2, SystemManager));
        ASSERT_TRUE(ControlInfo().Update([&](clsControlInfo& company) {
            company.CompanyDate = companyDate;
            company.CurrentlyOpenMonth = short(Today().month());
            company.CurrentlyOpenYear = short(Today().year());
        }));
        EndSession();
        ASSERT_TRUE(Main.Start({.Company = 2, .User = SystemManager}));
    }
    void ExpectQuestion(const QDate& proposed, const QString& typed = {}) {
        WhenOpens<frmProcessingDate>([=](frmProcessingDate& question) {
            EXPECT_EQ(Shown(question, "fldDate"), DateText(proposed));
            if (!typed.isEmpty()) TypeIn(question, "fldDate", typed);
            Press(Qt::Key_Return);
        });
    }
    void Choose(const char* item) {
        Main.findChild<QAction*>(QString::fromLatin1(item))->trigger();
        Settle();
    }
    void Work() { // what has been asked is not asked again
        for (int i = 0; i < 2; ++i) Choose("mnuPRJournal");
    }

    FirstStart Start;
    const Command Report{"mnuPRJournal", [] {}};
    frmTW Main;
};

} // namespace

TEST_F(NewDayTest, TheDateIsAskedForBeforeTheDaysFirstCommand) {
    const QDate first = Today();
    LogIn(first);
    Work();
    TurnDay(1);
    Choose("mnuContents");
    delete OpenWindows().first();
    ExpectQuestion(first.addDays(1));
    Work();
    EXPECT_EQ(Shown(Main, "txtDate"), DateText(first.addDays(1)));

    TurnDay(2);
    ColleagueMovesProcessingDate(Today());
    Work();
    EXPECT_EQ(ControlInfo().SysDate(), Today());

    TurnDay(3); // he finishes last month from now on
    const QDate own = first.addDays(-20);
    ExpectQuestion(Today(), DateText(own));
    Work();
    TurnDay(4);
    ExpectQuestion(own);
    Work();
    EXPECT_EQ(ControlInfo().SysDate(), own);
    TurnDay(5);
    WhenOpens<frmProcessingDate>([](frmProcessingDate& question) { // he sets it before
        TypeIn(question, "fldDate", DateText(Today()));
        Press(Qt::Key_Return);
    });
    Choose("mnuProcessingDate");
    Work();

    WhenOpens<frmOverride>([](frmOverride&) { // it stands there over night
        TurnDay(6);
        Press(Qt::Key_Return);
    });
    ExpectQuestion(first.addDays(6));
    Choose("mnuConvertSablecrest");
    EXPECT_EQ(ControlInfo().SysDate(), Today());
}

TEST_F(NewDayTest, ALogInByTheCommandLineIsAskedOnlyAboutADateThatIsBehind) {
    const QDate today = Today();
    LogIn(today.addDays(-35));
    EXPECT_EQ(ControlInfo().SysDate(), today.addDays(-35));
    ExpectQuestion(today);
    Work();
    LogIn(today.addDays(3));
    Work();
    EXPECT_EQ(ControlInfo().SysDate(), today.addDays(3));
    ASSERT_TRUE(ControlInfo().Update([](clsControlInfo& company) { // the demonstration company
        company.CompanyDate = QDate(2010, 9, 15);
        company.CurrentlyOpenYear = 2010;
        company.CurrentlyOpenMonth = 9;
    }));
    EndSession();
    ASSERT_TRUE(Main.Start({.Company = 2, .User = SystemManager}));
    Work();
    EXPECT_EQ(ControlInfo().SysDate(), QDate(2010, 9, 15));
}

TEST_F(NewDayTest, AnEmptyEntryTakesTheNewDateAndWhatWasTypedStays) {
    const QDate first = Today();
    LogIn(first);
    auto& check = OpenWindow<frmAPManualCheck>();
    TypeIn(check, "fldDate", DateText(first));
    TurnDay(1);
    ExpectQuestion(first.addDays(1));
    Find(check, "fldPayee").setFocus();
    Type(QStringLiteral("D")); // while the question is there nothing else can be typed
    Type(QStringLiteral("r"));
    EXPECT_EQ(Shown(check, "fldPayee"), u"Dr");
    EXPECT_EQ(Shown(check, "fldDate"), DateText(first)) << "typed";

    TurnDay(2); // the check is begun
    Type(QStringLiteral("i"));
    EXPECT_EQ(Shown(check, "fldPayee"), u"Dri");
    Find(check, "fldPayee").setFocus();
    Click(check, "btnCancel");
    ExpectQuestion(first.addDays(2));
    Click(check, "btnProcess"); // this click only brings the question
    EXPECT_EQ(Shown(check, "fldDate"), DateText(Today()));
    Click(check, "btnExit");

    auto& journal = OpenWindow<frmGLJournal>();
    TurnDay(3);
    ExpectQuestion(Today());
    TypeIn(journal, "fldAccount", QStringLiteral("10100\t"));
    EXPECT_EQ(Shown(journal, "fldDate"), DateText(Today()));
    TurnDay(4);
    TypeIn(journal, "fldAmount", QStringLiteral("5\t"));
    Click(journal, "btnSave");
    EXPECT_EQ(Shown(journal, "fldDate"), DateText(first.addDays(3))) << "of the whole entry";
    TypeIn(journal, "fldAccount", QStringLiteral("10100\t"));
    TypeIn(journal, "fldAmount", QStringLiteral("-5\t"));
    Click(journal, "btnSave");
    ExpectQuestion(Today());
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(journal, "fldDate"), DateText(Today()));

    auto& voids = OpenWindow<frmARVoidReceipts>(); // shows no date
    TurnDay(5);
    ExpectQuestion(Today());
    User.Expect("Please highlight receipts you want to void.");
    Click(voids, "btnVoid");
}
