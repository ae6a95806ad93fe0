/*
 * Performs long random sequences of payables work and, after each step, checks that independent
 * records of the same money agree to the cent. The steps share the counters and the random source
 * at the end of the fixture, and work on the same books. Many of them may be refused by the
 * windows, which is fine, since Compare() judges the state reached and not the step.
 * CompareMonths() adds the view by month, rebuilding the open invoices at each month's end and
 * holding them against the ledger.
 */
#include "Checks.h"
#include "ap/APCheckChanges.h"
#include "ap/APInvoiceEdit.h"
#include "ap/APInvoiceRun.h"
#include "ap/APLibrary.h"
#include "ap/APPaymentEdit.h"
#include "ap/APQuickCheck.h"
#include "ap/APReportTables.h"
#include "ap/RemovePaidItems.h"
#include "ap/Retainage.h"
#include "gl/EntryMonths.h"
#include "jc/JCLibrary.h"
#include "jc/JobCost.h"
#include "jc/JobEdit.h"
#include "shared/report/clsReport.h"
#include <random>

namespace {

// Odd amounts, discounts and withholdings, as bookkeepers enter, pay, change and void them in any order
class PayablesAgree : public CheckRunBooks<JobCostTest> {
protected:
    enum { OtherCash = 10200 };

    PayablesAgree() {
        // The cast makes all elements of the list int; with the bare enumerator among them its
        // type could not be deduced.
        for (int account : {20500, 50100, int(OtherCash)})
            AddAccount(account, account == 20500 ? "C" : "D", {});
        // Gives the workers' compensation withheld an account of its own, which Compare() can hold
        // against the vendor's total.
        ControlInfo().Update([](clsControlInfo& fresh) { fresh.APWCAccount = 20500; });
        clsJCJob job;
        job.AddNew();
        job.Job = "201";
        job.Save();
        AddCategory("100", "Framing", "201");
        clsAPVendor vendor;
        vendor.Read("=", "ACE");
        vendor.DiscountRate = 2;
        vendor.RetainageRate = 10;
        vendor.WCLaborPercentage = 40;
        vendor.WCWithholdingRate = 5.5;
        // Lies between the August and September dates that Enter() may give an invoice, so a
        // corrected date can cross the expiry.
        vendor.WorkersCompCertificateExpires = QDate(2010, 9, 1);
        vendor.Save();
        // Random steps raise questions that cannot be announced one by one through User.Expect().
        SetUserInterface(&Everyone);
    }
    // Everyone is a member and dies with this fixture, so the interface must stop pointing to it
    // first.
    ~PayablesAgree() override { SetUserInterface(&User); }

    // Gives 0 to below - 1. The argument must not be zero, so callers check that a list has
    // entries before they pick from it.
    int Any(int below) { return int(Random() % unsigned(below)); }
    // Days 10 to 19 exist in every month and stay the same when FinishMonth() moves the date back
    // by whole months.
    QDate AnyDay() { return {2010, Month, 10 + Any(10)}; }

