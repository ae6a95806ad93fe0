#include "ReportWindows.h"
#include "ap/APInvoiceRun.h"
#include "ap/Checks.h"
#include "ap/Retainage.h"
#include "po/POIssue.h"
#include "po/PurchaseOrders.h"

namespace {

// Three subcontracts of job 200, which has a contract of 120,000.00: all work is done and billed, and 10 % is held back.
class HeldRetainageTest : public ReportWindowTest<PurchaseOrderBooks<WindowTest>> {
protected:
    HeldRetainageTest() {
        clsJCJob job;
        EXPECT_TRUE(job.Read("=", "200"));
        job.ContractAmount = 120000_usd;
        job.Save();
        for (const auto& [category, budget, billed] :
             {std::tuple("100", 14000_usd, 15000_usd), std::tuple("200", 18000_usd, 19500_usd),
              std::tuple("300", 20000_usd, 21000_usd)}) {
            if (*category != '1') AddCategory(category, "Work");
            clsJCCategory row;
            EXPECT_TRUE(row.Read("=", "200", category));
            row.Budget = budget;
            row.PercentComplete = 1;
            row.Save();
            Enter(category, category, billed);
        }
        ProcessInvoices();
    }
    static void Enter(const char* number, const char* category, Money billed) {
        clsAPVendor vendor;
        EXPECT_TRUE(vendor.Read("=", "ACE"));
        clsAPInvoice invoice;
        invoice.Begin(vendor, number);
        invoice.InvoiceDate = QDate(2010, 9, 1);
        invoice.Gross = billed;
        invoice.RetainageRate = 10;
        invoice.ComputeRetainage();
        clsAPLine& line = invoice.Lines.Add();
        line.Line = 1;
        line.Account = 50100;
        line.Job = "200";
        line.Category = category;
        line.Class = "S";
        line.Amount = invoice.NetAmount();
        invoice.AllocateLineAdjustments();
        invoice.SaveWhole();
    }
    QString Report(const char* command, const QList<const char*>& options = {}) {
        Window& window = Choose(command);
        for (const char* option : options)
            for (QAbstractButton* button : window.findChildren<QAbstractButton*>())
                if (button->text() == QLatin1String(option)) button->click();
        const QString report = Preview(window);
        window.close();
        Settle();
        return report;
    }
    static void ProcessInvoices() {
        APInvoiceRun run;
        ASSERT_TRUE(run.Process());
    }
};

} // namespace

TEST_F(HeldRetainageTest, ReportsSayTheSameBeforeAndAfterItsRelease) {
    for (const bool isHeld : {true, false}) {
        if (!isHeld) {
            ASSERT_EQ(ProcessRetainage(Retainage::Release), 3);
            ProcessInvoices();
        }
        const QString costs = isHeld ? QStringLiteral("49,950.00") : QStringLiteral("55,500.00"),
                      toCome = isHeld ? QStringLiteral("5,550.00") : QStringLiteral("0.00"),
                      column = isHeld ? u' ' + toCome : QString();
        const QString narrow = QStringLiteral("52,000.00 ") + costs + column + QStringLiteral(" (3,500.00)");
        struct {
            const char* Command;
            QList<const char*> Options;
            QString Total;
            bool HasNote = true;
        } const reports[] = {
            {"mnuJCSummaryReport", {}, QStringLiteral("All jobs %1 3,500.00").arg(narrow), false},
            {"mnuJCVariance", {}, QStringLiteral("Total job 200 %1 3,500.00").arg(narrow), false},
            {"mnuJCVariance",
             {"Wide report without budget remaining column", "Show over/under as dollars"},
             QStringLiteral("All jobs %1 52,000.00 3,500.00").arg(costs)},
            {"mnuJCDetailReport",
             {"Show over/under as dollars"},
             QStringLiteral("All jobs 0.00 %1 52,000.00 3,500.00").arg(costs)},
            {"mnuJCDetailReport",
             {"Show over/under as dollars", "Wide report with payment information and these options:"},
             QStringLiteral("All jobs 0.00 %1 0.00 52,000.00 3,500.00").arg(costs)},
            {"mnuJCProfitLoss", {}, QStringLiteral("Total costs 52,000.00 %1 55,500.00").arg(costs)},
            {"mnuJCProfitLoss",
             {"Invoiced Profit and Loss Report"},
             QStringLiteral("120,000.00 55,500.00 64,500.00 %1 %2 100.00% 120,000.00 0.00 "
                            "(120,000.00) 64,500.00 120,000.00")
                 .arg(costs, toCome)},
            {"mnuPOCatBudget",
             {"Include non PO related jobs"},
             QStringLiteral("All jobs 52,000.00 %1 0.00%2 (3,500.00)").arg(costs, column),
             false},
        };
        for (const auto& each : reports) {
            const QString report = Report(each.Command, each.Options);
            EXPECT_TRUE(report.contains(each.Total + u'\n')) << qPrintable(each.Total + report);
            EXPECT_EQ(report.contains(QStringLiteral("retainage held back from subcontractors.\n")),
                      each.HasNote && isHeld)
                << qPrintable(report);
        }
    }
}

TEST_F(HeldRetainageTest, OrdersTakeWhatItLeavesOfABudget) {
    clsJCCategory roof;
    ASSERT_TRUE(roof.Read("=", "200", "200"));
    roof.Budget = 19550_usd; // 2,000.00 more than was posted, 50.00 more than was billed
    roof.Save();
    PurchaseOrderEdit edit;
    Begin(edit, "7", {{1, 100_usd, "each", "200"}});
    ASSERT_TRUE(edit.Save());
    EXPECT_HAS(Report("mnuPOJobStatus"), "Total 200 Work 19,550.00 100.00 0.00 0.00 19,500.00 (50.00)");
    POIssue run;
    run.Date = QDate(2010, 9, 20);
    run.PrintForms = false;
    User.Expect("These were not issued:\n\n7");
    ASSERT_EQ(run.Process(), POIssue::Finished);
    ASSERT_TRUE(edit.Open("7"));
    edit.Order.OverrunBudget = true;
    ASSERT_TRUE(edit.Save());
    User.Expect("Over Budget");
    ASSERT_EQ(run.Process(), POIssue::Finished);
    EXPECT_HAS(Report("mnuPOCatBudget"), "200 Work 19,550.00 17,550.00 100.00 1,950.00 (50.00)");
}
