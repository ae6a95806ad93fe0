#include "Reports.h"
#include "ap/APInvoiceEdit.h"
#include "ap/APInvoiceRun.h"
#include "ap/APOrderInvoice.h"
#include "po/OrderUpkeep.h"
#include "po/POIssue.h"
#include "po/PurchaseOrders.h"
#include "po/clsPOCatalog.h"
#include <QTemporaryDir>

TEST_F(PurchaseOrderTest, AnInvoiceIsMadeOfAnOrderAndPostedInOneStep) {
    clsAPVendor vendor;
    ASSERT_TRUE(vendor.Read("=", "ACE"));
    vendor.RetainageRate = 10;
    vendor.Save();
    EnterOrder("7", {{12, 25_usd}, {3, 100_usd}}, 8, 2);
    MarkIssued("7");
    AddInvoice("ACE", "WAITS", clsAPInvoice::Pending);

    const auto bill = [&](const char* number, double share, const APInvoiceRun::Take& take) {
        APOrderInvoice drawn(QStringLiteral("7"));
        for (APOrderInvoice::Item& item : drawn.Items) APOrderInvoice::SetQuantity(item, item.Open * share);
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
    RevisedOrderTest() {
        ControlInfo().POIssueOverBudget = true;
        ControlInfo().Save();
    }
    void Order(const Item& item, double tax = 0, double freight = 0) {
        Number = QByteArray::number(++Orders);
        EnterOrder(Number.constData(), {item}, tax, freight);
        MarkIssued(Number.constData());
    }
    // The invoice waits.
    void Bill(const QString& invoice, const std::function<void(APOrderInvoice&)>& work) {
        APOrderInvoice drawn(QString::fromLatin1(Number));
        work(drawn);
        APInvoiceEdit edit;
        ASSERT_TRUE(edit.Open(QStringLiteral("ACE"), invoice));
        edit.DrawOn(drawn);
        ASSERT_TRUE(edit.Save());
    }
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
    void Delete(const QString& invoice) {
        APInvoiceEdit edit;
        ASSERT_TRUE(edit.Open(QStringLiteral("ACE"), invoice));
        User.Expect("Delete this invoice?", AnswerYes);
        ASSERT_TRUE(edit.Delete());
    }
    void Revise(Money sum) {
        PurchaseOrderEdit edit;
        ASSERT_TRUE(edit.Open(QString::fromLatin1(Number)));
        ASSERT_TRUE(edit.Line.MoveFirst());
        edit.Line.ExtendedCost = sum;
        edit.Line.UnitCost = sum.Times(1 / edit.Line.QuantityOrdered());
        ASSERT_TRUE(edit.Line.Save(edit.Line.BookMark()));
        edit.UpdateTotals();
        ASSERT_TRUE(edit.Save());
        POIssue run;
        run.Date = QDate(2010, 9, 20);
        run.PrintForms = false;
        run.Process();
    }
    // What is proposed next, what is committed with its tax, and the status; before and after the invoices are
    // processed
    void Expect(Money open, Money committed, const QString& status = POStatuses::Invoiced) {
        EXPECT_EQ(APOrderInvoice(QString::fromLatin1(Number)).Billed(), open);
        ASSERT_TRUE(APInvoiceRun().Process());
        EXPECT_EQ(APOrderInvoice(QString::fromLatin1(Number)).Billed(), open);
        clsPORemaining remaining;
        remaining.Read("=", "200", "100");
        EXPECT_EQ(remaining.ActualIssued() - remaining.ActualInvoiced(), committed);
        clsPOPending order;
        ASSERT_TRUE(order.Read("=", Number.constData()));
        EXPECT_EQ(order.Status(), status);
    }

    ReportTray Tray;
    QByteArray Number;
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
        for (const Money typed : {80_usd, 8000_usd}) APOrderInvoice::SetAmount(billed, typed); // a slip
        EXPECT_EQ(billed.Quantity, billed.Open) << "not more than is open";
        Correct(first, item.Quantity / 2, item.Quantity == 1 ? 10000_usd : 100_usd);
        Expect(7000_usd, 7560_usd);
        Bill(second, 7000_usd);
        Expect({}, {}, POStatuses::Complete);
        Revise(14000_usd);
        Expect(2000_usd, 2160_usd);
        Bill(last, 2000_usd);
        Expect({}, {}, POStatuses::Complete);
        Delete(last);
        Expect(2000_usd, 2160_usd);
        clsPOPendingLine line;
        ASSERT_TRUE(line.Read("=", Number.constData(), 1));
        EXPECT_EQ(line.SalesTax(), 1120_usd) << "of the sum";
        Bill(last + u'2', 2000_usd);
        Expect({}, {}, POStatuses::Complete);
    }
}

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

