#pragma once

#include "Company.h"
#include "shell/Companies.h"
#include "shell/Opening.h"
#include "shell/Settings.h"
#include "shell/clsSecurity.h"
#include <QDir>
#include <QSettings>
#include <QTemporaryDir>

// A user's computer on which the program starts for the first time, with the sample companies.
class ProgramTest : public testing::Test {
protected:
    ProgramTest() {
        static const QTemporaryDir home;
        qputenv("XDG_CONFIG_HOME", home.filePath(QStringLiteral("config")).toUtf8());
        qputenv("XDG_DATA_HOME", home.filePath(QStringLiteral("data")).toUtf8());
        QDir(UserDataFolder()).removeRecursively();
        ProgramSettings().clear();
        EXPECT_EQ(Security().Open(), QString());
        RegisterSampleCompanies();
    }
    ~ProgramTest() override {
        EndSession();
        UserStore().Close();
    }

    ScriptedUser User;
};
