#include "shared/Session.h"
#include "shared/window/MainWindow.h"
#include <QDir>
#include <QFile>
#include <QTextBrowser>

namespace {

class frmHelp : public Window {
public:
    frmHelp() : Window(QStringLiteral("%1 Help").arg(ProgramTitle)) {
        auto* text = new QTextBrowser(&Body());
        text->document()->setDocumentMargin(text->fontMetrics().height());
        QFile file(ProgramFolder() + QStringLiteral("/Help.md"));
        if (file.open(QFile::ReadOnly)) text->setMarkdown(QString::fromUtf8(file.readAll()));
        text->moveCursor(QTextCursor::Start);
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
