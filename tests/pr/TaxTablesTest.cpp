#include "Company.h"
#include "pr/TaxFolder.h"
#include "pr/clsPRStateTax.h"

namespace {

class TaxTablesTest : public CompanyTest {};

TEST_F(TaxTablesTest, ValuesAreThoseInForceOnThePostingDate) {
    TaxFolder folder;
    folder.Install("US\tALL\tFIC\t2005-01-01\t90000\t0.062\n"
                   "US\tALL\tFIC\t2006-01-01\t94200\t0.062\n"
                   "US\tS\tST1\t2005-01-01\t1000\t0\n"
                   "US\tS\tST1\t2006-01-01\t1100\t0\n"
                   "US\tS\tST2\t2006-01-01\t2000\t0.1\n" // a bracket that begins later is passed over
                   "US\tS\tST3\t2005-01-01\t0\t0.2\n"
                   "MD\tALL\tPE\t2005-01-01\t3200\t\n"
                   "MD\tALL\tST1\t2005-01-01\t0\t0.05\n"
                   "MD\tM\tPE\t2005-01-01\t2400\t\n");
    double rate = 0;
    Money cutoff;
    clsPRTax old(QDate(2005, 12, 31)), present(QDate(2006, 1, 1));
    EXPECT_TRUE(old.FICARateAndCutoff(rate, cutoff));
    EXPECT_EQ(cutoff, 90000_usd);
    EXPECT_TRUE(present.FICARateAndCutoff(rate, cutoff));
    EXPECT_EQ(cutoff, 94200_usd);
    EXPECT_FALSE(present.MedicareRateAndCutoff(rate, cutoff));

    ASSERT_EQ(old.FederalTaxTable("S").size(), 2);
    EXPECT_EQ(old.FederalTaxTable("S")[0].Limit, 1000_usd);
    EXPECT_EQ(old.FederalTaxTable("S")[1].Rate, 0.2);
    ASSERT_EQ(present.FederalTaxTable("S").size(), 3);
    EXPECT_EQ(present.FederalTaxTable("S")[0].Limit, 1100_usd);

    EXPECT_EQ(old.PersonalExemption({"MD", "M"}), 2400_usd);
    EXPECT_EQ(old.PersonalExemption({"MD", "S"}), 3200_usd);
    EXPECT_EQ(old.TaxTable({"MD", "M"}).size(), 1);
    EXPECT_TRUE(old.HasState("MD"));
    EXPECT_FALSE(old.HasState("VA"));
    EXPECT_FALSE(clsPRTax(QDate(2004, 12, 31)).HasState("MD"));
}

TEST_F(TaxTablesTest, InstalledTaxesServeAPayrollAndMissingOnesAreTold) {
    clsPRTax tax(QDate(2010, 9, 15));
    EXPECT_EQ(tax.Missing(), "");
    EXPECT_FALSE(tax.FederalTaxTable("FE").isEmpty());
    EXPECT_EQ(tax.StandardDeduction({"MD", "S"}, 5000_usd), 1500_usd);
    EXPECT_EQ(tax.StandardDeduction({"MD", "S"}, 12000_usd), 1800_usd);
    EXPECT_EQ(tax.StandardDeduction({"MD", "S"}, 50000_usd), 2000_usd);
    QStringList statuses;
    QString exemptions;
    EXPECT_TRUE(tax.EmployeeStateEntry("GA", statuses, exemptions));
    EXPECT_EQ(statuses.join(u' '), "S M1 M2 H");
    EXPECT_EQ(exemptions, "12");
    EXPECT_EQ(TaxStatusDescription("M1"), "Married, one income");

    EXPECT_EQ(clsPRTax(QDate(2009, 12, 31)).Missing(),
              "The payroll tax tables hold no federal taxes for 12/31/2009.");
}

TEST_F(TaxTablesTest, ARateThatCannotBeReadIsNoTaxOfZero) {
    TaxFolder folder;
    for (const char* row : {"1/1/2011\t106800\t0.042", "2011-01-01\t106800\t4.2%", "2011-01-01\t106800",
                            "2010-01-01\t106800\t0.062\nUS\tALL\tFIC\t2010-01-01\t106800\t0.042"})
        EXPECT_THROW(folder.Install("US\tALL\tFIC\t" + QByteArray(row)), std::runtime_error) << row;
    folder.Install("US\tS\tST01\t2010-01-01\t6050\t0.1\nUS\tM\tST01\t2011-01-01\t13750\t0.1\n"
                   "US\tALL\tFIC\t2011-01-01\t106800\t0.042\r\n");
    EXPECT_EQ(clsPRTax(QDate(2011, 1, 7)).FederalYear(), "2010")
        << "the income tax of singles is that of 2010";
    double rate = 0;
    Money cutoff;
    EXPECT_TRUE(clsPRTax(QDate(2011, 1, 7)).FICARateAndCutoff(rate, cutoff));
    EXPECT_EQ(rate, 0.042);

    QFile next(ProgramFolder() + "/rates-2012.tsv"); // without headings
    ASSERT_TRUE(next.open(QFile::WriteOnly));
    next.write("US\tALL\tFIC\t2012-01-01\t110100\t0.05\n");
    next.close();
    folder.Install({});
    EXPECT_TRUE(clsPRTax(QDate(2012, 1, 6)).FICARateAndCutoff(rate, cutoff));
    EXPECT_EQ(rate, 0.05);
}

TEST_F(TaxTablesTest, WithoutASoundDatabaseNothingIsCalculated) {
    QFile installed(ProgramFolder() + "/PRTax.mdb");
    ASSERT_TRUE(installed.open(QFile::ReadOnly));
    const QByteArray sound = installed.readAll();
    const TaxFolder folder;
    EXPECT_TRUE(clsPRTax(QDate(2010, 9, 15)).Missing().endsWith("cannot be read."));

    QFile damaged(ProgramFolder() + "/PRTax.mdb"); // in the rows of some states
    ASSERT_TRUE(damaged.open(QFile::WriteOnly));
    damaged.write(sound);
    damaged.seek(8 * 4096);
    damaged.write(QByteArray(4096, 0));
    damaged.close();
    EXPECT_TRUE(clsPRTax(QDate(2010, 9, 15)).Missing().endsWith("cannot be read."));
}

TEST_F(TaxTablesTest, StateTaxRowsTakeOnlyStates) {
    clsPRStateTax tax;
    tax.AddNew();
    tax.State = "OH";
    tax.State = "XX";
    tax.SUTEmployerRate.SetText("2.7125");
    tax.SUTEmployerCutoff.SetText("7000");
    ASSERT_TRUE(tax.Save());
    clsPRStateTax stored;
    ASSERT_TRUE(stored.Read("=", "OH"));
    EXPECT_EQ(stored.SUTEmployerRate(), 2.713);
    EXPECT_EQ(stored.SUTEmployerCutoff.Text(), "$7,000.00");
}

} // namespace
