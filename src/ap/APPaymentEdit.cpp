#include "ap/APPaymentEdit.h"

#include "ap/APInvoiceEdit.h"
#include "ap/APLibrary.h"
#include "ap/clsAPCheck.h"
#include "shared/Messages.h"
#include "shared/clsControlInfo.h"
#include "shared/values/Spread.h"

namespace {

const QString Title = QStringLiteral("Payments");
const QString CheckTitle = QStringLiteral("Check Number Validation");

bool Refuse(const QString& text, const QString& title = Title) {
    AppMsgBox(text, InformationIcon, title);
    return false;
}

bool Confirm(const QString& text, const QString& title) {
    return AppMsgBox(text, YesNo | QuestionIcon, title) == AnswerYes;
}

QString CostOf(const clsAPLine& line) {
    const QString job = line.Job().trimmed();
    return job.isEmpty() ? job : QStringList{job, line.Category().trimmed(), line.Class()}.join(u'/');
}

} // namespace

APPaymentEdit::APPaymentEdit(APInvoiceEdit& entry) : entry(entry) {
    clsAPInvoice& invoice = entry.Invoice;
    invoice.AllocateLineAdjustments();
    const QList<Money> none(qsizetype(invoice.Lines().size()));
    for (const clsAPPayment& payment : invoice.Payments())
        Payments.append(
            {payment.Check(), payment.CheckDate(), payment.Amount(), payment.Discount(), none, none});
    for (clsAPLine& line : invoice.Lines()) {
        for (const clsAPJCPayment& part : line.Payments())
            for (Payment& payment : Payments)
                if (payment.Check == part.Check()) {
                    payment.Parts[Lines.size()] = part.Amount();
                    payment.Lost[Lines.size()] = part.DiscountLost();
                }
        Lines.append({line.Line(), CostOf(line), line.Account(),
                      (line.Amount() - line.WCGLI() - line.DiscountAmount()).Rounded()});
    }
    former = Payments;
}

// Totals

Money APPaymentEdit::Paid() const {
    Money total;
    for (const Payment& payment : Payments) total += payment.Amount;
    return total;
}

Money APPaymentEdit::DiscountsTaken() const {
    Money total;
    for (const Payment& payment : Payments) total += payment.Discount;
    return total;
}

Money APPaymentEdit::UnpaidBesides(qsizetype payment, qsizetype line) const {
    Money unpaid = Lines[line].Net;
    for (qsizetype i = 0; i < Payments.size(); ++i)
        if (i != payment) unpaid -= Payments[i].Parts[line];
    return unpaid;
}

Money APPaymentEdit::Unpaid(qsizetype line) const {
    return UnpaidBesides(-1, line);
}

Money APPaymentEdit::Unpaid() const {
    Money total;
    for (qsizetype line = 0; line < Lines.size(); ++line)
        if (Lines[line].Account) total += Unpaid(line);
    return total;
}

Money APPaymentEdit::PaidOnLines(const Payment& check) const {
    Money total;
    for (qsizetype line = 0; line < Lines.size(); ++line)
        if (Lines[line].Account) total += check.Parts[line];
    return total;
}

// Checks

QDate APPaymentEdit::DateOfCheck(int number) const {
    clsAPCheck check;
    return number && check.Read("=", number) && check.Vendor() == entry.Invoice.Vendor() ? check.CheckDate()
                                                                                         : QDate();
}

QDate APPaymentEdit::KeptDate(int number) const {
    clsAPCheck check;
    check.Check = number;
    const std::list<clsAPPayment> payments = check.Payments();
    const bool isReserved = payments.size() == 1 && payments.front().Processed() == clsAPInvoice::Pending &&
                            payments.front().Invoice() == entry.Invoice.Invoice();
    return isReserved ? QDate() : DateOfCheck(number);
}

bool APPaymentEdit::ChangeDate(qsizetype payment, const QDate& date) {
    Payment& changed = Payments[payment];
    const QDate kept = KeptDate(changed.Check);
    changed.Date = kept.isValid() ? kept : date;
    return changed.Date == date || Refuse(QStringLiteral("Check %1 is dated %2.\nChange that date under "
                                                         "\"Accounts Payable\", \"Add/Edit\", \"Checks\".")
                                              .arg(QString::number(changed.Check), DateText(kept)));
}

