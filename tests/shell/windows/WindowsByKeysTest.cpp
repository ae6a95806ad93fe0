/*
 * Goes through the windows of the menus by key presses and fails when one traps the focus, brings
 * up a message or a modal window, has something to save or outlives Escape. Visitor is both the
 * user interface that gets the messages and an event filter on the application, so it learns of
 * what comes up while a key press is still being handled. The flags visiting and choosing decide
 * whether a modal window is a problem or the answer to F2.
 */
#include "MenuWindows.h"

namespace {

// Goes through windows with the keys, as somebody does who only looks.
class Visitor : public QObject, public UserInterface {
public:
    Visitor() {
        SetUserInterface(this);
        qApp->installEventFilter(this);
    }
    ~Visitor() override { SetUserInterface(nullptr); }

    QString Item;

    int Message(const QString& text, int, const QString&) override {
        if (visiting) Tell(QStringLiteral("says: ") + text);
        return AnswerNo;
    }
    void ProgressBegan(const QString&, int, bool) override {}
    bool ProgressMade(int) override { return true; }
    void ProgressEnded() override {}

    // Enter takes what the windows propose that F2 opens; no other may come up.
    bool eventFilter(QObject* object, QEvent* event) override {
        auto* other = qobject_cast<QWidget*>(object);
        if (event->type() != QEvent::Show || !other || !other->isModal()) return false;
        // The show event comes before the window can take keys, so the work waits for the event
        // loop. With other as the context, the call is dropped if the window is destroyed first.
        QTimer::singleShot(0, other, [this, other] {
            if (visiting && !choosing) Tell(QStringLiteral("opens ") + other->windowTitle());
            const QPointer<Window> window = dynamic_cast<Window*>(other);
            if (!window) {
                other->close();
                return;
            }
            if (choosing) {
                window->activateWindow();
                Settle();
                for (int i = 0; i < 3 && window && window->isVisible(); ++i) Press(Qt::Key_Return);
                if (!window || !window->isVisible()) return;
                Tell(QStringLiteral("is held by ") + window->windowTitle());
            }
            window->Done(false);
        });
        return false;
    }

    void Visit(Window& window) {
        auto* entries = dynamic_cast<EntryWindow*>(&window);
        if (entries) OpenSomeEntry(*entries, Item);
        Session().EnterMovesBetweenFields = visiting = true;
        window.activateWindow();
        Settle();
        GoThrough(window, entries ? Qt::Key_Return : Qt::Key_Tab);
        if (entries) TakeAllAgain(*entries);
        const QPointer<Window> open(&window);
        for (int i = 0; i < 3 && open; ++i) Press(Qt::Key_Escape); // the entry, its key, the window
        if (open) Tell(QStringLiteral("stays open"));
        visiting = false;
    }

private:
    void Tell(const QString& problem) { // the first one of each window
        // Only the last Item is kept, so a second problem under the same Item stays silent.
        if (std::exchange(told, Item) == Item) return;
        ADD_FAILURE() << qPrintable(Item) << ' ' << qPrintable(problem) << " ("
                      << (Focus() ? qPrintable(Focus()->objectName()) : "") << ')';
    }

    // To the buttons at the bottom, through a table by its last row
    void GoThrough(Window& window, Qt::Key key) {
        window.FocusFirstIn(&window.Body());
        const QWidget* last = nullptr;
        for (int presses = 0; window.Body().isAncestorOf(Focus()); ++presses) {
            if (presses > 400) return Tell(QStringLiteral("holds the user"));
            // Ctrl+End is pressed only when the focus has just come into the table. From then on
            // last equals the focus and the key goes through the last row; a long table could
            // otherwise use up the 400 presses.
            if (Focus() != last && dynamic_cast<EntryGrid*>(Focus())) Press(Qt::Key_End, Qt::ControlModifier);
            last = Focus();
            Press(key);
        }
    }

    // Puts back the values that are already there, so Save must still be disabled afterwards.
    // While choosing is set, eventFilter answers modal windows with Enter instead of reporting
    // them.
    void TakeAllAgain(EntryWindow& window) {
        choosing = true;
        for (const auto& entry : window.Entries()) {
            if (entry->IsBlank() || !entry->Rules().Offers() || !entry->Widget()->isEnabled()) continue;
            entry->Focus();
            Press(Qt::Key_F2);
            if (QApplication::activePopupWidget()) Press(Qt::Key_Return);
        }
        choosing = false;
        if (Find(window, "btnSave").isEnabled()) Tell(QStringLiteral("has changes"));
    }

    bool visiting = false, choosing = false;
    QString told;
};

} // namespace

TEST(WindowsByKeys, WhoOnlyLooksGetsThroughAndChangesNothing) {
    Visitor visitor;
    ThroughTheMenus({1280, 800}, visitor.Item, [&visitor](Window& window) { visitor.Visit(window); });
}
