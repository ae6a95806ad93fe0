/*
 * Drives the entry of payables invoices through APInvoiceEdit on the test books and compares what
 * it stores. A test opens an invoice, types amounts, adds lines and payments, saves, and reads the
 * record back as pending or processed. Process turns the pending invoice into the processed one in
 * between, so that tests can see how a change of a processed invoice is held apart in a pending
 * copy. Messages that a step is to raise are named with User.Expect before that step, with the
 * answer to give.
 */
#include "ap/APInvoiceEdit.h"

#include "ap/APPaymentEdit.h"
#include "ap/Payables.h"
#include "gl/GLBooks.h"
#include "gl/InvoiceMonths.h"
#include "jc/JobCost.h"
#include "pr/Payroll.h"
#include "shared/clsLock.h"

namespace {

// Vendor ACE is a subcontractor: 10 % retainage, 2 % discount, 5 % compensation on 40 % labor. Account 50100
// takes postings; job 200 has category 100.
class InvoiceEntry : public PayablesBooks<JobCostBooks<GLTest>> {
protected:
    // ACE is changed in a function of its own because an ASSERT returns from where it stands,
    // which a constructor doesn't permit. No certificate dates are set here, so nothing is
    // withheld for them until a test gives one.
    InvoiceEntry() {
        AddAccount(50100, "D", {});
        ChangeVendor([](clsAPVendor& vendor) {
            vendor.Type = "S";
            vendor.RetainageRate = 10;
            vendor.DiscountRate = 2;
            vendor.WCLaborPercentage = 40;
            vendor.WCWithholdingRate = 5;
            vendor.GLIWithholdingRate = 1;
        });
    }
    static void ChangeVendor(const std::function<void(clsAPVendor&)>& change) {
        clsAPVendor vendor;
        ASSERT_TRUE(vendor.Read("=", "ACE"));
        change(vendor);
        ASSERT_TRUE(vendor.Save());
    }
    // A number that isn't on file starts a new invoice; one that is comes back with its lines and
    // payments.
    void Open(const char* number = "123") {
        ASSERT_TRUE(Edit.Open(QStringLiteral("ACE"), QString::fromLatin1(number)));
    }
    // Invoice 123 of 1,000.00 as it is typed, with lines on jobs or, without one, the account alone.
    void Enter(Money gross = 1000_usd) {
        // May be called again for an invoice on file, which keeps its lines. With ACE's rates
        // 1,000.00 leaves a net of 900.00 after retainage, and that is what the lines must add up
        // to.
        Open();
        Edit.Invoice.DiscountExpires = Day;
        Edit.Invoice.PayDate = Day;
        Edit.Invoice.Gross = gross;
        Edit.Recalculate();
    }
    // Returns the number of the line, by which Line and RemoveLine find it. The 0 given to
    // StoreLine stands for a new line.
    qint64 AddLine(Money amount, int account = 50100, const char* job = "200") {
        clsAPLine& line = Edit.EmptyLine();
        line.Account = account;
        line.Job = job;
        line.Category = "100";
        line.Class = "S";
        line.Amount = amount;
        return Edit.StoreLine(0);
    }
    // What the payments window leaves behind.
    void Pay(int check, Money amount, Money discount = {}) {
        // A payment is kept twice, for the invoice and for the line that it pays, and the two must
        // agree. All of it goes to the first line here, so a line must exist before.
        clsAPPayment& payment = Edit.Invoice.Payments.Add();
        payment.Check = check;
        payment.CheckDate = Day;
        payment.Amount = amount;
        payment.Discount = discount;
        clsAPLine& line = Edit.Invoice.Lines().front();
        clsAPJCPayment& part = line.Payments.Add();
        part.Check = check;
        part.Amount = amount;
        part.Discount = discount;
        // The line's sum holds the cash alone, without the discount.
        line.PaymentAmount = line.PaymentAmount() + amount;
    }
    // Stores what Enter began, without retainage and withholding.
    void SavePaid(int check, Money amount) {
        // With both rates at zero the net equals the gross, so one line of 100.00 balances and a
        // payment of 100.00 closes the invoice.
        Enter(100_usd);
        Edit.Invoice.RetainageRate = 0;
        Edit.Invoice.DiscountRate = 0;
        Edit.Recalculate();
        AddLine(100_usd);
        Pay(check, amount);
        ASSERT_TRUE(Edit.Save());
    }
    // As the invoice process does it.
    static void Process() {
        clsAPInvoice invoice;
        // Read before the older version is deleted, so that a missing pending invoice stops the
        // test with nothing lost.
        ASSERT_TRUE(invoice.Read("=", "ACE", "123", clsAPInvoice::Pending));
        // Vendor, number and type identify an invoice, so the old version must be gone before this
        // one takes over its type.
        clsAPInvoice().Delete("ACE", "123", clsAPInvoice::Processed);
        invoice.InvType = clsAPInvoice::Processed;
        ASSERT_TRUE(invoice.SaveMoved());
    }
    static clsAPCheck& Check(int number) {
        // Kept in a static, so a returned reference is good only until the next call replaces the
        // check.
        static std::unique_ptr<clsAPCheck> check;
        check = std::make_unique<clsAPCheck>();
        EXPECT_TRUE(check->Read("=", number)) << number;
        return *check;
    }

