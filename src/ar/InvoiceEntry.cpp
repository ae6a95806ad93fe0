#include "ar/InvoiceEntry.h"

#include "ar/ARLibrary.h"
#include "ar/ARReceipts.h"
#include "ar/clsARCustomer.h"
#include "gl/clsGLAccount.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"

namespace {

const QString Title = QStringLiteral("Invoice or Credit Memo");
const QString HowToGiveTaxBack = QStringLiteral(
    "\n\nIs it for sales tax?  See \"A customer turns out to be exempt from sales tax\" in the help.");

// Between the amounts as they are typed and as a credit memo stores them.
void TurnSigns(clsARInvoice& invoice) {
    if (invoice.InvType() != clsARInvoice::CreditMemos) return;
    for (Field<Money>* amount :
         {&invoice.Amount, &invoice.Adjustment, &invoice.SalesTaxAmount, &invoice.RetainageAmount})
        *amount = -(*amount)();
    for (clsARPayment& payment : invoice.Payments()) payment.Amount = -payment.Amount();
}

QString ClearedReceipt(int number) {
    return QStringLiteral(
               "The bank has cleared receipt %1.  Its amount and cash account can't be changed.\n\nIf it was "
               "marked by mistake, select 'Previous' in the bank reconciliation and unclear it first.")
        .arg(number);
}

QList<int> ReceiptsOf(clsARInvoice& invoice) {
    QList<int> receipts;
    for (const clsARPayment& payment : invoice.Payments()) receipts << payment.Receipt();
    return receipts;
}

// Receipts that were typed with a pending copy go when they pay nothing any more.
void DropUnused(const QList<int>& receipts) {
    for (int number : receipts) {
        clsARReceipt receipt;
        if (clsARPayment().ReadBy("ByReceipt", "=", number) || !receipt.Read("=", number) ||
            receipt.Applied())
            continue;
        if (receipt.IsCleared()) Abandon(ClearedReceipt(number), Title);
        receipt.Delete();
    }
}

// Conditions of the billing modules
QStringList& KeptBills() {
    static QStringList conditions;
    return conditions;
}
bool HasBill(const clsARInvoice& invoice) {
    return CompanyDatabase()
        .QueryValue(QStringLiteral(R"(SELECT EXISTS (SELECT 1 FROM "AR Invoices" i )"
                                   R"(WHERE CustomerID = ? AND InvoiceNumber = ? AND (%1)))")
                        .arg(KeptBills().join(QStringLiteral(" OR "))),
                    {invoice.Customer(), invoice.Invoice()})
        .ToBool();
}

// The module that made the invoice goes on counting it as billed, so it would never be billed again.
QString BilledAnewBy(const clsARInvoice& invoice) {
    const QString number = invoice.Invoice().trimmed();
    if (invoice.Source() == u"TM" && !HasBill(invoice))
        return QStringLiteral(
            "\n\nIts costs stay marked as billed.  To bill them again, set \"Billed?\" to No "
            "on them afterwards (in the job, under View Category Costs).");
    if (invoice.Source() == u"TM")
        return QStringLiteral(
                   "\n\nIts costs stay marked as billed.  To bill them again, open invoice %1 in Time & "
                   "Materials Billing afterwards and press 'Reset Cost Flags'.")
            .arg(number.mid(2));
    if (invoice.Source() != u"CB" || !HasBill(invoice)) return {};
    if (number.endsWith(u"00")) // the retainage of all payment requests
        return QStringLiteral("\n\nThe contract's next payment request corrects its retainage.");
    return QStringLiteral(
               "\n\nIts contract still counts it as billed.  To bill it again, void the payment request in "
               "Contract Billing afterwards.  Only a contract's last one can be voided.  For an earlier one, "
               "lower \"Completed & Stored\" in the contract's column \"Prior\" by %1.")
        .arg(invoice.NetAmount().ToText());
}

QList<MindCreditMemos::Tell>& ToldOfCreditMemos() {
    static QList<MindCreditMemos::Tell> modules;
    return modules;
}

// What is typed of a payment.
void CopyPayment(const clsARReceipt& from, clsARReceipt& to) {
    to.PmtType = from.PmtType;
    to.Check = from.Check;
    to.CheckDate = from.CheckDate;
    to.ExpDate = from.ExpDate;
    to.DepositDate = from.DepositDate;
    to.Amount = from.Amount;
}

} // namespace

