#include "shared/report/clsReport.h"
#include "shared/window/MainWindow.h"
#include "shared/window/ReportWindow.h"

namespace {

class frmARCustomerReport : public ReportWindow {
public:
    frmARCustomerReport() : ReportWindow(QStringLiteral("Print Customer Information")) {
        kind.SetIndex(0);
        for (Entry* option : {&mobile, &email})
            option->Changed([this, option] {
                if (option->IsChecked()) kind.SetIndex(1);
            });
    }

private:
    void Print(int destination) override {
        clsReport report;
        const bool isList = kind.Index() == 1;
        InitReport(report, isList ? QStringLiteral("arcustl.rpt") : QStringLiteral("arcusti.rpt"));
        if (isList) {
            report.Formulas("ShowMobile", mobile.IsChecked());
            report.Formulas("ShowEmail", email.IsChecked());
        }
        Run(report, destination);
    }

    Entry& kind = Body().Options(
        "optAR",
        {QStringLiteral(
             "Customer Information\nA complete report showing everything on file for your customers."),
         QStringLiteral("Customer List\nName, addresses and telephone numbers.")});
    Entry& mobile = Body().CheckBox("chkAR0", "Include mobile and pager number");
    Entry& email = Body().CheckBox("chkAR1", "Include email and web site information");
};

const Command customers("mnuARCustomerReport", [] { OpenWindow<frmARCustomerReport>(); });

} // namespace
