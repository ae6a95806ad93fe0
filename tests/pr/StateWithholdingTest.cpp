#include "pr/StateWithholding.h"
#include "pr/TaxFolder.h"

namespace {

struct Worked {
    const char* State;
    const char* Status;
    int Wages; // of a week
    int Exemptions, AdditionalExemptions, SpecialExemptions;
    double Withheld;
};

// 120.00 of federal tax, 62.00 of Social Security and 14.50 of Medicare have been taken from each.
StateCheck Week(const Worked& worked) {
    StateCheck check{{worked.State, worked.Status}, 52};
    check.Exemptions = worked.Exemptions;
    check.AdditionalExemptions = worked.AdditionalExemptions;
    check.SpecialExemptions = worked.SpecialExemptions;
    check.StateWages = check.FederalWages = Money(worked.Wages);
    check.FederalWithholding = 120_usd;
    check.FICAWithholding = 62_usd;
    check.MedicareWithholding = 14.5_usd;
    check.FederalStatus = QStringLiteral("S");
    return check;
}

void Compare(const QList<Worked>& cases, const QDate& date = QDate(2010, 9, 15)) {
    clsPRTax tax(date);
    for (const Worked& worked : cases)
        EXPECT_EQ(StateWithholding(Week(worked), tax).ToDouble(), worked.Withheld)
            << worked.State << " " << worked.Status << " " << worked.Wages;
}

TEST(StateWithholdingTest, InstalledTaxes) {
    Compare({
        {"AR", "ALL", 1000, 2, 0, 0, 53.65},
        {"CA", "M1", 1000, 0, 1, 0, 24.26},
        {"CO", "M", 1000, 2, 0, 0, 32.90},
        {"CT", "RA", 600, 0, 0, 0, 20.08},
        {"DE", "M", 1000, 2, 0, 0, 36.90},
        {"DC", "S", 1000, 2, 0, 0, 53.37},
        {"GA", "M1", 1000, 1, 2, 0, 41.50},
        {"HI", "UH", 1000, 2, 0, 0, 64.72},
        {"ID", "H", 1000, 2, 0, 0, 58.40},
        {"IL", "ALL", 1000, 2, 1, 0, 27.12},
        {"IN", "ALL", 1000, 2, 1, 0, 31.71},
        {"KS", "S", 1000, 2, 0, 0, 46.11},
        {"KY", "ALL", 1000, 2, 0, 0, 51.25},
        {"LA", "M", 1000, 2, 1, 0, 25.53},
        {"ME", "S", 1000, 1, 0, 0, 62.87},
        {"MD", "S", 1000, 2, 0, 320, 66.66},
        {"MA", "ALL", 1000, 2, 1, 1, 40.77},
        {"MI", "ALL", 1000, 2, 0, 0, 37.48},
        {"MN", "S", 1000, 2, 0, 0, 50.38},
        {"MS", "M1", 1000, 60, 0, 0, 36.92},
        {"MT", "ALL", 1000, 2, 0, 0, 47.50},
        {"NE", "S", 1000, 2, 0, 0, 47.26},
        {"NJ", "RB", 1000, 2, 0, 0, 17.31},
        {"NM", "S", 1000, 2, 0, 0, 34.81},
        {"NY", "M", 1000, 2, 0, 0, 48.38},
        {"NC", "W", 1000, 2, 0, 0, 58.53},
        {"ND", "S", 1000, 2, 0, 0, 17.15},
        {"OH", "ALL", 1000, 2, 0, 0, 31.27},
        {"OK", "H", 1000, 2, 0, 0, 32.56},
        {"OR", "S", 1000, 3, 0, 0, 55.22},
        {"PA", "ALL", 1000, 0, 0, 0, 30.70},
        {"RI", "H", 1000, 2, 0, 0, 35.73},
        {"SC", "ALL", 1000, 2, 0, 0, 54.54},
        {"VT", "M", 1000, 2, 0, 0, 25.05},
        {"VA", "ALL", 1000, 2, 0, 0, 47.17},
        {"WV", "M2", 1000, 2, 0, 0, 47.02},
        {"WI", "S", 600, 1, 0, 0, 32.35},
        {"CA", "M1", 400, 0, 1, 0, 3.11}, // the low income limit is that of single people
        {"CT", "NON", 600, 0, 0, 0, 0},
        {"OK", "MS", 100, 2, 0, 0, 0},
        {"TX", "ALL", 1000, 0, 0, 0, 0},
    });
}

// States whose installed taxes have no rows yet.
TEST(StateWithholdingTest, OtherMethods) {
    TaxFolder folder;
    folder.Install("AL\tM\tPE\t2010-01-01\t3000\t\n"
                   "AL\tS\tPE\t2010-01-01\t1500\t\n"
                   "AL\tALL\tAE\t2010-01-01\t500\t\n"
                   "AL\tM\tSD\t2010-01-01\t7500\t\n"
                   "AL\tS\tSD\t2010-01-01\t2500\t\n"
                   "AL\tM\tST01\t2010-01-01\t1000\t0.02\n"
                   "AL\tM\tST02\t2010-01-01\t6000\t0.04\n"
                   "AL\tM\tST03\t2010-01-01\t0\t0.05\n"
                   "AL\tS\tST01\t2010-01-01\t500\t0.02\n"
                   "AL\tS\tST02\t2010-01-01\t3000\t0.04\n"
                   "AL\tS\tST03\t2010-01-01\t0\t0.05\n"
                   "AZ\tALL\tFED\t2010-01-01\t\t0.267\n"
                   "IA\tALL\tSDM\t2010-01-01\t1750\t4310\n"
                   "IA\tALL\tPEC\t2010-01-01\t40\t\n"
                   "IA\tALL\tST01\t2010-01-01\t10000\t0.02\n"
                   "IA\tALL\tST02\t2010-01-01\t0\t0.06\n"
                   "MO\tALL\tPE\t2010-01-01\t1200\t\n"
                   "MO\tH\tPE\t2010-01-01\t1100\t\n"
                   "MO\tALL\tSD\t2010-01-01\t5700\t\n"
                   "MO\tALL\tFEDM\t2010-01-01\t\t5000\n"
                   "MO\tALL\tST01\t2010-01-01\t9000\t0.03\n"
                   "MO\tALL\tST02\t2010-01-01\t0\t0.06\n"
                   "PR\tMC\tPE\t2010-01-01\t3000\t\n"
                   "PR\tALL\tPE\t2010-01-01\t1300\t\n"
                   "PR\tALL\tAE\t2010-01-01\t1600\t\n"
                   "PR\tALL\tAEC\t2010-01-01\t500\t\n"
                   "PR\tALL\tST01\t2010-01-01\t17000\t0.07\n"
                   "PR\tALL\tST02\t2010-01-01\t0\t0.14\n"
                   "UT\tALL\tPE\t2010-01-01\t2000\t\n"
                   "UT\tALL\tST01\t2010-01-01\t0\t0.05\n"
                   "ND\tALL\tFED\t2001-01-01\t\t0.14\n"
                   "CT\tALL\tSDM\t2001-01-01\t20000\t12000\n"
                   "CT\tALL\tST01\t2001-01-01\t0\t0.05\n"
                   "WI\tALL\tSD\t2001-01-01\t6000\t\n"
                   "WI\tALL\tSDM\t2001-01-01\t10000\t20000\n"
                   "WI\tALL\tFED\t2001-01-01\t\t0.0123\n");
    Compare({
        {"AL", "H", 1000, 2, 0, 0, 36.98},
        {"AZ", "S", 1000, 0, 0, 0, 32.04},
        {"IA", "S", 1000, 3, 0, 0, 37.06},
        {"MO", "H", 1000, 1, 1, 0, 39.92},
        {"PR", "HC", 1000, 2, 1, 0, 103.38},
        {"UT", "S", 1000, 2, 0, 0, 46.15},
        {"WI", "S", 100, 0, 0, 0, 1.23},
        {"WI", "S", 100, 1, 0, 0, 0},
        {"CT", "RA", 500, 0, 0, 0, 13.46}, // no step by which the exemption would fall
    });
    Compare({{"ND", "S", 1000, 0, 0, 0, 16.8}}, QDate(2002, 1, 31));
    Compare({{"ND", "S", 1000, 0, 0, 0, 0}}, QDate(2002, 2, 1));
}

TEST(StateWithholdingTest, Brackets) {
    TaxBrackets brackets{{10000_usd, 0.02}, {20000_usd, 0.04}, {Money(), 0.06}};
    EXPECT_EQ(BracketTax(5000_usd, brackets), 100_usd);
    EXPECT_EQ(BracketTax(15000_usd, brackets), 400_usd);
    EXPECT_EQ(BracketTax(25000_usd, brackets), 900_usd);
    EXPECT_EQ(StepTableValue(10000_usd, brackets), 0.04);
    brackets.removeLast();
    EXPECT_EQ(BracketTax(25000_usd, brackets), 600_usd);
    EXPECT_EQ(StepTableValue(25000_usd, brackets), 0);
}

} // namespace
