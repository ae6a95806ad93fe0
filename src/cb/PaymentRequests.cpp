/*
 * Closes the payment requests of contracts, bills them in receivables and takes the last one back
 * again. Process takes a contract through checks, two invoices, a snapshot and the roll forward,
 * in that order, since the roll forward changes the figures that the others read. One snapshot is
 * kept per contract; VoidLastPaymentRequest restores from it, and equal application numbers on
 * both mean that it was voided. Invoice numbers and line texts tie a contract to its invoices, so
 * the void and the SQL conditions depend on their form.
 */
#include "cb/PaymentRequests.h"

#include "ar/ARLibrary.h"
#include "ar/ARProcess.h"
#include "ar/ARReceipts.h"
#include "ar/CashAccountChange.h"
#include "ar/InvoiceEntry.h"
#include "ar/clsARInvoice.h"
#include "cb/ContractEdit.h"
#include "gl/GLPeriodClose.h"
#include "shared/Messages.h"
#include "shared/report/clsReport.h"

namespace {

// Stands for the invoice number in the snapshot of a contract that isn't linked to receivables.
const QString NoInvoice = QStringLiteral("NONE");

// Serves both ways, from the contract's lines to the snapshot's and back. Lines of the same item
// numbers have to be gone from the target first, which SaveProcessedSnapshot and RestoreLines see
// to.
template <class From, class To> void CopyLines(const ContractKey& key) {
    From row;
    To line;
    for (const From& from : Each(row, "PrimaryKey", key.Customer, key.Contract)) {
        line.AddNew();
        line.CopyFields(from);
        line.Save();
    }
}

ContractKey KeyOf(const ContractHeader& contract) {
    return {contract.Customer(), contract.Contract()};
}

QString NameOf(const ContractHeader& contract) {
    return QStringLiteral("Contract %1 of customer %2")
        .arg(contract.Contract().trimmed(), contract.Customer().trimmed());
}

// What keeps it from being processed.
QString Problem(const ContractHeader& contract) {
    // The invoice number has two digits for the application, and it pads but doesn't cut: 100
    // would make it a digit longer, and 0 would give the number of the retainage invoice.
    if (contract.ApplicationNo() < 1 || contract.ApplicationNo() > 99)
        return QStringLiteral("its application number %1 is not between 1 and 99")
            .arg(contract.ApplicationNo());
    return contract.LinkToAR() ? ProblemOfBill(contract) : QString();
}

// Once the next application is processed, one whose invoice was deleted can't be voided any more.
bool MayLeaveUnbilled(const ContractHeader& contract) {
    clsCBProcessed last;
    if (!last.Read("=", contract.Customer(), contract.Contract()) || !last.IsInReceivables() ||
        last.ApplicationNo() == contract.ApplicationNo()) // voided
        return true;
    clsARInvoice invoice;
    const QString number = last.ARInvoiceNo();
    // A pending copy counts before the posted one: if it is a deletion, the invoice is taken as
    // gone although the posted copy still stands. Without a pending copy, the posted one decides.
    const bool isBilled = invoice.Read("=", last.Customer(), number, clsARInvoice::PendingCopy)
                              ? invoice.Operation() != clsARInvoice::Remove
                              : invoice.Read("=", last.Customer(), number, clsARInvoice::ProcessedCopy);
    last.InitTotals();
    // RollForward made PriorCompleted equal to the snapshot's ActualCompletedStored, so the two
    // agree until one edits the contract.
    if (isBilled || !last.ActualPayment || contract.PriorCompleted() != last.ActualCompletedStored)
        return true; // or "Prior" was corrected for it
    return AskCarefully(
        QStringLiteral("%1: process it without billing application %2 again?\n\nInvoice %3 for that was "
                       "deleted in Accounts Receivable.  To bill it again, answer No, open the contract, and "
                       "lower \"Completed & Stored\" in its column \"Prior\" by %4.")
            .arg(NameOf(contract))
            .arg(last.ApplicationNo())
            .arg(number, last.ActualPayment.ToText()),
        CBTitle);
}

// Sets what both invoices have in common; amounts and lines are left to the caller. It also
// overwrites Source on an invoice that was typed by hand, so a check that depends on the old
// value, like CheckRetainage, must come first.
void FillHeader(clsARInvoice& invoice, const ContractHeader& contract, const QString& number) {
    TakeBill(invoice, contract, number);
    invoice.InvType = clsARInvoice::Invoices;
    invoice.InvoiceDate = contract.PeriodTo;
    invoice.DueDate = CalculateARDueDate(contract.Customer(), contract.PeriodTo());
    invoice.Source = "CB";
    invoice.EnteredBy = contract.EnteredBy;
    invoice.EnteredAt = contract.EnteredAt;
}

// Abandon ends the run and undoes it for all contracts, so a leftover invoice of this number stops
// everything. The three lines account for the amount: with 23295.00 completed, 2329.50 retained
// and nothing billed before, they come to 20965.50.
void BillPayment(const ContractHeader& contract, const QString& number) {
    clsARInvoice invoice;
    for (const auto copy : {clsARInvoice::PendingCopy, clsARInvoice::ProcessedCopy})
        if (invoice.Read("=", contract.Customer(), number, copy))
            Abandon(QStringLiteral("Invoice %1 exists. Delete that invoice and process again.").arg(number),
                    CBTitle, ExclamationIcon);
    invoice.AddNew();
    FillHeader(invoice, contract, number);
    invoice.Summary = contract.Description;
    invoice.Amount = contract.ActualPayment;
    AddItem(invoice, QStringLiteral("Total Completed & Stored to Date"), contract.ActualCompletedStored);
    AddItem(invoice, QStringLiteral("Less Retainage"), -contract.ActualRetainage());
    AddItem(invoice, QStringLiteral("Less Previous Applications"), -contract.ActualPrevApplications);
    invoice.SaveWhole();
}

// The retainage invoice as it waits, or the posted one as a change of it. False: there is none.
bool OpenRetainageInvoice(clsARInvoice& invoice, const ContractKey& key) {
    const QString number = CBInvoiceNumber(key.Contract);
    // Both copies are tried and the pending one wins, so that changes already waiting there aren't
    // lost. Its operation is set anew: Change if there is a posted copy, even where a deletion was
    // pending, otherwise Add.
    const bool isPosted = invoice.Read("=", key.Customer, number, clsARInvoice::ProcessedCopy);
    if (invoice.Read("=", key.Customer, number, clsARInvoice::PendingCopy))
        invoice.Operation = isPosted ? clsARInvoice::Change : clsARInvoice::Add;
    else if (isPosted)
        invoice.MakePending(clsARInvoice::Change);
    else
        return false;
    return true;
}

// This text is also how TakeBackRetainage finds the line again, and VoidedLine puts one word in
// front of it. With another wording, the lines of invoices already on file would no longer be
// found.
QString RetainageLine(int application) {
    return QStringLiteral("Payment Application %1 Retainage").arg(application);
}
QString VoidedLine(int application) {
    return QStringLiteral("Voided ") + RetainageLine(application);
}

// Billed elsewhere before, and no application has rolled its items forward here.
bool IsTakenOver(const ContractHeader& contract) {
    return !contract.PreviousContractTotal &&
           (contract.PriorCompleted() || contract.PriorWIPRetainage() || contract.PriorMatRetainage());
}

// The first application that is processed here, also once more after a void, goes on with what receivables show as held
// back. That may be missing or mistyped, or belong to a former contract of the same code.
void CheckRetainage(const ContractHeader& contract, clsARInvoice* onFile) {
    // Compares the retainage in "Prior" with the invoice on file, where no invoice counts as zero.
    // A difference stops the run only for a first application.
    const Money brought = contract.PriorWIPRetainage() + contract.PriorMatRetainage(),
                billed = onFile ? onFile->NetAmount() : Money();
    clsCBProcessed last;
    const bool isMade = onFile && onFile->Source() == u"CB"; // nobody has typed it since
    // A contract without a snapshot is at its first application. So is one that was taken over and
    // whose first application was voided: TakeBackRetainage cleared the invoice's Source then,
    // which makes isMade false.
    const bool isFirst =
        !last.Read("=", contract.Customer(), contract.Contract()) ||
        (IsTakenOver(contract) && last.ApplicationNo() == contract.ApplicationNo() && !isMade);
    if (billed == brought || !isFirst) return;
    // Abandon doesn't return; otherwise the second message would follow the first.
    const auto refuse = [&contract](const QString& reason) {
        Abandon(NameOf(contract) + QStringLiteral(": ") + reason, CBTitle, ExclamationIcon);
    };
    const QString number = CBInvoiceNumber(contract.Contract());
    // With brought at zero, billed can't be zero here, as equal sums have returned above. So
    // onFile isn't null.
    if (!brought)
        refuse(QStringLiteral("\"Prior\" shows no retainage, but invoice %1 is %2.\n\nIf that was held back "
                              "on this contract, enter it in \"Prior\".  If it is a former contract's, %3.")
                   .arg(number, billed.ToText(),
                        onFile->Payments().empty()
                            ? QStringLiteral("delete the invoice and process that")
                            : QStringLiteral("copy this contract to another code and delete this one")));
    // In the text %1 follows %3, so each of the three endings runs on into the amount: enter the
    // invoice, delete it and enter it again, or change it.
    refuse(
        QStringLiteral("\"Prior\" shows retainage of %1, but invoice %2 is %3 %1 without sales tax, delete "
                       "other invoices for this retainage, and process.  If \"Prior\" is wrong, correct it.")
            .arg(brought.ToText(), number,
                 !onFile ? QStringLiteral("not in Accounts Receivable.\n\nEnter it there for")
                         : billed.ToText() +
                               (isMade ? QStringLiteral(".\n\nDelete it in Accounts Receivable and process "
                                                        "that.  Then enter it again for")
                                       : QStringLiteral(".\n\nChange it in Accounts Receivable to"))));
}

// Keeps one invoice per contract for its retainage and sets it to what is held to date. With
// 2329.50 on it and 5394.00 now retained, Amount becomes 5394.00 and the new line is 3064.50. If
// the retainage has dropped, the line is negative.
void BillRetainage(const ContractHeader& contract) {
    clsARInvoice invoice;
    const bool isOnFile = OpenRetainageInvoice(invoice, KeyOf(contract));
    if (!isOnFile) invoice.AddNew();
    CheckRetainage(contract, isOnFile ? &invoice : nullptr);
    // The net amount and the cash account are needed as they were, so both are read before the
    // header is filled and the amounts are reset. On a new invoice there is nothing before, and
    // the first line takes the whole retainage.
    const Money before = invoice.NetAmount();
    const int paidInto = invoice.Payments().empty() ? 0 : invoice.CashAccount();
    FillHeader(invoice, contract, CBInvoiceNumber(contract.Contract()));
    if (paidInto) invoice.CashAccount = paidInto; // the bank may have cleared it there
    invoice.Summary = QStringLiteral("Retainage Withheld - for Project %1 / Job %2")
                          .arg(contract.ProjectNo(), contract.Job().trimmed());
    invoice.Amount = contract.ActualRetainage();
    invoice.Adjustment = invoice.SalesTaxAmount = invoice.RetainageAmount = Money(); // of one typed by hand
    invoice.SalesTaxRate = invoice.RetainageRate = 0;
    // Brings the lines up to the old net amount, so that they agree with Amount once the next line
    // is added: 1500.00 typed without lines first gets a line of 1500.00.
    if (const Money unlisted = before - invoice.LinesTotal()) // of one typed without lines
        AddItem(invoice, QStringLiteral("Retainage from Previous Applications"), unlisted);
    AddItem(invoice, RetainageLine(contract.ApplicationNo()), contract.ActualRetainage() - before);
    invoice.SaveWhole();
}

// Must run before RollForward, as it copies the contract and its lines as they were billed. The
// older snapshot is deleted first, so only the last request can be voided.
void SaveProcessedSnapshot(const ContractHeader& contract, const QString& invoice) {
    clsCBProcessed copy;
    const ContractKey key = KeyOf(contract);
    if (copy.Read("=", key.Customer, key.Contract)) copy.Delete(); // with its lines
    copy.AddNew();
    copy.CopyFields(contract);
    copy.ARInvoiceNo = invoice;
    copy.Save();
    CopyLines<clsCBDetail, clsCBProcessedLine>(key);
}

// Turns this period's figures into previous ones. An item with 9675.00 of work and 967.50 retained
// ends with 8707.50 in PrevApplications, 9675.00 in PreviousWIP and nothing in WIPThisPeriod.
// MaterialsStored stays, because it is a balance and not work of the month.
void RollForward(clsCBInformation& contract) {
    clsCBDetail row;
    for (clsCBDetail& line : Each(row, "PrimaryKey", contract.Customer(), contract.Contract())) {
        // Completed includes WIPThisPeriod, so this is worked out before that moves into
        // PreviousWIP and is cleared. It also needs the old PrevApplications, which the next line
        // raises.
        line.CurApplication = line.Figures().Completed() - line.PrevApplications() - line.Retainage();
        line.PrevApplications = line.PrevApplications() + line.CurApplication();
        line.PreviousWIP = line.PreviousWIP() + line.WIPThisPeriod();
        line.WIPThisPeriod = Money();
        line.Processed = 1;
        line.PriorRetainage = line.Retainage;
        line.PriorScheduledValue = line.ScheduledValue;
        if (line.Status() == u"N") line.Status = "A";
        line.Save();
    }
    contract.Processed = 1;
    contract.ApplicationNo = short(contract.ApplicationNo() + 1);
    // The actual figures date from InitTotals in Process, before the lines were rolled forward.
    // MayLeaveUnbilled and LastPaymentRequest rely on PriorCompleted matching the snapshot.
    contract.PriorCompleted = contract.ActualCompletedStored;
    contract.PriorPreviousApp = contract.ActualPrevApplications;
    contract.PriorMatRetainage = contract.ActualMatRetainage;
    contract.PriorWIPRetainage = contract.ActualWIPRetainage;
    contract.Save();
}

// Takes off a line what was entered for the current request; what earlier ones have billed stays. False:
// there was nothing.
bool ClearRequest(clsCBDetail& line, const clsCBInformation& contract) {
    // Only the line in memory is changed here; saving is up to the caller, and HasRequest uses
    // this as a mere test. The old values are kept to tell at the end whether anything differs.
    const Money work = line.WIPThisPeriod(), stored = line.MaterialsStored(), retained = line.Retainage();
    line.WIPThisPeriod = Money();
    if (line.PrevApplications() || line.PriorRetainage()) {
        line.Retainage = line.PriorRetainage;
        // Recovers the materials of the last request, which have no field of their own.
        // RollForward left PrevApplications at completed less retainage, so 17285.00 plus 1815.00
        // retained, less 17200.00 of work, gives back 1900.00 stored.
        line.MaterialsStored = line.PrevApplications() + line.PriorRetainage() - line.PreviousWIP();
    } else {
        line.MaterialsStored = Money();
        // No application has billed this line, yet PreviousWIP may hold work. The retainage on it
        // is figured at the contract's present rate.
        line.Retainage = line.PreviousWIP().Times(contract.WIPRetainage() / 100);
    }
    return work || stored != line.MaterialsStored() || retained != line.Retainage();
}

bool HasRequest(const clsCBInformation& contract) {
    clsCBDetail row;
    for (clsCBDetail& line : Each(row, "PrimaryKey", contract.Customer(), contract.Contract()))
        if (ClearRequest(line, contract)) return true;
    return false;
}

// Items added since the request was processed stay.
void RestoreLines(const ContractKey& key) {
    clsCBDetail row;
    clsCBProcessedLine processed;
    // Clears the way for CopyLines, which adds each line of the snapshot again. A line flagged as
    // processed goes even if the snapshot lacks its item number; one that has neither the flag nor
    // a counterpart was added later and is kept.
    for (clsCBDetail& line : Each(row, "PrimaryKey", key.Customer, key.Contract))
        if (line.Processed() || processed.Read("=", key.Customer, key.Contract, line.ItemNo())) line.Delete();
    CopyLines<clsCBProcessedLine, clsCBDetail>(key);
}

// Takes off what the application has added to the retainage invoice: its line, or a line against it once that
// has been posted.
void TakeBackRetainage(clsCBProcessed& processed) {
    const ContractKey key = KeyOf(processed);
    const QString invoiceNumber = CBInvoiceNumber(key.Contract),
                  text = RetainageLine(processed.ApplicationNo()),
                  voided = VoidedLine(processed.ApplicationNo());
    clsARInvoice posted, invoice;
    // A pending change holds the posted lines first and new ones after them, so a line's position
    // against this count tells whether it has been posted.
    const size_t postedLines = posted.Read("=", key.Customer, invoiceNumber, clsARInvoice::ProcessedCopy)
                                   ? posted.Lines().size()
                                   : 0;
    if (!OpenRetainageInvoice(invoice, key)) return;
    processed.InitTotals();
    if (IsTakenOver(processed)) invoice.Source = QString(); // as it was typed, so that it can be corrected
    std::list<clsARLine>& lines = invoice.Lines();
    size_t number = lines.size();
    // Searches from the end, because an application number comes back after a void and the latest
    // line of that number is the one to take off. The counter moves along with the iterator as the
    // line's index.
    for (auto line = lines.end(); line != lines.begin();) {
        --line;
        --number;
        if (line->Description() == voided) return; // receivables have deleted what came after it
        if (line->Description() != text) continue;
        const Money amount = line->Per();
        invoice.Amount = invoice.Amount() - amount;
        // A posted line stays and gets an opposite one, while a line that only waits is erased.
        // With one line posted and application 2 waiting as the second, index 1 is not below 1, so
        // it is erased; with both posted, a "Voided" line is added. Amount has been lowered in
        // either case.
        if (number < postedLines)
            AddItem(invoice, voided, -amount);
        else
            lines.erase(line);
        if (postedLines == 0 && lines.empty() && !invoice.Amount())
            invoice.Delete();
        else
            invoice.SaveWhole();
        return;
    }
}

// The retainage that a void takes back was posted with the invoice of its request.
const TakesBack voids([](clsARInvoice& change, clsARInvoice& processed) {
    QList<TakesBack::Part> parts;
    size_t posted = processed.Lines().size();
    for (const clsARLine& line : change.Lines()) {
        // Passes over as many lines as the posted invoice has and then stays at 0, so that only
        // the lines added by this change are looked at.
        if (posted && posted--) continue;
        // In "Voided Payment Application 2 Retainage" the section with index 3 is "2". Any other
        // text gives 0 or fails the comparison with the whole line. From invoice CB00001200,
        // mid(2, 6) then takes 000012, which leads to the payment invoice CB00001202.
        const int application = line.Description().section(u' ', 3, 3).toInt();
        if (application && line.Description() == VoidedLine(application))
            parts.append({CBInvoiceNumber(change.Invoice().mid(2, 6), application), line.Per()});
    }
    return parts;
});

// While a contract is on file it goes on with its retainage invoice, and a void asks for the last payment.
const KeepPaidInvoices
    running(R"((EXISTS (SELECT 1 FROM "CB Information" c )"
            R"(LEFT JOIN "CB Processed Info" p USING (CustomerID, ContractID) )"
            R"(WHERE c.CustomerID = i.CustomerID AND i.InvoiceNumber IN (p."Receivable Invno", )"
            R"('CB' || substr('000000' || trim(c.ContractID), -6) || '00'))))");

// The SQL builds the first eight characters of CBInvoiceNumber, CB000012 for contract 12, and so
// covers the payment invoices and the retainage invoice alike. The condition above builds the
// retainage number in full, so both have to follow a change of that form.
const KeepsBills
    billing(R"((i.Source = 'CB' AND EXISTS (SELECT 1 FROM "CB Information" c )"
            R"(WHERE c.CustomerID = i.CustomerID )"
            R"(AND substr(i.InvoiceNumber, 1, 8) = 'CB' || substr('000000' || trim(c.ContractID), -6))))");

const NamesCashAccount contracts("contract", "contracts", "CB Information", "CashAccount");
const NamesCashAccount restored(nullptr, nullptr, "CB Processed Info", "CashAccount"); // by a void

// The payment requests that receivables will get, of one customer or of all.
QStringList WaitingRequests(const QDate& until, const QString& customer = {}) {
    QStringList texts;
    clsCBInformation row;
    for (clsCBInformation& contract : Each(row)) {
        // RollForward sets Processed, and LastPaymentRequest takes a cleared flag as a sign that
        // the contract was saved since. Until then nothing is waiting. A period that ends on the
        // given day itself still counts.
        if (contract.Processed() || !contract.LinkToAR() || contract.PeriodTo() > until ||
            (!customer.isEmpty() && contract.Customer() != customer))
            continue;
        contract.InitTotals();
        if (contract.BillsAnything())
            texts << QStringLiteral("Contract Billing: application %1 of contract %2 of %3, %4")
                         .arg(contract.ApplicationNo())
                         .arg(contract.Contract().trimmed(), contract.Customer().trimmed(),
                              contract.ActualPayment.ToText());
    }
    return texts;
}
const WaitsForClose requests([](const QDate& monthEnd) { return WaitingRequests(monthEnd); });
// The far date lifts the limit on the period, so that the customer's later requests are listed
// too.
const BilledElsewhere billed([](const QString& customer) {
    return WaitingRequests({9999, 12, 31}, customer);
});

// A request bills what is done less what was billed, whatever credit memos have taken back of that.
const MindCreditMemos credited([](const clsARInvoice& memo) -> QString {
    QStringList contracts;
    clsCBInformation row;
    for (const clsCBInformation& contract : Each(row, "PrimaryKey", memo.Customer()))
        if (contract.Job() == memo.Job() && contract.LinkToAR() && contract.PriorCompleted())
            contracts << contract.Contract().trimmed();
    // A memo without a job would match contracts without one, so it is left out here. The net
    // amount of a credit is negative and is shown with its sign turned: -500.00 as 500.00.
    if (memo.Job().isEmpty() || contracts.isEmpty()) return {};
    return QStringLiteral(
               "The next payment request doesn't bill this again.\n\nIf it is to, open contract %1 in "
               "Contract Billing, and lower \"Completed & Stored\" in its column \"Prior\" by %2.  See "
               "\"A payment request is cut\" in the help.")
        .arg(contracts.join(QStringLiteral(" or ")), (-memo.NetAmount()).ToText());
});

} // namespace

