#include "gl/GLProcess.h"
#include "FullDisk.h"
#include "GLBooks.h"
#include "gl/GLArchive.h"
#include "gl/GLChart.h"
#include "gl/GLJournal.h"
#include "gl/clsGLDivision.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCDetail.h"

namespace {

class GLProcessTest : public GLTest {
protected:
    void MakeBooks() {
        AddAccount(10100, "D", 1000_usd);
        AddAccount(20100, "C", 400_usd);
        AddAccount(29999, "C", 0_usd, "T", 20000);
        AddAccount(40100, "D", 0_usd);
        Post("AP", 40100, 120_usd);
        Post("AP", 20100, 120_usd);
        clsJCCategory category;
        category.AddNew();
        category.Job = "77";
        category.Category = "100";
        ASSERT_TRUE(category.Save());
        Enter(10100, Money(-25.5));
        EnterCost(40100, 25.5_usd);
    }
    void Enter(int account, Money amount) {
        Journal.Posting.PostingDate = QDate(2010, 9, 20);
        Journal.Posting.Account = account;
        Journal.Posting.Amount = amount;
        EXPECT_TRUE(Journal.Save(Wrong)) << int(Wrong);
    }
    bool EnterCost(int account, Money amount) {
        Journal.Posting.Account = account;
        Journal.Posting.Amount = amount;
        EnterCostKeys();
        return Journal.Save(Wrong);
    }
    void EnterCostKeys() {
        Journal.Posting.Job = "77";
        Journal.Posting.Category = "100";
        Journal.Posting.Class = "Material";
        Journal.Posting.Vendor = "ACME";
        Journal.Posting.Invoice = "5";
    }

    GeneralJournal Journal;
    JournalField Wrong = JournalField::None;
};

} // namespace

TEST_F(GLProcessTest, PostingsBecomeBalancesArchiveRowsAndJobCosts) {
    MakeBooks();
    EXPECT_EQ(Journal.Proof(), 0_usd);
    EXPECT_TRUE(CountGLPostings().WithJobs);
    Post("AP", 40100, 9_usd, QDate(2010, 10, 1)); // of the next month
    ASSERT_TRUE(ProcessGLPostings(2, 0, 0, 2));
    EXPECT_EQ(Balance(10100), 974.5_usd);
    EXPECT_EQ(Balance(20100), 520_usd);
    EXPECT_EQ(Balance(29999), 520_usd);
    EXPECT_EQ(Balance(40100), 145.5_usd);
    EXPECT_EQ(Archived("Sep10-1.mdb"), 4);
    EXPECT_EQ(clsGLPosting().RecordCount(), 1);
    clsJCDetail detail;
    ASSERT_TRUE(detail.MoveFirst());
    EXPECT_EQ(detail.RecordCount(), 1);
    EXPECT_EQ(detail.Amount(), 25.5_usd);
    EXPECT_FALSE(ControlInfo().MayChangeGLOpenMonth());
}

TEST_F(GLProcessTest, AMissingAccountOrAnErrorChangesNothingAnywhere) {
    MakeBooks();
    const auto nothingChanged = [&] {
        return clsGLPosting().RecordCount() == 4 && Archived("Sep10-1.mdb") == 0 &&
               Balance(10100) == 1000_usd && Balance(20100) == 400_usd && clsJCDetail().RecordCount() == 0 &&
               ControlInfo().MayChangeGLOpenMonth();
    };
    Forbid(10100);
    User.Expect(QStringLiteral("Disk fault"));
    EXPECT_FALSE(ProcessGLPostings(2, 0, 0, 2));
    EXPECT_TRUE(nothingChanged());
    CompanyDatabase().Execute(QStringLiteral("DROP TRIGGER Forbidden"));
    clsGLAccount().Delete(40100, 0);
    User.Expect(QStringLiteral("account 40100 seq 0"));
    EXPECT_FALSE(ProcessGLPostings(2, 0, 0, 2));
    EXPECT_TRUE(nothingChanged());
}

TEST_F(GLProcessTest, ARunTakesWhatWasCountedAndLeavesTheRest) {
    AddAccount(10100, "D", 0_usd);
    for (const int amount : {1, 2, 4, 8})
        Post("AP", 10100, Money(amount), QDate(2010, 9, amount < 4 ? 15 : 16));
    Post("AR", 10100, 16_usd);
    ASSERT_TRUE(ProcessGLPostings(2, 0, 0, 5));
    EXPECT_EQ(Balance(10100), 3_usd);
    ASSERT_TRUE(ProcessGLPostings(0, 1, 0, 0));
    EXPECT_EQ(Balance(10100), 19_usd);
}

