#pragma once

#include "po/VarianceCodes.h"
#include "po/clsPOPending.h"
#include "shared/data/EditSession.h"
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

    // Another user has saved an order under the typed number of this new one, which can then get another.
    bool IsNumberTaken() const;
    bool Renumber(const QString& number);

    int NextLineNumber();
    // A line of which invoices bill a part, waiting ones too, stays; says so.
    bool MayDelete(const clsPOPendingLine& line) const;
    // After a change of lines or rates: all amounts follow. More ordered on a billed order opens it again.
    void UpdateTotals();
    // After another job was chosen for an order not yet issued: address, account and sales tax that still are as
    // the former one brought them follow.
    void FollowJob(const QString& former);
    // After another category was chosen: asks whether the lines in the former one go along. True when they did.
    bool FollowCategory(const QString& former);
    // After one of the amounts Tax, Freight or Discount was typed: its rate follows. Freight stays so, unless all
    // lines are free: then every amount is emptied.
    void UpdateRate(Field<double>& rate, Money amount);

    // What the catalog gives a line, at the vendor's price where there is one. Nothing: no such item.
    struct CatalogItem {
        QString Name, Unit;
        double Quantity;
        Money UnitCost, ExtendedCost;
    };
    std::optional<CatalogItem> FromCatalog(const QString& division, const QString& item,
                                           double quantity) const;

    RemarkCodes Remarks; // those added here are stored with the order

    // Fills in what may be left out and names, after a message, the first thing that keeps the order from
    // being saved.
    enum Part { Nothing, Vendor, Job, Category, Account, Class, FormName, QuotationForm, Details };
    Part Missing();
    // Whether the order has lines without a category, although the job has categories.
    bool ChargesNoJob();

    // Closes the order when it was saved; refused it stays open.
    bool Save();
    bool RefusedOverBudget = false; // the last time: OverrunBudget allows it
    // Closes the order in any case; false when it may not go.
    bool Delete();

private:
    static bool WhileOthersWait(const std::function<bool()>& open);
    bool Read(const QString& number);
    bool Begin(const QString& number);
    bool Load(const QString& number);
    void WriteOrder(clsPOPending& order);
    QStringList OverBudget(const clsPOPending& order, clsPOPending& before);
    void RenumberLines(const QString& number);
    void MoveLines(const clsPOPending& order, clsPOPending& before);
    void UpdateLines(const clsPOPending& order);
    void WriteRevision(const clsPOPending& order, int previous);

    QList<Money> Goods(); // what each line costs
    bool IsFree();
    void ReadBilled(clsPOPending& stored);
    void FollowSum(clsPOPendingLine& line) const;
    bool IsMoreToCome(const QString& number);

    struct BilledLine { // as it is stored
        double Quantity;
        QString Unit;
        Money ExtendedCost;
        bool IsOneSum, GoesBySum;
        Money Billed; // by all invoices
    };
    QMap<int, BilledLine> billed;
    bool isOpen = false, isNew = false;
    bool hasOpenLines = false; // at the last look
    bool isReopened = false;   // as more was ordered
    int lastBilledLine = 0;
    QList<Values> opened; // the order as the company held it then
};

// Names those of the categories that the job lacks; nothing when it has all.
QString LacksCategories(const QString& job, const QStringList& categories);
