#include "ap/APCheckRun.h"

#include "ap/APInvoiceRun.h"
#include "ap/APLibrary.h"
#include "ap/EndedOrder.h"
#include "ap/JobPayments.h"
#include "ap/clsAPCheck.h"
#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "gl/GLBatch.h"
#include "gl/InvoiceMonths.h"
#include "shared/Messages.h"
#include "shared/clsControlInfo.h"
#include "shared/values/RangeList.h"

namespace {

const QString Title = QStringLiteral("Process Checks");

bool IsExpired(const QDate& discountExpires, const QDate& date) {
    return !discountExpires.isValid() || date > discountExpires;
}

bool HasPendingCopy(const clsAPInvoice& invoice) {
    return clsAPInvoice().Read("=", invoice.Vendor(), invoice.Invoice(), clsAPInvoice::Pending);
}

// "Multiple" for several jobs
QString JobOf(clsAPInvoice& invoice) {
    QString job;
    for (const clsAPLine& line : invoice.Lines()) {
        if (!job.isEmpty() && line.Job() != job) return QStringLiteral("Multiple");
        job = line.Job();
    }
    return job;
}

// What a check pays of an invoice: of each line that it can pay, those with an account first.
struct APayable {
    struct Part {
        clsAPLine* Line;
        Money Amount, Discount;
    };
    QList<Part> Parts;
    Money Amount, Discount; // of the lines with an account; the others are costs of a job only
    bool PaysOff = true;

    APayable(clsAPInvoice& invoice, const QString& jobs, bool expired) {
        for (bool isCharged : {true, false})
            for (clsAPLine& line : invoice.Lines())
                if ((line.Account() != 0) == isCharged) Add(line, jobs, expired);
    }

private:
    void Add(clsAPLine& line, const QString& jobs, bool expired) {
        const Money taken = line.DiscountTaken(),
                    discountLeft = expired ? Money() : line.DiscountAmount() - taken;
        // Against the line's sign when a change of the invoice has left it overpaid
        const Money due = (line.Amount() - line.WCGLI() - line.AmountPaid() - taken - discountLeft).Rounded();
        if (!due) return;
        // Costs of a job only are no money owed: the last payment closes them all, or the invoice stayed open.
        if ((line.Hold() || !KeyInRangeList(jobs, line.Job(), 6)) && (line.Account() || !PaysOff)) {
            PaysOff = false;
            return;
        }
        Parts.append({&line, due, discountLeft});
        if (!line.Account()) return;
        Amount += due;
        Discount += discountLeft;
    }
};

// Writes the checks of a run.
class CheckWriter {
public:
    CheckWriter(APCheckRun& run, Progress& progress)
        : run(run), progress(progress), nextCheck(run.FirstCheck) {}
    void Pay(clsAPInvoice& invoice);
    int Finish(); // the last check; gives the next free number

private:
    void Begin(const QString& payee);
    void Complete();