    // A new invoice gets this date from Open too, as the message about the due date shows.
    const QDate Day{2010, 9, 15};
    APInvoiceEdit Edit;
};

} // namespace

// The net is 1,000.00 less 10 %, or 900.00. Labor is 40 % of it, and 5 % on that makes 18.00; the
// discount of 2 % makes 18.00 as well. 1,000.00 - 100.00 - 18.00 - 18.00 leaves 864.00.
TEST_F(InvoiceEntry, AmountsFollowWhatWasEntered) {
    // A certificate that ends on the day of the invoice counts as expired.
    ChangeVendor([](clsAPVendor& vendor) { vendor.WorkersCompCertificateExpires = QDate(2010, 9, 15); });
    Enter();
    clsAPInvoice& invoice = Edit.Invoice;
    EXPECT_EQ(invoice.RetainageAmount(), 100_usd);
    EXPECT_EQ(invoice.WorkersComp(), 18_usd);
    EXPECT_EQ(invoice.GeneralLiability(), 0_usd); // no certificate is on file
    EXPECT_EQ(invoice.DiscountAmount(), 18_usd);
    EXPECT_EQ(invoice.AdjustedNet(), 864_usd);

    // The adjustment counts before the rate is applied: 10 % of 950.00.
    invoice.Adjustment = -50_usd;
    Edit.Recalculate();
    EXPECT_EQ(invoice.RetainageAmount(), 95_usd);
    // With the rate marked as not entered the amount leads and the rate is worked out from it: 100
    // / 950 is 10.53 %, and 10 / 850 is 1.18 %. The typed minus sign is dropped, as the invoice
    // itself is positive.
    invoice.RetainageAmount = -100_usd;
    invoice.RetainageRateEntered = false;
    invoice.DiscountAmount = 10_usd;
    invoice.DiscountRateEntered = false;
    Edit.Recalculate();
    EXPECT_EQ(invoice.RetainageAmount(), 100_usd);
    EXPECT_DOUBLE_EQ(invoice.RetainageRate(), 10.53);
    EXPECT_DOUBLE_EQ(invoice.DiscountRate(), 1.18);

    invoice.WorkersComp = 5_usd; // typed: stays until the net changes
    Edit.Recalculate();
    EXPECT_EQ(invoice.WorkersComp(), 5_usd);
    // An invoice of nothing must get a rate of 0 and not a division by zero.
    invoice.Gross = 0_usd;
    invoice.Adjustment = 0_usd;
    Edit.Recalculate();
    EXPECT_DOUBLE_EQ(invoice.RetainageRate(), 0);
}

TEST_F(InvoiceEntry, WarnsOfCertificates) {
    Open();
    // These are the edges: a certificate has expired on its last day already, and the notice
    // begins 45 days ahead.
    const struct {
        int Days;
        const char* Warning;
    } cases[] = {{0, "Worker's Comp certificate has expired."},
                 {1, "Worker's Comp certificate expires tomorrow."},
                 {45, "Worker's Comp certificate expires in 45 days."},
                 {46, ""}};
    for (const auto& each : cases) {
        Edit.Vendor.WorkersCompCertificateExpires = Day.addDays(each.Days);
        EXPECT_EQ(Edit.WorkersCompWarning(), QString::fromLatin1(each.Warning));
    }
    EXPECT_EQ(Edit.GeneralLiabilityWarning(), u"General Liability certificate is missing.");
    Edit.Vendor.GLIWithholdingRate = 0; // nobody asks this vendor for one
    EXPECT_EQ(Edit.GeneralLiabilityWarning(), u"");

    // Withheld while there was no valid one
    Edit.Vendor.GeneralLiabInsuranceExpires = Day.addYears(1);
    Edit.Invoice.GeneralLiability = 612_usd;
    EXPECT_EQ(Edit.GeneralLiabilityWarning(),
              u"General Liability certificate is valid, but $612.00 is withheld.");
    // The same 612.00 is still withheld, but on an invoice that was processed it stands and raises
    // no warning.
    Edit.Invoice.Operation = "1"; // processed before
    EXPECT_EQ(Edit.GeneralLiabilityWarning(), u"");
}

