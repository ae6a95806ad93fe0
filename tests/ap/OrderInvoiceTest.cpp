/*
 * Takes purchase orders through entry, issue, billing, revision, cancellation and the deletion of
 * invoices, and compares what the next invoice would bill, what stays committed and the order's
 * status. An APOrderInvoice draws what is open on an order, an APInvoiceEdit saves it as an
 * invoice that waits, and an APInvoiceRun posts what waits. The fixtures build on each other, and
 * some hide a helper of their base behind one of the same name. Their helpers share Number, the
 * order in hand, so an order must be entered, or Number set, before one bills, revises or reads a
 * state.
 */
#include "Reports.h"
#include "ap/APCheckRun.h"
#include "ap/APInvoiceEdit.h"
#include "ap/APInvoiceRun.h"
#include "ap/APOrderInvoice.h"
#include "ap/RemovePaidItems.h"
#include "ap/Retainage.h"
#include "exchange/Schedule.h"
#include "po/OrderUpkeep.h"
#include "po/POClone.h"
#include "po/POIssue.h"
#include "po/POReprice.h"
#include "po/PurchaseOrders.h"
#include "po/clsPOCatalog.h"
#include <QTemporaryDir>
#include <random>

// The order comes to 660.00: 12 at 25.00 and 3 at 100.00 make 600.00, 8 percent tax adds 48.00 and
// 2 percent freight 12.00. The vendor's retainage of 10 percent holds back 66.00, so 594.00 is
// payable.
TEST_F(PurchaseOrderTest, AnInvoiceIsMadeOfAnOrderAndPostedInOneStep) {
    clsAPVendor vendor;
    ASSERT_TRUE(vendor.Read("=", "ACE"));
    vendor.RetainageRate = 10;
    vendor.Save();
    EnterOrder("7", {{12, 25_usd}, {3, 100_usd}}, 8, 2);
    MarkIssued("7");
    // Waits before the run starts. A run that is handed its invoices by a function must leave this
    // one alone, which is why one transaction is still there at the end.
    AddInvoice("ACE", "WAITS", clsAPInvoice::Pending);

    // Bills a share of what is open and hands the invoice to the run. The order is read anew at
    // each call, inside the run, so A2 with a share of 1 gets the 330.00 that A1 has left, not the
    // whole 660.00. CM bills nothing and still counts as the third item added.
    const auto bill = [&](const char* number, double share, const APInvoiceRun::Take& take) {
        APOrderInvoice drawn(QStringLiteral("7"));
        for (APOrderInvoice::Item& item : drawn.Items) APOrderInvoice::SetQuantity(item, item.Open * share);
        // Tax and freight are proposed from the quantities, so those have to be set first.
        drawn.SalesTax = drawn.ProposedSalesTax();
        drawn.Freight = drawn.ProposedFreight();
        clsAPInvoice invoice;
        invoice.Begin(vendor, NormalizeInvoiceCode(QString::fromLatin1(number)));
        invoice.InvoiceDate = QDate(2010, 9, 15);
        drawn.Fill(invoice, vendor);
        take(invoice);
    };
    APInvoiceRun run;
    ASSERT_TRUE(run.Process([&](const APInvoiceRun::Take& take) {
        bill("A1", 0.5, take);
        bill("A2", 1, take); // what the first one has left open
        bill("CM", 0, take);
    }));
    clsPOPending order;
    ASSERT_TRUE(order.Read("=", "7"));
    EXPECT_EQ(order.PORevision().NetInvoiced(), 660_usd);
    EXPECT_EQ(run.Added.Items, 3);
    EXPECT_EQ(run.Payables, 594_usd);
    EXPECT_EQ(Actual(), 594_usd);
    clsAPInvoice stored;
    ASSERT_TRUE(stored.Read("=", "ACE", "A2", clsAPInvoice::Processed));
    EXPECT_EQ(stored.RetainageAmount(), 33_usd);
    EXPECT_EQ(clsAPInvoice().TransactionList().size(), 1) << "what waits is another process's";

    User.Expect("50199 is not a valid GL posting account.");
    // Account 50100 comes first, so that one invoice has already been taken when 50199 is refused.
    // The run then has to give that one back too: Process returns false and the first invoice
    // can't be found among the processed ones.
    EXPECT_FALSE(run.Process([&](const APInvoiceRun::Take& take) {
        for (int account : {50100, 50199}) {
            clsAPInvoice invoice;
            invoice.Begin(vendor, QString::number(account));
            invoice.Gross = 10_usd;
            clsAPLine& line = invoice.Lines.Add();
            line.Line = 1;
            line.Account = account;
            line.Amount = 10_usd;
            take(invoice);
        }
    }));
    EXPECT_FALSE(stored.Read("=", "ACE", "50100", clsAPInvoice::Processed)) << "all or nothing";
}

namespace {

// Order 7, or that of a case, as it is billed, revised and issued in turn
class RevisedOrderTest : public PurchaseOrderTest {
protected:
    // Revise raises sums at will and expects POIssue to finish, so a budget must not stand in the
    // way of issuing.
    RevisedOrderTest() {
        ControlInfo().POIssueOverBudget = true;
        ControlInfo().Save();
    }
    // Numbers count up from 1, and Number stays at the new order for the helpers that follow. Tax
    // and freight are rates in percent here: 10 pieces at 30.00 with a freight of 20 carry 60.00.
    void Order(const Item& item, double tax = 0, double freight = 0) {
        Number = QByteArray::number(++Orders);
        EnterOrder(Number.constData(), {item}, tax, freight);
        MarkIssued(Number.constData());
    }
    // The invoice waits.
    void Bill(const QString& invoice, const std::function<void(APOrderInvoice&)>& work) {
        // The order is drawn and changed by the caller's function before the invoice is opened. An
        // ASSERT that fails in a helper like this one ends just the helper; the test itself goes
        // on.
        APOrderInvoice drawn(QString::fromLatin1(Number));
        work(drawn);
        APInvoiceEdit edit;
        ASSERT_TRUE(edit.Open(QStringLiteral("ACE"), invoice));
        edit.DrawOn(drawn);
        ASSERT_TRUE(edit.Save());
    }
    // Tax is proposed after the amount is set because it follows from it: 4,000.00 at 8 percent
    // brings 320.00.
    void Bill(const QString& invoice, Money amount) {
        Bill(invoice, [&](APOrderInvoice& drawn) {
            APOrderInvoice::SetAmount(drawn.Items.first(), amount);
            drawn.SalesTax = drawn.ProposedSalesTax();
        });
    }
    static void Correct(const QString& invoice, double quantity, Money unitCost) {
        APInvoiceEdit edit;
        ASSERT_TRUE(edit.Open(QStringLiteral("ACE"), invoice));
        edit.ChangeOrderLine(1, quantity, unitCost);
        ASSERT_TRUE(edit.Save());
    }
    // The question has to be announced before Delete asks it. This wording belongs to an invoice
    // that has been posted; one that still waits is called a transaction, so callers must process
    // the invoice first.
    void Delete(const QString& invoice) {
        APInvoiceEdit edit;
        ASSERT_TRUE(edit.Open(QStringLiteral("ACE"), invoice));
        User.Expect("Delete this invoice?", AnswerYes);
        ASSERT_TRUE(edit.Delete());
    }
    void Revise(double quantity, const QString& unit, Money sum) {
        PurchaseOrderEdit edit;
        ASSERT_TRUE(edit.Open(QString::fromLatin1(Number)) && edit.Line.MoveFirst());
        edit.Line.QuantityOrdered = quantity;
        edit.Line.OrderingUnit = unit;
        edit.Line.ExtendedCost = sum;
        edit.Line.UnitCost = quantity == 0 ? Money() : sum.Times(1 / quantity);
        ASSERT_TRUE(edit.Line.SaveMoved());
        edit.UpdateTotals();
        ASSERT_TRUE(edit.Save());
        POIssue run;
        run.Date = QDate(2010, 9, 20);
        run.Numbers = QString::fromLatin1(Number);
        run.PrintForms = false;
        // A run without anything to issue returns NothingDone, so this also proves that the
        // revision was waiting.
        ASSERT_EQ(run.Process(), POIssue::Finished);
    }
    // Changes the sum alone. Quantity and unit come from the line on file, so whatever earlier
    // revisions or a last invoice have made of them is kept.
    void Revise(Money sum) {
        clsPOPendingLine line;
        ASSERT_TRUE(line.Read("=", Number.constData(), 1));
        Revise(line.QuantityOrdered(), line.OrderingUnit(), sum);
    }
    // What is proposed next, what is committed with its tax, and the status; before and after the invoices are
    // processed
    void Expect(Money open, Money committed, const QString& status = POStatuses::Invoiced) {
        // Asked here and again after the run, because an invoice that waits must count as billed
        // just like one that is posted.
        EXPECT_EQ(APOrderInvoice(QString::fromLatin1(Number)).Billed(), open);
        ASSERT_TRUE(APInvoiceRun().Process());
        EXPECT_EQ(APOrderInvoice(QString::fromLatin1(Number)).Billed(), open);
        // This figure belongs to job 200 and category 100 as a whole, not to the order in hand. A
        // test that calls Expect must therefore have left nothing open on its earlier orders.
        clsPORemaining remaining;
        remaining.Read("=", "200", "100");
        EXPECT_EQ(remaining.ActualIssued() - remaining.ActualInvoiced(), committed);
        clsPOPending order;
        ASSERT_TRUE(order.Read("=", Number.constData()));
        EXPECT_EQ(order.Status(), status);
    }

    ReportTray Tray;
    QByteArray Number;
    // GoogleTest makes a new fixture for each test, so the first order is number 1 again, and
    // several tests name it outright.
    int Orders = 0;
};

} // namespace

