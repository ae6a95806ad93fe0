#pragma once

#include "gl/windows/MonthList.h"
#include "shared/window/ReportWindow.h"

class frmGLBalanceSheet : public ReportWindow {
public:
    frmGLBalanceSheet();

protected:
    void Print(int destination) override;

private:
    MonthList* months;
    Entry *type, *suppressZeros;
    RangeButton *accounts, *companies;
};
