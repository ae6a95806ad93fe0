/*
 * Converts small sets of DOS files into a company and checks what arrives in ledger, payables,
 * receivables, payroll and job cost. The first tests take the readers of fields, dates, states and
 * addresses alone; the others write files through the fixture, state the messages they expect, run
 * the conversion and read the records back. Several go on working with the result, by paying,
 * voiding, releasing retainage or deleting, and then convert again, because a later run may
 * neither double nor revive anything. Expected messages have to be stated before the run that
 * shows them.
 */
#include "DosBooks.h"

#include "ap/APCheckChanges.h"
#include "ap/APCheckRun.h"
#include "ap/APInvoiceRun.h"
#include "ap/RemovePaidItems.h"
#include "ap/Retainage.h"
#include "ap/clsAPCheck.h"
#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "ar/ARReceipts.h"
#include "ar/clsARInvoice.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCJob.h"
#include "pr/PayrollChecks.h"
#include "pr/RemovePaidHistory.h"
#include "pr/TaxFolder.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRTimeCardHeader.h"

namespace {

// Fields count from 1. A comma inside quotes does not split, the carriage return at the end is
// dropped, capitals become name case, and a place past the end reads as empty text.
TEST(DosFileTest, FieldsOfALine) {
    const DosRecord record(3, "\"ACME SUPPLY, CO\",123.45,\"\",7,-1.5D+2\r");
    EXPECT_TRUE(record.IsWhole(5));
    EXPECT_EQ(record.Text(1), "Acme Supply, Co");
    EXPECT_EQ(record.Amount(2), 123.45_usd);
    EXPECT_EQ(record.Text(3), "");
    EXPECT_EQ(record.Whole(4), 7);
    // D marks the exponent of a double-precision number in BASIC, so -1.5D+2 is -1.5 times 100.
    EXPECT_EQ(record.Number(5), -150);
    EXPECT_EQ(record.Text(9), "");
    // Bytes above 127 are read in the DOS code page, where A5 is Ñ and 90 is É; the name case then
    // applies to them as well.
    EXPECT_EQ(DosRecord(1, "\"MU\xA5OZ \x90MILE\"").Text(1), QStringLiteral("Muñoz Émile"));
    // A control character turns into a blank, which is why two blanks stand before the B.
    EXPECT_EQ(DosRecord(1, "\"ACE\x07 B\"").Text(1), "Ace  B");
    EXPECT_FALSE(DosRecord(1, "1,2x,3").IsWhole(3));
    EXPECT_FALSE(DosRecord(1, "1,1D+308,3").IsWhole(3)); // more than any amount or code
    EXPECT_EQ(DosRecord(1, "1,1D+308,3").Number(2), 0);
    // A quote that is never closed marks a line that was cut off.
    EXPECT_FALSE(DosRecord(1, "1,\"cut of").IsWhole(2));
}

// The number has lost its leading zero, so 70499 is 07/04/99, and the years 99 and 00 fall in 1999
// and 2000. A day past the month's end moves back to the last one: 23199 gives February 28 and
// 23100, in a leap year, February 29. Day 0 or month 13 gives no date at all.
TEST(DosFileTest, Dates) {
    for (const auto& [number, date] : {std::pair(123198, QDate(1998, 12, 31)),
                                       {70499, QDate(1999, 7, 4)},
                                       {10100, QDate(2000, 1, 1)},
                                       {23199, QDate(1999, 2, 28)},
                                       {23100, QDate(2000, 2, 29)},
                                       {10099, QDate()},
                                       {130199, QDate()},
                                       {120099, QDate()},
                                       {0, QDate()},
                                       {-5, QDate()}})
        EXPECT_EQ(DateFromMMDDYY(number), date) << number;
}

// The numbers are not the FIPS codes, in which RI is 44 and WY 56. Numbers outside the list give
// an empty text; the last check joins two of them, so both have to be empty.
TEST(DosFileTest, StatesAreCountedWithoutTerritories) {
    EXPECT_EQ(DosState(1), "AL");
    EXPECT_EQ(DosState(12), "HI");
    EXPECT_EQ(DosState(40), "RI");
    EXPECT_EQ(DosState(51), "WY");
    EXPECT_EQ(DosState(52), "PR");
    EXPECT_EQ(DosState(0) + DosState(53), "");
}

// City, state and zip are taken out of the last lines, and what cannot be split stays where it
// was. "Denver 80202" names no state, so the line is kept whole and only its zip is copied. Left
// shows the remaining three lines joined by bars, so empty ones count too.
TEST(DosFileTest, Addresses) {
    const struct {
        std::array<const char*, 3> Lines;
        const char *Left, *City, *State, *Zip;
    } cases[] = {{{"123 Main St", "Denver, CO 80202", ""}, "123 Main St||", "Denver", "CO", "80202"},
                 {{"PO Box 5", "Austin TX 78701-1234", ""}, "PO Box 5||", "Austin", "TX", "78701-1234"},
                 {{"Main St", "Denver", "Co 80202"}, "Main St||", "Denver", "CO", "80202"},
                 {{"Main St", "Austin, Texas", ""}, "Main St||", "Austin", "TX", ""},
                 {{"Main St", "Denver 80202", ""}, "Main St|Denver 80202|", "", "", "80202"},
                 {{"", "", ""}, "||", "", "", ""}};
    for (const auto& [lines, left, city, state, zip] : cases) {
        const DosAddress address(lines[0], lines[1], lines[2]);
        EXPECT_EQ(QStringList(address.Lines.begin(), address.Lines.end()).join(u'|'), left);
        EXPECT_EQ(address.City, city);
        EXPECT_EQ(address.State, state);
        EXPECT_EQ(address.Zip, zip);
    }
}

class DosConversionTest : public DosBooksOf<CompanyTest> {
protected:
    // The closing message is expected last, after those the test has already stated, so a test
    // names its own messages first and then calls this.
    void Convert(bool onlyPayroll = false) {
        User.Expect("Data conversion has been completed.");
        EXPECT_TRUE(DosConversion(Dos.path()).Run(onlyPayroll));
    }
    // Takes a snapshot of every table but the control information, for comparing the company
    // before and after a run. Each row begins with its table's name, so equal rows of two tables
    // stay distinct. Rows come in the order in which the database returns them, and the comparison
    // includes that order.
    static QList<Values> Everything() {
        QList<Values> rows;
        for (const Values& table : CompanyDatabase().Query(
                 "SELECT name FROM sqlite_master WHERE type = 'table' AND name <> 'Control Information'"))
            for (const Values& row : CompanyDatabase().Query("SELECT * FROM \"" + table[0].ToText() + "\""))
                rows << Values{table[0]} + row;
        return rows;
    }
    // Lets the database add up a whole column, so a cost that was brought in twice or left out
    // shows in the total.
    static Money SumOf(const char* column, const char* table) {
        return CompanyDatabase()
            .QueryValue(QStringLiteral(R"(SELECT sum("%1") FROM "%2")")
                            .arg(QLatin1String(column), QLatin1String(table)))
            .ToMoney();
    }
};

TEST_F(DosConversionTest, LedgerAndSettings) {
    // Place 3 holds month and day as a decimal, 11.05 for November 5, without a year. The open
    // period, 10,98 in GLINFO2.DA1, supplies it: November belongs to 1998, while March comes
    // before October and so means 1999. Of the five records three arrive. The fourth has -1 in
    // place 9, and the last names an account that the ledger lacks, which is told in a message.
    Write("GLPOST.DA1", {Record(9, {{1, 10100}, {2, 1}, {3, 11.05}, {4, 12}, {5, 20}, {6, "ACME  LUMBER"}}),
                         Record(9, {{1, 10100}, {2, 3}, {3, 3.15}, {5, -20.5}, {6, "RENT"}}),
                         Record(9, {{1, 10100}, {2, 4}, {3, 3.15}, {5, 1}, {6, ""}}),
                         Record(9, {{1, 10100}, {3, 3.15}, {5, 7}, {6, ""}, {9, -1}}),
                         Record(9, {{1, 77777}, {3, 3.15}, {5, 7}, {6, ""}})});
    User.Expect("Posting 77777 $7.00: not a posting account");
    // A date of another year, so that the check of SysDate below proves it was replaced by the
    // 101598 of GENINFO.DA1.
    ASSERT_TRUE(ControlInfo().TypeSysDate({2010, 9, 10}));
    Convert();

    const clsControlInfo& company = ControlInfo();
    EXPECT_EQ(company.CompanyName(), "Acme Builders");
    EXPECT_EQ(company.Address1() + u'|' + company.Address2() + u'|' + company.City(), "12 Main St||Denver");
    // Both tax numbers stand in one text of GENINFO.DA1, ten characters each, and have to be cut
    // apart.
    EXPECT_EQ(company.FederalTaxID(), "84-1234567");
    EXPECT_EQ(company.StateTaxID(), "CO-7654321");
    EXPECT_EQ(company.SysDate(), QDate(1998, 10, 15));
    EXPECT_EQ(company.CurrentlyOpenMonth(), 10);
    EXPECT_EQ(company.CurrentlyOpenYear(), 1998);
    EXPECT_EQ(company.NextCheckNumber(), 700);
    EXPECT_EQ(company.RetainageReceivableAccount(), 12500);
    EXPECT_EQ(company.ProfitLossCreditAccount(), 29000);
    EXPECT_TRUE(company.DefaultARIncomeAccount());

    EXPECT_EQ(Balance(10100), 500.25_usd);
    EXPECT_EQ(Balance(19999), 500.25_usd); // the total
    EXPECT_EQ(OutOfBalance(), Money());
    EXPECT_FALSE(clsGLAccount().Read("=", 99999));
    clsGLPosting posting;
    ASSERT_TRUE(posting.MoveFirst());
    EXPECT_EQ(posting.PostingDate(), QDate(1998, 11, 5));
    EXPECT_EQ(posting.Source(), "AP");
    EXPECT_EQ(posting.Description(), "Acme  Lumber");
    ASSERT_TRUE(posting.MoveNext());
    EXPECT_EQ(posting.PostingDate(), QDate(1999, 3, 15));
    EXPECT_EQ(posting.Amount(), -20.5_usd);
    ASSERT_TRUE(posting.MoveNext());
    EXPECT_EQ(posting.Source(), "GJ"); // any other is never processed
    EXPECT_FALSE(posting.MoveNext());
}

// Covers three degrees of missing data: a file that is gone, a line that breaks off inside a
// quoted text, and an invoice file that exists but has no records, which is reported as not
// present. Answering No leaves out payables as a whole, its vendors included, while the rest of
// the conversion goes on to its end.
TEST_F(DosConversionTest, WhatIsMissingIsTold) {
    QFile::remove(Dos.filePath("GLINFO2.DA1"));
    Write("APNVOICE.DA1", {});
    Write("GLEDGER.DA1", {"10100,0,0,\"CASH", Record(32, {{1, 10200}, {4, "BANK"}, {6, 1}})});
    User.Expect("GLINFO2.DA1 is missing");
    User.Expect("GLEDGER.DA1: line 1 cannot be read");
    User.Expect("APNVOICE.DA1 is not present.", AnswerNo);
    User.Expect("Accounts Payable was not converted.", AnswerNo);
    Convert();
    EXPECT_EQ(ControlInfo().CurrentlyOpenMonth(), 9); // not overwritten by nothing
    EXPECT_FALSE(clsAPVendor().MoveFirst());          // the module waits for a later run
    EXPECT_FALSE(clsJCJob().MoveFirst());             // and so do the costs of its invoices
    // The messages also go to a log in the company's folder, so they can be read after the boxes
    // are closed.
    QFile log(Folder.filePath("CONVERT.LOG"));
    ASSERT_TRUE(log.open(QFile::ReadOnly));
    EXPECT_TRUE(log.readAll().contains("APNVOICE.DA1 is not present.\r\n"));

    // The folder holds company 1, so a session in company 2 is refused, and Run reports that by
    // returning false.
    Session().Company = 2;
    User.Expect("The files there are those of company 1.  Convert them in the company of that number");
    User.Expect("Data was NOT converted.");
    EXPECT_FALSE(DosConversion(Dos.path()).Run());
}

// Gives each module at least one record, including changes that wait for processing, so the
// snapshot compared at the end covers them together. A record that the second run added, dropped
// or altered would make the two lists differ.
TEST_F(DosConversionTest, ASecondRunAddsNothing) {
    Write("GLPOST.DA1", {Record(9, {{1, 10100}, {3, 11.05}, {5, 20}, {6, "RENT"}}),
                         Record(9, {{1, 20000}, {3, 11.05}, {5, 20}, {6, "RENT"}})});
    Write("APNVOICE.DA1", {Invoice({{2, 7},
                                    {6, 42000},
                                    {16, 1200015},
                                    {31, 100},
                                    {41, 100},
                                    {51, 100},
                                    {61, 501},
                                    {62, 100},
                                    {63, 101098}})});
    Write("ARNVOICE.DA1", {Sale({{2, 7}, {10, 100}, {15, 40}})});
    Write("ARTRAN.DA1", {Sale({{2, 8}, {8, 1}, {10, 50}, {15, 50}}), Sale({{2, 7}, {8, 3}, {14, 10}})});
    Write("ARRECURR.DA1", {"\"MONTHLY\",\"\""});
    Write("ARTRAN1.DA1", {Sale({{2, 9}, {10, 50}})});
    Write(
        "PREMPL.DA1",
        {Record(108,
                {{1, "ANN MILLER"}, {13, 1}, {16, 81598}, {38, 4000}, {47, 4000}, {62, 1000}, {71, 1000}})});
    Write("PRDEDUCT.DA1",
          {Record(62, {{1, 1}, {3, 3}, {5, 1}, {8, "UNION DUES"}, {27, 81598}, {61, 5}, {62, 20}})});
    Write("JOBCOST.DA1",
          {Record(12, {{1, 12}, {2, 15}, {3, 5}, {4, "ACME SUPPLY, INC"}, {7, 7}, {8, 100}, {11, 2}})});
    User.Expect("Payroll data has been converted.");
    Convert();
    const QList<Values> first = Everything();
    // Two empty snapshots would be equal as well; this makes sure the first run brought something
    // to compare.
    EXPECT_GT(first.size(), 30);
    // The second run leaves the ledger alone and says so, and its closing message adds that
    // earlier invoices were not updated. It does not announce payroll again.
    User.Expect("keeps its ledger");
    User.Expect("completed.\n\nInvoices from an earlier conversion were not updated");
    EXPECT_TRUE(DosConversion(Dos.path()).Run());
    EXPECT_TRUE(Everything() == first);
}

TEST_F(DosConversionTest, TheLedgerComesOnceThoughTwoConvertIt) {
    QFile::remove(Dos.filePath("GLINFO2.DA1"));
    Write("GLPOST.DA1", {Record(9, {{1, 10100}, {2, 3}, {3, 11.05}, {5, 20}, {6, "RENT"}}),
                         Record(9, {{1, 42000}, {2, 3}, {3, 11.05}, {5, -20}, {6, "RENT"}})});
    // The second conversion runs from inside the first one's message, at a point where the first
    // has begun but not yet posted. It shows the same message and then its own closing one, so
    // both texts are expected twice, the last by Convert. The two postings must still come to 2,
    // not 4.
    User.Expect("GLINFO2.DA1 is missing", AnswerOK, [this] { DosConversion(Dos.path()).Run(); });
    User.Expect("GLINFO2.DA1 is missing");
    User.Expect("Data conversion has been completed.");
    Convert();
    EXPECT_EQ(clsGLPosting().RecordCount(), 2);
}

// Removes converted records in the ways the program offers: an employee is deleted, payroll
// history, paid invoices and paid receipts are cleared, invoice 8 is deleted and the cost of
// invoice 9 moves to another job. The DOS files still hold all of it, and a further run may bring
// none of it back.
TEST_F(DosConversionTest, WhatIsGoneDoesNotComeBack) {
    const auto costing = [](int number) {
        return Fields{{2, number}, {6, 42000}, {16, 1200015}, {31, 100}, {41, 100}, {51, 100}};
    };
    Fields paid = costing(7);
    // Check 501 pays invoice 7 on October 5, before the first clearing date used below. Invoices 8
    // and 9 stay open.
    paid.insert({{61, 501}, {62, 100}, {63, 100598}});
    Write("APNVOICE.DA1", {Invoice(paid), Invoice(costing(8)), Invoice(costing(9))});
    const auto cost = [](int number) {
        return Record(12,
                      {{1, 12}, {2, 15}, {3, 5}, {4, "ACME SUPPLY, INC"}, {7, number}, {8, 100}, {11, 2}});
    };
    Write("JOBCOST.DA1", {cost(7), cost(8), cost(9)});
    Write("ARNVOICE.DA1", {Sale({{2, 7}, {10, 100}, {15, 100}})});
    Write(
        "PREMPL.DA1",
        {Record(108,
                {{1, "ANN MILLER"}, {13, 1}, {16, 81598}, {38, 4000}, {47, 4000}, {62, 4000}, {71, 4000}})});
    User.Expect("Payroll data has been converted.");
    Convert();
    clsPREmployee left;
    ASSERT_TRUE(left.Read("=", "1"));
    left.Delete();
    EXPECT_EQ(RemovePaidHistory({1998, 1, 1}), 1);
    clsAPInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "ACME", "8", clsAPInvoice::Processed));
    // Type 2 is a deletion and takes effect when the run processes it; type 1, used for invoice 9,
    // is a change.
    invoice.MakePending("2");
    invoice.SaveWhole();
    ASSERT_TRUE(invoice.Read("=", "ACME", "9", clsAPInvoice::Processed));
    invoice.MakePending("1");
    invoice.Lines().front().Job = "13"; // where the cost belongs
    invoice.SaveWhole();
    ASSERT_TRUE(APInvoiceRun().Process());
    APCheckRun pay;
    pay.Choices = {{"ACME", "9", APCheckRun::Pay}};
    // One day after the date up to which paid items are cleared first, so invoice 9 outlives that
    // clearing and goes only in the second pass of the loop.
    pay.Date = QDate(1998, 10, 16);
    pay.FirstCheck = 800;
    ASSERT_TRUE(pay.Process());
    EXPECT_EQ(RemovePaidItems({1998, 10, 15}), 1);
    EXPECT_EQ(RemovePaidReceipts({1998, 10, 15}), 1);
    // The first pass clears up to October 15 and finds nothing more, so invoice 9 is still on file
    // when the conversion runs. The second clears up to October 16, which removes it, and converts
    // once more. Both times the company has to equal the snapshot taken just before.
    for (const int removed : {0, 1}) { // invoice 9
        EXPECT_EQ(RemovePaidItems({1998, 10, 15 + removed}), removed);
        const QList<Values> kept = Everything();
        User.Expect("keeps its ledger");
        Convert();
        EXPECT_TRUE(Everything() == kept);
    }
}

