#include "shared/data/Layouts.h"

#include "shared/Messages.h"
#include "shared/data/Files.h"
#include <QDir>
#include <QFile>
#include <QSet>
#include <sqlite3.h>

namespace {

QString Quoted(QString name) { // a file may hold any name
    return u'"' + name.replace(u'"', QStringLiteral("\"\"")) + u'"';
}

QString Columns(const TableLayout::Names& names) {
    QStringList columns;
    for (const QByteArray& name : names) columns << Quoted(QString::fromUtf8(name));
    return columns.join(u',');
}

QStringList TableDefinitions(const Record& record, const QByteArray& attached = {}) {
    const QString schema = attached.isEmpty() ? QString() : Quoted(QString::fromUtf8(attached)) + u'.';
    const QString table = Quoted(QString::fromUtf8(record.Table()));
    const TableLayout& layout = record.Layout();
    QStringList parts;
    bool numbersItself = false;
    for (const FieldBase* field : record.Fields()) {
        parts << Quoted(QString::fromUtf8(field->Name())) + u' ' + QString::fromLatin1(field->SqlType());
        numbersItself = numbersItself || field->IsAutoNumber();
    }
    if (!numbersItself) parts << QStringLiteral("PRIMARY KEY(%1)").arg(Columns(layout.Indexes[0].Columns));
    for (const auto& parent : attached.isEmpty() ? layout.Parents : decltype(layout.Parents)())
        parts << QStringLiteral("FOREIGN KEY(%1) REFERENCES %2(%1) ON DELETE CASCADE ON UPDATE CASCADE")
                     .arg(Columns(parent.Columns), Quoted(QString::fromUtf8(parent.Table)));
    QStringList definitions{
        QStringLiteral("CREATE TABLE %1(%2) STRICT").arg(schema + table, parts.join(QStringLiteral(", ")))};
    for (const auto& index : layout.Indexes.mid(1))
        definitions << QStringLiteral("CREATE %1INDEX %2 ON %3(%4)")
                           .arg(index.Unique ? QStringLiteral("UNIQUE ") : QString(),
                                schema + Quoted(QString::fromUtf8(record.Table() + (' ' + index.Name))),
                                table, Columns(index.Columns));
    return definitions;
}

QStringList ColumnNames(Database& database, const QString& table, const QString& schema) {
    QStringList names;
    for (const Values& column :
         database.Query(QStringLiteral("SELECT name FROM pragma_table_info(?, ?)"), {table, schema}))
        names << column[0].ToText();
    return names;
}

const QString OwnNames = QStringLiteral("name NOT LIKE 'sqlite%' AND name NOT LIKE 'Tmp%'");

// A file of a newer program must not lose what this one does not know.
void RefuseUnknown(Database& database, const QString& table, const QStringList& columns) {
    QString filled = QStringLiteral("SELECT 1 FROM main.%1").arg(Quoted(table));
    QStringList conditions;
    for (const QString& column : columns)
        conditions << QStringLiteral("ifnull(%1, 0) NOT IN (0, '')").arg(Quoted(column));
    if (!conditions.isEmpty()) filled += QStringLiteral(" WHERE ") + conditions.join(QStringLiteral(" OR "));
    if (database.QueryValue(filled + QStringLiteral(" LIMIT 1")).IsNull()) return;
    throw DatabaseError(0, QStringLiteral("%1 holds data in \"%2\" that this version of the program cannot "
                                          "read.\nThe file was left as it is.")
                               .arg(QDir::toNativeSeparators(database.FileName()), table));
}

bool IsFormer(const QString& table, const QString& column) {
    return std::any_of(FormerColumns().begin(), FormerColumns().end(), [&](const FormerColumn& former) {
        return table == QLatin1String(former.Table) && column == QLatin1String(former.Name);
    });
}

// A file beside the one that is upgraded, for its new tables. Only who has that one for sole use makes it, and its name
// tells whose it is: so the next upgrade removes what one that was cut short has left.
class FileOfUpgrade : public PassingFile {
public:
    explicit FileOfUpgrade(const Database& older) : PassingFile(UpgradePath(older.FileName())) {
        if (!QFile(Path).open(QFile::WriteOnly, QFile::ReadOwner | QFile::WriteOwner))
            throw DatabaseError(
                0, QStringLiteral("%1 cannot be brought up to date: its folder cannot be written to.")
                       .arg(QDir::toNativeSeparators(older.FileName())));
    }
};

void MakeDatabase(const QString& path, const LayoutSet& layout) {
    QFile::remove(path);
    Database database(path, Database::Create);
    layout.CreateTables(database);
}

} // namespace

