#pragma once

#include "shared/data/Record.h"

// A row of "PO Job Sequencing": the last number given to a purchase order of a job.
class clsPOJobSequencing : public Record {
public:
    explicit clsPOJobSequencing(Database& database = CompanyDatabase())
        : Record(database, "PO Job Sequencing", "clsPOJobSequencing") {}

    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<short> Sequence{this, "Sequence"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Job"}); }
};

// Who numbers purchase orders: the user, or the system in one sequence or in one for each job.
enum class PONumbering { Typed, System, Job };
PONumbering PONumberingNow();

// How a number that follows the job's code is written: 7 or 007.
enum class JobSuffix { Plain, ThreeDigits };

// The next number that no order has, to show; someone else may take it before this order is saved.
QString NextPONumber(const QString& job = {}, JobSuffix suffix = JobSuffix::Plain);
// The same for an order that is saved in the transaction that is open: nobody else gets it.
QString TakePONumber(const QString& job = {}, JobSuffix suffix = JobSuffix::Plain);
