#include "shared/Session.h"
#include "shared/window/MainWindow.h"
#include <QDir>
#include <QFile>
#include <QTextBlock>
#include <QTextBrowser>

namespace {

// The text under a list of its headings in two columns, each of which leads to its place.
void ShowHelp(QTextBrowser& browser, const QString& text) {
    browser.setMarkdown(text);
    QList<QTextBlock> headings;
    for (QTextBlock block = browser.document()->begin(); block.isValid(); block = block.next())
        if (block.blockFormat().headingLevel()) headings.append(block);
    QString contents = QStringLiteral("<table width=100%><tr><td width=50%>");
    bool isLeft = true;
    for (int place = 0; place < headings.size(); ++place) {
        const QTextBlock& heading = headings[place];
        QTextCharFormat anchor;
        anchor.setAnchor(true);
        anchor.setAnchorNames({QString::number(place)});
        QTextCursor cursor(heading);
        cursor.movePosition(QTextCursor::EndOfBlock, QTextCursor::KeepAnchor);
        cursor.mergeCharFormat(anchor);
        const bool isSection = heading.blockFormat().headingLevel() == 2;
        if (isSection && isLeft && place >= headings.size() / 2) {
            contents += QStringLiteral("</td><td>");
            isLeft = false;
        }
        contents += (isSection ? QStringLiteral("<p><b><a href=#%1>%2</a></b>")
                               : QStringLiteral("<br><a href=#%1>%2</a>"))
                        .arg(place)
                        .arg(heading.text().toHtmlEscaped());
    }
    QTextCursor(browser.document()).insertHtml(contents + QStringLiteral("</td></tr></table>"));
    browser.moveCursor(QTextCursor::Start);
    browser.setSource(QUrl(QStringLiteral("#"))); // where the way back from the first link leads
}

class frmHelp : public Window {
public:
    frmHelp() : Window(QStringLiteral("%1 Help").arg(ProgramTitle)) {
        auto* text = new QTextBrowser(&Body());
        text->document()->setDocumentMargin(text->fontMetrics().height());
        QFile file(ProgramFolder() + QStringLiteral("/Help.md"));
        if (file.open(QFile::ReadOnly)) ShowHelp(*text, QString::fromUtf8(file.readAll()));
        Body().AddGrowing(text);
        ExitButton("btnExit", QStringLiteral("Exit"));
        resize(fontMetrics().averageCharWidth() * 110, fontMetrics().height() * 40);
    }
};

const Command contents("mnuContents", [] { OpenWindow<frmHelp>(); });
const Command about("mnuAbout", [] {
    AppMsgBox(
        QStringLiteral("%1 %2\n\nAccounting and job cost for construction contractors and home builders.\n\n"
                       "Company data: %3")
            .arg(ProgramTitle, QCoreApplication::applicationVersion(),
                 QDir::toNativeSeparators(Session().DataPath)),
        InformationIcon);
});

} // namespace
