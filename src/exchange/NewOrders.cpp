/*
 * Turns order items into purchase orders and the records they need. CreateOrders() first lets
 * WithoutRepeated() compare the orders with those on file for their jobs and, where many items
 * would be ordered twice, ask the user. Then AddMissing() completes the catalog and the job's
 * categories for all items, left out or not, and NewOrder::Create() writes the remaining orders
 * with lines and totals. The comparison works on Content, which sums quantities by division, item
 * and category, so changes of price or vendor don't hide a repetition.
 */
#include "exchange/NewOrders.h"

#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "jc/JCLibrary.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCJob.h"
#include "po/Catalog.h"
#include "po/POMessages.h"
#include "po/PONumbers.h"
#include "po/clsPOCatalog.h"
#include "po/clsPORevisions.h"
#include "shared/Session.h"
#include "shared/TextFile.h"

bool OrderItem::SetCost(const QString& quantity, const QString& unitCost, const QString& freight) {
    const auto number = ReadAmountOfItem(quantity), cost = ReadAmountOfItem(unitCost),
               freightCost = ReadAmountOfItem(freight);
    // Nothing is set until all three amounts are read, so a text that can't be read leaves the
    // item as it was. Unit has to be set before, as quantity and cost are checked against it.
    if (!number || !cost || !freightCost || IsOfOtherUnit(quantity, Unit) || IsOfOtherUnit(unitCost, Unit))
        return false;
    Quantity = *number;
    UnitCost = AtoC(*cost);
    Freight = AtoC(*freightCost);
    // The values are set by now even if the total is too large: 1,000,000 at 1,000.00 comes to
    // 1,000,000,000 and gives false. Freight doesn't count here.
    return std::abs(UnitCost.ToDouble() * Quantity) < 999999999.99;
}

namespace {

void AddMissing(const OrderItem& from, const QString& job) {
    if (clsPOCatalogDivisions division; !division.Read("=", from.Division)) {
        division.AddNew();
        division.Division = from.Division;
        division.Name = Unnamed;
        if (division.HasWholeKey()) division.Save();
    }
    clsPOMasterCatalog item;
    item.AddNew();
    item.Division = from.Division;
    item.ItemCode = from.Item;
    item.Name = from.Name;
    // Ordering and pricing share the unit, hence factors of 1 and the same cost for both.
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
    // An item without a category adds none, and one the job has stays as it is.
    if (clsJCCategory category; !from.Category.isEmpty() && !category.Read("=", job, from.Category)) {
        category.AddNew();
        category.Job = job;
        category.Category = from.Category;
        category.Name = Unnamed;
        if (category.HasWholeKey()) category.Save();
    }
}

// What orders have of the items, each in its division and category
struct Goods {
    QString Item, Unit;
    double Quantity = 0;
};
using Content = QMap<QString, Goods>;

void Add(Content& content, const QString& key, const Goods& more) {
    Goods& goods = content[key];
    // Quantities add up, 10 and 5 to 15. The unit is cut and capitalized as Create() does for its
    // lines, so that units of new and filed orders can be compared.
    goods = {more.Item.trimmed(), more.Unit.left(4).toUpper(), goods.Quantity + more.Quantity};
}

QString KeyOf(const QString& division, const QString& item, const QString& category) {
    return QStringList{FormatKey(division, 6), FormatKey(item, 16), FormatKey(category, 6)}.join(u'/');
}

Content ContentOf(const NewOrder& order) {
    Content content;
    for (const OrderItem& item : order.Items)
        Add(content, KeyOf(item.Division, item.Item, item.Category), {item.Item, item.Unit, item.Quantity});
    return content;
}

Content ContentOf(clsPOPending& order) {
    Content content;
    for (const clsPOPendingLine& line : order.Lines())
        if (line.IsOrdered())
            Add(content, KeyOf(line.Division(), line.ItemCode(), line.Category()),
                {line.ItemCode(), line.OrderingUnit(), line.QuantityOrdered()});
    return content;
}

// What of a job's orders on file a run would order again
struct Repetition {
    QMap<QString, Content> Orders; // by their numbers
    Content Wanted;

