#pragma once

#include <QLocalServer>
#include <QLockFile>

class QWidget;

// Lets one copy of the program run for a user; a second one brings the first one's window forward.
class SingleCopy {
public:
    SingleCopy();
    bool IsFirst() const { return first; }
    void BringForward(QWidget* window); // whenever another copy is started

private:
    QLockFile lock;
    QLocalServer server;
    bool first;
};
