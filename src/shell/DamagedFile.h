#pragma once

#include "shared/data/Database.h"

// Reads the rows of a damaged database out of its pages, which https://www.sqlite.org/fileformat2.html describes. SQLite
// doesn't pass over a lost page, and takes for a row whatever stands in the place of one. Here
// - a row counts when it is whole, has its table's columns and kinds of values, and a number that belongs there,
// - each page belongs to one table and is read once for it, so this ends, whatever the file holds,
// - rows are found too when only the page is lost that leads to theirs,
// - of the file's own definitions only the names and kinds of the columns are used.
class DamagedFile {
public:
    // A table whose definition is lost is taken to be like that of the other file.
    DamagedFile(Database& damaged, Database& present);

    Database& Tables() { return definitions; } // all of them, empty
    // Hands on what can be read of these columns, in the order of the rows. False: some may be lost.
    bool Read(const QString& table, const QStringList& columns,
              const std::function<void(const Values& row)>& take);

private:
    class Bytes;
    struct Column {
        QString Name, Kind; // "" for any
        bool MayBeNull = true, IsNumber = false;
    };
    struct Range { // of row numbers
        qint64 After = std::numeric_limits<qint64>::min(), Last = std::numeric_limits<qint64>::max();
    };
    struct Leaf { // a page with rows
        qint64 Page;
        Range Numbers;
    };
    struct Table {
        QList<Column> Columns;
        QList<Leaf> Leaves;
        QList<Range> Lost;
        void Lose(const Range& numbers) { // pages that follow each other lose one part of the table
            if (!Lost.isEmpty() && Lost.last().Last >= numbers.After)
                Lost.last().Last = std::max(Lost.last().Last, numbers.Last);
            else
                Lost.append(numbers);
        }
    };
    struct Cell { // of a row
        quint64 Size = 0;
        qint64 Number = 0;
        QList<int> Kinds; // of its values; none when it is no row of the table
    };

    QByteArray ReadPage(qint64 number);
    QByteArray TakePage(qint64 number);
    void ReadDefinitions(Database& present);
    bool Define(const QString& name, const QString& definition, Database& present);
    void FindLeaves(Table& table, qint64 page, const Range& numbers, int depth = 0);
    void FindLostLeaves(const char* text = ""); // in pages with this text
    static QList<Bytes> CellsOf(const QByteArray& page, qint64 number);
    static Cell ReadCell(Bytes& place, const Table& table, Range& numbers);
    static bool IsRow(Bytes place, const Table& table, Range& numbers);
    Values ReadRow(Bytes place, const Table& table, Range& numbers);

    Database& damaged;
    Database definitions;
    qint64 size = 0;
    std::vector<bool> taken; // by the number of the page
    QMap<QString, Table> tables;
};
