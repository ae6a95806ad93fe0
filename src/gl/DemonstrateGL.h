#pragma once

// Gives the demonstration company its chart of accounts with budgets, and 23 closed months of a contractor's
// business. September 2010 is open then, with journal postings that wait to be processed.
//
// Payables and receivables stand at zero when it opens, so that what their own demonstrations enter agrees with
// the General Ledger.
void DemonstrateGL();