TEST_F(GLProcessTest, TotalsSubtractTheOtherSide) {
    AddAccount(10000, "D", 500_usd);
    AddAccount(11000, "C", 50_usd);
    AddAccount(19999, "D", 7_usd, "T", 10000);
    AddAccount(20000, "C", 70_usd);
    ASSERT_TRUE(RecalculateTotalAccounts(true));
    EXPECT_EQ(Balance(19999), 450_usd);
}

TEST_F(GLProcessTest, AnArchiveIsMadeFromATemplateOrNotAtAll) {
    ControlInfo().ArchiveDataPath = "nowhere";
    ControlInfo().Save();
    User.Expect(QStringLiteral("The path nowhere is not valid."));
    EXPECT_FALSE(CheckArchivePath());
    ASSERT_TRUE(QDir(Folder.path()).mkdir(QStringLiteral("archive")));
    ControlInfo().ArchiveDataPath = "ARCHIVE";
    ControlInfo().Save();
    const QByteArray program = qgetenv("TW_PROGRAM_FOLDER");
    qputenv("TW_PROGRAM_FOLDER", "/nowhere");
    User.Expect("The template TWArch.MDB is missing.");
    EXPECT_FALSE(OpenMonthArchive().IsOpen());
    qputenv("TW_PROGRAM_FOLDER", Folder.path().toUtf8());
    {
        const FullDisk full(100);
        User.Expect("The disk may be full.\n\n" + WorkIsSaved);
        AfterSave([] { EXPECT_FALSE(OpenMonthArchive().IsOpen()); });
    }
    EXPECT_TRUE(QDir(Folder.filePath(QStringLiteral("archive"))).isEmpty());
    EXPECT_TRUE(OpenMonthArchive().IsOpen());
    const QString month = Folder.filePath(QStringLiteral("archive/Sep10-1.mdb"));
    EXPECT_TRUE(QFile::remove(month));
    Database(Folder.filePath(QStringLiteral("archive/TWArch.MDB"))) // a newer program has made it
        .Execute(QStringLiteral("UPDATE \"%1\" SET \"%2\" = 1000").arg(LayoutTable, LayoutColumn));
    EXPECT_TRUE(OpenMonthArchive().IsOpen());
    EXPECT_TRUE(QFile::exists(month));
    qputenv("TW_PROGRAM_FOLDER", program);
}

TEST_F(GLProcessTest, AProcessedMonthBeginsAnewOnlyWhenToldTo) {
    AddAccount(10100, "D", 0_usd);
    Post("AP", 10100, 1_usd);
    ASSERT_TRUE(ProcessGLPostings(1, 0, 0, 0));
    ASSERT_TRUE(QFile::remove(Folder.filePath(QStringLiteral("Sep10-1.mdb"))));
    Post("AP", 10100, 2_usd);
    const QString question = QStringLiteral("Begin a new archive for September 2010");
    User.Expect(question, AnswerNo);
    EXPECT_FALSE(ProcessGLPostings(1, 0, 0, 0));
    EXPECT_EQ(clsGLPosting().RecordCount(), 1);
    EXPECT_TRUE(OpenMonthArchive(QDate(2010, 8, 1)).IsOpen());
    User.Expect(question, AnswerYes);
    EXPECT_TRUE(ProcessGLPostings(1, 0, 0, 0));
    EXPECT_EQ(Archived("Sep10-1.mdb"), 1);
}

TEST_F(GLProcessTest, TheMessageNamesTheArchiveThatIsReadOnly) {
    AddAccount(10100, "D", 0_usd);
    Post("AP", 10100, 1_usd);
    { const OpenMonthArchive made; }
    QFile archive(Folder.filePath(QStringLiteral("Sep10-1.mdb")));
    ASSERT_TRUE(archive.open(QFile::ReadWrite) && archive.seek(18));
    archive.write("\3"); // a format that SQLite reads, but does not write, whoever runs the test
    archive.close();
    User.Expect(QStringLiteral("Sep10-1.mdb or its folder is read-only."));
    EXPECT_FALSE(ProcessGLPostings(1, 0, 0, 0));
    EXPECT_EQ(clsGLPosting().RecordCount(), 1);
}

