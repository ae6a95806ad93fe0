#include "ar/windows/frmARInvoice.h"

#include "ar/windows/PickInvoices.h"
#include "ar/windows/frmARCustomer.h"
#include "ar/windows/frmARNote.h"
#include "ar/windows/frmARPayment.h"
#include "po/clsPOCatalog.h"
#include "shared/window/Follow.h"
#include "shared/window/MainWindow.h"
#include "shared/window/OwnedGridRows.h"
#include "shared/window/PickList.h"
#include "shell/windows/Shell.h"

frmARInvoice::frmARInvoice() : InvoiceWindow(QStringLiteral("Invoice or Credit Memo")) {
    Header.layout()->setContentsMargins(6, 6, 6, 6);
    Terms.setMinimumWidth(fontMetrics().averageCharWidth() * 72); // room for the accounts' names
    SetUpKey();
    SetUpFields();
    SetUpLines();
    // From the last line the Tab key goes on to Save.
    btnPayment = Button("btnPayment", QStringLiteral("Apply &Payment"), [this] { ApplyPayment(); });
    AddNotesButton(QStringLiteral("&View Notes"), Lines);
    QPushButton* calculator = Button("btnCalculator", QStringLiteral("Calc&ulator"), ShowCalculator);
    for (QPushButton* button : {btnPayment, btnNotes, calculator}) button->setFocusPolicy(Qt::ClickFocus);
    ClearEntry();
}

// Which invoice it is

void frmARInvoice::SetUpKey() {
    Customer.Key()
        .List(Codes::Customers)
        .Pick([] { return PickCode(Codes::Customers); })
        .ShowName()
        .Hint("Enter a customer code.  Press F2 for a list of customers.")
        .Check([this] { return CheckCustomer(); });
    Number.Key()
        .Pick([this] { return PickARInvoice(Customer.Text()); })
        .Hint("Enter a new or existing invoice number.  Press F2 for a list of existing invoices.")
        .Entering([this] {
            if (Customer.IsBlank())
                Customer.Focus();
            else if (Number.IsBlank() && Owing.Read("=", Customer.Text()))
                Number.SetText(Proposed = Number.Rules().Formed(Owing.Autonumber()));
        })
        .Check([this] {
            if (Customer.Widget()->hasFocus()) Number.Clear(); // by the mouse
            return true;
        });
}

// Back to the customer: the number was proposed for another one.
bool frmARInvoice::focusNextPrevChild(bool next) {
    if (!next && Number.Widget()->hasFocus()) Number.Clear();
    return EntryWindow::focusNextPrevChild(next);
}

bool frmARInvoice::CheckCustomer() {
    if (Customer.IsBlank() || Owing.Read("=", Customer.Text())) return true;
    const int answer = Message(Customer.Text().trimmed() +
                                   QStringLiteral(" is not in this company's list of customers.  Do you "
                                                  "want to add it now?"),
                               YesNo | QuestionIcon);
    const QString code = Customer.Text();
    Customer.Clear();
    if (answer == AnswerYes) EnterCode<frmARCustomer>("mnuARCustomers", code);
    return false;
}

bool frmARInvoice::OpenEntry() {
    Owing.Read("=", Customer.Text());
    const bool isProposed = !Proposed.isEmpty() && Number.Text() == Proposed;
    if (isProposed)
        Number.SetText(Proposed = Number.Rules().Formed(Owing.Autonumber())); // unless others took it
    if (!Edit.Open(Customer.Text(), Number.Text(), isProposed)) return false;
    ShowEntry();
    if (Edit.State() == InvoiceEntry::New) {
        TakeTax(SalesTaxOf(Job.Text())); // the customer's job
        DueDate.SetDate(DueBy(Invoice.InvoiceDate()));
    }
    return true;
}

