#include "shared/data/Database.h"

#include "shared/Messages.h"
#include "shared/data/CommitMarks.h"
#include "shared/data/Record.h"
#include "shared/data/SharedFolder.h"
#include "shared/values/Values.h"
#include <QDir>
#include <QFileInfo>
#include <QRandomGenerator>
#include <QThread>
#include <QtEndian>
#include <sqlite3.h>

namespace {

constexpr int MostStatements = 500; // kept prepared

// Others hold the file for the moment of a commit: short waits first, then random ones below half a second,
// so that two who wait do not meet again.
int WaitWhileLocked(void*, int tries) {
    const int quickTries = 40;
    if (tries >= quickTries + Database::LockedTries) return 0;
    const int longest = tries < quickTries ? 1 + tries / 2 : 500;
    QThread::usleep(ulong(QRandomGenerator::global()->bounded(200, longest * 1000)));
    return 1;
}

void RoundFunction(sqlite3_context* context, int, sqlite3_value** arguments) {
    sqlite3_result_double(context, FNR(sqlite3_value_double(arguments[0]), sqlite3_value_int(arguments[1])));
}

void MoneyTimesFunction(sqlite3_context* context, int, sqlite3_value** arguments) {
    const Money amount = Money::FromUnits(sqlite3_value_int64(arguments[0]));
    sqlite3_result_int64(context, amount.Times(sqlite3_value_double(arguments[1])).Units());
}

// Removes a statement's hold on the file whichever way its caller leaves.
class ResetAtEnd {
public:
    explicit ResetAtEnd(sqlite3_stmt* statement) : statement(statement) {}
    ~ResetAtEnd() {
        sqlite3_reset(statement);
        sqlite3_clear_bindings(statement);
    }

private:
    sqlite3_stmt* statement;
};

Value FetchValue(sqlite3_stmt* statement, int column) {
    switch (sqlite3_column_type(statement, column)) {
    case SQLITE_INTEGER:
        return Value(qint64(sqlite3_column_int64(statement, column)));
    case SQLITE_FLOAT:
        return Value(sqlite3_column_double(statement, column));
    case SQLITE_TEXT:
        return Value(QString::fromUtf8(reinterpret_cast<const char*>(sqlite3_column_text(statement, column)),
                                       sqlite3_column_bytes(statement, column)));
    default:
        return {};
    }
}

QByteArray Quoted(const QByteArray& schema) {
    return '"' + schema + '"';
}

// Which of the attached files is at fault; SQLite does not tell. Empty: none that can be named.
QString FindFile(sqlite3* handle, const std::function<bool(const char*, const QString&)>& isIt) {
    for (int i = 0; const char* schema = handle ? sqlite3_db_name(handle, i) : nullptr; ++i) {
        const QString path = QString::fromUtf8(sqlite3_db_filename(handle, schema));
        if (!path.isEmpty() && isIt(schema, path)) return path;
    }
    return {};
}

QString ReadOnlyFile(sqlite3* handle) {
    return FindFile(handle, [handle](const char* schema, const QString& path) {
        return sqlite3_db_readonly(handle, schema) == 1 ||
               !QFileInfo(QFileInfo(path).absolutePath()).isWritable();
    });
}

QString UnreadableFile(sqlite3* handle) {
    return FindFile(handle, [handle](const char* schema, const QString&) {
        sqlite3_file* file = nullptr;
        char first;
        return sqlite3_file_control(handle, schema, SQLITE_FCNTL_FILE_POINTER, &file) != SQLITE_OK ||
               !file->pMethods || file->pMethods->xRead(file, &first, 1, 0) != SQLITE_OK;
    });
}

} // namespace

DatabaseError::DatabaseError(int code, const QString& reason, bool mayBeUndone)
    : std::runtime_error(reason.toStdString()), code(code), text(reason) {
    if (IsAfterSave() && !mayBeUndone) text += QStringLiteral("\n\n") + WorkIsSaved;
}

