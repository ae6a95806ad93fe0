/*
 * Follows the costs of a job until a customer is billed for them, without a window. TMInvoiceEdit
 * gathers unbilled costs into a TM invoice, TMRun turns that into a pending receivable such as TM1
 * and marks the costs as billed. Later edits, deletions and corrections in job cost have to keep
 * both sides in step. The helpers of the fixture read back what must agree: the flags on the
 * costs, the amount billed on the job and the pending receivable. An expected message is announced
 * through User.Expect ahead of the call that brings it up.
 */
#include "TwoUsers.h"
#include "ap/JobPayments.h"
#include "ap/clsAPInvoice.h"
#include "ar/ARProcess.h"
#include "ar/ARReceipts.h"
#include "ar/Receivables.h"
#include "gl/GLPeriodClose.h"
#include "jc/JobCost.h"
#include "jc/JobEdit.h"
#include "tm/BillingAnalysis.h"
#include "tm/TMInvoiceEdit.h"
#include "tm/TMProcess.h"

// Job 300 with labor of 1,000.00 and material of 500.00, billed to customer 12.
class TMInvoiceTest : public Receivables<JobCostBooks<CompanyTest>> {
protected:
    TMInvoiceTest() {
        clsJCJob job;
        job.AddNew();
        job.Job = "300";
        // Index 0 is labor and 1 is material, as in TakeClass() and Rates: 1,000.00 at 10 % is
        // billed as 1,100.00, and 500.00 at 20 % as 600.00.
        job.Markup[0] = 10;
        job.Markup[1] = 20;
        EXPECT_TRUE(job.Save());
        AddCost("L", "1", 1000_usd, QDate(2010, 3, 1));
        AddCost("M", "2", 500_usd, QDate(2010, 3, 10));
    }
    static void AddCost(const char* costClass, const char* invoice, Money amount, const QDate& date) {
        clsJCDetail cost;
        cost.AddNew();
        cost.Job = "300";
        cost.Category = "100";
        cost.Class = costClass;
        cost.Vendor = "ACME";
        cost.Invoice = invoice;
        cost.InvoiceDate = date;
        cost.Amount = amount;
        EXPECT_TRUE(cost.Save());
    }
    // The costs on the invoice and those marked as billed: "L1 M2 | L1"
    static QString Costs(TMInvoiceEdit* edit = nullptr) {
        // The lines come from the editor's session, so they show changes that are not saved yet,
        // while the billed flags come from file. Trimming the whole shortens an empty side: "| L1"
        // has no lines, "|" has neither lines nor billed costs.
        QStringList lines, billed;
        if (edit) {
            clsTMDetail row(edit->Session.Data());
            for (const clsTMDetail& line : Each(row)) lines << line.Class() + line.LineInvoice().trimmed();
        }
        clsJCDetail cost;
        for (const clsJCDetail& detail : Each(cost, "PrimaryKey", "300"))
            if (detail.Billed()) billed << detail.Class() + detail.Invoice().trimmed();
        lines.sort();
        return (lines.join(u' ') + QStringLiteral(" | ") + billed.join(u' ')).trimmed();
    }
    static Money JobBilled() {
        clsJCJob job;
        EXPECT_TRUE(job.Read("=", "300"));
        return job.BilledFromTM();
    }
    // Overhead is taken on the marked-up costs, and profit on those plus overhead: 1,700.00 at 5 %
    // gives 85.00, 1,785.00 at 10 % gives 178.50, together 1,963.50. With 0 and 0 the invoice
    // comes to 1,700.00. A failed ASSERT leaves just this method, and the calling test goes on.
    void Enter(double overhead = 5, double profit = 10) {
        TMInvoiceEdit edit;
        ASSERT_TRUE(edit.Open(QStringLiteral("12"), {}));
        ASSERT_TRUE(edit.TakeJob(QStringLiteral("300")));
        edit.Rates[Markups::Overhead].Percentage = overhead;
        edit.Rates[Markups::Profit].Percentage = profit;
        ASSERT_TRUE(edit.Save());
    }
    static bool Process() {
        TMRun run;
        // Success alone is not enough: a run that has processed no invoice counts as false here.
        return run.Process() && !run.Processed.isEmpty();
    }
    static QString Billed(const char* number = "TM1") {
        clsARInvoice invoice;
        // An empty text means that no pending receivable has this number. BillsAChangedInvoiceAnew
        // uses that to see that TM1 was taken back.
        if (!invoice.Read("=", "12", number, clsARInvoice::PendingCopy)) return {};
        QStringList text{invoice.Amount().ToText(), invoice.SalesTax().ToText()};
        for (const Values& row : CompanyDatabase().Query(
                 R"(SELECT Description, Per FROM "AR InvoiceLines" WHERE InvoiceNumber = ? ORDER BY Line)",
                 {invoice.Invoice()}))
            text << row[0].ToText() + u' ' + row[1].ToMoney().ToText();
        return text.join(u'|');
    }
};

