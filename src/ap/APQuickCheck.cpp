#include "ap/APQuickCheck.h"

#include "ap/APLibrary.h"
#include "ap/APPosting.h"
#include "ap/JobPayments.h"
#include "ap/RemovePaidItems.h"
#include "ap/clsAPCheck.h"
#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "gl/GLBatch.h"
#include "gl/InvoiceMonths.h"
#include "shared/Colleagues.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/values/RangeList.h"
#include "shared/values/Spread.h"

namespace {

const QString Title = QStringLiteral("Quick Checks");
const QString NotOnFile = QStringLiteral("That Vendor is not on file.");

bool Refuse(const QString& text) {
    AppMsgBox(text, InformationIcon, Title);
    return false;
}

double RatioOf(Money part, Money whole) {
    return whole ? part.ToDouble() / whole.ToDouble() : 0;
}

// The processed invoices that quick checks may pay, of one vendor or of all.
QList<APInvoiceKey> PayableInvoices(const QString& vendor = {}) {
    QList<APInvoiceKey> invoices;
    for (const Values& row : CompanyDatabase().Query(
             QStringLiteral(
                 R"(SELECT Vendor, Invoice, "Pay date", "Discount expires" FROM "AP Invoices" AS i )"
                 R"(WHERE Type = 1 AND Paid = 0 AND Hold = 0%1 )"
                 R"(AND EXISTS (SELECT 1 FROM "AP Lines" AS l WHERE l.Vendor = i.Vendor )"
                 R"(AND l.Invoice = i.Invoice AND l.Type = 1) )"
                 R"(AND NOT EXISTS (SELECT 1 FROM "AP Invoices" AS p WHERE p.Vendor = i.Vendor )"
                 R"(AND p.Invoice = i.Invoice AND p.Type = 0) ORDER BY Vendor, Invoice)")
                 .arg(vendor.isEmpty() ? QString() : QStringLiteral(" AND Vendor = ?")),
             vendor.isEmpty() ? Values{} : Values{vendor}))
        if (InvoiceInDateWindow(row[2].ToDate(), row[3].ToDate()))
            invoices.append({row[0].ToText(), row[1].ToText(), clsAPInvoice::Processed});
    return invoices;
}

// Why an invoice on file isn't among them. Whoever enters it anew pays it twice, under another number too.
QString WhyLeftOut(const QString& vendor, const QString& number) {
    clsAPInvoice invoice;
    if (invoice.Read("=", vendor, number, clsAPInvoice::Pending))
        return QStringLiteral("It is waiting to be processed.");
    invoice.Read("=", vendor, number, clsAPInvoice::Processed);
    if (invoice.Paid())
        return QStringLiteral("It was for %1 and is paid.\nFor a different invoice, enter a new number.")
            .arg((invoice.Gross() + invoice.Adjustment()).ToText());
    if (invoice.Hold()) return QStringLiteral("It is on hold.");
    if (invoice.Lines().empty()) return QStringLiteral("It has no lines, so no check can pay it.");
    if (InvoiceInDateWindow(invoice.PayDate(), invoice.DiscountExpires()))
        return QStringLiteral("It was entered after you began this check.\nTo pay it, press \"Cancel\" and "
                              "choose the vendor again.");
    const QDate due = PayablesSettings().QuickCheckDueLimit;
    return QStringLiteral("\"Setup\" hides it: %1 on %2, after %3.\n"
                          "To pay it, press \"Cancel\", then \"Setup\", and choose another date.")
        .arg(due.isValid() ? QStringLiteral("it is due") : QStringLiteral("its discount expires"),
             DateText(due.isValid() ? invoice.PayDate() : invoice.DiscountExpires()),
             DateText(due.isValid() ? due : PayablesSettings().QuickCheckDiscountLimit));
}

APQuickInvoice ReadInvoice(clsAPInvoice& invoice, const QString& jobs) {
    APQuickInvoice read;
    read.Number = invoice.Invoice();
    read.Description = invoice.Description();
    read.DiscountExpires = invoice.DiscountExpires();
    read.PayDate = invoice.PayDate();
    read.InvoiceNet = invoice.NetAmount();
    read.InvoiceDiscount = invoice.DiscountAmount();
    read.Withheld = invoice.WorkersComp() + invoice.GeneralLiability();
    read.Stored = StoredInvoice(invoice.Vendor(), invoice.Invoice());
    read.PaidBefore = invoice.AmountPaid();
    read.DiscountBefore = invoice.DiscountTaken();
    for (clsAPLine& line : invoice.Lines()) {
        if (line.Hold() ||
            (!jobs.isEmpty() && (line.Job().isEmpty() || !KeyInRangeList(jobs, line.Job(), 6))))
            continue;
        const Money taken = line.DiscountTaken();
        const Money owed = (line.Amount() - line.WCGLI() - line.AmountPaid() - taken).Rounded();
        const Money discount = (line.DiscountAmount() - taken).Rounded();
        read.Lines.append({line.Line(), line.Account(), line.Job(), line.Category(), line.Class(),
                           owed - discount, discount, Money()});
        if (!line.Account()) continue;
        read.Unpaid += owed;
        read.Discount += discount;
    }
    return read;
}

// The discount of a new invoice falls on its lines; to the cent on those with an account.
void SpreadDiscount(APQuickInvoice& invoice) {
    const Money net = invoice.Unpaid - invoice.Discount;
    Spread charged(invoice.Discount, net), costs(invoice.Discount, net);
    for (APQuickLine& line : invoice.Lines) line.Discount = (line.Account ? charged : costs).Next(line.Net);
    invoice.InvoiceNet = invoice.Unpaid;
    invoice.InvoiceDiscount = invoice.Discount;
}

// Deals a payment out to lines: those with an account get all of it, and so do those that are costs of a job
// only.
class Dealer {
public:
    Dealer(Money payment, Money due, Money discount)
        : left(payment), shares(payment, due), discounts(discount, payment) {}
    Money Fill(Money due) { // one after another
        const Money share = left < Money()   ? std::max(left, due)
                            : left > Money() ? std::min(left, due)
                                             : left;
        left -= share;
        return share;
    }
    Money Part(Money due) { return shares.Next(due); }
    Money DiscountOf(Money share) { return discounts.Next(share); }

private:
    Money left;
    Spread shares, discounts;
};

void Create(clsAPInvoice& invoice, const QString& vendor, const APQuickInvoice& entered, const QDate& date) {
    invoice.AddNew();
    invoice.Vendor = vendor;
    invoice.Invoice = entered.Number;
    invoice.InvType = clsAPInvoice::Processed;
    invoice.Operation = clsAPInvoice::Add;
    invoice.InvoiceDate = invoice.DiscountExpires = invoice.PayDate = invoice.DateProcessed = date;
    invoice.Gross = entered.Unpaid;
    invoice.DiscountAmount = entered.Discount;
    invoice.DiscountRate = 100 * RatioOf(entered.Discount, entered.Unpaid);
    invoice.RetainageRateEntered = true;
    invoice.ManualCheck = true;
    SetEntered(invoice);
    for (const APQuickLine& given : entered.Lines) {
        clsAPLine& line = invoice.Lines.Add();
        line.Line = given.Number;
        line.Account = given.Account;
        line.Job = given.Job;
        line.Category = given.Category;
        line.Class = given.Class;
        line.Amount = given.Net + given.Discount;
        line.DiscountAmount = given.Discount;
    }
}

void PostNew(clsAPInvoice& invoice, const QDate& date, GLBatch& postings, APInvoiceRun& run) {
    const QString description = QuickInvoicePostingText(invoice.Vendor(), invoice.Invoice());
    const Money payable = invoice.AdjustedNet() + invoice.DiscountAmount();
    postings.Post(run.PayablesAccount, 'C', payable, description);
    NoteNewInvoice("AP", invoice.Vendor(), invoice.Invoice(), date);
    NoteInvoicePosting("AP", invoice.Vendor(), invoice.Invoice(), date, payable, {});
    run.Payables += payable;
    for (const clsAPLine& line : invoice.Lines()) {
        postings.Post(line.Account(), 'D', line.Amount(), description);
        if (line.Account()) run.Other += line.Amount();
        if (!line.Job().isEmpty()) run.JobCosts += line.Amount();
    }
    APInvoiceRun::Sum sum;
    sum.Add(invoice);
    (invoice.AdjustedNet() < Money() ? run.CreditMemos : run.Added).Add(sum);
}

} // namespace

