#include "ar/windows/frmARReceipt.h"

#include "ar/clsARCustomer.h"
#include "gl/GLBatch.h"
#include "shared/Colleagues.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include "shell/windows/Shell.h"
#include <QPushButton>

frmARReceipt::frmARReceipt(const QDate& depositDate)
    : Window(QStringLiteral("Receipt")), depositDate(depositDate), batch(depositDate) {
    DepositDate.SetText(DateText(depositDate));
    Check.Changed([this] { Choose(clsARReceipt::Checks); });
    Cash.Changed([this] { Choose(clsARReceipt::Cash); });
    Card.Changed([this] { Choose(clsARReceipt::CreditCards); });
    CheckDate.IfBlank([this] { return DateText(this->depositDate); });
    Customer.List([this] { return customers; })
        .Known([](const QString& typed) {
            clsARCustomer customer;
            return customer.Read("=", typed) || customer.ReadBy("ByName", "=", typed);
        })
        .Check([this] { return ChooseCustomer(); });
    Amount.Check([this] {
        ShowWords();
        return true;
    });
    Grid.MayAdd = Grid.MayDelete = false;
    Grid.setMinimumWidth(fontMetrics().averageCharWidth() * 136);
    Grid.RowsChanged = [this] { ShowTotal(); };
    Summary.Tip([this] { return Summary.Text(); });
    Payment.Entering([this] {
        if (Receipt.PmtType() != clsARReceipt::Cash && Number.IsBlank()) Number.Focus();
    });
    Payment.IfBlank([] { return Money().ToText(); }).Check([this] { return LimitPayment(); });

    btnProcess = Button("btnProcess", QStringLiteral("Process"), [this] { Process(); });
    SetDefault(btnProcess);
    ExitButton("btnCancel", QStringLiteral("Cancel"), [this] {
        if (btnProcess->isEnabled())
            ClearEntry();
        else
            Close(); // nothing has been typed
    });
    Button("btnCalculator", QStringLiteral("Calc&ulator"), ShowCalculator);
    ExitButton("btnExit", QStringLiteral("E&xit"));
    ListCustomers();
    ClearEntry();
}

void frmARReceipt::ListCustomers() {
    QSet<QString> owing;
    for (const CodeAndName& customer : CustomersWhoOwe()) owing << customer.Code.trimmed();
    // One name is one customer, also beside those who owe nothing.
    customers = everybody = ByName(clsARCustomer().List(true));
    customers.removeIf([&](const CodeAndName& customer) { return !owing.contains(customer.Name); });
}

// How the money came

void frmARReceipt::Choose(int type) {
    Receipt.PmtType = quint8(type);
    for (Entry* entry : {&Number, &CheckDate, &Expires}) entry->SetText({});
    Receipt.Check = Receipt.ExpDate = "";
    Receipt.CheckDate = QDate();
    ShowType();
}

void frmARReceipt::ShowType() {
    const int type = Receipt.PmtType();
    Number.SetLabel(type == clsARReceipt::CreditCards ? QStringLiteral("Credit card number")
                                                      : QStringLiteral("Check number"));
    Number.Show(type != clsARReceipt::Cash);
    CheckDate.Show(type == clsARReceipt::Checks);
    Expires.Show(type == clsARReceipt::CreditCards);
}

void frmARReceipt::ShowWords() {
    const AmountLines words = Amount.IsBlank() ? AmountLines{} : AmountInWords(Amount.Amount());
    Words1.SetText(words.First);
    Words2.SetText(words.Second);
}

// The customer

