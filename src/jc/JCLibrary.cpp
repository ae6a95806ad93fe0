#include "jc/JCLibrary.h"

#include "gl/GLLibrary.h"
#include "jc/clsJCClass.h"
#include "jc/clsJCJob.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/data/Files.h"
#include "shared/data/Layouts.h"
#include "shared/values/RangeList.h"
#include "shared/values/Spread.h"
#include <QDir>
#include <QFileInfo>
#include <QRegularExpression>

namespace {

const CodeList& DefaultClasses() {
    static const CodeList classes{{"L", "Labor"},     {"M", "Material"},     {"S", "Subcontract"},
                                  {"E", "Equipment"}, {"C", "Change Order"}, {"O", "Other"}};
    return classes;
}

} // namespace

QString CostClassName(const QString& letter) {
    for (const CodeAndName& known : DefaultClasses())
        if (letter.compare(known.Code, Qt::CaseInsensitive) == 0) return known.Name;
    return {};
}

QString CostClassNames(const QStringList& letters) {
    QStringList names;
    for (const QString& letter : letters) names << CostClassName(letter);
    return names.join(QStringLiteral(", "));
}

void SeedCostClasses(Database& database) {
    clsJCClass row(database);
    for (int i = 0; i < DefaultClasses().size(); ++i) {
        if (row.Read("=", i + 1)) continue;
        row.AddNew();
        row.Class = short(i + 1);
        row.Code = DefaultClasses()[i].Code;
        row.Name = DefaultClasses()[i].Name;
        row.Save();
    }
}

CodeList LoadCostClasses() {
    CodeList classes = DefaultClasses();
    clsJCClass row;
    for (const clsJCClass& known : Each(row))
        if (known.Class() >= 1 && known.Class() <= classes.size() && !known.Code().isEmpty())
            classes[known.Class() - 1] = {known.Code(), known.Name()};
    return classes;
}

bool JobInList(const QString& list, const QString& job) {
    return KeyInRangeList(list, job, 6);
}

