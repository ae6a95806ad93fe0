#include "tm/clsTMInvoice.h"

#include "jc/JobUse.h"
#include "shared/Messages.h"
#include "shared/clsControlInfo.h"

const QList<QByteArray>& clsTMInvoice::ClassNames() {
    static const QList<QByteArray> names = {"Labor Costs",     "Material Costs",     "Subcontract Costs",
                                            "Equipment Costs", "Change Order Costs", "Other Costs"};
    return names;
}

int clsTMInvoice::NextInvoiceNo() {
    clsTMInvoice last;
    const int highest = last.ReadBy("ByInvoice", "MoveLast") ? last.Invoice().trimmed().toInt() : 0;
    ControlInfo().Read();
    const int next = std::max(highest, ControlInfo().TMLastInvoice()) + 1;
    if (next <= HighestTMInvoice) return next;
    AppMsgBox(QStringLiteral(
                  "The invoice counter reached its maximum value which is 99999999.\nThe counter will reset "
                  "after you purge or remove old invoices. Use\nthe function 'Remove TM Invoices' under "
                  "Housekeeping to perform\nthis Action otherwise new TM invoices cannot be created or "
                  "entered."),
              ExclamationIcon, TMTitle);
    return 0;
}

QString Markups::Caption(int row) {
    static const QStringList captions = {QStringLiteral("Labor"),        QStringLiteral("Material"),
                                         QStringLiteral("Subcontract"),  QStringLiteral("Equipment"),
                                         QStringLiteral("Change Order"), QStringLiteral("Other"),
                                         QStringLiteral("Overhead"),     QStringLiteral("Profit")};
    return captions[row];
}

void Markups::Calculate() {
    Money total;
    for (int i = 0; i < int(size()); ++i) {
        Markup& row = at(size_t(i));
        if (i >= Overhead) row.Basis = total;
        row.Amount = row.Basis.Times(row.Percentage / 100, row.IsSalesTax() ? 2 : 4); // owed in cents
        row.Billed = row.Basis + row.Amount;
        total = i >= Overhead ? row.Billed : total + row.Billed;
    }
}

Money Markups::SalesTax() const {
    Money tax;
    for (const Markup& row : *this)
        if (row.IsSalesTax()) tax += row.Amount;
    return tax;
}

namespace {

const char* Name(int row, int column) {
    static const QList<QByteArray> names = [] {
        QList<QByteArray> all;
        for (const char* prefix :
             {"Labor", "Material", "Subcon", "Equipment", "ChgOrder", "Other", "Overhead", "Profit"})
            for (const char* column : {" Cost", " Descr", " Markup", " Markup Amount", " Billed"})
                all << QByteArray(prefix) + column;
        all[25] = "Other Costs";
        return all;
    }();
    return names[row * 5 + column].constData();
}

} // namespace

clsTMMarkup::Row::Row(Record* record, int row)
    : Cost(record, Name(row, 0)), Description(record, Name(row, 1), Markup::LongestDescription),
      Rate(record, Name(row, 2)), Amount(record, Name(row, 3)), Billed(record, Name(row, 4)) {}

Markups clsTMMarkup::Rows() const {
    Markups markups;
    for (size_t i = 0; i < markups.size(); ++i)
        markups[i] = {rows[i].Cost(), rows[i].Description(), rows[i].Rate(), rows[i].Amount(),
                      rows[i].Billed()};
    return markups;
}

void clsTMMarkup::SetRows(const Markups& markups) {
    for (size_t i = 0; i < markups.size(); ++i) {
        rows[i].Cost = markups[i].Basis;
        rows[i].Description = markups[i].Description;
        rows[i].Rate = markups[i].Percentage;
        rows[i].Amount = markups[i].Amount;
        rows[i].Billed = markups[i].Billed;
    }
}

static const UsesJobs waiting(UsesJobs::WaitingEntries, R"(
    SELECT 'T&M invoice ' || trim(Invoice) FROM "TM Invoice" AS i WHERE "Is Processed" = '0'
        AND Job = ?1 AND (?2 = '' OR EXISTS (SELECT 1 FROM "TM Detail" AS l WHERE l.Customer = i.Customer
            AND l.Invoice = i.Invoice AND Category = ?2)))");
