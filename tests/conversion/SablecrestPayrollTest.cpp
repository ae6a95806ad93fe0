/*
 * Writes small payroll files of fixed columns, converts them and checks the employees, deductions,
 * assignments and tax rates that are stored. Messages are expected on User before the call that
 * shows them. One test converts the same files twice to see that nothing is doubled; the other
 * goes on to calculate a payroll, because some converted deductions need a choice by the user
 * first.
 */
#include "SablecrestBooks.h"
#include "pr/Payroll.h"
#include "pr/clsPRCalculation.h"
#include "pr/clsPRCraft.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRStateTax.h"

namespace {

class SablecrestPayrollTest : public SablecrestBooks<CompanyTest> {
protected:
    // Fills the columns that the deductions here share. A Put chained on afterwards can replace
    // one of them, as the second test does with the EP at column 18.
    static Columns Deduction(const char* code, const char* function, const char* method) {
        return Columns(292).Put(1, code).Put(15, function).Put(18, "EP").Put(21, method).Put(53, code);
    }
    static QString Assigned(const char* employee) {
        QStringList items;
        clsPRDeductionAssignment row;
        for (const clsPRDeductionAssignment& item : Each(row, "PrimaryKey", QLatin1String(employee)))
            items << QStringLiteral("%1 %2").arg(item.Priority()).arg(item.Deduction().trimmed());
        return items.join(QStringLiteral(", "));
    }
};

} // namespace

TEST_F(SablecrestPayrollTest, BringsEmployeesWithTheirDeductionsOnce) {
    Write("PRDAT10", {Columns(46).Put(1, "CARP").Put(6, "Carpenter").Put(22, "  25.50")});
    // The date is month first, so 04/05/1999 is April 5. The 3.00 at column 148 has no record in
    // the deduction file; it comes back as deduction RP12, made for this employee with method P
    // and amount 3.
    Write("PRDAT20", {Columns(1084)
                          .Put(195, "  12")
                          .Put(1, "Jones")
                          .Put(143, "UT")
                          .Put(146, "V")
                          .Put(148, " 3.00")
                          .Put(174, " 2")
                          .Put(200, "04/05/1999")
                          .Put(300, " 10")});
    Write("PRDAT40", {Columns(428).Put(1, "UT").Put(27, "  1.200").Put(380, "Y")});
    // The three HEALTH codes are alike in their first six characters. They are stored as HEALTH,
    // HEALT0 and HEALT1, numbered in the order of the file.
    Write("PRDATH80", {Deduction("UNION", "MD", "P").Put(34, "  0.50"),
                       Deduction("HEALTHINS", "NW", "D").Put(23, "     12.00"),
                       Deduction("HEALTHDEN", "AS", "H").Put(34, "  2.00"), Deduction("HEALTHVIS", "MD", "D"),
                       Deduction("12", "TM", "D").Put(114, "   100").Put(121, "   200")});
    const QByteArray unknown = "GONE";
    // Codes stand 11 columns apart from column 6 on, and the place becomes the priority: 6 + 33 is
    // place 3 and 6 + 77 is place 7. GONE has no deduction record, and 99 has no employee record.
    Write("PRDATH81", {Columns(1106)
                           .Put(1, "  12")
                           .Put(6, "UNION")
                           .Put(6 + 33, "HEALTHDEN")
                           .Put(6 + 77, "12")
                           .Put(6 + 88, unknown),
                       Columns(1106).Put(1, "  99").Put(6, "UNION")});
    // The checks below hold for both runs, so a record brought over twice would show in the
    // assignments or in the count of deductions.
    for (int run = 0; run < 2; ++run) {
        if (run == 0)
            User.Expect(
                QStringLiteral("Employee 12: deduction GONE is not on file\nDeductions of employee 99"));
        else
            User.Expect(QStringLiteral("Deductions of employee 99"));
        EXPECT_TRUE(ConvertSablecrestPayroll(Files(), Conversion));
        EXPECT_EQ(Conversion.Reminders().size(), 1) << "nobody came over again";
        clsPREmployee employee;
        ASSERT_TRUE(employee.Read("=", "12"));
        EXPECT_EQ(employee.EmployeeType(), QStringLiteral("H"));
        EXPECT_EQ(employee.VacationHoursPerYear(), 80);
        EXPECT_EQ(employee.EmploymentDate(), QDate(1999, 4, 5));
        EXPECT_EQ(employee.PersonalExemptions(), 2);
        EXPECT_TRUE(employee.MaritalStatus().isEmpty()); // not exempt from the state's tax
        EXPECT_EQ(Assigned("12"), QStringLiteral("0 RP12, 0 UNION, 3 HEALT0, 7 12"));

        clsPRDeduction deduction;
        // Five from the file, and RP12.
        EXPECT_EQ(deduction.RecordCount(), 6);
        ASSERT_TRUE(deduction.Read("=", "UNION"));
        // The method letters trade places: P in the file is stored as H, and H as P, as HEALT0
        // shows below.
        EXPECT_EQ(deduction.Method() + QString::number(deduction.Amount()), QStringLiteral("H0.5"));
        ASSERT_TRUE(deduction.Read("=", "HEALTH"));
        EXPECT_EQ(deduction.Name(), QStringLiteral("HEALTHINS"));
        EXPECT_EQ(deduction.TaxBits(), 0);
        ASSERT_TRUE(deduction.Read("=", "HEALT0"));
        EXPECT_EQ(deduction.Method() + QString::number(deduction.Amount()), QStringLiteral("P2"));
        EXPECT_EQ(deduction.AddTaxBits(), Taxes::State);
        EXPECT_TRUE(deduction.Read("=", "HEALT1"));
        ASSERT_TRUE(deduction.Read("=", "12"));
        EXPECT_EQ(deduction.JobParse(), QStringLiteral("100-200"));
        ASSERT_TRUE(deduction.Read("=", "RP12"));
        EXPECT_EQ(deduction.Method() + QString::number(deduction.Amount()), QStringLiteral("P3"));
        clsPRStateTax tax;
        ASSERT_TRUE(tax.Read("=", "UT"));
        EXPECT_TRUE(tax.Tax401k());
        EXPECT_EQ(tax.SUTEmployerRate(), 1.2);
    }
}

