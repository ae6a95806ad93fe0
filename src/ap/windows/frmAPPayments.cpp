#include "ap/windows/frmAPPayments.h"

#include "ap/APInvoiceEdit.h"
#include "ap/clsAPCheck.h"
#include <QLabel>

frmAPPayments::frmAPPayments(APInvoiceEdit& entry)
    : Window(QStringLiteral("Payments")), vendor(entry.Invoice.Vendor()), Edit(entry) {
    SetUpPayments();
    SetUpLines();
    OKAndCancel([this] {
        if (!Checks.CommitRow() || !Lines.CommitRow()) return false;
        if (!Edit.IsChanged()) { // only looked at
            Done(false);
            return false;
        }
        if (Edit.Accept()) return true;
        Checks.FocusHere();
        return false;
    });
    ShowPayments();
}

APPaymentEdit::Payment* frmAPPayments::Current() {
    const int row = Checks.CurrentRow();
    return row >= 0 && row < Edit.Payments.size() ? &Edit.Payments[row] : nullptr;
}

// The checks

void frmAPPayments::SetUpPayments() {
    const auto hasNoCheck = [this] { return Check.Number() == 0; };
    Check
        .List(
            [this] {
                CodeList checks;
                for (int number : clsAPCheck().List(vendor, false, true))
                    checks.append({QString::number(number), DateText(Edit.DateOfCheck(number))});
                return checks;
            },
            QStringLiteral("This vendor has no checks."))
        .MayBeNew() // else 101, the first of a new checkbook, would be 1010
        .Size(9)
        .Check([this] { return CheckNumberTyped(); });
    Date.Skip(hasNoCheck)
        .Entering([this] {
            if (const QDate written = Edit.KeptDate(int(Check.Number())); written.isValid() && Current()) {
                Date.SetDate(written);
                Current()->Date = written;
            }
        })
        .Check([this] {
            if (!Current() || Edit.ChangeDate(Checks.CurrentRow(), Date.Date())) return true;
            Date.SetDate(Current()->Date);
            return false;
        });
    Amount.Skip(hasNoCheck)
        .Default([this] {
            const Money unpaid = Edit.Unpaid();
            return unpaid ? unpaid.ToText() : QString();
        })
        .Check([this] {
            if (!Current()) return true;
            Amount.SetAmount(Amount.Amount().Abs());
            Edit.SetAmount(Checks.CurrentRow(), Amount.Amount());
            Discount.SetAmount(Current()->Discount);
            ShowLines();
            return true;
        });
    Discount.Skip(hasNoCheck).Check([this] {
        if (!Current()) return true;
        Discount.SetAmount(Discount.Amount().Abs());
        Current()->Discount = Discount.Amount();
        ShowTotals();
        return true;
    });
    Checks.RowEntered = [this] {
        before = Current() ? *Current() : APPaymentEdit::Payment();
        ShowLines();
    };
    Checks.CheckRow = [this] { return CheckRow(); };
    Checks.StoringRow = [this](bool) {
        before = *Current();
        return true;
    };
    Checks.RowsChanged = [this] { // undone, perhaps
        Edit.Payments.resize(Checks.RowCount());
        if (Current()) *Current() = before;
        ShowLines();
    };
    Checks.Deleting = [this](const QList<int>& rows) {
        if (rows.size() == 1 && Edit.MayDelete(rows[0])) Delete(rows[0]);
        return false;
    };
}

void frmAPPayments::ShowPayments() {
    QList<QStringList> rows;
    for (const APPaymentEdit::Payment& payment : std::as_const(Edit.Payments))
        rows.append({QString::number(payment.Check), DateText(payment.Date), payment.Amount.ToText(),
                     payment.Discount.ToText()});
    Checks.SetRows(rows);
    before = Current() ? *Current() : APPaymentEdit::Payment();
    ShowLines();
}

bool frmAPPayments::CheckNumberTyped() {
    const int row = Checks.CurrentRow(), number = int(Check.Number());
    if (number == 0 && Current()) { // emptied
        if (Edit.MayDelete(row))
            Delete(row);
        else
            Check.SetText(QString::number(Current()->Check));
        return false;
    }
    switch (Edit.ChangeCheck(row, number)) {
    case APPaymentEdit::Refused:
        return false;
    case APPaymentEdit::Restore:
        Check.SetText(Current() ? QString::number(Current()->Check) : QString());
        return false;
    case APPaymentEdit::Accepted:
        break;
    }
    if (Current()) Date.SetDate(Current()->Date);
    ShowLines();
    return true;
}

void frmAPPayments::Delete(qsizetype payment) {
    Edit.Payments.removeAt(payment);
    ShowPayments();
    Checks.FocusHere();
}

EntryGrid::RowCheck frmAPPayments::CheckRow() {
    const bool hasAmount = !Amount.Amount().IsZero(), hasCheck = Check.Number() != 0;
    if (hasAmount && hasCheck && !Date.IsBlank()) return EntryGrid::Store;
    if (!hasAmount && !hasCheck && Date.IsBlank()) return EntryGrid::Drop;
    Message(QStringLiteral("You must enter the check number, date, and amount before leaving the line."));
    Checks.GoTo(!hasCheck ? Check : Date.IsBlank() ? Date : Amount);
    return EntryGrid::Refuse;
}

// What the check pays

void frmAPPayments::SetUpLines() {
    Lines.MayAdd = Lines.MayDelete = false;
    for (GridColumn* column : {&Line, &LineCheck, &Cost, &Account, &Unpaid}) column->ReadOnly().Skip();
    Paid.MayEdit([this] { return Current() != nullptr; }).Check([this] {
        if (!Current()) return true;
        const int line = Lines.CurrentRow();
        Current()->Parts[line] = Paid.Amount();
        if (!Checks.IsPending()) before = *Current();
        Unpaid.SetAmount(Edit.Unpaid(line));
        ShowTotals();
        return true;
    });
}

void frmAPPayments::ShowLines() {
    const APPaymentEdit::Payment* check = Current();
    QList<QStringList> rows;
    for (qsizetype i = 0; i < Edit.Lines.size(); ++i) {
        const APPaymentEdit::Line& line = Edit.Lines[i];
        rows.append({QString::number(line.Number), check ? QString::number(check->Check) : QString(),
                     line.Cost, line.Account ? QString::number(line.Account) : QString(),
                     Edit.Unpaid(i).ToText(), check ? check->Parts[i].ToText() : QString()});
    }
    Lines.SetRows(rows);
    Heading->setText(check ? QStringLiteral("Lines paid on check %1").arg(check->Check) : QString());
    ShowTotals();
}

void frmAPPayments::ShowTotals() {
    Total.SetAmount(Edit.Paid());
    Discounts.SetAmount(Edit.DiscountsTaken());
    Remaining.SetAmount(Edit.Unpaid());
    PaidOnCheck.SetAmount(Current() ? Edit.PaidOnLines(*Current()) : Money());
}
