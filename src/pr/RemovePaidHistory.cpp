#include "pr/RemovePaidHistory.h"

#include "gl/GLLibrary.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRTimeCardHeader.h"

int RemovePaidHistory(const QDate& until) {
    // The last run may still wait for its checks. Rows that last without any tell the number of the next run and of the
    // next check. Each employee's last checks tell which period he has next, and what he has got already.
    const QString old =
        QStringLiteral(R"(
        WITH Newest(Process) AS (SELECT max(Process) FROM "PR History"),
        Lasting(Process) AS (SELECT Process FROM Newest
            UNION SELECT * FROM (SELECT Process FROM "PR History" ORDER BY "Ending check" DESC, Process DESC LIMIT 1)),
        Latest(Card, Age) AS (SELECT c.rowid, row_number() OVER (PARTITION BY Employee ORDER BY Process DESC)
            FROM "PR Time card header" c JOIN "PR Employees" USING (Employee) WHERE "Check" > ?3),
        Old(Process) AS (SELECT Process FROM "PR History" WHERE "Post date" <= ?1 AND Process > ?2
            AND ("Starting check" <> 0 OR Process < (SELECT Process FROM Newest))),
        Leaving(Card, Process) AS (SELECT c.rowid, c.Process FROM "PR Time card header" c
            WHERE c.Process IN (SELECT Process FROM Old)
            AND NOT (c.Cleared = 0 AND c."Check" > ?3 AND %1
                AND %2)
            AND NOT EXISTS (SELECT 1 FROM "PR Deduction detail" d
                JOIN "PR Deductions" i ON i.Deduction = d.Deduction AND i.State = d.State
                WHERE d.Employee = c.Employee AND d.Process = c.Process
                AND (i.Frequency IN ('OT', 'OP')
                    OR (i.Cutoff <> 0 AND i.Reset NOT IN ('E', 'M', 'Q', 'A'))))
            AND c.rowid NOT IN (SELECT Card FROM Latest WHERE Age <= 10)) )")
            .arg(QLatin1String(clsPRTimeCardHeader::IsPaid),
                 // Without an account for payroll the others list its checks.
                 ReconcilesBank("PR Time card header",
                                R"((PR OR "Cash account" IN (SELECT "Payroll cash account" FROM "PR History")
                         OR NOT (SELECT max(PR) FROM "Bank account")))"));
    const QString empty = QStringLiteral(R"(Process NOT IN (SELECT Process FROM Lasting)
            AND Process NOT IN (SELECT Process FROM "PR Time card header"))");
    const Values bound{until, clsPRTimeCardHeader::Waiting, clsPRTimeCardHeader::LastNoCheck};
    int removed = 0;
    const bool done = RunInTransaction(CompanyDatabase(), QStringLiteral("Remove Payroll Checks"), [&] {
        Database& company = CompanyDatabase();
        removed = int(company
                          .QueryValue(old +
                                          QStringLiteral("SELECT count(*) FROM Old WHERE Process IN "
                                                         "(SELECT Process FROM Leaving) OR (") +
                                          empty + u')',
                                      bound)
                          .ToInt());
        company.Execute(old + QStringLiteral(R"(DELETE FROM "PR Time card header" WHERE rowid IN
                            (SELECT Card FROM Leaving))"),
                        bound);
        company.Execute(old + QStringLiteral(R"(DELETE FROM "PR History" WHERE Process IN
                            (SELECT Process FROM Old) AND )") +
                            empty,
                        bound);
    });
    return done ? removed : -1;
}
