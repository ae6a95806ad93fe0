#pragma once

#include "shared/values/Money.h"
#include <QString>

// How postings become balances.

// The unprocessed postings of the open month by source.
struct GLWaitingPostings {
    int AP = 0, AR = 0, PR = 0, GJ = 0;
    bool WithJobs = false; // a journal posting will also go to job cost
    int Total() const { return AP + AR + PR + GJ; }
};
GLWaitingPostings CountGLPostings();
bool IsGLOpenMonthValid(); // as Control Information has it

// Moves so many of each source's open-month postings, the oldest first, into their accounts' balances and the
// month's archive, and writes the job costs of journal postings. All of it or nothing; 0 leaves a source
// alone. The caller holds a lock on the General Ledger and is in no transaction.
//
// A module that has written a batch calls EndGLBatch (GLBatch.h), which takes all that wait of its source.
bool ProcessGLPostings(int ap, int ar, int pr, int gj);

// Before that many journal postings are processed: when they don't balance, somebody may still be entering
// the other side. Says by how much and who it is, and asks.
bool MayProcessJournal(int count);

// Total accounts become the sum of the posting accounts from their "Subtotal from" up to themselves, those of
// the other normal balance subtracted.
bool RecalculateTotalAccounts(bool allMonths);
