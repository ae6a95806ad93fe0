#include "Reports.h"
#include "TwoUsers.h"
#include "Windows.h"
#include "ap/APInvoiceRun.h"
#include "ap/APOrderInvoice.h"
#include "ap/Payables.h"
#include "gl/clsGLAccount.h"
#include "jc/JobCost.h"
#include "po/clsPOCatalog.h"
#include "po/clsPOPending.h"
#include "po/clsPORemaining.h"
#include "po/clsPORemarks.h"
#include "po/windows/frmPOAddNewItems.h"
#include "po/windows/frmPOAddVarcode.h"
#include "po/windows/frmPONewDivision.h"
#include "po/windows/frmPOPendings.h"
#include "po/windows/frmPOPick.h"
#include "po/windows/frmPOPickItems.h"
#include "po/windows/frmPOProcess.h"
#include "shell/windows/frmOverride.h"

namespace {

class PurchaseOrderEntryTest : public PayablesBooks<JobCostBooks<WindowTest>> {
protected:
    PurchaseOrderEntryTest() {
        clsJCJob job;
        job.AddNew();
        job.Job = "120";
        job.Name = "Harper Kitchen";
        job.Address1 = "39 Westgate Place";
        job.City = "Springfield";
        job.Account = 50100;
        job.SalesTaxRate = 8;
        EXPECT_TRUE(job.Save());
        AddCategory("10", "Framing Materials", "120");
        clsJCCategory category;
        EXPECT_TRUE(category.Read("=", "120", "10"));
        category.Budget = 5000_usd;
        category.Actual = 1000_usd;
        EXPECT_TRUE(category.Save());
        for (const auto& [number, side] : {std::pair(20100, "C"), {50100, "D"}}) {
            clsGLAccount account;
            account.AddNew();
            account.Account = number;
            account.Name = "Materials";
            account.AccountType = "P";
            account.NormalBalance = side;
            EXPECT_TRUE(account.Save());
        }
        ControlInfo().APAccount = 20100;
        ControlInfo().Save();
        clsAPVendor vendor;
        EXPECT_TRUE(vendor.Read("=", "ACE"));
        vendor.Name = "Ace Lumber";
        vendor.Address1 = "12 Mill Road";
        vendor.DiscountRate = 2;
        vendor.DaysForDiscount = 10;
        vendor.DaysForPayment = 30;
        EXPECT_TRUE(vendor.Save());
        clsPOCatalogDivisions division;
        division.AddNew();
        division.Division = "1";
        division.Name = "Lumber";
        EXPECT_TRUE(division.Save());
        AddItem("STUD", "Stud 2x4x8", 26_usd, 25_usd);
        AddItem("BEAM", "Laminated beam", 100_usd, 0_usd);
        QApplication::setKeyboardInputInterval(0); // each letter chooses anew from a list
        Window = &OpenWindow<frmPOPendings>();
        Settle();
    }
    static void AddItem(const char* code, const char* name, Money catalog, Money vendor,
                        const char* division = "1") {
        clsPOMasterCatalog item;
        item.AddNew();
        item.Division = division;
        item.ItemCode = code;
        item.Name = name;
        item.UnitPrice = catalog;
        EXPECT_TRUE(item.Save());
        if (vendor.IsZero()) return;
        clsPOVendorPrices price;
        price.AddNew();
        price.Division = division;
        price.Vendor = "ACE";
        price.Region = NoRegion;
        price.ItemCode = code;
        price.OrderingUnitCost = vendor;
        EXPECT_TRUE(price.Save());
    }
    static void Keys(std::initializer_list<const char*> texts) {
        for (const char* text : texts) {
            Type(QString::fromLatin1(text));
            Press(Qt::Key_Tab);
        }
    }
    // Number, vendor, type, budget box, job, category, class
    void EnterHeader(const char* number = "7") {
        Keys({number, "ACE", "", "", "120", "10"});
        Type("M");
    }
    void Turn(int page) { // with the keys
        const QTabWidget& tabs = *Window->Body().Tabs();
        for (int steps = page - tabs.currentIndex(); steps != 0; steps += steps > 0 ? -1 : 1)
            Press(steps > 0 ? Qt::Key_PageDown : Qt::Key_PageUp, Qt::ControlModifier);
    }
    QString Text(const char* name) { return Shown(*Window, name); }
    QString Row(int row) { return GridRow(Find<EntryGrid>(*Window, "gridPO"), row); }

