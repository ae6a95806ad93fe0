#include "ap/clsAPVendor.h"
#include "po/Catalog.h"
#include "po/POMessages.h"
#include "po/PriceImport.h"
#include "po/VendorPrices.h"
#include "po/windows/frmPOAddItems.h"
#include "po/windows/frmPOPickItems.h"
#include "shared/window/EntryGrid.h"
#include "shared/window/MainWindow.h"
#include "shared/window/PickList.h"
#include "shared/window/ReportWindow.h"
#include <QFileInfo>
#include <QTabWidget>

namespace {

// One way of keeping the prices, on a page of its own.
class PricePage {
public:
    PricePage(Window& window, Form& page, QString question)
        : Question(std::move(question)), Place(page), Owner(window) {}
    virtual ~PricePage() = default;
    PricePage(const PricePage&) = delete;
    PricePage& operator=(const PricePage&) = delete;

    virtual bool IsComplete() const = 0; // there is something to save
    virtual bool Save() = 0;
    virtual void Clear() = 0;

    const QString Question; // before the window closes
    Form& Place;
    bool IsChanged = false, IsTouched = false;
    std::function<void()> Touched; // by the user
    std::function<void()> Opened;  // what is on file is shown

protected:
    Entry& AskVendor(const char* name) {
        return Known(
            Place.Code(name, QStringLiteral("Vendor"))
                .List(Codes::Vendors, [] { return CodeContext{.Database = 1}; }),
            [](const QString& code) { return clsAPVendor().Read("=", code); },
            QStringLiteral("Vendor not on file."));
    }
    Entry& AskDivision(const char* name) {
        return Known(
            Place.Code(name, QStringLiteral("Division")).List(Codes::Divisions),
            [](const QString& code) { return clsPOCatalogDivisions().Read("=", code); },
            QStringLiteral("Division not on file."));
    }

    Window& Owner;

private:
    Entry& Known(Entry& code, bool (*isKnown)(const QString&), const QString& problem) {
        return code.BeforeKey().ShowName().Check([this, &code, isKnown, problem] {
            if (code.IsBlank()) return true;
            if (isKnown(code.Text())) return Found();
            Say(problem);
            code.Clear();
            return false;
        });
    }
    virtual bool Found() { return true; } // a vendor or a division was typed
};

class ImportPage : public PricePage {
public:
    ImportPage(Window& window, Form& page)
        : PricePage(window, page, QStringLiteral("Import prices from Corvalane?")) {
        Job.List(Codes::Jobs)
            .ShowName()
            .Hint("Enter the job to which the cost categories of the list belong");
        Divisions.As([](const QString& text) { return text.toUpper(); })
            .Hint("Enter the divisions to import, or leave it blank for all");
        File = Place.Button("btnFile", NoFile, [this] { ChooseTransferFile(); });
        Items = &Place.Range("btnItems", QStringLiteral("All Ite&ms"), Codes::Items);
        Vendors = &Place.Beside().Range("btnVendors", QStringLiteral("All &Vendors"), Codes::Vendors,
                                        [] { return CodeContext{.Database = 1}; });
        Classes = &Place.Beside().Range("btnClasses", QStringLiteral("All C&lasses"), Codes::Classes);
        Update = &Place.CheckBox("chkUpdate", QStringLiteral("Update prices on file"));
    }
    bool IsComplete() const override { return !path.isEmpty() && !Job.IsBlank(); }
    bool Save() override {
        PriceImport import;
        import.File = path;
        import.Job = Job.Text();
        import.Divisions = Divisions.Text().trimmed();
        import.Items = Items->List();
        import.Vendors = Vendors->List();
        import.Classes = Classes->List();
        import.UpdatePrices = Update->IsChecked();
        const PriceImport::Result result = import.Run();
        if (result == PriceImport::VendorMissing) { // the vendors' window comes first
            IsChanged = false;
            QMetaObject::invokeMethod(
                &Owner, [this] { Owner.Close(); }, Qt::QueuedConnection);
        }
        return result == PriceImport::Imported;
    }
    void Clear() override {
        Job.Clear();
        Divisions.Clear();
        path.clear();
        File->setText(NoFile);
        for (RangeButton* range : {Items, Vendors, Classes}) range->SetList({});
        Update->SetChecked(false);
    }

private:
    void ChooseTransferFile() {
        const QString chosen =
            ChooseFile(QStringLiteral("Transfer File"),
                       QStringLiteral("Transfer files (e*.da%1);;All files (*)").arg(Session().Company),
                       QFileInfo(EstimateFolder()).isDir() ? EstimateFolder() : ResolveDataPath({}));
        if (chosen.isEmpty()) return;
        path = chosen;
        File->setText(QStringLiteral("Transfer File: ") +
                      EscapeAmpersands(QFileInfo(path).fileName().toUpper()));
        Touched();
        (Job.IsBlank() ? Job : Divisions).Focus();
    }