KeepsBills::KeepsBills(const char* condition) {
    KeptBills() << QString::fromLatin1(condition);
}

MindCreditMemos::MindCreditMemos(Tell tell) {
    ToldOfCreditMemos() << std::move(tell);
}

InvoiceEntry::InvoiceEntry() {
    Invoice.AddNew();
    Receipt.AddNew();
}

void InvoiceEntry::Tell(const QString& text) const {
    AppMsgBox(text, InformationIcon, Title);
}

bool InvoiceEntry::Refuse(const QString& reason) const {
    Tell(reason);
    return false;
}

bool InvoiceEntry::Open(const QString& customer, const QString& invoice, bool proposed) {
    const QString owner = FormatKey(customer, 6), number = NormalizeInvoiceCode(invoice);
    if (owner.trimmed().isEmpty() || number.trimmed().isEmpty()) return false;
    Close();
    // Colleagues may be at new invoices for this customer too. All but the first to save get another number.
    const bool isFree = proposed && Stored(owner, number).isEmpty();
    const QString locked = isFree ? QStringLiteral("new ") + Session().User : number;
    if (QString reason; !lock.Take(QStringLiteral("M02S1F01"), owner, locked, &reason))
        return Refuse(QStringLiteral("You could not edit Customer %1 Invoice %2.\n%3")
                          .arg(owner.trimmed(), number.trimmed(), reason));
    Load(owner, number);
    isProposed = proposed && state == New;
    return true;
}

void InvoiceEntry::Close() {
    Invoice.AddNew();
    Receipt.AddNew();
    isPaymentTaken = false;
    state = Closed;
    lock.Release();
}

void InvoiceEntry::Load(QString customer, QString number) {
    Invoice.AddNew();
    Receipt.AddNew();
    isPaymentTaken = isProposed = false;
    linesTaken = {};
    loaded = Stored(customer, number); // first, so that no change after it goes unnoticed
    if (Invoice.Read("=", customer, number, clsARInvoice::PendingCopy))
        state = Invoice.Operation() == clsARInvoice::Remove   ? PendingDeletion
                : Invoice.Operation() == clsARInvoice::Change ? PendingChange
                                                              : PendingInvoice;
    else
        state = Invoice.Read("=", customer, number, clsARInvoice::ProcessedCopy) ? Processed : New;
    Invoice.Lines();
    TurnSigns(Invoice);
    Invoice.Customer = customer;
    Invoice.Invoice = number;
    Invoice.Processed = clsARInvoice::PendingCopy;
    if (state == New) BeginNew();
    accounts.Note(ARAccounts(ControlInfo(), Invoice));
}

void InvoiceEntry::BeginNew() {
    clsARCustomer customer;
    if (customer.Read("=", Invoice.Customer())) Invoice.Job = customer.Job;
    ProposeARAccounts(Invoice);
    Invoice.InvoiceDate = ControlInfo().SysDate();
    Invoice.SalesTaxRateEntered = Invoice.RetainageRateEntered = true;
}

// What tells that somebody else has saved, processed, paid or voided something of this invoice, or its money goes to
// another bank.
QList<Values> InvoiceEntry::Stored(const QString& customer, const QString& number) {
    QList<Values> stored;
    for (const char* query :
         {R"(SELECT Processed, "Entered by", "Entered at", CashAccount )"
          R"(FROM "AR Invoices" WHERE CustomerID = ? AND InvoiceNumber = ? ORDER BY Processed)",
          R"(SELECT Processed, ReceiptID, Amount )"
          R"(FROM "AR Payments" WHERE CustomerID = ? AND InvoiceNumber = ? ORDER BY Processed, ReceiptID)"})
        for (const Values& row : CompanyDatabase().Query(QLatin1String(query), {customer, number}))
            stored << row;
    return stored;
}

