#pragma once

#include "po/clsPOPendingLine.h"
#include "shared/data/OwnedRows.h"

class clsAPInvoice;
class clsAPVendor;
class clsJCJob;

namespace POStatuses {
inline const QString Pending = QStringLiteral("0"), RevisedPending = QStringLiteral("1"),
                     Issued = QStringLiteral("2"), Invoiced = QStringLiteral("3"),
                     Complete = QStringLiteral("4");
}
namespace POTypes {
inline const QString Standard = QStringLiteral("S"), ChangeOrder = QStringLiteral("C"),
                     Variance = QStringLiteral("V");
}
QString POStatusName(const QString& status); // "Revised Pending"
QString POTypeName(const QString& type);     // "Change Order"

// A row of "PO Pending": a purchase order, from its entry to its last invoice.
class clsPOPending : public Record {
public:
    explicit clsPOPending(Database& database = CompanyDatabase())
        : Record(database, "PO Pending", "clsPOPending") {}

    Field<QString> Number{this, "Number", 10, Key<10>};
    Field<QString> POType{this, "Type", 1};   // one of POTypes
    Field<QString> Status{this, "Status", 1}; // one of POStatuses, compared as text
    Field<short> Revision{this, "Revision"};  // the current one; with Number it names its totals
    Field<QString> Vendor{this, "Vendor", 6, Key<6>};
    Field<QString> Region{this, "Region", 15, Key<15>}; // NoRegion
    Field<QString> Description{this, "Description", 50};
    Field<QString> Terms{this, "Terms", 50};
    // The vendor's
    Field<QString> OrderAddress1{this, "Order Address 1", 50};
    Field<QString> OrderAddress2{this, "Order Address 2", 50};
    Field<QString> OrderCity{this, "Order City", 50};
    Field<QString> OrderState{this, "Order State", 2};
    Field<QString> OrderZip{this, "Order Zip", 10};
    // Where the goods go
    Field<QString> ShippingAddress1{this, "Shipping Address 1", 50};
    Field<QString> ShippingAddress2{this, "Shipping Address 2", 50};
    Field<QString> ShippingAddress3{this, "Shipping Address 3", 50};
    Field<QString> ShippingCity{this, "Shipping City", 50};
    Field<QString> ShippingState{this, "Shipping State", 2};
    Field<QString> ShippingZip{this, "Shipping Zip", 10};
    Field<QDate> DateIssued{this, "Date Issued"}; // last time
    Field<QString> WhoIssued{this, "Who Issued", 50};
    Field<QString> Buyer{this, "Buyer", 15};
    Field<QString> ShippedVia{this, "Shipped Via", 20};
    Field<QString> FreightBoard{this, "Freight Board", 20}; // F.O.B.
    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> Category{this, "Category", 6, Key<6>}; // for lines entered without one
    Field<QString> Class{this, "Class", 1};               // one of CostClassLetters
    Field<int> GLAccount{this, "GL Account"};             // for the payables lines drawn on it
    Field<bool> OverwriteCatalog{this, "Overwrite Catalog"};
    // Codes of permanent remarks with the order's own texts
    Field<QString> Remark1{this, "Remark1", 6};
    Field<QString> RemarkName1{this, "Remark Name1", 50};
    Field<QString> Remark2{this, "Remark2", 6};
    Field<QString> RemarkName2{this, "Remark Name2", 50};
    Field<QString> Remark3{this, "Remark3", 6};
    Field<QString> RemarkName3{this, "Remark Name3", 50};
    Field<QString> Remark4{this, "Remark4", 6};
    Field<QString> RemarkName4{this, "Remark Name4", 50};
    Field<bool> IsComplete{this, "Is Complete"};    // no more invoices are expected
    Field<QString> FormName{this, "Form Name", 15}; // report template, "Pozf525.rpt"
    Field<QString> QuotationForm{this, "Quotation Form", 15};
    Field<QString> MemoField{this, "Memo Field"};
    Field<QDate> DeliveryDate{this, "Delivery Date"};
    Field<QString> IsProcessed{this, "Is Processed", 1}; // "1" once issued, "0" while it waits for that
    Field<bool> IsPrinted{this, "Is Printed"};           // since the last issue
    Field<Money> OriginalNet{this, "Original Net"};      // as entered
    Field<QDate> DateEntered{this, "Date Entered"};
    Field<QString> WhoEntered{this, "Who Entered", 50};
    Field<QDate> LastUpdated{this, "Last Updated"};
    Field<QString> UserName{this, "User Name", 50};
    Field<bool> OverrunBudget{this, "Overrun Budget"}; // may go over the budgets of its categories
    Field<QString> AllowanceEstimate{this, "Allowance Estimate",
                                     1}; // "A" allowance, "E" estimate, "C" confirmed
    Field<QString> VarianceReason{this, "Variance Reason", 6};
    Field<QString> VarianceResolution{this, "Variance Resolution", 6};
    Field<QString> FutureUse{this, "Future Use", 50};
    // By its last invoice, or as the rest was cancelled: what is ordered follows its invoices (EndedOrder), until it
    // is revised.
    Field<bool> Ended{this, "Ended"};

