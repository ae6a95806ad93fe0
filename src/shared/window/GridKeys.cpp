#include "shared/window/GridModel.h"

#include <QClipboard>

int EntryGrid::CurrentColumn() const {
    return currentIndex().column();
}

bool EntryGrid::IsEmptyRow(int row) const {
    return row >= rows.size();
}

int EntryGrid::Stop(int column, int direction) const {
    for (int at = column + direction; at >= 0 && at < int(columns.size()); at += direction) {
        const GridColumn& candidate = *columns[size_t(at)];
        if (!isColumnHidden(at) && !(candidate.skip && candidate.skip())) return at;
    }
    return -1;
}

// To the first column from this one on that takes the cursor, else the last one before it; -1: the row's first. Exactly:
// also to a cell that the keyboard passes over.
bool EntryGrid::Move(int row, int column, bool exactly) {
    if (!FinishCell()) return false;
    if (row < 0 || row >= table->rowCount()) return false;
    const int from = CurrentRow();
    if (from >= 0 && row != from) {
        const qint64 target = row < rows.size() ? rows[row].Id : 0;
        if (!CommitRow()) return false;
        if (target == 0)
            row = table->rowCount() - 1;
        else
            for (int at = 0; at < rows.size(); ++at)
                if (rows[at].Id == target) row = at;
    }
    // Whether columns are skipped depends on the row, so the row comes first.
    clearSelection();
    setCurrentIndex(table->index(row, column < 0 ? 0 : column));
    if (row != from) HoldRecord();
    if (row != from && RowEntered) RowEntered();
    int stop = exactly      ? column
               : column < 0 ? (TypedFirst && !IsEmptyRow(row) ? TypedFirst->Index() : Stop(-1, 1))
                            : Stop(column - 1, 1);
    if (stop < 0) stop = Stop(column, -1);
    if (stop < 0) return true;
    if (stop != CurrentColumn()) setCurrentIndex(table->index(row, stop));
    updateEditorGeometries();
    EnterCell();
    if (CurrentRow() < FetchedAtOnce / 2) FetchEarlier(FetchedAtOnce);
    return true;
}

void EntryGrid::Step(int direction) {
    if (!FinishCell()) return;
    if (!table->rowCount()) return Leave(direction > 0);
    const int row = CurrentRow(), next = CurrentColumn() < 0 ? Stop(-1, 1) : Stop(CurrentColumn(), direction);
    if (next >= 0) {
        Move(row, next);
    } else if (direction > 0) {
        if (IsEmptyRow(row)) return Leave(true);
        const bool isNew = IsNewRow();
        if (!CommitRow()) return;
        if (isNew)
            GoToNewRow();
        else if (CurrentRow() + 1 < table->rowCount())
            Move(CurrentRow() + 1);
        else
            Leave(true);
    } else {
        if (row <= 0) return Leave(false);
        Move(row - 1, int(columns.size()) - 1);
    }
}

void EntryGrid::Pass(int direction) {
    const ReadLock together(CompanyDatabase()); // for the check of this cell and the proposal in the next
    if (EmptyRowEnds && direction > 0 && IsEmptyRow(CurrentRow())) return Leave(true);
    Step(direction);
}

void EntryGrid::Leave(bool forward) {
    if (CommitRow()) window->focusNextPrevChild(forward);
}

void EntryGrid::GoTo(const GridColumn& column, int row) {
    if (row < 0) row = CurrentRow();
    if (row == CurrentRow())
        setCurrentIndex(
            table->index(row, column.Index())); // a row check may send the user to a cell of its row
    else
        Move(row, column.Index());
    setFocus(Qt::OtherFocusReason);
}

void EntryGrid::GoToNewRow() {
    if (!CommitRow()) return;
    if (hasMore && source.Before)
        ReadAnew(FetchedAtOnce, true);
    else
        FetchRows(std::numeric_limits<int>::max());
    Move(table->rowCount() - 1);
}

void EntryGrid::GoToFirstRow() {
    if (!CommitRow()) return;
    if (hasEarlier) ReadAnew(FetchedAtOnce, false);
    Move(0);
}

bool EntryGrid::focusNextPrevChild(bool next) {
    Pass(next ? 1 : -1);
    return true;
}

