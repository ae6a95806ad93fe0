#include "po/OrderUpkeep.h"

#include "ap/EndedOrder.h"
#include "ap/clsAPInvoice.h"
#include "po/Catalog.h"
#include "po/POMessages.h"
#include "po/clsPONumberLog.h"
#include "po/clsPORemaining.h"

namespace {

int Process(const QString& task, const OrderChoice& choice, const SqlCondition& condition,
            const MayChangeOrders& ask, const std::function<bool(clsPOPending&)>& work) {
    int done = 0;
    const bool committed = RunInTransaction(CompanyDatabase(), POTitle, [&] {
        done = 0;
        const QStringList numbers = choice.Find(condition);
        Progress progress(task, int(numbers.size()));
        clsPOPending order;
        for (const QString& number : numbers) {
            progress.Advance();
            if (order.Read("=", number) && work(order)) ++done;
        }
        if (done && ask && !ask(done)) throw Abandoned{};
        if (!done) Abandon(QStringLiteral("No purchase order meets your selection criteria."), POTitle);
    });
    return committed ? done : 0;
}

void Remove(clsPOPending& order) {
    Release(order);
    clsPORevisions totals;
    for (clsPORevisions& revision : Each(totals, "PrimaryKey", order.Number())) revision.Delete();
    order.Delete(); // with its lines
}

bool CancelRest(clsPOPending& order) {
    RestoreTotals(order);
    Money invoiced;
    for (const clsPOPendingLine& line : order.Lines()) invoiced += line.NetInvoiced();
    clsPORevisions& totals = order.PORevision();
    totals.PreviousNet = totals.NetAmount();
    totals.NetInvoiced = invoiced;
    order.IsProcessed = "1";
    EndOrder(order);
    totals.DiscountAmount = totals.GrossAmount().Times(totals.DiscountRate() / 100);
    totals.Save();
    return true;
}

} // namespace

QStringList OrderChoice::Find(SqlCondition condition) const {
    condition &= RangeListToSQL(QStringLiteral("Vendor"), Vendors, 6);
    condition &= RangeListToSQL(QStringLiteral("Number"), Numbers, 10);
    condition &= RangeListToSQL(QStringLiteral("Job"), Jobs, 6);
    condition &= RangeListToSQL(QStringLiteral("Category"), Categories, 6);
    condition &= RangeListToSQL(QStringLiteral("Class"), Classes, 1);
    QStringList numbers;
    for (const Values& row :
         CompanyDatabase().Query(QStringLiteral(R"(SELECT Number FROM "PO Pending" WHERE %1 ORDER BY Number)")
                                     .arg(condition.Text.isEmpty() ? QStringLiteral("1") : condition.Text),
                                 condition.Bound))
        numbers << row[0].ToText();
    return numbers;
}

int CancelOpenQuantities(const OrderChoice& choice, const MayChangeOrders& ask) {
    return Process(QStringLiteral("Cancelling Open Quantities"), choice,
                   {QStringLiteral("Status BETWEEN '1' AND '3'"), {}}, ask, CancelRest);
}

int RemovePurchaseOrders(const OrderChoice& choice, Removal removal, const QDate& from, const QDate& to,
                         const MayChangeOrders& ask) {
    const bool issued = removal == Removal::Issued;
    // Nothing goes on which an invoice draws that still waits for its process, nor a pending order on which
    // any invoice does.
    SqlCondition condition{issued ? QStringLiteral(R"(Status >= '2' )"
                                                   R"(AND coalesce("Date Issued", "Date Entered") )"
                                                   R"(BETWEEN ? AND ? )"
                                                   R"(AND Number NOT IN (%1 WHERE "AP Invoices".Type = ?))")
                                  : QStringLiteral(R"(Status < '2' AND "Date Entered" BETWEEN ? AND ? )"
                                                   R"(AND Number NOT IN (%1))"),
                           {from, to}};
    condition.Text = condition.Text.arg(clsAPInvoice::OrdersDrawnOn);
    if (issued) condition.Bound << int(clsAPInvoice::Pending);
    return Process(
        QStringLiteral("Removing Purchase Orders"), choice, condition, ask, [issued](clsPOPending& order) {
            const auto& lines = order.Lines();
            const bool mayGo =
                issued ? order.Status() == POStatuses::Complete || !order.HasOpenLines()
                       : std::none_of(lines.begin(), lines.end(), [](const auto& l) { return l.IsBilled(); });
            if (mayGo) Remove(order);
            return mayGo;
        });
}

void RestoreTotals(clsPOPending& order) {
    Money gross, tax, freight, net, invoiced, original, variance;
    for (const clsPOPendingLine& line : order.Lines()) {
        gross += line.ExtendedCost();
        tax += line.SalesTax();
        freight += line.Freight();
        net += line.NetAmount();
        invoiced += line.NetInvoiced();
        original += line.OriginalNet();
        variance += line.VarianceAmount();
    }
    clsPORevisions& totals = order.PORevision();
    if (!totals.BookMark()) {
        order.PassTo(totals);
        totals.Postatus = order.Status();
        totals.NetInvoiced = invoiced;
        totals.PreviousNet = original;
        totals.VarianceAmount = variance;
        if (gross) {
            totals.TaxRate = 100 * tax.ToDouble() / gross.ToDouble();
            totals.FreightRate = 100 * freight.ToDouble() / gross.ToDouble();
        }
    } else if (totals.GrossAmount() == gross && totals.NetAmount() == net &&
               gross + totals.TaxAmount() + totals.FreightAmount() == net) {
        return;
    }
    totals.SetGross(gross);
    if (gross + tax + freight == net) { // else an invoice has changed the price of a line since
        totals.TaxAmount = tax;
        totals.FreightAmount = freight;
        totals.NetAmount = net;
    }
    SaveStamped(totals);
}

bool RebuildNumberLog() {
    return RunInTransaction(CompanyDatabase(), POTitle, [] {
        clsPOPending order;
        clsPONumberLog log;
        {
            Progress progress(QStringLiteral("Scanning for orphan records"), log.RecordCount());
            for (clsPONumberLog& row : Each(log)) {
                progress.Advance();
                if (!order.Read("=", row.Number())) row.Delete();
            }
        }
        if (clsPOPendingLine().RecordCount() == 0) return; // they are lost: better keep the orders
        Progress progress(QStringLiteral("Updating Number Log file"), order.RecordCount());
        for (clsPOPending& row : Each(order)) {
            progress.Advance();
            if (row.Lines().empty()) {
                log.Delete(row.Number());
                Remove(row);
                continue;
            }
            RestoreTotals(row);
            if (row.Status() == POStatuses::Pending && row.OriginalNet() != row.PORevision().NetAmount()) {
                row.OriginalNet = row.PORevision().NetAmount();
                SaveStamped(row);
            }
            WriteNumberLog(row);
        }
        CommitAll(CompanyDatabase());
    });
}
