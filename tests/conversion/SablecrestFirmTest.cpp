#include "SablecrestBooks.h"
#include "ap/APCheckChanges.h"
#include "ap/APCheckRun.h"
#include "ap/APInvoiceRun.h"
#include "ap/APLibrary.h"
#include "ap/APReportTables.h"
#include "ap/RemovePaidItems.h"
#include "ap/Retainage.h"
#include "ap/clsAPCheck.h"
#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "ar/ARLibrary.h"
#include "ar/ARProcess.h"
#include "ar/ARReceipts.h"
#include "ar/clsARInvoice.h"
#include "gl/GLProcess.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCPayment.h"
#include "shared/report/clsReport.h"

namespace {

// A small builder: what his vendors and customers owe and are owed stands in the ledger, in job cost and in
// their own books.
class SablecrestFirmTest : public SablecrestBooks<CompanyTest> {
protected:
    SablecrestFirmTest() {
        ControlInfo().ARIncomeAccount = 30100;
        ControlInfo().Save();
        Write("GLDAT60", {Columns(140).Put(1, "C C C C C C C C O O O O").Put(56, "12").Put(59, "2010")});
        Write("GLDAT50", {});
        WriteAccounts("1070.00", "700.00", "6800.00");
        // They have no date, and belong to the open month then.
        const auto pending = [](const char* number, const char* side) {
            return Columns(106)
                .Put(1, number)
                .Put(18, "CD")
                .Put(44, "R1")
                .Right(58, 69, "25.00")
                .Put(71, side);
        };
        Write("GLDAT80", {pending("10100", "C"), pending("11500", "D")});

        Write("JCDAT10", {});
        Write("JCDAT40", {Columns(951).Put(1, "    12").Put(15, "House").Put(780, "11500").Put(939, "J")});
        Write("JCDATH50", {Columns(684).Put(1, "    12").Put(8, "    20").Put(15, "Roof")});
        const auto cost = [](int length) {
            return Columns(length)
                .Put(1, "    12")
                .Put(8, "    20")
                .Put(15, "2")
                .Put(17, "ACE")
                .Put(26, "A-1");
        };
        Write("JCDAT60", {cost(146).Put(39, "Ace Lumber").Put(60, "08/20/2010")});
        for (const char* file : {"JCDAT70", "JCDAT81"}) Write(file, {});
        Write("JCDAT80", {cost(123).Right(60, 71, "1000.00")});
        Write("JCDAT82", {cost(121).Right(45, 50, "501").Right(63, 74, "200.00")});

        Write("APDAT01", {Columns(80)
                              .Put(10, "2010")
                              .Put(15, "10100")
                              .Put(21, "70100")
                              .Put(27, "20100")
                              .Right(35, 40, "501")});
        Write("APDAT10", {Columns(424).Put(1, "ACE").Put(8, "Ace Lumber")});
        const auto payable = [](int length) { return Payable(length, "A-1"); };
        Write("APDATH30", {payable(358)
                               .Put(53, "08/20/2010")
                               .Put(64, "09/20/2010")
                               .Right(86, 97, "1000.00")
                               .Right(145, 150, "10.00")
                               .Right(152, 163, "100.00")});
        Write("APDATH40", {payable(94).Right(23, 28, "501").Right(30, 41, "200.00").Put(43, "08/30/2010")});
        Write("APDATL30", {payable(95)
                               .Right(19, 20, "1")
                               .Put(22, "11500")
                               .Put(28, "    12")
                               .Put(35, "    20")
                               .Right(42, 53, "1000.00")
                               .Put(55, "2")});
        Write("APDATL40", {payable(81).Right(23, 28, "501").Right(30, 31, "1").Right(68, 79, "200.00")});

        Write("ARDAT01", {Columns(100).Put(6, "12000").Put(24, "10100").Put(54, "2010")});
        Write("ARDAT10", {Columns(317).Put(1, "JONES").Put(8, "Jones")});
        Write("ARDATH60", {Columns(539)
                               .Put(1, "JONES")
                               .Put(8, "77")
                               .Put(32, "08/01/2010")
                               .Put(66, "08/31/2010")
                               .Right(404, 415, "1070.00")});
        Write("ARDATL60", {Columns(309)
                               .Put(1, "JONES")
                               .Right(8, 9, "1")
                               .Right(58, 69, "1000.00")
                               .Put(97, "21000")
                               .Put(103, "7.00")
                               .Right(110, 121, "70.00")
                               .Put(251, "77")});
        for (const char* file : {"ARDAT64", "ARDATH70"}) Write(file, {});

        Write("PRDAT10", {Columns(46).Put(1, "CARP")});
        Write("PRDAT20", {Columns(1084).Put(195, "  12").Put(1, "Jones").Put(146, "H")});
        for (const char* file : {"PRDATH80", "PRDATH81"}) Write(file, {});
    }
    static Columns Payable(int length, const char* invoice) {
        return Columns(length).Put(1, "ACE").Put(8, invoice);
    }
    void WriteAccounts(const char* receivable, const char* payable, const char* equity) {
        const auto account = [](const char* number, const char* side, const char* balance) {
            return Columns(1586).Put(1, number).Put(7, number).Put(38, side).Right(728 + 117, 739 + 117,
                                                                                   balance);
        };
        Write("GLDAT10", {account("10100", "D", "5000.00"), account("11500", "D", "1500.00"),
                          account("12000", "D", receivable), account("20100", "C", payable),
                          account("21000", "C", "70.00"), account("25000", "C", equity),
                          account("30100", "C", "0.00"), account("70100", "C", "0.00")});
    }
    static Money Cost() {
        clsJCDetail detail;
        return detail.Read("=", "12", "20", "M", "ACE", "A-1") ? detail.Amount() : Money();
    }
    // Takes what waits into the balances, which must still agree.
    void Post() {
        const GLWaitingPostings waiting = CountGLPostings();
        if (waiting.Total()) {
            ASSERT_TRUE(ProcessGLPostings(waiting.AP, waiting.AR, waiting.PR, waiting.GJ));
        }
        EXPECT_EQ(clsGLPosting().RecordCount(), 0);
        EXPECT_EQ(OutOfBalance(), 0_usd);
        clsGLAccount account;
        ASSERT_TRUE(account.IsGLPostingAccount(11500));
        EXPECT_EQ(account.Balance(0)() - 625_usd, Cost()); // what else was in progress
    }
    static Money Now(int number) {
        clsGLAccount account;
        EXPECT_TRUE(account.IsGLPostingAccount(number));
        return account.Balance(0)();
    }
    // Ledger, invoices and reconciliation journals, once all is posted
    void Agree(const char* what) {
        const GLWaitingPostings waiting = CountGLPostings();
        if (waiting.Total()) {
            ASSERT_TRUE(ProcessGLPostings(waiting.AP, waiting.AR, waiting.PR, waiting.GJ));
        }
        EXPECT_EQ(OutOfBalance(), 0_usd) << what;
        Money payable, receivable;
        clsAPInvoice bill;
        for (clsAPInvoice& each : Each(bill))
            if (each.InvType() == clsAPInvoice::Processed) {
                payable +=
                    each.AdjustedNet() + each.DiscountAmount() - each.AmountPaid() - each.DiscountTaken();
                Money onLines;
                for (clsAPLine& line : each.Lines())
                    if (line.Account()) onLines += line.AmountPaid();
                EXPECT_EQ(onLines, each.AmountPaid()) << what << qPrintable(each.Invoice());
                EXPECT_EQ(each.Paid(), each.IsPaidOff()) << what << qPrintable(each.Invoice());
            }
        clsARInvoice sale;
        for (clsARInvoice& each : Each(sale))
            if (each.Processed() == clsARInvoice::ProcessedCopy) receivable += each.Balance();
        EXPECT_EQ(Now(20100), payable) << what;
        EXPECT_EQ(Now(12000), receivable) << what;
        const auto sumOf = [](clsOpenInvoice& open) {
            Money sum;
            for (const clsOpenInvoice& each : Each(open)) sum += each.Invoiced() - each.Settled();
            return sum;
        };
        clsReport report;
        clsOpenInvoice& open = report.WorkTable<clsOpenInvoice>();
        FillOpenAPInvoices(open, {}, {2010, 9, 30});
        EXPECT_EQ(sumOf(open), payable) << what;
        clsReport sales;
        clsOpenInvoice& openSales = sales.WorkTable<clsOpenInvoice>();
        FillARReportDetail(sales.WorkTable<clsARDetail>(), openSales, {}, {2010, 9, 30});
        EXPECT_EQ(sumOf(openSales), receivable) << what;
    }
};

} // namespace

