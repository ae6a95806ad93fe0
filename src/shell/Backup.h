#pragma once

#include "shared/data/Database.h"
#include <QDateTime>
#include <QFileInfo>
#include <functional>
#include <optional>

// Backups of the session's company: its database and its month archives in "TWDATA" + number + ".Zip".

QString BackupFolder(); // of the control information, or the user's own when that is blank
QString BackupFileName(const QString& folder);

QDateTime TimeMade(const QString& backup); // of older ones the file's

struct KnownBackup {
    QString File;
    QDateTime Made;
    QString User, Computer; // blank when not known
    bool IsReached;         // the very file can be read from here

    QString Text() const; // "09/15/2010 17:30 by Ann on OFFICE: D:\Backup\TWDATA2.Zip"
};
// Of all users, the latest first, also when the company cannot be opened. They are noted beside its database.
QList<KnownBackup> KnownBackups();
QString LatestBackup();    // of those that are reached; "" for none
void ForgetBackups();      // of a deleted company; the files stay
QString UnreachedBackup(); // a sentence that names one made later elsewhere; "" for none

// These give the reason why it failed, or an empty text.
//
// The books are copied as they stand at one moment, and the archive is read back before it replaces the one
// made earlier.
QString MakeBackup(const QString& folder);
// Puts a backup in the place of the company. Nothing is touched before the whole archive has been unpacked,
// found sound and brought to the present layout; what fails then is undone. The company database is closed for it and
// not opened again. What is replaced stays under another name; the one of the company database is given, if there was
// one. A month whose archive was already damaged in the backup stays as it is.
QString RestoreBackup(const QString& file, QString* replaced = nullptr);
// Finishes a restore that a crash has cut short, or undoes it and says so. Gives why another computer must do that; ""
// when nothing is left. Throws DatabaseError.
QString FinishRestore();
void AbandonRestore(); // it is never finished

// Where the company's month archives lie by its control information, also when it is not open; none when
// that is damaged or gone. Throws while it is in use.
std::optional<QString> ArchivePath();

QString ReplacementLock(); // the FileReplacement of the company's files

QStringList MonthArchives(const QString& folder); // names of the company's General Ledger archives there
QStringList MonthsMissingFrom(const QString& folder,
                              const QStringList& names); // the archives among these names

// The month archives in all backups that can be reached, also in those kept under other names, but for those with
// postings that a restore has undone. Before the first one is taken from a backup whose company has another name, it
// asks.
class MonthsInBackups {
public:
    MonthsInBackups();
    QStringList Find(const std::function<bool(const QString& name)>& isWanted);
    // Out of the latest backup that has it. Gives when that was made; invalid when there is none.
    QDateTime FetchMonth(const QString& name, const QString& target);

private:
    struct Backup {
        QFileInfo File;
        QDateTime Made;
        QStringList Names;
        std::optional<bool> MayTake; // once it is known
    };
    static bool MayTakeFrom(Backup& backup);
    QList<Backup> backups; // the latest first
};

// The activity file tells whether the program ended by itself: a backup that was just made is then kept from
// being overwritten.
void NoteActivity(); // at every choice in a module menu
void NoteLogOut();
bool EndedAbnormally();
void KeepBackupAfterCrash();
