#pragma once

#include "shared/workbook/Workbook.h"

// What the readers of both kinds of workbooks share. The files come from outside: whatever is wrong with one
// ends its reading with UnreadableWorkbook.
struct UnreadableWorkbook {
    QString Reason;
};
[[noreturn]] inline void RefuseWorkbook(const char* reason) {
    throw UnreadableWorkbook{QString::fromLatin1(reason)};
}
[[noreturn]] inline void DamagedWorkbook() {
    RefuseWorkbook("The workbook is damaged.");
}
[[noreturn]] inline void ProtectedWorkbook() {
    RefuseWorkbook("The workbook is protected by a password.  Please open it in Excel, save it there without "
                   "one, and choose it again.");
}
[[noreturn]] inline void ForeignWorkbook() { // Excel opens texts and web pages that are named .xls
    RefuseWorkbook("The file is not an Excel workbook.  Please open it in Excel, save it there as an Excel "
                   "workbook, and choose that one.");
}
constexpr qint64 LargestWorkbook = 200'000'000; // bytes, and of one part unpacked

// How the cells' styles show numbers.
class CellStyles {
public:
    void DefineFormat(int format, QString code);
    void AddStyle(int format);
    QString NumberText(double number, int style) const;
    bool DaysFrom1904 = false;

private:
    QHash<int, bool> formats; // that the workbook defines: whether they show dates
    QList<bool> styles;       // whether they show dates
};

QList<Workbook::Sheet> ReadPackedWorkbook(const QString& file);
QList<Workbook::Sheet> ReadBinaryWorkbook(const QByteArray& file);
