#include "gl/windows/frmGLAccount.h"

#include "gl/GLChart.h"
#include "gl/GLLibrary.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include "shared/window/PickList.h"
#include "shell/windows/Shell.h"

namespace {

constexpr int NewPageLines = 9;

// 1 stands for 10000, 123 for 12300.
QString PaddedAccount(const QString& typed) {
    qint64 number = DigitsToNumber(typed);
    while (number > 0 && number < 10000) number *= 10;
    return number ? QString::number(number) : QString();
}

bool RefuseTitled(const QString& reason, const QString& title, Entry& field) {
    AppMsgBox(reason, InformationIcon, title);
    field.Focus();
    return false;
}

} // namespace

frmGLAccount::frmGLAccount() : EntryWindow(QStringLiteral("General Ledger Account Information")) {
    Edits(Account, QStringLiteral("M03S1F02"));
    DeleteQuestion = QStringLiteral("Delete this account?");

    Number.Key()
        .Size(5)
        .As(PaddedAccount)
        .Hint("Enter the account number,  5 digits, F2 for pick list")
        .Pick([this] { return PickAccount(&Sequence); })
        .Changed([this] { ShowClass(); });
    Sequence.Key().Size(2).Hint("Enter the sequence number,  0 to 99").Check([this] {
        if (Sequence.IsBlank()) Sequence.SetText(QStringLiteral("0"));
        return true;
    });

    Type.Hint("Enter P for Posting, H for Heading, S for Subheading, or T for Total");
    Side.Hint("Enter C for Credit or D for Debit");
    BlankLines.Letters(QStringLiteral("0123456789"))
        .Hint("Enter number of blank lines to follow this line, 0 to 9")
        .Changed([this] {
            Account.BlankLines.SetText(BlankLines.Text());
            NewPage.Refresh();
        });
    NewPage.Bind(
        [this] {
            return Account.BlankLines() == NewPageLines ? QStringLiteral("Yes") : QStringLiteral("No");
        },
        [this](const QString& text) {
            Account.BlankLines = quint8(TextToBoolean(text) ? NewPageLines : 0);
            BlankLines.Refresh();
        });
    PrintColumn.Letters(QStringLiteral("123")).IfBlank([] { return QStringLiteral("1"); });
    SubtotalFrom.Size(5)
        .As(PaddedAccount)
        .Hint([this] {
            return QStringLiteral("Subtotal from the account entered here to %1, F2 for pick list")
                .arg(Account.Account());
        })
        .Pick([this] { return PickAccount(nullptr); })
        .Check([this] {
            ShowContra();
            return true;
        })
        .ShowName([](const QString& number) {
            clsGLAccount from;
            const int wanted = int(DigitsToNumber(number));
            return wanted && from.Read("=", wanted) ? from.Name() : QString();
        });
    for (int month = 0; month < 12; ++month) MakeMonth(month < 6 ? FirstHalf : SecondHalf, month);
    ShowMonthNames();
    Balances.Note(QStringLiteral("Opening balances are entered by a journal entry."));
}

// A letter, and options that begin with the letters, for the same field.
Entry& frmGLAccount::LetterField(Form& frame, const char* name, Field<QString>& field, Entry& options,
                                 const QStringList& captions) {
    QString letters;
    for (const QString& caption : captions) letters += caption[0];
    Entry& letter = frame.Text(name, QStringLiteral("Letter"), &field).Letters(letters);
    options.Bind([&field, captions, letters] { return captions.value(letters.indexOf(field.Text())); },
                 [&field](const QString& caption) { field.SetText(caption.left(1)); });
    options.Changed([this, &letter] {
        letter.Refresh();
        EnableSetup();
    });
    letter.Changed([this, &letter, &field, &options] {
        field.SetText(letter.Text());
        options.Refresh();
        EnableSetup();
    });
    return letter;
}

void frmGLAccount::MakeMonth(Form& half, int month) {
    Entry& entry =
        half.Amount(("fldMonth" + QByteArray::number(month)).constData(), QStringLiteral("September 00"));
    const auto monthsBack = [month] { return FiscalMonthsBeforeOpen() - month; };
    entry.Keys(KeyFilter::SignedAmount)
        .Hint([this] {
            return Account.Account() >= FirstIncomeAccount
                       ? QStringLiteral("Enter the amount for this month only")
                       : QStringLiteral("Enter end of month account balance");
        })
        .As([this](const QString& typed) {
            return typed.trimmed().isEmpty() ? QString()
                                             : SignedAmount(typed, Account.NormalBalance()).ToText();
        });
    entry.Bind(
        [this, monthsBack] {
            return IsFound() && monthsBack() >= 0 ? Account.Balance(monthsBack()).Text() : QString();
        },
        [this, monthsBack](const QString& text) { Account.Balance(monthsBack()).SetText(text); });
    months.append(&entry);
}

void frmGLAccount::ShowMonthNames() {
    openMonth = ControlInfo().EarliestGLPostingDate();
    for (int month = 0; month < months.size(); ++month) {
        const QDate first = FiscalYearMonth(month);
        months[month]->SetLabel(QStringLiteral("%1 %2")
                                    .arg(QString::fromLatin1(MonthNames[size_t(first.month())]))
                                    .arg(first.year() % 100, 2, 10, QLatin1Char('0')));
    }
}

