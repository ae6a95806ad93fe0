#pragma once

#include <QFileDevice>
#include <QString>

class QSettings;

// "TW.ini" in the user's configuration folder. Sections: "TWWin" (the user store's folder, the last log-in),
// "Window" (state and position of the main window) and "Printer" (offsets of printed checks).
QSettings& ProgramSettings();
QString SettingsFolder();

QString UserDataFolder(); // companies, backups and the activity file of somebody who chose no other folder
QString DefaultBackupFolder();

// Of files that hold names, wages and password hashes: others of the user's group may share them, nobody
// else.
constexpr QFileDevice::Permissions DataFilePermissions =
    QFileDevice::ReadOwner | QFileDevice::WriteOwner | QFileDevice::ReadGroup | QFileDevice::WriteGroup;
// A new folder is for the same people, with all that are made above it; one that is there stays as it is. False
// when it cannot be made.
bool MakeSharedFolder(const QString& path);
