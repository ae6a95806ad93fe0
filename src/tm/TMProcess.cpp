#include "tm/TMProcess.h"

#include "ar/ARLibrary.h"
#include "ar/ARReceipts.h"
#include "ar/CashAccountChange.h"
#include "ar/InvoiceEntry.h"
#include "ar/clsARInvoice.h"
#include "gl/GLPeriodClose.h"
#include "jc/JobEdit.h"
#include "shared/Messages.h"
#include "shared/report/clsReport.h"
#include "shared/values/RangeList.h"
#include "tm/BillingAnalysis.h"
#include "tm/TMInvoiceEdit.h"

namespace {

struct BilledLine {
    QString Description;
    Money Amount;
};

// The rows of the markups as lines that add up to the invoice without its tax. Classes that bill nothing are left out,
// unless nothing else is billed.
QList<BilledLine> LinesOf(const clsTMInvoice& invoice, const Markups& rows, Money amount) {
    QList<BilledLine> lines, empty;
    Money sum;
    for (int i = 0; i < int(rows.size()); ++i) {
        const Markup& row = rows[size_t(i)];
        const bool isClass = i < Markups::Overhead;
        const Money billed = (isClass            ? row.Billed - (row.IsSalesTax() ? row.Amount : Money())
                              : row.IsSalesTax() ? Money()
                                                 : row.Amount)
                                 .Rounded();
        if (billed)
            lines.append({Markups::Caption(i), billed});
        else if (isClass && invoice.Billed[i]() == u"1" && empty.isEmpty())
            empty.append({Markups::Caption(i), billed});
        sum += billed;
    }
    if (lines.isEmpty()) lines = empty;
    if (!lines.isEmpty()) lines.last().Amount += amount - sum; // the cents of rounding
    return lines;
}

// What keeps receivables from taking it.
QString Problem(const clsTMInvoice& invoice) {
    if (StateInReceivables(invoice) == TMInvoiceEdit::Posted)
        return QStringLiteral("Accounts Receivable already has an invoice %1.")
            .arg(invoice.ReceivablesNumber());
    const QString problem = ProblemOfBill(invoice);
    return problem.isEmpty() ? problem : problem + u'.';
}

void Bill(const clsTMInvoice& from, const Markups& rows) {
    const Money tax = rows.SalesTax();
    clsARInvoice invoice, before;
    if (before.Read("=", from.Customer(), from.ReceivablesNumber(), clsARInvoice::PendingCopy))
        before.Delete();
    invoice.AddNew();
    TakeBill(invoice, from, from.ReceivablesNumber());
    invoice.InvoiceDate = from.InvoiceDate;
    invoice.DueDate = from.DueDate;
    invoice.Summary = from.Description;
    invoice.Amount = rows.Total() - tax;
    invoice.SalesTaxAmount = tax;
    invoice.FollowRates();
    invoice.Source = "TM";
    invoice.EnteredBy = from.CreatedBy;
    invoice.EnteredAt = from.CreatedOn;
    for (const BilledLine& line : LinesOf(from, rows, invoice.Amount()))
        AddItem(invoice, line.Description, line.Amount);
    invoice.SaveWhole();
}

// While it is on file, a paid invoice tells that it was billed.
const char* const HasBill = R"((i.Source = 'TM' AND EXISTS (SELECT 1 FROM "TM Invoice" t )"
                            R"(WHERE t.Customer = i.CustomerID )"
                            R"(AND i.InvoiceNumber = 'TM' || trim(t.Invoice))))";
const KeepPaidInvoices kept(HasBill);
const KeepsBills made(HasBill);

// A processed one may be billed anew.
const NamesCashAccount bills("T&M invoice", "T&M invoices", "TM Invoice", "Cash Acct",
                             R"("Is Processed" <> '1')");

const FollowCostKeys costs([](const FollowCostKeys::Renamed& renamed) {
    QList<std::pair<Bookmark, QString>> keys; // first, since a cost may have taken the key of another one
    clsTMDetail row;
    for (const auto& [before, now] : renamed)
        for (const clsTMDetail& line : Each(row, "ByCost", JoinDetailKey(*before)))
            keys.append({line.BookMark(), JoinDetailKey(*now)});
    for (const auto& [line, key] : std::as_const(keys)) {
        row.GoTo(line);
        row.OriginalKey = key;
        row.Save();
    }
});

// Of one customer or of all
QStringList WaitingInvoices(const QDate& until, const QString& customer = {}) {
    QStringList texts;
    clsTMInvoice row;
    clsTMMarkup markup;
    for (const clsTMInvoice& invoice : Each(row))
        if (invoice.Processed() == u"0" && invoice.InvoiceDate() <= until &&
            (customer.isEmpty() || invoice.Customer() == customer))
            texts << QStringLiteral("Time & Material Billing: invoice %1 of %2, %3")
                         .arg(invoice.Invoice().trimmed(), invoice.Customer().trimmed(),
                              markup.Read("=", invoice.Customer(), invoice.Invoice())
                                  ? markup.Rows().Total().ToText()
                                  : Money().ToText());
    return texts;
}
const WaitsForClose invoices([](const QDate& monthEnd) { return WaitingInvoices(monthEnd); });
const BilledElsewhere billed([](const QString& customer) {
    return WaitingInvoices({9999, 12, 31}, customer);
});

QDate LastDeposit(clsARInvoice& paid) {
    QDate last;
    clsARReceipt receipt;
    for (const clsARPayment& payment : paid.Payments())
        if (receipt.Read("=", payment.Receipt())) last = std::max(last, receipt.DepositDate());
    return last;
}

} // namespace

