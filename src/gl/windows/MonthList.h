#pragma once

#include <QDate>
#include <QListWidget>

class Form;

// The open General Ledger month and the 22 before it, to choose one or, with Shift, a range of them. Months
// count backwards from the open one.
class MonthList : public QListWidget {
public:
    MonthList(const char* name, bool ofRanges);

    // Before a report: when a month was closed meanwhile, the list begins with the new one and the choice
    // stays on the same months, if they are still offered.
    void Refresh();

    int Oldest() const; // -1: none chosen
    int Newest() const;
    void Choose(int newest, int oldest);

private:
    void Fill();
    QDate open;
};
