#pragma once

#include "shared/window/Window.h"
#include "shell/Companies.h"
#include "shell/clsSecurity.h"

// Creates a company with empty books.
class frmNewCompany : public Window {
public:
    frmNewCompany();
    int CompanyNumber() const { return Created.Number; }

private:
    bool Create();

    NewCompany Created;
    Entry& Number = Body().Number("fldNumber", QStringLiteral("Company num&ber")).Size(3);
    Entry& Name = Body().Text("fldName", QStringLiteral("&Name")).Size(50);
    Entry& Month;
    Entry& Year = Body().Beside().Number("fldYear", {}).Size(4);
    Entry& FiscalYearEnds;
    Entry& Folder = Body().Path("fldFolder", QStringLiteral("&Folder of its data"));
};

class frmDeleteCompany : public Window {
public:
    frmDeleteCompany();

private:
    const QList<CompanyEntry> companies; // as shown: the list may change meanwhile
    Entry& Company;
};
