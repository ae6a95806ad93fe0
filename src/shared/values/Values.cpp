#include "shared/values/Values.h"

#include "shared/Messages.h"
#include <QRegularExpression>
#include <cmath>

namespace {

// What is left of a typed number: digits, minus, point and exponent. A minus may stand behind, as adding
// machines print it.
QString NumberCharacters(const QString& text) {
    QString kept;
    for (QChar c : text)
        if ((c >= u'0' && c <= u'9') || c == u'-' || c == u'.' || c == u'E') kept += c;
    if (kept.endsWith(u'-') && !kept.startsWith(u'-')) kept.prepend(u'-');
    return kept;
}

// The number that the text begins with. No number needs as many characters as a paste can bring.
double LeadingNumber(const QString& text) {
    for (qsizetype length = std::min<qsizetype>(text.size(), 350); length > 0; --length) {
        bool isNumber = false;
        const double number = text.left(length).toDouble(&isNumber);
        if (isNumber && std::isfinite(number)) return number;
    }
    return 0;
}

constexpr double MostMoney = 999999999.99;

double AmountIn(const QString& text) {
    QString typed = text;
    typed.replace(u'(', u'-');
    return LeadingNumber(NumberCharacters(typed));
}

bool IsDigits(const QString& text) {
    return !text.isEmpty() &&
           std::all_of(text.begin(), text.end(), [](QChar c) { return c >= u'0' && c <= u'9'; });
}

// The plain text of a code that reads as a number, empty for any other.
QString PlainNumber(const QString& code) {
    if (IsDigits(code)) {
        qsizetype zeros = 0;
        while (zeros < code.size() - 1 && code[zeros] == u'0') ++zeros;
        return code.mid(zeros);
    }
    for (QChar c : code)
        if (!(c >= u'0' && c <= u'9') && !QStringLiteral("+-.").contains(c)) return {};
    bool isNumber = false;
    const QString number = QString::number(code.toDouble(&isNumber), 'g', 15);
    return isNumber && !number.contains(u'e') ? number : QString();
}

const char* const Units[] = {"No",       "One",     "Two",     "Three",     "Four",     "Five",    "Six",
                             "Seven",    "Eight",   "Nine",    "Ten",       "Eleven",   "Twelve",  "Thirteen",
                             "Fourteen", "Fifteen", "Sixteen", "Seventeen", "Eighteen", "Nineteen"};
const char* const Tens[] = {"",      "",      "Twenty",  "Thirty", "Forty",
                            "Fifty", "Sixty", "Seventy", "Eighty", "Ninety"};

} // namespace

double FNR(double value, int decimals) {
    if (decimals < 0 || decimals > 9) {
        AppMsgBox(QStringLiteral("Invalid argument to FNR()"));
        return value;
    }
    const double scale = std::pow(10.0, decimals);
    return std::trunc(value * scale + (value < 0 ? -0.500001 : 0.500001)) / scale;
}

Money AtoC(double value, int decimals) {
    const double held = std::clamp(value, -MostMoney, MostMoney);
    return Money(held, decimals >= 1 && decimals <= 9 ? decimals : 2);
}

Money AtoC(const QString& text, int decimals) {
    return AtoC(AmountIn(text), decimals);
}

bool IsWithinAmounts(const QString& text) {
    return std::abs(AmountIn(text)) < MostMoney + 0.005;
}

double AsciiToPercentage(const QString& text, double maximum, double minimum, int decimals) {
    return FNR(std::clamp(LeadingNumber(NumberCharacters(text)), minimum, maximum), decimals);
}

QString PercentageText(double percentage, int decimals) {
    return QString::number(FNR(percentage, decimals), 'f', decimals) + u'%';
}

