#include "tm/windows/frmTMInvoice.h"

#include "ap/clsAPVendor.h"
#include "ar/ARLibrary.h"
#include "ar/clsARCustomer.h"
#include "ar/windows/frmARCustomer.h"
#include "gl/windows/PostingCheck.h"
#include "jc/JCLibrary.h"
#include "jc/clsJCJob.h"
#include "shared/Messages.h"
#include "shared/window/Follow.h"
#include "shared/window/MainWindow.h"
#include "shared/window/PickList.h"
#include "shell/windows/Shell.h"
#include "tm/windows/TMFormCheck.h"
#include <QLabel>
#include <QPushButton>
#include <QTabWidget>

namespace {

void Say(const QString& text, int icon = InformationIcon) {
    AppMsgBox(text, icon, TMTitle);
}
constexpr int MarkupPage = 2;

QString RateText(double rate) {
    return PercentageText(rate, FNR(rate, 2) == rate ? 2 : 4);
}

} // namespace

frmTMInvoice::frmTMInvoice() : EntryWindow(QStringLiteral("Time & Material Billing Information")) {
    RefusalTitle = TMTitle;
    SaveQuestion = QStringLiteral("Save this invoice?");
    DeleteQuestion = QStringLiteral("Delete this Invoice?");
    SetUpHeader();
    SetUpLines();
    SetUpItems();
    SetUpMarkups();
    btnReset = Button("btnReset", QStringLiteral("Reset Cost &Flags"), [this] {
        if (Message(QStringLiteral(
                        "This invoice is not on file in AR and costs may still be marked as 'Billed' in "
                        "Job Cost. \nThis command will mark them as 'Unbilled'. You can then delete "
                        "the invoice, or change it and\nreprocess it. Do you want to continue?"),
                    YesNo | ExclamationIcon) == AnswerYes &&
            DropLostCosts() && Edit.ResetCostFlags())
            NextEntry();
    });
    Button("btnCalculator", QStringLiteral("Calc&ulator"), ShowCalculator)->setFocusPolicy(Qt::ClickFocus);
    connect(Body().Tabs(), &QTabWidget::currentChanged, this, [this](int page) { TurnedTo(page); });
    ClearEntry();
}

void frmTMInvoice::SetUpHeader() {
    Choices.setSizePolicy(QSizePolicy::Maximum, QSizePolicy::Preferred); // the names need the room
    Customer.Key().List(Codes::Customers).ShowName().Check([this] { return CheckCustomer(); });
    Number.Key()
        .Size(8)
        .List(Codes::Invoices,
              [this] { return CodeContext{.Module = CodeContext::TM, .Customer = Customer.Text()}; })
        .Entering([this] {
            if (Customer.IsBlank()) return Customer.Focus();
            if (!Number.IsBlank()) return;
            if (const int next = clsTMInvoice::NextInvoiceNo()) Number.SetText(QString::number(next));
        });
    Job.List(Codes::Jobs).ShowName().Check([this] { return CheckJob(); });
    Date.IfBlank(ProcessingDate).Corrected([this](const QString& former) {
        const auto due = [this](const QString& date) {
            return DateText(CalculateARDueDate(Invoice.Customer(), ParseDateEntry(date)));
        };
        Follow(Due, due(former), due(Date.Text()));
    });
    Due.IfBlank(ProcessingDate);
    From.IfBlank([] { return QStringLiteral("01/01/1990"); });
    To.IfBlank(ProcessingDate);
    for (Entry* date : {&From, &To})
        date->Check([this, date] {
                return date->Text() == date->OldText() || (Lines.CommitRow() && Items.CommitRow());
            })
            .Corrected([this](const QString&) {
                if (Invoice.Job().isEmpty()) return;
                Edit.TakeDates();
                ShowLines();
            });
    TakeTMForm(*this, FormName);
    for (Entry* account : {&Income, &Receivables, &Cash, &Retainage, &SalesTax})
        account->Check(PostingCheck(*this, *account, "Invalid GL Posting Account."));
    for (int i = 0; i < CostClassLetters.size(); ++i) {
        const QByteArray name = "chkClass" + QByteArray(1, CostClassLetters[i].toLatin1());
        Classes << &Costs.CheckBox(name.constData(), Markups::Caption(i) + QStringLiteral(" Costs"));
        Classes.last()->Changed([this, i] {
            if (!IsOpen() || Invoice.Job().isEmpty()) return;
            if (std::none_of(Classes.begin(), Classes.end(), [](Entry* box) { return box->IsChecked(); })) {
                Say(QStringLiteral("A TM invoice must include cost class to bill."), ExclamationIcon);
                return Classes[i]->SetChecked(true);
            }
            if (!Lines.CommitRow() || !Items.CommitRow()) return ShowClasses();
            Edit.TakeClass(i, Classes[i]->IsChecked());
            ShowLines();
        });
    }
    Waiting = Costs.Warning("txtWaiting");
}

