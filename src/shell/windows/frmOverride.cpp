#include "shell/windows/frmOverride.h"

#include "shell/Opening.h"
#include "shell/clsSecurity.h"
#include "shell/windows/Shell.h"

namespace {

QLabel* Explain(Form& form) {
    return form.Note(
        QStringLiteral("This needs the consent of the system manager.  Enter the password of user "
                       "\"%1\".")
            .arg(SystemManager));
}

} // namespace

frmOverride::frmOverride()
    : Window(QStringLiteral("Supervisor Override")),
      Password((Explain(Body()), Body().Password("fldPassword", QStringLiteral("&Password")))) {
    OKAndCancel([this] {
        if (CheckPassword(Session().Company, SystemManager, Password.Text())) return true;
        Message(QStringLiteral("The password is not correct."), ExclamationIcon);
        Password.SetText({});
        Password.Focus();
        if (++Tries == 3) Done(false);
        return false;
    });
}

bool SupervisorOverride() {
    return frmOverride().Run();
}
