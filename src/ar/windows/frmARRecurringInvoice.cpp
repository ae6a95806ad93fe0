#include "ar/windows/frmARRecurringInvoice.h"

#include "ar/ARLibrary.h"
#include "ar/windows/PickInvoices.h"
#include "ar/windows/frmARCustomer.h"
#include "ar/windows/frmARGroup.h"
#include "ar/windows/frmARNote.h"
#include "shared/Session.h"
#include "shared/window/MainWindow.h"
#include "shared/window/PickList.h"
#include "shell/windows/Shell.h"
#include <QPushButton>

frmARRecurringInvoice::frmARRecurringInvoice() : InvoiceWindow(QStringLiteral("Recurring Invoice")) {
    Edits(Invoice);
    KeptKeys = 1;
    StartsAt = &Customer; // most have but one
    Terms.setMinimumWidth(fontMetrics().averageCharWidth() * 72); // room for the accounts' names
    Customer.Key()
        .List(Codes::Customers)
        .Pick([] { return PickCode(Codes::Customers); })
        .ShowName()
        .Hint("Enter a Customer code.  Press F2 for a list of Customers.")
        .Check([this] { return CheckCustomer(); });
    Number.Key()
        .Pick([this] { return PickARRecurringInvoice(Customer.Text()); })
        .Hint("Enter a new or existing item ID.  Press F2 for a list of existing invoices.")
        .Entering([this] {
            if (Customer.IsBlank()) Customer.Focus();
        });
    Group
        .List([] {
            CodeList groups;
            for (const QString& group : clsARGroup().List()) groups.append({group, {}});
            return groups;
        })
        .As([](const QString& typed) { return typed.trimmed().toUpper(); })
        .Check([this] { return CheckGroup(); });
    SetUpJob(Job, SalesTax, TaxAccount,
             [this](const QString& job) { return SalesTaxAccountOf(Invoice.Customer(), job); });
    TakeAccounts({&Income, &Receivables, &Cash, &TaxAccount});
    for (Entry* amount : {&Amount, &Adjustment}) amount->Check([this] { return CheckAmount(); });
    SalesTax.Base = [this] { return Invoice.AdjustedGross(); };
    SalesTax.Changed = [this] {
        if (Invoice.AdjustedGross().IsZero()) SalesTax.Amount.SetAmount({});
        Invoice.SaleTaxRate = SalesTax.Rate.Decimal();
        Invoice.SalesTaxAmount = SalesTax.Amount.Amount();
        ShowTotals();
    };

    TakeLines(Lines, Description, Quantity, Per, Total, Amount, Net, [this] { return SumOfLines(); });
    Lines.StoringRow = [this](bool) {
        Line.Customer = Invoice.Customer;
        Line.Invoice = Invoice.Invoice;
        Line.Total = Line.Per().Times(Line.Quantity());
        return true;
    };

    AddNotesButton(QStringLiteral("View &Notes"), Lines);
    QPushButton* btnGroups = Button("btnGroups", QStringLiteral("&Groups"), [this] { EditGroups(); });
    for (QPushButton* button : {btnNotes, btnGroups}) button->setFocusPolicy(Qt::ClickFocus);
    btnNotes->setEnabled(false);
}

// Which one it is

bool frmARRecurringInvoice::CheckCustomer() {
    if (Customer.IsBlank()) return true;
    if (Owing.Read("=", Customer.Text())) {
        btnNotes->setEnabled(frmARNote::HasNotes(Owing));
        return true;
    }
    const QString code = Customer.Text();
    const int answer =
        Message(code.trimmed() + QStringLiteral(" is not in the customer file.  Do you want to add it now?"),
                YesNo | QuestionIcon);
    Customer.Clear();
    if (answer == AnswerYes) EnterCode<frmARCustomer>("mnuARCustomers", code);
    return false;
}

bool frmARRecurringInvoice::OpenEntry() {
    const QString customer = Customer.Text(), number = Number.Text();
    QString reason;
    if (!InvoiceLock.Take(QStringLiteral("M02S1F02"), customer, number, &reason))
        return Refuse(QStringLiteral("You could not edit Customer %1 Invoice %2.\n%3")
                          .arg(customer.trimmed(), number.trimmed(), reason));
    const QString condition = QStringLiteral("CustomerID = ? AND InvoiceID = ?");
    const Values key{FormatKey(customer, 6), FormatKey(number, 10)};
    Edit.Clear();
    if (!Edit.Load(
            {RowsOf<clsARRecurringInvoice>(condition, key), RowsOf<clsARRecurringLine>(condition, key)},
            windowTitle()) ||
        !EntryWindow::OpenEntry())
        return false;
    btnNotes->setEnabled(Owing.Read("=", customer) && frmARNote::HasNotes(Owing));
    if (!IsFound()) {
        Invoice.Job = Owing.Job;
        ProposeARAccounts(Invoice);
        if (!Invoice.Save()) return false; // its lines need it
    }
    Accounts.Note(ARAccounts(ControlInfo(), Invoice));
    ShowFields();
    TaxedGross = Invoice.AdjustedGross();
    SalesTax.SetByRate(Invoice.SalesTax() == TaxedGross.Times(Invoice.SaleTaxRate() / 100));
    if (!IsFound()) TakeTax(SalesTaxOf(Job.Text())); // the customer's job
    ShowTotals();
    Lines.Show(RecordRows(Line, [this] { return Line.MoveFirst(); }));
    ShowLinesTotal(SumOfLines());
    return true;
}

