#pragma once

#include "shared/data/Record.h"
#include <functional>

class ProcessLock;

// The company's one row of settings, next numbers, default accounts and paths.
//
// A save writes only the fields that were set, so users who change different settings do not undo each other.
// What is counted up (check numbers, batch numbers) goes through Update, which works on a fresh read under
// the write lock.
class clsControlInfo : public Record {
public:
    explicit clsControlInfo(Database& database = CompanyDatabase());

    // Company
    Field<short> CompanyNumber{this, "Company number", Limits{1, 999}};
    Field<QString> CompanyName{this, "Company name", 50};
    Field<QString> Address1{this, "Address 1", 50};
    Field<QString> Address2{this, "Address 2", 50};
    Field<QString> City{this, "City", 18};
    Field<QString> State{this, "State", 2};
    Field<QString> Zip{this, "Zip", 10};
    Field<QString> FederalTaxID{this, "Federal tax ID", 20};
    Field<QString> StateTaxID{this, "State tax ID", 20};
    Field<QDate> CompanyDate{this, "Processing date"}; // of all who have none of their own: see SysDate

    // General Ledger
    Field<short> CurrentlyOpenMonth{this, "Currently open month", Limits{1, 12}};
    Field<short> CurrentlyOpenYear{this, "Currently open year", Limits{1994, 9999}};
    Field<bool> MayChangeGLOpenMonth{this, "May change GL open month"};
    Field<short> MonthFiscalYearEnds{this, "Month fiscal year ends", Limits{1, 12}};
    Field<int> ProfitLossDebitAccount{this, "Profit loss debit account"};
    Field<int> ProfitLossCreditAccount{this, "Profit loss credit account"};

    // Job Cost
    Field<bool> JCBudgetCheck{this, "JC budget check"};

    // Accounts Payable
    Field<int> APAccount{this, "AP account"};
    Field<int> APCashAccount{this, "AP cash account"};
    Field<int> APDiscountsEarnedAccount{this, "AP discounts earned account"};
    Field<int> APWCAccount{this, "AP WC account"};
    Field<int> APGLIAccount{this, "AP GLI account"};
    Field<short> APBatchNumber{this, "AP batch number"};
    Field<QDate> APBatchDate{this, "AP batch date"};
    Field<int> APNextInvoiceNumber{this, "AP next invoice number"};
    Field<int> NextCheckNumber{this, "Next check number", Limits{1, 999999999}};
    Field<bool> SeparatePRCheckNumbers{this, "Separate PR check numbers"};
    Field<bool> APPrintHandWrittenChecks{this, "AP print hand written checks"};
    Field<short> CurrentPurchasingYear{this, "Current purchasing year"};

    // Accounts Receivable
    Field<int> ARIncomeAccount{this, "AR income account"};
    Field<bool> DefaultARIncomeAccount{this, "Default AR income account"};
    Field<int> ARAccount{this, "AR account"};
    Field<int> ARCashAccount{this, "AR cash account"};
    Field<int> SalesTaxAccount{this, "Sales tax account"};
    Field<int> RetainageReceivableAccount{this, "Retainage receivable account"};
    Field<short> ARAutonumber{this, "AR autonumber", Limits{0, 2}};
    Field<QString> ARLastInvoiceNumber{this, "AR last invoice number", 10};
    Field<short> ARBatchNumber{this, "AR batch number"};
    Field<QDate> ARBatchDate{this, "AR batch date"};
    Field<short> CurrentSalesYear{this, "Current sales year"};
    Field<bool> ARUseCalendarYear{this, "AR use calendar year"};

