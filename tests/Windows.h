#pragma once

#include "Company.h"
#include "shared/window/EntryWindow.h"
#include "shared/window/MainWindow.h"
#include <QtTest>
#include <QtWidgets>

// Drives windows as a person does: keys go where the focus is, buttons are clicked by the name of the widget.
//
//     class JobsTest : public WindowTest {};
//     TEST_F(JobsTest, …) {
//         frmJCJob& window = OpenWindow<frmJCJob>();
//         TypeIn(window, "fldJob", "12");
//         Press(Qt::Key_Tab);
//         User.Expect("Cancel this entry?", AnswerYes);
//         WhenOpens<frmAddJob>([](frmAddJob& add) { Click(add, "btnOK"); });
//         Click(window, "btnCancel");
//     }
//
// A message or a modal window that nothing expects fails the test.

inline void Settle() {
    QApplication::processEvents();
    QApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
}

template <class Kind = QWidget> Kind& Find(QWidget& window, const char* name) {
    for (QObject* child : window.findChildren<QObject*>(QString::fromLatin1(name)))
        if (auto* found = dynamic_cast<Kind*>(child)) return *found;
    throw std::runtime_error(std::string("There is no ") + name);
}

inline QWidget* Focus() {
    if (QWidget* popup = QApplication::activePopupWidget())
        return popup->focusWidget() ? popup->focusWidget() : popup;
    return QApplication::focusWidget();
}

inline void Press(Qt::Key key, Qt::KeyboardModifiers modifiers = Qt::NoModifier) {
    ASSERT_TRUE(Focus()) << "No widget has the focus";
    QTest::keyClick(Focus(), key, modifiers);
    Settle();
}

inline void Type(const QString& text) {
    for (QChar key : text) {
        ASSERT_TRUE(Focus()) << "No widget has the focus";
        QTest::keyClick(Focus(), key.toLatin1());
    }
    Settle();
}

inline void Click(QWidget& window, const char* name) {
    QWidget& widget = Find(window, name);
    ASSERT_TRUE(widget.isVisible()) << name << " is not shown";
    ASSERT_TRUE(widget.isEnabled()) << name << " is disabled";
    if (!widget.isActiveWindow()) {
        widget.activateWindow();
        Settle();
    }
    if (qobject_cast<QAbstractButton*>(&widget)) // on its text, not beside it
        QTest::mouseClick(&widget, Qt::LeftButton, {},
                          {std::min(12, widget.width() / 2), widget.height() / 2});
    else
        QTest::mouseClick(&widget, Qt::LeftButton);
    Settle();
}

// A click during which the hand moves, or the second one of a double click.
inline void Slip(QWidget& widget, const QPoint& from, const QPoint& to, bool isSecond = false) {
    if (isSecond)
        QTest::mouseDClick(&widget, Qt::LeftButton, {}, from);
    else
        QTest::mousePress(&widget, Qt::LeftButton, {}, from);
    Settle(); // the window takes notice while the button is down
    QMouseEvent move(QEvent::MouseMove, to, widget.mapToGlobal(to), Qt::NoButton, Qt::LeftButton, {});
    QApplication::sendEvent(&widget, &move);
    QTest::mouseRelease(&widget, Qt::LeftButton, {}, to);
    Settle();
}

// Goes to a field with the mouse and types over what stands there.
inline void TypeIn(QWidget& window, const char* name, const QString& text) {
    Click(window, name);
    if (auto* line = qobject_cast<QLineEdit*>(Focus())) line->selectAll();
    Type(text);
}

// Alt and a letter, as it is underlined on a button. The button springs back a moment later.
inline void PressAlt(Qt::Key key) {
    QTest::keyClick(Focus(), key, Qt::AltModifier);
    const auto released = [] {
        const QWidgetList widgets = QApplication::allWidgets();
        return std::none_of(widgets.begin(), widgets.end(), [](const QWidget* widget) {
            const auto* button = qobject_cast<const QAbstractButton*>(widget);
            return button && button->isDown();
        });
    };
    EXPECT_TRUE(QTest::qWaitFor(released));
    Settle();
}

inline QString Shown(QWidget& window, const char* name) {
    QWidget& widget = Find(window, name);
    if (auto* line = qobject_cast<QLineEdit*>(&widget)) return line->text();
    if (auto* label = qobject_cast<QLabel*>(&widget)) return label->text();
    if (auto* list = qobject_cast<QComboBox*>(&widget)) return list->currentText();
    if (auto* memo = qobject_cast<QPlainTextEdit*>(&widget)) return memo->toPlainText();
    if (auto* button = qobject_cast<QAbstractButton*>(&widget))
        return button->isCheckable() ? QString::fromLatin1(button->isChecked() ? "Yes" : "No")
                                     : button->text();
    throw std::runtime_error(std::string(name) + " shows no text");
}

// A grid's row as one line, "M|     7|$12.00", without the hidden columns.
inline QString GridRow(const QAbstractItemView& grid, int row) {
    QStringList cells;
    const auto* table = qobject_cast<const QTableView*>(&grid);
    for (int column = 0; column < grid.model()->columnCount(); ++column)
        if (!table || !table->isColumnHidden(column))
            cells << grid.model()->index(row, column).data().toString();
    return cells.join(u'|');
}

