#include "../ap/Checks.h"
#include "Reports.h"
#include "ap/APCheckChanges.h"
#include "ap/APInvoiceRun.h"
#include "ap/RemovePaidItems.h"
#include "ar/ARProcess.h"
#include "ar/ARReceipts.h"
#include "ar/InvoiceEntry.h"
#include "ar/Receivables.h"
#include "ar/clsARCustomer.h"
#include "bank/BankReconciliation.h"
#include "gl/CloseMonth.h"
#include "gl/GLProcess.h"
#include "pr/Payroll.h"
#include "pr/PayrollChecks.h"
#include "pr/RemovePaidHistory.h"
#include "pr/clsPRCalculation.h"
#include <random>

namespace {

// A firm with two banks. Payables, receivables and payroll use now the one and now the other, and take back what
// they did, while both banks' statements are reconciled and months are closed.
class BanksAgree : public CheckRunBooks<> {
protected:
    enum { Receivable = 12000, Income = 30100 };
    static constexpr int Cash[] = {10100, 10200};

    BanksAgree() {
        AddPayrollAccount();
        for (int account : {Cash[1], int(Receivable), 12500, 49000, 50100}) AddAccount(account, "D", {});
        for (int account : {21500, 29500, int(Income)}) AddAccount(account, "C", {});
        for (const char* employee : {"1", "2"}) AddEmployee(employee, "H", 25_usd);
        ControlInfo().Update([](clsControlInfo& fresh) {
            fresh.ProfitLossDebitAccount = 49000;
            fresh.ProfitLossCreditAccount = 29500;
            fresh.SeparatePRCheckNumbers = true;
            fresh.PayrollCheckNumber = 5001;
            fresh.ARAccount = Receivable;
            fresh.ARIncomeAccount = Income;
            fresh.DefaultARIncomeAccount = true;
            fresh.RetainageReceivableAccount = 12500;
            fresh.SalesTaxAccount = 21500;
        });
        clsARCustomer customer;
        customer.AddNew();
        customer.Customer = "12";
        customer.Save();
        for (int bank : {0, 1}) {
            clsBankAcct account;
            account.AddNew();
            account.Name = QString::number(bank);
            account.CashAccount = Cash[bank];
            account.ServiceChargeAccount = 50100;
            account.InterestAccount = Income;
            account.AP = bank == 0;
            account.PR = bank == 1;
            account.StatementStartDate = QDate(2010, 9, 1);
            account.Save();
        }
        SetUserInterface(&Everyone);
    }
    ~BanksAgree() override { SetUserInterface(&User); }

    int Any(int below) { return int(Random() % unsigned(below)); }
    Money AnyAmount() { return Money::FromCents(1 + Any(90000)); }
    QDate AnyDay() { return ControlInfo().EarliestGLPostingDate().addDays(Any(40)); }
    int AnyCash() { return Cash[Any(2)]; }

