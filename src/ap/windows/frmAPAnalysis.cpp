#include "ap/APReportTables.h"
#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"
#include "shared/window/FormParts.h"
#include "shared/window/MainWindow.h"
#include "shared/window/ReportWindow.h"

namespace {

QString Listed(const char* what, const RangeButton& button, const char* all) {
    return QLatin1String(what) + (button.List().isEmpty() ? QString::fromLatin1(all) : button.List());
}

// What the reports on retainage and on insurance let the user choose.
class AnalysisWindow : public ReportWindow {
protected:
    explicit AnalysisWindow(const char* caption, bool byJob = false)
        : ReportWindow(QString::fromLatin1(caption)), ByJob(byJob) {
        Content.SetIndex(0);
    }

    void Run(int destination, const char* reportTemplate, const char* vendor) {
        if (!Dates.Accepts()) return;
        clsReport report;
        InitReport(report, QString::fromLatin1(reportTemplate));
        Select(report, vendor, Vendors.List());
        report.Formulas("Vendors", Listed("Vendors: ", Vendors, "All Vendors"));
        if (Jobs) {
            report.Formulas("Jobs", Listed("Job: ", *Jobs, "All Jobs"));
            Select(report, "{AP Lines.Job}", Jobs->List());
        }
        report.Formulas("ShowDetail", Content.Index() == 0);
        if (!Dates.IsAll()) {
            report.Formulas("Dates", QStringLiteral("Includes invoices between %1 and %2")
                                         .arg(Dates.First.Text(), Dates.Last.Text()));
            Select(report, Between("{AP Invoices.Invoice date}", Dates.From(), Dates.To()));
        }
        ReportWindow::Run(report, destination);
    }

private:
    const bool ByJob;

protected:
    RangeButton& Vendors = Body().Range("btnVendors", QStringLiteral("All &Vendors"), Codes::Vendors);
    RangeButton* Jobs =
        ByJob ? &Body().Beside().Range("btnJobs", QStringLiteral("All &Jobs"), Codes::Jobs) : nullptr;

private:
    DateRange Dates{Body().Frame(QStringLiteral("Invoice Dates")), "Invoice", QStringLiteral("&All dates"),
                    QStringLiteral("&From")};
    Entry& Content = Body().Options("rbnDetail", {QStringLiteral("&Detail"), QStringLiteral("&Summary")});
};

class frmAPRetainageReport : public AnalysisWindow {
public:
    frmAPRetainageReport() : AnalysisWindow("Retainage Report", true) { Order.SetIndex(0); }

private:
    void Print(int destination) override {
        Run(destination, Order.Index() == 0 ? "apret.rpt" : "apretjc.rpt", "{AP Lines.Vendor}");
    }

    Entry& Order = Body()
                       .Frame(QStringLiteral("Order by"))
                       .Options("rbnOrder", {QStringLiteral("Ve&ndor"), QStringLiteral("J&ob")});
};

class frmAPGLIReport : public AnalysisWindow {
public:
    frmAPGLIReport() : AnalysisWindow("General Liability Insurance Analysis") {}

private:
    void Print(int destination) override { Run(destination, "apgli.rpt", "{AP Invoices.Vendor}"); }
};

class frmAPWCReport : public AnalysisWindow {
public:
    frmAPWCReport() : AnalysisWindow("Workers Compensation Analysis") {}

private:
    void Print(int destination) override { Run(destination, "apwc.rpt", "{AP Invoices.Vendor}"); }
};

class frmAPNewItemsReport : public ReportWindow {
public:
    frmAPNewItemsReport() : ReportWindow(QStringLiteral("Accounts Payable New Items Report")) {
        Body().Note(QStringLiteral(
            "The New Items Report prints all invoices and credit memos that have been entered but not "
            "processed, and all changes to and deletions of existing items that have not been processed."));
    }

private:
    void Print(int destination) override {
        clsReport report;
        InitReport(report, QStringLiteral("apjrnl2.rpt"));
        if (!FillAPDetail(report.WorkTable<clsAPDetail>(), {QStringLiteral("i.Type = 0"), {}}, true)) return;
        report.Formulas("NewItems", true);
        report.Formulas("AsOf", ControlInfo().SysDate());
        Run(report, destination);
    }
};

const Command retainage("mnuAPRetainageReport", [] { OpenWindow<frmAPRetainageReport>(); });
const Command liability("mnuAPGLIAnalysis", [] { OpenWindow<frmAPGLIReport>(); });
const Command workersComp("mnuAPWCAnalysis", [] { OpenWindow<frmAPWCReport>(); });
const Command newItems("mnuAPNewItemsReport", [] { OpenWindow<frmAPNewItemsReport>(); });

} // namespace