    // Revision, status and amounts of the order, and what the job has committed
    static QString State() {
        clsPOPending order;
        EXPECT_TRUE(order.Read("=", "7"));
        clsPORemaining remaining;
        remaining.Read("=", "120", "10");
        const clsPORevisions& totals = order.PORevision();
        return QStringLiteral("%1 %2 %3 %4 %5")
            .arg(QString::number(order.Revision()), order.Status(), totals.NetAmount().ToText({}),
                 totals.PreviousNet().ToText({}), remaining.ActualIssued().ToText({}));
    }
    void Issue() {
        auto& process = OpenWindow<frmPOProcess>();
        Find<QRadioButton>(process, "optAction1").click(); // without the forms
        Click(process, "btnProcess");
        Click(process, "btnCancel");
    }
    void Bill(const char* number, double quantity, Money amount, int ordered = 1, Money price = 25_usd) {
        clsAPInvoice invoice;
        invoice.AddNew();
        invoice.Vendor = "ACE";
        invoice.Invoice = number;
        invoice.PO = "7";
        invoice.Operation = "0";
        invoice.InvoiceDate = QDate(2010, 9, 14);
        invoice.Gross = amount;
        clsAPLine& line = invoice.Lines.Add();
        line.Line = 1;
        line.Account = 50100;
        line.Job = "120";
        line.Category = "10";
        line.Class = "M";
        line.Amount = amount;
        line.LineNo = ordered;
        line.LineQuantity = quantity;
        line.LineUnitCost = price;
        invoice.SaveWhole();
        APInvoiceRun run;
        run.Date = QDate(2010, 9, 15);
        EXPECT_TRUE(run.Process());
    }

    frmPOPendings* Window;
    ReportTray Tray;
};

} // namespace

TEST_F(PurchaseOrderEntryTest, AnOrderIsEnteredIssuedRevisedAndInvoicedToTheEnd) {
    EnterHeader();
    EXPECT_EQ(Text("fldShippingAddress1") + Text("fldOrderAddress1"), u"39 Westgate Place12 Mill Road");
    EXPECT_EQ(Text("fldTerms"), u"2% 10 Days,  Net 30 Days");
    TypeIn(*Window, "fldDelivery", "092810");
    Picture(*Window, "general");
    Turn(1);
    Keys({"1", "STUD", "", "", "10", "", "", "", "", "", "", "", ""});
    EXPECT_EQ(Row(0), u"     1|STUD|Stud 2x4x8|    10|10.00000|EACH|$25.00|$250.00|0.00000||$0.00||");
    Keys({"1", "BEAM", "", "", "3"});
    Picture(*Window, "lines");
    Turn(2);
    EXPECT_EQ(Text("txtGross"), u"$550.00");
    EXPECT_EQ(Text("fldTax"), u"$44.00");
    TypeIn(*Window, "fldFreightRate", "2");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Text("fldFreight"), u"$11.00");
    EXPECT_EQ(Text("txtPONet"), u"$605.00");
    EXPECT_EQ(Text("fldDiscountRate") + Text("fldDiscount"), u"2.00%$12.10");
    Picture(*Window, "totals");
    Click(*Window, "btnSave");
    EXPECT_EQ(State(), "0 0 605.00 0.00 0.00");

    EXPECT_TRUE(Find(*Window, "fldDelivery").isVisible());
    Issue();
    EXPECT_EQ(State(), "0 2 605.00 0.00 605.00");
    WhenOpens<frmPOPick>([](frmPOPick& pick) {
        Picture(pick, "pick");
        Press(Qt::Key_Return);
    });
    BringForward(Window);
    Click(*Window, "fldNumber");
    Press(Qt::Key_F2);
    EXPECT_EQ(Text("txtStatus") + Text("chkOverrun") + Text("fldDelivery"), u"IssuedNo09/28/2010");
    EXPECT_FALSE(Find(*Window, "btnSave").isEnabled());
    Picture(*Window, "issued");
    Turn(1);
    Keys({"", "", "", "", "12", ""});
    Click(*Window, "btnSave");
    EXPECT_EQ(State(), "1 1 660.00 605.00 605.00");

    Issue();
    EXPECT_EQ(State(), "1 2 660.00 605.00 660.00");
    Bill("A1", 6, 165_usd);
    Bill("A2", 3, 330_usd, 2);
    EXPECT_EQ(State(), "1 3 660.00 605.00 660.00");
    Bill("A3", 6, 165_usd);
    EXPECT_EQ(State(), "1 4 660.00 605.00 660.00");
}

// An invoice may come in before a revision was issued.
TEST_F(PurchaseOrderEntryTest, ARevisionThatWasInvoicedStillWaitsForItsIssue) {
    EnterHeader();
    Turn(1);
    Keys({"1", "STUD", "", "", "10", ""});
    Click(*Window, "btnSave");
    Issue();
    const auto order = [&](const char* quantity) {
        BringForward(Window);
        TypeIn(*Window, "fldNumber", "7");
        Press(Qt::Key_Tab);
        Turn(1);
        Keys({"", "", "", "", quantity, ""});
        Click(*Window, "btnSave");
    };
    order("12");
    Bill("A1", 4, 108_usd);
    EXPECT_EQ(State(), "1 3 324.00 270.00 270.00");
    const CodeList waiting = ListOf(Codes::PurchaseOrders, {.WhatPO = 1});
    ASSERT_EQ(waiting.size(), 1);
    order("14");
    EXPECT_EQ(State(), "1 1 378.00 270.00 270.00") << "still the same revision";
    Bill("A2", 4, 108_usd);
    Issue();
    EXPECT_EQ(State(), "1 3 378.00 270.00 378.00");
}

