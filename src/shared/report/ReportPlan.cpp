/*
 * Turns a report template and the report's settings into a plan for printing: one SQL query with
 * its bound constants, and the texts, columns, groups and lines that refer to the query's columns
 * by number. Formulas, tables and the selection are read first, because everything after them
 * compiles formulas against those names. Each formula goes through a scope: one for rows, where a
 * field is plain SQL, and one for totals, where a field or sum is a placeholder tied to a query
 * column. Both scopes register what they need in one shared, growing list of selected columns. The
 * query is therefore written last, when no more columns or sort keys can be added.
 */
#include "shared/report/ReportPlan.h"

#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/data/Layouts.h"
#include "shared/report/clsReport.h"
#include <QScopedValueRollback>
#include <QSet>
#include <QTime>
#include <cmath>

namespace {

constexpr float Gap = 2;            // between columns
constexpr float PortraitWidth = 96; // characters of the usual size across a page
constexpr float LandscapeWidth = 128;
constexpr float LargestPortraitWidth = 118; // in smaller letters
constexpr float LineHeight = 2.1F;          // in widths of a digit
constexpr float PaperRatio = 10.0F / 7.5F;  // of the printable part

// Makes an SQL identifier, doubling any quote inside it: a"b becomes "a""b". Names with spaces
// also stay in one piece this way.
QString Quoted(const QString& name) {
    QString doubled = name;
    return u'"' + doubled.replace(u'"', QStringLiteral("\"\"")) + u'"';
}

// Name keeps the spelling of the record, which goes into the SQL, while the map that holds these
// entries is keyed in lower case.
struct KnownField {
    QString Name;
    ValueKind Kind;
    int Size;
};
// Name is the alias if the template gives one with "as", since that is the name by which formulas
// refer to the table.
struct KnownTable {
    QString Name;
    QMap<QString, KnownField> Fields; // by name in lower case
};
// Without HasFormat the Format means nothing, and a figure made from the formula is shown by the
// kind of its value.
struct KnownFormula {
    QString Name;
    Formula Value;
    ReportFormat Format;
    bool HasFormat = false;
};

// The format a figure gets first; a "format" on its column, or on the formula it refers to,
// replaces it afterwards.
ReportFormat FormatOf(ValueKind kind) {
    switch (kind) {
    case ValueKind::Money:
        return {ReportFormat::Amount, 2};
    case ValueKind::Date:
        return {ReportFormat::Date};
    case ValueKind::Time:
        return {ReportFormat::Time};
    case ValueKind::YesNo:
        return {ReportFormat::YesNo};
    default:
        return {};
    }
}

ReportFormat FormatNamed(const TemplateElement& element) {
    const QString name = element.Attribute("format");
    static const QMap<QString, ReportFormat> formats{
        {QStringLiteral("amount"), {ReportFormat::Amount, 2}},
        {QStringLiteral("dollars"), {ReportFormat::Dollars, 2}},
        {QStringLiteral("percent"), {ReportFormat::Percent, 2}},
        {QStringLiteral("date"), {ReportFormat::Date}},
        {QStringLiteral("time"), {ReportFormat::Time}},
        {QStringLiteral("yesno"), {ReportFormat::YesNo}},
        {QStringLiteral("mark"), {ReportFormat::Mark}},
        {QStringLiteral("plain"), {ReportFormat::Plain}},
    };
    // A single digit is a format of its own, so "3" gives Number with 3. It is tested before the
    // map, which has no digits and would report it as unknown.
    if (name.size() == 1 && name[0].isDigit()) return {ReportFormat::Number, name[0].digitValue()};
    if (!formats.contains(name)) element.Mistake(QStringLiteral("the format \"%1\" is unknown").arg(name));
    return formats[name];
}

} // namespace

class ReportPlanner {
public:
    ReportPlanner(const clsReport& report, const TemplateElement& root, Database& database)
        : report(report), root(root), database(database) {}

