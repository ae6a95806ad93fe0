#include "shell/windows/frmProcessingDate.h"

#include "gl/GLBatch.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"

namespace {

// Today, except in books of another time, such as the demonstration company's.
QDate Proposed() {
    const QDate today = QDate::currentDate(), kept = ControlInfo().SysDate();
    return !kept.isValid() || qAbs(ControlInfo().EarliestGLPostingDate().daysTo(today)) < 200 ? today : kept;
}

} // namespace

frmProcessingDate::frmProcessingDate() : Window(QStringLiteral("Processing Date")) {
    ControlInfo().Read();
    Date.SetDate(Proposed());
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
    return ControlInfo().Update([this](clsControlInfo& information) { information.SysDate = Date.Date(); });
}
