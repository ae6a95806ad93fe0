#include "po/windows/frmPOPendings.h"

#include "ap/clsAPVendor.h"
#include "gl/windows/PostingCheck.h"
#include "jc/JCLibrary.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCJob.h"
#include "po/POMessages.h"
#include "po/PONumbers.h"
#include "po/clsPOCatalog.h"
#include "po/clsPORemarks.h"
#include "po/windows/frmPOAddNewItems.h"
#include "po/windows/frmPOAddVarcode.h"
#include "po/windows/frmPONewDivision.h"
#include "shared/Session.h"
#include "shared/report/clsReport.h"
#include "shared/window/FormParts.h"
#include "shared/window/MainWindow.h"
#include "shared/window/PickList.h"
#include "shell/windows/Shell.h"

namespace {

// Shows a letter of the record as the text that stands for it.
void BindLetter(Entry& choice, Field<QString>& field, const QStringList& texts, const QString& letters) {
    choice.Bind([&field, texts,
                 letters] { return field().isEmpty() ? QString() : texts.value(letters.indexOf(field())); },
                [&field, texts, letters](const QString& text) {
                    field = QString(letters.mid(texts.indexOf(text), text.isEmpty() ? 0 : 1));
                });
}

// A subcontract is ordered in percent of its price.
bool IsShare(const QString& unit) {
    return unit.trimmed().compare(u"PCT", Qt::CaseInsensitive) == 0;
}

QStringList ClassNames() {
    QStringList names;
    for (const QChar letter : CostClassLetters) names << CostClassName(letter);
    return names;
}

} // namespace

frmPOPendings::frmPOPendings() : EntryWindow(POTitle), numbersByJob(PONumberingNow() == PONumbering::Job) {
    RefusalTitle = POTitle;
    SavedText = QStringLiteral("Last purchase order saved.");
    CancelledText = QStringLiteral("Last purchase order cancelled.");
    DeletedText = QStringLiteral("Last purchase order deleted.");
    SetUpHeader();
    SetUpGeneral();
    SetUpLines();
    SetUpTotals();
    Button("btnCalculator", QStringLiteral("Calc&ulator"), ShowCalculator)->setFocusPolicy(Qt::ClickFocus);
    connect(Body().Tabs(), &QTabWidget::currentChanged, this, [this](int page) { TurnedTo(page); });
    ClearEntry();
}

// Whole descriptions, where there is room; elsewhere the column takes less.
QSize frmPOPendings::sizeHint() const {
    return EntryWindow::sizeHint() + QSize(30 * fontMetrics().averageCharWidth(), 0);
}

// Nothing can be typed on the other pages before there is an order; and the totals count every line.
void frmPOPendings::TurnedTo(int page) {
    if (page == 0) return;
    if (!IsOpen() && !(FinishField() && IsOpen())) {
        Body().Tabs()->setCurrentIndex(0);
        Number.Focus();
    } else if (page == 2 && !Lines.CommitRow()) {
        Body().Tabs()->setCurrentIndex(1);
    }
}

// Which order it is

void frmPOPendings::SetUpHeader() {
    Number.Key()
        .Pick([] {
            CodeContext all;
            all.Module = CodeContext::PO;
            return PickCode(Codes::PurchaseOrders, all);
        })
        .Hint("Enter a new or existing purchase order number.  Press F2 for a list of purchase orders.")
        .Entering([this] {
            if (Number.IsBlank()) SayErrors([this] { ProposeNumber(); }, POTitle); // else it is typed
        })
        .Check([this] { return CheckNumber(); });
    Vendor.List(Codes::Vendors)
        .Pick([] { return PickCode(Codes::Vendors); })
        .ShowName()
        .Hint("Enter a Vendor code.  Press F2 for a list of Vendors.")
        .Check([this] { return CheckVendor(); })
        .Corrected([this](const QString& former) { TakeVendor(former); });
    BindLetter(Type, Order.POType, {POTypeName(POTypes::ChangeOrder), POTypeName(POTypes::Standard)},
               POTypes::ChangeOrder + POTypes::Standard);
}

