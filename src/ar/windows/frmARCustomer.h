#pragma once

#include "ar/clsARCustomer.h"
#include "shared/window/EntryWindow.h"
#include "shared/window/FormParts.h"

// Customers, one at a time. What only the processes keep is not shown and stays as it is.
class frmARCustomer : public EntryWindow {
public:
    frmARCustomer();

private:
    bool OpenEntry() override;
    bool SaveEntry() override;
    bool DeleteEntry() override;
    void ClearEntry() override;

    void MakeUserFields(Form& page, int first, int last);
    void FillFromJob();
    bool HasOpenBusiness();

    clsARCustomer Customer;
    Entry& Code = Body().Code("fldCustomer", "Code", &Customer.Customer);

    Form& Contact = Body().Page("Contact");
    Entry& Job = Contact.Code("fldJob", "Job", &Customer.Job);
    Entry& Name = Contact.Text("fldName", "Name", &Customer.Name);

    Form& Payments = Body().Page("Payments and Notes");
    PaymentTerm Term{Payments.Frame("Payments"), "Payment", "Due", Customer.DueIn, Customer.DueOn};
};
