#include "jc/JobEdit.h"

#include "jc/BilledCosts.h"
#include "jc/JCLibrary.h"
#include "jc/clsJCFormerJob.h"
#include "shared/Messages.h"
#include <limits>

namespace {

const QString JobTitle = QStringLiteral("Job & Categories");
const QString PaymentTitle = QStringLiteral("Payments");
const QString PostedLine =
    QStringLiteral("This line was posted to Job Cost from Accounts Payable or Payroll.\nYou cannot %1\nMake "
                   "the necessary changes in AP or Payroll.");
const QString PostedPayment =
    QStringLiteral("This payment was posted to Job Cost from Accounts Payable or Payroll.  You cannot change "
                   "the check number here.  Make the necessary changes in AP or PR.");

void Say(const QString& text, const QString& title) {
    AppMsgBox(text, InformationIcon, title);
}

// "City, ST Zip", as the reports print it.
QString CityLine(const QString& city, const QString& state, const QString& zip) {
    if (city.isEmpty() && state.isEmpty() && zip.isEmpty()) return {};
    return city + QStringLiteral(", ") + state + u' ' + zip;
}

} // namespace

QString CategoryDatesProblem(const QDate& start, const QDate& finish) {
    if (start.isValid() != finish.isValid())
        return QStringLiteral("You must fill in both start and finish dates, or leave both blank.");
    if (start > finish) return QStringLiteral("The finish date must be on or after the start date.");
    return {};
}

JobEdit::JobEdit() : Job(Session.Data()), Category(Session.Data()) {}

bool JobEdit::Open(const QString& typed, QString* reason) {
    const QString number = FormatKey(typed, 6);
    if (number.isEmpty()) return false;
    if (lock && Job.Job() == number) return true;
    auto newLock = std::make_unique<HeldLock>();
    if (!newLock->Take(QStringLiteral("M04S1F01"), number, {}, reason)) return false;
    if (isNew && !clsJCJob().Read("=", number)) {
        Job.Job = number;
        Job.SaveMoved();
        lock = std::move(newLock);
        return true;
    }
    Close();
    if (!Load(number)) return false;
    isNew = !Job.Read("=", number);
    if (isNew) { // its categories need it
        Job.Job = number;
        Job.Save();
    }
    lock = std::move(newLock);
    return true;
}

bool JobEdit::Load(const QString& number) {
    const QString ofJob = QStringLiteral("Job = ?");
    if (!Session.Load({RowsOf<clsJCJob>(ofJob, {number}), RowsOf<clsJCCategory>(ofJob, {number}),
                       RowsOf<clsJCDetail>(ofJob, {number}), RowsOf<clsJCPayment>(ofJob, {number})},
                      JobTitle))
        return false;
    SumCategories(Session.Data(), number);
    return true;
}

EditSession& JobEdit::UpToDate() {
    clsJCJob stored(Session.Data());
    stored.Read("=", Job.Job());
    const Money billed = stored.BilledFromTM(), removed = stored.RemovedInvoices();
    Load(Job.Job());
    stored.Read("=", Job.Job());
    // The open record is still to be saved: it must not take back what others have added.
    if (const Money change = stored.BilledFromTM() - billed; !change.IsZero())
        Job.BilledFromTM = Job.BilledFromTM() + change;
    Job.RemovedInvoices = Job.RemovedInvoices() + stored.RemovedInvoices() - removed;
    return Session;
}

void JobEdit::Close() {
    Session.Clear();
    Job.AddNew();
    Category.AddNew();
    foundMeanwhile.clear();
    isNew = ChangesInDetail = false;
    lock.reset();
}

static QList<FollowCostKeys::Follower>& Followers() {
    static QList<FollowCostKeys::Follower> followers;
    return followers;
}
FollowCostKeys::FollowCostKeys(Follower follower) {
    Followers() << follower;
}
void FollowCostKeys::Tell(const Renamed& renamed) {
    for (const Follower follower : Followers()) follower(renamed);
}

bool JobEdit::Save() {
    if (!IsOpen() || !Job.Save()) return false;
    const QString title = QStringLiteral("Save Job"), number = Job.Job();
    const bool isSaved = RunInTransaction(CompanyDatabase(), title, [&] {
        FollowCostKeys::Renamed renamed;
        BilledCosts billed;
        std::map<Bookmark, Money> former; // amounts that may change
        clsJCDetail company, now(Session.Data());
        for (const clsJCDetail& cost : Each(company, "PrimaryKey", number)) {
            if (!Session.Knows(cost)) continue;
            if (!now.GoTo(cost.BookMark())) {
                billed.Note(cost, cost);
                continue;
            }
            if (now.Billed()) billed.Note(cost, now); // else it will be billed anew
            if (now.Amount() != cost.Amount()) former.emplace(cost.BookMark(), cost.Amount());
            if (now.StoredKey() == cost.StoredKey()) continue;
            auto before = std::make_unique<clsJCDetail>(), after = std::make_unique<clsJCDetail>();
            before->Assign(cost);
            after->Assign(now);
            renamed.emplace_back(std::move(before), std::move(after));
        }
        Session.Save(title);
        for (const auto& [row, amount] : former) {
            company.GoTo(row);
            company.Typed = company.Typed() + company.Amount() - amount;
            company.Save();
        }
        // A posting may have changed a cost just as it was typed here.
        SumCategories(CompanyDatabase(), number);
        FollowCostKeys::Tell(renamed);
        billed.Tell(QStringLiteral("This entry"), title, InformationIcon);
    });
    if (isSaved) Close();
    return isSaved;
}

