#pragma once

#include "ap/clsAPLine.h"

class clsAPVendor;

struct APInvoiceKey {
    QString Vendor, Invoice;
    int Type;
};

// A row of "AP Invoices": an invoice or a credit memo of a vendor. The processed one has Type 1. What users
// enter or change is a pending copy of Type 0, whole, with lines and payments of its own, which waits for the
// invoice process. Lines and payments follow the key of their invoice and go with it.
//
// All amounts of a credit memo are stored negated, those of its lines and payments too; nothing else marks
// it.
class clsAPInvoice : public Record {
public:
    explicit clsAPInvoice(Database& database = CompanyDatabase())
        : Record(database, "AP Invoices", "clsAPInvoice") {}

    enum Types { Pending, Processed };

    Field<QString> Vendor{this, "Vendor", 6, NormalizeVendorCode};
    Field<QString> Invoice{this, "Invoice", 10, NormalizeInvoiceCode};
    Field<quint8> InvType{this, "Type"};
    Field<QString> PO{this, "PO", 10, Key<10>}; // the purchase order that it draws on
    Field<QString> VendorReference{this, "Vendor reference", 10};
    Field<bool> Paid{this, "Paid"}; // in full
    Field<bool> Hold{this, "Hold"}; // do not pay
    // What was due has been paid all the same: only a void of its check brings the mark back.
    bool IsHoldUsedUp() { return Hold() && Paid() && !Payments().empty(); }
    // What the process does with a pending copy; Drop takes it out unposted
    static constexpr const char *Add = "0", *Change = "1", *Remove = "2", *Drop = "9";
    Field<QString> Operation{this, "Operation", 1};
    Field<QString> Description{this, "Description", 50};
    Field<QDate> InvoiceDate{this, "Invoice date"};
    Field<QDate> DiscountExpires{this, "Discount expires"}; // the last day for the discount
    Field<QDate> PayDate{this, "Pay date"};                 // due date
    Field<Money> Gross{this, "Gross"};
    Field<Money> Adjustment{this, "Adjustment"};
    Field<Money> WorkersComp{this, "Workers Comp"};           // withheld
    Field<Money> GeneralLiability{this, "General Liability"}; // withheld
    // Discount and retainage: the one that was entered, percentage or amount, gives the other
    Field<double> DiscountRate{this, "Discount rate"};
    Field<Money> DiscountAmount{this, "Discount amount"};
    Field<bool> DiscountRateEntered{this, "Discount rate entered"};
    Field<double> RetainageRate{this, "Retainage rate"};
    Field<Money> RetainageAmount{this, "Retainage amount"};
    Field<bool> RetainageRateEntered{this, "Retainage rate entered"};
    Field<bool> ManualCheck{this, "Manual check"}; // entered with a quick check
    Field<QString> EnteredBy{this, "Entered by", 50};
    Field<QDateTime> EnteredAt{this, "Entered at"};
    Field<QDate> DateProcessed{this, "Date Processed"};
    Field<bool> EndsOrder{this, "Ends PO"}; // entered as its last invoice

    // In memory, from the first use until another invoice is read; a save of the invoice gives them its key.
    OwnedRows<clsAPLine> Lines{this};
    OwnedRows<clsAPPayment> Payments{this};
    short NextLineNumber(); // after the highest in memory

    // Empties it for a new invoice by the vendor's terms, which is to wait for the process.
    void Begin(const clsAPVendor& vendor, const QString& number);
    // Stores the invoice with its lines, their payments and its payments as they are in memory, in place of
    // what stood under its key. Errors are thrown: it is part of a transaction.
    void SaveWhole();
    bool Save() { // without its lines or payments, which must be as they were read
        Q_ASSERT(!Lines.AreChanged() && !Payments.AreChanged());
        return Record::Save();
    }
    // Turns the processed invoice in memory into its pending copy, whole.
    void MakePending(const char* operation);

    Money NetAmount() const { return Gross() + Adjustment() - RetainageAmount(); }
    Money AdjustedNet() const { return NetAmount() - WorkersComp() - GeneralLiability() - DiscountAmount(); }
    Money AmountPaid() { return Payments.Sum(&clsAPPayment::Amount); }
    Money DiscountTaken() { return Payments.Sum(&clsAPPayment::Discount); }
    Money UnpaidBalance();    // of the adjusted net
    bool IsPaidOff();         // and the discount taken: one that no check has taken is still owed
    Money UnpaidLineAmount(); // of the lines with an account, the discount included
    Money UnpaidDiscount();   // what the payments have not used up, to four decimals

    // What follows from gross and adjustment, in this order. Of retainage and discount the one that was
    // entered, percentage or amount, gives the other.
    void ComputeRetainage();
    void Withhold(const clsAPVendor& vendor); // where a certificate had expired by the invoice's date
    void ComputeDiscount();
    void ChangeDiscount(Money change); // by what a late check loses, or its void brings back

    // Insurance, and of which net amount
    struct Withheld {
        Money Net, WorkersComp, Liability;
    };
    Withheld Insurance() const { return {NetAmount(), WorkersComp(), GeneralLiability()}; }
    // What the processed invoice withheld stays. Where there is any, it follows the net amount by the vendor's
    // present rates if they give it; else an increase adds to it by them, and a decrease lowers it in proportion.
    void FollowWithheld(const Withheld& former, const clsAPVendor& vendor);

    // Gives each line its share of withholdings, discount and retainage. Those of the lines with an account
    // add up to the invoice's amounts. A line whose retainage is settled keeps what it has of that, unless
    // the invoice holds some back anew and no other line can bear it.
    // One that is paid off keeps what was withheld from it while the others can bear the rest.
    void AllocateLineAdjustments();
    // Takes the retainage off the lines, which bill whole amounts, as those drawn on a purchase order do.
    void SpreadRetainage();

    // Sales tax and freight of the lines get the sign of the adjustment: some credit memos lack it.
    void SignOrderCharges();

    QList<APInvoiceKey> TransactionList();                          // all that wait for the process
    QList<APInvoiceKey> WithRetainage(const QString& vendors = {}); // processed ones that hold some back
    // The processed invoices to be paid whose vendors are not on hold, of the vendors and invoices listed.
    QList<APInvoiceKey> UnpaidInvoices(const QString& vendors = {}, const QString& invoices = {},
                                       bool includeHolds = false);
    bool UnpaidInvoicesExist(const QString& vendors = {}, const QString& invoices = {}); // on hold or not
    // Selects the numbers of orders of which an invoice bills a line; one that was meant for a former order
    // of that number bills none. A condition may follow.
    static const QString OrdersDrawnOn;
    bool DrawsOnOrder(const QString& purchaseOrder); // whether any invoice does
    int LastOrderLine(const QString& purchaseOrder); // the highest on which one draws

protected:
    void Describe(TableLayout& layout) const override;
    void Loaded() override;
    void Store(Bookmark at) override;
    bool DeleteKeys(const Values& keys) override;

private:
    void ReopenRetainage();
    void ShareRetainage();
    void ShareInsurance();
    void ShareDiscount();
    QList<APInvoiceKey> Keys(const QString& condition, const Values& bound);
};
