#pragma once

#include "exchange/NewOrders.h"
#include <optional>

// The job of an estimate with the budgets of its categories.
struct EstimatedJob {
    enum Layouts { Unknown, Quillmark, Other }; // the programs that write it; the others are alike

    QString Job, Name;
    Money Contract;
    Layouts Layout = Unknown;
    struct Category {
        QString Code, Name; // the name may be missing
        Money Budget;
    };
    QList<Category> Categories; // each once
    Money TotalBudget() const;

    // None, with the reason, when the file is not such an export or is damaged anywhere.
    static std::optional<EstimatedJob> Read(const QString& file, QString& problem);

    // Writes it to the books: a job on file keeps what the estimate doesn't tell. With "replace" the budgets of
    // its categories begin anew, else they grow.
    bool Transfer(const QString& job, bool replace) const;
};

// The priced items of an estimate: lines of text, a workbook or an XML document. None, with the reason, when
// the file can't be read.
struct EstimatedItems {
    QList<OrderItem> Items;
    QStringList LeftOut; // each with its place and the reason
    static std::optional<EstimatedItems> Read(const QString& file, QString& problem);
};

// An item on its way to a purchase order, which the user may change.
struct GroupedItem {
    OrderItem Item;
    QString Vendor; // of the order
    int Group = 0;  // those with one number become one order
    Money Amount;
};
// One order for each class, vendor and category.
void ProposeGroups(QList<GroupedItem>& items);
// Why the items can't become orders so; empty when they can.
QString GroupProblem(const QList<GroupedItem>& items);
// An order of each group, as their numbers first occur. All begin like the one given and are described by their
// first item.
QList<NewOrder> OrdersOf(NewOrder order, const QList<GroupedItem>& items,
                         const std::function<QString(const OrderItem& first)>& describe);
