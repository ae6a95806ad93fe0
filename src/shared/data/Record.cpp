#include "shared/data/Record.h"

#include "shared/Messages.h"
#include <QFileInfo>
#include <QScopedValueRollback>
#include <QVarLengthArray>
#include <map>
#include <sqlite3.h>
#include <typeindex>

namespace {

const QList<QByteArray> SeekOperations{"=", ">", ">=", "<", "<="};

QByteArray Quoted(const QByteArray& name) {
    return '"' + name + '"';
}

} // namespace

const QList<QByteArray>& NumberedNames(const char* name, int count) {
    static std::map<std::pair<QByteArray, int>, QList<QByteArray>> lists;
    QList<QByteArray>& names = lists[{name, count}];
    if (names.isEmpty())
        for (int i = 1; i <= count; ++i) names.append(QByteArray(name) + ' ' + QByteArray::number(i));
    return names;
}

// What all records of one class share: the layout and the statements made from it.
struct TableInfo {
    TableLayout Layout;
    QList<QList<int>> IndexFields;    // field numbers of each index
    QList<bool> MayBeBlank;           // indexes with a date, which is NULL when it is blank
    QByteArray Table, Select, Insert; // what follows "INSERT"
    QByteArray KeyIs;                 // "Job"=? AND "Category"=?
    QList<bool> Total;                // for each field whether postings add to it
    int Automatic = -1;               // the field that the database numbers

    // Rows of the index at or beyond the leading keys, nearest first.
    const QByteArray& Seek(int index, const QByteArray& operation, int keys) const;

private:
    mutable std::map<std::tuple<int, QByteArray, int>, QByteArray> seeks;
};

const QByteArray& TableInfo::Seek(int index, const QByteArray& operation, int keys) const {
    QByteArray& sql = seeks[{index, operation, keys}];
    if (!sql.isEmpty()) return sql;
    const bool backward = operation.startsWith('<');
    QByteArray columns, marks, order;
    const TableLayout::Names& names = Layout.Indexes[index].Columns;
    for (int i = 0; i < names.size(); ++i) {
        if (i < keys) {
            columns += (i ? "," : "") + Quoted(names[i]);
            marks += i ? ",?" : "?";
        }
        order += (i ? "," : "") + Quoted(names[i]) + (backward ? " DESC" : "");
    }
    if (!Layout.Indexes[index].Unique) order += backward ? ",rowid DESC" : ",rowid";
    sql = Select;
    if (keys > 0) {
        // "(a) > (?)" would pass over the group that leading keys stand for.
        const bool partial = keys < names.size();
        const QByteArray comparison = partial && operation == ">" ? QByteArray(">=") : operation;
        sql += " WHERE (" + columns + ")" + comparison + "(" + marks + ")";
    }
    sql += " ORDER BY " + order + " LIMIT 1";
    return sql;
}

// What a save changes in memory.
struct Record::BeforeSave {
    struct Mark {
        bool Changed, Added;
    };

    explicit BeforeSave(const Record& record) : Row(record.row), Position(record.position) {
        for (const FieldBase* field : record.fields) Marks.append({field->changed, field->added});
        if (const QList<int>& key = record.Info().IndexFields[0]; !Row && key.size() == 1)
            Number = record.fields[size_t(key[0])]->Get();
    }

    int During = 0; // the number of the transaction; 0: it failed by itself
    QVarLengthArray<Mark, 80> Marks;
    Bookmark Row;
    Values Position;
    Value Number; // the key of a new row, which the save may number
};

Record::Record(Database& database, const char* table, const char* className)
    : database(database), table(table), className(className) {}

Record::~Record() {
    ForgetSaves();
}