TEST_F(PurchaseOrderEntryTest, WhatIsBilledAndWhatIsOpenAddUpToWhatWasCommitted) {
    EnterHeader();
    Turn(1);
    Keys({"1", "STUD", "", "", "1", "", "25.01", ""});
    Click(*Window, "btnSave");
    Issue();
    EXPECT_EQ(State(), "0 2 27.01 0.00 27.01");
    Bill("A1", 0.5, 13.51_usd, 1, 25.01_usd);
    EXPECT_EQ(State(), "0 3 27.01 0.00 27.01");
}

TEST_F(PurchaseOrderEntryTest, TheUnitCostIsThatOfTheAmount) {
    EnterHeader();
    Turn(1);
    const auto amounts = [this](int row) { return Row(row).split(u'|').sliced(4, 4).join(u' '); };
    Keys({"1", "STUD", "", "", "10", "", "", "240", "", "", "", "", ""});
    EXPECT_EQ(amounts(0), u"10.00000 EACH $24.00 $240.00");
    Keys({"1", "BEAM", "", "", "3", "", "", "500", "", "", "", "", ""});
    EXPECT_EQ(amounts(1), u"3.00000 EACH $166.67 $500.00");
    Keys({"1", "STUD", "", "", "", "", "0", "30", "", "", "", "", ""});
    EXPECT_EQ(amounts(2), u"0.00000 EACH $0.00 $30.00");
    User.Expect("$1,000,000,000.00 is too much");
    Keys({"1", "BEAM", "", "", "10000000"});
    Press(Qt::Key_Escape);
    Press(Qt::Key_Escape);
    Press(Qt::Key_Home);
    User.Expect("Cannot save line detail without Division or Item Code.");
    Keys({"", "", "Delivery", "", "1", "", "12"});
    Click(*Window, "btnSave");
    EXPECT_EQ(Find<EntryGrid>(*Window, "gridPO").currentIndex(),
              Find<EntryGrid>(*Window, "gridPO").model()->index(3, 0));
    User.Expect("Delete this row?", AnswerYes);
    Press(Qt::Key_Delete, Qt::ControlModifier);
    Click(*Window, "btnSave");
    Issue();

    Bill("A1", 4, 144_usd, 1, 36_usd);
    TypeIn(*Window, "fldNumber", "7");
    Press(Qt::Key_Tab);
    Turn(1);
    EXPECT_EQ(amounts(0), u"10.00000 EACH $24.00 $240.00") << "not that of the invoice";
    User.Expect("This line can't be deleted:"); // and no question before
    Press(Qt::Key_Delete, Qt::ControlModifier);
    Keys({"", "", "", "", "20", ""});
    EXPECT_EQ(amounts(0), u"20.00000 EACH $24.00 $480.00");
    Press(Qt::Key_Down);
    Press(Qt::Key_Home);
    Keys({"", "", "", "", "6", ""});
    EXPECT_EQ(amounts(1), u"6.00000 EACH $166.67 $1,000.00");
    Click(*Window, "btnSave");
    EXPECT_EQ(APOrderInvoice(QStringLiteral("7")).Items[0].Amount, 576_usd) << "16 at the latest price";
}

TEST_F(PurchaseOrderEntryTest, OnlyAnotherItemBringsItsNameAndPrice) {
    EnterHeader();
    Turn(1);
    const auto line = [this] { return Row(0).split(u'|').sliced(1, 7).join(u' '); };
    Keys({"1", "STUD", "Treated studs", "", "10", "", "27", "", "", "", "", "", ""});
    Press(Qt::Key_Up);
    Press(Qt::Key_Home);
    Keys({"1", "STUD", ""});
    EXPECT_EQ(line(), u"STUD Treated studs     10 10.00000 EACH $27.00 $270.00");
    Press(Qt::Key_Home);
    Keys({"", "BEAM"});
    EXPECT_EQ(line(), u"BEAM Laminated beam     10 10.00000 EACH $100.00 $1,000.00");
}

TEST_F(PurchaseOrderEntryTest, ALinesDivisionAndItemAreCorrectedOneAfterTheOther) {
    clsPOCatalogDivisions division;
    division.AddNew();
    division.Division = "2";
    division.Name = "Trim";
    ASSERT_TRUE(division.Save());
    AddItem("DOOR", "Door", 90_usd, 0_usd, "2");
    EnterHeader();
    Turn(1);
    Keys({"1", "STUD", "", "", "10"});
    Press(Qt::Key_Home);
    Keys({"2", "DOOR"});
    EXPECT_TRUE(Row(0).startsWith(u"     2|DOOR|Door|    10|10.00000|EACH|$90.00|$900.00|"));
    Press(Qt::Key_Home);
    Keys({"1"}); // and its item is forgotten
    WhenOpens<frmPOAddNewItems>([](frmPOAddNewItems&) { Press(Qt::Key_Escape); });
    Press(Qt::Key_Down);
    auto& lines = Find<EntryGrid>(*Window, "gridPO");
    EXPECT_EQ(lines.currentIndex(), lines.model()->index(0, 1));
}