QString InvoiceEntry::NumberToSave() const {
    clsARCustomer customer;
    const bool isNext = isProposed && customer.Read("=", Invoice.Customer());
    qint64 next = isNext ? customer.Autonumber().toLongLong() : 0;
    if (next == 0) return Invoice.Invoice();
    const auto isFree = [&](const QString& code) { // nor typed by a colleague who has yet to save it
        const qint64 wanted = code.trimmed().toLongLong();
        return customer.FreeNumber(wanted) == wanted &&
               !MultiUser().IsInUse(QStringLiteral("M02S1F01"), Invoice.Customer(), code);
    };
    QString code = Invoice.Invoice();
    for (; !isFree(code); ++next) code = NormalizeInvoiceCode(QString::number(next));
    return code;
}

// Runs the work in one transaction, if the company still holds what the user has seen.
bool InvoiceEntry::Change(const std::function<void()>& work) {
    bool outdated = false;
    const bool done = RunInTransaction(CompanyDatabase(), Title, [&] {
        number = NumberToSave();
        outdated = Stored(Invoice.Customer(), number) != loaded;
        if (outdated) {
            Refuse(QStringLiteral(
                "Nothing was saved: another user has changed, paid or processed this invoice.\n\nYou now see "
                "it as it is on file.  Please make your changes again."));
            throw Abandoned{};
        }
        work();
    });
    if (outdated) Load(Invoice.Customer(), Invoice.Invoice());
    if (done) Close();
    return done;
}

// A new invoice's amount that is empty, or still the total taken here before, becomes that of the lines.
bool InvoiceEntry::TakesLines() {
    const Money lines = Invoice.LinesTotal();
    if (state != New || Invoice.InvType() == clsARInvoice::CreditMemos || Invoice.Amount() != linesTaken ||
        lines <= Money() || lines == linesTaken || lines == Invoice.NetAmount())
        return false;
    Invoice.Amount = linesTaken = lines;
    Invoice.FollowRates();
    return true;
}

bool InvoiceEntry::Check(const FieldBase*& wrong) {
    wrong = nullptr;
    if (TakesLines()) {
        wrong = &Invoice.Amount;
        return Refuse(
            QStringLiteral("'Amount' is now the total of the lines, %1, and 'Net Amount' is %2.  If that is "
                           "right, please save again.")
                .arg(Invoice.Amount().ToText(), Invoice.NetAmount().ToText()));
    }
    const Money net = Invoice.NetAmount(), paid = Invoice.TotalPayments();
    if (paid > net) {
        clsARInvoice billed;
        QString advice;
        if (billed.Read("=", Invoice.Customer(), Invoice.Invoice(), clsARInvoice::ProcessedCopy)) {
            if (billed.SalesTax()) advice = HowToGiveTaxBack;
            if (Invoice.InvType() != clsARInvoice::CreditMemos)
                advice +=
                    QStringLiteral("\n\nIf too much was billed, leave the invoice as it was, and enter a "
                                   "credit memo for the difference.");
        }
        return Refuse(QStringLiteral("Total payments (%1) exceed the net invoice amount (%2).")
                          .arg(paid.ToText(), net.ToText()) +
                      advice);
    }
    if (!Invoice.InvoiceDate().isValid()) {
        wrong = &Invoice.InvoiceDate;
        return Refuse(QStringLiteral("You must enter a valid invoice date before saving the invoice."));
    }
    if (!Invoice.DueDate().isValid()) {
        wrong = &Invoice.DueDate;
        return Refuse(QStringLiteral("You must enter a valid due date before saving the invoice."));
    }
    if (!CheckAccounts(wrong)) return false;
    if (net > Money()) return true;
    wrong = &Invoice.Amount;
    QString problem = QStringLiteral("The net invoice amount must be greater than zero.");
    if (const Money lines = Invoice.LinesTotal(); lines && !Invoice.Amount()) // their prices bill nothing
        problem +=
            QStringLiteral("  The lines add up to %1.  Please enter their 'Amount'.").arg(lines.ToText());
    return Refuse(problem + (Invoice.InvType() == clsARInvoice::CreditMemos ? HowToGiveTaxBack : QString()));
}

