/*
 * Tests the time and material reports from invoice entry to printed text. Each test writes
 * invoices or job costs into the books its fixture sets up, opens a window by its menu name and
 * compares the text Preview returns. Two tests also process the invoices and check what reaches
 * receivables or the printed run. Messages are announced with User.Expect before the step that
 * raises them, so the order of those lines matters.
 */
#include "ReportWindows.h"
#include "TwoUsers.h"
#include "ar/Receivables.h"
#include "jc/JobCost.h"
#include "shared/window/ReportWindow.h"
#include "tm/TMInvoiceEdit.h"
#include "tm/TMProcess.h"

namespace {

class TMReportsTest : public ReportWindowTest<Receivables<JobCostBooks<WindowTest>>> {
protected:
    // An invoice for labor and material of 100.10 each
    static void Enter(std::initializer_list<std::pair<double, const char*>> markups,
                      const char* form = "Tminvstd.rpt") {
        // Returns void because the ASSERT macros need it. The markups go into Rates by position,
        // first labor and then material, and an empty list leaves the rates as Open set them.
        TMInvoiceEdit edit;
        ASSERT_TRUE(edit.Open(QStringLiteral("12"), {}));
        edit.Invoice.Job = "200";
        edit.Invoice.FormName = form;
        for (const char* costClass : {"L", "M"}) {
            edit.Line.AddNew();
            // AddNew starts another row, so the customer and invoice that tie it to its invoice
            // are set again for each line.
            edit.Line.Customer = edit.Invoice.Customer;
            edit.Line.Invoice = edit.Invoice.Invoice;
            edit.Line.Source = "JC";
            edit.Line.Description = "Work";
            edit.Line.Class = costClass;
            edit.Line.Amount = 100.10_usd;
            ASSERT_TRUE(edit.Line.Save());
        }
        size_t row = 0;
        for (const auto& [rate, text] : markups) {
            edit.Rates[row].Percentage = rate;
            edit.Rates[row++].Description = QString::fromLatin1(text);
        }
        ASSERT_TRUE(edit.Save());
    }
};

} // namespace

// The tax is that of receivables; the last other markup takes the cents of rounding.
TEST_F(TMReportsTest, PrintedInvoicesAddUp) {
    // 15% of 100.10 is 15.015. With two plain markups the total is 30.03: labor rounds to 15.02
    // and material gets the remaining 15.01. A tax is rounded by itself, so one or two taxes give
    // 15.02 twice, 30.04 together. Case and a leading space don't matter in the description.
    Enter({{15, ""}, {15, ""}});
    Enter({{15, ""}, {15, " Sales Tax"}});
    Enter({{15, "Sales Tax"}, {15, "sales tax"}});
    const QString printed = Preview(Choose("mnuTMPrintInvoice"));
    EXPECT_HAS(printed, "Number TM3");  // as receivables and statements name it
    EXPECT_HAS(printed, "Work 100.10"); // typed, so without units
    // mid(1) drops what stands before the first title, which leaves one piece per invoice.
    const QStringList pages = printed.split(QStringLiteral("Time and material ")).mid(1);
    ASSERT_EQ(pages.size(), 3);
    EXPECT_HAS(pages[0], "200.20\nLabor markup 15.02\nMaterial markup 15.01\nTotal due $230.23");
    EXPECT_HAS(pages[1], "200.20\nLabor markup 15.02\nSales Tax 15.02\nTotal due $230.24");
    EXPECT_HAS(pages[2], "200.20\nSales Tax 15.02\nsales tax 15.02\nTotal due $230.24");
    ASSERT_TRUE(TMRun().Process());
    clsARInvoice billed;
    ASSERT_TRUE(billed.Read("=", "12", "TM3", clsARInvoice::PendingCopy));
    // The printed total of 230.24 is split here: the amount stays 200.20 and both taxes, 2 x
    // 15.02, go to SalesTax.
    EXPECT_EQ(billed.Amount(), 200.20_usd);
    EXPECT_EQ(billed.SalesTax(), 30.04_usd);
    EXPECT_HAS(Preview(Choose("mnuTMBillMargins")), "Customer 12 200.20 200.20 0.00 0.00%");
}

