#include "gl/GLBatch.h"
#include "GLBooks.h"
#include "Reports.h"
#include "gl/GLProcess.h"
#include "shared/clsMultiUser.h"

namespace {

const QDate Day(2010, 9, 15);

class GLBatchTest : public GLTest {
protected:
    GLBatchTest() {
        AddAccount(10100, "D", 100_usd);
        AddAccount(20100, "C", 0_usd);
    }
    static bool Run(const std::function<void(GLBatch&)>& work, const QDate& date = Day) {
        return RunInTransaction(CompanyDatabase(), QStringLiteral("Checks"), [&] {
            GLBatch batch("PR", date, QStringLiteral("PR 1"));
            work(batch);
        });
    }
    static bool PayCheck() {
        return Run([](GLBatch& batch) {
            batch.Post(10100, 'C', 30_usd, QStringLiteral("Wages"));
            batch.Post(20100, 'D', 30_usd, QStringLiteral("Wages"));
            batch.Post(0, 'D', 5_usd, {});
            batch.Post(10100, 'D', 0_usd, {});
            EXPECT_EQ(batch.Count(), 2);
        });
    }
    static bool End(bool ask = false) {
        return EndGLBatch({.Source = "PR",
                           .Date = Day,
                           .ReportTitle = QStringLiteral("Payroll, Batch 1"),
                           .Caption = QStringLiteral("Checks"),
                           .Ask = ask});
    }
    ReportTray Tray;
};

} // namespace

TEST_F(GLBatchTest, ABatchThatGrowsBeforeItIsProcessedStaysWhole) {
    const auto gather = [](int credited) {
        return Run([credited](GLBatch& batch) {
            batch.Gather(20100, 'D', 30_usd, QStringLiteral("Wages"));
            batch.Gather(credited, 'C', 30_usd, QStringLiteral("Wages"));
        });
    };
    AddAccount(10200, "D", 0_usd);
    ASSERT_TRUE(gather(10100));
    const int seen = CountGLPostings().PR;
    ASSERT_TRUE(gather(10200)); // by another user
    ASSERT_TRUE(ProcessGLPostings(0, 0, seen, 0));
    EXPECT_EQ(Balance(20100), Money(-60));
    EXPECT_EQ(Balance(10100) + Balance(10200), 40_usd);
    EXPECT_EQ(clsGLPosting().RecordCount(), 0);
}

TEST_F(GLBatchTest, ABatchIsPostedPrintedAndProcessed) {
    Post("PR", 20100, 1_usd); // waits since the last batch
    Post("AP", 20100, 1_usd);
    ASSERT_TRUE(PayCheck());
    User.Expect(QStringLiteral("Process General Ledger postings?"), AnswerNo);
    EXPECT_TRUE(End(true));
    EXPECT_EQ(Balance(10100), 100_usd);
    Session().User = QStringLiteral("BOB");
    ASSERT_TRUE(MultiUser().LockMe(QStringLiteral("M03S2F01")));
    Session().User = QStringLiteral("ANN");
    User.Expect(QStringLiteral("GL Postings couldn't be processed.\nUser 'BOB' is working in 'GL Process"));
    EXPECT_FALSE(End());
    MultiUser().ReleaseAll(QStringLiteral("BOB"));
    EXPECT_TRUE(End());
    EXPECT_EQ(Balance(10100), 70_usd);
    EXPECT_EQ(Balance(20100), Money(-29));
    EXPECT_EQ(clsGLPosting().RecordCount(), 1);
    ASSERT_EQ(Tray.Printed.size(), 1);
    EXPECT_TRUE(Tray.Printed[0].contains(QStringLiteral("Payroll, Batch 1")));
}

TEST_F(GLBatchTest, EachBatchOfADateHasItsOwnNumberWhateverDatesComeBetween) {
    const auto begin = [](int day, bool posts = true) {
        QString reference;
        ControlInfo().Update([&](clsControlInfo& fresh) {
            const QDate date(2010, 9, day);
            reference = BeginGLBatch(fresh, "AP", date);
            if (posts) GLBatch("AP", date, reference).Post(20100, 'C', 1_usd, QStringLiteral("Lumber"));
        });
        return reference;
    };
    Post("AR", 20100, 1_usd); // 20100915 01 of receivables
    EXPECT_EQ(begin(15), u"20100915 01");
    EXPECT_EQ(begin(15), u"20100915 02");
    EXPECT_EQ(begin(14), u"20100914 01");
    EXPECT_EQ(begin(15), u"20100915 03");
    RunInTransaction(CompanyDatabase(), {}, [] { // by a window that is still open
        GLBatch("AP", {2010, 9, 15}, QStringLiteral("20100915 01")).Post(20100, 'C', 1_usd, {});
    });
    ASSERT_TRUE(ProcessGLPostings(5, 0, 0, 0));
    EXPECT_EQ(begin(14), u"20100914 02");
    EXPECT_EQ(begin(15), u"20100915 04");
    EXPECT_EQ(begin(15, false), u"20100915 05");
    EXPECT_EQ(begin(15), u"20100915 06");
}

