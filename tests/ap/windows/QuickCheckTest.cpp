#include "../../jc/JobCost.h"
#include "../Checks.h"
#include "Reports.h"
#include "TwoUsers.h"
#include "Windows.h"
#include "ap/APLibrary.h"
#include "ap/windows/frmAPCheckDetail.h"
#include "ap/windows/frmAPManualCheck.h"
#include "ap/windows/frmAPManualCheckFilter.h"
#include "ap/windows/frmForms.h"
#include "gl/clsGLAccount.h"

class QuickCheckWindow : public CheckRunBooks<JobCostBooks<WindowTest>> {
protected:
    QuickCheckWindow() {
        AddAccount(50100, "D", 0_usd);
        AddAccount(52000, "D", 0_usd);
        PayablesSettings().YearEndOffered = true;
        CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "AP Vendors" SET Name = 'Acme Lumber & Supply' )"
                                                 R"(WHERE Vendor = 'ACE')"));
    }
    static void Keys(std::initializer_list<const char*> texts) {
        for (const char* text : texts) {
            Type(QString::fromLatin1(text));
            Press(Qt::Key_Tab);
        }
    }
    static QString Row(QWidget& window, const char* grid, int row = 0) {
        return GridRow(Find<EntryGrid>(window, grid), row).simplified();
    }
};

TEST_F(QuickCheckWindow, AVendorIsPaidOnTheSpot) {
    Bill("ACE", "100", {{600_usd, "200"}, {400_usd, "200"}}, 20_usd);
    Bill("ACE", "101", {{250_usd}}, 5_usd, QDate(2010, 9, 1));
    for (const char* vendor : {"ACE", "BOB"}) AddInvoice(vendor, "102", clsAPInvoice::Pending);
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "AP Invoices" SET Operation = '0')"));
    ReportTray tray;
    auto& window = OpenWindow<frmAPManualCheck>();
    Settle();
    TypeIn(window, "fldPayee", "acm"); // the name is completed
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "txtWaiting"), u"Waiting to be processed, so not listed: ACE 102");
    EXPECT_EQ(Shown(window, "fldPayee"), u"Acme Lumber & Supply");
    EXPECT_FALSE(Find(window, "btnSetup").isEnabled());
    Keys({"735", "Deck"});
    EXPECT_EQ(Row(window, "lstAP"), u"100|Lumber|09/30/2010|09/30/2010|$1,000.00|$20.00|N|$0.00|N/A");
    Keys({"p", "490"});
    EXPECT_EQ(Row(window, "lstAP").section(u'|', 6), u"P|$490.00|N/A");
    Keys({"y"});
    EXPECT_EQ(Row(window, "lstAP", 1).section(u'|', 6), u"Y|$245.00|Y");
    Picture(window, QStringLiteral("frmAPManualCheck"));
    Keys({"", "n"});
    EXPECT_EQ(Row(window, "lstAP", 1).section(u'|', 6), u"Y|$250.00|N");

    User.Expect(
        "The amount of the check ($735.00) is not equal to the total payments against invoices ($740.00).  "
        "Do you want to change the amount of the check to match the invoice total?",
        AnswerYes);
    User.Expect("Print this check now?", AnswerYes);
    User.Expect("Load check 1001 into your printer.");
    Click(window, "btnProcess");
    EXPECT_EQ(Posted(10100), -740_usd);
    EXPECT_EQ(Shown(window, "fldCheck"), u"1002");
    EXPECT_EQ(Shown(window, "fldPayee"), u"");
    EXPECT_EQ(tray.Printed.size(), 1);

    User.Expect("Please load regular paper into your printer now.");
    User.Expect("Process General Ledger postings?", AnswerNo);
    Click(window, "btnExit");
    EXPECT_TRUE(OpenWindows().isEmpty());
    EXPECT_EQ(Told, u"1 check written: $740.00");
}

