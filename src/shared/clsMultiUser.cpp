#include "shared/clsMultiUser.h"

#include "shared/Colleagues.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsLock.h"
#include <sqlite3.h>

namespace {

// What a function locks. Entry windows lock a record and work in the module, processes lock whole modules.
struct Function {
    const char* Code;
    const char* What; // as it stands in "… is in use by user 'X': …"
    const char* SystemLock;
    const char* Modules;    // locked whole
    const char* RecordType; // locked by key
    const char* WorksIn;    // the module that an entry window works in
};

const Function Functions[] = {
    {"MSF", "Log-in", "", "", "", ""},
    {"J84K2N48", "Control Information", "", "", "Control Information", ""},
    {"M10S0F01", "Backup", "RO", "", "", ""},
    {"M10S0F02", "Restore", "EX", "", "", ""},
    {"M10S0F03", "Repair Database", "EX", "", "", ""},
    {"I47B8H10", "Convert Data", "RO", "", "", ""},
    {"M01S1F01B", "AP Invoices and Credit Memos", "", "", "AP Invoice", "AP"},
    {"M01S1F02", "AP Vendors", "", "", "AP Vendor", "AP"},
    {"M01S1F03", "AP Edit Checks", "", "", "AP Checks", "AP"},
    {"M01S2F01B", "AP Process Invoices and Credit Memos", "", "AP", "", ""},
    {"M01S2F01C", "AP Process GL Postings", "", "GL", "", ""},
    {"M01S2F02", "AP Checks by Range", "", "AP", "", ""},
    {"M01S2F03A", "AP Process Quick Check", "", "", "AP Vendor", "AP"},
    {"M01S2F03B", "AP Process Quick Check", "", "AP", "", ""},
    {"M01S2F04", "AP Retainage", "", "AP", "", ""},
    {"M01S2F05", "AP Insurance Year End", "", "AP", "", ""},
    {"M01S3F01", "AP Print Checks", "", "AP", "", ""},
    {"M10S0F06", "AP Remove Paid Items", "", "AP", "", ""},
    {"M02S1F01", "AR Invoices and Credit Memos", "", "", "AR Invoice", "AR"},
    {"M02S1F02", "AR Recurring Invoices", "", "", "AR Recurring Invoice", "AR"},
    {"M02S1F02A", "AR Recurring Invoice Groups", "", "", "AR Groups", "AR"},
    {"M02S1F03", "AR Customers", "", "", "AR Customer", "AR"},
    {"M02S1F04", "AR Void Receipts", "", "AR", "", ""},
    {"M02S1F04A", "AR Process GL Postings", "", "GL", "", ""},
    {"M02S2F01", "AR Process Invoices and Credit Memos", "", "AR", "", ""},
    {"M02S2F01A", "AR Process GL Postings", "", "GL", "", ""},
    {"M02S2F02", "AR Process Receipts", "", "AR", "", ""},
    {"M02S2F02A", "AR Process GL Postings", "", "GL", "", ""},
    {"M02S2F02B", "AR Receipts", "", "", "AR Customer", "AR"},
    {"M02S2F03", "AR Process Recurring Invoices", "", "AR", "", ""},
    {"M10S0F07", "AR Remove Paid Items", "", "AR", "", ""},
    {"M03S1F01", "GL General Journal", "", "", "GL Posting", "GL"},
    {"M03S1F02", "GL Chart of Accounts", "", "", "GL Account", "GL"},
    {"M03S2F01", "GL Process Postings", "", "GL", "", ""},
    {"M03S2F02", "GL Close Period", "", "AP,AR,PR,GL", "", ""},
    {"M04S1F01", "JC Job Information", "", "", "JC Job", "JC"},
    {"M04S1F02", "JC Copy Job", "", "", "JC Job", "JC"},
    {"M04S1F03", "JC Project Names", "", "", "JC Projects", "JC"},
    {"M04S1F04", "JC Copy Budgets", "", "", "JC Job", "JC"},
    {"M10S0F04", "JC Job Archives", "", "JC", "", ""},
    {"M10S0F05", "JC Refresh Category Totals", "", "JC", "", ""},
    {"M05S2F01", "PR Payroll Calculation", "", "PR", "", ""},
    {"M05S2F02", "PR Print Checks", "", "PR", "", ""},
    {"M05S2F03", "PR Handwritten Check", "", "PR", "", ""},
    {"M05S2F04", "PR Void Checks", "", "PR", "", ""},
    {"M10S0F08", "PR Remove Payroll Checks", "", "PR", "", ""},
    {"T35P3Z4", "Contract Billing", "", "CB", "", ""},
};

const Function* Find(const QString& code) {
    for (const Function& function : Functions)
        if (code == QLatin1String(function.Code)) return &function;
    return nullptr;
}

const Function* FunctionOf(const QString& code) {
    if (const Function* found = Find(code)) return found;
    throw DatabaseError(SQLITE_MISUSE, QStringLiteral("There is no lock \"%1\".").arg(code));
}

bool Share(const QString& modules, const QString& others) {
    for (const QString& module : modules.split(u',', Qt::SkipEmptyParts))
        if (others.split(u',').contains(module)) return true;
    return false;
}

// A lock on the same record.
bool IsOn(const clsLock& held, const QString& record) {
    return !record.isEmpty() && held.RecordLock().compare(record, Qt::CaseInsensitive) == 0;
}

QString UserOrMe(const QString& user) {
    return user.isEmpty() ? Session().User : user;
}

QString RecordLockText(const Function& function, const QString& key1, const QString& key2) {
    if (!*function.RecordType) return {};
    return QStringLiteral("%1 %2/%3").arg(QLatin1String(function.RecordType), key1.trimmed(), key2.trimmed());
}

// Whether a lock that is held stands against the function that a user asks for.
bool Conflicts(const clsLock& held, const Function& wanted, const QString& record, const QString& user) {
    const bool own = held.User().compare(user, Qt::CaseInsensitive) == 0;
    const bool isSession = held.Function() == u"MSF";
    const QString code = QString::fromLatin1(wanted.Code);
    const QString conversion = QStringLiteral("I47B8H10");
    if (code == u"MSF") return own ? isSession : held.SystemLock() == u"EX" || held.Function() == conversion;
    if (code == u"M10S0F01") return !isSession; // a backup wants quiet books, this user's other windows too
    if (code == conversion) return !own;
    if (*wanted.SystemLock) return !own || !isSession;
    if (own || isSession) return false;
    if (!held.SystemLock().isEmpty()) return true;
    const Function* holder = Find(held.Function());
    const QString heldIn = holder ? QString::fromLatin1(holder->WorksIn) : QString();
    const QString modules = QString::fromLatin1(wanted.Modules);
    return Share(modules, held.ModuleLock()) || Share(modules, heldIn) ||
           Share(QString::fromLatin1(wanted.WorksIn), held.ModuleLock()) || IsOn(held, record);
}

QString Reason(const clsLock& held, const QString& record) {
    const Function* holder = Find(held.Function());
    const QString what = holder ? QString::fromLatin1(holder->What) : held.Function();
    if (IsOn(held, record))
        return QStringLiteral("The record is in use by user '%1'.  (%2)").arg(held.User(), what);
    if (held.Function() == u"MSF") return QStringLiteral("User '%1' is logged in.").arg(held.User());
    return QStringLiteral("User '%1' is working in '%2'.").arg(held.User(), what);
}

// For what is refused without a question.
QString HintAbout(const QString& user) {
    if (user.isEmpty() || !Colleagues().IsElsewhere || !Colleagues().IsElsewhere(user)) return {};
    return QStringLiteral(
        "\nIf that computer has stopped, choose \"Backup\" (menu \"Housekeeping\"), which asks "
        "about it.");
}

// Locks that have ended. While the file can't be written their rows stay, until the next lock is taken or given up.
struct EndedLock {
    QString Company, Condition;
    Values Bound;
};
QList<EndedLock> ended;

void RemoveEnded() {
    for (; !ended.isEmpty(); ended.removeFirst()) {
        const EndedLock& lock = ended.first();
        if (lock.Company != CompanyDatabase().FileName()) continue;
        try {
            CompanyDatabase().Execute(QStringLiteral("DELETE FROM Locks WHERE ") + lock.Condition,
                                      lock.Bound);
        } catch (const DatabaseError& problem) {
            const int code = problem.Code() & 0xff;
            if (problem.IsBusy() || code == SQLITE_FULL || code == SQLITE_IOERR) throw;
            qWarning("%s", qPrintable(problem.Text()));
        }
    }
}

} // namespace

