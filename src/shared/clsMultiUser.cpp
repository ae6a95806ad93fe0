#include "shared/clsMultiUser.h"

#include "shared/Session.h"
#include "shared/clsLock.h"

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
    {"MSF", "logged in", "", "", "", ""},
    {"J84K2N48", "Control Information", "", "", "Control Information", ""},
    {"M10S0F01", "Backup", "RO", "", "", ""},
    {"M10S0F02", "Restore", "EX", "", "", ""},
    {"M10S0F03", "Repair Database", "EX", "", "", ""},
    {"I47B8H10", "Convert Data", "RO", "", "", ""},
    {"M01S1F01B", "Payables Invoices and Credit Memos", "", "", "AP Invoice", "AP"},
    {"M01S1F02", "Vendors", "", "", "AP Vendor", "AP"},
    {"M01S1F03", "Edit Checks", "", "", "AP Checks", "AP"},
    {"M01S2F01B", "Process Payables Invoices", "", "AP", "", ""},
    {"M01S2F01C", "Process Payables Postings", "", "GL", "", ""},
    {"M01S2F02", "Payables Checks by Range", "", "AP", "", ""},
    {"M01S2F03A", "Quick Checks", "", "", "AP Vendor", "AP"},
    {"M01S2F03B", "Process Quick Checks", "", "AP", "", ""},
    {"M01S2F04", "Retainage", "", "AP", "", ""},
    {"M01S2F05", "Insurance Year End", "", "AP", "", ""},
    {"M01S3F01", "Print Payables Checks", "", "AP", "", ""},
    {"M02S1F01", "Receivables Invoices and Credit Memos", "", "", "AR Invoice", "AR"},
    {"M02S1F02", "Recurring Invoices", "", "", "AR Recurring Invoice", "AR"},
    {"M02S1F02A", "Recurring Invoice Groups", "", "", "AR Groups", "AR"},
    {"M02S1F03", "Customers", "", "", "AR Customer", "AR"},
    {"M02S1F04", "Void Receipts", "", "AR", "", ""},
    {"M02S1F04A", "Process Receivables Postings", "", "GL", "", ""},
    {"M02S2F01", "Process Receivables Invoices", "", "AR", "", ""},
    {"M02S2F01A", "Process Receivables Postings", "", "GL", "", ""},
    {"M02S2F02", "Receipts", "", "AR", "", ""},
    {"M02S2F02A", "Process Receivables Postings", "", "GL", "", ""},
    {"M02S2F02B", "Receipts", "", "", "AR Customer", "AR"},
    {"M02S2F03", "Process Recurring Invoices", "", "AR", "", ""},
    {"M03S1F01", "General Journal", "", "", "GL Posting", "GL"},
    {"M03S1F02", "Chart of Accounts", "", "", "GL Account", "GL"},
    {"M03S2F01", "Process General Ledger Postings", "", "GL", "", ""},
    {"M03S2F02", "Close Period", "", "GL", "", ""},
    {"M04S1F01", "Job Information", "", "", "JC Job", "JC"},
    {"M04S1F02", "Copy Job", "", "", "JC Job", "JC"},
    {"M04S1F03", "Project Names", "", "", "JC Projects", "JC"},
    {"M04S1F04", "Copy Budgets", "", "", "JC Job", "JC"},
    {"M05S2F01", "Payroll Calculation", "", "PR", "", ""},
    {"M05S2F02", "Print Payroll Checks", "", "PR", "", ""},
    {"M05S2F03", "Handwritten Payroll Check", "", "PR", "", ""},
    {"M05S2F04", "Void Payroll Checks", "", "PR", "", ""},
    {"M10S0F04", "Job Archives", "", "JC", "", ""},
    {"M10S0F05", "Refresh Category Totals", "", "JC", "", ""},
    {"M10S0F06", "Remove Paid Payables Items", "", "AP", "", ""},
    {"M10S0F07", "Remove Paid Receivables Items", "", "AR", "", ""},
    {"M10S0F08", "Remove Payroll Checks", "", "PR", "", ""},
    {"T35P3Z4", "Contract Billing", "", "CB", "", ""},
};

const Function* Find(const QString& code) {
    for (const Function& function : Functions)
        if (code == QLatin1String(function.Code)) return &function;
    return nullptr;
}

