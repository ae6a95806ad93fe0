/*
 * Drives the report preview as a user would and checks what it paints, saves and prints. The
 * window tests hand a report to a desk, find the window it opened and trigger its actions by name.
 * Disk limits and a scripted user stand in for full disks and cancelled jobs, after which the
 * folder must hold no partial file. The paper tests skip the window and measure the ink of a page
 * painted on an image.
 */
#include "FullDisk.h"
#include "Windows.h"
#include "shared/report/Sheet.h"
#include "shared/report/window/PagePainter.h"
#include "shared/report/window/ReportPreview.h"
#include <QPrintDialog>
#include <QPrinterInfo>

// Takes the first visible window of that name, so each test has to close or delete its preview
// before another is sought. Null means that none is open.
static QWidget* OpenPreview() {
    for (QWidget* open : QApplication::topLevelWidgets())
        if (open->objectName() == u"frmReport" && open->isVisible()) return open;
    return nullptr;
}

// Answers each progress report with false, which asks the running job to stop.
class Cancelling : public ScriptedUser {
    bool ProgressMade(int) override { return false; }
};

TEST(ReportPreview, TurnsPagesAndSavesThemAsPdf) {
    const auto report = std::make_shared<ReportPages>();
    report->Title = QStringLiteral("Cash");
    report->Width = 96;
    report->Height = 60;
    for (int page = 0; page < 3; ++page)
        report->Pages.append({{{0,
                                1,
                                true,
                                {{QStringLiteral("Balance"), 0, 40},
                                 {QStringLiteral("(1,234.50)"), 60, 15, ReportCell::Right}}}}});

    ReportDesk desk;
    desk.Preview(report);
    QWidget* window = OpenPreview();
    ASSERT_TRUE(window);
    window->resize(900, 700);
    const auto act = [&](const char* name) { Find<QAction>(*window, name).trigger(); };
    auto& page = Find<QSpinBox>(*window, "fldPage");
    act("btnNext");
    EXPECT_EQ(page.value(), 2);
    act("btnLast");
    EXPECT_EQ(page.text(), u"3 of 3");
    act("btnFirst");
    EXPECT_EQ(page.value(), 1);
    page.setValue(2);
    Picture(*window, QStringLiteral("frmReport"));

    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("cash.pdf"));
    ASSERT_TRUE(SaveReportAsPdf(*report, path));
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    // A PDF keeps its number of pages under /Count, so the pages can be counted without a PDF
    // reader.
    EXPECT_TRUE(file.readAll().contains("/Count 3"));
    EXPECT_FALSE(SaveReportAsPdf(*report, folder.filePath(QStringLiteral("none/cash.pdf"))));
    {
        // Stopping is the user's wish and no failure, so the save still returns true. The one-page
        // report gets its file in spite of the answer, as the removal proves.
        Cancelling user;
        EXPECT_TRUE(SaveReportAsPdf(*report, path));
        const QString check = folder.filePath(QStringLiteral("check.pdf"));
        EXPECT_TRUE(SaveReportAsPdf({.Pages = {report->Pages[0]}}, check));
        EXPECT_TRUE(QFile::remove(check)) << "a check that a printer has got counts as printed";
    }
    {
        // The limit is 100 bytes below the size of the finished file, so a write that nearly
        // succeeds must still be reported as failed.
        const FullDisk lacksRoomForTheLastBytes(rlim_t(file.size()) - 100);
        EXPECT_FALSE(SaveReportAsPdf(*report, path));
    }
    EXPECT_EQ(QDir(folder.path()).entryList(QDir::Files), QStringList("cash.pdf"));
    // Opened anew, because the old handle has been read to its end and might still show a file
    // that was since replaced at this path.
    file.close();
    ASSERT_TRUE(file.open(QIODevice::ReadOnly));
    EXPECT_TRUE(file.readAll().contains("/Count 3")) << "the older file stays";
    act("btnClose");
    Settle();
}

