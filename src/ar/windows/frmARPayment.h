#pragma once

#include "ar/InvoiceEntry.h"
#include "shared/window/Window.h"

// The payment that came with the invoice being entered. Nothing is stored before the invoice is.
class frmARPayment : public Window {
public:
    explicit frmARPayment(InvoiceEntry& edit); // Run() gives true when a payment was taken

private:
    void Choose(int type);
    void EnableFields();
    bool CheckAmount();
    void SaveEntry();
    void CancelEntry();
    void UserChanged() override;

    InvoiceEntry& Edit;
    clsARReceipt& Receipt = Edit.Receipt;
    Entry& Check = Body().Option("optCheck", "Chec&k");
    Entry& Cash = Body().Beside().Option("optCash", "C&ash");
    Entry& Card = Body().Beside().Option("optCard", "C&redit Card");
    Entry& Amount = Body().Amount("fldAmount", "Amount", &Receipt.Amount);
    Entry& DepositDate = Body().Date("fldDepositDate", "Deposit Date", &Receipt.DepositDate);
    Entry& Number = Body().Text("fldNumber", "Check/Credit Card Number", &Receipt.Check);
    Entry& CheckDate = Body().Date("fldCheckDate", "Check Date", &Receipt.CheckDate);
    Entry& Expires = Body().Text("fldExpires", "Expiration Date", &Receipt.ExpDate);
    QPushButton* btnSave;
};
