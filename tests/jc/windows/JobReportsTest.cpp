#include "ReportWindows.h"
#include "ap/clsAPCheck.h"
#include "ap/clsAPInvoice.h"
#include "ar/clsARInvoice.h"
#include "gl/clsGLPosting.h"
#include "jc/JobCost.h"
#include "pr/clsPRTimeCardHeader.h"
#include "shared/window/ReportWindow.h"

namespace {

// Job 200 has a contract of 3,000.00 and no category but those that a test adds.
class JobReportsTest : public ReportWindowTest<JobCostBooks<WindowTest>> {
protected:
    JobReportsTest() {
        clsJCCategory().Delete("200", "100");
        clsJCJob job;
        EXPECT_TRUE(job.Read("=", "200"));
        job.ContractAmount = 3000_usd;
        job.Save();
    }
    static void Add(const char* category, Money budget, Money actual, double complete = 0,
                    const char* vendor = "ACE") {
        AddCategory(category, "Work");
        clsJCCategory row;
        EXPECT_TRUE(row.Read("=", "200", category));
        row.Budget = budget;
        row.PercentComplete = complete;
        row.Vendor = vendor;
        row.Save();
        if (actual) Post(category, "M", vendor, "1", actual);
    }
};

} // namespace

TEST_F(JobReportsTest, ProfitAndLossFollowsCostsAndProcessedInvoices) {
    Add("10", 2000_usd, 500_usd);
    Add("20", 0_usd, 80_usd);
    Add("30", -200_usd, -50_usd); // a credit that is still to come
    for (const auto& [number, processed, amount] : {std::tuple("1", clsARInvoice::ProcessedCopy, 1000_usd),
                                                    std::tuple("2", clsARInvoice::PendingCopy, 400_usd)}) {
        clsARInvoice invoice;
        invoice.AddNew();
        invoice.Customer = "KELLER";
        invoice.Invoice = number;
        invoice.Processed = quint8(processed);
        invoice.Job = "200";
        invoice.Amount = amount;
        ASSERT_TRUE(invoice.Save());
    }
    Window& window = Choose("mnuJCProfitLoss");
    EXPECT_FALSE(Find(window, "chkChart").isEnabled());
    const QString standard = Preview(window);
    EXPECT_HAS(standard, "Total costs 1,800.00 530.00 1,880.00");
    EXPECT_HAS(standard, "Contract less costs 1,200.00 2,470.00 1,120.00");
    Choose("mnuJCProfitLoss", {"Invoiced Profit and Loss Report", "Show chart"});
    const QString invoiced = Preview(window);
    EXPECT_HAS(invoiced,
               "3,000.00 1,880.00 1,120.00 530.00 1,350.00 28.19% 845.74 1,000.00 154.26 315.74 2,000.00");
    EXPECT_HAS(invoiced, "Contract ####");
    EXPECT_HAS(invoiced, "\nAs of 09/15/2010\n");
    EXPECT_HAS_NOT(invoiced, "without a contract amount");
    clsJCJob job;
    ASSERT_TRUE(job.Read("=", "200"));
    job.ContractAmount = 0_usd;
    job.Save();
    EXPECT_HAS(Preview(window), "\nJobs without a contract amount show their costs as a loss.");
}