TEST_F(PurchaseOrderEntryTest, LinesGoAlongWithACorrectedCategoryWhenTheUserSaysSo) {
    AddCategory("15", "Trim", "120");
    AddCategory("16", "Doors", "120");
    EnterHeader();
    Turn(1);
    Keys({"1", "STUD", "", "", "10", "", "", "", "", "", "", "", ""});
    Keys({"1", "STUD", "", "16", "1", "", "", "", "", "", "", "", ""});
    Keys({"1", "BEAM", "", "10", "2"}); // not stored yet
    const auto correct = [this](const char* category) {
        Turn(0);
        TypeIn(*Window, "fldCategory", category);
        Press(Qt::Key_Tab);
        QStringList categories;
        for (int row = 0; row < 3; ++row) categories << Row(row).split(u'|')[3].trimmed();
        return categories.join(u' ');
    };
    User.Expect("Change the lines in category 10", AnswerNo);
    EXPECT_EQ(correct("15"), u"10 16 10");
    EXPECT_EQ(correct("10"), u"10 16 10") << "nothing stands in the former one";
    User.Expect("to category 15 too?", AnswerYes);
    EXPECT_EQ(correct("15"), u"15 16 15");
    Click(*Window, "chkOverrun");
    Click(*Window, "btnSave");
    clsPOPendingLine line;
    ASSERT_TRUE(line.Read("=", "7", 3));
    EXPECT_EQ(line.Category().trimmed(), "15");
}

TEST_F(PurchaseOrderEntryTest, WhatAJobHasBroughtFollowsItsCorrectionUnlessItWasTyped) {
    clsJCJob job;
    ASSERT_TRUE(job.Read("=", "200"));
    AddCategory("10", "Framing Materials");
    job.Address1 = "4 Hill Street";
    job.City = "Salem";
    job.SalesTaxRate = 6;
    ASSERT_TRUE(job.Save());
    EnterHeader();
    const auto brought = [&](const char* number) {
        Turn(0);
        TypeIn(*Window, "fldJob", number);
        Press(Qt::Key_Tab);
        return QStringList{Text("fldShippingAddress1"), Text("fldShippingCity"), Text("fldAccount"),
                           Text("fldTaxRate")}
            .join(u'|');
    };
    EXPECT_EQ(brought("200"), u"4 Hill Street|Salem|52000|6.0000%");
    TypeIn(*Window, "fldShippingCity", "Keizer");
    TypeIn(*Window, "fldAccount", "20100");
    Turn(2);
    TypeIn(*Window, "fldTaxRate", "7");
    EXPECT_EQ(brought("120"), u"4 Hill Street|Keizer|20100|7.0000%");
}

TEST_F(PurchaseOrderEntryTest, FreightTypedAsAnAmountStays) {
    EnterHeader();
    const auto add = [this](const char* amount) {
        Turn(1);
        auto& lines = Find<EntryGrid>(*Window, "gridPO");
        lines.GoToNewRow();
        Settle();
        Keys({"1", "BEAM", "", "", "", "", "", amount, ""});
        Turn(2);
        return QStringList{Text("fldTax"), Text("fldFreightRate"), Text("fldFreight"), Text("txtNet")}.join(
            u' ');
    };
    add("1000");
    TypeIn(*Window, "fldFreight", "100");
    Press(Qt::Key_Tab);
    EXPECT_EQ(add("1000"), u"$160.00 5.00% $100.00 $2,260.00");
    Click(*Window, "btnSave");
    Keys({"7"});
    EXPECT_EQ(add("500"), u"$200.00 4.00% $100.00 $2,800.00");
    TypeIn(*Window, "fldFreightRate", "2");
    Press(Qt::Key_Tab);
    EXPECT_EQ(add("500"), u"$240.00 2.00% $60.00 $3,300.00");
}

TEST_F(PurchaseOrderEntryTest, FreightOfFreeGoodsNeedsALineOfItsOwn) {
    EnterHeader();
    Turn(1);
    auto& lines = Find<EntryGrid>(*Window, "gridPO");
    lines.GoToNewRow();
    Settle();
    Keys({"1", "BEAM", "", "", "", "", "", "0", ""});
    Turn(2);
    TypeIn(*Window, "fldFreight", "95");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Text("fldFreight") + Text("txtNet"), u"$0.00$0.00");
    const auto price = [&](const char* amount) {
        Turn(1);
        lines.GoTo(*lines.FindColumn("Extended Cost"), 0);
        Type(QString::fromLatin1(amount));
        Turn(2);
    };
    price("100");
    TypeIn(*Window, "fldFreight", "95");
    price("0");
    User.Expect("Please enter the freight as a line of its own.");
    Click(*Window, "btnSave");
    Turn(2);
    EXPECT_EQ(Text("fldFreight") + Text("txtNet"), u"$0.00$0.00");
}

