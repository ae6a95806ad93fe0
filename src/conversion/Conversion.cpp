#include "conversion/Conversion.h"

#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/data/Database.h"
#include "shared/data/Record.h"
#include <QDir>

ConversionRun::ConversionRun(const QString& title, const QString& heading)
    : title(title), heading(heading), log(ResolveDataPath(QStringLiteral("CONVERT.LOG"))) {}

bool ConversionRun::Convert(const QString& module, const std::function<void(QStringList&)>& work) {
    QStringList leftOut;
    const bool done = RunInTransaction(CompanyDatabase(), title, [&] {
        leftOut.clear();
        work(leftOut);
    });
    if (!done) return false;
    hasConverted = true;
    if (!leftOut.isEmpty()) Tell(module + QStringLiteral(": not everything could be taken over."), leftOut);
    return true;
}

QString ConversionRun::Outcome(const QString& text) const {
    QStringList texts{text};
    if (isLater)
        texts << QStringLiteral("Invoices that came over in an earlier conversion stay as they were then.  "
                                "What has been paid or received in the older program since is not taken "
                                "over.\nFor its present state, convert it into a new company.");
    texts << reminders
          << QStringLiteral("The help tells under \"Books of older programs\" what is left to do.");
    return texts.join(QStringLiteral("\n\n"));
}

void ConversionRun::Log(const QString& line) {
    if (logFailed) return;
    QByteArray text = line.toUtf8() + "\r\n";
    if (!log.isOpen() && log.open(QFile::WriteOnly | QFile::Unbuffered))
        text.prepend(heading.toUtf8() + "\r\n");
    if (log.isOpen() && log.write(text) == text.size()) return;
    logFailed = true;
    AppMsgBox(QStringLiteral("%1 cannot be written, so the conversion leaves no log.\n%2")
                  .arg(QDir::toNativeSeparators(log.fileName()), log.errorString()),
              InformationIcon, title);
}

void ConversionRun::Tell(const QString& about, const QStringList& lines) {
    Log(about);
    for (const QString& line : lines) Log(u' ' + line);
    AppMsgBox(FirstLines(about, lines, logFailed ? QString() : QDir::toNativeSeparators(log.fileName())),
              InformationIcon, title);
}
