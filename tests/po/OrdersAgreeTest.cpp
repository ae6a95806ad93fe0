#include "Reports.h"
#include "ap/APInvoiceEdit.h"
#include "ap/APInvoiceRun.h"
#include "ap/APOrderInvoice.h"
#include "ap/Checks.h"
#include "ap/Retainage.h"
#include "jc/JobCost.h"
#include "po/OrderChoice.h"
#include "po/OrderUpkeep.h"
#include "po/POClone.h"
#include "po/POIssue.h"
#include "po/POReprice.h"
#include "po/PurchaseOrderEdit.h"
#include "po/clsPONumberLog.h"
#include "po/clsPORemaining.h"
#include <random>

namespace {

// Orders as buyers enter, revise, issue, bill and drop them in any order
class OrdersAgree : public CheckRunBooks<JobCostTest> {
protected:
    OrdersAgree() {
        AddAccount(50100, "D", {});
        clsJCJob job;
        job.AddNew();
        job.Job = "201";
        job.Save();
        for (const char* number : {"200", "201"}) AddCategory("150", "Roof", number);
        AddCategory("100", "Framing", "201");
        clsAPVendor vendor;
        vendor.Read("=", "ACE");
        vendor.RetainageRate = 10;
        vendor.Save();
        SetUserInterface(&Everyone);
    }
    ~OrdersAgree() override { SetUserInterface(&User); }

    int Any(int below) { return int(Random() % unsigned(below)); }
    QString AnyOrder() {
        return !OpenOrder.isEmpty() && Any(4) ? OpenOrder : FormatKey(QString::number(1 + Any(8)), 10);
    }

