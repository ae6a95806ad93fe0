#include "shared/Settings.h"

#include "shared/data/Files.h"
#include <QDir>
#include <QEvent>
#include <QStandardPaths>

namespace {

QString ProgramFolderIn(QStandardPaths::StandardLocation location) {
    return QStandardPaths::writableLocation(location) + QStringLiteral("/Trestlewood");
}

} // namespace

QString SettingsFolder() {
    return ProgramFolderIn(QStandardPaths::GenericConfigLocation);
}

SettingsFile::SettingsFile() : QSettings(SettingsFolder() + QStringLiteral("/TW.ini"), IniFormat) {}

bool SettingsFile::sync() {
    const QStringList before = ReadLines(fileName());
    QSettings::sync();
    const QStringList now = ReadLines(fileName());
    if (now.filter(QStringLiteral("=")).size() >= allKeys().size() && now.value(now.size() - 1).isEmpty())
        return status() == NoError;
    if (!before.isEmpty()) WriteLines(fileName(), before);
    return false;
}

bool SettingsFile::event(QEvent* event) { // comes after a change
    return event->type() == QEvent::UpdateRequest ? sync() : QSettings::event(event);
}

SettingsFile& ProgramSettings() {
    static SettingsFile settings;
    return settings;
}

QString UserDataFolder() {
    return ProgramFolderIn(QStandardPaths::GenericDataLocation);
}

QString DefaultBackupFolder() {
    return UserDataFolder() + QStringLiteral("/Backup");
}