    ReportPlan Plan() {
        // The first list holds the attributes that may occur, the second the child elements.
        root.Allow("title wide", "formula table select subtitle page column sort group detail total nothing");
        if (root.Name != u"report") root.Mistake(QStringLiteral("a template begins with <report>"));
        ReadFormulas();
        ReadTables();
        ReadSelection();
        plan.Company = ControlInfo().Read() ? ControlInfo().CompanyName() : Session().CompanyName;
        // ReadFormulas has to run before this, since the default title is itself a formula; its
        // text is empty until the template or the report sets another.
        plan.Title = Fixed(root, root.Attribute("title", QStringLiteral("{@ReportTitle}")));
        plan.Printed = QStringLiteral("Printed %1 %2")
                           .arg(DateText(QDate::currentDate()), Fixed(root, QStringLiteral("{@PrintTime}")));
        for (const TemplateElement* element : Parts("subtitle")) {
            element->Allow("when", "");
            if (IsWanted(*element)) plan.Subtitles << Fixed(*element, element->Text);
        }
        for (const TemplateElement* element : Parts("nothing")) {
            element->Allow("when", "");
            if (IsWanted(*element)) plan.Nothing << Fixed(*element, element->Text);
        }
        // Empty choices go first, so that they leave no stray "; ". The rest stand joined in one
        // subtitle up to 288 characters (3 * 96); beyond that each choice becomes a subtitle of
        // its own.
        QStringList chosen = report.Chosen;
        chosen.removeAll(QString());
        const QString together = chosen.join(QStringLiteral("; "));
        if (together.size() > 3 * PortraitWidth) // a list so long may be cut off, what follows it not
            plan.Subtitles += chosen;
        else
            plan.Subtitles << together;
        plan.Subtitles += report.Notes;
        ReadColumns();
        ArrangeColumns();
        // Only now are plan.Width, plan.Height and plan.Left known, which ArrangeColumns sets and
        // the positions and limits below are measured by.
        for (const TemplateElement* element : Parts("page")) {
            element->Allow("lines", "line");
            plan.PageTopHeight = Measure(*element, "lines", 0, plan.Height - 1);
            ReadLines(*element, plan.PageTop, false, false);
            // Each line kept counts with its full size, even if its condition may hide it on some
            // pages, so the sum is the most the lines themselves can take. It must stay below the
            // page height to leave room for anything else.
            float height = 0;
            for (const ReportPlan::Line& line : std::as_const(plan.PageTop)) height += line.Size;
            if (height >= plan.Height)
                element->Mistake(
                    QStringLiteral("its lines take the whole page, which has %1").arg(plan.Height));
        }
        // Groups are read before the sort elements so that their keys come first in ORDER BY. Rows
        // of one group then stay together, and a sort only orders them within the innermost group.
        ReadGroups();
        ReadDetails();
        ReadTotals(root, plan.Totals);
        for (const TemplateElement* element : Parts("sort"))
            for (const Formula& formula : Keys(*element))
                AddOrder(Column(In(*element, "by", [&] { return CompileFormula(formula, rowScope); })),
                         *element);
        // Must stay last: each part above may still add a selected column or a sort key.
        WriteQuery();
        return plan;
    }

private:
    // Fields stand for themselves in the query.
    class RowScope : public FormulaScope {
    public:
        explicit RowScope(ReportPlanner& planner) : planner(planner) {}
        SqlFormula Field(const QString& table, const QString& column) override {
            return planner.FieldNamed(table, column);
        }
        // Passes itself on as the scope, so that fields inside a named formula are also treated as
        // those of a row.
        SqlFormula Named(const QString& name) override { return planner.FormulaNamed(name, *this); }
        // This also rules out a sum within a sum, because TotalScope::Sum compiles what it sums in
        // this scope.
        SqlFormula Sum(const Formula&, bool) override {
            throw ReportError{QStringLiteral("Sum stands only in totals")};
        }
        bool IsShare() const override { return planner.isShare; }

    private:
        ReportPlanner& planner;
    };
    // Fields are those of the last row printed, and sums are known.
    class TotalScope : public FormulaScope {
    public:
        explicit TotalScope(ReportPlanner& planner) : planner(planner) {}
        // Puts the field into the query and returns a placeholder that carries the column's number
        // instead of a constant. If the field becomes the third selected column, the result is "?"
        // tied to column 2. It is not marked as fixed, so it can't be worked out while planning.
        SqlFormula Field(const QString& table, const QString& column) override {
            const SqlFormula field = planner.FieldNamed(table, column);
            return {QStringLiteral("?"), {{{}, planner.Column(field)}}, field.Kind, false, field.Size};
        }
        SqlFormula Named(const QString& name) override { return planner.FormulaNamed(name, *this); }
        // What is summed is compiled for rows and becomes a query column; the total keeps a
        // placeholder with that column's number and a flag that marks it as a sum. Two totals of
        // the same value share one column, which is entered in plan.Summed once.
        SqlFormula Sum(const Formula& summed, bool onceAGroup = false) override {
            SqlFormula value = CompileFormula(summed, planner.rowScope);
            // Column() tells values apart by their text, so the brackets force a second column.
            // Without them a plain Sum of the same value would get the same number and be treated
            // as counted once a group too.
            if (onceAGroup) value.Text = u'(' + value.Text + u')'; // a column beside that of Sum
            const int column = planner.Column(value);
            if (onceAGroup) planner.plan.OnceAGroup.insert(column);
            if (!planner.plan.Summed.contains(column)) planner.plan.Summed.append(column);
            return {QStringLiteral("?"), {{{}, column, true}}, value.Kind, false};
        }
        bool IsShare() const override { return planner.isShare; }

    private:
        ReportPlanner& planner;
    };

