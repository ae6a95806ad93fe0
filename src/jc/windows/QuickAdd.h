#pragma once

#include "shared/window/Window.h"

// Dialogs for a code that was typed in another window and is not on file; they ask for its name. The caller
// reads the record again to learn whether it is there now:
//
//     frmAddJob(Job.Text()).Run();
//     if (job.Read("=", Job.Text())) …
class QuickAdd : public Window {
protected:
    // What is added ("job"), and what the user may do ("You may …").
    QuickAdd(const QString& caption, const QString& what, const QString& choice);
    void AskFor(const QString& code, std::function<bool(const QString& name)> add);

    QString What;
    Entry* Name = nullptr;
};

class frmAddProject : public QuickAdd {
public:
    explicit frmAddProject(const QString& project);
};

class frmAddJob : public QuickAdd {
public:
    explicit frmAddJob(const QString& job);
};

class frmAddCat : public QuickAdd { // to a job
public:
    frmAddCat(const QString& job, const QString& category);
};

// Before an entry is saved: whether its job and category are still on file, or are added again now. False
// when the user wants to choose others. A blank job needs nothing.
bool AreOnFile(const QString& job, const QString& category);
