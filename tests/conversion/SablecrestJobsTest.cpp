/*
 * Writes small Sablecrest job cost files, runs ConvertSablecrestJobs over them and checks the
 * jobs, categories, details and payments that end up in the company database. WriteBooks lays down
 * one set of files in which job, category and invoice keys recur, so that costs and payments have
 * something to join on. The tests then run the conversion again, over a deleted job, next to costs
 * that moved to another job, and against a job the company entered itself. Messages are announced
 * with User.Expect before the conversion that raises them.
 */
#include "SablecrestBooks.h"
#include "gl/InvoiceMonths.h"
#include "jc/JobEdit.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCFormerJob.h"
#include "jc/clsJCPayment.h"

namespace {

class SablecrestJobsTest : public SablecrestBooks<CompanyTest> {
protected:
    // Job, category, class digit and vendor stand in the same columns of the cost and payment
    // files, so callers add only what differs. Class digit 3 is read back as S in the tests.
    static Columns Cost(int length, const char* vendor, const char* category = "    20") {
        return Columns(length).Put(1, "    12").Put(8, category).Put(15, "3").Put(17, vendor);
    }
    void WriteBooks() {
        Write("JCDAT10", {Columns(1125).Put(1, "1").Put(8, "Hill")});
        // Job 13 has X in column 939 where job 12 has J, and the first test counts on it staying
        // behind.
        Write("JCDAT40",
              {Columns(951).Put(1, "    12").Put(8, "1").Put(15, "House").Put(780, "11500").Put(939, "J"),
               Columns(951).Put(1, "    13").Put(939, "X")});
        // The three amounts add up to the category's budget: 100.00 + 250.50 + 49.50 = 400.00.
        Write("JCDATH50", {Columns(684)
                               .Put(1, "    12")
                               .Put(8, "    20")
                               .Put(15, "Roof")
                               .Put(113, "      100.00")
                               .Put(126, "      250.50")
                               .Put(178, "       49.50")});
        Write("JCDAT60",
              {Cost(146, "SMITH").Put(26, "0612199801AB").Put(39, "Shingles").Put(60, "06/12/1998")});
        Write("JCDAT70", {Cost(112, "7").Put(24, "  1234").Put(37, "   40.00").Put(81, "Jones")});
        // SMITH's 60.00 and 40.00 share one key and become a single detail of 100.00. The cost
        // with neither vendor nor invoice is filed under NONE. The one for ACE has no category, so
        // it is reported and left out.
        Write("JCDAT80",
              {Cost(123, "SMITH").Put(26, "0612199801AB").Put(60, "       60.00"),
               Cost(123, "SMITH").Put(26, "0612199801AB").Put(60, "       40.00"),
               Cost(123, "").Put(60, "        5.00"), Cost(123, "ACE", "").Put(60, "        6.00")});
        Write("JCDAT81", {Cost(110, "7").Put(24, "  1234").Put(52, "      800.00")});
        // OAK has a payment but no cost record, and still gets a detail.
        Write("JCDAT82",
              {Cost(121, "SMITH").Put(26, "0612199801AB").Put(45, "   501").Put(63, "      100.00"),
               Cost(121, "OAK").Put(26, "9").Put(45, "     0").Put(63, "        1.00")});
    }
};

} // namespace