TEST_F(SablecrestFirmTest, WorksOnWithTheBooksThatCameOver) {
    for (int run = 0; run < 2; ++run) {
        if (run) User.Expect(QStringLiteral("keeps its ledger"));
        User.Expect(
            run ? QStringLiteral("Conversion is complete.\n\nInvoices from an earlier")
                : QStringLiteral(
                      "Conversion is complete.\n\nA job's next T&M invoice would bill all past costs"));
        ASSERT_TRUE(ConvertSablecrest(Files()));
        EXPECT_EQ(Cost(), 900_usd); // what is retained is no cost yet
    }
    clsAPInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "ACE", "A-1", clsAPInvoice::Processed));
    EXPECT_EQ(invoice.UnpaidBalance(), Now(20100));
    Post();

    APCheckChanges changes;
    changes.Voids = {{501, QStringLiteral("ACE"), QDate(2010, 8, 30), 200_usd}};
    changes.PostingDate = QDate(2010, 9, 20);
    ASSERT_TRUE(changes.Process());
    EXPECT_EQ(clsJCPayment().RecordCount(), 0);
    Post();
    EXPECT_EQ(Now(20100), 900_usd);

    ASSERT_EQ(ProcessRetainage(Retainage::Release), 1);
    APInvoiceRun release;
    ASSERT_TRUE(release.Process());
    Post();
    EXPECT_EQ(Cost(), 1000_usd);

    APCheckRun pay;
    pay.Choices = {{QStringLiteral("ACE"), QStringLiteral("A-1"), APCheckRun::Pay}};
    pay.Date = QDate(2010, 9, 21);
    pay.FirstCheck = ControlInfo().NextCheckNumber();
    ASSERT_TRUE(pay.Process());
    Post();
    EXPECT_EQ(Now(20100), 0_usd);

    QList<AROpenInvoice> open = OpenARInvoices(QStringLiteral("JONES"));
    ASSERT_EQ(open.size(), 1);
    EXPECT_EQ(open[0].Balance, Now(12000));
    clsARReceipt receipt;
    receipt.AddNew();
    receipt.Customer = "JONES";
    receipt.PmtType = clsARReceipt::Cash;
    receipt.Amount = open[0].Payment = open[0].Balance;
    ASSERT_TRUE(ARReceiptBatch({2010, 9, 22}).Process(receipt, open));
    Post();
    EXPECT_EQ(Now(12000), 0_usd);
}

