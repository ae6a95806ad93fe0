#pragma once

#include "ap/clsAPVendor.h"
#include "shared/window/EntryWindow.h"
#include "shared/window/FormParts.h"

// Vendors, one at a time. What only the processes keep is not shown and stays as it is.
class frmAPVendor : public EntryWindow {
public:
    frmAPVendor();

private:
    bool OpenEntry() override;
    bool SaveEntry() override;
    bool DeleteEntry() override;
    void ClearEntry() override;
    void EnableEntry(bool isOpen) override;

    void MakeRemittance(Form& page);
    void MakeAlternate(Form& page);
    void MakePayments(Form& page);
    void MakeCarrier(Form& page);
    void MakeInsurance(Form& page);
    void MakeUserFields(Form& page, int first, int last);

    bool HasOpenBusiness();
    bool MayResetPurchases();
    void ResetPurchases();

    clsAPVendor Vendor;
    Entry& Code = Body().Code("fldVendor", "Code", &Vendor.Vendor);
    Entry *Name, *Caption;
    std::unique_ptr<PaymentTerm> Payment, Discount;
    QPushButton* btnResetPurchases;
};
