#pragma once

#include "pr/PRFields.h"

// 1 Sunday … 7 Saturday, typed and shown by name; 0: no day. "Mo", "M", "Monday" and "2" are the same; what
// stands for no day leaves it as it is.
class WeekdayField : public Field<short> {
public:
    using Field::Field;
    using Field::operator=;
    static const QStringList& Names();       // from Sunday on
    static int Number(const QString& typed); // -1: no day
    QString Text() const override { return Names().value(value - 1); }
    void SetText(const QString& typed) override {
        if (Number(typed) >= 0) *this = short(Number(typed));
    }
};

// A row of "PR Time Card Detail": where hours of a time card went. The calculation fills in what they pay.
class clsPRTimeCardDetail : public Record {
public:
    explicit clsPRTimeCardDetail(Database& database = CompanyDatabase())
        : Record(database, "PR Time Card Detail", "clsPRTimeCardDetail") {}

    Field<QString> Employee{this, "Employee", 6, Key<6>}; // with Process the card's key
    Field<int> Process{this, "Process"};
    Field<int> Counter{this, "Counter"};        // the card numbers its lines
    Field<QString> Job{this, "Job", 6, Key<6>}; // none for overhead
    Field<QString> Category{this, "Category", 6, Key<6>};
    Field<QString> Class{this, "Class", 1, UpperCase}; // one of CostClassLetters
    Field<double> RegularHours{this, "Regular hours", Hours};
    Field<double> OvertimeHours{this, "Overtime hours", Hours};
    Field<double> PremiumHours{this, "Premium hours", Hours};
    Field<QString> Craft{this, "Craft", 4, Key<4>}; // whose rates apply
    Field<double> Units{this, "Units", Limits{0, 0, 2}};
    WeekdayField Day{this, "Day", Limits{0, 9}};
    Field<int> Account{this, "Account"}; // that bears the pay
    Field<QString> State{this, "State", 2, UpperCase};
    Field<int> StateWithholdingAccount{this, "State withholding account"};
    Field<int> StateSUTAccount{this, "State SUT account"};
    Field<int> StateSDIAccount{this, "State SDI account"};
    Field<QString> LocalTax{this, "Local", 4};
    Field<Money> RegularPay{this, "Regular pay"};
    Field<Money> OvertimePay{this, "Overtime pay"};
    Field<Money> PremiumPay{this, "Premium pay"};

    double TotalHours() const { return FNR(RegularHours() + OvertimeHours() + PremiumHours(), 2); }
    Money TotalPay() const { return RegularPay() + OvertimePay() + PremiumPay(); }

    // The slot of a pay item's amounts (clsPRDeductionDetail) that the line counts in.
    int DaySlot() const { return Day() <= 7 ? Day() : 0; }

protected:
    void Describe(TableLayout& layout) const override;

private:
    static constexpr Limits Hours{-99999999.99, 999999999.99, 2};
};
