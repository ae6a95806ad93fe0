#include "ap/APReportTables.h"
#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"
#include "shared/window/MainWindow.h"
#include "shared/window/ReportWindow.h"
#include <QLabel>

namespace {

// A month as its number or the beginning of its name; 0 for anything else.
int MonthOf(const QString& typed) {
    bool isNumber = false;
    const int number = typed.trimmed().toInt(&isNumber);
    if (isNumber) return number >= 1 && number <= 12 ? number : 0;
    for (int month = 1; month <= 12; ++month)
        if (typed.trimmed().size() >= 3 &&
            typed.trimmed().left(3).compare(QString::fromLatin1(MonthNames[month]).left(3),
                                            Qt::CaseInsensitive) == 0)
            return month;
    return 0;
}

CodeList Listed(const QStringList& texts) {
    CodeList list;
    for (const QString& text : texts) list.append({text, {}});
    return list;
}

// The invoices that were open at the end of a month, to be compared with the General Ledger.
class frmAPRecJournal : public ReportWindow {
public:
    frmAPRecJournal() : ReportWindow(QStringLiteral("Accounts Payable: Monthly Reconciliation Journal")) {
        const QDate today = ControlInfo().SysDate();
        Month.List([] { return Listed(TwelveMonths()); })
            .IfBlank([today] { return QString::fromLatin1(MonthNames[today.month()]); })
            .As([](const QString& typed) {
                const int month = MonthOf(typed);
                return month ? QString::fromLatin1(MonthNames[month]) : typed;
            })
            .Changed([this] { ShowPeriod(); })
            .Check([this] {
                ShowPeriod();
                return MonthOf(Month.Text()) || RefuseMonth();
            });
        Year.List([today] {
                QStringList years;
                for (int year = today.year() - 5; year <= today.year() + 5; ++year)
                    years << QString::number(year);
                return Listed(years);
            })
            .Keys(KeyFilter::Digits)
            .IfBlank([today] { return QString::number(today.year()); })
            .Changed([this] { ShowPeriod(); })
            .Check([this] {
                ShowPeriod();
                return true;
            });
        Period->setMinimumHeight(2 * Period->fontMetrics().lineSpacing());
        Content.SetIndex(0);
        for (Entry* layout : {&Content, &Lines}) layout->Changed([this] { ShowLayout(); });
        ShowLayout();
    }

private:
    QDate PeriodEnd() const { // invalid: not chosen
        const int month = MonthOf(Month.Text());
        if (!month) return {};
        const QString year = Year.IsBlank() ? QString::number(ControlInfo().SysDate().year()) : Year.Text();
        const QDate first = ParseDateEntry(QStringLiteral("%1/1/%2").arg(month).arg(year));
        return first.isValid() ? first.addMonths(1).addDays(-1) : first;
    }
    void ShowPeriod() {
        const QDate end = PeriodEnd();
        Period->setText(end.isValid() ? QStringLiteral("Will print all open invoices dated up to %1 %2, %3")
                                            .arg(QString::fromLatin1(MonthNames[end.month()]))
                                            .arg(end.day())
                                            .arg(end.year())
                                      : QString());
    }
    bool RefuseMonth() {
        AppMsgBox(QStringLiteral("Invalid specified month."), InformationIcon,
                  QStringLiteral("Accounts Payable"));
        Month.SetText({});
        Month.Focus();
        return false;
    }

    bool IsDetailed() const { return Content.Index() == 1; }
    void ShowLayout() {
        if (!IsDetailed()) Lines.SetChecked(false);
        if (!Lines.IsChecked()) LinePayments.SetChecked(false);
        Lines.Enable(IsDetailed());
        LinePayments.Enable(Lines.IsChecked());
        Jobs.setEnabled(IsDetailed());
    }

    void Print(int destination) override {
        const QDate end = PeriodEnd();
        if (!end.isValid()) {
            RefuseMonth();
            return;
        }
        SqlCondition chosen = RangeListToSQL(QStringLiteral("Owner"), Vendors.List(), 6);
        const SqlCondition jobs =
            RangeListToSQL(QStringLiteral("Job"), IsDetailed() ? Jobs.List() : QString(), 6);
        if (!jobs.Text.isEmpty())
            chosen &= {QStringLiteral(R"((Owner, Invoice) IN (SELECT Vendor, Invoice )"
                                      R"(FROM main."AP Lines" WHERE Type = 1 AND %1))")
                           .arg(jobs.Text),
                       jobs.Bound};

        clsReport report;
        InitReport(report, !IsDetailed()       ? QStringLiteral("aprjsum.rpt")
                           : Lines.IsChecked() ? QStringLiteral("aprjrnl2.rpt")
                                               : QStringLiteral("aprjrnl1.rpt"));
        auto& open = report.WorkTable<clsOpenInvoice>();
        FillOpenAPInvoices(open, chosen, end);
        report.Notes = NoteOnOlderBooks("AP", end);
        if (Lines.IsChecked()) {
            SqlCondition listed{
                QStringLiteral(R"(i.Type = 1 AND (i.Vendor, i.Invoice) IN (SELECT Owner, Invoice )"
                               R"(FROM "%1"."Open Invoices"))")
                    .arg(QString::fromUtf8(open.Schema())),
                {}};
            listed &= RangeListToSQL(QStringLiteral("l.Job"), Jobs.List(), 6);
            FillAPDetail(report.WorkTable<clsAPDetail>(), listed, LinePayments.IsChecked(), end);
        }
        report.Formulas("SummaryDetail", !IsDetailed()       ? "Summary"
                                         : Lines.IsChecked() ? "Detail with line and payment info."
                                                             : "Detail with line info.");
        report.Formulas("HighestDate", MonthText(end));
        report.Formulas(IsDetailed() ? QStringLiteral("Vendor2") : QStringLiteral("Vendors"),
                        Vendors.List().isEmpty() ? QStringLiteral("All Vendors") : Vendors.List());
        report.Formulas("Jobs",
                        !IsDetailed() || Jobs.List().isEmpty() ? QStringLiteral("All Jobs") : Jobs.List());
        if (!jobs.Text.isEmpty())
            report.Chosen << QStringLiteral("Amounts payable include other jobs' parts of these invoices");
        Run(report, destination);
    }

    Entry& Month = Body().Text("cboMonth", QStringLiteral("Month")).Size(9);
    Entry& Year = Body().Beside().Text("cboYear", QStringLiteral("Year")).Size(4);
    QLabel* Period = Body().Note({}, "lblPeriod");
    Form& Layout = Body().Frame(QStringLiteral("Layout"));
    Entry& Content = Layout.Options(
        "rbnContent", {QStringLiteral("Summary by Vendor"), QStringLiteral("Detailed invoices")});
    Entry& Lines = Layout.CheckBox("chkLines", QStringLiteral("Invoice Lines"));
    Entry& LinePayments = Layout.CheckBox("chkLinePayments", QStringLiteral("Line Payments"));
    RangeButton& Vendors = Body().Range("btnVendors", QStringLiteral("All &Vendors"), Codes::Vendors);
    RangeButton& Jobs = Body().Beside().Range("btnJobs", QStringLiteral("All &Jobs"), Codes::Jobs);
};

const Command journal("mnuAPRecJournal", [] { OpenWindow<frmAPRecJournal>(); });

} // namespace
