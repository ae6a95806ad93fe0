#include "ap/APReportTables.h"
#include "gl/GLLibrary.h"
#include "jc/JCLibrary.h"
#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"
#include "shared/window/FormParts.h"
#include "shared/window/MainWindow.h"
#include "shared/window/ReportWindow.h"

namespace {

class frmAPJournal : public ReportWindow {
public:
    frmAPJournal() : ReportWindow(QStringLiteral("Accounts Payable Journal")) {
        Detailed.SetChecked(true);
        for (Entry* box : {&Paid, &Unpaid, &Material, &Subcontractors}) box->SetChecked(true);
        Form* column = nullptr;
        for (int i = 0; i < 6; ++i) {
            static const char* const captions[] = {"Labor",     "Material",     "Subcontract",
                                                   "Equipment", "Change order", "Other"};
            if (i % 3 == 0) column = &(i == 0 ? Classes : Classes.Beside()).Column();
            Class[i] = &column->CheckBox(("chkClass" + QByteArray::number(i)).constData(),
                                         QString::fromLatin1(captions[i]));
            Class[i]->SetChecked(true);
        }
        for (Entry* layout : {&Detailed, &Summary, &Lines}) layout->Changed([this] { ShowLayout(); });
        ShowLayout();
    }

private:
    bool ShowsLines() const { return Detailed.IsChecked() && Lines.IsChecked(); }

    void ShowLayout() {
        Lines.Enable(Detailed.IsChecked());
        Aging.Enable(Summary.IsChecked());
        LinePayments.Enable(ShowsLines());
        Jobs.setEnabled(ShowsLines());
        Classes.setEnabled(ShowsLines());
    }

    // The letters of the checked classes.
    QStringList ChosenClasses() const {
        QStringList letters;
        for (int i = 0; i < 6; ++i)
            if (Class[i]->IsChecked()) letters << QString(QLatin1Char("LMSECO"[i]));
        return letters;
    }

    bool Accepts() {
        if (!Paid.IsChecked() && !Unpaid.IsChecked())
            return Refuse("You must check either paid invoices, unpaid, or both.", Paid);
        if (!Material.IsChecked() && !Subcontractors.IsChecked())
            return Refuse("You must check either material suppliers, subcontractors, or both.", Material);
        if (ShowsLines() && ChosenClasses().isEmpty())
            return Refuse("You must check at least one of the classes.", *Class[0]);
        for (Range& range : Ranges)
            if (!range.Dates.Accepts(QStringLiteral("You chose a range of %1 dates that ends before it "
                                                    "begins.  Please enter a valid range of %1 dates.")
                                         .replace(QStringLiteral("%1"), QLatin1String(range.Name))))
                return false;
        return true;
    }

    SqlCondition Chosen() const {
        SqlCondition chosen = RangeListToSQL(QStringLiteral("i.Vendor"), Vendors.List(), 6);
        if (Paid.IsChecked() != Unpaid.IsChecked())
            chosen &= {QStringLiteral("i.Paid = ?"), {Paid.IsChecked()}};
        if (Material.IsChecked() != Subcontractors.IsChecked())
            chosen &= {QStringLiteral("v.Type = ?"), {Material.IsChecked() ? "M" : "S"}};
        for (const Range& range : Ranges)
            if (!range.Dates.IsAll())
                chosen &= {QStringLiteral(R"(i."%1" BETWEEN ? AND ?)").arg(QLatin1String(range.Column)),
                           {range.Dates.From(), range.Dates.To()}};
        if (!ShowsLines()) return chosen;
        chosen &= RangeListToSQL(QStringLiteral("l.Job"), Jobs.List(), 6);
        if (const QStringList letters = ChosenClasses(); letters.size() < 6)
            chosen &= RangeListToSQL(QStringLiteral("l.Class"), letters.join(u','), AsStored);
        return chosen;
    }

