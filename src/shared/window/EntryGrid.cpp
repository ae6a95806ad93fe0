#include "shared/window/EntryGrid.h"

#include "shared/window/Colors.h"
#include "shared/window/GridModel.h"
#include "shared/window/MainWindow.h"
#include "shared/window/PickList.h"
#include "shared/window/Selection.h"
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QStyledItemDelegate>
#include <QTimer>
#include <QToolButton>

// While the focus is elsewhere, the current cell is only tinted: what is typed does not go there.
class GridPainter : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;

protected:
    void initStyleOption(QStyleOptionViewItem* option, const QModelIndex& index) const override {
        QStyledItemDelegate::initStyleOption(option, index);
        if (option->widget->hasFocus()) return;
        option->palette.setColor(QPalette::Highlight, Mixed(option->palette.color(QPalette::Base),
                                                            option->palette.color(QPalette::Highlight), 0.3));
        option->palette.setColor(QPalette::HighlightedText, option->palette.color(QPalette::Text));
    }
};

EntryGrid::EntryGrid(Window* window, QWidget* parent)
    : QTableView(parent), window(window), table(new GridModel(this)), editor(new TypingEdit(viewport())),
      cellButton(new QToolButton(viewport())) {
    setModel(table);
    setItemDelegate(new GridPainter(this));
    setEditTriggers(NoEditTriggers);
    setSelectionMode(ContiguousSelection);
    setTabKeyNavigation(false);
    setAlternatingRowColors(true);
    setWordWrap(false);
    horizontalHeader()->setHighlightSections(false);
    horizontalHeader()->setSectionsClickable(false);
    verticalHeader()->setHighlightSections(false);
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    disconnect(verticalHeader(), &QHeaderView::sectionPressed, this, nullptr);
    connect(verticalHeader(), &QHeaderView::sectionPressed, this, [this](int row) {
        if (this->window->Settle() && FinishCell() && Move(row) && row < rows.size()) selectRow(row);
    });
    disconnect(verticalHeader(), &QHeaderView::sectionEntered, this, nullptr);
    connect(verticalHeader(), &QHeaderView::sectionEntered, this, [this](int row) { // the cursor stays
        if (!selectionModel()->selectedRows().isEmpty())
            selectionModel()->select({table->index(CurrentRow(), 0), table->index(row, 0)},
                                     QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
    });
    editor->setObjectName(QStringLiteral("cell"));
    editor->setFrame(false);
    editor->setFocusPolicy(Qt::ClickFocus);
    editor->hide();
    cellButton->setObjectName(QStringLiteral("btnCell"));
    cellButton->setFocusPolicy(Qt::NoFocus);
    cellButton->setAutoRaise(true);
    cellButton->setToolTip(QStringLiteral("Choose (F2)"));
    cellButton->hide();
    connect(cellButton, &QToolButton::clicked, this, [this] { Offer(); });
    editor->Key = [this](QKeyEvent* event) { return HandleKey(event); };
    editor->Offer = [this] { Offer(); };
    connect(editor, &QLineEdit::textEdited, this, [this] {
        SayErrors(
            [this] {
                BeginChange();
                const GridColumn& column = *columns[size_t(CurrentColumn())];
                if (column.rules.Changed) column.rules.Changed();
            },
            this->window->windowTitle());
    });
    // Later, as the cursor may be on its way.
    connect(
        verticalScrollBar(), &QScrollBar::valueChanged, this,
        [this](int firstShown) {
            if (firstShown < FetchedAtOnce / 10 && !Progress::IsRunning()) FetchEarlier(FetchedAtOnce);
        },
        Qt::QueuedConnection);
    window->AddPart(this);
    FitFont();
}

EntryGrid::~EntryGrid() = default;

void EntryGrid::FitFont() {
    const int height = fontMetrics().height();
    verticalHeader()->setFixedWidth(height);
    verticalHeader()->setDefaultSectionSize(RowHeight(this));
    for (const auto& column : columns) setColumnWidth(column->index, WidthFor(*column));
    Stretch();
    updateGeometry();
}

int EntryGrid::WidthFor(const GridColumn& column) const {
    const QFontMetrics letters = fontMetrics();
    const int button = column.rules.Offers() ? letters.height() : 0;
    return std::max(letters.horizontalAdvance(u'0') * (column.characters + 2) + button,
                    letters.size(0, column.caption).width() + letters.height());
}

// One column takes the room that the others leave, but never less than it needs.
void EntryGrid::Stretch() {
    for (const auto& column : columns)
        if (column->stretch && !isColumnHidden(column->index))
            setColumnWidth(column->index,
                           std::max(WidthFor(*column), viewport()->width() - horizontalHeader()->length() +
                                                           columnWidth(column->index)));
}

void EntryGrid::resizeEvent(QResizeEvent* event) {
    QTableView::resizeEvent(event);
    Stretch();
}

void EntryGrid::changeEvent(QEvent* event) {
    QTableView::changeEvent(event);
    if (event->type() == QEvent::FontChange) FitFont();
}

QSize EntryGrid::sizeHint() const {
    int width =
        verticalHeader()->width() + style()->pixelMetric(QStyle::PM_ScrollBarExtent) + 2 * frameWidth();
    for (const auto& column : columns)
        if (!isColumnHidden(column->index)) width += WidthFor(*column);
    return {width, horizontalHeader()->sizeHint().height() +
                       rowsShown * verticalHeader()->defaultSectionSize() + 2 * frameWidth()};
}

QString EntryGrid::CellText(int column) const {
    if (readingRow) return readingRow->Cells.value(column);
    return CurrentRow() < rows.size() && CurrentRow() >= 0 ? rows[CurrentRow()].Cells.value(column)
                                                           : QString();
}

void EntryGrid::SetCellText(int column, const QString& text) {
    const QString formed = columns[size_t(column)]->rules.Formed(text);
    if (readingRow) {
        readingRow->Cells[column] = formed;
        return;
    }
    if (CurrentRow() < 0 || CellText(column) == formed) return;
    if (columns[size_t(column)]->IsStored() || CurrentRow() >= rows.size()) BeginChange();
    rows[CurrentRow()].Cells[column] = formed;
    if (pending) changedCells[column] = true;
    ShowCells(rows[CurrentRow()]);
    if (editing && column == CurrentColumn()) editor->setText(formed);
    table->Changed(CurrentRow());
}

// The first change: the empty last row becomes a row of its own, and a new empty one stands below it.
void EntryGrid::BeginChange() {
    window->UserChanged();
    if (pending) return;
    const int row = CurrentRow();
    pending = true;
    changedCells = QList<bool>(qsizetype(columns.size()), false);
    if (row < rows.size()) {
        before = rows[row];
        return;
    }
    before = {};
    const QStringList empty(qsizetype(columns.size()), QString());
    table->Insert(row + 1, row + 1, [&] { rows.append({0, empty}); });
    if (StartRow) StartRow();
}

void EntryGrid::StartEdit(const QKeyEvent* typed, bool replace) {
    const int column = CurrentColumn();
    if (!active || column < 0 || (IsEmptyRow(CurrentRow()) && !MayAdd)) return;
    const GridColumn& cell = *columns[size_t(column)];
    if ((cell.mayEdit && !cell.mayEdit()) || (cell.skip && cell.skip())) return;
    const QString accepted = typed ? cell.rules.Accepted(*typed) : QString();
    if (cell.readOnly || (typed && accepted.isEmpty())) {
        QApplication::beep();
        return;
    }
    if (!unchecked) cellBefore = CellText(column); // Esc never brings back what a check refused
    editing = true;
    editor->setMaxLength(cell.rules.Size > 0 ? cell.rules.Longest() : 32767);
    editor->Use(&cell.rules);
    editor->setAlignment((cell.right ? Qt::AlignRight : Qt::AlignLeft) | Qt::AlignVCenter);
    editor->setText(replace ? accepted : CellText(column));
    updateEditorGeometries();
    editor->show();
    editor->setFocus(Qt::OtherFocusReason);
    editor->ClickSelects = !replace;
    if (replace) {
        editor->end(false); // the next key goes on, whatever was selected in a cell before
        BeginChange();
        editor->Complete();
        if (cell.rules.Changed) cell.rules.Changed();
    } else {
        editor->selectAll();
    }
}

void EntryGrid::EndEdit() {
    if (!editing) return;
    editing = false;
    const bool hadFocus =
        editor->window()->focusWidget() == editor; // even behind a window that a check opened
    if (hadFocus) setFocus(Qt::OtherFocusReason);
    editor->hide();
    updateEditorGeometries();
}

bool EntryGrid::FinishCell() {
    const int column = CurrentColumn();
    if (column < 0 || (!editing && !unchecked)) return true;
    const GridColumn& cell = *columns[size_t(column)];
    if (editing) {
        if (const QString problem = cell.rules.Problem(editor->text()); !problem.isEmpty()) {
            window->Message(problem);
            FocusHere();
            editor->selectAll();
            return false;
        }
        const bool isBlank = editor->text().trimmed().isEmpty();
        const QString text =
            cell.rules.Formed(isBlank && cell.rules.IfBlank ? cell.rules.IfBlank() : editor->text());
        const bool changed =
            pending && (text != cellBefore || text != CellText(column) || editor->isModified());
        if (!changed) {
            EndEdit();
            return true;
        }
        rows[CurrentRow()].Cells[column] = text;
        changedCells[column] = true;
        ShowCells(rows[CurrentRow()]);
        table->Changed(CurrentRow());
    }
    unchecked = false;
    const QString former = cellBefore; // the check may show the row anew
    const qint64 last = lastId;
    if (cell.rules.Check && !cell.rules.Check()) {
        if (lastId != last || rows.isEmpty()) return false; // the check has given other rows
        unchecked = true;
        if (!editing) StartEdit({}, false);
        editor->setText(CellText(column));
        editor->setModified(true);
        FocusHere();
        editor->selectAll();
        return false;
    }
    if (cell.rules.Corrected && lastId == last && CurrentColumn() == column && CellText(column) != former)
        cell.rules.Corrected(former);
    EndEdit();
    if (CellsChanged) CellsChanged();
    return true;
}

void EntryGrid::EnterCell() {
    const int column = CurrentColumn();
    if (column < 0 || !active || !window->isVisible()) return;
    const GridColumn& cell = *columns[size_t(column)];
    if (hasFocus() || isAncestorOf(QApplication::focusWidget())) ShowHint(cell.rules.Describe());
    if (cell.skip && cell.skip()) return;
    if (cell.rules.Entering) cell.rules.Entering();
    cellBefore = CellText(column);
    // An untouched last row stays empty.
    const auto& fill = cell.defaultText ? cell.defaultText : cell.rules.IfBlank;
    if (!fill || !cellBefore.isEmpty() || IsEmptyRow(CurrentRow())) return;
    const QString text = fill();
    if (text.isEmpty()) return;
    SetCellText(column, text);
    unchecked = true;
    updateEditorGeometries(); // the button gives way to the text
}

void EntryGrid::Entered() {
    if (clickedInto) return; // the click is about to choose another cell
    if (CurrentRow() < 0)
        Move(0);
    else if (!editing)
        EnterCell();
}

void EntryGrid::FocusHere() {
    window->TurnTo(this);
    if (editing)
        editor->setFocus(Qt::OtherFocusReason);
    else
        setFocus(Qt::OtherFocusReason);
}

void EntryGrid::updateEditorGeometries() {
    QTableView::updateEditorGeometries();
    const QRect cell = visualRect(currentIndex());
    if (editing) editor->setGeometry(cell);
    const GridColumn* column = CurrentColumn() >= 0 ? columns[size_t(CurrentColumn())].get() : nullptr;
    const bool offers =
        active && !editing && column && column->rules.Offers() && !(column->skip && column->skip());
    cellButton->setVisible(offers);
    if (!offers) return;
    cellButton->setIcon(
        OfferIcon(column->rules, palette().color(hasFocus() ? QPalette::HighlightedText : QPalette::Text)));
    // Beside the text, on the side where it ends.
    const int aligned = table->data(currentIndex(), Qt::TextAlignmentRole).toInt();
    const int left = aligned & Qt::AlignRight ? cell.left() : cell.right() - cell.height() + 2;
    cellButton->setGeometry(left, cell.top(), cell.height() - 1, cell.height() - 1);
}

void EntryGrid::focusInEvent(QFocusEvent* event) {
    clickedInto = event->reason() == Qt::MouseFocusReason;
    if (clickedInto) // unless it was beside them
        QTimer::singleShot(0, this, [this] {
            if (std::exchange(clickedInto, false) && window->current == this)
                window->Act([this] { Entered(); });
        });
    QTableView::focusInEvent(event);
    updateEditorGeometries();
}

void EntryGrid::focusOutEvent(QFocusEvent* event) {
    QTableView::focusOutEvent(event);
    updateEditorGeometries();
}

void EntryGrid::Offer() {
    SayErrors([this] { OfferNow(); }, window->windowTitle());
}

void EntryGrid::OfferNow() {
    const int column = CurrentColumn();
    const GridColumn& cell = *columns[size_t(column)];
    if (!cell.rules.Offers() || (cell.mayEdit && !cell.mayEdit()) || (cell.skip && cell.skip())) return;
    const QString current = editing ? editor->text() : CellText(column);
    const QRect place = visualRect(currentIndex());
    if (cell.rules.Calendar)
        return DropDownCalendar(viewport(), place, ParseDateEntry(current),
                                [this](const QDate& date) { Choose(DateText(date)); });
    if (cell.rules.List && !cell.rules.Pick) {
        const CodeList list = cell.rules.List();
        if (list.isEmpty()) {
            window->Message(cell.rules.EmptyList);
            return;
        }
        return DropDownList(viewport(), place, list, current, [this](const QString& code) { Choose(code); });
    }
    const QScopedValueRollback begin(PickList::Replaced, current);
    const auto pick = cell.rules.Pick; // it may set another one for the row
    const QString code = pick();
    if (!code.isEmpty()) Choose(code);
}

// As if it had been typed, and on to the next cell. What stood there already changes nothing, but what a window gives
// may bring more than the cell shows, as an item its price.
void EntryGrid::Choose(const QString& code) {
    FocusHere();
    const GridColumn& column = *columns[size_t(CurrentColumn())];
    if (editing || column.rules.Pick || column.rules.Formed(code) != CellText(column.index)) {
        if (!editing) StartEdit({}, false);
        if (!editing) return;
        editor->setText(code);
        editor->setModified(true);
        BeginChange();
    }
    if (column.afterChoice)
        Move(CurrentRow(), column.afterChoice->Index());
    else
        Step(1);
}
