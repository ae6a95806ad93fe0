#pragma once

#include "shared/values/RangeList.h"
#include <QStringList>

// Which purchase orders a process takes: range lists, empty for all.
struct OrderChoice {
    QString Vendors = {}, Numbers = {}, Jobs = {}, Categories = {}, Classes = {};

    // The numbers of those that also meet the condition, in order
    QStringList Find(SqlCondition condition = {}) const;
};
