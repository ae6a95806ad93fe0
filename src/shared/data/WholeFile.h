#pragma once

#include "shared/data/Database.h"

// Whether the file lacks that table or cannot be read whole. A read that fails for a moment looks like damage
// too, so it must show again in a second reading over a new connection. Other problems, such as a file in use,
// are thrown.
bool IsDamaged(const QString& path, const char* table);

// The bytes of the main file, with what the open transaction has changed.
QByteArray ContentOf(Database& database);
