/*
 * Tests the payables records and the rules that tie them together: invoices with their lines and
 * payments, checks, vendors and the control record. An invoice's type is part of its key, so a
 * pending and a processed copy can stand side by side, and the rows below an invoice have to move
 * or vanish with it. Some tests do arithmetic on an invoice held only in memory; others store rows
 * through the fixture's helpers and read them back.
 */
#include "ap/Payables.h"

#include "ap/APLibrary.h"

namespace {

class PayablesRecords : public PayablesTest {};

} // namespace

TEST_F(PayablesRecords, LinesAndPaymentsFollowTheirInvoice) {
    AddInvoice("ACE", "7", clsAPInvoice::Pending);
    AddLine("ACE", "7", 1, 100_usd, clsAPInvoice::Pending);
    AddPayment("ACE", "7", 1050, 40_usd, clsAPInvoice::Pending);
    AddLinePayment("ACE", "7", 1, 1050, 40_usd, clsAPInvoice::Pending);

    clsAPInvoice invoice;
    // Finds the invoice stored as "7", because leading zeros do not count in an invoice number.
    ASSERT_TRUE(invoice.Read("=", "ACE", "007", clsAPInvoice::Pending));
    invoice.InvType = clsAPInvoice::Processed;
    // The type is part of the key, so this is a move and not a plain save. The payment and the
    // line payment must then be found under the processed type, with nothing left behind that
    // Delete would miss.
    ASSERT_TRUE(invoice.SaveMoved());
    clsAPPayment payment;
    clsAPJCPayment linePayment;
    EXPECT_TRUE(payment.Read("=", "ACE", "7", 1, 1050));
    EXPECT_TRUE(linePayment.Read("=", "ACE", "7", 1, 1, 1050));
    EXPECT_EQ(linePayment.Amount(), 40_usd);

    ASSERT_TRUE(invoice.Delete());
    EXPECT_EQ(clsAPLine().RecordCount() + payment.RecordCount() + linePayment.RecordCount(), 0);
}

TEST_F(PayablesRecords, PaymentsAreReadWithinOneVendorOrByCheck) {
    for (const char* vendor : {"ACE", "BOB"}) {
        AddInvoice(vendor, "1");
        AddLine(vendor, "1", 1, 100_usd);
        for (int check : {1050, 1060}) {
            AddPayment(vendor, "1", check, 50_usd);
            AddLinePayment(vendor, "1", 1, check, 50_usd);
        }
    }
    clsAPPayment payment;
    EXPECT_FALSE(payment.Read(">="));
    // Reads by vendor stay within that vendor. After ACE's payment 1060 there is no next row,
    // although BOB's rows follow in the table, and a read without a vendor finds nothing.
    ASSERT_TRUE(payment.Read(">", "ACE", "1", 1, 1050));
    EXPECT_EQ(payment.Check(), 1060);
    EXPECT_FALSE(payment.MoveNext());
    EXPECT_FALSE(payment.Read(">", "ACE", "1", 1, 1060));
    ASSERT_TRUE(payment.Read(">=", "BOB"));
    ASSERT_TRUE(payment.MoveLast());
    EXPECT_EQ(payment.Check(), 1060);

    ASSERT_TRUE(payment.ReadByCheck(">=", 1051));
    EXPECT_EQ(payment.Vendor(), u"ACE");
    // By check number the order runs across vendors. Both have a payment by 1060, so the rest of
    // the key is needed to step from ACE's row to BOB's.
    ASSERT_TRUE(payment.ReadByCheck(">", 1060, "ACE", "1", 1));
    EXPECT_EQ(payment.Vendor(), u"BOB");

    clsAPJCPayment linePayment;
    EXPECT_FALSE(linePayment.DeleteByPayment(QStringLiteral("ACE"), QStringLiteral("1"), 0, 1050));
    EXPECT_TRUE(linePayment.DeleteByPayment(QStringLiteral("ACE"), QStringLiteral("1"), 1, 1050));
    EXPECT_EQ(linePayment.RecordCount(), 3);
}

