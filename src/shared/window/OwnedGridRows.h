#pragma once

#include "shared/data/OwnedRows.h"
#include "shared/window/EntryGrid.h"

// The rows that a record owns in memory, as a grid edits them; they are stored with their record:
//
//     GridColumn& Pay = Reviews.Amount("Pay", &clsPRReviews::Pay);
//     …
//     Reviews.Show(OwnedGridRows(Employee.Reviews));
template <class RecordClass> GridRows OwnedGridRows(OwnedRows<RecordClass>& owned) {
    const auto id = [](const RecordClass& row) { return qint64(reinterpret_cast<qintptr>(&row)); };
    const auto place = [&owned, id](qint64 wanted) {
        return std::find_if(owned().begin(), owned().end(),
                            [&](const RecordClass& row) { return id(row) == wanted; });
    };
    const auto added = std::make_shared<std::unique_ptr<RecordClass>>(); // until it is stored
    GridRows rows;
    rows.Next = [&owned, id, place](qint64 after, int count) {
        QList<qint64> ids;
        auto row = owned().begin();
        if (after && (row = place(after)) != owned().end()) ++row; // none follow one that has gone
        for (; row != owned().end() && ids.size() < count; ++row) ids.append(id(*row));
        return ids;
    };
    rows.At = [&owned, place](qint64 wanted) -> Record* {
        const auto row = place(wanted);
        return row != owned().end() ? &*row : nullptr;
    };
    rows.New = [added] {
        *added = std::make_unique<RecordClass>();
        return added->get();
    };
    rows.Save = [&owned, id](Record& saved, qint64 stored) {
        if (stored) return stored;
        RecordClass& row = owned.Add();
        row.Assign(saved);
        return id(row);
    };
    rows.Remove = [&owned, place](qint64 wanted) {
        const auto row = place(wanted);
        if (row != owned().end()) owned().erase(row);
        return true;
    };
    return rows;
}