    // One that is complete waits no more, but does again when a deleted invoice opens it.
    bool WaitsForIssue() const { return IsProcessed() == u"0" && Status() != POStatuses::Complete; }
    static inline const QString Waiting = QStringLiteral(R"(("Is Processed" = '0' AND Status < '4'))"),
                                Issued = QStringLiteral(R"(("Is Processed" = '1' OR Status = '4'))");

    // In memory, from the first use until another order is read
    OwnedRows<clsPOPendingLine> Lines{this};
    clsPORevisions& PORevision(); // the current one; a new row when it is missing

    // Brings the stored order up to date when a payables invoice is posted, taken back, or changed: then both
    // are given, as it was and as it is. One that bills none of its lines, as it was meant for a former order
    // of that number, changes nothing.
    void UpdateInvoicedTotals(clsAPInvoice* taken, clsAPInvoice* posted);
    // Complete is an order that the user has ticked so, and without open lines one that is billed or has ended;
    // one of which nothing is billed has the status from before.
    void UpdateStatus();
    bool HasOpenLines();
    // Around a change of what is ordered or billed of the stored order: what it has committed and its status
    // follow. One that was ticked as complete, although lines are open or nothing is ordered, stays so.
    void BeginChange();
    void EndChange();

    // After a change of lines or rates: the amounts of both follow, in memory.
    void UpdateAmounts();

    // What a new vendor or job brings along: the address, terms and discount, or the destination and the
    // account. A discount other than the former vendor's, which the totals name, was agreed and stays.
    void TakeVendor(const clsAPVendor& vendor, clsPORevisions& totals);
    // With the former job, only what still is as that one brought it.
    void TakeJob(const clsJCJob& job, const clsJCJob* former = nullptr);

    // What its totals and its row in the number log repeat of it
    void PassTo(auto& summary) const {
        summary.POType = POType();
        summary.Revision = Revision();
        summary.Vendor = Vendor();
        summary.Buyer = Buyer();
        summary.Job = Job();
    }

    // Gives a new order its first state: pending, entered today by this user.
    void Begin();
    // Stores the order as it is in memory with its lines, its totals and its row in the number log, marked as
    // changed by the user today. Errors are thrown: it is part of a transaction.
    void SaveWhole();
    bool Save() { // without its lines, which must be as they were read
        Q_ASSERT(!Lines.AreChanged());
        return Record::Save();
    }

protected:
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"Number"});
        layout.Index("ByJob", {"Job", "Number"});
    }
    void Loaded() override;

private:
    OrderCharges Charges(); // as the totals have them

    std::unique_ptr<clsPORevisions> revision;
};

// Whoever changes a stored order brings its row in the number log up to date with this, inside the same
// transaction.
void WriteNumberLog(clsPOPending& order);
