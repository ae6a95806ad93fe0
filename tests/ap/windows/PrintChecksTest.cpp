#include "Reports.h"
#include "TwoUsers.h"
#include "Windows.h"
#include "ap/Payables.h"
#include "ap/PrintAPCheck.h"
#include "ap/windows/frmAPPrintChecks.h"
#include "ap/windows/frmCheckSetup.h"
#include "shared/report/window/ReportPreview.h"
#include <QPrinterInfo>

class PrintChecksTest : public PayablesBooks<WindowTest> {
protected:
    void AddPaidInvoices(int count) {
        for (int i = 0; i < count; ++i) {
            const QByteArray number = QByteArray::number(4711 + i);
            AddInvoice("ACE", number.constData(), clsAPInvoice::Processed, 1250.50_usd);
            clsAPInvoice invoice;
            invoice.Read("=", "ACE", QString::fromLatin1(number), 1);
            invoice.InvoiceDate = QDate(2010, 8, 31);
            invoice.Description = "Framing lumber, house 12, second delivery and nails";
            invoice.RetainageAmount = 125.05_usd;
            invoice.Save();
            AddPayment("ACE", number.constData(), 1000, 1100.45_usd);
        }
        clsAPVendor vendor;
        vendor.Read("=", "ACE");
        vendor.Name = "Ace Lumber & Supply Company";
        vendor.Address1 = "1200 Mill Road";
        vendor.Address2 = "Suite 4";
        vendor.City = "Dayton";
        vendor.State = "OH";
        vendor.Zip = "45402";
        vendor.Save();
    }
};

TEST_F(PrintChecksTest, SelectedChecksPrintInTheirOrderAndTheirOverflowFollows) {
    for (int check : {1000, 999, 1001, 998}) AddCheck(check, check == 1000 ? "ACE" : "BOB", 15406.30_usd);
    CompanyDatabase().Execute(QStringLiteral(R"(UPDATE "AP Checks" SET Cleared = 1 WHERE "Check" = 998)"));
    AddPaidInvoices(14);
    ReportTray tray;
    auto& window = OpenWindow<frmAPPrintChecks>();
    auto& list = Find<QTreeWidget>(window, "lstChecks");
    ASSERT_EQ(list.topLevelItemCount(), 3);
    EXPECT_FALSE(Find(window, "btnOK").isEnabled()) << "nobody knows which of them";
    Picture(window, QStringLiteral("frmAPPrintChecks"));
    Settle();
    for (const Qt::Key key : {Qt::Key_Down, Qt::Key_Up, Qt::Key_Space}) Press(key);
    QTest::mouseClick(list.viewport(), Qt::LeftButton, Qt::ControlModifier,
                      list.visualItemRect(list.topLevelItem(1)).center());
    User.Expect("Load check forms into your printer.");
    User.Expect("Load regular paper into your printer for additional check information.");
    const QPointer<QWidget> open(&window);
    Click(window, "btnOK");
    EXPECT_FALSE(open);
    ASSERT_EQ(tray.Printed.size(), 3);
    EXPECT_TRUE(tray.Printed[0].contains(u"Control #999"));
    EXPECT_TRUE(tray.Printed[1].contains(u"Control #1000"));
    EXPECT_TRUE(tray.Printed[2].contains(u"Total check 1000") && tray.Printed[2].contains(u"15,406.30"))
        << tray.Printed[2].toStdString();
    EXPECT_EQ(clsAPCheck().ListUnprinted(), QList<int>{1001});
}

