#include "shared/data/WholeFile.h"

#include <sqlite3.h>

bool IsDamaged(const QString& path, const char* table) {
    for (int reading = 1; reading <= 2; ++reading) {
        try {
            Database file(path);
            if (file.HasTable(QLatin1String(table)) && file.IsSound()) return false;
        } catch (const DatabaseError& problem) {
            const bool isForeign = (problem.Code() & 0xff) == SQLITE_ERROR; // a format that SQLite has not
            if (!problem.IsDamage() && !isForeign) throw;
        }
    }
    return true;
}

QByteArray ContentOf(Database& database) {
    sqlite3_int64 size = 0;
    sqlite3* handle = sqlite3_db_handle(database.Prepared("SELECT 1"));
    const std::unique_ptr<unsigned char, decltype(&sqlite3_free)> content(
        sqlite3_serialize(handle, "main", &size, 0), sqlite3_free);
    if (!content) database.Throw(sqlite3_extended_errcode(handle));
    return {reinterpret_cast<const char*>(content.get()), qsizetype(size)};
}