TEST_F(GLProcessTest, JournalTotalsFollowTheSideOfTheStoredAccount) {
    AddAccount(10100, "D", 0_usd);
    AddAccount(20100, "C", 0_usd);
    Enter(10100, 75_usd);
    EXPECT_EQ(Journal.DebitTotal(), 75_usd);
    ASSERT_TRUE(Journal.Load(1));
    GeneralJournal other;
    Session().User = QStringLiteral("BOB");
    User.Expect(QStringLiteral("in use by user 'ANN'"));
    EXPECT_FALSE(other.Load(1));
    Session().User = QStringLiteral("ANN");

    Enter(20100, 75_usd); // the debit becomes a credit to another account
    EXPECT_EQ(Journal.DebitTotal(), 0_usd);
    EXPECT_EQ(Journal.CreditTotal(), 75_usd);
    Session().User = QStringLiteral("BOB");
    ASSERT_TRUE(other.Load(1));
    EXPECT_EQ(other.Posting.Account(), 20100);
    ASSERT_TRUE(other.Delete());
    EXPECT_EQ(other.CreditTotal(), Money(-75));
    EXPECT_EQ(other.Posting.RecordCount(), 0);
    Session().User = QStringLiteral("ANN");
}

TEST_F(GLProcessTest, APostingThatAColleagueProcessesMeanwhileIsNotPostedAgain) {
    AddAccount(10100, "D", 0_usd);
    Enter(10100, 75_usd);
    ASSERT_TRUE(Journal.Load(1));
    ASSERT_TRUE(ProcessGLPostings(0, 0, 0, 1));
    Journal.Posting.Amount = 57_usd;
    const QString refused = QStringLiteral("This posting was processed or deleted meanwhile.");
    User.Expect(refused);
    EXPECT_FALSE(Journal.Save(Wrong));
    User.Expect(refused);
    EXPECT_FALSE(Journal.Delete());
    EXPECT_EQ(clsGLPosting().RecordCount(), 0);
    EXPECT_EQ(Balance(10100), 75_usd);
}

TEST_F(GLProcessTest, APostingThatTheBankHasClearedKeepsItsAmountAndAccount) {
    for (int account : {10100, 10200}) AddAccount(account, "D", 0_usd);
    Enter(10100, 75_usd);
    ASSERT_TRUE(Journal.Load(1));
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "GL Postings" SET Cleared = 1)")); // meanwhile
    const QString refused = QStringLiteral("You can't delete this posting of $75.00");
    Journal.Posting.Account = 10200;
    User.Expect(refused);
    EXPECT_FALSE(Journal.Save(Wrong));
    User.Expect(refused);
    EXPECT_FALSE(Journal.Delete());
    Journal.Posting.Account = 10100;
    Journal.Posting.Description = "Loan";
    EXPECT_TRUE(Journal.Save(Wrong));
    clsGLPosting stored;
    ASSERT_TRUE(stored.Read("=", 1));
    EXPECT_EQ(stored.Description(), u"Loan");
    EXPECT_EQ(stored.Cleared(), 1);
    EXPECT_EQ(Journal.DebitTotal(), 75_usd);
}

TEST_F(GLProcessTest, AFailedJournalSaveKeepsEntryAndTotals) {
    AddAccount(10100, "D", 0_usd);
    CompanyDatabase().Execute(QStringLiteral(R"(CREATE TRIGGER Forbidden BEFORE INSERT ON "GL Postings" )"
                                             R"(BEGIN SELECT RAISE(ABORT, 'Disk fault'); END)"));
    Journal.Posting.PostingDate = QDate(2010, 9, 20);
    Journal.Posting.Account = 10100;
    Journal.Posting.Amount = 75_usd;
    User.Expect(QStringLiteral("Disk fault"));
    EXPECT_FALSE(Journal.Save(Wrong));
    EXPECT_EQ(Journal.DebitTotal(), 0_usd);
    EXPECT_EQ(Journal.Posting.Amount(), 75_usd);
    CompanyDatabase().Execute(QStringLiteral("DROP TRIGGER Forbidden"));
    EXPECT_TRUE(Journal.Save(Wrong));
    EXPECT_EQ(Journal.DebitTotal(), 75_usd);
}

