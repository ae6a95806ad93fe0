#pragma once

#include "shared/window/Window.h"

class QTreeWidget;

// Prints the checks that the user selects from all that wait for it.
class frmAPPrintChecks : public Window {
public:
    // A check run, whose reports may still be printing, opens it with its checks selected.
    explicit frmAPPrintChecks(const QList<int>& ofRun = {});

private:
    void ListChecks();
    void PrintSelectedChecks();
    bool FormsAreLoaded();
    QList<int> Selected() const; // check numbers, lowest first
    void PrintChecks(const QList<int>& checks);

    bool afterRun;
    QTreeWidget* list;
    QPushButton* btnOK;
};