TEST_F(RevisedOrderTest, OfAChangedSumTheRestIsWhatInvoicesHaveLeft) {
    for (const Item& item : {Item{100, 10000_usd, "PCT"}, Item{1, 10000_usd, "LS"}}) {
        SCOPED_TRACE(item.Unit);
        Order(item, 8);
        const QString first = QStringLiteral("A%1").arg(Orders), second = QStringLiteral("B%1").arg(Orders),
                      last = QStringLiteral("C%1").arg(Orders);
        Bill(first, 4000_usd);
        Revise(9000_usd);
        Expect(5000_usd, 5400_usd);
        Revise(12000_usd);
        Expect(8000_usd, 8640_usd);
        APOrderInvoice drawn(QString::fromLatin1(Number));
        APOrderInvoice::Item& billed = drawn.Items.first();
        // The low amount takes the quantity down, and the next one must bring it back to what is
        // open and no further. This drawing is not put on an invoice, so the order stays as it is.
        for (const Money typed : {80_usd, 8000_usd}) APOrderInvoice::SetAmount(billed, typed); // a slip
        EXPECT_EQ(billed.Quantity, billed.Open) << "not more than is open";
        // 50 percent at 100.00 or half of a sum of 10,000.00 is 5,000.00 either way, in place of
        // the first 4,000.00. Of 12,000.00 that leaves 7,000.00.
        Correct(first, item.Quantity / 2, item.Quantity == 1 ? 10000_usd : 100_usd);
        Expect(7000_usd, 7560_usd);
        Bill(second, 7000_usd);
        Expect({}, {}, POStatuses::Complete);
        Revise(14000_usd);
        Expect(2000_usd, 2160_usd);
        Bill(last, 2000_usd);
        Expect({}, {}, POStatuses::Complete);
        // Expect then looks at the order twice, while the deletion waits and after it is posted,
        // and must find the 2,000.00 open both times.
        Delete(last);
        Expect(2000_usd, 2160_usd);
        clsPOPendingLine line;
        ASSERT_TRUE(line.Read("=", Number.constData(), 1));
        // 8 percent of 14,000.00, however much of the line has been billed, corrected or deleted
        // in between.
        EXPECT_EQ(line.SalesTax(), 1120_usd) << "of the sum";
        Bill(last + u'2', 2000_usd);
        Expect({}, {}, POStatuses::Complete);
    }
}

// An invoice that is merely cheaper leaves nothing open: 1 of 1 is billed, though for 9,500.00.
// With pieces, 400.00 bills 4 of 10, and after the price has doubled the 6 that are left come to
// 1,200.00, not to 2,000.00 less 400.00.
TEST_F(RevisedOrderTest, WithoutSuchAChangeTheQuantityDecides) {
    Order({1, 10000_usd, "LS"});
    Bill(QStringLiteral("A"), 10000_usd);
    Correct(QStringLiteral("A"), 1, 9500_usd);
    Expect({}, {}, POStatuses::Complete);
    Order({10, 100_usd});
    Bill(QStringLiteral("B"), 400_usd);
    Expect(600_usd, 600_usd);
    Revise(2000_usd);
    Expect(1200_usd, 1200_usd);
}

// The invoice is drawn as the last one while 10 pieces are open. Before it is saved, the line is
// raised to 12 and a second line is added, goods that would end unbilled with the order. Save
// therefore lists what has changed since the drawing and, when the answer is No, returns false.
TEST_F(RevisedOrderTest, TheLastInvoiceEndsNothingUnasked) {
    Order({10, 30_usd});
    APOrderInvoice drawn(QStringLiteral("1"));
    APOrderInvoice::SetQuantity(drawn.Items.first(), 4);
    drawn.IsLast = true;
    APInvoiceEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("ACE"), QStringLiteral("A")));
    edit.DrawOn(drawn);
    PurchaseOrderEdit buyer;
    ASSERT_TRUE(buyer.Open(QStringLiteral("1")) && buyer.Line.MoveFirst());
    buyer.Line.QuantityOrdered = 12;
    buyer.Line.ExtendedCost = 360_usd;
    ASSERT_TRUE(buyer.Line.SaveMoved());
    AddItem(buyer, {2, 100_usd});
    buyer.UpdateTotals();
    ASSERT_TRUE(buyer.Save());
    User.Expect("Line 1, Stud 2x4x8: 12 open, was 10\nLine 2, Beam, laminated, 24 feet: ordered since",
                AnswerNo);
    EXPECT_FALSE(edit.Save());
}

// Freight is 20 percent of 300.00, that is 60.00. Half of the goods propose 30.00, but 50.00 is
// typed, so 10.00 is left for the other half, while the invoice waits as well as after it is
// posted.
TEST_F(RevisedOrderTest, FreightIsProposedOnce) {
    Order({10, 30_usd}, 0, 20);
    Bill(QStringLiteral("A"), [](APOrderInvoice& drawn) {
        APOrderInvoice::SetQuantity(drawn.Items.first(), 5);
        EXPECT_EQ(drawn.ProposedFreight(), 30_usd);
        drawn.Freight = 50_usd;
    });
    EXPECT_EQ(APOrderInvoice(QStringLiteral("1")).Freight, 10_usd);
    ASSERT_TRUE(APInvoiceRun().Process());
    EXPECT_EQ(APOrderInvoice(QStringLiteral("1")).Freight, 10_usd);
    Bill(QStringLiteral("B"), [](APOrderInvoice& drawn) {
        APOrderInvoice::SetQuantity(drawn.Items.first(), 7); // two more than were ordered
        drawn.Freight = drawn.ProposedFreight();
        EXPECT_EQ(drawn.Freight, 10_usd);
    });
    APOrderInvoice back(QStringLiteral("1"));
    // 12 of 10 pieces are billed by now, so a credit for 2 is proposed. The freight was billed to
    // its full 60.00 and no further, so those 2 bring none back. When 7 return, 5 of 10 stay
    // billed and carry 30.00, and the other 30.00 is credited.
    EXPECT_EQ(back.Billed(), -60_usd);
    EXPECT_EQ(back.Freight, 0_usd) << "it was never billed";
    APOrderInvoice::SetQuantity(back.Items.first(), -7);
    EXPECT_EQ(back.ProposedFreight(), -30_usd);
}

TEST_F(RevisedOrderTest, ALineOfWhichAPartIsBilledStays) {
    EnterOrder("1", {{10, 30_usd}, {1, 50_usd}});
    MarkIssued("1");
    // EnterOrder doesn't set Number, which Bill needs. Orders is still 0, so a call of Order in
    // this test would take number 1 again.
    Number = "1";
    Bill(QStringLiteral("A"), [](APOrderInvoice& drawn) {
        APOrderInvoice::SetQuantity(drawn.Items[0], 4);
        APOrderInvoice::SetQuantity(drawn.Items[1], 0);
    });
    const QString refusal =
        QStringLiteral("This line can't be deleted: $120.00 of \"Stud 2x4x8\" is billed.");
    PurchaseOrderEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("1")));
    // The second line was drawn with a quantity of 0 and may go, although the order has an
    // invoice. The first has 4 at 30.00 billed and is refused both ways: when MayDelete is asked,
    // and when the line is deleted and saved without asking.
    ASSERT_TRUE(edit.Line.MoveLast());
    EXPECT_TRUE(edit.MayDelete(edit.Line));
    ASSERT_TRUE(edit.Line.MoveFirst());
    for (const auto& attempt : {std::function<bool()>([&] { return edit.MayDelete(edit.Line); }),
                                std::function<bool()>([&] { return edit.Line.Delete() && edit.Save(); })}) {
        User.Expect(refusal);
        EXPECT_FALSE(attempt());
    }
}

// With this setting, the unit cost of a posted invoice goes into the vendor's price list. When
// that invoice is deleted, the price has to fall back to that of the invoice before it, 6.00, or
// to the order's own 5.00 if there was none.
TEST_F(RevisedOrderTest, AWrongPriceGoesWithItsInvoice) {
    ControlInfo().POUpdateVendorPriceFromAP = true;
    ControlInfo().Save();
    clsPOVendorPrices price;
    price.Division = "1";
    price.Vendor = "ACE";
    price.Region = NoRegion;
    price.ItemCode = "STUD";
    price.OrderingUnitCost = 5_usd;
    ASSERT_TRUE(price.Save());
    for (const Money before : {Money(), 6_usd}) { // of an earlier invoice
        Order({10, 5_usd});
        // Draws 10.00, corrects it to 2 pieces at the given cost and posts it, so that the cost
        // can reach the price list.
        const auto bill = [&](const QString& invoice, Money unitCost) {
            Bill(invoice, 10_usd);
            Correct(invoice, 2, unitCost);
            ASSERT_TRUE(APInvoiceRun().Process());
        };
        if (before) bill(QStringLiteral("A"), before);
        const QString wrong = QStringLiteral("W%1").arg(Orders);
        bill(wrong, 50_usd);
        ASSERT_TRUE(price.Read());
        EXPECT_EQ(price.OrderingUnitCost(), 50_usd);
        Delete(wrong);
        ASSERT_TRUE(APInvoiceRun().Process());
        const Money right = before ? before : 5_usd;
        // The list isn't the only place that must forget the wrong price: the next invoice drawn
        // on the order has to propose the right one too.
        EXPECT_EQ(APOrderInvoice(QString::fromLatin1(Number)).Items.first().Ordered->Price(), right);
        ASSERT_TRUE(price.Read());
        EXPECT_EQ(price.OrderingUnitCost(), right);
    }

    // The list has SHEET and the order below SHEE. The 9.00 of the invoice must find its way into
    // the list in spite of the shortened unit.
    price.OrderingUnit = "SHEET";
    ASSERT_TRUE(price.Save());
    price.Vendor = "BOB"; // gets the order while a bill of the former vendor waits
    price.OrderingUnitCost = 4_usd;
    ASSERT_TRUE(price.Save());
    Order({10, 5_usd, "SHEE"}); // as an estimate has brought it
    Bill(QStringLiteral("LAST"), 10_usd);
    Correct(QStringLiteral("LAST"), 2, 9_usd);
    clsPOPending order;
    ASSERT_TRUE(order.Read("=", Number.constData()));
    // From here the order belongs to BOB while the invoice that waits is still from ACE. A price
    // goes to the vendor who has billed it, so ACE gets the 9.00 and BOB keeps the 4.00.
    order.Vendor = "BOB";
    ASSERT_TRUE(order.Save());
    ASSERT_TRUE(APInvoiceRun().Process());
    for (const auto& [vendor, cost] : {std::pair("ACE", 9_usd), {"BOB", 4_usd}}) {
        ASSERT_TRUE(price.Read("=", "1", vendor, NoRegion, "STUD"));
        EXPECT_EQ(price.OrderingUnitCost(), cost) << vendor;
    }
}

