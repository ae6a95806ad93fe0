/*
 * Checks the purchasing reports through their windows: each test saves orders, budgets or prices,
 * opens a window from its menu entry, changes the choices and compares the text of the preview or
 * the printed form. Orders go in through one helper that fills both the pending order and the
 * number log, so reports on either see the same data. Choices stay in a window from one preview to
 * the next, so the expectations in a test build on each other and their order matters. An expected
 * message is announced before the click that brings it up.
 */
#include "ReportWindows.h"
#include "ap/clsAPVendor.h"
#include "jc/JobCost.h"
#include "po/clsPOCatalog.h"
#include "po/clsPONumberLog.h"
#include "po/clsPOPending.h"
#include "po/clsPORemaining.h"
#include "shared/window/ReportWindow.h"

namespace {

class PurchasingReportsTest : public ReportWindowTest<JobCostBooks<WindowTest>> {
protected:
    // One order with one line, given by designated initializers, which C++ accepts only in the
    // order of declaration. What a test leaves out falls back to a standard order of 100.00 in
    // category 100; an Issued left out is a null date, as for an order not issued yet.
    struct Plan {
        const char *Number, *Status, *Type = "S", *Category = "100", *Buyer = "Jane Doe";
        QDate Entered = QDate(2010, 9, 1), Issued = {};
        Money Net = 100_usd, Adjusted = 0_usd;
        const char *QuotationForm = "Pozqfstd.rpt", *Division = "10";
    };
    // Returns void because ASSERT_TRUE needs that in a helper. Vendor ACE, job 200 and line number
    // 1 are fixed, so an order number can be used once per test.
    static void Add(const Plan& plan) {
        clsPOPending order;
        order.AddNew();
        clsPONumberLog log;
        log.AddNew();
        order.Number = log.Number = plan.Number;
        order.Status = log.Status = plan.Status;
        order.POType = log.POType = plan.Type;
        // Compares the first character of the status: "0" and "1" stay unprocessed, "2" and above
        // count as processed. The list of pending orders depends on this.
        order.IsProcessed = *plan.Status < '2' ? "0" : "1";
        order.Vendor = log.Vendor = "ACE";
        order.Job = log.Job = "200";
        order.Buyer = log.Buyer = plan.Buyer;
        order.DateEntered = log.DateEntered = plan.Entered;
        order.DateIssued = log.DateIssued = plan.Issued;
        order.QuotationForm = plan.QuotationForm;
        ASSERT_TRUE(order.Save() && log.Save());
        clsPOPendingLine line;
        line.AddNew();
        line.Number = plan.Number;
        line.LineNo = 1;
        line.Category = plan.Category;
        line.Division = plan.Division;
        line.ItemCode = "NAIL";
        line.Name = "Nails";
        line.ExtendedCost = line.NetAmount = plan.Net;
        line.AdjustedNet = plan.Adjusted;
        // Net already includes the adjustment, so a net of 300.00 with 60.00 adjusted leaves
        // 240.00 as the original amount.
        line.OriginalNet = plan.Net - plan.Adjusted;
        ASSERT_TRUE(line.Save());
    }
    // The numbers, one digit each, in the order in which the report has them
    static QString Numbers(const QString& report, const char* pattern) {
        QString numbers;
        // The multiline option lets ^ match at the start of each line instead of just at the start
        // of the report. The first group of each match is appended, so one comparison checks which
        // orders appear, their sequence and repeats; no match gives an empty string.
        for (const auto& found :
             QRegularExpression(QString::fromLatin1(pattern), QRegularExpression::MultilineOption)
                 .globalMatch(report))
            numbers += found.captured(1);
        return numbers;
    }
    // Changes a category that job 200 must already have: 100 has to come with the books, others
    // need AddCategory first.
    static void SetBudget(const char* category, Money budget) {
        clsJCCategory row;
        ASSERT_TRUE(row.Read("=", "200", category));
        row.Budget = budget;
        ASSERT_TRUE(row.Save());
    }
    static void Narrow(Window& window, const char* button, const char* list) {
        Find<RangeButton>(window, button).SetList(QString::fromLatin1(list));
    }
};

} // namespace