QString frmGLAccount::PickAccount(Entry* sequence) {
    QList<QStringList> rows;
    for (const GLAccountItem& row : clsGLAccount().List())
        rows.append({QString::number(row.Account), QString::number(row.Sequence), row.Name});
    const QStringList picked =
        PickRow(QStringLiteral("General Ledger Accounts"), {"Account", "Seq", "Name"}, rows);
    if (sequence && !picked.isEmpty()) sequence->SetText(picked[1]);
    return picked.value(0);
}

void frmGLAccount::ShowClass() {
    static const QStringList classes{"Asset Account", "Liability Account", "Income Account",
                                     "Expense Account"};
    const int number = int(DigitsToNumber(Number.Text()));
    if (number >= 10000) Class.SetText(classes[std::min(number / 10000, 4) - 1]);
}

void frmGLAccount::ShowContra() {
    Contra.SetText(IsOpen() && Account.IsContra() ? QStringLiteral("This is a contra account.") : QString());
}

bool frmGLAccount::OpenEntry() {
    ShowMonthNames();
    if (!EntryWindow::OpenEntry()) return false;
    deletable = IsFound() && IsGLAccountDeletable(Account);
    if (!IsFound()) StartNewAccount();
    ShowClass();
    EnableSetup();
    return true;
}

void frmGLAccount::StartNewAccount() {
    Account.AccountType = "P";
    Account.NormalBalance = QString(QLatin1Char(clsGLAccount::ClassSide(Account.Account())));
    Account.SubtotalRanking = 1;
    ShowFields();
}

void frmGLAccount::EnableEntry(bool isOpen) {
    EntryWindow::EnableEntry(isOpen);
    Body().Tabs()->tabBar()->setEnabled(isOpen);
}

void frmGLAccount::EnableSetup() {
    Type.Enable(!IsFound() || deletable);
    TypeOptions.Enable(!IsFound() || deletable);
    btnDelete->setEnabled(deletable);
    SubtotalFrom.Enable(Account.AccountType() == u"T");
    // The open month's balance is what was posted.
    const int open = FiscalMonthsBeforeOpen();
    for (int month = 0; month < months.size(); ++month)
        months[month]->Enable(IsFound() && Account.AccountType() == u"P" && month < open);
    ShowContra();
}

void frmGLAccount::ClearEntry() {
    EntryWindow::ClearEntry();
    Body().Tabs()->setCurrentIndex(0);
}

bool frmGLAccount::IsValid() {
    const bool isNamed = !Name.IsBlank() || RefuseTitled(QStringLiteral("Name must not be blank."),
                                                         QStringLiteral("Invalid name"), Name);
    const bool isSubtotalValid = IsSubtotalValid();
    clsGLAccount other;
    if (Account.AccountType() == u"P" && other.IsGLPostingAccount(Account.Account()) &&
        other.Sequence() != Account.Sequence())
        return RefuseTitled(
            QStringLiteral("You may not have two posting accounts with the same account number.  "
                           "Account %1 seq %2 is a posting account.")
                .arg(Account.Account())
                .arg(other.Sequence()),
            QStringLiteral("Invalid account number"), Type);
    return isNamed && isSubtotalValid;
}

bool frmGLAccount::IsSubtotalValid() {
    const QString title = QStringLiteral("Invalid subtotaling");
    if (Account.AccountType() != u"T") {
        if (Account.SubtotalFrom() == 0) return true;
        AppMsgBox(
            QStringLiteral("Account type is not Total.  'Subtotal from Account number' will be set to zero."),
            InformationIcon, title);
        SubtotalFrom.SetText({});
        return true;
    }
    if (Account.SubtotalFrom() > Account.Account())
        return RefuseTitled(QStringLiteral("'Subtotal From Account number' is greater than this account"),
                            title, SubtotalFrom);
    return Account.SubtotalFrom() != 0 ||
           RefuseTitled(
               QStringLiteral("Account type is 'Total' but 'Subtotal from Account number' is blank."), title,
               SubtotalFrom);
}

bool frmGLAccount::SaveEntry() {
    ControlInfo().Read();
    if (ControlInfo().EarliestGLPostingDate() != openMonth)
        return Refuse(QStringLiteral(
            "The period has been closed since you began.  Please cancel and enter your changes again."));
    if (!IsValid() || !SaveGLAccount(Account)) return false;
    chartChanged = true;
    return true;
}

bool frmGLAccount::DeleteEntry() {
    if (const int last = LastMonthWithBalance(Account);
        last >= 0 &&
        !AskCarefully(
            QStringLiteral("This account has had activity, the last time in %1.\nDeleting it will change "
                           "the reports of that month and earlier ones.\n\nDo you still want to delete "
                           "it?")
                .arg(MonthText(openMonth.addMonths(-last)))))
        return false;
    if (!AskCarefully(DeleteQuestion) || !SupervisorOverride() || !DeleteGLAccount(Account)) return false;
    chartChanged = true;
    return true;
}

bool frmGLAccount::MayClose() {
    if (!EntryWindow::MayClose()) return false;
    if (chartChanged) {
        if (!RecalculateChart()) throw Abandoned{};
        chartChanged = false;
    }
    return true;
}

static const Command accounts("mnuGLAccounts", [] { OpenWindow<frmGLAccount>(); });
