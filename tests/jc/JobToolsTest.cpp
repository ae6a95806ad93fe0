#include "Hurried.h"
#include "JobCost.h"
#include "ar/Receivables.h"
#include "jc/CopyJobs.h"
#include "jc/JCLibrary.h"
#include "jc/JobArchive.h"
#include "jc/JobEdit.h"
#include "jc/JobReportTables.h"
#include "jc/clsJCProject.h"
#include "shared/report/clsReport.h"
#include <QTemporaryDir>
#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

namespace {

const QString Title = QStringLiteral("Jobs");

class JobToolsTest : public JobCostTest {
protected:
    JobToolsTest() {
        EXPECT_TRUE(OpenJobArchive(Folder.filePath(QStringLiteral("Old.mdb"))));
        SetProject("P", "Park");
        CompanyDatabase().Execute(QStringLiteral(
            R"(UPDATE "JC Jobs" SET "Project number" = 'P', "Amount billed from T&M" = 990000)"));
        Post("100", "M", "7", "12", 80_usd);
        Post("100", "L", "8", "13", 20_usd);
        clsJCPayment payment;
        payment.AddNew();
        payment.Job = "200";
        payment.Category = "100";
        payment.Class = "M";
        payment.Vendor = "7";
        payment.Invoice = "12";
        payment.Check = 1001;
        payment.Amount = 80_usd;
        EXPECT_TRUE(payment.Save());
    }
    ~JobToolsTest() override { JobArchiveDatabase().Close(); }

    static void SetProject(const char* number, const char* name, Database& data = CompanyDatabase()) {
        clsJCProject project(data);
        project.AddNew();
        project.Project = number;
        project.Name = name;
        EXPECT_TRUE(project.Save());
    }
    static void SetBudget(const char* job, const char* category, Money budget) {
        clsJCCategory row;
        ASSERT_TRUE(row.Read("=", job, category));
        row.Budget = budget;
        ASSERT_TRUE(row.Save());
    }
    // Jobs, categories, details, payments and what they cost.
    static QString Books(Database& data) {
        QStringList counts;
        for (const char* sql :
             {R"(SELECT count(*) FROM "JC Jobs")", R"(SELECT count(*) FROM "JC Categories")",
              R"(SELECT count(*) FROM "JC Detail")", R"(SELECT count(*) FROM "JC Payments")",
              R"(SELECT total(Amount) / 10000 FROM "JC Detail")",
              R"(SELECT total(Actual) / 10000 FROM "JC Categories")"})
            counts << QString::number(data.QueryValue(QString::fromLatin1(sql)).ToDouble());
        return counts.join(u' ');
    }
    QTemporaryDir Folder;
};

} // namespace

TEST_F(JobToolsTest, ANewJobTakesTheFirstHeaderAndAddsTheBudgetsOfAll) {
    SetBudget("200", "100", 500_usd);
    AddCategory("100", "Walls", "A1");
    AddCategory("110", "Roof", "A1");
    SetBudget("A1", "100", 30_usd);
    SetBudget("A1", "110", 40_usd);
    ASSERT_TRUE(CopyJobs({{"200", "A1"}, "300", "New House", true}, Title));
    clsJCJob job;
    ASSERT_TRUE(job.Read("=", "300"));
    EXPECT_EQ(job.Name(), u"New House");
    EXPECT_EQ(job.Project(), u"P");
    EXPECT_EQ(job.BilledFromTM(), Money());
    clsJCCategory category;
    ASSERT_TRUE(category.Read("=", "300", "100"));
    EXPECT_EQ(category.Name(), u"Framing");
    EXPECT_EQ(category.Account(), 52000);
    EXPECT_EQ(category.Budget(), 530_usd);
    EXPECT_EQ(category.Actual(), Money());
    ASSERT_TRUE(category.Read("=", "300", "110"));
    EXPECT_EQ(category.Budget(), 40_usd);
    EXPECT_EQ(clsJCDetail().RecordCount("300", "100"), 0);

    // Into a job that exists: its header stays, and so do budgets that are not to be copied.
    ASSERT_TRUE(CopyJobs({{"A1"}, "200", "Other", false}, Title));
    ASSERT_TRUE(job.Read("=", "200"));
    EXPECT_EQ(job.Name(), u"House");
    ASSERT_TRUE(category.Read("=", "200", "100"));
    EXPECT_EQ(category.Budget(), 500_usd);
    ASSERT_TRUE(category.Read("=", "200", "110"));
    EXPECT_EQ(category.Budget(), Money());

    User.Expect(QStringLiteral("Job 999 is no longer on file."));
    EXPECT_FALSE(CopyJobs({{"200", "999"}, "400", "Half", true}, Title));
    EXPECT_FALSE(job.Read("=", "400"));
}