bool JobEdit::Delete() {
    {
        const QString title = QStringLiteral("Deleting a Job"), number = Job.Job();
        const auto remove = [&] {
            clsJCJob stored;
            stored.Read("=", number);
            const Money removed = stored.RemovedInvoices();
            Session.Save(title);
            AddRemovedInvoices(number, removed);
        };
        EditLevel deletion(Session);
        if (!Job.Delete() || !RunInTransaction(CompanyDatabase(), title, remove)) return false;
        deletion.Keep();
    }
    Close();
    return true;
}

std::optional<Money> JobEdit::CostsUnder(const QString& typed, Bookmark row) {
    const QString number = FormatKey(typed, 6);
    clsJCCategory known(Session.Data()), inCompany;
    if (!known.Read("=", Job.Job(), number) && inCompany.Read("=", Job.Job(), number) &&
        !Session.Knows(inCompany)) {
        const QString ofCategory = QStringLiteral("Job = ? AND Category = ?");
        const Values keys{Job.Job(), number};
        if (Session.Load({RowsOf<clsJCCategory>(ofCategory, keys), RowsOf<clsJCDetail>(ofCategory, keys),
                          RowsOf<clsJCPayment>(ofCategory, keys)},
                         JobTitle))
            foundMeanwhile.insert(number);
    }
    if (!known.Read("=", Job.Job(), number)) return Money();
    if (known.BookMark() == row || (row == 0 && foundMeanwhile.contains(number))) return known.Actual();
    Say(QStringLiteral("That category number is already assigned."), JobTitle);
    return {};
}

Bookmark JobEdit::StoreCategory(Bookmark row) {
    const std::optional<Money> costs = CostsUnder(Category.Category(), row);
    if (!costs) return 0;
    if (row == 0) Category.Job = Job.Job();
    if (!Category.SaveMoved(row)) return 0;
    foundMeanwhile.remove(Category.Category());
    return Category.BookMark();
}

bool JobEdit::RemoveCategory(Bookmark row) {
    const QString number = Category.GoTo(row) ? Category.Category().trimmed() : QString();
    if (!number.isEmpty() && Category.Delete()) return true;
    Say(QStringLiteral("Could not delete category %1").arg(number), JobTitle);
    return false;
}

Money JobEdit::TotalBudget(Bookmark row, Money budget) {
    clsJCCategory stored(Session.Data());
    return TotalBudget() + budget - (stored.GoTo(row) ? stored.Budget() : Money());
}

bool JobEdit::SetAllComplete() {
    return Session.Data().Execute(
               QStringLiteral(R"(UPDATE "JC Categories" )"
                              R"(SET "Percent complete" = 1 WHERE "Percent complete" <> 1)")) > 0;
}

void JobEdit::SaveInformation() {
    Job.CityStateZip = CityLine(Job.City(), Job.State(), Job.Zip());
    Job.PurchaserCityStateZip = CityLine(Job.PurchaserCity(), Job.PurchaserState(), Job.PurchaserZip());
    clsJCJob stored(Session.Data());
    const bool newAccount =
        Job.Account() != 0 && !(stored.Read("=", Job.Job()) && stored.Account() == Job.Account());
    if (!Job.Save()) return;
    Session.Data().Execute(QStringLiteral(R"(UPDATE "JC Categories" SET "Project number" = ?)"),
                           {Job.Project()});
    if (newAccount)
        Session.Data().Execute(QStringLiteral(R"(UPDATE "JC Categories" SET Account = ?)"), {Job.Account()});
}

// Cost details

DetailEdit::DetailEdit(JobEdit& edited, const QString& categoryNumber)
    : Detail(edited.Session.Data()), job(edited), category(FormatKey(categoryNumber, 6)),
      level(edited.UpToDate()) {}

QString DetailEdit::Caption() const {
    clsJCCategory row(job.Session.Data());
    row.Read("=", job.Job.Job(), category);
    return QStringLiteral("Job %1 - %2, Category %3 - %4")
        .arg(job.Job.Job().trimmed(), job.Job.Name().trimmed(), category.trimmed(), row.Name());
}