APQuickCheck::APQuickCheck() : date(ControlInfo().SysDate()) {}

QSet<QString> APQuickCheck::VendorsToPay() {
    QSet<QString> vendors;
    for (const APInvoiceKey& invoice : PayableInvoices()) vendors.insert(invoice.Vendor.trimmed());
    return vendors;
}

// The face of the check

bool APQuickCheck::ChooseNumber(int wanted) {
    if (wanted && (wanted == reused ? !CheckNumberInUse(wanted, true) : !CheckNumberInUse(wanted, false))) {
        number = wanted;
        return true;
    }
    const int next = AvailableCheckNumber();
    const bool isVoided = wanted && !CheckNumberInUse(wanted, true);
    const QString question =
        isVoided ? QStringLiteral("Check %1 has been voided.\nDo you wish to reuse this check?").arg(wanted)
                 : QStringLiteral(
                       "The check number you are about to use (%1) has already been assigned.\nThe next "
                       "available check number is %2.\nUse %2?")
                       .arg(wanted)
                       .arg(next);
    if (wanted && AppMsgBox(question, YesNo | QuestionIcon, Title) != AnswerYes) return false;
    reused = isVoided ? wanted : 0;
    number = isVoided ? wanted : next;
    return true;
}

void APQuickCheck::SetDate(const QDate& newDate) {
    QList<APQuickInvoice*> full;
    for (APQuickInvoice& invoice : Invoices)
        if (PayLetter(invoice) == u"Y") full.append(&invoice);
    date = newDate;
    for (APQuickInvoice& invoice : Invoices) DueChanged(invoice, full.contains(&invoice));
}

