/*
 * Tests the editing of a purchase order from opening to saving or deleting, judged by the rows it
 * leaves behind. Begin fills the order, lines and totals held by Edit, Save writes them, and State
 * and Committed read the stored result back. MarkIssued plays the issue, which sets the baseline
 * that later revisions are measured by. A refused save leaves Edit open, while a finished save
 * closes it, so the order is opened again for the next change. Messages are announced with
 * User.Expect before the call that shows them.
 */
#include "po/PurchaseOrderEdit.h"

#include "po/PONumbers.h"
#include "po/PurchaseOrders.h"
#include "po/clsPORemarks.h"

namespace {

class PurchaseOrderEditTest : public PurchaseOrderTest {
protected:
    // Category 100 has 4000.00 left, enough for the 605.00 that Enter orders. Category 150 has
    // only 50.00.
    PurchaseOrderEditTest() {
        SetBudget("100", 5000_usd, 1000_usd);
        AddCategory("150", "Roof");
        SetBudget("150", 50_usd, Money());
    }
    static void SetBudget(const char* number, Money budget, Money actual) {
        clsJCCategory category;
        ASSERT_TRUE(category.Read("=", "200", number));
        category.Budget = budget;
        category.Actual = actual;
        ASSERT_TRUE(category.Save());
    }
    // 10 x 25.00 and 3 x 100.00 with 8 % tax and 2 % freight: 605.00
    void Enter(const char* number = "7") { Begin(Edit, number, {{10, 25_usd}, {3, 100_usd}}, 8, 2); }
    void SetQuantity(double quantity) {
        // ExtendedCost has to change along with the quantity: 12 at 25.00 make 300.00, and 330.00
        // with tax and freight.
        Edit.Line.QuantityOrdered = quantity;
        Edit.Line.ExtendedCost = Edit.Line.UnitCost().Times(quantity);
        EXPECT_TRUE(Edit.Line.Save());
    }
    static Money Committed(const char* category = "100") {
        clsPORemaining remaining;
        // A category without a row counts as zero, so a test can't tell a missing row from an
        // emptied one.
        return remaining.Read("=", "200", category) ? remaining.ActualIssued() : Money();
    }
    // Status, revision, net and previous net, the sum of the lines' changes
    static QString State(const char* number = "7") {
        clsPOPending order;
        if (!order.Read("=", number)) return QStringLiteral("none");
        // The log repeats the order's status and revision. Comparing them here makes every test
        // that reads the State of an order notice a log that fell out of step.
        clsPONumberLog log;
        EXPECT_TRUE(log.Read("=", number));
        EXPECT_EQ(log.Status(), order.Status());
        EXPECT_EQ(log.Revision(), order.Revision());
        Money net, change;
        for (const clsPOPendingLine& line : order.Lines()) {
            net += line.NetAmount();
            change += line.AdjustedNet();
        }
        const clsPORevisions& totals = order.PORevision();
        EXPECT_EQ(net, totals.NetAmount()) << "the lines add up to the order";
        return QStringLiteral("%1 %2 %3 %4 %5")
            .arg(order.Status(), order.Revision.Text(), totals.NetAmount().ToText({}),
                 totals.PreviousNet().ToText({}), change.ToText({}));
    }

