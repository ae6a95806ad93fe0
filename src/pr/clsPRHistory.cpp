/*
 * Numbers, fills and finds payroll runs, and picks the employees whom a run pays. ReadUnprocessed
 * takes up the last run or has Begin start a new one from the company's settings and the proposed
 * dates; the number comes only when Store writes the row. Settings pass through EachSetting in
 * both directions: TakeSettings copies them to the run, SaveSettings copies them back, and
 * SaveInControlInformation fills only gaps of the company. What is taken from the company is read
 * anew first, because ControlInfo is shared.
 */
#include "pr/clsPRHistory.h"

#include "pr/PayPeriods.h"
#include "pr/clsPRTimeCardHeader.h"
#include "shared/clsControlInfo.h"
#include "shared/values/RangeList.h"

namespace {

// The settings that a run takes from the company and hands back, each with its counterpart there. A cash account is
// chosen for each run.
template <class Run, class Company, class Use> void EachSetting(Run& run, Company& company, const Use& use) {
    // One list serves both directions, so a setting added here is taken and handed back alike. The
    // pairs are of int, QString and bool, which is why the callback has to be generic.
    use(run.PayrollFedWHAccount, company.PayrollFedWHAccount);
    use(run.PayrollFICAWHAccount, company.PayrollFICAWHAccount);
    use(run.PayrollMedicareWHAccount, company.PayrollMedicareWHAccount);
    use(run.Payroll401KWHAccount, company.Payroll401KWHAccount);
    use(run.PayrollStateWHAccount, company.PayrollStateWHAccount);
    use(run.PayrollUndistributedPayExpenseAccount, company.PayrollUndistributedPayExpenseAccount);
    use(run.PayrollVacationPayExpenseAccount, company.PayrollVacationPayExpenseAccount);
    use(run.PayrollSickPayExpenseAccount, company.PayrollSickPayExpenseAccount);
    use(run.PayrollPersonalPayExpenseAccount, company.PayrollPersonalPayExpenseAccount);
    use(run.PayrollEmployersFUTLiabilityAccount, company.PayrollEmployersFUTLiabilityAccount);
    use(run.PayrollEmployersFICALiabilityAccount, company.PayrollEmployersFICALiabilityAccount);
    use(run.PayrollEmployersMedicareLiabilityAccount, company.PayrollEmployersMedicareLiabilityAccount);
    use(run.PayrollEmployersFUTDirectExpenseAccount, company.PayrollEmployersFUTDirectExpenseAccount);
    use(run.PayrollEmployersFICADirectExpenseAccount, company.PayrollEmployersFICADirectExpenseAccount);
    use(run.PayrollEmployersMedicareDirectExpenseAccount,
        company.PayrollEmployersMedicareDirectExpenseAccount);
    use(run.PayrollEmployersSUTDirectExpenseAccount, company.PayrollEmployersSUTDirectExpenseAccount);
    use(run.PayrollEmployersSDIDirectExpenseAccount, company.PayrollEmployersSDIDirectExpenseAccount);
    use(run.PayrollEmployersFUTIndirectExpenseAccount, company.PayrollEmployersFUTIndirectExpenseAccount);
    use(run.PayrollEmployersFICAIndirectExpenseAccount, company.PayrollEmployersFICAIndirectExpenseAccount);
    use(run.PayrollEmployersMedicareIndirectExpenseAccount,
        company.PayrollEmployersMedicareIndirectExpenseAccount);
    use(run.PayrollEmployersSUTIndirectExpenseAccount, company.PayrollEmployersSUTIndirectExpenseAccount);
    use(run.PayrollEmployersSDIIndirectExpenseAccount, company.PayrollEmployersSDIIndirectExpenseAccount);
    use(run.PayrollOverheadPostingCategory, company.PayrollOverheadPostingCategory);
    use(run.PayrollOverheadPostingClass, company.PayrollOverheadPostingClass);
    use(run.PayrollPostOverheadToJC, company.PayrollPostOverheadToJC);
    use(run.PayrollUseJCOverheadCategory, company.PayrollUseJCOverheadCategory);
}

} // namespace

int clsPRHistory::NextProcess() {
    if (!Init()) return 0;
    // Cards count too, as they can bear a number that no stored run has. Each ifnull is needed
    // because max of two values is NULL when one of them is, as with an empty table.
    const Value highest = DataFile().QueryValue(
        QStringLiteral(
            "SELECT max(ifnull((SELECT max(Process) FROM %1), 0), ifnull((SELECT max(Process) FROM "
            "%2), 0))")
            .arg(TableName(), TableName("PR Time card header")));
    // Never returns Waiting or less, since that number marks cards that no run has processed. With
    // run 41 and card 42 as the highest, both above Waiting, the next is 43.
    return std::max(int(highest.ToInt()), clsPRTimeCardHeader::Waiting) + 1;
}

