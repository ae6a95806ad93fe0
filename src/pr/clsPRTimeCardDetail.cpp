#include "pr/clsPRTimeCardDetail.h"

#include "jc/JobUse.h"

void clsPRTimeCardDetail::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Employee", "Process", "Counter"});
    layout.BelongsTo("PR Time card header", {"Employee", "Process"});
}

const QStringList& WeekdayField::Names() {
    static const QStringList names{QStringLiteral("Sunday"),   QStringLiteral("Monday"),
                                   QStringLiteral("Tuesday"),  QStringLiteral("Wednesday"),
                                   QStringLiteral("Thursday"), QStringLiteral("Friday"),
                                   QStringLiteral("Saturday")};
    return names;
}

int WeekdayField::Number(const QString& typed) {
    static const QList<QStringList> days{
        {QString()},
        {QStringLiteral("SUN"), QStringLiteral("SU"), QStringLiteral("1")},
        {QStringLiteral("MON"), QStringLiteral("MO"), QStringLiteral("M"), QStringLiteral("2")},
        {QStringLiteral("TUE"), QStringLiteral("TU"), QStringLiteral("3")},
        {QStringLiteral("WED"), QStringLiteral("WE"), QStringLiteral("W"), QStringLiteral("4")},
        {QStringLiteral("THU"), QStringLiteral("TH"), QStringLiteral("5")},
        {QStringLiteral("FRI"), QStringLiteral("FR"), QStringLiteral("F"), QStringLiteral("6")},
        {QStringLiteral("SAT"), QStringLiteral("SA"), QStringLiteral("7")}};
    const QString start = UpperCase(typed).left(3);
    for (int day = 0; day < days.size(); ++day)
        if (days[day].contains(start)) return day;
    return -1;
}

// The time cards of a payroll wait until its checks are confirmed.
static const UsesJobs waiting(UsesJobs::WaitingEntries, R"(
    SELECT DISTINCT 'time card of ' || trim(Employee) FROM "PR Time Card Detail"
        WHERE Process IN (1, (SELECT iif("Starting check" = 0, Process, 1) FROM "PR History"
                              ORDER BY Process DESC LIMIT 1))
            AND Job = ?1 AND ?2 IN ('', Category))");