QDate ParseDateEntry(const QString& text) {
    QStringList groups;
    bool inGroup = false;
    for (QChar c : text) {
        const bool digit = c >= u'0' && c <= u'9';
        if (digit && !inGroup) groups.append(QString());
        if (digit) groups.last() += c;
        inGroup = digit;
    }
    if (groups.size() == 1) { // MMDDYY or MMDDYYYY, a leading zero left out
        QString run = groups[0];
        if (run.size() == 5 || run.size() == 7) run.prepend(u'0');
        if (run.size() != 6 && run.size() != 8) return {};
        groups = {run.left(2), run.mid(2, 2), run.mid(4)};
    }
    if (groups.size() < 3 || (groups[2].size() != 2 && groups[2].size() != 4)) return {};
    int year = groups[2].toInt();
    if (groups[2].size() == 2) year += year < 68 ? 2000 : 1900;
    return QDate(year, groups[0].toInt(), groups[1].toInt());
}

QString DateText(const QDate& date) {
    if (!date.isValid()) return {};
    QString text = QStringLiteral("00/00/0000"); // a report shows many: this is ten times as fast as a format
    const auto put = [&text](int number, int last) {
        for (; number > 0; number /= 10) text[last--] = QChar(u'0' + number % 10);
    };
    put(date.month(), 1);
    put(date.day(), 4);
    put(date.year(), 9);
    return text;
}
QDate QuarterStart(const QDate& date) {
    return QDate(date.year(), (date.month() - 1) / 3 * 3 + 1, 1);
}
QDate QuarterEnd(const QDate& date) {
    return QuarterStart(date).addMonths(3).addDays(-1);
}
QDate YearStart(const QDate& date) {
    return QDate(date.year(), 1, 1);
}
QDate YearEnd(const QDate& date) {
    return QDate(date.year(), 12, 31);
}
QDate NextDayOfMonth(const QDate& date, int day) {
    const QDate month = QDate(date.year(), date.month(), 1).addMonths(day < date.day() ? 1 : 0);
    return month.addDays(std::min(day, month.daysInMonth()) - 1);
}

QString MonthText(const QDate& month, const QString& between) {
    return QString::fromLatin1(MonthNames[size_t(month.month())]) + between + QString::number(month.year());
}

QStringList TwelveMonths() {
    QStringList months;
    for (int month = 1; month <= 12; ++month) months << QString::fromLatin1(MonthNames[size_t(month)]);
    return months;
}

// Of a long number the last digits; a zero that they begin with is a leading one then.
static QString NumberKey(const QString& number, int width) {
    return PlainNumber(number.right(width)).rightJustified(width, u' ');
}

QString FormatKey(const QString& code, int width) {
    QString key;
    for (QChar c : code.toUpper())
        if ((c >= u'0' && c <= u'9') || (c >= u'A' && c <= u'Z')) key += c;
    const QString number = PlainNumber(key);
    return number.isEmpty() ? key.left(width) : NumberKey(number, width);
}

QString FormatJobNumber(const QString& code) {
    const QString typed = code.trimmed();
    const QString number = PlainNumber(typed);
    return number.isEmpty() ? typed.left(6) : NumberKey(number, 6);
}

QString NormalizeVendorCode(const QString& code) {
    return FormatKey(code, 6);
}
QString NormalizeInvoiceCode(const QString& code) {
    return FormatKey(code, 10);
}

QString FormatPhone(const QString& text) {
    QStringList groups;
    QString extension;
    bool inGroup = false, inExtension = false;
    for (QChar c : text) {
        if (c.toUpper() == u'X') inExtension = true;
        const bool digit = c >= u'0' && c <= u'9';
        if (digit && inExtension) {
            extension += c;
        } else if (digit) {
            if (!inGroup) groups.append(QString());
            groups.last() += c;
        }
        inGroup = digit;
    }
    QString digits = groups.join(QString());
    if (digits.count(u'0') == digits.size()) return {};
    if (digits.size() > 10 && digits.startsWith(u'1')) digits.remove(0, 1); // the country's
    QString area;
    if (digits.size() > 7) {
        area = digits.left(3);
        digits = digits.mid(3);
        if (digits.size() > 7 && extension.isEmpty()) extension = digits.mid(7);
        digits = digits.left(7);
    } else if (groups.size() == 3) { // a short area code, typed apart
        area = groups[0];
        digits = groups[1].rightJustified(3, u'0') + groups[2].rightJustified(4, u'0');
    }
    digits = digits.rightJustified(7, u'0');
    return (area.isEmpty() ? QString() : u'(' + area.rightJustified(3, u'0') + QStringLiteral(") ")) +
           digits.left(3) + u'-' + digits.mid(3) +
           (extension.isEmpty() ? QString() : QStringLiteral(" x") + extension);
}

