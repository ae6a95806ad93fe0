#include "ar/windows/frmARJournal.h"

#include "ar/ARLibrary.h"
#include "ar/ARReceipts.h"
#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"
#include "shared/values/RangeList.h"
#include "shared/window/MainWindow.h"
#include <QLabel>

namespace {

// The invoices that fit the condition before or after what is pending for them is processed. A correction counts if it
// changes the job, a date or an amount.
int CountWaiting(const SqlCondition& chosen) {
    const QString figures = QStringLiteral("(%1.Job, %1.InvoiceDate, %1.DueDate, %1.Amount + %1.Adjustment, "
                                           "%1.\"Sales tax amount\", %1.RetainageAmount)");
    SqlCondition waiting{
        QStringLiteral(R"((CustomerID, InvoiceNumber) IN (SELECT w.CustomerID, w.InvoiceNumber
        FROM "AR Invoices" AS w LEFT JOIN "AR Invoices" AS s
            ON s.CustomerID = w.CustomerID AND s.InvoiceNumber = w.InvoiceNumber AND s.Processed = 1
        WHERE w.Processed = 0 AND (w.Operation <> 1 OR %1 IS NOT %2)))")
            .arg(figures.arg(QLatin1Char('w')), figures.arg(QLatin1Char('s'))),
        {}};
    waiting &= chosen;
    return int(
        CompanyDatabase()
            .QueryValue(QStringLiteral(R"(SELECT count(*) FROM (SELECT DISTINCT CustomerID, InvoiceNumber )"
                                       R"(FROM "AR Invoices" WHERE %1))")
                            .arg(waiting.Text),
                        waiting.Bound)
            .ToInt());
}

// The invoices of these customers and jobs: as they stand, narrowed further by a condition, or those that were open at
// the end of a month.
void PrintJournal(bool isSummary, const QString& customers, const QString& jobs,
                  const SqlCondition& condition, int destination,
                  const std::function<void(clsReport&)>& prepare, const QDate& until = {}) {
    clsReport report;
    InitReport(report, isSummary ? QStringLiteral("arsumm.rpt") : QStringLiteral("arjour.rpt"));
    for (const auto& [list, formula, kind] :
         {std::tuple{customers, "CustomerName", "Customers"}, std::tuple{jobs, "JobName", "Jobs"}})
        report.Formulas(QLatin1String(formula),
                        list.isEmpty() ? QStringLiteral("All %1.").arg(QLatin1String(kind))
                                       : QStringLiteral("%1: %2").arg(QLatin1String(kind), list));
    prepare(report);
    SqlCondition chosen = RangeListToSQL(QStringLiteral("Job"), jobs, 6);
    auto& detail = report.WorkTable<clsARDetail>();
    if (until.isValid()) {
        if (!jobs.isEmpty())
            chosen.Text = QStringLiteral(R"((Owner, Invoice) IN (SELECT CustomerID, InvoiceNumber )"
                                         R"(FROM main."AR Invoices" WHERE Processed = 1 AND %1))")
                              .arg(chosen.Text);
        chosen &= RangeListToSQL(QStringLiteral("Owner"), customers, 6);
        FillARReportDetail(detail, report.WorkTable<clsOpenInvoice>(), chosen, until);
        report.Notes = NoteOnOlderBooks("AR", until);
    } else {
        chosen &= RangeListToSQL(QStringLiteral("CustomerID"), customers, 6);
        chosen &= condition;
        SqlCondition processed{QStringLiteral("Processed = 1"), {}};
        processed &= chosen;
        FillARReportDetail(detail, processed.Text, processed.Bound);
        report.Notes << NotIncluded({{"customers' invoices", CountWaiting(chosen)}});
    }
    report.Destination = destination;
    report.Action(true);
}

} // namespace

frmARJournal::frmARJournal() : ARReportWindow(QStringLiteral("Accounts Receivable Journal")) {
    for (Entry* checked : {&Detailed, &Lines, &Payments, &Paid, &Unpaid}) checked->SetChecked(true);
    for (Entry* layout : {&Summary, &Detailed})
        layout->Changed([this] {
            for (Entry* detail : {&Lines, &Payments}) detail->Enable(Detailed.IsChecked());
        });
}

