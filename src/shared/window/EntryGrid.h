#pragma once

#include "shared/window/Entry.h"
#include <QTableView>

class EntryGrid;
class QToolButton;
class Record;
class Window;

// A column of a grid. Its texts are those of the row in which the user stands, or of the row that one of the
// grid's functions is about.
class GridColumn : public Typing<GridColumn> {
public:
    QString Text() const;
    void SetText(const QString& text); // of a column with a record's field: stored with the row
    QString OldText() const;           // before the user changed the cell
    bool IsBlank() const { return Text().trimmed().isEmpty(); }
    Money Amount() const { return AtoC(Text()); }
    double Decimal() const { return TextToDouble(Text()); }
    qint64 Number() const { return DigitsToNumber(Text()); }
    QDate Date() const { return ParseDateEntry(Text()); }
    bool IsYes() const { return TextToBoolean(Text()); }
    void SetAmount(Money amount) { SetText(amount.ToText()); }
    void SetDate(const QDate& date) { SetText(DateText(date)); }

    // Converts between a row's record and the cell, as a fraction to "57.00%", instead of showing a field.
    GridColumn& Bind(std::function<QString()> get, std::function<void(const QString&)> set);
    // Shows what follows from the row's other cells, as the name of a code; the cursor passes over it.
    GridColumn& Shows(std::function<QString()> text);
    // The cursor passes over it: always, or while the function says so.
    GridColumn& Skip(std::function<bool()> skip = [] { return true; });
    // Asked when the user begins to change a cell, also one that the cursor passes over; says itself why not.
    GridColumn& MayEdit(std::function<bool()> mayEdit);
    // Fills an empty cell when the cursor reaches it; the check then runs as if the user had typed it.
    GridColumn& Default(std::function<QString()> text);
    // The user cannot change it.
    GridColumn& ReadOnly(bool isReadOnly = true);
    // The user cannot change the cell, but F2, a double click and its "…" do something with the row.
    GridColumn& Button(std::function<void()> action);
    // Where the cursor goes when a code was chosen and not typed, past the cells that it fills.
    GridColumn& ChoiceLeadsTo(const GridColumn& next);
    // Enter and a double click do this in the cell, instead of going on and changing it.
    GridColumn& OnEnter(std::function<void()> action);
    // What the mouse that rests on a cell is told of it.
    GridColumn& Tip(std::function<QString()> text);
    GridColumn& Hidden(bool hidden = true);
    GridColumn& Characters(int width); // other than its kind has them
    GridColumn& Fold();                // its caption takes two lines, and less width
    GridColumn& Stretch(); // takes the width that the others leave; else the first Text column does

    int Index() const { return index; }
    void RulesChanged();

private:
    friend class EntryGrid;
    friend class GridModel;
    GridColumn(EntryGrid* grid, int index, const QString& caption, const FieldBase* field)
        : grid(grid), index(index), caption(caption), field(field ? field->Name() : nullptr) {}

    EntryGrid* grid;
    int index;
    QString caption;
    const char* field; // found by name, as each row may be a record object of its own
    bool right = false, stretch = false, readOnly = false;
    bool IsStored() const { return field || set; }
    int characters = 0;
    std::function<bool()> skip, mayEdit;
    std::function<QString()> defaultText, tip, get, shown;
    std::function<void(const QString&)> set;
    std::function<void()> onEnter;
    const GridColumn* afterChoice = nullptr;
};

// The field that a column shows: that of the record which holds the current row (&Detail.Vendor), or, where each row is
// a record object of its own, that of their class (&clsARLine::Unit).
template <class FieldKind> class ColumnField : public FieldKind {
public:
    using FieldKind::FieldKind;
    ColumnField() = default;
    template <class Kind, class Class>
    requires std::constructible_from<FieldKind, Kind*> ColumnField(Kind Class::*field) {
        std::shared_ptr<Class> made;
        if constexpr (std::default_initializable<Class>)
            made = std::make_shared<Class>();
        else // the base of several record classes
            made = std::make_shared<Class>(CompanyDatabase(), "", "");
        FieldKind::operator=(&(*made.*field));
        sample = made;
    }

private:
    std::shared_ptr<Record> sample; // has the field's name and size
};

