#pragma once

#include "Company.h"
#include "shared/Settings.h"
#include "shell/Companies.h"
#include "shell/Opening.h"
#include "shell/clsSecurity.h"
#include <QDir>
#include <QSettings>
#include <QTemporaryDir>

// A user's computer on which the program starts for the first time, with the sample companies.
class FirstStart {
public:
    FirstStart() {
        QDir(UserDataFolder()).removeRecursively(); // a test may start it several times
        ProgramSettings().clear();
        EXPECT_EQ(Security().Open(), QString());
        RegisterSampleCompanies();
    }
    ~FirstStart() {
        EndSession();
        UserStore().Close();
    }
};

class ProgramTest : public testing::Test {
protected:
    ScriptedUser User;
    FirstStart Start;
};

inline QString InData(const char* name) {
    return UserDataFolder() + u'/' + QLatin1String(name);
}

inline QByteArray Content(const QString& path) {
    QFile file(path);
    EXPECT_TRUE(file.open(QFile::ReadOnly)) << qPrintable(path);
    return file.readAll();
}

inline void WriteFile(const QString& path, const QByteArray& content) {
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly)) << qPrintable(path);
    file.write(content);
}
