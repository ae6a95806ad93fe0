#include "ap/APOrderInvoice.h"

#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"

void AddBilling(QMap<int, OrderBilling>& lines, clsAPInvoice& invoice, bool isTaken) {
    invoice.SignOrderCharges();
    for (const clsAPLine& line : invoice.Lines())
        lines[line.LineNo()] += isTaken ? -line.Drawn() : line.Drawn();
}

QMap<int, OrderBilling> WaitingBilling(const QString& order, Database& database, const QByteArray& schema) {
    QMap<int, OrderBilling> lines;
    clsAPInvoice row(database), processed(database);
    for (clsAPInvoice* invoice : {&row, &processed}) invoice->Schema(schema);
    for (clsAPInvoice& pending : Each(row, "ByOrder", order, clsAPInvoice::Pending)) {
        if (pending.Operation() == clsAPInvoice::Drop) continue;
        if (processed.Read("=", pending.Vendor(), pending.Invoice(), clsAPInvoice::Processed) &&
            processed.PO() == order)
            AddBilling(lines, processed, true);
        if (pending.Operation() != clsAPInvoice::Remove) AddBilling(lines, pending);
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
