#include "shared/Session.h"

#include "shared/data/Record.h"
#include <QCoreApplication>
#include <QDir>

Database& CompanyDatabase() {
    static Database database;
    return database;
}

SessionRecord& Session() {
    static SessionRecord session;
    return session;
}

QString ProgramFolder() {
    const QString named = qEnvironmentVariable("TW_PROGRAM_FOLDER");
    return named.isEmpty() ? QCoreApplication::applicationDirPath() + QStringLiteral("/program") : named;
}

QString ResolveDataPath(const QString& path) {
    const QString folder = path.trimmed().replace(u'\\', u'/');
    return FindFile(QDir::cleanPath(QDir(Session().DataPath).absoluteFilePath(folder)));
}

QString CompanyFile(int company) {
    return QStringLiteral("TW%1.MDB").arg(company, 3, 10, QLatin1Char('0'));
}

QString CompanyDatabasePath() {
    return FindFile(ResolveDataPath({}) + u'/' + CompanyFile(Session().Company));
}