bool InvoiceEntry::CheckAccounts(const FieldBase*& wrong) {
    clsGLAccount known;
    for (const auto& [account, isNeeded] : {std::pair{&Invoice.IncomeAccount, true},
                                            {&Invoice.ReceivablesAccount, true},
                                            {&Invoice.CashAccount, true},
                                            {&Invoice.SalesTaxAccount, Invoice.SalesTax() > Money()},
                                            {&Invoice.RetainageAccount, Invoice.Retainage() > Money()}}) {
        if (!isNeeded || known.IsGLPostingAccount((*account)())) continue;
        wrong = account;
        if (!(*account)())
            return Refuse(QStringLiteral("Please enter a GL Posting account or select one from the list."));
        const QString typed = account->Text();
        *account = 0;
        return Refuse(typed +
                      QStringLiteral(" is not a valid GL Posting account. Please enter another or select "
                                     "one from the list."));
    }
    return true;
}

bool InvoiceEntry::Save(const FieldBase*& wrong) {
    if (!Check(wrong)) return false;
    if (Invoice.Source() == u"CB" || Invoice.Source() == u"TM") {
        const QString maker = Invoice.Source() == u"CB" ? QStringLiteral("Contract Billing")
                                                        : QStringLiteral("Time & Materials Billing");
        return Refuse(
            (HasBill(Invoice)
                 ? QStringLiteral("This invoice was created by %1.\nYou may delete it here, but you can only "
                                  "change it in %1.")
                 : QStringLiteral("This invoice was created by %1, where its bill has been removed.  It "
                                  "can't be changed any more.\n\nTo change what the customer owes, enter a "
                                  "credit memo or another invoice."))
                .arg(maker));
    }
    ProcessLock settings;
    QString reason;
    const bool remembers = ControlInfo().LockMe(settings, reason);
    const bool saved = Change([&] {
        Write();
        if (remembers)
            ControlInfo().Update([this](clsControlInfo& information) { RememberDefaults(information); });
    });
    if (!saved) ControlInfo().Read();
    if (saved && !remembers)
        Tell(QStringLiteral("Could not access Control Information to save GL account numbers.\n%1")
                 .arg(reason));
    return saved;
}

void InvoiceEntry::Write() {
    if (!clsARCustomer().Read("=", Invoice.Customer())) { // nobody could receive money for it
        Refuse(QStringLiteral("Nothing was saved: another user has deleted customer %1.")
                   .arg(Invoice.Customer().trimmed()));
        throw Abandoned{};
    }
    if (number != Invoice.Invoice())
        Tell(QStringLiteral("The invoice was saved as number %1, since the number shown before was taken.")
                 .arg(number.trimmed()));
    clsARInvoice copy;
    const bool exists = copy.Read("=", Invoice.Customer(), number, clsARInvoice::ProcessedCopy);
    copy.AssignWhole(Invoice);
    copy.Invoice = number;
    copy.Operation = exists ? clsARInvoice::Change : clsARInvoice::Add;
    copy.Paid = Invoice.Balance().IsZero();
    SetEntered(copy);
    TurnSigns(copy);
    KeepCleared(copy);
    for (clsARLine& line : copy.Lines()) line.Total = line.Per().Times(line.Quantity());
    for (clsARPayment& payment : copy.Payments()) WriteReceipt(payment);
    clsARInvoice former;
    QList<int> receipts;
    if (former.Read("=", copy.Customer(), copy.Invoice(), clsARInvoice::PendingCopy))
        receipts = ReceiptsOf(former);
    copy.SaveWhole();
    DropUnused(receipts);
    if (exists || copy.InvType() != clsARInvoice::CreditMemos ||
        former.InvType() == clsARInvoice::CreditMemos)
        return;
    for (const MindCreditMemos::Tell& tell : std::as_const(ToldOfCreditMemos()))
        if (const QString left = tell(copy); !left.isEmpty()) Tell(left);
}

