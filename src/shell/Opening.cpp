#include "shell/Opening.h"

#include "shared/Colleagues.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/Settings.h"
#include "shared/clsControlInfo.h"
#include "shared/clsMultiUser.h"
#include "shared/data/Files.h"
#include "shared/data/Layouts.h"
#include "shared/data/SharedFolder.h"
#include "shell/Backup.h"
#include "shell/Restore.h"
#include "shell/clsSecurity.h"
#include <QCoreApplication>
#include <QCryptographicHash>
#include <QDir>
#include <QFileInfo>
#include <QRandomGenerator>
#include <QRegularExpression>
#include <QScopeGuard>
#include <QThread>
#include <QUrl>
#include <cerrno>
#include <csignal>
#include <sqlite3.h>

namespace {

// The activity file tells whether the program ended by itself.
QString ActivityFile() {
    return UserDataFolder() + QStringLiteral("/TWActive.txt");
}

void WriteActivity(const QString& line) {
    QDir().mkpath(UserDataFolder());
    WriteLines(ActivityFile(), {line});
}

const QString ActiveText = QStringLiteral("TW active ");

QDateTime LastActivity() { // invalid after a proper end
    const QString line = ReadLines(ActivityFile()).value(0).trimmed();
    return line.startsWith(ActiveText) ? QDateTime::fromString(line.mid(ActiveText.size()), Qt::ISODate)
                                       : QDateTime();
}

void NoteLogOut() {
    WriteActivity(QStringLiteral("TW logged out"));
}

bool EndedAbnormally() {
    return LastActivity().isValid();
}

// A backup that was just made is then kept from being overwritten.
void KeepBackupAfterCrash() {
    const QDateTime last = LastActivity();
    const QString backup = LatestBackup();
    if (!last.isValid() || last.secsTo(QDateTime::currentDateTime()) >= 0.007 * 24 * 60 * 60 ||
        backup.isEmpty())
        return;
    const QFileInfo file(backup);
    QFile::copy(backup, QStringLiteral("%1/%2%3.zip")
                            .arg(file.absolutePath(), file.completeBaseName(),
                                 last.toString(QStringLiteral("-yy-MM-dd-hh-mm-ss"))));
}

// The session files that this program has made, with their lines. A former one is still among them while the share on
// which it lies is out of reach.
QHash<QString, QStringList> ownSessions;

QString SessionFilePrefix() {
    return QStringLiteral("TW%1-").arg(Session().Company, 3, 10, QLatin1Char('0'));
}

QString SessionFileName(const QString& user) {
    return QStringLiteral("%1/%2%3.session")
        .arg(Session().DataPath, SessionFilePrefix(),
             QString::fromLatin1(QUrl::toPercentEncoding(user.toLower())));
}

// Deletes the file of a session that has ended, unless another one has begun under its name meanwhile. False when it
// can't be reached.
bool EndSessionIn(const QString& file, const QStringList& session) {
    const QString dismissed = Dismiss(file);
    if (dismissed.isEmpty()) return false;
    if (const QStringList lines = ReadLines(dismissed); !lines.isEmpty() && lines != session)
        QFile::rename(dismissed, file);
    RemoveDismissed(file);
    return true;
}

void EndOwnSessions() {
    ownSessions.removeIf([](const std::pair<const QString&, QStringList&>& own) {
        const QStringList lines = ReadLines(own.first);
        return !lines.isEmpty() && (lines != own.second || EndSessionIn(own.first, lines));
    });
}

// The lines of a session file: those of QLockFile, then the mount whose locks nobody else sees, and the way to the folder
// (WayTo), which older programs don't tell.
enum Line { Process, Program, ComputerName, ComputerNumber, ComputerStart, OwnLocks, Way };

QStringList OwnLines() {
    return {QString::number(QCoreApplication::applicationPid()),
            QFileInfo(QCoreApplication::applicationFilePath()).fileName(),
            QSysInfo::machineHostName(),
            QString::fromLatin1(QSysInfo::machineUniqueId()),
            QString::fromLatin1(QSysInfo::bootUniqueId()),
            MountWithOwnLocks(Session().DataPath),
            WayTo(Session().DataPath)};
}

// What the session file of a user tells. It is neither locked nor kept open: on a Windows share (SMB) nobody else could
// read it then, and when a computer is switched off the server would hold on to it for hours.
// A file without lines is just being written, or stays so (StaysEmpty): it counts as another computer's.
class SessionHolder {
public:
    explicit SessionHolder(const QString& user) : file(SessionFileName(user)), lines(ReadLines(file)) {
        if (lines.isEmpty()) {
            LookAnew(Session().DataPath);
            lines = ReadLines(file);
        }
        if (lines.isEmpty() && QFileInfo::exists(file) && !QFileInfo(file).isReadable())
            lines = QStringList{QString()}; // who may not read it can't tell; else it has just gone
    }
    QString Computer() const { return lines.value(ComputerName); }
    bool IsBlank() const { return IsThere() && lines.first().isEmpty(); }
    // Several may have the same name, and copies of a computer have the same number.
    bool IsHere() const {
        const QString number = QString::fromLatin1(QSysInfo::machineUniqueId()),
                      theirs = lines.value(ComputerNumber);
        return Computer() == QSysInfo::machineHostName() &&
               (number.isEmpty() || theirs.isEmpty() || theirs == number);
    }
    bool IsElsewhere() const { return IsThere() && !IsHere(); }
    bool IsThisProgram() const { return IsThere() && ownSessions.value(file) == lines; }
    // Of another computer only its user knows whether it has stopped.
    bool IsAtWork() const { return IsThere() && (!IsHere() || Runs()); }
    // With a session of this program that has these lines
    bool SharesLocks(const QStringList& own) const {
        const QString way = lines.value(Way);
        if (lines.value(OwnLocks) != own[OwnLocks]) return false;
        if (!own[OwnLocks].isEmpty()) return IsHere(); // through the same mount
        return way.isEmpty() || own[Way].isEmpty() || way == own[Way];
    }
    // If they don't: whether it is that computer which must be connected otherwise, not this one
    bool IsWronglyConnected(const QStringList& own) const {
        return own[OwnLocks].isEmpty() && (!lines.value(OwnLocks).isEmpty() || lines.value(Way) == LeasedSMB);
    }
    void End() const { EndSessionIn(file, lines); }

private:
    bool IsThere() const { return !lines.isEmpty(); }
    // The number of a program that has ended may be another's by now.
    bool Runs() const {
        if (lines.value(ComputerStart) != QString::fromLatin1(QSysInfo::bootUniqueId())) return false;
        const QString process = QStringLiteral("/proc/") + lines.value(Process);
        if (!QFileInfo::exists(process)) // some computers hide those of other users
            return kill(pid_t(lines.value(Process).toLongLong()), 0) != 0 && errno == EPERM;
        const QString program = QFile::symLinkTarget(process + QStringLiteral("/exe")),
                      command =
                          ReadLines(process + QStringLiteral("/cmdline")).value(0).section(QChar(), 0, 0);
        return (program.isEmpty() ? command : program).section(u'/', -1).startsWith(lines.value(Program));
    }

