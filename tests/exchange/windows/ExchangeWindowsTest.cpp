/*
 * Drives the windows that trade files with estimating, sales and scheduling the way a user would,
 * then checks the orders, invoices and files left behind. The fixture points the session at the
 * test's own folder and gives job 200 an account and a sales tax rate, on which the expected
 * totals rest. Answers to dialogs and expected messages are set up before the click or command
 * that brings them up, so each one is waiting when it is needed. Open runs a menu command and
 * hands back the newest window, whose controls the tests then find by name.
 */
#include "Reports.h"
#include "Windows.h"
#include "exchange/Exchange.h"

namespace {

class ExchangeWindowsTest : public ExchangeBooks<WindowTest> {
protected:
    ExchangeWindowsTest() {
        Session().DataPath = folder.path();
        clsJCJob job;
        EXPECT_TRUE(job.Read("=", "200"));
        job.Account = 50100;
        // Orders of job 200 are expected with this 6 percent on top, so $250.00 of studs shows as
        // $265.00.
        job.SalesTaxRate = 6;
        EXPECT_TRUE(job.Save());
    }
    // What the next file dialog gives
    void Choose(const QString& file) {
        // The handler runs later, when the dialog is up, so it keeps its own copy of the file
        // name.
        WhenOpens<QFileDialog>([file](QFileDialog& dialog) {
            auto* name = dialog.findChild<QLineEdit*>();
            name->setText(file);
            // Return goes to whatever has the focus, so the name field must have it first.
            name->setFocus();
            Press(Qt::Key_Return);
        });
    }
    static Window& Open(const char* menuItem) {
        CommandOf(QString::fromLatin1(menuItem))();
        Settle();
        // last() needs a list that isn't empty, so a command that opened nothing ends the test
        // here with a reason.
        if (OpenWindows().isEmpty()) throw std::runtime_error("No window opened");
        return *OpenWindows().last();
    }
    static QString Row(Window& window, const char* grid, int row) {
        return GridRow(Find<EntryGrid>(window, grid), row);
    }
    // Gives one line per pending order, such as "41 ACME 200 $265.00". Number and job are trimmed
    // so that padding can't spoil the comparison.
    static QStringList Orders() {
        QStringList orders;
        clsPOPending row;
        for (clsPOPending& order : Each(row))
            orders << QStringLiteral("%1 %2 %3 %4")
                          .arg(order.Number().trimmed(), order.Vendor(), order.Job().trimmed(),
                               order.PORevision().NetAmount().ToText());
        return orders;
    }
};

} // namespace

TEST_F(ExchangeWindowsTest, AnEstimateBecomesOrders) {
    const QString file =
        File("e1.da1",
             "\"1\",\"\",\"A\",\"ACME\",\"100\",\"M\",\"STUD\",\"Stud, 8 "
             "ft\",100,\"EA\",2.50,\"\",\"\",\"06\",\"\"\n"
             "\"1\",\"\",\"A\",\"ACME\",\"100\",\"M\",\"NAIL\",\"Nails\",10,\"BX\",20,\"\",\"\",\"06\",\"\"\n"
             "\"1\",\"\",\"A\",\"ACE\",\"110\",\"S\",\"LABOR\",\"Framing, complete, with stairs and "
             "porch\",1,\"JOB\",12500,\"\",\"\",\"06\",\"\"\n"
             "\"1\",\"\",\"A\",\"NOBODY\",\"110\",\"S\",\"X\",\"X\",1,\"JOB\",1,\"\",\"\",\"06\",\"\"\n"
             "\"1\",\"\",\"A\",\"ACE\",\"110\",\"\",\"X\",\"X\",1,\"JOB\",1,\"\",\"\",\"06\",\"\"\n");
    Window& window = Open("mnuPOFromEstimating");
    TypeIn(window, "fldJob", "200");
    Press(Qt::Key_Tab);
    Choose(file);
    Click(window, "btnFile");
    User.Expect("1 of vendor NOBODY, who is not on file: Line 4, item X\nLine 5, item X: it has no class.");
    Click(window, "btnRefresh");
    Picture(window, "estimate-orders");
    EXPECT_EQ(Row(window, "gridItems", 0), "M|ACME|STUD|Stud, 8 ft|$250.00|   100|1");
    auto& items = Find<EntryGrid>(window, "gridItems");
    // The nails get PO # 3 and so an order apart from ACME's studs. After the refresh they stand
    // on row 2, behind ACE's labor.
    items.GoTo(*items.FindColumn("PO #"), 1);
    Type("3");
    Press(Qt::Key_Tab);
    clsAPVendor added;
    added.AddNew();
    added.Vendor = "NOBODY";
    ASSERT_TRUE(added.Save());
    Click(window, "btnRefresh");
    EXPECT_EQ(Row(window, "gridItems", 2) + Row(window, "gridItems", 3),
              "M|ACME|NAIL|Nails|$200.00|   100|3S|NOBODY|X|X|$1.00|   110|4");
    Click(window, "btnProcess");
    // PO # 1 to 4 become orders 41 to 44, with tax: 100 x 2.50 = 250.00 gives 265.00, 12,500.00
    // gives 13,250.00, 10 x 20 = 200.00 gives 212.00, and 1.00 gives 1.06.
    EXPECT_EQ(Orders(), QStringList({"41 ACME 200 $265.00", "42 ACE 200 $13,250.00", "43 ACME 200 $212.00",
                                     "44 NOBODY 200 $1.06"}));
    clsPOPending order;
    ASSERT_TRUE(order.Read("=", "44"));
    EXPECT_EQ(order.Description(), "X") << "its category is new";

    // The same file is loaded again, now that job 200 has orders. NOBODY is on file by this time,
    // so the message expected is the one about the class.
    TypeIn(window, "fldJob", "200");
    Press(Qt::Key_Tab);
    Choose(file);
    Click(window, "btnFile");
    User.Expect("it has no class");
    Click(window, "btnRefresh");
    User.Expect("Job 200: PO 41, 42, 43, 44\n", AnswerNo);
    User.Expect("No validated information");
    Click(window, "btnProcess");
    EXPECT_EQ(items.RowCount(), 4) << "No leaves all as it was";
}