namespace {

// Orders of one line each, whose invoices bring more than the goods and may be gone from the books
class BilledOrderTest : public RevisedOrderTest {
protected:
    // The two accounts serve PayAndRemove for cash and discounts. The key of Price is filled in
    // once here; Order adds the cost and saves it. The check is an EXPECT because GoogleTest's
    // ASSERT can't be used in a constructor.
    BilledOrderTest() {
        for (const int number : {10100, 70100}) {
            clsGLAccount account;
            account.AddNew();
            account.Account = number;
            account.AccountType = "P";
            account.NormalBalance = "D";
            EXPECT_TRUE(account.Save());
        }
        ControlInfo().POUpdateVendorPriceFromAP = true;
        ControlInfo().Save();
        Price.Division = "1";
        Price.Vendor = "ACE";
        Price.Region = NoRegion;
        Price.ItemCode = "STUD";
    }
    // Without a quantity a lump sum
    void Order(const Item& item, double tax = 0, Money freight = {}) {
        // This Order hides the one of RevisedOrderTest. Its freight is an amount and not a rate,
        // so the rate is worked out from it further down.
        Number = QByteArray::number(++Orders);
        PurchaseOrderEdit edit;
        Begin(edit, Number.constData(), {item}, tax);
        edit.Order.OverrunBudget = true;
        // A lump sum has its money in ExtendedCost alone, so the unit cost is cleared. The totals
        // are made up anew before the freight is turned into a rate, which depends on them.
        if (item.Quantity == 0) {
            edit.Line.ExtendedCost = item.Cost;
            edit.Line.UnitCost = Money();
            ASSERT_TRUE(edit.Line.Save());
            edit.UpdateTotals();
        }
        edit.Totals.FreightAmount = freight;
        edit.UpdateRate(edit.Totals.FreightRate, freight);
        ASSERT_TRUE(edit.Save());
        // Read before the order is issued, so that State can take off what other orders have
        // committed and show what this one adds.
        Before = Committed();
        MarkIssued(Number.constData());
        Price.OrderingUnitCost = item.Cost;
        ASSERT_TRUE(Price.Save());
    }
    // Many cases fill the fields by position, so their order matters: {4000, {}, -500_usd} bills
    // 4,000.00 with the proposed freight and takes 500.00 off, and an empty Part bills whatever is
    // open.
    struct Part {                            // as it is proposed unless told
        std::optional<double> Quantity = {}; // of a lump sum the amount
        std::optional<Money> Freight = {};
        Money Adjustment = {}, Price = {};
        bool IsLast = false;
        double Typed = 0; // a lump sum's quantity
    };
    // Invoices are numbered on through the whole test, and the number is returned for later
    // corrections and deletions. The checks are EXPECT because ASSERT can't be used in a function
    // that returns a value.
    QString Bill(const Part& part) {
        const QString invoice = QString::number(++Invoices);
        APOrderInvoice drawn(QString::fromLatin1(Number));
        APOrderInvoice::Item& item = drawn.Items.first();
        if (part.Quantity && item.Ordered->IsLumpSum()) {
            // The amount is set after the quantity so that it is the amount that stands, whatever
            // quantity was typed with it.
            APOrderInvoice::SetQuantity(item, part.Typed);
            APOrderInvoice::SetAmount(item, Money(*part.Quantity));
        } else if (part.Quantity)
            APOrderInvoice::SetQuantity(item, *part.Quantity);
        drawn.IsLast = part.IsLast;
        drawn.SalesTax = drawn.ProposedSalesTax();
        drawn.Freight = part.Freight.value_or(drawn.ProposedFreight());
        APInvoiceEdit edit;
        EXPECT_TRUE(edit.Open(QStringLiteral("ACE"), invoice));
        edit.DrawOn(drawn);
        if (part.Price) edit.ChangeOrderLine(1, item.Quantity, part.Price);
        // DrawOn has put tax and freight into the adjustment already. A back charge or a deposit
        // is added to them, since setting it outright would wipe them out.
        edit.Invoice.Adjustment = edit.Invoice.Adjustment() + part.Adjustment;
        edit.Recalculate();
        EXPECT_TRUE(edit.Save());
        return invoice;
    }
    static void Process() { ASSERT_TRUE(APInvoiceRun().Process()); }
    // Pays the invoices that the filter finds and removes the paid ones, so that the order has to
    // know by itself what was billed. What waits is posted first, to be paid as well. With least
    // at 0 there may be nothing to pay: the run may then fail, and nothing need be removed.
    void PayAndRemove(int least = 1) {
        Process();
        APCheckRun run;
        for (const APUnpaidInvoice& invoice : APCheckFilter().Invoices())
            run.Choices.append({invoice.Vendor, invoice.Invoice, APCheckRun::Pay});
        run.Date = QDate(2010, 9, 15);
        run.FirstCheck = 1001;
        run.CashAccount = 10100;
        run.PayablesAccount = 20100;
        run.DiscountsAccount = 70100;
        ASSERT_TRUE(run.Process() || !least);
        ASSERT_GE(RemovePaidItems({2010, 12, 31}), least);
    }
    void PaySchedule(double percent, const char* skipped = nullptr) {
        clsPOPendingLine line;
        ASSERT_TRUE(line.Read("=", Number.constData(), 1));
        line.Activity = FormatKey(QString::fromLatin1(Number), 6);
        ASSERT_TRUE(line.Save());
        ScheduleRun run;
        // Keeps clear of the numbers that Bill gives out. The invoice that comes of it is 901,
        // which one of the cases reads.
        run.NextInvoice = 900;
        const QString job = FormatKey(QStringLiteral("200"), 6);
        ASSERT_TRUE(
            run.Process({1, {{job, {{.Activity = line.Activity(), .PercentPaid = percent}}}}}, {job}));
        EXPECT_EQ(run.Skipped.size(), skipped ? 1 : 0);
        EXPECT_TRUE(run.Skipped.join(u' ').contains(QLatin1String(skipped)));
    }
    // The books as older programs left them, brought to the present layout
    void Upgrade(std::initializer_list<const char*> older) {
        // VACUUM INTO, a statement of SQLite, writes a copy of the database and fails if the file
        // already has content. As the path is fixed, a test can call this once. Afterwards the
        // copy is the company database, and Upgrade has to work out again what the statements have
        // taken away.
        for (const char* change : older) CompanyDatabase().Execute(QString::fromLatin1(change));
        const QString path = Folder.filePath(QStringLiteral("TW009.MDB"));
        CompanyDatabase().Execute(QStringLiteral("VACUUM INTO ?"), {path});
        CompanyDatabase().Open(path);
        CompanyLayout().Upgrade(CompanyDatabase());
    }
    static Money Committed() {
        clsPORemaining remaining;
        remaining.Read("=", "200", "100");
        return remaining.ActualIssued() - remaining.ActualInvoiced();
    }
    // What the next invoice bills with tax and freight, what is committed, and the status
    QString State() {
        // Posts what waits before anything is read. A test that wants the proposal while invoices
        // wait must ask an APOrderInvoice before it calls State.
        Process();
        const APOrderInvoice next(QString::fromLatin1(Number));
        const clsPOPending& order = next.Order;
        // Proposal and commitment can differ. When goods ordered at 5.00 were last billed at 6.00,
        // 80 open pieces are proposed at 480.00 but committed at 400.00.
        return QStringLiteral("%1 + %2 + %3, %4 %5")
            .arg(next.Billed().ToText({}), next.SalesTax.ToText({}), next.Freight.ToText({}),
                 (Committed() - Before).ToText({}), POStatusName(order.Status()));
    }

    const QTemporaryDir Folder;
    clsPOVendorPrices Price;
    Money Before; // committed by other orders
    int Invoices = 0;
};

} // namespace