TEST_F(PurchaseOrderEntryTest, CodesThatAreNotOnFileAreAddedOnTheSpot) {
    EnterHeader();
    Turn(1);
    User.Expect("A Division must have a Name.");
    WhenOpens<frmPONewDivision>([](frmPONewDivision& add) {
        Click(add, "btnAdd");
        Type("Roofing");
        Picture(add, "newdivision");
        Click(add, "btnAdd");
    });
    Keys({"2"});
    User.Expect("Null description or unit cost.");
    WhenOpens<frmPOAddNewItems>([](frmPOAddNewItems& add) {
        Keys({"Shingles"});
        Click(add, "btnAdd");
        Keys({"125"});
        TypeIn(add, "fldUnitCost", "12.5"); // corrected
        Keys({"", "", "", "10", ""});
        Picture(add, "newitem");
        EXPECT_EQ(Shown(add, "fldVendorCost") + Shown(add, "fldVendorUnit"), u"$12.50EACH");
        Click(add, "btnAdd");
    });
    Keys({"SHING"});
    User.Expect("Category not on file.");
    Keys({"", "99"});
    Press(Qt::Key_Escape);
    Keys({"", "4", "", "", "", "", "", "30"});
    WhenOpens<frmPOAddVarcode>([](frmPOAddVarcode& add) {
        Type("Hail damage");
        Picture(add, "newreason");
        Press(Qt::Key_Return);
    });
    Keys({"HAIL", ""});
    EXPECT_EQ(Row(0), u"     2|SHING|Shingles|    10|4.00000|EACH|$12.50|$50.00|0.00000||$30.00|HAIL|");
    EXPECT_FALSE(clsPORemarks().Read("=", clsPORemarks::VarianceReason, "HAIL"));
    Click(*Window, "btnSave");
    EXPECT_TRUE(clsPORemarks().Read("=", clsPORemarks::VarianceReason, "HAIL"));
}

TEST_F(PurchaseOrderEntryTest, TheVendorBringsTheClassUnlessAnotherWasChosen) {
    clsAPVendor vendor;
    vendor.AddNew();
    vendor.Vendor = "FRAMER";
    vendor.Subcontractor(true);
    ASSERT_TRUE(vendor.Save());
    const QString material = CostClassName("M"), subcontract = CostClassName("S"),
                  equipment = CostClassName("E");
    const auto correct = [this](const char* code) {
        User.Expect("A new vendor code has been entered.", AnswerYes);
        TypeIn(*Window, "fldVendor", QString::fromLatin1(code));
        Press(Qt::Key_Tab);
        return Text("cboClass");
    };
    Keys({"7", "ACE"});
    EXPECT_EQ(Text("cboClass"), material);
    EXPECT_EQ(correct("FRAMER"), subcontract);
    EXPECT_EQ(correct("ACE"), material);
    Find(*Window, "cboClass").setFocus();
    Type("E");
    EXPECT_EQ(correct("FRAMER"), equipment);
}

TEST_F(PurchaseOrderEntryTest, ANewItemIsAddedAsItsLineHasIt) {
    EnterHeader();
    Turn(1);
    Keys({"1", "", "Shingles", "10", "4", "BDL", "12.50"});
    Press(Qt::Key_Home);
    Press(Qt::Key_Tab);
    WhenOpens<frmPOAddNewItems>([](frmPOAddNewItems& add) {
        Picture(add, "newitem-proposed");
        Press(Qt::Key_Return);
    });
    Keys({"SHING"});
    EXPECT_TRUE(Row(0).startsWith(u"     1|SHING|Shingles|    10|4.00000|BDL|$12.50|$50.00|"))
        << qPrintable(Row(0));
    clsPOMasterCatalog item;
    ASSERT_TRUE(item.Read("=", "1", "SHING"));
    EXPECT_EQ(item.Category(), u"    10");
    Press(Qt::Key_Home);
    Press(Qt::Key_Tab);
    WhenOpens<frmPOAddNewItems>([](frmPOAddNewItems& add) { // of another item the line tells nothing
        EXPECT_EQ(Shown(add, "fldDescription"), u"");
        Press(Qt::Key_Escape);
    });
    Keys({"NAIL"});
}

TEST_F(PurchaseOrderEntryTest, ANewItemHasThePricesOfItsBoxAndOfItsPiece) {
    EnterHeader();
    Turn(1);
    WhenOpens<frmPOAddNewItems>([](frmPOAddNewItems& add) {
        Keys({"Carriage bolt", "2", "", "", "", "", "", "24", "BOX"});
        Picture(add, "newbox");
        Click(add, "btnAdd");
    });
    Keys({"1", "BOLT", "", "", "3", ""});
    EXPECT_TRUE(Row(0).contains(u"|3.00000|BOX|$24.00|$72.00|")) << qPrintable(Row(0));
    clsPOVendorPrices price;
    ASSERT_TRUE(price.Read("=", "1", "ACE", NoRegion, "BOLT"));
    price.SetPricingCost(2.10_usd);
    EXPECT_EQ(price.OrderingUnitCost(), 25.20_usd);

    Find<EntryGrid>(*Window, "gridPO").GoToNewRow();
    WhenOpens<frmPOAddNewItems>([](frmPOAddNewItems& add) { // the mouse passes the piece's unit over
        Keys({"Nut"});
        Type("2");
        TypeIn(add, "fldVendorCost", "24");
        Keys({"", "BOX"});
        Click(add, "btnAdd");
    });
    Keys({"1", "NUT"});
    ASSERT_TRUE(price.Read("=", "1", "ACE", NoRegion, "NUT"));
    EXPECT_EQ(price.PricingUnitCost().ToText() + price.PricingUnit(), u"$2.00EACH");
}

