/*
 * Shows the help text in a window with a search field, and adds two menu commands, one that opens
 * it and one that tells about the program. ShowHelp runs once, in the constructor, and puts a
 * linked list of headings above the text. After that the text cursor is the state that the search
 * methods share: WhereHeReads tells where a search begins, FindTyped marks the matches and then
 * calls FindNext, which moves the cursor on.
 */
#include "shared/Session.h"
#include "shared/window/Colors.h"
#include "shared/window/MainWindow.h"
#include <QApplication>
#include <QDir>
#include <QFile>
#include <QScrollBar>
#include <QShortcut>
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
    // Twice the distance from the middle, which avoids halves: with 9 headings, places 4 and 5
    // both give 1, and the strict comparison below keeps 4 if both are sections.
    const auto fromMiddle = [&](int place) { return std::abs(2 * place - int(headings.size())); };
    // Stays 0 if no section is nearer to the middle; then the contents keep one column.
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
        // The heading text goes in last, so a percent sign with a digit in it is not taken for a
        // place to fill.
        contents += (isSection(place) ? QStringLiteral("<p><b><a href=#%1>%2</a></b>")
                                      : QStringLiteral("<br><a href=#%1>%2</a>"))
                        .arg(place)
                        .arg(headings[place].text().toHtmlEscaped());
    }
    // A default style sheet affects only HTML inserted later, so it comes before insertHtml.
    browser.document()->setDefaultStyleSheet(QStringLiteral("a { text-decoration: none }"));
    QTextCursor(browser.document()).insertHtml(contents + QStringLiteral("</td></tr></table>"));
    browser.moveCursor(QTextCursor::Start);
    browser.setSource(QUrl(QStringLiteral("#"))); // where the way back from the first link leads
}

class frmHelp : public Window {
public:
    frmHelp() : Window(QStringLiteral("%1 Help").arg(ProgramTitle)) {
        find->setObjectName(QStringLiteral("fldFind"));
        find->SetCharacters(30);
        Body().Add(find, QStringLiteral("Find"));
        notFound->setObjectName(QStringLiteral("txtNotFound"));
        Body().Beside().Add(notFound, QStringLiteral(" "));
        text->document()->setDocumentMargin(text->fontMetrics().height());
        QFile file(ProgramFolder() + QStringLiteral("/Help.md"));
        if (file.open(QFile::ReadOnly)) ShowHelp(*text, QString::fromUtf8(file.readAll()));
        Body().AddGrowing(text);
        ExitButton("btnExit", QStringLiteral("Exit"));
        resize(sizeHint());
        text->setFocus(); // its keys scroll; what is typed there is sought as well

        connect(find, &QLineEdit::textChanged, this, &frmHelp::FindTyped);
        find->Key = [this](QKeyEvent* event) { return KeyToFind(event); };
        // Each works only while the focus is in this window or its children.
        const auto shortcut = [this](const QKeySequence& keys, auto action) {
            connect(new QShortcut(keys, this, nullptr, nullptr, Qt::WidgetWithChildrenShortcut),
                    &QShortcut::activated, this, action);
        };
        shortcut(Qt::CTRL | Qt::Key_F, [this] { AskWhatToFind(); });
        shortcut(Qt::Key_F3, [this] { FindNext({}); });
        shortcut(Qt::SHIFT | Qt::Key_F3, [this] { FindNext(QTextDocument::FindBackward); });
    }
    QSize sizeHint() const override {
        return {fontMetrics().averageCharWidth() * 110, fontMetrics().height() * 42};
    }

protected:
    // A letter typed over the text starts a new search: the old words are selected first, so the
    // letter sent on replaces them. The focus test also keeps a key that the field ignores from
    // being sent back to it endlessly, since ignored keys come up to the parent.
    void keyPressEvent(QKeyEvent* event) override {
        const QString typed = event->text();
        if (find->hasFocus() || typed.isEmpty() || !typed[0].isPrint()) return Window::keyPressEvent(event);
        AskWhatToFind();
        QApplication::sendEvent(find, event);
    }

private:
    void AskWhatToFind() {
        find->setFocus();
        find->selectAll();
    }

