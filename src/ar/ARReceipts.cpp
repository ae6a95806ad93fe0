#include "ar/ARReceipts.h"

#include "ar/ARLibrary.h"
#include "ar/clsARCustomer.h"
#include "ar/clsARInvoice.h"
#include "gl/GLBatch.h"
#include "gl/GLLibrary.h"
#include "gl/InvoiceMonths.h"
#include "gl/clsGLAccount.h"
#include "jc/clsJCFormerJob.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"
#include "shared/values/RangeList.h"

namespace {

const QString ReceiptTitle = QStringLiteral("Receipt");
const QString VoidTitle = QStringLiteral("Void Receipts");

bool HasPendingCopy(const clsARInvoice& invoice) {
    return clsARInvoice().Read("=", invoice.Customer(), invoice.Invoice(), clsARInvoice::PendingCopy);
}

bool HasAccounts(const clsARInvoice& invoice) {
    clsGLAccount account;
    return invoice.IncomeAccount() && account.IsGLPostingAccount(invoice.CashAccount()) &&
           account.IsGLPostingAccount(invoice.ReceivablesAccount()) &&
           (invoice.SalesTaxAccount() || !invoice.SalesTax());
}

// Tells what is wrong with an invoice, and what follows.
void Tell(const clsARInvoice& invoice, const QString& problem, const QString& title) {
    AppMsgBox(QStringLiteral("Customer %1, Invoice %2 %3")
                  .arg(invoice.Customer().trimmed(), invoice.Invoice().trimmed(), problem),
              InformationIcon, title);
}

void ShowPaid(clsARInvoice& invoice) {
    const bool paid = invoice.Balance().IsZero();
    if (invoice.Paid() == paid) return;
    invoice.Paid = paid;
    invoice.Save();
}

} // namespace

// What can be paid

CodeList CustomersWhoOwe() {
    RunInTransaction(CompanyDatabase(), ReceiptTitle, [] {
        CompanyDatabase().Execute(QStringLiteral(
            R"(UPDATE "AR Invoices" AS i SET Paid = 1 WHERE Processed = 1 )"
            R"(AND Paid = 0 AND Amount + Adjustment + "Sales tax amount" - RetainageAmount = )"
            R"((SELECT coalesce(sum(p.Amount), 0) FROM "AR Payments" p WHERE p.CustomerID = i.CustomerID )"
            R"(AND p.InvoiceNumber = i.InvoiceNumber AND p.Processed = 1))"));
    });
    CodeList customers;
    for (const Values& row : CompanyDatabase().Query(QStringLiteral(
             R"(SELECT CustomerID, Name FROM "AR Customers" WHERE CustomerID IN (SELECT CustomerID )"
             R"(FROM "AR Invoices" WHERE Processed = 1 AND Paid = 0) ORDER BY Name, CustomerID)")))
        customers.append({row[0].ToText(), row[1].ToText()});
    return customers;
}

QList<AROpenInvoice> OpenARInvoices(const QString& customer) {
    QList<AROpenInvoice> open;
    clsARCustomer owing;
    if (!owing.Read("=", customer)) return open;
    clsARInvoice invoice;
    const ReadLock together(CompanyDatabase());
    for (Bookmark row : owing.PayableInvoices()) {
        if (!invoice.GoTo(row)) continue;
        if (!HasAccounts(invoice)) {
            Tell(invoice,
                 QStringLiteral("does not have all account numbers entered.\n\nThis invoice will not be "
                                "processed.\n\nPlease edit the invoice and enter the required accounts."),
                 ReceiptTitle);
            continue;
        }
        if (invoice.ThisPayment() != 0) { // left by an earlier receipt
            invoice.ThisPayment = 0;
            invoice.Save();
        }
        open.append({.Invoice = invoice.Invoice(),
                     .Date = invoice.InvoiceDate(),
                     .Summary = invoice.Summary(),
                     .Net = invoice.NetAmount(),
                     .Balance = invoice.Balance(),
                     .Payment = {}});
    }
    return open;
}