TEST_F(TMInvoiceTest, BillsEachCostOnce) {
    Enter();
    const QString waiting = QStringLiteral("Time & Material Billing: invoice 1 of 12, $1,963.50");
    EXPECT_EQ(PeriodClose::WaitingInMonth(), QStringList(waiting));
    EXPECT_TRUE(HowToReceive(QStringLiteral("12")).contains(waiting));
    ASSERT_TRUE(Process());
    EXPECT_EQ(Billed(), "$1,963.50|$0.00|Labor $1,100.00|Material $600.00|Overhead $85.00|Profit $178.50");
    EXPECT_EQ(Costs(), "| L1 M2");
    EXPECT_EQ(JobBilled(), 1963.50_usd);
    AddCost("L", "3", 100_usd, QDate(2010, 3, 12));
    TMInvoiceEdit next;
    ASSERT_TRUE(next.Open(QStringLiteral("12"), {}));
    ASSERT_TRUE(next.TakeJob(QStringLiteral("300")));
    EXPECT_EQ(next.Invoice.Invoice().trimmed(), "2");
    EXPECT_EQ(next.Rates[Markups::Profit].Percentage, 10); // as the last time
    next.TakeClass(0, false);
    EXPECT_EQ(Costs(&next), "| L1 M2");
    next.TakeClass(0, true);
    EXPECT_EQ(Costs(&next), "L3 | L1 M2");
    // L3 is dated March 12, one day past the new end, so TakeDates() drops it.
    next.Invoice.EndDate = QDate(2010, 3, 11);
    next.TakeDates();
    EXPECT_EQ(Costs(&next), "| L1 M2");
}

TEST_F(TMInvoiceTest, TellsTheTaxFromTheRest) {
    TMInvoiceEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("12"), {}));
    ASSERT_TRUE(edit.TakeJob(QStringLiteral("300")));
    // Rate 0 stays a markup although its text has the word tax, so labor shows 1,100.00. Rate 1
    // says sales tax: its 100.00 becomes the tax of the receivable, and material shows the bare
    // 500.00.
    edit.Rates[0].Description = "State tax";
    edit.Rates[1].Description = "Texas sales tax 20%";
    // The base of the overhead includes the tax: 1,700.00 at 1.111 % is 18.887, rounded to 18.89,
    // where 1,600.00 would give 17.78. The amount of 1,618.89 is the sum of the three lines
    // without the tax.
    edit.Rates[Markups::Overhead].Percentage = 1.111;
    ASSERT_TRUE(edit.Save());
    ASSERT_TRUE(Process());
    EXPECT_EQ(Billed(), "$1,618.89|$100.00|Labor $1,100.00|Material $500.00|Overhead $18.89");
}

TEST_F(TMInvoiceTest, TheAccountOfSalesTaxComesWithItsRate) {
    AddAccount(21100, "C", {});
    TMInvoiceEdit edit;
    const auto begin = [&] {
        ASSERT_TRUE(edit.Open(QStringLiteral("12"), {}));
        ASSERT_TRUE(edit.TakeJob(QStringLiteral("300")));
    };
    begin();
    edit.Rates[0].Description = "Sales Tax Brown";
    edit.Invoice.TaxAccount = 21100;
    ASSERT_TRUE(edit.Save());
    ASSERT_TRUE(Process());
    // The next invoice for the job takes over the description of the rate together with its
    // account.
    begin();
    EXPECT_EQ(edit.Rates[0].Description, "Sales Tax Brown");
    EXPECT_EQ(edit.Invoice.TaxAccount(), 21100);
    // Opened anew without TakeJob(), the same editor must drop 21100 and return to the default
    // account.
    ASSERT_TRUE(edit.Open(QStringLiteral("12"), {}));
    EXPECT_EQ(edit.Invoice.TaxAccount(), SalesTax) << "without a job";
}

