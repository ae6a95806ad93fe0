/*
 * Runs the conversion from the check for the income account to the closing message. One
 * ConversionRun goes through all five modules and gathers what they converted and their reminders,
 * from which the outcome is put together.
 */
#include "conversion/Sablecrest.h"

#include "gl/clsGLAccount.h"
#include "shared/clsControlInfo.h"
#include "shared/data/Database.h"

// Whether the account is in the chart. One that isn't may be a slip, and all invoices would bear it for good.
static bool IsInSablecrest(int account, const SablecrestFiles& files) {
    // Without the older chart there is nothing to check against, so the number is accepted.
    if (!files.Has(QStringLiteral("GLDAT10"))) return true;
    for (const SourceRecord& record :
         files.Records(QStringLiteral("GLDAT10"), 1586, SablecrestTitle, QStringLiteral("Accounts")))
        if (record.Whole(1, 5) == account) return true;
    return false;
}

bool LacksIncomeAccount(const SablecrestFiles& files) {
    if (!files.Has(QStringLiteral("ARDAT01")) || HasConvertedInvoices("AP") || HasConvertedInvoices("AR"))
        return false;
    // AskForIncomeAccount relies on this, as it uses the same settings without reading them again.
    ControlInfo().Read();
    const int account = ControlInfo().ARIncomeAccount();
    // The older chart is searched only when the account isn't a posting account here.
    return !account || (!clsGLAccount().IsGLPostingAccount(account) && !IsInSablecrest(account, files));
}

static void AskForIncomeAccount() {
    const int account = ControlInfo().ARIncomeAccount();
    const QString slip =
        account ? QStringLiteral("There is no account %1 in Sablecrest.  ").arg(account) : QString();
    AppMsgBox(slip + QStringLiteral(
                         "Please enter the income account of your customers' invoices first: \"System "
                         "Supervisor > Control Information\", page \"Receivables\", \"Income\".  Type the "
                         "number that it has in Sablecrest.\n\nThen convert.  Nothing has been converted "
                         "yet."),
              InformationIcon, SablecrestTitle);
}

bool ConvertSablecrest(const SablecrestFiles& files) {
    if (LacksIncomeAccount(files)) {
        AskForIncomeAccount();
        return false;
    }
    ConversionRun run(SablecrestTitle, QStringLiteral("Conversion from Sablecrest on %1.")
                                           .arg(QDate::currentDate().toString(QStringLiteral("MM/dd/yy"))));
    bool isWhole = true;
    try {
        // The call stands before "&& isWhole", so a module that was undone doesn't keep the later
        // ones from running; Abandoned does.
        for (const auto convert : {ConvertSablecrestLedger, ConvertSablecrestJobs, ConvertSablecrestPayables,
                                   ConvertSablecrestReceivables, ConvertSablecrestPayroll})
            isWhole = convert(files, run) && isWhole;
    } catch (const Abandoned&) {
        isWhole = false;
    }
    // After a partial conversion the reminders alone are shown. If there are none, the text is
    // empty and nothing is logged or shown.
    const QString outcome = !run.HasConverted() ? QStringLiteral("Data was NOT converted.")
                            : isWhole           ? run.Outcome(QStringLiteral("Conversion is complete."))
                                      : run.Reminders().join(QStringLiteral("\n\n")); // the user was told why
    if (outcome.isEmpty()) return false;
    run.Log(outcome);
    AppMsgBox(outcome, InformationIcon, SablecrestTitle);
    return isWhole && run.HasConverted();
}
