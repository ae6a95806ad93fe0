#pragma once

#include "gl/InvoiceMonths.h"
#include <gtest/gtest.h>
#include <map>
#include <set>

// The months in which invoices were entered, as a test follows them from run to run: none may change what an earlier
// month has of its invoice.
class EntryMonths {
public:
    EntryMonths(const char* source, const char* processed) : source(source), processed(processed) {}

    void Follow(const QDate& date, const std::function<void()>& run) {
        const std::set<Key> invoices = OnFile();
        std::erase_if(entered, [&](const auto& invoice) { return !invoices.contains(invoice.first); });
        const std::map<std::pair<Key, QDate>, Money> before = Invoiced();
        run();
        for (const Key& key : OnFile())
            if (!invoices.contains(key)) entered[key] = QDate(date.year(), date.month(), 1);
        std::map<std::pair<Key, QDate>, Money> changes = Invoiced();
        for (const auto& [place, amount] : before) changes[place] -= amount;
        for (const auto& [place, change] : changes)
            if (const auto month = entered.find(place.first);
                change && month != entered.end() && invoices.contains(place.first)) {
                EXPECT_GE(place.second, month->second) << place.first.second.toStdString();
                corrections += month->second > date;
            }
    }
    int Moved() const { return corrections; } // to a later month than that of their run

private:
    using Key = std::pair<QString, QString>;

    std::set<Key> OnFile() const {
        std::set<Key> keys;
        for (const Values& row : CompanyDatabase().Query(QLatin1String(processed)))
            keys.insert({row[0].ToText(), row[1].ToText()});
        return keys;
    }
    std::map<std::pair<Key, QDate>, Money> Invoiced() const {
        std::map<std::pair<Key, QDate>, Money> months;
        clsInvoiceMonth row;
        for (const clsInvoiceMonth& month : Each(row, "PrimaryKey", source))
            months[{{month.Owner(), month.Invoice()}, month.Month()}] = month.Invoiced();
        return months;
    }

    const char *source, *processed;
    std::map<Key, QDate> entered;
    int corrections = 0;
};

// What an invoice goes through in the first days of a month while the one before is still worked on, and what both have
// of it after each step.
struct MonthStep {
    // Reassign: to another job; Redate: to the day of the run; Remove: as a paid item
    enum { Enter, Change, Reassign, Redate, Delete, Remove } What;
    double Amount;
    bool IsEarly; // processed with a date of the former month
    double Former, Present;
    bool IsMoved = false; // by the run to the later month, which it tells when that has an effect

    QDate Day(const QDate& former, const QDate& present) const { return IsEarly ? former : present; }
    // What the run tells, with the months as they are named
    QString Told(const char* former, const char* invoice) const {
        return (What == Redate
                    ? QStringLiteral("These stay where they were processed:")
                    : QStringLiteral("since %1 doesn't have the invoice:").arg(QLatin1String(former))) +
               QStringLiteral("\n\n") + QLatin1String(invoice);
    }
};
inline const MonthStep MonthSteps[] = {
    {MonthStep::Enter, 900, false, 0, 900},
    {MonthStep::Change, 950, true, 0, 950, true},
    {MonthStep::Change, 0, true, 0, 950}, // its description
    {MonthStep::Redate, 0, true, 0, 950, true},
    {MonthStep::Change, 0, true, 0, 950}, // told once
    {MonthStep::Redate, 0, false, 0, 950},
    {MonthStep::Reassign, 0, true, 0, 950, true},
    {MonthStep::Delete, 0, true, 0, 0, true},
    {MonthStep::Enter, 5000, false, 0, 5000},
    {MonthStep::Delete, 0, true, 0, 0, true},
    {MonthStep::Enter, 5000, true, 5000, 0}, // it has moved
    {MonthStep::Change, 5100, false, 5000, 100},
    {MonthStep::Change, 5300, true, 5200, 100},
    {MonthStep::Delete, 0, false, 5200, -5200},
    {MonthStep::Enter, 700, false, 5200, -4500}, // another one, of this month
    {MonthStep::Change, 800, true, 5200, -4400, true},
    {MonthStep::Delete, 0, true, 5200, -5200, true},
    {MonthStep::Enter, 300, true, 5500, -5200},
    {MonthStep::Remove, 0, true, 5500, -5200},
    {MonthStep::Enter, 40, false, 5500, -5160},
    {MonthStep::Change, 50, true, 5500, -5150, true},
};
