#include "po/PriceImport.h"

#include "ap/clsAPVendor.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCJob.h"
#include "po/Catalog.h"
#include "po/POMessages.h"
#include "po/clsPOCatalog.h"
#include "shared/values/RangeList.h"
#include <QFile>
#include <QStringDecoder>
#include <QTextStream>

namespace {

constexpr int FieldCount = 15;
constexpr qint64 LongestLine = 64 * 1024;

QString Decoded(const QByteArray& line) {
    QStringDecoder decoder(QStringDecoder::Utf8);
    const QString text = decoder(line);
    return decoder.hasError() ? QString::fromLatin1(line) : text;
}

// Writes the lines of one file; lives within its transaction.
class Importer {
public:
    explicit Importer(const PriceImport& choices) : choices(choices), jobNumber(FormatKey(choices.Job, 6)) {}

    bool VendorMissing = false;
    int Sound = 0, Damaged = 0; // lines
    QMap<QString, int> Unknown; // vendors, and their lines

    void Take(const QString& line) {
        const std::optional<EstimateLine> read = EstimateFields(line);
        if (!read) {
            ++Damaged;
            return;
        }
        fields = *read;
        ++Sound;
        vendor = FormatKey(fields.Vendor, 6);
        const bool hasVendor = !vendor.isEmpty();
        if (!hasVendor) vendor = QStringLiteral("BLANK");
        if (!IsVendor()) {
            if (hasVendor) {
                if (IsChosen()) ++Unknown[vendor.trimmed()];
                return;
            }
            VendorMissing = true;
            Abandon(QStringLiteral("Current line has no vendor and cannot be processed. Must create 'BLANK' "
                                   "vendor and try again."),
                    POTitle, StopIcon);
        }
        if (!IsChosen()) return;
        division = FormatKey(fields.Division, 6);
        item = FormatKey(fields.Item, 16);
        const QString& amount = fields.Cost;
        if (division.isEmpty() || item.isEmpty() || !IsAmount(amount)) {
            --Sound;
            ++Damaged;
            return;
        }
        cost = AtoC(amount);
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
        catalog.Class = fields.Class.toUpper();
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
        if (price.PricingUnit().compare(unit, Qt::CaseInsensitive) == 0 && price.PricingUnitCost()) {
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

bool IsAmount(const QString& text) {
    const bool hasDigit = std::any_of(text.begin(), text.end(), [](QChar c) { return c.isDigit(); });
    return text.trimmed().isEmpty() || (hasDigit && IsWithinAmounts(text));
}

std::optional<EstimateLine> EstimateFields(const QString& line) {
    if (line.contains(QChar())) return {}; // not a text
    QStringList fields;
    for (qsizetype at = 0; fields.size() < FieldCount;) {
        const bool isText = at < line.size() && line[at] == u'"', isLast = fields.size() == FieldCount - 1;
        const QString end = isText ? QStringLiteral("\",") : QStringLiteral(",");
        qsizetype to = isLast ? line.size() : line.indexOf(end, at + isText);
        if (to < 0) return {};
        const qsizetype next = to + end.size();
        if (isLast && isText && to > at + 1 && line.endsWith(u'"')) --to;
        fields << line.mid(at + isText, to - at - isText);
        at = next;
    }
    return EstimateLine{fields[3], fields[4], fields[5],  fields[6], fields[7],
                        fields[8], fields[9], fields[10], fields[13]};
}

PriceImport::Result PriceImport::Run() const {
    bool vendorMissing = false;
    const bool done = RunInTransaction(CompanyDatabase(), POTitle, [&] {
        QFile file(File);
        if (!file.open(QIODevice::ReadOnly))
            Abandon(QStringLiteral("Could not read %1.\n%2").arg(File, file.errorString()), POTitle,
                    ExclamationIcon);
        const auto encoding = QStringConverter::encodingForData(file.peek(4), u'"');
        QTextStream lines(&file);
        lines.setEncoding(encoding.value_or(QStringConverter::Latin1));
        Importer importer(*this);
        Progress progress(QStringLiteral("Importing prices"), int(file.size() / 1024));
        qint64 told = 0;
        try {
            while (!lines.atEnd()) {
                QString line = lines.readLine(LongestLine);
                if (!encoding) line = Decoded(line.toLatin1());
                while (!line.isEmpty() && line.back() <= u' ') line.chop(1); // an old end of file too
                if (!line.isEmpty()) importer.Take(line);
                for (; told < file.pos() / 1024; ++told) progress.Advance();
            }
        } catch (const Abandoned&) {
            vendorMissing = importer.VendorMissing;
            throw;
        }
        if (!importer.Sound) {
            AppMsgBox(QStringLiteral("%1 is no transfer file with prices.").arg(File), ExclamationIcon,
                      POTitle);
            throw Abandoned{};
        }
        QString text = QStringLiteral("Prices have been successfully imported.");
        QStringList left;
        for (const auto& [vendor, count] : importer.Unknown.asKeyValueRange())
            left << QStringLiteral("%1 of vendor %2, who is not on file").arg(count).arg(vendor);
        if (importer.Damaged) left << QStringLiteral("%1 damaged or incomplete").arg(importer.Damaged);
        if (!left.isEmpty())
            text += QStringLiteral("\n\n") + FirstLines(QStringLiteral("These lines were left out:"), left);
        Say(text);
    });
    return done ? Imported : vendorMissing ? VendorMissing : Failed;
}
