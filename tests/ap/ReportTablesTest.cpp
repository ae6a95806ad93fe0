#include "ap/APReportTables.h"
#include "ap/Checks.h"
#include "shared/report/clsReport.h"

namespace {

class APReportTables : public CheckRunBooks<> {
protected:
    // 4711 paid in two parts, by a check in September and one in October
    APReportTables() {
        clsGLAccount account;
        account.AddNew();
        account.Account = 50100;
        account.Sequence = 2;
        account.AccountType = "P";
        account.Save();
        Bill("ACE", "4711", {{600_usd, "1"}, {300_usd, "2"}, {100_usd, "2", false, 0}});
        Bill("BOB", "17", {{50_usd}});
        Pay(1001, 600_usd, {2010, 9, 30}, 1);
        Pay(1002, 300_usd, {2010, 10, 1}, 2);
    }
    static void Pay(int check, Money amount, const QDate& date, int line) {
        AddPayment("ACE", "4711", check, amount);
        clsAPPayment payment;
        payment.Read("=", "ACE", "4711", 1, check);
        payment.CheckDate = date;
        payment.Save();
        AddLinePayment("ACE", "4711", line, check, amount);
    }
    static QString Rows(const SqlCondition& chosen, bool linePayments, const QDate& until = {}) {
        clsReport report;
        auto& detail = report.WorkTable<clsAPDetail>();
        FillAPDetail(detail, chosen, linePayments, until);
        QStringList rows;
        for (const clsAPDetail& row : Each(detail)) {
            const Money amount =
                row.Amount() + row.LinePaymentAmount() + row.PaymentAmount(); // only one of them is set
            rows << QStringLiteral("%1/%2/%3 %4")
                        .arg(row.Line())
                        .arg(row.Check())
                        .arg(row.Sequence())
                        .arg(amount.ToText({}));
        }
        return rows.join(QStringLiteral(", "));
    }
};

} // namespace

TEST_F(APReportTables, DetailHoldsLinesTheirPaymentsAndThoseOfTheInvoice) {
    const SqlCondition ace{QStringLiteral("i.Vendor = 'ACE'"), {}};
    EXPECT_EQ(Rows(ace, true), u"1/0/2 600.00, 1/1001/0 600.00, 2/0/2 300.00, 2/1002/0 300.00, 3/0/0 100.00, "
                               "32767/1001/0 600.00, 32767/1002/0 300.00");
    EXPECT_EQ(Rows(ace, true, {2010, 9, 30}),
              u"1/0/2 600.00, 1/1001/0 600.00, 2/0/2 300.00, 3/0/0 100.00, 32767/1001/0 600.00");
    SqlCondition secondJob = ace;
    secondJob &= RangeListToSQL(QStringLiteral("l.Job"), QStringLiteral("2, 7-9"), 6);
    EXPECT_EQ(Rows(secondJob, false),
              u"2/0/2 300.00, 3/0/0 100.00, 32767/1001/0 600.00, 32767/1002/0 300.00");
    User.Expect("There are no invoices that meet your qualifications.");
    EXPECT_EQ(Rows({QStringLiteral("i.Type = 0"), {}}, true), u"");
}

TEST_F(APReportTables, BalancesAddUpThePaymentsOfEachInvoice) {
    clsReport report;
    auto& balance = report.WorkTable<clsAPBalance>();
    FillAPBalances(balance, {QStringLiteral("i.Type = 1"), {}});
    ASSERT_EQ(balance.RecordCount(), 2) << "one row for each invoice";
    ASSERT_TRUE(balance.Read("=", "ACE", "4711", 1));
    EXPECT_EQ(balance.Paid(), 900_usd);
}
