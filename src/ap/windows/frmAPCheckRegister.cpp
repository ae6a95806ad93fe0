#include "ap/windows/frmAPCheckRegister.h"

#include "ap/clsAPCheck.h"
#include "ap/windows/PayeeNames.h"
#include "shared/report/clsReport.h"
#include "shared/window/MainWindow.h"

frmAPCheckRegister::frmAPCheckRegister() : ReportWindow(QStringLiteral("Check Register")) {
    clsAPCheck check;
    if (check.MoveFirst()) First.SetText(check.Check.Text());
    if (check.MoveLast()) Last.SetText(check.Check.Text());
    const auto dateOf = [&](bool found) { // without any, the processing date
        return found && check.CheckDate().isValid() ? DateText(check.CheckDate()) : ProcessingDate();
    };
    From.SetText(dateOf(check.ReadByDate(">=", QDate(1, 1, 1))));
    To.SetText(dateOf(check.ReadByDate("MoveLast")));
    for (Entry* number : {&First, &Last}) number->List([this] { return Checks(); });
    btnPreview->setFocus();
}

CodeList frmAPCheckRegister::Checks() {
    if (!checks.isEmpty()) return checks;
    const PayeeNames payees;
    clsAPCheck row;
    Progress progress(QStringLiteral("Loading checks"), row.RecordCount());
    const ReadLock together(CompanyDatabase());
    for (const clsAPCheck& check : Each(row)) {
        checks.append({check.Check.Text(),
                       QStringLiteral("%1   %2   %3")
                           .arg(DateText(check.CheckDate()), check.Amount().ToText(), payees.Of(check))});
        progress.Advance();
    }
    return checks;
}

// Offers to exchange the two; false when the user wants to change them.
bool frmAPCheckRegister::InOrder(Entry& from, Entry& to, bool isInOrder, const QString& question) {
    if (isInOrder) return true;
    if (Message(question, YesNo | QuestionIcon) != AnswerYes) {
        from.Focus();
        return false;
    }
    const QString first = from.Text();
    from.SetText(to.Text());
    to.SetText(first);
    return true;
}

void frmAPCheckRegister::Print(int destination) {
    const bool isBlank = First.IsBlank() || Last.IsBlank();
    if (isBlank || First.Number() == 0 || Last.Number() == 0) {
        Message(isBlank ? QStringLiteral("You must fill in both starting and ending check numbers.")
                        : QStringLiteral("The starting and ending check numbers must not be zero."));
        return First.Focus();
    }
    if (!InOrder(First, Last, First.Number() <= Last.Number(),
                 QStringLiteral(
                     "The starting check number is greater than the ending check number.  Flip them?")) ||
        !InOrder(From, To, From.Date() <= To.Date(),
                 QStringLiteral("The starting date is after the ending date.  Flip them?")))
        return;
    const auto date = [](const Entry& entry) {
        return entry.Date().toString(QStringLiteral("'Date('yyyy,M,d)"));
    };
    clsReport report;
    InitReport(report, QStringLiteral("apchkreg.rpt"));
    report.SelectionFormula =
        QStringLiteral(
            "({AP Checks.Amount} <> 0 or IsNull({AP Checks.Vendor})) and ({AP Checks.Check} >= %1) "
            "and ({AP Checks.Check} <= %2) and ({AP Checks.Date} >= %3) and ({AP Checks.Date} <= %4)")
            .arg(First.Number())
            .arg(Last.Number())
            .arg(date(From), date(To));
    report.Formulas(
        "Range",
        QStringLiteral("Checks %1 to %2, %3 to %4").arg(First.Text(), Last.Text(), From.Text(), To.Text()));
    report.Formulas("detail", Detail.IsChecked());
    report.Formulas("ClearOption", Cleared.IsChecked());
    Run(report, destination);
}

static const Command registerOfChecks(
    "mnuAPCheckRegister",
    [] {
        return HaveChecks(QStringLiteral("There are no AP checks in the list."),
                          QStringLiteral("Accounts Payable Check Register"));
    },
    [] { OpenWindow<frmAPCheckRegister>(); });