// By name or code. The list offers who owes something on an invoice; others may pay retainage, or an invoice that waits.
bool frmARReceipt::ChooseCustomer() {
    const QString typed = Customer.Text().trimmed();
    if (typed.compare(customerName, Qt::CaseInsensitive) == 0) return true;
    CodeList found;
    if (!typed.isEmpty()) {
        ListCustomers(); // colleagues may have billed another one of that name
        found = MeantByName(typed, customers, everybody);
        if (found.isEmpty()) return Refuse(QStringLiteral("Please select a customer name."));
        if (found.size() > 1) return Refuse(WhichOne(found));
    }
    if (!customerName.isEmpty()) {
        if (Message(
                QStringLiteral("You have not processed the receipt for %1.  Are you changing the customer?")
                    .arg(customerName),
                YesNo | QuestionIcon) != AnswerYes) {
            Customer.SetText(customerName);
            return true;
        }
        ClearEntry();
    }
    if (found.isEmpty()) return true;
    customerName = found[0].Code;
    Customer.SetText(customerName);
    Receipt.Customer = found[0].Name;
    if (!LoadInvoices()) {
        ClearEntry();
        return false;
    }
    if (invoices.isEmpty())
        Message(QStringLiteral("%1 has no open invoice for this receipt.\n\n").arg(customerName) +
                HowToReceive(Receipt.Customer()));
    return true;
}

bool frmARReceipt::LoadInvoices() {
    QString reason;
    if (!customerLock.IsHeld() &&
        !customerLock.Take(QStringLiteral("M02S2F02B"), Receipt.Customer(), {}, &reason)) {
        Message(QStringLiteral("Customer '%1' is not available\n%2").arg(customerName, reason));
        return false;
    }
    const QList<AROpenInvoice> typed = Payments();
    invoices = OpenARInvoices(Receipt.Customer());
    QList<QStringList> rows;
    for (const AROpenInvoice& invoice : std::as_const(invoices)) {
        Money payment;
        for (const AROpenInvoice& before : typed) // those of a changed invoice are to be looked at again
            if (before.Invoice == invoice.Invoice && before.Balance == invoice.Balance)
                payment = before.Payment;
        rows.append({invoice.Invoice.trimmed(), DateText(invoice.Date), invoice.Summary, invoice.Net.ToText(),
                     invoice.Balance.ToText(), payment.ToText()});
    }
    Grid.SetRows(rows);
    ShowTotal();
    return true;
}

// Its invoices

bool frmARReceipt::LimitPayment() {
    const Money balance = Balance.Amount(), paid = Payment.Amount();
    if (balance < Money() && paid > Money())
        Payment.SetAmount(-std::min(paid, -balance)); // for a credit memo
    else if (balance > Money() ? paid > balance : balance < Money() && paid.Abs() > balance.Abs())
        Payment.SetAmount(balance);
    ShowTotal();
    return true;
}

QList<AROpenInvoice> frmARReceipt::Payments() {
    QList<AROpenInvoice> typed = invoices;
    for (int row = 0; row < typed.size(); ++row) typed[row].Payment = AtoC(Grid.TextOf(row, Payment));
    return typed;
}

Money frmARReceipt::Distributed() {
    Money total;
    for (const AROpenInvoice& invoice : Payments()) total += invoice.Payment;
    return total;
}

// "Process"

// What the invoices can still take.
static Money StillOpen(const QList<AROpenInvoice>& payments) {
    Money open;
    for (const AROpenInvoice& invoice : payments)
        if (invoice.Balance > Money()) open += invoice.Balance - invoice.Payment;
    return open;
}