TEST_F(GLBatchTest, ABatchIsNumberedAfterThoseThatAColleagueProcesses) {
    Post("AP", 20100, 1_usd);
    CompanyDatabase().Execute(QStringLiteral(
        R"(UPDATE "GL Postings" SET "Posting date" = '2010-10-01', Reference = '20101001 07')"));
    clsControlInfo theirs;
    theirs.Update([](clsControlInfo& information) { information.CurrentlyOpenMonth = 10; });
    ASSERT_TRUE(ProcessGLPostings(1, 0, 0, 0));
    ControlInfo().CurrentlyOpenMonth = 9; // as this program has read it
    Database archive(Folder.filePath(QStringLiteral("Oct10-1.mdb")));
    archive.ExecuteScript(QStringLiteral("BEGIN EXCLUSIVE"));
    Database::LockedTries = 0;
    User.Expect(QStringLiteral("Oct10-1.mdb is in use by another user."), AnswerRetry,
                [&] { archive.ExecuteScript(QStringLiteral("COMMIT")); });
    clsControlInfo information;
    QString reference;
    information.Update([&](clsControlInfo& fresh) { reference = BeginGLBatch(fresh, "AP", {2010, 10, 1}); });
    EXPECT_EQ(reference, u"20101001 08");
    Database::LockedTries = 20;
}

TEST_F(GLBatchTest, HalfAnEntryIsNeverPosted) {
    User.Expect(QStringLiteral("Wages:\n49000 is not a valid GL posting account."));
    EXPECT_FALSE(Run([](GLBatch& batch) {
        batch.Post(10100, 'C', 30_usd, QStringLiteral("Wages"));
        batch.Post(49000, 'D', 30_usd, QStringLiteral("Wages"));
    }));
    // Another computer has closed the month.
    clsControlInfo elsewhere;
    ASSERT_TRUE(elsewhere.Read());
    elsewhere.CurrentlyOpenMonth = 10;
    ASSERT_TRUE(elsewhere.Save());
    User.Expect(QStringLiteral("is 10/2010.  You may not post to an earlier month."));
    EXPECT_FALSE(PayCheck());
    EXPECT_EQ(clsGLPosting().RecordCount(), 0);
}

TEST_F(GLBatchTest, GatheredAmountsShareAPostingUntilItIsZero) {
    const auto gather = [](Money amount) {
        return [amount](GLBatch& batch) {
            batch.Gather(20100, 'C', amount, QStringLiteral("Payroll"));
            batch.Gather(20100, 'C', amount, QStringLiteral("payroll"));
        };
    };
    ASSERT_TRUE(Run(gather(4_usd)));
    ASSERT_TRUE(Run(gather(1_usd)));
    clsGLPosting posting;
    ASSERT_TRUE(posting.MoveFirst());
    EXPECT_EQ(posting.RecordCount(), 1);
    EXPECT_EQ(posting.Amount(), 10_usd);
    ASSERT_TRUE(Run(gather(Money(-5))));
    EXPECT_EQ(posting.RecordCount(), 0);

    ASSERT_TRUE(Run(gather(4_usd)) && posting.MoveFirst());
    posting.Cleared = 1; // by the bank, as it stands
    ASSERT_TRUE(posting.Save() && Run(gather(1_usd)));
    ASSERT_TRUE(posting.MoveFirst());
    EXPECT_EQ(posting.Amount(), 8_usd);
    EXPECT_EQ(posting.RecordCount(), 2);
}

TEST_F(GLBatchTest, AYearFarAheadIsAskedForOnce) {
    const QDate date(2162, 9, 15);
    EXPECT_TRUE(CheckPostingDate(QDate::currentDate(), {}));
    User.Expect("Is the year 2162 right?", AnswerNo);
    EXPECT_FALSE(CheckPostingDate(date, {}));
    User.Expect("Is the year 2162 right?", AnswerYes);
    EXPECT_TRUE(CheckPostingDate(date, {}));
    EXPECT_TRUE(Run([](GLBatch&) {}, date));

    // In January, with December open
    const QDate today = QDate::currentDate(), open = today.addMonths(-1);
    ControlInfo().CurrentlyOpenMonth = short(open.month());
    ControlInfo().CurrentlyOpenYear = short(open.year());
    ASSERT_TRUE(ControlInfo().Save());
    EXPECT_TRUE(CheckPostingDate(today.addMonths(10), {}));
    User.Expect("right?", AnswerNo);
    EXPECT_FALSE(CheckPostingDate(today.addMonths(11), {}));
}
