/*
 * Carries one time and material invoice from opening to saving. Open loads its rows into Session
 * and keeps a snapshot of what the company holds; the Take methods, AddCosts and RemoveLines then
 * change lines in Session alone. Save checks the snapshot and each line's cost again within one
 * transaction, takes back earlier billing, and writes the session to the company. Lines are tied
 * to job costs by a joined key, and the set billed tells which marked costs belong to this invoice
 * itself. The free functions work out costs, changes and the state in receivables from such lines
 * and invoices.
 */
#include "tm/TMInvoiceEdit.h"

#include "ar/ARLibrary.h"
#include "ar/clsARCustomer.h"
#include "ar/clsARInvoice.h"
#include "jc/clsJCJob.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"

namespace {

const QDate FirstDay(1990, 1, 1);
// It splits into one part instead of five, so ReadByDetailKey fails on it and HasLostCost holds
// for the line.
const QString GoneCost = QStringLiteral("?"); // the key of none: Save refuses the line

[[noreturn]] void Abandon(const QString& text) {
    ::Abandon(text, TMTitle, ExclamationIcon);
}

// The record class gives the table and its columns. Ordering by rowid lets two readings of
// unchanged rows compare as equal.
template <class RecordClass> void AddStored(QList<Values>& rows, const clsTMInvoice& invoice) {
    const RecordClass record;
    const Rows found = CompanyDatabase().Query(
        QStringLiteral(R"(SELECT %1 FROM "%2" WHERE Customer = ? AND Invoice = ? ORDER BY rowid)")
            .arg(record.ColumnList(), QLatin1String(record.Table())),
        {invoice.Customer(), invoice.Invoice()});
    rows.append(QList<Values>(found.begin(), found.end()));
}
// Open keeps this list and RefuseIfChanged compares it with a new one, so a change in the invoice,
// its lines or its markups shows.
QList<Values> Stored(const clsTMInvoice& invoice) {
    QList<Values> rows;
    AddStored<clsTMInvoice>(rows, invoice);
    AddStored<clsTMDetail>(rows, invoice);
    AddStored<clsTMMarkup>(rows, invoice);
    return rows;
}

QString NameOf(const clsTMDetail& line) {
    return line.Description().isEmpty() ? QStringLiteral("category ") + line.Category().trimmed()
                                        : line.Description();
}

} // namespace

QString JoinDetailKey(const clsJCDetail& cost) {
    return QStringList{cost.Job(), cost.Category(), cost.Class(), cost.Vendor(), cost.Invoice()}.join(u'/');
}

bool ReadByDetailKey(clsJCDetail& cost, const QString& key) {
    const QStringList parts = key.split(u'/');
    // The count is tested first: an empty key or "?" yields a single part and is turned down
    // before parts[1] is touched.
    return parts.size() == 5 && cost.Read("=", parts[0], parts[1], parts[2], parts[3], parts[4]);
}

QString CostChange(const clsTMDetail& line, const clsJCDetail& cost) {
    // An empty original amount means that there is nothing to compare with, which is no change.
    if (line.OriginalAmount().isEmpty() || line.OriginalAmount() == cost.Amount.Text()) return {};
    return QStringLiteral("%1, vendor %2, invoice %3: %4, now %5")
        .arg(NameOf(line), cost.Vendor().trimmed(), cost.Invoice().trimmed(), line.OriginalAmount(),
             cost.Amount.Text());
}

QString WhyToDelete(const clsTMDetail& line) {
    return QStringLiteral(
               "Please delete the line of %1 for %2.  Its cost is gone, or billed elsewhere.  If another "
               "invoice has a line for a change of this cost, type %1 as a new line instead.")
        .arg(line.Amount().ToText(), NameOf(line));
}