    void Enter(const QString& number) {
        APInvoiceEdit edit;
        ASSERT_TRUE(edit.Open("ACE", number));
        clsAPInvoice& invoice = edit.Invoice;
        if (edit.State() == APInvoiceEdit::New) edit.CreditMemo = Any(5) == 0;
        invoice.DiscountExpires = AnyDay();
        invoice.PayDate = QDate(2010, 12, 31);
        // Adds 10.00 to 909.99 to whatever the invoice already has, so opening an existing one
        // raises it.
        invoice.Gross = invoice.Gross() + Money::FromCents(1000 + Any(90000));
        edit.Recalculate();
        if (Any(3) == 0) { // the date is corrected
            const QDate former = invoice.InvoiceDate();
            // Days stop at 28, which is valid in any month.
            invoice.InvoiceDate = QDate(2010, 8 + Any(2), 1 + Any(28));
            edit.FollowDate(former);
        }
        if (Any(6) == 0) invoice.WorkersComp = Money::FromCents(Any(500));
        const char* const jobs[] = {"", "201", "200"};
        for (const char* job : jobs) {
            clsAPLine& line = edit.EmptyLine();
            // The last line takes what the others leave of the net, so the lines add up to it. The
            // first two get at most 4.49 each, and on an existing invoice all three come on top of
            // the lines it has.
            const Money rest = invoice.NetAmount() - edit.GeneralLedgerTotal(),
                        amount = job == jobs[2] ? rest : Money::FromCents(Any(450));
            line.Account = 50100;
            line.Job = job;
            line.Category = "100";
            line.Class = "M";
            line.Amount = amount;
            edit.StoreLine(0);
        }
        APPaymentEdit checks(edit);
        if (checks.Payments.isEmpty() && Any(2) && checks.ChangeCheck(0, ++HandWritten)) {
            // Pays either the whole invoice or only what its last line bears, which leaves a
            // partly paid one.
            checks.SetAmount(0, Any(2) ? invoice.AdjustedNet() : checks.Lines.last().Net);
            checks.Accept();
        } else if (!checks.Payments.isEmpty() && Any(2)) {
            const QList<int> written = clsAPCheck().List("ACE");
            // The payment moves to a new check or to one already written to this vendor. The test
            // for an empty list keeps Any() from being called with zero.
            const int number =
                Any(2) || written.isEmpty() ? ++HandWritten : written[Any(int(written.size()))];
            if (Any(4) == 0 && checks.MayDelete(0))
                checks.Payments.removeFirst();
            else
                checks.ChangeCheck(0, number);
            checks.Accept();
        }
        // A refusal is ignored on purpose; the books then have to be as consistent as before.
        edit.Save();
    }
    // A slip in the amount or the discount, corrected at once, or once it waits for the process
    void LookAt(const QString& number, bool savesSlip, bool isDiscount) {
        const auto stored = [&] {
            return StoredInvoice(NormalizeVendorCode("ACE"), NormalizeInvoiceCode(number));
        };
        const QList<Values> before = stored();
        APInvoiceEdit edit;
        ASSERT_TRUE(edit.Open("ACE", number));
        if (edit.State() == APInvoiceEdit::New || edit.Invoice.Lines().empty()) return;
        // Only a processed invoice can show that the waiting correction disappears again when the
        // old figures return.
        if (savesSlip && edit.State() != APInvoiceEdit::Processed) return;
        const Money gross = edit.Invoice.Gross(), discount = edit.Invoice.DiscountAmount(),
                    last = edit.Invoice.Lines().back().Amount();
        const bool isHeld = edit.Invoice.Hold();
        // Voids may have left cents that nobody can type.
        isDiscount = isDiscount && discount >= 0_usd && edit.Invoice.UnpaidBalance() >= 0_usd;
        if (isDiscount) {
            SetDiscount(edit, Money::FromCents(Any(900)));
        } else {
            edit.Invoice.Gross = gross + gross;
            edit.Recalculate();
        }
        if (savesSlip) {
            clsAPLine& line = edit.Invoice.Lines().back();
            // Moves the last line by the change in the net, so the slip balances and can be saved.
            line.Amount = last + edit.Invoice.NetAmount() - edit.GeneralLedgerTotal();
            // A slip may be refused, for example when it conflicts with payments; there is then
            // nothing to undo.
            if (!edit.Save()) return;
            ASSERT_TRUE(edit.Open("ACE", number));
            edit.Invoice.Lines().back().Amount = last;
            // Hold is put back along with the figures, because the comparison covers the stored
            // rows as a whole.
            edit.Invoice.Hold = isHeld;
        }
        edit.Invoice.Gross = gross;
        if (isDiscount) SetDiscount(edit, discount);
        edit.Recalculate();
        EXPECT_TRUE(edit.Save());
        EXPECT_EQ(stored(), before);
    }
    static void SetDiscount(APInvoiceEdit& edit, Money discount) {
        edit.Invoice.DiscountAmount = discount;
        // Marks the amount, not a rate, as what was entered, before the invoice is worked out
        // anew.
        edit.Invoice.DiscountRateEntered = false;
        edit.Recalculate();
    }
    // The vendor wants it, gives more, or what was left unpaid was one. A slip before leaves no trace.
    void CorrectDiscount(const QString& number) {
        APInvoiceEdit edit;
        ASSERT_TRUE(edit.Open("ACE", number));
        if (edit.Invoice.Payments().empty() || edit.State() == APInvoiceEdit::WaitingDeletion) return;
        const Money slip = Money::FromCents(Any(900)), unpaid = edit.Invoice.UnpaidBalance();
        // Half of the time the discount is withdrawn altogether.
        Money discount = Any(2) ? slip : Money();
        // A small remainder counts as discount: with 980.00 paid and 20.00 open, 20 * 9 = 180 is
        // below 980, so the discount grows by 20.00 and the invoice is settled.
        if (unpaid && unpaid.Times(9) < edit.Invoice.AmountPaid())
            discount = edit.Invoice.DiscountAmount() + unpaid;
        SetDiscount(edit, slip);
        // The slip is either saved and reopened or merely typed over; the result below must not
        // depend on which.
        if (Any(2) && edit.Save()) {
            ASSERT_TRUE(edit.Open("ACE", number));
        }
        SetDiscount(edit, discount);
        if (!edit.Save()) return;
        ASSERT_TRUE(edit.Open("ACE", number));
        if (edit.Invoice.UnpaidBalance().IsZero()) {
            // A settled invoice has taken its discount in full. While something is open it may
            // have taken less but not more, compared without sign because credit memos are
            // negative.
            EXPECT_EQ(edit.Invoice.DiscountTaken(), edit.Invoice.DiscountAmount()) << number.toStdString();
        } else {
            EXPECT_LE(edit.Invoice.DiscountTaken().Abs(), edit.Invoice.DiscountAmount().Abs());
        }
    }
    void PayAll() {
        APCheckFilter filter;
        filter.JobOption = APCheckFilter::PayTheseJobs;
        if (Any(2)) filter.Jobs = "200";
        APCheckRun run = RunOf({}, AnyDay());
        Money listed;
        for (const APUnpaidInvoice& invoice : filter.Invoices()) {
            run.Choices.append({invoice.Vendor, invoice.Invoice, APCheckRun::Pay});
            // Uses the run's own date, since the amount due depends on whether the discount still
            // holds on that day.
            listed += invoice.AmountOn(run.Date);
        }
        if (run.Choices.isEmpty()) return;
        // ChangeSettings() may have switched banks, so the account is read anew for each run.
        run.CashAccount = ControlInfo().APCashAccount();
        run.Jobs = filter.JobsToPay();
        if (run.Process()) {
            // What the list promised must be what the checks paid; a refused run has nothing to
            // compare.
            EXPECT_EQ(run.Cash, listed);
        }
    }
    void PayQuickly(bool withNew) {
        PayablesSettings().QuickCheckPaymentMode = APSettings::PaymentMode(Any(2));
        APQuickCheck check;
        check.ChooseNumber(0);
        check.SetDate(AnyDay());
        if (Any(4) == 0) check.Jobs = "200";
        ASSERT_TRUE(check.Open("ACE"));
        for (APQuickInvoice& invoice : check.Invoices) {
            check.TakeExpired(invoice, Any(2));
            if (Any(2))
                check.PayInFull(invoice);
            else
                check.Pay(invoice, Money::FromCents(Any(50000)));
        }
        if (withNew) {
            APQuickInvoice invoice;
            invoice.IsNew = true;
            invoice.Number = NormalizeInvoiceCode(QStringLiteral("Q%1").arg(++HandWritten));
            invoice.Unpaid = Money::FromCents(2000 + Any(50000));
            invoice.Discount = Money::FromCents(Any(900));
            // The net is at least 20.00 - 8.99 = 11.01 and the part at most 8.99, so the second
            // line, net less part, never falls below 2.02.
            const Money net = invoice.Unpaid - invoice.Discount, part = Money::FromCents(Any(900));
            ASSERT_TRUE(check.PayLines(invoice, {{1, 50100, "", "", "", part, {}, Any(2) ? part : Money()},
                                                 {2, 50100, "200", "100", "M", net - part, {}, part}}));
            check.Invoices.append(invoice);
        }
        check.Process();
    }
    void Void(int number) {
        clsAPCheck check;
        // A random number may belong to a check that cannot be voided; such a step does nothing.
        if (!check.Read("=", number) || !MayVoidCheck(number)) return;
        APCheckChanges changes;
        changes.Voids = {{number, check.Vendor(), check.CheckDate(), check.Amount()}};
        changes.PostingDate = AnyDay();
        changes.PayablesAccount = 20100;
        changes.DiscountsAccount = 70100;
        EXPECT_TRUE(changes.Process());
    }
    void CorrectDate(int number) {
        clsAPCheck check;
        if (!check.Read("=", number) || check.Vendor().isEmpty()) return;
        APCheckChanges changes;
        changes.Corrections = {{{number, check.Vendor(), check.CheckDate(), check.Amount()},
                                Any(2) ? number : ++HandWritten,
                                AnyDay(),
                                true}};
        EXPECT_TRUE(changes.Process());
    }
    // Somebody corrects a cost in its job.
    void TypeOver() {
        JobEdit job;
        ASSERT_TRUE(job.Open(QStringLiteral("200")));
        {
            DetailEdit details(job, QStringLiteral("100"));
            clsJCDetail& cost = details.Detail;
            if (!details.FirstDetail()) return;
            for (int i = Any(9); i > 0; --i) cost.MoveNext();
            // Shifts the cost by -4.50 to 4.49, or sets it to zero one time in three. Compare()
            // allows for this through the typed amounts kept with the job's details.
            cost.Amount = Any(3) ? cost.Amount() + Money::FromCents(Any(900) - 450) : Money();
            ASSERT_TRUE(details.Store(cost.BookMark()));
            details.Save();
        }
        ASSERT_TRUE(job.Save());
    }
    // The firm changes its bank, and the vendor's terms.
    void ChangeSettings() {
        ControlInfo().Update(
            [this](clsControlInfo& fresh) { fresh.APCashAccount = Any(2) ? 10100 : int(OtherCash); });
        clsAPVendor vendor;
        ASSERT_TRUE(vendor.Read("=", "ACE"));
        // Gives 3.0 to 6.9 percent, so later invoices withhold at another rate than those already
        // posted.
        vendor.WCWithholdingRate = 3 + Any(40) / 10.0;
        EXPECT_TRUE(vendor.Save());
    }
    void Process() { Process(AnyDay()); }
    void Process(const QDate& date) {
        APInvoiceRun run;
        run.Date = date;
        // The run goes through Follow() so that Entries can account for it; the month-by-month
        // test reads the result from Moved().
        Entries.Follow(date, [&] { run.Process(); });
    }
    // Somebody finishes an earlier month, and corrects or deletes what was processed since.
    void FinishMonth() {
        // Goes back over the last five invoices at most: with seven entered these are 7 to 3, with
        // three they are 3 to 1.
        for (int number = Invoices; number > 0 && number > Invoices - 5; --number) {
            APInvoiceEdit edit;
            if (Any(3))
                Enter(QString::number(number));
            else if (edit.Open("ACE", QString::number(number)) && edit.State() != APInvoiceEdit::New)
                edit.Delete();
        }
        // Goes back 0 to Month - 9 months, so never before September: in December Any(4) gives up
        // to three, in September Any(1) gives none.
        Process(AnyDay().addMonths(-Any(Month - 8)));
    }
    static Money Sum(const char* sql) {
        return CompanyDatabase().QueryValue(QString::fromLatin1(sql)).ToMoney();
    }
    void Compare() {
        Money owed;
        clsAPInvoice row;
        for (clsAPInvoice& invoice : Each(row, "ByType", clsAPInvoice::Processed)) {
            // The discount counts as owed until a payment takes it: an adjusted net of 980.00 and
            // a discount of 20.00, less a payment of 490.00 that took 10.00, leave 500.00.
            Money open = invoice.AdjustedNet() + invoice.DiscountAmount();
            for (const clsAPPayment& payment : invoice.Payments())
                open -= payment.Amount() + payment.Discount();
            EXPECT_EQ(invoice.Paid(), invoice.IsPaidOff());
            if (invoice.Paid()) {
                EXPECT_EQ(open, 0_usd);
            }
            Money retained;
            for (const clsAPLine& line : invoice.Lines())
                if (!line.RetainageReleased()) retained += line.RetainageAmount();
            EXPECT_EQ(retained, invoice.RetainageAmount()) << invoice.Invoice().toStdString();
            owed += open;
        }
        EXPECT_EQ(Posted(20100), owed);
        for (int account : {10100, int(OtherCash)})
            EXPECT_EQ(Posted(account),
                      -CompanyDatabase()
                           .QueryValue(QStringLiteral(R"(SELECT sum(Amount) )"
                                                      R"(FROM "AP Checks" WHERE "Cash account" = ?)"),
                                       {account})
                           .ToMoney())
                << account;
        const Money cash = Posted(10100) + Posted(OtherCash);
        EXPECT_GE(Sum(R"(SELECT min(Amount) FROM "AP Checks")"), 0_usd);
        clsAPVendor vendor;
        ASSERT_TRUE(vendor.Read("=", "ACE"));
        EXPECT_EQ(vendor.WCWithheldThisYear(), Posted(20500));
        // Debits equal credits: a cost of 1,000.00 with 490.00 paid and 10.00 of discount taken
        // gives 510.00 on the left, and 500.00 owed plus 10.00 on the right.
        EXPECT_EQ(Posted(50100) + cash, Posted(20100) + Posted(20500) + Posted(70100));
        EXPECT_EQ(Sum(R"(SELECT sum("Purchases this year") FROM "AP Vendors")"), -cash);
        // The payments split over lines must add up to the money paid, so no cent may be lost in
        // rounding the shares.
        EXPECT_EQ(Sum(R"(SELECT sum(Amount) FROM "AP JC Payments" WHERE Type = 1)"), -cash);
        // What invoices charged to the two jobs is their recorded cost without the amounts typed
        // over by hand.
        EXPECT_EQ(Sum(R"(SELECT sum(Amount) FROM "AP Lines" WHERE Type = 1 AND Job <> '')"),
                  Actual() + Actual("100", "201") - Sum(R"(SELECT sum("Typed amount") FROM "JC Detail")"));
    }