// What no open invoice takes

static QString NameOf(const clsARInvoice& invoice) {
    return (invoice.InvType() == clsARInvoice::CreditMemos ? QStringLiteral("Credit memo ")
                                                           : QStringLiteral("Invoice ")) +
           invoice.Invoice().trimmed();
}

QString ARInvoicesToProcess(const QString& customer, bool withCreditMemos) {
    QStringList lines;
    const ReadLock together(CompanyDatabase());
    clsARInvoice row, listed;
    const auto counts = [&](const clsARInvoice& invoice) {
        return withCreditMemos || invoice.InvType() != clsARInvoice::CreditMemos;
    };
    for (clsARInvoice& invoice : Each(row, "ByProcessed", clsARInvoice::PendingCopy, customer)) {
        if (!counts(invoice)) continue;
        const bool isMissing =
            listed.Read("=", customer, invoice.Invoice(), clsARInvoice::ProcessedCopy) && !listed.Paid();
        if (!isMissing && !invoice.Balance()) continue; // its payment came along
        lines << NameOf(invoice) + (invoice.Operation() == clsARInvoice::Remove
                                        ? QStringLiteral(" is waiting to be deleted.  To keep it, press "
                                                         "\"UN-Delete\" in its window first.")
                                        : QStringLiteral(" is waiting to be processed."));
    }
    clsARCustomer owing;
    if (owing.Read("=", customer))
        for (Bookmark open : owing.PayableInvoices())
            if (row.GoTo(open) && counts(row) && !HasAccounts(row))
                lines << NameOf(row) + QStringLiteral(" has no account.  Open the invoice and enter it.");
    if (lines.isEmpty()) return {};
    return FirstLines(QStringLiteral("This can't be paid yet:"), lines) +
           QStringLiteral("\n\nCancel this receipt, process the invoices, and enter the receipt again.");
}

static QList<BilledElsewhere::Tell>& BillingModules() {
    static QList<BilledElsewhere::Tell> modules;
    return modules;
}
BilledElsewhere::BilledElsewhere(Tell tell) {
    BillingModules() << std::move(tell);
}

// "retainage (invoice 2022 holds $6,730.00)", or nothing.
static QString HeldRetainage(const QString& customer) {
    Money retainage;
    QStringList names;
    clsARInvoice row;
    for (const clsARInvoice& invoice : Each(row, "ByProcessed", clsARInvoice::ProcessedCopy, customer)) {
        // A credit memo takes it back, and so does an invoice that bills it.
        const Money held =
            invoice.Retainage() - (invoice.BillsRetainage() ? invoice.AdjustedGross() : Money());
        if (!held) continue;
        retainage += held;
        if (held > Money()) names << invoice.Invoice().trimmed();
    }
    if (retainage <= Money()) return {};
    const QString holders = names.size() == 1 ? QStringLiteral("invoice %1 holds").arg(names[0])
                            : names.size() > 5
                                ? QStringLiteral("%1 invoices hold").arg(names.size())
                                : QStringLiteral("invoices %1 hold").arg(names.join(QStringLiteral(", ")));
    return QStringLiteral("retainage (%1 %2)").arg(holders, retainage.ToText());
}

QString HowToReceive(const QString& customer, bool isQuestion) {
    const ReadLock together(CompanyDatabase());
    if (const QString waiting = ARInvoicesToProcess(customer, false); !waiting.isEmpty()) return waiting;
    QStringList bills, purposes{QStringLiteral("a deposit")};
    for (const BilledElsewhere::Tell& tell : std::as_const(BillingModules()))
        bills << tell(FormatKey(customer, 6));
    if (const QString retainage = HeldRetainage(customer); !retainage.isEmpty()) purposes.prepend(retainage);
    if (!bills.isEmpty()) purposes << QStringLiteral("for a bill below");
    const QString text = QStringLiteral("Is it %1?  %2 \"A customer pays more than he owes\" in the help.")
                             .arg(purposes.join(QStringLiteral(" or ")),
                                  isQuestion ? QStringLiteral("Answer No, and see") : QStringLiteral("See"));
    if (bills.isEmpty()) return text;
    return FirstLines(text + QStringLiteral("\n\nAccounts Receivable doesn't have these yet:"), bills);
}