TEST_F(SablecrestFirmTest, TheFirstConversionWaitsForTheIncomeAccountAndBringsAll) {
    const auto enter = [](int account) {
        ControlInfo().Update([account](clsControlInfo& fresh) { fresh.ARIncomeAccount = account; });
    };
    for (const auto& [account, said] : {std::pair{0, "Please enter the income account"},
                                        {31000, "There is no account 31000 in Sablecrest."}}) {
        enter(account);
        User.Expect(QLatin1String(said));
        EXPECT_FALSE(ConvertSablecrest(Files()));
        EXPECT_EQ(clsGLAccount().RecordCount() + clsAPVendor().RecordCount(), 0);
    }
    enter(30100);
    User.Expect(QStringLiteral("Conversion is complete.\n\nA job's next T&M invoice"));
    ASSERT_TRUE(ConvertSablecrest(Files()));
    EXPECT_TRUE(clsARInvoice().Read("=", "JONES", "77", clsARInvoice::ProcessedCopy));
    enter(0); // a later one has no invoice that needs it
    User.Expect(QStringLiteral("keeps its ledger"));
    User.Expect(QStringLiteral("Conversion is complete."));
    EXPECT_TRUE(ConvertSablecrest(Files()));
}

TEST_F(SablecrestFirmTest, WithoutReceivablesNoIncomeAccountIsNeeded) {
    ControlInfo().Update([](clsControlInfo& fresh) { fresh.ARIncomeAccount = 0; });
    QFile::remove(Folder.filePath(QStringLiteral("ARDAT01.007")));
    User.Expect(QStringLiteral("Conversion is complete."));
    EXPECT_TRUE(ConvertSablecrest(Files()));
}

