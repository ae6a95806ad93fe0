#include "../Checks.h"
#include "Reports.h"
#include "Windows.h"
#include "ap/APLibrary.h"
#include "ap/windows/frmAPCheck.h"
#include "ap/windows/frmAPCheckFilter.h"
#include "ap/windows/frmAPPrintChecks.h"
#include "ap/windows/frmAPVendorYearEnd.h"
#include "shared/Today.h"
#include "shared/clsMultiUser.h"

class CheckRunWindow : public CheckRunBooks<WindowTest> {
protected:
    static QTreeWidgetItem* Row(QWidget& window, int row) {
        return Find<QTreeWidget>(window, "lstInvoices").topLevelItem(row);
    }
    static void ClickAction(QWidget& window, int row, int times = 1) {
        auto& list = Find<QTreeWidget>(window, "lstInvoices");
        const QPoint action(list.header()->sectionViewportPosition(3) + 5,
                            list.visualItemRect(list.topLevelItem(row)).center().y());
        for (int i = 0; i < times; ++i) QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, action);
    }
    static void DoubleClick(QWidget& window, int row, int column) {
        auto& list = Find<QTreeWidget>(window, "lstInvoices");
        const QPoint cell = list.visualRect(list.model()->index(row, column)).center();
        QTest::mouseClick(list.viewport(), Qt::LeftButton, {}, cell);
        QTest::mouseDClick(list.viewport(), Qt::LeftButton, {}, cell);
        QTest::mouseRelease(list.viewport(), Qt::LeftButton, {}, cell);
    }
};

TEST_F(CheckRunWindow, MarkedInvoicesBecomeChecks) {
    Bill("ACE", "100", {{600_usd, "1"}, {400_usd, "2"}}, 20_usd, {2010, 9, 20});
    Bill("ACE", "101", {{250_usd}});
    Bill("BOB", "77", {{1250.50_usd, "1"}}, 25_usd);
    Bill("BOB", "78", {{80_usd}});
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "GL Accounts" SET Name = 'First National Bank')"));
    ReportTray tray;
    const auto open = [] {
        EXPECT_TRUE(ConditionOf(QStringLiteral("mnuAPChecksByRange")));
        CommandOf(QStringLiteral("mnuAPChecksByRange"))();
        return dynamic_cast<frmAPCheck*>(OpenWindows().last());
    };
    frmAPCheck& window = *open();
    ASSERT_TRUE(window.Lock.Take(QStringLiteral("M01S2F02")));
    EXPECT_FALSE(Find(window, "lblWarning").isVisible());
    Click(window, "btnPayAll");
    EXPECT_EQ(Shown(window, "txtRequirement"), u"Cash requirement  $2,535.50");
    ClickAction(window, 1, 3);
    EXPECT_EQ(Row(window, 1)->text(3), u"None");
    for (const int column : {0, 3}) {
        DoubleClick(window, 1, column);
        EXPECT_EQ(Row(window, 1)->text(3), u"Pay") << column;
        ClickAction(window, 1, 3);
    }
    ClickAction(window, 3);
    EXPECT_EQ(Row(window, 3)->text(3), u"Hold");
    EXPECT_EQ(Shown(window, "txtRequirement"), u"Cash requirement  $2,205.50");
    Picture(window, QStringLiteral("frmAPCheck"));

    TypeIn(window, "fldDate", "092110"); // the first discount is gone
    Press(Qt::Key_Tab);
    EXPECT_EQ(Row(window, 0)->text(2), u"$1,000.00");
    EXPECT_EQ(Shown(window, "txtRequirement"), u"Cash requirement  $2,225.50");

    User.Expect("Process General Ledger postings?", AnswerNo);
    User.Expect("Print these checks now?", AnswerYes);
    Click(window, "btnOK");
    ASSERT_EQ(tray.Printed.size(), 1);
    EXPECT_TRUE(tray.Printed[0].contains(u"AP Process Checks, Batch 1") &&
                tray.Printed[0].contains(u"2,225.50"))
        << tray.Printed[0].toStdString();
    EXPECT_EQ(clsAPCheck().ListUnprinted(), (QList<int>{1001, 1002}));
    EXPECT_EQ(ControlInfo().SysDate(), QDate(2010, 9, 21));
    EXPECT_TRUE(Stored("BOB", "78").Hold());
    EXPECT_EQ(OpenWindows().size(), 2);
    EXPECT_FALSE(window.Lock.IsHeld());
    EXPECT_FALSE(Find(window, "btnOK").isEnabled());
    Picture(window, QStringLiteral("frmAPCheck-written"));
    EXPECT_EQ(Shown(window, "txtWritten"),
              u"Checks 1001 and 1002 are written: $2,225.50.  You can close this window.");
    EXPECT_EQ(Told, u"2 checks written: $2,225.50");
    EXPECT_TRUE(Find(*open(), "btnOK").isEnabled()); // the next run has a window of its own
}