// NOT INDEXED, since nearly all invoices are processed: an index would look up each of them.
RetainageToCome::RetainageToCome() {
    for (const Values& row : CompanyDatabase().Query(QStringLiteral(R"(
            SELECT c.Job, c.Category, sum(l."Retainage amount"), sum(l.Amount), i."Retainage amount",
                i.Gross + i.Adjustment - i."Retainage amount",
                EXISTS (SELECT 1 FROM main."AP Lines" AS other WHERE other.Vendor = i.Vendor
                    AND other.Invoice = i.Invoice AND other.Type = 1 AND other.Account <> 0 AND other.Job <> ''),
                coalesce(d."Typed amount", 0)
            FROM main."AP Invoices" AS i NOT INDEXED JOIN main."AP Lines" AS l USING (Vendor, Invoice, Type)
            JOIN main."JC Categories" AS c USING (Job, Category)
            LEFT JOIN main."JC Detail" AS d USING (Job, Category, Class, Vendor, Invoice)
            WHERE i.Type = 1 AND i."Retainage amount" <> 0 AND NOT l."Retainage released"
            GROUP BY l.Vendor, l.Invoice, l.Job, l.Category, l.Class)"))) {
        // Costs that only repeat what the ledger's lines charge hold back as much as the whole invoice.
        const Money amount = row[6].ToBool()
                                 ? row[2].ToMoney()
                                 : ShareOf(row[4].ToMoney(), row[3].ToMoney(), row[5].ToMoney()).Rounded();
        // What was typed over a cost already isn't charged again.
        held[{row[0].ToText(), row[1].ToText()}] += amount - Within(row[7].ToMoney(), amount);
    }
    held.removeIf([](const auto& category) { return category.value().IsZero(); });
}

bool RetainageToCome::IsAnyOf(const QString& jobs, const QString& categories) const {
    const auto keys = held.keys();
    return std::any_of(keys.begin(), keys.end(), [&](const auto& key) {
        return JobInList(jobs, key.first) && KeyInRangeList(categories, key.second, 6);
    });
}

QString WaitingCosts(const QString& jobs, const QString& categories) {
    SqlCondition charging{QStringLiteral("Source = 'GJ' AND Job <> '' AND Category <> '' AND Class <> '' AND "
                                         "Vendor <> '' AND Invoice <> ''"),
                          {}};
    charging &= RangeListToSQL(QStringLiteral("Job"), jobs, 6);
    charging &= RangeListToSQL(QStringLiteral("Category"), categories, 6);
    const Value waiting = CompanyDatabase().QueryValue(
        QStringLiteral(R"(SELECT count(*) FROM main."GL Postings" WHERE )") + charging.Text, charging.Bound);
    return NotIncluded({{"postings", int(waiting.ToInt())}});
}

void SumCategories(Database& database, const QString& job) {
    database.Execute(
        QStringLiteral(R"(UPDATE "JC Categories" AS c SET Actual = (SELECT coalesce(sum(Amount), 0) )"
                       R"(FROM "JC Detail" AS d WHERE d.Job = c.Job AND d.Category = c.Category) )"
                       R"(WHERE Job = ?)"),
        {job});
}

void RefreshCategoryTotals(bool announce) {
    const QString title = QStringLiteral("Recalculating Category Totals");
    bool complete = false;
    const bool committed = RunInTransaction(CompanyDatabase(), title, [&] {
        complete = true;
        const Rows jobs = CompanyDatabase().Query(
            QStringLiteral(R"(SELECT Job, max(Category) FROM "JC Categories" GROUP BY Job ORDER BY Job)"));
        Progress progress(title, jobs.Count(), true);
        for (int i = 0; i < jobs.Count(); ++i) {
            const Values& job = jobs[i];
            SumCategories(CompanyDatabase(), job[0].ToText());
            if (progress.Advance() || i + 1 == jobs.Count()) continue;
            complete = false;
            AppMsgBox(QStringLiteral("Recalculating Category Totals is not complete.\n\n"
                                     "Only those categories through Job %1, Category %2 have been "
                                     "recalculated.\nYou may run this process again later to complete the "
                                     "recalculation.")
                          .arg(job[0].ToText().trimmed(), job[1].ToText().trimmed()),
                      InformationIcon, title);
            break;
        }
    });
    if (committed && complete && announce) AppMsgBox(QStringLiteral("Category totals are now current."));
}

Database& JobArchiveDatabase() {
    static Database archive;
    return archive;
}

bool OpenJobArchive(const QString& file) {
    const auto refuse = [](const QString& name) {
        AppMsgBox(QStringLiteral("%1 is a reserved file.  Please use another name for your Job Cost data.")
                      .arg(name),
                  InformationIcon, QStringLiteral("Job Cost Archives"));
        return false;
    };
    for (const QString& reserved : {QStringLiteral("TWArch.mdb"), QStringLiteral("twblank.mdb")})
        if (file.contains(reserved, Qt::CaseInsensitive)) return refuse(reserved);
    const QString path = FindFile(file), name = QFileInfo(path).fileName();
    // "Sep10-1.mdb" is a month's archive of the General Ledger, which has the same tables, unless it holds
    // jobs.
    static const QRegularExpression month(
        QStringLiteral("^(jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)\\d\\d-\\d+\\.mdb$"),
        QRegularExpression::CaseInsensitiveOption);
    const bool isOfMonth = month.match(name).hasMatch();
    if (isOfMonth && !QFileInfo::exists(path)) return refuse(name);
    Database& archive = JobArchiveDatabase();
    try {
        if (!QFileInfo::exists(path))
            CopyWhole(FindFile(ProgramFolder() + QStringLiteral("/TWArch.MDB")), path);
        archive.Open(path);
        // A company's books, this one's too, must never be taken for an archive.
        if (archive.HasTable(QStringLiteral("Control Information")) ||
            (isOfMonth &&
             archive.QueryValue(QStringLiteral(R"(SELECT 1 FROM "JC Jobs" LIMIT 1)")).IsNull())) {
            archive.Close();
            return refuse(name);
        }
        CheckArchiveVersion(archive);
        return true;
    } catch (const DatabaseError& problem) {
        archive.Close();
        AppMsgBox(QStringLiteral("Cannot open or create %1.  Error %2 %3")
                      .arg(QDir::toNativeSeparators(path))
                      .arg(problem.Code())
                      .arg(problem.Text()));
        return false;
    }
}
