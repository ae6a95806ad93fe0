#include "TwoUsers.h"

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

TEST_F(ControlInfoTest, ADateBeforeTodayIsHisWhoTypesItUntilItsMonthIsClosed) {
    const QDate today = QDate::currentDate(), own(2010, 9, 30);
    const auto expectDates = [](const QDate& his, const QDate& company) {
        clsControlInfo stored;
        ASSERT_TRUE(ControlInfo().Read() && stored.Read());
        EXPECT_EQ(ControlInfo().SysDate(), his);
        EXPECT_EQ(stored.CompanyDate(), company);
    };
    ColleagueMovesProcessingDate({2010, 10, 8});
    ASSERT_TRUE(ControlInfo().TypeSysDate(own));
    expectDates(own, {2010, 10, 8});
    ColleagueMovesProcessingDate({2010, 10, 11});
    expectDates(own, {2010, 10, 11});
    for (const auto& [run, company] : {std::pair{own, QDate(2010, 10, 11)},
                                       {QDate(2010, 10, 12), QDate(2010, 10, 12)},
                                       {today.addDays(1), QDate(2010, 10, 12)}}) {
        ASSERT_TRUE(ControlInfo().Update([&](clsControlInfo& fresh) { fresh.MoveSysDate(run); }));
        expectDates(own, company);
    }
    const auto close = [](short month) {
        clsControlInfo theirs;
        EXPECT_TRUE(theirs.Update([&](clsControlInfo& fresh) { fresh.CurrentlyOpenMonth = month; }));
    };
    close(10);
    expectDates({2010, 10, 12}, {2010, 10, 12});
    ASSERT_TRUE(ControlInfo().TypeSysDate(own)); // for reports of the closed month
    close(11);
    expectDates(own, {2010, 10, 12});

    ASSERT_TRUE(ControlInfo().TypeSysDate({2010, 11, 2})); // the latest so far
    expectDates({2010, 11, 2}, {2010, 11, 2});
    ColleagueMovesProcessingDate(today.addDays(40)); // mistyped
    expectDates({2010, 11, 2}, today.addDays(40));
    ASSERT_TRUE(ControlInfo().TypeSysDate(today));
    expectDates(today, today);
    ColleagueMovesProcessingDate(today.addDays(1));
    expectDates(today.addDays(1), today.addDays(1));
}
