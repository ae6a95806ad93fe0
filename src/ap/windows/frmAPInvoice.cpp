#include "ap/windows/frmAPInvoice.h"

#include "ap/BudgetWarning.h"
#include "ap/windows/PayeeNames.h"
#include "ap/windows/frmAPInvoicePO.h"
#include "ap/windows/frmAPPayments.h"
#include "ap/windows/frmAPVendor.h"
#include "ap/windows/frmJCOverBudget.h"
#include "jc/windows/JobColumns.h"
#include "shared/clsControlInfo.h"
#include "shared/window/Colors.h"
#include "shared/window/MainWindow.h"
#include "shared/window/PickList.h"
#include "shell/windows/Shell.h"

frmAPInvoice::frmAPInvoice() : EntryWindow(QStringLiteral("Invoice or Credit Memo")) {
    KeptKeys = 1;
    CancelTitle = QStringLiteral("Cancel");
    CancelledText = QStringLiteral("Last AP Invoice entry cancelled.");
    Header.layout()->setContentsMargins(6, 6, 6, 6);
    SetUpOrder();
    SetUpKey();
    SetUpFields();
    SetUpLines();
    // From the last line the Tab key goes on to Save.
    btnPayments = Button("btnPayments", QStringLiteral("Apply &Payments"), [this] { ApplyPayments(); });
    btnPayments->setFocusPolicy(Qt::ClickFocus);
    Button("btnCalculator", QStringLiteral("Calc&ulator"), ShowCalculator)->setFocusPolicy(Qt::ClickFocus);
    ClearEntry();
    Vendor.Focus();
}

// Which invoice it is

void frmAPInvoice::SetUpKey() {
    Vendor.Key()
        .List(Codes::Vendors)
        .Pick([] { return PickCode(Codes::Vendors); })
        .ShowName()
        .Hint("Enter a Vendor code.  Press F2 for a list of Vendors.")
        .Check([this] { return CheckVendor(); });
    Number.Key()
        .Pick([this] { return PickInvoice(); })
        .Hint("Enter a new or existing invoice number.  Press F2 for a list of existing invoices.")
        .Entering([this] {
            if (Vendor.IsBlank()) (fromOrders ? PO : Vendor).Focus();
        });
}

void frmAPInvoice::SetUpOrder() {
    FromPO.BeforeKey().Changed([this] {
        fromOrders = FromPO.IsChecked();
        for (Entry* field : {&PO, &Vendor, &Number}) field->Clear();
        EnableEntry(false);
        ShowOrderColumns();
        (fromOrders ? PO : Vendor).Focus();
    });
    PO.BeforeKey()
        .Hint("Enter an existing PO number.  Press F2 for a list of existing POs.")
        .Pick([] {
            CodeContext issued;
            issued.Module = CodeContext::PO;
            issued.WhatPO = 2;
            return PickCode(Codes::PurchaseOrders, issued);
        })
        .Check([this] { return CheckOrder(); });
}

bool frmAPInvoice::CheckOrder() {
    clsPOPending order;
    Vendor.Clear();
    if (PO.IsBlank()) return true;
    if (order.Read("=", PO.Text())) {
        Vendor.SetText(order.Vendor());
        KeptKeys = 1; // Cancel gives up the order first
        StartsAt = &PO;
        return true;
    }
    return Refuse(QStringLiteral(
        "Invalid PO number.  Please enter an existing PO number, or select one from the list."));
}

bool frmAPInvoice::DrawOnOrder() {
    APOrderInvoice drawn(PO.Text());
    const QString number = PO.Text().trimmed();
    if (drawn.Order.Number().isEmpty() || !drawn.Order.GLAccount()) { // an invoice without an order, then
        AppMsgBox(drawn.Order.Number().isEmpty()
                      ? QStringLiteral("The PO %1 is missing.").arg(number)
                      : QStringLiteral("PO %1 has no General Ledger account.").arg(number),
                  InformationIcon, QStringLiteral("Purchase Orders"));
        return true;
    }
    if (!frmAPInvoicePO(drawn).Run()) return false;
    Edit.DrawOn(drawn);
    return true;
}