void APQuickCheck::TakeExpired(APQuickInvoice& invoice, bool takes) const {
    const bool wasFull = PayLetter(invoice) == u"Y";
    invoice.TakeExpired = takes;
    DueChanged(invoice, wasFull);
}

// What is paid in full stays so, and no line gets more than is due.
void APQuickCheck::DueChanged(APQuickInvoice& invoice, bool wasFull) const {
    if (wasFull) return PayInFull(invoice);
    if (!invoice.ByLine || invoice.IsNew) return;
    invoice.Payment = {};
    for (APQuickLine& line : invoice.Lines) {
        line.Payment = Within(line.Payment, line.Due(invoice.TakesDiscount(date)));
        if (line.Account) invoice.Payment += line.Payment;
    }
}

bool APQuickCheck::Open(const QString& code) {
    Close();
    clsAPVendor payee;
    if (!payee.Read("=", code)) return Refuse(NotOnFile);
    QString reason;
    if (!lock.Take(QStringLiteral("M01S2F03A"), payee.Vendor(), {}, &reason))
        return Refuse(QStringLiteral("Vendor '%1' is not available\n%2").arg(payee.Name(), reason));
    vendor = payee.Vendor();
    const ReadLock together(CompanyDatabase());
    for (const APInvoiceKey& key : PayableInvoices(vendor)) {
        clsAPInvoice invoice;
        if (!invoice.Read("=", key.Vendor, key.Invoice, key.Type)) continue;
        if (invoice.IsPaidOff()) { // other checks have paid it
            invoice.Paid = true;
            invoice.Save();
        } else {
            Invoices.append(ReadInvoice(invoice, Jobs));
        }
    }
    return true;
}

void APQuickCheck::Close() {
    vendor.clear();
    Note.clear();
    Invoices.clear();
    lock.Release();
}

QString APQuickCheck::Waiting() const {
    return WaitingInvoices({QStringLiteral("v.Vendor = ?"), {vendor}});
}

// What it pays

