/*
 * Reads the older books' files and decodes their columns on demand. A name becomes a path, Content
 * loads that file whole, and the other readers cut it up by line break or by fixed length into
 * SourceRecords. Damaged fields don't stop the reading: a number falls back to 0 and a date to the
 * nearest real day. A file that can't be opened, or "Cancel" at a corrupt record, throws
 * Abandoned.
 */
#include "conversion/SablecrestFiles.h"

#include "jc/JCLibrary.h"
#include "shared/TextFile.h"
#include "shared/data/Database.h"
#include "shared/values/Values.h"
#include <QFile>
#include <QFileInfo>
#include <cmath>

QString SourceRecord::Text(int from, int to) const {
    QString text = FromWindowsLetters(bytes.mid(from - 1, to - from + 1));
    for (QChar& letter : text)
        if (letter < u' ') letter = u' '; // fields may be filled up with NUL
    return text.trimmed();
}

double SourceRecord::Number(int from, int to) const {
    const QByteArray text = bytes.mid(from - 1, to - from + 1).trimmed();
    for (qsizetype length = text.size(); length > 0; --length) {
        bool isNumber = false;
        const double number = text.left(length).toDouble(&isNumber);
        if (isNumber && std::isfinite(number)) return number;
    }
    return 0;
}

Money SourceRecord::Amount(int from, int to) const {
    return AtoC(Text(from, to));
}

// Two-digit years below 50 belong to 2000, the others to 1900: 49 is 2049, 50 is 1950. February
// 31, 1999 becomes February 28, as the day is held to the length of the month already chosen.
QDate NearestDate(int year, int month, int day) {
    if (year < 1900) year += year < 50 ? 2000 : 1900;
    const QDate first(std::min(year, 9999), std::clamp(month, 1, 12), 1);
    return first.addDays(std::clamp(day, 1, first.daysInMonth()) - 1);
}

QString ClassOfDigit(const QString& digit) {
    const int number = digit.toInt();
    return number >= 1 && number <= 6 ? CostClassLetters.mid(number - 1, 1) : QStringLiteral("M");
}

// An empty date field may still hold its slashes, and "/  /" is what trimming leaves of them.
// Without this test it would become a real date.
static bool IsNoDate(const QString& text) {
    return text.isEmpty() || text == u"/  /";
}

QDate SourceRecord::YearFirst(int from) const {
    if (IsNoDate(Text(from, from + 9))) return {};
    return NearestDate(Whole(from, from + 3), Whole(from + 5, from + 6), Whole(from + 8, from + 9));
}

QDate SourceRecord::MonthFirst(int from) const {
    if (IsNoDate(Text(from, from + 9))) return {};
    return NearestDate(Whole(from + 6, from + 9), Whole(from, from + 1), Whole(from + 3, from + 4));
}

// Company 7 gives the extension ".007". The folder gets a closing separator of the kind it already
// uses, so "C:/old" becomes "C:/old/"; without any slash it gets a backslash.
SablecrestFiles::SablecrestFiles(const QString& company, const QString& folder)
    : folder(folder.trimmed()),
      suffix(QStringLiteral(".%1").arg(DigitsToNumber(company), 3, 10, QLatin1Char('0'))) {
    if (!this->folder.endsWith(u'/') && !this->folder.endsWith(u'\\'))
        this->folder += this->folder.contains(u'/') ? u'/' : u'\\';
}

bool SablecrestFiles::Has(const QString& name) const {
    return QFileInfo(FindFile(Path(name))).isFile();
}

bool SablecrestFiles::HasAll(const QStringList& names) const {
    for (const QString& name : names) {
        if (Has(name)) continue;
        AppMsgBox(QStringLiteral("File not found: ") + Path(name));
        return false;
    }
    return true;
}

QByteArray SablecrestFiles::Content(const QString& name) const {
    QFile file(FindFile(Path(name)));
    if (!file.open(QIODevice::ReadOnly)) {
        AppMsgBox(QStringLiteral("%1 cannot be read.\n%2").arg(Path(name), file.errorString()),
                  ExclamationIcon, SablecrestTitle);
        throw Abandoned{};
    }
    // Old text files may end in Ctrl-Z bytes. Left in place, they would look to Records like one
    // more record, a corrupt one.
    QByteArray content = file.readAll();
    while (content.endsWith('\x1a')) content.chop(1);
    return content;
}

QList<SourceRecord> SablecrestFiles::Lines(const QString& name) const {
    QList<SourceRecord> lines;
    if (!Has(name)) return lines;
    for (const QByteArray& line : Content(name).split('\n'))
        if (!line.trimmed().isEmpty()) lines.append(SourceRecord(line));
    return lines;
}

SourceRecord SablecrestFiles::FirstLine(const QString& name) const {
    const QByteArray content = Content(name);
    return SourceRecord(content.left(content.indexOf('\n')));
}

QList<SourceRecord> SablecrestFiles::Records(const QString& name, int length, const QString& task,
                                             const QString& item) const {
    QList<SourceRecord> records;
    const QByteArray content = Content(name);
    Progress progress(task, int(content.size() / length));
    progress.Reached(item);
    for (qsizetype at = 0; at < content.size(); at += length) {
        const QByteArray record = content.mid(at, length);
        if (record.trimmed().isEmpty()) continue; // emptied, or the end of the file
        const bool isLast = at + length >= content.size();
        // With a length of 146 the line feed must be at index 145. A last record without one
        // passes from 144 bytes on, as both CR and LF may be absent.
        const qsizetype end = record.indexOf('\n');
        // The last one may lack its line end.
        const bool isWhole = end == length - 1 || (isLast && end < 0 && record.size() >= length - 2);
        if (!isWhole) {
            const qsizetype blocks = std::min(at + length, content.size()) / 128 * 128;
            const QString problem =
                QStringLiteral("%1 data is corrupt around line %2\n\nRecord: %3")
                    .arg(Path(name), QString::number(blocks / length), QString::fromLatin1(record));
            if (AppMsgBox(problem, OKCancel | InformationIcon, SablecrestTitle) != AnswerOK)
                throw Abandoned{};
        }
        // After "OK" the damaged record is kept as it is, and the next is still sought at the
        // fixed distance.
        records.append(SourceRecord(record));
        progress.Advance();
    }
    return records;
}