// An item's by today's catalog.
static std::optional<Money> CatalogCost(const clsTMDetail& line) {
    clsTMCatalog item;
    // No value comes back for a line that isn't from the catalog, or whose item is no longer
    // there. Three saws at a unit cost of 62 give 186, whatever the line bills for them.
    if (line.Source() != u"IC" || !item.Read("=", line.Vendor(), line.ItemNo())) return {};
    return item.UnitCost().Times(line.Quantity());
}

// Goes from the surest source to the weakest: the amount kept with the line, the cost in Job Cost,
// the catalog, and at last the billed amount itself, which leaves no margin. Save keeps the
// catalog cost with the line, so later catalog prices don't alter an invoice that has been saved.
Money CostOf(const clsTMDetail& line) {
    if (!line.OriginalAmount().isEmpty()) return AtoC(line.OriginalAmount());
    if (clsJCDetail cost; ReadByDetailKey(cost, line.OriginalKey())) return cost.Amount();
    return CatalogCost(line).value_or(line.Amount());
}

// Deleted is also the answer for an invoice that never reached receivables, so ask this only of
// one that has been processed.
TMInvoiceEdit::States StateInReceivables(const clsTMInvoice& invoice) {
    clsARInvoice billed;
    if (billed.Read("=", invoice.Customer(), invoice.ReceivablesNumber(), clsARInvoice::ProcessedCopy))
        return TMInvoiceEdit::Posted;
    return billed.Read("=", invoice.Customer(), invoice.ReceivablesNumber(), clsARInvoice::PendingCopy)
               ? TMInvoiceEdit::Waiting
               : TMInvoiceEdit::Deleted;
}

QString TMForm(const QString& typed) {
    const QString name = typed.trimmed();
    if (name.isEmpty()) return QStringLiteral("Tminvstd.rpt");
    // Lower case comes before the test for the ending, so "CUSTOM.RPT" becomes "Custom.rpt" and
    // gets no second ending, while "custom" gets its first.
    const QString form = name.left(1).toUpper() + name.mid(1).toLower();
    return form.contains(QStringLiteral(".rpt")) ? form : form + QStringLiteral(".rpt");
}

bool HasTMForm(const QString& typed) {
    return ReportTemplates(QStringLiteral("*.rpt")).contains(TMForm(typed), Qt::CaseInsensitive);
}

// Both records work on the session's data, so what is entered through them stays out of the
// company until Save.
TMInvoiceEdit::TMInvoiceEdit() : Invoice(Session.Data()), Line(Session.Data()) {}

// Open begins with this and Save and Delete end with it, so the keys in billed and the snapshot of
// one invoice can't leak into the next.
void TMInvoiceEdit::Close() {
    Session.Clear();
    Invoice.AddNew();
    Line.AddNew();
    Rates = {};
    opened.clear();
    billed.clear();
    isOpen = isNew = false;
    state = Unprocessed;
}

