#pragma once

#include "ar/ARLibrary.h"
#include "ar/clsARRecurringInvoice.h"
#include "ar/windows/InvoiceWindow.h"
#include "shared/data/EditSession.h"

// The templates of invoices that customers get again and again, with their lines.
class frmARRecurringInvoice : public InvoiceWindow {
public:
    frmARRecurringInvoice();

private:
    bool OpenEntry() override;
    bool SaveEntry() override;
    bool DeleteEntry() override;
    void ClearEntry() override;

    bool CheckCustomer();
    void TakeTax(double rate) override;
    bool CheckAmount();
    bool CheckGroup();
    bool IsComplete();
    void ShowTotals();
    Money SumOfLines();
    void EditGroups();

    EditSession Edit;
    clsARRecurringInvoice Invoice{Edit.Data()};
    clsARRecurringLine Line{Edit.Data()};
    HeldLock InvoiceLock;
    AccountsBefore Accounts;
    Money TaxedGross; // what the sales tax was computed for

    Form& Terms = Body().Column();
    Entry& Customer = Terms.Code("fldCustomer", "Customer", &Invoice.Customer);
    Entry& Number = Terms.Code("fldInvoice", "Item ID", &Invoice.Invoice, 10);
    Entry& Group = Terms.Text("fldGroup", "Group", &Invoice.Group);
    Entry& Job = Terms.Code("fldJob", "Job", &Invoice.Job);
    Entry& Income = Terms.Account("fldIncome", "Income Account", &Invoice.IncomeAccount);
    Entry& Receivables = Terms.Account("fldReceivables", "Receivables Account", &Invoice.ReceivablesAccount);
    Entry& Cash = Terms.Account("fldCash", "Cash Account", &Invoice.CashAccount);
    Entry& TaxAccount = Terms.Account("fldTaxAccount", "Sales Tax Account", &Invoice.SalesTaxAccount);
    Entry& RetainageAccount =
        Terms.Display("fldRetainageAccount", "Retainage Account", &Invoice.RetainageAccount);
    Entry& Summary = Terms.Text("fldSummary", "Summary Description", &Invoice.Summary);

    Form& Charged = Body().Beside().Figures();
    Entry& Amount = Charged.Amount("fldAmount", "Amount", &Invoice.Amount);
    Entry& Adjustment = Charged.Amount("fldAdjustment", "Adjustment", &Invoice.Adjustment);
    Entry& Gross = Charged.Total("txtGross", "Adjusted Gross");
    RateAndAmount SalesTax{
        Charged, "Sales Tax", "fldSalesTax", &Invoice.SaleTaxRate, &Invoice.SalesTaxAmount, nullptr, 99.9999,
        4};
    Entry& Retainage = Charged.Total("txtRetainage", "Retainage");
    Entry& Net = Charged.Total("txtNet", "Net Amount");

    EntryGrid& Lines = Body().Grid("gridLine", 6);
    GridColumn& Description = Lines.Text("Description", &Line.Description);
    GridColumn& Quantity = Lines.Decimal("Quantity", &Line.Quantity, 3);
    GridColumn& Unit = Lines.Text("Unit", &Line.Unit);
    GridColumn& Per = Lines.Amount("$Per", &Line.Per);
    GridColumn& Total = Lines.Amount("Total$");
};
