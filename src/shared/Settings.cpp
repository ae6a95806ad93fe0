#include "shared/Settings.h"

#include <QDir>
#include <QSettings>
#include <QStandardPaths>
#include <filesystem>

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

bool MakeSharedFolder(const QString& path) {
    if (QFileInfo(path).isDir()) return true;
    const QString name = QDir::cleanPath(QDir().absoluteFilePath(path)), above = QFileInfo(name).path();
    // A drive that is not there is its own parent.
    if (path.isEmpty() || above == name || !MakeSharedFolder(above)) return false;
    if (!QDir().mkdir(name)) return QFileInfo(name).isDir(); // another user may have made it
    using std::filesystem::perms; // QFile would take away that the folder hands on its group
    std::error_code problem;
    const std::filesystem::path folder(name.toStdU16String());
    std::filesystem::permissions(folder, perms::group_all, std::filesystem::perm_options::add, problem);
    std::filesystem::permissions(folder, perms::others_all, std::filesystem::perm_options::remove, problem);
    return !problem;
}
