#pragma once

#include "gl/clsGLAccount.h"
#include "shared/window/EntryWindow.h"

// The chart of accounts, one row at a time.
class frmGLAccount : public EntryWindow {
public:
    frmGLAccount();

private:
    bool OpenEntry() override;
    bool SaveEntry() override;
    bool DeleteEntry() override;
    void ClearEntry() override;
    void EnableEntry(bool isOpen) override;
    bool MayClose() override;
    bool IsAtRest() override { return !chartChanged && EntryWindow::IsAtRest(); }

    Entry& LetterField(Form& frame, const char* name, Field<QString>& field, Entry& options,
                       const QStringList& captions);
    void MakeMonth(Form& half, int month);
    QString PickAccount(Entry* sequence);
    void ShowClass();
    void ShowContra();
    void ShowMonthNames();
    void StartNewAccount();
    void EnableSetup();
    bool IsValid();
    bool IsSubtotalValid();

    clsGLAccount Account;
    QDate openMonth;
    bool deletable = false, chartChanged = false;
    const QStringList types{"Posting", "Heading", "Subheading", "Total"}, sides{"Debit", "Credit"};

    Entry& Number = Body().Number("fldAccount0", "Account", &Account.Account);
    Entry& Sequence = Body().Beside().Number("fldAccount1", "Seq", &Account.Sequence);
    Entry& Class = Body().Beside().Display("txtAcctType", {});
    Entry& Name = Body().Text("fldAccount2", "Name", &Account.Name);
    Entry& Contra = Body().Beside().Display("txtContra", {});

    Form& Setup = Body().Page("Setup");
    Form& TypeFrame = Setup.Frame("Account type");
    Entry& TypeOptions = TypeFrame.Column().Options("rbnAcctType", types);
    Entry& Type = LetterField(TypeFrame, "fldAccount4", Account.AccountType, TypeOptions, types);
    Form& SideFrame = Setup.Beside().Frame("Normal balance");
    Entry& SideOptions = SideFrame.Column().Options("rbnNormalBalance", sides);
    Entry& Side = LetterField(SideFrame, "fldAccount3", Account.NormalBalance, SideOptions, sides);
    Entry& BlankLines = Setup.Number("fldAccount5", "Blank lines to follow", &Account.BlankLines);
    Entry& NewPage = Setup.Beside().CheckBox("chkAccount", "New page to follow");
    Entry& PrintColumn = Setup.Number("fldAccount6", "Print in column", &Account.SubtotalRanking);
    Entry& SubtotalFrom = Setup.Number("fldAccount7", "Subtotal from account number", &Account.SubtotalFrom);

    Form& Balances = Body().Page("Balances and Budgets");
    Form& Actual = Balances.Frame("This Year's Actual");
    Form &FirstHalf = Actual.Column(), &SecondHalf = Actual.Beside().Column();
    QList<Entry*> months; // of the fiscal year
};
