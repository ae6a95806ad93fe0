#pragma once

#include "gl/GLProcess.h"
#include "shared/window/Window.h"

class QCheckBox;

// Turns the open month's postings into balances, for the sources that the user leaves ticked.
class frmGLProcess : public Window {
public:
    frmGLProcess();

private:
    void CountPostings();
    void Process();

    struct Source {
        const char* Code;
        QCheckBox* Chosen;
        int Count = 0;
        int Processed() const;
    };
    Entry& Month = Body().Display("txtMonth", "Posting Month:");
    Form& SourceFrame = Body().Frame("Posting Source");
    std::vector<Source> sources; // payables, receivables, payroll, journal
    QPushButton* btnProcess;
};
