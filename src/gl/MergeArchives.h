#pragma once

#include <QDate>
#include <QStringList>

// The postings of one month may lie in two archive files, when the archive folder was changed or a wrong disk
// was in the drive. These bring them together in the file of the archive folder.

QList<QDate> MonthsWithArchive(); // of the last 24, the open one first

// Copies of a month's archive in these folders and all below them, but for the archive folder itself.
// Nothing when the user cancels.
struct ArchiveSearch {
    QStringList Found;
    bool Cancelled = false;
};
ArchiveSearch FindArchiveCopies(const QDate& month, const QStringList& folders);

// Adds the postings of each file to the month's archive and gives the file the ending ".GL", so that it is
// not found again: the new names. What cannot be merged stays as it is and is named to the user. Postings
// that the archive holds already are not added again.
QStringList MergeArchives(const QDate& month, const QStringList& files, const QString& title);

// Whether one archive has every posting of another file of its month.
bool HasPostingsOf(const QString& file, const QString& archive);

// Adds those of another file of its month that the archive doesn't hold already. Throws DatabaseError.
void AddPostings(const QString& file, const QString& archive);
