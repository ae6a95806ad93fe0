/*
 * Posts calculated payrolls to the general ledger and to job cost, voids single checks, and
 * compares the balances of the accounts and jobs. A test enters hours with Work, calls Calculate,
 * which also numbers the checks, and then Post or Void, each in a transaction of its own. Both
 * return whether that transaction succeeded, so a refused posting can be checked for leaving
 * nothing behind. Run is shared by all steps; settings changed on it between Calculate and Post
 * affect the posting.
 */
#include "gl/clsGLPosting.h"
#include "pr/PayrollBooks.h"
#include "pr/clsPRCalculation.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPRDistribution.h"
#include "pr/clsPRStateTax.h"

namespace {

class DistributionTest : public PayrollBooks {
protected:
    // Numbers and dates the checks directly in the database, so that posting finds them as if they
    // were printed. They are not marked as posted here.
    void Calculate() {
        ASSERT_TRUE(clsPRCalculation().CalculatePayroll(Run));
        CompanyDatabase().Execute(
            QStringLiteral(R"(UPDATE "PR Time card header" SET "Check" = 5000 + rowid, )"
                           R"("Check date" = ? WHERE Process = ?)"),
            {Run.PostDate(), Run.Process()});
    }
    bool Post() {
        return RunInTransaction(CompanyDatabase(), QStringLiteral("Payroll"),
                                [&] { clsPRDistribution(Run).PostPayroll(); });
    }
    // Reads the employee and the card afresh, so a void sees what has been changed in the records
    // since the posting.
    bool Void(const char* code) {
        return RunInTransaction(CompanyDatabase(), QStringLiteral("Payroll"), [&] {
            clsPREmployee employee;
            clsPRTimeCardHeader card;
            employee.Read("=", code);
            card.Read("=", code, Run.Process());
            clsPRDistribution(Run, clsPRDistribution::Void).PostEmployee(employee, card);
        });
    }
    // Returns description and reference together in the order of the postings, so a test can tell
    // one summary line from a line for each employee.
    static QStringList Descriptions(int account) {
        QStringList texts;
        clsGLPosting postings;
        for (const clsGLPosting& posting : Each(postings))
            if (posting.Account() == account) texts << posting.Description() + u'|' + posting.Reference();
        return texts;
    }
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

// After payday: the next time card takes them from there and gives them to the right one.
TEST_F(DistributionTest, HoursOnTheWrongJobMoveWithTheNextTimeCard) {
    clsJCJob job;
    job.AddNew();
    job.Job = "300";
    ASSERT_TRUE(job.Save());
    AddCategory("100", "Framing", "300");
    AddEmployee("2", "S", 1000_usd);
    clsPRDeduction pension; // charged to the jobs by the hour
    pension.AddNew();
    pension.Deduction = "PENS";
    pension.Func = "EC";
    pension.Method = "H";
    pension.Frequency = "EP";
    pension.Amount = 2;
    pension.JobParse = "200-300";
    pension.CreditAccount = Dues;
    pension.DebitAccount = Bonus;
    ASSERT_TRUE(pension.Save());
    for (const char* code : {"1", "2"}) pension.AssignDeduction(QString::fromLatin1(code), {"PENS"});
    // Keeps the run as it is before any calculation. Each week starts from this copy, so it
    // becomes a run of its own instead of a recalculation.
    clsPRHistory first;
    first.Assign(Run);
    first.PayrollPostOverheadToJC = true;
    first.PayrollOverheadPostingCategory = "100";
    first.PayrollOverheadPostingClass = "O";
    QStringList totals[2];
    for (const bool isWrong : {false, true}) {
        // Both variants have to begin without earlier pay, or the year so far would change the
        // taxes of the second.
        for (const char* table :
             {"PR Time card header", "PR History", "GL Postings", "JC Detail", "JC Payments"})
            CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM "%1")").arg(QLatin1String(table)));
        for (const int week : {1, 2}) {
            Run.Assign(first);
            for (const char* code : {"1", "2"})
                if (week == 1)
                    Work(code, isWrong ? QList<WorkedHours>{{"200", 40}}
                                       : QList<WorkedHours>{{"200", 32}, {"300", 8}});
                else
                    Work(code, isWrong ? QList<WorkedHours>{{"200", 40}, {"200", -8}, {"300", 8}}
                                       : QList<WorkedHours>{{"200", 40}});
            Calculate();
            ASSERT_TRUE(Post());
            CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "PR History" SET "Starting check" = 5001)"));
        }
        for (const char* sums :
             {R"(SELECT Account, sum(Amount) FROM "GL Postings" GROUP BY 1)",
              R"(SELECT Job, Class, sum(Amount), sum(Hours) FROM "JC Detail" GROUP BY 1, 2)",
              R"(SELECT Employee, sum("Regular pay"), sum("Federal withholding"), sum("FICA withholding"), )"
              R"(sum("Employer's FUTA") FROM "PR Time card header" GROUP BY 1)"})
            for (const Values& row : CompanyDatabase().Query(QString::fromLatin1(sums))) {
                QStringList cells;
                for (const Value& cell : row) cells << cell.ToText();
                // The bool serves as index: 0 has the right hours, 1 the corrected ones.
                totals[isWrong] << cells.join(u'|');
            }
    }
    // Two empty lists would be equal too, so the number of rows is checked first.
    EXPECT_EQ(totals[0].size(), 9);
    EXPECT_EQ(totals[1], totals[0]);
}

// Gives each liability an account of its own, as equal amounts like the two 62.00 couldn't be told
// apart in a shared one. The state accounts hold both shares: 7.00 + 27.00 = 34.00 and 11.00 +
// 11.00 = 22.00. The employee's 18.00 lower the check to 781.58, the employer's 38.00 raise his
// taxes to 122.50.
TEST_F(DistributionTest, EachAmountHasItsAccount) {
    clsPRStateTax texas;
    texas.AddNew();
    texas.State = "TX";
    texas.SUTEmployeeRate = 0.7;
    texas.SUTEmployerRate = 2.7;
    texas.SDIEmployeeRate = texas.SDIEmployerRate = 1.1;
    texas.SUTEmployeeCutoff = texas.SUTEmployerCutoff = texas.SDIEmployeeCutoff = texas.SDIEmployerCutoff =
        7000_usd;
    // Account is a reference, so the loop below can set the field although the array is const.
    const struct {
        Field<int>& Account;
        Money Amount;
    } credits[] = {{Run.PayrollFedWHAccount, 123.92_usd},
                   {Run.PayrollFICAWHAccount, 62_usd},
                   {Run.PayrollMedicareWHAccount, 14.5_usd},
                   {Run.PayrollEmployersFICALiabilityAccount, 62_usd},
                   {Run.PayrollEmployersMedicareLiabilityAccount, 14.5_usd},
                   {Run.PayrollEmployersFUTLiabilityAccount, 8_usd},
                   {texas.SUTAccount, 34_usd},
                   {texas.SDIAccount, 22_usd}};
    int number = 22000;
    for (const auto& [field, amount] : credits) {
        clsGLAccount account;
        account.AddNew();
        account.Account = field = ++number;
        account.AccountType = "P";
        account.NormalBalance = "C";
        ASSERT_TRUE(account.Save());
    }
    // Saved after the loop, because that is where the state's two accounts get their numbers.
    ASSERT_TRUE(texas.Save());
    Work("1", {{"200", 24}, {"", 16}});
    Calculate();
    ASSERT_TRUE(Post());
    for (const auto& [account, amount] : credits) EXPECT_EQ(Posted(account()), amount) << account.Name();
    EXPECT_EQ(Posted(Cash), -781.58_usd);
    EXPECT_EQ(Posted(Wages), 1000_usd);
    EXPECT_EQ(Posted(Direct), 73.5_usd); // 60 % of 122.50
    EXPECT_EQ(Posted(Indirect), 49_usd);
}

// The job's share of the employer's taxes, 50.70, becomes a cost of the job under category 900 and
// is debited to Wages instead of Direct. The 600.00 of pay stay in their own category.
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

TEST_F(DistributionTest, WhereOverheadGoesMayBeChosenAfterTheCalculation) {
    Work("1", {{"200", 40}});
    Assign("1", "PLAN", "MD", 100, 0);
    // Limits the item to the job and leaves it without a debit account.
    CompanyDatabase().Execute(R"(UPDATE "PR Deductions" SET "Job parse" = '200', "Debit account" = 0)");
    Calculate();
    // Set after Calculate, so posting has to work out the job's overhead from the run as it is
    // now. All hours are on the job, hence Wages and job cost must agree, and both exceed the
    // 1000.00 of pay.
    Run.PayrollPostOverheadToJC = true;
    ASSERT_TRUE(Post());
    EXPECT_EQ(Posted(Wages), Actual());
    EXPECT_GT(Actual(), 1000_usd);
}

// With detailed postings each employee gets a line of his own for the item, while Cash still has
// one line for the whole payroll.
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
    // Posting turns the frequency OT into SA, with which an item is no longer taken, so the gift
    // is paid once.
    EXPECT_EQ(item.Frequency(), QStringLiteral("SA"));
    EXPECT_EQ(Descriptions(Bonus), (QStringList{QStringLiteral("Employee Ann Miller 1|PR 2"),
                                                QStringLiteral("Employee Ann Miller 2|PR 2")}));
    EXPECT_EQ(Descriptions(Cash), QStringList{QStringLiteral("Payroll - 09/15/2010|PR 2")});