bool frmTMInvoice::CheckCustomer() {
    const QString code = Customer.Text();
    if (Customer.IsBlank() || clsARCustomer().Read("=", code)) return true;
    const int answer = Message(code.trimmed() + QStringLiteral(" is not on file. Do you want to add it now?"),
                               YesNo | QuestionIcon);
    Customer.Clear();
    if (answer == AnswerYes) EnterCode<frmARCustomer>("mnuARCustomers", code);
    return false;
}

bool frmTMInvoice::OpenEntry() {
    if (!Edit.Open(Customer.Text(), Number.Text()) || !MayChange()) return false;
    if (Edit.IsNew()) {
        if (clsARCustomer customer; customer.Read("=", Customer.Text())) Invoice.Job = customer.Job;
    }
    SetFound(!Edit.IsNew());
    Job.Enable(Edit.IsNew());
    btnReset->setEnabled(Edit.State() == TMInvoiceEdit::Deleted);
    Number.SetText(Invoice.Invoice().trimmed());
    ShowFields();
    if (Edit.IsNew()) Invoice.Job = ""; // until the user accepts it
    AskForCosts();
    ShowClasses();
    ShowWaiting();
    ShowLines();
    return true;
}

bool frmTMInvoice::MayChange() {
    if (Edit.State() == TMInvoiceEdit::Posted) {
        Message(
            QStringLiteral(
                "This invoice has been processed as well as its corresponding AR invoice.\nTo change it, "
                "delete invoice %1 in Accounts Receivable and process that.  Then open this one again and "
                "press 'Reset Cost Flags'.")
                .arg(Invoice.ReceivablesNumber()),
            ExclamationIcon);
        return false;
    }
    return Edit.State() != TMInvoiceEdit::Waiting ||
           AppMsgBox(
               QStringLiteral("This invoice has been processed but the corresponding AR invoice is still "
                              "unprocessed. Changing it will result in replacing prior information. Do you "
                              "wish to proceed?"),
               YesNo | QuestionIcon, TMTitle) == AnswerYes;
}

void frmTMInvoice::AskForCosts() {
    const QList<TMInvoiceEdit::ChangedCost> costs = Edit.ChangedCosts();
    if (costs.isEmpty()) return;
    QStringList priced, changed;
    for (const TMInvoiceEdit::ChangedCost& cost : costs) (cost.HasOwnPrice ? priced : changed) << cost.Text;
    if (!priced.isEmpty())
        Say(FirstLines(QStringLiteral("These costs have changed.  The prices that were typed for them stay:"),
                       priced));
    const bool take =
        !changed.isEmpty() &&
        AppMsgBox(FirstLines(QStringLiteral("Bill the new amounts and hours?  These costs have changed:"),
                             changed) +
                      QStringLiteral("\n\nAnswer No if another invoice bills the difference."),
                  YesNo | QuestionIcon, TMTitle) == AnswerYes;
    Edit.SettleCosts(costs, take);
    SetChanged();
}

bool frmTMInvoice::CheckJob() {
    if (Job.IsBlank() || !Edit.IsNew()) return true;
    if (!clsJCJob().Read("=", Job.Text())) {
        Message(Job.Text().trimmed() + QStringLiteral(" is not on job file."));
        return false;
    }
    if (!Edit.TakeJob(Job.Text())) {
        Job.SetText({});
        return false;
    }
    Job.Enable(false);
    SalesTax.Refresh();
    ShowClasses();
    ShowWaiting();
    ShowLines();
    SetChanged();
    return true;
}

// A job that is accepted ticks them all: what was chosen before would be lost.
void frmTMInvoice::ShowClasses() {
    for (int i = 0; i < Classes.size(); ++i) {
        Classes[i]->SetChecked(Invoice.Billed[i]() == u"1");
        Classes[i]->Enable(!Invoice.Job().isEmpty());
    }
}

void frmTMInvoice::ShowWaiting() {
    Waiting->setText(Invoice.Job().isEmpty() ? QString() : WaitingCosts(Invoice.Job()));
}

