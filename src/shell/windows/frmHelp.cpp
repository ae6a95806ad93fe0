#include "shared/Session.h"
#include "shared/window/MainWindow.h"
#include <QApplication>
#include <QDir>
#include <QFile>
#include <QTextBlock>
#include <QTextBrowser>

namespace {

// The text under a list of its headings, each of which leads to its place. The section that begins nearest to the
// middle starts the second column.
void ShowHelp(QTextBrowser& browser, const QString& text) {
    browser.setMarkdown(text);
    QList<QTextBlock> headings;
    for (QTextBlock block = browser.document()->begin(); block.isValid(); block = block.next())
        if (block.blockFormat().headingLevel()) headings.append(block);
    const auto isSection = [&](int place) { return headings[place].blockFormat().headingLevel() == 2; };
    const auto fromMiddle = [&](int place) { return std::abs(2 * place - int(headings.size())); };
    int second = 0;
    for (int place = 0; place < headings.size(); ++place)
        if (isSection(place) && fromMiddle(place) < fromMiddle(second)) second = place;
    QString contents = QStringLiteral("<table width=100% style=margin-bottom:1em><tr><td width=50%>");
    for (int place = 0; place < headings.size(); ++place) {
        QTextCharFormat anchor;
        anchor.setAnchor(true);
        anchor.setAnchorNames({QString::number(place)});
        QTextCursor cursor(headings[place]);
        cursor.movePosition(QTextCursor::EndOfBlock, QTextCursor::KeepAnchor);
        cursor.mergeCharFormat(anchor);
        if (place > 0 && place == second) contents += QStringLiteral("</td><td>");
        contents += (isSection(place) ? QStringLiteral("<p><b><a href=#%1>%2</a></b>")
                                      : QStringLiteral("<br><a href=#%1>%2</a>"))
                        .arg(place)
                        .arg(headings[place].text().toHtmlEscaped());
    }
    browser.document()->setDefaultStyleSheet(QStringLiteral("a { text-decoration: none }"));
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
        resize(sizeHint());
    }
    QSize sizeHint() const override {
        return {fontMetrics().averageCharWidth() * 110, fontMetrics().height() * 42};
    }
};

const Command contents("mnuContents", [] {
    if (!QApplication::activeModalWidget())
        OpenWindow<frmHelp>();
    else if (!dynamic_cast<frmHelp*>(QApplication::activeModalWidget()))
        frmHelp().Run(); // over the question that named it
});
const Command about("mnuAbout", [] {
    AppMsgBox(
        QStringLiteral("%1 %2\n\nAccounting and job cost for construction contractors and home builders.\n\n"
                       "Company data: %3")
            .arg(ProgramTitle, QCoreApplication::applicationVersion(),
                 QDir::toNativeSeparators(Session().DataPath)),
        InformationIcon);
});

} // namespace
