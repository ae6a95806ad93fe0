#pragma once

#include <QSettings>

// "TW.ini" in the user's configuration folder. Sections: "TWWin" (the user store's folder, the last log-in),
// "Window" (state and position of the main window) and "Printer" (offsets of printed checks,
// paper of customers' forms).
// QSettings cuts the file off when the disk is full, and reports no error. Here it stays as it was.
class SettingsFile : public QSettings {
public:
    SettingsFile();
    ~SettingsFile() override { sync(); }
    bool sync(); // false when it could not be written

protected:
    bool event(QEvent* event) override;
};
SettingsFile& ProgramSettings();
QString SettingsFolder();

QString UserDataFolder(); // companies, backups and the activity file of somebody who chose no other folder
QString DefaultBackupFolder();