// The ledger has had the receivables since the first run, which could not take them for want of a file.
TEST_F(SablecrestFirmTest, ALaterRunNamesOnlyWhatTheLedgerLacks) {
    QFile::remove(Folder.filePath(QStringLiteral("ARDAT64.007")));
    User.Expect(QStringLiteral("ARDAT64.007"));
    User.Expect(QStringLiteral("A job's next T&M invoice would bill all past costs"));
    ASSERT_TRUE(ConvertSablecrest(Files()));
    Write("ARDAT64", {});
    User.Expect(QStringLiteral("keeps its ledger"));
    User.Expect(QStringLiteral("convert into a new company.\n\nSee \"What"));
    ASSERT_TRUE(ConvertSablecrest(Files()));
    Agree("converted again");

    Write("ARDATH60", {Columns(539)
                           .Put(1, "JONES")
                           .Put(8, "78")
                           .Put(32, "09/20/2010")
                           .Right(404, 415, "107.00")
                           .Right(463, 474, "50.00")});
    Write("ARDAT64",
          {Columns(273).Put(1, "JONES").Put(8, "9").Right(32, 43, "450.00").Put(262, "09/25/2010")});
    const auto payment = [](const char* invoice, const char* amount) {
        return Columns(78).Put(19, "JONES").Put(26, invoice).Right(39, 50, amount).Put(54, "9");
    };
    Write("ARDATH70", {payment("77", "400.00"), payment("78", "50.00")});
    Write("ARDATL60", {Columns(309)
                           .Put(1, "JONES")
                           .Right(58, 69, "100.00")
                           .Put(97, "21000")
                           .Right(110, 121, "7.00")
                           .Put(251, "78")});
    User.Expect(QStringLiteral("keeps its ledger"));
    User.Expect(QStringLiteral("$400.00 received on 09/25/2010, which pays no invoice of this conversion"));
    User.Expect(QStringLiteral("Accounts Receivable, 12000: $57.00 debit\nCash, 10100: $50.00 debit\n"
                               "Sales Tax, 21000: $7.00 credit\n\nSee \"What"));
    ASSERT_TRUE(ConvertSablecrest(Files()));
    clsARReceipt receipt;
    ASSERT_TRUE(receipt.MoveLast());
    EXPECT_EQ(receipt.Amount(), 50_usd); // the rest is yet to be entered, with the invoice that it pays
}

TEST_F(SablecrestFirmTest, JobCostMayComeInALaterRun) {
    ASSERT_TRUE(ConvertSablecrestPayables(Files(), Conversion));
    ASSERT_TRUE(ConvertSablecrestJobs(Files(), Conversion));
    clsJCDetail detail;
    ASSERT_TRUE(detail.Read("=", "12", "20", "M", "ACE", "A-1"));
    EXPECT_EQ(detail.Amount(), 900_usd);
    EXPECT_EQ(detail.TotalPayments(), 200_usd);
}

TEST_F(SablecrestFirmTest, JobCostThatComesLateFollowsWhatWasDoneInBetween) {
    ASSERT_TRUE(ConvertSablecrestLedger(Files(), Conversion));
    ASSERT_TRUE(ConvertSablecrestPayables(Files(), Conversion));
    APCheckChanges changes;
    changes.Voids = {{501, QStringLiteral("ACE"), QDate(2010, 8, 30), 200_usd}};
    changes.PostingDate = QDate(2010, 9, 20);
    ASSERT_TRUE(changes.Process());
    clsAPInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "ACE", "A-1", clsAPInvoice::Processed));
    invoice.MakePending("1");
    invoice.Gross = 1300_usd;
    invoice.Lines().front().Amount = 1200_usd;
    invoice.SaveWhole();
    ASSERT_TRUE(APInvoiceRun().Process());
    ASSERT_TRUE(ConvertSablecrestJobs(Files(), Conversion));
    clsJCDetail detail;
    ASSERT_TRUE(detail.Read("=", "12", "20", "M", "ACE", "A-1"));
    EXPECT_EQ(detail.Amount(), 1200_usd);
    EXPECT_EQ(detail.TotalPayments(), 0_usd);
}

