#include "po/clsPOPending.h"

#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "jc/JobUse.h"
#include "jc/clsJCJob.h"
#include "po/Catalog.h"
#include "po/clsPOCatalog.h"
#include "po/clsPONumberLog.h"
#include "po/clsPORemaining.h"
#include "shared/clsControlInfo.h"

namespace {

// The vendor's price becomes this one, or does so while it is still the former one.
void UpdateVendorPrice(const QString& vendor, const clsPOPendingLine& line, Money unitCost,
                       std::optional<Money> former) {
    clsPOVendorPrices price;
    if (!price.Read("=", line.Division(), vendor, NoRegion, line.ItemCode())) return;
    // Subcontracts are ordered in percent: the vendor's price is that of the whole.
    const bool isShare = line.OrderingUnit() == u"PCT";
    const QString unit = price.OrderingUnit().trimmed();
    const auto isOrdered = [&line](const QString& name) {
        return name.compare(line.OrderingUnit(), Qt::CaseInsensitive) == 0;
    };
    // Orders from outside have four letters of it.
    if (!isShare && !unit.isEmpty() && !isOrdered(unit) && !isOrdered(unit.left(4))) return;
    const auto asPriced = [isShare](Money cost) { return isShare ? cost.Times(100) : cost; };
    if (former && price.OrderingUnitCost() != asPriced(*former)) return;
    price.SetOrderingCost(asPriced(unitCost));
    SaveStamped(price);
}

// An invoice brings a price when its own is not the one that it was drawn at. The last one counts, but one that a
// revision has set since stays. Who corrects or deletes the invoice changes the price while that is still its own.
// One without a price, such as that of a lump sum, has brought none. The order may have gone to another vendor since.
void TakePrice(const QString& vendor, clsPOPendingLine& line, const clsAPLine* former,
               const clsAPLine* drawn) {
    const auto isSame = [](Money a, Money b) { return a.Rounded() == b.Rounded(); }; // as invoices show them
    const Money noted = (drawn ? drawn : former)->POUnitCost(), ordered = line.OrderedPrice();
    const Money usual = noted ? noted : ordered;
    const auto priceOf = [&](const clsAPLine* invoiced) {
        return invoiced && invoiced->LineUnitCost().Rounded() ? invoiced->LineUnitCost() : usual;
    };
    const Money before = priceOf(former), brought = isSame(priceOf(drawn), usual) ? usual : priceOf(drawn);
    const bool isRevisedSince = !isSame(line.UnitCost(), usual) && isSame(line.UnitCost(), ordered);
    if (!line.IsBilled() && !isRevisedSince) line.UnitCost = usual;
    if (isSame(brought, before) || (!former && isRevisedSince)) return;
    if (!former || isSame(line.UnitCost(), before)) line.UnitCost = brought;
    if (ControlInfo().POUpdateVendorPriceFromAP())
        UpdateVendorPrice(vendor, line, brought, former ? std::optional(before) : std::nullopt);
}

} // namespace

QString POStatusName(const QString& status) {
    static const QStringList names{QStringLiteral("Pending"), QStringLiteral("Revised Pending"),
                                   QStringLiteral("Issued"), QStringLiteral("Invoiced"),
                                   QStringLiteral("Complete")};
    return names.value(status.isEmpty() ? -1 : status.toInt());
}

QString POTypeName(const QString& type) {
    return type == POTypes::Standard      ? QStringLiteral("Standard")
           : type == POTypes::ChangeOrder ? QStringLiteral("Change Order")
           : type == POTypes::Variance    ? QStringLiteral("Variance")
                                          : QString();
}

void clsPOPending::Loaded() {
    Lines.Forget();
    revision.reset();
}

clsPORevisions& clsPOPending::PORevision() {
    if (!revision) {
        revision = std::make_unique<clsPORevisions>(DataFile());
        revision->Schema(Schema());
        if (!revision->Read("=", Number(), Revision())) {
            revision->AddNew();
            revision->PoNumber = Number();
            revision->Revision = Revision();
        }
    }
    return *revision;
}

