#include "pr/windows/TimeCardLines.h"

#include "jc/windows/JobColumns.h"
#include "pr/PRLibrary.h"
#include "pr/clsPRCraft.h"
#include "pr/windows/frmPRCraft.h"
#include "shared/window/OwnedGridRows.h"
#include "shared/window/Window.h"
#include <QHeaderView>
#include <QLabel>
#include <QScrollBar>

TimeCardLines::TimeCardLines(Window& window, Form& form, EntryGrid& grid, clsPREmployee& employee,
                             const Columns& columns, const QString& noHours)
    : window(window), grid(grid), employee(employee), columns(columns) {
    SetUpJobColumns(
        {.Job = columns.Job,
         .Category = columns.Category,
         .Account = columns.Account,
         .Description = &columns.Description,
         .NotPosting = QStringLiteral("That account is not on file.  Please choose one from the list."),
         .Title = window.windowTitle()});
    SetUpCraftAndDay();
    columns.Description.Characters(14); // at least, so that no column is hidden
    for (const auto& [name, hours] : columns.Hours)
        hours->Check([this] {
            ShowTotals();
            return true;
        });
    grid.CheckRow = [this, noHours] { return CheckLine(noHours); };
    grid.RowsChanged = [this] { ShowTotals(); };
    AddTotals(form);
}

void TimeCardLines::SetUpCraftAndDay() {
    columns.Craft.As(CraftKey).List(Codes::Crafts).Check([this] {
        const auto isKnown = [this] { return clsPRCraft().Read("=", columns.Craft.Text()); };
        return columns.Craft.IsBlank() || isKnown() || (frmAddCraft(columns.Craft.Text()).Run() && isKnown());
    });
    columns.Day.Keys(KeyFilter::Any)
        .As([](const QString& typed) {
            return WeekdayField::Number(typed) > 0 ? WeekdayField::Names()[WeekdayField::Number(typed) - 1]
                                                   : typed;
        })
        .List([] {
            CodeList days;
            for (const QString& name : WeekdayField::Names()) days.append({name, {}});
            return days;
        })
        .MayBeNew() // else T would be Tuesday
        .Check([this] {
            const QString day = columns.Day.Text().trimmed();
            if (day.isEmpty() || WeekdayField::Number(day) > 0) return true;
            window.Message(QStringLiteral("\"%1\" is not a day of the week.").arg(day));
            return false;
        });
    for (GridColumn* column : {&columns.Craft, &columns.Day}) OnlyForCrafts(*column);
}

void TimeCardLines::OnlyForCrafts(GridColumn& column) {
    column.Skip([this] { return !employee.VarRate(); }).MayEdit([this] {
        if (employee.VarRate() || !employee.GoTo(employee.BookMark()) || employee.VarRate())
            return true; // ticked meanwhile
        window.Message(
            QStringLiteral("%1 is not paid by craft.\nTo enter craft, day or premium hours, tick \"Variable "
                           "rate\" for this employee (Payroll > Add/Edit > Employees, page Taxes).")
                .arg(employee.FullName()));
        return false;
    });
}

void TimeCardLines::Show(clsPRTimeCardHeader& card) {
    GridRows rows = OwnedGridRows(card.Detail);
    rows.Save = [save = rows.Save](Record& line, qint64 id) {
        if (!id) static_cast<clsPRTimeCardDetail&>(line).Class = "L";
        return save(line, id);
    };
    grid.Show(rows);
    ShowTotals();
}

EntryGrid::RowCheck TimeCardLines::CheckLine(const QString& noHours) {
    const auto refuse = [this](const QString& reason, const GridColumn& column) {
        window.Message(reason);
        grid.GoTo(column);
        return EntryGrid::Refuse;
    };
    if (!columns.Job.IsBlank() && columns.Category.IsBlank())
        return refuse(QStringLiteral("You have entered a job.  Please enter a category or delete the Job."),
                      columns.Category);
    if (columns.Account.Number() == 0)
        return refuse(QStringLiteral("Please enter an account number."), columns.Account);
    for (const auto& [name, hours] : std::as_const(columns.Hours))
        if (hours->Decimal() != 0) return EntryGrid::Store;
    return refuse(noHours, *columns.Hours[0].second);
}

void TimeCardLines::AddTotals(Form& form) {
    auto* line = new QWidget;
    const auto add = [line](const char* name) {
        auto* label = new QLabel(line);
        label->setObjectName(QString::fromLatin1(name));
        label->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        label->setMargin(3);
        return label;
    };
    QList<std::pair<QLabel*, const GridColumn*>> labels{{add("lblTotal"), &columns.Description}};
    labels[0].first->setText(QStringLiteral("Total"));
    for (const auto& [name, hours] : std::as_const(columns.Hours)) {
        totals << add(name);
        labels.append({totals.last(), hours});
    }
    form.Add(line);
    const auto place = [this, line, labels] {
        const int height = window.fontMetrics().height() + 6, left = grid.viewport()->x();
        line->setFixedHeight(height);
        for (const auto& [label, column] : labels)
            label->setGeometry(left + grid.columnViewportPosition(column->Index()), 0,
                               grid.columnWidth(column->Index()), height);
    };
    QObject::connect(grid.horizontalHeader(), &QHeaderView::sectionResized, line, place);
    QObject::connect(grid.horizontalHeader(), &QHeaderView::geometriesChanged, line, place);
    QObject::connect(grid.horizontalScrollBar(), &QScrollBar::valueChanged, line, place);
    place();
}

double TimeCardLines::Total(int index) const {
    const GridColumn& column = *columns.Hours[index].second;
    double hours = grid.IsPending() ? column.Decimal() : 0;
    for (int row = 0; row < grid.RowCount(); ++row)
        if (!grid.IsPending() || row != grid.CurrentRow()) hours += TextToDouble(grid.TextOf(row, column));
    return FNR(hours, 2);
}

void TimeCardLines::ShowTotals() {
    for (int i = 0; i < totals.size(); ++i) totals[i]->setText(QString::number(Total(i), 'f', 2));
}

void TimeCardLines::ClearTotals() {
    for (QLabel* total : std::as_const(totals)) total->clear();
}