    // Tells a mistake in a formula with the element and attribute in which it stands.
    template <class Work> static std::invoke_result_t<Work> In(const TemplateElement& element,
                                                               const char* place, const Work& work) {
        try {
            return work();
        } catch (const ReportError& problem) {
            // Such an error already names its place and passes unchanged. Others get the
            // attribute's name in front and are told through the element. Nothing is returned
            // after that, so this relies on Mistake not coming back.
            if (problem.Place == ReportError::InFile) throw;
            element.Mistake((*place ? QLatin1String(place) + QStringLiteral(": ") : QString()) +
                            problem.Text);
        }
    }
    // The formula of an attribute; only those that the program itself sets may be empty.
    static Formula FormulaOf(const TemplateElement& element, const char* name) {
        // Empty values are refused here for templates alone; expressions assigned by the program
        // go through Parsed and don't meet this test.
        if (element.Attribute(name).trimmed().isEmpty())
            element.Mistake(QStringLiteral("\"%1\" is empty").arg(QLatin1String(name)));
        return In(element, name, [&] { return ParseFormula(element.Attribute(name)); });
    }
    // A measure in characters or lines.
    static float Measure(const TemplateElement& element, const char* name, float otherwise,
                         float most = 500) {
        // The fallback is returned as it is, without being held against the limit.
        if (!element.Has(name)) return otherwise;
        bool isNumber = false;
        const float measure = element.Attribute(name).toFloat(&isNumber);
        // Written as a negated range so that a NaN, for which both comparisons are false, is
        // refused as well.
        if (!isNumber || !(measure >= 0 && measure <= most))
            element.Mistake(QStringLiteral("%1 is a number up to %2").arg(QLatin1String(name)).arg(most));
        return measure;
    }
    // A missing attribute counts as "no"; any word other than yes or no is a mistake rather than a
    // silent no.
    static bool IsYes(const TemplateElement& element, const char* name) {
        const QString value = element.Attribute(name, QStringLiteral("no"));
        if (value != u"yes" && value != u"no")
            element.Mistake(QStringLiteral("%1 is yes or no").arg(QLatin1String(name)));
        return value == u"yes";
    }
    // The pointers lead into root.Children and keep the order of the template, which decides the
    // order of columns, groups and joins.
    QList<const TemplateElement*> Parts(const char* name) const {
        QList<const TemplateElement*> parts;
        for (const TemplateElement& child : root.Children)
            if (child.Name == QLatin1String(name)) parts.append(&child);
        return parts;
    }

    // Later sources win: the two built-in formulas come first, then those of the template, then
    // what the report assigns. An assignment replaces just the value, so a format given in the
    // template stays in force.
    void ReadFormulas() {
        // Returns a pointer into the map so that the caller can add the format; it is used before
        // the next formula is added. Names are keyed in lower case, and a repeated name replaces
        // the earlier entry, format included.
        const auto add = [this](const QString& name, const Formula& value) {
            return &(formulas[name.toLower()] = {name, value});
        };
        const auto text = [](const QString& content) { return ParseFormula(FormulaText(content)); };
        // These two are entered even if the template doesn't mention them, because the title and
        // the printed line refer to them.
        add(QStringLiteral("ReportTitle"), text(QString()));
        add(QStringLiteral("PrintTime"), text(QTime::currentTime().toString(QStringLiteral("h:mmap"))));
        for (const TemplateElement* element : Parts("formula")) {
            element->Allow("name value format", "");
            const QString name = element->Attribute("name").trimmed();
            if (name.isEmpty()) element->Mistake(QStringLiteral("it has no name"));
            // A formula without a value starts as an empty text, which lets a template declare a
            // name that the report fills in later.
            KnownFormula* formula =
                add(name, element->Has("value") ? FormulaOf(*element, "value") : text(QString()));
            formula->HasFormat = element->Has("format");
            if (formula->HasFormat) formula->Format = FormatNamed(*element);
        }
        for (const clsReport::Assigned& assigned : report.formulas) {
            const auto known = formulas.find(assigned.Name.toLower());
            // For such a form an assignment to a name its template lacks is passed over; for other
            // reports it is an error.
            if (known == formulas.end() && IsOwnForm(report.ReportFileName)) continue;
            if (known == formulas.end())
                throw ReportError{
                    QStringLiteral("Can't assign value to formula %1 in clsReport.").arg(assigned.Name),
                    ReportError::InFile};
            // A ready constant is taken as it is, and only otherwise is the expression parsed.
            known->Value = assigned.Constant ? assigned.Constant : Parsed(assigned);
        }
    }

    // There is no template element to blame for an assigned expression, so the message itself
    // names the template's file, the formula and the expression. Marked InFile, it is not wrapped
    // again further up.
    Formula Parsed(const clsReport::Assigned& assigned) const {
        try {
            return ParseFormula(assigned.Expression);
        } catch (const ReportError& problem) {
            throw ReportError{QStringLiteral("%1, formula \"%2\": %3.\n%4")
                                  .arg(root.File, assigned.Name, problem.Text, assigned.Expression),
                              ReportError::InFile};
        }
    }

