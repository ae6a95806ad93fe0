#include "bank/windows/frmBankPrep.h"

#include "bank/BankReconciliation.h"
#include "bank/windows/frmBankReconciliation.h"
#include "gl/clsGLAccount.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include <QLabel>
#include <QListWidget>
#include <QPushButton>

namespace {

// The books and the statement disagree before anything is marked.
class frmBankBalance : public Window {
public:
    frmBankBalance(const clsBankAcct& account, const BankReconciliation::BookBalance& books)
        : Window(QStringLiteral("Opening Balance")) {
        const QString older =
            books.HasOlder ? QStringLiteral("  Select \"Previous\" for older journal entries.") : QString();
        Body().Note(
            QStringLiteral("The cleared balance in your cash account (%1) does not match the opening balance "
                           "in your checking account.")
                .arg(account.CashAccount()));
        Form& figures = Body().Figures();
        figures.Total("txtAccountBalance", QStringLiteral("The cleared balance in your cash account is"))
            .SetAmount(books.Cleared);
        figures
            .Total("txtOpeningBalance",
                   QStringLiteral("According to your bank statement, your opening balance should be"))
            .SetAmount(account.OpeningBalance());
        figures.Total("txtDifference", QStringLiteral("The difference is"))
            .SetAmount(account.OpeningBalance() - books.Cleared);
        Body().Note(
            QStringLiteral("The cleared balance could be wrong for one or more of the following reasons:\n\n"
                           "•  You have never reconciled this account.  Exit, enter %1 as the opening "
                           "balance, and mark everything that earlier statements show as well.%2\n"
                           "•  An earlier reconciliation was left out of balance.  Exit, enter %1 as the "
                           "opening balance, and mark what that one left out as well.%2\n"
                           "•  Checks or receipts have not been entered yet.")
                .arg(books.Opening().ToText(), older));
        Body().Note(
            QStringLiteral("•  You have made General Journal entries.  These are not considered in computing "
                           "the opening balance of your cash account.  At this time you have uncleared "
                           "journal entries totaling %1.")
                .arg(books.JournalEntries.ToText()));
        if (books.Excluded)
            Body().Note(
                QStringLiteral("•  Journal entries of %1 are marked ⊗, as not passing through the bank.  If "
                               "one is marked by mistake, select \"Previous\" and click its mark.")
                    .arg(books.Excluded.ToText()));
        Body().Note(QStringLiteral(
            "Proceed if all information necessary to reconcile the account has been entered."));
        Button("btnProceed", QStringLiteral("&Proceed"), [this] { Done(); });
        ExitButton("btnExit", QStringLiteral("E&xit Bank Reconciliation"));
    }
};

frmBankReconciliation* OpenReconciliation() {
    for (Window* window : OpenWindows())
        if (auto* open = dynamic_cast<frmBankReconciliation*>(window)) return open;
    return nullptr;
}

} // namespace

frmBankPrep::frmBankPrep() : Window(QStringLiteral("Begin Bank Reconciliation")) {
    separate = MayHavePayrollBank();
    if (separate) {
        const auto option = [this](Form& form, const char* name, const char* caption, Field<bool>& chosen,
                                   Field<bool>& other) {
            return &form.Option(name, QString::fromLatin1(caption))
                        .Bind([&chosen] { return chosen.Text(); },
                              [&chosen, &other](const QString&) {
                                  chosen = true;
                                  other = false;
                              })
                        .Changed([this] { ShowChecks(); });
        };
        Payables = option(AccountFrame, "optAP", "Accounts Payable checks", Shown.AP, Shown.PR);
        Payroll = option(AccountFrame.Beside(), "optPR", "Payroll checks", Shown.PR, Shown.AP);
        Cash.Check([this] {
            ShowChecks();
            return true;
        });
        aboutChecks = AccountFrame.Warning("txtChecks");
    } else {
        AccountFrame.Note(QStringLiteral("Both Accounts Payable and Payroll checks"));
    }
    Button("btnAdd", QStringLiteral("&Add"), [this] { Add(); });
    Button("btnDelete", QStringLiteral("&Delete"), [this] { Delete(); });
    SetDefault(Button("btnBegin", QStringLiteral("&Begin Reconciliation"), [this] { Begin(); }));
    ExitButton("btnCancel", QStringLiteral("Cancel"));
    connect(list, &QListWidget::currentRowChanged, this, [this](int row) {
        FinishField(); // it belongs to the account that was shown
        KeepTyped();
        Show(row);
    });
    if (clsBankAcct().RecordCount() == 0) MakeBankAccounts();
    Load();
}