TEST_F(InvoiceEntry, ANewInvoiceIsStoredForTheProcessAndKeepsItsAmounts) {
    Enter();
    // Recalculate found 0.00, as no certificate is on file, so this amount shows whether what was
    // typed survives the save.
    Edit.Invoice.WorkersComp = 5_usd;
    AddLine(600_usd);
    // What is still missing from the lines: the net of 900.00 less the 600.00 entered.
    EXPECT_EQ(Edit.DefaultAmount({{}, {}, {}, 50100, {}}), 300_usd);
    AddLine(300_usd, 50100, "");
    // No leaves the entry open and points to the lines. The next save asks again, and Yes lets it
    // through.
    User.Expect(QStringLiteral("The Job Cost Total ($600.00) does not equal the Net amount ($900.00)"),
                AnswerNo);
    EXPECT_FALSE(Edit.Save());
    EXPECT_EQ(Edit.Place, APInvoiceEdit::Lines);
    User.Expect(QStringLiteral("Continue?"), AnswerYes);
    ASSERT_TRUE(Edit.Save());
    // A finished save must also give up the lock of the entry.
    EXPECT_EQ(clsLock().RecordCount(), 0);

    clsAPInvoice stored;
    ASSERT_TRUE(stored.Read("=", "ACE", "123", clsAPInvoice::Pending));
    EXPECT_EQ(stored.Operation(), u"0");
    EXPECT_EQ(stored.EnteredBy(), u"ANN");
    ASSERT_EQ(stored.Lines().size(), 2u);
    EXPECT_EQ(stored.Lines().front().RetainageAmount(), 100_usd); // the one line with a job and an account
    EXPECT_EQ(stored.Lines().back().Category(), u"");

    // From now on a fresh calculation would withhold 18.00. The net is still the stored 900.00,
    // though, so the typed 5.00 has to stay.
    ChangeVendor([](clsAPVendor& vendor) { vendor.WorkersCompCertificateExpires = QDate(2010, 1, 1); });
    // Leading zeros don't make it a different invoice.
    Open("00123");
    EXPECT_EQ(Edit.State(), APInvoiceEdit::Waiting);
    Edit.Recalculate();
    EXPECT_EQ(Edit.Invoice.WorkersComp(), 5_usd);
    EXPECT_TRUE(Edit.RemoveLine(2));
    Edit.Line(1)->Amount = 900_usd;
    ASSERT_TRUE(Edit.Save());
    // The save replaces the stored lines, so the removed one must leave no record behind.
    EXPECT_EQ(clsAPLine().RecordCount(), 1);
}

// One entry is made wrong in one place after another and partly put right in between, so each
// refusal depends on the steps before it. Place must name the spot that the message is about.
TEST_F(InvoiceEntry, RefusesWhatDoesNotAddUp) {
    Enter();
    clsAPInvoice& invoice = Edit.Invoice;
    const auto refuses = [&](const char* message, APInvoiceEdit::Places place) {
        User.Expect(QString::fromLatin1(message));
        EXPECT_FALSE(Edit.Save()) << message;
        EXPECT_EQ(Edit.Place, place) << message;
    };
    refuses("Every invoice must have at least one line item.", APInvoiceEdit::Lines);
    invoice.PayDate = Day.addDays(-1);
    refuses("The due date (09/14/2010) must not be earlier than the invoice date (09/15/2010).",
            APInvoiceEdit::DueDate);
    invoice.PayDate = QDate();
    refuses("You must fill in a due date.", APInvoiceEdit::DueDate);
    invoice.PayDate = Day;
    // 10.00 short of the net of 900.00.
    const qint64 line = AddLine(890_usd);
    refuses("The General Ledger Total ($890.00) does not equal the Net amount ($900.00).",
            APInvoiceEdit::Lines);
    Edit.Line(line)->Amount = 900_usd;
    // A line on such an account doesn't count toward the ledger total, hence $0.00 and not
    // $900.00.
    Edit.Line(line)->Account = 40000; // takes no postings
    refuses("The General Ledger Total ($0.00)", APInvoiceEdit::Lines);
    Edit.Line(line)->Account = 50100;
    // Without a job no line can carry the retainage of 100.00. The question about the totals comes
    // first, and a Yes to it doesn't get past this refusal.
    Edit.Line(line)->Job = "";
    Edit.StoreLine(line);
    User.Expect(QStringLiteral("Continue?"), AnswerYes);
    refuses("Retainage is charged to lines that have both", APInvoiceEdit::Lines);
    Edit.Line(line)->Job = "200";
    Edit.Line(line)->Class = "S";
    // Nothing is withheld, so 1,000.00 - 100.00 - 18.00 leaves 882.00 to pay, and 900.00 is 18.00
    // too much.
    Pay(1050, 900_usd);
    refuses("The unpaid balance (-$18.00) must not be negative.", APInvoiceEdit::ApplyPayments);
    // A refused save must leave neither an invoice nor a reserved check number.
    EXPECT_EQ(clsAPInvoice().RecordCount(), 0);
    EXPECT_EQ(clsAPCheck().RecordCount(), 0);
}

TEST_F(InvoiceEntry, AnExpiredCertificateWithoutWithholdingOffersAHold) {
    ChangeVendor([this](clsAPVendor& vendor) {
        vendor.WorkersCompCertificateExpires = vendor.GeneralLiabInsuranceExpires = Day;
    });
    Enter();
    // Enter has withheld for both expired certificates. Setting both amounts to zero is what
    // brings up the question, and Yes puts the stored invoice on hold.
    Edit.Invoice.GeneralLiability = 0_usd;
    Edit.Invoice.WorkersComp = 0_usd;
    AddLine(900_usd);
    User.Expect(QStringLiteral("general liability insurance certificate has expired and"), AnswerYes);
    ASSERT_TRUE(Edit.Save());
    Open();
    EXPECT_TRUE(Edit.Invoice.Hold());
}

