#pragma once

#include "pr/PRLibrary.h"

// A row of "PR Reviews": a review of an employee, with what it granted.
class clsPRReviews : public PRDatedRow {
public:
    explicit clsPRReviews(Database& database = CompanyDatabase())
        : PRDatedRow(database, "PR Reviews", "clsPRReviews") {}

    Field<QString> Description{this, "Description"};
    Field<Money> Pay{this, "Pay"};
    Field<Money> Bonus{this, "Bonus"};
    Field<QString> Document{this, "Document", 255};
};
