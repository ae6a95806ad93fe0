#include "ap/VendorYearEnd.h"
#include "ap/Payables.h"
#include "shared/clsMultiUser.h"

namespace {

class VendorYearEndTest : public PayablesTest {
protected:
    VendorYearEndTest() {
        ControlInfo().Update([](clsControlInfo& fresh) { fresh.CurrentPurchasingYear = 2010; });
        AddCheck(1, "ACE", 300_usd);
        AddCheck(2, "ACE", 50_usd, {2011, 1, 1}); // counted as this year's until the year end
        SetPurchases(700_usd, 350_usd);
    }
    static void SetPurchases(Money lastYear, Money thisYear) {
        clsAPVendor vendor;
        vendor.Read("=", "ACE");
        vendor.PurchasesLastYear = lastYear;
        vendor.PurchasesThisYear = thisYear;
        vendor.Save();
    }
    static void ExpectPurchases(Money lastYear, Money thisYear, int year) {
        clsAPVendor vendor;
        vendor.Read("=", "ACE");
        EXPECT_EQ(vendor.PurchasesLastYear(), lastYear);
        EXPECT_EQ(vendor.PurchasesThisYear(), thisYear);
        clsControlInfo information;
        information.Read();
        EXPECT_EQ(information.CurrentPurchasingYear(), year);
    }
};

} // namespace

TEST_F(VendorYearEndTest, ChecksOfTheNewYearCountForIt) {
    ASSERT_TRUE(ProcessVendorYearEnd(VendorYearEnd::RollOver, 2010));
    ExpectPurchases(300_usd, 50_usd, 2011);
    User.Expect("Another user has already done the vendor year end for 2010."); // who was asked too
    ASSERT_TRUE(ProcessVendorYearEnd(VendorYearEnd::RollOver, 2010));
    ExpectPurchases(300_usd, 50_usd, 2011);
    SetPurchases(300_usd, 999_usd);
    ControlInfo().Update([](clsControlInfo& fresh) { fresh.CurrentPurchasingYear = 2010; });
    ASSERT_TRUE(ProcessVendorYearEnd(VendorYearEnd::ThisYearOnly, 2010));
    ExpectPurchases(300_usd, 50_usd, 2011);
    ASSERT_TRUE(ProcessVendorYearEnd(VendorYearEnd::KeepTotals, 2011));
    ExpectPurchases(300_usd, 50_usd, 2012);
}

TEST_F(VendorYearEndTest, NothingChangesWhileAnotherUserHoldsTheSettings) {
    ASSERT_TRUE(MultiUser().LockMe("J84K2N48", "1", {}, nullptr, "BEN"));
    User.Expect("The vendor totals have not been changed.");
    EXPECT_FALSE(ProcessVendorYearEnd(VendorYearEnd::RollOver, 2010));
    ExpectPurchases(700_usd, 350_usd, 2010);
}

TEST_F(VendorYearEndTest, TotalsWithoutChecksNeedA1099Too) {
    const auto years = [] { return YearsWithPayments(QStringLiteral("ACE")).join(u' '); };
    EXPECT_EQ(years(), u"2009 2010");
    SetPurchases(0_usd, 50_usd); // the check of the new year
    EXPECT_EQ(years(), u"2010");
    CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM "AP Checks" WHERE "Check" = 1)"));
    EXPECT_EQ(years(), u"");
    SetPurchases(0_usd, 350_usd);
    EXPECT_EQ(years(), u"2010");
}
