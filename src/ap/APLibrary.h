#pragma once

#include "shared/data/Field.h"
#include <QDate>
#include <functional>

class clsAPCheck;
class clsAPInvoice;
class clsAPPayment;
class clsAPVendor;
class clsControlInfo;

// What the payables module remembers until the user leaves the company.
struct APSettings {
    // Which unpaid invoices quick checks take, by their due date or the end of their discount; none: all
    QDate QuickCheckDueLimit, QuickCheckDiscountLimit;
    // How a quick check's part payment is spread over an invoice's lines
    enum PaymentMode { ByPercentage, FirstUnpaidLines, Manually } QuickCheckPaymentMode = ByPercentage;
    bool YearEndOffered = false;
};
APSettings& PayablesSettings();

// The accounts to which a run of payables posts: those chosen for it, and where there is 0 those that the
// control information has by then. Chosen ones are stored there, but for cash while the company has an account.
struct APAccounts {
    int CashAccount = 0, PayablesAccount = 0, DiscountsAccount = 0, WorkersCompAccount = 0,
        LiabilityAccount = 0;
    void Settle(clsControlInfo& fresh);
    void RequireForChecks() const; // ends the run when one is not set
};

// Whether quick checks take an invoice with these dates; a missing date is within every limit.
bool InvoiceInDateWindow(const QDate& payDate, const QDate& discountExpires);

// Check numbers, with those of payroll unless the company keeps them apart. A voided check's number is free
// again when voided ones may be reused.
bool CheckNumberInUse(int number, bool reuseVoided);
// Payroll makes one, to tell of its checks.
struct OtherChecks {
    OtherChecks(std::function<bool(int number, bool reuseVoided)> exists, std::function<int(int most)> last);
    std::function<bool(int, bool)> Exists;
    std::function<int(int)> Last;
};
int FreeCheckNumber(int from, bool reuseVoided); // the first one from there on
// The highest check number of a cash account, or else of the company, without numbers of another series; 0: none
int HighestCheckNumber(int cashAccount = 0);
int AvailableCheckNumber(int cashAccount = 0); // what is offered in place of one in use

// How the next check number goes on, that of the company or payroll's own one. "free" is the first one after the
// checks written.
//
// A check entered by hand, with an invoice, in Quick Checks, in payroll or in "Edit Checks", moves it past itself
// unless its number is lower or of another series.
void MoveByHand(Field<int>& next, int number, int free);
void MoveNextCheckByHand(int number); // that of the company
// The same for a check that has got another number, once it is saved. When the number that it had was the last one,
// the next one goes back to the first free one after the last check.
void MoveNextCheckByCorrection(int former, const clsAPCheck& check);
// A run moves it, unless it was given both another cash account and another first number than those proposed: then
// that bank's checks have numbers of their own.
void MoveByRun(Field<int>& next, int first, int free, bool isOtherAccount);

// Puts the check of a payment made by hand on file, with amount 0, unless it is there; a voided number is
// taken again.
void ClaimCheck(const clsAPPayment& payment);
// What the check will pay of other invoices, once those that wait are processed.
Money PaidBesides(const clsAPInvoice& invoice, int check);
// Asks when the bank has cleared the check and what it pays is to change by this amount.
bool MayChangeCleared(int check, Money change, const QString& title);
// The numbers that only this pending copy has reserved are free again, as voided ones. Then delete it.
void FreeChecks(clsAPInvoice& pending);

// All rows that the books hold of an invoice, pending copy included, to see whether anybody changed it.
QList<Values> StoredInvoice(const QString& vendor, const QString& invoice);

// Why checks cannot be posted to an account; empty: they can.
QString PostingProblem(int account, const char* field); // as the control information calls it

// Adds a payment by the check to the vendor's purchases, those of the purchasing year that it was written in,
// and saves the vendor. A reversal passes the negated amount. Save the check first.
void UpdateVendorPurchases(clsAPVendor& vendor, const clsAPCheck& check, Money amount);
// The same for a check that is voided or gets another date: the vendor's last activity stays.
void ChangeVendorPurchases(clsAPVendor& vendor, const QDate& checkDate, Money amount);
// Whether the user is to be offered the vendor year end, as the check is dated after the purchasing year:
// true only once a session. Ask it after the checks are committed.
bool OfferVendorYearEnd(const QDate& checkDate);
