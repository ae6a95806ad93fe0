/*
 * Prints a list of texts as a report, with one work table record for each text and the title
 * handed over as a formula.
 */
#include "shared/report/PrintedMessages.h"

#include "shared/Messages.h"
#include "shared/data/Record.h"
#include "shared/report/clsReport.h"

namespace {

class clsPrintedMessage : public Record {
public:
    explicit clsPrintedMessage(Database& database) : Record(database, "Messages", "clsPrintedMessage") {}

    AutoNumber Number{this, "Number"};
    Field<QString> Text{this, "Text"};

protected:
    void Describe(TableLayout&) const override {} // the number tells the order
};

} // namespace

void PrintMessages(const QStringList& texts, const QString& title) {
    const auto print = [&] {
        clsReport report;
        InitReport(report, QStringLiteral("messages.rpt"));
        report.Formulas("ReportTitle", title);
        // Records are saved in the order of the list, as their numbers are what tells it later.
        auto& line = report.WorkTable<clsPrintedMessage>();
        for (const QString& text : texts) {
            line.AddNew();
            line.Text = text;
            line.Save();
        }
        // Formula, records and destination are all in place before Action is called.
        report.Destination = clsReport::Printer;
        report.Action();
    };
    AfterSave(print, title); // its caller goes on
}
