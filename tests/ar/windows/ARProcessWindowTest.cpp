#include "Reports.h"
#include "Windows.h"
#include "ar/CustomerYearEnd.h"
#include "ar/Receivables.h"
#include "ar/windows/frmARProcess.h"
#include "ar/windows/frmARYearEnd.h"
#include "shared/clsMultiUser.h"

namespace {

class ARProcessWindowTest : public Receivables<WindowTest> {
protected:
    static void AddPending(const char* number, const char* job, Money amount) {
        clsARInvoice invoice;
        Begin(invoice, number);
        invoice.Job = job;
        invoice.Amount = amount;
        invoice.SalesTaxAmount = 50_usd;
        ASSERT_TRUE(invoice.Save());
    }
    static clsARCustomer& Stored() {
        static clsARCustomer customer;
        EXPECT_TRUE(customer.Read("=", "12"));
        return customer;
    }
};

} // namespace

TEST_F(ARProcessWindowTest, WaitingInvoicesArePostedWithTheirReports) {
    AddPending("1001", "200", 1000_usd);
    AddPending("1002", "", 500_usd);
    ReportTray tray;
    ASSERT_TRUE(ConditionOf(QStringLiteral("mnuARProc")));
    auto& window = OpenWindow<frmARProcess>();
    Picture(window, "arprocess");
    TypeIn(window, "dcDate", "022810");
    EXPECT_EQ(Shown(window, "txtStatus"), u"The processing date must be on or after March 1, 2010");
    User.Expect("You may not post to an earlier month.");
    Click(window, "btnOK");
    TypeIn(window, "dcDate", "040110");
    EXPECT_TRUE(Shown(window, "txtStatus").endsWith(u"The currently open GL month is\nMarch, 2010"));
    Picture(window, "arprocess-later");
    TypeIn(window, "dcDate", "032010");
    Click(window, "btnOK");
    ASSERT_EQ(tray.Printed.size(), 3);
    EXPECT_TRUE(tray.Printed[0].contains(QRegularExpression(QStringLiteral("Net amount +1,600.00"))));
    EXPECT_EQ(Told, u"2 invoices processed: $1,600.00");
    EXPECT_TRUE(tray.Printed[1].contains(u"1001") && !tray.Printed[1].contains(u"1002"));
    EXPECT_EQ(Balance(Receivable), 1600_usd);
    EXPECT_EQ(OutOfBalance(), Money());
    User.Expect("There are no items awaiting processing.");
    EXPECT_FALSE(ConditionOf(QStringLiteral("mnuARProc")));
}

TEST_F(ARProcessWindowTest, ItClosesThoughTheLedgerCannotTakeThePostingsYet) {
    AddPending("1001", "", 1000_usd);
    ReportTray tray;
    const QPointer<Window> window = &OpenWindow<frmARProcess>();
    ASSERT_TRUE(MultiUser().LockMe("M02S2F01A", {}, {}, nullptr, "BEN"));
    User.Expect("GL Postings couldn't be processed.", AnswerCancel);
    Click(*window, "btnOK");
    EXPECT_FALSE(window);
    MultiUser().ReleaseAll(QStringLiteral("BEN"));
}

TEST_F(ARProcessWindowTest, NewInvoicesOfOtherMonthsAreCountedBelowThePostingDate) {
    for (const auto& [number, operation, month] : {std::tuple("1", clsARInvoice::Add, 3),
                                                   {"2", clsARInvoice::Add, 2}, // closed
                                                   {"3", clsARInvoice::Change, 4},
                                                   {"4", clsARInvoice::Add, 4},
                                                   {"5", clsARInvoice::Add, 4},
                                                   {"6", clsARInvoice::Add, 5}}) {
        clsARInvoice invoice;
        Begin(invoice, number);
        invoice.Operation = operation;
        invoice.InvoiceDate = QDate(2010, month, 1);
        ASSERT_TRUE(invoice.Save());
    }
    auto& window = OpenWindow<frmARProcess>();
    Picture(window, "arprocess-months");
    EXPECT_EQ(Shown(window, "txtMonths"),
              u"New invoices dated in another month: 2 of April 2010, 1 of May 2010");
    TypeIn(window, "dcDate", "043010");
    EXPECT_EQ(Shown(window, "txtMonths"),
              u"New invoices dated in another month: 1 of March 2010, 1 of May 2010");
}

TEST_F(ARProcessWindowTest, TheFirstPostingOfASalesYearOffersToRollTheTotals) {
    clsARInvoice invoice;
    for (const auto& [number, date] :
         {std::pair("1", QDate(2009, 12, 31)), {"2", QDate(2010, 12, 31)}, {"3", QDate(2011, 1, 1)}}) {
        Begin(invoice, number, clsARInvoice::ProcessedCopy);
        invoice.InvoiceDate = date;
        ASSERT_TRUE(invoice.Save());
    }
    Begin(invoice, "2"); // its pending change does not count
    invoice.InvoiceDate = QDate(2010, 12, 31);
    ASSERT_TRUE(invoice.Save());
    clsARCustomer customer;
    ASSERT_TRUE(customer.Read("=", "12"));
    customer.PurchasesThisYear = 3000_usd;
    ASSERT_TRUE(customer.Save());

    frmARYearEnd::OfferFor({2010, 12, 31});
    WhenOpens<frmARYearEnd>([&](frmARYearEnd& window) {
        Picture(window, "aryearend");
        User.Expect("by the new CALENDAR year now?", AnswerNo);
        Click(window, "btnOK");
        User.Expect("by the new CALENDAR year now?", AnswerYes);
        Click(window, "btnOK");
    });
    frmARYearEnd::OfferFor({2011, 1, 3});
    frmARYearEnd::OfferFor({2012, 1, 3}); // once is enough
    EXPECT_EQ(ControlInfo().CurrentSalesYear(), 2011);
    EXPECT_EQ(Stored().PurchasesLastYear(), 2000_usd);
    EXPECT_EQ(Stored().PurchasesThisYear(), 1000_usd);

    ControlInfo().ARUseCalendarYear = false; // the year that ended with June 2011
    ControlInfo().MonthFiscalYearEnds = 6;
    ControlInfo().Save();
    EXPECT_TRUE(ProcessCustomerYearEnd(CustomerYearEnd::RollOver));
    EXPECT_EQ(Stored().PurchasesLastYear(), 1000_usd);
    EXPECT_EQ(Stored().PurchasesThisYear(), Money());
    EXPECT_TRUE(ProcessCustomerYearEnd(CustomerYearEnd::KeepTotals));
    EXPECT_EQ(Stored().PurchasesLastYear(), 1000_usd);
    EXPECT_EQ(ControlInfo().CurrentSalesYear(), 2013);
}