// Receipts

static bool IsSameMonth(const QDate& one, const QDate& other) {
    return one.year() == other.year() && one.month() == other.month();
}

void ARReceiptBatch::Begin() {
    ControlInfo().Update(
        [&](clsControlInfo& fresh) { reference = BeginGLBatch(fresh, "AR", fresh.SysDate()); });
    number = ControlInfo().ARBatchNumber();
    // Cash belongs to the month of its deposit, whatever month the processing date has come to.
    const QDate today = ControlInfo().SysDate();
    postingDate = IsSameMonth(today, depositDate) ? today : depositDate;
    enteredAt = QDateTime::currentDateTime();
}

// A credit memo brings no money of its own: it lowers what comes for the invoices beside it. So one that was never used
// goes to the cash account of the largest of them.
static void JoinCashAccount(const QString& customer, const QList<AROpenInvoice>& invoices) {
    const auto largest =
        std::max_element(invoices.begin(), invoices.end(),
                         [](const auto& one, const auto& other) { return one.Payment < other.Payment; });
    clsARInvoice paid, memo;
    if (largest == invoices.end() || largest->Payment <= Money() ||
        !paid.Read("=", customer, largest->Invoice, clsARInvoice::ProcessedCopy))
        return;
    for (const AROpenInvoice& used : invoices) {
        if (used.Payment >= Money() || !memo.Read("=", customer, used.Invoice, clsARInvoice::ProcessedCopy) ||
            memo.CashAccount() == paid.CashAccount() || !memo.Payments().empty())
            continue;
        memo.CashAccount = paid.CashAccount;
        memo.Save();
    }
}

int ARReceiptBatch::Write(const clsARReceipt& entered, const QList<AROpenInvoice>& invoices) {
    GLBatch ledger("AR", postingDate, reference);
    ledger.EnteredAt = enteredAt;
    clsARReceipt receipt;
    receipt.Assign(entered);
    receipt.DepositDate = depositDate;
    receipt.BatchNumber = short(number);
    receipt.Applied = true;
    SetEntered(receipt);
    receipt.Save();
    JoinCashAccount(receipt.Customer(), invoices);
    for (const AROpenInvoice& paid : invoices) {
        if (!paid.Payment) continue;
        clsARInvoice invoice;
        if (!invoice.Read("=", receipt.Customer(), paid.Invoice, clsARInvoice::ProcessedCopy) ||
            invoice.Balance() != paid.Balance || HasPendingCopy(invoice) || !HasAccounts(invoice)) {
            Abandon(
                QStringLiteral(
                    "Invoice %1 was changed or paid since you opened this list.\nNothing was processed.  ")
                        .arg(paid.Invoice.trimmed()) +
                    (HasPendingCopy(invoice) ? ARInvoicesToProcess(receipt.Customer())
                                             : QStringLiteral("Please check the payments again.")),
                ReceiptTitle);
        }
        if (invoice.TotalPayments().IsZero()) receipt.FirstRecord = true;
        clsARPayment& payment = invoice.Payments.Add();
        payment.Receipt = receipt.Receipt;
        payment.Amount = paid.Payment;
        invoice.Payments.Save();
        ShowPaid(invoice);
        const QString description = QStringLiteral("Process Customer %1, Invoice %2,Recpt")
                                        .arg(receipt.Customer(), invoice.Invoice().trimmed());
        ledger.Post(invoice.CashAccount(), 'D', paid.Payment, description);
        ledger.Post(invoice.ReceivablesAccount(), 'C', paid.Payment, description);
        NoteInvoicePosting("AR", receipt.Customer(), invoice.Invoice(), postingDate, {}, paid.Payment);
    }
    if (receipt.FirstRecord()) receipt.Save();
    UpdateCustomerActivity(receipt.Customer(), depositDate);
    return receipt.Receipt();
}

