#pragma once

#include "shared/Messages.h"
#include <QElapsedTimer>
#include <QList>

class QProgressDialog;

// Shows the messages of the books in message boxes and their progress in a window that appears when the work
// lasts.
class Dialogs : public UserInterface {
public:
    Dialogs() { SetUserInterface(this); }
    ~Dialogs() override;

    int Message(const QString& text, int flags, const QString& title) override;
    void ProgressBegan(const QString& task, int total, bool mayCancel) override;
    bool ProgressMade(int done) override;
    void ProgressEnded() override;

private:
    struct Task {
        QString Text;
        int Total, Done;
        bool MayCancel;
    };
    void ShowTask();

    QList<Task> tasks; // those within another last
    QProgressDialog* window = nullptr;
    QElapsedTimer running, shown;
};
