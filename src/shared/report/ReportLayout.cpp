/*
 * Lays out a report by running the plan's query and setting headings, details and totals on pages.
 * LayOut goes through the rows; PrintRow finds which groups begin and end with a row, and has
 * Lines and TotalRow turn the plan's figures into lines. Put sets these from y downwards and has
 * TurnPage move what belongs together when a line has no room. Figures are evaluated against
 * shared state, the current row and the running sums, so the order in which PrintRow makes lines
 * and adds amounts decides what they show.
 */
#include "shared/Messages.h"
#include "shared/report/ReportPlan.h"
#include "shared/values/RangeList.h"
#include <algorithm>
#include <cmath>

namespace {

constexpr float HeadingSize = 1.5F, TitleSize = 1.25F;
constexpr float FooterLines = 2;
constexpr float LeastLabel = 14;    // a narrower place left of the totals gives their label a line of its own
constexpr qsizetype MostOfText = 4; // lines of a text below the title, such as hundreds of chosen codes
constexpr int RowsAStep = 500;      // between two looks at the Cancel button

// The sign is dropped, Show adds parentheses instead. Commas go in from the right: 1234567.50 gets
// one at 4, then one at 1, and becomes 1,234,567.50.
QString Grouped(double value, int decimals) {
    QString digits = QString::number(std::abs(value), 'f', decimals);
    for (qsizetype point = digits.size() - (decimals > 0 ? decimals + 1 : 0) - 3; point > 0; point -= 3)
        digits.insert(point, u',');
    return digits;
}

// Lets Show print -0.004 with two decimals as 0.00, without parentheses.
bool IsZero(const QString& digits) {
    return std::all_of(digits.begin(), digits.end(),
                       [](QChar c) { return c == u'0' || c == u'.' || c == u','; });
}

// Whether a text has room in so many characters, in letters so many lines high.
bool Fits(const QString& text, float width, float size, bool bold) {
    // Letters are taken to be no wider than this, so 10 characters in a width of 18 fit without
    // being measured.
    constexpr float WidestLetter = 1.8F;
    return float(text.size()) * size * WidestLetter <= width ||
           TextWidth(text, bold ? Letters::SansBold : Letters::Sans) * ReportLetters * double(size) <=
               double(width);
}

// Codes that were listed without blanks get some to break at.
QString Spaced(const QString& text, float width, float size, bool bold) {
    // Shorter words keep their commas together, so that an amount such as 1,234,567.89 is not torn
    // apart.
    constexpr int LongestAmount = 18;
    QStringList words = text.split(u' ');
    for (QString& word : words)
        if (word.size() > LongestAmount && !Fits(word, width, size, bold))
            word.replace(u',', QStringLiteral(", "));
    return words.join(u' ');
}

// Broken between words, as far in as the text begins; words longer than the width stay whole, the page
// narrows them.
QStringList Wrapped(const QString& text, float width, float size, bool bold) {
    if (!text.contains(u'\n') && Fits(text, width, size, bold)) return {text};
    QStringList lines;
    for (const QString& paragraph : text.split(u'\n')) {
        qsizetype indent = 0;
        while (indent < paragraph.size() && paragraph[indent] == u' ') ++indent;
        QString rest = Spaced(paragraph, width, size, bold);
        while (!Fits(rest, width, size, bold)) {
            // The search starts behind the first letter, so the indent is no place to break and
            // each round shortens the rest; otherwise the loop would not end.
            qsizetype cut = rest.indexOf(u' ', indent + 1);
            // Moves the cut on to the last blank up to which the text still fits. When even the
            // first word is too long, the cut stays behind it and the word gets a line to itself.
            for (qsizetype next = cut; next >= 0 && Fits(rest.left(next), width, size, bold);
                 next = rest.indexOf(u' ', next + 1))
                cut = next;
            // Without a blank, or with one at the very end, breaking would gain nothing but an
            // empty line.
            if (cut < 0 || cut == rest.size() - 1) break;
            lines << rest.left(cut);
            rest = QString(indent, u' ') + rest.mid(cut + 1);
        }
        lines << rest;
    }
    return lines;
}

// Added exactly: whole numbers and money never pass through a fraction.
struct Sum {
    qint64 Whole = 0;
    double Fraction = 0;
    // Once a real value was added, later totals are real too, even those of groups without one.
    bool IsReal = false;
    void Add(const Value& value) {
        if (value.IsReal()) {
            Fraction += value.ToDouble();
            IsReal = true;
        } else if (!value.IsNull()) {
            Whole += value.ToInt();
        }
    }
    // What was added after start was copied: with 450 at the beginning of a group and 700 now, its
    // total is 250. So one running sum serves all levels of groups.
    Value Since(const Sum& start) const {
        const qint64 whole = Whole - start.Whole;
        return IsReal ? Value(double(whole) + Fraction - start.Fraction) : Value(whole);
    }
};
using Sums = QList<Sum>;

// Good for one layout, since pages, sums and places are not reset. Plan and database are held by
// reference and must outlive it.
class Layouter {
public:
    Layouter(const ReportPlan& plan, Database& database) : plan(plan), database(database) {}