    // The journal of each month is what had been posted to the control account by its end.
    static void CompareMonths() {
        // Months not yet reached are compared too; they must simply show the latest balance.
        for (int month = 9; month <= 12; ++month) {
            const QDate end(2010, month, QDate(2010, month, 1).daysInMonth());
            clsReport report;
            clsOpenInvoice& open = report.WorkTable<clsOpenInvoice>();
            FillOpenAPInvoices(open, {}, end);
            Money total;
            for (const clsOpenInvoice& invoice : Each(open)) total += invoice.Invoiced() - invoice.Settled();
            EXPECT_EQ(total, CompanyDatabase()
                                 .QueryValue(QStringLiteral(R"(SELECT sum(Amount) )"
                                                            R"(FROM "GL Postings" WHERE Account = 20100 )"
                                                            R"(AND "Posting date" <= ?)"),
                                             {end})
                                 .ToMoney())
                << month;
        }
    }

    // Month is the month being worked in. Invoices is the highest number given out, so 1 to
    // Invoices have all been tried.
    int Month = 9, Invoices = 0;
    EntryMonths Entries{"AP", R"(SELECT Vendor, Invoice FROM "AP Invoices" WHERE Type = 1)"};
    Consenting Everyone;
    // Starts from its default seed, so each run repeats the same steps. A call of Any() added or
    // removed changes everything that comes after it.
    std::mt19937 Random;
    // Raised before each use, so the first number is 5001; it numbers checks and the new invoices
    // of PayQuickly() alike.
    int HandWritten = 5000;
};

} // namespace

