#include "exchange/NewOrders.h"

#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "jc/JCLibrary.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCJob.h"
#include "po/Catalog.h"
#include "po/POMessages.h"
#include "po/PONumbers.h"
#include "po/PriceImport.h"
#include "po/clsPOCatalog.h"
#include "po/clsPORevisions.h"
#include "shared/Session.h"

bool OrderItem::SetCost(const QString& quantity, const QString& unitCost, const QString& freight) {
    if (!IsAmount(quantity) || !IsAmount(unitCost) || !IsAmount(freight)) return false;
    Quantity = TextToDouble(quantity);
    UnitCost = AtoC(unitCost);
    Freight = AtoC(freight);
    return std::abs(UnitCost.ToDouble() * Quantity) < 999999999.99;
}

void AddMissing(const OrderItem& from, const QString& job) {
    if (clsPOCatalogDivisions division; !division.Read("=", from.Division)) {
        division.AddNew();
        division.Division = from.Division;
        division.Name = "Not on file.";
        division.Save();
    }
    clsPOMasterCatalog item;
    item.AddNew();
    item.Division = from.Division;
    item.ItemCode = from.Item;
    item.Name = from.Name;
    item.OrderUnit = item.PricingUnit = from.Unit;
    item.OrderFactor = 1;
    item.Category = from.Category;
    item.Class = from.Class;
    item.UnitPrice = from.UnitCost;
    clsPOVendorPrices price;
    price.AddNew();
    price.Division = from.Division;
    price.Vendor = from.Vendor;
    price.Region = NoRegion;
    price.OrderingUnitCost = price.PricingUnitCost = price.PreviousCost = from.UnitCost;
    price.OrderingUnit = price.PricingUnit = from.Unit;
    price.ConversionFactor = 1;
    AddToCatalog(item, price);
    if (clsJCCategory category; !from.Category.isEmpty() && !category.Read("=", job, from.Category)) {
        category.AddNew();
        category.Job = job;
        category.Category = from.Category;
        category.Name = "Not on file.";
        category.Save();
    }
}

bool NewOrder::IsOnFile() const {
    const auto text = [](const QString& division, const QString& item, const QString& category,
                         double quantity, Money cost) {
        return QStringList{FormatKey(division, 6), FormatKey(item, 16), FormatKey(category, 6),
                           QString::number(quantity, 'f', 4), cost.ToText()}
            .join(u'/');
    };
    QStringList wanted;
    for (const OrderItem& item : Items)
        wanted << text(item.Division, item.Item, item.Category, item.Quantity, item.UnitCost);
    wanted.sort();
    clsPOPending row;
    for (clsPOPending& order : Each(row, "ByJob", Job)) {
        if (order.Vendor() != FormatKey(Vendor, 6)) continue;
        QStringList lines;
        for (const clsPOPendingLine& line : order.Lines())
            lines << text(line.Division(), line.ItemCode(), line.Category(), line.QuantityOrdered(),
                          line.OrderedPrice());
        lines.sort();
        if (lines == wanted) return true;
    }
    return false;
}

QString NewOrder::Create() const {
    if (IsOnFile() &&
        !AskCarefully(
            QStringLiteral("Job %1 has a purchase order to vendor %2 with the same lines.\n\nDo you want "
                           "another one?")
                .arg(Job.trimmed(), Vendor.trimmed()),
            POTitle))
        return {};
    clsPOPending order;
    order.AddNew();
    order.Number = TakePONumber(Job, JobSuffix::ThreeDigits);
    order.POType = POTypes::Standard;
    order.Vendor = Vendor;
    order.Job = Job;
    clsAPVendor vendor;
    const bool isOnFile = vendor.Read("=", Vendor);
    if (clsJCJob job; job.Read("=", Job)) order.TakeJob(job);
    order.GLAccount = Account;
    order.Category = Items.first().Category;
    const auto classOf = [&vendor](const OrderItem& item) {
        const bool isKnown = !CostClassName(item.Class).isEmpty();
        return isKnown ? item.Class : vendor.Subcontractor() ? QStringLiteral("S") : QStringLiteral("M");
    };
    order.Class = classOf(Items.first());
    order.Description = Description;
    order.Buyer = Session().User;
    order.FormName = "Pozf525.rpt";
    order.QuotationForm = "Pozqfstd.rpt";
    order.AllowanceEstimate = "C";
    order.Begin();
    order.DeliveryDate = DeliveryDate;

    // Each line keeps the freight of its item, so the amounts don't follow from the order's.
    clsPORevisions& totals = order.PORevision();
    totals.AddNew(); // in place of what a deleted order of that number has left
    Money gross, tax, freight;
    int number = clsAPInvoice().LastOrderLine(order.Number()); // of an order of that number that is gone
    for (const OrderItem& item : Items) {
        clsPOPendingLine& line = order.Lines.Add();
        line.Number = order.Number;
        line.LineNo = ++number;
        line.POType = order.POType;
        line.Division = item.Division;
        line.ItemCode = item.Item;
        line.Category = item.Category;
        line.Class = classOf(item);
        line.Name = item.Name;
        line.QuantityOrdered = item.Quantity;
        line.OrderingUnit = item.Unit.left(4).toUpper();
        line.PricingUnit = line.OrderingUnit;
        line.UnitCost = item.UnitCost;
        line.ExtendedCost = item.Extended();
        line.SalesTax = line.ExtendedCost().Times(TaxRate / 100);
        line.Freight = item.Freight;
        line.NetAmount = line.ExtendedCost() + line.SalesTax() + line.Freight();
        line.AdjustedNet = line.NetAmount;
        line.IsInvoiced = "0";
        line.Activity = FormatKey(item.Activity, 6);
        gross += line.ExtendedCost();
        tax += line.SalesTax();
        freight += line.Freight();
    }
    totals.GrossAmount = gross;
    totals.TaxRate = TaxRate;
    totals.TaxAmount = tax;
    totals.FreightRate =
        gross ? freight.ToDouble() / gross.ToDouble() * 100 : 0; // whole, as it gives the amount
    totals.FreightAmount = freight;
    totals.FreightIsAmount = bool(freight);
    totals.NetAmount = gross + tax + freight;
    if (isOnFile) order.TakeVendor(vendor, totals);
    order.OriginalNet = totals.NetAmount;
    order.SaveWhole();
    return order.Number();
}
