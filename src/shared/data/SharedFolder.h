#pragma once

#include <QString>

// What a folder of another computer does otherwise than SQLite counts on:
// - On a Windows share (SMB) a lock belongs to the open file, not to the program, and whoever reads must give his back
//   before he can write. A file that a colleague has just made longer keeps its former length for a second.
// - A Windows server that restarts forgets all locks, and so does one that gives up a computer that is asleep. A file must
//   be opened anew then. Whoever was in the midst of a save writes nothing into what a colleague undoes or has saved since:
//   his save fails. What is on its way at that moment Linux sends again as soon as it is connected. So a colleague undoes
//   half a save only after some seconds.
// - For up to a minute a computer remembers that there was no journal. Half of a save that was cut short would be read
//   then, and written over. So a journal stays there when its save has ended, empty, and its length is asked for anew
//   at each read.
//
// Called before a database is opened. Throws when it lies in such a folder and SQLite, which Linux updates, lacks a call that
// is replaced for this.
void MindSharedFolders(const QString& file);

inline int SecondsForTheRest = 4; // how long half a save stays
// On the computer's own disk one from before this moment is undone at once: nobody else was at work then, and what a program
// here has written is there. In milliseconds since 1970; 0: others were.
inline qint64 AllThereUntil = 0;

// Set by a save that failed since this computer was cut off: what was on its way may arrive after others have undone it and
// saved. Linux can't be kept from sending it. The next message on a failed save warns of that.
inline bool MayHaveOverwritten = false;

// On a disk of this computer Linux always knows a file's present state, also of what a program has left that was ended in mid-save.
bool IsOnOwnDisk(const QString& file);

// Whether half a save of others is just being undone.
bool IsUndoing();

// How often this computer has connected to Windows servers anew. What was locked before isn't since.
int ConnectionsToServers();

// Some connections keep locks to themselves: Windows shares mounted with "nobrl", NFS 3 with "nolock", and what a program
// mounts (FUSE), as sshfs does. Only who works through the same mount sees them. Gives its number; blank: everybody does.
// GlusterFS shows the locks of others, but what they have saved only later. Drives of the computer itself and other clusters
// are good.
QString MountWithOwnLocks(const QString& folder);

// A Windows share (SMB) lets a computer that is alone in a file keep its locks and pages to itself (a lease). Samba ends that
// when somebody else comes by SMB, but not when he works on the server itself or comes by NFS. So these two ways don't go
// together. Blank, a share mounted with "nolease", goes with both.
QString WayTo(const QString& folder);
inline const QString LeasedSMB = QStringLiteral("SMB");

// Whoever works in the books by locks that aren't seen here may be in the midst of a save. He sees within two seconds that
// others guard the books now (application_id), and writes nothing more. Only then may half of his save be undone.
void ShutOutAtOnce(const QString& books, int guard);