TEST_F(GLProcessTest, AnEntryForAJobNeedsItsKeysForItselfAlone) {
    MakeBooks();
    EXPECT_TRUE(EnterCost(40100, 3_usd)); // beside the other one
    EnterCostKeys();
    Journal.Posting.Account = 40100;
    Journal.Posting.Amount = 3_usd;
    Journal.Posting.Vendor = "";
    User.Expect(QStringLiteral("please select a vendor"));
    EXPECT_FALSE(Journal.Save(Wrong));
    EXPECT_EQ(Wrong, JournalField::Vendor);
    Journal.Posting.Job = "";
    User.Expect(QStringLiteral("Do you want to create a Job Cost Posting?"), AnswerNo);
    EXPECT_TRUE(Journal.Save(Wrong));
    Journal.Posting.PostingDate = QDate(2010, 8, 31);
    User.Expect(QStringLiteral("09/01/2010.\nUse that date?"), AnswerNo);
    EXPECT_FALSE(Journal.Save(Wrong));
    EXPECT_EQ(Wrong, JournalField::Date);
    Journal.Posting.PostingDate = QDate(2009, 12, 31);
    User.Expect(QStringLiteral("see \"The accountant's entries for last year\""), AnswerNo);
    EXPECT_FALSE(Journal.Save(Wrong));
}

TEST_F(GLProcessTest, JournalCostsAddUpAndACreditLowersThem) {
    MakeBooks();
    AddAccount(40200, "C", 0_usd); // a contra account
    ASSERT_TRUE(EnterCost(40200, 10_usd));
    ASSERT_TRUE(ProcessGLPostings(0, 0, 0, 3));
    const auto cost = [] {
        clsJCDetail detail;
        return detail.MoveFirst() ? detail.Amount() : Money();
    };
    EXPECT_EQ(cost(), 15.5_usd);
    ASSERT_TRUE(EnterCost(40100, 4_usd));
    ASSERT_TRUE(ProcessGLPostings(0, 0, 0, 1));
    EXPECT_EQ(cost(), 19.5_usd);
    clsJCCategory category;
    ASSERT_TRUE(category.Read("=", "77", "100"));
    EXPECT_EQ(category.Actual(), 19.5_usd);
}

TEST_F(GLProcessTest, ARunNamesWhatItDoesToBilledCostsAsAWhole) {
    MakeBooks();
    ASSERT_TRUE(ProcessGLPostings(0, 0, 0, 2));
    clsJCDetail cost;
    ASSERT_TRUE(cost.MoveFirst());
    cost.Billed = true;
    ASSERT_TRUE(cost.Save());
    const auto process = [this](const QList<Money>& amounts) {
        for (const Money amount : amounts) ASSERT_TRUE(EnterCost(40100, amount));
        ASSERT_TRUE(ProcessGLPostings(0, 0, 0, int(amounts.size())));
    };
    process({-25.5_usd, 25.5_usd}); // reversed and posted again
    EXPECT_TRUE(cost.MoveFirst() && cost.Billed());
    User.Expect("Job 77, category 100, class M: +$10.00");
    process({4_usd, 6_usd});
    User.Expect("Job 77, category 100, class M: -$35.50");
    process({-35.5_usd});
    EXPECT_EQ(cost.RecordCount(), 0);
    process({35.5_usd}); // a new cost
    EXPECT_TRUE(cost.MoveFirst() && !cost.Billed());
}

TEST_F(GLProcessTest, AHalfEnteredJournalEntryIsNamedBeforeItIsProcessed) {
    MakeBooks();
    EXPECT_TRUE(MayProcessJournal(2));
    Session().User = QStringLiteral("BOB");
    Enter(10100, 250_usd);
    User.Expect(QStringLiteral("$250.00 higher"), AnswerNo);
    EXPECT_FALSE(MayProcessJournal(3));
    EXPECT_TRUE(MayProcessJournal(2)); // the entry came later
    Session().User = QStringLiteral("ANN");
}

TEST_F(GLProcessTest, ACalledUpPostingLeavesNoTraceInTheNextEntry) {
    AddAccount(10100, "D", 0_usd);
    Journal.Posting.Description = "Rent";
    Enter(10100, 1_usd);
    Journal.Posting.PostingDate = QDate(2010, 10, 5);
    Journal.Posting.Description = "October";
    Journal.Posting.Account = 10100;
    Journal.Posting.Amount = 2_usd;
    ASSERT_TRUE(Journal.Save(Wrong));
    for (const bool deletes : {false, true}) {
        ASSERT_TRUE(Journal.Load(1));
        if (deletes)
            EXPECT_TRUE(Journal.Delete());
        else
            Journal.Cancel();
        EXPECT_EQ(Journal.Posting.PostingDate(), QDate(2010, 10, 5));
        EXPECT_EQ(Journal.Posting.Description(), u"October");
        EXPECT_FALSE(Journal.IsLoaded());
    }
}

