#include "conversion/ConvertedInvoice.h"

#include "ap/APLibrary.h"
#include "ap/clsAPCheck.h"
#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "ar/clsARInvoice.h"
#include "ar/clsARReceipt.h"
#include "gl/InvoiceMonths.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCPayment.h"
#include "shared/values/Spread.h"

namespace {

using Lines = QList<clsAPLine*>;

Money TotalOf(const Lines& lines) {
    Money total;
    for (const clsAPLine* line : lines) total += line->Amount();
    return total;
}

clsAPJCPayment* PaymentBy(clsAPLine& line, int check) {
    for (clsAPJCPayment& payment : line.Payments())
        if (payment.Check() == check) return &payment;
    return nullptr;
}

// Shares what a check paid among lines by what it paid on each; by their amounts when that is not known.
void ShareCheck(const Lines& lines, int check, Money cash, Money discount) {
    Money known;
    for (clsAPLine* line : lines)
        if (const clsAPJCPayment* payment = PaymentBy(*line, check)) known += payment->Amount();
    const bool byPayments = !known.IsZero();
    const Money whole = byPayments ? known : TotalOf(lines);
    Spread cashShares(cash, whole), discountShares(discount, whole);
    for (clsAPLine* line : lines) {
        clsAPJCPayment* payment = PaymentBy(*line, check);
        if (!payment && (byPayments || (cash.IsZero() && discount.IsZero()))) continue;
        const Money part = byPayments ? payment->Amount() : line->Amount();
        if (!payment) {
            payment = &line->Payments.Add();
            payment->Check = check;
        }
        payment->Amount = whole ? cashShares.Next(part) : line == lines.first() ? cash : Money();
        payment->Discount = whole ? discountShares.Next(part) : line == lines.first() ? discount : Money();
        if (line->Amount())
            payment->WCGLI = ShareOf(line->WCGLI(), payment->Amount(), line->Amount()).Rounded();
    }
}

// The last check of an invoice that is paid off closes every line to the cent.
void CloseLines(const Lines& lines, int check) {
    for (clsAPLine* line : lines) {
        clsAPJCPayment* last = PaymentBy(*line, check);
        if (!last) {
            last = &line->Payments.Add();
            last->Check = check;
        }
        last->Amount = Money();
        last->Discount = Money();
        last->Discount = line->DiscountAmount() - line->DiscountTaken();
        last->Amount = line->Amount() - line->WCGLI() - line->DiscountAmount() - line->AmountPaid();
    }
}

} // namespace

bool SettleConvertedInvoice(clsAPInvoice& invoice) {
    Lines charged, costOnly;
    for (clsAPLine& line : invoice.Lines()) (line.Account() ? charged : costOnly).append(&line);

    const Money billed = TotalOf(charged), whole = invoice.Gross() + invoice.Adjustment();
    const bool fits = billed == whole || billed == invoice.NetAmount();
    if (billed == whole && invoice.RetainageAmount()) {
        Lines holding = charged;
        holding.removeIf([](const clsAPLine* line) { return line->RetainageReleased(); });
        if (!TotalOf(holding)) holding = charged;
        Lines retained = holding; // those of jobs, if there are any
        retained.removeIf([](const clsAPLine* line) { return line->Job().isEmpty(); });
        if (!TotalOf(retained)) retained = holding;
        // Costs of a job only repeat what other lines charge, in whole or in part.
        const Money repeated = TotalOf(holding) - TotalOf(retained), costs = TotalOf(costOnly);
        const bool isRetained = repeated.Abs() < costs.Abs() || !repeated;
        for (const Lines* lines : {&retained, &costOnly}) {
            Spread shares(lines == &retained ? invoice.RetainageAmount()
                          : isRetained ? ShareOf(invoice.RetainageAmount(), costs - repeated, whole).Rounded()
                                       : Money(),
                          TotalOf(*lines));
            for (clsAPLine* line : *lines) line->Amount = line->Amount() - shares.Next(line->Amount());
        }
    }
    const Money taken = invoice.DiscountTaken();
    if (invoice.AmountPaid() &&
        invoice.AmountPaid() + taken == invoice.AdjustedNet() + invoice.DiscountAmount())
        invoice.DiscountAmount = taken; // the rest of the discount was lost
    invoice.AllocateLineAdjustments();

    const bool isPaidOff = invoice.IsPaidOff();
    const Money net = TotalOf(charged);
    for (const clsAPPayment& payment : invoice.Payments()) {
        const int check = payment.Check();
        ShareCheck(charged, check, payment.Amount(), payment.Discount());
        const Money costs = TotalOf(costOnly);
        ShareCheck(costOnly, check, net ? ShareOf(payment.Amount(), costs, net).Rounded() : payment.Amount(),
                   net ? ShareOf(payment.Discount(), costs, net).Rounded() : payment.Discount());
    }
    if (isPaidOff && fits && !invoice.Payments().empty()) {
        CloseLines(charged, invoice.Payments().back().Check());
        CloseLines(costOnly, invoice.Payments().back().Check());
    }
    for (clsAPLine& line : invoice.Lines()) line.PaymentAmount = line.AmountPaid();
    invoice.Paid = isPaidOff;
    return fits;
}

