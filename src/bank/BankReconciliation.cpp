#include "bank/BankReconciliation.h"

#include "ap/APPosting.h"
#include "ap/clsAPCheck.h"
#include "ap/clsAPVendor.h"
#include "ar/clsARCustomer.h"
#include "ar/clsARReceipt.h"
#include "gl/GLArchive.h"
#include "gl/GLBatch.h"
#include "gl/clsGLAccount.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRTimeCardHeader.h"
#include "shared/Messages.h"
#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"
#include <QDir>
#include <QFileInfo>
#include <list>
#include <optional>

namespace {

const QString Title = QStringLiteral("Bank Reconciliation");
constexpr int MostArchives = 10; // that can be attached at once

// The checks and receipts of the other modules as items, and their marks back.
class BankSources {
public:
    explicit BankSources(int cashAccount) : cashAccount(cashAccount) {}
    std::optional<BankItem> Read(int list, const QString& source, int key) {
        return list == BankReconciliation::Deposits ? Receipt(key)
               : source == u"PR"                    ? PayrollCheck(key)
                                                    : PayablesCheck(key);
    }
    void Store(int list, const BankItem& item) {
        const bool cleared = item.Mark == BankMark::Cleared;
        if (list == BankReconciliation::Deposits) {
            receipt.SetCleared(cashAccount, cleared);
            Stored(receipt.Save());
        } else if (item.Source == u"PR") {
            for (clsPRTimeCardHeader& each : Each(card, "ByCheck", item.Key)) {
                each.Cleared = cleared;
                Stored(each.Save());
            }
        } else {
            check.Cleared = cleared;
            Stored(check.Save());
        }
    }

private:
    static void Stored(bool done) {
        if (!done) throw Abandoned{};
    }
    static BankItem Made(int key, const QDate& date, Money amount, bool cleared, const char* source) {
        BankItem item;
        item.Key = key;
        item.Date = date;
        item.Amount = amount;
        item.Mark = item.Stored = cleared ? BankMark::Cleared : BankMark::None;
        item.Source = QString::fromLatin1(source);
        item.Name = QStringLiteral("Void");
        return item;
    }
    std::optional<BankItem> PayablesCheck(int number) {
        if (!check.Read("=", number)) return {};
        BankItem item = Made(number, check.CheckDate(), check.Amount(), check.Cleared(), "AP");
        item.CashAccount = check.CashAccount();
        if (!check.Vendor().isEmpty())
            item.Name = NameOf(vendors, check.Vendor(), [this] {
                return vendor.Read("=", check.Vendor()) ? vendor.Name() : QString();
            });
        return item;
    }
    // A voided check's number may have been used again. One that was recorded in payroll only has never
    // passed through the bank.
    std::optional<BankItem> PayrollCheck(int number) {
        std::optional<BankItem> item;
        for (const clsPRTimeCardHeader& each : Each(card, "ByCheck", number)) {
            const bool isPaid = !each.TotalPay().IsZero();
            if (item && !isPaid) continue;
            if (run.Process() != each.Process() && !run.Read("=", each.Process())) run.AddNew();
            if (isPaid && !each.Posted() && run.StartingCheck()) continue;
            item = Made(number, each.CheckDate(), each.NetPay(), each.Cleared(), "PR");
            item->InLedger = each.Posted();
            item->CashAccount = run.PayrollCashAccount();
            if (isPaid)
                item->Name = NameOf(employees, each.Employee(), [&] {
                    return employee.Read("=", each.Employee()) ? employee.FullName() : QString();
                });
        }
        return item;
    }
    std::optional<BankItem> Receipt(int number) {
        if (!receipt.Read("=", number)) return {};
        // Its invoices may have brought money into other accounts too.
        const std::map<int, Money> parts = receipt.CashAccounts();
        const auto part = parts.find(cashAccount);
        BankItem item = Made(number, receipt.DepositDate(),
                             parts.size() < 2 || part == parts.end() ? receipt.Amount() : part->second,
                             receipt.IsCleared(cashAccount), "");
        item.InLedger = receipt.Applied();
        if (!receipt.Voided())
            item.Name = NameOf(customers, receipt.Customer(), [this] {
                return customer.Read("=", receipt.Customer()) ? customer.Name() : QString();
            });
        return item;
    }
    template <class Find>
    static QString NameOf(QHash<QString, QString>& known, const QString& code, const Find& find) {
        QString& name = known[code];
        if (name.isEmpty()) name = find();
        if (name.isEmpty()) name = code.trimmed(); // whose name was deleted since
        return name;
    }

