#pragma once

#include "pr/clsPREmployee.h"
#include "pr/clsPRTax.h"
#include "pr/windows/frmPRDeduction.h"
#include "shared/window/EntryWindow.h"
#include "shared/window/FormParts.h"

// Employees, one at a time, with what they have filed for each state, their pay items in the order of
// calculation, warnings and reviews. What no field shows stays as it is.
class frmPREmployee : public EntryWindow, public DeductionListener {
public:
    frmPREmployee();

    void RefreshDeductions() override;

private:
    bool OpenEntry() override;
    bool MayBegin() override;
    bool SaveEntry() override;
    bool DeleteEntry() override;
    void ClearEntry() override;
    void EnableEntry(bool isOpen) override;

    void MakePersonal();
    void MakeFamily();
    void MakeTaxes();
    void MakeStates();
    void MakeRates();
    void MakePerformance();
    void MakeUserFields(Form& page, int first, int last);
    Entry& MakeState(Entry& field, Field<QString>& state);
    Entry& MakeAccount(Form& form, const char* name, const char* label, Field<int>& account);

    struct StateRules {
        CodeList Statuses;
        QString ExemptionKinds; // "1" personal, "2" added, "3" special
        bool Asks = false;      // anything at all
        bool AsksStatus = false;
    };
    const StateRules& RulesOf(const QString& state);
    EntryGrid::RowCheck CheckState();
    bool IsStateFiled(); // or leads to what is missing
    bool IsValid();
    void RefuseCheckToConfirm();

    clsPREmployee Employee;
    clsPRTax Taxes;
    QHash<QString, StateRules> rules;

    Entry& Code = Body().Code("fldEmployee", "Employee number", &Employee.Employee);
    Entry& FullName = Body().Beside().Display("lblName", {});

    Form& Personal = Body().Page("Personal");
    Entry& FirstName = Personal.Text("fldFirstName", "First name", &Employee.FirstName);
    Entry& LastName = Personal.Text("fldLastName", "Last name", &Employee.LastName);

    Form& Family = Body().Page("Family");

    Form& TaxPage = Body().Page("Taxes");
    Entry *SSN, *Rate401k, *Amount401k, *TaxState, *FederalStatus, *Type;
    EntryGrid* States;
    GridColumn *State, *Status, *Personal1, *Added, *Special;

    Form& Rates = Body().Page("Rate/Historical");
    Entry *PayRate, *PayPeriods, *LastCheck, *LastCheckDate;

    Form& Items = Body().Page("Added Pay/Deduct.");
    QStringList assigned; // when the entry was opened
    CodeList PayItems();  // on file, with what counts towards his cutoffs
    TwoLists Deductions{Items, "Not assigned", "Assigned, in the order of calculation", true};

    Form& Notes = Body().Page("Notes");

    Form& Performance = Body().Page("Performance");
    EntryGrid *Warnings, *Reviews;
};
