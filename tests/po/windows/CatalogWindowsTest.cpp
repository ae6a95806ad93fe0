#include "Windows.h"
#include "ap/clsAPVendor.h"
#include "jc/JobCost.h"
#include "po/Catalog.h"
#include "po/clsPOCatalog.h"
#include "po/windows/frmPOAddItems.h"
#include "po/windows/frmPOExtendedPick.h"
#include "po/windows/frmPONewDivision.h"
#include <QTemporaryDir>

namespace {

class CatalogWindowsTest : public JobCostBooks<WindowTest> {
protected:
    CatalogWindowsTest() {
        for (const char* code : {"ACE", "BOB", "12"}) {
            clsAPVendor vendor;
            vendor.AddNew();
            vendor.Vendor = code;
            vendor.Name = QStringLiteral("%1 Lumber").arg(QLatin1String(code));
            EXPECT_TRUE(vendor.Save());
        }
        clsPOCatalogDivisions division;
        division.AddNew();
        division.Division = "10";
        division.Name = "Framing Lumber";
        EXPECT_TRUE(division.Save());
        AddItem("NAIL", 1.5_usd);
        AddItem("STUD", 9.99_usd);
    }
    static void AddItem(const char* code, Money cost) {
        clsPOMasterCatalog item;
        item.AddNew();
        item.Division = "10";
        item.ItemCode = code;
        item.Name = QStringLiteral("%1, galvanized").arg(QLatin1String(code));
        item.PricingUnit = "EACH";
        item.UnitPrice = cost;
        clsPOVendorPrices price;
        price.AddNew();
        price.Vendor = "ACE";
        price.OrderingUnitCost = price.PricingUnitCost = cost;
        price.OrderingUnit = price.PricingUnit = "EACH";
        price.ConversionFactor = 1;
        price.VendorItemCode = QStringLiteral("X-%1").arg(QLatin1String(code));
        EXPECT_TRUE(AddToCatalog(item, price));
    }
    static QWidget& Opened(const char* menuItem) {
        CommandOf(QString::fromLatin1(menuItem))();
        Settle();
        return *OpenWindows().last();
    }
    static QWidget& Prices(int page) {
        QWidget& window = Opened("mnuPOCatalogPriceMaintenance");
        Turn(window, page);
        return window;
    }
    static void Turn(QWidget& window, int page) {
        auto* tabs = window.findChild<QTabWidget*>()->tabBar();
        QTest::mouseClick(tabs, Qt::LeftButton, {}, tabs->tabRect(page).center());
        Settle();
    }
    static void Fill(QWidget& window, const char* name, const char* text) {
        TypeIn(window, name, QLatin1String(text));
        Press(Qt::Key_Tab);
    }
    static QString Cost(const char* item) {
        clsPOVendorPrices price;
        price.Read("=", "10", "ACE", NoRegion, item);
        return price.OrderingUnitCost.Text() + u' ' + price.PreviousCost.Text();
    }
};

} // namespace

TEST_F(CatalogWindowsTest, ADivisionsItemsAreEditedTogether) {
    QWidget& window = Opened("mnuPOCatalogItems");
    WhenOpens<frmPONewDivision>([](frmPONewDivision& add) { Click(add, "btnCancel"); });
    User.Expect("Division not on file.");
    Fill(window, "fldDivision", "77");
    WhenOpens<frmPONewDivision>([](frmPONewDivision& add) {
        TypeIn(add, "fldName", "Roofing");
        Click(add, "btnAdd");
    });
    Fill(window, "fldDivision", "77");
    EXPECT_EQ(Shown(window, "fldDivisionName"), u"Roofing");
    Click(window, "btnCancel");
    Fill(window, "fldDivision", "10");
    EXPECT_EQ(Shown(window, "fldDivisionName"), u"Framing Lumber");
    Press(Qt::Key_Tab);
    Press(Qt::Key_Delete); // the description goes
    Press(Qt::Key_Tab);
    Type("999");
    User.Expect("Category 999 is not on file.");
    Press(Qt::Key_Tab);
    Press(Qt::Key_Escape);
    Picture(window, QStringLiteral("frmPOMasterCatalog"));
    clsPOMasterCatalog item;
    ASSERT_TRUE(item.Read("=", "10", "NAIL"));
    EXPECT_FALSE(item.Name().isEmpty());
    Click(window, "btnSave");
    ASSERT_TRUE(item.Read("=", "10", "NAIL"));
    EXPECT_EQ(item.Name(), QString());

    Fill(window, "fldDivision", "10");
    User.Expect("Delete entire Division?", AnswerYes);
    Click(window, "btnDelete");
    EXPECT_FALSE(clsPOCatalogDivisions().Read("=", "10"));
    EXPECT_EQ(item.RecordCount() + clsPOVendorPrices().RecordCount(), 0);
}

