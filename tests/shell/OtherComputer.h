#pragma once

#include "shell/Program.h"

// A user of company 2 works on another computer, or that computer has stopped.
inline void LogInElsewhere(const char* user) {
    WriteFile(InData("TW002-") + QString::fromLatin1(user) + QStringLiteral(".session"),
              "1\ntrestlewood\nyard-office\n");
}
