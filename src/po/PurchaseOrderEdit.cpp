#include "po/PurchaseOrderEdit.h"

#include "ap/clsAPInvoice.h"
#include "jc/clsJCCategory.h"
#include "po/POMessages.h"
#include "po/PONumbers.h"
#include "po/clsPOCatalog.h"
#include "po/clsPONumberLog.h"
#include "po/clsPORemaining.h"
#include "po/clsPORemarks.h"
#include "shared/Session.h"
#include "shared/report/clsReport.h"
#include "shared/values/Spread.h"

namespace {

[[noreturn]] void Refuse(const QString& text, int icon = ExclamationIcon) {
    Abandon(text, POTitle, icon);
}

// All that others may change in an order. Printing its form again changes nothing that matters here.
QList<Values> Stored(const QString& number) {
    QList<Values> found;
    const auto add = [&](const Record& record, const char* key) {
        QStringList columns;
        for (const FieldBase* field : record.Fields())
            if (qstrcmp(field->Name(), "Is Printed") != 0)
                columns << u'"' + QString::fromLatin1(field->Name()) + u'"';
        const Rows rows = CompanyDatabase().Query(
            QStringLiteral("SELECT %1 FROM \"%2\" WHERE \"%3\" = ? ORDER BY rowid")
                .arg(columns.join(u','), QString::fromLatin1(record.Table()), QString::fromLatin1(key)),
            {number});
        found.append(QList<Values>(rows.begin(), rows.end()));
    };
    add(clsPOPending(), "Number");
    if (found.isEmpty()) return found; // the revisions of a deleted order may still be there
    add(clsPOPendingLine(), "Number");
    add(clsPORevisions(), "PO Number");
    return found;
}

void RefuseIfChanged(const QString& number, const QList<Values>& opened) {
    const QList<Values> stored = Stored(number);
    if (stored == opened) return;
    Refuse((stored.isEmpty()
                ? QStringLiteral("Someone else has removed purchase order %1 meanwhile.")
                : QStringLiteral("Someone else has changed purchase order %1 meanwhile.  Cancel, "
                                 "and enter your changes again."))
               .arg(number.trimmed()));
}

bool IsPartlyInvoiced(const clsPOPendingLine& line) {
    return FNR(line.QuantityInvoiced(), 4) != 0 && FNR(line.OpenQuantity(), 4) != 0;
}

} // namespace

PurchaseOrderEdit::PurchaseOrderEdit() : Order(Session.Data()), Line(Session.Data()) {}

void PurchaseOrderEdit::Close() {
    Session.Clear();
    Order.AddNew();
    Line.AddNew();
    Totals.AddNew();
    opened.clear();
    addedRemarks.clear();
    isOpen = isNew = false;
}

bool PurchaseOrderEdit::Load(const QString& number) {
    Close();
    const QString ofOrder = QStringLiteral("Number = ?");
    return RunInTransaction(CompanyDatabase(), POTitle, [&] {
        Session.Load({RowsOf<clsPOPending>(ofOrder, {number}), RowsOf<clsPOPendingLine>(ofOrder, {number})},
                     POTitle);
        opened = Stored(number);
        lastBilledLine = clsAPInvoice().LastOrderLine(number);
    });
}

bool PurchaseOrderEdit::Open(const QString& typed) {
    const QString number = FormatKey(typed, 10);
    if (number.isEmpty()) return false;
    if (isOpen && Order.Number() == number) return true;
    if (!clsPOPending().Read("=", number)) {
        const PONumbering numbering = PONumberingNow();
        return numbering != PONumbering::Job &&
               Begin(numbering == PONumbering::System ? NextPONumber() : number);
    }
    if (!Load(number) || !Order.Read("=", number)) return false;
    if (!Totals.Read("=", number, Order.Revision())) Totals.AddNew();
    return isOpen = true;
}

bool PurchaseOrderEdit::OpenForJob(const QString& job) {
    if (!Begin(NextPONumber(job))) return false;
    Order.Job = job;
    return true;
}

bool PurchaseOrderEdit::Begin(const QString& number) {
    if (number.isEmpty() || !Load(number)) return false;
    Order.Number = number;
    Order.POType = POTypes::Standard;
    Order.Begin();
    Order.AllowanceEstimate = "C";
    isOpen = isNew = Order.Save(); // its lines need it
    return isOpen;
}

