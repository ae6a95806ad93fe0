#include "pr/clsPRTimeCardHeader.h"
#include "pr/windows/PRReportWindow.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"

// The reports on payroll checks: journal, register and history.

namespace {

constexpr const char *CheckNumber = "{PR Time card header.Check}",
                     *CheckDate = "{PR Time card header.Check date}";

class CheckReportWindow : public PRReportWindow {
protected:
    using PRReportWindow::PRReportWindow;

    bool InOrder(const Entry& first, Entry& last) {
        if (first.Number() <= last.Number()) return true;
        return Refuse(QStringLiteral("The ending check number you entered is less than the beginning check "
                                     "number."),
                      last);
    }
    static QString NumbersBetween(const Entry& first, const Entry& last) {
        return QStringLiteral("%1 in %2 to %3")
            .arg(QLatin1String(CheckNumber))
            .arg(first.Number())
            .arg(last.Number());
    }
};

// Journal and register: at first all checks on file, and never others.
class CheckRangeWindow : public CheckReportWindow {
protected:
    using CheckReportWindow::CheckReportWindow;

    void AddRange() {
        FirstCheck = &Body().Number("fldCheck0", QStringLiteral("Beginning check number")).Size(9);
        LastCheck = &Body().Number("fldCheck1", QStringLiteral("Ending check number")).Size(9);
        FirstDate = &Body().Date("fldDate0", QStringLiteral("Beginning check date"));
        LastDate = &Body().Date("fldDate1", QStringLiteral("Ending check date"));
        clsPRTimeCardHeader checks;
        FirstCheck->SetText(QString::number(checks.FirstCheckNumber()));
        LastCheck->SetText(QString::number(checks.LastCheckNumber()));
        FirstDate->SetDate(checks.FirstCheckDate());
        LastDate->SetDate(checks.LastCheckDate());
    }
    void EnableRange(bool enabled) {
        for (Entry* field : {FirstCheck, LastCheck, FirstDate, LastDate}) field->Enable(enabled);
    }

    // Corrects what was typed to the checks on file.
    bool ValidateCheckRange() {
        clsPRTimeCardHeader checks;
        if (!checks.LastCheckDate().isValid())
            return Refuse(QStringLiteral("There are no payroll checks on file."));
        const int first = checks.FirstCheckNumber(), last = checks.LastCheckNumber();
        if (FirstCheck->Number() < first)
            Correct(*FirstCheck, "first", "beginning", "number", QString::number(first));
        if (LastCheck->Number() > last)
            Correct(*LastCheck, "last", "ending", "number", QString::number(last));
        if (!InOrder(*FirstCheck, *LastCheck)) return false;
        const QDate earliest = checks.FirstCheckDate(), latest = checks.LastCheckDate();
        if (FirstDate->IsBlank()) FirstDate->SetDate(earliest);
        if (LastDate->IsBlank()) LastDate->SetDate(latest);
        if (FirstDate->Date() < earliest)
            Correct(*FirstDate, "first", "beginning", "date", DateText(earliest));
        if (LastDate->Date() > latest && latest.isValid())
            Correct(*LastDate, "last", "ending", "date", DateText(latest));
        return DatesInOrder(*FirstDate, *LastDate);
    }
    QString RangeSelection() const {
        // All numbers are left to the dates, by which a payroll is found without reading all others.
        clsPRTimeCardHeader checks;
        const bool all = FirstCheck->Number() <= checks.FirstCheckNumber() &&
                         LastCheck->Number() >= checks.LastCheckNumber();
        return (all ? QLatin1String(CheckNumber) + QStringLiteral(" > 0")
                    : NumbersBetween(*FirstCheck, *LastCheck)) +
               QStringLiteral(" and ") + Between(CheckDate, FirstDate->Date(), LastDate->Date());
    }
    QString RangeText() const {
        return QStringLiteral("Checks %1 to %2, %3 to %4")
            .arg(FirstCheck->Text(), LastCheck->Text(), FirstDate->Text(), LastDate->Text());
    }

private:
    void Correct(Entry& field, const char* end, const char* typedEnd, const char* what,
                 const QString& onFile) {
        Message(
            QStringLiteral("The %1 check %2 on file for this company is %3.\nThe %4 check %2 you have "
                           "entered, %5, will be changed to %3.")
                .arg(QLatin1String(end), QLatin1String(what), onFile, QLatin1String(typedEnd), field.Text()));
        field.SetText(onFile);
    }