void clsPOPending::UpdateAmounts() {
    clsPORevisions& totals = PORevision();
    Money gross;
    for (const clsPOPendingLine& line : Lines()) gross += line.ExtendedCost();
    totals.SetGross(gross);
    OrderCharges charges = Charges();
    for (clsPOPendingLine& line : Lines()) line.TakeShare(charges);
}

OrderCharges clsPOPending::Charges() {
    const clsPORevisions& totals = PORevision();
    QList<Money> goods;
    for (const clsPOPendingLine& line : Lines()) goods << line.ExtendedCost();
    return {totals.TaxAmount(), totals.TaxRate(), totals.FreightAmount(), goods};
}

void clsPOPending::TakeVendor(const clsAPVendor& vendor, clsPORevisions& totals) {
    const bool second = !vendor.SecondAddress1().trimmed().isEmpty();
    Vendor = vendor.Vendor();
    OrderAddress1 = (second ? vendor.SecondAddress1 : vendor.Address1)();
    OrderAddress2 = (second ? vendor.SecondAddress2 : vendor.Address2)();
    OrderCity = (second ? vendor.SecondCity : vendor.City)();
    OrderState = (second ? vendor.SecondState : vendor.State)();
    OrderZip = (second ? vendor.SecondZip : vendor.Zip)();
    Terms = vendor.TermsText();
    clsAPVendor former;
    const double usual = former.Read("=", totals.Vendor()) ? former.DiscountRate() : 0;
    totals.Vendor = vendor.Vendor();
    if (FNR(totals.DiscountRate() - usual, 2) != 0) return;
    totals.DiscountRate = vendor.DiscountRate();
    totals.DiscountAmount = totals.NetAmount().Times(totals.DiscountRate() / 100);
}

void clsPOPending::TakeJob(const clsJCJob& job, const clsJCJob* former) {
    Job = job.Job();
    if (!former || GLAccount() == former->Account()) GLAccount = job.Account();
    const std::pair<Field<QString>*, Field<QString> clsJCJob::*> address[] = {
        {&ShippingAddress1, &clsJCJob::Address1},
        {&ShippingAddress2, &clsJCJob::Address2},
        {&ShippingCity, &clsJCJob::City},
        {&ShippingState, &clsJCJob::State},
        {&ShippingZip, &clsJCJob::Zip}};
    const bool isTyped =
        former && (!ShippingAddress3().isEmpty() || std::ranges::any_of(address, [former](const auto& line) {
            return (*line.first)() != (former->*line.second)();
        }));
    if (isTyped) return;
    for (const auto& [line, ofJob] : address) *line = (job.*ofJob)();
}

void clsPOPending::UpdateInvoicedTotals(clsAPInvoice* taken, clsAPInvoice* posted) {
    const auto billing = [this](clsAPInvoice* invoice, const clsPOPendingLine& line) -> const clsAPLine* {
        if (!invoice || invoice->PO() != Number()) return nullptr;
        for (const clsAPLine& drawn : invoice->Lines())
            if (drawn.LineNo() == line.LineNo()) return &drawn;
        return nullptr;
    };
    if (std::none_of(Lines().begin(), Lines().end(),
                     [&](const auto& line) { return billing(taken, line) || billing(posted, line); }))
        return;
    for (clsAPInvoice* invoice : {taken, posted})
        if (invoice) invoice->SignOrderCharges();
    BeginChange();
    clsPORevisions& totals = PORevision();
    OrderCharges charges = Charges();
    for (clsPOPendingLine& line : Lines()) {
        const Money tax = charges.Next(line.ExtendedCost()).Tax;
        const clsAPLine *former = billing(taken, line), *drawn = billing(posted, line);
        if (!former && !drawn) continue;
        const Money price = line.UnitCost(), invoiced = line.NetInvoiced();
        if (!line.GoesByAmount()) TakePrice((posted ? posted : taken)->Vendor(), line, former, drawn);
        if (former) line.Bill(-former->Drawn());
        if (drawn) line.Bill(drawn->Drawn());
        totals.NetInvoiced = totals.NetInvoiced() + line.NetInvoiced() - invoiced;
        line.IsInvoiced = line.IsBilled() ? "1" : "0";
        if (!line.IsBilled()) line.UnitCost = line.OrderedPrice();
        if (Ended()) continue; // its tax and freight are what the invoices brought
        if (!line.IsBilled()) {
            const Money ordered = line.NetAmount() - line.ExtendedCost(); // perhaps with freight of its own
            if (line.SalesTax() + line.Freight() == ordered) continue;
            line.SalesTax = tax;
            line.Freight = ordered - tax;
        } else if (line.UnitCost() != price) {
            const Money cost = line.CostOf(line.QuantityOrdered(), line.UnitCost());
            line.SalesTax = cost.Times(totals.TaxRate() / 100);
            if (!charges.IgnoreSigns()) line.Freight = cost.Times(totals.FreightRate() / 100);
        }
    }
    EndChange();
}

