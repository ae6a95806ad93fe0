/*
 * Writes small charts of accounts and postings through clsGLAccount and clsGLPosting and reads
 * back what the records work out by themselves. The fixture's one Account record both writes the
 * chart and is the object under test, so its current row moves with each AddAccount and each
 * lookup. A posting takes its sequence and side from the chart, so a test that looks at these has
 * to save the accounts first.
 */
#include "Company.h"
#include "gl/clsGLAccount.h"
#include "gl/clsGLPosting.h"

namespace {

class GLRecordsTest : public CompanyTest {
protected:
    void AddAccount(int number, int sequence, const char* type, const char* side, int from = 0) {
        Account.AddNew();
        Account.Account = number;
        Account.Sequence = quint8(sequence);
        Account.AccountType = type;
        Account.NormalBalance = side;
        Account.SubtotalFrom = from;
        ASSERT_TRUE(Account.Save());
    }
    clsGLAccount Account;
};

} // namespace

// 10000 passes by its row 3, because the lower-case h of row 0 counts as a heading too. 20000
// fails with two posting rows and 30000 with none. The failed look at 20000 still moves the record
// to its row 1, so the position after false is no sign of success.
TEST_F(GLRecordsTest, APostingAccountHasExactlyOnePostingRow) {
    AddAccount(10000, 0, "h", "d");
    AddAccount(10000, 3, "x", "d"); // other letters are a posting account
    AddAccount(20000, 0, "P", "C");
    AddAccount(20000, 1, "P", "C");
    AddAccount(30000, 0, "H", "C");
    EXPECT_TRUE(Account.IsGLPostingAccount(QStringLiteral("10000 ")));
    EXPECT_EQ(Account.Sequence(), 3);
    EXPECT_FALSE(Account.IsGLPostingAccount(30000));
    EXPECT_EQ(Account.Account(), 10000); // a failed test keeps the account
    EXPECT_FALSE(Account.IsGLPostingAccount(20000));
    EXPECT_EQ(Account.Sequence(), 1);
}

// Under the credit heading 11000 the debit account 11100 is contra and the credit account 11200 is
// not. With no heading above them, 10100 (debit) is normal among the accounts from 10000 and 10900
// (credit) is contra.
TEST_F(GLRecordsTest, ContraAccountsRunAgainstTheirHeadingOrClass) {
    AddAccount(10000, 0, "P", "C"); // nothing before it
    AddAccount(10100, 0, "P", "D");
    AddAccount(10900, 0, "P", "C"); // no heading above it
    AddAccount(11000, 0, "H", "C");
    AddAccount(11100, 0, "P", "D");
    AddAccount(11200, 0, "P", "C");
    AddAccount(20100, 0, "P", "D");
    AddAccount(20200, 0, "P", "C");
    AddAccount(29999, 0, "T", "D", 20000);
    EXPECT_TRUE(Account.SetContra());
    QList<int> contra;
    for (bool found = Account.MoveFirst(); found; found = Account.MoveNext())
        if (Account.ContraAccount()) contra << Account.Account();
    EXPECT_EQ(contra, QList<int>({10900, 11000, 11100, 20100, 29999}));
}

TEST_F(GLRecordsTest, MonthsOfBalancesAndBudgetsStandInTheirColumns) {
    EXPECT_STREQ(Account.Balance(22).Name(), "22nd Previous Month");
    EXPECT_STREQ(Account.Budget(-24).Name(), "24th Following Month Budget");
    EXPECT_STREQ(Account.Budget(-11).Name(), "11th Following Month Budget");
    EXPECT_STREQ(Account.Budget(0).Name(), "Current Month Budget");
    EXPECT_STREQ(Account.Budget(23).Name(), "23rd Previous Month Budget");
    EXPECT_EQ(Account.Fields().size(), 83u);
}

TEST_F(GLRecordsTest, APostingFollowsItsAccountAndGathersByContent) {
    AddAccount(10100, 2, "P", "D");
    AddAccount(20100, 1, "P", "C");
    clsGLPosting posting;
    const auto gather = [&](Money amount) {
        posting.AddNew();
        posting.Account = 10100;
        posting.Source = "PR";
        posting.Reference = "PR 12345678901";
        posting.Description = "Bill's wages";
        // Read() gives false on the second call as well, though both amounts end in one row of
        // 12.50. Its result therefore does not tell whether a like posting was there.
        EXPECT_FALSE(posting.Read());
        posting.Amount.Add(amount);
        EXPECT_TRUE(posting.Save());
    };
    gather(10_usd);
    gather(2.5_usd);
    EXPECT_EQ(posting.RecordCount(), 1);
    ASSERT_TRUE(posting.Read("MoveFirst"));
    EXPECT_EQ(posting.Amount(), 12.5_usd);
    EXPECT_EQ(posting.Sequence(), 2);
    // The field holds 11 characters. The second posting, given the long text again, still has to
    // match the shortened one.
    EXPECT_EQ(posting.Reference(), u"PR 12345678");

    posting.Account = 20100; // processing would not find it under the old sequence
    ASSERT_TRUE(posting.Save());
    EXPECT_EQ(posting.Sequence(), 1);
    EXPECT_EQ(posting.NormalBalance(), u"C");
}

TEST_F(GLRecordsTest, TheOpenMonthEndsWithTheYear) {
    ControlInfo().CurrentlyOpenMonth = 12;
    clsGLPosting posting;
    for (const QDate& date :
         {QDate(2010, 11, 30), QDate(2010, 12, 1), QDate(2010, 12, 31), QDate(2011, 1, 1)}) {
        posting.AddNew();
        posting.Source = "AP";
        posting.PostingDate = date;
        posting.Save();
    }
    // Of the four dates, December 1 and 31 count. The end of the open month has to roll over to
    // January of the next year.
    EXPECT_EQ(posting.PostingsToPrint(QStringLiteral("AP")), 2);
    EXPECT_EQ(posting.PostingsToPrint(QStringLiteral("AR")), 0);
    EXPECT_TRUE(Account.ThisMonthsPostings(1, 2011));
    EXPECT_FALSE(Account.ThisMonthsPostings(2, 2011));
}
