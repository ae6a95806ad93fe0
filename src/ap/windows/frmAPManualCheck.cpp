#include "ap/windows/frmAPManualCheck.h"

#include "ap/APInvoiceRun.h"
#include "ap/APLibrary.h"
#include "ap/PrintAPCheck.h"
#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "ap/windows/frmAPCheckDetail.h"
#include "ap/windows/frmAPManualCheckFilter.h"
#include "ap/windows/frmAPVendorYearEnd.h"
#include "ap/windows/frmForms.h"
#include "gl/GLBatch.h"
#include "gl/GLReports.h"
#include "shared/clsControlInfo.h"
#include "shared/report/Sheet.h"
#include "shared/window/FormParts.h"
#include "shared/window/MainWindow.h"
#include "shell/windows/Shell.h"
#include <QLabel>
#include <QPushButton>
#include <QTimer>

frmAPManualCheck::frmAPManualCheck() : Window(QStringLiteral("Quick Checks")) {
    SetUpFace();
    SetUpInvoices();
    SetDefault(Button("btnProcess", QStringLiteral("Process"), [this] { Process(); }));
    ExitButton("btnCancel", QStringLiteral("Cancel"), [this] { Cancel(); });
    ExitButton("btnExit", QStringLiteral("E&xit"));
    btnSetup = Button("btnSetup", QStringLiteral("&Setup"), [this] { SetUp(); });
    Button("btnForms", QStringLiteral("Forms"), [] { frmForms().Run(); });
    Button("btnCalculator", QStringLiteral("Calc&ulator"), ShowCalculator);
    LoadPayees();
    Invoices.Clear();
    const clsControlInfo& information = ControlInfo();
    for (int account :
         {information.APCashAccount(), information.APAccount(), information.APDiscountsEarnedAccount()})
        if (!PostingProblem(account, "Cash").isEmpty()) {
            QTimer::singleShot(0, this, [this] { SetUp(); });
            break;
        }
}

void frmAPManualCheck::SetUp() {
    frmAPManualCheckFilter(onlyUnpaid, Draft.Jobs).Run();
    ShowCashAccount();
    LoadPayees();
}

// What is shown holds for the check, whatever others choose in their "Setup" meanwhile.
void frmAPManualCheck::ShowCashAccount() {
    FollowControlInfo();
    Draft.CashAccount = ControlInfo().APCashAccount();
    const QString number = QString::number(Draft.CashAccount);
    const QString name = NameOf(Codes::Accounts, number); // without one, "Setup" asks for another account
    Cash.SetText(name.isEmpty() ? QString() : number + QStringLiteral(", ") + name);
}

void frmAPManualCheck::LoadPayees() {
    payees = vendors = ByName(clsAPVendor().List(true));
    if (!onlyUnpaid) return;
    const QSet<QString> unpaid = APQuickCheck::VendorsToPay();
    payees.removeIf([&](const CodeAndName& vendor) { return !unpaid.contains(vendor.Name); });
}

// The face of the check

void frmAPManualCheck::SetUpFace() {
    ShowCompany(Company);
    ShowCashAccount();
    Draft.ChooseNumber(ControlInfo().NextCheckNumber());
    Number.SetText(QString::number(Draft.Number()));
    Number.Check([this] { return NumberLeft(); });
    Date.SetDate(Draft.Date());
    Date.IfBlank(ProcessingDate).Check([this] {
        if (Date.Date() == Draft.Date()) return true;
        if (!IsYearRight(Date.Date(), windowTitle()) || !Invoices.CommitRow()) return false;
        Draft.SetDate(Date.Date());
        ShowInvoices();
        return true;
    });
    Payee.List([this] { return payees; })
        .Known([this](const QString& typed) {
            return std::any_of(vendors.begin(), vendors.end(), [&](const CodeAndName& each) {
                return typed.compare(each.Code, Qt::CaseInsensitive) == 0 ||
                       typed.compare(each.Name.trimmed(), Qt::CaseInsensitive) == 0;
            });
        })
        .ShowName([this](const QString& typed) { // also of vendors whom the list leaves out
            for (const CodeAndName& each : std::as_const(vendors))
                if (typed.compare(each.Code, Qt::CaseInsensitive) == 0) return each.Name;
            return QString();
        })
        .Check([this] { return PayeeLeft(); });
    Amount.Check([this] {
        ShowAmount(Amount.Amount());
        return true;
    });
}