bool APQuickCheck::MayAdd(const QString& typed, qsizetype at) const {
    const QString invoice = NormalizeInvoiceCode(typed);
    for (qsizetype i = 0; i < Invoices.size(); ++i) {
        const APQuickInvoice& listed = Invoices[i];
        if (i == at || listed.Number != invoice) continue;
        return Refuse((listed.IsNew || !listed.Lines.isEmpty()
                           ? QStringLiteral("Invoice %1 is already in the list.  Please pay it there.")
                       : Jobs.isEmpty()
                           ? QStringLiteral("Invoice %1 is already in the list.  All its lines are on hold.")
                           : QStringLiteral("Invoice %1 is already in the list.  Its lines are on hold, or "
                                            "for jobs that \"Setup\" leaves out.\nTo pay them, press "
                                            "\"Cancel\", then \"Setup\", and choose all jobs."))
                          .arg(invoice.trimmed()));
    }
    return StoredInvoice(vendor, invoice).isEmpty() ||
           Refuse(QStringLiteral("Invoice %1 is on file.  %2")
                      .arg(invoice.trimmed(), WhyLeftOut(vendor, invoice)));
}

QString APQuickCheck::PayLetter(const APQuickInvoice& invoice) const {
    if (!invoice.Payment) return QStringLiteral("N");
    return invoice.Payment == invoice.Due(date) ? QStringLiteral("Y") : QStringLiteral("P");
}

void APQuickCheck::PayInFull(APQuickInvoice& invoice) const {
    invoice.Payment = invoice.Due(date);
    invoice.ByLine = false;
}

void APQuickCheck::Pay(APQuickInvoice& invoice, Money amount) const {
    // More discount may have been taken before than there is: what is left of it is negative then.
    invoice.Payment = Within(Within(amount, invoice.Unpaid - invoice.Discount), invoice.Due(date));
    invoice.ByLine = false;
}

bool APQuickCheck::HasLines(const APQuickInvoice& invoice) const {
    if (!invoice.Unpaid) return Refuse(QStringLiteral("The unpaid amount may not be zero."));
    return invoice.Unpaid.Abs() > invoice.Discount.Abs() ||
           Refuse(QStringLiteral("The unpaid invoice amount must be more than the unpaid discount amount."));
}

bool APQuickCheck::CheckLines(const APQuickInvoice& invoice) const {
    if (!invoice.IsNew) return true;
    if (!HasLines(invoice)) return false;
    Money total;
    for (const APQuickLine& line : invoice.Lines)
        if (line.Account) total += line.Net;
    return total == invoice.Unpaid - invoice.Discount ||
           Refuse(
               QStringLiteral("Your invoice lines do not match the amount of the invoice.  Change the line "
                              "amount(s) or press Cancel."));
}

bool APQuickCheck::PayLines(APQuickInvoice& invoice, const QList<APQuickLine>& lines) const {
    APQuickInvoice changed = invoice;
    changed.Lines = lines;
    if (!CheckLines(changed)) return false;
    changed.Payment = {};
    for (const APQuickLine& line : lines)
        if (line.Account) changed.Payment += line.Payment;
    changed.ByLine = true;
    invoice = changed;
    return true;
}

Money APQuickCheck::DiscountOf(const APQuickInvoice& invoice) const {
    if (!invoice.TakesDiscount(date)) return {};
    if (invoice.Payment == invoice.Due(date)) return invoice.Discount;
    const double ratio = RatioOf(invoice.InvoiceDiscount, invoice.InvoiceNet);
    if (ratio == 1) return {};
    const Money paid = invoice.Payment + invoice.PaidBefore;
    return Within(paid.Times(ratio / (1 - ratio)) - invoice.DiscountBefore, invoice.Discount);
}

Money APQuickCheck::Total() const {
    Money total;
    for (const APQuickInvoice& invoice : Invoices) total += invoice.Payment;
    return total;
}

// Writing it