const TableInfo& Record::Info() const {
    if (info) return *info;
    static std::map<std::tuple<std::type_index, QByteArray, QByteArray>, TableInfo> known;
    auto [found, isNew] = known.try_emplace({std::type_index(typeid(*this)), table, schema});
    TableInfo& made = found->second;
    if (isNew) {
        Describe(made.Layout);
        QByteArray columns, marks;
        for (size_t i = 0; i < fields.size(); ++i) {
            if (fields[i]->IsAutoNumber()) {
                made.Automatic = int(i);
                made.Layout.PrimaryKey({fields[i]->Name()});
            }
            made.Total.append(made.Layout.TotalColumns.contains(fields[i]->Name()));
            columns += (i ? "," : "") + Quoted(fields[i]->Name());
            marks += i ? ",?" : "?";
        }
        made.Table = Quoted(schema) + "." + Quoted(table);
        made.Select = "SELECT rowid," + columns + " FROM " + made.Table;
        // An automatic number is the rowid itself.
        const bool numbered = made.Automatic >= 0;
        made.Insert = " INTO " + made.Table + (numbered ? "(" : "(rowid,") + columns + ") VALUES(" +
                      (numbered ? "" : "?,") + marks + ")";
        for (const QByteArray& column : made.Layout.Indexes[0].Columns)
            made.KeyIs += (made.KeyIs.isEmpty() ? "" : " AND ") + Quoted(column) + "=?";
        for (const auto& index : made.Layout.Indexes) {
            QList<int> numbers;
            for (const QByteArray& column : index.Columns)
                for (size_t i = 0; i < fields.size(); ++i)
                    if (column == fields[i]->Name()) numbers.append(int(i));
            Q_ASSERT_X(numbers.size() == index.Columns.size() && !numbers.isEmpty(), className,
                       index.Name.constData());
            made.IndexFields.append(numbers);
            made.MayBeBlank.append(std::any_of(numbers.begin(), numbers.end(), [this](int number) {
                return qstrcmp(fields[size_t(number)]->SqlType(), "TEXT") == 0;
            }));
        }
    }
    info = &made;
    return made;
}

const TableLayout& Record::Layout() const {
    return Info().Layout;
}

QString Record::ColumnList() const {
    QStringList columns;
    for (const FieldBase* field : fields)
        if (!field->IsAutoNumber()) columns << QString::fromUtf8(Quoted(field->Name()));
    return columns.join(u',');
}

QString Record::TableName(const char* other) const {
    return QString::fromUtf8(other ? Quoted(schema) + "." + Quoted(other) : Info().Table);
}

void Record::Schema(const QByteArray& attached) {
    schema = attached;
    info = nullptr;
    checkedStamp = 0;
    row = 0;
}

QString Record::ReadTitle() const {
    return QStringLiteral("Read ") + QString::fromLatin1(table);
}

// Runs the work; while the file is locked the user may try again.
template <class Work> bool Record::Attempt(QString (Record::*title)() const, const Work& work) {
    for (;;) {
        try {
            return work();
        } catch (const DatabaseError& problem) {
            error = problem.Code();
            if (!problem.IsBusy() || database.InTransaction()) {
                if (title == &Record::ReadTitle) throw; // false would mean that there is no such row
                return Fail(problem, (this->*title)());
            }
            if (AppMsgBox(problem.Text(), RetryCancel | InformationIcon, (this->*title)()) == AnswerRetry)
                continue;
            throw Abandoned{}; // nothing else of this action is stored either
        }
    }
}

bool Record::Init() {
    const TableInfo& known = Info();
    if (checkedStamp == database.SchemaStamp && checkedStamp != 0) return true;
    if (!database.IsOpen()) return false;
    bool matches = true;
    if (!database.CheckedLayouts.value(&known) && !Attempt(&Record::ReadTitle, [&] {
            const Rows columns = database.Query(QStringLiteral("SELECT name FROM pragma_table_info(?, ?)"),
                                                {QString::fromLatin1(table), QString::fromUtf8(schema)});
            matches = columns.Count() == int(fields.size());
            for (int i = 0; matches && i < columns.Count(); ++i)
                matches = columns[i][0].ToText() == QLatin1String(fields[size_t(i)]->Name());
            if (matches) database.CheckedLayouts.insert(&known, true);
            return true;
        }))
        return false;
    if (matches) {
        checkedStamp = database.SchemaStamp;
        return true;
    }
    if (!mismatchReported) {
        mismatchReported = true;
        AppMsgBox(QStringLiteral("The %1 Table in %2 does not match the expected format.\nNo data will be "
                                 "read from this Table.")
                      .arg(QString::fromLatin1(table), database.FileName()),
                  InformationIcon, QString::fromLatin1(className));
    }
    return false;
}

