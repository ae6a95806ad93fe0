/*
 * Checks what APCheckChanges does to books in which checks have been written: voids, new numbers
 * and new dates. A test bills a vendor, lets a check run pay, takes the checks with Listed as a
 * list would show them, and hands them to Process as Voids or Corrections. Then it looks at
 * invoices, job payments, postings, purchases and the next check number. Process compares the
 * listed values with the stored check, so Listed has to come after the changes that it shouldn't
 * object to.
 */
#include "Checks.h"
#include "ap/APCheckChanges.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCPayment.h"
#include "pr/clsPRTimeCardHeader.h"

namespace {

class CheckChanges : public CheckRunBooks<> {
protected:
    // A check of 980.00 with the discount taken
    static void WriteCheck() {
        // 600.00 on job 200 and 400.00 without a job, less the discount of 20.00. In fresh books
        // the check gets number 1001.
        Bill("ACE", "1", {{600_usd, "200"}, {400_usd}}, 20_usd);
        EXPECT_TRUE(RunOf({{"ACE", "1", APCheckRun::Pay}}).Process());
    }
    static APCheckChanges::Check Listed(int number) {
        clsAPCheck check;
        EXPECT_TRUE(check.Read("=", number));
        return {number, check.Vendor(), check.CheckDate(), check.Amount()};
    }
    static APCheckChanges VoidOf(const QList<int>& numbers) {
        APCheckChanges changes;
        for (int number : numbers) changes.Voids.append(Listed(number));
        // The check run posts to these same accounts, so a void must bring them back to where they
        // were.
        changes.PostingDate = QDate(2010, 9, 20);
        changes.CashAccount = 10100;
        changes.PayablesAccount = 20100;
        changes.DiscountsAccount = 70100;
        return changes;
    }
    // Payroll's check of the same number, on the same job
    static void AddPayrollCost(int number) {
        // Number, job and category are those of ACE's payment; class, vendor and invoice differ. A
        // search by the number alone would catch this one too.
        clsJCPayment payment;
        payment.AddNew();
        payment.Job = "200";
        payment.Category = "100";
        payment.Class = "L";
        payment.Vendor = "EMP";
        payment.Invoice = "1";
        payment.Check = number;
        payment.Amount = 50_usd;
        EXPECT_TRUE(payment.Save());
    }
};

} // namespace

TEST_F(CheckChanges, AVoidTakesBackAllThatTheCheckDid) {
    WriteCheck();
    AddPayrollCost(1001);
    ASSERT_EQ(Posted(10100), -980_usd);
    clsAPVendor vendor;
    // Without its vendor on file the check may not be voided. The vendor is then entered anew, and
    // its purchases are added up again to 980.00.
    ASSERT_TRUE(vendor.Delete("ACE"));
    User.Expect("Vendor ACE is no longer on file.");
    EXPECT_FALSE(MayVoidCheck(1001));
    vendor.AddNew();
    vendor.Vendor = "ACE";
    ASSERT_TRUE(vendor.Save());
    clsAPVendor::ResetPurchases(vendor.Vendor());
    ASSERT_TRUE(vendor.Read("=", "ACE"));
    EXPECT_EQ(vendor.PurchasesThisYear(), 980_usd);
    APCheckChanges changes = VoidOf({1001});
    ASSERT_TRUE(changes.Process());
    // One each for cash, payables and discounts: 980.00 and 20.00 against 1,000.00.
    EXPECT_EQ(changes.Postings, 3);
    for (int account : {10100, 20100, 70100}) EXPECT_EQ(Posted(account), 0_usd) << account;
    clsAPInvoice& invoice = Stored("ACE", "1");
    EXPECT_FALSE(invoice.Paid());
    EXPECT_EQ(invoice.UnpaidBalance(), 980_usd);
    EXPECT_EQ(invoice.UnpaidDiscount(), 20_usd);
    for (const clsAPLine& line : invoice.Lines()) EXPECT_EQ(line.PaymentAmount(), 0_usd);
    EXPECT_EQ(clsAPPayment().RecordCount() + clsAPJCPayment().RecordCount(), 0);
    EXPECT_EQ(clsJCPayment().RecordCount(), 1); // payroll's
    ASSERT_TRUE(vendor.Read("=", "ACE"));
    EXPECT_EQ(vendor.PurchasesThisYear(), 0_usd);
    // The record stays, with vendor and amount emptied. It keeps the date of the check and doesn't
    // take the posting date of the void.
    const APCheckChanges::Check voided = Listed(1001);
    EXPECT_EQ(voided.Vendor, u"");
    EXPECT_EQ(voided.Date, QDate(2010, 9, 15));
    EXPECT_EQ(voided.Amount, 0_usd);
    EXPECT_EQ(ControlInfo().SysDate(), QDate(2010, 9, 20));
    EXPECT_EQ(ControlInfo().APBatchNumber(), 2);

    // Voiding the number once more succeeds but posts nothing, so the money doesn't come back
    // twice.
    APCheckChanges again = VoidOf({1001});
    ASSERT_TRUE(again.Process());
    EXPECT_EQ(again.Postings, 0);
}

