#pragma once

#include "shared/data/Record.h"
#include <QSet>
#include <list>

// The rows that belong to a record, in memory: the index by which they are found, else their primary key,
// begins with its own. They are read when they are first asked for and go when the record loads another row,
// which its Loaded has to tell by Forget.
//
//     for (clsAPLine& line : invoice.Lines()) total += line.Amount();
//
// Rows can be changed, added and removed here at will; the table changes when they are saved.
template <class RecordClass> class OwnedRows {
public:
    explicit OwnedRows(Record* owner, const char* index = "PrimaryKey") : owner(owner), index(index) {}

    std::list<RecordClass>& operator()() {
        if (!read && rows.empty() && owner->BookMark()) {
            const ReadLock together(owner->DataFile());
            std::list<RecordClass> found; // all of them, or none: what is missing here would be deleted
            RecordClass stored(owner->DataFile());
            for (const RecordClass& row : Stored(stored, owner->StoredKey()))
                if (!Append(found).GoTo(row.BookMark())) found.pop_back();
            rows.swap(found);
            read = true;
            KeepOnFile();
        }
        return rows;
    }
    std::list<RecordClass>& InMemory() { return rows; }  // without reading them
    bool InUse() const { return read || !rows.empty(); } // else there is nothing here to save
    RecordClass& Add() {                                 // an empty one at the end
        (*this)();
        return Append(rows);
    }
    Money Sum(Field<Money> RecordClass::*amount) {
        Money sum;
        for (const RecordClass& row : (*this)()) sum += (row.*amount)();
        return sum;
    }
    bool AreChanged() const { // since they were read or saved
        return rows.size() < size_t(onFile.size()) || std::ranges::any_of(rows, [](const RecordClass& row) {
                   return !row.BookMark() || std::ranges::any_of(row.Fields(), &FieldBase::IsSet);
               });
    }
    void Forget() {
        rows.clear();
        onFile.clear();
        read = false;
    }

    // Gives the rows in memory the key of the record.
    void TakeKey() {
        for (const QByteArray& column : KeyColumns()) {
            const Value key = owner->FindField(column.constData())->Get();
            for (RecordClass& row : rows)
                if (FieldBase* field = row.FindField(column.constData()); field->Get() != key)
                    field->Set(key);
        }
    }
    // Stores these rows in place of those that the record has, inside a transaction. When the record minds
    // others, theirs stay: only what was changed, added and removed here is written.
    void Save() {
        TakeKey();
        if (owner->MindsOthers()) return SaveChanges();
        read = true;
        QSet<Bookmark> kept;
        for (RecordClass& row : rows)
            if (row.HasWholeKey() && row.Save()) kept.insert(row.BookMark());
        RecordClass stored(owner->DataFile());
        for (RecordClass& found : Stored(stored, owner->StoredKey()))
            if (!kept.contains(found.BookMark())) found.Delete();
        KeepOnFile();
    }

private:
    RecordClass& Append(std::list<RecordClass>& to) const {
        RecordClass& added = to.emplace_back(owner->DataFile());
        added.Schema(owner->Schema());
        if (owner->MindsOthers()) added.MindOthers();
        return added;
    }
    void KeepOnFile() {
        onFile.clear();
        for (const RecordClass& row : rows) onFile.append({row.BookMark(), row.StoredKey()});
    }
    const TableLayout::Names& KeyColumns() const { return owner->Layout().Indexes[0].Columns; }
    EachRow<RecordClass> Stored(RecordClass& row, const Values& key) const {
        row.Schema(owner->Schema());
        return {row, index, key};
    }

    void SaveChanges() {
        QSet<Bookmark> kept;
        for (const RecordClass& row : rows) kept.insert(row.RowRead());
        RecordClass removed(owner->DataFile());
        removed.Schema(owner->Schema());
        for (const auto& [row, key] : onFile)
            if (!kept.contains(row) && removed.GoTo(row) && removed.StoredKey() == key) removed.Delete();
        for (RecordClass& row : rows)
            if (row.IsChanged() && row.HasWholeKey()) row.Save();
    }

    Record* owner;
    const char* index;
    QList<std::pair<Bookmark, Values>> onFile; // when they were read or saved
    std::list<RecordClass> rows;
    bool read = false;
};
