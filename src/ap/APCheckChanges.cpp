#include "ap/APCheckChanges.h"

#include "ap/APLibrary.h"
#include "ap/JobPayments.h"
#include "ap/clsAPCheck.h"
#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "gl/GLBatch.h"
#include "gl/InvoiceMonths.h"
#include "jc/clsJCPayment.h"
#include "shared/Messages.h"
#include "shared/clsControlInfo.h"

namespace {

const QString Title = QStringLiteral("Edit Checks");

// What the check has paid in job cost. Payroll's checks stand there too, and those whose number was begun
// anew.
QList<Bookmark> JobPaymentsOf(const clsAPCheck& check) {
    QList<Bookmark> rows;
    clsJCPayment cost;
    for (const clsJCPayment& payment : Each(cost, "By check", check.Check()))
        if (payment.ReadOnly() && payment.Vendor() == check.Vendor() &&
            clsAPPayment().ReadByCheck("=", check.Check(), payment.Vendor(), payment.Invoice()))
            rows.append(payment.BookMark());
    return rows;
}

void GatherFormerPayments(clsAPCheck& check) {
    for (const clsAPPayment& payment : check.Payments())
        GatherFormerPayments(payment.Vendor(), payment.Invoice(), check.Check());
}

int Renumber(clsAPCheck& check, int number) {
    GatherFormerPayments(check);
    const QList<Bookmark> jobPayments = JobPaymentsOf(check);
    clsJCPayment cost;
    for (Bookmark row : jobPayments) {
        cost.GoTo(row);
        cost.Check = number;
        cost.ToPrint = true;
        cost.SaveMoved(row);
    }
    clsAPPayment paid;
    for (clsAPPayment& payment : Each(paid, "By check", check.Check())) {
        CompanyDatabase().Execute(
            QStringLiteral(R"(UPDATE "AP JC Payments" SET "Check" = ? )"
                           R"(WHERE Vendor = ? AND Invoice = ? AND Type = ? AND "Check" = ?)"),
            {number, payment.Vendor(), payment.Invoice(), payment.Processed(), check.Check()});
        payment.Check = number;
        payment.SaveMoved();
    }
    check.Check = number;
    return int(jobPayments.size());
}

// Makes an invoice and its lines unpaid again by what the check paid, with the discount that they had.
void TakeBack(const clsAPPayment& payment) {
    clsAPInvoice invoice;
    if (!invoice.Read("=", payment.Vendor(), payment.Invoice(), clsAPInvoice::Processed)) return;
    const auto isVoided = [&](const auto& each) { return each.Check() == payment.Check(); };
    std::erase_if(invoice.Payments(), isVoided);
    Money regained;
    const auto regain = [&regained](clsAPLine& line, Money discount) {
        line.DiscountLost = line.DiscountLost() - discount;
        line.DiscountAmount = line.DiscountAmount() + discount;
        if (line.Account()) regained += discount;
    };
    bool isAnyLate = false; // of the other checks
    for (clsAPLine& line : invoice.Lines()) {
        for (const clsAPJCPayment& part : line.Payments()) {
            isAnyLate = isAnyLate || (!isVoided(part) && part.DiscountLost());
            if (!isVoided(part)) continue;
            line.PaymentAmount = line.PaymentAmount() - part.Amount();
            regain(line, part.DiscountLost());
        }
        std::erase_if(line.Payments(), isVoided);
    }
    if (!isAnyLate) // what it left open had lost its discount too
        for (clsAPLine& line : invoice.Lines()) regain(line, line.DiscountLost());
    if (regained) invoice.ChangeDiscount(regained.Rounded());
    // The others may have settled it, when this one only set a cent or so right.
    invoice.Paid = !invoice.Payments().empty() && invoice.IsPaidOff();
    invoice.SaveWhole();
}

// Frees the check, which keeps its number and date. Adds up what it had paid.
void Void(clsAPCheck& check, const QDate& date, Money& cash, Money& discounts) {
    GatherFormerPayments(check);
    clsJCPayment cost;
    for (Bookmark row : JobPaymentsOf(check))
        if (cost.GoTo(row)) cost.Delete();
    for (clsAPPayment& payment : check.Payments()) {
        cash += payment.Amount();
        discounts += payment.Discount();
        NoteInvoicePosting("AP", payment.Vendor(), payment.Invoice(), date, {},
                           -payment.Amount() - payment.Discount());
        TakeBack(payment);
        payment.Delete();
    }
    clsAPVendor vendor;
    if (vendor.Read("=", check.Vendor())) ChangeVendorPurchases(vendor, check.CheckDate(), -check.Amount());
    check.Vendor = "";
    check.Amount = Money();
    check.Save();
}

} // namespace

bool MayVoidCheck(int number) {
    clsAPCheck check;
    if (!check.Read("=", number)) return true;
    if (check.Cleared()) {
        AppMsgBox(
            QStringLiteral("You can't void check %1.\nThe bank has cleared it.  If that was marked by "
                           "mistake, select 'Previous' in the bank reconciliation and unclear it first.")
                .arg(number),
            InformationIcon, Title);
        return false;
    }
    if (!check.Vendor().isEmpty() && !clsAPVendor().Read("=", check.Vendor())) {
        AppMsgBox(QStringLiteral("You can't void check %1.\nVendor %2 is no longer on file.  Please add the "
                                 "vendor again first.")
                      .arg(number)
                      .arg(check.Vendor().trimmed()),
                  InformationIcon, Title);
        return false;
    }
    const std::list<clsAPPayment> payments = check.Payments();
    if (std::none_of(payments.begin(), payments.end(), [](const clsAPPayment& payment) {
            return payment.Processed() == clsAPInvoice::Pending;
        }))
        return true;
    AppMsgBox(QStringLiteral("You can't void check %1.\nThere are transactions pending against one or more "
                             "invoices on the check.")
                  .arg(number),
              InformationIcon, Title);
    return false;
}

