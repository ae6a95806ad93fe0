#include "ar/windows/frmARDepositDate.h"

#include "ap/APInvoiceRun.h"
#include "ar/ARLibrary.h"
#include "ar/clsARInvoice.h"
#include "ar/windows/PostingNotice.h"
#include "ar/windows/frmARReceipt.h"
#include "gl/GLBatch.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include <QLabel>

frmARDepositDate::frmARDepositDate() : Window(QStringLiteral("Deposit Date")) {
    Notice->setMinimumWidth(fontMetrics().averageCharWidth() * 60);
    Date.SetDate(ControlInfo().SysDate());
    const auto show = [this] {
        ShowPostingNotice(Notice, Date.Date());
        if (ControlInfo().IsInGLOpenMonth(Date.Date()) == 1)
            Notice->setText(Notice->text() +
                            QStringLiteral("\nWhen you leave \"Receipts\", answer Yes to post them."));
        return true;
    };
    Date.Changed(show).Check(show);
    show();
    SetDefault(Button("btnOK", QStringLiteral("OK"), [this] { OpenReceipts(); }));
    ExitButton("btnCancel", QStringLiteral("Cancel"));
}

void frmARDepositDate::OpenReceipts() {
    ControlInfo().Read();
    const QDate open = ControlInfo().EarliestGLPostingDate(), date = Date.Date();
    if (date < open) {
        Message(QStringLiteral("The deposit date must be on or after the first day of the current month in "
                               "General Ledger, %1")
                    .arg(DateText(open)));
        return Date.Focus();
    }
    if (!IsYearRight(date, windowTitle())) return Date.Focus();
    OpenWindow<frmARReceipt>(date);
    Close();
}

static const Command receipts(
    "mnuARQuickReceipts",
    [] {
        if (UnpaidARInvoicesExist() || ARRetainageExists()) return true;
        AppMsgBox(NoUnpaidInvoices(clsARInvoice().TransactionList().size()), InformationIcon);
        return false;
    },
    [] {
        for (Window* window : OpenWindows())
            if (dynamic_cast<frmARReceipt*>(window)) return BringForward(window); // one deposit at a time
        OpenWindow<frmARDepositDate>();
    });
