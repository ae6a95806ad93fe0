#pragma once

#include "pr/clsPRStateTax.h"
#include "shared/window/EntryWindow.h"

// The company's tax numbers, accounts and rates in each state in which it pays people.
class frmPRStateTax : public EntryWindow {
public:
    frmPRStateTax();

private:
    // A tax that employee and employer pay up to a yearly wage.
    struct Shared {
        Shared(Form& form, const QByteArray& name, const QString& id, const QString& account,
               Field<QString>& idField, Field<double>& employeeRate, Field<Money>& employeeCutoff,
               Field<double>& employerRate, Field<Money>& employerCutoff, Field<int>& accountField);
        Entry &ID, &EmployeeRate, &EmployeeCutoff, &EmployerRate, &EmployerCutoff, &Account;
    };
    struct Texts {
        QString NoAccount, NoPair, NoRate;
    };
    bool SaveEntry() override;
    bool IsAccountValid(Entry& account, const QString& whenMissing);
    bool IsValid(Shared& tax, const Texts& texts, Entry& firstRate);

    clsPRStateTax Tax;
    Entry& State = Body().Text("fldState", "State", &Tax.State);
    Form& Income = Body().Frame("Income Tax");
    Entry& TaxID = Income.Text("fldTaxID", "State Income Tax ID", &Tax.TaxID);
    Entry& TaxAccount = Income.Account("fldTaxAccount", "Income Tax GL Account", &Tax.TaxAccount);
    Entry& TaxExempt = Income.CheckBox("chkTax401k", "401(k) is exempt from state income tax");
    Form& Unemployment = Body().Frame("Unemployment Tax");
    Shared SUT{Unemployment,
               "SUT",
               "State Unemployment Tax ID",
               "SUT GL Account",
               Tax.SUTID,
               Tax.SUTEmployeeRate,
               Tax.SUTEmployeeCutoff,
               Tax.SUTEmployerRate,
               Tax.SUTEmployerCutoff,
               Tax.SUTAccount};
    Entry& SUTExempt = Unemployment.CheckBox("chkSUT401k", "401(k) is exempt from SUT");
    Form& Disability = Body().Frame("Disability Insurance");
    Shared SDI{Disability,
               "SDI",
               "State Disability Insurance ID",
               "SDI GL Account",
               Tax.SDIID,
               Tax.SDIEmployeeRate,
               Tax.SDIEmployeeCutoff,
               Tax.SDIEmployerRate,
               Tax.SDIEmployerCutoff,
               Tax.SDIAccount};
    Entry& SDIExempt = Disability.CheckBox("chkSDI401k", "401(k) is exempt from SDI");
};