    // Works in two passes: the first learns the fields of all tables, the second writes the FROM
    // part. A join condition can therefore be compiled against any table of the report, whatever
    // its place in the list.
    void ReadTables() {
        const QList<const TemplateElement*> elements = Parts("table");
        if (elements.isEmpty()) root.Mistake(QStringLiteral("it names no <table>"));
        for (const TemplateElement* element : elements) {
            element->Allow("name as file on inner", "");
            KnownTable table{element->Attribute("name")};
            // The archive layout is searched only if the company layout has no such table. Both
            // pointers own their records just for this turn of the loop, so names, kinds and sizes
            // are copied into the table below.
            const std::unique_ptr<Record> found = CompanyLayout().Find(table.Name, database);
            const std::unique_ptr<Record> archived =
                found ? nullptr : ArchiveLayout().Find(table.Name, database);
            const Record* record = found ? found.get() : archived.get();
            // With file="work" whatever the layouts found is dropped, and only the report's own
            // work tables count, compared without regard to case.
            if (element->Attribute("file") == u"work") {
                record = nullptr;
                for (const auto& work : report.workTables)
                    if (table.Name.compare(QLatin1String(work->Table()), Qt::CaseInsensitive) == 0)
                        record = work.get();
            }
            if (!record) element->Mistake(QStringLiteral("there is no table \"%1\"").arg(table.Name));
            for (const FieldBase* field : record->Fields()) {
                const QString name = QString::fromUtf8(field->Name());
                table.Fields[name.toLower()] = {name, field->Kind(), field->Size()};
            }
            // The alias replaces the name only after the record has been found by its real one.
            // With name="Accounts" as="Parent" the fields are looked up as Parent.X, so the same
            // table can be joined twice under two names.
            table.Name = element->Attribute("as", table.Name);
            tables[table.Name.toLower()] = table;
        }
        for (const TemplateElement* element : elements) {
            if (!from.isEmpty())
                from += IsYes(*element, "inner") ? QStringLiteral(" JOIN ") : QStringLiteral(" LEFT JOIN ");
            from += Quoted(SchemaOf(*element)) + u'.' + Quoted(element->Attribute("name")) +
                    QStringLiteral(" AS ") + Quoted(element->Attribute("as", element->Attribute("name")));
            // The first table opens the FROM part and has nothing to join to, so it gets no ON.
            if (element == elements.first()) continue;
            // A join without "on" gets a condition that is true for every pair of rows. Constants
            // of the conditions are kept in fromBound, apart from those of the columns, because
            // their placeholders come later in the SQL.
            const SqlFormula on = In(*element, "on", [&] {
                return element->Has("on") ? CompileFormula(FormulaOf(*element, "on"), rowScope)
                                          : SqlFormula::Constant(true, ValueKind::YesNo);
            });
            from += QStringLiteral(" ON ") + on.Text;
            fromBound += on.Bound;
        }
    }
    // No file means the main schema. A number such as 2 gives "file2" if the report lists that
    // file, and the main schema if it doesn't.
    QString SchemaOf(const TemplateElement& table) const {
        const QString file = table.Attribute("file");
        if (file.isEmpty()) return QStringLiteral("main");
        if (file == u"work") return QString::fromLatin1(report.workSchema);
        bool isNumber = false;
        const int number = file.toInt(&isNumber);
        if (!isNumber) table.Mistake(QStringLiteral("file is a number or \"work\""));
        return report.files.contains(number) ? QStringLiteral("file%1").arg(number) : QStringLiteral("main");
    }

    // Conditions of the template and the report's own selection formula all have to hold for a row
    // to be read.
    void ReadSelection() {
        // Each condition is put in brackets before being joined with AND; otherwise an OR inside
        // one of them would let rows past the others. The constants are added in the same order as
        // the text.
        const auto add = [this](const SqlFormula& condition) {
            where += (where.isEmpty() ? QStringLiteral(" WHERE (") : QStringLiteral(" AND (")) +
                     condition.Text + u')';
            whereBound += condition.Bound;
        };
        for (const TemplateElement* element : Parts("select")) {
            element->Allow("when", "");
            if (!IsWanted(*element)) continue;
            add(In(*element, "", [&] { return CompileFormula(ParseFormula(element->Text), rowScope); }));
        }
        if (report.SelectionFormula.trimmed().isEmpty()) return;
        try {
            add(CompileFormula(ParseFormula(report.SelectionFormula), rowScope));
        } catch (const ReportError& problem) {
            if (problem.Place == ReportError::InFile) throw;
            throw ReportError{QStringLiteral("%1, selection formula: %2.\n%3")
                                  .arg(root.File, problem.Text, report.SelectionFormula),
                              ReportError::InFile};
        }
    }