    const int cashAccount;
    clsAPCheck check;
    clsPRTimeCardHeader card;
    clsPRHistory run;
    clsARReceipt receipt;
    clsAPVendor vendor;
    clsPREmployee employee;
    clsARCustomer customer;
    QHash<QString, QString> vendors, employees, customers;
};

[[noreturn]] void Abandon(const QString& reason) {
    ::Abandon(reason, Title, ExclamationIcon);
}

[[noreturn]] void RefuseChanged(const BankItem& item, const QString& what) {
    Abandon(QStringLiteral("Nothing was saved.  %1, %2 for %3, has been changed or cleared since you "
                           "began.\nPlease check the items again.")
                .arg(what, item.Name.isEmpty() ? DateText(item.Date) : item.Name, item.Amount.ToText()));
}

// The items cleared by a reconciliation, as its report reads them.
class clsBankItem : public Record {
public:
    explicit clsBankItem(Database& database) : Record(database, "Bank Reconciliation", "clsBankItem") {}

    AutoNumber Line{this, "Line"};
    Field<short> Division{this, "Report division"}; // 1 checks, 2 deposits, 3 journal
    Field<int> Check{this, "Check"};
    Field<QDate> Date{this, "Date"};
    Field<Money> Amount{this, "Amount"};
    Field<QString> Source{this, "Source", 2};
    Field<QString> Name{this, "Name", 50};

protected:
    void Describe(TableLayout&) const override {}
};

} // namespace

bool PayFromOneAccount() {
    const int cash = ControlInfo().APCashAccount();
    return cash && cash == ControlInfo().PayrollCashAccount();
}

bool MayHavePayrollBank() {
    return ControlInfo().SeparatePRCheckNumbers() ||
           (ControlInfo().PayrollCashAccount() && !PayFromOneAccount());
}

void MakeBankAccounts() {
    ControlInfo().Read();
    const auto add = [](const char* name, const char* number, int cash, bool payables, bool payroll) {
        clsBankAcct account;
        account.AddNew();
        account.Name = name;
        account.Number = number;
        account.StartingCheck = 1;
        account.EndingCheck = 999999999;
        account.CashAccount = cash;
        account.AP = payables;
        account.PR = payroll;
        account.Save();
    };
    const int cash = ControlInfo().APCashAccount();
    if (!MayHavePayrollBank() || PayFromOneAccount()) return add("Checking account", "", cash, true, true);
    add("Accounts Payable Checking account", "AP Only", cash, true, false);
    add("Payroll Checking account", "PR Only", ControlInfo().PayrollCashAccount(), false, true);
}

bool IsUnchanged(const clsBankAcct& account) {
    clsBankAcct now;
    return now.GoTo(account.BookMark()) &&
           std::equal(now.Fields().begin(), now.Fields().end(), account.Fields().begin(),
                      [](const FieldBase* a, const FieldBase* b) { return a->Get() == b->Get(); });
}

BankReconciliation::BankReconciliation(const clsBankAcct& account) {
    Correct(account);
}

void BankReconciliation::Correct(const clsBankAcct& account) {
    Account.GoTo(account.BookMark());
    // As the user has seen it: a colleague may have finished this statement since.
    Account.CopyFields(account);
    clsGLAccount cash;
    isCreditAccount = cash.IsGLPostingAccount(Account.CashAccount()) && cash.NormalBalance() == u"C";
    if (!gathered) return;
    Items before;
    for (const BankItem& item : items[Journal])
        if (item.IsCharge) before.push_back(item);
    std::erase_if(items[Journal], [](const BankItem& item) { return item.IsCharge; });
    AddStatementCharges();
    for (BankItem& item : items[Journal])
        for (const BankItem& former : before)
            if (item.IsCharge && item.Name == former.Name && item.Amount == former.Amount)
                item.Mark = former.Mark;
}