void frmPOPendings::ProposeNumber() {
    if (PONumberingNow() != PONumbering::System) return;
    proposedNumber = NextPONumber();
    Number.SetText(proposedNumber);
}

// The job gives a new order its number.
bool frmPOPendings::CheckNumber() {
    if (!numbersByJob || Edit.IsOpen() || clsPOPending().Read("=", Number.Text())) return true;
    Number.Clear();
    Job.Focus();
    return true;
}

bool frmPOPendings::OpenEntry() {
    // A number that was only proposed and is taken now means a new order all the same.
    const bool isTaken = !Number.IsTouched() && Number.Text() == proposedNumber &&
                         !proposedNumber.isEmpty() && clsPOPending().Read("=", proposedNumber);
    if (!Edit.Open(isTaken ? NextPONumber() : Number.Text())) return false;
    Number.SetText(Order.Number());
    SetFound(!Edit.IsNew());
    ShowFields();
    ShowState();
    Lines.Show(RecordRows(Line, [this] { return Line.Read(">=", Order.Number(), 0); }));
    return true;
}

void frmPOPendings::ShowState() {
    const bool isProcessed = Order.IsProcessed() == u"1" || Order.Status() == POStatuses::Complete;
    Revision.SetText(IsOpen() ? Order.Revision.Text() : QString());
    Status.SetText(!IsOpen()      ? QString()
                   : Edit.IsNew() ? QStringLiteral("New PO")
                                  : POStatusName(Order.Status()));
    Complete.Show(isProcessed);
    Issued.Show(!Issued.IsBlank());
    setWindowTitle(!IsOpen()      ? POTitle
                   : isProcessed  ? QStringLiteral("Issued Purchase Order")
                   : Edit.IsNew() ? QStringLiteral("Pending Purchase Order")
                                  : QStringLiteral("Pendings Purchase Order"));
}

void frmPOPendings::EnableEntry(bool isOpen) {
    EntryWindow::EnableEntry(isOpen);
    if (isOpen && numbersByJob && Edit.IsNew()) Job.Enable(false);
}

void frmPOPendings::UserChanged() {
    EntryWindow::UserChanged();
    if (IsOpen()) btnDelete->setEnabled(true);
}

void frmPOPendings::ClearEntry() {
    EntryWindow::ClearEntry();
    Edit.Close();
    proposedNumber.clear();
    Body().Tabs()->setCurrentIndex(0);
    Revision.Clear();
    Status.Clear();
    for (Entry* ofIssued : {&Complete, &Issued}) ofIssued->Show(false);
    setWindowTitle(POTitle);
}

// To whom, and for which job

bool frmPOPendings::CheckVendor() {
    const bool isOther = Vendor.Text() != Vendor.OldText();
    if (Vendor.IsBlank() || !(isOther || Edit.IsNew())) return true;
    if (!clsAPVendor().Read("=", Vendor.Text())) return Refuse(QStringLiteral("Vendor not on file in AP"));
    if (isOther && !Vendor.OldText().isEmpty() &&
        AppMsgBox(
            QStringLiteral("A new vendor code has been entered. The prices stay as they are.\nType the "
                           "new vendor's under 'Line Details'.\nDo you wish to proceed with the change?"),
            YesNo | QuestionIcon, POTitle) != AnswerYes)
        Vendor.SetText(Vendor.OldText());
    return true;
}

void frmPOPendings::TakeVendor(const QString& former) {
    clsAPVendor vendor, before;
    if (!vendor.Read("=", Vendor.Text())) return;
    const bool isOfFormer = Order.Status() == POStatuses::Pending && before.Read("=", former) &&
                            Order.Class() == before.CostClass();
    if (Order.Class().isEmpty() || isOfFormer) Order.Class = vendor.CostClass();
    Order.TakeVendor(vendor, Totals);
    ShowFields();
    ShowState();
}