// Insurance and discount are shared by line amount: in the first case 18.00 x 600 / 900 = 12.00.
// Retainage goes only to lines with a job, so 100.00 splits 75.00 to 25.00. Odd cents fall as if a
// running total were rounded: 0.02 over three equal lines gives 0.01, 0.00 and 0.01. In the last
// case everything is retained, so insurance and discount have no base and the line gets zero.
TEST_F(PayablesRecords, LinesShareTheInvoicesAmountsToTheCent) {
    struct Line {
        int Account;
        const char* Job;
        Money Amount, Insurance, Discount, Retainage;
    };
    struct Case {
        Money Gross, WorkersComp, GeneralLiability, Discount, Retainage;
        QList<Line> Lines;
    };
    for (const Case& c :
         {Case{1000_usd,
               18_usd,
               0_usd,
               18_usd,
               100_usd,
               {{50100, "1", 600_usd, 12_usd, 12_usd, 75_usd},
                {50100, "2", 200_usd, 4_usd, 4_usd, 25_usd},
                {50100, "", 100_usd, 2_usd, 2_usd, 0_usd}}},
          Case{300_usd,
               0.01_usd,
               0.01_usd,
               10_usd,
               0_usd,
               {{1, "", 100_usd, 0.01_usd, 3.33_usd, 0_usd},
                {1, "1", 100_usd, 0_usd, 3.34_usd, 0_usd},
                {1, "", 100_usd, 0.01_usd, 3.33_usd, 0_usd}}},
          Case{100_usd,
               0_usd,
               0_usd,
               2_usd,
               10_usd, // a line for the job only does not count
               {{0, "1", 90_usd, 0_usd, 2_usd, 10_usd}, {1, "1", 90_usd, 0_usd, 2_usd, 10_usd}}},
          Case{100_usd, 5_usd, 0_usd, 2_usd, 100_usd, {{1, "1", 50_usd, 0_usd, 0_usd, 100_usd}}}}) {
        for (int sign : {1, -1}) { // a credit memo gets the same shares negated
            const auto signedAmount = [&](Money amount) { return sign > 0 ? amount : -amount; };
            clsAPInvoice invoice;
            invoice.Gross = signedAmount(c.Gross);
            invoice.WorkersComp = signedAmount(c.WorkersComp);
            invoice.GeneralLiability = signedAmount(c.GeneralLiability);
            invoice.DiscountAmount = signedAmount(c.Discount);
            invoice.RetainageAmount = signedAmount(c.Retainage);
            // The rate is worked out from the unsigned amounts, 10 in the first case, and is the
            // same for an invoice and its credit memo.
            invoice.RetainageRate = 100 * c.Retainage.ToDouble() / c.Gross.ToDouble();
            for (const Line& expected : c.Lines) {
                clsAPLine& line = invoice.Lines.Add();
                line.Account = expected.Account;
                line.Job = expected.Job;
                line.Amount = signedAmount(expected.Amount);
            }
            invoice.AllocateLineAdjustments();
            auto line = invoice.Lines().begin();
            for (const Line& expected : c.Lines) {
                EXPECT_EQ(line->WCGLI(), signedAmount(expected.Insurance));
                EXPECT_EQ(line->DiscountAmount(), signedAmount(expected.Discount));
                EXPECT_EQ(line->RetainageAmount(), signedAmount(expected.Retainage));
                ++line;
            }
        }
    }
}