void clsPOPending::BeginChange() {
    Release(*this);
    if (HasOpenLines()) return;
    if (Ended() || std::ranges::any_of(Lines(), &clsPOPendingLine::IsOrdered)) IsComplete = false;
}

void clsPOPending::EndChange() {
    UpdateStatus();
    SaveWhole();
    Commit(*this);
}

bool clsPOPending::HasOpenLines() {
    return std::any_of(Lines().begin(), Lines().end(), [](const auto& line) { return line.IsOpen(); });
}

void clsPOPending::UpdateStatus() {
    const bool isBilled =
        std::any_of(Lines().begin(), Lines().end(), [](const auto& line) { return line.IsBilled(); });
    IsComplete = IsComplete() || ((isBilled || Ended()) && !HasOpenLines());
    Status = IsComplete()             ? POStatuses::Complete
             : isBilled               ? POStatuses::Invoiced
             : IsProcessed() == u"1"  ? POStatuses::Issued
             : DateIssued().isValid() ? POStatuses::RevisedPending
                                      : POStatuses::Pending;
}

void clsPOPending::Begin() {
    Region = NoRegion;
    Status = POStatuses::Pending;
    Revision = 0;
    IsComplete = false;
    Ended = false;
    IsPrinted = false;
    IsProcessed = "0";
    DateIssued = QDate();
    WhoIssued = "";
    DeliveryDate = QDate();
    DateEntered = QDate::currentDate();
    WhoEntered = Session().User;
}

void clsPOPending::SaveWhole() {
    clsPORevisions& totals = PORevision();
    Lines();
    totals.PoNumber = Number();
    if (Status() == POStatuses::Pending) OriginalNet = totals.NetAmount();
    PassTo(totals);
    totals.Postatus = Status();
    SaveStamped(*this);
    Lines.Save();
    SaveStamped(totals);
    WriteNumberLog(*this);
}

void WriteNumberLog(clsPOPending& order) {
    clsPONumberLog log(order.DataFile());
    log.Schema(order.Schema());
    if (!log.Read("=", order.Number())) log.AddNew();
    log.Number = order.Number();
    order.PassTo(log);
    log.Status = order.Status();
    log.IsPrinted = order.IsPrinted();
    log.IsProcessed = order.IsProcessed();
    log.NetAmount = order.PORevision().NetAmount();
    log.OriginalNet = order.OriginalNet();
    log.DateEntered = order.DateEntered();
    log.WhoEntered = order.WhoEntered();
    log.DateIssued = order.DateIssued();
    log.WhoIssued = order.WhoIssued();
    log.Save();
}

static const UsesJobs openOrders(UsesJobs::OpenOrders, R"(
    SELECT trim(o.Number) FROM "PO Pending" AS o WHERE Job = ?1 AND Status <> '4'
        AND (?2 = '' OR EXISTS (SELECT 1 FROM "PO Pending Line" AS l WHERE l.Number = o.Number
            AND Category = ?2)))");