    void PayBill() {
        const QByteArray number = QByteArray::number(++Number);
        if (Any(3))
            Bill("ACE", number.constData(), {{AnyAmount()}});
        else
            BringToBank(QString::fromLatin1(number));
        APCheckRun run = RunOf({{"ACE", QString::fromLatin1(number), APCheckRun::Pay}}, AnyDay());
        run.CashAccount = AnyCash();
        EXPECT_TRUE(run.Process());
    }
    // What the invoice is charged to is money in a bank account, paid from another one or the same.
    void BringToBank(const QString& number) {
        clsAPVendor vendor;
        ASSERT_TRUE(vendor.Read("=", "ACE"));
        APInvoiceRun run;
        run.Date = AnyDay();
        EXPECT_TRUE(run.Process([&](const APInvoiceRun::Take& take) {
            clsAPInvoice invoice;
            invoice.Begin(vendor, number);
            invoice.Gross = AnyAmount();
            clsAPLine& line = invoice.Lines.Add();
            line.Line = 1;
            line.Account = AnyCash();
            line.Amount = invoice.Gross;
            take(invoice);
        }));
    }
    void VoidCheck() {
        const QList<int> checks = clsAPCheck().List();
        clsAPCheck check;
        if (checks.isEmpty() || !check.Read("=", checks[Any(int(checks.size()))]) || check.Vendor().isEmpty())
            return;
        APCheckChanges changes;
        changes.PostingDate = AnyDay();
        changes.PayablesAccount = 20100;
        changes.DiscountsAccount = 70100;
        changes.Voids = {{check.Check(), check.Vendor(), check.CheckDate(), check.Amount()}};
        changes.Process();
    }
    void EnterInvoice() {
        InvoiceEntry entry;
        ASSERT_TRUE(entry.Open(QStringLiteral("12"), QString::number(1 + Any(9))));
        entry.Invoice.Amount = entry.Invoice.Amount() + AnyAmount();
        entry.Invoice.DueDate = QDate(2010, 12, 1);
        entry.Invoice.CashAccount = AnyCash();
        entry.Invoice.FollowRates();
        const FieldBase* wrong = nullptr;
        entry.Save(wrong); // not while the bank has cleared what was paid into another account
        ARInvoiceBatch batch;
        EXPECT_TRUE(ProcessPendingInvoices(AnyDay(), batch));
    }
    void Receive() {
        QList<AROpenInvoice> invoices = OpenARInvoices(QStringLiteral("12"));
        clsARReceipt receipt;
        PayAll(invoices, receipt, [this] { return Any(2) != 0; });
        EXPECT_TRUE(!receipt.Amount() || ARReceiptBatch(AnyDay()).Process(receipt, invoices));
    }
    void PayEverybody() {
        for (const char* employee : {"1", "2"}) TypeTimeCard(employee, {{"", double(10 + Any(30))}});
        clsPRHistory run;
        run.AddNew();
        SetPayrollAccounts(run);
        run.PayrollCashAccount = AnyCash();
        run.PostDate = AnyDay();
        run.IncludeHourly = true;
        ASSERT_TRUE(clsPRCalculation().CalculatePayroll(run));
        int next = NextPayrollCheck(run);
        PrintPayrollChecks(run, next);
        EXPECT_TRUE(ConfirmPayrollChecks(run, next));
    }
    void CloseMonth() {
        const GLWaitingPostings waiting = CountGLPostings();
        EXPECT_TRUE(!(waiting.AP + waiting.AR + waiting.PR + waiting.GJ) ||
                    ProcessGLPostings(waiting.AP, waiting.AR, waiting.PR, waiting.GJ));
        if (Any(3)) return;
        CloseOpenMonth();
    }
    void RemoveOldItems() {
        RemovePaidItems(AnyDay());
        RemovePaidReceipts(AnyDay());
        RemovePaidHistory(AnyDay());
    }
    // The bank takes back some of what it had cleared.
    void Reconcile() {
        clsBankAcct account;
        ASSERT_TRUE(account.Read("=", QString::number(Any(2))));
        account.StatementEndDate = account.StatementStartDate().addDays(Any(40));
        account.ServiceCharge = Any(2) ? AnyAmount() : Money();
        account.Interest = Any(2) ? AnyAmount() : Money();
        ASSERT_TRUE(account.Save());
        BankReconciliation statement(account);
        ASSERT_TRUE(statement.Gather(Any(3) == 0));
        for (int list = 0; list < BankReconciliation::ListCount; ++list)
            for (int item = 0; item < int(statement.List(list).size()); ++item) {
                const BankItem& now = statement.List(list)[size_t(item)];
                if (Any(now.Mark == BankMark::Cleared ? 9 : 2)) continue;
                if (list == BankReconciliation::Journal)
                    statement.Toggle(list, item);
                else
                    statement.SetMark(list, item,
                                      now.Mark == BankMark::Cleared ? BankMark::None : BankMark::Cleared);
            }
        account.ClosingBalance = statement.Cleared();
        ASSERT_TRUE(account.Save());
        statement.Correct(account);
        EXPECT_TRUE(statement.Save());
    }
    // What the books have in each bank, less what it has not seen yet, is its balance.
    void Compare() {
        EXPECT_EQ(OutOfBalance(), 0_usd);
        clsBankAcct row;
        for (clsBankAcct& account : Each(row)) {
            BankReconciliation next(account);
            next.Account.StatementEndDate = account.StatementStartDate();
            next.Account.ServiceCharge = next.Account.Interest = Money();
            ASSERT_TRUE(next.Gather(false));
            BankReconciliation::BookBalance books = next.FromBooks();
            ASSERT_TRUE(next.AddArchives(books));
            EXPECT_EQ(books.Cleared - books.JournalEntries - books.Excluded, account.OpeningBalance())
                << account.Name().toStdString();
        }
    }

    Consenting Everyone;
    ReportTray Paper;
    std::mt19937 Random;
    int Number = 0;
};

} // namespace

TEST_F(BanksAgree, ToTheCentWhateverIsDone) {
    const std::function<void()> work[] = {
        [this] { PayBill(); },
        [this] { VoidCheck(); },
        [this] { EnterInvoice(); },
        [this] { Receive(); },
        [] {
            if (clsARReceipt last; last.MoveLast()) ARReceiptVoids().Process({last.Receipt()});
        },
        [this] { PayEverybody(); },
        [this] {
            if (const QList<PayrollCheck> checks = ChecksToVoid(); !checks.isEmpty())
                VoidPayrollChecks({checks[Any(int(checks.size()))]}, AnyDay());
        },
        [this] { CloseMonth(); },
        [this] { RemoveOldItems(); },
        [this] { Reconcile(); },
        [this] { Reconcile(); },
    };
    for (int step = 0; step < 120 && !HasFailure(); ++step) {
        const int next = Any(int(std::size(work)));
        SCOPED_TRACE(QStringLiteral("step %1: %2").arg(step).arg(next).toStdString());
        work[next]();
        Compare();
    }
}