TEST_F(InvoiceEntry, AnInvoiceIsPaidWhenItsDiscountIsTakenToo) {
    // 882.00 is the net of 900.00 less the discount of 18.00. In the first pass the discount is
    // not taken and stays open, so the invoice isn't paid; in the second 882.00 + 18.00 covers it.
    for (Money taken : {0_usd, 18_usd}) {
        Enter();
        // The second pass opens what the first one saved, so the line is there already, and the
        // old payment has to go before the new one is added.
        if (Edit.Invoice.Lines().empty()) AddLine(900_usd);
        Edit.Invoice.Payments().clear();
        Edit.Invoice.Lines().front().Payments().clear();
        Pay(1050, 882_usd, taken);
        ASSERT_TRUE(Edit.Save());
        clsAPInvoice stored;
        ASSERT_TRUE(stored.Read("=", "ACE", "123", clsAPInvoice::Pending));
        EXPECT_EQ(stored.Paid(), !taken.IsZero());
    }
}

TEST_F(InvoiceEntry, WhatFallsDueOnAPaidInvoiceIsNotOnHold) {
    const auto isHeld = [] {
        clsAPInvoice invoice;
        EXPECT_TRUE(invoice.Read("=", "ACE", "123", clsAPInvoice::Pending));
        return invoice.Hold();
    };
    SavePaid(1001, 100_usd);
    Open();
    // The hold is stored with the full payment and stays with the invoice when it is processed.
    Edit.Invoice.Hold = true;
    ASSERT_TRUE(Edit.Save());
    Process();
    Open();
    EXPECT_EQ(Edit.StateWarning(), u"This invoice is paid.  For a different one, enter a new number.");
    // The entry shows a paid invoice without its hold. A save that leaves it paid must still keep
    // the stored hold.
    EXPECT_FALSE(Edit.Invoice.Hold());
    Edit.Invoice.Description = "Nothing more is due";
    ASSERT_TRUE(Edit.Save());
    EXPECT_TRUE(isHeld()) << "should the check be voided";
    Open();
    // Now 50.00 more falls due, and the old hold must not stop it. Only a hold that is set
    // afterwards counts for the rest.
    Edit.Invoice.Gross = 150_usd;
    Edit.Recalculate();
    AddLine(50_usd);
    ASSERT_TRUE(Edit.Save());
    EXPECT_FALSE(isHeld());
    Open();
    Edit.Invoice.Hold = true; // the rest, by the user
    ASSERT_TRUE(Edit.Save());
    EXPECT_TRUE(isHeld());
    Open();
    // All is back to what the entry showed of the processed invoice, so the save drops the pending
    // copy instead of storing a change that changes nothing.
    Edit.Invoice.Hold = false;
    Edit.Invoice.Description = "";
    Edit.Invoice.Gross = 100_usd;
    Edit.Recalculate();
    EXPECT_TRUE(Edit.RemoveLine(2));
    ASSERT_TRUE(Edit.Save());
    EXPECT_TRUE(clsAPInvoice().TransactionList().isEmpty()) << "as it was processed";
}

TEST_F(InvoiceEntry, ChecksLines) {
    Enter();
    // The fields of a line are job, category, class, account and amount, in this order. The 0
    // stands for a new line; another number is the line to be replaced.
    const auto check = [&](APLineEntry line, const char* message = "") {
        if (*message) User.Expect(QString::fromLatin1(message));
        return Edit.CheckLine(line, 0);
    };
    const QString job = QStringLiteral("200"), category = QStringLiteral("100"), type = QStringLiteral("S");
    // A job without account and amount passes for a row not yet filled in, so no message comes.
    EXPECT_EQ(check({job, {}, {}, 0, {}}), APInvoiceEdit::EmptyRow);
    EXPECT_EQ(check({{}, {}, {}, 0, 5_usd}, "You must enter GL and/or JC"), APInvoiceEdit::RefusedLine);
    EXPECT_EQ(check({{}, {}, {}, 50100, {}}, "without an amount"), APInvoiceEdit::RefusedLine);
    // A job needs a category and a class, here the class is missing. With all three the account
    // may be left out, as the next check shows.
    EXPECT_EQ(check({job, category, {}, 50100, 5_usd}, "Incomplete Job"), APInvoiceEdit::RefusedLine);
    EXPECT_EQ(check({job, category, type, 0, 5_usd}), APInvoiceEdit::GoodLine);
    EXPECT_EQ(Edit.DefaultClass({job, category, {}, 0, {}}), u"S");

    // A paid line can be changed, but not to less than was paid on it: 5.00 is below 10.00. It
    // can't be removed either.
    AddLine(40_usd);
    Pay(1050, 10_usd);
    User.Expect(QStringLiteral("cannot be less than the amount paid, $10.00."));
    EXPECT_EQ(Edit.CheckLine({job, category, type, 0, 5_usd}, 1), APInvoiceEdit::RefusedLine);
    User.Expect(QStringLiteral("You can't delete a line that has been paid."));
    EXPECT_FALSE(Edit.RemoveLine(1));

    ControlInfo().JCBudgetCheck = true;
    clsJCCategory budget;
    ASSERT_TRUE(budget.Read("=", job, category));
    // 950.00 + 60.00 exceeds 1,000.00, while 950.00 + 50.00 meets it exactly and is allowed. The
    // 40.00 of the line already in this entry doesn't count against a new one.
    budget.Budget = 1000_usd;
    budget.Actual = 950_usd;
    ASSERT_TRUE(budget.Save());
    EXPECT_TRUE(Edit.IsOverBudget({job, category, type, 0, 60_usd}, 0));
    EXPECT_FALSE(Edit.IsOverBudget({job, category, type, 0, 50_usd}, 0));
    EXPECT_FALSE(Edit.IsOverBudget({job, category, type, 0, 60_usd}, 1)); // it was 40.00
    // With the 40.00 in another category the whole 60.00 is new to this one, which makes 1,010.00.
    Edit.Invoice.Lines().front().Category = "300"; // what it was there leaves this one as it is
    EXPECT_TRUE(Edit.IsOverBudget({job, category, type, 0, 60_usd}, 1));
    Edit.CreditMemo = true; // lowers the costs
    EXPECT_FALSE(Edit.IsOverBudget({job, category, type, 0, 60_usd}, 0));
}

