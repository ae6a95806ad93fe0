#include "ap/APOrderInvoice.h"

#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "po/clsPORemaining.h"
#include "shared/Messages.h"

static constexpr int QuantityDecimals = 9;

static void Add(QMap<int, OrderBilling>& lines, clsAPInvoice& invoice, bool isTaken = false) {
    invoice.SignOrderCharges();
    for (const clsAPLine& line : invoice.Lines())
        lines[line.LineNo()] += isTaken ? -line.Drawn() : line.Drawn();
}

QMap<int, OrderBilling> WaitingBilling(const QString& order, Database& database, const QByteArray& schema) {
    QMap<int, OrderBilling> lines;
    clsAPInvoice row(database), processed(database);
    for (clsAPInvoice* invoice : {&row, &processed}) invoice->Schema(schema);
    for (clsAPInvoice& pending : Each(row, "ByOrder", order, clsAPInvoice::Pending)) {
        if (pending.Operation() == u"9") continue;
        if (processed.Read("=", pending.Vendor(), pending.Invoice(), clsAPInvoice::Processed) &&
            processed.PO() == order)
            Add(lines, processed, true);
        if (pending.Operation() != u"2") Add(lines, pending);
    }
    return lines;
}

APOrderInvoice::APOrderInvoice(const QString& order) {
    if (!Order.Read("=", order)) return;
    const QMap<int, OrderBilling> waiting = WaitingBilling(Order.Number());
    for (const clsPOPendingLine& line : Order.Lines()) {
        Item& item = Items.emplace_back(Item{&line, line.Billed() + waiting.value(line.LineNo())});
        if (line.GoesByAmount()) {
            item.Amount = item.Rest = line.OpenSum(item.Billed);
            item.Open = FNR(line.QuantityOf(item.Rest), QuantityDecimals);
        } else {
            item.Open = FNR(line.QuantityOrdered() - item.Billed.Quantity, QuantityDecimals);
        }
        if (line.HasQuantity()) SetQuantity(item, item.Open);
    }
    SalesTax = ProposedSalesTax();
    Freight = ProposedFreight();
}

void APOrderInvoice::SetQuantity(Item& item, double quantity) {
    const clsPOPendingLine& line = *item.Ordered;
    item.Quantity = MeantQuantity(quantity, item.Open);
    if (line.IsLumpSum()) return;
    if (line.GoesBySum() && item.Quantity == item.Open)
        item.Amount = item.Rest;
    else
        item.Amount = line.CostOf(item.Quantity, line.Price(), line.QuantityOrdered() - item.Open);
}

void APOrderInvoice::SetAmount(Item& item, Money amount) {
    if (amount == item.Amount) return;
    item.Amount = amount;
    const clsPOPendingLine& line = *item.Ordered;
    if (line.IsLumpSum()) return;
    const double many = std::max(100.0, std::abs(line.QuantityOrdered()));
    const Money cost = line.CostOf(many, line.Price());
    if (cost) item.Quantity = FNR(many * amount.ToDouble() / cost.ToDouble(), QuantityDecimals);
}

Money APOrderInvoice::Billed() const {
    Money total;
    for (const Item& item : Items) total += item.Amount;
    return total;
}

Money APOrderInvoice::ProposedSalesTax() {
    const clsPORevisions& totals = Order.PORevision();
    const Money billed = Billed();
    return billed == totals.GrossAmount() ? totals.TaxAmount() : billed.Times(totals.TaxRate() / 100);
}

Money APOrderInvoice::ProposedFreight() {
    QList<Money> ordered;
    for (const Item& item : std::as_const(Items)) ordered << item.Ordered->ExtendedCost();
    const Money whole = Order.PORevision().FreightAmount();
    const Spread freight(whole, ordered);
    const auto due = [&](Money billed) {
        const Money goods = freight.Whole();
        const Money part = std::clamp(billed, std::min(goods, Money()), std::max(goods, Money()));
        return ShareOf(whole, part, goods).Rounded();
    };
    Money before, after;
    for (const Item& item : std::as_const(Items)) {
        before += freight.Counted(item.Billed.Goods);
        after += freight.Counted(item.Billed.Goods + item.Amount);
    }
    const Money now = due(after);
    return OpenFreight(now - due(before), now);
}

Money APOrderInvoice::OpenFreight(Money own, Money due) const {
    for (const Item& item : Items) due -= item.Billed.Freight;
    if ((due < Money()) != (own < Money())) return {};
    return own < Money() ? std::max(due, own) : std::min(due, own);
}

