#include "../../jc/JobCost.h"
#include "../Checks.h"
#include "Reports.h"
#include "Windows.h"
#include "ap/APInvoiceRun.h"
#include "ap/APLibrary.h"
#include "ap/windows/frmAPProcess.h"
#include "ap/windows/frmAPVendorYearEnd.h"
#include "shared/Today.h"
#include "shared/clsMultiUser.h"
#include "shell/windows/Shell.h"

namespace {

class InvoiceRunWindow : public CheckRunBooks<JobCostBooks<WindowTest>> {
protected:
    InvoiceRunWindow() {
        for (int account : {20500, 20600}) AddAccount(account, "C", 0_usd);
        AddAccount(50100, "D", 0_usd);
        ControlInfo().Update([](clsControlInfo& fresh) {
            fresh.APWCAccount = 20500;
            fresh.APGLIAccount = 20600;
        });
    }
    // An invoice of one line that waits, with the part withheld for workers' compensation
    static void Wait(const char* number, const char* operation, Money amount, Money withheld = {},
                     const char* job = "", int check = 0) {
        clsAPInvoice invoice;
        invoice.AddNew();
        invoice.Vendor = "ACE";
        invoice.Invoice = number;
        invoice.Operation = operation;
        invoice.InvoiceDate = QDate(2010, 9, 10);
        invoice.Gross = amount;
        invoice.WorkersComp = withheld;
        clsAPLine& line = invoice.Lines.Add();
        line.Line = 1;
        line.Account = 50100;
        line.Job = job;
        if (*job) {
            line.Category = "100";
            line.Class = "S";
        }
        line.Amount = amount;
        if (check) {
            clsAPPayment& payment = invoice.Payments.Add();
            payment.Check = check;
            payment.CheckDate = QDate(2011, 1, 3);
            payment.Amount = amount - withheld;
            clsAPJCPayment& part = line.Payments.Add();
            part.Check = check;
            part.Amount = payment.Amount();
        }
        invoice.AllocateLineAdjustments();
        invoice.SaveWhole();
    }
    static frmAPProcess& OpenRun() { return OpenWindow<frmAPProcess>(); }
};

} // namespace

TEST_F(InvoiceRunWindow, AllThatWaitsIsAppliedAndReported) {
    Bill("ACE", "20", {{300_usd}});
    Bill("ACE", "30", {{80_usd}});
    Bill("ACE", "40", {{10_usd}});
    for (int check : {1050, 1051}) AddCheck(check, "ACE", 0_usd); // reserved by entries that are dropped
    Wait("10", "0", 1000_usd, 18_usd, "200");
    Wait("11", "0", -50_usd);
    Wait("20", "1", 320_usd);
    Wait("30", "2", 80_usd, {}, "", 1051);
    Wait("40", "0", 10_usd);
    Wait("50", "1", 10_usd);
    Wait("60", "2", 10_usd);
    Wait("70", "9", 10_usd, {}, "", 1050);
    ReportTray tray;
    auto& window = OpenRun();
    EXPECT_FALSE(Find(window, "txtWarning").isVisible());
    for (const char* problem : {"Adding invoice 40 for Vendor ACE.  Invoice already exists.",
                                "Modifying invoice 50 for Vendor ACE.  Invoice not found.",
                                "Deleting invoice 60 for Vendor ACE.  Invoice not found."})
        User.Expect(QString::fromLatin1(problem));
    Click(window, "btnOK");

    EXPECT_TRUE(OpenWindows().isEmpty());
    EXPECT_TRUE(clsAPInvoice().TransactionList().isEmpty());
    EXPECT_EQ(clsAPInvoice().RecordCount(), 4);
    EXPECT_EQ(clsAPCheck().List({}, false, true), QList<int>());
    EXPECT_EQ(Balance(50100), 890_usd);
    EXPECT_EQ(Balance(20100), 872_usd);
    EXPECT_EQ(Balance(20500), 18_usd);
    ASSERT_EQ(tray.Printed.size(), 3);
    EXPECT_TRUE(tray.Printed[0].contains(u"Batch 1")) << tray.Printed[0].toStdString();
    EXPECT_TRUE(tray.Printed[0].contains(
        QRegularExpression(QStringLiteral("Gross +1,000.00 +80.00 +20.00 +\\(50.00\\)"))))
        << tray.Printed[0].toStdString();
    EXPECT_EQ(Told, u"1 invoice processed: $1,000.00; 1 credit memo processed: -$50.00; 1 invoice changed; 1 "
                    u"invoice deleted: $80.00");
    EXPECT_TRUE(tray.Printed[1].contains(u"AP Process Invoices and Credit Memos, Batch 1"));
    EXPECT_EQ(clsJCDetail().PostingsToPrint(), 0);
}