void frmARInvoice::ShowEntry() {
    const InvoiceEntry::States state = Edit.State();
    Lines.Show(OwnedGridRows(Invoice.Lines)); // first: the rows shown may be gone
    SetFound(state != InvoiceEntry::New);
    ShowFields();
    for (RateAndAmount* both : {&SalesTax, &Retainage}) both->Recalculate(); // tells which was entered
    ShowType();
    ShowTotals();
    for (Entry* type : {&IsInvoice, &IsCreditMemo}) type->Enable(Edit.MayConvert());
    btnPayment->setEnabled(state != InvoiceEntry::Processed);
    btnNotes->setEnabled(frmARNote::HasNotes(Owing));
    btnDelete->setText(state == InvoiceEntry::PendingDeletion ? QStringLiteral("UN-&Delete")
                                                              : QStringLiteral("&Delete"));
    Warning->setText(state == InvoiceEntry::PendingDeletion
                         ? QStringLiteral("This invoice will be deleted during the next Process.")
                     : state == InvoiceEntry::PendingChange
                         ? QStringLiteral("This invoice is waiting to be Processed.")
                         : QString());
    ShowLinesTotal(Edit.Invoice.LinesTotal());
}

void frmARInvoice::ClearEntry() {
    EntryWindow::ClearEntry();
    Edit.Close();
    Proposed.clear();
    CloseNotes();
    btnPayment->setEnabled(false);
    btnNotes->setEnabled(false);
    btnDelete->setText(QStringLiteral("&Delete"));
    Warning->clear();
    for (RateAndAmount* both : {&SalesTax, &Retainage}) both->SetByRate(true);
    ShowType();
    ShowLinesTotal({});
}

// What it says

void frmARInvoice::SetUpFields() {
    IsInvoice.Changed([this] { Convert(clsARInvoice::Invoices); });
    IsCreditMemo.Changed([this] { Convert(clsARInvoice::CreditMemos); });
    SetUpJob(Job, SalesTax, TaxAccount, [this](const QString& job) {
        return SalesTaxAccountOf(Invoice.Customer(), job, Invoice.Invoice());
    });
    InvoiceDate.Corrected([this](const QString& former) {
        Follow(DueDate, DateText(DueBy(ParseDateEntry(former))), DateText(DueBy(InvoiceDate.Date())));
    });
    TakeAccounts({&Income, &Receivables, &Cash, &TaxAccount, &RetainageAccount});
    Amount.Check([this] { return CheckAmount(); });
    Adjustment.Check([this] { return CheckAmount(); });
    for (RateAndAmount* both : {&SalesTax, &Retainage}) both->Changed = [this] { Recalculate(); };
}

void frmARInvoice::TakeTax(double rate) {
    Invoice.SalesTaxRate = rate;
    Invoice.SalesTaxRateEntered = true;
    Recalculate();
}

// By the customer's terms, when he has any
QDate frmARInvoice::DueBy(const QDate& invoiceDate) const {
    const bool hasTerms = Owing.DueIn() > 0 || Owing.DueOn() > 0;
    return hasTerms && invoiceDate.isValid() ? Owing.DueDate(invoiceDate) : QDate();
}

bool frmARInvoice::CheckAmount() {
    const bool isNegative = Invoice.Amount() < Money();
    if (isNegative) {
        Message(IsCreditMemo.IsChecked()
                    ? QStringLiteral("A negative sign is not required for a credit.")
                    : QStringLiteral("Please use Credit Memo to record a negative invoice."));
        Invoice.Amount = Invoice.Amount().Abs();
    }
    Recalculate();
    return !isNegative;
}

void frmARInvoice::Convert(int type) {
    if (Invoice.InvType() == type) return;
    Invoice.InvType = quint8(type);
    ShowType();
    Message(type == clsARInvoice::CreditMemos
                ? QStringLiteral("You have just converted your invoice into a credit memo.")
                : QStringLiteral("You have just converted your credit memo into an invoice."));
}