// Labor that cost 1,000.00 is billed at 1,300.00, and two items that cost 145.00 each at 190.00.
TEST_F(TMReportsTest, MarginsAreWhatIsBilledAboveTheCost) {
    ASSERT_TRUE((JobCostBooks<WindowTest>::Post("100", "L", "ACME", "1", 1000_usd)));
    clsTMCatalog item;
    item.AddNew();
    item.Vendor = "HEART";
    item.ItemNo = "100";
    item.UnitCost = 145_usd;
    item.SalePrice = 190_usd;
    ASSERT_TRUE(item.Save());
    TMInvoiceEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("12"), {}) && edit.TakeJob(QStringLiteral("200")));
    // The line taken from the job carries the cost of 1,000.00; only its billed amount is raised,
    // which makes the margin.
    ASSERT_TRUE(edit.Line.MoveFirst());
    edit.Line.Amount = 1300_usd;
    ASSERT_TRUE(edit.Line.Save());
    edit.Line.AddNew();
    edit.Line.Customer = edit.Invoice.Customer;
    edit.Line.Invoice = edit.Invoice.Invoice;
    edit.Line.Source = "IC";
    edit.Line.Vendor = item.Vendor;
    edit.Line.ItemNo = item.ItemNo;
    edit.Line.Class = "E";
    edit.Line.Quantity = 2;
    edit.Line.Amount = 380_usd;
    ASSERT_TRUE(edit.Line.Save() && edit.Save());
    TMRun run;
    ASSERT_TRUE(run.Process());
    PrintTMRun(run.Processed);
    // Cost is 1,000 + 2 x 145 = 1,290, billed is 1,300 + 380 = 1,680.
    EXPECT_HAS(Tray.Printed.last().simplified(), "200 1,290.00 1,680.00");

    ASSERT_TRUE((JobCostBooks<WindowTest>::Post("100", "L", "ACME", "1", 1100_usd))); // corrected later
    item.UnitCost = 150_usd;
    ASSERT_TRUE(item.Save());
    Window& margins = Choose("mnuTMBillMargins");
    // The later costs don't show, since the lines keep the cost they were billed from. The
    // percentage is of the billed amount: 390 / 1,680 = 23.21%.
    EXPECT_HAS(Preview(margins), "1,290.00 1,680.00 390.00 23.21%");
    clsTMDetail row; // of an older program
    for (clsTMDetail& line : Each(row)) {
        // Without a kept cost the report falls back on the present ones: 1,100 + 2 x 150 = 1,400.
        line.OriginalAmount = "";
        ASSERT_TRUE(line.Save());
    }
    EXPECT_HAS(Preview(margins), "1,400.00 1,680.00 280.00");
}

TEST_F(TMReportsTest, ThePreviewTakesTheFormOfTheFirstInvoiceChosen) {
    Enter({}, "Tmsumjob.rpt");
    Enter({}, "Tminvstd.rpt");
    Window& window = Choose("mnuTMPrintInvoice");
    EXPECT_HAS(Preview(window), "Total due");
    // Invoice 1 comes first in this range and was entered with Tmsumjob.rpt, so its form is used
    // for both.
    Find<RangeButton>(window, "btnInvoices").SetList(QStringLiteral("1-2"));
    EXPECT_HAS(Preview(window), "All invoices");

    clsTMInvoice another; // of the same number
    another.AddNew();
    another.Customer = "13";
    another.Invoice = "2";
    ASSERT_TRUE(another.Save());
    // Number 2 now belongs to customers 12 and 13, so the window asks first, and No leaves the
    // preview empty. Choosing customer 12 below settles which one is meant, and no question comes.
    User.Expect("\n\n2: 12, 13\n\n", AnswerNo);
    EXPECT_EQ(Preview(window), QString());
    Find<RangeButton>(window, "btnCustomers").SetList(QStringLiteral("12"));
    EXPECT_HAS(Preview(window), "All invoices");
}

TEST_F(TMReportsTest, WhatIsLeftOutIsToldBelowTheTitle) {
    Enter({});
    JobCostBooks<WindowTest>::Post("100", "M", "ACE", "1", 500_usd);
    Window& summary = Choose("mnuTMSummary");
    EXPECT_HAS_NOT(Preview(summary), "invoices only");
    Click(summary, "chkProcessed");
    Find<RangeButton>(summary, "btnCustomers").SetList(QStringLiteral("12"));
    EXPECT_HAS(Preview(summary), "\nCustomers 12; Unprocessed invoices only\n");

    Window& preview = Choose("mnuTMBillPreview");
    TypeIn(preview, "fldJob", "200");
    // The click takes labor out, so the title names the classes that remain.
    Click(preview, "chkClassL");
    EXPECT_HAS(Preview(preview), "\nInvoices dated 01/01/1990 to 03/15/2010; Classes Material, Subcontract,");
    // January 1, 2011 lies after the closing date of 03/15/2010, so the range is refused and
    // nothing is previewed.
    TypeIn(preview, "fldFrom", "010111");
    User.Expect("Invalid date range.");
    EXPECT_EQ(Preview(preview), QString());

    Window& analysis = Choose("mnuTMBillAnalysis");
    TypeIn(analysis, "fldBegin", "010111");
    User.Expect("Invalid date range.");
    EXPECT_EQ(Preview(analysis), QString());
}

TEST_F(TMReportsTest, ARunThatFoundTheBooksInUseCanBeTriedAgain) {
    Enter({});
    const ReportTray tray;
    BusyColleague bob;
    CommandOf("mnuTMProcess")();
    // A QPointer turns null when its window is destroyed, which lets the last line check that the
    // window has closed.
    const QPointer<Window> window = OpenWindows().last();
    bob.Reports();
    // The first try meets the colleague's use of the books and is cancelled; the callback ends
    // that use, so the second click can succeed. Between the two the window must still be open
    // with its button enabled.
    User.Expect(InUse, AnswerCancel, [&] { bob.Ends(); });
    Click(*window, "btnOK");
    ASSERT_TRUE(window && Find(*window, "btnOK").isEnabled());
    User.Expect("Receivable Invoices have been successfully created.");
    Click(*window, "btnOK");
    EXPECT_FALSE(window);
}
