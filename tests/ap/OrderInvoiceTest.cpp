#include "ap/APInvoiceRun.h"
#include "ap/APOrderInvoice.h"
#include "po/PurchaseOrders.h"

TEST_F(PurchaseOrderTest, AnInvoiceIsMadeOfAnOrderAndPostedInOneStep) {
    clsAPVendor vendor;
    ASSERT_TRUE(vendor.Read("=", "ACE"));
    vendor.RetainageRate = 10;
    vendor.Save();
    EnterOrder("7", {{12, 25_usd}, {3, 100_usd}}, 8, 2);
    MarkIssued("7");
    AddInvoice("ACE", "WAITS", clsAPInvoice::Pending);

    const auto bill = [&](const char* number, double share, const APInvoiceRun::Take& take) {
        APOrderInvoice drawn(QStringLiteral("7"));
        for (APOrderInvoice::Item& item : drawn.Items) APOrderInvoice::SetQuantity(item, item.Open * share);
        drawn.SalesTax = drawn.ProposedSalesTax();
        drawn.Freight = drawn.ProposedFreight();
        clsAPInvoice invoice;
        invoice.Begin(vendor, NormalizeInvoiceCode(QString::fromLatin1(number)));
        invoice.InvoiceDate = QDate(2010, 9, 15);
        drawn.Fill(invoice, vendor);
        take(invoice);
    };
    APInvoiceRun run;
    ASSERT_TRUE(run.Process([&](const APInvoiceRun::Take& take) {
        bill("A1", 0.5, take);
        bill("A2", 1, take); // what the first one has left open
        bill("CM", 0, take);
    }));
    clsPOPending order;
    ASSERT_TRUE(order.Read("=", "7"));
    EXPECT_EQ(order.PORevision().NetInvoiced(), 660_usd);
    EXPECT_EQ(run.Added.Items, 3);
    EXPECT_EQ(run.Payables, 594_usd);
    EXPECT_EQ(Actual(), 594_usd);
    clsAPInvoice stored;
    ASSERT_TRUE(stored.Read("=", "ACE", "A2", clsAPInvoice::Processed));
    EXPECT_EQ(stored.RetainageAmount(), 33_usd);
    EXPECT_EQ(clsAPInvoice().TransactionList().size(), 1) << "what waits is another process's";

    User.Expect("50199 is not a valid GL posting account.");
    EXPECT_FALSE(run.Process([&](const APInvoiceRun::Take& take) {
        for (int account : {50100, 50199}) {
            clsAPInvoice invoice;
            invoice.Begin(vendor, QString::number(account));
            invoice.Gross = 10_usd;
            clsAPLine& line = invoice.Lines.Add();
            line.Line = 1;
            line.Account = account;
            line.Amount = 10_usd;
            take(invoice);
        }
    }));
    EXPECT_FALSE(stored.Read("=", "ACE", "50100", clsAPInvoice::Processed)) << "all or nothing";
}
