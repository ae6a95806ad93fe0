#include "ap/APOrderInvoice.h"

#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "po/clsPORemaining.h"
#include "shared/values/Spread.h"

namespace {

constexpr int QuantityDecimals = 9;

// Of an amount that was ordered without a quantity, before tax and freight
Money RestOf(const APOrderInvoice::Item& item) {
    const clsPOPendingLine& line = *item.Ordered;
    const Money net = line.NetAmount(), rest = line.OpenNet() - item.Waiting;
    return (rest < Money()) == (net < Money()) ? ShareOf(line.ExtendedCost(), rest, net).Rounded() : Money();
}

} // namespace

void OrderBilling::Add(const clsAPLine& line, int sign) {
    const auto add = [sign](Money& sum, Money amount) { sum += sign < 0 ? -amount : amount; };
    Quantity += sign * line.LineQuantity();
    add(Amount, line.Billed());
    add(Tax, Money(line.POSalesTax()));
    add(Freight, Money(line.POFreight()));
}

void OrderBilling::Add(const OrderBilling& other) {
    Quantity += other.Quantity;
    Amount += other.Amount;
    Tax += other.Tax;
    Freight += other.Freight;
}

static void Add(QMap<int, OrderBilling>& lines, clsAPInvoice& invoice, int sign = 1) {
    invoice.SignOrderCharges();
    for (const clsAPLine& line : invoice.Lines()) lines[line.LineNo()].Add(line, sign);
}

QMap<int, OrderBilling> WaitingBilling(const QString& order) {
    QMap<int, OrderBilling> lines;
    clsAPInvoice row;
    for (clsAPInvoice& pending : Each(row, "ByOrder", order, clsAPInvoice::Pending)) {
        if (pending.Operation() == u"9") continue;
        clsAPInvoice processed;
        if (processed.Read("=", pending.Vendor(), pending.Invoice(), clsAPInvoice::Processed) &&
            processed.PO() == order)
            Add(lines, processed, -1);
        if (pending.Operation() != u"2") Add(lines, pending);
    }
    return lines;
}

QMap<int, OrderBilling> ProcessedBilling(clsPOPending& order) {
    QMap<int, OrderBilling> lines;
    clsAPInvoice row;
    for (clsAPInvoice& invoice : Each(row, "ByOrder", order.Number(), clsAPInvoice::Processed))
        Add(lines, invoice);
    for (const clsPOPendingLine& line : order.Lines()) {
        OrderBilling& billed = lines[line.LineNo()];
        const Money removed = line.NetInvoiced() - billed.Amount;
        billed.Quantity = line.QuantityInvoiced();
        billed.Amount = line.NetInvoiced();
        billed.Tax += ShareOf(line.SalesTax(), removed, line.NetAmount()).Rounded();
        billed.Freight += ShareOf(line.Freight(), removed, line.NetAmount()).Rounded();
    }
    return lines;
}

APOrderInvoice::APOrderInvoice(const QString& order) {
    if (!Order.Read("=", order)) return;
    const QMap<int, OrderBilling> waiting = WaitingBilling(Order.Number()),
                                  processed = ProcessedBilling(Order);
    for (const clsPOPendingLine& line : Order.Lines()) {
        Item& item = Items.emplace_back(Item{&line});
        const OrderBilling drawn = waiting.value(line.LineNo());
        const OrderBilling billed = processed.value(line.LineNo());
        freightBilled += drawn.Freight + billed.Freight;
        costBilled += drawn.Cost() + billed.Cost();
        item.Waiting = drawn.Amount;
        if (line.HasQuantity() && line.GoesBySum()) {
            item.Rest = line.ExtendedCost() - line.SumInvoiced() - drawn.Cost();
            item.Open = FNR(line.QuantityOf(item.Rest), QuantityDecimals);
        } else {
            item.Open = FNR(line.OpenQuantity() - drawn.Quantity, QuantityDecimals);
            if (!line.HasQuantity()) item.Rest = RestOf(item);
        }
        item.Amount = item.Rest;
        if (line.HasQuantity()) SetQuantity(item, item.Open);
    }
    SalesTax = ProposedSalesTax();
    Freight = ProposedFreight();
}

void APOrderInvoice::SetQuantity(Item& item, double quantity) {
    const clsPOPendingLine& line = *item.Ordered;
    item.Quantity = MeantQuantity(quantity, item.Open);
    if (line.GoesBySum() && item.Quantity == item.Open)
        item.Amount = item.Rest;
    else if (line.HasQuantity())
        item.Amount = line.CostOf(item.Quantity, line.Price(), line.QuantityOrdered() - item.Open);
}

