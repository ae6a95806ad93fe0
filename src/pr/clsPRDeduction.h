#pragma once

#include "pr/PRFields.h"
#include "pr/PayPeriods.h"
#include <optional>

class clsPRDeductionDetail;
class clsPREmployee;
class clsPRHistory;
class clsPRTimeCardDetail;
class clsPRTimeCardHeader;

// The taxes whose wages a pay item changes, as bits.
namespace Taxes {
enum Bits {
    Federal = 1,
    FICA = 2,
    Medicare = 4,
    State = 8,
    Local = 16,
    FUTA = 32,
    SUTA = 64,
    SDI = 128,
    x401k = 256,
    All = 511
};
}

// A row of "PR Deductions": a deduction, a pay or an employer's contribution that the company has defined and
// assigns to employees.
class clsPRDeduction : public Record {
public:
    explicit clsPRDeduction(Database& database = CompanyDatabase())
        : Record(database, "PR Deductions", "clsPRDeduction") {}

    Field<QString> Deduction{this, "Deduction", 6, Key<6>};
    ItemState State{this};
    Field<QString> Name{this, "Name", 50};
    Field<QString> Func{this, "Function", 2, UpperCase}; // "MD" deduction, "MP" pay, "EC" contribution
    // "EP" every period, "OT" this period only, "SA" kept only. "OP": an "OT" that some employees have got and
    // others are still to get.
    Field<QString> Frequency{this, "Frequency", 2, UpperCase};
    Field<QString> Method{this, "Method", 1, UpperCase}; // "F" flat, "P" percent of pay, "H" an hour
    Field<double> Amount{this, "Amount", Limits{0, 0, 3}};
    Field<int> CreditAccount{this, "Credit account"};
    Field<int> DebitAccount{this, "Debit account"};
    Field<QString> JobParse{this, "Job parse"}; // range lists that a line must meet
    Field<QString> CatParse{this, "Category parse"};
    Field<QString> ClassParse{this, "Class parse"};
    Field<QString> PostJob{this, "Posting job", 6, Key<6>};
    Field<QString> PostCat{this, "Posting category", 6, Key<6>};
    Field<QString> PostClass{this, "Posting class", 1};
    Field<QString> CraftParse{this, "Craft parse"};
    Field<Money> StartGross{this, "Starting gross"};
    Field<Money> EndGross{this, "Ending gross"};
    Field<Money> Cutoff{this, "Cutoff"};               // 0: none
    Field<QString> Reset{this, "Reset", 1, UpperCase}; // its span: "E" period, "M", "Q", "A" year, "N" never
    Field<short> W2Box{this, "W-2 box"};
    Field<QString> IRSCode{this, "IRS code", 10};
    Field<int> OnPay{this, "Computed on pay"};
    Field<int> Taxable{this, "Taxable"};            // ask TaxBits
    Field<int> AddTax{this, "Add to tax"};          // the withholding that it adds to; 0: none
    Field<int> FirstProcess{this, "First process"}; // the first that counts for an "OT" or "OP"

    // A pay counts as wages of these taxes; a deduction is taken after them and lowers the wages of the rest.
    int TaxBits() const { return Taxable() & Taxes::All; }
    int AddTaxBits() const { return AddTax() & Taxes::All; }
    bool IsPostedWithTax() const { return Func() == u"MD" && AddTaxBits() != 0; }
    // Whether the employer's taxes are spread over it too.
    bool ChangesWages() const { return Func() == u"MP" ? TaxBits() != 0 : Func() == u"MD" && TaxBits() == 0; }
    bool IsLocalTax() const { return Func() == u"MD" && AddTaxBits() == Taxes::Local; } // never withheld

    // Whether it matters for wages by which taxes it is counted. Deferrals are told by the card.
    bool HasTaxability() const {
        return Func() == u"MP" || (Func() == u"MD" && AddTaxBits() != Taxes::x401k);
    }

    // The item as a check was calculated with it, also when it has been changed or deleted since. False: not known.
    bool ReadTaken(const clsPRDeductionDetail& detail);
    // The wages told of the checks from this date on, and of those that wait for the printer, go by the item's
    // present taxability. Their postings stay.
    void CorrectWages(const QDate& since);

    QString NameOrCode() const { return Name().isEmpty() ? Deduction().trimmed() : Name(); }
    // What is to be entered before payroll can take it, as for some that older books have brought; empty: nothing
    QString Problem() const;