TEST_F(PayablesRecords, AnInvoiceKnowsWhatIsUnpaid) {
    clsAPInvoice invoice;
    invoice.Gross = 1100_usd;
    invoice.Adjustment = -100_usd;
    invoice.RetainageAmount = 100_usd;
    invoice.WorkersComp = 18_usd;
    invoice.DiscountAmount = 18_usd;
    // 1100.00 - 100.00 adjustment - 100.00 retainage - 18.00 insurance - 18.00 discount = 864.00.
    EXPECT_EQ(invoice.AdjustedNet(), 864_usd);
    EXPECT_EQ(invoice.NextLineNumber(), 1);
    for (int number : {4, 7}) {
        clsAPLine& line = invoice.Lines.Add();
        line.Line = short(number);
        line.Account = number == 4 ? 50100 : 0;
        line.Job = "1";
        line.Category = "100";
        line.Class = "S";
        line.Amount = 900_usd;
        line.WCGLI = 18_usd;
        line.DiscountAmount = 18_usd;
        line.PaymentAmount = 294_usd; // a third of what the discount leaves
    }
    invoice.Payments.Add().Amount = 294_usd;
    // One more than the highest number, not the number of lines plus one; the gaps before 4 and 7
    // are not filled.
    EXPECT_EQ(invoice.NextLineNumber(), 8);
    EXPECT_EQ(invoice.UnpaidBalance(), 570_usd);
    EXPECT_EQ(invoice.UnpaidLineAmount(), 588_usd);
    EXPECT_EQ(invoice.UnpaidDiscount(), 12_usd);
    clsAPLine& line = invoice.Lines().front();
    // The discount now equals the whole line, so nothing is left to measure the paid part against.
    // The result has to be zero.
    line.DiscountAmount = 900_usd;
    EXPECT_EQ(invoice.UnpaidDiscount(), 0_usd);
    line.Category = "";
    EXPECT_EQ(invoice.UnpaidLineAmount(), 0_usd);
}

TEST_F(PayablesRecords, APendingCopyIsStoredWholeBesideTheProcessedInvoice) {
    AddInvoice("ACE", "7");
    for (int line : {1, 2}) AddLine("ACE", "7", line, 50_usd);
    AddPayment("ACE", "7", 1050, 40_usd);
    AddLinePayment("ACE", "7", 2, 1050, 40_usd);

    clsAPInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "ACE", "7", clsAPInvoice::Processed));
    // Must come before SaveWhole, so that the edited rows are stored under the pending type and
    // the processed invoice keeps its 50.00 lines. The second SaveWhole also has to remove the
    // stored row of the line dropped from memory.
    invoice.MakePending("1");
    invoice.Lines().back().Amount = 60_usd;
    invoice.SaveWhole();
    invoice.Lines().pop_front();
    invoice.SaveWhole();

    clsAPInvoice stored;
    ASSERT_TRUE(stored.Read("=", "ACE", "7", clsAPInvoice::Pending));
    ASSERT_EQ(stored.Lines().size(), 1u);
    EXPECT_EQ(stored.Lines().front().Amount(), 60_usd);
    EXPECT_EQ(stored.Lines().front().Payments().front().Amount(), 40_usd);
    EXPECT_EQ(stored.Payments().size(), 1u);
    ASSERT_TRUE(stored.Read("=", "ACE", "7", clsAPInvoice::Processed));
    ASSERT_EQ(stored.Lines().size(), 2u);
    EXPECT_EQ(stored.Lines().back().Amount(), 50_usd);
    EXPECT_EQ(stored.Lines().back().Payments().size(), 1u);

    // Processing replaces the old row; the rows in memory go on under the new key.
    ASSERT_TRUE(stored.Delete());
    invoice.InvType = clsAPInvoice::Processed;
    ASSERT_TRUE(invoice.SaveMoved());
    invoice.Lines().front().PaymentAmount = 40_usd;
    // Saves the line by itself after the move. It must update its row under the processed key; had
    // it kept the pending key, the read below would fail or a second row would appear.
    ASSERT_TRUE(invoice.Lines().front().Save());
    clsAPLine line;
    ASSERT_TRUE(line.Read("=", "ACE", "7", clsAPInvoice::Processed, 2));
    EXPECT_EQ(line.PaymentAmount(), 40_usd);
    EXPECT_EQ(line.RecordCount(), 1);
}