// The headers alone tell what these have been paid; only check 501 is still in the files.
TEST_F(SablecrestFirmTest, WhatWasPaidBeforeIsNotOwedAgain) {
    WriteAccounts("1220.00", "500.00", "7150.00");
    struct Bill {
        const char *Number, *Gross, *Settled, *Discount, *Retainage;
        bool IsMemo;
        const char* Check; // what 501 has paid
        Money Open;
    };
    const Bill bills[] = {{"1", "1000.00", "900.00", "", "100.00", false, "", 0_usd}, // of job 12
                          {"2", "500.00", "200.00", "", "", false, "", 300_usd},
                          {"3", "300.00", "300.00", "", "", false, "", 0_usd},
                          {"3", "120.00", "120.00", "", "", true, "", 0_usd},
                          {"4", "400.00", "400.00", "8.00", "", false, "", 0_usd},
                          {"5", "600.00", "400.00", "", "", false, "250.00", 200_usd},
                          {"6", "50.00", "50.00", "", "", true, "", 0_usd},
                          {"7", "200.00", "200.00", "", "", false, "200.00", 0_usd}};
    QByteArrayList headers, lines, payments, lineCosts;
    for (const Bill& bill : bills) {
        const char* sign = bill.IsMemo ? "C" : " ";
        headers << Payable(358, bill.Number)
                       .Put(47, sign)
                       .Put(53, "08/20/2010")
                       .Right(86, 97, bill.Gross)
                       .Right(99, 110, bill.Discount)
                       .Right(152, 163, bill.Retainage)
                       .Right(296, 307, bill.Settled)
                       .Right(309, 320, bill.Discount);
        Columns line = Payable(95, bill.Number);
        line.Right(19, 20, "1").Put(22, "11500").Right(42, 53, bill.Gross).Put(55, "2").Put(67, sign);
        if (*bill.Retainage) line.Put(28, "    12").Put(35, "    20");
        lines << line;
        if (*bill.Check)
            payments << Payable(94, bill.Number)
                            .Right(23, 28, "501")
                            .Right(30, 41, bill.Check)
                            .Put(43, "08/30/2010");
    }
    Write("APDATH30", headers);
    Write("APDATL30", lines);
    Write("APDATH40", payments);
    Write("APDATL40", {});
    Write("APDAT10", {Columns(424).Put(1, "ACE").Put(8, "Ace Lumber").Right(194, 205, "2222.00")});
    const auto cost = [](int length) {
        return Columns(length).Put(1, "    12").Put(8, "    20").Put(15, "2").Put(17, "ACE").Put(26, "1");
    };
    Write("JCDAT60", {cost(146).Put(39, "Ace Lumber").Put(60, "08/20/2010")});
    Write("JCDAT80", {cost(123).Right(60, 71, "1000.00")});
    Write("JCDAT82", {cost(121).Right(45, 50, "450").Right(63, 74, "400.00")});

    struct Sale {
        const char *Number, *Amount, *Paid;
        bool IsMemo;
    };
    QByteArrayList sales;
    for (const Sale& sale : {Sale{"1", "1070.00", "", false},
                             {"2", "500.00", "500.00", false},
                             {"3", "200.00", "50.00", false},
                             {"4", "30.00", "30.00", true},
                             {"5", "100.00", "", false},
                             {"5", "40.00", "40.00", true}})
        sales << Columns(539)
                     .Put(1, "JONES")
                     .Put(8, sale.Number)
                     .Put(32, "08/01/2010")
                     .Put(400, sale.IsMemo ? "C" : " ")
                     .Right(404, 415, sale.Amount)
                     .Right(463, 474, sale.Paid);
    Write("ARDATH60", sales);
    Write("ARDATL60", {});
    Write("ARDATH70", {Columns(78).Put(19, "JONES").Put(26, "5").Right(39, 50, "100.00").Right(54, 63, "8")});

    User.Expect(QStringLiteral("Conversion is complete."));
    ASSERT_TRUE(ConvertSablecrest(Files()));
    Agree("converted");
    clsAPInvoice invoice;
    for (const Bill& bill : bills) {
        ASSERT_TRUE(invoice.Read("=", "ACE", bill.Number, clsAPInvoice::Processed));
        EXPECT_EQ(invoice.UnpaidBalance(), bill.Open) << bill.Number;
        EXPECT_EQ(invoice.Paid(), !bill.Open) << bill.Number;
    }
    clsAPVendor vendor;
    ASSERT_TRUE(vendor.Read("=", "ACE"));
    EXPECT_EQ(vendor.PurchasesThisYear(), 2222_usd);
    clsAPVendor::ResetPurchases(QStringLiteral("ACE")); // by the checks
    ASSERT_TRUE(vendor.Read("=", "ACE"));
    EXPECT_EQ(vendor.PurchasesThisYear(), 2222_usd);
    EXPECT_EQ(HighestCheckNumber(), 501);
    EXPECT_EQ(clsAPCheck().Uncleared(), QList<int>{501});
    clsJCDetail detail;
    ASSERT_TRUE(detail.Read("=", "12", "20", "M", "ACE", "1"));
    EXPECT_EQ(detail.Amount(), 900_usd);
    EXPECT_EQ(detail.TotalPayments(), 900_usd);

    // Nothing but what is settled goes, though the bank's statements were never reconciled.
    EXPECT_EQ(RemovePaidItems({2010, 8, 25}), 3);
    Agree("paid ones removed");
    ASSERT_EQ(ProcessRetainage(Retainage::Release), 1);
    ASSERT_TRUE(APInvoiceRun().Process());
    Agree("released");
    ASSERT_TRUE(invoice.Read("=", "ACE", "1", clsAPInvoice::Processed));
    EXPECT_EQ(invoice.UnpaidBalance(), 100_usd);

    APCheckChanges changes;
    changes.Voids = {{501, QStringLiteral("ACE"), QDate(2010, 8, 30), 450_usd}};
    changes.PostingDate = QDate(2010, 9, 20);
    ASSERT_TRUE(changes.Process());
    Agree("voided");
    APCheckRun pay;
    pay.Choices = {{QStringLiteral("ACE"), QStringLiteral("1"), APCheckRun::Pay},
                   {QStringLiteral("ACE"), QStringLiteral("5"), APCheckRun::Pay}};
    pay.Date = QDate(2010, 9, 21);
    pay.FirstCheck = ControlInfo().NextCheckNumber();
    ASSERT_TRUE(pay.Process());
    EXPECT_EQ(pay.Cash, 550_usd);
    Agree("paid");
    for (const char* number : {"1", "2", "5", "7"}) {
        ASSERT_TRUE(invoice.Read("=", "ACE", number, clsAPInvoice::Processed));
        invoice.MakePending("2");
        invoice.SaveWhole();
    }
    for (const char* check : {"-1", "-2", "-5"})
        User.Expect(QStringLiteral("The bank has cleared check ") + QLatin1String(check), AnswerYes);
    ASSERT_TRUE(APInvoiceRun().Process());
    Agree("deleted");
    EXPECT_EQ(clsJCDetail().RecordCount(), 0);

    const QList<int> receipts = clsARReceipt().List();
    ASSERT_EQ(receipts.size(), 4);
    ASSERT_TRUE(ARReceiptVoids().Process({receipts.first()}));
    Agree("receipt voided");
    EXPECT_EQ(RemovePaidReceipts({2010, 9, 1}), 2);
    Agree("paid sales removed");

    // What is gone does not come back.
    const int bought = clsAPInvoice().RecordCount(), sold = clsARInvoice().RecordCount();
    User.Expect(QStringLiteral("keeps its ledger"));
    User.Expect(QStringLiteral("Conversion is complete."));
    ASSERT_TRUE(ConvertSablecrest(Files()));
    EXPECT_EQ(clsAPInvoice().RecordCount(), bought);
    EXPECT_EQ(clsARInvoice().RecordCount(), sold);
    Agree("converted again");
}

