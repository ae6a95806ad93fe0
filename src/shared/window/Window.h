#pragma once

#include "shared/Messages.h"
#include "shared/clsMultiUser.h"
#include "shared/window/Form.h"
#include <memory>

class QEventLoop;
class QPushButton;
class QTabWidget;

// The property of a button that is meant to be pressed repeatedly, as one that moves a row. On others a double click
// counts once.
constexpr char Repeats[] = "repeats";

// The base of all windows: fields in a form above, buttons in a row below, and the keyboard as bookkeepers
// know it. Enter presses the default button, or moves on when the user's preference says so, then also from the
// buttons among the fields of an EntryWindow and between TwoLists; the arrow keys move up and down the fields,
// Ctrl+PageUp and Ctrl+PageDown turn the pages, Esc leaves.
//
// A field is finished (put in form, stored, checked) when the user leaves it for another field or presses a
// button; when its check refuses, neither happens. Buttons that leave the window finish nothing, and neither
// does a message box or another program that takes the focus.
class Window : public QWidget {
public:
    explicit Window(const QString& caption);
    ~Window() override;

    Form& Body() { return *body; }
    // The action runs when the field in which the user stands has been finished.
    QPushButton* Button(const char* name, const QString& caption, std::function<void()> action);
    // The button for Esc, which meets no check; it closes the window unless it has an action of its own.
    QPushButton* ExitButton(const char* name, const QString& caption, std::function<void()> action = {});
    // Pressed by Enter, unless the user lets Enter move between fields. It is also where Tab leads from the last field.
    void SetDefault(QPushButton* button);
    // Where Tab leads from the last field when that is another button, or Enter presses none.
    void SetFirst(QPushButton* button) { firstButton = button; }
    // "OK" and "Cancel" of a window that was opened over another; OK ends it when the function gives true.
    // One that stands by itself asks when it is closed otherwise with changes, by Esc too.
    QPushButton* OKAndCancel(std::function<bool()> accept); // gives "OK"

    // Shows it over the window at work, which waits; true when it ended with Done().
    bool Run();
    void Done(bool result = true);
    void Close(); // asks MayClose first
    // Whether that would ask nothing and has no work to end. Such a window stays open until the program has ended.
    virtual bool IsAtRest() { return false; }

    int Message(const QString& text, int flags = InformationIcon) { // under the window's caption
        return AppMsgBox(text, flags, windowTitle());
    }
    bool AskCarefully(const QString& question, int icon = QuestionIcon) { // No is the default
        return ::AskCarefully(question, windowTitle(), icon);
    }
    void Tell(const QString& text, int flags = InformationIcon) const { // under RefusalTitle
        AppMsgBox(text, flags, RefusalTitle.isEmpty() ? windowTitle() : RefusalTitle);
    }
    // Tells why something can't be; gives false. With a part it leads the user to what is to be changed.
    bool Refuse(const QString& reason, int flags = InformationIcon) const {
        Tell(reason, flags);
        return false;
    }
    bool Refuse(const QString& reason, InputPart& part, int flags = InformationIcon) const {
        Refuse(reason, flags);
        part.FocusHere();
        return false;
    }

    bool FinishField(); // false: a check holds the user
    void ShowFields();  // the bound fields, from their records
    const std::vector<std::unique_ptr<Entry>>& Entries() const { return entries; }
    QList<EntryGrid*> Grids() const;
    void FocusFirstIn(QWidget* place); // a page or a frame
    QList<QWidget*> Order() const;     // the fields and buttons as they stand, on all tab pages

    // Opened on an earlier day, it takes the processing date of this one, unless it holds an entry.
    void FollowDay();
    // A key or a click that begins work here asks for that date first, when it is due. True: it was no text, and does
    // nothing else, since the user has yet to see what the date has changed.
    bool IsTakenByDate(QWidget* at, const QEvent& event);

