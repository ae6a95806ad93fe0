/*
 * Fills the demonstration company with two milestones and three activities that refer to them by
 * code. The milestones are saved first, so the activities name ones that exist, and the result of
 * each save goes to Require().
 */
#include "exchange/DemonstrateExchange.h"

#include "exchange/clsSkein.h"
#include "shared/Demonstrate.h"

void DemonstrateExchange() {
    for (const auto& [code, name, date] : {std::tuple("10", "Dried in", QDate(2010, 10, 15)),
                                           {"20", "Ready for the final walk", QDate(2010, 12, 17)}}) {
        clsSkeinMilestone milestone;
        milestone.AddNew();
        milestone.Milestone = code;
        milestone.Name = name;
        milestone.EventDate = date;
        Require(milestone.Save());
    }
    // The codes in the last column are those saved above: 10 for two activities, 20 for the third.
    for (const auto& [code, name, milestone] : {std::tuple("400", "Framing", "10"),
                                                {"500", "Roofing and Siding", "10"},
                                                {"800", "Cabinets and Trim", "20"}}) {
        clsSkeinActivity activity;
        activity.AddNew();
        activity.Activity = code;
        activity.Name = name;
        activity.Milestone = milestone;
        Require(activity.Save());
    }
}
