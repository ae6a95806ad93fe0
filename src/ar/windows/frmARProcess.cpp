#include "ar/windows/frmARProcess.h"

#include "ar/ARLibrary.h"
#include "ar/ARProcess.h"
#include "ar/windows/PostingNotice.h"
#include "ar/windows/frmARYearEnd.h"
#include "gl/GLBatch.h"
#include "gl/windows/OtherMonths.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include <QLabel>
#include <QPushButton>

frmARProcess::frmARProcess() : Window(QStringLiteral("Accounts Receivable Process Invoices")) {
    Explanation->setMinimumWidth(fontMetrics().averageCharWidth() * 70);
    ShowWaiting(Waiting, R"(
        SELECT iif(Operation = 0, Type, 1 + Operation) AS Kind,
               Amount + Adjustment + "Sales tax amount" - RetainageAmount AS Amount
            FROM "AR Invoices" WHERE Processed = 0)");
    Date.SetDate(ControlInfo().SysDate());
    Date.Changed([this] { FollowDate(); }).Check([this] {
        FollowDate();
        return true;
    });
    FollowDate();
    SetDefault(Button("btnOK", QStringLiteral("OK"), [this] { Process(); }));
    ExitButton("btnCancel", QStringLiteral("Cancel"));
}

void frmARProcess::FollowDate() {
    ShowPostingNotice(Status, Date.Date());
    ShowOtherMonths(*this, Months,
                    R"(SELECT InvoiceDate FROM "AR Invoices" WHERE Processed = 0 AND Operation = 0)",
                    Date.Date());
}

void frmARProcess::Process() {
    const QDate date = Date.Date();
    if (!CheckPostingDate(date, windowTitle())) return Date.Focus();
    frmARYearEnd::OfferFor(date);
    ARInvoiceBatch batch;
    if (!ProcessPendingInvoices(date, batch)) return;
    AfterSave([&] {
        PrintInvoiceProcessSummary(batch);
        Lock.Release();
        PrintJobInvoicesReport(batch);
        if (batch.Postings)
            EndGLBatch(
                {.Source = "AR", .Date = date, .ReportTitle = batch.Title(), .Caption = windowTitle()});
        Close();
    });
    ShowOutcome({{batch.Invoices.Items, "invoice", "processed", batch.Invoices.Net},
                 {batch.CreditMemos.Items, "credit memo", "processed", batch.CreditMemos.Net},
                 {batch.Changed.Items, "invoice", "changed"},
                 {batch.Deleted.Items, "invoice", "deleted", batch.Deleted.Net}});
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
