/*
 * Lays out the financial statements as plain text and compares them with pages and amounts worked
 * out from one small chart. The fixture writes the chart to the test company; a test then alters
 * accounts, postings, invoices or further company files, prepares a report and reads it through
 * Text(). Report is shared within a test and Text() shows what was prepared last, so the Prepare
 * call has to come first. September 2010 is the open month, month 0, and August is month 1. The
 * balances hang together, so a change of one amount in the chart moves totals in many tests.
 */
#include "Company.h"
#include "Reports.h"
#include "ap/clsAPInvoice.h"
#include "ar/clsARInvoice.h"
#include "gl/FinancialStatements.h"
#include "gl/GLArchive.h"
#include "gl/InvoiceMonths.h"
#include "gl/clsGLAccount.h"
#include "gl/clsGLPosting.h"
#include "shared/data/Layouts.h"
#include "tm/clsTMInvoice.h"
#include <QRegularExpression>
#include <QTemporaryDir>

namespace {

// One account of a chart, filled by position, so the order of the fields must match the rows
// below. Open and Before are the balances of month 0 and month 1, Budget is that of month 0.
// Amounts are positive on the account's own Side.
struct Row {
    int Account, Sequence;
    const char *Type, *Side, *Name;
    int Column, From, BlankLines;
    double Open, Before, Budget;
};

// Adds rows to the chart that is there already and does not clear it first. A failed ASSERT leaves
// this function but not the test that called it.
void FillChart(Database& company, const QList<Row>& rows) {
    clsGLAccount account(company);
    for (const Row& row : rows) {
        account.AddNew();
        account.Account = row.Account;
        account.Sequence = quint8(row.Sequence);
        account.AccountType = row.Type;
        account.NormalBalance = row.Side;
        account.Name = row.Name;
        account.SubtotalRanking = quint8(row.Column);
        account.SubtotalFrom = row.From;
        account.BlankLines = quint8(row.BlankLines);
        account.Balance(0) = Money(row.Open);
        account.Balance(1) = Money(row.Before);
        account.Budget(0) = Money(row.Budget);
        ASSERT_TRUE(account.Save());
    }
    // The contra marks depend on headings and neighbours, so they are set when all rows are in,
    // and not row by row.
    ASSERT_TRUE(account.SetContra());
}

// Books that are open in a month of 2010.
void MakeCompany(const QString& file, int month, const QList<Row>& rows) {
    Database company(file, Database::Create);
    CompanyLayout().CreateTables(company);
    clsControlInfo information(company);
    information.AddNew();
    // Each file gets this number, the one named TW003 too. The numbers printed on a report are
    // those that the test passes along with the file names.
    information.CompanyNumber = 2;
    information.CurrentlyOpenMonth = short(month);
    information.CurrentlyOpenYear = 2010;
    information.Save();
    FillChart(company, rows);
}

// Both months balance. In month 0 the assets are 5,000 - 400 = 4,600; liabilities and equity are
// 1,600 + 2,000 = 3,600, and the net income of 3,000 - 100 - 1,900 = 1,000 fills the gap. In month
// 1 assets and liabilities are 3,600 each, and the net income of 500 - 200 = 300 stands in 99900
// as carried. Keep these sums when you change a row.
const QList<Row> Chart{
    {10000, 0, "H", "D", "ASSETS", 1, 0, 0, 0, 0, 0},
    {10100, 0, "P", "D", "Cash", 1, 0, 0, 5000, 4000, 0},
    {10900, 0, "P", "C", "Accumulated depreciation", 1, 0, 0, 400, 400, 0},
    {19999, 0, "T", "D", "TOTAL ASSETS", 2, 10000, 2, 0, 0, 0},
    {20000, 0, "H", "C", "LIABILITIES AND EQUITY", 1, 0, 0, 0, 0, 0},
    {20100, 0, "P", "C", "Accounts payable", 1, 0, 0, 1600, 1600, 0},
    {28000, 0, "P", "C", "Retained earnings", 1, 0, 0, 2000, 2000, 0},
    {29999, 0, "T", "C", "TOTAL LIABILITIES AND EQUITY", 2, 20000, 0, 0, 0, 0},
    {30000, 0, "H", "C", "INCOME", 1, 0, 0, 0, 0, 0},
    {30100, 0, "P", "C", "Contract income", 1, 0, 0, 3000, 500, 2500},
    {30900, 0, "P", "D", "Allowances given", 1, 0, 0, 100, 0, 0},
    {39999, 0, "T", "C", "TOTAL INCOME", 2, 30000, 1, 0, 0, 0},
    {40000, 0, "H", "D", "EXPENSES", 1, 0, 0, 0, 0, 0},
    {40100, 0, "P", "D", "Materials", 1, 0, 0, 1900, 200, 1600},
    {40200, 0, "P", "D", "Training", 1, 0, 0, 0, 0, 100},
    {49999, 0, "T", "D", "TOTAL EXPENSES", 2, 40000, 1, 0, 0, 0},
    {99900, 0, "P", "D", "Profit/Loss carried", 1, 0, 0, 0, 300, 0},
};

class StatementsTest : public CompanyTest {
protected:
    // The chart goes in before the control record names two of its accounts: 99900 takes the debit
    // and 28000 the credit when a month's profit is carried.
    StatementsTest() {
        FillChart(CompanyDatabase(), Chart);
        ControlInfo().ProfitLossDebitAccount = 99900;
        ControlInfo().ProfitLossCreditAccount = 28000;
        ControlInfo().Save();
    }
    std::string Text() {
        // LayOut may return nothing, which gives an empty text here instead of a crash. The line
        // break in front matches the one after the opening parenthesis of the raw strings.
        const auto pages = Report.LayOut();
        return pages ? "\n" + pages->PlainText().toStdString() : std::string();
    }
    clsReport Report;
};

} // namespace