// Payables

TEST_F(DosConversionTest, ChecksOfTheCompanyStayAsTheyAre) {
    clsAPCheck check;
    check.AddNew();
    check.Check = 501;
    check.Vendor = "BOB";
    check.Amount = 70_usd;
    ASSERT_TRUE(check.Save());
    Write("APNVOICE.DA1",
          {Invoice({{2, 7}, {6, 42000}, {31, 100}, {51, 100}, {61, 501}, {62, 100}, {63, 101098}})});
    User.Expect("Vendor ACME, invoice 7: another check 501 is on file, so this one became -1");
    Convert();
    ASSERT_TRUE(check.Read("=", 501));
    EXPECT_EQ(check.Amount(), 70_usd);
    ASSERT_TRUE(check.Read("=", -1));
    EXPECT_EQ(check.Amount(), 100_usd);
    EXPECT_FALSE(check.Cleared()); // the bank may still have to
}

// Codes are put in capitals and cut to six characters. acmesupply becomes ACMESU; acmesupplies
// would become the same, so its last character gives way to a digit: ACMES1. Equal names are told
// apart in a similar way, by #2, and an empty one is filled in.
TEST_F(DosConversionTest, Vendors) {
    const auto vendor = [](const char* code, const char* name) {
        return Record(22, {{1, code}, {4, "84-1234567"}, {6, name}, {7, ""}, {8, ""}, {9, ""}, {15, 8}});
    };
    // Two vendors share this name of 60 letters. The test states no message for them, so they have
    // to come over without one.
    const QByteArray tooLong(60, 'A');
    Write("APVENDOR.DA1", {vendor("acmesupply", "SMITH"), vendor("acmesupplies", "SMITH"), vendor("42", ""),
                           vendor("a", tooLong.constData()), vendor("b", tooLong.constData())});
    // The invoice carries the long code, in capitals though the vendor file has small letters, and
    // must still end up with the vendor whose code was changed to ACMES1.
    Write("APNVOICE.DA1", {Invoice({{1, "ACMESUPPLIES"}, {2, 1}, {51, 10}, {6, 42000}, {31, 10}})});
    Convert();
    clsAPVendor found;
    ASSERT_TRUE(found.Read("=", "ACMESU"));
    EXPECT_EQ(found.Name(), "Smith");
    EXPECT_EQ(found.FedID(), "84-1234567");
    // Place 15 holds a rate in percent: 8 percent of 1,000.00 is 80.00.
    EXPECT_EQ(found.WorkersComp(1000_usd), 80_usd);
    ASSERT_TRUE(found.Read("=", "ACMES1"));
    EXPECT_EQ(found.Name(), "Smith #2");
    EXPECT_EQ(found.Type(), "S");
    ASSERT_TRUE(found.Read("=", "42"));
    EXPECT_EQ(found.Name(), "unknown vendor");
    EXPECT_TRUE(clsAPInvoice().Read("=", "ACMES1", "1", clsAPInvoice::Processed));
}

