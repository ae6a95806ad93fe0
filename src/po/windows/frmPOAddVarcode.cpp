#include "po/windows/frmPOAddVarcode.h"

frmPOAddVarcode::frmPOAddVarcode(const QString& caption, const QString& code) : Window(caption) {
    Code.SetText(code.trimmed());
    SetDefault(Button("btnAdd", QStringLiteral("&Add Code"), [this] {
        if (!Description.IsBlank()) return Done();
        AppMsgBox(QStringLiteral("Please enter a description."), InformationIcon,
                  QStringLiteral("Purchase Order"));
        Description.Focus();
    }));
    ExitButton("btnCancel", QStringLiteral("&Cancel"));
}
