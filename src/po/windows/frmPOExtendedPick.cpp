#include "po/windows/frmPOExtendedPick.h"

#include <QHeaderView>
#include <QTreeWidget>

frmPOExtendedPick::frmPOExtendedPick()
    : Window(QStringLiteral("AP Vendor List")), vendors(new QTreeWidget(&Body())) {
    Body().Note(
        QStringLiteral("One mouse click to select an item. Hold down either the Shift key or Ctrl key "
                       "and use the mouse click to select a range of items."));
    vendors->setObjectName(QStringLiteral("lstVendors"));
    vendors->setHeaderLabels({QStringLiteral("Vendor"), QStringLiteral("Name")});
    vendors->setRootIsDecorated(false);
    vendors->setUniformRowHeights(true);
    vendors->setAllColumnsShowFocus(true);
    vendors->setSelectionMode(QAbstractItemView::ExtendedSelection);
    vendors->setMinimumSize(fontMetrics().averageCharWidth() * 60, fontMetrics().height() * 18);
    QList<QTreeWidgetItem*> rows;
    for (const CodeAndName& vendor : ListOf(Codes::Vendors, {.Database = 1}))
        rows.append(new QTreeWidgetItem({vendor.Code, vendor.Name}));
    vendors->addTopLevelItems(rows);
    vendors->setCurrentItem(vendors->topLevelItem(0));
    Body().AddGrowing(vendors);
    OKAndCancel([this] {
        for (int row = 0; row < vendors->topLevelItemCount(); ++row)
            if (const QTreeWidgetItem* vendor = vendors->topLevelItem(row); vendor->isSelected())
                Chosen << vendor->text(0);
        return true;
    });
}
