/*
 * Brings projects, jobs, categories and costs over in two phases. First all files are read, and
 * the descriptions, amounts and payments of five of them are merged into one map under a common
 * key. Then, inside the run's Convert, projects, jobs and categories are written in that order,
 * since a category takes its project from the job on file. Costs follow, weighed against what
 * payables holds by now, and processed invoices are settled last. Jobs that were on file before
 * the run are left alone, and their costs are at most named to the user.
 */
#include "ap/clsAPInvoice.h"
#include "conversion/Conversion.h"
#include "conversion/ConvertedInvoice.h"
#include "conversion/Sablecrest.h"
#include "gl/InvoiceMonths.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCFormerJob.h"
#include "jc/clsJCJob.h"
#include "jc/clsJCPayment.h"
#include "jc/clsJCProject.h"
#include <QSet>
#include <map>
#include <set>
#include <tuple>

namespace {

const QString Task = QStringLiteral("Job Cost");

// The parts are compared as plain text, so KeyOf must bring them to one form first; a difference
// in padding alone would split a cost in two.
struct CostKey {
    QString Job, Category, Class, Vendor, Invoice;
    bool operator<(const CostKey& other) const {
        return std::tie(Job, Category, Class, Vendor, Invoice) <
               std::tie(other.Job, other.Category, other.Class, other.Vendor, other.Invoice);
    }
};
// Its parts come from different files, so some may keep their defaults: without a description
// record there is no name and no valid date.
struct Cost {
    QString Name;
    QDate Date;
    double Hours = 0;
    Money Amount;
    std::map<int, Money> Paid; // by check
};
using Costs = std::map<CostKey, Cost>;

// Only the first two characters count, so "AB1200" and "AB1300" lead to the same project.
// WriteProject and WriteJob both use this, which is how a job finds its project.
QString ProjectOf(const SourceRecord& record, int from) {
    return FormatKey(record.Text(from, from + 5).left(2), 6);
}

// Cost needs a vendor and an invoice.
QString OrNone(const QString& code) {
    return code.trimmed().isEmpty() ? QStringLiteral("NONE") : code;
}

// The vendor ends at column 22 in the payables files and at 20 in those of payroll. Costs that
// lack a vendor or an invoice share "NONE", so within one job, category and class their amounts
// are added up.
CostKey KeyOf(const SourceRecord& record, int vendorEnd, const QString& invoice) {
    return {FormatKey(record.Text(1, 6), 6), FormatKey(record.Text(8, 13), 6), ClassOfDigit(record.Text(15)),
            OrNone(NormalizeVendorCode(record.Text(17, vendorEnd))), OrNone(NormalizeInvoiceCode(invoice))};
}

// Twelve characters become ten: a century in the middle goes first.
QString PayablesInvoice(const SourceRecord& record) {
    // "073119990012" has "19" as its fifth and sixth characters and becomes "0731990012";
    // "ABCDEFGHIJKL" has no century there and is cut to "ABCDEFGHIJ".
    const QString text = record.Text(26, 37);
    if (text.size() <= 10) return text;
    const QString century = text.mid(4, 2);
    return century == u"19" || century == u"20" ? text.left(4) + text.mid(6) : text.left(10);
}

CostKey PayablesKey(const SourceRecord& record) {
    return KeyOf(record, 22, PayablesInvoice(record));
}
// Columns 24 to 29 serve as the invoice here, and CostsIn reads the same columns of the cost
// records as the check number.
CostKey PayrollKey(const SourceRecord& record) {
    return KeyOf(record, 20, record.Text(24, 29));
}

void Describe(Cost& cost, const QString& name, const QDate& date, double hours) {
    cost.Name = name;
    cost.Date = date;
    cost.Hours = hours;
}

// Looking a key up in the map creates its entry, so a file may name costs that the others lack.
// Descriptions are assigned, so the last one for a key stands. Amounts and payments are added: two
// lines of 100 and 50 give 150.
Costs CostsIn(const SablecrestFiles& files) {
    Costs costs;
    const auto read = [&](const char* name, int length, const char* item) {
        return files.Records(QLatin1String(name), length, Task, QLatin1String(item));
    };
    for (const SourceRecord& record : read("JCDAT60", 146, "Detail Descriptions (AP)"))
        Describe(costs[PayablesKey(record)], record.Text(39, 58), record.MonthFirst(60),
                 record.Number(73, 80));
    for (const SourceRecord& record : read("JCDAT70", 112, "Detail Descriptions (Payroll)"))
        Describe(costs[PayrollKey(record)], record.Text(81, 110), record.MonthFirst(70),
                 record.Number(37, 44));
    for (const SourceRecord& record : read("JCDAT80", 123, "Detail Cost (AP)"))
        costs[PayablesKey(record)].Amount += record.Amount(60, 71);
    // What payroll costs is paid by the check that names it.
    for (const SourceRecord& record : read("JCDAT81", 110, "Detail Cost (PR)")) {
        Cost& cost = costs[PayrollKey(record)];
        const Money amount = record.Amount(52, 63);
        cost.Amount += amount;
        // Blank or unreadable text reads as 0, and the cost then stays unpaid.
        if (const int check = record.Whole(24, 29); check > 0) cost.Paid[check] += amount;
    }
    for (const SourceRecord& record : read("JCDAT82", 121, "Payments (AP)")) {
        const int check = record.Whole(45, 50);
        // A payment without an invoice takes its check number instead: check 1042 is entered as
        // invoice "1042" and doesn't fall together with others under "NONE".
        QString invoice = PayablesInvoice(record);
        if (invoice.isEmpty() && check) invoice = QString::number(check);
        Cost& cost = costs[KeyOf(record, 22, invoice)];
        if (check) cost.Paid[check] += record.Amount(63, 74);
    }
    return costs;
}

void WriteProject(const SourceRecord& record) {
    clsJCProject project;
    project.AddNew();
    project.Project = ProjectOf(record, 1);
    project.Name = record.Text(8, 37);
    // The first record of a key wins, since a later one finds it on file, as it does a project
    // that was there before.
    if (project.HasWholeKey() && !project.IsOnFile()) project.Save();
}

void WriteJob(const SourceRecord& record) {
    clsJCJob job;
    job.AddNew();
    job.Job = record.Text(1, 6);
    // Leaving here keeps a job on file as it is, and a second record with the same code changes
    // nothing.
    if (job.IsOnFile()) return;
    job.Project = ProjectOf(record, 8);
    job.Name = record.Text(15, 44);
    job.Address1 = record.Text(46, 75);
    job.Address2 = record.Text(77, 106);
    job.City = record.Text(108, 122);
    job.State = record.Text(124, 125);
    job.County = record.Text(127, 141);
    job.Zip = record.Text(143, 152);
    job.Phone = record.Text(154, 165);
    job.Contact = record.Text(171, 200);
    job.BuildingPermit = record.Text(202, 212);
    job.Lot = record.Text(226, 230);
    job.Block = record.Text(232, 236);
    job.LenderName = record.Text(579, 608);
    job.LenderLoan1Amount = record.Amount(610, 621);
    job.LenderLoan2Number = record.Text(623, 652);
    job.LenderLoan2Amount = record.Amount(654, 665);
    job.ContractAmount = record.Amount(711, 722);
    job.SalesTaxRate = AsciiToPercentage(record.Text(767, 772), 999.99, -999.99, 4);
    job.Account = record.Whole(780, 784);
    job.StartDate = record.MonthFirst(792);
    job.FinishDate = record.MonthFirst(803);
    job.PurchaserName = record.Text(814, 843);
    job.PurchaserAddress1 = record.Text(845, 874);
    job.PurchaserAddress2 = record.Text(876, 905);
    job.PurchaserCity = record.Text(907, 921);
    job.PurchaserState = record.Text(923, 924);
    job.PurchaserZip = record.Text(926, 935);
    job.PercentComplete = record.Is(937, 'N');
    job.RemovedInvoices = TakeRemovedInvoices(job.Job()); // it may have been deleted here
    if (job.HasWholeKey()) job.Save();
}

void WriteCategory(const SourceRecord& record) {
    clsJCCategory category;
    category.AddNew();
    category.Job = record.Text(1, 6);
    category.Category = record.Text(8, 13);
    if (category.IsOnFile()) return;
    category.Name = record.Text(15, 44);
    Money budget;
    // Adds up six amounts, each 12 columns wide and 13 apart: 113 to 124, 126 to 137 and so on to
    // 178 to 189.
    for (int from = 113; from <= 178; from += 13) budget += record.Amount(from, from + 11);
    category.Budget = budget;
    // Finds the job only if WriteJob has run before; otherwise the category is saved without a
    // project from it.
    if (clsJCJob job; job.Read("=", category.Job())) category.Project = job.Project();
    if (category.HasWholeKey()) category.Save();
}

// ChargeOf sets the older cost against payables. A cost of 500 whose charge has changed to 200 is
// saved as 200, one changed to 0 not at all, and an unchanged one as 500. Name, date and hours
// come from the older files in each case.
void WriteCost(const CostKey& key, const Cost& cost, OlderCosts& older) {
    // Payables may have come over before, and gone on since.
    const JobCharge charge =
        ChargeOf(key.Vendor, key.Invoice, {key.Job, key.Category, key.Class}, cost.Amount);
    if (charge.HasChanged && !charge.Amount) return;
    // Removal alone doesn't drop the cost: unless HasMoved confirms that it moved, it is still
    // written.
    if (charge.IsRemoved && older.HasMoved(key.Vendor, key.Invoice, cost.Amount)) return;
    clsJCDetail detail;
    detail.AddNew();
    detail.Job = key.Job;
    detail.Category = key.Category;
    detail.Class = key.Class;
    detail.Vendor = key.Vendor;
    detail.Invoice = key.Invoice;
    detail.Name = cost.Name;
    detail.InvoiceDate = cost.Date;
    detail.ProcessingDate = cost.Date;
    detail.Hours = cost.Hours;
    detail.Amount = charge.HasChanged ? charge.Amount : cost.Amount;
    detail.ReadOnly = true; // payables and payroll have written them
    if (detail.HasWholeKey()) detail.Save();
    if (WasInvoicePosted("AP", key.Vendor, key.Invoice)) return; // its payments are told by payables
    // The map holds one sum for each check, so several older lines on the same check become a
    // single payment.
    for (const auto& [check, amount] : cost.Paid) {
        clsJCPayment payment;
        payment.AddNew();
        payment.SetDetail(detail);
        payment.Check = check;
        payment.Amount = amount;
        payment.ReadOnly = true;
        if (payment.HasWholeKey()) payment.Save();
    }
}

} // namespace