TEST_F(CheckChanges, ANumberBegunAnewLeavesTheOldChecksJobPayments) {
    // Left over from an earlier check 1001, for an invoice that the new check doesn't pay.
    clsJCPayment payment; // its invoice was removed with the paid items
    payment.AddNew();
    payment.Job = "200";
    payment.Category = "100";
    payment.Class = "M";
    payment.Vendor = "ACE";
    payment.Invoice = "OLD";
    payment.Check = 1001;
    payment.Amount = 70_usd;
    payment.ReadOnly = true;
    ASSERT_TRUE(payment.Save());
    WriteCheck();
    ASSERT_EQ(payment.RecordCount(), 2);
    APCheckChanges changes;
    changes.Corrections = {{Listed(1001), 1005, QDate(2010, 9, 15), true}};
    ASSERT_TRUE(changes.Process());
    // Only the payment of invoice 1 moves. Had OLD moved to 1005 as well, the void that follows
    // would have removed it.
    EXPECT_EQ(changes.JobPayments, 1);
    ASSERT_TRUE(VoidOf({1005}).Process());
    EXPECT_TRUE(payment.Read("=", "200", "100", "M", "ACE", "OLD", 1001));
    EXPECT_EQ(payment.RecordCount(), 1);
}

TEST_F(CheckChanges, AVoidReachesAnInvoiceWhoseLinesAddUpToNothing) {
    Bill("ACE", "1", {{50_usd}});
    // This invoice adds 100.00 - 100.00 to the check, so it can't be recognized by the money it
    // contributes. Invoice 1 gives the check its 50.00.
    Bill("ACE", "2", {{100_usd, "200"}, {-100_usd, "300"}});
    ASSERT_TRUE(RunOf({{"ACE", "1", APCheckRun::Pay}, {"ACE", "2", APCheckRun::Pay}}).Process());
    EXPECT_TRUE(Stored("ACE", "2").Paid());
    ASSERT_TRUE(VoidOf({1001}).Process());
    clsAPInvoice& invoice = Stored("ACE", "2");
    EXPECT_FALSE(invoice.Paid());
    EXPECT_EQ(invoice.Lines().front().PaymentAmount(), 0_usd);
}

TEST_F(CheckChanges, AVoidBringsBackTheDiscountThatItsCheckLost) {
    // Paid by one check for job 200 and one for job 300, of which the late ones take no discount
    const QDate late(2010, 10, 15), inTime(2010, 9, 15);
    // The discount of 200.00 is 2 % of 10,000.00: 120.00 for the 6,000.00 of job 200 and 80.00 for
    // the 4,000.00 of job 300. Voided holds positions in Checks, in the order in which the voids
    // are made, which must not change the result.
    const struct {
        QList<QDate> Checks;
        QList<int> Voided;
        Money Discount; // that a check in time takes of what is open again
    } cases[] = {
        {{late, late}, {0}, 120_usd},      {{late, late}, {1}, 80_usd},      {{late}, {0}, 200_usd},
        {{late, late}, {0, 1}, 200_usd},   {{inTime, late}, {0}, 120_usd},   {{inTime, late}, {1}, 80_usd},
        {{inTime, late}, {1, 0}, 200_usd}, {{late, inTime}, {1, 0}, 200_usd}};
    int number = 0;
    for (const auto& c : cases) {
        const QByteArray invoice = QByteArray::number(++number);
        SCOPED_TRACE(invoice.constData());
        Bill("ACE", invoice.constData(), {{6000_usd, "200"}, {4000_usd, "300"}}, 200_usd);
        QList<int> checks;
        for (const QDate& date : c.Checks) {
            APCheckRun run = RunOf({{"ACE", QString::fromLatin1(invoice), APCheckRun::Pay}}, date);
            run.Jobs = checks.isEmpty() ? QStringLiteral("200") : QStringLiteral("300");
            ASSERT_TRUE(run.Process());
            // The list ends with the highest number, that of the check just written.
            checks << clsAPCheck().List().last();
        }
        for (int at : c.Voided) ASSERT_TRUE(VoidOf({checks[at]}).Process());
        APCheckRun again = RunOf({{"ACE", QString::fromLatin1(invoice), APCheckRun::Pay}});
        ASSERT_TRUE(again.Process());
        EXPECT_EQ(again.Discounts, c.Discount);
        // At 2 % the cash is 98 %, or 49 times the discount: 120.00 x 49 is 5,880.00, which is
        // 6,000.00 less 120.00.
        EXPECT_EQ(again.Cash, c.Discount.Times(49));
        EXPECT_TRUE(Stored("ACE", invoice.constData()).Paid());
    }
}

