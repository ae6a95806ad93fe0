#pragma once

// How the customers' sales totals go into the next sales year.
enum class CustomerYearEnd {
    RollOver,  // what was invoiced in the year that ends becomes last year's
    KeepTotals // all are correct
};

// Advances the sales year by one. False, with the reason, when nothing was changed. Never inside a
// transaction.
bool ProcessCustomerYearEnd(CustomerYearEnd choice);