// A short report is written at its end, a long one page by page.
TEST(ReportPreview, TellsThatTheDiskIsFull) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("cash.pdf"));
    for (const int pages : {1, 60}) {
        const auto report = std::make_shared<ReportPages>();
        report->Width = 96;
        report->Height = 60;
        report->Pages.fill({{{0, 1, true, {{QStringLiteral("Balance"), 0, 40}}}}, {}}, pages);
        ReportDesk desk;
        desk.Preview(report);
        QWidget* window = OpenPreview();
        ASSERT_TRUE(window);
        // Has to be queued before btnPrint is triggered: the print dialog is modal and blocks
        // there, and its own event loop runs this function to fill it in and accept it.
        QTimer::singleShot(0, window, [&path] {
            auto* dialog = qobject_cast<QPrintDialog*>(QApplication::activeModalWidget());
            ASSERT_TRUE(dialog);
            Find<QComboBox>(*dialog, "printers").setCurrentText(QStringLiteral("Print to File (PDF)"));
            Find<QLineEdit>(*dialog, "filename").setText(path);
            dialog->accept();
        });
        ScriptedUser user;
        // Printing tells the user directly, while saving hands the same message back through its
        // last argument.
        user.Expect("The disk may be full");
        {
            const FullDisk full(100);
            Find<QAction>(*window, "btnPrint").trigger();
            QString reason;
            EXPECT_FALSE(SaveReportAsPdf(*report, path, &reason));
            EXPECT_TRUE(reason.contains(u"The disk may be full")) << qPrintable(reason);
        }
        EXPECT_TRUE(QDir(folder.path()).isEmpty());
        Find<QAction>(*window, "btnClose").trigger();
        Settle();
    }
}

// In inches
static QRectF Printed(const ReportPages& report, const QSizeF& paper) {
    constexpr int dots = 40;
    QImage sheet((paper * dots).toSize(), QImage::Format_Grayscale8);
    sheet.fill(Qt::white);
    QPainter painter(&sheet);
    PaintReportPage(painter, report, 0, QRectF(QPointF(), paper * dots));
    painter.end();
    QRect ink;
    for (int y = 0; y < sheet.height(); ++y)
        for (int x = 0; x < sheet.width(); ++x)
            if (sheet.constScanLine(y)[x] < 200) ink |= QRect(x, y, 1, 1);
    return {ink.x() / double(dots), ink.y() / double(dots), ink.width() / double(dots),
            ink.height() / double(dots)};
}

TEST(ReportPages, APageIsWholeOnAnyPaperAndAFormKeepsItsPlaces) {
    ReportPages report;
    report.IsForm = true;
    report.Width = 100;
    report.Height = 50;
    const QList<ReportCell> bar{{{}, 0, 100, ReportCell::Left, 0, 0, 1}};
    report.Pages.append({{{0, 1, false, bar}, {49, 1, false, bar}}});
    for (const bool isWide : {false, true})
        for (const QSizeF upright : {QSizeF(8.5, 11), QSizeF(8.5, 14), QSizeF(11, 17), QSizeF(8.27, 11.69)})
            for (const QSizeF& paper : {upright, upright.transposed()}) {
                report.Landscape = isWide;
                const QRectF ink = Printed(report, paper);
                const double right = paper.width() - ink.right(), below = paper.height() - ink.bottom();
                const auto place = ::testing::Message()
                                   << isWide << ' ' << paper.width() << 'x' << paper.height();
                EXPECT_GT(std::min({ink.left(), ink.top(), right, below}), 0.35) << place;
                EXPECT_NEAR(ink.left(), right, 0.06) << place;
                // One margin under 0.8 inch is enough, since a page of fixed proportions fills the
                // paper in one direction only.
                EXPECT_LT(std::min(right, below), 0.8) << place << ": as large as it can be";
            }

    ReportPages check;
    check.IsForm = true;
    check.Pages.append({{}, {{1440, 14400, 1440}}}); // a rule
    // 14400 twips are 10 inches from the top on both lengths: longer paper neither stretches nor
    // shifts the form.
    for (const double length : {11.0, 14.0}) EXPECT_NEAR(Printed(check, {8.5, length}).top(), 10, 0.05);
}

TEST(ReportPreview, WithoutAPrinterWhatWouldBePrintedIsShownAndCountsAsNotPrinted) {
    // With a printer present the check would really be printed.
    if (!QPrinterInfo::availablePrinterNames().isEmpty()) GTEST_SKIP() << "This computer has a printer";
    Sheet check(QStringLiteral("Check 12"));
    check.Y = 1440;
    check.Text(1440, QStringLiteral("One Dollar"));
    const ReportDesk desk;
    EXPECT_FALSE(check.Print());
    QWidget* shown = OpenPreview();
    ASSERT_TRUE(shown);
    EXPECT_EQ(shown->windowTitle(), u"Check 12");
    delete shown;
}