bool DatabaseError::IsBusy() const {
    return (code & 0xff) == SQLITE_BUSY || (code & 0xff) == SQLITE_LOCKED;
}
bool DatabaseError::IsDamage() const {
    return (code & 0xff) == SQLITE_CORRUPT || (code & 0xff) == SQLITE_NOTADB;
}
bool DatabaseError::IsMissingParent() const {
    return code == SQLITE_CONSTRAINT_FOREIGNKEY;
}
bool DatabaseError::IsDuplicateKey() const {
    return code == SQLITE_CONSTRAINT_PRIMARYKEY || code == SQLITE_CONSTRAINT_UNIQUE ||
           code == SQLITE_CONSTRAINT_ROWID;
}

Database::~Database() {
    Close();
}

void Database::Open(const QString& path, Mode mode) {
    Close();
    const bool memory = path == InMemory();
    fileName = memory || mode == Create ? path : FindFile(path);
    // What a crash left half written can only be undone by somebody who may write.
    const bool onlyReads = mode == ReadOnly && !QFileInfo::exists(fileName + QStringLiteral("-journal"));
    const int flags = onlyReads ? SQLITE_OPEN_READONLY
                                : SQLITE_OPEN_READWRITE | (mode == Create || memory ? SQLITE_OPEN_CREATE : 0);
    MindCommitMarks();
    if (!memory) MindSharedFolders(fileName);
    const int code = sqlite3_open_v2(fileName.toUtf8().constData(), &handle, flags, nullptr);
    if (code != SQLITE_OK) {
        const DatabaseError problem = Problem(code);
        sqlite3_close_v2(handle);
        handle = nullptr;
        throw problem;
    }
    sqlite3_extended_result_codes(handle, 1);
    sqlite3_busy_handler(handle, WaitWhileLocked, nullptr);
    // A text in double quotes that is no column must be an error, not a text.
    sqlite3_db_config(handle, SQLITE_DBCONFIG_DQS_DML, 0, nullptr);
    sqlite3_db_config(handle, SQLITE_DBCONFIG_DQS_DDL, 0, nullptr);
    const int pure = SQLITE_UTF8 | SQLITE_DETERMINISTIC | SQLITE_INNOCUOUS;
    sqlite3_create_function(handle, "FNR", 2, pure, nullptr, RoundFunction, nullptr, nullptr);
    sqlite3_create_function(handle, "MoneyTimes", 2, pure, nullptr, MoneyTimesFunction, nullptr, nullptr);
    // A damaged file is opened with a writable schema: SQLite refuses one that is shorter than its first page says.
    if (mode == Damaged) sqlite3_db_config(handle, SQLITE_DBCONFIG_WRITABLE_SCHEMA, 1, nullptr);
    ++SchemaStamp;
    try {
        // A long transaction stays in memory until its commit, so that others can read meanwhile. So do the
        // figures of a query, which may hold Social Security numbers. What is deleted is overwritten, so that no repair
        // finds it.
        ExecuteScript(QStringLiteral(
            "PRAGMA foreign_keys = ON; PRAGMA synchronous = FULL; PRAGMA secure_delete = ON;"
            "PRAGMA temp_store = MEMORY; PRAGMA cache_size = -64000; PRAGMA cache_spill = OFF;"));
        // A disk may remove the journal of a save seconds later: if the power fails before, the save would be undone.
        if (IsOnOwnDisk(fileName)) ExecuteScript(QStringLiteral("PRAGMA synchronous = EXTRA"));
        // A file that is no database fails here.
        if (mode != Damaged) QueryValue(QStringLiteral("SELECT count(*) FROM sqlite_master"));
        number = qint32(QueryValue(QStringLiteral("PRAGMA user_version")).ToInt());
        sqlite3_commit_hook(handle, IsRefused, this);
    } catch (const DatabaseError& problem) {
        if (mode == Damaged && problem.IsDamage()) return; // it has lost its first page
        Close();
        throw;
    }
}

void Database::Close() {
    if (reading) reading->End();
    for (sqlite3_stmt* statement : std::as_const(statements)) sqlite3_finalize(statement);
    statements.clear();
    CheckedLayouts.clear();
    transactions.clear();
    TakeBackSaves(0);
    undone.reset();
    ++SchemaStamp;
    if (handle) sqlite3_close_v2(handle);
    handle = nullptr;
}

