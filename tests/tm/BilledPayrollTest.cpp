/*
 * Pays two employees for work on a job, bills the costs to the customer, then voids the checks,
 * pays again and bills again, and expects the job to be billed for the work once. Pay and Bill are
 * the two steps, each run twice; the first bill has to come before the voiding, as the warning is
 * about costs already billed. An ASSERT that fails inside them ends only that step, not the test.
 */
#include "Reports.h"
#include "ar/Receivables.h"
#include "pr/PayrollBooks.h"
#include "pr/PayrollChecks.h"
#include "pr/clsPRCalculation.h"
#include "tm/TMInvoiceEdit.h"
#include "tm/TMProcess.h"

namespace {

class BilledPayroll : public Receivables<PayrollBooks> {
protected:
    void Pay(int firstCheck) {
        Run.ReadUnprocessed();
        SetAccounts();
        Run.PayrollPostOverheadToJC = true;
        Work("1", {{"200", 40}});
        Work("2", {{"200", 10}});
        ASSERT_TRUE(clsPRCalculation().CalculatePayroll(Run));
        // Gives the checks their numbers without printing: with 1000, employee 1 gets 1001 and
        // employee 2 gets 1002. The 1003 passed on below is one past the last.
        CompanyDatabase().Execute(
            QStringLiteral(R"(UPDATE "PR Time card header" )"
                           R"(SET "Check" = ? + Employee, "Check date" = '2010-09-15' WHERE Process = ?)"),
            {firstCheck, Run.Process()});
        ASSERT_TRUE(ConfirmPayrollChecks(Run, firstCheck + 3));
    }
    // Bills what the job's costs offer, and a line that was typed.
    static void Bill(Money typed = {}) {
        TMInvoiceEdit edit;
        ASSERT_TRUE(edit.Open(QStringLiteral("12"), {}));
        ASSERT_TRUE(edit.TakeJob(QStringLiteral("200")));
        edit.Rates[0].Percentage = 10;
        edit.Line.AddNew();
        edit.Line.Customer = edit.Invoice.Customer;
        edit.Line.Invoice = edit.Invoice.Invoice;
        edit.Line.Source = "JC";
        edit.Line.Class = "L";
        edit.Line.Amount = typed;
        ASSERT_TRUE(edit.Line.Save() && edit.Save());
        ASSERT_TRUE(TMRun().Process());
    }
};

} // namespace

TEST_F(BilledPayroll, ChecksThatAreVoidedAndPaidAgainAreBilledOnce) {
    AddEmployee("2", "H", 25_usd);
    Pay(1000);
    const Money cost = Actual();
    EXPECT_GT(cost, 1250_usd); // with the taxes
    Bill();
    User.Expect(
        QStringLiteral("The voided checks changed costs that were already billed to the customer:\n\nJob "
                       "200, category 100, class L: -%1\n\nType")
            .arg(cost.ToText()));
    ReportTray tray;
    ASSERT_TRUE(VoidPayrollChecks(ChecksToVoid(), QDate(2010, 9, 30)));
    ASSERT_EQ(tray.Printed.size(), 1);
    EXPECT_TRUE(tray.Printed[0].contains(QStringLiteral("class L: -%1").arg(cost.ToText())))
        << qPrintable(tray.Printed[0]);
    Pay(2000);
    // The second pay brings the costs in anew, and the typed line takes off what the voided checks
    // had cost. With a cost of 1300 and 10 percent, the first invoice bills 1430 and the second
    // 1300 - 1300, so the total stays 1430.
    Bill(-cost);
    clsJCJob job;
    ASSERT_TRUE(job.Read("=", "200"));
    EXPECT_EQ(job.BilledFromTM(), cost.Times(1.1));
}