    // True means that the key is dealt with here; false leaves it to the field.
    bool KeyToFind(QKeyEvent* event) {
        switch (event->key()) {
        case Qt::Key_Return:
        case Qt::Key_Enter:
            FindNext({});
            return true;
        case Qt::Key_Escape: // ends the search first, then the help
            if (find->text().isEmpty()) return false;
            find->clear();
            text->setFocus();
            return true;
        case Qt::Key_Up:
        case Qt::Key_Down:
        case Qt::Key_PageUp:
        case Qt::Key_PageDown:
            QApplication::sendEvent(text, event);
            return true;
        default:
            return false;
        }
    }

    // At the place found last, unless he has moved on.
    QTextCursor WhereHeReads() const {
        const QRect seen = text->viewport()->rect();
        // A cursor scrolled out of sight no longer counts; the search then begins at the top of
        // what is visible.
        if (seen.intersects(text->cursorRect())) return text->textCursor();
        return text->cursorForPosition({seen.width() / 4, 0}); // beside a table would be before it
    }

    // Marks all places, and goes to the next one, which may be the same with one letter more.
    void FindTyped() {
        QTextCursor from = WhereHeReads();
        // Back to the start of the present match, or one letter more would skip it: with "pay"
        // found at 120 to 123, "payr" must be sought from 120. The cursor is then stored because
        // FindNext asks WhereHeReads again.
        from.setPosition(from.selectionStart());
        text->setTextCursor(from);
        QTextEdit::ExtraSelection place;
        place.format.setBackground(
            Mixed(palette().color(QPalette::Base), palette().color(QPalette::Highlight), 0.3));
        QList<QTextEdit::ExtraSelection> places;
        const QString sought = find->text().trimmed();
        // Each search starts at the end of the last match, so matches never overlap: "aa" is
        // marked twice in "aaaa".
        if (!sought.isEmpty())
            for (QTextCursor at = text->document()->find(sought); !at.isNull();
                 at = text->document()->find(sought, at)) {
                place.cursor = at;
                places << place;
            }
        text->setExtraSelections(places);
        notFound->setText(sought.isEmpty() || !places.isEmpty() ? QString() : QStringLiteral("Not found"));
        if (!places.isEmpty()) FindNext({});
    }

    void FindNext(QTextDocument::FindFlags way) {
        const QString sought = find->text().trimmed();
        if (sought.isEmpty()) return AskWhatToFind();
        QTextCursor from = WhereHeReads();
        QTextCursor found = text->document()->find(sought, from, way);
        if (found.isNull()) { // from the other end
            from.movePosition(way ? QTextCursor::End : QTextCursor::Start);
            found = text->document()->find(sought, from, way);
        }
        if (found.isNull()) return;
        const QRect seen = text->viewport()->rect(), place = text->cursorRect(found);
        QScrollBar& bar = *text->verticalScrollBar();
        // Only a match out of sight scrolls, to a third of the height: at 900 in a view 600 high,
        // the bar moves by 700 and the match lands at 200.
        if (!seen.contains(place)) bar.setValue(bar.value() + place.top() - seen.height() / 3);
        text->setTextCursor(found);
    }

    TypingEdit* find = new TypingEdit(&Body());
    QTextBrowser* text = new QTextBrowser(&Body());
    QLabel* notFound = new QLabel(&Body());
};

const Command contents("mnuContents", [] {
    // A modal window blocks ordinary ones, so the help must then run modally itself; if the help
    // is that window, nothing happens.
    if (!QApplication::activeModalWidget())
        OpenWindow<frmHelp>();
    else if (!dynamic_cast<frmHelp*>(QApplication::activeModalWidget()))
        frmHelp().Run(); // over the question that named it
});
const Command about("mnuAbout", [] {
    // All three values go in at once, so a percent sign in the data path stays as it is.
    AppMsgBox(
        QStringLiteral("%1 %2\n\nAccounting and job cost for construction contractors and home builders.\n\n"
                       "Company data: %3")
            .arg(ProgramTitle, QCoreApplication::applicationVersion(),
                 QDir::toNativeSeparators(Session().DataPath)),
        InformationIcon);
});

} // namespace