bool frmAPManualCheck::NumberLeft() {
    const int typed = int(Number.Number()), old = Draft.Number();
    if (typed != old || typed == 0) {
        const bool keeps =
            old &&
            Message(QStringLiteral("You have not processed check %1.\nAre you changing the check number?")
                        .arg(old),
                    YesNo | QuestionIcon) != AnswerYes;
        if (!keeps && !Draft.ChooseNumber(typed)) return false;
    }
    Number.SetText(QString::number(Draft.Number()));
    return true;
}

bool frmAPManualCheck::PayeeLeft() {
    const QString typed = Payee.Text().trimmed();
    if (typed.isEmpty() || typed.compare(payee, Qt::CaseInsensitive) == 0) {
        Payee.SetText(payee);
        return true;
    }
    if (!payee.isEmpty() &&
        Message(QStringLiteral("You have not processed the check for %1.  Are you changing "
                               "the Vendor?")
                    .arg(payee),
                YesNo | QuestionIcon) != AnswerYes) {
        Payee.SetText(payee);
        return true;
    }
    if (!payee.isEmpty()) Clear();
    CodeList found = MeantByName(typed, payees, vendors);
    if (found.isEmpty()) { // entered meanwhile, perhaps
        LoadPayees();
        found = MeantByName(typed, payees, vendors);
    }
    if (found.size() != 1) {
        Payee.SetText(typed);
        return Refuse(found.isEmpty() ? QStringLiteral("That Vendor is not on file.") : WhichOne(found));
    }
    if (!Draft.Open(found[0].Name)) {
        Clear();
        return false;
    }
    payee = found[0].Code;
    Payee.SetText(payee);
    btnSetup->setEnabled(false);
    ShowInvoices();
    return true;
}

void frmAPManualCheck::ShowAmount(Money amount) {
    Amount.SetAmount(amount);
    const AmountLines words = AmountInWords(amount);
    Words.SetText(words.First);
    MoreWords.SetText(words.Second);
}

void frmAPManualCheck::Clear() {
    Draft.Close();
    payee.clear();
    for (Entry* field : {&Payee, &Amount, &Memo, &Words, &MoreWords}) field->SetText({});
    Date.SetDate(Draft.Date()); // typed for this check, proposed for the next one
    ShowCashAccount();
    Invoices.Clear();
    Waiting->clear();
    ShowLabel();
    btnSetup->setEnabled(true);
}

void frmAPManualCheck::Cancel() {
    if (Payee.IsBlank() && payee.isEmpty()) return Close();
    Clear();
    Payee.Focus();
}

// The invoices

void frmAPManualCheck::SetUpInvoices() {
    const auto isOnFile = [this] { return Current() && !Current()->IsNew; };
    Invoice.Skip(isOnFile).Check([this] { return InvoiceTyped(); });
    for (GridColumn* column : {&Description, &Expires, &PayDate}) column->ReadOnly().Skip();
    for (const auto& [column, amount] :
         {std::pair{&Unpaid, &APQuickInvoice::Unpaid}, std::pair{&Discount, &APQuickInvoice::Discount}})
        column->Skip([this] { return !IsNew(); }).Check([this, column = column, amount = amount] {
            if (Current()) Current()->*amount = column->Amount();
            ShowInvoice();
            return true;
        });
    Pay.Letters(QStringLiteral("YNP")).Skip([this] { return !Current() || IsNew(); }).Check([this] {
        return PayTyped();
    });
    Payment.Skip([this] { return !Current(); }).Check([this] {
        if (Current() && NeedsDetail())
            OpenDetail(Payment.Amount());
        else if (Current())
            Draft.Pay(*Current(), Payment.Amount());
        ShowInvoice();
        return true;
    });
    TakeExpired.Letters(QStringLiteral("YN01"))
        .As([](const QString& text) { return text; }) // "N/A" too
        .Skip([this] { return !Current() || !Current()->IsExpired(Draft.Date()); })
        .Check([this] {
            if (!Current()) return true;
            Draft.TakeExpired(*Current(), TakeExpired.IsYes());
            ShowInvoice();
            return true;
        });
    Invoices.RowEntered = [this] {
        before = Current() ? *Current() : APQuickInvoice();
        SetUpPayment();
        ShowLabel();
    };
    Invoices.CheckRow = [this] { return Invoice.IsBlank() ? EntryGrid::Drop : EntryGrid::Store; };
    Invoices.StoringRow = [this](bool) {
        ShowInvoice();
        before = *Current();
        return true;
    };
    Invoices.RowsChanged = [this] { // undone, perhaps
        Draft.Invoices.resize(Invoices.RowCount());
        if (Current()) *Current() = before;
        ShowLabel();
    };
    Invoices.Deleting = [this](const QList<int>& rows) { return Delete(rows); };
}