TEST_F(CheckChanges, PurchasesChangeInTheYearOfTheCheck) {
    const auto purchases = [] {
        clsAPVendor vendor;
        EXPECT_TRUE(vendor.Read("=", "ACE"));
        return QStringLiteral("%1 %2").arg(vendor.PurchasesLastYear().ToText(),
                                           vendor.PurchasesThisYear().ToText());
    };
    clsAPVendor vendor;
    ASSERT_TRUE(vendor.Read("=", "ACE"));
    vendor.PurchasesLastYear = 100_usd;
    vendor.PurchasesThisYear = 100_usd;
    vendor.LastActivity = QDate(2010, 9, 1);
    vendor.Save();
    // Each check has the year of its date as its number.
    for (int year : {2008, 2009, 2010, 2011}) AddCheck(year, "ACE", 1_usd, QDate(year, 12, 31));
    // The present year is 2010. A check of 2008 is in neither sum, one of 2009 lowers last year's,
    // and one of 2011 counts with this year's.
    ASSERT_TRUE(VoidOf({2008}).Process());
    EXPECT_EQ(purchases(), u"$100.00 $100.00");
    ASSERT_TRUE(VoidOf({2009}).Process());
    EXPECT_EQ(purchases(), u"$99.00 $100.00");
    ASSERT_TRUE(VoidOf({2011}).Process());
    EXPECT_EQ(purchases(), u"$99.00 $99.00");
    APCheckChanges changes; // the check counts for the year of its new date
    // The 1.00 passes from one year to the other: 99.00 + 1.00 for last year and 99.00 - 1.00 for
    // this one.
    changes.Corrections = {{Listed(2010), 2010, QDate(2009, 12, 31), false}};
    ASSERT_TRUE(changes.Process());
    EXPECT_EQ(purchases(), u"$100.00 $98.00");
    // A void or a correction doesn't count as activity, so the date set above stays.
    ASSERT_TRUE(vendor.Read("=", "ACE"));
    EXPECT_EQ(vendor.LastActivity(), QDate(2010, 9, 1));
}

TEST_F(CheckChanges, ANewNumberReachesAllThatTheCheckPaid) {
    WriteCheck();
    AddPayrollCost(1001);
    AddCheck(1002, "BOB", 5_usd);
    APCheckChanges changes;
    // The number is taken by BOB's check, so 1001 keeps its own. The new date is stored all the
    // same, and Process still succeeds.
    changes.Corrections = {{Listed(1001), 1002, QDate(2010, 9, 16), true}};
    User.Expect("You tried to change check number 1001 to 1002, but 1002 already exists.");
    ASSERT_TRUE(changes.Process());
    EXPECT_EQ(Listed(1001).Date, QDate(2010, 9, 16)); // the rest is done
    EXPECT_EQ(changes.JobPayments, 0);

    changes.Corrections = {{Listed(1001), 1500, QDate(2010, 9, 16), true}};
    ASSERT_TRUE(changes.Process());
    EXPECT_EQ(changes.JobPayments, 1);
    EXPECT_FALSE(clsAPCheck().CheckExists(1001));
    clsJCPayment cost;
    // The payables check 1001 is gone, yet the cost from payroll must keep that number.
    EXPECT_TRUE(cost.ReadByCheck("=", 1001)) << "payroll's";
    ASSERT_TRUE(cost.ReadByCheck("=", 1500));
    EXPECT_TRUE(cost.ToPrint());
    for (clsAPLine& line : Stored("ACE", "1").Lines()) EXPECT_EQ(line.Payments().front().Check(), 1500);
    EXPECT_EQ(Stored("ACE", "1").Payments().front().CheckDate(), QDate(2010, 9, 16));
    // The void finds the invoice under 1500, so the new number has reached the records that a void
    // works from.
    ASSERT_TRUE(VoidOf({1500}).Process());
    EXPECT_EQ(Stored("ACE", "1").UnpaidBalance(), 980_usd);
    EXPECT_EQ(Posted(10100), 0_usd);
}

