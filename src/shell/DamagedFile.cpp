#include "shell/DamagedFile.h"

#include "shared/Messages.h"
#include "shared/data/Layouts.h"
#include <bit>
#include <sqlite3.h>

namespace {

constexpr int PageSize = 4096;  // of all files of the books
constexpr int FileHead = 100;   // bytes in the first page, before its own
constexpr int DeepestTree = 20; // as for SQLite
constexpr int InnerPage = 5, PageOfRows = 13;
const QString Master = QStringLiteral("the list of tables"), Sequence = QStringLiteral("sqlite_sequence");

// How a value's kind is written: 0 null, 1 to 6 whole numbers, 7 a real one, 8 and 9 the numbers 0 and 1, from 13 on every
// other one a text.
bool IsKind(int kind, const QString& wanted, bool mayBeNull) {
    const bool isWhole = (kind >= 1 && kind <= 6) || kind == 8 || kind == 9, isText = kind >= 13 && kind % 2;
    if (kind == 0) return mayBeNull;
    return wanted == u"INTEGER" ? isWhole
           : wanted == u"REAL"  ? isWhole || kind == 7
           : wanted == u"TEXT"  ? isText
                                : isWhole || kind == 7 || isText;
}

int SizeOf(int kind) {
    constexpr int sizes[] = {0, 1, 2, 3, 4, 6, 8, 8, 0, 0};
    return kind < 10 ? sizes[kind] : (kind - 13) / 2;
}

} // namespace

// A place in a page. What is read beyond the end is 0, and not whole.
class DamagedFile::Bytes {
public:
    explicit Bytes(const QByteArray& all, qint64 at = 0) : all(all), at(at) {}
    bool IsWhole() const { return isWhole; }
    qint64 At() const { return at; }

    QByteArray Take(quint64 count) {
        isWhole = isWhole && at <= all.size() && count <= quint64(all.size() - at);
        if (!isWhole) return {};
        at += qint64(count);
        return all.mid(at - qint64(count), qint64(count));
    }
    bool MeetsLostSector(qint64 count) const { // which reads as zeros or, on a stick, as ones
        static const QByteArray zeros(512, '\0'), ones(512, '\xff');
        for (qint64 sector = at / 512 * 512; sector < at + count; sector += 512)
            if (const QByteArray found = all.mid(sector, 512); found == zeros || found == ones) return true;
        return false;
    }
    qint64 Number(int count) { // the highest byte first
        quint64 number = 0;
        for (const char byte : Take(quint64(count))) number = number << 8 | uchar(byte);
        return qint64(number);
    }
    qint64 ShortNumber() { // in up to nine bytes, of which all but the last have their highest bit set
        quint64 number = 0;
        for (int i = 1; i <= 9; ++i) {
            const auto byte = quint64(Number(1));
            if (i == 9) return qint64(number << 8 | byte);
            number = number << 7 | (byte & 0x7f);
            if (byte < 0x80) break;
        }
        return qint64(number);
    }

private:
    QByteArray all;
    qint64 at;
    bool isWhole = true;
};

DamagedFile::DamagedFile(Database& damaged, Database& present)
    : damaged(damaged), definitions(Database::InMemory(), Database::Create) {
    sqlite3_file* file = damaged.File();
    if (file->pMethods->xFileSize(file, &size) != SQLITE_OK) damaged.Throw(SQLITE_IOERR_FSTAT);
    taken.resize(size_t((size + PageSize - 1) / PageSize) + 1);
    ReadDefinitions(present);
    FindLostLeaves();
    for (Table& table : tables)
        std::sort(table.Leaves.begin(), table.Leaves.end(),
                  [](const Leaf& one, const Leaf& other) { return one.Numbers.After < other.Numbers.After; });
}

