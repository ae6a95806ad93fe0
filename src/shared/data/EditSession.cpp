#include "shared/data/EditSession.h"

#include "shared/Messages.h"

namespace {

constexpr Bookmark FirstNewRow = 1000000000; // beyond all rows that a company can have
constexpr int MostConflictsShown = 8;

QString Quoted(const QByteArray& name) {
    return u'"' + QString::fromUtf8(name) + u'"';
}

struct Conflict {
    QString Text;
};

QString Marks(qsizetype count) {
    return QStringList(count, QStringLiteral("?")).join(u',');
}

} // namespace

struct EditSession::Table {
    struct Link { // to a parent table
        int Parent;
        QList<int> Columns;
    };

    std::unique_ptr<Record> Shape;
    QString Name, Original; // quoted; the second holds the rows as they were loaded
    QStringList Columns;    // quoted
    QList<Link> Links;
    QList<bool> Inherited; // the column belongs to a parent's key
    QList<bool> Total;
    int Automatic = -1;
    QList<int> Keys;
    int OwnKey = -1; // the key column that tells the rows of one parent apart

    QString ColumnList(const QString& prefix = {}) const { return prefix + Columns.join(u',' + prefix); }
    // "Job" IS ? AND "Category" IS ?
    QString Condition(const QList<int>& columns) const {
        QStringList parts;
        for (int column : columns) parts << Columns[column] + QStringLiteral(" IS ?");
        return parts.join(QStringLiteral(" AND "));
    }
    QString LinkCondition(const Link& link) const { return Condition(link.Columns); }
    static Values Pick(const Values& row, const QList<int>& columns) {
        Values picked;
        for (int column : columns) picked.append(row[column]);
        return picked;
    }
    QString Told(const Values& row) const {
        QStringList keys;
        for (const QByteArray& column : Shape->Layout().Indexes[0].Columns)
            keys << row[int(Columns.indexOf(Quoted(column)))].ToText().trimmed();
        return QString::fromLatin1(Shape->Table()) + u' ' + keys.join(QStringLiteral(" / "));
    }
    QString Shown(int column, const Value& value) const {
        FieldBase* field = Shape->Fields()[size_t(column)];
        field->Set(value);
        return field->Text();
    }
};

struct EditSession::Change {
    Bookmark Row;
    Values Before, Now;
    QList<int> Columns; // changed here; columns of a parent's key only when the row went to another parent
};

struct EditSession::Changes {
    QList<Change> Deleted, Changed, Added;
    QSet<Bookmark> Gone; // deleted, or moved to another parent
    bool AnyMoved = false;
};

// A loaded row as the company has it now; empty when it has been removed. The key tells that too, since the
// database gives the place of a removed row to the next new one.
Values EditSession::Present(int number, Bookmark row, const Values& loaded) {
    const Table& table = *tables[size_t(number)];
    const Rows found = company.Query(QStringLiteral("SELECT %1 FROM %2 WHERE rowid = ? AND %3")
                                         .arg(table.ColumnList(), table.Name, table.Condition(table.Keys)),
                                     Values{row} + Table::Pick(loaded, table.Keys));
    return found.IsEmpty() ? Values() : found[0];
}

EditSession::EditSession(Database& company) : company(company) {
    data.NextNewRow = FirstNewRow;
}

EditSession::~EditSession() = default;

int EditSession::TableNumber(const QByteArray& name) const {
    for (size_t i = 0; i < tables.size(); ++i)
        if (name == tables[i]->Shape->Table()) return int(i);
    return -1;
}

