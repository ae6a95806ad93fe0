#pragma once

#include "po/VarianceCodes.h"
#include "shared/window/EntryGrid.h"
#include "shared/window/Window.h"

// Asks for the description of a reason or resolution code that is not on file. Run() gives true when there is
// one; the caller adds the code.
class frmPOAddVarcode : public Window {
public:
    frmPOAddVarcode(const QString& caption, const QString& code);
    QString Text() const { return Description.Text().trimmed(); }

private:
    Entry& Code = Body().Display("txtCode", QStringLiteral("Code"));
    Entry& Description = Body().Text("fldDescription", QStringLiteral("Description")).Size(50);
};

// A variance code typed into a grid: one that is not on file is added when the user describes it. False: he
// did not.
bool CheckVarianceCode(GridColumn& column, int type, RemarkCodes& codes);