TEST_F(PrintChecksTest, WhatIsOnPaperButNotMarkedIsNamed) {
    for (int check : {999, 1000}) AddCheck(check, "ACE", 100_usd);
    const ReportTray tray;
    BusyColleague bob;
    const QPointer<Window> window = &OpenWindow<frmAPPrintChecks>(QList<int>());
    Find<QTreeWidget>(*window, "lstChecks").selectAll();
    const QString load = QStringLiteral("Load check forms into your printer.");
    User.Expect(load, AnswerOK, [&] { bob.StandsStill(); });
    User.Expect(InUse, AnswerCancel, [&] { bob.Ends(); });
    Click(*window, "btnOK");
    EXPECT_TRUE(Find(*window, "btnCancel").isEnabled());

    User.Expect(load, AnswerOK, [&] { bob.Reports(); });
    User.Expect(InUse, AnswerCancel, [&] { bob.Ends(); });
    User.Expect("Check 999 was printed, but it could not be marked as printed.");
    User.Expect("The checks after 999 were not printed.");
    Click(*window, "btnOK");
    EXPECT_EQ(tray.Printed.size(), 1);
    EXPECT_FALSE(window);
}

TEST_F(PrintChecksTest, NothingIsPrintedOnceAColleagueHasVoidedOrPrintedOneOfTheChecks) {
    const ReportTray tray;
    for (const char* problem : {"Check 1001 has been voided.", "Check 1001 has already been printed."}) {
        for (int check : {1000, 1001}) AddCheck(check, "ACE", 100_usd);
        auto& window = OpenWindow<frmAPPrintChecks>();
        Find<QTreeWidget>(window, "lstChecks").selectAll();
        clsAPCheck check;
        ASSERT_TRUE(check.Read("=", 1001));
        if (strstr(problem, "voided"))
            check.Vendor = "";
        else
            check.Printed = true;
        ASSERT_TRUE(check.Save());
        User.Expect("Load check forms into your printer.");
        User.Expect(problem);
        Click(window, "btnOK");
    }
    EXPECT_TRUE(tray.Printed.isEmpty());
}

TEST_F(PrintChecksTest, AfterACheckRunItsChecksAreSelected) {
    for (int check : {999, 1000, 1001}) AddCheck(check, "ACE", 100_usd);
    auto& window = OpenWindow<frmAPPrintChecks>(QList<int>{1000, 1001});
    EXPECT_EQ(Find<QTreeWidget>(window, "lstChecks").selectedItems().size(), 2);
    EXPECT_TRUE(Find(window, "btnOK").isEnabled());
}

TEST_F(PrintChecksTest, WithoutAPrinterTheCheckIsShownAndStaysUnprinted) {
    if (!QPrinterInfo::availablePrinterNames().isEmpty()) GTEST_SKIP() << "This computer has a printer";
    AddCheck(1000, "ACE", 15406.30_usd);
    AddPaidInvoices(14);
    const ReportDesk desk;
    auto& window = OpenWindow<frmAPPrintChecks>();
    User.Expect("Load check forms into your printer.");
    User.Expect("Could not print check 1000.\nWill not attempt to print more checks.\n\nThis computer has no "
                "printer.");
    Click(window, "btnOK");
    EXPECT_EQ(clsAPCheck().ListUnprinted(), QList<int>{1000});
    for (QWidget* shown : QApplication::topLevelWidgets()) {
        if (shown->objectName() != u"frmReport") continue;
        shown->resize(1060, 1450);
        Picture(*shown, QStringLiteral("APCheck"));
        delete shown;
        return; // the list holds its pop-ups too
    }
}

TEST_F(PrintChecksTest, TheSetupConvertsBetweenUnitsAndStoresTwips) {
    WhenOpens<frmCheckSetup>([](frmCheckSetup& window) {
        EXPECT_EQ(Shown(window, "fldHorizontal"), u"0");
        Click(window, "optUnits0");
        TypeIn(window, "fldHorizontal", QStringLiteral("0.1"));
        TypeIn(window, "fldVertical", QStringLiteral("-0.05"));
        Click(window, "optUnits1");
        EXPECT_EQ(Shown(window, "fldHorizontal"), u"7.2");
        Picture(window, QStringLiteral("frmCheckSetup"));
        Click(window, "btnOK");
    });
    frmCheckSetup().Run();
    EXPECT_EQ(ReadCheckPosition().Right, 144);
    EXPECT_EQ(ReadCheckPosition().Down, -72);
}