// Not when its other invoices, such as credit memos, would leave the check below zero.
bool APPaymentEdit::MayLeaveCheck(const Payment& payment, const QString& before) const {
    const Money left = PaidBesides(entry.Invoice, payment.Check);
    return left >= Money() ||
           Refuse(QStringLiteral("Removing this invoice from check %1 would leave a check amount of "
                                 "%2.\nPlease void check %1 before %3.")
                      .arg(QString::number(payment.Check), left.ToText(), before));
}

// The date of a check that was written by hand before it was entered. What was due before it was ever processed may have
// been paid at the counter.
QDate APPaymentEdit::ProposedDate() const {
    const QDate due = entry.Invoice.PayDate(), today = ControlInfo().SysDate();
    return entry.Invoice.Operation() == clsAPInvoice::Add && due.isValid() ? std::min(due, today) : today;
}

APPaymentEdit::Answer APPaymentEdit::ChangeCheck(qsizetype payment, int number) {
    const bool isNew = payment >= Payments.size();
    if (number == (isNew ? 0 : Payments[payment].Check)) return Accepted;
    clsAPCheck check;
    const bool isOnFile = check.Read("=", number), isWritten = isOnFile && !check.Vendor().isEmpty();
    const bool isPayroll = !isOnFile && CheckNumberInUse(number, false);
    if (isPayroll || (isWritten && check.Vendor() != entry.Invoice.Vendor())) {
        Refuse(QStringLiteral("Check %1 has already been written.  Please choose a different check number.")
                   .arg(number),
               CheckTitle);
        return Restore;
    }
    if (std::any_of(Payments.begin(), Payments.end(),
                    [&](const Payment& other) { return other.Check == number; })) {
        Refuse(QStringLiteral("That check number already appears in this invoice."));
        return Refused;
    }
    if (!isNew &&
        !MayLeaveCheck(Payments[payment], QStringLiteral("moving this invoice to a different check")))
        return Refused;
    const bool agreed =
        isWritten ? Confirm(QStringLiteral("Check number %1 is already assigned.  Add this payment to that "
                                           "check?")
                                .arg(number),
                            CheckTitle)
        : isOnFile
            ? Confirm(
                  QStringLiteral("Check %1 has been voided.\nDo you wish to reuse this check?").arg(number),
                  Title)
            : Confirm(
                  QStringLiteral("Check number %1 is not in the list of AP checks.  Do you want to add it "
                                 "now?")
                      .arg(number),
                  QStringLiteral("New Check"));
    if (!agreed) return Restore;
    if (isNew) Payments.append({.Date = ProposedDate(), .Parts = QList<Money>(Lines.size())});
    Payments[payment].Check = number;
    if (isWritten) Payments[payment].Date = check.CheckDate();
    return Accepted;
}

bool APPaymentEdit::MayDelete(qsizetype payment) {
    return MayLeaveCheck(Payments[payment], QStringLiteral("deleting this payment")) &&
           Confirm(QStringLiteral("Delete this payment?"), QStringLiteral("Delete Payment"));
}

// Amounts

// The share of the invoice's discount that belongs to the amount; the whole net earns all of it.
Money APPaymentEdit::DiscountFor(Money amount) const {
    const clsAPInvoice& invoice = entry.Invoice;
    const double net = invoice.NetAmount().ToDouble(), payable = invoice.AdjustedNet().ToDouble();
    const double withheld = (invoice.WorkersComp() + invoice.GeneralLiability()).ToDouble();
    const double rate = invoice.DiscountRateEntered() ? invoice.DiscountRate() / 100
                        : net != 0                    ? invoice.DiscountAmount().ToDouble() / net
                                                      : 0;
    if (payable == 0 || rate == 1) return {};
    const double gross = (amount.ToDouble() + withheld * amount.ToDouble() / payable) / (1 - rate);
    return Money(gross * rate).Rounded();
}

void APPaymentEdit::SetAmount(qsizetype payment, Money amount) {
    Payment& changed = Payments[payment];
    changed.Amount = amount;
    const Money discountLeft = entry.Invoice.DiscountAmount() - (DiscountsTaken() - changed.Discount);
    changed.Discount = Within(DiscountFor(amount), discountLeft);
    if (amount == Unpaid() + PaidOnLines(changed)) {
        for (qsizetype line = 0; line < Lines.size(); ++line)
            changed.Parts[line] = UnpaidBesides(payment, line);
        changed.Discount = discountLeft; // all of it, to the cent
        return;
    }
    for (qsizetype line = 0; line < Lines.size(); ++line) {
        if (!Lines[line].Account || UnpaidBesides(payment, line) != amount) continue;
        changed.Parts[line] = amount;
        return;
    }
}