// The definitions are also found where nothing leads to them, since the first page may be damaged. Of two for one table
// the first counts.
void DamagedFile::ReadDefinitions(Database& present) {
    const QStringList columns{QStringLiteral("type"), QStringLiteral("name"), QStringLiteral("tbl_name"),
                              QStringLiteral("rootpage"), QStringLiteral("sql")};
    Table& master = tables[Master];
    for (const QString& column : columns)
        master.Columns.append(
            {column, column == u"rootpage" ? QStringLiteral("INTEGER") : QStringLiteral("TEXT")});
    FindLeaves(master, 1, Range());
    const QList<Range> lost = std::exchange(master.Lost, {Range()});
    const qsizetype led = master.Leaves.size();
    FindLostLeaves("CREATE TABLE \"");
    if (master.Leaves.size() == led) master.Lost = lost; // else more may be missing
    for (Leaf& leaf : master.Leaves) leaf.Numbers = Range();

    QMap<QString, QString> own;
    for (const Values& row :
         present.Query(QStringLiteral("SELECT name, sql FROM sqlite_master WHERE type = 'table'")))
        own[row[0].ToText()] = row[1].ToText();
    QMap<QString, qint64> roots;
    bool areKnown = true;
    const QStringList others{QStringLiteral("index"), QStringLiteral("trigger"), QStringLiteral("view")};
    const bool isWhole = Read(Master, columns, [&](const Values& row) {
        const QString name = row[1].ToText();
        if (others.contains(row[0].ToText()) || roots.contains(name)) return;
        if (!own.contains(name)) {
            areKnown = false;
            return;
        }
        roots[name] = row[3].ToInt();
        if (!Define(name, row[4].ToText(), present)) Define(name, own[name], present);
    });
    tables.remove(Master);
    if (!isWhole || !areKnown || roots.isEmpty()) // else an older file hasn't had the others
        for (auto table = own.begin(); table != own.end(); ++table)
            if (!roots.contains(table.key())) Define(table.key(), *table, present);
    taken.assign(taken.size(), false);
    for (auto table = tables.begin(); table != tables.end(); ++table)
        FindLeaves(*table, roots.value(table.key()), Range());
}

// One of this form runs nothing.
bool DamagedFile::Define(const QString& name, const QString& definition, Database& present) {
    if (name == Sequence) {
        tables[name].Columns = {{QStringLiteral("name"), {}}, {QStringLiteral("seq"), {}}};
        return true;
    }
    if (!definition.startsWith(QStringLiteral(R"(CREATE TABLE "%1"()").arg(name))) return false;
    try {
        definitions.Execute(QStringLiteral(R"(DROP TABLE IF EXISTS "%1")").arg(name));
        definitions.Execute(definition);
    } catch (const DatabaseError& problem) {
        qWarning("%s", qPrintable(problem.Text()));
        return false;
    }
    if (HasDamagedName(definitions, present, QStringLiteral("main"), name)) return false;
    QList<Column>& columns = tables[name].Columns;
    const Rows rows = definitions.Query(
        QStringLiteral(R"(SELECT name, type, "notnull", pk, sum(pk > 0) OVER () FROM pragma_table_info(?))"),
        {name});
    for (const Values& row : rows) {
        const bool isNumber = row[3].ToBool() && row[4].ToInt() == 1 && row[1].ToText() == u"INTEGER";
        columns.append({row[0].ToText(), row[1].ToText(), isNumber || !row[2].ToBool(), isNumber});
    }
    return true;
}

// As far as it is there. A disk may have lost it; what is only out of reach is no damage.
QByteArray DamagedFile::ReadPage(qint64 number) {
    const qint64 place = (number - 1) * PageSize;
    QByteArray page(std::clamp<qint64>(size - place, 0, PageSize), '\0');
    sqlite3_file* file = damaged.File();
    if (page.isEmpty() || file->pMethods->xRead(file, page.data(), int(page.size()), place) == SQLITE_OK)
        return page;
    if (number == 1) damaged.Throw(SQLITE_IOERR_READ);
    ReadPage(1);
    return {};
}

// Empty when it isn't there, or belongs to something else.
QByteArray DamagedFile::TakePage(qint64 number) {
    if (number < 1 || number >= qint64(taken.size()) || taken[size_t(number)]) return {};
    taken[size_t(number)] = true;
    return ReadPage(number);
}

