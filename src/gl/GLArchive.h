#pragma once

#include <QDate>
#include <QString>

// Each month's processed postings lie in an archive database of their own, "Sep10-1.mdb" for company 1.

// In the archive folder, or the bare name.
QString GLArchiveFileName(const QDate& month, bool withFolder);

// The month whose archive a file name stands for; invalid for other files and companies.
QDate MonthOfArchive(const QString& name);

// Whether the archive folder can be used and holds the archive template, which is placed there when missing.
// Says why not. For the commands that need archives, before their window opens.
bool CheckArchivePath();

// Whether postings of the open month have been processed, but its archive is not in the folder.
bool IsOpenMonthMissing();

// The archive of a month, the open one unless another is named, as schema "archive" of the company database
// (or another one, for several at once), so that a transaction covers both. It is made when missing and stays
// attached while the object lives; begin transactions after it.
class OpenMonthArchive {
public:
    // Says why when it cannot be opened. Asks before an open month that was processed begins anew.
    explicit OpenMonthArchive(const QDate& wanted = {}, const QByteArray& schema = "archive");
    ~OpenMonthArchive();
    OpenMonthArchive(const OpenMonthArchive&) = delete;
    OpenMonthArchive& operator=(const OpenMonthArchive&) = delete;

    bool IsOpen() const { return open; }
    QDate Month() const { return month; }
    const QByteArray& Schema() const { return schema; }

private:
    QByteArray schema;
    QDate month;
    bool open = false;
};

// An empty archive for a month that is about to be opened, in place of any older file of that name.
bool StartMonthArchive(const QDate& month);
