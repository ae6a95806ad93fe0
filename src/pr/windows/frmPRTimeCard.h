#pragma once

#include "pr/clsPREmployee.h"
#include "pr/clsPRTimeCardHeader.h"
#include "pr/windows/TimeCardLines.h"
#include "shared/window/EntryWindow.h"

// The hours of one employee after another for the coming payroll.
class frmPRTimeCard : public EntryWindow {
public:
    frmPRTimeCard();

protected:
    bool OpenEntry() override;
    bool SaveEntry() override;
    bool DeleteEntry() override;
    void ClearEntry() override;

private:
    bool CheckEmployee();
    void ShowPayroll(); // to which the card belongs already
    void SetUpLines();

    clsPREmployee Person;
    clsPRTimeCardHeader Card;

    Entry& Employee = Body().Code("fldEmployee", "Employee");
    Entry& Weeks = Body().Number("fldWeeks", "Weeks worked in this pay period", &Card.WeeksWorked);
    QLabel* Payroll = Body().Note({}, "txtPayroll");
    EntryGrid& Lines = Body().Grid("gridPR", 12);
    GridColumn& Job = Lines.Code("Job", &clsPRTimeCardDetail::Job);
    GridColumn& Category = Lines.Code("Category", &clsPRTimeCardDetail::Category);
    GridColumn& Account = Lines.Account("Account", &clsPRTimeCardDetail::Account);
    GridColumn& Description = Lines.Text("Description");
    GridColumn& Regular = Lines.Decimal("Regular", &clsPRTimeCardDetail::RegularHours);
    GridColumn& Overtime = Lines.Decimal("Overtime", &clsPRTimeCardDetail::OvertimeHours);
    GridColumn& Premium = Lines.Decimal("Premium", &clsPRTimeCardDetail::PremiumHours);
    GridColumn& Craft = Lines.Code("Craft", &clsPRTimeCardDetail::Craft, 4);
    GridColumn& Day = Lines.Number("Day", &clsPRTimeCardDetail::Day);
    TimeCardLines Hours{
        *this,
        Body(),
        Lines,
        Person,
        {Job,
         Category,
         Account,
         Description,
         Craft,
         Day,
         {{"fldRegularTotal", &Regular}, {"fldOvertimeTotal", &Overtime}, {"fldPremiumTotal", &Premium}}},
        QStringLiteral("Please enter regular, overtime, or premium hours.")};
};
