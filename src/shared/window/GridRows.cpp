#include "shared/window/GridModel.h"

#include "shared/data/Record.h"
#include <QScopedValueRollback>
#include <QScrollBar>

// Whether the key that the record has now is that of a row other than its own.
static bool IsOfAnotherRow(const Record& record, qint64 id) {
    if (!record.IsOnFile()) return false;
    if (id == 0) return true;
    const Values stored = record.StoredKey();
    const QList<QByteArray>& names = record.Layout().Indexes[0].Columns;
    for (int i = 0; i < names.size(); ++i) // an index knows no case
        if (record.FindField(names[i].constData())
                ->Get()
                .ToText()
                .compare(stored[i].ToText(), Qt::CaseInsensitive) != 0)
            return true;
    return false;
}

GridRows RecordRows(Record& record, std::function<bool()> first, std::function<bool()> belongs,
                    std::function<bool()> last) {
    if (!belongs) {
        belongs = [] { return true; };
        if (!last) last = [&record] { return record.MoveLast(); };
    }
    GridRows rows;
    rows.Next = [&record, first, belongs](qint64 after, int count) {
        QList<qint64> ids;
        for (bool found = after ? record.GoTo(after) && record.MoveNext() : first(); found && belongs();
             found = record.MoveNext()) {
            ids.append(record.BookMark());
            if (ids.size() == count) break;
        }
        return ids;
    };
    if (last)
        rows.Before = [&record, last, belongs](qint64 before, int count) {
            QList<qint64> ids;
            for (bool found = before ? record.GoTo(before) && record.MovePrevious() : last();
                 found && belongs(); found = record.MovePrevious()) {
                ids.prepend(record.BookMark());
                if (ids.size() == count) break;
            }
            return ids;
        };
    rows.At = [&record](qint64 id) { return record.GoTo(id) ? &record : nullptr; };
    rows.New = [&record] {
        record.AddNew();
        return &record;
    };
    rows.Save = [](Record& saved, qint64 id) -> qint64 {
        if (IsOfAnotherRow(saved, id)) return GridRows::KeyTaken;
        return saved.SaveMoved(id) ? saved.BookMark() : 0;
    };
    rows.Remove = [&record](qint64 id) { return record.GoTo(id) && record.Delete(); };
    return rows;
}

void EntryGrid::Show(GridRows newRows) {
    EndEdit();
    table->Reset([&] {
        source = std::move(newRows);
        rows.clear();
        active = true;
        pending = unchecked = hasEarlier = false;
        hasMore = true;
    });
    FetchRows(FetchedAtOnce);
    Move(0);
}

void EntryGrid::SetRows(const QList<QStringList>& texts) {
    EndEdit();
    table->Reset([&] {
        source = {};
        rows.clear();
        for (const QStringList& cells : texts) {
            rows.append({++lastId, cells});
            while (rows.last().Cells.size() < qsizetype(columns.size())) rows.last().Cells.append(QString());
        }
        active = true;
        hasMore = hasEarlier = pending = unchecked = false;
    });
    for (int row = 0; row < rows.size(); ++row) {
        ShowCells(rows[row]);
        if (RowRead) WithRow(row, RowRead);
    }
    Move(0);
}

QList<QStringList> EntryGrid::Rows() {
    FetchAll();
    QList<QStringList> texts;
    for (const Row& row : rows) texts.append(row.Cells);
    return texts;
}

void EntryGrid::Clear() {
    EndEdit();
    table->Reset([&] {
        source = {};
        rows.clear();
        active = hasMore = hasEarlier = pending = unchecked = false;
    });
}

bool EntryGrid::Reload() {
    if (!CommitRow()) return false;
    if (!source.Next) return true;
    int row = CurrentRow();
    const int column = CurrentColumn();
    const qint64 id = CurrentId();
    ReadAnew(std::max(FetchedAtOnce, int(rows.size()) + 1), hasEarlier);
    for (int at = 0; id && at < rows.size(); ++at)
        if (rows[at].Id == id) row = at;
    if (row >= 0) Move(std::min(row, table->rowCount() - 1), column);
    return true;
}