TEST_F(CheckChanges, AfterASpoiledFormAllNumbersMoveByOne) {
    for (const int number : {1001, 1002, 1003}) AddCheck(number, "ACE", Money(double(number)));
    ControlInfo().Update([](clsControlInfo& fresh) { fresh.NextCheckNumber = 1004; });
    // First up, then down. Apart from one at the end of the row, each new number is still held by
    // another check of the same batch, so the moves have to be judged together and not one by one
    // against what is stored.
    for (const int by : {1, -1}) {
        APCheckChanges changes;
        for (const int number : clsAPCheck().List())
            changes.Corrections.append({Listed(number), number + by, Listed(number).Date, true});
        ASSERT_TRUE(changes.Process());
        const int first = by > 0 ? 1002 : 1001;
        EXPECT_EQ(clsAPCheck().List(), (QList<int>{first, first + 1, first + 2}));
        // The amounts were made from the first numbers, so 1,001.00 on the first check shows that
        // the checks kept their order.
        EXPECT_EQ(Listed(first).Amount, 1001_usd);
        ControlInfo().Read();
        // 1005 after the move up, and 1004 again after the move down.
        EXPECT_EQ(ControlInfo().NextCheckNumber(), first + 3);
    }
}

TEST_F(CheckChanges, AMistypedNumberMovesTheNextOneOnlyUntilItIsCorrected) {
    AddAccount(10200, "D", 0_usd);
    const auto add = [](int number, int account) {
        AddCheck(number, "ACE", 5_usd);
        clsAPCheck check;
        ASSERT_TRUE(check.Read("=", number));
        check.CashAccount = account;
        EXPECT_TRUE(check.Save());
    };
    for (const int number : {1013, 1015, 1016}) add(number, 10100);
    add(1014, 10200); // of the same forms
    for (const int number : {5001, 5002}) add(number, 10200);
    ControlInfo().Update([](clsControlInfo& fresh) { fresh.NextCheckNumber = 1017; });
    // Each step works on what the one before it left, so their order matters. Next is one past the
    // last number of the series: 1107 gives 1108, and 1017 gives 1018. When 1017 goes to 900001,
    // the last one left is 1015, since 1016 was given up in the first step, and so 1016 is next.
    const struct {
        QList<std::pair<int, int>> Numbers; // corrected together
        int Next;
    } steps[] = {{{{1016, 1107}}, 1108},
                 {{{1107, 1017}}, 1018},   // the form that it was printed on
                 {{{1017, 10160}}, 10161}, // past the other bank's numbers
                 {{{10160, 1017}}, 1018},
                 {{{1017, 900001}}, 1016}, // of another series
                 {{{900001, 1017}}, 1018},
                 {{{5002, 5003}}, 1018},
                 {{{1015, 1016}}, 1018}, // not the last one
                 {{{1016, 1107}, {1017, 1108}}, 1109},
                 {{{1107, 1017}, {1108, 1018}}, 1019},
                 {{{1018, 1107}}, 1108},
                 {{{1107, 1018}}, 1021}}; // payroll has written 1020 before
    for (const auto& step : steps) {
        // Written just before the last step. One past 1018 would be 1019, but the next number has
        // to clear payroll's 1020 as well.
        if (step.Next == 1021) {
            clsPRTimeCardHeader payroll;
            payroll.AddNew();
            payroll.Employee = "1";
            payroll.Process = 2;
            payroll.Check = 1020;
            ASSERT_TRUE(payroll.Save());
        }
        APCheckChanges changes;
        for (const auto& [from, to] : step.Numbers)
            changes.Corrections.append({Listed(from), to, Listed(from).Date, {}});
        ASSERT_TRUE(changes.Process());
        ControlInfo().Read();
        EXPECT_EQ(ControlInfo().NextCheckNumber(), step.Next)
            << step.Numbers[0].first << " " << step.Numbers[0].second;
    }
}

