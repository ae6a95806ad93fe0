#include "ap/APOrderInvoice.h"

#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "po/clsPORemaining.h"
#include "shared/values/Spread.h"

namespace {

constexpr int QuantityDecimals = 9;

struct Drawn {
    double Quantity = 0;
    Money Amount, Tax, Freight;

    void Add(const clsAPLine& line, int sign = 1) {
        Quantity += sign * line.LineQuantity();
        Amount += sign < 0 ? -line.Billed() : line.Billed();
        Tax += Money(sign * line.POSalesTax());
        Freight += Money(sign * line.POFreight());
    }
};

// What the invoices that wait for their process will change, by the order's lines.
QMap<int, Drawn> Waiting(const QString& order) {
    QMap<int, Drawn> lines;
    const auto add = [&](clsAPInvoice& invoice, int sign) {
        if (invoice.PO() != order) return;
        invoice.SignOrderCharges();
        for (const clsAPLine& line : invoice.Lines()) lines[line.LineNo()].Add(line, sign);
    };
    clsAPInvoice row;
    for (clsAPInvoice& pending : Each(row, "ByOrder", order, clsAPInvoice::Pending)) {
        if (pending.Operation() == u"9") continue;
        clsAPInvoice processed;
        if (processed.Read("=", pending.Vendor(), pending.Invoice(), clsAPInvoice::Processed))
            add(processed, -1);
        if (pending.Operation() != u"2") add(pending, 1);
    }
    return lines;
}

// What the processed invoices on file have billed
QMap<int, Drawn> Processed(const QString& order) {
    QMap<int, Drawn> lines;
    clsAPInvoice row;
    for (clsAPInvoice& invoice : Each(row, "ByOrder", order, clsAPInvoice::Processed)) {
        invoice.SignOrderCharges();
        for (const clsAPLine& line : invoice.Lines()) lines[line.LineNo()].Add(line);
    }
    return lines;
}

// Of an amount that was ordered without a quantity, before tax and freight
Money RestOf(const APOrderInvoice::Item& item) {
    const clsPOPendingLine& line = *item.Ordered;
    const Money net = line.NetAmount(), rest = line.OpenNet() - item.Waiting;
    return (rest < Money()) == (net < Money()) ? ShareOf(line.ExtendedCost(), rest, net).Rounded() : Money();
}

} // namespace

APOrderInvoice::APOrderInvoice(const QString& order) {
    if (!Order.Read("=", order)) return;
    const QMap<int, Drawn> waiting = Waiting(Order.Number());
    for (const clsPOPendingLine& line : Order.Lines()) {
        Item& item = Items.emplace_back(Item{&line});
        item.Open = FNR(line.OpenQuantity() - waiting.value(line.LineNo()).Quantity, QuantityDecimals);
        item.Waiting = waiting.value(line.LineNo()).Amount;
        if (line.HasQuantity())
            SetQuantity(item, item.Open);
        else
            item.Amount = RestOf(item);
    }
    SalesTax = ProposedSalesTax();
    Freight = ProposedFreight();
}

void APOrderInvoice::SetQuantity(Item& item, double quantity) {
    const clsPOPendingLine& line = *item.Ordered;
    item.Quantity = MeantQuantity(quantity, item.Open);
    if (line.HasQuantity())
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

Money APOrderInvoice::ProposedFreight() {
    const clsPORevisions& totals = Order.PORevision();
    return ShareOf(totals.FreightAmount(), Billed(), totals.GrossAmount()).Rounded();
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

QStringList APOrderInvoice::Changes(const Lines& then, clsAPInvoice& invoice) {
    if (then.isEmpty()) return {};
    const Lines now = APOrderInvoice(invoice.PO()).Billable();
    QStringList changes;
    for (const clsAPLine& billed : invoice.Lines()) {
        const auto drawn = then.find(billed.LineNo()), present = now.find(billed.LineNo());
        if (drawn == then.end()) continue;
        const QString name = QStringLiteral("Line %1, %2: ").arg(billed.LineNo()).arg(drawn->Name);
        if (present == now.end())
            changes << name + QStringLiteral("it is no longer ordered.");
        else if (FNR(std::abs(drawn->Open) - std::abs(present->Open), 4) > 0)
            changes << name +
                           QStringLiteral("%1 are open, no longer %2.").arg(present->Open).arg(drawn->Open);
        else if (present->UnitCost != drawn->UnitCost)
            changes << name + QStringLiteral("it costs %1, no longer %2.")
                                  .arg(present->UnitCost.ToText(), drawn->UnitCost.ToText());
    }
    return changes;
}

void EndOrder(const QString& number) {
    clsPOPending order;
    if (!order.Read("=", number)) return;
    Release(order);
    const QMap<int, Drawn> waiting = Waiting(order.Number()), processed = Processed(order.Number());
    Money gross, tax, freight;
    for (clsPOPendingLine& line : order.Lines()) {
        const Drawn drawn = waiting.value(line.LineNo()), billed = processed.value(line.LineNo());
        const Money former = line.NetAmount(), net = line.NetInvoiced() + drawn.Amount;
        line.QuantityOrdered = FNR(line.QuantityInvoiced() + drawn.Quantity, QuantityDecimals);
        if (billed.Amount == line.NetInvoiced()) {
            line.SalesTax = billed.Tax + drawn.Tax;
            line.Freight = billed.Freight + drawn.Freight;
        } else { // some of its invoices have been removed
            line.SalesTax = ShareOf(line.SalesTax(), net, former).Rounded();
            line.Freight = ShareOf(line.Freight(), net, former).Rounded();
        }
        line.ExtendedCost = net - line.SalesTax() - line.Freight();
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