int EditSession::AddTable(const EditedRows& part) {
    auto table = std::make_unique<Table>();
    table->Shape = part.Make(data);
    const Record& shape = *table->Shape;
    if (const int known = TableNumber(shape.Table()); known >= 0) return known;
    part.Layout.CreateTables(data);
    const TableLayout& layout = shape.Layout();
    table->Name = Quoted(shape.Table());
    table->Original = Quoted(QByteArray("Original ") + shape.Table());
    for (const FieldBase* field : shape.Fields()) {
        if (field->IsAutoNumber()) table->Automatic = int(table->Columns.size());
        table->Columns << Quoted(field->Name());
        table->Total << layout.TotalColumns.contains(field->Name());
        table->Inherited << false;
    }
    for (const auto& parent : layout.Parents) {
        Table::Link link{TableNumber(parent.Table), {}};
        Q_ASSERT_X(link.Parent >= 0, "EditSession: parent table missing", parent.Table.constData());
        for (const QByteArray& column : parent.Columns) {
            link.Columns << int(table->Columns.indexOf(Quoted(column)));
            table->Inherited[link.Columns.last()] = true;
        }
        table->Links << link;
    }
    for (const QByteArray& column : layout.Indexes[0].Columns) {
        table->Keys << int(table->Columns.indexOf(Quoted(column)));
        if (!table->Inherited[table->Keys.last()]) table->OwnKey = table->Keys.last();
    }
    data.Execute(QStringLiteral(R"(CREATE TABLE %1("loaded row" INTEGER PRIMARY KEY, %2 COLLATE NOCASE))")
                     .arg(table->Original, table->Columns.join(QStringLiteral(" COLLATE NOCASE, "))));
    QStringList keys;
    for (int column : std::as_const(table->Keys)) keys << table->Columns[column];
    data.Execute(QStringLiteral("CREATE INDEX %1 ON %2(%3)")
                     .arg(Quoted(QByteArray("Key of ") + shape.Table()), table->Original, keys.join(u',')));
    tables.push_back(std::move(table));
    return int(tables.size()) - 1;
}

bool EditSession::Load(const QList<EditedRows>& parts, const QString& title) {
    QList<int> numbers;
    for (const EditedRows& part : parts) numbers << AddTable(part);
    const auto load = [&] {
        Transaction loading(data);
        std::vector<QSet<Bookmark>> mine(tables.size()); // what the user has changed or deleted
        const std::vector<Changes> changes = Compare();
        for (size_t number = 0; number < tables.size(); ++number)
            for (const Change& change : changes[number].Changed + changes[number].Deleted)
                mine[number].insert(change.Row);
        QList<Rows> present;
        for (int i = 0; i < parts.size(); ++i) {
            const Table& table = *tables[size_t(numbers[i])];
            present << company.Query(QStringLiteral("SELECT rowid, %1 FROM %2 WHERE %3")
                                         .arg(table.ColumnList(), table.Name, parts[i].Condition),
                                     parts[i].Bound);
        }
        for (qsizetype i = parts.size() - 1; i >= 0; --i) RemoveGone(numbers[i], mine[size_t(numbers[i])]);
        for (int i = 0; i < parts.size(); ++i) {
            // A row whose key another one still has waits until that has taken its new key.
            QList<Values> waiting(present[i].begin(), present[i].end());
            while (waiting.removeIf([&](const Values& row) {
                return Take(numbers[i], row, mine[size_t(numbers[i])]);
            }) > 0)
                ;
        }
        loading.Commit();
    };
    // All is read in one transaction, so that the tables agree with each other.
    return RunInTransaction(company, title, load, Transaction::FillsMemory);
}

void EditSession::RemoveGone(int number, const QSet<Bookmark>& mine) {
    const Table& table = *tables[size_t(number)];
    for (const Values& row : data.Query(QStringLiteral("SELECT * FROM ") + table.Original)) {
        const Bookmark known = row[0].ToInt();
        if (mine.contains(known) || !Present(number, known, row.mid(1)).isEmpty() ||
            HasChildren(number, known))
            continue;
        data.Execute(QStringLiteral("DELETE FROM %1 WHERE rowid = ?").arg(table.Name), {known});
        data.Execute(QStringLiteral(R"(DELETE FROM %1 WHERE "loaded row" = ?)").arg(table.Original), {known});
    }
}