// Job cost knows one of the checks that are gone, by its number.
TEST_F(SablecrestFirmTest, JobsFollowWhatBecomesOfAFormerPayment) {
    QByteArrayList headers, lines, costs, paid;
    for (const char* number : {"1", "2", "3"}) {
        headers
            << Payable(358, number).Put(53, "08/20/2010").Right(86, 97, "900.00").Right(296, 307, "700.00");
        lines << Payable(95, number)
                     .Right(19, 20, "1")
                     .Put(22, "11500")
                     .Put(28, "    12")
                     .Put(35, "    20")
                     .Right(42, 53, "900.00")
                     .Put(55, "2");
        const auto cost = [number](int length) {
            return Columns(length)
                .Put(1, "    12")
                .Put(8, "    20")
                .Put(15, "2")
                .Put(17, "ACE")
                .Put(26, number);
        };
        costs << cost(123).Right(60, 71, "900.00");
        paid << cost(121).Right(45, 50, "450").Right(63, 74, "300.00");
    }
    Write("APDATH30", headers);
    Write("APDATL30", lines);
    Write("JCDAT80", costs);
    Write("JCDAT82", paid);
    for (const char* file : {"JCDAT60", "APDATH40", "APDATL40"}) Write(file, {});
    User.Expect(QStringLiteral("Conversion is complete."));
    ASSERT_TRUE(ConvertSablecrest(Files()));
    for (int number : {-1, -2, -3}) {
        clsAPCheck check;
        ASSERT_TRUE(check.Read("=", number));
        check.Cleared = false;
        check.Save();
    }
    const auto paidOn = [](const char* invoice) {
        clsJCDetail detail;
        EXPECT_TRUE(detail.Read("=", "12", "20", "M", "ACE", invoice));
        return detail.TotalPayments();
    };
    const QDate date(2010, 8, 20);
    APCheckChanges known; // the user has found the numbers; job cost has another one for the second
    known.Corrections = {{{-2, QStringLiteral("ACE"), date, 700_usd}, 450, date, true},
                         {{-3, QStringLiteral("ACE"), date, 700_usd}, 451, date, true}};
    ASSERT_TRUE(known.Process());
    for (const char* invoice : {"1", "2", "3"}) EXPECT_EQ(paidOn(invoice), 700_usd);
    clsAPInvoice first; // its payment is taken off in its window
    ASSERT_TRUE(first.Read("=", "ACE", "1", clsAPInvoice::Processed));
    first.MakePending("1");
    first.Payments().clear();
    first.Lines().front().Payments().clear();
    first.SaveWhole();
    ASSERT_TRUE(APInvoiceRun().Process());
    APCheckChanges voids;
    voids.Voids = {{450, QStringLiteral("ACE"), date, 700_usd}, {451, QStringLiteral("ACE"), date, 700_usd}};
    voids.PostingDate = QDate(2010, 9, 20);
    ASSERT_TRUE(voids.Process());
    for (const char* invoice : {"1", "2", "3"}) EXPECT_EQ(paidOn(invoice), 0_usd);
    EXPECT_EQ(clsJCPayment().RecordCount(), 0);
}

