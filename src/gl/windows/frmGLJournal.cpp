#include "gl/windows/frmGLJournal.h"

#include "gl/GLLibrary.h"
#include "jc/JCLibrary.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCJob.h"
#include "jc/windows/QuickAdd.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include "shared/window/PickList.h"
#include "shared/window/Selection.h"
#include "shell/windows/Shell.h"

namespace {

// The key of a journal posting that waits for processing; 0: none chosen.
int PickJournalPosting() {
    QList<QStringList> rows;
    for (const Values& row : CompanyDatabase().Query(
             QStringLiteral(R"(SELECT "Posting date", Account, Amount, Description, Reference, Key )"
                            R"(FROM "GL Postings" WHERE Source = 'GJ' ORDER BY Key)")))
        rows << QStringList{DateText(row[0].ToDate()), row[1].ToText(), row[2].ToMoney().ToText(),
                            row[3].ToText(),           row[4].ToText(), row[5].ToText()};
    return PickRow(QStringLiteral("General Ledger Pick List"),
                   {"Date", "Account", "Amount", "Description", "Reference", "Key"}, rows)
        .value(5)
        .toInt();
}

} // namespace

frmGLJournal::frmGLJournal() : EntryWindow(QStringLiteral("General Journal")) {
    DeleteQuestion = QStringLiteral("Delete this Posting?");
    StartsAt = &Account;
    Posting.PostingDate = ControlInfo().SysDate();
    Date.Refresh();
    Date.IfBlank(ProcessingDate).Hint([this] {
        return QStringLiteral("Enter date or press Tab for %1.").arg(Posting.PostingDate.Text());
    });
    Account.Hint("Click the down arrow to see list of accounts.").Changed([this] { ShowAccount(); });
    Amount.Keys(KeyFilter::SignedAmount)
        .Hint("You may append C or D to the amount to indicate Credit or Debit.")
        .Changed([this] { typedDebit.reset(); })
        .As([this](const QString& typed) { return SignedText(typed); })
        .Check([this] {
            ShowBalances();
            return true;
        });
    SetUpJobFields();
    btnChange = Button("btnChange", QStringLiteral("C&hange"), [this] { Change(); });
    Button("btnCalculator", QStringLiteral("Calc&ulator"), ShowCalculator);
    btnSave->setStatusTip(QStringLiteral("Save this Journal Entry and begin another"));
    btnCancel->setStatusTip(QStringLiteral("Cancel this transaction and begin another"));
    btnDelete->setStatusTip(QStringLiteral("Delete this Journal Entry"));
    btnExit->setStatusTip(QStringLiteral("Return to the General Ledger Menu"));
    ShowProof();
    btnChange->setEnabled(clsGLPosting().RecordCount(QStringLiteral("GJ")) > 0);
}

void frmGLJournal::SetUpJobFields() {
    Job.List(Codes::Jobs).ShowName().Changed([this] { Category.Enable(!Job.IsBlank()); }).Check([this] {
        return CheckJob();
    });
    Category
        .List(Codes::Categories,
              [this] {
                  CodeContext ofJob;
                  ofJob.Job = Job.Text();
                  return ofJob;
              })
        .ShowName()
        .Check([this] { return CheckCategory(); });
    Class.Bind([this] { return CostClassName(Posting.Class()); },
               [this](const QString& name) { Posting.Class = name.left(1); });
    Class.Clear();
    Vendor.List(Codes::Vendors).ShowName();
}

void frmGLJournal::EnableEntry(bool isOpen) {
    EntryWindow::EnableEntry(isOpen);
    Category.Enable(isOpen && !Job.IsBlank());
}

// What was typed with C or D, or called up, stays on its side when another account is chosen.
QString frmGLJournal::SignedText(const QString& typed) {
    if (typed.trimmed().isEmpty()) return {};
    const QString side = typed.trimmed().right(1).toUpper();
    if (side == u"C" || side == u"D") typedDebit = side == u"D" ? AtoC(typed) : -AtoC(typed);
    return SignedAmount(typed, Known.NormalBalance()).ToText();
}

Money frmGLJournal::OnNormalSide(Money debit) const {
    return Known.NormalBalance() == u"C" ? -debit : debit;
}

void frmGLJournal::ShowAccount() {
    if (!Known.IsGLPostingAccount(Account.Text())) Known.AddNew();
    if (typedDebit && Known.Account()) {
        Posting.Amount = OnNormalSide(*typedDebit);
        Amount.Refresh();
    }
    Contra.SetText(Known.IsContra() ? QStringLiteral("(Contra account)") : QString());
    ShowBalances();
}