QListWidget* frmBankPrep::AddList() {
    Body().Note(QStringLiteral("Select Bank Account"));
    auto* made = new QListWidget(&Body());
    made->setObjectName(QStringLiteral("lstAccounts"));
    made->setMinimumHeight(fontMetrics().height() * 5);
    made->setMaximumHeight(fontMetrics().height() * 7);
    Body().AddGrowing(made);
    return made;
}

Entry& frmBankPrep::AddAccount(Form& frame, const char* name, const char* label, Field<int>& field,
                               const char* hint) {
    if (chart.isEmpty()) chart = ListOf(Codes::Accounts);
    return frame.Account(name, QString::fromLatin1(label), &field)
        .ShowName([this, hint](const QString& code) {
            for (const CodeAndName& account : chart)
                if (account.Code == code.trimmed()) return account.Name;
            return QString::fromLatin1(hint);
        });
}

void frmBankPrep::Load(Bookmark changed) {
    KeepTyped();
    std::vector<std::unique_ptr<BankAccount>> now; // what is shown stays until all is read
    int row = 0;
    clsBankAcct each;
    for (const clsBankAcct& stored : Each(each)) {
        if (stored.BookMark() == changed) row = int(now.size());
        now.push_back(std::make_unique<BankAccount>());
        now.back()->Stored.GoTo(stored.BookMark());
        now.back()->Typed.Assign(stored);
    }
    for (auto& account : accounts) {
        const Bookmark known = account->Stored.BookMark();
        const auto same = std::find_if(now.begin(), now.end(), [&](const auto& stored) {
            return known && stored->Stored.BookMark() == known;
        });
        if (!known)
            now.push_back(std::move(account));
        else if (same != now.end() && known != changed)
            *same = std::move(account);
    }
    accounts = std::move(now);
    const QSignalBlocker quiet(list);
    list->clear();
    for (const auto& account : accounts) list->addItem(account->Typed.Name());
    list->setCurrentRow(row);
    Show(list->currentRow());
}

void frmBankPrep::Show(int row) {
    shownRow = row;
    if (row < 0) return;
    Shown.Assign(accounts[size_t(row)]->Typed);
    // Where payroll can have no account of its own, each is for all checks; else one is for payroll alone or not at all.
    const int cash = Shown.CashAccount();
    const bool isPayrolls = cash && cash == ControlInfo().PayrollCashAccount() && !PayFromOneAccount();
    Shown.PR = !separate || (Shown.PR() && (!Shown.AP() || isPayrolls));
    Shown.AP = !separate || !Shown.PR();
    ShowFields();
    ShowChecks();
}

void frmBankPrep::ShowChecks() {
    if (!separate) return;
    const int payrollCash = ControlInfo().PayrollCashAccount(), cash = Shown.CashAccount();
    bool hasPayroll = false;
    QString sharing;
    for (int row = 0; row < int(accounts.size()); ++row) {
        const clsBankAcct& account = row == shownRow ? Shown : accounts[size_t(row)]->Typed;
        hasPayroll = hasPayroll || (account.PR() && !account.AP()) ||
                     (payrollCash && account.CashAccount() == payrollCash);
        if (row != shownRow && cash && account.CashAccount() == cash) sharing = account.Name();
    }
    listsAll = sharing.isEmpty() && PayFromOneAccount() && cash == payrollCash;
    for (Entry* kind : {Payables, Payroll}) kind->Show(!listsAll);
    aboutChecks->setText(
        listsAll ? QStringLiteral("Both Accounts Payable and Payroll checks")
        : !sharing.isEmpty()
            ? QStringLiteral(
                  "\"%1\" has the same cash account.  To see all checks in one list, delete one of the two.")
                  .arg(sharing)
        : hasPayroll ? QString()
                     : QStringLiteral("Payroll checks are listed here too.  If payroll has its own bank "
                                      "account, press \"Add\"."));
}

// Until the reconciliation begins it is stored nowhere else.
void frmBankPrep::KeepTyped() {
    if (shownRow < 0) return;
    accounts[size_t(shownRow)]->Typed.Assign(Shown);
    if (!Name.IsBlank()) list->item(shownRow)->setText(Shown.Name());
}

