#pragma once

#include "ap/APQuickCheck.h"
#include "shared/window/EntryGrid.h"
#include "shared/window/Window.h"

// How much of a quick check goes to each line of an invoice. For an invoice that is entered with the check it
// takes the lines too.
class frmAPCheckDetail : public Window {
public:
    // The lines of a new invoice propose to pay what was typed for all of them; 0: their whole amounts.
    frmAPCheckDetail(const APQuickCheck& check, APQuickInvoice& invoice, Money typed = {});

private:
    void SetUpNewLines();
    void ShowLines();
    void ShowTotals();
    QString Proposed(); // what is paid on the line
    EntryGrid::RowCheck CheckRow();
    QList<APQuickLine> Entered(); // the lines as they stand in the grid
    bool Accept();
    QString GiveUpQuestion() override { return GiveUpChanges(); }

    const APQuickCheck& check;
    APQuickInvoice& invoice;
    const Money typed;
    const bool takesDiscount;
    const Money prorated; // of the whole invoice

    EntryGrid& Lines = Body().Grid("gridAP", 8);
    GridColumn& Line = Lines.Number("Line");
    GridColumn& Balance = Lines.Code("Balance", {}, 1);
    GridColumn& Job = Lines.Code("Job");
    GridColumn& Category = Lines.Code("Category");
    GridColumn& Class = Lines.Code("Class");
    GridColumn& Account = Lines.Account("Account");
    GridColumn& Description = Lines.Text("Description");
    GridColumn& Amount = Lines.Amount("Amount");
    GridColumn& Payment = Lines.Amount("Pay this amount");
    Form& Sums = Body().Figures();
    Entry& LedgerTotal = Sums.Total("txtAP0", "General Ledger Total Payments");
    Entry& JobTotal = Sums.Total("txtAP1", "Job Cost Total Payments");
    Form& OfInvoice = Body().Beside().Frame("Invoice");
    Entry& InvoiceTotal = OfInvoice.Total("txtAP2", "Totals");
    Entry& InvoiceProrated = OfInvoice.Total("txtAP3", "Prorated WC, GLI, Discount");
    Entry& InvoiceNet = OfInvoice.Total("txtAP4", "Net payment");
    Form& OfPayments = Body().Beside().Frame("Payments");
    Entry& PaymentTotal = OfPayments.Total("txtAP5", {});
    Entry& PaymentProrated = OfPayments.Total("txtAP6", {});
    Entry& PaymentNet = OfPayments.Total("txtAP7", {});
};
