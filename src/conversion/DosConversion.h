#pragma once

#include "conversion/Conversion.h"
#include "conversion/DosFile.h"

inline const QString DosTitle = QStringLiteral("Convert Data");

// Brings the books of the DOS version into the open company, one module after the other. Its files stay as
// they are, and so does what the company has on file.
//
// A module whose files are missing is told and passed over; a later run can bring it.
class DosConversion : ConversionRun {
public:
    explicit DosConversion(const QString& folder);

    // Converts all, or payroll alone. False when nothing was converted.
    bool Run(bool onlyPayroll = false);

    // What a module tells of its work.
    struct Notes {
        QStringList Log;
        QStringList LeftOut; // shown to the user too
    };

private:
    bool ConvertControlInformation();
    void ConvertLedger();
    void ConvertPayables();
    void ConvertReceivables();
    void ConvertPayroll();
    void ConvertJobCost();
    void Finish(const QString& outcome); // says it, also in the log

    DosFile File(const QString& name) const { return {folder, name, company}; }
    bool HasMarker(const QString& name) const;
    // Whether the file is there with any record; says so when it is not.
    bool Require(const DosFile& file);
    // The same for one that a firm may never have had: the user tells, since a later run could not add it.
    bool IsComplete(const DosFile& file, const QString& module);
    bool Confirm(const QString& missing, const QString& question);
    DosFile Optional(const QString& name); // its absence stands in the log
    // Runs the work as one transaction, and writes to the log what it has done. When it is undone, so that
    // the user has been told why, the conversion ends there.
    void Convert(const QString& module, const QStringList& damaged, const std::function<void(Notes&)>& work);

    QString folder;
    int company;
    const TakeSetting Take{KeepsLedger};
    bool payrollConverted = false;
};

// Vendors of one name: the second one is "Beam Co #2".
inline QString NumberedName(const QString& name, int number) {
    return number == 1 ? name : name + QStringLiteral(" #%1").arg(number);
}

// The codes of vendors or customers. Two that were different become the same one when they are cut to six
// letters and digits: the later one then gets a number at its end.
class DosCodes {
public:
    QString Add(const QString& dosCode, const std::function<bool(const QString& code)>& isFree);
    QString operator()(const QString& dosCode) const; // "": none

private:
    QHash<QString, QString> codes;
    QSet<QString> used;
};
