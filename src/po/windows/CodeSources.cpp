#include "po/clsPOCatalog.h"
#include "shared/window/Selection.h"

// The divisions of the master catalog, for windows that let a user choose from them.

static const CodeSource divisions(
    Codes::Divisions, [](const CodeContext&) { return clsPOCatalogDivisions().List(); },
    [](const QString& code, const CodeContext&) {
        clsPOCatalogDivisions division;
        return division.Read("=", code) ? division.Name() : QString();
    });
