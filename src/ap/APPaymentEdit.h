#pragma once

#include "shared/values/Money.h"
#include <QDate>
#include <QList>

class APInvoiceEdit;

// The checks that pay the invoice being entered, and how much of each goes to which line. The invoice gets
// them, in memory, by Accept. What is refused is said by this class.
class APPaymentEdit {
public:
    explicit APPaymentEdit(APInvoiceEdit& entry);

    struct Line {
        short Number;
        QString Cost; // "200/100/S"
        int Account;
        Money Net; // to be paid in all
    };
    struct Payment {
        int Check = 0;
        QDate Date;
        Money Amount, Discount;
        QList<Money> Parts; // by line
        QList<Money> Lost;  // discount, by line
        bool operator==(const Payment&) const = default;
    };
    QList<Line> Lines;
    QList<Payment> Payments;

    Money Paid() const;
    Money DiscountsTaken() const;
    Money Unpaid(qsizetype line) const;
    Money Unpaid() const;                          // of the lines with an account,
    Money PaidOnLines(const Payment& check) const; // and what a check pays of them

    QDate DateOfCheck(int number) const; // when it was written to the vendor; else none
    QDate KeptDate(int number) const;    // the same, but none while only this invoice has reserved it
    // False, said, when the payment's check keeps another date.
    bool ChangeDate(qsizetype payment, const QDate& date);
    // Whether the payment may go from its check to another one; asks. A new payment comes after the last.
    enum Answer { Accepted, Refused, Restore }; // Restore: the former number stays
    Answer ChangeCheck(qsizetype payment, int number);
    bool MayDelete(qsizetype payment); // asks
    // Spreads the amount over the lines when it pays all of them, or one, in full; the discount follows.
    void SetAmount(qsizetype payment, Money amount);

    bool IsChanged() const { return Payments != former; }
    bool Accept();

private:
    Money UnpaidBesides(qsizetype payment, qsizetype line) const; // before that payment
    Money DiscountFor(Money amount) const;
    QDate ProposedDate() const;
    bool MayLeaveCheck(const Payment& payment, const QString& before) const;
    bool Validate() const;
    bool MayChangeCleared() const; // asks

    APInvoiceEdit& entry;
    QList<Payment> former;
};
