#include "shared/Settings.h"

#include <QDir>
#include <QSettings>
#include <QStandardPaths>

namespace {

QString ProgramFolderIn(QStandardPaths::StandardLocation location) {
    return QStandardPaths::writableLocation(location) + QStringLiteral("/Trestlewood");
}

} // namespace

QString SettingsFolder() {
    return ProgramFolderIn(QStandardPaths::GenericConfigLocation);
}

QSettings& ProgramSettings() {
    static QSettings settings(SettingsFolder() + QStringLiteral("/TW.ini"), QSettings::IniFormat);
    return settings;
}

QString UserDataFolder() {
    return ProgramFolderIn(QStandardPaths::GenericDataLocation);
}

QString DefaultBackupFolder() {
    return UserDataFolder() + QStringLiteral("/Backup");
}
