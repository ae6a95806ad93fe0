#include "Company.h"
#include "ap/clsAPInvoice.h"
#include "ar/clsARInvoice.h"
#include "ar/clsARReceipt.h"
#include "gl/InvoiceMonths.h"
#include "gl/clsBankAcct.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRTimeCardHeader.h"
#include <QTemporaryDir>

static QString MonthsOfEntry(Database& company) {
    QStringList months;
    clsInvoiceMonth row(company);
    for (const clsInvoiceMonth& month : Each(row))
        if (month.Entered())
            months << QStringLiteral("%1 %2 %3")
                          .arg(month.Source(), month.Invoice().trimmed())
                          .arg(month.Month().month());
    return months.join(u'|');
}

TEST(Tables, AreOfAnotherLayoutWhenTheyChange) {
    Database company(Database::InMemory());
    CompanyLayout().CreateTables(company);
    const Value tables = company.QueryValue(
        QStringLiteral("SELECT group_concat(sql) FROM (SELECT sql FROM sqlite_master ORDER BY sql)"));
    const QMap<int, int> sums{{1, 23237}}; // by PresentLayout
    EXPECT_EQ(qChecksum(tables.ToText().toUtf8()), sums.value(LayoutNumber(company)))
        << "The tables have changed: raise PresentLayout in src/shell/Tables.cpp, and add its sum here.";
}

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

    company.Execute(QStringLiteral(R"(DROP TABLE "Invoice Months")"));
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
    EXPECT_EQ(MonthsOfEntry(company), u"AP 1 9|AR 7 9");
}

// As far as their postings tell it
TEST(Tables, AnOlderCompanyKnowsInWhichMonthsItsInvoicesWereEntered) {
    ScriptedUser user;
    const QTemporaryDir folder;
    Database company(folder.filePath(QStringLiteral("TW009.MDB")), Database::Create);
    CompanyLayout().CreateTables(company);
    struct Case {
        const char *Source, *Invoice;
        int Month;
        Money Invoiced;
    };
    for (const Case& posted : {Case{"AP", "CORRECTED", 9, 900_usd},
                               {"AP", "CORRECTED", 10, 50_usd},
                               {"AP", "MOVED", 9, 900_usd},
                               {"AP", "MOVED", 10, -900_usd},
                               {"AP", "MOVED", 11, 900_usd},
                               {"AR", "PAID AHEAD", 9, {}},
                               {"AR", "PAID AHEAD", 10, 300_usd},
                               {"AR", "TAKEN OVER", 10, 20_usd},
                               {"CR", "TAKEN OVER", 9, {}}}) {
        clsInvoiceMonth month(company);
        month.AddNew();
        month.Source = posted.Source;
        month.Invoice = posted.Invoice;
        month.Month = QDate(2010, posted.Month, 30);
        month.Invoiced = posted.Invoiced;
        ASSERT_TRUE(month.Save());
    }
    company.Execute(QStringLiteral(R"(ALTER TABLE "Invoice Months" DROP COLUMN Entered)"));
    CompanyLayout().Upgrade(company);
    EXPECT_EQ(MonthsOfEntry(company), u"AP CORRECTED 9|AP MOVED 11|AR PAID AHEAD 10");
}