TEST_F(BilledOrderTest, OnlyItsOwnGoodsAndFreightCount) {
    const Item sum{0, 10000_usd, "LS"}, share{100, 10000_usd, "PCT"}, one{1, 10000_usd, "LS"};
    // The inner function keeps copies of its arguments. It runs later, from the loop over the
    // cases, when a Part written in the table is long gone and a reference to it would dangle.
    const auto partly = [this](const Item& item, const Part& part) {
        return [=, this] {
            Order(item);
            Bill(part);
        };
    };
    // Amounts carry over to a new unit, quantities don't. 0.4 of 1 lump sum is 4,000.00 and leaves
    // 6,000.00 when the line becomes 100 percent; 40 pieces at 5.00 leave 300.00 of 500.00 when it
    // becomes 10 boxes.
    const auto revised = [this](const Item& item, double billed, const Item& now) {
        return [=, this] {
            Order(item);
            Bill({billed});
            Revise(now.Quantity, now.Unit, now.Cost);
        };
    };
    const char* const none = "0.00 + 0.00 + 0.00, 0.00 Complete";
    const char* const most = "6,000.00 + 0.00 + 0.00, 6,000.00 Invoiced";
    const struct {
        const char* Name;
        std::function<void()> Work;
        const char* State;
        Money List = {}; // the vendor's price
    } cases[] = {
        {"back charge", partly(sum, {4000, {}, -500_usd}), most},
        {"tax that the order hasn't", partly(sum, {4000, {}, 320_usd}), most},
        {"all freight",
         [&] {
             // All 60.00 of freight comes with 40 percent of the goods, so none is proposed any
             // more. The commitment still falls by no more than the goods and their share of the
             // freight, 4,024.00 of 10,060.00.
             Order(sum, 0, 60_usd);
             Bill({4000, 60_usd});
         },
         "6,000.00 + 0.00 + 0.00, 6,036.00 Invoiced"},
        {"deposit", partly(sum, {{}, {}, -3000_usd}), none},
        {"percent of a sum", revised(one, 0.4, share), most},
        {"sum corrected in the invoice",
         [&] {
             Order(sum);
             Bill({3000});
             Correct(QString::number(Invoices), 1, 4000_usd);
         },
         most},
        {"sum of a percentage", revised(share, 40, one), most},
        {"first quantity", revised(sum, 4000, one), most},
        {"pieces in boxes", revised({100, 5_usd, "EA"}, 40, {10, 500_usd, "BOX"}),
         "300.00 + 0.00 + 0.00, 300.00 Invoiced"},
        {"half of an odd sum", partly({1, 1234.57_usd, "LS"}, {0.5}),
         "617.28 + 0.00 + 0.00, 617.28 Invoiced"},
        {"cheaper", partly(one, {1, {}, {}, 9500_usd}), none},
        {"half and all freight, removed",
         [&] {
             // Half of the goods with the whole freight, and then the invoice is gone. 150.00 must
             // stay open without freight, and 180.00 committed, half of 360.00.
             Order({100, 3_usd}, 0, 60_usd);
             Bill({50, 60_usd});
             PayAndRemove();
         },
         "150.00 + 0.00 + 0.00, 180.00 Invoiced"},
        {"the same of a sum that is raised",
         [&] {
             // The freight stays at 60.00 when the sum rises from 300.00 to 400.00. Of the new sum
             // 250.00 is open, and its share of the freight is 37.50, hence 287.50.
             Order({1, 300_usd, "LS"}, 0, 60_usd);
             Bill({0.5, 60_usd});
             PayAndRemove();
             Revise(1, "LS", 400_usd);
         },
         "250.00 + 0.00 + 0.00, 287.50 Invoiced"},
        {"lowered to the one that was billed cheaper",
         [&] {
             // One of two is billed at 90.00 and the order is cut to one. That one is billed, so
             // the 10.00 by which it was cheaper must not show up as open.
             Order({2, 100_usd});
             Bill({1, {}, {}, 90_usd});
             Revise(1, "each", 100_usd);
         },
         none, 90_usd},
        {"goods that go back",
         [&] {
             // The order has 500.00 of goods, 40.00 of tax and 50.00 of freight, all billed at
             // first. A tenth that goes back takes its share of each along: 50.00 of goods, and an
             // adjustment of 4.00 tax and 5.00 freight. The same amounts are then open again.
             Order({100, 5_usd}, 8, 50_usd);
             Bill({});
             Process();
             const APOrderInvoice whole(QString::fromLatin1(Number));
             EXPECT_EQ(whole.Total(), Money());
             Bill({-10});
             clsAPInvoice credit;
             ASSERT_TRUE(credit.Read("=", "ACE", QString::number(Invoices), clsAPInvoice::Pending));
             EXPECT_EQ(credit.Gross(), -50_usd);
             EXPECT_EQ(credit.Adjustment(), -9_usd);
             EXPECT_EQ(credit.Lines().front().POFreight(), -5);
         },
         "50.00 + 4.00 + 5.00, 59.00 Invoiced"},
        {"price revised while an invoice waits",
         [&] {
             // The invoice still has the old 5.00. When it is posted, that price must not replace
             // the newer 6.00, neither in the list nor for the 60 pieces that are open.
             Order({100, 5_usd});
             Bill({40});
             Revise(100, "each", 600_usd);
             Price.OrderingUnitCost = 6_usd;
             ASSERT_TRUE(Price.Save());
         },
         "360.00 + 0.00 + 0.00, 360.00 Invoiced", 6_usd},
        {"price of a removed invoice after a slip",
         [&] {
             // The first invoice is no longer on file when the slip of 60.00 is deleted, yet its
             // price of 6.00 has to come back. The 80 open pieces are proposed at that price.
             Order({100, 5_usd});
             Bill({20, {}, {}, 6_usd});
             PayAndRemove();
             const QString slip = Bill({20, {}, {}, 60_usd});
             Process();
             Delete(slip);
         },
         "480.00 + 0.00 + 0.00, 400.00 Invoiced", 6_usd},
        {"the last price of two that wait",
         [&] {
             // Both are posted in one run, and the later price wins: 60 open pieces at 5.60 are
             // 336.00, while the order has committed them at 5.00.
             Order({100, 5_usd});
             Bill({20, {}, {}, 5.50_usd});
             Bill({20, {}, {}, 5.60_usd});
         },
         "336.00 + 0.00 + 0.00, 300.00 Invoiced", 5.60_usd},
        {"a part for nothing",
         [&] {
             // 20 pieces are billed at no charge. They count as billed, but a price of zero must
             // not become the price of the other 80 or get into the list.
             Order({100, 5_usd});
             Bill({20});
             Correct(QString::number(Invoices), 20, {});
         },
         "400.00 + 0.00 + 0.00, 400.00 Invoiced", 5_usd},
        {"the price of one that waits while the order ends",
         [&] {
             // The first invoice is corrected to 30 pieces after the second has ended the order.
             // The order stays complete, and the 6.00 still reaches the list.
             Order({100, 5_usd});
             const QString first = Bill({20, {}, {}, 6_usd});
             Bill({.Quantity = 20, .IsLast = true});
             Correct(first, 30, 6_usd);
         },
         none, 6_usd},
        {"the schedule after a back charge",
         [&] {
             // 60 percent is 6,000.00, of which 4,000.00 of goods is billed. The schedule pays
             // 2,000.00 more; if it took the back charge for unbilled goods, it would pay
             // 2,500.00.
             Order(sum);
             Bill({4000, {}, -500_usd});
             Process();
             PaySchedule(60);
         },
         "4,000.00 + 0.00 + 0.00, 4,000.00 Invoiced"},
        {"the schedule after all freight",
         [&] {
             // The schedule goes from 40 to 60 percent, 2,000.00 with 160.00 of tax. The freight
             // was billed in full before and must not come again, though 40.00 of it, the share of
             // the open goods, stays committed.
             Order(share, 8, 100_usd);
             Bill({40, 100_usd});
             PaySchedule(60);
             clsAPInvoice paid;
             ASSERT_TRUE(paid.Read("=", "ACE", "901", clsAPInvoice::Processed));
             EXPECT_EQ(paid.Gross(), 2000_usd);
             EXPECT_EQ(paid.Adjustment(), 160_usd) << "no freight";
         },
         "4,000.00 + 320.00 + 0.00, 4,360.00 Invoiced"},
        {"the schedule before a raise",
         [&] {
             // Half of the old sum, 5,000.00, has been paid. After the raise 7,000.00 is open, not
             // half of 12,000.00.
             Order(share, 8);
             PaySchedule(50);
             Revise(100, "PCT", 12000_usd);
         },
         "7,000.00 + 560.00 + 0.00, 7,560.00 Invoiced"},
    };
    for (const auto& item : cases) {
        SCOPED_TRACE(item.Name);
        item.Work();
        // Has to be read before the first call of State, which posts the invoices that wait.
        const QString proposed = APOrderInvoice(QString::fromLatin1(Number)).Billed().ToText({});
        EXPECT_EQ(State(), QLatin1String(item.State));
        ASSERT_TRUE(Price.Read());
        if (item.List) {
            EXPECT_EQ(Price.OrderingUnitCost(), item.List);
        } else {
            EXPECT_TRUE(State().startsWith(proposed)) << "the same while invoices wait";
        }
        // Whatever is left must be billable in one more invoice that completes the order. Where
        // nothing is proposed, the order has to be complete already.
        if (proposed != u"0.00") Bill({});
        EXPECT_EQ(State(), QLatin1String(none));
    }
}

// Freight is divided by what should have been billed so far: 33.33, 66.67 and 100.00 after one,
// two and three pieces. The parts are the differences, so the middle one is a cent higher and no
// cent is lost.
TEST_F(BilledOrderTest, FreightComesInPartsThatAddUpAndEndsWithTheOrder) {
    Order({3, 100_usd}, 0, 100_usd);
    for (const Money part : {33.33_usd, 33.34_usd, 33.33_usd}) {
        Bill({1});
        clsAPInvoice invoice;
        ASSERT_TRUE(invoice.Read("=", "ACE", QString::number(Invoices), clsAPInvoice::Pending));
        EXPECT_EQ(invoice.Adjustment(), part);
    }
    Order({100, 5_usd}, 0, 50_usd);
    Bill({40, 50_usd});
    PayAndRemove();
    // Cancelling cuts the order back to the 40 pieces billed, 200.00. Its freight becomes the
    // 50.00 that was really billed, not the 20.00 that 40 percent of the goods would carry.
    EXPECT_EQ(CancelOpenQuantities({.Numbers = QString::fromLatin1(Number)}), 1);
    clsPOPending order;
    ASSERT_TRUE(order.Read("=", Number.constData()));
    EXPECT_EQ(order.PORevision().GrossAmount(), 200_usd);
    EXPECT_EQ(order.PORevision().FreightAmount(), 50_usd);
    EXPECT_EQ(order.Lines().front().QuantityOrdered(), 40);
}

// Retainage is held back from payment, not from the bill. Of 5,000.00 billed 10 percent is kept,
// yet the order counts the whole amount, before and after the retainage is released or
// confiscated.
TEST_F(BilledOrderTest, RetainageIsBilledWhateverBecomesOfIt) {
    clsAPVendor vendor;
    ASSERT_TRUE(vendor.Read("=", "ACE"));
    vendor.RetainageRate = 10;
    ASSERT_TRUE(vendor.Save());
    for (const Retainage action : {Retainage::Release, Retainage::Confiscate}) {
        Order({0, 10000_usd, "LS"});
        Bill({5000});
        const QLatin1String half("5,000.00 + 0.00 + 0.00, 5,000.00 Invoiced");
        EXPECT_EQ(State(), half);
        EXPECT_GE(ProcessRetainage(action), 0);
        EXPECT_EQ(APOrderInvoice(QString::fromLatin1(Number)).Billed(), 5000_usd);
        EXPECT_EQ(State(), half);

        // Built here because Order enters a single line. It doesn't set Before either, so the
        // amount that State calls committed still contains the order above, and just the status is
        // compared.
        Number = QByteArray::number(++Orders);
        PurchaseOrderEdit edit;
        Begin(edit, Number.constData(), {{0, 0_usd, "LS"}, {0, 0_usd, "LS"}});
        for (clsPOPendingLine& line : Each(edit.Line)) {
            // 10 percent of these sums is 10.005 and 9.995, half cents on both lines, while that
            // of their total is exactly 20.00. Dividing the retainage between the lines must not
            // leave a cent of either one open.
            line.ExtendedCost = line.LineNo() == 1 ? 100.05_usd : 99.95_usd;
            ASSERT_TRUE(line.Save());
        }
        edit.Order.OverrunBudget = true;
        ASSERT_TRUE(edit.Save());
        MarkIssued(Number.constData());
        Bill({});
        EXPECT_TRUE(State().endsWith(u"Complete")) << "each line is billed to the cent";
        EXPECT_GE(ProcessRetainage(action), 0);
        EXPECT_TRUE(State().endsWith(u"Complete"));
    }
}

namespace {

// Goods of category 100 that go back, and of category 150 that come
class ReturnedGoodsTest : public BilledOrderTest {
protected:
    ReturnedGoodsTest() { AddCategory("150", "Roof"); }

