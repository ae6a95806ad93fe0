#pragma once

#include "shared/data/Record.h"

// A row of "PR Crafts": a trade with the hourly rates that its hours are paid at.
class clsPRCraft : public Record {
public:
    explicit clsPRCraft(Database& database = CompanyDatabase())
        : Record(database, "PR Crafts", "clsPRCraft") {}

    Field<QString> Craft{this, "Craft", 4, Key<4>};
    Field<QString> Description{this, "Description", 20};
    Field<QString> Unit{this, "Unit description", 12};
    Field<Money> RegularRate{this, "Regular rate"};
    Field<Money> OvertimeRate{this, "Overtime rate"};
    Field<Money> PremiumRate{this, "Premium rate"};

    CodeList CraftList() { return ListCodes(Craft, Description, false); }
    // Whether a time card of the company pays by that craft.
    static bool IsUsed(const QString& craft) {
        return !CompanyDatabase()
                    .QueryValue(
                        QStringLiteral(R"(SELECT 1 FROM "PR Time Card Detail" WHERE Craft = ? LIMIT 1)"),
                        {FormatKey(craft, 4)})
                    .IsNull();
    }

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Craft"}); }
    QString SaveTitle() const override { return QStringLiteral("Save PR Crafts"); }
};