int FormerChecks::Next() {
    clsAPCheck first;
    if (!lowest && first.MoveFirst()) lowest = std::min(first.Check(), 0);
    return --lowest;
}

int FormerChecks::InPlaceOf(int check, const QString& vendor) {
    int& number = renumbered[{vendor, check}];
    if (!number) number = Next();
    return number;
}

EarlierVendors::EarlierVendors() {
    if (!HasConvertedInvoices("AP")) return;
    clsAPVendor row;
    for (const clsAPVendor& vendor : Each(row)) vendors.insert(vendor.Vendor());
}

void EarlierVendors::AddPurchases(clsAPInvoice& invoice) const {
    clsAPVendor vendor;
    if (!vendors.contains(invoice.Vendor()) || !vendor.Read("=", invoice.Vendor())) return;
    for (const clsAPPayment& payment : invoice.Payments())
        ChangeVendorPurchases(vendor, payment.CheckDate(), payment.Amount());
}

bool JobCharge::BillsMoreThan(Money cost) const {
    return (Within(cost, Billed) - cost).Abs() <= Cents;
}

static JobCharge ChargeOf(clsAPInvoice& invoice, const APJobCostKey& key) {
    JobCharge charge;
    const auto& lines = invoice.Lines();
    const bool isJobCharged = std::any_of(lines.begin(), lines.end(), [](const clsAPLine& line) {
        return line.Account() && !line.Job().isEmpty();
    });
    for (const clsAPLine& line : lines) {
        if (line.Job() != key.Job || line.Category() != key.Category || line.Class() != key.Class) continue;
        // Costs that only repeat what the ledger's lines charge hold back as much as the whole invoice.
        const Money held = line.Account() || isJobCharged
                               ? line.RetainageAmount()
                               : ShareOf(invoice.RetainageAmount(), line.Amount(), invoice.NetAmount());
        charge.Amount += line.Amount();
        charge.Billed += line.Amount() + held;
        if (held || line.RetainageReleased())
            charge.Cents += Money(0.02) + ShareOf(Money(0.01), held, line.Amount()).Abs();
    }
    return charge;
}

