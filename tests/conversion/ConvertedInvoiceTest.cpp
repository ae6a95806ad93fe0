/*
 * Settles an invoice whose amounts divide unevenly and checks the split twice, once over the lines
 * that charge an account and once over those that charge a job. Both sets describe the same
 * invoice, so each on its own has to account for all of the cash and discounts.
 */
#include "conversion/ConvertedInvoice.h"
#include "Company.h"
#include "ap/clsAPInvoice.h"

class ConvertedInvoiceTest : public CompanyTest {};

// The ledger's lines and, besides them, the costs of jobs, paid by three checks in odd parts.
TEST_F(ConvertedInvoiceTest, ChecksPayTheirCashOnTheLinesToTheCent) {
    clsAPInvoice invoice;
    invoice.AddNew();
    invoice.Gross = 1000_usd;
    invoice.RetainageAmount = 100_usd;
    invoice.DiscountAmount = 18_usd;
    invoice.WorkersComp = 10_usd;
    for (const auto& [account, amount] :
         {std::pair{50100, 333.33_usd}, {50200, 666.67_usd}, {0, 250.01_usd}, {0, 749.99_usd}}) {
        clsAPLine& line = invoice.Lines.Add();
        line.Line = short(invoice.Lines().size());
        line.Account = account;
        line.Job = account ? "" : "12";
        line.Amount = amount;
    }
    // The cash comes to 872.00. With three discounts of 6.00 and the 10.00 of workers' comp that
    // makes 900.00, which is the gross of 1,000.00 less 100.00 retainage, so nothing stays open.
    const std::map<int, Money> checks{{1, 100.01_usd}, {2, 333.33_usd}, {3, 438.66_usd}};
    for (const auto& [check, cash] : checks) {
        clsAPPayment& payment = invoice.Payments.Add();
        payment.Check = check;
        payment.Amount = cash;
        payment.Discount = 6_usd;
    }
    ASSERT_TRUE(SettleConvertedInvoice(invoice));
    EXPECT_TRUE(invoice.Paid());
    for (const bool isCharged : {true, false}) {
        std::map<int, Money> paid;
        Money amounts;
        for (clsAPLine& line : invoice.Lines()) {
            if ((line.Account() != 0) != isCharged) continue;
            amounts += line.Amount();
            EXPECT_EQ(line.Amount() - line.WCGLI() - line.AmountPaid() - line.DiscountTaken(), 0_usd);
            for (const clsAPJCPayment& payment : line.Payments()) paid[payment.Check()] += payment.Amount();
        }
        EXPECT_EQ(amounts, 900_usd);
        EXPECT_EQ(paid, checks);
    }
}