    const QString NoFile = QStringLiteral("&Transfer File");
    Entry& Job = Place.Code("fldJob", QStringLiteral("Job"));
    Entry& Divisions = Place.Text("fldDivisions", QStringLiteral("Divisions")).Characters(24);
    QString path;
    QPushButton* File;
    RangeButton *Items, *Vendors, *Classes;
    Entry* Update;
};

// All prices of a vendor in a division
class ListPage : public PricePage {
public:
    ListPage(Window& window, Form& page) : PricePage(window, page, QStringLiteral("Update vendor prices?")) {
        Item.MayEdit([this] {
                if (Prices.IsNewRow()) return true;
                return Owner.Refuse(
                    QStringLiteral("To replace an item, delete its row and add another one."));
            })
            .Pick([this] {
                clsPick pick;
                pick.Module = CodeContext::PO;
                pick.Division = Division.Text();
                return pick.PickItem();
            })
            .Check([this] { return CheckItem(); });
        Description.Shows([this] {
            clsPOMasterCatalog item;
            return item.Read("=", Division.Text(), Item.Text()) ? item.Name() : QString();
        });
        for (GridColumn* unit : {&Unit, &CatalogUnit}) unit->Keys(KeyFilter::UpperCode);
        Prices.setMinimumWidth(Prices.Widget()->sizeHint().width());
        Prices.CheckRow = [this] {
            if (!Item.IsBlank()) return EntryGrid::Store;
            Say(QStringLiteral("Please enter an item code."));
            Prices.GoTo(Item);
            return EntryGrid::Refuse;
        };
        AddItems = Place.Button("btnAddItems", QStringLiteral("&Add New Items"), [this] { Add(); });
        AddItems->setToolTip(QStringLiteral("Add new items from Master Catalog"));
        Clear();
    }
    bool IsComplete() const override { return Edit.IsOpen(); }
    bool Save() override { return Prices.CommitRow() && Edit.Save(); }
    void Clear() override {
        Prices.Clear();
        Edit.Close();
        for (Entry* key : {&Vendor, &Division}) key->Clear();
        Enable(false);
    }

private:
    void Enable(bool isOpen) {
        for (Entry* key : {&Vendor, &Division}) key->Enable(!isOpen);
        Prices.setEnabled(isOpen);
        AddItems->setEnabled(isOpen);
    }
    bool Found() override {
        if (Edit.IsOpen() || Vendor.IsBlank() || Division.IsBlank()) return true;
        if (!Edit.Open(Division.Text(), Vendor.Text())) return false;
        ShowPrices();
        Enable(true);
        Prices.FocusHere();
        Opened();
        return true;
    }
    void ShowPrices() {
        GridRows rows = RecordRows(
            Edit.Price, [this] { return Edit.First(); }, {}, [this] { return Edit.Last(); });
        rows.Save = [this](Record&, qint64 row) { return Edit.Store(row); };
        Prices.Show(rows);
    }
    bool CheckItem() {
        if (Item.IsBlank()) return true;
        if (Edit.Has(Item.Text()))
            return Owner.Refuse(QStringLiteral("Item %1 is already in the list.").arg(Item.Text().trimmed()));
        if (!Edit.FromCatalog(Item.Text()))
            return Owner.Refuse(QStringLiteral("Item not listed in catalog."));
        VendorPrice.SetAmount(Edit.Price.OrderingUnitCost());
        Unit.SetText(Edit.Price.OrderingUnit());
        CatalogPrice.SetAmount(Edit.Price.PricingUnitCost());
        CatalogUnit.SetText(Edit.Price.PricingUnit());
        return true;
    }
    void Add() {
        if (!Prices.CommitRow()) return;
        frmPOAddItems dialog(Edit.WithoutPrice());
        if (!dialog.Run() || dialog.Chosen().isEmpty() || !Edit.Add(dialog.Chosen())) return;
        ShowPrices();
        Prices.FocusHere();
        Touched();
    }

