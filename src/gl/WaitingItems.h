#pragma once

#include "shared/data/Database.h"
#include <QDate>
#include <functional>

// What was entered for the open month and would change a report on accounts if it were processed.
struct WaitingItems {
    using LineOf = std::function<int(int account)>; // where the report counts an account; 0: nowhere
    // Adds those of a company's books.
    void Count(Database& company, const QDate& month, const LineOf& lineOf);

    int Postings = 0, Invoices = 0, Bills = 0;
};
