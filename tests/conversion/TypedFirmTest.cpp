/*
 * Enters the opening balances of a firm that starts in the middle of a year and carries it through
 * its first month. Open invoices are entered as documents that post to income and expense, and
 * journal entries take these amounts out again, so that the opening leaves no result in July. The
 * test then bills a contract, writes checks, reconciles the bank and closes the month. The steps
 * build on each other: each balance that is checked contains what was posted before it, so a
 * changed amount has to be followed through to the end.
 */
#include "ap/APCheckRun.h"
#include "ap/APInvoiceRun.h"
#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "ar/ARLibrary.h"
#include "ar/ARProcess.h"
#include "ar/InvoiceEntry.h"
#include "ar/clsARCustomer.h"
#include "bank/BankReconciliation.h"
#include "cb/ContractEdit.h"
#include "cb/PaymentRequests.h"
#include "gl/CloseMonth.h"
#include "gl/GLBooks.h"
#include "gl/GLJournal.h"
#include "gl/GLProcess.h"
#include "jc/JobCost.h"
#include "jc/JobReportTables.h"
#include "pr/HandwrittenCheck.h"
#include "pr/Payroll.h"
#include "shared/clsMultiUser.h"
#include "shared/report/clsReport.h"

namespace {

enum : int {
    Cash = 10100,
    Receivable = 12000,
    RetainageReceivable = 12500,
    Equipment = 15000,
    Payable = 20100,
    SubsRetainage = 20300,
    Capital = 29000,
    Profit = 29500,
    Income = 30100,
    Expense = 50100,
    ResultOfMonth = 59000
};

// Plays through what the help says under "Starting in the middle of a year": a firm begins here in July. It
// made 2,000.00 a month, and a contract of 100,000.00 has billed 40,000.00 with 10 % retainage.
class TypedFirmTest : public JobCostBooks<GLBooks<CompanyTest>> {
protected:
    TypedFirmTest() {
        ControlInfo().CurrentlyOpenMonth = 7;
        ControlInfo().CompanyDate = QDate(2010, 7, 1);
        ControlInfo().CurrentSalesYear = ControlInfo().CurrentPurchasingYear = 2010;
        ControlInfo().ARUseCalendarYear = true;
        // The July payroll check takes this number and the vendor's check the next one; checks of
        // earlier months bring their own.
        ControlInfo().NextCheckNumber = 5001;
        ControlInfo().APCashAccount = ControlInfo().ARCashAccount = Cash;
        ControlInfo().APAccount = Payable;
        ControlInfo().ARAccount = Receivable;
        ControlInfo().RetainageReceivableAccount = RetainageReceivable;
        ControlInfo().ARIncomeAccount = Income;
        ControlInfo().DefaultARIncomeAccount = true;
        ControlInfo().APDiscountsEarnedAccount = ControlInfo().SalesTaxAccount = PayrollAccount;
        ControlInfo().ProfitLossDebitAccount = ResultOfMonth;
        ControlInfo().ProfitLossCreditAccount = Profit;
        ControlInfo().Save();
        AddPayrollAccount();
        // The side given here is the account's normal balance, on which Enter() bases the sign of
        // an amount.
        for (const int account : {int(Cash), int(Receivable), int(RetainageReceivable), int(Equipment),
                                  int(Expense), int(ResultOfMonth)})
            AddAccount(account, "D", {});
        for (const int account : {int(Payable), int(SubsRetainage), int(Capital), int(Profit), int(Income)})
            AddAccount(account, "C", {});
        AddEmployee("1", "S", 500_usd);
        clsARCustomer customer;
        customer.AddNew();
        customer.Customer = "SCHOOL";
        EXPECT_TRUE(customer.Save());
        clsAPVendor vendor;
        vendor.AddNew();
        vendor.Vendor = "BOB";
        vendor.PurchasesThisYear = 9000_usd;
        EXPECT_TRUE(vendor.Save());
    }
    // The journal takes an amount as positive when it is on the account's normal side. A debit of
    // 9,000.00 to Income, a credit account, is therefore entered as -9,000.00, and a debit of
    // 10,000.00 to Cash as 10,000.00.
    static void Enter(int account, char side, Money amount) {
        static const QDate first(2010, 7, 1);
        GeneralJournal journal;
        clsGLAccount known;
        ASSERT_TRUE(known.IsGLPostingAccount(account));
        journal.Posting.PostingDate = first;
        journal.Posting.Account = account;
        journal.Posting.Amount = known.NormalBalance() == QLatin1Char(side) ? amount : -amount;
        JournalField wrong;
        ASSERT_TRUE(journal.Save(wrong));
    }
    // Enters an invoice dated before the start and, if paid is given, takes its payment in the
    // same entry. The payment has to be taken before Save(), which stores both.
    static void Bill(const char* number, Money amount, Money paid = {}) {
        InvoiceEntry entry;
        const FieldBase* wrong = nullptr;
        ASSERT_TRUE(entry.Open(QStringLiteral("SCHOOL"), QString::fromLatin1(number)));
        entry.Invoice.Job = "200";
        entry.Invoice.InvoiceDate = QDate(2010, 6, 30);
        entry.Invoice.DueDate = QDate(2010, 7, 30);
        entry.Invoice.IncomeAccount = Income;
        // Money that came in before July is already in the opening cash. With Income as its cash
        // account the payment takes out the income that the invoice posts, and the bank is not
        // touched.
        if (paid) entry.Invoice.CashAccount = Income;
        entry.Invoice.Amount = amount;
        AddItem(entry.Invoice, QStringLiteral("Brought forward"), amount);
        if (paid) {
            entry.OpenPayment();
            entry.Receipt.Amount = paid;
            entry.Receipt.Check = "1";
            entry.Receipt.CheckDate = entry.Receipt.DepositDate = QDate(2010, 7, 1);
            ASSERT_TRUE(entry.TakePayment(wrong));
        }
        ASSERT_TRUE(entry.Save(wrong)) << (wrong ? wrong->Name() : "");
    }
    // The invoice runs create postings for the ledger, so these can be counted only after both
    // runs. Whatever was posted, debits and credits must be equal at the end.
    void ProcessAll() {
        ARInvoiceBatch sales;
        ASSERT_TRUE(ProcessPendingInvoices(QDate(2010, 7, 1), sales));
        ASSERT_TRUE(APInvoiceRun().Process());
        const GLWaitingPostings waiting = CountGLPostings();
        ASSERT_TRUE(ProcessGLPostings(waiting.AP, waiting.AR, waiting.PR, waiting.GJ));
        EXPECT_EQ(OutOfBalance(), 0_usd);
    }
    // Adds up the invoices themselves, to be compared with the ledger's receivable account, which
    // gets there by way of postings.
    static Money Owed() {
        Money sum;
        clsARInvoice row;
        for (clsARInvoice& invoice : Each(row)) sum += invoice.Balance();
        return sum;
    }
    // Withholds 6.2 % and 1.45 % of the pay: from 1,000.00 that is 62.00 and 14.50, which leaves a
    // check of 923.50. Without toLedger the check counts for the employee's year only, as a check
    // of an earlier month is already in the opening balances.
    static void WriteCheck(int number, const QDate& date, Money pay, bool toLedger) {
        HandwrittenCheck check;
        SetPayrollAccounts(check.Run);
        check.Run.PayrollCashAccount = Cash;
        check.Run.PayrollUndistributedPayExpenseAccount = Expense;
        ASSERT_TRUE(check.Employee.Read("=", "1"));
        check.Card.Check = number;
        check.Card.CheckDate = date;
        check.Card.RegularPay[ThisCard] = pay;
        check.Card.FICAWithholding[ThisCard] = pay.Times(0.062);
        check.Card.MedicareWithholding[ThisCard] = pay.Times(0.0145);
        ASSERT_TRUE(check.Record(toLedger) && check.Confirm(toLedger));
    }
};

} // namespace

