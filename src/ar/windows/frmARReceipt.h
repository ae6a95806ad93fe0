#pragma once

#include "ar/ARReceipts.h"
#include "shared/window/EntryGrid.h"
#include "shared/window/MainWindow.h"

// Enters the receipts of one deposit and spreads each over the customer's open invoices.
class frmARReceipt : public Window {
public:
    explicit frmARReceipt(const QDate& depositDate);

private:
    void Choose(int type);
    void ShowType();
    void ShowWords();
    void ListCustomers();
    bool ChooseCustomer();
    bool LoadInvoices(); // anew, with the payments typed so far
    bool LimitPayment();
    QList<AROpenInvoice> Payments(); // as typed
    Money Distributed();
    void ShowTotal() { Total.SetAmount(Distributed()); }
    bool Validate();
    void Process();
    void ShowReceived() { // of this deposit so far, on the status line
        ShowOutcome({{batch.Receipts, "receipt", "processed", batch.Received}});
    }
    void ClearEntry();
    void UserChanged() override;
    bool MayClose() override;
    QString GiveUpQuestion() override;
    void DateMoved(const QDate& former) override;

    QDate depositDate;
    ARReceiptBatch batch;
    clsARReceipt Receipt;
    CodeList customers;   // who owe: the name as code, as the user types it, and the code as name
    CodeList everybody;   // the same of all
    QString customerName; // of the one whose invoices are shown
    QList<AROpenInvoice> invoices;
    HeldLock customerLock;

    Entry& DepositDate = Body().Display("txtDepositDate", "Deposit Date:");
    Entry& Check = Body().Option("optCheck", "Chec&k");
    Entry& Cash = Body().Beside().Option("optCash", "C&ash");
    Entry& Card = Body().Beside().Option("optCard", "C&redit Card");
    Entry& Number =
        Body().Text("fldNumber", "Credit card number", &Receipt.Check).Keys(KeyFilter::Digits).Characters(20);
    Entry& CheckDate = Body().Date("fldCheckDate", "Check date", &Receipt.CheckDate);
    Entry& Expires = Body().Text("fldExpires", "Expiration date", &Receipt.ExpDate);
    Entry& Customer = Body().Text("dcCustomer", "Customer").Characters(50);
    Entry& Amount = Body().Amount("fldAmount", "Amount", &Receipt.Amount);
    Entry& Words1 = Body().Display("txtWords1", "");
    Entry& Words2 = Body().Display("txtWords2", "");
    EntryGrid& Grid = Body().Grid("gridInvoice");
    GridColumn& Invoice = Grid.Code("Invoice", {}, 10).Skip();
    GridColumn& Date = Grid.Date("Date").Skip();
    GridColumn& Summary = Grid.Text("Summary").Size(30).Stretch().Skip();
    GridColumn& Net = Grid.Amount("Net amount").Skip();
    GridColumn& Balance = Grid.Amount("Balance").Skip();
    GridColumn& Payment = Grid.Amount("Payment");
    Entry& Total = Body().Total("lblTotal", "The total amount distributed is");
    QPushButton* btnProcess;
};