// Invoices name lines by their numbers, also those of lines and orders that are gone.
int PurchaseOrderEdit::NextLineNumber() {
    clsPOPendingLine last(Session.Data());
    const bool any = last.Read("<=", Order.Number()) && last.Number() == Order.Number();
    return std::max(any ? last.LineNo() : 0, lastBilledLine) + 1;
}

void PurchaseOrderEdit::UpdateTotals() {
    Money gross;
    clsPOPendingLine line(Session.Data());
    for (const clsPOPendingLine& item : Each(line)) gross += item.ExtendedCost();
    Totals.SetGross(gross);
}

void PurchaseOrderEdit::UpdateRate(Field<double>& rate, Money amount) {
    const Money base = &rate == &Totals.DiscountRate ? Totals.NetAmount() : Totals.GrossAmount();
    rate = base.IsZero() ? 0 : amount.ToDouble() * 100 / base.ToDouble();
    UpdateTotals();
}

std::optional<PurchaseOrderEdit::CatalogItem>
PurchaseOrderEdit::FromCatalog(const QString& division, const QString& code, double quantity) const {
    clsPOMasterCatalog item;
    if (!item.Read("=", division, code)) return {};
    clsPOVendorPrices price;
    const Money cost = price.Read("=", division, Order.Vendor(), Order.Region(), code)
                           ? price.OrderingUnitCost()
                           : item.UnitPrice();
    // A subcontract is ordered in percent of its price.
    if (Order.Class() == u"S")
        return CatalogItem{item.Name(), QStringLiteral("PCT"), 100, cost.Times(0.01), cost};
    const QString unit = item.PricingUnit().trimmed().isEmpty() ? QStringLiteral("EACH") : item.PricingUnit();
    return CatalogItem{item.Name(), unit, quantity, cost, cost.Times(quantity)};
}

bool PurchaseOrderEdit::HasRemark(int type, const QString& code) const {
    return addedRemarks.contains({type, FormatKey(code, 6)}) || clsPORemarks().Read("=", type, code);
}

void PurchaseOrderEdit::AddRemark(int type, const QString& code, const QString& text) {
    addedRemarks.insert({type, FormatKey(code, 6)}, text);
}

PurchaseOrderEdit::Part PurchaseOrderEdit::Missing() {
    const auto refuse = [](Part part, const char* text, int icon = ExclamationIcon) {
        Say(QString::fromLatin1(text), icon);
        return part;
    };
    if (Order.POType().isEmpty()) Order.POType = POTypes::Standard;
    if (Order.FormName().trimmed().isEmpty()) Order.FormName = "Pozf525.rpt";
    if (Order.QuotationForm().trimmed().isEmpty()) Order.QuotationForm = "Pozqfstd.rpt";
    if (Order.Vendor().isEmpty()) return refuse(Vendor, "You must enter a vendor code.");
    if (Order.Job().isEmpty()) return refuse(Job, "The job code entered is invalid.");
    if (!Order.GLAccount()) return refuse(Account, "The GL account entered is invalid.");
    if (Order.Class().trimmed().isEmpty()) return refuse(Class, "The Job Cost Class entered is invalid.");
    const QStringList forms = ReportTemplates(QStringLiteral("Poz*.rpt"))
                              << QStringLiteral("Pozf525.rpt") << QStringLiteral("Pozqfstd.rpt");
    for (const auto& [part, name] :
         {std::pair(FormName, Order.FormName()), {QuotationForm, Order.QuotationForm()}})
        if (!forms.contains(name, Qt::CaseInsensitive))
            return refuse(part, "The Form Name entered is not on file.", InformationIcon);
    clsPOPendingLine line(Session.Data());
    if (line.RecordCount() == 0) return refuse(Details, "A Pending PO must have line details.");
    for (clsPOPendingLine& item : Each(line)) {
        if (item.Division().isEmpty() || item.ItemCode().isEmpty())
            return refuse(Details, "Cannot save line detail without Division or Item Code.", InformationIcon);
        if (!item.Category().isEmpty() || Order.Category().isEmpty()) continue;
        item.Category = Order.Category(); // chosen after the line was entered
        item.Save();
    }
    // Categories were checked when they were typed, for the job that the order had then.
    if (clsPOPending before; before.Read("=", Order.Number()) && before.Job() == Order.Job()) return Nothing;
    const auto isUnknown = [this](const QString& category) {
        if (category.isEmpty() || clsJCCategory().Read("=", Order.Job(), category)) return false;
        Say(QStringLiteral("Job %1 has no category %2.").arg(Order.Job().trimmed(), category.trimmed()));
        return true;
    };
    if (isUnknown(Order.Category())) return Category;
    for (const clsPOPendingLine& item : Each(line))
        if (isUnknown(item.Category())) return Details;
    return Nothing;
}

