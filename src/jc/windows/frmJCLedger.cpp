#include "jc/JCLibrary.h"
#include "jc/JobReportTables.h"
#include "jc/windows/JobReportWindow.h"
#include "shared/window/FormParts.h"
#include "shared/window/MainWindow.h"

namespace {

// The detail report and the category variance report: each has a narrow form over the company's tables, and a
// wide one with options of its own.
class TwoFormsWindow : public JobReportWindow {
protected:
    using JobReportWindow::JobReportWindow;

    Entry& Forms(Form& form, const char* narrow, const char* wide) {
        Entry& forms = form.Options("optReport", {QString::fromLatin1(narrow), QString::fromLatin1(wide)});
        forms.SetIndex(0);
        return forms;
    }
    Entry& Variance(Form& form) {
        Entry& variance = form.Frame(QStringLiteral("Variance"))
                              .Options("optVariance", {QStringLiteral("Show over/under as percentage"),
                                                       QStringLiteral("Show over/under as dollars")});
        variance.SetIndex(0);
        return variance;
    }
    void NameLists(clsReport& report) const {
        const auto name = [&report](const char* formula, const char* what, const QString& list) {
            if (!list.isEmpty()) report.Formulas(QString::fromLatin1(formula), QLatin1String(what) + list);
        };
        name("JobList", "These jobs: ", Chosen.JobParse);
        name("CatList", "These categories: ", Chosen.CategoryParse);
        name("VendorList", "These Vendors: ", Chosen.VendorParse);
    }
    // What "Over (under)" counts, if it is shown, and what all costs lack
    void TellCosts(clsReport& report, bool showsVariance) const {
        if (showsVariance)
            report.Formulas("Counted", CountsRetainage(QStringLiteral("Over (under) counts"), Chosen.JobParse,
                                                       Chosen.CategoryParse));
        report.Notes << WaitingCosts(Chosen.JobParse, Chosen.CategoryParse);
    }
};

class frmJCLedger : public TwoFormsWindow {
public:
    frmJCLedger() : TwoFormsWindow(QStringLiteral("Job Cost Detail Report")) {
        form.Changed([this] { EnableOptions(); });
        EnableOptions();
    }

private:
    static std::array<Entry*, 6> Classes(Form& form) {
        const char* const captions[] = {"Labor",     "Material",     "Subcontract",
                                        "Equipment", "Change order", "Other"};
        std::array<Entry*, 6> boxes{};
        for (size_t i = 0; i < boxes.size(); ++i)
            boxes[i] = &Box(i % 3 ? form.Beside() : form, ("chkClass" + QByteArray::number(i)).constData(),
                            captions[i], true);
        return boxes;
    }
    bool IsWide() const { return form.Index() == 1; }
    void EnableOptions() {
        for (Entry* option : {&payments, &hundreds, &thousands, &emptyCategories}) option->Enable(IsWide());
        dates.Enable(IsWide());
    }

