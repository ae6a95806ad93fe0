#include "ar/ARProcess.h"

#include "ar/ARLibrary.h"
#include "ar/clsARInvoice.h"
#include "ar/clsARReceipt.h"
#include "gl/GLBatch.h"
#include "gl/GLPeriodClose.h"
#include "gl/InvoiceMonths.h"
#include "gl/clsGLAccount.h"
#include "shared/Messages.h"
#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"
#include <map>

namespace {

const QString Title = QStringLiteral("Accounts Receivable Process Invoices");

// One of the five postings that an invoice comes to.
struct Share {
    Money Amount;
    int Account;
    char Side;
    bool operator==(const Share& other) const {
        return Amount == other.Amount && (Amount.IsZero() || Account == other.Account);
    }
};
using Shares = std::array<Share, 5>; // income, receivables, cash, sales tax, retainage

Shares SharesOf(clsARInvoice& invoice) {
    const Money paid = invoice.TotalPayments();
    return {{{invoice.AdjustedGross(), invoice.IncomeAccount(), 'C'},
             {invoice.NetAmount() - paid, invoice.ReceivablesAccount(), 'D'},
             {paid, invoice.CashAccount(), 'D'},
             {invoice.SalesTax(), invoice.SalesTaxAccount(), 'C'},
             {invoice.Retainage(), invoice.RetainageAccount(), 'D'}}};
}

bool TakesPostings(int account) {
    return clsGLAccount().IsGLPostingAccount(account);
}

// Income, receivables and cash account are always needed, the others for their amounts.
bool HasAccounts(const Shares& shares) {
    for (size_t i = 0; i < shares.size(); ++i)
        if ((i < 3 || shares[i].Amount) && !TakesPostings(shares[i].Account)) return false;
    return true;
}

// What was posted to an account that takes no postings any more is taken back from the new copy's.
bool Mend(Shares& former, const Shares& now) {
    for (size_t i = 0; i < former.size(); ++i) {
        if (former[i].Amount.IsZero() || TakesPostings(former[i].Account)) continue;
        if (!TakesPostings(now[i].Account)) return false;
        former[i].Account = now[i].Account;
    }
    return true;
}

// Money in the ledger is only taken back by a void: a change that a billing module wrote without the payments
// keeps them.
void KeepPayments(clsARInvoice& processed) {
    for (const clsARPayment& stored : processed.Payments()) {
        clsARPayment payment;
        payment.Assign(stored);
        payment.Processed = clsARInvoice::PendingCopy;
        payment.Save();
    }
}

// Whether the receipts behind an invoice's payments are in the ledger.
void MarkReceipts(clsARInvoice& invoice, bool applied) {
    for (const clsARPayment& payment : invoice.Payments()) {
        clsARReceipt receipt;
        if (!receipt.Read("=", payment.Receipt()) || receipt.Applied() == applied || receipt.Voided())
            continue;
        if (!applied && receipt.Invoices().size() != 1) continue; // it also pays others
        receipt.Applied = applied;
        receipt.Save();
    }
}

QList<TakesBack::Tell>& BillingModules() {
    static QList<TakesBack::Tell> modules;
    return modules;
}

class Run {
public:
    Run(ARInvoiceBatch& totals, const QDate& date) : totals(totals), runDate(date), date(date) {
        totals = {};
        totals.Number = ControlInfo().ARBatchNumber();
        Ledger(); // refuses a month that was closed meanwhile
    }
    void Process(clsARInvoice& copy);
    void Finish();

private:
    void Post(const clsARInvoice& invoice, const Shares& shares, int sign);
    void KeepMonth(const clsARInvoice& change, const TakesBack::Part& part);
    void Take(clsARInvoice& copy, const Shares& shares);
    void TakeBack(clsARInvoice& processed, const Shares& shares);
    static void Count(ARInvoiceBatch::Kind& kind, clsARInvoice& invoice, int sign, bool withPayments);
    static void Refuse(const clsARInvoice& copy, const QString& reason);

    // On the date of the invoice at work
    GLBatch& Ledger() {
        return postings.try_emplace(date, "AR", date, ControlInfo().BatchReference("AR"), date != runDate)
            .first->second;
    }

