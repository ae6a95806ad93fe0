#include "cb/windows/ContractParts.h"

#include "ar/clsARCustomer.h"
#include "cb/PaymentRequests.h"
#include "cb/clsCBProcessed.h"
#include "shared/report/clsReport.h"
#include "shared/values/RangeList.h"
#include "shell/windows/Shell.h"

// Contracts, and the customers who have some. Those of several customers under one code are chosen
// together.

static const CodeSource contracts(Codes::Contracts, [](const CodeContext& context) {
    const SqlCondition ofCustomers = RangeListToSQL(QStringLiteral("CustomerID"), context.Customer, 6);
    CodeList found;
    for (const Values& row : CompanyDatabase().Query(
             QStringLiteral(R"(SELECT ContractID, CASE COUNT(*) WHEN 1 THEN Description )"
                            R"(ELSE GROUP_CONCAT(TRIM(CustomerID) || ': ' || Description, '; ') END )"
                            R"(FROM "CB Information" %1 GROUP BY ContractID ORDER BY ContractID)")
                 .arg(ofCustomers.Text.isEmpty() ? QString() : QStringLiteral("WHERE ") + ofCustomers.Text),
             ofCustomers.Bound))
        found.append({row[0].ToText(), row[1].ToText()});
    return found;
});

static const CodeSource customers(Codes::Customers, CodeContext::CB, [](const CodeContext&) {
    CodeList found;
    clsARCustomer customer;
    for (const Values& row :
         CompanyDatabase().Query(R"(SELECT DISTINCT CustomerID FROM "CB Information" ORDER BY CustomerID)"))
        found.append({row[0].ToText(), customer.Read("=", row[0].ToText()) ? customer.Name() : QString()});
    return found;
});

PaymentSummary::PaymentSummary(Form& form, bool mayCorrect)
    : figures(form.Figures()), priorDate(figures.Display("txtPriorDate", QStringLiteral("Prior, current"))),
      currentDate(figures.Beside().Display("txtCurrentDate", {})) {
    const QStringList names = {QStringLiteral("Base Contract"),      QStringLiteral("Change Orders"),
                               QStringLiteral("Contract Total"),     QStringLiteral("Completed && Stored"),
                               QStringLiteral("Prev Applications"),  QStringLiteral("WIP Retainage"),
                               QStringLiteral("S. Matl. Retainage"), QStringLiteral("Payment Application")};
    for (int i = 0; i < names.size(); ++i) {
        const bool isTyped = mayCorrect && i >= 3 && i <= 6;
        const QByteArray name = "fldPrior" + QByteArray::number(i);
        Entry& prior =
            isTyped ? figures.Amount(name.constData(), names[i]) : figures.Total(name.constData(), names[i]);
        if (isTyped)
            prior.Check([this] {
                Corrected();
                return true;
            });
        Entry& current = figures.Beside().Total(("txtCurrent" + QByteArray::number(i)).constData(), {});
        for (Entry* amount : {&prior, &current})
            amount->Characters(12); // the contract's window has little room
        rows.append(Row{&prior, &current});
    }
}

void PaymentSummary::Show(const ContractHeader& contract, const QDate& prior, const QDate& current) {
    const auto dated = [](const QDate& date) {
        return date.isValid() ? DateText(date) : QStringLiteral("00/00/00");
    };
    priorDate.SetText(dated(prior));
    currentDate.SetText(dated(current));
    const std::pair<Money, Money> amounts[] = {
        {contract.PreviousBaseContract, contract.ActualBaseContract},
        {contract.PreviousChangeOrders, contract.ActualChangeOrders},
        {contract.PreviousContractTotal, contract.ActualContractTotal},
        {contract.PreviousCompletedStored, contract.ActualCompletedStored},
        {contract.PreviousPrevApplications, contract.ActualPrevApplications},
        {contract.PreviousWIPRetainage, contract.ActualWIPRetainage},
        {contract.PreviousMatRetainage, contract.ActualMatRetainage},
        {contract.PreviousPayment, contract.ActualPayment}};
    for (int i = 0; i < rows.size(); ++i) {
        rows[i].Prior->SetAmount(amounts[i].first);
        rows[i].Current->SetAmount(amounts[i].second);
    }
}

void PaymentSummary::Clear() {
    for (Entry* date : {&priorDate, &currentDate}) date->SetText(QStringLiteral("00/00/00"));
    for (const Row& row : std::as_const(rows)) {
        row.Prior->Clear();
        row.Current->Clear();
    }
}

void PaymentSummary::TakePrior(ContractHeader& contract) const {
    contract.PriorCompleted = rows[3].Prior->Amount();
    contract.PriorPreviousApp = rows[4].Prior->Amount();
    contract.PriorWIPRetainage = rows[5].Prior->Amount();
    contract.PriorMatRetainage = rows[6].Prior->Amount();
}

