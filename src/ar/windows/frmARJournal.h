#pragma once

#include "ar/windows/frmARCustomerJobSelect.h"

// The processed invoices with their lines and payments, or what they come to for each customer.
class frmARJournal : public ARReportWindow {
public:
    frmARJournal();

private:
    void Print(int destination) override;

    RangeButton& Customers = CustomersOf(Body());
    RangeButton& Jobs = JobsOf(Body());
    Form& Options = Body().Frame("Detail");
    Entry& Summary = Options.Option("optSummary", "Summary by Customer");
    Entry& Detailed = Options.Option("optDetailed", "Detailed invoices");
    Entry& Lines = Options.CheckBox("chkLines", "Line detail");
    Entry& Payments = Options.CheckBox("chkPayments", "Payment detail");
    Form& Included = Body().Beside().Frame("Include");
    Entry& Paid = Included.CheckBox("chkPaid", "Paid invoices");
    Entry& Unpaid = Included.CheckBox("chkUnpaid", "Unpaid invoices");
    Form& Dates = Body().Frame("Dates");
    DateRange InvoiceDates{Dates, "Invoice", "All invoice dates", "Invoice dates from"};
    DateRange DueDates{Dates, "Due", "All due dates", "Due dates from"};
};

// The invoices that were open at the end of a month, to compare with the General Ledger.
class frmARRecJournal : public ARReportWindow {
public:
    frmARRecJournal();

private:
    void Print(int destination) override;
    bool CheckMonth();
    void ShowNotice();
    void ShowOptions();
    QDate MonthEnd() const;

    Entry& Month = Body().Text("cboMonth", "Month").Size(10);
    Entry& Year = Body().Beside().Number("cboYear", "Year");
    QLabel* Notice = Body().Note(" ", "lblNotice");
    Form& Layout = Body().Frame("Layout");
    Entry& Summary = Layout.Option("optSummary", "Summary by Customer");
    Entry& Detailed = Layout.Option("optDetailed", "Detailed invoices");
    Entry& Lines = Layout.CheckBox("chkLines", "Invoice Lines");
    Entry& Payments = Layout.CheckBox("chkPayments", "Line Payments");
    RangeButton& Customers = CustomersOf(Body());
    RangeButton& Jobs = JobsOf(Body().Beside());
};
