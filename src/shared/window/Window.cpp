#include "shared/window/Window.h"

#include "shared/Session.h"
#include "shared/Today.h"
#include "shared/clsControlInfo.h"
#include "shared/window/EntryWindow.h"
#include "shared/window/MainWindow.h"
#include <QMdiArea>
#include <QMdiSubWindow>
#include <QPlainTextEdit>
#include <QRadioButton>
#include <QScopedValueRollback>
#include <QShortcut>
#include <QStackedWidget>
#include <QTextEdit>
#include <QTimer>

namespace {

constexpr char LeavesWindow[] = "leavesWindow"; // a button that finishes no field

bool Leaves(const QWidget* widget) {
    return widget && widget->property(LeavesWindow).toBool();
}

// The arrow keys have work of their own there.
bool NeedsArrows(const QWidget* widget) {
    return qobject_cast<const QAbstractItemView*>(widget) || qobject_cast<const QPlainTextEdit*>(widget) ||
           qobject_cast<const QTextEdit*>(widget) || qobject_cast<const QAbstractSpinBox*>(widget);
}

// Other pages than the one that is shown take part in the order of the fields.
bool IsTabPage(const QWidget* widget) {
    const auto* pages = qobject_cast<const QStackedWidget*>(widget->parentWidget());
    return pages && qobject_cast<const QTabWidget*>(pages->parentWidget());
}

QList<const QGridLayout*> TableColumns(const QLayout& layout) {
    QList<const QGridLayout*> columns;
    for (int i = 0; i < layout.count(); ++i)
        if (const auto* form = dynamic_cast<const Form*>(layout.itemAt(i)->widget());
            form && form->IsOfTable())
            columns += static_cast<const QGridLayout*>(form->layout());
    return columns;
}

// Whatever a layout holds, as it stands there, page by page.
QList<QWidget*> PartsOf(const QLayout& layout) {
    QList<QWidget*> parts;
    const auto add = [&parts](QLayoutItem* item) {
        QWidget* widget = item ? item->widget() : nullptr;
        if (const auto* tabs = qobject_cast<QTabWidget*>(widget))
            for (int page = 0; page < tabs->count(); ++page) parts += PartsOf(*tabs->widget(page)->layout());
        else if (const QLayout* inner = widget ? widget->layout() : item ? item->layout() : nullptr)
            parts += PartsOf(*inner);
        else if (widget)
            parts += widget;
    };
    if (const QList<const QGridLayout*> columns = TableColumns(layout); !columns.isEmpty()) {
        for (int line = 0; line < columns.first()->rowCount(); ++line)
            for (const QGridLayout* column : columns) add(column->itemAtPosition(line, 1));
        return parts;
    }
    for (int i = 0; i < layout.count(); ++i) add(layout.itemAt(i));
    return parts;
}

class Count {
public:
    explicit Count(int& number) : number(number) { ++number; }
    ~Count() { --number; }

private:
    int& number;
};

// Keeps Alt and a letter from the field that has the focus, which would take the letter as text, and the
// release of Alt from the menu bar, which would take the keys from then on. The button meant is pressed in
// place of that letter, so that it acts before the next key comes.
class AltSwallower : public QObject {
public:
    AltSwallower(int key, QAbstractButton* button) : QObject(qApp), key(key), button(button) {
        qApp->installEventFilter(this);
    }
    bool eventFilter(QObject*, QEvent* event) override {
        if (event->type() != QEvent::KeyPress && event->type() != QEvent::KeyRelease) return false;
        const auto* pressed = static_cast<QKeyEvent*>(event);
        const bool isPress = event->type() == QEvent::KeyPress;
        if (isPress && pressed->key() == key && pressed->modifiers() == Qt::AltModifier) {
            if (QAbstractButton* meant = std::exchange(button, nullptr)) meant->click();
            return true;
        }
        if (!isPress && pressed->key() != Qt::Key_Alt) return false;
        qApp->removeEventFilter(this);
        deleteLater();
        return !isPress;
    }

private:
    int key;
    QPointer<QAbstractButton> button;
};

// The lock of a process ends when its computer seems to have stopped. An entry is saved all the same, since that minds
// what others have changed.
bool HoldsItsLock(Window& window) {
    if (dynamic_cast<EntryWindow*>(&window)) return true;
    const QString reason = window.Lock.Renew();
    return reason.isEmpty() || window.Refuse(reason);
}

} // namespace