void frmBankPrep::Add() {
    QString name;
    for (int number = list->count() + 1;
         name.isEmpty() || !list->findItems(name, Qt::MatchFixedString).isEmpty(); ++number)
        name = QStringLiteral("New account %1").arg(number);
    accounts.push_back(std::make_unique<BankAccount>());
    accounts.back()->Typed.Name = name;
    list->addItem(name);
    list->setCurrentRow(list->count() - 1); // else what is typed next would replace the account that is shown
    Name.Focus();
}

void frmBankPrep::Delete() {
    if (list->count() < 2) {
        Message(QStringLiteral("You must keep at least one bank account at all times."));
        return;
    }
    const int row = list->currentRow();
    if (!AskCarefully(QStringLiteral("Do you want to delete \"%1\"?").arg(list->item(row)->text()))) return;
    clsBankAcct& account = accounts[size_t(row)]->Stored;
    if (account.BookMark() && !account.Delete()) return;
    const QSignalBlocker quiet(list);
    accounts.erase(accounts.begin() + row);
    delete list->takeItem(row);
    list->setCurrentRow(std::max(row - 1, 0));
    Show(list->currentRow());
}

bool frmBankPrep::Check() {
    if (Name.IsBlank()) return Refuse("Please enter an account name before proceeding.", Name);
    if (Shown.EndingCheck() < Shown.StartingCheck())
        return Refuse("The ending check number is less than the starting check number.", Last);
    if (!Shown.StatementEndDate().isValid()) return Refuse("Please enter a statement period end date.", End);
    if (Shown.StatementStartDate().isValid() && Shown.StatementStartDate() > Shown.StatementEndDate())
        return Refuse("The ending statement date is before the starting statement date.", End);
    if (!Shown.CashAccount()) return Refuse("Please enter a cash account number.", Cash);
    if (!Shown.ServiceChargeAccount())
        return Refuse("Please enter a service charge account number.", ChargeAccount);
    if (!Shown.InterestAccount()) return Refuse("Please enter an interest account number.", InterestAccount);
    // What the statement's charges are posted to; else all marks would be made in vain.
    const bool hasCharge = !Shown.ServiceCharge().IsZero(), hasInterest = !Shown.Interest().IsZero();
    for (const auto& [needed, field] : {std::pair{hasCharge || hasInterest, &Cash},
                                        {hasCharge, &ChargeAccount},
                                        {hasInterest, &InterestAccount}})
        if (needed && !clsGLAccount().IsGLPostingAccount(field->Text()))
            return Refuse(
                "That account is not a valid posting account.\nPlease choose an account from the list.",
                *field);
    return true;
}

bool frmBankPrep::Save() {
    clsBankAcct& stored = accounts[size_t(shownRow)]->Stored;
    if (stored.BookMark() && !IsUnchanged(stored)) {
        Message(QStringLiteral(
            "Another user has reconciled or changed this bank account.\nPlease check its figures again."));
        Load(stored.BookMark());
        return false;
    }
    if (clsBankAcct other; other.Read("=", Shown.Name()) && other.BookMark() != stored.BookMark()) {
        return Refuse(QStringLiteral("Another bank account has that name."), Name);
    }
    clsBankAcct saved;
    saved.Assign(Shown);
    if (listsAll) saved.AP = saved.PR = true;
    if (!saved.SaveMoved(stored.BookMark())) return false;
    stored.GoTo(saved.BookMark());
    list->item(shownRow)->setText(saved.Name());
    return true;
}

void frmBankPrep::Begin() {
    const clsBankAcct& stored = accounts[size_t(shownRow)]->Stored;
    frmBankReconciliation* open = OpenReconciliation();
    if (open && open->Account().BookMark() != stored.BookMark()) {
        Message(QStringLiteral("Please finish or cancel the reconciliation that is open first."));
        return BringForward(open);
    }
    if (!Check() || !Save()) return;
    if (open) {
        open->Correct(stored);
        return BringForward(open);
    }
    auto statement = std::make_unique<BankReconciliation>(stored);
    if (!statement->Gather(false)) return;
    BankReconciliation::BookBalance books = statement->FromBooks();
    if (!books.Explains(Shown.OpeningBalance())) statement->AddArchives(books);
    if (books.Explains(Shown.OpeningBalance()) || frmBankBalance(statement->Account, books).Run())
        OpenWindow<frmBankReconciliation>(std::move(statement));
}

static const Command reconcile("mnuGLReconcile", [] { OpenWindow<frmBankPrep>(); });
