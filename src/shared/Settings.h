#pragma once

#include <QString>

class QSettings;

// "TW.ini" in the user's configuration folder. Sections: "TWWin" (the user store's folder, the last log-in),
// "Window" (state and position of the main window) and "Printer" (offsets of printed checks).
QSettings& ProgramSettings();
QString SettingsFolder();

QString UserDataFolder(); // companies, backups and the activity file of somebody who chose no other folder
QString DefaultBackupFolder();