QString CaptionOver(const QWidget* part) {
    while (part->windowTitle().isEmpty() && part->parentWidget()) part = part->parentWidget();
    return part->windowTitle();
}

Window::Window(const QString& caption) : body(new Form(this, this)), buttonRow(new QWidget(this)) {
    // What can't be read holds up no window: the log-in, the help or the calculator may be what is wanted.
    SayErrors(FollowControlInfo);
    day = Today();
    date = ControlInfo().SysDate();
    setWindowTitle(caption);
    auto* whole = new QVBoxLayout(this);
    whole->setSpacing(whole->spacing() * 2);
    whole->addWidget(body, 1);
    whole->addWidget(buttonRow);
    auto* row = new QHBoxLayout(buttonRow);
    row->setContentsMargins(0, 0, 0, 0);
    row->addStretch(1);
    // The caption shows whole, beside the icon and the buttons of the frame.
    buttonRow->setMinimumWidth(fontMetrics().horizontalAdvance(caption) * 5 / 4 + 7 * fontMetrics().height());
    focusConnection =
        connect(qApp, &QApplication::focusChanged, this, [this](QWidget*, QWidget* now) { FocusMoved(now); });
    for (const auto& [keys, step] :
         {std::pair(Qt::CTRL | Qt::Key_PageUp, -1), std::pair(Qt::CTRL | Qt::Key_PageDown, 1)})
        connect(new QShortcut(QKeySequence(keys), this, nullptr, nullptr, Qt::WidgetWithChildrenShortcut),
                &QShortcut::activated, this, [this, step = step] { TurnPage(step); });
}

Window::~Window() {
    disconnect(focusConnection);
    delete body; // its widgets speak to the entries
}

Entry& Window::Own(std::unique_ptr<Entry> entry) {
    entries.push_back(std::move(entry));
    parts.push_back(entries.back().get());
    return *entries.back();
}

// Runs an action of the window, while the pointer waits. The focus that it sets is its own business.
bool Window::Act(const std::function<void()>& action) {
    const WaitPointer wait;
    const QPointer<Window> alive(this);
    const QList<QMdiSubWindow*> before =
        busy || !WorkArea() ? QList<QMdiSubWindow*>() : WorkArea()->subWindowList();
    const bool isOutermost = ++busy == 1;
    const bool isDone = SayErrors(action, windowTitle());
    // What it has opened, a report for one, stays in front, whatever field it went to afterwards.
    if (isOutermost && WorkArea())
        if (QMdiSubWindow* newest = WorkArea()->subWindowList().value(WorkArea()->subWindowList().size() - 1);
            newest && !before.contains(newest))
            WorkArea()->setActiveSubWindow(newest);
    if (alive) --busy;
    return isDone;
}

QPushButton* Window::Button(const char* name, const QString& caption, std::function<void()> action) {
    auto* button = new QPushButton(caption, buttonRow);
    button->setObjectName(QString::fromLatin1(name));
    auto* row = static_cast<QHBoxLayout*>(buttonRow->layout());
    row->insertWidget(sideButtons < 0 ? -1 : sideButtons++, button);
    connect(button, &QPushButton::clicked, this, [this, action = std::move(action)] {
        if (FinishField())
            Act([&] {
                if (HoldsItsLock(*this)) action();
            });
    });
    return button;
}

QPushButton* Window::ExitButton(const char* name, const QString& caption, std::function<void()> action) {
    QPushButton* button = Button(name, caption, {});
    button->disconnect(this);
    button->setProperty(LeavesWindow, true);
    if (!action) action = [this] { Close(); };
    connect(button, &QPushButton::clicked, this, [this, action = std::move(action)] {
        waiting = nullptr;
        const QPointer<Window> alive(this);
        leaves = true;
        Act(action);
        if (alive) leaves = false;
    });
    if (!exitButton) exitButton = button;
    return button;
}

void Window::SetDefault(QPushButton* button) {
    defaultButton = firstButton = button;
    button->setDefault(!Session().EnterMovesBetweenFields);
}

QPushButton* Window::OKAndCancel(std::function<bool()> accepted) {
    accept = std::move(accepted);
    QPushButton* ok = Button("btnOK", QStringLiteral("OK"), [this] {
        if (accept()) Done();
    });
    SetDefault(ok);
    ExitButton("btnCancel", QStringLiteral("Cancel"), [this] { Done(false); });
    return ok;
}

