#pragma once

#include "conversion/DosFile.h"
#include "shared/Messages.h"
#include "shared/data/Field.h"
#include <QFile>
#include <functional>

inline const QString DosTitle = QStringLiteral("Convert Data");

// Brings the books of the DOS version into the open company, one module after the other. Its files stay as
// they are, and so does what the company has on file.
//
// A module whose files are missing is told and passed over; a later run can bring it.
class DosConversion {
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

    DosFile File(const QString& name) const { return {folder, name, company}; }
    bool HasMarker(const QString& name) const;
    // Whether the file is there with any record; says so when it is not.
    bool Require(const DosFile& file);
    // The same for one that a firm may never have had: the user tells, since a later run could not add it.
    bool IsComplete(const DosFile& file, const QString& module);
    DosFile Optional(const QString& name); // its absence stands in the log
    // Runs the work as one transaction, and writes to the log what it has done. When it is undone, so that
    // the user has been told why, the conversion ends there.
    void Convert(const QString& module, const QStringList& damaged, const std::function<void(Notes&)>& work);
    void Log(const QString& line);

    template <class T> void Take(Field<T>& setting, const std::type_identity_t<T>& read) const {
        if (read != T{} && (!keepsLedger || setting() == T{})) setting = read;
    }

    QString folder;
    int company;
    bool keepsLedger; // and its settings: only what is not set is taken from the files
    bool payrollConverted = false;
    QFile log;
    bool logFailed = false;
};

// Goes through the records with the progress shown.
template <class Records, class Work>
void EachWithProgress(const QString& task, const Records& records, const Work& work) {
    Progress progress(task, int(records.size()));
    for (const auto& record : records) {
        work(record);
        progress.Advance();
    }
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