TEST_F(PurchasingReportsTest, OrdersAreListedByStatusTypeBuyerAndTheDatesThatTheyHave) {
    Add({.Number = "1", .Status = "0"});
    Add({.Number = "2", .Status = "1", .Type = "C", .Issued = QDate(2010, 9, 5)});
    Add({.Number = "3", .Status = "2", .Buyer = "Bob", .Issued = QDate(2010, 9, 5)});
    Add({.Number = "4", .Status = "4", .Issued = QDate(2010, 2, 1)});
    Add({.Number = "5", .Status = "0", .Entered = QDate(2200, 1, 1)});
    const char* const listed = "^ ?(\\d) 0 (?:Standard|Change)";

    Window& pending = Choose("mnuPOPendingPOsList");
    EXPECT_EQ(Shown(pending, "fldCreationEnd"), DateText(QDate(QDate::currentDate().year(), 12, 31)))
        << "orders are entered today";
    // Orders 3 and 4 are processed, and 5 is entered in 2200, after the default end date.
    EXPECT_EQ(Numbers(Preview(pending), listed), u"12");
    Click(pending, "chkStandard");
    const QString changes = Preview(pending);
    EXPECT_EQ(Numbers(changes, listed), u"2");
    EXPECT_HAS(changes, "\nChange orders only\n");
    // Change orders are the last type still ticked, so unticking them brings the message. The next
    // preview holds order 1 alone: the choice has moved to standard orders instead of becoming
    // empty.
    User.Expect("The report should include one PO type at least.");
    Click(pending, "chkChangeOrder");
    EXPECT_EQ(Numbers(Preview(pending), listed), u"1");
    TypeIn(pending, "fldCreationEnd", "010100");
    User.Expect("Invalid date range.");
    Click(pending, "btnPreview");

    Window& journal = Choose("mnuPOJournal");
    EXPECT_EQ(Numbers(Preview(journal), "^ ?Total PO (\\d)"), u"1234");
    TypeIn(journal, "fldIssueBegin", "090110");
    // Order 4, issued in February, drops out. Order 1 has no issue date but stays, as it was
    // entered on 09/01/2010.
    EXPECT_EQ(Numbers(Preview(journal), "^ ?Total PO (\\d)"), u"123");
    // The lower case is deliberate: buyers match regardless of case, and Bob's order 3 goes.
    Narrow(journal, "btnBuyers", "jane doe");
    EXPECT_EQ(Numbers(Preview(journal), "^ ?Total PO (\\d)"), u"12");

    Window& summary = Choose("mnuPONumberLog");
    EXPECT_EQ(Numbers(Preview(summary), listed), u"1234") << "whenever they were issued";
    EXPECT_FALSE(Find(summary, "fldIssueBegin").isEnabled());
    Picture(summary, "posummary");
    // Makes the issue date usable. Order 1 then disappears along with order 4, which is too early,
    // unlike in the journal, where order 1 stayed.
    Click(summary, "chkPending");
    TypeIn(summary, "fldIssueBegin", "090110");
    EXPECT_EQ(Numbers(Preview(summary), listed), u"23");

    Add({.Number = "6", .Status = "2", .Buyer = "Doe, Jane", .Issued = QDate(2010, 9, 5)});
    // The quotes keep the comma inside one name; without them it would separate two buyers. The
    // issue date typed earlier still applies.
    Narrow(journal, "btnBuyers", "\"Doe, Jane\", Bob");
    EXPECT_EQ(Numbers(Preview(journal), "^ ?Total PO (\\d)"), u"36");

    Add({.Number = "7", .Status = "2", .Buyer = "bob ", .Issued = QDate(2010, 9, 5)}); // typed so
    Find<QComboBox>(journal, "cboSort").setCurrentText(QStringLiteral("Buyer"));
    const QString byBuyer = Preview(journal);
    // "Bob" and "bob " sort and total as one buyer, 100.00 each for orders 3 and 7, ahead of "Doe,
    // Jane".
    EXPECT_EQ(Numbers(byBuyer, "^ ?Total PO (\\d)"), u"376");
    EXPECT_HAS(byBuyer, "Total bob 200.00");
    // Has to be set up before the click that opens the window. The three buyers are Jane Doe,
    // "Doe, Jane" and Bob, whose two spellings share an entry.
    WhenOpens<Window>([](Window& ranges) {
        EXPECT_EQ(Find<QTreeWidget>(ranges, "lstBuyer").topLevelItemCount(), 3);
        Click(ranges, "btnCancel");
    });
    Click(journal, "btnBuyers");
}

