/*
 * Drives the conversion window from the menu to its messages. The company number is the ending of
 * the file names, so it decides which files of the folder are found. The window closes after a
 * conversion was tried, whether or not data came over, but stays open while something must be
 * entered first.
 */
#include "Windows.h"
#include "conversion/SablecrestBooks.h"

class SablecrestWindowTest : public SablecrestBooks<WindowTest> {};

TEST_F(SablecrestWindowTest, ConvertsTheCompanyOfTheFolder) {
    // Files without records count as present, so company 7 completes; company 8 has none in the
    // same folder and is not converted.
    for (const char* empty : {"PRDAT10", "PRDAT20", "PRDATH80", "PRDATH81"}) Write(empty, {});
    for (const char* company : {"7", "8"}) {
        CommandOf(QStringLiteral("mnuConvertSablecrest"))();
        ASSERT_EQ(OpenWindows().size(), 1);
        Window& window = *OpenWindows().first();
        TypeIn(window, "fldCompany", company);
        TypeIn(window, "fldFolder", Folder.path());
        Picture(window, "sablecrest");
        const bool isThere = *company == '7';
        for (const char* missing : {"GLDAT60.00", "JCDAT10.00", "APDAT01.00"})
            User.Expect(QLatin1String(missing) + QLatin1String(company));
        if (!isThere) User.Expect(QStringLiteral("PRDAT10.008"));
        User.Expect(isThere ? QStringLiteral("Conversion is complete.")
                            : QStringLiteral("Data was NOT converted."));
        Click(window, "btnOK");
        EXPECT_TRUE(OpenWindows().isEmpty());
    }
}

TEST_F(SablecrestWindowTest, TheWindowWaitsWhileTheIncomeAccountIsEntered) {
    Write("ARDAT01", {});
    CommandOf(QStringLiteral("mnuConvertSablecrest"))();
    Window& window = *OpenWindows().first();
    TypeIn(window, "fldCompany", QStringLiteral("7"));
    TypeIn(window, "fldFolder", Folder.path());
    User.Expect(QStringLiteral("Nothing has been converted yet."));
    Click(window, "btnOK");
    // The typed folder is kept, so the user can press OK again once the account is entered.
    EXPECT_EQ(Shown(window, "fldFolder"), Folder.path());
    ControlInfo().Update([](clsControlInfo& fresh) { fresh.ARIncomeAccount = 30100; });
    for (const char* missing : {"GLDAT60", "JCDAT10", "APDAT01", "ARDAT10", "PRDAT10", "NOT converted"})
        User.Expect(QLatin1String(missing));
    Click(window, "btnOK");
    EXPECT_TRUE(OpenWindows().isEmpty());
}
