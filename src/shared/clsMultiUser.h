#pragma once

#include <QString>

class Database;

// Locks by name, kept as rows of table "Locks" in the company database, so that users on other machines see
// them. The function code decides what is locked: a record (by its keys), a module, or the whole company.
class clsMultiUser {
public:
    bool MultiUser = true; // off: UnlockMe does nothing

    // False when another user's lock conflicts; the reason then names that user and what they do.
    bool LockMe(const QString& function, const QString& key1 = {}, const QString& key2 = {},
                QString* reason = nullptr, const QString& user = {});
    // Without keys all of the user's locks of that function end.
    bool UnlockMe(const QString& function, const QString& key1 = {}, const QString& key2 = {},
                  const QString& user = {});
    void ReleaseAll(const QString& user = {}); // the session lock "MSF" too
};
clsMultiUser& MultiUser();

// A lock that ends with its holder.
class HeldLock {
public:
    HeldLock() = default;
    ~HeldLock() { Release(); }
    HeldLock(const HeldLock&) = delete;
    HeldLock& operator=(const HeldLock&) = delete;
    bool Take(const QString& function, const QString& key1 = {}, const QString& key2 = {},
              QString* reason = nullptr);
    void Release();
    bool IsHeld() const { return !function.isEmpty(); }

private:
    QString function, key1, key2;
};
