#pragma once

#include <QStringList>

// A flag of AppMsgBox for information of a process that somebody needs weeks later: once it was told, it is printed too.
// It says what was done, so it is dropped when that is undone.
constexpr int AlsoPrinted = 512;

void PrintMessages(const QStringList& texts, const QString& title);
