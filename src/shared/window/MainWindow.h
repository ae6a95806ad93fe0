#pragma once

#include "shared/window/Window.h"

class QMdiArea;

// What the modules' windows and the main window know of each other.

// A menu item's work, told by the module that does it, in the .cpp file of the window that it opens:
//
//     static const Command chart("mnuGLAccounts", [] { OpenWindow<frmGLAccount>(); });
//
// The main window has checked the user's access before, and done what else the item requires: override,
// backup, lock (src/shell/windows/Menus.cpp). The lock passes to the window that the work opens. A condition
// is asked before all that but the access; it says itself what is missing. An item without a command is
// disabled. A command holds as long as it lives; then the item has its former one again, as after a test.
class Command {
public:
    Command(const char* menuItem, std::function<void()> work) : Command(menuItem, {}, std::move(work)) {}
    Command(const char* menuItem, std::function<bool()> condition, std::function<void()> work);
    ~Command() { takeBack(); }

private:
    std::function<void()> takeBack;
};
std::function<void()> CommandOf(const QString& menuItem); // empty: none
bool ConditionOf(const QString& menuItem);                // asks it
QStringList KnownCommands();

// The hourglass, as long as it lives. A window has it by itself while it works (Window::Act).
class WaitPointer {
public:
    WaitPointer();
    ~WaitPointer();
    WaitPointer(const WaitPointer&) = delete;
    WaitPointer& operator=(const WaitPointer&) = delete;
};
// The usual pointer again while the user is asked something on the way.
class AskPointer {
public:
    AskPointer();
    ~AskPointer();
    AskPointer(const AskPointer&) = delete;
    AskPointer& operator=(const AskPointer&) = delete;

private:
    int waiting = 0;
};

// Opens a window in the main window, or brings forward the one that is open; each kind stands open once.
void Open(Window* window); // takes it over
QList<Window*> OpenWindows();
void BringForward(QWidget* window);
template <class Kind, class... Arguments> Kind& OpenWindow(Arguments&&... arguments) {
    for (Window* window : OpenWindows())
        if (Kind* open = dynamic_cast<Kind*>(window)) {
            BringForward(open);
            return *open;
        }
    const WaitPointer wait;
    Kind* window = new Kind(std::forward<Arguments>(arguments)...);
    Open(window);
    return *window;
}

// Asks for the processing date as the log-in does, when that is due again, as on a new day: before a command, and before
// the first entry in a window that stayed open. True: it was asked.
bool AskForDate();

// Makes an open window high enough for texts that have appeared in it.
void GrowToFit(Window& window);

// The status line: what the field expects, and what has just happened.
void ShowHint(const QString& text);
void ShowStatus(const QString& text);
// What a process has done, once all else is over that may write there: "4 invoices processed: $7,456.70". What it did to
// none isn't named.
struct Outcome {
    qsizetype Count;
    const char *What, *Done; // "invoice", "processed"
    Money Amount = {};
};
void ShowOutcome(std::initializer_list<Outcome> outcomes);

// For the main window itself.
void SetWorkArea(QMdiArea* area);
QMdiArea* WorkArea(); // null without a main window
void SetStatusLine(std::function<void(int panel, const QString& text)> show);
void SetDateQuestion(std::function<bool()> askIfDue);
