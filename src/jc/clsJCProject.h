#pragma once

#include "shared/data/Record.h"

// A row of "JC Projects": what jobs are grouped under. A save at a bookmark can give it another number, which
// its jobs and their categories then take too.
class clsJCProject : public Record {
public:
    explicit clsJCProject(Database& database = CompanyDatabase())
        : Record(database, "JC Projects", "clsJCProject") {}

    Field<QString> Project{this, "Project", 6}; // as handed over: windows put it in typed form
    Field<QString> Name{this, "Name", 50};

    CodeList List() { return ListCodes(Project, Name, false); }

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Project"}); }
    void Store(Bookmark at) override;
};