    // The amounts of lines, with a typed freight
    void Order(const QList<Money>& goods, double tax = 0, Money freight = {}) {
        // Hides the other versions of Order: two lines of 5 pieces, the first in category 100 and
        // the second in 150. The amounts are then set outright, found by line number, which starts
        // at 1.
        Number = QByteArray::number(++Orders);
        PurchaseOrderEdit edit;
        Begin(edit, Number.constData(),
              {{5, goods[0].Times(0.2), "EA", "100"}, {5, goods[1].Times(0.2), "EA", "150"}}, tax);
        for (clsPOPendingLine& line : Each(edit.Line)) {
            line.ExtendedCost = goods[line.LineNo() - 1];
            ASSERT_TRUE(line.Save());
        }
        edit.Order.OverrunBudget = true;
        edit.UpdateTotals();
        if (freight) {
            edit.Totals.FreightAmount = freight;
            edit.UpdateRate(edit.Totals.FreightRate, freight);
        }
        // Kept from the editor before it is saved, to be compared with what the issued order has
        // on file.
        const Money net = edit.Totals.NetAmount();
        ASSERT_TRUE(edit.Save());
        MarkIssued(Number.constData());
        clsPOPending order;
        ASSERT_TRUE(order.Read("=", Number.constData()));
        EXPECT_EQ(order.PORevision().NetAmount(), net) << "as it was shown";
    }
    // What it has brought both categories since
    static QString Changed(const std::function<Money(const char*)>& amount,
                           const std::function<void()>& work) {
        // Both amounts are read before the work is done, so the result is the work's own effect,
        // whatever earlier cases have left in the two categories.
        const Money first = amount("100"), second = amount("150");
        work();
        return (amount("100") - first).ToText({}) + u' ' + (amount("150") - second).ToText({});
    }
    static Money Committed(const char* category) {
        clsPORemaining remaining;
        remaining.Read("=", "200", category);
        return remaining.ActualIssued() - remaining.ActualInvoiced();
    }
};

} // namespace

// 500.00 goes back and 505.00 comes, a net of 5.00. Dividing 60.00 of freight by that would charge
// thousands to each side, so it goes by size without sign: 29.85 and 30.15, giving -470.15 and
// 535.15. In the last case the net of 4,500.00 is large enough to divide by: 45.00 is 1 percent,
// and the return is credited with its share, -505.00.
TEST_F(ReturnedGoodsTest, FreightIsNotDividedByTheSmallRestOfGoodsThatComeAndGo) {
    const struct {
        const char* Name;
        Money Price;
        double TaxRate;
        std::optional<Money> Tax;
        Money Freight, Adjustment;
        const char* Cost;
    } cases[] = {
        {"freight", 101_usd, 0, {}, 60_usd, {}, "-470.15 535.15"},
        {"at equal prices", 100_usd, 0, {}, 60_usd, {}, "-470.00 530.00"},
        {"typed into the invoice", 101_usd, 0, {}, {}, 60_usd, "-470.15 535.15"},
        {"the same at equal prices", 100_usd, 6, {}, {}, 60_usd, "-500.00 560.00"},
        {"half of it typed there", 101_usd, 0, {}, 30_usd, 30_usd, "-470.14 535.14"},
        {"tax", 101_usd, 6, {}, {}, {}, "-530.00 535.30"},
        {"tax at equal prices", 100_usd, 6, {}, {}, {}, "-530.00 530.00"},
        {"another tax and freight", 101_usd, 6, 1.30_usd, 59_usd, {}, "-500.15 565.45"},
        {"a small return", 1000_usd, 0, {}, 45_usd, {}, "-505.00 5,050.00"},
    };
    for (const auto& item : cases) {
        SCOPED_TRACE(item.Name);
        Order({1000_usd, item.Price.Times(5)}, item.TaxRate);
        const QString invoice = QString::number(++Invoices);
        const QString cost = Changed([](const char* category) { return Actual(category); },
                                     [&] {
                                         // Named in full because the Bill of BilledOrderTest hides
                                         // it. Amount and quantity of the return are both set
                                         // directly, half of the first line with its sign turned;
                                         // the second line is billed as drawn.
                                         RevisedOrderTest::Bill(invoice, [&](APOrderInvoice& drawn) {
                                             drawn.Items[0].Amount = -500_usd;
                                             drawn.Items[0].Quantity = -2.5;
                                             drawn.SalesTax = item.Tax.value_or(drawn.ProposedSalesTax());
                                             drawn.Freight = item.Freight;
                                         });
                                         APInvoiceEdit edit;
                                         ASSERT_TRUE(edit.Open(QStringLiteral("ACE"), invoice));
                                         // Typed into the saved invoice instead of being drawn
                                         // from the order. It has to be divided like freight and,
                                         // as the last check of the loop shows, counts as freight
                                         // billed.
                                         edit.Invoice.Adjustment =
                                             edit.Invoice.Adjustment() + item.Adjustment;
                                         edit.Recalculate();
                                         ASSERT_TRUE(edit.Save());
                                         Process();
                                     });
        EXPECT_EQ(cost, QLatin1String(item.Cost));
        clsPOPending order;
        ASSERT_TRUE(order.Read("=", Number.constData()));
        EXPECT_EQ(order.Lines().front().SumInvoiced(), -500_usd);
        EXPECT_EQ(order.Lines().front().FreightInvoiced() + order.Lines().back().FreightInvoiced(),
                  item.Freight + item.Adjustment);
    }
}

// An order with a return among its lines divides freight as an invoice does. What it commits to
// each category when issued must be the cost that its invoice brings later, to the cent, so that
// nothing stays committed after billing.
TEST_F(ReturnedGoodsTest, AnOrderCommitsItsFreightWhateverGoesBack) {
    const struct {
        QList<Money> Goods;
        double TaxRate;
        Money Freight;
        const char* Committed;
    } cases[] = {
        {{-500_usd, 505_usd}, 0, 60_usd, "-470.15 535.15"},
        {{-500_usd, 500_usd}, 6, 60_usd, "-500.00 560.00"},
        {{-133.03_usd, 9324.53_usd}, 0, 230_usd, "-136.36 9,557.86"},
    };
    for (const auto& item : cases) {
        SCOPED_TRACE(item.Committed);
        EXPECT_EQ(Changed(Committed, [&] { Order(item.Goods, item.TaxRate, item.Freight); }),
                  QLatin1String(item.Committed));
        APOrderInvoice first(QString::fromLatin1(Number));
        EXPECT_EQ(first.Freight, item.Freight);
        EXPECT_EQ(Changed([](const char* category) { return Actual(category); },
                          [&] {
                              Bill({});
                              Process();
                          }),
                  QLatin1String(item.Committed));
        // Both categories are added up over the orders of earlier cases too; this holds because
        // each case bills its order in full.
        EXPECT_EQ(Committed("100") + Committed("150"), Money());
        EXPECT_EQ(APOrderInvoice(QString::fromLatin1(Number)).Total(), Money());
    }
}

TEST_F(BilledOrderTest, WhatGoesBackIsCreditedUnlessItsFreightCostsMore) {
    using Step = std::function<void(APInvoiceEdit&)>;
    // The sign typed is relative to the kind of invoice. On one that is already a credit it is
    // turned: -10 typed into a return of 10 makes a delivery, and 100.00 is owed.
    const auto correct = [](double quantity) {
        return [=](APInvoiceEdit& edit) { edit.ChangeOrderLine(1, quantity, 10_usd); };
    };
    // Follows the same rule. A return of 50.00 with 45.00 of freight is a credit, so typing -60.00
    // means 60.00 of freight and 10.00 owed. With 60.00 of freight it is an ordinary invoice, and
    // 45.00 typed there makes it a credit of 5.00.
    const auto adjust = [](Money adjustment) {
        return [=](APInvoiceEdit& edit) {
            edit.Invoice.Adjustment = adjustment;
            edit.Recalculate();
        };
    };
    const struct {
        const char* Name;
        double Quantity;
        Money Freight;
        QList<Step> Changes; // the first one before the first save
        Money Owed;          // besides 60 pieces
        double Open;
    } cases[] = {
        {"a return entered as a delivery", 10, {}, {{}, correct(-10)}, -100_usd, 50},
        {"typed in the invoice", 10, {}, {correct(-5)}, -50_usd, 45},
        {"a delivery entered as a return", -10, {}, {{}, correct(-10)}, 100_usd, 30},
        {"with freight", -5, 60_usd, {{}, adjust(62_usd)}, 12_usd, 45},
        {"with as much freight", -5, 50_usd, {{}, adjust(-62_usd)}, 12_usd, 45},
        {"with less freight, then more", -5, 45_usd, {{}, adjust(-60_usd)}, 10_usd, 45},
        {"with more freight, then less", -5, 60_usd, {{}, adjust(45_usd)}, -5_usd, 45},
        {"more of them", -5, 60_usd, {{}, correct(-10)}, -40_usd, 50},
        {"the credit typed as it is printed",
         -5,
         60_usd,
         {[](APInvoiceEdit& edit) {
             // The invoice owes 10.00, a return of 50.00 with 60.00 of freight. Neither the 0.00
             // on the way nor the 50.00 without its sign may turn the return into a delivery.
             for (const Money typed : {0_usd, 50_usd}) {
                 edit.Invoice.Gross = typed;
                 edit.Recalculate();
             }
         }},
         10_usd,
         45},
        {"a sign typed by habit",
         10,
         {},
         {[](APInvoiceEdit& edit) {
             // The goods are a delivery of 10, so the minus is dropped and 100.00 is owed.
             edit.Invoice.Gross = -100_usd;
             edit.Recalculate();
         }},
         100_usd,
         30},
    };
    clsAPVendor vendor;
    for (const double retainage : {0.0, 10.0})
        for (const auto& item : cases) {
            SCOPED_TRACE(item.Name);
            ASSERT_TRUE(vendor.Read("=", "ACE"));
            vendor.RetainageRate = retainage;
            ASSERT_TRUE(vendor.Save());
            Order({100, 10_usd});
            Bill({60});
            Process();
            APInvoiceEdit edit;
            const QString invoice = QString::number(++Invoices);
            ASSERT_TRUE(edit.Open(QStringLiteral("ACE"), invoice));
            APOrderInvoice drawn(QString::fromLatin1(Number));
            APOrderInvoice::SetQuantity(drawn.Items.first(), item.Quantity);
            drawn.Freight = item.Freight;
            edit.DrawOn(drawn);
            // The first change goes into the invoice while it is still open from the drawing. Save
            // closes it, so later changes open it again, by then posted. An empty step saves the
            // invoice as it is.
            for (const Step& change : item.Changes) {
                if (!edit.IsOpen()) {
                    ASSERT_TRUE(edit.Open(QStringLiteral("ACE"), invoice));
                }
                if (change) change(edit);
                ASSERT_TRUE(edit.Save());
                Process();
            }
            clsAPInvoice stored;
            ASSERT_TRUE(stored.Read("=", "ACE", invoice, clsAPInvoice::Processed));
            // The retainage follows the sign of what is owed: a credit of 100.00 at 10 percent is
            // 90.00 net with 10.00 of retainage taken back.
            EXPECT_EQ(stored.NetAmount(), item.Owed.Times(1 - retainage / 100));
            EXPECT_EQ(stored.Gross() + stored.Adjustment(), item.Owed);
            EXPECT_EQ(stored.Lines().front().RetainageAmount(), item.Owed.Times(retainage / 100));
            EXPECT_EQ(APOrderInvoice(QString::fromLatin1(Number)).Items.first().Open, item.Open);
        }
}