// Takes the last six characters of the trimmed code and fills up with zeros on the left, then adds
// the application in two digits.
QString CBInvoiceNumber(const QString& contract, int application) {
    return QStringLiteral("CB%1%2")
        .arg(contract.trimmed().right(6), 6, QLatin1Char('0'))
        .arg(application, 2, 10, QLatin1Char('0'));
}

// All contracts share one transaction. One that Problem rejects or that the user declines is
// skipped, while an Abandon in a later one also undoes those finished before it. Processed, Billed
// and WroteInvoices therefore count only if this returns true.
bool PaymentRequestRun::Process() {
    return RunInTransaction(CompanyDatabase(), CBTitle, [&] {
        Processed.clear();
        Billed = {};
        WroteInvoices = false;
        Progress progress(QStringLiteral("Processing payment requests"), int(Contracts.size()));
        clsCBInformation contract;
        for (const ContractKey& key : std::as_const(Contracts)) {
            progress.Advance();
            if (!contract.Read("=", key.Customer, key.Contract) || contract.Processed()) continue;
            contract.InitTotals();
            const Money sums[] = {contract.ActualCompletedStored, contract.ActualRetainage(),
                                  contract.PriorCompleted(), contract.ActualPrevApplications};
            if (std::all_of(std::begin(sums), std::end(sums), [](Money sum) { return sum.IsZero(); }))
                continue; // nothing is billed, and nothing was
            if (const QString problem = Problem(contract); !problem.isEmpty()) {
                AppMsgBox(QStringLiteral("%1 was not processed: %2.").arg(NameOf(contract), problem),
                          ExclamationIcon, CBTitle);
                continue;
            }
            if (!MayLeaveUnbilled(contract)) continue;
            QString invoice = NoInvoice;
            if (contract.LinkToAR()) {
                // Made before RollForward raises ApplicationNo. The snapshot keeps this number,
                // and a void looks for the invoice by it.
                invoice = CBInvoiceNumber(contract.Contract(), contract.ApplicationNo());
                BillPayment(contract, invoice);
                BillRetainage(contract);
                WroteInvoices = true;
            }
            Billed += contract.ActualPayment;
            SaveProcessedSnapshot(contract, invoice);
            RollForward(contract);
            Processed << key;
        }
    });
}

