#include "jc/JCLibrary.h"
#include "jc/JobReportTables.h"
#include "jc/windows/JobReportWindow.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"

namespace {

class frmJCInvPL : public JobReportWindow {
public:
    frmJCInvPL() : JobReportWindow(QStringLiteral("Job Profit And Loss To Date")) {
        kind.SetIndex(0);
        kind.Changed([this] { chart.Enable(IsInvoiced()); });
        chart.Enable(false);
    }

private:
    bool IsInvoiced() const { return kind.Index() == 1; }

    void Print(int destination) override {
        clsReport report;
        InitReport(report, IsInvoiced() ? QStringLiteral("jcinvpl.rpt") : QStringLiteral("jcpnl.rpt"));
        if (IsInvoiced()) {
            report.Formulas("ShowChart", chart.IsChecked());
            clsJCProfitLoss& rows = report.WorkTable<clsJCProfitLoss>();
            FillProfitLoss(rows, jobs.List());
            Money largest = 1_usd; // the bar of this amount takes the whole width
            bool lacksContract = false;
            for (const clsJCProfitLoss& job : Each(rows)) {
                largest =
                    std::max({largest, job.ContractAmount(), job.ActualCost(), job.Earned(), job.Billed()});
                lacksContract = lacksContract || (job.ContractAmount().IsZero() && job.ActualCost());
            }
            report.Formulas("Largest", largest);
            report.Formulas("AsOf", ControlInfo().SysDate());
            if (lacksContract)
                report.Notes << QStringLiteral(
                    "Jobs without a contract amount show their costs as a loss.  For "
                    "what they earn, see \"Billing Margins\".");
        } else {
            FillStandings(report.WorkTable<clsJCStanding>(), jobs.List());
            Select(report, "{JC Jobs.Job}", jobs.List());
        }
        report.Chosen << jobs.ChosenText();
        report.Formulas("Counted",
                        CountsRetainage(IsInvoiced()
                                            ? QStringLiteral("Projected cost, complete and earned count")
                                            : QStringLiteral("Projected costs count"),
                                        jobs.List()));
        report.Notes << WaitingCosts(jobs.List());
        Run(report, destination);
    }

    Entry& kind = Body().Options("optReport", {QStringLiteral("Standard Profit and Loss Report"),
                                               QStringLiteral("Invoiced Profit and Loss Report")});
    Entry& chart = Box(Body(), "chkChart", "Show chart");
    RangeButton& jobs = Body().Range("btnJobs", QStringLiteral("All &Jobs"), Codes::Jobs);
};

const Command profitLoss("mnuJCProfitLoss", [] { OpenWindow<frmJCInvPL>(); });

} // namespace
