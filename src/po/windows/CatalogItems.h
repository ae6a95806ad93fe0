#pragma once

#include "po/clsPOCatalog.h"
#include "shared/window/EntryGrid.h"

// The items of a division of the master catalog, for the grids that edit them in an edit session.
GridRows CatalogItems(clsPOMasterCatalog& item, const QString& division);

// What such grids check and store with each row. A category must be that of any job.
struct CatalogItemColumns {
    GridColumn &Code, &Name, &Price, &Category;
    QString NoCategory = QStringLiteral("Category %1 is not on file.");
};
void EditCatalogItems(EntryGrid& items, clsPOMasterCatalog& item, const CatalogItemColumns& columns,
                      const std::function<QString()>& division,
                      const std::function<void(const QString& problem)>& say);