TEST_F(PayablesRecords, UnpaidInvoicesLeaveHoldsOutAndMarkTheirVendors) {
    clsAPVendor vendor;
    clsAPInvoice invoice;
    EXPECT_FALSE(invoice.UnpaidInvoicesExist());
    AddInvoice("ACE", "1");
    AddInvoice("ACE", "1", clsAPInvoice::Pending);
    AddInvoice("ACE", "2");
    AddInvoice("BOB", "3");
    ASSERT_TRUE(invoice.Read("=", "ACE", "2", 1));
    invoice.Hold = true;
    invoice.Save();
    ASSERT_TRUE(vendor.Read("=", "BOB"));
    vendor.Hold = true;
    vendor.Save();

    const auto numbers = [](const QList<APInvoiceKey>& keys) {
        QString text;
        for (const APInvoiceKey& key : keys) text += key.Vendor + u'/' + key.Invoice.trimmed() + u' ';
        return text;
    };
    // Invoice 2 is on hold and comes in only when the third argument is true. BOB's invoice stays
    // out even then, because the vendor is on hold, yet asking for BOB by name still reports that
    // unpaid invoices exist.
    EXPECT_EQ(numbers(invoice.TransactionList()), u"ACE/1 ");
    EXPECT_EQ(numbers(invoice.UnpaidInvoices()), u"ACE/1 ");
    EXPECT_EQ(numbers(invoice.UnpaidInvoices({}, {}, true)), u"ACE/1 ACE/2 ");
    EXPECT_EQ(numbers(invoice.UnpaidInvoices(QStringLiteral("A-C"), QStringLiteral("2, 3"), true)),
              u"ACE/2 ");
    EXPECT_TRUE(invoice.UnpaidInvoicesExist(QStringLiteral("BOB")));
    ASSERT_TRUE(vendor.Read("=", "ACE"));
    EXPECT_TRUE(vendor.TransactionsPending());
    // Invoice 1 is missing because a pending copy of it exists, whereas the hold on invoice 2 does
    // not matter here. Numbers are stored right-aligned to ten characters.
    EXPECT_EQ(vendor.PayableInvoices(), QStringList{QStringLiteral("         2")});
}

TEST_F(PayablesRecords, ChecksAreNumberedListedAndAgreeWithTheirPayments) {
    clsAPCheck check;
    check.AddNew();
    EXPECT_FALSE(check.Save());
    AddCheck(100, "ACE", 50_usd);
    AddCheck(101, "", 0_usd); // voided
    AddCheck(102, "BOB", 0_usd);
    AddCheck(103, "BOB", -5_usd);
    // The plain list leaves out the voided check 101 and the zero check 102 but keeps the negative
    // 103.
    EXPECT_EQ(check.List(), QList<int>({100, 103}));
    EXPECT_EQ(check.List({}, true, true).size(), 4);
    EXPECT_EQ(check.List(QStringLiteral("bob"), false, true), QList<int>({102, 103}));
    EXPECT_EQ(check.ListUnprinted(), QList<int>{100});
    EXPECT_EQ(check.Uncleared(), QList<int>({100, 103}));
    EXPECT_EQ(check.ListThisYear(2011), QList<int>());
    // With true, the number of the voided check 101 may be used again. With false it counts as
    // taken, and the first free number is 104.
    EXPECT_EQ(FreeCheckNumber(100, true), 101);
    EXPECT_EQ(FreeCheckNumber(100, false), 104);
    EXPECT_EQ(HighestCheckNumber(), 103);

    AddInvoice("BOB", "1");
    AddInvoice("BOB", "1", clsAPInvoice::Pending);
    AddInvoice("BOB", "2");
    AddPayment("BOB", "1", 103, 30_usd);
    AddPayment("BOB", "1", 103, 99_usd, clsAPInvoice::Pending);
    AddPayment("BOB", "2", 103, 20_usd);
    // Replaces the amount of 103 with the sum of its processed payments, 30.00 + 20.00. The
    // pending 99.00 is not added, though Payments() still lists it until its invoice's Operation
    // becomes "2".
    check.VerifyCheckAmounts();
    ASSERT_TRUE(check.Read("=", 103));
    EXPECT_EQ(check.Amount(), 50_usd);
    EXPECT_EQ(check.Payments().size(), 3u);
    clsAPInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "BOB", "1", clsAPInvoice::Pending));
    invoice.Operation = "2";
    invoice.Save();
    EXPECT_EQ(check.Payments().size(), 2u);
}

