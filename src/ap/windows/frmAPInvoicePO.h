#pragma once

#include "ap/APOrderInvoice.h"
#include "shared/window/EntryGrid.h"
#include "shared/window/Window.h"

// The hint for prices that the company's settings keep from being changed
inline const QString PriceIsLocked =
    QStringLiteral("For another price, select \"Invoices may change the unit cost\" in Control Information.");

// What a new invoice bills of its purchase order.
class frmAPInvoicePO : public Window {
public:
    explicit frmAPInvoicePO(APOrderInvoice& invoice);

private:
    void SetUpGrid();
    void SetUpTotals();
    void ShowItem(); // and what follows from it
    void ShowTotals();
    EntryGrid::RowCheck CheckRow();
    QString GiveUpQuestion() override { return GiveUpChanges(); }
    APOrderInvoice::Item& Current() { return Drawn.Items[Grid.CurrentRow()]; }

    APOrderInvoice& Drawn;
    APOrderInvoice::Item before; // the one at hand, as it was stored last
    bool keepsTax = false, keepsFreight = false;

    QLabel* Heading = Body().Note({}, "txtHeading");
    EntryGrid& Grid = Body().Grid("Grid1", 9);
    GridColumn& Line = Grid.Number("Line");
    GridColumn& ItemCode = Grid.Code("Item Code", nullptr, 16);
    GridColumn& Category = Grid.Code("Category");
    GridColumn& Description = Grid.Text("Item Description");
    GridColumn& Ordered = Grid.Decimal("Qty Ordered", nullptr, 5);
    GridColumn& Open = Grid.Decimal("Open Qty", nullptr, 5);
    GridColumn& Quantity = Grid.Decimal("This Invoice", nullptr, 5);
    GridColumn& Unit = Grid.Code("Unit", nullptr, 6);
    GridColumn& UnitCost = Grid.Amount("Unit Cost");
    GridColumn& Amount = Grid.Amount("This Invoice $");

    Form& End = Body().Column();
    Entry& MoreFollow = End.Option("optMore", "More invoices will follow.");
    Entry& IsLast = End.Option("optLast", "This is the last invoice for this PO. (PO is completed.)");
    Form& Totals = Body().Beside().Figures();
    Entry& SalesTax = Totals.Amount("fldSalesTax", "Sales tax");
    Entry& Freight = Totals.Amount("fldFreight", "Freight");
    Entry& Total = Totals.Total("txtTotal", "Invoice total");
};