    APCheckRun& run;
    Progress& progress;
    clsAPCheck check;
    clsAPVendor vendor;
    int nextCheck;
    Money total; // of the check
};

void CheckWriter::Begin(const QString& payee) {
    if (!vendor.Read("=", payee)) vendor.AddNew(); // no longer on file
    nextCheck = FreeCheckNumber(nextCheck, run.ReuseVoided);
    check.AddNew(); // a voided check of that number is written over
    check.Check = nextCheck;
    check.Vendor = payee;
    check.CheckDate = run.Date;
    check.CashAccount = run.CashAccount;
    total = {};
}

void CheckWriter::Complete() {
    if (check.Check() == 0) return;
    if (total <= Money()) Abandon(NoCheckText(check.Vendor(), total), Title);
    check.Amount = total;
    check.Save();
    UpdateVendorPurchases(vendor, check, total);
    run.Checks << check.Check();
}

int CheckWriter::Finish() {
    Complete();
    return FreeCheckNumber(nextCheck, run.ReuseVoided);
}

void CheckWriter::Pay(clsAPInvoice& invoice) {
    if (check.Vendor() != invoice.Vendor()) {
        Complete();
        Begin(invoice.Vendor());
    }
    const Money takenBefore = invoice.DiscountTaken();
    const bool expired = IsExpired(invoice.DiscountExpires(), run.Date);
    APayable payable(invoice, run.Jobs, expired);
    if (expired && invoice.DiscountAmount() != takenBefore) {
        for (clsAPLine& line : invoice.Lines()) line.LoseDiscount();
        invoice.ChangeDiscount(takenBefore - invoice.DiscountAmount());
    }
    const bool paysAny = !payable.Parts.isEmpty();
    if (payable.PaysOff && paysAny) { // a cent may be left of what earlier checks have not taken
        const auto isCharged = [](const APayable::Part& part) { return part.Line->Account() != 0; };
        const auto last = std::find_if(payable.Parts.rbegin(), payable.Parts.rend(), isCharged);
        const Money all = invoice.DiscountAmount() - takenBefore;
        (last != payable.Parts.rend() ? *last : payable.Parts.first()).Discount += all - payable.Discount;
        payable.Discount = all;
    }
    for (const APayable::Part& part : std::as_const(payable.Parts)) {
        const Money lost = part.Line->DiscountLostBy(part.Amount, part.Amount);
        clsAPJCPayment& payment = part.Line->Payments.Add();
        payment.Check = check.Check();
        payment.Amount = part.Amount;
        payment.Discount = part.Discount;
        payment.DiscountLost = lost;
    }
    for (clsAPLine& line : invoice.Lines()) line.PaymentAmount = line.AmountPaid();
    if (paysAny) { // a sum of zero too: a void finds its lines by it
        clsAPPayment& payment = invoice.Payments.Add();
        payment.Check = check.Check();
        payment.CheckDate = run.Date;
        payment.Amount = payable.Amount;
        payment.Discount = payable.Discount;
    }
    invoice.Paid = invoice.IsPaidOff();
    invoice.SaveWhole();
    WriteJobPayments(invoice, check.Check(), run.Date);
    NoteInvoicePosting("AP", invoice.Vendor(), invoice.Invoice(), run.Date, {},
                       payable.Amount + payable.Discount);
    total += payable.Amount;
    run.Cash += payable.Amount;
    run.Discounts += payable.Discount;
    progress.Reached(
        QStringLiteral("%1, Invoice %2\nCreating check %3 for %4")
            .arg(vendor.Name(), invoice.Invoice().trimmed(), QString::number(check.Check()), total.ToText()));
}

// Everything but the payment.
void Change(clsAPInvoice& invoice, APCheckRun::Actions action) {
    if (action != APCheckRun::Delete) {
        invoice.Hold = action == APCheckRun::Hold;
        invoice.Save();
    } else if (invoice.Payments().empty()) {
        EndedOrder order(invoice.PO());
        order.Reopen(invoice);
        invoice.MakePending(clsAPInvoice::Remove);
        invoice.SaveWhole();
        order.Follow();
        TellEndedOrder(invoice, Title);
    } else {
        AppMsgBox(QStringLiteral("Vendor %1, Invoice %2:\nYou may not delete a paid invoice.")
                      .arg(invoice.Vendor().trimmed(), invoice.Invoice().trimmed()),
                  InformationIcon, Title);
    }
}

} // namespace

QString NoCheckText(const QString& vendor, Money total) {
    QString text = QStringLiteral("The check total for vendor %1 is %2.\nChecks must have positive amounts.")
                       .arg(vendor.trimmed(), total.ToText());
    if (total.IsZero())
        text += QStringLiteral("\n\nTo settle an invoice with a credit memo, open the invoice in \"Invoices "
                               "and Credit Memos\", press \"Apply Payments\" and enter a check number that "
                               "no form has, such as 1.  Then do the same on the credit memo, with the same "
                               "number.");
    else
        text += QStringLiteral(
            "\n\nSet this vendor's credit memos to \"None\" until there are enough invoices to use them.");
    return text;
}

const std::optional<Money>& APUnpaidInvoice::PayableOn(const QDate& date) const {
    return IsExpired(DiscountExpires, date) ? Late : InTime;
}

bool APCheckFilter::Passes(clsAPInvoice& invoice) const {
    const QDate date = DateOption == DueBy               ? invoice.PayDate()
                       : DateOption == DiscountExpiresBy ? invoice.DiscountExpires()
                                                         : QDate();
    if (date.isValid() && date > Date) return false;
    if (!Jobs.isEmpty()) {
        const auto isChosen = [this](const clsAPLine& line) { return KeyInRangeList(Jobs, line.Job(), 6); };
        const auto& lines = invoice.Lines();
        if (JobOption == OnlyTheseJobs ? !std::all_of(lines.begin(), lines.end(), isChosen)
                                       : std::none_of(lines.begin(), lines.end(), isChosen))
            return false;
    }
    return !HasPendingCopy(invoice);
}

