#pragma once

#include "shared/data/NewColumns.h"
#include "shared/data/Record.h"
#include <functional>

// The record classes whose tables a kind of database holds; new databases and the check of older ones come
// from it.
class LayoutSet {
public:
    // A file says the number of its layout. One with a higher number is a newer program's, and refused. 0: these files have
    // none.
    LayoutSet(int number = 0, const QList<NewColumn>& newColumns = {})
        : number(number), newColumns(newColumns) {}

    // A table that an older file lacks begins with the rows of the query, if there is one; "%1" in it is the
    // schema of the new tables.
    template <class RecordClass> void Add(const char* firstRows = nullptr) {
        if (firstRows) begun.append({qsizetype(makers.size()), firstRows});
        makers.append([](Database& database) -> std::unique_ptr<Record> {
            return std::make_unique<RecordClass>(database);
        });
    }
    void CreateTables(Database& database) const;
    std::unique_ptr<Record> Find(const QString& table, Database& database) const; // null: no such table
    // Whether it is of this layout: its number, tables and indexes. Throws when it is a newer program's.
    bool Matches(Database& database) const;
    void RefuseNewer(const Database& database, int number) const; // throws so, by the number of that file

    // Brings an older file to this layout. The file changes in one step: until then, and after a crash or an
    // error (thrown), it holds the old tables whole. Others who have it open go on in the new ones. Two who begin at the
    // same time upgrade it once.
    void Upgrade(Database& database) const;
    // Copies all rows into the new tables of an attached file. Refuses when something would be left behind. A table and
    // a new column are a step each.
    void CopyRows(
        Database& from, const QByteArray& attached, const std::function<void()>& step = [] {}) const;

private:
    QStringList Definitions() const;

    int number;
    QList<NewColumn> newColumns;
    QList<std::function<std::unique_ptr<Record>(Database&)>> makers;
    QList<std::pair<qsizetype, const char*>> begun; // by their makers
};

// The number of a file's layout stands in a table of its own, since both numbers that SQLite keeps are in use. Programs
// that know no layouts by number pass over a table named so, and leave it out when they bring a file to theirs. A file
// without one counts as FirstLayout.
inline const QString LayoutTable = QStringLiteral("Tmp Layout"), LayoutColumn = QStringLiteral("Number");
constexpr int FirstLayout = 1;
int LayoutNumber(Database& database);
void SetLayoutNumber(Database& database, int number);

// A copy of the database with its new tables, there while it is upgraded. Only a program that is ended then leaves it.
QString UpgradePath(const QString& database);

// One letter of the table's name or of a column's is wrong. No version of the program renames one so.
bool HasDamagedName(Database& from, Database& to, const QString& schema, const QString& table);

// The tables of a file with those of their columns that the other file has too. Refuses a file with data for
// which that one has no place.
QList<std::pair<QString, QStringList>> CommonColumns(Database& from, Database& to, const QString& schema);

// Whether the file lacks that table, cannot be read whole, or has a wrong letter in a name. A read that fails for a moment
// looks like damage too, so it must show again in a second reading over a new connection. Other problems, such as a file
// in use, are thrown.
bool IsDamaged(const QString& path, const char* table, const LayoutSet& layout);

// The table of one record class in an attached file, without its parents.
void CreateTable(Database& database, const Record& record, const QByteArray& attached);

// The tables of all modules, listed in src/shell/Tables.cpp.
const LayoutSet& CompanyLayout();
const LayoutSet& ArchiveLayout();

// Upgrades an archive whose layout is older. One without postings' table has lost its content and is refused.
void CheckArchiveVersion(Database& archive);

// "twblank.MDB" and "TWArch.MDB" in the folder.
void MakeTemplates(const QString& folder);