bool EntryGrid::HandleKey(QKeyEvent* event) {
    unreadable = false;
    const int row = CurrentRow(), column = CurrentColumn();
    const bool control = event->modifiers().testFlag(Qt::ControlModifier);
    if (event->modifiers().testFlag(Qt::AltModifier)) return false;
    switch (event->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (!editing && column >= 0 && columns[size_t(column)]->onEnter) {
            columns[size_t(column)]->onEnter();
            return true;
        }
        [[fallthrough]];
    case Qt::Key_Tab:
        if (control) return false;
        Pass(event->modifiers().testFlag(Qt::ShiftModifier) ? -1 : 1);
        return true;
    case Qt::Key_Backtab:
        Step(-1);
        return true;
    case Qt::Key_Left:
    case Qt::Key_Right:
        if (editing) return false;
        Step(event->key() == Qt::Key_Right ? 1 : -1);
        return true;
    case Qt::Key_Up:
        if (row <= 0)
            Leave(false);
        else
            Move(row - 1, column);
        return true;
    case Qt::Key_Down:
        if (!IsEmptyRow(row) && row + 1 < table->rowCount())
            Move(row + 1, IsEmptyRow(row + 1) ? -1 : column); // a new row begins in front
        else
            Leave(true);
        return true;
    case Qt::Key_PageUp:
    case Qt::Key_PageDown: {
        if (control) return false;
        const int page = std::max(1, viewport()->height() / verticalHeader()->defaultSectionSize() - 1);
        const int target = row + (event->key() == Qt::Key_PageUp ? -page : page);
        Move(std::clamp(target, 0, table->rowCount() - 1), column);
        return true;
    }
    case Qt::Key_Home:
    case Qt::Key_End:
        if (editing && !control) return false;
        if (control && event->key() == Qt::Key_End)
            GoToNewRow();
        else if (control)
            GoToFirstRow();
        else
            Move(row, event->key() == Qt::Key_Home ? Stop(-1, 1) : Stop(int(columns.size()), -1));
        return true;
    case Qt::Key_Escape:
        if (editing && pending && CellText(column) != cellBefore) {
            rows[row].Cells[column] = cellBefore;
            ShowCells(rows[row]);
            table->Changed(row);
            if (CellsChanged) CellsChanged();
        }
        if (editing) {
            unchecked = false;
            EndEdit();
            if (pending && before.Id == 0 && rows[row].Cells.join(QString()).isEmpty()) UndoRow();
            return true;
        }
        if (!pending) return false;
        UndoRow();
        return true;
    case Qt::Key_Delete:
        if (control || (!editing && !selectionModel()->selectedRows().isEmpty())) {
            DeleteRows();
            return true;
        }
        [[fallthrough]];
    case Qt::Key_Backspace:
        if (editing) return false;
        StartEdit({}, true);
        return true;
    default:
        return false;
    }
}

void EntryGrid::keyPressEvent(QKeyEvent* event) {
    if (!window->Settle() || HandleKey(event)) return;
    const bool alt = event->modifiers().testFlag(Qt::AltModifier);
    const int column = CurrentColumn();
    if (event->key() == Qt::Key_F2 || (alt && event->key() == Qt::Key_Down)) {
        if (column >= 0 && columns[size_t(column)]->rules.Offers())
            Offer();
        else
            StartEdit({}, false);
        return;
    }
    const QString text = event->text();
    if (!text.isEmpty() && text[0].isPrint() && !alt && !event->modifiers().testFlag(Qt::ControlModifier))
        return StartEdit(event, true);
    if (event->matches(QKeySequence::Paste)) {
        StartEdit({}, false);
        if (editing) editor->Paste(QGuiApplication::clipboard()->text());
        return;
    }
    if (event->matches(QKeySequence::Copy)) return QGuiApplication::clipboard()->setText(CellText(column));
    event->ignore();
}

void EntryGrid::mousePressEvent(QMouseEvent* event) {
    const QModelIndex index = indexAt(event->pos());
    if (!window->Settle() || !index.isValid() || event->button() != Qt::LeftButton) return;
    clickedInto = false;
    const ReadLock together(CompanyDatabase());
    if (!FinishCell()) return;
    // What the cells in between propose comes into a new row as it does on the way by keyboard, but no amounts.
    const bool isTyped = pending && before.Id == 0 && index.row() == CurrentRow();
    for (int passed = Stop(CurrentColumn(), 1); isTyped && passed >= 0 && passed < index.column();
         passed = Stop(passed, 1)) {
        const GridColumn& cell = *columns[size_t(passed)];
        if (cell.defaultText && !cell.rules.Amount && !Move(index.row(), passed)) return;
    }
    Move(index.row(), index.column(), true);
}

void EntryGrid::mouseDoubleClickEvent(QMouseEvent* event) {
    const QModelIndex index = indexAt(event->pos());
    // The click before has moved the cursor to the row, though past cells that it skips.
    if (DoubleClicked && index.isValid() && index.row() == CurrentRow() && CurrentId())
        return DoubleClicked();
    if (!index.isValid() || index != currentIndex()) return;
    const GridColumn& column = *columns[size_t(index.column())];
    if (column.onEnter)
        column.onEnter();
    else if (column.rules.Pick)
        Offer();
    else
        StartEdit({}, false);
}
