#pragma once

#include "gl/GLPeriodClose.h"
#include "shared/clsMultiUser.h"
#include <gtest/gtest.h>

// Closes the open month; what is asked on the way is for the user of the test.
inline void CloseOpenMonth() {
    PeriodClose close;
    close.OfferBackup = close.MakeBackup = [] { return true; };
    close.PrintResultPosting = close.PrintReport = [] {};
    EXPECT_TRUE(MultiUser().LockMe(QStringLiteral("M03S2F02")));
    EXPECT_TRUE(close.Prepare() && close.Process());
    MultiUser().UnlockMe(QStringLiteral("M03S2F02"));
}
