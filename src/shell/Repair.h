#pragma once

#include <QString>

struct RepairResult {
    bool Done = false;
    QString Report; // what was found and done
};
// Tests the session's company database and compacts it. A damaged one is rebuilt from all rows that can still
// be read, and kept beside the new one. The shared connection to it is closed.
RepairResult RepairCompany();
