/*
 * Does 300 random steps on the costs of one job and compares the books after each of them. Two
 * invoice edits stay open across steps, so that costs, processing, posting and receipts change
 * underneath them as they would with two users. Finish opens an edit that is closed and ends one
 * that is open; the other helpers do a complete piece of work in one step. Compare then checks
 * that cost flags, invoices, receivables and the job's total tell the same story.
 */
#include "ar/ARProcess.h"
#include "ar/ARReceipts.h"
#include "ar/InvoiceEntry.h"
#include "ar/Receivables.h"
#include "jc/JobCost.h"
#include "jc/JobEdit.h"
#include "tm/TMInvoiceEdit.h"
#include "tm/TMProcess.h"
#include <random>

namespace {

// The costs of a job, billed by two users to two customers, whatever becomes of the invoices
class TMAgree : public Receivables<JobCostBooks<CompanyTest>> {
protected:
    TMAgree() {
        SetUserInterface(&Everyone);
        AddCustomer("13");
        clsJCJob job;
        job.AddNew();
        job.Job = "300";
        EXPECT_TRUE(job.Save());
        AddCategory("100", "Framing", "300");
    }
    // Everyone is a member and is destroyed before the base class, so User has to be back in place
    // by then.
    ~TMAgree() override { SetUserInterface(&User); }

    // Gives 0 to below - 1; below must not be 0. Any(2) is a coin toss, and Any(4) == 0 comes up
    // one time in four.
    int Any(int below) { return int(Random() % unsigned(below)); }
    QDate Day(int day) const { return {2010, Month, day}; }

    void AddCost() {
        clsJCDetail cost;
        cost.AddNew();
        cost.Job = "300";
        cost.Category = "100";
        cost.Class = CostClassLetters.mid(Any(3), 1);
        cost.Vendor = "ACME";
        // The running number keeps the costs apart from one another, also after RenameCost, which
        // draws from the same counter.
        cost.Invoice = QString::number(++Costs);
        cost.InvoiceDate = Day(1 + Any(28));
        cost.Amount = Money::FromCents(1 + Any(90000));
        EXPECT_TRUE(cost.Save());
    }
    void CorrectCost() {
        clsJCDetail cost;
        // Finds the first cost at or after the drawn class. It may already stand on an invoice,
        // which then holds an older amount; SettleCosts and the check in Process are about that
        // case.
        if (!cost.Read(">=", "300", "100", CostClassLetters.mid(Any(3), 1))) return;
        cost.Amount = Money::FromCents(Any(90000));
        EXPECT_TRUE(cost.Save());
    }
    // Another number for a cost that was typed by hand.
    void RenameCost() {
        JobEdit job;
        ASSERT_TRUE(job.Open(QStringLiteral("300")));
        {
            DetailEdit details(job, QStringLiteral("100"));
            if (!details.Detail.MoveFirst()) return;
            for (int i = Any(9); i > 0; --i) details.Detail.MoveNext();
            details.Detail.Invoice = QString::number(++Costs);
            ASSERT_TRUE(details.Store(details.Detail.BookMark()));
            details.Save();
        }
        ASSERT_TRUE(job.Save());
    }

    // One of the users begins an invoice or opens one, and saves it some time later.
    void Open(TMInvoiceEdit& edit) {
        const QString customer = Any(2) ? QStringLiteral("12") : QStringLiteral("13");
        // A number from 0 to 11 may hit an invoice that is there or begin a new one. Only a new
        // one takes the job; one that is posted, or a job that can't be taken, closes the edit
        // again.
        if (!edit.Open(customer, QString::number(Any(12))) || edit.State() == TMInvoiceEdit::Posted ||
            (edit.IsNew() && !edit.TakeJob(QStringLiteral("300"))))
            return edit.Close();
        edit.SettleCosts(edit.ChangedCosts(), Any(2));
        for (int change = Any(4); change > 0; --change) {
            edit.TakeClass(Any(3), Any(3) > 0);
            if (Any(2) && edit.Line.MoveFirst()) edit.Line.Delete();
        }
        // One of eight rates gets 0 to 6.99 percent.
        edit.Rates[size_t(Any(8))].Percentage = Any(700) / 100.0;
        if (Any(3) == 0) edit.Rates[1].Description = "Sales Tax";
    }
    void Finish(TMInvoiceEdit& edit) {
        // The edit stays open after this, so its changes are saved or dropped only when a later
        // step draws the same user.
        if (!edit.IsOpen()) return Open(edit);
        if (edit.State() == TMInvoiceEdit::Deleted)
            edit.ResetCostFlags();
        else if (!edit.IsNew() && Any(4) == 0)
            edit.Delete();
        else if (edit.HasLines())
            edit.Save();
        edit.Close();
    }
    // What is billed is the amount that somebody has seen.
    void Process() {
        TMRun run;
        EXPECT_TRUE(run.Process());
        clsTMInvoice invoice;
        clsTMDetail row;
        clsJCDetail cost;
        for (const QString& number : std::as_const(run.Processed)) {
            ASSERT_TRUE(invoice.ReadByInvoice(number));
            for (const clsTMDetail& line : Each(row, "ByInvoice", invoice.Customer(), number)) {
                ASSERT_TRUE(ReadByDetailKey(cost, line.OriginalKey()));
                // OriginalAmount is what the line took over, cost.Amount what the cost says now.
                // If a cost went from 50 to 60 after the invoice took it, processing that invoice
                // would fail here.
                EXPECT_EQ(line.OriginalAmount(), cost.Amount.Text());
            }
        }
    }
    void Post() {
        ARInvoiceBatch batch;
        EXPECT_TRUE(ProcessPendingInvoices(Day(15), batch));
        EXPECT_TRUE(clsARInvoice().TransactionList().isEmpty()); // nobody could mend it there
    }
    void DeleteReceivable() {
        clsARInvoice invoice;
        if (!invoice.MoveFirst()) return;
        for (int i = Any(5); i > 0; --i) invoice.MoveNext();
        InvoiceEntry entry;
        ASSERT_TRUE(entry.Open(invoice.Customer(), invoice.Invoice()));
        entry.Delete();
    }
    void Receive() {
        for (const char* customer : {"12", "13"}) {
            QList<AROpenInvoice> invoices = OpenARInvoices(QString::fromLatin1(customer));
            clsARReceipt receipt;
            receipt.AddNew();
            receipt.Customer = customer;
            receipt.PmtType = clsARReceipt::Cash;
            for (AROpenInvoice& invoice : invoices) {
                // Each open invoice is paid in full or not at all. With balances of 50 and 30 the
                // receipt is 0, 30, 50 or 80, and one of 0 is not processed.
                invoice.Payment = Any(2) ? invoice.Balance : Money();
                receipt.Amount = receipt.Amount() + invoice.Payment;
            }
            if (receipt.Amount()) {
                EXPECT_TRUE(ARReceiptBatch(Day(20)).Process(receipt, invoices));
            }
        }
    }

