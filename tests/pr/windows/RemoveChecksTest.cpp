#include "Windows.h"
#include "pr/clsPRHistory.h"

class RemoveChecksWindowTest : public WindowTest {};

TEST_F(RemoveChecksWindowTest, ThisYearsChecksStay) {
    for (const int process : {2, 3}) {
        clsPRHistory run;
        run.Process = process;
        run.PostDate = QDate(2009, 6, process);
        run.StartingCheck = 100 + process;
        ASSERT_TRUE(run.Save());
    }
    CommandOf(QStringLiteral("mnuRemovePR"))();
    Settle();
    Window& window = *OpenWindows().last();
    Picture(window, QStringLiteral("frmRemovePRPaidItems"));
    TypeIn(window, "dcDate", QStringLiteral("010110"));
    User.Expect("You can't remove checks written this year.");
    Click(window, "btnOK");
    TypeIn(window, "dcDate", QStringLiteral("123109"));
    User.Expect("Confirm that you want to remove all checks paid on or before 12/31/2009");
    User.Expect("1 record was deleted.");
    Click(window, "btnOK");
    EXPECT_TRUE(OpenWindows().isEmpty());
}
