/*
 * Converts Sablecrest vendors, invoices, checks and lines, then works with the results as with the
 * company's own. The fixture writes the control record and vendor ACE and leaves four history
 * files empty for the tests to fill; the record builders give everything of one invoice the same
 * key. The first test pays, voids and removes converted invoices, which needs amounts, discounts
 * and payments that agree down to the line. The second brings credit memos, numbers already taken
 * and records that do not fit together.
 */
#include "SablecrestBooks.h"
#include "ap/APCheckChanges.h"
#include "ap/APCheckRun.h"
#include "ap/APInvoiceRun.h"
#include "ap/clsAPCheck.h"
#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"

namespace {

class SablecrestPayablesTest : public SablecrestBooks<CompanyTest> {
protected:
    SablecrestPayablesTest() {
        // These are the four accounts that APDAT01 names and 50100, which the invoice lines are
        // charged to by default.
        for (const auto& [account, side] :
             {std::pair{10100, "D"}, {20100, "C"}, {20500, "C"}, {70100, "C"}, {50100, "D"}})
            AddAccount(account, side, {});
        // The check number 1234 makes 1235 the next one in the company's control data.
        Write("APDAT01", {Columns(80)
                              .Put(10, "2010")
                              .Put(15, "10100")
                              .Put(21, "70100")
                              .Put(27, "20100")
                              .Put(35, "  1234")
                              .Put(48, "20500")});
        Write("APDAT10", {Columns(424)
                              .Put(1, "ACE")
                              .Put(8, "Ace Lumber")
                              .Put(207, "Y")
                              .Put(259, "  5.00")
                              .Put(314, "10")});
        // All four exist even when a test has no records for one of them, as with APDATL40 in the
        // second test.
        for (const char* file : {"APDATH30", "APDATH40", "APDATL30", "APDATL40"}) Write(file, {});
    }
    // Vendor and invoice number open all four kinds of record and are what joins them.
    static Columns Of(int length, const char* vendor, const char* invoice) {
        return Columns(length).Put(1, vendor).Put(8, invoice);
    }
    // Callers add further amounts by column: discount from 99, retainage from 152, the amount
    // withheld from 232, what was settled from 296 and the discount taken from 309.
    static Columns Header(const char* invoice, const char* gross, const char* vendor = "ACE") {
        return Of(358, vendor, invoice).Put(53, "09/01/2010").Put(64, "09/30/2010").Right(86, 97, gross);
    }
    static Columns Check(const char* invoice, const char* number, const char* cash,
                         const char* discount = "") {
        return Of(94, "ACE", invoice)
            .Right(23, 28, number)
            .Right(30, 41, cash)
            .Put(43, "09/10/2010")
            .Right(56, 67, discount);
    }
    static Columns Line(const char* invoice, const char* number, const char* amount,
                        const char* account = "50100") {
        return Of(95, "ACE", invoice)
            .Right(19, 20, number)
            .Put(22, account)
            .Right(42, 53, amount)
            .Put(55, "2");
    }
    static Columns LinePayment(const char* invoice, const char* check, const char* line, const char* amount) {
        return Of(81, "ACE", invoice).Right(23, 28, check).Right(30, 31, line).Right(68, 79, amount);
    }
    static clsAPInvoice& Stored(const char* number) {
        // One object serves all calls, so a reference from an earlier call shows the invoice read
        // last. Finish with one invoice before asking for another.
        static clsAPInvoice invoice;
        EXPECT_TRUE(invoice.Read("=", "ACE", number, clsAPInvoice::Processed)) << number;
        return invoice;
    }
    static Money Posted(int account) {
        return CompanyDatabase()
            .QueryValue(QStringLiteral(R"(SELECT sum(Amount) FROM "GL Postings" WHERE Account = ?)"),
                        {account})
            .ToMoney();
    }
    // Takes the invoice out of the books again: the process refuses one that does not add up.
    static void Remove(const char* number) {
        clsAPInvoice& invoice = Stored(number);
        invoice.MakePending("2");
        // The run below is a new object that is handed nothing, so the change has to be in the
        // database before it starts.
        invoice.SaveWhole();
        // When this fails it leaves only Remove; the calling test goes on.
        ASSERT_TRUE(APInvoiceRun().Process());
        EXPECT_FALSE(invoice.Read("=", "ACE", number, clsAPInvoice::Processed)) << number;
    }
};

} // namespace

