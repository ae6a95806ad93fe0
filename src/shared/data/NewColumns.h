#pragma once

#include <QList>

class Database;

// What the rows of an older file get in a column that it lacks, by a statement or by records. That happens once all
// rows have been copied into the new tables, whose schema is "%1" or the one given. No others are read: the file is
// not always the open company.
struct NewColumn {
    const char *Table, *Name, *Statement;
    void (*Work)(Database& database, const QByteArray& schema) = nullptr;
};

const QList<NewColumn>& NewColumns(); // listed in src/shell/Tables.cpp

// A column that the program no longer keeps. What older files hold there goes with their upgrade.
struct FormerColumn {
    const char *Table, *Name;
};
const QList<FormerColumn>& FormerColumns(); // likewise