bool Share(const QString& modules, const QString& others) {
    for (const QString& module : modules.split(u',', Qt::SkipEmptyParts))
        if (others.split(u',').contains(module)) return true;
    return false;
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
    if (code == u"MSF") return (own && isSession) || (!own && held.SystemLock() == u"EX");
    if (code == u"M10S0F01")
        return !isSession; // a backup wants quiet books, this user's other windows included
    if (*wanted.SystemLock) return !own || !isSession;
    if (own) return false;
    if (!held.SystemLock().isEmpty()) return true;
    if (isSession) return false;
    const Function* holder = Find(held.Function());
    const QString heldIn = holder ? QString::fromLatin1(holder->WorksIn) : QString();
    const QString modules = QString::fromLatin1(wanted.Modules);
    return Share(modules, held.ModuleLock()) || Share(modules, heldIn) ||
           Share(QString::fromLatin1(wanted.WorksIn), held.ModuleLock()) ||
           (!record.isEmpty() && held.RecordLock().compare(record, Qt::CaseInsensitive) == 0);
}

} // namespace

bool clsMultiUser::LockMe(const QString& function, const QString& key1, const QString& key2, QString* reason,
                          const QString& user) {
    const Function* wanted = Find(function);
    Q_ASSERT_X(wanted, "clsMultiUser::LockMe", qPrintable(function));
    const QString me = UserOrMe(user), record = RecordLockText(*wanted, key1, key2);
    Database& database = CompanyDatabase();
    try {
        Transaction transaction(database); // nobody else can take a lock between the check and the entry
        clsLock held;
        for (bool found = held.MoveFirst(); found; found = held.MoveNext()) {
            if (!Conflicts(held, *wanted, record, me)) continue;
            const Function* holder = Find(held.Function());
            const QString what = holder ? QString::fromLatin1(holder->What) : held.Function();
            if (reason)
                *reason = (!record.isEmpty() && held.RecordLock().compare(record, Qt::CaseInsensitive) == 0
                               ? QStringLiteral("The record is in use by user '%1'.  (%2)")
                               : QStringLiteral("User '%1' is working in '%2'."))
                              .arg(held.User(), what);
            return false;
        }
        clsLock lock;
        lock.AddNew();
        lock.User = me;
        lock.Function = function;
        lock.SystemLock = wanted->SystemLock;
        lock.ModuleLock = wanted->Modules;
        lock.RecordLock = record;
        lock.Save();
        transaction.Commit();
        return true;
    } catch (const DatabaseError& problem) {
        if (reason) *reason = problem.Text();
        return false;
    }
}

bool clsMultiUser::UnlockMe(const QString& function, const QString& key1, const QString& key2,
                            const QString& user) {
    if (!MultiUser || !CompanyDatabase().IsOpen()) return true;
    const Function* held = Find(function);
    const QString record =
        held && !(key1.isEmpty() && key2.isEmpty()) ? RecordLockText(*held, key1, key2) : QString();
    try {
        CompanyDatabase().Execute(
            QStringLiteral("DELETE FROM Locks WHERE \"User\" = ? AND \"Function\" = ?") +
                (record.isEmpty() ? QString() : QStringLiteral(" AND \"Record Lock\" = ?")),
            record.isEmpty() ? Values{UserOrMe(user), function} : Values{UserOrMe(user), function, record});
        return true;
    } catch (const DatabaseError& problem) {
        qWarning("%s", qPrintable(problem.Text()));
        return false;
    }
}

void clsMultiUser::ReleaseAll(const QString& user) {
    CompanyDatabase().Execute(QStringLiteral("DELETE FROM Locks WHERE \"User\" = ?"), {UserOrMe(user)});
}

clsMultiUser& MultiUser() {
    static clsMultiUser locks;
    return locks;
}

bool HeldLock::Take(const QString& code, const QString& first, const QString& second, QString* reason) {
    Release();
    if (!MultiUser().LockMe(code, first, second, reason)) return false;
    function = code;
    key1 = first;
    key2 = second;
    return true;
}

void HeldLock::Release() {
    if (function.isEmpty()) return;
    MultiUser().UnlockMe(function, key1, key2);
    function.clear();
}
