#include "ar/windows/frmRemoveARPaidItems.h"

#include "ar/ARLibrary.h"
#include "ar/ARReceipts.h"
#include "shared/window/MainWindow.h"
#include <QLabel>
#include <QPushButton>

frmRemoveARPaidItems::frmRemoveARPaidItems()
    : Window(QStringLiteral("Remove Accounts Receivable Paid Items")) {
    Purpose->setMinimumWidth(fontMetrics().averageCharWidth() * 70);
    Date.SetDate(ControlInfo().SysDate().addMonths(-6));
    SetDefault(Button("btnOK", QStringLiteral("OK"), [this] { Remove(); }));
    ExitButton("btnCancel", QStringLiteral("Cancel"));
}

void frmRemoveARPaidItems::Remove() {
    const QDate cutoff = Date.Date();
    if (cutoff > ControlInfo().SysDate().addDays(-180)) {
        Message(QStringLiteral("You can't remove invoices less than six months old."));
        return Date.Focus();
    }
    // The year end takes the new year's invoices from the books out of the totals of the year before.
    if (IsNewSalesYear(cutoff)) {
        const int year = ControlInfo().CurrentSalesYear();
        Message(QStringLiteral(
                    "The customer year end of %1 has not been done yet.  Please enter %2 or an earlier date.")
                    .arg(year)
                    .arg(DateText(FirstDayOfSalesYear(year + 1).addDays(-1))));
        return Date.Focus();
    }
    if (Message(
            QStringLiteral("Confirm that you want to remove all invoices and receipts paid on or before %1")
                .arg(DateText(cutoff)),
            OKCancel | QuestionIcon | SecondButtonDefault) != AnswerOK)
        return;
    if (!ReceiptsExistUntil(cutoff)) {
        Message(QStringLiteral("There are no receipts dated before %1").arg(DateText(cutoff)));
        return Close();
    }
    const int removed = RemovePaidReceipts(cutoff);
    if (removed >= 0)
        Message(removed == 1 ? QStringLiteral("1 receipt removed.")
                             : QStringLiteral(" %1 receipts removed.").arg(removed));
    Close();
}

static const Command removal("mnuRemoveAR", [] { OpenWindow<frmRemoveARPaidItems>(); });