// 1,000.00 less 100.00 retained, 18.00 discount and 10.00 withheld, paid in full by a check; another one in
// part.
TEST_F(SablecrestPayablesTest, WhatCameOverCanBeVoidedPaidAndRemoved) {
    Write("APDATH30",
          {Header("1", "1000.00").Right(99, 110, "18.00").Right(152, 163, "100.00").Right(232, 243, "10.00"),
           Header("2", "300.00"), Header("3", "50.00", "GONE"), Header("4", "40.00", "")});
    // Check 501 pays two invoices and must become one check of 872.00 + 100.00 = 972.00. The entry
    // with number 0 makes no check, and its 5.00 does not lower what is open on invoice 2.
    Write("APDATH40",
          {Check("1", "501", "872.00", "18.00"), Check("2", "501", "100.00"), Check("2", "0", "5.00")});
    Write("APDATL30", {Line("1", "1", "333.33").Put(28, "12").Put(35, "20"), Line("1", "2", "666.67"),
                       Line("2", "1", "200.00"), Line("2", "2", "100.00")});
    Write("APDATL40", {LinePayment("1", "501", "1", "333.33"), LinePayment("1", "501", "2", "666.67"),
                       LinePayment("2", "501", "2", "100.00")});
    ControlInfo().NextCheckNumber = 5001; // as new books have one
    ControlInfo().Save();
    // The second pass must give the same results and messages as the first. The next check number
    // comes from the files both times, not from the 5001 set above.
    for (int run = 0; run < 2; ++run) {
        User.Expect(QStringLiteral("Vendor , invoice 4: the vendor is not on file\nVendor GONE, invoice 3: "
                                   "the vendor is not on file"));
        EXPECT_TRUE(ConvertSablecrestPayables(Files(), Conversion));
        EXPECT_EQ(ControlInfo().NextCheckNumber(), 1235);
        clsAPVendor vendor;
        ASSERT_TRUE(vendor.Read("=", "ACE"));
        EXPECT_TRUE(vendor.Subcontractor());
        EXPECT_EQ(vendor.WCLaborPercentage(), 100);
        clsAPCheck check;
        ASSERT_TRUE(check.Read("=", 501));
        EXPECT_EQ(check.Amount(), 972_usd);
        EXPECT_EQ(check.RecordCount(), 1);
        clsAPInvoice& invoice = Stored("1");
        EXPECT_TRUE(invoice.Paid());
        EXPECT_EQ(invoice.DiscountExpires(), QDate(2010, 9, 10));
        Money amounts, paid, discounts;
        // Retainage comes off the lines: 333.33 + 666.67 less 100.00 leaves 900.00, which splits
        // into 872.00 paid, 18.00 discount and 10.00 withheld. Each line must come out to zero by
        // itself, not just the invoice.
        for (clsAPLine& line : invoice.Lines()) {
            amounts += line.Amount();
            paid += line.AmountPaid();
            discounts += line.DiscountTaken();
            EXPECT_EQ(line.PaymentAmount(), line.AmountPaid());
            EXPECT_EQ(line.Amount() - line.WCGLI() - line.AmountPaid() - line.DiscountTaken(), 0_usd);
        }
        EXPECT_EQ(amounts, 900_usd);
        EXPECT_EQ(paid, 872_usd);
        EXPECT_EQ(discounts, 18_usd);
        EXPECT_FALSE(Stored("2").Paid());
        EXPECT_EQ(Stored("2").UnpaidLineAmount(), 200_usd);
    }

    APCheckRun pay;
    pay.Choices = {{QStringLiteral("ACE"), QStringLiteral("2"), APCheckRun::Pay}};
    pay.Date = QDate(2010, 9, 15);
    pay.FirstCheck = 1235;
    ASSERT_TRUE(pay.Process());
    EXPECT_EQ(pay.Cash, 200_usd);
    APCheckChanges changes;
    // The void gives the full 972.00, the shares of both invoices.
    changes.Voids = {{501, QStringLiteral("ACE"), QDate(2010, 9, 10), 972_usd}};
    changes.PostingDate = QDate(2010, 9, 20);
    ASSERT_TRUE(changes.Process());
    // The sum holds only the void and the new check, 972.00 - 200.00 = 772.00; the converted check
    // itself has posted nothing.
    EXPECT_EQ(Posted(10100), 772_usd);
    EXPECT_EQ(Stored("1").UnpaidBalance(), 872_usd);
    Remove("1");
    // Removal takes back what the lines held, 900.00, without the 100.00 retained.
    EXPECT_EQ(Posted(50100), -900_usd);
}