FieldBase* Record::FindField(const char* name) const {
    for (FieldBase* field : fields)
        if (qstricmp(field->Name(), name) == 0) return field;
    return nullptr;
}

int Record::IndexNumber(const char* name) const {
    const auto& indexes = Info().Layout.Indexes;
    for (int i = 0; i < indexes.size(); ++i)
        if (qstricmp(indexes[i].Name.constData(), name) == 0) return i;
    throw DatabaseError(
        SQLITE_MISUSE,
        QStringLiteral("%1 has no index \"%2\".").arg(QLatin1String(className), QLatin1String(name)));
}

Values Record::OwnKeys() const {
    Values keys;
    for (int number : Info().IndexFields[currentIndex]) keys.append(fields[size_t(number)]->Get());
    return keys;
}

Values Record::AllKeys(const Values& given) const {
    Values keys;
    for (int number : Info().IndexFields[0]) {
        const int i = int(keys.size());
        keys.append(i < given.size() && !given[i].IsNull() ? given[i] : fields[size_t(number)]->Get());
    }
    return keys;
}

void Record::UseIndex(const char* index) {
    currentIndex = IndexNumber(index);
    if (row) position = StoredColumns(currentIndex);
}

// Of the row as it stands in the table, whatever has been set since.
Values Record::StoredColumns(int index) const {
    QByteArray columns;
    for (const QByteArray& name : Info().Layout.Indexes[index].Columns)
        columns += (columns.isEmpty() ? "" : ",") + Quoted(name);
    const Rows found = database.Query(
        QString::fromUtf8("SELECT " + columns + " FROM " + Info().Table + " WHERE rowid = ?"), {row});
    return found.IsEmpty() ? Values() : found[0];
}

Values Record::StoredKey() const {
    return InKeyOrder() ? position : StoredColumns(0);
}

void Record::RememberPosition() {
    const QList<int>& numbers = Info().IndexFields[currentIndex];
    position.resize(numbers.size());
    for (int i = 0; i < numbers.size(); ++i) position[i] = fields[size_t(numbers[i])]->Get();
}

void Record::MindOthers() {
    mindsOthers = true;
    RememberRow();
}

void Record::RememberRow() {
    if (!mindsOthers) return;
    rowRead = row;
    valuesRead.clear();
    for (const FieldBase* field : fields) valuesRead.append(field->Get());
}

bool Record::IsChanged() const {
    for (size_t i = 0; i < fields.size(); ++i)
        if (fields[i]->Get() != valuesRead[qsizetype(i)]) return true;
    return !rowRead;
}

void Record::FetchRow(sqlite3_stmt* statement) {
    ForgetSaves();
    row = sqlite3_column_int64(statement, 0);
    for (size_t i = 0; i < fields.size(); ++i) fields[i]->Fetch(statement, int(i) + 1);
    sqlite3_reset(statement);
    RememberPosition();
    RememberRow();
    Loaded();
}

bool Record::IsInGroup(sqlite3_stmt* statement, int index, const Values& group) const {
    for (int i = 0; i < group.size(); ++i) {
        if (group[i].IsNull()) continue;
        const int number = Info().IndexFields[index][i];
        const Value wanted = fields[size_t(number)]->Convert(group[i]);
        const QString found =
            QString::fromUtf8(reinterpret_cast<const char*>(sqlite3_column_text(statement, number + 1)));
        if (found.compare(wanted.ToText(), Qt::CaseInsensitive) != 0) return false;
    }
    return true;
}

