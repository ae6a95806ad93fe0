#include "shared/window/Dialogs.h"

#include "shared/window/Colors.h"
#include "shared/window/LineIcon.h"
#include "shared/window/MainWindow.h"
#include <QAbstractEventDispatcher>
#include <QDeadlineTimer>
#include <QElapsedTimer>
#include <QGroupBox>
#include <QLabel>
#include <QMdiSubWindow>
#include <QMessageBox>
#include <QPlainTextEdit>
#include <QProgressBar>
#include <QProxyStyle>
#include <QWindow>

namespace {

constexpr int WorkThatLasts = 400, Redraw = 50; // milliseconds

QWidget* Parent() {
    QWidget* modal = QApplication::activeModalWidget();
    return modal ? modal : QApplication::activeWindow();
}

// Drawn as the start page's icons. The box keeps its own icon for the sound and for screen readers.
void DrawIcon(QMessageBox& box) {
    const char* drawing = "O 12 12 9 M 12 11 L 12 16.5 M 12 7.5 L 12 7.6";
    QColor color = box.palette().color(QPalette::Highlight);
    switch (box.icon()) {
    case QMessageBox::NoIcon:
        return;
    case QMessageBox::Information:
        break;
    case QMessageBox::Question:
        drawing =
            "O 12 12 9 M 9.3 9.5 C 9.3 5.9 14.7 5.9 14.7 9.5 C 14.7 11.6 12 11.7 12 13.8 M 12 16.9 L 12 17";
        break;
    case QMessageBox::Warning:
        drawing = "M 12 3.5 L 21.5 20 L 2.5 20 Z M 12 9.5 L 12 14.5 M 12 17.2 L 12 17.3";
        color = QColor(0xc7, 0x7c, 0x02);
        break;
    case QMessageBox::Critical:
        drawing = "O 12 12 9 M 9 9 L 15 15 M 15 9 L 9 15";
        color = QColor(0xb9, 0x2d, 0x2d);
        break;
    }
    const int size = box.fontMetrics().height() * 5 / 2;
    box.setIconPixmap(LineIcon(drawing, color, size).pixmap(size));
}

// Room for the whole title beside the buttons of the frame.
void FitTitle(QMessageBox& box) {
    const int letter = box.fontMetrics().averageCharWidth();
    const int width = box.fontMetrics().horizontalAdvance(box.windowTitle()) * 5 / 4 + letter * 14;
    if (auto* grid = qobject_cast<QGridLayout*>(box.layout()))
        grid->addItem(new QSpacerItem(width, 0), grid->rowCount(), 0, 1, grid->columnCount());
}

// A long list scrolls in its place, so that the question below it and the buttons stay in sight.
void FitLists(QMessageBox& box) {
    auto* whole = box.findChild<QLabel*>(QStringLiteral("qt_msgbox_label"));
    const QFontMetrics font = box.fontMetrics();
    const int width = font.averageCharWidth() * 80, highest = font.lineSpacing() * 18;
    const auto isLong = [&](const QString& text) {
        return font.boundingRect(QRect(0, 0, width, 0), Qt::TextWordWrap, text).height() > highest;
    };
    const QStringList parts = box.text().split(QStringLiteral("\n\n"));
    if (!whole || std::none_of(parts.begin(), parts.end(), isLong)) return;
    auto* shown = new QWidget;
    auto* column = new QVBoxLayout(shown);
    column->setContentsMargins({});
    for (const QString& part : parts)
        if (isLong(part)) {
            auto* list = new QPlainTextEdit(part);
            list->setReadOnly(true);
            list->setFixedSize(width, highest);
            column->addWidget(list);
        } else {
            auto* text = new QLabel(part);
            text->setTextFormat(Qt::PlainText);
            text->setWordWrap(true);
            column->addWidget(text);
        }
    delete box.layout()->replaceWidget(whole, shown);
    whole->hide();
}

} // namespace

// The work as a whole with a bar, and the task within it that runs just now. It keeps keys and clicks from
// all other windows until the work ends; only its own Cancel counts, where there is one.
class ProgressWindow : public QWidget {
public:
    ProgressWindow() : QWidget(Parent(), Qt::Dialog | Qt::CustomizeWindowHint | Qt::WindowTitleHint) {
        setWindowTitle(QStringLiteral("In Progress"));
        setWindowModality(Qt::ApplicationModal);
        name->setObjectName(QStringLiteral("txtProcessName"));
        inner->setObjectName(QStringLiteral("txtItem"));
        cancel->setObjectName(QStringLiteral("btnCancel"));
        for (QLabel* label : {name, inner}) label->setTextFormat(Qt::PlainText);
        name->setMinimumWidth(fontMetrics().averageCharWidth() * 60);
        auto* column = new QVBoxLayout(this);
        column->addWidget(name);
        column->addWidget(bar);
        column->addWidget(inner);
        column->addWidget(cancel, 0, Qt::AlignRight);
        connect(cancel, &QPushButton::clicked, this, [this] { Cancel(); });
        running.start();
    }