TEST_F(BilledOrderTest, TwoClerksWhoDrawTheSameSumAreAsked) {
    Order({0, 7000_usd, "LS"});
    APInvoiceEdit first, second;
    // Both draw before either one saves, so each has the full 7,000.00. The first save takes it.
    // The second finds nothing open any more and asks, since saving would bill the sum twice.
    for (APInvoiceEdit* edit : {&first, &second}) {
        APOrderInvoice drawn(QString::fromLatin1(Number));
        ASSERT_TRUE(edit->Open(QStringLiteral("ACE"), edit == &first ? "A" : "B"));
        edit->DrawOn(drawn);
    }
    EXPECT_TRUE(first.Save());
    User.Expect("Line 1, Stud 2x4x8: $0.00 open, was $7,000.00", AnswerNo);
    EXPECT_FALSE(second.Save());
}

TEST_F(BilledOrderTest, ALateDeliveryOnAClosedOrderIsBilledAtItsUnitCost) {
    Order({210, 8.60_usd, "SHEET"});
    // Without a filter this takes in whatever orders are on file, here the one. Nothing was
    // billed, so no quantity stays ordered. The line must still not be taken for a lump sum: Bill
    // would then enter 210 as an amount, and the gross would be 210.00 instead of 210 at 8.60.
    ASSERT_EQ(CancelOpenQuantities({}), 1);
    Bill({210});
    clsAPInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "ACE", "1", clsAPInvoice::Pending));
    EXPECT_EQ(invoice.Gross(), 1806_usd);
    EXPECT_EQ(State(), "0.00 + 0.00 + 0.00, 0.00 Complete");
}

TEST_F(BilledOrderTest, WhoDeletesTheInvoiceThatHasEndedAnOrderIsTold) {
    Order({10, 30_usd});
    enum { Waiting, Processed, ByCheckRun };
    for (const int way : {Waiting, Processed, ByCheckRun}) {
        APOrderInvoice drawn(QStringLiteral("1"));
        // 10, 9 and then 8 pieces: short of the whole order, it is IsLast that ends it. Invoice A
        // can be used again in each round because the round before has deleted it.
        APOrderInvoice::SetQuantity(drawn.Items.first(), 10 - way); // at first all
        drawn.IsLast = true;
        APInvoiceEdit edit;
        ASSERT_TRUE(edit.Open(QStringLiteral("ACE"), QStringLiteral("A")));
        edit.DrawOn(drawn);
        ASSERT_TRUE(edit.Save());
        if (way != Waiting) Process();
        const char* const told = "Invoice A was the last for purchase order 1";
        if (way == ByCheckRun) {
            APCheckRun run;
            run.Choices = {{QStringLiteral("ACE"), QStringLiteral("A"), APCheckRun::Delete}};
            User.Expect(told);
            ASSERT_TRUE(run.Process());
            // Leaves the loop with the deletion made by the check run still waiting. The refusal
            // at the end of the test depends on that.
            break;
        }
        ASSERT_TRUE(edit.Open(QStringLiteral("ACE"), QStringLiteral("A")));
        User.Expect(way == Processed ? "Delete this invoice?" : "Delete this transaction?", AnswerYes);
        User.Expect(told);
        ASSERT_TRUE(edit.Delete());
        Process();
    }
    APInvoiceEdit again;
    User.Expect("Invoice A is associated with PO 1.  It is waiting to be deleted: process that first.");
    EXPECT_FALSE(again.Open(QStringLiteral("ACE"), QStringLiteral("A"), QStringLiteral("2")));
}

namespace {

// Orders that have ended, and what becomes of them when their invoices change
class EndedOrderTest : public BilledOrderTest {
protected:
    using Steps = QList<std::function<void()>>;
    // Questions go to Everyone in these tests, so nothing has to be announced with User.Expect.
    // The destructor must hand back to User, because Everyone is a member and is gone right after
    // it.
    EndedOrderTest() { SetUserInterface(&Everyone); }
    ~EndedOrderTest() override { SetUserInterface(&User); }

    // By the order's own invoices, from 1
    QString Invoice(int number) { return QString::number(Former + number); }
    // Returns a step and does nothing yet; it has to be called, as in Draw(4000)(). The values are
    // captured by copy because the steps outlive the call.
    auto Draw(double quantity, bool isLast = false, double typed = 0) {
        return [=, this] { Bill({.Quantity = quantity, .IsLast = isLast, .Typed = typed}); };
    }
    auto Correction(int number, double quantity, Money price = 10_usd) {
        // The invoice's number is worked out when the step runs. The table is built once, before
        // Former has its value for the case.
        return [=, this] { Correct(Invoice(number), quantity, price); };
    }
    // Of an invoice, or of its change or deletion that waits
    auto Deletion(int number) {
        // Used a second time on the same invoice, this deletes the waiting change or deletion, and
        // the invoice stands again as it was posted.
        return [=, this] {
            APInvoiceEdit edit;
            ASSERT_TRUE(edit.Open(QStringLiteral("ACE"), Invoice(number)));
            ASSERT_TRUE(edit.Delete());
        };
    }
    void Cancel() { EXPECT_EQ(CancelOpenQuantities({.Numbers = QString::fromLatin1(Number)}), 1); }
    // In the order's window, with "PO Complete" as it is or changed
    auto Saving(std::optional<bool> isComplete = {}) {
        return [=, this] {
            PurchaseOrderEdit edit;
            ASSERT_TRUE(edit.Open(QString::fromLatin1(Number)));
            // A change to the memo gives the save something to write, even when the mark for
            // completion is left alone.
            edit.Order.MemoField = "Call first";
            if (isComplete) edit.Order.IsComplete = *isComplete;
            ASSERT_TRUE(edit.Save());
        };
    }
    Money Copied() {
        // The amount of a copy shows what the order counts as ordered, which State doesn't tell:
        // an ended order shows zeros there, whatever its quantity. The copy itself must start as
        // an order that hasn't ended.
        POClone run;
        run.Originals.Numbers = QString::fromLatin1(Number);
        run.Number = Number + "C";
        EXPECT_EQ(run.Run().size(), 1);
        clsPOPending copy;
        EXPECT_TRUE(copy.Read("=", run.Number));
        EXPECT_FALSE(copy.Ended());
        return copy.PORevision().NetAmount();
    }

    Consenting Everyone;
    // How many invoices were written before the order in hand. It must be set ahead of the first
    // Draw, so that Invoice(1) is the order's own first one.
    int Former = 0;
};

} // namespace