bool EditSession::HasChildren(int number, Bookmark row) {
    const Table& table = *tables[size_t(number)];
    for (size_t child = size_t(number) + 1; child < tables.size(); ++child)
        for (const Table::Link& link : tables[child]->Links) {
            if (link.Parent != number) continue;
            QStringList same;
            for (int column : link.Columns)
                same << QStringLiteral("c.%1 = p.%1").arg(tables[child]->Columns[column]);
            if (!data.QueryValue(
                         QStringLiteral("SELECT 1 FROM %1 p JOIN %2 c ON %3 WHERE p.rowid = ? LIMIT 1")
                             .arg(table.Name, tables[child]->Name, same.join(QStringLiteral(" AND "))),
                         {row})
                     .IsNull())
                return true;
        }
    return false;
}

// Gives a row of the company the keys by which the session knows its parents; false when it has lost them.
bool EditSession::FindParents(int number, Values& row) {
    const Table& table = *tables[size_t(number)];
    const Values inCompany = row;
    for (const Table::Link& link : table.Links) {
        const Table& parent = *tables[size_t(link.Parent)];
        QStringList columns;
        for (int column : link.Columns) columns << table.Columns[column];
        const Rows key = data.Query(
            QStringLiteral(R"(SELECT %1 FROM %2 WHERE rowid = (SELECT "loaded row" FROM %3 WHERE %4))")
                .arg(columns.join(u','), parent.Name, parent.Original, table.LinkCondition(link)),
            Table::Pick(inCompany, link.Columns));
        if (key.IsEmpty()) return false;
        for (int i = 0; i < link.Columns.size(); ++i) row[link.Columns[i]] = key[0][i];
    }
    return true;
}

// Takes over a row of the company as it is now. False: not yet, since the session has its key for another
// row. What stays so shows when the session is saved.
bool EditSession::Take(int number, const Values& row, const QSet<Bookmark>& mine) {
    const Table& table = *tables[size_t(number)];
    const Rows known = data.Query(
        QStringLiteral(R"(SELECT %1 FROM %2 WHERE "loaded row" = ?)").arg(table.ColumnList(), table.Original),
        {row[0]});
    const Values now = row.mid(1);
    if (!known.IsEmpty() && known[0] == now) return true;
    // The user still works on the row that had this place before.
    if (!known.IsEmpty() && Present(number, row[0].ToInt(), known[0]).isEmpty()) return true;
    if (mine.contains(row[0].ToInt())) {
        for (int column = 0; column < now.size(); ++column) {
            if (!table.Total[column]) continue;
            const QString& name = table.Columns[column];
            data.Execute(
                QStringLiteral("UPDATE %1 SET %2 = %2 + ? - ? WHERE rowid = ?").arg(table.Name, name),
                {now[column], known[0][column], row[0]});
            data.Execute(
                QStringLiteral(R"(UPDATE %1 SET %2 = ? WHERE "loaded row" = ?)").arg(table.Original, name),
                {now[column], row[0]});
        }
        return true;
    }
    Values here = now;
    if (!FindParents(number, here)) return false;
    const QString marks = Marks(now.size());
    try {
        if (known.IsEmpty()) // an automatic number is the rowid itself
            data.Execute(QStringLiteral("INSERT INTO %1(rowid, %2) VALUES(?, %3)")
                             .arg(table.Name, table.ColumnList(), marks),
                         Values{row[0]} + here);
        else
            data.Execute(QStringLiteral("UPDATE %1 SET (%2) = (%3) WHERE rowid = ?")
                             .arg(table.Name, table.ColumnList(), marks),
                         here + Values{row[0]});
    } catch (const DatabaseError& problem) {
        if (!problem.IsDuplicateKey()) throw;
        return false;
    }
    data.Execute(QStringLiteral("INSERT OR REPLACE INTO %1 VALUES(?, %2)").arg(table.Original, marks), row);
    return true;
}

