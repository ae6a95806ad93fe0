#include "ar/windows/frmARYearEnd.h"

#include "ar/ARLibrary.h"
#include "ar/CustomerYearEnd.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include <QLabel>
#include <QPushButton>

void frmARYearEnd::OfferFor(const QDate& postingDate) {
    struct Offer {
        bool WasMade = false;
    };
    if (IsNewSalesYear(postingDate) && !std::exchange(Remembered<Offer>().WasMade, true))
        frmARYearEnd().Run();
}

frmARYearEnd::frmARYearEnd() : Window(QStringLiteral("Customer Year End")) {
    QLabel* heading = Body().Note(QStringLiteral("Customer Totals for the Year"));
    QFont large = heading->font();
    large.setBold(true);
    large.setPointSizeF(large.pointSizeF() * 1.5);
    heading->setFont(large);
    Body().Note(QStringLiteral(
        "You are about to process your first invoice in the new year for Accounts Receivable Customers, as "
        "specified in Control Information Options.  Trestlewood will now roll over totals, moving 'this "
        "year' to 'last year' and starting fresh this year."));
    Choice = &Body().Frame({}).Options(
        "optAR",
        {QStringLiteral("Do It\nRoll over this year's and last year's sales (normal operation)."),
         QStringLiteral("Don't Do It\nDo nothing.  All totals are correct.  Don't ask me again this year."),
         QStringLiteral("Later\nI don't have time for this process now.  Ask me again later.")});
    Choice->SetIndex(0);
    SetDefault(Button("btnOK", QStringLiteral("OK"), [this] {
        if (Process()) Done();
    }));
}

bool frmARYearEnd::Process() {
    const int chosen = Choice->Index();
    if (chosen == 2) return true;
    const QString question =
        chosen == 1 ? QStringLiteral("Are you sure you don't want to roll and clear customer totals?")
                    : QStringLiteral("Are you sure you want to roll and clear customer totals by the new %1 "
                                     "year now?")
                          .arg(ControlInfo().ARUseCalendarYear() ? QStringLiteral("CALENDAR")
                                                                 : QStringLiteral("FISCAL"));
    if (Message(question, YesNo | QuestionIcon) != AnswerYes) return false;
    return ProcessCustomerYearEnd(chosen == 0 ? CustomerYearEnd::RollOver : CustomerYearEnd::KeepTotals);
}
