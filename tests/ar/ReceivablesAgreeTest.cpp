#include "ar/ARLibrary.h"
#include "ar/ARProcess.h"
#include "ar/ARReceipts.h"
#include "ar/InvoiceEntry.h"
#include "ar/Receivables.h"
#include "gl/EntryMonths.h"
#include "shared/report/clsReport.h"
#include <random>

namespace {

// Odd amounts, as bookkeepers enter, convert, change, receive and void them in any order
class ReceivablesAgree : public ReceivablesTest {
protected:
    ReceivablesAgree() { SetUserInterface(&Everyone); }
    ~ReceivablesAgree() override { SetUserInterface(&User); }

    int Any(int below) { return int(Random() % unsigned(below)); }
    Money AnyAmount(int below) { return Money::FromCents(1 + Any(below * 100)); }

    void Enter(const QString& number) {
        InvoiceEntry entry;
        ASSERT_TRUE(entry.Open(QStringLiteral("12"), number));
        clsARInvoice& invoice = entry.Invoice;
        invoice.DueDate = QDate(2010, 4, 1);
        invoice.Amount = AnyAmount(5000);
        invoice.SalesTaxRateEntered = false;
        invoice.SalesTaxAmount = AnyAmount(90);
        invoice.RetainageRate = Any(20);
        invoice.FollowRates();
        if (entry.MayConvert() && Any(3) == 0) invoice.InvType = quint8(1 - invoice.InvType());
        const FieldBase* wrong = nullptr;
        if (entry.State() != InvoiceEntry::Processed && Any(2)) {
            entry.OpenPayment();
            entry.Receipt.Amount = Any(2) ? invoice.NetAmount() : AnyAmount(60);
            entry.Receipt.PmtType = clsARReceipt::Cash;
            entry.Receipt.DepositDate = QDate(2010, 3, 14);
            entry.TakePayment(wrong);
        }
        entry.Save(wrong);
    }
    void Delete(const QString& number) {
        InvoiceEntry entry;
        ASSERT_TRUE(entry.Open(QStringLiteral("12"), number));
        if (entry.State() != InvoiceEntry::New) entry.Delete();
    }
    // A billing module adds to its processed invoice.
    static void Bill(const QString& number) {
        clsARInvoice invoice, change;
        if (invoice.Read("=", "12", number, clsARInvoice::PendingCopy) ||
            !invoice.Read("=", "12", number, clsARInvoice::ProcessedCopy))
            return;
        change.Assign(invoice);
        change.Processed = clsARInvoice::PendingCopy;
        change.Operation = clsARInvoice::Change;
        change.Amount = invoice.Amount().Times(1.1);
        EXPECT_TRUE(change.Save());
    }
    void Receive() {
        QList<AROpenInvoice> invoices = OpenARInvoices(QStringLiteral("12"));
        clsARReceipt receipt;
        PayAll(invoices, receipt, [this] { return Any(2) != 0; });
        if (!invoices.isEmpty()) {
            EXPECT_TRUE(ARReceiptBatch({2010, Month, 20}).Process(receipt, invoices));
        }
    }
    void Process() { Process(Month); }
    void Process(int month) {
        const QDate date(2010, month, 15);
        Entries.Follow(date, [&] {
            ARInvoiceBatch batch;
            EXPECT_TRUE(ProcessPendingInvoices(date, batch));
        });
    }
    // Somebody finishes an earlier month, and corrects what was processed since.
    void FinishMonth() {
        for (int number = 1; number <= 6; ++number) Bill(QString::number(number));
        Process(3 + Any(Month - 2));
    }
    static Money Sum(const char* sql) {
        return CompanyDatabase().QueryValue(QString::fromLatin1(sql)).ToMoney();
    }
    static Money Posted(int account) {
        return CompanyDatabase()
            .QueryValue(QStringLiteral(R"(SELECT sum(Amount) FROM "GL Postings" WHERE Account = ?)"),
                        {account})
            .ToMoney();
    }
    static void Compare() {
        Money open, net;
        clsARInvoice row;
        for (clsARInvoice& invoice : Each(row, "ByProcessed", clsARInvoice::ProcessedCopy)) {
            EXPECT_EQ(invoice.Paid(), invoice.Balance().IsZero());
            open += invoice.Balance();
            net += invoice.NetAmount();
        }
        EXPECT_EQ(Posted(Receivable), open);
        EXPECT_EQ(Posted(Cash), Sum(R"(SELECT sum(Amount) FROM "AR Receipts" WHERE Applied = 1)"));
        EXPECT_EQ(Posted(Cash) + Posted(Receivable) + Posted(Retainage), Posted(SalesTax) + Posted(Income));
        EXPECT_EQ(Sum(R"(SELECT PurchasesThisYear FROM "AR Customers")"), net);
        EXPECT_EQ(CompanyDatabase()
                      .QueryValue(QStringLiteral(
                          R"(SELECT count(*) FROM "AR Receipts" r WHERE Voided = 0 AND Amount <> )"
                          R"((SELECT coalesce(sum(Amount), 0) FROM (SELECT DISTINCT InvoiceNumber, Amount )"
                          R"(FROM "AR Payments" p WHERE p.ReceiptID = r.ReceiptID)))"))
                      .ToInt(),
                  0);
    }

