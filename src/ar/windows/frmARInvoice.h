#pragma once

#include "ar/InvoiceEntry.h"
#include "ar/windows/InvoiceWindow.h"

// Invoices and credit memos of customers, one after another, with lines that describe them.
class frmARInvoice : public InvoiceWindow {
public:
    frmARInvoice();

private:
    bool OpenEntry() override;
    bool SaveEntry() override;
    bool DeleteEntry() override;
    void CancelEntry() override { Edit.Close(); }
    void ClearEntry() override;
    bool focusNextPrevChild(bool next) override;

    void SetUpKey();
    void SetUpFields();
    void SetUpLines();
    bool CheckCustomer();
    bool FollowsJob() const override { return Edit.MayConvert(); } // not one that is in the ledger
    void TakeTax(double rate) override;
    bool CheckAmount();
    QDate DueBy(const QDate& invoiceDate) const;
    void Convert(int type);
    void ShowEntry();
    void ShowType();
    void Recalculate();
    void ShowTotals();
    void ApplyPayment();
    QString PickItem();
    void FillFromItem();

    InvoiceEntry Edit;
    clsARInvoice& Invoice = Edit.Invoice;
    QString Proposed; // the invoice number
    QString Item;     // picked from the billing catalog for the line

    Form& Header = Body().Column();
    Entry& Customer = Header.Code("fldCustomer", "Customer");
    Entry& IsInvoice = Header.Beside().Option("optInvoice", "&Invoice");
    Entry& IsCreditMemo = Header.Beside().Option("optCreditMemo", "Credit &Memo");

    Form& Terms = Header.Column();
    Entry& Number = Terms.Code("fldInvoice", "Invoice number", nullptr, 10).InvoiceNumber();
    Entry& Job = Terms.Code("fldJob", "Job", &Invoice.Job);
    Entry& InvoiceDate = Terms.Date("fldInvoiceDate", "Invoice date", &Invoice.InvoiceDate);
    Entry& DueDate = Terms.Date("fldDueDate", "Due date", &Invoice.DueDate);
    Entry& Income = Terms.Account("fldIncome", "Income Account", &Invoice.IncomeAccount);
    Entry& Receivables = Terms.Account("fldReceivables", "Receivables Account", &Invoice.ReceivablesAccount);
    Entry& Cash = Terms.Account("fldCash", "Cash Account", &Invoice.CashAccount);
    Entry& TaxAccount = Terms.Account("fldTaxAccount", "Sales Tax Account", &Invoice.SalesTaxAccount);
    Entry& RetainageAccount =
        Terms.Account("fldRetainageAccount", "Retainage Account", &Invoice.RetainageAccount);

    Form& Charged = Header.Beside().Figures();
    Entry& Amount = Charged.Amount("fldAmount", "Amount", &Invoice.Amount);
    Entry& Adjustment = Charged.Amount("fldAdjustment", "Adjustment", &Invoice.Adjustment);
    Entry& Gross = Charged.Total("txtGross", "Adjusted Gross");
    RateAndAmount SalesTax{Charged,
                           "Sales Tax",
                           "fldSalesTax",
                           &Invoice.SalesTaxRate,
                           &Invoice.SalesTaxAmount,
                           &Invoice.SalesTaxRateEntered,
                           99.9999,
                           4};
    RateAndAmount Retainage{Charged,
                            "Retainage",
                            "fldRetainage",
                            &Invoice.RetainageRate,
                            &Invoice.RetainageAmount,
                            &Invoice.RetainageRateEntered,
                            99.99};
    Entry& Net = Charged.Total("txtNet", "Net Amount");
    Entry& Payments = Charged.Total("txtPayments", "Payments");
    Entry& Unpaid = Charged.Total("txtUnpaid", "Unpaid Balance");

    Entry& Summary = Header.Text("fldSummary", "Summary Description", &Invoice.Summary);
    QLabel* Warning = Header.Note({}, "txtWarning");

    EntryGrid& Lines = Body().Grid("gridAR", 6);
    GridColumn& Description = Lines.Text("Description", &clsARLine::Description);
    GridColumn& Quantity = Lines.Decimal("Quantity", &clsARLine::Quantity, 3);
    GridColumn& Unit = Lines.Text("Unit", &clsARLine::Unit);
    GridColumn& Per = Lines.Amount("$Per", &clsARLine::Per);
    GridColumn& Total = Lines.Amount("Total$");

    QPushButton* btnPayment;
};