bool ARReceiptBatch::Process(const clsARReceipt& entered, const QList<AROpenInvoice>& invoices) {
    if (!CheckPostingDate(depositDate, ReceiptTitle)) return false;
    const bool isFirst = number == 0;
    int written = 0;
    const auto write = [&] {
        if (isFirst) Begin();
        written = Write(entered, invoices);
    };
    const QString problem = QStringLiteral("Could not increment AR batch number.\n%1");
    const bool done = isFirst ? RunWithControlInfo(problem, ReceiptTitle, write)
                              : RunInTransaction(CompanyDatabase(), ReceiptTitle, write);
    if (done) {
        receipts << QString::number(written);
        ++Receipts;
        for (const AROpenInvoice& paid : invoices) Received += paid.Payment;
    } else if (isFirst) {
        number = 0;
    }
    return done;
}

void ARReceiptBatch::End() {
    const int batch = std::exchange(number, 0);
    const QString mine = std::exchange(receipts, {}).join(u',');
    if (batch == 0) return;
    const auto finish = [&] {
        ControlInfo().Read();
        if (ControlInfo().IsInGLOpenMonth(depositDate) == 1)
            EndGLBatch({.Source = "AR",
                        .Date = postingDate,
                        .ReportTitle = QStringLiteral("AR Process Receipts, Batch %1").arg(batch),
                        .Caption = ReceiptTitle,
                        .Ask = true});
        // Also while a colleague works in the ledger: it isn't offered again.
        clsReport report;
        InitReport(report, QStringLiteral("arreceip.rpt"));
        report.Formulas("Title", QStringLiteral("Batch %1").arg(batch));
        // Others may have entered receipts in between, and on another processing date even in a batch of this number.
        report.SelectionFormula = QStringLiteral("{AR Receipts.ReceiptID} in [%1]").arg(mine);
        report.Destination = clsReport::Printer;
        report.Action();
    };
    AfterSave(finish, ReceiptTitle);
}

// Voids

static bool MayVoid(clsARReceipt& receipt) {
    if (receipt.Voided()) {
        AppMsgBox(QStringLiteral("Receipt %1 has been voided already.").arg(receipt.Receipt()),
                  InformationIcon, VoidTitle);
        return false;
    }
    if (!clsARCustomer().Read("=", receipt.Customer())) {
        AppMsgBox(QStringLiteral(
                      "Customer %1 is no longer on file, so receipt %2 will not be voided.\n\nPlease add "
                      "the customer again first.")
                      .arg(receipt.Customer().trimmed())
                      .arg(receipt.Receipt()),
                  InformationIcon, VoidTitle);
        return false;
    }
    clsARPayment row;
    for (const clsARPayment& payment : Each(row, "ByReceipt", receipt.Receipt())) {
        clsARInvoice invoice;
        invoice.Read("=", payment.Customer(), payment.Invoice(), payment.Processed());
        const bool isPending = HasPendingCopy(invoice);
        if (!isPending && HasAccounts(invoice)) continue;
        Tell(invoice,
             isPending ? QStringLiteral("is waiting to be processed.\n\nReceipt %1 will not be "
                                        "voided.\n\nPlease process the invoice first.")
                             .arg(receipt.Receipt())
                       : QStringLiteral("does not have all account numbers entered.\n\nReceipt %1 will not "
                                        "be voided.\n\nPlease edit the invoice and enter the required "
                                        "accounts.")
                             .arg(receipt.Receipt()),
             VoidTitle);
        return false;
    }
    return true;
}

