#pragma once

#include "ar/windows/frmARCustomerJobSelect.h"

class clsReport;

// What the two windows share that print forms for customers: the standard forms, for plain or preprinted
// paper, or one of the firm's own, with a message of up to three lines.
class CustomerFormWindow : public ARReportWindow {
protected:
    CustomerFormWindow(const QString& caption, const QStringList& forms);
    void AddMessage(const QString& label);

    int Chosen() const { return forms->Index(); }
    bool IsOwnForm() const { return forms->Index() == ownForm; }
    bool IsPlainPaper() const { return paper->Index() == 1; }
    // Prepares the report on that template, or on the firm's own; false when there is none such.
    bool Begin(clsReport& report, const char* standard);

private:
    void ShowChoice();
    int ownForm;
    Entry *forms, *paper, *ownName;
    std::array<Entry*, 3> message{};
};

class frmARInvoiceReport : public CustomerFormWindow {
public:
    frmARInvoiceReport();

private:
    void Print(int destination) override;
    bool SelectInvoices(clsReport& report); // false: none is left to print
    QStringList kept;                       // the invoices chosen, each with its customer
    RangeButton& Customers = CustomersOf(Body());
    RangeButton& Invoices;
};

class frmARStatement : public CustomerFormWindow {
public:
    frmARStatement();

private:
    void Print(int destination) override;
    RangeButton& Customers = CustomersOf(Body());
    Entry& Date = Body().Date("fldDate", "Statement Date").IfBlank(ProcessingDate);
};