    QString Text(const QString& job) const {
        // Quantities of all repeated orders count together: with 12 wanted and 5 and 4 on file, 3
        // are lacking. Rounding to four decimals keeps tiny differences of floating point from
        // showing as a lack.
        Content onFile;
        for (const Content& order : Orders)
            for (const auto& [key, goods] : order.asKeyValueRange()) Add(onFile, key, goods);
        QStringList lacking;
        for (const auto& [key, wanted] : Wanted.asKeyValueRange()) {
            const auto known = onFile.constFind(key);
            if (known != onFile.cend() && known->Unit != wanted.Unit) continue; // the buyer has changed it
            const double more = FNR(wanted.Quantity - (known == onFile.cend() ? 0 : known->Quantity), 4);
            if (more > 0)
                lacking << QStringLiteral("%1 %2 %3")
                               .arg(QString::number(more, 'f', QLocale::FloatingPointShortest), wanted.Unit,
                                    wanted.Item);
        }
        const QString separator = QStringLiteral(", ");
        QStringList numbers;
        for (const QString& number : Orders.keys()) numbers << number.trimmed();
        return QStringLiteral("Job %1: PO %2").arg(job.trimmed(), numbers.join(separator)) +
               (lacking.isEmpty() ? QString() : QStringLiteral(", without ") + lacking.join(separator));
    }
};

// A corrected document brings a house's material again, perhaps with other quantities, prices and vendors. So an
// order repeats each one that has at least half of its items in it. The buyer may have put several on one order: then
// those of the run have them together, and each repeats it that consists mostly of them.
QList<NewOrder> WithoutRepeated(const QList<NewOrder>& orders) {
    QMap<QString, Content> ofRun; // by jobs
    // Just the keys of this are used below, so it does no harm that insert() replaces the quantity
    // of an item that several orders have.
    for (const NewOrder& order : orders) ofRun[order.Job].insert(ContentOf(order));
    QMap<QString, QMap<QString, Content>> onFile; // by jobs
    QMap<QString, Repetition> repeated;
    QList<NewOrder> others;
    for (const NewOrder& order : orders) {
        // Reads a job's orders once for the run. Those without ordered lines are left out: with a
        // size of 0 they would pass the test below as repeated.
        if (!onFile.contains(order.Job)) {
            QMap<QString, Content>& ofJob = onFile[order.Job];
            clsPOPending row;
            for (clsPOPending& known : Each(row, "ByJob", order.Job))
                if (const Content content = ContentOf(known); !content.isEmpty())
                    ofJob.insert(known.Number(), content);
        }
        const Content wanted = ContentOf(order);
        bool repeats = false;
        for (const auto& [number, known] : std::as_const(onFile[order.Job]).asKeyValueRange()) {
            const auto itemsIn = [&known](const Content& content) {
                return std::ranges::count_if(known.keys(),
                                             [&](const QString& key) { return content.contains(key); });
            };
            const auto same = itemsIn(wanted);
            const bool isPartOfIt =
                2 * same >= wanted.size() && 2 * itemsIn(ofRun[order.Job]) >= known.size();
            // An order on file with 4 items is repeated by one that has 2 of them. If it has 10
            // and three new orders hold 4, 3 and 3 of these, the first has too few by itself (8 <
            // 10), but all its items are in it and the run covers the 10, so it counts too.
            if (2 * same < known.size() && !isPartOfIt) continue;
            repeated[order.Job].Orders.insert(number, known);
            repeats = true;
        }
        if (!repeats)
            others << order;
        else
            for (const auto& [key, goods] : wanted.asKeyValueRange())
                Add(repeated[order.Job].Wanted, key, goods);
    }
    if (repeated.isEmpty()) return orders;
    QStringList texts;
    for (const auto& [job, repetition] : repeated.asKeyValueRange()) texts << repetition.Text(job);
    const QString question =
        FirstLines(QStringLiteral("Order these items again?  Many of them are already on purchase orders:"),
                   texts) +
        QStringLiteral("\n\n\"No\" leaves out all of these new orders, even items not ordered yet: see "
                       "\"Files of estimating, sales and scheduling programs\" in the help.");
    // Yes keeps all orders, No just those that repeat nothing.
    return AskCarefully(question, POTitle) ? orders : others;
}

} // namespace

// Items must not be empty, as the first one gives the order its category and class. A vendor not
// on file doesn't stop the order; TakeVendor() is then left out.
QString NewOrder::Create() const {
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
        // An item whose class has no name takes the vendor's class.
        return CostClassName(item.Class).isEmpty() ? vendor.CostClass() : item.Class;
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
    // Numbering goes on after the lines that invoices still know: if the last was 3, the first new
    // line is 4.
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
        // TaxRate is a percentage: 200.00 at 7 gives 14.00. Tax is worked out by line and summed,
        // so the order's tax agrees with its lines.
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
    // Freight of 25 on 1,000 gives a rate of 2.5. A gross of zero gets rate 0 instead of a
    // division by zero.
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

QStringList CreateOrders(const QList<NewOrder>& orders) {
    // Has to come before the first Create(), or the new orders would themselves count as on file.
    const QList<NewOrder> wanted = WithoutRepeated(orders);
    for (const NewOrder& order : orders) // whoever enters what was left out by hand finds it
        for (const OrderItem& item : order.Items) AddMissing(item, order.Job);
    QStringList numbers, uncharged;
    for (const NewOrder& order : wanted) {
        numbers << order.Create().trimmed();
        const auto lacksCategory = [](const OrderItem& item) { return item.Category.isEmpty(); };
        // A job without categories of its own is not mentioned, as there is none to enter.
        if (std::ranges::any_of(order.Items, lacksCategory) && clsJCCategory().RecordCount(order.Job) > 0)
            uncharged << numbers.last();
    }
    if (!uncharged.isEmpty())
        Say(QStringLiteral("No job is charged for lines without a category: PO %1.\n"
                           "To charge the job, open the order and enter a category.")
                .arg(uncharged.join(QStringLiteral(", "))));
    return numbers;
}