    void Print(int destination) override {
        if (!billed.IsChecked() && !unbilled.IsChecked()) {
            Message(QStringLiteral("You must check either Billed, Unbilled or both."));
            return;
        }
        QStringList letters;
        for (int i = 0; i < 6; ++i)
            if (classes[size_t(i)]->IsChecked()) letters << CostClassLetters.mid(i, 1);
        if (letters.isEmpty()) {
            Message(QStringLiteral("You must check at least one of the classes."));
            return;
        }
        if (IsWide() && !dates.Accepts()) return;
        const bool allClasses = letters.size() == 6;

        clsReport report;
        InitReport(report, IsWide() ? QStringLiteral("jcdetail.rpt") : QStringLiteral("jcledger.rpt"));
        NameLists(report);
        TellCosts(report, budget.IsChecked());
        if (!allClasses)
            report.Formulas("ClassList", QStringLiteral("These classes: ") + CostClassNames(letters));
        if (!budget.IsChecked()) report.Formulas("ShowBudget", false);
        if (!hours.IsChecked()) report.Formulas("ShowHours", false);
        if (!unbilled.IsChecked()) report.Formulas("BilledList", "Only Billed items.");
        if (!billed.IsChecked()) report.Formulas("BilledList", "Only Unbilled items.");
        if (!allClasses || !Chosen.VendorParse.isEmpty() || !billed.IsChecked() || !unbilled.IsChecked() ||
            (IsWide() && !dates.IsAll()))
            report.Formulas("IsPart", true);
        if (newPage.IsChecked()) report.Formulas("NewPage", true);
        if (variance.Index() == 1) report.Formulas("VarianceAsPercentage", false);
        if (IsWide())
            PrepareWide(report, allClasses ? QString() : letters.join(QStringLiteral(", ")));
        else
            PrepareNarrow(report, allClasses ? QStringList() : letters);
        Run(report, destination);
    }
    void PrepareNarrow(clsReport& report, const QStringList& letters) {
        FillStandings(report.WorkTable<clsJCStanding>(), Chosen.JobParse);
        Select(report, "{JC Jobs.Job}", Chosen.JobParse);
        Select(report, "{JC Categories.Category}", Chosen.CategoryParse);
        Select(report, "{JC Detail.Vendor}", Chosen.VendorParse);
        if (!letters.isEmpty())
            Select(report, QStringLiteral("({JC Detail.Class} in [\"%1\"])")
                               .arg(letters.join(QStringLiteral("\", \""))));
        if (!unbilled.IsChecked()) Select(report, QStringLiteral("{JC Detail.Billed}"));
        if (!billed.IsChecked()) Select(report, QStringLiteral("Not {JC Detail.Billed}"));
    }
    void PrepareWide(clsReport& report, const QString& letters) {
        if (!hundreds.IsChecked()) report.Formulas("ShowHundreds", false);
        if (!thousands.IsChecked()) report.Formulas("ShowThousands", false);
        if (!payments.IsChecked()) report.Formulas("ShowPaymentDetail", false);
        if (!dates.IsAll())
            report.Formulas("DateRange",
                            QStringLiteral("%1 to %2").arg(DateText(dates.From()), DateText(dates.To())));
        if (!FillJobDetailReport(report.WorkTable<clsJCReportLine>(),
                                 {.Jobs = Chosen.JobParse,
                                  .Categories = Chosen.CategoryParse,
                                  .Vendors = Chosen.VendorParse,
                                  .Classes = letters,
                                  .Billed = billed.IsChecked(),
                                  .Unbilled = unbilled.IsChecked(),
                                  .EmptyCategories = emptyCategories.IsChecked(),
                                  .Payments = payments.IsChecked(),
                                  .AllDates = dates.IsAll(),
                                  .From = dates.From(),
                                  .To = dates.To()}))
            report.Chosen << QStringLiteral("Incomplete: cancelled before all jobs were read");
    }

    RangeButton& jobs = JobsAndCategories();
    RangeButton& vendors =
        Body().Beside().Range("btnVendors", QStringLiteral("All &Vendors"), [this](const QString&) {
            Chosen.ShowForm(clsParse::Vendors);
            return Chosen.VendorParse;
        });
    Form& left = Body().Column();
    std::array<Entry*, 6> classes = Classes(left.Frame(QStringLiteral("Include classes")));
    Form& content = left.Column();
    Entry& budget = Box(content, "chkBudget", "Include budget information", true);
    Entry& hours = Box(content, "chkHours", "Include hours information", true);
    Entry& newPage = Box(content, "chkNewPage", "Each job on a new page");
    Form& costs = left.Beside().Column();
    Entry& billed = Box(costs, "chkBilled", "Include billed costs", true);
    Entry& unbilled = Box(costs, "chkUnbilled", "Include unbilled costs", true);
    Entry& variance = Variance(left);
    Form& right = Body().Beside().Column();
    Entry& form = Forms(right, "Narrow report without payment information",
                        "Wide report with payment information and these options:");
    Form& wide = right.Frame(QStringLiteral("Wide Report Options"));
    Entry& payments = Box(wide, "chkPayments", "Include payment detail");
    Entry& hundreds = Box(wide, "chkHundreds", "Total every 100 categories");
    Entry& thousands = Box(wide, "chkThousands", "Total every 1000 categories");
    Entry& emptyCategories = Box(wide, "chkEmpty", "Show categories without cost detail", true);
    DateRange dates{wide.Frame(QStringLiteral("Invoice dates")), "Invoice",
                    QStringLiteral("All invoice dates"), QStringLiteral("Invoice dates from")};
};

class frmJCCategoryVariance : public TwoFormsWindow {
public:
    frmJCCategoryVariance() : TwoFormsWindow(QStringLiteral("Job Cost Category Variance Report")) {
        form.Changed([this] { EnableOptions(); });
        EnableOptions();
    }

private:
    bool IsWide() const { return form.Index() == 1; }
    void EnableOptions() {
        for (Entry* option : {&hundreds, &thousands, &variance}) option->Enable(IsWide());
    }

