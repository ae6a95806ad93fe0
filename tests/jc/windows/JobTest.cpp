#include "Windows.h"
#include "ap/clsAPVendor.h"
#include "gl/clsGLAccount.h"
#include "gl/clsGLPosting.h"
#include "gl/windows/frmGLJournal.h"
#include "jc/JobCost.h"
#include "jc/clsJCProject.h"
#include "jc/windows/QuickAdd.h"
#include "jc/windows/frmJCDetail.h"
#include "jc/windows/frmJCJob.h"
#include "jc/windows/frmJCPayment.h"
#include "jc/windows/frmJCProject.h"
#include "jc/windows/frmJobInfo.h"
#include "shared/clsLock.h"
#include "shell/windows/frmOverride.h"
#include "shell/windows/frmTW.h"

namespace {

// Job 200, category 100, detail M / ACE / 1 of 400.00; the jobs window is open.
class JobTest : public JobCostBooks<WindowTest> {
protected:
    JobTest() {
        Post("100", "M", "ACE", "1", 400_usd);
        for (const char* code : {"ACE", "BOB"}) {
            clsAPVendor vendor;
            vendor.AddNew();
            vendor.Vendor = code;
            vendor.Name = QStringLiteral("%1 Builders").arg(QLatin1String(code));
            EXPECT_TRUE(vendor.Save());
        }
        for (const auto& [number, name] : {std::pair(51000, "Construction"), std::pair(52000, "Houses")}) {
            clsGLAccount account;
            account.AddNew();
            account.Account = number;
            account.AccountType = "P";
            account.Name = name;
            EXPECT_TRUE(account.Save());
        }
        Window = &OpenWindow<frmJCJob>();
        Settle();
    }
    static EntryGrid& Grid(QWidget& window, const char* name, const char* column = nullptr, int row = 0) {
        auto& grid = Find<EntryGrid>(window, name);
        if (column) grid.GoTo(*grid.FindColumn(QString::fromLatin1(column)), row);
        return grid;
    }
    // Cell after cell; an empty text passes over one.
    static void TypeRow(std::initializer_list<const char*> cells) {
        for (const char* cell : cells) {
            Type(QString::fromLatin1(cell));
            Press(Qt::Key_Tab);
        }
    }
    EntryGrid& Categories() { return Grid(*Window, "lstCat"); }
    void OpenJob(const char* number = "200") {
        TypeIn(*Window, "fldJob0", QString::fromLatin1(number));
        Press(Qt::Key_Tab);
    }
    void InDetails(std::function<void(frmJCDetail&)> work) {
        WhenOpens<frmJCDetail>(std::move(work));
        Click(*Window, "btnCosts");
    }

    frmJCJob* Window;
};

} // namespace

TEST_F(JobTest, AJobIsEditedOnThreeLevelsWhileOthersSave) {
    const auto enterDetails = [this](frmJCDetail& window) {
        EXPECT_EQ(window.windowTitle(), u"Job 200 - House, Category 100 - Framing");
        EntryGrid& details = Grid(window, "lstDetail", "Amount");
        Type("450");
        Press(Qt::Key_Down);
        TypeRow({"l", "bob", "", "2", "", "", "100"});
        WhenOpens<frmJCPayment>([this](frmJCPayment& payments) {
            TypeRow({"55", "100"});
            User.Expect("Discard your changes?", AnswerNo);
            Press(Qt::Key_Escape);
            Picture(payments, "payments");
            Click(payments, "btnOK");
        });
        Click(window, "btnPayments");
        EXPECT_EQ(GridRow(details, 0),
                  u"L|BOB|BOB Builders|         2|09/15/2010|09/15/2010|$100.00|No|0.00|$100.00|");
        EXPECT_EQ(GridRow(details, 1), u"M|ACE||         1|||$450.00|No|0.00|$0.00|");
        Picture(window, "details");
        Click(window, "btnSave");
    };
    OpenJob();
    InDetails(enterDetails);
    EXPECT_EQ(GridRow(Categories(), 0), u"   100|Framing|$0.00|||0.00%||52000|$550.00");
    EXPECT_EQ(Shown(*Window, "txtTotalCosts"), u"$550.00");
    frmGLJournal& journal = OpenWindow<frmGLJournal>();
    TypeIn(journal, "fldAccount", "52000");
    TypeIn(journal, "fldAmount", "10");
    Click(journal, "btnSave");
    User.Expect("Cancel this entry?", AnswerYes);
    User.Expect("Changes were made to cost detail information for this job.", AnswerYes);
    Click(*Window, "btnCancel");
    EXPECT_EQ(Actual(), 400_usd);
    EXPECT_EQ(clsJCDetail().RecordCount(), 1);
    EXPECT_EQ(clsJCPayment().RecordCount(), 0);
    EXPECT_EQ(clsGLPosting().RecordCount(), 1);

    OpenJob();
    InDetails(enterDetails);
    Click(*Window, "btnSave");
    EXPECT_EQ(Actual(), 550_usd);
    EXPECT_EQ(clsJCDetail().RecordCount(), 2);
    EXPECT_EQ(clsJCPayment().RecordCount(), 1);
    EXPECT_EQ(clsLock().RecordCount(), 0);
}