// The lines of an order stay as it has them, but for what the company lets vary.
void frmAPInvoice::ShowOrderColumns() {
    const bool ofOrder = FromPO.IsChecked();
    Lines.MayAdd = Lines.MayDelete = !ofOrder;
    Quantity.Hidden(!ofOrder);
    UnitCost.Hidden(!ofOrder);
    QWidget* frame = parentWidget();
    const int missing = Lines.Widget()->sizeHint().width() - Lines.width();
    if (ofOrder && frame && missing > 0) { // makes room for them
        const int room = frame->parentWidget()->width();
        const int width = std::max(frame->width(), std::min(frame->width() + missing, room));
        frame->setGeometry(std::min(frame->x(), room - width), frame->y(), width, frame->height());
    }
}

bool frmAPInvoice::CheckVendor() {
    const QString code = Vendor.Text();
    if (Vendor.IsBlank() || clsAPVendor().Read("=", code)) return true;
    const int answer = Message(code.trimmed() + QStringLiteral(" is not in this company's list of Vendors.  "
                                                               "Do you want to add it now?"),
                               YesNo | QuestionIcon);
    Vendor.Clear();
    if (answer == AnswerYes) EnterCode<frmAPVendor>("mnuAPVendors", code);
    return false;
}

QString frmAPInvoice::PickInvoice() {
    QList<QStringList> rows;
    clsAPInvoice row;
    for (clsAPInvoice& invoice : Each(row, "PrimaryKey", Vendor.Text())) {
        const QString number = invoice.Invoice().trimmed();
        if (!PO.IsBlank() && invoice.PO() != PO.Text()) continue;
        if (rows.isEmpty() ||
            rows.last().first() != number) // a pending copy and the processed one are the same
            rows << QStringList{number, invoice.AdjustedNet().ToText(), invoice.InvoiceDate.Text(),
                                invoice.Description()};
    }
    if (rows.isEmpty()) {
        Message(QStringLiteral("Invoice list is empty."));
        return {};
    }
    return PickRow(NameOf(Codes::Vendors, Vendor.Text()), {"Invoice", "Amount", "Date", "Description"}, rows)
        .value(0);
}

bool frmAPInvoice::OpenEntry() {
    typedOrder = PO.Text();
    KeptKeys = 1;
    StartsAt = &Number;
    if (!Edit.Open(Vendor.Text(), Number.Text(), PO.Text())) return false;
    if (Edit.State() == APInvoiceEdit::New && !PO.IsBlank() && !DrawOnOrder()) {
        Edit.Close();
        return false;
    }
    typedOrder.clear();
    if (fromOrders) { // the next one is of another order
        KeptKeys = 0;
        StartsAt = &PO;
    }
    FromPO.SetChecked(!Invoice.PO().isEmpty());
    PO.SetText(Invoice.PO());
    ShowOrderColumns();
    SetFound(true);
    SetChanged(Edit.State() == APInvoiceEdit::New);
    ShowFields();
    btnPayments->setEnabled(!Invoice.Hold());
    ShowSign();
    Recalculate();
    WorkersCompRate.SetText(QStringLiteral("WC Rate ") + PercentageText(Edit.Vendor.WCWithholdingRate()));
    LiabilityRate.SetText(QStringLiteral("GLI Rate ") + PercentageText(Edit.Vendor.GLIWithholdingRate()));
    btnDelete->setText(Edit.State() == APInvoiceEdit::WaitingDeletion ? QStringLiteral("UN-&Delete")
                                                                      : QStringLiteral("&Delete"));
    Lines.Show({.Next = [this](qint64 after, int count) { return Edit.LinesAfter(after, count); },
                .At = [this](qint64 line) { return Edit.Line(line); },
                .New = [this] { return &Edit.EmptyLine(); },
                .Save = [this](Record&, qint64 line) { return Edit.StoreLine(line); },
                .Remove = [this](qint64 line) { return Edit.RemoveLine(line); }});
    ShowLineTotals();
    return true;
}

void frmAPInvoice::EnableEntry(bool isOpen) {
    EntryWindow::EnableEntry(isOpen);
    if (btnPayments) btnPayments->setEnabled(isOpen);
    FromPO.Enable(!isOpen);
    PO.Enable(!isOpen && fromOrders);
    if (!isOpen) Vendor.Enable(!fromOrders); // the order tells it
}