    QString file;
    QStringList lines;
};

// Linux may create a file on a share (SMB) and yet say that it was there. That one is nobody's, as is one that a crash has
// left before its lines were written.
bool StaysEmpty(const QString& file) {
    for (int tries = 0; tries < 20; ++tries) {
        LookAnew(file);
        if (const QFileInfo found(file); !found.exists() || found.size() > 0) return false;
        QThread::msleep(100);
    }
    return true;
}

// Two would damage the books if one of them didn't see that the other one saves.
OpeningResult KeepApart() {
    const QStringList own = OwnLines();
    QStringList others, wrong;
    for (const QString& user : OthersAtWork()) {
        SessionHolder holder(user);
        // It may just be being written.
        if (holder.IsBlank() && !holder.SharesLocks(own) && !StaysEmpty(SessionFileName(user)))
            holder = SessionHolder(user);
        if (holder.SharesLocks(own)) continue;
        others << user;
        wrong << (holder.IsWronglyConnected(own) ? QStringLiteral("computer ") + holder.Computer()
                                                 : QStringLiteral("this computer"));
    }
    if (others.isEmpty()) return {};
    wrong.removeDuplicates();
    return {
        Opened::InUse,
        QStringLiteral(
            "%1 must exit first.  Not all computers here see when others save, so two at work would damage "
            "the books.\n\nTo work together, have the administrator change the connection of %2: see \"What "
            "a shared folder needs\" in the help.")
            .arg(others.join(QStringLiteral(", ")), wrong.join(QStringLiteral(" and "))),
        others};
}

// The books tell whose locks guard them (application_id): above 0 those of one mount, which nobody else sees, else those that
// everybody sees. Below 0 somebody who doesn't see them was taken for gone.
void BeginAnew(const QString& books, int guard) {
    BeginAnew(books);
    Database(books).ExecuteScript(QStringLiteral("PRAGMA application_id = %1").arg(guard));
}

// Who was taken for gone may still have the books open, and doesn't see what is saved there. He can save nothing more.
void ShutOut(const QString& books) {
    if (!QFileInfo::exists(books)) return;
    const Progress progress(QStringLiteral("Ending the sessions of the computers that have stopped"), 1);
    const int guard = -QRandomGenerator::global()->bounded(1, std::numeric_limits<int>::max());
    ShutOutAtOnce(books, guard);
    try {
        BeginAnew(books, guard);
    } catch (const DatabaseError& problem) {
        if (!problem.IsDamage()) throw; // nobody can work in them
    }
}

// Whoever still has the books open by other locks than this user's can save nothing more.
void ShutOutOtherLocks() {
    Database& books = CompanyDatabase();
    const QStringList own = OwnLines();
    const QByteArray computerAndMount =
        (own[ComputerName] + u'\n' + own[ComputerNumber] + u'\n' + own[OwnLocks]).toUtf8();
    const int guard = own[OwnLocks].isEmpty()
                          ? 0
                          : QCryptographicHash::hash(computerAndMount, QCryptographicHash::Sha256)
                                .toHex()
                                .left(7)
                                .toInt(nullptr, 16);
    const auto isGuarded = [&] {
        return qMax(0, books.QueryValue(QStringLiteral("PRAGMA application_id")).ToInt()) == guard;
    };
    if (!isGuarded()) {
        const QString file = books.FileName();
        books.Close(); // somebody here may be doing the same: both stay in
        const FileReplacement oneByOne(ReplacementLock());
        books.Open(file);
        if (!isGuarded()) {
            books.Close();
            BeginAnew(file, guard);
            books.Open(file);
        }
    }
    if (books.IsReplaced()) books.Open(books.FileName());
}

// Of two who log in at the same moment, also on two computers, one can create the file.
OpeningResult TakeSessionFile(const QString& user) {
    if (const SessionHolder former(user); !former.IsAtWork()) former.End();
    // Known before the file is there: a crash between would leave it blank, as if another computer were at work.
    const QStringList lines = OwnLines();
    const QByteArray text = lines.join(u'\n').toUtf8();
    QFile file(SessionFileName(user));
    const auto create = [&file] {
        LookAnew(file.fileName()); // this computer may still know one that has just gone
        return file.open(QFile::WriteOnly | QFile::NewOnly);
    };
    if (create() || (StaysEmpty(file.fileName()) && EndSessionIn(file.fileName(), {QString()}) && create())) {
        file.setPermissions(DataFilePermissions); // others remove it after a crash
        if (file.write(text) != text.size() || !ReachesDisk(file)) {
            Discard(file);
            return {Opened::Failed,
                    QStringLiteral("The folder %1 cannot be written to.  The disk may be full.")
                        .arg(QDir::toNativeSeparators(Session().DataPath))};
        }
        ownSessions[file.fileName()] = lines;
        if (SessionHolder(user).IsThisProgram())
            return {}; // else it was so slow that it was taken for nobody's
    }
    const SessionHolder holder(user);
    if (!holder.IsAtWork())
        return {Opened::Failed,
                file.exists()
                    ? QStringLiteral("%1 is left of a session that has ended, and cannot be deleted.  "
                                     "Please have the administrator of the computer delete it.")
                          .arg(QDir::toNativeSeparators(file.fileName()))
                    : QStringLiteral("The folder %1 cannot be written to.")
                          .arg(QDir::toNativeSeparators(Session().DataPath))};
    const QString computer = holder.Computer();
    const bool here = holder.IsHere();
    return {here ? Opened::LoggedInHere : Opened::LoggedInElsewhere,
            QStringLiteral("User '%1' is already logged in to this company%2.")
                .arg(user, here || computer.isEmpty() ? QString()
                                                      : QStringLiteral(" on computer %1").arg(computer))};
}

bool isSessionLockGone = false; // "MSF", with the session file
bool hasEndedOthers = false;    // sessions of computers that seemed to have stopped

// Somebody thought that this computer had stopped, and has ended the session. Who works on is seen at work again.
QString ReturnToWork() {
    const QString user = Session().User;
    if (user.isEmpty()) return {};
    try {
        RequirePresentBooks(); // the locks in replaced ones tell nothing
    } catch (const DatabaseError& problem) {
        return problem.Text();
    }
    if (!SessionHolder(user).IsThisProgram()) {
        const OpeningResult result = TakeSessionFile(user);
        const bool isBack = result.State == Opened::Yes;
        if (!isBack && !SessionHolder(user).IsThisProgram()) return result.Reason; // else it was unreadable
        isSessionLockGone = isSessionLockGone || isBack;
    }
    if (!isSessionLockGone) return {};
    QString reason;
    MultiUser().UnlockMe(QStringLiteral("MSF"));
    isSessionLockGone = !MultiUser().LockMe(QStringLiteral("MSF"), {}, {}, &reason, user);
    return reason;
}

bool IsWhole(Database& company) {
    try {
        return company.QueryValue(QStringLiteral("PRAGMA quick_check(1)")).ToText() == u"ok";
    } catch (const DatabaseError& problem) {
        if ((problem.Code() & 0xff) != SQLITE_ERROR) throw;
        return false; // a table's definition is damaged
    }
}

OpeningResult FindBooks() {
    if (const QString reason = FinishRestore(); !reason.isEmpty()) return {Opened::NoFile, reason};
    const QString path = CompanyDatabasePath();
    const QFileInfo folder(Session().DataPath);
    if (!folder.isDir() || !folder.isReadable() || !folder.isExecutable())
        return {Opened::Failed,
                QStringLiteral("The folder %1 cannot be reached.  Please check the network connection.")
                    .arg(QDir::toNativeSeparators(Session().DataPath))};
    if (!QFileInfo::exists(path))
        return {Opened::NoFile, QStringLiteral("The company's data file %1 is missing.  Please check the "
                                               "network connection first.")
                                    .arg(QDir::toNativeSeparators(path))};
    if (QFileInfo file(path); file.isReadable() && !file.isWritable())
        return {Opened::Failed,
                QStringLiteral(
                    "You don't have permission to change the company's data file %1.\n\nPlease have "
                    "the administrator give it to you: see \"What a shared folder needs\" in the help.")
                    .arg(QDir::toNativeSeparators(path))};
    return {};
}

OpeningResult OpenDatabase() {
    const QString path = CompanyDatabasePath();
    Database& company = CompanyDatabase();
    company.Open(path);
    if (!company.HasTable(QStringLiteral("Control Information")))
        return {Opened::NoBooks, QStringLiteral("The company's data file %1 is damaged: it holds no books.")
                                     .arg(QDir::toNativeSeparators(path))};
    if (EndedAbnormally() && !IsWhole(company))
        throw DatabaseError(SQLITE_CORRUPT, QStringLiteral("The data file is damaged."));
    if (CompanyLayout().Matches(company)) {
        QFile::remove(UpgradePath(company.FileName())); // a program was ended before its last step
        return {};
    }
    if (const QStringList others = OthersAtWork(); !others.isEmpty())
        return {
            Opened::InUse,
            QStringLiteral("%1 must exit first, since the company's data must be converted to this version.  "
                           "To work together, all computers need the same version of the program.")
                .arg(others.join(QStringLiteral(", "))),
            others};
    const FileReplacement nobodyLogsIn(ReplacementLock());
    company.Open(path); // another computer may just have converted it
    if (CompanyLayout().Matches(company)) return {};
    BeginAnew(path); // for whoever still has the older books open, on a computer that seemed to have stopped
    company.Open(path);
    CompanyLayout().Upgrade(company);
    return {};
}

OpeningResult Open(const clsUser& user) {
    OpeningResult result;
    try {
        MindSharedFolders(CompanyDatabasePath()); // before anybody is asked to exit for it
        result = KeepApart();
        if (result.State == Opened::Yes) result = FindBooks();
        if (result.State == Opened::Yes) result = TakeSessionFile(user.User());
        // From whoever has come at the same moment. To open the books would undo what he is just saving.
        if (result.State == Opened::Yes) result = KeepApart();
        if (result.State == Opened::Yes) {
            const bool isAlone =
                IsOnOwnDisk(Session().DataPath) && !hasEndedOthers && OthersAtWork().isEmpty();
            AllThereUntil = isAlone ? QDateTime::currentMSecsSinceEpoch() : 0;
            result = OpenDatabase();
        }
        if (result.State == Opened::Yes) {
            ShutOutOtherLocks();
            isSessionLockGone = false;
            MultiUser().HasEnded = [](const QString& other) { return !SessionHolder(other).IsAtWork(); };
            Colleagues().IsElsewhere = IsElsewhere;
            Colleagues().ReturnToWork = ReturnToWork;
            MultiUser().ReleaseAll(user.User());
            if (!MultiUser().LockMe(QStringLiteral("MSF"), {}, {}, &result.Reason, user.User())) {
                const QString& other = Colleagues().InTheWay;
                result.State = other.isEmpty() ? Opened::Failed : Opened::InUse; // the disk may be full
                result.InTheWay = QStringList{other};
            }
        }
        if (result.State == Opened::Yes && ControlInfo().Read())
            Session().CompanyName = ControlInfo().CompanyName();
    } catch (const DatabaseError& problem) {
        result.State = problem.IsBusy()     ? Opened::InUse
                       : problem.IsDamage() ? Opened::Damaged
                                            : Opened::Failed;
        result.Reason = problem.Text();
    }
    return result;
}

} // namespace

