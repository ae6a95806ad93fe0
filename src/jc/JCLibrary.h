#pragma once

#include "shared/data/Record.h"
#include <QMap>

// What the whole system asks of Job Cost besides its records. FormatJobNumber, the typed form of job,
// category and project codes, lies with the other code forms in shared/values/Values.h.

// The cost classes: labor, material, subcontract, equipment, change order, other.
inline const QString CostClassLetters = QStringLiteral("LMSECO");
QString CostClassName(const QString& letter);       // "" for any other letter
QString CostClassNames(const QStringList& letters); // "Labor, Material"
void SeedCostClasses(Database& database);           // adds the default rows that are missing
CodeList LoadCostClasses(); // the company's six classes, in the order of CostClassLetters

// Whether a range list ("1, 5-9, AAA-ZZZ"; empty for all) takes the job.
bool JobInList(const QString& list, const QString& job);

// What processed invoices still hold back from subcontractors: costs that come with its release.
class RetainageToCome {
public:
    RetainageToCome(); // as the invoices stand now
    Money Of(const QString& job, const QString& category) const { return held.value({job, category}); }
    bool IsAnyOf(const QString& jobs, const QString& categories = {}) const; // which are range lists

private:
    QMap<std::pair<QString, QString>, Money> held;
};

// "Not included: unprocessed postings (2)" while journal postings wait that will charge these jobs and categories,
// which are range lists; else "".
QString WaitingCosts(const QString& jobs, const QString& categories = {});

// Makes the actual costs of a job's categories the sums of their details; then those of all jobs, for which the
// caller holds the lock "M10S0F05".
void SumCategories(Database& database, const QString& job);
void RefreshCategoryTotals(bool announce);

// The open job-cost archive: a file of whole jobs. Opening makes a new one where there is no file; it
// refuses, with a message, what holds other books. The caller holds the lock "M10S0F04".
Database& JobArchiveDatabase();
bool OpenJobArchive(const QString& file);