bool frmARReceipt::Validate() {
    const int type = Receipt.PmtType();
    if (type == clsARReceipt::Checks && Number.IsBlank())
        return Refuse(QStringLiteral("Please enter a check number."), Number);
    if (type == clsARReceipt::Checks && !CheckDate.Date().isValid())
        return Refuse(QStringLiteral("Please enter a check date."), CheckDate);
    if (type == clsARReceipt::CreditCards && Number.IsBlank())
        return Refuse(QStringLiteral("Please enter a credit card number."), Number);
    if (customerName.isEmpty()) return Refuse(QStringLiteral("Please select a customer name."), Customer);
    if (!CheckPostingDate(depositDate, windowTitle())) return false;
    const QList<AROpenInvoice> payments = Payments();
    if (std::none_of(payments.begin(), payments.end(),
                     [](const AROpenInvoice& invoice) { return bool(invoice.Payment); })) {
        QString missing = ARInvoicesToProcess(Receipt.Customer());
        if (missing.isEmpty() && payments.isEmpty()) missing = HowToReceive(Receipt.Customer());
        return Refuse(
            (QStringLiteral("Please apply the receipt amount to invoices.\n\n") + missing).trimmed(), Grid);
    }
    const Money total = Distributed(), received = Amount.Amount();
    if (received == total) return true;
    QString hint;
    if (const Money rest = received - total; rest < Money()) {
        if (received)
            hint = QStringLiteral("With Yes, %1 is recorded that was not received.  ").arg((-rest).ToText());
        hint += ARInvoicesToProcess(Receipt.Customer()); // a credit memo lowers what comes
    } else {
        const Money open = StillOpen(payments);
        hint = QStringLiteral("With Yes, %1 is not recorded.  ").arg(rest.ToText());
        if (open) hint += QStringLiteral("These invoices can still take %1.  ").arg(open.ToText());
        hint += rest > open ? HowToReceive(Receipt.Customer(), true)
                            : ARInvoicesToProcess(Receipt.Customer(), false);
    }
    const QString question =
        (QStringLiteral("The amount of the receipt (%1) is not equal to the total payments against invoices "
                        "(%2).  Do you want to change the amount of the receipt to match the payment "
                        "total?\n\n")
             .arg(received.ToText(), total.ToText()) +
         hint)
            .trimmed();
    // What was typed isn't given up by an Enter too many.
    if (Message(question, YesNo | QuestionIcon | (received ? SecondButtonDefault : 0)) != AnswerYes)
        return false;
    Receipt.Amount = total;
    Amount.SetAmount(total);
    ShowWords();
    return true;
}

void frmARReceipt::Process() {
    if (!Grid.CommitRow() || !Validate()) return;
    customerLock.Release(); // the process needs all of receivables
    ProcessLock lock;
    if (!TakeOrAsk(
            lock, "M02S2F02",
            QStringLiteral("All other users must exit Accounts Receivable before you can process this "
                           "Receipt.\n%1\nClick on Process again or click Cancel to cancel the Receipt."),
            windowTitle())) {
        LoadInvoices();
        return;
    }
    const bool done = batch.Process(Receipt, Payments());
    lock.Release();
    if (!done) {
        LoadInvoices();
        return;
    }
    AfterSave([this] {
        ListCustomers();
        ClearEntry();
    });
    ShowReceived();
}

void frmARReceipt::ClearEntry() {
    customerLock.Release();
    customerName.clear();
    invoices.clear();
    Grid.Clear();
    Receipt.AddNew();
    ShowFields();
    for (Entry* entry : {&Customer, &Amount}) entry->Clear();
    ShowWords();
    ShowTotal();
    Check.SetChecked(true);
    ShowType();
    btnProcess->setEnabled(false);
    Check.Focus();
}

void frmARReceipt::UserChanged() {
    btnProcess->setEnabled(true);
}

QString frmARReceipt::GiveUpQuestion() {
    return btnProcess->isEnabled() ? QStringLiteral("Cancel this receipt?") : QString();
}

// What comes on another day is another deposit, unless the user has chosen a date of his own for this one.
void frmARReceipt::DateMoved(const QDate& former) {
    const QDate today = ControlInfo().SysDate();
    if (depositDate != former || today < ControlInfo().EarliestGLPostingDate()) return;
    batch.End();
    batch = ARReceiptBatch(today);
    depositDate = today;
    DepositDate.SetDate(today);
}

bool frmARReceipt::MayClose() {
    if ((!Customer.IsBlank() || !Amount.IsBlank()) &&
        Message(QStringLiteral("You have begun a receipt.  Do you want to cancel that receipt and exit?"),
                YesNo | QuestionIcon) != AnswerYes)
        return false;
    customerLock.Release();
    batch.End();
    ShowReceived();
    return true;
}