void frmAPInvoice::ClearEntry() {
    EntryWindow::ClearEntry();
    for (RateAndAmount* both : {&Retainage, &Discount}) both->SetByRate(true);
    Edit.Close();
    FromPO.Enable(); // the next entry may begin there
    PO.Enable(fromOrders);
    FromPO.SetChecked(fromOrders);
    PO.SetText(std::exchange(typedOrder, {}));
    ShowOrderColumns();
    btnDelete->setText(QStringLiteral("&Delete"));
    ShowSign();
    ShowWarnings();
}

// What it says

void frmAPInvoice::SetUpFields() {
    Hold.Changed([this] { btnPayments->setEnabled(!Hold.IsChecked()); });
    IsInvoice.Changed([this] { Convert(false); });
    IsCreditMemo.Changed([this] { Convert(true); });

    InvoiceDate.IfBlank(ProcessingDate)
        .Hint("Enter the date printed on the invoice.")
        .Corrected([this](const QString& former) {
            Edit.FollowDate(ParseDateEntry(former));
            for (Entry* date : {&DiscountExpires, &DueDate}) date->Refresh();
            Recalculate();
            ShowWarnings();
        });
    DiscountExpires.Hint("Enter the date the discount expires.").Entering([this] { ProposeDates(); });
    DueDate.Hint("Enter the date the invoice is due to be paid.").Entering([this] { ProposeDates(); });

    const auto showOrderLines = [this] {
        if (Invoice.PO().isEmpty()) return;
        Lines.Reload();
        ShowLineTotals();
    };
    for (Entry* amount : {&Amount, &Adjustment, &WorkersComp, &Liability})
        amount->Check([this, amount, showOrderLines] {
            ProposeDates(); // the mouse may have passed them over
            const bool isCredit = !Edit.CreditMemo && Invoice.PO().isEmpty() && Invoice.Gross() < Money();
            if (isCredit) Message(QStringLiteral("Please use Credit Memo to record a negative invoice."));
            Recalculate();
            if (amount == &Adjustment) showOrderLines();
            return !isCredit;
        });
    Discount.Changed = [this] { Recalculate(); };
    Retainage.Changed = [this, showOrderLines] {
        Recalculate();
        if (!Invoice.PO().isEmpty()) Invoice.SpreadRetainage();
        showOrderLines();
    };
    Amount.Hint("Enter the amount of the invoice.");
    Adjustment.Hint("Enter any adjustments to the amount of the invoice.");
    Retainage.Rate.Hint("Enter the retainage rate, between 0 and 99.99%.");
    Retainage.Amount.Hint("Enter the retainage amount, if any.");
    WorkersComp.Hint("Enter the amount of Workers Comp withholding, if any");
    Liability.Hint("Enter the amount of General Liability Insurance, if any.");
    Discount.Rate.Hint("Enter the discount rate, between 0 and 99.99%.");
    Discount.Amount.Hint("Enter the discount amount, if any.");
}

void frmAPInvoice::ProposeDates() {
    for (const auto& [date, term] : {std::pair(&DiscountExpires, clsAPVendor::DiscountTerm),
                                     std::pair(&DueDate, clsAPVendor::PaymentTerm)})
        if (date->IsBlank()) date->SetDate(Edit.Vendor.DefaultDate(InvoiceDate.Date(), term));
}

void frmAPInvoice::Convert(bool toCreditMemo) {
    if (Edit.CreditMemo != toCreditMemo) FollowSign(); // it may be one by its amount
    if (Edit.CreditMemo == toCreditMemo) return;
    Edit.CreditMemo = toCreditMemo;
    TellConversion();
}

void frmAPInvoice::FollowSign() {
    const bool wasCreditMemo = Edit.CreditMemo;
    Edit.FollowSign();
    if (Edit.CreditMemo == wasCreditMemo) return;
    Recalculate();
    Lines.Reload();
    ShowLineTotals();
    TellConversion();
}

void frmAPInvoice::TellConversion() {
    ShowSign();
    Message(Edit.CreditMemo ? QStringLiteral("You have just converted your invoice into a credit memo.")
                            : QStringLiteral("You have just converted your credit memo into an invoice."));
}

void frmAPInvoice::ShowSign() {
    (Edit.CreditMemo ? IsCreditMemo : IsInvoice).SetChecked(true);
    ColorAsCreditMemo(Header, Edit.CreditMemo);
    QPalette colors = Header.palette();
    if (!Edit.CreditMemo) colors.setColor(QPalette::WindowText, AlarmColor(colors));
    Warnings->setPalette(colors);
}