// An invoice has ten slots for its lines, and the places of a slot run in step: account from 6,
// job and category from 16, ledger amount from 31, job amount from 41. Place 51 is the gross, 52
// the discount and 56 the retainage, the last two negative. Places 61 to 64 are a check: number,
// amount before discount, date and discount.
TEST_F(DosConversionTest, DiscountAndRetainageOfInvoices) {
    Write(
        "APNVOICE.DA1",
        {Invoice({{2, 1},
                  {6, 42000},
                  {7, 42000},
                  {16, 1200015},
                  {31, 333.33},
                  {32, 666.67},
                  {41, 333.33},
                  {51, 1000},
                  {52, -20},
                  {61, 501},
                  {62, 1000},
                  {63, 101098},
                  {64, -20}}),
         Invoice({{2, 2},
                  {6, 42000},
                  {7, 42000},
                  {16, 1200015},
                  {17, 1200016},
                  {31, 600},
                  {32, 400},
                  {41, 600},
                  {42, 400},
                  {51, 1000},
                  {56, -100}}),
         Invoice({{2, 3}, {6, 42000}, {31, 90}, {51, 100}}),
         Invoice({{2, 4}, {6, 42000}, {31, 100}, {51, 100}, {52, -2}, {61, 502}, {62, 100}, {63, 101098}})});
    // The line of invoice 3 charges 90.00 against a gross of 100.00, and the user is asked to put
    // that right.
    User.Expect("Please change invoice 3");
    Convert();

    clsAPInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "ACME", "1", clsAPInvoice::Processed));
    EXPECT_TRUE(invoice.Paid());
    // The check is entered with 1,000.00 and a discount of -20.00, so its cash is 980.00.
    EXPECT_EQ(invoice.AmountPaid(), 980_usd);
    EXPECT_EQ(invoice.DiscountTaken(), 20_usd);
    EXPECT_EQ(invoice.DateProcessed(), QDate(1998, 10, 1));
    EXPECT_EQ(invoice.Lines().size(), 2u);
    // The payment is spread over lines of 333.33 and 666.67, which cannot share it evenly. The
    // sums have to match the check to the cent, and each line's payments have to agree with its
    // own paid amount.
    Money cash, discount;
    for (clsAPLine& line : invoice.Lines()) {
        EXPECT_EQ(line.PaymentAmount(), line.AmountPaid());
        cash += line.AmountPaid();
        discount += line.DiscountTaken();
    }
    EXPECT_EQ(cash, 980_usd);
    EXPECT_EQ(discount, 20_usd);
    clsAPCheck check;
    ASSERT_TRUE(check.Read("=", 501));
    EXPECT_EQ(check.Amount(), 980_usd);
    EXPECT_TRUE(check.Printed());

    ASSERT_TRUE(invoice.Read("=", "ACME", "2", clsAPInvoice::Processed));
    EXPECT_FALSE(invoice.Paid());
    // The 100.00 held back is spread in proportion to the lines: 60.00 of 600.00 and 40.00 of
    // 400.00, which leaves 540.00 and 360.00.
    EXPECT_EQ(invoice.Lines().front().Amount(), 540_usd);
    EXPECT_EQ(invoice.Lines().front().RetainageAmount(), 60_usd);
    EXPECT_EQ(invoice.Lines().back().Amount(), 360_usd);

    ASSERT_TRUE(invoice.Read("=", "ACME", "4", clsAPInvoice::Processed));
    EXPECT_TRUE(invoice.Paid()); // without the discount, which was lost
    EXPECT_EQ(invoice.DiscountAmount(), Money());
}

