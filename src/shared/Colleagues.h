#pragma once

#include "shared/clsMultiUser.h"

// Colleagues who are in the way from other computers. Such a computer may have stopped without logging out, and must
// then hold up nobody. The shell, which knows who works where, sets the functions.
struct ColleaguesRecord {
    // Whether the user's program runs on another computer, or has ended with it.
    std::function<bool(const QString& user)> IsElsewhere;
    // Before this user takes a lock: brings his session back if somebody has ended it. Why he can take none, or "".
    std::function<QString()> ReturnToWork;
    // Tells why something can't be done while these are at work, and asks whether their computers have stopped. With the
    // system manager's consent, asked for once, their sessions end; true: try again.
    std::function<bool(const QStringList& users, const QString& refusal, const QString& title,
                       bool& hasConsent)>
        HaveStopped;
    QString InTheWay, Reason; // of the last lock that was refused: the user, and what he does
};
ColleaguesRecord& Colleagues();

// Tells why the last lock was refused, at %1 of the text. True: that has ended, try again.
bool MayTryAgain(const QString& refusal, const QString& title, bool& hasConsent);

// The lock of a process, which no computer that was switched off must hold up. An entry or a window is refused without
// a question, since whoever has it is usually at work.
template <class Kind> bool TakeOrAsk(Kind& lock, const char* function, const QString& refusal,
                                     const QString& title, bool hasConsent = false) {
    while (!lock.Take(QString::fromLatin1(function)))
        if (!MayTryAgain(refusal, title, hasConsent)) return false;
    return true;
}
