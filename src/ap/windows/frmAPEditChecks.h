#pragma once

#include "ap/APCheckChanges.h"
#include "shared/window/EntryGrid.h"
#include "shared/window/Window.h"

// Corrects numbers, dates and printed marks of checks and voids checks; OK does all of it at once.
class frmAPEditChecks : public Window {
public:
    frmAPEditChecks();

private:
    void Load();
    bool IsNumberFree();
    bool MayPrintAgain();
    void VoidChecks();
    void ShowRows(const QList<QStringList>& rows, int current);
    void PutBackPicked();
    bool HasDates();
    APCheckChanges Changes();
    void Save();
    QString GiveUpQuestion() override;

    QHash<int, APCheckChanges::Check> listed; // by number, as they are stored
    QList<QStringList> picked;                // rows of the checks to be voided

    EntryGrid& Grid = Body().Grid("Grid1", 14);
    GridColumn& Number = Grid.Number(QStringLiteral("Check")).Size(9);
    GridColumn& Vendor = Grid.Code(QStringLiteral("Vendor")).Skip();
    GridColumn& Name = Grid.Text(QStringLiteral("Name")).Skip();
    GridColumn& Date = Grid.Date(QStringLiteral("Date")).IfBlank(ProcessingDate);
    GridColumn& Amount = Grid.Amount(QStringLiteral("Amount")).Skip();
    GridColumn& Printed = Grid.YesOrNo(QStringLiteral("Printed?"));
    GridColumn& OldNumber = Grid.Number(QStringLiteral("Old Check No")).Hidden();
};
