#include "shell/windows/frmProcessingDate.h"

#include "gl/GLBatch.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"

namespace {

// Except in books of another time, such as the demonstration company's. The open month alone does not tell: who uses
// no ledger never closes one.
QDate TodayOrKept() {
    const QDate today = QDate::currentDate(), kept = ControlInfo().SysDate();
    const auto isNear = [&today](const QDate& date) { return qAbs(date.daysTo(today)) <= 200; };
    return !kept.isValid() || isNear(kept) || isNear(ControlInfo().EarliestGLPostingDate()) ? today : kept;
}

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
    return Date.Date() == kept || ControlInfo().TypeSysDate(Date.Date());
}
