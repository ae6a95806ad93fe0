#include "gl/clsGLPosting.h"

#include "gl/clsGLAccount.h"
#include "jc/JobUse.h"
#include "shared/clsControlInfo.h"

// Archives and work files hold postings without a chart.
Database& clsGLPosting::Accounts() {
    return DataFile().HasTable(QStringLiteral("GL Accounts")) ? DataFile() : CompanyDatabase();
}

bool clsGLPosting::ReadByContent() {
    if (!Init()) return false;
    QStringList conditions;
    Values bound;
    if (Account() != 0) {
        conditions << QStringLiteral("Account = ?");
        bound << Account();
    }
    for (const Field<QString>* field : {&Description, &Reference}) {
        if ((*field)().isEmpty()) continue;
        conditions << QStringLiteral("%1 = ?").arg(QString::fromLatin1(field->Name()));
        bound << (*field)().trimmed();
    }
    if (conditions.isEmpty()) return false;
    const Rows rows = DataFile().Query(QStringLiteral("SELECT rowid FROM %1 WHERE %2 LIMIT 2")
                                           .arg(TableName(), conditions.join(QStringLiteral(" AND "))),
                                       bound);
    return rows.Count() == 1 && GoTo(rows[0][0].ToInt());
}

bool clsGLPosting::ReadKeys(const char* operation, const Values& keys) {
    const bool exact = *operation == 0 || qstrcmp(operation, "=") == 0;
    if (exact && (keys.isEmpty() ? Key() : int(keys[0].ToInt())) == 0) {
        ReadByContent();
        return false;
    }
    return Record::ReadKeys(operation, keys);
}

bool clsGLPosting::SaveAt(Bookmark at) {
    if (Sequence.IsNull() || (Account.IsSet() && !Sequence.IsSet()))
        Sequence = short(Accounts()
                             .QueryValue(QStringLiteral(R"(SELECT max(Sequence) FROM "GL Accounts" )"
                                                        R"(WHERE Account = ? AND Type = 'P')"),
                                         {Account()})
                             .ToInt());
    return Record::SaveAt(at);
}

QString clsGLPosting::NormalBalance() {
    clsGLAccount account(Accounts());
    return account.IsGLPostingAccount(Account()) ? account.NormalBalance() : QString();
}

int clsGLPosting::PostingsToPrint(const QString& source) {
    if (!Init()) return 0;
    const QDate first = ControlInfo().EarliestGLPostingDate();
    return int(DataFile()
                   .QueryValue(QStringLiteral(R"(SELECT count(*) FROM %1 WHERE Source = ? )"
                                              R"(AND "Posting date" >= ? AND "Posting date" < ?)")
                                   .arg(TableName()),
                               {source, first, first.addMonths(1)})
                   .ToInt());
}

int clsGLPosting::RecordCount(const QString& source) {
    if (source.isEmpty()) return Record::RecordCount();
    if (!Init()) return 0;
    return int(
        DataFile()
            .QueryValue(QStringLiteral("SELECT count(*) FROM %1 WHERE Source = ?").arg(TableName()), {source})
            .ToInt());
}

static const UsesJobs waiting(UsesJobs::WaitingEntries, R"(
    SELECT 'journal posting "' || Description || '"' FROM "GL Postings" WHERE Job = ?1 AND ?2 IN ('', Category))");