// Only the third slot is used, with 300.00 for the ledger and 250.00 for the job. As the amounts
// differ, one line cannot hold both: the first takes the account without a job, the second the
// job. Place 18 packs job and category into one number, 1200015 being 12 times 100000 plus 15.
// Both are stored right-aligned in six characters.
TEST_F(DosConversionTest, JobCostsStandOnLinesOfTheirOwn) {
    Write("APNVOICE.DA1", {Invoice({{2, 1}, {8, 42000}, {18, 1200015}, {33, 300}, {43, 250}, {51, 300}})});
    Convert();
    clsAPInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "ACME", "1", clsAPInvoice::Processed));
    ASSERT_EQ(invoice.Lines().size(), 2u);
    EXPECT_EQ(invoice.Lines().front().Account(), 42000);
    EXPECT_EQ(invoice.Lines().front().Job(), "");
    EXPECT_EQ(invoice.Lines().back().Job(), "    12");
    EXPECT_EQ(invoice.Lines().back().Category(), "    15");
    EXPECT_EQ(invoice.Lines().back().Class(), "M");
    EXPECT_EQ(invoice.Lines().back().Amount(), 250_usd);
}

// A check that pays what waits counts once, when that is processed.
TEST_F(DosConversionTest, TransactionsAreProcessedLater) {
    Write("APTRAN.DA1",
          {Invoice({{2, 8},
                    {5, 1},
                    {6, 42000},
                    {31, 1000},
                    {51, 1000},
                    {52, -20},
                    {61, 800},
                    {62, 1000},
                    {63, 101098},
                    {64, -20}}),
           Invoice({{2, 1}, {5, 3}, {6, 42000}, {31, 30}, {51, 30}}), Invoice({{2, 9}, {5, 1}, {4, -1}})});
    // Check 800 stands here and in the invoice above, which is how it could be counted twice. The
    // record of check 900 is followed by a line of another layout, which must not be taken for a
    // check.
    Write("APCHECK.DA1", {Record(12, {{1, ""}, {2, 900}, {4, ""}, {5, 1}}), "\"a line of it\"",
                          Record(12, {{1, ""}, {2, 800}, {4, ""}})});
    Convert();
    clsAPCheck check;
    ASSERT_TRUE(check.Read("=", 800));
    // Until the invoice is processed the check is on file with nothing on it. Processing adds the
    // 1,000.00 less 20.00 discount, once.
    EXPECT_EQ(check.Amount(), Money());
    EXPECT_FALSE(check.Printed());

    APInvoiceRun run;
    EXPECT_TRUE(run.Process());
    ASSERT_TRUE(check.Read("=", 800));
    EXPECT_EQ(check.Amount(), 980_usd);
    clsAPInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "ACME", "8", clsAPInvoice::Processed));
    EXPECT_TRUE(invoice.IsPaidOff());
    // The invoice came over with 10.00 and the pending change raised it to 30.00.
    ASSERT_TRUE(invoice.Read("=", "ACME", "1", clsAPInvoice::Processed));
    EXPECT_EQ(invoice.Gross(), 30_usd);
    EXPECT_FALSE(clsAPInvoice().Read("=", "ACME", "9", clsAPInvoice::Pending));
}

