/*
 * Reads the export files of estimating programs and turns them into job budgets or purchase
 * orders. For budgets, RecordReader splits the text into records and throws a Problem at the first
 * bad one; EstimatedJob::Read() sums them by category and Transfer() writes them to the books in
 * one transaction. For items, EstimatedItems::Read() brings three kinds of file to one form and
 * sets aside lines it can't use. ProposeGroups() numbers the items, GroupProblem() checks the
 * grouping, and OrdersOf() makes an order of each group.
 */
#include "exchange/Estimates.h"

#include "ap/clsAPVendor.h"
#include "exchange/XmlFile.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCJob.h"
#include "po/PriceImport.h"
#include "shared/Messages.h"
#include "shared/TextFile.h"
#include "shared/workbook/Workbook.h"
#include <QFileInfo>
#include <algorithm>

namespace {

// The records of a budget file, each with the fields of its kind, whatever lines they stand on. All begin with the
// job: where another field comes in its place, the record before had too many or too few.
class RecordReader {
public:
    explicit RecordReader(TextFile& file) : file(file) {}

    struct Problem {
        int Line;
        QString Reason;
    };
    // Goes to the next one and reads its job; false at the end.
    bool Next() {
        // An unclosed text that was the last field of its record is let pass here; Field() refuses
        // it when more fields were to follow.
        isOpen = false;
        while (!HasMore())
            if (!NextLine()) return false;
        const bool isWithinLine = place > 0;
        const int before = begin, former = std::exchange(start, file.LineNumber());
        begin = isWithinLine ? former : start;
        own = Code();
        if (job.isEmpty()) job = own;
        if (isWithinLine && IsOfOtherJob()) RefuseFields(before);
        return true;
    }
    const QString& Job() const { return job; } // of the first record
    bool IsOfOtherJob() const { return FormatKey(own, 6) != FormatKey(job, 6); }
    bool HasMore() const { // on this line
        return isOpen || !QStringView(line).mid(std::min(place, line.size())).trimmed().isEmpty();
    }
    QString Field() {
        // A place just at the line's end still gives one empty field, as after a final comma. Only
        // beyond it does the record go on in the next line, and a file that ends there is refused.
        if (isOpen || (place > line.size() && !NextLine())) RefuseFields(begin);
        const TextField field = NextField(line, place);
        isOpen = field.IsOpen;
        return field.Text;
    }
    QString Code() { // holds no quotes, unless one or a comma is missing
        const QString code = Field();
        if (code.contains(u'"')) RefuseFields(begin);
        return code;
    }
    void Skip(int fields) {
        while (fields-- > 0) Field();
    }
    double Kind() {
        bool isNumber = false;
        const double kind = Field().toDouble(&isNumber);
        if (!isNumber) RefuseFields(begin);
        return kind;
    }
    double Amount() {
        const QString text = Field();
        const std::optional<double> amount = ReadAmount(text);
        // Comes before the amount is judged: without its quotes 1,234.50 is split at the comma,
        // and its first part, 1, would pass as an amount.
        RefuseIfCut(text);
        if (!amount) Refuse(QStringLiteral("\"%1\" is not an amount.").arg(text.left(30)));
        return *amount;
    }
    void RefuseIfCut(const QString& amount) const { // one more field is to follow
        if (IsCutAmount(amount, line, place, 1)) RefuseFields(begin);
    }
    // A quote seems to be missing here, should a later record not have its fields.
    void Doubt() { doubtful = start; }
    [[noreturn]] void Refuse(const QString& reason) const { throw Problem{begin, reason}; }

private:
    [[noreturn]] void RefuseFields(int recordLine) const {
        // Zero stands for no doubt. Otherwise the doubtful line is named, as a quote missing there
        // can shift fields that are found wrong only later.
        throw Problem{
            doubtful ? doubtful : recordLine,
            QStringLiteral("It has too many or too few fields.  Check the quotation marks in this line.")};
    }
    bool NextLine() {
        if (!file.NextLine()) return false;
        line = file.Line();
        place = 0;
        return true;
    }

