#include "po/POMessages.h"
#include "po/POReportTables.h"
#include "po/windows/POReportWindow.h"
#include "shared/report/clsReport.h"
#include "shared/window/MainWindow.h"

namespace {

// What is listed when categories are chosen
const QString OfOrderedJobs = QStringLiteral("All categories of jobs that have orders for %1");

class frmPOBudgetRemaining : public POReportWindow {
public:
    frmPOBudgetRemaining() : POReportWindow(QStringLiteral("Budget Remaining")) {}

private:
    void Print(int destination) override {
        clsReport report;
        InitReport(report, QStringLiteral("Pobudrem.rpt"));
        clsPOBudgetRemaining& rows = report.WorkTable<clsPOBudgetRemaining>();
        FillBudgetRemaining(rows, jobs.List(), categories.List(), otherJobs.IsChecked());
        for (const clsPOBudgetRemaining& category : Each(rows))
            if (category.Retainage()) report.Formulas("HoldsRetainage", true);
        const char* const shown = negative.IsChecked()        ? withoutBudget.IsChecked() ? nullptr : "<> 0"
                                  : withoutBudget.IsChecked() ? ">= 0"
                                                              : "> 0";
        if (shown) Select(report, QStringLiteral("{PO Budget Remaining.Budget} ") + QLatin1String(shown));
        report.Chosen << ChosenText(otherJobs.IsChecked()
                                        ? OfOrderedJobs + QStringLiteral(", and these of other jobs")
                                        : OfOrderedJobs);
        QStringList leftOut;
        for (const auto& [box, name] : {std::pair(&otherJobs, "jobs without purchase orders"),
                                        {&withoutBudget, "categories without a budget"},
                                        {&negative, "negative budgets"}})
            if (!box->IsChecked()) leftOut << QString::fromLatin1(name);
        if (!leftOut.isEmpty())
            report.Chosen << QStringLiteral("Not included: ") + leftOut.join(QStringLiteral(", "));
        Run(report, destination);
    }

    RangeButton& jobs = Choose(Body(), "btnJobs", "All &Jobs", Codes::Jobs, {}, true);
    RangeButton& categories = Choose(Body().Beside(), "btnCategories", "All &Categories", Codes::Categories);
    Form& included = Body().Frame(QStringLiteral("Include"));
    Entry& negative = Box(included, "chkNegative", "Include categories with negative budget");
    Entry& withoutBudget = Box(included, "chkWithoutBudget", "Include categories without budget");
    Entry& otherJobs = Box(included, "chkOtherJobs", "Include non PO related jobs");
};

class frmPOJobBuyout : public POReportWindow {
public:
    frmPOJobBuyout() : POReportWindow(QStringLiteral("Job Buyout")) {
        detail.SetChecked(true);
        for (Entry* option : {&detail, &summary})
            option->Changed([this] {
                if (summary.IsChecked()) withoutOrders.SetChecked(false);
                withoutOrders.Enable(detail.IsChecked());
            });
    }

private:
    void Print(int destination) override {
        clsReport report;
        InitReport(report,
                   summary.IsChecked() ? QStringLiteral("Pojbuys.rpt") : QStringLiteral("Pojbuyd.rpt"));
        if (!FillJobBuyout(report.WorkTable<clsPOJobStatus>(), {.Vendors = vendors.List(),
                                                                .Numbers = numbers.List(),
                                                                .Jobs = jobs.List(),
                                                                .Categories = categories.List(),
                                                                .Classes = classes.List(),
                                                                .WithoutOrders = withoutOrders.IsChecked()}))
            return Say(QStringLiteral("No qualifying information to print."));
        report.Chosen << ChosenText(withoutOrders.IsChecked() ? OfOrderedJobs : QString())
                      << QStringLiteral("Not included: %1 without purchase orders")
                             .arg(withoutOrders.IsChecked() ? QStringLiteral("jobs")
                                                            : QStringLiteral("categories"));
        Run(report, destination);
    }

    RangeButton& vendors = Choose(Body(), "btnVendors", "All &Vendors", Codes::Vendors);
    RangeButton& numbers = Choose(Body().Beside(), "btnPOs", "All PO&s", Codes::PurchaseOrders);
    RangeButton& jobs = Choose(Body().Beside(), "btnJobs", "All &Jobs", Codes::Jobs);
    RangeButton& categories = Choose(Body(), "btnCategories", "All &Categories", Codes::Categories);
    RangeButton& classes = Choose(Body().Beside(), "btnClasses", "All C&lasses", Codes::Classes);
    Form& layout = Body().Frame(QStringLiteral("Layout"));
    Entry& detail = layout.Option("rbnDetail", QStringLiteral("Detail report"));
    Entry& withoutOrders = Box(layout, "chkWithoutOrders", "Include Categories/Classes with no PO Activity");
    Entry& summary = layout.Option("rbnSummary", QStringLiteral("Summary report"));
};

const Command budget("mnuPOCatBudget", [] { OpenWindow<frmPOBudgetRemaining>(); });
const Command buyout("mnuPOJobStatus", [] { OpenWindow<frmPOJobBuyout>(); });

} // namespace
