#include "ap/VendorYearEnd.h"
#include "ap/windows/PayeeNames.h"
#include "shared/Colleagues.h"
#include "shared/report/clsReport.h"
#include "shared/window/MainWindow.h"
#include "shared/window/Window.h"

namespace {

class frmAPInsuranceYearEnd : public Window {
public:
    frmAPInsuranceYearEnd() : Window(QStringLiteral("Insurance Year End")) {
        for (const char* text :
             {"This function resets the Year-to-date INSURANCE withholding totals to zero for each vendor.",
              "It does NOT reset year-to-date PURCHASES for the Vendors.",
              "Before you reset the totals you should have a current report of your insurance withholding "
              "for the year.",
              "Do you have current reports?"})
            Body().Note(QString::fromLatin1(text));
        Body().Button("btnProcess", QStringLiteral("Yes, I have a current report.  Process now."),
                      [this] { Process(false); });
        Body().Button("btnPrint", QStringLiteral("I need a current report.  Print, then Process"),
                      [this] { Process(true); });
        ExitButton("btnCancel", QStringLiteral("Cancel"))->setFocus(); // one Enter too many resets nothing
    }

private:
    void Process(bool printFirst) {
        HeldLock lock;
        if (!TakeOrAsk(lock, "M01S2F05", QStringLiteral("You could not process AP Insurance Year End. \n%1"),
                       windowTitle()))
            return;
        if ((printFirst && !PrintTotals()) || !ResetInsuranceTotals()) return;
        ShowStatus(QStringLiteral("The insurance totals of all vendors were reset."));
        Close();
    }
    static bool PrintTotals() {
        clsReport report;
        InitReport(report, QStringLiteral("apvendor.rpt"));
        report.SelectionFormula = QStringLiteral(
            "({AP Vendors.WC withheld this year} > 0 Or {AP Vendors.GLI withheld this year} > 0)");
        report.Destination = clsReport::Printer;
        return report.Action(true);
    }
};

const Command yearEnd(
    "mnuAPInsuranceYearEnd", [] { return HaveVendors(); }, [] { OpenWindow<frmAPInsuranceYearEnd>(); });

} // namespace