void frmGLJournal::ShowBalances() {
    const bool isKnown = Known.Account() != 0;
    const Money posted = Known.Balance(0)();
    Posted.SetText(isKnown ? posted.ToText() : QString());
    After.SetText(isKnown ? (posted + Amount.Amount()).ToText() : QString());
}

void frmGLJournal::ShowProof() {
    Debits.SetAmount(Journal.DebitTotal());
    Credits.SetAmount(Journal.CreditTotal());
    Proof.SetAmount(Journal.Proof());
}

bool frmGLJournal::CheckJob() {
    clsJCJob job;
    if (!Job.IsBlank() && !job.Read("=", Job.Text())) {
        if (Message(QStringLiteral("That job is not in Job Cost.\nDo you want to add it now?"),
                    YesNo | QuestionIcon) != AnswerYes ||
            !frmAddJob(Job.Text()).Run())
            return false;
        Job.Refresh();
    }
    if (clsJCCategory known; !Category.IsBlank() && !known.Read("=", Job.Text(), Category.Text()))
        Category.SetText({});
    return true;
}

bool frmGLJournal::CheckCategory() {
    clsJCCategory category;
    if (Category.IsBlank() || category.Read("=", Job.Text(), Category.Text())) return true;
    if (Message(QStringLiteral("That category is not in %1.\nDo you want to add it now?")
                    .arg(Job.Text().trimmed()),
                YesNo | QuestionIcon) != AnswerYes ||
        !frmAddCat(Job.Text(), Category.Text()).Run())
        return false;
    Category.Refresh();
    return true;
}

Entry& frmGLJournal::Field(JournalField field) {
    switch (field) {
    case JournalField::Date:
        return Date;
    case JournalField::Amount:
        return Amount;
    case JournalField::Job:
        return Job;
    case JournalField::Category:
        return Category;
    case JournalField::Class:
        return Class;
    case JournalField::Vendor:
        return Vendor;
    case JournalField::Invoice:
        return Invoice;
    case JournalField::Account:
    case JournalField::None:
        break;
    }
    return Account;
}

bool frmGLJournal::SaveEntry() {
    if (!AreOnFile(Job.Text(), Category.Text())) { // deleted meanwhile
        (clsJCJob().Read("=", Job.Text()) ? Category : Job).Focus();
        return false;
    }
    JournalField wrong = JournalField::None;
    if (Journal.Save(wrong)) {
        btnChange->setEnabled(true);
        return true;
    }
    Date.Refresh(); // the check may have moved it into the open month
    if (wrong != JournalField::None) Field(wrong).Focus();
    return false;
}

bool frmGLJournal::DeleteEntry() {
    const bool isLast = clsGLPosting().RecordCount(QStringLiteral("GJ")) == 1;
    if (Message(DeleteQuestion, YesNo | QuestionIcon) != AnswerYes || !Journal.Delete()) return false;
    btnChange->setEnabled(!isLast);
    return true;
}

void frmGLJournal::CancelEntry() {
    Journal.Cancel();
}

// The next line of a journal entry begins with the date, description and reference of the one before. It reads nothing:
// whatever happens to the books between two lines, the window stays for the other one.
void frmGLJournal::ClearEntry() {
    typedDebit.reset();
    EntryWindow::ClearEntry();
    for (Entry* kept : {&Date, &Description, &Reference}) kept->Refresh();
    Class.SetText(QStringLiteral("Other"));
    ShowAccount();
    ShowProof();
}

void frmGLJournal::Change() {
    if (!MayUse()) return;
    if (IsChanged() && Message(CancelQuestion, YesNo | QuestionIcon) != AnswerYes) return;
    const int key = PickJournalPosting();
    if (key == 0 || !Journal.Load(key)) return;
    typedDebit.reset();
    ShowFields();
    ShowAccount();
    if (Known.Account()) typedDebit = OnNormalSide(Posting.Amount());
    EnableEntry(true);
    SetFound(true);
    SetChanged(false);
    Amount.Focus();
}

bool frmGLJournal::MayClose() {
    if (!EntryWindow::MayClose()) return false;
    if (Journal.Proof().IsZero() ||
        (AskCarefully(
             QStringLiteral("Debit and credit postings are not in balance.  Do you wish to exit?")) &&
         SupervisorOverride()))
        return true;
    NextEntry(); // the one at hand has been given up
    return false;
}

// All lines of an entry bear its date.
bool frmGLJournal::HoldsEntry() {
    return EntryWindow::HoldsEntry() || !Journal.Proof().IsZero();
}

void frmGLJournal::DateMoved(const QDate&) {
    Propose(Date, Date.Date()); // that of the entry before, perhaps
}

static const Command journal("mnuGLJournal", [] { OpenWindow<frmGLJournal>(); });
