#pragma once

#include "shared/data/Database.h"
#include "shared/data/Field.h"
#include <memory>
#include <vector>

// The shared open company database.
Database& CompanyDatabase();

// What a record class tells of its table besides its fields.
class TableLayout {
public:
    using Names = QList<QByteArray>;
    // The index "PrimaryKey"; a table with an AutoNumber has that as its key.
    void PrimaryKey(const Names& columns) { Indexes[0].Columns = columns; }
    void Index(const QByteArray& name, const Names& columns, bool unique = false) {
        Indexes.append({name, columns, unique});
    }
    // Rows need a parent with the same values in these columns; its deletion and key changes cascade.
    void BelongsTo(const QByteArray& parent, const Names& columns) { Parents.append({parent, columns}); }
    // Sums that postings add to. A new record over an existing row leaves them alone unless they were set; an
    // edit session changes them by the difference, and its new row joins one that a posting created
    // meanwhile.
    void Totals(const Names& columns) { TotalColumns = columns; }

    struct IndexDefinition {
        QByteArray Name;
        Names Columns;
        bool Unique;
    };
    struct ParentDefinition {
        QByteArray Table;
        Names Columns;
    };
    QList<IndexDefinition> Indexes{{"PrimaryKey", {}, true}};
    QList<ParentDefinition> Parents;
    Names TotalColumns;
};

struct CodeAndName {
    QString Code, Name;
};
using CodeList = QList<CodeAndName>; // as pick lists and drop-down lists show it

// "User 1", "User 2" …: the column names of a FieldArray.
const QList<QByteArray>& NumberedNames(const char* name, int count);

struct TableInfo;
using Bookmark = qint64; // 0: none

// One row of one table: the base of all record classes. A class names its fields, and Describe adds key and
// indexes.
//
// After a successful Read, Save writes the fields that were set; after AddNew it writes them all, over an
// existing row of the same key too. A failed Read keeps the values, so that a caller can set the keys, try a
// Read and, when there is no such row, go on filling a new one.
//
// A read gives false only when there is no such row. One that fails throws DatabaseError, so that nothing is
// saved in place of what could not be read. What a Save or Delete meets is thrown inside a transaction;
// elsewhere they say it and give false, with the reason in DatErr. When the user gives up on a locked file all
// of them throw Abandoned, which ends the action. A row that others have deleted already counts as deleted.
//
// What a transaction has saved is still to be saved when it is undone: the values stay, and the number that a save has
// given to a new row goes. That ends when the record reads another row or begins a new one.
class Record {
public:
    Record(Database& database, const char* table, const char* className);
    virtual ~Record();
    Record(const Record&) = delete;
    Record& operator=(const Record&) = delete;

    bool Init(); // whether the table has the expected layout; says so once when it has not

    // Operations: "=", ">", ">=", "<", "<=", "MoveFirst", "MoveLast", "MoveNext", "MovePrevious". Without key
    // values the record's own are used. With only leading ones "=", ">" and ">=" reach the first row of that
    // group, "<=" its last row and "<" the row before it; "MoveLast" goes to the last row that has the
    // leading ones and is not above the last of them.
    template <class... Keys> bool Read(const char* operation = "=", const Keys&... keys) {
        return ReadKeys(operation, Values{Value(keys)...});
    }
    // The same through another index; the moves after it go on in the order of the current one. A loop over
    // the rows that it finds is made with Each, below.
    template <class... Keys> bool ReadBy(const char* index, const char* operation, const Keys&... keys) {
        return Seek(IndexNumber(index), operation, Values{Value(keys)...});
    }
    bool MoveFirst() { return ReadKeys("MoveFirst", {}); }
    bool MoveLast() { return ReadKeys("MoveLast", {}); }
    bool MoveNext() { return ReadKeys("MoveNext", {}); }
    bool MovePrevious() { return ReadKeys("MovePrevious", {}); }
    void UseIndex(const char* index); // keeps the row