void clsCBFigures::Add(ContractHeader& contract) {
    contract.InitTotals();
    AddNew();
    Customer = contract.Customer;
    Contract = contract.Contract;
    BaseContract = contract.ActualBaseContract;
    ChangeOrders = contract.ActualChangeOrders;
    ContractTotal = contract.ActualContractTotal;
    CompletedStored = contract.ActualCompletedStored;
    PrevApplications = contract.ActualPrevApplications;
    WIPRetainage = contract.ActualWIPRetainage;
    MatRetainage = contract.ActualMatRetainage;
    Payment = contract.ActualPayment;
    BalanceToFinish = contract.BalanceToFinish;
    const auto add = [](Money value, Field<Money>& added, Field<Money>& deducted) {
        // Deductions are summed with their minus sign.
        Field<Money>& sum = value < Money() ? deducted : added;
        sum = sum() + value;
    };
    clsCBDetail row;
    for (const clsCBDetail& line : Each(row, "PrimaryKey", contract.Customer(), contract.Contract())) {
        if (!line.IsChangeOrder()) continue;
        // An item with status "A" counts wholly as approved before. For another one,
        // PriorScheduledValue is the part from before and the rest is new: with status "N",
        // 4250.00 scheduled and 0 before, 4250.00 goes to AddedNow.
        const Money before = line.Status() == u"A" ? line.ScheduledValue() : line.PriorScheduledValue();
        add(before, AddedBefore, DeductedBefore);
        add(line.ScheduledValue() - before, AddedNow, DeductedNow);
    }
    Save();
}

