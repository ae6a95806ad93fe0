#pragma once

#include "shared/window/ReportWindow.h"

class frmAPCheckRegister : public ReportWindow {
public:
    frmAPCheckRegister();

protected:
    void Print(int destination) override;

private:
    CodeList Checks(); // with payee, amount and date
    bool InOrder(Entry& from, Entry& to, bool isInOrder, const QString& question);

    CodeList checks;
    Entry& First = Body().Number("dcAP0", QStringLiteral("Starting check number")).Size(9);
    Entry& Last = Body().Number("dcAP1", QStringLiteral("Ending check number")).Size(9);
    Entry& From = Body().Date("dcDate0", QStringLiteral("Starting print date")).IfBlank(ProcessingDate);
    Entry& To = Body().Date("dcDate1", QStringLiteral("Ending print date")).IfBlank(ProcessingDate);
    Entry& Detail = Body().CheckBox("chkDetail", QStringLiteral("Show invoice detail"));
    Entry& Cleared = Body().CheckBox("chkCleared", QStringLiteral("Show cleared status"));
};