sqlite3_file* Database::File() const {
    sqlite3_file* file = nullptr;
    sqlite3_file_control(handle, "main", SQLITE_FCNTL_FILE_POINTER, &file);
    return file;
}

// What stands in the first page, the highest byte first.
std::optional<qint32> Database::NumberAt(int place) const {
    sqlite3_file* file = File();
    uchar bytes[4];
    if (!file || !file->pMethods || file->pMethods->xRead(file, bytes, sizeof bytes, place) != SQLITE_OK)
        return {}; // there is no file in memory
    return qFromBigEndian<qint32>(bytes);
}

qint32 Database::PresentNumber() const {
    return NumberAt(60).value_or(number);
}

// SQLite refuses the file then, or only reads it.
bool Database::HasUnknownFormat() const {
    return quint32(NumberAt(44).value_or(0)) > 4 || quint32(NumberAt(18).value_or(0)) >> 24 > 2;
}

// A single statement commits. A transaction was asked when it began.
int Database::IsRefused(void* database) {
    const auto& self = *static_cast<Database*>(database);
    return !self.InTransaction() && self.PresentNumber() != self.number;
}

bool Database::IsReplaced() const {
    int moved = 0;
    sqlite3_file_control(handle, "main", SQLITE_FCNTL_HAS_MOVED, &moved);
    return moved || PresentNumber() != number;
}

DatabaseError Database::Problem(int code, const QString& path) const {
    if ((code == SQLITE_ERROR || code == SQLITE_READONLY) && HasUnknownFormat()) code = SQLITE_NOTADB;
    // Of a file that is out of reach for a moment SQLite says that it was moved. And it can't read the journal beside one
    // that was.
    const bool isMoved = code == SQLITE_READONLY_DBMOVED || code == SQLITE_CONSTRAINT_COMMITHOOK ||
                         (code & 0xff) == SQLITE_IOERR;
    const bool isReplaced = isMoved && QFileInfo::exists(fileName) && IsReplaced();
    const int kind = isReplaced ? SQLITE_READONLY : isMoved ? SQLITE_IOERR : code & 0xff;
    const QString named = !path.isEmpty()                                      ? path
                          : isReplaced                                         ? fileName
                          : kind == SQLITE_READONLY || kind == SQLITE_CANTOPEN ? ReadOnlyFile(handle)
                          : kind == SQLITE_IOERR                               ? UnreadableFile(handle)
                                                                               : QString();
    const QString file = QDir::toNativeSeparators(named.isEmpty() ? fileName : named);
    QString problem, advice = QStringLiteral(".");
    switch (kind) {
    case SQLITE_IOERR:
        problem = QStringLiteral("%1 could not be read or written");
        advice =
            QStringLiteral(", so nothing was saved.  Please check the network connection, the free space "
                           "there and your right to write, and try again.");
        if (std::exchange(MayHaveOverwritten, false))
            advice += QStringLiteral(
                "\n\nOthers have worked on while this computer was cut off, and may have lost some of it "
                "now.  "
                "Please ask them to look at what they have saved last.  If anything is missing, or a report "
                "doesn't agree, restore the last backup.");
        break;
    case SQLITE_BUSY:
    case SQLITE_LOCKED:
        problem = QStringLiteral("%1 is in use by another user");
        break;
    case SQLITE_NOTADB:
    case SQLITE_CORRUPT:
        problem = QStringLiteral("%1 is damaged or not a database");
        advice = QStringLiteral(".  Please try again first: it may only have been unreadable for a moment.");
        if (this == &CompanyDatabase() && path.isEmpty())
            advice += QStringLiteral("  If that does not help, use \"Repair and Compact Data\" in the "
                                     "\"Housekeeping\" menu.");
        break;
    case SQLITE_FULL:
        problem = QStringLiteral("There is no space left on the disk for %1");
        break;
    case SQLITE_READONLY:
        problem = QStringLiteral("%1 or its folder is read-only");
        advice = QStringLiteral(".  Please have the administrator give you the right to change it: see "
                                "\"What a shared folder needs\" in the help.");
        if (!isReplaced) break;
        problem = QStringLiteral("%1 was moved or replaced while it was open, as by a restore, a repair or "
                                 "an update, or since a colleague thought that this computer had stopped");
        advice =
            QStringLiteral(".  Nothing more can be saved here: please exit the program and start it again.");
        break;
    case SQLITE_CANTOPEN:
        problem = QStringLiteral("%1 cannot be opened, or nothing can be written in its folder");
        advice = QStringLiteral(".  Please check the network connection, the free space there and your right "
                                "to write: see \"What a shared folder needs\" in the help.");
        break;
    default:
        return {code,
                handle ? QString::fromUtf8(sqlite3_errmsg(handle)) : QStringLiteral("No database is open.")};
    }
    if (IsAfterSave() && !isReplaced) advice = QStringLiteral(".");
    return {code, problem.arg(file) + advice, isReplaced};
}

