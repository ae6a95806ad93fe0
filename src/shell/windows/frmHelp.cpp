#include "shared/Session.h"
#include "shared/window/MainWindow.h"
#include <QDir>
#include <QFile>
#include <QRegularExpression>
#include <QTextBlock>
#include <QTextBrowser>

namespace {

// The text under a list of its headings, each of which leads to its place.
void ShowHelp(QTextBrowser& browser, const QString& text) {
    static const QRegularExpression heading(QStringLiteral("^##(#?) (.+)$"),
                                            QRegularExpression::MultilineOption);
    QString contents;
    int places = 0;
    for (const auto& found : heading.globalMatch(text))
        contents += QStringLiteral("%1- [%2](#%3)\n")
                        .arg(found.captured(1).isEmpty() ? QString() : QStringLiteral("    "), found.captured(2))
                        .arg(++places);
    browser.setMarkdown(contents + u'\n' + text);
    places = 0;
    for (QTextBlock block = browser.document()->begin(); block.isValid(); block = block.next()) {
        if (!block.blockFormat().headingLevel()) continue;
        QTextCharFormat place;
        place.setAnchor(true);
        place.setAnchorNames({QString::number(++places)});
        QTextCursor cursor(block);
        cursor.movePosition(QTextCursor::EndOfBlock, QTextCursor::KeepAnchor);
        cursor.mergeCharFormat(place);
    }
    browser.setSource(QUrl(QStringLiteral("#0"))); // where the way back from the first link leads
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
        resize(fontMetrics().averageCharWidth() * 90, fontMetrics().height() * 36);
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