// Back to the invoice

bool APPaymentEdit::Validate() const {
    const clsAPInvoice& invoice = entry.Invoice;
    if (Paid() > invoice.AdjustedNet()) {
        QString problem = QStringLiteral("Total payments cannot exceed invoice adjusted net amount (%1).")
                              .arg(invoice.AdjustedNet().ToText());
        Money taken; // by checks that stay as they are
        for (const Payment& payment : Payments)
            if (former.contains(payment)) taken += payment.Discount;
        if (invoice.DiscountAmount() > taken)
            problem +=
                QStringLiteral("\n\nThe discount of %1 is taken off.  If it wasn't taken, press "
                               "\"Cancel\" and set it to %2 in the invoice first.")
                    .arg(invoice.DiscountAmount().ToText(), taken ? taken.ToText() : QStringLiteral("0"));
        return Refuse(problem);
    }
    if (DiscountsTaken() > invoice.DiscountAmount())
        return Refuse(QStringLiteral("Total discounts cannot exceed invoice discount amount (%1).")
                          .arg(invoice.DiscountAmount().ToText()));
    for (const Payment& payment : Payments)
        if (const Money charged = PaidOnLines(payment); charged != payment.Amount)
            return Refuse(
                QStringLiteral("Payment on check %1 for %2 does not equal charges to lines (%3).")
                    .arg(QString::number(payment.Check), payment.Amount.ToText(), charged.ToText()));
    if (Payments.isEmpty()) return true;
    for (qsizetype line = 0; line < Lines.size(); ++line) {
        const Money net = Lines[line].Net, paid = net - Unpaid(line);
        if ((net > Money() && paid > net) || (net < Money() && paid < net))
            return Refuse(
                QStringLiteral("Payments against line %1, (%2) are greater than the line amount (%3).")
                    .arg(QString::number(line + 1), paid.ToText(), net.ToText()));
    }
    return true;
}

// The bank has paid the check as it was. A payment may still go to another invoice, in two steps.
bool APPaymentEdit::MayChangeCleared() const {
    QMap<int, Money> changes;
    for (const clsAPPayment& payment : entry.Invoice.Payments()) changes[payment.Check()] -= payment.Amount();
    for (const Payment& payment : Payments) changes[payment.Check] += payment.Amount;
    return std::all_of(changes.keyBegin(), changes.keyEnd(),
                       [&](int check) { return ::MayChangeCleared(check, changes[check], Title); });
}

bool APPaymentEdit::Accept() {
    if (!Validate() || !MayChangeCleared()) return false;
    clsAPInvoice& invoice = entry.Invoice;
    invoice.Payments().clear();
    QList<Spread> discounts; // of the payments, over the lines with an account
    for (const Payment& payment : std::as_const(Payments)) {
        discounts.append(Spread(payment.Discount, payment.Amount));
        if (!payment.Amount && payment.Parts.count(Money()) == payment.Parts.size()) continue;
        clsAPPayment& added = invoice.Payments.Add();
        added.Check = payment.Check;
        added.CheckDate = payment.Date;
        added.Amount = payment.Amount;
        added.Discount = payment.Discount;
    }
    qsizetype at = 0;
    for (clsAPLine& line : invoice.Lines()) {
        line.Payments().clear();
        Money paid;
        for (qsizetype i = 0; i < Payments.size(); ++i) {
            const Payment& payment = Payments[i];
            const Money part = payment.Parts[at];
            if (!part) continue;
            clsAPJCPayment& added = line.Payments.Add();
            added.Line = line.Line();
            added.Check = payment.Check;
            added.Amount = part;
            added.Discount =
                line.Account() ? discounts[i].Next(part) : ShareOf(payment.Discount, part, payment.Amount);
            added.DiscountLost = payment.Lost.value(at);
            paid += part;
        }
        line.PaymentAmount = paid;
        ++at;
    }
    if (IsChanged()) entry.FollowDiscount();
    return true;
}