    // Looks up without regard to case but writes the names as the tables and records spell them.
    // Kind and size go along, since formats and column widths are derived from them.
    SqlFormula FieldNamed(const QString& table, const QString& column) const {
        const auto known = tables.find(table.toLower());
        if (known == tables.end())
            throw ReportError{QStringLiteral("the report has no table \"%1\"").arg(table)};
        const auto field = known->Fields.find(column.toLower());
        if (field == known->Fields.end())
            throw ReportError{QStringLiteral("\"%1\" has no field \"%2\"").arg(known->Name, column)};
        return {Quoted(known->Name) + u'.' + Quoted(field->Name), {}, field->Kind, false, field->Size};
    }
    // Compiles the formula anew at each use, because the same formula gives plain SQL in a row and
    // placeholders in a total.
    SqlFormula FormulaNamed(const QString& name, FormulaScope& scope) {
        const auto known = formulas.constFind(name.toLower());
        if (known == formulas.constEnd())
            throw ReportError{QStringLiteral("there is no formula \"%1\"").arg(name)};
        // The set holds the formulas now being compiled, from the outermost inwards. If A uses B
        // and B uses A, the second call for A ends here instead of recursing without end.
        if (compiling.contains(name.toLower()))
            throw ReportError{QStringLiteral("the formula \"%1\" uses itself").arg(name)};
        compiling.insert(name.toLower());
        // Once a percentage is being compiled, the formulas inside it are compiled as shares too.
        // The old value returns by itself on leaving, also when an error is thrown.
        const QScopedValueRollback share(
            isShare, isShare || (known->HasFormat && known->Format.Type == ReportFormat::Percent));
        try {
            const SqlFormula compiled = CompileFormula(known->Value, scope);
            compiling.remove(name.toLower());
            return compiled;
        } catch (const ReportError& problem) {
            // The name is taken out on failure as well, or a later use would be mistaken for a
            // formula that uses itself. Each level adds its name, so an error deep down reads:
            // formula "A": formula "B": and then the problem.
            compiling.remove(name.toLower());
            if (problem.Place == ReportError::InFile) throw;
            throw ReportError{QStringLiteral("formula \"%1\": %2").arg(known->Name, problem.Text),
                              ReportError::InFormula};
        }
    }

    // The number of the query's column with this value.
    int Column(const SqlFormula& value) {
        // Text and constants must both match, since two values may have the same text with
        // placeholders and differ only in what is bound. The list only grows, so a number once
        // given out stays right for groups, sums and sorting.
        for (int i = 0; i < selected.size(); ++i)
            if (selected[i].Text == value.Text && selected[i].Bound == value.Bound) return i;
        selected.append(value);
        return int(selected.size()) - 1;
    }
    // Keeps the order, which has to match the order of the placeholders in the SQL.
    static Values Constants(const QList<FormulaValue>& bound) {
        Values constants;
        for (const FormulaValue& value : bound) constants.append(value.Constant);
        return constants;
    }
    // Ends in one of three ways. A fixed value is worked out by the database now and kept as a
    // constant. A value that changes by row becomes a query column, and the figure just points to
    // it. A total that isn't fixed keeps its SQL, as in Sum({T.A}) * 2, with the sum tied to its
    // column, to be worked out once the sums are known.
    ReportPlan::Figure FigureOf(const Formula& formula, bool isTotal) {
        FormulaScope& scope = isTotal ? static_cast<FormulaScope&>(totalScope) : rowScope;
        SqlFormula sql = CompileFormula(formula, scope);
        if (sql.Fixed)
            sql.Bound = {{database.QueryValue(QStringLiteral("SELECT ") + sql.Text, Constants(sql.Bound))}};
        else if (!isTotal)
            sql.Bound = {{{}, Column(sql)}};
        // The text is replaced only after the database or Column() has used it; from here on the
        // figure is a single placeholder with one bound entry.
        if (sql.Fixed || !isTotal) sql.Text = QStringLiteral("?");
        return {sql, FormatOf(sql.Kind)};
    }
    // A missing attribute gives an unset figure, which callers tell from a condition that is
    // false.
    ReportPlan::Figure AttributeOf(const TemplateElement& element, const char* name, bool isTotal = false) {
        if (!element.Has(name)) return {};
        return In(element, name, [&] { return FigureOf(FormulaOf(element, name), isTotal); });
    }
    // Drops only what is already known to be false. A condition that depends on rows or sums is
    // kept in the plan and decided later. Bound[0] is the constant that FigureOf stored.
    static bool IsNever(const ReportPlan::Figure& when) {
        return when.IsSet() && when.Sql.Fixed && !when.Sql.Bound[0].Constant.ToBool();
    }
    // Whether an element takes part at all; decided before the first row is read.
    bool IsWanted(const TemplateElement& element) {
        const ReportPlan::Figure when = AttributeOf(element, "when");
        if (!when.IsSet()) return true;
        // Elements tested here shape the layout and the query itself, so their condition must have
        // its value before any row is read.
        if (!when.Sql.Fixed) element.Mistake(QStringLiteral("when: it cannot change from row to row here"));
        return when.Sql.Bound[0].Constant.ToBool();
    }

