/*
 * Types and clicks through the windows of TM billing, its catalog and the removal of paid
 * invoices, and reads back what fields, grids and records show. The fixture supplies one labor
 * cost of 1,000.00 and the catalog item HEART 100, and the tests add what else they need. Type()
 * and Press() act where the cursor stands, so the order of keys is part of what is tested. As in
 * the tests without a window, messages are announced before the key or click that raises them.
 */
#include "Hurried.h"
#include "ReportWindows.h"
#include "ap/clsAPVendor.h"
#include "ar/Receivables.h"
#include "jc/JobCost.h"
#include "shell/windows/frmOverride.h"
#include "tm/TMProcess.h"
#include "tm/windows/frmTMInvoice.h"

class TMInvoiceWindowTest : public Receivables<JobCostBooks<WindowTest>> {
protected:
    TMInvoiceWindowTest() {
        EXPECT_TRUE(JobCostBooks<WindowTest>::Post("100", "L", "ACME", "1", 1000_usd));
        clsAPVendor vendor;
        for (const char* code : {"HEART", "ACME"}) {
            vendor.AddNew();
            vendor.Vendor = code;
            EXPECT_TRUE(vendor.Save());
        }
        clsTMCatalog item;
        item.AddNew();
        item.Vendor = "HEART";
        item.ItemNo = "100";
        item.Class = "E";
        item.Description = "Scissor lift";
        // The two prices differ so that a row shows which one it took: U bills the unit cost of
        // 100.00, S the sale price of 150.00.
        item.UnitCost = 100_usd;
        item.SalePrice = 150_usd;
        EXPECT_TRUE(item.Save());
    }
};

