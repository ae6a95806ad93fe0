#pragma once

#include "ar/ARReceipts.h"
#include "ar/clsARCustomer.h"
#include "ar/clsARInvoice.h"
#include "ar/clsARLine.h"
#include "ar/clsARPayment.h"
#include "ar/clsARReceipt.h"
#include "gl/GLBooks.h"

// A company with customer 12 and the accounts of receivables, open in March 2010.
template <class Company> class Receivables : public GLBooks<Company> {
protected:
    enum Accounts { Cash = 10100, Receivable = 12000, Retainage = 12500, SalesTax = 21000, Income = 30100 };

    Receivables() {
        ControlInfo().CurrentlyOpenMonth = 3;
        ControlInfo().CurrentSalesYear = 2010;
        ControlInfo().ARUseCalendarYear = true;
        ControlInfo().CompanyDate = QDate(2010, 3, 15);
        ControlInfo().ARAccount = Receivable;
        ControlInfo().ARCashAccount = Cash;
        ControlInfo().SalesTaxAccount = SalesTax;
        ControlInfo().RetainageReceivableAccount = Retainage;
        ControlInfo().ARIncomeAccount = Income;
        ControlInfo().DefaultARIncomeAccount = true;
        ControlInfo().Save();
        for (const auto& [account, side] :
             {std::pair{Cash, "D"}, {Receivable, "D"}, {Retainage, "D"}, {SalesTax, "C"}, {Income, "C"}})
            this->AddAccount(account, side, {});
        AddCustomer("12");
    }
    static void AddCustomer(const char* code) {
        clsARCustomer customer;
        customer.AddNew();
        customer.Customer = code;
        customer.Name = QStringLiteral("Customer %1").arg(QLatin1String(code));
        ASSERT_TRUE(customer.Save());
    }
    // Invoice 1001 of customer 12 for 1,000.00, with the accounts above.
    static void Begin(clsARInvoice& invoice, const char* number = "1001",
                      int copy = clsARInvoice::PendingCopy) {
        invoice.AddNew();
        invoice.Customer = "12";
        invoice.Invoice = number;
        invoice.Processed = quint8(copy);
        invoice.InvoiceDate = QDate(2010, 3, 10);
        invoice.IncomeAccount = Income;
        invoice.ReceivablesAccount = Receivable;
        invoice.CashAccount = Cash;
        invoice.SalesTaxAccount = SalesTax;
        invoice.RetainageAccount = Retainage;
        invoice.Amount = 1000_usd;
    }
    static int Pay(const clsARInvoice& invoice, Money amount) {
        clsARReceipt receipt;
        receipt.AddNew();
        receipt.Customer = invoice.Customer;
        receipt.Amount = amount;
        receipt.Check = "77";
        EXPECT_TRUE(receipt.Save());
        PayWith(receipt.Receipt(), invoice, amount);
        return receipt.Receipt();
    }
    static void PayWith(int receipt, const clsARInvoice& invoice, Money amount) {
        clsARPayment payment;
        payment.AddNew();
        payment.CopyFields(invoice);
        payment.Receipt = receipt;
        payment.Amount = amount;
        EXPECT_TRUE(payment.Save());
    }
};
using ReceivablesTest = Receivables<CompanyTest>;

// Money from customer 12 for all his open invoices, of which each is paid in full or in part.
inline void PayAll(QList<AROpenInvoice>& invoices, clsARReceipt& receipt,
                   const std::function<bool()>& inFull) {
    receipt.AddNew();
    receipt.Customer = "12";
    receipt.PmtType = clsARReceipt::Cash;
    for (AROpenInvoice& invoice : invoices) {
        invoice.Payment = inFull() ? invoice.Balance : invoice.Balance.Times(0.37);
        receipt.Amount = receipt.Amount() + invoice.Payment;
    }
}