    TextFile& file;
    QString line, job, own; // the record's own job
    qsizetype place = 0;
    int start = 1;       // the record's line
    int begin = 1;       // the one to look at: within a line, the record before may have taken too much
    int doubtful = 0;    // a line
    bool isOpen = false; // a text without its end has taken the rest of the line
};

// The groups as their numbers first occur
QList<QList<GroupedItem>> Groups(const QList<GroupedItem>& items) {
    // A list searched from its start keeps the order of first occurrence, which a map by number
    // would lose: numbers 3, 1, 3 give group 3 with two items, then group 1. No group is empty, so
    // first() is valid.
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
    TextFile text;
    if (!text.Open(file, problem)) return {};
    RecordReader record(text);
    EstimatedJob job;
    // Holds positions, as a reference into Categories may not outlive the next emplaceBack(). For
    // the same reason what category() returns is to be used before it is called again.
    QHash<QString, qsizetype> places; // of the categories
    const auto category = [&](const QString& code) -> Category& {
        const auto known = places.constFind(code);
        if (known != places.constEnd()) return job.Categories[*known];
        places.insert(code, job.Categories.size());
        return job.Categories.emplaceBack(Category{code, {}, {}});
    };
    try {
        // The conditions read the file as they go, so their order is that of the fields: job, a
        // code, then a number other than 0.
        if (!record.Next() || record.Job().isEmpty() || record.Code().isEmpty() ||
            record.Field().toInt() == 0) {
            problem =
                file + QStringLiteral(" does not contain the information required for an estimating import.");
            return {};
        }
        job.Job = record.Job();
        job.Name = record.Field();
        // Without its end it hides the empty field by which the layout is known.
        if (job.Name.contains(QStringLiteral(",\""))) record.Doubt();
        // Shortened after the search above, which could otherwise miss a mark beyond the cut.
        job.Name.truncate(LongestName);
        const QString contract = record.Field().trimmed();
        // Both layouts hold job, code, kind and name, then differ: an empty field, the amount and
        // one more, or just the amount and one more. So after the kind a job record has four
        // fields or three, which the Skip() calls below count on.
        if (contract.isEmpty()) {
            job.Layout = Quillmark;
            job.Contract = Money(record.Amount());
            record.Skip(1);
        } else if (const std::optional<double> amount = ReadAmount(contract)) {
            record.RefuseIfCut(contract);
            job.Layout = Other;
            job.Contract = Money(*amount);
            record.Skip(1);
        } else if (record.HasMore()) {
            // A text in this place passes when it ends the line. The layout then stays Unknown,
            // and its fields are counted as for Other.
            record.Refuse(
                QStringLiteral("The contract amount \"%1\" is not an amount.").arg(contract.left(30)));
        }
        while (record.Next()) {
            const QString code = FormatKey(record.Code(), 6);
            const double kind = record.Kind();
            // No fields are read for a kind other than 1, 2 and 3: its record passes if the line
            // ends there, else the next field is taken for a job.
            if (kind == 2) {
                const QString name = record.Field();
                record.Skip(job.Layout == Quillmark ? 3 : 2);
                if (code.isEmpty()) continue;
                if (Category& named = category(code); named.Name.isEmpty()) named.Name = name.trimmed();
            } else if (kind == 3) {
                record.Skip(2);
                // Four decimals are kept until all are summed: three budgets of 10.004 give
                // 30.012, while rounding each to cents first would give 30.00.
                const Money budget(record.Amount(), 4);
                record.Skip(1);
                if (!code.isEmpty() && code.trimmed() != u"0") category(code).Budget += budget;
            } else if (kind == 1) { // the job record again
                if (record.IsOfOtherJob())
                    record.Refuse(
                        QStringLiteral("Another job begins here.  Please export each job to its own file."));
                if (record.HasMore()) record.Skip(job.Layout == Quillmark ? 4 : 3);
            }
        }
        for (Category& summed : job.Categories) summed.Budget = summed.Budget.Rounded();
    } catch (const RecordReader::Problem& found) {
        problem =
            QStringLiteral("%1 is not a correctly formatted estimating export file.  The file import was "
                           "unsuccessful.\n\nLine %2: %3")
                .arg(file, QString::number(found.Line), found.Reason);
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
                // Only categories of the estimate are cleared; others on file keep their budgets.
                // With 500 on file and 200 estimated the new budget is 200, without replace 700.
                category.Budget = Money();
            }
            const Money budget = category.Budget() + estimated.Budget;
            category.Budget = budget;
            // The budget is read back because the field may not hold so large a sum; Abandon()
            // then ends the transaction, so the categories saved before it are not kept either.
            if (category.Budget() != budget)
                Abandon(QStringLiteral("The budget of category %1 is too large.  Nothing was transferred.")
                            .arg(estimated.Code.trimmed()),
                        title, ExclamationIcon);
            category.Save();
        }
    });
}