sqlite3_stmt* Record::First(const QByteArray& sql, const Values& bound) const {
    sqlite3_stmt* statement = database.Prepared(sql);
    database.Bind(statement, bound);
    if (database.StepRow(statement)) return statement;
    sqlite3_reset(statement);
    return nullptr;
}

// Among the rows that have the leading keys, the nearest one whose next column compares so with its key.
// After the columns of the index comes the rowid; blank dates come before all others.
sqlite3_stmt* Record::Nearest(int index, const Values& keys, int equal, const QByteArray& comparison) const {
    const bool backward = comparison.startsWith('<'), inclusive = comparison.endsWith('=');
    const bool blank = keys[equal].IsNull();
    if (blank && backward && !inclusive) return nullptr;
    const TableLayout::Names& names = Info().Layout.Indexes[index].Columns;
    const auto column = [&](int i) { return i < names.size() ? Quoted(names[i]) : QByteArray("rowid"); };
    QByteArrayList conditions;
    Values bound;
    for (int i = 0; i < equal; ++i) {
        conditions << column(i) + (keys[i].IsNull() ? " IS NULL" : "=?");
        if (!keys[i].IsNull()) bound.append(keys[i]);
    }
    if (!blank) {
        conditions << column(equal) + comparison + "?";
        bound.append(keys[equal]);
    } else if (backward == inclusive) { // not for ">=", which takes them all
        conditions << column(equal) + (backward ? " IS NULL" : " IS NOT NULL");
    }
    QByteArrayList order;
    for (int i = equal; i <= names.size(); ++i) order << column(i) + (backward ? " DESC" : "");
    return First(Info().Select + (conditions.isEmpty() ? "" : " WHERE ") + conditions.join(" AND ") +
                     " ORDER BY " + order.join(",") + " LIMIT 1",
                 bound);
}

sqlite3_stmt* Record::Find(int index, QByteArray comparison, const Values& keys, bool moves) const {
    const TableInfo& known = Info();
    const int count = int(keys.size());
    if (count == 0) return First(known.Seek(index, comparison == "MoveLast" ? "<=" : comparison, 0), {});
    if (moves && !known.Layout.Indexes[index].Unique) // first among the rows with the same keys
        if (sqlite3_stmt* found = Nearest(index, keys + Values{row}, count, comparison)) return found;
    const bool last = comparison == "MoveLast";
    if (!last && !known.MayBeBlank[index]) return First(known.Seek(index, comparison, count), keys);

    if (comparison == "=") return Nearest(index, keys + Values{Value()}, count, ">=");
    if (last) comparison = "<=";
    if (count < known.IndexFields[index].size() && comparison == ">") comparison = ">=";
    for (int equal = count - 1; equal >= (last ? count - 1 : 0); --equal) {
        if (sqlite3_stmt* found = Nearest(index, keys, equal, comparison)) return found;
        if (comparison.startsWith('<') && !keys[equal].IsNull() && known.MayBeBlank[index])
            if (sqlite3_stmt* found = Nearest(index, keys.mid(0, equal) + Values{Value()}, equal, "<="))
                return found;
        comparison.truncate(1);
    }
    return nullptr;
}