TEST_F(InvoiceEntry, ACreditMemoIsStoredNegatedAndShownPositive) {
    Enter();
    Edit.CreditMemo = true;
    AddLine(900_usd);
    // Half of what is due: 882.00 / 2 in cash and 18.00 / 2 of the discount.
    Pay(1050, 441_usd, 9_usd);
    // Nothing else is on check 1050, so the credit alone would take it below zero.
    User.Expect("would change the amount of check 1050 to -$441.00.");
    EXPECT_FALSE(Edit.Save());
    // The 441.00 of invoice 9 brings the check to exactly 0.00, which is allowed. Pending invoices
    // count here too.
    AddInvoice("ACE", "9", clsAPInvoice::Pending); // waits for the same check
    AddPayment("ACE", "9", 1050, 441_usd, clsAPInvoice::Pending);
    ASSERT_TRUE(Edit.Save());
    // Collects amounts from the invoice, its payment, its line and the payment of that line, so
    // that a sign not turned at one of these levels shows up.
    const auto amounts = [](clsAPInvoice& invoice) {
        clsAPLine& line = invoice.Lines().front();
        return QList<Money>{invoice.Gross(),
                            invoice.RetainageAmount(),
                            invoice.DiscountAmount(),
                            invoice.Payments().front().Amount(),
                            invoice.Payments().front().Discount(),
                            line.Amount(),
                            line.RetainageAmount(),
                            line.DiscountAmount(),
                            line.PaymentAmount(),
                            line.Payments().front().Amount(),
                            line.Payments().front().Discount()};
    };
    const QList<Money> shown{1000_usd, 100_usd, 18_usd,  441_usd, 9_usd, 900_usd,
                             100_usd,  18_usd,  441_usd, 441_usd, 9_usd};
    QList<Money> negated;
    for (Money amount : shown) negated << -amount;
    clsAPInvoice stored;
    ASSERT_TRUE(stored.Read("=", "ACE", "123", clsAPInvoice::Pending));
    EXPECT_EQ(amounts(stored), negated);
    // Rates keep their sign: -100.00 of -1,000.00 is still 10 %.
    EXPECT_DOUBLE_EQ(stored.RetainageRate(), 10);
    // The flag comes back with the stored invoice, and the amounts are turned to positive again,
    // so saving and opening must cancel out.
    Open();
    EXPECT_TRUE(Edit.CreditMemo);
    EXPECT_EQ(amounts(Edit.Invoice), shown);
}

// A save writes a record for the check numbers that it pays by, so that they are taken. A number
// that no payment uses any longer gets an empty vendor and is free again.
TEST_F(InvoiceEntry, ChecksAreReservedAtTheSaveAndFreedWithTheEntry) {
    ControlInfo().Update([](clsControlInfo& information) { information.NextCheckNumber = 1040; });
    AddCheck(1030, "", 0_usd); // a voided number
    AddCheck(1031, "BOB", 70_usd);
    // 1050 lies beyond the next number of 1040, which therefore moves on to 1051.
    SavePaid(1050, 40_usd);
    ASSERT_TRUE(ControlInfo().Read());
    EXPECT_EQ(ControlInfo().NextCheckNumber(), 1051);
    EXPECT_EQ(Check(1050).Vendor(), u"ACE");

    // The number stands in the invoice's payment and in the line's share of it, so both have to
    // change together.
    const auto payBy = [this](int check) {
        Edit.Invoice.Payments().back().Check = Edit.Invoice.Lines().front().Payments().back().Check = check;
        return Edit.Save();
    };
    Open();
    Pay(1031, 10_usd);
    // Payroll draws on the same numbers. Its 1033 is known only from the time card header, yet it
    // must be refused like BOB's 1031 among the payables checks.
    AddEmployee("1", "H", 25_usd);
    clsPRTimeCardHeader payroll; // writes a check meanwhile
    payroll.AddNew();
    payroll.Employee = "1";
    payroll.Process = 2;
    payroll.Check = 1033;
    ASSERT_TRUE(payroll.Save());
    for (const int written : {1031, 1033}) {
        User.Expect(QStringLiteral("Check %1 has already been written.").arg(written));
        EXPECT_FALSE(payBy(written));
    }
    // 1030 has a record but no vendor, so the number may be taken.
    ASSERT_TRUE(payBy(1030));
    EXPECT_EQ(Check(1030).Vendor(), u"ACE");
    EXPECT_EQ(Check(1030).CheckDate(), Day);

    Open(); // paid by another check after all
    // After reading, 1030 comes before 1050, so the first payment is the one that moves to 1032.
    Edit.Invoice.Payments().front().Check = 1032;
    Edit.Invoice.Lines().front().Payments().front().Check = 1032;
    ASSERT_TRUE(Edit.Save());
    EXPECT_EQ(Check(1030).Vendor(), u"");
    EXPECT_EQ(Check(1032).Vendor(), u"ACE");

    // Invoice 9 shares check 1050 but not 1032, so the deletion below may free only 1032.
    AddInvoice("ACE", "9", clsAPInvoice::Pending);
    AddPayment("ACE", "9", 1050, 5_usd, clsAPInvoice::Pending);
    Open();
    User.Expect(QStringLiteral("Delete this transaction?"), AnswerYes);
    ASSERT_TRUE(Edit.Delete());
    EXPECT_EQ(Check(1032).Vendor(), u"");
    EXPECT_EQ(Check(1050).Vendor(), u"ACE"); // invoice 9 needs it
    EXPECT_EQ(clsAPInvoice().RecordCount(), 1);
}