// When an order has ended, what was billed is what is ordered. 60 and 20 of 100 pieces end it at
// 80; a correction of the 60 to 50 makes that 70, and a copy comes to 700.00. A deletion opens the
// order again for the goods deleted, at the latest price that still stands, so 80 stay ordered and
// 60 are open.
TEST_F(EndedOrderTest, WhatIsOrderedFollowsItsInvoices) {
    const Item pieces{100, 10_usd}, sum{0, 10000_usd, "LS"}, one{1, 10000_usd, "LS"};
    const auto process = [] { Process(); };
    const auto cancel = [this] { Cancel(); };
    const char* const none = "0.00 + 0.00 + 0.00, 0.00 Complete";
    const struct {
        const char* Name;
        Item Ordered;
        Steps Work;
        const char* State;
        Money Copy;
    } cases[] = {
        {"less billed", pieces, {Draw(60), Draw(20, true), Correction(1, 50)}, none, 700_usd},
        {"more billed", pieces, {Draw(60), Draw(20, true), Correction(1, 70)}, none, 900_usd},
        {"the last one corrected",
         pieces,
         {Draw(60, true), Correction(1, 70), Correction(1, 50), Correction(1, 80)},
         none,
         800_usd},
        {"the rest cancelled, less billed", pieces, {Draw(60), cancel, Correction(1, 50)}, none, 500_usd},
        {"the rest comes after all", pieces, {Draw(60), cancel, Draw(40)}, none, 1000_usd},
        {"a change taken back",
         pieces,
         {Draw(60), Draw(20, true), process,
          [&] {
              // Both in one step, so that no run comes between them. The second takes back the
              // waiting correction, and 60 and 20 stay billed.
              Correction(2, 15)();
              Deletion(2)();
          }},
         none,
         800_usd},
        {"a deletion taken back after another change",
         pieces,
         {Draw(60), Draw(20, true), process,
          [&] {
              // The second deletion takes back the first, while the correction of the other
              // invoice stands: 60 and 15 make 750.00.
              Deletion(1)();
              Correction(2, 15)();
              Deletion(1)();
          }},
         none,
         750_usd},
        {"entered anew", pieces, {Draw(60), Draw(20, true), process, Deletion(1), Draw(50)}, none, 700_usd},
        {"entered anew with less, and corrected",
         pieces,
         {Draw(60), Draw(20, true), process, Deletion(1), Draw(50), process, Correction(3, 60)},
         none,
         800_usd},
        {"corrected while its deletion waits",
         pieces,
         {Draw(60), Draw(20, true), process,
          [&] {
              // The correction takes the place of the waiting deletion, so the order stays ended,
              // at 50 and 20.
              Deletion(1)();
              Correction(1, 50)();
          }},
         none,
         700_usd},
        {"saved as it was while its deletion waits",
         pieces,
         {Draw(60), Draw(20, true), process,
          [&] {
              Deletion(1)();
              Correction(1, 60)();
          }},
         none,
         800_usd},
        {"one deleted, another corrected",
         pieces,
         {Draw(60), Draw(20, true), process, Deletion(1), Correction(2, 15)},
         "600.00 + 0.00 + 0.00, 600.00 Invoiced",
         750_usd},
        {"one with a slip in its price deleted",
         pieces,
         {Draw(60), [&] { Bill({.Quantity = 20, .Price = 100_usd, .IsLast = true}); }, process, Deletion(2),
          process},
         "200.00 + 0.00 + 0.00, 200.00 Invoiced",
         800_usd},
        {"one from before a rise in price deleted",
         pieces,
         {Draw(60), [&] { Bill({.Quantity = 20, .Price = 12_usd, .IsLast = true}); }, process, Deletion(1),
          process},
         "720.00 + 0.00 + 0.00, 720.00 Invoiced",
         960_usd},
        {"deleted",
         pieces,
         {Draw(60), Draw(20, true), process, Deletion(1)},
         "600.00 + 0.00 + 0.00, 600.00 Invoiced",
         800_usd},
        {"a late one deleted",
         pieces,
         {Draw(60), cancel, Draw(40), Deletion(2)},
         "400.00 + 0.00 + 0.00, 400.00 Invoiced",
         1000_usd},
        {"a credit deleted", pieces, {Draw(60), Draw(-10), cancel, Deletion(2)}, none, 600_usd},
        {"the only one of a cancelled order deleted",
         pieces,
         {cancel, Draw(40), Deletion(1)},
         "400.00 + 0.00 + 0.00, 400.00 Issued",
         400_usd},
        {"the last one deleted, and the order saved as told then",
         pieces,
         {Draw(100, true), process, Deletion(1), Saving(false), Draw(60)},
         "400.00 + 0.00 + 0.00, 400.00 Invoiced",
         1000_usd},
        {"removed as paid",
         pieces,
         {Draw(60), [&] { PayAndRemove(); }, Draw(20, true), Correction(2, 15)},
         none,
         750_usd},
        {"saved while the last one may wait",
         pieces,
         {Draw(60), Draw(20, true), Saving(),
          [&] {
              // The order has ended, so no new price may be given to it, even if its last invoice
              // still waits.
              POReprice run;
              run.Numbers = QString::fromLatin1(Number);
              EXPECT_EQ(run.Chosen(), QStringList());
          },
          Correction(1, 50)},
         none,
         700_usd},
        {"a schedule that has fallen",
         pieces,
         {Draw(60), Draw(20, true), [&] { PaySchedule(50, "more was billed than is due"); }},
         none,
         800_usd},
        {"more ordered",
         pieces,
         {Draw(60), Draw(20, true), process, [&] { Revise(100, "each", 1000_usd); }, Correction(1, 50)},
         "300.00 + 0.00 + 0.00, 300.00 Invoiced",
         1000_usd},
        {"opened",
         pieces,
         {Draw(60), Draw(20, true), process, Saving(false), Correction(1, 50)},
         "100.00 + 0.00 + 0.00, 100.00 Invoiced",
         800_usd},
        {"more ordered and ticked as complete",
         pieces,
         {Draw(60), Draw(20, true), process,
          [&] {
              // The tick completes the order without cutting it to what was billed. 100 stay
              // ordered, so after 85 pieces 15 are still proposed, but nothing is committed.
              PurchaseOrderEdit edit;
              ASSERT_TRUE(edit.Open(QString::fromLatin1(Number)) && edit.Line.MoveFirst());
              edit.Line.QuantityOrdered = 100;
              edit.Line.ExtendedCost = 1000_usd;
              ASSERT_TRUE(edit.Line.SaveMoved());
              edit.UpdateTotals();
              edit.Order.IsComplete = true;
              ASSERT_TRUE(edit.Save());
          },
          Draw(5)},
         "150.00 + 0.00 + 0.00, 0.00 Complete",
         1000_usd},
        {"only ticked as complete",
         pieces,
         {Draw(60), process, Saving(true), Correction(1, 50)},
         "500.00 + 0.00 + 0.00, 0.00 Complete",
         1000_usd},
        {"ticked with nothing ordered",
         pieces,
         {[&] {
              // With nothing ordered, 5 pieces come and their invoice is deleted. That must not
              // leave 5 pieces open, as it would on an order ended by its invoices.
              Revise(0, "each", {});
              Saving(true)();
          },
          Draw(5), process, Deletion(1)},
         none,
         {}},

        {"a sum billed as 1", sum, {Draw(9500, true, 1)}, none, 9500_usd},
        {"a sum in two parts", sum, {Draw(4000), Draw(3500, true, 1)}, none, 7500_usd},
        {"the first part deleted",
         sum,
         {Draw(4000), Correction(1, 1, 4500_usd), Draw(3000, true), process, Deletion(1)},
         "4,500.00 + 0.00 + 0.00, 4,500.00 Invoiced",
         7500_usd},
        {"the last part deleted",
         sum,
         {Draw(4000, false, 1), Draw(3000, true, 1), process, Deletion(2)},
         "3,000.00 + 0.00 + 0.00, 3,000.00 Invoiced",
         7000_usd},
        {"the first part deleted and entered anew with less",
         sum,
         {Draw(4000, false, 1), Draw(3000, true, 1), process, Deletion(1), Draw(3500, false, 1)},
         none,
         6500_usd},
        {"three quarters of 1, raised",
         one,
         {Draw(0.75, true), Saving(false), [&] { Revise(1, "LS", 12000_usd); }},
         "4,500.00 + 0.00 + 0.00, 4,500.00 Invoiced",
         12000_usd},
        {"a cancelled sum comes after all", sum, {cancel, Draw(8000, false, 1)}, none, 8000_usd},
        {"a sum that has ended as 1 at 0.00 in older books",
         sum,
         {Draw(9500, true, 1), process,
          [&] {
              // Puts the line into the form of older books, a quantity of 1 that is billed and no
              // mark that it goes by its sum. The 9,500.00 must be found again from the amounts.
              CompanyDatabase().Execute(
                  QStringLiteral(R"(UPDATE "PO Pending Line" SET "Quantity Ordered" = 1, )"
                                 R"("Quantity Invoiced" = 1, "Goes By Sum" = 0 WHERE Number = ?)"),
                  {FormatKey(QString::fromLatin1(Number), 10)});
          }},
         none,
         9500_usd},
    };
    // Each case runs twice, with a run after every step and with the invoices left waiting unless
    // a step posts them. The results must be the same, so no step may rely on an earlier one
    // having been posted.
    for (const bool atOnce : {true, false})
        for (const auto& item : cases) {
            SCOPED_TRACE(QStringLiteral("%1, %2")
                             .arg(QLatin1String(item.Name), atOnce ? u"processed at once" : u"in one run")
                             .toStdString());
            Former = Invoices;
            Order(item.Ordered);
            for (const auto& step : item.Work) {
                step();
                if (atOnce) Process();
            }
            const QString proposed = APOrderInvoice(QString::fromLatin1(Number)).Billed().ToText({});
            EXPECT_EQ(State(), QLatin1String(item.State));
            EXPECT_TRUE(State().startsWith(proposed)) << "the same while invoices wait";
            EXPECT_EQ(Copied(), item.Copy);
        }
}

// An invoice for 0.95 of a sum ends the order with 0.95 ordered. That is still one whole sum, at
// 10,000.00 for 1. Revised to 8,000.00 with 0.4 billed at the old price, it has 4,000.00 open; a
// price of 8,000.00 for 0.95 must not enter into it.
TEST_F(EndedOrderTest, OneSumStaysOneWhateverItsLastInvoiceWas) {
    const Item sum{1, 10000_usd, "LS"}, share{100, 10000_usd, "PCT"}, lumber{1, 450_usd, "MBF"};
    enum { Itself, Copy, CopyOfCopy };
    const struct {
        const char* Name;
        Item Ordered;
        double Last; // invoice, for which part
        int In;
        double Billed; // there
        Money Revised;
        const char* State;
    } cases[] = {
        {"lowered", sum, 0.95, Copy, 0.4, 8000_usd, "4,000.00 + 0.00 + 0.00, 4,000.00 Invoiced"},
        {"raised", sum, 0.95, Copy, 0.4, 11000_usd, "7,000.00 + 0.00 + 0.00, 7,000.00 Invoiced"},
        {"ended higher", sum, 1.04, Copy, 0.4, 12000_usd, "8,000.00 + 0.00 + 0.00, 8,000.00 Invoiced"},
        {"the order itself", sum, 0.95, Itself, 0, 11000_usd, "1,500.00 + 0.00 + 0.00, 1,500.00 Invoiced"},
        {"its copy's copy", sum, 0.95, CopyOfCopy, 0.4, 8000_usd,
         "4,000.00 + 0.00 + 0.00, 4,000.00 Invoiced"},
        {"percent", share, 95, Copy, 40, 8000_usd, "4,000.00 + 0.00 + 0.00, 4,000.00 Invoiced"},
        {"measured", lumber, 0.5, Copy, 0.2, 225_usd, "135.00 + 0.00 + 0.00, 135.00 Invoiced"},
    };
    for (const bool isCancelled : {false, true}) // and comes after all
        for (const auto& item : cases) {
            SCOPED_TRACE(item.Name);
            Order(item.Ordered);
            if (isCancelled) Cancel();
            Draw(item.Last, true)();
            Process();
            // Copied makes the copy under the same number with a C added. Number then moves on to
            // it, so the next round copies the copy, and it is issued because the invoices are
            // drawn on it.
            for (int copy = Itself; copy < item.In; ++copy) {
                Copied();
                Number += "C";
                MarkIssued(Number.constData());
            }
            clsPOPendingLine line;
            ASSERT_TRUE(line.Read("=", Number.constData(), 1));
            EXPECT_EQ(line.QuantityOrdered(), item.Last);
            EXPECT_EQ(line.OrderedPrice(), item.Ordered.Cost.Times(1 / item.Ordered.Quantity));
            // Order set this for the original, not for a copy. Taking off the open amount of the
            // line gives the commitment of the other orders, which is what State subtracts.
            Before = Committed() - line.OpenNet();
            if (item.Billed != 0) Draw(item.Billed)();
            Revise(item.Revised);
            EXPECT_EQ(State(), QLatin1String(item.State));
            Bill({});
            EXPECT_EQ(State(), "0.00 + 0.00 + 0.00, 0.00 Complete");
        }
}

TEST_F(EndedOrderTest, ASumInOlderBooksStaysOneToo) {
    for (const Item& item : {Item{1, 10000_usd, "LS"}, Item{1, 450_usd, "MBF"}}) {
        Order(item);
        Draw(0.8, true)();
        Process();
    }
    // Without the column the upgrade has to tell from the line whether its 0.8 is a whole sum. For
    // a lump sum it is, and a raise to 11,000.00 leaves 3,000.00 after the 8,000.00 billed; a
    // measured unit must not be taken for one.
    Upgrade({R"(ALTER TABLE "PO Pending Line" DROP COLUMN "Sum Quantity")"});
    clsPOPendingLine measured;
    ASSERT_TRUE(measured.Read("=", "2", 1));
    EXPECT_FALSE(measured.IsOneSum());
    Number = "1";
    Revise(11000_usd);
    EXPECT_TRUE(State().startsWith(u"3,000.00 ")) << qPrintable(State());
}