    PurchaseOrderEdit Edit;
};

TEST_F(PurchaseOrderEditTest, AnOrderGetsOneRevisionAfterItsIssue) {
    Enter();
    EXPECT_EQ(State(), "none") << "nothing is stored before the save";
    ASSERT_TRUE(Edit.Save());
    EXPECT_FALSE(Edit.IsOpen());
    EXPECT_EQ(State(), "0 0 605.00 0.00 605.00");
    MarkIssued("7");
    clsPORevisions totals;
    ASSERT_TRUE(totals.Read("=", "7", 0));
    // The 100.00 invoiced on revision 0 has to turn up in revision 1 below.
    totals.NetInvoiced = 100_usd;
    totals.Save();
    clsPOPendingLine billed;
    ASSERT_TRUE(billed.Read("=", "7", 2));
    billed.NetInvoiced = 100_usd;
    billed.Save();

    for (int time = 0; time < 2; ++time) {
        ASSERT_TRUE(Edit.Open("7"));
        ASSERT_TRUE(Edit.Line.MoveFirst());
        SetQuantity(12);
        ASSERT_TRUE(Edit.Save());
        EXPECT_EQ(State(), "1 1 660.00 605.00 55.00");
    }
    ASSERT_TRUE(totals.Read("=", "7", 1));
    EXPECT_EQ(totals.NetInvoiced(), 100_usd);
    EXPECT_EQ(Committed(), 605_usd);
}

TEST_F(PurchaseOrderEditTest, CommitmentsFollowLinesThatGoOrMove) {
    Enter();
    ASSERT_TRUE(Edit.Save());
    MarkIssued("7");
    ASSERT_TRUE(Edit.Open("7"));
    ASSERT_TRUE(Edit.Line.MoveFirst());
    ASSERT_TRUE(Edit.Line.Delete());
    ASSERT_TRUE(Edit.Save());
    EXPECT_EQ(Committed(), 330_usd);
    EXPECT_EQ(State(), "1 1 330.00 605.00 0.00");

    ASSERT_TRUE(Edit.Open("7"));
    ASSERT_TRUE(Edit.Line.MoveFirst());
    // The save takes the line out of its old category, and the issue below commits it to the new
    // one. Its whole 330.00 therefore counts as change.
    Edit.Line.Category = "999";
    Edit.Line.Save();
    ASSERT_TRUE(Edit.Save());
    EXPECT_EQ(Committed(), Money());
    EXPECT_EQ(State(), "1 1 330.00 605.00 330.00");

    MarkIssued("7");
    EXPECT_EQ(Committed("999"), 330_usd);
    ASSERT_TRUE(Edit.Open("7"));
    Edit.Order.IsComplete = true;
    ASSERT_TRUE(Edit.Save());
    EXPECT_EQ(State().left(1), "4");
    EXPECT_EQ(Committed("999"), Money());
}

TEST_F(PurchaseOrderEditTest, MoreOrderedOnABilledOrderIsTestedAndWaitsForItsIssue) {
    Enter();
    ASSERT_TRUE(Edit.Save());
    MarkIssued("7");
    // Bills a share of each line, at 0.5 for example 5 of 10 and 1.5 of 3. Release comes before
    // the changes and Commit after the save, so that the old commitment is off before the new one
    // is added.
    const auto bill = [](double share) {
        clsPOPending order;
        ASSERT_TRUE(order.Read("=", "7"));
        Release(order);
        for (clsPOPendingLine& line : order.Lines()) {
            line.QuantityInvoiced = line.QuantityOrdered() * share;
            line.NetInvoiced = line.NetAmount().Times(share);
        }
        order.IsComplete = share < 1;
        order.UpdateStatus();
        order.SaveWhole();
        Commit(order);
    };
    const auto more = [&](double quantity) {
        ASSERT_TRUE(Edit.Open("7") && Edit.Line.MoveFirst());
        SetQuantity(quantity);
        Edit.UpdateTotals();
        Edit.Missing();
    };
    bill(0.5); // and no more to come
    // The order was marked complete with half of it billed, and it stays so although 15 of 20 are
    // now open.
    more(20);
    ASSERT_TRUE(Edit.Save());
    EXPECT_EQ(State().first(3), "4 1");
    more(10);
    ASSERT_TRUE(Edit.Save());
    bill(1);
    // 1000 at 25.00 come to 27,500.00 with tax and freight, far over the budget of 5000.00.
    more(1000);
    User.Expect(QStringLiteral("categories that are over budget: 100"));
    EXPECT_FALSE(Edit.Save());
    // With 10 ordered and 10 invoiced nothing is open, so the order is complete again.
    SetQuantity(10);
    Edit.UpdateTotals();
    EXPECT_TRUE(Edit.Order.IsComplete()) << "a slip, undone";
    Edit.Close();
    // The order now comes to 880.00, of which 275.00 is new and stays out of the commitments.
    more(20);
    ASSERT_TRUE(Edit.Save());
    EXPECT_EQ(State().first(1), "1");
    EXPECT_EQ(Committed(), 605_usd) << "the issue commits what was added";
}

TEST_F(PurchaseOrderEditTest, AnOrderMovesOnlyToAJobThatHasItsCategories) {
    clsJCJob job;
    job.AddNew();
    job.Job = "201";
    ASSERT_TRUE(job.Save());
    Enter();
    // The line has no category of its own. Missing gives it the one that the order gets
    // afterwards.
    AddItem(Edit, {1, 1_usd, "each", ""});
    Edit.Order.Category = "100";
    ASSERT_EQ(Edit.Missing(), PurchaseOrderEdit::Nothing);
    ASSERT_TRUE(Edit.Line.MoveLast());
    EXPECT_EQ(Edit.Line.Category().trimmed(), "100") << "that of the order, chosen after the line";
    ASSERT_TRUE(Edit.Save());
    ASSERT_TRUE(Edit.Open("7"));
    Edit.Order.Job = "201";
    User.Expect(QStringLiteral("Job 201 has no category 100."));
    EXPECT_EQ(Edit.Missing(), PurchaseOrderEdit::Category);
    // The order itself now passes, but its lines still name 100, so the answer turns from Category
    // to Details.
    Edit.Order.Category = "";
    User.Expect(QStringLiteral("Job 201 has no category 100."));
    EXPECT_EQ(Edit.Missing(), PurchaseOrderEdit::Details);
    AddCategory("100", "Framing", "201");
    EXPECT_EQ(Edit.Missing(), PurchaseOrderEdit::Nothing);
}

TEST_F(PurchaseOrderEditTest, ASaveIsRefusedOverBudgetOrOverTheWorkOfOthers) {
    Enter();
    // With tax and freight the line comes to 110.00, more than the 50.00 of category 150.
    AddItem(Edit, {1, 100_usd, "each", "150"});
    User.Expect(QStringLiteral("categories that are over budget: 150 Roof"));
    EXPECT_FALSE(Edit.Save());
    EXPECT_TRUE(Edit.RefusedOverBudget && Edit.IsOpen());
    EXPECT_EQ(State(), "none");
    // The order's tax is 8 % of 651.65, or 52.13, while lines rounded one by one give 52.12.
    // State, called below, would notice the lost cent.
    for (int i = 0; i < 3; ++i) AddItem(Edit, {1, 0.55_usd}); // 8 % of each is 0.04, of all 0.13
    Edit.Order.OverrunBudget = true;
    ASSERT_TRUE(Edit.Save());

    ASSERT_TRUE(Edit.Open("7"));
    // Plays another user who issues the order while Edit has it open. The refused save must leave
    // the stored status 2 alone.
    MarkIssued("7");
    User.Expect(QStringLiteral("Purchase order 7 has changed since you opened it.\nPress Cancel"));
    EXPECT_FALSE(Edit.Save());
    EXPECT_TRUE(Edit.IsOpen());
    EXPECT_EQ(State().left(1), "2");
    clsPOPending().Delete("7");
    User.Expect(QStringLiteral("Purchase order 7 has been removed"));
    EXPECT_FALSE(Edit.Save());
    EXPECT_TRUE(Edit.Delete()) << "nothing is left to do";
}

TEST_F(PurchaseOrderEditTest, ANumberTakenMeanwhileIsReplacedAndWhatADeletedOrderLeftIsNotInherited) {
    clsControlInfo& information = ControlInfo();
    information.POForceAutonumbering = true;
    information.PONumberingBase = "S";
    information.POSystemBasedSequencing = 7;
    information.Save();
    // A revision left behind under a number that has no order. If the new order 8 took it over, it
    // would start with 50.00 invoiced.
    clsPORevisions left;
    left.AddNew();
    left.PoNumber = "8";
    left.NetInvoiced = 50_usd;
    ASSERT_TRUE(left.Save());

    // Automatic numbering is forced, so 55 gives way to the next number of the sequence.
    Enter("55");
    EXPECT_EQ(Edit.Order.Number().trimmed(), "7");
    Edit.Order.Remark1 = "A";
    Edit.Order.RemarkName1 = "Call before delivery";
    // Occupies 7 between the opening and the save, which then has to move on to 8.
    AddOrder("7");
    User.Expect(QStringLiteral("The purchase order was saved as number 8"));
    ASSERT_TRUE(Edit.Save());
    EXPECT_EQ(State("8"), "0 0 605.00 0.00 605.00");
    ASSERT_TRUE(left.Read("=", "8", 0));
    EXPECT_EQ(left.NetInvoiced(), Money());
    EXPECT_EQ(NextPONumber().trimmed(), "9");
    clsPORemarks remark;
    ASSERT_TRUE(remark.Read("=", clsPORemarks::PermanentRemark, "A"));
    EXPECT_EQ(remark.Name(), "Call before delivery");
}

TEST_F(PurchaseOrderEditTest, AnOrderGoesWithItsLinesAndCommitmentsUnlessItWasInvoiced) {
    // An empty refusal means that the deletion is to succeed. Edit is closed either way, so each
    // call opens the order anew.
    const auto remove = [&](const char* refusal) {
        ASSERT_TRUE(Edit.Open("7"));
        if (*refusal) User.Expect(QString::fromLatin1(refusal));
        EXPECT_EQ(Edit.Delete(), !*refusal);
        EXPECT_FALSE(Edit.IsOpen());
    };
    Enter();
    ASSERT_TRUE(Edit.Save());
    MarkIssued("7");
    clsPOPendingLine line;
    ASSERT_TRUE(line.Read("=", "7", 1));
    // 5 of 10 invoiced stop the deletion. Once this is back at zero, the invoice that names the
    // order stops it instead.
    line.QuantityInvoiced = 5;
    line.Save();
    remove("Current PO has Open Quantities");
    line.QuantityInvoiced = 0;
    line.Save();
    clsAPInvoice invoice;
    invoice.AddNew();
    invoice.Vendor = "ACE";
    invoice.Invoice = "1";
    invoice.PO = "7";
    invoice.Lines.Add().LineNo = 1;
    invoice.SaveWhole();
    remove("existence of AP transaction");
    EXPECT_EQ(Committed(), 605_usd);
    invoice.Delete();
    remove("");
    EXPECT_EQ(State(), "none");
    EXPECT_EQ(clsPOPendingLine().RecordCount() + clsPONumberLog().RecordCount(), 0);
    EXPECT_EQ(Committed(), Money());
}

} // namespace
