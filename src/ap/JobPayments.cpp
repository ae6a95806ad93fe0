#include "ap/JobPayments.h"

#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "jc/BilledCosts.h"
#include "jc/JobEdit.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCPayment.h"
#include "shared/values/Spread.h"

std::map<APJobCostKey, APJobCost> JobCostsOf(clsAPInvoice& invoice) {
    std::map<APJobCostKey, APJobCost> costs;
    for (clsAPLine& line : invoice.Lines()) {
        if (line.Job().isEmpty()) continue;
        APJobCost& cost = costs[{line.Job(), line.Category(), line.Class().toUpper()}];
        cost.Amount += line.Amount();
        for (const clsAPJCPayment& payment : line.Payments()) cost.Paid[payment.Check()] += payment.Amount();
    }
    return costs;
}

bool ReadJobCost(clsJCDetail& detail, const APJobCostKey& key, const clsAPInvoice& invoice,
                 const QDate& posted) {
    if (detail.Read("=", key.Job, key.Category, key.Class, invoice.Vendor(), invoice.Invoice())) return true;
    detail.AddNew();
    detail.Job = key.Job;
    detail.Category = key.Category;
    detail.Class = key.Class;
    detail.Vendor = invoice.Vendor();
    detail.Invoice = invoice.Invoice();
    detail.InvoiceDate = invoice.InvoiceDate();
    detail.ProcessingDate = posted;
    detail.ReadOnly = true;
    return false;
}

namespace {

bool IsOnFile(const APJobCostKey& key) {
    return clsJCCategory().Read("=", key.Job, key.Category);
}

// Adds to what a check has paid of the cost.
bool AddPayment(const clsJCDetail& detail, int check, Money amount, bool toPrint) {
    clsJCPayment payment;
    payment.AddNew();
    payment.SetDetail(detail);
    payment.Check = check;
    payment.Read();
    payment.Amount = payment.Amount() + amount;
    payment.ReadOnly = true;
    if (toPrint) payment.ToPrint = true;
    if (!payment.Amount() && !toPrint) return payment.Delete();
    return payment.HasWholeKey() && payment.Save();
}

// A cost that only moves to another category of its job stays what it is, billed or paid. The invoice then has had it
// there before.
void MoveCosts(std::map<APJobCostKey, APJobCost>& before, const std::map<APJobCostKey, APJobCost>& after,
               const clsAPInvoice& invoice) {
    FollowCostKeys::Renamed renamed;
    clsJCDetail detail;
    for (const auto& [key, cost] : after) {
        if (!cost.Amount || before.contains(key) || ReadJobCost(detail, key, invoice, {})) continue;
        const auto former =
            std::find_if(before.begin(), before.end(), [&, &to = key, &now = cost](const auto& each) {
                const auto& [from, was] = each;
                return from.Job == to.Job && from.Class == to.Class && was.Amount == now.Amount &&
                       !after.contains(from) && ReadJobCost(detail, from, invoice, {}) &&
                       detail.Amount() == now.Amount && !detail.FromJournal() && !detail.Typed();
            });
        if (former == before.end()) continue;
        auto stored = std::make_unique<clsJCDetail>(), moved = std::make_unique<clsJCDetail>();
        stored->Assign(detail);
        detail.Category = key.Category;
        if (detail.HasWholeKey()) detail.SaveMoved();
        moved->Assign(detail);
        renamed.emplace_back(std::move(stored), std::move(moved));
        auto node = before.extract(former);
        node.key() = key;
        before.insert(std::move(node));
    }
    FollowCostKeys::Tell(renamed);
}

} // namespace

void GatherFormerPayments(const QString& vendor, const QString& invoice, int check) {
    if (check >= 0) return;
    clsJCPayment known, whole;
    for (const Values& row : CompanyDatabase().Query(
             QStringLiteral(R"(SELECT rowid FROM "JC Payments" )"
                            R"(WHERE Vendor = ?1 AND Invoice = ?2 AND "Read only" )"
                            R"(AND "Check number" NOT IN (SELECT "Check" FROM "AP Payments" )"
                            R"(WHERE Vendor = ?1 AND Invoice = ?2 AND Type = 1) )"
                            R"(AND NOT EXISTS (SELECT 1 FROM "AP Payments" )"
                            R"(WHERE Vendor = ?1 AND Invoice = ?2 AND Type = 1 AND "Check" < ?3))"),
             {vendor, invoice, check})) {
        const Bookmark place = row[0].ToInt();
        known.GoTo(place);
        whole.Assign(known);
        whole.Check = check;
        if (whole.Read()) {
            known.Amount = known.Amount() + whole.Amount();
            whole.Delete();
        }
        known.Check = check;
        known.SaveMoved(place);
    }
}