// Returns true when a file is missing, as HasAll has told the user and false is kept for work that
// was undone.
bool ConvertSablecrestJobs(const SablecrestFiles& files, ConversionRun& run) {
    if (!files.HasAll({QStringLiteral("JCDAT10"), QStringLiteral("JCDAT40"), QStringLiteral("JCDATH50"),
                       QStringLiteral("JCDAT60"), QStringLiteral("JCDAT70"), QStringLiteral("JCDAT80"),
                       QStringLiteral("JCDAT81"), QStringLiteral("JCDAT82")}))
        return true;
    const QString communities = QStringLiteral("Communities"), jobsItem = QStringLiteral("Jobs"),
                  categoriesItem = QStringLiteral("Categories");
    const QList<SourceRecord> projects = files.Records(QStringLiteral("JCDAT10"), 1125, Task, communities);
    QList<SourceRecord> jobs = files.Records(QStringLiteral("JCDAT40"), 951, Task, jobsItem);
    // Only records with "J" in column 939 are taken as jobs.
    jobs.removeIf([](const SourceRecord& record) { return !record.Is(939, 'J'); });
    const QList<SourceRecord> categories =
        files.Records(QStringLiteral("JCDATH50"), 684, Task, categoriesItem);
    const Costs costs = CostsIn(files);

    bool anyCost = false;
    const bool done = run.Convert(Task, [&](QStringList& leftOut) {
        // A job that was on file keeps its categories and costs as they are.
        QSet<QString> before;
        // Must be taken before WriteJob runs. Afterwards the jobs just brought over would count as
        // old, and their categories and costs would be left out.
        for (const CodeAndName& job : clsJCJob().List()) before.insert(job.Code);
        // Accepts a raw code from a record as well as a finished key, as both pass through
        // FormatKey. True means that the job wasn't there before, not that WriteJob has saved it.
        const auto isNew = [&](const QString& job) { return !before.contains(FormatKey(job, 6)); };

        ForEach(Task, communities, projects, WriteProject);
        ForEach(Task, jobsItem, jobs, WriteJob);
        ForEach(Task, categoriesItem, categories, [&](const SourceRecord& record) {
            if (isNew(record.Text(1, 6))) WriteCategory(record);
        });
        // All costs go in, even those of jobs already on file, and are compared before the first
        // WriteCost, which asks HasMoved about removed charges.
        OlderCosts older;
        for (const auto& [key, cost] : costs)
            older.Add(key.Vendor, key.Invoice, {key.Job, key.Category, key.Class}, cost.Amount);
        older.Compare();
        // One invoice may be spread over several jobs, categories and classes; the set holds it
        // once, so it is settled once.
        std::set<std::pair<QString, QString>> invoices;
        clsJCDetail detail;
        ForEach(Task, QStringLiteral("Detail Cost"), costs, [&](const auto& item) {
            const auto& [key, cost] = item;
            if (key.Job.trimmed().isEmpty() || key.Category.trimmed().isEmpty())
                leftOut << QStringLiteral("Cost without job or category: vendor %1, invoice %2, %3")
                               .arg(key.Vendor.trimmed(), key.Invoice.trimmed(), cost.Amount.ToText());
            else if (isNew(key.Job)) {
                WriteCost(key, cost, older);
                invoices.emplace(key.Vendor, key.Invoice);
            } else if (cost.Amount && !WasInvoiceConverted("AP", key.Vendor, key.Invoice) &&
                       !detail.Read("=", key.Job, key.Category, key.Class, key.Vendor, key.Invoice)) {
                // Reached only if the amount isn't zero, payables hasn't converted the invoice and
                // no detail has this very key. Running the conversion again therefore doesn't list
                // costs that an earlier run brought over.
                leftOut
                    << QStringLiteral(
                           "Job %1 was on file already, so this cost was left out: vendor %2, invoice %3, %4")
                           .arg(key.Job.trimmed(), key.Vendor.trimmed(), key.Invoice.trimmed(),
                                cost.Amount.ToText());
            }
        });
        // Waits until the last cost is written, so that an invoice spread over several jobs has
        // its parts on file when it is settled.
        clsAPInvoice invoice;
        for (const auto& [vendor, number] : invoices)
            if (invoice.Read("=", vendor, number, clsAPInvoice::Processed)) SettleJobCosts(invoice);
        anyCost = !invoices.empty();
    });
    // If the work was undone, or if no cost belonged to a new job, there is nothing new to bill
    // and no need to remind.
    if (done && anyCost)
        run.Remind(QStringLiteral(
            "A job's next T&M invoice would bill all past costs again.  To prevent that, set \"Billed?\" to "
            "Yes in the job's costs, or fill in \"Invoices dated From\" in each such invoice."));
    return done;
}
