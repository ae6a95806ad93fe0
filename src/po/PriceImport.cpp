#include "po/PriceImport.h"

#include "ap/clsAPVendor.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCJob.h"
#include "po/Catalog.h"
#include "po/POMessages.h"
#include "po/clsPOCatalog.h"
#include "shared/TextFile.h"
#include "shared/values/RangeList.h"

namespace {

constexpr int FieldCount = 15;

// Writes the lines of one file; lives within its transaction.
class Importer {
public:
    explicit Importer(const PriceImport& choices) : choices(choices), jobNumber(FormatKey(choices.Job, 6)) {}

    bool VendorMissing = false;
    int Sound = 0; // lines
    QStringList Damaged;
    QMap<QString, QStringList> Unknown; // vendors, and their lines

    void Take(const TextFile& file) {
        fields = EstimateLine::Read(file.Line());
        const QString at = fields.At(QStringLiteral("Line %1").arg(file.LineNumber()));
        const QString problem = fields.Problem();
        vendor = FormatKey(fields.Vendor, 6);
        if (vendor.isEmpty()) vendor = QStringLiteral("BLANK");
        if (problem.isEmpty() && vendor == u"BLANK" && !IsVendor()) {
            VendorMissing = true;
            Abandon(at + QStringLiteral(
                             ": it has no vendor and cannot be processed. Must create 'BLANK' vendor and "
                             "try again."),
                    POTitle, StopIcon);
        }
        if (fields.IsWhole && !IsChosen()) {
            ++Sound;
            return;
        }
        if (!problem.isEmpty()) {
            Damaged << at + QStringLiteral(": ") + problem;
            return;
        }
        ++Sound;
        if (!IsVendor()) {
            Unknown[vendor.trimmed()] << at;
            return;
        }
        division = FormatKey(fields.Division, 6);
        item = FormatKey(fields.Item, 16);
        cost = AtoC(*ReadAmountOfItem(fields.Cost));
        SaveItem();
        SavePrice();
        SaveCategory();
    }

private:
    bool IsVendor() {
        auto known = vendors.constFind(vendor);
        if (known == vendors.constEnd()) known = vendors.insert(vendor, clsAPVendor().Read("=", vendor));
        return *known;
    }
    bool IsChosen() const {
        return (choices.Divisions.isEmpty() ||
                choices.Divisions.contains(fields.Division, Qt::CaseInsensitive)) &&
               KeyInRangeList(choices.Items, fields.Item, 16) && KeyInRangeList(choices.Vendors, vendor, 6) &&
               KeyInRangeList(choices.Classes, fields.Class, 1);
    }
    void SaveItem() {
        if (divisions.Division() != division && !divisions.Read("=", division)) {
            divisions.AddNew();
            divisions.Division = division;
            divisions.Name = "Not on file.";
            divisions.Save();
        }
        if (!catalog.Read("=", division, item)) {
            catalog.AddNew();
            catalog.Division = division;
            catalog.ItemCode = item;
            catalog.OrderUnit = fields.Unit.toUpper();
            catalog.OrderFactor = 1;
        }
        catalog.Name = fields.Name;
        catalog.Category = fields.Category;
        catalog.Class = FormatKey(fields.Class, 1);
        catalog.UnitPrice = cost;
        catalog.PricingUnit = fields.Unit;
        SaveStamped(catalog);
    }
    void SavePrice() {
        if (price.Division() != division || price.Vendor() != vendor) AddPricingRegion(division, vendor);
        if (price.Read("=", division, vendor, NoRegion, item)) {
            if (!choices.UpdatePrices) return;
            price.PreviousCost = price.OrderingUnitCost();
        } else {
            price.AddNew();
            price.Division = division;
            price.Vendor = vendor;
            price.Region = NoRegion;
            price.ItemCode = item;
        }
        const QString unit = fields.Unit.toUpper();
        if (price.PricingUnit().compare(unit, Qt::CaseInsensitive) == 0 && price.IsConverted()) {
            price.SetPricingCost(cost);
        } else if (price.OrderingUnit().compare(unit, Qt::CaseInsensitive) == 0 && price.OrderingUnitCost()) {
            price.SetOrderingCost(cost);
        } else {
            price.OrderingUnit = price.PricingUnit = unit;
            price.OrderingUnitCost = price.PricingUnitCost = cost;
            price.ConversionFactor = 1;
        }
        SaveStamped(price);
    }
    void SaveCategory() {
        if (job.Job() != jobNumber && !job.Read("=", jobNumber)) {
            job.AddNew();
            job.Job = jobNumber;
            job.Name = "Not on File.";
            job.Save();
        }
        if (catalog.Category().isEmpty() || category.Read("=", jobNumber, catalog.Category())) return;
        category.AddNew();
        category.Job = jobNumber;
        category.Category = catalog.Category();
        category.Name = "Not on file.";
        category.Save();
    }