bool Window::MayGiveUp() {
    const QString question = GiveUpQuestion();
    return question.isEmpty() || Message(question, YesNo | QuestionIcon) == AnswerYes;
}

bool Window::MayClose() {
    if (!leaves && !MayGiveUp()) return false;
    if (!accept || !changed || loop) return true;
    const int answer = Message(QStringLiteral("Save the changes?"), YesNoCancel | QuestionIcon);
    return MayLeave(answer, accept);
}

bool Window::MayLeave(int answer, const std::function<bool()>& save) {
    if (answer != AnswerYes) return answer == AnswerNo;
    if (hiddenAt) BringForward(this); // the field is finished, or leads to what is refused
    bool isSaved = false;
    Act([&] { isSaved = FinishField() && save(); });
    return isSaved;
}

bool Window::AfterSave(const std::function<void()>& rest) {
    if (::AfterSave(rest, windowTitle())) return true;
    Done();
    return false;
}

bool Window::Run() {
    const AskPointer ask;
    QPointer<QWidget> over = QApplication::activeModalWidget();
    if (!over) over = QApplication::activeWindow();
    QPointer<QWidget> focus = QApplication::focusWidget();
    // One dialog right after another: the window below is still about to become active again.
    static QPointer<QWidget> lastOver, lastFocus;
    if (!over) {
        over = lastOver;
        focus = lastFocus;
    }
    setParent(over, Qt::Dialog);
    setWindowModality(Qt::ApplicationModal);
    resize(sizeHint().boundedTo(screen()->availableSize()));
    if (over) move(over->window()->geometry().center() - rect().center());
    const QPointer<Window> alive(this);
    QEventLoop waitForEnd;
    loop = &waitForEnd;
    result = false;
    show();
    waitForEnd.exec();
    if (!alive) return false;
    loop = nullptr;
    setParent(nullptr);
    lastOver = over;
    lastFocus = focus;
    if (over) over->activateWindow();
    if (focus) focus->setFocus(Qt::ActiveWindowFocusReason);
    return result;
}

void Window::Done(bool newResult) {
    result = newResult;
    ended = true;
    Close();
    ended = false;
}

void Window::Close() {
    if (auto* frame = qobject_cast<QMdiSubWindow*>(parentWidget()))
        frame->close();
    else
        close();
}

void Window::closeEvent(QCloseEvent* event) {
    bool may = ended;
    if (!may) {
        const bool hasFailed = !Act([&] { may = MayClose(); });
        may = may || (hasFailed && hasStayed);
        hasStayed = hasFailed;
    }
    if (!may) return event->ignore();
    Lock.Release();
    closed = true;
    waiting = nullptr;
    current = nullptr;
    ShowHint({});
    event->accept();
    if (loop) loop->quit();
}

void Window::showEvent(QShowEvent* event) {
    QWidget::showEvent(event);
    closed = hasStayed = false;
    if (QWidget* back = std::exchange(hiddenAt, nullptr)) back->setFocus(Qt::OtherFocusReason);
    if (event->spontaneous() || focusWidget()) return;
    if (QWidget* first = NextInOrder(true)) first->setFocus(Qt::OtherFocusReason);
}

void Window::hideEvent(QHideEvent* event) {
    if (!event->spontaneous() && !closed && !hiddenAt) hiddenAt = focusWidget();
    QWidget::hideEvent(event);
}

void Window::ShowFields() {
    for (const auto& entry : entries) entry->Refresh();
}

QList<EntryGrid*> Window::Grids() const {
    QList<EntryGrid*> grids;
    for (InputPart* part : parts)
        if (auto* grid = dynamic_cast<EntryGrid*>(part)) grids.append(grid);
    return grids;
}

// The processing date

void Window::FollowDay() {
    if (day == Today() || HoldsEntry()) return;
    day = Today();
    const QDate former = std::exchange(date, ControlInfo().SysDate());
    if (date != former) Act([&] { DateMoved(former); });
}

void Window::DateMoved(const QDate& former) {
    for (const auto& entry : entries) {
        const auto* ifBlank = entry->Rules().IfBlank.target<QString (*)()>();
        if (ifBlank && *ifBlank == ProcessingDate) Propose(*entry, former);
    }
}

