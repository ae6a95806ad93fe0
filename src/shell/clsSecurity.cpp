#include "shell/clsSecurity.h"

#include "shared/Messages.h"
#include "shared/Settings.h"
#include "shared/data/Files.h"
#include "shared/data/Layouts.h"
#include "shell/Access.h"
#include <QDir>
#include <QFileInfo>
#include <sodium.h>
#include <sqlite3.h>

namespace {

const LayoutSet& StoreLayout() {
    static const LayoutSet tables = [] {
        LayoutSet set;
        set.Add<clsCompany>();
        set.Add<clsUser>();
        return set;
    }();
    return tables;
}

void CreateStore(const QString& file) {
    const PassingFile unfinished(file + QStringLiteral(".new"));
    Database store(unfinished.Path, Database::Create);
    StoreLayout().CreateTables(store);
    store.Close();
    QFile::setPermissions(unfinished.Path, DataFilePermissions);
    QFile::rename(unfinished.Path, file);
}

QString CopyOf(const QString& store) {
    return QFileInfo(store).absolutePath() + QStringLiteral("/TWUser-copy.mdb");
}

QString LockFile(const QString& store) {
    return QFileInfo(store).absolutePath() + QStringLiteral("/TWUser.replacement");
}

void WriteCopy() {
    const QString copy = CopyOf(UserStore().FileName());
    const PassingFile fresh(copy + QStringLiteral(".new"));
    const QByteArray content = ContentOf(UserStore());
    QFile file(fresh.Path);
    if (!file.open(QFile::WriteOnly, QFile::ReadOwner | QFile::WriteOwner) ||
        file.write(content) != content.size() || !file.flush())
        throw DatabaseError(0, QStringLiteral("%1 cannot be written.  The disk may be full.")
                                   .arg(QDir::toNativeSeparators(fresh.Path)));
    file.close();
    if (IsDamaged(fresh.Path, "Users", StoreLayout())) // it must not take the place of a good one
        throw DatabaseError(0,
                            QStringLiteral("%1 could not be read completely, so nothing was changed.  Please "
                                           "try again, and if that does not help, start the program again.")
                                .arg(QDir::toNativeSeparators(UserStore().FileName())));
    MoveOver(fresh.Path, copy, UserStore().FileName());
}

// Under the lock. A failure is no reason to stop, as the store itself is sound.
void RenewCopy() {
    try {
        constexpr int counters = 100; // the first bytes of a database count its changes
        QFile copy(CopyOf(UserStore().FileName()));
        if (copy.open(QFile::ReadOnly) &&
            copy.readAll().mid(counters) == ContentOf(UserStore()).mid(counters))
            return;
        const Transaction nobodyElseChangesIt(UserStore());
        WriteCopy();
    } catch (const DatabaseError& problem) {
        qWarning("%s", qPrintable(problem.Text()));
    }
}

void RenewCopyAtStart() {
    try {
        const FileReplacement noCopyTakesItsPlace(LockFile(UserStore().FileName()));
        FollowUserStore();
        RenewCopy();
    } catch (const DatabaseError& problem) {
        qWarning("%s", qPrintable(problem.Text()));
    }
}

// The copy takes the place of a store that is lost or damaged. Gives what the user must know then.
QString BringBack(const QString& store) {
    const QString copy = CopyOf(store), shown = QDir::toNativeSeparators(store);
    const auto isLost = [&] {
        return QFileInfo::exists(store) ? IsDamaged(store, "Users", StoreLayout()) : QFileInfo::exists(copy);
    };
    FinishMove(copy);
    if (!isLost()) return {};
    const FileReplacement replacement(LockFile(store));
    if (!isLost()) return {}; // somebody else has done it
    if (!QFileInfo::exists(copy) || IsDamaged(copy, "Users", StoreLayout()))
        throw DatabaseError(
            SQLITE_CORRUPT,
            QStringLiteral(
                "The list of companies and users, %1, is damaged, and has no good copy.\n\nMove it and %2 to "
                "another folder, start the program again, and let it begin a new list.  Then see \"The list "
                "of companies is lost\" in the help.")
                .arg(shown, QFileInfo(copy).fileName()));
    const PassingFile fresh(store + QStringLiteral(".new"));
    CopyWhole(copy, fresh.Path);
    QString told = QStringLiteral("The list of companies and users, %1, was ").arg(shown);
    if (QFileInfo::exists(store)) {
        const QString kept = KeptName(store, "damaged", QDateTime::currentDateTime());
        ReplaceDatabase(fresh.Path, store, kept);
        told += QStringLiteral("damaged.  Its copy has taken its place.\n\nThe damaged file is kept as %1.")
                    .arg(QDir::toNativeSeparators(kept));
    } else {
        QFile::remove(store + QStringLiteral("-journal")); // would be played back into the new one
        MoveOver(fresh.Path, store, copy);
        told += QStringLiteral("missing.  Its copy has taken its place.");
    }
    return told;
}

const QString FolderKey = QStringLiteral("TWWin/User");

} // namespace