    Entry *FirstCheck = nullptr, *LastCheck = nullptr, *FirstDate = nullptr, *LastDate = nullptr;
};

class frmPRJournal : public CheckRangeWindow {
public:
    frmPRJournal() : CheckRangeWindow(QStringLiteral("Payroll Journal")) {
        detail.SetChecked(true);
        AddRange();
        year = &Body().Number("fldYear", QStringLiteral("for the year")).Size(4);
        year->SetText(QString::number(ControlInfo().CurrentlyOpenYear()));
        employees = &ChooseEmployees();
        const auto choose = [this] {
            EnableRange(detail.IsChecked());
            year->Enable(summary.IsChecked());
        };
        for (Entry* option : {&detail, &summary}) option->Changed(choose);
        choose();
    }

private:
    bool ValidateJournalRange() {
        if (detail.IsChecked() && !ValidateCheckRange()) return false;
        if (detail.IsChecked() || (year->Number() >= 1995 && year->Number() <= 2050)) return true;
        return Refuse(QStringLiteral("Please enter a year for the summary."), *year);
    }
    void Print(int destination) override {
        if (!ValidateJournalRange()) return;
        clsReport report;
        if (detail.IsChecked()) {
            InitReport(report, QStringLiteral("prjrnl.rpt"));
            report.Formulas("Range", RangeText());
            Select(report, RangeSelection());
        } else {
            InitReport(report, QStringLiteral("prjrnsum.rpt"));
            const int chosen = int(year->Number());
            report.Formulas("Year", QStringLiteral("For the year %1").arg(chosen));
            Select(report, Between(CheckDate, {chosen, 1, 1}, {chosen, 12, 31}));
        }
        Select(report, "{PR Time card header.Employee}", employees->List());
        report.Chosen << employees->ChosenText();
        Run(report, destination);
    }

    Form& content = Body().Frame(QStringLiteral("Print"));
    Entry& detail = content.Option("rbnDetail", QStringLiteral("Detail"));
    Entry& summary = content.Beside().Option("rbnSummary", QStringLiteral("Summary"));
    Entry* year;
    RangeButton* employees;
};

class frmPRCheckRegister : public CheckRangeWindow {
public:
    frmPRCheckRegister() : CheckRangeWindow(QStringLiteral("Payroll Check Register")) {
        AddRange();
        cleared = &Box(Body(), "chkCleared", "Show cleared status");
        employees = &ChooseEmployees();
    }

private:
    void Print(int destination) override {
        if (!ValidateCheckRange()) return;
        clsReport report;
        InitReport(report, QStringLiteral("prckreg.rpt"));
        report.Formulas("Range", RangeText());
        report.Formulas("ClearOption", cleared->IsChecked());
        Select(report, RangeSelection());
        Select(report, "{PR Time card header.Employee}", employees->List());
        report.Chosen << employees->ChosenText();
        Run(report, destination);
    }

    Entry* cleared;
    RangeButton* employees;
};

class frmPRHistoryReport : public CheckReportWindow {
public:
    frmPRHistoryReport() : CheckReportWindow(QStringLiteral("Payroll Check History")) {
        detail.SetChecked(true);
        all.SetChecked(true);
        const auto choose = [this] {
            for (Entry* number : {&from, &to}) number->Enable(these.IsChecked());
        };
        for (Entry* option : {&all, &these}) option->Changed(choose);
        choose();
    }

private:
    void Print(int destination) override {
        if (these.IsChecked())
            for (Entry* number : {&from, &to})
                if (number->IsBlank()) {
                    Refuse(QStringLiteral("Please enter the numbers of the checks."), *number);
                    return;
                }
        if (these.IsChecked() && !InOrder(from, to)) return;
        if (!last.IsBlank() && !DatesInOrder(first, last)) return;
        clsReport report;
        InitReport(report, QStringLiteral("prhist.rpt"));
        report.Formulas("Summary", summary.IsChecked());
        Select(report, these.IsChecked() ? NumbersBetween(from, to)
                                         : QLatin1String(CheckNumber) + QStringLiteral(" > 0"));
        if (!first.IsBlank() || !last.IsBlank()) {
            Select(report, Between(CheckDate, first.IsBlank() ? QDate(1, 1, 1) : first.Date(),
                                   last.IsBlank() ? QDate(9999, 12, 31) : last.Date()));
            report.Formulas("Dates", last.IsBlank()    ? QStringLiteral("From %1").arg(first.Text())
                                     : first.IsBlank() ? QStringLiteral("To %1").arg(last.Text())
                                                       : first.Text() + QStringLiteral(" to ") + last.Text());
        }
        Select(report, "{PR Time card header.Employee}", employees.List());
        if (these.IsChecked()) report.Chosen << QStringLiteral("Checks %1 to %2").arg(from.Text(), to.Text());
        report.Chosen << employees.ChosenText();
        Run(report, destination);
    }

    Form& content = Body().Frame(QStringLiteral("Print"));
    Entry& detail = content.Option("rbnDetail", QStringLiteral("Detail"));
    Entry& summary = content.Beside().Option("rbnSummary", QStringLiteral("Summary"));
    Form& checks = Body().Frame(QStringLiteral("Checks"));
    Entry& all = checks.Option("rbnAll", QStringLiteral("All Checks"));
    Entry& these = checks.Option("rbnThese", QStringLiteral("&These Checks"));
    Entry& from = checks.Beside().Number("fldCheck0", QStringLiteral("From")).Size(9);
    Entry& to = checks.Beside().Number("fldCheck1", QStringLiteral("To")).Size(9);
    Entry& first = Body().Date("fldDate0", QStringLiteral("Starting date"));
    Entry& last = Body().Date("fldDate1", QStringLiteral("Ending date"));
    RangeButton& employees = ChooseEmployees(false);
};

const Command journal("mnuPRJournal", [] { OpenWindow<frmPRJournal>(); });
const Command checkRegister("mnuPRCheckRegister", [] { OpenWindow<frmPRCheckRegister>(); });
const Command history("mnuPRHistory", [] { OpenWindow<frmPRHistoryReport>(); });

} // namespace
