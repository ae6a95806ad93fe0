#pragma once

#include "gl/GLLibrary.h"
#include "gl/InvoiceMonths.h"
#include "shared/clsControlInfo.h"
#include "shared/values/RangeList.h"

// What the receivables windows and processes, and the billing modules, share.

// The company's accounts for invoices and those of an invoice or a recurring one: it begins with them, and
// leaves those that were changed for the next one, as AccountsBefore tells.
template <class Invoice> auto ARAccounts(clsControlInfo& company, Invoice& invoice) {
    return std::array{std::pair{&company.ARIncomeAccount, &invoice.IncomeAccount},
                      std::pair{&company.ARAccount, &invoice.ReceivablesAccount},
                      std::pair{&company.ARCashAccount, &invoice.CashAccount},
                      std::pair{&company.SalesTaxAccount, &invoice.SalesTaxAccount},
                      std::pair{&company.RetainageReceivableAccount, &invoice.RetainageAccount}};
}
// The same of a contract or a time and material invoice, which become receivables invoices.
template <class Bill> auto BillAccounts(clsControlInfo& company, Bill& bill) {
    return std::array{std::pair{&company.ARIncomeAccount, &bill.IncomeAccount},
                      std::pair{&company.ARAccount, &bill.ARAccount},
                      std::pair{&company.ARCashAccount, &bill.CashAccount},
                      std::pair{&company.SalesTaxAccount, &bill.TaxAccount},
                      std::pair{&company.RetainageReceivableAccount, &bill.RetAccount}};
}
// Without "New entries take the income account" only time and material begins with the company's, and what is typed
// elsewhere leaves that alone.
inline bool KeepsIncomeAccount(const clsControlInfo& company) {
    return company.DefaultARIncomeAccount() || !company.ARIncomeAccount();
}
// The accounts with which an entry begins. Of these, in either of the forms above, the company takes over what was
// changed in the entry: an old invoice must not bring its accounts back.
class AccountsBefore {
public:
    void Note(const auto& accounts) {
        for (size_t i = 0; i < before.size(); ++i) before[i] = (*accounts[i].second)();
    }
    bool HasNew(const auto& accounts, bool withIncome) const { // for the company
        for (size_t i = 0; i < before.size(); ++i)
            if (IsNew(accounts, i, withIncome)) return true;
        return false;
    }
    void KeepChanged(const auto& accounts, bool withIncome) const {
        for (size_t i = 0; i < before.size(); ++i)
            if (IsNew(accounts, i, withIncome)) *accounts[i].first = (*accounts[i].second)();
    }

private:
    enum Places { Income, Receivables, Cash, SalesTax, Retainage }; // in the accounts

    // The income account only when it is one: a customer's deposit goes to another. The receivables account unless it is
    // the company's for retainage. The cash account only when it is an asset: what was paid before the books began goes to
    // another. Sales tax is owed to the town of this customer, so its account is for the company only when that has none yet.
    bool IsNew(const auto& accounts, size_t i, bool withIncome) const {
        const int account = (*accounts[i].second)();
        if (account == before[i]) return false;
        if (i == Income) return withIncome && account >= FirstIncomeAccount;
        if (i == Receivables) return account != (*accounts[Retainage].first)();
        if (i == Cash) return account / 10000 == 1; // 10000 to 19999
        return i != SalesTax || !(*accounts[i].first)();
    }

