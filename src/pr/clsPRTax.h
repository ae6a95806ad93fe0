#pragma once

#include "shared/data/Record.h"

// The payroll tax database: "PRTax.mdb" in the program folder, which all companies share. The build makes it
// from the lists in taxes/.

// A value that holds for a state ("US" for federal ones), a filing status ("ALL" for any) and a variable,
// from its date on until there is a later row.
class clsPRTaxRow : public Record {
public:
    explicit clsPRTaxRow(Database& database) : Record(database, "Payroll Taxes", "clsPRTax") {}

    Field<QString> State{this, "State", 2};
    Field<QString> Status{this, "Status", 3};
    Field<QString> Variable{this, "Variable", 4};
    Field<QDate> EffectiveDate{this, "Effective date"};
    Field<QString> Value1{this, "Value 1"}; // an amount
    Field<QString> Value2{this, "Value 2"}; // a rate as a fraction, or a second amount

    Money Amount1() const { return AtoC(Value1()); }
    Money Amount2() const { return AtoC(Value2()); }
    double Rate() const { return Value2().toDouble(); }

protected:
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"State", "Status", "Variable", "Effective date"});
    }
};

// Whose values are sought: "US" with a federal filing status, or a state with the filing status there.
struct TaxFiler {
    QString State, Status;
};

struct TaxBracket {
    Money Limit; // 0: none
    double Rate;
};
using TaxBrackets = QList<TaxBracket>;

// Finds the values in force on a date. Each is first sought for the filing status, then for "ALL"; what is
// missing is 0 or an empty table. Cheap to make: all share one connection while one of them lives.
class clsPRTax {
public:
    explicit clsPRTax(const QDate& postDate);
    clsPRTax(); // on the posting date of the last payroll, or the processing date before the first one
    const QDate& PostDate() const { return postDate; }
    Database& DataFile() const { return *file; }

    // Why no payroll can be calculated with these taxes; empty when it can.
    QString Missing();
    bool HasState(const QString& state); // any row in force
    QString FederalYear();               // that of the federal income tax tables in force; "" without any

    // Of one row, without regard to "ALL"; it is then the Row in hand.
    bool FindTaxRow(const QString& state, const QString& status, const QString& variable);
    const clsPRTaxRow& Row() const { return row; }

    // Federal values. Without a row rate and cutoff stay as they are.
    bool FICARateAndCutoff(double& rate, Money& cutoff) { return RateAndCutoff("FIC", rate, cutoff); }
    bool EFICARateAndCutoff(double& rate, Money& cutoff) { return RateAndCutoff("EFI", rate, cutoff); }
    bool MedicareRateAndCutoff(double& rate, Money& cutoff) { return RateAndCutoff("MC", rate, cutoff); }
    bool EMedicareRateAndCutoff(double& rate, Money& cutoff) { return RateAndCutoff("EMC", rate, cutoff); }
    bool FUTARateAndCutoff(double& rate, Money& cutoff) { return RateAndCutoff("FUT", rate, cutoff); }
    double FUTAStateCredit() { return Rate({"US", "ALL"}, "FSC"); }
    Money Federal401kCutoff() { return Amount1({"US", "ALL"}, "401"); }
    Money FederalWithholdingAllowance(const QString& status) { return Amount1({"US", status}, "PE"); }
    Money FederalStandardDeduction(const QString& status) { return Amount1({"US", status}, "SD"); }

    // Values of a state
    Money PersonalExemption(const TaxFiler& filer) { return Amount1(filer, "PE"); }
    Money PersonalExemptionCredit(const TaxFiler& filer) { return Amount1(filer, "PEC"); }
    Money AdditionalExemption(const TaxFiler& filer) { return Amount1(filer, "AE"); }
    Money AdditionalExemptionCredit(const TaxFiler& filer) { return Amount1(filer, "AEC"); }
    Money SpecialExemptionCredit(const TaxFiler& filer) { return Amount1(filer, "SEC"); }
    Money LowIncomeCredit(const TaxFiler& filer) { return Amount1(filer, "LIC"); }
    Money StandardDeductionValue(const TaxFiler& filer) { return Amount1(filer, "SD"); }
    double StandardDeductionRate(const TaxFiler& filer) { return Rate(filer, "SD"); }
    Money StandardDeductionMin(const TaxFiler& filer) { return Amount1(filer, "SDM"); }
    Money StandardDeductionMax(const TaxFiler& filer) { return Amount2(filer, "SDM"); }
    double FederalWithholdingDeductionRate(const TaxFiler& filer) { return Rate(filer, "FED"); }
    Money FederalWithholdingDeductionMax(const TaxFiler& filer) { return Amount2(filer, "FEDM"); }
    Money SurplusTaxCutoff(const TaxFiler& filer) { return Amount1(filer, "SUR"); }
    double SurplusTaxRate(const TaxFiler& filer) { return Rate(filer, "SUR"); }
    bool Rounding(const TaxFiler& filer) { return !Amount1(filer, "RND").IsZero(); } // to whole dollars
    Money StandardDeduction(const TaxFiler& filer, Money annualWages);

    TaxBrackets TaxTable(const TaxFiler& filer) { return Brackets(filer, "ST"); }
    TaxBrackets FederalTaxTable(const QString& status) { return Brackets({"US", status}, "ST"); }
    TaxBrackets PersonalTaxCreditRateTable(const TaxFiler& filer) { return Brackets(filer, "TC"); }

    // What is asked of an employee for a state: the codes of the filing statuses offered, and "1", "2" and
    // "3" for personal, additional and special exemptions. False when nothing is.
    bool EmployeeStateEntry(const QString& state, QStringList& statuses, QString& exemptionKinds);

private:
    bool Find(const TaxFiler& filer, const char* variable);
    Money Amount1(const TaxFiler& filer, const char* variable);
    Money Amount2(const TaxFiler& filer, const char* variable);
    double Rate(const TaxFiler& filer, const char* variable);
    bool RateAndCutoff(const char* variable, double& rate, Money& cutoff);
    TaxBrackets Brackets(const TaxFiler& filer, const QString& prefix);

    QDate postDate;
    std::shared_ptr<Database> file;
    clsPRTaxRow row;
};

QString TaxStatusDescription(const QString& code); // of a filing status; "" when unknown

// Makes "PRTax.mdb" in the folder from the lists of rates ("rates-2010.tsv") and of names.
void MakeTaxDatabase(const QString& lists, const QString& folder);