void frmARInvoice::ShowType() {
    const bool isCredit = Invoice.InvType() == clsARInvoice::CreditMemos;
    (isCredit ? IsCreditMemo : IsInvoice).SetChecked(true);
    ColorAsCreditMemo(Header, isCredit);
}

void frmARInvoice::Recalculate() {
    Invoice.FollowRates();
    for (Entry* field :
         {&Amount, &Adjustment, &SalesTax.Rate, &SalesTax.Amount, &Retainage.Rate, &Retainage.Amount})
        field->Refresh();
    for (RateAndAmount* both : {&SalesTax, &Retainage}) both->Recalculate();
    ShowTotals();
}

void frmARInvoice::ShowTotals() {
    Gross.SetAmount(Invoice.AdjustedGross());
    Net.SetAmount(Invoice.NetAmount());
    Payments.SetAmount(Invoice.TotalPayments());
    Unpaid.SetAmount(Invoice.Balance());
    CheckLinesTotal();
}

// What describes it

void frmARInvoice::SetUpLines() {
    Description.Pick([this] { return PickItem(); }).Check([this] {
        FillFromItem();
        return true;
    });
    TakeLines(Lines, Description, Quantity, Per, Total, Amount, Net,
              [this] { return Edit.Invoice.LinesTotal(); });
}

QString frmARInvoice::PickItem() {
    CodeContext billing;
    billing.Module = CodeContext::AR;
    billing.Division = BillingDivision;
    PickList::Replaced = Description.Text().section(QStringLiteral(" - "), 0, 0); // the item's code
    Item = PickCode(Codes::Items, billing);
    clsPOMasterCatalog item;
    return !Item.isEmpty() && item.Read("=", BillingDivision, Item)
               ? Item.trimmed() + QStringLiteral(" - ") + item.Name()
               : QString();
}

// The item's unit and price go with its description.
void frmARInvoice::FillFromItem() {
    clsPOMasterCatalog item;
    const QString code = std::exchange(Item, QString());
    if (code.isEmpty() || !item.Read("=", BillingDivision, code)) return;
    Unit.SetText(item.PricingUnit());
    Per.SetAmount(item.UnitPrice());
}

// Saving

bool frmARInvoice::SaveEntry() {
    const FieldBase* wrong = nullptr;
    if (Edit.Save(wrong)) return true;
    ShowEntry(); // it may have been loaded anew
    for (const auto& [field, entry] :
         {std::pair<const FieldBase*, Entry*>{&Invoice.InvoiceDate, &InvoiceDate},
          {&Invoice.DueDate, &DueDate},
          {&Invoice.IncomeAccount, &Income},
          {&Invoice.ReceivablesAccount, &Receivables},
          {&Invoice.CashAccount, &Cash},
          {&Invoice.SalesTaxAccount, &TaxAccount},
          {&Invoice.RetainageAccount, &RetainageAccount},
          {&Invoice.Amount, &Amount}})
        if (field == wrong) entry->Focus();
    return false;
}

bool frmARInvoice::DeleteEntry() {
    const InvoiceEntry::States state = Edit.State();
    DeletedText = state == InvoiceEntry::PendingDeletion
                      ? QStringLiteral("The delete was cancelled; the invoice stays.")
                  : state == InvoiceEntry::PendingChange
                      ? QStringLiteral("The change was deleted; the invoice stays as it was processed.")
                  : state == InvoiceEntry::Processed
                      ? QStringLiteral("The invoice will be deleted during the next Process.")
                      : QStringLiteral("Last entry deleted.");
    if (Edit.Delete()) return true;
    ShowEntry();
    return false;
}

void frmARInvoice::ApplyPayment() {
    if (!Lines.CommitRow()) return Lines.FocusHere();
    if (!frmARPayment(Edit).Run()) return;
    SetChanged();
    ShowTotals();
    Save();
}

static const Command invoices("mnuARAdd", [] { OpenWindow<frmARInvoice>(); });
