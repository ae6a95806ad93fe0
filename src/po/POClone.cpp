#include "po/POClone.h"

#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "jc/clsJCJob.h"
#include "po/POMessages.h"
#include "po/PONumbers.h"
#include "po/PurchaseOrderEdit.h"
#include "shared/report/clsReport.h"

// The work table of the verification report.
class clsPOCloning : public Record {
public:
    explicit clsPOCloning(Database& database) : Record(database, "PO Cloning", "clsPOCloning") {}

    Field<QString> ClonedNumber{this, "Cloned Number", 10, Key<10>};
    Field<QString> ClonedVendor{this, "Cloned Vendor", 6, Key<6>};
    Field<QString> ClonedJob{this, "Cloned Job", 6, Key<6>};
    Field<double> ClonedTax{this, "Cloned Tax"};
    Field<QString> ClonedClass{this, "Cloned Class", 1};
    Field<QString> ExistingNumber{this, "Existing Number", 10, Key<10>};
    Field<QString> ExistingVendor{this, "Existing Vendor", 6, Key<6>};
    Field<QString> ExistingJob{this, "Existing Job", 6, Key<6>};
    Field<double> ExistingTax{this, "Existing Tax"};
    Field<Money> NetAmount{this, "Net Amount"}; // of the copy

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Cloned Number"}); }
};

namespace {

[[noreturn]] void Abandon(const QString& text) {
    ::Abandon(text, POTitle);
}

// Closing an order sets what has not come to 0.
bool IsClosed(const clsPOPending& order, const clsPOPendingLine& line) {
    return !line.IsOrdered() && (order.IsComplete() || order.Ended() || line.UnitCost());
}

void CopyLines(clsPOPending& original, clsPOPending& copy, QStringList& closed) {
    int number = clsAPInvoice().LastOrderLine(copy.Number()); // of an order of that number that is gone
    for (const clsPOPendingLine& line : original.Lines()) {
        clsPOPendingLine& added = copy.Lines.Add();
        added.Assign(line);
        added.LineNo = ++number;
        if (IsClosed(original, line))
            closed << QStringLiteral("PO %1, line %2: %3")
                          .arg(copy.Number().trimmed())
                          .arg(number)
                          .arg(line.Name());
        // An invoice may have brought another price since.
        added.UnitCost = line.Price();
        if (line.HasQuantity()) added.ExtendedCost = line.CostOf(line.QuantityOrdered(), line.Price());
        added.GoesBySum = false;
        added.Bill(-line.Billed());
        added.IsInvoiced = "0";
        added.OriginalNet = Money();
    }
}

} // namespace

QString POClone::NewNumber(const QString& job) const {
    if (PONumberingNow() != PONumbering::Typed) return TakePONumber(job, JobSuffix::ThreeDigits);
    const QString number = FormatKey(Number, 10);
    if (number.isEmpty()) Abandon(QStringLiteral("Missing new PO's number."));
    if (clsPOPending().Read("=", number)) Abandon(QStringLiteral("PO already on file."));
    return number;
}

// All that they miss is named at once, as the user has to add it to the job.
void POClone::CheckCategories(const QStringList& numbers) const {
    const QString job = FormatKey(Job, 6);
    QStringList categories;
    clsPOPending original;
    for (const QString& number : numbers) {
        if (job.isEmpty() || !original.Read("=", number) || original.Job() == job) continue;
        categories << original.Category();
        for (const clsPOPendingLine& line : original.Lines()) categories << line.Category();
    }
    if (const QString problem = LacksCategories(job, categories); !problem.isEmpty()) Abandon(problem);
}

QString POClone::Copy(clsPOPending& original, clsPOCloning& audit, QStringList& closed) const {
    clsPOPending copy;
    copy.Assign(original);
    if (!Vendor.isEmpty()) copy.Vendor = Vendor;
    if (!Job.isEmpty()) copy.Job = Job;
    copy.Number = NewNumber(copy.Job());
    if (clsJCJob job; job.Read("=", copy.Job())) {
        copy.TakeJob(job);
        copy.ShippingAddress3 = "";
        clsJCJob former;
        former.Read("=", original.Job());
        const int account = original.GLAccount();
        if (!copy.GLAccount() || (account && account != former.Account())) copy.GLAccount = account;
    }
    copy.Begin();
    CopyLines(original, copy, closed);

    const clsPORevisions& before = original.PORevision();
    clsPORevisions& totals = copy.PORevision();
    totals.Assign(before); // in place of what a deleted order of that number has left
    if (clsAPVendor vendor; vendor.Read("=", copy.Vendor())) {
        if (copy.Vendor() != original.Vendor()) copy.TakeVendor(vendor, totals);
        copy.Terms = vendor.TermsText();
    }
    if (TaxRate && KeyInRangeList(TaxableClasses, copy.Class(), 1)) totals.TaxRate = *TaxRate;
    totals.NetInvoiced = Money();
    totals.PreviousNet = Money();
    copy.UpdateAmounts();
    copy.SaveWhole();

    audit.AddNew();
    audit.ClonedNumber = copy.Number();
    audit.ClonedVendor = copy.Vendor();
    audit.ClonedJob = copy.Job();
    audit.ClonedTax = totals.TaxRate();
    audit.ClonedClass = copy.Class();
    audit.ExistingNumber = original.Number();
    audit.ExistingVendor = original.Vendor();
    audit.ExistingJob = original.Job();
    audit.ExistingTax = before.TaxRate();
    audit.NetAmount = totals.NetAmount();
    audit.Save();
    return copy.Number();
}

QStringList POClone::Run(const MayChangeOrders& ask) const {
    clsReport report;
    InitReport(report, QStringLiteral("Poclone.rpt"));
    auto& audit = report.WorkTable<clsPOCloning>();
    QStringList copies, closed;
    const bool committed = RunInTransaction(CompanyDatabase(), POTitle, [&] {
        copies.clear();
        closed.clear();
        const QStringList numbers = Originals.Find();
        if (numbers.isEmpty()) Abandon(QStringLiteral("No purchase order meets your selection criteria."));
        CheckCategories(numbers);
        if (ask && !ask(int(numbers.size()))) throw Abandoned{};
        Progress progress(QStringLiteral("Copying Purchase Orders"), int(numbers.size()));
        clsPOPending original;
        for (const QString& number : numbers) {
            progress.Advance();
            if (original.Read("=", number)) copies << Copy(original, audit, closed);
        }
    });
    if (!committed) return {};
    if (!closed.isEmpty())
        Say(FirstLines(QStringLiteral("Enter the quantities to order in these lines.  They are 0 because the "
                                      "purchase order that you copied was closed:"),
                       closed));
    const auto print = [&] {
        if (PONumberingNow() == PONumbering::Typed) return;
        report.Destination = Preview ? clsReport::Window : clsReport::Printer;
        report.Action();
    };
    AfterSave(print, POTitle);
    return copies;
}