void EditSession::Clear() {
    Transaction clearing(data);
    for (const auto& table : tables)
        for (const QString& name : {table->Name, table->Original})
            data.Execute(QStringLiteral("DELETE FROM ") + name);
    clearing.Commit();
    added.clear();
}

bool EditSession::Knows(const Record& record) {
    const int number = TableNumber(record.Table());
    if (number < 0) return false;
    const Table& table = *tables[size_t(number)];
    return !data.QueryValue(QStringLiteral(R"(SELECT 1 FROM %1 WHERE "loaded row" = ? AND %2)")
                                .arg(table.Original, table.Condition(table.Keys)),
                            Values{record.BookMark()} + record.StoredKey())
                .IsNull();
}

std::vector<EditSession::Changes> EditSession::Compare() {
    std::vector<Changes> result(tables.size());
    for (size_t number = 0; number < tables.size(); ++number) {
        const Table& table = *tables[number];
        Changes& changes = result[number];
        // Columns of a parent's key follow the parent; the row itself changed only when that is another one.
        QStringList moved, differences;
        QString joins;
        for (int i = 0; i < table.Links.size(); ++i) {
            const Table& parent = *tables[size_t(table.Links[i].Parent)];
            QStringList now, before;
            for (int column : table.Links[i].Columns) {
                now << QStringLiteral("p%1.%2 = t.%2").arg(i).arg(table.Columns[column]);
                before << QStringLiteral("q%1.%2 = o.%2").arg(i).arg(table.Columns[column]);
            }
            joins += QStringLiteral(" LEFT JOIN %1 p%2 ON %3 LEFT JOIN %4 q%2 ON %5")
                         .arg(parent.Name, QString::number(i), now.join(QStringLiteral(" AND ")),
                              parent.Original, before.join(QStringLiteral(" AND ")));
            moved << QStringLiteral(R"(p%1.rowid IS NOT q%1."loaded row")").arg(i);
        }
        differences = moved;
        for (int i = 0; i < table.Columns.size(); ++i)
            if (!table.Inherited[i])
                differences << QStringLiteral("t.%1 IS NOT o.%1 COLLATE BINARY").arg(table.Columns[i]);
        const Rows changed = data.Query(
            QStringLiteral(
                R"(SELECT t.rowid, %1, %2%3 FROM %4 t JOIN %5 o ON o."loaded row" = t.rowid%6 WHERE %7)")
                .arg(table.ColumnList(QStringLiteral("t.")), table.ColumnList(QStringLiteral("o.")),
                     moved.isEmpty() ? QString() : u',' + moved.join(u','), table.Name, table.Original, joins,
                     differences.join(QStringLiteral(" OR "))));
        const int width = int(table.Columns.size());
        for (const Values& row : changed) {
            Change change{row[0].ToInt(), row.mid(1 + width, width), row.mid(1, width), {}};
            for (int i = 0; i < width; ++i)
                if (!table.Inherited[i] && change.Now[i] != change.Before[i]) change.Columns << i;
            for (int i = 0; i < table.Links.size(); ++i) {
                if (!row[1 + 2 * width + i].ToBool()) continue;
                for (int column : table.Links[i].Columns)
                    if (!change.Columns.contains(column)) change.Columns << column;
                changes.AnyMoved = true;
                changes.Gone.insert(change.Row);
            }
            changes.Changed << change;
        }
        for (const Values& row :
             data.Query(QStringLiteral(R"(SELECT * FROM %1 WHERE "loaded row" NOT IN (SELECT rowid FROM %2))")
                            .arg(table.Original, table.Name))) {
            changes.Deleted << Change{row[0].ToInt(), row.mid(1), {}, {}};
            changes.Gone.insert(row[0].ToInt());
        }
        for (const Values& row :
             data.Query(QStringLiteral(R"(SELECT rowid, %1 )"
                                       R"(FROM %2 WHERE rowid NOT IN (SELECT "loaded row" FROM %3))")
                            .arg(table.ColumnList(), table.Name, table.Original)))
            changes.Added << Change{row[0].ToInt(), {}, row.mid(1), {}};
    }
    return result;
}