void Database::Throw(int code) {
    hasFailed = hasFailed || (code & 0xff) == SQLITE_IOERR;
    throw Problem(code);
}

void Database::ForgetFailed() {
    if (!hasFailed || (!reading && !sqlite3_get_autocommit(handle))) return;
    hasFailed = false;
    sqlite3_db_release_memory(handle);
}

sqlite3_stmt* Database::Prepared(const QByteArray& sql) {
    if (const auto found = statements.constFind(sql); found != statements.constEnd()) return *found;
    if (!handle) Throw(SQLITE_MISUSE);
    if (statements.size() >= MostStatements)
        statements.removeIf([](auto kept) {
            if (sqlite3_stmt_busy(kept.value())) return false;
            sqlite3_finalize(kept.value());
            return true;
        });
    sqlite3_stmt* statement = nullptr;
    const int code = sqlite3_prepare_v3(handle, sql.constData(), int(sql.size()), SQLITE_PREPARE_PERSISTENT,
                                        &statement, nullptr);
    if (code != SQLITE_OK) Throw(code);
    statements.insert(sql, statement);
    return statement;
}

bool Database::StepRow(sqlite3_stmt* statement) {
    if (undone) throw *undone;
    ForgetFailed();
    if (reading && !sqlite3_stmt_readonly(statement)) reading->End();
    const int code = sqlite3_step(statement);
    if (code == SQLITE_ROW) return true;
    if (code == SQLITE_DONE) return false;
    const DatabaseError problem = Problem(code);
    sqlite3_reset(statement);
    hasFailed = hasFailed || (code & 0xff) == SQLITE_IOERR;
    // After some errors, such as a full disk, SQLite undoes the whole transaction by itself. What still runs
    // inside it must then not write outside of it.
    if (InTransaction() && sqlite3_get_autocommit(handle)) undone = problem;
    throw problem;
}

int Database::Step(sqlite3_stmt* statement) {
    const qint64 before = sqlite3_total_changes64(handle);
    while (StepRow(statement)) {
    }
    return sqlite3_total_changes64(handle) == before ? 0 : sqlite3_changes(handle);
}

void Database::Bind(sqlite3_stmt* statement, const Values& bound) {
    if (sqlite3_bind_parameter_count(statement) != bound.size())
        throw DatabaseError(SQLITE_MISUSE, QStringLiteral("%1 values for: %2")
                                               .arg(bound.size())
                                               .arg(QString::fromUtf8(sqlite3_sql(statement))));
    for (int i = 0; i < bound.size(); ++i) {
        const Value& value = bound[i];
        if (value.IsNull()) {
            sqlite3_bind_null(statement, i + 1);
        } else if (value.IsReal()) {
            sqlite3_bind_double(statement, i + 1, value.ToDouble());
        } else if (value.IsNumber()) {
            sqlite3_bind_int64(statement, i + 1, value.ToInt());
        } else {
            const QByteArray text = value.ToText().toUtf8();
            sqlite3_bind_text(statement, i + 1, text.constData(), int(text.size()), SQLITE_TRANSIENT);
        }
    }
}

