/*
 * Converts receivables files of fixed columns and checks what customers owe afterwards. The
 * constructor writes one small company whose records refer to each other by customer, invoice and
 * receipt number, and some of them point to nothing. Conversion first needs an income account;
 * then it runs twice over the same files, and balances and receipt numbers must come out the same.
 * Last, receipts are taken back, and an invoice typed by the user meets one of the same number.
 */
#include "SablecrestBooks.h"
#include "ar/ARReceipts.h"
#include "ar/clsARCustomer.h"
#include "ar/clsARInvoice.h"

namespace {

class SablecrestReceivablesTest : public SablecrestBooks<CompanyTest> {
protected:
    SablecrestReceivablesTest() {
        for (const auto& [account, side] : {std::pair{10100, "D"}, {12000, "D"}, {21000, "C"}, {30100, "C"}})
            AddAccount(account, side, {});
        // The 1001 is the next invoice number. The books keep the last one used, which is why 1000
        // is expected after the conversion.
        Write("ARDAT01", {Columns(100)
                              .Put(6, "12000")
                              .Put(24, "10100")
                              .Put(54, "2010")
                              .Put(59, "Y S")
                              .Right(63, 72, "1001")
                              .Put(96, "12")});
        Write("ARDAT10", {Columns(317).Put(1, "12").Put(8, "Jones").Right(284, 293, "8")});
        // Customers 13 and 14 are not in ARDAT10, and invoice 5 names no customer at all. The
        // blank record between the invoices has to be passed over.
        Write("ARDATH60",
              {Header("1", "111.00"), Header("2", "50.00"), Header("3", "150.00", "13").Put(400, "C"),
               Header("4", "30.00"), Columns(539), Header("5", "70.00", ""), Header("6", "100.00", "14")});
        // Invoice 1 has its lines in reverse, as they must come out by line number. The lines also
        // tell how a header amount is meant: 100.00 and 11.00 of tax make the 111.00 of invoice 1,
        // so the tax is included; invoice 6 has 99.99 in lines against 100.00, so its 6.00 of tax
        // comes on top.
        Write("ARDATL60",
              {Line("1", "2", "0.00", "5.00").Put(208, "SHINGLES").Put(11, "ROOF"),
               Line("1", "1", "100.00", "6.00").Put(11, "FIRST"), Line("4", "2", "20.00", "2.00"),
               Line("6", "1", "33.33", "2.00").Put(1, "14"), Line("6", "2", "33.33", "2.00").Put(1, "14"),
               Line("6", "3", "33.33", "2.00").Put(1, "14"), Line("9", "1", "7.00", ""),
               Line("3", "1", "150.00", "").Put(1, "13").Put(262, "C")});
        Write("ARDAT64",
              {Receipt("1", "161.00"), Columns(273), Receipt("2", "20.00"), Receipt("3", "25.00")});
        const auto payment = [](const char* invoice, const char* amount, const char* receipt = "1") {
            return Columns(78).Put(19, "12").Put(26, invoice).Right(39, 50, amount).Right(54, 63, receipt);
        };
        // Receipt 1 of 161.00 pays 111.00 and 10.00, which leaves 40.00 that pay no invoice;
        // receipt 2 pays nothing at all. Receipt 8 has no record of its own, and receipt 3 pays
        // invoice 9, which does not exist.
        Write("ARDATH70", {payment("1", "111.00"), payment("2", "10.00"), payment("4", "30.00", "8"),
                           payment("9", "25.00", "3")});
    }
    static Columns Header(const char* invoice, const char* amount, const char* customer = "12") {
        return Columns(539)
            .Put(1, customer)
            .Put(8, invoice)
            .Put(32, "03/01/2010")
            .Put(66, "03/31/2010")
            .Right(404, 415, amount);
    }
    static Columns Line(const char* invoice, const char* line, const char* total, const char* tax) {
        return Columns(309)
            .Put(1, "12")
            .Right(8, 9, line)
            .Right(58, 69, total)
            .Put(97, "21000")
            .Put(103, "  6.00")
            .Right(110, 121, tax)
            .Put(251, invoice);
    }
    static Columns Receipt(const char* number, const char* amount) {
        return Columns(273)
            .Put(1, "12")
            .Put(8, number)
            .Right(32, 43, amount)
            .Put(45, "03/10/2010")
            .Right(225, 236, "77")
            .Put(262, "03/11/2010");
    }
    // The invoice is static, so the next call overwrites what an earlier reference shows, its
    // lines included. Finish with one invoice before asking for another.
    static clsARInvoice& Stored(const char* customer, const char* number) {
        static clsARInvoice invoice;
        EXPECT_TRUE(invoice.Read("=", customer, number, clsARInvoice::ProcessedCopy)) << number;
        return invoice;
    }
};

} // namespace

