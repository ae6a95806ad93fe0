#include "ap/Payables.h"

namespace {

class PayablesRecords : public PayablesTest {};

} // namespace

TEST_F(PayablesRecords, LinesAndPaymentsFollowTheirInvoice) {
    AddInvoice("ACE", "7", clsAPInvoice::Pending);
    AddLine("ACE", "7", 1, 100_usd, clsAPInvoice::Pending);
    AddPayment("ACE", "7", 1050, 40_usd, clsAPInvoice::Pending);
    AddLinePayment("ACE", "7", 1, 1050, 40_usd, clsAPInvoice::Pending);

    clsAPInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "ACE", "007", clsAPInvoice::Pending));
    invoice.InvType = clsAPInvoice::Processed;
    ASSERT_TRUE(invoice.Save(invoice.BookMark()));
    clsAPPayment payment;
    clsAPJCPayment linePayment;
    EXPECT_TRUE(payment.Read("=", "ACE", "7", 1, 1050));
    EXPECT_TRUE(linePayment.Read("=", "ACE", "7", 1, 1, 1050));
    EXPECT_EQ(linePayment.Amount(), 40_usd);

    ASSERT_TRUE(invoice.Delete());
    EXPECT_EQ(clsAPLine().RecordCount() + payment.RecordCount() + linePayment.RecordCount(), 0);
}

TEST_F(PayablesRecords, PaymentsAreReadWithinOneVendorOrByCheck) {
    for (const char* vendor : {"ACE", "BOB"}) {
        AddInvoice(vendor, "1");
        AddLine(vendor, "1", 1, 100_usd);
        for (int check : {1050, 1060}) {
            AddPayment(vendor, "1", check, 50_usd);
            AddLinePayment(vendor, "1", 1, check, 50_usd);
        }
    }
    clsAPPayment payment;
    EXPECT_FALSE(payment.Read(">="));
    ASSERT_TRUE(payment.Read(">", "ACE", "1", 1, 1050));
    EXPECT_EQ(payment.Check(), 1060);
    EXPECT_FALSE(payment.MoveNext());
    EXPECT_FALSE(payment.Read(">", "ACE", "1", 1, 1060));
    ASSERT_TRUE(payment.Read(">=", "BOB"));
    ASSERT_TRUE(payment.MoveLast());
    EXPECT_EQ(payment.Check(), 1060);

    ASSERT_TRUE(payment.ReadByCheck(">=", 1051));
    EXPECT_EQ(payment.Vendor(), u"ACE");
    ASSERT_TRUE(payment.ReadByCheck(">", 1060, "ACE", "1", 1));
    EXPECT_EQ(payment.Vendor(), u"BOB");

    clsAPJCPayment linePayment;
    EXPECT_FALSE(linePayment.DeleteByPayment(QStringLiteral("ACE"), QStringLiteral("1"), 0, 1050));
    EXPECT_TRUE(linePayment.DeleteByPayment(QStringLiteral("ACE"), QStringLiteral("1"), 1, 1050));
    EXPECT_EQ(linePayment.RecordCount(), 3);
}