TEST_F(CheckChanges, WhatChangedSinceTheListWasReadStopsAllOfIt) {
    WriteCheck();
    AddCheck(1002, "BOB", 5_usd);
    // BOB's check stands first, so it would already be voided when 1001 is refused if the checks
    // were tested one at a time during the work.
    APCheckChanges changes = VoidOf({1002, 1001});
    clsAPInvoice& invoice = Stored("ACE", "1");
    // Now a change of the invoice that 1001 paid is waiting to be processed.
    invoice.MakePending("1");
    invoice.SaveWhole();
    User.Expect("You can't void check 1001.");
    EXPECT_FALSE(changes.Process());
    EXPECT_TRUE(changes.IsOutdated);
    EXPECT_EQ(Listed(1002).Vendor, u"BOB");
    EXPECT_EQ(Posted(10100), -980_usd);

    changes.Voids = {Listed(1002)};
    // The list says not printed while the table is set to printed, as if someone had printed the
    // check in between.
    changes.Voids[0].Printed = false;
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "AP Checks" SET Printed = 1)"));
    User.Expect("Check 1002 was printed after you opened this list.");
    EXPECT_FALSE(changes.Process());
    EXPECT_TRUE(changes.IsOutdated);
    // The printed mark still differs too, but the changed amount is reported first.
    changes.Voids[0].Amount = 4_usd;
    User.Expect("Check 1002 was changed after you opened this list.");
    EXPECT_FALSE(changes.Process());
    EXPECT_EQ(Listed(1002).Vendor, u"BOB");
}

TEST_F(CheckChanges, AVoidGivesTheMoneyBackToTheAccountItCameFrom) {
    AddAccount(10200, "D", 0_usd);
    const auto write = [](const char* invoice, Money amount, int account) {
        Bill("ACE", invoice, {{amount}});
        APCheckRun run = RunOf({{"ACE", invoice, APCheckRun::Pay}});
        run.CashAccount = account;
        ASSERT_TRUE(run.Process());
    };
    // Checks 1001 and 1002 take 120.00 from 10100, and 1003 and 1004 take 7.00 from 10200.
    write("1", 100_usd, 10100);
    write("2", 20_usd, 10100);
    clsAPCheck old; // of a file that didn't keep it
    ASSERT_TRUE(old.Read("=", 1002));
    old.CashAccount = 0;
    ASSERT_TRUE(old.Save());
    write("3", 3_usd, 10200);
    write("4", 4_usd, 10200);
    // Check 1002 no longer has an account of its own, so its void falls back to this one.
    ControlInfo().Update([](clsControlInfo& fresh) { fresh.APCashAccount = 10200; });
    APCheckChanges changes = VoidOf({1001, 1002, 1003});
    changes.CashAccount = 0;
    // 0 because these checks don't share one account. For 1004 alone, further down, it is 10200.
    EXPECT_EQ(changes.CashOfVoids(), 0);
    ASSERT_TRUE(changes.Process());
    // -120.00 + 100.00 for check 1001. In 10200 the -7.00 gets 3.00 from check 1003 and 20.00 from
    // check 1002.
    EXPECT_EQ(Posted(10100), -20_usd);
    EXPECT_EQ(Posted(10200), 16_usd); // 20.00 less the check for 4.00

    changes = VoidOf({1004}); // to the account that is typed, which holds for that void
    EXPECT_EQ(changes.CashOfVoids(), 10200);
    ASSERT_TRUE(changes.Process());
    // VoidOf names 10100, so the 4.00 goes there although the check was drawn on 10200: -20.00 +
    // 4.00. The account in the settings isn't changed by it.
    EXPECT_EQ(Posted(10100), -16_usd);
    EXPECT_EQ(ControlInfo().APCashAccount(), 10200);
}