bool TMInvoiceEdit::Open(const QString& customer, const QString& typed) {
    Close();
    QString number;
    const bool loaded =
        RunInTransaction(CompanyDatabase(), TMTitle, [&] { // else others might take the number
            clsTMInvoice stored;
            isNew = !stored.Read("=", customer, typed);
            const int next = isNew ? clsTMInvoice::NextInvoiceNo() : 0;
            // Without a next number there is nothing to open; the exception leaves the transaction
            // and Open returns false.
            if (isNew && next == 0) throw Abandoned{};
            number = isNew ? FormatKey(QString::number(next), 8) : stored.Invoice();
            const QString condition = QStringLiteral("Customer = ? AND Invoice = ?");
            const Values key{FormatKey(customer, 6), number};
            Session.Load({RowsOf<clsTMInvoice>(condition, key), RowsOf<clsTMDetail>(condition, key),
                          RowsOf<clsTMMarkup>(condition, key)},
                         TMTitle);
            // Taken in the same transaction as the load, so the snapshot matches the rows that are
            // being edited.
            opened = isNew ? QList<Values>() : Stored(stored);
        });
    if (!loaded) return false;
    if (isNew) {
        const QDate today = ControlInfo().SysDate();
        Invoice.AddNew();
        Invoice.Customer = customer;
        Invoice.Invoice = number;
        Invoice.Processed = "0";
        const QString form = ControlInfo().TMFormName();
        // A default form without a template gives way to the standard one, since TMForm turns an
        // empty name into "Tminvstd.rpt".
        Invoice.FormName = TMForm(HasTMForm(form) ? form : QString());
        for (const auto& [known, used] : BillAccounts(ControlInfo(), Invoice)) *used = *known;
        // Noted after the defaults are filled in and before the user can change them; Save hands
        // the accounts to KeepChanged.
        accounts.Note(BillAccounts(ControlInfo(), Invoice));
        Invoice.BeginDate = FirstDay;
        Invoice.EndDate = Invoice.InvoiceDate = today;
        Invoice.DueDate = CalculateARDueDate(customer, today);
        return isOpen = Invoice.Save(); // its lines need it
    }
    if (!Invoice.Read("=", customer, number)) return false;
    accounts.Note(BillAccounts(ControlInfo(), Invoice));
    if (clsTMMarkup markup(Session.Data()); markup.Read("=", customer, number)) Rates = markup.Rows();
    if (Invoice.Processed() == u"1") {
        const ReadLock together(CompanyDatabase());
        state = StateInReceivables(Invoice);
        clsTMDetail row(Session.Data());
        clsJCDetail cost;
        // Sorts the costs of a processed invoice. Keys that are still its own go into billed, so
        // that their marks don't count as another's and can be taken back. A line whose cost
        // belongs elsewhere loses its key. This changes the session only, so the snapshot still
        // fits what is stored.
        for (clsTMDetail& line : Each(row)) {
            const QString key = line.OriginalKey();
            if (key.isEmpty()) continue;
            // While receivables bill it, its cost is marked. One that isn't has taken the place of that cost.
            const bool isAnother =
                IsElsewhere(key, true) || (state == Waiting && ReadByDetailKey(cost, key) && !cost.Billed());
            if (!isAnother) {
                billed.insert(key);
                continue;
            }
            line.OriginalKey = GoneCost;
            line.Save();
        }
    }
    return isOpen = true;
}

bool TMInvoiceEdit::MayBegin(const QString& job) const {
    clsTMInvoice row;
    // Looks at stored invoices, where a new one isn't yet. Ask this for new invoices only: a
    // stored one that is unprocessed would find itself and be refused.
    for (const clsTMInvoice& other : Each(row, "PrimaryKey", Invoice.Customer())) {
        if (other.Job() != FormatKey(job, 6) || other.Processed() == u"1") continue;
        AppMsgBox(
            QStringLiteral("A TM invoice for customer %1 and job %2 has been entered but not processed. You "
                           "must process that invoice in TM before entering a new one.")
                .arg(Invoice.Customer().trimmed(), job.trimmed()),
            ExclamationIcon, TMTitle);
        return false;
    }
    return true;
}

bool TMInvoiceEdit::TakeJob(const QString& job) {
    const ReadLock together(CompanyDatabase());
    // Refused before anything is changed, so the invoice keeps its former job and lines.
    if (!MayBegin(job)) return false;
    if (Invoice.TaxAccount() == ControlInfo().SalesTaxAccount()) // none was typed
        Invoice.TaxAccount = SalesTaxAccountOf(Invoice.Customer(), job);
    // The job must be set first, because both DefaultMarkups and AddCosts go by Invoice.Job.
    Invoice.Job = job;
    DefaultMarkups();
    // Lines from the former job's costs go; those without a key, such as typed ones, stay.
    RemoveLines([](const clsTMDetail& line) { return !line.OriginalKey().isEmpty(); });
    // Switched on before AddCosts, which asks Invoice.Bills about the class of a cost.
    for (int i = 0; i < Invoice.Billed.Count(); ++i) Invoice.Billed[i] = "1";
    AddCosts();
    return true;
}

