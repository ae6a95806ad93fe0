#include "ar/ARLibrary.h"
#include "ar/Receivables.h"
#include "ar/clsARRecurringInvoice.h"
#include "shared/report/clsReport.h"

namespace {

class ARRecords : public ReceivablesTest {};

} // namespace

TEST_F(ARRecords, TheNetAmountIsExactlyWhatItsPartsComeTo) {
    struct Case {
        const char* Of;
        Money Amount, Adjustment;
        double TaxRate;
        Money Tax;
        double RetainageRate;
        Money Retainage, Net;
    };
    for (const Case& c : {
             Case{"rates alone", 1000_usd, Money(-100), 5, {}, 10, {}, 855_usd},
             Case{"a tax that its rounded rate misses",
                  100000_usd,
                  {},
                  8.2544,
                  8254.37_usd,
                  0,
                  {},
                  108254.37_usd},
             Case{"a retainage that its rounded rate misses",
                  100000_usd,
                  {},
                  0,
                  {},
                  3.33,
                  3333.33_usd,
                  96666.67_usd},
             Case{"a credit memo", Money(-100), {}, 5, Money(-5), 10, Money(-10), Money(-95)},
         }) {
        clsARInvoice invoice;
        Begin(invoice);
        invoice.Amount = c.Amount;
        invoice.Adjustment = c.Adjustment;
        invoice.SalesTaxRate = c.TaxRate;
        invoice.SalesTaxAmount = c.Tax;
        invoice.RetainageRate = c.RetainageRate;
        invoice.RetainageAmount = c.Retainage;
        EXPECT_EQ(invoice.NetAmount(), c.Net) << c.Of;
        ASSERT_TRUE(invoice.Save());
        EXPECT_EQ(CompanyDatabase()
                      .QueryValue(QStringLiteral(
                          R"(SELECT Amount + Adjustment + "Sales tax amount" - RetainageAmount )"
                          R"(FROM "AR Invoices")"))
                      .ToMoney(),
                  c.Net)
            << c.Of;
    }
}

TEST_F(ARRecords, AnInvoiceWhoseSaveWasUndoneIsSavedWithItsLines) {
    clsARInvoice invoice;
    Begin(invoice);
    for (const char* text : {"Walls", "Roof"}) invoice.Lines.Add().Description = text;
    invoice.SaveWhole();
    ASSERT_TRUE(invoice.Read());
    invoice.Lines().front().Description = "Floor";
    invoice.Lines().pop_back();
    invoice.Lines.Add().Description = "Door";
    {
        const Transaction undone(CompanyDatabase());
        invoice.SaveWhole();
    }
    clsARLine others; // gets the number that the door had for a moment
    others.Customer = "12";
    others.Invoice = "7";
    others.Processed = clsARInvoice::PendingCopy;
    clsARInvoice theirs;
    Begin(theirs, "7");
    ASSERT_TRUE(theirs.Save() && others.Save());
    invoice.SaveWhole();
    QStringList lines;
    for (const clsARLine& line : Each(others)) lines << line.Invoice().trimmed() + u' ' + line.Description();
    EXPECT_EQ(lines.join(u", "), u"1001 Floor, 7 , 1001 Door");
}

TEST_F(ARRecords, EitherTheRateOrTheAmountFollowsTheOther) {
    clsARInvoice invoice;
    Begin(invoice);
    invoice.SalesTaxRate = 8.25;
    invoice.SalesTaxRateEntered = true;
    invoice.RetainageAmount = 33.33_usd;
    invoice.FollowRates();
    EXPECT_EQ(invoice.SalesTaxAmount(), 82.5_usd);
    EXPECT_EQ(invoice.RetainageRate(), 3.33);
    EXPECT_EQ(invoice.RetainageAmount(), 33.33_usd);
    invoice.Amount = 2000_usd;
    invoice.FollowRates();
    EXPECT_EQ(invoice.SalesTaxAmount(), 165_usd);
    EXPECT_EQ(invoice.RetainageRate(), 1.67);
    invoice.Adjustment = Money(-2000);
    invoice.FollowRates();
    EXPECT_EQ(invoice.NetAmount(), 0_usd);
}

