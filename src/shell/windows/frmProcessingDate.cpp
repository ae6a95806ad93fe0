#include "shell/windows/frmProcessingDate.h"

#include "gl/GLBatch.h"
#include "shared/Session.h"
#include "shared/Today.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"

namespace {

// Except in books of another time, such as the demonstration company's. The open month alone does not tell: who uses
// no ledger never closes one. When this month is closed already, the next one has begun.
QDate TodayOrKept() {
    const QDate today = Today(), kept = ControlInfo().SysDate(), open = ControlInfo().EarliestGLPostingDate();
    const auto isNear = [&today](const QDate& date) { return qAbs(date.daysTo(today)) <= 200; };
    if (isNear(open)) return std::max(today, open); // else its year may be a slip
    return !kept.isValid() || isNear(kept) ? today : kept;
}

struct LastAsked { // for the processing date
    QDate On;
    bool IsOwed = false; // by a log-in that didn't ask
    QDate Own;           // a date before that day, which the user has typed
};

} // namespace

frmProcessingDate::frmProcessingDate(Proposals proposal) : Window(QStringLiteral("Processing Date")) {
    const QDate now = ControlInfo().SysDate(), proposed = proposal == Today ? TodayOrKept() : now;
    Date.SetDate(proposed);
    if (proposed == now) kept = now;
    OKAndCancel([this] { return Save(); });
}

bool frmProcessingDate::Save() {
    if (!Date.Date().isValid()) {
        return Refuse(QStringLiteral("Please enter a date."), Date);
    }
    if (!IsYearRight(Date.Date(), windowTitle())) {
        Date.Focus();
        return false;
    }
    const QDate typed = Date.Date();
    if (typed == kept) return true;
    if (!ControlInfo().TypeSysDate(typed)) return false;
    Remembered<LastAsked>().Own = typed < ::Today() ? typed : QDate();
    LoggedIn(true);
    return true;
}

void frmProcessingDate::LoggedIn(bool asked) {
    LastAsked& last = Remembered<LastAsked>();
    last.On = ::Today();
    last.IsOwed = !asked;
}

bool frmProcessingDate::AskIfDue() {
    const LastAsked last = Remembered<LastAsked>();
    const QDate today = ::Today();
    if (!last.On.isValid() || (last.On == today && !last.IsOwed)) return false;
    FollowControlInfo();
    LoggedIn(true);
    const QDate now = ControlInfo().SysDate(); // today's already, when a colleague has logged in
    if (last.On == today ? now >= TodayOrKept() : now == today) return false;
    frmProcessingDate(now == last.Own ? Kept : Today).Run();
    return true;
}