bool frmPOPendings::CheckJob() {
    if (Job.IsBlank()) return true;
    if (!clsJCJob().Read("=", Job.Text()))
        return Refuse(QStringLiteral("Job %1 is not on file.").arg(Job.Text().trimmed()));
    return Edit.IsOpen() || (Edit.OpenForJob(Job.Text()) && OpenKey({Order.Number()}));
}

CodeContext frmPOPendings::OfJob() const {
    CodeContext context;
    context.Module = CodeContext::PO;
    context.Job = Order.Job();
    return context;
}

bool frmPOPendings::CheckCategory(const QString& category) {
    return category.trimmed().isEmpty() || clsJCCategory().Read("=", Order.Job(), category);
}

void frmPOPendings::SetUpGeneral() {
    Job.List(Codes::Jobs)
        .Pick([] { return PickCode(Codes::Jobs); })
        .ShowName()
        .Hint("Enter a job.  Press F2 for a list of jobs.")
        .Check([this] { return CheckJob(); })
        .Corrected([this](const QString& former) {
            if (!Edit.IsOpen()) return;
            Edit.FollowJob(former);
            ShowFields();
        });
    if (numbersByJob) Job.BeforeKey();
    Category.List(Codes::Categories, [this] { return OfJob(); })
        .Pick([this] {
            if (!Order.Job().isEmpty()) return PickCode(Codes::Categories, OfJob());
            Say(QStringLiteral("Invalid Job Code."));
            Job.Focus();
            return QString();
        })
        .ShowName()
        .Hint("Lines without a category get this one.")
        .Check([this] {
            if (CheckCategory(Category.Text())) return true;
            Say(QStringLiteral("Category %1 is not on file.").arg(Category.Text().trimmed()));
            Category.SetText({});
            return false;
        })
        .Corrected([this](const QString& former) {
            Lines.CommitRow(); // it may be in that category too
            if (Edit.FollowCategory(former)) Lines.Reload();
        });
    auto& classes = static_cast<QComboBox&>(*Class.Widget());
    classes.addItems(ClassNames());
    BindLetter(Class, Order.Class, ClassNames(), CostClassLetters);
    Account.Check(PostingCheck(*this, Account, "Invalid GL Posting Account."));
    Buyer.Entering([this] {
        if (Buyer.IsBlank()) Buyer.SetText(Session().User);
    });

    Form& order = General.Frame(QStringLiteral("Vendor Order Address"));
    AddAddress(order, "fldOrder",
               {.Address1 = &Order.OrderAddress1,
                .Address2 = &Order.OrderAddress2,
                .City = &Order.OrderCity,
                .State = &Order.OrderState,
                .Zip = &Order.OrderZip});
    Form& shipping = General.Beside().Frame(QStringLiteral("Delivery Destination Address"));
    AddAddress(shipping, "fldShipping",
               {.Address1 = &Order.ShippingAddress1,
                .Address2 = &Order.ShippingAddress2,
                .Address3 = &Order.ShippingAddress3,
                .City = &Order.ShippingCity,
                .State = &Order.ShippingState,
                .Zip = &Order.ShippingZip});

    const QStringList forms = ReportTemplates(QStringLiteral("Poz*.rpt"));
    const auto addForm = [&](Form& form, const char* name, const char* label, Field<QString>& field) {
        Entry& entry = form.Choice(name, QString::fromLatin1(label), forms);
        entry.Bind(
            [&field, forms] { // in the letters of the list
                for (const QString& known : forms)
                    if (known.compare(field(), Qt::CaseInsensitive) == 0) return known;
                return QString();
            },
            [&field](const QString& text) { field = text; });
        return &entry;
    };
    FormName = addForm(General, "cboForm", "Form Name", Order.FormName);
    QuotationForm = addForm(General.Beside(), "cboQuotation", "Quotation Form", Order.QuotationForm);
}

// What is ordered