// Where a grid's rows come from and go to. An id is never 0.
struct GridRows {
    std::function<QList<qint64>(qint64 after, int count)> Next; // the rows after one, or from the first (0)
    // The rows before one, or up to the last (0), in the same order; empty: the end is reached from the start.
    std::function<QList<qint64>(qint64 before, int count)> Before;
    std::function<Record*(qint64 id)> At;                  // the record object that holds the row
    std::function<Record*()> New;                          // an empty one
    std::function<qint64(Record& record, qint64 id)> Save; // id 0: a new row; gives its id, 0 when refused
    static constexpr qint64 KeyTaken = -1;                 // from Save: another row has the record's key
    std::function<bool(qint64 id)> Remove;
};
// Rows of a table: first() and last() read the first and the last one, belongs() tells whether the one read
// is still of this set. Without belongs() they go on to the table's end; without last() as well, a grid reads
// all rows to reach the last one.
GridRows RecordRows(Record& record, std::function<bool()> first, std::function<bool()> belongs = {},
                    std::function<bool()> last = {});

// An editable table. Typing in a cell replaces its text; Tab, Enter and the arrow keys finish it and go on, a
// refused cell keeps the cursor. Leaving a row checks and stores it. The empty last row takes new ones; Tab
// or Enter at its end, and Down, leave the grid. Esc undoes the cell, then the row. Ctrl+Delete deletes the
// row, Delete the rows selected at the left edge.
//
//     EntryGrid& Details = Body().Grid("lstDetail");
//     GridColumn& Vendor = Details.Code("Vendor", &Detail.Vendor).List(Vendors);
//     GridColumn& Amount = Details.Amount("Amount", &Detail.Amount);
//     …
//     Details.Show(RecordRows(Detail, [&] { return Detail.Read(">=", job); },
//                             [&] { return Detail.Job() == job; }));
//     Details.StoringRow = [&](bool isNew) {
//         if (isNew) Detail.Job = job;
//         return true;
//     };
//
// GridColumn.cpp has the columns, GridRows.cpp how rows are fetched and stored, EntryGrid.cpp the cell that is typed in,
// GridKeys.cpp the ways of the cursor.
class EntryGrid : public QTableView, public InputPart {
public:
    EntryGrid(Window* window, QWidget* parent);
    ~EntryGrid() override;

    GridColumn& Text(const QString& caption, ColumnField<TextField> field = {});
    GridColumn& Code(const QString& caption, ColumnField<TextField> field = {}, int width = 6);
    GridColumn& Amount(const QString& caption, ColumnField<AmountField> field = {}, int decimals = 2);
    GridColumn& Percent(const QString& caption, ColumnField<DecimalField> field = {},
                        double minimum = -999.99, double maximum = 999.99, int decimals = 2);
    GridColumn& Number(const QString& caption, ColumnField<NumberField> field = {});
    GridColumn& Decimal(const QString& caption, ColumnField<DecimalField> field = {}, int decimals = 2);
    GridColumn& Date(const QString& caption, ColumnField<DateField> field = {});
    GridColumn& YesOrNo(const QString& caption, ColumnField<YesNoField> field = {});
    // A posting account, with the list of them.
    GridColumn& Account(const QString& caption, ColumnField<NumberField> field = {});

    // The rows: of records, or texts that only the grid holds. The record holds the row in which the user
    // stands, as it is stored; the columns tell what is typed.
    void Show(GridRows rows);
    void SetRows(const QList<QStringList>& rows);
    QList<QStringList> Rows(); // without the empty last one
    // Stores the row in which the user stands, reads all rows anew and keeps the cursor on its row. False:
    // the row was refused, and nothing has changed.
    bool Reload();
    void Clear();                         // no rows, and none can be typed until the next Show or SetRows
    bool MayAdd = true, MayDelete = true; // set before the rows

    // What happens to a row, in this order. Columns give and take the texts of that row.
    std::function<void()> RowRead; // fill columns that no field fills
    std::function<void()> RowEntered;
    std::function<void()> StartRow;             // the user begins a new one: what it starts with
    enum RowCheck { Store, Refuse, Drop };      // Drop forgets the changes
    std::function<RowCheck()> CheckRow;         // says itself what is wrong, and goes there with GoTo
    std::function<bool(bool isNew)> StoringRow; // the cells are in the record; set its key and what follows
    std::function<void()> RowsChanged;          // after a row was stored, undone or deleted: totals
    std::function<void()> CellsChanged;         // then, and after each accepted cell: totals that include it
    std::function<bool(const QList<int>& rows)> Deleting; // asks; false keeps them. Else AskToDelete does
    bool AskToDelete(const QList<int>& chosen);

