#include "ar/RecurringInvoices.h"

#include "ar/ARLibrary.h"
#include "ar/clsARCustomer.h"
#include "ar/clsARRecurringInvoice.h"
#include "shared/Colleagues.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsMultiUser.h"

namespace {

const QString Title = QStringLiteral("Process Recurring Invoices");

bool MayInvoice(const clsARRecurringInvoice& invoice, clsARCustomer& customer) {
    QString problem;
    if (!customer.Read("=", invoice.Customer()))
        problem =
            QStringLiteral("belongs to a customer who is not on file.\n\nThis invoice will not be "
                           "processed.\n\nTo remove it, add customer %1 again, then delete that customer.")
                .arg(invoice.Customer().trimmed());
    else if (!invoice.IncomeAccount() || !invoice.ReceivablesAccount() || !invoice.CashAccount() ||
             !invoice.SalesTaxAccount())
        problem = QStringLiteral("does not have all account numbers entered.\n\nThis invoice will not be "
                                 "processed.\n\nPlease edit the invoice and enter the required accounts.");
    if (problem.isEmpty()) return true;
    AppMsgBox(QStringLiteral("Customer %1, Recurring invoice %2 %3")
                  .arg(invoice.Customer().trimmed(), invoice.Invoice().trimmed(), problem),
              InformationIcon, Title);
    return false;
}

void MakeInvoice(const clsARRecurringInvoice& from, const QDate& date, qint64 number) {
    clsARInvoice invoice;
    invoice.AddNew();
    invoice.CopyFields(from);
    invoice.Invoice = QString::number(number);
    invoice.Template = from.Invoice;
    invoice.Operation = clsARInvoice::Add;
    invoice.InvoiceDate = date;
    invoice.DueDate = CalculateARDueDate(from.Customer(), date);
    invoice.Paid = false;
    invoice.SalesTaxRateEntered = invoice.RetainageRateEntered = true; // when its amount is changed
    invoice.RetainageAmount = Money();                                 // it follows when the invoice is saved
    SetEntered(invoice);
    clsARRecurringLine row;
    for (const clsARRecurringLine& line : Each(row, "ByInvoice", from.Customer(), from.Invoice()))
        invoice.Lines.Add().CopyFields(line);
    invoice.SaveWhole();
}

// The date nearest to this one of the invoices that the template has made up to five days before or after: a run that
// is repeated may have another date, and weekly invoices are further apart. A waiting change stands for its invoice;
// what waits for its deletion doesn't count.
QDate MadeNear(const clsARRecurringInvoice& from, const QDate& date) {
    return CompanyDatabase()
        .QueryValue(
            QStringLiteral(
                R"(SELECT InvoiceDate FROM "AR Invoices" i )"
                R"(WHERE CustomerID = ? AND InvoiceDate BETWEEN ? AND ? AND "Recurring invoice" = ? AND %1 )"
                R"(ORDER BY abs(julianday(InvoiceDate) - julianday(?)) LIMIT 1)")
                .arg(QLatin1String(IsLatestCopy)),
            {from.Customer(), date.addDays(-5), date.addDays(5), from.Invoice(), date})
        .ToDate();
}

// Takes out what the customers have got already, unless the user wants it again. Each former date is asked about by
// itself: last month's invoices, made late, are no reason to leave out this month's.
void LeaveOutMade(QList<Bookmark>& rows, const QDate& date) {
    clsARRecurringInvoice invoice;
    clsARCustomer customer;
    QMap<QDate, std::pair<QList<Bookmark>, QStringList>> made;
    for (const Bookmark row : std::as_const(rows)) {
        const QDate former = invoice.GoTo(row) ? MadeNear(invoice, date) : QDate();
        if (!former.isValid()) continue;
        auto& [templates, names] = made[former];
        templates << row;
        names << (customer.Read("=", invoice.Customer()) ? customer.Name() : invoice.Customer().trimmed());
    }
    for (auto former = made.begin(); former != made.end(); ++former) {
        auto& [templates, names] = *former;
        names.removeDuplicates();
        if (!AskCarefully(
                FirstLines(QStringLiteral("Bill these customers again for %1?  No leaves them out.\n\nThey "
                                          "already have their recurring invoices dated %2:")
                               .arg(DateText(date), DateText(former.key())),
                           names),
                Title))
            rows.removeIf([&](Bookmark row) { return templates.contains(row); });
    }
    if (rows.isEmpty()) Abandon(QStringLiteral("There are no other invoices.  Nothing was created."), Title);
}

} // namespace

int GenerateRecurringInvoices(const QStringList& groups, const QDate& date, const QString& firstNumber) {
    ProcessLock lock;
    if (!TakeOrAsk(lock, "M02S2F03",
                   QStringLiteral("The data required to process AR Recurring Invoices is unavailable. \n%1"),
                   Title))
        return 0;
    qint64 number = 0;
    int made = 0;
    bool isSequence = false; // the company's goes on with these invoices
    const bool done = RunInTransaction(CompanyDatabase(), Title, [&] {
        made = 0;
        clsARRecurringInvoice invoice;
        clsARCustomer customer;
        QList<Bookmark> rows;
        for (const QString& group : groups)
            for (const clsARRecurringInvoice& row : Each(invoice, "ByGroup", group)) rows << row.BookMark();
        LeaveOutMade(rows, date);
        Progress progress(Title, int(rows.size()));
        const QString next = customer.Autonumber();
        number = customer.FreeNumber(firstNumber.trimmed().toLongLong());
        isSequence = ControlInfo().ARAutonumber() == 1 && (next.isEmpty() || next == QString::number(number));
        for (Bookmark row : std::as_const(rows)) {
            if (invoice.GoTo(row) && MayInvoice(invoice, customer)) {
                number = customer.FreeNumber(number);
                if (number > 9999999999)
                    Abandon(QStringLiteral("No invoice numbers are left above the starting number.  Please "
                                           "enter a lower one."),
                            Title);
                MakeInvoice(invoice, date, number++);
                ++made;
            }
            progress.Advance();
        }
    });
    if (!done || !made) return 0;
    if (isSequence)
        ControlInfo().UpdateIfFree(
            [number](clsControlInfo& company) { company.ARLastInvoiceNumber = QString::number(number - 1); });
    return made;
}
