#include "pr/clsPRDistribution.h"

#include "gl/GLReports.h"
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

namespace {

const QString Title = QStringLiteral("Payroll Postings");

QDate PostingDate(const clsPRHistory& run, clsPRDistribution::Direction direction) {
    ControlInfo().Read();
    const QDate open = ControlInfo().EarliestGLPostingDate();
    return direction == clsPRDistribution::Post ? std::max(run.PostDate(), open) : run.PostDate();
}

} // namespace

clsPRDistribution::clsPRDistribution(const clsPRHistory& run, Direction direction)
    : run(run), direction(direction), date(PostingDate(run, direction)),
      ledger("PR", date, QStringLiteral("PR %1").arg(run.Process())) {}

void clsPRDistribution::PostPayroll(bool isHandwritten) {
    clsPRTimeCardHeader cards;
    clsPREmployee paid;
    for (clsPRTimeCardHeader& check : Each(cards, "ByProcess", run.Process())) {
        if (!paid.Read("=", check.Employee()))
            Refuse(QStringLiteral("Employee %1 is no longer on file.  Nothing was posted.")
                       .arg(check.Employee().trimmed()));
        PostEmployee(paid, check);
    }
    if (!isHandwritten) clsPRDeduction().EndOneTimeItems(run);
}

void clsPRDistribution::PostEmployee(const clsPREmployee& of, clsPRTimeCardHeader& check) {
    if (check.Check() == 0 || check.Posted() == (direction == Post)) return;
    employee = &of;
    card = &check;
    balance = Money();
    PayrollAccounts accounts(run);
    accounts.Check(*employee, *card);
    if (!accounts.Missing().isEmpty())
        RefuseMissing(QStringLiteral("Nothing was posted, since these amounts have no General Ledger posting "
                                     "account:\n\n") +
                      accounts.Missing().join(u'\n'));
    card->Posted = direction == Post;
    card->Save();

    QList<Basis> bases = PostWages();
    PostPayItems(bases);
    PostOverhead(bases);
    PostWithholdings();
    if (balance)
        Refuse(QStringLiteral(
                   "The pay of %1 differs by %2 from what is withheld and paid out.  Have pay items been "
                   "changed since it was calculated?  Nothing was posted.")
                   .arg(employee->FullName(), balance.ToText()));
}

void clsPRDistribution::Refuse(const QString& reason) const {
    Abandon(reason, Title, ExclamationIcon);
}

// A void needs what the check was posted with.
void clsPRDistribution::RefuseMissing(const QString& reason) const {
    Refuse(direction == Post
               ? reason
               : reason + QStringLiteral("\n\nThe check can be voided once that is on file again."));
}

QList<clsPRDistribution::Basis> clsPRDistribution::PostWages() {
    QList<Basis> bases;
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
    if (undistributed) bases << Basis{{}, {}, {}, 0, undistributed};
    return bases;
}