TEST_F(CheckRunWindow, UnsoundRunsAreRefused) {
    Bill("ACE", "1", {{-50_usd}});
    Bill("ACE", "2", {{20_usd}});
    AddCheck(1000, "", 0_usd);
    AddCheck(1005, "BOB", 10_usd);
    auto& window = OpenWindow<frmAPCheck>();
    User.Expect("Please choose one or more invoices to pay.");
    Click(window, "btnOK");
    for (int row : {0, 1}) ClickAction(window, row);
    User.Expect("The check total for vendor ACE is -$30.00.");
    Click(window, "btnOK");
    User.Expect("(1005) has already been assigned.  The next available check number is 1006.  Use 1006?",
                AnswerNo);
    TypeIn(window, "fldNextCheck", "1005");
    Press(Qt::Key_Tab);
    User.Expect("Did you intend to set it to a lower number?", AnswerYes);
    User.Expect("(0) has already been assigned.", AnswerNo);
    Click(window, "btnOK");
    User.Expect("Check 1000 has been voided.", AnswerYes);
    User.Expect("If you reuse this voided check number", AnswerYes);
    TypeIn(window, "fldNextCheck", "1000");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldNextCheck"), u"1000");
    User.Expect("Did you intend to set it to a lower number?", AnswerYes);
    User.Expect("10100 is not a valid GL posting account.", AnswerOK);
    CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM "GL Accounts" WHERE Account = 10100)"));
    Click(window, "btnOK");
    TypeIn(window, "fldDate", "083110");
    Press(Qt::Key_Tab);
    EXPECT_TRUE(Find(window, "lblWarning").isVisible());
    User.Expect("You may not post to an earlier month.");
    Click(window, "btnOK");
    EXPECT_EQ(clsAPCheck().RecordCount(), 2);
}

TEST_F(CheckRunWindow, PayAllLeavesVendorsWhoOweTheCompany) {
    Bill("ACE", "1", {{-50_usd}});
    Bill("ACE", "2", {{20_usd}});
    Bill("BOB", "3", {{70_usd}});
    Bill("BOB", "4", {{90_usd, "", true}});
    Bill("BOB", "5", {{100_usd}}, 2_usd,
         {2010, 9, 20}); // 98.00 are paid: the discount is owed once it expires
    AddPayment("BOB", "5", 900, 98_usd);
    AddLinePayment("BOB", "5", 1, 900, 98_usd);
    clsAPInvoice& held = Stored("BOB", "4");
    held.Hold = true;
    held.Save();
    auto& window = OpenWindow<frmAPCheck>();
    const QSignalSpy changes(Find<QTreeWidget>(window, "lstInvoices").model(),
                             &QAbstractItemModel::dataChanged);
    Click(window, "btnPayAll");
    EXPECT_EQ(changes.count(), 1) << "with many rows each one takes long";
    QStringList actions;
    for (int row : {0, 1, 2, 3}) actions << Row(window, row)->text(3);
    EXPECT_EQ(actions.join(u' '), u"None None Pay Hold");
    EXPECT_EQ(Shown(window, "txtRequirement"), u"Cash requirement  $70.00");
    EXPECT_TRUE(Row(window, 4)->isHidden());
    ClickAction(window, 3, 3); // past "Delete" and "None"
    User.Expect("No line of invoice 4 for vendor BOB can be paid.");
    Click(window, "btnOK");
    ClickAction(window, 3);
    TypeIn(window, "fldDate", "092110");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Row(window, 4)->text(2), u"$2.00");
    EXPECT_FALSE(Row(window, 4)->isHidden());
    User.Expect("Process General Ledger postings?", AnswerNo);
    User.Expect("Print these checks now?", AnswerNo);
    ReportTray tray;
    Click(window, "btnOK");
    EXPECT_EQ(Posted(10100), -70_usd);
}

