#include "ap/APLibrary.h"

#include "ap/clsAPCheck.h"
#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "gl/clsGLAccount.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"

APSettings& PayablesSettings() {
    return Remembered<APSettings>();
}

void APAccounts::Settle(clsControlInfo& fresh) {
    for (const auto& [account, stored] : std::initializer_list<std::pair<int&, Field<int>&>>{
             {CashAccount, fresh.APCashAccount},
             {PayablesAccount, fresh.APAccount},
             {DiscountsAccount, fresh.APDiscountsEarnedAccount},
             {WorkersCompAccount, fresh.APWCAccount},
             {LiabilityAccount, fresh.APGLIAccount}}) {
        if (!account)
            account = stored();
        else if (&account != &CashAccount || !stored())
            stored = account;
    }
}

void APAccounts::RequireForChecks() const {
    for (const auto& [account, field] : {std::pair{CashAccount, "Cash"},
                                         {PayablesAccount, "Accounts payable"},
                                         {DiscountsAccount, "Discounts earned"}})
        if (!account)
            Abandon(PostingProblem(account, field) + QStringLiteral("\nNothing was posted."),
                    QStringLiteral("Accounts Payable"), ExclamationIcon);
}

bool InvoiceInDateWindow(const QDate& payDate, const QDate& discountExpires) {
    const auto isWithin = [](const QDate& date, const QDate& limit) {
        return !limit.isValid() || !date.isValid() || date <= limit;
    };
    const APSettings& settings = PayablesSettings();
    return isWithin(payDate, settings.QuickCheckDueLimit) &&
           isWithin(discountExpires, settings.QuickCheckDiscountLimit);
}

// Of payroll, and only when both take their numbers from one sequence.
static OtherChecks*& SharedNumbers() {
    static OtherChecks* checks = nullptr;
    return checks;
}

OtherChecks::OtherChecks(std::function<bool(int, bool)> exists, std::function<int(int)> last)
    : Exists(std::move(exists)), Last(std::move(last)) {
    SharedNumbers() = this;
}

static const OtherChecks* ChecksOfPayroll() {
    return ControlInfo().SeparatePRCheckNumbers() ? nullptr : SharedNumbers();
}

bool CheckNumberInUse(int number, bool reuseVoided) {
    const OtherChecks* payroll = ChecksOfPayroll();
    return clsAPCheck().CheckExists(number, reuseVoided) || (payroll && payroll->Exists(number, reuseVoided));
}

int FreeCheckNumber(int from, bool reuseVoided) {
    while (CheckNumberInUse(from, reuseVoided)) ++from;
    return from;
}

// Numbers far above the next one are another series, such as that of online payments. While it is 1, as in new books,
// none was begun.
static int LastOfSeries(int next) {
    constexpr int most = std::numeric_limits<int>::max(), length = 10000;
    return next > 1 && next < most - length ? next + length : most;
}

static int HighestNumber(const char* condition, const Values& bound) {
    const Value found = CompanyDatabase().QueryValue(
        QStringLiteral(R"(SELECT max("Check") FROM "AP Checks" WHERE %1)").arg(QLatin1String(condition)),
        bound);
    return int(std::max<qint64>(found.ToInt(), 0));
}

int HighestCheckNumber(int cashAccount) {
    const clsControlInfo& company = ControlInfo();
    const int next = company.NextCheckNumber(), most = LastOfSeries(next), usual = company.APCashAccount();
    if (cashAccount && cashAccount != usual)
        if (const int own = HighestNumber(R"("Cash account" = ?)", {cashAccount})) return own;
    const int last =
        HighestNumber(R"("Check" <= ? AND ("Check" < ? OR "Cash account" IN (0, ?)))", {most, next, usual});
    const OtherChecks* payroll = ChecksOfPayroll();
    return payroll ? std::max(last, payroll->Last(most)) : last;
}

int AvailableCheckNumber(int cashAccount) {
    const clsControlInfo& company = ControlInfo();
    const bool isUsual = !cashAccount || cashAccount == company.APCashAccount();
    const int next = HighestCheckNumber(cashAccount) + 1;
    return FreeCheckNumber(isUsual ? std::max(next, company.NextCheckNumber()) : next, false);
}

void MoveByHand(Field<int>& next, int number, int free) {
    if (next() <= 1 || (number >= next() && number <= LastOfSeries(next()))) next = free;
}

void MoveNextCheckByHand(int number) {
    clsControlInfo().Update([number](clsControlInfo& fresh) {
        MoveByHand(fresh.NextCheckNumber, number, FreeCheckNumber(number + 1, false));
    });
}

