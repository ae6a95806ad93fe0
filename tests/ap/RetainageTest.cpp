#include "ap/Retainage.h"
#include "ap/APInvoiceRun.h"
#include "ap/Checks.h"
#include "jc/JCLibrary.h"
#include "jc/JobUse.h"

namespace {

class RetainageTest : public CheckRunBooks<> {
protected:
    // 1,000.00, of which 10 % is held back
    RetainageTest() {
        AddAccount(50100, "D", 0_usd);
        Hold("ACE", "1");
    }
    static void Hold(const char* vendor, const char* number, const QList<Line>& extra = {}) {
        clsAPInvoice invoice;
        Bill(vendor, number, QList<Line>{{600_usd, "1"}, {300_usd, "2"}} + extra);
        invoice.Read("=", vendor, number, clsAPInvoice::Processed);
        invoice.Gross = 1000_usd;
        invoice.RetainageRate = 10;
        invoice.RetainageAmount = 100_usd;
        invoice.AllocateLineAdjustments();
        invoice.SaveWhole();
    }
    static QString Lines(int type, const char* number = "1") { // amount and retainage of each
        clsAPInvoice invoice;
        if (!invoice.Read("=", "ACE", number, type)) return QStringLiteral("none");
        QStringList lines;
        for (const clsAPLine& line : invoice.Lines())
            lines << line.Amount().ToText({}) + u' ' + line.RetainageAmount().ToText({});
        return lines.join(QStringLiteral("; "));
    }
    static void ProcessInvoices() {
        APInvoiceRun run;
        ASSERT_TRUE(run.Process());
    }
};

} // namespace

TEST_F(RetainageTest, AReleaseWaitsForTheProcessAndThenIsPayable) {
    EXPECT_EQ(ProcessRetainage(Retainage::Release), 1);
    EXPECT_EQ(Lines(clsAPInvoice::Pending), u"666.67 0.00; 333.33 0.00");
    EXPECT_EQ(Lines(clsAPInvoice::Processed), u"600.00 66.67; 300.00 33.33");
    EXPECT_EQ(ProcessRetainage(Retainage::Release), 0) << "nothing is left to release";
    ProcessInvoices();
    EXPECT_EQ(Lines(clsAPInvoice::Processed), u"666.67 0.00; 333.33 0.00");
    EXPECT_EQ(Posted(50100), 100_usd);
    EXPECT_EQ(Posted(20100), 100_usd);
}

TEST_F(RetainageTest, AMarkOfHoldIsUsedUpOncePaid) {
    Hold("ACE", "2");
    for (const char* number : {"1", "2"}) {
        clsAPInvoice& invoice = Stored("ACE", number);
        invoice.Hold = true;
        invoice.Save();
        APCheckRun run = RunOf({{"ACE", number, APCheckRun::Pay}});
        if (*number == '2') run.Jobs = "1"; // the rest stays on hold
        ASSERT_TRUE(run.Process());
        EXPECT_TRUE(Stored("ACE", number).Hold()) << "should the check be voided";
    }
    EXPECT_EQ(ProcessRetainage(Retainage::Release), 2);
    ProcessInvoices();
    const QList<APUnpaidInvoice> listed = APCheckFilter().Invoices();
    ASSERT_EQ(listed.size(), 2);
    EXPECT_FALSE(listed[0].Hold);
    EXPECT_EQ(listed[0].AmountOn({2010, 9, 15}), 100_usd);
    EXPECT_TRUE(listed[1].Hold);
}

