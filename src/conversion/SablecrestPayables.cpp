/*
 * Brings an older product's vendors, invoices and checks into accounts payable. PayablesIn gathers
 * the records in memory, one Invoice for a vendor and number, with a credit memo of the same
 * number counted as negative. ConvertSablecrestPayables then stores settings, vendors and invoices
 * in one task: Fill copies an invoice, RecordFormerPayment adds what was paid by checks no longer
 * in the files, and after saving, Checks writes or enlarges the checks. One Checks object serves
 * the whole run, because a check may pay several invoices and its number has to mean the same for
 * them.
 */
#include "ap/APLibrary.h"
#include "ap/clsAPCheck.h"
#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "conversion/Conversion.h"
#include "conversion/ConvertedInvoice.h"
#include "conversion/Sablecrest.h"
#include "gl/InvoiceMonths.h"
#include "shared/clsControlInfo.h"
#include "shared/values/Spread.h"
#include <map>
#include <tuple>

namespace {

const QString Task = QStringLiteral("Accounts Payable");

// An invoice with a credit memo of the same number, as the files have them
struct InvoiceKey {
    QString Vendor, Invoice;
    bool operator<(const InvoiceKey& other) const {
        return std::tie(Vendor, Invoice) < std::tie(other.Vendor, other.Invoice);
    }
};
struct Line {
    int Account = 0;
    QString Job, Category, Class;
    // PaidInAll is what the line's own record tells, while Paid comes from the payments of single
    // checks. They may differ, and Rest gives the part that no check on file explains.
    Money Amount, PaidInAll;
    std::map<int, Money> Paid; // by the checks on file

