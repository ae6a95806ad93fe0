#include "po/POMessages.h"
#include "po/windows/POReportWindow.h"
#include "shared/report/clsReport.h"
#include "shared/window/MainWindow.h"

namespace {

// The pending list and the journal: each has a template for every order in which it is sorted.
class OrdersWindow : public POReportWindow {
protected:
    explicit OrdersWindow(const QString& report) : POReportWindow(report) {}

    void AddChoices() {
        Form& types = Body().Frame(QStringLiteral("Purchase Orders"));
        standard = &Box(types, "chkStandard", "Include Standard PO", true);
        changeOrders = &Box(types.Beside(), "chkChangeOrder", "Include Change Order", true);
        for (Entry* type : {standard, changeOrders})
            type->Changed([this] {
                if (standard->IsChecked() || changeOrders->IsChecked()) return;
                Say(QStringLiteral("The report should include one PO type at least."));
                standard->SetChecked(true);
                standard->Focus();
            });
        sort = &Body().Choice("cboSort", QStringLiteral("Sort by"),
                              {QStringLiteral("Buyer"), QStringLiteral("Job"), QStringLiteral("PO Number"),
                               QStringLiteral("Vendor")});
        sort->SetIndex(2);
        Choose(Body(), "btnVendors", "All &Vendors", Codes::Vendors, "{PO Pending.Vendor}");
        Choose(Body().Beside(), "btnPOs", "All PO&s", Codes::PurchaseOrders, "{PO Pending.Number}");
        Choose(Body(), "btnJobs", "All &Jobs", Codes::Jobs, "{PO Pending.Job}");
        Choose(Body().Beside(), "btnBuyers", "All &Buyers", Codes::Buyers, "{PO Pending.Buyer}");
    }

    // The template's name begins so.
    void PrintOrders(const QString& name, const QString& condition, const QString& dates, int destination) {
        clsReport report;
        InitReport(report, name + sort->Text().left(1).toLower() + QStringLiteral(".rpt"));
        SelectChosen(report);
        if (standard->IsChecked() != changeOrders->IsChecked()) {
            Select(report, standard->IsChecked() ? QStringLiteral("{PO Pending.Type} = 'S'")
                                                 : QStringLiteral("{PO Pending.Type} = 'C'"));
            report.Chosen << (standard->IsChecked() ? QStringLiteral("Standard orders only")
                                                    : QStringLiteral("Change orders only"));
        }
        Select(report, condition);
        report.Formulas("Dates", dates);
        report.Chosen << ChosenText();
        Run(report, destination);
    }

private:
    Entry *standard = nullptr, *changeOrders = nullptr, *sort = nullptr;
};

class frmPOPendingList : public OrdersWindow {
public:
    frmPOPendingList() : OrdersWindow(QStringLiteral("Pending List")) { AddChoices(); }

private:
    void Print(int destination) override {
        if (!Accepts(created, QStringLiteral("Invalid date range."), InformationIcon)) return;
        PrintOrders(QStringLiteral("Popendl"),
                    QStringLiteral("{PO Pending.Status} in ['0', '1'] and ") +
                        created.Select("{PO Pending.Date Entered}"),
                    QStringLiteral("Entered ") + created.Text(), destination);
    }

    Span created{Body(), "fldCreation", "Creation Date Range"};
};

// Orders that were not issued have only the date of their entry.
QString InRanges(const QString& table, const QString& created, const QString& issued) {
    return QStringLiteral("%2 and (IsNull({%1.Date Issued}) or %3)").arg(table, created, issued);
}

class frmPOJournal : public OrdersWindow {
public:
    frmPOJournal() : OrdersWindow(QStringLiteral("Journal")) { AddChoices(); }

private:
    void Print(int destination) override {
        if (!Accepts(created, QStringLiteral("Invalid Creation Date Range."), ExclamationIcon) ||
            !Accepts(issued, QStringLiteral("Invalid Issue Date Range."), ExclamationIcon))
            return;
        PrintOrders(QStringLiteral("Pojrnal"),
                    InRanges(QStringLiteral("PO Pending"), created.Select("{PO Pending.Date Entered}"),
                             issued.Select("{PO Pending.Date Issued}")),
                    QStringLiteral("Entered %1; issued %2").arg(created.Text(), issued.Text()), destination);
    }

