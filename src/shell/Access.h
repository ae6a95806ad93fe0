#pragma once

#include <QString>

// An access code is a module ("AP", "AR", "GL", "JC", "PR", "CP", "PO", "CB", "TM") and the kind of work:
// "M" add and edit, "P" process, "R" reports.

struct AccessModule {
    const char* Code;
    const char* Name;
    const char* Kinds; // which of "MPR" the module has
};
extern const AccessModule AccessModules[9];

bool GrantsAccess(const QString& access, const QString& code); // access: "APM,APP,…" or "ALL"
QString AllAccessCodes();

// Whether the session's user may run a command of that code; "Access Denied" tells what is missing.
bool HasAccess(const QString& code);
// The same for what is reserved to the system manager.
bool HasManagerAccess(const QString& function);