    void Begin(const QString& task, int total, bool mayCancel) { tasks.append({task, total, mayCancel, {}}); }
    void Reached(const QString& item) { tasks.last().Item = item; }
    bool End() { // true: that was the last
        tasks.removeLast();
        return tasks.isEmpty();
    }
    bool Made(int done) {
        if (!isVisible()) {
            if (running.elapsed() < WorkThatLasts) return true;
            Describe(done);
            adjustSize();
            if (parentWidget()) move(parentWidget()->window()->geometry().center() - rect().center());
            show();
            AwaitScreen();
        } else if (shown.elapsed() < Redraw) {
            return !cancelled;
        } else {
            Describe(done);
        }
        shown.start();
        QCoreApplication::processEvents();
        return !cancelled;
    }

protected:
    void keyPressEvent(QKeyEvent* event) override {
        if (event->key() == Qt::Key_Escape) Cancel();
    }
    void closeEvent(QCloseEvent* event) override {
        event->ignore();
        Cancel();
    }

private:
    // The next step may take seconds, and only what the screen has taken over is painted.
    void AwaitScreen() const {
        for (const QDeadlineTimer patience(200); !windowHandle()->isExposed() && !patience.hasExpired();)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 10);
    }
    void Cancel() { cancelled = cancelled || (!tasks.isEmpty() && tasks.last().MayCancel); }
    void Describe(int done) {
        const Task& task = tasks.last();
        name->setText(tasks.first().Text);
        const QString now = !task.Item.isEmpty() ? task.Item : tasks.size() > 1 ? task.Text : QString();
        // A long path must not push Cancel off the screen.
        inner->setText(fontMetrics().elidedText(now, Qt::ElideMiddle, name->minimumWidth()));
        inner->setVisible(!now.isEmpty());
        bar->setRange(0, task.Total);
        bar->setValue(std::min(done, task.Total));
        cancel->setVisible(task.MayCancel);
    }

    struct Task {
        QString Text;
        int Total;
        bool MayCancel;
        QString Item;
    };
    QList<Task> tasks; // those within another last
    QLabel* name = new QLabel(this);
    QProgressBar* bar = new QProgressBar(this);
    QLabel* inner = new QLabel(this);
    QPushButton* cancel = new QPushButton(QStringLiteral("Cancel"), this);
    QElapsedTimer running, shown;
    bool cancelled = false;
    const WaitPointer wait; // a single long step never shows the window
};

// The Window, its frame or the dialog in which a widget stands
static QWidget* WindowOf(QObject* widget) {
    auto* at = static_cast<QWidget*>(widget);
    while (!at->isWindow() && !dynamic_cast<Window*>(at) && !qobject_cast<QMdiSubWindow*>(at))
        at = at->parentWidget();
    return at;
}

// Some desktops let Enter press every button, tick every box, open every list, and end at the frame around a field. In
// a Window that is said by the window, and in other dialogs the frames let it through.
static bool IsForWindow(QObject* receiver, const QEvent* event) {
    if (event->type() != QEvent::KeyPress) return false;
    const int key = static_cast<const QKeyEvent*>(event)->key();
    if (key != Qt::Key_Return && key != Qt::Key_Enter) return false;
    const bool isFrame = qobject_cast<QGroupBox*>(receiver);
    if (!isFrame && !qobject_cast<QAbstractButton*>(receiver) && !qobject_cast<QComboBox*>(receiver))
        return false;
    const QWidget* window = WindowOf(receiver);
    return dynamic_cast<const Window*>(window) || (isFrame && qobject_cast<const QDialog*>(window));
}