TEST_F(JobTest, WhatPayablesPostedKeepsItsKeyAndStays) {
    clsJCDetail posted;
    ASSERT_TRUE(posted.Read("=", "200", "100", "M", "ACE", "1"));
    posted.ReadOnly = true;
    posted.Save();
    OpenJob();
    InDetails([this](frmJCDetail& window) {
        EntryGrid& details = Grid(window, "lstDetail", "Vendor");
        User.Expect("You cannot edit this column.");
        Type("B");
        User.Expect("You cannot delete it here.");
        Press(Qt::Key_Delete, Qt::ControlModifier);
        details.GoToNewRow();
        TypeRow({"material", "BOB", "Doors"});
        Press(Qt::Key_Backtab);
        Press(Qt::Key_Backtab);
        TypeRow({"ACE", "", "1", "", "", "9"});
        EXPECT_TRUE(GridRow(details, 1).startsWith(u"M|ACE|Doors|"));
        User.Expect("You cannot edit it here.");
        Click(window, "btnSave"); // refused: the row would take the place of the posted one
        Press(Qt::Key_Escape);
        Grid(window, "lstDetail", "Amount");
        Type("410");
        Click(window, "btnSave");
    });
    Click(*Window, "btnSave");
    EXPECT_EQ(Actual(), 410_usd);
    EXPECT_EQ(clsJCDetail().RecordCount(), 1);
}

TEST_F(JobTest, ARowThatCannotBeStoredKeepsTheWindowOpen) {
    OpenJob();
    Post("120", "M", "ACE", "9", 70_usd); // by somebody else
    Categories().GoToNewRow();
    Categories().FocusHere();
    TypeRow({"120"});
    EXPECT_TRUE(Find(*Window, "btnCosts").isEnabled());
    EXPECT_TRUE(GridRow(Categories(), 1).endsWith(u"$70.00"));
    Grid(*Window, "lstCat", "Start date");
    Type("9/1/10");
    User.Expect("Save this entry?", AnswerYes);
    User.Expect("You must fill in both start and finish dates, or leave both blank.");
    Click(*Window, "btnExit");
    ASSERT_EQ(OpenWindows().size(), 1);
    EXPECT_EQ(clsLock().RecordCount(), 1);
    Type("9/30/10");
    User.Expect("Save this entry?", AnswerYes);
    Click(*Window, "btnExit");
    EXPECT_TRUE(OpenWindows().isEmpty());
    EXPECT_EQ(clsLock().RecordCount(), 0);
    clsJCCategory category;
    ASSERT_TRUE(category.Read("=", "200", "100"));
    EXPECT_EQ(category.FinishDate(), QDate(2010, 9, 30));
}

TEST_F(JobTest, CategoriesOfANewJobAreEnteredUnderTheNumberItGetsLast) {
    OpenJob("300");
    Type("Barn");
    TypeIn(*Window, "fldJob0", "310"); // mistyped
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(*Window, "fldJob1"), u"Barn");
    EXPECT_EQ(clsLock().RecordCount(), 1);
    Grid(*Window, "lstCat", "Category");
    TypeRow({"20", "Roof", "150", "", "", "57", "ace", ""});
    EXPECT_EQ(Shown(*Window, "txtTotalBudget"), u"$150.00");
    Type("20");
    User.Expect("That category number is already assigned.");
    Press(Qt::Key_Tab);
    Press(Qt::Key_Escape);
    TypeRow({"10", "", "100"});
    EXPECT_EQ(Shown(*Window, "txtTotalBudget"), u"$250.00");
    Press(Qt::Key_Up);
    EXPECT_EQ(GridRow(Categories(), 0).left(25), u"    10|unknown category|$");
    Picture(*Window, "job");
    Grid(*Window, "lstCat", "Budget", 1);
    Type("120");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(*Window, "txtTotalBudget"), u"$220.00");
    Press(Qt::Key_Escape);
    EXPECT_EQ(Shown(*Window, "txtTotalBudget"), u"$250.00");
    Click(*Window, "btnSave");
    EXPECT_FALSE(clsJCJob().Read("=", "300"));
    clsJCCategory category;
    ASSERT_TRUE(category.Read("=", "310", "20"));
    EXPECT_EQ(category.PercentComplete(), 0.57);

    OpenJob("310");
    User.Expect("Set all categories to 100% complete?", AnswerYes);
    Click(*Window, "btnComplete");
    Grid(*Window, "lstCat", "Name").selectAll();
    User.Expect("Delete selected categories between 10 and 20 and their detail and payments?", AnswerYes);
    WhenOpens<frmOverride>([](frmOverride& window) { window.Done(false); });
    Press(Qt::Key_Delete);
    EXPECT_EQ(GridRow(Categories(), 1), u"    20|Roof|$150.00|||100.00%|ACE||$0.00");
    User.Expect("Delete Job 310, \"Barn\" and its categories?", AnswerYes);
    WhenOpens<frmOverride>([](frmOverride& window) { window.Done(); });
    User.Expect("Job deleted");
    Click(*Window, "btnDelete");
    EXPECT_EQ(clsJCJob().RecordCount(), 1);
}

