#include "pr/clsPRTax.h"

#include "pr/clsPRHistory.h"
#include "pr/clsPRStateTax.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/data/Layouts.h"
#include <QDir>

namespace {

class TaxStatusRow : public Record {
public:
    explicit TaxStatusRow(Database& database) : Record(database, "Status", "clsPRTax") {}
    Field<QString> Code{this, "Status", 3};
    Field<QString> Description{this, "Description"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Status"}); }
};

class TaxVariableRow : public Record {
public:
    explicit TaxVariableRow(Database& database) : Record(database, "Variable", "clsPRTax") {}
    Field<QString> Code{this, "Variable", 4};
    Field<QString> Description{this, "Description"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Variable"}); }
};

QString TaxFile() {
    return ProgramFolder() + QStringLiteral("/PRTax.mdb");
}

// Closed when the file cannot be read: then nothing is found in it.
std::shared_ptr<Database> TaxDatabase() {
    static std::weak_ptr<Database> shared;
    std::shared_ptr<Database> database = shared.lock();
    if (database) return database;
    database = std::make_shared<Database>();
    try {
        database->Open(TaxFile(), Database::ReadOnly);
    } catch (const DatabaseError& problem) {
        qWarning("%s", qPrintable(problem.Text()));
    }
    shared = database;
    return database;
}

// The rows of a list without its headings, of which the first one is given: a list that lacks them loses no tax.
QList<QStringList> ReadList(const QString& path, const QString& heading) {
    QFile file(path);
    if (!file.open(QFile::ReadOnly)) throw std::runtime_error("Cannot read " + path.toStdString());
    QList<QStringList> rows;
    const QStringList lines =
        QString::fromUtf8(file.readAll()).remove(u'\r').split(u'\n', Qt::SkipEmptyParts);
    for (const QString& line : lines)
        if (const QStringList cells = line.split(u'\t'); cells[0] != heading) rows.append(cells);
    return rows;
}

// What can't be read would count as no tax. "EX" rows hold codes.
bool IsTaxRow(const QStringList& cells) {
    const auto isNumber = [](const QString& text) {
        bool isRead = true;
        if (!text.isEmpty()) text.toDouble(&isRead);
        return isRead;
    };
    return cells.size() > 5 && QDate::fromString(cells[3], Qt::ISODate).isValid() &&
           (cells[2] == u"EX" || (isNumber(cells[4]) && isNumber(cells[5])));
}

template <class RecordClass> void AddName(Database& database, const QStringList& cells) {
    RecordClass row(database);
    row.AddNew();
    row.Code = cells.at(1);
    row.Description = cells.at(2);
    row.Save();
}

} // namespace

clsPRTax::clsPRTax(const QDate& date) : postDate(date), file(TaxDatabase()), row(*file) {}

static QDate LastPostDate() {
    clsPRHistory last;
    return last.MoveLast() && last.PostDate().isValid() ? last.PostDate() : ControlInfo().SysDate();
}

clsPRTax::clsPRTax() : clsPRTax(LastPostDate()) {}

QString clsPRTax::Missing() {
    if (!row.Init() || !file->IsSound()) // what lies in a damaged part would count as no tax
        return QStringLiteral("The payroll tax tables in %1 cannot be read.")
            .arg(QDir::toNativeSeparators(TaxFile()));
    const QString all = QStringLiteral("ALL"), federal = QStringLiteral("US");
    const bool complete =
        FindTaxRow(federal, all, QStringLiteral("FIC")) && FindTaxRow(federal, all, QStringLiteral("MC")) &&
        !FederalTaxTable(QStringLiteral("S")).isEmpty() && !FederalTaxTable(QStringLiteral("M")).isEmpty();
    if (complete) return {};
    return QStringLiteral("The payroll tax tables hold no federal taxes for %1.").arg(DateText(postDate));
}

bool clsPRTax::HasState(const QString& state) {
    for (const clsPRTaxRow& found : Each(row, "PrimaryKey", state))
        if (found.EffectiveDate() <= postDate) return true;
    return false;
}

QString clsPRTax::FederalYear() {
    if (!row.Init()) return {};
    const QDate oldest = // one for each marital status
        file->QueryValue(
                QStringLiteral(R"(SELECT max("Effective date") AS Latest FROM "Payroll Taxes" )"
                               R"(WHERE State = 'US' AND Variable LIKE 'ST%' AND "Effective date" <= ? )"
                               R"(GROUP BY Status ORDER BY Latest LIMIT 1)"),
                {postDate})
            .ToDate();
    return oldest.isValid() ? QString::number(oldest.year()) : QString();
}

bool clsPRTax::FindTaxRow(const QString& state, const QString& status, const QString& variable) {
    return row.Read("MoveLast", state, status, variable, postDate);
}

bool clsPRTax::Find(const TaxFiler& filer, const char* variable) {
    const QString code = QString::fromLatin1(variable);
    return FindTaxRow(filer.State, filer.Status, code) ||
           FindTaxRow(filer.State, QStringLiteral("ALL"), code);
}

Money clsPRTax::Amount1(const TaxFiler& filer, const char* variable) {
    return Find(filer, variable) ? row.Amount1() : Money();
}

Money clsPRTax::Amount2(const TaxFiler& filer, const char* variable) {
    return Find(filer, variable) ? row.Amount2() : Money();
}

double clsPRTax::Rate(const TaxFiler& filer, const char* variable) {
    return Find(filer, variable) ? row.Rate() : 0;
}

bool clsPRTax::RateAndCutoff(const char* variable, double& rate, Money& cutoff) {
    if (!Find({QStringLiteral("US"), QStringLiteral("ALL")}, variable)) return false;
    rate = row.Rate();
    cutoff = row.Amount1();
    return true;
}

TaxBrackets clsPRTax::Brackets(const TaxFiler& filer, const QString& prefix) {
    TaxBrackets brackets;
    QString last;
    for (const clsPRTaxRow& found : Each(row, "PrimaryKey", filer.State, filer.Status)) {
        if (!found.Variable().startsWith(prefix) || found.EffectiveDate() > postDate) continue;
        if (found.Variable() == last) brackets.removeLast(); // replaced by this later row
        last = found.Variable();
        brackets.append({found.Amount1(), found.Rate()});
    }
    const QString all = QStringLiteral("ALL");
    return brackets.isEmpty() && filer.Status != all ? Brackets({filer.State, all}, prefix) : brackets;
}

Money clsPRTax::StandardDeduction(const TaxFiler& filer, Money annualWages) {
    const Money fixed = StandardDeductionValue(filer);
    if (fixed > Money()) return fixed;
    const Money share = annualWages.Times(StandardDeductionRate(filer), 4);
    const Money maximum = StandardDeductionMax(filer);
    if (!maximum.IsZero() && share > maximum) return maximum;
    return std::max(share, StandardDeductionMin(filer));
}

bool clsPRTax::EmployeeStateEntry(const QString& state, QStringList& statuses, QString& exemptionKinds) {
    if (!FindTaxRow(state, QStringLiteral("ALL"), QStringLiteral("EX"))) return false;
    statuses = row.Value2().split(u' ', Qt::SkipEmptyParts);
    exemptionKinds = row.Value1();
    return true;
}

QString TaxStatusDescription(const QString& code) {
    const std::shared_ptr<Database> file = TaxDatabase();
    TaxStatusRow status(*file);
    return status.Read("=", code) ? status.Description() : QString();
}

void MakeTaxDatabase(const QString& lists, const QString& folder) {
    const QString path = folder + QStringLiteral("/PRTax.mdb");
    QFile::remove(path);
    Database database(path, Database::Create);
    LayoutSet layout;
    layout.Add<clsPRTaxRow>();
    layout.Add<TaxStatusRow>();
    layout.Add<TaxVariableRow>();
    layout.CreateTables(database);

    Transaction transaction(database);
    const QDir source(lists);
    QSet<QStringList> keys; // a copied row whose date was forgotten would change the taxes of the year before
    for (const QString& name : source.entryList({QStringLiteral("rates-*.tsv")})) {
        for (const QStringList& cells : ReadList(source.filePath(name), QStringLiteral("State"))) {
            const auto refuse = [&](const char* reason) {
                throw std::runtime_error(QStringLiteral("%1: \"%2\" %3")
                                             .arg(name, cells.join(u' '), QLatin1String(reason))
                                             .toStdString());
            };
            if (!IsTaxRow(cells)) refuse("is not written like the rows of 2010");
            if (keys.contains(cells.first(4))) refuse("has the date of another row for the same tax");
            keys << cells.first(4);
            clsPRTaxRow row(database);
            row.AddNew();
            for (int i = 0; i < int(row.Fields().size()); ++i) row.Fields()[size_t(i)]->Set(cells.at(i));
            row.Save();
        }
    }
    for (const QStringList& cells :
         ReadList(source.filePath(QStringLiteral("names.tsv")), QStringLiteral("Table"))) {
        if (cells.at(0) == QStringLiteral("Status"))
            AddName<TaxStatusRow>(database, cells);
        else
            AddName<TaxVariableRow>(database, cells);
    }
    transaction.Commit();
}
