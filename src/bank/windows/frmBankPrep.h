#pragma once

#include "gl/clsBankAcct.h"
#include "shared/window/Window.h"

class QLabel;
class QListWidget;

// The bank accounts, and the figures of the statement by which one is to be reconciled.
class frmBankPrep : public Window {
public:
    frmBankPrep();
    // Reads the accounts and turns to the one that has been changed. What was typed for the others stays.
    void Load(Bookmark changed = 0);

private:
    QListWidget* AddList();
    void Show(int row);
    void ShowChecks();
    void KeepTyped();
    void Add();
    void Delete();
    bool Check();
    bool Save();
    void Begin();
    Entry& AddAccount(Form& frame, const char* name, const char* label, Field<int>& field, const char* hint);

    struct BankAccount {
        clsBankAcct Stored, Typed;
    };
    std::vector<std::unique_ptr<BankAccount>> accounts; // in the order of the list
    clsBankAcct Shown;
    int shownRow = -1;
    bool separate;         // payroll may have a bank account of its own
    bool listsAll = false; // the account that is shown, all the same
    CodeList chart;

    QListWidget* list = AddList();
    Form& AccountFrame = Body().Frame("Account");
    Entry& Name = AccountFrame.Text("fldName", "Account name", &Shown.Name);
    Entry& Number = AccountFrame.Text("fldNumber", "Account number", &Shown.Number);
    Entry& First =
        AccountFrame.Number("fldFirstCheck", "This account's check numbers are", &Shown.StartingCheck)
            .Size(9);
    Entry& Last = AccountFrame.Beside().Number("fldLastCheck", "to", &Shown.EndingCheck).Size(9);
    Entry& Cash = AddAccount(AccountFrame, "fldCash", "Cash", Shown.CashAccount, "Usually Asset (10000s)");
    Entry& ChargeAccount = AddAccount(AccountFrame, "fldChargeAccount", "Bank service charges",
                                      Shown.ServiceChargeAccount, "Usually Expense (40000+)");
    Entry& InterestAccount = AddAccount(AccountFrame, "fldInterestAccount", "Bank interest",
                                        Shown.InterestAccount, "Usually Income (30000s)");
    Entry *Payables = nullptr, *Payroll = nullptr;
    QLabel* aboutChecks = nullptr;
    Form& StatementFrame = Body().Frame("Statement");
    Entry& Start = StatementFrame.Date("fldStart", "Statement period from", &Shown.StatementStartDate);
    Entry& End = StatementFrame.Beside().Date("fldEnd", "to", &Shown.StatementEndDate);
    Entry& Opening = StatementFrame.Amount("fldOpening", "Opening balance", &Shown.OpeningBalance)
                         .Keys(KeyFilter::SignedAmount);
    Entry& Closing = StatementFrame.Beside()
                         .Amount("fldClosing", "Closing balance", &Shown.ClosingBalance)
                         .Keys(KeyFilter::SignedAmount);
    Entry& Charges = StatementFrame.Amount("fldCharges", "Service charges", &Shown.ServiceCharge);
    Entry& Interest = StatementFrame.Beside().Amount("fldInterest", "Interest earned", &Shown.Interest);
};
