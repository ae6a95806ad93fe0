#pragma once

#include "shared/Session.h"
#include "shared/Settings.h"
#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

// Many tests share a process. Each finds the computer of somebody who has never used the program.
class OwnComputer : public testing::EmptyTestEventListener {
public:
    OwnComputer() {
        // Without one the tester's own books would be removed.
        if (!home.isValid()) qFatal("There is no temporary folder.");
        qputenv("XDG_CONFIG_HOME", home.filePath(QStringLiteral("config")).toUtf8());
        qputenv("XDG_DATA_HOME", home.filePath(QStringLiteral("data")).toUtf8());
    }

private:
    void OnTestStart(const testing::TestInfo&) override {
        QDir(UserDataFolder()).removeRecursively();
        ProgramSettings().clear();
        Session() = {};
    }

    QTemporaryDir home;
};

inline int RunTests() {
    testing::UnitTest::GetInstance()->listeners().Append(new OwnComputer); // theirs from now on
    const int result = RUN_ALL_TESTS();
    if (result) std::puts("\nOne of them alone, with its name: GTEST_FILTER=Suite.Name ./test.sh");
    return result;
}