bool PurchaseOrderEdit::Save() {
    if (!isOpen || !Order.Save(Order.BookMark())) return false;
    const Money gross = Totals.GrossAmount();
    Money lines;
    clsPOPendingLine line(Session.Data());
    for (const clsPOPendingLine& item : Each(line)) lines += item.ExtendedCost();
    if (lines != gross || gross.IsZero()) UpdateTotals();
    Totals.NetAmount = Totals.GrossAmount() + Totals.TaxAmount() + Totals.FreightAmount();

    bool overBudget = false;
    const bool saved = RunInTransaction(CompanyDatabase(), POTitle, [&] {
        const EditLevel attempt(Session); // undone in any case: another attempt begins with what was entered
        overBudget = false;
        clsPOPending order(Session.Data());
        order.GoTo(Order.BookMark());
        if (isNew && PONumberingNow() != PONumbering::Typed) {
            order.Number = TakePONumber(order.Job());
            if (order.Number() != Order.Number())
                Say(QStringLiteral(
                        "Number %1 was taken meanwhile.  The purchase order was saved as number %2.")
                        .arg(Order.Number().trimmed(), order.Number().trimmed()));
            order.Save(order.BookMark());
        } else {
            RefuseIfChanged(order.Number(), opened);
        }
        ReleaseLines(order);
        UpdateLines(order);
        if (IsOverBudget(order)) {
            overBudget = true;
            Refuse(QStringLiteral(
                "This PO includes categories that are over budget.\nPO cannot not be save at this "
                "time. Process will abort."));
        }
        const int previous = isNew ? -1 : order.Revision();
        WriteOrder(order);
        Session.Save(POTitle);
        WriteRevision(order, previous);
        clsPOPending stored;
        stored.Read("=", order.Number());
        WriteNumberLog(stored);
        WriteRemarks(order);
    });
    if (saved || overBudget) Close();
    return saved;
}

// Lines that were deleted or moved to another job or category no longer bind the budget of the old one, nor
// do those of a complete order.
void PurchaseOrderEdit::ReleaseLines(const clsPOPending& order) {
    clsPOPending before;
    if (isNew || !before.Read("=", order.Number())) return;
    clsPOPendingLine stored, line(Session.Data());
    for (clsPOPendingLine& old : Each(stored, "PrimaryKey", order.Number())) {
        const bool remains = line.GoTo(old.BookMark());
        const bool stays = remains && line.Category() == old.Category() && order.Job() == before.Job();
        if (stays && !order.IsComplete()) continue;
        ReleaseCommitment(before.Job(), old, stays ? Release::Rest : Release::WithVariance);
        if (!remains) continue;
        line.OriginalNet = old.OriginalNet();
        line.Save();
    }
}

// Spreads tax and freight so that the lines add up to the order.
void PurchaseOrderEdit::UpdateLines(const clsPOPending& order) {
    Spread tax(Totals.TaxAmount(), Totals.GrossAmount()),
        freight(Totals.FreightAmount(), Totals.GrossAmount());
    clsPOPendingLine row(Session.Data());
    for (clsPOPendingLine& line : Each(row)) {
        line.TakeShares(tax, freight);
        line.Class = order.Class();
        line.POType = order.POType();
        line.Save();
    }
}

// Only what the order adds counts: one that adds nothing to a category can be changed after others have used
// up its budget.
bool PurchaseOrderEdit::IsOverBudget(const clsPOPending& order) {
    if (order.POType() == POTypes::Variance || order.OverrunBudget() || order.IsComplete()) return false;
    QMap<QString, Money> added;
    clsPOPendingLine row(Session.Data());
    for (const clsPOPendingLine& line : Each(row)) added[line.Category()] += line.AdjustedNet();
    clsJCCategory category;
    for (const auto& [number, amount] : added.asKeyValueRange())
        if (amount > Money() && category.Read("=", order.Job(), number) &&
            category.Budget() - category.Actual() < amount)
            return true;
    return false;
}

