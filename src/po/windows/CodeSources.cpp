#include "po/clsPOCatalog.h"
#include "po/clsPOPending.h"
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

// For the choices of a report or process: the orders that wait for their issue (1), those issued (2), or all.
static const CodeSource orders(Codes::PurchaseOrders, [](const CodeContext& context) {
    CodeList found;
    for (const Values& row : CompanyDatabase().Query(
             QStringLiteral(R"(SELECT Number, Description FROM "PO Pending" WHERE CASE ? WHEN 1 THEN %1 )"
                            R"(WHEN 2 THEN %2 ELSE 1 END ORDER BY Number)")
                 .arg(clsPOPending::Waiting, clsPOPending::Issued),
             {context.WhatPO}))
        found.append({row[0].ToText(), row[1].ToText()});
    return found;
});

// The codes and names that a query gives.
static CodeList Listed(const char* sql) {
    CodeList found;
    for (const Values& row : CompanyDatabase().Query(QString::fromLatin1(sql)))
        found.append({row[0].ToText(), row[1].ToText()});
    return found;
}

// In purchasing reports only the vendors that have orders are listed.
static const CodeSource vendors(Codes::Vendors, CodeContext::PO, [](const CodeContext&) {
    return Listed(
        R"(SELECT p.Vendor, coalesce(v.Name, '') FROM (SELECT DISTINCT Vendor FROM "PO Pending") AS p )"
        R"(LEFT JOIN "AP Vendors" AS v ON v.Vendor = p.Vendor ORDER BY p.Vendor)");
});

// In purchasing reports only the jobs that have orders are listed.
static const CodeSource jobs(Codes::Jobs, CodeContext::PO, [](const CodeContext&) {
    return Listed(R"(SELECT p.Job, coalesce(j.Name, '') FROM (SELECT DISTINCT Job FROM "PO Pending") AS p )"
                  R"(LEFT JOIN "JC Jobs" AS j ON j.Job = p.Job ORDER BY p.Job)");
});

static const CodeSource buyers(Codes::Buyers, [](const CodeContext&) {
    return Listed(R"(SELECT trim(Buyer) AS Name, '' FROM "PO Pending" )"
                  R"(WHERE Name <> '' GROUP BY Name COLLATE NOCASE ORDER BY Name COLLATE NOCASE)");
});
static const CodeSource userTags(Codes::UserTags, [](const CodeContext&) {
    return Listed(R"(SELECT trim("User Tag") AS Tag, '' FROM "PO Master Catalog" )"
                  R"(WHERE Tag <> '' GROUP BY Tag COLLATE NOCASE ORDER BY Tag COLLATE NOCASE)");
});
// The items of all divisions; one that several have counts once.
static const CodeSource items(Codes::Items, [](const CodeContext&) {
    return Listed(R"(SELECT "Item Code", min(Name) FROM "PO Master Catalog" GROUP BY "Item Code" )"
                  R"(ORDER BY "Item Code")");
});
