#include "ar/windows/frmARProcess.h"

#include "ar/ARLibrary.h"
#include "ar/ARProcess.h"
#include "ar/windows/frmARYearEnd.h"
#include "gl/GLBatch.h"
#include "gl/GLReports.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include <QLabel>
#include <QPushButton>

frmARProcess::frmARProcess() : Window(QStringLiteral("Accounts Receivable Process Invoices")) {
    Explanation->setMinimumWidth(fontMetrics().averageCharWidth() * 70);
    ControlInfo().Read();
    Status->setMinimumHeight(fontMetrics().lineSpacing() * 3); // of the longest text, so that nothing moves
    Date.SetDate(ControlInfo().SysDate());
    Date.Changed([this] { ShowStatusOf(Date.Date()); }).Check([this] {
        ShowStatusOf(Date.Date());
        return true;
    });
    ShowStatusOf(Date.Date());
    btnOK = Button("btnOK", QStringLiteral("OK"), [this] { Process(); });
    SetDefault(btnOK);
    btnCancel = ExitButton("btnCancel", QStringLiteral("Cancel"));
}

void frmARProcess::ShowStatusOf(const QDate& date) {
    if (!date.isValid()) return;
    const int place = ControlInfo().IsInGLOpenMonth(date);
    Status->setText(
        place == 0 ? QStringLiteral("The processing date must be on or after %1")
                         .arg(MonthText(ControlInfo().EarliestGLPostingDate(), QStringLiteral(" 1, ")))
        : place == 1
            ? QStringLiteral(
                  "General Ledger postings created during this process will be posted immediately.")
            : QStringLiteral("General Ledger postings created during this process will not be posted "
                             "immediately. The currently open GL month is\n%1")
                  .arg(OpenMonthText()));
    QPalette colors = palette();
    if (place != 1) colors.setColor(QPalette::WindowText, QColor(192, 0, 0));
    Status->setPalette(colors);
}

void frmARProcess::Process() {
    const QDate date = Date.Date();
    if (!CheckPostingDate(date, windowTitle())) return Date.Focus();
    frmARYearEnd::OfferFor(date);
    const WaitPointer wait;
    btnOK->setEnabled(false);
    btnCancel->setEnabled(false);
    ARInvoiceBatch batch;
    const bool done = ProcessPendingInvoices(date, batch);
    if (done) {
        PrintInvoiceProcessSummary(batch);
        Lock.Release();
        PrintJobInvoicesReport(batch);
        if (batch.Postings == 0 ||
            EndGLBatch(
                {.Source = "AR", .Date = date, .ReportTitle = batch.Title(), .Caption = windowTitle()}))
            return Close();
    }
    btnOK->setEnabled(!done);
    btnCancel->setEnabled(true);
}

static const Command process(
    "mnuARProc",
    [] {
        if (!NoPendingARInvoices()) return true;
        AppMsgBox(QStringLiteral("There are no items awaiting processing."), InformationIcon,
                  QStringLiteral("Accounts Receivable Process Invoices and Credit Memos"));
        return false;
    },
    [] { OpenWindow<frmARProcess>(); });
