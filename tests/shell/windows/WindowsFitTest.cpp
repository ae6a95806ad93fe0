/*
 * Measures the windows that the menus open and fails where one is too large for the screen, stands
 * out of the main window or cuts a label, button, field or table cell. LookAtAll hands each window
 * to LookAt, which turns the pages of its tabs and leaves the measuring to LookAtPage and
 * LookAtCells. Modal windows that open on the way come in through the event filter, are measured
 * alike and then closed. Problems end up in Expect, which reports the same one once.
 */
#include "MenuWindows.h"

namespace {

// Says as little as it may, and looks at every window that comes up.
class Looker : public QObject, public UserInterface {
public:
    explicit Looker(const QSize& room) : Room(room) {
        SetUserInterface(this);
        qApp->installEventFilter(this);
    }
    ~Looker() override { SetUserInterface(nullptr); }

    QString Item;
    const QSize Room;
    bool TablesMayScroll = false;

    int Message(const QString&, int flags, const QString&) override {
        // The whole YesNo mask must be set for a No; a message that shares only some of its bits
        // gets Cancel.
        return (flags & YesNo) == YesNo ? AnswerNo : AnswerCancel;
    }
    void ProgressBegan(const QString&, int, bool) override {}
    bool ProgressMade(int) override { return true; }
    void ProgressEnded() override {}

    bool eventFilter(QObject* object, QEvent* event) override {
        auto* other = qobject_cast<QWidget*>(object);
        if (event->type() != QEvent::Show || !other || !other->isModal()) return false;
        auto* window = dynamic_cast<Window*>(other);
        if (!window) // of the system, as for files
            QTimer::singleShot(0, other, [other] { other->close(); });
        else
            QTimer::singleShot(0, window, [this, window] {
                // The size that the window asks for is held against the room first and then
                // applied, so that LookAt judges the layout at that size. Done comes last, as
                // hidden parts would be skipped.
                const QSize wanted = window->sizeHint();
                Expect(wanted.width() <= Room.width() && wanted.height() <= Room.height(), *window,
                       QStringLiteral("is larger than the screen"));
                window->resize(wanted);
                LookAt(*window);
                window->Done(false);
            });
        return false;
    }

    void LookAt(Window& window) {
        Settle();
        const QList<QTabWidget*> tabs = window.findChildren<QTabWidget*>();
        if (tabs.isEmpty()) return LookAtPage(window);
        // Only the first tab widget found is paged. Parts on the other pages are not visible and
        // are passed over, so each page has to be brought up and settled before it is measured.
        for (int page = 0; page < tabs.first()->count(); ++page) {
            tabs.first()->setCurrentIndex(page);
            Settle();
            LookAtPage(window);
        }
    }

private:
    void Expect(bool good, const QWidget& window, const QString& problem) {
        // The text with Item and title is the key in told, so a label cut on three tabs of one
        // window fails once.
        const QString found = Item + u' ' + window.windowTitle() + QStringLiteral(": ") + problem;
        if (good || told.contains(found)) return;
        told << found;
        ADD_FAILURE() << qPrintable(found);
    }

