#pragma once

#include "bank/BankReconciliation.h"
#include "shared/window/Window.h"

// A journal entry between the cash account of a bank account and another one, found on its statement.
class frmBankPosting : public Window {
public:
    // How a check or deposit that the books lack comes into the statement's lists, once it is entered
    static constexpr const char* ListAgain = "Then choose \"Reconcile Bank Account\" and press \"Begin "
                                             "Reconciliation\" again.  It is listed, and your marks stay.";

    explicit frmBankPosting(BankReconciliation& statement);

private:
    bool Accept();

    BankReconciliation& Statement;
    QLabel* Explanation = Body().Note(
        QStringLiteral("Two postings will be generated.  One will be to the Cash account.  The other will be "
                       "to the account entered below.\nUse a minus sign for what the bank has charged."));
    QLabel* Missing = Body().Note(
        QStringLiteral(
            "Leave the statement open if a check or deposit is missing from its lists.  Don't add it "
            "here, or its invoice stays open.  Press \"Cancel\" below, and enter a check in \"Quick "
            "Checks\", a paycheck in \"Handwritten Check\", a deposit in \"Receipts\".  %1\nA paycheck "
            "that replaces a lost one isn't entered: mark the lost one.")
            .arg(QLatin1String(ListAgain)));
    Entry& Cash = Body().Display("txtCash", "Cash account");
    Entry& Account = Body().Account("fldAccount", "Account");
    Entry& Date = Body().Date("fldDate", "Date");
    Entry& Reference = Body().Text("fldReference", "Reference").Size(11);
    Entry& Description = Body().Text("fldDescription", "Description").Size(50);
    Entry& Amount = Body().Amount("fldAmount", "Amount").Keys(KeyFilter::SignedAmount);
};
