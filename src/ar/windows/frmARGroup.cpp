#include "ar/windows/frmARGroup.h"

#include <QItemSelectionModel>

frmARGroup::frmARGroup() : Window(QStringLiteral("Invoice Group")) {
    Groups.CheckRow = [this] { return Check(); };
    Groups.Deleting = [this](const QList<int>& rows) {
        Delete(rows);
        return false;
    };
    Button("btnDelete", QStringLiteral("&Delete"), [this] {
        QList<int> rows;
        for (const QModelIndex& row : Groups.selectionModel()->selectedRows()) rows << row.row();
        if (rows.isEmpty() && Groups.CurrentRow() >= 0) rows << Groups.CurrentRow();
        Delete(rows);
    });
    SetDefault(ExitButton("btnOK", QStringLiteral("OK"), [this] {
        if (Groups.CommitRow()) Close();
    }));
    Groups.Show(RecordRows(Group, [this] { return Group.MoveFirst(); }));
}

// A name that is blank or there already changes nothing.
EntryGrid::RowCheck frmARGroup::Check() {
    clsARGroup other;
    const bool isTaken =
        !Name.IsBlank() && other.Read("=", Name.Text()) && other.BookMark() != Groups.CurrentId();
    return Name.IsBlank() || isTaken ? EntryGrid::Drop : EntryGrid::Store;
}

void frmARGroup::Delete(const QList<int>& rows) {
    QStringList names;
    for (int row : rows)
        if (row < Groups.RowCount()) names << Groups.TextOf(row, Name);
    for (const QString& name : names) {
        const bool isUsed = clsARRecurringInvoice().ReadBy("ByGroup", "=", name);
        if (isUsed && Message(QStringLiteral("If you delete group %1, all of the recurring invoices for this "
                                             "group will be deleted. Do you wish to continue?")
                                  .arg(name),
                              OKCancel | InformationIcon | SecondButtonDefault) != AnswerOK)
            continue;
        clsARGroup().Delete(name);
    }
    Groups.Reload();
}
