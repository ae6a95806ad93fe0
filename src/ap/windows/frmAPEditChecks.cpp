#include "ap/windows/frmAPEditChecks.h"

#include "ap/APLibrary.h"
#include "ap/clsAPCheck.h"
#include "ap/clsAPVendor.h"
#include "ap/windows/PayeeNames.h"
#include "ap/windows/frmAPVoidCheck.h"
#include "gl/GLBatch.h"
#include "gl/GLReports.h"
#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"
#include "shared/window/MainWindow.h"
#include <QScrollBar>
#include <set>

frmAPEditChecks::frmAPEditChecks() : Window(QStringLiteral("Edit Checks")) {
    Grid.MayAdd = Grid.MayDelete = false;
    Number.Check([this] { return IsNumberFree(); });
    Printed.MayEdit([this] { return MayPrintAgain(); }).Pick([this] { // a double click
        Printed.SetText(Printed.IsYes() ? QStringLiteral("No") : QStringLiteral("Yes"));
        return QString();
    });
    Button("btnVoid", QStringLiteral("&Void Check"), [this] { VoidChecks(); });
    SetDefault(Button("btnOK", QStringLiteral("OK"), [this] { Save(); }));
    ExitButton("btnCancel", QStringLiteral("Cancel"));
    Load();
}

void frmAPEditChecks::Load() {
    clsAPCheck check;
    check.VerifyCheckAmounts();
    const PayeeNames payees;
    listed.clear();
    picked.clear();
    QList<QStringList> rows;
    std::optional<ReadLock> together(std::in_place, CompanyDatabase());
    // Other checks of 0.00 have settled an invoice by a credit memo.
    const auto isUnprocessed = [](const clsAPCheck& row) {
        return !row.Vendor().isEmpty() && !row.Amount() &&
               !CompanyDatabase()
                    .QueryValue(R"(SELECT count(*) FROM "AP Payments" WHERE "Check" = ? AND Type = 1)",
                                {row.Check()})
                    .ToInt();
    };
    for (const clsAPCheck& row : Each(check)) {
        const QString number = QString::number(row.Check()), vendor = row.Vendor();
        listed[row.Check()] = {row.Check(), vendor, row.CheckDate(), row.Amount(), row.Printed()};
        rows.append({number, vendor, payees.Of(row), DateText(row.CheckDate()),
                     isUnprocessed(row) ? QStringLiteral("Unprocessed") : row.Amount().ToText(),
                     row.Printed() ? QStringLiteral("Yes") : QStringLiteral("No"), number});
    }
    together.reset();
    Grid.SetRows(rows);
    Grid.GoTo(Number, int(rows.size()) - 1);
}

bool frmAPEditChecks::IsNumberFree() {
    const int number = int(Number.Number());
    if (number == 0)
        return Refuse(
            QStringLiteral("Every check must have a check number.\nIf you want to delete the check, press "
                           "the Void Check button."));
    for (int row = 0; row < Grid.RowCount(); ++row) {
        if (row == Grid.CurrentRow() || DigitsToNumber(Grid.TextOf(row, Number)) != number) continue;
        return Refuse(
            QStringLiteral("That check number is assigned to another check.\nPlease use another check "
                           "number.\n\nTo move several numbers up, begin with the last check."));
    }
    if (CheckNumberInUse(number, false) && !clsAPCheck().CheckExists(number))
        return Refuse(QStringLiteral("Check %1 has already been used in Payroll.").arg(Number.Text()));
    return true;
}

bool frmAPEditChecks::MayPrintAgain() {
    clsAPCheck check;
    return !Printed.IsYes() || !check.Read("=", int(OldNumber.Number())) || !check.Cleared() ||
           Refuse(QStringLiteral("You can't print check %1 again.\nThe bank has cleared it.  If that was "
                                 "marked by mistake, select 'Previous' in the bank reconciliation and "
                                 "unclear it first.")
                      .arg(check.Check()));
}

void frmAPEditChecks::VoidChecks() {
    if (!Grid.CommitRow()) return;
    QList<int> chosen;
    for (const QModelIndex& index : Grid.selectionModel()->selectedRows()) chosen.append(index.row());
    if (chosen.isEmpty() && Grid.CurrentRow() >= 0) chosen = {Grid.CurrentRow()};
    std::sort(chosen.begin(), chosen.end());
    const auto numberIn = [&](int row) { return Grid.TextOf(row, OldNumber); };
    chosen.removeIf([&](int row) { return !MayVoidCheck(numberIn(row).toInt()); });
    if (chosen.isEmpty()) return;
    QStringList named;
    std::set<int> years; // whose 1099s have this payment
    for (int row : chosen) {
        named << QStringLiteral("Check %1, %2, %3")
                     .arg(numberIn(row), Grid.TextOf(row, Name), Grid.TextOf(row, Amount));
        const APCheckChanges::Check& check = listed[numberIn(row).toInt()];
        clsAPVendor vendor;
        if (!check.Amount.IsZero() && check.Date.year() < ControlInfo().SysDate().year() &&
            vendor.Read("=", check.Vendor) && vendor.Gets1099())
            years.insert(check.Date.year());
    }
    QString forms;
    for (const int year : years) forms += QStringLiteral("\nThe 1099s for %1").arg(year);
    if (!years.empty())
        forms.prepend(QStringLiteral("\n\nThis changes forms that you may have filed already:\n"));
    if (AppMsgBox(FirstLines(named.size() == 1
                                 ? QStringLiteral("You are voiding this check:")
                                 : QStringLiteral("You are voiding these %1 checks:").arg(named.size()),
                             named) +
                      forms,
                  OKCancel | InformationIcon, QStringLiteral("Void Check")) != AnswerOK)
        return;
    QList<QStringList> rows = Grid.Rows();
    for (auto row = chosen.crbegin(); row != chosen.crend(); ++row) picked.append(rows.takeAt(*row));
    ShowRows(rows, chosen.first());
}