// What is changed before receivables post it, or deleted there, is billed anew: not twice, and not never.
TEST_F(TMInvoiceTest, BillsAChangedInvoiceAnew) {
    Enter(0, 0);
    ASSERT_TRUE(Process());
    TMInvoiceEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("12"), QStringLiteral("1")));
    EXPECT_EQ(edit.State(), TMInvoiceEdit::Waiting);
    User.Expect("cannot be deleted.\n\nDelete invoice TM1 in Accounts Receivable.  Then open this one again");
    EXPECT_FALSE(edit.Delete());
    edit.TakeClass(1, false);
    EXPECT_EQ(Costs(&edit), "L1 | L1 M2");
    // Saving undoes the run as a whole: both flags, the job's billed amount and the pending TM1
    // go. The next run then bills the lines that are left, here labor alone.
    ASSERT_TRUE(edit.Save());
    EXPECT_EQ(Costs(), "|");
    EXPECT_EQ(JobBilled(), Money());
    EXPECT_EQ(Billed(), "");
    ASSERT_TRUE(Process());
    EXPECT_EQ(Costs(), "| L1");
    EXPECT_EQ(JobBilled(), 1100_usd);

    clsARInvoice waiting;
    ASSERT_TRUE(waiting.Read("=", "12", "TM1", clsARInvoice::PendingCopy));
    // With TM1 deleted in receivables the TM invoice turns to the state Deleted, and its cost
    // flags have to be reset before it can be billed again. The last check finds 1,100.00 and not
    // 2,200.00, so the job's amount is not counted twice.
    ASSERT_TRUE(waiting.Delete());
    ASSERT_TRUE(edit.Open(QStringLiteral("12"), QStringLiteral("1")));
    EXPECT_EQ(edit.State(), TMInvoiceEdit::Deleted);
    User.Expect("cannot be deleted.\n\nPress 'Reset Cost Flags' first.");
    EXPECT_FALSE(edit.Delete());
    User.Expect("Cost Details have been successfully reset in Job Cost.");
    ASSERT_TRUE(edit.ResetCostFlags());
    EXPECT_EQ(Costs(), "|");
    ASSERT_TRUE(Process());
    EXPECT_EQ(JobBilled(), 1100_usd);
}

TEST_F(TMInvoiceTest, WaitsForWhatReceivablesAndJobCostLack) {
    Enter();
    clsTMInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "12", "1"));
    invoice.IncomeAccount = 99999;
    ASSERT_TRUE(invoice.Save());
    User.Expect("Invoice 1: its income account 99999 takes no postings.");
    EXPECT_FALSE(Process());
    invoice.IncomeAccount = Income;
    ASSERT_TRUE(invoice.Save());

    JobEdit job; // a cost typed by hand gets another invoice number
    ASSERT_TRUE(job.Open(QStringLiteral("300")));
    {
        DetailEdit details(job, QStringLiteral("100"));
        // The order matters: M2 has to become M77 first, because L1 then takes the key that this
        // sets free. The invoice lines follow their costs through both changes. That is why
        // deleting the new M2 brings up the line of $1,000.00, which was entered for L1.
        ASSERT_TRUE(details.Detail.Read("=", "300", "100", "M", "ACME", "2"));
        details.Detail.Invoice = "77";
        ASSERT_TRUE(details.Store(details.Detail.BookMark()));
        ASSERT_TRUE(details.Detail.Read("=", "300", "100", "L", "ACME", "1"));
        details.Detail.Class = "M"; // the key that the other one had
        details.Detail.Invoice = "2";
        ASSERT_TRUE(details.Store(details.Detail.BookMark()));
        details.Save();
    }
    ASSERT_TRUE(job.Save());
    clsJCDetail cost;
    ASSERT_TRUE(cost.Read("=", "300", "100", "M", "ACME", "2"));
    ASSERT_TRUE(cost.Delete());
    User.Expect("Invoice 1: Please delete the line of $1,000.00 for category 100.  Its cost is gone");
    EXPECT_FALSE(Process());
    // The invoice has not been processed yet, so a cost with the same key and amount fills the
    // gap. After a run it would not, as
    // ACostThatWentAndCameBackStaysOffTheInvoiceThatBilledTheFormerOne shows.
    AddCost("M", "2", 1000_usd, QDate(2010, 3, 1));
    EXPECT_TRUE(Process());
    EXPECT_EQ(Costs(), "| M2 M77");
}