void PrintProcessedRequests(const QList<ContractKey>& contracts) {
    clsReport report;
    InitReport(report, QStringLiteral("cbproc.rpt"));
    clsCBFigures& figures = report.WorkTable<clsCBFigures>();
    clsCBProcessed processed;
    // The contract itself has moved on to its next application, so the totals come from the
    // snapshot. One without a snapshot gets no row.
    for (const ContractKey& key : contracts)
        if (processed.Read("=", key.Customer, key.Contract)) figures.Add(processed);
    report.Destination = clsReport::Printer;
    report.Action(false);
}

VoidableRequest LastPaymentRequest(const ContractKey& key) {
    clsCBInformation contract;
    if (!contract.Read("=", key.Customer, key.Contract)) return {};
    if (!contract.Processed() && HasRequest(contract)) return {contract.ApplicationNo()};
    clsCBProcessed last;
    const bool isOnFile = last.Read("=", key.Customer, key.Contract);
    // Processing leaves the contract one number ahead of the snapshot, and a void copies the
    // snapshot's number back. So 2 against 1 can be voided, and 1 against 1 was voided already.
    if (!isOnFile || last.ApplicationNo() == contract.ApplicationNo()) return {}; // voided already
    last.InitTotals();
    // The last figure is 0 unless "Prior" was edited after processing: lowered from 23295.00 to
    // 21295.00, it is -2000.00.
    return {last.ApplicationNo(), true, !contract.Processed(),
            contract.PriorCompleted() - last.ActualCompletedStored};
}