    // Payroll
    Field<QDate> PayrollPeriodStartDate{this, "Payroll period start date"};
    Field<QDate> PayrollPeriodEndDate{this, "Payroll period end date"};
    Field<double> PayrollOvertimeRate{this, "Payroll overtime rate"};
    Field<double> PayrollPremiumRate{this, "Payroll premium rate"};
    Field<bool> DetailPayrollPostings{this, "Detail payroll postings"};
    Field<int> PayrollCheckNumber{this, "Payroll check number"};
    Field<int> PayrollCashAccount{this, "Payroll cash account"};
    Field<int> PayrollFedWHAccount{this, "Payroll Fed WH account"};
    Field<int> PayrollFICAWHAccount{this, "Payroll FICA WH account"};
    Field<int> PayrollMedicareWHAccount{this, "Payroll Medicare WH account"};
    Field<int> Payroll401KWHAccount{this, "Payroll 401(K) WH account"};
    Field<int> PayrollStateWHAccount{this, "Payroll State WH account"};
    Field<int> PayrollUndistributedPayExpenseAccount{this, "Payroll undistributed pay expense account"};
    Field<int> PayrollVacationPayExpenseAccount{this, "Payroll vacation pay expense account"};
    Field<int> PayrollSickPayExpenseAccount{this, "Payroll sick pay expense account"};
    Field<int> PayrollPersonalPayExpenseAccount{this, "Payroll personal pay expense account"};
    Field<int> PayrollEmployersFUTLiabilityAccount{this, "Payroll Employer's FUT liability account"};
    Field<int> PayrollEmployersFICALiabilityAccount{this, "Payroll Employer's FICA liability account"};
    Field<int> PayrollEmployersMedicareLiabilityAccount{this,
                                                        "Payroll Employer's Medicare liability account"};
    Field<int> PayrollEmployersSUTLiabilityAccount{this, "Payroll Employer's SUT liability account"};
    Field<int> PayrollEmployersSDILiabilityAccount{this, "Payroll Employer's SDI liability account"};
    Field<int> PayrollEmployersFUTDirectExpenseAccount{this, "Payroll Employer's FUT direct expense account"};
    Field<int> PayrollEmployersFICADirectExpenseAccount{this,
                                                        "Payroll Employer's FICA direct expense account"};
    Field<int> PayrollEmployersMedicareDirectExpenseAccount{
        this, "Payroll Employer's Medicare direct expense account"};
    Field<int> PayrollEmployersSUTDirectExpenseAccount{this, "Payroll Employer's SUT direct expense account"};
    Field<int> PayrollEmployersSDIDirectExpenseAccount{this, "Payroll Employer's SDI direct expense account"};
    Field<int> PayrollEmployersFUTIndirectExpenseAccount{this,
                                                         "Payroll Employer's FUT indirect expense account"};
    Field<int> PayrollEmployersFICAIndirectExpenseAccount{this,
                                                          "Payroll Employer's FICA indirect expense account"};
    Field<int> PayrollEmployersMedicareIndirectExpenseAccount{
        this, "Payroll Employer's Medicare indirect expense account"};
    Field<int> PayrollEmployersSUTIndirectExpenseAccount{this,
                                                         "Payroll Employer's SUT indirect expense account"};
    Field<int> PayrollEmployersSDIIndirectExpenseAccount{this,
                                                         "Payroll Employer's SDI indirect expense account"};
    Field<QString> PayrollOverheadPostingCategory{this, "Payroll overhead posting category", 6, Key<6>};
    Field<QString> PayrollOverheadPostingClass{this, "Payroll overhead posting class", 1};
    Field<bool> PayrollPostOverheadToJC{this, "Payroll Post overhead to JC"};
    Field<bool> PayrollUseJCOverheadCategory{this, "Payroll Use JC overhead category"};

    // Purchase Orders
    Field<bool> POForceAutonumbering{this, "PO force autonumbering"};
    Field<QString> PONumberingBase{this, "PO numbering base", 1};
    Field<int> POSystemBasedSequencing{this, "PO system based sequencing"};
    Field<QString> PONumberSuffixingJob{this, "PO number suffixing job", 1};
    Field<short> POJobBasedSequencing{this, "PO job based sequencing"};
    Field<short> POBatchNumber{this, "PO batch number"};
    Field<QDate> POBatchDate{this, "PO batch date"};
    Field<bool> POIssueOverBudget{this, "PO issue over budget"};
    Field<bool> POUpdateVendorPriceFromAP{this, "PO update vendor price from AP"};
    Field<bool> POAllowQuantityVariance{this, "PO allow quantity variance"};
    Field<bool> POAllowPriceVariance{this, "PO allow price variance"};