    void Print(int destination) override {
        if (!Accepts()) return;
        clsReport report;
        InitReport(report, ShowsLines()           ? QStringLiteral("apjrnl2.rpt")
                           : Detailed.IsChecked() ? QStringLiteral("apjrnl.rpt")
                           : Aging.IsChecked()    ? QStringLiteral("apjnlage.rpt")
                                                  : QStringLiteral("apjsum.rpt"));
        SqlCondition processed{QStringLiteral("i.Type = 1"), {}};
        processed &= Chosen();
        if (!ShowsLines())
            FillAPBalances(report.WorkTable<clsAPBalance>(), processed);
        else if (!FillAPDetail(report.WorkTable<clsAPDetail>(), processed, LinePayments.IsChecked()))
            return;
        report.Notes << NotIncluded({{"bills", CountWaitingBills(Chosen(), ShowsLines())}});

        const auto listed = [](const char* what, const QString& list, const char* all) {
            return QLatin1String(what) + (list.isEmpty() ? QString::fromLatin1(all) : list);
        };
        report.Formulas("Vendors", listed("Vendors: ", Vendors.List(), "All Vendors"));
        if (ShowsLines()) report.Formulas("Jobs", listed("Job: ", Jobs.List(), "All Jobs"));
        if (const QStringList letters = ChosenClasses(); ShowsLines() && letters.size() < 6)
            report.Chosen << QStringLiteral("Classes ") + CostClassNames(letters);
        report.Formulas("Material", Material.IsChecked());
        report.Formulas("Subcontractor", Subcontractors.IsChecked());
        if (Summary.IsChecked()) report.Formulas("ShowDetail", false);
        report.Formulas("AsOf", ControlInfo().SysDate());
        QStringList dates;
        for (const Range& range : Ranges)
            if (!range.Dates.IsAll())
                dates << QStringLiteral("%1 dates between %2 and %3")
                             .arg(QString::fromLatin1(range.Name), range.Dates.First.Text(),
                                  range.Dates.Last.Text());
        QString text = dates.join(QStringLiteral(" and "));
        if (!text.isEmpty()) text[0] = text[0].toUpper();
        report.Formulas("Dates", text);
        report.Formulas("PaidOrUnpaid", !Unpaid.IsChecked() ? "Includes only paid invoices."
                                        : !Paid.IsChecked() ? "Includes only unpaid invoices."
                                                            : "Includes both paid and unpaid invoices.");
        Run(report, destination);
    }

    static Entry& Box(Form& form, const char* name, const char* caption) {
        return form.CheckBox(name, QString::fromLatin1(caption));
    }

    Form& Layout = Body().Frame(QStringLiteral("Layout"));
    Entry& Detailed = Layout.Option("rbnDetailed", QStringLiteral("Detailed invoices"));
    Entry& Lines = Box(Layout, "chkLines", "Invoice lines");
    Entry& LinePayments = Box(Layout, "chkLinePayments", "Line payments");
    Entry& Summary = Layout.Option("rbnSummary", QStringLiteral("Summary by Vendor"));
    Entry& Aging = Box(Layout, "chkAging", "with Aging columns");
    Form& Included = Body().Beside().Frame(QStringLiteral("Include"));
    Entry& Paid = Box(Included, "chkPaid", "Paid invoices");
    Entry& Unpaid = Box(Included, "chkUnpaid", "Unpaid invoices");
    Entry& Material = Box(Included, "chkMaterial", "Material suppliers");
    Entry& Subcontractors = Box(Included, "chkSubcontractors", "Subcontractors");
    Form& Classes = Body().Beside().Frame(QStringLiteral("Classes"));
    Entry* Class[6];

    struct Range {
        const char *Name, *Column;
        DateRange Dates;
    };
    Range Ranges[3] = {{"invoice",
                        "Invoice date",
                        {Body().Frame(QStringLiteral("Invoice Dates")), "Invoice",
                         QStringLiteral("All invoice dates"), QStringLiteral("Invoice dates from")}},
                       {"due",
                        "Pay date",
                        {Body().Frame(QStringLiteral("Due Dates")), "Due", QStringLiteral("All due dates"),
                         QStringLiteral("Due dates from")}},
                       {"discount expiration",
                        "Discount expires",
                        {Body().Frame(QStringLiteral("Discount Expiration Dates")), "Discount",
                         QStringLiteral("All discount dates"), QStringLiteral("Discounts from")}}};
    RangeButton& Vendors = Body().Range("btnVendors", QStringLiteral("All &Vendors"), Codes::Vendors);
    RangeButton& Jobs = Body().Beside().Range("btnJobs", QStringLiteral("All &Jobs"), Codes::Jobs);
};

const Command journal("mnuAPJournal", [] { OpenWindow<frmAPJournal>(); });

} // namespace