TEST_F(PayablesRecords, AnOnlinePaymentOrAnotherCheckbookLeavesTheNextNumber) {
    const auto begin = [](int next) {
        ControlInfo().Update([next](clsControlInfo& fresh) { fresh.NextCheckNumber = next; });
    };
    AddCheck(1007, "ACE", 5_usd);
    // A number below the next one, such as 301, changes nothing, and one at or ahead of it moves
    // the next number past every check already written. 900001 is too far ahead of 1005 to count,
    // but is accepted when the next number is still 1.
    for (const auto& [next, number, after] : {std::tuple{1005, 301, 1005},
                                              {1005, 1005, 1006},
                                              {1005, 1006, 1008}, // 1007 was written
                                              {1005, 11005, 11006},
                                              {1005, 900001, 1005},
                                              {1, 900001, 900002}}) {
        begin(next);
        MoveNextCheckByHand(number);
        ControlInfo().Read();
        EXPECT_EQ(ControlInfo().NextCheckNumber(), after) << number;
    }
    AddCheck(900001, "ACE", 5_usd);
    EXPECT_EQ(HighestCheckNumber(), 900001);
    // With the next number back at 1005, check 900001 is no longer taken for part of the
    // checkbook, so 1007 is the highest.
    begin(1005);
    EXPECT_EQ(HighestCheckNumber(), 1007);
    clsAPCheck check;
    ASSERT_TRUE(check.Read("=", 1007));
    check.CashAccount = 10200; // of another bank
    check.Save();
    EXPECT_EQ(AvailableCheckNumber(), 1005);
    EXPECT_EQ(AvailableCheckNumber(10200), 1008);
}

TEST_F(PayablesRecords, PurchasesBelongToTheYearOfTheirChecks) {
    ControlInfo().CurrentPurchasingYear = 2010;
    ControlInfo().Save();
    int number = 100;
    clsAPVendor vendor;
    ASSERT_TRUE(vendor.Read("=", "ACE"));
    for (int year : {2008, 2009, 2010, 2011}) {
        AddCheck(++number, "ACE", Money(year - 2000), QDate(year, 3, 1));
        clsAPCheck check;
        ASSERT_TRUE(check.Read("=", number));
        // The amounts are 8, 9, 10 and 11 for 2008 to 2011. With 2010 as the current year, 2009
        // gives last year's 9.00, 2010 and the later 2011 add up to 21.00, and 2008 is dropped.
        UpdateVendorPurchases(vendor, check, check.Amount());
    }
    const auto expect = [&](Money last, Money current) {
        ASSERT_TRUE(vendor.Read("=", "ACE"));
        EXPECT_EQ(vendor.PurchasesLastYear(), last);
        EXPECT_EQ(vendor.PurchasesThisYear(), current);
    };
    expect(9_usd, 21_usd);
    EXPECT_EQ(vendor.LastActivity(), QDate(2011, 3, 1));
    vendor.PurchasesThisYear = 1_usd;
    vendor.Save();
    // Works the totals out again from the stored checks, so the 1.00 saved by hand is overwritten.
    clsAPVendor::ResetPurchases();
    expect(9_usd, 21_usd);

    EXPECT_FALSE(OfferVendorYearEnd({}));
    EXPECT_FALSE(OfferVendorYearEnd(QDate(2010, 12, 31)));
    // The offer is made once, on the first date after the purchasing year; a day later it is not
    // repeated.
    EXPECT_TRUE(OfferVendorYearEnd(QDate(2011, 1, 1)));
    EXPECT_FALSE(OfferVendorYearEnd(QDate(2011, 1, 2)));
}

TEST_F(PayablesRecords, BatchesAndQuickChecksFollowTheirDates) {
    ControlInfo().APBatchDate = QDate(2002, 3, 2);
    ControlInfo().APBatchNumber = 6;
    EXPECT_EQ(ControlInfo().BeginBatch("AP", QDate(2002, 3, 2)), u"20020302 07");
    EXPECT_TRUE(InvoiceInDateWindow(QDate(2010, 1, 1), {}));
    PayablesSettings().QuickCheckDueLimit = QDate(2010, 3, 31);
    // A missing due date passes the limit, and the discount date is ignored while it has no limit
    // of its own. The limit day itself, March 31, is still inside.
    EXPECT_TRUE(InvoiceInDateWindow({}, QDate(2010, 5, 1)));
    EXPECT_TRUE(InvoiceInDateWindow(QDate(2010, 3, 31), {}));
    EXPECT_FALSE(InvoiceInDateWindow(QDate(2010, 4, 1), {}));
}
