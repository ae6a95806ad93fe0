#pragma once

#include "bank/BankReconciliation.h"
#include "shared/window/Window.h"

// A journal entry between the cash account of a bank account and another one, found on its statement.
class frmBankPosting : public Window {
public:
    explicit frmBankPosting(BankReconciliation& statement);

private:
    bool Accept();

    BankReconciliation& Statement;
    QLabel* Explanation = Body().Note(
        QStringLiteral("Two postings will be generated.  One will be to the Cash account.  The other will be "
                       "to the account entered below.\nUse a minus sign for what the bank has charged."));
    Entry& Cash = Body().Display("txtCash", "Cash account");
    Entry& Account = Body().Account("fldAccount", "Account");
    Entry& Date = Body().Date("fldDate", "Date");
    Entry& Reference = Body().Text("fldReference", "Reference").Size(11);
    Entry& Description = Body().Text("fldDescription", "Description").Size(50);
    Entry& Amount = Body().Amount("fldAmount", "Amount").Keys(KeyFilter::SignedAmount);
};
