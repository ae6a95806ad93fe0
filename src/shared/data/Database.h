#pragma once

#include "shared/data/Value.h"
#include <QByteArray>
#include <QHash>
#include <QSet>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>

class Record;
struct sqlite3;
struct sqlite3_file;
struct sqlite3_stmt;

class DatabaseError : public std::runtime_error {
public:
    // What follows saved work tells that as well, unless a restore may have undone it.
    DatabaseError(int code, const QString& reason, bool mayBeUndone = false);
    int Code() const { return code; } // SQLite's extended result code
    const QString& Text() const { return text; }
    bool IsBusy() const;
    bool IsDamage() const; // of the file
    bool IsMissingParent() const;
    bool IsDuplicateKey() const;

private:
    int code;
    QString text;
};

class ReadLock;

// The rows of a query, fetched whole, so that no statement stays open between two events.
class Rows {
public:
    using const_iterator = QList<Values>::const_iterator;
    const_iterator begin() const { return rows.begin(); }
    const_iterator end() const { return rows.end(); }
    int Count() const { return int(rows.size()); }
    bool IsEmpty() const { return rows.isEmpty(); }
    const Values& operator[](int row) const { return rows[row]; }
    const QStringList& Columns() const { return columns; }

private:
    friend class Database;
    QList<Values> rows;
    QStringList columns;
};

// One connection to a database file. Problems are thrown as DatabaseError.
class Database {
public:
    // Damaged: also one that is shorter than it says, or lacks its first page, can be opened, to be copied and replaced. Its
    // rows are read by DamagedFile.
    enum Mode { ReadWrite, ReadOnly, Create, Damaged };
    Database() = default; // closed
    explicit Database(const QString& path, Mode mode = ReadWrite) { Open(path, mode); }
    static inline int LockedTries = 20; // random waits below half a second before a locked file is an error
    static QString InMemory() { return QStringLiteral(":memory:"); }
    ~Database();
    Database(const Database&) = delete;
    Database& operator=(const Database&) = delete;

    void Open(const QString& path, Mode mode = ReadWrite);
    void Close();
    bool IsOpen() const { return handle; }
    QString FileName() const { return fileName; }
    sqlite3_file* File() const; // to read its bytes: closing another handle would drop the locks on it

    // Every value is bound. Names of tables and columns stand in double quotes or brackets.
    Rows Query(const QString& sql, const Values& bound = {});
    Value QueryValue(const QString& sql,
                     const Values& bound = {});                // first column of the first row, else null
    int Execute(const QString& sql, const Values& bound = {}); // number of rows changed
    void ExecuteScript(const QString& sql);                    // several statements, nothing bound
    qint64 LastRowId() const;

    bool HasTable(const QString& table, const QByteArray& schema = "main");

    bool IsSound(); // reads the whole file

    // Attach before a transaction begins; everything attached commits together.
    void Attach(const QString& path, const QByteArray& schema);
    void Detach(const QByteArray& schema);

    // Takes over all that the other file holds, in one step; a crash or an error leaves the old content.
    // Others may be at work in both. The progress is told in percent.
    void ReplaceContent(const QString& path, const std::function<void(int)>& progress = {});

    // Books that were restored, repaired or converted have another number (BeginAnew). Whoever still has the former
    // ones open, as a computer that was asleep, can save nothing into them and is told so.
    bool IsReplaced() const;

    bool InTransaction() const { return !transactions.isEmpty(); }

    // For the record layer: a statement prepared once a connection; use it at once and reset it.
    sqlite3_stmt* Prepared(const QByteArray& sql);
    void Bind(sqlite3_stmt* statement, const Values& bound);
    int Step(sqlite3_stmt* statement); // rows changed; runs it to its end, retrying while the file is locked
    bool StepRow(sqlite3_stmt* statement); // false at the end
    [[noreturn]] void Throw(int code);

    // Which record classes have found their table's layout sound here; emptied by Forget.
    QHash<const void*, bool> CheckedLayouts;
    quint64 SchemaStamp = 0; // grows with every Open, Attach and Detach
    qint64 NextNewRow = 0;   // the rowid that record classes give their next new row; 0: SQLite numbers them

private:
    friend class Transaction;
    friend class EditLevel;
    friend class ReadLock;
    friend class Record;
    DatabaseError Problem(int code, const QString& path = {}) const;
    std::optional<qint32> NumberAt(int place) const;
    qint32 PresentNumber() const;
    bool HasUnknownFormat() const;
    static int IsRefused(void* database);
    void Begin(bool writes);
    void Commit();
    void Rollback();
    void TakeBackSaves(int since);
    void ForgetFailed();

    sqlite3* handle = nullptr;
    QString fileName;
    QHash<QByteArray, sqlite3_stmt*> statements;
    qint32 number = 0;       // of the books that it has opened: SQLite's "user version"
    QList<int> transactions; // the open ones, each within the one before, by number
    int begun = 0;           // the number of the last one
    QSet<Record*> saved;     // in them, so that it can still be undone
    ReadLock* reading = nullptr;
    int levels = 0;                      // of editing, under all transactions
    std::optional<DatabaseError> undone; // what made SQLite undo the open transaction
    // The file could not be read or written. A full server (NFS) loses the journal too, so what was undone may still stand
    // in memory, which is emptied before the next statement.
    bool hasFailed = false;
};

// Rolls back when it ends without Commit. Inside another one it is a savepoint of it.
class Transaction {
public:
    // FillsMemory: it reads the file as it stands at one moment, also while others process, and writes nothing but
    // tables in memory.
    enum Kind { Saves, FillsMemory };
    explicit Transaction(Database& database, Kind kind = Saves);
    ~Transaction();
    Transaction(const Transaction&) = delete;
    Transaction& operator=(const Transaction&) = delete;
    void Commit();
    void Rollback();

private:
    Database& database;
    bool open = true;
};

// Reads many rows under one lock of the file, which takes far less time on a network than a lock for each:
//
//     const ReadLock together(CompanyDatabase());
//     for (clsAPInvoice& invoice : Each(row, "UnpaidInvoices")) …
//
// It is for loops that only read: meanwhile nobody else can save. Whoever writes, shows a message or waits for the user
// inside ends it there; what follows is read as without it. Inside a transaction or another one it does nothing.
class ReadLock {
public:
    explicit ReadLock(Database& database);
    ~ReadLock();
    ReadLock(const ReadLock&) = delete;
    ReadLock& operator=(const ReadLock&) = delete;
    static void EndAll();

private:
    friend class Database;
    void End();
    Database& database;
    ReadLock* outer; // of another file
    static inline ReadLock* innermost = nullptr;
};

// Thrown inside RunInTransaction to undo everything quietly; what went wrong has been said through AppMsgBox.
struct Abandoned {};

// Runs a whole process in one transaction and returns whether it was committed. An exception undoes it; a
// DatabaseError is shown under the title. Questions are asked between attempts, so the work must not keep
// state from an earlier attempt.
bool RunInTransaction(Database& database, const QString& title, const std::function<void()>& work,
                      Transaction::Kind kind = Transaction::Saves);

// A file by its name, in whatever case it is written and with "\" or "/"; the given path when there is none.
QString FindFile(const QString& path);