CommandLine ReadCommandLine(const QStringList& arguments) {
    const QString line = u' ' + arguments.join(u' ');
    const auto value = [&line](const char* key) {
        const QRegularExpression form(QStringLiteral("\\s%1=(\\S*)").arg(QLatin1String(key)),
                                      QRegularExpression::CaseInsensitiveOption);
        return form.match(line).captured(1);
    };
    return {value("CO").toInt(), value("USER"), value("PWD"),
            value("BACKUP").compare(u"NO", Qt::CaseInsensitive) == 0};
}

bool CheckPassword(int company, const QString& name, const QString& password) {
    FollowUserStore();
    clsUser user;
    return user.Read("=", company, name) && user.PasswordIs(password);
}

OpeningResult StartSession(int number, const QString& name) {
    EndSession();
    clsCompany company;
    clsUser user;
    if (!company.Read("=", number) || !user.Read("=", number, name))
        return {Opened::Failed, QStringLiteral("There is no such company or user.")};
    Session().Company = number;
    Session().CompanyName = company.Name();
    Session().DataPath = company.DataFolder();
    const OpeningResult result = Open(user);
    if (result.State != Opened::Yes) {
        EndOwnSessions();
        CompanyDatabase().Close();
        return result;
    }
    Session().User = user.User();
    Session().Access = user.Access();
    Session().EnterMovesBetweenFields = Preferences::FromText(user.PreferencesText()).EnterMovesBetweenFields;
    KeepBackupAfterCrash();
    return result;
}

