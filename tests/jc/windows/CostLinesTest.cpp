#include "Windows.h"
#include "gl/clsGLAccount.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCJob.h"
#include "jc/windows/JobColumns.h"
#include "jc/windows/QuickAdd.h"
#include "shared/window/FormParts.h"

namespace {

// An invoice as several modules have it: a vendor's address, terms, the lines that bear the cost.
class frmCostLines : public Window {
public:
    frmCostLines() : Window(QStringLiteral("Invoice")) {
        Retainage.Base = [this] { return Gross.Amount(); };
        SetUpJobColumns({.Job = Job,
                         .Category = Category,
                         .Class = &Class,
                         .Account = Account,
                         .Description = &Description,
                         .NewClass = [] { return QStringLiteral("S"); }});
        Lines.SetRows({});
        Forms.Show({{"     1", "Small"}, {"     2", "Tall"}, {"     3", "Wide"}}, {"     2"});
    }

    Form& First = Body().Page("Invoice");
    Entry& Gross = First.Amount("fldGross", "Amount").Check([this] {
        Retainage.Recalculate();
        return true;
    });
    RateAndAmount Retainage{First, "Retainage", "fldRetainage"};
    DateRange Due{First, "fldDue", "All due dates", "Due dates from"};
    EntryGrid& Lines = First.Grid("lstLines", 5);
    GridColumn& Job = Lines.Code("Job");
    GridColumn& Category = Lines.Code("Category");
    GridColumn& Class = Lines.Code("Class", nullptr, 1);
    GridColumn& Account = Lines.Account("Account");
    GridColumn& Description = Lines.Text("Description");
    GridColumn& Amount = Lines.Amount("Amount");

    clsJCJob Purchaser;
    Form& Second = Body().Page("Address");
    bool HasAddress = (AddAddress(Second, "fld",
                                  {.Address1 = &Purchaser.PurchaserAddress1,
                                   .Address2 = &Purchaser.PurchaserAddress2,
                                   .City = &Purchaser.PurchaserCity,
                                   .State = &Purchaser.PurchaserState,
                                   .Zip = &Purchaser.PurchaserZip,
                                   .Phone = &Purchaser.PurchaserPhone}),
                       true);
    TwoLists Forms{Body().Page("Forms"), "All forms", "Chosen forms", true};
};

// One category of a job after another.
class frmCategories : public EntryWindow {
public:
    frmCategories() : EntryWindow(QStringLiteral("Categories")) {
        Edits(Category);
        KeptKeys = 1;
    }
    clsJCCategory Category;
    Entry& Job = Body().Code("fldJob", "Job", &Category.Job).Key().List(Codes::Jobs).ShowName();
    Entry& Code = Body().Code("fldCategory", "Category", &Category.Category).Key();
    Entry& Name = Body().Text("fldName", "Name", &Category.Name);
};

class CostLinesTest : public WindowTest {
protected:
    CostLinesTest() {
        for (const auto& [number, name] : {std::pair(51000, "Construction"), std::pair(52000, "Houses")}) {
            clsGLAccount account;
            account.AddNew();
            account.Account = number;
            account.AccountType = "P";
            account.Name = name;
            EXPECT_TRUE(account.Save());
        }
        for (const char* number : {"1", "2"}) {
            clsJCJob job;
            job.AddNew();
            job.Job = number;
            job.Name = "House";
            job.Account = 51000;
            EXPECT_TRUE(job.Save());
        }
        for (const auto& [job, code] : {std::pair("1", "10"), std::pair("1", "20"), std::pair("2", "10")}) {
            clsJCCategory category;
            category.AddNew();
            category.Job = job;
            category.Category = code;
            EXPECT_TRUE(category.Save());
        }
        window = &OpenWindow<frmCostLines>();
        Settle();
    }
    QString Line(int row = 0) { return GridRow(window->Lines, row); }
    static void TypeCells(std::initializer_list<const char*> cells) {
        for (const char* cell : cells) {
            Type(QString::fromLatin1(cell));
            Press(Qt::Key_Tab);
        }
    }
    frmCostLines* window;
};

} // namespace

TEST_F(CostLinesTest, AJobBringsItsAccountAndItsCategories) {
    window->Lines.FocusHere();
    TypeCells({"1", "10", "", "", "250"}); // class and account are proposed
    EXPECT_EQ(Line(), u"     1|    10|S|51000|Construction|$250.00");
    TypeCells({"", "52000", "75"}); // no job: straight to the account
    EXPECT_EQ(Line(1), u"|||52000|Houses|$75.00");
    Picture(*window, "cost-lines");

    window->Lines.GoTo(window->Job, 0);
    TypeCells({"2"}); // has the category too
    EXPECT_EQ(Line(), u"     2|    10|S|51000|Construction|$250.00");
    window->Lines.GoTo(window->Account, 0);
    Type("999");
    User.Expect("999 is not a posting account in the General Ledger.");
    Press(Qt::Key_Tab);
    EXPECT_EQ(window->Lines.CurrentRow(), 0);
    TypeCells({"52000"});
    EXPECT_EQ(window->Description.Text(), u"Houses");
}

