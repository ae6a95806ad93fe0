#pragma once

#include "gl/GLPeriodClose.h"
#include "shared/window/Window.h"

// Ends the open month once its balances prove.
class frmGLPeriodEnd : public Window {
public:
    frmGLPeriodEnd();

private:
    struct Column {
        Entry &Debit, &Credit, &Proof;
    };
    Column ProofColumn(Form& frame, const char* name);
    void showEvent(QShowEvent* event) override;
    bool MayClose() override;
    void Prepare();
    void ShowDoubts(); // what may speak against closing the month
    void Process();

    PeriodClose Period;
    bool prepared = false;
    Entry& Month = Body().Display("txtMonth", "Posting Month:");
    Column BalanceSheet = ProofColumn(Body().Frame("Balance Sheet"), "BalanceSheet");
    Column Income = ProofColumn(Body().Beside().Frame("Income Statement"), "Income");
    QLabel *Reason = Body().Note({}, "txtReason"), *Verdict = Body().Note({}, "txtVerdict");
    QLabel *Early = Body().Note({}, "txtEarly"), *Waiting = Body().Note({}, "txtWaiting");
    QPushButton *btnOK, *btnCancel;
};
