#pragma once

#include "ap/APPaymentEdit.h"
#include "shared/window/EntryGrid.h"
#include "shared/window/Window.h"

// The checks that pay an invoice while it is entered, and below them the lines that the check at hand pays.
class frmAPPayments : public Window {
public:
    explicit frmAPPayments(APInvoiceEdit& entry);

private:
    void SetUpPayments();
    void SetUpLines();
    void ShowPayments();
    void ShowLines();
    void ShowTotals();
    APPaymentEdit::Payment* Current(); // null: none yet
    bool CheckNumberTyped();
    void Delete(qsizetype payment);
    EntryGrid::RowCheck CheckRow();
    QString GiveUpQuestion() override { return GiveUpChanges(); }

    QString vendor;
    APPaymentEdit Edit;
    APPaymentEdit::Payment before; // the one at hand, as it was stored last

    EntryGrid& Checks = Body().Grid("gridPmt", 5);
    GridColumn& Check = Checks.Number("Check");
    GridColumn& Date = Checks.Date("Date");
    GridColumn& Amount = Checks.Amount("Amount");
    GridColumn& Discount = Checks.Amount("Discount");
    Entry& Total = Body().Total("txtTotal", "Payments");
    Entry& Discounts = Body().Beside().Total("txtDiscounts", "Discounts");
    QLabel* Heading = Body().Note({}, "txtHeading");
    EntryGrid& Lines = Body().Grid("gridLine", 6);
    GridColumn& Line = Lines.Number("Line");
    GridColumn& LineCheck = Lines.Number("Check");
    GridColumn& Cost = Lines.Text("Job/Cat/Cls");
    GridColumn& Account = Lines.Number("Account");
    GridColumn& Unpaid = Lines.Amount("Unpaid amount");
    GridColumn& Paid = Lines.Amount("Payment amount");
    Entry& Remaining = Body().Total("txtRemaining", "Remaining unpaid on lines");
    Entry& PaidOnCheck = Body().Beside().Total("txtPaid", "Total paid on this check");
};
