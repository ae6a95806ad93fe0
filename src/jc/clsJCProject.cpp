#include "jc/clsJCProject.h"

void clsJCProject::Store(Bookmark at) {
    Transaction transaction(DataFile());
    const Value before = DataFile().QueryValue(
        QStringLiteral("SELECT Project FROM %1 WHERE rowid = ?").arg(TableName()), {Target(at)});
    Write(at);
    if (!IsBlank(before) && before.ToText() != Project())
        for (const char* table : {"JC Jobs", "JC Categories"})
            DataFile().Execute(
                QStringLiteral(R"(UPDATE %1 SET "Project number" = ? WHERE "Project number" = ?)")
                    .arg(TableName(table)),
                {Project(), before});
    transaction.Commit();
}
