#include "Windows.h"
#include "conversion/SablecrestBooks.h"

class SablecrestWindowTest : public SablecrestBooks<WindowTest> {};

TEST_F(SablecrestWindowTest, ConvertsTheCompanyOfTheFolder) {
    Write("JCDAT10", {Columns(1125).Put(1, "1").Put(8, "Hill")});
    CommandOf(QStringLiteral("mnuConvertSablecrest"))();
    ASSERT_EQ(OpenWindows().size(), 1);
    Window& window = *OpenWindows().first();
    TypeIn(window, "fldCompany", "7");
    TypeIn(window, "fldFolder", Folder.path());
    Picture(window, "sablecrest");
    for (const char* missing :
         {"GLDAT60.007", "JCDAT40.007", "APDAT01.007", "PRDAT10.007", "Conversion is complete."})
        User.Expect(QLatin1String(missing));
    Click(window, "btnOK");
    EXPECT_TRUE(OpenWindows().isEmpty());
}
