/*
 * Takes a sales system's XML over into jobs, categories and purchase orders, in two steps.
 * SalesDocument::Read turns the tree into SalesJobs, looks up job names on file, and lists in
 * Damaged what it can't read, so that one bad value doesn't stop the rest. TakeOver then stores
 * each project, job and its categories, in this order since each names the one before, and creates
 * the orders of all jobs last. Items and Plans of a SalesJob go side by side: one index means the
 * same item in both.
 */
#include "exchange/Sales.h"

#include "ap/clsAPVendor.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCJob.h"
#include "jc/clsJCProject.h"
#include "po/POMessages.h"
#include "shared/TextFile.h"

namespace {

void AddJob(const SalesJob& sold) {
    clsJCJob job;
    job.AddNew();
    job.Job = sold.Job;
    job.Project = sold.Project;
    job.Name = sold.Name;
    job.SalesTaxRate = sold.TaxRate;
    job.Account = sold.WIPAccount;
    // The names on the left are those of the document and may differ from the fields:
    // FirstLoanNumber goes to LenderLoan1Number.
    const std::pair<const char*, FieldBase*> fields[] = {{"BuildingPermit", &job.BuildingPermit},
                                                         {"ContractAmount", &job.ContractAmount},
                                                         {"StartDate", &job.StartDate},
                                                         {"FinishDate", &job.FinishDate},
                                                         {"Address1", &job.Address1},
                                                         {"Address2", &job.Address2},
                                                         {"City", &job.City},
                                                         {"State", &job.State},
                                                         {"Zip", &job.Zip},
                                                         {"County", &job.County},
                                                         {"Block", &job.Block},
                                                         {"Lot", &job.Lot},
                                                         {"Contact", &job.Contact},
                                                         {"Phone", &job.Phone},
                                                         {"PurchaserName", &job.PurchaserName},
                                                         {"PurchaserAddress1", &job.PurchaserAddress1},
                                                         {"PurchaserAddress2", &job.PurchaserAddress2},
                                                         {"PurchaserCity", &job.PurchaserCity},
                                                         {"PurchaserState", &job.PurchaserState},
                                                         {"PurchaserZip", &job.PurchaserZip},
                                                         {"PurchaserContact", &job.PurchaserContact},
                                                         {"PurchaserPhone", &job.PurchaserPhone},
                                                         {"LenderName", &job.LenderName},
                                                         {"FirstLoanNumber", &job.LenderLoan1Number},
                                                         {"FirstLoanAmount", &job.LenderLoan1Amount},
                                                         {"SecondLoanNumber", &job.LenderLoan2Number},
                                                         {"SecondLoanAmount", &job.LenderLoan2Amount}};
    for (const auto& [attribute, field] : fields) field->SetText(sold.Source.Value(attribute));
    job.Save();
}

// The document's vendor, or that of the order when it is not on file
QString KnownVendor(const GroupedItem& item) {
    // Read sets both to the same code, so the second matters only once the item has been given
    // another vendor.
    return clsAPVendor().Read("=", item.Item.Vendor) ? item.Item.Vendor : item.Vendor;
}

// Of a new job all that the items name; a job on file gets those that its orders lack.
void AddCategories(const SalesJob& sold) {
    clsJCCategory category;
    for (qsizetype i = 0; i < sold.Items.size(); ++i) {
        const OrderItem& item = sold.Items[i].Item;
        // Each Save makes the next Read succeed, so two items of one category make one record,
        // with the name, budget and dates of the first.
        if (item.Category.isEmpty() || category.Read("=", sold.Job, item.Category)) continue;
        category.AddNew();
        category.Job = sold.Job;
        category.Category = item.Category;
        category.Name = item.Name;
        category.Budget = sold.Plans[i].Budget;
        category.StartDate = sold.Plans[i].Start;
        category.FinishDate = sold.Plans[i].Finish;
        category.Vendor = KnownVendor(sold.Items[i]);
        category.Save();
    }
}

// What of an element's amounts and dates can't be taken over is named and left blank.
void DropUnreadable(XmlElement& element, const QString& owner, QStringList& dropped) {
    for (auto& [name, value] : element.Attributes) {
        if (value.trimmed().isEmpty()) continue;
        // The ending of the name tells the kind: ContractAmount and FirstLoanAmount are amounts,
        // StartDate is a date. Name or Zip match neither and stay as they are.
        if (name.endsWith(u"Amount") || name == u"Budget") {
            if (const std::optional<double> amount = ReadAmount(value)) {
                value = AtoC(*amount).ToText(); // it may have been written as "1.25e+06"
                continue;
            }
        } else if (!name.endsWith(u"Date") || ParseDateEntry(value).isValid()) {
            continue;
        }
        // The message takes the old text before it is cleared, and at most 30 characters of it.
        dropped << QStringLiteral("%1: %2 \"%3\"").arg(owner, name, value.left(30));
        value.clear();
    }
}

} // namespace