TEST_F(SablecrestPayrollTest, WhatPayrollDoesOtherwiseIsNamed) {
    const auto employee = [](const char* code, const char* type) {
        return Columns(1084)
            .Put(195, code)
            .Put(1, "Jones")
            .Put(143, "TX")
            .Put(146, type)
            .Put(269, "25")
            .Put(280, "52");
    };
    Write("PRDAT10", {});
    Write("PRDAT20", {employee("  12", "H"), employee("  13", "X")});
    // Method H of the file is a percentage, so 2.00 takes 2 % of the pay.
    const auto item = [](const char* code, const char* function, const char* frequency) {
        return Deduction(code, function, "H").Put(18, frequency).Put(34, "  2.00").Put(41, "21000");
    };
    Write("PRDATH80", {item("CITY", "AL", "EP"), item("CAFE", "CA", "EP"), item("NEVER", "MD", "AN"),
                       item("FIRST", "MD", "FP"), item("SECOND", "MD", "SP")});
    Write("PRDATH81", {Columns(1106).Put(1, "  12").Put(6, "CITY").Put(17, "CAFE").Put(28, "NEVER")});
    User.Expect("Employee 13, Jones, will not be paid until you choose Hourly or Salaried");
    User.Expect("with \"reset every month\" (menu Payroll, \"Deductions, Pays, Contributions\").\n\n"
                "FIRST: FP\nSECOND: SP");
    EXPECT_TRUE(ConvertSablecrestPayroll(Files(), Conversion));

    AddPayrollAccount();
    clsPREmployee jones;
    ASSERT_TRUE(jones.Read("=", "12"));
    jones.FederalMaritalStatus = "TE";
    ASSERT_TRUE(jones.Save());
    TypeTimeCard("12", {{"", 40}});
    SetPayrollPeriod({2010, 9, 17}, {2010, 9, 6}, {2010, 9, 12});
    clsPRHistory run;
    run.Begin();
    User.Expect("No payroll was calculated.\n\nPlease choose a function for CAFE in the menu Payroll under "
                "\"Deductions, Pays, Contributions\".");
    // CAFE came with function CA, for which the user has to choose another. Until then the
    // calculation stops with a message; the same run can be calculated once the deduction is saved
    // with a function.
    EXPECT_FALSE(clsPRCalculation().CalculatePayroll(run));
    clsPRDeduction cafeteria;
    ASSERT_TRUE(cafeteria.Read("=", "CAFE"));
    cafeteria.Func = "MD";
    cafeteria.Taxable = Taxes::All;
    ASSERT_TRUE(cafeteria.Save());
    EXPECT_TRUE(clsPRCalculation().CalculatePayroll(run));
    clsPRTimeCardHeader card;
    ASSERT_TRUE(card.Read("=", "12", run.Process()));
    // The pay is 40 x 25 = 1,000.00, and 2 % of it is 20.00 for each of the two. NEVER is assigned
    // to the same employee but adds nothing here.
    EXPECT_EQ(card.TaxableOtherDeductions[ThisCard](), 40_usd); // for the city and the cafeteria
}
