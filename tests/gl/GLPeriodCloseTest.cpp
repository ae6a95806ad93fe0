#include "gl/GLPeriodClose.h"
#include "GLBooks.h"
#include "TwoUsers.h"

namespace {

class GLPeriodCloseTest : public GLTest {
protected:
    GLPeriodCloseTest() {
        ControlInfo().CurrentlyOpenMonth = 12;
        ControlInfo().ProfitLossDebitAccount = 49000;
        ControlInfo().ProfitLossCreditAccount = 29500;
        ControlInfo().Save();
        AddAccount(10100, "D", 6500_usd);
        AddAccount(20100, "C", 1500_usd);
        AddAccount(29000, "C", 3000_usd);
        AddAccount(29500, "C", 0_usd);
        AddAccount(30100, "C", 5000_usd);
        AddAccount(40100, "D", 3000_usd);
        AddAccount(49000, "D", 0_usd);
        Close.OfferBackup = Close.MakeBackup = [this] {
            ++Backups;
            return true;
        };
        Close.PrintResultPosting = [this] { PostingsPrinted = clsGLPosting().RecordCount(); };
        Close.PrintReport = [this] { ++Reports; };
        EXPECT_TRUE(MultiUser().LockMe(QStringLiteral("M03S2F02")));
    }
    void PostResult() {
        User.Expect(QStringLiteral("Make automatic postings?"), AnswerYes);
        ASSERT_TRUE(Close.Prepare());
    }

    PeriodClose Close;
    int Backups = 0, Reports = 0, PostingsPrinted = 0;
};

} // namespace

TEST_F(GLPeriodCloseTest, TheYearsResultIsPostedAndTheNextMonthOpened) {
    clsGLAccount account;
    ASSERT_TRUE(account.Read("=", 40100, 0));
    account.Budget(0) = 12_usd;
    account.Budget(-1) = 1_usd;
    account.Budget(-24) = 24_usd;
    ASSERT_TRUE(account.Save());
    PostResult();
    EXPECT_EQ(PostingsPrinted, 2);
    EXPECT_EQ(Backups, 1);
    EXPECT_EQ(Balance(29500), 2000_usd);
    EXPECT_EQ(Balance(49000), 2000_usd);
    EXPECT_EQ(Close.Proofs().BalanceSheet(), 0_usd);
    EXPECT_EQ(Close.Proofs().Income(), 0_usd);

    QFile stale(Folder.filePath(QStringLiteral("Jan11-1.mdb")));
    ASSERT_TRUE(stale.open(QIODevice::WriteOnly));
    stale.write("left by a restored backup");
    stale.close();
    User.Expect(QStringLiteral("changed to January, 2011\nand the Processing date to 01/01/2011."));
    ASSERT_TRUE(Close.Process());
    EXPECT_EQ(Reports, 1);
    EXPECT_EQ(OutOfBalance(), 0_usd);
    EXPECT_EQ(Balance(10100), 6500_usd);
    EXPECT_EQ(Balance(30100), 0_usd);
    EXPECT_EQ(Balance(30100, 1), 5000_usd);
    EXPECT_EQ(Balance(40100), 0_usd);
    EXPECT_EQ(Balance(40100, 1), 3000_usd);
    ASSERT_TRUE(account.Read("=", 40100, 0));
    EXPECT_EQ(account.Budget(1)(), 12_usd);
    EXPECT_EQ(account.Budget(0)(), 1_usd);
    EXPECT_EQ(account.Budget(-23)(), 24_usd);
    EXPECT_EQ(account.Budget(-24)(), 0_usd);
    EXPECT_EQ(Archived("Jan11-1.mdb"), 0);
    EXPECT_EQ(Archived("Dec10-1.mdb"), 2);
}

TEST_F(GLPeriodCloseTest, WhatAColleaguePostsMeanwhileIsNotTakenForBooksOutOfBalance) {
    Close.PrintResultPosting = [this] {
        for (const int account : {10100, 20100}) Post("AP", account, 5_usd, QDate(2010, 12, 15));
    };
    User.Expect("Make automatic postings?", AnswerYes);
    User.Expect("There are unprocessed postings for this month.");
    EXPECT_FALSE(Close.Prepare());
}

TEST_F(GLPeriodCloseTest, WhatIsClosedIsToldAsThatThoughAColleagueStandsStill) {
    PostResult();
    BusyColleague bob;
    bob.StandsStillAfter(R"(SELECT "Currently open month" = 1 FROM "Control Information")");
    User.Expect("changed to January, 2011");
    EXPECT_TRUE(Close.Process());
}

TEST_F(GLPeriodCloseTest, BudgetsThatAnotherOpenMonthCantKeepAreNotRemovedUnasked) {
    ControlInfo().MayChangeGLOpenMonth = true;
    ControlInfo().Save();
    clsGLAccount account;
    ASSERT_TRUE(account.Read("=", 40100, 0));
    account.Budget(0) = 12_usd;
    ASSERT_TRUE(account.Save());
    const QDate open = ControlInfo().EarliestGLPostingDate();
    User.Expect("balances and budgets that were typed will be removed.", AnswerNo);
    EXPECT_FALSE(KeepTypedBalances(open.addMonths(-24), {})); // a slip in the year
    EXPECT_TRUE(KeepTypedBalances(open.addMonths(-23), {}));
    ASSERT_TRUE(account.Read("=", 40100, 0));
    EXPECT_EQ(account.Budget(23)(), 12_usd);
}