// Proposes the markups of the last invoice for this customer and job, else the job's own.
void TMInvoiceEdit::DefaultMarkups() {
    Rates = {};
    clsTMInvoice row;
    QString last;
    // Runs through all of the customer's invoices, and the last match read is the one that counts.
    for (const clsTMInvoice& other : Each(row, "PrimaryKey", Invoice.Customer()))
        if (other.Job() == Invoice.Job()) last = other.Invoice();
    if (clsTMMarkup markup; !last.isEmpty() && markup.Read("=", Invoice.Customer(), last)) {
        const Markups former = markup.Rows();
        // Descriptions and percentages are proposed, but no amounts: those come from this
        // invoice's own lines in CalculateMarkups.
        for (size_t i = 0; i < Rates.size(); ++i) {
            Rates[i].Description = former[i].Description;
            Rates[i].Percentage = former[i].Percentage;
        }
    } else if (clsJCJob job; last.isEmpty() && job.Read("=", Invoice.Job())) {
        for (int i = 0; i < Markups::Overhead; ++i) Rates[size_t(i)].Percentage = job.Markup[i]();
    }
}

bool TMInvoiceEdit::IsWithin(const QDate& date) const {
    // Both ends count, and a cost without a date fits any period, so it isn't left out unnoticed.
    return !date.isValid() || (date >= Invoice.BeginDate() && date <= Invoice.EndDate());
}

bool TMInvoiceEdit::IsElsewhere(const QString& cost, bool processed) const {
    // Asks the company's stored lines, not the session. Lines of this invoice are left out by its
    // number once it is on file.
    return CompanyDatabase()
        .QueryValue(
            R"(SELECT EXISTS (SELECT 1 FROM "TM Detail" l JOIN "TM Invoice" i USING (Customer, Invoice) )"
            R"(WHERE l."Original Key" = ? AND i."Is Processed" = ? AND i.Invoice <> ?))",
            {cost, processed ? "1" : "0", isNew ? QString() : Invoice.Invoice()}) // may be taken by now
        .ToBool();
}

// Billed already, or about to be: by another invoice.
bool TMInvoiceEdit::IsTaken(const clsJCDetail& cost) const {
    const QString key = JoinDetailKey(cost);
    // A mark counts against the cost unless this invoice set it. Unprocessed invoices haven't
    // marked their costs yet, so their lines are looked up as well.
    return (cost.Billed() && !billed.contains(key)) || IsElsewhere(key, false);
}

bool TMInvoiceEdit::HasLostCost(const clsTMDetail& line) const {
    clsJCDetail cost;
    // A line without a key has no cost to lose.
    return !line.OriginalKey().isEmpty() && (!ReadByDetailKey(cost, line.OriginalKey()) || IsTaken(cost));
}

bool TMInvoiceEdit::DropLostCosts() {
    const ReadLock together(CompanyDatabase());
    QStringList lost;
    clsTMDetail row(Session.Data());
    for (const clsTMDetail& line : Each(row))
        if (HasLostCost(line)) lost << QStringLiteral("%1: %2").arg(NameOf(line), line.Amount().ToText());
    // Nothing lost counts as success. The lines are gathered first so that a single question
    // covers them all, and answering No leaves them untouched.
    if (lost.isEmpty()) return true;
    if (isNew && !MayBegin(Invoice.Job())) return false; // a colleague bills the same
    if (!AskCarefully(
            FirstLines(QStringLiteral("Take these lines off the invoice?  Their costs are gone, or billed "
                                      "elsewhere.  If another invoice has a line for a change of such a "
                                      "cost, answer No, and type the amount as a new line first."),
                       lost),
            TMTitle))
        return false;
    RemoveLines([this](const clsTMDetail& line) { return HasLostCost(line); });
    return true;
}