TEST_F(JobReportsTest, TheDetailReportCountsEachBudgetOnceAndFiltersOnlyCosts) {
    Add("1250", 1000_usd, 700_usd, 0.5);
    Post("1250", "S", "BOB", "2", 500_usd);
    Add("1300", 1000_usd, 800_usd, 1);
    Add("1400", 1000_usd, 800_usd, 0.5);
    Add("1500", 600_usd, 0_usd);
    Post("1250", "L", "JOE", "PR1", 0_usd);
    Post("1250", "L", "CREW", "9", 0_usd);
    clsAPInvoice service; // wages by an outside service
    service.AddNew();
    service.Vendor = "CREW";
    service.Invoice = "9";
    service.InvType = clsAPInvoice::Processed;
    service.Description = "Crew in September";
    ASSERT_TRUE(service.Save());
    for (const auto& [costClass, vendor, invoice, number, amount] :
         {std::tuple("S", "BOB", "2", 77, 400_usd), std::tuple("S", "BOB", "2", -3, 50_usd),
          std::tuple("L", "JOE", "PR1", 77, 5_usd), std::tuple("L", "CREW", "9", 77, 6_usd)}) {
        clsJCPayment payment;
        payment.AddNew();
        payment.Job = "200";
        payment.Category = "1250";
        payment.Class = costClass;
        payment.Vendor = vendor;
        payment.Invoice = invoice;
        payment.Check = number;
        payment.Amount = amount;
        ASSERT_TRUE(payment.Save());
    }
    clsPRTimeCardHeader card; // payroll has check numbers of its own
    card.AddNew();
    card.Employee = "JOE";
    card.Process = 5;
    card.Check = 77;
    card.CheckDate = QDate(2010, 9, 10);
    ASSERT_TRUE(card.Save());
    clsAPCheck check;
    check.AddNew();
    check.Check = 77;
    check.CheckDate = QDate(2010, 9, 3);
    ASSERT_TRUE(check.Save());

    Window& window = Choose("mnuJCDetailReport", {"Show over/under as dollars"});
    const QString narrow = Preview(window);
    EXPECT_HAS(narrow, "Total 1250 Work 0.00 1,200.00 1,000.00 200.00");
    EXPECT_HAS(narrow, "Total 1300 Work 0.00 800.00 1,000.00 (200.00)");
    EXPECT_HAS(narrow, "Total 1400 Work 0.00 800.00 1,000.00 0.00");
    EXPECT_HAS(narrow, "Total job 200 0.00 2,800.00 3,600.00 0.00");

    Choose("mnuJCDetailReport",
           {"Wide report with payment information and these options:", "Include payment detail",
            "Total every 100 categories", "Show categories without cost detail", "Material"});
    const QString wide = Preview(window);
    EXPECT_HAS(wide, "These classes: Labor, Subcontract, Equipment, Change Order, Other");
    EXPECT_HAS(wide, "500.00\nCheck -3 50.00\nCheck 77 09/03/2010 400.00");
    EXPECT_HAS(wide, "Check 77 09/10/2010 5.00");
    EXPECT_HAS(wide, "Crew in September 0.00 0.00\nCheck 77 09/03/2010 6.00");
    EXPECT_HAS(wide, "Total categories 1200 to 1299 0.00 500.00 461.00 1,000.00 200.00");
    EXPECT_HAS(wide, "Total job 200 0.00 500.00 461.00 3,000.00 0.00"); // 1500 has no costs at all

    Choose("mnuJCDetailReport", {"Include billed costs", "Include unbilled costs"});
    User.Expect("You must check either Billed, Unbilled or both.");
    Click(window, "btnPreview");

    const QString variance =
        Preview(Choose("mnuJCVariance", {"Wide report without budget remaining column"}));
    EXPECT_HAS(variance, "1250 Work 50.00% 1,200.00 1,000.00 20.00%");
    EXPECT_HAS(variance, "Total job 200 2,800.00 3,600.00 0.00%");
    const QString summary = Preview(Choose("mnuJCSummaryReport"));
    EXPECT_HAS(summary, "200 House 3,600.00 2,800.00 800.00 0.00");
    EXPECT_HAS(summary, "\nOver (under) counts");
}

TEST_F(JobReportsTest, ACreditInTheBudgetIsOverOrUnderOnceItIsComplete) {
    Add("10", 1000_usd, 1800_usd, 0.5);
    Add("20", -3000_usd, 0_usd);
    Add("30", -500_usd, -600_usd, 1);
    const QString narrow = Preview(Choose("mnuJCVariance"));
    EXPECT_HAS(narrow, "20 Work 0.00% (3,000.00) 0.00 (3,000.00) 0.00\n");
    EXPECT_HAS(narrow, "30 Work 100.00% (500.00) (600.00) 100.00 (100.00)\n");
    EXPECT_HAS(narrow, "Total job 200 (2,500.00) 1,200.00 (3,700.00) 700.00\n");
    const char* const dollars = "Show over/under as dollars";
    EXPECT_HAS(Preview(Choose("mnuJCVariance", {"Wide report without budget remaining column", dollars})),
               "Total job 200 1,200.00 (2,500.00) 700.00\n");
    EXPECT_HAS(Preview(Choose("mnuJCDetailReport", {dollars})),
               "Total job 200 0.00 1,200.00 (2,500.00) 700.00\n");
}

TEST_F(JobReportsTest, JournalPostingsThatWaitAreToldWhereTheirJobIsShown) {
    Add("10", 2000_usd, 500_usd);
    for (const char* invoice : {"SEP", "OCT", ""}) { // the last one charges no job
        clsGLPosting wages;
        wages.AddNew();
        wages.Account = 40100;
        wages.Sequence = 1;
        wages.Amount = 5000_usd;
        wages.Source = "GJ";
        wages.PostingDate = QDate(2010, *invoice == 'S' ? 9 : 10, 30);
        wages.Job = "200";
        wages.Category = "10";
        wages.Class = "L";
        wages.Vendor = "CREW";
        wages.Invoice = invoice;
        ASSERT_TRUE(wages.Save());
    }
    clsJCJob other;
    other.AddNew();
    other.Job = "300";
    ASSERT_TRUE(other.Save());
    for (const char* command :
         {"mnuJCSummaryReport", "mnuJCVariance", "mnuJCDetailReport", "mnuJCProfitLoss"})
        EXPECT_HAS(Preview(Choose(command)), "\nNot included: unprocessed postings (2)\n");
    Window& window = Choose("mnuJCSummaryReport");
    Find<RangeButton>(window, "btnJobs").SetList(QStringLiteral("300"));
    EXPECT_HAS_NOT(Preview(window), "Not included");
}

