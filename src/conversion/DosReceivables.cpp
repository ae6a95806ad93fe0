/*
 * Brings customers, invoices, open transactions and recurring invoices from the files of a DOS
 * program into accounts receivable, and posts the payments among them. ConvertReceivables reads
 * the files and stops if accounts are missing. Then it adds customers first, because every invoice
 * looks up its customer's code, next the processed invoices, and then the transactions, which are
 * compared with them. Payments are gathered in Receivables meanwhile and posted through one
 * receipt batch after the conversion. Those that the ledger refuses are listed for the user to
 * enter by hand.
 */
#include "ar/ARLibrary.h"
#include "ar/ARReceipts.h"
#include "ar/clsARCustomer.h"
#include "ar/clsARRecurringInvoice.h"
#include "conversion/ConvertedInvoice.h"
#include "conversion/DosConversion.h"
#include "gl/GLBatch.h"
#include "gl/InvoiceMonths.h"

namespace {

constexpr int CustomerFields = 9, InvoiceFields = 21;

// What a line of the transaction file does.
enum Statuses { Deleted = -1, Payment = 3, Removed = 4, Changed = 5 };

bool IsDeleted(const DosRecord& record) {
    // Two marks count as deletion: a negative number in field 7, or the status in field 8.
    return record.Whole(7) < 0 || record.Whole(8) == Deleted;
}

void AddCustomer(const QString& code, const DosRecord& record, DosConversion::Notes& notes) {
    clsARCustomer customer;
    customer.AddNew();
    customer.Customer = code;
    // A customer who is on file keeps his data, so converting again does not undo later changes.
    if (customer.IsOnFile()) return;
    customer.LastActivity = record.Date(2);
    customer.PurchasesLastYear = record.Amount(3);
    customer.PurchasesThisYear = record.Amount(4);
    // Zero means that there is no number, and the field stays blank.
    if (record.Whole(5)) customer.Phone1 = FormatPhone(QString::number(record.Whole(5)));
    customer.Name = ProperCase(record.Text(6).trimmed());
    const DosAddress address(record.Text(7), record.Text(8), record.Text(9));
    customer.Address1 = ProperCase(address.Lines[0]);
    customer.Address2 = ProperCase(address.Lines[1]);
    customer.City = address.City.isEmpty() ? address.Lines[2] : ProperCase(address.City);
    customer.State = address.State;
    customer.Zip = address.Zip;
    customer.Save();
    notes.Log << QStringLiteral("Customer %1, %2").arg(customer.Customer(), customer.Name());
}

// The fields that an invoice and a recurring one have in common; the company's accounts where the file has
// none.
template <class Invoice> void FillInvoice(Invoice& invoice, const DosRecord& record) {
    // Every account is first set to the company's, and the two that the record can name are then
    // replaced. The other order would lose those of the file.
    for (const auto& [known, used] : ARAccounts(ControlInfo(), invoice)) *used = *known;
    if (record.Account(17)) invoice.ReceivablesAccount = record.Account(17);
    if (record.Account(20)) invoice.IncomeAccount = record.Account(20);
    invoice.Job = FormatJobNumber(QString::number(record.Whole(3)));
    invoice.Amount = record.Amount(10);
    invoice.Adjustment = record.Amount(21);
    invoice.EnteredBy = Converter;
    invoice.EnteredAt = QDateTime::currentDateTime();
}

template <class Line> void FillLine(Line& line, const DosRecord& record, Money amount) {
    line.Description = record.Text(4);
    // The file has no quantity, so it is one, and the price and the total are the same.
    line.Quantity = 1;
    line.Per = amount;
    line.Total = amount;
}

// Money received that the ledger does not know yet.
struct NewPayment {
    QString Customer, Invoice;
    Money Amount;
};

struct Receivables {
    DosCodes Customers;
    // Each entry is the customer's code followed by the invoice's, in the form that the records
    // hold. Add uses them to tell a second entry in the file from an invoice that an earlier
    // conversion brought.
    QSet<QString> Invoices, Transactions; // that came with this conversion
    QList<NewPayment> Payments;

