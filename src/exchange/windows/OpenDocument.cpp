#include "exchange/windows/OpenDocument.h"

#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/data/Database.h"
#include "shared/window/Selection.h"
#include <QDir>
#include <QFileInfo>

std::optional<OpenedDocument> OpenDocument(const QString& title, const QString& caption,
                                           const QString& problem, const QString& name) {
    ControlInfo().Read();
    const QString usual = FindFile(ControlInfo().XMLFilesLocation());
    const QString folder =
        !ControlInfo().XMLFilesLocation().isEmpty() && QDir(usual).exists() ? usual : QDir::homePath();
    const QString file = ChooseFile(title, QStringLiteral("XML (*.xml);;All files (*.*)"),
                                    name.isEmpty() ? folder : folder + u'/' + name);
    if (file.isEmpty()) return {};
    QString reason;
    const QDateTime written = QFileInfo(file).lastModified();
    if (std::optional<XmlElement> root = ReadXml(file, reason))
        return OpenedDocument{file, written, std::move(*root)};
    AppMsgBox(problem + QStringLiteral("\n\n") + reason, InformationIcon, caption);
    return {};
}

bool IsForThisCompany(int company, const QString& caption) {
    return company == Session().Company ||
           AppMsgBox(QStringLiteral(
                         "WARNING!\n\nThis information is from Company %1.\nSend it to the same jobs here in "
                         "Company %2?")
                         .arg(company)
                         .arg(Session().Company),
                     YesNo | QuestionIcon, caption) == AnswerYes;
}
