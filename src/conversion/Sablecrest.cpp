#include "conversion/Sablecrest.h"

#include "shared/data/Database.h"

bool ConvertSablecrest(const SablecrestFiles& files) {
    ConversionRun run(SablecrestTitle, QStringLiteral("Conversion from Sablecrest on %1.")
                                           .arg(QDate::currentDate().toString(QStringLiteral("MM/dd/yy"))));
    bool isWhole = true;
    try {
        for (const auto convert : {ConvertSablecrestLedger, ConvertSablecrestJobs, ConvertSablecrestPayables,
                                   ConvertSablecrestReceivables, ConvertSablecrestPayroll})
            isWhole = convert(files, run) && isWhole;
    } catch (const Abandoned&) {
        isWhole = false;
    }
    const QString outcome = !run.HasConverted() ? QStringLiteral("Data was NOT converted.")
                            : isWhole           ? run.Outcome(QStringLiteral("Conversion is complete."))
                                      : run.Reminders().join(QStringLiteral("\n\n")); // the user was told why
    if (outcome.isEmpty()) return false;
    run.Log(outcome);
    AppMsgBox(outcome, InformationIcon, SablecrestTitle);
    return isWhole && run.HasConverted();
}