Database& UserStore() {
    static Database store;
    return store;
}

void FollowUserStore() {
    Database& store = UserStore();
    if (!store.IsOpen()) return;
    const QString file = store.FileName();
    if (!store.IsReplaced()) return;
    if (!QFileInfo::exists(file))
        throw DatabaseError(SQLITE_CANTOPEN,
                            QStringLiteral("%1 is missing or out of reach.  Please try again, and if that "
                                           "does not help, start the program again.")
                                .arg(QDir::toNativeSeparators(file)));
    Database(file).Close(); // throws while the old one is still open
    store.Open(file);
}

void ChangeUserStore(const std::function<void()>& work) {
    if (UserStore().InTransaction()) return work();
    ReadLock::EndAll(); // nobody waits for one file and keeps others from saving in another
    const FileReplacement noCopyTakesItsPlace(LockFile(UserStore().FileName()));
    FollowUserStore();
    try {
        Transaction transaction(UserStore());
        work();
        WriteCopy(); // before the commit, so that it is never the older one
        transaction.Commit();
    } catch (...) {
        RenewCopy();
        throw;
    }
}

QString clsCompany::DataFolder() const {
    return QDir::cleanPath(QDir(Security().StoreFolder()).absoluteFilePath(FindFile(DataPath())));
}

Preferences Preferences::FromText(const QString& text) {
    Preferences preferences;
    for (const QString& line : text.split(u'\n')) {
        const QString name = line.section(u'=', 0, 0);
        const bool value = TextToBoolean(line.section(u'=', 1));
        if (name == u"EnterMovesBetweenFields") preferences.EnterMovesBetweenFields = value;
        if (name == u"KnowsOfBookkeeper") preferences.KnowsOfBookkeeper = value;
    }
    return preferences;
}

QString Preferences::ToText() const {
    const auto line = [](const char* name, bool value) {
        return QLatin1String(name) + (value ? QStringLiteral("=Yes") : QStringLiteral("=No"));
    };
    return line("EnterMovesBetweenFields", EnterMovesBetweenFields) + u'\n' +
           line("KnowsOfBookkeeper", KnowsOfBookkeeper);
}

void clsUser::SetPassword(const QString& password) {
    if (password.isEmpty()) {
        PasswordHash = QString();
        return;
    }
    char hash[crypto_pwhash_STRBYTES];
    const QByteArray typed = password.toUtf8();
    if (sodium_init() < 0 ||
        crypto_pwhash_str(hash, typed.constData(), size_t(typed.size()), crypto_pwhash_OPSLIMIT_INTERACTIVE,
                          crypto_pwhash_MEMLIMIT_INTERACTIVE) != 0)
        throw std::bad_alloc();
    PasswordHash = QString::fromLatin1(hash);
}

bool clsUser::PasswordIs(const QString& password) const {
    if (PasswordHash().isEmpty()) return password.isEmpty();
    const QByteArray typed = password.toUtf8();
    return sodium_init() >= 0 && crypto_pwhash_str_verify(PasswordHash().toLatin1().constData(),
                                                          typed.constData(), size_t(typed.size())) == 0;
}

QString clsSecurity::StoreFolder() const {
    return QFileInfo(UserStore().FileName()).absolutePath();
}

QString clsSecurity::Open() {
    SettingsFile& settings = ProgramSettings();
    if (!settings.contains(FolderKey)) {
        if (!QDir().mkpath(UserDataFolder()))
            return QStringLiteral("The folder %1 cannot be created.")
                .arg(QDir::toNativeSeparators(UserDataFolder()));
        settings.setValue(FolderKey, UserDataFolder());
        settings.sync();
    }
    const QString named = settings.value(FolderKey).toString();
    if (settings.status() != QSettings::NoError || named.isEmpty())
        return QStringLiteral("The TW.INI file is missing or corrupted");
    const QDir folder(FindFile(named));
    const QString shown = QDir::toNativeSeparators(folder.path()),
                  namedBy = QStringLiteral("The line \"User=\" in %1 names the folder.")
                                .arg(QDir::toNativeSeparators(settings.fileName()));
    if (!folder.exists())
        return QStringLiteral("The folder with the list of companies, %1, cannot be reached.\n\nIf it is on "
                              "another computer or drive, connect that and start the program again.  %2")
            .arg(shown, namedBy);
    const QString file = FindFile(folder.absoluteFilePath(QStringLiteral("TWUser.mdb")));
    try {
        const QString told = BringBack(file);
        if (!QFileInfo::exists(file)) {
            // The folder stands empty while what it leads to is not connected.
            const QString question =
                QStringLiteral(
                    "The list of companies and users is missing from the folder %1.\n\nIf the folder is on "
                    "another computer or drive, answer No, connect that, and start the program again.  %2"
                    "\n\nBegin a new list there?")
                    .arg(shown, namedBy);
            if (settings.contains(LastCompany) && !AskCarefully(question)) throw Abandoned{};
            const FileReplacement nobodyElseBegins(LockFile(file));
            LookAnew(folder.path());
            if (!QFileInfo::exists(file)) CreateStore(file);
        }
        UserStore().Open(file);
        if (!StoreLayout().Matches(UserStore())) StoreLayout().Upgrade(UserStore());
        RenewCopyAtStart();
        if (!told.isEmpty()) AppMsgBox(told, ExclamationIcon);
    } catch (const DatabaseError& problem) {
        UserStore().Close();
        return problem.Text();
    }
    return {};
}