    // A cost is marked as billed when it stands on a processed invoice, and stands on one at most. The job, the
    // invoices and receivables tell the same total.
    void Compare() {
        QHash<QString, int> lines;
        Money billed;
        clsTMInvoice row;
        clsTMDetail detail;
        for (const clsTMInvoice& invoice : Each(row)) {
            const bool isProcessed = invoice.Processed() == u"1";
            for (const clsTMDetail& line : Each(detail, "ByInvoice", invoice.Customer(), invoice.Invoice())) {
                EXPECT_FALSE(lines.contains(line.OriginalKey())) << line.OriginalKey().toStdString();
                // Keeps for each cost whether its invoice is processed, as 1 or 0, to be held
                // against the billed flag further down. A key that is already there means a cost
                // on two invoices.
                lines[line.OriginalKey()] = isProcessed;
            }
            clsTMMarkup markup;
            ASSERT_TRUE(markup.Read("=", invoice.Customer(), invoice.Invoice()));
            billed += markup.PreviousBilled();
            clsARInvoice receivable;
            if (!isProcessed) {
                EXPECT_EQ(markup.PreviousBilled(), Money());
                continue;
            }
            // The result of the read serves as the copy number: 1 when there is a processed copy,
            // otherwise 0. A receivable that is found under neither, such as one not posted yet or
            // deleted, leaves nothing to compare.
            const int copy = clsARInvoice().Read("=", invoice.Customer(), invoice.ReceivablesNumber(),
                                                 clsARInvoice::ProcessedCopy);
            if (!receivable.Read("=", invoice.Customer(), invoice.ReceivablesNumber(), copy)) continue;
            EXPECT_EQ(receivable.NetAmount(), markup.PreviousBilled());
            Money sum;
            for (const clsARLine& line : receivable.Lines()) sum += line.Per();
            EXPECT_EQ(sum, receivable.Amount());
        }
        clsJCDetail cost;
        for (const clsJCDetail& one : Each(cost, "PrimaryKey", "300"))
            if (const QString key = JoinDetailKey(one); lines.contains(key)) {
                EXPECT_EQ(one.Billed(), lines[key]) << key.toStdString();
            } else if (one.Billed()) {
                EXPECT_GT(Removed, 0) << key.toStdString();
            }
        clsJCJob job;
        ASSERT_TRUE(job.Read("=", "300"));
        // The sum covers the invoices that are still there, so it can match the job's total only
        // until the first removal.
        if (Removed == 0) {
            EXPECT_EQ(job.BilledFromTM(), billed);
        }
    }

    int Month = 3, Costs = 0, Removed = 0;
    Consenting Everyone;
    // Left at its default seed, it gives the same numbers in each run, so a failure can be
    // repeated.
    std::mt19937 Random;
};

} // namespace

TEST_F(TMAgree, BillsEachCostOnceWhateverIsDone) {
    TMInvoiceEdit users[2];
    // Stops at the first failure, because later steps would only build on books that already
    // disagree.
    for (int step = 0; step < 300 && !HasFailure(); ++step) {
        SCOPED_TRACE(step);
        // Moves the dates on by a month every 75 steps: steps 0 to 74 are in March, 225 to 299 in
        // June.
        Month = 3 + step / 75;
        switch (Any(10)) {
        case 0:
        case 1:
            AddCost();
            break;
        case 2:
        case 3:
        case 4:
            Finish(users[Any(2)]);
            break;
        case 5:
            Process();
            break;
        case 6:
            Post();
            break;
        case 7:
            DeleteReceivable();
            break;
        case 8:
            Any(2) ? RenameCost() : CorrectCost();
            break;
        default:
            Receive();
            // Removal starts after step 200, so that Compare runs with its strict checks for the
            // larger part of the test.
            if (step > 200) Removed += RemoveTMInvoices(QStringLiteral("1"), QStringLiteral("99"));
        }
        Compare();
    }
}