bool Record::Seek(int index, const char* operation, Values keys, const Values& group) {
    error = 0;
    if (!Init()) return false;
    const QList<int>& columns = Info().IndexFields[index];
    QByteArray comparison = *operation ? QByteArray(operation) : QByteArray("=");
    const bool moves = comparison == "MoveNext" || comparison == "MovePrevious";
    const bool keysGiven = !keys.isEmpty();
    while (!keys.isEmpty() && keys.last().IsNull()) keys.removeLast();
    for (int i = 0; i < keys.size(); ++i) {
        const FieldBase* field = fields[size_t(columns.at(i))];
        keys[i] = keys[i].IsNull() ? field->Get() : field->Convert(keys[i]);
    }

    if (moves) {
        if (!row) return false;
        keys = position;
        comparison = comparison == "MoveNext" ? ">" : "<";
    } else if (comparison == "MoveFirst") {
        keys.clear();
        comparison = ">=";
    } else if (comparison != "MoveLast" && !SeekOperations.contains(comparison)) {
        AppMsgBox(QStringLiteral("Error.  Invalid seek operation (%1) in clsData.Read")
                      .arg(QString::fromUtf8(operation)),
                  OKOnly, QStringLiteral("Read Record"));
        error = InvalidSeek;
        return false;
    } else if (!keysGiven && comparison != "MoveLast") {
        for (int number : columns) keys.append(fields[size_t(number)]->Get());
    }
    return Attempt(&Record::ReadTitle, [&] {
        sqlite3_stmt* found = Find(index, comparison, keys, moves);
        if (!found) return false;
        if (IsInGroup(found, index, group)) {
            FetchRow(found);
            return true;
        }
        sqlite3_reset(found);
        return false;
    });
}

bool Record::GoTo(Bookmark bookmark) {
    error = 0;
    if (!Init()) return false;
    return Attempt(&Record::ReadTitle, [&] {
        if (sqlite3_stmt* found = First(Info().Select + " WHERE rowid=?", {bookmark})) {
            FetchRow(found);
            return true;
        }
        error = InvalidBookmark;
        return false;
    });
}

void Record::AddNew() {
    ForgetSaves();
    for (FieldBase* field : fields) field->Clear();
    row = 0;
    position.clear();
    RememberRow();
    Loaded();
}

void Record::Assign(const Record& other) {
    Q_ASSERT(typeid(*this) == typeid(other));
    AddNew();
    for (size_t i = 0; i < fields.size(); ++i)
        if (!fields[i]->IsAutoNumber()) fields[i]->Set(other.fields[i]->Get());
}

void Record::CopyFields(const Record& other) {
    for (FieldBase* field : fields)
        if (const FieldBase* same = other.FindField(field->Name()); same && !field->IsAutoNumber())
            field->Set(field->Convert(same->Get()));
}

Bookmark Record::FindKey() const {
    const TableInfo& known = Info();
    if (known.Automatic >= 0 && fields[size_t(known.Automatic)]->Get().ToInt() == 0) return 0;
    sqlite3_stmt* statement = database.Prepared("SELECT rowid FROM " + known.Table + " WHERE " + known.KeyIs);
    int parameter = 0;
    for (int number : known.IndexFields[0]) fields[size_t(number)]->Bind(statement, ++parameter);
    const Bookmark found = database.StepRow(statement) ? sqlite3_column_int64(statement, 0) : 0;
    sqlite3_reset(statement);
    return found;
}

// With unlessTaken it does nothing and gives false where a row has the key, or another value that must be unique.
bool Record::Insert(bool unlessTaken) {
    const TableInfo& known = Info();
    sqlite3_stmt* statement = database.Prepared((unlessTaken ? "INSERT OR IGNORE" : "INSERT") + known.Insert);
    const auto bindRowid = [&](int parameter) {
        if (database.NextNewRow)
            sqlite3_bind_int64(statement, parameter, database.NextNewRow++);
        else
            sqlite3_bind_null(statement, parameter);
    };
    int parameter = 0;
    if (known.Automatic < 0) bindRowid(++parameter);
    for (size_t i = 0; i < fields.size(); ++i) {
        if (int(i) == known.Automatic && fields[i]->Get().ToInt() == 0) {
            bindRowid(++parameter);
        } else {
            const QScopedValueRollback whole(fields[i]->added, false);
            fields[i]->Bind(statement, ++parameter);
        }
    }
    const int inserted = database.Step(statement);
    sqlite3_reset(statement);
    if (inserted == 0) return false;
    row = database.LastRowId();
    if (known.Automatic >= 0) fields[size_t(known.Automatic)]->Set(row);
    return true;
}