TEST_F(CheckRunWindow, TheFilterChoosesInvoicesAndTheLinesThatArePaid) {
    Bill("ACE", "1", {{100_usd, "1"}, {50_usd, "2"}});
    Bill("BOB", "2", {{70_usd, "2"}});
    APCheckFilter filter;
    filter.Jobs = "1, 3";
    filter.JobOption = APCheckFilter::PayTheseJobs;
    WhenOpens<frmAPCheckFilter>([](frmAPCheckFilter& window) {
        Picture(window, QStringLiteral("frmAPCheckFilter"));
        EXPECT_EQ(Shown(window, "optJobs1"), u"Yes");
        Click(window, "fldDueDate");
        EXPECT_EQ(Shown(window, "optDueBy"), u"Yes");
        Click(window, "btnOK");
    });
    EXPECT_TRUE(frmAPCheckFilter(filter).Run());
    EXPECT_EQ(filter.JobOption, APCheckFilter::PayTheseJobs);
    EXPECT_EQ(filter.DateOption, APCheckFilter::DueBy);
    EXPECT_EQ(filter.Date, QDate(2010, 9, 15));
}

TEST_F(CheckRunWindow, MarksStayOnInvoicesThatAreListedAgainAsTheyWere) {
    for (const auto& [vendor, number] : {std::pair("ACE", "1"), {"ACE", "2"}, {"BOB", "3"}, {"BOB", "4"}})
        Bill(vendor, number, {{100_usd}});
    auto& window = OpenWindow<frmAPCheck>();
    const auto marks = [&window] {
        QStringList shown;
        const auto& list = Find<QTreeWidget>(window, "lstInvoices");
        for (int row = 0; row < list.topLevelItemCount(); ++row)
            shown << list.topLevelItem(row)->text(1) + u' ' + list.topLevelItem(row)->text(3);
        return shown.join(u", ");
    };
    Click(window, "btnPayAll");
    ClickAction(window, 1);
    WhenOpens<frmAPCheckFilter>([](frmAPCheckFilter&) { Press(Qt::Key_Escape); });
    Click(window, "btnFilter");
    EXPECT_EQ(marks(), u"1 Pay, 2 Hold, 3 Pay, 4 Pay");

    clsAPInvoice& corrected = Stored("BOB", "3");
    corrected.MakePending(clsAPInvoice::Change);
    corrected.SaveWhole();
    User.Expect("Vendor BOB, Invoice 3 was changed or paid after you opened this list.");
    User.Expect("the filter leaves them out or they have changed:\n\nBOB, invoice 3 (Pay)\n\n");
    Click(window, "btnOK");
    EXPECT_EQ(marks(), u"1 Pay, 2 Hold, 4 Pay");
    EXPECT_EQ(Shown(window, "txtWaiting"), u"Waiting to be processed, so not listed: BOB 3");
    Picture(window, QStringLiteral("frmAPCheck-waiting"));

    WhenOpens<frmAPCheckFilter>([this](frmAPCheckFilter& filter) {
        WhenOpens<Window>([](Window& vendors) {
            TypeIn(vendors, "fldVendor", "ACE");
            Press(Qt::Key_Return);
        });
        Click(filter, "btnVendors");
        Click(filter, "btnOK");
    });
    clsAPInvoice& changed = Stored("ACE", "1");
    changed.Description = "Nails";
    EXPECT_TRUE(changed.Save());
    User.Expect("changed:\n\nACE, invoice 1 (Pay)\nBOB, invoice 4 (Pay)\n\n");
    Click(window, "btnFilter");
    EXPECT_EQ(marks(), u"1 None, 2 Hold");
    EXPECT_FALSE(Find(window, "txtWaiting").isVisible());
}

