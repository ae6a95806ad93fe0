/*
 * Carries customers, invoices, receipts and payments from the older product's fixed-column files
 * into accounts receivable. ReceivablesIn first joins lines and payments to their invoices in
 * memory, before anything is stored. Within run.Convert the settings come first, then the
 * customers, and then a Writer stores receipts before invoices, because a payment needs the new
 * number of its receipt. The files can be converted again later: invoices on file are skipped and
 * new ones added. What finds no place is listed in leftOut for the user.
 */
#include "ar/clsARCustomer.h"
#include "ar/clsARInvoice.h"
#include "ar/clsARReceipt.h"
#include "conversion/Conversion.h"
#include "conversion/ConvertedInvoice.h"
#include "conversion/Sablecrest.h"
#include "gl/InvoiceMonths.h"
#include "shared/clsControlInfo.h"
#include "shared/values/Spread.h"
#include <map>
#include <set>
#include <tuple>

namespace {

const QString Task = QStringLiteral("Accounts Receivable");

// Customer and number together identify an invoice, so two customers may use the same number.
struct InvoiceKey {
    QString Customer, Invoice;
    bool operator<(const InvoiceKey& other) const {
        return std::tie(Customer, Invoice) < std::tie(other.Customer, other.Invoice);
    }
};
struct ReceiptKey {
    QString Customer;
    int Receipt; // the older product's number
    bool operator<(const ReceiptKey& other) const {
        return std::tie(Customer, Receipt) < std::tie(other.Customer, other.Receipt);
    }
};
// Header is the last header record found for the key, Amount the sum over all of them. Payments
// has only those whose receipt is in the files, while Former hears of the others too.
struct Invoice {
    SourceRecord Header;
    Money Amount;
    QList<SourceRecord> Lines;
    std::map<ReceiptKey, Money> Payments;
    FormerPayments Former;
};
struct Receivables {
    SourceRecord Control;
    QList<SourceRecord> Customers;
    std::map<InvoiceKey, Invoice> Invoices;
    std::map<ReceiptKey, SourceRecord> Receipts;
    std::map<ReceiptKey, Money> Used; // of the receipts, also by invoices that are gone
    QStringList LeftOut;
};

QString CustomerIn(const SourceRecord& record, int from = 1) {
    return FormatKey(record.Text(from, from + 5), 6);
}

QString NameOf(const InvoiceKey& key) {
    return QStringLiteral("Customer %1, invoice %2").arg(key.Customer.trimmed(), key.Invoice.trimmed());
}

// The files mark a credit with a C in a column of its own, here given as sign: 120 marked C counts
// as -120.
Money Signed(const SourceRecord& record, int sign, Money amount) {
    return record.Is(sign, 'C') ? -amount : amount;
}

// The amounts of a line, those of credit memos negative
Money TotalOf(const SourceRecord& line) {
    return Signed(line, 262, line.Amount(58, 69));
}
Money TaxOf(const SourceRecord& line) {
    return Signed(line, 262, line.Amount(110, 121));
}

// The order of reading matters: invoices come before the lines and payments that look them up, and
// receipts before the payments that name them.
Receivables ReceivablesIn(const SablecrestFiles& files) {
    Receivables found;
    const auto read = [&](const char* name, int length, const char* item) {
        return files.Records(QLatin1String(name), length, Task, QLatin1String(item));
    };
    found.Control = files.FirstLine(QStringLiteral("ARDAT01"));
    found.Customers = read("ARDAT10", 317, "Customers");
    // Notes a record without a customer by itself, so the caller only has to skip it.
    const auto hasCustomer = [&](const SourceRecord& record, const char* what, Money amount) {
        const bool has = !CustomerIn(record).isEmpty();
        if (!has)
            found.LeftOut << QStringLiteral("%1 %2 of %3, without a customer")
                                 .arg(QLatin1String(what), record.Text(8, 17), amount.ToText());
        return has;
    };
    for (const SourceRecord& record : read("ARDATH60", 539, "Invoices")) {
        if (!hasCustomer(record, "Invoice", record.Amount(404, 415))) continue;
        // The first header makes the entry; another with the same key finds it again and adds its
        // amount below.
        Invoice& invoice = found.Invoices[{CustomerIn(record), NormalizeInvoiceCode(record.Text(8, 17))}];
        invoice.Header = record;
        // The paid sum of a credit is made negative whatever sign it has in the file: a credit of
        // 200 with 50 paid gives -200 and -50.
        const Money amount = Signed(record, 400, record.Amount(404, 415)), paid = record.Amount(463, 474);
        invoice.Amount += amount;
        invoice.Former.Tell(amount < Money() ? -paid.Abs() : paid);
    }
    // Null means that the item has been noted as left out. The pointer stays valid while the map
    // grows, since std::map does not move its entries.
    const auto invoiceOf = [&](const InvoiceKey& key, const char* what, Money amount) -> Invoice* {
        const auto invoice = found.Invoices.find(key);
        if (invoice != found.Invoices.end()) return &invoice->second;
        found.LeftOut << QStringLiteral("%1: %2 of %3, without the invoice")
                             .arg(NameOf(key), QLatin1String(what), amount.ToText());
        return nullptr;
    };
    for (const SourceRecord& record : read("ARDATL60", 309, "Invoice Lines"))
        if (Invoice* invoice = invoiceOf({CustomerIn(record), NormalizeInvoiceCode(record.Text(251, 260))},
                                         "line", TotalOf(record)))
            invoice->Lines.append(record);
    // The sort is stable, so lines with the same number keep their order in the file.
    for (auto& [key, invoice] : found.Invoices)
        std::stable_sort(invoice.Lines.begin(), invoice.Lines.end(), [](const auto& one, const auto& other) {
            return one.Whole(8, 9) < other.Whole(8, 9);
        });
    for (const SourceRecord& record : read("ARDAT64", 273, "Receipts"))
        if (hasCustomer(record, "Receipt", record.Amount(32, 43)))
            found.Receipts[{CustomerIn(record), record.Whole(8, 17)}] = record;
    // Mostly of the customer who owes the invoice
    std::map<int, ReceiptKey> byNumber;
    // The first entry for a number stays, so when several customers have a receipt 512, the one
    // whose key sorts first stands for it.
    for (const auto& [key, record] : found.Receipts) byNumber.emplace(key.Receipt, key);
    // Prefers the customer's own receipt, then one of the same number from another customer, who
    // may have paid for him. If there is neither, the key returned is not in Receipts, and the
    // payment below counts as one whose receipt is gone.
    const auto receiptOf = [&](const QString& customer, int number) {
        const ReceiptKey own{customer, number};
        const auto other = byNumber.find(number);
        return found.Receipts.contains(own) || other == byNumber.end() ? own : other->second;
    };
    for (const SourceRecord& record : read("ARDATH70", 78, "Payments")) {
        const InvoiceKey key{CustomerIn(record, 19), NormalizeInvoiceCode(record.Text(26, 35))};
        const ReceiptKey receipt = receiptOf(key.Customer, record.Whole(54, 63));
        const Money amount = record.Amount(39, 50);
        // Counted before the invoice is looked up, because money spent on an invoice that is gone
        // is still spent. Otherwise WriteReceipts would report it as unused.
        found.Used[receipt] += amount;
        Invoice* invoice = invoiceOf(key, "payment", amount);
        if (!invoice) continue;
        // Only receipts that are in the files get into Payments. WriteReceipts and WriteInvoices
        // look them up with at and rely on this.
        if (found.Receipts.contains(receipt)) {
            invoice->Payments[receipt] += amount;
            invoice->Former.Find(amount);
        } else {
            invoice->Former.FindGone(amount);
        }
    }
    return found;
}

// A company that has customers already keeps its settings.
void StoreSettings(const SourceRecord& line) {
    // The count must be taken before customers are written in this run, or a new company would
    // seem to have settings of its own.
    const TakeSetting take{clsARCustomer().RecordCount() > 0};
    ControlInfo().Update([&](clsControlInfo& information) {
        take(information.ARAccount, line.Whole(6, 10));
        take(information.ARCashAccount, line.Whole(24, 28));
        take(information.CurrentSalesYear, line.Whole(54, 57));
        // A blank column leaves the setting alone. N gives 0; otherwise S in column 61 gives 1 and
        // anything else 2.
        if (!take.KeepsOwn && !line.Text(59).isEmpty())
            information.ARAutonumber = line.Is(59, 'N') ? 0 : line.Is(61, 'S') ? 1 : 2;
        if (!take.KeepsOwn && !line.Text(96, 97).isEmpty())
            information.ARUseCalendarYear = line.Text(96, 97) == u"12";
        // The older product keeps the next number.
        const qint64 next = qint64(line.Number(63, 72));
        // Here the last number used is kept, so a next number of 1501 is stored as 1500. It is
        // only ever raised, even for a company that keeps its settings: with 1600 on file nothing
        // changes, and numbers already used do not come again.
        const QString last = information.ARLastInvoiceNumber();
        if (next > 0 && (last.trimmed().isEmpty() || next - 1 > DigitsToNumber(last)))
            information.ARLastInvoiceNumber = QString::number(next - 1);
    });
}

void WriteCustomer(const SourceRecord& record) {
    clsARCustomer customer;
    customer.AddNew();
    customer.Customer = record.Text(1, 6);
    if (customer.IsOnFile()) return;
    customer.Name = record.Text(8, 37);
    customer.Address1 = record.Text(39, 68);
    customer.Address2 = record.Text(70, 99);
    customer.City = record.Text(101, 115);
    customer.State = record.Text(117, 118);
    customer.Zip = record.Text(120, 129);
    customer.Phone1 = record.Text(162, 173);
    customer.PurchasesThisYear = record.Amount(175, 186);
    customer.PurchasesLastYear = record.Amount(188, 199);
    customer.LastActivity = record.MonthFirst(227);
    // Clamped before the cast, since a quint8 would wrap: 300 becomes 255 and not 44.
    customer.DueIn = quint8(std::clamp(record.Whole(245, 247), 0, 255));
    customer.Fax = record.Text(271, 282);
    // The file has the next number and the customer the last one, so 41 is stored as 40.
    if (const double next = record.Number(284, 293); next >= 1)
        customer.LastInvoiceNumber = QString::number(qint64(next) - 1);
    if (customer.HasWholeKey()) customer.Save();
}

void RequireCustomer(const QString& code) {
    clsARCustomer customer;
    if (customer.Read("=", code)) return;
    customer.AddNew();
    customer.Customer = code;
    customer.Name = UnknownCustomer;
    customer.Save();
}

void AddLine(clsARInvoice& invoice, const SourceRecord& record) {
    clsARLine& line = invoice.Lines.Add();
    line.Description =
        QStringList{record.Text(11, 26), record.Text(157, 196), record.Text(208, 247)}.join(u' ');
    line.Per = Signed(record, 262, record.Amount(28, 40));
    line.Unit = record.Text(42, 45);
    line.Quantity = record.Number(47, 56);
    line.Total = TotalOf(record);
    // A line with quantity 0 and total 75 becomes 1 at 75.
    if (line.Quantity() == 0 && line.Total()) { // else the next change of the invoice would lose the sum
        line.Quantity = 1;
        line.Per = line.Total();
    }
}

// Without its accounts an invoice could be neither paid nor changed.
void RequireAccounts(const clsARInvoice& invoice) {
    QStringList missing;
    if (!invoice.IncomeAccount()) missing << QStringLiteral("income account");
    if (!invoice.ReceivablesAccount()) missing << QStringLiteral("receivables account");
    if (!invoice.CashAccount()) missing << QStringLiteral("cash account");
    // This account is asked for only when the invoice has sales tax.
    if (!invoice.SalesTaxAccount() && invoice.SalesTax()) missing << QStringLiteral("sales tax account");
    if (!missing.isEmpty())
        Abandon(QStringLiteral("Accounts Receivable was not converted.\n\nPlease enter these in Control "
                               "Information, and convert again:\n%1")
                    .arg(missing.join(u'\n')),
                SablecrestTitle);
}

void Fill(clsARInvoice& invoice, const Invoice& source) {
    const SourceRecord& header = source.Header;
    invoice.InvoiceDate = header.MonthFirst(32);
    invoice.DateProcessed = invoice.InvoiceDate();
    invoice.EnteredAt = invoice.InvoiceDate().startOfDay();
    invoice.DueDate = header.MonthFirst(66);
    invoice.Summary = header.Text(100, 149);
    invoice.Job = header.Text(430, 435);
    const clsControlInfo& company = ControlInfo();
    invoice.IncomeAccount = company.ARIncomeAccount();
    invoice.ReceivablesAccount = company.ARAccount();
    // The header's own cash account goes before that of the company.
    invoice.CashAccount = header.Whole(533, 537) ? header.Whole(533, 537) : company.ARCashAccount();
    invoice.SalesTaxAccount = company.SalesTaxAccount();

    Money total, tax;
    for (const SourceRecord& line : source.Lines) {
        AddLine(invoice, line);
        total += TotalOf(line);
        tax += TaxOf(line);
        // An account on a line replaces the company's; with several, the last line decides.
        if (const int account = line.Whole(97, 101)) invoice.SalesTaxAccount = account;
    }
    // The header has the tax in it, also when lines are missing; unless they make its amount without, but for a
    // rounding of each.
    const bool isTaxOnTop = source.Amount != total + tax &&
                            (source.Amount - total).Abs() <= Money::FromCents(source.Lines.size());
    // The amount is stored without tax. Lines of 100 with tax 5 and a header of 105 give 105 - 5 =
    // 100. A header of 100 matches the lines without tax, within one cent per line, and stays 100.
    // With no lines at all the header's amount is taken whole.
    invoice.Amount = isTaxOnTop ? source.Amount : source.Amount - tax;
    if (source.Amount < Money()) {
        invoice.InvType = clsARInvoice::CreditMemos;
        // A credit line of 50 came in as -50 and becomes 50 again, while the amount and the tax of
        // the invoice stay negative.
        for (clsARLine& line : invoice.Lines()) { // which have the signs that a user types
            line.Per = -line.Per();
            line.Total = -line.Total();
        }
    }
    invoice.SalesTaxAmount = tax;
    invoice.FollowRates();
}

// Begins with AddNew, so callers can use one receipt object for many records.
void Fill(clsARReceipt& receipt, const QString& customer, const SourceRecord& record) {
    receipt.AddNew();
    receipt.Customer = customer;
    receipt.Amount = record.Amount(32, 43);
    receipt.CheckDate = record.MonthFirst(45);
    if (const double check = record.Number(225, 236); check != 0)
        receipt.Check = QString::number(qint64(check));
    receipt.EnteredBy = record.Text(253, 260);
    receipt.DepositDate = record.MonthFirst(262);
    receipt.EnteredAt = receipt.DepositDate().startOfDay();
    receipt.Applied = true;
}

// One that pays nothing is known by what it says, since receipts get new numbers.
bool IsOnFile(const clsARReceipt& receipt) {
    // Dates are compared with IS because they may be null, and null never equals null under =.
    return !CompanyDatabase()
                .QueryValue(
                    QStringLiteral(R"(SELECT 1 FROM "AR Receipts" WHERE CustomerID = ? AND CheckNumber = ? )"
                                   R"(AND CheckDate IS ? AND DepositDate IS ? AND Amount = ?)"),
                    {receipt.Customer(), receipt.Check(), receipt.CheckDate(), receipt.DepositDate(),
                     receipt.Amount()})
                .IsNull();
}

class Writer {
public:
    // Sorts out the invoices on file before this run writes any. Those from an earlier conversion
    // are passed over silently; a number that is otherwise in use is reported, since the invoice
    // under it may be a different one.
    Writer(const Receivables& source, QStringList& leftOut) : source(source), leftOut(leftOut) {
        clsARInvoice invoice;
        for (const auto& [key, converted] : source.Invoices) {
            if (WasInvoiceConverted("AR", key.Customer, key.Invoice)) {
                onFile.insert(key);
            } else if (invoice.Read("=", key.Customer, key.Invoice) || // a pending one too
                       WasInvoicePosted("AR", key.Customer, key.Invoice)) {
                onFile.insert(key);
                leftOut << NameOf(key) + NumberIsTaken;
            }
        }
    }