// Corrected in job cost after the invoice was saved: labor with its hours, material that has a price of its own.
TEST_F(TMInvoiceTest, ACostThatChangesIsBilledOnceItWasSeen) {
    const auto correct = [](const char* costClass, const char* invoice, Money amount) {
        clsJCDetail cost;
        ASSERT_TRUE(cost.Read("=", "300", "100", costClass, "ACME", invoice));
        cost.Amount = amount;
        cost.Hours = 8;
        ASSERT_TRUE(cost.Save());
    };
    // Opens invoice 1, lists its changed costs and settles them: with take the lines get the new
    // amounts and hours, without it they stay as they were. A star marks a line with a price of
    // its own, whose amount stays even when take is true.
    const auto open = [](TMInvoiceEdit& edit, bool take) {
        EXPECT_TRUE(edit.Open(QStringLiteral("12"), QStringLiteral("1")));
        QStringList texts;
        const QList<TMInvoiceEdit::ChangedCost> changed = edit.ChangedCosts();
        for (const auto& cost : changed) texts << cost.Text + QLatin1String(cost.HasOwnPrice ? "*" : "");
        edit.SettleCosts(changed, take);
        return texts.join(u'|');
    };
    Enter(0, 0); // 10 % on labor, 20 % on material
    TMInvoiceEdit edit;
    EXPECT_EQ(open(edit, true), "");
    ASSERT_TRUE(edit.Line.MoveLast() && edit.Line.Class() == u"M");
    edit.Line.Amount = 700_usd;
    ASSERT_TRUE(edit.Line.Save() && edit.Save());

    correct("L", "1", 100_usd);
    correct("M", "2", 50_usd);
    User.Expect("category 100, vendor ACME, invoice 1: $1,000.00, now $100.00");
    EXPECT_FALSE(Process());
    EXPECT_EQ(open(edit, true), "category 100, vendor ACME, invoice 1: $1,000.00, now $100.00|category 100, "
                                "vendor ACME, invoice 2: $500.00, now $50.00*");
    ASSERT_TRUE(edit.Line.MoveFirst());
    EXPECT_EQ(edit.Line.Quantity(), 8);
    // Save() succeeds although the cost has moved on since it was settled, so the run has to
    // compare once more: the line knows 100.00, the cost says 300.00.
    correct("L", "1", 300_usd); // while the window is open
    ASSERT_TRUE(edit.Save());
    User.Expect("invoice 1: $100.00, now $300.00");
    EXPECT_FALSE(Process());
    open(edit, true);
    ASSERT_TRUE(edit.Save());
    ASSERT_TRUE(Process());
    // Labor of 300.00 with 10 % is 330.00. Material keeps the 700.00 entered by hand, with 20 %
    // that is 840.00, whatever its cost has become.
    EXPECT_EQ(JobBilled(), 330_usd + 840_usd);

    correct("L", "1", 400_usd); // the difference is billed on another invoice
    // The line stays at 300.00, and the refusal is remembered: the run below does not stop at the
    // same difference again.
    EXPECT_EQ(open(edit, false), "category 100, vendor ACME, invoice 1: $300.00, now $400.00");
    ASSERT_TRUE(edit.Save());
    ASSERT_TRUE(Process());
    EXPECT_EQ(JobBilled(), 330_usd + 840_usd);

    clsTMDetail line; // of an older program
    for (clsTMDetail& each : Each(line)) {
        // Without the original amount there is nothing to compare the cost with, so the change to
        // 500.00 is not reported and does not stop the run.
        each.OriginalAmount = "";
        ASSERT_TRUE(each.Save());
    }
    correct("L", "1", 500_usd);
    EXPECT_EQ(open(edit, true), "");
    ASSERT_TRUE(edit.Save());
    EXPECT_TRUE(Process());
}