void frmTMInvoice::ShowLines() {
    for (clsTMDetail* row : {&Line, &Item}) row->UseIndex("ByInvoice"); // the catalog's lines first
    Lines.Show(RecordRows(Line, [this] { return Line.MoveFirst(); }));
    Items.Show(RecordRows(
        Item, [this] { return Item.MoveFirst(); }, [this] { return Item.Source() == u"IC"; }));
    ShowMarkups();
}

void frmTMInvoice::ClearEntry() {
    EntryWindow::ClearEntry();
    Edit.Close();
    for (Entry* box : std::as_const(Classes)) box->SetChecked(false);
    markupsSeen = false;
    Waiting->clear();
    btnReset->setEnabled(false);
    Body().Tabs()->setCurrentIndex(0);
}

void frmTMInvoice::TurnedTo(int page) {
    if (!IsOpen()) return;
    if (!Lines.CommitRow()) return Body().Tabs()->setCurrentIndex(0);
    if (!Items.CommitRow()) return Body().Tabs()->setCurrentIndex(1);
    if (page == MarkupPage) {
        markupsSeen = true;
        ShowMarkups();
        Markup.GoTo(MarkupText, 0);
    } else {
        (page == 0 ? Lines : Items).Reload();
    }
}

bool frmTMInvoice::DropLostCosts() {
    if (!Edit.DropLostCosts()) return false;
    Lines.Reload();
    return true;
}

bool frmTMInvoice::SaveEntry() {
    if (!DropLostCosts()) return false;
    if (!Edit.HasLines())
        return Refuse(
            QStringLiteral(
                "A TM invoice must include costs to bill.\nEntry cannot be validated at this time."),
            ExclamationIcon);
    for (const auto& [field, name] : {std::pair{&Income, "Income"},
                                      {&Receivables, "Receivables"},
                                      {&Cash, "Cash"},
                                      {&Retainage, "Retainage"},
                                      {&SalesTax, "Sales Tax"}}) {
        if (field->Number()) continue;
        return Refuse(QStringLiteral("Invalid %1 account number.").arg(QLatin1String(name)), *field,
                      ExclamationIcon);
    }
    if (!markupsSeen) {
        Say(QStringLiteral(
                "Markups have not been entered for this invoice.  Please check them now, and save again."),
            ExclamationIcon);
        Body().Tabs()->setCurrentIndex(MarkupPage);
        return false;
    }
    return Edit.Save();
}

bool frmTMInvoice::DeleteEntry() {
    return Message(DeleteQuestion, YesNo | QuestionIcon) == AnswerYes && Edit.Delete();
}

// The lines

void frmTMInvoice::SetUpLines() {
    Class.Letters(CostClassLetters).List(Codes::Classes);
    Lines.StartRow = [this] { Class.SetText(QStringLiteral("O")); };
    Lines.CheckRow = [this] {
        return LineText.IsBlank() && Amount.Amount().IsZero() ? EntryGrid::Drop : EntryGrid::Store;
    };
    Lines.StoringRow = [this](bool isNew) {
        if (!isNew) return true;
        Line.Customer = Invoice.Customer;
        Line.Invoice = Invoice.Invoice;
        Line.Source = "JC";
        Line.Pricing = "U";
        return true;
    };
}

