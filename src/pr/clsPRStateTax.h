#pragma once

#include "pr/PRLibrary.h"

inline const QString HowToTaxAllWages =
    QStringLiteral("The cutoff is the yearly wage base.  If all wages are taxed, enter 9,999,999.");

// A row of "PR State Tax": what the company has to know of a state in which it pays people. Rates are
// percentages, cutoffs the yearly wages up to which a tax is taken.
class clsPRStateTax : public Record {
public:
    explicit clsPRStateTax(Database& database = CompanyDatabase())
        : Record(database, "PR State Tax", "clsPRStateTax") {}

    static constexpr Limits Percentage{-999.99, 999.99, 3};

    StateField State{this, "State"};
    Field<QString> TaxID{this, "Tax ID", 20};
    Field<int> TaxAccount{this, "Tax account"};
    Field<bool> Tax401k{this, "Tax 401(k)"}; // whether 401(k) contributions are taxed
    Field<QString> SUTID{this, "SUT ID", 20};
    Field<double> SUTEmployeeRate{this, "SUT Employee rate", Percentage};
    Field<Money> SUTEmployeeCutoff{this, "SUT Employee cutoff"};
    Field<double> SUTEmployerRate{this, "SUT Employer rate", Percentage};
    Field<Money> SUTEmployerCutoff{this, "SUT Employer cutoff"};
    Field<int> SUTAccount{this, "SUT account"};
    Field<bool> SUT401k{this, "SUT 401(k)"};
    Field<QString> SDIID{this, "SDI ID", 20};
    Field<double> SDIEmployeeRate{this, "SDI Employee rate", Percentage};
    Field<Money> SDIEmployeeCutoff{this, "SDI Employee cutoff"};
    Field<double> SDIEmployerRate{this, "SDI Employer rate", Percentage};
    Field<Money> SDIEmployerCutoff{this, "SDI Employer cutoff"};
    Field<int> SDIAccount{this, "SDI account"};
    Field<bool> SDI401k{this, "SDI 401(k)"};

    // Nearly all states tax 401(k) contributions for unemployment and disability, and few as income.
    void AddNew() override {
        Record::AddNew();
        SUT401k = SDI401k = true;
    }
    bool LacksCutoff() const { // of a rate, whose tax isn't taken then
        return (SUTEmployeeRate() && !SUTEmployeeCutoff()) || (SUTEmployerRate() && !SUTEmployerCutoff()) ||
               (SDIEmployeeRate() && !SDIEmployeeCutoff()) || (SDIEmployerRate() && !SDIEmployerCutoff());
    }

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"State"}); }
};
