#pragma once

#include "conversion/Ledger.h"
#include "gl/InvoiceMonths.h"
#include "shared/Messages.h"
#include "shared/data/Field.h"
#include <QFile>
#include <QStringList>
#include <map>

// What the conversions of older books share. Both keep to these rules:
//
// - First all files of a module are read and checked, into plain structures; nothing is written yet. Records
//   of one key are added up there.
// - Then ConversionRun::Convert writes them, as a whole or not at all. What was on file before stays as it is,
//   with all that belongs to it: a record is written only when !record.IsOnFile(). So a second run adds
//   nothing.
// - What cannot come over, as rows whose parent is missing, is left out and named.

// Names of records that are made only because others name them.
inline const QString UnknownCustomer = QStringLiteral("unknown customer");
inline const QString UnknownJob = QStringLiteral("unknown job");
inline const QString UnknownCategory = QStringLiteral("unknown category");

// Said of invoices that are left out since the user has, or had, one of his own.
inline const QString NumberIsTaken = QStringLiteral(": the company has an invoice of that number already");

// One run of a conversion. Its log takes the place of the last run's, from the first line on.
class ConversionRun {
public:
    // The title of its messages, and the log's first line
    ConversionRun(const QString& title, const QString& heading);

    // Runs the work in one transaction on the company database and then tells the user what it has left out.
    // False when it was undone. The work begins with an empty list, and begins anew when the user is asked
    // something.
    bool Convert(const QString& module, const std::function<void(QStringList& leftOut)>& work);
    bool HasConverted() const { return hasConverted; } // any module
    // The last message of a run that converts invoices: it tells what is left to the user.
    QString Outcome(const QString& text) const;
    // What the files lack; the last message says it.
    void Remind(const QString& text) { reminders << text; }
    // What Remind was told, after what the ledger lacks of the invoices that have come over
    QStringList Reminders() const;

    void Log(const QString& line);
    // Shows the first lines; the log has all of them.
    void Tell(const QString& heading, const QStringList& lines);

protected:
    const bool KeepsLedger = HasLedger(); // the company's own, with its settings

private:
    // What processed invoices bring to the ledger's accounts; debits are positive.
    enum Kinds { Payable, Receivable, Cash, SalesTax };
    using Brought = std::map<std::pair<Kinds, int>, Money>;
    // Cash and tax only of a module whose invoices have come over before: until then the ledger has them.
    Brought OnFile() const;

    QString title, heading;
    QStringList reminders;
    Brought taken;
    QFile log;
    bool hasConverted = false, logFailed = false;
    const bool hadPayables = HasConvertedInvoices("AP"), hadReceivables = HasConvertedInvoices("AR");
};

// Goes through what is to be written, in step with the progress window.
template <class Items, class Work>
void ForEach(const QString& task, const QString& item, Items& items, const Work& work) {
    Progress progress(task, int(items.size()));
    progress.Reached(item);
    for (auto& each : items) {
        work(each);
        progress.Advance();
    }
}

// Takes what the older books have into the company's settings. Where it keeps its own, only empty ones are
// filled.
struct TakeSetting {
    bool KeepsOwn;
    template <class T> void operator()(Field<T>& setting, const std::type_identity_t<T>& read) const {
        if (read != T{} && (!KeepsOwn || setting() == T{})) setting = read;
    }
};