TEST_F(SablecrestJobsTest, BringsCostsWithTheirPaymentsOnceAndAgainWhenTheJobWasDeleted) {
    WriteBooks();
    // Run 0 converts into empty books, run 1 repeats it and must double nothing, run 2 finds the
    // job deleted and must bring it back whole.
    for (int run = 0; run < 3; ++run) {
        const bool wasDeleted = run == 2;
        if (wasDeleted) {
            // Added while the job still exists: the 700.00 has to outlive the deletion and show up
            // on the job that comes back.
            AddRemovedInvoices(QStringLiteral("12"), 700_usd);
            JobEdit edit;
            ASSERT_TRUE(edit.Open(QStringLiteral("12")) && edit.Delete());
        }
        User.Expect(QStringLiteral("Cost without job or category: vendor ACE"));
        EXPECT_TRUE(ConvertSablecrestJobs(Files(), Conversion));
        clsJCJob job;
        EXPECT_EQ(job.RecordCount(), 1);
        ASSERT_TRUE(job.Read("=", "12"));
        EXPECT_EQ(job.Project(), QStringLiteral("     1"));
        EXPECT_EQ(job.RemovedInvoices(), wasDeleted ? 700_usd : 0_usd);
        clsJCCategory category;
        ASSERT_TRUE(category.Read("=", "12", "20"));
        EXPECT_EQ(category.Budget(), 400_usd);
        // 60.00 + 40.00 + 5.00 from JCDAT80 and 800.00 from JCDAT81 make 905.00.
        EXPECT_EQ(category.Actual(), 905_usd);
        EXPECT_EQ(category.Account(), 11500);
        clsJCDetail detail;
        // The invoice number loses the century of the date in it: 0612199801AB becomes 06129801AB.
        ASSERT_TRUE(detail.Read("=", "12", "20", "S", "SMITH", "06129801AB"));
        EXPECT_EQ(detail.Amount(), 100_usd);
        EXPECT_EQ(detail.Name(), QStringLiteral("Shingles"));
        EXPECT_EQ(detail.TotalPayments(), 100_usd);
        ASSERT_TRUE(detail.Read("=", "12", "20", "S", "7", "1234"));
        EXPECT_EQ(detail.Hours(), 40);
        EXPECT_EQ(detail.TotalPayments(), 800_usd);
        EXPECT_TRUE(detail.Read("=", "12", "20", "S", "NONE", "NONE"));
        EXPECT_TRUE(detail.Read("=", "12", "20", "S", "OAK", "9"));
        EXPECT_EQ(clsJCPayment().RecordCount(), 2);
    }
}

// The job was deleted to get it afresh, or job cost comes over only now.
TEST_F(SablecrestJobsTest, OfAnInvoiceThatWasRemovedAsPaidBringsWhatHasNotMovedHere) {
    WriteBooks();
    QList<QByteArray> described, costs;
    for (const auto& [category, amount] :
         {std::pair{"    20", "400.00"}, {"    21", "350.00"}, {"    22", "250.00"}}) {
        described << Cost(146, "SMITH", category).Put(26, "0612199801AB").Put(60, "06/12/1998");
        costs << Cost(123, "SMITH", category).Put(26, "0612199801AB").Put(60, amount);
    }
    Write("JCDAT60", described);
    Write("JCDAT80", costs);
    NoteConvertedInvoice("AP", "SMITH", "06129801AB");
    struct Case {
        Money Moved; // to another job
        const char* Brought;
    };
    // The moved amount is held against the three costs. 350.00 is the cost of category 21, so that
    // one stays out; 1,000.00 is their total, so nothing comes; 120.00 is neither one of them nor
    // a sum of them, so all three come.
    for (const auto& [moved, brought] :
         {Case{0_usd, "20 21 22"}, {350_usd, "20 22"}, {1000_usd, ""}, {120_usd, "20 21 22"}}) {
        // Job 12 has to be gone, or the details found below could be those of the case before; job
        // 14 is added anew.
        CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM "JC Jobs")"));
        clsJCDetail detail;
        if (moved) {
            clsJCJob job;
            job.AddNew();
            job.Job = "14";
            ASSERT_TRUE(job.Save());
            detail.AddNew();
            detail.Job = "14";
            detail.Category = "20";
            detail.Class = "S";
            detail.Vendor = "SMITH";
            detail.Invoice = "06129801AB";
            detail.InvoiceDate = detail.ProcessingDate = QDate(1998, 6, 12);
            detail.Amount = moved;
            ASSERT_TRUE(detail.Save());
        }
        EXPECT_TRUE(ConvertSablecrestJobs(Files(), Conversion));
        QStringList found;
        for (const char* category : {"20", "21", "22"})
            if (detail.Read("=", "12", category, "S", "SMITH", "06129801AB")) found << category;
        EXPECT_EQ(found.join(u' '), QLatin1String(brought)) << qPrintable(moved.ToText());
    }
}

TEST_F(SablecrestJobsTest, LeavesAJobOnFileAsItIs) {
    WriteBooks();
    clsJCJob job;
    job.AddNew();
    job.Job = "12";
    // The files call job 12 House, so the name tells whether the conversion wrote over it.
    job.Name = "Ours";
    job.Save();
    User.Expect(QStringLiteral(
        "Job 12 was on file already, so this cost was left out: vendor 7, invoice 1234, $800.00"));
    EXPECT_TRUE(ConvertSablecrestJobs(Files(), Conversion));
    ASSERT_TRUE(job.Read("=", "12"));
    EXPECT_EQ(job.Name(), QStringLiteral("Ours"));
    EXPECT_EQ(clsJCDetail().RecordCount(), 0);
}