    // "Account {GL Accounts.Account}, printed {@PrintTime}"
    ReportPlan::Text TextOf(const TemplateElement& element, const QString& text, bool isTotal) {
        ReportPlan::Text result;
        qsizetype at = 0;
        for (qsizetype open; (open = text.indexOf(u'{', at)) >= 0;) {
            const qsizetype close = text.indexOf(u'}', open);
            if (close < 0) element.Mistake(QStringLiteral("a { without its }"));
            result.Between << text.mid(at, open - at);
            const QString reference = text.mid(open, close - open + 1);
            ReportPlan::Figure figure =
                In(element, "", [&] { return FigureOf(ParseFormula(reference), isTotal); });
            // Cuts the name out of the braces: {@PrintTime} has 12 characters, so 9 are taken from
            // the third on. For a plain field the result is no formula's name, which is why the
            // next test looks for "{@" before it uses the entry.
            const auto formula =
                formulas.constFind(reference.mid(2, reference.size() - 3).trimmed().toLower());
            if (reference.startsWith(u"{@") && formula->HasFormat) figure.Format = formula->Format;
            result.Figures << figure;
            at = close + 1;
        }
        result.Between << text.mid(at);
        return result;
    }
    // A text without fields.
    QString Fixed(const TemplateElement& element, const QString& text) {
        // Builds the whole string while planning, so every figure in it must be a constant by now.
        // Between[i + 1] exists for each figure because TextOf adds a last piece, even an empty
        // one.
        const ReportPlan::Text parts = TextOf(element, text, true);
        QString result = parts.Between[0];
        for (int i = 0; i < parts.Figures.size(); ++i) {
            const ReportPlan::Figure& figure = parts.Figures[i];
            if (!figure.Sql.Fixed) element.Mistake(QStringLiteral("a field cannot stand here"));
            result += figure.Format.Show(figure.Sql.Bound[0].Constant, figure.Sql.Kind).trimmed() +
                      parts.Between[i + 1];
        }
        return result;
    }

    void ReadColumns() {
        for (const TemplateElement* element : Parts("column")) {
            element->Allow("title value width format align total when rule", "");
            // A column left out here takes no room on the page and adds no value to the query.
            if (!IsWanted(*element)) continue;
            ReportPlan::Column column;
            // Compiled before the share flag is set below, so the rule's condition isn't treated
            // as part of a percentage.
            column.Rule = AttributeOf(*element, "rule");
            // Covers value and total alike, since both are compiled within this turn of the loop,
            // and is undone at its end.
            const QScopedValueRollback share(isShare, element->Attribute("format") == u"percent");
            column.Title = Fixed(*element, element->Attribute("title"));
            const Formula value = FormulaOf(*element, "value");
            column.Value = In(*element, "value", [&] { return FigureOf(value, false); });
            if (element->Has("format")) column.Value.Format = FormatNamed(*element);
            if (element->Attribute("total", QStringLiteral("no")) != u"no") {
                // "yes" sums the column's own value; any other text is a formula for the total.
                // With "yes" a value that changes by row compiles to the same text for the cell
                // and the sum, so both use one query column.
                column.Total = In(*element, "total", [&] {
                    if (element->Attribute("total") != u"yes")
                        return FigureOf(FormulaOf(*element, "total"), true);
                    const SqlFormula sum = totalScope.Sum(value);
                    return ReportPlan::Figure{sum, {}};
                });
                column.Total.Format = column.Value.Format;
            }
            const bool isFigure =
                column.Value.Format.IsFigure() || column.Value.Sql.Kind == ValueKind::Number;
            const QString align =
                element->Attribute("align", isFigure ? QStringLiteral("right") : QStringLiteral("left"));
            column.Align = Alignment(*element, align);
            column.Width = Measure(*element, "width", UsualWidth(column));
            // Even a given width grows to the longest word of the title, so that no word has to be
            // broken: "Outstanding Amount" needs at least 11.
            for (const QString& word : column.Title.split(u' '))
                column.Width = std::max(column.Width, float(word.size()));
            // Names and descriptions take the room that is left, codes do not.
            stretches.append(column.Value.Sql.Kind == ValueKind::Text && !element->Has("width") &&
                             column.Width >= 15);
            // Both lists grow together, and ArrangeColumns relies on stretches[i] belonging to
            // plan.Columns[i].
            plan.Columns.append(column);
        }
    }
    static ReportCell::Alignment Alignment(const TemplateElement& element, const QString& name) {
        if (name == u"left") return ReportCell::Left;
        if (name == u"right") return ReportCell::Right;
        if (name == u"centre") return ReportCell::Centre;
        element.Mistake(QStringLiteral("align is left, right or centre"));
    }
    // Widths in characters, taken when the template gives none. The format decides first, and for
    // plain values the kind and size.
    static float UsualWidth(const ReportPlan::Column& column) {
        switch (column.Value.Format.Type) {
        case ReportFormat::Amount:
        case ReportFormat::Dollars:
            return 15;
        case ReportFormat::Date:
        case ReportFormat::Number:
            return 10;
        case ReportFormat::Percent:
            return 9;
        case ReportFormat::Time:
            return 16;
        case ReportFormat::YesNo:
        case ReportFormat::Mark:
            return 3;
        case ReportFormat::Plain:
            break;
        }
        if (column.Value.Sql.Kind == ValueKind::Number) return 6;
        // A text field of size 50 gets 30, one of size 6 gets 6, and one of unknown size 20.
        return float(column.Value.Sql.Size ? std::min(column.Value.Sql.Size, 30) : 20);
    }