bool APQuickCheck::CheckFace() const {
    if (number == 0)
        return Refuse(QStringLiteral("You must enter a check number before processing the check."));
    clsControlInfo information;
    information.Read();
    const QDate open = information.EarliestGLPostingDate();
    return date >= open || Refuse(QStringLiteral("The date of your check is before the currently open month "
                                                 "in GL.\nPlease enter a date on or after %1.")
                                      .arg(DateText(open)));
}

bool APQuickCheck::CheckTotal() const {
    const Money total = Total();
    QString problem;
    if (!total)
        problem = QStringLiteral("You must mark which invoices to pay before processing the check.\n\n");
    for (const APQuickInvoice& invoice : Invoices)
        if (invoice.IsNew && invoice.Lines.isEmpty())
            problem += QStringLiteral(
                           "To pay invoice %1, press F2 under \"Pay this amount\" and enter its accounts.\n")
                           .arg(invoice.Number.trimmed());
    if (!problem.isEmpty()) return Refuse(problem.trimmed());
    return total > Money() ||
           Refuse(QStringLiteral("The sum of your payments is %1.\nThe amount cannot be negative.")
                      .arg(total.ToText()));
}

// Pays the invoice in memory.
void APQuickCheck::PayOn(clsAPInvoice& invoice, const APQuickInvoice& entered) const {
    const bool takesDiscount = entered.TakesDiscount(date), isFull = entered.Payment == entered.Due(date);
    const Money discount = DiscountOf(entered);
    const bool fills = PayablesSettings().QuickCheckPaymentMode == APSettings::FirstUnpaidLines;
    Dealer charged(entered.Payment, entered.Due(date), discount), costs = charged;
    for (const APQuickLine& given : entered.Lines) {
        const auto line = std::find_if(invoice.Lines().begin(), invoice.Lines().end(),
                                       [&](const clsAPLine& each) { return each.Line() == given.Number; });
        if (!takesDiscount) line->LoseDiscount();
        Dealer& dealer = given.Account ? charged : costs;
        const Money due = given.Due(takesDiscount);
        const Money share = isFull           ? due
                            : entered.ByLine ? given.Payment
                            : fills          ? dealer.Fill(due)
                                             : dealer.Part(due);
        const Money shareOfDiscount = !takesDiscount ? Money()
                                      : isFull       ? given.Discount
                                                     : dealer.DiscountOf(share);
        if (!share && !shareOfDiscount) continue;
        const Money lost = line->DiscountLostBy(share, due);
        clsAPJCPayment& payment = line->Payments.Add();
        payment.Check = number;
        payment.Amount = share;
        payment.Discount = shareOfDiscount;
        payment.DiscountLost = lost;
        line->PaymentAmount = line->AmountPaid();
    }
    if (!takesDiscount && entered.Discount) invoice.ChangeDiscount(-entered.Discount);
    clsAPPayment& payment = invoice.Payments.Add();
    payment.Check = number;
    payment.CheckDate = date;
    payment.Amount = entered.Payment;
    payment.Discount = discount;
    invoice.Paid = invoice.IsPaidOff();
}

void APQuickCheck::Write(const APQuickInvoice& entered, GLBatch& postings, APInvoiceRun& run) const {
    if (StoredInvoice(vendor, entered.Number) != entered.Stored) {
        Refuse(
            QStringLiteral("Invoice %1 was paid, changed or removed since you began this check.  Nothing was "
                           "written.\nPlease cancel this check and begin it again.")
                .arg(entered.Number.trimmed()));
        throw Abandoned{};
    }
    clsAPInvoice invoice;
    if (entered.IsNew)
        Create(invoice, vendor, entered, date);
    else
        invoice.Read("=", vendor, entered.Number, clsAPInvoice::Processed);
    if (entered.IsNew) {
        clsAPVendor payee;
        payee.Read("=", vendor);
        ChangeJobCosts(nullptr, &invoice, payee.Name(), date, Title, false);
    }
    if (entered.Payment) PayOn(invoice, entered);
    invoice.SaveWhole();
    WriteJobPayments(invoice, number, date);
    if (entered.IsNew) PostNew(invoice, date, postings, run);
}

