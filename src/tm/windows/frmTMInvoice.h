#pragma once

#include "shared/window/EntryWindow.h"
#include "tm/TMInvoiceEdit.h"

// Time and material invoices, one after another: the costs of a job, items of the catalog, and what is added.
class frmTMInvoice : public EntryWindow {
public:
    frmTMInvoice();

private:
    bool OpenEntry() override;
    bool SaveEntry() override;
    bool DropLostCosts();
    bool DeleteEntry() override;
    void CancelEntry() override { Edit.Close(); }
    void ClearEntry() override;

    void SetUpHeader();
    void SetUpLines();
    void SetUpItems();
    void SetUpMarkups();
    void TurnedTo(int page);
    bool CheckCustomer();
    bool CheckJob();
    bool MayChange();
    void AskForCosts();
    void FindPrice();
    void Extend();
    void ShowClasses();
    void ShowWaiting();
    void ShowLines();
    void ShowMarkups();

    TMInvoiceEdit Edit;
    clsTMInvoice& Invoice = Edit.Invoice;
    clsTMDetail& Line = Edit.Line;
    clsTMDetail Item{Edit.Session.Data()};
    bool markupsSeen = false; // since the invoice was opened

    Form& Header = Body().Column();
    Entry& Customer = Header.Code("fldCustomer", QStringLiteral("Customer"), &Invoice.Customer);
    Entry& Number = Header.Number("fldInvoice", QStringLiteral("Invoice"));
    Entry& Job = Header.Code("fldJob", QStringLiteral("Job"), &Invoice.Job);
    Entry& Date = Header.Date("fldDate", QStringLiteral("Date"), &Invoice.InvoiceDate);
    Entry& Due = Header.Date("fldDue", QStringLiteral("Due Date"), &Invoice.DueDate);
    Entry& Description = Header.Text("fldDescription", QStringLiteral("Description"), &Invoice.Description);
    Entry& Salesman = Header.Text("fldSalesman", QStringLiteral("Salesman"), &Invoice.SalesMan);
    Entry& FormName = Header.Text("fldFormName", QStringLiteral("Form name"), &Invoice.FormName);

    Form& Accounts = Body().Beside().Frame(QStringLiteral("GL Accounts"));
    Entry& Income = Accounts.Account("fldIncome", QStringLiteral("Income"), &Invoice.IncomeAccount);
    Entry& Receivables =
        Accounts.Account("fldReceivables", QStringLiteral("Receivables"), &Invoice.ARAccount);
    Entry& Cash = Accounts.Account("fldCash", QStringLiteral("Cash"), &Invoice.CashAccount);
    Entry& Retainage = Accounts.Account("fldRetainage", QStringLiteral("Retainage"), &Invoice.RetAccount);
    Entry& SalesTax = Accounts.Account("fldSalesTax", QStringLiteral("Sales Tax"), &Invoice.TaxAccount);

    Form& Choices = Body().Beside().Column();
    Form& Costs = Choices.Frame(QStringLiteral("Invoice To Include Cost For"));
    QList<Entry*> Classes;
    Entry& From = Costs.Date("fldFrom", QStringLiteral("Invoices dated From"), &Invoice.BeginDate);
    Entry& To = Costs.Date("fldTo", QStringLiteral("To"), &Invoice.EndDate);
    QLabel* Waiting; // costs of the job that are still to be posted

    EntryGrid& Lines = Body().Page(QStringLiteral("Cost Detail Information")).Grid("gridLines", 10);
    GridColumn& Vendor = Lines.Code(QStringLiteral("Vendor"), &Line.Vendor);
    GridColumn& LineInvoice = Lines.Code(QStringLiteral("Invoice"), &Line.LineInvoice, 10).InvoiceNumber();
    GridColumn& LineText = Lines.Text(QStringLiteral("Description"), &Line.Description);
    GridColumn& Amount = Lines.Amount(QStringLiteral("Amount"), &Line.Amount);
    GridColumn& Category = Lines.Code(QStringLiteral("Category"), &Line.Category);
    GridColumn& Class = Lines.Text(QStringLiteral("Class"), &Line.Class);
    GridColumn& Hours = Lines.Decimal(QStringLiteral("Units/Hours"), &Line.Quantity);

    Form& Catalog = Body().Page(QStringLiteral("Add Items From Catalog"));
    EntryGrid& Items = Catalog.Grid("gridItems", 9);
    GridColumn& ItemVendor = Items.Code(QStringLiteral("Vendor"), &Item.Vendor);
    GridColumn& ItemNo = Items.Code(QStringLiteral("Item No"), &Item.ItemNo);
    GridColumn& ItemClass = Items.Text(QStringLiteral("Class"), &Item.Class);
    GridColumn& ItemText = Items.Text(QStringLiteral("Description"), &Item.Description);
    GridColumn& UnitCost = Items.Amount(QStringLiteral("Unit Cost"), &Item.UnitCost);
    GridColumn& Quantity = Items.Decimal(QStringLiteral("Quantity"), &Item.Quantity);
    GridColumn& ItemAmount = Items.Amount(QStringLiteral("Amount"), &Item.Amount);
    GridColumn& Pricing = Items.Text(QStringLiteral("Pricing"), &Item.Pricing);

    Form& Totals = Body().Page(QStringLiteral("Preview Totals And Markups"));
    EntryGrid& Markup = Totals.Grid("gridMarkups", 8);
    GridColumn& Row = Markup.Text(QStringLiteral("Costs"));
    GridColumn& Basis = Markup.Amount(QStringLiteral("Basis"));
    GridColumn& MarkupText = Markup.Text(QStringLiteral("Markup Description"));
    GridColumn& Rate = Markup.Percent(QStringLiteral("%"));
    GridColumn& MarkupAmount = Markup.Amount(QStringLiteral("$ Amount"));
    GridColumn& Billed = Markup.Amount(QStringLiteral("Amount Billed"));
    Entry& TaxOwed =
        Totals.Total("txtTaxOwed",
                     QStringLiteral("Sales tax (markups with the words \"Sales Tax\" in their description)"));
    QPushButton* btnReset;
};
