#pragma once

#include <QStringList>

// What a process has told with AlsoPrinted
void PrintMessages(const QStringList& texts, const QString& title);
