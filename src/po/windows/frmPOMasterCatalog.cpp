#include "jc/JCLibrary.h"
#include "po/Catalog.h"
#include "po/POMessages.h"
#include "po/windows/CatalogItems.h"
#include "po/windows/frmPONewDivision.h"
#include "shared/data/EditSession.h"
#include "shared/window/EntryWindow.h"
#include "shared/window/MainWindow.h"

namespace {

// The items of one division, saved or cancelled together.
class frmPOMasterCatalog : public EntryWindow {
public:
    frmPOMasterCatalog() : EntryWindow(QStringLiteral("Purchase Order: Master Catalog")) {
        SavedText = QStringLiteral("Last division saved.");
        CancelledText = QStringLiteral("Last division cancelled.");
        SaveQuestion = QStringLiteral("Save Items in this Division?");
        DeleteQuestion = QStringLiteral("Delete entire Division?");
        Division.Key()
            .List(Codes::Divisions)
            .ShowName()
            .Hint("Enter a catalog division.  Press F2 for a list.")
            .Check([this] { return CheckDivision(); });
        EditCatalogItems(
            Items, Item, {Code, Name, Price, Category}, [this] { return Division.Text(); },
            [](const QString& text) { Say(text); });
        Class.Letters(CostClassLetters).List(Codes::Classes);
        Unit.Keys(KeyFilter::UpperCode);
        Items.setMinimumWidth(Items.Widget()->sizeHint().width());
    }

private:
    bool CheckDivision() {
        if (Division.IsBlank() || clsPOCatalogDivisions().Read("=", Division.Text()) ||
            frmPONewDivision(Division.Text()).Run())
            return true;
        Say(QStringLiteral("Division not on file."));
        Division.Clear();
        return false;
    }
    bool OpenEntry() override {
        const QString division = Division.Text();
        if (!Edit.Load({RowsOf<clsPOMasterCatalog>(QStringLiteral("Division = ?"), {division})}, POTitle))
            return false;
        Items.Show(CatalogItems(Item, division));
        SetFound(Item.RecordCount() > 0);
        Items.FocusHere();
        return true;
    }
    void UserChanged() override {
        EntryWindow::UserChanged();
        if (IsChanged()) SetFound(true);
    }
    bool SaveEntry() override { return Edit.Save(POTitle); }
    bool DeleteEntry() override {
        return ::AskCarefully(DeleteQuestion, POTitle) && DeleteDivision(Division.Text());
    }
    void ClearEntry() override {
        EntryWindow::ClearEntry();
        Edit.Clear();
    }

    EditSession Edit;
    clsPOMasterCatalog Item{Edit.Data()};
    Entry& Division = Body().Code("fldDivision", "Division");
    EntryGrid& Items = Body().Grid("gridItems", 14);
    GridColumn& Code = Items.Code("Item Code", &Item.ItemCode, 16);
    GridColumn& Name = Items.Text("Description", &Item.Name);
    GridColumn& Category = Items.Code("Category", &Item.Category);
    GridColumn& Class = Items.Code("Class", &Item.Class, 1);
    GridColumn& Unit = Items.Text("Unit Desc.", &Item.PricingUnit);
    GridColumn& Price = Items.Amount("Unit Price", &Item.UnitPrice);
    GridColumn& Tag = Items.Text("User Defined Tag", &Item.UserTag);
};

const Command catalog("mnuPOCatalogItems", [] { OpenWindow<frmPOMasterCatalog>(); });

} // namespace