// One of the two checks that have paid the invoice is gone, the other one's number is taken.
TEST_F(SablecrestFirmTest, JobsKeepFormerPaymentsApart) {
    clsAPCheck other;
    other.AddNew();
    other.Check = 501;
    other.Save();
    Write("APDATH30", {Payable(358, "A-1").Right(86, 97, "1000.00").Right(296, 307, "500.00")});
    const auto paid = [](const char* check, const char* amount) {
        return Columns(121)
            .Put(1, "    12")
            .Put(8, "    20")
            .Put(15, "2")
            .Put(17, "ACE")
            .Put(26, "A-1")
            .Right(45, 50, check)
            .Right(63, 74, amount);
    };
    Write("JCDAT82", {paid("450", "300.00"), paid("501", "200.00")});
    User.Expect(QStringLiteral("another check 501 is on file, so this one became -1"));
    User.Expect(QStringLiteral("Conversion is complete."));
    ASSERT_TRUE(ConvertSablecrest(Files()));
    APCheckChanges changes;
    changes.Voids = {{-1, QStringLiteral("ACE"), QDate(2010, 8, 30), 200_usd}};
    changes.PostingDate = QDate(2010, 9, 20);
    ASSERT_TRUE(changes.Process());
    clsJCDetail detail;
    ASSERT_TRUE(detail.Read("=", "12", "20", "M", "ACE", "A-1"));
    EXPECT_EQ(detail.TotalPayments(), 300_usd);
}