// Gathering

BankReconciliation::Identity BankReconciliation::IdentityOf(int list, const BankItem& item) {
    return {list, list == Checks ? item.Source : QString(), item.Month, item.Key};
}

bool BankReconciliation::IsDrawnHere(int cashAccount, Field<bool> clsBankAcct::*mark) const {
    int here = 0, best = 0;
    clsBankAcct row;
    for (const clsBankAcct& account : Each(row)) {
        const bool shares = cashAccount && account.CashAccount() == cashAccount;
        const int claim = 2 * shares + (account.*mark)();
        best = std::max(best, claim);
        if (account.BookMark() == Account.BookMark()) here = claim;
    }
    return here == best;
}

bool BankReconciliation::Gather(bool withCleared) {
    ControlInfo().Read();
    Items found[ListCount];
    BankSources sources(Account.CashAccount());
    std::map<std::pair<QString, int>, bool> drawnHere;
    const auto isDrawnHere = [&](const BankItem& item) {
        const auto [known, isNew] = drawnHere.try_emplace({item.Source, item.CashAccount});
        if (isNew)
            known->second =
                IsDrawnHere(item.CashAccount, item.Source == u"PR" ? &clsBankAcct::PR : &clsBankAcct::AP);
        return known->second;
    };
    const auto read = [&](int list, const char* source, const QList<int>& numbers, const QString& task) {
        Progress progress(task, int(numbers.size()));
        const ReadLock together(CompanyDatabase());
        int last = 0;
        for (int number : numbers) {
            if (std::exchange(last, number) != number)
                if (std::optional<BankItem> item = sources.Read(list, QString::fromLatin1(source), number);
                    item &&
                    (list == Deposits ? withCleared || item->Stored == BankMark::None : isDrawnHere(*item)))
                    found[list].push_back(std::move(*item));
            progress.Advance();
        }
    };
    read(Checks, "AP", withCleared ? clsAPCheck().List({}, true) : clsAPCheck().Uncleared(),
         QStringLiteral("Checks"));
    read(Checks, "PR", withCleared ? clsPRTimeCardHeader().List() : clsPRTimeCardHeader().Uncleared(),
         QStringLiteral("Checks"));
    std::stable_sort(found[Checks].begin(), found[Checks].end(),
                     [](const BankItem& a, const BankItem& b) { return a.Key < b.Key; });
    if (IsDrawnHere(Account.CashAccount(), &clsBankAcct::AP))
        read(Deposits, "", clsARReceipt().PaidInto(Account.CashAccount(), withCleared, Account.AP()),
             QStringLiteral("Receipts"));
    if (!GatherJournal(found[Journal], withCleared)) return false;

    std::map<Identity, BankMark> marks;
    for (int list = 0; list < ListCount; ++list)
        for (const BankItem& item : List(list))
            if (item.IsEntry)
                found[list].push_back(item);
            else if (item.IsChanged())
                marks[IdentityOf(list, item)] = item.Mark;
    for (int list = 0; list < ListCount && !marks.empty(); ++list)
        for (BankItem& item : found[list])
            if (const auto mark = marks.find(IdentityOf(list, item)); mark != marks.end())
                item.Mark = mark->second;
    for (int list = 0; list < ListCount; ++list) items[list] = std::move(found[list]);
    if (!std::exchange(gathered, true)) AddStatementCharges();
    return true;
}

static QDate EarliestArchive() {
    QDate earliest = ControlInfo().EarliestGLPostingDate();
    for (const QString& name : QFileInfo(GLArchiveFileName(earliest, true)).dir().entryList(QDir::Files))
        if (const QDate month = MonthOfArchive(name); month.isValid()) earliest = std::min(earliest, month);
    return earliest;
}

QDate BankReconciliation::UsualMonth() const {
    const QDate start = Account.StatementStartDate(), usual = Account.StatementEndDate().addMonths(-6),
                first = start.isValid() ? std::min(start, usual) : usual;
    return {first.year(), first.month(), 1};
}

