#include "shared/window/EntryGrid.h"
#include "shared/window/MainWindow.h"

// What a locality's tax would need. Payroll withholds none, so nothing can be entered.
class frmPRLocalTax : public Window {
public:
    frmPRLocalTax() : Window(QStringLiteral("Local Tax Information")) {
        Body().Note(QStringLiteral(
            "Local taxes are not calculated.  Withhold them with a 'Miscellaneous deduction'."));
        Form& setup = Body().Page("Setup");
        setup.Text("fldLocality", "Locality");
        setup.Amount("fldMarried", "Married standard deduction");
        setup.Amount("fldSingle", "Single standard deduction");
        setup.Amount("fldExemption", "Amount per exemption");
        setup.Percent("fldReciprocity", "Reciprocity credit percentage");
        setup.Amount("fldCutoff", "Taxable Income Cutoff");
        setup.Text("fldMethod", "Calculation method");
        setup.Account("fldAccount", "GL Posting Account");
        setup.CheckBox("chk401k", "Exempt from 401(k)");
        setup.CheckBox("chkReciprocity", "Reciprocity with other cities");
        Form& tables = Body().Page("Tax Tables");
        AddTable(tables.Frame("Resident"), "lstResident");
        AddTable(tables.Frame("Non-Resident"), "lstNonResident");
        for (const auto& entry : Entries()) entry->Enable(false);
        OKAndCancel([] { return true; });
    }

private:
    static void AddTable(Form& form, const char* name) {
        EntryGrid& grid = form.Grid(name, 4);
        grid.Amount("Taxable income");
        grid.Percent("Rate");
        grid.SetRows({});
        grid.setEnabled(false);
    }
};

static const Command localTax("mnuPRLocalTax", [] { OpenWindow<frmPRLocalTax>(); });