    void ChangeLine(clsPOPendingLine& line) {
        line.Category = Any(3) ? "100" : "150";
        line.UnitCost = Money::FromCents(100 + Any(9000));
        line.QuantityOrdered = Any(4) ? 1 + Any(20) : -1 - Any(20); // some goes back
        line.OrderingUnit = "EA";
        line.ExtendedCost = line.UnitCost().Times(line.QuantityOrdered());
        if (Any(5) == 0) { // a subcontract
            line.OrderingUnit = "PCT";
            line.QuantityOrdered = 100;
            line.ExtendedCost = Money::FromCents(100000 + Any(99999));
            line.UnitCost = line.ExtendedCost().Times(0.01);
        } else if (Any(4) == 0) { // a typed amount, perhaps without a quantity
            line.ExtendedCost = Money::FromCents(10000 + Any(99999));
            if (Any(2)) line.QuantityOrdered = 0;
        }
        line.VarianceAmount = Money::FromCents(Any(3) ? 0 : Any(500));
    }
    void Enter() {
        PurchaseOrderEdit edit;
        ASSERT_TRUE(edit.Open(AnyOrder()));
        const bool isDisturbed = OpenOrder.isEmpty() && Any(4) == 0;
        if (isDisturbed) { // a colleague works on it meanwhile
            OpenOrder = edit.Order.Number();
            for (int actions = 1 + Any(3); actions; --actions) Act(Any(Actions));
            OpenOrder.clear();
        }
        edit.Order.Vendor = "ACE";
        if (edit.IsNew() || Any(6) == 0) edit.Order.Job = Any(2) ? "200" : "201";
        edit.Order.Class = "M";
        edit.Order.GLAccount = 50100;
        edit.Order.OverrunBudget = true;
        if (edit.Order.IsProcessed() == u"1") edit.Order.IsComplete = Any(5) == 0;
        if (Any(2)) edit.Totals.TaxRate = 8.25;
        if (Any(2)) edit.Totals.FreightRate = Any(3);
        clsPOPendingLine& line = edit.Line;
        for (clsPOPendingLine& item : Each(line)) {
            if (Any(4) == 0 && edit.MayDelete(item)) {
                item.Delete();
            } else if (Any(3) == 0) {
                ChangeLine(item);
                item.Save();
            }
        }
        for (int added = edit.IsNew() || line.RecordCount() == 0 ? 1 + Any(3) : Any(2); added; --added) {
            const int number = edit.NextLineNumber();
            line.AddNew();
            line.Number = edit.Order.Number();
            line.LineNo = number;
            line.Division = "1";
            line.ItemCode = "STUD";
            ChangeLine(line);
            ASSERT_TRUE(line.Save());
        }
        edit.UpdateTotals();
        if (Any(4) == 0) {
            edit.Totals.FreightAmount = Money::FromCents(Any(9999));
            edit.UpdateRate(edit.Totals.FreightRate, edit.Totals.FreightAmount());
        }
        ASSERT_EQ(edit.Missing(), PurchaseOrderEdit::Nothing);
        // Another number, perhaps that of an order which was billed and is gone
        if (edit.IsNumberTaken() || (edit.IsNew() && Any(4) == 0)) {
            EXPECT_TRUE(edit.Renumber(AnyOrder()));
        }
        EXPECT_TRUE(edit.Save() || isDisturbed || edit.IsNumberTaken());
    }
    void Issue() {
        POIssue run;
        run.Date = QDate(2010, 9, 20);
        run.PrintForms = false;
        if (Any(2)) run.Numbers = AnyOrder();
        run.Process();
    }
    void Bill() {
        APOrderInvoice drawn(AnyOrder());
        if (drawn.Order.Number().isEmpty()) return;
        for (APOrderInvoice::Item& item : drawn.Items)
            if (Any(2)) APOrderInvoice::SetQuantity(item, Any(9) ? Any(std::max(0, int(item.Open)) + 1) : -1);
        for (APOrderInvoice::Item& item : drawn.Items)
            if (item.Amount && Any(4) == 0) APOrderInvoice::SetAmount(item, item.Amount.Times(0.3));
        drawn.SalesTax = drawn.ProposedSalesTax();
        drawn.Freight = drawn.ProposedFreight();
        drawn.IsLast = Any(4) == 0;
        if (!drawn.Billed()) return;
        const double before = drawn.IsLast ? 0 : OpenOfEnded(drawn.Order.Number());
        APInvoiceEdit edit;
        ASSERT_TRUE(edit.Open("ACE", QString::number(++Invoices)));
        edit.DrawOn(drawn);
        EXPECT_TRUE(edit.Save());
        ExpectEnded(drawn.Order.Number(), before);
    }
    // What deleted invoices have left open of an order that has ended, in pieces or dollars
    static double OpenOfEnded(const QString& number) {
        double open = 0;
        const APOrderInvoice next(number);
        for (const APOrderInvoice::Item& item : next.Items)
            open += std::abs(item.Ordered->GoesByAmount() ? item.Rest.ToDouble() : item.Open);
        return next.Order.Ended() ? open : 0;
    }
    // Nothing else is, once an invoice was saved.
    static void ExpectEnded(const QString& number, double before) {
        EXPECT_LE(OpenOfEnded(number), before + 0.0001);
    }
    void ChangeInvoice() {
        APInvoiceEdit edit;
        if (!Invoices || !edit.Open("ACE", QString::number(1 + Any(Invoices))) ||
            edit.State() == APInvoiceEdit::New)
            return;
        const QString order = edit.Invoice.PO();
        const double before = OpenOfEnded(order);
        if (Any(2)) {
            const bool isTakenBack = edit.State() == APInvoiceEdit::WaitingDeletion || edit.IsChange();
            if (edit.Delete() && isTakenBack) ExpectEnded(order, before);
            return;
        }
        if (edit.Invoice.Lines().empty()) return;
        if (Any(2)) {
            if (Any(3) == 0) edit.CreditMemo = !edit.CreditMemo;
            edit.Invoice.Adjustment = edit.Invoice.Adjustment() + Money::FromCents(Any(2000) - 700);
            edit.Recalculate();
            EXPECT_EQ(edit.GeneralLedgerTotal(), edit.Invoice.NetAmount());
            double charges = 0;
            for (const clsAPLine& line : edit.Invoice.Lines())
                charges += line.POSalesTax() + line.POFreight();
            EXPECT_EQ(Money(charges).Rounded(), edit.Invoice.Adjustment());
        }
        const clsAPLine& line = edit.Invoice.Lines().front();
        if (!line.RetainageReleased()) {
            // Not among the arguments, whose order the compiler chooses: the steps would differ.
            const int quantity = Any(4) ? 1 + Any(9) : -1 - Any(9);
            edit.ChangeOrderLine(line.Line(), quantity, Money::FromCents(100 + Any(5000)));
        }
        EXPECT_TRUE(edit.Save());
        ExpectEnded(order, before);
    }
    void Delete() {
        PurchaseOrderEdit edit;
        const QString number = AnyOrder();
        if (clsPOPending().Read("=", number) && edit.Open(number)) edit.Delete();
    }

    void Upkeep() {
        switch (Any(5)) {
        case 0: {
            POClone run;
            run.Originals.Numbers = AnyOrder();
            run.Number = AnyOrder();
            if (Any(2)) run.Job = Any(2) ? "200" : "201";
            if (Any(2)) run.TaxRate = 7;
            run.Run();
            break;
        }
        case 1: {
            POReprice run;
            run.Numbers = AnyOrder();
            if (Any(2)) run.TaxRate = Any(9);
            if (Any(2)) run.FreightRate = Any(3);
            run.Run();
            break;
        }
        case 2: {
            const Removal kind = Any(2) ? Removal::Issued : Removal::Pending;
            RemovePurchaseOrders({.Numbers = AnyOrder()}, kind, QDate(2001, 1, 1), QDate(2100, 1, 1));
            break;
        }
        case 3:
            RebuildNumberLog();
            break;
        default:
            CancelOpenQuantities({.Numbers = AnyOrder()});
        }
    }

    static constexpr int Actions = 12;
    void Act(int action) {
        switch (action) {
        case 0:
        case 1:
        case 2:
            Enter();
            break;
        case 3:
        case 4:
            Issue();
            break;
        case 5:
        case 6:
            Bill();
            break;
        case 7:
            ChangeInvoice();
            break;
        case 8:
            ProcessRetainage(Any(2) ? Retainage::Release : Retainage::Confiscate, {}, {});
            break;
        case 9:
            Delete();
            break;
        case 10:
            Upkeep();
            break;
        default:
            APInvoiceRun().Process();
        }
    }