    // The customer's code; "" when he is not on file.
    QString CustomerOf(const DosRecord& record, const QString& kind, DosConversion::Notes& notes) const;
    void Add(const DosRecord& record, clsARInvoice::Copies copy, DosConversion::Notes& notes);
    void AddRecurring(const DosRecord& record, const QString& group, DosConversion::Notes& notes);

private:
    void TakePayment(const clsARInvoice& processed, const DosRecord& record, DosConversion::Notes& notes);
};

QString Receivables::CustomerOf(const DosRecord& record, const QString& kind,
                                DosConversion::Notes& notes) const {
    const QString dosCode = record.Text(1).toUpper(), code = Customers(dosCode),
                  number = QString::number(record.Whole(2));
    // Deletion is tested first, so that a deleted record without a customer is merely logged. A
    // live one without a customer goes on the list of what was left out. For both the answer is
    // "", and the caller skips the record.
    if (IsDeleted(record))
        notes.Log << QStringLiteral("Deleted %1 %2 %3 ignored.").arg(kind, dosCode, number);
    else if (clsARCustomer().Read("=", code))
        return code;
    else
        notes.LeftOut << QStringLiteral("No customer for %1 %2 %3.").arg(kind, dosCode, number);
    return {};
}

void Receivables::TakePayment(const clsARInvoice& processed, const DosRecord& record,
                              DosConversion::Notes& notes) {
    if (WasInvoicePosted("AR", processed.Customer(), processed.Invoice()))
        return; // taken by an earlier conversion
    // An invoice that is not on file has no bookmark; Add has filled in its customer and number
    // for this message.
    if (!processed.BookMark()) {
        notes.LeftOut << QStringLiteral("Payment of customer %1: invoice %2 is not on file.")
                             .arg(processed.Customer().trimmed(), processed.Invoice().trimmed());
        return;
    }
    // The payment noted on the processed invoice goes first, and the record's own field 14 is used
    // if that is zero.
    Money amount(processed.ThisPayment());
    if (!amount) amount = record.Amount(14);
    // A payment on a credit memo is negative, whatever its sign in the file: 50 and -50 both
    // become -50.
    if (processed.InvType() == clsARInvoice::CreditMemos) amount = -amount.Abs();
    // All payments of one invoice are one receipt, so that it is paid whole or not at all.
    for (NewPayment& payment : Payments)
        if (payment.Customer == processed.Customer() && payment.Invoice == processed.Invoice()) {
            payment.Amount += amount;
            return;
        }
    if (amount) Payments.append({processed.Customer(), processed.Invoice(), amount});
}

void Receivables::Add(const DosRecord& record, clsARInvoice::Copies copy, DosConversion::Notes& notes) {
    const bool isPending = copy == clsARInvoice::PendingCopy;
    const QString customer =
        CustomerOf(record, isPending ? QStringLiteral("transaction") : QStringLiteral("invoice"), notes);
    if (customer.isEmpty()) return;
    const QString number = QString::number(record.Whole(2));
    // Field 8 is heeded as a status for transactions alone; for an invoice just its mark of
    // deletion counts, which CustomerOf has dealt with.
    const qint64 status = isPending ? record.Whole(8) : 0;
    clsARInvoice processed;
    // For a transaction this is the invoice it changes, removes or pays. If there is none, or the
    // record is itself a processed invoice, it has no bookmark, and the tests below rely on that.
    if (isPending && !processed.Read("=", customer, number, clsARInvoice::ProcessedCopy)) {
        processed.AddNew();
        processed.Customer = customer;
        processed.Invoice = number;
    }
    if (status == Payment) return TakePayment(processed, record, notes);

    clsARInvoice invoice;
    invoice.AddNew();
    invoice.Customer = customer;
    invoice.Invoice = number;
    invoice.Processed = quint8(copy);
    // A second entry in the same file is reported. One that was on file before is left as it is,
    // without a note.
    if (invoice.IsOnFile()) {
        if ((isPending ? Transactions : Invoices).contains(invoice.Customer() + invoice.Invoice()))
            notes.LeftOut << QStringLiteral("The second entry of invoice %1 of customer %2 in the file.")
                                 .arg(number, customer.trimmed());
        return;
    }
    // Of an earlier conversion: a transaction has been processed since, or an invoice deleted or removed.
    if (!Invoices.contains(invoice.Customer() + invoice.Invoice()) &&
        (processed.BookMark() || WasInvoiceKnown("AR", invoice.Customer(), invoice.Invoice())))
        return;
    // A removal is refused if the processed invoice must be kept; the empty text means that
    // nothing stands against it.
    if (const QString reason = status == Removed ? KeepsInvoice(processed) : QString(); !reason.isEmpty()) {
        notes.LeftOut << QStringLiteral("Deletion of invoice %1 of customer %2: %3")
                             .arg(number, customer.trimmed(), reason);
        return;
    }
    FillInvoice(invoice, record);
    invoice.InvoiceDate = record.Date(5);
    invoice.DueDate = CalculateARDueDate(customer, invoice.InvoiceDate());
    Money paid = record.Amount(15);
    // Credit memos are stored with negative amounts: 100 in the file becomes -100, and the
    // adjustment and what was paid turn with it. The line below takes the amount without its sign.
    if (record.Whole(7) == 2) {
        invoice.InvType = clsARInvoice::CreditMemos;
        invoice.Amount = -invoice.Amount();
        invoice.Adjustment = -invoice.Adjustment();
        paid = -paid;
    }
    invoice.ThisPayment = record.Number(14);
    if (!isPending) invoice.DateProcessed = invoice.InvoiceDate;
    FillLine(invoice.Lines.Add(), record, invoice.Amount().Abs());
    // Whether a transaction changes an invoice or is a new one depends on the processed copy being
    // on file, not on the status. The payments are copied, so that the balance of the pending copy
    // counts them.
    if (processed.BookMark()) {
        invoice.Operation = status == Removed ? clsARInvoice::Remove : clsARInvoice::Change;
        for (const clsARPayment& payment : processed.Payments()) invoice.Payments.Add().Assign(payment);
    } else if (status == Removed) {
        notes.LeftOut << QStringLiteral("Deletion of invoice %1 of customer %2, which is not on file.")
                             .arg(number, customer.trimmed());
        return;
    }
    // Adds a receipt for what the file says was paid beyond the copied payments: with 80 paid and
    // 50 copied, 30. It must therefore follow the copying.
    if (status != Removed) AddConvertedReceipt(invoice, paid - invoice.TotalPayments(), false);
    // The balance includes the receipt just added, so this can't be set earlier.
    invoice.Paid = invoice.Balance().IsZero();
    invoice.SaveWhole();
    NoteConvertedInvoice("AR", invoice.Customer(), invoice.Invoice());
    (isPending ? Transactions : Invoices).insert(invoice.Customer() + invoice.Invoice());
    notes.Log << QStringLiteral("%1 %2 %3")
                     .arg(isPending ? QStringLiteral("Transaction") : QStringLiteral("Invoice"), customer,
                          invoice.Invoice());
}

void Receivables::AddRecurring(const DosRecord& record, const QString& group, DosConversion::Notes& notes) {
    const QString customer = CustomerOf(record, QStringLiteral("recurring invoice"), notes);
    if (customer.isEmpty()) return;
    clsARRecurringInvoice invoice;
    invoice.AddNew();
    invoice.Customer = customer;
    invoice.Invoice = QString::number(record.Whole(2));
    // Ends before the line is made, or an invoice on file would get a second one.
    if (invoice.IsOnFile()) return;
    invoice.Group = group;
    FillInvoice(invoice, record);
    // Paid here means that fields 15 and 10 are equal, as a recurring invoice has no payments to
    // work out a balance from.
    invoice.Paid = record.Amount(15) == record.Amount(10);
    invoice.Save();
    clsARRecurringLine line;
    line.AddNew();
    // The keys are taken from the invoice, which holds them in stored form, so that the line is
    // found with it.
    line.Customer = invoice.Customer;
    line.Invoice = invoice.Invoice;
    FillLine(line, record, invoice.Amount());
    line.Save();
    notes.Log << QStringLiteral("Recurring Invoice %1 %2").arg(customer, invoice.Invoice());
}

struct RecurringGroup {
    QString Name;
    QList<DosRecord> Invoices;
};

// Which accounts no invoice could be paid without are neither in the files nor in the control information.
QStringList MissingAccounts(const QList<DosRecord>& invoices, QList<DosRecord> transactions) {
    const clsControlInfo& company = ControlInfo();
    bool income = false, receivables = false, any = false;
    // Payments are dropped because they make no invoice and need no accounts of their own. The
    // list is a copy, so the caller's keeps them.
    transactions.removeIf([](const DosRecord& record) { return record.Whole(8) == Payment; });
    for (const DosRecord& record : invoices + transactions) {
        if (IsDeleted(record)) continue;
        any = true;
        // One live record without an account is enough to need the company's. If all records name
        // their income account, the company may go without one. The cash account is in no record,
        // so any invoice at all calls for it.
        receivables |= !record.Account(17);
        income |= !record.Account(20);
    }
    QStringList missing;
    if (income && !company.ARIncomeAccount()) missing << QStringLiteral("the income account");
    if (receivables && !company.ARAccount()) missing << QStringLiteral("the receivables account");
    if (any && !company.ARCashAccount()) missing << QStringLiteral("the cash account");
    return missing;
}

// Why the ledger does not take the payment; "" when it has.
QString Problem(ARReceiptBatch& batch, const NewPayment& payment) {
    // Returns "" as for a success, so that a payment already in the ledger is neither posted twice
    // nor reported.
    if (WasInvoicePosted("AR", payment.Customer, payment.Invoice)) return {}; // by now
    clsARInvoice invoice;
    if (!invoice.Read("=", payment.Customer, payment.Invoice, clsARInvoice::ProcessedCopy))
        return QStringLiteral("it is not on file");
    const Money balance = invoice.Balance();
    // Compared without signs, so that credit memos work too: -50 against a balance of -30 is
    // refused, just as 50 against 30.
    if (payment.Amount.Abs() > balance.Abs()) return QStringLiteral("it owes only %1").arg(balance.ToText());
    clsARReceipt receipt;
    receipt.AddNew();
    receipt.Customer = payment.Customer;
    receipt.CheckDate = ControlInfo().SysDate();
    receipt.Amount = payment.Amount;
    // The receipt pays this one invoice, and both have the same amount, so nothing of it remains
    // to be applied.
    const AROpenInvoice paid{.Invoice = payment.Invoice,
                             .Date = invoice.InvoiceDate(),
                             .Summary = invoice.Summary(),
                             .Net = invoice.NetAmount(),
                             .Balance = balance,
                             .Payment = payment.Amount};
    return batch.Process(receipt, {paid}) ? QString() : QStringLiteral("it could not be posted");
}

} // namespace