// Never in a month before the one that has the receipt. What was entered with its invoice was posted with that.
static QDate VoidDate(const clsARReceipt& receipt) {
    const QDate today = ControlInfo().SysDate(), deposited = receipt.DepositDate();
    QDate date = deposited > today && !IsSameMonth(deposited, today) ? deposited : today;
    clsARPayment row;
    if (!receipt.BatchNumber())
        for (const clsARPayment& payment : Each(row, "ByReceipt", receipt.Receipt()))
            date = CorrectionDate("AR", payment.Customer(), payment.Invoice(), date);
    return date;
}

// The bank's statements show both what was deposited and what it has taken back. So the receipt stays, unless one
// statement can leave out both.
static bool StaysWithVoid(const clsARReceipt& receipt, const QDate& date) {
    return receipt.IsCleared() || !IsSameMonth(receipt.DepositDate(), date);
}

// What takes back a receipt that stays.
static void AddOpposite(clsARReceipt& receipt, const QDate& date, clsARReceipt& opposite) {
    opposite.AddNew();
    opposite.Customer = receipt.Customer;
    opposite.Check = receipt.Check;
    opposite.PmtType = receipt.PmtType;
    opposite.CheckDate = receipt.CheckDate;
    opposite.DepositDate = date;
    opposite.Amount = -receipt.Amount();
    opposite.BatchNumber = short(ControlInfo().ARBatchNumber());
    opposite.Applied = opposite.Voided = receipt.Voided = true;
    SetEntered(opposite);
    opposite.Save();
    receipt.FirstRecord = false; // the next one is the first again
    receipt.Save();
}

// A converted receipt may have brought more than invoices on file took. The older program alone knew the account for that.
static void TellRests(const QStringList& rests) {
    if (rests.isEmpty()) return;
    AppMsgBox(
        FirstLines(QStringLiteral("This part of the receipts paid no invoice on file, so it is still in "
                                  "the ledger's cash account:"),
                   rests) +
            QStringLiteral("\n\nPlease take it out with a general journal entry: credit the cash account, "
                           "and debit the account that the older program credited for it.  The ledger's "
                           "postings of that day show both.\n\nFor the bank reconciliation, see \"Journal "
                           "entries that repeat checks or receipts\" in the help."),
        InformationIcon | AlsoPrinted, VoidTitle);
}

static int Void(clsARReceipt& receipt, const QDate& date, QStringList& rests) {
    const bool stays = StaysWithVoid(receipt, date);
    clsARReceipt opposite;
    if (stays) AddOpposite(receipt, date, opposite);
    GLBatch ledger("AR", date, ControlInfo().BatchReference("AR"));
    ledger.EnteredAt = QDateTime::currentDateTime();
    const QString description = QStringLiteral("Process Customer %1, Voided Receipt %2")
                                    .arg(receipt.Customer().trimmed())
                                    .arg(receipt.Receipt());
    Money rest = receipt.Amount();
    clsARPayment row;
    for (clsARPayment& payment : Each(row, "ByReceipt", receipt.Receipt())) {
        clsARInvoice invoice;
        if (!invoice.Read("=", payment.Customer(), payment.Invoice(), payment.Processed())) throw Abandoned{};
        rest -= payment.Amount();
        ledger.Post(invoice.CashAccount(), 'C', payment.Amount(), description);
        ledger.Post(invoice.ReceivablesAccount(), 'D', payment.Amount(), description);
        NoteInvoicePosting("AR", payment.Customer(), payment.Invoice(), date, {}, -payment.Amount());
        if (stays) {
            clsARPayment& back = invoice.Payments.Add();
            back.Receipt = opposite.Receipt;
            back.Amount = -payment.Amount();
            invoice.Payments.Save();
        } else {
            payment.Delete();
        }
        ShowPaid(invoice);
    }
    if (rest)
        rests << QStringLiteral("Customer %1, receipt %2 of %3: %4")
                     .arg(receipt.Customer().trimmed())
                     .arg(receipt.Receipt())
                     .arg(DateText(receipt.DepositDate()), rest.ToText());
    if (!stays) receipt.Delete();
    return ledger.Count();
}

