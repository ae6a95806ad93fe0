/*
 * Turns the checks of a payroll run into ledger entries and job costs, or takes them back when a
 * check is voided. For a card, PostEmployee posts wages, pay items, the employer's taxes and the
 * withholdings, in that order, because the first two build the list of bases over which the taxes
 * are spread. These steps share the current employee, card and running balance, which must end at
 * zero. They work with the amounts as posted; only PostGLAmount and PostJCAmount turn the sign for
 * a void. The print functions report the result afterwards.
 */
#include "pr/clsPRDistribution.h"

#include "gl/GLReports.h"
#include "jc/BilledCosts.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCDetail.h"
#include "pr/PayrollAccounts.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRTimeCardHeader.h"
#include "shared/Messages.h"
#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"

namespace {

const QString Title = QStringLiteral("Payroll Postings");

QDate PostingDate(const clsPRHistory& run, clsPRDistribution::Direction direction) {
    ControlInfo().Read();
    const QDate open = ControlInfo().EarliestGLPostingDate();
    // A run dated June 28 is posted on July 1 if that is the earliest open date. A void takes the
    // run's date as it stands.
    return direction == clsPRDistribution::Post ? std::max(run.PostDate(), open) : run.PostDate();
}

// A line of the report on voided checks
class clsPRVoidedCost : public Record {
public:
    explicit clsPRVoidedCost(Database& database) : Record(database, "JC Detail", "clsPRVoidedCost") {}

