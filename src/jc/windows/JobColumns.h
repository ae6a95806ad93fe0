#pragma once

#include "shared/Messages.h"
#include "shared/window/EntryGrid.h"

// The columns in which a line tells where its cost goes, as lines of invoices, checks and time cards share
// them:
//
//     GridColumn& Job = Lines.Code("Job", &clsAPLine::Job);
//     GridColumn& Category = Lines.Code("Category", &clsAPLine::Category);
//     GridColumn& Class = Lines.Code("Class", &clsAPLine::Class);
//     GridColumn& Account = Lines.Account("Account", &clsAPLine::Account);
//     GridColumn& Description = Lines.Text("Description");
//     …
//     SetUpJobColumns({.Job = Job, .Category = Category, .Class = &Class, .Account = Account,
//                      .Description = &Description, .NewClass = [this] { return …; }});
//
// The columns offer the codes on file and tell their names; a job or category that is not on file is added on the
// spot or refused. Category and class are passed over until there is a job and a category, the job proposes
// the account, also when it is corrected, and the account must be one for posting or blank. What a line must
// have is for the grid's CheckRow.
struct JobColumns {
    GridColumn& Job;
    GridColumn& Category;
    GridColumn* Class = nullptr;
    GridColumn& Account;
    GridColumn* Description = nullptr;      // the account's name
    std::function<QString()> NewClass = {}; // the letter proposed
    bool NewJobEmptiesCategory = false;     // else a category stays that the new job has too
    QString NotPosting =
        QStringLiteral("%1 is not a posting account in the General Ledger.  Please choose from "
                       "the list.");
    QString Title = ProgramTitle; // of that message
};
void SetUpJobColumns(const JobColumns& columns);

// Before the lines are saved: asks about jobs and categories that were deleted while the entry was open,
// whether to add them again. False, and the cursor is there, when another one is to be chosen. Lines that
// were stored as they are now don't count; the query gives their jobs and categories.
bool LinesAreOnFile(EntryGrid& lines, const GridColumn& job, const GridColumn& category, const Rows& stored);
