#include "po/windows/frmPOAddVarcode.h"

#include "po/POMessages.h"

frmPOAddVarcode::frmPOAddVarcode(const QString& caption, const QString& code) : Window(caption) {
    Code.SetText(code.trimmed());
    SetDefault(Button("btnAdd", QStringLiteral("&Add Code"), [this] {
        if (!Description.IsBlank()) return Done();
        Say(QStringLiteral("Please enter a description."));
        Description.Focus();
    }));
    ExitButton("btnCancel", QStringLiteral("&Cancel"));
}