Rows Database::Query(const QString& sql, const Values& bound) {
    sqlite3_stmt* statement = Prepared(sql.toUtf8());
    const ResetAtEnd reset(statement);
    Bind(statement, bound);
    Rows result;
    const int columns = sqlite3_column_count(statement);
    for (int i = 0; i < columns; ++i)
        result.columns.append(QString::fromUtf8(sqlite3_column_name(statement, i)));
    while (StepRow(statement)) {
        Values row;
        row.reserve(columns);
        for (int i = 0; i < columns; ++i) row.append(FetchValue(statement, i));
        result.rows.append(std::move(row));
    }
    return result;
}

Value Database::QueryValue(const QString& sql, const Values& bound) {
    sqlite3_stmt* statement = Prepared(sql.toUtf8());
    const ResetAtEnd reset(statement);
    Bind(statement, bound);
    return StepRow(statement) ? FetchValue(statement, 0) : Value();
}

int Database::Execute(const QString& sql, const Values& bound) {
    sqlite3_stmt* statement = Prepared(sql.toUtf8());
    const ResetAtEnd reset(statement);
    Bind(statement, bound);
    return Step(statement);
}

void Database::ExecuteScript(const QString& sql) {
    if (reading) reading->End();
    if (!handle) Throw(SQLITE_MISUSE);
    ForgetFailed();
    const int code = sqlite3_exec(handle, sql.toUtf8().constData(), nullptr, nullptr, nullptr);
    if (code != SQLITE_OK) Throw(code);
}

qint64 Database::LastRowId() const {
    return sqlite3_last_insert_rowid(handle);
}

bool Database::HasTable(const QString& table, const QByteArray& schema) {
    return !QueryValue(QStringLiteral(
                           "SELECT 1 FROM %1.sqlite_master WHERE type = 'table' AND name = ? COLLATE NOCASE")
                           .arg(QString::fromUtf8(Quoted(schema))),
                       {table})
                .IsNull();
}

bool Database::IsSound() {
    return !HasUnknownFormat() && QueryValue(QStringLiteral("PRAGMA integrity_check(1)")).ToText() == u"ok";
}

void Database::Attach(const QString& path, const QByteArray& schema) {
    const QString found = path == InMemory() ? path : FindFile(path);
    if (path != InMemory() && !QFileInfo::exists(found)) // SQLite would make an empty file
        throw DatabaseError(SQLITE_CANTOPEN,
                            QStringLiteral("%1 does not exist.").arg(QDir::toNativeSeparators(path)));
    if (path != InMemory()) MindSharedFolders(found);
    if (reading) reading->End();
    ++SchemaStamp;
    bool attached = false;
    try {
        Execute(QStringLiteral("ATTACH ? AS %1").arg(QString::fromUtf8(Quoted(schema))), {found});
        attached = true;
        // Written as safely as the main file.
        ExecuteScript(QStringLiteral("PRAGMA %1.synchronous = %2")
                          .arg(QString::fromUtf8(Quoted(schema)))
                          .arg(QueryValue(QStringLiteral("PRAGMA main.synchronous")).ToInt()));
        QueryValue(
            QStringLiteral("SELECT count(*) FROM %1.sqlite_master").arg(QString::fromUtf8(Quoted(schema))));
    } catch (const DatabaseError& problem) {
        const DatabaseError named = Problem(problem.Code(), found);
        if (attached) Detach(schema);
        throw named;
    }
}

void Database::Detach(const QByteArray& schema) {
    if (reading) reading->End();
    ++SchemaStamp;
    Execute(QStringLiteral("DETACH %1").arg(QString::fromUtf8(Quoted(schema))));
}

void Database::ReplaceContent(const QString& path, const std::function<void(int)>& progress) {
    if (reading) reading->End();
    const Database source(path, ReadOnly);
    CheckedLayouts.clear();
    ++SchemaStamp;
    sqlite3_backup* copy = sqlite3_backup_init(handle, "main", source.handle, "main");
    if (!copy) Throw(sqlite3_extended_errcode(handle));
    int code = SQLITE_OK;
    while (code == SQLITE_OK) {
        code = sqlite3_backup_step(copy, progress ? 2000 : -1);
        const int pages = sqlite3_backup_pagecount(copy);
        if (progress && pages > 0) progress(100 - 100 * sqlite3_backup_remaining(copy) / pages);
    }
    sqlite3_backup_finish(copy);
    if (code != SQLITE_DONE) Throw(code);
    number = qint32(QueryValue(QStringLiteral("PRAGMA user_version")).ToInt());
}