void APOrderInvoice::SetAmount(Item& item, Money amount) {
    if (amount == item.Amount) return;
    item.Amount = amount;
    const clsPOPendingLine& line = *item.Ordered;
    if (!line.HasQuantity()) return;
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

// Not more than the other invoices have left of it; and of goods that go back not more than they have billed too much
Money APOrderInvoice::ProposedFreight() {
    const clsPORevisions& totals = Order.PORevision();
    const Money freight = totals.FreightAmount(), rest = freight - freightBilled;
    const Money share = ShareOf(freight, Billed(), totals.GrossAmount()).Rounded();
    if (share.IsZero()) return share;
    if ((share < Money()) != (freight < Money())) { // some of it goes back
        const Money kept = costBilled + Billed();
        const Money ofKept = kept.Abs() < totals.GrossAmount().Abs()
                                 ? ShareOf(freight, kept, totals.GrossAmount()).Rounded()
                                 : freight;
        const Money excess = ofKept - freightBilled;
        return share < Money() ? std::max(share, std::min(excess, Money()))
                               : std::min(share, std::max(excess, Money()));
    }
    return freight < Money() ? std::min(Money(), std::max(share, rest))
                             : std::max(Money(), std::min(share, rest));
}

void APOrderInvoice::Fill(clsAPInvoice& invoice, const clsAPVendor& vendor) {
    invoice.PO = Order.Number();
    invoice.Description = Order.Description();
    invoice.DiscountExpires = vendor.DefaultDate(invoice.InvoiceDate(), clsAPVendor::DiscountTerm);
    invoice.PayDate = vendor.DefaultDate(invoice.InvoiceDate(), clsAPVendor::PaymentTerm);
    invoice.DiscountRate = FNR(Order.PORevision().DiscountRate(), 2);
    bool takesRetainage = false;
    for (const Item& item : std::as_const(Items)) {
        if (FNR(item.Quantity, 2) == 0 && !item.Amount) continue;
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
        line.LineUnitCost = item.Ordered->Price();
        invoice.Gross = invoice.Gross() + line.Amount();
    }
    if (!takesRetainage) invoice.RetainageRate = 0;
    invoice.Adjustment = SalesTax + Freight;
    Spread taxShares(SalesTax, invoice.Gross()), freightShares(Freight, invoice.Gross());
    for (clsAPLine& line : invoice.Lines()) {
        const Money tax = taxShares.Next(line.Amount()), freight = freightShares.Next(line.Amount());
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
        lines.insert(item.Ordered->LineNo(), {item.Ordered->Name(), item.Open, item.Ordered->Price()});
    return lines;
}

QStringList APOrderInvoice::Changes(const Lines& then, clsAPInvoice& invoice, bool isLast) {
    if (then.isEmpty()) return {};
    const Lines now = APOrderInvoice(invoice.PO()).Billable();
    QStringList changes;
    const auto nameOf = [](int number, const Line& line) {
        return QStringLiteral("Line %1, %2: ").arg(number).arg(line.Name);
    };
    const auto opened = [](const Line& drawn, const Line& present) {
        return QStringLiteral("%1 are open, no longer %2.").arg(present.Open).arg(drawn.Open);
    };
    for (const clsAPLine& billed : invoice.Lines()) {
        const auto drawn = then.find(billed.LineNo()), present = now.find(billed.LineNo());
        if (drawn == then.end()) continue;
        const QString name = nameOf(billed.LineNo(), *drawn);
        if (present == now.end())
            changes << name + QStringLiteral("it is no longer ordered.");
        else if (FNR(std::abs(drawn->Open) - std::abs(present->Open), 4) > 0)
            changes << name + opened(*drawn, *present);
        else if (present->UnitCost != drawn->UnitCost)
            changes << name + QStringLiteral("it costs %1, no longer %2.")
                                  .arg(present->UnitCost.ToText(), drawn->UnitCost.ToText());
    }
    if (!isLast) return changes;
    for (const auto& [number, present] : now.asKeyValueRange()) { // it would end these too
        const auto drawn = then.find(number);
        if (drawn == then.end())
            changes << nameOf(number, present) + QStringLiteral("it was ordered since.");
        else if (FNR(std::abs(present.Open) - std::abs(drawn->Open), 4) > 0)
            changes << nameOf(number, present) + opened(*drawn, present);
    }
    return changes;
}

void EndOrder(const QString& number) {
    clsPOPending order;
    if (!order.Read("=", number)) return;
    Release(order);
    const QMap<int, OrderBilling> waiting = WaitingBilling(order.Number()),
                                  processed = ProcessedBilling(order);
    Money gross, tax, freight;
    for (clsPOPendingLine& line : order.Lines()) {
        OrderBilling billed = processed.value(line.LineNo());
        billed.Add(waiting.value(line.LineNo()));
        const Money net = billed.Amount;
        line.QuantityOrdered =
            FNR(line.GoesBySum() ? line.QuantityOf(billed.Cost()) : billed.Quantity, QuantityDecimals);
        line.SalesTax = billed.Tax;
        line.Freight = billed.Freight;
        line.ExtendedCost = billed.Cost();
        line.FollowSum();
        line.NetAmount = net;
        line.OriginalNet = net; // a change that waited for its issue is settled too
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
    order.SaveWhole();
    Commit(order);
}
