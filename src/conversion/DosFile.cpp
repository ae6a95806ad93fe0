#include "conversion/DosFile.h"

#include "shared/data/Database.h"
#include <QDir>
#include <QFile>
#include <cmath>

// Records

namespace {

// In code page 850, which has all accented letters of 437 in the same places.
QString FromDos(const QByteArray& bytes) {
    static constexpr char16_t upperHalf[] =
        u"ÇüéâäàåçêëèïîìÄÅÉæÆôöòûùÿÖÜø£Ø×ƒáíóúñÑªº¿®¬½¼¡«»░▒▓│┤ÁÂÀ©╣║╗╝¢¥┐└┴┬├─┼ãÃ╚╔╩╦╠═╬¤"
        u"ðÐÊËÈıÍÎÏ┘┌█▄¦Ì▀ÓßÔÒõÕµþÞÚÛÙýÝ¯´\u00AD±‗¾¶§÷¸°¨·¹³²■\u00A0";
    static_assert(std::size(upperHalf) == 128 + 1);
    QString text;
    for (const char byte : bytes) {
        const auto code = uchar(byte);
        text += QChar(code < 32 ? u' ' : code < 128 ? char16_t(code) : upperHalf[code - 128]);
    }
    return text;
}

// Codes of ten digits are the largest numbers in the files.
constexpr double Largest = 1e11;

// Takes the first field off the line; nothing when it is empty. Not readable is what is neither a text nor a
// number.
QVariant NextField(QByteArray& line, bool& readable) {
    line = line.trimmed();
    QVariant value;
    qsizetype end = 0;
    if (line.startsWith('"')) {
        const qsizetype quote = line.indexOf('"', 1);
        if (quote < 0) readable = false;
        if (quote > 1) value = ProperCase(FromDos(line.mid(1, quote - 1)));
        end = line.indexOf(',', std::max<qsizetype>(quote, 0));
    } else {
        end = line.indexOf(',');
        QByteArray number = (end < 0 ? line : line.left(end)).trimmed();
        number.replace('D', 'E'); // the exponent of a long number
        bool isNumber = false;
        const double read = number.toDouble(&isNumber);
        if (isNumber) {
            readable &= std::abs(read) < Largest; // also not a number at all
            if (std::abs(read) < Largest) value = read;
        } else if (!number.isEmpty()) {
            value = FromDos(number);
            readable = false;
        }
    }
    line = end < 0 ? QByteArray() : line.mid(end + 1);
    return value;
}

} // namespace

DosRecord::DosRecord(int position, const QByteArray& line) : position(position) {
    for (QByteArray rest = line.trimmed(); !rest.isEmpty();) fields.append(NextField(rest, readable));
}

QString DosRecord::Text(int field) const {
    const QVariant value = fields.value(field - 1);
    return value.typeId() == QMetaType::Double ? QString::number(value.toDouble(), 'f', 0) : value.toString();
}

double DosRecord::Number(int field) const {
    return fields.value(field - 1).toDouble();
}

qint64 DosRecord::Whole(int field) const {
    return qint64(std::nearbyint(std::clamp(Number(field), -1e15, 1e15)));
}

int DosRecord::Small(int field) const {
    return int(
        std::clamp<qint64>(Whole(field), std::numeric_limits<int>::min(), std::numeric_limits<int>::max()));
}

Money DosRecord::Amount(int field) const {
    return AtoC(Number(field));
}

QDate DosRecord::Date(int field) const {
    return DateFromMMDDYY(Whole(field));
}

// Files

DosFile::DosFile(const QString& folder, const QString& name, int company) {
    Path = folder;
    if (!Path.endsWith(u'\\') && !Path.endsWith(u'/')) Path += QDir::separator();
    Path += QStringLiteral("%1.DA%2").arg(name).arg(company);
    QFile file(FindFile(Path));
    present = file.open(QFile::ReadOnly);
    if (!present) return;
    QByteArray content = file.readAll();
    // Character 26 is how DOS marks a file's end.
    while (!content.isEmpty() && QByteArrayView("\x1A\0\r\n ", 5).contains(content.back())) content.chop(1);
    if (!content.isEmpty()) lines = content.split('\n');
}

