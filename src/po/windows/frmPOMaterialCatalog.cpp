#include "po/POMessages.h"
#include "po/POReportTables.h"
#include "po/windows/POReportWindow.h"
#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"
#include "shared/window/MainWindow.h"

namespace {

class frmPOMaterialCatalog : public POReportWindow {
public:
    frmPOMaterialCatalog() : POReportWindow(QStringLiteral("Material Catalog")) {
        standard.SetChecked(true);
        for (Entry* option : {&standard, &sheet}) option->Changed([this] { ShowOptions(); });
    }

private:
    void ShowOptions() {
        const bool isStandard = standard.IsChecked();
        for (Entry* option : {&details, &prices, &withoutPrice}) {
            option->SetChecked(isStandard || option == &withoutPrice);
            option->Enable(isStandard);
        }
        vendors.setEnabled(isStandard);
    }

    void Print(int destination) override {
        clsReport report;
        InitReport(
            report,
            sheet.IsChecked()
                ? QStringLiteral("Popricng.rpt")
                : QStringLiteral("Pocatlg%1.rpt").arg(2 * details.IsChecked() + prices.IsChecked() + 1));
        if (prices.IsChecked())
            FillMaterialCatalog(report.WorkTable<clsPOMaterialCatalog>(),
                                {.Divisions = divisions.List(),
                                 .Items = items.List(),
                                 .UserTags = userTags.List(),
                                 .Vendors = vendors.List(),
                                 .WithoutPrice = withoutPrice.IsChecked()});
        if (standard.IsChecked()) {
            FillPricedItems(report.WorkTable<clsPOPricedItem>(), vendors.List());
            if (!vendors.List().isEmpty())
                Select(report, QStringLiteral("not IsNull({PO Priced Items.Item Code})"));
        }
        SelectChosen(report);
        report.Chosen << ChosenText();
        if (!withoutPrice.IsChecked()) {
            Select(report, QStringLiteral("{PO Master Catalog.Unit Price} <> 0"));
            report.Chosen << QStringLiteral("Not included: items without a price");
        }
        Run(report, destination);
    }

    Form& layout = Body().Frame(QStringLiteral("Layout"));
    Entry& standard = layout.Option("rbnStandard", QStringLiteral("Print standard report"));
    Entry& details = Box(layout, "chkDetails", "Print item detail", true);
    Entry& prices = Box(layout, "chkPrices", "Print vendors' prices", true);
    Entry& withoutPrice = Box(layout, "chkWithoutPrice", "Print items with no price", true);
    Entry& sheet = layout.Option("rbnSheet", QStringLiteral("Print pricing sheet"));
    RangeButton& divisions =
        Choose(Body(), "btnDivisions", "All &Divisions", Codes::Divisions, "{PO Master Catalog.Division}");
    RangeButton& items =
        Choose(Body().Beside(), "btnItems", "All &Items", Codes::Items, "{PO Master Catalog.Item Code}");
    RangeButton& userTags =
        Choose(Body(), "btnUserTags", "All &User Tags", Codes::UserTags, "{PO Master Catalog.User Tag}");
    RangeButton& vendors = Choose(Body().Beside(), "btnVendors", "All &Vendors", Codes::Vendors);
};

class frmPOPriceComparison : public POReportWindow {
public:
    frmPOPriceComparison() : POReportWindow(QStringLiteral("Price Comparison")) {}

private:
    void Print(int destination) override {
        clsReport report;
        InitReport(report, QStringLiteral("Popricmp.rpt"));
        SelectChosen(report);
        report.Chosen << ChosenText();
        Run(report, destination);
    }

    RangeButton& vendors =
        Choose(Body(), "btnVendors", "All &Vendors", Codes::Vendors, "{PO Vendor Prices.Vendor}", true);
    RangeButton& divisions =
        Choose(Body(), "btnDivisions", "All &Divisions", Codes::Divisions, "{PO Vendor Prices.Division}");
    RangeButton& items =
        Choose(Body(), "btnItems", "All &Items", Codes::Items, "{PO Vendor Prices.Item Code}");
};

class frmPOQuotationRequests : public POReportWindow {
public:
    frmPOQuotationRequests() : POReportWindow(QStringLiteral("Quotation Requests")) {
        printed.SetDate(ControlInfo().SysDate());
        returned.SetDate(LastProposedDate());
    }

private:
    void Print(int destination) override {
        if (printed.Date() > returned.Date()) {
            Say(QStringLiteral("Invalid date range."));
            return printed.Focus();
        }
        const QStringList forms = QuotationForms(numbers.List(), vendors.List());
        if (forms.isEmpty()) return Say(QStringLiteral("No qualifying information."));
        const QStringList known = ReportTemplates(QStringLiteral("Poz*.rpt"));
        for (const QString& form : forms) {
            if (!known.contains(form, Qt::CaseInsensitive)) {
                Say(QStringLiteral("The form \"%1\" is not on file.  Its quotation requests are not printed.")
                        .arg(form),
                    ExclamationIcon);
                continue;
            }
            if (destination == clsReport::Printer)
                Say(QStringLiteral(
                        "Remove all papers from the printer tray and feed it with Quotation Form %1")
                        .arg(form.chopped(4).toUpper()));
            clsReport report;
            InitReport(report, form);
            SelectChosen(report);
            Select(report, QStringLiteral("{PO Pending.Quotation Form} = ") + FormulaText(form));
            report.Formulas("sPrintDate", QStringLiteral("Date: ") + printed.Text());
            report.Formulas("sReturnDate", QStringLiteral("Return by ") + returned.Text());
            if (!Run(report, destination) || destination == clsReport::Window) return;
        }
    }

    Form& dates = Body().Frame(QStringLiteral("Dates"));
    Entry& printed = dates.Date("fldPrinted", QStringLiteral("Printing Date")).IfBlank(ProcessingDate);
    Entry& returned = dates.Date("fldReturn", QStringLiteral("Return by")).IfBlank([] {
        return DateText(LastProposedDate());
    });
    RangeButton& numbers = Choose(Body(), "btnPOs", "All PO&s", Codes::PurchaseOrders, "{PO Pending.Number}");
    RangeButton& vendors =
        Choose(Body(), "btnVendors", "All &Vendors", Codes::Vendors, "{PO Pending.Vendor}");
    RangeButton& divisions =
        Choose(Body(), "btnDivisions", "All &Divisions", Codes::Divisions, "{PO Pending Line.Division}");
};

const Command catalog("mnuPOMaterialCatalog", [] { OpenWindow<frmPOMaterialCatalog>(); });
const Command comparison("mnuPOPriceComparison", [] { OpenWindow<frmPOPriceComparison>(); });
const Command quotations("mnuPOQuotationRequests", [] { OpenWindow<frmPOQuotationRequests>(); });

} // namespace
