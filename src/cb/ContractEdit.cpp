#include "cb/ContractEdit.h"

#include "ar/ARLibrary.h"
#include "cb/clsCBProcessed.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"

ContractEdit::ContractEdit() : Contract(Session.Data()), Line(Session.Data()) {}

void ContractEdit::Close() {
    Session.Clear();
    Contract.AddNew();
    Line.AddNew();
    isOpen = isNew = false;
}

bool ContractEdit::Open(const QString& customer, const QString& contract) {
    Close();
    const QString ofContract = QStringLiteral("CustomerID = ? AND ContractID = ?");
    const Values key{FormatKey(customer, 6), FormatKey(contract, 6)};
    if (!Session.Load({RowsOf<clsCBInformation>(ofContract, key), RowsOf<clsCBDetail>(ofContract, key)},
                      CBTitle))
        return false;
    isNew = !Contract.Read("=", customer, contract);
    if (isNew) {
        ControlInfo().Read();
        Contract.AddNew();
        Contract.Customer = customer;
        Contract.Contract = contract;
        Contract.ContractDate = ControlInfo().SysDate();
        Contract.ApplicationNo = 1;
        Contract.LinkToAR = true;
        for (const auto& [known, used] : BillAccounts(ControlInfo(), Contract))
            if (used != &Contract.IncomeAccount || ControlInfo().DefaultARIncomeAccount()) *used = *known;
        if (!Contract.Save()) return false; // its lines need it
    }
    accounts.Note(BillAccounts(ControlInfo(), Contract));
    if (Contract.Processed()) ProposeNextPeriod();
    Contract.InitTotals();
    return isOpen = true;
}

// The period of the next application follows the last one: after whole months as many, after one or two weeks as many
// days, after half a month the other half, else until the same day of the next month.
void ContractEdit::ProposeNextPeriod() {
    const QDate from = Contract.PeriodFrom(), to = Contract.PeriodTo(), next = to.addDays(1);
    if (!from.isValid() || !to.isValid() || from > to) return;
    int months = 1;
    while (from.addMonths(months) < next) ++months;
    const auto later = [&months](const QDate& date) {
        const QDate moved = date.addMonths(months);
        return date.day() == date.daysInMonth() ? moved.addDays(moved.daysInMonth() - moved.day()) : moved;
    };
    const qint64 days = from.daysTo(next);
    const bool isFirstHalf = from.day() == 1 && days == 15,
               isSecondHalf = from.day() == 16 && next.day() == 1 && days <= 16;
    const bool byDays = isFirstHalf || isSecondHalf || days == 7 || days == 14;
    QDate end;
    if (from.addMonths(months) == next) {
        end = next.addMonths(months).addDays(-1);
    } else if (byDays) {
        end = isFirstHalf ? to.addDays(to.daysInMonth() - 15) : to.addDays(isSecondHalf ? 15 : days);
    } else {
        months = 1;
        end = later(to);
    }
    if (const QDate due = Contract.DueDate(); due.isValid())
        Contract.DueDate = byDays ? due.addDays(to.daysTo(end)) : later(due);
    Contract.PeriodFrom = next;
    Contract.PeriodTo = end;
}

void ContractEdit::ApplyRates() {
    Contract.ResetRetainages();
    Contract.InitTotals();
}

Money ContractEdit::BilledOf(Bookmark row) {
    clsCBDetail line(Session.Data());
    if (!line.GoTo(row)) return {};
    if (line.PrevApplications()) return line.PrevApplications();
    return line.PreviousWIP() - line.PreviousWIP().Times(Contract.WIPRetainage() / 100); // from before
}

Money ContractEdit::BilledAgain() {
    Money before;
    if (Contract.PriorCompleted() || clsCBProcessed().Read("=", Contract.Customer(), Contract.Contract()))
        return before;
    clsCBDetail row(Session.Data());
    for (const clsCBDetail& line : Each(row)) before += line.PreviousWIP();
    return before;
}

bool ContractEdit::HasItem(const QString& itemNo, Bookmark otherThan) {
    clsCBDetail line(Session.Data());
    return line.Read("=", Contract.Customer(), Contract.Contract(), itemNo) && line.BookMark() != otherThan;
}

bool ContractEdit::Save() {
    Contract.Processed = 0;
    SetEntered(Contract);
    const auto wait = [this] { // the request on file may have been processed meanwhile
        clsCBInformation stored;
        stored.GoTo(Session.CompanyRow(Contract));
        stored.Processed = 0;
        stored.Save();
    };
    if (!Contract.SaveMoved() || !Session.Save(CBTitle, wait)) return false;
    ControlInfo().UpdateIfFree([this](clsControlInfo& defaults) {
        accounts.KeepChanged(BillAccounts(defaults, Contract), KeepsIncomeAccount(defaults));
    });
    Close();
    return true;
}

bool ContractEdit::Delete() {
    if (!isNew && !clsCBInformation().Delete(Contract.Customer(), Contract.Contract())) return false;
    Close();
    return true;
}

bool HasUnprocessedContract() {
    return CompanyDatabase()
        .QueryValue(R"(SELECT EXISTS (SELECT 1 FROM "CB Information" WHERE Processed = 0))")
        .ToBool();
}

bool HasCompletedContract() {
    clsCBInformation row;
    for (clsCBInformation& contract : Each(row)) {
        contract.InitTotals();
        if (contract.BalanceToFinish.IsZero()) return true;
    }
    return false;
}

bool ContractCopy::Run() const {
    bool copied = false;
    return RunInTransaction(
               CompanyDatabase(), CBTitle,
               [&] {
                   clsCBInformation old, contract;
                   copied =
                       old.Read("=", OldCustomer, OldContract) && !contract.Read("=", Customer, Contract);
                   if (!copied) return;
                   contract.Assign(old);
                   contract.Customer = Customer;
                   contract.Contract = Contract;
                   if (!Job.trimmed().isEmpty()) contract.Job = Job;
                   contract.Operation = 0;
                   for (Field<QDate>* date : {&contract.PeriodFrom, &contract.PeriodTo, &contract.DueDate})
                       *date = QDate(); // those of the old one are long over
                   contract.ApplicationNo = 1;
                   contract.Processed = 0;
                   for (Field<Money>* prior : {&contract.PriorCompleted, &contract.PriorPreviousApp,
                                               &contract.PriorWIPRetainage, &contract.PriorMatRetainage})
                       *prior = Money();
                   SetEntered(contract);
                   contract.Save();
                   clsCBDetail row, line;
                   for (const clsCBDetail& from : Each(row, "PrimaryKey", old.Customer(), old.Contract())) {
                       if (from.IsChangeOrder() && !ChangeOrders) continue;
                       line.Assign(from);
                       line.Customer = Customer;
                       line.Contract = Contract;
                       line.Status = "N";
                       line.Processed = line.Temp = 0;
                       for (Field<Money>* billed :
                            {&line.PriorScheduledValue, &line.PreviousWIP, &line.WIPThisPeriod,
                             &line.MaterialsStored, &line.Retainage, &line.PriorRetainage,
                             &line.PrevApplications, &line.CurApplication})
                           *billed = Money();
                       line.Save();
                   }
               }) &&
           copied;
}