TEST_F(CostLinesTest, AJobOrCategoryNotOnFileIsAddedOnTheSpotOrRefused) {
    window->Lines.FocusHere();
    TypeCells({"1", "10"});
    window->Lines.GoTo(window->Job);
    WhenOpens<frmAddJob>([](frmAddJob& add) { Click(add, "btnCancel"); });
    TypeCells({"4", "1"});
    EXPECT_EQ(Line(), u"     1|    10|S|||");
    window->Lines.GoTo(window->Job);
    WhenOpens<frmAddJob>([](frmAddJob& add) {
        TypeIn(add, "fldName", "Garage");
        Click(add, "btnOK");
    });
    TypeCells({"3"});
    EXPECT_TRUE(clsJCJob().Read("=", "3"));
    EXPECT_EQ(Line(), u"     3|||||");
    WhenOpens<frmAddCat>([](frmAddCat& add) { Click(add, "btnCancel"); });
    TypeCells({"77"});
    WhenOpens<frmAddCat>([](frmAddCat& add) { Click(add, "btnOK"); });
    Press(Qt::Key_Tab); // it stands there still
    EXPECT_TRUE(clsJCCategory().Read("=", "3", "77"));
    EXPECT_EQ(window->Class.Text(), u"S");
}

TEST_F(CostLinesTest, AJobStaysForItsNextCategory) {
    auto& categories = OpenWindow<frmCategories>();
    Settle();
    TypeCells({"2", "30", "Roof"});
    EXPECT_EQ(Shown(categories, "fldJobName"), u"House");
    Click(categories, "btnSave");
    EXPECT_EQ(Focus(), categories.Code.Widget());
    TypeCells({"40", "Walls"});
    Click(categories, "btnSave");
    EXPECT_TRUE(clsJCCategory().Read("=", "2", "40"));
    Press(Qt::Key_Escape); // gives up the job, then the window
    EXPECT_TRUE(categories.Job.IsBlank());
    Press(Qt::Key_Escape);
    EXPECT_EQ(OpenWindows().size(), 1);
}

TEST_F(CostLinesTest, ARateAndItsAmountGiveEachOther) {
    TypeIn(*window, "fldGross", "950");
    TypeIn(*window, "fldRetainageRate", "10");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(*window, "fldRetainageAmount"), u"$95.00");
    Type("100");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(*window, "fldRetainageRate"), u"10.53%");
    EXPECT_FALSE(window->Retainage.IsByRate());
    TypeIn(*window, "fldGross", "1000"); // the amount stays
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(*window, "fldRetainageRate"), u"10.00%");
    EXPECT_EQ(Shown(*window, "fldRetainageAmount"), u"$100.00");
}

TEST_F(CostLinesTest, ATypedDateChoosesTheRange) {
    EXPECT_TRUE(window->Due.Includes(QDate(1999, 1, 1)));
    TypeIn(*window, "fldDueFrom", "100110");
    Press(Qt::Key_Tab);
    EXPECT_FALSE(window->Due.IsAll());
    User.Expect("10/01/2010 is after 09/15/2010.");
    EXPECT_FALSE(window->Due.Accepts());
    Type("090110");
    Press(Qt::Key_Tab);
    EXPECT_TRUE(window->Due.Accepts());
    EXPECT_TRUE(window->Due.Includes(QDate(2010, 9, 15)));
    EXPECT_FALSE(window->Due.Includes(QDate(2010, 9, 16)));
}

TEST_F(CostLinesTest, RowsMoveBetweenTwoLists) {
    Press(Qt::Key_PageDown, Qt::ControlModifier);
    Picture(*window, "address");
    Press(Qt::Key_PageDown, Qt::ControlModifier);
    auto& all = Find<QTreeWidget>(*window, "lstAll");
    auto& chosen = Find<QTreeWidget>(*window, "lstSelected");
    EXPECT_EQ(all.topLevelItemCount(), 2);
    all.selectAll();
    Click(*window, "btnAdd");
    EXPECT_EQ(window->Forms.Chosen(), (QStringList{"     2", "     1", "     3"}));
    Picture(*window, "two-lists");
    chosen.clearSelection();
    chosen.topLevelItem(2)->setSelected(true);
    Click(*window, "btnUp");
    EXPECT_EQ(window->Forms.Chosen(), (QStringList{"     2", "     3", "     1"}));
    Click(*window, "btnRemove");
    EXPECT_EQ(window->Forms.Chosen(), (QStringList{"     2", "     1"}));
}
