#pragma once

#include "jc/JobEdit.h"
#include "shared/window/EntryGrid.h"
#include "shared/window/Window.h"
#include <QPushButton>

// The checks that paid one cost detail.
class frmJCPayment : public Window {
public:
    frmJCPayment(DetailEdit& details, Bookmark detail);

private:
    EntryGrid::RowCheck CheckRow();
    bool MayDelete(const QList<int>& rows);
    void UserChanged() override {
        Window::UserChanged();
        btnOK->setEnabled(true);
    }
    QString GiveUpQuestion() override { return GiveUpChanges(); }

    PaymentEdit Edit;
    Form& Invoice = Body().Frame(QStringLiteral("Invoice  ") + Edit.Payment.Invoice().trimmed());
    EntryGrid& Payments = Invoice.Grid("lstPayment", 6);
    GridColumn& Check = Payments.Number("Check", &Edit.Payment.Check);
    GridColumn& Amount = Payments.Amount("Amount", &Edit.Payment.Amount);
    QPushButton* btnOK;
};
