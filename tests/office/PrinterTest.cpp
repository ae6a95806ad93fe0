/*
 * Prints a page with a single word through ReportDesk and reads back from the print spool what
 * arrived. Four runs cover forms and plain reports, with and without the dialog. Places measures
 * the sheet and the word in the last document file, and the last settings file must hold the title
 * and the sides. CUPS_SERVERROOT has to be set, since the spool is found through it.
 */
#include "shared/report/window/ReportPreview.h"
#include <QApplication>
#include <QDialog>
#include <QDir>
#include <QProcess>
#include <QRegularExpression>
#include <QTimer>
#include <gtest/gtest.h>

// "612 792 72 144": the width and height of the sheet, and how far its word stands from the left and from the top, in
// points.
static QString Places(const QString& job) {
    QProcess reader;
    reader.start(QStringLiteral("pdftotext"), {QStringLiteral("-bbox"), job, QStringLiteral("-")});
    reader.waitForFinished();
    const QRegularExpression numbers(
        QStringLiteral("width=\"(.+?)\" height=\"(.+?)\".*xMin=\"(.+?)\" yMin=\"(.+?)\""),
        QRegularExpression::DotMatchesEverythingOption);
    QStringList places;
    // Capture 0 is the whole match, so mid(1) keeps the four numbers. Without a match the result
    // is an empty string.
    for (const QString& number : numbers.match(QString::fromUtf8(reader.readAll())).capturedTexts().mid(1))
        places << QString::number(qRound(number.toDouble()));
    return places.join(u' ');
}

// The printer's edges stay white, and it proposes A4 and both sides.
TEST(Printer, GetsLetterPaperWithEverythingInItsPlaceAndFormsOnOneSide) {
    const QDir spool(qEnvironmentVariable("CUPS_SERVERROOT") + QStringLiteral("/spool"));
    const auto last = [&spool](const char* kind) {
        return spool.filePath(spool.entryList({QString::fromLatin1(kind)}, QDir::Files).last());
    };
    ReportDesk desk;
    for (const bool asks : {false, true})
        for (const bool isForm : {false, true}) {
            const auto report = std::make_shared<ReportPages>();
            report->Title = QStringLiteral("Check 12");
            report->IsForm = isForm;
            report->Landscape = !isForm;
            // Positions are twentieths of a point: 1440 / 20 = 72 and 2880 / 20 = 144.
            report->Pages.append({{}, {{1440, 2880, 1440, QStringLiteral("Dollar"), 240}}});
            // Print blocks while its dialog is open, so the acceptance is queued beforehand and
            // runs in the dialog's event loop.
            if (asks)
                QTimer::singleShot(
                    0, [] { qobject_cast<QDialog*>(QApplication::activeModalWidget())->accept(); });
            ASSERT_TRUE(desk.Print(report, asks));

            EXPECT_EQ(Places(last("d*")), isForm ? u"612 792 72 144" : u"792 612 72 144") << asks;
            QFile settings(last("c*"));
            ASSERT_TRUE(settings.open(QFile::ReadOnly));
            const QByteArray text = settings.readAll();
            EXPECT_TRUE(text.contains("Check 12")) << asks;
            EXPECT_TRUE(text.contains(isForm ? "one-sided" : "two-sided")) << asks;
        }
}
