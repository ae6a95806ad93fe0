#pragma once

#include "shared/Messages.h"
#include <QHash>
#include <QString>

class clsAPCheck;

// Whom the checks in a list are written to, read once for the whole list.
class PayeeNames {
public:
    PayeeNames();
    QString Of(const clsAPCheck& check) const; // "** VOID ** VOID ** VOID **" for a voided one

private:
    QHash<QString, QString> names;
};

bool HaveVendors(const QString& title = ProgramTitle); // says it when there are none

// Whether there is anything to list; says the first text when there are no checks.
bool HaveChecks(const QString& noChecks, const QString& title);
