#pragma once

#include "shared/data/Database.h"
#include <functional>
#include <optional>

// The file of a backup: a zip archive with the company's database and its month archives. What can't be written or read
// is thrown as a Failure.

struct Failure : DatabaseError {
    explicit Failure(const QString& reason) : DatabaseError(0, reason) {}
};

template <class Work> QString ReasonOfFailure(const Work& work) {
    try {
        work();
    } catch (const DatabaseError& problem) {
        return problem.Text();
    }
    return {};
}

QString Shown(const QString& path);
QString CompanyFileName(); // the name that the company's database has in it

// With a comment on the first of the files. It is read back whole.
void WriteArchive(const QString& archive, const QStringList& files, const QString& comment,
                  const std::function<void(int)>& added);

using NextBlock = std::function<QByteArray()>; // empty at the end
// Hands on each file, which must be read to its end: that proves its check sum.
void ReadArchive(const QString& archive,
                 const std::function<void(const QString& name, const NextBlock&)>& take);
// Without room for it the backup may be good all the same: that is told by SQLITE_FULL.
void Extract(const QString& archive, const QString& name, const QString& target);
QStringList NamesIn(const QString& archive);
QStringList CommentOn(const QString& archive); // on the company's database, by lines

// The name of the company whose books a backup holds; none when they cannot be read.
std::optional<QString> CompanyIn(const QString& archive);
bool IsThisCompany(const std::optional<QString>& name);
bool IsMeant(const QString& company, const QString& archive,
             const char* question); // asks when it is another one
