#pragma once

#include "jc/JobEdit.h"
#include "shared/window/Window.h"

// What else is known of the job that is open: site, purchaser, lender, project and account.
class frmJobInfo : public Window {
public:
    explicit frmJobInfo(JobEdit& edited);

private:
    Form& MakePeople(); // gives the frame for the rest
    bool CheckProject();
    QString GiveUpQuestion() override { return GiveUpChanges(); }

    JobEdit& Edit;
    clsJCJob Job; // a copy until "OK"
    Form& General = MakePeople();
    Entry& Start = General.Date("fldJob23", "Job start", &Job.StartDate);
    Entry& Finish = General.Beside().Date("fldJob24", "Completion", &Job.FinishDate);
    Entry& Permit = General.Text("fldJob25", "Building permit number", &Job.BuildingPermit);
    Entry& SalesTax = General.Percent("fldJob26", "Sales tax rate", &Job.SalesTaxRate, -999.99, 999.99, 4);
    Entry& Project = General.Code("dcJC0", "Project", &Job.Project);
    Entry& Account = General.Account("dcJC1", "Default GL", &Job.Account);
    Entry& Method = General.Options("rbnJob", {"Percent Complete", "Completed contract"});
};

// The job's user-defined fields that have no place in the jobs window.
class frmJCUser : public Window {
public:
    explicit frmJCUser(clsJCJob& job);
    static bool HasFields();
};