TEST(Tables, ChecksOfAnOlderCompanyKeepTheirItemsAndAccountsFromTheUpgradeOn) {
    ScriptedUser user;
    const QTemporaryDir folder;
    Database company(folder.filePath(QStringLiteral("TW009.MDB")), Database::Create);
    CompanyLayout().CreateTables(company);
    clsPREmployee employee(company);
    employee.AddNew();
    employee.Employee = "1";
    employee.UndistributedGL = 50910;
    employee.DistributedGL = 50920;
    ASSERT_TRUE(employee.Save());
    clsPRDeduction item(company);
    item.AddNew();
    item.Deduction = "HEALTH";
    item.Func = "MD";
    item.Taxable = Taxes::FICA;
    item.AddTax = Taxes::State;
    item.Frequency = "OP";
    ASSERT_TRUE(item.Save());
    clsPRHistory run(company);
    run.AddNew();
    run.Process = 2;
    run.Calculated = "1";
    ASSERT_TRUE(run.Save());
    clsPRTimeCardHeader card(company);
    clsPRDeductionDetail taken(company);
    for (const char* code : {"1", "2"}) { // the second has been deleted
        card.AddNew();
        card.Employee = code;
        card.Process = 2;
        card.Posted = true;
        ASSERT_TRUE(card.Save());
        taken.AddNew();
        taken.Employee = code;
        taken.Process = 2;
        taken.Deduction = qstrcmp(code, "1") == 0 ? "HEALTH" : "GONE";
        ASSERT_TRUE(taken.Save());
    }
    for (const char* column :
         {R"(PR Deduction detail" DROP COLUMN "Function)", R"(PR Deduction detail" DROP COLUMN "Taxable)",
          R"(PR Deduction detail" DROP COLUMN "Add to tax)",
          R"(PR Deduction detail" DROP COLUMN "Wages taxable)",
          R"(PR Deductions" DROP COLUMN "First process)",
          R"(PR Time card header" DROP COLUMN "Undistributed GL expense)",
          R"(PR Time card header" DROP COLUMN "Distributed GL expense)"})
        company.Execute(QStringLiteral(R"(ALTER TABLE "%1")").arg(QLatin1String(column)));
    CompanyLayout().Upgrade(company);
    ASSERT_TRUE(taken.Read("=", "1", 2, "HEALTH"));
    EXPECT_EQ(taken.Func(), u"MD");
    EXPECT_EQ(taken.Taxable(), Taxes::FICA);
    EXPECT_EQ(taken.WagesTaxable(), Taxes::FICA);
    EXPECT_EQ(taken.AddTax(), Taxes::State);
    ASSERT_TRUE(item.Read("=", "HEALTH"));
    EXPECT_EQ(item.FirstProcess(), 2);
    taken.WagesTaxable = Taxes::All;
    ASSERT_TRUE(taken.Save());
    company.Execute(QStringLiteral(R"(DROP TABLE "Invoice Months")"));
    CompanyLayout().Upgrade(company);
    ASSERT_TRUE(taken.Read("=", "1", 2, "HEALTH"));
    EXPECT_EQ(taken.WagesTaxable(), Taxes::All) << "the next change of the layout replaced what is kept";
    ASSERT_TRUE(taken.Read("=", "2", 2, "GONE"));
    EXPECT_EQ(taken.Func(), QString());
    ASSERT_TRUE(card.Read("=", "1", 2));
    EXPECT_EQ(card.UndistributedGL(), 50910);
    EXPECT_EQ(card.DistributedGL(), 50920);
    ASSERT_TRUE(card.Read("=", "2", 2));
    EXPECT_EQ(card.DistributedGL(), 0);
}

TEST(Tables, WhatEarlierStatementsLeftOutOfABankAccountStaysOut) {
    ScriptedUser user;
    const QTemporaryDir folder;
    Database company(folder.filePath(QStringLiteral("TW009.MDB")), Database::Create);
    CompanyLayout().CreateTables(company);
    clsBankAcct account(company);
    account.AddNew();
    account.Name = "Checking";
    account.StatementStartDate = QDate(2010, 9, 1);
    ASSERT_TRUE(account.Save());
    company.Execute(QStringLiteral(R"(ALTER TABLE "Bank account" DROP COLUMN "Invoices from")"));
    CompanyLayout().Upgrade(company);
    ASSERT_TRUE(account.Read("=", "Checking"));
    EXPECT_EQ(account.InvoicesFrom(), QDate(2010, 9, 1));
}

TEST(Tables, WhatTheProgramNoLongerKeepsGoesWithTheUpgrade) {
    ScriptedUser user;
    const QTemporaryDir folder;
    Database company(folder.filePath(QStringLiteral("TW009.MDB")), Database::Create);
    CompanyLayout().CreateTables(company);
    clsPRHistory run(company);
    run.AddNew();
    run.Process = 2;
    ASSERT_TRUE(run.Save());
    company.Execute(QStringLiteral(
        R"(ALTER TABLE "PR History" ADD COLUMN "Days to payday" TEXT NOT NULL DEFAULT '7 8 7')"));
    CompanyLayout().Upgrade(company);
    EXPECT_TRUE(CompanyLayout().Matches(company));
    EXPECT_TRUE(run.Read("=", 2));
}