TEST_F(PurchasingReportsTest, BudgetsAreComparedWithWhatOrdersHaveCommitted) {
    AddCategory("150", "Trusses");
    AddCategory("160", "Nothing");
    AddCategory("170", "Credit");
    SetBudget("100", 1000_usd);
    SetBudget("150", 500_usd);
    SetBudget("170", -20_usd);
    Post("150", "M", "ACE", "1", 30_usd);
    Post("100", "M", "ACE", "2", 165_usd); // 40.00 of it for the orders
    Add({.Number = "1", .Status = "1", .Issued = QDate(2010, 9, 5), .Net = 300_usd, .Adjusted = 60_usd});
    Add({.Number = "2", .Status = "2", .Issued = QDate(2010, 9, 5), .Net = 50_usd});
    // Holds the totals of both orders for the category: 240.00 + 50.00 = 290.00 issued without the
    // adjustment, and the 40.00 invoiced that is part of the 165.00 posted above.
    clsPORemaining committed;
    committed.AddNew();
    committed.Job = "200";
    committed.Category = "100";
    committed.ActualIssued = 290_usd;
    committed.ActualInvoiced = 40_usd;
    ASSERT_TRUE(committed.Save());

    Window& remaining = Choose("mnuPOCatBudget");
    const QString usual = Preview(remaining);
    // Budget, cost, open commitment and remainder: 290.00 - 40.00 = 250.00 is still open, and
    // 1,000.00 - 165.00 - 250.00 = 585.00.
    EXPECT_HAS(usual, "100 Framing 1,000.00 165.00 250.00 585.00");
    EXPECT_HAS(usual, "150 Trusses 500.00 30.00 0.00 470.00");
    EXPECT_HAS_NOT(usual, "Nothing");
    EXPECT_HAS_NOT(usual, "Credit");
    EXPECT_HAS(usual, "\nNot included: jobs without purchase orders, categories without a budget, negative ");
    Click(remaining, "chkWithoutBudget");
    const QString withoutBudget = Preview(remaining);
    EXPECT_HAS(withoutBudget, "Nothing");
    // The tick brings in categories with no budget, but a negative one stays out.
    EXPECT_HAS_NOT(withoutBudget, "Credit");

    Window& buyout = Choose("mnuPOJobStatus");
    const QString detail = Preview(buyout);
    // Here the adjustment of 60.00 has its own column, next to the original 290.00. Costs outside
    // the orders are 165.00 - 40.00 = 125.00, which leaves 1,000.00 - 60.00 - 290.00 - 125.00 =
    // 525.00.
    EXPECT_HAS(detail, "Total 100 Framing 1,000.00 60.00 290.00 0.00 125.00 525.00");
    EXPECT_HAS_NOT(detail, "Trusses");
    EXPECT_HAS(detail, "\nNot included: categories without purchase orders\n");
    Click(buyout, "chkWithoutOrders");
    EXPECT_HAS(Preview(buyout), "150 Trusses, no PO activity 500.00 0.00 0.00 0.00 30.00 470.00");
    Click(buyout, "rbnSummary");
    EXPECT_FALSE(Find(buyout, "chkWithoutOrders").isEnabled());
    EXPECT_HAS(Preview(buyout), "Total job 200 1,000.00 60.00 290.00 0.00 125.00 525.00");
    Narrow(buyout, "btnPOs", "2");
    EXPECT_EQ(Focus()->objectName(), u"btnJobs") << "the next choice";
    // With order 2 alone, the 300.00 of order 1 moves to the other costs: 125.00 + 300.00 =
    // 425.00. The remainder therefore stays at 525.00 whichever orders are chosen.
    EXPECT_HAS(Preview(buyout), "Total job 200 1,000.00 0.00 50.00 0.00 425.00 525.00");
    // Both orders are from ACE, so nothing is left to print.
    Narrow(buyout, "btnVendors", "BOB");
    User.Expect("No qualifying information to print.");
    Click(buyout, "btnPreview");
}

