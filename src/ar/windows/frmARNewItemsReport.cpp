#include "ar/ARLibrary.h"
#include "shared/report/clsReport.h"
#include "shared/window/MainWindow.h"
#include "shared/window/ReportWindow.h"

namespace {

class frmARNewItemsReport : public ReportWindow {
public:
    frmARNewItemsReport() : ReportWindow(QStringLiteral("Accounts Receivable New Items Report ")) {
        Body().Note(QStringLiteral(
            "The New Items Report prints all invoices and credit memos that have been entered but not "
            "processed, and all changes to and deletions of existing items that have not been processed."));
    }

private:
    void Print(int destination) override {
        clsReport report;
        InitReport(report, QStringLiteral("arnewite.rpt"));
        FillARReportDetail(report.WorkTable<clsARDetail>(), QStringLiteral("Processed = 0"));
        if (Run(report, destination) && destination == clsReport::Printer) Close();
    }
};

const Command newItems(
    "mnuARNewItemsReport",
    [] {
        if (!NoPendingARInvoices()) return true;
        AppMsgBox(QStringLiteral("There are no items awaiting processing."), InformationIcon,
                  QStringLiteral("Accounts Receivable New Items Report"));
        return false;
    },
    [] { OpenWindow<frmARNewItemsReport>(); });

} // namespace
