#pragma once

#include "shared/window/Form.h"

class CodeTree;

// Fields that belong together, as many windows have them. Each is a member of its window:
//
//     RateAndAmount Retainage{Body(), "Retainage", "fldRetainage", &Invoice.RetainageRate,
//                             &Invoice.RetainageAmount, &Invoice.RetainageRateEntered};

// A rate and its amount: whichever the user typed last stays, and gives the other. The label tells which:
// "Sales Tax (%)" or "Sales Tax ($)".
class RateAndAmount {
public:
    // The fields are named name + "Rate" and name + "Amount".
    RateAndAmount(Form& form, const QString& label, const QByteArray& name, Field<double>* rate = nullptr,
                  Field<Money>* amount = nullptr, Field<bool>* byRate = nullptr, double maximum = 100,
                  int decimals = 2);
    RateAndAmount(const RateAndAmount&) = delete;
    RateAndAmount& operator=(const RateAndAmount&) = delete;

    std::function<Money()> Base;   // of which the rate is taken; without it Changed computes the other one
    std::function<void()> Changed; // the user left one of the two: show totals
    void Recalculate();            // the base has changed, or an entry was opened
    bool IsByRate() const { return byRate; }
    void SetByRate(bool rateStays);

    Entry &Rate, &Amount;

private:
    bool Left();
    QString label;
    Field<bool>* kept;
    int decimals;
    bool byRate = true;
};

// A credit memo is told by the colour of its fields' background.
void ColorAsCreditMemo(QWidget& fields, bool isCreditMemo);

// "All invoice dates" or "Invoice dates from … to …", at first the processing date's month up to that date.
class DateRange {
public:
    // The options are named name + "All" and name + "These", the dates name + "From" and name + "To".
    DateRange(Form& form, const QByteArray& name, const QString& all, const QString& from);

    bool IsAll() const { return All.IsChecked(); }
    QDate From() const { return First.Date(); }
    QDate To() const { return Last.Date(); }
    bool Includes(const QDate& date) const { return IsAll() || (date >= From() && date <= To()); }
    // False, said with the problem, when the range ends before it begins; %1 and %2 stand for its dates, %3
    // for "All dates".
    bool Accepts(const QString& problem =
                     QStringLiteral("%1 is after %2.  Please enter a reasonable date range or click '%3'."));
    void Enable(bool enabled = true);

private:
    Form& form;

public:
    Entry &All, &These, &First, &Last;
};

// A date beside its option: a click into it chooses the option. Tab comes to it only while the option is
// chosen, so that who goes through the window changes nothing.
void BelongTo(Entry& option, Entry& date);

// The lines of an address; those without a field are left out. The fields are named prefix + "City" and so
// on.
struct AddressFields {
    Field<QString>*Address1 = nullptr, *Address2 = nullptr, *Address3 = nullptr, *City = nullptr,
    *State = nullptr, *Zip = nullptr, *Contact = nullptr, *Email = nullptr, *Phone = nullptr, *Fax = nullptr,
    *Mobile = nullptr, *Pager = nullptr, *WebPage = nullptr;
};
void AddAddress(Form& form, const QByteArray& prefix, const AddressFields& fields);

// The company's name and address, as on its checks.
void ShowCompany(Form& form);

// When something is due: "Due in 30 days" or "Due on 10 day of the month". Typing a number chooses its
// option.
class PaymentTerm {
public:
    // The options are named "opt" + name + "In" and "On", the numbers "fld" + name + "Days" and "Day".
    PaymentTerm(Form& form, const QByteArray& name, const QString& what, Field<quint8>& days,
                Field<quint8>& day);
    PaymentTerm(const PaymentTerm&) = delete;
    PaymentTerm& operator=(const PaymentTerm&) = delete;
    void Show();
    bool Store(); // false: a day of the month was chosen, and is missing
    Entry& Chosen() const { return On.IsChecked() ? Day : Days; }

private:
    Field<quint8>&StoredDays, &StoredDay;

public:
    Entry &In, &Days, &On, &Day;
};

void TellHowToChoose(Form& form); // several rows of the list below

// What there is on the left, what is chosen of it on the right, and buttons that move the selected rows. They come last
// among the chosen ones; on the left each has its place, so that a range of rows holds what belongs there. Tabs in a
// code or name part it into columns.
class TwoLists {
public:
    // The lists are named "lstAll" and "lstSelected". With an order the chosen ones can be moved up and down.
    TwoLists(Form& form, const QString& all, const QString& chosen, bool ordered = false);

    void Show(const CodeList& all, const QStringList& chosen = {});
    QStringList Chosen() const; // the codes, as they stand
    // What the user has selected on the left and not moved; a row that was selected for him is none.
    QStringList Highlighted() const;
    void Highlight(const QStringList& codes); // in place of the user, on the left
    void TypeIn(Entry& field);                // what is typed there
    void Add();                               // as the button does
    std::function<void()> Changed;

private:
    CodeTree* AddList(Form& form, const char* name, const QString& caption);
    void Move(CodeTree* from, CodeTree* to);
    void Shift(int step);
    CodeTree *left, *right;
};
