#include "gl/clsGLPosting.h"
#include "jc/JobCost.h"
#include "pr/Payroll.h"
#include "pr/clsPRCalculation.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRDistribution.h"

namespace {

enum Account {
    Wages = 50000,
    Office = 50100,
    Direct = 50200,
    Indirect = 50300,
    Bonus = 50400,
    Cash = 10100,
    Dues = 21100
};

// Social Security and Medicare of 1,000.00 are 62.00 and 14.50 for the employer too, federal
// unemployment 8.00.
class DistributionTest : public JobCostTest {
protected:
    DistributionTest() {
        AddPayrollAccount();
        for (const int number : {Wages, Office, Direct, Indirect, Bonus, Cash, Dues}) {
            clsGLAccount account;
            account.AddNew();
            account.Account = number;
            account.AccountType = "P";
            account.NormalBalance = number == Dues ? "C" : "D";
            EXPECT_TRUE(account.Save());
        }
        AddEmployee("1", "H", 25_usd);
        Run.AddNew();
        Run.PostDate = QDate(2010, 9, 15);
        Run.IncludeHourly = Run.IncludeSalaried = true;
        SetPayrollAccounts(Run);
        for (FieldBase* field : Run.Fields())
            if (auto* account = dynamic_cast<Field<int>*>(field)) {
                if (QByteArray(account->Name()).contains(" direct expense")) *account = Direct;
                if (QByteArray(account->Name()).contains("indirect expense")) *account = Indirect;
            }
        Run.PayrollUndistributedPayExpenseAccount = Office;
        Run.PayrollCashAccount = Cash;
    }
    void Work(const char* employee, const QList<WorkedHours>& lines) {
        TypeTimeCard(employee, lines);
        clsPRTimeCardHeader card;
        card.Read("=", employee);
        for (clsPRTimeCardDetail& line : card.Detail()) {
            line.Account = Wages;
            if (!line.Job().isEmpty()) line.Category = "100";
        }
        EXPECT_TRUE(card.Save());
    }
    void Assign(const char* employee, const char* code, const char* function, double amount, int taxable,
                const char* frequency = "EP") {
        clsPRDeduction item;
        item.AddNew();
        item.Deduction = code;
        item.Func = function;
        item.Method = "F";
        item.Frequency = frequency;
        item.Amount = amount;
        item.Taxable = taxable;
        item.CreditAccount = Dues;
        item.DebitAccount = Bonus;
        EXPECT_TRUE(item.Save());
        item.AssignDeduction(QString::fromLatin1(employee), {QString::fromLatin1(code)});
    }
    void Calculate() {
        ASSERT_TRUE(clsPRCalculation().CalculatePayroll(Run));
        CompanyDatabase().Execute(
            QStringLiteral("UPDATE \"PR Time card header\" SET \"Check\" = 5000 + rowid, "
                           "\"Check date\" = ? WHERE Process = ?"),
            {Run.PostDate(), Run.Process()});
    }
    bool Post() {
        return RunInTransaction(CompanyDatabase(), QStringLiteral("Payroll"),
                                [&] { clsPRDistribution(Run).PostPayroll(); });
    }
    bool Void(const char* code) {
        return RunInTransaction(CompanyDatabase(), QStringLiteral("Payroll"), [&] {
            clsPREmployee employee;
            clsPRTimeCardHeader card;
            employee.Read("=", code);
            card.Read("=", code, Run.Process());
            clsPRDistribution(Run, clsPRDistribution::Void).PostEmployee(employee, card);
        });
    }
    static Money Posted(int account) {
        return CompanyDatabase()
            .QueryValue(QStringLiteral("SELECT sum(Amount) FROM \"GL Postings\" WHERE Account = ?"),
                        {account})
            .ToMoney();
    }
    static QStringList Descriptions(int account) {
        QStringList texts;
        clsGLPosting postings;
        for (const clsGLPosting& posting : Each(postings))
            if (posting.Account() == account) texts << posting.Description() + u'|' + posting.Reference();
        return texts;
    }

    clsPRHistory Run;
};

} // namespace