// What waits is read first: a posting that is processed meanwhile is then found twice, never missed.
bool BankReconciliation::GatherJournal(Items& found, bool withCleared) {
    Items waiting;
    ReadPostings(waiting, {}, withCleared);
    if (!CheckArchivePath()) return false;
    if (!gathered && IsOpenMonthMissing()) {
        const QDate month = ControlInfo().EarliestGLPostingDate();
        AppMsgBox(
            QStringLiteral("The archive of %1 is missing:\n%2.\n\nThe journal postings processed in that "
                           "month are not in the list.")
                .arg(MonthText(month), QDir::toNativeSeparators(GLArchiveFileName(month, true))),
            ExclamationIcon, Title);
    }
    const QDate usual = UsualMonth();
    if (!ReadMonths(found, withCleared ? std::min(usual, EarliestArchive()) : usual,
                    ControlInfo().EarliestGLPostingDate().addMonths(1), withCleared))
        return false;
    found.insert(found.end(), waiting.begin(), waiting.end());
    return true;
}

bool BankReconciliation::ReadMonths(Items& found, const QDate& first, const QDate& end,
                                    bool withCleared) const {
    for (QDate month = first; month < end; month = month.addMonths(1)) {
        if (!QFileInfo::exists(FindFile(GLArchiveFileName(month, true)))) continue;
        const OpenMonthArchive archive(month);
        if (!archive.IsOpen()) return false;
        try {
            const size_t before = found.size();
            ReadPostings(found, month, withCleared);
            for (size_t i = before; i < found.size(); ++i) found[i].IsOlder = month < UsualMonth();
        } catch (const DatabaseError&) { // whose text names the company's own file
            AppMsgBox(QStringLiteral("The journal postings of %1 cannot be read from\n%2.\n\nThe file is "
                                     "damaged or in use, and the reconciliation needs it.")
                          .arg(MonthText(month), QDir::toNativeSeparators(GLArchiveFileName(month, true))),
                      ExclamationIcon, Title);
            return false;
        }
    }
    return true;
}

// Checks and receipts stand for all other postings to the cash account.
void BankReconciliation::ReadPostings(Items& found, const QDate& month, bool withCleared) const {
    const Rows rows = CompanyDatabase().Query(
        QStringLiteral(R"(SELECT Key, "Posting date", Amount, Cleared, Reference, Description )"
                       R"(FROM %1."GL Postings" WHERE Account = ?1 )"
                       R"(AND (Source = 'GJ' OR (%2 AND "Posting date" >= coalesce(?2, ''))) ORDER BY Key)")
            .arg(month.isValid() ? QStringLiteral("archive") : QStringLiteral("main"),
                 QLatin1String(InvoiceLinePostings)),
        {Account.CashAccount(), Account.InvoicesFrom()});
    Progress progress(month.isValid() ? QStringLiteral("General Journal Postings from ") +
                                            QString::fromLatin1(MonthNames[size_t(month.month())])
                                      : QStringLiteral("Unprocessed General Journal Postings"),
                      rows.Count());
    for (const Values& row : rows) {
        progress.Advance();
        BankItem item;
        item.Key = int(row[0].ToInt());
        item.Date = row[1].ToDate();
        item.Amount = isCreditAccount ? -row[2].ToMoney() : row[2].ToMoney();
        const qint64 cleared = row[3].ToInt();
        item.Stored = cleared == 1 || cleared == 2 ? BankMark(cleared) : BankMark::None;
        item.Source = row[4].ToText();
        item.Name = row[5].ToText();
        item.Month = month;
        if (const auto before = early.find(IdentityOf(Journal, item)); before != early.end())
            item.Stored = before->second.Before;
        item.Mark = item.Stored;
        if (withCleared || item.Stored == BankMark::None) found.push_back(std::move(item));
    }
}

// Marks and entries

void BankReconciliation::Toggle(int list, int item) {
    BankMark& mark = items[list][size_t(item)].Mark;
    mark = mark == BankMark::None                         ? BankMark::Cleared
           : mark == BankMark::Cleared && list == Journal ? BankMark::Excluded
                                                          : BankMark::None;
}

