#include "ar/ARProcess.h"
#include "ar/ARReceipts.h"
#include "ar/InvoiceEntry.h"
#include "ar/Receivables.h"
#include "cb/ContractEdit.h"
#include "cb/PaymentRequests.h"
#include "jc/clsJCJob.h"
#include <random>

namespace {

// A contract of odd amounts, whose requests are entered, processed, paid, voided and removed in any order
class ContractsAgree : public ReceivablesTest {
protected:
    enum { OtherCash = 10200 };

    ContractsAgree() {
        SetUserInterface(&Everyone);
        AddAccount(OtherCash, "D", {});
        clsJCJob job;
        job.AddNew();
        job.Job = "300";
        EXPECT_TRUE(job.Save());
    }
    ~ContractsAgree() override { SetUserInterface(&User); }

    int Any(int below) { return int(Random() % unsigned(below)); }
    QDate Day(int day) const { return {2010, Month, day}; }

    // Work and materials to date grow or are taken back; at the end all is done and no retainage is held.
    void Enter(bool isLast = false) {
        ContractEdit edit;
        ASSERT_TRUE(edit.Open(Key.Customer, Key.Contract));
        clsCBInformation& contract = edit.Contract;
        contract.Job = "300";
        contract.PeriodFrom = Day(1);
        contract.PeriodTo = Day(28);
        contract.CashAccount = Any(2) ? int(Cash) : int(OtherCash);
        contract.WIPRetainage = isLast ? 0 : Any(4) * 3.33;
        contract.SMatRetainage = isLast ? 0 : Any(4) * 2.5;
        const bool isBack = Any(6) == 0;
        clsCBDetail& line = edit.Line;
        for (int item = 1; item <= 6; ++item) {
            if (!line.Read("=", Key.Customer, Key.Contract, item)) {
                if (item > 3) continue;
                line.AddNew();
                line.Customer = Key.Customer;
                line.Contract = Key.Contract;
                line.ItemNo = QString::number(item);
                line.ScheduledValue = Money::FromCents(100000 + Any(900000));
            }
            ScheduleFigures figures = line.Figures();
            figures.Stored = isLast || isBack || Any(2) ? Money() : Money::FromCents(Any(20000));
            figures.Complete(isLast ? 100 : isBack ? 0 : Any(90));
            line.MaterialsStored = figures.Stored;
            line.WIPThisPeriod = figures.WIPThisPeriod;
            ASSERT_TRUE(line.Save());
        }
        edit.ApplyRates();
        ASSERT_TRUE(edit.Save());
    }
    // Saves it, as it is or with an item renumbered or deleted, which leaves a request waiting too.
    void Touch() {
        ContractEdit edit;
        ASSERT_TRUE(edit.Open(Key.Customer, Key.Contract));
        if (edit.IsNew()) return;
        if (edit.Line.Read("=", Key.Customer, Key.Contract, QString::number(1 + Any(6)))) {
            const QString other = QString::number(1 + Any(6));
            if (Any(3) == 0) {
                ASSERT_TRUE(edit.Line.Delete());
            } else if (!edit.HasItem(other, 0)) {
                edit.Line.ItemNo = other;
                ASSERT_TRUE(edit.Line.SaveMoved());
            }
        }
        ASSERT_TRUE(edit.Save());
    }
    void Process() {
        PaymentRequestRun run;
        run.Contracts = {Key};
        EXPECT_TRUE(run.Process());
    }
    void Post() {
        ARInvoiceBatch batch;
        EXPECT_TRUE(ProcessPendingInvoices(Day(15), batch));
        EXPECT_TRUE(clsARInvoice().TransactionList().isEmpty()); // nobody could mend it there
    }
    void Receive(bool all = false) {
        QList<AROpenInvoice> invoices = OpenARInvoices(Key.Customer);
        clsARReceipt receipt;
        receipt.AddNew();
        receipt.Customer = Key.Customer;
        receipt.PmtType = clsARReceipt::Cash;
        for (AROpenInvoice& invoice : invoices) {
            invoice.Payment = all || Any(3) ? invoice.Balance : invoice.Balance.Times(0.37);
            receipt.Amount = receipt.Amount() + invoice.Payment;
        }
        if (invoices.isEmpty()) return;
        ASSERT_TRUE(ARReceiptBatch(Day(20)).Process(receipt, invoices));
        if (!receipt.MoveLast() || Any(2)) return;
        receipt.Cleared = true; // by the bank
        ASSERT_TRUE(receipt.Save());
    }
    // The last request, its invoice first when that is posted.
    void Void() {
        const VoidableRequest last = LastPaymentRequest(Key);
        if (last.Application == 0) return;
        const QString number = CBInvoiceNumber(Key.Contract, last.Application);
        if (last.IsProcessed && clsARInvoice().Read("=", Key.Customer, number, clsARInvoice::ProcessedCopy)) {
            InvoiceEntry entry;
            if (!entry.Open(Key.Customer, number) || !entry.Delete()) return;
            EXPECT_FALSE(VoidLastPaymentRequest(Key)); // it is still there
            Post();
        }
        EXPECT_TRUE(VoidLastPaymentRequest(Key));
    }

