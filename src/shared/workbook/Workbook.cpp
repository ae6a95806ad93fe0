#include "shared/workbook/WorkbookReaders.h"

#include "shared/values/Values.h"
#include <QFile>
#include <QRegularExpression>
#include <cmath>

namespace {

constexpr qsizetype MostCells = 2'000'000; // a budget or an estimate has a few thousand
constexpr int LastRow = 1'048'576, LastColumn = 16'384;

} // namespace

bool Workbook::Open(const QString& file) {
    sheets.clear();
    problem.clear();
    QFile content(file);
    if (!content.open(QIODevice::ReadOnly)) {
        problem = content.errorString();
        return false;
    }
    try {
        if (content.size() > LargestWorkbook) RefuseWorkbook("The workbook is too large.");
        const QByteArray start = content.peek(4);
        if (start == QByteArray("PK\3\4", 4))
            sheets = ReadPackedWorkbook(file);
        else if (start == QByteArray("\xD0\xCF\x11\xE0", 4))
            sheets = ReadBinaryWorkbook(content.readAll());
        else
            ForeignWorkbook();
        return true;
    } catch (const UnreadableWorkbook& unreadable) {
        problem = unreadable.Reason;
        return false;
    }
}

bool Workbook::IsError(const QString& cell) {
    return cell == u"#N/A" || (cell.startsWith(u'#') && (cell.endsWith(u'!') || cell.endsWith(u'?')));
}

void Workbook::Sheet::Set(int row, int column, const QString& text) {
    if (row < 1 || row > LastRow || column < 1 || column > LastColumn) DamagedWorkbook();
    if (text.trimmed().isEmpty()) return;
    if (Cells.size() >= MostCells) RefuseWorkbook("The workbook is too large.");
    Cells.insert(Place(row, column), text);
    Rows = std::max(Rows, row);
    Columns = std::max(Columns, column);
}

// A format shows dates when it has a letter of one outside of texts and brackets.
void CellStyles::DefineFormat(int format, QString code) {
    static const QRegularExpression fixed(
        QStringLiteral("\"[^\"]*\"|\\[[^\\]]*\\]|\\\\.|_.|\\*.|General|Standard"));
    static const QRegularExpression letters(QStringLiteral("[dmyhs]"),
                                            QRegularExpression::CaseInsensitiveOption);
    formats.insert(format, code.remove(fixed).contains(letters));
}

void CellStyles::AddStyle(int format) {
    styles << formats.value(format, (format >= 14 && format <= 22) || (format >= 45 && format <= 47));
}

QString CellStyles::NumberText(double number, int style) const {
    if (!std::isfinite(number)) return {};
    if (styles.value(style) && number >= 1 && number < 3'000'000) // days
        return DateText((DaysFrom1904 ? QDate(1904, 1, 1) : QDate(1899, 12, 30)).addDays(qint64(number)));
    return QString::number(number, 'f', QLocale::FloatingPointShortest);
}

CellCode ParseCellCode(const QString& text) {
    static const QRegularExpression form(QStringLiteral("^([A-Za-z]{1,3})([0-9]{1,7})$"));
    const QRegularExpressionMatch match = form.match(text.trimmed());
    if (!match.hasMatch()) return {};
    int column = 0;
    for (QChar letter : match.captured(1).toUpper()) column = column * 26 + letter.unicode() - 'A' + 1;
    const int row = match.captured(2).toInt();
    return row < 1 || row > LastRow || column > LastColumn ? CellCode() : CellCode{row, column};
}

QString CellCode::Text() const {
    QString letters;
    for (int left = Column; left > 0; left = (left - 1) / 26)
        letters.prepend(QLatin1Char(char('A' + (left - 1) % 26)));
    return letters + QString::number(Row);
}