void PurchaseOrderEdit::WriteOrder(clsPOPending& order) {
    const QDate today = QDate::currentDate();
    // One that was invoiced before the issue of its last revision still waits for that.
    if (order.IsProcessed() == u"1") order.Revision = short(order.Revision() + 1);
    order.VarianceReason = "";
    order.VarianceResolution = "";
    if (order.Status() == POStatuses::Pending) {
        order.OriginalNet = Totals.NetAmount();
        order.DateEntered = today;
        order.WhoEntered = ::Session().User;
    } else {
        order.Status = order.IsComplete() ? POStatuses::Complete : POStatuses::RevisedPending;
    }
    order.IsProcessed = order.Status() == POStatuses::Complete ? "1" : "0";
    order.LastUpdated = today;
    order.UserName = ::Session().User;
    order.Save(order.BookMark());
}

void PurchaseOrderEdit::WriteRevision(const clsPOPending& order, int previous) {
    clsPORevisions row;
    const bool known = previous >= 0 && row.Read("=", order.Number(), previous);
    if (!known || previous != order.Revision()) {
        const Money net = known ? row.NetAmount() : Money();
        row.AddNew(); // in place of what a deleted order of that number has left
        row.PoNumber = order.Number();
        row.PreviousNet = net;
    }
    order.PassTo(row);
    row.Postatus = order.Status();
    row.GrossAmount = Totals.GrossAmount();
    row.TaxRate = Totals.TaxRate();
    row.TaxAmount = Totals.TaxAmount();
    row.FreightRate = Totals.FreightRate();
    row.FreightAmount = Totals.FreightAmount();
    row.DiscountRate = Totals.DiscountRate();
    row.DiscountAmount = Totals.DiscountAmount();
    row.NetAmount = Totals.NetAmount();
    Money variance, invoiced;
    clsPOPendingLine line;
    for (const clsPOPendingLine& item : Each(line, "PrimaryKey", order.Number())) {
        variance += item.VarianceAmount();
        invoiced += item.NetInvoiced();
    }
    row.VarianceAmount = variance;
    row.NetInvoiced = invoiced;
    row.LastUpdated = order.LastUpdated();
    row.UserName = order.UserName();
    row.Save();
}

void PurchaseOrderEdit::WriteRemarks(const clsPOPending& order) {
    QMap<std::pair<int, QString>, QString> remarks = addedRemarks;
    for (const auto& [code, text] : {std::pair(&order.Remark1, &order.RemarkName1),
                                     {&order.Remark2, &order.RemarkName2},
                                     {&order.Remark3, &order.RemarkName3},
                                     {&order.Remark4, &order.RemarkName4}})
        if (const QString key = FormatKey((*code)(), 6); !key.isEmpty())
            remarks.insert({clsPORemarks::PermanentRemark, key}, (*text)());
    clsPORemarks row;
    for (const auto& [key, text] : remarks.asKeyValueRange()) {
        if (row.Read("=", key.first, key.second)) continue;
        row.AddNew();
        row.RemType = short(key.first);
        row.Code = key.second;
        row.Name = text;
        row.Save();
    }
}

bool PurchaseOrderEdit::Delete() {
    const bool deleted =
        isOpen &&
        (isNew || RunInTransaction(CompanyDatabase(), POTitle, [&] {
             clsPOPending order;
             order.Read("=", Order.Number());
             RefuseIfChanged(Order.Number(), opened);
             if (order.Status() == POStatuses::Invoiced)
                 Refuse(QStringLiteral(
                            "This PO has been already invoiced and cannot be removed until completed."),
                        InformationIcon);
             if (order.Status() == POStatuses::RevisedPending || order.Status() == POStatuses::Issued) {
                 if (std::any_of(order.Lines().begin(), order.Lines().end(), IsPartlyInvoiced))
                     Refuse(QStringLiteral(
                         "Current PO has Open Quantities and cannot be removed.\nCancel Open Quantities "
                         "and retry the deletion later."));
                 if (clsAPInvoice().DrawsOnOrder(order.Number()))
                     Refuse(QStringLiteral(
                                "PO cannot be removed because of existence of AP transaction or invoice "
                                "against it."),
                            InformationIcon);
             }
             for (clsPOPendingLine& line : order.Lines())
                 ReleaseCommitment(order.Job(), line, Release::WithVariance);
             clsPONumberLog().Delete(order.Number());
             order.Delete(); // with its lines
         }));
    Close();
    return deleted;
}
