#include "Company.h"
#include "ap/clsAPInvoice.h"
#include "ar/clsARInvoice.h"
#include "ar/clsARReceipt.h"
#include "gl/InvoiceMonths.h"
#include <QTemporaryDir>

TEST(Tables, AnOlderCompanyBeginsItsInvoiceMonthsByTheDatesOnFile) {
    ScriptedUser user;
    const QTemporaryDir folder;
    Database company(folder.filePath(QStringLiteral("TW009.MDB")), Database::Create);
    CompanyLayout().CreateTables(company);
    clsAPInvoice bill(company);
    bill.AddNew();
    bill.Vendor = "ACE";
    bill.Invoice = "1";
    bill.InvType = clsAPInvoice::Processed;
    bill.DateProcessed = QDate(2010, 9, 3);
    bill.Gross = 500_usd;
    bill.RetainageAmount = 50_usd;
    clsAPPayment& check = bill.Payments.Add();
    check.Check = 1001;
    check.CheckDate = QDate(2010, 10, 2);
    check.Amount = 440_usd;
    check.Discount = 10_usd;
    bill.SaveWhole();
    clsARReceipt receipt(company);
    receipt.AddNew();
    receipt.DepositDate = QDate(2010, 8, 31); // typed with the invoice
    ASSERT_TRUE(receipt.Save());
    clsARInvoice invoice(company);
    invoice.AddNew();
    invoice.Customer = "12";
    invoice.Invoice = "7";
    invoice.Processed = clsARInvoice::ProcessedCopy;
    invoice.DateProcessed = QDate(2010, 9, 30);
    invoice.Amount = 300_usd;
    clsARPayment& payment = invoice.Payments.Add();
    payment.Receipt = receipt.Receipt;
    payment.Amount = 100_usd;
    invoice.SaveWhole();

    company.Execute(QStringLiteral("DROP TABLE \"Invoice Months\""));
    CompanyLayout().Upgrade(company);
    QStringList months;
    clsInvoiceMonth row(company);
    for (const clsInvoiceMonth& month : Each(row))
        months << QStringLiteral("%1 %2 %3 %4 %5")
                      .arg(month.Source(), month.Invoice().trimmed(), DateText(month.Month()),
                           month.Invoiced().ToText(), month.Settled().ToText());
    EXPECT_EQ(months, QStringList({QStringLiteral("AP 1 09/30/2010 $450.00 $0.00"),
                                   QStringLiteral("AP 1 10/31/2010 $0.00 $450.00"),
                                   QStringLiteral("AR 7 09/30/2010 $300.00 $100.00")}));
}