void clsPRDistribution::PostPayItems(QList<Basis>& bases) {
    clsPRDeductionDetail details;
    clsPRDeduction item;
    for (clsPRDeductionDetail& detail : Each(details, "PrimaryKey", card->Employee(), card->Process())) {
        if (!item.Read("=", detail.Deduction(), detail.State()))
            RefuseMissing(QStringLiteral("Pay item %1 of %2 is no longer on file.  Nothing was posted.")
                              .arg(detail.Deduction().trimmed(), employee->FullName()));
        const bool isDeduction = item.Func() == u"MD", isPay = item.Func() == u"MP";
        if (item.IsPostedWithTax()) continue;
        for (const clsPRDeductionPosting& posting : detail.Postings()) {
            const Money amount = posting.Amount();
            const Basis basis{posting.Job(), posting.Category(), posting.Class(), posting.DebitAccount(),
                              isDeduction ? -amount : amount};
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
    if (total != taxable)
        AppMsgBox(
            QStringLiteral(
                "Postings for employee %1 may not balance.\n\nTaxable pay = %2\nBasis for overhead "
                "calculations = %3\nDifference = %4\n\nPlease carefully review your audit trail "
                "reports.")
                .arg(employee->FullName(), taxable.ToText(), total.ToText(), (taxable - total).ToText()),
            ExclamationIcon, Title);
    if (bases.isEmpty()) bases << Basis{};

    for (const auto& [tax, direct, indirect] : EmployersTaxes(run, *card)) {
        Money pay, posted;
        for (qsizetype i = 0; i < bases.size(); ++i) {
            pay += bases[i].Pay;
            Money share = tax - posted; // the last one takes what is left
            if (i + 1 < bases.size())
                share = taxable ? tax.Times(pay.ToDouble() / taxable.ToDouble()) - posted : Money();
            posted += share;
            PostOverheadShare(bases[i], direct, indirect, share);
        }
    }
}

void clsPRDistribution::PostOverheadShare(const Basis& basis, int directAccount, int indirectAccount,
                                          Money share) {
    const auto either = [](int own, int ofRun) { return own ? own : ofRun; };
    if (basis.Job.trimmed().isEmpty()) {
        PostGLAmount(either(employee->UndistributedGL(), indirectAccount), 'D', share);
    } else if (run.PayrollPostOverheadToJC()) {
        PostGLAmount(basis.Account, 'D', share);
        PostJCAmount(basis, share, 0, true);
    } else {
        PostGLAmount(either(employee->DistributedGL(), directAccount), 'D', share);
    }
}

void clsPRDistribution::PostWithholdings() {
    PostGLAmount(card->StateWithholdingAccount(), 'C', card->StateWithholding[ThisCard]());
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
    balance += side == 'D' ? amount : -amount;
    QString description = detail == OfEmployee && ControlInfo().DetailPayrollPostings()
                              ? QStringLiteral("Employee ") + employee->FullName()
                              : QStringLiteral("Payroll - ") + DateText(run.PostDate());
    if (direction == Void) description.prepend(QStringLiteral("Void "));
    ledger.Gather(account, side, direction == Void ? -amount : amount, description);
}

void clsPRDistribution::PostJCAmount(const Basis& cost, Money amount, double hours, bool isOverhead) {
    if (cost.Job.trimmed().isEmpty() || amount.IsZero()) return;
    const bool ownCategory = isOverhead && run.PayrollUseJCOverheadCategory();
    const bool inDetail = ControlInfo().DetailPayrollPostings();
    const QString name =
        inDetail ? employee->FullName() : QStringLiteral("Payroll - ") + DateText(run.PostDate());
    clsJCDetail detail;
    detail.AddNew();
    detail.Job = cost.Job;
    detail.Category = ownCategory ? run.PayrollOverheadPostingCategory() : cost.Category;
    detail.Class = ownCategory ? run.PayrollOverheadPostingClass() : cost.Class;
    // A category that was deleted since takes nothing back.
    if (direction == Void && !clsJCCategory().Read("=", detail.Job(), detail.Category())) return;
    if (detail.Class().trimmed().isEmpty()) detail.Class = "L";
    detail.Vendor = inDetail ? employee->Employee() : QStringLiteral("PAYROL");
    detail.Invoice = QString::number(inDetail ? card->Check() : run.Process());
    detail.Name = direction == Void ? QStringLiteral("Void ") + name : name;
    detail.InvoiceDate = date;
    detail.ProcessingDate = date;
    detail.ReadOnly = true;
    detail.Amount = direction == Void ? -amount : amount;
    detail.Hours = direction == Void ? -hours : hours;
    if (!detail.Post(card->Check()))
        Refuse(QStringLiteral("Job %1 in the pay of %2 has no category.  Nothing was posted.")
                   .arg(cost.Job.trimmed(), employee->FullName()));
}

void clsPRDistribution::PrintPRAuditTrails(const clsPRHistory& run, Direction direction) {
    const QString title = direction == Void ? QStringLiteral("Payroll Void Checks")
                                            : QStringLiteral("Payroll Process Checks, Batch") +
                                                  QString::number(run.Process()).right(3);
    PrintJobCosts(title);
    EndGLBatch({.Source = "PR", .Date = PostingDate(run, direction), .ReportTitle = title, .Caption = Title});
}
