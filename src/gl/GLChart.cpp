#include "gl/GLChart.h"

#include "gl/GLProcess.h"
#include "gl/clsGLDivision.h"
#include "shared/Messages.h"
#include "shared/clsControlInfo.h"

namespace {

const QString AccountTitle = QStringLiteral("General Ledger Account Information");
const QString DivisionTitle = QStringLiteral("General Ledger Divisions and Departments");

bool Change(const std::function<void()>& work) {
    return RunInTransaction(CompanyDatabase(), DivisionTitle, work);
}

// "Division" or "Department", and the names of the one that has the number and of the one that wants it.
[[noreturn]] void RefuseNumber(const char* what, int number, const QString& holder, const QString& name) {
    Abandon((holder == name ? QStringLiteral("%1 %2 - %3 already exists.")
                            : QStringLiteral("%1 number %2 is assigned to %3"))
                .arg(QLatin1String(what))
                .arg(number)
                .arg(holder),
            DivisionTitle);
}

void RequireFreeDivision(int number, const QString& name) {
    if (clsGLDivision held; held.Read("=", number)) RefuseNumber("Division", number, held.Name(), name);
}

void RequireFreeDepartment(int division, int number, const QString& name) {
    if (clsGLDepartment held; held.Read("=", division, number))
        RefuseNumber("Department", number, held.Name(), name);
}

void SaveDepartment(int division, int number, const QString& name) {
    clsGLDepartment department;
    department.AddNew();
    department.Division = short(division);
    department.Department = short(number);
    department.Name = name;
    department.Save();
}

bool HasWaitingPostings(const clsGLAccount& account) {
    return !account.DataFile()
                .QueryValue(QStringLiteral(R"(SELECT 1 FROM "GL Postings" WHERE Account = ? LIMIT 1)"),
                            {account.Account()})
                .IsNull();
}

// Its amounts are kept on the normal side, so that another one would turn them round, and statements of past
// months would not balance without them.
bool IsInUse(const clsGLAccount& account) {
    return account.AccountType() == u"P" &&
           (LastMonthWithBalance(account) >= 0 || HasWaitingPostings(account));
}

} // namespace

int FiscalMonthsBeforeOpen() {
    const clsControlInfo& information = ControlInfo();
    return (information.CurrentlyOpenMonth() - information.MonthFiscalYearEnds() - 1 + 12) % 12;
}

QDate FiscalYearMonth(int number) {
    return ControlInfo().EarliestGLPostingDate().addMonths(number - FiscalMonthsBeforeOpen());
}

bool IsGLAccountDeletable(const clsGLAccount& account) {
    return account.AccountType() != u"P" || (account.Balance(0)().IsZero() && !HasWaitingPostings(account));
}

int LastMonthWithBalance(const clsGLAccount& account) {
    for (int month = 0; month < clsGLAccount::MonthsKept; ++month)
        if (account.Balance(month)()) return month;
    return -1;
}

bool SaveGLAccount(clsGLAccount& account) {
    return RunInTransaction(CompanyDatabase(), AccountTitle, [&] {
        if (clsGLAccount stored; stored.Read("=", account.Account(), account.Sequence())) {
            const auto refuse = [&](const char* what) {
                Abandon(QStringLiteral("Account %1 has balances or postings.  Its %2 cannot be changed.")
                            .arg(account.Account())
                            .arg(QLatin1String(what)),
                        AccountTitle);
            };
            if (stored.NormalBalance() != account.NormalBalance() && IsInUse(stored))
                refuse("normal balance");
            if (stored.AccountType() != account.AccountType() && IsInUse(stored)) refuse("type");
        }
        account.ContraAccount = account.IsContra();
        if (!account.Save()) throw Abandoned{};
    });
}

bool DeleteGLAccount(clsGLAccount& account) {
    return RunInTransaction(CompanyDatabase(), AccountTitle, [&] {
        if (!account.Read("=", account.Account(), account.Sequence())) throw Abandoned{};
        if (!IsGLAccountDeletable(account))
            Abandon(QStringLiteral("Account %1 cannot be deleted.  Another user has just posted to it.")
                        .arg(account.Account()),
                    AccountTitle);
        account.Delete();
    });
}

bool RecalculateChart() {
    clsGLAccount account;
    return account.SetContra() && RecalculateTotalAccounts(true);
}

bool AddGLDivision(int number, const QString& name) {
    return Change([&] {
        RequireFreeDivision(number, name);
        clsGLDivision division;
        division.AddNew();
        division.Division = short(number);
        division.Name = name;
        division.Save();
        SaveDepartment(number, 0, QStringLiteral("[all]"));
    });
}

bool ChangeGLDivision(int number, int newNumber, const QString& name) {
    return Change([&] {
        if (newNumber != number) RequireFreeDivision(newNumber, name);
        clsGLDivision division;
        if (!division.Read("=", number))
            Abandon(QStringLiteral("Division %1 has been deleted by another user.").arg(number),
                    DivisionTitle);
        division.Division = short(newNumber);
        division.Name = name;
        division.SaveMoved();
        if (newNumber == number) return;
        for (const char* table : {"GL Departments", "GL Accounts"})
            CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "%1" SET Division = ? WHERE Division = ?)")
                                          .arg(QLatin1String(table)),
                                      {newNumber, number});
    });
}

bool DeleteGLDivision(int number) {
    return Change([&] {
        clsGLDivision division;
        division.Division = short(number);
        if (division.HasAccounts())
            Abandon(QStringLiteral("You may not delete this division until you remove it from the accounts "
                                   "assigned to it."),
                    DivisionTitle);
        CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM "GL Departments" WHERE Division = ?)"),
                                  {number});
        division.Delete(number);
    });
}

bool AddGLDepartment(int division, int number, const QString& name) {
    return Change([&] {
        RequireFreeDepartment(division, number, name);
        SaveDepartment(division, number, name);
    });
}

bool ChangeGLDepartment(int division, int number, int newNumber, const QString& name) {
    return Change([&] {
        if (newNumber != number) RequireFreeDepartment(division, newNumber, name);
        clsGLDepartment department;
        if (!department.Read("=", division, number))
            Abandon(QStringLiteral("Department %1 has been deleted by another user.").arg(number),
                    DivisionTitle);
        department.Department = short(newNumber);
        department.Name = name;
        department.SaveMoved();
        if (newNumber == number) return;
        CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "GL Accounts" SET Department = ? )"
                                                 R"(WHERE Division = ? AND Department = ?)"),
                                  {newNumber, division, number});
    });
}

bool DeleteGLDepartment(int division, int number) {
    return Change([&] {
        clsGLDepartment department;
        department.Division = short(division);
        department.Department = short(number);
        if (department.HasAccounts())
            Abandon(QStringLiteral("You may not delete this department until you remove it from the accounts "
                                   "assigned to it."),
                    DivisionTitle);
        department.Delete(division, number);
    });
}