TEST_F(EndedOrderTest, OrdersOnFileStayEndedAfterTheUpgradeUnlessTheyWereRevised) {
    enum { Complete, Revised, Waiting, NotLast };
    // Four orders with 60 and 20 of 100 pieces billed. The second is raised again after it has
    // ended, and on the fourth neither invoice is the last. The invoices of the last two are
    // posted later, together with those of the fifth order.
    for (const int way : {Complete, Revised, Waiting, NotLast}) {
        Order({100, 10_usd});
        Bill({.Quantity = 60});
        Bill({.Quantity = 20, .IsLast = way != NotLast});
        if (way == Complete || way == Revised) Process();
        if (way == Revised) Revise(100, "each", 1000_usd);
    }
    Former = Invoices;
    Order({0, 10000_usd, "LS"}); // which ended as 1 at 0.00
    Draw(4000)();
    Draw(3500, true, 1)();
    Process();
    // Takes away the mark of ended orders, which the upgrade must work out again. The 80 pieces of
    // the first and third order become 70, less than was billed; an order not known as ended would
    // propose to claim 10 pieces back.
    Upgrade(
        {R"(UPDATE "PO Pending Line" SET "Quantity Ordered" = 1, "Quantity Invoiced" = 1,
                "Goes By Sum" = 0 WHERE "Goes By Sum" = 1)",
         R"(UPDATE "PO Pending Line" SET "Quantity Ordered" = 70, "Extended Cost" = "Extended Cost" * 7 / 8
                WHERE "Quantity Ordered" = 80)", // before a correction
         R"(ALTER TABLE "PO Pending" DROP COLUMN Ended)"});
    QList<bool> ended;
    clsPOPending row;
    for (const clsPOPending& order : Each(row)) ended << order.Ended();
    EXPECT_EQ(ended, QList<bool>({true, false, true, false, true}));
    EXPECT_EQ(APOrderInvoice(QStringLiteral("1")).Total(), Money()) << "nothing is claimed back";
    // The second invoice of the fifth order, for 3,500.00. The sum stays at the 7,500.00 that were
    // billed, so just this part opens again.
    Deletion(2)();
    EXPECT_TRUE(State().startsWith(u"3,500.00 + 0.00 + 0.00, ")) << qPrintable(State());
}

// The order is cut to 9 pieces, but the revision isn't issued before an invoice bills them all.
// Being complete, the order is passed over by POIssue and POReprice, though it can still be
// printed again with its 270.00. When the invoice is deleted, the order is open and the revision
// can be issued.
TEST_F(BilledOrderTest, WhatIsCompleteIsNeitherIssuedNorRepriced) {
    Order({10, 30_usd});
    PurchaseOrderEdit edit; // to agree with the vendor's invoice
    ASSERT_TRUE(edit.Open(QStringLiteral("1")) && edit.Line.MoveFirst());
    edit.Line.QuantityOrdered = 9;
    edit.Line.ExtendedCost = 270_usd;
    ASSERT_TRUE(edit.Line.SaveMoved());
    edit.UpdateTotals();
    ASSERT_TRUE(edit.Save());
    const QString invoice = Bill({});
    EXPECT_EQ(State(), "0.00 + 0.00 + 0.00, 0.00 Complete");
    POIssue run;
    run.Date = QDate(2010, 9, 20);
    run.PrintForms = false;
    User.Expect("There is no Pending PO waiting to be processed.");
    EXPECT_EQ(run.Process(), POIssue::NothingDone);
    EXPECT_EQ(POReprice().Chosen(), QStringList());
    User.Expect("Remove paper from the printer");
    run.Reprint();
    EXPECT_TRUE(Tray.Printed.last().contains(QStringLiteral("270.00"))) << qPrintable(Tray.Printed.last());
    Delete(invoice);
    Process();
    EXPECT_EQ(run.Process(), POIssue::Finished) << "its revision waits again";
}

// Older programs knew the goods only of lines that go by their sum, and committed what the net amounts left.
TEST_F(BilledOrderTest, BooksOnFileTellWhatWasBilled) {
    // Five orders with 14,840.00 committed in all: 180.00 on each of the first two, 6,480.00 with
    // tax on the third, 8,000.00 on the raised fourth and nothing on the fifth. The first order's
    // invoice has been removed, so the upgrade can't read from it what was billed.
    Order({100, 3_usd}, 0, 60_usd);
    Bill({50});
    PayAndRemove();
    Order({100, 3_usd}, 0, 60_usd);
    Bill({50, 60_usd});
    Order({0, 10000_usd, "LS"}, 8);
    Bill({4000, {}, -500_usd});
    Order({100, 10000_usd, "PCT"});
    Bill({40});
    Process();
    Revise(100, "PCT", 12000_usd);
    Order({0, 7000_usd, "LS"});
    Bill({{}, {}, -3000_usd});
    Process();
    const auto open = [] {
        QStringList parts{Committed().ToText()};
        for (int number = 1; number <= 5; ++number) {
            const APOrderInvoice next(QString::number(number));
            parts << next.Billed().ToText() << next.Freight.ToText();
        }
        clsPONumberLog last;
        EXPECT_TRUE(last.Read("=", "5"));
        parts << POStatusName(last.Status());
        return parts.join(u' ');
    };
    const QString before = open();
    EXPECT_EQ(before,
              "$14,840.00 $150.00 $30.00 $150.00 $0.00 $6,000.00 $0.00 $8,000.00 $0.00 $0.00 $0.00 Complete");
    // Blanks the amounts billed of lines that go by quantity, sets back the status, puts the
    // commitment off by 5 and drops the freight billed. The upgrade has to arrive at the same
    // figures as before.
    Upgrade({R"(UPDATE "PO Pending Line" SET "Sum Invoiced" = 0 WHERE "Goes By Sum" = 0)",
             R"(UPDATE "PO Pending" SET Status = '3', "Is Complete" = 0 WHERE Status = '4')",
             R"(UPDATE "PO Number Log" SET Status = '3' WHERE Status = '4')",
             R"(UPDATE "PO Remaining" SET "Actual Issued" = "Actual Issued" + 5)",
             R"(ALTER TABLE "PO Pending Line" DROP COLUMN "Freight Invoiced")"});
    EXPECT_EQ(open(), before);
}

TEST_F(BilledOrderTest, WhateverHappensTheNextInvoicesEndTheOrder) {
    // Without a seed of its own the generator starts from the standard's default, so each run of
    // the test takes the same steps and a failure can be repeated. The trace names them, and the
    // rounds stop after the first that fails.
    std::mt19937 random;
    const auto any = [&](int below) { return int(random() % unsigned(below)); };
    const Item items[] = {
        {12, 73.45_usd}, {1, 1234.56_usd, "LS"}, {100, 9876.54_usd, "PCT"}, {0, 5432.10_usd, "LS"}};
    for (int round = 0; round < 60 && !HasFailure(); ++round) {
        const Item& item = items[any(4)];
        const bool hasTax = any(2), hasFreight = any(2);
        Order(item, hasTax ? 8.25 : 0, hasFreight ? 87.65_usd : 0_usd);
        // Only the item of 12 has a price for each piece, so its sum is 881.40. For the others the
        // cost is the sum of the whole line.
        Money sum = item.Quantity == 12 ? item.Cost.Times(12) : item.Cost;
        QStringList steps{sum.ToText()}, invoices;
        for (int step = 0; step < 6; ++step) {
            const int action = any(6);
            if (action < 2) {
                const APOrderInvoice next(QString::fromLatin1(Number));
                const APOrderInvoice::Item& open = next.Items.first();
                // One, two or three thirds of what is open, by amount for the lump sum and by
                // quantity for the rest. Pieces are rounded up to whole ones when they are billed.
                const double part =
                    (item.Quantity == 0 ? open.Amount.ToDouble() : open.Quantity) * (1 + any(3)) / 3;
                if (open.Amount < 100_usd) continue;
                steps << QStringLiteral("bill");
                invoices << Bill(
                    {item.Quantity == 12 ? std::ceil(part) : part, {}, any(3) ? 0_usd : -4.32_usd});
            } else if (action == 2 && !invoices.isEmpty()) {
                steps << QStringLiteral("process and delete");
                // Delete expects the question that is asked about a posted invoice, so what waits
                // is posted first.
                Process();
                Delete(invoices.takeLast());
            } else if (action == 3) {
                steps << QStringLiteral("remove");
                PayAndRemove(0);
                // Removed invoices can't be deleted any more, so the list must not offer them to a
                // later step.
                invoices.clear();
            } else if (action == 4 && item.Quantity != 12) {
                sum += 100_usd;
                steps << QStringLiteral("raise");
                Revise(item.Quantity, item.Unit, sum);
            }
            SCOPED_TRACE(steps.join(u' ').toStdString());
            const APOrderInvoice next(QString::fromLatin1(Number));
            // Holds after every kind of step: what is proposed and the goods billed add up to the
            // sum ordered, also for invoices that were removed and with adjustments in between.
            EXPECT_EQ(next.Billed() + next.Items.first().Billed.Goods, sum);
            const Money committed = Committed();
            // Works out the commitments afresh. If they differ from those kept up step by step,
            // one of the steps has posted a wrong amount.
            ASSERT_TRUE(RebuildNumberLog());
            EXPECT_EQ(Committed(), committed);
        }
        SCOPED_TRACE(steps.join(u' ').toStdString());
        if (APOrderInvoice(QString::fromLatin1(Number)).Billed()) Bill({});
        EXPECT_TRUE(State().endsWith(u"Complete")) << qPrintable(State());
    }
}

TEST_F(BilledOrderTest, ALumpSumComesBackWithoutItsQuantityAndAConfiscatedSumKeepsItsSign) {
    Order({0, 10_usd}, 0, 200_usd);
    APInvoiceEdit edit;
    ASSERT_TRUE(edit.Open("ACE", "LUMP"));
    APOrderInvoice drawn(QString::fromLatin1(Number));
    edit.DrawOn(drawn);
    edit.Invoice.RetainageRate = 10;
    edit.Invoice.ComputeRetainage();
    edit.Invoice.SpreadRetainage();
    edit.ChangeOrderLine(1, 5, 100_usd);
    EXPECT_EQ(edit.Invoice.Gross(), 500_usd);
    edit.ChangeOrderLine(1, 0, 100_usd);
    EXPECT_EQ(edit.Invoice.Gross(), 10_usd);
    edit.Invoice.Lines().front().RetainageReleased = true; // 21.00 of 210.00
    edit.Invoice.RetainageRate = 0;
    edit.Invoice.RetainageAmount = 0_usd;
    // The 10.00 of goods less the 21.00 of retainage. Recalculate drops a minus typed for goods
    // that come, but here the released retainage makes the amount truly negative, and the sign has
    // to stay.
    edit.Invoice.Gross = -11_usd;
    edit.Recalculate();
    EXPECT_EQ(edit.Invoice.Gross(), -11_usd);
}
