#include "shared/window/MainWindow.h"

#include <QMdiArea>
#include <QMdiSubWindow>

namespace {

struct KnownCommand {
    std::function<bool()> Condition;
    std::function<void()> Work;
};

QHash<QString, KnownCommand>& Commands() {
    static QHash<QString, KnownCommand> commands;
    return commands;
}

QPointer<QMdiArea> workArea;
std::function<void(int, const QString&)> statusLine;
std::function<bool()> dateQuestion;
QList<QPointer<Window>> openWindows;

} // namespace

Command::Command(const char* menuItem, std::function<bool()> condition, std::function<void()> work) {
    const QString name = QString::fromLatin1(menuItem);
    takeBack = [name, former = Commands().value(name)] {
        if (former.Work)
            Commands().insert(name, former);
        else
            Commands().remove(name);
    };
    Commands().insert(name, {std::move(condition), std::move(work)});
}

std::function<void()> CommandOf(const QString& menuItem) {
    return Commands().value(menuItem).Work;
}

bool ConditionOf(const QString& menuItem) {
    const std::function<bool()> condition = Commands().value(menuItem).Condition;
    return !condition || condition();
}

QStringList KnownCommands() {
    return Commands().keys();
}

WaitPointer::WaitPointer() {
    QGuiApplication::setOverrideCursor(Qt::WaitCursor);
}

WaitPointer::~WaitPointer() {
    QGuiApplication::restoreOverrideCursor();
}

AskPointer::AskPointer() {
    for (; QGuiApplication::overrideCursor(); ++waiting) QGuiApplication::restoreOverrideCursor();
}

AskPointer::~AskPointer() {
    while (waiting-- > 0) QGuiApplication::setOverrideCursor(Qt::WaitCursor);
}

void Open(Window* window) {
    window->setAttribute(Qt::WA_DeleteOnClose);
    openWindows.append(window);
    const QSize wanted = window->testAttribute(Qt::WA_Resized) ? window->size() : QSize();
    // A frame gives the focus to whatever comes first, not only to what is a field.
    if (const QList<QWidget*> order = window->Order(); !order.isEmpty() && !window->focusWidget()) {
        // Not on a button of the form, which would take Enter from the window's main one.
        const auto first = std::find_if(order.begin(), order.end(), [window](QWidget* widget) {
            return !qobject_cast<QPushButton*>(widget) || !window->Body().isAncestorOf(widget);
        });
        (first == order.end() ? order.first() : *first)->setFocus(Qt::OtherFocusReason);
    }
    QMdiSubWindow* frame = workArea ? workArea->addSubWindow(window) : nullptr;
    window->show();
    if (frame) { // in the middle; what needs more than the place there is can be scrolled to
        // Else its fields have their first sizes.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
        const QSize area = workArea->viewport()->size();
        const QSize whole = wanted.isEmpty() ? frame->sizeHint() : frame->size() - window->size() + wanted;
        frame->resize(whole.boundedTo(area).expandedTo(frame->minimumSizeHint()));
        frame->move(std::max(0, (area.width() - frame->width()) / 2),
                    std::max(0, (area.height() - frame->height()) / 2));
    }
    if (!workArea) window->activateWindow();
}

bool AskForDate() {
    const bool asked = dateQuestion && dateQuestion();
    for (Window* window : OpenWindows()) window->FollowDay();
    return asked;
}

void GrowToFit(Window& window) {
    QCoreApplication::sendPostedEvents(nullptr, QEvent::LayoutRequest);
    // What stands around the text, such as a page, keeps its former size else.
    for (QWidget* widget : window.findChildren<QWidget*>()) widget->updateGeometry();
    for (QLayout* layout : window.findChildren<QLayout*>()) layout->invalidate();
    const int wanted =
        window.hasHeightForWidth() ? window.heightForWidth(window.width()) : window.sizeHint().height();
    if (wanted <= window.height()) return;
    auto* frame = qobject_cast<QMdiSubWindow*>(window.parentWidget());
    if (!frame) return window.resize(window.width(), wanted);
    const int room = workArea ? workArea->viewport()->height() : QWIDGETSIZE_MAX;
    frame->resize(frame->width(), std::min(frame->height() + wanted - window.height(), room));
    frame->move(frame->x(), std::clamp(frame->y(), 0, room - frame->height()));
}

QList<Window*> OpenWindows() {
    QList<Window*> open;
    for (const QPointer<Window>& window : std::as_const(openWindows)) {
        const auto* frame = window ? qobject_cast<QMdiSubWindow*>(window->parentWidget()) : nullptr;
        const bool isMinimized = frame && frame->isVisible() && frame->isMinimized(); // that hides the window
        if (window && (window->isVisible() || isMinimized)) open.append(window);
    }
    openWindows.removeIf([](const QPointer<Window>& window) { return !window; });
    return open;
}

void BringForward(QWidget* window) {
    if (auto* frame = qobject_cast<QMdiSubWindow*>(window->parentWidget())) {
        if (frame->isMinimized()) frame->showNormal();
        if (frame->mdiArea()) frame->mdiArea()->setActiveSubWindow(frame);
    } else {
        window->raise();
        window->activateWindow();
    }
}

void ShowHint(const QString& text) {
    if (statusLine) statusLine(0, text);
}

void ShowStatus(const QString& text) {
    if (statusLine) statusLine(1, text);
}

void ShowOutcome(std::initializer_list<Outcome> outcomes) {
    QStringList parts;
    for (const auto& [count, what, done, amount] : outcomes)
        if (count)
            parts << QStringLiteral("%1 %2%3 %4%5")
                         .arg(QString::number(count), QLatin1String(what),
                              QLatin1String(count == 1 ? "" : "s"), QLatin1String(done),
                              amount ? QStringLiteral(": ") + amount.ToText() : QString());
    const QString text = parts.join(QStringLiteral("; "));
    if (!text.isEmpty()) ShowStatus(text.contains(u':') ? text : text + u'.');
}

QMdiArea* WorkArea() {
    return workArea;
}

void SetWorkArea(QMdiArea* area) {
    workArea = area;
    if (!area) return;
    // After a report that was maximized the other windows keep their size.
    area->setOption(QMdiArea::DontMaximizeSubWindowOnActivation);
    // Closing a window leads back to the one before it, not to an older one that may hide it.
    area->setActivationOrder(QMdiArea::ActivationHistoryOrder);
    area->setHorizontalScrollBarPolicy(Qt::ScrollBarAsNeeded);
    area->setVerticalScrollBarPolicy(Qt::ScrollBarAsNeeded);
}

void SetStatusLine(std::function<void(int, const QString&)> show) {
    statusLine = std::move(show);
}

void SetDateQuestion(std::function<bool()> askIfDue) {
    dateQuestion = std::move(askIfDue);
}
