#include "shell/windows/frmPreferences.h"

#include "shared/window/MainWindow.h"
#include "shell/clsSecurity.h"

frmPreferences::frmPreferences() : Window(QStringLiteral("Preferences")) {
    EnterMoves.SetChecked(Session().EnterMovesBetweenFields);
    Body().Note(QStringLiteral(
        "When it is off, Enter presses a window's main button, such as \"Save\".  This holds for "
        "windows that you open from now on."));
    OKAndCancel([this] {
        Preferences preferences = Security().OwnPreferences();
        preferences.EnterMovesBetweenFields = EnterMoves.IsChecked();
        Security().SavePreferences(preferences);
        return true;
    });
}

static const Command preferences("mnuPreferences", [] { frmPreferences().Run(); });
