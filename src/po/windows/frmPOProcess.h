#pragma once

#include "shared/window/ReportWindow.h"

// Issues purchase orders and prints them, or prints those issued before again.
class frmPOProcess : public Window {
public:
    frmPOProcess();

private:
    enum Actions { IssueAndPrint, IssueOnly, PrintOnly };
    bool IsReprint() const { return Action.Index() == PrintOnly; }
    void ShowMode();
    void IssuePurchaseOrders();
    void ReprintPurchaseOrders();
    void ResetIssueWindow();

    Entry& Date = Body().Date("DateCombo1", QStringLiteral("Posting Date")).IfBlank(ProcessingDate);
    Entry& Action = Body()
                        .Frame(QStringLiteral("Action"))
                        .Options("optAction", {QStringLiteral("Issue and Print"),
                                               QStringLiteral("Issue Only"), QStringLiteral("Print Only")});
    Entry& Types =
        Body()
            .Beside()
            .Frame(QStringLiteral("Types"))
            .Options("optTypes", {QStringLiteral("Both Types"), QStringLiteral("Change Order Type Only"),
                                  QStringLiteral("Standard Type Only")});
    Form& Verification = Body().Frame(QStringLiteral("Budget Verification"));
    Entry& PrintVerification =
        Verification.CheckBox("chkVerification", QStringLiteral("Print Verification Report"));
    Entry& Order =
        Verification.Options("optOrder", {QStringLiteral("By Category"), QStringLiteral("PO Number")});
    RangeButton &Vendors, &Numbers;
    QPushButton *btnProcess, *btnReprint;
};
