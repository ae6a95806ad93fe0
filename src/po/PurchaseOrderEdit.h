#pragma once

#include "po/clsPOPending.h"
#include "shared/data/EditSession.h"
#include <QMap>
#include <optional>

// One purchase order as its window edits it: the books change with Save only. The window binds its fields to
// the records and asks the questions; this class says itself why it refuses something.
class PurchaseOrderEdit {
public:
    PurchaseOrderEdit();

    EditSession Session;
    clsPOPending Order;    // the open order; PORevision and Lines are not for use here
    clsPOPendingLine Line; // one of its lines at a time
    clsPORevisions Totals; // gross to discount, as the window shows them

    // Opens the order of that number. One that is not on file begins a new order, whose number the system may
    // replace by its own. False when orders are numbered by job: OpenForJob then begins it.
    bool Open(const QString& number);
    bool OpenForJob(const QString& job);
    bool IsOpen() const { return isOpen; }
    bool IsNew() const { return isNew; }
    void Close(); // forgets the changes

    int NextLineNumber();
    void UpdateTotals(); // after a change of lines or rates: all amounts follow them
    // After one of the amounts Tax, Freight or Discount was typed: its rate follows.
    void UpdateRate(Field<double>& rate, Money amount);

    // What the catalog gives a line, at the vendor's price where there is one. Nothing: no such item.
    struct CatalogItem {
        QString Name, Unit;
        double Quantity;
        Money UnitCost, ExtendedCost;
    };
    std::optional<CatalogItem> FromCatalog(const QString& division, const QString& item,
                                           double quantity) const;

    // Variance codes and remarks, with those added here; they are stored with the order.
    bool HasRemark(int type, const QString& code) const;
    void AddRemark(int type, const QString& code, const QString& text);

    // Fills in what may be left out and names, after a message, the first thing that keeps the order from
    // being saved.
    enum Part { Nothing, Vendor, Job, Category, Account, Class, FormName, QuotationForm, Details };
    Part Missing();

    // Closes the order when it was saved, and also when its categories are over budget. Refused for another
    // reason it stays open.
    bool Save();
    // Closes the order in any case; false when it may not go.
    bool Delete();

private:
    bool Begin(const QString& number);
    bool Load(const QString& number);
    void WriteOrder(clsPOPending& order);
    bool IsOverBudget(const clsPOPending& order);
    void ReleaseLines(const clsPOPending& order);
    void UpdateLines(const clsPOPending& order);
    void WriteRevision(const clsPOPending& order, int previous);
    void WriteRemarks(const clsPOPending& order);

    bool isOpen = false, isNew = false;
    int lastBilledLine = 0;
    QList<Values> opened; // the order as the company held it then
    QMap<std::pair<int, QString>, QString> addedRemarks;
};