// A receipt that the bank has cleared keeps its amount and its account.
void InvoiceEntry::KeepCleared(clsARInvoice& copy) const {
    for (int each : {clsARInvoice::PendingCopy, clsARInvoice::ProcessedCopy}) {
        clsARInvoice stored;
        if (!stored.Read("=", copy.Customer(), copy.Invoice(), each)) continue;
        for (const clsARPayment& payment : stored.Payments()) {
            clsARReceipt receipt;
            if (!receipt.Read("=", payment.Receipt()) || !receipt.IsCleared() ||
                receipt.Applied() != (each == clsARInvoice::ProcessedCopy))
                continue;
            const auto& payments = copy.Payments();
            if (copy.CashAccount() != stored.CashAccount() ||
                std::none_of(payments.begin(), payments.end(), [&](const clsARPayment& kept) {
                    return kept.Receipt() == payment.Receipt() && kept.Amount() == payment.Amount();
                }))
                Abandon(ClearedReceipt(payment.Receipt()), Title);
        }
    }
}

void InvoiceEntry::WriteReceipt(clsARPayment& payment) {
    clsARReceipt receipt;
    const bool exists = payment.Receipt() != 0 && receipt.Read("=", payment.Receipt());
    if (isPaymentTaken && payment.Receipt() == taken) {
        if (!exists) receipt.AddNew();
        CopyPayment(typed, receipt);
        receipt.Customer = Invoice.Customer;
        receipt.Amount = payment.Amount;
        receipt.FirstRecord = true;
        SetEntered(receipt);
        receipt.Save();
        payment.Receipt = receipt.Receipt();
    } else if (exists && !receipt.Applied() && (receipt.Amount() < Money()) != (payment.Amount() < Money())) {
        receipt.Amount = -receipt.Amount(); // the invoice was converted
        receipt.Save();
    }
}

// The next invoice begins with the accounts that were changed here, and with the number after this one. What a credit
// memo is charged to, such as bad debts, is not where income goes.
void InvoiceEntry::RememberDefaults(clsControlInfo& information) {
    accounts.KeepChanged(ARAccounts(information, Invoice),
                         Invoice.InvType() != clsARInvoice::CreditMemos && KeepsIncomeAccount(information));
    bool isNumber = false;
    number.trimmed().toLongLong(&isNumber);
    clsARCustomer customer;
    if (state != New || !isNumber || !customer.Read("=", Invoice.Customer())) return;
    const QString last =
        information.ARAutonumber() == 1 ? information.ARLastInvoiceNumber() : customer.LastInvoiceNumber();
    if (isProposed && last.trimmed().toLongLong() > number.trimmed().toLongLong())
        return; // others began a new series
    customer.NumberUsed(number);
    customer.Save();
}

bool InvoiceEntry::Delete() {
    if (state == Closed) return false;
    if (const QString reason = state == Processed ? KeepsInvoice(Invoice) : QString(); !reason.isEmpty())
        return Refuse(reason);
    QString question = state == Processed         ? QStringLiteral("Delete this invoice?")
                       : state == PendingDeletion ? QStringLiteral("Cancel the Delete of this invoice?")
                       : state == PendingChange
                           ? QStringLiteral("Delete only the change?\nThe invoice stays as it was processed.")
                           : QStringLiteral("Delete this transaction?");
    if (state != PendingDeletion) question += BilledAnewBy(Invoice);
    if (AppMsgBox(question, YesNo | QuestionIcon, QStringLiteral("Delete")) != AnswerYes) return false;
    return Change([this] {
        if (state != Processed) return DeletePending();
        clsARInvoice copy;
        copy.Read("=", Invoice.Customer(), Invoice.Invoice(), clsARInvoice::ProcessedCopy);
        copy.MakePending(clsARInvoice::Remove);
        copy.SaveWhole();
    });
}

void InvoiceEntry::DeletePending() {
    clsARInvoice copy;
    if (!copy.Read("=", Invoice.Customer(), Invoice.Invoice(), clsARInvoice::PendingCopy)) return;
    const QList<int> receipts = ReceiptsOf(copy);
    copy.Delete();
    DropUnused(receipts);
}

