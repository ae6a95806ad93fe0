#include "shared/Session.h"
#include "shared/window/MainWindow.h"
#include "shell/windows/frmTW.h"
#include <QtWidgets>

namespace {

void ShowHelp() {
    static QPointer<QTextBrowser> help;
    if (!help) {
        help = new QTextBrowser(MainWindow());
        help->setWindowFlags(Qt::Window);
        help->setWindowTitle(QStringLiteral("%1 Help").arg(ProgramTitle));
        help->document()->setDocumentMargin(help->fontMetrics().height());
        help->resize(help->fontMetrics().averageCharWidth() * 90, help->fontMetrics().height() * 36);
        QFile text(ProgramFolder() + QStringLiteral("/Help.md"));
        if (text.open(QFile::ReadOnly)) help->setMarkdown(QString::fromUtf8(text.readAll()));
        help->moveCursor(QTextCursor::Start);
    }
    help->show();
    help->raise();
    help->activateWindow();
}

const Command contents("mnuContents", ShowHelp);
const Command about("mnuAbout", [] {
    AppMsgBox(
        QStringLiteral("%1 %2\n\nAccounting and job cost for construction contractors and home builders.\n\n"
                       "Company data: %3")
            .arg(ProgramTitle, QCoreApplication::applicationVersion(),
                 QDir::toNativeSeparators(Session().DataPath)),
        InformationIcon);
});

} // namespace