Money ChangeJobCosts(clsAPInvoice* former, clsAPInvoice* now, const QString& name, const QDate& date,
                     const QString& title, bool toPrint) {
    const clsAPInvoice& invoice = now ? *now : *former;
    std::map<APJobCostKey, APJobCost> before, after;
    if (former) before = JobCostsOf(*former);
    const auto wasCharged = [&before](const APJobCostKey& key) {
        return std::any_of(before.begin(), before.end(), [&key](const auto& cost) {
            return cost.first.Job == key.Job && cost.first.Category == key.Category;
        });
    };
    if (now) after = JobCostsOf(*now);
    MoveCosts(before, after, invoice);
    std::map<APJobCostKey, APJobCost> changes = after;
    clsJCDetail posted;
    for (const auto& [key, cost] : before) {
        if (!ReadJobCost(posted, key, invoice, date)) continue; // nothing to take back
        changes[key].Amount -= cost.Amount;
        for (const auto& [check, paid] : cost.Paid)
            if (changes[key].Paid[check] -= paid)
                GatherFormerPayments(invoice.Vendor(), invoice.Invoice(), check);
    }
    Money total;
    BilledCosts billed;
    for (const auto& [key, change] : changes) {
        if (wasCharged(key) && !IsOnFile(key)) continue; // its costs went with it
        clsJCDetail detail;
        if (ReadJobCost(detail, key, invoice, date)) billed.Note(detail);
        const Money stored = detail.Amount();
        if (!before.contains(key)) {
            // What was typed by hand until the invoice came gives way to it; the journal's part stays.
            if (!detail.ReadOnly()) detail.Amount = detail.FromJournal;
            detail.Typed = Money();
        }
        // A cost that is charged on takes what isn't typed there already; another one keeps nothing that was.
        const Money typed = after.contains(key) ? Within(detail.Typed(), change.Amount) : detail.Typed();
        if (after.contains(key)) {
            detail.ReadOnly = true;
            detail.InvoiceDate = invoice.InvoiceDate();
            detail.ProcessingDate = date;
            detail.Name = name;
        }
        detail.Amount = detail.Amount() + change.Amount - typed;
        detail.Typed = detail.Typed() - typed;
        if (!after.contains(key) && detail.Amount() == detail.FromJournal()) detail.ReadOnly = false;
        if (toPrint) detail.ToPrint = true;
        if (detail.HasWholeKey()) detail.Save(); // a line may lack the category or the class
        for (const auto& [check, paid] : change.Paid) AddPayment(detail, check, paid, false);
        // An earlier invoice of the same number, removed since, may have left its part. Payments go with their cost:
        // those of older books may differ from the invoice's.
        if (!after.contains(key) && !detail.Amount() && !detail.FromJournal()) detail.Delete();
        total += detail.Amount() - stored;
    }
    billed.Tell(QStringLiteral("Invoice %1 for Vendor %2").arg(invoice.Invoice().trimmed(), invoice.Vendor()),
                title);
    return total;
}

int WriteJobPayments(clsAPInvoice& invoice, int check, const QDate& date) {
    int written = 0;
    for (const auto& [key, cost] : JobCostsOf(invoice)) {
        const auto paid = cost.Paid.find(check);
        if (paid == cost.Paid.end() || !IsOnFile(key)) continue;
        clsJCDetail detail;
        if (!ReadJobCost(detail, key, invoice, date)) {
            clsAPVendor vendor;
            if (vendor.Read("=", invoice.Vendor())) detail.Name = vendor.Name();
            detail.Amount = cost.Amount;
            if (detail.HasWholeKey()) detail.Save();
        }
        if (AddPayment(detail, check, paid->second, true)) ++written;
    }
    return written;
}