void InvoiceEntry::OpenPayment() {
    Receipt.AddNew();
    clsARReceipt first;
    for (const clsARPayment& payment : Invoice.Payments()) {
        if (!first.Read("=", payment.Receipt()) || !first.FirstRecord()) continue;
        Receipt.Read("=", payment.Receipt());
        Receipt.Amount = payment.Amount();
        break;
    }
    if (isPaymentTaken) CopyPayment(typed, Receipt); // but the invoice could not be saved yet
}

// An invoice that waits has one payment. With another number it may be the customer's second one.
bool InvoiceEntry::MayReplace(Money amount) const {
    clsARReceipt before;
    if (isPaymentTaken)
        CopyPayment(typed, before);
    else if (!before.Read("=", Receipt.Receipt()))
        return true;
    const QString number = before.Check().trimmed();
    if (before.PmtType() == Receipt.PmtType() && number == Receipt.Check().trimmed()) return true;
    const QString kind = before.PmtType() == clsARReceipt::Cash     ? QStringLiteral("the cash payment")
                         : before.PmtType() == clsARReceipt::Checks ? QStringLiteral("check ") + number
                                                                    : QStringLiteral("credit card ") + number;
    return AppMsgBox(QStringLiteral(
                         "This replaces %1 of %2.  Was that one entered wrong?\n\nIf the customer has paid "
                         "both, answer No and press Exit.  Process the invoice, and then enter the second "
                         "payment under \"Receipts\".")
                         .arg(kind, amount.ToText()),
                     YesNo | QuestionIcon | SecondButtonDefault,
                     QStringLiteral("Apply Payment")) == AnswerYes;
}

bool InvoiceEntry::TakePayment(const FieldBase*& wrong) {
    const auto refuse = [&](const FieldBase& field, const QString& reason) {
        wrong = &field;
        AppMsgBox(reason, InformationIcon, QStringLiteral("Apply Payment"));
        return false;
    };
    wrong = nullptr;
    if (!MayChangePayment())
        return refuse(Receipt.Amount,
                      QStringLiteral("This payment has been processed.  You can only void it."));
    auto& payments = Invoice.Payments();
    const auto former = std::find_if(payments.begin(), payments.end(), [&](const clsARPayment& payment) {
        return payment.Receipt() == Receipt.Receipt();
    });
    const bool exists = former != payments.end();
    if (exists && !Receipt.Amount()) {
        if (Receipt.IsCleared()) return refuse(Receipt.Amount, ClearedReceipt(Receipt.Receipt()));
        payments.erase(former);
        isPaymentTaken = false;
        return true;
    }
    if (Receipt.Amount() <= Money())
        return refuse(Receipt.Amount, QStringLiteral("Please enter payment amount."));
    if (!Receipt.DepositDate().isValid())
        return refuse(Receipt.DepositDate, QStringLiteral("Please enter deposit date."));
    const int type = Receipt.PmtType();
    if (type != clsARReceipt::Cash && Receipt.Check().trimmed().isEmpty())
        return refuse(Receipt.Check, type == clsARReceipt::Checks
                                         ? QStringLiteral("Please enter check number.")
                                         : QStringLiteral("Please enter credit card number."));
    if (type == clsARReceipt::Checks && !Receipt.CheckDate().isValid())
        return refuse(Receipt.CheckDate, QStringLiteral("Please enter check date."));
    if (Invoice.TotalPayments() - (exists ? former->Amount() : Money()) + Receipt.Amount() >
        Invoice.NetAmount())
        return refuse(Receipt.Amount, QStringLiteral("Total payments cannot exceed invoice net amount (%1).")
                                          .arg(Invoice.NetAmount().ToText()));
    if (type == clsARReceipt::Cash) Receipt.Check = QString();
    if (exists && !MayReplace(former->Amount())) {
        wrong = &Receipt.Amount;
        return false;
    }
    if (type != clsARReceipt::Checks) Receipt.CheckDate = QDate();
    if (type != clsARReceipt::CreditCards) Receipt.ExpDate = QString();
    clsARPayment& payment = exists ? *former : Invoice.Payments.Add();
    payment.Receipt = taken = Receipt.Receipt();
    payment.Amount = Receipt.Amount;
    CopyPayment(Receipt, typed);
    isPaymentTaken = true;
    return true;
}
