#pragma once

#include "shared/data/Record.h"

// One line of the chart of accounts, as lists show it.
struct GLAccountItem {
    int Account = 0;
    int Sequence = 0;
    QString Name;
    QString NormalBalance;
};

// A row of the chart of accounts: a posting account ("P") with its balances and budgets, or a heading ("H"),
// subheading ("S") or total ("T") that gives the statements their shape. Several rows may share an account
// number; exactly one of type "P" makes it a posting account.
//
// Balances are positive on the account's normal side.
class clsGLAccount : public Record {
public:
    explicit clsGLAccount(Database& database = CompanyDatabase());

    Field<int> Account{this, "Account"};
    Field<quint8> Sequence{this, "Sequence"};
    Field<short> Division{this, "Division"};
    Field<short> Department{this, "Department"};
    Field<QString> Name{this, "Name", 50};
    Field<QString> AccountType{this, "Type", 1, TypeLetter};
    Field<QString> NormalBalance{this, "Normal Balance", 1, SideLetter};
    Field<bool> ContraAccount{this, "Contra account"};       // as IsContra found it, see SetContra
    Field<quint8> SubtotalRanking{this, "Subtotal Ranking"}; // the statements' column for the amount
    Field<int> SubtotalFrom{this, "Subtotal from"};          // of a total: its first account
    Field<quint8> BlankLines{this, "Blank Lines"};           // after the line; 9: a new page
private:
    FieldArray<Money> balances{this, BalanceNames()};
    FieldArray<Money> budgets{this, BudgetNames()};

public:
    static constexpr int MonthsKept = 24;
    // Months count backwards from the open one: 0 to 23, budgets from -24, two years ahead.
    Field<Money>& Balance(int monthsBack) { return balances[monthsBack]; }
    Field<Money>& Budget(int monthsBack) { return budgets[MonthsKept + monthsBack]; }
    const Field<Money>& Balance(int monthsBack) const { return balances[monthsBack]; }
    const Field<Money>& Budget(int monthsBack) const { return budgets[MonthsKept + monthsBack]; }
    Money BalanceWithWaiting() const; // of the open month, with all postings that are not processed
    static const QList<QByteArray>& BalanceNames(); // from the open month backwards
    static const QList<QByteArray>& BudgetNames();  // from the 24th following month backwards

    // Whether postings may go to the account; its posting row is then loaded.
    bool IsGLPostingAccount(int account);
    bool IsGLPostingAccount(const QString& typed) { return IsGLPostingAccount(int(DigitsToNumber(typed))); }
    bool IsGLPostingAccount() { return IsGLPostingAccount(Account()); }

    // Whether the row's normal balance runs against its section: the heading or subheading before it, or else
    // its class of accounts.
    bool IsContra();
    bool SetContra(); // stores that for every row

    QList<GLAccountItem> PostingAccounts();       // by account
    QList<GLAccountItem> List();                  // every row
    bool ThisMonthsPostings(int month, int year); // unprocessed ones dated in that month

    // In the order of divisions and departments.
    bool ReadByDivision(const char* operation, int division, int department, int account, int sequence) {
        return ReadBy("ByAccount", operation, division, department, account, sequence);
    }

    static char ClassSide(int account); // 'D' or 'C', the usual side of its class of accounts

protected:
    void Describe(TableLayout& layout) const override;

private:
    static QString TypeLetter(const QString& text);
    static QString SideLetter(const QString& text);
    QList<GLAccountItem> Items(const QString& condition);
};