void EndSession() {
    if (CompanyDatabase().IsOpen() && !Session().User.isEmpty() &&
        SessionHolder(Session().User).IsThisProgram()) {
        try {
            MultiUser().ReleaseAll();
        } catch (const DatabaseError& problem) { // the next log-in releases them
            qWarning("%s", qPrintable(problem.Text()));
        }
    }
    if (!Session().User.isEmpty()) NoteLogOut();
    CompanyDatabase().Close();
    MultiUser().HasEnded = {};
    Colleagues().IsElsewhere = {};
    Colleagues().ReturnToWork = {};
    EndOwnSessions();
    const bool skipBackup = Session().SkipBackup;
    Session() = {};
    Session().SkipBackup = skipBackup;
}

void ForgetSessions(const QStringList& users) {
    QList<SessionHolder> holders;
    for (const QString& user : users) holders.emplaceBack(user);
    // Who is let in already was kept apart from them.
    if (!CompanyDatabase().IsOpen() &&
        std::any_of(holders.cbegin(), holders.cend(), [own = OwnLines()](const SessionHolder& holder) {
            return holder.IsAtWork() && !holder.SharesLocks(own);
        })) {
        // Meanwhile nobody may log in by other locks, not even they. Whoever has just come is told at the next try.
        const auto letsOthersIn = qScopeGuard(EndOwnSessions);
        const QString computer = QStringLiteral("computer ") + QSysInfo::machineHostName();
        if (TakeSessionFile(computer).State != Opened::Yes) return;
        const QStringList others = KeepApart().InTheWay;
        if (std::any_of(others.cbegin(), others.cend(), [&users](const QString& other) {
                return !users.contains(other, Qt::CaseInsensitive);
            }))
            return;
        ShutOut(CompanyDatabasePath());
    }
    for (const SessionHolder& holder : std::as_const(holders)) {
        hasEndedOthers = hasEndedOthers || holder.IsElsewhere();
        holder.End(); // the locks go when they are in somebody's way
    }
}

