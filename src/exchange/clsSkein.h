#pragma once

#include "shared/data/Record.h"

// What the scheduling program last reported of an activity; its code is that of a job's cost category.
class clsSkeinActivity : public Record {
public:
    explicit clsSkeinActivity(Database& database = CompanyDatabase())
        : Record(database, "Skein Activities", "clsSkeinActivity") {}

    Field<QString> Activity{this, "Activity", 6, Key<6>};
    Field<QString> Name{this, "Name", 50};
    Field<QString> Milestone{this, "Milestone", 6, Key<6>};

    static QString MakeExportFileName(); // for a document sent to scheduling

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Activity"}); }
};

class clsSkeinMilestone : public Record {
public:
    explicit clsSkeinMilestone(Database& database = CompanyDatabase())
        : Record(database, "Skein Milestones", "clsSkeinMilestone") {}

    Field<QString> Milestone{this, "Milestone", 6, Key<6>};
    Field<QString> Name{this, "Name", 50};
    Field<QDate> EventDate{this, "EventDate"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Milestone"}); }
};