// Receivables

TEST_F(DosConversionTest, SalesAndTheirPayments) {
    Write("ARNVOICE.DA1", {Sale({{2, 1}, {7, 2}, {10, 100}, {15, 100}}), Sale({{2, 2}, {10, 100}, {15, 40}}),
                           Sale({{2, 3}, {10, 100}}), Sale({{1, "NOBODY"}, {2, 4}, {10, 100}}),
                           Sale({{2, 5}, {8, -1}, {10, 100}})});
    Write("ARTRAN.DA1", {Sale({{2, 2}, {8, 5}, {10, 90}, {15, 50}}), Sale({{2, 3}, {8, 3}, {14, 25}})});
    User.Expect("No customer for invoice NOBODY 4");
    Convert();

    clsARInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "42", "1", clsARInvoice::ProcessedCopy));
    EXPECT_EQ(invoice.InvType(), clsARInvoice::CreditMemos);
    EXPECT_EQ(invoice.Amount(), -100_usd);
    EXPECT_EQ(invoice.TotalPayments(), -100_usd);
    EXPECT_TRUE(invoice.Paid());
    EXPECT_EQ(invoice.CashAccount(), 10100);
    // The change brings 10.00 more.
    ASSERT_TRUE(invoice.Read("=", "42", "2", clsARInvoice::PendingCopy));
    EXPECT_EQ(invoice.TotalPayments(), 50_usd);
    // The change lists 50.00 as paid in all and 40.00 had come over already, so the payment it
    // adds is the difference.
    EXPECT_EQ(invoice.Payments().back().Amount(), 10_usd);
    // The payment is in the ledger.
    ASSERT_TRUE(invoice.Read("=", "42", "3", clsARInvoice::ProcessedCopy));
    // Unlike the change, a payment is posted during the conversion: 100.00 less 25.00, with two
    // postings, one for each side of the entry.
    EXPECT_EQ(invoice.Balance(), 75_usd);
    EXPECT_EQ(clsGLPosting().RecordCount("AR"), 2);
    EXPECT_FALSE(invoice.Read("=", "42", "5", clsARInvoice::ProcessedCopy));
}

// Or the money would leave the ledger's cash, but not the bank.
TEST_F(DosConversionTest, WhatIsPaidIsNotDeleted) {
    const Fields paid{{2, 7}, {6, 42000}, {31, 100}, {51, 100}, {61, 501}, {62, 40}, {63, 100598}};
    Fields deletion = paid;
    deletion[5] = 2;
    Write("APNVOICE.DA1", {Invoice(paid)});
    Write("APTRAN.DA1", {Invoice(deletion)});
    Write("ARNVOICE.DA1", {Sale({{2, 6}, {10, 100}, {15, 40}})});
    Write("ARTRAN.DA1", {Sale({{2, 6}, {8, 4}, {10, 100}, {15, 40}})});
    User.Expect("Deletion of invoice 7 of vendor ACME: void its checks");
    User.Expect("Deletion of invoice 6 of customer 42: You must void all payments");
    Convert();
    EXPECT_FALSE(clsAPInvoice().Read("=", "ACME", "7", clsAPInvoice::Pending));
    EXPECT_FALSE(clsARInvoice().Read("=", "42", "6", clsARInvoice::PendingCopy));
}

TEST_F(DosConversionTest, PaymentsThatWereLeftOutComeWithTheNextRun) {
    // The payment would be posted on the processing date, October 15, which lies before the open
    // month of November.
    Write("GLINFO2.DA1", {"11,98"}); // after the processing date
    Write("ARTRAN.DA1", {Sale({{2, 1}, {8, 3}, {14, 4}})});
    User.Expect("may not post to an earlier month");
    User.Expect("Please enter these payments by hand");
    Convert();
    // With October open the payment can be posted. The file still says 11,98, so this also relies
    // on a later run leaving the open month as it is.
    ControlInfo().Update([](clsControlInfo& settings) { settings.CurrentlyOpenMonth = 10; });
    // The first pass brings the payment that was left out, 10.00 less 4.00. The second must find
    // it done and leave the balance at 6.00.
    for (int run = 0; run < 2; ++run) {
        User.Expect("keeps its ledger");
        Convert();
        clsARInvoice invoice;
        ASSERT_TRUE(invoice.Read("=", "42", "1", clsARInvoice::ProcessedCopy));
        EXPECT_EQ(invoice.Balance(), 6_usd);
    }
}

// Neither the settings nor the sale name an income account. The invoices are then held back as a
// group and the user is told which accounts to enter.
TEST_F(DosConversionTest, ReceivablesWaitForTheirAccounts) {
    Write("ARINFO.DA1", {"0,0,0,0,0,0,0,0,0,0,0"});
    Write("ARNVOICE.DA1", {Sale({{2, 1}, {10, 100}, {20, 0}})});
    User.Expect("Please enter the income account and the cash account");
    Convert();
    EXPECT_FALSE(clsARInvoice().MoveFirst());
}

// Pays the rest of an invoice with a new check and then voids the old one, which works only if the
// converted payment is spread over the lines just as the program's own would be.
TEST_F(DosConversionTest, WhatCameOverCanBePaidAndVoided) {
    // 1,000.00 with 100.00 held back and 9.00 discount, of which 445.50 and 4.50 are paid
    Write("APNVOICE.DA1", {Invoice({{2, 1},
                                    {6, 42000},
                                    {7, 42000},
                                    {16, 1200015},
                                    {31, 333.33},
                                    {32, 666.67},
                                    {41, 333.33},
                                    {51, 1000},
                                    {52, -9},
                                    {56, -100},
                                    {61, 501},
                                    {62, 450},
                                    {63, 101098},
                                    {64, -4.5}})});
    Write("ARNVOICE.DA1", {Sale({{2, 1}, {10, 100}, {15, 40}})});
    Convert();

    APCheckRun run;
    run.Choices = {{"ACME", "1", APCheckRun::Pay}};
    run.Date = QDate(1998, 10, 20);
    run.FirstCheck = ControlInfo().NextCheckNumber();
    ASSERT_TRUE(run.Process());
    // Of 1,000.00 less 100.00 held back, 900.00 can be paid. The old check settled 450.00, so
    // 450.00 remain, and of the discount of 9.00 the other 4.50: 445.50 in cash.
    EXPECT_EQ(run.Cash, 445.5_usd);
    EXPECT_EQ(run.Discounts, 4.5_usd);
    clsAPInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "ACME", "1", clsAPInvoice::Processed));
    EXPECT_TRUE(invoice.Paid());

    APCheckChanges changes;
    // The void names the check by number, vendor, date and cash, and the cash is the 450.00 less
    // 4.50 discount, not the amount as the DOS file has it.
    changes.Voids = {{501, "ACME", QDate(1998, 10, 10), 445.5_usd}};
    changes.PostingDate = run.Date;
    ASSERT_TRUE(changes.Process());
    ASSERT_TRUE(invoice.Read("=", "ACME", "1", clsAPInvoice::Processed));
    // Both checks have the same cash, so what is left after the void is the amount of one of them.
    // The lines have to add up to it as well.
    EXPECT_EQ(invoice.AmountPaid(), 445.5_usd);
    Money paid;
    for (const clsAPLine& line : invoice.Lines()) paid += line.PaymentAmount();
    EXPECT_EQ(paid, 445.5_usd);

    // Voiding the receipt of 40.00 that came over opens the sale again to its full 100.00.
    ASSERT_TRUE(ARReceiptVoids().Process({1}));
    clsARInvoice sale;
    ASSERT_TRUE(sale.Read("=", "42", "1", clsARInvoice::ProcessedCopy));
    EXPECT_EQ(sale.Balance(), 100_usd);
}