TEST_F(PurchaseOrderEntryTest, LinesWithoutACategoryAreSavedOnlyWhenTheUserSaysSo) {
    Keys({"7", "ACE", "", "", "120", ""});
    Type("M");
    Turn(1);
    Keys({"1", "STUD", "", "", "10", ""});
    const QString question = QStringLiteral("Save lines without a category?\nNo job is charged for them.");
    User.Expect(question, AnswerNo);
    Click(*Window, "btnSave");
    Keys({"10"}); // where the answer leads
    Click(*Window, "btnSave");
    clsPOPendingLine line;
    ASSERT_TRUE(line.Read("=", "7", 1));
    EXPECT_EQ(line.Category().trimmed(), "10");

    clsJCJob bare;
    bare.AddNew();
    bare.Job = "300";
    bare.Account = 50100;
    ASSERT_TRUE(bare.Save());
    for (const char* job : {"120", "300"}) { // the other one has no categories
        Keys({"8", "ACE", "", "", job, ""});
        Type("M");
        if (qstrcmp(job, "120") == 0) User.Expect(question, AnswerYes);
        Turn(1);
        Keys({"1", "STUD", "", "", "10", ""});
        Click(*Window, "btnSave");
        ASSERT_TRUE(clsPOPending().Delete("8")) << job;
    }
}

TEST_F(PurchaseOrderEntryTest, AChangeMayBeRefusedGivenUpOrDeleted) {
    EnterHeader();
    Turn(1);
    Keys({"1", "BEAM", "", "", "40", ""});
    User.Expect("over budget: 10 Framing Materials"); // 4,320.00 of 4,000.00
    Click(*Window, "btnSave");
    EXPECT_FALSE(clsPOPending().Read("=", "7"));
    EXPECT_EQ(Window->focusWidget()->objectName(), u"chkOverrun");
    Press(Qt::Key_Space);
    Click(*Window, "btnSave");
    EXPECT_TRUE(clsPOPending().Read("=", "7"));
    Keys({"7"});
    User.Expect("A new vendor code has been entered", AnswerNo);
    Keys({"BOB"});
    EXPECT_EQ(Text("fldVendor") + Text("fldOrderAddress1"), u"ACE12 Mill Road");
    User.Expect("A new vendor code has been entered", AnswerYes);
    TypeIn(*Window, "fldVendor", "BOB");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Text("fldOrderAddress1"), QString());
    User.Expect("Delete this Pending PO?", AnswerNo);
    Click(*Window, "btnDelete");
    Click(*Window, "btnSave");
    clsPOPending order;
    ASSERT_TRUE(order.Read("=", "7"));
    order.Status = POStatuses::RevisedPending;
    ASSERT_TRUE(order.Save());
    Keys({"7"});
    User.Expect(
        "Delete purchase order 7?\nIt has been issued.  The whole order is deleted, not only its revision.",
        AnswerYes);
    Click(*Window, "btnDelete");
    EXPECT_FALSE(order.Read("=", "7"));
}

TEST_F(PurchaseOrderEntryTest, AnOrderThatIsStillThereIsNotToldAsDeleted) {
    EnterHeader();
    Turn(1);
    Keys({"1", "STUD", "", "", "10", ""});
    Click(*Window, "btnSave");
    QString status;
    SetStatusLine([&](int, const QString& text) { status = text; });
    BusyColleague bob;
    Keys({"7"});
    bob.Reports();
    User.Expect("Delete this Pending PO?", AnswerYes);
    User.Expect(InUse, AnswerCancel);
    Click(*Window, "btnDelete");
    EXPECT_TRUE(clsPOPending().Read("=", "7"));
    EXPECT_EQ(Text("fldVendor"), u"");
    EXPECT_EQ(status, u"Last purchase order was not deleted.");

    // Not even the next number can be read.
    bob.Ends();
    ControlInfo().POForceAutonumbering = true;
    ControlInfo().PONumberingBase = "S";
    ControlInfo().Save();
    Keys({"7"});
    status.clear();
    User.Expect("Delete this Pending PO?", AnswerYes, [&] { bob.StandsStill(); });
    User.Expect(InUse, AnswerCancel);
    User.Expect(InUse, AnswerCancel);
    Click(*Window, "btnDelete");
    EXPECT_EQ(status, u"Last purchase order was not deleted.");
    EXPECT_TRUE(Find(*Window, "fldNumber").isEnabled());
    bob.Ends();
    Keys({"7"});
    EXPECT_EQ(Text("fldVendor"), u"ACE");
    SetStatusLine({});
}