TEST_F(CheckRunWindow, TheFirstCheckOfAYearOffersTheVendorYearEndOnce) {
    Bill("ACE", "1", {{100_usd}});
    ReportTray tray;
    auto& window = OpenWindow<frmAPCheck>();
    Click(window, "btnPayAll");
    TypeIn(window, "fldDate", "010311");
    WhenOpens<frmAPVendorYearEnd>([&](frmAPVendorYearEnd& yearEnd) {
        Picture(yearEnd, QStringLiteral("frmAPVendorYearEnd"));
        clsAPVendor vendor; // paid before the firm began here
        vendor.Read("=", "ACE");
        vendor.PurchasesThisYear.Add(9000_usd);
        vendor.Save();
        Click(yearEnd, "optChoice2");
        User.Expect("ACE ACE: $0.00, but was paid $9,000.00", AnswerNo);
        Click(yearEnd, "btnOK");
        EXPECT_EQ(ControlInfo().CurrentPurchasingYear(), 2010);
        Click(yearEnd, "optChoice0");
        ASSERT_TRUE(MultiUser().LockMe("J84K2N48", "1", {}, nullptr, "BEN"));
        User.Expect("The vendor totals have not been changed.");
        Click(yearEnd, "btnOK");
        MultiUser().ReleaseAll(QStringLiteral("BEN"));
        User.Expect("Print these checks now?", AnswerNo);
        Click(yearEnd, "btnOK");
    });
    Click(window, "btnOK");
    EXPECT_EQ(ControlInfo().CurrentPurchasingYear(), 2011);
    clsAPVendor vendor;
    vendor.Read("=", "ACE");
    EXPECT_EQ(vendor.PurchasesThisYear(), 100_usd);
    EXPECT_EQ(vendor.PurchasesLastYear(), 9000_usd);
    frmAPVendorYearEnd::OfferFor({2012, 1, 1}); // not again before the company is entered anew
}

TEST_F(CheckRunWindow, DeletionsAreNamedAndConfirmed) {
    Bill("ACE", "CM", {{-95_usd}, {-5_usd, "", true}});
    auto& window = OpenWindow<frmAPCheck>();
    ClickAction(window, 0, 3); // past "Pay"
    EXPECT_EQ(Row(window, 0)->text(3), u"Delete");
    for (int answer : {AnswerNo, AnswerYes}) {
        User.Expect("You did not choose any invoices to be paid.", AnswerYes);
        User.Expect("ACE, invoice CM, -$100.00", answer);
        Click(window, "btnOK");
        EXPECT_EQ(clsAPInvoice().TransactionList().size(), answer == AnswerYes ? 1 : 0);
    }
}

TEST_F(CheckRunWindow, AnotherBanksChecksHaveNumbersOfTheirOwn) {
    AddAccount(10200, "D", 0_usd);
    ReportTray tray;
    for (const int number : {301, 302}) {
        Bill("ACE", QByteArray::number(number).constData(), {{250_usd}});
        auto& window = OpenWindow<frmAPCheck>();
        TypeIn(window, "fldCash", "10200");
        if (number == 302) User.Expect("The next available check number is 302.  Use 302?", AnswerYes);
        TypeIn(window, "fldNextCheck", "301");
        Click(window, "btnPayAll");
        User.Expect("Process General Ledger postings?", AnswerNo);
        User.Expect("Print these checks now?", AnswerNo);
        Click(window, "btnOK");
        EXPECT_EQ(clsAPCheck().ListUnprinted().last(), number);
        EXPECT_EQ(ControlInfo().NextCheckNumber(), 1001);
        delete &window;
    }
}

TEST_F(CheckRunWindow, AFinishedRunKeepsItsDateOverNight) {
    Bill("ACE", "1", {{100_usd}});
    ReportTray tray;
    auto& window = OpenWindow<frmAPCheck>();
    Click(window, "btnPayAll");
    User.Expect("Process General Ledger postings?", AnswerNo);
    User.Expect("Print these checks now?", AnswerNo);
    Click(window, "btnOK");
    TurnDay(1);
    int asked = 0;
    SetDateQuestion([&asked] {
        ControlInfo().Update([](clsControlInfo& fresh) { fresh.CompanyDate = QDate(2010, 9, 16); });
        return ++asked > 0;
    });
    Press(Qt::Key_Tab);
    EXPECT_EQ(asked, 0) << "nothing is begun here";
    AskForDate(); // for another window
    EXPECT_EQ(Shown(window, "fldDate"), u"09/15/2010");
    SetDateQuestion({});
    TurnDay(0);
}