void frmTMInvoice::SetUpItems() {
    Catalog.Note(
        QStringLiteral("Pricing (Enter S for  Sales Price  OR   U for Unit Cost).  Markups are added to the "
                       "sales price too."));
    ItemVendor.List(Codes::Vendors, [] { return CodeContext{.Module = CodeContext::TM}; })
        .Check([this] {
            if (ItemVendor.IsBlank() || clsAPVendor().Read("=", ItemVendor.Text())) return true;
            return Refuse(QStringLiteral("Vendor %1 is not on file.").arg(ItemVendor.Text().trimmed()));
        })
        .Corrected([this](const QString& former) {
            clsTMCatalog before, item;
            before.Read("=", former, ItemNo.Text());
            if (!item.Read("=", ItemVendor.Text(), ItemNo.Text())) return;
            ItemClass.SetText(item.Class());
            Follow(ItemText, before.Description(), item.Description());
            FindPrice();
        });
    ItemNo
        .List(Codes::Items,
              [this] { return CodeContext{.Module = CodeContext::TM, .Vendor = ItemVendor.Text()}; })
        .ChoiceLeadsTo(Quantity)
        .Check([this] {
            if (ItemNo.IsBlank() || clsTMCatalog().Read("=", ItemVendor.Text(), ItemNo.Text())) return true;
            return Refuse(QStringLiteral("Item does not exist in catalog."), ExclamationIcon);
        })
        .Corrected([this](const QString&) {
            clsTMCatalog item;
            if (!item.Read("=", ItemVendor.Text(), ItemNo.Text())) return;
            ItemClass.SetText(item.Class());
            ItemText.SetText(item.Description());
            FindPrice();
        });
    ItemText.Stretch();
    ItemClass.Skip();
    ItemClass.ReadOnly();
    UnitCost.Skip();
    ItemAmount.Skip();
    Quantity.Corrected([this](const QString&) { Extend(); });
    Pricing.Letters(QStringLiteral("US")).Corrected([this](const QString&) { FindPrice(); });
    Items.StartRow = [this] { Pricing.SetText(QStringLiteral("U")); };
    Items.CheckRow = [this] {
        if (ItemVendor.IsBlank() && ItemNo.IsBlank()) return EntryGrid::Drop;
        const bool isOther = ItemVendor.Text() != Item.Vendor() || ItemNo.Text() != Item.ItemNo();
        if (!ItemVendor.IsBlank() && !ItemNo.IsBlank() &&
            (!isOther || clsTMCatalog().Read("=", ItemVendor.Text(), ItemNo.Text())))
            return EntryGrid::Store;
        Say(QStringLiteral("Item does not exist in catalog."), ExclamationIcon);
        Items.GoTo(ItemVendor.IsBlank() ? ItemVendor : ItemNo);
        return EntryGrid::Refuse;
    };
    Items.StoringRow = [this](bool isNew) {
        if (!isNew) return true;
        Item.Customer = Invoice.Customer;
        Item.Invoice = Invoice.Invoice;
        Item.Source = "IC";
        return true;
    };
}

void frmTMInvoice::FindPrice() {
    clsTMCatalog item;
    if (!item.Read("=", ItemVendor.Text(), ItemNo.Text())) return;
    UnitCost.SetAmount(Pricing.Text() == u"S" ? item.SalePrice() : item.UnitCost());
    Extend();
}

void frmTMInvoice::Extend() {
    ItemAmount.SetAmount(UnitCost.Amount().Times(Quantity.Decimal()));
}

// What is added

void frmTMInvoice::SetUpMarkups() {
    Markup.MayAdd = Markup.MayDelete = false;
    for (GridColumn* shown : {&Row, &Basis, &MarkupAmount, &Billed}) shown->Skip().ReadOnly();
    const auto take = [this] {
        ::Markup& typed = Edit.Rates[size_t(Markup.CurrentRow())];
        typed.Description = MarkupText.Text();
        typed.Percentage = Rate.Decimal();
        Edit.Rates.Calculate();
        TaxOwed.SetAmount(Edit.Rates.SalesTax());
        for (int i = 0; i < Markup.RowCount(); ++i)
            Markup.WithRow(i, [&] {
                const ::Markup& row = Edit.Rates[size_t(i)];
                Basis.SetAmount(row.Basis);
                MarkupAmount.SetAmount(row.Amount);
                Billed.SetAmount(row.Billed);
            });
        return true;
    };
    MarkupText.Check([this, take] {
        if (MarkupText.Text().size() <= ::Markup::LongestDescription) return take();
        return Refuse(QStringLiteral("This description has more than %1 characters.  Please shorten it.  If "
                                     "it is sales tax, keep the words \"sales tax\".")
                          .arg(::Markup::LongestDescription));
    });
    Rate.As([](const QString& text) { return RateText(AsciiToPercentage(text, 999.99, -999.99, 4)); })
        .Check(take);
}

void frmTMInvoice::ShowMarkups() {
    Edit.CalculateMarkups();
    QList<QStringList> rows;
    for (int i = 0; i < int(Edit.Rates.size()); ++i) {
        const ::Markup& row = Edit.Rates[size_t(i)];
        rows.append({Markups::Caption(i), row.Basis.ToText(), row.Description, RateText(row.Percentage),
                     row.Amount.ToText(), row.Billed.ToText()});
    }
    Markup.SetRows(rows);
    TaxOwed.SetAmount(Edit.Rates.SalesTax());
}

static const Command invoices("mnuTMInvoices", [] { OpenWindow<frmTMInvoice>(); });