TEST_F(DistributionTest, TheEmployersTaxesFollowThePay) {
    Work("1", {{"200", 24}, {"", 16}});
    Calculate();
    ASSERT_TRUE(Post());
    EXPECT_EQ(Posted(Wages), 1000_usd);
    EXPECT_EQ(Actual(), 600_usd);
    EXPECT_EQ(Posted(Cash), -799.58_usd);
    EXPECT_EQ(Posted(Direct), 50.7_usd); // 60 % of 84.50
    EXPECT_EQ(Posted(Indirect), 33.8_usd);
    EXPECT_EQ(Posted(PayrollAccount), 284.92_usd);
    ASSERT_TRUE(Post()); // once is enough
    EXPECT_EQ(Posted(Wages), 1000_usd);
    clsJCPayment payment;
    ASSERT_TRUE(payment.ReadByCheck(">=", 1));
    EXPECT_EQ(payment.Vendor(), QStringLiteral("PAYROL"));
    EXPECT_EQ(payment.Amount(), 600_usd);
}

TEST_F(DistributionTest, OverheadCanGoToTheJobs) {
    Run.PayrollPostOverheadToJC = Run.PayrollUseJCOverheadCategory = true;
    Run.PayrollOverheadPostingCategory = "900";
    Run.PayrollOverheadPostingClass = "O";
    Work("1", {{"200", 24}, {"", 16}});
    Calculate();
    ASSERT_TRUE(Post());
    EXPECT_EQ(Actual(), 600_usd);
    EXPECT_EQ(Actual("900"), 50.7_usd);
    EXPECT_EQ(Posted(Wages), 1050.7_usd);
}

TEST_F(DistributionTest, EachPayItemIsPostedForEveryEmployeeAndVoided) {
    ControlInfo().DetailPayrollPostings = true;
    ControlInfo().Save();
    AddEmployee("2", "S", 1000_usd);
    Work("1", {{"200", 40}});
    Assign("1", "GIFT", "MP", 100, 0, "OT");
    clsPRDeduction().AssignDeduction(QStringLiteral("2"), {QStringLiteral("GIFT")});
    Calculate();
    ASSERT_TRUE(Post());
    EXPECT_EQ(Posted(Bonus), 200_usd);
    clsPRDeduction item;
    ASSERT_TRUE(item.Read("=", "GIFT"));
    EXPECT_EQ(item.Frequency(), QStringLiteral("SA"));
    EXPECT_EQ(Descriptions(Bonus), (QStringList{QStringLiteral("Employee Ann Miller 1|PR 2"),
                                                QStringLiteral("Employee Ann Miller 2|PR 2")}));
    EXPECT_EQ(Descriptions(Cash), QStringList{QStringLiteral("Payroll - 09/15/2010|PR 2")});

    Run.PostDate = QDate(2010, 9, 20);
    ASSERT_TRUE(Void("2"));
    ASSERT_TRUE(Void("2"));
    EXPECT_EQ(Posted(Bonus), 100_usd);
    EXPECT_EQ(Posted(Cash), -899.58_usd);
    EXPECT_TRUE(Descriptions(Cash).contains(QStringLiteral("Void Employee Ann Miller 2|PR 2")));
    ASSERT_TRUE(Void("1"));
    for (const int account : QList<int>{Wages, Office, Direct, Indirect, Bonus, Cash, Dues, PayrollAccount})
        EXPECT_EQ(Posted(account), 0_usd) << account;
    EXPECT_EQ(Actual(), 0_usd);
    EXPECT_EQ(clsJCDetail().RecordCount("200", "100"), 0);
}

TEST_F(DistributionTest, WhatWouldNotBalanceIsNotPosted) {
    Work("1", {{"200", 40}});
    Assign("1", "DUES", "MD", 20, Taxes::All);
    Calculate();
    const auto refuses = [&](const char* reason) {
        User.Expect(reason);
        EXPECT_FALSE(Post());
        EXPECT_EQ(clsGLPosting().RecordCount(), 0);
        EXPECT_EQ(Actual(), 0_usd);
    };
    clsPRDeduction item;
    item.Read("=", "DUES");
    item.Func = "EC";
    item.Save();
    refuses("differs by");
    item.Func = "MD";
    item.Save();
    Run.PayrollFedWHAccount = 0;
    refuses("Federal withholding: no account");
    Run.PayrollFedWHAccount = PayrollAccount;

    // The month is closed before the checks are confirmed.
    ControlInfo().CurrentlyOpenMonth = 10;
    ControlInfo().Save();
    ASSERT_TRUE(Post());
    clsGLPosting posting;
    ASSERT_TRUE(posting.MoveFirst());
    EXPECT_EQ(posting.PostingDate(), QDate(2010, 10, 1));
}