    // First collects in wanted the receipts to write, then writes them. Nothing is saved while
    // collecting, so two equal receipts in the files do not hide each other.
    void WriteReceipts() {
        std::map<ReceiptKey, Money> wanted, settled; // what they pay of this run's invoices, of those on file
        for (const auto& [key, invoice] : source.Invoices)
            for (const auto& [receipt, amount] : invoice.Payments)
                (onFile.contains(key) ? settled : wanted)[receipt] += amount;
        clsARReceipt receipt;
        for (const auto& [key, record] : source.Receipts) {
            // One in wanted is written in any case. One that is only in settled pays nothing but
            // invoices on file and is not written again.
            if (wanted.contains(key) || settled.contains(key)) continue;
            Fill(receipt, key.Customer, record);
            if (IsOnFile(receipt)) continue;
            if (!cameBefore)
                wanted[key] = {};
            else
                leftOut << QStringLiteral("Customer %1: receipt of %2 on %3, which pays no invoice and comes "
                                          "only with the first conversion")
                               .arg(key.Customer.trimmed(), receipt.Amount().ToText(),
                                    DateText(receipt.DepositDate()));
        }
        ForEach(Task, QStringLiteral("Receipts"), wanted, [&](const auto& item) {
            const auto& [key, paid] = item;
            RequireCustomer(key.Customer);
            Fill(receipt, key.Customer, source.Receipts.at(key));
            const auto used = source.Used.find(key);
            // In a first conversion the receipt is stored whole: of 1000 with 600 paid here and
            // 300 on an invoice that is gone, 100 is reported as unused. In a later one only the
            // 600 is stored, and 400 is reported.
            const Money whole = receipt.Amount(), counted = cameBefore                  ? paid
                                                            : used == source.Used.end() ? Money()
                                                                                        : used->second;
            // The rest of a later one is entered by the user, with what it paid of earlier invoices.
            if (cameBefore) receipt.Amount = paid;
            receipt.Save();
            // Read after saving, and kept under the old key for WriteInvoices.
            numbers[key] = receipt.Receipt();
            if (const Money rest = Within(whole - counted, whole))
                leftOut << QStringLiteral("Customer %1: %2 received on %3, which pays no invoice %4")
                               .arg(key.Customer.trimmed(), rest.ToText(), DateText(receipt.DepositDate()),
                                    cameBefore ? QStringLiteral("of this conversion")
                                               : QStringLiteral("and is not in the customer's balance"));
        });
    }

