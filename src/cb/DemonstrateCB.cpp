/*
 * Enters a contract with seven items through ContractEdit, bills its August work with
 * PaymentRequestRun, then adds a change order and the September work and leaves that request open.
 * Items holds the amounts, and Complete turns its percentages into work of the period. The order
 * matters, since September's figures build on what processing August has rolled forward.
 */
#include "cb/DemonstrateCB.h"

#include "cb/ContractEdit.h"
#include "cb/PaymentRequests.h"
#include "shared/Demonstrate.h"

namespace {

struct Item {
    const char *Number, *ChangeOrder, *Work;
    int Value;
    double August, September; // percent complete at the month's end
    int Stored;               // then, in September
};
const Item Items[] = {
    {"1", "", "General conditions", 6400, 40, 70, 0},
    {"2", "", "Demolition and disposal", 8200, 100, 100, 0},
    {"3", "", "Plumbing", 21500, 45, 80, 1900},
    {"4", "", "Electrical", 14300, 20, 65, 0},
    {"5", "", "Floor and wall tile", 18900, 0, 35, 4600},
    {"6", "", "Lockers and benches", 16800, 0, 0, 9800},
    {"7", "", "Painting", 5400, 0, 0, 0},
};

// The percentage covers work alone: it becomes WIPThisPeriod before the new materials go on the
// line, so those come on top. Plumbing in September: 80% of 21500 is 17200, less 9675 from August
// leaves 7525, and the 1900 stored bring it to 19100 completed.
void Complete(ContractEdit& edit, double Item::*percentage, bool stored) {
    clsCBDetail line(edit.Session.Data());
    for (const Item& item : Items) {
        Require(line.Read("=", edit.Contract.Customer(), edit.Contract.Contract(), item.Number));
        ScheduleFigures figures = line.Figures();
        figures.Complete(item.*percentage);
        line.WIPThisPeriod = figures.WIPThisPeriod;
        if (stored) line.MaterialsStored = Money(item.Stored);
        line.Retainage =
            line.Figures().Retainage(edit.Contract.WIPRetainage(), edit.Contract.SMatRetainage());
        Require(line.Save());
    }
    edit.Contract.InitTotals();
}

// Fits only August and months of 30 days.
void SetPeriod(clsCBInformation& contract, int month) {
    contract.PeriodFrom = QDate(2010, month, 1);
    contract.PeriodTo = QDate(2010, month, month == 8 ? 31 : 30);
    contract.DueDate = contract.PeriodTo().addDays(30);
}

void AddLine(ContractEdit& edit, const Item& item) {
    clsCBDetail& line = edit.Line;
    line.AddNew();
    line.Customer = edit.Contract.Customer;
    line.Contract = edit.Contract.Contract;
    line.ItemNo = item.Number;
    line.COID = item.ChangeOrder;
    line.Status = "N";
    line.Description = item.Work;
    line.ScheduledValue = Money(item.Value);
    Require(line.Save());
}

} // namespace

void DemonstrateCB() {
    ContractEdit edit;
    Require(edit.Open(QStringLiteral("SCHOOL"), QStringLiteral("LOCKER")));
    clsCBInformation& contract = edit.Contract;
    contract.Job = "3028";
    contract.ContractDate = QDate(2010, 6, 14);
    contract.ProjectNo = "0417";
    contract.Description = "Locker room renovation";
    contract.WIPRetainage = 10;
    contract.SMatRetainage = 5;
    contract.IncomeAccount = 30300;
    SetPeriod(contract, 8);
    for (const Item& item : Items) AddLine(edit, item);
    Complete(edit, &Item::August, false);
    Require(edit.Save());

    PaymentRequestRun run;
    run.Contracts = {{QStringLiteral("SCHOOL"), QStringLiteral("LOCKER")}};
    // Process also returns true when it has skipped the contract, so the count is checked as well.
    Require(run.Process() && run.Processed.size() == 1);

    // Processing has changed the contract and its lines on file, so they are opened again before
    // September is entered.
    Require(edit.Open(QStringLiteral("SCHOOL"), QStringLiteral("LOCKER")));
    SetPeriod(contract, 9);
    AddLine(edit, {"8", "1", "Stronger ventilation", 4250, 0, 0, 0});
    Complete(edit, &Item::September, true);
    Require(edit.Save());
}
