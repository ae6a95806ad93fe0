#include "exchange/Estimates.h"

#include "ap/clsAPVendor.h"
#include "exchange/XmlFile.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCJob.h"
#include "po/PriceImport.h"
#include "shared/Messages.h"
#include "shared/workbook/Workbook.h"
#include <QFileInfo>
#include <algorithm>

namespace {

// The fields of a budget file come one after another, whatever lines they stand on.
class FieldReader {
public:
    explicit FieldReader(const QStringList& lines) : text(lines.join(u'\n')) {}

    struct Problem {};
    bool AtEnd() {
        while (place < text.size() && text[place].isSpace()) ++place;
        return place >= text.size();
    }
    QString Next() {
        if (place > text.size()) throw Problem{};
        while (place < text.size() && (text[place] == u' ' || text[place] == u'\t')) ++place;
        QString field;
        if (place < text.size() && text[place] == u'"') {
            const auto end = text.indexOf(u'"', place + 1);
            if (end < 0) throw Problem{};
            field = text.mid(place + 1, end - place - 1);
            place = end + 1;
            while (place < text.size() && text[place] != u',' && text[place] != u'\n')
                if (!text[place++].isSpace()) throw Problem{};
        } else {
            const auto start = place;
            while (place < text.size() && text[place] != u',' && text[place] != u'\n') ++place;
            field = text.mid(start, place - start).trimmed();
        }
        ++place; // the comma or the line's end
        return field;
    }
    double Number() {
        const std::optional<double> number = NumberIn(Next());
        if (!number) throw Problem{};
        return *number;
    }
    // None for other text. No number of such a file is larger than an amount may be.
    static std::optional<double> NumberIn(const QString& text) {
        bool isNumber = false;
        const double number = text.toDouble(&isNumber);
        if (!isNumber) return {};
        if (!(std::abs(number) <= 999999999.99)) throw Problem{};
        return number;
    }

private:
    QString text;
    qsizetype place = 0;
};

// None when it is damaged
std::optional<OrderItem> Converted(const EstimateLine& line) {
    OrderItem made;
    made.Vendor = FormatKey(line.Vendor, 6);
    made.Category = FormatKey(line.Category, 6);
    made.Class = line.Class.trimmed().toUpper().left(1);
    made.Item = FormatKey(line.Item, 16);
    made.Name = line.Name;
    made.Unit = line.Unit.trimmed().isEmpty() ? QStringLiteral("EA") : line.Unit;
    made.Division = FormatKey(line.Division, 6);
    if (made.Division.isEmpty() || made.Item.isEmpty() || !made.SetCost(line.Quantity, line.Cost)) return {};
    return made;
}

// The groups as their numbers first occur
QList<QList<GroupedItem>> Groups(const QList<GroupedItem>& items) {
    QList<QList<GroupedItem>> groups;
    for (const GroupedItem& item : items) {
        const auto same = std::find_if(groups.begin(), groups.end(),
                                       [&](const auto& group) { return group.first().Group == item.Group; });
        if (same == groups.end())
            groups.append(QList<GroupedItem>{item});
        else
            same->append(item);
    }
    return groups;
}

} // namespace

std::optional<EstimatedJob> EstimatedJob::Read(const QString& file, QString& problem) {
    const std::optional<QStringList> lines = ReadLines(file, problem);
    if (!lines) return {};
    FieldReader fields(*lines);
    EstimatedJob job;
    try {
        job.Job = fields.Next();
        const QString second = fields.Next(), kind = fields.Next();
        if (job.Job.isEmpty() || second.isEmpty() || kind.toInt() == 0) {
            problem =
                file + QStringLiteral(" does not contain the information required for an estimating import.");
            return {};
        }
        job.Name = fields.Next();
        const QString contract = fields.Next();
        if (contract.isEmpty()) {
            job.Layout = Quillmark;
            job.Contract = Money(fields.Number());
            fields.Next();
        } else if (const std::optional<double> amount = FieldReader::NumberIn(contract)) {
            job.Layout = Other;
            job.Contract = Money(*amount);
            fields.Next();
        }
        const auto category = [&job](const QString& code) -> Category& {
            for (Category& known : job.Categories)
                if (known.Code == code) return known;
            return job.Categories.emplace_back(Category{code, {}, {}});
        };
        while (!fields.AtEnd()) {
            fields.Next(); // the job again
            const QString code = FormatKey(fields.Next(), 6);
            const int record = int(fields.Number());
            if (record == 2) {
                const QString name = fields.Next();
                for (int i = 0; i < (job.Layout == Quillmark ? 3 : 2); ++i) fields.Next();
                if (code.isEmpty()) continue;
                if (Category& named = category(code); named.Name.isEmpty()) named.Name = name.trimmed();
            } else if (record == 3) {
                for (int i = 0; i < 2; ++i) fields.Next();
                const Money budget(fields.Number(), 4);
                fields.Next();
                if (!code.isEmpty() && code.trimmed() != u"0") category(code).Budget += budget;
            }
        }
        for (Category& summed : job.Categories) summed.Budget = summed.Budget.Rounded();
    } catch (const FieldReader::Problem&) {
        problem = file +
                  QStringLiteral(" is not a correctly formatted estimating export file.  The file import was "
                                 "unsuccessful.");
        return {};
    }
    return job;
}

