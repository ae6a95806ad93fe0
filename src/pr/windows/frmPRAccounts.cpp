#include "pr/windows/frmPRAccounts.h"

#include "gl/clsGLAccount.h"
#include "jc/JCLibrary.h"
#include "pr/PayrollChecks.h"
#include "pr/clsPRHistory.h"
#include "shared/Session.h"
#include <QLabel>

frmPRAccounts::frmPRAccounts(clsPRHistory& history, bool saves)
    : Window(QStringLiteral("Payroll Postings")), run(history), saves(saves) {
    Form& wages = Body().Page("Wages && Withholdings");
    wages.Note("Enter the account to be used for salaried employees who do not have a time card.");
    Account(wages, "Salaries");
    wages.Note("The employee's share of federal taxes (the part deducted from his or her paycheck) is posted "
               "to these accounts.  These are typically liability (20000-29999) accounts.");
    Account(wages, "Federal withholding");
    Account(wages, "Social Security withholding");
    Account(wages, "Medicare withholding");
    Account(wages, "401(k) withholding");
    Account(wages, "State withholding");

    Form& employer = Body().Page("Employer Taxes");
    employer.Note("The employer's share of taxes (the part the employer pays in addition to the paycheck) is "
                  "held in these accounts until checks are written to the government, paying the taxes.  "
                  "These are typically liability (20000's) accounts.");
    Account(employer, "Federal unemployment");
    Account(employer, "Social Security contribution");
    Account(employer, "Medicare contribution");

    Form& general = Body().Page("Non-Job-Related Overhead");
    general.Note("The employer's share of taxes (the part the employer pays in addition to the paycheck) is "
                 "charged to this account for all non-job related payroll (salaried, vacation, etc.).  This "
                 "is typically an expense (40000's-90000's) account.");
    Account(general, "Non job related overhead");
    general.Note("If the \"Non Job Related Overhead\" account is entered in Employee information for an "
                 "employee, that account will be used instead of this account.");

    Form& jobs = Body().Page("Job-Related Overhead");
    Overhead = &jobs.Column().Options(
        "optOverhead",
        {"I want to post my employer's share of taxes (FICA, FUT && SUT) to Job Cost.",
         "I DO NOT want to post my employer's share of taxes (FICA, FUT && SUT) to Job Cost.  Post to the\n"
         "\"Job Related Overhead\" account in Employee Information.  If that account is blank, use this "
         "account:"});
    JobOverhead = &Account(jobs, "Job related overhead");
    jobs.Note("This is typically an expense (40000's-90000's) account.");
    Form& costs = jobs.Frame("Job Cost");
    Where = &costs.Column().Options(
        "optWhere", {"I want my employer's share of taxes posted to the categories, classes, and accounts on "
                     "the time card.",
                     "I want to post my employer's share of taxes to a separate overhead category and "
                     "class."});
    Category = &costs.Code("fldCategory", "Job Cost Overhead Posting Category").As(FormatJobNumber);
    Class = &costs.Beside().Text("fldClass", "Class").Letters(CostClassLetters);

    Overhead->SetIndex(run.PayrollPostOverheadToJC() ? 0 : 1);
    Where->SetIndex(run.PayrollUseJCOverheadCategory() ? 1 : 0);
    Category->SetText(run.PayrollOverheadPostingCategory());
    Class->SetText(run.PayrollOverheadPostingClass());
    for (Entry* option : {Overhead, Where}) option->Changed([this] { EnableOverhead(); });
    EnableOverhead();
    OKAndCancel([this] { return Accept(); });
}

Entry& frmPRAccounts::Account(Form& form, const QString& label) {
    QList<Field<int>*> fields;
    for (const clsPRHistory::AccountFields& account : run.OtherAccounts())
        if (account.Name == label) fields = account.Fields;
    Entry& box = form.Account(("fldAccount" + QByteArray::number(accounts.size())).constData(), label);
    const int account = (*fields[0])();
    box.SetText(account ? QString::number(account) : QString());
    accounts.append({&box, fields});
    return box;
}

void frmPRAccounts::EnableOverhead() {
    const bool toJobs = ToJobs(), separate = toJobs && Where->Index() == 1;
    Where->Enable(toJobs);
    Category->Enable(separate);
    Class->Enable(separate);
    JobOverhead->Enable(!toJobs);
}

bool frmPRAccounts::IsValid() {
    clsGLAccount known;
    for (const AccountBox& account : std::as_const(accounts)) {
        if ((account.Box == JobOverhead && ToJobs()) || known.IsGLPostingAccount(account.Box->Text()))
            continue;
        return Refuse(QStringLiteral("You must enter valid GL account numbers for all accounts before %1 can "
                                     "calculate payroll for your employees.")
                          .arg(ProgramTitle),
                      *account.Box);
    }
    if (!ToJobs() || Where->Index() != 1 || (!Category->IsBlank() && !Class->IsBlank())) return true;
    return Refuse(QStringLiteral("You chose to send job related overhead expenses to a separate category, "
                                 "but you did not select the "
                                 "category and class.\nPlease select a category and class or post the "
                                 "employer's share of taxes to "
                                 "the categories, classes, and accounts on the time card."),
                  *Category);
}

bool frmPRAccounts::Accept() {
    if (!IsValid()) return false;
    for (const AccountBox& account : std::as_const(accounts)) {
        const int shown = (*account.Fields[0])();
        for (Field<int>* field : account.Fields)
            if ((*field)() == shown || (*field)() == 0) *field = int(account.Box->Number());
    }
    run.PayrollOverheadPostingCategory = Category->Text();
    run.PayrollOverheadPostingClass = Class->Text();
    run.PayrollUseJCOverheadCategory = Where->Index() == 1;
    run.PayrollPostOverheadToJC = ToJobs();
    if (!saves) return true;
    SetEntered(run);
    return RunInTransaction(CompanyDatabase(), windowTitle(), [this] {
        if (!MayChangePayroll(run))
            Abandon(
                QStringLiteral(
                    "Another user has just processed payroll checks.  Please open the payroll window again."),
                windowTitle());
        run.SaveSettings();
        clsPRHistory calculated;
        if (ChecksOfPayroll(run).isEmpty() || !calculated.Read("=", run.Process())) {
            run.Save();
            return;
        }
        calculated.TakeSettings(); // not the dates that the payroll window shows by now
        calculated.Save();
    });
}