QString FormatZipCode(const QString& text) {
    QString code;
    for (QChar c : text)
        if (c.isLetterOrNumber()) code += c;
    return code.size() == 9 && IsDigits(code) ? code.left(5) + u'-' + code.mid(5) : code;
}

QString ProperCase(const QString& text) {
    QString result = text.toLower();
    for (qsizetype i = 0; i < result.size(); ++i) {
        const bool startsWord = i == 0 || !result[i - 1].isLetter();
        if (!startsWord) continue;
        const QStringView rest = QStringView(result).mid(i);
        if (rest.startsWith(u"a ") || rest.startsWith(u"an ") || rest.startsWith(u"the ")) continue;
        const bool possessive = i > 0 && result[i - 1] == u'\'' && result[i] == u's' &&
                                (i + 1 == result.size() || !result[i + 1].isLetter());
        if (!possessive) result[i] = result[i].toUpper();
    }
    return result;
}

QString OverlayRight(const QString& text, const QString& overlay) {
    if (text.trimmed().isEmpty() || overlay.trimmed().isEmpty()) return text;
    return (text.left(std::max<qsizetype>(0, text.size() - overlay.size())) + overlay).right(text.size());
}

QString RemoveBlanks(const QString& text) {
    return QString(text).remove(u' ');
}
QString EscapeAmpersands(const QString& text) {
    return text.trimmed().replace(QStringLiteral("&"), QStringLiteral("&&"));
}

QString StripAmpersands(const QString& text) {
    QString result;
    for (qsizetype i = 0; i < text.size(); ++i) {
        if (text[i] == u'&' && ++i >= text.size()) break;
        result += text[i];
    }
    return result;
}

qint64 DigitsToNumber(const QString& text) {
    QString digits;
    for (QChar c : text)
        if ((c >= u'0' && c <= u'9') || (c == u'-' && digits.isEmpty())) digits += c;
    return digits.toLongLong();
}

double TextToDouble(const QString& text) {
    bool isNumber = false;
    if (text.contains(u'E', Qt::CaseInsensitive) && text.toDouble(&isNumber) != 0 && isNumber)
        return 0; // exponent form
    return LeadingNumber(NumberCharacters(text).remove(u'E'));
}

bool TextToBoolean(const QString& text) {
    return text.startsWith(u'Y', Qt::CaseInsensitive) || text == u"1" || text == u"-1" || text == u"True";
}

QChar FilterKeyAscii(QChar key, KeyFilter kind) {
    if (key < u' ' || key > QChar(127)) return key;
    const QChar upper = key.toUpper();
    const bool digit = key >= u'0' && key <= u'9', letter = upper >= u'A' && upper <= u'Z';
    const auto one = [key](const char16_t* characters) { return QStringView(characters).contains(key); };
    switch (kind) {
    case KeyFilter::Date:
        return digit || one(u"/-") ? key : QChar();
    case KeyFilter::Number:
        return digit || one(u"-.") ? key : QChar();
    case KeyFilter::Percentage:
        return digit || one(u"-.%") ? key : QChar();
    case KeyFilter::Digits:
        return digit ? key : QChar();
    case KeyFilter::UpperCode:
        return digit || letter ? upper : QChar();
    case KeyFilter::Code:
        return digit || letter ? key : QChar();
    case KeyFilter::CostClass:
        return QStringView(u"LMSECO").contains(upper) ? upper : QChar();
    case KeyFilter::YesNo:
        return QStringView(u"YN01").contains(upper) ? upper : QChar();
    case KeyFilter::Hexadecimal:
        return digit || key == u' ' || (upper >= u'A' && upper <= u'F') ? upper : QChar();
    case KeyFilter::SignedAmount:
        return digit || one(u"-.") || upper == u'C' || upper == u'D' ? upper : QChar();
    case KeyFilter::Any:
        break;
    }
    return key;
}

