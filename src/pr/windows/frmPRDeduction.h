#pragma once

#include "pr/clsPRDeduction.h"
#include "shared/window/EntryWindow.h"
#include "shared/window/ReportWindow.h"

// A window that lists the pay items on file; it is told when one was saved or deleted.
class DeductionListener {
public:
    virtual ~DeductionListener() = default;
    virtual void RefreshDeductions() = 0;
};

// Deductions, pays and employer's contributions.
class frmPRDeduction : public EntryWindow {
public:
    frmPRDeduction();

protected:
    bool OpenEntry() override;
    bool SaveEntry() override;
    bool DeleteEntry() override;
    void ClearEntry() override;
    void EnableEntry(bool isOpen) override;

private:
    void SetUpAmount();
    void SetUpAccount(Entry& account, const QString& wanted);
    // A drop-down of the names whose codes the field holds
    static Entry& Coded(Form& form, const char* name, const QString& label, Field<QString>& field,
                        const CodeList& codes);
    QString FunctionName() const {
        return Function.IsBlank() ? QStringLiteral("item") : Function.Text().toLower();
    }
    void EnableForFunction();
    void OfferRare();
    void FunctionChosen();
    bool IsComplete();
    // Asks before a cutoff is saved that can't do what was typed.
    bool MeansCutoff();
    bool MeansLimit(const clsPRDeduction& stored);
    bool MeansTotal(const clsPRDeduction& stored);

    static inline const QString RestOfPeriod = QStringLiteral("This period only, for the rest");

    clsPRDeduction Item;
    int chosenBits = Taxes::All; // by which taxes it is counted where the function leaves that to the user

    Entry& Code = Body().Code("fldCode", "Code", &Item.Deduction);
    Entry& Description = Body().Text("fldDescription", "Description", &Item.Name);
    Form& Setup = Body().Page("Setup");
    Entry& Function;
    Entry& Frequency = Coded(Setup, "cmbFrequency", "Frequency", Item.Frequency,
                             {{"EP", "Every period"},
                              {"OT", "This period only"},
                              {"SA", "Save, keep on file but do not use"},
                              {"OP", RestOfPeriod}});
    Entry& Method = Coded(Setup, "cmbMethod", "Method", Item.Method,
                          {{"F", "Flat amount"}, {"P", "Percentage"}, {"H", "Amount per hour"}});
    Entry& Amount = Setup.Amount("fldAmount", "Amount");
    Entry& Cutoff = Setup.Amount("fldCutoff", "Cutoff", &Item.Cutoff);
    Entry& Reset = Coded(Setup.Beside(), "cmbReset", "", Item.Reset,
                         {{"E", "reset every period"},
                          {"M", "reset every month"},
                          {"Q", "reset every quarter"},
                          {"A", "reset every year"},
                          {"N", "never reset"}});
    Entry& Credit = Setup.Account("cmbCredit", "Credit account", &Item.CreditAccount);
    Entry& Debit = Setup.Account("cmbDebit", "Debit account", &Item.DebitAccount);
    Entry& Taxable = Setup.Options("optTaxable", {"Taxable", "NonTaxable", "FICA taxable only"});
    QLabel* TaxRule = Setup.Beside().Note({}, "txtTaxRule");
    Entry& W2Box = Setup.Number("fldW2Box", "Box to print in on W-2", &Item.W2Box);
    Entry& IRSCode = Setup.Text("fldIRSCode", "IRS code for W-2 box", &Item.IRSCode);
    Form& LimitsPage = Body().Page("Limits");
    Form& Applies = LimitsPage.Frame("This deduction/pay/contribution applies to");
    RangeButton& Jobs = Applies.Range("btnJobs", "All &Jobs", Codes::Jobs);
    Entry& Categories = Applies.Text("fldCategories", "Categories", &Item.CatParse);
    Form& Gross = LimitsPage.Frame("Gross pay");
    Entry& Starting = Gross.Amount("fldStarting", "Starting", &Item.StartGross);
    Entry& Ending = Gross.Amount("fldEnding", "Ending", &Item.EndGross);
};