TEST_F(QuickCheckWindow, ACheckThatIsRecordedIsNotWrittenAgainWhateverFailsThen) {
    Bill("ACE", "100", {{600_usd}});
    BusyColleague bob;
    const QPointer<Window> window = &OpenWindow<frmAPManualCheck>();
    Settle();
    TypeIn(*window, "fldPayee", "acm");
    Keys({"", "600", "", "y"});
    bob.StandsStillAfter(R"(SELECT count(*) FROM "AP Checks")");
    User.Expect("Print this check now?", AnswerNo);
    User.Expect(InUse + QStringLiteral("\n\n") + WorkIsSaved, AnswerCancel);
    Click(*window, "btnProcess");
    EXPECT_FALSE(window);
}

TEST_F(QuickCheckWindow, AnInvoiceIsEnteredAndPaidWithTheCheck) {
    ReportTray tray;
    User.Expect("There are no unpaid invoices.");
    EXPECT_TRUE(ConditionOf(QStringLiteral("mnuAPQuickChecks")));
    auto& window = OpenWindow<frmAPManualCheck>();
    Settle();
    TypeIn(window, "fldPayee", "BOB");
    Keys({"", "98", ""});
    Keys({"77", "100", "2"});
    WhenOpens<frmAPCheckDetail>([this](frmAPCheckDetail& detail) {
        Keys({"200", "100", "", "", "60", "", "", "50100", "", ""});
        EXPECT_EQ(Row(detail, "gridAP", 1), u"2|D||||50100||$38.00|$38.00");
        Picture(detail, QStringLiteral("frmAPCheckDetail"));
        Click(detail, "btnOK");
    });
    Press(Qt::Key_F2);
    EXPECT_EQ(Row(window, "lstAP"), u"77||09/15/2010|09/15/2010|$100.00|$2.00|Y|$98.00|N/A");
    Picture(window, QStringLiteral("frmAPManualCheck-new"));
    User.Expect("Print this check now?", AnswerNo);
    Click(window, "btnProcess");
    EXPECT_EQ(Posted(10100), -98_usd);
    EXPECT_TRUE(Stored("BOB", "77").Paid());
    User.Expect("Process General Ledger postings?", AnswerNo);
    window.Close();
    ASSERT_EQ(tray.Printed.size(), 2);
    EXPECT_TRUE(tray.Printed[0].contains(u"Quick Checks Batch 1")) << tray.Printed[0].toStdString();
}

TEST_F(QuickCheckWindow, ATypedPaymentOpensTheLinesOfANewInvoice) {
    auto& window = OpenWindow<frmAPManualCheck>();
    Settle();
    TypeIn(window, "fldPayee", "BOB");
    Keys({"", "70", "", "78", "100", ""});
    WhenOpens<frmAPCheckDetail>([](frmAPCheckDetail& detail) { Click(detail, "btnCancel"); });
    Keys({"50"});
    EXPECT_EQ(Row(window, "lstAP").section(u'|', 6), u"N|$0.00|N/A");
    User.Expect(
        "You must mark which invoices to pay before processing the check.\n\nTo pay invoice 78, press F2");
    Click(window, "btnProcess");
    auto& grid = Find<EntryGrid>(window, "lstAP");
    grid.GoTo(*grid.FindColumn("Pay this amount"), 0);
    WhenOpens<frmAPCheckDetail>([this](frmAPCheckDetail& detail) {
        Keys({"200", "100", "", "", "60", "", "", "50100", "", ""});
        EXPECT_TRUE(Row(detail, "gridAP").endsWith(u"|$60.00|$60.00"));
        EXPECT_TRUE(Row(detail, "gridAP", 1).endsWith(u"|$40.00|$10.00"));
        Click(detail, "btnOK");
    });
    Type("70");
    User.Expect("Print this check now?", AnswerNo);
    Click(window, "btnProcess");
    EXPECT_EQ(Posted(10100), -70_usd);
    EXPECT_EQ(Stored("BOB", "78").UnpaidBalance(), 30_usd);
}

TEST_F(QuickCheckWindow, VendorsOfOneNameAreToldApart) {
    Bill("BOB", "100", {{100_usd}});
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "AP Vendors" SET Name = 'Smith')"));
    auto& window = OpenWindow<frmAPManualCheck>();
    Settle();
    TypeIn(window, "fldPayee", "smi");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldPayee"), u"Smith (BOB)");
    EXPECT_EQ(Row(window, "lstAP").section(u'|', 0, 0), u"100");
}