    static Money Sum(const char* sql) {
        return CompanyDatabase().QueryValue(QString::fromLatin1(sql)).ToMoney();
    }
    // What receivables hold, or have held, of the contract is what it has billed.
    void Compare() {
        clsCBInformation contract;
        if (!contract.Read("=", Key.Customer, Key.Contract)) return;
        contract.InitTotals();
        const Money billed =
            Sum(R"(SELECT sum(Amount) FROM "AR Invoices" i WHERE Processed = 0 OR NOT EXISTS (SELECT 1 )"
                R"(FROM "AR Invoices" p WHERE p.InvoiceNumber = i.InvoiceNumber AND p.Processed = 0))") +
            Sum(R"(SELECT "Removed invoices" FROM "JC Jobs")");
        EXPECT_EQ(billed, contract.PriorCompleted());
        if (contract.Processed()) {
            EXPECT_EQ(contract.ActualPayment, Money());
        }
        clsARInvoice row;
        for (clsARInvoice& invoice : Each(row)) {
            Money lines;
            for (const clsARLine& line : invoice.Lines()) lines += line.Per();
            EXPECT_EQ(lines, invoice.Amount()) << invoice.Invoice().toStdString();
        }
    }

    const ContractKey Key{QStringLiteral("12"), QStringLiteral("12")};
    int Month = 3;
    Consenting Everyone;
    std::mt19937 Random;
};

} // namespace

TEST_F(ContractsAgree, ToTheCentWhateverIsDone) {
    for (int step = 0; step < 200 && !HasFailure(); ++step) {
        SCOPED_TRACE(step);
        Month = 3 + step / 50;
        switch (Any(10)) {
        case 0:
        case 1:
            Enter();
            break;
        case 2:
        case 3:
            Process();
            break;
        case 4:
        case 5:
            Post();
            break;
        case 6:
            Receive();
            break;
        case 7:
            Void();
            break;
        case 8:
            Touch();
            break;
        default:
            RemovePaidReceipts(Day(1));
        }
        Compare();
    }
    Enter(true);
    Process();
    Post();
    Receive(true);
    Compare();
    clsCBInformation contract;
    ASSERT_TRUE(contract.Read("=", "12", "12"));
    contract.InitTotals();
    EXPECT_EQ(contract.BalanceToFinish, Money());
    const auto posted = [](int account) {
        return CompanyDatabase()
            .QueryValue(QStringLiteral(R"(SELECT sum(Amount) FROM "GL Postings" WHERE Account = ?)"),
                        {account})
            .ToMoney();
    };
    EXPECT_EQ(posted(Income), contract.ActualContractTotal);
    EXPECT_EQ(posted(Cash) + posted(OtherCash), contract.ActualContractTotal);
    EXPECT_EQ(posted(Receivable), Money());
}
