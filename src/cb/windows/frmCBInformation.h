#pragma once

#include "cb/windows/ContractParts.h"
#include "shared/window/EntryWindow.h"

// A contract with its schedule of values, on which each payment application is prepared.
class frmCBInformation : public EntryWindow {
public:
    frmCBInformation();

private:
    bool OpenEntry() override;
    bool SaveEntry() override;
    bool DeleteEntry() override;
    void CancelEntry() override { Edit.Close(); }
    void ClearEntry() override;

    void SetUpHeader();
    void SetUpLines();
    bool CheckCustomer();
    void ShowSummary();
    void ApplyRates();
    bool MayTypeRetainage();
    bool CheckItem();
    void ShowNew();
    bool CheckAmount(GridColumn& column);
    void Recalculate(bool byPercentage);

    ContractEdit Edit;
    clsCBInformation& Contract = Edit.Contract;
    clsCBDetail& Line = Edit.Line;
    double wipRate = 0, materialsRate = 0; // that the lines follow
    bool ratesWait = false;                // for a row that cannot be stored yet
    bool TypesRetainage() const { return wipRate == 0 && materialsRate == 0; } // the user does, item by item

    Form& Header = Body().Column();
    Entry& Customer = Header.Code("fldCustomer", QStringLiteral("Customer"), &Contract.Customer);
    Entry& Code = Header.Beside().Code("fldContract", QStringLiteral("Contract ID"), &Contract.Contract);
    Entry& Job = Header.Code("fldJob", QStringLiteral("Job"), &Contract.Job);
    Entry& Date = Header.Beside().Date("fldDate", QStringLiteral("Contract date"), &Contract.ContractDate);
    Entry& Project = Header.Text("fldProject", QStringLiteral("Project No."), &Contract.ProjectNo);
    Entry& Architect = Header.Beside().Code("fldArchitect", QStringLiteral("Architect"), &Contract.Architect);
    Entry& Application =
        Header.Number("fldApplication", QStringLiteral("Application No."), &Contract.ApplicationNo);
    Entry& From = Header.Beside().Date("fldFrom", QStringLiteral("Period"), &Contract.PeriodFrom);
    Entry& To = Header.Beside().Date("fldTo", QStringLiteral("to"), &Contract.PeriodTo);
    Entry& Due = Header.Beside().Date("fldDue", QStringLiteral("Due date"), &Contract.DueDate);
    Entry& WIPRate =
        Header.Percent("fldWIPRate", QStringLiteral("Retainage for WIP"), &Contract.WIPRetainage);
    Entry& MaterialsRate = Header.Beside().Percent(
        "fldMaterialsRate", QStringLiteral("Retainage for Stored Materials"), &Contract.SMatRetainage);
    Entry& Description = Header.Text("fldDescription", QStringLiteral("Description:"), &Contract.Description);
    Form& Accounts = Header.Frame(QStringLiteral("GL Accounts"));
    Entry& Receivables =
        Accounts.Account("fldReceivables", QStringLiteral("Receivables"), &Contract.ARAccount);
    Entry& Cash = Accounts.Account("fldCash", QStringLiteral("Cash"), &Contract.CashAccount);
    Entry& Retained = Accounts.Account("fldRetainage", QStringLiteral("Retainage"), &Contract.RetAccount);
    Entry& Income = Accounts.Account("fldIncome", QStringLiteral("Income"), &Contract.IncomeAccount);
    Entry& SalesTax = Accounts.Account("fldSalesTax", QStringLiteral("Sales Tax"), &Contract.TaxAccount);

    Form& Figures = Body().Beside().Column();
    Form& SummaryFrame = Figures.Frame(QStringLiteral("Payment Summary"));
    PaymentSummary Summary{SummaryFrame, true};
    Entry& Balance = Figures.Total("txtBalance", QStringLiteral("Contract Balance"));
    Entry& RetainageInvoice = Figures.Display("txtRetainageInvoice", QStringLiteral("Retainage Inv#"));
    Entry& ToReceivables = Body().CheckBox(
        "chkCB", QStringLiteral("Send information from this Contract to Accounts Receivable."),
        &Contract.LinkToAR);

    EntryGrid& Lines = Body().Grid("gridCB", 8);
    GridColumn& Item = Lines.Code(QStringLiteral("Item No."), &Line.ItemNo, 5);
    GridColumn& ChangeOrder = Lines.Code(QStringLiteral("CO"), &Line.COID, 2);
    GridColumn& Status = Lines.Text(QStringLiteral("Status"), &Line.Status);
    GridColumn& Work = Lines.Text(QStringLiteral("Description of work"), &Line.Description);
    GridColumn& Scheduled = Lines.Amount(QStringLiteral("Scheduled Value"), &Line.ScheduledValue);
    GridColumn& Previous = Lines.Amount(QStringLiteral("Previous WIP"), &Line.PreviousWIP);
    GridColumn& Now = Lines.Amount(QStringLiteral("WIP this Period"), &Line.WIPThisPeriod);
    GridColumn& Stored = Lines.Amount(QStringLiteral("Stored Materials"), &Line.MaterialsStored);
    GridColumn& Percentage = Lines.Percent(QStringLiteral("%"));
    GridColumn& Completed = Lines.Amount(QStringLiteral("Completed & Store"));
    GridColumn& ToFinish = Lines.Amount(QStringLiteral("Balance to Finish"));
    GridColumn& Retainage = Lines.Amount(QStringLiteral("Retainage"), &Line.Retainage);
};