Money EstimatedJob::TotalBudget() const {
    Money total;
    for (const Category& category : Categories) total += category.Budget;
    return total;
}

bool EstimatedJob::Transfer(const QString& number, bool replace) const {
    const QString title = QStringLiteral("Transfer from Estimating");
    return RunInTransaction(CompanyDatabase(), title, [&] {
        clsJCJob job;
        if (!job.Read("=", number)) {
            job.AddNew();
            job.Job = number;
            job.Name = "unknown job";
        }
        if (!Name.trimmed().isEmpty()) job.Name = Name;
        if (Contract) job.ContractAmount = Contract;
        job.Save();
        clsJCCategory category;
        for (const Category& estimated : Categories) {
            if (!category.Read("=", number, estimated.Code)) {
                category.AddNew();
                category.Job = number;
                category.Category = estimated.Code;
                category.Project = job.Project;
                category.Name =
                    estimated.Name.isEmpty() ? QStringLiteral("unknown category") : estimated.Name;
            } else if (replace) {
                category.Budget = Money();
            }
            const Money budget = category.Budget() + estimated.Budget;
            category.Budget = budget;
            if (category.Budget() != budget)
                Abandon(QStringLiteral("The budget of category %1 would be larger than an amount may be.  "
                                       "Nothing was transferred.")
                            .arg(estimated.Code.trimmed()),
                        title, ExclamationIcon);
            category.Save();
        }
    });
}

std::optional<EstimatedItems> EstimatedItems::Read(const QString& file, QString& problem) {
    EstimatedItems read;
    const auto take = [&read](const std::optional<OrderItem>& item) {
        if (item)
            read.Items << *item;
        else
            ++read.Damaged;
    };
    const QString kind = QFileInfo(file).suffix().toLower();
    if (kind == u"xml") {
        const std::optional<XmlElement> root = ReadXml(file, problem);
        if (!root) return {};
        for (const XmlElement& group : root->Children)
            for (const XmlElement& item : group.Children)
                take(Converted({item.Value("Vendor"), item.Value("Category"), item.Value("Class"),
                                item.Value("Item"), item.Value("Name"), item.Value("Quantity"),
                                item.Value("Unit"), item.Value("UnitCost"), item.Value("Division")}));
    } else if (kind == u"xls" || kind == u"xlsx") {
        Workbook book;
        if (!book.Open(file)) {
            problem = book.Problem();
            return {};
        }
        const auto cell = [&book](int row, int column) { return book.Cell(1, row, column); };
        int row = 2;
        for (; book.Sheets() > 0 && !cell(row, 1).isEmpty(); ++row)
            take(Converted({cell(row, 8), cell(row, 7), cell(row, 6), cell(row, 1), cell(row, 2),
                            cell(row, 3), cell(row, 4), cell(row, 5), cell(row, 9)}));
        for (; book.Sheets() > 0 && row <= book.Rows(1); ++row) read.BelowGap += !cell(row, 1).isEmpty();
    } else {
        const std::optional<QStringList> lines = ReadLines(file, problem);
        if (!lines) return {};
        for (const QString& line : *lines) {
            if (line.trimmed().isEmpty()) continue;
            if (const std::optional<EstimateLine> fields = EstimateFields(line))
                take(Converted(*fields));
            else
                ++read.Damaged;
        }
    }
    return read;
}

void ProposeGroups(QList<GroupedItem>& items) {
    const auto key = [](const GroupedItem& item) {
        return QStringList{item.Item.Class, item.Vendor, item.Item.Category}.join(u'.').toUpper();
    };
    std::vector<GroupedItem*> sorted;
    for (GroupedItem& item : items) sorted.push_back(&item);
    std::stable_sort(sorted.begin(), sorted.end(), [&](auto* a, auto* b) { return key(*a) < key(*b); });
    int group = 0;
    for (size_t i = 0; i < sorted.size(); ++i)
        sorted[i]->Group = i > 0 && key(*sorted[i]) == key(*sorted[i - 1]) ? group : ++group;
}

QString GroupProblem(const QList<GroupedItem>& items) {
    QMap<int, QString> vendors;
    for (const GroupedItem& item : items) {
        const auto known = vendors.constFind(item.Group);
        if (known == vendors.constEnd()) {
            if (item.Vendor.trimmed().isEmpty())
                return QStringLiteral("PO# %1 has no vendor.").arg(item.Group);
            if (!clsAPVendor().Read("=", item.Vendor))
                return QStringLiteral("Vendor %1 of PO# %2 is not on file.")
                    .arg(item.Vendor.trimmed())
                    .arg(item.Group);
            vendors.insert(item.Group, item.Vendor);
        } else if (*known != item.Vendor) {
            return QStringLiteral("PO# %1 contains multiple vendors.").arg(item.Group);
        }
    }
    return {};
}

QList<NewOrder> OrdersOf(NewOrder order, const QList<GroupedItem>& items,
                         const std::function<QString(const OrderItem&)>& describe) {
    QList<NewOrder> orders;
    for (const QList<GroupedItem>& group : Groups(items)) {
        order.Vendor = group.first().Vendor;
        order.Items.clear();
        for (const GroupedItem& item : group) order.Items << item.Item;
        order.Description = describe(order.Items.first());
        orders << order;
    }
    return orders;
}
