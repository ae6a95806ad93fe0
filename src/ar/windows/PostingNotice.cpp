#include "ar/windows/PostingNotice.h"

#include "gl/GLReports.h"
#include "shared/clsControlInfo.h"
#include "shared/window/Colors.h"
#include <QApplication>
#include <QLabel>

void ShowPostingNotice(QLabel* notice, const QDate& date) {
    notice->setMinimumHeight(notice->fontMetrics().lineSpacing() *
                             3); // of the longest text, so that nothing moves
    if (!date.isValid()) return;
    const int place = ControlInfo().IsInGLOpenMonth(date);
    notice->setText(
        place == 0 ? QStringLiteral("The processing date must be on or after %1")
                         .arg(MonthText(ControlInfo().EarliestGLPostingDate(), QStringLiteral(" 1, ")))
        : place == 1
            ? QStringLiteral(
                  "General Ledger postings created during this process will be posted immediately.")
            : QStringLiteral("General Ledger postings created during this process will not be posted "
                             "immediately. The currently open GL month is\n%1")
                  .arg(OpenMonthText()));
    QPalette colors = QApplication::palette();
    if (place != 1) colors.setColor(QPalette::WindowText, AlarmColor(colors));
    notice->setPalette(colors);
}
