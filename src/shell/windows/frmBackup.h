#pragma once

#include "shared/window/Window.h"

// Makes a backup of the company; Run() tells whether one was made.
class frmBackup : public Window {
public:
    explicit frmBackup(const QString& process = {}); // that waits for it

private:
    bool Make();
    Entry& Folder = Body().Path("fldFolder", QStringLiteral("&Folder"));
    QString substitute; // proposed for this backup only, as the company's folder is missing
};

// Chooses the backup that takes the place of the company.
class frmRestore : public Window {
public:
    frmRestore();
    QString FileName() const { return File.Text(); }

private:
    Entry& File = Body().Path("fldFile", QStringLiteral("&Backup"));
};

// Puts a backup in the place of the company and tells where the former books are; false when it was refused.
bool Restored(const QString& backup);
