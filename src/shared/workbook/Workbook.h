#pragma once

#include <QHash>
#include <QList>
#include <QString>

// The cells of a spreadsheet workbook, read whole: the old binary kind (.xls) and the newer one (.xlsx), told
// apart by their content. Rows, columns and sheets count from 1, as their users do; charts are no sheets.
//
// A cell is a text: numbers without format ("1200.5"), dates as the program shows them ("03/31/2010"), the
// last result of a formula. Some programs write formulas without results, which only a spreadsheet program adds: such a
// cell has an error too.
class Workbook {
public:
    static bool IsError(const QString& cell); // "#REF!", but not "#4 rebar"
    bool Open(const QString& file);           // false with the reason in Problem
    const QString& Problem() const { return problem; }

    int Sheets() const { return int(sheets.size()); }
    QString Name(int sheet) const { return sheets[sheet - 1].Name; }
    QString Cell(int sheet, int row, int column) const {
        return sheets[sheet - 1].Cells.value(Place(row, column));
    }
    int Rows(int sheet) const { return sheets[sheet - 1].Rows; } // down to the last that is not empty
    int Columns(int sheet) const { return sheets[sheet - 1].Columns; }

    struct Sheet {
        QString Name;
        QHash<quint64, QString> Cells; // those that are not empty
        int Rows = 0, Columns = 0;
        void Set(int row, int column, const QString& text);
    };

private:
    static quint64 Place(int row, int column) { return quint64(row) << 32 | quint32(column); }

    QList<Sheet> sheets;
    QString problem;
};

// "C2" is row 2, column 3.
struct CellCode {
    int Row = 0, Column = 0; // 0: the text named no cell
    bool IsValid() const { return Row > 0; }
    QString Text() const;
};
CellCode ParseCellCode(const QString& text);