    const PriceImport& choices;
    const QString jobNumber;
    EstimateLine fields;
    QString vendor, division, item;
    Money cost;
    QHash<QString, bool> vendors; // whether they are on file
    clsPOCatalogDivisions divisions;
    clsPOMasterCatalog catalog;
    clsPOVendorPrices price;
    clsJCJob job;
    clsJCCategory category;
};

} // namespace

QString EstimateFolder() {
    return ResolveDataPath(QStringLiteral("Estimate"));
}

EstimateLine EstimateLine::Read(const QString& line) {
    QStringList fields;
    qsizetype place = 0;
    bool isCut = false;
    while (place <= line.size() && fields.size() < FieldCount) {
        fields << NextField(line, place).Text;
        if (fields.size() == 9 || fields.size() == 11) // quantity and cost
            isCut |= IsCutAmount(fields.last(), line, place, FieldCount - fields.size());
    }
    const QStringView rest = QStringView(line).mid(std::min(place, line.size()));
    const bool isWhole =
        !isCut && fields.size() == FieldCount &&
        std::all_of(rest.begin(), rest.end(), [](QChar c) { return c == u',' || c == u' '; });
    fields.resize(FieldCount);
    return {fields[3], fields[4], fields[5],  fields[6],  fields[7],
            fields[8], fields[9], fields[10], fields[13], isWhole};
}

QString EstimateLine::Problem() const {
    if (!IsWhole)
        return QStringLiteral("it has too many or too few fields.  Check the quotation marks in this line.");
    if (FormatKey(Item, 16).isEmpty()) return QStringLiteral("it has no item code.");
    if (FormatKey(Division, 6).isEmpty()) return QStringLiteral("it has no division.");
    if (!ReadAmountOfItem(Cost))
        return QStringLiteral("its cost \"%1\" is not an amount.").arg(Cost.left(30));
    if (IsOfOtherUnit(Cost, Unit))
        return QStringLiteral("its cost \"%1\" is for another unit.").arg(Cost.left(30));
    return {};
}

QString EstimateLine::At(const QString& place) const {
    const QString item = Item.trimmed().left(30), name = Name.trimmed().left(30);
    return !item.isEmpty()   ? QStringLiteral("%1, item %2").arg(place, item)
           : !name.isEmpty() ? QStringLiteral("%1, %2").arg(place, name)
                             : place;
}

QStringList OfUnknownVendors(const QMap<QString, QStringList>& items) {
    constexpr int named = 3;
    QStringList texts;
    for (const auto& [vendor, theirs] : items.asKeyValueRange())
        texts << QStringLiteral("%1 of vendor %2, who is not on file: %3%4")
                     .arg(QString::number(theirs.size()), vendor,
                          theirs.mid(0, named).join(QStringLiteral("; ")),
                          theirs.size() > named ? QStringLiteral("; …") : QString());
    return texts;
}

PriceImport::Result PriceImport::Run() const {
    bool vendorMissing = false;
    const bool done = RunInTransaction(CompanyDatabase(), POTitle, [&] {
        TextFile file;
        if (QString problem; !file.Open(File, problem))
            Abandon(QStringLiteral("Could not read %1.\n%2").arg(File, problem), POTitle, ExclamationIcon);
        Importer importer(*this);
        Progress progress(QStringLiteral("Importing prices"), file.Size());
        int told = 0;
        try {
            while (file.NextLine()) {
                if (!file.Line().isEmpty()) importer.Take(file);
                for (; told < file.Place(); ++told) progress.Advance();
            }
        } catch (const Abandoned&) {
            vendorMissing = importer.VendorMissing;
            throw;
        }
        if (!importer.Sound) {
            const QString reason = QStringLiteral("%1 is not a transfer file with prices.").arg(File);
            Abandon(importer.Damaged.isEmpty() ? reason : FirstLines(reason, importer.Damaged), POTitle,
                    ExclamationIcon);
        }
        QString text = QStringLiteral("Prices have been successfully imported.");
        const QStringList left = OfUnknownVendors(importer.Unknown) + importer.Damaged;
        if (!left.isEmpty())
            text += QStringLiteral("\n\n") + FirstLines(QStringLiteral("These lines were left out:"), left);
        Say(text);
    });
    return done ? Imported : vendorMissing ? VendorMissing : Failed;
}