TEST_F(QuickCheckWindow, AWholeCodeComesBeforeTheBeginningOfAName) {
    for (const auto& [code, name] : {std::pair{"GRAVEL", "Rocky Pit"}, {"ROCKY", "Gravel & Sand"}}) {
        AddVendor(code);
        clsAPVendor vendor;
        vendor.Read("=", code);
        vendor.Name = name;
        vendor.Save();
        Bill(code, "100", {{100_usd}});
    }
    auto& window = OpenWindow<frmAPManualCheck>();
    for (const auto& [typed, payee] : {std::pair{"gravel", "Rocky Pit"},
                                       {"gra", "Gravel & Sand"},
                                       {"rocky", "Gravel & Sand"},
                                       {"rocky pit", "Rocky Pit"},
                                       {"bob", "BOB"}}) {
        TypeIn(window, "fldPayee", QString::fromLatin1(typed));
        Press(Qt::Key_Tab);
        EXPECT_EQ(Shown(window, "fldPayee"), QString::fromLatin1(payee)) << typed;
        Click(window, "btnCancel");
    }
}

TEST_F(QuickCheckWindow, APayeeWithoutUnpaidInvoicesIsCompletedToo) {
    Bill("ACE", "100", {{100_usd}});
    CompanyDatabase().Execute(
        QStringLiteral(R"(UPDATE "AP Vendors" )"
                       R"(SET Name = iif(Vendor = 'BOB', 'City Builders', 'Bobcat Rentals'))"));
    auto& window = OpenWindow<frmAPManualCheck>();
    Settle();
    for (const char* typed : {"City B", "bob"}) { // his code, and not the beginning of the other's name
        TypeIn(window, "fldPayee", QString::fromLatin1(typed));
        Press(Qt::Key_Tab);
        EXPECT_EQ(Shown(window, "fldPayee"), u"City Builders") << typed;
        EXPECT_EQ(Shown(window, "fldPayeeName"), u"BOB");
        Click(window, "btnCancel");
    }
}

TEST_F(QuickCheckWindow, TheAccountShownIsTheOneThatPays) {
    AddAccount(10200, "D", 0_usd);
    CompanyDatabase().Execute(
        QStringLiteral(R"(UPDATE "GL Accounts" SET Name = 'First National Bank ' || Account)"));
    Bill("BOB", "100", {{100_usd}});
    auto& window = OpenWindow<frmAPManualCheck>();
    Settle();
    EXPECT_EQ(Shown(window, "txtCash"), u"10100, First National Bank 10100");
    Picture(window, QStringLiteral("frmAPManualCheck-account"));
    clsControlInfo theirs; // a colleague's "Setup"
    theirs.Update([](clsControlInfo& fresh) { fresh.APCashAccount = 10200; });
    TypeIn(window, "fldPayee", "BOB");
    Keys({"", "100", "", "y"});
    User.Expect("Print this check now?", AnswerNo);
    Click(window, "btnProcess");
    EXPECT_EQ(Posted(10100), -100_usd);
    EXPECT_EQ(Shown(window, "txtCash"), u"10200, First National Bank 10200");
}

TEST_F(QuickCheckWindow, ADeletedInvoiceIsGoneBeforeTheNextKey) {
    auto& window = OpenWindow<frmAPManualCheck>();
    Settle();
    TypeIn(window, "fldPayee", "BOB");
    Keys({"", "98", ""});
    for (const char* number : {"77", "78"}) Keys({number, "100", "", ""});
    auto& grid = Find<EntryGrid>(window, "lstAP");
    ASSERT_EQ(grid.RowCount(), 2);
    grid.GoTo(*grid.FindColumn("Pay this amount"), 0);
    Type("50"); // is told line by line
    EXPECT_EQ(Row(window, "lstAP").section(u'|', 7, 7), u"$0.00");
    const auto press = [](Qt::Key key, Qt::KeyboardModifiers modifiers = {}) { // without a turn of the events
        QKeyEvent event(QEvent::KeyPress, key, modifiers);
        QApplication::sendEvent(Focus(), &event);
    };
    press(Qt::Key_Delete, Qt::ControlModifier);
    EXPECT_EQ(grid.RowCount(), 1);
    press(Qt::Key_Delete, Qt::ControlModifier);
    EXPECT_EQ(grid.RowCount(), 0);
    press(Qt::Key_F2);
    Click(window, "btnCancel");
}

