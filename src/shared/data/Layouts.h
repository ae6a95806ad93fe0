#pragma once

#include "shared/data/Record.h"
#include <functional>

// The record classes whose tables a kind of database holds; new databases and the check of older ones come
// from it.
class LayoutSet {
public:
    template <class RecordClass> void Add() {
        makers.append([](Database& database) -> std::unique_ptr<Record> {
            return std::make_unique<RecordClass>(database);
        });
    }
    void CreateTables(Database& database) const;
    bool Matches(Database& database) const; // every table has exactly the fields of its class
    // Copies all rows of the older file into a new one made from this layout. The old file is kept beside it
    // under a name ending in ".old" until the new one is whole, and replaced in one step.
    void Upgrade(const QString& path) const;
    void CopyRows(Database& from, Database& to) const;

private:
    QList<std::function<std::unique_ptr<Record>(Database&)>> makers;
};

// Each module adds its tables here.
const LayoutSet& CompanyLayout();
const LayoutSet& ArchiveLayout();

// "twblank.MDB" and "TWArch.MDB" in the folder.
void MakeTemplates(const QString& folder);
