#pragma once

#include "shared/data/Database.h"
#include "shared/report/Pages.h"
#include "shared/report/Template.h"
#include <QSet>

class clsReport;

// How a value is printed.
struct ReportFormat {
    enum Types { Plain, Number, Amount, Dollars, Percent, Date, Time, YesNo, Mark };
    Types Type = Plain;
    int Decimals = 0;
    bool IsFigure() const { return Type >= Number && Type <= Percent; }
    QString Show(const Value& value,
                 ValueKind kind) const; // figures end in ")" or a blank, so that they align
};

// A template with its caller's formulas and selection, turned into one query and the lines to print from it.
struct ReportPlan {
    // Known from the start, a column of the query, or SQL over columns and their sums.
    struct Figure {
        SqlFormula Sql;
        ReportFormat Format;
        bool IsSet() const { return !Sql.Text.isEmpty(); }
    };
    struct Text {
        QStringList Between; // one more than there are figures
        QList<Figure> Figures;
    };
    struct Cell {
        Text Content;
        float At = 0, Width = 0;
        ReportCell::Alignment Align = ReportCell::Left;
        float Box = 0;
        Figure Bar, When;
    };
    // The row of columns, or a line of its own cells. Below a group the row holds the columns' totals, and
    // its one cell is their label.
    struct Line {
        bool IsRow = false;
        QList<Cell> Cells;
        Figure When, Bold, Rule, DoubleRule, NewPage, BlankLines, Together, Heading;
        float Size = 1;
        float FromBottom = 0; // stands so many lines above the page's end
    };
    struct Column {
        QString Title;
        Figure Value, Total;
        Figure Rule; // above it, whether or not an amount stands there
        float At = 0, Width = 0;
        ReportCell::Alignment Align = ReportCell::Left;
    };
    struct Group {
        QList<int> Keys; // columns of the query
        Figure NewPage, Together;
        QList<Line> Heading, Totals;
    };

    QString Sql;
    Values Bound;
    int QueryColumns = 0;
    QList<int> Summed;    // columns of the query that are added up
    QSet<int> OnceAGroup; // those of which only the first row of each innermost group counts

    QString Company, Title, Printed;
    QStringList Subtitles;
    QStringList Nothing{QStringLiteral("Nothing to report.")}; // what it says without rows
    QList<Column> Columns;
    QList<Group> Groups;
    QList<Line> Details, Totals;
    bool IsForm = false; // its own lines begin each page, in place of company and title
    QList<Line> PageTop;
    float PageTopHeight = 0;
    bool Landscape = false;
    float Width = 0, Height = 0;
    float Left = 0; // of narrow reports, which stand in the middle
};

// Whether it lies in the firm's folder: it may be older than the program, and leaves out formulas that it lacks.
bool IsOwnForm(const QString& file);
ReportPlan PlanReport(const clsReport& report, const TemplateElement& root, Database& database);
// Null when the user cancelled.
std::shared_ptr<ReportPages> LayOutReport(const ReportPlan& plan, Database& database);