TEST_F(GLProcessTest, AnAccountWithPastBalancesStaysAPostingAccount) {
    clsGLAccount account;
    account.AddNew();
    account.Account = 10100;
    account.AccountType = "P";
    account.Balance(5) = 3_usd;
    ASSERT_TRUE(SaveGLAccount(account));
    account.AccountType = "H";
    User.Expect(QStringLiteral("Its type cannot be changed."));
    EXPECT_FALSE(SaveGLAccount(account));
    Post("AP", 10100, 1_usd);
    account.AddNew(); // the subheading before it has its number
    account.Account = 10100;
    account.Sequence = 1;
    account.AccountType = "S";
    ASSERT_TRUE(SaveGLAccount(account));
    account.AccountType = "H";
    account.NormalBalance = "C";
    EXPECT_TRUE(SaveGLAccount(account));
}

TEST_F(GLProcessTest, AnAccountEnteredTwiceKeepsItsBalance) {
    AddAccount(10100, "D", 25_usd);
    clsGLAccount second; // of a user who did not know of the first
    second.Account = 10100;
    second.AccountType = "P";
    second.NormalBalance = "D";
    second.Name = "Cash";
    ASSERT_TRUE(SaveGLAccount(second));
    EXPECT_EQ(Balance(10100), 25_usd);
}

TEST_F(GLProcessTest, AnAccountWithAmountsKeepsItsSide) {
    AddAccount(10100, "D", 0_usd);
    clsGLAccount account;
    const auto turn = [&](const char* side) {
        EXPECT_TRUE(account.Read("=", 10100, 0));
        account.NormalBalance = side;
        return SaveGLAccount(account);
    };
    EXPECT_TRUE(turn("C"));
    Post("AP", 10100, 1_usd);
    User.Expect(QStringLiteral("Its normal balance cannot be changed."));
    EXPECT_FALSE(turn("D"));
    account.NormalBalance = "C";
    account.AccountType = "H"; // posted to while it was open in a window
    User.Expect(QStringLiteral("Its type cannot be changed."));
    EXPECT_FALSE(SaveGLAccount(account));
    ASSERT_TRUE(ProcessGLPostings(1, 0, 0, 0));
    User.Expect(QStringLiteral("Its normal balance cannot be changed."));
    EXPECT_FALSE(turn("D"));
    EXPECT_TRUE(turn("C"));
}

TEST_F(GLProcessTest, ANewDivisionNumberTakesItsDepartmentsAndAccountsAlong) {
    ASSERT_TRUE(AddGLDivision(3, QStringLiteral("East")));
    ASSERT_TRUE(AddGLDepartment(3, 2, QStringLiteral("Roofs")));
    ASSERT_TRUE(AddGLDivision(5, QStringLiteral("West")));
    AddAccount(10100, "D", 0_usd);
    clsGLAccount account;
    ASSERT_TRUE(account.Read("=", 10100, 0));
    account.Division = 3;
    account.Department = 2;
    ASSERT_TRUE(account.Save());
    User.Expect(QStringLiteral("Division number 5 is assigned to West"));
    EXPECT_FALSE(ChangeGLDivision(3, 5, QStringLiteral("East")));
    ASSERT_TRUE(ChangeGLDivision(3, 4, QStringLiteral("North")));
    ASSERT_TRUE(ChangeGLDepartment(4, 2, 7, QStringLiteral("Roofs")));
    ASSERT_TRUE(account.Read("=", 10100, 0));
    EXPECT_EQ(account.Division(), 4);
    EXPECT_EQ(account.Department(), 7);
    clsGLDivision division;
    ASSERT_TRUE(division.Read("=", 4));
    EXPECT_EQ(division.Departments().size(), 2);
    User.Expect(QStringLiteral("You may not delete this division"));
    EXPECT_FALSE(DeleteGLDivision(4));
    EXPECT_TRUE(DeleteGLDivision(5));
    EXPECT_EQ(clsGLDepartment().RecordCount(), 2);
}
