#include "pr/PayPeriods.h"
#include "Company.h"

TEST(PayPeriodTest, TheNextOneHasTheSameKind) {
    const struct {
        QDate Start, End, NextStart, NextEnd;
    } cases[] = {
        {{2010, 9, 4}, {2010, 9, 10}, {2010, 9, 11}, {2010, 9, 17}},
        {{2010, 12, 19}, {2011, 1, 1}, {2011, 1, 2}, {2011, 1, 15}},
        {{2011, 1, 1}, {2011, 1, 31}, {2011, 2, 1}, {2011, 2, 28}},
        {{2011, 2, 1}, {2011, 2, 28}, {2011, 3, 1}, {2011, 3, 31}},
        {{2010, 12, 1}, {2010, 12, 15}, {2010, 12, 16}, {2010, 12, 31}},
        {{2010, 12, 16}, {2010, 12, 31}, {2011, 1, 1}, {2011, 1, 15}},
        {{2011, 2, 1}, {2011, 2, 15}, {2011, 2, 16}, {2011, 2, 28}},
        {{2011, 2, 16}, {2011, 2, 28}, {2011, 3, 1}, {2011, 3, 15}},
        {{2010, 9, 25}, {2010, 10, 1}, {2010, 10, 2}, {2010, 10, 8}},
        {{}, {2010, 9, 10}, {}, {2010, 9, 10}},
    };
    for (const auto& [start, end, nextStart, nextEnd] : cases) {
        const PayPeriod next = PayPeriod{start, end}.Next();
        EXPECT_EQ(next.Start, nextStart) << qPrintable(end.toString());
        EXPECT_EQ(next.End, nextEnd) << qPrintable(end.toString());
    }
}
