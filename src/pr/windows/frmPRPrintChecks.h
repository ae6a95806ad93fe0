#pragma once

#include "pr/PayrollChecks.h"
#include "pr/clsPRHistory.h"
#include "pr/windows/PayrollProcess.h"
#include "shared/window/Wizard.h"

// Prints the checks of the last calculated payroll, and posts them once the user has seen that they are
// right. What an earlier session has printed but not confirmed comes up for that first.
class frmPRPrintChecks : public Wizard, public PayrollProcess {
public:
    frmPRPrintChecks();

protected:
    int Next(int page) override;
    void Shown(int page) override;
    bool MayClose() override;

private:
    enum Pages { Introduction, Load, Look, Failed, Reports };

    void Introduce();
    QList<PayrollCheck> Printed() const; // in the order of their numbers
    QList<PayrollCheck> Unpaid() const;
    void ShowCount();
    void ShowChanged();
    void ShowPrinted();
    int PrintChecks();
    void TellLeftOut();
    int PrintAgain();
    int Finish();
    bool IsLeftToOthers();

    clsPRHistory PRHistory;
    QList<PayrollCheck> announced; // to be printed
    int nextCheck = 1;
    bool hasChecks = false; // to print or to confirm
    bool toConfirm = false; // from an earlier session
    Entry *Start = nullptr, *Answer = nullptr, *FirstFailed = nullptr, *NewStart = nullptr;
    QLabel *count = nullptr, *cash = nullptr, *next = nullptr, *somePaid = nullptr, *missing = nullptr,
           *advice = nullptr, *first = nullptr, *last = nullptr;
    class NameList;
    NameList* changed = nullptr;
};
