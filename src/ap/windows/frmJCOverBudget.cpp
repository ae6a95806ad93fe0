#include "ap/windows/frmJCOverBudget.h"

#include "ap/BudgetWarning.h"
#include "shared/window/Selection.h"
#include <QApplication>

frmJCOverBudget::frmJCOverBudget(const BudgetWarning& warning)
    : Window(QStringLiteral("Job Cost Over Budget")) {
    const clsJCCategory& category = warning.Category;
    Form& heading = Body().Frame(QStringLiteral("Over Budget Warning"));
    heading.Note(QStringLiteral("When this invoice is processed, postings to this category will exceed the "
                                "category budget."));
    heading.Note(QStringLiteral("Other postings not yet processed may also affect total postings."));
    Body().Note(
        QStringLiteral("Job %1, %2").arg(category.Job().trimmed(), NameOf(Codes::Jobs, category.Job())),
        "txtJob");
    Body().Note(QStringLiteral("Category %1, %2").arg(category.Category().trimmed(), category.Name()),
                "txtCategory");
    Body().Total("txtActual", QStringLiteral("Previous total postings")).SetAmount(category.Actual());
    Body().Total("txtChange", QStringLiteral("Changes from this posting")).SetAmount(warning.Change);
    Body().Total("txtTotal", QStringLiteral("New total")).SetAmount(warning.NewTotal);
    Body().Total("txtBudget", QStringLiteral("Budget")).SetAmount(category.Budget());
    Body().Total("txtOverBy", QStringLiteral("Over by")).SetAmount(warning.OverBy);
    SetDefault(Button("btnOK", QStringLiteral("OK"), [this] { Done(); }));
    QApplication::beep();
}