// The second click of a double click isn't meant for what the first one has opened or uncovered, such as the next question
// or a menu, nor for a button that has been pressed by the first one.
static bool IsStrayClick(QObject* receiver, const QEvent* event) {
    static std::optional<QPointer<QWidget>> pressed; // by the click before; none: it has closed an open list
    static bool isStray = false;                     // until the button is let go
    if (!receiver->isWidgetType()) return false;
    const bool isSecond = event->type() == QEvent::MouseButtonDblClick;
    if (isSecond || event->type() == QEvent::MouseButtonPress) {
        QWidget* window = WindowOf(receiver);
        isStray = isSecond && pressed && *pressed != window;
        const QPoint at = static_cast<const QMouseEvent*>(event)->position().toPoint();
        const bool isBeside = !static_cast<QWidget*>(receiver)->rect().contains(at);
        if (qobject_cast<QPushButton*>(receiver) && dynamic_cast<Window*>(window) &&
            !receiver->property(Repeats).toBool())
            window = nullptr;
        pressed = isBeside ? std::nullopt : std::optional<QPointer<QWidget>>(window);
        return isStray;
    }
    if (event->type() == QEvent::MouseButtonRelease) return std::exchange(isStray, false);
    return isStray && event->type() == QEvent::MouseMove;
}

// A click that slips over a row's edge is one in the row where it began.
static bool IsSlip(QObject* receiver, const QEvent* event) {
    static bool isClick = false; // so far
    const bool isRelease = event->type() == QEvent::MouseButtonRelease;
    if (event->type() == QEvent::MouseButtonPress || event->type() == QEvent::MouseButtonDblClick)
        isClick = true;
    if (!isClick || !(isRelease || event->type() == QEvent::MouseMove)) return false;
    const auto* mouse = static_cast<const QMouseEvent*>(event);
    const QPointF began = mouse->points().first().globalPressPosition(),
                  way = mouse->globalPosition() - began;
    isClick = (isRelease || mouse->buttons()) && way.manhattanLength() < QApplication::startDragDistance();
    // Of headers only the columns' may change: a click may make one a little wider.
    const auto* header = qobject_cast<QHeaderView*>(receiver->parent());
    if (!isClick || way.isNull() || !qobject_cast<QAbstractItemView*>(receiver->parent()) ||
        (header && header->orientation() == Qt::Horizontal))
        return false;
    if (isRelease) {
        QMouseEvent there(event->type(), static_cast<QWidget*>(receiver)->mapFromGlobal(began), began,
                          mouse->button(), mouse->buttons(), mouse->modifiers());
        QApplication::sendEvent(receiver, &there);
    }
    return true;
}

// The menu's shortcut doesn't reach a dialog, whose question may name a place in the help.
static bool AsksForHelp(const QObject* receiver, const QEvent* event) {
    if (event->type() != QEvent::KeyPress || !receiver->isWidgetType() ||
        static_cast<const QKeyEvent*>(event)->key() != Qt::Key_F1)
        return false;
    const QWidget* modal = QApplication::activeModalWidget();
    return dynamic_cast<const Window*>(modal) || qobject_cast<const QMessageBox*>(modal);
}

// The first key or click of a day in a window that stayed open
static bool IsTakenByDate(QObject* receiver, const QEvent* event) {
    if ((event->type() != QEvent::KeyPress && event->type() != QEvent::MouseButtonPress) ||
        !receiver->isWidgetType())
        return false;
    bool taken = false;
    for (auto* at = static_cast<QWidget*>(receiver); at; at = at->isWindow() ? nullptr : at->parentWidget())
        if (auto* window = dynamic_cast<Window*>(at)) {
            SayErrors([&] { taken = window->IsTakenByDate(static_cast<QWidget*>(receiver), *event); });
            break;
        }
    return taken;
}

namespace {

class Look : public QProxyStyle {
public:
    using QProxyStyle::polish;
    using QProxyStyle::QProxyStyle;
    // Where a desktop colors open fields as grey as locked ones, they get light and what is around them darker. Dark
    // schemes stay what they are, and so does high contrast, which is white.
    void polish(QPalette& colors) override {
        QProxyStyle::polish(colors);
        const QColor window = colors.color(QPalette::Window), field = colors.color(QPalette::Light);
        if (colors.color(QPalette::Disabled, QPalette::Base) != colors.color(QPalette::Base) ||
            window.lightness() < 128 || window.lightness() > 252)
            return;
        const QColor around = Mixed(window, colors.color(QPalette::Text), 0.08);
        for (QPalette::ColorRole role : {QPalette::Window, QPalette::Button}) colors.setColor(role, around);
        colors.setColor(QPalette::Base, field);
        colors.setColor(QPalette::AlternateBase, Mixed(field, around, 0.3));
        for (QPalette::ColorRole role : {QPalette::Base, QPalette::AlternateBase})
            colors.setColor(QPalette::Disabled, role, around);
    }
    // A maximized window keeps its title bar: in the menu bar its buttons would take the room of menus.
    int styleHint(StyleHint hint, const QStyleOption* option, const QWidget* widget,
                  QStyleHintReturn* more) const override {
        return hint == SH_Workspace_FillSpaceOnMaximize
                   ? 1
                   : QProxyStyle::styleHint(hint, option, widget, more);
    }
};

} // namespace

