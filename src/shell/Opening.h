#pragma once

#include <QStringList>

// From the command line or the log-in window into a company, and out of it again.

struct CommandLine {
    int Company = 0;
    QString User;
    QString Password;
    bool NoBackup = false;
};
// "CO=1 USER=Ann PWD=… BACKUP=NO": keys in any case, each value ends at the next blank.
CommandLine ReadCommandLine(const QStringList& arguments);

// Whether the company has such a user with this password.
bool CheckPassword(int company, const QString& user, const QString& password);

enum class Opened {
    Yes,
    NoFile,           // to be restored
    InUse,            // locked as a whole, or others work in a company that must be converted first
    Damaged,          // to be repaired or restored
    NoBooks,          // so damaged that only a restore helps: it holds no company at all
    Failed,           // any other problem with the file
    LoggedInHere,     // the user works in it already, on this computer
    LoggedInElsewhere // the same on another one, or that computer stopped without logging out
};
struct OpeningResult {
    Opened State = Opened::Yes;
    QString Reason;
    QStringList InTheWay; // who must exit first
};
// Tests the company database, brings an older one up to date, opens it as the shared one and takes the
// session lock "MSF". It ends the session before. Unless it succeeds the session names the company but no
// user.
OpeningResult StartSession(int company, const QString& user);
void EndSession(); // gives back all of the user's locks and closes the company

// Ends the sessions and the locks of users whose computers stopped without logging out. If one is at work after all, his
// program goes on, and his next command or lock brings the session back; but once somebody works who doesn't see his
// locks, he can save nothing more.
void ForgetSessions(const QStringList& users);
inline void ForgetSession(const QString& user) {
    ForgetSessions({user});
}
bool IsElsewhere(const QString& user); // his session is on another computer

// Users of the session's company whose program runs, without the session's own. Known from files beside the
// company database, which tell a program that ended without logging out from one that runs.
QStringList OthersAtWork();

// At every choice in a module menu: so the next log-in knows of a crash, and others see who was thought to be gone.
void NoteActivity();
void RequirePresentBooks(); // throws DatabaseError when others have restored or converted them since
