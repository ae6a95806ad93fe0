#include "gl/GLJournal.h"

#include "gl/GLBatch.h"
#include "gl/GLChart.h"
#include "gl/clsGLAccount.h"
#include "jc/clsJCCategory.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"

namespace {

const QString Title = QStringLiteral("General Journal");

JournalField Refuse(const QString& reason, JournalField field) {
    AppMsgBox(reason, InformationIcon, Title);
    return field;
}

bool Ask(const QString& question, int flags = 0) {
    return AppMsgBox(question, YesNo | QuestionIcon | flags, Title) == AnswerYes;
}

// What others have processed meanwhile is history, and what the bank's statement has is not undone behind its back.
void RequireChangeable(const clsGLPosting& posting, bool isDeleted) {
    clsGLPosting stored;
    if (!stored.Read("=", posting.Key()))
        Abandon(QStringLiteral("This posting was processed or deleted meanwhile.  Nothing was changed."
                               "\nTo correct it, press Cancel and enter a new posting."),
                Title);
    if (stored.Cleared() != 1 ||
        (!isDeleted && stored.Account() == posting.Account() && stored.Amount() == posting.Amount()))
        return;
    Abandon(QStringLiteral("You can't delete this posting of %1, or change its account or amount, because it "
                           "has cleared the bank.\nIf it was marked by mistake, select \"Previous\" in the "
                           "bank reconciliation and remove the mark first.")
                .arg(stored.Amount().ToText()),
            Title);
}

} // namespace

bool GeneralJournal::Load(int key) {
    if (key <= 0) return false;
    if (key == Posting.Key()) return true;
    auto wanted = std::make_unique<HeldLock>();
    QString reason;
    if (!wanted->Take(QStringLiteral("M03S1F01"), QString::number(key), {}, &reason)) {
        AppMsgBox(reason, InformationIcon, Title);
        return false;
    }
    lock = std::move(wanted);
    if (!IsLoaded()) before.Assign(Posting);
    if (!Posting.Read("=", key)) {
        Cancel();
        return false;
    }
    storedSide = Posting.NormalBalance();
    storedAmount = Posting.Amount();
    return true;
}

bool GeneralJournal::Save(JournalField& wrong) {
    wrong = Check();
    if (wrong != JournalField::None) return false;
    clsGLAccount account;
    account.IsGLPostingAccount(Posting.Account());
    if (!enteredAt.isValid()) enteredAt = QDateTime::currentDateTime();
    Posting.Source = "GJ";
    Posting.Sequence = account.Sequence(); // processing finds the account by both numbers
    if (!IsLoaded()) Posting.Cleared = 0;
    Posting.EnteredBy = Session().User;
    Posting.EnteredAt = enteredAt;
    const bool saved = RunInTransaction(CompanyDatabase(), Title, [this] {
        if (IsLoaded()) RequireChangeable(Posting, false);
        if (!CheckPostingDate(Posting.PostingDate(), Title) ||
            !Posting.SaveMoved(IsLoaded() ? Posting.BookMark() : 0))
            throw Abandoned{};
    });
    if (!saved) return false;
    Count(storedSide, storedAmount, -1);
    Count(account.NormalBalance(), Posting.Amount(), 1);
    BeginNext();
    return true;
}

bool GeneralJournal::Delete() {
    if (!IsLoaded() || !RunInTransaction(CompanyDatabase(), Title, [this] {
            RequireChangeable(Posting, true);
            if (!Posting.Delete()) throw Abandoned{};
        }))
        return false;
    Count(storedSide, storedAmount, -1);
    Cancel();
    return true;
}

void GeneralJournal::Cancel() {
    if (IsLoaded()) Posting.Assign(before);
    BeginNext();
}

void GeneralJournal::BeginNext() {
    const QDate date = Posting.PostingDate();
    const QString description = Posting.Description(), reference = Posting.Reference();
    Posting.AddNew();
    Posting.PostingDate = date;
    Posting.Description = description;
    Posting.Reference = reference;
    storedAmount = {};
    lock.reset();
}

void GeneralJournal::Count(const QString& normalBalance, Money amount, int sign) {
    const bool isDebit = (normalBalance == u"D") == (amount >= Money());
    (isDebit ? debit : credit) += sign > 0 ? amount.Abs() : -amount.Abs();
}

JournalField GeneralJournal::Check() {
    ControlInfo().Read();
    if (const QDate earliest = ControlInfo().EarliestGLPostingDate(); Posting.PostingDate() < earliest) {
        QString question = QStringLiteral("The earliest possible processing date is %1.\nUse that date?")
                               .arg(DateText(earliest));
        const bool isLastYears = Posting.PostingDate() < FiscalYearMonth(0);
        if (isLastYears)
            question +=
                QStringLiteral("\n\nFor last year's income and expenses, see \"The accountant's entries "
                               "for last year\" in the help.");
        if (!Ask(question, isLastYears ? SecondButtonDefault : 0)) return JournalField::Date;
        Posting.PostingDate = earliest;
    }
    if (!IsYearRight(Posting.PostingDate(), Title)) return JournalField::Date;
    if (Posting.Account() == 0)
        return Refuse(QStringLiteral("Please enter an account number before saving this posting."),
                      JournalField::Account);
    if (clsGLAccount account; !account.IsGLPostingAccount(Posting.Account()))
        return Refuse(
            QStringLiteral("%1 is not a valid posting account.\nPlease select a valid account number.")
                .arg(Posting.Account()),
            JournalField::Account);
    if (Posting.Amount().IsZero())
        return Refuse(QStringLiteral("Please enter an amount."), JournalField::Amount);
    return CheckJobFields();
}

JournalField GeneralJournal::CheckJobFields() {
    const bool category = !Posting.Category().isEmpty(), vendor = !Posting.Vendor().isEmpty(),
               invoice = !Posting.Invoice().isEmpty();
    if (Posting.Job().isEmpty()) {
        if ((category || vendor || invoice) &&
            Ask(QStringLiteral("You entered some of the information necessary for a job posting, but not "
                               "all.\nDo you want to create a Job Cost Posting?"),
                SecondButtonDefault))
            return JournalField::Job;
        Posting.Category = Posting.Vendor = Posting.Invoice = QString();
        return JournalField::None;
    }
    const auto missing = [](const char* what, JournalField field) {
        return Refuse(QStringLiteral("You have entered a job number.\nIf you intend to create a Job Cost "
                                     "posting, please %1.")
                          .arg(QLatin1String(what)),
                      field);
    };
    if (clsJCCategory known; !category || !known.Read("=", Posting.Job(), Posting.Category()))
        return missing("select a category", JournalField::Category);
    if (Posting.Class().isEmpty()) return missing("select a class", JournalField::Class);
    if (!vendor) return missing("select a vendor", JournalField::Vendor);
    if (!invoice) return missing("enter an Invoice number", JournalField::Invoice);
    return JournalField::None;
}
