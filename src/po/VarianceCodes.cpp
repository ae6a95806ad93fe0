/*
 * Holds the codes a user adds in memory until the lines that use them are stored, and gathers the
 * order lines with a variance into groups by order, reason and resolution. A group remembers its
 * line numbers, so codes set on it find their way back to the lines. SaveVarianceCodes writes the
 * added codes first and the lines after them, in one transaction.
 */
#include "po/VarianceCodes.h"

#include "po/POMessages.h"
#include "po/clsPOPending.h"
#include "po/clsPORemarks.h"

bool RemarkCodes::Has(int type, const QString& code) const {
    return added.contains({type, FormatKey(code, 6)}) || clsPORemarks().Read("=", type, code);
}

void RemarkCodes::Add(int type, const QString& code, const QString& text) {
    // Adding the same type and code again replaces the text.
    added.insert({type, FormatKey(code, 6)}, text);
}

void RemarkCodes::Save() {
    clsPORemarks row;
    for (const auto& [key, text] : added.asKeyValueRange()) {
        // A code already on file keeps its own text; the one added here is then dropped.
        if (row.Read("=", key.first, key.second)) continue;
        row.AddNew();
        row.RemType = short(key.first);
        row.Code = key.second;
        row.Name = text;
        row.Save();
    }
}

QList<VarianceGroup> VarianceGroups() {
    QList<VarianceGroup> groups;
    for (const Values& row : CompanyDatabase().Query(QStringLiteral(
             R"(SELECT l.Number, p.Vendor, p.Description, l.Reason, l.Resolution, )"
             R"(l."Line No", l."Variance Amount" FROM "PO Pending Line" AS l JOIN "PO Pending" AS p )"
             R"(ON p.Number = l.Number WHERE l."Variance Amount" <> 0 ORDER BY l.Number, l."Line No")"))) {
        const QString number = row[0].ToText(), reason = row[3].ToText(), resolution = row[4].ToText();
        auto group = std::find_if(groups.begin(), groups.end(), [&](const VarianceGroup& known) {
            return known.Number == number && known.Reason == reason && known.Resolution == resolution;
        });
        if (group == groups.end())
            group =
                groups.insert(group, {number, row[1].ToText(), row[2].ToText(), reason, resolution, {}, {}});
        group->Lines << int(row[5].ToInt());
        group->Amount += row[6].ToMoney();
    }
    return groups;
}

bool SaveVarianceCodes(const QList<VarianceGroup>& groups, RemarkCodes& codes) {
    return RunInTransaction(CompanyDatabase(), POTitle, [&] {
        codes.Save();
        clsPOPendingLine line;
        for (const VarianceGroup& group : groups)
            for (const int number : group.Lines) {
                if (!line.Read("=", group.Number, number)) continue;
                // A blank code leaves the line as it is, so a group cannot clear one.
                if (!group.Reason.isEmpty()) line.Reason = group.Reason;
                if (!group.Resolution.isEmpty()) line.Resolution = group.Resolution;
                line.Save();
            }
    });
}