// False when there is no such row; byKey: or it has another key than the record, or nothing was set.
bool Record::Change(Bookmark at, bool all, bool byKey) {
    const TableInfo& known = Info();
    QByteArray sql;
    QVarLengthArray<const FieldBase*, 80> written;
    for (size_t i = 0; i < fields.size(); ++i) {
        FieldBase* field = fields[i];
        const bool whole = all && !known.Total[int(i)];
        if ((!whole && !field->changed) || int(i) == known.Automatic) continue;
        if (whole) field->added = false;
        const QByteArray column = Quoted(field->Name());
        sql += (sql.isEmpty() ? "" : ",") + column + "=" + (field->added ? column + "+?" : QByteArray("?"));
        written.append(field);
    }
    if (sql.isEmpty()) return !byKey;
    sqlite3_stmt* statement = database.Prepared("UPDATE " + known.Table + " SET " + sql + " WHERE rowid=?" +
                                                (byKey ? " AND " + known.KeyIs : QByteArray()));
    int parameter = 0;
    for (const FieldBase* field : written) field->Bind(statement, ++parameter);
    sqlite3_bind_int64(statement, ++parameter, at);
    if (byKey)
        for (int number : known.IndexFields[0]) fields[size_t(number)]->Bind(statement, ++parameter);
    const int changes = database.Step(statement);
    sqlite3_reset(statement);
    return changes > 0;
}

void Record::Update(Bookmark at, bool all) {
    if (!Change(at, all, false))
        throw DatabaseError(
            SQLITE_ABORT,
            QStringLiteral("Another user has just removed this entry of %1.").arg(QLatin1String(table)));
}

void Record::TakeRow(Bookmark bookmark) {
    row = bookmark;
    for (FieldBase* field : fields) field->changed = field->added = false;
    RememberPosition();
}

Bookmark Record::Target(Bookmark at) const {
    return at ? at : FindKey();
}

// What was read is the measure until another row is read, so that this can be done again after a transaction
// was undone.
void Record::WriteOwnRow() {
    const TableInfo& known = Info();
    const auto refuse = [&](const Values& key, const char* reason) {
        QStringList parts;
        for (const Value& part : key) parts << part.ToText().trimmed();
        Abandon(parts.join(QStringLiteral(" / ")) + u' ' + QLatin1String(reason), SaveTitle());
    };
    if (!rowRead) {
        if (known.Automatic >= 0) fields[size_t(known.Automatic)]->Set(0);
        if (FindKey()) refuse(AllKeys({}), "is already on file.  It was not replaced.");
        Insert();
        return TakeRow(row);
    }
    Values key;
    for (int number : known.IndexFields[0]) key.append(valuesRead[number]);
    sqlite3_stmt* stored = First(known.Select + " WHERE rowid=?", {rowRead});
    const bool isThere = stored && IsInGroup(stored, 0, key);
    if (stored) sqlite3_reset(stored);
    if (!isThere) refuse(key, "has been deleted by another user.  It was not saved.");
    for (size_t i = 0; i < fields.size(); ++i)
        fields[i]->changed = fields[i]->added || fields[i]->Get() != valuesRead[qsizetype(i)];
    Update(rowRead, false);
    TakeRow(rowRead);
}

void Record::Write(Bookmark at) {
    if (mindsOthers) return WriteOwnRow();
    // Mostly a new row is new, and one that was read is still there under its key. Only otherwise is the key looked up.
    if (!at && (row ? Change(row, false, true) : Insert(true))) return TakeRow(row);
    const Bookmark target = Target(at);
    if (!target) {
        Insert();
        return TakeRow(row);
    }
    const bool all = target != row;
    Update(target, all);
    TakeRow(target);
    if (!all || Info().Layout.TotalColumns.isEmpty()) return;
    // Only the totals are read, since rows that belong to this one may still wait in memory.
    sqlite3_stmt* stored = First(Info().Select + " WHERE rowid=?", {target});
    for (size_t i = 0; stored && i < fields.size(); ++i)
        if (Info().Total[int(i)]) fields[i]->Fetch(stored, int(i) + 1);
    if (stored) sqlite3_reset(stored);
}

