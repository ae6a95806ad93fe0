#include "shared/data/Layouts.h"

#include "gl/clsBankAcct.h"
#include "gl/clsGLAccount.h"
#include "gl/clsGLDivision.h"
#include "gl/clsGLPosting.h"
#include "shared/clsControlInfo.h"
#include "shared/clsLock.h"
#include <QFile>

namespace {

QString Quoted(const QByteArray& name) {
    return u'"' + QString::fromUtf8(name) + u'"';
}

QString Columns(const TableLayout::Names& names) {
    QStringList columns;
    for (const QByteArray& name : names) columns << Quoted(name);
    return columns.join(u',');
}

void CreateTable(Database& database, const Record& record) {
    const QString table = Quoted(record.Table());
    const TableLayout& layout = record.Layout();
    QStringList parts;
    bool numbersItself = false;
    for (const FieldBase* field : record.Fields()) {
        parts << Quoted(field->Name()) + u' ' + QString::fromLatin1(field->SqlType());
        numbersItself = numbersItself || field->IsAutoNumber();
    }
    if (!numbersItself) parts << QStringLiteral("PRIMARY KEY(%1)").arg(Columns(layout.Indexes[0].Columns));
    for (const auto& parent : layout.Parents)
        parts << QStringLiteral("FOREIGN KEY(%1) REFERENCES %2(%1) ON DELETE CASCADE ON UPDATE CASCADE")
                     .arg(Columns(parent.Columns), Quoted(parent.Table));
    database.Execute(
        QStringLiteral("CREATE TABLE %1(%2) STRICT").arg(table, parts.join(QStringLiteral(", "))));
    for (int i = 1; i < layout.Indexes.size(); ++i)
        database.Execute(QStringLiteral("CREATE %1INDEX %2 ON %3(%4)")
                             .arg(layout.Indexes[i].Unique ? QStringLiteral("UNIQUE ") : QString(),
                                  Quoted(QByteArray(record.Table()) + " " + layout.Indexes[i].Name), table,
                                  Columns(layout.Indexes[i].Columns)));
}

} // namespace

const LayoutSet& CompanyLayout() {
    static const LayoutSet tables = [] {
        LayoutSet set;
        set.Add<clsControlInfo>();
        set.Add<clsLock>();
        set.Add<clsGLAccount>();
        set.Add<clsGLPosting>();
        set.Add<clsGLDivision>();
        set.Add<clsGLDepartment>();
        set.Add<clsBankAcct>();
        return set;
    }();
    return tables;
}

const LayoutSet& ArchiveLayout() {
    static const LayoutSet tables = [] {
        LayoutSet set;
        set.Add<clsGLPosting>();
        return set;
    }();
    return tables;
}

void LayoutSet::CreateTables(Database& database) const {
    Transaction transaction(database);
    for (const auto& make : makers) CreateTable(database, *make(database));
    transaction.Commit();
}
