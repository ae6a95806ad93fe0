#include "po/windows/frmPOAddVarcode.h"

#include "po/POMessages.h"
#include "po/clsPORemarks.h"

frmPOAddVarcode::frmPOAddVarcode(const QString& caption, const QString& code) : Window(caption) {
    Code.SetText(code.trimmed());
    SetDefault(Button("btnAdd", QStringLiteral("&Add Code"), [this] {
        if (!Description.IsBlank()) return Done();
        Say(QStringLiteral("Please enter a description."));
        Description.Focus();
    }));
    ExitButton("btnCancel", QStringLiteral("&Cancel"));
}

bool CheckVarianceCode(GridColumn& column, int type, RemarkCodes& codes) {
    if (column.IsBlank() || codes.Has(type, column.Text())) return true;
    frmPOAddVarcode add(type == clsPORemarks::VarianceReason ? QStringLiteral("Add Reason Code")
                                                             : QStringLiteral("Add Resolution Code"),
                        column.Text());
    if (!add.Run()) return false;
    codes.Add(type, column.Text(), add.Text());
    return true;
}