bool Record::Fail(const DatabaseError& problem, const QString& title) {
    error = problem.Code();
    if (database.InTransaction()) throw problem;
    AppMsgBox(QStringLiteral("Error %1\n%2").arg(problem.Code()).arg(problem.Text()), InformationIcon, title);
    return false;
}

void Record::StoreOrKeep(Bookmark at) {
    BeforeSave before(*this);
    try {
        Store(at);
    } catch (...) { // what was undone in the database is still to be saved
        TakeBack(before);
        throw;
    }
    if (!database.InTransaction()) return;
    before.During = database.transactions.last();
    saves.push_back(std::move(before));
    database.saved.insert(this);
}

void Record::TakeBack(const BeforeSave& before) {
    if (FieldBase* key = fields[size_t(Info().IndexFields[0][0])];
        !before.Number.IsNull() && key->Get() != before.Number)
        key->Set(before.Number);
    for (size_t i = 0; i < fields.size(); ++i)
        if (const auto& mark = before.Marks[qsizetype(i)]; mark.Changed) {
            const bool isChangedSince = before.During && fields[i]->changed; // then it is saved as a whole
            fields[i]->added = mark.Added && !isChangedSince;
            fields[i]->changed = true;
        }
    row = before.Row;
    position = before.Position;
}

bool Record::TakeBackSaves(int since) {
    for (; !saves.empty() && saves.back().During >= since; saves.pop_back()) TakeBack(saves.back());
    return !saves.empty();
}

void Record::ForgetSaves() {
    if (saves.empty()) return;
    saves.clear();
    database.saved.remove(this);
}

// Whether a bookmark still stands for a row, and for the one that was read there: rowids can come again.
bool Record::IsValid(Bookmark at) const {
    sqlite3_stmt* found = First(Info().Select + " WHERE rowid=?", {at});
    bool valid = found;
    if (found && at == row && InKeyOrder()) valid = IsInGroup(found, 0, position);
    if (found) sqlite3_reset(found);
    return valid;
}

bool Record::HasWholeKey() const {
    const FieldBase* key = fields[size_t(Info().IndexFields[0][0])];
    return Info().Automatic >= 0 || !(key->IsNull() || IsBlank(key->Get()));
}

bool Record::FailIncomplete() {
    error = IncompleteKeys;
    if (!database.InTransaction() || leavesOutIncomplete) return false;
    QStringList columns;
    for (const QByteArray& column : Info().Layout.Indexes[0].Columns) columns << QString::fromUtf8(column);
    throw DatabaseError(error, QStringLiteral("An entry of %1 cannot be saved.  It needs: %2.")
                                   .arg(QLatin1String(table), columns.join(QStringLiteral(", "))));
}

bool Record::SaveAt(Bookmark at) {
    error = 0;
    if (!Init()) return false;
    if (!at && !HasWholeKey()) return FailIncomplete();
    return Attempt(&Record::SaveTitle, [&] {
        if (!at || IsValid(at)) {
            StoreOrKeep(at);
            return true;
        }
        AppMsgBox(QStringLiteral("Invalid bookmark passed to %1.Save.  Changes not saved")
                      .arg(QLatin1String(className)),
                  OKOnly, QString::fromLatin1(table));
        error = InvalidBookmark;
        return false;
    });
}

bool Record::DeleteKeys(const Values& given) {
    error = 0;
    if (!Init()) return false;
    const TableInfo& known = Info();
    QString condition;
    Values keys;
    for (int i = 0; i < known.IndexFields[0].size(); ++i) {
        const FieldBase* field = fields[size_t(known.IndexFields[0][i])];
        keys.append(i < given.size() && !given[i].IsNull() ? field->Convert(given[i]) : field->Get());
        condition += (i ? QStringLiteral(" AND ") : QString()) +
                     QString::fromUtf8(Quoted(known.Layout.Indexes[0].Columns[i])) + QStringLiteral(" = ?");
    }
    return Attempt(&Record::DeleteTitle, [&] {
        database.Execute(
            QStringLiteral("DELETE FROM %1 WHERE %2").arg(QString::fromUtf8(known.Table), condition), keys);
        return true;
    });
}

