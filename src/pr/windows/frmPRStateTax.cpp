#include "pr/windows/frmPRStateTax.h"

#include "gl/clsGLAccount.h"
#include "shared/window/MainWindow.h"
#include <QPushButton>

namespace {

void BindExempt(Entry& box, Field<bool>& taxed) {
    box.Bind([&taxed] { return taxed() ? QStringLiteral("No") : QStringLiteral("Yes"); },
             [&taxed](const QString& text) { taxed = !TextToBoolean(text); });
}

Entry& Rate(Form& form, const QByteArray& name, const QString& label, Field<double>& field) {
    return form.Percent(name.constData(), label, &field, clsPRStateTax::Percentage.Minimum,
                        clsPRStateTax::Percentage.Maximum, clsPRStateTax::Percentage.Decimals);
}

} // namespace

frmPRStateTax::Shared::Shared(Form& form, const QByteArray& name, const QString& id, const QString& account,
                              Field<QString>& idField, Field<double>& employeeRate,
                              Field<Money>& employeeCutoff, Field<double>& employerRate,
                              Field<Money>& employerCutoff, Field<int>& accountField)
    : ID(form.Text(("fld" + name + "ID").constData(), id, &idField)),
      EmployeeRate(Rate(form, "fld" + name + "EmployeeRate", QStringLiteral("Employee rate"), employeeRate)),
      EmployeeCutoff(form.Beside().Amount(("fld" + name + "EmployeeCutoff").constData(),
                                          QStringLiteral("Cutoff"), &employeeCutoff)),
      EmployerRate(Rate(form, "fld" + name + "EmployerRate", QStringLiteral("Employer rate"), employerRate)),
      EmployerCutoff(form.Beside().Amount(("fld" + name + "EmployerCutoff").constData(),
                                          QStringLiteral("Cutoff"), &employerCutoff)),
      Account(form.Account(("fld" + name + "Account").constData(), account, &accountField)) {}

frmPRStateTax::frmPRStateTax() : EntryWindow(QStringLiteral("State Tax Information")) {
    Edits(Tax);
    Body().setMinimumWidth(fontMetrics().averageCharWidth() * 88); // the names of accounts beside them
    btnSave->setText(QStringLiteral("OK"));
    btnDelete->hide();
    KeyTakenText =
        QStringLiteral("Another user has just entered the taxes of %1.\nPress Cancel, and open them again.");
    State.Key().Keys(KeyFilter::UpperCode).List(StateList).ShowName().Check([this] {
        return IsValidStateCode(State.Text(), true);
    });
    BindExempt(TaxExempt, Tax.Tax401k);
    BindExempt(SUTExempt, Tax.SUT401k);
    BindExempt(SDIExempt, Tax.SDI401k);
}

bool frmPRStateTax::IsAccountValid(Entry& account, const QString& whenMissing) {
    if (account.Number() == 0) return Refuse(whenMissing, account);
    return clsGLAccount().IsGLPostingAccount(account.Text()) ||
           Refuse(QStringLiteral("Please enter a valid GL account number."), account);
}

bool frmPRStateTax::IsValid(Shared& tax, const Texts& texts, Entry& firstRate) {
    const bool hasID = !tax.ID.IsBlank();
    if (hasID && !IsAccountValid(tax.Account, texts.NoAccount)) return false;
    for (const auto& [rate, cutoff] : {std::pair(&tax.EmployeeRate, &tax.EmployeeCutoff),
                                       std::pair(&tax.EmployerRate, &tax.EmployerCutoff)}) {
        if (rate->Decimal() != 0 && cutoff->Amount().IsZero())
            return Refuse(texts.NoPair + u'\n' + HowToTaxAllWages, *cutoff);
        if (rate->Decimal() == 0 && !cutoff->Amount().IsZero() && hasID) return Refuse(texts.NoPair, *rate);
    }
    return !hasID || tax.EmployeeRate.Decimal() != 0 || tax.EmployerRate.Decimal() != 0 ||
           Refuse(texts.NoRate, firstRate);
}

bool frmPRStateTax::SaveEntry() {
    if (!TaxID.IsBlank() &&
        !IsAccountValid(TaxAccount, QStringLiteral("You have entered a state tax ID, but no tax account.\n"
                                                   "Please enter an account or delete the tax ID.")))
        return false;
    return IsValid(
               SUT,
               {QStringLiteral("You have entered an unemployment tax ID, but no SUT account.\n"
                               "Please enter an account or delete the unemployment ID."),
                QStringLiteral("Both a rate and cutoff are required to compute state unemployment tax."),
                QStringLiteral("You have entered an unemployment tax ID number but have not set up a rate "
                               "and a cutoff for the tax.")},
               SUT.EmployerRate) &&
           IsValid(
               SDI,
               {QStringLiteral("You have entered an SDI ID, but no SDI account.\n"
                               "Please enter an account or delete the SDI ID."),
                QStringLiteral("Both a rate and cutoff are required to compute state disability insurance."),
                QStringLiteral("You have entered a disability insurance ID number but have not set up a "
                               "rate and a cutoff for the tax.")},
               SDI.EmployeeRate) &&
           EntryWindow::SaveEntry();
}

static const Command stateTax("mnuPRStateTax", [] { OpenWindow<frmPRStateTax>(); });
