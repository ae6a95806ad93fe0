/*
 * Places texts and a rule on a sheet, checks their twips after the offset of 144 and -72, then
 * prints and reads the page back as plain text.
 */
#include "shared/report/Sheet.h"
#include "Company.h"
#include "Reports.h"

TEST(Sheet, TextsStandAtTheirPlacesMovedByTheOffset) {
    Sheet sheet(QStringLiteral("Check"), 144, -72);
    sheet.Size(10);
    sheet.Y = 1440;
    sheet.Text(720, QStringLiteral("Gross"));
    sheet.Text(10800, QStringLiteral("$9.00"), ReportCell::Right); // 4 digits and signs half as wide, a point
    sheet.Text(6120, QStringLiteral("José"), ReportCell::Centre);
    sheet.NextLine();
    sheet.Rule(720, 10800);
    const QList<FixedText>& texts = sheet.Pages()->Pages[0].Fixed;
    EXPECT_EQ(texts[0].Left, 864);
    EXPECT_EQ(texts[0].Top, 1368);
    EXPECT_EQ(texts[1].Left, 10800 + 144 - (4 * 100 + 50));
    EXPECT_EQ(texts[2].Width, sheet.Width(QStringLiteral("Jose")));
    // The line step is 1.107 times 200 twips: 1661.4 rounds to 1661 before the offset makes it
    // 1589.
    EXPECT_EQ(texts[3].Top, std::round(1440 + 1.107 * 200) - 72);

    ReportTray tray;
    EXPECT_TRUE(sheet.Print());
    ASSERT_EQ(tray.Printed.size(), 1);
    // Texts come out by place, not in the order of the calls.
    EXPECT_EQ(tray.Printed[0].simplified(), QStringLiteral("Gross José $9.00 ") + QString(84, u'-'));
}