    void Compare() {
        struct Sums {
            Money Issued, Invoiced, Variance;
        };
        QMap<std::pair<QString, QString>, Sums> sums; // of jobs and their categories
        clsPOPending row;
        for (clsPOPending& order : Each(row)) {
            SCOPED_TRACE(order.Number().toStdString() + " " + order.Status().toStdString());
            Money gross, net, invoiced, variance;
            QMap<int, Money> goods;
            clsAPInvoice drawn;
            for (clsAPInvoice& invoice : Each(drawn, "ByOrder", order.Number(), clsAPInvoice::Processed)) {
                invoice.SignOrderCharges();
                for (const clsAPLine& line : invoice.Lines()) goods[line.LineNo()] += line.Drawn().Goods;
            }
            for (const clsPOPendingLine& line : order.Lines()) {
                gross += line.ExtendedCost();
                net += line.NetAmount();
                invoiced += line.NetInvoiced();
                variance += line.VarianceAmount();
                Sums& category = sums[{order.Job(), line.Category()}];
                category.Issued += line.NetInvoiced() + (order.IsComplete() ? Money() : line.Committed());
                category.Invoiced += line.NetInvoiced();
                if (order.DateIssued().isValid()) category.Variance += line.VarianceAmount();
                if (line.NetAmount() > Money()) {
                    EXPECT_TRUE(line.OpenNet() >= Money() && line.Committed() >= Money()) << line.LineNo();
                }
                EXPECT_EQ(
                    line.NetInvoiced(),
                    CompanyDatabase()
                        .QueryValue(
                            QStringLiteral(R"(SELECT sum(l.Amount + l."Retainage amount") FROM "AP Lines" l )"
                                           R"(JOIN "AP Invoices" USING (Vendor, Invoice, Type) )"
                                           R"(WHERE Type = 1 AND PO = ? AND "Line No" = ?)"),
                            {order.Number(), line.LineNo()})
                        .ToMoney())
                    << line.LineNo();
                EXPECT_EQ(line.SumInvoiced(), goods.value(line.LineNo()));
                if (order.Status() == POStatuses::Issued) {
                    EXPECT_EQ(line.OriginalNet(), line.NetAmount());
                }
            }
            const clsPORevisions& totals = order.PORevision();
            EXPECT_EQ(totals.GrossAmount(), gross);
            EXPECT_EQ(totals.NetAmount(), net);
            EXPECT_EQ(totals.VarianceAmount(), variance);
            if (order.Status() == POStatuses::Pending) {
                EXPECT_EQ(order.OriginalNet(), net);
            }
            EXPECT_EQ(totals.NetInvoiced(), invoiced);
            EXPECT_EQ(totals.Postatus(), order.Status());
            clsPONumberLog log;
            EXPECT_TRUE(log.Read("=", order.Number()));
            EXPECT_EQ(log.Status(), order.Status());
            EXPECT_EQ(log.Revision(), order.Revision());
            EXPECT_EQ(log.Job(), order.Job());
            EXPECT_EQ(log.NetAmount(), net);
            EXPECT_EQ(log.IsProcessed(), order.IsProcessed());
        }
        clsPORemaining remaining;
        for (const clsPORemaining& committed : Each(remaining)) {
            SCOPED_TRACE(committed.Job().toStdString() + committed.Category().toStdString());
            const Sums category = sums.take({committed.Job(), committed.Category()});
            EXPECT_EQ(committed.ActualIssued(), category.Issued);
            EXPECT_EQ(committed.ActualInvoiced(), category.Invoiced);
            EXPECT_EQ(committed.ActualVariance(), category.Variance);
        }
        for (const Sums& missing : std::as_const(sums))
            EXPECT_FALSE(missing.Issued || missing.Invoiced || missing.Variance);
        clsJCCategory charged;
        for (const clsJCCategory& category : Each(charged))
            EXPECT_EQ(category.Actual(),
                      CompanyDatabase()
                          .QueryValue(QStringLiteral(R"(SELECT sum(Amount) FROM "AP Lines" )"
                                                     R"(WHERE Type = 1 AND Job = ? AND Category = ?)"),
                                      {category.Job(), category.Category()})
                          .ToMoney())
                << category.Job().toStdString() << category.Category().toStdString();
    }

    Consenting Everyone;
    ReportTray Tray;
    std::mt19937 Random;
    int Invoices = 0;
    QString OpenOrder; // at which somebody works
};

} // namespace

TEST_F(OrdersAgree, ToTheCentWhateverIsDone) {
    for (int step = 0; step < 300 && !HasFailure(); ++step) {
        const int action = Any(Actions);
        SCOPED_TRACE(QStringLiteral("step %1, action %2").arg(step).arg(action).toStdString());
        Act(action);
        Compare();
    }
}
