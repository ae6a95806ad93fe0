#include "gl/windows/OtherMonths.h"

#include "gl/InvoiceMonths.h"
#include "shared/data/Database.h"
#include "shared/window/MainWindow.h"
#include <QLabel>
#include <QMdiArea>
#include <QMdiSubWindow>

void ShowOtherMonths(Window& window, QLabel* note, const char* dates, const QDate& postingDate) {
    if (!postingDate.isValid()) return; // it is being typed
    note->setText(InvoicesOfOtherMonths(dates, postingDate));
    note->setVisible(!note->text().isEmpty());
    if (window.isVisible()) GrowToFit(window);
}

static QString WaitingText(const char* items) {
    const char* const kinds[] = {"invoice", "credit memo", "change", "deletion"};
    const QString query = QStringLiteral("SELECT Kind, count(*), sum(Amount) FROM (%1) GROUP BY Kind");
    QStringList parts;
    for (const Values& row : CompanyDatabase().Query(query.arg(QLatin1String(items)))) {
        const qint64 kind = row[0].ToInt(), count = row[1].ToInt();
        parts << QStringLiteral("%1 %2%3").arg(count).arg(QLatin1String(kinds[kind]),
                                                          QLatin1String(count == 1 ? "" : "s"));
        if (kind < 2) parts.last() += QStringLiteral(", ") + row[2].ToMoney().ToText();
    }
    return parts.isEmpty() ? QString() : QStringLiteral("Waiting: ") + parts.join(QStringLiteral("; "));
}

void ShowWaiting(QLabel* note, const char* items) {
    const auto show = [note, items] { note->setText(WaitingText(items)); };
    show();
    if (!WorkArea()) return;
    QObject::connect(WorkArea(), &QMdiArea::subWindowActivated, note, [note, show](QMdiSubWindow* active) {
        if (active && active->isAncestorOf(note)) SayErrors(show); // something was entered meanwhile
    });
}