void DosConversion::ConvertReceivables() {
    const DosFile customerFile = File(QStringLiteral("ARCUST")),
                  invoiceFile = File(QStringLiteral("ARNVOICE"));
    if (!Require(customerFile) || !IsComplete(invoiceFile, QStringLiteral("Accounts Receivable"))) return;
    QStringList damaged;
    const QList<DosRecord> customers = customerFile.Records(CustomerFields, damaged),
                           invoices = invoiceFile.Records(InvoiceFields, damaged),
                           transactions = Optional(QStringLiteral("ARTRAN")).Records(InvoiceFields, damaged);
    const DosRecord names = Optional(QStringLiteral("ARRECURR")).Values();
    QList<RecurringGroup> groups;
    // The number of the name is also the number of its file: the name in field 3 goes with
    // ARTRAN3. Numbers without a name are passed over, and the rest keep theirs.
    for (int n = 1; n <= 24; ++n)
        if (const QString name = names.Text(n).trimmed(); !name.isEmpty())
            groups.append({name, File(QStringLiteral("ARTRAN%1").arg(n)).Records(InvoiceFields, damaged)});
    // Read afresh, so that the check below sees accounts that have been entered meanwhile.
    ControlInfo().Read();
    if (const QStringList missing = MissingAccounts(invoices, transactions); !missing.isEmpty()) {
        const QString reason = QStringLiteral("Accounts Receivable was not converted.\n\nPlease enter %1 in "
                                              "Control Information, and convert the data again.")
                                   .arg(missing.join(QStringLiteral(" and ")));
        Log(reason);
        AppMsgBox(reason, InformationIcon, DosTitle);
        return;
    }

    // Kept outside the conversion, since the payments are posted when it is over.
    QList<NewPayment> payments;
    Convert(QStringLiteral("Accounts Receivable"), damaged, [&](Notes& notes) {
        Receivables receivables;
        ForEach(QStringLiteral("Converting Accounts Receivable Customers"), {}, customers,
                [&](const DosRecord& record) {
                    const QString name = ProperCase(record.Text(6).trimmed()).left(50);
                    // A code will do if nobody has it, or if its owner has the same name. So a
                    // customer who was converted before gets his old code again, while a different
                    // customer needs another one.
                    const QString code = receivables.Customers.Add(record.Text(1), [&](const QString& tried) {
                        clsARCustomer other;
                        return !other.Read("=", tried) || other.Name() == name;
                    });
                    if (code.isEmpty())
                        notes.LeftOut << QStringLiteral("Customer %1 has no code.").arg(name);
                    else
                        AddCustomer(code, record, notes);
                });
        ForEach(
            QStringLiteral("Converting Accounts Receivable Invoices"), {}, invoices,
            [&](const DosRecord& record) { receivables.Add(record, clsARInvoice::ProcessedCopy, notes); });
        // Must follow the invoices: a transaction reads the processed copy, and Add also looks
        // whether its invoice came with this conversion.
        ForEach(QStringLiteral("Converting Accounts Receivable Transactions"), {}, transactions,
                [&](const DosRecord& record) { receivables.Add(record, clsARInvoice::PendingCopy, notes); });
        for (const RecurringGroup& recurring : std::as_const(groups)) {
            clsARGroup group;
            group.AddNew();
            group.Group = recurring.Name;
            // A group that is on file is not saved again, but its invoices are still added under
            // its name.
            if (group.HasWholeKey() && !group.IsOnFile()) group.Save();
            ForEach(QStringLiteral("Converting Accounts Receivable Recurring Invoices"), {},
                    recurring.Invoices,
                    [&](const DosRecord& record) { receivables.AddRecurring(record, group.Group(), notes); });
        }
        payments = receivables.Payments;
    });

    QStringList refused;
    // The date is checked only if there are payments, so that nobody is troubled about it without
    // need. If it is not open, every payment is refused with that reason.
    const bool isOpen = payments.isEmpty() || CheckPostingDate(ControlInfo().SysDate(), DosTitle);
    ARReceiptBatch batch(ControlInfo().SysDate());
    // One refusal does not stop the others: each payment is tried by itself, and the reasons are
    // gathered for a single message.
    for (const NewPayment& payment : std::as_const(payments)) {
        const QString problem =
            isOpen ? Problem(batch, payment) : QStringLiteral("the processing date is not open for postings");
        if (!problem.isEmpty())
            refused << QStringLiteral("%1 of customer %2 for invoice %3: %4.")
                           .arg(payment.Amount.ToText(), payment.Customer.trimmed(),
                                payment.Invoice.trimmed(), problem);
    }
    if (!refused.isEmpty()) Tell(QStringLiteral("Please enter these payments by hand:"), refused);
}