TEST_F(StatementsTest, AnIncomeStatementEndsInTheNetIncome) {
    // Each Column of the chart is a column of amounts: accounts stand in the first and totals in
    // the second. Allowances are a debit among credits, hence the parentheses and 3,000 - 100 =
    // 2,900.
    ASSERT_TRUE(PrepareIncomeStatement(Report, {.OldestMonth = 0, .NewestMonth = 0, .Trial = false}));
    EXPECT_EQ(Text(), R"(
                                         Test Builders
                                        Income Statement
                                For the month of September, 2010

INCOME
      Contract income                                                 3,000.00
      Allowances given                                                 (100.00)
                                                                ---------------  ---------------
   TOTAL INCOME                                                                        2,900.00

EXPENSES
      Materials                                                       1,900.00
      Training                                                            0.00
                                                                ---------------  ---------------
   TOTAL EXPENSES                                                                      1,900.00

                                                                                 ---------------
   Net income (loss)                                                                   1,000.00
                                                                                 ===============

Page 1 of 1
)");
    // 30100 lies outside the range, so its 3,000.00 is missing from the total and the allowances
    // alone make it negative.
    ASSERT_TRUE(PrepareIncomeStatement(Report, {.Trial = false, .Accounts = QStringLiteral("30900-49999")}));
    EXPECT_TRUE(QString::fromStdString(Text()).contains( // totals add what is shown
        QRegularExpression(QStringLiteral("TOTAL INCOME +\\(100\\.00\\)\n"))))
        << Text();
    // The month that was closed earns what it did, though its result was carried to the balance sheet.
    ASSERT_TRUE(PrepareIncomeStatement(
        Report, {.OldestMonth = 1, .NewestMonth = 0, .Trial = true, .SuppressZeros = true}));
    // Two months are added: income 3,000 + 500, materials 1,900 + 200. Training is zero in both
    // and is dropped. The 300.00 in 99900 must not appear, or the net income would be 1,000.00
    // instead of 1,300.00.
    EXPECT_EQ(Text(), R"(
                                         Test Builders
                                     Trial Income Statement
                              August, 2010 through September, 2010
                                 Report includes all accounts.

Account  Name                                                            Debit           Credit
-------  -----------------------------------------------------  ---------------  ---------------
         INCOME
30100          Contract income                                                         3,500.00
30900          Allowances given                                         100.00
         EXPENSES
40100          Materials                                              2,100.00
                                                                ---------------  ---------------
Total                                                                 2,200.00         3,500.00
                                                                ===============  ===============
Net income (loss): 1,300.00

Page 1 of 1
)");
}

TEST_F(StatementsTest, ATotalIsRuledOffUnderTheAmountsThatItAdds) {
    CompanyDatabase().Execute(
        QStringLiteral(R"(UPDATE "GL Accounts" SET "Subtotal Ranking" = 3 WHERE Type = 'T')"));
    ASSERT_TRUE(PrepareIncomeStatement(Report, {.OldestMonth = 0, .NewestMonth = 0, .Trial = false}));
    // The 19 blanks are the empty second column of 15 with the two blanks on either side of it. A
    // rule there would suggest amounts that the total does not add.
    EXPECT_TRUE(QString::fromStdString(Text()).contains( // the second column is empty
        QRegularExpression(QStringLiteral("\\(100\\.00\\)\n +-{15} {19}-{15}\n +TOTAL INCOME"))))
        << Text();
}