// The control information keeps its processing date; what is written now bears the check's.
void APQuickCheck::Start(APInvoiceRun& run, QString& runReference) const {
    clsControlInfo& information = ControlInfo();
    const bool isFirst = run.Batch == 0;
    MoveNextCheckByHand(number);
    information.Update([&](clsControlInfo& fresh) {
        if (isFirst) runReference = BeginGLBatch(fresh, "AP", date);
    });
    if (isFirst) {
        run = APInvoiceRun();
        run.Batch = information.APBatchNumber();
        run.Date = date;
    }
    static_cast<APAccounts&>(run) = {CashAccount};
    run.Settle(information);
    run.Date = std::min(run.Date, date);
}

bool APQuickCheck::Process() {
    if (!CheckFace() || !CheckTotal()) return false;
    for (APQuickInvoice& invoice : Invoices) {
        if (!CheckLines(invoice)) return false;
        if (!invoice.IsNew) continue;
        SpreadDiscount(invoice);
        clsAPInvoice made;
        Create(made, vendor, invoice, date);
        if (!MayComeAgain(made, Title)) return false;
    }
    lock.Release();
    ProcessLock module;
    if (!TakeOrAsk(module, "M01S2F03B",
                   QStringLiteral(
                       "All other users must exit Accounts Payable before you can process this check.\n%1\n"
                       "Process again or press Cancel to cancel the check."),
                   Title))
        return false;
    if (!ChooseNumber(number)) return false;
    clsControlInfo& information = ControlInfo();
    information.Read();
    for (const auto& [account, field] :
         {std::pair{CashAccount ? CashAccount : information.APCashAccount(), "Cash"},
          {information.APAccount(), "Accounts payable"},
          {information.APDiscountsEarnedAccount(), "Discounts earned"}})
        if (const QString problem = PostingProblem(account, field); !problem.isEmpty())
            return Refuse(problem);

    APInvoiceRun run;
    QString runReference;
    int next = 0;
    const QDateTime runStart = batch.Batch ? startedAt : QDateTime::currentDateTime();
    const QString problem = QStringLiteral("Could not access Control Information to save check number.\n%1");
    const bool done = RunWithControlInfo(problem, Title, [&] {
        if (CheckNumberInUse(number, number == reused)) { // payroll has just taken it
            Refuse(
                QStringLiteral("Check %1 has already been written.  Please choose a different check number.")
                    .arg(number));
            throw Abandoned{};
        }
        run = batch;
        runReference = reference;
        Start(run, runReference);
        GLBatch postings("AP", date, runReference);
        postings.EnteredAt = runStart;
        clsAPVendor payee;
        if (!payee.Read("=", vendor)) { // deleted since
            Refuse(NotOnFile);
            throw Abandoned{};
        }

        clsAPCheck check;
        check.AddNew(); // a voided check of that number is written over
        check.Check = number;
        check.Vendor = vendor;
        check.CheckDate = date;
        check.Amount = Total();
        check.Note = Note;
        check.CashAccount = run.CashAccount;
        check.Save();
        Money discounts;
        for (const APQuickInvoice& invoice : std::as_const(Invoices)) {
            if (!invoice.Payment && !invoice.IsNew) continue;
            Write(invoice, postings, run);
            NoteInvoicePosting("AP", vendor, invoice.Number, date, {}, invoice.Payment + DiscountOf(invoice));
            discounts += DiscountOf(invoice);
        }
        const QString description =
            QStringLiteral("Vendor %1, Check %2, Quick Checks").arg(vendor.trimmed()).arg(number);
        postings.Post(run.CashAccount, 'C', Total(), description);
        postings.Post(information.APDiscountsEarnedAccount(), 'C', discounts, description);
        postings.Post(information.APAccount(), 'D', Total() + discounts, description);
        UpdateVendorPurchases(payee, check, Total());
        next = FreeCheckNumber(number + 1, false);
    });
    if (!done) return false;
    batch = run;
    reference = runReference;
    startedAt = runStart;
    Close();
    lock = std::move(module);
    reused = 0;
    written = number;
    number = next;
    return true;
}
