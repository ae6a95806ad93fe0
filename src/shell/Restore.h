#pragma once

#include <QString>
#include <optional>

// Puts a backup in the place of the session's company, whole or not at all.

// Gives the reason why it failed, or an empty text. Nothing is touched before the whole archive has been unpacked,
// found sound and brought to the present layout; what fails then is undone. The company database is closed for it and
// not opened again. What is replaced stays under another name; the one of the company database is given, if there was
// one. A month whose archive was already damaged in the backup stays as it is.
QString RestoreBackup(const QString& file, QString* replaced = nullptr);
// Finishes a restore that a crash has cut short, or undoes it and says so. Gives why another computer must do that; ""
// when nothing is left. Throws DatabaseError.
QString FinishRestore();
void AbandonRestore(); // it is never finished

// Where the company's month archives lie by its control information, also when it is not open; none when
// that is damaged or gone. Throws while it is in use.
std::optional<QString> ArchivePath();

QString ReplacementLock(); // the FileReplacement of the company's files
