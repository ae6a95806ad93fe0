#pragma once

#include "shared/data/Record.h"
#include "shared/report/Formula.h"
#include "shared/report/Pages.h"
#include <QMap>

// One run of a report template. docs/architecture.md shows how a template is written.
//
//   clsReport report;
//   InitReport(report, "glproc.rpt");
//   report.Formulas("ReportTitle", "Posting Audit Trail");
//   report.SelectionFormula = "{GL Postings.Source} = \"AP\"";
//   report.Destination = clsReport::Printer;
//   report.Action(true);
class clsReport {
public:
    enum Destinations { Window = 0, Printer = 1 };

    clsReport() = default;
    ~clsReport() { Clear(); }
    clsReport(const clsReport&) = delete;
    clsReport& operator=(const clsReport&) = delete;
    void Clear();

    QString ReportFileName;
    QString SelectionFormula;
    int Destination = Window;
    QStringList Chosen; // "Jobs 2001-2009": stands below the title, so that a part is not taken for all
    QStringList Notes;  // on what the figures count, below that, each in a line of its own

    // Sets a formula that the template names. What a user typed goes in as a value, so that it stays a text.
    void Formulas(const QString& name, const QString& value) { Set(name, value, ValueKind::Text); }
    void Formulas(const QString& name, const char* value) { Set(name, value, ValueKind::Text); }
    void Formulas(const QString& name, bool value) { Set(name, value, ValueKind::YesNo); }
    void Formulas(const QString& name, int value) { Set(name, value, ValueKind::Number); }
    void Formulas(const QString& name, double value) { Set(name, value, ValueKind::Number); }
    void Formulas(const QString& name, Money value) { Set(name, value, ValueKind::Money); }
    void Formulas(const QString& name, const QDate& value) { Set(name, value, ValueKind::Date); }
    // The same in one text, "Name= value": a text value in quotation marks, or an expression over fields.
    void Formulas(const QString& assignment);

    // The file of the template's tables with this number; without one they lie in the company database.
    void DataFiles(int number, const QString& path) { files[number] = path; }

    // A table in memory for figures that record classes compute. The template reads it with file="work"; it
    // ends with this object. Attaches a database, so not inside a transaction.
    template <class RecordClass> RecordClass& WorkTable() {
        auto record = std::make_unique<RecordClass>(CompanyDatabase());
        RecordClass& made = *record;
        AddWorkTable(std::move(record));
        return made;
    }

    // Runs the report to its destination; for the printer the printer dialog comes first when both the
    // argument and the control information want it. Mistakes are reported here; false when nothing came out,
    // also when it was only shown because there is no printer.
    bool Action(bool usePrinterSetup = false);
    std::shared_ptr<const ReportPages> LayOut(); // null after a mistake or Cancel

private:
    friend class ReportPlanner;
    struct Assigned {
        QString Name;
        Formula Constant;
        QString Expression; // otherwise
    };
    void Set(const QString& name, const Value& value, ValueKind kind);
    void AddWorkTable(std::unique_ptr<Record> record);

    QMap<QString, Assigned> formulas; // by name in lower case
    QMap<int, QString> files;
    std::vector<std::unique_ptr<Record>> workTables;
    QByteArray workSchema;
};

// Prepares a report on a template, "glproc.rpt". Firms keep forms of their own in a folder "Reports" beside
// the company's data; these go before the program's.
void InitReport(clsReport& report, const QString& fileName);
// The templates in both folders to choose from, "Poz*.rpt", sorted and each once.
QStringList ReportTemplates(const QString& pattern);