QStringList EditSession::Conflicts(const std::vector<Changes>& changes) {
    QStringList found;
    for (size_t number = 0; number < tables.size(); ++number) {
        const Table& table = *tables[number];
        const auto compare = [&](const Change& change, bool deleted) -> Values {
            const Values present = Present(int(number), change.Row, change.Before);
            if (present.isEmpty()) {
                found << QStringLiteral("%1 was removed.").arg(table.Told(change.Before));
                return {};
            }
            for (int i = 0; i < table.Columns.size(); ++i) {
                const bool matters = deleted ? !table.Inherited[i] : change.Columns.contains(i);
                const bool agrees =
                    present[i] == change.Before[i] || (!deleted && present[i] == change.Now[i]);
                if (matters && !table.Total[i] && !agrees)
                    found << QStringLiteral("%1: \"%2\" is now \"%3\".")
                                 .arg(table.Told(change.Before), QString(table.Columns[i]).remove(u'"'),
                                      table.Shown(i, present[i]));
            }
            return present;
        };
        for (const Change& change : changes[number].Changed) compare(change, false);
        for (const Change& change : changes[number].Added + changes[number].Changed) {
            if (change.Row < FirstNewRow && !changes[number].Gone.contains(change.Row)) continue;
            for (const Table::Link& link : table.Links) { // the parents that they go to
                const Table& parent = *tables[size_t(link.Parent)];
                const Rows loaded = data.Query(
                    QStringLiteral(R"(SELECT * FROM %1 WHERE "loaded row" = (SELECT rowid FROM %2 WHERE %3))")
                        .arg(parent.Original, parent.Name, table.LinkCondition(link)),
                    Table::Pick(change.Now, link.Columns));
                if (!loaded.IsEmpty() &&
                    Present(link.Parent, loaded[0][0].ToInt(), loaded[0].mid(1)).isEmpty())
                    found << QStringLiteral("%1 cannot be saved: what it belongs to was deleted.")
                                 .arg(table.Told(change.Now));
            }
        }
        for (const Change& change : changes[number].Deleted) {
            const Values row = compare(change, true);
            if (row.isEmpty()) continue;
            for (size_t child = number + 1; child < tables.size(); ++child)
                for (const Table::Link& link : tables[child]->Links) {
                    if (link.Parent != int(number)) continue;
                    Values key;
                    for (int column : link.Columns)
                        key << row[table.Columns.indexOf(tables[child]->Columns[column])];
                    for (const Values& there :
                         company.Query(QStringLiteral("SELECT rowid, %1 FROM %2 WHERE %3")
                                           .arg(tables[child]->ColumnList(), tables[child]->Name,
                                                tables[child]->LinkCondition(link)),
                                       key))
                        if (!changes[child].Gone.contains(there[0].ToInt()))
                            found << QStringLiteral("%1 was added.").arg(tables[child]->Told(there.mid(1)));
                }
        }
    }
    return found;
}

Bookmark EditSession::InCompany(int table, Bookmark row) const {
    return row < FirstNewRow ? row : added.value({table, row});
}

Bookmark EditSession::CompanyRow(const Record& record) const {
    return InCompany(TableNumber(record.Table()), record.BookMark());
}