TEST_F(PayablesAgree, ToTheCentWhateverIsDone) {
    // Stops at the first step that fails, whose number the trace shows; later steps would only
    // repeat the damage.
    for (int step = 0; step < 300 && !HasFailure(); ++step) {
        SCOPED_TRACE(step);
        // 75 steps for each month, from September (steps 0 to 74) to December (225 to 299).
        Month = 9 + step / 75;
        switch (Any(12)) {
        case 0:
        case 1:
            // About one time in three an existing invoice is opened again, otherwise the next
            // number is entered.
            Enter(QString::number(Invoices && Any(3) == 0 ? 1 + Any(Invoices) : ++Invoices));
            break;
        case 2:
            PayAll();
            break;
        case 3:
            if (const QList<int> checks = clsAPCheck().List(); !checks.isEmpty())
                Void(checks[Any(int(checks.size()))]);
            break;
        case 4:
            ProcessRetainage(Any(3) ? Retainage::Release : Retainage::Confiscate, {},
                             Any(2) ? QString() : QStringLiteral("200"));
            break;
        case 5:
            PayQuickly(Any(2));
            break;
        case 6:
            if (const QList<int> checks = clsAPCheck().List(); !checks.isEmpty())
                CorrectDate(checks[Any(int(checks.size()))]);
            break;
        case 7:
            ChangeSettings();
            break;
        case 8:
            TypeOver();
            break;
        case 9:
            if (Invoices) CorrectDiscount(QString::number(1 + Any(Invoices)));
            break;
        default:
            Process();
        }
        // Goes round invoices 1 to 20, saving the slip on odd steps and trying the discount on
        // every third. Numbers not entered yet are skipped there.
        LookAt(QString::number(1 + step % 20), step % 2, step % 3 == 0);
        Compare();
    }
    Process();
    CompareMonths();
    // The numbers are listed once, before the first void. With every check void, both banks and
    // the discounts taken must be back at zero.
    for (int check : clsAPCheck().List()) Void(check);
    Compare();
    EXPECT_EQ(Posted(10100), 0_usd);
    EXPECT_EQ(Posted(OtherCash), 0_usd);
    EXPECT_EQ(Posted(70100), 0_usd);
    Enter(QString::number(++Invoices)); // the last release may have left nothing held back
    Process();
    const RetainageToCome retainage;
    EXPECT_TRUE(retainage.IsAnyOf({}));
    // Taken before the release: the cost so far plus what is still held back is what each job must
    // show afterwards. The keys are pointers, which is enough because the map is only walked and
    // never searched by text.
    std::map<const char*, Money> costs;
    for (const char* job : {"200", "201"})
        costs[job] = Actual("100", job) + retainage.Of(FormatKey(QString::fromLatin1(job), 6),
                                                       FormatKey(QStringLiteral("100"), 6));
    ProcessRetainage(Retainage::Release, {}, {});
    // The release reaches the job's cost only when it is processed.
    Process();
    for (const auto& [job, cost] : costs) EXPECT_EQ(Actual("100", job), cost) << job;
    EXPECT_FALSE(RetainageToCome().IsAnyOf({}));
    // A single PayAll() may be limited to job 200, so it is repeated to settle the other lines as
    // well.
    for (int i = 0; i < 9; ++i) PayAll();
    EXPECT_GT(RemovePaidItems({2010, 12, 31}), 0);
    // Removing paid invoices must not change what was open at any month's end.
    CompareMonths();
}

TEST_F(PayablesAgree, MonthByMonthWhileTwoAreWorkedOn) {
    for (int step = 0; step < 80 && !HasFailure(); ++step) {
        SCOPED_TRACE(step);
        // 20 steps for each month, September to December.
        Month = 9 + step / 20;
        switch (Any(5)) {
        case 0:
        case 1:
            Enter(QString::number(++Invoices));
            break;
        case 2:
            PayAll();
            break;
        case 3:
            FinishMonth();
            break;
        default:
            Process();
        }
        Compare();
        // Compared after each step here, because FinishMonth() posts into months that were already
        // compared.
        CompareMonths();
    }
    // Guards the test itself: if no entry had ever moved between months, the comparisons above
    // would have proved nothing about it.
    EXPECT_GT(Entries.Moved(), 0);
}