TEST_F(TMInvoiceWindowTest, BillsCostsAndItemsWithWhatIsAdded) {
    AddAccount(21100, "C", {});
    // Gives job 200 a receivable with the tax account 21100. Choosing the job below turns the
    // field from 21000 to that account.
    clsARInvoice taxed;
    Begin(taxed);
    taxed.Job = "200";
    taxed.SalesTaxAccount = 21100;
    taxed.SalesTaxRate = 5;
    ASSERT_TRUE(taxed.Save());
    ControlInfo().Update([](clsControlInfo& fresh) { fresh.TMFormName = "Tminvold.rpt"; }); // is no more
    // A posting that is not processed yet is no cost to bill: the window counts it in a note and
    // shows no line for it.
    clsGLPosting wages;
    wages.AddNew();
    wages.Account = 21100;
    wages.Source = "GJ";
    wages.PostingDate = QDate(2010, 10, 31);
    wages.Job = "200";
    wages.Category = "100";
    wages.Class = "L";
    wages.Vendor = "ACME";
    wages.Invoice = "2";
    ASSERT_TRUE(wages.Save());
    frmTMInvoice& window = OpenWindow<frmTMInvoice>();
    TypeIn(window, "fldCustomer", "12");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldInvoice"), "1");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldFormName"), "Tminvstd.rpt");
    EXPECT_EQ(Shown(window, "fldSalesTax"), "21000");
    EXPECT_FALSE(Find(window, "chkClassL").isEnabled()) << "the job is yet to choose them all";
    TypeIn(window, "fldJob", "200");
    Press(Qt::Key_Tab);
    EXPECT_TRUE(Find(window, "chkClassL").isEnabled());
    EXPECT_EQ(Shown(window, "fldSalesTax"), "21100");
    EXPECT_EQ(Find<QLabel>(window, "txtWaiting").text(), u"Not included: unprocessed postings (1)");
    auto& lines = Find<EntryGrid>(window, "gridLines");
    EXPECT_EQ(GridRow(lines, 0), "ACME|          1||$1,000.00|   100|L|0.00");
    QTabWidget& pages = *window.Body().Tabs();
    pages.setCurrentIndex(1);
    auto& items = Find<EntryGrid>(window, "gridItems");
    Click(window, "gridItems");
    items.GoToNewRow();
    // The class E comes from the catalog, while the typed text replaces the catalog's description.
    // S takes the sale price: 2 at 150.00 make 300.00.
    for (const char* cell : {"HEART", "100", "Lift for the roof", "2", "S"}) {
        Type(cell);
        Press(Qt::Key_Tab);
    }
    EXPECT_EQ(GridRow(items, 0), "HEART|   100|E|Lift for the roof|$150.00|2.00|$300.00|S");
    pages.setCurrentIndex(0);
    EXPECT_EQ(lines.RowCount(), 2);
    pages.setCurrentIndex(1);
    Picture(window, "tm-items");
    // The first click does not save. It leads to the markups, with the cursor in the first
    // description.
    User.Expect("Markups have not been entered for this invoice.");
    Click(window, "btnSave");
    auto& markups = Find<EntryGrid>(window, "gridMarkups");
    Type("Wages"); // where the message has led
    Press(Qt::Key_Tab);
    EXPECT_EQ(GridRow(markups, 0), "Labor|$1,000.00|Wages|0.00%|$0.00|$1,000.00");
    markups.GoTo(*markups.FindColumn(QStringLiteral("Markup Description")), Markups::Profit);
    Settle();
    markups.GoTo(*markups.FindColumn(QStringLiteral("%")), Markups::Profit);
    Settle();
    // 1,300.00 at 8.375 % is 108.875, shown as 108.88. It does not count as tax until the
    // description says sales tax.
    Type("8.375"); // before its description
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "txtTaxOwed"), "$0.00");
    markups.GoTo(*markups.FindColumn(QStringLiteral("Markup Description")), Markups::Profit);
    Settle();
    // These are 21 characters, one too many. The cursor stays in the cell, so the next text typed
    // takes the place of this one.
    Type("Springfield Sales Tax");
    User.Expect("This description has more than 20 characters.  Please shorten it.");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "txtTaxOwed"), "$0.00");
    Type("Sales Tax, state");
    Press(Qt::Key_Tab);
    EXPECT_EQ(GridRow(markups, Markups::Profit),
              "Profit|$1,300.00|Sales Tax, state|8.3750%|$108.88|$1,408.88");
    EXPECT_EQ(Shown(window, "txtTaxOwed"), "$108.88");
    Picture(window, "tm-markups");
    markups.GoTo(*markups.FindColumn(QStringLiteral("Markup Description")), Markups::Profit);
    Settle();
    // Without its description the row is plain profit again: 10 % of 1,300.00 is 130.00, which
    // makes 1,430.00.
    Press(Qt::Key_Delete);
    Press(Qt::Key_Tab);
    markups.GoTo(*markups.FindColumn(QStringLiteral("%")), Markups::Profit);
    Settle();
    Type("10");
    Press(Qt::Key_Tab);
    EXPECT_EQ(GridRow(markups, Markups::Profit), "Profit|$1,300.00||10.00%|$130.00|$1,430.00");
    Click(window, "btnSave");
    clsTMMarkup stored;
    ASSERT_TRUE(stored.Read("=", "12", "1"));
    EXPECT_EQ(stored.Rows().Total(), 1430_usd);

    // Labor falls to 100.00 and the item stays at 300.00, so the stored 10 % leads to a total of
    // 440.00.
    EXPECT_TRUE((JobCostBooks<WindowTest>::Post("100", "L", "ACME", "1", 100_usd))); // corrected
    User.Expect("Bill the new amounts and hours?", AnswerYes);
    ASSERT_TRUE(window.OpenKey({QStringLiteral("12"), QStringLiteral("1")}));
    EXPECT_EQ(GridRow(lines, 1), "ACME|          1||$100.00|   100|L|0.00");
    pages.setCurrentIndex(2);
    Click(window, "btnSave");
    ASSERT_TRUE(stored.Read("=", "12", "1"));
    EXPECT_EQ(stored.Rows().Total(), 440_usd);
}

TEST_F(TMInvoiceWindowTest, WhatAColleagueHasBilledMeanwhileLeavesTheInvoiceAtOnce) {
    EXPECT_TRUE((JobCostBooks<WindowTest>::Post("100", "M", "ACME", "2", 500_usd)));
    frmTMInvoice& window = OpenWindow<frmTMInvoice>();
    TypeIn(window, "fldCustomer", "12");
    Press(Qt::Key_Tab);
    Press(Qt::Key_Tab);
    TypeIn(window, "fldJob", "200");
    Press(Qt::Key_Tab);
    // A second editor plays the colleague and takes the same two costs while the window already
    // shows them.
    TMInvoiceEdit theirs;
    ASSERT_TRUE(theirs.Open(QStringLiteral("12"), {}));
    ASSERT_TRUE(theirs.TakeJob(QStringLiteral("200")));
    ASSERT_TRUE(theirs.Save());
    User.Expect("A TM invoice for customer 12 and job 200 has been entered but not processed.");
    Click(window, "btnSave");
    ASSERT_TRUE(TMRun().Process());
    // This cost is new and unbilled. Taking the billed lines off must not pull it in, so the grid
    // ends with 0 rows.
    EXPECT_TRUE((JobCostBooks<WindowTest>::Post("100", "O", "ACME", "3", 70_usd)));
    auto& lines = Find<EntryGrid>(window, "gridLines");
    EXPECT_EQ(lines.RowCount(), 2);
    User.Expect("Take these lines off the invoice?", AnswerYes);
    User.Expect("A TM invoice must include costs to bill.");
    Click(window, "btnSave");
    EXPECT_EQ(lines.RowCount(), 0);
}