void frmPOPendings::SetUpLines() {
    Division.List(Codes::Divisions).Check([this] { return CheckDivision(); });
    for (GridColumn* code : {&Division, &Item})
        code->Corrected([this](const QString&) { FillFromCatalog(); });
    Item.Pick([this] {
            CodeContext prices;
            prices.Module = CodeContext::PO;
            prices.Division = Division.Text();
            prices.Vendor = Order.Vendor();
            prices.Region = NoRegion;
            return PickCode(Codes::Items, prices);
        })
        .Hint("A new item will be added to the catalog")
        .Check([this] { return CheckItem(); });
    LineCategory.List(Codes::Categories, [this] { return OfJob(); })
        .IfBlank([this] { return Order.Category(); })
        .Check([this] {
            if (CheckCategory(LineCategory.Text())) return true;
            return Refuse(QStringLiteral("Category not on file."));
        });
    Quantity.Check([this] { return Extend(TextToDouble(Quantity.OldText())); });
    UnitCost
        .Bind([this] { return Line.OrderedPrice().ToText(); },
              [this](const QString& text) { Line.UnitCost = AtoC(text); })
        .Check([this] { return Extend(Quantity.Decimal()); });
    Extended.Check([this] {
        FindPrice();
        return true;
    });
    Unit.IfBlank([] { return QStringLiteral("EA"); }).Check([this] { return FollowUnit(); });
    Reason.List(Codes::Reasons).Check([this] {
        return CheckVarianceCode(Reason, clsPORemarks::VarianceReason, Edit.Remarks);
    });
    Resolution.List(Codes::Resolutions).Check([this] {
        return CheckVarianceCode(Resolution, clsPORemarks::VarianceResolution, Edit.Remarks);
    });
    // An order that the user has declared standard or a change order has no variances to explain.
    for (GridColumn* code : {&Reason, &Resolution}) code->Skip([this] { return Type.IsTouched(); });

    Lines.CheckRow = [this] {
        if (Division.IsBlank() && Item.IsBlank() && Name.IsBlank() && Extended.Amount().IsZero())
            return EntryGrid::Drop;
        // A corrected division may lack the item; whoever corrects both does so one after the other.
        if (Division.Text() == Line.Division() || IsItemKnown()) return EntryGrid::Store;
        if (!CheckItem()) {
            Lines.GoTo(Item);
            return EntryGrid::Refuse;
        }
        FillFromCatalog();
        return EntryGrid::Store;
    };
    Lines.Deleting = [this](const QList<int>& rows) {
        clsPOPendingLine line(Edit.Session.Data());
        for (int row : rows)
            if (line.GoTo(Lines.IdOf(row)) && !Edit.MayDelete(line)) return false;
        return Lines.AskToDelete(rows);
    };
    Lines.StoringRow = [this](bool isNew) {
        if (isNew) {
            Line.Number = Order.Number();
            Line.LineNo = Edit.NextLineNumber();
        }
        if (Line.Category().isEmpty()) Line.Category = Order.Category();
        if (Line.OrderingUnit().trimmed().isEmpty()) Line.OrderingUnit = "EA";
        return true;
    };
    Lines.RowsChanged = [this] {
        if (!Edit.IsOpen()) return;
        Edit.UpdateTotals();
        Complete.Refresh(); // more may be ordered
        ShowTotals();
    };
}

// The amounts of the row at hand, as it was with that quantity
void frmPOPendings::ReadAmounts(clsPOPendingLine& line, double quantity) const {
    line.QuantityOrdered = quantity;
    line.UnitCost = UnitCost.Amount();
    line.ExtendedCost = Extended.Amount();
}

bool frmPOPendings::Extend(double formerQuantity) {
    if (formerQuantity == 0 && UnitCost.Amount().IsZero()) {
        FindPrice();
        return true;
    }
    clsPOPendingLine former;
    ReadAmounts(former, formerQuantity);
    return ShowCost(former.CostOf(Quantity.Decimal(), UnitCost.Amount()));
}