TEST_F(JobTest, AdditionalInformationPassesProjectAndAccountToTheCategories) {
    ControlInfo().JCName[0] = "Model";
    ControlInfo().JCName[4] = "Fee & tax";
    ControlInfo().JCType[4] = 2;
    ControlInfo().Save();
    Click(*Window, "btnExit");
    Window = &OpenWindow<frmJCJob>();
    OpenJob();
    TypeIn(*Window, "fldJob10", "Ranch");
    WhenOpens<frmJobInfo>([this](frmJobInfo& window) {
        TypeIn(window, "fldJob9", "5551234567");
        TypeIn(window, "fldJob26", "8.375");
        TypeIn(window, "dcJC0", "7");
        User.Expect("That project number is not in the list.  Add it now?", AnswerYes);
        WhenOpens<frmAddProject>([](frmAddProject& add) {
            TypeIn(add, "fldName", "Hillside");
            Click(add, "btnOK");
        });
        Press(Qt::Key_Tab);
        Type("123");
        User.Expect("123 is not a valid account.");
        Press(Qt::Key_Tab);
        TypeIn(window, "dcJC1", "51000");
        Picture(window, "job-information");
        WhenOpens<frmJCUser>([](frmJCUser& user) {
            TypeIn(user, "fldUser4", "12.5");
            Picture(user, "job-user");
            Click(user, "btnOK");
        });
        Click(window, "btnUser");
        User.Expect("Discard your changes?", AnswerNo);
        Press(Qt::Key_Escape);
        Click(window, "btnOK");
    });
    Click(*Window, "btnInformation");
    EXPECT_TRUE(GridRow(Categories(), 0).contains(u"51000"));
    Click(*Window, "btnSave");
    clsJCJob job;
    ASSERT_TRUE(job.Read("=", "200"));
    EXPECT_EQ(job.Phone(), u"(555) 123-4567");
    EXPECT_EQ(job.SalesTaxRate(), 8.375);
    EXPECT_EQ(job.UserDefined[0](), u"Ranch");
    EXPECT_EQ(job.UserDefined[4](), u"$12.50");
    clsJCCategory category;
    ASSERT_TRUE(category.Read("=", "200", "100"));
    EXPECT_EQ(category.Project(), u"     7");
    EXPECT_EQ(category.Account(), 51000);
}

TEST_F(JobTest, ProjectsAreStoredRowByRowAndTheirJobsFollowANewNumber) {
    frmJCProject& window = OpenWindow<frmJCProject>();
    Settle();
    TypeRow({"12", "Hillside", "ab", "Lakeside"});
    clsJCJob job;
    ASSERT_TRUE(job.Read("=", "200"));
    job.Project = "12";
    job.Save();
    Type("ab");
    User.Expect("That project already exists.");
    Press(Qt::Key_Tab);
    Type("9");
    User.Expect("You cannot save a project without a name.");
    Click(window, "btnOK");
    Press(Qt::Key_Escape);
    Picture(window, "projects");
    Grid(window, "ProjectGrid", "Project");
    Type("13");
    Click(window, "btnOK");
    EXPECT_EQ(OpenWindows().size(), 1);
    EXPECT_EQ(clsJCProject().RecordCount(), 2);
    ASSERT_TRUE(job.Read("=", "200"));
    EXPECT_EQ(job.Project(), u"    13");
}

TEST_F(JobTest, CategoryTotalsAreRefreshedWhileNobodyElseWorksInJobCost) {
    clsJCCategory category;
    ASSERT_TRUE(category.Read("=", "200", "100"));
    category.Actual = 1_usd;
    category.Save();
    frmTW main;
    main.Refresh();
    const auto refresh = [&](const char* outcome) {
        User.Expect("Ready to refresh category totals?", AnswerYes);
        User.Expect(outcome);
        Find<QAction>(main, "mnuJCRefreshTotals").trigger();
    };
    ASSERT_TRUE(MultiUser().LockMe("M04S1F01", "   200", {}, nullptr, "BOB"));
    refresh("No other users may be working in Job Cost while you refresh category totals.\n");
    MultiUser().ReleaseAll("BOB");
    refresh("Category totals are now current.");
    EXPECT_EQ(Actual(), 400_usd);
    EXPECT_EQ(clsLock().RecordCount(), 0);
}