CodeList Record::ListCodes(const FieldBase& code, const FieldBase& name, bool byName,
                           const FieldBase* groupField, const Value& group) {
    CodeList list;
    if (!Init()) return list;
    const QByteArray first = Quoted(code.Name()), second = Quoted(name.Name());
    QByteArray sql = "SELECT " + first + "," + second + " FROM " + Info().Table;
    if (groupField) sql += " WHERE " + Quoted(groupField->Name()) + "=?";
    sql += " ORDER BY " + (byName ? second + "," + first : first);
    for (const Values& found :
         database.Query(QString::fromUtf8(sql), groupField ? Values{groupField->Convert(group)} : Values()))
        list.append({found[0].ToText(), found[1].ToText()});
    return list;
}

int Record::RecordCount() {
    return CountRows();
}

int Record::CountRows(const QString& condition, const Values& bound) {
    if (!Init()) return 0;
    const QString sql = QStringLiteral("SELECT count(*) FROM ") + QString::fromUtf8(Info().Table);
    return int(
        database.QueryValue(condition.isEmpty() ? sql : sql + QStringLiteral(" WHERE ") + condition, bound)
            .ToInt());
}

int Record::ApproximatePosition() {
    if (!Init() || !row || position.isEmpty()) return 0;
    QByteArray columns, marks;
    for (const QByteArray& name : Info().Layout.Indexes[currentIndex].Columns) {
        columns += (columns.isEmpty() ? "" : ",") + Quoted(name);
        marks += marks.isEmpty() ? "?" : ",?";
    }
    const QByteArray sql =
        "SELECT count(*) FROM " + Info().Table + " WHERE (" + columns + ")<(" + marks + ")";
    return int(database.QueryValue(QString::fromUtf8(sql), position).ToInt());
}

QString Record::DatError() const {
    const QString name = QString::fromLatin1(className);
    switch (error) {
    case 0:
        return {};
    case InvalidBookmark:
        return QStringLiteral("Invalid bookmark passed to %1.  Changes not saved.").arg(name);
    case InvalidSeek:
        return QStringLiteral("Invalid seek operation in %1.").arg(name);
    case IncompleteKeys:
        return QStringLiteral("Incomplete parameters supplied to %1.").arg(name);
    default:
        return QString::fromUtf8(sqlite3_errstr(error));
    }
}

RowGroup::RowGroup(Record& record, const char* index, const Values& leading) : record(record) {
    record.error = 0;
    if (!record.Init()) return;
    const TableInfo& known = record.Info();
    const int number = record.IndexNumber(index);
    const TableLayout::Names& names = known.Layout.Indexes[number].Columns;
    QByteArray condition, order;
    for (int i = 0; i < names.size(); ++i) {
        if (i >= leading.size()) {
            order += Quoted(names[i]) + ",";
            continue;
        }
        condition += " AND " + Quoted(names[i]) + " IS ?";
        bound.append(record.fields[size_t(known.IndexFields[number][i])]->Convert(leading[i]));
    }
    select = known.Select + " WHERE rowid=?" + condition;
    record.Attempt(&Record::ReadTitle, [&] {
        const QByteArray sql =
            "SELECT rowid FROM " + known.Table + " WHERE 1" + condition + " ORDER BY " + order + "rowid";
        for (const Values& row : record.database.Query(QString::fromUtf8(sql), bound))
            rows.append(row[0].ToInt());
        return true;
    });
    bound.prepend(Value());
}

bool RowGroup::Next() {
    record.error = 0;
    while (next < rows.size()) {
        bound[0] = rows[next++];
        if (record.Attempt(&Record::ReadTitle, [&] {
                sqlite3_stmt* statement = record.First(select, bound);
                if (statement) record.FetchRow(statement);
                return statement != nullptr;
            }))
            return true;
    }
    return false;
}
