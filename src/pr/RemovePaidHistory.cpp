#include "pr/RemovePaidHistory.h"

#include "gl/GLLibrary.h"
#include "pr/clsPRTimeCardHeader.h"

int RemovePaidHistory(const QDate& until) {
    // The last run may still wait for its checks, and its row tells the number of the next one.
    const QString runs =
        QStringLiteral(R"(
        WITH Newest(Process) AS (SELECT max(Process) FROM "PR History"),
        Old(Process) AS (SELECT Process FROM "PR History" WHERE "Post date" <= ?1 AND Process > ?2
            AND ("Starting check" <> 0 OR Process < (SELECT Process FROM Newest))),
        Leaving(Card, Process) AS (SELECT c.rowid, c.Process FROM "PR Time card header" c
            WHERE c.Process IN (SELECT Process FROM Old)
            AND NOT (c.Cleared = 0 AND c."Check" > ?3 AND %1
                AND %2)
            AND NOT EXISTS (SELECT 1 FROM "PR Deduction detail" d
                JOIN "PR Deductions" i ON i.Deduction = d.Deduction AND i.State = d.State
                WHERE d.Employee = c.Employee AND d.Process = c.Process
                AND i.Cutoff <> 0 AND i.Reset NOT IN ('E', 'M', 'Q', 'A')))
        )")
            .arg(QLatin1String(clsPRTimeCardHeader::IsPaid),
                 ReconcilesBank(
                     "PR Time card header",
                     R"((PR OR "Cash account" IN (SELECT "Payroll cash account" FROM "PR History")))"));
    const QString empty = QStringLiteral(
        R"(Process < (SELECT Process FROM Newest) AND Process NOT IN (SELECT Process FROM "PR Time card header"))");
    const Values bound{until, clsPRTimeCardHeader::Waiting, clsPRTimeCardHeader::LastNoCheck};
    int removed = 0;
    const bool done = RunInTransaction(CompanyDatabase(), QStringLiteral("Remove Payroll Checks"), [&] {
        Database& company = CompanyDatabase();
        removed = int(company
                          .QueryValue(runs +
                                          QStringLiteral("SELECT count(*) FROM Old WHERE Process IN "
                                                         "(SELECT Process FROM Leaving) OR (") +
                                          empty + u')',
                                      bound)
                          .ToInt());
        company.Execute(runs + QStringLiteral(R"(DELETE FROM "PR Time card header" WHERE rowid IN
                            (SELECT Card FROM Leaving))"),
                        bound);
        company.Execute(runs + QStringLiteral(R"(DELETE FROM "PR History" WHERE Process IN
                            (SELECT Process FROM Old) AND )") +
                            empty,
                        bound);
    });
    return done ? removed : -1;
}