    // The journal of each month is what had been posted to the control account by its end.
    static void CompareMonths() {
        for (int month = 3; month <= 6; ++month) {
            const QDate end(2010, month, QDate(2010, month, 1).daysInMonth());
            clsReport report;
            clsOpenInvoice& open = report.WorkTable<clsOpenInvoice>();
            FillARReportDetail(report.WorkTable<clsARDetail>(), open, {}, end);
            Money total;
            for (const clsOpenInvoice& invoice : Each(open)) total += invoice.Invoiced() - invoice.Settled();
            EXPECT_EQ(total, CompanyDatabase()
                                 .QueryValue(QStringLiteral(R"(SELECT sum(Amount) FROM "GL Postings" )"
                                                            R"(WHERE Account = ? AND "Posting date" <= ?)"),
                                             {Receivable, end})
                                 .ToMoney())
                << month;
        }
    }

    int Month = 3;
    EntryMonths Entries{"AR", R"(SELECT CustomerID, InvoiceNumber FROM "AR Invoices" WHERE Processed = 1)"};
    Consenting Everyone;
    std::mt19937 Random;
};

} // namespace

TEST_F(ReceivablesAgree, ToTheCentWhateverIsDone) {
    const auto voidReceipt = [](int number) { EXPECT_TRUE(ARReceiptVoids().Process({number})); };
    for (int step = 0; step < 400 && !HasFailure(); ++step) {
        SCOPED_TRACE(step);
        Month = 3 + step / 100;
        const QString number = QString::number(1 + Any(6));
        switch (Any(8)) {
        case 0:
            Delete(number);
            break;
        case 1:
            Bill(number);
            break;
        case 2:
            Receive();
            break;
        case 3:
            if (const QList<int> receipts = clsARReceipt().List(); !receipts.isEmpty())
                voidReceipt(receipts[Any(int(receipts.size()))]);
            break;
        case 4:
            FinishMonth();
            break;
        case 5:
            Process();
            break;
        default:
            Enter(number);
        }
        Compare();
    }
    Process();
    CompareMonths();
    for (int receipt : clsARReceipt().List()) voidReceipt(receipt);
    Compare();
    EXPECT_EQ(Posted(Cash), 0_usd);
    CompareMonths();
    for (int i = 0; i < 20; ++i) Receive(); // all is paid off
    EXPECT_GT(RemovePaidReceipts({2010, 6, 30}), 0);
    CompareMonths();
    Enter(QStringLiteral("1")); // its number is free again
    Process();
    Bill(QStringLiteral("1"));
    Process(3);
    CompareMonths();
    EXPECT_GT(Entries.Moved(), 0);
}
