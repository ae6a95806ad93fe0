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
    QStringList texts = run.Reminders();
    if (!run.HasConverted())
        texts.prepend(QStringLiteral("Data was NOT converted."));
    else if (isWhole) // else the user was told why
        texts.prepend(run.Outcome(QStringLiteral("Conversion is complete.")));
    if (texts.isEmpty()) return false;
    const QString outcome = texts.join(QStringLiteral("\n\n"));
    run.Log(outcome);
    AppMsgBox(outcome, InformationIcon, SablecrestTitle);
    return isWhole && run.HasConverted();
}
