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
        const auto hasAmount = [](const APOrderInvoice::Item& item) { return bool(item.Amount); };
        if (std::ranges::none_of(Drawn.Items, &APOrderInvoice::Item::IsChosen) ||
            (Drawn.Total() && std::ranges::none_of(Drawn.Items, hasAmount))) // free goods can't carry it
            return Refuse(QStringLiteral("Please enter what is billed of the order.  If the invoice is for "
                                         "freight or tax alone, enter it without the purchase order."));
        Drawn.IsLast = IsLast.IsChecked();
        return true;
    });
    ShowTotals();
}

void frmAPInvoicePO::SetUpGrid() {
    Grid.MayAdd = Grid.MayDelete = false;
    for (GridColumn* column : {&Line, &ItemCode, &Category, &Description, &Ordered, &Open, &Unit, &UnitCost})
        column->ReadOnly().Skip();
    const QString price = ControlInfo().POAllowPriceVariance()
                              ? QStringLiteral("Change the price in the invoice's lines.")
                              : PriceIsLocked;
    UnitCost.Hint(price);
    Amount.Hint(QStringLiteral("The quantity follows.  ") + price);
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
    APOrderInvoice::Item& item = Current();
    const bool isReturn = item.Ordered->ExtendedCost() < Money(),
               isMore = isReturn ? item.Quantity < item.Open : item.Quantity > item.Open,
               isTooMuch = item.Ordered->IsLumpSum() && item.Amount.Abs() > item.Rest.Abs() &&
                           isReturn == (item.Amount < Money());
    if (ControlInfo().POAllowQuantityVariance() || !(isMore || isTooMuch)) return EntryGrid::Store;
    const QString text = QStringLiteral("The %1 invoiced (%2) is greater than the open %1 (%3)\n\n"
                                        "Reduce the invoiced %1 to match the open %1?\n\n"
                                        "To bill all of it, answer No and press Cancel.  Then select "
                                        "\"Invoices may exceed the open quantity\" in Control Information, "
                                        "page Purchase Orders, and enter the invoice again.");
    if (Message(isMore ? text.arg(QStringLiteral("quantity"), Quantity.Text(), Open.Text())
                       : text.arg(QStringLiteral("amount"), item.Amount.ToText(), item.Rest.ToText()),
                YesNo | QuestionIcon) != AnswerYes) {
        Grid.GoTo(isMore ? Quantity : Amount);
        return EntryGrid::Refuse;
    }
    if (isMore) APOrderInvoice::SetQuantity(item, item.Open);
    if (isTooMuch) APOrderInvoice::SetAmount(item, item.Rest);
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
