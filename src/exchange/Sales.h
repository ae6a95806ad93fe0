#pragma once

#include "exchange/Estimates.h"
#include "exchange/XmlFile.h"

// A job that a sales system has sold, with what is to be bought for it.
struct SalesJob {
    QString Project, ProjectName, Job, Name;
    double TaxRate = 0; // percent
    int WIPAccount = 0; // of its orders; the user chooses it
    XmlElement Source;  // its other data
    QList<GroupedItem> Items;
    struct Plan {
        Money Budget;
        QDate Start, Finish;
    };
    QList<Plan> Plans; // of the items

    void ShowAmounts(); // of the items, at the job's tax rate
};
struct SalesDocument {
    int Company = 0;
    QList<SalesJob> Jobs;
    QStringList Damaged; // what can't be taken over
    static SalesDocument Read(const XmlElement& root);
};

// Creates the projects, jobs and categories that are missing, and the purchase orders; all of it or nothing.
// The numbers of the orders go to the list.
bool TakeOver(const QList<SalesJob>& jobs, QStringList& orders);
