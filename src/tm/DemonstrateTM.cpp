/*
 * Fills the demonstration company with catalog items and two hourly invoices for job 4010, through
 * the same TMInvoiceEdit that does the real work. The order matters: costs are marked as billed
 * before TakeJob collects the open ones, the catalog is there before Enter reads from it, and the
 * first invoice is processed before the second is begun. Require guards the steps that can fail.
 */
#include "tm/DemonstrateTM.h"

#include "jc/clsJCDetail.h"
#include "shared/Demonstrate.h"
#include "shared/Session.h"
#include "tm/TMInvoiceEdit.h"
#include "tm/TMProcess.h"

namespace {

struct Item {
    const char *Vendor, *Number, *Class, *Name, *Unit;
    double Cost, Price;
};
const Item Items[] = {
    {"HEART", "100", "E", "Scissor lift, per day", "EACH", 145, 190},
    {"HEART", "110", "E", "Concrete saw, per day", "EACH", 62, 85},
    {"PRAIRI", "200", "M", "Blocking and fasteners", "EACH", 38.5, 52},
    {"PRAIRI", "210", "M", "Plywood sheathing", "SQFT", 0.86, 1.15},
};

// What a customer asked to be done by the hour, until the end of a month.
void Enter(const char* customer, int month, const char* description, const char* item, double quantity) {
    TMInvoiceEdit edit;
    Require(edit.Open(QString::fromLatin1(customer), {}));
    clsTMInvoice& invoice = edit.Invoice;
    // The invoice covers the month before the given one: 7 gives 1 to 30 June. The month must be 2
    // to 12, and the dates must stand before TakeJob, which picks costs by them.
    invoice.BeginDate = QDate(2010, month - 1, 1);
    invoice.EndDate = QDate(2010, month, 1).addDays(-1);
    invoice.IncomeAccount = 30400;
    invoice.Description = description;
    Require(edit.TakeJob(QStringLiteral("4010")));
    clsTMCatalog rented;
    Require(rented.ReadBy("PrimaryKey", "=", "HEART", item));
    clsTMDetail& line = edit.Line;
    line.AddNew();
    line.Customer = invoice.Customer;
    line.Invoice = invoice.Invoice;
    line.Source = "IC";
    line.Vendor = rented.Vendor;
    line.ItemNo = rented.ItemNo;
    line.Class = rented.Class;
    line.Description = rented.Description;
    line.Quantity = quantity;
    line.UnitCost = rented.SalePrice;
    // Billed at the sale price: two lifts at 190 make 380, while their cost of 145 each stays in
    // the catalog.
    line.Amount = rented.SalePrice().Times(quantity);
    line.Pricing = "S";
    Require(line.Save());
    for (int row : {0, 1, 2}) edit.Rates[size_t(row)].Percentage = row == 0 ? 35 : 15;
    edit.Rates[Markups::Overhead].Percentage = 5;
    edit.Rates[Markups::Profit].Percentage = 10;
    Require(edit.Save());
}

// The invoices of receivables have billed what the service jobs cost, but in June and August.
void MarkBilled() {
    clsJCDetail row;
    for (clsJCDetail& cost : Each(row, "PrimaryKey", FormatKey(QStringLiteral("4010"), 6))) {
        const int month = cost.InvoiceDate().month();
        // Costs of June, and of August and later, stay open for the invoices below.
        if (month == 6 || month >= 8) continue;
        cost.Billed = true;
        Require(cost.Save());
    }
}

} // namespace

void DemonstrateTM() {
    MarkBilled();
    for (const Item& item : Items) {
        clsTMCatalog row;
        row.AddNew();
        row.Vendor = item.Vendor;
        row.ItemNo = item.Number;
        row.Class = item.Class;
        row.Description = item.Name;
        row.UnitDescription = item.Unit;
        row.UnitCost = Money(item.Cost);
        row.SalePrice = Money(item.Price);
        row.CreatedBy = Session().User;
        row.CreatedOn = QDateTime::currentDateTime();
        Require(row.Save());
    }
    Enter("OAKTER", 7, "Stair and railing repairs, June", "100", 2);
    TMRun run;
    // TakeJob refuses a job while an unprocessed invoice for it is stored, so this one must be
    // through before the next Enter.
    Require(run.Process() && run.Processed.size() == 1);
    Enter("OAKTER", 9, "Roof deck repairs, August", "110", 3);
}