    std::shared_ptr<ReportPages> LayOut() {
        rows = database.Query(plan.Sql, plan.Bound);
        // With 1200 rows there are three steps; Advance is called at rows 499 and 999.
        Progress progress(QStringLiteral("Preparing %1").arg(plan.Title), rows.Count() / RowsAStep + 1, true);
        pages->Title = plan.Title;
        pages->Printed = plan.Printed;
        pages->Landscape = plan.Landscape;
        pages->IsForm = plan.IsForm;
        pages->Width = plan.Width;
        pages->Height = plan.Height;
        running.resize(plan.Summed.size());
        // Index 0 belongs to the whole report and stays at zero, the group at level n uses n + 1.
        // The level handed to the evaluating methods is this index.
        starts.resize(plan.Groups.size() + 1);
        for (Sums& start : starts) start.resize(plan.Summed.size());

        // The top of a form may show columns, so the first row must be current before the page
        // begins.
        if (!rows.IsEmpty()) current = &rows[0];
        BeginPage();
        for (int row = 0; row < rows.Count(); ++row) {
            // Cancelling gives up the whole layout, and the caller gets null instead of pages.
            if (row % RowsAStep == RowsAStep - 1 && !progress.Advance()) return nullptr;
            PrintRow(row);
        }
        if (rows.IsEmpty())
            for (const QString& text : plan.Nothing) Put({MadeLine({Cell(text, 0, plan.Width)}, 1, false)});
        pageIsDue = false; // none for the totals alone
        if (!rows.IsEmpty()) PrintTotals(plan.Totals, 0, true);
        return pages;
    }

private:
    struct Detail {
        QList<ReportLine> Lines;
        bool EndsPage;
    };
    static float Height(const QList<ReportLine>& lines) {
        float height = 0;
        for (const ReportLine& line : lines) height += line.Top + line.Size + line.After;
        return height;
    }

    // "Ray" and "RAY " are one buyer, and stand together.
    static bool IsSame(const Value& a, const Value& b) {
        return a == b || (a.IsText() && b.IsText() &&
                          a.ToText().trimmed().compare(b.ToText().trimmed(), Qt::CaseInsensitive) == 0);
    }

    // Which group begins anew with the row; the number of groups when none does.
    int FirstChange(int row) const {
        // The first row begins all groups, and the end of the rows closes them all. In between
        // only neighbouring rows are compared, so rows of one group must come from the query side
        // by side. With two groups, a change in the inner key alone gives 1, and no change gives
        // 2.
        if (row == 0 || row == rows.Count()) return 0;
        for (int level = 0; level < plan.Groups.size(); ++level)
            for (int key : plan.Groups[level].Keys)
                if (!IsSame(rows[row][key], rows[row - 1][key])) return level;
        return int(plan.Groups.size());
    }