void frmARRecurringInvoice::ClearEntry() {
    EntryWindow::ClearEntry();
    Edit.Clear();
    InvoiceLock.Release();
    CloseNotes();
    btnNotes->setEnabled(false);
    SalesTax.SetByRate(true);
    ShowLinesTotal({});
}

// What it says

bool frmARRecurringInvoice::CheckGroup() {
    const QString name = Group.Text();
    if (name.isEmpty() || clsARGroup().Read("=", name) ||
        Message(name + QStringLiteral(" is not in the group file.  Do you want to add it now?"),
                YesNo | QuestionIcon) != AnswerYes)
        return true;
    clsARGroup group;
    group.AddNew();
    group.Group = name;
    return group.Save();
}

void frmARRecurringInvoice::TakeTax(double rate) {
    SalesTax.Rate.SetText(PercentageText(rate, 4));
    SalesTax.SetByRate(true);
    SalesTax.Recalculate();
    SalesTax.Changed();
}

// The sales tax of another gross follows its rate.
bool frmARRecurringInvoice::CheckAmount() {
    const bool isNegative = Invoice.Amount() < Money();
    if (isNegative) Amount.SetAmount(Invoice.Amount().Abs());
    if (Invoice.AdjustedGross() != TaxedGross) {
        TaxedGross = Invoice.AdjustedGross();
        SalesTax.SetByRate(true);
        SalesTax.Recalculate();
        SalesTax.Changed();
    }
    return !isNegative;
}

void frmARRecurringInvoice::ShowTotals() {
    Gross.SetAmount(Invoice.AdjustedGross());
    Retainage.SetAmount(Invoice.Retainage());
    Net.SetAmount(Invoice.NetAmount());
    CheckLinesTotal();
}

Money frmARRecurringInvoice::SumOfLines() {
    Money total;
    clsARRecurringLine row(Edit.Data());
    for (const clsARRecurringLine& line : Each(row)) total += line.Total();
    return total;
}

void frmARRecurringInvoice::EditGroups() {
    HeldLock lock;
    QString reason;
    if (lock.Take(QStringLiteral("M02S1F02A"), {}, {}, &reason))
        frmARGroup().Run();
    else
        Message(QStringLiteral("You could not edit GROUP. ") + reason);
}

// Saving

bool frmARRecurringInvoice::IsComplete() {
    for (const auto& [account, name] : {std::pair{&Income, "Income Account"},
                                        {&Receivables, "Receivables Account"},
                                        {&Cash, "Cash Account"},
                                        {&TaxAccount, "Sales Tax Account"}}) {
        if (account->Number() != 0) continue;
        return Refuse(
            QStringLiteral("Couldn't save. Please select an account for %1.").arg(QLatin1String(name)),
            *account);
    }
    const QString group = Group.Text();
    if (!group.isEmpty() && clsARGroup().Read("=", group)) return true;
    if (group.isEmpty()) {
        Message(QStringLiteral("Couldn't save. Please enter group name."));
    } else if (Message(group + QStringLiteral(" is not in the group file.  Do you want to add it now?"),
                       YesNo | QuestionIcon) == AnswerYes) {
        EditGroups();
    } else {
        Message(QStringLiteral("Couldn't save. %1 is not in the group file.").arg(group));
        Group.SetText({});
    }
    Group.Focus();
    return false;
}

bool frmARRecurringInvoice::SaveEntry() {
    if (!IsComplete()) return false;
    ControlInfo().Read();
    const bool newAccounts =
        Accounts.HasNew(ARAccounts(ControlInfo(), Invoice), KeepsIncomeAccount(ControlInfo()));
    ProcessLock lock;
    if (QString reason; newAccounts && !ControlInfo().LockMe(lock, reason))
        return Refuse(QStringLiteral("Could not access Control Information to save GL account numbers.\n") +
                      reason);
    Invoice.SalesTaxRateEntered = false;
    Invoice.TempRecord = false;
    SetEntered(Invoice);
    const bool saved = Invoice.Save() && Edit.Save(windowTitle(), [&] {
        if (!clsARCustomer().Read("=", Invoice.Customer())) {
            Message(
                QStringLiteral("The customer is not on the file. Please go to Add/Edit Customer to add it."));
            throw Abandoned{};
        }
        if (newAccounts)
            ControlInfo().Update([this](clsControlInfo& company) {
                Accounts.KeepChanged(ARAccounts(company, Invoice), KeepsIncomeAccount(company));
            });
    });
    if (!saved) ControlInfo().Read();
    return saved;
}

bool frmARRecurringInvoice::DeleteEntry() {
    return ::AskCarefully(QStringLiteral("Delete this recurring invoice?"), QStringLiteral("Delete")) &&
           clsARRecurringInvoice().Delete(Invoice.Customer(), Invoice.Invoice());
}

static const Command recurring("mnuARRecurringInvoices", [] { OpenWindow<frmARRecurringInvoice>(); });