bool ARReceiptVoids::Process(const QList<int>& receipts) {
    const QString problem =
        QStringLiteral("Could not access Control Information to save AR batch numbers.\n%1");
    int written = 0, count = 0;
    Money amount;
    QDate earliest;
    const bool done = RunWithControlInfo(problem, VoidTitle, [&] {
        written = count = 0;
        amount = {};
        clsARReceipt receipt;
        QList<int> voided = receipts;
        voided.removeIf([&](int number) { return !receipt.Read("=", number) || !MayVoid(receipt); });
        if (voided.isEmpty()) return;
        ControlInfo().Update([](clsControlInfo& fresh) { BeginGLBatch(fresh, "AR", fresh.SysDate()); });
        earliest = {};
        QStringList rests;
        for (int number : std::as_const(voided)) {
            receipt.Read("=", number);
            ++count;
            amount += receipt.Amount();
            const QDate date = VoidDate(receipt);
            written += Void(receipt, date, rests);
            if (!earliest.isValid() || date < earliest) earliest = date;
        }
        TellRests(rests);
    });
    if (done && written) {
        Batch = ControlInfo().ARBatchNumber();
        if (!Postings || earliest < Date) Date = earliest;
        Postings += written;
    }
    if (done) {
        Receipts += count;
        Amount += amount;
    }
    return done;
}

void ARReceiptVoids::End() {
    if (std::exchange(Postings, 0) == 0) return;
    const auto finish = [this] {
        EndGLBatch({.Source = "AR",
                    .Date = Date,
                    .ReportTitle = QStringLiteral("AR Process Voided Receipts, Batch %1").arg(Batch),
                    .Caption = VoidTitle,
                    .Ask = true});
    };
    AfterSave(finish, VoidTitle);
}

// Removal

// Conversions mark as cleared what was received before them.
static QString ReconcilesReceipts() {
    return ReconcilesBank("AR Receipts", "1", R"("Entered by" IS NOT 'CONVERT')");
}

QString KeepsInvoice(clsARInvoice& invoice) {
    const Rows kept = CompanyDatabase().Query(
        QStringLiteral(R"(SELECT r.Voided, ReceiptID )"
                       R"(FROM "AR Payments" p LEFT JOIN "AR Receipts" r USING (ReceiptID) )"
                       R"(WHERE p.CustomerID = ? AND p.InvoiceNumber = ? AND p.Processed = 1 )"
                       R"(AND (r.Voided IS NOT 1 OR (r.Cleared = 0 AND %1)) ORDER BY r.Voided LIMIT 1)")
            .arg(ReconcilesReceipts()),
        {invoice.Customer(), invoice.Invoice()});
    if (kept.IsEmpty()) return {};
    if (!kept[0][0].ToBool())
        return QStringLiteral("You must void all payments for this invoice before you delete the invoice.");
    return QStringLiteral(
               "The bank has not cleared the voided receipt %1 yet.  Please reconcile its statement "
               "before you delete the invoice.")
        .arg(kept[0][1].ToInt());
}

bool ReceiptsExistUntil(const QDate& cutoff) {
    return !CompanyDatabase()
                .QueryValue(QStringLiteral(R"(SELECT 1 FROM "AR Receipts" WHERE DepositDate <= ? LIMIT 1)"),
                            {cutoff})
                .IsNull();
}

static QStringList& KeptInvoices() {
    static QStringList conditions{QStringLiteral("i.Processed = 0"), QStringLiteral("i.Paid = 0")};
    return conditions;
}
KeepPaidInvoices::KeepPaidInvoices(const char* condition) {
    KeptInvoices() << QString::fromLatin1(condition);
}

// With its lines and payments
static bool Remove(clsARInvoice& invoice) {
    if (!invoice.BillsRetainage()) AddRemovedInvoices(invoice.Job(), invoice.AdjustedGross());
    return invoice.Delete();
}

// What clsARInvoice::BillsRetainage tells
static const QString BillsRetainage =
    QStringLiteral("(IncomeAccount <> 0 AND IncomeAccount = RetainageAccount AND IncomeAccount < %1)")
        .arg(FirstIncomeAccount);