int clsMultiUser::TakeLock(const QString& function, const QString& key1, const QString& key2, QString* reason,
                           const QString& user) {
    const Function* wanted = FunctionOf(function);
    const QString me = UserOrMe(user), record = RecordLockText(*wanted, key1, key2);
    const auto refuse = [&](const QString& holder, const QString& why) {
        Colleagues().InTheWay = holder;
        Colleagues().Reason = why;
        if (reason) *reason = why + (function == u"MSF" ? QString() : HintAbout(holder));
        return 0;
    };
    try {
        if (user.isEmpty() && Colleagues().ReturnToWork)
            if (const QString why = Colleagues().ReturnToWork(); !why.isEmpty()) return refuse({}, why);
        RemoveEnded();
        // Nobody else takes a lock between the check and the entry.
        Transaction transaction(CompanyDatabase());
        clsLock lock;
        for (const clsLock& held : Each(lock)) {
            if (!Conflicts(held, *wanted, record, me)) continue;
            if (HasEnded && HasEnded(held.User())) {
                CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM Locks WHERE "User" = ?)"),
                                          {held.User()});
                continue;
            }
            return refuse(held.User(), Reason(held, record));
        }
        lock.AddNew();
        lock.User = me;
        lock.Function = function;
        lock.SystemLock = wanted->SystemLock;
        lock.ModuleLock = wanted->Modules;
        lock.RecordLock = record;
        lock.Save();
        transaction.Commit();
        return lock.Key();
    } catch (const DatabaseError& problem) {
        if (problem.IsDamage()) throw; // whoever logs in is offered the repair
        return refuse({}, problem.Text());
    }
}