TEST_F(PurchaseOrderEntryTest, ItemsArePickedFromTheVendorsPricesAndASubcontractIsInPercent) {
    Keys({"7", "ACE", "", "", "120", "10"});
    Type("S");
    Turn(1);
    Keys({"1"});
    WhenOpens<frmPOSearch>([](frmPOSearch& search) {
        Type("stu*");
        Picture(search, "search");
        Press(Qt::Key_Return);
    });
    WhenOpens<frmPOPickItems>([](frmPOPickItems&) { Press(Qt::Key_F2); });
    WhenOpens<frmPOSearch>([](frmPOSearch&) {
        Press(Qt::Key_Delete);
        Press(Qt::Key_Return);
    });
    WhenOpens<frmPOPickItems>([](frmPOPickItems& pick) {
        Picture(pick, "items");
        const auto& items = Find<QTreeWidget>(pick, "gridPick");
        ASSERT_EQ(items.topLevelItemCount(), 2) << "also what the vendor has no price for";
        EXPECT_EQ(items.topLevelItem(0)->text(0) + items.topLevelItem(0)->text(2), u"BEAM");
        Type("stud");
        Press(Qt::Key_Return);
    });
    Press(Qt::Key_F2);
    EXPECT_EQ(Row(0), u"     1|STUD|Stud 2x4x8|    10|100.00000|PCT|$0.25|$25.00|||||");
    User.Expect("Cancel this entry?", AnswerYes);
    Click(*Window, "btnCancel");
    EXPECT_FALSE(clsPOPending().Read("=", "7"));

    AddItem("ROOF", "Roof", Money::FromCents(123450), 0_usd);
    Keys({"7", "ACE", "", "", "120", "10"});
    Type("S");
    Turn(1);
    Keys({"1", "ROOF", "", "", "100", ""}); // the quantity typed over
    EXPECT_EQ(Row(0), u"     1|ROOF|Roof|    10|100.00000|PCT|$12.35|$1,234.50|||||");
    User.Expect("Cancel this entry?", AnswerYes);
    Click(*Window, "btnCancel");

    const ItemSearch begins{"10*", true}, ends{"*10", true}, contains{"pipe", false};
    EXPECT_TRUE(begins.Finds("101", "") && !begins.Finds("210", ""));
    EXPECT_TRUE(ends.Finds("210", "") && !ends.Finds("101", ""));
    EXPECT_TRUE(contains.Finds("", "Copper PIPE 1/2") && !contains.Finds("PIPE", ""));
}

TEST_F(PurchaseOrderEntryTest, ASubcontractByTheUnitTakesThePriceOfOne) {
    AddItem("DRYWALL", "Drywall", 1.4_usd, 1.45_usd);
    Keys({"7", "ACE", "", "", "120", "10"});
    Type("S");
    Turn(1);
    const auto line = [this](int row) { return Row(row).split(u'|').sliced(4, 4).join(u' '); };
    Keys({"1", "DRYWALL", "", "", "8200", "SF"});
    EXPECT_EQ(line(0), u"8,200.00000 SF $1.45 $11,890.00");
    Press(Qt::Key_Backtab);
    Keys({"PCT"}); // a slip, and back
    EXPECT_EQ(line(0), u"8,200.00000 PCT $0.01 $118.90");
    Press(Qt::Key_Backtab);
    Keys({"SF", "1.3", "", "", "", "", "", ""});
    EXPECT_EQ(line(0), u"8,200.00000 SF $1.30 $10,660.00");
    Keys({"1", "DRYWALL", "", "", "", "", "90"}); // another price for each percent
    Press(Qt::Key_Backtab);
    Press(Qt::Key_Backtab);
    Keys({"LS"});
    EXPECT_EQ(line(1), u"100.00000 LS $90.00 $9,000.00");
}

TEST_F(PurchaseOrderEntryTest, TheJobNumbersItsOrders) {
    delete Window;
    ControlInfo().POForceAutonumbering = true;
    ControlInfo().PONumberingBase = "J";
    ControlInfo().PONumberSuffixingJob = "P";
    ControlInfo().POJobBasedSequencing = 1;
    ControlInfo().Save();
    Window = &OpenWindow<frmPOPendings>();
    Settle();
    Keys({"", "120"});
    EXPECT_EQ(Text("fldNumber"), u"    120001");
    EXPECT_FALSE(Find(*Window, "fldJob").isEnabled());
    EXPECT_EQ(Text("fldShippingAddress1"), u"39 Westgate Place");
    TypeIn(*Window, "fldVendor", "ACE");
    TypeIn(*Window, "fldCategory", "10");
    Press(Qt::Key_Tab);
    Type("M");
    Turn(1);
    Keys({"1", "STUD", "", "", "10", ""});
    Click(*Window, "btnSave");
    EXPECT_TRUE(clsPOPending().Read("=", "120001"));

    ControlInfo().PONumberingBase = "S";
    ControlInfo().POSystemBasedSequencing = 55;
    ControlInfo().Save();
    delete Window;
    Window = &OpenWindow<frmPOPendings>();
    Settle();
    Type("7");
    Press(Qt::Key_Escape);
    EXPECT_EQ(Text("fldNumber"), u"        55");
    Type("7");
    Press(Qt::Key_Escape);
    EXPECT_EQ(Text("fldNumber"), u"        55");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Text("txtStatus"), u"New PO");
}

