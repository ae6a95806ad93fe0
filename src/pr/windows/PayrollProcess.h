#pragma once

#include "pr/PayrollChecks.h"
#include <functional>

// A window that works on payroll checks. Only one of all kinds may be open:
//
//     class frmPRVoidChecks : public Window, public PayrollProcess { … PayrollProcess("Payroll Void Checks") };
//     static const Command voidChecks("mnuPRVoidChecks", [] { return !CheckPayrollFormsClosed<frmPRVoidChecks>(); },
//                                     [] { OpenWindow<frmPRVoidChecks>(); });
class PayrollProcess {
public:
    explicit PayrollProcess(const char* name) : name(QString::fromLatin1(name)) {}
    virtual ~PayrollProcess() = default;

    // Whether one of another kind is open; tells the user.
    static bool IsOtherOpen(const std::function<bool(const PayrollProcess*)>& isOwn);

protected:
    static void ShowOutcomeOf(const QList<PayrollCheck>& checks, const char* done); // on the status line

private:
    QString name;
};

template <class Own> bool CheckPayrollFormsClosed() {
    return PayrollProcess::IsOtherOpen(
        [](const PayrollProcess* open) { return dynamic_cast<const Own*>(open) != nullptr; });
}