TEST_F(RetainageTest, AJobReleasesItsPartAndTheRestFollows) {
    // with costs that go to the jobs only
    Hold("ACE", "2", {{90_usd, "2", false, 0}, {90_usd, "1", false, 0}});
    Hold("BOB", "3");
    EXPECT_EQ(ProcessRetainage(Retainage::Release, "ACE", "2"), 2);
    EXPECT_EQ(Lines(clsAPInvoice::Pending), u"600.00 66.67; 333.33 0.00");
    EXPECT_EQ(Lines(clsAPInvoice::Pending, "2"), u"600.00 66.67; 333.33 0.00; 100.00 0.00; 90.00 10.00");
    EXPECT_EQ(ProcessRetainage(Retainage::Release, "ACE"), 2) << "in the copies that wait";
    EXPECT_EQ(Lines(clsAPInvoice::Pending), u"666.67 0.00; 333.33 0.00");
    EXPECT_EQ(Lines(clsAPInvoice::Pending, "2"), u"666.67 0.00; 333.33 0.00; 100.00 0.00; 100.00 0.00");

    clsAPInvoice deletion;
    ASSERT_TRUE(deletion.Read("=", "ACE", "1", clsAPInvoice::Pending));
    deletion.Operation = "2";
    deletion.Save();
    EXPECT_EQ(ProcessRetainage(Retainage::Confiscate, "ACE"), 0);
    EXPECT_EQ(Lines(clsAPInvoice::Processed), u"600.00 66.67; 300.00 33.33");
}

TEST_F(RetainageTest, AJobIsInUseUntilItsRetainageIsReleasedAndPaid) {
    const auto pay = [] { ASSERT_TRUE(RunOf({{"ACE", "1", APCheckRun::Pay}}).Process()); };
    const auto uses = [](const char* category = "") {
        return JobUse(QStringLiteral("2"), QString::fromLatin1(category)).section(u'\n', 3);
    };
    pay();
    EXPECT_EQ(uses(), u"Paid invoices with retainage to release: ACE 1");
    EXPECT_EQ(uses("100"), uses());
    EXPECT_EQ(uses("150"), u"");
    EXPECT_EQ(ProcessRetainage(Retainage::Release, {}, "2"), 1);
    ProcessInvoices();
    EXPECT_EQ(uses(), u"Unpaid invoices: ACE 1");
    pay();
    EXPECT_EQ(uses(), u"");
    EXPECT_EQ(ProcessRetainage(Retainage::Confiscate), 0);
    EXPECT_EQ(JobUse(QStringLiteral("1")), u"");
}

TEST_F(RetainageTest, AReleaseFollowsTheTermsOfDiscountAndInsurance) {
    clsAPVendor vendor;
    vendor.Read("=", "ACE");
    vendor.GLIWithholdingRate = 2;
    vendor.WCLaborPercentage = 50;
    vendor.WCWithholdingRate = 6;
    vendor.Save();
    clsAPInvoice& invoice = Stored("ACE", "1");
    invoice.GeneralLiability = 18_usd;
    invoice.WorkersComp = 27_usd;
    invoice.DiscountAmount = 9_usd;
    invoice.DiscountRate = 1;
    invoice.DiscountRateEntered = true;
    invoice.Save();
    EXPECT_EQ(ProcessRetainage(Retainage::Release), 1);
    ASSERT_TRUE(invoice.Read("=", "ACE", "1", clsAPInvoice::Pending));
    EXPECT_EQ(invoice.GeneralLiability(), 20_usd);
    EXPECT_EQ(invoice.WorkersComp(), 30_usd);
    EXPECT_EQ(invoice.DiscountAmount(), 10_usd);
}

TEST_F(RetainageTest, WhatWasWithheldStaysAndOnlyTheReleaseFollowsTheRates) {
    clsAPVendor vendor;
    struct Case {
        const char* Number;
        double Rate;
        Money Held, Expected;
    };
    for (const Case& c : {Case{"2", 2, 18_usd, 20_usd}, Case{"3", 0, 18_usd, 18_usd},
                          Case{"4", 5, 50_usd, 55_usd}, Case{"5", 5, 0_usd, 0_usd}}) {
        vendor.Read("=", "ACE");
        vendor.WCLaborPercentage = 100;
        vendor.WCWithholdingRate = vendor.GLIWithholdingRate = c.Rate;
        vendor.Save();
        Hold("ACE", c.Number);
        clsAPInvoice& invoice = Stored("ACE", c.Number);
        invoice.WorkersComp = invoice.GeneralLiability = c.Held;
        invoice.Save();
        ProcessRetainage(Retainage::Release);
        ASSERT_TRUE(invoice.Read("=", "ACE", c.Number, clsAPInvoice::Pending));
        EXPECT_EQ(invoice.WorkersComp(), c.Expected) << c.Number;
        EXPECT_EQ(invoice.GeneralLiability(), c.Expected) << c.Number;
    }
}