    // Where Tab comes to a row on file, for who types the same column in each; a new row begins in front.
    const GridColumn* TypedFirst = nullptr;
    // Tab and Enter leave the empty last row at once, and not at its end. The Right key goes on in it.
    bool EmptyRowEnds = false;

    std::function<void()> DoubleClicked; // instead of changing the cell
    QString KeyTakenText = QStringLiteral("%1 is already on file.");

    bool CommitRow(); // stores the row in which the user stands; false when it was refused
    bool IsPending() const { return pending; }
    // What a total of the stored rows lacks: the row's amount as it is typed less the one that it had.
    Money Unstored(const std::function<Money()>& amount);
    int CurrentRow() const; // -1: none
    int RowCount();         // without the empty last one
    bool IsNewRow() const;
    qint64 CurrentId() const; // 0: none, or a new row
    qint64 IdOf(int row) const { return rows.value(row).Id; }
    void GoTo(const GridColumn& column, int row = -1);
    void GoToNewRow();
    void WithRow(int row, const std::function<void()>& work); // the columns then speak of that row
    QString TextOf(int row, const GridColumn& column) const { return rows[row].Cells.value(column.Index()); }
    GridColumn* FindColumn(const QString& caption) const;

    QWidget* Widget() const override { return const_cast<EntryGrid*>(this); }
    bool Finish() override { return FinishCell(); }
    void Entered() override;
    void FocusHere() override;

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent*) override {} // a click that slips stays in the cell where it began
    void mouseDoubleClickEvent(QMouseEvent* event) override;
    bool focusNextPrevChild(bool next) override;
    void focusInEvent(QFocusEvent* event) override;
    void focusOutEvent(QFocusEvent* event) override;
    void updateEditorGeometries() override;
    void resizeEvent(QResizeEvent* event) override;
    void changeEvent(QEvent* event) override;
    QSize sizeHint() const override;

private:
    friend class GridColumn;
    friend class GridModel;
    friend class Form;
    struct Row {
        qint64 Id = 0;
        QStringList Cells;
    };
    void FitFont();
    int WidthFor(const GridColumn& column) const;
    void Stretch();
    GridColumn& AddColumn(const QString& caption, const FieldBase* field, int characters, bool right);
    QString CellText(int column) const;
    void SetCellText(int column, const QString& text);
    int CurrentColumn() const;
    bool IsEmptyRow(int row) const; // the last one, in which nothing has been typed
    bool HandleKey(QKeyEvent* event);
    void StartEdit(const QKeyEvent* typed, bool replace); // null: without a character
    void EndEdit();
    bool FinishCell();
    void BeginChange();
    void Offer();
    void OfferNow();
    void Choose(const QString& code);
    bool Move(int row, int column = -1, bool exactly = false);
    void Step(int direction);
    void Pass(int direction); // by Tab or Enter
    void Leave(bool forward);
    int Stop(int column, int direction) const; // the next column on which the cursor rests, or -1
    void EnterCell();
    void HoldRecord();
    void UndoRow();
    bool StoreRow();
    void RefuseKey(const Record& record);
    void TellChange();
    void ReadCells(Row& row, Record* record);
    void ShowCells(Row& row); // those that follow from others
    void FetchRows(int count);
    void FetchEarlier(int count);
    void FetchAll();
    void ReadAnew(int count, bool fromEnd);
    void GoToFirstRow();
    void DeleteRows();

    Window* window;
    class GridModel* table;
    std::vector<std::unique_ptr<GridColumn>> columns;
    GridRows source;
    QList<Row> rows;
    bool active = false;     // rows can be typed
    bool hasMore = false;    // not all have been fetched: some follow,
    bool hasEarlier = false; // or some stand before, after a leap to the end
    bool unreadable = false; // the last try to fetch them failed; the next key tries again
    qint64 lastId = 0;       // of rows that only the grid holds

    TypingEdit* editor;
    QToolButton* cellButton; // of the current cell, when it has a list or a window to choose from
    bool editing = false;
    bool clickedInto = false; // the click is still to tell the cell
    bool unchecked = false;   // the cell's text has not passed its check yet
    bool pending = false;     // the row has changes that are not stored
    Row before;               // the row as it was, and the cell
    QString cellBefore;
    QList<bool> changedCells;
    Row* readingRow = nullptr; // of which the columns speak; null: the current one
    int rowsShown = 8;
};