TEST_F(CatalogWindowsTest, ADivisionHasItsVendors) {
    QWidget& window = Opened("mnuPOCatalogDivisions");
    Fill(window, "fldDivision", "10");
    Press(Qt::Key_Down);
    for (const char* problem : {"Vendor ZZ not on file.", "Vendor already listed in division."}) {
        Type(QString::fromLatin1(problem).startsWith(u"Vendor Z") ? "ZZ" : "ACE");
        User.Expect(problem);
        Press(Qt::Key_Tab);
        Press(Qt::Key_Escape);
    }
    WhenOpens<frmPOExtendedPick>([](frmPOExtendedPick& pick) {
        Picture(pick, QStringLiteral("frmPOExtendedPick"));
        Find<QTreeWidget>(pick, "lstVendors").selectAll();
        Click(pick, "btnOK");
    });
    Click(window, "btnAssign");
    Picture(window, QStringLiteral("frmPOCatalogDivisions"));
    EXPECT_EQ(clsPOPricingRegions().RecordCount(), 1);
    Click(window, "btnSave");
    EXPECT_EQ(clsPOPricingRegions().RecordCount(), 3);
    Fill(window, "fldDivision", "10");
    User.Expect("Delete entire Division?", AnswerYes);
    Click(window, "btnDelete");
    EXPECT_FALSE(clsPOCatalogDivisions().Read("=", "10"));
    EXPECT_EQ(clsPOPricingRegions().RecordCount(), 0);
}

TEST_F(CatalogWindowsTest, ADivisionKeepsTheNameThatAColleagueGivesItMeanwhile) {
    QWidget& window = Opened("mnuPOCatalogDivisions");
    const auto enterVendor = [&] {
        Find<EntryGrid>(window, "gridVendors").FocusHere();
        Type("ACE");
        Press(Qt::Key_Tab);
    };
    Fill(window, "fldDivision", "20");
    Fill(window, "fldName", "Mine");
    enterVendor();
    clsPOCatalogDivisions theirs;
    theirs.AddNew();
    theirs.Division = "20";
    theirs.Name = "Theirs";
    ASSERT_TRUE(theirs.Save());
    User.Expect("20 is already on file.");
    Click(window, "btnSave");
    Type("30");
    Click(window, "btnSave");
    ASSERT_TRUE(theirs.Read("=", "30") && clsPOPricingRegions().Read("=", "30", "ACE", NoRegion));
    EXPECT_EQ(theirs.Name(), u"Mine");

    Fill(window, "fldDivision", "20");
    ASSERT_TRUE(theirs.Read("=", "20"));
    EXPECT_EQ(theirs.Name(), u"Theirs");
    theirs.Name = "Corrected";
    ASSERT_TRUE(theirs.Save());
    enterVendor();
    Click(window, "btnSave");
    EXPECT_TRUE(theirs.Read("=", "20") && clsPOPricingRegions().Read("=", "20", "ACE", NoRegion));
    EXPECT_EQ(theirs.Name(), u"Corrected");
}