// Older programs noted only the quantity.
TEST_F(RevisedOrderTest, ASumThatAnOlderProgramHasChangedIsFollowedFromTheUpgradeOn) {
    for (const Item& item : {Item{100, 10000_usd, "PCT"}, Item{1, 10000_usd, "LS"}}) {
        Order(item, 8);
        Bill(QStringLiteral("A%1").arg(Orders), 4000_usd);
        ASSERT_TRUE(APInvoiceRun().Process());
        Revise(9000_usd);
        clsPOPendingLine line;
        ASSERT_TRUE(line.Read("=", Number.constData(), 1));
        line.QuantityInvoiced = 0.4 * item.Quantity;
        line.GoesBySum = false;
        ASSERT_TRUE(line.Save());
    }
    Order({100, 1000_usd, "PCT"}); // of this one an invoice has changed the price
    Bill(QStringLiteral("C"), 400_usd);
    Correct(QStringLiteral("C"), 40, 11_usd);
    Order({1, 1000_usd, "LS"}); // of this one, too, until the next invoice; then other things were revised
    for (const auto& [invoice, part, price] : {std::tuple("D", 0.4, 1100_usd), {"E", 0.3, 1000_usd}}) {
        Bill(QString::fromLatin1(invoice), 100_usd);
        Correct(QString::fromLatin1(invoice), part, price);
        ASSERT_TRUE(APInvoiceRun().Process());
    }
    Revise(1000_usd);
    CompanyDatabase().Execute("DELETE FROM \"AP Invoices\" WHERE PO = ?", {FormatKey("2", 10)}); // long paid
    ASSERT_TRUE(RebuildNumberLog());

    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("TW009.MDB"));
    for (const char* column : {"Goes By Sum", "Sum Invoiced"})
        CompanyDatabase().Execute(
            QStringLiteral("ALTER TABLE \"PO Pending Line\" DROP COLUMN \"%1\"").arg(QLatin1String(column)));
    CompanyDatabase().Execute(QStringLiteral("VACUUM INTO ?"), {path});
    CompanyDatabase().Open(path);
    CompanyLayout().Upgrade(CompanyDatabase());
    for (const auto& [number, open] :
         {std::pair("1", 5000_usd), {"2", 5000_usd}, {"3", 660_usd}, {"4", 300_usd}})
        EXPECT_EQ(APOrderInvoice(QString::fromLatin1(number)).Billed(), open) << number;
    clsPORemaining remaining;
    ASSERT_TRUE(remaining.Read("=", "200", "100"));
    const Money committed = remaining.ActualIssued();
    ASSERT_TRUE(RebuildNumberLog() && remaining.Read("=", "200", "100"));
    EXPECT_EQ(committed, remaining.ActualIssued());
}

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
    ASSERT_TRUE(buyer.Line.Save(buyer.Line.BookMark()));
    AddItem(buyer, {2, 100_usd});
    buyer.UpdateTotals();
    ASSERT_TRUE(buyer.Save());
    User.Expect("Line 1, Stud 2x4x8: 12 are open, no longer 10.\n"
                "Line 2, Beam, laminated, 24 feet: it was ordered since.",
                AnswerNo);
    EXPECT_FALSE(edit.Save());
}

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
    EXPECT_EQ(back.Billed(), -60_usd);
    EXPECT_EQ(back.Freight, 0_usd) << "it was never billed";
    APOrderInvoice::SetQuantity(back.Items.first(), -7);
    EXPECT_EQ(back.ProposedFreight(), -30_usd);
}

TEST_F(RevisedOrderTest, ALineOfWhichAPartIsBilledStays) {
    EnterOrder("1", {{10, 30_usd}, {1, 50_usd}});
    MarkIssued("1");
    Number = "1";
    Bill(QStringLiteral("A"), [](APOrderInvoice& drawn) {
        APOrderInvoice::SetQuantity(drawn.Items[0], 4);
        APOrderInvoice::SetQuantity(drawn.Items[1], 0);
    });
    const QString refusal = QStringLiteral("Invoices bill $120.00 of \"Stud 2x4x8\"");
    PurchaseOrderEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("1")));
    ASSERT_TRUE(edit.Line.MoveLast());
    EXPECT_TRUE(edit.MayDelete(edit.Line));
    ASSERT_TRUE(edit.Line.MoveFirst());
    for (const auto& attempt : {std::function<bool()>([&] { return edit.MayDelete(edit.Line); }),
                                std::function<bool()>([&] { return edit.Line.Delete() && edit.Save(); })}) {
        User.Expect(refusal);
        EXPECT_FALSE(attempt());
    }
}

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
        EXPECT_EQ(APOrderInvoice(QString::fromLatin1(Number)).Items.first().Ordered->Price(), right);
        ASSERT_TRUE(price.Read());
        EXPECT_EQ(price.OrderingUnitCost(), right);
    }
}