// Every cost that can be billed and is not on the invoice yet; the user may have given its line another
// class.
void TMInvoiceEdit::AddCosts(const QString& classes) {
    QSet<QString> present;
    clsTMDetail row(Session.Data());
    // Lines without a key add an empty entry, which matches no cost, since a joined key has four
    // slashes.
    for (const clsTMDetail& line : Each(row)) present.insert(line.OriginalKey());
    clsJCDetail detail;
    for (const clsJCDetail& cost : Each(detail, "PrimaryKey", Invoice.Job())) {
        const QString key = JoinDetailKey(cost);
        if (!classes.contains(cost.Class()) || !Invoice.Bills(cost.Class()) ||
            !IsWithin(cost.InvoiceDate()) || present.contains(key) || IsTaken(cost))
            continue;
        clsTMDetail line(Session.Data());
        line.AddNew();
        line.Customer = Invoice.Customer;
        line.Invoice = Invoice.Invoice;
        line.Source = "JC";
        line.Vendor = cost.Vendor;
        line.LineInvoice = cost.Invoice;
        line.Description = cost.Name;
        line.Amount = cost.Amount;
        line.Category = cost.Category;
        line.ItemNo = Invoice.Job;
        line.Class = cost.Class;
        line.Quantity = cost.Class() == u"L" ? cost.Hours() : 1;
        // Eight hours that cost 240 give a unit cost of 30. With no hours the unit cost is left
        // alone, as there is nothing to divide by.
        if (line.Quantity() != 0) line.UnitCost = cost.Amount().Times(1 / line.Quantity());
        line.Pricing = "U";
        line.OriginalKey = key;
        // Kept as the amount last seen; CostChange compares the cost with it later.
        line.OriginalAmount = cost.Amount.Text();
        line.Save();
    }
}

QList<TMInvoiceEdit::ChangedCost> TMInvoiceEdit::ChangedCosts() {
    const ReadLock together(CompanyDatabase());
    QList<ChangedCost> changed;
    clsTMDetail row(Session.Data());
    clsJCDetail cost;
    for (const clsTMDetail& line : Each(row)) {
        // Lines without a key, and those whose cost is gone, are passed over here; HasLostCost
        // deals with the latter.
        if (!ReadByDetailKey(cost, line.OriginalKey())) continue;
        // A line has its own price when its amount differs from the one last seen: with 100 seen
        // and 120 billed, a cost that is now 110 is reported, but the 120 is marked as the user's.
        if (const QString text = CostChange(line, cost); !text.isEmpty())
            changed.append({line.BookMark(), text, cost.Amount(),
                            cost.Class() == u"L" ? std::optional(cost.Hours()) : std::nullopt,
                            line.Amount.Text() != line.OriginalAmount()});
    }
    return changed;
}

void TMInvoiceEdit::SettleCosts(const QList<ChangedCost>& seen, bool take) {
    clsTMDetail line(Session.Data());
    for (const ChangedCost& cost : seen) {
        line.GoTo(cost.Line);
        // Noted even if the user declines, so the same change isn't reported twice. It is the
        // amount that was shown, not a new reading, so a cost that changes again meanwhile comes
        // up again.
        line.OriginalAmount = cost.Amount.ToText();
        // With 110 to take, a line that billed the former 100 goes to 110, and one priced at 120
        // keeps it. The unit cost follows in Save.
        if (take && !cost.HasOwnPrice) {
            line.Amount = cost.Amount;
            if (cost.Hours) line.Quantity = *cost.Hours;
        }
        line.Save();
    }
}

void TMInvoiceEdit::RemoveLines(const std::function<bool(const clsTMDetail&)>& which) {
    clsTMDetail row(Session.Data());
    for (clsTMDetail& line : Each(row))
        if (which(line)) line.Delete();
}

void TMInvoiceEdit::TakeClass(int index, bool isBilled) {
    const ReadLock together(CompanyDatabase());
    // The flag comes first because AddCosts skips classes that the invoice doesn't bill.
    Invoice.Billed[index] = isBilled ? "1" : "0";
    const QString letter = CostClassLetters.mid(index, 1);
    if (isBilled)
        AddCosts(letter);
    else
        RemoveLines([&](const clsTMDetail& line) { return line.Class() == letter; });
}