TEST_F(ARRecords, LinesAndPaymentsFollowTheirCopy) {
    clsARInvoice invoice;
    Begin(invoice, "1001", clsARInvoice::ProcessedCopy);
    ASSERT_TRUE(invoice.Save());
    Begin(invoice);
    ASSERT_TRUE(invoice.Save());
    clsARLine line;
    line.AddNew();
    line.CopyFields(invoice);
    line.Quantity = 2.5;
    line.Per = 3.33_usd;
    ASSERT_TRUE(line.Save());
    EXPECT_EQ(line.Total(), 8.33_usd);
    const int receipt = Pay(invoice, 50_usd);
    EXPECT_EQ(invoice.TotalPayments(), 50_usd);
    EXPECT_TRUE(clsARReceipt().Invoices().isEmpty());
    EXPECT_EQ(invoice.TransactionList(), QList{invoice.BookMark()});

    clsARCustomer customer;
    ASSERT_TRUE(customer.Read("=", "12"));
    EXPECT_TRUE(customer.PayableInvoices().isEmpty()); // a change is pending
    clsARInvoice former;
    ASSERT_TRUE(former.Read("=", "12", "1001", 1));
    ASSERT_TRUE(former.Delete());
    invoice.Processed = clsARInvoice::ProcessedCopy;
    ASSERT_TRUE(invoice.SaveMoved());
    EXPECT_EQ(invoice.TotalPayments(), 50_usd);
    EXPECT_EQ(customer.PayableInvoices(), QList{invoice.BookMark()});
    clsARReceipt paid;
    ASSERT_TRUE(paid.Read("=", receipt));
    EXPECT_EQ(paid.Invoices(), QList{invoice.BookMark()});

    ASSERT_TRUE(invoice.Delete());
    EXPECT_EQ(clsARLine().RecordCount() + clsARPayment().RecordCount(), 0);
}

TEST_F(ARRecords, AChangeHasLinesOfItsOwnAndReplacesAnEarlierOne) {
    clsARInvoice invoice;
    Begin(invoice, "1001", clsARInvoice::ProcessedCopy);
    invoice.Lines.Add().Description = "Door";
    invoice.SaveWhole();
    Pay(invoice, 50_usd);
    for (const char* added : {"Window", "Roof"}) {
        clsARInvoice change;
        ASSERT_TRUE(change.Read("=", "12", "1001", clsARInvoice::ProcessedCopy));
        change.MakePending(clsARInvoice::Change);
        change.Lines.Add().Description = added;
        change.SaveWhole();
    }
    ASSERT_TRUE(invoice.Read());
    EXPECT_EQ(invoice.Lines().size(), 1);
    ASSERT_TRUE(invoice.Read("=", "12", "1001", clsARInvoice::PendingCopy));
    ASSERT_EQ(invoice.Lines().size(), 2);
    EXPECT_EQ(invoice.Lines().back().Description(), QStringLiteral("Roof"));
    EXPECT_EQ(invoice.TotalPayments(), 50_usd);
}

TEST_F(ARRecords, AReceiptGetsItsNumberWhenSavedAndKeepsNoCardNumber) {
    clsARReceipt receipt;
    receipt.AddNew();
    receipt.PmtType = clsARReceipt::CreditCards;
    receipt.Check = "4000 1234 5678 9010";
    ASSERT_TRUE(receipt.Save());
    EXPECT_EQ(receipt.Check(), QStringLiteral("9010"));
    receipt.AddNew();
    receipt.Cleared = true;
    ASSERT_TRUE(receipt.Save());
    EXPECT_EQ(receipt.List(), (QList{1, 2}));
    EXPECT_EQ(receipt.Uncleared(), QList{1});
}

TEST_F(ARRecords, TermsTellWhenAnInvoiceIsDue) {
    clsARCustomer customer;
    ASSERT_TRUE(customer.Read("=", "12"));
    struct Case {
        quint8 In, On;
        QDate Invoice, Due;
    };
    for (const Case& c :
         {Case{30, 0, {2010, 1, 15}, {2010, 2, 14}}, Case{0, 31, {2010, 2, 10}, {2010, 2, 28}},
          Case{0, 10, {2010, 1, 20}, {2010, 2, 10}}, Case{0, 15, {2010, 1, 31}, {2010, 2, 15}},
          Case{0, 31, {2010, 4, 5}, {2010, 4, 30}}, Case{0, 0, {2010, 1, 31}, {2010, 2, 28}}}) {
        customer.DueIn = c.In;
        customer.DueOn = c.On;
        ASSERT_TRUE(customer.Save());
        EXPECT_EQ(CalculateARDueDate(QStringLiteral("12"), c.Invoice), c.Due) << qPrintable(c.Due.toString());
    }
    EXPECT_FALSE(CalculateARDueDate(QStringLiteral("99"), {2010, 1, 1}).isValid());
}