// The archive of August tells which part of the balance of 99900 only carried the month's result
// to 28000. That part must be left out of the income statement; whatever else was posted to 99900
// is income or expense like the rest.
TEST_F(StatementsTest, AMonthLeavesOutWhatCarriedItsResult) {
    const QTemporaryDir folder;
    Session().DataPath = folder.path();
    const QString file = GLArchiveFileName(QDate(2010, 8, 1), true);
    struct Posting {
        int Account;
        double Amount;
        bool ByClose = false;
    };
    // Each call replaces the whole archive, so the cases do not add up. The balances stay those of
    // the chart, where 99900 holds 300 in August.
    const auto archive = [&](const QList<Posting>& postings) {
        QFile::remove(file);
        Database month(file, Database::Create);
        ArchiveLayout().CreateTables(month);
        clsGLPosting posting(month);
        for (const Posting& each : postings) {
            posting.AddNew();
            posting.Account = each.Account;
            posting.Source = "GJ";
            posting.PostingDate = QDate(2010, 8, 31);
            // The description is all that sets a posting of the close apart from one of the user.
            // Source and date are the same for both.
            posting.Description = each.ByClose ? "Profit/Loss for the month" : "Carried";
            posting.Amount = Money(each.Amount);
            ASSERT_TRUE(posting.Save());
        }
    };
    const auto text = [this] {
        EXPECT_TRUE(PrepareIncomeStatement(Report, {.OldestMonth = 1, .NewestMonth = 1, .Trial = true}));
        return QString::fromStdString(Text());
    };
    // The user carries what changed after the close was given up; or he did it before, and the close the rest
    for (const bool closeFirst : {true, false}) {
        // In either order 350 - 50 = 300 is carried, which is the whole balance of 99900. Nothing
        // of it is left to show, and the net income stays 500 - 200 = 300.
        archive({{99900, 350, closeFirst},
                 {28000, 350, closeFirst},
                 {99900, -50, !closeFirst},
                 {28000, -50, !closeFirst}});
        EXPECT_TRUE(text().contains(u"Net income (loss): 300.00")) << qPrintable(text());
        EXPECT_FALSE(text().contains(u"99900"));
    }
    // The 50 has its other side in cash and not in 28000, so it carried nothing. Of the 300 in
    // 99900, 250 is left out and 50 counts as an expense: 300 - 50 = 250.
    archive({{99900, 250, true}, {28000, 250, true}, {99900, 50}, {10100, -50}}); // an expense of 50
    EXPECT_TRUE(text().contains(u"Net income (loss): 250.00")) << qPrintable(text());

    // The account named in the control record may change after a month was closed. The posting
    // still shows that 99900 carried August's result, while 30100 must keep its income of 500 in
    // August and 3,000 in September.
    ControlInfo().ProfitLossDebitAccount = 30100; // where the income is
    ControlInfo().Save();
    archive({{99900, 300, true}});
    EXPECT_TRUE(text().contains(u"Net income (loss): 300.00")) << qPrintable(text());
    ASSERT_TRUE(PrepareIncomeStatement(Report, {.Trial = true})); // the open month
    EXPECT_NE(Text().find("Net income (loss): 1,000.00"), std::string::npos) << Text();
}

// Four postings wait, one to an expense and one to cash in September and again in October. The
// income statement counts the expense of September, the balance sheet both of September, and the
// worksheet the one in its range of accounts. Those of October belong to no month shown here.
TEST_F(StatementsTest, PostingsThatWaitAreNamed) {
    clsGLPosting posting;
    for (const auto& [account, month] : {std::pair{40100, 9}, {10100, 9}, {40100, 10}, {10100, 10}}) {
        posting.AddNew();
        posting.Account = account;
        posting.Source = "GJ";
        posting.PostingDate = QDate(2010, month, 30);
        posting.Amount = 700_usd;
        ASSERT_TRUE(posting.Save());
    }
    const auto waits = [this](const char* count) {
        EXPECT_NE(Text().find(std::string("Not included: unprocessed postings (") + count + ")\n"),
                  std::string::npos)
            << Text();
    };
    ASSERT_TRUE(PrepareIncomeStatement(Report, {}));
    waits("1");
    ASSERT_TRUE(PrepareBalanceSheet(Report, {}));
    waits("2");
    PrepareComparativeStatement(Report, 1, 0, false);
    waits("1");
    ASSERT_TRUE(PrepareTrialBalanceWorksheet(Report, QStringLiteral("10000-19999")));
    waits("1");
    // August is closed and no posting that waits is dated in it, so the line is left out
    // altogether and does not say zero.
    ASSERT_TRUE(PrepareIncomeStatement(Report, {.OldestMonth = 1, .NewestMonth = 1}));
    EXPECT_EQ(Text().find("unprocessed"), std::string::npos);
}