bool DetailEdit::IsPosted(Bookmark row) {
    clsJCDetail stored(Detail.DataFile());
    return row && stored.GoTo(row) && stored.ReadOnly();
}

bool DetailEdit::MayChangeKey(Bookmark row) {
    if (!IsPosted(row)) return true;
    Say(PostedLine.arg(QStringLiteral("edit this column.")), Caption());
    return false;
}

bool DetailEdit::MayDelete(Bookmark row) {
    if (!IsPosted(row)) return true;
    Say(PostedLine.arg(QStringLiteral("delete it here.")), Caption());
    return false;
}

Bookmark DetailEdit::Store(Bookmark row) {
    if (row == 0) {
        Detail.Job = job.Job.Job();
        Detail.Category = category;
        Detail.ReadOnly = false;
        Detail.ToPrint = false;
    }
    clsJCDetail other(Detail.DataFile());
    if (other.Read("=", Detail.Job(), Detail.Category(), Detail.Class(), Detail.Vendor(), Detail.Invoice()) &&
        other.BookMark() != row) {
        Say(other.ReadOnly()
                ? PostedLine.arg(QStringLiteral("edit it here."))
                : QStringLiteral("This class, vendor and invoice number are already in the list."),
            Caption());
        return 0;
    }
    if (!Detail.SaveMoved(row)) return 0;
    changed = true;
    return Detail.BookMark();
}

bool DetailEdit::Remove(Bookmark row) {
    if (!MayDelete(row) || !Detail.GoTo(row) || !Detail.Delete()) return false;
    return changed = true;
}

Money DetailEdit::TotalPayments(Bookmark row) {
    clsJCDetail stored(Detail.DataFile());
    if (!stored.GoTo(row)) return {};
    clsJCPayment payment(Detail.DataFile());
    payment.SetDetail(stored);
    return payment.TotalPayments();
}

void DetailEdit::Save() {
    level.Keep();
    job.ChangesInDetail = job.ChangesInDetail || changed;
}

// Payments

PaymentEdit::PaymentEdit(DetailEdit& opened, Bookmark of)
    : Payment(opened.Detail.DataFile()), details(opened), detail(opened.Detail.DataFile()),
      level(opened.job.Session) {
    detail.GoTo(of);
    Payment.SetDetail(detail);
}

bool PaymentEdit::FirstPayment() {
    Payment.SetDetail(detail);
    Payment.Check = std::numeric_limits<int>::min(); // those of older books may have numbers below 0
    return Payment.Read(">");
}

bool PaymentEdit::IsPosted(Bookmark row) {
    clsJCPayment stored(Payment.DataFile());
    return row && stored.GoTo(row) && stored.ReadOnly();
}

bool PaymentEdit::MayChangeCheck(Bookmark row) {
    if (!IsPosted(row)) return true;
    Say(PostedPayment, PaymentTitle);
    return false;
}

bool PaymentEdit::MayDelete(Bookmark row) {
    if (!IsPosted(row)) return true;
    Say(QStringLiteral("This payment was posted to Job Cost from Accounts Payable.  You cannot delete it "
                       "here.  Make the necessary changes in AP."),
        PaymentTitle);
    return false;
}

Bookmark PaymentEdit::Store(Bookmark row) {
    if (row == 0) {
        Payment.SetDetail(detail);
        Payment.ReadOnly = false;
        Payment.ToPrint = false;
    }
    clsJCPayment other(Payment.DataFile());
    other.SetDetail(detail);
    other.Check = Payment.Check();
    if (other.Read() && other.BookMark() != row) {
        if (MayChangeCheck(other.BookMark()))
            Say(QStringLiteral("That check number is already in the list."), PaymentTitle);
        return 0;
    }
    if (!Payment.SaveMoved(row)) return 0;
    changed = true;
    return Payment.BookMark();
}

bool PaymentEdit::Remove(Bookmark row) {
    if (!MayDelete(row) || !Payment.GoTo(row)) return false;
    if (Payment.Delete()) return changed = true;
    Say(QStringLiteral("Could not delete check %1.").arg(Payment.Check()), PaymentTitle);
    return false;
}

bool PaymentEdit::Save() {
    const Money paid = details.TotalPayments(detail.BookMark()), invoiced = detail.Amount();
    // A credit is paid with negative amounts.
    const bool tooMuch = invoiced < Money() ? paid.Abs() > invoiced.Abs() : paid > invoiced;
    if (tooMuch) {
        Say(QStringLiteral("Your payments (%1) exceed the invoice amount (%2).")
                .arg(paid.ToText(), invoiced.ToText()),
            PaymentTitle);
        return false;
    }
    level.Keep();
    details.changed = details.changed || changed;
    return true;
}