TEST_F(PurchasingReportsTest, AnItemShowsThePriceOfItsOwnDivisionBeforeOthers) {
    // The same item code exists in both divisions with a different price and tag, so a price taken
    // from the wrong division shows up as the wrong digit.
    for (const auto& [division, cost] : {std::pair("10", 1_usd), std::pair("20", 2_usd)}) {
        clsPOMasterCatalog item;
        item.AddNew();
        item.Division = division;
        item.ItemCode = "NAIL";
        item.Name = "Nails";
        item.UserTag = division[0] == '1' ? "Hot item" : "Door-A";
        clsPOVendorPrices price;
        price.AddNew();
        price.Division = division;
        price.ItemCode = "NAIL";
        price.Vendor = "ACE";
        price.Region = NoRegion;
        price.OrderingUnitCost = cost;
        ASSERT_TRUE(item.Save() && price.Save());
    }
    Window& catalog = Choose("mnuPOMaterialCatalog");
    EXPECT_EQ(Numbers(Preview(catalog), "^ ?ACE (\\d)\\.00"), u"12");
    // The first element spells out std::pair so that the list's type can be deduced; the second
    // may then be bare braces.
    for (const auto& [tag, price] : {std::pair("Hot item", u"1"), {"Door-A", u"2"}}) {
        Narrow(catalog, "btnUserTags", tag);
        EXPECT_EQ(Numbers(Preview(catalog), "^ ?ACE (\\d)\\.00"), price);
    }
    Narrow(catalog, "btnUserTags", "");
    Click(catalog, "chkWithoutPrice");
    EXPECT_EQ(Numbers(Preview(catalog), "^ ?ACE (\\d)\\.00"), u"") << "the catalog has no price";
    EXPECT_EQ(Numbers(Preview(Choose("mnuPOPriceComparison")), "^ ?ACE (\\d)\\.00"), u"12");
}

TEST_F(PurchasingReportsTest, QuotationsAreRequestedOnTheFormsOfTheOrders) {
    Add({.Number = "1", .Status = "0"});
    Add({.Number = "2", .Status = "0", .Division = "20"});
    // A form name that leads out of the folder is reported as not on file, and the order gets no
    // printout.
    Add({.Number = "3", .Status = "0", .QuotationForm = "../Poz.rpt"});
    clsPOPending order;
    ASSERT_TRUE(order.Read("=", "1"));
    order.ShippingAddress1 = "4 Hill Street";
    // The second address line stays empty on purpose. The pattern below lets each .* run to the
    // end of its line only, so street, gate and city must be on adjacent lines with no gap.
    order.ShippingAddress3 = "Gate 4";
    order.ShippingCity = "Salem";
    ASSERT_TRUE(order.Save());
    Window& window = Choose("mnuPOQuotationRequests");
    Narrow(window, "btnDivisions", "10");
    TypeIn(window, "fldReturn", "093010");
    User.Expect("The form \"../Poz.rpt\" is not on file.");
    User.Expect("Quotation Form POZQFSTD");
    Click(window, "btnPrint");
    // Order 2 is outside division 10 and order 3 has no usable form, which leaves order 1.
    ASSERT_EQ(Tray.Printed.size(), 1);
    const QString form = Tray.Printed.first();
    EXPECT_HAS(form, "Date: 09/15/2010");
    EXPECT_HAS(form, "Return by 09/30/2010");
    EXPECT_TRUE(form.contains(QRegularExpression(QStringLiteral("Hill Street.*\n.*Gate 4.*\n.*Salem"))))
        << qPrintable(form);
    EXPECT_EQ(form.count(QStringLiteral("REQUEST FOR QUOTATION")), 1);
    // Earlier than the 09/15/2010 printed on the form, so the return date is refused, though the
    // orders were entered on that day.
    TypeIn(window, "fldReturn", "090110");
    User.Expect("Invalid date range.");
    Click(window, "btnPrint");
}
