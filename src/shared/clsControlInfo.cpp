#include "shared/clsControlInfo.h"

#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsMultiUser.h"

clsControlInfo::clsControlInfo(Database& database)
    : Record(database, "Control Information", "clsControlInfo") {}

void clsControlInfo::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Company number"});
}

void clsControlInfo::AddNew() {
    Record::AddNew();
    MayChangeGLOpenMonth = true;
}

bool clsControlInfo::Read(const char* operation) {
    return ReadKeys(*operation == 0 || qstrcmp(operation, "=") == 0 ? "MoveFirst" : operation, {});
}

bool clsControlInfo::Update(const std::function<void(clsControlInfo&)>& change) {
    return RunInTransaction(DataFile(), QStringLiteral("Control Information"), [&] {
        if (!Read()) throw Abandoned{};
        change(*this);
        Save();
    });
}

void clsControlInfo::IncrementBatchNumber(const QString& module) {
    struct Batch {
        const char* Module;
        Field<short>* Number;
        Field<QDate>* Date;
    };
    for (const Batch& batch :
         {Batch{"AP", &APBatchNumber, &APBatchDate}, Batch{"AR", &ARBatchNumber, &ARBatchDate},
          Batch{"PO", &POBatchNumber, &POBatchDate}, Batch{"CB", &CBBatchNumber, &CBBatchDate},
          Batch{"TM", &TMBatchNumber, &TMBatchDate}}) {
        if (module != QLatin1String(batch.Module)) continue;
        *batch.Number = (*batch.Date)() == SysDate() ? short((*batch.Number)() + 1) : short(1);
        *batch.Date = SysDate();
    }
}

QDate clsControlInfo::EarliestGLPostingDate() const {
    return QDate(CurrentlyOpenYear(), CurrentlyOpenMonth(), 1);
}

int clsControlInfo::IsInGLOpenMonth(const QDate& date) const {
    const QDate first = EarliestGLPostingDate();
    return date < first ? 0 : date < first.addMonths(1) ? 1 : 2;
}

bool clsControlInfo::LockMe(QString& reason) {
    return MultiUser().LockMe(QStringLiteral("J84K2N48"), QString::number(Session().Company), {}, &reason);
}

bool clsControlInfo::UnlockMe() {
    return MultiUser().UnlockMe(QStringLiteral("J84K2N48"), QString::number(Session().Company));
}

clsControlInfo& ControlInfo() {
    static clsControlInfo information;
    return information;
}

bool RunWithControlInfo(const QString& problem, const QString& title, const std::function<void()>& work) {
    clsControlInfo& information = ControlInfo();
    QString reason;
    if (!information.LockMe(reason)) {
        AppMsgBox(problem.arg(reason), InformationIcon, title);
        return false;
    }
    const bool done = RunInTransaction(CompanyDatabase(), title, work);
    information.UnlockMe();
    if (!done) information.Read(); // without what was undone
    return done;
}