    // The key of the work table, since the same job and category can come up several times.
    Field<int> Number{this, "Number"};
    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> Category{this, "Category", 6, Key<6>};
    Field<QString> Class{this, "Class", 1};
    Field<QString> Name{this, "Name", 50};
    Field<Money> Amount{this, "Amount"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Number"}); }
};

} // namespace

// The ledger is given the member date, so date must be declared before ledger in the class.
clsPRDistribution::clsPRDistribution(const clsPRHistory& run, Direction direction)
    : run(run), direction(direction), date(PostingDate(run, direction)),
      ledger("PR", date, QStringLiteral("PR %1").arg(run.Process())) {}

void clsPRDistribution::PostPayroll(bool isHandwritten) {
    clsPRTimeCardHeader cards;
    clsPREmployee paid;
    for (clsPRTimeCardHeader& check : Each(cards, "ByProcess", run.Process())) {
        // One record serves for the whole loop and is read again for each card; PostEmployee keeps
        // a pointer to it only for the card at hand.
        if (!paid.Read("=", check.Employee()))
            Abandon(QStringLiteral("Employee %1 is no longer on file.  Nothing was posted.")
                        .arg(check.Employee().trimmed()));
        PostEmployee(paid, check);
    }
    if (isHandwritten) return;
    // Comes after the loop, as one-time items may end only when the run's checks are posted.
    // Handwritten checks have returned before this and end nothing.
    if (const QStringList missed = clsPRDeduction().EndOneTimeItems(run); !missed.isEmpty())
        AppMsgBox(
            FirstLines(QStringLiteral("These employees missed an item that was for one period only:"),
                       missed) +
                QStringLiteral(
                    "\n\nTo include it in their next pay, see \"Somebody missed a bonus\" in the help."),
            InformationIcon, Title);
}

void clsPRDistribution::PostEmployee(const clsPREmployee& of, clsPRTimeCardHeader& check) {
    // A card without a check has nothing to post. One that is already in the wanted state is
    // passed over too, so posting or voiding a second time changes nothing.
    if (check.Check() == 0 || check.Posted() == (direction == Post)) return;
    employee = &of;
    card = &check;
    // Starts anew for each card, so that a difference can be told with the employee's name.
    balance = Money();
    if (direction == Post) {
        // The card keeps the accounts that the employee has at posting. A void then uses these,
        // even if the employee has been given others since.
        card->UndistributedGL = employee->UndistributedGL;
        card->DistributedGL = employee->DistributedGL;
    }
    PayrollAccounts accounts(run);
    // This must come before the first posting, because PostGLAmount passes over an account of 0
    // without a word.
    accounts.Check(*employee, *card);
    if (!accounts.Missing().isEmpty())
        RefuseMissing(QStringLiteral("Nothing was posted, since these amounts have no General Ledger posting "
                                     "account:\n\n") +
                      accounts.Missing().join(u'\n'));
    // Decided once for the card, so that its costs all go under the same vendor and invoice.
    inDetail = AreCostsInDetail();
    card->Posted = direction == Post;
    card->Save();

    QList<Basis> bases = PostWages();
    PostPayItems(bases);
    PostOverhead(bases);
    PostWithholdings();
    // Debits count up and credits down. With wages of 1000.00 and an employer's tax of 62.00
    // debited, net pay of 800.00, withholdings of 200.00 and the tax of 62.00 credited, nothing is
    // left. An amount passed over for want of an account shows up here as the difference.
    if (balance)
        Abandon(QStringLiteral(
                    "The pay of %1 differs by %2 from what is withheld and paid out.  Nothing was posted.")
                    .arg(employee->FullName(), balance.ToText()));
}

// The scope operator is needed, since the plain name would find this member instead of the free
// function.
void clsPRDistribution::Abandon(const QString& reason) const {
    ::Abandon(reason, Title, ExclamationIcon);
}

// A void needs what the check was posted with.
void clsPRDistribution::RefuseMissing(const QString& reason) const {
    Abandon(direction == Post
                ? reason
                : reason + QStringLiteral("\n\nThe check can be voided once that is on file again."));
}

QList<clsPRDistribution::Basis> clsPRDistribution::PostWages() {
    QList<Basis> bases;
    // Other pay is left out here. With a total of 1000.00, other pay of 100.00 and lines of 500.00
    // and 300.00, the 100.00 that no line covers goes to the undistributed account below.
    Money undistributed = card->TotalPay() - card->OtherPay();
    for (const clsPRTimeCardDetail& line : card->Detail()) {
        const Money pay = line.TotalPay();
        const Basis basis{line.Job(), line.Category(), line.Class(), line.Account(), pay};
        PostGLAmount(line.Account(), 'D', pay);
        PostJCAmount(basis, pay, line.TotalHours(), false);
        undistributed -= pay;
        if (pay) bases << basis;
    }
    PostGLAmount(run.PayrollUndistributedPayExpenseAccount(), 'D', undistributed);
    // Without a job, this part's share of the employer's taxes goes to an account for
    // undistributed pay in PostOverheadShare.
    if (undistributed) bases << Basis{{}, {}, {}, 0, undistributed};
    return bases;
}

void clsPRDistribution::PostPayItems(QList<Basis>& bases) {
    clsPRDeductionDetail details;
    clsPRDeduction item;
    for (clsPRDeductionDetail& detail : Each(details, "PrimaryKey", card->Employee(), card->Process())) {
        // Reads the item as the check was calculated with it, so later changes to the item do not
        // alter what is posted or voided.
        if (!item.ReadTaken(detail))
            RefuseMissing(QStringLiteral("Pay item %1 of %2 is no longer on file.  Nothing was posted.")
                              .arg(detail.Deduction().trimmed(), employee->FullName()));
        const bool isDeduction = item.Func() == u"MD", isPay = item.Func() == u"MP";
        // Such an item is covered by the withholding it adds to and gets no entry of its own here.
        if (item.IsPostedWithTax()) continue;
        for (const clsPRDeductionPosting& posting : detail.Postings()) {
            const Money amount = posting.Amount();
            // A deduction lowers the pay that carries the employer's taxes: wages of 1000.00 and a
            // deduction of 50.00 that changes wages give bases of 950.00 together.
            const Basis basis{posting.Job(), posting.Category(), posting.Class(), posting.DebitAccount(),
                              isDeduction ? -amount : amount};
            // A deduction is only credited, as the wages it comes out of are debited already. A
            // pay is only debited, as its other side lies in the net pay and withholdings. A
            // contribution has both sides, since it does not pass through the check.
            if (!isDeduction) PostGLAmount(posting.DebitAccount(), 'D', amount);
            if (!isPay) PostGLAmount(posting.CreditAccount(), 'C', amount);
            if (!isDeduction) PostJCAmount(basis, amount, 0, false); // of single lines
            if (item.ChangesWages()) bases << basis;
        }
    }
}

// Spreads the employer's taxes over the pay, with running rounding.
void clsPRDistribution::PostOverhead(QList<Basis> bases) {
    const Money taxable = card->TaxablePay();
    Money total;
    for (const Basis& basis : std::as_const(bases)) total += basis.Pay;
    // A difference only brings a warning. The last basis takes what is left of each tax, so the
    // taxes are still posted in full, though their division over the bases may be off.
    if (total != taxable)
        AppMsgBox(
            QStringLiteral(
                "Postings for employee %1 may not balance.\n\nTaxable pay = %2\nBasis for overhead "
                "calculations = %3\nDifference = %4\n\nPlease carefully review your audit trail "
                "reports.")
                .arg(employee->FullName(), taxable.ToText(), total.ToText(), (taxable - total).ToText()),
            ExclamationIcon, Title);
    // With a single empty basis, taxes without any pay to carry them are still posted, as
    // undistributed.
    if (bases.isEmpty()) bases << Basis{};

    for (const auto& [name, tax, direct, indirect] : EmployersTaxes(run, *card)) {
        Money pay, posted;
        for (qsizetype i = 0; i < bases.size(); ++i) {
            pay += bases[i].Pay;
            Money share = tax - posted; // the last one takes what is left
            // The share is the rounded tax on the pay so far, less what is posted. A tax of 10.00
            // over three bases of 100.00 gives 3.33, then 6.67 - 3.33 = 3.34, and the last takes
            // 3.33. With no taxable pay the earlier ones get nothing and the last the whole tax.
            if (i + 1 < bases.size())
                share = taxable ? tax.Times(pay.ToDouble() / taxable.ToDouble()) - posted : Money();
            posted += share;
            PostOverheadShare(bases[i], direct, indirect, share);
        }
    }
}

void clsPRDistribution::PostOverheadShare(const Basis& basis, int directAccount, int indirectAccount,
                                          Money share) {
    // The account kept on the card goes first, and 0 there means that the run's account is used.
    const auto either = [](int own, int ofRun) { return own ? own : ofRun; };
    if (basis.Job.trimmed().isEmpty()) {
        PostGLAmount(either(card->UndistributedGL(), indirectAccount), 'D', share);
    } else if (run.PayrollPostOverheadToJC()) {
        // The tax follows the wages to their own account here, and the same share is added to the
        // job, so ledger and job costs stay in step.
        PostGLAmount(basis.Account, 'D', share);
        PostJCAmount(basis, share, 0, true);
    } else {
        PostGLAmount(either(card->DistributedGL(), directAccount), 'D', share);
    }
}

void clsPRDistribution::PostWithholdings() {
    PostGLAmount(card->StateWithholdingAccount(), 'C', card->StateWithholding[ThisCard]());
    // The account takes the employer's part and the employee's in one credit. The first was
    // debited as overhead, the second is part of the wages.
    PostGLAmount(card->StateSUTAccount(), 'C',
                 card->EmployersSUTA[ThisCard]() + card->SUTWithholding[ThisCard]());
    PostGLAmount(card->StateSDIAccount(), 'C',
                 card->EmployersSDI[ThisCard]() + card->SDIWithholding[ThisCard]());
    // One posting for the payroll; a void has its own.
    const Detail detail = direction == Post ? OfPayroll : OfEmployee;
    PostGLAmount(run.PayrollCashAccount(), 'C', card->NetPay(), detail);
    PostGLAmount(run.PayrollFedWHAccount(), 'C', card->FederalWithholding[ThisCard](), detail);
    PostGLAmount(run.PayrollFICAWHAccount(), 'C', card->FICAWithholding[ThisCard](), detail);
    PostGLAmount(run.PayrollMedicareWHAccount(), 'C', card->MedicareWithholding[ThisCard](), detail);
    PostGLAmount(run.Payroll401KWHAccount(), 'C', card->x401k[ThisCard](), detail);
    PostGLAmount(run.PayrollEmployersFICALiabilityAccount(), 'C', card->EmployersFICA[ThisCard](), detail);
    PostGLAmount(run.PayrollEmployersMedicareLiabilityAccount(), 'C', card->EmployersMedicare[ThisCard](),
                 detail);
    PostGLAmount(run.PayrollEmployersFUTLiabilityAccount(), 'C', card->EmployersFUTA[ThisCard](), detail);
}

void clsPRDistribution::PostGLAmount(int account, char side, Money amount, Detail detail) {
    if (account == 0) return; // what needs one has been checked, and the balance tells the rest
    // Counted before the sign is turned, so a void is checked in the same way as a posting.
    balance += side == 'D' ? amount : -amount;
    QString description = detail == OfEmployee && ControlInfo().DetailPayrollPostings()
                              ? QStringLiteral("Employee ") + employee->FullName()
                              : QStringLiteral("Payroll - ") + DateText(run.PostDate());
    if (direction == Void) description.prepend(QStringLiteral("Void "));
    // A void stays on the same side with a negative amount: a debit of 100.00 is taken back as a
    // debit of -100.00.
    ledger.Gather(account, side, direction == Void ? -amount : amount, description);
}

// A void takes them from where they lie, whatever has been chosen since.
bool clsPRDistribution::AreCostsInDetail() const {
    const bool isChosen = ControlInfo().DetailPayrollPostings();
    if (direction == Post) return isChosen;
    // Looks for the two pairs of vendor and invoice under which PostJCAmount files costs, so both
    // places must change together. The result is 1 if a row lies under the employee, 0 if there
    // are only rows of the payroll, and null if there are none; then the present setting decides.
    const Value found = CompanyDatabase().QueryValue(
        QStringLiteral(R"(SELECT max(Vendor = ?2) FROM "JC Payments" WHERE "Check number" = ?1 )"
                       R"(AND (Vendor, Invoice) IN (VALUES (?2, ?3), ('PAYROL', ?4)))"),
        {card->Check(), employee->Employee(), FormatKey(QString::number(card->Check()), 10),
         FormatKey(QString::number(run.Process()), 10)});
    return found.IsNull() ? isChosen : found.ToInt() != 0;
}

void clsPRDistribution::PostJCAmount(const Basis& cost, Money amount, double hours, bool isOverhead) {
    if (cost.Job.trimmed().isEmpty() || amount.IsZero()) return;
    // Only the employer's taxes can go to the category set aside for overhead; wages and pay items
    // keep their own.
    const bool ownCategory = isOverhead && run.PayrollUseJCOverheadCategory();
    const QString name =
        inDetail ? employee->FullName() : QStringLiteral("Payroll - ") + DateText(run.PostDate());
    clsJCDetail detail;
    detail.AddNew();
    detail.Job = cost.Job;
    detail.Category = ownCategory ? run.PayrollOverheadPostingCategory() : cost.Category;
    detail.Class = ownCategory ? run.PayrollOverheadPostingClass() : cost.Class;
    // A category that was deleted since takes nothing back.
    if (direction == Void && !clsJCCategory().Read("=", detail.Job(), detail.Category())) return;
    // Must be set before the row is looked up below, as the class is part of its key.
    if (detail.Class().trimmed().isEmpty()) detail.Class = "L";
    detail.Vendor = inDetail ? employee->Employee() : QStringLiteral("PAYROL");
    detail.Invoice = QString::number(inDetail ? card->Check() : run.Process());
    detail.Name = direction == Void ? QStringLiteral("Void ") + name : name;
    detail.InvoiceDate = date;
    detail.ProcessingDate = date;
    detail.ReadOnly = true;
    detail.Amount = direction == Void ? -amount : amount;
    detail.Hours = direction == Void ? -hours : hours;
    clsJCDetail before;
    // Has to be read before the posting, which may change the row and its mark for printing.
    const bool awaitsPrint = before.Read("=", detail.Job(), detail.Category(), detail.Class(),
                                         detail.Vendor(), detail.Invoice()) &&
                             before.ToPrint();
    // Keeps the amount as it was posted, while the detail carries the negative one.
    if (direction == Void)
        Voided.append({cost.Job, detail.Category(), detail.Class(), detail.Name(), amount});
    // The sign is already turned here, so a void is noted as a negative amount.
    if (Billed) Billed->Note(detail);
    if (!detail.Post(card->Check()))
        Abandon(QStringLiteral("Job %1 in the pay of %2 has no category.  Nothing was posted.")
                    .arg(cost.Job.trimmed(), employee->FullName()));
    // A row that was already waiting for print keeps its mark, so that what was posted to it
    // before the void still gets reported.
    if (direction == Void && !awaitsPrint && detail.Amount()) { // a void has a report of its own
        detail.ToPrint = false;
        detail.Save();
    }
}

void clsPRDistribution::PrintPRAuditTrails(const clsPRHistory& run) {
    const QString title =
        QStringLiteral("Payroll Process Checks, Batch ") + QString::number(run.Process()).right(3);
    // The title shows the last three digits of the process, so 2010123 becomes batch 123.
    PrintJobCosts(title);
    // The date is worked out as the constructor does it, since the batch is looked for under the
    // date of its entries.
    EndGLBatch({.Source = "PR", .Date = PostingDate(run, Post), .ReportTitle = title, .Caption = Title});
}

void clsPRDistribution::PrintVoided(const clsPRHistory& run, const QList<VoidedCost>& costs) {
    const QString title = QStringLiteral("Payroll Void Checks");
    // A check without job costs gets no job report, but its ledger batch is still ended below.
    if (!costs.isEmpty()) {
        clsReport report;
        InitReport(report, QStringLiteral("prvoidjc.rpt"));
        report.Formulas("ReportTitle", title);
        // The table belongs to the report, so the lines must be saved before Action prints them.
        auto& line = report.WorkTable<clsPRVoidedCost>();
        int number = 0;
        for (const VoidedCost& cost : costs) {
            line.AddNew();
            line.Number = ++number;
            line.Job = cost.Job;
            line.Category = cost.Category;
            line.Class = cost.Class;
            line.Name = cost.Name;
            line.Amount = cost.Amount;
            line.Save();
        }
        report.Destination = clsReport::Printer;
        report.Action();
    }
    EndGLBatch({.Source = "PR", .Date = PostingDate(run, Void), .ReportTitle = title, .Caption = Title});
}