namespace {

std::optional<QString> ReadWholeNumber(QString text, KeyFilter kind) {
    QString side;
    if (kind == KeyFilter::SignedAmount && (text.endsWith(u'C') || text.endsWith(u'D'))) {
        side = text.last(1);
        text.chop(1);
    }
    if (text.startsWith(QStringLiteral("$("))) text.remove(0, 1); // as spreadsheets write it
    const bool inParentheses = text.startsWith(u'(') && text.endsWith(u')');
    if (inParentheses) text = text.mid(1, text.size() - 2);
    static const QRegularExpression shape(
        QStringLiteral("^(-?)\\$?(-?)((?:\\d{1,3}(?:,\\d{3})+|\\d*)(?:\\.\\d*)?)(%?)(-?)$"));
    const QRegularExpressionMatch parts = shape.match(text);
    QString number = parts.captured(3);
    number.remove(u',');
    const auto signs =
        inParentheses + parts.captured(1).size() + parts.captured(2).size() + parts.captured(5).size();
    const bool isPercent = !parts.captured(4).isEmpty();
    if (!number.contains(QRegularExpression(QStringLiteral("\\d"))) || signs > 1 ||
        (isPercent && kind != KeyFilter::Percentage))
        return {};
    return (signs ? QStringLiteral("-") : QString()) + number + side;
}

} // namespace

std::optional<QString> ReadWhole(const QString& text, KeyFilter kind) {
    const auto has = [](const QString& value, const char* shape) {
        return QRegularExpression(QLatin1String(shape)).match(value).hasMatch();
    };
    const QString value = text.trimmed();
    switch (kind) {
    case KeyFilter::Any:
        return text;
    case KeyFilter::Number:
    case KeyFilter::Percentage:
    case KeyFilter::SignedAmount:
        return ReadWholeNumber(RemoveBlanks(value.toUpper()).replace(QChar(0x2212), u'-'), kind);
    case KeyFilter::Date: {
        const QDate sorted = QDate::fromString(value, Qt::ISODate); // as files and databases write it
        const QDate date = has(value, "^\\d{4}-\\d\\d-\\d\\d$") ? sorted : ParseDateEntry(value);
        const bool isDate =
            has(value, "^(\\d{6}|\\d{8}|\\d{4}-\\d\\d-\\d\\d|\\d\\d?([/-])\\d\\d?\\2(\\d\\d|\\d{4}))$");
        return isDate && date.isValid() ? std::optional(DateText(date)) : std::nullopt;
    }
    case KeyFilter::Digits: {
        // Cards, phones and the like are written in groups.
        const bool inGroups =
            value.count(QRegularExpression(QStringLiteral("\\d"))) >= 7 && has(value, "^[\\d() -]+$");
        if (!inGroups && !has(value, "^(\\d+|\\d{1,3}(,\\d{3})+)$")) return {};
        return QString(value).remove(QRegularExpression(QStringLiteral("\\D")));
    }
    case KeyFilter::YesNo:
        if (!has(value.toUpper(), "^(Y|YES|N|NO|0|1)$")) return {};
        return value.left(1).toUpper();
    default:
        break;
    }
    QString taken;
    for (const QChar c : value) {
        if (c == u'-' && (kind == KeyFilter::UpperCode || kind == KeyFilter::Code)) continue; // INV-1001
        const QChar key = c > QChar(127) ? QChar() : FilterKeyAscii(c, kind);
        if (key < u' ') return {};
        taken += key;
    }
    return taken;
}