    ARInvoiceBatch& totals;
    const QDate runDate;
    QDate date; // of the invoice at work: a correction may belong to a later month
    std::map<QDate, GLBatch> postings;
    CorrectionMonths corrections;
};

void Run::Refuse(const clsARInvoice& copy, const QString& reason) {
    AppMsgBox(
        QStringLiteral("Customer %1, Invoice %2 ").arg(copy.Customer().trimmed(), copy.Invoice().trimmed()) +
            reason,
        InformationIcon, Title);
}

void Run::Process(clsARInvoice& copy) {
    clsARInvoice processed;
    const bool exists = processed.Read("=", copy.Customer(), copy.Invoice(), clsARInvoice::ProcessedCopy);
    const int operation = copy.Operation();
    if (exists && operation == clsARInvoice::Change) KeepPayments(processed);
    const Shares shares = SharesOf(copy);
    Shares former{};
    if (exists) former = SharesOf(processed);
    if (!HasAccounts(shares) || !Mend(former, shares))
        return Refuse(copy,
                      QStringLiteral("does not have all account numbers entered.\n\nThis invoice will not "
                                     "be processed.\n\nPlease edit the invoice and enter the required "
                                     "accounts."));
    if (exists && operation == clsARInvoice::Add)
        return Refuse(copy,
                      QStringLiteral("has been entered as a new invoice, but that number has already been "
                                     "processed.\n\nThis invoice will not be processed.\n\nPlease delete "
                                     "it, or save it again to change the processed invoice."));
    if (!exists && operation != clsARInvoice::Add)
        return Refuse(copy,
                      QStringLiteral("changes or deletes an invoice that is no longer there.\n\nThis "
                                     "invoice will not be processed.\n\nPlease delete it, or save it again "
                                     "as a new invoice."));

    if (exists && copy.CashAccount() != processed.CashAccount() && processed.IsCleared())
        return Refuse(
            copy,
            QStringLiteral("has a new cash account, but the bank has cleared a receipt for it.\n\nThis "
                           "invoice will not be processed.\n\nPlease change its cash account back to %1.")
                .arg(processed.CashAccount()));

    date = exists ? CorrectionDate("AR", copy.Customer(), copy.Invoice(), runDate) : runDate;
    const bool movesMoney =
        operation == clsARInvoice::Remove || shares != former || copy.Job() != processed.Job();
    if (date != runDate && movesMoney) corrections.NoteLater(copy.Customer(), copy.Invoice(), date);
    // The retainage of a contract takes the date of each payment request, which nobody has typed.
    if (operation == clsARInvoice::Change && copy.Source() != u"CB")
        corrections.NoteNewDate("AR", copy.Customer(), copy.Invoice(), processed.InvoiceDate(),
                                copy.InvoiceDate());
    if (!exists) NoteNewInvoice("AR", copy.Customer(), copy.Invoice(), date);
    ARInvoiceBatch::Kind& kind = operation == clsARInvoice::Change             ? totals.Changed
                                 : operation == clsARInvoice::Remove           ? totals.Deleted
                                 : copy.InvType() == clsARInvoice::CreditMemos ? totals.CreditMemos
                                                                               : totals.Invoices;
    ++kind.Items;
    if (operation != clsARInvoice::Remove) Count(kind, copy, 1, !exists);
    QList<TakesBack::Part> parts;
    if (operation == clsARInvoice::Change)
        for (const TakesBack::Tell& tell : std::as_const(BillingModules())) parts << tell(copy, processed);
    if (exists) {
        Count(kind, processed, operation == clsARInvoice::Remove ? 1 : -1, false);
        TakeBack(processed, former);
    }
    if (operation == clsARInvoice::Remove)
        copy.Delete();
    else
        Take(copy, shares);
    for (const TakesBack::Part& part : std::as_const(parts)) KeepMonth(copy, part);
}

void Run::Count(ARInvoiceBatch::Kind& kind, clsARInvoice& invoice, int sign, bool withPayments) {
    const auto add = [sign](Money& total, Money amount) { total += sign > 0 ? amount : -amount; };
    add(kind.Amount, invoice.Amount());
    add(kind.Adjustment, invoice.Adjustment());
    add(kind.SalesTax, invoice.SalesTax());
    add(kind.Retainage, invoice.Retainage());
    add(kind.Net, invoice.NetAmount());
    if (withPayments) add(kind.Payments, invoice.TotalPayments());
}

// A change writes both entries under one description, so that only their difference remains.
void Run::Post(const clsARInvoice& invoice, const Shares& shares, int sign) {
    const QString description = QStringLiteral("Process Customer %1, Invoice %2")
                                    .arg(invoice.Customer(), invoice.Invoice().trimmed());
    Money* const posted[] = {&totals.Income, &totals.Receivables, &totals.Cash, &totals.SalesTax,
                             &totals.Retainage};
    const auto change = [sign](Money amount) { return sign > 0 ? amount : -amount; };
    for (size_t i = 0; i < shares.size(); ++i) {
        Ledger().Gather(shares[i].Account, shares[i].Side, change(shares[i].Amount), description);
        *posted[i] += change(shares[i].Amount);
    }
    const Money paid = shares[2].Amount, net = change(shares[1].Amount + paid);
    UpdateCustomerActivity(invoice.Customer(), date, net, invoice.InvoiceDate());
    NoteInvoicePosting("AR", invoice.Customer(), invoice.Invoice(), date, net, change(paid));
}

// Posts that part of a change to the month of what it takes back, when that is a later one.
void Run::KeepMonth(const clsARInvoice& change, const TakesBack::Part& part) {
    const QDate posted = CorrectionDate("AR", change.Customer(), part.Invoice, date);
    if (posted == date) return;
    Shares shares{};
    shares[0] = {part.Amount, change.IncomeAccount(), 'C'};
    shares[1] = {part.Amount, change.ReceivablesAccount(), 'D'};
    Post(change, shares, -1);
    const QDate own = std::exchange(date, posted);
    Post(change, shares, 1);
    date = own;
}

void Run::Take(clsARInvoice& copy, const Shares& shares) {
    Post(copy, shares, 1);
    MarkReceipts(copy, true);
    if (!copy.Job().trimmed().isEmpty()) ++totals.WithJob;
    copy.Paid = copy.Balance().IsZero();
    copy.Processed = clsARInvoice::ProcessedCopy;
    copy.BatchNumber = short(totals.Number);
    copy.DateProcessed = date;
    copy.SaveMoved(); // its lines and payments follow
}

void Run::TakeBack(clsARInvoice& processed, const Shares& shares) {
    Post(processed, shares, -1);
    MarkReceipts(processed, false);
    processed.Delete();
}

void Run::Finish() {
    for (const auto& [day, ledger] : postings) totals.Postings += ledger.Count();
    corrections.Tell(runDate, Title);
}

} // namespace