    // Decides the page's direction and size and then places the columns. Widths of 10, 30 and 20
    // need 64 with their gaps; on a page of 96 that leaves 32 to spare. If the column of 30 may
    // stretch, it grows to 62, and the columns stand at 0, 12 and 76.
    void ArrangeColumns() {
        // Starts one gap below zero because there is one gap fewer than there are columns.
        float width = -Gap;
        for (const ReportPlan::Column& column : std::as_const(plan.Columns)) width += column.Width + Gap;
        plan.Landscape = IsYes(root, "wide") || width > LargestPortraitWidth;
        // A table between 96 and 118 wide stays upright and makes the page itself wider in
        // characters, hence the smaller letters.
        plan.Width = std::max(width, plan.Landscape ? LandscapeWidth : PortraitWidth);
        // Follows from the width, as letters shrink in both directions: 96 characters across give
        // 60 lines upright, and 128 give 45 lines on a wide page.
        plan.Height = std::floor(plan.Width * (plan.Landscape ? 1 / PaperRatio : PaperRatio) / LineHeight);
        float spare = plan.Width - width, stretched = 0;
        for (int i = 0; i < plan.Columns.size(); ++i)
            if (stretches[i]) stretched += plan.Columns[i].Width;
        plan.IsForm = !Parts("page").isEmpty();
        // With nothing to stretch, the table is centred by moving its left edge: 32 to spare gives
        // 16. A form keeps its edge, since its lines have places of their own.
        if (stretched == 0 && !plan.Columns.isEmpty() && !plan.IsForm) plan.Left = std::floor(spare / 2);
        float at = plan.Left;
        for (int i = 0; i < plan.Columns.size(); ++i) {
            ReportPlan::Column& column = plan.Columns[i];
            // Spare room is shared by width and rounded down so that the sum can't pass the page:
            // of 32, columns of 30 and 15 get 21 and 10. When no column stretches this isn't
            // reached, so there is no division by zero.
            if (stretches[i]) column.Width += std::floor(spare * column.Width / stretched);
            column.At = at;
            at += column.Width + Gap;
        }
    }

    QList<Formula> Keys(const TemplateElement& element) {
        return In(element, "by", [&] { return ParseFormulas(element.Attribute("by")); });
    }
    // ORDER BY names columns by position, which counts from 1 while ours count from 0: column 0
    // gives "1", or "1 DESC" with down="yes".
    void AddOrder(int column, const TemplateElement& element) {
        order << QString::number(column + 1) + (IsYes(element, "down") ? QStringLiteral(" DESC") : QString());
    }

    void ReadGroups() {
        for (const TemplateElement* element : Parts("group")) {
            element->Allow("by down when newpage together", "heading total");
            if (!IsWanted(*element)) continue;
            ReportPlan::Group group;
            // Each key is both a query column, by whose number the group refers to it, and a sort
            // key. The element's "down" applies to all of its keys.
            for (const Formula& formula : Keys(*element)) {
                const int column =
                    Column(In(*element, "by", [&] { return CompileFormula(formula, rowScope); }));
                group.Keys.append(column);
                AddOrder(column, *element);
            }
            group.NewPage = AttributeOf(*element, "newpage");
            group.Together = AttributeOf(*element, "together");
            for (const TemplateElement& child : element->Children)
                if (child.Name == u"heading") ReadLines(child, group.Heading, false, true);
            ReadTotals(*element, group.Totals);
            plan.Groups.append(group);
        }
    }
    // Serves the whole report as well as a group, and so passes over their other children. Lines
    // are appended to what earlier totals have left in the list.
    void ReadTotals(const TemplateElement& element, QList<ReportPlan::Line>& lines) {
        for (const TemplateElement& child : element.Children) {
            if (child.Name != u"total") continue;
            child.Allow("when bottom", "line");
            ReportPlan::Line row;
            const float bottom = Measure(child, "bottom", 0, plan.Height);
            row.IsRow = true;
            row.When = AttributeOf(child, "when", true);
            if (IsNever(row.When)) continue;
            row.Cells.append({TextOf(child, child.Text, true)});
            // Remembers where this total begins, so that its distance from the bottom goes to the
            // first line it adds, be that its own text or a line inside it.
            const qsizetype before = lines.size();
            if (!child.Text.isEmpty()) lines.append(row);
            const qsizetype first = lines.size();
            ReadLines(child, lines, true, false);
            if (lines.size() > before) lines[before].FromBottom = bottom;
            // Lines within the total take over its condition unless they have one, which then
            // stands alone. The total's own text line already has it and lies before this range.
            for (qsizetype i = first; i < lines.size(); ++i)
                if (!lines[i].When.IsSet()) lines[i].When = row.When;
        }
    }
    void ReadDetails() {
        const QList<const TemplateElement*> elements = Parts("detail");
        // A template without details prints the plain row of columns. One whose details are all
        // ruled out by "when" gets no detail lines.
        if (elements.isEmpty()) {
            plan.Details.append(ReportPlan::Line{.IsRow = true});
            return;
        }
        for (const TemplateElement* element : elements) {
            element->Allow("when", "row line");
            if (!IsWanted(*element)) continue;
            // An empty detail element stands for the plain row as well.
            if (element->Children.isEmpty()) plan.Details.append(ReportPlan::Line{.IsRow = true});
            ReadLines(*element, plan.Details, false, false);
        }
    }

