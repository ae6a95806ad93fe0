#include "ap/APPosting.h"

#include "ap/APLibrary.h"
#include "ap/JobPayments.h"
#include "ap/clsAPCheck.h"
#include "gl/InvoiceMonths.h"
#include "gl/clsGLAccount.h"
#include "po/clsPOPending.h"
#include "shared/Messages.h"
#include "shared/clsControlInfo.h"

namespace {

const QString Title = QStringLiteral("Accounts Payable Process Invoices and Credit Memos");

QString NameOf(const clsAPInvoice& invoice) {
    return QStringLiteral("Invoice %1 for Vendor %2").arg(invoice.Invoice().trimmed(), invoice.Vendor());
}

bool TakesPostings(int account) {
    return clsGLAccount().IsGLPostingAccount(account);
}

// What was posted to an account that takes no postings any more is taken back from the one that the line has
// now, or from another line's when it is gone.
void Mend(clsAPInvoice& former, clsAPInvoice& now) {
    for (clsAPLine& line : former.Lines()) {
        if (!line.Account() || TakesPostings(line.Account())) continue;
        int other = 0;
        for (const clsAPLine& each : now.Lines())
            if ((!other || each.Line() == line.Line()) && TakesPostings(each.Account()))
                other = each.Account();
        if (other) line.Account = other;
    }
}

// The withholdings of the vendor's processed credit memos, below zero.
Money GivenBack(const QString& vendor, const char* withheld) {
    return CompanyDatabase()
        .QueryValue(QStringLiteral(R"(SELECT coalesce(sum("%1"), 0) FROM "AP Invoices" WHERE Vendor = ? )"
                                   R"(AND Type = 1 AND "%1" < 0)")
                        .arg(QLatin1String(withheld)),
                    {vendor})
        .ToMoney();
}

// What would leave the books out of balance or take another vendor's check.
QString ProblemOf(clsAPInvoice& invoice, bool isNew) {
    Money posted;
    for (const clsAPLine& line : invoice.Lines()) {
        if (line.Account()) {
            if (!TakesPostings(line.Account()))
                return QStringLiteral("%1 is not a valid GL posting account.").arg(line.Account());
            posted += line.Amount();
        }
        if (isNew && !line.Job().isEmpty() && !line.IsValidLine())
            return QStringLiteral("Line %1 has a job without category or class.").arg(line.Line());
    }
    if (posted != invoice.NetAmount())
        return QStringLiteral("The General Ledger Total (%1) does not equal the Net amount (%2).")
            .arg(posted.ToText(), invoice.NetAmount().ToText());
    clsAPCheck check;
    for (const clsAPPayment& payment : invoice.Payments())
        if (check.Read("=", payment.Check()) && !check.Vendor().isEmpty() &&
            check.Vendor() != payment.Vendor())
            return QStringLiteral("Check %1 was written to Vendor %2.")
                .arg(payment.Check())
                .arg(check.Vendor());
    return {};
}

} // namespace

APPosting::APPosting(const QDate& date, bool isYearKnown)
    : CashAccount(ControlInfo().APCashAccount()),
      Ledger("AP", date, ControlInfo().BatchReference("AP"), isYearKnown), Date(date) {}

bool APPosting::Apply(clsAPInvoice* processed, clsAPInvoice* pending) {
    const clsAPInvoice& either = processed ? *processed : *pending;
    if (const QString problem = Problem(processed, pending); !problem.isEmpty()) {
        AppMsgBox(QStringLiteral("%1 was not processed.\n%2").arg(NameOf(either), problem), ExclamationIcon,
                  Title);
        return false;
    }
    if (!Vendor.Read("=", either.Vendor())) Vendor.AddNew();
    JCPostingTotal += ChangeJobCosts(
        processed, pending,
        pending && pending->InvType() == clsAPInvoice::Processed ? pending->Description() : Vendor.Name(),
        Date, Title, true);
    UpdateOrders(processed, pending);
    const Withheld before = processed ? WithheldBy(*processed) : Withheld{},
                   now = pending ? WithheldBy(*pending) : Withheld{};
    if (processed) {
        PostTotals(*processed, Reversing);
        PostLines(*processed, Reversing);
        PostChecks(*processed, Reversing);
        processed->Delete();
    }
    if (pending) {
        if (!processed) NoteNewInvoice("AP", pending->Vendor(), pending->Invoice(), Date);
        PostTotals(*pending, Posting);
        PostLines(*pending, Posting);
        PostChecks(*pending, Posting);
        if (pending->InvType() == clsAPInvoice::Pending) BecomeProcessed(*pending);
    }
    ChangeWithheld(before, now, processed);
    return true;
}

QString APPosting::Problem(clsAPInvoice* processed, clsAPInvoice* pending) {
    QString problem;
    if (processed) {
        Mend(*processed, pending ? *pending : *processed);
        problem = ProblemOf(*processed, false);
    }
    return problem.isEmpty() && pending ? ProblemOf(*pending, true) : problem;
}

void APPosting::PostTotals(clsAPInvoice& invoice, Direction direction) {
    const auto signedAmount = [&](Money amount) { return direction == Posting ? amount : -amount; };
    const Money paid = invoice.AmountPaid(), discount = invoice.DiscountTaken();
    const Money payable = invoice.AdjustedNet() + invoice.DiscountAmount();
    NetPayables += signedAmount(payable - paid - discount);
    NoteInvoicePosting("AP", invoice.Vendor(), invoice.Invoice(), Date, signedAmount(payable),
                       signedAmount(paid + discount));
    NetCash -= signedAmount(paid);
    NetDiscount += signedAmount(discount);
    NetWC += signedAmount(invoice.WorkersComp());
    NetGLI += signedAmount(invoice.GeneralLiability());
}