// Payroll

TEST_F(DosConversionTest, PayrollHistory) {
    // The first employee has earned in this quarter only: its run must not pass for the year's.
    const auto employee = [](const char* name, double year, double quarter) {
        return Record(108, {{1, name},
                            {5, "123456789"},
                            {6, 6},
                            {7, 1},
                            {12, "s"},
                            {13, 1},
                            {16, 81598},
                            {38, year},
                            {47, year},
                            {51, year * 0.0765},
                            {62, quarter},
                            {71, quarter},
                            {75, quarter * 0.0765}});
    };
    Write("PREMPL.DA1",
          {employee("NEW", 10000, 10000), Record(108, {{1, "GONE"}}), employee("OLD", 40000, 10000)});
    const auto deduction = [](Fields fields) {
        fields.insert({{2, 1}, {3, 3}, {6, ""}, {7, ""}, {8, "UNION DUES"}, {27, 81598}});
        return Record(62, fields);
    };
    // Both deductions are called UNION DUES but differ in terms, one taking 0.05 as a rate and the
    // other a fixed 5, so they need two codes, UNIOND and UNION1.
    Write("PRDEDUCT.DA1", {deduction({{1, 1}, {5, 20}, {10, 2}, {12, 0.05}}),
                           deduction({{1, 3}, {5, 3}, {13, 5}, {61, 30}, {62, 100}})});
    Write("PRACCT.DA1", {Record(16, {{1, 10100}, {4, 21000}, {8, 42000}})});
    User.Expect("Payroll data has been converted.");
    Convert(true);

    // Only payroll was asked for, so the vendor in the same folder stays out.
    EXPECT_FALSE(clsAPVendor().MoveFirst());
    EXPECT_EQ(clsPRHistory().RecordCount(), 2);
    clsPRHistory run;
    ASSERT_TRUE(run.MoveFirst());
    EXPECT_EQ(run.PostDate(), QDate(1998, 1, 1));
    const int year = run.Process();
    ASSERT_TRUE(run.MoveNext());
    EXPECT_EQ(run.PostDate(), QDate(1998, 7, 1));
    clsPRTimeCardHeader card;
    // NEW earned 10,000.00 in the year and in the quarter. Nothing is left for the time before, so
    // that run has no card for it.
    EXPECT_FALSE(card.Read("=", "1", year));
    ASSERT_TRUE(card.Read("=", "3", year));
    // 40,000.00 less 10,000.00. The DOS file has one sum for both taxes at 7.65 percent; it is
    // divided into 6.2 percent, 1,860.00, and 1.45 percent, 435.00.
    EXPECT_EQ(card.RegularPay[ThisCard](), 30000_usd);
    EXPECT_EQ(card.FICAWithholding[ThisCard](), 1860_usd);
    EXPECT_EQ(card.MedicareWithholding[ThisCard](), 435_usd);
    EXPECT_GT(card.EmployersFUTA[ThisCard](), Money());
    ASSERT_TRUE(card.Read("=", "3", run.Process()));
    EXPECT_EQ(card.RegularPay[ThisCard](), 10000_usd);
    EXPECT_EQ(card.RegularPay[YearToDate](), 40000_usd);
    EXPECT_EQ(card.EmployersFUTA[ThisCard](), Money()); // the year's limit was reached before
    EXPECT_FALSE(clsPREmployee().Read("=", "2"));
    EXPECT_TRUE(ChecksToVoid().isEmpty()); // sums are no checks

    clsPRDeduction dues;
    ASSERT_TRUE(dues.Read("=", "UNIOND"));
    EXPECT_EQ(dues.Amount(), 5);
    ASSERT_TRUE(dues.Read("=", "UNION1"));
    clsPRDeductionDetail detail;
    ASSERT_TRUE(detail.Read("=", "3", year, "UNION1", "*"));
    // 100.00 for the year less 30.00 for the quarter; the 30.00 follow in the quarter's run.
    EXPECT_EQ(detail.Amount[0](), 70_usd);
    ASSERT_TRUE(detail.Read("=", "3", run.Process(), "UNION1", "*"));
    EXPECT_EQ(detail.Amount[0](), 30_usd);
    // Places 1 and 5 bound the employees a deduction is for. From 1 to 20 there are employees 1
    // and 3, and from 3 to 3 one more, which makes three.
    EXPECT_EQ(clsPRDeductionAssignment().RecordCount(), 3);
    EXPECT_EQ(ControlInfo().PayrollMedicareWHAccount(), 21000);
    EXPECT_EQ(ControlInfo().PayrollSickPayExpenseAccount(), 42000);
}

TEST_F(DosConversionTest, PayrollWaitsForTheTaxTables) {
    Write("PREMPL.DA1",
          {Record(108, {{1, "ANN"}, {13, 1}, {16, 91510}, {38, 1000}, {47, 1000}, {51, 76.5}})});
    {
        // The tables are missing only while this object lives. The block ends before the second
        // attempt, which therefore finds them again.
        const TaxFolder withoutTables;
        User.Expect("Payroll was not converted.  The payroll tax tables");
        Convert(true);
        // Without tables no part of payroll comes over, not even the employees, so the next run
        // can start from nothing.
        EXPECT_EQ(clsPREmployee().RecordCount(), 0);
    }
    User.Expect("Payroll data has been converted.");
    Convert(true);
    clsPRTimeCardHeader card;
    ASSERT_TRUE(card.MoveFirst());
    // The 76.50 withheld on 1,000.00 is 62.00 and 14.50.
    EXPECT_EQ(card.MedicareWithholding[ThisCard](), 14.5_usd);
}

