#pragma once

#include "shared/window/MainWindow.h"
#include "shell/Access.h"
#include "shell/clsSecurity.h"

// What the windows of all modules use of the shell, besides HasAccess. The main window has done what a menu
// item requires (Menus.cpp) before its command runs; these are for windows that need more on the way.

// The backup that processes require: true once it is made, or at once with BACKUP=NO on the command line.
// Refused, with the reason, while anybody works in a window that holds a lock. The user is told which process
// waits for it, and that it was not run.
bool OfferBackup(const QString& process, bool hasConsent = false); // the supervisor's override was just given
bool InsistOnBackup(const QString& process, bool hasConsent = false); // also with BACKUP=NO

// Asks for the system manager's password, in the open company or in another.
bool SupervisorOverride(int company = Session().Company);

// Tells why something can't be done while these users are at work. If all are on other computers, it asks whether these
// have stopped without logging out. With the system manager's consent their sessions end; true: try again.
bool HaveStopped(const QStringList& users, const QString& refusal, const QString& title, bool& hasConsent);

// Whether the user has given his password in another company; asks for it when he has not.
bool MayReadLedgerOf(const CompanyEntry& company);

void ShowCalculator();

// Runs a menu item's command as if the user had chosen it: with access, condition, override, backup and lock.
// False: it was refused.
bool RunMenuItem(const char* name);

// The same for the item that enters customers, vendors …: its window then begins with this code.
template <class Kind> void EnterCode(const char* menuItem, const QString& code) {
    if (!RunMenuItem(menuItem)) return;
    for (Window* window : OpenWindows())
        if (Kind* entry = dynamic_cast<Kind*>(window)) entry->OpenKey({code});
}
