#pragma once

#include "ap/clsAPPayment.h"
#include "po/OrderBilling.h"
#include "shared/data/OwnedRows.h"

// A row of "AP Lines": what an invoice charges to a General Ledger account, to a job's category, or to both.
// Without an account it carries cost to the job only.
class clsAPLine : public Record {
public:
    explicit clsAPLine(Database& database = CompanyDatabase()) : Record(database, "AP Lines", "clsAPLine") {}

    Field<QString> Vendor{this, "Vendor", 6, NormalizeVendorCode}; // with Invoice and Type the invoice's key
    Field<QString> Invoice{this, "Invoice", 10, NormalizeInvoiceCode};
    Field<quint8> InvType{this, "Type"};
    Field<short> Line{this, "Line"}; // from 1
    Field<int> Account{this, "Account"};
    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> Category{this, "Category", 6, Key<6>};
    Field<QString> Class{this, "Class", 1}; // one of CostClassLetters
    Field<Money> Amount{this, "Amount"};
    Field<Money> WCGLI{this, "WC/GLI amount"}; // its share of what the invoice withholds for insurance
    Field<Money> DiscountAmount{this, "Discount amount"};
    Field<Money> DiscountLost{this, "Discount lost"}; // to a check that came too late; a void brings it back
    Field<Money> RetainageAmount{this, "Retainage amount"};
    Field<bool> RetainageReleased{this, "Retainage released"};
    Field<Money> PaymentAmount{this, "Payment amount"}; // the sum of its payments
    Field<bool> Hold{this, "Hold"};                     // do not pay

    // The line of the purchase order that it draws on
    Field<int> LineNo{this, "Line No"};
    Field<double> LineQuantity{this, "Line Quantity"};
    Field<Money> LineUnitCost{this, "Line Unit Cost"};
    Field<double> POSalesTax{this, "PO Sales Tax"};
    Field<double> POFreight{this, "PO Freight"};

    Field<Money> POUnitCost{this, "PO Unit Cost"}; // that line's price then; 0: it isn't known

    Money Billed() const { return Amount() + RetainageAmount(); }
    OrderBilling Drawn() const {
        const Money freight(POFreight());
        return {LineQuantity(), Billed(), Billed() - Money(POSalesTax()) - freight, freight};
    }

    OwnedRows<clsAPJCPayment> Payments{this};
    Money AmountPaid() { return Payments.Sum(&clsAPJCPayment::Amount); }
    Money DiscountTaken() { return Payments.Sum(&clsAPJCPayment::Discount); }
    void LoseDiscount(); // what no check has taken
    Money DiscountLostBy(Money paid,
                         Money due); // the part of it that a payment of what is due would have had

    // With an account or, for a job, with category and class.
    bool IsValidLine() const;

protected:
    void Loaded() override { Payments.Forget(); }
    void Describe(TableLayout& layout) const override;
};
