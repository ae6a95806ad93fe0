#pragma once

#include "shared/data/Database.h"
#include <QDateTime>
#include <QFile>

// Files and folders of the books: a copy is whole or not there, and what is replaced is kept.

// Of files that hold names, wages and password hashes: others of the user's group may share them, nobody
// else.
constexpr QFileDevice::Permissions DataFilePermissions =
    QFileDevice::ReadOwner | QFileDevice::WriteOwner | QFileDevice::ReadGroup | QFileDevice::WriteGroup;
// A new folder is for the same people, with all that are made above it; one that is there stays as it is. False
// when it cannot be made. A share that refuses changes of rights has its own.
bool MakeSharedFolder(const QString& path);

// Whether all that was written is on the disk itself. Asked before the file is closed, since a server whose disk is full
// may tell it only then, and only once.
bool ReachesDisk(QFile& file);

// Deletes a file that is being written. QFile::remove alone doesn't when what is still to be written finds no room.
void Discard(QFile& file);

// What a colleague has made in a folder in the last minute may still seem to be missing on a share (NFS), and a file that he
// has removed to be there, until somebody looks anew.
void LookAnew(const QString& path);

// The functions below throw DatabaseError when they fail.
//
// Copies a file, under a passing name first, so that a broken copy never looks like a whole one. The copy can be written
// to, also when the original cannot. It takes no other file's place.
void CopyWhole(const QString& from, const QString& to);
void WriteThrough(const QString& path);        // to the disk itself
void WriteNamesThrough(const QString& folder); // after a file was renamed on a stick that may be pulled out
// In one step, also over an existing file, which nobody may have open (see MoveOver); to another disk by a copy.
void Rename(const QString& from, const QString& to);
void KeepAs(const QString& file, const QString& kept); // a second name for a file that will be replaced
// Frees the name of a file that is to be deleted. On a Windows share (SMB) a deleted one keeps its name while somebody has
// it open, but not a renamed one. Gives the name under which it still is, or "" when it can't be renamed.
QString Dismiss(const QString& file);
void RemoveDismissed(const QString& file); // also what a crash has left under such names

// A file takes the place of another, which gets the kept name or goes, and whoever may write the one named third may
// write it. Where somebody on a Windows share (SMB) has the former one open, no renaming goes over it: that fails, and
// Linux even deletes the file. So unless both can change places in one step, as on a disk of this computer, the former
// one is renamed first. When that fails all is as before. A crash between the two renamings leaves one of them, whole, as
// "TW001.MDB.standby", and FinishMove gives it the name.
void MoveOver(const QString& fresh, const QString& target, const QString& like, const QString& kept = {});
void FinishMove(const QString& target);
// As it stands at one moment, also while others work in it. The progress is told in percent.
void CopyDatabase(const QString& from, const QString& to, const std::function<void(int)>& progress);
void SetDatabaseAside(const QString& path, const QString& kept); // under another name, whole
// A sound database takes the place of another, which is kept under the given name. All that the file holds is replaced
// in one transaction, so whoever has it open goes on with the same file, but can save nothing more (BeginAnew). Only a
// file that is no database, or can't be written, gives way to a new one. After a crash it can be done again.
void ReplaceDatabase(const QString& source, const QString& target, const QString& kept);
void ReplaceLocked(Database& books, const QString& source, const QString& kept); // under a SoleUse
// For a file that can't be written: it gets the kept name, or goes when there is one with that.
void TakePlace(const QString& fresh, const QString& existing, const QString& kept);
// Whoever has opened the books before they are put in place is told to start the program again, and saves nothing.
void BeginAnew(const QString& books);
void PutBack(const QString& kept, const QString& target); // undoes it

bool HoldTheSame(const QString& one, const QString& other); // two databases, whose first bytes count changes
QString KeptName(const QString& path, const char* why,
                 const QDateTime& time); // "TW001-replaced-2010-09-15-….MDB"
QDateTime TimeOfKept(const QString& name);

// What is written into it takes the name once it is whole. Until then the former file stays, also when this one ends
// without a Commit.
class WholeFile : public QFile {
public:
    explicit WholeFile(const QString& path);
    ~WholeFile() override;
    bool open(OpenMode mode) override;
    bool Commit(); // when one of them fails, errorString() tells the user why

protected:
    qint64 writeData(const char* data, qint64 size) override;

private:
    QString target;
    bool isWhole = true; // error() forgets what has failed at the next call
};

// The name under which a file is written before it gets its own. What is left under it goes, before and after: a crash
// may have left it, or it may have filled the disk.
class PassingFile {
public:
    explicit PassingFile(const QString& path) : Path(path) { Remove(); }
    ~PassingFile() { Remove(); }
    PassingFile(const PassingFile&) = delete;
    PassingFile& operator=(const PassingFile&) = delete;

    const QString Path;

private:
    void Remove() const;
};

// A short text beside the books; it is replaced as a whole or not at all, and false says so.
QStringList ReadLines(const QString& path);
bool WriteLines(const QString& path, const QStringList& lines);

// The bytes of the main file, with what the open transaction has changed.
QByteArray ContentOf(Database& database);

// Keeps everybody else out of the file, also between two transactions.
class SoleUse {
public:
    explicit SoleUse(Database& database);
    ~SoleUse();
    SoleUse(const SoleUse&) = delete;
    SoleUse& operator=(const SoleUse&) = delete;

private:
    void End();
    Database& database;
};

// Held while files are replaced, by one program at a time. It ends with the program.
class FileReplacement {
public:
    explicit FileReplacement(const QString& lockFile);

private:
    Database file;
    Transaction held;
};