    void WriteInvoices() {
        ForEach(Task, QStringLiteral("Invoices"), source.Invoices, [&](const auto& item) {
            const auto& [key, converted] = item;
            // The same test decides in WriteReceipts which payments go into wanted. The two must
            // agree, or numbers.at below would throw for a receipt that was not written.
            if (onFile.contains(key)) return;
            RequireCustomer(key.Customer);
            clsARInvoice invoice;
            invoice.AddNew();
            invoice.Customer = key.Customer;
            invoice.Invoice = key.Invoice;
            invoice.Processed = clsARInvoice::ProcessedCopy;
            Fill(invoice, converted);
            RequireAccounts(invoice);
            for (const auto& [receipt, amount] : converted.Payments) {
                clsARPayment& payment = invoice.Payments.Add();
                payment.Receipt = numbers.at(receipt);
                payment.Amount = amount;
            }
            // What the header calls paid beyond the payments found is passed on as a converted
            // receipt, so that the customer does not owe it again.
            AddConvertedReceipt(invoice, converted.Former.Missing(), true);
            // Set only now, because the balance depends on the payments added above.
            invoice.Paid = invoice.Balance().IsZero();
            invoice.SaveWhole();
            // By this note a later run recognizes the invoice and skips it, even if it has been
            // deleted here since.
            NoteConvertedInvoice("AR", invoice.Customer(), invoice.Invoice());
        });
    }

private:
    const Receivables& source;
    QStringList& leftOut;
    std::set<InvoiceKey> onFile;                        // before the run, even if they are gone
    // Asked when the Writer is made; once this run has noted an invoice of its own, the answer
    // could no longer tell a first conversion from a later one.
    const bool cameBefore = HasConvertedInvoices("AR"); // with all receipts, of which some may be gone
    std::map<ReceiptKey, int> numbers;
};

} // namespace

bool ConvertSablecrestReceivables(const SablecrestFiles& files, ConversionRun& run) {
    if (!files.Has(QStringLiteral("ARDAT01"))) return true; // the firm has not used it
    if (!files.HasAll({QStringLiteral("ARDAT10"), QStringLiteral("ARDATH60"), QStringLiteral("ARDATL60"),
                       QStringLiteral("ARDAT64"), QStringLiteral("ARDATH70")}))
        return true;
    const Receivables receivables = ReceivablesIn(files);
    return run.Convert(Task, [&](QStringList& leftOut) {
        // Copied from the finished reading, so another call of the action would begin with the
        // same list.
        leftOut = receivables.LeftOut;
        StoreSettings(receivables.Control);
        ForEach(Task, QStringLiteral("Customers"), receivables.Customers, WriteCustomer);
        Writer writer(receivables, leftOut);
        writer.WriteReceipts();
        writer.WriteInvoices();
    });
}
