#include "cb/clsCBInformation.h"

#include "jc/JobUse.h"

void ContractHeader::InitTotals() {
    const Rows rows = DataFile().Query(
        QStringLiteral("SELECT coalesce(sum(ScheduledValue), 0), coalesce(sum(PriorScheduledValue), 0), "
                       "coalesce(sum(PreviousWIP + WIPThisPeriod + MaterialsStored), 0), "
                       "coalesce(sum(MaterialsStored), 0), coalesce(sum(Retainage), 0), "
                       "coalesce(sum(iif(COID = '', 0, ScheduledValue)), 0), "
                       "coalesce(sum(iif(COID = '', 0, PriorScheduledValue)), 0) "
                       "FROM %1 WHERE CustomerID = ? AND ContractID = ?")
            .arg(TableName(lines)),
        {Customer(), Contract()});
    const auto sum = [&](int column) { return (*rows.begin())[column].ToMoney(); };
    ActualContractTotal = sum(0);
    ActualChangeOrders = sum(5);
    ActualBaseContract = sum(0) - sum(5);
    PreviousContractTotal = sum(1);
    PreviousChangeOrders = sum(6);
    PreviousBaseContract = sum(1) - sum(6);
    ActualCompletedStored = sum(2);
    // In cents: else both parts of the retainage could be rounded up.
    ActualMatRetainage = sum(3).Times(SMatRetainage() / 100);
    ActualWIPRetainage = sum(4) - ActualMatRetainage;
    PreviousCompletedStored = PriorCompleted();
    PreviousPrevApplications = PriorPreviousApp();
    PreviousWIPRetainage = PriorWIPRetainage();
    PreviousMatRetainage = PriorMatRetainage();
    ActualPrevApplications = PreviousCompletedStored - PreviousWIPRetainage - PreviousMatRetainage;
    PreviousPayment = ActualPrevApplications - PreviousPrevApplications;
    ActualPayment = ActualCompletedStored - ActualPrevApplications - ActualRetainage();
    BalanceToFinish = ActualContractTotal - ActualCompletedStored + ActualRetainage();
}

void clsCBInformation::ResetRetainages() {
    clsCBDetail row(DataFile());
    for (clsCBDetail& line : Each(row, "PrimaryKey", Customer(), Contract())) {
        line.Retainage = line.Figures().Retainage(WIPRetainage(), SMatRetainage());
        line.Save();
    }
}

static const UsesJobs contracts(UsesJobs::Contracts, R"(
    SELECT trim(CustomerID) || ' ' || trim(ContractID) FROM "CB Information" WHERE Job = ?1 AND ?2 = '')");