TEST_F(JobReportsTest, ACancelledDetailReportSaysThatJobsAreMissing) {
    struct Cancelling : Consenting {
        bool ProgressMade(int) override { return false; }
    } cancelling;
    clsJCJob job;
    job.AddNew();
    job.Job = "300";
    ASSERT_TRUE(job.Save());
    Window& window = Choose("mnuJCDetailReport", {"Wide report with payment information and these options:"});
    EXPECT_HAS(Preview(window), "Job 300");
    UserInterface* const user = SetUserInterface(&cancelling);
    const QString part = Preview(window);
    SetUserInterface(user);
    EXPECT_HAS_NOT(part, "Job 300");
    EXPECT_HAS(part, "cancelled before all jobs were read");
}

TEST_F(JobReportsTest, ChosenJobsAndCategoriesAreNamed) {
    Add("10", 2000_usd, 500_usd);
    Add("20", 700_usd, 80_usd);
    Window& window = Choose("mnuJCVariance");
    WhenOpens<Window>([](Window& ranges) {
        TypeIn(ranges, "fldCategory", "20");
        Click(ranges, "btnOK");
    });
    Click(window, "btnJobs");
    Picture(window, "jcvariance");
    EXPECT_EQ(Find<RangeButton>(window, "btnJobs").toolTip(), u"all; categories: 20");
    const QString narrow = Preview(window);
    EXPECT_HAS(narrow, "\nThese categories: 20\n");
    EXPECT_HAS(narrow, "All jobs 700.00");
    for (const char* command : {"mnuJCSummaryReport", "mnuJCProfitLoss"}) {
        Window& report = Choose(command);
        EXPECT_HAS_NOT(Preview(report), "Jobs 200");
        Find<RangeButton>(report, "btnJobs").SetList(QStringLiteral("200"));
        EXPECT_HAS(Preview(report), "\nJobs 200\n");
    }

    Window& detail = Choose("mnuJCDetailReport", {"Wide report with payment information and these options:"});
    TypeIn(detail, "InvoiceFrom", "091010");
    TypeIn(detail, "InvoiceTo", "090110");
    User.Expect("09/10/2010 is after 09/01/2010.  Please enter a reasonable date range or click 'All invoice "
                "dates'.");
    EXPECT_EQ(Preview(detail), QString());
}

TEST_F(JobReportsTest, SchedulesTakeTheWorkThatOverlapsThePeriod) {
    const QDate spring(2010, 2, 10);
    for (const auto& [category, finish] :
         {std::pair("10", QDate(2010, 2, 28)), std::pair("20", QDate(2010, 4, 2))}) {
        Add(category, 0_usd, 0_usd, 0, category);
        clsJCCategory row;
        ASSERT_TRUE(row.Read("=", "200", category));
        row.StartDate = spring;
        row.FinishDate = finish;
        row.Save();
    }
    Window& window = Choose("mnuJCOwnerSchedule");
    EXPECT_EQ(Shown(window, "fldStart") + Shown(window, "fldFinish"), u"01/01/201009/15/2010");
    TypeIn(window, "fldStart", "030110");
    TypeIn(window, "fldFinish", "033110");
    for (int run = 0; run < 2; ++run) { // the second one selects the same
        const QString owner = Preview(window);
        EXPECT_HAS(owner, "Work from 03/01/2010 to 03/31/2010");
        EXPECT_HAS(owner, "02/10/2010 04/02/2010 20 Work");
        EXPECT_HAS_NOT(owner, "02/28/2010");
    }
    Choose("mnuJCBuilderSchedule");
    Find<RangeButton>(window, "btnJobs").SetList(QStringLiteral("200"));
    EXPECT_HAS(Preview(window), "\nJobs 200\n");
    TypeIn(window, "fldFinish", "022810");
    User.Expect("The finish date must be on or after the start date.");
    Click(window, "btnPreview");
    TypeIn(window, "fldStart", "");
    Press(Qt::Key_Backspace);
    User.Expect("Please enter both dates for the report");
    Click(window, "btnPreview");
    TypeIn(window, "fldFinish", "");
    Press(Qt::Key_Backspace);
    Choose("mnuJCVendorSchedule");
    EXPECT_FALSE(Find(window, "btnJobs").isVisible());
    EXPECT_HAS(Preview(window), "02/10/2010 02/28/2010 200 House 10 Work");
    EXPECT_HAS(Preview(Choose("mnuJCCoverSheet")), "Contract amount 3,000.00");
}
