#include "shared/values/RangeList.h"

#include "shared/values/Values.h"
#include <QCache>
#include <QJsonArray>
#include <QJsonDocument>
#include <QRegularExpression>

namespace {

QString Formed(const QString& code, int width) {
    if (width == AsStored) return code.trimmed();
    return width > 0 ? FormatKey(code, width) : QString::number(DigitsToNumber(code));
}

QString InFormula(const QString& value, int width) {
    if (width == 0) return value;
    const QString text = u'"' + QString(value).replace(u'"', QStringLiteral("\"\"")) + u'"';
    return width == AsStored ? QStringLiteral("LowerCase(%1)").arg(text) : text;
}

// The items of a list that names any. Long lists are asked about one code after another.
QList<CodeRange> Items(const QString& list, int width) {
    static QCache<std::pair<QString, int>, QList<CodeRange>> known;
    if (const QList<CodeRange>* read = known.object({list, width})) return *read;
    QList<CodeRange> items;
    for (QString item : SplitRangeList(list)) {
        if (width == AsStored && item.size() > 1 && item.startsWith(u'"') && item.endsWith(u'"'))
            item = item.sliced(1).chopped(1).replace(QStringLiteral("\"\""), QStringLiteral("\""));
        const qsizetype hyphen = width == AsStored ? -1 : item.indexOf(u'-');
        items.append({Formed(item.left(hyphen < 0 ? item.size() : hyphen), width),
                      Formed(hyphen < 0 ? item : item.mid(hyphen + 1), width)});
    }
    known.insert({list, width}, new QList<CodeRange>(items));
    return items;
}

// As a balanced tree: the database takes no deep ones.
QString AnyOf(const QStringList& tests) {
    if (tests.size() < 2) return tests.value(0);
    const qsizetype half = tests.size() / 2;
    return u'(' + AnyOf(tests.first(half)) + QStringLiteral(" OR ") + AnyOf(tests.sliced(half)) + u')';
}

} // namespace

QStringList SplitRangeList(const QString& list) {
    static const QRegularExpression item(QStringLiteral(R"(\s*("(?:[^"]|"")*"(?=\s*(?:,|$))|[^,]+))"));
    QStringList items;
    for (const QRegularExpressionMatch& match : item.globalMatch(list))
        if (const QString found = match.captured(1).trimmed(); !found.isEmpty()) items << found;
    return items;
}

QString RangeListItem(const QString& name) {
    if (!name.contains(u',') && !name.startsWith(u'"')) return name;
    return u'"' + QString(name).replace(u'"', QStringLiteral("\"\"")) + u'"';
}

QList<CodeRange> ParseRangeList(const QString& list, int width) {
    const QList<CodeRange> items = Items(list, width);
    return items.isEmpty() ? QList<CodeRange>{{QString(), QString(std::abs(width), u'Z')}} : items;
}

QString ShownCode(const QString& code) {
    const auto isOfNumber = [](QChar c) { return c == u' ' || (c >= u'0' && c <= u'9'); };
    return code.startsWith(u' ') && std::all_of(code.begin(), code.end(), isOfNumber) ? code.trimmed() : code;
}

bool KeyInRangeList(const QString& list, const QString& key, int width) {
    const QList<CodeRange> items = Items(list, width);
    if (items.isEmpty()) return true;
    if (key.trimmed().isEmpty()) return false;
    const QString sought = Formed(key, width);
    return std::any_of(items.begin(), items.end(), [&](const CodeRange& range) {
        if (width == 0)
            return sought.toLongLong() >= range.From.toLongLong() &&
                   sought.toLongLong() <= range.To.toLongLong();
        return range.From.compare(sought, Qt::CaseInsensitive) <= 0 &&
               sought.compare(range.To, Qt::CaseInsensitive) <= 0;
    });
}

QString RangeListLowestFrom(const QString& list, int width) {
    const QList<CodeRange> ranges = ParseRangeList(list, width);
    return std::min_element(ranges.begin(), ranges.end(),
                            [](const auto& a, const auto& b) { return a.From < b.From; })
        ->From;
}

QString RangeListHighestTo(const QString& list, int width) {
    const QList<CodeRange> ranges = ParseRangeList(list, width);
    return std::max_element(ranges.begin(), ranges.end(),
                            [](const auto& a, const auto& b) { return a.To < b.To; })
        ->To;
}

QString RangeListToFormula(const QString& field, const QString& list, int width) {
    QString name = field.startsWith(u'{') ? field : u'{' + field + u'}';
    if (width == AsStored) name = QStringLiteral("LowerCase(Trim(%1))").arg(name);
    QStringList tests, singles;
    for (const CodeRange& range : Items(list, width)) {
        if (range.From == range.To)
            singles << InFormula(range.From, width);
        else
            tests << name + QStringLiteral(" in ") + InFormula(range.From, width) + QStringLiteral(" to ") +
                         InFormula(range.To, width);
    }
    if (!singles.isEmpty()) tests << name + QStringLiteral(" in [") + singles.join(u',') + u']';
    return tests.isEmpty() ? QString() : u'(' + tests.join(QStringLiteral(" or ")) + u')';
}

SqlCondition& SqlCondition::operator&=(const SqlCondition& other) {
    if (!Text.isEmpty() && !other.Text.isEmpty()) Text += QStringLiteral(" AND ");
    Text += other.Text;
    Bound += other.Bound;
    return *this;
}

SqlCondition RangeListToSQL(const QString& column, const QString& list, int width) {
    SqlCondition condition;
    QStringList tests;
    Values singles;
    const auto key = [width](const QString& value) {
        return width != 0 ? Value(value) : Value(value.toLongLong());
    };
    for (const CodeRange& range : Items(list, width)) {
        if (range.From == range.To) {
            singles.append(key(range.From));
            continue;
        }
        tests << column + QStringLiteral(" BETWEEN ? AND ?");
        condition.Bound << key(range.From) << key(range.To);
    }
    if (!singles.isEmpty())
        tests << (width == AsStored ? QStringLiteral("trim(%1) COLLATE NOCASE IN (%2)")
                                    : QStringLiteral("%1 IN (%2)"))
                     .arg(column, QStringList(singles.size(), QStringLiteral("?")).join(u','));
    condition.Bound += singles;
    condition.Text = AnyOf(tests);
    return condition;
}

QString CodesForSQL(const QStringList& codes) {
    return QString::fromUtf8(QJsonDocument(QJsonArray::fromStringList(codes)).toJson(QJsonDocument::Compact));
}