void frmAPInvoice::Recalculate() {
    Edit.Recalculate();
    for (Entry* field : {&Amount, &Adjustment, &Retainage.Rate, &Retainage.Amount, &WorkersComp, &Liability,
                         &Discount.Rate, &Discount.Amount})
        field->Refresh();
    for (RateAndAmount* both : {&Retainage, &Discount}) both->Recalculate();
    Net.SetAmount(Invoice.NetAmount());
    AdjustedNet.SetAmount(Invoice.AdjustedNet());
    Payments.SetAmount(Invoice.AmountPaid());
    Taken.SetAmount(Invoice.DiscountTaken());
    Unpaid.SetAmount(Invoice.UnpaidBalance());
    ShowWarnings();
}

void frmAPInvoice::ShowWarnings() {
    QStringList warnings;
    if (Edit.IsOpen())
        warnings = {Edit.StateWarning(), Edit.GeneralLiabilityWarning(), Edit.WorkersCompWarning()};
    warnings.removeAll(QString());
    Warnings->setText(warnings.join(u'\n'));
}

// What it is for

void frmAPInvoice::SetUpLines() {
    SetUpJobColumns({.Job = Job,
                     .Category = Category,
                     .Class = &Class,
                     .Account = Account,
                     .Description = &AccountName,
                     .NewClass = [this] { return Edit.DefaultClass(TypedLine()); },
                     .NewJobEmptiesCategory = true,
                     .Title = QStringLiteral("Accounts Payable Validation")});
    LineAmount
        .Default([this] {
            const Money rest = Edit.DefaultAmount(TypedLine());
            return rest.IsZero() ? QString() : rest.ToText();
        })
        .Check([this] {
            WarnOfBudget();
            return true;
        });
    LineHold.IfBlank([] { return QStringLiteral("No"); });
    const auto ofOrder = [this] { return FromPO.IsChecked(); };
    for (GridColumn* column : {&Job, &Account, &LineAmount, &LineHold}) column->Skip(ofOrder);
    Category.Skip([this] { return FromPO.IsChecked() || Job.IsBlank(); });
    Class.Skip([this] { return FromPO.IsChecked() || Category.IsBlank(); });
    Quantity.Skip([] { return !ControlInfo().POAllowQuantityVariance(); }).Hint([] {
        return ControlInfo().POAllowQuantityVariance()
                   ? QString()
                   : QStringLiteral(
                         "For another quantity, select \"Invoices may exceed the open quantity\" in "
                         "Control Information.");
    });
    UnitCost.Skip([] { return !ControlInfo().POAllowPriceVariance(); }).Hint([] {
        return ControlInfo().POAllowPriceVariance() ? QString() : PriceIsLocked;
    });
    for (GridColumn* column : {&Quantity, &UnitCost})
        column->Check([this] {
            LineAmount.SetAmount(
                Edit.OrderLineAmount(Lines.CurrentId(), Quantity.Decimal(), UnitCost.Amount()));
            WarnOfBudget();
            return true;
        });
    LinePaid.Skip();
    Lines.CheckRow = [this] {
        switch (Edit.CheckLine(TypedLine(), Lines.CurrentId())) {
        case APInvoiceEdit::EmptyRow:
            return EntryGrid::Drop;
        case APInvoiceEdit::RefusedLine:
            Lines.GoTo(WrongColumn());
            return EntryGrid::Refuse;
        case APInvoiceEdit::GoodLine:
            break;
        }
        if (FromPO.IsChecked()) {
            Edit.ChangeOrderLine(Lines.CurrentId(), Quantity.Decimal(), UnitCost.Amount());
            LineAmount.SetAmount(Edit.Line(Lines.CurrentId())->Amount());
            Recalculate();
        }
        return EntryGrid::Store;
    };
    Lines.CellsChanged = [this] { ShowLineTotals(); };
    Lines.Deleting = [this](const QList<int>& rows) {
        if (rows.size() == 1) return true;
        return Refuse(QStringLiteral("You may only delete one row at a time."));
    };
}

// Where a refused line is to be corrected
const GridColumn& frmAPInvoice::WrongColumn() const {
    if (Account.Number() == 0 && Class.IsBlank()) return Job.IsBlank() ? Account : Category;
    if (LineAmount.Amount().IsZero() || Job.IsBlank()) return LineAmount;
    return Category.IsBlank() ? Category : Class.IsBlank() ? Class : LineAmount;
}