void EntryGrid::ReadAnew(int count, bool fromEnd) {
    table->Reset([&] {
        rows.clear();
        hasMore = !fromEnd;
        hasEarlier = fromEnd;
    });
    fromEnd ? FetchEarlier(count) : FetchRows(count);
}

void EntryGrid::FetchEarlier(int count) {
    if (!hasEarlier) return;
    const ReadLock together(CompanyDatabase());
    const QList<qint64> ids = source.Before(rows.isEmpty() ? 0 : rows.first().Id, count);
    hasEarlier = ids.size() == count;
    if (ids.isEmpty()) return;
    QList<Row> fetched;
    for (qint64 id : ids) {
        fetched.append(Row{id, QStringList()});
        ReadCells(fetched.last(), source.At(id));
    }
    const int shownFrom = verticalScrollBar()->value(), added = int(fetched.size());
    table->Insert(0, added - 1, [&] { rows = fetched + rows; });
    updateGeometries();
    verticalScrollBar()->setValue(shownFrom + added);
    HoldRecord();
}

void EntryGrid::FetchAll() {
    FetchRows(std::numeric_limits<int>::max());
    FetchEarlier(std::numeric_limits<int>::max());
}

void EntryGrid::FetchRows(int count) {
    if (!source.Next || !hasMore) return;
    const ReadLock together(CompanyDatabase()); // the columns look up names there
    const QList<qint64> ids = source.Next(rows.isEmpty() ? 0 : rows.last().Id, count);
    QList<Row> fetched;
    for (qint64 id : ids) {
        fetched.append(Row{id, QStringList()});
        ReadCells(fetched.last(), source.At(id));
    }
    const bool last = ids.size() < count;
    const int first = int(rows.size()), more = int(fetched.size()) + (last && MayAdd);
    if (more == 0) {
        hasMore = false;
        return;
    }
    table->Insert(first, first + more - 1, [&] {
        rows.append(fetched);
        hasMore = !last;
    });
    HoldRecord();
}

void EntryGrid::HoldRecord() {
    if (source.At && CurrentId()) source.At(CurrentId());
}

void EntryGrid::ReadCells(Row& row, Record* record) {
    QStringList cells;
    for (const auto& column : columns) {
        const FieldBase* field = record && column->field ? record->FindField(column->field) : nullptr;
        cells.append(field                   ? column->rules.Formed(field->Text())
                     : record && column->get ? column->rules.Formed(column->get())
                                             : row.Cells.value(column->index));
    }
    row.Cells = cells;
    ShowCells(row);
    if (!RowRead) return;
    const QScopedValueRollback only(readingRow, &row);
    RowRead();
}

void EntryGrid::ShowCells(Row& row) {
    const QScopedValueRollback only(readingRow, &row);
    for (const auto& column : columns)
        if (column->shown) row.Cells[column->index] = column->rules.Formed(column->shown());
}

int EntryGrid::CurrentRow() const {
    return currentIndex().row();
}

int EntryGrid::RowCount() {
    FetchAll();
    return int(rows.size()) - (pending && before.Id == 0 && !rows.isEmpty());
}

bool EntryGrid::IsNewRow() const {
    return CurrentRow() >= 0 && CurrentId() == 0;
}

qint64 EntryGrid::CurrentId() const {
    const int row = CurrentRow();
    return row >= 0 && row < rows.size() ? rows[row].Id : 0;
}

void EntryGrid::WithRow(int row, const std::function<void()>& about) {
    const QScopedValueRollback only(readingRow, &rows[row]);
    about();
    ShowCells(rows[row]);
    table->Changed(row);
}

Money EntryGrid::Unstored(const std::function<Money()>& amount) {
    if (!pending) return {};
    const Money typed = amount();
    if (before.Id == 0) return typed;
    const QScopedValueRollback only(readingRow, &before);
    return typed - amount();
}

void EntryGrid::TellChange() {
    if (RowsChanged) RowsChanged();
    if (CellsChanged) CellsChanged();
}