TEST_F(RetainageTest, AReleaseAtAnotherRateLeavesPaidLinesPaid) {
    ControlInfo().Update([](clsControlInfo& fresh) { fresh.APGLIAccount = 20100; });
    for (const double rate : {0., 4.}) {
        const char* number = rate == 0 ? "2" : "3";
        Hold("ACE", number);
        clsAPInvoice& held = Stored("ACE", number);
        held.GeneralLiability = 18_usd;
        held.AllocateLineAdjustments();
        held.SaveWhole();
        ASSERT_TRUE(RunOf({{"ACE", number, APCheckRun::Pay}}).Process());
        clsAPVendor vendor;
        vendor.Read("=", "ACE");
        vendor.GLIWithholdingRate = rate;
        vendor.Save();
        ASSERT_EQ(ProcessRetainage(Retainage::Release, "ACE", "2"), rate == 0 ? 2 : 1);
        ProcessInvoices();
        APCheckRun run = RunOf({{"ACE", number, APCheckRun::Pay}});
        run.Jobs = "2"; // only what was released
        ASSERT_TRUE(run.Process());
        EXPECT_EQ(run.Cash, 33.33_usd - (33.33_usd).Times(rate / 100));
        EXPECT_TRUE(Stored("ACE", number).Paid());
    }
}

TEST_F(RetainageTest, AConfiscationLeavesPayablesAndPaidInvoicesAlone) {
    ASSERT_TRUE(RunOf({{"ACE", "1", APCheckRun::Pay}}).Process());
    const Money posted = Posted(20100);
    EXPECT_EQ(ProcessRetainage(Retainage::Confiscate, {}, "1"), 0);
    EXPECT_EQ(Lines(clsAPInvoice::Pending), u"none");
    EXPECT_EQ(Lines(clsAPInvoice::Processed), u"600.00 66.67; 300.00 33.33");
    const clsAPInvoice& invoice = Stored("ACE", "1");
    EXPECT_EQ(invoice.Gross(), 933.33_usd);
    EXPECT_EQ(invoice.RetainageAmount(), 33.33_usd);
    EXPECT_EQ(invoice.NetAmount(), 900_usd);
    EXPECT_TRUE(invoice.Paid());
    EXPECT_EQ(ProcessRetainage(Retainage::Release), 1) << "what is left of it";
    EXPECT_EQ(Lines(clsAPInvoice::Pending), u"600.00 66.67; 333.33 0.00");
    EXPECT_EQ(Posted(20100), posted);
}

TEST_F(RetainageTest, ACreditMemoReleasesItsRetainageToo) {
    Bill("ACE", "CM", {{-360_usd, "1"}});
    clsAPInvoice& memo = Stored("ACE", "CM");
    memo.Gross = -400_usd;
    memo.RetainageAmount = -40_usd;
    memo.AllocateLineAdjustments();
    memo.SaveWhole();
    EXPECT_EQ(ProcessRetainage(Retainage::Release), 2);
    ProcessInvoices();
    EXPECT_EQ(Lines(clsAPInvoice::Processed, "CM"), u"-400.00 0.00");
    EXPECT_EQ(Posted(20100), 60_usd);
}

TEST_F(RetainageTest, WhatIsHeldBackAnewIsReleasedAgain) {
    ProcessRetainage(Retainage::Release);
    ProcessInvoices();
    clsAPInvoice& invoice = Stored("ACE", "1");
    invoice.RetainageAmount = 50_usd;
    for (clsAPLine& line : invoice.Lines()) line.Amount = line.Amount() - 25_usd;
    invoice.AllocateLineAdjustments();
    invoice.SaveWhole();
    EXPECT_EQ(ProcessRetainage(Retainage::Release), 1);
    EXPECT_EQ(Lines(clsAPInvoice::Pending), u"675.44 0.00; 324.56 0.00");
}