void Window::Propose(Entry& proposed, const QDate& former) {
    if (!proposed.IsTouched() && proposed.Date() == former) proposed.Correct(DateText(date));
}

bool Window::IsTakenByDate(QWidget* at, const QEvent& event) {
    if (day == Today() || loop || parts.empty() || Leaves(at)) return false;
    bool isText = false;
    if (event.type() == QEvent::KeyPress) {
        const auto& key = static_cast<const QKeyEvent&>(event);
        const QString text = key.text();
        isText = !text.isEmpty() && text[0].isPrint() &&
                 !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
        const bool isModifier = key.key() >= Qt::Key_Shift && key.key() <= Qt::Key_ScrollLock;
        if (isModifier || key.key() == Qt::Key_AltGr || key.key() == Qt::Key_Escape) return false;
    }
    if (HoldsEntry() || !AskForDate()) return false;
    if (event.type() == QEvent::MouseButtonPress && at->focusPolicy() & Qt::ClickFocus)
        at->setFocus(Qt::MouseFocusReason);
    return !isText;
}

// The focus

InputPart* Window::PartOf(const QWidget* widget) const {
    for (; widget && widget != this; widget = widget->parentWidget())
        for (InputPart* part : parts)
            if (part->Widget() == widget) return part;
    return nullptr;
}

void Window::Enter(InputPart* part) {
    if (part == current) return;
    current = part;
    const Count own(busy);
    if (part)
        part->Entered();
    else if (const QWidget* button = focusWidget())
        ShowHint(button->statusTip());
}

void Window::FocusMoved(QWidget* now) {
    if (closed) return;
    if (hiddenAt) { // nobody types where he doesn't see it
        if (now && isAncestorOf(now))
            QTimer::singleShot(0, now, [this, now] {
                if (hiddenAt) now->clearFocus();
            });
        return;
    }
    if (now && now == parentWidget() && qobject_cast<QMdiSubWindow*>(now)) {
        // Its frame was clicked or activated and is still about to find the focus itself.
        QTimer::singleShot(0, this, [this] {
            QWidget* back = focusWidget();
            if (!back || !back->isEnabled()) back = NextInOrder(true);
            if (back && parentWidget()->hasFocus()) back->setFocus(Qt::ActiveWindowFocusReason);
        });
        return;
    }
    if (!now || !isAncestorOf(now) || now->window() != window()) return;
    InputPart* part = PartOf(now);
    if (part && part == current) {
        waiting = nullptr;
        return;
    }
    if (busy) {
        if (part) Enter(part);
        return;
    }
    if (Leaves(now)) return;
    if (!current) return Enter(part);
    waiting = now;
    // A button that the mouse holds down finishes the field itself when it is let go.
    QTimer::singleShot(0, this, [this] {
        const QWidget* modal = QApplication::activeModalWidget();
        if (modal && modal != window()) return; // the focus comes back when that is answered
        const bool held = QGuiApplication::mouseButtons() != Qt::NoButton;
        if (!busy && !(held && qobject_cast<QAbstractButton*>(waiting))) Settle();
    });
}

bool Window::Settle() {
    if (!waiting || finishing) return true;
    waiting = nullptr;
    InputPart* left = current;
    const QPointer<QWidget> went = focusWidget();
    if (left && !Finish(left)) {
        const Count own(busy);
        if (focusWidget() == went) left->FocusHere();
        return false;
    }
    if (focusWidget() == went) Enter(PartOf(went));
    return true;
}

bool Window::Finish(InputPart* part) {
    const QScopedValueRollback once(finishing, true);
    const ReadLock together(CompanyDatabase()); // for all that the field's check looks up
    bool finished = false;
    Act([&] {
        auto* entry = dynamic_cast<Entry*>(part);
        auto* entryWindow = dynamic_cast<EntryWindow*>(this);
        finished =
            part->Finish() && (!entry || !entry->IsKey() || !entryWindow || entryWindow->KeyFinished());
    });
    return finished;
}

bool Window::FinishField() {
    if (finishing) return true;
    if (!Settle()) return false;
    InputPart* part = PartOf(focusWidget());
    if (!part) part = current;
    return !part || Finish(part);
}