APPosting::Withheld APPosting::WithheldBy(const clsAPInvoice& invoice) const {
    const double rate = Vendor.WCWithholdingRate();
    return {invoice.WorkersComp(), invoice.GeneralLiability(),
            rate != 0 ? invoice.WorkersComp().Times(100 / rate) : Money()};
}

// A corrected or deleted invoice may have been withheld from last year. So it lets a total fall below 0 only by what
// the credit memos have given back, which are deleted later, perhaps.
void APPosting::ChangeWithheld(const Withheld& before, const Withheld& now, bool wasProcessed) {
    const auto add = [&](Field<Money>& total, Money amount, const char* withheld, double factor = 1) {
        if (wasProcessed && amount < Money())
            amount = std::max(
                amount, std::min(GivenBack(Vendor.Vendor(), withheld).Times(factor) - total(), Money()));
        total.Add(amount);
    };
    add(Vendor.WCWithheldThisYear, now.WC - before.WC, "Workers Comp");
    add(Vendor.GLIWithheldThisYear, now.GLI - before.GLI, "General Liability");
    if (const double rate = Vendor.WCWithholdingRate(); rate != 0)
        add(Vendor.YTDLaborEligibleForWC, now.Labor - before.Labor, "Workers Comp", 100 / rate);
    if (Vendor.HasWholeKey()) Vendor.Save(); // else he is no longer on file
}

void APPosting::PostLines(clsAPInvoice& invoice, Direction direction) {
    const QString description = InvoicePostingText(invoice.Vendor(), invoice.Invoice());
    for (const clsAPLine& line : invoice.Lines()) {
        Ledger.Gather(line.Account(), direction == Posting ? 'D' : 'C', line.Amount(), description);
        if (line.Account()) NetOther += direction == Posting ? line.Amount() : -line.Amount();
    }
}

void APPosting::PostChecks(clsAPInvoice& invoice, Direction direction) {
    for (const clsAPPayment& payment : invoice.Payments()) {
        clsAPCheck check;
        if (direction == Posting) ClaimCheck(payment);
        const bool isOnFile = check.Read("=", payment.Check());
        const Money amount = direction == Posting ? payment.Amount() : -payment.Amount();
        const auto [cash, isFirst] = checks.try_emplace({payment.Check(), payment.Vendor()});
        if (isFirst && isOnFile)
            cash->second.Account = check.CashAccount() || check.Amount() ? check.CashAccount() : CashAccount;
        cash->second.Paid += amount;
        if (!isOnFile) continue;
        check.CashAccount = cash->second.Account;
        check.Amount.Add(amount);
        check.Save();
        UpdateVendorPurchases(Vendor, check, amount);
        LatestCheck = std::max(LatestCheck, check.CheckDate());
        if (direction == Posting || check.Payments().size() > 1) continue;
        check.Vendor = "";
        check.Amount = Money();
        check.Save();
    }
}

void APPosting::UpdateOrders(clsAPInvoice* processed, clsAPInvoice* pending) {
    QSet<QString> numbers;
    for (const clsAPInvoice* invoice : {processed, pending})
        if (invoice && !invoice->PO().isEmpty()) numbers.insert(invoice->PO());
    clsPOPending order;
    for (const QString& number : std::as_const(numbers))
        if (order.Read("=", number)) order.UpdateInvoicedTotals(processed, pending);
}

void APPosting::BecomeProcessed(clsAPInvoice& invoice) {
    for (clsAPLine& line : invoice.Lines()) {
        line.PaymentAmount = line.AmountPaid();
        line.Save();
    }
    invoice.InvType = clsAPInvoice::Processed;
    invoice.DateProcessed = Date;
    invoice.SaveMoved();
    invoice.Payments.Forget(); // those of one that a repair has lost, and that is entered again, join it now
    if (invoice.Paid() || invoice.Payments().empty() || !invoice.IsPaidOff()) return;
    invoice.Paid = true;
    invoice.SaveMoved();
}

std::map<int, Money> APPosting::CashByAccount() {
    std::map<int, Money> accounts;
    clsAPCheck check;
    for (const auto& [key, cash] : checks) {
        const bool isReturned = !check.Read("=", key.first) || check.Vendor() != key.second;
        const int account = isReturned && CashForReturns ? CashForReturns : cash.Account;
        accounts[TakesPostings(account) ? account : CashAccount] -= cash.Paid;
    }
    return accounts;
}

void APPosting::Finish() {
    const clsControlInfo& information = ControlInfo();
    struct Total {
        int Account;
        char Side;
        Money Amount;
    };
    std::vector<Total> totals;
    for (const auto& [account, amount] : CashByAccount()) {
        totals.push_back({account, 'D', amount});
        if (account != CashAccount) OtherCash += amount;
    }
    totals.insert(totals.end(), {{information.APAccount(), 'C', NetPayables},
                                 {information.APDiscountsEarnedAccount(), 'C', NetDiscount},
                                 {information.APWCAccount(), 'C', NetWC},
                                 {information.APGLIAccount(), 'C', NetGLI}});
    for (const Total& total : totals) {
        if (total.Amount && !total.Account) {
            Abandon(QStringLiteral("Nothing was posted: an account is missing under System Supervisor, "
                                   "Control Information, on the page Payables."),
                    Title, ExclamationIcon);
        }
        Ledger.Gather(total.Account, total.Side, total.Amount,
                      QStringLiteral("AP Process consolidated posting"));
    }
}
