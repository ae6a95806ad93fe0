#pragma once

#include "pr/HandwrittenCheck.h"
#include "pr/windows/PayrollProcess.h"
#include "pr/windows/TimeCardLines.h"
#include "pr/windows/frmPRDeduction.h"
#include "shared/window/Wizard.h"

// Records one payroll check that was written by hand, or prints it.
class frmPRManualCheck : public Wizard, public PayrollProcess, public DeductionListener {
public:
    frmPRManualCheck();
    void RefreshDeductions() override;

protected:
    int Next(int page) override;
    int Back(int page) override;
    void Shown(int page) override;
    bool MayClose() override;
    bool HoldsEntry() override;

private:
    enum Pages { Face, TimeCard, Figures, Posting, Load, Look, Paper, Recorded };

    void SetUpFace();
    void SetUpFigures();
    void SetUpPosting();
    void SetUpPrinting();
    void FindEmployee();
    void FollowPeriod(); // of employee and date, unless it was typed
    bool NumberLeft();
    void ShowAmount(Money amount); // in words too
    void ShowItems();
    void TakeItems(); // as they are typed
    void RefreshCheckTotals();
    bool ToLedger() const { return Reach.Index() == 0; }
    void ShowSalary();
    QString WaitingCard(int page); // what the page tells of it; empty: nothing
    using Window::Refuse;
    bool Refuse(const QString& reason, Pages page, const std::function<void()>& focus);
    bool IsPayeeKnown(); // or none is typed yet
    bool ValidateCheck();
    bool Record();
    int PrintCheck();
    int Finish();

    HandwrittenCheck Check;
    CodeList payees;      // names with their codes
    CodeList working;     // those who haven't left
    QString missingState; // whose lack of tax information the user knows of

    Form& FacePage = Page();
    Form& Company = FacePage.Column();
    Form& Head = FacePage.Beside().Column();
    Entry& Number = Head.Number("fldCheck", "Check number", &Check.Card.Check).Size(9);
    Entry& Date = Head.Date("fldDate", "Date", &Check.Card.CheckDate);
    Entry& Payee = FacePage.Text("fldPayee", "Pay to the Order of");
    Entry& Amount = FacePage.Beside().Amount("fldAmount", "  $");
    Entry& Words = FacePage.Display("txtWords", {});
    Entry& MoreWords = FacePage.Display("txtMoreWords", {}).Characters(60);

    Form& CardPage = Page();
    QLabel* Optional = CardPage.Note("Time card information is optional.", "txtOptional");
    EntryGrid& Lines = CardPage.Grid("gridPR", 10);
    GridColumn& Job = Lines.Code("Job", &clsPRTimeCardDetail::Job);
    GridColumn& Category = Lines.Code("Category", &clsPRTimeCardDetail::Category);
    GridColumn& Account = Lines.Account("Account", &clsPRTimeCardDetail::Account);
    GridColumn& Description = Lines.Text("Description");
    GridColumn& Regular = Lines.Decimal("Regular", &clsPRTimeCardDetail::RegularHours);
    GridColumn& Overtime = Lines.Decimal("Overtime", &clsPRTimeCardDetail::OvertimeHours);
    GridColumn& Craft = Lines.Code("Craft", &clsPRTimeCardDetail::Craft, 4);
    GridColumn& Day = Lines.Number("Day", &clsPRTimeCardDetail::Day);
    TimeCardLines Hours{*this,
                        CardPage,
                        Lines,
                        Check.Employee,
                        {Job,
                         Category,
                         Account,
                         Description,
                         Craft,
                         Day,
                         {{"fldRegularTotal", &Regular}, {"fldOvertimeTotal", &Overtime}}},
                        QStringLiteral("Please enter regular or overtime hours.")};

    Form& FiguresPage = Page();
    Form& Pay = FiguresPage.Figures();
    Entry& RegularHours = Pay.Decimal("fldRegularHours", "Regular hours", &Check.Card.RegularHours[ThisCard]);
    Entry& RegularPay = Pay.Amount("fldRegularPay", "Regular pay", &Check.Card.RegularPay[ThisCard]);
    Entry& OvertimeHours =
        Pay.Decimal("fldOvertimeHours", "Overtime hours", &Check.Card.OvertimeHours[ThisCard]);
    Entry& OvertimePay = Pay.Amount("fldOvertimePay", "Overtime pay", &Check.Card.OvertimePay[ThisCard]);
    Entry& Federal =
        Pay.Amount("fldFederal", "Federal withholding", &Check.Card.FederalWithholding[ThisCard]);
    Entry& FICA = Pay.Amount("fldFICA", "FICA withholding", &Check.Card.FICAWithholding[ThisCard]);
    Entry& Medicare =
        Pay.Amount("fldMedicare", "Medicare withholding", &Check.Card.MedicareWithholding[ThisCard]);
    Entry& State = Pay.Amount("fldState", "State withholding", &Check.Card.StateWithholding[ThisCard]);
    Entry& SUT = Pay.Amount("fldSUT", "State unemployment", &Check.Card.SUTWithholding[ThisCard]);
    Entry& SDI = Pay.Amount("fldSDI", "SDI", &Check.Card.SDIWithholding[ThisCard]);
    Entry& Weeks = Pay.Number("fldWeeks", "Weeks worked", &Check.Card.WeeksWorked);
    Form& Others = FiguresPage.Beside().Column();
    QLabel* OthersTitle = Others.Note("Deductions, Miscellaneous Pays, Employer Contributions");
    EntryGrid& Items = Others.Grid("gridItems", 9);
    GridColumn& Item = Items.Text("Code - Name").Characters(28);
    GridColumn& ItemAmount = Items.Amount("Amount");

    Form& PostingPage = Page();
    Entry& Reach =
        PostingPage.Options("optReach", {"Record this check in Payroll, &General Ledger and Job Cost.",
                                         "Record this check in &Payroll only."});
    Entry& PeriodStart = PostingPage.Date("fldStart", "Pay period from", &Check.Run.PayrollPeriodStartDate);
    Entry& PeriodEnd = PostingPage.Beside().Date("fldEnd", "to", &Check.Run.PayrollPeriodEndDate);
    Entry& Salary = PostingPage.CheckBox("chkSalary", "It is the &salary for this period, not a bonus.");
    Entry& Prints = PostingPage.CheckBox("chkPrint", "P&rint this check?");
    Entry& Cash = PostingPage.Account("dcPR", "Payroll cash account", &Check.Run.PayrollCashAccount);

    Form& LoadPage = Page();
    Form& LookPage = Page();
    Form& PaperPage = Page();
    Form& RecordedPage = Page();
    QList<std::pair<Entry*, std::function<Money()>>> totals; // on two pages
    Entry *PrintedNumber = nullptr, *Answer = nullptr;
    QLabel *withoutHours = nullptr, *advance = nullptr, *outcome = nullptr;
    bool onPaper = false; // printed, and not recorded when it is cancelled
};