    // What the checks on file leave of an amount
    Money Rest(Money amount) const {
        // With 100 told as paid and a check of 60 on file, 40 is left.
        for (const auto& [check, paid] : Paid) amount -= paid;
        return Within(amount, Amount);
    }
};
// Both amounts are net of credit memos: a check that pays 100 on the invoice and takes 30 for the
// memo stands at 70.
struct Payment {
    QDate Date;
    Money Cash, Discount;
};
// What was paid of the invoice, or of the credit memo under its number, with discounts
struct Settlement {
    Money Told;
    std::map<int, Money> Checks;
};
struct Invoice {
    SourceRecord Header; // the last one
    Money Gross, Adjustment, Retainage, Discount, WorkersComp;
    double RetainageRate = 0;
    bool IsRetained = false, IsMemoRetained = false, HasDiscount = false;
    std::map<int, Line> Lines;
    std::map<int, Payment> Payments; // by check
    FormerPayments Cash, Discounts;
    Settlement Own, OfMemo;
};
struct Payables {
    SourceRecord Control;
    QList<SourceRecord> Vendors;
    std::map<InvoiceKey, Invoice> Invoices;
    QStringList LeftOut;
};

constexpr int FirstMemoLine = 64; // lines of credit memos are numbered from here

// Brings the codes into one form, so that headers, lines and payments of an invoice meet under the
// same key.
InvoiceKey KeyOf(const SourceRecord& record) {
    return {NormalizeVendorCode(record.Text(1, 6)), NormalizeInvoiceCode(record.Text(8, 17))};
}

QString NameOf(const InvoiceKey& key) {
    return QStringLiteral("Vendor %1, invoice %2").arg(key.Vendor.trimmed(), key.Invoice.trimmed());
}

// Called once a header, so an invoice and its credit memo add up: 1000 and a memo of 200 give a
// gross of 800. Retainage and its rate count unless column 335 has an N, and then an earlier
// header's rate stays.
void AddHeader(Invoice& invoice, const SourceRecord& record) {
    const bool isMemo = record.Is(47, 'C'), isRetained = !record.Is(335, 'N');
    const auto amount = [&](int from) {
        const Money read = record.Amount(from, from + 11);
        return isMemo ? -read : read;
    };
    const Money gross = amount(86), adjustment = amount(112) + amount(125) + amount(185),
                retainage = isRetained ? amount(152) : Money();
    invoice.Header = record;
    invoice.Gross += gross;
    invoice.Adjustment += adjustment;
    invoice.Retainage += retainage;
    invoice.WorkersComp += amount(232);
    if (isRetained) invoice.RetainageRate = record.Number(145, 150);
    (isMemo ? invoice.IsMemoRetained : invoice.IsRetained) = bool(retainage);

    // Of 1000 billed with 100 retained, 900 settled and nothing taken means that the discount was
    // given up, and it is not recorded. With 400 settled it is still open and is kept, as it is
    // when some was taken.
    const Money billed = gross + adjustment, settled = record.Amount(296, 307),
                taken = record.Amount(309, 320);
    // Settled without any discount: it was lost.
    if (const Money discount = amount(99); discount && (taken || (billed - retainage).Abs() != settled)) {
        invoice.Discount += discount;
        invoice.HasDiscount = true;
    }
    // What was settled includes the discount taken, so 1000 settled with 20 taken is 980 in cash.
    // The sign follows the billed amount, so an invoice that is negative itself counts as a credit
    // too.
    const bool isCredit = billed < Money();
    invoice.Cash.Tell(isCredit ? taken - settled : settled - taken);
    invoice.Discounts.Tell(isCredit ? -taken : taken);
    (isMemo ? invoice.OfMemo : invoice.Own).Told += isMemo ? -settled : settled;
}

// What was paid of the invoice, or of the credit memo, stands on its own lines, in proportion to what the files tell
// of these or else to their amounts.
void PayLines(Invoice& invoice, bool ofMemo) {
    const Settlement& settled = ofMemo ? invoice.OfMemo : invoice.Own;
    QList<Line*> lines;
    Money amounts, paidInAll;
    std::map<int, Money> paid;
    for (auto& [number, line] : invoice.Lines) {
        if ((number > FirstMemoLine) != ofMemo) continue;
        lines << &line;
        amounts += line.Amount;
        paidInAll += line.PaidInAll;
        for (const auto& [check, part] : line.Paid) paid[check] += part;
    }
    for (Line* line : std::as_const(lines)) {
        const auto share = [&](Money whole, Money part, Money parts) {
            return parts ? ShareOf(whole, part, parts) : ShareOf(whole, line->Amount, amounts);
        };
        line->PaidInAll = share(settled.Told, line->PaidInAll, paidInAll);
        for (const auto& [check, whole] : settled.Checks)
            line->Paid[check] = share(whole, line->Paid[check], paid[check]);
    }
}

// The order of reading matters: headers create the invoices, and the later files are matched to
// what is there. Checks also need to know from the header whether the discount counts, and
// payments of lines need the lines.
Payables PayablesIn(const SablecrestFiles& files) {
    Payables found;
    const auto read = [&](const char* name, int length, const char* item) {
        return files.Records(QLatin1String(name), length, Task, QLatin1String(item));
    };
    found.Control = files.FirstLine(QStringLiteral("APDAT01"));
    found.Vendors = read("APDAT10", 424, "Vendors");
    for (const SourceRecord& record : read("APDATH30", 358, "Invoices"))
        AddHeader(found.Invoices[KeyOf(record)], record);

    const auto invoiceOf = [&](const SourceRecord& record, const QString& what) -> Invoice* {
        const auto invoice = found.Invoices.find(KeyOf(record));
        if (invoice != found.Invoices.end()) return &invoice->second;
        found.LeftOut << QStringLiteral("%1: %2, without the invoice").arg(NameOf(KeyOf(record)), what);
        return nullptr;
    };
    for (const SourceRecord& record : read("APDATH40", 94, "Checks and Payments")) {
        const int check = record.Whole(23, 28);
        Invoice* invoice = check ? invoiceOf(record, QStringLiteral("check %1").arg(check)) : nullptr;
        if (!invoice) continue;
        Payment& payment = invoice->Payments[check];
        const bool isMemo = record.Is(19, 'C');
        const Money cash = record.Amount(30, 41),
                    discount = invoice->HasDiscount ? record.Amount(56, 67) : Money();
        payment.Date = record.MonthFirst(43);
        payment.Cash += isMemo ? -cash : cash;
        payment.Discount += isMemo ? -discount : discount;
        // Find sets the check against what Tell took from the headers, so that RecordFormerPayment
        // can ask for what is missing.
        invoice->Cash.Find(isMemo ? -cash : cash);
        invoice->Discounts.Find(isMemo ? -discount : discount);
        (isMemo ? invoice->OfMemo : invoice->Own).Checks[check] +=
            isMemo ? -cash - discount : cash + discount;
    }
    for (const SourceRecord& record : read("APDATL30", 95, "Invoice lines")) {
        const bool isMemo = record.Is(67, 'C');
        const Money amount = record.Amount(42, 53);
        Invoice* invoice = invoiceOf(record, QStringLiteral("line of %1").arg(amount.ToText()));
        if (!invoice) continue;
        // Records with the same line number add up their amounts, while account, job, category and
        // class are those of the last one.
        Line& line = invoice->Lines[record.Whole(19, 20) + (isMemo ? FirstMemoLine : 0)];
        line.Account = record.Whole(22, 26);
        line.Job = record.Text(28, 33);
        line.Category = record.Text(35, 40);
        line.Class = ClassOfDigit(record.Text(55));
        const Money paid = record.Amount(82, 93);
        line.Amount += isMemo ? -amount : amount;
        line.PaidInAll += isMemo ? -paid : paid;
    }
    for (const SourceRecord& record : read("APDATL40", 81, "Line Payments")) {
        const bool isMemo = record.Is(19, 'C');
        const int check = record.Whole(23, 28), number = record.Whole(30, 31) + (isMemo ? FirstMemoLine : 0);
        const auto invoice = found.Invoices.find(KeyOf(record));
        if (!check || invoice == found.Invoices.end()) continue; // told already
        const auto line = invoice->second.Lines.find(number);
        if (line == invoice->second.Lines.end()) continue; // the check is shared by the lines there are
        const Money amount = record.Amount(68, 79);
        line->second.Paid[check] += isMemo ? -amount : amount;
    }
    // The map is sorted, so its first and last numbers show whether an invoice and a memo both
    // have lines. Elsewhere the payments stay on the lines as they were read.
    for (auto& [key, invoice] : found.Invoices)
        if (!invoice.Lines.empty() && invoice.Lines.begin()->first <= FirstMemoLine &&
            invoice.Lines.rbegin()->first > FirstMemoLine)
            for (bool ofMemo : {false, true}) PayLines(invoice, ofMemo);
    return found;
}

// A company that has vendors already keeps its settings.
void StoreSettings(const SourceRecord& line) {
    // Has to be asked before the vendors are written, or a new company would seem to have its own
    // settings.
    const TakeSetting take{clsAPVendor().RecordCount() > 0};
    ControlInfo().Update([&](clsControlInfo& information) {
        take(information.APBatchNumber, line.Whole(4, 8));
        take(information.CurrentPurchasingYear, line.Whole(10, 13));
        take(information.APCashAccount, line.Whole(15, 19));
        take(information.APDiscountsEarnedAccount, line.Whole(21, 25));
        take(information.APAccount, line.Whole(27, 31));
        take(information.RetainageReceivableAccount, line.Whole(42, 46));
        take(information.APWCAccount, line.Whole(48, 52));
        // A company that keeps its settings moves on just when the older books are ahead: with 500
        // next, a last check 620 makes it 621, and a last check 400 leaves it at 500.
        const int last = line.Whole(35, 40); // new books have a number of their own, which means nothing yet
        if (last > 0 && (!take.KeepsOwn || last >= information.NextCheckNumber()))
            information.NextCheckNumber = last + 1;
    });
}

void WriteVendor(const SourceRecord& record) {
    clsAPVendor vendor;
    vendor.AddNew();
    vendor.Vendor = record.Text(1, 6);
    if (vendor.IsOnFile()) return;
    vendor.Name = record.Text(8, 37);
    vendor.Address1 = record.Text(39, 68);
    vendor.Address2 = record.Text(70, 99);
    vendor.City = record.Text(101, 115);
    vendor.State = record.Text(117, 118);
    vendor.Phone1 = record.Text(120, 131);
    vendor.Zip = record.Text(133, 142);
    vendor.LastActivity = ParseDateEntry(record.Text(157, 166));
    vendor.PurchasesLastYear = record.Amount(181, 192);
    vendor.PurchasesThisYear = record.Amount(194, 205);
    vendor.Subcontractor(record.Is(207, 'Y'));
    vendor.WorkersCompCertificateExpires = record.MonthFirst(209);
    vendor.WCWithheldThisYear = record.Amount(220, 231);
    vendor.WCWithholdingRate = record.Number(259, 264);
    if (vendor.WCWithholdingRate() != 0) vendor.WCLaborPercentage = 100;
    vendor.Gets1099 = record.Is(266, 'Y');
    vendor.WCInsuranceClass = record.Text(307, 312);
    // Brought into range before the cast, since quint8 would turn 300 into 44.
    vendor.DiscountExpires = quint8(std::clamp(record.Whole(314, 315), 0, 31));
    vendor.DiscountRate = record.Number(317, 322);
    vendor.DaysForDiscount = quint8(std::clamp(record.Whole(324, 325), 0, 99));
    vendor.RetainageRate = record.Number(327, 332);
    vendor.GeneralLiabInsuranceExpires = record.MonthFirst(356);
    vendor.Contact = record.Text(367, 396);
    vendor.Fax = record.Text(411, 422);
    if (vendor.HasWholeKey()) vendor.Save();
}

// A percentage with two decimals: 15 of 700 gives 2.14. A whole of 0 gives 0 instead of a division
// by it.
double RateOf(Money amount, Money whole) {
    return whole ? FNR(100 * amount.ToDouble() / whole.ToDouble(), 2) : 0;
}

// The checks of the run. One whose number another check has, here or on file, is given a new one, as are those
// that are gone.
class Checks {
public:
    // A number stays if the run has given it to the same vendor, or if neither the run nor the
    // file has it. The caller's loop and Fill ask again for the same check, and payments, lines
    // and job costs agree only if the answer is the same.
    int NumberOf(int check, const QString& vendor) {
        const auto known = vendors.find(check);
        const bool isFree = known == vendors.end() ? !clsAPCheck().Read("=", check) : known->second == vendor;
        return isFree ? check : former.InPlaceOf(check, vendor);
    }
    // The number is remembered so that Write can mark this check as cleared. One is enough,
    // because Write follows for the same invoice before the next is asked for.
    int NextGone() { return gone = former.Next(); }
    void Write(clsAPInvoice& invoice) {
        for (const clsAPPayment& payment : invoice.Payments()) {
            clsAPCheck check;
            // The first invoice a check pays creates it, and later ones read it back and add to
            // it: 300 and then 200 make a check of 500. Discounts are not part of its amount.
            if (vendors.emplace(payment.Check(), invoice.Vendor()).second) {
                check.AddNew();
                check.Check = payment.Check();
                check.Vendor = invoice.Vendor();
                check.CheckDate = payment.CheckDate();
                check.CashAccount = ControlInfo().APCashAccount;
                check.Printed = true;
                check.Cleared = payment.Check() == gone;
            } else {
                check.Read("=", payment.Check());
            }
            check.Amount = check.Amount() + payment.Amount();
            if (check.HasWholeKey()) check.Save();
        }
    }

private:
    std::map<int, QString> vendors;
    FormerChecks former;
    int gone = 0; // the last one that is no longer in the files
};

void Fill(clsAPInvoice& invoice, const Invoice& source, const clsAPVendor& vendor, Checks& checks) {
    const SourceRecord& header = source.Header;
    invoice.InvType = clsAPInvoice::Processed;
    invoice.Description = header.Text(22, 41);
    invoice.InvoiceDate = header.MonthFirst(53);
    if (invoice.InvoiceDate().isValid())
        invoice.DiscountExpires = vendor.DefaultDate(invoice.InvoiceDate(), clsAPVendor::DiscountTerm);
    invoice.PayDate = header.MonthFirst(64);
    invoice.Gross = source.Gross;
    invoice.Adjustment = source.Adjustment;
    invoice.RetainageAmount = source.Retainage;
    invoice.RetainageRate = source.RetainageRate;
    invoice.DiscountAmount = source.Discount;
    invoice.WorkersComp = source.WorkersComp;
    invoice.EnteredBy = header.Text(205, 212);
    invoice.DateProcessed = header.YearFirst(259);
    if (!invoice.DateProcessed().isValid()) invoice.DateProcessed = invoice.InvoiceDate();
    invoice.PO = header.Text(270, 279);
    for (const auto& [check, payment] : source.Payments) {
        clsAPPayment& added = invoice.Payments.Add();
        added.Check = checks.NumberOf(check, invoice.Vendor());
        added.CheckDate = payment.Date;
        added.Amount = payment.Cash;
        added.Discount = payment.Discount;
    }
    for (const auto& [number, line] : source.Lines) {
        clsAPLine& added = invoice.Lines.Add();
        added.Line = short(number);
        added.Account = line.Account;
        added.Job = line.Job;
        added.Category = line.Category;
        added.Class = line.Class;
        added.Amount = line.Amount;
        // Released is a matter of the line's own side. If the invoice has retainage and its memo
        // has none, the memo's lines count as released; without any retainage in total, no line
        // does.
        added.RetainageReleased =
            source.Retainage && !(number > FirstMemoLine ? source.IsMemoRetained : source.IsRetained);
        for (const auto& [check, amount] : line.Paid) {
            // Checks.Write goes by the invoice's payments, so a part paid by a check that is not
            // among them would point to no check.
            if (!source.Payments.contains(check)) continue;
            clsAPJCPayment& part = added.Payments.Add();
            part.Check = checks.NumberOf(check, invoice.Vendor());
            part.Amount = amount;
        }
    }
}

// By a check of its own, where the one that has paid is gone
void RecordFormerPayment(clsAPInvoice& invoice, const Invoice& source, Checks& checks) {
    const Money cash = source.Cash.Missing();
    if (!cash) return;
    const int check = checks.NextGone();
    // Taken before the new payment is added, so that it does not count against itself. If the
    // missing cash clears the balance, the payment takes the whole discount still left, otherwise
    // what the headers tell beyond the checks.
    const Money discount = invoice.DiscountAmount() - invoice.DiscountTaken();
    const Money owed = invoice.UnpaidBalance() - cash;
    clsAPPayment& payment = invoice.Payments.Add();
    payment.Check = check;
    payment.CheckDate = invoice.InvoiceDate;
    payment.Amount = cash;
    payment.Discount = owed ? source.Discounts.Missing() : discount;

    // The cash is laid on the lines by what they tell as paid beyond the checks on file. If that
    // comes to 0, what the checks leave of the line amounts serves instead.
    Money told;
    for (const auto& [number, line] : source.Lines) told += line.Rest(line.PaidInAll);
    for (clsAPLine& line : invoice.Lines()) {
        // Goes by the line numbers that Fill copied, so Fill has to run first; at throws on a
        // number the source does not have.
        const Line& read = source.Lines.at(line.Line());
        clsAPJCPayment& part = line.Payments.Add();
        part.Check = check;
        part.Amount = read.Rest(told ? read.PaidInAll : read.Amount);
    }
}

} // namespace

