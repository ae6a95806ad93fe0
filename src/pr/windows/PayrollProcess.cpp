#include "pr/windows/PayrollProcess.h"

#include "shared/window/MainWindow.h"

bool PayrollProcess::IsOtherOpen(const std::function<bool(const PayrollProcess*)>& isOwn) {
    for (Window* window : OpenWindows()) {
        const auto* open = dynamic_cast<const PayrollProcess*>(window);
        if (!open || isOwn(open)) continue;
        AppMsgBox(QStringLiteral("The %1 form is open.\nYou must close it before performing this function.")
                      .arg(open->name),
                  InformationIcon, QStringLiteral("Process Payroll"));
        return true;
    }
    return false;
}

void PayrollProcess::ShowOutcomeOf(const QList<PayrollCheck>& checks, const char* done) {
    Money paid;
    for (const PayrollCheck& check : checks) paid += check.NetPay;
    ShowOutcome({{checks.size(), "check", done, paid}});
}
