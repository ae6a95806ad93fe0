#pragma once

#include "pr/PRFields.h"
#include "pr/clsPRDisciplines.h"
#include "pr/clsPRReviews.h"
#include "pr/clsPRStateExemptions.h"
#include "shared/data/OwnedRows.h"

// A row of "PR Employees". A deleted one takes along what is only kept for him, but leaves his checks.
class clsPREmployee : public Record {
public:
    explicit clsPREmployee(Database& database = CompanyDatabase())
        : Record(database, "PR Employees", "clsPREmployee") {}

    Field<QString> Employee{this, "Employee", 6, Key<6>};
    Field<QString> FirstName{this, "First name", 20};
    Field<QString> LastName{this, "Last name", 30};
    Field<QString> Address1{this, "Address 1", 50};
    Field<QString> Address2{this, "Address 2", 50};
    Field<QString> City{this, "City", 50};
    StateField State{this, "State"};
    Field<QString> Zip{this, "Zip", 10, FormatZipCode};
    Field<QString> SSN{this, "Social Security Number", 11, FormatSSN};
    Field<QString> Phone{this, "Phone", 0, FormatPhone};
    Field<QString> Beeper{this, "Beeper", 0, FormatPhone};
    Field<QString> Cellular{this, "Cellular", 0, FormatPhone};
    Field<QString> Fax{this, "Fax", 0, FormatPhone};
    Field<QString> Email{this, "e-mail", 50};
    Field<QString> URL{this, "URL", 128};
    Field<QString> EmployeeType{this, "Type", 1}; // "H" hourly, "S" salaried, "I" inactive
    Field<bool> VarRate{this, "Variable rate"};   // paid by craft, and on the certified payroll
    Field<Money> PayRate{this, "Pay rate"};       // of an hour, or of a pay period when salaried
    Field<short> PayPeriods{this, "Pay periods"}; // in a year
    Field<short> VacationHoursPerYear{this, "Vacation hours per year"};
    Field<double> VacationHoursRemaining{this, "Vacation hours remaining"};
    Field<short> SickHoursPerYear{this, "Sick hours per year"};
    Field<double> SickHoursRemaining{this, "Sick hours remaining"};
    Field<QDate> EmploymentDate{this, "Employment date"};
    Field<QDate> TerminationDate{this, "Termination date"};
    Field<QDate> NextReview{this, "Next review"};
    Field<bool> Rehire{this, "Rehire"};

    // "S" single, "M" married, "FE" without FICA and Medicare, "TE" without federal withholding
    Field<QString> FederalMaritalStatus{this, "Federal filing status", 0, UpperCase};
    Field<short> FederalExemptions{this, "Federal exemptions"};
    Field<double> Rate401k{this, "401(k) withholding rate", Limits{-999.99, 999.99, 2}};
    Field<Money> Amount401k{this, "401(k) withholding amount"};
    Field<QString> WorkingState{this, "Working state", 2}; // whose taxes apply
    Field<QString> SUTAState{this, "SUTA state"};
    Field<QString> WcState{this, "WC state", 2};
    Field<QString> TaxCity{this, "Local tax city"};
    Field<QString> CityTaxID{this, "Resident local tax code"};
    Field<QString> EmployeeClass{this, "Employee class", 12};
    Field<QString> InsuranceClass{this, "Insurance class", 12};

    // Expense accounts for the employer's taxes on pay without and with a job; 0: those of the payroll run
    Field<int> UndistributedGL{this, "Undistributed GL expense"};
    Field<int> DistributedGL{this, "Distributed GL expense"};

    Field<QString> Sex{this, "Sex", 1};                  // "M" or "F"
    Field<QString> EthnicGroup{this, "Ethnic Group", 1}; // place in EthnicGroups; "" or "-": none
    Field<QString> ContactName{this, "Contact name", 50};
    Field<QString> Relationship{this, "Contract relationship"};
    Field<QString> ContactAddress1{this, "Contact address 1", 50};
    Field<QString> ContactAddress2{this, "Contact address 2", 50};
    Field<QString> ContactCityStZip{this, "Contact City/State/Zip", 50};
    Field<QString> ContactPhone{this, "Contact phone", 0, FormatPhone};
    Field<QString> Children{this, "Children", 50};
    Field<QString> Dependents{this, "Dependents", 50};
    FieldArray<QString> UserDefined{this, NumberedNames("User", 10), 50};
    Field<QString> Memo{this, "Notes"};

    static const QStringList& EthnicGroups();

    // In memory from the first use until another employee is read; a save of the employee stores them.
    OwnedRows<clsPRStateExemptions> StateExemptions{this};
    OwnedRows<clsPRReviews> Reviews{this};
    OwnedRows<clsPRDisciplines> Disciplines{this};

    // What the employee has filed for the working state; blank or 0 without an entry for it.
    QString MaritalStatus();
    int PersonalExemptions();
    int AdditionalExemptions();
    int SpecialExemptions();

    QString FullName(bool lastNameFirst = false) const;
    bool HasLeft(const QDate& before) const; // and was not hired again
    // The employees as "Last, First", in the order of their codes.
    CodeList EmployeeList(bool includeInactive = false);
    struct IssuedCheck {
        int Number = 0;
        QDate Date;
    };
    IssuedCheck LastCheck();
    bool HasCheckToConfirm(); // one that was printed and is not posted yet
    // What his cards without a check hold: "40.00 hours on the time card", "a calculated check of $799.58"
    QStringList UnpaidWork();
    void DeleteUnpaidCards(const QString& employee);

    static bool IsValidSSN(const QString& number);
    // Whether another employee has that number; the name is then his.
    bool DuplicateSSN(const QString& number, const QString& employee, QString& name);

protected:
    void Describe(TableLayout& layout) const override;
    void Loaded() override;
    void Store(Bookmark at) override;
    bool DeleteKeys(const Values& keys) override;

private:
    const clsPRStateExemptions* WorkingStateEntry();
};