TakesBack::TakesBack(Tell tell) {
    BillingModules() << std::move(tell);
}

bool ProcessPendingInvoices(const QDate& postingDate, ARInvoiceBatch& batch) {
    if (!CheckPostingDate(postingDate, Title)) return false;
    const QString problem =
        QStringLiteral("Could not access Control Information to save GL account numbers.\n%1");
    return RunWithControlInfo(problem, Title, [&] {
        ControlInfo().Update([&](clsControlInfo& information) {
            information.MoveSysDate(postingDate);
            BeginGLBatch(information, "AR", postingDate);
        });
        // Reports tell by the batch number what this run has posted.
        CompanyDatabase().Execute(
            QStringLiteral(R"(UPDATE "AR Invoices" SET BatchNumber = 0 WHERE BatchNumber <> 0)"));
        Run run(batch, postingDate);
        clsARInvoice copy;
        const QList<Bookmark> pending = copy.TransactionList();
        Progress progress(Title, int(pending.size()));
        for (Bookmark invoice : pending) {
            if (copy.GoTo(invoice)) run.Process(copy);
            progress.Advance();
        }
        run.Finish();
    });
}

// Its reports

QString ARInvoiceBatch::Title() const {
    return QStringLiteral("AR Process Invoices and Credit Memos, Batch %1").arg(Number);
}

void PrintInvoiceProcessSummary(const ARInvoiceBatch& batch) {
    clsReport report;
    InitReport(report, QStringLiteral("arproc.rpt"));
    report.Formulas("ReportTitle", QStringLiteral("Batch %1").arg(batch.Number));
    for (const auto& [name, kind] : {std::pair("Inv", &batch.Invoices),
                                     {"Del", &batch.Deleted},
                                     {"Mod", &batch.Changed},
                                     {"CM", &batch.CreditMemos}}) {
        const QString prefix = QString::fromLatin1(name);
        report.Formulas(prefix + "Items", kind->Items);
        report.Formulas(prefix + "Amt", kind->Amount);
        report.Formulas(prefix + "Adj", kind->Adjustment);
        report.Formulas(prefix + "Tax", kind->SalesTax);
        report.Formulas(prefix + "Ret", kind->Retainage);
        report.Formulas(prefix + "Net", kind->Net);
        report.Formulas(prefix + "Pay", kind->Payments);
    }
    report.Formulas("CashAmt", batch.Cash);
    report.Formulas("ARAmt", batch.Receivables);
    report.Formulas("TaxAmt", batch.SalesTax);
    report.Formulas("IncomeAmt", batch.Income);
    report.Formulas("RetainAmt", batch.Retainage);
    report.Destination = clsReport::Printer;
    report.Action();
}

void PrintJobInvoicesReport(const ARInvoiceBatch& batch) {
    if (batch.WithJob == 0) return;
    clsReport report;
    InitReport(report, QStringLiteral("arjcproc.rpt"));
    report.Formulas("ReportTitle", batch.Title());
    report.Destination = clsReport::Printer;
    report.Action();
}

static const WaitsForClose waiting([](const QDate& monthEnd) {
    QStringList texts;
    clsARInvoice invoice;
    for (const Bookmark row : invoice.TransactionList())
        if (invoice.GoTo(row) && invoice.InvoiceDate() <= monthEnd)
            texts << WaitingInvoice("Receivables", invoice.Invoice(), invoice.Customer(), invoice.NetAmount(),
                                    invoice.Operation());
    return texts;
});
