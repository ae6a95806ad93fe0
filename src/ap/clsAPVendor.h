#pragma once

#include "shared/data/Record.h"

// Whether an invoice of that date needs another certificate of insurance.
inline bool HasExpired(const QDate& certificate, const QDate& invoiceDate) {
    return certificate.isValid() && invoiceDate.isValid() && certificate <= invoiceDate;
}

// A row of "AP Vendors": a material supplier, a subcontractor or an architect.
class clsAPVendor : public Record {
public:
    explicit clsAPVendor(Database& database = CompanyDatabase())
        : Record(database, "AP Vendors", "clsAPVendor") {}

    Field<QString> Vendor{this, "Vendor", 6, Key<6>};
    Field<QString> Name{this, "Name", 50};
    Field<QString> Address1{this, "Address 1", 50};
    Field<QString> Address2{this, "Address 2", 50};
    Field<QString> City{this, "City", 50};
    Field<QString> State{this, "State", 2};
    Field<QString> Zip{this, "Zip", 10};
    Field<QString> Contact{this, "Contact", 50};
    Field<QString> Phone1{this, "Phone 1", 21};
    Field<QString> Phone2{this, "Phone 2", 21};
    Field<QString> Phone3{this, "Phone 3", 21};
    Field<QString> Fax{this, "Fax", 21};
    Field<QString> Email{this, "Email", 50};
    Field<QString> URL{this, "URL", 128};

    // Alternate address; purchase orders use it
    Field<QString> SecondAddress1{this, "Second Address 1", 50};
    Field<QString> SecondAddress2{this, "Second Address 2", 50};
    Field<QString> SecondCity{this, "Second City", 50};
    Field<QString> SecondState{this, "Second State", 2};
    Field<QString> SecondZip{this, "Second Zip", 10};
    Field<QString> SecondContact{this, "Second Contact", 50};
    Field<QString> SecondPhone1{this, "Second Phone 1", 21};
    Field<QString> SecondPhone2{this, "Second Phone 2", 21};
    Field<QString> SecondPhone3{this, "Second Phone 3", 21};
    Field<QString> SecondFax{this, "Second Fax", 21};
    Field<QString> SecondEmail{this, "Second Email", 50};

    // Insurance carrier
    Field<QString> InsuranceName{this, "Insurance Name", 50};
    Field<QString> InsuranceAddress1{this, "Insurance Address 1", 50};
    Field<QString> InsuranceAddress2{this, "Insurance Address 2", 50};
    Field<QString> InsuranceCity{this, "Insurance City", 50};
    Field<QString> InsuranceState{this, "Insurance State", 2};
    Field<QString> InsuranceZip{this, "Insurance Zip", 10};
    Field<QString> InsuranceContact{this, "Insurance Contact", 50};
    Field<QString> InsurancePhone1{this, "Insurance Phone 1", 21};
    Field<QString> InsuranceFax{this, "Insurance Fax", 21};
    Field<QString> InsuranceEmail{this, "Insurance Email", 50};

    Field<QString> Type{this, "Type", 1}; // "S" subcontractor, "M" material supplier
    Field<QString> FedID{this, "Fed ID #", 12};
    Field<bool> Gets1099{this, "1099"};
    Field<bool> Hold{this, "Hold"}; // do not pay
    Field<QString> HoldBy{this, "Hold by", 40};
    Field<QString> HoldBecause{this, "Hold because", 50};
    Field<QDate> LastActivity{this, "Last activity"}; // last check

    // Checks written in the purchasing years, which the control information names
    Field<Money> PurchasesLastYear{this, "Purchases last year"};
    Field<Money> PurchasesThisYear{this, "Purchases this year"};

    // Terms: a number of days wins over a day of the month; 0 is none
    Field<double> DiscountRate{this, "Discount rate"};       // percent
    Field<quint8> DiscountExpires{this, "Discount expires"}; // day of the month
    Field<quint8> DaysForDiscount{this, "Days for discount"};
    Field<quint8> PaymentDue{this, "Payment due"}; // day of the month
    Field<short> PaymentDay{this, "Payment day"};
    Field<quint8> DaysForPayment{this, "Days for payment"};
    Field<double> RetainageRate{this, "Retainage rate"}; // percent

    // Insurance: amounts are withheld when a certificate has expired; rates are percentages
    Field<QDate> WorkersCompCertificateExpires{this, "Workers Comp certificate expires"};
    Field<QString> WCInsuranceClass{this, "WC insurance class", 12};
    Field<double> WCWithholdingRate{this, "WC withholding rate"}; // of the labor
    Field<Money> WCWithheldThisYear{this, "WC withheld this year"};
    Field<double> WCPremiumRate{this, "WC premium rate"};
    Field<double> WCLaborPercentage{this, "WC labor percentage"}; // of an invoice
    Field<Money> YTDLaborEligibleForWC{this, "YTD Labor eligible for WC"};
    Field<QDate> GeneralLiabInsuranceExpires{this, "General Liab insurance expires"};
    Field<QString> GLIInsuranceClass{this, "GLI insurance class", 12};
    Field<double> GLIWithholdingRate{this, "GLI withholding rate"};
    Field<Money> GLIWithheldThisYear{this, "GLI withheld this year"};
    Field<double> GLIPremiumRate{this, "GLI premium rate"};

    Field<bool> UnpaidInvoices{this, "Unpaid invoices"}; // a mark for pick lists
    FieldArray<QString> User{this, NumberedNames("User", 10), 50};

    bool Subcontractor() const { return Type() == u"S"; }
    void Subcontractor(bool isOne) { Type = isOne ? "S" : "M"; }
    QString CostClass() const { return Type() == u"S" ? Type() : QStringLiteral("M"); } // as a rule

    bool ReadByName(const char* operation, const QString& name) { return ReadBy("ByName", operation, name); }
    CodeList List(bool byName = false) { return ListCodes(Vendor, Name, byName); }

    // When an invoice's discount expires or its payment is due by the vendor's terms. An invoice without a
    // date counts from the processing date.
    enum Term { DiscountTerm, PaymentTerm };
    QDate DefaultDate(const QDate& invoiceDate, Term term) const;
    QString TermsText() const; // "2% 10 Days,  Net 30 Days"

    // What is withheld of an invoice's net amount; with its date only when the certificate had expired by
    // then or there is none.
    Money GLI(Money netAmount) const;
    Money GLI(Money netAmount, const QDate& invoiceDate) const;
    Money WorkersComp(Money netAmount) const;
    Money WorkersComp(Money netAmount, const QDate& invoiceDate) const;

    // What stands in the way of a deletion, or asks for a second thought
    bool TransactionsPending();    // invoices that wait for the process
    QStringList PayableInvoices(); // processed and unpaid, without a pending copy

    // Makes the purchases of this vendor, or of all, anew from the checks on file.
    static bool ResetPurchases(const QString& vendor = {});
    // The vendors whose purchases that would lower, with both amounts: no check on file backs what was paid before
    // the firm began here, or was removed as paid. This vendor counts with the purchases that he has in memory.
    QStringList LoweredByReset() const;

protected:
    void Describe(TableLayout& layout) const override;
};