TEST_F(TMInvoiceWindowTest, AnItemTakesThePriceOfACorrectedVendor) {
    clsTMCatalog item;
    ASSERT_TRUE(item.Read("=", "HEART", "100"));
    // Saving under another key adds a record: ACME 100 at 90.00 is still found after HEART 101 was
    // saved from the same object.
    item.Vendor = "ACME";
    item.UnitCost = 90_usd;
    ASSERT_TRUE(item.Save());
    item.Vendor = "HEART";
    item.ItemNo = "101";
    item.UnitCost = 70_usd;
    ASSERT_TRUE(item.Save());
    frmTMInvoice& window = OpenWindow<frmTMInvoice>();
    const auto keys = [](std::initializer_list<const char*> texts) {
        for (const char* text : texts) {
            Type(text);
            Press(Qt::Key_Tab);
        }
    };
    TypeIn(window, "fldCustomer", "12");
    // An empty text just presses Tab, here past customer and invoice number to the job.
    keys({"", "", "200"});
    // The due date is typed first, so that the invoice date entered after it could overwrite it
    // and must not.
    TypeIn(window, "fldDue", "050110");
    TypeIn(window, "fldDate", "031010");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldDue"), u"05/01/2010") << "typed";
    window.Body().Tabs()->setCurrentIndex(1);
    auto& items = Find<EntryGrid>(window, "gridItems");
    Click(window, "gridItems");
    items.GoToNewRow();
    keys({"HEART", "100", "", "2", ""});
    const auto correct = [&](const char* vendor) {
        items.GoTo(*items.FindColumn("Vendor"), 0);
        Settle();
        keys({vendor});
    };
    // The row keeps its quantity of 2 and takes ACME's price for the same number, 90.00 in place
    // of 100.00.
    correct("ACME");
    EXPECT_EQ(GridRow(items, 0), "ACME|   100|E|Scissor lift|$90.00|2.00|$180.00|U");
    keys({"100"});
    correct("HEART");
    keys({"101"});
    correct("ACME");          // who has no such item
    Click(window, "fldFrom"); // passing it asks nothing
    Press(Qt::Key_Tab);
    items.GoTo(*items.FindColumn("Item No"), 0);
    Settle();
    // The pair ACME 101 raised no message when the vendor was left. It does now that the cursor
    // leaves the item number.
    User.Expect("Item does not exist in catalog.");
    Press(Qt::Key_Down);
    keys({"100"});
    EXPECT_TRUE(items.CommitRow());
    EXPECT_EQ(GridRow(items, 0), "ACME|   100|E|Scissor lift|$90.00|2.00|$180.00|U");
}

TEST_F(TMInvoiceWindowTest, AfterAnItemWasChosenItsQuantityIsTyped) {
    frmTMInvoice& window = OpenWindow<frmTMInvoice>();
    TypeIn(window, "fldCustomer", "12");
    for (const char* text : {"", "", "200"}) {
        Type(text);
        Press(Qt::Key_Tab);
    }
    window.Body().Tabs()->setCurrentIndex(1);
    auto& items = Find<EntryGrid>(window, "gridItems");
    Click(window, "gridItems");
    items.GoToNewRow();
    Type("HEART");
    Press(Qt::Key_Tab);
    // F2 opens the list of items and Return takes the chosen one. The 3 typed next lands in the
    // quantity, past the description.
    Press(Qt::Key_F2);
    Press(Qt::Key_Down);
    Press(Qt::Key_Return);
    Type("3");
    Press(Qt::Key_Tab);
    EXPECT_EQ(GridRow(items, 0), "HEART|   100|E|Scissor lift|$100.00|3.00|$300.00|U");
}