// A document that waits is counted when processing it would change an amount on the report at
// hand, so the same set gives other counts for other statements, accounts and months.
TEST_F(StatementsTest, WhatWaitsIsToldWhereItWouldChangeTheReport) {
    ControlInfo().APAccount = 20100;
    ControlInfo().Save();
    // Without an operation the bill is stored as processed; with one it waits as pending. A
    // pending change or removal needs the processed bill of the same number beside it, so those
    // are saved first.
    const auto bill = [](const char* number, const char* operation, int account,
                         const QDate& date = {2010, 9, 9}) {
        clsAPInvoice invoice;
        invoice.AddNew();
        invoice.Vendor = "ACE";
        invoice.Invoice = number;
        invoice.InvType = operation ? clsAPInvoice::Pending : clsAPInvoice::Processed;
        invoice.Operation = operation;
        invoice.InvoiceDate = date;
        invoice.Gross = 50_usd;
        clsAPLine& line = invoice.Lines.Add();
        line.Line = 1;
        line.Account = account;
        line.Amount = 50_usd;
        invoice.SaveWhole();
    };
    bill("NEW", clsAPInvoice::Add, 40100);
    bill("TRUCK", clsAPInvoice::Add, 10900);
    // Dated one day after the open month, so it must be missing from all the counts below.
    bill("OCTOBER", clsAPInvoice::Add, 40100, {2010, 10, 1});
    for (const char* stored : {"MOVED", "REWORDED", "DELETED", "KEPT", "OCTOBERS"})
        bill(stored, nullptr, 40100);
    bill("MOVED", clsAPInvoice::Change, 40200); // to another expense account
    // Same account, amount and date as the stored bill, so processing it moves nothing and it is
    // not counted.
    bill("REWORDED", clsAPInvoice::Change, 40100);
    bill("DELETED", clsAPInvoice::Remove, 40100);
    // The other account is there as bait: a dropped change has no effect, and if it were counted,
    // the report on 40200 would name two bills.
    bill("KEPT", clsAPInvoice::Drop, 40200);
    bill("OCTOBERS", clsAPInvoice::Remove, 40100); // dated in September
    clsAPInvoice october;
    ASSERT_TRUE(october.Read("=", "ACE", "OCTOBERS", clsAPInvoice::Processed));
    // Notes October 5 for a bill that is itself dated September 9. Its removal then concerns
    // October and stays out of September's counts.
    NoteNewInvoice("AP", october.Vendor(), october.Invoice(), {2010, 10, 5});
    clsARInvoice sale;
    sale.AddNew();
    sale.Customer = "KELLER";
    sale.Invoice = "1001";
    sale.InvoiceDate = QDate(2010, 9, 9);
    sale.IncomeAccount = 30100;
    sale.ReceivablesAccount = 10100;
    sale.Amount = 900_usd;
    sale.SaveWhole();
    clsTMInvoice hours;
    hours.AddNew();
    hours.Customer = "KELLER";
    hours.Invoice = "1";
    hours.InvoiceDate = QDate(2010, 9, 9);
    // The invoice has no amount here and is counted all the same.
    hours.Processed = "0";
    ASSERT_TRUE(hours.Save());
    clsGLPosting posting; // materials paid in cash, then a loan repaid
    for (const auto& [account, amount] :
         {std::pair{40100, 70_usd}, {10100, -70_usd}, {20100, -30_usd}, {10100, -30_usd}}) {
        posting.AddNew();
        posting.Account = account;
        posting.Source = "GJ";
        posting.PostingDate = QDate(2010, 9, 30);
        posting.Amount = amount;
        ASSERT_TRUE(posting.Save());
    }
    // The argument is worked out before the body runs, so the report is prepared when Text() is
    // read. If the line is missing, section() gives an empty text, which the last check expects.
    const auto lacks = [this](bool isPrepared) {
        EXPECT_TRUE(isPrepared);
        return QString::fromStdString(Text())
            .section(QStringLiteral("Not included: "), 1)
            .section(u'\n', 0, 0);
    };
    // The three bills are NEW, MOVED and DELETED. TRUCK goes to 10900, which is no income or
    // expense account. Two of the four postings count here.
    EXPECT_EQ(lacks(PrepareIncomeStatement(Report, {})),
              u"unprocessed postings (2), customers' invoices (1), bills (3), T&M invoices (1)");
    EXPECT_EQ(lacks(PrepareIncomeStatement(Report, {.Accounts = QStringLiteral("40200")})),
              u"unprocessed bills (1)");
    // Again three bills, but other ones: NEW, TRUCK and DELETED. MOVED shifts 50 between two
    // expense accounts, so the net income and the balance sheet stay as they are.
    EXPECT_EQ(lacks(PrepareBalanceSheet(Report, {})),
              u"unprocessed postings (4), customers' invoices (1), bills (3), T&M invoices (1)");
    EXPECT_EQ(lacks(PrepareBalanceSheet(Report, {.Accounts = QStringLiteral("10900")})),
              u"unprocessed bills (1)");
    EXPECT_EQ(lacks(PrepareBalanceSheet(Report, {.OldestMonth = 1, .NewestMonth = 1})), u"");
}