// What a new invoice is paid is told line by line, in a window of its own, which an amount typed here opens too.
void frmAPManualCheck::SetUpPayment() {
    Payment.Pick(NeedsDetail() ? [this] {
        OpenDetail();
        return QString();
    } : std::function<QString()>());
}

APQuickInvoice* frmAPManualCheck::Current() {
    const int row = Invoices.CurrentRow();
    return row >= 0 && row < Draft.Invoices.size() ? &Draft.Invoices[row] : nullptr;
}

bool frmAPManualCheck::IsNew() {
    return Current() && Current()->IsNew;
}

bool frmAPManualCheck::NeedsDetail() {
    return Current() &&
           (Current()->IsNew || PayablesSettings().QuickCheckPaymentMode == APSettings::Manually);
}

QStringList frmAPManualCheck::Cells(const APQuickInvoice& invoice) const {
    return {invoice.Number,
            invoice.Description,
            DateText(invoice.IsNew ? Draft.Date() : invoice.DiscountExpires),
            DateText(invoice.IsNew ? Draft.Date() : invoice.PayDate),
            invoice.Unpaid.ToText(),
            invoice.Discount.ToText(),
            Draft.PayLetter(invoice),
            invoice.Payment.ToText(),
            !invoice.IsExpired(Draft.Date()) ? QStringLiteral("N/A")
            : invoice.TakeExpired            ? QStringLiteral("Y")
                                             : QStringLiteral("N")};
}

void frmAPManualCheck::ShowInvoices() {
    if (Draft.Vendor().isEmpty()) return Invoices.Clear();
    QList<QStringList> rows;
    for (const APQuickInvoice& invoice : std::as_const(Draft.Invoices)) rows.append(Cells(invoice));
    Invoices.SetRows(rows);
    Waiting->setText(Draft.Waiting());
    before = Current() ? *Current() : APQuickInvoice();
    ShowLabel();
}

void frmAPManualCheck::ShowInvoice() {
    if (!Current()) return;
    const QStringList cells = Cells(*Current());
    GridColumn* const columns[] = {&Invoice,  &Description, &Expires, &PayDate,    &Unpaid,
                                   &Discount, &Pay,         &Payment, &TakeExpired};
    for (GridColumn* column : columns) column->SetText(cells[column->Index()]);
    ShowLabel();
}

void frmAPManualCheck::ShowLabel() {
    const APQuickInvoice* invoice = Current();
    QString text;
    if (invoice) {
        text = QStringLiteral(" Invoice ") + invoice->Number.trimmed();
        if (!invoice->Description.isEmpty()) text += QStringLiteral(", ") + invoice->Description;
        text += QStringLiteral(", due ") + DateText(invoice->IsNew ? Draft.Date() : invoice->PayDate);
        if (invoice->DiscountExpires.isValid())
            text += QStringLiteral(", discount expires ") + DateText(invoice->DiscountExpires);
    }
    Label->setText(text);
}

bool frmAPManualCheck::InvoiceTyped() {
    const int row = Invoices.CurrentRow();
    if (Invoice.IsBlank()) {
        if (Current()) Invoice.SetText(Current()->Number.trimmed());
        return true;
    }
    if (!Draft.MayAdd(Invoice.Text(), row)) return false;
    if (!Current()) {
        Draft.Invoices.append(APQuickInvoice());
        Current()->IsNew = true;
        SetUpPayment();
    }
    Current()->Number = NormalizeInvoiceCode(Invoice.Text());
    ShowInvoice();
    return true;
}

bool frmAPManualCheck::PayTyped() {
    if (!Current()) return true;
    if (Pay.Text() == u"P") { // the amount follows
        if (NeedsDetail()) OpenDetail();
        return true;
    }
    if (Pay.IsYes())
        Draft.PayInFull(*Current());
    else
        Draft.Pay(*Current(), Money());
    ShowInvoice();
    return true;
}

void frmAPManualCheck::OpenDetail(Money typed) {
    if (!Draft.HasLines(*Current())) return;
    frmAPCheckDetail(Draft, *Current(), typed).Run();
    ShowInvoice();
    if (!Invoices.IsPending()) before = *Current();
}