TEST_F(ARRecords, InvoiceNumbersGoOnByCompanyOrCustomer) {
    clsARCustomer customer;
    ASSERT_TRUE(customer.Read("=", "12"));
    const auto next = [&](short sequence) {
        ControlInfo().ARAutonumber = sequence;
        ControlInfo().Save();
        return customer.Autonumber();
    };
    EXPECT_EQ(next(1), QString());
    customer.NumberUsed(QStringLiteral("      1041"));
    EXPECT_EQ(next(1), QStringLiteral("1042"));
    ControlInfo().ARLastInvoiceNumber = "00123";
    EXPECT_EQ(next(1), QStringLiteral("124"));
    EXPECT_EQ(next(2), QStringLiteral("1042"));
    EXPECT_EQ(next(0), QString());
    clsARInvoice recurring; // took a number without moving the sequence
    recurring.AddNew();
    recurring.Customer = "12";
    recurring.Invoice = "1042";
    ASSERT_TRUE(recurring.Save());
    EXPECT_EQ(next(2), QStringLiteral("1043"));
    ControlInfo().ARLastInvoiceNumber = "1041";
    EXPECT_EQ(next(1), QStringLiteral("1043"));
    customer.NumberUsed(QStringLiteral("A7"));
    EXPECT_EQ(next(2), QString());
}

TEST_F(ARRecords, ActivityMovesForwardAndPurchasesAddUp) {
    const QString customer = QStringLiteral("12");
    UpdateCustomerActivity(customer, {2010, 3, 5}, 100_usd);
    UpdateCustomerActivity(customer, {2010, 3, 1}, Money(-30.5));
    UpdateCustomerActivity(customer, {2010, 3, 9}, {});
    clsARCustomer row;
    ASSERT_TRUE(row.Read("=", customer));
    EXPECT_EQ(row.LastActivity(), QDate(2010, 3, 9));
    EXPECT_EQ(row.PurchasesThisYear(), 69.5_usd);

    EXPECT_FALSE(IsNewSalesYear({2010, 12, 31}));
    EXPECT_TRUE(IsNewSalesYear({2011, 1, 1}));
    ControlInfo().ARUseCalendarYear = false;
    ControlInfo().MonthFiscalYearEnds = 6;
    ControlInfo().Save();
    EXPECT_FALSE(IsNewSalesYear({2010, 6, 30}));
    EXPECT_TRUE(IsNewSalesYear({2010, 7, 1}));
}

TEST_F(ARRecords, AGroupsTemplatesKeepToItAndGoWithIt) {
    clsARGroup group;
    group.Group = "Monthly";
    ASSERT_TRUE(group.Save());
    clsARRecurringInvoice invoice;
    invoice.AddNew();
    invoice.Customer = "12";
    invoice.Invoice = "1";
    invoice.Group = "Monthly";
    invoice.Amount = 1000_usd;
    invoice.Adjustment = Money(-100);
    invoice.SaleTaxRate = 8.25;
    invoice.RetainageRate = 10;
    EXPECT_EQ(invoice.NetAmount(), 884.25_usd);
    ASSERT_TRUE(invoice.Save());
    clsARRecurringLine line;
    line.AddNew();
    line.Customer = "12";
    line.Invoice = "1";
    ASSERT_TRUE(line.Save());

    group.Group = "Rents";
    ASSERT_TRUE(group.SaveMoved());
    ASSERT_TRUE(invoice.ReadBy("ByGroup", "=", "Rents"));
    ASSERT_TRUE(group.Delete("Rents"));
    EXPECT_EQ(invoice.RecordCount() + line.RecordCount() + group.RecordCount(), 0);
}

TEST_F(ARRecords, ReportsTakeLinesAndPaymentsFromOneTable) {
    clsARInvoice invoice;
    Begin(invoice, "1000", clsARInvoice::ProcessedCopy);
    ASSERT_TRUE(invoice.Save());
    Pay(invoice, 5_usd);
    Begin(invoice);
    ASSERT_TRUE(invoice.Save());
    clsReport report;
    auto& detail = report.WorkTable<clsARDetail>();
    FillARReportDetail(detail, QStringLiteral("Processed = ?"), {1});
    EXPECT_EQ(detail.RecordCount(), 2);
    ASSERT_TRUE(detail.MoveLast());
    EXPECT_EQ(detail.Amount(), 5_usd);
}
