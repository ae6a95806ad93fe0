#include "ap/clsAPVendor.h"
#include "shared/Session.h"
#include "shared/data/EditSession.h"
#include "shared/window/EntryWindow.h"
#include "shared/window/MainWindow.h"
#include "tm/clsTMInvoice.h"

namespace {

// All items, saved or cancelled together.
class frmTMCatalog : public EntryWindow {
public:
    frmTMCatalog() : EntryWindow(QStringLiteral("Time & Material Billing: Item Catalog")) {
        RefusalTitle = TMTitle;
        SaveQuestion = QStringLiteral("Save current entries?");
        btnDelete->hide();
        Vendor.List(Codes::Vendors).Check([this] {
            if (Vendor.IsBlank() || clsAPVendor().Read("=", Vendor.Text())) return true;
            return Refuse(QStringLiteral("Vendor not on file."));
        });
        Items.KeyTakenText = QStringLiteral("This item number already exists on file.");
        ItemNo.Check([this] {
            clsTMCatalog known(Edit.Data());
            if (ItemNo.IsBlank() || !known.Read("=", Vendor.Text(), ItemNo.Text()) ||
                known.BookMark() == Items.CurrentId())
                return true;
            return Refuse(Items.KeyTakenText, ExclamationIcon);
        });
        Class.Letters(CostClassLetters).List(Codes::Classes);
        Unit.Keys(KeyFilter::UpperCode).List([] {
            return CodeList{{QStringLiteral("CUYD"), {}},
                            {QStringLiteral("EACH"), {}},
                            {QStringLiteral("HOUR"), {}},
                            {QStringLiteral("SQFT"), {}}};
        });
        Description.Check([this] {
            return !Description.IsBlank() || Refuse(QStringLiteral("An item should have a description."));
        });
        Items.CheckRow = [this] {
            GridColumn* const missing = Vendor.IsBlank()   ? &Vendor
                                        : ItemNo.IsBlank() ? &ItemNo
                                        : Class.IsBlank()  ? &Class
                                                           : nullptr;
            if (!missing) return EntryGrid::Store;
            if (Vendor.IsBlank() && ItemNo.IsBlank() && Description.IsBlank()) return EntryGrid::Drop;
            Items.GoTo(*missing);
            return EntryGrid::Refuse;
        };
        Items.StoringRow = [this](bool isNew) {
            if (!isNew) return true;
            Item.CreatedBy = Session().User;
            Item.CreatedOn = QDateTime::currentDateTime();
            return true;
        };
        Description.Stretch();
        Items.setMinimumWidth(Items.Widget()->sizeHint().width());
        Load();
    }

private:
    void Load() {
        if (Edit.Load({RowsOf<clsTMCatalog>(QStringLiteral("1"), {})}, TMTitle))
            Items.Show(RecordRows(Item, [this] { return Item.MoveFirst(); }));
    }
    bool SaveEntry() override { return Edit.Save(TMTitle); }
    void CancelEntry() override { Edit.Clear(); }
    void ClearEntry() override {
        EntryWindow::ClearEntry();
        Edit.Clear();
        Load();
    }

    EditSession Edit;
    clsTMCatalog Item{Edit.Data()};
    EntryGrid& Items = Body().Grid("gridItems", 14);
    GridColumn& Vendor = Items.Code(QStringLiteral("Vendor"), &Item.Vendor);
    GridColumn& ItemNo = Items.Code(QStringLiteral("Item No"), &Item.ItemNo);
    GridColumn& Class = Items.Text(QStringLiteral("Class"), &Item.Class);
    GridColumn& Description = Items.Text(QStringLiteral("Description"), &Item.Description);
    GridColumn& UnitCost = Items.Amount(QStringLiteral("Unit Cost"), &Item.UnitCost);
    GridColumn& Unit = Items.Text(QStringLiteral("Unit Desc."), &Item.UnitDescription);
    GridColumn& SalePrice = Items.Amount(QStringLiteral("Sales Price"), &Item.SalePrice);
};

const Command catalog("mnuTMCatalog", [] { OpenWindow<frmTMCatalog>(); });

} // namespace
