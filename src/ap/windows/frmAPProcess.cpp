#include "ap/windows/frmAPProcess.h"

#include "ap/APInvoiceRun.h"
#include "ap/clsAPInvoice.h"
#include "ap/windows/frmAPVendorYearEnd.h"
#include "gl/GLBatch.h"
#include "gl/GLReports.h"
#include "gl/windows/OtherMonths.h"
#include "shared/window/MainWindow.h"
#include <QPushButton>

frmAPProcess::frmAPProcess() : Window(QStringLiteral("Accounts Payable Process Invoices")) {
    ShowWaiting(Waiting, R"(
        SELECT iif(Operation = '0', Gross < 0, 1 + Operation) AS Kind, Gross AS Amount FROM "AP Invoices"
            WHERE Type = 0 AND Operation < '3')");
    StartPostingDate(Date, Warning, {}, [this] {
        ShowOtherMonths(*this, Months,
                        R"(SELECT "Invoice date" FROM "AP Invoices" WHERE Type = 0 AND Operation = '0')",
                        Date.Date());
    });
    btnOK = Button("btnOK", QStringLiteral("OK"), [this] { Process(); });
    SetDefault(btnOK);
    ExitButton("btnCancel", QStringLiteral("Cancel"));
}

void frmAPProcess::Process() {
    if (!CheckPostingDate(Date.Date(), windowTitle())) {
        Date.Focus();
        return;
    }
    if (!Accounts.Accepts()) return;
    APInvoiceRun run;
    run.Date = Date.Date();
    static_cast<APAccounts&>(run) = Accounts.Chosen();
    if (!run.Process()) return;
    AfterSave([&] {
        frmAPVendorYearEnd::OfferFor(run.LatestCheck);
        run.PrintSummary();
        Lock.Release();
        PrintJobCosts(run.Title());
        if (EndGLBatch(
                {.Source = "AP", .Date = run.Date, .ReportTitle = run.Title(), .Caption = windowTitle()}))
            return Close();
        Waiting->hide();
        btnOK->setEnabled(false);
    });
    ShowOutcome({{run.Added.Items, "invoice", "processed", run.Added.Gross},
                 {run.CreditMemos.Items, "credit memo", "processed", run.CreditMemos.Gross},
                 {run.Modified.Items, "invoice", "changed"},
                 {run.Deleted.Items, "invoice", "deleted", run.Deleted.Gross}});
}

// Still open because the ledger couldn't take the postings yet, it keeps their date.
bool frmAPProcess::HoldsEntry() {
    return !btnOK->isEnabled();
}

static const Command process(
    "mnuAPProc",
    [] {
        if (!clsAPInvoice().TransactionList().isEmpty()) return true;
        AppMsgBox(QStringLiteral("There are no new items to process."), InformationIcon,
                  QStringLiteral("Accounts Payable Process Invoices and Credit Memos"));
        return false;
    },
    [] { OpenWindow<frmAPProcess>(); });
