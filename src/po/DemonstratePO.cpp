#include "po/DemonstratePO.h"

#include "ap/clsAPVendor.h"
#include "jc/clsJCJob.h"
#include "po/Catalog.h"
#include "po/POIssue.h"
#include "po/PONumbers.h"
#include "po/PurchaseOrderEdit.h"
#include "po/clsPOCatalog.h"
#include "po/clsPONumberLog.h"
#include "po/clsPORemarks.h"
#include "shared/Demonstrate.h"
#include "shared/clsControlInfo.h"
#include "shared/report/WasteBasket.h"

namespace {

struct Item {
    const char *Division, *Code, *Name, *Unit;
    double Price, VendorPrice;
    const char *Vendor, *Category, *Class;
};
const Item Items[] = {
    {"10", "STUD24", "Stud 2 x 4 x 92-5/8", "EACH", 2.45, 2.29, "PRAIRI", "400", "M"},
    {"10", "STUD26", "Stud 2 x 6 x 92-5/8", "EACH", 3.95, 3.72, "PRAIRI", "400", "M"},
    {"10", "PLATE26", "Plate 2 x 6 x 16, treated", "EACH", 11.80, 10.95, "PRAIRI", "400", "M"},
    {"10", "OSB716", "Sheathing 7/16, 4 x 8", "SHEET", 9.25, 8.60, "PRAIRI", "400", "M"},
    {"10", "LVL1178", "Laminated beam 1-3/4 x 11-7/8", "FOOT", 6.10, 5.85, "PRAIRI", "400", "M"},
    {"20", "BASE36", "Base cabinet 36, maple", "EACH", 312, 289, "PRAIRI", "800", "M"},
    {"20", "WALL30", "Wall cabinet 30 x 30, maple", "EACH", 218, 204.50, "PRAIRI", "800", "M"},
    {"20", "CASING", "Door casing 2-1/4, primed", "FOOT", 1.15, 0.98, "PRAIRI", "800", "M"},
    {"20", "DOOR30", "Interior door 30, hung", "EACH", 142, 131, "PRAIRI", "800", "M"},
    {"30", "ROOF", "Membrane roof, complete", "JOB", 31500, 29800, "OAKES", "500", "S"},
};

void AddCatalog() {
    for (const auto& [code, name] :
         {std::pair("10", "Framing Lumber"), {"20", "Cabinets and Trim"}, {"30", "Subcontracts"}}) {
        clsPOCatalogDivisions division;
        division.AddNew();
        division.Division = code;
        division.Name = name;
        Require(division.Save());
    }
    for (const Item& plan : Items) {
        clsPOMasterCatalog item;
        item.AddNew();
        item.Division = plan.Division;
        item.ItemCode = plan.Code;
        item.Name = plan.Name;
        item.OrderUnit = item.PricingUnit = plan.Unit;
        item.OrderFactor = 1;
        item.UnitPrice = Money(plan.Price);
        item.Category = plan.Category;
        item.Class = plan.Class;
        clsPOVendorPrices price;
        price.AddNew();
        price.Vendor = plan.Vendor;
        price.OrderingUnit = price.PricingUnit = plan.Unit;
        price.OrderingUnitCost = price.PricingUnitCost = Money(plan.VendorPrice);
        price.ConversionFactor = 1;
        Require(AddToCatalog(item, price));
        item.LastUpdated = price.LastUpdated = QDate(2010, 8, 2); // not on the day of the build
        Require(item.Save() && price.Save());
    }
    clsPORemarks remark;
    remark.AddNew();
    remark.RemType = clsPORemarks::PermanentRemark;
    remark.Code = "CALL";
    remark.Name = "Call the superintendent a day before delivery.";
    Require(remark.Save());
}

struct Ordered {
    const char* Item;
    double Quantity;
};
struct Plan {
    const char *Vendor, *Job, *Division, *Category, *Class, *Description;
    double TaxRate, FreightRate;
    QList<Ordered> Lines;
};
const Plan ToIssue[] = {
    {"PRAIRI",
     "2003",
     "10",
     "400",
     "M",
     "Partitions, first floor",
     6.25,
     1.5,
     {{"STUD26", 640}, {"PLATE26", 85}, {"OSB716", 210}}},
    {"PRAIRI",
     "1015",
     "20",
     "800",
     "M",
     "Kitchen and interior doors",
     6.25,
     0,
     {{"BASE36", 8}, {"WALL30", 9}, {"DOOR30", 11}}},
    {"OAKES", "2003", "30", "500", "S", "Roof of the clinic", 0, 0, {{"ROOF", 100}}},
};
const Plan ToWait = {"PRAIRI", "2003", "20",
                     "800",    "M",    "Cabinets, examination rooms",
                     6.25,     1.5,    {{"BASE36", 14}, {"WALL30", 14}, {"CASING", 860}}};

void Enter(const Plan& plan) {
    PurchaseOrderEdit edit;
    Require(edit.Open(NextPONumber()));
    clsAPVendor vendor;
    clsJCJob job;
    Require(vendor.Read("=", plan.Vendor) && job.Read("=", plan.Job));
    clsPOPending& order = edit.Order;
    order.TakeVendor(vendor, edit.Totals);
    order.TakeJob(job);
    order.Category = plan.Category;
    order.Class = plan.Class;
    order.Description = plan.Description;
    order.Buyer = "Ray Thomas";
    order.DeliveryDate = QDate(2010, 9, 27);
    order.Remark1 = "CALL";
    order.RemarkName1 = "Call the superintendent a day before delivery.";
    edit.Totals.TaxRate = plan.TaxRate;
    edit.Totals.FreightRate = plan.FreightRate;
    for (const Ordered& ordered : plan.Lines) {
        const int number = edit.NextLineNumber();
        const auto item = edit.FromCatalog(plan.Division, ordered.Item, ordered.Quantity);
        Require(item.has_value());
        clsPOPendingLine& line = edit.Line;
        line.AddNew();
        line.Number = order.Number();
        line.LineNo = number;
        line.Division = plan.Division;
        line.ItemCode = ordered.Item;
        line.Category = plan.Category;
        line.Activity = FormatKey(plan.Category, 6);
        line.Name = item->Name;
        line.OrderingUnit = item->Unit;
        line.QuantityOrdered = item->Quantity;
        line.UnitCost = item->UnitCost;
        line.ExtendedCost = item->ExtendedCost;
        Require(line.Save());
    }
    edit.UpdateTotals();
    Require(edit.Missing() == PurchaseOrderEdit::Nothing && edit.Save());
}

void Issue(const QDate& date) {
    const WasteBasket basket; // nobody reads what it prints
    const QDate today = ControlInfo().SysDate();
    POIssue run;
    run.Date = date;
    run.PrintForms = false;
    Require(run.Process() == POIssue::Finished);
    Require(ControlInfo().Update([&](clsControlInfo& information) { information.CompanyDate = today; }));
}

// More of the first line is needed.
void Revise(const QString& number, double quantity) {
    PurchaseOrderEdit edit;
    Require(edit.Open(number) && edit.Line.MoveFirst());
    edit.Line.QuantityOrdered = quantity;
    edit.Line.ExtendedCost = edit.Line.UnitCost().Times(quantity);
    Require(edit.Line.Save());
    edit.UpdateTotals();
    Require(edit.Missing() == PurchaseOrderEdit::Nothing && edit.Save());
}

// As if the orders had been entered in the days before those of their issue.
void DateEntries() {
    clsPOPending orders;
    for (clsPOPending& order : Each(orders)) {
        order.DateEntered =
            order.DateIssued().isValid() ? order.DateIssued().addDays(-3) : QDate(2010, 9, 14);
        Require(order.Save());
        clsPONumberLog log;
        Require(log.Read("=", order.Number()));
        log.DateEntered = order.DateEntered;
        Require(log.Save());
    }
}

} // namespace

void DemonstratePO() {
    Require(ControlInfo().Update([](clsControlInfo& information) {
        information.POForceAutonumbering = true;
        information.PONumberingBase = "S";
        information.POSystemBasedSequencing = 5001;
    }));
    AddCatalog();
    const QString first = NextPONumber();
    for (const Plan& plan : ToIssue) Enter(plan);
    Issue(QDate(2010, 9, 13));
    Revise(first, 700);
    Enter(ToWait);
    DateEntries();
}
