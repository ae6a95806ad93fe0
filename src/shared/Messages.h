#pragma once

#include <QStringList>
#include <functional>
#include <memory>

// How the books speak to the user. The windows, or the script of a test, stand behind it.

inline const QString ProgramTitle = QStringLiteral("Trestlewood");

// Buttons (low three bits), icon and default button of a message, and what its buttons return.
enum MessageFlags {
    OKOnly = 0,
    OKCancel = 1,
    YesNoCancel = 3,
    YesNo = 4,
    RetryCancel = 5,
    YesAllNo = 6,
    StopIcon = 16,
    QuestionIcon = 32,
    ExclamationIcon = 48,
    InformationIcon = 64,
    SecondButtonDefault = 256,
    AlsoPrinted = 512 // information that somebody needs weeks later; dropped when what it says is undone
};
enum MessageAnswer {
    AnswerOK = 1,
    AnswerCancel = 2,
    AnswerRetry = 4,
    AnswerYes = 6,
    AnswerNo = 7,
    AnswerAll = 8
};

class UserInterface {
public:
    virtual ~UserInterface() = default;
    virtual int Message(const QString& text, int flags, const QString& title) = 0;
    virtual void ProgressBegan(const QString& task, int total, bool mayCancel) = 0;
    virtual bool ProgressMade(int done) = 0;        // false once the user cancelled
    virtual void ProgressReached(const QString&) {} // the item at work now
    virtual void ProgressEnded() = 0;
};
// The former one is returned. Without any, messages go to the standard error stream.
UserInterface* SetUserInterface(UserInterface* userInterface);

// Shows a message and returns the button pressed. Inside RunInTransaction information waits for its end, and
// a question ends the attempt: it is asked without a transaction, and the work starts anew with the answer.
int AppMsgBox(const QString& text, int flags = OKOnly, const QString& title = ProgramTitle);
// Between these two, information waits in the same way; a question is asked at once. For ProcessLock.
void HoldMessages();
void TellMessages();
// A question whose Yes takes away or does what is hard to undo, so that an Enter too many must not choose it: No is
// the default.
bool AskCarefully(const QString& question, const QString& title = ProgramTitle, int icon = QuestionIcon);
// A message with a list that may be long and then scrolls. With a file that has all, it names fifteen and how many more
// there are.
QString FirstLines(const QString& heading, const QStringList& lines, const QString& file = {});
QString FirstNames(const QStringList& names, int most); // in one line: "7, 9 and 3 more"
QString NumbersText(const QList<int>& sorted);          // "1001 to 1003, 1007"
// Says why and undoes the work of RunInTransaction, in which it is called.
[[noreturn]] void Abandon(const QString& reason, const QString& title, int icon = InformationIcon);

// Runs what an event has set off, as a key or a menu: an error of the database is said under the title, since
// it must not reach Qt, and what went wrong has been said already when the work was abandoned. False then.
bool SayErrors(const std::function<void()>& work, const QString& title = ProgramTitle);
// The same for what follows saved work, such as its reports. The first error ends it, and tells as well that the work is
// saved and must not be done again. What the user does in a window that opens meanwhile is another matter.
bool AfterSave(const std::function<void()>& rest, const QString& title = ProgramTitle);
bool IsAfterSave();
inline const QString WorkIsSaved = QStringLiteral(
    "Your work is saved.  Please do not enter or process it again: only reports may be missing, and "
    "ledger postings may still wait.  See \"Reports are missing after a process\" in the help.");

// One piece of long work; the window appears only when it lasts.
class Progress {
public:
    Progress(const QString& task, int total, bool mayCancel = false);
    ~Progress();
    Progress(const Progress&) = delete;
    Progress& operator=(const Progress&) = delete;
    bool Advance();                    // false once the user cancelled
    void Reached(const QString& item); // names what is at work now, below the task
    bool Cancelled() const { return cancelled; }
    static bool IsRunning() { return running > 0; } // windows then leave the books alone

private:
    static inline int running = 0;
    int done = 0;
    bool cancelled = false;
};
