#include "ap/APReportTables.h"
#include "ap/VendorYearEnd.h"
#include "shared/report/clsReport.h"
#include "shared/values/RangeList.h"
#include "shared/window/MainWindow.h"
#include "shared/window/ReportWindow.h"

namespace {

// What both reports let the user choose of the vendors.
class VendorReportWindow : public ReportWindow {
protected:
    VendorReportWindow(const QString& caption, const QString& purpose) : ReportWindow(caption) {
        Body().Note(purpose);
        vendors = &Body().Range("btnVendors", QStringLiteral("All &Vendors"), Codes::Vendors);
        Material = &Option("chkMaterial", "Include material suppliers", true);
        Subcontractors = &Option("chkSubcontractors", "Include subcontractors", true);
    }
    Entry& Option(const char* name, const char* caption, bool isChecked) {
        Entry& option = Body().CheckBox(name, QString::fromLatin1(caption));
        option.SetChecked(isChecked);
        return option;
    }
    // Adds the choices that only one of the reports has.
    virtual void Prepare(clsReport& report, QStringList& conditions) = 0;

    Entry *Material, *Subcontractors;
    const char* Template = nullptr;

private:
    void Print(int destination) override {
        if (!Material->IsChecked() && !Subcontractors->IsChecked()) {
            Message(QStringLiteral("You must check either material suppliers, subcontractors, or both."));
            return;
        }
        clsReport report;
        InitReport(report, QString::fromLatin1(Template));
        report.Formulas("Material", Material->IsChecked());
        report.Formulas("Subcontractor", Subcontractors->IsChecked());
        report.Chosen << vendors->ChosenText();
        QStringList conditions;
        if (!vendors->List().isEmpty())
            conditions << RangeListToFormula(QStringLiteral("{AP Vendors.Vendor}"), vendors->List(), 6);
        if (Material->IsChecked() != Subcontractors->IsChecked())
            conditions << (Material->IsChecked() ? QStringLiteral("({AP Vendors.Type} = \"M\")")
                                                 : QStringLiteral("({AP Vendors.Type} = \"S\")"));
        Prepare(report, conditions);
        report.SelectionFormula = conditions.join(QStringLiteral(" and "));
        Run(report, destination);
    }

    RangeButton* vendors;
};

class frmAPVendorList : public VendorReportWindow {
public:
    frmAPVendorList()
        : VendorReportWindow(QStringLiteral("AP Vendor List"),
                             QStringLiteral("Names, addresses, and telephone numbers")) {
        Template = "apvndlst.rpt";
        over600.Enable(false);
        for (Entry* box : {&gets1099, Subcontractors}) // suppliers are listed whatever they were paid
            box->Changed([this] { over600.Enable(gets1099.IsChecked() && Subcontractors->IsChecked()); });
    }

private:
    void Prepare(clsReport& report, QStringList& conditions) override {
        report.Formulas("ShowEmail", email.IsChecked());
        report.Formulas("ShowMobile", contact.IsChecked());
        report.Formulas("Preview1099", gets1099.IsChecked());
        const int year = PurchasingYear();
        report.Formulas("ThisYear", QString::number(year));
        report.Formulas("LastYear", QString::number(year - 1));
        FillAPPurchases(report.WorkTable<clsAPPurchases>(), year);
        if (!Subcontractors->IsChecked() || !gets1099.IsChecked()) return;
        conditions << QStringLiteral("({AP Vendors.1099})");
        // The new year's first check may have rolled the totals over already.
        if (!over600.IsChecked()) return;
        conditions << QStringLiteral("({AP Purchases.This year} >= 600 or {AP Purchases.Last year} >= 600)");
        report.Chosen << QStringLiteral("Payments of $600 or more only");
    }

    Entry& email = Option("chkEmail", "Show mobile phone and email", false);
    Entry& contact = Option("chkContact", "Show contact/phone/fax", false);
    Entry& gets1099 = Option("chk1099", "Eligible for 1099 (show Federal ID number)", false);
    Entry& over600 = Option("chkOver600", "Only vendors with payments in excess of $600", false);
};

class frmAPVendorInfo : public VendorReportWindow {
public:
    frmAPVendorInfo()
        : VendorReportWindow(
              QStringLiteral("AP Vendor Information"),
              QStringLiteral("A complete report showing everything on file for your Vendors.")) {
        Template = "apvendor.rpt";
    }

private:
    void Prepare(clsReport& report, QStringList&) override {
        report.Formulas("ShowAlternate", alternate.IsChecked());
        report.Formulas("ShowInsCarrier", carrier.IsChecked());
        report.Formulas("ShowInsRates", rates.IsChecked());
        report.Formulas("ShowUserFields", userFields.IsChecked());
    }

    Entry& alternate = Option("chkAlternate", "Show alternate address", true);
    Entry& carrier = Option("chkCarrier", "Show insurance carrier", true);
    Entry& rates = Option("chkRates", "Show insurance rates", true);
    Entry& userFields = Option("chkUserFields", "Show user defined fields", true);
};

const Command list("mnuAPVendorList", [] { OpenWindow<frmAPVendorList>(); });
const Command information("mnuAPVendorInformation", [] { OpenWindow<frmAPVendorInfo>(); });

} // namespace