void frmARJournal::Print(int destination) {
    if (!Paid.IsChecked() && !Unpaid.IsChecked()) {
        Message(QStringLiteral("You must check either paid invoices, unpaid, or both."));
        return Paid.Focus();
    }
    SqlCondition condition;
    QStringList dates;
    QString paid = QStringLiteral("Includes paid and unpaid invoices.");
    if (Paid.IsChecked() != Unpaid.IsChecked()) {
        condition = {QStringLiteral("Paid = ?"), {Paid.IsChecked()}};
        paid = Paid.IsChecked() ? QStringLiteral("Includes only paid invoices.")
                                : QStringLiteral("Includes only unpaid invoices.");
    }
    for (const auto& [range, field, name] : {std::tuple{&InvoiceDates, "InvoiceDate", "invoice dates"},
                                             std::tuple{&DueDates, "DueDate", "due dates"}}) {
        const QString what = QLatin1String(name);
        if (range->To() < range->From()) {
            Message(
                QStringLiteral("You chose a range of %1 that ends before it begins.  Please enter a valid "
                               "range of %1.")
                    .arg(what));
            return range->First.Focus();
        }
        if (range->IsAll()) continue;
        condition &=
            {QLatin1String(field) + QStringLiteral(" BETWEEN ? AND ?"), {range->From(), range->To()}};
        dates << QStringLiteral("%1 between %2 and %3.")
                     .arg(what.left(1).toUpper() + what.mid(1), range->First.Text(), range->Last.Text());
    }
    PrintJournal(Summary.IsChecked(), Customers.List(), Jobs.List(), condition, destination,
                 [&](clsReport& report) {
                     report.Formulas("ReportTitle", "Accounts Receivable Journal");
                     report.Formulas("PaidName", paid);
                     report.Formulas("InvoiceDate", dates.isEmpty() ? QStringLiteral("Includes all dates.")
                                                                    : dates.join(u' '));
                     report.Formulas("Beyond", RetainageBeyondBalance(Customers.List(), Jobs.List()));
                     if (Summary.IsChecked()) return;
                     report.Formulas("LineDetail", Lines.IsChecked());
                     report.Formulas("PaymentDetail", Payments.IsChecked());
                 });
}

frmARRecJournal::frmARRecJournal()
    : ARReportWindow(QStringLiteral("Accounts Receivable: Monthly Reconciliation Journal")) {
    btnExit->setText(QStringLiteral("&Cancel"));
    Month
        .List([] {
            CodeList months;
            for (const QString& month : TwelveMonths()) months.append({month, {}});
            return months;
        })
        .IfBlank([] { return TwelveMonths().value(ControlInfo().SysDate().month() - 1); })
        .Check([this] { return CheckMonth(); });
    Year.Size(4)
        .Keys(KeyFilter::Digits)
        .List([] {
            CodeList years;
            for (int year = -5; year <= 5; ++year)
                years.append({QString::number(ControlInfo().SysDate().year() + year), {}});
            return years;
        })
        .IfBlank([] { return QString::number(ControlInfo().SysDate().year()); })
        .Check([this] {
            ShowNotice();
            return true;
        });
    Summary.SetChecked(true);
    for (Entry* option : {&Summary, &Detailed, &Lines}) option->Changed([this] { ShowOptions(); });
    ShowOptions();
}

// A month may be typed as its number or its first letters.
bool frmARRecJournal::CheckMonth() {
    const QStringList months = TwelveMonths();
    const QString typed = Month.Text().trimmed();
    int number = typed.toInt();
    for (int i = 0; i < 12 && number == 0; ++i)
        if (typed.size() >= 3 && months[i].startsWith(typed.left(3), Qt::CaseInsensitive)) number = i + 1;
    if (number < 1 || number > 12) {
        AppMsgBox(QStringLiteral("Invalid specified month."), InformationIcon,
                  QStringLiteral("Accounts Receivable"));
        Month.Clear();
        return false;
    }
    Month.SetText(months[number - 1]);
    ShowNotice();
    return true;
}

QDate frmARRecJournal::MonthEnd() const {
    const QDate first = ParseDateEntry(
        QStringLiteral("%1/1/%2").arg(TwelveMonths().indexOf(Month.Text()) + 1).arg(Year.Text()));
    return first.isValid() ? first.addMonths(1).addDays(-1) : QDate();
}

void frmARRecJournal::ShowNotice() {
    const QDate end = MonthEnd();
    Notice->setText(end.isValid() ? QStringLiteral("Will print all open invoices dated up to %1")
                                        .arg(MonthText(end, QStringLiteral(" %1, ").arg(end.day())))
                                  : QStringLiteral(" "));
}

void frmARRecJournal::ShowOptions() {
    Jobs.setEnabled(Detailed.IsChecked());
    if (Summary.IsChecked()) Lines.SetChecked(false);
    Lines.Enable(Detailed.IsChecked());
    if (!Lines.IsChecked()) Payments.SetChecked(false);
    Payments.Enable(Lines.IsChecked());
}

void frmARRecJournal::Print(int destination) {
    if (Month.IsBlank()) Month.SetText(Month.Rules().IfBlank());
    if (Year.IsBlank()) Year.SetText(Year.Rules().IfBlank());
    ShowNotice();
    const QDate last = MonthEnd();
    if (!last.isValid()) {
        Message(QStringLiteral("Invalid specified year."));
        return Year.Focus();
    }
    PrintJournal(
        Summary.IsChecked(), Customers.List(), Summary.IsChecked() ? QString() : Jobs.List(), {}, destination,
        [&](clsReport& report) {
            report.Formulas("ReportTitle", "Accounts Receivable Monthly Reconciliation Journal");
            report.Formulas(
                "InvoiceDate",
                QStringLiteral("Open invoices at the end of %1 %2").arg(Month.Text()).arg(last.year()));
            if (Summary.IsChecked()) return;
            report.Formulas("AtMonthEnd", true);
            report.Formulas("LineDetail", Lines.IsChecked());
            report.Formulas("PaymentDetail", Payments.IsChecked());
        },
        last);
}

static const Command journal("mnuARJournal", [] { OpenWindow<frmARJournal>(); });
static const Command reconciliation("mnuARRecJournal", [] { OpenWindow<frmARRecJournal>(); });