    Span created{Body(), "fldCreation", "Creation Date Range"};
    Span issued{Body().Beside(), "fldIssue", "Issue Date Range"};
};

class frmPOSummary : public POReportWindow {
public:
    frmPOSummary() : POReportWindow(QStringLiteral("Summary")) {
        issued.Frame.Note(QStringLiteral("These dates count only\nif a type is left out."));
        for (Entry* type : {&pending, &revised, &processed}) type->Changed([this] { EnableIssued(); });
        EnableIssued();
    }

private:
    bool IncludesAllTypes() const {
        return pending.IsChecked() && revised.IsChecked() && processed.IsChecked();
    }
    void EnableIssued() {
        for (Entry* date : {&issued.Begin, &issued.End}) date->Enable(!IncludesAllTypes());
    }
    void Print(int destination) override {
        if (!Accepts(created, QStringLiteral("Invalid Creation Date Range."), ExclamationIcon) ||
            (!IncludesAllTypes() &&
             !Accepts(issued, QStringLiteral("Invalid Issue Date Range."), ExclamationIcon)))
            return;
        QStringList statuses, names;
        for (const auto& [box, status, name] :
             {std::tuple(&pending, "'0'", "Pending"), std::tuple(&revised, "'1'", "Revised Pending"),
              std::tuple(&processed, "'2', '3', '4'", "Issued")}) {
            if (!box->IsChecked()) continue;
            statuses << QString::fromLatin1(status);
            names << QString::fromLatin1(name);
        }
        if (statuses.isEmpty()) {
            Say(QStringLiteral("No PO included in selection."), ExclamationIcon);
            pending.SetChecked(true);
            EnableIssued();
            return pending.Focus();
        }
        clsReport report;
        InitReport(report, QStringLiteral("Posum.rpt"));
        SelectChosen(report);
        const QString entered = created.Select("{PO Number Log.Date Entered}");
        QString dates = QStringLiteral("Entered ") + created.Text();
        if (IncludesAllTypes()) { // whenever they were issued
            Select(report, entered);
        } else {
            Select(report, QStringLiteral("{PO Number Log.Status} in [%1]").arg(statuses.join(u',')));
            Select(report, InRanges(QStringLiteral("PO Number Log"), entered,
                                    issued.Select("{PO Number Log.Date Issued}")));
            dates += QStringLiteral("; issued ") + issued.Text();
            report.Formulas("Types", names.join(QStringLiteral(", ")));
        }
        report.Formulas("Dates", dates);
        report.Chosen << ChosenText();
        Run(report, destination);
    }

    Span created{Body(), "fldCreation", "Creation Date Range"};
    Span issued{Body().Beside(), "fldIssue", "Issue Date Range"};
    Form& types = Body().Frame(QStringLiteral("Type To Include"));
    Entry& pending = Box(types, "chkPending", "Pending", true);
    Entry& revised = Box(types.Beside(), "chkRevised", "Revised Pending", true);
    Entry& processed = Box(types.Beside(), "chkIssued", "Issued", true);
    RangeButton& vendors =
        Choose(Body(), "btnVendors", "All &Vendors", Codes::Vendors, "{PO Number Log.Vendor}", true);
    RangeButton& jobs =
        Choose(Body().Beside(), "btnJobs", "All &Jobs", Codes::Jobs, "{PO Number Log.Job}", true);
    RangeButton& numbers =
        Choose(Body().Beside(), "btnPOs", "All PO&s", Codes::PurchaseOrders, "{PO Number Log.Number}");
};

const Command pendingList("mnuPOPendingPOsList", [] { OpenWindow<frmPOPendingList>(); });
const Command journal("mnuPOJournal", [] { OpenWindow<frmPOJournal>(); });
const Command summary("mnuPONumberLog", [] { OpenWindow<frmPOSummary>(); });

} // namespace
