#pragma once

#include <QByteArray>
#include <QString>
#include <optional>

// Text files of other programs, line by line: UTF-16, or each line UTF-8 or else in the letters of older Windows
// programs. Blanks and control characters at a line's end don't count. The first character 26 ends a file: old
// systems fill it up behind that with anything, often with former records.
class TextFile {
public:
    bool Open(const QString& file, QString& problem); // false with the reason
    bool NextLine();                                  // false at the end
    const QString& Line() const { return line; }
    int LineNumber() const { return number; } // from 1

    // How far it is read, in KB
    int Size() const { return int(bytes.size() / 1024); }
    int Place() const { return int(place / 1024); }

private:
    QByteArray bytes; // UTF-8 or the old letters
    qsizetype place = 0;
    QString line;
    int number = 0;
};

// Code page 1252. No byte is lost: those without a letter become the control characters of their numbers.
QString FromWindowsLetters(QByteArrayView bytes);

// A field of a line whose fields stand between commas. A text in quotes may hold commas and quotes, such as
// "Stud 2"x4"": it ends at the first quote that a comma or the line's end follows. Blanks may stand before that
// comma, but "Door 30" , oak" goes on.
struct TextField {
    QString Text;
    bool IsOpen = false; // the quote at the end is missing, so that it took the rest of the line
};
// The one at that place, which moves on behind its comma; beyond the line's length after the last field.
TextField NextField(const QString& line, qsizetype& place);

// Whether an amount such as 12,000.00 lacks its quotes, so that the field just read is only its beginning: the rest
// stands at that place, and makes more fields than are to follow or can't be a number of its own.
bool IsCutAmount(const QString& field, const QString& line, qsizetype place, qsizetype following);

// An amount or another number in such a file or a spreadsheet, such as "$ (1,234.50)" or "1.5E-05". Nothing is 0, and
// so is the "$ -" that a spreadsheet shows for it. None for any other text, also one that begins with a number, and for
// what no amount may be.
std::optional<double> ReadAmount(const QString& text);
// The same of an item, which may name its unit too, such as "100 SQ FT" or "5.50 each".
std::optional<double> ReadAmountOfItem(const QString& text);
// Whether it names hundreds or thousands while the item's own unit is another, as "450/M" does of one that is counted
// in pieces, or the other way. "12/case" may be of unit "C".
bool IsOfOtherUnit(const QString& text, const QString& own);