QString DosFile::Name() const {
    return QString(Path).replace(u'\\', u'/').section(u'/', -1);
}

QList<DosRecord> DosFile::Records(int fields, QStringList& leftOut) const {
    QList<DosRecord> records;
    for (int i = 0; i < Count(); ++i) {
        if (lines[i].trimmed().isEmpty()) continue;
        const DosRecord record = Line(i);
        if (record.IsWhole(fields))
            records.append(record);
        else
            leftOut << QStringLiteral("%1: line %2 cannot be read.").arg(Name()).arg(i + 1);
    }
    return records;
}

DosRecord DosFile::Values() const {
    QByteArray all;
    for (const QByteArray& line : lines) all += line.trimmed() + ',';
    return {1, all};
}

// Values

QDate DateFromMMDDYY(qint64 number) {
    if (number <= 10099) return {};
    qint64 monthAndDay = number / 100;
    while (monthAndDay > 9999) monthAndDay /= 100;
    const int year = int(number % 100), month = int(monthAndDay / 100), day = int(monthAndDay % 100);
    const int century = year < 30 ? 2000 : 1900;
    for (int tried = day; tried == day || tried >= 27; --tried)
        if (const QDate date(century + year, month, tried); date.isValid()) return date;
    return {};
}

QString DosState(int number) {
    if (number == 52) return QStringLiteral("PR");
    int counted = 0;
    for (const State& state : States) {
        const QString code = QString::fromLatin1(state.Code);
        if (code.isEmpty() || code == u"GU" || code == u"PR" || code == u"VI") continue;
        if (++counted == number) return code;
    }
    return {};
}

namespace {

QString WithoutTail(QString line) { // blanks and commas
    while (line.endsWith(u' ') || line.endsWith(u',')) line.chop(1);
    return line;
}

bool IsAlphabetic(const QString& text) {
    return std::all_of(text.begin(), text.end(),
                       [](QChar c) { return c.toUpper() >= u'A' && c.toUpper() <= u'Z'; });
}

// "Texas" is TX; of what is no state's name the beginning.
QString StateNamed(const QString& name) {
    for (const State& state : States)
        if (*state.Code && name.compare(QLatin1String(state.Name), Qt::CaseInsensitive) == 0)
            return QString::fromLatin1(state.Code);
    return name.left(2);
}

bool IsNumeric(const QString& text) {
    bool isNumber = false;
    QString(text).remove(u',').trimmed().toDouble(&isNumber);
    return isNumber;
}

} // namespace

DosAddress::DosAddress(const QString& line1, const QString& line2, const QString& line3)
    : Lines{line1, line2, line3} {
    Split();
}

void DosAddress::Split() {
    std::array<QString, 3> lines = Lines;
    int n = 2;
    const auto skipEmpty = [&] {
        for (;; --n) {
            lines[n] = WithoutTail(lines[n]);
            if (n == 0 || !lines[n].isEmpty()) return !lines[n].isEmpty();
        }
    };
    if (!skipEmpty()) return;
    QString& last = lines[n];
    if (last.size() > 9 && last[last.size() - 5] == u'-' && IsNumeric(last.mid(last.size() - 10, 5)) &&
        IsNumeric(last.right(4)))
        Zip = last.right(10);
    else if (last.size() > 4 && IsNumeric(last.right(5)))
        Zip = last.right(5);
    if (!Zip.isEmpty()) {
        last.chop(Zip.size());
        if (last.isEmpty() && --n < 0) return;
    }
    if (!skipEmpty()) return;

    QString& place = lines[n];
    if (place.size() < 2) return;
    const qsizetype comma = place.indexOf(u',');
    const QChar before = place.size() > 2 ? place[place.size() - 3] : QChar(u' ');
    if ((before == u' ' || before == u',') && IsAlphabetic(place.right(2))) {
        State = place.right(2).toUpper();
        place.chop(2);
    } else if (comma >= 0 && before != u' ' && before != u',') {
        State = StateNamed(place.mid(comma + 1).trimmed());
        place.truncate(comma);
    }
    if (State.isEmpty() || (place.isEmpty() && n == 0)) return;
    if (!skipEmpty()) return;
    City = lines[n].trimmed();
    lines[n].clear();
    Lines = lines;
}