TEST_F(InvoiceRunWindow, AMissingAccountIsTakenFromControlInformationOnceItIsThere) {
    Wait("10", "0", 100_usd);
    const int account = ControlInfo().APWCAccount();
    ControlInfo().Update([](clsControlInfo& fresh) { fresh.APWCAccount = 0; });
    ReportTray tray;
    auto& window = OpenRun();
    EXPECT_EQ(Shown(window, "fldWorkersComp"), "");
    User.Expect("There is no account for \"Worker's compensation\".  Enter it under System Supervisor");
    Click(window, "btnOK");
    ControlInfo().Update([&](clsControlInfo& fresh) { fresh.APWCAccount = account; });
    Click(window, "btnOK");
    EXPECT_EQ(Balance(50100), 100_usd);
}

TEST_F(InvoiceRunWindow, WhatTheLedgerCouldNotTakeYetKeepsItsDateOverNight) {
    Wait("10", "0", 100_usd);
    ReportTray tray;
    auto& window = OpenRun();
    ASSERT_TRUE(MultiUser().LockMe("M01S2F01C", {}, {}, nullptr, "BEN"));
    User.Expect("GL Postings couldn't be processed.", AnswerCancel);
    Click(window, "btnOK");
    EXPECT_FALSE(Find(window, "btnOK").isEnabled());
    TurnDay(1);
    ControlInfo().Update([](clsControlInfo& fresh) { fresh.CompanyDate = QDate(2010, 9, 16); });
    AskForDate();
    EXPECT_EQ(Shown(window, "dcDate"), u"09/15/2010");
    TurnDay(0);
    MultiUser().ReleaseAll(QStringLiteral("BEN"));
    Click(window, "btnCancel");
    EXPECT_TRUE(OpenWindows().isEmpty());
}

TEST_F(InvoiceRunWindow, WhatMayNotBePostedIsRefusedAndALaterMonthWaits) {
    Wait("10", "0", 100_usd, {}, "", 1050);
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "GL Accounts" SET Name = 'First National Bank')"));
    ReportTray tray;
    auto& window = OpenRun();
    TypeIn(window, "dcDate", "083110");
    Press(Qt::Key_Tab);
    EXPECT_TRUE(Find(window, "txtWarning").isVisible());
    Picture(window, QStringLiteral("frmAPProcess"));
    User.Expect("The currently open month in General Ledger is 9/2010.");
    Click(window, "btnOK");
    EXPECT_EQ(Shown(window, "txtMonths"), u"New invoices dated in another month: 1 of September 2010");
    TypeIn(window, "dcDate", "010411");
    TypeIn(window, "fldCash", "20100");
    TypeIn(window, "fldLiability", "99");
    User.Expect("20100 (First National Bank) is a credit account.", AnswerNo);
    User.Expect("99 is not a valid GL posting account.");
    Click(window, "btnOK");
    TypeIn(window, "fldCash", "10100");
    TypeIn(window, "fldLiability", "20600");
    ASSERT_TRUE(MultiUser().LockMe("J84K2N48", "1", {}, nullptr, "BEN"));
    User.Expect("Could not access Control Information to save GL account numbers.");
    Click(window, "btnOK");
    MultiUser().ReleaseAll(QStringLiteral("BEN"));
    EXPECT_EQ(clsAPInvoice().TransactionList().size(), 1);

    WhenOpens<frmAPVendorYearEnd>([](frmAPVendorYearEnd& yearEnd) { Click(yearEnd, "btnOK"); });
    Click(window, "btnOK");
    EXPECT_EQ(tray.Printed.size(), 1);
    EXPECT_EQ(Posted(50100), 100_usd);
    EXPECT_EQ(Posted(10100), -100_usd);
    EXPECT_EQ(ControlInfo().SysDate(), QDate(2011, 1, 4));
    EXPECT_EQ(ControlInfo().CurrentPurchasingYear(), 2011);
}