bool IsElsewhere(const QString& user) {
    return SessionHolder(user).IsElsewhere();
}

void NoteActivity() {
    WriteActivity(ActiveText + QDateTime::currentDateTime().toString(Qt::ISODate));
    try {
        if (Colleagues().ReturnToWork) Colleagues().ReturnToWork();
    } catch (const DatabaseError& problem) { // the command itself will tell it
        qWarning("%s", qPrintable(problem.Text()));
    }
}

void RequirePresentBooks() {
    Database& books = CompanyDatabase();
    if (books.IsOpen() && books.IsReplaced() && QFileInfo::exists(books.FileName()))
        books.Throw(SQLITE_READONLY_DBMOVED);
}

QStringList OthersAtWork() {
    QStringList users;
    LookAnew(Session().DataPath);
    for (const QString& file :
         QDir(Session().DataPath)
             .entryList({SessionFilePrefix() + QStringLiteral("*.session")}, QDir::Files)) {
        const QString user = QUrl::fromPercentEncoding(
            file.mid(SessionFilePrefix().size()).chopped(int(qstrlen(".session"))).toLatin1());
        const SessionHolder holder(user);
        if (user.compare(Session().User, Qt::CaseInsensitive) != 0 && holder.IsAtWork() &&
            !holder.IsThisProgram()) // who just logs in
            users.append(user);
    }
    return users;
}
