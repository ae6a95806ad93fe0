#include "ar/windows/frmARPayment.h"

#include <QPushButton>

frmARPayment::frmARPayment(InvoiceEntry& edit) : Window(QStringLiteral("Apply Payment")), Edit(edit) {
    Check.Changed([this] { Choose(clsARReceipt::Checks); });
    Cash.Changed([this] { Choose(clsARReceipt::Cash); });
    Card.Changed([this] { Choose(clsARReceipt::CreditCards); });
    Amount.Hint("Enter the amount of the payment; 0 takes it off the invoice.").Check([this] {
        return CheckAmount();
    });
    DepositDate.Entering([this] {
        if (DepositDate.IsBlank()) DepositDate.SetText(ProcessingDate());
    });
    Number.Keys(KeyFilter::UpperCode);

    btnSave = Button("btnSave", QStringLiteral("&Save"), [this] { SaveEntry(); });
    SetDefault(btnSave);
    ExitButton("btnCancel", QStringLiteral("Cancel"), [this] { CancelEntry(); });
    ExitButton("btnExit", QStringLiteral("E&xit"));

    Edit.OpenPayment();
    ShowFields();
    if (Receipt.Amount().IsZero()) Amount.Clear();
    const int type = Receipt.PmtType();
    (type == clsARReceipt::Cash ? Cash : type == clsARReceipt::CreditCards ? Card : Check).SetChecked(true);
    EnableFields();
    btnSave->setEnabled(false);
    if (!Edit.MayChangePayment())
        Body().Note(QStringLiteral("This payment has been processed.  You can only void it."));
}

// What belongs to another way of paying does not stay.
void frmARPayment::Choose(int type) {
    Receipt.PmtType = quint8(type);
    for (Entry* entry : {&Number, &CheckDate, &Expires}) entry->SetText({});
    EnableFields();
    if (type == clsARReceipt::Cash) Amount.Focus();
}

void frmARPayment::EnableFields() {
    const bool open = Edit.MayChangePayment();
    const int type = Receipt.PmtType();
    for (Entry* entry : {&Check, &Cash, &Card, &Amount, &DepositDate}) entry->Enable(open);
    Number.Enable(open && type != clsARReceipt::Cash);
    CheckDate.Enable(open && type == clsARReceipt::Checks);
    Expires.Enable(open && type == clsARReceipt::CreditCards);
}

bool frmARPayment::CheckAmount() {
    if (Amount.Amount() >= Money()) return true;
    Message(Edit.Invoice.InvType() == clsARInvoice::CreditMemos
                ? QStringLiteral("A negative sign is not required for a credit.")
                : QStringLiteral("Please use Credit Memo to record a negative payment."));
    Amount.SetAmount(Amount.Amount().Abs());
    return false;
}

void frmARPayment::SaveEntry() {
    const FieldBase* wrong = nullptr;
    if (Edit.TakePayment(wrong)) return Done();
    for (const auto& [field, entry] : {std::pair<const FieldBase*, Entry*>{&Receipt.Amount, &Amount},
                                       {&Receipt.DepositDate, &DepositDate},
                                       {&Receipt.Check, &Number},
                                       {&Receipt.CheckDate, &CheckDate}})
        if (field == wrong) entry->Focus();
}

// Once for another try, then for good.
void frmARPayment::CancelEntry() {
    if (!Edit.MayChangePayment() || Amount.Amount().IsZero()) return Close();
    for (Entry* entry : {&Amount, &DepositDate}) entry->SetText({});
    Check.SetChecked(true);
    Choose(clsARReceipt::Checks);
    btnSave->setEnabled(false);
    Amount.Focus();
}

void frmARPayment::UserChanged() {
    btnSave->setEnabled(Edit.MayChangePayment());
}
