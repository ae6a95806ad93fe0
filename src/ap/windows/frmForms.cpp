#include "ap/windows/frmForms.h"

#include <QPushButton>

frmForms::frmForms() : Window(QStringLiteral("Forms")) {
    Body().Note(
        QStringLiteral("Checks are printed on letter-size forms, 8½ by 11 inches, with the check at the "
                       "top and two stubs below it."));
    Body().Note(QStringLiteral("The form is perforated 3½ and 7 inches from the top.  Company name, bank and "
                               "account must be preprinted."));
    Body().Note(QStringLiteral(
        "If the print is out of place, adjust it in the check setup of the window that prints checks."));
    SetDefault(ExitButton("btnOK", QStringLiteral("OK")));
}
