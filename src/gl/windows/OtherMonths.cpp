#include "gl/windows/OtherMonths.h"

#include "gl/InvoiceMonths.h"
#include "shared/window/MainWindow.h"
#include <QLabel>

void ShowOtherMonths(Window& window, QLabel* note, const char* dates, const QDate& postingDate) {
    if (!postingDate.isValid()) return; // it is being typed
    note->setText(InvoicesOfOtherMonths(dates, postingDate));
    note->setVisible(!note->text().isEmpty());
    if (window.isVisible()) GrowToFit(window);
}
