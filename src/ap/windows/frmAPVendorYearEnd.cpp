#include "ap/windows/frmAPVendorYearEnd.h"

#include "ap/APLibrary.h"
#include "ap/VendorYearEnd.h"
#include "shared/clsControlInfo.h"
#include <QLabel>
#include <QPushButton>

void frmAPVendorYearEnd::OfferFor(const QDate& latestCheck) {
    if (OfferVendorYearEnd(latestCheck)) frmAPVendorYearEnd().Run();
}

frmAPVendorYearEnd::frmAPVendorYearEnd()
    : Window(QStringLiteral("Vendor Year End")), year(ControlInfo().CurrentPurchasingYear()) {
    QLabel* heading = Body().Note(QStringLiteral("Vendor Totals for the Year"));
    QFont large = heading->font();
    large.setBold(true);
    large.setPointSizeF(large.pointSizeF() * 1.5);
    heading->setFont(large);
    Body().Note(QStringLiteral(
        "Trestlewood tracks how much money you spend with each vendor each year.  This total is used to "
        "calculate 1099's at the end of the year.  Totals are kept for this year and last year."));
    Body().Note(QStringLiteral(
        "You are about to process your first payment for the new year.  Trestlewood will now roll over "
        "totals, moving 'this year' to 'last year' and starting fresh this year."));
    Choice = &Body().Frame({}).Options(
        "optChoice",
        {QStringLiteral("Do It\nRoll over this year's and last year's purchases (normal operation)."),
         QStringLiteral("This Year Only\nLast year's purchases are correct.  Reset this year's purchases "
                        "only."),
         QStringLiteral("Don't Do It\nDo nothing.  All totals are correct.  Don't ask me again this year."),
         QStringLiteral("Later\nI don't have time for this process now.  Ask me again later.")});
    Choice->SetIndex(0);
    SetDefault(Button("btnOK", QStringLiteral("OK"), [this] {
        if (Process()) Done();
    }));
}

bool frmAPVendorYearEnd::Process() {
    constexpr VendorYearEnd choices[] = {VendorYearEnd::RollOver, VendorYearEnd::ThisYearOnly,
                                         VendorYearEnd::KeepTotals};
    const int chosen = Choice->Index();
    if (chosen == 3) return true;
    if (const QStringList wrong = chosen == 0 ? QStringList() : WrongWithoutRollOver(year);
        !wrong.isEmpty() &&
        !AskCarefully(
            FirstLines(QStringLiteral("The 1099s for %1 will show \"Payments last year\":").arg(year),
                       wrong) +
            QStringLiteral("\n\nTo show what was paid, answer No and choose \"Do It\".  Continue anyway?")))
        return false;
    return ProcessVendorYearEnd(choices[chosen], year);
}