    void LookAtPage(Window& window) {
        // With TW_PICTURES set to a folder, each page is also saved as a picture. The running
        // number keeps the pages of one Item apart.
        if (const QString folder = qEnvironmentVariable("TW_PICTURES"); !folder.isEmpty()) {
            QDir().mkpath(folder);
            window.grab().save(QStringLiteral("%1/%2-%3.png").arg(folder, Item).arg(++pictures));
        }
        // The geometry of a subwindow is in the coordinates of its parent, hence the comparison
        // with the parent's own rect.
        if (const auto* frame = qobject_cast<QMdiSubWindow*>(window.parentWidget()))
            Expect(frame->parentWidget()->rect().contains(frame->geometry()), window,
                   QStringLiteral("stands out of the main window"));
        const QSize least = window.minimumSizeHint();
        Expect(least.width() <= window.width() && least.height() <= window.height(), window,
               QStringLiteral("hides a part of itself"));
        for (const auto* label : window.findChildren<QLabel*>()) {
            if (!label->isVisible() || label->text().isEmpty()) continue;
            // Wrapped text is cut when it needs more height than the label has at its width. Other
            // text is held against the visible region, which also leaves out what a parent clips:
            // a label that wants 120 and is 120 wide, but shows only 100, is cut.
            const bool isCut =
                label->wordWrap() ? label->heightForWidth(label->width()) > label->height()
                                  : label->sizeHint().width() > label->visibleRegion().boundingRect().width();
            Expect(!isCut, window, QStringLiteral("cuts \"%1\"").arg(label->text()));
        }
        // Only the text is measured, without icon or frame, and TextShowMnemonic keeps the
        // ampersand of a shortcut out of the width.
        for (const auto* button : window.findChildren<QAbstractButton*>())
            if (button->isVisible() && !button->text().isEmpty())
                Expect(button->fontMetrics().size(Qt::TextShowMnemonic, button->text()).width() <=
                           button->width(),
                       window, QStringLiteral("cuts \"%1\"").arg(button->text()));
        // A field 100 wide may hold text up to 94. Fields with another echo mode are skipped,
        // since they don't show their text as it is.
        for (const auto* line : window.findChildren<QLineEdit*>())
            if (line->isVisible() && line->echoMode() == QLineEdit::Normal)
                Expect(line->fontMetrics().horizontalAdvance(line->text()) <= line->width() - 6, window,
                       QStringLiteral("has no room for \"%1\" in %2").arg(line->text(), line->objectName()));
        for (const auto* view : window.findChildren<QAbstractItemView*>())
            if (view->isVisible()) LookAtCells(window, *view);
    }

    void LookAtCells(const QWidget& window, const QAbstractItemView& view) {
        Expect(view.horizontalScrollBar()->maximum() == 0 || TablesMayScroll, window,
               view.objectName() + QStringLiteral(" is wider than its place"));
        const QAbstractItemModel* model = view.model();
        if (!model) return;
        for (int column = 0; column < model->columnCount(); ++column) {
            // The first 200 rows have to do, which bounds the time for long tables. Cells without
            // a width, as in hidden columns, are passed over.
            for (int row = 0; row < std::min(model->rowCount(), 200); ++row) {
                const QModelIndex cell = model->index(row, column);
                const int width = view.visualRect(cell).width();
                const QString text = cell.data().toString();
                if (width > 0)
                    Expect(view.fontMetrics().horizontalAdvance(text) + 4 <= width, window,
                           QStringLiteral("%1 cuts \"%2\" under %3")
                               .arg(view.objectName(), text,
                                    model->headerData(column, Qt::Horizontal).toString()));
            }
        }
    }

    QStringList told;
    int pictures = 0;
};

} // namespace

static void LookAtAll(Looker& looker) {
    ThroughTheMenus(looker.Room, looker.Item, [&looker](Window& window) {
        looker.LookAt(window);
        auto* entries = dynamic_cast<EntryWindow*>(&window);
        if (!entries) return;
        // Entry windows are looked at a second time with an entry opened, because filled fields
        // need more room than empty ones.
        OpenSomeEntry(*entries, looker.Item);
        looker.LookAt(window);
    });
}

TEST(WindowsFit, ThoseOfTheMenusShowAllThatTheyHold) {
    Looker looker({1280, 800});
    LookAtAll(looker);
}

TEST(WindowsFit, AlsoWithLargerLettersOnASmallScreen) {
    const QFont usual = QApplication::font();
    QFont large = usual;
    large.setPointSizeF(usual.pointSizeF() * 1.25);
    // The font belongs to the whole application, so it is set before any window is built and put
    // back at the end. Failures reported by Expect don't leave the test early, so that last line
    // is still reached.
    QApplication::setFont(large);
    Looker looker({1366, 712}); // beside a title bar and a panel
    looker.TablesMayScroll = true;
    LookAtAll(looker);
    QApplication::setFont(usual);
}
