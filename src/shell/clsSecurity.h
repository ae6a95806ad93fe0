#pragma once

#include "shared/Session.h"
#include "shared/data/Record.h"

// The user store "TWUser.mdb": the companies and, for each, who may work in it.
Database& UserStore();

// Opens the file that has taken the place of the one open here, if any: the other one is no longer kept up.
void FollowUserStore();

// Changes the store, all of it or nothing, and its copy with it: "TWUser-copy.mdb" stands in for a store that is
// lost or damaged. Never an older one, which would bring back deleted users and old passwords.
void ChangeUserStore(const std::function<void()>& work);

// A row of the store.
class StoreRecord : public Record {
protected:
    using Record::Record;
    void Store(Bookmark at) override {
        ChangeUserStore([&] { Write(at); });
    }
    bool DeleteKeys(const Values& keys) override {
        bool deleted = false;
        ChangeUserStore([&] { deleted = Record::DeleteKeys(keys); });
        return deleted;
    }
};

// A registered company.
class clsCompany : public StoreRecord {
public:
    explicit clsCompany(Database& database = UserStore())
        : StoreRecord(database, "Companies", "clsCompany") {}

    Field<short> Company{this, "Company", Limits{1, 999}};
    Field<QString> Name{this, "Name", 50};
    Field<QString> DataPath{this, "Data path", 255}; // relative to the store's folder; blank: that folder

    QString DataFolder() const;

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Company"}); }
};

// What a user prefers, kept as the text of one field.
struct Preferences {
    bool EnterMovesBetweenFields = false;
    bool KnowsOfBookkeeper = false; // that he has no password

    static Preferences FromText(const QString& text);
    QString ToText() const;
};

// A user of one company. The password itself is stored nowhere.
class clsUser : public StoreRecord {
public:
    explicit clsUser(Database& database = UserStore()) : StoreRecord(database, "Users", "clsUser") {}

    Field<short> Company{this, "Company", Limits{1, 999}};
    Field<QString> User{this, "User", 20};
    Field<QString> PasswordHash{this, "Password hash", 128}; // blank: no password
    Field<QString> Access{this, "Access", 255};              // "APM,APP,…" or "ALL"
    Field<QString> PreferencesText{this, "Preferences"};

    void SetPassword(const QString& password);
    bool PasswordIs(const QString& password) const;

protected:
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"Company", "User"});
        layout.BelongsTo("Companies", {"Company"});
    }
};

// Every company has this user, who alone may use the system supervisor's tools.
inline const QString SystemManager = QStringLiteral("Manager");
inline const QString Bookkeeper = QStringLiteral("Bookkeeper"); // of the sample companies
inline bool IsSystemManager(const QString& user = Session().User) {
    return user.compare(SystemManager, Qt::CaseInsensitive) == 0;
}

inline const QString LastCompany = QStringLiteral("TWWin/LastCompany"); // the setting: of the last log-in

struct CompanyEntry {
    int Company;
    QString Name;
    QString DataFolder;
};

class clsSecurity {
public:
    // The reason why the store cannot be used, or an empty text. Makes a new store when there is none yet; the
    // copy of one that is lost or damaged takes its place, with a message. Where somebody has worked before, it asks
    // first, and throws Abandoned after No.
    QString Open();
    QList<CompanyEntry> Companies() const;
    QStringList Users(int company) const;
    QString StoreFolder() const;

    // The companies besides the open one where a user of the session's name may see ledger reports. The name alone
    // proves nothing, since each company has a "Manager": their books are read only when
    // Session().OtherCompanies has them.
    QList<CompanyEntry> OtherLedgers() const;
    // Adds the companies of OtherLedgers that this password opens, or that have none, to OtherCompanies.
    void GivePassword(const QString& password);

    // Adds a company with its system manager, who has no password yet. A sample company has a bookkeeper too.
    void Register(int company, const QString& name, const QString& dataFolder, bool isSample = false);
    void Remove(int company);
    void Rename(int company, const QString& name); // for the log-in

    Preferences OwnPreferences() const;                   // of the session's user
    void SavePreferences(const Preferences& preferences); // in force at once
    // Whether the bookkeeper of older companies logs in without a password while the manager, who has just
    // logged in, has one. True once only.
    bool MustTellOfBookkeeper();
};
clsSecurity& Security();
