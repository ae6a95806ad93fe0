#include "conversion/Conversion.h"

#include "shared/Messages.h"
#include "shared/data/Database.h"
#include "shared/data/Record.h"

bool ConvertModule(const QString& module, const QString& title,
                   const std::function<void(QStringList&)>& work) {
    return RunInTransaction(CompanyDatabase(), title, [&] {
        QStringList leftOut;
        work(leftOut);
        if (!leftOut.isEmpty())
            AppMsgBox(FirstLines(module + QStringLiteral(": not everything could be taken over."), leftOut),
                      InformationIcon, title);
    });
}
