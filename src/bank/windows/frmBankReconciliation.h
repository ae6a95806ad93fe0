#pragma once

#include "bank/BankReconciliation.h"
#include "shared/window/Window.h"

class BankItemList;

// Marks what a bank statement shows, until the books agree with it. Opened over items that have been
// gathered.
class frmBankReconciliation : public Window {
public:
    explicit frmBankReconciliation(std::unique_ptr<BankReconciliation> gathered);
    const clsBankAcct& Account() const { return Statement->Account; }
    void Correct(const clsBankAcct& account); // the statement's figures; the marks stay

private:
    BankItemList* AddList(int list, const QString& caption);
    BankItemList* Current() const;
    void ShowStatement();
    void ShowLists();
    void ShowTotals();
    void ShowCaptions();
    void ShowPrevious();
    void MarkRows(bool cleared);
    void AddPosting();
    void Finish();
    bool MayClose() override;

    std::unique_ptr<BankReconciliation> Statement;
    bool hasPrevious = false; // items cleared earlier have been gathered
    bool saved = false;
    BankItemList* lists[BankReconciliation::ListCount];

    Form& Figures = Body().Frame("Statement");
    Form& Left = Figures.Figures();
    Entry& Opening = Left.Total("txtOpening", "Opening balance");
    Entry& Debits = Left.Total("txtDebits", "Deposits and other debits");
    Entry& Credits = Left.Total("txtCredits", "Checks and other credits");
    Entry& Cleared = Left.Total("txtCleared", "Opening balance + Cleared");
    Form& Right = Figures.Beside().Figures();
    Entry& Charges = Right.Total("txtCharges", "Charges");
    Entry& Interest = Right.Total("txtInterest", "Interest");
    Entry& Closing = Right.Total("txtClosing", "Closing balance");
    Entry& Proof = Right.Total("txtProof", "Proof");
    Form& ViewFrame = Body().Beside().Frame("View");
    Entry& View = ViewFrame.Options("optView", {"All", "Cleared", "Not cleared"});
    Entry& Previous = ViewFrame.CheckBox("chkPrevious", "Previous");
    QPushButton *btnClear = nullptr, *btnUnclear = nullptr, *btnAdd = nullptr;
};
