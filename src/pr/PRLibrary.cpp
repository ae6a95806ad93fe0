#include "pr/PRLibrary.h"

#include "shared/values/RangeList.h"

bool CraftInParse(const QString& list, const QString& craft) {
    return KeyInRangeList(list, craft, 4);
}

QString FormatSSN(const QString& number) {
    QString digits;
    for (const QChar character : number)
        if (character >= u'0' && character <= u'9') digits += character;
    if (digits.isEmpty()) return {};
    digits = digits.rightJustified(9, u'0').right(9);
    return digits.left(3) + u'-' + digits.mid(3, 2) + u'-' + digits.mid(5);
}

bool IsValidStateCode(const QString& code, bool allowEmpty) {
    if (code.isEmpty()) return allowEmpty;
    return std::any_of(States.begin() + 1, States.end(),
                       [&](const State& state) { return code == QLatin1String(state.Code); });
}

CodeList StateList() {
    CodeList list;
    for (size_t i = 1; i < States.size(); ++i)
        list.append({QString::fromLatin1(States[i].Code), QString::fromLatin1(States[i].Name)});
    return list;
}

static bool HasRows(const char* table) {
    return !CompanyDatabase()
                .QueryValue(QStringLiteral(R"(SELECT 1 FROM "%1" LIMIT 1)").arg(QLatin1String(table)))
                .IsNull();
}

bool AnyEmployeeOnFile() {
    return HasRows("PR Employees");
}

bool AnyDeductionOnFile() {
    return HasRows("PR Deductions");
}
