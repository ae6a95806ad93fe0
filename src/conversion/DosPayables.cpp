#include "ap/APLibrary.h"
#include "ap/APPosting.h"
#include "ap/clsAPCheck.h"
#include "conversion/ConvertedInvoice.h"
#include "conversion/DosConversion.h"
#include "gl/InvoiceMonths.h"
#include "shared/clsControlInfo.h"

namespace {

constexpr int VendorFields = 22, InvoiceFields = 80, CheckFields = 12;
constexpr std::array Payments{61, 65, 69, 73, 77}; // each a check's number, amount, date and discount

QString FreeName(const QString& name) {
    int number = 1;
    while (clsAPVendor().ReadByName("=", NumberedName(name, number))) ++number;
    return NumberedName(name, number);
}

QString NameOf(const DosRecord& record) {
    const QString name = ProperCase(record.Text(6).trimmed()).left(45); // which leaves room for a number
    return name.isEmpty() ? QStringLiteral("unknown vendor") : name;
}

void AddVendor(const QString& code, const DosRecord& record, DosConversion::Notes& notes) {
    clsAPVendor vendor;
    vendor.AddNew();
    vendor.Vendor = code;
    if (vendor.IsOnFile()) return;
    vendor.LastActivity = record.Date(2);
    if (record.Whole(3)) vendor.Phone1 = FormatPhone(QString::number(record.Whole(3)));
    vendor.FedID = record.Text(4).trimmed();
    vendor.Name = FreeName(NameOf(record));
    const DosAddress address(record.Text(7), record.Text(8), record.Text(9));
    vendor.Address1 = ProperCase(address.Lines[0]);
    vendor.Address2 = ProperCase(address.Lines[1]);
    vendor.City = ProperCase(address.City.isEmpty() ? address.Lines[2] : address.City);
    vendor.State = address.State;
    vendor.Zip = address.Zip;
    vendor.PurchasesLastYear = record.Amount(10);
    vendor.PurchasesThisYear = record.Amount(11);
    vendor.Subcontractor(record.Whole(12) != 5);
    vendor.WorkersCompCertificateExpires = record.Date(13);
    vendor.WCWithheldThisYear = record.Amount(14);
    vendor.WCWithholdingRate = FNR(record.Number(15), 2);
    if (vendor.WCWithholdingRate() != 0) vendor.WCLaborPercentage = 100; // or nothing would be withheld
    vendor.Gets1099 = record.Whole(16) == 1;
    vendor.YTDLaborEligibleForWC = record.Amount(17);
    vendor.GeneralLiabInsuranceExpires = record.Date(19);
    vendor.DiscountRate = FNR(record.Number(20), 2);
    vendor.DaysForDiscount = quint8(std::clamp(record.Number(21), 0.0, 255.0));
    vendor.RetainageRate = FNR(record.Number(22), 2);
    vendor.Save();
    notes.Log << QStringLiteral("Vendor %1, %2").arg(vendor.Vendor(), vendor.Name());
}

QString ClassOf(const DosRecord& record) {
    switch (record.Whole(29)) {
    case 50:
        return QStringLiteral("M");
    case 70:
        return QStringLiteral("L");
    case 80:
        return QStringLiteral("S");
    default:
        return QStringLiteral("O");
    }
}

void AddLines(clsAPInvoice& invoice, const DosRecord& record) {
    const auto add = [&]() -> clsAPLine& {
        const short number = invoice.NextLineNumber();
        clsAPLine& line = invoice.Lines.Add();
        line.Line = number;
        return line;
    };
    for (int i = 0; i < 10; ++i) {
        const int account = record.Account(6 + i);
        const qint64 cost = record.Whole(16 + i); // job and category
        const Money charged = record.Amount(31 + i), jobCost = record.Amount(41 + i);
        clsAPLine* line = nullptr;
        if (account) {
            line = &add();
            line->Account = account;
            line->Amount = charged;
        }
        if (!cost) continue;
        if (!line || charged != jobCost) { // a cost of the job only
            line = &add();
            line->Amount = jobCost;
        }
        line->Job = FormatJobNumber(QString::number(cost / 100000));
        line->Category = FormatJobNumber(QString::number(cost % 100000));
        line->Class = ClassOf(record);
    }
}

void AddPayments(clsAPInvoice& invoice, const DosRecord& record) {
    const bool isCreditMemo = invoice.AdjustedNet() < Money();
    const auto signedAmount = [&](Money amount) { return isCreditMemo ? -amount : amount; };
    for (const int field : Payments) {
        const int check = record.Account(field);
        if (!check) continue;
        clsAPPayment* payment = nullptr;
        for (clsAPPayment& other : invoice.Payments())
            if (other.Check() == check) payment = &other;
        if (!payment) payment = &invoice.Payments.Add();
        payment->Check = check;
        payment->CheckDate = record.Date(field + 2);
        payment->Amount =
            payment->Amount() + signedAmount(record.Amount(field + 1) + record.Amount(field + 3));
        payment->Discount = payment->Discount() - signedAmount(record.Amount(field + 3));
    }
    // A discount that was lost is no longer owed.
    const Money taken = invoice.DiscountTaken();
    if (taken != invoice.DiscountAmount() && invoice.UnpaidBalance() + invoice.DiscountAmount() == taken) {
        invoice.DiscountAmount = taken;
        invoice.DiscountRateEntered = false;
        invoice.ComputeDiscount();
    }
}

// What a check pays counts once the invoice is processed.
void AddChecks(clsAPInvoice& invoice, QSet<int>& written) {
    for (const clsAPPayment& payment : invoice.Payments()) {
        clsAPCheck check;
        if (!check.Read("=", payment.Check())) {
            check.AddNew();
            check.Check = payment.Check();
            check.Vendor = invoice.Vendor();
            check.CheckDate = payment.CheckDate();
            check.CashAccount = ControlInfo().APCashAccount;
            check.Printed = true;
            written.insert(payment.Check());
        }
        if (invoice.InvType() == clsAPInvoice::Processed) check.Amount.Add(payment.Amount());
        if (check.HasWholeKey()) check.Save();
    }
}

struct Payables {
    DosCodes Vendors;
    QSet<int> Checks; // of this conversion
    QList<APInvoiceKey> Invoices;
    QSet<QString> Processed, Pending; // of these, by vendor and number

