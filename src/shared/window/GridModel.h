#pragma once

#include "shared/window/EntryGrid.h"
#include "shared/window/MainWindow.h"
#include <QScopedValueRollback>

constexpr int FetchedAtOnce = 100;

// A grid's rows and columns as Qt's table shows them. For the grid's own files alone.
class GridModel : public QAbstractTableModel {
public:
    explicit GridModel(EntryGrid* grid) : QAbstractTableModel(grid), grid(grid) {}

    int rowCount(const QModelIndex& parent = {}) const override {
        if (parent.isValid()) return 0;
        return int(grid->rows.size()) + (grid->active && grid->MayAdd && !grid->hasMore);
    }
    int columnCount(const QModelIndex& parent = {}) const override {
        return parent.isValid() ? 0 : int(grid->columns.size());
    }
    QVariant data(const QModelIndex& index, int role) const override {
        const GridColumn& column = *grid->columns[size_t(index.column())];
        if (role == Qt::TextAlignmentRole) {
            // Codes that are numbers begin with blanks, so that they sort as numbers.
            const bool isNumber = grid->rows.value(index.row()).Cells.value(index.column()).startsWith(u' ');
            return int(Qt::AlignVCenter | (column.right || isNumber ? Qt::AlignRight : Qt::AlignLeft));
        }
        if (role == Qt::DisplayRole && index.row() < grid->rows.size())
            return grid->rows[index.row()].Cells.value(index.column());
        if (role == Qt::ToolTipRole && column.tip && index.row() < grid->rows.size()) {
            const QScopedValueRollback only(grid->readingRow, &grid->rows[index.row()]);
            return column.tip();
        }
        return {};
    }
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override {
        if (orientation == Qt::Vertical) return role == Qt::DisplayRole ? QVariant(QString()) : QVariant();
        const GridColumn& column = *grid->columns[size_t(section)];
        if (role == Qt::DisplayRole)
            return column.right
                       ? QString(column.caption).replace(u'\n', QStringLiteral("\u00a0\n")) + QChar::Nbsp
                       : column.caption;
        if (role == Qt::TextAlignmentRole)
            return int(Qt::AlignVCenter | (column.right ? Qt::AlignRight : Qt::AlignLeft));
        return {};
    }
    bool canFetchMore(const QModelIndex& parent) const override {
        return !parent.isValid() && grid->hasMore && !grid->unreadable && !Progress::IsRunning();
    }
    void fetchMore(const QModelIndex&) override {
        grid->unreadable =
            !SayErrors([this] { grid->FetchRows(FetchedAtOnce); }, grid->window->windowTitle());
    }

    void Changed(int row) { Q_EMIT dataChanged(index(row, 0), index(row, columnCount() - 1)); }
    void Insert(int first, int last, const std::function<void()>& change) {
        beginInsertRows({}, first, last);
        change();
        endInsertRows();
    }
    void Remove(int row, const std::function<void()>& change) {
        beginRemoveRows({}, row, row);
        change();
        endRemoveRows();
    }
    void Reset(const std::function<void()>& change) {
        beginResetModel();
        change();
        endResetModel();
    }

private:
    EntryGrid* grid;
};