    void Print(int destination) override {
        clsReport report;
        InitReport(report, IsWide() ? QStringLiteral("jcdetail.rpt") : QStringLiteral("jccatvar.rpt"));
        report.Formulas("ShowDetail", !IsWide());
        TellCosts(report, IsWide());
        if (newPage.IsChecked()) report.Formulas("NewPage", true);
        if (IsWide()) {
            PrepareWide(report);
        } else {
            FillStandings(report.WorkTable<clsJCStanding>(), Chosen.JobParse);
            if (RetainageToCome().IsAnyOf(Chosen.JobParse, Chosen.CategoryParse))
                report.Formulas("HoldsRetainage", true);
            Select(report, "{JC Jobs.Job}", Chosen.JobParse);
            Select(report, "{JC Categories.Category}", Chosen.CategoryParse);
            if (!Chosen.JobParse.isEmpty()) report.Chosen << QStringLiteral("These jobs: ") + Chosen.JobParse;
            if (!Chosen.CategoryParse.isEmpty())
                report.Chosen << QStringLiteral("These categories: ") + Chosen.CategoryParse;
        }
        Run(report, destination);
    }
    void PrepareWide(clsReport& report) {
        NameLists(report);
        for (const char* shown : {"ShowCategory", "ShowVariance", "ShowBudget"})
            report.Formulas(QString::fromLatin1(shown), true);
        for (const char* hidden : {"ShowPaymentTotals", "ShowPaymentDetail"})
            report.Formulas(QString::fromLatin1(hidden), false);
        if (!hundreds.IsChecked()) report.Formulas("ShowHundreds", false);
        if (!thousands.IsChecked()) report.Formulas("ShowThousands", false);
        report.Formulas("VarianceAsPercentage", variance.Index() == 0);
        FillJobDetailReport(report.WorkTable<clsJCReportLine>(),
                            {.Jobs = Chosen.JobParse, .Categories = Chosen.CategoryParse, .Details = false});
    }

    RangeButton& jobs = JobsAndCategories();
    Entry& form = Forms(Body(), "Narrow report showing budget remaining",
                        "Wide report without budget remaining column");
    Form& wide = Body().Frame(QStringLiteral("Wide Report Options"));
    Entry& hundreds = Box(wide, "chkHundreds", "Total every 100 categories");
    Entry& thousands = Box(wide, "chkThousands", "Total every 1000 categories");
    Entry& variance = Variance(wide);
    Entry& newPage = Box(Body(), "chkNewPage", "Each job on a new page");
};

class frmJCVariance : public JobReportWindow {
public:
    frmJCVariance() : JobReportWindow(QStringLiteral("Job Cost Summary Report")) {}

private:
    void Print(int destination) override {
        clsReport report;
        InitReport(report, QStringLiteral("jccatvar.rpt"));
        FillStandings(report.WorkTable<clsJCStanding>(), jobs.List());
        if (RetainageToCome().IsAnyOf(jobs.List())) report.Formulas("HoldsRetainage", true);
        Select(report, "{JC Jobs.Job}", jobs.List());
        report.Chosen << jobs.ChosenText();
        report.Notes << WaitingCosts(jobs.List());
        report.Formulas("ShowDetail", false);
        Run(report, destination);
    }

    RangeButton& jobs = Body().Range("btnJobs", QStringLiteral("All &Jobs"), Codes::Jobs);
};

const Command detail("mnuJCDetailReport", [] { OpenWindow<frmJCLedger>(); });
const Command variance("mnuJCVariance", [] { OpenWindow<frmJCCategoryVariance>(); });
const Command summary("mnuJCSummaryReport", [] { OpenWindow<frmJCVariance>(); });

} // namespace
