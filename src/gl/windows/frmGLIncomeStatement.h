#pragma once

#include "gl/windows/MonthList.h"
#include "shared/window/ReportWindow.h"

class frmGLIncomeStatement : public ReportWindow {
public:
    frmGLIncomeStatement();

protected:
    void Print(int destination) override;

private:
    enum Periods { ThisMonth, ThisQuarter, ThisYear, Custom };
    int MonthsOf(int period) const;
    void ChoosePeriod(int period);
    void MonthsChosen();

    Form& left = Body().Column();
    Form& right = Body().Beside().Column();
    Entry *period, *type, *variance;
    Entry *showBudgets, *suppressZeros;
    RangeButton* accounts;
    MonthList* months;
    bool choosing = false; // the period chooses the months
};
