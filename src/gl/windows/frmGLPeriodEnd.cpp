#include "gl/windows/frmGLPeriodEnd.h"

#include "gl/GLReports.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include "shell/windows/Shell.h"
#include <QLabel>
#include <QPushButton>
#include <QTimer>

frmGLPeriodEnd::frmGLPeriodEnd() : Window(QStringLiteral("General Ledger Close Period")) {
    Month.SetText(OpenMonthText());
    btnOK = Button("btnOK", QStringLiteral("Process"), [this] { Process(); });
    btnOK->setEnabled(false);
    SetDefault(btnOK);
    btnCancel = ExitButton("btnCancel", QStringLiteral("Cancel"));
    for (QLabel* note : {Early, Waiting}) note->hide();
    Period.OfferBackup = [this] { return OfferBackup(windowTitle()); };
    Period.MakeBackup = [this] { return InsistOnBackup(windowTitle()); };
    Period.PrintResultPosting = [] {
        PrintPostings({QStringLiteral("GJ")},
                      QStringLiteral("Profit/Loss for the month of %1").arg(OpenMonthText()));
    };
    Period.PrintReport = PrintPeriodEnd;
}

frmGLPeriodEnd::Column frmGLPeriodEnd::ProofColumn(Form& frame, const char* name) {
    const auto total = [&](const char* row, const char* label) -> Entry& {
        return frame.Total((QByteArray("txt") + name + row).constData(), QString::fromLatin1(label));
    };
    return {total("Debit", "Debit balance accounts"), total("Credit", "Credit balance accounts"),
            total("Proof", "Proof")};
}

// What is asked comes over the open window, which holds the lock by then.
void frmGLPeriodEnd::showEvent(QShowEvent* event) {
    Window::showEvent(event);
    if (!std::exchange(prepared, true)) QTimer::singleShot(0, this, [this] { Prepare(); });
}

void frmGLPeriodEnd::Prepare() {
    const bool isClosable = Period.Prepare();
    const PeriodProofs& proofs = Period.Proofs();
    BalanceSheet.Debit.SetAmount(proofs.BalanceSheetDebit);
    BalanceSheet.Credit.SetAmount(proofs.BalanceSheetCredit);
    BalanceSheet.Proof.SetAmount(proofs.BalanceSheet());
    Income.Debit.SetAmount(proofs.IncomeDebit);
    Income.Credit.SetAmount(proofs.IncomeCredit);
    Income.Proof.SetAmount(proofs.Income());
    Reason->setText(Period.Verdict()[0]);
    Verdict->setText(Period.Verdict()[1]);
    btnOK->setEnabled(isClosable);
    if (isClosable) ShowDoubts();
    GrowToFit(*this);
}

void frmGLPeriodEnd::ShowDoubts() {
    const auto show = [](QLabel* note, const QString& text) {
        note->setText(text);
        note->setVisible(!text.isEmpty());
    };
    QStringList waiting = Period.WaitingInMonth();
    constexpr int most = 15; // the window doesn't scroll
    if (const auto more = waiting.size() - most; more > 1)
        waiting = waiting.mid(0, most) << QStringLiteral("and %1 more").arg(more);
    show(Waiting,
         waiting.isEmpty()
             ? QString()
             : FirstLines(
                   QStringLiteral(
                       "Not processed yet.  After the close, these can only be posted to a later month:"),
                   waiting));
    const bool isOver = Period.IsMonthOver();
    show(Early, isOver ? QString() : QStringLiteral("%1 is not over yet.").arg(OpenMonthText()));
    if (!isOver) {
        btnOK->setDefault(false);
        SetDefault(btnCancel);
    }
    (isOver ? btnOK : btnCancel)->setFocus();
}

void frmGLPeriodEnd::Process() {
    const QString month = OpenMonthText();
    if (Period.Process()) ShowStatus(QStringLiteral("%1 is closed.").arg(month));
    Close();
}

// The lock was taken anew after a backup.
bool frmGLPeriodEnd::MayClose() {
    MultiUser().UnlockMe(QStringLiteral("M03S2F02"));
    return true;
}

static const Command closePeriod("mnuGLClosePeriod", [] { OpenWindow<frmGLPeriodEnd>(); });