bool APCheckChanges::Process() {
    const APAccounts chosen = *this;
    const auto work = [&] {
        static_cast<APAccounts&>(*this) = chosen;
        JobPayments = Postings = 0;
        IsOutdated = false;
        CorrectAll();
        if (!Voids.isEmpty()) VoidAll();
    };
    if (Voids.isEmpty()) return RunInTransaction(CompanyDatabase(), Title, work);
    return RunWithControlInfo(
        QStringLiteral("Could not access Control Information to save GL account numbers.\n%1"), Title, work);
}

void APCheckChanges::Find(clsAPCheck& check, const Check& listed) {
    if (check.Read("=", listed.Number) && check.Vendor() == listed.Vendor &&
        check.CheckDate() == listed.Date && check.Amount() == listed.Amount)
        return;
    AppMsgBox(QStringLiteral("Check %1 was changed after you opened this list.\nNothing was saved.  Please "
                             "look at the checks again.")
                  .arg(listed.Number),
              InformationIcon, Title);
    IsOutdated = true;
    throw Abandoned{};
}

// First those whose number is free, since that frees their own: after a spoiled form all checks move up by one.
void APCheckChanges::CorrectAll() {
    const auto isFree = [](const Correction& each) {
        return each.Number == each.Old.Number || !CheckNumberInUse(each.Number, false);
    };
    for (QList<Correction> left = Corrections; !left.isEmpty();) {
        qsizetype next = left.size() - 1;
        while (next > 0 && !isFree(left[next])) --next;
        Correct(left.takeAt(next));
    }
}

void APCheckChanges::Correct(const Correction& correction) {
    clsAPCheck check;
    Find(check, correction.Old);
    if (correction.Number != check.Check()) {
        if (CheckNumberInUse(correction.Number, false))
            AppMsgBox(
                QStringLiteral("You tried to change check number %1 to %2, but %2 already exists.  That "
                               "change will not be made.")
                    .arg(check.Check())
                    .arg(correction.Number),
                InformationIcon, Title);
        else
            JobPayments += Renumber(check, correction.Number);
    }
    clsAPVendor vendor;
    if (correction.Date != check.CheckDate() && vendor.Read("=", check.Vendor())) {
        ChangeVendorPurchases(vendor, check.CheckDate(), -check.Amount());
        ChangeVendorPurchases(vendor, correction.Date, check.Amount());
    }
    clsAPPayment paid;
    for (clsAPPayment& payment : Each(paid, "By check", check.Check())) {
        payment.CheckDate = correction.Date;
        payment.SaveMoved();
    }
    check.CheckDate = correction.Date;
    if (correction.Printed) check.Printed = *correction.Printed;
    check.SaveMoved();
    if (check.Check() != correction.Old.Number) MoveNextCheckByCorrection(correction.Old.Number, check);
}

int APCheckChanges::CashOfVoids() const {
    int common = 0;
    clsAPCheck check;
    for (const Check& listed : Voids) {
        const int account = check.Read("=", listed.Number) && check.CashAccount()
                                ? check.CashAccount()
                                : ControlInfo().APCashAccount();
        if (common && account != common) return 0;
        common = account;
    }
    return common;
}

void APCheckChanges::VoidAll() {
    std::map<int, Money> cash; // by account
    Money discounts;
    for (const Check& listed : std::as_const(Voids)) {
        clsAPCheck check;
        Find(check, listed);
        const bool isJustPrinted = check.Printed() && !listed.Printed;
        if (isJustPrinted)
            AppMsgBox(
                QStringLiteral("Check %1 was printed after you opened this list.\nNothing was voided.  Make "
                               "sure that nobody sends the check, then void it again.")
                    .arg(listed.Number),
                ExclamationIcon, Title);
        if (isJustPrinted || !MayVoidCheck(listed.Number)) {
            IsOutdated = true;
            throw Abandoned{};
        }
        const int account = CashAccount ? CashAccount : check.CashAccount();
        Void(check, PostingDate, cash[account], discounts);
    }
    ControlInfo().Update([&](clsControlInfo& fresh) {
        fresh.MoveSysDate(PostingDate);
        BeginGLBatch(fresh, "AP", PostingDate);
        for (qsizetype i = 0; i < Voids.size(); ++i)
            fresh.BeginBatch("AP", PostingDate); // one for each check
        Settle(fresh);
    });
    RequireForChecks();
    GLBatch ledger("AP", PostingDate, ControlInfo().BatchReference("AP"));
    const QString description = QStringLiteral("AP Void Checks");
    Money all = discounts;
    for (const auto& [account, amount] : cash) {
        ledger.Gather(account ? account : CashAccount, 'D', amount, description);
        all += amount;
    }
    ledger.Post(DiscountsAccount, 'D', discounts, description);
    ledger.Post(PayablesAccount, 'C', all, description);
    Postings = ledger.Count();
}