TEST_F(TypedFirmTest, TheWayOfTheHelpComesOutToTheCent) {
    ContractEdit contract;
    ASSERT_TRUE(contract.Open(QStringLiteral("SCHOOL"), QStringLiteral("12")));
    contract.Contract.Job = "200";
    contract.Contract.ApplicationNo = 5;
    contract.Contract.PeriodTo = QDate(2010, 7, 31);
    contract.Contract.WIPRetainage = 10;
    contract.Line.AddNew();
    contract.Line.Customer = contract.Contract.Customer;
    contract.Line.Contract = contract.Contract.Contract;
    contract.Line.ItemNo = "1";
    contract.Line.ScheduledValue = 100000_usd;
    contract.Line.PreviousWIP = 40000_usd;
    contract.Line.Retainage = 4000_usd;
    ASSERT_TRUE(contract.Line.Save());
    // The line says that 40,000.00 were billed earlier, but the contract does not know it yet, so
    // the whole amount would be billed once more. Entering the prior amounts in the contract
    // brings this down to zero.
    EXPECT_EQ(contract.BilledAgain(), 40000_usd);
    contract.Contract.PriorCompleted = 40000_usd;
    contract.Contract.PriorWIPRetainage = 4000_usd;
    EXPECT_EQ(contract.BilledAgain(), 0_usd);
    ASSERT_TRUE(contract.Save());

    // 5,000.00 and the retainage of 4,000.00 are owed to the firm, 3,000.00 by it.
    for (const auto& [number, side, amount] : {std::tuple{int(Cash), 'D', 10000_usd}, // the bank's
                                               {int(Cash), 'C', 2500_usd},
                                               {int(Cash), 'D', 500_usd},
                                               {int(Income), 'D', 9000_usd},
                                               {int(Equipment), 'D', 20000_usd},
                                               {int(Expense), 'C', 3000_usd},
                                               {int(SubsRetainage), 'C', 1000_usd},
                                               {int(Capital), 'C', 21000_usd},
                                               {int(Profit), 'C', 12000_usd}})
        Enter(number, side, amount);
    Bill("77", 5000_usd);
    // The number is that of a contract's retainage invoice: CB, contract 12 in six digits and 00
    // where other invoices have the application. The next application finds it by this number and
    // raises it.
    Bill("CB00001200", 4000_usd);
    Bill("PAID", 36000_usd, 36000_usd);
    clsAPVendor vendor;
    ASSERT_TRUE(vendor.Read("=", "BOB"));
    clsAPInvoice owed;
    // Posts 3,000.00 to Expense, which the journal's credit of 3,000.00 takes out again.
    owed.Begin(vendor, QStringLiteral("5"));
    owed.InvoiceDate = QDate(2010, 6, 20);
    owed.Gross = 3000_usd;
    clsAPLine& line = owed.Lines.Add();
    line.Line = 1;
    line.Account = Expense;
    line.Amount = 3000_usd;
    owed.SaveWhole();
    // Income comes to 5,000.00 + 4,000.00 - 9,000.00 = 0, and cash to 10,000.00 - 2,500.00 +
    // 500.00 = 8,000.00. Invoice PAID leaves no trace in either.
    ProcessAll();
    for (const auto& [number, amount] : {std::pair{int(Income), 0_usd},
                                         {int(Expense), 0_usd},
                                         {int(Receivable), 9000_usd},
                                         {int(Payable), 3000_usd},
                                         {int(Cash), 8000_usd}})
        EXPECT_EQ(Balance(number), amount) << number;

    clsGLAccount account;
    for (const auto& [number, amount] : {std::pair{int(Income), 30000_usd}, {int(Expense), 28000_usd}}) {
        ASSERT_TRUE(account.Read("=", number, 0));
        // Written straight into the account, without postings: 30,000.00 less 28,000.00 is the
        // 2,000.00 of each month, and six of them are the 12,000.00 entered as profit.
        for (int month = 1; month <= 6; ++month) account.Balance(month) = amount;
        ASSERT_TRUE(account.Save());
    }

    // The next application of 10,000.00 raises the retainage.
    ASSERT_TRUE(contract.Open(QStringLiteral("SCHOOL"), QStringLiteral("12")));
    ASSERT_TRUE(contract.Line.MoveFirst());
    contract.Line.WIPThisPeriod = 10000_usd;
    // This is the retainage to date, 10 % of the 50,000.00 completed, and not that of the period.
    contract.Line.Retainage = 5000_usd;
    ASSERT_TRUE(contract.Line.Save() && contract.Save());
    PaymentRequestRun requests;
    requests.Contracts = {{QStringLiteral("SCHOOL"), QStringLiteral("    12")}};
    ASSERT_TRUE(requests.Process() && requests.Processed.size() == 1);
    ProcessAll();
    clsARInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "SCHOOL", "CB00001200", clsARInvoice::ProcessedCopy));
    EXPECT_EQ(invoice.Amount(), 5000_usd);
    ASSERT_TRUE(invoice.Read("=", "SCHOOL", "CB00001205", clsARInvoice::ProcessedCopy));
    // 10,000.00 less the 1,000.00 by which the retainage grew. That part went to the invoice
    // above, which rose from 4,000.00 to 5,000.00.
    EXPECT_EQ(invoice.Amount(), 9000_usd);
    EXPECT_EQ(Balance(Income), 10000_usd);
    // Both sides are 19,000.00: 5,000.00 for invoice 77, 5,000.00 of retainage and 9,000.00 for
    // application 5.
    EXPECT_EQ(Balance(Receivable), Owed());
    clsReport report;
    InitReport(report, QStringLiteral("jcpnl.rpt"));
    clsJCProfitLoss& jobs = report.WorkTable<clsJCProfitLoss>();
    FillProfitLoss(jobs, {});
    ASSERT_TRUE(jobs.Read("=", "200"));
    // The invoices of the job add up to the same: 5,000.00 + 5,000.00 + 36,000.00 + 9,000.00.
    EXPECT_EQ(jobs.Billed(), 55000_usd); // 50,000.00 for the contract, and invoice 77

    // Pay of 13,000.00 is beyond what unemployment tax is charged on.
    WriteCheck(11, QDate(2010, 3, 26), 6500_usd, false);
    WriteCheck(12, QDate(2010, 6, 25), 6500_usd, false);
    // Checks of March and June must not move the date of the books back.
    EXPECT_EQ(ControlInfo().SysDate(), QDate(2010, 7, 1));
    WriteCheck(5001, QDate(2010, 7, 2), 1000_usd, true);
    clsPRTimeCardHeader card;
    ASSERT_TRUE(card.ReadByCheck("=", 5001));
    // This is zero only because the two earlier checks count toward the year's limit, though they
    // went past the ledger.
    EXPECT_EQ(card.EmployersFUTA[ThisCard](), 0_usd);
    EXPECT_EQ(card.RegularPay[YearToDate](), 14000_usd);

    APCheckRun checks;
    checks.Choices = {{QStringLiteral("BOB"), QStringLiteral("5"), APCheckRun::Pay}};
    checks.Date = QDate(2010, 7, 10);
    checks.FirstCheck = 5002;
    ASSERT_TRUE(checks.Process());
    ProcessAll();
    ASSERT_TRUE(vendor.Read("=", "BOB"));
    // The 9,000.00 entered with the vendor and the 3,000.00 of this invoice.
    EXPECT_EQ(vendor.PurchasesThisYear(), 12000_usd); // of the 1099
    EXPECT_EQ(Balance(Payable), 0_usd);

    // All but the payroll check has reached the bank.
    MakeBankAccounts();
    clsBankAcct bank;
    ASSERT_TRUE(bank.MoveFirst());
    bank.StatementEndDate = QDate(2010, 7, 31);
    // What the bank has seen: the opening 8,000.00 less the vendor's check of 3,000.00.
    bank.ClosingBalance = 5000_usd;
    ASSERT_TRUE(bank.Save());
    BankReconciliation statement(bank);
    ASSERT_TRUE(statement.Gather(false));
    EXPECT_TRUE(statement.FromBooks().Explains({}));
    ASSERT_EQ(statement.List(BankReconciliation::Checks).size(), 2u);
    // Item 1 is check 5002 to the vendor. Item 0, payroll check 5001, stays open.
    statement.Toggle(BankReconciliation::Checks, 1);
    // The three journal entries to Cash, together 8,000.00.
    for (int item = 0; item < 3; ++item) statement.Toggle(BankReconciliation::Journal, item);
    EXPECT_EQ(statement.Proof(), 0_usd);
    ASSERT_TRUE(statement.Save());

    User.Expect("Make automatic postings?", AnswerYes);
    User.Expect("Currently open month has been changed to August, 2010");
    CloseOpenMonth();
    // Closing adds July's result to the profit. Period 1 is now July, the month before the open
    // one, and the 10,000.00 are its income.
    EXPECT_EQ(Balance(Profit) - 12000_usd, 10000_usd - Balance(Expense, 1));
    // June has moved from period 1 to 2.
    EXPECT_EQ(Balance(Income, 2), 30000_usd);
    ASSERT_TRUE(bank.MoveFirst());
    bank.StatementEndDate = QDate(2010, 8, 31);
    ASSERT_TRUE(bank.Save());
    BankReconciliation next(bank);
    ASSERT_TRUE(next.Gather(false));
    // The open payroll check is carried to the next statement, which starts from the 5,000.00 that
    // cleared.
    EXPECT_EQ(next.List(BankReconciliation::Checks).size(), 1u);
    EXPECT_EQ(next.FromBooks().Cleared, 5000_usd);
}
