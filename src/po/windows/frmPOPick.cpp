#include "po/windows/frmPOPick.h"

#include "po/POMessages.h"
#include "po/clsPOPending.h"
#include <QTreeWidget>

frmPOPick::frmPOPick(const QList<QStringList>& rows)
    : PickList(QStringLiteral("Purchase Orders"),
               {QStringLiteral("PO #"), QStringLiteral("Vendor"), QStringLiteral("PO Description"),
                QStringLiteral("Type"), QStringLiteral("Status")},
               rows) {
    const auto* list = findChild<QTreeWidget*>();
    const QSignalBlocker atOnce(list->model()); // else each change measures all columns anew
    for (int row = 0; row < list->topLevelItemCount(); ++row) {
        QTreeWidgetItem* item = list->topLevelItem(row);
        const QString status = item->text(4);
        if (status == POStatusName(POStatuses::Pending) || status == POStatusName(POStatuses::RevisedPending))
            continue;
        const QColor color =
            status == POStatusName(POStatuses::Complete) ? QColor(255, 208, 208) : QColor(255, 255, 176);
        for (int column = 0; column < item->columnCount(); ++column) {
            item->setBackground(column, color);
            item->setForeground(column, Qt::black);
        }
    }
}

QString frmPOPick::Pick() {
    QList<QStringList> rows;
    {
        clsPOPending order;
        const ReadLock together(order.DataFile());
        for (const clsPOPending& row : Each(order))
            rows.append({row.Number().trimmed(), row.Vendor().trimmed(), row.Description(),
                         POTypeName(row.POType()), POStatusName(row.Status())});
    }
    if (rows.isEmpty()) {
        AppMsgBox(QStringLiteral("The list is empty."), InformationIcon, QStringLiteral("Purchase Orders"));
        return {};
    }
    QString chosen;
    frmPOPick list(rows);
    list.Chosen = [&chosen](const QStringList& row) { chosen = row.first(); };
    list.Run();
    return chosen;
}

frmPOJobcode::frmPOJobcode(const QString& job) : Window(QStringLiteral("Enter job code here")) {
    RefusalTitle = POTitle;
    Code.List(Codes::Jobs).ShowName().SetText(job);
    OKAndCancel([this] {
        if (!Code.IsBlank()) return true;
        return Refuse(QStringLiteral("Must provide job code"), Code);
    });
}

static const CodePicker orders(Codes::PurchaseOrders, CodeContext::PO,
                               [](const CodeContext&) { return frmPOPick::Pick(); });

static const CodePicker categories(Codes::Categories, CodeContext::PO, [](const CodeContext& context) {
    CodeContext chosen = context;
    chosen.Module = CodeContext::AP; // the list itself
    frmPOJobcode prompt(context.Job);
    if (prompt.Run()) chosen.Job = prompt.Job();
    return PickCode(Codes::Categories, chosen);
});
