#include "pr/PayrollAccounts.h"

#include "gl/clsGLAccount.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRTimeCardHeader.h"

QList<EmployersTax> EmployersTaxes(const clsPRHistory& run, const clsPRTimeCardHeader& card) {
    return {
        {"Social Security", card.EmployersFICA[ThisCard](), run.PayrollEmployersFICADirectExpenseAccount(),
         run.PayrollEmployersFICAIndirectExpenseAccount()},
        {"Medicare", card.EmployersMedicare[ThisCard](), run.PayrollEmployersMedicareDirectExpenseAccount(),
         run.PayrollEmployersMedicareIndirectExpenseAccount()},
        {"Federal unemployment", card.EmployersFUTA[ThisCard](),
         run.PayrollEmployersFUTDirectExpenseAccount(), run.PayrollEmployersFUTIndirectExpenseAccount()},
        {"State unemployment", card.EmployersSUTA[ThisCard](), run.PayrollEmployersSUTDirectExpenseAccount(),
         run.PayrollEmployersSUTIndirectExpenseAccount()},
        {"State disability", card.EmployersSDI[ThisCard](), run.PayrollEmployersSDIDirectExpenseAccount(),
         run.PayrollEmployersSDIIndirectExpenseAccount()}};
}

static QString EmployersTaxName(const char* tax, const char* column) {
    return QStringLiteral("Employer's taxes, %1, %2").arg(QLatin1String(tax), QLatin1String(column));
}

void PayrollAccounts::Need(int account, Money amount, const QString& purpose, Place place) {
    if (amount.IsZero()) return;
    auto known = takesPostings.find(account);
    if (known == takesPostings.end())
        known = takesPostings.insert(account, account != 0 && clsGLAccount().IsGLPostingAccount(account));
    if (*known) return;
    Add(purpose + (account ? QStringLiteral(": account %1").arg(account) : QStringLiteral(": no account")),
        place);
}

void PayrollAccounts::Add(const QString& text, Place place) {
    places.insert(place);
    if (!missing.contains(text)) missing << text;
}

QString PayrollAccounts::Hint() const {
    QStringList hints;
    if (places.contains(Posting))
        hints << QStringLiteral(
            "Please enter them with \"Other Posting Accounts\", or in Control Information "
            "and open this window again.");
    for (const auto& [place, kind, item] : {std::tuple(State, "state taxes", "State Tax"),
                                            {Item, "pay items", "Deductions, Pays, Contributions"}})
        if (places.contains(place))
            hints << (places.size() == 1 ? QStringLiteral("Please")
                                         : QStringLiteral("For %1,").arg(QLatin1String(kind))) +
                         QStringLiteral(" enter them in the menu Payroll under \"%1\".")
                             .arg(QLatin1String(item));
    return QStringLiteral("\n\n") + hints.join(QStringLiteral("  "));
}