// The list stays where it was, or the next click would hit another check.
void frmAPEditChecks::ShowRows(const QList<QStringList>& rows, int current) {
    const int top = Grid.verticalScrollBar()->value();
    Grid.SetRows(rows);
    Grid.GoTo(Number, std::min(current, int(rows.size()) - 1));
    Grid.verticalScrollBar()->setValue(top);
}

void frmAPEditChecks::PutBackPicked() {
    QList<QStringList> rows = Grid.Rows() + std::exchange(picked, {});
    std::sort(rows.begin(), rows.end(), [this](const QStringList& a, const QStringList& b) {
        return a[OldNumber.Index()].toInt() < b[OldNumber.Index()].toInt();
    });
    ShowRows(rows, std::max(0, Grid.CurrentRow()));
}

bool frmAPEditChecks::HasDates() {
    for (int row = 0; row < Grid.RowCount(); ++row) {
        if (!Grid.TextOf(row, Date).isEmpty()) continue;
        Message(
            QStringLiteral("Check %1 has no check date.\nPlease enter a date for this check before exiting.")
                .arg(Grid.TextOf(row, Number)));
        Grid.GoTo(Date, row);
        return false;
    }
    return true;
}

APCheckChanges frmAPEditChecks::Changes() {
    APCheckChanges changes;
    for (int row = 0; row < Grid.RowCount(); ++row) {
        const APCheckChanges::Check& old = listed[Grid.TextOf(row, OldNumber).toInt()];
        const bool printed = TextToBoolean(Grid.TextOf(row, Printed));
        const APCheckChanges::Correction now{old, Grid.TextOf(row, Number).toInt(),
                                             ParseDateEntry(Grid.TextOf(row, Date)),
                                             printed == old.Printed ? std::nullopt : std::optional(printed)};
        if (now.Number != old.Number || now.Date != old.Date || now.Printed) changes.Corrections.append(now);
    }
    for (const QStringList& row : std::as_const(picked))
        changes.Voids.append(listed[row[OldNumber.Index()].toInt()]);
    std::sort(changes.Voids.begin(), changes.Voids.end(),
              [](const auto& a, const auto& b) { return a.Number < b.Number; });
    return changes;
}

void frmAPEditChecks::Save() {
    if (!Grid.CommitRow() || !HasDates()) return;
    HeldLock lock;
    QString reason;
    if (!lock.Take(QStringLiteral("M01S1F03"), {}, {}, &reason)) {
        Message(QStringLiteral("Could not save your changes.\n%1\nSave again or press Cancel.").arg(reason));
        return;
    }
    APCheckChanges changes = Changes();
    if (!changes.Voids.isEmpty()) {
        QStringList numbers;
        for (const APCheckChanges::Check& check : std::as_const(changes.Voids))
            numbers << QString::number(check.Number);
        clsReport report;
        InitReport(report, QStringLiteral("apvoid.rpt"));
        report.SelectionFormula = QStringLiteral("{AP Checks.Check} in [%1]").arg(numbers.join(u','));
        report.Destination = clsReport::Printer;
        report.Action();
        if (!frmAPVoidCheck(changes).Run()) {
            AppMsgBox(QStringLiteral("Checks will NOT be voided."), InformationIcon,
                      QStringLiteral("Void Checks"));
            return PutBackPicked();
        }
    } else if (!changes.Corrections.isEmpty()) {
        if (!changes.Process() && !changes.IsOutdated) return;
    }
    if (changes.IsOutdated) return Load();

    AfterSave([&] {
        const QString title =
            QStringLiteral("AP Process Checks, Batch %1").arg(ControlInfo().APBatchNumber());
        if (changes.JobPayments) PrintJobPayments(title);
        if (changes.Postings)
            EndGLBatch({.Source = "AP",
                        .Date = changes.PostingDate,
                        .ReportTitle = title,
                        .Caption = windowTitle(),
                        .Ask = true});
        lock.Release();
        Done();
    });
    Money voided;
    for (const APCheckChanges::Check& check : std::as_const(changes.Voids)) voided += check.Amount;
    ShowOutcome({{changes.Voids.size(), "check", "voided", voided}});
}

QString frmAPEditChecks::GiveUpQuestion() {
    const APCheckChanges changes = Changes();
    return changes.Corrections.isEmpty() && changes.Voids.isEmpty() && !Grid.IsPending()
               ? QString()
               : QStringLiteral("Discard your changes?");
}

static const Command checks(
    "mnuAPEditChecks",
    [] {
        return HaveChecks(QStringLiteral("There are no checks in Accounts Payable."),
                          QStringLiteral("Accounts Payable Edit Checks"));
    },
    [] { OpenWindow<frmAPEditChecks>(); });