// Only an invoice that was entered here.
bool frmAPManualCheck::Delete(const QList<int>& rows) {
    if (rows.size() == 1 && Draft.Invoices.value(rows[0]).IsNew) {
        Draft.Invoices.removeAt(rows[0]);
        ShowInvoices();
    }
    return false;
}

// Process

void frmAPManualCheck::Process() {
    if (!Draft.CheckFace()) return Number.Focus();
    if (!Invoices.CommitRow() || !Draft.CheckTotal()) return;
    const Money total = Draft.Total();
    if (Amount.Amount() != total) {
        if (Message(
                QStringLiteral("The amount of the check (%1) is not equal to the total payments against "
                               "invoices (%2).  Do you want to change the amount of the check to match the "
                               "invoice total?")
                    .arg(Amount.Amount().ToText(), total.ToText()),
                YesNo | QuestionIcon) != AnswerYes)
            return;
        ShowAmount(total);
    }
    Draft.Note = Memo.Text();
    if (!Draft.Process()) {
        Number.SetText(QString::number(Draft.Number()));
        if (CheckNumberInUse(Draft.Number(), true)) Number.Focus();
        return;
    }
    ++written;
    paid += total;
    AfterSave([this] {
        frmAPVendorYearEnd::OfferFor(Draft.Date());
        Draft.Close();
        Print(Draft.Written());
        Number.SetText(QString::number(Draft.Number()));
        Clear();
        LoadPayees();
        Payee.Focus();
    });
    ShowWritten();
}

void frmAPManualCheck::ShowWritten() {
    ShowOutcome({{written, "check", "written", paid}});
}

void frmAPManualCheck::Print(int number) {
    if (Message(QStringLiteral("Print this check now?"), YesNo | QuestionIcon) != AnswerYes) return;
    Message(QStringLiteral("Load check %1 into your printer.").arg(number));
    bool overflow = false;
    if (!PrintAPCheck(number, overflow)) {
        Message(QStringLiteral("Could not print check %1.").arg(number) + NoPrinterText());
        return;
    }
    onCheckStock = !overflow;
    if (!overflow) return;
    Message(QStringLiteral("Load standard paper now."));
    PrintInvoicesPaid({number});
}

// Closing

QString frmAPManualCheck::GiveUpQuestion() {
    return Payee.IsBlank() && payee.isEmpty() ? QString() : QStringLiteral("Cancel this check?");
}

// The date of the checks before doesn't hold for the next day's.
void frmAPManualCheck::DateMoved(const QDate&) {
    Propose(Date, Date.Date());
}

bool frmAPManualCheck::MayClose() {
    if ((!Payee.IsBlank() || !Amount.Amount().IsZero()) &&
        Message(QStringLiteral("You have begun a check.  Do you want to cancel that check and exit?"),
                YesNo | QuestionIcon) != AnswerYes)
        return false;
    Draft.Close();
    ::AfterSave([this] { EndBatch(); }, windowTitle());
    ShowWritten();
    return true;
}

void frmAPManualCheck::EndBatch() {
    if (std::exchange(onCheckStock, false))
        Message(QStringLiteral("Please load regular paper into your printer now."));
    const APInvoiceRun batch = Draft.EndBatch();
    if (batch.Batch == 0) return;
    if (batch.Added.Items || batch.CreditMemos.Items)
        batch.PrintSummary(QStringLiteral("Quick Checks Batch"));
    PrintJobPayments(QStringLiteral("Accounts Payable Quick Checks"));
    EndGLBatch({.Source = "AP",
                .Date = batch.Date,
                .ReportTitle = QStringLiteral("AP Process Quick Checks, Batch %1").arg(batch.Batch),
                .Caption = windowTitle(),
                .Ask = true});
}

static const Command quickChecks(
    "mnuAPQuickChecks",
    [] {
        if (clsAPVendor().RecordCount() == 0) {
            AppMsgBox(QStringLiteral("There are no vendors in Accounts Payable."), InformationIcon);
            return false;
        }
        if (!clsAPInvoice().UnpaidInvoicesExist())
            AppMsgBox(NoUnpaidInvoices(clsAPInvoice().TransactionList().size()), InformationIcon,
                      QStringLiteral("Accounts Payable Process Invoices and Credit Memos"));
        return true;
    },
    [] { OpenWindow<frmAPManualCheck>(); });
