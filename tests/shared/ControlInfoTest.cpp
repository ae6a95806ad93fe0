#include "Company.h"

using ControlInfoTest = CompanyTest;

TEST_F(ControlInfoTest, UsersWhoChangeDifferentSettingsKeepBothChanges) {
    clsControlInfo theirs;
    ASSERT_TRUE(ControlInfo().Read());
    ASSERT_TRUE(theirs.Read());
    theirs.CompanyName = "Renamed Builders";
    ASSERT_TRUE(theirs.Save());
    const auto takeNumber = [](clsControlInfo& information) {
        information.NextCheckNumber = information.NextCheckNumber() + 1;
    };
    const int before = theirs.NextCheckNumber();
    ASSERT_TRUE(ControlInfo().Update(takeNumber));
    ASSERT_TRUE(theirs.Update(takeNumber)); // works on a fresh read
    ASSERT_TRUE(ControlInfo().Read());
    EXPECT_EQ(ControlInfo().CompanyName(), u"Renamed Builders");
    EXPECT_EQ(ControlInfo().NextCheckNumber(), before + 2);
}

TEST_F(ControlInfoTest, BatchesAreCountedByDayAndDatesComparedWithTheOpenMonth) {
    clsControlInfo& information = ControlInfo();
    ASSERT_TRUE(information.Read());
    for (const auto& [day, number] : std::initializer_list<std::pair<int, int>>{{15, 1}, {15, 2}, {16, 1}}) {
        information.BeginBatch("AP", QDate(2010, 9, day));
        EXPECT_EQ(information.APBatchNumber(), number);
        EXPECT_EQ(information.APBatchDate(), QDate(2010, 9, day));
    }
    EXPECT_EQ(information.ARBatchNumber(), 0);
    EXPECT_EQ(information.IsInGLOpenMonth(QDate(2010, 8, 31)), 0);
    EXPECT_EQ(information.IsInGLOpenMonth(QDate(2010, 9, 30)), 1);
    EXPECT_EQ(information.IsInGLOpenMonth(QDate(2010, 10, 1)), 2);
}