    // A number that several vendors' checks have, such as 999 for wires, stays with the latest: only that one may
    // still be printed or cleared.
    void ShareNumbers(const QList<DosRecord>& invoices);
    void Add(const DosRecord& record, clsAPInvoice::Types type, DosConversion::Notes& notes);

private:
    // Another vendor's check may keep the number, or the company has given it to one.
    void Renumber(clsAPPayment& payment, const clsAPInvoice& invoice, DosConversion::Notes& notes);

    std::map<int, std::pair<QDate, QString>> latest; // by number: the vendor who keeps it
    FormerChecks former;
    const EarlierVendors earlier;
};

void Payables::ShareNumbers(const QList<DosRecord>& invoices) {
    for (const DosRecord& record : invoices) {
        if (record.Small(4) == -1) continue; // deleted
        for (const int field : Payments) {
            auto& [date, vendor] = latest[record.Account(field)];
            if (!vendor.isEmpty() && record.Date(field + 2) <= date) continue;
            date = record.Date(field + 2);
            vendor = Vendors(record.Text(1));
        }
    }
}

void Payables::Renumber(clsAPPayment& payment, const clsAPInvoice& invoice, DosConversion::Notes& notes) {
    const int number = payment.Check();
    clsAPCheck check;
    const bool wasOnFile = !Checks.contains(number) && check.Read("=", number);
    if (wasOnFile ? check.Vendor() == invoice.Vendor() && check.CheckDate() == payment.CheckDate()
                  : latest[number].second == invoice.Vendor())
        return;
    payment.Check = former.InPlaceOf(number, invoice.Vendor());
    notes.LeftOut << QStringLiteral(
                         "Vendor %1, invoice %2: another check %3 is on file, so this one became %4")
                         .arg(invoice.Vendor().trimmed(), invoice.Invoice().trimmed())
                         .arg(number)
                         .arg(payment.Check());
}

void Payables::Add(const DosRecord& record, clsAPInvoice::Types type, DosConversion::Notes& notes) {
    const bool isPending = type == clsAPInvoice::Pending;
    const QString kind = isPending ? QStringLiteral("transaction") : QStringLiteral("invoice");
    const QString code = Vendors(record.Text(1)), number = QString::number(record.Whole(2));
    const int operation = record.Small(5);
    if (record.Small(4) == -1) {
        notes.Log << QStringLiteral("Deleted %1 %2 %3 ignored.").arg(kind, code, number);
        return;
    }
    if (isPending && (operation < 1 || operation > 3)) {
        notes.LeftOut << QStringLiteral("Transaction %1 %2: its type is not known.").arg(code, number);
        return;
    }
    if (!clsAPVendor().Read("=", code)) {
        notes.LeftOut
            << QStringLiteral("No vendor for %1 %2 %3.").arg(kind, record.Text(1).toUpper(), number);
        return;
    }
    clsAPInvoice invoice;
    invoice.AddNew();
    invoice.Vendor = code;
    invoice.Invoice = number;
    invoice.InvType = quint8(type);
    if (invoice.IsOnFile()) {
        if ((isPending ? Pending : Processed).contains(invoice.Vendor() + invoice.Invoice()))
            notes.LeftOut << QStringLiteral("The second %1 %2 %3 in the file.").arg(kind, code, number);
        return;
    }
    // Of an earlier conversion: a transaction has been processed since, or an invoice deleted or removed.
    const QString key = invoice.Vendor() + invoice.Invoice();
    if (!Processed.contains(key) &&
        (WasInvoiceKnown("AP", invoice.Vendor(), invoice.Invoice()) ||
         (isPending && clsAPInvoice().Read("=", code, number, clsAPInvoice::Processed))))
        return;
    // Its checks would lose what the bank has paid.
    if (clsAPInvoice paid; isPending && operation == 2 &&
                           paid.Read("=", code, number, clsAPInvoice::Processed) && paid.AmountPaid()) {
        notes.LeftOut << QStringLiteral(
                             "Deletion of invoice %1 of vendor %2: void its checks before you delete it.")
                             .arg(number, code.trimmed());
        return;
    }
    invoice.Description = record.Text(3);
    if (isPending) invoice.Operation = QStringLiteral("021").mid(operation - 1, 1); // add, delete, change
    invoice.InvoiceDate = record.Date(26);
    invoice.PayDate = invoice.DiscountExpires = record.Date(27);
    invoice.Gross = record.Amount(51);
    invoice.DiscountAmount = -record.Amount(52);
    invoice.Adjustment = record.Amount(53);
    invoice.DiscountRate = record.Number(54);
    invoice.RetainageRate = record.Number(55);
    invoice.RetainageAmount = -record.Amount(56);
    invoice.WorkersComp = -record.Amount(57);
    invoice.RetainageRateEntered = record.Whole(59) != 0;
    invoice.DiscountRateEntered = record.Whole(60) != 0;
    if (!isPending) invoice.DateProcessed = invoice.InvoiceDate;
    AddLines(invoice, record);
    AddPayments(invoice, record);
    for (clsAPPayment& payment : invoice.Payments()) Renumber(payment, invoice, notes);
    SettleConvertedInvoice(invoice);
    invoice.SaveWhole();
    NoteConvertedInvoice("AP", invoice.Vendor(), invoice.Invoice());
    AddChecks(invoice, Checks);
    if (!isPending) earlier.AddPurchases(invoice); // else the process does
    (isPending ? Pending : Processed).insert(key);
    Invoices.append({invoice.Vendor(), invoice.Invoice(), type});
    notes.Log << QStringLiteral("%1 %2 %3")
                     .arg(isPending ? QStringLiteral("Transaction") : QStringLiteral("Invoice"), code,
                          number);
}

// The numbers in the file of unprinted checks, where each is followed by its lines.
QList<int> UnprintedChecks(const DosFile& file, QStringList& damaged) {
    QList<int> checks;
    for (int i = 0; i < file.Count(); ++i) {
        const DosRecord record = file.Line(i);
        if (record.IsWhole(CheckFields))
            checks.append(record.Account(2));
        else
            damaged << QStringLiteral("%1: line %2 cannot be read.").arg(file.Name()).arg(i + 1);
        i += std::clamp(record.Small(5), 0, file.Count());
    }
    return checks;
}

} // namespace