    VendorPriceEdit Edit;
    Entry& Vendor = AskVendor("fldListVendor");
    Entry& Division = AskDivision("fldListDivision");
    EntryGrid& Prices = Place.Grid("gridPrices", 12);
    GridColumn& Item = Prices.Code(QStringLiteral("Item Code"), &Edit.Price.ItemCode, 16);
    GridColumn& Description = Prices.Text(QStringLiteral("Description"));
    GridColumn& VendorPrice = Prices.Amount(QStringLiteral("Vendor Price"), &Edit.Price.OrderingUnitCost);
    GridColumn& Unit = Prices.Text(QStringLiteral("Unit"), &Edit.Price.OrderingUnit);
    GridColumn& CatalogPrice = Prices.Amount(QStringLiteral("Catalog Price"), &Edit.Price.PricingUnitCost);
    GridColumn& CatalogUnit = Prices.Text(QStringLiteral("Unit"), &Edit.Price.PricingUnit);
    GridColumn& VendorItem = Prices.Text(QStringLiteral("Vendor Item Code"), &Edit.Price.VendorItemCode);
    QPushButton* AddItems;
};

// One price after another
class ItemPage : public PricePage {
public:
    ItemPage(Window& window, Form& page) : PricePage(window, page, QStringLiteral("Update vendor prices?")) {
        Item.BeforeKey()
            .Pick([this] {
                return frmPOPickItems::Pick({.Vendor = Vendor.Text(), .Division = Division.Text()},
                                            !Vendor.IsBlank());
            })
            .ShowName([this](const QString& code) {
                clsPOMasterCatalog item;
                return item.Read("=", Division.Text(), code) ? item.Name() : QString();
            })
            .Hint("Enter an item code, or leave it blank to begin with the vendor's first item")
            .Check([this] { return CheckItem(); });
        for (Entry* code : {&VendorItem, &PricingUnit, &OrderingUnit}) code->Keys(KeyFilter::UpperCode);
        Factor.As([](const QString& text) { return DecimalText(TextToDouble(text), 5); });
        Factor.Bind([this] { return DecimalText(Price.ConversionFactor(), 5); },
                    [this](const QString& text) { Price.ConversionFactor = TextToDouble(text); });
        for (const auto& [cost, part] : {std::pair(&PricingCost, UnitCosts::PricingCost),
                                         {&Factor, UnitCosts::Conversion},
                                         {&OrderingCost, UnitCosts::OrderingCost}})
            cost->Corrected([this, part = part](const QString&) { Reconcile(part); });
        Form* line = &Place;
        for (const auto& [name, caption, operation] : {std::tuple("btnFirst", "&First", "MoveFirst"),
                                                       {"btnPrevious", "&Previous", "MovePrevious"},
                                                       {"btnNext", "&Next", "MoveNext"},
                                                       {"btnLast", "&Last", "MoveLast"}}) {
            Scan << line->Button(name, QString::fromLatin1(caption),
                                 [this, operation = operation] { Move(operation); });
            Scan.last()->setProperty(Repeats, true);
            line = &Place.Beside();
        }
        Clear();
    }
    bool IsComplete() const override { return isOpen; }
    bool Save() override {
        if (clsPOVendorPrices().GoTo(Price.BookMark())) return SaveStamped(Price);
        Say(QStringLiteral("Vendor's item not listed in catalog.")); // removed meanwhile
        return true;
    }
    void Clear() override {
        Price.AddNew();
        for (Entry* entry : {&Vendor, &Division, &Item, &VendorItem, &PricingCost, &PricingUnit, &Factor,
                             &OrderingCost, &OrderingUnit})
            entry->Clear();
        Enable(false);
    }

private:
    void Enable(bool open) {
        isOpen = open;
        for (Entry* key : {&Vendor, &Division}) key->Enable(!isOpen);
        for (Entry* entry : {&VendorItem, &PricingCost, &PricingUnit, &Factor, &OrderingCost, &OrderingUnit})
            entry->Enable(isOpen);
        for (QPushButton* button : std::as_const(Scan)) button->setEnabled(isOpen);
    }
    bool IsOfList() const {
        return Price.Division() == Division.Text() && Price.Vendor() == Vendor.Text() &&
               Price.Region() == NoRegion;
    }
    bool CheckItem() {
        if (Vendor.IsBlank() || Division.IsBlank()) return true;
        if (isOpen && (Item.IsBlank() || Item.Text() == Price.ItemCode())) {
            Item.SetText(Price.ItemCode());
            return true;
        }
        if (Item.IsBlank()) {
            if (Price.Read(">=", Division.Text(), Vendor.Text(), NoRegion) && IsOfList()) ShowPrice();
            return true;
        }
        if (!clsPOMasterCatalog().Read("=", Division.Text(), Item.Text())) {
            Say(QStringLiteral("Item not listed in catalog."));
            Item.SetText(isOpen ? Price.ItemCode() : QString());
            return false;
        }
        if (!clsPOVendorPrices().Read("=", Division.Text(), Vendor.Text(), NoRegion, Item.Text())) {
            Say(QStringLiteral("Vendor's item not listed in catalog."));
            if (isOpen) {
                Item.SetText(Price.ItemCode());
                return false;
            }
            Clear();
            Vendor.Focus();
            return true;
        }
        const QString wanted = Item.Text();
        if (!MayLeavePrice()) {
            Item.SetText(Price.ItemCode());
            return false;
        }
        Price.Read("=", Division.Text(), Vendor.Text(), NoRegion, wanted);
        ShowPrice();
        return true;
    }
    void ShowPrice() {
        if (Price.OrderingUnitCost() && (Price.ConversionFactor() == 0 || !Price.PricingUnitCost())) {
            Price.ConversionFactor = 1;
            Price.PricingUnit = Price.OrderingUnit();
            Price.PricingUnitCost = Price.OrderingUnitCost();
        }
        Item.SetText(Price.ItemCode());
        ShowValues();
        Enable(true);
        Opened();
    }
    void ShowValues() {
        for (Entry* entry : {&VendorItem, &PricingCost, &PricingUnit, &Factor, &OrderingCost, &OrderingUnit})
            entry->Refresh();
    }
    // What has been typed is not lost without a question.
    bool MayLeavePrice() {
        if (!IsChanged) return true;
        const int answer = AppMsgBox(Question, YesNoCancel | QuestionIcon, POTitle);
        return answer == AnswerNo || (answer == AnswerYes && Save());
    }
    void Move(const QByteArray& where) {
        if (!MayLeavePrice()) return;
        const Bookmark before = Price.BookMark();
        const bool found = where == "MoveFirst"  ? Price.Read(">=", Division.Text(), Vendor.Text(), NoRegion)
                           : where == "MoveLast" ? Price.Read("<=", Division.Text(), Vendor.Text(), NoRegion)
                                                 : Price.Read(where.constData());
        if (!found || !IsOfList()) Price.GoTo(before);
        ShowPrice();
    }
    void Reconcile(UnitCosts::Part typed) {
        if (!isOpen) return;
        UnitCosts costs{Price.PricingUnitCost(), Price.ConversionFactor(), Price.OrderingUnitCost()};
        costs.Typed(typed);
        Price.PricingUnitCost = costs.Pricing;
        Price.ConversionFactor = costs.Factor;
        Price.OrderingUnitCost = costs.Ordering;
        ShowValues();
    }

