#include "ar/clsARReceipt.h"
#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"
#include "shared/window/MainWindow.h"
#include "shared/window/ReportWindow.h"

namespace {

class frmARRegisterReport : public ReportWindow {
public:
    frmARRegisterReport() : ReportWindow(QStringLiteral("Print Deposit Register")) {
        const QDate today = ControlInfo().SysDate();
        from.SetDate({today.year(), today.month(), 1});
        to.SetDate(today);
        for (Entry* type : {&checks, &cash, &cards}) type->SetChecked(true);
    }

private:
    void Print(int destination) override {
        if (to.Date() < from.Date()) {
            Message(QStringLiteral("You chose a range of deposit dates that ends before it begins.  Please "
                                   "enter a valid range of deposit dates."));
            return from.Focus();
        }
        QString included;
        QStringList types;
        for (const auto& [type, name, code] : {std::tuple{&checks, "Check ", clsARReceipt::Checks},
                                               {&cash, "Cash ", clsARReceipt::Cash},
                                               {&cards, "Credit Card ", clsARReceipt::CreditCards}}) {
            if (!type->IsChecked()) continue;
            included += QLatin1String(name);
            types << QStringLiteral("{AR Receipts.Type} = %1").arg(code);
        }
        if (types.isEmpty()) {
            Message(QStringLiteral("Please select deposit type."));
            return checks.Focus();
        }
        clsReport report;
        InitReport(report, QStringLiteral("ardepreg.rpt"));
        report.Formulas("BeginDate", from.Text());
        report.Formulas("EndDate", to.Text());
        report.Formulas("ClearOption", cleared.IsChecked());
        report.Formulas("Include", included);
        Select(report, Between("{AR Receipts.DepositDate}", from.Date(), to.Date()));
        Select(report, u'(' + types.join(QStringLiteral(" or ")) + u')');
        Run(report, destination);
    }

    Form& dates = Body().Frame("Select a range of deposit dates:");
    Entry& from = dates.Date("dateAR0", "From").IfBlank(ProcessingDate);
    Entry& to = dates.Beside().Date("dateAR1", "to").IfBlank(ProcessingDate);
    Form& types = Body().Frame("Include ");
    Entry& checks = types.CheckBox("chkAR0", "Checks");
    Entry& cash = types.CheckBox("chkAR1", "Cash");
    Entry& cards = types.CheckBox("chkAR2", "Credit Cards");
    Entry& cleared = Body().CheckBox("chkAR3", "Show cleared receipts");
};

const Command deposits("mnuARDepositRegister", [] { OpenWindow<frmARRegisterReport>(); });

} // namespace