TEST_F(RetainageTest, JobCostsHoldBackWhatTheInvoiceDoes) {
    struct Case {
        QList<Line> Lines;
        const char* Held;
    };
    for (const Case& c :
         {Case{{{450_usd, "1"}, {450_usd}, {450_usd, "2", false, 0}}, "100.00 0.00 0.00"},
          Case{{{600_usd, "1"}, {300_usd}, {400_usd, "2", false, 0}}, "100.00 0.00 11.11"},
          Case{{{900_usd, "1"}, {-90_usd, "1", false, 0}, {90_usd, "2", false, 0}}, "100.00 -10.00 10.00"}}) {
        clsAPInvoice invoice;
        Bill("BOB", "5", c.Lines);
        invoice.Read("=", "BOB", "5", clsAPInvoice::Processed);
        invoice.Gross = 1000_usd;
        invoice.RetainageAmount = 100_usd;
        invoice.AllocateLineAdjustments();
        QStringList held;
        for (const clsAPLine& line : invoice.Lines()) held << line.RetainageAmount().ToText({});
        EXPECT_EQ(held.join(u' '), QString::fromLatin1(c.Held));
    }
}

TEST_F(RetainageTest, WhatIsHeldBackIsACostToCome) {
    // A credit memo, and an invoice whose costs only repeat what its ledger line charges
    for (const auto& [number, sign, lines] :
         {std::tuple("2", -1, QList<Line>{{-90_usd, "2"}}),
          std::tuple("3", 1, QList<Line>{{90_usd}, {60_usd, "1", false, 0}, {30_usd, "3", false, 0}})}) {
        clsAPInvoice invoice;
        Bill("BOB", number, lines);
        invoice.Read("=", "BOB", number, clsAPInvoice::Processed);
        invoice.Gross = Money(100.0 * sign);
        invoice.RetainageAmount = Money(10.0 * sign);
        invoice.AllocateLineAdjustments();
        invoice.SaveWhole();
    }
    const auto held = [] {
        const RetainageToCome retainage;
        QStringList amounts;
        for (const char* job : {"1", "2", "3"})
            amounts << retainage
                           .Of(FormatKey(QString::fromLatin1(job), 6), FormatKey(QStringLiteral("100"), 6))
                           .ToText({});
        return amounts.join(u' ');
    };
    EXPECT_EQ(held(), u"73.34 23.33 3.33");
    ProcessRetainage(Retainage::Confiscate, {}, "2");
    EXPECT_EQ(held(), u"73.34 0.00 3.33");
    ProcessRetainage(Retainage::Release);
    EXPECT_EQ(held(), u"73.34 0.00 3.33") << "it waits for the process";
    ProcessInvoices();
    EXPECT_EQ(held(), u"6.67 0.00 3.33");
}

TEST_F(RetainageTest, TheQuestionTellsWhatTheVendorGetsWhereInsuranceIsWithheld) {
    clsAPVendor vendor;
    ASSERT_TRUE(vendor.Read("=", "ACE"));
    vendor.WCLaborPercentage = 40;
    vendor.WCWithholdingRate = 5;
    vendor.Save();
    clsAPInvoice& invoice = Stored("ACE", "1");
    invoice.WorkersComp = 18_usd; // of 900.00
    invoice.SaveWhole();
    for (const auto& [action, told] :
         {std::pair(Retainage::Release, 98_usd), {Retainage::Confiscate, 100_usd}})
        ProcessRetainage(action, {}, {}, [&told](Money settled) {
            EXPECT_EQ(settled, told);
            return false;
        });
}

// As invoices from older books may be
TEST_F(RetainageTest, WhatNoLineHoldsBackIsNamed) {
    Bill("ACE", "2", {{900_usd}, {900_usd, "1", false, 0}});
    clsAPInvoice& invoice = Stored("ACE", "2");
    invoice.Gross = 1000_usd;
    invoice.RetainageAmount = 100_usd;
    invoice.AllocateLineAdjustments();
    invoice.SaveWhole();
    for (const char* job : {"2", "1", ""}) {
        if (*job != '2') User.Expect("process it.\n\nACE 2: $100.00");
        EXPECT_EQ(ProcessRetainage(Retainage::Release, {}, job, [](Money) { return true; }), 1) << job;
        clsAPInvoice().Delete("ACE", "1", clsAPInvoice::Pending);
    }
    Stored("ACE", "1").Delete();
    User.Expect("ACE 2: $100.00"); // not that nothing is outstanding
    EXPECT_EQ(ProcessRetainage(Retainage::Release, {}, {}, [](Money) { return true; }), -1);
}