QList<CompanyEntry> clsSecurity::Companies() const {
    QList<CompanyEntry> companies;
    clsCompany row;
    for (const clsCompany& company : Each(row))
        companies.append({company.Company(), company.Name(), company.DataFolder()});
    return companies;
}

QStringList clsSecurity::Users(int company) const {
    QStringList users;
    clsUser row;
    for (const clsUser& user : Each(row, "PrimaryKey", company)) users.append(user.User());
    return users;
}

QList<CompanyEntry> clsSecurity::OtherLedgers() const {
    QList<CompanyEntry> companies = Companies();
    companies.removeIf([](const CompanyEntry& company) {
        clsUser user;
        return company.Company == Session().Company || !user.Read("=", company.Company, Session().User) ||
               !GrantsAccess(user.Access(), QStringLiteral("GLR"));
    });
    return companies;
}

void clsSecurity::GivePassword(const QString& password) {
    QList<int>& given = Session().OtherCompanies;
    for (const CompanyEntry& company : OtherLedgers()) {
        clsUser user;
        if (!given.contains(company.Company) && user.Read("=", company.Company, Session().User) &&
            (user.PasswordIs({}) || user.PasswordIs(password)))
            given << company.Company;
    }
}

void clsSecurity::Register(int number, const QString& name, const QString& dataFolder, bool isSample) {
    ChangeUserStore([&] {
        clsCompany company;
        if (isSample && company.Read("=", number)) return; // another computer starts for the first time, too
        company.AddNew();
        company.Company = short(number);
        company.Name = name;
        const QString inStore = QDir(StoreFolder()).relativeFilePath(dataFolder);
        const bool outside = inStore.startsWith(QStringLiteral("..")) || QDir::isAbsolutePath(inStore);
        company.DataPath = outside ? dataFolder : inStore == u"." ? QString() : inStore;
        company.Save();
        const auto add = [number](const QString& userName, const QString& access) {
            clsUser user;
            user.AddNew();
            user.Company = short(number);
            user.User = userName;
            user.Access = access;
            user.Save();
        };
        add(SystemManager, QStringLiteral("ALL"));
        if (isSample) add(Bookkeeper, AllAccessCodes());
    });
}

void clsSecurity::Remove(int company) {
    clsCompany().Delete(company);
}

void clsSecurity::Rename(int number, const QString& name) {
    clsCompany company;
    if (!company.Read("=", number) || company.Name() == name) return;
    company.Name = name;
    company.Save();
}

Preferences clsSecurity::OwnPreferences() const {
    clsUser user;
    return user.Read("=", Session().Company, Session().User) ? Preferences::FromText(user.PreferencesText())
                                                             : Preferences();
}

void clsSecurity::SavePreferences(const Preferences& preferences) {
    clsUser user;
    if (!user.Read("=", Session().Company, Session().User)) return;
    user.PreferencesText = preferences.ToText();
    if (user.Save()) Session().EnterMovesBetweenFields = preferences.EnterMovesBetweenFields;
}

bool clsSecurity::MustTellOfBookkeeper() {
    clsUser user;
    const auto hasNoPassword = [&user](const QString& name) {
        return user.Read("=", Session().Company, name) && user.PasswordHash().isEmpty();
    };
    Preferences preferences = OwnPreferences();
    if (!IsSystemManager() || preferences.KnowsOfBookkeeper || hasNoPassword(SystemManager) ||
        !hasNoPassword(Bookkeeper))
        return false;
    preferences.KnowsOfBookkeeper = true;
    SavePreferences(preferences);
    return true;
}

clsSecurity& Security() {
    static clsSecurity security;
    return security;
}
