#pragma once

#include "ap/APInvoiceEdit.h"
#include "shared/window/EntryWindow.h"
#include "shared/window/FormParts.h"

// Invoices and credit memos of vendors, one after another, with the lines that say what they are for.
class frmAPInvoice : public EntryWindow {
public:
    frmAPInvoice();

private:
    bool OpenEntry() override;
    bool SaveEntry() override;
    bool DeleteEntry() override;
    void CancelEntry() override { Edit.Close(); }
    void ClearEntry() override;
    void EnableEntry(bool isOpen) override;

    void SetUpKey();
    void SetUpOrder();
    bool CheckOrder();
    bool DrawOnOrder(); // false: the user gave it up
    void ShowOrderColumns();
    void SetUpFields();
    void SetUpLines();
    bool CheckVendor();
    QString PickInvoice();
    void ProposeDates();
    void Convert(bool toCreditMemo);
    void FollowSign();
    void TellConversion();
    void ShowSign();
    void Recalculate();
    void ShowWarnings();
    void ShowLineTotals();
    const GridColumn& WrongColumn() const;
    APLineEntry TypedLine() const;
    void WarnOfBudget();
    bool MayPayVendor();
    void ApplyPayments();

    APInvoiceEdit Edit;
    clsAPInvoice& Invoice = Edit.Invoice;

    bool fromOrders = false; // one invoice after another is drawn on a purchase order
    QString typedOrder;      // to be typed on after a refusal

    Form& Header = Body().Column();
    Entry& FromPO = Header.CheckBox("chkPO", "Invoice from PO or Subcontract");
    Entry& PO = Header.Beside().Code("fldPO", "PO Number", nullptr, 10);
    Entry& Vendor = Header.Code("fldVendor", "Vendor");
    Entry& IsInvoice = Header.Beside().Option("optInvoice", "&Invoice");
    Entry& IsCreditMemo = Header.Beside().Option("optCreditMemo", "Credit &Memo");
    Entry& Hold = Header.Beside().CheckBox("chkHold", "Hold invoice", &Invoice.Hold);
    Entry& Number = Header.Code("fldInvoice", "Invoice number", nullptr, 10).InvoiceNumber();
    Entry& Description = Header.Text("fldDescription", "Description", &Invoice.Description);

    Form& Dates = Header.Column();
    Entry& InvoiceDate = Dates.Date("fldInvoiceDate", "Invoice date", &Invoice.InvoiceDate);
    Entry& DiscountExpires = Dates.Date("fldDiscountExpires", "Discount expires", &Invoice.DiscountExpires);
    Entry& DueDate = Dates.Date("fldDueDate", "Due date", &Invoice.PayDate);
    QLabel* Warnings = Dates.Note({}, "txtWarnings");

    Form& Charged = Header.Beside().Figures();
    Entry& Amount = Charged.Amount("fldAmount", "Amount", &Invoice.Gross);
    Entry& Adjustment = Charged.Amount("fldAdjustment", "Adjustment", &Invoice.Adjustment);
    RateAndAmount Retainage{Charged,
                            "Retainage",
                            "fldRetainage",
                            &Invoice.RetainageRate,
                            &Invoice.RetainageAmount,
                            &Invoice.RetainageRateEntered};
    Entry& Net = Charged.Total("txtNet", "Net amount");
    Entry& Payments = Charged.Total("txtPayments", "Payments");
    Entry& Taken = Charged.Total("txtTaken", "Taken");

    Form& Withheld = Header.Beside().Figures();
    Entry& WorkersCompRate = Withheld.Display("txtWorkersCompRate", "WC amount");
    Entry& WorkersComp = Withheld.Beside().Amount("fldWorkersComp", {}, &Invoice.WorkersComp);
    Entry& LiabilityRate = Withheld.Display("txtLiabilityRate", "GLI amount");
    Entry& Liability = Withheld.Beside().Amount("fldLiability", {}, &Invoice.GeneralLiability);
    RateAndAmount Discount{Withheld,
                           "Discount",
                           "fldDiscount",
                           &Invoice.DiscountRate,
                           &Invoice.DiscountAmount,
                           &Invoice.DiscountRateEntered};
    Entry& AdjustedNet = Withheld.Total("txtAdjustedNet", "Adjusted Net");
    Entry& Unpaid = Withheld.Total("txtUnpaid", "Unpaid balance");

    EntryGrid& Lines = Body().Grid("gridAP", 9);
    GridColumn& Job = Lines.Code("Job", &clsAPLine::Job);
    GridColumn& Category = Lines.Code("Category", &clsAPLine::Category);
    GridColumn& Class = Lines.Text("Class", &clsAPLine::Class);
    GridColumn& Account = Lines.Account("Account", &clsAPLine::Account);
    GridColumn& AccountName = Lines.Text("Description").Stretch();
    GridColumn& Quantity = Lines.Decimal("Quantity", &clsAPLine::LineQuantity, 5);
    GridColumn& UnitCost = Lines.Amount("Unit Cost", &clsAPLine::LineUnitCost);
    GridColumn& LineAmount = Lines.Amount("Amount", &clsAPLine::Amount);
    GridColumn& LineHold = Lines.YesOrNo("Hold", &clsAPLine::Hold);
    GridColumn& LinePaid = Lines.Amount("Payment", &clsAPLine::PaymentAmount);
    Entry& LedgerTotal = Body().Total("txtLedgerTotal", "General Ledger Total");
    Entry& JobTotal = Body().Beside().Total("txtJobTotal", "Job Cost Total");

    QPushButton* btnPayments = nullptr;
};