// The page ends in the total of the assets, wherever the chart lets the net income stand.
TEST_F(StatementsTest, BothTotalsOfTheBalanceSheetAreEqual) {
    struct Case {
        const char *Change, *LastTotal;
    };
    // The changes pile up, since the chart is not restored between cases. In the loss case the
    // table holds ten-thousandths: income is 1,700 and retained earnings are 3,300, so 1,700 - 100
    // - 1,900 = -300 and 1,600 + 3,300 - 300 = 4,600 again. In the last three cases 29999 no
    // longer totals just the liabilities and equity, so the report has to close with a line of its
    // own.
    for (const auto& [change, last] :
         {Case{R"("Blank Lines" = 0)", "TOTAL LIABILITIES AND EQUITY"},
          {R"("Subtotal Ranking" = 1 WHERE Type = 'T')", "TOTAL LIABILITIES AND EQUITY"},
          // A loss
          {R"("Current Month" = iif(Account = 30100, 17000000, 33000000) WHERE Account IN (30100, 28000))",
           "TOTAL LIABILITIES AND EQUITY"},
          {R"("Subtotal from" = 28000 WHERE Account = 29999)", "Liabilities, equity and net income"},
          {R"("Subtotal from" = 10000 WHERE Account = 29999)", "Liabilities, equity and net income"},
          {"Account = 27000, Type = 'H' WHERE Account = 29999", "Liabilities, equity and net income"}}) {
        SCOPED_TRACE(change);
        CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "GL Accounts" SET )") + QLatin1String(change));
        ASSERT_TRUE(PrepareBalanceSheet(Report, {.Trial = false}));
        const QString text = QString::fromStdString(Text());
        // The \1 demands the same amount under the last total as after TOTAL ASSETS, so no figures
        // are needed here. The class [^$] also matches line breaks and lets the pattern span the
        // lines between.
        EXPECT_TRUE(text.contains(QRegularExpression(
            QStringLiteral("TOTAL ASSETS +(\\S+)\n[^$]*not yet closed[^$]*\n   %1 +\\1\n +=+\n\nPage")
                .arg(QLatin1String(last)))))
            << qPrintable(text);
        // The trial form must prove the same: debits and credits on its Total line are equal after
        // each change.
        ASSERT_TRUE(PrepareBalanceSheet(Report, {.Trial = true}));
        EXPECT_TRUE(QString::fromStdString(Text()).contains(
            QRegularExpression(QStringLiteral("\nTotal +(\\S+) +\\1\n"))))
            << Text();
    }
}