void TMInvoiceEdit::TakeDates() {
    const ReadLock together(CompanyDatabase());
    clsJCDetail cost;
    RemoveLines([&](const clsTMDetail& line) {
        // Only a cost that can still be read is judged by its date. Typed lines stay, and lost
        // costs are left for DropLostCosts to ask about.
        return !line.OriginalKey().isEmpty() && ReadByDetailKey(cost, line.OriginalKey()) &&
               !IsWithin(cost.InvoiceDate());
    });
    AddCosts();
}

void TMInvoiceEdit::CalculateMarkups() {
    // The bases are added up anew each time; without clearing them, a second call would count the
    // lines twice.
    for (Markup& row : Rates) row.Basis = Money();
    clsTMDetail row(Session.Data());
    for (const clsTMDetail& line : Each(row)) {
        // A line without a class counts in the first row. One with an unknown letter is in no
        // basis, though it stays on the invoice.
        const auto index = line.Class().isEmpty() ? 0 : CostClassLetters.indexOf(line.Class());
        if (index >= 0) Rates[size_t(index)].Basis += line.Amount();
    }
    Rates.Calculate();
}

bool TMInvoiceEdit::HasLines() {
    return clsTMDetail(Session.Data()).MoveFirst();
}

void TMInvoiceEdit::RefuseIfChanged() const {
    // A new invoice has no stored rows to compare.
    if (isNew) return;
    clsTMInvoice stored;
    if (!stored.Read("=", Invoice.Customer(), Invoice.Invoice()) || Stored(stored) != opened)
        Abandon(QStringLiteral(
                    "Invoice %1 has changed since you opened it.  Press Cancel, and make your changes again.")
                    .arg(Invoice.Invoice().trimmed()));
    // The snapshot covers the tables of TM only, so posting in receivables has to be looked up
    // separately.
    if (state != Unprocessed && StateInReceivables(stored) == Posted)
        Abandon(QStringLiteral("Invoice %1 can no longer be changed: Accounts Receivable has posted it.")
                    .arg(Invoice.Invoice().trimmed()));
}

// What processing has done to the costs and the job.
void TMInvoiceEdit::TakeBackBilling() {
    clsJCDetail cost;
    // The set dates from Open, so costs whose lines were taken off since then are released too. A
    // cost that no longer exists is skipped.
    for (const QString& key : std::as_const(billed)) {
        if (!ReadByDetailKey(cost, key)) continue;
        cost.Billed = false;
        cost.Save();
    }
    clsTMMarkup markup(Session.Data());
    if (!markup.Read("=", Invoice.Customer(), Invoice.Invoice())) return;
    if (clsJCJob job; job.Read("=", Invoice.Job())) {
        // If 500 was billed before, the job's total falls by 500. Clearing PreviousBilled
        // afterwards keeps the same sum from being taken off twice.
        job.BilledFromTM.Add(-markup.PreviousBilled());
        job.Save();
    }
    markup.PreviousBilled = Money();
    markup.Save();
}