    void PrintRow(int row) {
        current = &rows[row];
        const int beginning = FirstChange(row), ending = FirstChange(row + 1);
        // Headings of groups that begin anew are no longer in force, so a page begun from here on
        // does not repeat the old ones.
        standing = std::min(standing, beginning);
        const bool isGroup = beginning < plan.Groups.size();
        // Headings wait for the first of their rows that prints something.
        if (!isHeading || (isGroup && beginning <= record.Standing)) record = Here();
        // An outer group that goes on and wants to stay together ties this row to what was printed
        // before it.
        bool isWithFormer =
            std::any_of(plan.Groups.begin(), plan.Groups.begin() + beginning,
                        [this](const ReportPlan::Group& group) { return IsTrue(group.Together, 0); });
        // Details are made before any heading is printed, because they decide whether this record
        // stays with the former one. They do not yet contain the row's own amounts in their sums.
        QList<Detail> details;
        float height = 0;
        bool isHeadingRow = false;
        for (const ReportPlan::Line& line : plan.Details) {
            if (line.When.IsSet() && !IsTrue(line.When, 0)) continue;
            details.append({Lines(line, 0), IsTrue(line.NewPage, 0)});
            height += Height(details.last().Lines);
            isWithFormer = isWithFormer || (!isGroup && IsTrue(line.Together, 0));
            isHeadingRow = IsTrue(line.Heading, 0);
        }
        // The block to keep on one page starts anew here; otherwise it goes on growing from its
        // old beginning.
        if (!isWithFormer && (isGroup || !details.isEmpty())) together = record;
        for (int level = beginning; level < plan.Groups.size(); ++level) BeginGroup(level, row == 0);
        // A row that printed nothing but headings leaves the record open, so the next row's
        // details move to a new page along with these headings.
        isHeading = details.isEmpty() ? isHeading || isGroup : isHeadingRow;
        for (Detail& detail : details) {
            // More than half a page cannot be moved, so each further detail becomes a record of
            // its own and the page breaks between them.
            if (height > plan.Height / 2 && &detail != &details.first()) record = together = Here();
            Put(std::move(detail.Lines));
            if (detail.EndsPage) pageIsDue = true;
        }
        // Added after headings and details but before the totals, which must contain this row.
        // Columns in OnceAGroup count only in rows that begin a group, so repeated rows do not add
        // them again.
        for (int i = 0; i < plan.Summed.size(); ++i)
            if (isGroup || !plan.OnceAGroup.contains(plan.Summed[i]))
                running[i].Add((*current)[plan.Summed[i]]);
        // Innermost group first, out to the outermost one that ends with this row.
        for (int level = int(plan.Groups.size()) - 1; level >= ending; --level)
            PrintTotals(plan.Groups[level].Totals, level + 1, false);
    }

    void BeginGroup(int level, bool first) {
        const ReportPlan::Group& group = plan.Groups[level];
        // Must come before the heading is made, whose sums then begin at zero.
        starts[level + 1] = running;
        // While the heading is being printed this group is not yet in force. If the page turns
        // now, only the outer headings are repeated, not this one twice.
        standing = level;
        if (!first && IsTrue(group.NewPage, level + 1)) pageIsDue = true;
        QList<ReportLine> heading;
        for (const ReportPlan::Line& line : group.Heading) heading += Lines(line, level + 1);
        if (heading.isEmpty()) return;
        if (y > top) heading.first().Top += 0.5F; // room above it
        Put(std::move(heading));
        standing = level + 1;
    }

    void PrintTotals(const QList<ReportPlan::Line>& lines, int level, bool isLast) {
        bool printed = false;
        for (const ReportPlan::Line& line : lines) {
            if (line.When.IsSet() && !IsTrue(line.When, level)) continue;
            printed = true;
            // Stands at a fixed distance from the end of the page: with a height of 66 and a
            // distance of 10 it begins at 56, on a new page when y is already past that.
            if (line.FromBottom > 0) {
                if (pageIsDue || y > plan.Height - line.FromBottom) NewPage();
                y = plan.Height - line.FromBottom;
                record = together = Here();
            }
            Put(line.IsRow ? TotalRow(line, level, isLast) : Lines(line, level));
        }
        // The totals close the record, so the next row begins its own.
        if (printed) isHeading = false;
        if (printed && !plan.Details.isEmpty()) y += 0.5F;
    }