    virtual void AddNew();
    // Save goes by the present key: it changes the row that has it, or adds one. After a changed key the row that was
    // read stays as it was. SaveMoved changes that row, or the one at the bookmark, whatever its key was: it moves to
    // the present key, and what belongs to it follows. Of a new row (0) it is a Save. A time card moves with Save too,
    // and so does a record that minds others (below).
    bool Save() { return SaveAt(0); }
    bool SaveMoved() { return SaveAt(row); }
    bool SaveMoved(Bookmark from) { return SaveAt(from); }
    // Whether the key is filled as far as a row needs it. Without that a save stores nothing: inside a transaction it
    // throws, elsewhere it gives false without a message. Who means "only if it is complete" asks this first.
    virtual bool HasWholeKey() const;
    void LeaveOutIncomplete() { leavesOutIncomplete = true; } // for a report's table: it never throws so
    template <class... Keys> bool Delete(const Keys&... keys) { return DeleteKeys(Values{Value(keys)...}); }

    Bookmark BookMark() const { return row; }
    bool GoTo(Bookmark bookmark);
    Values StoredKey() const; // of "PrimaryKey" as the table has it, whatever has been set since
    int RecordCount();
    int ApproximatePosition(); // rows before this one in the current order

    int DatErr() const { return error; }
    void SetDatErr(int code) { error = code; }
    virtual QString DatError() const;
    static constexpr int InvalidBookmark = -1, InvalidSeek = -2, IncompleteKeys = -3;

    // For a record that a user has open for minutes while others work. From now on Save writes only what has
    // been changed since the row was read. It refuses, by Abandon, to replace a row that others have entered
    // meanwhile and to bring back one that they have deleted.
    void MindOthers();
    bool MindsOthers() const { return mindsOthers; }
    Bookmark RowRead() const { return rowRead; } // then: 0 for a new one, also after it was saved
    bool IsChanged() const;                      // then: since it was read
    bool IsOnFile() const { return FindKey() != 0; }

    void Assign(const Record& other); // copies all values of a record of the same class, for a row of its own
    void
    CopyFields(const Record& other); // the values that a record of another class has under the same names

    Database& DataFile() const { return database; }
    void Schema(const QByteArray& attached); // the table of an attached file instead of the main one
    const QByteArray& Schema() const { return schema; }

    const std::vector<FieldBase*>& Fields() const { return fields; }
    FieldBase* FindField(const char* name) const;
    QString ColumnList() const; // for SQL that copies rows; without an automatic number
    const char* Table() const { return table; }
    const TableLayout& Layout() const;

protected:
    virtual void Describe(TableLayout& layout) const = 0;
    virtual bool ReadKeys(const char* operation, const Values& keys) {
        return Seek(currentIndex, operation, keys);
    }
    virtual bool DeleteKeys(const Values& keys);
    virtual void Loaded() {} // after a row was read, or emptied by AddNew
    // Both of Save (0) and SaveMoved. A class that has something to fill in before overrides it.
    virtual bool SaveAt(Bookmark at);

    // The row reached must also have the group's leading key values; a null one may differ.
    bool Seek(int index, const char* operation, Values keys, const Values& group = {});
    int IndexNumber(const char* name) const;
    Values OwnKeys() const;                    // in the order of the current index
    Values AllKeys(const Values& given) const; // of "PrimaryKey"; the record's own for those left out
    bool InKeyOrder() const { return currentIndex == 0; }
    static bool IsBlank(const Value& key) { return key.ToText().trimmed().isEmpty(); }
    bool Fail(const DatabaseError& problem, const QString& title); // shows it, or throws inside a transaction
    bool FailIncomplete();                                         // what a save without a whole key does
    // What Save does, and does again when the user retries; it throws. A class whose row changes others too
    // wraps Write in a Transaction here.
    virtual void Store(Bookmark at) { Write(at); }
    void Write(Bookmark at);
    Bookmark Target(Bookmark at) const; // the row that Write changes; 0 when it adds one
    virtual QString SaveTitle() const { return QStringLiteral("Save ") + QString::fromLatin1(table); }
    virtual QString DeleteTitle() const { return QStringLiteral("Delete ") + QString::fromLatin1(table); }
    // This record's table, or another one of the same file, for SQL.
    QString TableName(const char* other = nullptr) const;
    int CountRows(const QString& condition = {}, const Values& bound = {});
    CodeList ListCodes(const FieldBase& code, const FieldBase& name, bool byName,
                       const FieldBase* groupField = nullptr, const Value& group = {});
    void TakeRow(Bookmark bookmark); // the values in memory now stand for this row