    std::array<int, 5> before{};
};
QString ProblemOfBill(const QString& customer, const QList<std::pair<const char*, int>>& accounts);
// Begins the receivables invoice of such a bill, or takes over what has changed in it.
void TakeBill(auto& invoice, const auto& bill, const QString& number) {
    invoice.Customer = bill.Customer;
    invoice.Invoice = number;
    invoice.Job = bill.Job;
    invoice.IncomeAccount = bill.IncomeAccount;
    invoice.ReceivablesAccount = bill.ARAccount;
    invoice.CashAccount = bill.CashAccount;
    invoice.SalesTaxAccount = bill.TaxAccount;
    invoice.RetainageAccount = bill.RetAccount;
}
// What keeps receivables from posting it, since it can't be changed there.
QString ProblemOfBill(const auto& bill) {
    return ProblemOfBill(
        bill.Customer(),
        {{"income", bill.IncomeAccount()}, {"receivables", bill.ARAccount()}, {"cash", bill.CashAccount()}});
}
void AddItem(auto& invoice, const QString& description, Money amount) {
    auto& line = invoice.Lines.Add();
    line.Description = description;
    line.Quantity = 1;
    line.Unit = "Item";
    line.Per = amount;
}
// Each county has its account: sales tax on a customer's job goes where that of his last invoice for it went, without
// counting "except", else to the company's account.
int SalesTaxAccountOf(const QString& customer, const QString& job, const QString& except = {});
template <class Invoice> void ProposeARAccounts(Invoice& invoice) { // its customer and job are known
    ControlInfo().Read();
    for (const auto& [known, used] : ARAccounts(ControlInfo(), invoice))
        if (known != &ControlInfo().ARIncomeAccount || ControlInfo().DefaultARIncomeAccount()) *used = *known;
    invoice.SalesTaxAccount = SalesTaxAccountOf(invoice.Customer(), invoice.Job());
}

// By the customer's terms; invalid when the customer is not on file.
QDate CalculateARDueDate(const QString& customer, const QDate& invoiceDate);

// An invoice was posted or taken back: what the customer is invoiced by it counts for the year of its date.
void UpdateCustomerActivity(const QString& customer, const QDate& date, Money amount = {},
                            const QDate& invoiceDate = {});
QDate FirstDayOfSalesYear(int year);
// Whether the date lies beyond the sales year that the customers' totals are kept for. The customer year end
// then comes first.
bool IsNewSalesYear(const QDate& date);

// What must be there before a window opens.
bool NoPendingARInvoices();
bool UnpaidARInvoicesExist();
bool ARRetainageExists(); // on processed invoices
bool ReceiptsExist();

// A condition over "AR Invoices" as i: the copy that stands once what waits is processed.
extern const char* const IsLatestCopy;
// Another one: the retainage of a contract, which the customer may hold back until its last application
// releases it.
extern const char* const IsContractRetainage;

// A row of "AR Detail", a work table from which reports take lines and payments together: a line or a payment
// of an invoice copy, or neither for the copy itself.
class clsARDetail : public Record {
public:
    explicit clsARDetail(Database& database) : Record(database, "AR Detail", "clsARDetail") {}

    Field<QString> Customer{this, "CustomerID", 6, Key<6>};
    Field<QString> Invoice{this, "InvoiceNumber", 10, Key<10>};
    Field<quint8> Processed{this, "Processed"};
    Field<int> Receipt{this, "ReceiptID"};
    Field<int> Line{this, "Line"};
    Field<bool> FirstLine{this, "First line"}; // of its invoice
    Field<QString> Description{this, "Description", 50};
    Field<double> Quantity{this, "Quantity"};
    Field<QString> Unit{this, "Unit", 6};
    Field<Money> Per{this, "Per"};
    Field<Money> Total{this, "Total"};
    Field<Money> Amount{this, "Amount"};      // of the payment
    Field<Money> Net{this, "Net"};            // of the invoice, in its own row
    Field<Money> Payments{this, "Payments"};  // on it
    Field<bool> Retainage{this, "Retainage"}; // its balance is held back from a contract, and not yet due

protected:
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"CustomerID", "InvoiceNumber", "Processed", "ReceiptID", "Line"});
    }
};
// Fills the work table of a report with the invoice copies that fit a condition over "AR Invoices", all when
// it is empty:
//
//     FillARReportDetail(report.WorkTable<clsARDetail>(), "Processed = 1");
void FillARReportDetail(clsARDetail& detail, const QString& condition = {}, const Values& bound = {});
// The same with the invoices that were open at the end of a month and fit a condition over "Open Invoices",
// their lines and what had been deposited for them.
void FillARReportDetail(clsARDetail& detail, clsOpenInvoice& open, const SqlCondition& chosen,
                        const QDate& until);