    // Column values come from the current row, and without rows they are an empty Value. A summed
    // column must be listed in plan.Summed, as running and starts are in the same order.
    Value Bound(const FormulaValue& value, int level) const {
        if (value.Column < 0) return value.Constant;
        if (!value.Summed) return current ? (*current)[value.Column] : Value();
        const qsizetype sum = plan.Summed.indexOf(value.Column);
        return running[sum].Since(starts[level][sum]);
    }
    // A lone "?" is answered from the row or the sums at hand; anything else costs a query, with
    // the values bound in the order of their marks.
    Value Evaluated(const ReportPlan::Figure& figure, int level) {
        if (figure.Sql.Text == u"?") return Bound(figure.Sql.Bound[0], level);
        Values bound;
        for (const FormulaValue& value : figure.Sql.Bound) bound.append(Bound(value, level));
        return database.QueryValue(QStringLiteral("SELECT ") + figure.Sql.Text, bound);
    }
    // A figure that is not set counts as false. Conditions for printing therefore ask IsSet first,
    // as a line without one is printed.
    bool IsTrue(const ReportPlan::Figure& figure, int level) {
        return figure.IsSet() && Evaluated(figure, level).ToBool();
    }
    QString Shown(const ReportPlan::Figure& figure, int level) {
        return figure.Format.Show(Evaluated(figure, level), figure.Sql.Kind);
    }
    // Between has one more part than there are figures, the texts before, between and after them.
    // The blank that Show leaves behind a figure is trimmed, or it would stand inside the
    // sentence.
    QString Written(const ReportPlan::Text& text, int level) {
        QString written = text.Between[0];
        for (int i = 0; i < text.Figures.size(); ++i)
            written += Shown(text.Figures[i], level).trimmed() + text.Between[i + 1];
        return written;
    }

    static ReportCell Cell(const QString& text, float at, float width,
                           ReportCell::Alignment align = ReportCell::Left) {
        return {text, at, width, align};
    }
    static ReportLine MadeLine(const QList<ReportCell>& cells, float size, bool bold) {
        return {0, size, bold, cells};
    }

