#include "bank/windows/frmBankReconciliation.h"

#include "bank/windows/frmBankPosting.h"
#include "bank/windows/frmBankPrep.h"
#include "shared/window/MainWindow.h"
#include <QAbstractTableModel>
#include <QHeaderView>
#include <QMouseEvent>
#include <QPushButton>
#include <QScrollBar>
#include <QTabWidget>
#include <QTreeView>

namespace {

enum Columns { Number, Date, Amount, Mark, Source, Name, ColumnCount };
enum Views { All, Cleared, NotCleared };

// The items of one list that the view lets through.
class ItemModel : public QAbstractTableModel {
public:
    ItemModel(const BankReconciliation& statement, int list, QObject* parent)
        : QAbstractTableModel(parent), statement(statement), list(list) {}

    void Show(int view, bool withPrevious) {
        beginResetModel();
        rows.clear();
        for (int i = 0; i < int(statement.List(list).size()); ++i) {
            const BankItem& item = statement.List(list)[size_t(i)];
            if (!withPrevious && !item.IsEntry && (item.IsOlder || item.Stored != BankMark::None)) continue;
            if (view == Cleared && item.Mark != BankMark::Cleared) continue;
            if (view == NotCleared && item.Mark != BankMark::None) continue;
            rows.append(i);
        }
        endResetModel();
    }
    int ItemAt(int row) const { return rows[row]; }
    void MarksChanged() {
        if (!rows.isEmpty()) Q_EMIT dataChanged(index(0, Mark), index(int(rows.size()) - 1, Mark));
    }

    int rowCount(const QModelIndex& parent = {}) const override {
        return parent.isValid() ? 0 : int(rows.size());
    }
    int columnCount(const QModelIndex& parent = {}) const override {
        return parent.isValid() ? 0 : int(ColumnCount);
    }
    QVariant data(const QModelIndex& index, int role) const override {
        if (role == Qt::TextAlignmentRole) return Alignment(index.column());
        if (role != Qt::DisplayRole) return {};
        const BankItem& item = statement.List(list)[size_t(ItemAt(index.row()))];
        switch (index.column()) {
        case Number:
            return list == BankReconciliation::Journal ? item.Source : QString::number(item.Key);
        case Date:
            return DateText(item.Date);
        case Amount:
            return item.Amount.ToText();
        case Mark:
            return item.Mark == BankMark::Cleared    ? QStringLiteral("●")
                   : item.Mark == BankMark::Excluded ? QStringLiteral("⊗")
                                                     : QString();
        case Source:
            return item.Source;
        default:
            return item.Name;
        }
    }
    QVariant headerData(int column, Qt::Orientation orientation, int role) const override {
        static const char* const names[][ColumnCount] = {
            {"Check", "Date", "Amount", "CLR", "Src", "Pay to"},
            {"Receipt", "Date", "Amount", "CLR", "Src", "Received from"},
            {"Reference", "Date", "Amount", "CLR", "Src", "Description"}};
        if (orientation != Qt::Horizontal) return {};
        if (role == Qt::TextAlignmentRole) return Alignment(column);
        return role == Qt::DisplayRole ? QString::fromLatin1(names[list][column]) : QVariant();
    }

private:
    static QVariant Alignment(int column) {
        return int(Qt::AlignVCenter | (column == Amount ? Qt::AlignRight
                                       : column == Mark ? Qt::AlignHCenter
                                                        : Qt::AlignLeft));
    }
    const BankReconciliation& statement;
    int list;
    QList<int> rows;
};

} // namespace

// Space, a double click or a click in its column turns a row's mark. Rows are selected with the mouse, or
// with Shift and the arrow keys, for the buttons that mark many.
class BankItemList : public QTreeView {
public:
    BankItemList(const BankReconciliation& statement, int list, QWidget* parent)
        : QTreeView(parent), Items(new ItemModel(statement, list, this)) {
        setModel(Items);
        setSelectionMode(ExtendedSelection);
        setRootIsDecorated(false);
        setUniformRowHeights(true);
        setAllColumnsShowFocus(true);
        setAlternatingRowColors(true);
        const QString about[] = {
            QStringLiteral(
                "Leave the statement open if a check is missing, and enter it in \"Quick Checks\", a "
                "paycheck in \"Handwritten Check\".  %1  A paycheck that replaces a lost one isn't "
                "entered: mark the lost one."),
            QStringLiteral(
                "Leave the statement open if a deposit is missing, and enter it in \"Receipts\".  %1"),
            QStringLiteral("Click again (⊗) if the entry doesn't pass through the bank.  It won't be listed "
                           "next time.")};
        QString tip =
            QStringLiteral("Click in the column CLR, or press the space bar, to mark what the bank's "
                           "statement shows.  ") +
            QString(about[list]).replace(QStringLiteral("%1"), QLatin1String(frmBankPosting::ListAgain));
        setToolTip(tip.replace(QStringLiteral(".  "), QStringLiteral(".\n")));
        FitFont();
    }

