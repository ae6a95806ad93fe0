#pragma once

#include "shared/Messages.h"
#include <QStringList>

// What the conversions of older books share. Both keep to these rules:
//
// - First all files of a module are read and checked, into plain structures; nothing is written yet. Records
//   of one key are added up there.
// - Then ConvertModule writes them, as a whole or not at all. What was on file before stays as it is, with
//   all that belongs to it: a record is written only when !record.IsOnFile(). So a second run adds nothing.
// - What cannot come over, as rows whose parent is missing, is left out and named.

// Names of records that are made only because others name them.
inline const QString UnknownCustomer = QStringLiteral("unknown customer");
inline const QString UnknownJob = QStringLiteral("unknown job");
inline const QString UnknownCategory = QStringLiteral("unknown category");

// Runs the work in one transaction on the company database and then tells the user what it has left out.
// False when it was undone. The work begins with an empty list, and begins anew when the user is asked
// something.
bool ConvertModule(const QString& module, const QString& title,
                   const std::function<void(QStringList& leftOut)>& work);