    clsPOVendorPrices Price;
    bool isOpen = false;
    Entry& Vendor = AskVendor("fldItemVendor");
    Entry& Division = AskDivision("fldItemDivision");
    Entry& Item = Place.Code("fldItem", QStringLiteral("Item Code"), {}, 16);
    Entry& VendorItem =
        Place.Text("fldVendorItem", QStringLiteral("Vendor's Item Code"), &Price.VendorItemCode);
    Form& Sum = Place.Frame(QStringLiteral("Costs"));
    Entry& PricingCost =
        Sum.Amount("fldPricingCost", QStringLiteral("Pricing Unit Cost"), &Price.PricingUnitCost);
    Entry& PricingUnit =
        Sum.Beside().Text("fldPricingUnit", QStringLiteral("Unit Description"), &Price.PricingUnit);
    Entry& Factor = Sum.Decimal("fldFactor", QStringLiteral("x  Conversion"));
    Entry& OrderingCost =
        Sum.Amount("fldOrderingCost", QStringLiteral("=  Ordering Unit Cost"), &Price.OrderingUnitCost);
    Entry& OrderingUnit =
        Sum.Beside().Text("fldOrderingUnit", QStringLiteral("Unit Description"), &Price.OrderingUnit);
    QList<QPushButton*> Scan;
};

class PercentagePage : public PricePage {
public:
    PercentagePage(Window& window, Form& page)
        : PricePage(window, page, QStringLiteral("Update vendor prices?")) {
        Percentage.Hint("Enter by how much to raise the vendor's prices, with a minus sign to lower them");
    }
    bool IsComplete() const override { return !Vendor.IsBlank() && Percentage.Decimal() != 0; }
    bool Save() override {
        const int changed = ChangeVendorPrices(Vendor.Text(), Divisions.List(), Percentage.Decimal(),
                                               [this](const clsPOVendorPrices& price, Money before) {
                                                   Division.SetText(price.Division().trimmed());
                                                   Item.SetText(price.ItemCode().trimmed());
                                                   OldCost.SetAmount(before);
                                                   NewCost.SetAmount(price.OrderingUnitCost());
                                               });
        if (changed < 0) return false;
        ShowStatus(changed == 1 ? QStringLiteral("1 price changed.")
                                : QStringLiteral("%1 prices changed.").arg(changed));
        return true;
    }
    void Clear() override {
        for (Entry* entry : {&Vendor, &Percentage, &Division, &Item, &OldCost, &NewCost}) entry->Clear();
        Divisions.SetList({});
    }

private:
    Entry& Vendor = AskVendor("fldPercentVendor");
    Entry& Percentage = Place.Percent("fldPercentage", QStringLiteral("Percentage"));
    RangeButton& Divisions = Place.Range("btnDivisions", QStringLiteral("All &Divisions"), Codes::Divisions);
    Form& Now = Place.Frame(QStringLiteral("Price being changed"));
    Entry& Division = Now.Display("lblDivision", QStringLiteral("Division"));
    Entry& Item = Now.Display("lblItem", QStringLiteral("Item"));
    Entry& OldCost = Now.Total("lblOldCost", QStringLiteral("Old Unit Cost"));
    Entry& NewCost = Now.Total("lblNewCost", QStringLiteral("New Unit Cost"));
};

class frmPOCatalogPrices : public Window {
public:
    frmPOCatalogPrices() : Window(QStringLiteral("Purchase Order: Catalog Prices & Import")) {
        RefusalTitle = POTitle;
        pages.push_back(
            std::make_unique<ImportPage>(*this, Body().Page(QStringLiteral("Estimating Import"))));
        pages.push_back(std::make_unique<ListPage>(*this, Body().Page(QStringLiteral("Item Scan Method"))));
        pages.push_back(std::make_unique<ItemPage>(*this, Body().Page(QStringLiteral("One Item Method"))));
        pages.push_back(
            std::make_unique<PercentagePage>(*this, Body().Page(QStringLiteral("Percentage Method"))));
        for (const auto& page : pages) {
            page->Touched = [this] { UserChanged(); };
            page->Opened = [this] {
                Page().IsTouched = true;
                Page().IsChanged = false;
                EnableButtons();
            };
        }
        btnSave = Button("btnSave", {}, [this] {
            if (Save()) Reset();
        });
        ExitButton("btnCancel", QStringLiteral("&Cancel"), [this] { Cancel(); });
        ExitButton("btnExit", QStringLiteral("E&xit"));
        SetDefault(btnSave);
        connect(Body().Tabs(), &QTabWidget::currentChanged, this, [this](int page) { TurnedTo(page); });
        ShowPage();
    }
    ~frmPOCatalogPrices() override { Body().Tabs()->disconnect(this); } // the pages go before their tabs

private:
    PricePage& Page() const { return *pages[size_t(current)]; }
    void UserChanged() override {
        Page().IsTouched = true;
        Page().IsChanged = Page().IsComplete();
        EnableButtons();
    }
    // A click on what is not enabled yet opens it, as Tab does.
    void mousePressEvent(QMouseEvent* event) override {
        Window::mousePressEvent(event);
        FinishField();
    }
    void EnableButtons() { btnSave->setEnabled(Page().IsChanged); }
    void Cancel() { // Esc too
        if (!Page().IsTouched) return Close();
        if (!Page().IsChanged ||
            AppMsgBox(QStringLiteral("Cancel this entry?"), YesNo | QuestionIcon, POTitle) == AnswerYes)
            Reset();
    }
    // Tab does not lead to the other pages: leaving one saves it.
    void ShowPage() {
        for (const auto& page : pages) page->Place.setEnabled(page.get() == &Page());
        btnSave->setText(current == 0 ? QStringLiteral("&Import") : QStringLiteral("&Save"));
        EnableButtons();
    }
    void TurnedTo(int page) {
        if (page == current) return;
        if (Page().IsChanged && !Save()) return Body().Tabs()->setCurrentIndex(current);
        ClearPage();
        current = page;
        ShowPage();
    }
    bool Save() { return Page().Save(); }
    void ClearPage() {
        Page().Clear();
        Page().IsChanged = Page().IsTouched = false;
    }
    void Reset() {
        ClearPage();
        EnableButtons();
        FocusFirstIn(&Page().Place);
    }
    bool MayClose() override {
        if (!Page().IsChanged) return true;
        const int answer = AppMsgBox(Page().Question, YesNoCancel | QuestionIcon, POTitle);
        return MayLeave(answer, [this] { return Save(); });
    }

    std::vector<std::unique_ptr<PricePage>> pages;
    int current = 0;
    QPushButton* btnSave;
};

const Command prices("mnuPOCatalogPriceMaintenance", [] { OpenWindow<frmPOCatalogPrices>(); });

} // namespace
