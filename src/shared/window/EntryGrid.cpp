#include "shared/window/EntryGrid.h"

#include "shared/data/Record.h"
#include "shared/window/Colors.h"
#include "shared/window/MainWindow.h"
#include "shared/window/PickList.h"
#include "shared/window/Selection.h"
#include <QClipboard>
#include <QScopedValueRollback>
#include <QScrollBar>
#include <QStyledItemDelegate>
#include <QTableView>
#include <QTimer>
#include <QToolButton>

namespace {
constexpr int FetchedAtOnce = 100;
}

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

// Columns

QString GridColumn::Text() const {
    return grid->CellText(index);
}

void GridColumn::SetText(const QString& text) {
    grid->SetCellText(index, text);
}

QString GridColumn::OldText() const {
    return grid->CurrentColumn() == index ? grid->cellBefore : grid->before.Cells.value(index);
}

GridColumn& GridColumn::Bind(std::function<QString()> getter, std::function<void(const QString&)> setter) {
    get = std::move(getter);
    set = std::move(setter);
    return *this;
}

GridColumn& GridColumn::ReadOnly(bool isReadOnly) {
    readOnly = isReadOnly;
    return *this;
}

GridColumn& GridColumn::Button(std::function<void()> action) {
    return ReadOnly().Pick([action = std::move(action)] {
        action();
        return QString();
    });
}

GridColumn& GridColumn::ChoiceLeadsTo(const GridColumn& next) {
    afterChoice = &next;
    return *this;
}

GridColumn& GridColumn::OnEnter(std::function<void()> action) {
    onEnter = std::move(action);
    return *this;
}

GridColumn& GridColumn::Tip(std::function<QString()> text) {
    tip = std::move(text);
    return *this;
}

GridColumn& GridColumn::Shows(std::function<QString()> text) {
    shown = std::move(text);
    return ReadOnly().Skip();
}

GridColumn& GridColumn::Skip(std::function<bool()> when) {
    skip = std::move(when);
    return *this;
}

GridColumn& GridColumn::MayEdit(std::function<bool()> may) {
    mayEdit = std::move(may);
    return *this;
}

GridColumn& GridColumn::Default(std::function<QString()> text) {
    defaultText = std::move(text);
    return *this;
}

GridColumn& GridColumn::Hidden(bool hidden) {
    grid->setColumnHidden(index, hidden);
    grid->Stretch();
    return *this;
}

GridColumn& GridColumn::Characters(int width) {
    characters = width;
    grid->FitFont();
    return *this;
}

GridColumn& GridColumn::Fold() {
    const qsizetype blank = caption.indexOf(u' ', caption.size() / 2 - 2);
    if (blank > 0) caption[blank] = u'\n';
    return *this;
}

GridColumn& GridColumn::Stretch() {
    for (const auto& column : grid->columns) column->stretch = false;
    stretch = true;
    return *this;
}

void GridColumn::RulesChanged() {
    grid->FitFont();
}

// Making it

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

GridColumn& EntryGrid::AddColumn(const QString& caption, const FieldBase* field, int characters, bool right) {
    const int index = int(columns.size());
    table->Reset([&] {
        columns.push_back(std::unique_ptr<GridColumn>(new GridColumn(this, index, caption, field)));
        columns.back()->right = right;
        columns.back()->characters = characters;
    });
    FitFont();
    return *columns.back();
}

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

GridColumn& EntryGrid::Text(const QString& caption, TextField field) {
    const int size = field ? field->Size() : 0;
    GridColumn& column = AddColumn(caption, field, size ? std::min(size, 30) : 24, false);
    column.stretch =
        std::none_of(columns.begin(), columns.end(), [](const auto& other) { return other->stretch; });
    return size ? column.Size(size) : column;
}

GridColumn& EntryGrid::Code(const QString& caption, TextField field, int width) {
    if (field && field->Size()) width = field->Size();
    return AddColumn(caption, field, width, false)
        .Keys(KeyFilter::UpperCode)
        .Size(width)
        .As([width](const QString& text) { return FormatKey(text, width); });
}

GridColumn& EntryGrid::Amount(const QString& caption, AmountField field, int decimals) {
    GridColumn& column = AddColumn(caption, field, 13, true);
    column.rules.Amount = true;
    return column.Keys(KeyFilter::Number).As([decimals](const QString& text) {
        return text.trimmed().isEmpty() ? QString()
                                        : AtoC(text, decimals).ToText(QStringLiteral("$"), decimals);
    });
}

GridColumn& EntryGrid::Percent(const QString& caption, DecimalField field, double minimum, double maximum,
                               int decimals) {
    return AddColumn(caption, field, 8, true).Keys(KeyFilter::Percentage).As([=](const QString& text) {
        return PercentageText(AsciiToPercentage(text, maximum, minimum, decimals), decimals);
    });
}

GridColumn& EntryGrid::Number(const QString& caption, NumberField field) {
    GridColumn& column = AddColumn(caption, field, 7, false);
    FieldBase* const held = field;
    column.rules.Count = dynamic_cast<Field<short>*>(held); // accounts, checks and the like are int
    return column.Keys(KeyFilter::Digits);
}

GridColumn& EntryGrid::Decimal(const QString& caption, DecimalField field, int decimals) {
    return AddColumn(caption, field, 6 + decimals, true)
        .Keys(KeyFilter::Number)
        .As([decimals](const QString& text) {
            return text.trimmed().isEmpty() ? QString() : DecimalText(TextToDouble(text), decimals);
        });
}

GridColumn& EntryGrid::Date(const QString& caption, DateField field) {
    GridColumn& column = AddColumn(caption, field, 10, false);
    column.rules.Calendar = true;
    return column.Keys(KeyFilter::Date).As([](const QString& text) {
        return DateText(ParseDateEntry(text));
    });
}

GridColumn& EntryGrid::Account(const QString& caption, NumberField field) {
    return Number(caption, field)
        .Size(5)
        .As([](const QString& text) { return DigitsToNumber(text) ? text : QString(); })
        .List(Codes::Accounts);
}

GridColumn& EntryGrid::YesOrNo(const QString& caption, YesNoField field) {
    return AddColumn(caption, field, 4, false).Keys(KeyFilter::YesNo).As([](const QString& text) {
        if (text.isEmpty()) return text;
        return TextToBoolean(text) ? QStringLiteral("Yes") : QStringLiteral("No");
    });
}

GridColumn* EntryGrid::FindColumn(const QString& caption) const {
    for (const auto& column : columns)
        if (QString(column->caption).replace(u'\n', u' ') == caption) return column.get();
    return nullptr;
}

QSize EntryGrid::sizeHint() const {
    int width =
        verticalHeader()->width() + style()->pixelMetric(QStyle::PM_ScrollBarExtent) + 2 * frameWidth();
    for (const auto& column : columns)
        if (!isColumnHidden(column->index)) width += WidthFor(*column);
    return {width, horizontalHeader()->sizeHint().height() +
                       rowsShown * verticalHeader()->defaultSectionSize() + 2 * frameWidth()};
}

// Rows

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
        return saved.Save(id) ? saved.BookMark() : 0;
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

// Changing a row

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
    editor->setText(replace ? accepted : cellBefore);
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
        const bool changed = pending && (text != cellBefore || editor->isModified());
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

// Moving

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

// Keys and mouse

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