void Database::Begin(bool writes) {
    if (reading) reading->End();
    if (!InTransaction() && levels == 0) {
        Step(Prepared(writes ? "BEGIN IMMEDIATE" : "BEGIN"));
        if (writes && QueryValue(QStringLiteral("PRAGMA user_version")).ToInt() != number) {
            ExecuteScript(QStringLiteral("ROLLBACK"));
            Throw(SQLITE_READONLY_DBMOVED);
        }
    } else
        ExecuteScript(QStringLiteral("SAVEPOINT level%1").arg(transactions.size()));
    transactions.append(++begun);
}

void Database::Commit() {
    if (transactions.size() == 1 && levels == 0) {
        sqlite3_stmt* statement = Prepared("COMMIT");
        Step(statement); // readers may delay it; the transaction stays open when it fails
    } else {
        ExecuteScript(QStringLiteral("RELEASE level%1").arg(transactions.size() - 1));
    }
    transactions.removeLast();
    if (InTransaction()) return;
    const QSet<Record*> stored = saved;
    for (Record* record : stored) record->ForgetSaves();
}

void Database::Rollback() {
    TakeBackSaves(transactions.takeLast());
    if (!InTransaction()) undone.reset();
    if (sqlite3_get_autocommit(handle)) return; // SQLite already did, as after a full disk
    if (!InTransaction() && levels == 0)
        ExecuteScript(QStringLiteral("ROLLBACK"));
    else
        ExecuteScript(QStringLiteral("ROLLBACK TO level%1; RELEASE level%1").arg(transactions.size()));
}

// What the records have saved since that transaction began is still to be saved.
void Database::TakeBackSaves(int since) {
    saved.removeIf([since](Record* record) { return !record->TakeBackSaves(since); });
}

Transaction::Transaction(Database& database, Kind kind) : database(database) {
    database.Begin(kind == Saves);
}

Transaction::~Transaction() {
    try {
        Rollback();
    } catch (
        const DatabaseError& problem) { // the file is gone: its journal undoes the rest at the next opening
        qWarning("%s", qPrintable(problem.Text()));
    }
}

void Transaction::Commit() {
    database.Commit();
    open = false;
}

void Transaction::Rollback() {
    if (!open) return;
    open = false;
    database.Rollback();
}

ReadLock::ReadLock(Database& database) : database(database), outer(innermost) {
    innermost = this;
    if (database.reading || !database.handle || !sqlite3_get_autocommit(database.handle)) return;
    database.ExecuteScript(QStringLiteral("BEGIN")); // the first read takes the lock
    database.reading = this;
}

ReadLock::~ReadLock() {
    End();
    innermost = outer;
}

void ReadLock::End() {
    if (database.reading != this) return;
    database.reading = nullptr;
    sqlite3_exec(database.handle, "COMMIT", nullptr, nullptr, nullptr); // ends reading, which cannot fail
}

void ReadLock::EndAll() {
    Q_ASSERT(!CompanyDatabase().InTransaction()); // RunInTransaction asks between its attempts
    for (ReadLock* lock = innermost; lock; lock = lock->outer) lock->End();
}

QString FindFile(const QString& path) {
    QString found = path;
    found.replace(u'\\', u'/');
    if (QFileInfo::exists(found)) return found;
    QString result = found.startsWith(u'/') ? QStringLiteral("/") : QString();
    for (const QString& part : found.split(u'/', Qt::SkipEmptyParts)) {
        const QDir folder(result.isEmpty() ? QStringLiteral(".") : result);
        QString match = part;
        if (!folder.exists(part)) {
            for (const QString& entry :
                 folder.entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot))
                if (entry.compare(part, Qt::CaseInsensitive) == 0) match = entry;
            if (!folder.exists(match)) return found;
        }
        result += result.isEmpty() || result.endsWith(u'/') ? match : u'/' + match;
    }
    return result;
}