    // The lines of a heading, of the details or below totals. A text without <line> around it is one line.
    void ReadLines(const TemplateElement& element, QList<ReportPlan::Line>& lines, bool isTotal,
                   bool isHeading) {
        // Only headings are checked here; for pages, details and totals the caller has already
        // checked the attributes and the condition.
        if (isHeading) {
            element.Allow("when", "line");
            if (!IsWanted(element)) return;
            if (!element.Text.isEmpty()) {
                ReportPlan::Line line;
                line.Cells.append(
                    {TextOf(element, element.Text, isTotal), plan.Left, plan.Width - plan.Left});
                // A heading's own text is bold through a constant condition, in the form FigureOf
                // gives to fixed values, whereas its child lines state their own.
                line.Bold = {SqlFormula::Constant(true, ValueKind::YesNo), {}};
                lines.append(line);
            }
        }
        for (const TemplateElement& child : element.Children) {
            ReportPlan::Line line;
            line.IsRow = child.Name == u"row";
            child.Allow("when bold rule doublerule newpage blanklines together heading size at",
                        line.IsRow ? "" : "text");
            line.When = AttributeOf(child, "when", isTotal);
            // Leaves before the other attributes are compiled, so a line that can't appear adds no
            // columns to the query for them.
            if (IsNever(line.When)) continue;
            line.Bold = AttributeOf(child, "bold", isTotal);
            line.Rule = AttributeOf(child, "rule", isTotal);
            line.DoubleRule = AttributeOf(child, "doublerule", isTotal);
            line.NewPage = AttributeOf(child, "newpage", isTotal);
            line.BlankLines = AttributeOf(child, "blanklines", isTotal);
            line.Together = AttributeOf(child, "together", isTotal);
            line.Heading = AttributeOf(child, "heading", isTotal);
            line.Size = Measure(child, "size", 1, 10);
            // Positions count from the left edge of the columns, so text moves along with a
            // centred table. Without a width it reaches to the right edge of the page: at 40 of
            // 96, with the edge at 0, it gets 56.
            const float at = plan.Left + Measure(child, "at", 0, plan.Width);
            if (!child.Text.isEmpty())
                line.Cells.append({TextOf(child, child.Text, isTotal), at, plan.Width - at});
            for (const TemplateElement& text : child.Children) {
                text.Allow("at width align box bar when", "");
                ReportPlan::Cell cell{TextOf(text, text.Text, isTotal)};
                cell.At = plan.Left + Measure(text, "at", 0, plan.Width);
                cell.Width = Measure(text, "width", plan.Width - cell.At);
                cell.Align = Alignment(text, text.Attribute("align", QStringLiteral("left")));
                cell.When = AttributeOf(text, "when", isTotal);
                cell.Bar = AttributeOf(text, "bar", isTotal);
                cell.Box = Measure(text, "box", 0);
                line.Cells.append(cell);
            }
            lines.append(line);
        }
    }

    // Constants are bound by position, so they are strung together as their placeholders occur:
    // columns, join conditions, then the selection. ORDER BY adds none, since it consists of
    // column numbers.
    void WriteQuery() {
        QStringList columns;
        QList<FormulaValue> bound;
        for (const SqlFormula& column : std::as_const(selected)) {
            columns << column.Text;
            bound += column.Bound;
        }
        // A report of fixed texts alone selects nothing, yet the query needs a column to be valid
        // and to return its rows.
        if (columns.isEmpty()) columns << QStringLiteral("1");
        plan.QueryColumns = int(columns.size());
        plan.Sql = QStringLiteral("SELECT ") + columns.join(QStringLiteral(", ")) + QStringLiteral(" FROM ") +
                   from + where;
        if (!order.isEmpty()) plan.Sql += QStringLiteral(" ORDER BY ") + order.join(QStringLiteral(", "));
        plan.Bound = Constants(bound + fromBound + whereBound);
    }

    // The planner only borrows these three, so they must outlive it.
    const clsReport& report;
    const TemplateElement& root;
    Database& database;
    ReportPlan plan;
    // The scopes refer back to this very planner; a copy of it would have scopes that still fill
    // the old one.
    RowScope rowScope{*this};
    TotalScope totalScope{*this};
    QMap<QString, KnownTable> tables;
    QMap<QString, KnownFormula> formulas;
    QSet<QString> compiling;
    bool isShare = false; // what is compiled will be shown in percent
    // An entry's index is the column number used throughout the plan, so entries must not be
    // removed or reordered.
    QList<SqlFormula> selected;
    QList<bool> stretches;
    QStringList order;
    QString from, where;
    QList<FormulaValue> fromBound, whereBound;
};

// Takes a new planner for each plan, since Plan() adds to lists and texts that must start empty.
// Mistakes leave it as a thrown error, without a partial plan.
ReportPlan PlanReport(const clsReport& report, const TemplateElement& root, Database& database) {
    return ReportPlanner(report, root, database).Plan();
}
