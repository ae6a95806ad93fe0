#pragma once

#include "shared/window/Window.h"

class clsPRHistory;

// The accounts to which a payroll run posts, and how the employer's taxes reach the jobs. OK saves them with
// the run and in Control Information, unless the run is stored later, as a handwritten check.
class frmPRAccounts : public Window {
public:
    explicit frmPRAccounts(clsPRHistory& run, bool saves = true);

private:
    Entry& Account(Form& form, const QString& label);
    bool ToJobs() const { return Overhead->Index() == 0; }
    void EnableOverhead();
    bool IsValid();
    bool Accept();
    QString GiveUpQuestion() override { return GiveUpChanges(); }

    struct AccountBox {
        Entry* Box;
        QList<Field<int>*> Fields; // the first one is shown; the others follow, unless they are different
    };
    clsPRHistory& run;
    const bool saves;
    QList<AccountBox> accounts;
    Entry *Overhead, *Where, *Category, *Class, *JobOverhead;
};