    // A line of the plan as lines one below the other, as many as its longest text needs.
    QList<ReportLine> Lines(const ReportPlan::Line& line, int level) {
        QList<ReportCell> cells;
        bool asked = false;
        if (line.IsRow) {
            cells.reserve(plan.Columns.size());
            for (const ReportPlan::Column& column : plan.Columns) {
                ReportCell cell =
                    Cell(ShownCode(Shown(column.Value, level)), column.At, column.Width, column.Align);
                const bool isAmount = column.Value.Format.IsFigure() && !cell.Text.isEmpty();
                // A line's rule stands only above amounts that are shown, a column's own rule also
                // where the cell is empty.
                if ((isAmount && IsTrue(line.Rule, level)) || IsTrue(column.Rule, level))
                    cell.Rules = ReportCell::Above;
                if (isAmount && IsTrue(line.DoubleRule, level)) cell.Rules |= ReportCell::DoubleBelow;
                if (!cell.Text.isEmpty() || cell.Rules) cells.append(std::move(cell));
            }
        } else {
            for (const ReportPlan::Cell& cell : line.Cells) {
                if (cell.When.IsSet() && !IsTrue(cell.When, level)) continue;
                asked = asked || !cell.Content.Figures.isEmpty();
                // A lone figure at the right keeps its closing blank, so that its digits stand in
                // line with those of figures in parentheses.
                const bool isFigure = cell.Align == ReportCell::Right && cell.Content.Figures.size() == 1 &&
                                      cell.Content.Between.join(QString()).isEmpty();
                cells.append(
                    Cell(isFigure ? Shown(cell.Content.Figures[0], level) : Written(cell.Content, level),
                         cell.At, cell.Width, cell.Align));
                cells.last().Box = cell.Box;
                if (cell.Bar.IsSet())
                    cells.last().Bar = float(std::clamp(Evaluated(cell.Bar, level).ToDouble(), 0.0, 1.0));
            }
            const bool empty = std::all_of(cells.begin(), cells.end(), [](const ReportCell& cell) {
                return cell.Text.trimmed().isEmpty();
            });
            if (asked && empty) return {}; // the second line of an address that has none
        }
        QList<ReportLine> lines = Unfolded(cells, line.Size, IsTrue(line.Bold, level));
        const bool isBox =
            !cells.isEmpty() && std::all_of(cells.begin(), cells.end(), [](const ReportCell& cell) {
                return cell.Box > 0 && cell.Text.isEmpty();
            });
        if (isBox) lines.last().After = -lines.last().Size; // what stands in it follows
        // Blank lines are left out when the page ends with this line. Unfolded returns at least
        // one line, so last() has something to refer to.
        if (line.BlankLines.IsSet() && !IsTrue(line.NewPage, level))
            lines.last().After += float(Evaluated(line.BlankLines, level).ToDouble());
        return lines;
    }
    static QList<ReportLine> Unfolded(const QList<ReportCell>& cells, float size, bool bold) {
        QList<ReportLine> lines{MadeLine(cells, size, bold)};
        for (qsizetype i = 0; i < cells.size(); ++i) {
            // Figures at the right are left in one piece, even when too wide.
            if (!cells[i].Text.contains(u'\n') &&
                (cells[i].Align == ReportCell::Right || Fits(cells[i].Text, cells[i].Width, size, bold)))
                continue;
            const QStringList parts = Wrapped(cells[i].Text, cells[i].Width, size, bold);
            lines[0].Cells[i].Text = parts[0];
            for (qsizetype part = 1; part < parts.size(); ++part) {
                // Lines are shared: the second parts of all cells stand on the same line, which is
                // added when the first cell needs it.
                if (lines.size() <= part) lines.append(MadeLine({}, size, bold));
                ReportCell more = cells[i];
                more.Text = parts[part];
                lines[part].Cells.append(more);
            }
        }
        return lines;
    }
    QList<ReportLine> TotalRow(const ReportPlan::Line& line, int level, bool isLast) {
        QList<ReportCell> cells;
        float free = plan.Width;
        for (const ReportPlan::Column& column : plan.Columns) {
            if (!column.Total.IsSet()) continue;
            // Counted before empty totals are skipped, so the label keeps clear of a total's
            // column even when nothing is shown there.
            free = std::min(free, column.At);
            ReportCell cell = Cell(Shown(column.Total, level), column.At, column.Width, column.Align);
            if (cell.Text.isEmpty()) continue;
            cell.Rules = quint8((plan.Details.isEmpty() && !isLast ? 0 : ReportCell::Above) |
                                (isLast ? ReportCell::DoubleBelow : 0));
            cells.append(cell);
        }
        const bool bold = !plan.Details.isEmpty() || isLast;
        const QString label = Written(line.Cells[0].Content, level);
        free -= plan.Left;
        QList<ReportLine> lines;
        // With the first total at 30 and a left edge of 4, 26 characters are free and the label
        // gets 24, two staying blank. With the first total at 12 only 8 are free, so the label
        // goes on a line above.
        if (cells.isEmpty() || free > LeastLabel) {
            cells.prepend(Cell(label, plan.Left, cells.isEmpty() ? free : free - 2));
            lines = Unfolded(cells, 1, bold);
        } else {
            lines = {MadeLine({Cell(label, plan.Left, plan.Width - plan.Left)}, 1, bold),
                     MadeLine(cells, 1, bold)};
        }
        if (isLast) lines.last().After = 0.3F; // the double rule stands there
        return lines;
    }

    // Where something begins on the page, with the headings in force there
    struct Place {
        qsizetype Line;
        float Top;
        int Standing;
    };
    // Line is the index that the next line on the page will get.
    Place Here() const { return {pages->Pages.last().Lines.size(), y, standing}; }