    Run.PostDate = QDate(2010, 9, 20);
    ASSERT_TRUE(Void("2"));
    // The second void must change nothing. Cash keeps the check of employee 1: 799.58 and the
    // untaxed 100.00.
    ASSERT_TRUE(Void("2"));
    EXPECT_EQ(Posted(Bonus), 100_usd);
    EXPECT_EQ(Posted(Cash), -899.58_usd);
    EXPECT_TRUE(Descriptions(Cash).contains(QStringLiteral("Void Employee Ann Miller 2|PR 2")));
    ASSERT_TRUE(Void("1"));
    for (const int account : QList<int>{Wages, Office, Direct, Indirect, Bonus, Cash, Dues, PayrollAccount})
        EXPECT_EQ(Posted(account), 0_usd) << account;
    EXPECT_EQ(Actual(), 0_usd);
    // The entries in job cost are gone, not merely offset by negative ones.
    EXPECT_EQ(clsJCDetail().RecordCount("200", "100"), 0);
}

// A void has to go by what was posted. If it calculated from the present records, the deleted
// item, the other tax treatment and the new accounts would leave amounts behind.
TEST_F(DistributionTest, AVoidTakesBackWhatWasPostedWhateverHasChangedSince) {
    clsPREmployee employee;
    ASSERT_TRUE(employee.Read("=", "1"));
    // Moves the employer's taxes on job hours from Direct to Indirect, so that Direct can be the
    // wrong account later on.
    employee.DistributedGL = Indirect;
    ASSERT_TRUE(employee.Save());
    Run.PayrollPostOverheadToJC = false;
    Work("1", {{"200", 40}});
    Assign("1", "HEALTH", "MD", 100, Taxes::All);
    Assign("1", "GIFT", "MP", 50, Taxes::All);
    clsPRDeduction item;
    item.AssignDeduction(QStringLiteral("1"), {QStringLiteral("HEALTH"), QStringLiteral("GIFT")});
    Calculate();
    ASSERT_TRUE(Post());
    EXPECT_EQ(Posted(Dues), 100_usd);
    EXPECT_EQ(Posted(Direct), 0_usd);
    EXPECT_NE(Posted(Indirect), 0_usd);

    ASSERT_TRUE(item.Read("=", "HEALTH"));
    item.AddTax = Taxes::x401k;
    item.Taxable = 0;
    ASSERT_TRUE(item.Save());
    ASSERT_TRUE(item.Delete("GIFT", ""));
    employee.DistributedGL = employee.UndistributedGL = Direct;
    ASSERT_TRUE(employee.Save());
    ASSERT_TRUE(Void("1"));
    for (const int account : QList<int>{Wages, Office, Direct, Indirect, Bonus, Cash, Dues, PayrollAccount})
        EXPECT_EQ(Posted(account), 0_usd) << account;
    EXPECT_EQ(Actual(), 0_usd);
}

TEST_F(DistributionTest, AVoidTakesCostsFromWhereTheyLie) {
    Work("1", {{"200", 40}});
    Calculate();
    // Changes the setting between posting and voiding. The first round leaves it on, so the second
    // posts in detail and voids without, and job cost has to end up empty both times. It also
    // shows that a voided check can be posted again.
    for (const bool isChosenLater : {true, false}) {
        ASSERT_TRUE(Post());
        EXPECT_EQ(Actual(), 1000_usd);
        ControlInfo().DetailPayrollPostings = isChosenLater;
        ControlInfo().Save();
        ASSERT_TRUE(Void("1"));
        EXPECT_EQ(clsJCDetail().RecordCount(), 0);
    }
}

// A refused posting is rolled back as a whole: neither the ledger nor job cost may keep a part of
// it.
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
    clsPRDeductionDetail taken;
    ASSERT_TRUE(taken.MoveFirst());
    // The 20.00 were held back from the check, but as EC they would count as the employer's cost,
    // so debits and credits no longer match.
    taken.Func = "EC";
    taken.Save();
    refuses("differs by");
    taken.Func = "MD";
    taken.Save();
    Run.PayrollFedWHAccount = 0;
    refuses("Withheld, Federal tax: no account");
    Run.PayrollFedWHAccount = PayrollAccount;

    // The month is closed before the checks are confirmed.
    ControlInfo().CurrentlyOpenMonth = 10;
    ControlInfo().Save();
    ASSERT_TRUE(Post());
    clsGLPosting posting;
    ASSERT_TRUE(posting.MoveFirst());
    // The run is dated September 15, and with October open the postings move to the first day of
    // that month instead of being refused.
    EXPECT_EQ(posting.PostingDate(), QDate(2010, 10, 1));
}