    // Contract Billing
    Field<short> CBBatchNumber{this, "CB batch number"};
    Field<QDate> CBBatchDate{this, "CB batch date"};

    // Time and Material Billing
    Field<int> TMLastInvoice{this, "TM Last Invoice", Limits{0, 99999999}};
    Field<QString> TMFormName{this, "TM Form Name", 15};
    Field<short> TMBatchNumber{this, "TM batch number"};
    Field<QDate> TMBatchDate{this, "TM batch date"};

    // Paths and options
    Field<QString> ArchiveDataPath{this, "Archive data path", 255};
    Field<QString> XMLFilesLocation{this, "XML files location", 255};
    Field<QString> DataPath{this, "Data path", 255};
    Field<QString> BackupPath{this, "Backup path", 255};
    Field<bool> UsePrinterSetup{this, "Use printer setup"};

    // User-field labels and types
    FieldArray<QString> JCName{this, NumberedNames("JC Name", 10), 30};
    FieldArray<short> JCType{this, NumberedNames("JC Type", 10)};
    FieldArray<QString> APName{this, NumberedNames("AP Name", 10), 30};
    FieldArray<short> APType{this, NumberedNames("AP Type", 10)};
    FieldArray<QString> ARName{this, NumberedNames("AR Name", 8), 30};
    FieldArray<short> ARType{this, NumberedNames("AR Type", 8)};
    FieldArray<QString> PRName{this, NumberedNames("PR Name", 10), 30};
    FieldArray<short> PRType{this, NumberedNames("PR Type", 10)};

    void AddNew() override;                 // the open month of a new company may still be chosen
    bool Read(const char* operation = "="); // there is only one row

    // Reads the row anew, lets the change set fields and saves them, all in one transaction.
    bool Update(const std::function<void(clsControlInfo&)>& change);
    // The same under their lock; left out without a word while somebody else holds it.
    void UpdateIfFree(const std::function<void(clsControlInfo&)>& change);

    // Begins a batch of "AP", "AR", "PO", "CB" or "TM" in memory and gives the reference of all its postings:
    // "20100915 07". On another date than the last one's it is number 1, or the one above the highest known.
    QString BeginBatch(const char* module, const QDate& date, const std::function<int()>& highest = {});
    QString BatchReference(const char* module); // of the latest batch
    // The processing date, by which this user works: the one that he has typed for himself, or the company's.
    QDate SysDate() const;
    // As he types it: a date before today is his own, and the company's if it is later. Any other is everybody's.
    bool TypeSysDate(const QDate& date);
    static void EndOwnSysDate(); // he goes by the company's again
    // A run's date becomes the company's only when it is later, and not ahead of today.
    void MoveSysDate(const QDate& date);
    // The number of payroll's next check, which has the company's numbers unless it has its own.
    Field<int>& NextPayrollCheck() { return SeparatePRCheckNumbers() ? PayrollCheckNumber : NextCheckNumber; }
    QDate EarliestGLPostingDate() const;          // first day of the open month
    int IsInGLOpenMonth(const QDate& date) const; // 0 before, 1 in, 2 after it

    // The record lock on the settings; no message is shown, the reason tells who holds it.
    bool LockMe(ProcessLock& lock, QString& reason);

protected:
    void Describe(TableLayout& layout) const override;

private:
    struct Batch;
    Batch BatchOf(const QByteArray& module);
};

// The instance that the whole program shares, on the shared company database.
clsControlInfo& ControlInfo();
// Reads it anew while a company is open. Windows do so before they propose what colleagues may have changed.
void FollowControlInfo();

// Does work that changes them in a transaction on the company database, under their lock. The problem is
// shown when somebody else has it, with the reason in place of %1.
bool RunWithControlInfo(const QString& problem, const QString& title, const std::function<void()>& work);