QString UpgradePath(const QString& database) {
    return database + QStringLiteral(".upgrade");
}

void CreateTable(Database& database, const Record& record, const QByteArray& attached) {
    for (const QString& definition : TableDefinitions(record, attached)) database.Execute(definition);
}

int LayoutNumber(Database& database) {
    if (!database.HasTable(LayoutTable)) return FirstLayout;
    const QString number = QStringLiteral("SELECT max(%2) FROM main.\"%1\"").arg(LayoutTable, LayoutColumn);
    return std::max(FirstLayout, int(database.QueryValue(number).ToInt()));
}

void SetLayoutNumber(Database& database, int number) {
    database.Execute(
        QStringLiteral("CREATE TABLE \"%1\"(\"%2\" INTEGER NOT NULL) STRICT").arg(LayoutTable, LayoutColumn));
    database.Execute(QStringLiteral("INSERT INTO \"%1\" VALUES(?)").arg(LayoutTable), {number});
}

std::unique_ptr<Record> LayoutSet::Find(const QString& table, Database& database) const {
    for (const auto& make : makers) {
        std::unique_ptr<Record> record = make(database);
        if (table.compare(QLatin1String(record->Table()), Qt::CaseInsensitive) == 0) return record;
    }
    return nullptr;
}

QStringList LayoutSet::Definitions() const {
    Database none;
    QStringList definitions;
    for (const auto& make : makers) definitions << TableDefinitions(*make(none));
    return definitions;
}

void LayoutSet::CreateTables(Database& database) const {
    Transaction transaction(database);
    for (const QString& definition : Definitions()) database.Execute(definition);
    if (number) SetLayoutNumber(database, number);
    transaction.Commit();
}

void LayoutSet::RefuseNewer(const Database& database, int stored) const {
    if (stored <= std::max(number, FirstLayout)) return;
    throw DatabaseError(
        0,
        QStringLiteral("%1 belongs to a newer version of the program.\n\nPlease update the program on this "
                       "computer first.")
            .arg(QDir::toNativeSeparators(database.FileName())));
}

bool LayoutSet::Matches(Database& database) const {
    const int stored = LayoutNumber(database);
    RefuseNewer(database, stored);
    if (stored < number) return false;
    QSet<QString> present;
    for (const Values& row : database.Query(
             QStringLiteral("SELECT sql FROM main.sqlite_master WHERE sql IS NOT NULL AND ") + OwnNames))
        present.insert(row[0].ToText());
    const QStringList expected = Definitions();
    return present == QSet<QString>(expected.begin(), expected.end());
}

bool HasDamagedName(Database& from, Database& to, const QString& schema, const QString& table) {
    const QStringList names = ColumnNames(from, table, QStringLiteral("main")),
                      own = ColumnNames(to, table, schema);
    if (names.isEmpty()) return true; // it is defined under another name
    for (qsizetype i = 0; names.size() == own.size() && i < own.size(); ++i) {
        const QString &name = names[i], &wanted = own[i];
        if (name.size() != wanted.size() || own.contains(name, Qt::CaseInsensitive)) continue;
        const auto [wrong, right] = std::mismatch(name.begin(), name.end(), wanted.begin());
        if (std::equal(wrong + 1, name.end(), right + 1)) return true;
    }
    return false;
}

QList<std::pair<QString, QStringList>> CommonColumns(Database& from, Database& to, const QString& schema) {
    QList<std::pair<QString, QStringList>> tables;
    for (const Values& row : from.Query(
             QStringLiteral("SELECT name FROM main.sqlite_master WHERE type = 'table' AND ") + OwnNames)) {
        const QString table = row[0].ToText();
        if (HasDamagedName(from, to, schema, table)) from.Throw(SQLITE_CORRUPT);
        QStringList common, unknown;
        const QStringList wanted = ColumnNames(to, table, schema);
        for (const QString& column : ColumnNames(from, table, QStringLiteral("main")))
            if (wanted.contains(column, Qt::CaseInsensitive))
                common << column;
            else if (!IsFormer(table, column))
                unknown << column;
        if (!unknown.isEmpty()) RefuseUnknown(from, table, wanted.isEmpty() ? QStringList() : unknown);
        if (!common.isEmpty()) tables.append({table, common});
    }
    return tables;
}

bool IsDamaged(const QString& path, const char* table, const LayoutSet& layout) {
    Database own(Database::InMemory(), Database::Create);
    layout.CreateTables(own);
    for (int reading = 1; reading <= 2; ++reading) {
        try {
            Database file(path);
            if (!file.HasTable(QLatin1String(table)) || !file.IsSound()) continue;
            CommonColumns(file, own, QStringLiteral("main"));
            return false;
        } catch (const DatabaseError& problem) {
            if (problem.Code() == 0) return false;                            // it is a newer program's
            const bool isUndefined = (problem.Code() & 0xff) == SQLITE_ERROR; // a definition is damaged
            if (!problem.IsDamage() && !isUndefined) throw;
        }
    }
    return true;
}

