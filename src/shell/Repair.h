#pragma once

#include <QString>

struct RepairResult {
    bool Done = false;
    QString Report;      // what was found and done
    bool IsLost = false; // only a backup helps
};
// Tests the session's company database, whose shared connection it closes, and compacts it. A damaged one is
// rebuilt from all rows that can still be read, and kept beside the new one. So is a damaged month archive; what it has
// lost comes back from a backup, like a month that is missing.
RepairResult RepairCompany();