int clsPRHistory::FindProcess(const QDate& date) {
    if (!Init()) return 0;
    // With runs 7, 8 and 9 posted in March, April and April, the first of April gives 8. The first
    // of May finds none, min gives NULL, and the result is the number that the next run will get.
    const Value found = DataFile().QueryValue(
        QStringLiteral(R"(SELECT min(Process) FROM %1 WHERE "Post date" >= ?)").arg(TableName()), {date});
    return found.IsNull() ? NextProcess() : int(found.ToInt());
}

void clsPRHistory::Store(Bookmark at) {
    Transaction transaction(DataFile());
    // Looked up in the transaction that writes the row; a number taken earlier could be in use by
    // now. RenewNumber sets 0 to get here again.
    if (Process() == 0) Process = NextProcess();
    Write(at);
    transaction.Commit();
}

QStringList clsPRHistory::Employees(bool onlyProcessed, bool force) {
    QStringList codes;
    if (!Init()) return codes;
    SqlCondition paid = RangeListToSQL(QStringLiteral("e.Employee"), EmployeeParse(), 6);
    // With force only the range counts, so inactive employees and hourly ones without lines are in
    // the list as well.
    if (!force) {
        // The one that waits, else the last one unless it is paid.
        const QString card =
            onlyProcessed ? QStringLiteral("?")
                          : QStringLiteral(R"(ifnull((SELECT Process FROM %1 )"
                                           R"(WHERE Employee = e.Employee AND Process = ?), )"
                                           R"((SELECT iif("Check" = 0, Process, NULL) FROM %1 )"
                                           R"(WHERE Employee = e.Employee ORDER BY Process DESC LIMIT 1)))")
                                .arg(TableName("PR Time card header"));
        // Both forms of the card's process hold exactly one "?", so the bound values fit either:
        // the two flags, then the process. When the last card is paid, the process is NULL and
        // equals that of no line, which keeps an hourly employee from being paid for it again.
        // Types other than "S" and "H" drop out here.
        paid &=
            {QStringLiteral(
                 "((e.Type = 'S' AND ?) OR (e.Type = 'H' AND ? AND EXISTS (SELECT 1 FROM %1 l WHERE "
                 "l.Employee = e.Employee AND l.Process = %2)))")
                 .arg(TableName("PR Time Card Detail"), card),
             {IncludeSalaried(), IncludeHourly(), onlyProcessed ? Process() : clsPRTimeCardHeader::Waiting}};
    }
    QString sql = QStringLiteral("SELECT e.Employee FROM %1 e").arg(TableName("PR Employees"));
    // Without a range and with force there is no condition at all, and the word WHERE must go too.
    if (!paid.Text.isEmpty()) sql += QStringLiteral(" WHERE ") + paid.Text;
    for (const Values& row : DataFile().Query(sql + QStringLiteral(" ORDER BY e.Employee"), paid.Bound))
        codes << row[0].ToText();
    return codes;
}

bool clsPRHistory::ReadUnprocessed() {
    // MoveLast has to come first, as the other tests look at the row that it reads.
    if (MoveLast() && StartingCheck() == 0 && Process() > clsPRTimeCardHeader::Waiting) {
        const PayPeriod period{PayrollPeriodStartDate(), PayrollPeriodEndDate()};
        // Counted from the time of entry. With a period of 14 days, a run that was taken back
        // keeps its dates up to the 7th day (2 * 7 <= 14) and loses them on the 8th (16 > 14).
        const bool keepsDates =
            TakenBack() && 2 * EnteredAt().daysTo(QDateTime::currentDateTime()) <= period.Days();
        clsPRTimeCardHeader card(DataFile());
        // A single card with this process shows that the run was calculated, and then its dates
        // and range must stay as they are.
        if (!keepsDates && !card.ReadBy("ByProcess", "=", Process())) { // the next one is due
            EmployeeParse = QString();
            IncludeHourly = IncludeSalaried = true;
            TakeProposedDates();
            // TakeProposedDates has just read the company again, so this is the account as it is
            // now.
            PayrollCashAccount = ControlInfo().PayrollCashAccount;
        }
        return true;
    }
    Begin();
    return false;
}

