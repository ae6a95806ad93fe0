#pragma once

#include "shell/Opening.h"
#include <QMainWindow>

class QLabel;
class QMdiArea;
class QSessionManager;
class Welcome;
struct MenuItem;

// The main window: the menus of all modules, the windows that they open, and the status line.
class frmTW : public QMainWindow {
public:
    frmTW();
    ~frmTW() override;

    // Enters a company by the command line or the log-in window; false when the user leaves instead.
    bool Start(const CommandLine& line);
    // The program was started once more, for a company or, with 0, for none. One copy is enough.
    void StartedAgain(int company);
    void ChangeCompany(); // asks in the log-in window
    void Enter(int company, const QString& user,
               const QString& password = {}); // a user whose password was checked; else the log-in window
    void Refresh();                           // the company, its menus, the status line
    bool CloseWindows();                      // false: one of them stays open
    // Runs a menu item's command as if it was chosen; false: it was refused.
    bool Run(const MenuItem& item);
    bool RunCommand(const MenuItem& item);
    // At the first start: the whole screen, unless that has ample room for the widest window.
    QSize FirstSize(const QSize& screen) const;
    // The place that was kept, as far as it must change to be seen whole on this screen.
    QRect Reachable(const QRect& place, const QRect& screen) const;

protected:
    void closeEvent(QCloseEvent* event) override;
    void moveEvent(QMoveEvent* event) override;
    void resizeEvent(QResizeEvent* event) override;
    bool eventFilter(QObject* object, QEvent* event) override;

private:
    void MakeMenus();
    void AddItems(QMenu* menu, const QList<MenuItem>& items);
    void ListWindows(QMenu* menu);
    void FollowFocus();
    void DesktopEnds(QSessionManager& desktop);
    void MakeStatusLine();
    bool LogIn(const CommandLine& wanted = {}); // false: the user leaves the program
    void Entered(bool askForDate);
    void RestorePlace();
    void KeepPlace();

    QMdiArea* area;
    Welcome* welcome = nullptr;
    QList<QMenu*> modules;
    QList<QMenu*> companyMenus; // of use only in a company
    QLabel *hint, *message, *date, *user;
    bool mayExit = false; // without a question, since the desktop ends
};
frmTW* MainWindow(); // null before it is made
