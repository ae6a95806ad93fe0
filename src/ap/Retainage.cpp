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

// Older books may have charged the account and the job on separate lines, which hold nothing back themselves.
bool HoldsBesidesLines(clsAPInvoice& invoice, const QString& jobs) {
    bool isChosen = false;
    for (const clsAPLine& line : invoice.Lines()) {
        if (line.Account() && !line.Job().trimmed().isEmpty()) return false;
        isChosen |= KeyInRangeList(jobs, line.Job(), 6);
    }
    return isChosen && invoice.RetainageAmount();
}

// False when the invoice holds nothing back for these jobs.
bool Settle(clsAPInvoice& invoice, const clsAPVendor& vendor, Retainage action, const QString& jobs) {
    Money held, retained;
    for (const clsAPLine& line : invoice.Lines()) {
        if (!line.Account() || !HoldsRetainage(line)) continue;
        held += line.Amount();
        retained += line.RetainageAmount();
    }
    if (held.IsZero()) return false;

    const bool release = action == Retainage::Release;
    const clsAPInvoice::Withheld former = invoice.Insurance();
    Spread shares(invoice.RetainageAmount(), held);
    const bool knowsOwn = retained == invoice.RetainageAmount(); // each line, to the cent
    bool changed = false;
    for (clsAPLine& line : invoice.Lines()) {
        if (!HoldsRetainage(line) || !KeyInRangeList(jobs, line.Job(), 6)) continue;
        Money share;
        if (line.Account()) {
            share = knowsOwn ? line.RetainageAmount() : shares.Next(line.Amount());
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

    invoice.RetainageRateEntered = false;
    invoice.ComputeRetainage();
    if (release) {
        invoice.FollowWithheld(former, vendor);
        if (invoice.DiscountAmount()) invoice.ComputeDiscount();
    }
    invoice.AllocateLineAdjustments();
    const bool isPaidOff = invoice.IsPaidOff();
    if (!isPaidOff && invoice.IsHoldUsedUp()) invoice.Hold = false;
    invoice.Paid = isPaidOff;
    return true;
}

} // namespace

int ProcessRetainage(Retainage action, const QString& vendors, const QString& jobs,
                     const std::function<bool(Money settled)>& ask) {
    const bool release = action == Retainage::Release;
    const QString title = QStringLiteral("Processing Retainage");
    int waiting = 0;
    const bool done = RunInTransaction(CompanyDatabase(), title, [&] {
        waiting = 0;
        bool isAnyHeld = false;
        Money settled;
        QStringList leftOut;
        clsAPVendor vendor;
        const QList<APInvoiceKey> invoices = clsAPInvoice().WithRetainage(vendors);
        Progress progress(release ? QStringLiteral("Releasing Retainage")
                                  : QStringLiteral("Confiscating Retainage"),
                          int(invoices.size()));
        for (const APInvoiceKey& key : invoices) {
            progress.Advance();
            if (vendor.Vendor() != key.Vendor && !vendor.Read("=", key.Vendor)) vendor.AddNew();
            progress.Reached(
                QStringLiteral("%1, invoice %2").arg(key.Vendor.trimmed(), key.Invoice.trimmed()));
            clsAPInvoice invoice;
            const bool isPending = invoice.Read("=", key.Vendor, key.Invoice, clsAPInvoice::Pending);
            if (isPending && invoice.Operation() == clsAPInvoice::Remove) continue;
            if (!isPending) {
                invoice.Read("=", key.Vendor, key.Invoice, clsAPInvoice::Processed);
                if (release) invoice.MakePending(clsAPInvoice::Change);
            }
            const auto left = [&] { // to release, with what is withheld of it for insurance, or to confiscate
                return release ? -invoice.AdjustedNet() - invoice.DiscountAmount()
                               : invoice.RetainageAmount();
            };
            const Money before = left();
            if (!Settle(invoice, vendor, action, jobs)) {
                if (HoldsBesidesLines(invoice, jobs))
                    leftOut << QStringLiteral("%1 %2: %3")
                                   .arg(key.Vendor.trimmed(), key.Invoice.trimmed(),
                                        invoice.RetainageAmount().ToText());
                continue;
            }
            isAnyHeld = true;
            settled += before - left();
            if (isPending) invoice.Operation = clsAPInvoice::Change;
            invoice.SaveWhole();
            if (release) ++waiting;
        }
        if (ask && release && !leftOut.isEmpty()) {
            AppMsgBox(
                FirstLines(
                    QStringLiteral("The retainage of these invoices can't be released here, because none of "
                                   "their lines has both a job and an account.\n\nWhen it is due, open the "
                                   "invoice, set its retainage to 0, raise its lines, and process it."),
                    leftOut),
                InformationIcon, title);
            if (!isAnyHeld) throw Abandoned{};
        }
        if (ask && !isAnyHeld)
            Abandon(QStringLiteral("No retainage is outstanding for these vendors and jobs."), title);
        if (ask && !ask(settled)) throw Abandoned{};
    });
    return done ? waiting : -1;
}
