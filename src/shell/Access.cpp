#include "shell/Access.h"

#include "shared/Messages.h"
#include "shell/clsSecurity.h"
#include <QScopedValueRollback>

const AccessModule AccessModules[9] = {{"AP", "Accounts Payable", "MPR"},
                                       {"AR", "Accounts Receivable", "MPR"},
                                       {"GL", "General Ledger", "MPR"},
                                       {"JC", "Job Cost", "MR"},
                                       {"PR", "Payroll", "MPR"},
                                       {"CP", "Certified Payroll", "M"},
                                       {"PO", "Purchase Order", "MPR"},
                                       {"CB", "Contract Billing", "MPR"},
                                       {"TM", "Time and Material Billing", "MPR"}};

bool GrantsAccess(const QString& access, const QString& code) {
    return access == u"ALL" || access.split(u',').contains(code);
}

QString AllAccessCodes() {
    QStringList codes;
    for (const AccessModule& module : AccessModules)
        for (const char* kind = module.Kinds; *kind; ++kind)
            codes << QString::fromLatin1(module.Code) + QLatin1Char(*kind);
    return codes.join(u',');
}

// As the manager has set them meanwhile; a user who isn't on file any more has none. While the store is out of reach, those
// that were read last hold.
static void FollowRights() {
    if (!UserStore().IsOpen()) return;
    const QScopedValueRollback nobodyWaits(Database::LockedTries, std::min(Database::LockedTries, 2));
    try {
        FollowUserStore();
        Session().Access = UserStore()
                               .QueryValue(QStringLiteral(R"(SELECT "Access" FROM "Users" )"
                                                          R"(WHERE "Company" = ? AND "User" = ?)"),
                                           {Session().Company, Session().User})
                               .ToText();
    } catch (const DatabaseError& problem) {
        qWarning("%s", qPrintable(problem.Text()));
    }
}

bool HasAccess(const QString& code) {
    FollowRights();
    if (GrantsAccess(Session().Access, code)) return true;
    QString name;
    for (const AccessModule& module : AccessModules)
        if (code.startsWith(QLatin1String(module.Code))) name = QString::fromLatin1(module.Name);
    const QString kind = code.endsWith(u'M')   ? QStringLiteral("add/edit functions.")
                         : code.endsWith(u'P') ? QStringLiteral("processes.")
                                               : QStringLiteral("reports.");
    AppMsgBox(QStringLiteral("Please contact your system manager to receive access to %1 %2").arg(name, kind),
              InformationIcon, QStringLiteral("Access Denied"));
    return false;
}

bool HasManagerAccess(const QString& function) {
    if (IsSystemManager()) return true;
    AppMsgBox(QStringLiteral("Only the system manager can use '%1'.").arg(function), InformationIcon,
              QStringLiteral("Access Denied"));
    return false;
}