ContractWindow::ContractWindow(const QString& caption, const QString& actionName, const QString& action)
    : Window(caption) {
    RefusalTitle = CBTitle;
    Period.Characters(24);
    for (Entry* account : {&Receivables, &Cash, &Retained, &Income, &SalesTax}) account->Characters(7);
    ToReceivables.Enable(false);
    Description.Characters(50);
    Customer.List(Codes::Customers).ShowName().Check([this] { return CheckCustomer(); });
    Code.List(Codes::Contracts, [this] { return CodeContext{.Customer = Customer.Text()}; }).Check([this] {
        return CheckContract();
    });
    btnAct = Button(actionName.toLatin1().constData(), action, [this] {
        Act();
        Clear();
    });
    btnCancel = Button("btnCancel", QStringLiteral("&Cancel"), [this] { Clear(); });
    Button("btnCalculator", QStringLiteral("Calc&ulator"), ShowCalculator)->setFocusPolicy(Qt::ClickFocus);
    ExitButton("btnExit", QStringLiteral("E&xit"));
    Clear();
}

void ContractWindow::Clear() {
    Contract.AddNew();
    for (const auto& entry : Entries()) entry->Clear();
    Summary.Clear();
    for (Entry* key : {&Customer, &Code}) key->Enable();
    btnAct->setEnabled(false);
    btnCancel->setEnabled(false);
    Customer.Focus();
}

void ContractWindow::UserChanged() {
    btnCancel->setEnabled(true);
}

bool ContractWindow::CheckCustomer() {
    if (Customer.IsBlank() || clsARCustomer().Read("=", Customer.Text())) return true;
    return Refuse(Customer.Text().trimmed() + QStringLiteral(" is not on customer file."));
}

bool ContractWindow::CheckContract() {
    if (Code.IsBlank()) return true;
    if (Customer.IsBlank()) {
        Customer.Focus();
        return true;
    }
    if (!Contract.Read("=", Customer.Text(), Code.Text()))
        return Refuse(QStringLiteral("Contract not in file."));
    ShowContract();
    return true;
}

void ContractWindow::ShowContract() {
    Contract.InitTotals();
    for (Entry* key : {&Customer, &Code}) key->Enable(false);
    Job.SetText(Contract.Job().trimmed());
    Date.SetDate(Contract.ContractDate());
    Project.SetText(Contract.ProjectNo());
    Architect.SetText(Contract.Architect().trimmed());
    // The number of the period shown: once it is processed, the number is already the next one's.
    Application.SetText(QString::number(Contract.ApplicationNo() - (Contract.Processed() ? 1 : 0)));
    Period.SetText(
        QStringLiteral("%1 to %2").arg(DateText(Contract.PeriodFrom()), DateText(Contract.PeriodTo())));
    Due.SetDate(Contract.DueDate());
    WIPRate.SetText(PercentageText(Contract.WIPRetainage(), 2));
    MaterialsRate.SetText(PercentageText(Contract.SMatRetainage(), 2));
    Balance.SetText(Contract.BalanceToFinish.ToText());
    RetainageInvoice.SetText(Contract.LinkToAR() ? CBInvoiceNumber(Contract.Contract()) : QString());
    Description.SetText(Contract.Description());
    for (const auto& [shown, account] : {std::pair{&Receivables, &Contract.ARAccount},
                                         {&Cash, &Contract.CashAccount},
                                         {&Retained, &Contract.RetAccount},
                                         {&Income, &Contract.IncomeAccount},
                                         {&SalesTax, &Contract.TaxAccount}})
        shown->SetText(account->Text());
    ToReceivables.SetChecked(Contract.LinkToAR());
    clsCBProcessed last;
    const bool isBilled = last.Read("=", Contract.Customer(), Contract.Contract());
    if (Contract.Processed())
        Summary.Show(Contract, Contract.PeriodTo(), QDate::currentDate());
    else
        Summary.Show(Contract, isBilled ? last.PeriodTo() : QDate(), Contract.PeriodTo());
    ShowMore();
    btnAct->setEnabled(true);
    btnCancel->setEnabled(true);
    btnAct->setFocus();
}

bool ContractReport::HasWaiting() const {
    clsCBInformation row;
    for (const clsCBInformation& contract : Each(row))
        if (!contract.Processed() && KeyInRangeList(Customers.List(), contract.Customer(), 6) &&
            KeyInRangeList(Contracts.List(), contract.Contract(), 6))
            return true;
    return false;
}

bool ContractReport::PrintContracts(const QString& form, int destination, const QString& condition) {
    clsReport report;
    InitReport(report, form);
    clsCBFigures& figures = report.WorkTable<clsCBFigures>();
    clsCBInformation row;
    for (clsCBInformation& contract : Each(row)) figures.Add(contract);
    Select(report, "{CB Information.CustomerID}", Customers.List());
    Select(report, "{CB Information.ContractID}", Contracts.List());
    if (!condition.isEmpty()) Select(report, condition);
    report.Chosen << Customers.ChosenText() << Contracts.ChosenText(); // not on the customers' forms
    return Run(report, destination);
}
