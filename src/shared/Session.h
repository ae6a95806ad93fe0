#pragma once

#include <QDateTime>
#include <QList>
#include <QString>
#include <any>
#include <map>
#include <typeindex>

// Who works in which company. Filled at log-in and read by every module.
struct SessionRecord {
    int Company = 0;
    QString CompanyName;
    QString DataPath; // the company's data folder
    QString User;
    QString Access;            // "APM,APP,…" or "ALL"
    QList<int> OtherCompanies; // in which the user has given his password too
    bool EnterMovesBetweenFields = false;
    bool SkipBackup = false; // BACKUP=NO
    std::map<std::type_index, std::any> Remembered;
};
SessionRecord& Session();

// What a module remembers of the user's choices and answers, as a type of its own. It ends with the session, so
// that none holds in another company:
//     Remembered<APSettings>().QuickCheckDueLimit = date;
template <class T> T& Remembered() {
    std::any& value = Session().Remembered[typeid(T)];
    return value.has_value() ? *std::any_cast<T>(&value) : value.emplace<T>();
}

// Marks a record as entered by this user, now.
void SetEntered(auto& record) {
    record.EnteredBy = Session().User;
    record.EnteredAt = QDateTime::currentDateTime();
}

QString ProgramFolder();                      // where templates and reports lie; never written to
QString CompanyFile(int company);             // "TW001.MDB"
QString CompanyDatabasePath();                // that of the session's company with its data path
QString ResolveDataPath(const QString& path); // relative paths start at the session's data folder
