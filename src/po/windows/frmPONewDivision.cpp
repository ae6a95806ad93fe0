#include "po/windows/frmPONewDivision.h"

#include "po/POMessages.h"
#include "po/clsPOCatalog.h"

frmPONewDivision::frmPONewDivision(const QString& division)
    : Window(QStringLiteral("Purchase Order: Add New Division")) {
    RefusalTitle = POTitle;
    Code.SetText(division.trimmed());
    SetDefault(Button("btnAdd", QStringLiteral("&Add"), [this, division] {
        if (Add(division)) Done();
    }));
    ExitButton("btnCancel", QStringLiteral("&Cancel"));
}

bool frmPONewDivision::Add(const QString& code) {
    if (Name.IsBlank()) return Refuse(QStringLiteral("A Division must have a Name."), Name);
    clsPOCatalogDivisions division;
    if (division.Read("=", code)) return true;
    division.AddNew();
    division.Division = code;
    division.Name = Name.Text().trimmed();
    return division.Save();
}