bool VoidLastPaymentRequest(const ContractKey& key) {
    const auto refuse = [](const QString& reason) { Abandon(reason, CBTitle, ExclamationIcon); };
    return RunInTransaction(CompanyDatabase(), CBTitle, [&] {
        clsCBInformation contract;
        if (!contract.Read("=", key.Customer, key.Contract)) refuse(QStringLiteral("Contract not in file."));
        const VoidableRequest last = LastPaymentRequest(key);
        if (last.Application == 0)
            refuse(QStringLiteral("%1 has no payment request to void.  The last one was voided already, or "
                                  "is no longer on file.")
                       .arg(NameOf(contract)));
        clsCBDetail row;
        clsCBProcessed processed;
        const bool isBilled = processed.Read("=", key.Customer, key.Contract);
        if (!last.IsProcessed) {
            if (isBilled && processed.ApplicationNo() != contract.ApplicationNo()) {
                // Has to come before ClearRequest, which applies the contract's rate to items that
                // no application has billed.
                contract.WIPRetainage = processed.WIPRetainage; // that the items go back to
                contract.SMatRetainage = processed.SMatRetainage;
                contract.Save();
            }
            for (clsCBDetail& line : Each(row, "PrimaryKey", key.Customer, key.Contract))
                if (ClearRequest(line, contract)) line.Save();
            return;
        }
        if (processed.IsInReceivables()) {
            clsARInvoice payment;
            const QString number = processed.ARInvoiceNo();
            // A posted payment invoice blocks the void, while one that only waits is simply
            // deleted below. As the posted copy is tested first, an invoice whose deletion is
            // still pending blocks it too.
            if (payment.Read("=", key.Customer, number, clsARInvoice::ProcessedCopy))
                refuse(QStringLiteral(
                           "This Payment Request has been processed as well as its related AR invoice.\nTo "
                           "void it, first delete invoice %1 in Accounts Receivable and process that.")
                           .arg(number));
            if (payment.Read("=", key.Customer, number, clsARInvoice::PendingCopy)) payment.Delete();
            TakeBackRetainage(processed);
        }
        // Brings back the application number, the "Prior" figures and the unprocessed state from
        // before RollForward, over any later edits. The snapshot stays on file, and its number,
        // now equal to the contract's, marks the void.
        contract.CopyFields(processed);
        // Puts the user's correction on top of the restored figure: with -2000.00 corrected, a
        // restored 23295.00 becomes 21295.00. Without this the void would lose it.
        contract.PriorCompleted = contract.PriorCompleted() + last.Corrected;
        contract.Save();
        RestoreLines(key);
    });
}
