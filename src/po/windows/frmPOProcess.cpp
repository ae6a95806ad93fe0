#include "po/windows/frmPOProcess.h"

#include "gl/GLBatch.h"
#include "po/POIssue.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"

frmPOProcess::frmPOProcess()
    : Window(QStringLiteral("Purchase Order: Issue - Print")),
      Vendors(Body().Range("btnVendors", QStringLiteral("All &Vendors"), Codes::Vendors,
                           [] { return CodeContext{.Module = CodeContext::PO}; })),
      Numbers(Body().Range("btnPOs", QStringLiteral("All PO&s"), Codes::PurchaseOrders, [this] {
          return CodeContext{.Module = CodeContext::PO, .WhatPO = IsReprint() ? 2 : 1};
      })) {
    btnProcess = Button("btnProcess", QStringLiteral("&Process"), [this] { IssuePurchaseOrders(); });
    btnReprint = Button("btnReprint", QStringLiteral("&Reprint"), [this] { ReprintPurchaseOrders(); });
    ExitButton("btnCancel", QStringLiteral("&Cancel"));
    SetDefault(btnProcess);
    Date.SetDate(ControlInfo().SysDate());
    Order.SetIndex(0);
    Action.Changed([this] { ShowMode(); });
    ResetIssueWindow();
}

void frmPOProcess::ShowMode() {
    const bool reprint = IsReprint();
    setWindowTitle(reprint ? QStringLiteral("Purchase Order: Reprint Issued")
                           : QStringLiteral("Purchase Order: Issue - Print"));
    btnProcess->setEnabled(!reprint);
    btnReprint->setEnabled(reprint);
    PrintVerification.Enable(!reprint);
    Order.Enable(!reprint);
    SetDefault(reprint ? btnReprint : btnProcess);
}

static POIssue Chosen(const Entry& types, const RangeButton& vendors, const RangeButton& numbers) {
    POIssue run;
    run.Types = QStringList{QStringLiteral("CS"), QStringLiteral("C"), QStringLiteral("S")}[types.Index()];
    run.Vendors = vendors.List();
    run.Numbers = numbers.List();
    return run;
}

void frmPOProcess::IssuePurchaseOrders() {
    if (!IsYearRight(Date.Date(), windowTitle())) return Date.Focus();
    POIssue run = Chosen(Types, Vendors, Numbers);
    run.Date = Date.Date();
    run.PrintForms = Action.Index() == IssueAndPrint;
    run.PrintVerification = PrintVerification.IsChecked();
    run.VerifyByNumber = Order.Index() == 1;
    const POIssue::Result result = run.Process();
    if (result == POIssue::MonthIsClosed) return Close();
    if (result != POIssue::Finished) return;
    ResetIssueWindow();
    ShowOutcome({{run.Issued, "purchase order", "issued", run.Amount}});
}

void frmPOProcess::ReprintPurchaseOrders() {
    if (Chosen(Types, Vendors, Numbers).Reprint()) ResetIssueWindow(); // else he chooses again
}

void frmPOProcess::ResetIssueWindow() {
    Action.SetIndex(IssueAndPrint);
    Types.SetIndex(0);
    PrintVerification.SetChecked(true);
    Vendors.SetList({});
    Numbers.SetList({});
    ShowMode();
    Vendors.setFocus();
}

static const Command process("mnuPOIssuePrint", [] { OpenWindow<frmPOProcess>(); });
