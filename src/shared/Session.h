#pragma once

#include <QDateTime>
#include <QList>
#include <QString>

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
};
SessionRecord& Session();

// Marks a record as entered by this user, now.
void SetEntered(auto& record) {
    record.EnteredBy = Session().User;
    record.EnteredAt = QDateTime::currentDateTime();
}

QString ProgramFolder();                      // where templates and reports lie; never written to
QString CompanyFile(int company);             // "TW001.MDB"
QString CompanyDatabasePath();                // that of the session's company with its data path
QString ResolveDataPath(const QString& path); // relative paths start at the session's data folder
