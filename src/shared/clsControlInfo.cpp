#include "shared/clsControlInfo.h"

#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/Today.h"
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

void clsControlInfo::UpdateIfFree(const std::function<void(clsControlInfo&)>& change) {
    ProcessLock lock;
    if (QString reason; LockMe(lock, reason)) Update(change);
}

struct clsControlInfo::Batch {
    Field<short>& Number;
    Field<QDate>& Date;
};

clsControlInfo::Batch clsControlInfo::BatchOf(const QByteArray& module) {
    if (module == "AP") return {APBatchNumber, APBatchDate};
    if (module == "AR") return {ARBatchNumber, ARBatchDate};
    if (module == "PO") return {POBatchNumber, POBatchDate};
    if (module == "CB") return {CBBatchNumber, CBBatchDate};
    Q_ASSERT(module == "TM");
    return {TMBatchNumber, TMBatchDate};
}

QString clsControlInfo::BeginBatch(const char* module, const QDate& date,
                                   const std::function<int()>& highest) {
    const Batch batch = BatchOf(module);
    batch.Number = batch.Date() == date ? short(batch.Number() + 1) : short(1 + (highest ? highest() : 0));
    batch.Date = date;
    return BatchReference(module);
}

QString clsControlInfo::BatchReference(const char* module) {
    const Batch batch = BatchOf(module);
    return QStringLiteral("%1 %2")
        .arg(batch.Date().toString(QStringLiteral("yyyyMMdd")))
        .arg(batch.Number(), 2, 10, QLatin1Char('0'));
}

namespace {

// A date before today that this user has typed. It holds until the log-out, or until the close of its month.
struct OwnSysDate {
    QDate Date;
    bool WasClosed = false; // its month, when it was typed
};

} // namespace

QDate clsControlInfo::SysDate() const {
    const OwnSysDate& own = Remembered<OwnSysDate>();
    const bool holds = own.Date.isValid() && (own.WasClosed || own.Date >= EarliestGLPostingDate());
    return holds ? own.Date : CompanyDate();
}

bool clsControlInfo::TypeSysDate(const QDate& date) {
    const bool isOwn = date < Today();
    const bool done = Update([&](clsControlInfo& fresh) {
        if (!isOwn || date > fresh.CompanyDate()) fresh.CompanyDate = date;
    });
    if (done) Remembered<OwnSysDate>() = {isOwn ? date : QDate(), date < EarliestGLPostingDate()};
    return done;
}

void clsControlInfo::EndOwnSysDate() {
    Remembered<OwnSysDate>() = {};
}

void clsControlInfo::MoveSysDate(const QDate& date) {
    if (date > CompanyDate() && date <= Today()) CompanyDate = date;
}

QDate clsControlInfo::EarliestGLPostingDate() const {
    return QDate(CurrentlyOpenYear(), CurrentlyOpenMonth(), 1);
}

int clsControlInfo::IsInGLOpenMonth(const QDate& date) const {
    const QDate first = EarliestGLPostingDate();
    return date < first ? 0 : date < first.addMonths(1) ? 1 : 2;
}

bool clsControlInfo::LockMe(ProcessLock& lock, QString& reason) {
    return lock.Take(QStringLiteral("J84K2N48"), QString::number(Session().Company), {}, &reason);
}

clsControlInfo& ControlInfo() {
    static clsControlInfo information;
    return information;
}

void FollowControlInfo() {
    if (CompanyDatabase().IsOpen()) ControlInfo().Read();
}

bool RunWithControlInfo(const QString& problem, const QString& title, const std::function<void()>& work) {
    ProcessLock lock;
    QString reason;
    if (!ControlInfo().LockMe(lock, reason)) {
        AppMsgBox(problem.arg(reason), InformationIcon, title);
        return false;
    }
    const bool done = RunInTransaction(CompanyDatabase(), title, work);
    if (!done) ControlInfo().Read(); // without what was undone
    return done;
}
