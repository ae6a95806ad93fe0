#include "shell/clsSecurity.h"

#include "shared/data/Layouts.h"
#include "shell/Access.h"
#include "shell/Settings.h"
#include <QDir>
#include <QFileInfo>
#include <QSettings>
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
    const QString unfinished = file + QStringLiteral(".new");
    QFile::remove(unfinished);
    Database store(unfinished, Database::Create);
    StoreLayout().CreateTables(store);
    store.Close();
    QFile::setPermissions(unfinished, DataFilePermissions);
    QFile::rename(unfinished, file);
}

const QString FolderKey = QStringLiteral("TWWin/User");

} // namespace

Database& UserStore() {
    static Database store;
    return store;
}

QString clsCompany::DataFolder() const {
    return QDir::cleanPath(QDir(Security().StoreFolder()).absoluteFilePath(FindFile(DataPath())));
}

Preferences Preferences::FromText(const QString& text) {
    Preferences preferences;
    for (const QString& line : text.split(u'\n'))
        if (line.section(u'=', 0, 0) == u"EnterMovesBetweenFields")
            preferences.EnterMovesBetweenFields = TextToBoolean(line.section(u'=', 1));
    return preferences;
}

QString Preferences::ToText() const {
    return QStringLiteral("EnterMovesBetweenFields=") +
           (EnterMovesBetweenFields ? QStringLiteral("Yes") : QStringLiteral("No"));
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
    QSettings& settings = ProgramSettings();
    if (!settings.contains(FolderKey)) {
        if (!QDir().mkpath(UserDataFolder()))
            return QStringLiteral("The folder %1 cannot be made.")
                .arg(QDir::toNativeSeparators(UserDataFolder()));
        settings.setValue(FolderKey, UserDataFolder());
        settings.sync();
    }
    const QDir folder(FindFile(settings.value(FolderKey).toString()));
    if (settings.status() != QSettings::NoError || !folder.exists())
        return QStringLiteral("The TW.INI file is missing or corrupted");
    const QString file = FindFile(folder.absoluteFilePath(QStringLiteral("TWUser.mdb")));
    try {
        if (!QFileInfo::exists(file)) CreateStore(file);
        UserStore().Open(file);
        if (!UserStore().HasTable(QStringLiteral("Users")) || !UserStore().IsSound())
            throw DatabaseError(SQLITE_CORRUPT, QStringLiteral("The file of the users and companies, %1, is "
                                                               "damaged.  Please put a copy in its place.")
                                                    .arg(QDir::toNativeSeparators(file)));
        if (!StoreLayout().Matches(UserStore())) StoreLayout().Upgrade(UserStore());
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

void clsSecurity::Register(int number, const QString& name, const QString& dataFolder) {
    Transaction transaction(UserStore());
    clsCompany company;
    company.AddNew();
    company.Company = short(number);
    company.Name = name;
    const QString inStore = QDir(StoreFolder()).relativeFilePath(dataFolder);
    const bool outside = inStore.startsWith(QStringLiteral("..")) || QDir::isAbsolutePath(inStore);
    company.DataPath = outside ? dataFolder : inStore == u"." ? QString() : inStore;
    company.Save();
    for (const auto& [userName, access] : {std::pair{SystemManager, QStringLiteral("ALL")},
                                           std::pair{QStringLiteral("Bookkeeper"), AllAccessCodes()}}) {
        clsUser user;
        user.AddNew();
        user.Company = short(number);
        user.User = userName;
        user.Access = access;
        user.Save();
    }
    transaction.Commit();
}

void clsSecurity::Remove(int company) {
    clsCompany().Delete(company);
}

void clsSecurity::SavePreferences(const Preferences& preferences) {
    clsUser user;
    if (!user.Read("=", Session().Company, Session().User)) return;
    user.PreferencesText = preferences.ToText();
    if (user.Save()) Session().EnterMovesBetweenFields = preferences.EnterMovesBetweenFields;
}

clsSecurity& Security() {
    static clsSecurity security;
    return security;
}