    // Prints lines one below the other. One that has no room takes what it belongs to along to the next page.
    void Put(QList<ReportLine> lines) {
        // On a page that holds nothing below its headings the break is dropped, or an empty page
        // would be left.
        if (pageIsDue && y > top) NewPage();
        pageIsDue = false;
        for (ReportLine& line : lines) {
            // A line higher than the whole page is printed all the same, as turning again would
            // not make room for it.
            if (y > top && y + line.Top + line.Size > Bottom()) TurnPage();
            Append({std::move(line)});
        }
    }
    void TurnPage() {
        // Moving from the very top would leave an empty page behind, and more than half a page
        // would waste too much paper.
        const auto mayMove = [this](const Place& from) {
            return from.Top > top && y - from.Top <= plan.Height / 2;
        };
        // The larger block is tried first, then the record alone; failing both, nothing moves and
        // the page breaks here. This is a copy, as NewPage sets both places anew.
        const Place from = mayMove(together) ? together : mayMove(record) ? record : Here();
        const float height = y - from.Top;
        QList<ReportLine>& lines = pages->Pages.last().Lines;
        const QList<ReportLine> moved = lines.mid(from.Line);
        lines.resize(from.Line);
        // Headings printed since that place move along with the lines, so the new page may repeat
        // only those in force before it. Afterwards all are in force again.
        const int inForce = std::exchange(standing, from.Standing);
        NewPage();
        standing = inForce;
        for (ReportLine line : moved) {
            // These lines already have their place on the old page: one at 52 in a block from 50
            // goes to 8 when the new page is filled up to 6.
            line.Top += y - from.Top;
            pages->Pages.last().Lines.append(line);
        }
        y += height;
    }
    float Bottom() const { return plan.Height - (plan.IsForm ? 0 : FooterLines); }
    // Top comes in as the gap above the line and becomes its place on the page, so a line may pass
    // through here only once.
    void Append(QList<ReportLine> lines) {
        for (ReportLine& line : lines) {
            y += line.Top;
            line.Top = y;
            y += line.Size + line.After;
            pages->Pages.last().Lines.append(std::move(line));
        }
    }
    void NewPage() {
        BeginPage();
        pageIsDue = false;
        // Made with the current row, and set by Append instead of Put, so that headings cannot
        // turn the page again.
        for (int level = 0; level < standing; ++level) {
            QList<ReportLine> heading;
            for (const ReportPlan::Line& line : plan.Groups[level].Heading) heading += Lines(line, level + 1);
            if (heading.isEmpty()) continue;
            if (!heading.last().Cells.isEmpty())
                heading.last().Cells.last().Text += QStringLiteral(" (continued)");
            Append(heading);
        }
        // Repeated headings count as the top of the page, so that they alone do not make it a used
        // one.
        top = y;
        record = together = Here();
    }

