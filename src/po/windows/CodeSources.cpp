#include "po/clsPOCatalog.h"
#include "po/clsPORemarks.h"
#include "shared/window/Selection.h"

// The divisions of the master catalog, for windows that let a user choose from them.

static const CodeSource divisions(
    Codes::Divisions, [](const CodeContext&) { return clsPOCatalogDivisions().List(); },
    [](const QString& code, const CodeContext&) {
        clsPOCatalogDivisions division;
        return division.Read("=", code) ? division.Name() : QString();
    });

// The codes that purchase orders and their lines carry.

static CodeSource Remarks(Codes kind, int type) {
    return CodeSource(
        kind, [type](const CodeContext&) { return clsPORemarks().List(type); },
        [type](const QString& code, const CodeContext&) {
            clsPORemarks remark;
            return remark.Read("=", type, code) ? remark.Name() : QString();
        });
}
static const CodeSource remarks = Remarks(Codes::Remarks, clsPORemarks::PermanentRemark);
static const CodeSource reasons = Remarks(Codes::Reasons, clsPORemarks::VarianceReason);
static const CodeSource resolutions = Remarks(Codes::Resolutions, clsPORemarks::VarianceResolution);