void APOrderInvoice::Fill(clsAPInvoice& invoice, const clsAPVendor& vendor) {
    invoice.PO = Order.Number();
    invoice.Description = Order.Description();
    invoice.DiscountExpires = vendor.DefaultDate(invoice.InvoiceDate(), clsAPVendor::DiscountTerm);
    invoice.PayDate = vendor.DefaultDate(invoice.InvoiceDate(), clsAPVendor::PaymentTerm);
    invoice.DiscountRate = FNR(Order.PORevision().DiscountRate(), 2);
    bool takesRetainage = false;
    for (const Item& item : std::as_const(Items)) {
        if (!item.IsChosen()) continue;
        const short number = invoice.NextLineNumber();
        clsAPLine& line = invoice.Lines.Add();
        line.Vendor = invoice.Vendor();
        line.Invoice = invoice.Invoice();
        line.Line = number;
        if (!Order.Job().isEmpty() && !item.Ordered->Category().isEmpty() && !Order.Class().isEmpty()) {
            line.Job = Order.Job();
            line.Category = item.Ordered->Category();
            line.Class = Order.Class();
            takesRetainage = true;
        }
        line.Account = Order.GLAccount();
        line.Amount = item.Amount;
        line.LineNo = item.Ordered->LineNo();
        line.LineQuantity = item.Quantity;
        line.LineUnitCost = line.POUnitCost = item.Ordered->Price();
        invoice.Gross = invoice.Gross() + line.Amount();
    }
    if (!takesRetainage) invoice.RetainageRate = 0;
    invoice.Adjustment = SalesTax + Freight;
    QList<Money> goods;
    for (const clsAPLine& line : invoice.Lines()) goods << line.Amount();
    OrderCharges charges(SalesTax, Order.PORevision().TaxRate(), Freight, goods);
    for (clsAPLine& line : invoice.Lines()) {
        const auto [tax, freight] = charges.Next(line.Amount());
        line.POSalesTax = tax.ToDouble();
        line.POFreight = freight.ToDouble();
        line.Amount = line.Amount() + tax + freight;
    }
    invoice.ComputeRetainage();
    invoice.Withhold(vendor);
    invoice.ComputeDiscount();
    invoice.SpreadRetainage();
}

APOrderInvoice::Lines APOrderInvoice::Billable() const {
    Lines lines;
    for (const Item& item : Items)
        lines.insert(item.Ordered->LineNo(),
                     {item.Ordered->Name(), item.Open, item.Rest, item.Ordered->Price()});
    return lines;
}

QStringList APOrderInvoice::Changes(const Lines& then, clsAPInvoice& invoice, bool isLast) {
    if (then.isEmpty()) return {};
    const Lines now = APOrderInvoice(invoice.PO()).Billable();
    QStringList changes;
    const auto nameOf = [](int number, const Line& line) {
        return QStringLiteral("Line %1, %2: ").arg(number).arg(line.Name);
    };
    // Of a line without a quantity the amounts tell it.
    const auto isMore = [](const Line& one, const Line& other) {
        const double more = std::abs(one.Open) - std::abs(other.Open);
        return FNR(more, 4) != 0 ? more > 0 : one.Rest.Abs() > other.Rest.Abs();
    };
    const auto opened = [](const Line& drawn, const Line& present) {
        const bool isSum = FNR(std::abs(drawn.Open) - std::abs(present.Open), 4) == 0;
        const auto text = [isSum](const Line& line) {
            return isSum ? line.Rest.ToText() : QString::number(line.Open);
        };
        return QStringLiteral("%1 open, was %2").arg(text(present), text(drawn));
    };
    for (const clsAPLine& billed : invoice.Lines()) {
        const auto drawn = then.find(billed.LineNo()), present = now.find(billed.LineNo());
        if (drawn == then.end()) continue;
        const QString name = nameOf(billed.LineNo(), *drawn);
        if (present == now.end())
            changes << name + QStringLiteral("no longer ordered");
        else if (isMore(*drawn, *present))
            changes << name + opened(*drawn, *present);
        else if (present->UnitCost != drawn->UnitCost)
            changes << name + QStringLiteral("unit cost %1, was %2")
                                  .arg(present->UnitCost.ToText(), drawn->UnitCost.ToText());
    }
    if (!isLast) return changes;
    for (const auto& [number, present] : now.asKeyValueRange()) { // it would end these too
        const auto drawn = then.find(number);
        if (drawn == then.end())
            changes << nameOf(number, present) + QStringLiteral("ordered since");
        else if (isMore(present, *drawn))
            changes << nameOf(number, present) + opened(*drawn, present);
    }
    return changes;
}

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
    if (former) Add(lines, *former, true);
    Add(lines, invoice);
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