TEST_F(StatementsTest, TheBalanceSheetAddsOtherCompaniesEachByItsOwnOpenMonth) {
    const QTemporaryDir folder;
    const QString file = folder.filePath(QStringLiteral("TW002.MDB"));
    // October is open in this company, so its September is month 1. The 999s belong to October and
    // would show at once if the months were counted from this company's own open month.
    MakeCompany(file, 10,
                {{10100, 0, "P", "D", "Cash", 1, 0, 0, 999, 50, 0},
                 {10200, 0, "P", "D", "Petty cash", 1, 0, 0, 999, 5, 0},
                 {28000, 0, "P", "C", "Retained earnings", 1, 0, 0, 999, 55, 0}});
    // Cash is 5,000 + 50 and retained earnings are 2,000 + 55. Petty cash is not in the first
    // company's chart, yet it gets a line between its neighbours and counts in the total: 5,050 +
    // 5 - 400 = 4,655.
    ASSERT_TRUE(PrepareBalanceSheet(Report, {.Trial = false}, {{2, file}}));
    EXPECT_EQ(Text(), R"(
                                         Test Builders
                                  General Ledger Balance Sheet
                                For the month of September, 2010
                           This company and these other companies: 2

ASSETS
      Cash                                                            5,050.00
      Petty cash                                                          5.00
      Accumulated depreciation                                         (400.00)
                                                                ---------------  ---------------
   TOTAL ASSETS                                                                        4,655.00
                                                                                 ===============


LIABILITIES AND EQUITY
      Accounts payable                                                1,600.00
      Retained earnings                                               2,055.00
      Net income, not yet closed                                      1,000.00
                                                                ---------------  ---------------
   TOTAL LIABILITIES AND EQUITY                                                        4,655.00
                                                                                 ===============

Page 1 of 1
)");
    clsGLAccount account; // a new page follows the assets
    ASSERT_TRUE(account.Read("=", 19999, 0));
    account.BlankLines = 9;
    account.Save();
    ASSERT_TRUE(PrepareBalanceSheet(Report, {.Trial = false}));
    EXPECT_EQ(Report.LayOut()->Pages.size(), 2);
    ASSERT_TRUE(account.Read("=", 10100, 0)); // a fault of the books is no profit
    // Cash grows by 7 with no other side. Net income must still come from income and expenses,
    // 1,000.00, and the 7.00 gets a line of its own, with a colon in the trial form and without
    // one in the other.
    account.Balance(0).Add(7_usd);
    account.Save();
    for (const bool trial : {false, true}) {
        ASSERT_TRUE(PrepareBalanceSheet(Report, {.Trial = trial}));
        const QString text = QString::fromStdString(Text());
        EXPECT_TRUE(text.contains(QRegularExpression(QStringLiteral("not yet closed +1,000.00\n"))))
            << qPrintable(text);
        EXPECT_TRUE(text.contains(QRegularExpression(QStringLiteral("Out of balance:? +7.00\n"))))
            << qPrintable(text);
    }
    ASSERT_TRUE(account.Read("=", 19999, 0)); // a total of what lies above it
    // The total 19999 now starts at 20000, behind itself. Such a range is empty and gives 0.00; it
    // must not pick up the liabilities.
    account.SubtotalFrom = 20000;
    account.Save();
    ASSERT_TRUE(PrepareBalanceSheet(Report, {.Trial = false}));
    EXPECT_TRUE(
        QString::fromStdString(Text()).contains(QRegularExpression(QStringLiteral("TOTAL ASSETS +0.00\n"))));
    // 23 months before September 2010 is October 2008. For company 2, whose open month is October
    // 2010, that is 24 months back, and it has no balances for it.
    User.Expect(QStringLiteral("Company 2 has no balances for October 2008."));
    EXPECT_FALSE(PrepareBalanceSheet(Report, {.OldestMonth = 23, .NewestMonth = 23}, {{2, file}}));
    // A company file that lacks a table is refused with a message before any report is made. The
    // temporary Database closes the file at the end of this statement.
    Database(file).ExecuteScript(QStringLiteral(R"(DROP TABLE "TM Markup")"));
    User.Expect(QStringLiteral("Please open that company once"));
    EXPECT_FALSE(PrepareBalanceSheet(Report, {}, {{2, file}}));
}