void PayrollAccounts::Check(const clsPREmployee& employee, clsPRTimeCardHeader& card) {
    const QString name = employee.FullName();
    const auto current = [](const FieldArray<Money>& field) { return field[ThisCard](); };
    Need(run.PayrollCashAccount(), card.NetPay(), QStringLiteral("Cash"));
    Need(run.PayrollFedWHAccount(), current(card.FederalWithholding),
         QStringLiteral("Withheld, Federal tax"));
    Need(run.PayrollFICAWHAccount(), current(card.FICAWithholding),
         QStringLiteral("Withheld, Social Security"));
    Need(run.PayrollMedicareWHAccount(), current(card.MedicareWithholding),
         QStringLiteral("Withheld, Medicare"));
    Need(run.Payroll401KWHAccount(), current(card.x401k), QStringLiteral("Withheld, 401(k)"));
    Need(run.PayrollEmployersFICALiabilityAccount(), current(card.EmployersFICA),
         EmployersTaxName("Social Security", "Owed"));
    Need(run.PayrollEmployersMedicareLiabilityAccount(), current(card.EmployersMedicare),
         EmployersTaxName("Medicare", "Owed"));
    Need(run.PayrollEmployersFUTLiabilityAccount(), current(card.EmployersFUTA),
         EmployersTaxName("Federal unemployment", "Owed"));
    const QString state = card.State();
    Need(card.StateWithholdingAccount(), current(card.StateWithholding),
         QStringLiteral("Income tax of %1").arg(state),
         card.StateWithholdingAccount() != run.PayrollStateWHAccount() ? State : Posting);
    for (const Money tax : {current(card.SUTWithholding), current(card.EmployersSUTA)})
        Need(card.StateSUTAccount(), tax, QStringLiteral("Unemployment tax of %1").arg(state), State);
    for (const Money tax : {current(card.SDIWithholding), current(card.EmployersSDI)})
        Need(card.StateSDIAccount(), tax, QStringLiteral("Disability insurance of %1").arg(state), State);

    // Wages, and where the employer's taxes on them go
    Money undistributed = card.TotalPay() - card.OtherPay();
    bool onJobs = false, offJobs = false;
    const auto bearsTaxes = [&](const QString& job) { (job.trimmed().isEmpty() ? offJobs : onJobs) = true; };
    for (const clsPRTimeCardDetail& line : card.Detail()) {
        if (line.TotalPay().IsZero()) continue;
        undistributed -= line.TotalPay();
        bearsTaxes(line.Job());
        Need(line.Account(), line.TotalPay(), QStringLiteral("Time card of %1").arg(name));
    }
    if (!undistributed.IsZero()) bearsTaxes(QString());
    Need(run.PayrollUndistributedPayExpenseAccount(), undistributed, QStringLiteral("Salaries"));

    clsPRDeductionDetail details(card.DataFile());
    clsPRDeduction item(card.DataFile());
    for (clsPRDeductionDetail& detail : Each(details, "PrimaryKey", card.Employee(), card.Process())) {
        if (!item.ReadTaken(detail)) continue;
        if (item.IsPostedWithTax()) continue;
        for (const clsPRDeductionPosting& posting : detail.Postings()) {
            if (item.Func() != u"MD") Need(posting.DebitAccount(), posting.Amount(), item.NameOrCode(), Item);
            if (item.Func() != u"MP")
                Need(posting.CreditAccount(), posting.Amount(), item.NameOrCode(), Item);
            if (item.ChangesWages()) bearsTaxes(posting.Job());
        }
    }

    const auto needExpense = [&](int ofEmployee, int ofRun, Money tax, const QString& purpose) {
        if (ofEmployee)
            Need(ofEmployee, tax, QStringLiteral("%1 of %2").arg(purpose, name));
        else
            Need(ofRun, tax, purpose);
    };
    const clsPRTimeCardHeader& kept = card; // a void takes back what was posted
    const int ofOthers = (card.Posted() ? kept.UndistributedGL : employee.UndistributedGL)();
    const int ofJobs = (card.Posted() ? kept.DistributedGL : employee.DistributedGL)();
    Money overhead; // on jobs
    for (const EmployersTax& tax : EmployersTaxes(run, card)) {
        if (offJobs)
            needExpense(ofOthers, tax.Indirect, tax.Amount, EmployersTaxName(tax.Name, "Expense, other pay"));
        if (onJobs && !run.PayrollPostOverheadToJC())
            needExpense(ofJobs, tax.Direct, tax.Amount, EmployersTaxName(tax.Name, "Expense, job pay"));
        if (onJobs && run.PayrollPostOverheadToJC()) overhead += tax.Amount;
    }
    if (!overhead || !run.PayrollUseJCOverheadCategory() || card.Posted()) return;
    if (run.PayrollOverheadPostingCategory().trimmed().isEmpty())
        Add(QStringLiteral("Employer's taxes on job pay: no category"));
    if (run.PayrollOverheadPostingClass().trimmed().isEmpty())
        Add(QStringLiteral("Employer's taxes on job pay: no class"));
}