// HIGH has passed the wage limit for social security: 6.2 percent stops at 106,800.00 in 2010,
// which is 6,621.60, while Medicare goes on to 1.45 percent of the whole 120,000.00. In the
// quarter only Medicare, 145.00, was withheld, so the combined sum cannot be divided by a fixed
// ratio.
TEST_F(DosConversionTest, TheYearsPayAndItsTaxesComeOverWhole) {
    Write("PREMPL.DA1", {Record(108, {{1, "HIGH"},
                                      {13, 1},
                                      {16, 91510},
                                      {38, 120000},
                                      {47, 120000},
                                      {51, 6621.60 + 1740},
                                      {62, 10000},
                                      {71, 10000},
                                      {75, 145}}),
                         Record(108, {{1, "TIPPED"}, {13, 1}, {16, 91510}, {38, 28000}, {47, 30000}})});
    // Two payments for one period only. Place 62 tells whether the money was paid this year, and
    // the conversion gives the one already paid another frequency than the one still to come.
    const auto bonus = [](const char* name, double paid) {
        return Record(62, {{1, 1},
                           {3, 1},
                           {5, 1},
                           {6, ""},
                           {7, ""},
                           {8, name},
                           {9, 2},
                           {13, 500},
                           {27, 91510},
                           {62, paid}});
    };
    Write("PRDEDUCT.DA1", {bonus("EASTER", 500), bonus("CHRISTMAS", 0)});
    // Place 47 exceeds place 38 by 2,000.00 and the files do not tell what kind of pay that was,
    // so it is kept as other pay and the user is told.
    User.Expect("Employee 2: $2,000.00 of the gross pay before the quarter came over as taxable other pay, "
                "because its kind is not known.\nEaster, for one period only, has been paid.");
    User.Expect("Payroll data has been converted.");
    Convert(true);
    clsPRTimeCardHeader row;
    QMap<QString, QList<Money>> year;
    // A later card of the same employee replaces an earlier one in the map, so what remains are
    // the running totals of the last card read.
    for (const clsPRTimeCardHeader& card : Each(row))
        year[card.Employee().trimmed()] = {card.TotalPay(YearToDate), card.FICAWithholding[YearToDate](),
                                           card.MedicareWithholding[YearToDate]()};
    EXPECT_EQ(year["1"], (QList<Money>{120000_usd, 6621.6_usd, 1740_usd}));
    EXPECT_EQ(year["2"][0], 30000_usd);
    for (const auto& [code, frequency] : {std::pair("EASTER", u"SA"), {"CHRIST", u"OT"}}) {
        clsPRDeduction item;
        ASSERT_TRUE(item.Read("=", code));
        EXPECT_EQ(item.Frequency(), frequency) << code;
    }
}

// Job cost

TEST_F(DosConversionTest, JobCosts) {
    const auto cost = [](int category, double amount, int code, int billed) {
        return Record(12, {{1, 12},
                           {2, category},
                           {3, 5},
                           {4, "ACME SUPPLY, INC"},
                           {6, 90198},
                           {7, 77},
                           {8, amount},
                           {10, 1.25},
                           {11, code},
                           {12, billed}});
    };
    Write("JOBCOST.DA1",
          {Record(12, {{1, 12}, {3, 1}, {4, "JONES HOUSE"}, {5, 10}, {6, 20}, {7, 30}, {8, 5000}, {12, 40}}),
           Record(12, {{1, 12}, {2, 15}, {3, 2}, {4, "LUMBER"}, {5, 900}}),
           Record(12, {{1, 13}, {2, 90000}, {3, 2}, {4, "SHOP OVERHEAD"}}), cost(15, 100.10, 2, 1),
           cost(15, 50, 2, 0), cost(90000, 7, 9, 0),
           Record(12, {{1, 14}, {2, 1}, {3, 5}, {4, ""}, {8, 3}, {11, 1}})});
    Convert();
    clsJCJob job;
    ASSERT_TRUE(job.Read("=", "12"));
    EXPECT_EQ(job.Name(), "Jones House");
    // The markup for subcontracts stands in place 12, apart from the other three in places 5 to 7.
    EXPECT_EQ(job.Markup[2](), 40); // subcontracts
    ASSERT_TRUE(job.Read("=", "14"));
    EXPECT_EQ(job.Name(), "unknown job");
    clsJCCategory category;
    ASSERT_TRUE(category.Read("=", "12", "15"));
    EXPECT_EQ(category.Budget(), 900_usd);
    EXPECT_EQ(category.Actual(), 150.10_usd);
    ASSERT_TRUE(category.Read("=", "12", "90000"));
    EXPECT_EQ(category.Name(), "Shop Overhead");
    clsJCDetail detail;
    ASSERT_TRUE(detail.Read("=", "12", "15", "M", "ACME", "77"));
    // Two costs of the same job, category, class, vendor and invoice share one record: 100.10 and
    // 50.00 are added, as are twice 1.25 hours. It counts as billed though only the first of them
    // was.
    EXPECT_EQ(detail.Amount(), 150.10_usd);
    EXPECT_EQ(detail.Hours(), 2.5);
    EXPECT_TRUE(detail.Billed());
    EXPECT_TRUE(detail.Read("=", "12", "90000", "O", "ACME", "77"));
    EXPECT_TRUE(detail.Read("=", "14", "1", "L", "NONE", "0"));
}

