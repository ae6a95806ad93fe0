#include "pr/PRReportTables.h"
#include "pr/windows/PRReportWindow.h"
#include "shared/Messages.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"

// The reports on payroll taxes.

namespace {

// The quarters from that of the processing date backwards, to choose one. A title names its months.
class Quarters {
public:
    Quarters(Form& form, const QStringList& titles) : first(QuarterStart(ControlInfo().SysDate())) {
        QStringList captions;
        for (const QString& title : titles) {
            const QDate start = first.addMonths(-3 * int(captions.size()));
            captions << QStringLiteral("%1, %2 to %3")
                            .arg(title, QLatin1String(MonthNames[size_t(start.month())]),
                                 MonthText(start.addMonths(2), QStringLiteral(", ")));
        }
        chosen = &form.Options("rbnQuarter", captions);
        chosen->SetIndex(0);
    }
    QDate Chosen() const { return first.addMonths(-3 * chosen->Index()); }

private:
    QDate first;
    Entry* chosen;
};

const QString NobodyPaid = QStringLiteral("No employees have been paid in the selected quarter.");

class frmPRTaxSummary : public PRReportWindow {
public:
    frmPRTaxSummary() : PRReportWindow(QStringLiteral("Payroll Tax Summary")) {
        year.SetIndex(int(years.size()) - 1);
        year.Check([this] { return HasYear(); });
    }

private:
    bool HasYear() {
        if (year.Index() >= 0) return true;
        return Refuse(QStringLiteral("Please select a year"));
    }
    void Print(int destination) override {
        if (!HasYear()) return year.Focus();
        const int chosen = year.Text().toInt();
        clsReport report;
        InitReport(report, QStringLiteral("prtxempl.rpt"));
        BuildTaxableWages(report.WorkTable<clsPRTaxableWages>(), chosen);
        report.Formulas("Year", QStringLiteral("For the year %1").arg(chosen));
        Select(report, Between("{PR Time card header.Check date}", {chosen, 1, 1}, {chosen, 12, 31}));
        Select(report, "{PR Time card header.Employee}", employees.List());
        report.Chosen << employees.ChosenText();
        Run(report, destination);
    }

    QStringList years = PayrollYears();
    Entry& year = Body().Choice("fldYear", QStringLiteral("for the &year"), years);
    RangeButton& employees = ChooseEmployees();
};

class frmPR941Report : public ReportWindow {
public:
    frmPR941Report() : ReportWindow(QStringLiteral("941 Quarterly Tax Information")) {}

private:
    void Print(int destination) override {
        clsReport report;
        InitReport(report, QStringLiteral("pr941.rpt"));
        if (!Compute941Totals(report, quarters.Chosen())) {
            Message(NobodyPaid);
            return;
        }
        report.Formulas("Advance EIC", advanceEIC.Amount());
        report.Formulas("FICA adjustment", securityAdjustment.Amount());
        report.Formulas("Income tax adjustment", taxAdjustment.Amount());
        report.Formulas("Total deposits", deposits.Amount());
        Run(report, destination);
    }

    Quarters quarters{Body().Frame(QStringLiteral("Quarter")),
                      {QStringLiteral("&This quarter"), QStringLiteral("&Last quarter")}};
    Entry& taxAdjustment = Body().Amount(
        "fldIncomeTax", QStringLiteral("&Adjustment of withheld income tax from preceding quarters"));
    Entry& securityAdjustment =
        Body().Amount("fldSocialSecurity", QStringLiteral("Adjustment of &social security taxes"));
    Entry& advanceEIC =
        Body().Amount("fldEIC", QStringLiteral("Advance &earned income credit (EIC) payments"));
    Entry& deposits =
        Body().Amount("fldDeposits",
                      QStringLiteral("Total &deposits for quarter including overpayment from prior quarter"));
};

class frmPRUnemploymentReport : public ReportWindow {
public:
    frmPRUnemploymentReport() : ReportWindow(QStringLiteral("Quarterly Unemployment Report")) {
        for (const CodeAndName& known : StateList())
            if (known.Code == ControlInfo().State().trimmed().toUpper()) name.SetText(known.Name);
        federal.SetChecked(true);
        name.Changed([this] { state.SetChecked(true); });
    }

private:
    static QStringList StateNames() {
        QStringList names;
        for (const CodeAndName& known : StateList()) names << known.Name;
        return names;
    }
    void Print(int destination) override {
        if (state.IsChecked() && name.Index() < 0) {
            Message(QStringLiteral("Please select a state"));
            return name.Focus();
        }
        clsReport report;
        InitReport(report, QStringLiteral("prunempl.rpt"));
        if (BuildUnemploymentTable(report, quarters.Chosen(),
                                   state.IsChecked() ? StateList()[name.Index()].Code : QString()))
            Run(report, destination);
        else
            Message(NobodyPaid);
    }

    Quarters quarters{Body().Frame(QStringLiteral("Quarter")),
                      {QStringLiteral("&This quarter"), QStringLiteral("&Last quarter"),
                       QStringLiteral("&Second previous quarter"),
                       QStringLiteral("T&hird previous quarter")}};
    Form& taxes = Body().Frame(QStringLiteral("Tax"));
    Entry& federal = taxes.Option("rbnFederal", QStringLiteral("Federal"));
    Entry& state = taxes.Option("rbnState", QStringLiteral("State"));
    Entry& name = taxes.Beside().Choice("fldState", {}, StateNames());
};

const Command taxSummary("mnuPRTaxSummary", [] { OpenWindow<frmPRTaxSummary>(); });
const Command quarterlyTax("mnuPR941", [] { OpenWindow<frmPR941Report>(); });
const Command unemployment("mnuPRQtrUnemployment", [] { OpenWindow<frmPRUnemploymentReport>(); });

} // namespace
