#pragma once

#include <QList>
#include <QString>

struct MenuItem {
    const char* Name; // null: a separator
    const char* Caption = "";
    const char* Access = ""; // "APM"; blank: everybody
};
inline constexpr const char* ManagerOnly = "SYS"; // in place of an access code

struct Menu {
    const char* Name;
    const char* Caption;
    QList<MenuItem> AddEdit, Process, Reports; // the three menus in it
};

// What a command needs before it runs, after the access code and the command's own condition: the supervisor
// override, a backup, a lock. The lock goes to the window that the command opens and ends with it.
struct Requirements {
    const char* Item;
    bool Override, Backup;
    const char* Lock = "";
    const char* Refused = ""; // said before the lock's reason
    const char* Title = "";   // of that message; blank: the main window's caption
    bool IsProcess() const;   // not a single window, whose user is usually at work
};

// The modules, in the order of the menu bar and the module buttons.
const QList<Menu>& ModuleMenus();
const QList<MenuItem>& HousekeepingItems();
const QList<MenuItem>& SupervisorItems();
const QList<MenuItem>& FileItems();
const QList<MenuItem>& HelpItems();
Requirements RequirementsOf(const QString& item);
