#include "jc/JCLibrary.h"
#include "jc/clsJCJob.h"
#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"
#include "shared/values/RangeList.h"
#include "shared/window/MainWindow.h"
#include "shared/window/ReportWindow.h"
#include "tm/BillingAnalysis.h"
#include "tm/clsTMInvoice.h"

namespace {

const QString Title = QStringLiteral("Time & Material Billing: ");
const QString FirstDay = QStringLiteral("01/01/1990");

RangeButton& Choose(Form& form, const char* name, const char* all, Codes kind, int database = 0) {
    return form.Range(name, QString::fromLatin1(all), kind,
                      [database] { return CodeContext{.Module = CodeContext::TM, .Database = database}; });
}

class frmTmBillAnalysis : public ReportWindow {
public:
    frmTmBillAnalysis() : ReportWindow(Title + QStringLiteral("Billing Analysis")) {
        Begin.IfBlank(ProcessingDate).SetText(FirstDay);
        End.IfBlank(ProcessingDate).SetDate(ControlInfo().SysDate());
    }

private:
    void Print(int destination) override {
        if (Begin.Date() > End.Date()) {
            Refuse(QStringLiteral("Invalid date range."), Begin);
            return;
        }
        clsReport report;
        InitReport(report, QStringLiteral("Tmanalys.rpt"));
        if (!AnalyseBilling(report.WorkTable<clsTMAnalysis>(), Jobs.List(), Begin.Date(), End.Date())) {
            Message(QStringLiteral("No qualifying job found to print."));
            return;
        }
        report.Formulas("Period", QStringLiteral("%1 to %2").arg(Begin.Text(), End.Text()));
        report.Chosen << Jobs.ChosenText();
        Run(report, destination);
    }
    Entry& Begin = Body().Date("fldBegin", QStringLiteral("Invoice Begin Date"));
    Entry& End = Body().Date("fldEnd", QStringLiteral("Invoice End Date"));
    RangeButton& Jobs = Choose(Body(), "btnJobs", "All &Jobs", Codes::Jobs, 1);
};

// The costs of a job that an invoice would take.
class frmTmBillPreview : public ReportWindow {
public:
    frmTmBillPreview() : ReportWindow(Title + QStringLiteral("Billing Preview")) {
        RefusalTitle = TMTitle;
        Job.List(Codes::Jobs).ShowName().Check([this] {
            if (Job.IsBlank() || clsJCJob().Read("=", Job.Text())) return true;
            return Refuse(QStringLiteral("Job %1 is not on file.").arg(Job.Text().trimmed()));
        });
        From.IfBlank([] { return FirstDay; }).SetText(FirstDay);
        To.IfBlank(ProcessingDate).SetDate(ControlInfo().SysDate());
        for (int i = 0; i < CostClassLetters.size(); ++i) {
            const QByteArray name = "chkClass" + QByteArray(1, CostClassLetters[i].toLatin1());
            const QString caption =
                QStringLiteral("Include %1 Cost%2")
                    .arg(Markups::Caption(i), CostClassLetters[i] == u'E' ? QString() : QStringLiteral("s"));
            Classes << &Body().CheckBox(name.constData(), caption);
            Classes.last()->SetChecked(true);
        }
        ByCategory = &Body().CheckBox("chkByCategory", QStringLiteral("Sort By Category"));
    }

private:
    void Print(int destination) override {
        const auto refuse = [](const char* text, Entry& field) {
            AppMsgBox(QString::fromLatin1(text), InformationIcon, TMTitle);
            field.Focus();
        };
        if (Job.IsBlank()) return refuse("Please enter a job.", Job);
        if (From.IsBlank() || To.IsBlank() || From.Date() > To.Date())
            return refuse("Invalid date range.", From);
        QStringList letters;
        for (int i = 0; i < Classes.size(); ++i)
            if (Classes[i]->IsChecked()) letters << CostClassLetters.mid(i, 1);
        if (letters.isEmpty()) return refuse("Please include a class of costs.", *Classes[0]);
        clsReport report;
        InitReport(report,
                   ByCategory->IsChecked() ? QStringLiteral("Tmprvcat.rpt") : QStringLiteral("Tmprvcls.rpt"));
        Select(report, "{JC Detail.Job}", Job.Text());
        Select(report, "{JC Detail.Class}", letters.join(u','), 1);
        Select(report, Between("{JC Detail.Invoice date}", From.Date(), To.Date()));
        Select(report, QStringLiteral("{JC Detail.Billed} = False"));
        report.Chosen << QStringLiteral("Invoices dated %1 to %2").arg(From.Text(), To.Text());
        if (letters.size() < Classes.size())
            report.Chosen << QStringLiteral("Classes ") + CostClassNames(letters);
        Run(report, destination);
    }
    Entry& Job = Body().Code("fldJob", QStringLiteral("Job"));
    Entry& From = Body().Date("fldFrom", QStringLiteral("Invoices dated From"));
    Entry& To = Body().Date("fldTo", QStringLiteral("To"));
    QList<Entry*> Classes;
    Entry* ByCategory;
};

class frmTmBillMargins : public ReportWindow {
public:
    frmTmBillMargins() : ReportWindow(Title + QStringLiteral("Billing Margins")) {}

private:
    void Print(int destination) override {
        clsReport report;
        InitReport(report, QStringLiteral("Tmmargin.rpt"));
        Select(report, "{TM Invoice.Job}", Jobs.List());
        clsTMMargin& margins = report.WorkTable<clsTMMargin>();
        {
            const ReadLock together(CompanyDatabase());
            clsTMInvoice row;
            for (const clsTMInvoice& invoice : Each(row)) margins.Add(invoice);
        }
        report.Chosen << Jobs.ChosenText();
        Run(report, destination);
    }
    RangeButton& Jobs = Choose(Body(), "btnJobs", "All &Jobs", Codes::Jobs, 1);
};

class frmTmSummary : public ReportWindow {
public:
    frmTmSummary() : ReportWindow(Title + QStringLiteral("Invoice Summary Report")) {
        for (Entry* box : {&Processed, &Unprocessed})
            box->Changed([this, box] {
                if (Processed.IsChecked() || Unprocessed.IsChecked()) return;
                Message(QStringLiteral("Report must include at least one type of invoice."));
                box->SetChecked(true);
                box->Focus();
            });
        ByCustomer.SetChecked(true);
    }

private:
    void Print(int destination) override {
        clsReport report;
        InitReport(report,
                   ByCustomer.IsChecked() ? QStringLiteral("Tmsumcus.rpt") : QStringLiteral("Tmsumjob.rpt"));
        Select(report, "{TM Invoice.Customer}", Customers.List());
        Select(report, "{TM Invoice.Job}", Jobs.List());
        report.Chosen << Customers.ChosenText() << Jobs.ChosenText();
        if (Processed.IsChecked() != Unprocessed.IsChecked()) {
            Select(report,
                   QStringLiteral("{TM Invoice.Is Processed} = '%1'").arg(Processed.IsChecked() ? 1 : 0));
            report.Chosen << (Processed.IsChecked() ? QStringLiteral("Processed invoices only")
                                                    : QStringLiteral("Unprocessed invoices only"));
        }
        Run(report, destination);
    }
    RangeButton& Customers = Choose(Body(), "btnCustomers", "All &Customers", Codes::Customers);
    RangeButton& Jobs = Choose(Body(), "btnJobs", "All &Jobs", Codes::Jobs, 1);
    Entry& Processed = Box(Body(), "chkProcessed", "Include Processed Invoices", true);
    Entry& Unprocessed = Box(Body(), "chkUnprocessed", "Include Unprocessed Invoices", true);
    Entry& ByCustomer = Body().Option("optCustomer", QStringLiteral("Group By Customer"));
    Entry& ByJob = Body().Option("optJob", QStringLiteral("Group By Job"));
};

class frmTmPrintCatalog : public ReportWindow {
public:
    frmTmPrintCatalog() : ReportWindow(Title + QStringLiteral("Item Catalog")) {}

private:
    void Print(int destination) override {
        clsReport report;
        InitReport(report, QStringLiteral("Tmcatlog.rpt"));
        Select(report, "{TM Catalog.Vendor}", Vendors.List());
        report.Chosen << Vendors.ChosenText();
        Run(report, destination);
    }
    RangeButton& Vendors = Choose(Body(), "btnVendors", "All &Vendors", Codes::Vendors);
};

// Each invoice names the form that prints it.
class frmTmPrintInvoice : public ReportWindow {
public:
    frmTmPrintInvoice() : ReportWindow(Title + QStringLiteral("Print Invoice")) {}

private:
    void Print(int destination) override {
        if (!AcceptsNumbers()) return;
        QStringList forms = Forms();
        if (destination == clsReport::Window) // one form at a time: that of the first invoice chosen
            forms = forms.mid(0, 1);
        for (const QString& form : std::as_const(forms)) {
            clsReport report;
            InitReport(report, form);
            Select(report, "{TM Invoice.Customer}", Customers.List());
            Select(report, "{TM Invoice.Invoice}", Invoices.List(), 8);
            Select(report, QStringLiteral("LowerCase({TM Invoice.Form Name}) = ") + FormulaText(form));
            if (!Run(report, destination)) return;
        }
    }
    // Several customers may have an invoice of the same number: none gets another's bill unasked.
    bool AcceptsNumbers() {
        SqlCondition chosen = RangeListToSQL(QStringLiteral("Invoice"), Invoices.List(), 8);
        if (chosen.Text.isEmpty()) return true;
        chosen &= RangeListToSQL(QStringLiteral("Customer"), Customers.List(), 6);
        QStringList shared;
        for (const Values& row : CompanyDatabase().Query(
                 QStringLiteral(R"(SELECT trim(Invoice) || ': ' || group_concat(trim(Customer), ', ') )"
                                R"(FROM "TM Invoice" WHERE %1 GROUP BY Invoice HAVING count(*) > 1)")
                     .arg(chosen.Text),
                 chosen.Bound))
            shared << row[0].ToText();
        return shared.isEmpty() ||
               Message(QStringLiteral(
                           "Print the invoices of all these customers?  They have the same "
                           "numbers:\n\n%1\n\nFor one customer's, answer No and choose the customer too.")
                           .arg(shared.join(u'\n')),
                       YesNo | QuestionIcon) == AnswerYes;
    }
    // Each once, in the order in which their invoices were chosen; all invoices: in that of their names.
    QStringList Forms() const {
        QStringList forms;
        clsTMInvoice row;
        const ReadLock together(CompanyDatabase());
        for (const CodeRange& range : ParseRangeList(Invoices.List(), 8))
            for (const clsTMInvoice& invoice : Each(row, "ByInvoice"))
                if (invoice.Invoice() >= range.From && invoice.Invoice() <= range.To &&
                    KeyInRangeList(Customers.List(), invoice.Customer(), 6))
                    forms << invoice.FormName().toLower();
        forms.removeDuplicates();
        if (Invoices.List().isEmpty()) forms.sort();
        return forms;
    }
    RangeButton& Customers = Choose(Body(), "btnCustomers", "All &Customers", Codes::Customers);
    RangeButton& Invoices =
        Body().Range("btnInvoices", QStringLiteral("All &Invoices"), Codes::Invoices,
                     [this] { return CodeContext{.Module = CodeContext::TM, .Customer = Customers.List()}; });
};

const Command analysis("mnuTMBillAnalysis", [] { OpenWindow<frmTmBillAnalysis>(); });
const Command preview("mnuTMBillPreview", [] { OpenWindow<frmTmBillPreview>(); });
const Command margins("mnuTMBillMargins", [] { OpenWindow<frmTmBillMargins>(); });
const Command summary("mnuTMSummary", [] { OpenWindow<frmTmSummary>(); });
const Command catalog("mnuTMPrintCatalog", [] { OpenWindow<frmTmPrintCatalog>(); });
const Command print("mnuTMPrintInvoice", [] { OpenWindow<frmTmPrintInvoice>(); });

} // namespace
