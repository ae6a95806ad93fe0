#pragma once

#include "shared/data/Layouts.h"
#include <QSet>

// The rows of one table that a session edits.
struct EditedRows {
    LayoutSet Layout;
    std::function<std::unique_ptr<Record>(Database&)> Make;
    QString Condition;
    Values Bound;
};
template <class RecordClass> EditedRows RowsOf(const QString& condition, const Values& bound) {
    EditedRows rows{{}, nullptr, condition, bound};
    rows.Layout.Add<RecordClass>();
    rows.Make = [](Database& database) { return std::make_unique<RecordClass>(database); };
    return rows;
}

// Lets a user edit a job, an order or a contract for as long as it takes and then save or cancel everything
// together, while all others go on saving.
//
// The rows lie in a private database in memory, on which the record classes work as on the company's own.
// Save compares them with what was loaded and writes only the difference, in one short transaction. Rows are
// told by their place in the table, not by their keys: a renamed key takes along what others have posted
// under it. Pick lists, look-ups and locks use the company's connection.
class EditSession {
public:
    explicit EditSession(Database& company = CompanyDatabase());
    ~EditSession();
    EditSession(const EditSession&) = delete;
    EditSession& operator=(const EditSession&) = delete;

    // Parent tables come before their children, and all that a table belongs to must be in the session.
    // Called again, it brings the rows that the user has not changed to what the company holds now, and the
    // totals of all. What goes wrong is shown under the title.
    bool Load(const QList<EditedRows>& parts, const QString& title);

    Database& Data() { return data; } // for the constructors of record classes
    void Clear();                     // forgets all rows; the next Load begins anew
    bool Knows(const Record& record); // whether a row of the company is among those loaded

    // Writes the changes to the company. "also" writes, in the same transaction, what belongs to them
    // elsewhere; it refuses by throwing Abandoned after a message. When others have changed the same fields,
    // removed rows, taken keys or added rows under a deleted parent, nothing is saved, a message tells what,
    // and the session goes on. After a save it has nothing more to give.
    bool Save(const QString& title, const std::function<void()>& also = {});

    // For "also": where a row of the session lies in the company; for an automatic number that is the number.
    Bookmark CompanyRow(const Record& record) const;

private:
    struct Table;
    struct Change;
    struct Changes;
    int TableNumber(const QByteArray& name) const;
    int AddTable(const EditedRows& part);
    std::vector<Changes> Compare();
    Values Present(int table, Bookmark row, const Values& loaded);
    void RemoveGone(int table, const QSet<Bookmark>& mine);
    bool HasChildren(int table, Bookmark row);
    bool Take(int table, const Values& row, const QSet<Bookmark>& mine);
    bool FindParents(int table, Values& row);
    QStringList Conflicts(const std::vector<Changes>& changes);
    void Write(const std::vector<Changes>& changes);
    void Insert(int table, const Change& row);
    Bookmark CreatedMeanwhile(int table, const Values& row);
    void Update(int table, const Change& change);
    Values WithParents(int table, Values row);
    Bookmark InCompany(int table, Bookmark row) const;

    Database& company;
    Database data{Database::InMemory()};
    std::vector<std::unique_ptr<Table>> tables;
    QHash<std::pair<int, Bookmark>, Bookmark> added; // rows of the session and what they became
};

// A window inside an edit session that has its own Save and Cancel: unless kept, its changes are undone.
class EditLevel {
public:
    explicit EditLevel(EditSession& session);
    ~EditLevel();
    EditLevel(const EditLevel&) = delete;
    EditLevel& operator=(const EditLevel&) = delete;
    void Keep();

private:
    Database& data;
    int level;
    bool open = true;
};