// Worked out anew from the unit cost each time, so it can be called again after TaxRate changes.
// Freight bears no tax: 100 at 2.50 with 8 percent and 10.00 freight give 2.50 * 108 + 10.00 =
// 280.00.
void SalesJob::ShowAmounts() {
    for (GroupedItem& item : Items)
        item.Amount = item.Item.UnitCost.Times(item.Item.Quantity * (1 + TaxRate / 100)) + item.Item.Freight;
}

SalesDocument SalesDocument::Read(const XmlElement& root) {
    SalesDocument document{root.Value("Company").toInt(), {}, {}};
    for (const XmlElement& project : root.Named("Project"))
        for (const XmlElement& element : project.Named("Job")) {
            SalesJob job;
            job.Project = FormatKey(project.Value("Project"), 6);
            job.ProjectName = project.Value("Name");
            job.Job = FormatKey(element.Value("Job"), 6);
            job.Name = element.Value("Name").left(LongestName);
            // The items go with it, because categories and orders need the job's number.
            if (job.Job.isEmpty()) {
                document.Damaged << QStringLiteral("A job without a number: ") + job.Name;
                continue;
            }
            job.TaxRate = AsciiToPercentage(element.Value("SalesTaxRate"), 999.99, -999.99, 4);
            job.Source = element;
            // A job on file keeps its name, and its other data need no check: AddJob, which uses
            // Source, runs for new jobs only.
            if (clsJCJob known; known.Read("=", job.Job))
                job.Name = known.Name();
            else
                DropUnreadable(job.Source, QStringLiteral("Job ") + job.Job.trimmed(), document.Damaged);
            for (XmlElement& item : element.Named("Item")) {
                OrderItem made;
                made.Division = FormatKey(item.Value("Division"), 6);
                made.Item = FormatKey(item.Value("ItemCode"), 16);
                made.Category = FormatKey(item.Value("Category"), 6);
                made.Name = item.Value("Name").left(LongestName);
                made.Class = item.Value("Class").trimmed().toUpper().left(1);
                made.Vendor = FormatKey(item.Value("Vendor"), 6);
                made.Activity = FormatKey(item.Value("Activity"), 6);
                made.Unit = item.Value("OrderingUnit").left(6);
                // An item that fails gets no entry in Items or Plans, so the two stay in step; the
                // job's other items go on.
                if (!made.SetCost(item.Value("Quantity"), item.Value("UnitCost"), item.Value("Freight"))) {
                    document.Damaged << QStringLiteral("Job %1, item %2: its cost can't be read.")
                                            .arg(job.Job.trimmed(), made.Item.trimmed());
                    continue;
                }
                // Has to come before Plans is filled, which then reads a bad budget or date as an
                // empty text.
                DropUnreadable(item,
                               QStringLiteral("Job %1, item %2").arg(job.Job.trimmed(), made.Item.trimmed()),
                               document.Damaged);
                job.Items.append({made, made.Vendor, 0, {}});
                job.Plans.append({AtoC(item.Value("Budget")), ParseDateEntry(item.Value("StartDate")),
                                  ParseDateEntry(item.Value("FinishDate"))});
            }
            ProposeGroups(job.Items);
            document.Jobs.append(job);
        }
    return document;
}

bool TakeOver(const QList<SalesJob>& jobs, QStringList& orders) {
    return RunInTransaction(CompanyDatabase(), POTitle, [&] {
        QList<NewOrder> wanted;
        for (const SalesJob& sold : jobs) {
            // A job may have no project; then none is created. One on file keeps its name.
            if (clsJCProject project; !sold.Project.isEmpty() && !project.Read("=", sold.Project)) {
                project.AddNew();
                project.Project = sold.Project;
                project.Name = sold.ProjectName;
                project.Save();
            }
            // Looked up again for each job, so a number that the document has twice is added once.
            if (!clsJCJob().Read("=", sold.Job)) AddJob(sold);
            AddCategories(sold);
            QList<GroupedItem> items = sold.Items;
            // The change is made in a copy, as the caller's jobs are const. It comes before
            // OrdersOf, so that the orders carry the vendor that a new category gets.
            for (GroupedItem& item : items) item.Item.Vendor = KnownVendor(item);
            NewOrder order;
            order.Job = sold.Job;
            order.Account = sold.WIPAccount;
            order.TaxRate = sold.TaxRate;
            wanted << OrdersOf(order, items, &OrderItem::Name);
        }
        // One call for the orders of all jobs, so that the questions it asks come once for the run
        // and not for each job.
        orders = CreateOrders(wanted);
    });
}
