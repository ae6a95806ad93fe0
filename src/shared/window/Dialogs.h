#pragma once

#include "shared/Messages.h"
#include <QApplication>

class ProgressWindow;

// Delivers the events. What a window has left uncaught is said here, so that no error ends the program.
class Application : public QApplication {
public:
    Application(int& argumentCount, char** arguments);
    bool notify(QObject* receiver, QEvent* event) override;

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;
};

// Shows the messages of the books in message boxes and their progress in a window that appears when the work
// lasts.
class Dialogs : public UserInterface {
public:
    Dialogs();
    ~Dialogs() override;

    int Message(const QString& text, int flags, const QString& title) override;
    void ProgressBegan(const QString& task, int total, bool mayCancel) override;
    bool ProgressMade(int done) override;
    void ProgressReached(const QString& item) override;
    void ProgressEnded() override;

private:
    std::unique_ptr<ProgressWindow> progress;
};