bool frmPOPendings::ShowCost(Money cost) {
    if (const QString problem = Extended.Rules().Problem(cost.ToText()); !problem.isEmpty())
        return Refuse(problem);
    Extended.SetAmount(cost);
    return true;
}

// In any other unit the price of a subcontract is that of one, unless another was typed.
bool frmPOPendings::FollowUnit() {
    const bool becomesShare = IsShare(Unit.Text());
    if (becomesShare == IsShare(Unit.OldText()) || (becomesShare && Order.Class() != u"S")) return true;
    const auto found = Edit.FromCatalog(Division.Text(), Item.Text(), 1);
    if (!found) return true;
    const Money whole = found->ExtendedCost, share = whole.Times(0.01);
    if (UnitCost.Amount() != (becomesShare ? whole : share)) return true;
    if (!ShowCost(whole.Times(Quantity.Decimal() * (becomesShare ? 0.01 : 1)))) return false;
    UnitCost.SetAmount(becomesShare ? share : whole);
    return true;
}

void frmPOPendings::FindPrice() {
    clsPOPendingLine line;
    ReadAmounts(line, Quantity.Decimal());
    UnitCost.SetAmount(line.OrderedPrice());
}

bool frmPOPendings::CheckDivision() {
    if (Division.IsBlank() || Division.Text() == Division.OldText()) return true;
    return clsPOCatalogDivisions().Read("=", Division.Text()) || frmPONewDivision(Division.Text()).Run();
}

bool frmPOPendings::IsItemKnown() {
    return Item.IsBlank() || Division.IsBlank() ||
           clsPOMasterCatalog().Read("=", Division.Text(), Item.Text());
}

bool frmPOPendings::CheckItem() {
    if (IsItemKnown()) return true;
    frmPOAddNewItems::Line line{.Division = Division.Text(),
                                .Vendor = Order.Vendor(),
                                .Item = Item.Text(),
                                .Job = Order.Job(),
                                .Class = Order.Class()};
    const QString former = Item.OldText().trimmed();
    if (former.isEmpty() || former == Item.Text().trimmed()) { // else the line tells of another item
        const bool isShare = IsShare(Unit.Text());
        line.Name = Name.Text();
        line.Category = LineCategory.Text();
        line.Unit = isShare ? QString() : Unit.Text();
        line.Cost = UnitCost.Amount().Times(isShare ? 100 : 1);
    }
    return frmPOAddNewItems(line).Run() && IsItemKnown();
}

void frmPOPendings::FillFromCatalog() {
    const auto found = Edit.FromCatalog(Division.Text(), Item.Text(), Quantity.Decimal());
    if (!found) return;
    Name.SetText(found->Name);
    Unit.SetText(found->Unit);
    if (LineCategory.IsBlank()) LineCategory.SetText(Order.Category());
    Quantity.SetText(DecimalText(found->Quantity, 5));
    UnitCost.SetAmount(found->UnitCost);
    Extended.SetAmount(found->ExtendedCost);
}

// What comes on top