TEST_F(TMInvoiceWindowTest, ACatalogItemNeverTakesThePlaceOfAnother) {
    CommandOf(QStringLiteral("mnuTMCatalog"))();
    Settle();
    Window& window = *OpenWindows().last();
    auto& items = Find<EntryGrid>(window, "gridItems");
    const auto enter = [&items](const char* vendor, const char* number) {
        items.GoToNewRow();
        for (const char* cell : {vendor, number, "E", "Crane"}) {
            Type(QLatin1String(cell));
            Press(Qt::Key_Tab);
        }
    };
    GridColumn& vendor = *items.FindColumn(QStringLiteral("Vendor"));
    enter("ACME", "100");
    items.GoTo(vendor);
    // ACME 100 is free, but with HEART as its vendor the row would get the key of the fixture's
    // item. After the message the cursor is in the item number, so typing 101 makes it HEART 101.
    Type("HEART");
    const QString taken = QStringLiteral("This item number already exists on file.");
    User.Expect(taken);
    Press(Qt::Key_Up);
    EXPECT_EQ(Focus()->objectName(), u"gridItems");
    Type("101");
    Press(Qt::Key_Up);
    EXPECT_EQ(items.RowCount(), 2);
    items.GoTo(*items.FindColumn(QStringLiteral("Item No")), 1); // on file now
    Type("100");
    User.Expect(taken); // when the cell is left
    Press(Qt::Key_Up);
    Press(Qt::Key_Escape);
    Press(Qt::Key_Escape);
    // ACME 100 is free again, since the row first entered under it ended as HEART 101.
    enter("ACME", "100");
    items.CommitRow();
    items.GoTo(vendor, 0);
    Type("HEART");
    User.Expect(taken);
    Press(Qt::Key_Down);
    Press(Qt::Key_Escape);
    Click(window, "btnSave");
    clsTMCatalog item;
    // HEART 100, HEART 101 and ACME 100: none of the refused changes has replaced or added a
    // record.
    EXPECT_EQ(item.RecordCount(), 3);

    GridColumn& unit = *items.FindColumn(QStringLiteral("Unit Desc."));
    // Units are stored in capitals, and the beginning "ho" is completed to HOUR. Row 0 is the
    // first record on file, which MoveFirst() reads.
    for (const auto& [typed, stored] : {std::pair{"day", "DAY"}, {"lnft", "LNFT"}, {"ho", "HOUR"}}) {
        items.GoTo(unit, 0);
        Type(QLatin1String(typed));
        Press(Qt::Key_Tab);
        Click(window, "btnSave");
        EXPECT_TRUE(item.MoveFirst() && item.UnitDescription() == QLatin1String(stored)) << typed;
    }
}

TEST_F(TMInvoiceWindowTest, PaidInvoicesAreRemovedOnlyWhenTheUserSaysSo) {
    for (const char* number : {"1", "2"}) {
        clsTMInvoice billed;
        billed.AddNew();
        billed.Customer = "12";
        billed.Invoice = number;
        billed.InvoiceDate = QDate(2010, 3, 10);
        billed.Processed = "1";
        ASSERT_TRUE(billed.Save());
        clsARInvoice invoice;
        Begin(invoice, qPrintable(billed.ReceivablesNumber()), clsARInvoice::ProcessedCopy);
        invoice.Paid = true;
        ASSERT_TRUE(invoice.Save());
        clsARReceipt receipt;
        ASSERT_TRUE(receipt.Read("=", Pay(invoice, invoice.Amount())));
        // Invoice 1 is paid on March 31 and invoice 2 on March 12, both after their date of March
        // 10. The question has to name the latest of these days, not that of the last invoice.
        receipt.DepositDate = QDate(2010, 3, *number == '1' ? 31 : 12);
        ASSERT_TRUE(receipt.Save());
    }
    CommandOf(QStringLiteral("mnuRemoveTM"))();
    Settle();
    Window& window = *OpenWindows().last();
    Picture(window, "tm-remove");
    const auto remove = [&] {
        WhenOpens<frmOverride>([](frmOverride& manager) { manager.Done(); });
        Click(window, "btnRemove");
    };
    {
        // While this object lives, it meets the question in place of User and notes its text. Both
        // invoices are still there afterwards: removing them takes a plain yes.
        const Hurried enter;
        remove();
        ASSERT_EQ(enter.Asked.size(), 1);
        EXPECT_TRUE(enter.Asked[0].contains(u"The latest was dated or paid on 03/31/2010."))
            << qPrintable(enter.Asked[0]);
    }
    EXPECT_EQ(clsTMInvoice().RecordCount(), 2);
    User.Expect("Remove 2 paid T&M invoices for good?", AnswerYes);
    User.Expect("2 TM invoices were successfully removed.");
    remove();
    EXPECT_EQ(clsTMInvoice().RecordCount(), 0);
}
