#include "pr/RemovePaidHistory.h"
#include "Company.h"
#include "gl/clsBankAcct.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRTimeCardHeader.h"

namespace {

class RemovePaidHistoryTest : public CompanyTest {
protected:
    static void AddRun(int process, const QDate& date, int check) {
        clsPRHistory run;
        run.Process = process;
        run.PostDate = date;
        run.StartingCheck = check;
        ASSERT_TRUE(run.Save());
        AddCheck("1", process, check);
    }
    static void AddCheck(const char* employee, int process, int check, bool cleared = false) {
        clsPRTimeCardHeader card;
        card.Employee = employee;
        card.Process = process;
        card.Check = check;
        card.RegularPay[ThisCard] = 100_usd;
        card.Cleared = cleared;
        card.Detail.Add().Job = "200";
        ASSERT_TRUE(card.Save());
    }
    static void Take(int process, const char* code, const char* reset, const char* frequency = "EP") {
        clsPRDeduction item;
        item.Deduction = code;
        item.Cutoff = 500_usd;
        item.Reset = reset;
        item.Frequency = frequency;
        ASSERT_TRUE(item.Save());
        clsPRDeductionDetail taken;
        taken.Employee = "1";
        taken.Process = process;
        taken.Deduction = code;
        taken.Amount[0] = 10_usd;
        taken.Post(1, 2, 10_usd);
        ASSERT_TRUE(taken.Save());
    }
    static QString Left(const char* table) {
        QStringList numbers;
        for (const Values& row :
             CompanyDatabase().Query(QStringLiteral(R"(SELECT Process FROM "%1" ORDER BY Process, rowid)")
                                         .arg(QLatin1String(table))))
            numbers << QString::number(row[0].ToInt());
        return numbers.join(u' ');
    }
};

} // namespace

TEST_F(RemovePaidHistoryTest, ChecksGoWithAllThatBelongsToThem) {
    AddRun(2, QDate(2008, 3, 1), 101);
    AddRun(3, QDate(2009, 3, 1), 102);
    AddRun(4, QDate(2009, 12, 31), 103);
    AddRun(5, QDate(2009, 12, 31), 104);
    AddRun(6, QDate(2009, 12, 31), 0); // waits for its checks
    Take(3, "LOAN", "N");              // counts against a cutoff for ever
    Take(4, "DUES", "A");
    Take(5, "GIFT", "A", "OP"); // others are still to get it
    EXPECT_EQ(RemovePaidHistory(QDate(2007, 12, 31)), 0);
    EXPECT_EQ(RemovePaidHistory(QDate(2009, 12, 31)), 2);
    for (const char* table : {"PR History", "PR Time card header", "PR Time Card Detail"})
        EXPECT_EQ(Left(table), QStringLiteral("3 5 6")) << table;
    for (const char* table : {"PR Deduction detail", "PR Deduction postings"})
        EXPECT_EQ(Left(table), QStringLiteral("3 5")) << table;
}

TEST_F(RemovePaidHistoryTest, WhatTheBankHasNotClearedStaysOnceStatementsAreReconciled) {
    AddRun(2, QDate(2009, 3, 1), 101);
    AddCheck("2", 2, 102, true);
    AddRun(3, QDate(2009, 4, 1), 103);
    EXPECT_EQ(RemovePaidHistory(QDate(2009, 12, 31)), 1);
    EXPECT_EQ(Left("PR Time card header"), QStringLiteral("2 3"));
    EXPECT_EQ(Left("PR History"), QStringLiteral("2 3"));

    clsBankAcct account; // the only one, which lists all checks
    account.AddNew();
    account.Name = "Checking account";
    account.CashAccount = 10100;
    account.AP = true;
    account.StatementStartDate = QDate(2010, 1, 1);
    ASSERT_TRUE(account.Save());
    EXPECT_EQ(RemovePaidHistory(QDate(2009, 12, 31)), 0);
    ASSERT_TRUE(account.Delete());

    // Without a reconciliation all can go but the last run's row, by which the next one is numbered.
    EXPECT_EQ(RemovePaidHistory(QDate(2009, 12, 31)), 2);
    EXPECT_EQ(Left("PR History"), QStringLiteral("3"));
    EXPECT_EQ(clsPRHistory().NextProcess(), 4);
}
