#include "ap/windows/frmAPInvoicePO.h"

#include "shared/clsControlInfo.h"
#include "shared/window/Selection.h"
#include <QLabel>

namespace {

QString QuantityText(double quantity) {
    return DecimalText(quantity, 5);
}

} // namespace

frmAPInvoicePO::frmAPInvoicePO(APOrderInvoice& invoice)
    : Window(QStringLiteral("Invoice Purchase Order")), Drawn(invoice) {
    const clsPOPending& order = Drawn.Order;
    Heading->setTextFormat(Qt::PlainText);
    Heading->setText(QStringLiteral("Purchase order %1\nVendor %2 - %3\nJob %4 - %5")
                         .arg(order.Number().trimmed(), order.Vendor().trimmed(),
                              NameOf(Codes::Vendors, order.Vendor()), order.Job().trimmed(),
                              NameOf(Codes::Jobs, order.Job())));
    SetUpGrid();
    SetUpTotals();
    MoreFollow.SetChecked(true);
    OKAndCancel([this] {
        if (!Grid.CommitRow()) return false;
        Drawn.IsLast = IsLast.IsChecked();
        return true;
    });
    ShowTotals();
}

void frmAPInvoicePO::SetUpGrid() {
    Grid.MayAdd = Grid.MayDelete = false;
    for (GridColumn* column : {&Line, &ItemCode, &Category, &Description, &Ordered, &Open, &Unit, &UnitCost})
        column->ReadOnly().Skip();
    UnitCost.Hint(
        ControlInfo().POAllowPriceVariance()
            ? "Another price is entered in the invoice's lines."
            : "Another price is entered in the invoice's lines, once \"Invoices may change the unit "
              "cost\" is set under \"Control Information\".");
    Quantity.Check([this] {
        APOrderInvoice::SetQuantity(Current(), Quantity.Decimal());
        ShowItem();
        return true;
    });
    Amount.Check([this] {
        APOrderInvoice::SetAmount(Current(), Amount.Amount());
        ShowItem();
        return true;
    });
    Grid.RowEntered = [this] { before = Current(); };
    Grid.CheckRow = [this] { return CheckRow(); };
    Grid.StoringRow = [this](bool) {
        before = Current();
        return true;
    };
    Grid.RowsChanged = [this] { // undone, perhaps
        Current() = before;
        ShowTotals();
    };
    QList<QStringList> rows;
    for (const APOrderInvoice::Item& item : std::as_const(Drawn.Items)) {
        const clsPOPendingLine& line = *item.Ordered;
        rows.append({QString::number(line.LineNo()), line.ItemCode(), line.Category(), line.Name(),
                     QuantityText(line.QuantityOrdered()), QuantityText(item.Open),
                     QuantityText(item.Quantity), line.OrderingUnit(), line.Price().ToText(),
                     item.Amount.ToText()});
    }
    Grid.SetRows(rows);
    if (!Drawn.Items.isEmpty()) before = Drawn.Items.first();
}

EntryGrid::RowCheck frmAPInvoicePO::CheckRow() {
    const double open = Current().Open;
    if (ControlInfo().POAllowQuantityVariance() || Current().Quantity <= open) return EntryGrid::Store;
    if (Message(QStringLiteral("The quantity invoiced (%1) is greater than the open quantity (%2)\n\n"
                               "Reduce the invoiced quantity to match the open quantity?")
                    .arg(Quantity.Text(), Open.Text()),
                YesNo | QuestionIcon) != AnswerYes) {
        Grid.GoTo(Quantity);
        return EntryGrid::Refuse;
    }
    APOrderInvoice::SetQuantity(Current(), open);
    ShowItem();
    return EntryGrid::Store;
}

void frmAPInvoicePO::ShowItem() {
    Quantity.SetText(QuantityText(Current().Quantity));
    Amount.SetAmount(Current().Amount);
    ShowTotals();
}

// Tax and freight follow the lines until the user changes them.
void frmAPInvoicePO::SetUpTotals() {
    SalesTax.SetLabel(QStringLiteral("Sales tax (%1%)").arg(Drawn.Order.PORevision().TaxRate()));
    SalesTax.Corrected([this](const QString&) {
        keepsTax = true;
        Drawn.SalesTax = SalesTax.Amount();
        ShowTotals();
    });
    Freight.Corrected([this](const QString&) {
        keepsFreight = true;
        Drawn.Freight = Freight.Amount();
        ShowTotals();
    });
}

void frmAPInvoicePO::ShowTotals() {
    if (!keepsTax) Drawn.SalesTax = Drawn.ProposedSalesTax();
    if (!keepsFreight) Drawn.Freight = Drawn.ProposedFreight();
    SalesTax.SetAmount(Drawn.SalesTax);
    Freight.SetAmount(Drawn.Freight);
    Total.SetAmount(Drawn.Total());
}