    HeldLock Lock;        // ends with the window
    QString RefusalTitle; // of Tell and Refuse; else the caption
    // Whether the user still has the right to the menu item that opened it; tells him if not. Asked before an entry is
    // opened or a report printed, so that what was begun can be finished.
    std::function<bool()> MayUse = [] { return true; };

    QSize sizeHint() const override;

protected:
    // Asked by every way of closing. What it throws keeps the window open, but the next try closes it: the books may stay
    // out of reach.
    virtual bool MayClose();
    // For its question whether to save: whether the answer lets the window close. A save that fails never does.
    bool MayLeave(int answer, const std::function<bool()>& save);
    // Does what follows the saved work, such as its reports. When that fails, the user is told not to repeat the work, and the
    // window closes. False then.
    bool AfterSave(const std::function<void()>& rest);
    // Asked when Esc, or closing it other than by its buttons, would throw away what was entered; blank: nothing.
    virtual QString GiveUpQuestion() { return {}; }
    QString GiveUpChanges() const { return changed ? QStringLiteral("Discard your changes?") : QString(); }
    virtual void UserChanged() { changed = true; } // the user changed a field or a grid

    // Something was begun here that stays as it was typed, and keeps the date by which it was begun.
    virtual bool HoldsEntry() { return !GiveUpQuestion().isEmpty(); }
    // The processing date is another one than when the window proposed its dates.
    virtual void DateMoved(const QDate& former);
    void Propose(Entry& date, const QDate& former); // anew, unless the user typed another one

    bool event(QEvent* event) override;
    void closeEvent(QCloseEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void showEvent(QShowEvent* event) override;
    void hideEvent(QHideEvent* event) override;
    bool focusNextPrevChild(bool next) override;

private:
    friend class Entry;
    friend class EntryGrid;
    friend class EntryWindow;
    friend class Form;
    Entry& Own(std::unique_ptr<Entry> entry);
    void AddPart(InputPart* part) { parts.push_back(part); }
    InputPart* PartOf(const QWidget* widget) const;
    QList<QWidget*> Parts() const; // like Order, also those that cannot take the focus now
    QWidget* NextInOrder(bool next) const;
    bool MayGiveUp();
    void TurnTo(QWidget* widget); // to the tab page on which it stands
    void TurnPage(int step);
    void TurnPage(QTabWidget& tabs, int page); // unless a check holds the user
    QWidget* MeantBy(const QKeySequence& keys) const;
    bool EnterPasses(const QPushButton& button) const;

    void FocusMoved(QWidget* now);
    bool Settle(); // finishes the field from which the mouse took the focus
    bool Finish(InputPart* part);
    void Enter(InputPart* part);
    bool Act(const std::function<void()>& action); // false: it failed

    Form* body;
    QWidget* buttonRow;
    QPushButton* defaultButton = nullptr;
    QPushButton* firstButton = nullptr; // after the fields
    QPushButton* exitButton = nullptr;
    std::vector<std::unique_ptr<Entry>> entries;
    std::vector<InputPart*> parts;
    InputPart* current = nullptr; // where the user types
    QPointer<QWidget> waiting;    // has the focus while the field before it is still to be finished
    QPointer<QWidget> hiddenAt;   // gets the focus back when the window, now minimized, is seen again
    int busy = 0;                 // the program moves the focus itself
    QMetaObject::Connection focusConnection;
    bool finishing = false;       // a check runs
    int sideButtons = -1;         // buttons made from now on stand at the left; -1: not yet
    std::function<bool()> accept; // of "OK"
    bool changed = false;         // by the user
    bool leaves = false;          // by a button for it
    QEventLoop* loop = nullptr;
    bool result = false, ended = false;
    QDate day, date;        // of the computer and of the books, when it proposed its dates
    bool hasStayed = false; // since the last try to close it failed
    bool closed = false;    // the focus that Qt moves while it hides the window means nothing
};

QString CaptionOver(const QWidget* part); // of the window that it stands in, for messages