TEST_F(InvoiceEntry, AProcessedInvoiceIsChangedAndDeletedThroughACopy) {
    // A payment of 0.00 leaves the invoice unpaid, which it must be to be deleted further down.
    SavePaid(1050, 0_usd);
    Process();
    Open();
    EXPECT_EQ(Edit.State(), APInvoiceEdit::Processed);
    Edit.Invoice.Description = "Lumber";
    ASSERT_TRUE(Edit.Save());
    clsAPInvoice stored;
    // The change waits in a pending copy with Operation 1, and until that is processed the
    // processed invoice keeps its empty description.
    ASSERT_TRUE(stored.Read("=", "ACE", "123", clsAPInvoice::Processed));
    EXPECT_EQ(stored.Description(), u"");
    EXPECT_EQ(stored.Lines().size(), 1u);
    ASSERT_TRUE(stored.Read("=", "ACE", "123", clsAPInvoice::Pending));
    EXPECT_EQ(stored.Operation(), u"1");
    Process();

    Open();
    // The pending deletion is made from the stored invoice, so it holds 100.00 and not the 5.00
    // that was typed but not saved.
    Edit.Invoice.Gross = 5_usd; // not what is deleted
    User.Expect(QStringLiteral("Delete this invoice?"), AnswerYes);
    ASSERT_TRUE(Edit.Delete());
    ASSERT_TRUE(stored.Read("=", "ACE", "123", clsAPInvoice::Pending));
    EXPECT_EQ(stored.Operation(), u"2");
    EXPECT_EQ(stored.Gross(), 100_usd);
    EXPECT_EQ(stored.Lines().size(), 1u);
    // Deleting an invoice that waits for its deletion takes the request back: the pending copy
    // goes and the processed invoice stays.
    Open();
    EXPECT_EQ(Edit.State(), APInvoiceEdit::WaitingDeletion);
    User.Expect(QStringLiteral("Cancel the Delete of this invoice?"), AnswerYes);
    ASSERT_TRUE(Edit.Delete());
    EXPECT_FALSE(stored.Read("=", "ACE", "123", clsAPInvoice::Pending));
    EXPECT_TRUE(stored.Read("=", "ACE", "123", clsAPInvoice::Processed));

    Open();
    User.Expect(QStringLiteral("Delete this invoice?"), AnswerYes);
    ASSERT_TRUE(Edit.Delete());
    // An entry saved over a waiting deletion takes its place, so what gets processed is the
    // invoice with the new description.
    Open(); // to type it anew
    Edit.Invoice.Description = "Nails";
    ASSERT_TRUE(Edit.Save());
    Process();
    ASSERT_TRUE(stored.Read("=", "ACE", "123", clsAPInvoice::Processed));
    EXPECT_EQ(stored.Description(), u"Nails");
}

TEST_F(InvoiceEntry, DeletingWhatWasNeverSavedLeavesNothingToProcess) {
    Enter();
    // The question comes even without a record. No deletion may be left waiting, since there is
    // nothing on file that it could remove.
    User.Expect(QStringLiteral("Delete this invoice?"), AnswerYes);
    ASSERT_TRUE(Edit.Delete());
    EXPECT_EQ(clsAPInvoice().RecordCount(), 0);
    Open(); // to type it anew
    EXPECT_EQ(Edit.State(), APInvoiceEdit::New);
}