void clsPRHistory::Begin() {
    clsControlInfo& company = ControlInfo();
    AddNew();
    TakeSettings();
    // Must follow TakeSettings, which reads the company again. The two rates are not in
    // EachSetting, so SaveSettings does not hand them back.
    PROTRate = company.PayrollOvertimeRate;
    PayrollPremiumRate = company.PayrollPremiumRate;
    IncludeHourly = IncludeSalaried = true;
    TakeProposedDates();
}

void clsPRHistory::TakeSettings() {
    ControlInfo().Read();
    // Replaces also what the run has set already, unlike the cash account below, which is filled
    // only when it is 0.
    EachSetting(*this, ControlInfo(), [](auto& own, const auto& setting) { own = setting(); });
    if (PayrollCashAccount() == 0) PayrollCashAccount = ControlInfo().PayrollCashAccount;
}

void clsPRHistory::SaveSettings() {
    ControlInfo().Update([&](clsControlInfo& company) {
        // Copies zeros and blanks too, so an account cleared in the run is cleared for the
        // company.
        EachSetting(*this, company, [](const auto& own, auto& setting) { setting = own(); });
    });
}

void clsPRHistory::TakeProposedDates() {
    ControlInfo().Read();
    PostDate = ControlInfo().SysDate();
    // ProposePeriod sees the run with its new post date and its old period. Both ends are taken
    // from its result before either field changes.
    const PayPeriod period = ProposePeriod(*this).Period;
    PayrollPeriodStartDate = period.Start;
    PayrollPeriodEndDate = period.End;
}

void clsPRHistory::SaveInControlInformation(bool isHandwritten) {
    ControlInfo().Update([&](clsControlInfo& company) {
        company.MoveSysDate(PostDate());
        // Has to be asked before the loop, which fills this very account.
        const bool isFirst = company.PayrollFICAWHAccount() == 0;
        EachSetting(*this, company, [&](const auto& own, auto& setting) {
            using Kind = std::decay_t<decltype(setting())>;
            // For a number or text, 0 or blank means that the company lacks it. A bool cannot show
            // that, as false may be a choice, so it is copied only while the company has no FICA
            // account. Once it has one, its "no" to posting overhead stays, even if the run says
            // yes.
            if (std::is_same_v<Kind, bool> ? isFirst : setting() == Kind()) setting = own();
        });
        // EachSetting leaves out the cash account, so it needs its own line.
        if (company.PayrollCashAccount() == 0) company.PayrollCashAccount = PayrollCashAccount;
        // Leaves only the callback, with the settings above already filled. The period of a check
        // by hand must not replace that of the last regular run.
        if (isHandwritten) return;
        company.PayrollPeriodStartDate = PayrollPeriodStartDate;
        company.PayrollPeriodEndDate = PayrollPeriodEndDate;
    });
}

QList<clsPRHistory::AccountFields> clsPRHistory::OtherAccounts() {
    // The pointers lead to the fields of this run, so the list must not outlive it, and what is
    // set through them changes the run. One account entered for "Non job related overhead" goes to
    // five fields, from FUT to SDI.
    return {{"Salaries",
             {&PayrollUndistributedPayExpenseAccount, &PayrollVacationPayExpenseAccount,
              &PayrollSickPayExpenseAccount, &PayrollPersonalPayExpenseAccount}},
            {"Federal withholding", {&PayrollFedWHAccount}},
            {"Social Security withholding", {&PayrollFICAWHAccount}},
            {"Medicare withholding", {&PayrollMedicareWHAccount}},
            {"401(k) withholding", {&Payroll401KWHAccount}},
            {"State withholding", {&PayrollStateWHAccount}},
            {"Federal unemployment", {&PayrollEmployersFUTLiabilityAccount}},
            {"Social Security contribution", {&PayrollEmployersFICALiabilityAccount}},
            {"Medicare contribution", {&PayrollEmployersMedicareLiabilityAccount}},
            {"Non job related overhead",
             {&PayrollEmployersFUTIndirectExpenseAccount, &PayrollEmployersFICAIndirectExpenseAccount,
              &PayrollEmployersMedicareIndirectExpenseAccount, &PayrollEmployersSUTIndirectExpenseAccount,
              &PayrollEmployersSDIIndirectExpenseAccount}},
            {"Job related overhead",
             {&PayrollEmployersFUTDirectExpenseAccount, &PayrollEmployersFICADirectExpenseAccount,
              &PayrollEmployersMedicareDirectExpenseAccount, &PayrollEmployersSUTDirectExpenseAccount,
              &PayrollEmployersSDIDirectExpenseAccount}}};
}
