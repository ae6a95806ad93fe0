#include "ap/Retainage.h"

#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "shared/Messages.h"
#include "shared/values/RangeList.h"
#include "shared/values/Spread.h"

namespace {

bool HoldsRetainage(const clsAPLine& line) {
    return !line.RetainageReleased() && line.RetainageAmount() && !line.Job().trimmed().isEmpty();
}

void FollowNetAmount(clsAPInvoice& invoice, const clsAPVendor& vendor) {
    const Money net = invoice.NetAmount();
    if (invoice.WorkersComp())
        invoice.WorkersComp = net.Times(vendor.WCLaborPercentage() / 100 * vendor.WCWithholdingRate() / 100);
    if (invoice.GeneralLiability()) invoice.GeneralLiability = net.Times(vendor.GLIWithholdingRate() / 100);
    if (!invoice.DiscountAmount()) return;
    if (invoice.DiscountRateEntered())
        invoice.DiscountAmount = net.Times(invoice.DiscountRate() / 100);
    else
        invoice.DiscountRate = net.IsZero() ? 0 : 100 * invoice.DiscountAmount().ToDouble() / net.ToDouble();
}

// False when the invoice holds nothing back for these jobs.
bool Settle(clsAPInvoice& invoice, const clsAPVendor& vendor, Retainage action, const QString& jobs) {
    Money held;
    for (const clsAPLine& line : invoice.Lines())
        if (line.Account() && HoldsRetainage(line)) held += line.Amount();
    if (held.IsZero()) return false;

    const bool release = action == Retainage::Release;
    Spread shares(invoice.RetainageAmount(), held);
    bool changed = false;
    for (clsAPLine& line : invoice.Lines()) {
        if (!HoldsRetainage(line) || !KeyInRangeList(jobs, line.Job(), 6)) continue;
        Money share;
        if (line.Account()) {
            share = shares.Next(line.Amount());
            invoice.RetainageAmount = invoice.RetainageAmount() - share;
            if (!release) invoice.Gross = invoice.Gross() - share;
        } else { // cost that goes to the job only, besides the invoice's amounts
            share = line.RetainageAmount();
        }
        if (release) {
            line.Amount = line.Amount() + share;
            line.RetainageAmount = Money();
        }
        line.RetainageReleased = changed = true;
    }
    if (!changed) return false;

    const Money total = invoice.Gross() + invoice.Adjustment();
    invoice.RetainageRate =
        total.IsZero() ? 0 : 100 * invoice.RetainageAmount().ToDouble() / total.ToDouble();
    invoice.RetainageRateEntered = false;
    if (release) FollowNetAmount(invoice, vendor);
    invoice.AllocateLineAdjustments();
    invoice.Paid = invoice.IsPaidOff();
    return true;
}

} // namespace

int ProcessRetainage(Retainage action, const QString& vendors, const QString& jobs) {
    const bool release = action == Retainage::Release;
    int waiting = 0;
    const bool done = RunInTransaction(CompanyDatabase(), QStringLiteral("Processing Retainage"), [&] {
        waiting = 0;
        clsAPVendor vendor;
        const QList<APInvoiceKey> invoices = clsAPInvoice().WithRetainage(vendors);
        Progress progress(release ? QStringLiteral("Releasing Retainage")
                                  : QStringLiteral("Confiscating Retainage"),
                          int(invoices.size()));
        for (const APInvoiceKey& key : invoices) {
            progress.Advance();
            if (vendor.Vendor() != key.Vendor) vendor.Read("=", key.Vendor);
            progress.Reached(QStringLiteral("%1, invoice %2").arg(vendor.Name(), key.Invoice.trimmed()));
            clsAPInvoice invoice;
            const bool isPending = invoice.Read("=", key.Vendor, key.Invoice, clsAPInvoice::Pending);
            if (isPending && invoice.Operation() == u"2") continue;
            if (!isPending) {
                invoice.Read("=", key.Vendor, key.Invoice, clsAPInvoice::Processed);
                if (release) invoice.MakePending("1");
            }
            if (!Settle(invoice, vendor, action, jobs)) continue;
            if (isPending) invoice.Operation = "1";
            invoice.SaveWhole();
            if (release) ++waiting;
        }
    });
    return done ? waiting : -1;
}
