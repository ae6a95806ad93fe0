#include "pr/PayPeriods.h"
#include "Company.h"

TEST(PayPeriodTest, TheNextOneHasTheSameKind) {
    const struct {
        QDate Start, End, NextStart, NextEnd;
        int PayPeriods = 0; // in a year; not always known
    } cases[] = {
        // Weeks
        {{2010, 9, 4}, {2010, 9, 10}, {2010, 9, 11}, {2010, 9, 17}},
        {{2010, 10, 11}, {2010, 10, 15}, {2010, 10, 18}, {2010, 10, 22}},
        {{2010, 10, 4}, {2010, 10, 15}, {2010, 10, 18}, {2010, 10, 29}, 26},
        {{2010, 12, 19}, {2011, 1, 1}, {2011, 1, 2}, {2011, 1, 15}},
        {{2020, 2, 16}, {2020, 2, 29}, {2020, 3, 1}, {2020, 3, 14}, 26},
        {{2010, 2, 1}, {2010, 2, 28}, {2010, 3, 1}, {2010, 3, 28}, 13},
        // Months
        {{2011, 1, 1}, {2011, 1, 31}, {2011, 2, 1}, {2011, 2, 28}},
        {{2011, 2, 1}, {2011, 2, 28}, {2011, 3, 1}, {2011, 3, 31}},
        {{2010, 8, 26}, {2010, 9, 25}, {2010, 9, 26}, {2010, 10, 25}},
        {{2012, 1, 26}, {2012, 2, 25}, {2012, 2, 26}, {2012, 3, 25}, 12},
        // Halves of a month
        {{2010, 12, 1}, {2010, 12, 15}, {2010, 12, 16}, {2010, 12, 31}},
        {{2010, 12, 16}, {2010, 12, 31}, {2011, 1, 1}, {2011, 1, 15}},
        {{2012, 2, 1}, {2012, 2, 15}, {2012, 2, 16}, {2012, 2, 29}},
        {{2011, 2, 16}, {2011, 2, 28}, {2011, 3, 1}, {2011, 3, 15}, 24},
        {{2010, 10, 11}, {2010, 10, 25}, {2010, 10, 26}, {2010, 11, 10}},
        {{2011, 2, 26}, {2011, 3, 10}, {2011, 3, 11}, {2011, 3, 25}},
        // After a first period that was cut short
        {{2010, 9, 8}, {2010, 9, 10}, {2010, 9, 11}, {2010, 9, 13}},
        {{2010, 9, 8}, {2010, 9, 10}, {2010, 9, 11}, {2010, 9, 17}, 52},
        {{2010, 9, 8}, {2010, 9, 15}, {2010, 9, 16}, {2010, 9, 30}, 24},
        {{2010, 9, 8}, {2010, 9, 30}, {2010, 10, 1}, {2010, 10, 31}, 12},
        {{}, {2010, 9, 10}, {}, {2010, 9, 10}, 52},
    };
    for (const auto& [start, end, nextStart, nextEnd, payPeriods] : cases) {
        const PayPeriod next = PayPeriod{start, end}.Next(payPeriods);
        EXPECT_EQ(next.Start, nextStart) << qPrintable(end.toString());
        EXPECT_EQ(next.End, nextEnd) << qPrintable(end.toString());
    }
}

TEST(PayPeriodTest, PeopleGetThoseOfTheirOwnLength) {
    const struct {
        QDate Start, End;
        QList<int> PayPeriods;
    } cases[] = {
        {{2010, 9, 4}, {2010, 9, 10}, {52}},
        {{2010, 10, 11}, {2010, 10, 15}, {52}},
        {{2010, 9, 8}, {2010, 9, 10}, {}},
        {{2010, 9, 5}, {2010, 9, 18}, {26}},
        {{2011, 2, 16}, {2011, 2, 28}, {24}},
        {{2010, 12, 16}, {2010, 12, 31}, {24}},
        {{2010, 8, 26}, {2010, 9, 25}, {12}},
        {{2010, 9, 6}, {2010, 10, 3}, {13}},
    };
    for (const auto& [start, end, payPeriods] : cases) {
        QList<int> fitting;
        for (const int each : {12, 13, 24, 26, 52})
            if (PayPeriod{start, end}.IsOneOf(each)) fitting << each;
        EXPECT_EQ(fitting, payPeriods) << qPrintable(end.toString());
    }
}
