#include "pr/clsPRTax.h"
#include "shared/window/MainWindow.h"

// Shows the federal rates in force. They come with the tax tables, so nothing is changed here.
class frmPRFederalTax : public Window {
public:
    frmPRFederalTax() : Window(QStringLiteral("Federal Tax Information")) {
        Body().Display("fldYear", "Federal tax tables of").SetText(tax.FederalYear());
        Form& security = Body().Frame("Soc Sec (FICA)");
        ShowRate(security, "FICA", "Employee's share", &clsPRTax::FICARateAndCutoff);
        ShowRate(security, "EFICA", "Employer's share", &clsPRTax::EFICARateAndCutoff);
        Form& medicare = Body().Frame("Medicare");
        ShowRate(medicare, "Medicare", "Employee's share", &clsPRTax::MedicareRateAndCutoff, false);
        ShowRate(medicare, "EMedicare", "Employer's share", &clsPRTax::EMedicareRateAndCutoff, false);
        Form& unemployment = Body().Frame("Federal Unemployment Tax (FUT)");
        ShowRate(unemployment, "FUTA", "Rate", &clsPRTax::FUTARateAndCutoff);
        unemployment.Display("fldFUTACredit", "State credit against FUT rate")
            .SetText(PercentageText(tax.FUTAStateCredit() * 100));
        Body()
            .Display("fld401k", "Federal 401(k) maximum nontaxable amount")
            .SetAmount(tax.Federal401kCutoff());
        Form& exemption = Body().Frame("Annual exemption");
        exemption.Display("fldSingle", "Single").SetAmount(tax.FederalWithholdingAllowance("S"));
        exemption.Display("fldMarried", "Married").SetAmount(tax.FederalWithholdingAllowance("M"));
        Body().Note("All rates and cutoffs are from IRS Circular E, Table 7, (Annual)");
        OKAndCancel([] { return true; });
    }

private:
    void ShowRate(Form& form, const QByteArray& name, const QString& label,
                  bool (clsPRTax::*read)(double& rate, Money& cutoff), bool hasCutoff = true) {
        double rate = 0;
        Money cutoff;
        const bool found = (tax.*read)(rate, cutoff);
        form.Display(("fld" + name + "Rate").constData(), label)
            .SetText(found ? PercentageText(rate * 100) : QString());
        if (hasCutoff)
            form.Beside()
                .Display(("fld" + name + "Cutoff").constData(), "Cutoff")
                .SetText(found ? cutoff.ToText() : QString());
    }

    clsPRTax tax;
};

static const Command federalTax("mnuPRFederalTax", [] { OpenWindow<frmPRFederalTax>(); });