bool TMInvoiceEdit::Save() {
    CalculateMarkups();
    QString number;
    const bool saved = RunInTransaction(CompanyDatabase(), TMTitle, [&] {
        const EditLevel attempt(Session); // undone in any case: another attempt begins with what was entered
        // Checked inside the transaction, before the first write to the company.
        RefuseIfChanged();
        // A second record takes the changes, so Invoice keeps the number it was opened with, for
        // another attempt and for the message about a new number.
        clsTMInvoice invoice(Session.Data());
        invoice.Read("=", Invoice.Customer(), Invoice.Invoice());
        invoice.Assign(Invoice);
        invoice.Save();
        clsTMDetail row(Session.Data());
        for (clsTMDetail& line : Each(row)) {
            if (HasLostCost(line)) {
                if (isNew && !MayBegin(Invoice.Job())) throw Abandoned{}; // a colleague has billed the same
                Abandon(WhyToDelete(line));
            }
            // The amount leads: 100 for a quantity of 4 gives 25 each, whatever unit cost was
            // there before.
            if (line.Quantity() != 0) line.UnitCost = line.Amount().Times(1 / line.Quantity());
            // Fixes what the item costs today, so that CostOf needs no catalog later: two lifts
            // billed at 380 keep 290.
            if (const std::optional<Money> cost = CatalogCost(line)) line.OriginalAmount = cost->ToText();
            line.Save();
        }
        clsARInvoice waiting;
        // Costs must be released before the invoice is marked as unprocessed, and its copy waiting
        // in receivables goes as well, or processing it again would meet the old bill.
        if (state != Unprocessed) TakeBackBilling();
        if (waiting.Read("=", invoice.Customer(), invoice.ReceivablesNumber(), clsARInvoice::PendingCopy))
            waiting.Delete();
        clsTMMarkup markup(Session.Data());
        if (!markup.Read("=", invoice.Customer(), invoice.Invoice())) markup.AddNew();
        markup.Customer = invoice.Customer;
        markup.Invoice = invoice.Invoice;
        markup.SetRows(Rates);
        markup.Save();
        invoice.Processed = "0";
        invoice.CreatedBy = ::Session().User;
        invoice.CreatedOn = QDateTime::currentDateTime();
        if (isNew) {
            // The number from Open was not reserved, so it is drawn again here. Lines and markups
            // are saved above under the old number and must exist before it changes.
            const int next = clsTMInvoice::NextInvoiceNo();
            if (next == 0) throw Abandoned();
            invoice.Invoice = QString::number(next); // its lines and markups follow
        }
        invoice.SaveMoved();
        number = invoice.Invoice().trimmed();
        // Up to here the invoice, its lines and markups have changed in the session only; this
        // writes them to the company.
        Session.Save(TMTitle);
        ControlInfo().Update([&](clsControlInfo& defaults) {
            // The larger number wins: saving invoice 7 again when the last was 12 leaves 12.
            defaults.TMLastInvoice = std::max(defaults.TMLastInvoice(), number.toInt());
            accounts.KeepChanged(BillAccounts(defaults, invoice), true);
        });
    });
    // The session and the fields are still as entered, so the user can correct them and save
    // again.
    if (!saved) return false;
    if (number != Invoice.Invoice().trimmed())
        AppMsgBox(QStringLiteral("The invoice was saved as number %2, since number %1 was taken.")
                      .arg(Invoice.Invoice().trimmed(), number),
                  InformationIcon, TMTitle);
    Close();
    return true;
}

bool TMInvoiceEdit::Delete() {
    const bool deleted = RunInTransaction(CompanyDatabase(), TMTitle, [&] {
        // A processed invoice has marked costs and added to the job's total. Deleting it at once
        // would leave both behind, so the billing has to be taken back first.
        if (Invoice.Processed() == u"1")
            Abandon(QStringLiteral("This invoice is processed and cannot be deleted.\n\n") +
                    (state == Deleted
                         ? QStringLiteral("Press 'Reset Cost Flags' first.")
                         : QStringLiteral(
                               "Delete invoice %1 in Accounts Receivable.  Then open this one again and "
                               "press 'Reset Cost Flags'.  After that you can delete it.")
                               .arg(Invoice.ReceivablesNumber())));
        RefuseIfChanged();
        clsTMInvoice().Delete(Invoice.Customer(), Invoice.Invoice()); // with its lines and markups
    });
    if (deleted) Close();
    return deleted;
}

bool TMInvoiceEdit::ResetCostFlags() {
    // Save also closes the invoice. It is unprocessed from then on, and must be opened again
    // before it can be deleted.
    if (!Save()) return false; // takes the billing back, as for any invoice that is billed anew
    AppMsgBox(QStringLiteral("Cost Details have been successfully reset in Job Cost."), InformationIcon,
              TMTitle);
    return true;
}
