#pragma once

#include "ap/APLibrary.h"
#include <map>
#include <optional>

class clsAPCheck;

// Whether no invoice on the check waits for the process; says so otherwise.
bool MayVoidCheck(int number);

// Corrections of written checks, and checks to be voided. All of it or nothing.
struct APCheckChanges : APAccounts {
    struct Check { // as the user saw it
        int Number;
        QString Vendor;
        QDate Date;
        Money Amount;
        bool Printed = true;
    };
    struct Correction {
        Check Old;
        int Number;
        QDate Date;
        std::optional<bool> Printed; // where the user changed it: others may print meanwhile
    };
    QList<Correction> Corrections;
    // Each gives its money back to the cash account that it was posted to, unless one is given here.
    QList<Check> Voids;
    int CashOfVoids() const; // the account they all have; 0: several
    // Of the voids' postings; it becomes the processing date.
    QDate PostingDate;

    // False, with the reason, when nothing was changed. The caller holds the lock "M01S1F03".
    bool Process();

    // What it did
    int JobPayments = 0;     // job cost payments with a new check number, to be printed
    int Postings = 0;        // to the General Ledger
    bool IsOutdated = false; // a check was changed since it was listed: refused

private:
    void Find(clsAPCheck& check, const Check& listed);
    void CorrectAll();
    void Correct(const Correction& correction);
    void VoidAll();
};