// The buttons at the left of the first one come last: who goes on from the last field wants to save, and not to add,
// delete or void something.
QList<QWidget*> Window::Parts() const {
    QList<QWidget*> parts = PartsOf(*layout());
    const auto first = std::find(parts.begin(), parts.end(), firstButton);
    const auto left = std::find_if(parts.begin(), first,
                                   [this](const QWidget* part) { return part->parentWidget() == buttonRow; });
    std::rotate(left, first, parts.end());
    return parts;
}

QList<QWidget*> Window::Order() const {
    QList<QWidget*> order = Parts();
    order.removeIf([this](const QWidget* widget) {
        if (!widget->isEnabled() || widget->focusProxy()) return true;
        if (const auto* option = qobject_cast<const QRadioButton*>(widget);
            option && option->autoExclusive()) {
            // The chosen one, whatever Qt thinks: it notices only the user's choices.
            for (const QRadioButton* other :
                 option->parentWidget()->findChildren<QRadioButton*>(Qt::FindDirectChildrenOnly))
                if (other != option && other->isChecked()) return true;
        } else if (!(widget->focusPolicy() & Qt::TabFocus)) {
            return true;
        }
        for (const QWidget* at = widget; at != this; at = at->parentWidget())
            if (at->isHidden() && !IsTabPage(at)) return true;
        return false;
    });
    return order;
}

QWidget* Window::NextInOrder(bool next) const {
    QList<QWidget*> order = Order();
    if (order.isEmpty()) return nullptr;
    // The way back from the first field doesn't lead to the buttons at the left either.
    const auto isAtLeft = [this](const QWidget* part) {
        return firstButton && part && part->parentWidget() == buttonRow && part->x() < firstButton->x();
    };
    if (!next && !isAtLeft(focusWidget()) && !isAtLeft(order.first())) order.removeIf(isAtLeft);
    if (hasFocus()) // a click has turned the page
        for (const QTabWidget* tabs : body->findChildren<QTabWidget*>())
            for (QWidget* widget : order)
                if (tabs->isVisible() && tabs->currentWidget()->isAncestorOf(widget)) return widget;
    const QList<QWidget*> parts = Parts(); // also one that has just been disabled
    qsizetype at = -1;
    for (const QWidget* widget = focusWidget(); widget && at < 0 && widget != this;
         widget = widget->parentWidget())
        at = parts.indexOf(widget);
    if (at < 0) return next ? order.first() : order.last();
    do at = (at + (next ? 1 : parts.size() - 1)) % parts.size();
    while (!order.contains(parts[at]));
    return parts[at];
}

bool Window::focusNextPrevChild(bool next) {
    if (closed) return true;
    // A page that is being turned gives the focus up; the new one takes it.
    if (focusWidget() && !focusWidget()->isVisibleTo(this)) return true;
    if (!Settle()) return true;
    const QPointer<QWidget> from = focusWidget();
    InputPart* part = hasFocus() ? current : PartOf(from);
    const auto* entry = dynamic_cast<Entry*>(part);
    const bool finish = part && !finishing &&
                        (!Leaves(NextInOrder(next)) || (entry && (entry->IsKey() || entry->IsBeforeKey())));
    if (finish && !Finish(part)) {
        if (hasFocus()) part->FocusHere();
        return true;
    }
    if (focusWidget() != from) return true; // the check has chosen where to go on
    QWidget* target = NextInOrder(next);
    if (!target) return true;
    const Count own(busy);
    TurnTo(target);
    if (finish && !PartOf(target)) current = nullptr;
    window()->setAttribute(Qt::WA_KeyboardFocusChange); // a button shows the focus, whichever key led to it
    target->setFocus(next ? Qt::TabFocusReason : Qt::BacktabFocusReason);
    // After a message the focus arrives only when the window is active again; the field left is finished now.
    if (finish && focusWidget() == target && PartOf(target)) Enter(PartOf(target));
    return true;
}

void Window::TurnTo(QWidget* widget) {
    for (QWidget* page = widget; page && page != this; page = page->parentWidget())
        if (auto* pages = qobject_cast<QStackedWidget*>(page->parentWidget()))
            if (auto* tabs = qobject_cast<QTabWidget*>(pages->parentWidget())) tabs->setCurrentWidget(page);
}

void Window::FocusFirstIn(QWidget* place) {
    for (QWidget* widget : Order())
        if (place->isAncestorOf(widget)) return widget->setFocus(Qt::TabFocusReason); // selects its text
}