TEST_F(PurchaseOrderEntryTest, LinesWithTheSameReasonsShareThemInTheVarianceWindow) {
    User.Expect("There is no Variance PO in database.");
    CommandOf(QStringLiteral("mnuPOVariance"))();
    EnterHeader();
    Turn(1);
    for (const char* amount : {"5", "7"})
        Keys({"1", "STUD", "", "", "1", "", "", "", "", "", amount, "", ""});
    Click(*Window, "btnSave");
    CommandOf(QStringLiteral("mnuPOVariance"))();
    Settle();
    QWidget& variances = *OpenWindows().last();
    auto& lines = Find<EntryGrid>(variances, "gridVariances");
    EXPECT_EQ(GridRow(lines, 0), u"         7|ACE||||$12.00");
    const auto enterReason = [this] {
        WhenOpens<frmPOAddVarcode>([](frmPOAddVarcode& add) {
            Type("Hail damage");
            Click(add, "btnAdd");
        });
        Keys({"HAIL"});
    };
    enterReason();
    Picture(variances, "variances");
    WhenOpens<frmOverride>([](frmOverride& manager) { Click(manager, "btnCancel"); });
    Click(variances, "btnSave");
    EXPECT_EQ(GridRow(lines, 0), u"         7|ACE||||$12.00") << "without his consent all stays";

    enterReason();
    WhenOpens<frmOverride>([](frmOverride& manager) { manager.Done(); });
    const qsizetype open = OpenWindows().size();
    Click(variances, "btnSave"); // and asks nothing more
    EXPECT_EQ(OpenWindows().size(), open - 1);

    QList<VarianceGroup> groups = VarianceGroups();
    ASSERT_EQ(groups.size(), 1);
    groups[0].Reason = "HAIL";
    RemarkCodes codes;
    codes.Add(clsPORemarks::VarianceReason, QStringLiteral("HAIL"), QStringLiteral("Hail damage"));
    ASSERT_TRUE(SaveVarianceCodes(groups, codes));
    for (const int number : {1, 2}) {
        clsPOPendingLine line;
        ASSERT_TRUE(line.Read("=", "7", number));
        EXPECT_EQ(line.Reason().trimmed(), "HAIL");
    }
    EXPECT_TRUE(clsPORemarks().Read("=", clsPORemarks::VarianceReason, "HAIL"));
}

TEST_F(PurchaseOrderEntryTest, AVendorOrJobThatAColleagueHasDeletedIsToldBeforeTheOrderIsSaved) {
    EnterHeader();
    Turn(1);
    Keys({"1", "STUD", "", "", "10", "", "", "", "", "", "", "", ""});
    clsAPVendor vendor;
    ASSERT_TRUE(vendor.Delete("ACE"));
    ASSERT_TRUE(clsJCJob().Delete("120"));
    for (int i = 0; i < 2; ++i) { // he may press it again
        User.Expect("Vendor not on file in AP");
        Click(*Window, "btnSave");
        EXPECT_EQ(Focus()->objectName(), u"fldVendor");
    }
    vendor.Vendor = "ACE";
    vendor.Name = "Ace Lumber";
    ASSERT_TRUE(vendor.Save());
    User.Expect("Job 120 is not on file.");
    Click(*Window, "btnSave");
    EXPECT_EQ(Focus()->objectName(), u"fldJob");
    EXPECT_FALSE(clsPOPending().Read("=", "7"));
}

TEST_F(PurchaseOrderEntryTest, AnOrderWhoseJobWasGoneBeforeItWasOpenedIsSaved) {
    EnterHeader();
    Turn(1);
    Keys({"1", "STUD", "", "", "10", ""});
    Click(*Window, "btnSave");
    ASSERT_TRUE(clsJCJob().Delete("120"));
    Keys({"7"});
    TypeIn(*Window, "fldBuyer", "Ann");
    Click(*Window, "btnSave");
    clsPOPending order;
    ASSERT_TRUE(order.Read("=", "7"));
    EXPECT_EQ(order.Buyer(), u"Ann");
}

TEST_F(PurchaseOrderEntryTest, AnOrderWhoseNumberOthersTookIsSavedUnderAnotherOne) {
    EnterHeader();
    Turn(1);
    Keys({"1", "STUD", "", "", "10", "", "", "", "", "", "", "", ""});
    BusyColleague bob;
    clsPOPending theirs;
    theirs.AddNew();
    theirs.Number = "7";
    theirs.Vendor = "BOB";
    theirs.Status = POStatuses::Pending;
    bob.Reports();
    User.Expect(InUse, AnswerRetry, [&] {
        bob.Ends();
        ASSERT_TRUE(theirs.Save());
    });
    User.Expect("Purchase order 7 is already on file.\nEnter another number to save yours, or cancel.");
    Click(*Window, "btnSave");
    EXPECT_EQ(Focus()->objectName(), u"fldNumber");
    User.Expect("7 is already on file.\nEnter another code to save what you have typed, or cancel.");
    Click(*Window, "btnSave");
    EXPECT_EQ(Focus()->objectName(), u"fldNumber");
    Type("8");
    Press(Qt::Key_Tab);
    auto& lines = Find<EntryGrid>(*Window, "gridPO");
    lines.GoTo(*lines.FindColumn("Qty Ordered"), 0);
    Keys({"20"});
    Click(*Window, "btnSave");
    EXPECT_TRUE(theirs.Read("=", "7") && theirs.Vendor().trimmed() == u"BOB" && theirs.Lines().empty());
    clsPOPending order;
    ASSERT_TRUE(order.Read("=", "8"));
    ASSERT_EQ(order.Lines().size(), 1);
    EXPECT_EQ(order.PORevision().NetAmount(), 540_usd);
}
