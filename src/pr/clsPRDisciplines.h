#pragma once

#include "pr/PRLibrary.h"

// A row of "PR Disciplines": a disciplinary or safety warning given to an employee.
class clsPRDisciplines : public PRDatedRow {
public:
    explicit clsPRDisciplines(Database& database = CompanyDatabase())
        : PRDatedRow(database, "PR Disciplines", "clsPRDisciplines") {}

    Field<QString> ActionType{this, "Type", 50};
    Field<QString> Description{this, "Description"};
    Field<QString> Document{this, "Document", 255};
};