void BankReconciliation::AddEntry(const QDate& date, int otherAccount, Money amount,
                                  const QString& description, const QString& reference) {
    BankItem item;
    item.Key = nextEntry--;
    item.IsEntry = true;
    item.Date = date;
    item.Amount = amount;
    item.Source = reference;
    item.Name = description;
    item.OtherAccount = otherAccount;
    items[Journal].push_back(std::move(item));
}

QDate OpenDate(const QDate& wanted) {
    const clsControlInfo& information = ControlInfo();
    const QDate open = information.EarliestGLPostingDate(), today = information.SysDate();
    return wanted >= open ? wanted : information.IsInGLOpenMonth(today) == 1 ? today : open;
}

void BankReconciliation::AddStatementCharges() {
    const auto add = [this](Money amount, int account, const char* what) {
        if (amount.IsZero()) return;
        AddEntry(OpenDate(Account.StatementEndDate()), account, amount,
                 QStringLiteral("Bank acct %1 %2").arg(Account.Number(), QLatin1String(what)).simplified(),
                 QStringLiteral("Reconcile"));
        items[Journal].back().Mark = BankMark::Cleared;
        items[Journal].back().IsCharge = true;
    };
    add(-Account.ServiceCharge(), Account.ServiceChargeAccount(), "service charge");
    add(Account.Interest(), Account.InterestAccount(), "interest");
}

bool BankReconciliation::HasChanges() const {
    for (const Items& list : items)
        for (const BankItem& item : list)
            if (item.IsCharge ? item.Mark != BankMark::Cleared : item.IsEntry || item.IsChanged())
                return true;
    return false;
}

BankReconciliation::Sums BankReconciliation::Totals() const {
    Sums sums;
    for (int list = 0; list < ListCount; ++list)
        for (const BankItem& item : List(list)) {
            const int sign = (item.Mark == BankMark::Cleared) - (item.Stored == BankMark::Cleared);
            if (sign == 0) continue;
            const Money amount = sign > 0 ? item.Amount : -item.Amount;
            if (list == Checks)
                sums.Credits += amount;
            else if (list == Deposits || item.Amount > Money())
                sums.Debits += amount;
            else
                sums.Credits -= amount;
        }
    return sums;
}

Money BankReconciliation::Cleared() const {
    const Sums sums = Totals();
    return Account.OpeningBalance() + sums.Debits - sums.Credits;
}

BankReconciliation::BookBalance BankReconciliation::FromBooks() const {
    BookBalance books;
    clsGLAccount cash;
    books.IsKnown = cash.IsGLPostingAccount(Account.CashAccount());
    if (!books.IsKnown) return books;
    // Checks and receipts are in the lists as soon as they are posted, processed or not.
    const Money balance = cash.BalanceWithWaiting();
    books.Cleared = isCreditAccount ? -balance : balance;
    for (int list = 0; list < ListCount; ++list)
        for (const BankItem& item : List(list)) {
            if (item.Mark != BankMark::None || !item.InLedger || item.IsEntry) continue;
            const bool isDrawnElsewhere = item.CashAccount && item.CashAccount != Account.CashAccount();
            if (list == Checks)
                (isDrawnElsewhere ? books.Elsewhere[item.CashAccount] : books.Cleared) += item.Amount;
            if (list == Deposits) books.Cleared -= item.Amount;
            if (list == Journal) books.JournalEntries += item.Amount;
        }
    return books;
}

bool BankReconciliation::AddArchives(BookBalance& books) const {
    Items postings;
    ReadPostings(postings, {}, true);
    if (!ReadMonths(postings, EarliestArchive(), ControlInfo().EarliestGLPostingDate().addMonths(1), true))
        return false;
    for (const BankItem& item : postings) {
        if (item.Stored == BankMark::Excluded) books.Excluded += item.Amount;
        if (item.Stored != BankMark::None || !item.IsOlder) continue;
        books.JournalEntries += item.Amount;
        books.HasOlder = true;
    }
    return true;
}

// Saving

bool BankReconciliation::MustStore(const BankItem& item) const {
    return !item.IsEntry && (item.IsChanged() || early.contains(IdentityOf(Journal, item)));
}