QString NumberInWords(int number) {
    if (number <= 0) return QStringLiteral("No");
    QStringList words;
    if (number >= 100) words << QString::fromLatin1(Units[number / 100 % 10]) + QStringLiteral(" Hundred");
    const int rest = number % 100;
    if (rest >= 20)
        words << QString::fromLatin1(Tens[rest / 10]) +
                     (rest % 10 ? u'-' + QString::fromLatin1(Units[rest % 10]) : QString());
    else if (rest > 0)
        words << QString::fromLatin1(Units[rest]);
    return words.join(u' ');
}

AmountLines AmountInWords(Money amount) {
    const qint64 cents = amount.Rounded().Abs().Units() / (Money::Scale / 100);
    const int millions = int(cents / 100000000), thousands = int(cents / 100000 % 1000),
              dollars = int(cents / 100 % 1000);
    QStringList high;
    if (millions) high << NumberInWords(millions) + QStringLiteral(" Million");
    if (thousands) high << NumberInWords(thousands) + QStringLiteral(" Thousand");
    AmountLines lines;
    const bool movedDown = !high.isEmpty() && dollars == 0;
    lines.Second = (movedDown ? high.join(u' ') : NumberInWords(dollars)) + QStringLiteral(" Dollars");
    if (!high.isEmpty() && !movedDown)
        lines.First = QStringLiteral("** ") + high.join(u' ') + QStringLiteral(" **");
    const int rest = int(cents % 100);
    if (rest == 0)
        lines.Second += QStringLiteral(" And No Cents");
    else if (rest == 1)
        lines.Second += QStringLiteral(" And 1 Cent");
    else
        lines.Second += QStringLiteral(" And %1 Cents").arg(rest, 2, 10, QLatin1Char('0'));
    lines.Second = QStringLiteral("** ") + lines.Second + QStringLiteral(" **");
    return lines;
}

const std::array<const char*, 13> MonthNames = {"January", "January",  "February", "March",  "April",
                                                "May",     "June",     "July",     "August", "September",
                                                "October", "November", "December"};

const std::array<State, 55> States = {{
    {"", "unknown state"},   {"AL", "Alabama"},
    {"AK", "Alaska"},        {"AZ", "Arizona"},
    {"AR", "Arkansas"},      {"CA", "California"},
    {"CO", "Colorado"},      {"CT", "Connecticut"},
    {"DE", "Delaware"},      {"DC", "District of Columbia"},
    {"FL", "Florida"},       {"GA", "Georgia"},
    {"GU", "Guam"},          {"HI", "Hawaii"},
    {"ID", "Idaho"},         {"IL", "Illinois"},
    {"IN", "Indiana"},       {"IA", "Iowa"},
    {"KS", "Kansas"},        {"KY", "Kentucky"},
    {"LA", "Louisiana"},     {"ME", "Maine"},
    {"MD", "Maryland"},      {"MA", "Massachusetts"},
    {"MI", "Michigan"},      {"MN", "Minnesota"},
    {"MS", "Mississippi"},   {"MO", "Missouri"},
    {"MT", "Montana"},       {"NE", "Nebraska"},
    {"NV", "Nevada"},        {"NH", "New Hampshire"},
    {"NJ", "New Jersey"},    {"NM", "New Mexico"},
    {"NY", "New York"},      {"NC", "North Carolina"},
    {"ND", "North Dakota"},  {"OH", "Ohio"},
    {"OK", "Oklahoma"},      {"OR", "Oregon"},
    {"PA", "Pennsylvania"},  {"PR", "Puerto Rico"},
    {"RI", "Rhode Island"},  {"SC", "South Carolina"},
    {"SD", "South Dakota"},  {"TN", "Tennessee"},
    {"TX", "Texas"},         {"UT", "Utah"},
    {"VT", "Vermont"},       {"VI", "Virgin Islands"},
    {"VA", "Virginia"},      {"WA", "Washington"},
    {"WV", "West Virginia"}, {"WI", "Wisconsin"},
    {"WY", "Wyoming"},
}};
