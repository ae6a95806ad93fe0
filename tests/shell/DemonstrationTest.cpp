#include "Program.h"

#include "ap/APReportTables.h"
#include "ar/ARLibrary.h"
#include "gl/clsGLAccount.h"
#include "shared/report/clsReport.h"

namespace {

Money OpenAtEnd(const char* source, const QDate& end) {
    clsReport report;
    clsOpenInvoice& open = report.WorkTable<clsOpenInvoice>();
    if (qstrcmp(source, "AP") == 0)
        FillOpenAPInvoices(open, {}, end);
    else
        FillARReportDetail(report.WorkTable<clsARDetail>(), open, {}, end);
    Money sum;
    for (const clsOpenInvoice& invoice : Each(open)) sum += invoice.Invoiced() - invoice.Settled();
    return sum;
}

Money JobCosts(const QDate& month) {
    return CompanyDatabase()
        .QueryValue(
            QStringLiteral(R"(SELECT sum(Amount) FROM "JC Detail" WHERE "Invoice date" BETWEEN ? AND ?)"),
            {month, month.addMonths(1).addDays(-1)})
        .ToMoney();
}

} // namespace

// Who compares its modules finds the same in each month that is on file.
TEST_F(ProgramTest, TheDemonstrationsModulesAgreeWithItsLedger) {
    ASSERT_EQ(StartSession(2, SystemManager).State, Opened::Yes);
    const auto balance = [](int number, int monthsBack) {
        clsGLAccount account;
        EXPECT_TRUE(account.IsGLPostingAccount(number));
        return account.Balance(monthsBack)();
    };
    Money wages; // that the payroll service has paid
    for (int monthsBack = 0; monthsBack < clsGLAccount::MonthsKept; ++monthsBack) {
        const QDate month = QDate(2010, 9, 1).addMonths(-monthsBack), end = month.addMonths(1).addDays(-1);
        SCOPED_TRACE(qPrintable(DateText(end)));
        for (const auto& [source, account] : {std::pair{"AP", 20100}, {"AR", 11000}}) {
            EXPECT_EQ(OpenAtEnd(source, end), balance(account, monthsBack));
            EXPECT_GT(balance(account, monthsBack), Money());
        }
        if (month.year() < 2010) continue; // jobs of the years before are gone
        Money costs;
        for (const int account : {40100, 40300, 40400, 40500, 40600}) costs += balance(account, monthsBack);
        EXPECT_EQ(JobCosts(month), costs);
        if (monthsBack > 0) wages += balance(40100, monthsBack) + balance(50100, monthsBack);
    }
    // A cent of each quarter may be lost when its employees share it.
    const Money paid =
        CompanyDatabase()
            .QueryValue(QStringLiteral(R"(SELECT sum("Regular pay") FROM "PR Time card header" )"
                                       R"(WHERE "Check date" < '2010-09-01')"))
            .ToMoney();
    EXPECT_LE((paid - wages).Abs(), 0.10_usd);
}