    void BeginPage() {
        pages->Pages.append(ReportPage());
        y = top = 0;
        const auto centred = [this](const QString& text, float size, bool bold) {
            if (text.isEmpty()) return;
            QStringList parts = Wrapped(text, plan.Width, size, bold);
            if (parts.size() > MostOfText) {
                parts.resize(MostOfText);
                parts.last() += QStringLiteral(" ...");
            }
            for (const QString& part : std::as_const(parts))
                Append({MadeLine({Cell(part, 0, plan.Width, ReportCell::Centre)}, size, bold)});
        };
        if (plan.IsForm) {
            for (const ReportPlan::Line& line : plan.PageTop) Append(Lines(line, 0));
            // What follows begins below the space kept for the form's top, even when little is
            // printed there.
            y = std::max(y, plan.PageTopHeight);
        } else {
            centred(plan.Company, HeadingSize, true);
            centred(plan.Title, TitleSize, true);
            for (const QString& subtitle : plan.Subtitles) centred(subtitle, 1, false);
            y += 1;
        }
        top = y;
        if (std::all_of(plan.Columns.begin(), plan.Columns.end(),
                        [](const ReportPlan::Column& column) { return column.Title.isEmpty(); }))
            return;
        QList<ReportCell> titles;
        // The blank matches the one that Show puts behind figures, so titles end above the last
        // digit.
        for (const ReportPlan::Column& column : plan.Columns)
            titles.append(
                Cell(column.Title + (column.Value.Format.IsFigure() ? QStringLiteral(" ") : QString()),
                     column.At, column.Width, column.Align));
        PutTitles(titles);
        y += 0.3F;
        top = y;
    }
    // Long titles take several lines and stand on the last one.
    void PutTitles(const QList<ReportCell>& titles) {
        QList<QStringList> parts;
        qsizetype height = 0;
        for (const ReportCell& title : titles) {
            parts.append(Wrapped(title.Text, title.Width, 1, true));
            // Breaking the title lost this blank on all lines but the last.
            if (title.Text.endsWith(u' ')) // each line ends above the figures
                for (QString& part : parts.last())
                    if (!part.endsWith(u' ')) part += u' ';
            height = std::max(height, parts.last().size());
        }
        QList<ReportLine> lines;
        for (qsizetype i = 0; i < height; ++i) {
            ReportLine line = MadeLine({}, 1, true);
            for (qsizetype column = 0; column < titles.size(); ++column) {
                // Shorter titles start further down: of three lines, a title with one part has -2,
                // -1 and 0 here, so it appears on the third.
                const qsizetype part = i - (height - parts[column].size());
                ReportCell cell = titles[column];
                cell.Text = part < 0 ? QString() : parts[column][part];
                if (i == height - 1) cell.Rules = ReportCell::Below;
                if (part >= 0 || cell.Rules) line.Cells.append(cell);
            }
            lines.append(line);
        }
        Append(lines);
    }

    const ReportPlan& plan;
    Database& database;
    Rows rows;
    std::shared_ptr<ReportPages> pages = std::make_shared<ReportPages>();
    // Points into rows, which must not be replaced while it is in use.
    const Values* current = nullptr;
    Sums running;
    QList<Sums> starts; // of the whole report, then of each group
    int standing = 0;   // groups whose headings are printed and in force
    // The next free place, and the place below the headings of the page; while both are equal,
    // nothing else has been printed on it.
    float y = 0, top = 0;
    Place record{}, together{}; // where this record begins, and what stays on one page with it
    bool isHeading = false;     // so far the record is nothing but headings
    // Carried out by the next Put, so a break after the last line adds no empty page.
    bool pageIsDue = false;
};

} // namespace

QString ReportFormat::Show(const Value& value, ValueKind kind) const {
    if (value.IsNull()) return {};
    switch (Type) {
    case Number:
    case Amount:
    case Dollars:
    case Percent: {
        // A share of 0.125 is shown as 12.5%.
        const double number = (kind == ValueKind::Money ? value.ToMoney().ToDouble() : value.ToDouble()) *
                              (Type == Percent ? 100 : 1);
        QString digits = Grouped(FNR(number, Decimals), Decimals);
        const bool isNegative = number < 0 && !IsZero(digits);
        if (Type == Dollars) digits.prepend(u'$');
        if (Type == Percent) digits += u'%';
        // The blank takes the place of the closing parenthesis, so digits line up at the right:
        // "1,234.50 " above "(1,234.50)".
        return isNegative ? u'(' + digits + u')' : digits + u' ';
    }
    case Date:
        return DateText(value.ToDate());
    case Time:
        return value.ToDateTime().toString(QStringLiteral("MM/dd/yyyy hh:mm"));
    case YesNo:
        return value.ToBool() ? QStringLiteral("Yes") : QStringLiteral("No");
    case Mark:
        return value.ToBool() ? QStringLiteral("X") : QString();
    case Plain:
        // Twelve digits hide the rounding of binary fractions: 0.1 + 0.2 is shown as 0.3.
        return value.IsReal() ? QString::number(value.ToDouble(), 'g', 12) : value.ToText();
    }
    return {};
}

// Gives null when the user cancels, so the result must be checked before use.
std::shared_ptr<ReportPages> LayOutReport(const ReportPlan& plan, Database& database) {
    return Layouter(plan, database).LayOut();
}