APLineEntry frmAPInvoice::TypedLine() const {
    return {.Job = Job.Text(),
            .Category = Category.Text(),
            .Class = Class.Text(),
            .Account = int(Account.Number()),
            .Amount = LineAmount.Amount()};
}

void frmAPInvoice::WarnOfBudget() {
    const APLineEntry typed = TypedLine();
    if (!Edit.IsOverBudget(typed, Lines.CurrentId())) return;
    clsAPLine line;
    line.Vendor = Invoice.Vendor();
    line.Invoice = Invoice.Invoice();
    line.Line = short(Lines.CurrentId());
    line.Job = typed.Job;
    line.Category = typed.Category;
    line.Class = typed.Class;
    line.Amount = Edit.AsStored(typed.Amount);
    if (const BudgetWarning warning(line); warning.IsOver()) frmJCOverBudget(warning).Run();
}

void frmAPInvoice::ShowLineTotals() {
    const auto typed = [this](const GridColumn& column) {
        return Lines.Unstored([&] { return column.IsBlank() ? Money() : LineAmount.Amount(); });
    };
    LedgerTotal.SetAmount(Edit.GeneralLedgerTotal() + typed(Account));
    JobTotal.SetAmount(Edit.JobCostTotal() + typed(Job));
}

// Payments

bool frmAPInvoice::MayPayVendor() {
    const clsAPVendor& vendor = Edit.Vendor;
    if (!vendor.Hold()) return true;
    QString text = QStringLiteral("Vendor '%1' was placed on hold").arg(vendor.Name());
    if (!vendor.HoldBy().isEmpty()) text += QStringLiteral(" by ") + vendor.HoldBy();
    text += QStringLiteral(".\n");
    if (!vendor.HoldBecause().isEmpty()) text += QStringLiteral("Reason: ") + vendor.HoldBecause();
    text += QStringLiteral("\n\nDo you still wish to pay %1?").arg(vendor.Vendor().trimmed());
    return Message(text, YesNo | QuestionIcon) == AnswerYes;
}

void frmAPInvoice::ApplyPayments() {
    if (Invoice.AdjustedNet().IsZero()) {
        Message(QStringLiteral("Invoice adjusted net is zero.  No payments are needed."));
        return;
    }
    if (!MayPayVendor() || !Lines.CommitRow()) return;
    FollowSign();
    if (Invoice.Lines().empty()) {
        Message(QStringLiteral("Please enter invoice lines before paying the invoice."));
        return;
    }
    if (frmAPPayments(Edit).Run()) SetChanged();
    Recalculate();
    Lines.Reload();
    if (btnSave->isEnabled()) btnSave->setFocus();
}

// Saving

bool frmAPInvoice::DeleteEntry() {
    if (!Edit.Delete()) return false;
    DeletedText = Edit.Outcome;
    return true;
}

bool frmAPInvoice::SaveEntry() {
    if (!LinesAreOnFile(
            Lines, Job, Category,
            CompanyDatabase().Query(
                QStringLiteral(R"(SELECT Job, Category FROM "AP Lines" WHERE Vendor = ? AND Invoice = ?)"),
                {Invoice.Vendor(), Invoice.Invoice()})))
        return false;
    FollowSign();
    if (Edit.Save()) {
        SavedText = Edit.Outcome;
        return true;
    }
    Hold.Refresh();
    btnPayments->setEnabled(!Invoice.Hold());
    switch (Edit.Place) {
    case APInvoiceEdit::InvoiceDate:
        InvoiceDate.Focus();
        break;
    case APInvoiceEdit::DiscountExpires:
        DiscountExpires.Focus();
        break;
    case APInvoiceEdit::DueDate:
        DueDate.Focus();
        break;
    case APInvoiceEdit::Lines:
    case APInvoiceEdit::LinePayments:
        Lines.FocusHere();
        break;
    case APInvoiceEdit::ApplyPayments:
        btnPayments->setFocus();
        break;
    case APInvoiceEdit::Nowhere:
        break;
    }
    return false;
}

static const Command invoices(
    "mnuAPAdd", [] { return HaveVendors(); }, [] { OpenWindow<frmAPInvoice>(); });