std::optional<EstimatedItems> EstimatedItems::Read(const QString& file, QString& problem) {
    EstimatedItems read;
    // Makes an item of one line, whatever file it came from. The first reason found decides, one
    // handed in before all others, and sends the line to LeftOut instead of Items.
    const auto take = [&read](const char* kind, int place, const EstimateLine& line, QString reason = {}) {
        OrderItem made;
        made.Source = line.At(QStringLiteral("%1 %2").arg(QLatin1String(kind)).arg(place));
        made.Vendor = FormatKey(line.Vendor, 6);
        made.Category = FormatKey(line.Category, 6);
        made.Class = FormatKey(line.Class, 1);
        made.Item = FormatKey(line.Item, 16);
        made.Name = line.Name.left(LongestName);
        made.Unit = line.Unit.trimmed().isEmpty() ? QStringLiteral("EA") : line.Unit;
        made.Division = FormatKey(line.Division, 6);
        if (reason.isEmpty()) reason = line.Problem();
        if (reason.isEmpty() && IsOfOtherUnit(line.Quantity, made.Unit))
            reason = QStringLiteral("its quantity \"%1\" is in another unit.").arg(line.Quantity.left(30));
        // SetCost() doesn't say why it fails, so the quantity is read again: if that works, the
        // total is taken to be the cause.
        if (reason.isEmpty() && !made.SetCost(line.Quantity, line.Cost))
            reason = ReadAmountOfItem(line.Quantity)
                         ? QStringLiteral("its total is too large.")
                         : QStringLiteral("its quantity \"%1\" is not a number.").arg(line.Quantity.left(30));
        if (reason.isEmpty())
            read.Items << made;
        else
            read.LeftOut << made.Source + QStringLiteral(": ") + reason;
    };
    const QString kind = QFileInfo(file).suffix().toLower();
    if (kind == u"xml") {
        const std::optional<XmlElement> root = ReadXml(file, problem);
        if (!root) return {};
        for (const XmlElement& group : root->Children)
            for (const XmlElement& item : group.Children)
                take("Line", item.Line,
                     {item.Value("Vendor"), item.Value("Category"), item.Value("Class"), item.Value("Item"),
                      item.Value("Name"), item.Value("Quantity"), item.Value("Unit"), item.Value("UnitCost"),
                      item.Value("Division")});
    } else if (kind == u"xls" || kind == u"xlsx") {
        Workbook book;
        if (!book.Open(file)) {
            problem = book.Problem();
            return {};
        }
        const auto cell = [&book](int row, int column) { return book.Cell(1, row, column); };
        int row = 2;
        for (; book.Sheets() > 0 && !cell(row, 1).isEmpty(); ++row) {
            QString error;
            for (int column = 1; column <= 9 && error.isEmpty(); ++column)
                if (Workbook::IsError(cell(row, column)))
                    error = QStringLiteral("its cell %1 shows \"%2\".")
                                .arg(CellCode{row, column}.Text(), cell(row, column));
            // The cells are put in the order in which EstimateLine takes its values, the same as
            // for XML: vendor from column 8, item from column 1.
            take("Row", row,
                 {cell(row, 8), cell(row, 7), cell(row, 6), cell(row, 1), cell(row, 2), cell(row, 3),
                  cell(row, 4), cell(row, 5), cell(row, 9)},
                 error);
        }
        // Filled rows after the gap are reported, not imported: if row 11 is empty and rows 14 and
        // 15 have items, 2 rows below row 11 are named.
        int belowGap = 0;
        for (int below = row; book.Sheets() > 0 && below <= book.Rows(1); ++below)
            belowGap += !cell(below, 1).isEmpty();
        if (belowGap)
            read.LeftOut << QStringLiteral("%1 rows below row %2, which has no item").arg(belowGap).arg(row);
    } else {
        TextFile text;
        if (!text.Open(file, problem)) return {};
        while (text.NextLine())
            if (!text.Line().isEmpty()) take("Line", text.LineNumber(), EstimateLine::Read(text.Line()));
    }
    return read;
}

void ProposeGroups(QList<GroupedItem>& items) {
    const auto key = [](const GroupedItem& item) {
        return QStringList{item.Item.Class, item.Vendor, item.Item.Category}.join(u'.').toUpper();
    };
    // Pointers are sorted instead of the items, so the list keeps its order while equal keys come
    // to stand together. Items with keys B, A, B get the numbers 2, 1, 2.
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
        // The copy given serves for all groups: vendor, items and description are replaced each
        // time, the rest is carried over.
        order.Vendor = group.first().Vendor;
        order.Items.clear();
        for (const GroupedItem& item : group) order.Items << item.Item;
        order.Description = describe(order.Items.first());
        orders << order;
    }
    return orders;
}