bool clsMultiUser::LockMe(const QString& function, const QString& key1, const QString& key2, QString* reason,
                          const QString& user) {
    return !MultiUser || TakeLock(function, key1, key2, reason, user) != 0;
}

bool clsMultiUser::UnlockMe(const QString& function, const QString& key1, const QString& key2,
                            const QString& user) {
    const Function* held = Find(function);
    const bool all = key1.isEmpty() && key2.isEmpty();
    const QString record = held && !all ? RecordLockText(*held, key1, key2) : QString();
    return Remove(record.isEmpty() ? QStringLiteral(R"("User" = ? AND "Function" = ?)")
                                   : QStringLiteral(R"("User" = ? AND "Function" = ? AND "Record Lock" = ?)"),
                  record.isEmpty() ? Values{UserOrMe(user), function}
                                   : Values{UserOrMe(user), function, record});
}

void clsMultiUser::ReleaseAll(const QString& user) {
    Remove(QStringLiteral(R"("User" = ?)"), {UserOrMe(user)});
}

bool clsMultiUser::IsInUse(const QString& function, const QString& key1, const QString& key2) {
    const QString record = RecordLockText(*FunctionOf(function), key1, key2);
    clsLock lock;
    for (const clsLock& held : Each(lock))
        if (IsOn(held, record) && held.User().compare(Session().User, Qt::CaseInsensitive) != 0) return true;
    return false;
}

bool clsMultiUser::Remove(const QString& condition, const Values& bound) {
    if (!MultiUser || !CompanyDatabase().IsOpen()) return true;
    ended.append({CompanyDatabase().FileName(), condition, bound});
    try {
        RemoveEnded();
        return true;
    } catch (const DatabaseError& problem) {
        qWarning("%s", qPrintable(problem.Text()));
        return false;
    }
}

clsMultiUser& MultiUser() {
    static clsMultiUser locks;
    return locks;
}

bool HeldLock::Take(const QString& function, const QString& key1, const QString& key2, QString* reason) {
    Release();
    if (!MultiUser().MultiUser) return true;
    taken = {function, key1, key2};
    row = MultiUser().TakeLock(function, key1, key2, reason, {});
    return row != 0;
}

QString HeldLock::Renew() {
    if (!row) return {};
    // Without the session's file a row that is still there doesn't count.
    if (Colleagues().ReturnToWork)
        if (const QString reason = Colleagues().ReturnToWork(); !reason.isEmpty()) return reason;
    if (clsLock().Read("=", row)) return {};
    const int again = MultiUser().TakeLock(taken[0], taken[1], taken[2], nullptr, {});
    if (!again) return Colleagues().Reason;
    row = again;
    return {};
}

void HeldLock::Release() {
    if (row) MultiUser().Remove(QStringLiteral(R"("Key" = ?)"), {row});
    row = 0;
}

bool ProcessLock::Take(const QString& function, const QString& key1, const QString& key2, QString* reason) {
    Release();
    if (!HeldLock::Take(function, key1, key2, reason)) return false;
    HoldMessages();
    return holdsMessages = true;
}

void ProcessLock::Release() {
    HeldLock::Release();
    if (std::exchange(holdsMessages, false)) TellMessages();
}

ColleaguesRecord& Colleagues() {
    static ColleaguesRecord colleagues;
    return colleagues;
}

bool MayTryAgain(const QString& refusal, const QString& title, bool& hasConsent) {
    const QString text = refusal.arg(Colleagues().Reason);
    if (Colleagues().HaveStopped)
        return Colleagues().HaveStopped({Colleagues().InTheWay}, text, title, hasConsent);
    AppMsgBox(text, InformationIcon, title);
    return false;
}