TEST_F(JobToolsTest, AJobGoesToTheArchiveAndReplacesTheOneInTheCompany) {
    const QString before = Books(CompanyDatabase());
    AddCategory("100", "Walls", "A1");
    User.Expect(QStringLiteral("Process complete."));
    CopyArchivedJobs(JobsGo::ToArchive, {"200", "A1", "999"}, Title);
    EXPECT_EQ(Books(JobArchiveDatabase()), u"2 2 2 1 100 100");
    EXPECT_EQ(clsJCProject(JobArchiveDatabase()).RecordCount(), 1);

    Post("100", "S", "9", "14", 5_usd);
    Post("150", "S", "9", "14", 5_usd);
    {
        const Hurried enter;
        CopyArchivedJobs(JobsGo::FromArchive, {"200", "A1"}, Title);
        ASSERT_EQ(enter.Asked.size(), 3) << "about each job";
        EXPECT_TRUE(
            enter.Asked[0].endsWith(u"Its costs are $110.00 in the company and $100.00 in the archive."))
            << qPrintable(enter.Asked[0]);
    }
    EXPECT_EQ(Books(CompanyDatabase()), u"2 3 4 1 110 110");
    // The archive has lost its project: the company keeps its own.
    JobArchiveDatabase().Execute(QStringLiteral(R"(DELETE FROM "JC Projects")"));
    User.Expect(QStringLiteral("Job 200 already exists"), AnswerAll);
    User.Expect(QStringLiteral("Process complete."));
    CopyArchivedJobs(JobsGo::FromArchive, {"200", "A1"}, Title);
    EXPECT_EQ(Books(CompanyDatabase()), u"2 2 2 1 100 100");
    EXPECT_EQ(clsJCProject().RecordCount(), 1);
    EXPECT_EQ(before, u"1 1 2 1 100 100");
}

TEST_F(JobToolsTest, ANumberThatWasGivenAgainReplacesNoOtherJobUnasked) {
    AddCategory("100", "Walls", "A1");
    User.Expect(QStringLiteral("Process complete."));
    CopyArchivedJobs(JobsGo::ToArchive, {"200", "A1"}, Title);
    clsJCJob job;
    ASSERT_TRUE(job.Read("=", "200"));
    job.Name = "Garage";
    ASSERT_TRUE(job.Save());
    Post("100", "M", "9", "14", 5_usd);

    const QString garage =
        QStringLiteral("In the company it is \"Garage\" with costs of $105.00,\nin the archive "
                       "\"House\" with costs of $100.00.");
    for (const JobsGo way : {JobsGo::ToArchive, JobsGo::FromArchive}) {
        User.Expect(QStringLiteral("Job A1 already exists"), AnswerAll);
        User.Expect(garage, AnswerNo);
        User.Expect(QStringLiteral("Process complete."));
        CopyArchivedJobs(way, {"A1", "200"}, Title);
        const Hurried enter;
        CopyArchivedJobs(way, {"200"}, Title);
        EXPECT_TRUE(enter.Asked.value(0).contains(garage)) << qPrintable(enter.Asked.value(0));
    }
    ASSERT_TRUE(job.Read("=", "200"));
    EXPECT_EQ(job.Name(), u"Garage");
    clsJCJob archived(JobArchiveDatabase());
    ASSERT_TRUE(archived.Read("=", "200"));
    EXPECT_EQ(archived.Name(), u"House");
}

TEST_F(JobToolsTest, AJobThatCannotBeCopiedStaysAsItWasAndIsNamed) {
    User.Expect(QStringLiteral("Process complete."));
    CopyArchivedJobs(JobsGo::ToArchive, {"200"}, Title);
    AddCategory("100", "Walls", "A1");
    Post("100", "S", "9", "14", 5_usd);
    JobArchiveDatabase().ExecuteScript(
        QStringLiteral(R"(CREATE TRIGGER Forbidden BEFORE INSERT ON "JC Payments" )"
                       R"(BEGIN SELECT RAISE(ABORT, 'Disk fault'); END)"));
    User.Expect(QStringLiteral("Job 200 already exists in the archive file."), AnswerYes);
    User.Expect(QStringLiteral("Disk fault"));
    User.Expect(QStringLiteral("These jobs could not be copied: 200"));
    CopyArchivedJobs(JobsGo::ToArchive, {"200", "A1"}, Title);
    EXPECT_EQ(Books(JobArchiveDatabase()), u"2 2 2 1 100 100");
}

// Job 200 and the invoices that its customer has paid
class BilledJobTest : public Receivables<JobCostTest> {
protected:
    BilledJobTest() { EXPECT_TRUE(OpenJobArchive(Folder.filePath(QStringLiteral("Old.mdb")))); }
    ~BilledJobTest() override { JobArchiveDatabase().Close(); }

