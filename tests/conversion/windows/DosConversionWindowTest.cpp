/*
 * Drives the window that converts DOS data: a folder is typed in, payroll alone is chosen, and the
 * window must close after its two messages with only employees brought over.
 */
#include "../DosBooks.h"

#include "Windows.h"
#include "ap/clsAPVendor.h"
#include "pr/clsPREmployee.h"
#include "shell/Program.h"

namespace {

class DosConversionWindowTest : public DosBooksOf<WindowTest> {};

TEST_F(DosConversionWindowTest, ConvertsPayrollAloneAndCloses) {
    const FirstStart start;
    // One employee is enough; the check for vendors below shows that the rest was left out.
    Write("PREMPL.DA1", {Record(108, {{1, "ANN MILLER"}, {13, 1}})});
    CommandOf(QStringLiteral("mnuConvertDOS"))();
    Window* window = OpenWindows().first();
    Picture(*window, "convert-dos");
    TypeIn(*window, "fldTWDir", Dos.path());
    Click(*window, "chkPayrollOnly");
    User.Expect("Payroll data has been converted.");
    User.Expect("Data conversion has been completed.");
    Click(*window, "btnOK");
    EXPECT_TRUE(OpenWindows().isEmpty());
    EXPECT_TRUE(clsPREmployee().Read("=", "1"));
    EXPECT_FALSE(clsAPVendor().MoveFirst());
    EXPECT_EQ(Security().Companies().first().Name, u"Acme Builders"); // at the log-in
}

} // namespace
