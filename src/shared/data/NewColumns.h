#pragma once

#include <QList>

class Database;

// What the rows of an older file get in a column that it lacks, or that held something else before this layout, by a
// statement or by records. That happens once all rows have been copied into the new tables, whose schema is "%1" or the
// one given. No others are read: the file is not always the open company.
// - The work calls none of the program's processes, whose later changes would change what an older file gets.
// - It may come again, after a program that knows no layouts by number has brought the file back to its own.
struct NewColumn {
    const char *Table, *Name, *Statement;
    void (*Work)(Database& database, const QByteArray& schema) = nullptr;
    int Layout = 1; // files with a lower number get it
};

// A column that the program no longer keeps. What older files hold there goes with their upgrade.
struct FormerColumn {
    const char *Table, *Name;
};
const QList<FormerColumn>& FormerColumns(); // listed in src/shell/Tables.cpp