TEST_F(SablecrestReceivablesTest, BringsWhatCustomersOweOnce) {
    User.Expect(
        QStringLiteral("Please enter these in Control Information, and convert again:\nincome account"));
    EXPECT_FALSE(ConvertSablecrestReceivables(Files(), Conversion));
    // Nothing may be stored before the income account is known, not even the customers.
    EXPECT_EQ(clsARCustomer().RecordCount(), 0);
    ControlInfo().Update([](clsControlInfo& information) { information.ARIncomeAccount = 30100; });

    clsARReceipt own; // takes the first number
    own.AddNew();
    own.Customer = "99";
    own.Save();
    for (int run = 0; run < 2; ++run) {
        // Records that could not be stored are named in both runs. The money that pays no invoice
        // is named only in the first, when its receipts are brought over.
        User.Expect(
            QStringLiteral("Invoice 5 of $70.00, without a customer\nCustomer 12, invoice 9: "
                           "line of $7.00, without the invoice\nCustomer 12, invoice 9: payment of "
                           "$25.00, without the invoice") +
            (run ? QString()
                 : QStringLiteral("\nCustomer 12: $40.00 received on 03/11/2010, which pays no invoice "
                                  "and is not in the customer's balance\nCustomer 12: $20.00 received "
                                  "on 03/11/2010")));
        EXPECT_TRUE(ConvertSablecrestReceivables(Files(), Conversion));
        EXPECT_EQ(ControlInfo().ARLastInvoiceNumber(), QStringLiteral("1000"));
        EXPECT_EQ(ControlInfo().ARAutonumber(), 1);
        clsARInvoice& invoice = Stored("12", "1");
        EXPECT_EQ(invoice.Amount(), 100_usd); // the tax was in it
        EXPECT_EQ(invoice.SalesTax(), 11_usd);
        EXPECT_EQ(invoice.DateProcessed(), QDate(2010, 3, 1));
        EXPECT_TRUE(invoice.Paid());
        EXPECT_EQ(invoice.Lines().front().Description(), QStringLiteral("FIRST  "));
        EXPECT_EQ(invoice.Lines().back().Description(), QStringLiteral("ROOF  SHINGLES"));
        // 50.00 less the 10.00 of receipt 1.
        EXPECT_EQ(Stored("12", "2").Balance(), 40_usd);
        EXPECT_EQ(Stored("13", "3").NetAmount(), -150_usd);
        EXPECT_EQ(Stored("13", "3").InvType(), clsARInvoice::CreditMemos);
        const clsARLine& credit = Stored("13", "3").Lines().front(); // as a user types it
        EXPECT_EQ(credit.Total(), 150_usd);
        EXPECT_EQ(credit.Per().Times(credit.Quantity()), 150_usd);
        EXPECT_EQ(Stored("14", "6").Balance(), 106_usd); // with the tax on top of rounded lines
        EXPECT_TRUE(Stored("12", "4").Paid());           // though the receipt is gone, and a line
        clsARCustomer customer;
        ASSERT_TRUE(customer.Read("=", "13"));
        EXPECT_EQ(customer.Name(), QStringLiteral("unknown customer"));
        EXPECT_EQ(clsARReceipt().List(), (QList<int>{1, 2, 3, 4, 5}));
    }

    // What is left can be received, and receipts taken back, also one that paid nothing.
    EXPECT_EQ(OpenARInvoices(QStringLiteral("12")).size(), 1);
    ARReceiptVoids voids;
    User.Expect(QStringLiteral("still in the ledger's cash account:\n\nCustomer 12, receipt 2 of 03/11/2010: "
                               "$40.00\nCustomer 12, receipt 3 of 03/11/2010: $20.00"));
    // The user's own receipt holds number 1, so receipts 1 and 2 of the file are 2 and 3 here.
    // Taking back number 2 opens invoice 1 again with its full 111.00.
    ASSERT_TRUE(voids.Process({2, 3}));
    EXPECT_EQ(Stored("12", "1").Balance(), 111_usd);
    clsARInvoice typed;
    typed.AddNew();
    typed.Customer = "12";
    typed.Invoice = "7";
    typed.Save();
    // Both numbers are in the books by now. Only 7 is reported, because the user typed it, while
    // invoice 1 came from the conversion itself.
    Write("ARDATH60", {Header("7", "60.00"), Header("1", "111.00")});
    Write("ARDATL60", {});
    Write("ARDATH70", {});
    User.Expect(QStringLiteral("Customer 12, invoice 7: the company has an invoice of that number already"));
    EXPECT_TRUE(ConvertSablecrestReceivables(Files(), Conversion));
    EXPECT_EQ(clsARReceipt().List().size(), 7); // with what took two of them back
}