TEST_F(SablecrestPayablesTest, JoinsCreditMemosAndNamesWhatDoesNotFit) {
    // C in column 47 marks a credit memo, which has the number of the invoice it is joined to. The
    // settled amount includes the discount: 100.00 with 2.00 taken on invoice 5 means 98.00 in
    // cash.
    Write("APDATH30",
          {Header("1", "500.00").Right(152, 163, "50.00"), Header("1", "200.00").Put(47, "C").Put(335, "N"),
           Header("2", "100.00"), Header("3", "70.00").Right(296, 307, "70.00"), Header("4", "60.00"),
           Header("5", "100.00").Right(99, 110, "2.00").Right(296, 307, "100.00").Right(309, 320, "2.00"),
           Header("5", "150.00").Put(47, "C"),
           Header("6", "100.00")
               .Right(99, 110, "2.00")
               .Right(152, 163, "10.00")
               .Right(296, 307, "50.00")
               .Right(309, 320, "1.00"),
           Header("6", "100.00").Put(47, "C").Put(335, "N"), Header("7", "80.00")});
    // The line of invoice 2 is 1.00 short of its header, and invoice 9 has a line but no header. C
    // in column 67 gives a line to the memo rather than the invoice.
    Write("APDATL30",
          {Line("1", "1", "500.00"), Line("1", "1", "200.00").Put(67, "C"), Line("2", "1", "99.00"),
           Line("3", "1", "70.00"), Line("4", "1", "60.00"), Line("5", "1", "100.00"),
           Line("5", "1", "150.00").Put(67, "C"), Line("6", "1", "100.00"),
           Line("6", "1", "100.00").Put(67, "C"), Line("9", "1", "1.00")});
    // For invoice 6 the check's 49.00 + 1.00 agrees with the 50.00 settled in its header.
    Write("APDATH40", {Check("4", "77", "60.00"), Check("6", "501", "49.00", "1.00")});
    // BOB's check takes number 77 first, so the converted check for invoice 4 has to get another
    // number.
    clsAPCheck other;
    other.AddNew();
    other.Check = 77;
    other.Vendor = "BOB";
    other.Save();
    clsAPInvoice own;
    own.AddNew();
    own.Vendor = "ACE";
    own.Invoice = "7";
    own.Operation = "0";
    own.Save();
    User.Expect(QStringLiteral(
        "Vendor ACE, invoice 9: line of $1.00, without the invoice\nVendor ACE, invoice 2: converted, but "
        "its lines do not add up to its amount\nVendor ACE, invoice 4: another check 77 is on file, so this "
        "one became -2\nVendor ACE, invoice 7: the company has an invoice of that number already"));
    EXPECT_TRUE(ConvertSablecrestPayables(Files(), Conversion));
    // 500.00 less the memo's 200.00.
    EXPECT_EQ(Stored("1").Gross(), 300_usd);
    EXPECT_EQ(Stored("1").RetainageAmount(), 50_usd); // the memo holds none back
    EXPECT_EQ(Stored("1").Lines().back().Line(), 65);
    EXPECT_EQ(Stored("1").Lines().back().Amount(), -200_usd);
    EXPECT_TRUE(Stored("3").Paid()); // by a check that is long gone
    EXPECT_TRUE(Stored("4").Paid());
    EXPECT_EQ(clsAPCheck().Uncleared(), (QList<int>{-2, 501})); // the bank may still have to
    // The invoice itself is settled, so the whole memo of 150.00 is left as a credit and its line
    // counts as unpaid.
    EXPECT_EQ(Stored("5").UnpaidBalance(), -150_usd);
    EXPECT_EQ(Stored("5").DiscountTaken(), 2_usd);
    EXPECT_EQ(Stored("5").Lines().front().AmountPaid(), 98_usd);
    EXPECT_EQ(Stored("5").Lines().back().AmountPaid(), 0_usd);
    EXPECT_EQ(Stored("6").Lines().front().Amount(), 90_usd); // cancelled, but for what is retained
    EXPECT_EQ(Stored("6").DiscountTaken(), 1_usd);
    // An invoice joined with its memo has to pass the process too, which it does only if both add
    // up together.
    Remove("1");
}