void DosConversion::ConvertPayables() {
    const DosFile vendorFile = File(QStringLiteral("APVENDOR")),
                  invoiceFile = File(QStringLiteral("APNVOICE"));
    if (!Require(vendorFile) || !IsComplete(invoiceFile, QStringLiteral("Accounts Payable"))) return;
    QStringList damaged;
    const QList<DosRecord> vendors = vendorFile.Records(VendorFields, damaged),
                           invoices = invoiceFile.Records(InvoiceFields, damaged),
                           transactions = Optional(QStringLiteral("APTRAN")).Records(InvoiceFields, damaged);
    const QList<int> unprinted = UnprintedChecks(Optional(QStringLiteral("APCHECK")), damaged);
    Convert(QStringLiteral("Accounts Payable"), damaged, [&](Notes& notes) {
        Payables payables;
        ForEach(QStringLiteral("Converting Accounts Payable Vendors"), {}, vendors,
                [&](const DosRecord& record) {
                    const QString code = payables.Vendors.Add(record.Text(1), [&](const QString& tried) {
                        clsAPVendor other;
                        return !other.Read("=", tried) || other.Name().startsWith(NameOf(record));
                    });
                    if (code.isEmpty())
                        notes.LeftOut << QStringLiteral("Vendor %1 has no code.").arg(NameOf(record));
                    else
                        AddVendor(code, record, notes);
                });
        payables.ShareNumbers(invoices + transactions);
        ForEach(QStringLiteral("Converting Accounts Payable Invoices"), {}, invoices,
                [&](const DosRecord& record) { payables.Add(record, clsAPInvoice::Processed, notes); });
        ForEach(QStringLiteral("Converting Accounts Payable Transactions"), {}, transactions,
                [&](const DosRecord& record) { payables.Add(record, clsAPInvoice::Pending, notes); });
        for (int number : unprinted) {
            clsAPCheck check;
            if (!payables.Checks.contains(number) || !check.Read("=", number)) continue;
            check.Printed = false;
            check.Save();
        }
        ControlInfo().Update([](clsControlInfo& settings) {
            const int next = FreeCheckNumber(std::max(settings.NextCheckNumber(), 1), false);
            if (next != settings.NextCheckNumber()) settings.NextCheckNumber = next;
        });
        // The books would refuse these when they are changed or processed.
        ForEach(QStringLiteral("Checking Accounts Payable Invoices"), {}, payables.Invoices,
                [&](const APInvoiceKey& key) {
                    clsAPInvoice invoice;
                    const bool isPending = key.Type == clsAPInvoice::Pending;
                    if (!invoice.Read("=", key.Vendor, key.Invoice, key.Type) ||
                        (isPending && invoice.Operation() == clsAPInvoice::Remove))
                        return;
                    const QString problem = isPending ? APPosting::Problem(nullptr, &invoice)
                                                      : APPosting::Problem(&invoice, nullptr);
                    if (!problem.isEmpty())
                        notes.LeftOut << QStringLiteral("Please change invoice %1 of vendor %2: %3")
                                             .arg(key.Invoice.trimmed(), key.Vendor.trimmed(), problem);
                });
    });
}