TEST_F(QuickCheckWindow, LinesArePaidByHand) {
    Bill("BOB", "100", {{600_usd}, {400_usd}}, 20_usd);
    PayablesSettings().QuickCheckPaymentMode = APSettings::Manually;
    auto& window = OpenWindow<frmAPManualCheck>();
    Settle();
    TypeIn(window, "fldPayee", "BOB");
    Keys({"", "392", ""});
    WhenOpens<frmAPCheckDetail>([this](frmAPCheckDetail& detail) {
        EXPECT_EQ(Row(detail, "gridAP"), u"1|D||||50100||$588.00|$0.00");
        Press(Qt::Key_Down);
        Keys({"500"}); // more than the line
        Click(detail, "btnOK");
    });
    Keys({"p"});
    EXPECT_EQ(Row(window, "lstAP").section(u'|', 4), u"$1,000.00|$20.00|P|$392.00|N/A");
    User.Expect("You have begun a check.  Do you want to cancel that check and exit?", AnswerNo);
    Click(window, "btnExit");
    User.Expect("Print this check now?", AnswerNo);
    Click(window, "btnProcess");
    EXPECT_EQ(Stored("BOB", "100").Lines().front().PaymentAmount(), 0_usd);
    EXPECT_EQ(Stored("BOB", "100").Lines().back().PaymentAmount(), 392_usd);
    EXPECT_EQ(Posted(70100), 8_usd);
}

TEST_F(QuickCheckWindow, SetupOpensWithoutAccounts) {
    ControlInfo().Update([](clsControlInfo& fresh) { fresh.APDiscountsEarnedAccount = 0; });
    WhenOpens<frmAPManualCheckFilter>([this](frmAPManualCheckFilter& setup) {
        Click(setup, "optDueBy");
        User.Expect(
            "You indicated that you want invoices before a certain date, but you did not fill in a date.");
        Click(setup, "btnOK");
        TypeIn(setup, "fldDueDate", "093010");
        Press(Qt::Key_Tab); // not to the date of the other option, which would be chosen then
        Press(Qt::Key_Tab, Qt::ShiftModifier);
        EXPECT_EQ(Focus()->objectName(), u"fldDueDate");
        TypeIn(setup, "fldDiscounts", "70100");
        Picture(setup, QStringLiteral("frmAPManualCheckFilter"));
        Click(setup, "btnOK");
    });
    auto& window = OpenWindow<frmAPManualCheck>();
    Settle();
    EXPECT_EQ(ControlInfo().APDiscountsEarnedAccount(), 70100);
    EXPECT_EQ(PayablesSettings().QuickCheckDueLimit, QDate(2010, 9, 30));
    WhenOpens<frmForms>([](frmForms& forms) {
        Picture(forms, QStringLiteral("frmForms"));
        Click(forms, "btnOK");
    });
    Click(window, "btnForms");
}

TEST_F(QuickCheckWindow, AnInvoiceThatTheSetupHidesIsPaidByFollowingTheAdvice) {
    Bill("BOB", "77", {{100_usd}});
    PayablesSettings().QuickCheckDueLimit = QDate(2010, 9, 1);
    auto& window = OpenWindow<frmAPManualCheck>();
    Settle();
    TypeIn(window, "fldPayee", "BOB");
    Keys({"", "98", ""});
    User.Expect("To pay it, press \"Cancel\", then \"Setup\", and choose another date.");
    Keys({"77"});
    Click(window, "btnCancel");
    WhenOpens<frmAPManualCheckFilter>([](frmAPManualCheckFilter& setup) {
        TypeIn(setup, "fldDueDate", "093010");
        Click(setup, "btnOK");
    });
    Click(window, "btnSetup");
    TypeIn(window, "fldPayee", "BOB");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Row(window, "lstAP").section(u'|', 0, 0), u"77");
}