TEST_F(GLPeriodCloseTest, AnErrorAtAnyAccountMovesNothing) {
    PostResult();
    for (const int account : {10100, 29500, 49000}) {
        Forbid(account);
        User.Expect(QStringLiteral("Disk fault"), AnswerOK, [] { ExpectFree("J84K2N48", "1"); });
        EXPECT_FALSE(Close.Process());
        EXPECT_EQ(Balance(30100), 5000_usd);
        EXPECT_EQ(Balance(10100, 1), 0_usd);
        EXPECT_EQ(ControlInfo().CurrentlyOpenMonth(), 12);
        CompanyDatabase().Execute(QStringLiteral("DROP TRIGGER Forbidden"));
    }
}

TEST_F(GLPeriodCloseTest, NoMonthIsOpenedWithoutItsArchive) {
    PostResult();
    const auto keepArchivesIn = [](const char* folder) {
        ControlInfo().Update([&](clsControlInfo& information) { information.ArchiveDataPath = folder; });
    };
    keepArchivesIn("gone");
    User.Expect(QStringLiteral("gone cannot be reached."));
    EXPECT_FALSE(Close.Process());
    EXPECT_EQ(ControlInfo().CurrentlyOpenMonth(), 12);
    keepArchivesIn("");
    User.Expect(QStringLiteral("changed to January, 2011"));
    EXPECT_TRUE(Close.Process());
}

TEST_F(GLPeriodCloseTest, ALossIsCreditedToTheIncomeStatement) {
    clsGLAccount account;
    for (const auto& [number, balance] : {std::pair{10100, 4000_usd}, {30100, 2500_usd}}) {
        ASSERT_TRUE(account.Read("=", number, 0));
        account.Balance(0) = balance;
        ASSERT_TRUE(account.Save());
    }
    PostResult();
    EXPECT_EQ(Balance(29500), Money(-500));
    EXPECT_EQ(Balance(49000), Money(-500));
    EXPECT_EQ(OutOfBalance(), 0_usd);
}

TEST_F(GLPeriodCloseTest, WhatIsPostedDuringTheBackupStopsTheClose) {
    PostResult();
    Post("AP", 40100, 5_usd, QDate(2010, 12, 31));
    User.Expect(QStringLiteral("There are unprocessed postings for this month."));
    EXPECT_FALSE(Close.Process());
    EXPECT_EQ(Reports, 0);
    EXPECT_EQ(Close.Verdict()[0], u"Process postings before closing the period.");
}

TEST_F(GLPeriodCloseTest, OnlyTheMonthThatTheWindowShowsIsClosed) {
    PostResult();
    ControlInfo().Update([](clsControlInfo& theirs) {
        theirs.CurrentlyOpenMonth = 1;
        theirs.CurrentlyOpenYear = 2011;
    });
    User.Expect(QStringLiteral("December 2010 is no longer open: another user has closed it"));
    EXPECT_FALSE(Close.Process());
    EXPECT_EQ(Reports, 0);
    ControlInfo().Read();
    EXPECT_EQ(ControlInfo().EarliestGLPostingDate(), QDate(2011, 1, 1));
}

TEST_F(GLPeriodCloseTest, ABadResultAccountPostsNothing) {
    ControlInfo().ProfitLossCreditAccount = 28000;
    ControlInfo().Save();
    User.Expect(QStringLiteral("Make automatic postings?"), AnswerYes);
    User.Expect(QStringLiteral("Account 28000 is not a valid posting account."));
    User.Expect(QStringLiteral("Accounts are out of balance."));
    EXPECT_FALSE(Close.Prepare());
    EXPECT_EQ(clsGLPosting().RecordCount(), 0);
    EXPECT_EQ(Balance(49000), 0_usd);
}

TEST_F(GLPeriodCloseTest, WhoWouldPostTheResultOfAMonthThatIsNotOverIsToldSo) {
    ControlInfo().CurrentlyOpenYear = short(QDate::currentDate().year() + 1);
    ControlInfo().Save();
    User.Expect(QStringLiteral("is not over yet.\n\nProfit / Loss has not been posted."));
    User.Expect(QStringLiteral("You must balance your accounts before closing the period."));
    User.Expect(QStringLiteral("Accounts are out of balance."));
    EXPECT_FALSE(Close.Prepare());
    EXPECT_EQ(clsGLPosting().RecordCount(), 0);
}

TEST_F(GLPeriodCloseTest, PostingsOfAClosedMonthAreBroughtIntoTheOpenOne) {
    Post("AP", 40100, 5_usd, QDate(2010, 11, 30));
    User.Expect(QStringLiteral("date these postings 12/01/2010, so that they can be processed?  They belong "
                               "to a month that is closed.\n\nAP of 11/30/2010 20100915 01: 1"),
                AnswerYes);
    User.Expect(QStringLiteral("There are unprocessed postings for this month."));
    EXPECT_FALSE(Close.Prepare());
    EXPECT_EQ(clsGLPosting().PostingsToPrint(QStringLiteral("AP")), 1);
}