// A query for what customers' jobs hold back of invoices that fit a condition, a row for each customer. What has no job,
// such as the credit memo for a bad debt, lowers it. So chosen jobs hold what they show, but no more than all together.
static QString RetainageHeld(const QString& condition, const QString& chosenJobs = QStringLiteral("1")) {
    return QStringLiteral(
               R"(SELECT CustomerID, )"
               R"(min(sum(iif(Chosen AND Counts, Held, 0)), sum(iif(Counts, Held, 0))) AS Retained )"
               R"(FROM (SELECT CustomerID, Held, Chosen, Held > 0 OR trim(Job) = '' AS Counts )"
               R"(FROM (SELECT CustomerID, Job, %1 AS Chosen, )"
               R"(sum(RetainageAmount - iif(%2, Amount + Adjustment, 0)) AS Held )"
               R"(FROM "AR Invoices" WHERE Processed = 1 AND %3 GROUP BY CustomerID, Job)) )"
               R"(GROUP BY CustomerID HAVING Retained > 0)")
        .arg(chosenJobs, BillsRetainage, condition);
}

Money RetainageBeyondBalance(const QString& customers, const QString& jobs) {
    SqlCondition ofJobs = RangeListToSQL(QStringLiteral("Job"), jobs, 6),
                 ofCustomers = RangeListToSQL(QStringLiteral("CustomerID"), customers, 6);
    for (SqlCondition* chosen : {&ofJobs, &ofCustomers})
        if (chosen->Text.isEmpty()) chosen->Text = QStringLiteral("1");
    return CompanyDatabase()
        .QueryValue(QStringLiteral("SELECT sum(Retained) FROM (%1)")
                        .arg(RetainageHeld(ofCustomers.Text, QStringLiteral("(%1)").arg(ofJobs.Text))),
                    ofJobs.Bound + ofCustomers.Bound)
        .ToMoney();
}

// Queries with the receipts that stay as the table Kept. Their values are the cutoff date, the first day on which invoices stay
// anyway, and the customers whose invoices stay that show retainage (CodesForSQL; NULL: of all).
static QString WithKept() {
    // What settled a credit memo against an invoice brought the bank nothing to clear.
    const QString uncleared =
        QStringLiteral(R"(Cleared = 0 AND %1 AND (Amount <> 0 OR EXISTS (SELECT 1 FROM "AR Payments" p )"
                       R"(JOIN "AR Invoices" i USING (CustomerID, InvoiceNumber, Processed) )"
                       R"(WHERE p.ReceiptID = r.ReceiptID AND Processed = 1 GROUP BY i.CashAccount )"
                       R"(HAVING sum(p.Amount) <> 0)))")
            .arg(ReconcilesReceipts());
    return QStringLiteral(R"(WITH RECURSIVE Kept(ReceiptID) AS (SELECT ReceiptID FROM "AR Receipts" r )"
                          R"(WHERE DepositDate IS NULL OR DepositDate > ?1 OR CheckDate > ?1 OR (%2) )"
                          R"(UNION SELECT p.ReceiptID FROM "AR Payments" p )"
                          R"(JOIN "AR Invoices" i USING (CustomerID, InvoiceNumber) )"
                          R"(WHERE i.InvoiceDate >= ?2 OR %1 OR ((i.RetainageAmount <> 0 OR %3) )"
                          R"(AND (?3 IS NULL OR i.CustomerID IN (SELECT value FROM json_each(?3)))) )"
                          R"(UNION SELECT other.ReceiptID FROM Kept )"
                          R"(JOIN "AR Payments" p ON p.ReceiptID = Kept.ReceiptID )"
                          R"(JOIN "AR Payments" other ON other.CustomerID = p.CustomerID )"
                          R"(AND other.InvoiceNumber = p.InvoiceNumber) )")
        .arg(KeptInvoices().join(QStringLiteral(" OR ")), uncleared, BillsRetainage);
}