// The row with the keys by which the company now knows its parents.
Values EditSession::WithParents(int number, Values row) {
    const Table& table = *tables[size_t(number)];
    for (const Table::Link& link : table.Links) {
        const Table& parent = *tables[size_t(link.Parent)];
        const Value inSession = data.QueryValue(
            QStringLiteral("SELECT rowid FROM %1 WHERE %2").arg(parent.Name, table.LinkCondition(link)),
            Table::Pick(row, link.Columns));
        QStringList columns;
        for (int column : link.Columns) columns << table.Columns[column];
        const Rows key = company.Query(
            QStringLiteral("SELECT %1 FROM %2 WHERE rowid = ?").arg(columns.join(u','), parent.Name),
            {InCompany(link.Parent, inSession.ToInt())});
        if (key.IsEmpty())
            throw Conflict{
                QStringLiteral("%1 cannot be saved: what it belongs to was deleted.").arg(table.Told(row))};
        for (int i = 0; i < link.Columns.size(); ++i) row[link.Columns[i]] = key[0][i];
    }
    return row;
}

void EditSession::Update(int number, const Change& change) {
    const Table& table = *tables[size_t(number)];
    const bool moved = std::any_of(change.Columns.begin(), change.Columns.end(),
                                   [&](int column) { return table.Inherited[column]; });
    const Values now = moved ? WithParents(number, change.Now) : change.Now;
    QStringList settings;
    Values bound;
    for (int column : change.Columns) {
        const QString& name = table.Columns[column];
        settings << name + u'=' + (table.Total[column] ? name + QStringLiteral("+?") : QStringLiteral("?"));
        if (!table.Total[column])
            bound << now[column];
        else if (now[column].IsReal())
            bound << now[column].ToDouble() - change.Before[column].ToDouble();
        else
            bound << now[column].ToInt() - change.Before[column].ToInt();
    }
    bound << change.Row;
    company.Execute(QStringLiteral("UPDATE %1 SET %2 WHERE rowid = ?").arg(table.Name, settings.join(u',')),
                    bound);
}

// The row that a posting has created under the key of a new one, such as an unknown category.
Bookmark EditSession::CreatedMeanwhile(int number, const Values& row) {
    const Table& table = *tables[size_t(number)];
    if (!table.Total.contains(true) || table.Automatic >= 0) return 0;
    const Value found = company.QueryValue(
        QStringLiteral("SELECT rowid FROM %1 WHERE %2").arg(table.Name, table.Condition(table.Keys)),
        Table::Pick(row, table.Keys));
    const bool wasLoaded =
        !data.QueryValue(QStringLiteral(R"(SELECT 1 FROM %1 WHERE "loaded row" = ?)").arg(table.Original),
                         {found})
             .IsNull();
    return wasLoaded ? 0 : found.ToInt();
}

void EditSession::Insert(int number, const Change& row) {
    const Table& table = *tables[size_t(number)];
    Values values = WithParents(number, row.Now);
    if (const Bookmark there = CreatedMeanwhile(number, values)) {
        QStringList settings;
        Values bound;
        for (int column = 0; column < values.size(); ++column) {
            const Value& value = values[column];
            const bool entered = value.IsText() ? !value.ToText().isEmpty() : value.ToDouble() != 0;
            if (!entered || table.Keys.contains(column)) continue;
            const QString& name = table.Columns[column];
            settings << name + u'=' +
                            (table.Total[column] ? name + QStringLiteral("+?") : QStringLiteral("?"));
            bound << value;
        }
        if (!settings.isEmpty())
            company.Execute(
                QStringLiteral("UPDATE %1 SET %2 WHERE rowid = ?").arg(table.Name, settings.join(u',')),
                bound + Values{there});
        added.insert({number, row.Row}, there);
        return;
    }
    if (table.Automatic >= 0) values[table.Automatic] = Value();
    company.Execute(QStringLiteral("INSERT INTO %1(%2) VALUES(%3)")
                        .arg(table.Name, table.ColumnList(), Marks(table.Columns.size())),
                    values);
    added.insert({number, row.Row}, company.LastRowId());
}

