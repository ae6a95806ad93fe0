#pragma once

#include <QList>

// What the rows of an older file get in a column that it lacks. The statement runs once all rows have been copied
// into the new tables, whose schema is "%1". It reads no others: the file is not always the open company.
struct NewColumn {
    const char *Table, *Name, *Statement;
};

const QList<NewColumn>& NewColumns(); // listed in src/shell/Tables.cpp