    // Whether the run takes it from the employee, in the pass before taxes or in the one after them. The
    // detail is what the run has computed so far.
    bool IsTimeToPay(const clsPRHistory& run, const QString& employee, bool beforeTaxes,
                     const clsPRDeductionDetail& detail);
    // False for one that is only kept on file, or whose one period is over for the employee.
    bool IsInUse(const clsPRHistory& run, const QString& employee);
    // Each employee gets an item for this period only once, by payroll or by hand. For him it ends with the first
    // period for which a payroll has given it to those who are paid as often. Once a run is posted, this ends the
    // items that nobody is still to get. Who has missed one is then given: "Bonus of 09/10/2010: Ann Miller".
    QStringList EndOneTimeItems(const clsPRHistory& run);
    // One that is limited to jobs, categories or classes applies to single lines of the card.
    bool IsForLines() const { return !(JobParse() + CatParse() + ClassParse()).trimmed().isEmpty(); }
    // A flat amount for the pay period. What follows from hours, pay or lines comes with each check.
    bool IsOncePerPeriod() const { return Method() == u"F" && !IsForLines(); }
    bool IsTimeToPayDetail(const clsPRTimeCardDetail& line) const;
    // Taken within the span of the cutoff, the run's own detail included.
    Money AmountToDate(const clsPRHistory& run, const QString& employee, const clsPRDeductionDetail& detail);
    Money CountedForGood(const QString& employee); // towards a cutoff that is never reset; none: 0
    // Adds what it comes to, on the whole card or on one of its lines, to the detail and its postings. The cutoff
    // and the net pay that is left limit it. Of what is due once for the period, earlier checks have taken a part.
    void Calculate(const clsPRTimeCardHeader& card, const clsPRHistory& run, clsPRDeductionDetail& detail,
                   Money& netPay, Money taken = {});
    void CalculateDetail(const clsPRHistory& run, const clsPRTimeCardDetail& line,
                         clsPRDeductionDetail& detail, Money& netPay);
    // The same for an amount that was typed, which nothing limits. Lines that it applies to share it by their
    // pay.
    void TakeTyped(Money amount, clsPRTimeCardHeader& card, clsPRDeductionDetail& detail);
    bool TakenThisYear(int year); // by any employee's check
    QDate LastCheckDate();        // of the checks that have it; none: no such check
    bool TakenEver();
    bool TakenByWaitingPayroll(); // whose checks are not confirmed yet

    // In the order in which they are calculated; without an employee all that are on file.
    CodeList DeductionList(const QString& employee = {});
    void AssignDeduction(const QString& employee, const QStringList& deductions); // in place of the former
    // The same for a user who was shown those before; what others have done to them meanwhile stays.
    void ChangeAssigned(const QString& employee, const QStringList& shown, const QStringList& chosen);

protected:
    bool SaveAt(Bookmark at) override;
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Deduction", "State"}); }
    // "=" with the code alone reads the item for all states.
    bool ReadKeys(const char* operation, const Values& keys) override {
        const bool isCode = keys.size() == 1 && qstrcmp(operation, "=") == 0;
        return Record::ReadKeys(operation, isCode ? keys + Values{QString()} : keys);
    }
    bool DeleteKeys(const Values& keys) override; // and its assignments

private:
    bool IsOneTime() const { return Frequency() == u"OT" || Frequency() == u"OP"; }
    int OneTimeSince(const clsPRHistory& run) const; // the first process that counts
    // The period of a one-time item for those who are paid that often; none: no payroll has given it to them yet.
    std::optional<PayPeriod> OneTimePeriod(int payPeriods, int since) const;
    // Whether he has got it since, or before it for that period, then maybe only by hand.
    bool IsGiven(const clsPREmployee& employee, const PayPeriod& period, int since, bool byPayroll) const;

    // What it is computed on
    struct Basis {
        double Regular, Overtime, Premium, Hours;
        Money Pay, TotalPay;
    };
    static Basis BasisOf(const clsPRTimeCardHeader& card);
    static Basis BasisOf(const clsPRTimeCardDetail& line);
    static void AddBasis(const Basis& basis, double share, int slot, clsPRDeductionDetail& detail);
    void PostLine(const clsPRTimeCardDetail& line, Money amount, clsPRDeductionDetail& detail) const;
    Money Take(const Basis& basis, const clsPRHistory& run, int slot, clsPRDeductionDetail& detail,
               Money& netPay, Money taken = {});
};

// A row of "PR Deduction Assignment".
class clsPRDeductionAssignment : public Record {
public:
    explicit clsPRDeductionAssignment(Database& database = CompanyDatabase())
        : Record(database, "PR Deduction Assignment", "clsPRDeductionAssignment") {}

    Field<QString> Employee{this, "Employee", 6, Key<6>};
    Field<short> Priority{this, "Priority"}; // the order of calculation, from 0
    Field<QString> Deduction{this, "Deduction", 6, Key<6>};
    ItemState State{this};

    template <class... Keys> bool ReadByDeduction(const char* operation, const Keys&... keys) {
        return ReadBy("By deduction", operation, keys...); // deduction, employee
    }
    void DeleteAll(const QString& employee);

protected:
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"Employee", "Priority", "Deduction", "State"});
        layout.Index("By deduction", {"Deduction", "Employee"});
    }
};