    ItemModel* Items;
    std::function<void(int row)> Toggled;
    std::function<void()> SelectionMoved;

    void Show(int view, bool withPrevious) {
        const int before = currentIndex().row(), place = verticalScrollBar()->value();
        Items->Show(view, withPrevious);
        setEnabled(Items->rowCount() > 0);
        setCurrentIndex(Items->index(std::clamp(before, 0, std::max(Items->rowCount() - 1, 0)), 0));
        verticalScrollBar()->setValue(place);
    }
    void ChooseLast() {
        const QModelIndex last = Items->index(Items->rowCount() - 1, 0);
        setCurrentIndex(last);
        selectionModel()->select(last, QItemSelectionModel::ClearAndSelect | QItemSelectionModel::Rows);
        setFocus();
    }
    QList<int> SelectedRows() const {
        QList<int> rows;
        for (const QModelIndex& index : selectionModel()->selectedRows()) rows << index.row();
        return rows;
    }

protected:
    void mousePressEvent(QMouseEvent* event) override {
        const QModelIndex index = indexAt(event->pos());
        marks = event->button() == Qt::LeftButton && index.column() == Mark;
        if (!marks) return QTreeView::mousePressEvent(event);
        setCurrentIndex(index.siblingAtColumn(0));
        Toggled(index.row());
    }
    void mouseMoveEvent(QMouseEvent* event) override {
        if (!marks) QTreeView::mouseMoveEvent(event); // a click that slips selects no rows
    }
    void mouseDoubleClickEvent(QMouseEvent* event) override {
        const QModelIndex index = indexAt(event->pos());
        if (index.isValid() && !marks && event->button() == Qt::LeftButton) Toggled(index.row());
    }
    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() != Qt::Key_Space) return QTreeView::keyPressEvent(event);
        if (currentIndex().isValid()) Toggled(currentIndex().row());
    }
    QItemSelectionModel::SelectionFlags selectionCommand(const QModelIndex& index,
                                                         const QEvent* event) const override {
        const bool isMouse = event && event->type() != QEvent::KeyPress;
        const auto modifiers = event && event->isInputEvent()
                                   ? static_cast<const QInputEvent*>(event)->modifiers()
                                   : Qt::NoModifier;
        if (!isMouse && !(event && modifiers & Qt::ShiftModifier)) return QItemSelectionModel::NoUpdate;
        if (event->type() == QEvent::MouseButtonPress && modifiers == Qt::NoModifier &&
            selectionModel()->isSelected(index) && selectionModel()->selectedRows().size() == 1)
            return QItemSelectionModel::Clear; // a second click takes the selection back
        return QTreeView::selectionCommand(index, event);
    }
    void changeEvent(QEvent* event) override {
        QTreeView::changeEvent(event);
        if (event->type() == QEvent::FontChange) FitFont();
    }
    void selectionChanged(const QItemSelection& selected, const QItemSelection& deselected) override {
        QTreeView::selectionChanged(selected, deselected);
        if (SelectionMoved) SelectionMoved();
    }

private:
    bool marks = false; // the button is held down in the column CLR
    void FitFont() {
        const int character = fontMetrics().averageCharWidth();
        const int widths[] = {17, 13, 16, 7, 6, 40};
        for (int column = 0; column < ColumnCount; ++column)
            setColumnWidth(column, widths[column] * character);
        setMinimumSize(character * 100, fontMetrics().height() * 22);
    }
};

frmBankReconciliation::frmBankReconciliation(std::unique_ptr<BankReconciliation> gathered)
    : Window(QStringLiteral("Bank Reconciliation")),
      Statement(std::move(gathered)), lists{AddList(BankReconciliation::Checks, QStringLiteral("Checks")),
                                            AddList(BankReconciliation::Deposits, QStringLiteral("Deposits")),
                                            AddList(BankReconciliation::Journal,
                                                    QStringLiteral("General Journal"))} {
    View.SetIndex(All);
    View.Changed([this] { ShowLists(); });
    Previous.Hint("Also show items cleared before, and all older journal postings").Changed([this] {
        ShowPrevious();
    });
    btnClear = Button("btnClear", QStringLiteral("&Clear All"), [this] { MarkRows(true); });
    btnUnclear = Button("btnUnclear", QStringLiteral("&Unclear All"), [this] { MarkRows(false); });
    btnAdd = Button("btnAdd", QStringLiteral("&Add"), [this] { AddPosting(); });
    SetFirst(Button("btnOK", QStringLiteral("OK"), [this] { Finish(); }));
    ExitButton("btnCancel", QStringLiteral("Cancel"));
    connect(Body().Tabs(), &QTabWidget::currentChanged, this, [this] { ShowCaptions(); });
    ShowStatement();
    ShowCaptions();
    lists[BankReconciliation::Checks]->setFocus();
}