// Accounts are joined by number, and a posting account of another company counts even where the
// first chart has a heading or a total under that number. Its amount then gets a line of its own
// beside that heading or total.
TEST_F(StatementsTest, WhatOneChartPostsToMayBeAHeadingOrATotalInAnother) {
    const QTemporaryDir folder;
    const QString second = folder.filePath(QStringLiteral("TW002.MDB")),
                  third = folder.filePath(QStringLiteral("TW003.MDB"));
    // Of these rows 10900 is a total, so its 50,000 must not be added; under that number the first
    // company has its depreciation. Without it the books balance: 30,000 + 20,000 + 300 = 40,300 +
    // 10,000.
    MakeCompany(second, 9,
                {{10000, 0, "P", "D", "Checking", 1, 0, 0, 30000, 0, 0},
                 {10200, 50, "P", "D", "Tools", 1, 0, 0, 20000, 0, 0},
                 {10900, 0, "T", "D", "Total current assets", 1, 10000, 0, 50000, 0, 0},
                 {19999, 0, "P", "D", "Deposits", 1, 0, 0, 300, 0, 0},
                 {20000, 0, "P", "C", "Bank loan", 1, 0, 0, 40300, 0, 0},
                 {29999, 0, "P", "C", "Capital", 1, 0, 0, 10000, 0, 0}});
    // The sequences differ from those of the second company, but the number alone decides. The
    // credit of 10 on 10200 is taken off the tools, 20,000 - 10 = 19,990, and deposits become 300
    // + 30.
    MakeCompany(third, 9,
                {{10200, 0, "P", "C", "Depreciation of tools", 1, 0, 0, 10, 0, 0},
                 {19999, 10, "P", "D", "Deposits", 1, 0, 0, 30, 0, 0},
                 {29999, 10, "P", "C", "Capital", 1, 0, 0, 20, 0, 0}});
    // With the total at 28500 the other companies' capital in 29999 lies behind it. The page must
    // come out the same both times, with 10,000 + 20 of capital above the total and included in
    // it.
    for (const int total : {29999, 28500}) { // others may have accounts beyond it
        CompanyDatabase().Execute(
            QStringLiteral(R"(UPDATE "GL Accounts" SET Account = ? WHERE Name LIKE 'TOTAL LIAB%')"), {total});
        ASSERT_TRUE(PrepareBalanceSheet(Report, {.Trial = false}, {{2, second}, {3, third}}));
        EXPECT_EQ(Text(), R"(
                                         Test Builders
                                  General Ledger Balance Sheet
                                For the month of September, 2010
                          This company and these other companies: 2, 3

ASSETS
      Checking                                                       30,000.00
      Cash                                                            5,000.00
      Tools                                                          19,990.00
      Accumulated depreciation                                         (400.00)
      Deposits                                                          330.00
                                                                ---------------  ---------------
   TOTAL ASSETS                                                                       54,920.00
                                                                                 ===============


LIABILITIES AND EQUITY
      Bank loan                                                      40,300.00
      Accounts payable                                                1,600.00
      Retained earnings                                               2,000.00
      Capital                                                        10,020.00
      Net income, not yet closed                                      1,000.00
                                                                ---------------  ---------------
   TOTAL LIABILITIES AND EQUITY                                                       54,920.00
                                                                                 ===============

Page 1 of 1
)");
    }
}

TEST_F(StatementsTest, AnAccountOfOthersAboveTheFirstOneOfItsGroupCountsInItsTotal) {
    const QTemporaryDir folder;
    const QString second = folder.filePath(QStringLiteral("TW002.MDB"));
    // The assets are replaced by two groups without headings. Cash of 100 and trucks of 4,500 make
    // the same 4,600 as before, so the sheet still balances.
    CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM "GL Accounts" WHERE Account < 20000)"));
    FillChart(CompanyDatabase(), {{10100, 0, "P", "D", "Cash", 1, 0, 0, 100, 0, 0},
                                  {14999, 0, "T", "D", "CURRENT", 2, 10100, 0, 0, 0, 0},
                                  {15100, 0, "P", "D", "Trucks", 1, 0, 0, 4500, 0, 0},
                                  {18999, 0, "T", "D", "FIXED", 2, 15100, 0, 0, 0, 0}});
    // 10050 and 15000 lie just before the accounts where CURRENT and FIXED begin. These books
    // balance by themselves: 20 + 7,000 - 7,020 = 0.
    MakeCompany(second, 9,
                {{10050, 0, "P", "D", "Checking", 1, 0, 0, 20, 0, 0},
                 {15000, 0, "P", "D", "Land", 1, 0, 0, 7000, 0, 0},
                 {19000, 0, "P", "C", "Depreciation", 1, 0, 0, 7020, 0, 0}});
    ASSERT_TRUE(PrepareBalanceSheet(Report, {.Trial = false}, {{2, second}}));
    const QString text = QString::fromStdString(Text());
    // The group reaches back over accounts that the first chart does not know: 100 + 20 = 120
    // here, and 4,500 + 7,000 = 11,500 for FIXED. A total that kept strictly to its Subtotal from
    // would give 100 and 4,500.
    EXPECT_TRUE(text.contains(QRegularExpression(QStringLiteral("CURRENT +120.00\n")))) << qPrintable(text);
    EXPECT_TRUE(text.contains(QRegularExpression(QStringLiteral("FIXED +11,500.00\n")))) << qPrintable(text);
}

TEST_F(StatementsTest, DepreciationStandsInParenthesesWithoutAHeadingAboveIt) {
    CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM "GL Accounts" WHERE Account = 10000)"));
    CompanyDatabase().Execute(
        QStringLiteral(R"(UPDATE "GL Accounts" SET "Contra account" = 0)")); // an older chart
    // Neither a heading nor the stored contra mark is left to go by, yet the credit balance among
    // the assets must be subtracted: 5,000 - 400 = 4,600.
    ASSERT_TRUE(PrepareBalanceSheet(Report, {.Trial = false}));
    EXPECT_TRUE(QString::fromStdString(Text()).contains(QRegularExpression(
        QStringLiteral("depreciation +\\(400\\.00\\)\n[ -]+\n +TOTAL ASSETS +4,600\\.00"))))
        << Text();
}

