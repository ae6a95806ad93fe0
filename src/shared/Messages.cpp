#include "shared/Messages.h"

#include "shared/data/Database.h"
#include "shared/report/PrintedMessages.h"
#include <QList>
#include <QScopedValueRollback>

namespace {

UserInterface* shown = nullptr;

struct Said {
    QString Text;
    int Flags;
    QString Title;
};

// One run of RunInTransaction: its questions in the order in which they came, with the answers given so far.
struct Attempt {
    QList<std::pair<Said, int>> Answers;
    int Asked = 0;
    QList<Said> Waiting;
};
Attempt* attempt = nullptr;

// What a process tells while it holds locks, and how many of these there are.
QList<Said> unread;
int processLocks = 0;

bool isAfterSave = false;

struct Unanswered {
    Said Question;
};

int Show(const Said& said) {
    ReadLock::EndAll(); // others can save while the user reads
    if (shown) return shown->Message(said.Text, said.Flags, said.Title);
    qWarning("%s: %s", qPrintable(said.Title), qPrintable(said.Text));
    return AnswerCancel;
}

// What a process has told
void Tell(const QList<Said>& information) {
    QStringList printed;
    QString title;
    for (const Said& said : information) {
        Show(said);
        if (!(said.Flags & AlsoPrinted)) continue;
        printed << said.Text;
        title = said.Title;
    }
    if (!printed.isEmpty()) PrintMessages(printed, title);
}

} // namespace

UserInterface* SetUserInterface(UserInterface* userInterface) {
    return std::exchange(shown, userInterface);
}

int AppMsgBox(const QString& text, int flags, const QString& title) {
    const Said said{text, flags, title};
    QList<Said>* later = attempt ? &attempt->Waiting : processLocks ? &unread : nullptr;
    if (later && (flags & 7) == OKOnly) {
        later->append(said);
        return AnswerOK;
    }
    if (!attempt) return Show(said);
    if (attempt->Asked < attempt->Answers.size()) {
        const auto& [question, answer] = attempt->Answers[attempt->Asked];
        if (question.Text == text) {
            ++attempt->Asked;
            return answer;
        }
        attempt->Answers.resize(attempt->Asked); // the data changed meanwhile, and with it the questions
    }
    throw Unanswered{said};
}

void HoldMessages() {
    ++processLocks;
}

void TellMessages() {
    if (--processLocks) return;
    Tell(std::exchange(unread, {}));
}

bool AskCarefully(const QString& question, const QString& title, int icon) {
    return AppMsgBox(question, YesNo | icon | SecondButtonDefault, title) == AnswerYes;
}

QString FirstLines(const QString& heading, const QStringList& lines, const QString& file) {
    const int most = file.isEmpty() ? 500 : 15;
    QString text = heading + QStringLiteral("\n\n") + lines.mid(0, most).join(u'\n');
    if (lines.size() <= most) return text;
    text += QStringLiteral("\nand %1 more").arg(lines.size() - most);
    if (!file.isEmpty()) text += QStringLiteral(".\n\nThe full list is in %1").arg(file);
    return text;
}

QString FirstNames(const QStringList& names, int most) {
    const auto more = names.size() - most;
    return names.mid(0, most).join(QStringLiteral(", ")) +
           (more > 0 ? QStringLiteral(" and %1 more").arg(more) : QString());
}

QString NumbersText(const QList<int>& sorted) {
    QStringList parts;
    for (qsizetype first = 0, next; first < sorted.size(); first = next) {
        next = first + 1;
        while (next < sorted.size() && sorted[next] == sorted[next - 1] + 1) ++next;
        parts << QString::number(sorted[first]);
        if (next - first > 1) parts.last() += QStringLiteral(" to %1").arg(sorted[next - 1]);
    }
    return parts.join(QStringLiteral(", "));
}

void Abandon(const QString& reason, const QString& title, int icon) {
    AppMsgBox(reason, icon, title);
    throw Abandoned{};
}

static bool Say(const std::function<void()>& work, const QString& title, bool followsSave) {
    const QScopedValueRollback now(isAfterSave, followsSave);
    try {
        work();
        return true;
    } catch (const DatabaseError& problem) {
        AppMsgBox(problem.Text(), ExclamationIcon, title);
    } catch (const Abandoned&) {
    }
    return false;
}

bool SayErrors(const std::function<void()>& work, const QString& title) {
    return Say(work, title, false);
}

bool AfterSave(const std::function<void()>& rest, const QString& title) {
    return Say(rest, title, true);
}

bool IsAfterSave() {
    return isAfterSave;
}

bool RunInTransaction(Database& database, const QString& title, const std::function<void()>& work,
                      Transaction::Kind kind) {
    if (attempt) { // part of a larger process
        Transaction transaction(database, kind);
        work();
        transaction.Commit();
        return true;
    }
    Attempt own;
    for (;;) {
        own.Asked = 0;
        own.Waiting.clear();
        bool committed = false, locked = false;
        QList<Said> question;
        try {
            const QScopedValueRollback now(attempt, &own);
            Transaction transaction(database, kind);
            work();
            transaction.Commit();
            committed = true;
        } catch (const Unanswered& unanswered) {
            question.append(unanswered.Question);
        } catch (const Abandoned&) {
        } catch (const DatabaseError& problem) {
            locked = problem.IsBusy();
            own.Waiting.append(
                {problem.Text(), locked ? RetryCancel | InformationIcon : ExclamationIcon, title});
        }
        if (!question.isEmpty()) {
            own.Answers.append({question.first(), Show(question.first())});
            continue;
        }
        if (locked && Show(own.Waiting.last()) == AnswerRetry) continue;
        if (locked && isAfterSave) throw Abandoned{}; // the rest would only fail too
        if (locked) return false;
        if (!committed) own.Waiting.removeIf([](const Said& said) { return said.Flags & AlsoPrinted; });
        if (processLocks)
            unread << own.Waiting;
        else
            Tell(own.Waiting);
        return committed;
    }
}

Progress::Progress(const QString& task, int total, bool mayCancel) {
    ++running;
    if (shown) shown->ProgressBegan(task, total, mayCancel);
}

Progress::~Progress() {
    --running;
    if (shown) shown->ProgressEnded();
}

void Progress::Reached(const QString& item) {
    if (shown) shown->ProgressReached(item);
}

bool Progress::Advance() {
    if (shown && !cancelled) cancelled = !shown->ProgressMade(++done);
    return !cancelled;
}
