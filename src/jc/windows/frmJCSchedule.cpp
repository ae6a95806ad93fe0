#include "jc/windows/JobReportWindow.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"

namespace {

class frmJCSchedule : public JobReportWindow {
public:
    enum Reports { Owner = 1, Builder, Vendor };

    frmJCSchedule() : JobReportWindow(QStringLiteral("Scheduling Reports")) {
        for (const auto& [button, kind] :
             {std::pair(&jobs, Codes::Jobs), std::pair(&projects, Codes::Projects),
              std::pair(&vendors, Codes::Vendors)})
            button->setEnabled(!ListOf(kind).isEmpty());
        ClearDates();
        Report(Owner);
    }

    // An open window turns to another schedule; a list that this one doesn't offer no longer counts.
    void Report(int which) {
        report = which;
        const char* const captions[] = {"Owner's Report", "Builder's Report", "Vendor's Report"};
        setWindowTitle(QString::fromLatin1(captions[which - 1]));
        (which == Vendor ? jobs : vendors).SetList({});
        jobs.setVisible(which != Vendor);
        vendors.setVisible(which == Vendor);
    }

private:
    void ClearDates() {
        const QDate today = ControlInfo().SysDate();
        start.SetDate(QDate(today.year(), 1, 1));
        finish.SetDate(today);
    }

    void Print(int destination) override {
        const QDate from = start.Date(), to = finish.Date();
        if (from.isValid() && (!to.isValid() || to < from)) {
            Message(QStringLiteral("The finish date must be on or after the start date."));
            return;
        }
        if (to.isValid() && !from.isValid()) {
            Message(QStringLiteral("Please enter both dates for the report"));
            return;
        }
        clsReport schedule;
        InitReport(schedule,
                   report == Vendor ? QStringLiteral("JCSched2.rpt") : QStringLiteral("JCSched1.rpt"));
        if (report == Builder) { // for the office; an owner or vendor isn't told of others
            schedule.Formulas("Choice", "SUPER");
            schedule.Chosen << jobs.ChosenText() << projects.ChosenText();
        }
        Select(schedule, "{JC Categories.Job}", jobs.List());
        Select(schedule, "{JC Categories.Project number}", projects.List());
        Select(schedule, "{JC Categories.Vendor}", vendors.List());
        if (from.isValid()) {
            NameDate(schedule, "Start", from);
            NameDate(schedule, "Finish", to);
            const QString date = QStringLiteral("'Date('yyyy','M','d')'");
            Select(schedule, QStringLiteral(
                                 "(%1 <= {JC Categories.Finish date}) and (%2 >= {JC Categories.Start date})")
                                 .arg(from.toString(date), to.toString(date)));
        }
        if (newPage.IsChecked()) schedule.Formulas("NewPage", true);
        if (Run(schedule, destination) && destination == clsReport::Printer) Close();
    }
    static void NameDate(clsReport& schedule, const char* which, const QDate& date) {
        const QString name = QString::fromLatin1(which);
        schedule.Formulas(name + QStringLiteral("Year"), QString::number(date.year()));
        schedule.Formulas(name + QStringLiteral("Month"), QString::number(date.month()));
        schedule.Formulas(name + QStringLiteral("Day"), QString::number(date.day()));
    }

    int report = Owner;
    RangeButton& jobs = Body().Range("btnJobs", QStringLiteral("All &Jobs"), Codes::Jobs);
    RangeButton& vendors = Body().Range("btnVendors", QStringLiteral("All &Vendors"), Codes::Vendors);
    RangeButton& projects = Body().Range("btnProjects", QStringLiteral("All P&rojects"), Codes::Projects);
    Form& dates = Body().Frame(QStringLiteral("Schedule"));
    Entry& start = dates.Date("fldStart", QStringLiteral("Schedule &Start Date"));
    Entry& finish = dates.Date("fldFinish", QStringLiteral("Schedule &Finish Date"));
    QPushButton* clear = dates.Button("btnClear", QStringLiteral("&Clear Dates"), [this] { ClearDates(); });
    Entry& newPage = Box(dates, "chkNewPage", "Page &break on job/vendor change");
};

class frmJCCoverSheet : public JobReportWindow {
public:
    frmJCCoverSheet() : JobReportWindow(QStringLiteral("Job Information Cover Sheet")) {}

private:
    void Print(int destination) override {
        clsReport report;
        InitReport(report, QStringLiteral("jcinfo.rpt"));
        Select(report, "{JC Jobs.Job}", jobs.List());
        Select(report, "{JC Jobs.Project number}", projects.List());
        report.Formulas("Userinfo", user.IsChecked());
        report.Formulas("Purchinfo", purchaser.IsChecked());
        report.Formulas("Loaninfo", loan.IsChecked());
        Run(report, destination);
    }

    RangeButton& jobs = Body().Range("btnJobs", QStringLiteral("All &Jobs"), Codes::Jobs);
    RangeButton& projects = Body().Range("btnProjects", QStringLiteral("&All Projects"), Codes::Projects);
    Form& include = Body().Frame(QStringLiteral("Include"));
    Entry& user = Box(include, "chkUser", "&User defined fields", true);
    Entry& purchaser = Box(include, "chkPurchaser", "Purchaser &Information", true);
    Entry& loan = Box(include, "chkLoan", "&Loan Information", true);
};

void Schedule(int report) {
    OpenWindow<frmJCSchedule>().Report(report);
}

const Command owner("mnuJCOwnerSchedule", [] { Schedule(frmJCSchedule::Owner); });
const Command builder("mnuJCBuilderSchedule", [] { Schedule(frmJCSchedule::Builder); });
const Command vendor("mnuJCVendorSchedule", [] { Schedule(frmJCSchedule::Vendor); });
const Command coverSheet("mnuJCCoverSheet", [] { OpenWindow<frmJCCoverSheet>(); });

} // namespace
