#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "conversion/ConvertedInvoice.h"
#include "conversion/DosConversion.h"
#include "jc/JCLibrary.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCFormerJob.h"
#include "jc/clsJCJob.h"
#include "shared/clsControlInfo.h"

namespace {

constexpr int Fields = 12, OverheadCategory = 90000;

struct Cost {
    QString Job, Category, Class, Vendor, Invoice, Name;
    QString CategoryName; // should the category be missing
    QDate Date;
    Money Amount;
    double Hours = 0;
    bool IsBilled = false;

    QStringList Key() const { return {Job, Category, Class, Vendor, Invoice}; }
    JobCharge Charge() const { return ChargeOf(Vendor, Invoice, {Job, Category, Class}, Amount); }
};

QString NumberKey(const DosRecord& record, int field) {
    return FormatJobNumber(QString::number(record.Whole(field)));
}

QString NameOf(const DosRecord& record) {
    const QString name = ProperCase(record.Text(4));
    return name.isEmpty() ? QStringLiteral(" ") : name;
}

// The lines of one cost are one record; categories keep the order of the file.
class Costs {
public:
    void Add(const DosRecord& record, const QString& overheadName);
    const QList<Cost>& Items() const { return items; }

private:
    QString VendorOf(Cost cost) const;

    QList<Cost> items;
    QHash<QStringList, qsizetype> places;
};

// The file has only his name. Of several vendors who have it, the one whose invoice bills the cost.
QString Costs::VendorOf(Cost cost) const {
    const QString name = cost.Name.trimmed(), code = NormalizeVendorCode(name);
    QString found;
    enum { Nobody, Named, HasInvoice, BillsMore, BillsIt } best = Nobody;
    clsAPVendor vendor;
    for (int number = 1; !name.isEmpty() && vendor.ReadByName("=", NumberedName(name, number)); ++number) {
        cost.Vendor = vendor.Vendor();
        const qsizetype place = places.value(cost.Key(), -1);
        const Money whole = place < 0 ? cost.Amount : items[place].Amount + cost.Amount;
        const JobCharge charge = cost.Charge();
        const auto match = !charge.IsKnown               ? Named
                           : charge.Bills(whole)         ? BillsIt
                           : charge.BillsMoreThan(whole) ? BillsMore
                                                         : HasInvoice;
        if (match <= best) continue;
        best = match;
        found = cost.Vendor;
    }
    return !found.isEmpty() ? found : !code.isEmpty() ? code : QStringLiteral("NONE");
}

void Costs::Add(const DosRecord& record, const QString& overheadName) {
    Cost cost;
    cost.Job = NumberKey(record, 1);
    cost.Category = NumberKey(record, 2);
    const qint64 code = record.Whole(11);
    cost.Class = code >= 1 && code <= 4 ? QStringLiteral("LMSO").mid(code - 1, 1) : QStringLiteral("O");
    cost.Name = NameOf(record);
    cost.Invoice = NormalizeInvoiceCode(QString::number(record.Whole(7)));
    cost.Date = record.Date(6);
    cost.CategoryName = record.Whole(2) == OverheadCategory ? overheadName : UnknownCategory;
    cost.Amount = record.Amount(8);
    cost.Vendor = VendorOf(cost);
    const QStringList key = cost.Key();
    if (!places.contains(key)) {
        places[key] = items.size();
        items.append(cost);
        items.last().Amount = {};
    }
    Cost& whole = items[places[key]];
    whole.Amount += cost.Amount;
    whole.Hours = FNR(whole.Hours + record.Number(10), 2);
    whole.IsBilled |= record.Number(12) != 0;
}

void AddJob(const DosRecord& record, DosConversion::Notes& notes) {
    clsJCJob job;
    job.AddNew();
    job.Job = NumberKey(record, 1);
    if (job.IsOnFile()) return;
    job.Name = NameOf(record);
    for (const auto& [letter, field] : {std::pair(u'L', 5), {u'M', 6}, {u'O', 7}, {u'S', 12}})
        job.Markup[int(CostClassLetters.indexOf(letter))] = FNR(record.Number(field), 2);
    job.ContractAmount = record.Amount(8);
    job.BilledFromTM = record.Amount(10);
    job.RemovedInvoices = TakeRemovedInvoices(job.Job());
    job.FinishDate = record.Date(11);
    job.Save();
    notes.Log << QStringLiteral("Job %1 %2").arg(job.Job(), job.Name());
}

void RequireJob(const QString& number) {
    clsJCJob job;
    job.AddNew();
    job.Job = number;
    if (job.IsOnFile()) return;
    job.Name = UnknownJob;
    job.RemovedInvoices = TakeRemovedInvoices(number);
    job.Save();
}

// False when the category is on file.
bool AddCategory(const QString& job, const QString& number, const QString& name, Money budget = {}) {
    RequireJob(job);
    clsJCCategory category;
    category.AddNew();
    category.Job = job;
    category.Category = number;
    if (category.IsOnFile()) return false;
    category.Name = name;
    category.Budget = budget;
    category.Save();
    return true;
}

void AddCost(const Cost& cost, OlderCosts& older, DosConversion::Notes& notes) {
    AddCategory(cost.Job, cost.Category, cost.CategoryName);
    clsJCDetail detail;
    detail.AddNew();
    detail.Job = cost.Job;
    detail.Category = cost.Category;
    detail.Class = cost.Class;
    detail.Vendor = cost.Vendor;
    detail.Invoice = cost.Invoice;
    if (detail.IsOnFile()) return;
    const JobCharge charge = cost.Charge();
    if (charge.HasChanged && !charge.Amount) return;
    if (charge.IsRemoved && older.HasMoved(cost.Vendor, cost.Invoice, cost.Amount)) return;
    detail.InvoiceDate = cost.Date;
    detail.Name = cost.Name;
    detail.Amount = charge.HasChanged ? charge.Amount : cost.Amount;
    detail.Hours = cost.Hours;
    detail.Billed = cost.IsBilled;
    detail.Save();
    clsAPInvoice invoice;
    if (invoice.Read("=", cost.Vendor, cost.Invoice, clsAPInvoice::Processed)) SettleJobCosts(invoice);
    detail.Read();
    notes.Log << QStringLiteral("Cost %1 %2 %3 %4 %5 %6")
                     .arg(cost.Job, cost.Category, cost.Class, cost.Vendor, cost.Invoice,
                          detail.Amount().ToText());
}

} // namespace