QList<APUnpaidInvoice> APCheckFilter::Invoices() const {
    QList<APUnpaidInvoice> found;
    const ReadLock together(CompanyDatabase());
    clsAPInvoice invoice;
    const QList<APInvoiceKey> unpaid = invoice.UnpaidInvoices(Vendors, {}, true);
    Progress progress(QStringLiteral("Unpaid Invoices"), int(unpaid.size()));
    for (const APInvoiceKey& key : unpaid) {
        progress.Advance();
        if (!invoice.Read("=", key.Vendor, key.Invoice, key.Type) || !Passes(invoice)) continue;
        const auto payable = [&](bool expired) {
            const APayable part(invoice, JobsToPay(), expired);
            return part.Parts.isEmpty() ? std::nullopt : std::optional(part.Amount);
        };
        const std::optional<Money> inTime = payable(false), late = payable(true);
        if (!inTime && !late && !invoice.Hold()) continue;
        found.append({.Vendor = key.Vendor,
                      .Invoice = key.Invoice,
                      .Description = invoice.Description(),
                      .PO = invoice.PO(),
                      .VendorReference = invoice.VendorReference(),
                      .Job = JobOf(invoice),
                      .Net = invoice.NetAmount(),
                      .InTime = inTime,
                      .Late = late,
                      .DiscountExpires = invoice.DiscountExpires(),
                      .Hold = invoice.Hold(),
                      .Stored = StoredInvoice(key.Vendor, key.Invoice)});
    }
    return found;
}

QString APCheckFilter::Waiting() const {
    SqlCondition shown{QStringLiteral("NOT v.Hold"), {}};
    shown &= RangeListToSQL(QStringLiteral("v.Vendor"), Vendors, 6);
    return WaitingInvoices(shown);
}

bool APCheckRun::Process() {
    IsOutdated = false;
    const bool pays = std::any_of(Choices.begin(), Choices.end(),
                                  [](const Choice& choice) { return choice.Action == Pay; });
    const APAccounts chosen = *this;
    const auto work = [&] {
        static_cast<APAccounts&>(*this) = chosen;
        Cash = Discounts = {};
        Checks.clear();
        clsControlInfo& information = ControlInfo();
        if (pays)
            information.Update([&](clsControlInfo& fresh) {
                fresh.MoveSysDate(Date);
                BeginGLBatch(fresh, "AP", Date);
                Settle(fresh);
            });
        Progress progress(QStringLiteral("Processing Checks"), int(Choices.size()));
        CheckWriter checks(*this, progress);
        for (const Choice& choice : std::as_const(Choices)) {
            clsAPInvoice invoice;
            if (!invoice.Read("=", choice.Vendor, choice.Invoice, clsAPInvoice::Processed) ||
                invoice.Paid() || HasPendingCopy(invoice)) {
                AppMsgBox(QStringLiteral("Vendor %1, Invoice %2 was changed or paid after you opened this "
                                         "list.\nNothing was processed.  Please check the marks and press "
                                         "OK again.")
                              .arg(choice.Vendor.trimmed(), choice.Invoice.trimmed()),
                          InformationIcon, Title);
                IsOutdated = true;
                throw Abandoned{};
            }
            if (choice.Action == Pay)
                checks.Pay(invoice);
            else
                Change(invoice, choice.Action);
            progress.Advance();
        }
        if (!pays) return;
        const int nextCheck = checks.Finish();
        information.Update([&](clsControlInfo& fresh) {
            MoveByRun(fresh.NextCheckNumber, FirstCheck, nextCheck, CashAccount != fresh.APCashAccount());
        });
        Batch = information.APBatchNumber();
        RequireForChecks();
        GLBatch postings("AP", Date, ControlInfo().BatchReference("AP"));
        const QString description = QStringLiteral("Process AP Checks");
        postings.Post(CashAccount, 'C', Cash, description);
        postings.Post(PayablesAccount, 'D', Cash + Discounts, description);
        postings.Post(DiscountsAccount, 'C', Discounts, description);
    };
    if (!pays) return RunInTransaction(CompanyDatabase(), Title, work);
    return RunWithControlInfo(
        QStringLiteral("Could not access Control Information to save next check number.\n%1"), Title, work);
}
