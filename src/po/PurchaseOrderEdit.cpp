#include "po/PurchaseOrderEdit.h"

#include "ap/APOrderInvoice.h"
#include "ap/clsAPInvoice.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCJob.h"
#include "po/POMessages.h"
#include "po/PONumbers.h"
#include "po/clsPOCatalog.h"
#include "po/clsPONumberLog.h"
#include "po/clsPORemaining.h"
#include "po/clsPORemarks.h"
#include "shared/Session.h"
#include "shared/report/clsReport.h"

namespace {

[[noreturn]] void Abandon(const QString& text, int icon = ExclamationIcon) {
    ::Abandon(text, POTitle, icon);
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
            QStringLiteral(R"(SELECT %1 FROM "%2" WHERE "%3" = ? ORDER BY rowid)")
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

void RefuseIfChanged(const QString& number, const QList<Values>& opened, const char* advice) {
    const QList<Values> stored = Stored(number);
    if (stored == opened) return;
    const QString text =
        opened.isEmpty()
            ? QStringLiteral(
                  "Purchase order %1 is already on file.\nEnter another number to save yours, or cancel.")
        : stored.isEmpty()
            ? QStringLiteral("Purchase order %1 has been removed since you opened it.")
            : QStringLiteral("Purchase order %1 has changed since you opened it.\n") + QLatin1String(advice);
    Abandon(text.arg(number.trimmed()));
}

bool IsPartlyInvoiced(const clsPOPendingLine& line) {
    return line.IsBilled() && (line.IsOpen() || FNR(line.OpenQuantity(), 4) != 0);
}

} // namespace

QString LacksCategories(const QString& job, const QStringList& categories) {
    QStringList missing;
    for (const QString& category : categories)
        if (!category.isEmpty() && !missing.contains(category.trimmed()) &&
            !clsJCCategory().Read("=", job, category))
            missing << category.trimmed();
    if (missing.isEmpty()) return {};
    return QStringLiteral("Job %1 has no %2 %3.")
        .arg(job.trimmed(), missing.size() == 1 ? QStringLiteral("category") : QStringLiteral("categories"),
             missing.join(QStringLiteral(", ")));
}

PurchaseOrderEdit::PurchaseOrderEdit() : Order(Session.Data()), Line(Session.Data()) {}

void PurchaseOrderEdit::Close() {
    Session.Clear();
    Order.AddNew();
    Line.AddNew();
    Totals.AddNew();
    opened.clear();
    billed.clear();
    Remarks.Clear();
    isOpen = isNew = hasOpenLines = isReopened = false;
}

bool PurchaseOrderEdit::Load(const QString& number) {
    Close();
    const QString ofOrder = QStringLiteral("Number = ?");
    return RunInTransaction(CompanyDatabase(), POTitle, [&] {
        Session.Load({RowsOf<clsPOPending>(ofOrder, {number}), RowsOf<clsPOPendingLine>(ofOrder, {number})},
                     POTitle);
        opened = Stored(number);
        lastBilledLine = clsAPInvoice().LastOrderLine(number);
        if (clsPOPending stored; stored.Read("=", number)) ReadBilled(stored);
    });
}

void PurchaseOrderEdit::ReadBilled(clsPOPending& stored) {
    billed.clear();
    const QMap<int, OrderBilling> waiting = WaitingBilling(stored.Number());
    for (const clsPOPendingLine& line : stored.Lines()) {
        const OrderBilling drawn = waiting.value(line.LineNo());
        const Money all = line.NetInvoiced() + drawn.Net;
        if (line.IsBilled() || drawn.Net || FNR(drawn.Quantity, 4) != 0)
            billed.insert(line.LineNo(),
                          {line.QuantityOrdered(), line.OrderingUnit(), line.ExtendedCost(), line.IsOneSum(),
                           line.GoesBySum(),
                           all ? all : line.NetInvoiced()}); // a deletion that waits may be taken back
    }
}

// What is billed of a line is no part of its new quantity when that stands for another sum or is counted anew.
void PurchaseOrderEdit::FollowSum(clsPOPendingLine& line) const {
    if (const auto before = billed.constFind(line.LineNo()); before != billed.cend()) {
        const double quantity = line.QuantityOrdered(), former = before->Quantity;
        const bool isOther = FNR(quantity - former, 4) != 0;
        const bool wasSum =
            before->IsOneSum || line.OrderingUnit() == u"PCT"; // who lowers several to 1 counts them
        const bool isNewSum =
            wasSum && line.IsOneSum() && (isOther || line.ExtendedCost() != before->ExtendedCost);
        const bool isNewQuantity =
            isOther &&
            (FNR(former, 4) == 0 || line.OrderingUnit().compare(before->Unit, Qt::CaseInsensitive) != 0);
        line.GoesBySum = before->GoesBySum || isNewSum || isNewQuantity;
    } else if (line.HasQuantity()) {
        line.GoesBySum = false;
    }
    line.FollowSum();
}

// After all invoices, also those that wait
bool PurchaseOrderEdit::IsMoreToCome(const QString& number) {
    const QMap<int, OrderBilling> waiting = WaitingBilling(number);
    clsPOPendingLine row(Session.Data());
    for (const clsPOPendingLine& line : Each(row))
        if (line.IsOpenAfter(line.Billed() + waiting.value(line.LineNo()))) return true;
    return false;
}

bool PurchaseOrderEdit::MayDelete(const clsPOPendingLine& line) const {
    const auto found = billed.constFind(line.LineNo());
    if (found == billed.cend()) return true;
    Say(QStringLiteral(
            "This line can't be deleted: %1 of \"%2\" is billed.\nLower its quantity to what is billed.")
            .arg(found->Billed.ToText(), line.Name()),
        ExclamationIcon);
    return false;
}

bool PurchaseOrderEdit::Open(const QString& typed) {
    const QString number = FormatKey(typed, 10);
    if (number.isEmpty()) return false;
    if (isOpen && Order.Number() == number) return true;
    return WhileOthersWait([&] {
        if (clsPOPending().Read("=", number)) return Read(number);
        const PONumbering numbering = PONumberingNow();
        return numbering != PONumbering::Job &&
               Begin(numbering == PONumbering::System ? NextPONumber() : number);
    });
}

bool PurchaseOrderEdit::OpenForJob(const QString& job) {
    if (!WhileOthersWait([&] { return Begin(NextPONumber(job)); })) return false;
    Order.Job = job;
    return true;
}

// A new order must not take the rows of one that another user saves under its number just now.
bool PurchaseOrderEdit::WhileOthersWait(const std::function<bool()>& open) {
    return RunInTransaction(CompanyDatabase(), POTitle, [&] {
        if (!open()) throw Abandoned{};
    });
}

bool PurchaseOrderEdit::Read(const QString& number) {
    if (!Load(number) || !Order.Read("=", number)) return false;
    if (!Totals.Read("=", number, Order.Revision())) Totals.AddNew();
    Totals.Vendor = Order.Vendor();
    for (const clsPOPendingLine& line : Each(Line)) hasOpenLines |= line.IsOpen();
    return isOpen = true;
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

bool PurchaseOrderEdit::IsNumberTaken() const {
    return isNew && PONumberingNow() == PONumbering::Typed && clsPOPending().Read("=", Order.Number());
}

bool PurchaseOrderEdit::Renumber(const QString& number) {
    Order.Number = number;
    return Order.SaveMoved(); // its lines go along
}

// Invoices name lines by their numbers, also those of lines and orders that are gone.
int PurchaseOrderEdit::NextLineNumber() {
    clsPOPendingLine last(Session.Data());
    const bool any = last.Read("<=", Order.Number()) && last.Number() == Order.Number();
    return std::max(any ? last.LineNo() : 0, lastBilledLine) + 1;
}

void PurchaseOrderEdit::UpdateTotals() {
    Money gross;
    bool isMoreToCome = false;
    clsPOPendingLine line(Session.Data());
    for (clsPOPendingLine& item : Each(line)) {
        gross += item.ExtendedCost();
        FollowSum(item);
        isMoreToCome |= item.IsOpen();
    }
    Totals.SetGross(gross);
    if (isMoreToCome && !hasOpenLines && Order.IsComplete()) { // else the user has ticked it
        Order.IsComplete = false;
        isReopened = true;
    } else if (!isMoreToCome && isReopened) { // a slip, undone
        Order.IsComplete = true;
        isReopened = false;
    }
    hasOpenLines = isMoreToCome;
}

void PurchaseOrderEdit::UpdateRate(Field<double>& rate, Money amount) {
    const Money base = &rate == &Totals.DiscountRate ? Totals.NetAmount() : Totals.GrossAmount();
    if (base) rate = amount.ToDouble() * 100 / base.ToDouble();
    if (&rate == &Totals.FreightRate) Totals.FreightIsAmount = true;
    if (IsFree()) Totals.FreightIsAmount = false; // no amount stays, so that freight gets a line of its own
    UpdateTotals();
}

QList<Money> PurchaseOrderEdit::Goods() {
    QList<Money> goods;
    clsPOPendingLine line(Session.Data());
    for (const clsPOPendingLine& item : Each(line)) goods << item.ExtendedCost();
    return goods;
}

bool PurchaseOrderEdit::IsFree() {
    return std::ranges::none_of(Goods(), &Money::operator bool);
}

bool PurchaseOrderEdit::FollowCategory(const QString& typed) {
    const QString former = FormatKey(typed, 6), category = Order.Category();
    if (former.isEmpty() || category.isEmpty()) return false;
    bool follow = false;
    clsPOPendingLine row(Session.Data());
    for (clsPOPendingLine& line : Each(row)) {
        if (line.Category() != former) continue;
        follow = follow || AppMsgBox(QStringLiteral("Change the lines in category %1 to category %2 too?")
                                         .arg(former.trimmed(), category.trimmed()),
                                     YesNo | QuestionIcon, POTitle) == AnswerYes;
        if (!follow) return false;
        line.Category = category;
        line.Save();
    }
    return follow;
}

void PurchaseOrderEdit::FollowJob(const QString& number) {
    if (Order.Status() != POStatuses::Pending) return;
    clsJCJob former, job;
    former.Read("=", number);
    job.Read("=", Order.Job());
    Order.TakeJob(job, &former);
    if (FNR(Totals.TaxRate() - former.SalesTaxRate(), 4) != 0) return;
    Totals.TaxRate = job.SalesTaxRate();
    UpdateTotals();
}

std::optional<PurchaseOrderEdit::CatalogItem>
PurchaseOrderEdit::FromCatalog(const QString& division, const QString& code, double quantity) const {
    clsPOMasterCatalog item;
    if (!item.Read("=", division, code)) return {};
    clsPOVendorPrices price;
    const bool isPriced = price.Read("=", division, Order.Vendor(), Order.Region(), code);
    const Money cost = isPriced ? price.OrderingUnitCost() : item.UnitPrice();
    // A subcontract is ordered in percent of its price.
    if (Order.Class() == u"S")
        return CatalogItem{item.Name(), QStringLiteral("PCT"), 100, cost.Times(0.01), cost};
    QString unit = isPriced ? price.OrderingUnit() : QString();
    if (unit.trimmed().isEmpty()) unit = item.PricingUnit();
    if (unit.trimmed().isEmpty()) unit = QStringLiteral("EACH");
    return CatalogItem{item.Name(), unit, quantity, cost, cost.Times(quantity)};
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
            return refuse(
                Details,
                "Cannot save line detail without Division or Item Code.  Please enter both.  New ones "
                "are added to the catalog.",
                InformationIcon);
        if (!item.Category().isEmpty() || Order.Category().isEmpty()) continue;
        item.Category = Order.Category(); // chosen after the line was entered
        item.Save();
    }
    if (Totals.FreightAmount() && IsFree()) {
        UpdateRate(Totals.FreightRate, {});
        return refuse(Details,
                      "Lines at $0.00 can't carry freight.  Please enter the freight as a line of its own.");
    }
    // Categories were checked when they were typed, for the job that the order had then.
    if (clsPOPending before; before.Read("=", Order.Number()) && before.Job() == Order.Job()) return Nothing;
    const auto isUnknown = [this](const QString& category) {
        const QString problem = LacksCategories(Order.Job(), {category});
        if (!problem.isEmpty()) Say(problem);
        return !problem.isEmpty();
    };
    if (isUnknown(Order.Category())) return Category;
    for (const clsPOPendingLine& item : Each(line))
        if (isUnknown(item.Category())) return Details;
    return Nothing;
}

bool PurchaseOrderEdit::ChargesNoJob() {
    clsPOPendingLine row(Session.Data());
    for (const clsPOPendingLine& line : Each(row))
        if (line.Category().isEmpty()) return clsJCCategory().RecordCount(Order.Job()) > 0;
    return false;
}

bool PurchaseOrderEdit::Save() {
    if (!isOpen || !Order.SaveMoved()) return false;
    const Money gross = Totals.GrossAmount();
    Money lines;
    for (const Money cost : Goods()) lines += cost;
    if (lines != gross || gross.IsZero()) UpdateTotals();
    Totals.NetAmount = Totals.GrossAmount() + Totals.TaxAmount() + Totals.FreightAmount();

    const bool saved = RunInTransaction(CompanyDatabase(), POTitle, [&] {
        const EditLevel attempt(Session); // undone in any case: another attempt begins with what was entered
        RefusedOverBudget = false;
        clsPOPending order(Session.Data());
        order.GoTo(Order.BookMark());
        if (isNew && PONumberingNow() != PONumbering::Typed) {
            order.Number = TakePONumber(order.Job());
            if (order.Number() != Order.Number())
                Say(QStringLiteral("The purchase order was saved as number %2, since number %1 was taken.")
                        .arg(Order.Number().trimmed(), order.Number().trimmed()));
            order.SaveMoved();
        } else {
            RefuseIfChanged(order.Number(), opened, "Press Cancel, and make your changes again.");
        }
        if (isNew) RenumberLines(order.Number());
        clsPOPending before;
        if (!isNew && before.Read("=", order.Number())) ReadBilled(before); // invoices may wait meanwhile
        MoveLines(order, before);
        UpdateLines(order);
        if (const QStringList exceeded = OverBudget(order, before); !exceeded.isEmpty()) {
            RefusedOverBudget = true;
            Abandon(QStringLiteral("This PO includes categories that are over budget: %1.\nSelect \"Overrun "
                                   "Budget\" to save it anyway.")
                        .arg(exceeded.join(QStringLiteral(", "))));
        }
        // More was ordered, or it was opened. One whose last invoice waits isn't complete yet.
        if (order.Ended() && !order.IsComplete() && (before.IsComplete() || IsMoreToCome(order.Number())))
            order.Ended = false;
        Release(before);
        const int previous = isNew ? -1 : order.Revision();
        WriteOrder(order);
        Session.Save(POTitle);
        WriteRevision(order, previous);
        clsPOPending stored;
        stored.Read("=", order.Number());
        WriteNumberLog(stored);
        Commit(stored);
        RemarkCodes remarks = Remarks;
        for (const auto& [code, text] : {std::pair(&order.Remark1, &order.RemarkName1),
                                         {&order.Remark2, &order.RemarkName2},
                                         {&order.Remark3, &order.RemarkName3},
                                         {&order.Remark4, &order.RemarkName4}})
            if (!FormatKey((*code)(), 6).isEmpty())
                remarks.Add(clsPORemarks::PermanentRemark, (*code)(), (*text)());
        remarks.Save();
    });
    if (saved) Close();
    return saved;
}

// A former order of the number that this one has got since it was begun may have been billed.
void PurchaseOrderEdit::RenumberLines(const QString& number) {
    const int billed = clsAPInvoice().LastOrderLine(number);
    clsPOPendingLine line(Session.Data());
    if (!line.MoveFirst() || line.LineNo() > billed || !line.MoveLast()) return;
    const int shift = std::max(billed, line.LineNo());
    for (clsPOPendingLine& item : Each(line)) {
        item.LineNo = item.LineNo() + shift;
        item.SaveMoved();
    }
}

// A line that moves to another job or category commits nothing there before its issue.
void PurchaseOrderEdit::MoveLines(const clsPOPending& order, clsPOPending& before) {
    clsPOPendingLine line(Session.Data());
    for (const clsPOPendingLine& old : before.Lines()) {
        const bool stays = line.GoTo(old.BookMark());
        if (!stays && !MayDelete(old)) throw Abandoned{};
        if (!stays || (line.Category() == old.Category() && order.Job() == before.Job())) continue;
        line.OriginalNet = old.NetInvoiced();
        line.Save();
    }
}

// Spreads tax and freight so that the lines add up to the order.
void PurchaseOrderEdit::UpdateLines(const clsPOPending& order) {
    OrderCharges charges(Totals.TaxAmount(), Totals.TaxRate(), Totals.FreightAmount(), Goods());
    clsPOPendingLine row(Session.Data());
    for (clsPOPendingLine& line : Each(row)) {
        FollowSum(line);
        line.TakeShare(charges);
        line.Class = order.Class();
        line.POType = order.POType();
        line.Save();
    }
}

// Only what the order adds counts: one that adds nothing to a category can be changed after others have used
// up its budget.
QStringList PurchaseOrderEdit::OverBudget(const clsPOPending& order, clsPOPending& before) {
    if (order.POType() == POTypes::Variance || order.OverrunBudget() || order.IsComplete() ||
        !clsJCCategory().HasBudgets(order.Job()))
        return {};
    QMap<QString, Money> added;
    clsPOPendingLine row(Session.Data());
    for (const clsPOPendingLine& line : Each(row)) added[line.Category()] += line.OpenNet();
    if (order.Job() == before.Job() && !before.IsComplete())
        for (const clsPOPendingLine& line : before.Lines()) added[line.Category()] -= line.Committed();
    QStringList exceeded;
    clsJCCategory category;
    for (const auto& [number, amount] : added.asKeyValueRange())
        if (amount > Money() && category.Read("=", order.Job(), number) &&
            category.Budget() - category.Actual() < amount)
            exceeded << QStringLiteral("%1 %2").arg(number.trimmed(), category.Name()).trimmed();
    return exceeded;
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
    const bool isEnded = order.Status() == POStatuses::Complete;
    order.IsProcessed = isEnded ? "1" : "0";
    if (isEnded) { // no issue follows that would take in its changes
        clsPOPendingLine row(Session.Data());
        for (clsPOPendingLine& line : Each(row)) {
            line.OriginalNet = line.NetAmount();
            line.AdjustedNet = Money();
            line.Save();
        }
    }
    order.LastUpdated = today;
    order.UserName = ::Session().User;
    order.SaveMoved();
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
    row.FreightIsAmount = Totals.FreightIsAmount();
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

bool PurchaseOrderEdit::Delete() {
    const bool deleted =
        isOpen &&
        (isNew || RunInTransaction(CompanyDatabase(), POTitle, [&] {
             clsPOPending order;
             if (!order.Read("=", Order.Number())) return; // another user was faster
             RefuseIfChanged(Order.Number(), opened, "Open it again before you delete it.");
             if (order.Status() == POStatuses::Invoiced)
                 Abandon(QStringLiteral(
                             "This PO has already been invoiced and cannot be removed until completed."),
                         InformationIcon);
             if (order.Status() == POStatuses::RevisedPending || order.Status() == POStatuses::Issued) {
                 if (std::any_of(order.Lines().begin(), order.Lines().end(), IsPartlyInvoiced))
                     Abandon(QStringLiteral(
                         "Current PO has Open Quantities and cannot be removed.\nCancel Open Quantities "
                         "and retry the deletion later."));
                 if (clsAPInvoice().DrawsOnOrder(order.Number()))
                     Abandon(QStringLiteral(
                                 "PO cannot be removed because of existence of AP transaction or invoice "
                                 "against it."),
                             InformationIcon);
             }
             Release(order);
             clsPONumberLog().Delete(order.Number());
             order.Delete(); // with its lines
         }));
    Close();
    return deleted;
}