void DosConversion::ConvertJobCost() {
    const DosFile file = File(QStringLiteral("JOBCOST"));
    if (!Require(file)) return;
    if (!clsAPVendor().MoveFirst() &&
        !Confirm(QStringLiteral("Accounts Payable was not converted."),
                 QStringLiteral("Convert Job Cost anyway?  Answer Yes only if your company has never used "
                                "Accounts Payable.\n\nOtherwise answer No, put the missing files in place, "
                                "and convert the data again.")))
        return;
    QStringList damaged;
    const QList<DosRecord> records = file.Records(Fields, damaged);
    Convert(QStringLiteral("Job Cost"), damaged, [&](Notes& notes) {
        SeedCostClasses(CompanyDatabase());
        Costs costs;
        QString overheadName = QStringLiteral("Payroll Overhead");
        ForEach(QStringLiteral("Converting Job Cost"), {}, records, [&](const DosRecord& record) {
            if (record.Whole(1) == 0) return;
            const qint64 kind = record.Whole(3);
            if (kind == 1) AddJob(record, notes);
            if (kind == 5) costs.Add(record, overheadName);
            if (kind != 2) return;
            const QString job = NumberKey(record, 1), category = NumberKey(record, 2);
            if (record.Whole(2) == OverheadCategory && !record.Text(4).isEmpty())
                overheadName = NameOf(record);
            if (AddCategory(job, category, NameOf(record), record.Amount(5)))
                notes.Log << QStringLiteral("Category %1 %2 %3").arg(job, category, NameOf(record));
        });
        OlderCosts older;
        for (const Cost& cost : costs.Items())
            older.Add(cost.Vendor, cost.Invoice, {cost.Job, cost.Category, cost.Class}, cost.Amount);
        older.Compare();
        ForEach(QStringLiteral("Converting Job Cost"), {}, costs.Items(),
                [&](const Cost& cost) { AddCost(cost, older, notes); });
    });
    RefreshCategoryTotals(false);
}