// In a past month the net income is added to the balance sheet as far as the equity does not hold
// it yet. Whether it does is seen from the balances, not from 99900 alone.
TEST_F(StatementsTest, ProfitThatTypedBalancesHoldAlreadyIsNotAddedAgain) {
    const auto change = [](int number, Money amount) {
        clsGLAccount account;
        ASSERT_TRUE(account.Read("=", number, 0));
        account.Balance(1).Add(amount);
        account.Save();
    };
    // Gives just the lines on net income and on the difference, with runs of blanks made one. An
    // empty text means that the sheet balances without either line.
    const auto rest = [this](const QList<GLOtherCompany>& others = {}) {
        EXPECT_TRUE(PrepareBalanceSheet(Report, {.OldestMonth = 1, .NewestMonth = 1}, others));
        QStringList found;
        for (const QString& line : QString::fromStdString(Text()).split(u'\n'))
            if (line.contains(u"not yet closed") || line.contains(u"Out of balance"))
                found << line.simplified();
        return found.join(u'\n');
    };
    // 99900 is now zero, as if nothing had been carried. But 4,000 - 400 equals 1,600 + 2,000
    // already, so adding the 300 would put the sheet out of balance.
    change(99900, -300_usd); // nothing carried the month's profit
    EXPECT_EQ(rest(), u"");
    const QTemporaryDir folder;
    const QString file = folder.filePath(QStringLiteral("TW002.MDB"));
    // This company's income of 50 is in no equity account, so it must be added, while the 300 of
    // the first company is still left out. Each company is judged by its own balances.
    MakeCompany(file, 8, // which is open there
                {{10100, 0, "P", "D", "Cash", 1, 0, 0, 50, 0, 0},
                 {30100, 0, "P", "C", "Contract income", 1, 0, 0, 50, 0, 0}});
    EXPECT_EQ(rest({{2, file}}), u"Net income, not yet closed 50.00");
    change(10100, 7_usd);
    EXPECT_EQ(rest(), u"Out of balance: 7.00");
    // Retained earnings fall to 1,700. Assets of 3,607 now face 3,300, so the profit of 300 is
    // missing and is added, and the 7 remains as a difference.
    change(28000, -300_usd);
    EXPECT_EQ(rest(), u"Net income, not yet closed 300.00\nOut of balance: 7.00");
}

TEST_F(StatementsTest, ComparesWithBudgetsAndProvesAllAccounts) {
    // The last column is the deviation from the budget: 1,900 is 200 over 1,700, or 11.76%, and
    // 1,000 is 200 over 800, or 25%. Allowances have a budget of zero, so no percentage is printed
    // and the line ends after 0.00.
    PrepareComparativeStatement(Report, 0, 0, true);
    const std::string compared = Text();
    for (const char* line :
         {"Allowances given                                   (100.00)            0.00\n",
          "TOTAL EXPENSES                                       1,900.00         1,700.00        11.76%\n",
          "Net income (loss)                                    1,000.00           800.00        25.00%\n"})
        EXPECT_NE(compared.find(line), std::string::npos) << line << compared;

    ASSERT_TRUE(PrepareTrialBalanceWorksheet(Report, {}));
    // Debits are 5,000 + 100 + 1,900 and credits 400 + 1,600 + 2,000 + 3,000, both 7,000. The
    // 99900 has nothing in the open month.
    EXPECT_NE(
        Text().find(
            "Total                                                             7,000.00         7,000.00\n"),
        std::string::npos)
        << Text();
    // The list mixes a single account with a range. A heading gets its name but no balances, and
    // month 1 stands in the first of the six columns.
    PrepareChartOfAccounts(Report, {.Previous = true}, QStringLiteral("10900, 20000-20999"));
    EXPECT_EQ(Text(), R"(
                                         Test Builders
                                       Chart of Accounts

Account  Seq  Name
-------  ---  ----------------------------------------------------------------------------------
10900      0  Accumulated depreciation
     1 to 6 months ago       400.00        0.00        0.00        0.00        0.00        0.00
20000      0  LIABILITIES AND EQUITY
20100      0  Accounts payable
     1 to 6 months ago     1,600.00        0.00        0.00        0.00        0.00        0.00

Page 1 of 1
)");
    QStringList many;
    // Fifty single accounts count as fifty ranges, though the numbers follow each other and would
    // make one. The user is told and no report is prepared.
    for (int account = 10000; account < 10050; ++account) many << QString::number(account);
    User.Expect(QStringLiteral("Too many ranges of accounts."));
    EXPECT_FALSE(PrepareTrialBalanceWorksheet(Report, many.join(QStringLiteral(", "))));
}
