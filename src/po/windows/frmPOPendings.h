#pragma once

#include "po/PurchaseOrderEdit.h"
#include "shared/window/EntryWindow.h"

// Purchase orders, one after another: to whom and for which job, what is ordered, and what comes on top.
class frmPOPendings : public EntryWindow {
public:
    frmPOPendings();
    QSize sizeHint() const override;

private:
    bool OpenEntry() override;
    bool IsKeyTaken() override { return Edit.IsNumberTaken(); }
    bool TakeKey(const QStringList& key) override { return Edit.Renumber(key.first()); }
    bool SaveEntry() override;
    bool DeleteEntry() override;
    void CancelEntry() override { Edit.Close(); }
    void ClearEntry() override;
    void EnableEntry(bool isOpen) override;
    void UserChanged() override;

    void TurnedTo(int page);
    void SetUpHeader();
    void SetUpGeneral();
    void SetUpLines();
    void SetUpTotals();
    void ShowState();
    void ShowTotals();
    void ProposeNumber();
    bool CheckNumber();
    bool CheckVendor();
    void TakeVendor(const QString& former);
    bool CheckJob();
    bool CheckCategory(const QString& category);
    bool CheckDivision();
    bool IsItemKnown();
    bool CheckItem();
    void FillFromCatalog();
    void ReadAmounts(clsPOPendingLine& line, double quantity) const;
    bool Extend(double formerQuantity);
    bool ShowCost(Money cost);
    bool FollowUnit();
    void FindPrice();
    void GoTo(PurchaseOrderEdit::Part part);
    CodeContext OfJob() const;

    PurchaseOrderEdit Edit;
    clsPOPending& Order = Edit.Order;
    clsPOPendingLine& Line = Edit.Line;
    clsPORevisions& Totals = Edit.Totals;
    const bool numbersByJob;
    QString proposedNumber;

    Form& Header = Body().Column();
    Entry& Number = Header.Code("fldNumber", QStringLiteral("Number"), nullptr, 10);
    Entry& Revision = Header.Beside().Display("txtRevision", QStringLiteral("Revision"));
    Entry& Status = Header.Beside().Display("txtStatus", QStringLiteral("Status"));
    Entry& Vendor = Header.Code("fldVendor", QStringLiteral("Vendor"), &Order.Vendor);
    Entry& Type = Header.Choice("cboType", QStringLiteral("Type"),
                                {QStringLiteral("Change Order"), QStringLiteral("Standard")});
    Entry& Overrun =
        Header.Beside().CheckBox("chkOverrun", QStringLiteral("Overrun Budget"), &Order.OverrunBudget);
    // No more invoices are expected for an order that went out.
    Entry& Complete =
        Header.Beside().CheckBox("chkComplete", QStringLiteral("PO Complete"), &Order.IsComplete);
    Entry& OrderNet = Header.Beside().Total("txtPONet", QStringLiteral("PO Net"), &Totals.NetAmount);

    Form& General = Body().Page(QStringLiteral("General"));
    Form& Place = General.Column();
    Entry& Job = Place.Code("fldJob", QStringLiteral("Job"), &Order.Job);
    Entry& Category = Place.Code("fldCategory", QStringLiteral("Category"), &Order.Category);
    Entry& Class = Place.Choice("cboClass", QStringLiteral("Class"), {});
    Entry& Account = Place.Account("fldAccount", QStringLiteral("GL Account"), &Order.GLAccount);
    Entry& Description = Place.Text("fldDescription", QStringLiteral("Description"), &Order.Description);
    Form& Delivery = General.Beside().Column();
    Entry& Buyer = Delivery.Text("fldBuyer", QStringLiteral("Buyer"), &Order.Buyer);
    Entry& ShipVia = Delivery.Text("fldShipVia", QStringLiteral("Ship Via"), &Order.ShippedVia);
    Entry& Board = Delivery.Text("fldBoard", QStringLiteral("F.O.B."), &Order.FreightBoard);
    Entry& Terms = Delivery.Text("fldTerms", QStringLiteral("Terms"), &Order.Terms);
    Entry& Delivered = Delivery.Date("fldDelivery", QStringLiteral("Delivery Date"), &Order.DeliveryDate);
    Entry& Issued = Delivery.Beside().Display("txtDate", QStringLiteral("Date"), &Order.DateIssued);
    Entry* FormName = nullptr;
    Entry* QuotationForm = nullptr;

    EntryGrid& Lines = Body().Page(QStringLiteral("Line Details")).Grid("gridPO", 12);
    GridColumn& Division = Lines.Code(QStringLiteral("Division"), &Line.Division);
    GridColumn& Item = Lines.Code(QStringLiteral("Item Code"), &Line.ItemCode).Characters(12);
    GridColumn& Name = Lines.Text(QStringLiteral("Item Description"), &Line.Name).Characters(17);
    GridColumn& LineCategory = Lines.Code(QStringLiteral("Category"), &Line.Category);
    GridColumn& Quantity = Lines.Decimal(QStringLiteral("Qty Ordered"), &Line.QuantityOrdered, 5);
    GridColumn& Unit = Lines.Text(QStringLiteral("Unit"), &Line.OrderingUnit);
    GridColumn& UnitCost = Lines.Amount(QStringLiteral("Unit Cost")).Characters(9);
    GridColumn& Extended =
        Lines.Amount(QStringLiteral("Extended Cost"), &Line.ExtendedCost).Characters(11).Fold();
    GridColumn& Invoiced = Lines.Decimal(QStringLiteral("Qty Invoiced"), &Line.QuantityInvoiced, 5);
    GridColumn& Activity = Lines.Code(QStringLiteral("Activity"), &Line.Activity);
    GridColumn& Variance = Lines.Amount(QStringLiteral("Variance"), &Line.VarianceAmount).Characters(10);
    GridColumn& Reason = Lines.Code(QStringLiteral("Reason"), &Line.Reason);
    GridColumn& Resolution = Lines.Code(QStringLiteral("Resolution"), &Line.Resolution);

    Form& Charges = Body().Page(QStringLiteral("Tax Freight and Scope"));
    Form& Figures = Charges.Figures();
    Entry& Gross = Figures.Total("txtGross", QStringLiteral("Gross"), &Totals.GrossAmount);
    Entry& TaxRate =
        Figures.Percent("fldTaxRate", QStringLiteral("Sales Tax"), &Totals.TaxRate, -999.99, 999.99, 4);
    Entry& Tax = Figures.Beside().Amount("fldTax", {}, &Totals.TaxAmount);
    Entry& FreightRate = Figures.Percent("fldFreightRate", QStringLiteral("Freight"), &Totals.FreightRate);
    Entry& Freight = Figures.Beside().Amount("fldFreight", {}, &Totals.FreightAmount);
    Entry& Net = Figures.Total("txtNet", QStringLiteral("Net"), &Totals.NetAmount);
    Entry& DiscountRate =
        Figures.Percent("fldDiscountRate", QStringLiteral("Discount"), &Totals.DiscountRate);
    Entry& Discount = Figures.Beside().Amount("fldDiscount", {}, &Totals.DiscountAmount);
    Entry& Memo =
        Charges.Beside().Column().Memo("fldMemo", QStringLiteral("Memo - Scope"), &Order.MemoField, 7);
};