// Job 310 has two items and job 311 has none, yet both must be gone through before the file is
// removed.
TEST_F(ExchangeWindowsTest, ASalesDocumentIsFiledOnceAllItsJobsAreDone) {
    const QString file =
        File("sold.xml", "<Sales Company=\"1\"><Project Project=\"P1\" Name=\"Hill\"><Job Job=\"310\" "
                         "Name=\"Lot 3, Ridge Road\" SalesTaxRate=\"6\">"
                         "<Item Division=\"06\" ItemCode=\"STUD\" Category=\"110\" Name=\"Studs\" "
                         "Class=\"M\" Vendor=\"ACME\" Quantity=\"3\" UnitCost=\"10\" Freight=\"5\"/>"
                         "<Item Division=\"06\" ItemCode=\"NAIL\" Category=\"110\" Name=\"Nails\" "
                         "Class=\"M\" Vendor=\"LOST\" Quantity=\"1000\" UnitCost=\"2\"/>"
                         "</Job><Job Job=\"311\" Name=\"Lot 4\" SalesTaxRate=\"6\"/></Project></Sales>");
    // This command asks for its file while it opens, so the choice has to be set up before Open.
    Choose(file);
    Window& window = Open("mnuPOFromXML");
    Picture(window, "sales-jobs");
    auto& jobs = Find<EntryGrid>(window, "gridJobs");
    GridColumn& take = *jobs.FindColumn("Take");
    // Return flips Take: row 0 is flipped once and ends as Yes, row 1 twice and is back at No.
    for (const int row : {1, 0, 1}) {
        jobs.GoTo(take, row);
        Press(Qt::Key_Return);
    }
    EXPECT_EQ(jobs.TextOf(0, take) + jobs.TextOf(1, take), "YesNo");
    // A user's double click arrives as a click followed by a double click, so both are sent. On
    // Description they must leave Take alone; on Take the pair must flip it just once, from Yes to
    // No.
    const auto doubleClick = [&](const char* column) {
        const QPoint place =
            jobs.visualRect(jobs.model()->index(0, jobs.FindColumn(column)->Index())).center();
        QTest::mouseClick(jobs.viewport(), Qt::LeftButton, {}, place);
        QTest::mouseDClick(jobs.viewport(), Qt::LeftButton, {}, place);
        Settle();
    };
    doubleClick("Description");
    EXPECT_EQ(jobs.TextOf(0, take), "Yes");
    doubleClick("Take");
    EXPECT_EQ(jobs.TextOf(0, take), "No");
    Click(window, "btnSelectAll");
    Picture(window, "sales-jobs-all");
    // Processing is refused until both jobs have an account. The typing below goes wherever the
    // focus is, so it relies on the refusal leaving the cursor at the first job's account, with
    // Down leading to the second.
    User.Expect("WIP Account Number");
    Click(window, "btnProcess");
    Type("50100");
    Press(Qt::Key_Down);
    Type("50100");
    Press(Qt::Key_Tab);
    Click(window, "btnProcess");
    Picture(window, "sales-items");
    User.Expect("LOST");
    Click(window, "btnProcess");
    auto& items = Find<EntryGrid>(window, "gridItems");
    // Names the control that comes after the item grid in the window's order: btnNext while
    // another job follows, btnProcess on the last.
    const auto afterItems = [&] {
        const QList<QWidget*> order = window.Order();
        return order.value(order.indexOf(&items) + 1)->objectName();
    };
    EXPECT_EQ(afterItems(), u"btnNext") << "job after job";
    // Row 1 holds the nails of vendor LOST. With ACME as vendor and 1 in the next column they join
    // the studs in one order.
    items.GoTo(*items.FindColumn("Vendor"), 1);
    Type("ACME");
    Press(Qt::Key_Tab);
    Type("1");
    Press(Qt::Key_Tab);
    Click(window, "btnNext");
    EXPECT_EQ(afterItems(), u"btnProcess");
    Click(window, "btnProcess");
    // Freight is added after tax: 3 x 10 + 1000 x 2 = 2,030.00, with 6 percent 2,151.80, plus 5.00
    // freight makes 2,156.80.
    EXPECT_EQ(Orders(), QStringList({"41 ACME 310 $2,156.80"}));
    EXPECT_FALSE(QFile::exists(file));
}