void EntryGrid::UndoRow() {
    EndEdit();
    unchecked = false;
    if (!pending) return;
    pending = false;
    const int row = CurrentRow();
    if (before.Id == 0) {
        table->Remove(row, [&] { rows.removeAt(row); });
        const int next = std::min(row, table->rowCount() - 1);
        setCurrentIndex(table->index(next, 0)); // which columns are skipped depends on the row
        setCurrentIndex(table->index(next, std::max(0, Stop(-1, 1))));
    } else {
        rows[row] = before;
        table->Changed(row);
    }
    TellChange();
}

bool EntryGrid::CommitRow() {
    if (!FinishCell()) return false;
    if (!pending) return true;
    switch (CheckRow ? CheckRow() : Store) {
    case Drop:
        UndoRow();
        return true;
    case Store:
        if (StoreRow()) return true;
        break;
    case Refuse:
        break;
    }
    setFocus(Qt::OtherFocusReason);
    return false;
}

bool EntryGrid::StoreRow() {
    const int at = CurrentRow();
    const bool isNew = rows[at].Id == 0;
    if (source.At) {
        Record* record = isNew ? source.New() : source.At(rows[at].Id);
        if (!record)
            return window->Refuse(QStringLiteral(
                "This row has been deleted by another user.  Press Esc to discard your changes to it."));
        for (const auto& column : columns) {
            if (!changedCells[column->index]) continue;
            const QString& text = rows[at].Cells[column->index];
            if (column->set)
                column->set(text);
            else if (column->field)
                record->FindField(column->field)->SetText(text);
        }
        if (StoringRow && !StoringRow(isNew)) return false;
        const qint64 id = source.Save(*record, rows[at].Id);
        if (id == GridRows::KeyTaken) RefuseKey(*record);
        if (id <= 0) return false;
        rows[at].Id = id;
        ReadCells(rows[at], record);
    } else {
        if (StoringRow && !StoringRow(isNew)) return false;
        if (isNew) rows[at].Id = ++lastId;
    }
    pending = false;
    table->Changed(at);
    if (source.Next && source.Next(at > 0 ? rows[at - 1].Id : 0, 1).value(0) != rows[at].Id)
        Reload(); // it stands elsewhere in the order
    HoldRecord();
    TellChange();
    return true;
}

// Leads to the last column of the key, whichever of them was changed.
void EntryGrid::RefuseKey(const Record& record) {
    const GridColumn* last = nullptr;
    QStringList key;
    for (const QByteArray& name : record.Layout().Indexes[0].Columns)
        for (const auto& column : columns)
            if (column->field == name) {
                last = column.get();
                key << column->Text().trimmed();
            }
    window->Refuse(KeyTakenText.contains(u"%1") ? KeyTakenText.arg(key.join(QStringLiteral(" / ")))
                                                : KeyTakenText,
                   ExclamationIcon);
    if (last) GoTo(*last);
}

void EntryGrid::DeleteRows() {
    if (!MayDelete || !active) return;
    const bool wasStored = !pending || before.Id != 0;
    UndoRow();
    if (!wasStored) return;
    QList<int> chosen;
    for (const QModelIndex& index : selectionModel()->selectedRows())
        if (index.row() < rows.size()) chosen.append(index.row());
    if (chosen.isEmpty() && CurrentRow() >= 0 && CurrentRow() < rows.size()) chosen = {CurrentRow()};
    if (chosen.isEmpty()) return;
    std::sort(chosen.begin(), chosen.end());
    if (!(Deleting ? Deleting(chosen) : AskToDelete(chosen))) return;
    for (qsizetype i = chosen.size() - 1; i >= 0; --i) {
        const int row = chosen[i];
        if (source.Remove && !source.Remove(rows[row].Id)) break;
        table->Remove(row, [&] { rows.removeAt(row); });
    }
    clearSelection();
    if (table->rowCount() > 0) Move(std::min(chosen.first(), table->rowCount() - 1));
    window->UserChanged();
    TellChange();
}

bool EntryGrid::AskToDelete(const QList<int>& chosen) {
    return window->Message(chosen.size() == 1 ? QStringLiteral("Delete this row?")
                                              : QStringLiteral("Delete the selected rows?"),
                           YesNo | QuestionIcon) == AnswerYes;
}
