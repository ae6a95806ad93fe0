#include "po/windows/CatalogItems.h"

#include "jc/clsJCCategory.h"
#include "po/Catalog.h"
#include "shared/window/Selection.h"

GridRows CatalogItems(clsPOMasterCatalog& item, const QString& division) {
    return RecordRows(
        item, [&item, division] { return item.Read(">=", division, QString()); },
        [&item, division] { return item.Division() == division; },
        [&item, division] { return item.Read("<=", division); });
}

void EditCatalogItems(EntryGrid& items, clsPOMasterCatalog& item, const CatalogItemColumns& columns,
                      const std::function<QString()>& division,
                      const std::function<void(const QString&)>& say) {
    columns.Category.List(Codes::Categories)
        .Check([&category = columns.Category, problem = columns.NoCategory, say] {
            if (category.IsBlank() || clsJCCategory().IsInAnyJob(category.Text())) return true;
            say(problem.arg(category.Text().trimmed()));
            return false;
        });
    items.CheckRow = [&items, &item, columns, division, say] {
        if (columns.Code.IsBlank()) {
            if (items.IsNewRow() && columns.Name.IsBlank() && columns.Price.Amount().IsZero())
                return EntryGrid::Drop;
            say(QStringLiteral("Please enter an item code."));
        } else {
            clsPOMasterCatalog other(item.DataFile());
            if (!other.Read("=", division(), columns.Code.Text()) || other.BookMark() == items.CurrentId())
                return EntryGrid::Store;
            say(QStringLiteral("Item %1 is already in this division.").arg(columns.Code.Text().trimmed()));
        }
        items.GoTo(columns.Code);
        return EntryGrid::Refuse;
    };
    items.StoringRow = [&item, division](bool) {
        item.Division = division();
        Stamp(item);
        return true;
    };
}