// Whoever took a cost back has told the user to credit it on another invoice. What has its key since is a new cost.
TEST_F(TMInvoiceTest, ACostThatWentAndCameBackStaysOffTheInvoiceThatBilledTheFormerOne) {
    Enter(0, 0);
    ASSERT_TRUE(Process());
    clsJCDetail cost;
    ASSERT_TRUE(cost.Read("=", "300", "100", "M", "ACME", "2") && cost.Delete());
    AddCost("M", "2", 800_usd, QDate(2010, 3, 10));
    TMInvoiceEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("12"), QStringLiteral("1")));
    // The new cost has the key of the old one but does not pass as the same: 500.00 turned into
    // 800.00 is no change to settle, and Save() treats the cost of the line as gone.
    EXPECT_TRUE(edit.ChangedCosts().isEmpty());
    User.Expect("Please delete the line of $500.00 for category 100.");
    EXPECT_FALSE(edit.Save());
    ASSERT_TRUE(edit.Line.MoveLast() && edit.Line.Class() == u"M");
    // Without a key the line is tied to no cost. It still bills 600.00 next to the 1,100.00 for
    // labor, and the new M2 stays free for another invoice.
    edit.Line.OriginalKey = ""; // typed as a new line
    ASSERT_TRUE(edit.Line.Save() && edit.Save());
    ASSERT_TRUE(Process());
    EXPECT_EQ(JobBilled(), 1700_usd);
    ASSERT_TRUE(edit.Open(QStringLiteral("12"), {}) && edit.TakeJob(QStringLiteral("300")));
    EXPECT_EQ(Costs(&edit), "M2 | L1");
}

// A vendor's bill whose category was wrong
TEST_F(TMInvoiceTest, ACostThatMovesToAnotherCategoryStaysBilled) {
    // Hands over the same bill twice, as it was and as it is now, so that ChangeJobCosts() can
    // match the two. The former one has 500.00, so another amount makes this more than a move.
    const auto correct = [](const char* from, const char* to, Money amount = 500_usd) {
        clsAPInvoice former, now;
        for (const auto& [invoice, category, charged] :
             {std::tuple{&former, from, 500_usd}, {&now, to, amount}}) {
            invoice->AddNew();
            invoice->Vendor = "ACME";
            invoice->Invoice = "2";
            clsAPLine& line = invoice->Lines.Add();
            line.Job = "300";
            line.Category = category;
            line.Class = "M";
            line.Amount = charged;
        }
        ChangeJobCosts(&former, &now, {}, {2010, 3, 15}, TMTitle, true);
    };
    Enter(0, 0);
    ASSERT_TRUE(Process());
    JobEdit job; // which somebody has open meanwhile
    ASSERT_TRUE(job.Open(QStringLiteral("300")));
    correct("100", "150");
    // Saving a job that was opened before the move must neither undo the move nor lose the billed
    // flag.
    ASSERT_TRUE(job.Save());
    EXPECT_EQ(Costs(), "| L1 M2");
    TMInvoiceEdit edit; // takes the billing back
    // Both flags go, so the line has followed the material to category 150. Had it not, M2 would
    // still be marked as billed.
    ASSERT_TRUE(edit.Open(QStringLiteral("12"), QStringLiteral("1")) && edit.Save());
    EXPECT_EQ(Costs(), "|");
    ASSERT_TRUE(Process());
    correct("150", "100");
    EXPECT_EQ(Costs(), "| L1 M2");
    // On the way 500.00 becomes 400.00, so the cost no longer passes as the one that was billed.
    // The user is told of the -500.00, and the new cost in category 150 starts unbilled.
    User.Expect("Job 300, category 100, class M: -$500.00");
    correct("100", "150", 400_usd);
    EXPECT_EQ(Costs(), "| L1");
}

TEST_F(TMInvoiceTest, TwoUsersNeverShareANumberOrACost) {
    AddCustomer("13");
    TMInvoiceEdit first, again, second;
    for (TMInvoiceEdit* edit : {&first, &again}) {
        ASSERT_TRUE(edit->Open(QStringLiteral("12"), {}));
        ASSERT_TRUE(edit->TakeJob(QStringLiteral("300")));
    }
    ASSERT_TRUE(second.Open(QStringLiteral("13"), {}));
    ASSERT_TRUE(second.TakeJob(QStringLiteral("300")));
    second.TakeClass(1, false);
    ASSERT_TRUE(first.Save());
    User.Expect("A TM invoice for customer 12 and job 300 has been entered but not processed.");
    EXPECT_FALSE(again.Save());
    User.Expect("or billed elsewhere");
    EXPECT_FALSE(second.Save());
    // The refusal holds before and after the run: at first L1 is on a waiting invoice, then it is
    // billed.
    ASSERT_TRUE(Process());
    User.Expect("or billed elsewhere");
    EXPECT_FALSE(second.Save());
    clsTMDetail row(second.Session.Data());
    for (clsTMDetail& line : Each(row)) {
        // Without keys the lines claim no cost, and what is left to settle is the number. first
        // has taken 1 meanwhile, so second gets 2, although it is for another customer.
        line.OriginalKey = "";
        ASSERT_TRUE(line.Save());
    }
    User.Expect("The invoice was saved as number 2");
    EXPECT_TRUE(second.Save());
}

