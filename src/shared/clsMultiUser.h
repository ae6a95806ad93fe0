#pragma once

#include "shared/data/Value.h"
#include <functional>

// Locks by name, kept as rows of table "Locks" in the company database, so that users on other machines see
// them. The function code decides what is locked: a record (by its keys), a module, or the whole company.
// Take them before a transaction begins: inside it nobody else would see them.
class clsMultiUser {
public:
    bool MultiUser = true; // off: no locks are kept
    // Tells that a user's program has ended, however it did: his locks then go when they are in somebody's way.
    std::function<bool(const QString& user)> HasEnded;
    // His program runs on another computer, or that computer stopped without logging out.
    std::function<bool(const QString& user)> IsElsewhere;
    // Before this user takes a lock: brings a session back that somebody has ended. Why he can take none, or "".
    std::function<QString()> ReturnToWork;
    // Tells who is in the way. If they are on other computers it asks whether these have stopped; true: try again.
    // The consent of the system manager, which that needs, is asked for once.
    std::function<bool(const QStringList& users, const QString& refusal, const QString& title,
                       bool& hasConsent)>
        HaveStopped;
    struct Obstacle {
        QString User, Reason;
    } InTheWay; // of the last lock that was refused

    // False when another user's lock conflicts; the reason then names that user and what they do. "MSF" is
    // the session of a user, one at a time.
    bool LockMe(const QString& function, const QString& key1 = {}, const QString& key2 = {},
                QString* reason = nullptr, const QString& user = {});
    // Without keys all of the user's locks of that function end.
    bool UnlockMe(const QString& function, const QString& key1 = {}, const QString& key2 = {},
                  const QString& user = {});
    void ReleaseAll(const QString& user = {}); // the session lock "MSF" too
    // Tells why the last lock was refused, at %1 of the text; true: that has ended, try again.
    bool MayTryAgain(const QString& refusal, const QString& title, bool& hasConsent);

private:
    friend class HeldLock;
    int TakeLock(const QString& function, const QString& key1, const QString& key2, QString* reason,
                 const QString& user); // the row's key, 0 when refused
    QString HintAbout(const QString& user) const;
    bool Remove(const QString& condition, const Values& bound);
};
clsMultiUser& MultiUser();

// A lock that ends with its holder, and only this one: another window of the same user keeps its own.
class HeldLock {
public:
    HeldLock() = default;
    ~HeldLock() { Release(); }
    HeldLock(const HeldLock&) = delete;
    HeldLock& operator=(const HeldLock&) = delete;
    HeldLock& operator=(HeldLock&& other) { // takes it over
        Release();
        row = std::exchange(other.row, 0);
        function = other.function;
        key1 = other.key1;
        key2 = other.key2;
        return *this;
    }
    bool Take(const QString& function, const QString& key1 = {}, const QString& key2 = {},
              QString* reason = nullptr);
    // For a process, which a colleague's computer that was switched off must not hold up: tells the refusal, with
    // the reason at %1, and asks whether that computer has stopped.
    bool TakeOrAsk(const QString& function, const QString& refusal, const QString& title,
                   bool hasConsent = false);
    // Takes a lock again that somebody has ended, because this computer seemed to have stopped.
    bool Renew(QString* reason);
    void Release();
    bool IsHeld() const { return row != 0; }

private:
    int row = 0;
    QString function, key1, key2;
};

// The lock of a process, held only while it runs. What the process tells waits until the lock is given back, since
// nobody else can work while a message stands unread.
class ProcessLock : public HeldLock {
public:
    ~ProcessLock() { Release(); }
    bool Take(const QString& function, const QString& key1 = {}, const QString& key2 = {},
              QString* reason = nullptr);
    bool TakeOrAsk(const QString& function, const QString& refusal, const QString& title);
    void Release();

private:
    bool Hold(bool taken);
    bool holdsMessages = false;
};