    int error = 0;

private:
    friend class Database;
    friend class FieldBase;
    friend class RowGroup;
    const TableInfo& Info() const;
    void FetchRow(sqlite3_stmt* statement);
    void RememberPosition();
    void RememberRow();
    void WriteOwnRow();
    Values StoredColumns(int index) const;
    bool IsInGroup(sqlite3_stmt* statement, int index, const Values& group) const;
    sqlite3_stmt* First(const QByteArray& sql, const Values& bound) const; // stands on a row, or null
    sqlite3_stmt* Nearest(int index, const Values& keys, int equal, const QByteArray& comparison) const;
    sqlite3_stmt* Find(int index, QByteArray comparison, const Values& keys, bool moves) const;
    bool IsValid(Bookmark at) const;
    template <class Work> bool Attempt(QString (Record::*title)() const, const Work& work);
    QString ReadTitle() const;
    struct BeforeSave;
    void StoreOrKeep(Bookmark at);
    void TakeBack(const BeforeSave& before);
    bool TakeBackSaves(int since); // whether there are earlier ones
    void ForgetSaves();
    bool Insert(bool unlessTaken = false);
    bool Change(Bookmark at, bool all, bool byKey);
    void Update(Bookmark at, bool all);
    Bookmark FindKey() const;

    Database& database;
    const char* table;
    const char* className;
    std::vector<FieldBase*> fields;
    mutable const TableInfo* info = nullptr;
    QByteArray schema = "main";
    int currentIndex = 0;
    Bookmark row = 0;
    Values position; // key values of the row last read, in the current index
    quint64 checkedStamp = 0;
    bool mismatchReported = false;
    bool mindsOthers = false;
    bool leavesOutIncomplete = false;
    Bookmark rowRead = 0;
    Values valuesRead;
    std::vector<BeforeSave> saves; // which the open transactions can still undo
};

// The rows that have the same leading values in an index, in its order.
class RowGroup {
public:
    RowGroup(Record& record, const char* index, const Values& leading);
    bool Next(); // reads the next row that is still there and in the group

private:
    Record& record;
    QByteArray select; // one of the rows
    Values bound;
    QList<Bookmark> rows;
    qsizetype next = 0;
};

template <class RecordClass> class EachRow {
public:
    EachRow(RecordClass& record, const char* index, const Values& leading)
        : record(record), rows(record, index, leading) {}

    struct End {};
    class Iterator {
    public:
        explicit Iterator(EachRow& range) : range(range) { ++*this; }
        RecordClass& operator*() const { return range.record; }
        void operator++() { found = range.rows.Next(); }
        bool operator!=(End) const { return found; }

    private:
        EachRow& range;
        bool found = false;
    };
    Iterator begin() { return Iterator(*this); }
    End end() const { return {}; }

private:
    RecordClass& record;
    RowGroup rows;
};

// A loop over a group of rows, or over the whole table, in the order of an index:
//
//     clsJCDetail detail;
//     for (clsJCDetail& cost : Each(detail, "PrimaryKey", job, category)) total += cost.Amount();
//
// The record itself reads one row after another. The rows are noted before the first one, so the body may
// save, move and delete them; those that have left the group when their turn comes are passed over. An
// invalid date stands for a blank one.
template <class RecordClass, class... Keys>
EachRow<RecordClass> Each(RecordClass& record, const char* index = "PrimaryKey", const Keys&... leading) {
    return {record, index, Values{Value(leading)...}};
}