void DamagedFile::FindLeaves(Table& table, qint64 number, const Range& all, int depth) {
    Range numbers = all;
    const QByteArray page = TakePage(number);
    Bytes head(page, number == 1 ? FileHead : 0);
    const qint64 kind = head.Number(1);
    const QList<Bytes> cells = CellsOf(page, number);
    const auto isRow = [&](const Bytes& place) { return IsRow(place, table, numbers); };
    if (kind == PageOfRows &&
        (cells.isEmpty() ? depth == 0 : std::any_of(cells.begin(), cells.end(), isRow))) {
        table.Leaves.append({number, all});
        return;
    }
    if (kind != InnerPage || depth == DeepestTree) {
        if (!page.isEmpty()) taken[size_t(number)] = false; // it may be another table's
        table.Lose(numbers);
        return;
    }
    head.Number(7);
    const qint64 lastPage = head.Number(4);
    for (Bytes cell : cells) {
        const qint64 below = cell.Number(4), last = cell.ShortNumber();
        if (!cell.IsWhole() || last <= numbers.After || last > numbers.Last) {
            table.Lose(numbers);
            continue;
        }
        FindLeaves(table, below, {numbers.After, last}, depth + 1);
        numbers.After = last;
    }
    FindLeaves(table, lastPage, numbers, depth + 1);
}

// Pages with rows to which none leads any more belong to the table that lacks such rows. When two do, nobody knows. Deleted
// rows aren't found: they are overwritten (Database::Open).
void DamagedFile::FindLostLeaves(const char* text) {
    for (qint64 number = 2; number < qint64(taken.size()); ++number) {
        if (taken[size_t(number)]) continue;
        const QByteArray page = ReadPage(number);
        if (!page.startsWith(char(PageOfRows)) || !page.contains(text)) continue;
        const QList<Bytes> cells = CellsOf(page, number);
        if (cells.isEmpty()) continue;
        QList<std::pair<Table*, Leaf>> owners;
        for (Table& table : tables)
            for (const Range& lost : std::as_const(table.Lost)) {
                Range numbers = lost;
                if (!IsRow(cells[0], table, numbers)) continue;
                const Range found{numbers.After - 1, lost.Last};
                if (!std::all_of(cells.begin() + 1, cells.end(),
                                 [&](const Bytes& place) { return IsRow(place, table, numbers); }))
                    continue;
                owners.append({&table, {number, found}});
                break;
            }
        if (owners.isEmpty()) // another page may stand in the place of the table's first one
            for (Table& table : tables)
                if (Range all; IsRow(cells[0], table, all)) table.Lose({0, 0});
        if (owners.size() != 1) continue;
        owners[0].first->Leaves.append(owners[0].second);
        taken[size_t(number)] = true;
    }
}

QList<DamagedFile::Bytes> DamagedFile::CellsOf(const QByteArray& page, qint64 number) {
    Bytes head(page, number == 1 ? FileHead : 0);
    const qint64 kind = head.Number(1);
    head.Number(2);
    const qint64 count = head.Number(2);
    head.Number(kind == InnerPage ? 7 : 3);
    QList<Bytes> cells;
    for (qint64 i = 0; i < count && head.IsWhole(); ++i) {
        const qint64 place = head.Number(2);
        cells.append(Bytes(page, head.IsWhole() ? place : page.size()));
    }
    return cells;
}

// The numbers grow from row to row.
DamagedFile::Cell DamagedFile::ReadCell(Bytes& place, const Table& table, Range& numbers) {
    Cell cell;
    cell.Size = quint64(place.ShortNumber());
    cell.Number = place.ShortNumber();
    if (cell.Number <= numbers.After || cell.Number > numbers.Last) return cell;
    Bytes head = place;
    const qint64 length = head.ShortNumber(), end = place.At() + std::clamp<qint64>(length, 0, 65536);
    auto size = quint64(length);
    QList<int> kinds;
    for (const Column& column : table.Columns) {
        const qint64 kind = head.ShortNumber();
        if (!head.IsWhole() || head.At() > end || kind < 0 || kind > std::numeric_limits<int>::max() ||
            !IsKind(int(kind), column.Kind, column.MayBeNull))
            return cell;
        kinds << int(kind);
        size += quint64(SizeOf(int(kind)));
    }
    if (head.At() != end || size != cell.Size) return cell;
    numbers.After = cell.Number;
    cell.Kinds = kinds;
    return cell;
}