TEST_F(InvoiceEntry, ChecksDoNotBecomeNegative) {
    SavePaid(1050, 40_usd);
    Process();
    clsAPCheck& check = Check(1050);
    check.Amount = 40_usd;
    ASSERT_TRUE(check.Save());
    Open();
    User.Expect(QStringLiteral("You may not delete a paid invoice."));
    EXPECT_FALSE(Edit.Delete());

    Open("124");
    Edit.CreditMemo = true;
    Edit.Invoice.DiscountExpires = Edit.Invoice.PayDate = Day;
    Edit.Invoice.Gross = 100_usd;
    Edit.Invoice.RetainageRate = Edit.Invoice.DiscountRate = 0;
    Edit.Recalculate();
    AddLine(100_usd);
    // The check stands at 40.00, so a credit of 80.00 would bring it to -40.00. Another 40.00 from
    // invoice 9 makes it 0.00, which passes.
    Pay(1050, 80_usd);
    User.Expect(QStringLiteral("would change the amount of check 1050 to -$40.00."));
    EXPECT_FALSE(Edit.Save());
    const auto payOther = [] {
        AddInvoice("ACE", "9");
        AddPayment("ACE", "9", 1050, 40_usd);
    };
    payOther();
    // The missing class brings up a question, and invoice 9 disappears while it is open. The
    // check's amount must therefore be worked out after the answer; the 0.00 from before would let
    // the save through.
    Edit.Invoice.Lines().front().Class = QString();
    User.Expect(QStringLiteral("Continue?"), AnswerYes, [] { // and a colleague removes the other invoice
        EXPECT_TRUE(clsAPInvoice().Delete("ACE", "9", clsAPInvoice::Processed));
    });
    User.Expect(QStringLiteral("would change the amount of check 1050 to -$40.00."));
    EXPECT_FALSE(Edit.Save());
    // With invoice 9 back and nobody interfering, the same entry is saved.
    payOther();
    User.Expect(QStringLiteral("Continue?"), AnswerYes);
    EXPECT_TRUE(Edit.Save());
}

TEST_F(InvoiceEntry, AsksBeforeItChangesWhatAClearedCheckPays) {
    SavePaid(1001, 100_usd);
    clsAPCheck check;
    ASSERT_TRUE(check.Read("=", 1001));
    check.Amount = 100_usd;
    check.Cleared = true;
    ASSERT_TRUE(check.Save());
    Open();
    APPaymentEdit checks(Edit);
    EXPECT_TRUE(checks.Accept()); // as it was
    // The payment and its part for the first line change together, so that they still agree.
    checks.Payments[0].Amount = checks.Payments[0].Parts[0] = 60_usd;
    // After No the invoice must still show 100.00 as paid. The change stays in the window, so the
    // next Accept asks again.
    for (const int answer : {AnswerNo, AnswerYes}) {
        User.Expect(QStringLiteral("The bank has cleared check 1001 for $100.00."), answer);
        EXPECT_EQ(checks.Accept(), answer == AnswerYes);
        EXPECT_EQ(Edit.Invoice.AmountPaid(), answer == AnswerYes ? 60_usd : 100_usd);
    }
}

TEST_F(InvoiceEntry, WhatOthersDidMeanwhileIsNotUndone) {
    SavePaid(1050, 0_usd);
    Process();
    Open();
    // Added after Open, so the entry still holds the invoice without this payment.
    AddPayment("ACE", "123", 1060, 100_usd); // the check run
    // Both steps must notice that the stored invoice is no longer the one that was opened, and
    // leave the entry open. Delete asks its own question before it finds out.
    for (const auto& step : {&APInvoiceEdit::Save, &APInvoiceEdit::Delete}) {
        if (step == &APInvoiceEdit::Delete) User.Expect(QStringLiteral("Delete this invoice?"), AnswerYes);
        User.Expect(QStringLiteral("Nothing was saved."));
        EXPECT_FALSE((Edit.*step)());
        EXPECT_TRUE(Edit.IsOpen());
    }
    // Still the processed invoice alone, without a pending copy.
    EXPECT_EQ(clsAPInvoice().RecordCount(), 1);
}

TEST_F(InvoiceEntry, WhatAProcessedInvoiceWithheldStays) {
    ChangeVendor([](clsAPVendor& vendor) { vendor.WorkersCompCertificateExpires = QDate(2010, 9, 15); });
    Enter();
    AddLine(900_usd);
    ASSERT_TRUE(Edit.Save());
    Process();
    // 18.00 was withheld on a net of 900.00. Added net is charged at today's rate: 1,010.00 leaves
    // 909.00, and 9.00 x 40 % x 9 % adds 0.32. At a rate of 0 the 100.00 of dropped retainage adds
    // nothing. Less net lowers the amount in proportion: 450.00 of 900.00 leaves 9.00.
    const struct {
        double Rate; // by now
        Money Gross;
        double Retainage;
        Money Withheld;
    } cases[] = {{0, 1000_usd, 0, 18_usd},
                 {9, 1010_usd, 10, 18.32_usd},
                 {9, 500_usd, 10, 9_usd},
                 {9, 1000_usd, 10, 18_usd}};
    for (const auto& each : cases) {
        ChangeVendor([&](clsAPVendor& vendor) { vendor.WCWithholdingRate = each.Rate; });
        Open();
        // The amounts are recalculated with the slip first, to show that the result starts from
        // what was stored and not from the previous attempt.
        Edit.Invoice.Gross = 5000_usd; // a slip
        Edit.Recalculate();
        Edit.Invoice.Gross = each.Gross;
        Edit.Invoice.RetainageRate = each.Retainage;
        Edit.Recalculate();
        EXPECT_EQ(Edit.Invoice.WorkersComp(), each.Withheld);
    }
    // On this date nothing would be withheld from a new invoice, but the 18.00 already processed
    // must stay.
    Edit.Invoice.InvoiceDate = QDate(2010, 8, 1); // when the certificate held
    Edit.FollowDate(Day);
    EXPECT_EQ(Edit.Invoice.WorkersComp(), 18_usd);
}