TEST_F(ExchangeWindowsTest, BudgetsComeFromAnEstimate) {
    const QString file =
        File("e2.da1", "\"200\",\"0\",1,\"House\",\"\",125000,0\n\"200\",\"110\",3,\"x\",0,1500,0\n");
    Window& window = Open("mnuJCCopyBudgets");
    Picture(window, "budgets");
    Choose(file);
    // Both handlers have to be set before btnOK is clicked, since the two windows come up one
    // after the other during that click. The second appears because job 200 is already on file.
    WhenOpens<Window>([](Window& number) {
        Picture(number, "budgets-number");
        Click(number, "btnOK");
    });
    WhenOpens<Window>([](Window& exists) {
        Picture(exists, "budgets-exists");
        EXPECT_EQ(Shown(exists, "txtFileContract") + Shown(exists, "txtFileBudget"), u"$125,000.00$1,500.00");
        Click(exists, "btnOK");
    });
    User.Expect("Job 200, House has been updated");
    Click(window, "btnOK");
}

// The order of 10 at $100 goes out as a budget of 1000; the schedule then reports 40 percent of it
// as paid, which must become an invoice of $400.
TEST_F(ExchangeWindowsTest, TheScheduleIsSentAndPaid) {
    const OrderItem item{"ACME", "100", "M", "STUD", "Studs", "EA", "06", "100", 10, 100_usd, {}};
    Create({{"ACME", "200", "Studs", 50100, 0, {}, {item}}});
    MarkIssued("41");
    for (const char* item : {"mnuJCExport", "mnuPOExport"}) {
        Window& window = Open(item);
        Picture(window, QString::fromLatin1(item));
        const QString sent = folder.filePath("sent.xml");
        Choose(sent);
        // Both exports write to the same path, so the second finds the first one's file and asks.
        // What is read below is therefore the output of mnuPOExport.
        if (QFile::exists(sent)) User.Expect("Replace it?", AnswerYes);
        User.Expect("Export completed normally.");
        Click(window, "btnExport");
    }
    QString problem;
    const auto sent = ReadXml(folder.filePath("sent.xml"), problem);
    ASSERT_TRUE(sent);
    EXPECT_EQ(sent->Children.first().Children.first().Value("Budget"), "1000");

    ControlInfo().APCashAccount = 50100;
    ControlInfo().APDiscountsEarnedAccount = 20100;
    ControlInfo().APWCAccount = 20100;
    ControlInfo().APGLIAccount = 20100;
    EXPECT_TRUE(ControlInfo().Save());
    // Three kinds of job: 200 has something to pay, 201 is on file but has no activity, and 999 is
    // not on file.
    const QString file =
        File("FromSkein001.xml", "<FromSkein Company=\"1\"><Job Job=\"200\"><Activity AcctActivityID=\"100\" "
                                 "Description=\"Framing\" PercentPaid=\"40\"/></Job><Job Job=\"201\"/>"
                                 "<Job Job=\"999\"/></FromSkein>");
    clsJCJob other;
    other.AddNew();
    other.Job = "201";
    ASSERT_TRUE(other.Save());
    Choose(file);
    ReportTray reports;
    User.Expect("not on file:\n\n999");
    Window& window = Open("mnuAPUpdateFromScheduling");
    Picture(window, "payments");
    User.Expect("You must select one or more jobs to process.");
    Click(window, "btnOK");
    window.findChild<QTabWidget*>()->setCurrentIndex(1);
    Picture(window, "payments-accounts");
    window.findChild<QTabWidget*>()->setCurrentIndex(0);
    auto& jobs = Find<QTreeWidget>(window, "lstAll");
    jobs.setCurrentItem(jobs.topLevelItem(0));
    Click(window, "btnAdd");
    User.Expect("ACME: Worker's Comp certificate is missing");
    Click(window, "btnOK");
    EXPECT_TRUE(reports.Printed.value(0).contains("400.00"));
    clsAPInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "ACME", "900", clsAPInvoice::Processed));
    EXPECT_EQ(invoice.Gross(), 400_usd);
    // Job 201 is still to be done, so the file must stay and the list keeps one row.
    EXPECT_TRUE(QFile::exists(file));
    Picture(window, "payments-left");
    EXPECT_EQ(jobs.topLevelItemCount(), 1);
    EXPECT_EQ(Shown(window, "fldNext"), "901");
    Click(window, "btnSelectAll");
    Click(window, "btnOK");
    EXPECT_FALSE(QFile::exists(file)) << "the job that is not on file doesn't keep it";
}