// Retainage that was paid in another way still stands on the old invoice. Only the user can tell, but for a job
// whose invoices, credit memos and invoices for retainage alone add up to nothing. What was billed later stays with the
// invoices that have billed it.
static Value CustomersWhoKeepRetainage(const QDate& cutoff, const QDate& newYear) {
    Money owed;
    QStringList billed;
    for (const Values& customer : CompanyDatabase().Query(
             WithKept() + QStringLiteral("SELECT CustomerID, min(old.Retained, coalesce(whole.Retained, 0)) "
                                         "FROM (%1) old LEFT JOIN (%2) whole USING (CustomerID)")
                              .arg(RetainageHeld(QStringLiteral(
                                       R"((CustomerID, InvoiceNumber) IN (SELECT CustomerID, InvoiceNumber )"
                                       R"(FROM "AR Payments" )"
                                       R"(WHERE ReceiptID NOT IN (SELECT ReceiptID FROM Kept)))")),
                                   RetainageHeld(QStringLiteral("1"))),
             {cutoff, newYear, CodesForSQL({})})) {
        owed += customer[1].ToMoney();
        if (!customer[1].ToMoney()) billed << customer[0].ToText();
    }
    if (owed && !AskCarefully(QStringLiteral("Also remove the paid invoices that show retainage?\n\nYour "
                                             "customers may still owe it: %1.")
                                  .arg(owed.ToText()),
                              QStringLiteral("Remove Paid Items")))
        return {};
    return CodesForSQL(billed);
}

int RemovePaidReceipts(const QDate& cutoff) {
    int removed = 0;
    const bool done = RunInTransaction(CompanyDatabase(), QStringLiteral("Remove Paid Items"), [&] {
        removed = 0;
        // The customers' year end still needs the invoices of the next sales year.
        const QDate newYear = FirstDayOfSalesYear(ControlInfo().CurrentSalesYear() + 1);
        const Rows old = CompanyDatabase().Query(
            WithKept() +
                QStringLiteral(R"(SELECT ReceiptID )"
                               R"(FROM "AR Receipts" WHERE ReceiptID NOT IN (SELECT ReceiptID FROM Kept))"),
            {cutoff, newYear, CustomersWhoKeepRetainage(cutoff, newYear)});
        Progress progress(QStringLiteral("Removing paid Accounts Receivable receipts && invoices"),
                          old.Count());
        clsARReceipt receipt;
        clsARInvoice invoice;
        for (const Values& row : old) {
            if (receipt.Read("=", int(row[0].ToInt()))) {
                for (Bookmark paid : receipt.Invoices())
                    if (invoice.GoTo(paid)) Remove(invoice);
                receipt.Delete();
                ++removed;
            }
            progress.Advance();
        }
    });
    return done ? removed : -1;
}

bool RemovePaidInvoice(clsARInvoice& invoice) {
    if (invoice.RetainageAmount() || IsNewSalesYear(invoice.InvoiceDate())) return false;
    const Rows receipts = CompanyDatabase().Query(
        QStringLiteral(
            R"(SELECT p.ReceiptID, EXISTS (SELECT 1 FROM "AR Payments" o WHERE o.ReceiptID = p.ReceiptID )"
            R"(AND NOT (o.CustomerID = p.CustomerID AND o.InvoiceNumber = p.InvoiceNumber)) )"
            R"(OR (r.Cleared = 0 AND %1) FROM "AR Payments" p JOIN "AR Receipts" r USING (ReceiptID) )"
            R"(WHERE p.CustomerID = ? AND p.InvoiceNumber = ? AND p.Processed = 1)")
            .arg(ReconcilesReceipts()),
        {invoice.Customer(), invoice.Invoice()});
    for (const Values& row : receipts)
        if (row[1].ToBool()) return false;
    clsARReceipt receipt;
    for (const Values& row : receipts)
        if (receipt.Read("=", int(row[0].ToInt()))) receipt.Delete();
    return Remove(invoice);
}