bool HasUnprocessedTMInvoice() {
    return CompanyDatabase()
        .QueryValue(R"(SELECT EXISTS (SELECT 1 FROM "TM Invoice" WHERE "Is Processed" = '0'))")
        .ToBool();
}

bool TMRun::Process() {
    return RunInTransaction(CompanyDatabase(), TMTitle, [&] {
        Processed.clear();
        Billed = {};
        clsTMInvoice row;
        clsTMMarkup markup;
        clsTMDetail detail;
        clsJCDetail cost;
        QStringList problems;
        for (clsTMInvoice& invoice : Each(row)) {
            if (invoice.Processed() != u"0") continue;
            QList<Bookmark> costs;
            QString problem = Problem(invoice);
            QStringList changed;
            for (const clsTMDetail& line : Each(detail, "ByInvoice", invoice.Customer(), invoice.Invoice())) {
                if (line.OriginalKey().isEmpty()) continue;
                if (ReadByDetailKey(cost, line.OriginalKey()) && !cost.Billed()) {
                    costs << cost.BookMark();
                    if (const QString change = CostChange(line, cost); !change.isEmpty()) changed << change;
                } else if (problem.isEmpty()) {
                    problem = WhyToDelete(line);
                }
            }
            if (!markup.Read("=", invoice.Customer(), invoice.Invoice()))
                problem = QStringLiteral("Its markups are not on file.");
            if (problem.isEmpty() && !changed.isEmpty())
                problem = FirstLines(
                    QStringLiteral("These costs have changed.  Open the invoice and press Save:"), changed);
            if (!problem.isEmpty()) {
                problems << QStringLiteral("Invoice %1: %2").arg(invoice.Invoice().trimmed(), problem);
                continue;
            }
            const Markups rows = markup.Rows();
            Bill(invoice, rows);
            for (const Bookmark billed : std::as_const(costs)) {
                cost.GoTo(billed);
                cost.Billed = true;
                cost.Save();
            }
            if (clsJCJob job; job.Read("=", invoice.Job())) {
                job.BilledFromTM.Add(rows.Total() - markup.PreviousBilled());
                job.Save();
            }
            markup.PreviousBilled = rows.Total();
            markup.Save();
            invoice.Processed = "1";
            invoice.Save();
            Processed << invoice.Invoice();
            Billed += rows.Total();
        }
        if (!problems.isEmpty())
            AppMsgBox(QStringLiteral("These invoices were not processed:\n\n") + problems.join(u'\n'),
                      ExclamationIcon, TMTitle);
    });
}

void PrintTMRun(const QStringList& numbers) {
    clsReport report;
    InitReport(report, QStringLiteral("Tmproc.rpt"));
    report.SelectionFormula =
        RangeListToFormula(QStringLiteral("{TM Invoice.Invoice}"), numbers.join(u','), 8);
    clsTMMargin& margins = report.WorkTable<clsTMMargin>();
    clsTMInvoice row;
    for (const QString& number : numbers)
        for (const clsTMInvoice& invoice : Each(row, "ByInvoice", number)) margins.Add(invoice);
    report.Destination = clsReport::Printer;
    report.Action(false);
}

int RemoveTMInvoices(const QString& first, const QString& last,
                     const std::function<bool(int invoices, const QDate& latest)>& ask) {
    int removed = 0;
    const bool done = RunInTransaction(CompanyDatabase(), TMTitle, [&] {
        removed = 0;
        QDate latest;
        clsTMInvoice row;
        for (clsTMInvoice& invoice : Each(row, "ByInvoice")) {
            if (invoice.Invoice() < FormatKey(first, 8) || invoice.Invoice() > FormatKey(last, 8)) continue;
            clsARInvoice billed;
            if (invoice.Processed() != u"1" || StateInReceivables(invoice) != TMInvoiceEdit::Posted ||
                billed.Read("=", invoice.Customer(), invoice.ReceivablesNumber(),
                            clsARInvoice::PendingCopy) ||
                !billed.Read("=", invoice.Customer(), invoice.ReceivablesNumber(),
                             clsARInvoice::ProcessedCopy) ||
                !billed.Paid())
                continue;
            latest = std::max({latest, invoice.InvoiceDate(), LastDeposit(billed)});
            RemovePaidInvoice(billed); // else receivables remove it with its receipts one day
            invoice.Delete();
            ++removed;
        }
        if (removed && ask && !ask(removed, latest)) throw Abandoned{};
    });
    return done ? removed : -1;
}