TEST_F(InvoiceEntry, AMistakenAmountOfAPaidInvoiceIsCorrectedToTheCent) {
    ChangeVendor([this](clsAPVendor& vendor) {
        // This rate applies to the whole net, not to a share for labor: 3.348 % of 1,041.00 is
        // 34.85, which leaves the 1,006.15 paid below.
        vendor.GLIWithholdingRate = 3.348;
        vendor.GeneralLiabInsuranceExpires = Day;
        vendor.RetainageRate = vendor.DiscountRate = 0;
    });
    Enter(1041_usd);
    AddLine(1041_usd);
    Pay(501, 1006.15_usd);
    ASSERT_TRUE(Edit.Save());
    // At an unchanged rate the amount must come from the whole net: 3.348 % of 1,401.00 is 46.91,
    // while 34.85 plus 3.348 % of the added 360.00 would give 46.90. On the way back, 46.91 x
    // 1,041 / 1,401 would give 34.86, a cent too much.
    for (const auto& [gross, withheld] : {std::pair(1401_usd, 46.91_usd), {1041_usd, 34.85_usd}}) {
        Process();
        Open();
        Edit.Invoice.Gross = gross;
        Edit.Recalculate();
        EXPECT_EQ(Edit.Invoice.GeneralLiability(), withheld);
        Edit.Invoice.Lines().front().Amount = gross;
        ASSERT_TRUE(Edit.Save());
    }
}

TEST_F(InvoiceEntry, ANewInvoiceThatWasPaidAndRemovedIsAskedAboutOnce) {
    // Begins the invoice or opens the stored one. Its single line always takes on the net, so the
    // totals agree and no other question gets in the way.
    const auto save = [this](Money gross, double retainageRate = 0) {
        Enter(gross);
        Edit.Invoice.RetainageRate = retainageRate;
        Edit.Recalculate();
        if (Edit.Invoice.Lines().empty()) AddLine({});
        Edit.Invoice.Lines().front().Amount = Edit.Invoice.NetAmount();
        return Edit.Save();
    };
    // Leaves the trace of an invoice 123 over 100.00 that is itself no longer on file.
    NoteInvoicePosting("AP", NormalizeVendorCode("ACE"), NormalizeInvoiceCode("123"), Day, 100_usd, 100_usd);
    User.Expect("Enter it anyway?", AnswerNo);
    EXPECT_FALSE(save(100_usd));
    EXPECT_TRUE(clsAPInvoice().TransactionList().isEmpty());
    // Another amount isn't taken for the same invoice, so no question comes.
    EXPECT_TRUE(save(90_usd));
    // The gross is back at 100.00, and this must be asked although the net is the same as at the
    // last save.
    User.Expect("Enter it anyway?", AnswerYes);
    EXPECT_TRUE(save(100_usd, 10)); // again 90.00 to pay
    EXPECT_TRUE(save(100_usd));     // is known by now
    Process();
    EXPECT_TRUE(save(90_usd) && save(100_usd)); // a change of the invoice on file
}

TEST_F(InvoiceEntry, CentsThatVoidsHaveLeftKeepNobodyFromAChange) {
    clsAPInvoice paid;
    paid.AddNew();
    paid.Vendor = "ACE";
    paid.Invoice = "123";
    paid.InvType = clsAPInvoice::Processed;
    paid.InvoiceDate = paid.DiscountExpires = paid.PayDate = Day;
    paid.Gross = 100_usd;
    // 100.00 less a discount of -0.02 is 100.02, just what check 1001 paid, so the invoice as a
    // whole is even. Its lines are not: 60.04 was paid on 60.00 and 39.98 on 40.00.
    paid.DiscountAmount = -0.02_usd;
    paid.Paid = true;
    for (const auto& [amount, part] : {std::pair(60_usd, 60.04_usd), {40_usd, 39.98_usd}}) {
        clsAPLine& line = paid.Lines.Add();
        // Counted after Add, so the lines get the numbers 1 and 2.
        line.Line = short(paid.Lines().size());
        line.Account = 50100;
        line.Job = "200";
        line.Category = "100";
        line.Class = "S";
        line.Amount = amount;
        line.Payments.Add().Check = 1001;
        line.Payments().back().Amount = part;
    }
    paid.Payments.Add().Check = 1001;
    paid.Payments().back().Amount = 100.02_usd;
    paid.SaveWhole();
    Open();
    Edit.Invoice.Description = "Framing";
    Edit.Recalculate();
    EXPECT_TRUE(Edit.Save());
}