void frmPOPendings::SetUpTotals() {
    struct Charge {
        Entry &Rate, &Amount;
        Field<double>& Stored;
    };
    for (const Charge& charge :
         {Charge{TaxRate, Tax, Totals.TaxRate}, Charge{FreightRate, Freight, Totals.FreightRate},
          Charge{DiscountRate, Discount, Totals.DiscountRate}}) {
        charge.Rate.Check([this, &rate = charge.Rate] {
            if (!rate.IsTouched()) return true;
            if (&rate == &FreightRate) Totals.FreightIsAmount = false;
            Edit.UpdateTotals();
            ShowTotals();
            return true;
        });
        charge.Amount.Check([this, &amount = charge.Amount, &rate = charge.Stored] {
            if (!amount.IsTouched()) return true;
            Edit.UpdateRate(rate, amount.Amount());
            ShowTotals();
            return true;
        });
    }

    Form& remarks = Charges.Frame(QStringLiteral("Remarks"));
    int number = 0;
    for (const auto& [code, text] : {std::pair(&Order.Remark1, &Order.RemarkName1),
                                     {&Order.Remark2, &Order.RemarkName2},
                                     {&Order.Remark3, &Order.RemarkName3},
                                     {&Order.Remark4, &Order.RemarkName4}}) {
        const QByteArray name = "fldRemark" + QByteArray::number(++number);
        Entry& remark = remarks.Code(name.constData(), QStringLiteral("%1.").arg(number), code);
        Entry& words = remarks.Beside().Text((name + "Text").constData(), {}, text);
        remark.List(Codes::Remarks).Corrected([&remark, &words](const QString&) {
            clsPORemarks known;
            if (known.Read("=", clsPORemarks::PermanentRemark, remark.Text())) words.SetText(known.Name());
        });
    }
}

void frmPOPendings::ShowTotals() {
    for (Entry* shown :
         {&OrderNet, &Gross, &TaxRate, &Tax, &FreightRate, &Freight, &Net, &DiscountRate, &Discount})
        shown->Refresh();
}

// Saving

void frmPOPendings::GoTo(PurchaseOrderEdit::Part part) {
    switch (part) {
    case PurchaseOrderEdit::Nothing:
        break;
    case PurchaseOrderEdit::Vendor:
        return Vendor.Focus();
    case PurchaseOrderEdit::Job:
        return Job.Focus();
    case PurchaseOrderEdit::Category:
        return Category.Focus();
    case PurchaseOrderEdit::Account:
        return Account.Focus();
    case PurchaseOrderEdit::Class:
        return Class.Focus();
    case PurchaseOrderEdit::FormName:
        return FormName->Focus();
    case PurchaseOrderEdit::QuotationForm:
        return QuotationForm->Focus();
    case PurchaseOrderEdit::Details:
        Body().Tabs()->setCurrentIndex(1);
        Lines.FocusHere();
        for (const GridColumn* column : {&Division, &Item, &LineCategory})
            for (int row = 0; row < Lines.RowCount(); ++row) {
                const QString code = Lines.TextOf(row, *column);
                if (column == &LineCategory ? !CheckCategory(code) : code.trimmed().isEmpty())
                    return Lines.GoTo(*column, row);
            }
    }
}

bool frmPOPendings::SaveEntry() {
    if (const auto missing = Edit.Missing(); missing != PurchaseOrderEdit::Nothing) {
        ShowTotals();
        GoTo(missing);
        return false;
    }
    if (Edit.ChargesNoJob() &&
        !::AskCarefully(
            QStringLiteral("Save lines without a category?\nNo job is charged for them.  To charge job "
                           "%1, answer No and enter a category.")
                .arg(Order.Job().trimmed()),
            POTitle)) {
        Category.Focus();
        return false;
    }
    const bool saved = Edit.Save();
    if (!saved && Edit.RefusedOverBudget) Overrun.Focus();
    return saved;
}

bool frmPOPendings::DeleteEntry() {
    const bool isIssued = Order.Status() >= POStatuses::RevisedPending;
    if (isIssued) {
        QString question =
            QStringLiteral("Delete purchase order %1?\nIt has been issued.").arg(Order.Number().trimmed());
        if (Order.Status() == POStatuses::RevisedPending)
            question += QStringLiteral("  The whole order is deleted, not only its revision.");
        if (!::AskCarefully(question, POTitle)) return false;
    } else if (AppMsgBox(QStringLiteral("Delete this Pending PO?"), YesNo | QuestionIcon, POTitle) !=
               AnswerYes) {
        return false;
    }
    if (Edit.Delete()) return true;
    NextEntry();
    ShowStatus(QStringLiteral("Last purchase order was not deleted."));
    return false;
}

static const Command orders("mnuPOPending", [] { OpenWindow<frmPOPendings>(); });