Application::Application(int& argumentCount, char** arguments) : QApplication(argumentCount, arguments) {
    const QString name = style()->name(); // the desktop's; Breeze has too little room for the windows
    setStyle(new Look(name == u"breeze" ? QStringLiteral("fusion") : name));
    installEventFilter(this);
    // Others can save whenever the program waits for its user, be it in a message, a dialog or a list.
    connect(QAbstractEventDispatcher::instance(), &QAbstractEventDispatcher::aboutToBlock, this,
            &ReadLock::EndAll);
}

bool Application::notify(QObject* receiver, QEvent* event) {
    if (AsksForHelp(receiver, event)) {
        SayErrors(CommandOf(QStringLiteral("mnuContents")));
        return true;
    }
    if (IsStrayClick(receiver, event) || IsSlip(receiver, event) || IsTakenByDate(receiver, event))
        return true;
    // Tips show names, which may come from outside.
    if (auto* tip = event->type() == QEvent::Polish ? qobject_cast<QLabel*>(receiver) : nullptr;
        tip && tip->windowType() == Qt::ToolTip)
        tip->setTextFormat(Qt::PlainText);
    bool taken = true;
    SayErrors([&] { taken = QApplication::notify(receiver, event); });
    return taken;
}

// Sees a key also on its way from a field to the window.
bool Application::eventFilter(QObject* receiver, QEvent* event) {
    if (!IsForWindow(receiver, event)) return false;
    event->ignore();
    return true;
}

Dialogs::Dialogs() {
    SetUserInterface(this);
}

Dialogs::~Dialogs() {
    SetUserInterface(nullptr);
}

int Dialogs::Message(const QString& text, int flags, const QString& title) {
    const AskPointer ask;
    QMessageBox box(Parent());
    box.setWindowTitle(title);
    box.setTextFormat(Qt::PlainText);
    box.setText(QString(text).replace(u'\r', u'\n'));
    switch (flags & 0x70) {
    case StopIcon:
        box.setIcon(QMessageBox::Critical);
        break;
    case QuestionIcon:
        box.setIcon(QMessageBox::Question);
        break;
    case ExclamationIcon:
        box.setIcon(QMessageBox::Warning);
        break;
    case InformationIcon:
        box.setIcon(QMessageBox::Information);
    }
    QList<std::pair<QPushButton*, int>> buttons;
    const auto add = [&](const char* caption, QMessageBox::ButtonRole role, int answer) {
        buttons.append({box.addButton(QString::fromLatin1(caption), role), answer});
    };
    const int kind = flags & 7;
    if (kind == YesNo || kind == YesNoCancel || kind == YesAllNo)
        add("&Yes", QMessageBox::YesRole, AnswerYes);
    if (kind == YesAllNo) add("Yes to &All", QMessageBox::YesRole, AnswerAll);
    if (kind == YesNo || kind == YesNoCancel || kind == YesAllNo) add("&No", QMessageBox::NoRole, AnswerNo);
    if (kind == RetryCancel) add("&Retry", QMessageBox::AcceptRole, AnswerRetry);
    if (kind == OKOnly || kind == OKCancel) add("OK", QMessageBox::AcceptRole, AnswerOK);
    if (kind == OKCancel || kind == RetryCancel || kind == YesNoCancel)
        add("Cancel", QMessageBox::RejectRole, AnswerCancel);
    const int second = kind == OKOnly ? 0 : kind == YesAllNo ? 2 : 1; // never "Yes to All"
    box.setDefaultButton(buttons[flags & SecondButtonDefault ? second : 0].first);
    box.setEscapeButton(buttons.last().first);
    DrawIcon(box);
    FitTitle(box);
    FitLists(box);
    box.defaultButton()->setFocus();
    box.exec();
    for (const auto& [button, answer] : buttons)
        if (box.clickedButton() == button) return answer;
    return buttons.last().second;
}

void Dialogs::ProgressBegan(const QString& task, int total, bool mayCancel) {
    if (!progress) progress = std::make_unique<ProgressWindow>();
    progress->Begin(task, total, mayCancel);
}

bool Dialogs::ProgressMade(int done) {
    return progress->Made(done);
}

void Dialogs::ProgressReached(const QString& item) {
    progress->Reached(item);
}

void Dialogs::ProgressEnded() {
    if (progress->End()) progress.reset();
}