// Saves the window as it looks, also at doubled font size, when TW_PICTURES names a folder.
inline void Picture(QWidget& window, const QString& name) {
    const QString folder = qEnvironmentVariable("TW_PICTURES");
    if (folder.isEmpty()) return;
    QDir().mkpath(folder);
    Settle();
    window.grab().save(QStringLiteral("%1/%2.png").arg(folder, name));
    const QFont normal = QApplication::font();
    QList<std::pair<QPointer<QWidget>, QSize>> sizes; // the larger font makes other windows grow too
    for (QWidget* open : QApplication::topLevelWidgets()) sizes.append({open, open->size()});
    QFont large = normal;
    large.setPointSizeF(normal.pointSizeF() * 2);
    QApplication::setFont(large);
    Settle();
    for (QWidget* widget : window.findChildren<QWidget*>())
        widget->updateGeometry(); // else layouts keep old sizes
    Settle();
    QWidget* frame = qobject_cast<QMdiSubWindow*>(window.parentWidget());
    if (!frame) frame = &window;
    const QSize own = frame->size();
    frame->resize(frame->sizeHint().expandedTo(own));
    Settle();
    window.grab().save(QStringLiteral("%1/%2-large.png").arg(folder, name));
    QApplication::setFont(normal);
    Settle();
    for (QWidget* widget : QApplication::allWidgets()) widget->updateGeometry();
    Settle();
    for (const auto& [open, size] : sizes)
        if (open) open->resize(size);
    if (frame != &window) frame->resize(own);
}

// Alt and a letter means one thing.
inline void ExpectOwnLetters(const QString& place, const QStringList& captions) {
    QMap<QString, QStringList> of;
    for (const QString& caption : captions)
        if (const QString letter = QKeySequence::mnemonic(caption).toString(); !letter.isEmpty())
            of[letter] << caption;
    for (const QStringList& same : std::as_const(of))
        if (same.size() > 1)
            ADD_FAILURE() << "One letter for several: " << qPrintable(place) << ": "
                          << qPrintable(same.join(QStringLiteral(", ")));
}

// A company with a user at its windows.
class WindowTest : public CompanyTest {
protected:
    WindowTest() {
        qApp->installEventFilter(&watcher);
        QApplication::setKeyboardInputInterval(400); // another test may have changed it
        QWidget nothing;
        QTest::keyClick(&nothing, Qt::Key_Space); // or ended with Ctrl held down
        // Without a window manager nothing places a window at the top left.
        Session().EnterMovesBetweenFields = false;
        SetStatusLine([this](int panel, const QString& text) {
            if (panel == 1) Told = text;
        });
    }
    ~WindowTest() override {
        for (Window* window : OpenWindows()) delete window;
        SetStatusLine({});
        qApp->removeEventFilter(&watcher);
        for (const Watcher::Awaited& awaited : watcher.Expected)
            ADD_FAILURE() << "Never opened: " << awaited.Name;
    }

    // What the user does in the next modal window, which must be of this kind. It must be closed then.
    template <class Kind> void WhenOpens(std::function<void(Kind&)> work) {
        watcher.Expected.append({typeid(Kind).name(),
                                 [](QWidget* window) { return dynamic_cast<Kind*>(window) != nullptr; },
                                 [work](QWidget* window) { work(*dynamic_cast<Kind*>(window)); }});
    }

    QString Told; // on the status line, of what was done last

private:
    class Watcher : public QObject {
    public:
        struct Awaited {
            const char* Name;
            std::function<bool(QWidget*)> Is;
            std::function<void(QWidget*)> Work;
        };
        QList<Awaited> Expected;

        bool eventFilter(QObject* object, QEvent* event) override {
            auto* window = qobject_cast<QWidget*>(object);
            if (event->type() != QEvent::Show || event->spontaneous() || !window) return false;
            if (window->isWindow() && window->isModal())
                QTimer::singleShot(0, window, [this, window] { Opened(window); });
            const bool isPage = qobject_cast<QStackedWidget*>(window->parentWidget());
            for (QWidget* over = window; over && (isPage || over == window); over = over->parentWidget())
                if (dynamic_cast<Window*>(over)) CheckLetters(*over);
            return false;
        }

    private:
        void CheckLetters(const QWidget& window) {
            QStringList captions;
            const auto add = [&](const QWidget* widget, const QString& caption) {
                if (widget && widget->isVisible()) captions << caption;
            };
            for (const auto* button : window.findChildren<QAbstractButton*>()) add(button, button->text());
            for (const auto* label : window.findChildren<QLabel*>()) add(label->buddy(), label->text());
            ExpectOwnLetters(window.windowTitle(), captions);
        }

        void Opened(QWidget* window) {
            if (Expected.isEmpty() || !Expected.first().Is(window)) {
                ADD_FAILURE() << "Unexpected window: " << qPrintable(window->windowTitle());
            } else {
                const Awaited awaited = Expected.takeFirst();
                const QPointer<QWidget> open(window);
                window->activateWindow();
                Settle();
                try {
                    awaited.Work(window);
                } catch (const std::exception& problem) {
                    ADD_FAILURE() << problem.what();
                }
                if (!open || !open->isVisible()) return;
                ADD_FAILURE() << "Left open: " << qPrintable(window->windowTitle());
            }
            if (auto* ours = dynamic_cast<Window*>(window))
                ours->Done(false);
            else
                window->close();
        }
    };
    Watcher watcher;
};