bool ConvertSablecrestPayables(const SablecrestFiles& files, ConversionRun& run) {
    if (!files.HasAll({QStringLiteral("APDAT01"), QStringLiteral("APDAT10"), QStringLiteral("APDATH30"),
                       QStringLiteral("APDATH40"), QStringLiteral("APDATL30"), QStringLiteral("APDATL40")}))
        return true;
    const Payables payables = PayablesIn(files);
    return run.Convert(Task, [&](QStringList& leftOut) {
        // Replaces the list, so it has to come before the first remark is added.
        leftOut = payables.LeftOut;
        StoreSettings(payables.Control);
        const EarlierVendors earlier;
        ForEach(Task, QStringLiteral("Vendors"), payables.Vendors, WriteVendor);
        Checks checks;
        clsAPVendor vendor;
        ForEach(Task, QStringLiteral("Invoices"), payables.Invoices, [&](const auto& item) {
            const auto& [key, source] = item;
            clsAPInvoice invoice;
            invoice.AddNew();
            invoice.Vendor = key.Vendor;
            invoice.Invoice = key.Invoice;
            invoice.InvType = clsAPInvoice::Processed;
            // Asked first, so that a repeated run passes silently over its own invoices. After the
            // next test they would be reported as numbers that are taken.
            if (WasInvoiceConverted("AP", invoice.Vendor(), invoice.Invoice())) return;
            if (clsAPInvoice().Read("=", key.Vendor, key.Invoice) || // a pending one too
                WasInvoicePosted("AP", invoice.Vendor(), invoice.Invoice())) {
                leftOut << NameOf(key) + NumberIsTaken;
                return;
            }
            // The invoices are sorted by vendor, so the vendor read last usually serves again. An
            // empty code is looked up regardless, since it could equal that of a vendor object not
            // yet read.
            if ((key.Vendor.isEmpty() || vendor.Vendor() != key.Vendor) && !vendor.Read("=", key.Vendor)) {
                leftOut << NameOf(key) + QStringLiteral(": the vendor is not on file");
                return;
            }
            for (const auto& [check, payment] : source.Payments)
                if (const int number = checks.NumberOf(check, key.Vendor); number != check) {
                    // Read-only job cost payments on file under the old number follow the check to
                    // its new one, for this vendor and invoice alone.
                    CompanyDatabase().Execute(
                        QStringLiteral(R"(UPDATE "JC Payments" SET "Check number" = ? WHERE Vendor = ? )"
                                       R"(AND Invoice = ? AND "Check number" = ? AND "Read only")"),
                        {number, key.Vendor, key.Invoice, check});
                    leftOut << NameOf(key) +
                                   QStringLiteral(": another check %1 is on file, so this one became %2")
                                       .arg(check)
                                       .arg(number);
                }
            Fill(invoice, source, vendor, checks);
            RecordFormerPayment(invoice, source, checks);
            if (!SettleConvertedInvoice(invoice))
                leftOut << NameOf(key) +
                               QStringLiteral(": converted, but its lines do not add up to its amount");
            invoice.DiscountRate = RateOf(invoice.DiscountAmount(), invoice.NetAmount());
            invoice.SaveWhole();
            // Noted once the invoice is saved, for the test at the top of this loop to find in a
            // later run.
            NoteConvertedInvoice("AP", invoice.Vendor(), invoice.Invoice());
            SettleJobCosts(invoice);
            checks.Write(invoice);
            earlier.AddPurchases(invoice);
        });
    });
}
