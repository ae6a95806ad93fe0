#pragma once

#include "pr/clsPREmployee.h"
#include "pr/clsPRTimeCardHeader.h"
#include "shared/window/EntryGrid.h"

class Form;
class QLabel;

// The grid with the lines of a time card: its rules, and the sums of the hours below their columns.
class TimeCardLines {
public:
    struct Columns {
        GridColumn &Job, &Category, &Account, &Description;
        GridColumn &Craft, &Day;                          // of employees with "Variable rate"
        QList<std::pair<const char*, GridColumn*>> Hours; // with the names of their sums
    };
    // The text is said about a line without hours. The sums are added to the form.
    TimeCardLines(Window& window, Form& form, EntryGrid& grid, clsPREmployee& employee,
                  const Columns& columns, const QString& noHours);
    void OnlyForCrafts(GridColumn& column); // of employees with "Variable rate", as craft and day

    void Show(clsPRTimeCardHeader& card); // its lines; they are stored with it
    double Total(int column) const;       // of the hours, as they are typed
    void ShowTotals();
    void ClearTotals();

private:
    void SetUpCraftAndDay();
    EntryGrid::RowCheck CheckLine(const QString& noHours);
    void AddTotals(Form& form);

    Window& window;
    EntryGrid& grid;
    clsPREmployee& employee; // at work
    Columns columns;
    QList<QLabel*> totals;
};