void Window::TurnPage(int step) {
    for (QTabWidget* tabs : findChildren<QTabWidget*>())
        if (tabs->isVisible()) return TurnPage(*tabs, tabs->currentIndex() + step);
}

// The keyboard goes where the window puts it meanwhile, else to the first field of the page.
void Window::TurnPage(QTabWidget& tabs, int page) {
    if (page == tabs.currentIndex() || !tabs.isTabEnabled(page) || !FinishField()) return;
    Act([&] {
        const QPointer<QWidget> before = focusWidget();
        setFocus(Qt::OtherFocusReason); // else Qt chooses a field
        tabs.setCurrentIndex(page);
        if (focusWidget() == this) FocusFirstIn(tabs.currentWidget());
        if (focusWidget() == this && before && before->isVisible()) before->setFocus(Qt::OtherFocusReason);
    });
}

QSize Window::sizeHint() const {
    body->Align();
    return QWidget::sizeHint();
}

// Alt and a letter that is underlined here means this window, not a menu of the main window.
bool Window::event(QEvent* event) {
    if (event->type() == QEvent::LayoutRequest) body->Align();
    if (event->type() == QEvent::PaletteChange) // the fields' turn comes after the window's
        QTimer::singleShot(0, this, [this] {
            for (const auto& entry : entries) entry->UseColors();
        });
    if (event->type() != QEvent::ShortcutOverride) return QWidget::event(event);
    const auto* pressed = static_cast<QKeyEvent*>(event);
    if (pressed->modifiers() != Qt::AltModifier || pressed->key() <= Qt::Key_Space ||
        pressed->key() > Qt::Key_ydiaeresis)
        return QWidget::event(event);
    QWidget* meant = MeantBy(pressed->keyCombination());
    auto* button = qobject_cast<QAbstractButton*>(meant);
    const bool isNew = !pressed->isAutoRepeat() && meant && meant->isEnabled();
    new AltSwallower(pressed->key(), isNew ? button : nullptr);
    if (!meant) return QWidget::event(event);
    if (isNew && meant->focusPolicy() != Qt::NoFocus && !qobject_cast<QPushButton*>(meant))
        meant->setFocus(Qt::ShortcutFocusReason);
    event->accept();
    return true;
}

// The button, or the field whose label bears the letter.
QWidget* Window::MeantBy(const QKeySequence& keys) const {
    const auto isMeant = [&keys](const QWidget* widget, const QString& text) {
        return widget && widget->isVisible() && QKeySequence::mnemonic(text) == keys;
    };
    QWidget* meant = nullptr;
    for (QAbstractButton* button : findChildren<QAbstractButton*>())
        if (isMeant(button, button->text())) meant = button;
    for (const QLabel* label : findChildren<QLabel*>())
        if (isMeant(label->buddy(), label->text())) meant = label->buddy();
    return meant;
}

// Who goes on with Enter presses no button that stands among the fields of an entry, or between two lists.
bool Window::EnterPasses(const QPushButton& button) const {
    const auto* form = dynamic_cast<const Form*>(button.parentWidget());
    return Session().EnterMovesBetweenFields && form &&
           (form->EnterPasses || dynamic_cast<const EntryWindow*>(this));
}

// What no field has taken for itself

void Window::keyPressEvent(QKeyEvent* event) {
    QWidget* at = focusWidget();
    switch (event->key()) {
    case Qt::Key_Return:
    case Qt::Key_Enter:
        if (auto* button = qobject_cast<QPushButton*>(at); button && !EnterPasses(*button))
            button->click();
        else if (Session().EnterMovesBetweenFields)
            focusNextPrevChild(true);
        else if (defaultButton && defaultButton->isEnabled())
            defaultButton->click();
        else if (defaultButton)
            focusNextPrevChild(true);
        return;
    case Qt::Key_Escape:
        if (!exitButton || (accept && !loop))
            Close();
        else if (exitButton->isEnabled() && MayGiveUp())
            exitButton->click();
        return;
    case Qt::Key_Up:
    case Qt::Key_Down:
        if (!NeedsArrows(at)) focusNextPrevChild(event->key() == Qt::Key_Down);
        return;
    default:
        QWidget::keyPressEvent(event);
    }
}
