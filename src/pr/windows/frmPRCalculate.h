#pragma once

#include "pr/PayPeriods.h"
#include "pr/clsPRHistory.h"
#include "pr/windows/PayrollProcess.h"
#include "shared/window/ReportWindow.h"

// Calculates the checks of a payroll run and shows them.
class frmPRCalculate : public Window, public PayrollProcess {
public:
    frmPRCalculate();

private:
    bool ValidateCalculation();
    void Calculate();
    void ShowCalculated();
    void ShowWaiting();
    void ShowTaxYear();
    void ShowPaid();
    void FollowPeriod();
    bool KeepsPeriod();
    bool IsPaid(const PayPeriod& period);
    void DateMoved(const QDate& former) override;
    PayPeriod Shown() const { return {Start.Date(), End.Date()}; }
    // No is the default. Cancel leads back to the dates.
    int Ask(const QString& heading, const QStringList& names, const QString& question);

    clsPRHistory PRHistory;
    Entry& PostDate = Body().Date("ddDate0", "Posting &date", &PRHistory.PostDate);
    Entry& TaxYear = Body().Beside().Display("txtTaxYear", "Federal tax tables of");
    QLabel* OldTaxes = Body().Note({}, "txtOldTaxes");
    Entry& Start = Body().Date("ddDate1", "&Period starting date", &PRHistory.PayrollPeriodStartDate);
    Entry& End = Body().Date("ddDate2", "Period e&nding date", &PRHistory.PayrollPeriodEndDate);
    Entry& Cash = Body().Account("dcPR", "Payroll &cash account", &PRHistory.PayrollCashAccount);
    Form& Include = Body().Frame("Include");
    Entry& Hourly = Include.CheckBox("chkHourly", "&Hourly", &PRHistory.IncludeHourly);
    Entry& Salaried = Include.Beside().CheckBox("chkSalaried", "&Salaried", &PRHistory.IncludeSalaried);
    RangeButton& Employees = Body().Range("btnEmployees", "All &Employees", Codes::Employees);
    QLabel *paid, *passedOver, *leftOut, *waiting;
    struct {
        QDate Date;
        PayPeriod Period;
    } calculated;            // the checks that wait, until others are chosen
    ProposedPeriod proposed; // for those who are chosen
};