// Each job bears what its invoices charge, and all that they bill once the retainage is released.
TEST_F(DosConversionTest, JobsBearRetainageOnceItIsReleased) {
    const auto vendor = [](const char* code, const char* name) {
        return Record(22, {{1, code}, {6, name}, {7, ""}, {8, ""}, {9, ""}});
    };
    Write("APVENDOR.DA1", {vendor("acme", "ACME"), vendor("beam1", "BEAM CO"), vendor("beam2", "BEAM CO")});
    // Fills one slot for each amount, in categories 15, 16 and so on, and puts overhead, which has
    // no job, into the tenth slot, places 15 and 40. A tenth of the gross is held back, rounded to
    // cents.
    const auto bill = [](const char* code, int number, std::vector<double> amounts, double overhead = 0) {
        Fields fields{{1, code}, {2, number}, {55, 10}, {59, 1}};
        double gross = overhead;
        for (int line = 0; line < int(amounts.size()); ++line) {
            fields[6 + line] = 42000;
            fields[16 + line] = 1200015 + line;
            fields[31 + line] = fields[41 + line] = amounts[size_t(line)];
            gross += amounts[size_t(line)];
        }
        if (overhead) fields[15] = 42000, fields[40] = overhead;
        fields[51] = gross;
        fields[56] = -FNR(gross / 10, 2);
        return Invoice(fields);
    };
    Write("APNVOICE.DA1",
          {bill("acme", 1, {2992.54, 4992.52, 4670.20}), bill("acme", 2, {600}, 400),
           bill("beam1", 3, {1000}), bill("beam2", 4, {1000}), bill("beam1", 5, {900}),
           bill("beam2", 5, {500}),
           // The job bears another amount than the ledger.
           Invoice(
               {{2, 6}, {6, 42000}, {16, 1200018}, {31, 1000}, {41, 800}, {51, 1000}, {55, 10}, {56, -100}}),
           // Its two job lines hold back more than they are.
           Invoice({{2, 8},
                    {6, 42000},
                    {7, 42000},
                    {8, 42000},
                    {16, 1200015},
                    {17, 1200016},
                    {31, 400},
                    {41, 400},
                    {32, 320.60},
                    {42, 320.60},
                    {33, 6510.10},
                    {51, 7230.70},
                    {56, -723.07}})});
    Write("APTRAN.DA1",
          {Invoice({{1, "beam2"}, {2, 7}, {5, 1}, {6, 42000}, {16, 1200015}, {31, 50}, {41, 50}, {51, 50}})});
    const auto cost = [](const char* name, int number, double amount, int line = 0) {
        return Record(
            12, {{1, 12}, {2, 15 + line}, {3, 5}, {4, name}, {6, 90198}, {7, number}, {8, amount}, {11, 2}});
    };
    const QByteArrayList costs{
        cost("ACME", 1, 2992.54), cost("ACME", 1, 4992.52, 1), cost("ACME", 1, 4670.20, 2),
        cost("ACME", 2, 600),     cost("BEAM CO", 3, 1000),    cost("BEAM CO", 4, 1000),
        cost("BEAM CO", 5, 500),  cost("BEAM CO", 5, 900),     cost("ACME", 6, 800, 3),
        cost("BEAM CO", 7, 50),   cost("ACME", 8, 400),        cost("ACME", 8, 320.60, 1)};
    // The first run converts the invoices without job costs. The costs then come in a second run,
    // which has to find the invoices already on file.
    QFile::remove(Dos.filePath("JOBCOST.DA1"));
    User.Expect("JOBCOST.DA1 is not present");
    Convert();
    Write("JOBCOST.DA1", costs);
    User.Expect("keeps its ledger");
    Convert();
    // Before the release a job bears its cost less what is held back: 12,655.26 less 1,265.53 for
    // invoice 1. In invoice 2 the job line carries all of the 100.00, as the overhead has no job,
    // and leaves 500.00. Invoice 8 holds back 723.07, more than the 720.60 of its job lines, which
    // gives -2.47.
    EXPECT_EQ(SumOf("Amount", "JC Detail"),
              11389.73_usd + 500_usd + 1800_usd + 1260_usd + 720_usd + 50_usd - 2.47_usd);
    // Eight invoices hold something back and seven are released. Invoice 6, whose job amount
    // differs from the ledger's, keeps its 720.00 in the sum below.
    EXPECT_EQ(ProcessRetainage(Retainage::Release), 7);
    EXPECT_TRUE(APInvoiceRun().Process());
    EXPECT_EQ(SumOf("Amount", "JC Detail"),
              12655.26_usd + 600_usd + 2000_usd + 1400_usd + 720_usd + 50_usd + 720.60_usd);
    for (const auto& [code, number] :
         {std::pair("BEAM1", "3"), {"BEAM2", "4"}, {"BEAM1", "5"}, {"BEAM2", "5"}, {"BEAM2", "7"}})
        EXPECT_TRUE(clsJCDetail().Read("=", "12", "15", "M", code, number)) << code << number;
    // One record for each of the twelve costs, so none was merged with another or added a second
    // time by the release.
    EXPECT_EQ(clsJCDetail().RecordCount(), 12);
}

// Four paid invoices come over first, and the company then releases their retainage, clears one
// away and deletes two before the job costs arrive. The invoices form two pairs, one in a category
// that is missing at that time and one in a category entered by hand, since both have to end the
// same way.
TEST_F(DosConversionTest, JobCostMayComeAfterPayablesWereWorkedOn) {
    QByteArrayList invoices, costs;
    for (int number = 1; number <= 4; ++number) {
        const int category = number < 3 ? 15 : 16;
        invoices << Invoice({{2, number},
                             {6, 42000},
                             {16, 1200000 + category},
                             {31, 1000},
                             {41, 1000},
                             {51, 1000},
                             {56, -100},
                             {61, 500 + number},
                             {62, 900},
                             {63, 100198}});
        costs << Record(
            12, {{1, 12}, {2, category}, {3, 5}, {4, "ACME SUPPLY, INC"}, {7, number}, {8, 1000}, {11, 2}});
    }
    Write("APNVOICE.DA1", invoices);
    QFile::remove(Dos.filePath("JOBCOST.DA1"));
    User.Expect("JOBCOST.DA1 is not present");
    Convert();
    clsJCCategory category; // begun by hand
    category.AddNew();
    category.Job = "12";
    category.Category = "16";
    category.Save();
    EXPECT_EQ(ProcessRetainage(Retainage::Release), 4);
    EXPECT_TRUE(APInvoiceRun().Process());
    // Clearing a paid invoice away does not undo its cost, so job cost must still receive the
    // 1,000.00 of invoice 1. The deletions of 2 and 4 below do undo it.
    clsAPInvoice().Delete("ACME", "1", clsAPInvoice::Processed); // with the paid items
    clsAPInvoice invoice;
    for (const char* number : {"2", "4"}) {
        ASSERT_TRUE(invoice.Read("=", "ACME", number, clsAPInvoice::Processed));
        invoice.MakePending("2");
        invoice.SaveWhole();
    }
    EXPECT_TRUE(APInvoiceRun().Process());
    Write("JOBCOST.DA1", costs);
    User.Expect("keeps its ledger");
    Convert();
    EXPECT_EQ(clsJCDetail().RecordCount(), 2); // the others were deleted
    for (const auto& [number, place] : {std::pair("1", "15"), {"3", "16"}}) {
        clsJCDetail detail;
        ASSERT_TRUE(detail.Read("=", "12", place, "M", "ACME", number));
        // The retainage was released before the costs came, so each cost counts in full and not as
        // 900.00.
        EXPECT_EQ(detail.Amount(), 1000_usd);
    }
}

// Twenty postings to unknown accounts give more lines than a message shows: it lists 15 and counts
// the other 5, while the log has the last of them too.
TEST_F(DosConversionTest, TheLogHasWhatAMessageCannotHold) {
    QByteArrayList postings;
    for (int account = 70001; account <= 70020; ++account)
        postings << Record(9, {{1, account}, {3, 11.05}, {5, 7}, {6, ""}});
    Write("GLPOST.DA1", postings);
    User.Expect("and 5 more.\n\nThe full list is in " + Folder.filePath("CONVERT.LOG"));
    Convert();
    QFile log(Folder.filePath("CONVERT.LOG"));
    ASSERT_TRUE(log.open(QFile::ReadOnly));
    EXPECT_TRUE(log.readAll().contains("Posting 70020 $7.00"));
    log.remove();
    // On Linux /dev/full can be opened but refuses each write for lack of space. Linking the log
    // to it, once the old log is removed, makes the writing fail; the user is told, and the
    // conversion still completes.
    ASSERT_TRUE(QFile::link(QStringLiteral("/dev/full"), log.fileName()));
    User.Expect("CONVERT.LOG, cannot be written.\nNo space left");
    User.Expect("keeps its ledger");
    Convert();
}

} // namespace
