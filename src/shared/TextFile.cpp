#include "shared/TextFile.h"

#include "shared/values/Values.h"
#include <QFile>
#include <QRegularExpression>
#include <QStringDecoder>

constexpr qint64 Largest = 64 * 1024 * 1024;

bool TextFile::Open(const QString& path, QString& problem) {
    *this = {};
    QFile file(path);
    if (!file.open(QIODevice::ReadOnly)) {
        problem = file.errorString();
        return false;
    }
    bytes = file.read(Largest + 1);
    if (file.error() != QFile::NoError || bytes.size() > Largest) {
        problem =
            file.error() != QFile::NoError ? file.errorString() : QStringLiteral("The file is too large.");
        return false;
    }
    // The files begin with a quote or a digit, so that UTF-16 is known without a mark too.
    const QByteArray start = bytes.left(2).replace('\0', "");
    const auto encoding =
        QStringConverter::encodingForData(bytes, start.isEmpty() ? u'"' : char16_t(uchar(start[0])))
            .value_or(QStringConverter::Utf8);
    if (encoding != QStringConverter::Utf8)
        bytes = QString(QStringDecoder(encoding)(bytes)).toUtf8();
    else if (bytes.startsWith("\xEF\xBB\xBF"))
        bytes.remove(0, 3);
    if (const auto end = bytes.indexOf('\x1a'); end >= 0) bytes.truncate(end);
    return true;
}

bool TextFile::NextLine() {
    if (place >= bytes.size()) return false;
    const auto isEnd = [](char c) { return c == '\n' || c == '\r'; };
    const auto end = std::find_if(bytes.cbegin() + place, bytes.cend(), isEnd) - bytes.cbegin();
    QByteArrayView read = QByteArrayView(bytes).sliced(place, end - place);
    place = end + (QByteArrayView(bytes).sliced(end).startsWith("\r\n") ? 2 : 1);
    while (!read.isEmpty() && uchar(read.back()) <= ' ') read.chop(1);
    line = QUtf8StringView(read).isValidUtf8() ? QString::fromUtf8(read) : FromWindowsLetters(read);
    line.replace(QChar(), u' '); // old programs fill up their fields with it
    ++number;
    return true;
}

QString FromWindowsLetters(QByteArrayView bytes) {
    static constexpr char16_t from128[] = u"€\u0081‚ƒ„…†‡ˆ‰Š‹Œ\u008DŽ\u008F"
                                          u"\u0090‘’“”•–—˜™š›œ\u009DžŸ";
    QString text = QString::fromLatin1(bytes);
    for (QChar& letter : text)
        if (letter >= QChar(0x80) && letter < QChar(0xA0)) letter = from128[letter.unicode() - 0x80];
    return text;
}

TextField NextField(const QString& line, qsizetype& place) {
    const auto afterBlanks = [&line](qsizetype at) {
        while (at < line.size() && line[at].isSpace()) ++at;
        return at;
    };
    const auto start = afterBlanks(place);
    if (start >= line.size() || line[start] != u'"') {
        const auto comma = line.indexOf(u',', start);
        place = (comma < 0 ? line.size() : comma) + 1;
        return {line.mid(start, place - 1 - start).trimmed()};
    }
    for (auto quote = line.indexOf(u'"', start + 1); quote >= 0; quote = line.indexOf(u'"', quote + 1)) {
        const auto next = afterBlanks(quote + 1);
        if (next < line.size() && line[next] != u',') continue;
        const auto after = afterBlanks(next + 1);
        if (next > quote + 1 && after < line.size() && line[after].isLetter()) continue;
        place = next + 1;
        return {line.mid(start + 1, quote - start - 1)};
    }
    place = line.size() + 1;
    return {line.mid(start + 1), true};
}

bool IsCutAmount(const QString& field, const QString& line, qsizetype place, qsizetype following) {
    static const QRegularExpression beginning(QStringLiteral("^[-($ ]*\\d{1,3}$")),
        rest(QStringLiteral("^ *(0\\d\\d\\.\\d\\d|\\d{3}(\\.\\d\\d)?)\\)? *(,|$)"));
    if (!beginning.match(field).hasMatch()) return false;
    const QRegularExpressionMatch found = rest.match(line.mid(place));
    if (!found.hasMatch()) return false;
    for (; place <= line.size(); --following) NextField(line, place);
    const bool isMore = following == -1 || following == -2; // else another record follows on the line
    return isMore || (found.captured(1).startsWith(u'0') && found.captured(1).contains(u'.'));
}

std::optional<double> ReadAmount(const QString& text) {
    static const QRegularExpression nothing(QStringLiteral("^\\s*(\\$?\\s*-)?\\s*$"));
    if (nothing.match(text).hasMatch()) return 0;
    bool isNumber = false;
    double number = text.toDouble(&isNumber);
    if (!isNumber) {
        const std::optional<QString> typed = ReadWhole(text, KeyFilter::Number);
        if (!typed) return {};
        number = typed->toDouble();
    }
    return std::abs(number) <= 999999999.99 ? std::optional(number) : std::nullopt;
}

static const QRegularExpression& NamedUnit() {
    static const QRegularExpression unit(QStringLiteral("(?<=\\d)[ /]*(?:[Pp]er +)?([A-Za-z][A-Za-z. /]*)$"));
    return unit;
}

std::optional<double> ReadAmountOfItem(const QString& text) {
    return ReadAmount(QString(text).remove(NamedUnit()));
}

bool IsOfOtherUnit(const QString& text, const QString& own) {
    static const QRegularExpression many(QStringLiteral("^([CM])(BF|BM|FBM|SF|LF|FT|WT)?$"));
    const auto multiple = [](const QString& unit) {
        return many.match(unit.toUpper().remove(u'.').trimmed()).captured(1);
    };
    const QString named = NamedUnit().match(text).captured(1);
    return !named.isEmpty() && multiple(named) != multiple(own) &&
           !own.trimmed().startsWith(named[0], Qt::CaseInsensitive);
}