bool BankReconciliation::MayPostEntries() {
    ControlInfo().Read();
    clsGLAccount known;
    for (BankItem& item : items[Journal]) {
        if (!IsToPost(item)) continue;
        for (int account : {Account.CashAccount(), item.OtherAccount}) {
            if (known.IsGLPostingAccount(account) && item.OtherAccount != Account.CashAccount()) continue;
            AppMsgBox(QStringLiteral("%1:\n%2 is not a valid account for this posting.  Nothing was "
                                     "saved.\nPlease correct the account and begin the reconciliation again.")
                          .arg(item.Name)
                          .arg(account),
                      ExclamationIcon, Title);
            return false;
        }
        // The month may have been closed meanwhile.
        const QDate date = OpenDate(item.IsCharge ? Account.StatementEndDate() : item.Date);
        if (!item.IsCharge && date != item.Date &&
            AppMsgBox(QStringLiteral("Post the entry \"%1\" of %2 on %4 instead?\n\nIt is dated %3.  That "
                                     "month has been closed.")
                          .arg(item.Name, item.Amount.ToText(), DateText(item.Date), DateText(date)),
                      YesNo | QuestionIcon, Title) != AnswerYes)
            return false;
        item.Date = date;
    }
    return true;
}

void BankReconciliation::RequireSameStatement() const {
    if (!IsUnchanged(Account))
        Abandon(QStringLiteral("Nothing was saved.  Another user has reconciled or changed the bank account "
                               "\"%1\".\nPlease cancel and begin the reconciliation again.")
                    .arg(Account.Name()));
}

void BankReconciliation::StoreChecksAndReceipts() const {
    BankSources sources(Account.CashAccount());
    for (int list : {Checks, Deposits}) {
        const Items& all = List(list);
        Progress progress(list == Checks ? QStringLiteral("Saving cleared checks")
                                         : QStringLiteral("Saving cleared receipts"),
                          int(std::count_if(all.begin(), all.end(),
                                            [](const BankItem& item) { return item.IsChanged(); })));
        for (const BankItem& item : all) {
            if (!item.IsChanged()) continue;
            const std::optional<BankItem> now = sources.Read(list, item.Source, item.Key);
            if (!now || now->Amount != item.Amount || now->Stored != item.Stored)
                RefuseChanged(item,
                              (list == Checks ? QStringLiteral("Check %1") : QStringLiteral("Receipt %1"))
                                  .arg(item.Key));
            sources.Store(list, item);
            progress.Advance();
        }
    }
}

void BankReconciliation::StorePostings(const QDate& month, const QByteArray& schema) const {
    const QString update = QStringLiteral(R"(UPDATE %1."GL Postings" SET Cleared = ? )"
                                          R"(WHERE Key = ? AND Account = ? AND Source IN ('AP', 'GJ') )"
                                          R"(AND Amount = ? AND "Posting date" IS ? )"
                                          R"(AND iif(Cleared IN (1, 2), Cleared, 0) = ?)")
                               .arg(QString::fromLatin1(schema));
    for (const BankItem& item : List(Journal)) {
        if (item.Month != month || !MustStore(item)) continue;
        const auto written = early.find(IdentityOf(Journal, item));
        if (CompanyDatabase().Execute(
                update, {int(item.Mark), item.Key, Account.CashAccount(),
                         isCreditAccount ? -item.Amount : item.Amount, item.Date,
                         int(written != early.end() ? written->second.Written : item.Stored)}) != 1)
            RefuseChanged(item, QStringLiteral("The journal posting of %1").arg(DateText(item.Date)));
    }
}

void BankReconciliation::PostEntries() const {
    for (const BankItem& item : List(Journal)) {
        if (!IsToPost(item)) continue;
        GLBatch batch("GJ", item.Date, item.Source);
        batch.Cleared = short(item.Mark);
        batch.Post(Account.CashAccount(), 'D', item.Amount, item.Name);
        batch.Cleared = 0;
        batch.Post(item.OtherAccount, 'C', item.Amount, item.Name);
    }
}

void BankReconciliation::BeginNextStatement() const {
    clsBankAcct account;
    account.GoTo(Account.BookMark());
    account.StatementStartDate = Account.StatementEndDate().addDays(1);
    account.StatementEndDate = QDate();
    account.OpeningBalance = Account.ClosingBalance;
    account.ClosingBalance = Money();
    if (!account.Save()) throw Abandoned{};
}

