#include "po/PONumbers.h"

#include "po/POMessages.h"
#include "po/clsPOPending.h"
#include "shared/clsControlInfo.h"

namespace {

struct Free {
    QString Number; // empty, after a message, when there is none
    int Sequence = 0;
};

QString JobNumber(const QString& job, int sequence, JobSuffix suffix) {
    const QString padded = QStringLiteral("%1").arg(sequence % 1000, 3, 10, QLatin1Char('0'));
    if (ControlInfo().PONumberSuffixingJob().toUpper() != u"S") return job.trimmed() + padded;
    return (suffix == JobSuffix::ThreeDigits ? padded : QString::number(sequence)) + job.trimmed();
}

Free FindFree(const QString& job, JobSuffix suffix) {
    const clsControlInfo& information = ControlInfo();
    const bool byJob = PONumberingNow() == PONumbering::Job;
    int first = information.POSystemBasedSequencing();
    if (byJob) {
        clsPOJobSequencing last;
        first = last.Read("=", job) ? last.Sequence() + 1 : information.POJobBasedSequencing();
    }
    const int highest = byJob ? std::numeric_limits<short>::max() : std::numeric_limits<int>::max() - 1;
    clsPOPending order;
    for (int sequence = std::max(first, 1); sequence <= highest; ++sequence) {
        const QString number =
            FormatKey(byJob ? JobNumber(job, sequence, suffix) : QString::number(sequence), 10);
        if (!order.Read("=", number)) return {number, sequence};
    }
    Say(QStringLiteral("All purchase order numbers of job %1 are in use.").arg(job.trimmed()),
        ExclamationIcon);
    return {};
}

} // namespace

PONumbering PONumberingNow() {
    const clsControlInfo& information = ControlInfo();
    if (!information.POForceAutonumbering()) return PONumbering::Typed;
    return information.PONumberingBase().toUpper() == u"J" ? PONumbering::Job : PONumbering::System;
}

QString NextPONumber(const QString& job, JobSuffix suffix) {
    ControlInfo().Read();
    return FindFree(job, suffix).Number;
}

QString TakePONumber(const QString& job, JobSuffix suffix) {
    Q_ASSERT(CompanyDatabase().InTransaction());
    clsControlInfo& information = ControlInfo();
    information.Read();
    const Free next = FindFree(job, suffix);
    if (next.Number.isEmpty()) throw Abandoned{};
    if (PONumberingNow() == PONumbering::Job) {
        clsPOJobSequencing last;
        if (!last.Read("=", job)) {
            last.AddNew();
            last.Job = job;
        }
        last.Sequence = short(next.Sequence);
        if (last.HasWholeKey()) last.Save();
    } else {
        information.POSystemBasedSequencing = next.Sequence + 1;
        information.Save();
    }
    return next.Number;
}
