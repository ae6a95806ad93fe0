#include "ap/clsAPVendor.h"
#include "po/Catalog.h"
#include "po/POMessages.h"
#include "po/clsPOCatalog.h"
#include "po/windows/frmPOExtendedPick.h"
#include "shared/data/EditSession.h"
#include "shared/window/EntryWindow.h"
#include "shared/window/MainWindow.h"
#include <QPushButton>

namespace {

// A catalog division and the vendors that have prices in it.
class frmPOCatalogDivisions : public EntryWindow {
public:
    frmPOCatalogDivisions() : EntryWindow(QStringLiteral("Purchase Order: Catalog Divisions")) {
        Edits(Stored);
        SavedText = QStringLiteral("Last division saved.");
        CancelledText = QStringLiteral("Last division cancelled.");
        DeletedText = QStringLiteral("Last division deleted.");
        SaveQuestion = QStringLiteral("Save this Division?");
        DeleteQuestion = QStringLiteral("Delete entire Division?");
        Division.Key()
            .List(Codes::Divisions)
            .MayBeNew()
            .Hint("Enter a new or existing catalog division.  Press F2 for a list.");
        Vendor.List(Codes::Vendors, [] { return CodeContext{.Database = 1}; }).Check([this] {
            return CheckVendor();
        });
        VendorName.Shows([this] {
            clsAPVendor vendor;
            return vendor.Read("=", Vendor.Text()) ? vendor.Name() : QString();
        });
        Vendors.CheckRow = [this] {
            if (!Vendor.IsBlank()) return EntryGrid::Store;
            if (Vendors.IsNewRow()) return EntryGrid::Drop;
            Say(QStringLiteral("Please enter a vendor, or remove the row with Ctrl+Delete."));
            Vendors.GoTo(Vendor);
            return EntryGrid::Refuse;
        };
        Vendors.StoringRow = [this](bool) {
            FillIn();
            return true;
        };
    }

private:
    bool CheckVendor() {
        if (Vendor.IsBlank()) return true;
        if (!clsAPVendor().Read("=", Vendor.Text()))
            Say(QStringLiteral("Vendor %1 not on file.").arg(Vendor.Text().trimmed()));
        else if (IsListed(Vendor.Text()))
            Say(QStringLiteral("Vendor already listed in division."));
        else
            return true;
        return false;
    }
    bool IsListed(const QString& vendor) {
        return clsPOPricingRegions(Edit.Data()).Read("=", Division.Text(), vendor, NoRegion);
    }
    void FillIn() {
        Row.Division = Division.Text();
        Row.Region = NoRegion;
        Stamp(Row);
    }
    // Called again, it takes in what others have changed meanwhile.
    bool Load() {
        if (!Edit.Load({RowsOf<clsPOPricingRegions>(QStringLiteral("Division = ?"), {Division.Text()})},
                       POTitle))
            return false;
        Vendors.Show(RecordRows(Row, [this] { return Row.MoveFirst(); }));
        return true;
    }
    void Assign() {
        frmPOExtendedPick pick;
        if (!Vendors.CommitRow() || !pick.Run()) return;
        bool added = false;
        for (const QString& vendor : std::as_const(pick.Chosen)) {
            if (IsListed(vendor)) continue;
            Row.AddNew();
            Row.Vendor = vendor;
            FillIn();
            added = Row.Save() || added;
        }
        if (!added) return;
        Vendors.Reload();
        SetChanged();
    }

    bool OpenEntry() override {
        if (!EntryWindow::OpenEntry() || !Load()) return false;
        if (IsFound())
            Vendors.FocusHere();
        else
            SetChanged();
        return true;
    }
    bool TakeKey(const QStringList& key) override {
        clsPOPricingRegions row(Edit.Data());
        for (clsPOPricingRegions& vendor : Each(row)) {
            vendor.Division = key.first();
            vendor.SaveMoved();
        }
        Vendors.Reload();
        return EntryWindow::TakeKey(key);
    }
    bool SaveEntry() override {
        return Edit.Save(POTitle, [this] { Stored.Save(); });
    }
    bool DeleteEntry() override {
        return ::AskCarefully(DeleteQuestion, POTitle) && DeleteDivision(Division.Text());
    }
    void ClearEntry() override {
        EntryWindow::ClearEntry();
        Edit.Clear();
    }
    void EnableEntry(bool isOpen) override {
        EntryWindow::EnableEntry(isOpen);
        btnAssign->setEnabled(isOpen);
        btnRefresh->setEnabled(isOpen);
    }

    clsPOCatalogDivisions Stored;
    EditSession Edit;
    clsPOPricingRegions Row{Edit.Data()};
    Entry& Division = Body().Code("fldDivision", "Division", &Stored.Division);
    Entry& Name = Body().Text("fldName", "Name", &Stored.Name);
    EntryGrid& Vendors = Body().Grid("gridVendors", 12);
    GridColumn& Vendor = Vendors.Code("Vendor", &Row.Vendor);
    GridColumn& VendorName = Vendors.Text("Vendor Name");
    QPushButton* btnAssign = Body().Button("btnAssign", "&Assign multiple vendors", [this] { Assign(); });
    QPushButton* btnRefresh = Body().Beside().Button("btnRefresh", "&Refresh", [this] {
        if (Vendors.CommitRow() && Load()) Vendors.FocusHere();
    });
};

const Command divisions("mnuPOCatalogDivisions", [] { OpenWindow<frmPOCatalogDivisions>(); });

} // namespace