    static void PayInFull(clsARInvoice& invoice, Money amount) {
        invoice.Job = "200";
        invoice.Amount = amount;
        invoice.Paid = true;
        ASSERT_TRUE(invoice.Save());
        clsARReceipt receipt;
        ASSERT_TRUE(receipt.Read("=", Pay(invoice, invoice.NetAmount())));
        receipt.CheckDate = receipt.DepositDate = Paid;
        ASSERT_TRUE(receipt.Save());
    }
    static void RemoveInvoice(Money amount) {
        clsARInvoice invoice;
        Begin(invoice, "1", clsARInvoice::ProcessedCopy);
        PayInFull(invoice, amount);
        ASSERT_EQ(RemovePaidReceipts(Paid), 1);
    }
    static Money Billed() { // by the report
        clsReport report;
        InitReport(report, QStringLiteral("jcinvpl.rpt"));
        clsJCProfitLoss& jobs = report.WorkTable<clsJCProfitLoss>();
        FillProfitLoss(jobs, {});
        EXPECT_TRUE(jobs.Read("=", "200"));
        return jobs.Billed();
    }
    void Copy(JobsGo way, bool replaces) {
        if (replaces) User.Expect(QStringLiteral("Job 200 already exists"), AnswerYes);
        User.Expect(QStringLiteral("Process complete."));
        CopyArchivedJobs(way, {"200"}, Title);
    }
    static void DeleteJob() {
        JobEdit edit;
        ASSERT_TRUE(edit.Open(QStringLiteral("200")) && edit.Delete());
    }
    static void EnterJob() {
        JobEdit edit;
        ASSERT_TRUE(edit.Open(QStringLiteral("200")) && edit.Save());
    }
    static Money Removed() {
        clsJCJob job;
        EXPECT_TRUE(job.Read("=", "200"));
        return job.RemovedInvoices();
    }

    inline static const QDate Paid{2010, 3, 31};

private:
    QTemporaryDir Folder;
};

// The last invoice is that of a firm without retainage, which has its income account for both.
TEST_F(BilledJobTest, RetainageOnAnInvoiceOfItsOwnIsBilledOnce) {
    clsARInvoice invoice;
    Begin(invoice, "1", clsARInvoice::ProcessedCopy);
    invoice.RetainageAmount = 6730_usd;
    PayInFull(invoice, 128500_usd);
    Begin(invoice, "2", clsARInvoice::ProcessedCopy);
    invoice.IncomeAccount = Retainage;
    PayInFull(invoice, 6730_usd);
    Begin(invoice, "3", clsARInvoice::ProcessedCopy);
    invoice.RetainageAccount = Income;
    PayInFull(invoice, 100_usd);
    EXPECT_EQ(Billed(), 128600_usd);
    EXPECT_EQ(RemovePaidReceipts(Paid), 3); // no retainage is owed
    EXPECT_EQ(Billed(), 128600_usd);
}

TEST_F(BilledJobTest, StaysBilledWhileItIsAway) {
    RemoveInvoice(10_usd);
    Copy(JobsGo::ToArchive, false);
    RemoveInvoice(20_usd);
    Copy(JobsGo::FromArchive, true);
    EXPECT_EQ(Removed(), 30_usd);
    DeleteJob();
    RemoveInvoice(40_usd);
    for (const bool isBack : {false, true}) {
        Copy(JobsGo::FromArchive, isBack);
        EXPECT_EQ(Removed(), 70_usd);
    }

    DeleteJob();
    EnterJob(); // a late bill's
    EXPECT_EQ(Removed(), Money());
    RemoveInvoice(5_usd);
    Copy(JobsGo::FromArchive, true);
    EXPECT_EQ(Removed(), 75_usd);
}

TEST_F(BilledJobTest, LeavesNothingToAnotherHouseWithItsNumber) {
    RemoveInvoice(10_usd);
    DeleteJob();
    EnterJob();
    RemoveInvoice(2_usd);
    Copy(JobsGo::ToArchive, false);
    DeleteJob();
    Copy(JobsGo::FromArchive, false);
    EXPECT_EQ(Removed(), 2_usd);
}

TEST_F(JobToolsTest, AnArchiveWhoseCopyIsKilledHoldsWholeJobs) {
    for (int i = 0; i < 200; ++i) Post("100", "O", "5", qPrintable(QString::number(1000 + i)), 1_usd);
    const QString file = JobArchiveDatabase().FileName();
    User.Expect(QStringLiteral("Process complete."));
    CopyArchivedJobs(JobsGo::ToArchive, {"200"}, Title);
    JobArchiveDatabase().Close();
    for (int round = 0; round < 20; ++round) {
        const pid_t child = fork();
        if (child == 0) {
            JobArchiveDatabase().Open(file);
            for (;;) {
                User.Expect(QStringLiteral("already exists"), AnswerYes);
                User.Expect(QStringLiteral("Process complete."));
                CopyArchivedJobs(JobsGo::ToArchive, {"200"}, Title);
            }
        }
        QThread::usleep(ulong(5000 + QRandomGenerator::global()->bounded(30000)));
        kill(child, SIGKILL);
        waitpid(child, nullptr, 0);
        Database archive(file);
        ASSERT_EQ(Books(archive), u"1 1 202 1 300 300") << "round " << round;
    }
}