TEST_F(TMInvoiceTest, TwoUsersAtOnceLoseNoInvoice) {
    // Two users save 80 invoices each for the same customer. A count of 160 shows that no invoice
    // has replaced another under the same number.
    AtOnce([] {
        for (int i = 0; i < 80; ++i) {
            TMInvoiceEdit edit;
            ASSERT_TRUE(edit.Open(QStringLiteral("12"), {}));
            edit.Line.AddNew();
            edit.Line.Customer = edit.Invoice.Customer;
            edit.Line.Invoice = edit.Invoice.Invoice;
            edit.Line.Save();
            ASSERT_TRUE(edit.Save());
        }
    });
    EXPECT_EQ(clsTMInvoice().RecordCount(), 160);
}

TEST_F(TMInvoiceTest, GoesWithItsPaidReceivable) {
    Enter();
    EXPECT_EQ(RemoveTMInvoices(QStringLiteral("1"), QStringLiteral("99999999")), 0); // was never billed
    ASSERT_TRUE(Process());
    ARInvoiceBatch batch;
    ASSERT_TRUE(ProcessPendingInvoices(QDate(2010, 3, 31), batch));
    EXPECT_EQ(RemoveTMInvoices(QStringLiteral("1"), QStringLiteral("99999999")), 0);
    clsARInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "12", "TM1", clsARInvoice::ProcessedCopy));
    clsARReceipt receipt;
    ASSERT_TRUE(receipt.Read("=", Pay(invoice, invoice.Amount())));
    receipt.CheckDate = receipt.DepositDate = QDate(2010, 3, 31);
    ASSERT_TRUE(receipt.Save());
    invoice.Paid = true;
    ASSERT_TRUE(invoice.Save());
    EXPECT_EQ(RemovePaidReceipts(QDate(2010, 4, 30)), 0); // it would be billed again
    EXPECT_EQ(RemoveTMInvoices(QStringLiteral("1"), QStringLiteral("99999999")), 1);
    // No count can be negative, so a sum of 0 shows that receivable, receipt and TM lines are all
    // gone.
    EXPECT_EQ(clsARInvoice().RecordCount() + clsARReceipt().RecordCount() + clsTMDetail().RecordCount(), 0);
    clsJCJob job;
    ASSERT_TRUE(job.Read("=", "300"));
    EXPECT_EQ(job.RemovedInvoices(), 1963.50_usd); // the job stays billed
}

TEST_F(TMInvoiceTest, AnalysesWhatIsBilled) {
    AddCost("L", "9", 70_usd, QDate(2009, 12, 31));
    clsJCDetail cost;
    ASSERT_TRUE(cost.Read("=", "300", "100", "L", "ACME", "1"));
    cost.Billed = true;
    ASSERT_TRUE(cost.Save());
    Database work(Database::InMemory());
    LayoutSet layout;
    layout.Add<clsTMAnalysis>();
    layout.CreateTables(work);
    clsTMAnalysis sums(work);
    ASSERT_TRUE(AnalyseBilling(sums, {}, QDate(2010, 3, 5), QDate(2010, 3, 31)));
    ASSERT_TRUE(sums.Read("=", "300", 0));
    // L1 of March 1 is billed but lies before March 5, so its 1,000.00 counts in the years and not
    // in the period. L9 of 2009 is the reverse case: unbilled, but outside the years.
    EXPECT_EQ(sums.BilledInPeriod(), Money());
    EXPECT_EQ(sums.BilledInYears(), 1000_usd);
    EXPECT_EQ(sums.Unbilled(), 70_usd);
    EXPECT_EQ(sums.UnbilledInYears(), Money());
    ASSERT_TRUE(sums.Read("=", "300", 1));
    EXPECT_EQ(sums.UnbilledInPeriod(), 500_usd);
}

TEST_F(TMInvoiceTest, AnOldInvoiceLeavesTheCompanysAccounts) {
    Enter();
    ControlInfo().ARCashAccount = Income; // the firm's new bank
    ASSERT_TRUE(ControlInfo().Save());
    TMInvoiceEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("12"), QStringLiteral("1")));
    ASSERT_TRUE(edit.Save());
    // Reads the record from file again. The value in memory would pass even if Save() had stored
    // the invoice's former account.
    ControlInfo().Read();
    EXPECT_EQ(ControlInfo().ARCashAccount(), Income);
}
