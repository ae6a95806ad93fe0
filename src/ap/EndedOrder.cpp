#include "ap/EndedOrder.h"

#include "ap/APOrderInvoice.h"
#include "ap/clsAPInvoice.h"
#include "shared/Messages.h"

void TakeInvoiced(clsPOPending& order, const QMap<int, OrderBilling>& open) {
    order.BeginChange();
    const QMap<int, OrderBilling> waiting = WaitingBilling(order.Number(), order.DataFile(), order.Schema());
    Money gross, tax, freight;
    for (clsPOPendingLine& line : order.Lines()) {
        const OrderBilling ordered = line.Billed() + waiting.value(line.LineNo()) + open.value(line.LineNo());
        if (line.IsLumpSum()) line.GoesBySum = true; // whatever quantity its invoices name
        line.QuantityOrdered =
            FNR(line.GoesBySum() ? line.QuantityOf(ordered.Goods) : ordered.Quantity, QuantityDecimals);
        line.ExtendedCost = ordered.Goods;
        line.SalesTax = ordered.Tax();
        line.Freight = ordered.Freight;
        line.FollowSum();
        if (line.SumQuantity() != 0 && line.HasQuantity()) line.SumQuantity = line.QuantityOrdered;
        line.NetAmount = ordered.Net;
        line.OriginalNet = ordered.Net; // a change that waited for its issue is settled too
        line.AdjustedNet = Money();
        gross += line.ExtendedCost();
        tax += line.SalesTax();
        freight += line.Freight();
    }
    clsPORevisions& totals = order.PORevision();
    totals.GrossAmount = gross;
    totals.TaxAmount = tax;
    totals.FreightAmount = freight;
    totals.NetAmount = gross + tax + freight;
    totals.DiscountAmount = totals.NetAmount().Times(totals.DiscountRate() / 100);
    order.EndChange();
}

void EndOrder(clsPOPending& order) {
    if (!order.Ended())
        for (clsPOPendingLine& line : order.Lines()) {
            line.UnitCost = line.Price(); // if some comes after all
            line.SumQuantity = line.IsOneSum() ? 1 : 0;
        }
    order.Ended = true;
    TakeInvoiced(order);
}

EndedOrder::EndedOrder(const QString& number) {
    if (!order.Read("=", number) || !order.Ended()) {
        order.AddNew();
        return;
    }
    const QMap<int, OrderBilling> waiting = WaitingBilling(order.Number());
    for (const clsPOPendingLine& line : order.Lines()) {
        const OrderBilling billed = line.Billed() + waiting.value(line.LineNo());
        if (line.IsOpenAfter(billed)) open.insert(line.LineNo(), line.Ordered() + -billed);
    }
}

void EndedOrder::Bill(clsAPInvoice& invoice, clsAPInvoice* former) {
    QMap<int, OrderBilling> lines;
    if (former) AddBilling(lines, *former, true);
    AddBilling(lines, invoice);
    for (const clsPOPendingLine& line : order.Lines()) {
        const auto rest = open.find(line.LineNo());
        if (rest == open.end()) continue;
        const OrderBilling billed = lines.value(line.LineNo());
        const double part = line.GoesByAmount() ? billed.Goods.ToDouble() / rest->Goods.ToDouble()
                                                : billed.Quantity / rest->Quantity;
        if (part < 1)
            *rest = rest->Part(1 - std::max(part, 0.0));
        else
            open.erase(rest);
    }
}

void EndedOrder::Enter(clsAPInvoice& invoice) {
    const QMap<int, OrderBilling> before = open;
    Bill(invoice);
    for (const clsPOPendingLine& line : order.Lines()) {
        const auto rest = open.find(line.LineNo());
        // Of an order that was ticked as complete more was ordered, unless a deletion waits.
        if (rest == open.end() || (order.IsComplete() && line.IsOpenAfter(line.Billed()))) continue;
        if (rest->Net != before[line.LineNo()].Net) *rest = {};
    }
}

void EndedOrder::Reopen(clsAPInvoice& deleted) {
    deleted.SignOrderCharges();
    for (const clsPOPendingLine& ordered : order.Lines())
        for (const clsAPLine& line : deleted.Lines()) {
            OrderBilling billed = line.Drawn();
            const bool isCredit = (billed.Goods < Money()) != (ordered.ExtendedCost() < Money());
            if (line.LineNo() != ordered.LineNo() || isCredit) continue; // the goods stay after all
            const Money price = line.LineUnitCost().Rounded(), present = ordered.UnitCost().Rounded();
            const Money next = present == price ? line.POUnitCost() : ordered.UnitCost();
            if (!ordered.GoesByAmount() && next && next.Rounded() != price) {
                billed.Goods = next.Times(billed.Quantity);
                billed.Net =
                    billed.Goods + billed.Goods.Times(order.PORevision().TaxRate() / 100) + billed.Freight;
            }
            open[line.LineNo()] += billed;
        }
}

void EndedOrder::Follow() {
    if (order.Ended() && order.Read("=", order.Number())) TakeInvoiced(order, open);
}

void TellEndedOrder(const clsAPInvoice& invoice, const QString& title) {
    clsPOPending order;
    if (!invoice.EndsOrder() || !order.Read("=", invoice.PO()) || !order.Ended()) return;
    AppMsgBox(QStringLiteral("Invoice %1 was the last for purchase order %2: what was not invoiced is no "
                             "longer ordered.\nIf more is coming, open the order, enter its quantities "
                             "again, and save it without \"PO Complete\".")
                  .arg(invoice.Invoice().trimmed(), invoice.PO().trimmed()),
              InformationIcon, title);
}