bool DamagedFile::IsRow(Bytes place, const Table& table, Range& numbers) {
    return !ReadCell(place, table, numbers).Kinds.isEmpty();
}

// Empty when it isn't whole. What finds no room in the page goes on in others, each of which names the next.
Values DamagedFile::ReadRow(Bytes place, const Table& table, Range& numbers) {
    const Cell cell = ReadCell(place, table, numbers);
    if (cell.Kinds.isEmpty() || cell.Size > quint64(size)) return {};
    constexpr int most = PageSize - 35, least = (PageSize - 12) * 32 / 255 - 23;
    const auto all = qint64(cell.Size), fitting = least + (all - least) % (PageSize - 4);
    const qint64 here = all <= most ? all : fitting <= most ? fitting : least;
    if (place.MeetsLostSector(here)) return {};
    QByteArray content = place.Take(quint64(here));
    if (here < all) {
        qint64 next = place.Number(4);
        while (place.IsWhole() && content.size() < all) {
            Bytes page(TakePage(next));
            next = page.Number(4);
            content += page.Take(quint64(std::min<qint64>(all - content.size(), PageSize - 4)));
            if (!page.IsWhole()) return {};
        }
        if (next != 0) return {};
    }
    if (!place.IsWhole()) return {};
    Bytes values(content);
    values.Take(quint64(Bytes(content).ShortNumber()));
    Values row;
    for (int i = 0; i < cell.Kinds.size(); ++i) {
        const int kind = cell.Kinds[i], length = SizeOf(kind);
        if (kind >= 13) {
            const QByteArray text = values.Take(quint64(length));
            if (text.contains('\0') || !text.isValidUtf8()) return {};
            row << Value(QString::fromUtf8(text));
        } else if (kind == 0) {
            row << (table.Columns[i].IsNumber ? Value(cell.Number) : Value());
        } else if (kind == 7) {
            row << Value(std::bit_cast<double>(values.Number(length)));
        } else if (kind >= 8) {
            row << Value(qint64(kind - 8));
        } else {
            const int unused = 64 - 8 * length; // the highest bit is the sign
            row << Value(qint64(quint64(values.Number(length)) << unused) >> unused);
        }
    }
    return row;
}

bool DamagedFile::Read(const QString& name, const QStringList& columns,
                       const std::function<void(const Values& row)>& take) {
    Table& table = tables[name];
    QList<int> places;
    for (int i = 0; i < table.Columns.size(); ++i) places << int(columns.indexOf(table.Columns[i].Name));
    bool isWhole = table.Lost.isEmpty();
    Progress progress(QStringLiteral("Reading %1").arg(name), int(table.Leaves.size()));
    for (const Leaf& leaf : std::as_const(table.Leaves)) {
        progress.Advance();
        Range numbers = leaf.Numbers;
        const auto takeRow = [&](const Bytes& place) {
            const Values all = ReadRow(place, table, numbers);
            isWhole = isWhole && !all.isEmpty();
            if (all.isEmpty()) return;
            Values row(columns.size());
            for (int i = 0; i < all.size(); ++i)
                if (places[i] >= 0) row[places[i]] = all[i];
            take(row);
        };
        const QByteArray page = ReadPage(leaf.Page);
        const QList<Bytes> cells = CellsOf(page, leaf.Page);
        for (const Bytes& place : cells) takeRow(place);
        // A damaged page may tell of fewer rows than it has: those that go on after them are its own, too.
        const int head = leaf.Page == 1 ? FileHead : 0;
        const qint64 begin = Bytes(page, head + 5).Number(2);
        Bytes further(page, head + 8 + 2 * cells.size());
        for (qint64 at = further.Number(2); at >= begin; at = further.Number(2)) {
            Range next = numbers;
            if (!IsRow(Bytes(page, at), table, next)) break;
            takeRow(Bytes(page, at));
        }
    }
    return isWhole;
}