void frmBankReconciliation::ShowStatement() {
    const clsBankAcct& account = Statement->Account;
    Opening.SetAmount(account.OpeningBalance());
    Interest.SetAmount(account.Interest());
    Charges.SetAmount(account.ServiceCharge());
    Closing.SetAmount(account.ClosingBalance());
    ShowLists();
    ShowTotals();
}

void frmBankReconciliation::Correct(const clsBankAcct& account) {
    Statement->Correct(account);
    Statement->Gather(hasPrevious);
    ShowStatement();
}

BankItemList* frmBankReconciliation::AddList(int list, const QString& caption) {
    Form& page = Body().Page(caption);
    auto* view = new BankItemList(*Statement, list, &page);
    view->setObjectName(QStringLiteral("lst") + QString(caption).remove(u' '));
    view->setColumnHidden(Source, list != BankReconciliation::Checks);
    view->Toggled = [this, view, list](int row) {
        Statement->Toggle(list, view->Items->ItemAt(row));
        view->Items->MarksChanged();
        ShowTotals();
    };
    view->SelectionMoved = [this] { ShowCaptions(); };
    page.AddGrowing(view);
    return view;
}

BankItemList* frmBankReconciliation::Current() const {
    return lists[const_cast<frmBankReconciliation*>(this)->Body().Tabs()->currentIndex()];
}

void frmBankReconciliation::ShowLists() {
    for (BankItemList* list : lists) list->Show(View.Index(), Previous.IsChecked());
    ShowCaptions(); // nothing is selected any more
}

void frmBankReconciliation::ShowTotals() {
    const BankReconciliation::Sums sums = Statement->Totals();
    Debits.SetAmount(sums.Debits);
    Credits.SetAmount(sums.Credits);
    Cleared.SetAmount(Statement->Cleared());
    Proof.SetAmount(Statement->Proof());
}

void frmBankReconciliation::ShowCaptions() {
    if (!btnAdd) return;
    const QString rows =
        Current()->SelectedRows().isEmpty() ? QStringLiteral("All") : QStringLiteral("Selected");
    btnClear->setText(QStringLiteral("&Clear ") + rows);
    btnUnclear->setText(QStringLiteral("&Unclear ") + rows);
    btnAdd->setEnabled(Current() == lists[BankReconciliation::Journal]);
}

void frmBankReconciliation::ShowPrevious() {
    if (Previous.IsChecked() && !hasPrevious) {
        if (Message(QStringLiteral(
                        "Do you want to view all previously cleared items?\n\nIt will take a moment to "
                        "read all existing checks, receipts and postings."),
                    YesNo | QuestionIcon) == AnswerYes) {
            const WaitPointer wait;
            hasPrevious = Statement->Gather(true);
        }
        Previous.SetChecked(hasPrevious);
    }
    ShowLists();
    ShowTotals();
}

void frmBankReconciliation::MarkRows(bool cleared) {
    BankItemList* list = Current();
    const int number = Body().Tabs()->currentIndex();
    QList<int> rows = list->SelectedRows();
    if (rows.isEmpty())
        for (int row = 0; row < list->Items->rowCount(); ++row) rows << row;
    for (int row : rows) {
        const int item = list->Items->ItemAt(row);
        const BankMark now = Statement->List(number)[size_t(item)].Mark;
        if (now == (cleared ? BankMark::None : BankMark::Cleared))
            Statement->SetMark(number, item, cleared ? BankMark::Cleared : BankMark::None);
    }
    list->Items->MarksChanged();
    ShowTotals();
}

void frmBankReconciliation::AddPosting() {
    if (!frmBankPosting(*Statement).Run()) return;
    if (View.Index() == Views::Cleared) View.SetIndex(All); // else it would not be seen
    ShowLists();
    Current()->ChooseLast();
    ShowTotals();
}

void frmBankReconciliation::Finish() {
    if (!Statement->Proof().IsZero() &&
        !AskCarefully(
            QStringLiteral("You are out of balance by %1.\n\nDo you still want to clear these items?")
                .arg(Proof.Text())))
        return;
    const QStringList unmarked = Statement->UnmarkedEntries();
    const bool postsUnmarked =
        unmarked.isEmpty() ||
        AskCarefully(
            FirstLines(QStringLiteral("Post these entries all the same?  You have added them, but not "
                                      "marked them as cleared:"),
                       unmarked) +
            QStringLiteral("\n\n\"No\" finishes the statement without them."));
    if (!Statement->Save(postsUnmarked)) {
        Statement->Gather(hasPrevious);
        ShowLists();
        return ShowTotals();
    }
    saved = true;
    AfterSave([this] {
        Statement->Print(); // no other report has it
        for (Window* window : OpenWindows())
            if (auto* accounts = dynamic_cast<frmBankPrep*>(window))
                accounts->Load(Statement->Account.BookMark());
        ShowStatus(QStringLiteral("The bank account has been reconciled."));
        Close();
    });
}

bool frmBankReconciliation::MayClose() {
    return saved || !Statement->HasChanges() ||
           AskCarefully(QStringLiteral("Do you want to cancel?\n\nWhat you have marked here will be lost."));
}