void EditSession::Write(const std::vector<Changes>& changes) {
    const auto remove = [&](size_t number, const Change& change) {
        company.Execute(QStringLiteral("DELETE FROM %1 WHERE rowid = ?").arg(tables[number]->Name),
                        {change.Row});
    };
    // Frees a key that another row is about to take.
    const auto vacate = [&](size_t number, const Change& change) {
        const Table& table = *tables[number];
        if (table.OwnKey < 0 || table.OwnKey == table.Automatic) return;
        const Value unused = change.Before[table.OwnKey].IsText()
                                 ? Value(QChar(1) + QString::number(change.Row))
                                 : Value(-(qint64(1) << 40) - change.Row);
        company.Execute(QStringLiteral("UPDATE %1 SET %2 = ? WHERE rowid = ?")
                            .arg(table.Name, table.Columns[table.OwnKey]),
                        {unused, change.Row});
    };
    // A deletion takes the children along, so those that went to another parent must have left before it.
    const bool deleteLast =
        std::any_of(changes.begin(), changes.end(), [](const Changes& table) { return table.AnyMoved; });
    for (size_t number = 0; number < tables.size(); ++number)
        for (const Change& change : changes[number].Deleted)
            deleteLast ? vacate(number, change) : remove(number, change);
    for (size_t number = 0; number < tables.size(); ++number) {
        const Table& table = *tables[number];
        QList<Change> changed = changes[number].Changed;
        QList<Change*> renamed;
        for (Change& change : changed)
            if (std::any_of(table.Keys.begin(), table.Keys.end(),
                            [&](int key) { return change.Columns.contains(key); }))
                renamed << &change;
        if (renamed.size() > 1 && table.OwnKey >= 0 && table.OwnKey != table.Automatic)
            for (Change* change : std::as_const(renamed)) {
                vacate(number, *change);
                if (!change->Columns.contains(table.OwnKey)) change->Columns << table.OwnKey;
            }
        const auto write = [&](const Values& row, const std::function<void()>& statement) {
            try {
                statement();
            } catch (const DatabaseError& problem) {
                if (!problem.IsDuplicateKey()) throw;
                throw Conflict{QStringLiteral("%1 was added.").arg(table.Told(row))};
            }
        };
        for (const Change& change : std::as_const(changed))
            write(change.Now, [&] { Update(int(number), change); });
        for (const Change& change : changes[number].Added)
            write(change.Now, [&] { Insert(int(number), change); });
    }
    if (deleteLast)
        for (size_t number = 0; number < tables.size(); ++number)
            for (const Change& change : changes[number].Deleted) remove(number, change);
}

bool EditSession::Save(const QString& title, const std::function<void()>& also) {
    const std::vector<Changes> changes = Compare();
    return RunInTransaction(company, title, [&] {
        added.clear();
        QStringList conflicts = Conflicts(changes);
        try {
            if (conflicts.isEmpty()) Write(changes);
        } catch (const Conflict& conflict) {
            conflicts << conflict.Text;
        }
        if (!conflicts.isEmpty()) {
            const int more = int(conflicts.size()) - MostConflictsShown;
            if (more > 0) {
                conflicts.resize(MostConflictsShown);
                conflicts << QStringLiteral("… and %1 more.").arg(more);
            }
            AppMsgBox(
                QStringLiteral("Nothing was saved.  Other users have changed the same records:\n\n%1\n\nUndo "
                               "your changes to them, or cancel and enter your changes again.")
                    .arg(conflicts.join(u'\n')),
                ExclamationIcon, title);
            throw Abandoned{};
        }
        if (also) also();
    });
}

EditLevel::EditLevel(EditSession& session) : data(session.Data()), level(++data.levels) {
    data.ExecuteScript(QStringLiteral("SAVEPOINT window%1").arg(level));
}

void EditLevel::Keep() {
    data.ExecuteScript(QStringLiteral("RELEASE window%1").arg(level));
    --data.levels;
    open = false;
}

EditLevel::~EditLevel() {
    if (!open) return;
    data.ExecuteScript(QStringLiteral("ROLLBACK TO window%1; RELEASE window%1").arg(level));
    --data.levels;
}