TEST_F(CatalogWindowsTest, AVendorsPriceListIsEditedAsAWhole) {
    clsPOVendorPrices price;
    ASSERT_TRUE(price.Read("=", "10", "ACE", NoRegion, "NAIL"));
    ASSERT_TRUE(price.Delete());
    QWidget& window = Prices(1);
    User.Expect("Vendor not on file.");
    Fill(window, "fldListVendor", "ZZ");
    Fill(window, "fldListVendor", "ACE");
    Fill(window, "fldListDivision", "10");
    EXPECT_FALSE(Find(window, "btnSave").isEnabled());
    auto& grid = Find<QTableView>(window, "gridPrices");
    EXPECT_EQ(GridRow(grid, 0), u"STUD|STUD, galvanized|$9.99|EACH|$9.99|EACH|X-STUD");
    WhenOpens<frmPOAddItems>([](frmPOAddItems& add) {
        Find<QTreeWidget>(add, "lstAll").selectAll();
        Click(add, "btnAdd");
        Picture(add, QStringLiteral("frmPOAddItems"));
        Click(add, "btnOK");
    });
    Click(window, "btnAddItems");
    EXPECT_EQ(GridRow(grid, 0), u"NAIL|NAIL, galvanized|$1.50|EACH|$1.50|EACH|");
    Press(Qt::Key_Down);
    Press(Qt::Key_Tab);
    Type("12");
    Press(Qt::Key_Up);
    EXPECT_EQ(GridRow(grid, 1), u"STUD|STUD, galvanized|$12.00|EACH|$12.00|EACH|X-STUD");
    Picture(window, QStringLiteral("frmPOCatalogPrices2"));
    Turn(window, 2); // saves
    EXPECT_EQ(Cost("STUD"), u"$12.00 $9.99");
    EXPECT_EQ(Cost("NAIL"), u"$1.50 $0.00");
}

TEST_F(CatalogWindowsTest, PricesAreChangedOneByOneOrByPercent) {
    QWidget& window = Prices(2);
    Fill(window, "fldItemVendor", "ACE");
    Fill(window, "fldItemDivision", "10");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldItem"), u"NAIL");
    Fill(window, "fldFactor", "12");
    EXPECT_EQ(Shown(window, "fldOrderingCost"), u"$18.00");
    EXPECT_EQ(Shown(window, "fldFactor"), u"12.00000");
    Picture(window, QStringLiteral("frmPOCatalogPrices3"));
    User.Expect("Update vendor prices?", AnswerYes);
    Click(window, "btnNext");
    EXPECT_EQ(Cost("NAIL"), u"$18.00 $0.00");
    EXPECT_EQ(Shown(window, "fldItem"), u"STUD");
    Click(window, "btnNext");
    EXPECT_EQ(Shown(window, "fldOrderingCost"), u"$9.99");
    Fill(window, "fldOrderingCost", "50");
    User.Expect("Cancel this entry?", AnswerYes);
    Click(window, "btnCancel");
    Turn(window, 3);
    Fill(window, "fldPercentVendor", "ACE");
    Fill(window, "fldPercentage", "-10");
    Picture(window, QStringLiteral("frmPOCatalogPrices4"));
    Click(window, "btnSave");
    EXPECT_EQ(Cost("STUD"), u"$8.99 $0.00");
    Click(window, "btnExit");
}

TEST_F(CatalogWindowsTest, LeavingTheImportRunsIt) {
    QTemporaryDir folder;
    Session().DataPath = folder.path();
    const QString path = folder.filePath(QStringLiteral("elumber.da1"));
    QFile file(path);
    ASSERT_TRUE(file.open(QIODevice::WriteOnly));
    file.write("1,0,\"\",\"BOB\",400,\"M\",\"STUD\",\"Stud\",5,\"EACH\",9.5,0,0,\"10\",\"\"\r\n");
    file.close();
    QWidget& window = Prices(0);
    WhenOpens<QFileDialog>([&](QFileDialog& dialog) {
        auto* field = dialog.findChild<QLineEdit*>();
        field->setFocus();
        field->setText(path);
        Press(Qt::Key_Return);
    });
    Click(window, "btnFile");
    EXPECT_FALSE(Find(window, "btnSave").isEnabled());
    Fill(window, "fldJob", "200");
    Picture(window, QStringLiteral("frmPOCatalogPrices1"));
    User.Expect("Import prices from Corvalane?", AnswerCancel);
    Click(window, "btnExit");
    User.Expect("Prices have been successfully imported.");
    Turn(window, 1);
    EXPECT_TRUE(clsPOVendorPrices().Read("=", "10", "BOB", NoRegion, "STUD"));
}
