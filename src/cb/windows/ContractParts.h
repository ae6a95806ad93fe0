#pragma once

#include "cb/ContractEdit.h"
#include "shared/window/ReportWindow.h"

// The figures of the last processed payment application beside those of the current one.
class PaymentSummary {
public:
    explicit PaymentSummary(Form& form, bool mayCorrect = false);
    PaymentSummary(const PaymentSummary&) = delete;
    PaymentSummary& operator=(const PaymentSummary&) = delete;

    void Show(const ContractHeader& contract, const QDate& prior, const QDate& current);
    void Clear();
    // The previous amounts that may be corrected, as they stand in the boxes.
    void TakePrior(ContractHeader& contract) const;
    std::function<void()> Corrected;
    InputPart& PriorCompleted() const { return *rows[3].Prior; }

private:
    Form& figures;
    Entry &priorDate, &currentDate;
    struct Row {
        Entry *Prior, *Current;
    };
    QList<Row> rows;
};

// Shows the contract whose key is typed, and does one thing with it.
class ContractWindow : public Window {
protected:
    ContractWindow(const QString& caption, const QString& actionName, const QString& action);
    virtual void Act() = 0; // the window is cleared afterwards
    virtual void ShowMore() {}

    void Clear();
    void UserChanged() override;

    clsCBInformation Contract;

private:
    bool CheckCustomer();
    bool CheckContract();
    void ShowContract();

    Form& Keys = Body().Column();
    Entry& Customer = Keys.Code("fldCustomer", QStringLiteral("Customer"));
    Entry& Code = Keys.Beside().Code("fldContract", QStringLiteral("Contract ID"));
    Form& Header = Body().Column();
    Entry& Job = Header.Display("txtJob", QStringLiteral("Job"));
    Entry& Date = Header.Display("txtDate", QStringLiteral("Contract date"));
    Entry& Project = Header.Display("txtProject", QStringLiteral("Project No."));
    Entry& Architect = Header.Display("txtArchitect", QStringLiteral("Architect"));

protected:
    Entry& Application = Header.Display("txtApplication", QStringLiteral("Application No."));

private:
    Entry& Period = Header.Display("txtPeriod", QStringLiteral("Period"));
    Entry& Due = Header.Display("txtDue", QStringLiteral("Due date"));
    Entry& WIPRate = Header.Display("txtWIPRate", QStringLiteral("Retainage for WIP"));
    Entry& MaterialsRate =
        Header.Display("txtMaterialsRate", QStringLiteral("Retainage for Stored Materials"));
    Entry& Balance = Header.Display("txtBalance", QStringLiteral("Contract Balance"));
    Entry& RetainageInvoice = Header.Display("txtRetainageInvoice", QStringLiteral("Retainage Inv#"));
    PaymentSummary Summary{Body().Beside().Frame(QStringLiteral("Payment Summary"))};
    Entry& Description = Body().Display("txtDescription", QStringLiteral("Description:"));
    Form& Accounts = Body().Frame(QStringLiteral("GL Accounts"));
    Entry& Receivables = Accounts.Display("txtReceivables", QStringLiteral("Receivables"));
    Entry& Cash = Accounts.Beside().Display("txtCash", QStringLiteral("Cash"));
    Entry& Retained = Accounts.Beside().Display("txtRetainage", QStringLiteral("Retainage"));
    Entry& Income = Accounts.Beside().Display("txtIncome", QStringLiteral("Income"));
    Entry& SalesTax = Accounts.Beside().Display("txtSalesTax", QStringLiteral("Sales Tax"));
    Entry& ToReceivables = Body().CheckBox(
        "chkCB", QStringLiteral("Send information from this Contract to Accounts Receivable."));
    QPushButton *btnAct, *btnCancel;
};

// Reports choose customers and their contracts.
class ContractReport : public ReportWindow {
protected:
    using ReportWindow::ReportWindow;
    // Runs the template for the contracts chosen; the figures of all are computed for it.
    bool PrintContracts(const QString& form, int destination, const QString& condition = {});

    bool HasWaiting() const; // whether one of them carries a payment request that waits

private:
    RangeButton& Customers = Body().Range("btnCustomers", QStringLiteral("All &Customers"), Codes::Customers,
                                          [] { return CodeContext{.Module = CodeContext::CB}; });
    RangeButton& Contracts =
        Body().Range("btnContracts", QStringLiteral("All C&ontracts"), Codes::Contracts,
                     [this] { return CodeContext{.Module = CodeContext::CB, .Customer = Customers.List()}; });
};
