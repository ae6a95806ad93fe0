/*
 * Runs sets of DOS data files through the conversion, then carries on working with the books and
 * checks that ledger, invoices, checks, job costs, payroll and bank still agree. A test first
 * writes the files into the folder of Dos, then names the messages it expects from the user
 * prompts, and only then runs DosConversion on that folder. Balances is the shared yardstick: it
 * posts what is waiting and compares the ledger with totals taken from the invoices. The steps of
 * a test build on one another in the same company database, so moving or dropping one changes the
 * amounts expected after it.
 */
#include "DosBooks.h"
#include "ap/APCheckChanges.h"
#include "ap/APCheckRun.h"
#include "ap/APInvoiceRun.h"
#include "ap/Retainage.h"
#include "ap/clsAPCheck.h"
#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "ar/ARProcess.h"
#include "ar/ARReceipts.h"
#include "ar/clsARInvoice.h"
#include "bank/BankReconciliation.h"
#include "gl/GLJournal.h"
#include "gl/GLProcess.h"
#include "jc/clsJCDetail.h"
#include "pr/Payroll.h"
#include "pr/clsPRCalculation.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"

namespace {

// A firm whose ledger agrees with its invoices: so it must after everything that is done with them.
class DosFirmTest : public DosBooksOf<CompanyTest> {
protected:
    // What is owed to vendors, reckoned from the invoices and not from the ledger. Transactions
    // still waiting have another type and stay out, since the ledger does not hold them yet. The
    // discount is added back because an open invoice is owed in full until it is paid: 500 with a
    // discount of 10 counts as 490 + 10, and after a check for 490 with 10 taken it comes to 0.
    static Money Payable() {
        Money sum;
        clsAPInvoice row;
        for (clsAPInvoice& i : Each(row))
            if (i.InvType() == 1)
                sum += i.AdjustedNet() + i.DiscountAmount() - i.AmountPaid() - i.DiscountTaken();
        return sum;
    }
    // The same for customers, over the processed invoices. A credit memo lowers the sum: the 30 of
    // invoice 3 in the first test counts as -30.
    static Money Receivable() {
        Money sum;
        clsARInvoice row;
        for (clsARInvoice& i : Each(row))
            if (i.Processed() == 1) sum += i.Balance();
        return sum;
    }
    // Checks the whole set of books at one moment; the text in what tells which step a failure
    // belongs to. It changes the data, because it posts to the ledger first, so a test that calls
    // it goes on with nothing left waiting from the steps before.
    void Balances(const char* what) {
        // The postings have to reach the ledger before any balance is read. Otherwise an invoice
        // already processed would count in Payable or Receivable but not in accounts 20000 and
        // 12000.
        const GLWaitingPostings w = CountGLPostings();
        EXPECT_TRUE(ProcessGLPostings(w.AP, w.AR, w.PR, w.GJ));
        EXPECT_EQ(OutOfBalance(), Money()) << what;
        EXPECT_EQ(Balance(20000), Payable()) << what;
        EXPECT_EQ(Balance(12000), Receivable()) << what;
        // A check must be worth exactly what its payments of type 1 add up to. The coalesce makes
        // a check without payments compare as 0 instead of NULL, so such a check passes only if
        // its own amount is 0.
        for (const Values& row : CompanyDatabase().Query(
                 R"(SELECT c."Check", c.Amount, (SELECT coalesce(sum(p.Amount),0) FROM "AP Payments" p )"
                 R"(WHERE p."Check"=c."Check" AND p.Type=1) FROM "AP Checks" c)"))
            EXPECT_EQ(row[1].ToMoney(), row[2].ToMoney()) << what << " check " << row[0].ToInt();
        // Collects what was paid on job lines over all the invoices, to be held against the total
        // of JC Payments at the end; cash starts afresh for each invoice.
        Money onJobs;
        clsAPInvoice r;
        for (clsAPInvoice& i : Each(r)) {
            Money cash;
            for (clsAPLine& line : i.Lines()) {
                EXPECT_EQ(line.PaymentAmount(), line.AmountPaid()) << what;
                // Lines without an account number do not count towards the cash, so the invoice's
                // own AmountPaid must be covered by the lines that have one.
                if (line.Account()) cash += line.AmountPaid();
                if (!line.Job().isEmpty() && i.InvType() == 1) onJobs += line.AmountPaid();
            }
            EXPECT_EQ(cash, i.AmountPaid()) << what << qPrintable(i.Invoice());
        }
        // One total for all jobs, so two errors that cancel out would not show here. Once the
        // invoices are gone onJobs is 0, and the table may be empty: SQL then gives NULL for the
        // sum, which has to read as no money.
        EXPECT_EQ(CompanyDatabase().QueryValue(R"(SELECT sum(Amount) FROM "JC Payments")").ToMoney(), onJobs)
            << what;
    }
};

// Takes one firm through the life of its books: conversion, processing, release of retainage,
// payment, voiding, deletion, payroll and a second conversion. Balances is called after the steps
// that move money, so the first failing label points to the step that broke the agreement.
TEST_F(DosFirmTest, BooksAgreeWhateverIsDoneNext) {
    Write("GLINFO2.DA1", {"9,2010"});
    // The side is 1 for an account that grows by debits and 2 for one that grows by credits, and
    // the balance is given as a positive number on that side.
    const auto account = [](int number, int kind, const char* name, int side, double balance) {
        return Record(32, {{1, number}, {3, kind}, {4, name}, {6, side}, {7, 1}, {11, balance}});
    };
    Write("GENINFO.DA1", {Record(22, {{2, 700},
                                      {3, 1.5},
                                      {5, 12},
                                      {6, "ACME BUILDERS"},
                                      {7, "12 MAIN ST"},
                                      {8, "DENVER, CO 80202"},
                                      {9, ""},
                                      {10, "84-1234567CO-7654321"},
                                      {11, 91510},
                                      {12, 90610},
                                      {13, 91210},
                                      {20, 20000},
                                      {21, 10100},
                                      {22, 42900}})});
    // The codes are in small letters here, yet the invoices are looked up below as ACME and BOB,
    // so the test also covers the change to capitals.
    Write("APVENDOR.DA1",
          {Record(22, {{1, "acme"}, {6, "ACME SUPPLY, INC"}, {7, ""}, {8, ""}, {9, ""}, {12, 5}}),
           Record(22, {{1, "bob"}, {6, "BOB THE SUB"}, {7, ""}, {8, ""}, {9, ""}})});
    // 1: 1000, 10% retainage, paid 450 w/o discount; 2: open with discount; 3: credit memo; 4: paid in full
    const auto inv = [](Fields f) {
        f.insert({{26, 90110}, {27, 93010}});
        return Invoice(f);
    };
    // An invoice without field 1 belongs to ACME, which Invoice fills in. Number 1 still owes 1000
    // - 100 held - 450 paid = 450. Number 7 has two lines, 70 and -70, which cancel to 0, so it
    // must count as paid although no check exists for it.
    Write("APNVOICE.DA1",
          {inv({{1, "bob"},
                {2, 1},
                {6, 42000},
                {16, 1200015},
                {31, 1000},
                {41, 1000},
                {51, 1000},
                {55, 10},
                {56, -100},
                {59, 1},
                {61, 501},
                {62, 450},
                {63, 90510}}),
           inv({{2, 2},
                {6, 42000},
                {7, 42000},
                {16, 1200015},
                {31, 333.33},
                {41, 333.33},
                {32, 166.67},
                {51, 500},
                {52, -10},
                {54, 2},
                {60, 1}}),
           inv({{2, 3}, {6, 42000}, {31, -50}, {51, -50}}),
           inv({{2, 4},
                {6, 42000},
                {16, 1200015},
                {31, 300},
                {41, 250},
                {51, 300},
                {61, 502},
                {62, 300},
                {63, 90510}}),
           inv({{2, 5}, {6, 42000}, {31, 80}, {51, 80}}), inv({{2, 6}, {6, 42000}, {31, 70}, {51, 70}}),
           inv({{2, 7}, {6, 42000}, {7, 42000}, {31, 70}, {32, -70}, {51, 0}})});
    // These wait to be processed and are not part of the 1050 below. Number 8 is new and already
    // has check 800, number 5 goes from 80 to 90, and number 6 carries the same code 2 that
    // MakePending uses further down to delete an invoice.
    Write("APTRAN.DA1", {inv({{2, 8},
                              {5, 1},
                              {6, 42000},
                              {16, 1200015},
                              {31, 100},
                              {41, 100},
                              {51, 100},
                              {52, -2},
                              {61, 800},
                              {62, 100},
                              {63, 91010},
                              {64, -2}}),
                         inv({{2, 5}, {5, 3}, {6, 42000}, {31, 90}, {51, 90}}),
                         inv({{2, 6}, {5, 2}, {6, 42000}, {31, 70}, {51, 70}})});
    Write("APCHECK.DA1", {Record(12, {{1, ""}, {2, 800}, {4, ""}})});
    // payable: 450 + 500 - 50 + 80 + 70 = 1050
    const auto sale = [](Fields f) {
        f.insert({{5, 90110}});
        return Sale(f);
    };
    Write("ARNVOICE.DA1", {sale({{2, 1}, {10, 1000}, {15, 400}, {3, 12}}), sale({{2, 2}, {10, 200}}),
                           sale({{2, 3}, {7, 2}, {10, 30}}), sale({{2, 4}, {10, 75}}),
                           sale({{2, 5}, {10, 60}, {15, 60}}), sale({{2, 6}, {10, 90}, {14, 40}})});
    Write("ARTRAN.DA1",
          {sale({{2, 2}, {8, 5}, {10, 220}, {15, 20}}), sale({{2, 4}, {8, 4}, {10, 75}}),
           sale({{2, 7}, {8, 1}, {10, 55}, {15, 55}}), sale({{2, 6}, {8, 3}, {10, 90}, {14, 40}})});
    // receivable 600+200-30+75+90 = 935
    Write("GLEDGER.DA1", {account(10000, 1, "ASSETS", 1, 0), account(10100, 0, "CASH", 1, 1115),
                          account(12000, 0, "RECEIVABLES", 1, 935), account(19999, 2, "TOTAL ASSETS", 1, 0),
                          account(20000, 0, "PAYABLES", 2, 1050), account(21000, 0, "PAYROLL", 2, 0),
                          account(30100, 0, "SALES", 2, 1000), account(42000, 0, "COSTS", 1, 0),
                          account(42900, 0, "DISCOUNTS", 2, 0)});
    const auto cost = [](double amount, int invoice, const char* name) {
        return Record(12,
                      {{1, 12}, {2, 15}, {3, 5}, {4, name}, {6, 90110}, {7, invoice}, {8, amount}, {11, 2}});
    };
    // The three costs with an invoice number repeat the amounts in field 41 of invoices 1, 2 and
    // 4: 1000, 333.33 and 250. Jobs and payables must start out in agreement, since Balances
    // compares the payments of the two.
    Write("JOBCOST.DA1",
          {Record(12, {{1, 12}, {3, 1}, {4, "JONES HOUSE"}}),
           Record(12, {{1, 12}, {2, 15}, {3, 2}, {4, "LUMBER"}, {5, 900}}), cost(1000, 1, "BOB THE SUB"),
           cost(333.33, 2, "ACME SUPPLY, INC"), cost(250, 4, "ACME SUPPLY, INC")});
    // She has earned 6900 so far this year, just short of the 7000 on which FUTA is due, so that
    // the next paycheck crosses the limit.
    Write("PREMPL.DA1",
          {Record(108, {{1, "ANN MILLER"}, {2, ""},      {3, ""},  {4, ""},    {5, "123-45-6789"},
                        {6, 44},           {7, 1},       {8, 2},   {12, "S"},  {13, 1},
                        {16, 91010},       {20, 25},     {23, 52}, {29, 5},    {38, 6900},
                        {47, 6900},        {51, 527.85}, {53, 90}, {62, 2000}, {71, 2000},
                        {75, 153},         {77, 20}})});
    Write("PRDEDUCT.DA1", {Record(62, {{1, 1},
                                       {3, 3},
                                       {5, 1},
                                       {6, ""},
                                       {7, ""},
                                       {8, "UNION DUES"},
                                       {10, 1},
                                       {13, 50},
                                       {16, 100},
                                       {17, 21000},
                                       {18, 21000},
                                       {26, 1},
                                       {27, 91010},
                                       {61, 20},
                                       {62, 90}})});
    Write("PRACCT.DA1", {Record(16, {{1, 10100},
                                     {2, 21000},
                                     {3, 21000},
                                     {4, 21000},
                                     {5, 21000},
                                     {6, 21000},
                                     {7, 21000},
                                     {8, 42000},
                                     {16, 21000}})});
    // The texts are pieces of the messages, not whole ones, and must be named before the run that
    // brings them up.
    User.Expect("Payroll data has been converted.");
    User.Expect("Data conversion has been completed.");
    ASSERT_TRUE(DosConversion(Dos.path()).Run());
    Balances("converted");
    clsAPInvoice nothing;
    ASSERT_TRUE(nothing.Read("=", "ACME", "7", clsAPInvoice::Processed));
    EXPECT_TRUE(nothing.Paid());

    APInvoiceRun run;
    EXPECT_TRUE(run.Process());
    Balances("AP processed");
    ARInvoiceBatch batch;
    EXPECT_TRUE(ProcessPendingInvoices(QDate(2010, 9, 15), batch));
    Balances("AR processed");
    // Only BOB's invoice 1 holds retainage, hence 1. The release leaves a transaction behind,
    // which takes effect when the invoice run after it is processed.
    EXPECT_EQ(ProcessRetainage(Retainage::Release), 1);
    EXPECT_TRUE(APInvoiceRun().Process());
    Balances("released");
    {
        APCheckRun pay;
        // BOB's invoice comes to 550 because the 100 released above is added to the 450 still
        // open; without the release it would be 450. ACME's is 500 less the discount of 10.
        pay.Choices = {{"ACME", "2", APCheckRun::Pay}, {"BOB", "1", APCheckRun::Pay}};
        pay.Date = QDate(2010, 9, 20);
        pay.FirstCheck = ControlInfo().NextCheckNumber();
        EXPECT_TRUE(pay.Process());
        EXPECT_EQ(pay.Cash, 490_usd + 550_usd);
        Balances("paid");
    }
    APCheckChanges changes;
    clsAPCheck row;
    // The list is filled first and processed afterwards, so the table is not changed while it is
    // being read. The five are checks 501, 502 and 800 from the files and the two written just
    // now.
    for (const clsAPCheck& c : Each(row))
        changes.Voids.append({c.Check(), c.Vendor(), c.CheckDate(), c.Amount()});
    changes.PostingDate = QDate(2010, 9, 20);
    EXPECT_EQ(changes.Voids.size(), 5);
    EXPECT_TRUE(changes.Process());
    Balances("voided");
    clsAPInvoice r;
    // Keys are gathered first because the next loop saves to the table that this one reads. Each
    // invoice is then read again by its key and turned into a pending deletion.
    QList<APInvoiceKey> keys;
    for (clsAPInvoice& i : Each(r)) keys.append({i.Vendor(), i.Invoice(), 1});
    for (const APInvoiceKey& k : keys) {
        clsAPInvoice i;
        ASSERT_TRUE(i.Read("=", k.Vendor, k.Invoice, 1));
        i.MakePending("2");
        i.SaveWhole();
    }
    // With the checks voided, nothing paid stands in the way of the totals: every invoice goes,
    // and the ledger must come back to zero payables.
    EXPECT_TRUE(APInvoiceRun().Process());
    Balances("deleted");
    EXPECT_EQ(clsAPInvoice().RecordCount(), 0);
    EXPECT_EQ(clsJCDetail().RecordCount(), 0); // the released retainage was charged once
    QList<int> receipts;
    for (const Values& v : CompanyDatabase().Query(R"(SELECT ReceiptID FROM "AR Receipts")"))
        receipts << int(v[0].ToInt());
    EXPECT_TRUE(ARReceiptVoids().Process(receipts));
    Balances("receipts voided");

    clsPRHistory pr;
    EXPECT_FALSE(pr.ReadUnprocessed());
    // The run has no record yet, which the failed read above confirms. Accounts and time card must
    // be in place before CalculatePayroll, and the card is read again afterwards to see the
    // results.
    SetPayrollAccounts(pr);
    TypeTimeCard("1", {{"", 40}});
    EXPECT_TRUE(clsPRCalculation().CalculatePayroll(pr));
    clsPRTimeCardHeader card;
    ASSERT_TRUE(card.Read("=", "1", pr.Process()));
    // Forty hours at 25 make 1000, and 5% of that goes to the 401(k). The year's pay is the
    // converted 6900 plus this 1000.
    EXPECT_EQ(card.x401k[ThisCard](), 50_usd);
    EXPECT_EQ(card.TaxableOtherDeductions[ThisCard](), 10_usd);
    EXPECT_EQ(card.RegularPay[YearToDate](), 7900_usd);
    // Only 100 of the 1000 is still below the limit, and 0.8% of it is 0.80.
    EXPECT_EQ(card.EmployersFUTA[ThisCard](), 0.8_usd); // the rest of 7000
    EXPECT_EQ(card.TaxableOtherDeductions[YearToDate](), 100_usd);
    // The file has one figure, 527.85, which is 7.65% of 6900. The 6.2% share of it is 427.80, and
    // 62.00 from this check makes 489.80, so Medicare must have been split off in the conversion.
    EXPECT_EQ(card.FICAWithholding[YearToDate](), 489.80_usd);

    // What was deleted here does not come back.
    User.Expect("keeps its ledger");
    User.Expect("or take it back with 'Handwritten Check'");
    User.Expect("Data conversion has been completed.");
    // Runs on the same files, which still hold every invoice deleted above. The counts must stay
    // at 0, or a second conversion would bring back what the user had removed.
    EXPECT_TRUE(DosConversion(Dos.path()).Run());
    EXPECT_EQ(clsAPInvoice().RecordCount(), 0);
    EXPECT_FALSE(clsARInvoice().Read("=", "42", "4", clsARInvoice::ProcessedCopy));
    EXPECT_EQ(clsJCDetail().RecordCount(), 0);
}

// Two vendors share check number 999 in the files, but a check here belongs to one vendor. The
// later one keeps the number, and the other's payments are gathered under a negative number.
TEST_F(DosFirmTest, VendorsPaidUnderOneNumberHaveChecksOfTheirOwn) {
    Write("GLINFO2.DA1", {"9,2010"});
    Write("GENINFO.DA1", {Record(22, {{6, "ACME BUILDERS"}, {11, 91510}, {20, 20000}, {21, 10100}})});
    const auto vendor = [](const char* code) {
        return Record(22, {{1, code}, {6, code}, {7, ""}, {8, ""}, {9, ""}});
    };
    Write("APVENDOR.DA1", {vendor("ACME"), vendor("BOB")});
    const auto paid = [](const char* to, int number, double amount, double held, int date) {
        return Invoice({{1, to},
                        {2, number},
                        {6, 42000},
                        {16, 1200015},
                        {31, amount},
                        {41, amount},
                        {51, amount},
                        {56, -held},
                        {61, 999},
                        {62, amount - held},
                        {63, date}});
    };
    // BOB's payment is the latest, so 999 stays his, for 1000 - 100 held = 900. ACME's two, 100
    // and 20, become one check of 120 and not two.
    Write("APNVOICE.DA1",
          {paid("ACME", 1, 100, 0, 82010), paid("BOB", 2, 1000, 100, 90310), paid("ACME", 3, 20, 0, 82710)});
    Write("APCHECK.DA1", {Record(12, {{1, ""}, {2, 999}, {4, ""}})});
    User.Expect("Vendor ACME, invoice 1: another check 999 is on file, so this one became -1\n"
                "Vendor ACME, invoice 3: another check 999 is on file, so this one became -1");
    User.Expect("Data conversion has been completed.");
    ASSERT_TRUE(DosConversion(Dos.path()).Run());
    clsAPCheck check;
    ASSERT_TRUE(check.Read("=", 999));
    EXPECT_EQ(check.Amount(), 900_usd);
    EXPECT_FALSE(check.Printed()); // the latest
    ASSERT_TRUE(check.Read("=", -1));
    EXPECT_EQ(check.Amount(), 120_usd);
    EXPECT_TRUE(check.Printed());

    EXPECT_EQ(ProcessRetainage(Retainage::Release), 1);
    EXPECT_TRUE(APInvoiceRun().Process());
    // The first pair is spelled out to give the list its type. Deleting these two leaves ACME's
    // invoice 3, the one record counted at the end, though it was paid by the same check -1 as
    // invoice 1.
    for (const auto& [code, number] : {std::pair("ACME", "1"), {"BOB", "2"}}) {
        clsAPInvoice invoice;
        ASSERT_TRUE(invoice.Read("=", code, number, clsAPInvoice::Processed));
        EXPECT_EQ(invoice.UnpaidBalance(), *code == 'B' ? 100_usd : 0_usd);
        invoice.MakePending("2");
        invoice.SaveWhole();
    }
    EXPECT_TRUE(APInvoiceRun().Process());
    EXPECT_EQ(clsAPInvoice().RecordCount(), 1);
}

// Shows both states of a converted pay item for one craft: before the user lists the jobs it is
// taken from everyone, afterwards only from time cards with that craft.
TEST_F(DosFirmTest, PayItemsForOneCraftGoByTheTimeCardsOnceTheyListTheJobs) {
    Write("GLINFO2.DA1", {"9,2010"});
    const auto employee = [](const char* name, int kind) {
        return Record(108, {{1, name},
                            {2, ""},
                            {3, ""},
                            {4, ""},
                            {5, name},
                            {6, 43},
                            {7, kind},
                            {12, "TE"},
                            {13, 1},
                            {20, 25},
                            {23, 52}});
    };
    Write("PREMPL.DA1", {employee("CARPENTER", 1), employee("LABORER", 1), employee("SECRETARY", 1),
                         employee("DRIVER", 5)});
    // The craft is a digit in text; subtracting '0' turns "1" into the number 1 for field 2. Jobs
    // stay "0" unless given, and only Harbor gives them.
    const auto pension = [](const char* name, const char* craft, double rate, const char* jobs = "0") {
        return Record(62, {{1, 1},
                           {2, *craft - '0'},
                           {3, 8},
                           {5, 3},
                           {6, craft},
                           {7, craft},
                           {8, name},
                           {10, 2},
                           {12, rate},
                           {17, PayrollAccount},
                           {18, PayrollAccount},
                           {19, jobs},
                           {20, jobs}});
    };
    Write("PRDEDUCT.DA1", {pension("CARPENTERS", "1", 0.05), pension("LABORERS", "2", 0.04),
                           pension("HARBOR", "3", 0.01, "12")});
    User.Expect("Employee 4, Driver, will not be paid until you choose Hourly or Salaried");
    User.Expect("and enter the craft on the time cards.  See \"Pay items for one craft\" in the help.\n\n"
                "Carpenters: craft 1\nLaborers: craft 2");
    User.Expect(
        "or they will not be taken.  See \"Pay items for one craft\" in the help.\n\nHarbor: craft 3");
    User.Expect("Payroll data has been converted.");
    User.Expect("Data conversion has been completed.");
    ASSERT_TRUE(DosConversion(Dos.path()).Run(true));

    AddPayrollAccount();
    SetPayrollPeriod({2010, 9, 17}, {2010, 9, 6}, {2010, 9, 12});
    TypeTimeCard("1", {{"12", 40, 0, "1"}});
    TypeTimeCard("2", {{"12", 40, 0, "2"}});
    TypeTimeCard("3", {{"", 40}});
    // Calculates the open payroll run and returns what each of the three employees was charged. It
    // is called twice on the same run, so a new calculation must replace the old rows; if it added
    // to them, the second answer would include the first. EXPECT_TRUE is used because ASSERT_TRUE
    // cannot stand in a function that returns a value.
    const auto charged = [] {
        clsPRHistory run;
        run.ReadUnprocessed();
        EXPECT_TRUE(clsPRCalculation().CalculatePayroll(run));
        QStringList amounts;
        for (const char* code : {"1", "2", "3"}) {
            Money sum;
            clsPRDeductionDetail row;
            for (const clsPRDeductionDetail& item : Each(row, "PrimaryKey", code, run.Process()))
                sum += item.TotalAmount();
            amounts << sum.ToText();
        }
        return amounts.join(u' ');
    };
    // On pay of 1000, 5% and 4% give 50 + 40 = 90, even for the secretary, who has no craft.
    // Harbor's 1% would add 10 and is not taken.
    EXPECT_EQ(charged(), u"$90.00 $90.00 $90.00");
    clsPRDeduction row;
    // Listing the jobs is what makes the craft on the card count. The carpenter then pays 50, the
    // laborer 40, and the secretary, whose card names no job, nothing.
    for (clsPRDeduction& item : Each(row)) {
        item.JobParse = "1-99";
        EXPECT_TRUE(item.Save());
    }
    EXPECT_EQ(charged(), u"$50.00 $40.00 $0.00");
}

// The bank has yet to see a check, a deposit, a journal entry, and two payroll checks, which no file holds.
TEST_F(DosFirmTest, TheFirstBankStatementsComeOutAsTheHelpTells) {
    Write("GLINFO2.DA1", {"9,2010"});
    Write("GENINFO.DA1", {Record(22, {{6, "ACME BUILDERS"}, {11, 91510}, {20, 20000}, {21, 10100}})});
    const auto account = [](int number, int side, double balance) {
        return Record(32, {{1, number}, {4, "ACCOUNT"}, {6, side}, {7, 1}, {11, balance}});
    };
    // Cash of 5000 and receivables of 740 equal payables of 270 and the 5470 in account 29000. The
    // 740 is 600 + 140 still due from customers, the 270 is 1000 - 450 - 280.
    Write("GLEDGER.DA1", {account(10100, 1, 5000), account(12000, 1, 740), account(20000, 2, 270),
                          account(29000, 2, 5470), account(30100, 2, 0), account(42000, 1, 0)});
    const auto entry = [](int number, double amount) {
        return Record(9, {{1, number}, {2, 3}, {3, 9.05}, {5, amount}, {6, "ENTRY"}});
    };
    Write("GLPOSTGJ.DA1", {entry(10100, 75), entry(30100, 75), entry(10100, -20), entry(42000, 20)});
    Fields paidTwice = {{2, 1}, {6, 42000}, {31, 1000}, {51, 1000}};
    paidTwice.insert({{61, 501}, {62, 450}, {63, 82010}, {65, 502}, {66, 280}, {67, 90310}});
    Write("APNVOICE.DA1", {Invoice(paidTwice)});
    Write("ARNVOICE.DA1", {Sale({{2, 1}, {10, 1000}, {15, 400}}), Sale({{2, 2}, {10, 200}, {15, 60}})});
    User.Expect("completed.\n\nSee \"What is left to do after a conversion\" in the help.");
    ASSERT_TRUE(DosConversion(Dos.path()).Run());
    // The three add up to 0, so cash in the ledger stays as it was, while the bank account gains
    // items that can be ticked one at a time.
    for (const Money check : {300_usd, -200_usd, -100_usd}) { // the sum, and each of them
        GeneralJournal journal;
        journal.Posting.PostingDate = QDate(2010, 9, 15);
        journal.Posting.Account = 10100;
        journal.Posting.Amount = check;
        JournalField wrong;
        ASSERT_TRUE(journal.Save(wrong));
    }

    MakeBankAccounts();
    clsBankAcct bank;
    ASSERT_TRUE(bank.MoveFirst());
    // What the bank had before any of the open items: 5000 in the books, plus the checks 450 and
    // 280, less the deposits 400 and 60.
    bank.OpeningBalance = 5270_usd;
    ASSERT_TRUE(bank.Save());
    // Works through one statement: ticks the items whose amounts are in shown, then expects no
    // difference and saves. Items are found by amount alone, so two with the same amount would
    // both be ticked. An ASSERT_TRUE that fails in here leaves only the lambda, and the test goes
    // on.
    const auto reconcile = [&](const QDate& end, Money closing, const QList<Money>& shown) {
        // The record is read again because saving the statement before may have changed it, above
        // all the opening balance for the next one.
        ASSERT_TRUE(bank.MoveFirst());
        bank.StatementEndDate = end;
        bank.ClosingBalance = closing;
        ASSERT_TRUE(bank.Save());
        BankReconciliation statement(bank);
        ASSERT_TRUE(statement.Gather(false));
        EXPECT_EQ(statement.FromBooks().Opening(), bank.OpeningBalance()); // the window advises it
        for (int list = 0; list < BankReconciliation::ListCount; ++list)
            for (int item = 0; item < int(statement.List(list).size()); ++item)
                if (shown.contains(statement.List(list)[size_t(item)].Amount)) statement.Toggle(list, item);
        EXPECT_EQ(statement.Proof(), 0_usd);
        ASSERT_TRUE(statement.Save());
    };
    // 5270 - 450 + 400 + 75 + 300 = 5595. October must follow, as it starts from this balance:
    // 5595 - 280 + 60 - 200 = 5175. The entries of -20 and -100 stay open.
    reconcile({2010, 9, 30}, 5595_usd, {450_usd, 400_usd, 75_usd, 300_usd});
    reconcile({2010, 10, 31}, 5175_usd, {280_usd, 60_usd, -200_usd});
}

// Converts a ledger alone first and the invoices later. The ledger is then kept, and the message
// must name the amounts by which it falls short of them.
TEST_F(DosFirmTest, ALaterConversionNamesWhatTheLedgerLacksOfItsInvoices) {
    const auto account = [](int number, int side, double balance) {
        return Record(32, {{1, number}, {4, "ACCOUNT"}, {6, side}, {7, 1}, {11, balance}});
    };
    Write("GLEDGER.DA1", {account(10100, 1, 500), account(12000, 1, 10), account(20000, 2, 10),
                          account(29000, 2, 500), account(30100, 2, 0), account(42000, 1, 0)});
    User.Expect("Data conversion has been completed.");
    ASSERT_TRUE(DosConversion(Dos.path()).Run());

    const auto bill = [](int number, double gross) {
        return Invoice({{2, number}, {6, 42000}, {31, gross}, {51, gross}, {61, 501}, {62, 400}});
    };
    // Payables now come to 10 + 600 and receivables to 10 + 440, while the ledger has 10 in each,
    // so 600 and 440 are missing. Cash lacks 60 received less 400 paid, a credit of 340.
    Write("APNVOICE.DA1", {Invoice({{2, 1}, {6, 42000}, {31, 10}, {51, 10}}), bill(2, 1000)});
    Write("ARNVOICE.DA1", {Sale({{2, 1}, {10, 10}}), Sale({{2, 2}, {10, 500}, {15, 60}})});
    Write("ARTRAN.DA1", {Sale({{2, 2}, {8, 3}, {14, 40}})}); // paid in the ledger
    User.Expect("keeps its ledger");
    User.Expect("Accounts Payable, 20000: $600.00 credit\nAccounts Receivable, 12000: $440.00 debit\n"
                "Cash, 10100: $340.00 credit");
    ASSERT_TRUE(DosConversion(Dos.path()).Run());
    // Enters the missing amounts by hand, each on the account's own side, so the credit to cash is
    // -340. Debits of 1000 + 440 equal credits of 600 + 500 + 340. The entries balance only
    // together, which is why Balances comes after the loop.
    for (const auto& [number, amount] : {std::pair{20000, 600_usd},
                                         {42000, 1000_usd},
                                         {12000, 440_usd},
                                         {30100, 500_usd},
                                         {10100, -340_usd}}) {
        GeneralJournal journal;
        journal.Posting.PostingDate = QDate(1998, 10, 15);
        journal.Posting.Account = number;
        journal.Posting.Amount = amount;
        JournalField wrong;
        ASSERT_TRUE(journal.Save(wrong));
    }
    Balances("entered");
    clsAPVendor vendor;
    ASSERT_TRUE(vendor.Read("=", "ACME"));
    // The 400 paid counts, not the 1000 billed.
    EXPECT_EQ(vendor.PurchasesThisYear(), 400_usd); // of the 1099
}

} // namespace
