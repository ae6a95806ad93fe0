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

    // False when another user's lock conflicts; the reason then names that user and what they do. "MSF" is
    // the session of a user, one at a time.
    bool LockMe(const QString& function, const QString& key1 = {}, const QString& key2 = {},
                QString* reason = nullptr, const QString& user = {});
    // Without keys all of the user's locks of that function end.
    bool UnlockMe(const QString& function, const QString& key1 = {}, const QString& key2 = {},
                  const QString& user = {});
    void ReleaseAll(const QString& user = {}); // the session lock "MSF" too
    // Whether a colleague has locked this record.
    bool IsInUse(const QString& function, const QString& key1, const QString& key2);

private:
    friend class HeldLock;
    int TakeLock(const QString& function, const QString& key1, const QString& key2, QString* reason,
                 const QString& user); // the row's key, 0 when refused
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
        taken = other.taken;
        return *this;
    }
    bool Take(const QString& function, const QString& key1 = {}, const QString& key2 = {},
              QString* reason = nullptr);
    // Takes it again if somebody has ended it, because this computer seemed to have stopped. Gives what is in the way now,
    // or "".
    QString Renew();
    void Release();
    bool IsHeld() const { return row != 0; }

private:
    int row = 0;
    QStringList taken; // the function and the keys
};

// The lock of a process, held only while it runs. What the process tells waits until the lock is given back, since
// nobody else can work while a message stands unread.
class ProcessLock : public HeldLock {
public:
    ~ProcessLock() { Release(); }
    bool Take(const QString& function, const QString& key1 = {}, const QString& key2 = {},
              QString* reason = nullptr);
    void Release();

private:
    bool holdsMessages = false;
};