JobCharge ChargeOf(const QString& vendor, const QString& number, const APJobCostKey& key, Money cost) {
    JobCharge charge;
    clsAPInvoice invoice;
    const bool isOnFile = invoice.Read("=", vendor, number, clsAPInvoice::Processed) ||
                          invoice.Read("=", vendor, number, clsAPInvoice::Pending);
    if (isOnFile) charge = ChargeOf(invoice, key);
    charge.IsRemoved = !isOnFile && WasInvoiceKnown("AP", vendor, number);
    charge.IsKnown = isOnFile || charge.IsRemoved;
    Money posted;
    clsInvoiceMonth row;
    for (const clsInvoiceMonth& month : Each(row, "PrimaryKey", "AP", vendor, number)) {
        charge.HasChanged |= month.Invoiced() || !month.Settled();
        posted += month.Invoiced() + month.Settled();
    }
    // One that is gone was deleted, which takes back what it was; or removed once it was paid.
    if (!isOnFile && Within(posted, cost)) charge.HasChanged = false;
    // Costs that went to another job are no change of the invoice's sum.
    if (isOnFile && invoice.InvType() == clsAPInvoice::Processed && !invoice.Operation().isEmpty())
        charge.HasChanged = true;
    return charge;
}

void OlderCosts::Add(const QString& vendor, const QString& number, const APJobCostKey& key, Money amount) {
    Invoice& invoice = invoices[{FormatKey(vendor, 6), FormatKey(number, 10)}];
    invoice.Charged[{FormatKey(key.Job, 6), FormatKey(key.Category, 6), key.Class}] += amount;
    invoice.Older += amount.Abs();
}

void OlderCosts::Compare() {
    for (const Values& row : CompanyDatabase().Query(
             QStringLiteral(R"(SELECT Vendor, Invoice, Job, Category, Class, Amount - "Typed amount" )"
                            R"(FROM "JC Detail")"))) {
        const auto invoice = invoices.find({row[0].ToText(), row[1].ToText()});
        if (invoice == invoices.end()) continue;
        const Money amount = row[5].ToMoney();
        auto& [charged, older, here, moved] = invoice->second;
        here += amount.Abs();
        moved << amount - charged[{row[2].ToText(), row[3].ToText(), row[4].ToText()}];
    }
}

bool OlderCosts::HasMoved(const QString& vendor, const QString& number, Money amount) {
    Invoice& invoice = invoices[{FormatKey(vendor, 6), FormatKey(number, 10)}];
    return (invoice.Here && invoice.Here >= invoice.Older) || invoice.Moved.removeOne(amount);
}

void SettleJobCosts(clsAPInvoice& invoice) {
    clsJCDetail detail;
    for (const auto& [key, cost] : JobCostsOf(invoice)) {
        if (!ReadJobCost(detail, key, invoice, {})) continue;
        if (detail.Amount() != cost.Amount && ChargeOf(invoice, key).Bills(detail.Amount()))
            detail.Amount = cost.Amount;
        detail.Typed = Money(); // it was typed before the invoice came
        detail.Save();
        const Money known = detail.TotalPayments();
        Money lacking = -known;
        for (const auto& [check, amount] : cost.Paid) lacking += amount;
        for (const auto& [check, amount] : cost.Paid) {
            clsJCPayment payment;
            payment.AddNew();
            payment.SetDetail(detail);
            payment.Check = check;
            payment.Amount = known ? Within(lacking, amount) : amount;
            if (!payment.Amount() || payment.IsOnFile()) continue;
            payment.ReadOnly = true;
            payment.Save();
            lacking -= payment.Amount();
        }
    }
}

void AddConvertedReceipt(clsARInvoice& invoice, Money amount, bool cleared) {
    if (!amount) return;
    clsARReceipt receipt;
    receipt.AddNew();
    receipt.Customer = invoice.Customer;
    receipt.DepositDate = receipt.CheckDate = invoice.InvoiceDate;
    receipt.ExpDate = invoice.InvoiceDate.Text();
    receipt.Amount = amount;
    receipt.Applied = invoice.Processed() == clsARInvoice::ProcessedCopy;
    receipt.Cleared = cleared;
    receipt.FirstRecord = invoice.Payments().empty();
    receipt.EnteredBy = Converter;
    receipt.EnteredAt = QDateTime::currentDateTime();
    receipt.Save();
    clsARPayment& payment = invoice.Payments.Add();
    payment.Receipt = receipt.Receipt;
    payment.Amount = amount;
}