void MoveNextCheckByCorrection(int former, const clsAPCheck& check) {
    clsControlInfo().Update([&](clsControlInfo& fresh) {
        Field<int>& next = fresh.NextCheckNumber;
        const int number = check.Check(), usual = fresh.APCashAccount();
        const bool isOfUsual = !check.CashAccount() || check.CashAccount() == usual;
        if (former >= next() && !isOfUsual) return; // of another bank's series
        MoveByHand(next, number, FreeCheckNumber(number + 1, false));
        if (next() != former + 1) return;
        const OtherChecks* payroll = ChecksOfPayroll();
        const int last =
            std::max({HighestNumber(R"("Check" < ? AND "Cash account" IN (0, ?))", {former, usual}),
                      payroll ? payroll->Last(former - 1) : 0, number < former ? number : 0});
        next = FreeCheckNumber(last + 1, false);
    });
}

void MoveByRun(Field<int>& next, int first, int free, bool isOtherAccount) {
    if (!isOtherAccount || first == next()) next = free;
}

void ClaimCheck(const clsAPPayment& payment) {
    if (clsAPCheck().CheckExists(payment.Check(), true)) return;
    MoveNextCheckByHand(payment.Check());
    clsControlInfo information;
    information.Read();
    clsAPCheck check;
    // Its payments were taken off it, but the bank has paid it all the same.
    const bool isCleared = check.Read("=", payment.Check()) && check.Cleared();
    const int paidFrom = isCleared ? check.CashAccount() : 0;
    check.AddNew();
    check.Cleared = isCleared;
    check.CashAccount = paidFrom;
    check.Check = payment.Check();
    check.Vendor = payment.Vendor();
    check.CheckDate = payment.CheckDate();
    check.Printed = !information.APPrintHandWrittenChecks();
    if (check.HasWholeKey()) check.Save();
}

Money PaidBesides(const clsAPInvoice& invoice, int number) {
    Money paid;
    clsAPCheck check;
    check.Check = number;
    clsAPInvoice change; // takes the place of the processed invoice
    for (const clsAPPayment& payment : check.Payments())
        if (payment.Invoice() != invoice.Invoice() &&
            (payment.Processed() == clsAPInvoice::Pending ||
             !change.Read("=", payment.Vendor(), payment.Invoice(), clsAPInvoice::Pending)))
            paid += payment.Amount();
    return paid;
}

bool MayChangeCleared(int number, Money change, const QString& title) {
    clsAPCheck check;
    return !change || !check.Read("=", number) || !check.Cleared() || !check.Amount() ||
           AppMsgBox(QStringLiteral("The bank has cleared check %1 for %2.\nChange what it pays anyway?")
                         .arg(QString::number(number), check.Amount().ToText()),
                     YesNo | QuestionIcon, title) == AnswerYes;
}

void FreeChecks(clsAPInvoice& pending) {
    for (const clsAPPayment& payment : pending.Payments()) {
        clsAPCheck check;
        clsAPPayment other;
        int payments = 0;
        for ([[maybe_unused]] const clsAPPayment& each : Each(other, "By check", payment.Check())) ++payments;
        if (payments > 1 || !check.Read("=", payment.Check()) || check.Amount()) continue;
        check.Vendor = "";
        check.Save();
    }
}

QList<Values> StoredInvoice(const QString& vendor, const QString& invoice) {
    QList<Values> rows;
    for (const char* table : {"AP Invoices", "AP Payments", "AP Lines", "AP JC Payments"})
        for (const Values& row :
             CompanyDatabase().Query(QStringLiteral(R"(SELECT * FROM "%1" WHERE Vendor = ? AND Invoice = ?)")
                                         .arg(QLatin1String(table)),
                                     {vendor, invoice}))
            rows << row;
    return rows;
}

QString PostingProblem(int account, const char* field) {
    if (account == 0)
        return QStringLiteral("There is no account for \"%1\".  Enter it under System Supervisor, Control "
                              "Information, on the page Payables.")
            .arg(QLatin1String(field));
    if (clsGLAccount().IsGLPostingAccount(account)) return {};
    return QStringLiteral(
               "%1 is not a valid GL posting account.  Please enter another or select one from the "
               "list.")
        .arg(account);
}

void UpdateVendorPurchases(clsAPVendor& vendor, const clsAPCheck& check, Money amount) {
    if (check.CheckDate() > vendor.LastActivity()) vendor.LastActivity = check.CheckDate();
    ChangeVendorPurchases(vendor, check.CheckDate(), amount);
}

void ChangeVendorPurchases(clsAPVendor& vendor, const QDate& date, Money amount) {
    const int purchasingYear = ControlInfo().CurrentPurchasingYear();
    if (!date.isValid() || date.year() >= purchasingYear)
        vendor.PurchasesThisYear.Add(amount);
    else if (date.year() == purchasingYear - 1)
        vendor.PurchasesLastYear.Add(amount);
    if (vendor.HasWholeKey()) vendor.Save(); // else he is no longer on file
}

bool OfferVendorYearEnd(const QDate& checkDate) {
    if (!checkDate.isValid() || checkDate.year() <= ControlInfo().CurrentPurchasingYear()) return false;
    return !std::exchange(PayablesSettings().YearEndOffered, true);
}