bool BankReconciliation::StoreArchives(const QList<QDate>& months, const std::function<void()>& andThen) {
    std::list<OpenMonthArchive> archives;
    for (const QDate& month : months)
        if (!archives.emplace_back(month, "month" + QByteArray::number(archives.size())).IsOpen())
            return false;
    return RunInTransaction(CompanyDatabase(), Title, [&] {
        RequireSameStatement();
        for (const OpenMonthArchive& archive : archives) StorePostings(archive.Month(), archive.Schema());
        if (andThen) andThen();
    });
}

QStringList BankReconciliation::UnmarkedEntries() const {
    QStringList texts;
    for (const BankItem& item : List(Journal))
        if (item.IsUnmarkedEntry())
            texts << QStringLiteral("%1  %2  %3").arg(DateText(item.Date), item.Amount.ToText(), item.Name);
    return texts;
}

bool BankReconciliation::Save(bool withUnmarked) {
    postsUnmarked = withUnmarked;
    if (!MayPostEntries()) return false;
    QList<QDate> months;
    for (const BankItem& item : List(Journal))
        if (MustStore(item) && item.Month.isValid() && !months.contains(item.Month)) months << item.Month;
    // Marks are set, never added, so that after a failure they can be set again.
    while (months.size() > MostArchives) {
        const QList<QDate> group = months.mid(0, MostArchives);
        if (!StoreArchives(group, {})) return false;
        for (const BankItem& item : List(Journal))
            if (MustStore(item) && group.contains(item.Month))
                early[IdentityOf(Journal, item)] = {item.Stored, item.Mark};
        months = months.mid(MostArchives);
    }
    return StoreArchives(months, [this] {
        StoreChecksAndReceipts();
        StorePostings({}, "main");
        PostEntries();
        BeginNextStatement();
    });
}

void BankReconciliation::Print() const {
    clsReport report;
    InitReport(report, QStringLiteral("bankrec.rpt"));
    clsBankItem& line = report.WorkTable<clsBankItem>();
    Money totals[ListCount], debits, credits;
    Transaction transaction(CompanyDatabase(), Transaction::FillsMemory);
    for (int list = 0; list < ListCount; ++list)
        for (const BankItem& item : List(list)) {
            if (!item.IsClearedNow()) continue;
            const Money amount = list == Checks ? -item.Amount : item.Amount;
            totals[list] += item.Amount;
            (list == Deposits || (list == Journal && amount > Money()) ? debits : credits) +=
                list == Journal ? amount.Abs() : item.Amount;
            line.AddNew();
            line.Division = short(list + 1);
            line.Check = list == Journal ? 0 : item.Key;
            line.Date = item.Date;
            line.Amount = amount;
            line.Source = list == Checks ? item.Source : QString();
            line.Name = item.Name;
            line.Save();
        }
    transaction.Commit();
    report.Formulas("Account name", Account.Name());
    report.Formulas("Account number", Account.Number());
    report.Formulas("Opening balance", Account.OpeningBalance());
    report.Formulas("Closing balance", Account.ClosingBalance());
    report.Formulas("Start date", DateText(Account.StatementStartDate()));
    report.Formulas("End date", DateText(Account.StatementEndDate()));
    report.Formulas("Service charge", Account.ServiceCharge());
    report.Formulas("Interest", Account.Interest());
    report.Formulas("Total debits", debits);
    report.Formulas("Total credits", credits);
    report.Formulas("Total checks", totals[Checks]);
    report.Formulas("Total receipts", totals[Deposits]);
    report.Formulas("Net GJ", totals[Journal]);
    // Cleared by an earlier statement, and taken back by this one
    report.Formulas("Taken back", Cleared() - Account.OpeningBalance() - debits + credits);
    const std::shared_ptr<const ReportPages> pages = report.LayOut();
    ReportDevice& device = CurrentReportDevice();
    const bool isShown = !device.HasPrinter(); // in place of being printed
    if (pages && !device.Print(pages, ControlInfo().UsePrinterSetup()) && !isShown)
        device.Preview(pages); // no menu prints it again
}
