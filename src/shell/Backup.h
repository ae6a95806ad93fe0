#pragma once

#include <QDateTime>
#include <QFileInfo>
#include <QStringList>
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

// The books are copied as they stand at one moment, and the archive is read back before it replaces the one
// made earlier. Gives the reason why it failed, or an empty text.
QString MakeBackup(const QString& folder);
// For the backups made later: when the one that was restored was made, from which month on it has undone postings, and
// the time in the names of what it has replaced.
void NoteRestore(const QDateTime& made, const QDate& openMonth, const QString& replacedAt);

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
