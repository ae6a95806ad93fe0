#pragma once

#include "ap/APQuickCheck.h"
#include "shared/window/EntryGrid.h"
#include "shared/window/Window.h"

// Writes one check at a time to one vendor and records it at once.
class frmAPManualCheck : public Window {
public:
    frmAPManualCheck();

private:
    void SetUpFace();
    void SetUpInvoices();
    void SetUp();
    void ShowCashAccount();
    void LoadPayees();
    bool NumberLeft();
    bool PayeeLeft();
    void ShowAmount(Money amount); // in words too
    void Clear();                  // gives the check up
    void Process();
    void ShowWritten(); // the checks so far, on the status line
    void Print(int number);
    void Cancel();
    bool MayClose() override;
    QString GiveUpQuestion() override;
    void DateMoved(const QDate& former) override;
    void EndBatch(); // its reports, and the General Ledger

    APQuickInvoice* Current(); // null: none yet
    bool IsNew();              // the current row's invoice is entered here
    void ShowInvoices();
    void ShowInvoice(); // the current row, and the label
    void ShowLabel();
    QStringList Cells(const APQuickInvoice& invoice) const;
    bool InvoiceTyped();
    bool PayTyped();
    void SetUpPayment();
    bool NeedsDetail();                // the payment is entered line by line
    void OpenDetail(Money typed = {}); // the payment, if it was
    bool Delete(const QList<int>& rows);

    APQuickCheck Draft;
    APQuickInvoice before; // the current row, as it was stored last
    CodeList vendors;      // by name
    CodeList payees;       // those that the list offers
    QString payee;         // accepted last
    bool onlyUnpaid = true;
    bool onCheckStock = false; // the printer has check forms in it
    int written = 0;           // checks
    Money paid;                // by them

    Form& Company = Body().Column();
    Form& Head = Body().Beside().Column();
    Entry& Number = Head.Number("fldCheck", "Check number").Size(9);
    Entry& Date = Head.Date("fldDate", "Date");
    Entry& Cash = Head.Beside().Display("txtCash", "drawn on");
    Entry& Payee = Body().Text("fldPayee", "Pay to the Order of");
    Entry& Amount = Body().Beside().Amount("fldAmount", "  $");
    Entry& Words = Body().Display("txtWords", {});
    Entry& MoreWords = Body().Display("txtMoreWords", {});
    Entry& Memo = Body().Text("fldMemo", "Memo").Size(50);
    QLabel* Label = Body().Note({}, "txtInvoice");
    EntryGrid& Invoices = Body().Grid("lstAP", 8);
    GridColumn& Invoice = Invoices.Code("Invoice", {}, 10).InvoiceNumber();
    GridColumn& Description = Invoices.Text("Description");
    GridColumn& Expires = Invoices.Date("Discount expires");
    GridColumn& PayDate = Invoices.Date("Pay date");
    GridColumn& Unpaid = Invoices.Amount("Unpaid Amount");
    GridColumn& Discount = Invoices.Amount("Unpaid Disc");
    GridColumn& Pay = Invoices.Code("Pay?", {}, 1);
    GridColumn& Payment = Invoices.Amount("Pay this amount");
    GridColumn& TakeExpired = Invoices.Code("Take expired disc?", {}, 3);
    QLabel* Waiting = Body().Note({}, "txtWaiting");
    QPushButton* btnSetup;
};