void LayoutSet::CopyRows(Database& from, const QByteArray& attached,
                         const std::function<void()>& step) const {
    const QString target = QString::fromUtf8(attached);
    Transaction transaction(from);
    for (const auto& [table, common] : CommonColumns(from, from, target)) {
        const QString columns = u'"' + common.join(QStringLiteral("\",\"")) + u'"';
        from.Execute(QStringLiteral(R"(INSERT INTO "%1".%2(%3) SELECT %3 FROM main.%2)")
                         .arg(target, Quoted(table), columns));
        step();
    }
    for (const auto& [number, firstRows] : begun) {
        const std::unique_ptr<Record> record = makers[number](from);
        const QString table = QString::fromUtf8(record->Table());
        if (!from.HasTable(table))
            from.Execute(QStringLiteral(R"(INSERT INTO "%1".%2(%3) )")
                             .arg(target, Quoted(table), record->ColumnList()) +
                         QString::fromUtf8(firstRows).replace(QStringLiteral("%1"), target));
        step();
    }
    const int stored = LayoutNumber(from);
    for (const NewColumn& column : newColumns) {
        step();
        const QString table = QString::fromLatin1(column.Table), name = QString::fromLatin1(column.Name);
        const bool isHeld =
            stored >= column.Layout &&
            ColumnNames(from, table, QStringLiteral("main")).contains(name, Qt::CaseInsensitive);
        if (!from.HasTable(table) || isHeld || !ColumnNames(from, table, target).contains(name)) continue;
        if (column.Work)
            column.Work(from, attached);
        else
            from.Execute(QString::fromUtf8(column.Statement).replace(QStringLiteral("%1"), target));
    }
    // Numbers once given away stay taken, also those of deleted rows.
    if (from.HasTable(QStringLiteral("sqlite_sequence")) &&
        from.HasTable(QStringLiteral("sqlite_sequence"), attached)) {
        from.Execute(QStringLiteral(R"(DELETE FROM "%1".sqlite_sequence)").arg(target));
        from.Execute(QStringLiteral(R"(INSERT INTO "%1".sqlite_sequence(name, seq) )"
                                    R"(SELECT name, seq FROM main.sqlite_sequence)")
                         .arg(target));
    }
    transaction.Commit();
}

void LayoutSet::Upgrade(Database& database) const {
    const SoleUse soleUse(database);
    if (Matches(database)) return; // somebody else has done it meanwhile
    constexpr int back = 10;       // steps of the way back into the file
    Progress progress(QStringLiteral("Bringing %1 up to date").arg(QFileInfo(database.FileName()).fileName()),
                      int(makers.size()) + int(begun.size() + newColumns.size()) + back);
    const FileOfUpgrade upgraded(database);
    {
        Database fresh(upgraded.Path);
        CreateTables(fresh);
    }
    database.Attach(upgraded.Path, "upgraded");
    try {
        // It is thrown away after an error. With a journal beside it, a program that is ended here would leave more.
        database.ExecuteScript(QStringLiteral("PRAGMA upgraded.journal_mode = MEMORY"));
        CopyRows(database, "upgraded", [&] { progress.Advance(); });
    } catch (...) {
        database.Detach("upgraded");
        throw;
    }
    database.Detach("upgraded");
    // Others who have it open go on.
    Database(upgraded.Path)
        .ExecuteScript(QStringLiteral("PRAGMA user_version = ") +
                       database.QueryValue(QStringLiteral("PRAGMA user_version")).ToText());
    int written = 0;
    database.ReplaceContent(upgraded.Path, [&](int percent) {
        for (; written < percent * back / 100; ++written) progress.Advance();
    });
}

void CheckArchiveVersion(Database& archive) {
    if (!archive.HasTable(QStringLiteral("GL Postings")))
        throw DatabaseError(SQLITE_CORRUPT, QStringLiteral("%1 is damaged: its tables are gone.")
                                                .arg(QDir::toNativeSeparators(archive.FileName())));
    if (!ArchiveLayout().Matches(archive)) ArchiveLayout().Upgrade(archive);
}

void MakeTemplates(const QString& folder) {
    MakeDatabase(folder + QStringLiteral("/twblank.MDB"), CompanyLayout());
    MakeDatabase(folder + QStringLiteral("/TWArch.MDB"), ArchiveLayout());
}
