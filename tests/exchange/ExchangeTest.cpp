/*
 * Takes documents of other programs into the books: XML, text files and workbooks become budgets,
 * jobs, purchase orders and vendor invoices. A reader returns nothing and a problem text when the
 * whole document is unusable, or lists the single records it leaves out. Numbers of orders and
 * invoices count on through a test, so an expectation depends on what was created before it. The
 * schedule tests send the share that is due several times and check that only the difference to
 * what is billed becomes an invoice or a credit.
 */
#include "exchange/Exchange.h"
#include "Workbooks.h"
#include "ap/clsAPInvoice.h"
#include "exchange/Schedule.h"
#include "exchange/clsSkein.h"
#include "po/clsPOCatalog.h"
#include "po/clsPORevisions.h"

using ExchangeTest = ExchangeBooks<>;

TEST_F(ExchangeTest, RefusesHostileDocuments) {
    QByteArray deep;
    for (int i = 0; i < 100000; ++i) deep += "<a>";
    // The nested entities grow tenfold at each step: x has 10 characters, y 100, z 1,000 and w
    // 10,000. The 100,000 open tags could exhaust the stack of a reader that calls itself for each
    // element.
    for (const QByteArray& text :
         {QByteArray("<a><b></a>"), QByteArray(), deep,
          QByteArray("<!DOCTYPE a [<!ENTITY x SYSTEM \"file:///etc/passwd\">]><a b=\"&x;\"/>"),
          QByteArray("<!DOCTYPE a [<!ENTITY x \"xxxxxxxxxx\"><!ENTITY y "
                     "\"&x;&x;&x;&x;&x;&x;&x;&x;&x;&x;\"><!ENTITY z "
                     "\"&y;&y;&y;&y;&y;&y;&y;&y;&y;&y;\"><!ENTITY w \"&z;&z;&z;&z;&z;&z;&z;&z;&z;&z;\">]><a "
                     "b=\"&w;\"/>")}) {
        // Declared anew for each document, so a message left by the one before can't pass for this
        // one's.
        QString problem;
        EXPECT_FALSE(ReadXml(File("bad.xml", text), problem)) << text.left(80).toStdString();
        EXPECT_FALSE(problem.isEmpty());
    }
}

TEST_F(ExchangeTest, AllUsersFileDocumentsAwayOrAreToldWhyNot) {
    Session().DataPath = folder.path();
    QString problem;
    const QString processed = folder.filePath(QStringLiteral("Processed"));
    // Passes the time at which the document was last changed, as a program would that has just
    // read it.
    const auto fileAway = [&](const QString& document) {
        return FileAway(document, QFileInfo(document).lastModified(), problem);
    };
    ASSERT_TRUE(fileAway(File("a.xml", "a"))) << qPrintable(problem);
    EXPECT_EQ(QDir(processed).entryList(QDir::Files).size(), 1);
    // Other users of the group must be able to file their documents in the same folder.
    EXPECT_TRUE(QFile::permissions(processed) & QFile::WriteGroup);
    const QString next = File("a.xml", "b");
    // A time seven days older stands for a document that was replaced after it was read. It has to
    // stay where it is, because nobody has taken over what it now says.
    EXPECT_FALSE(FileAway(next, QFileInfo(next).lastModified().addDays(-7), problem));
    EXPECT_TRUE(problem.contains(u"open that one too")) << qPrintable(problem);
    EXPECT_TRUE(QFile::exists(next));
    EXPECT_FALSE(fileAway(folder.filePath(QStringLiteral("gone.xml"))));
    EXPECT_TRUE(problem.contains(u"No such file")) << qPrintable(problem);
    ASSERT_TRUE(QDir(processed).removeRecursively());
    // A plain file now has the folder's name, so the folder can't be made.
    EXPECT_FALSE(fileAway(File("Processed", "a")));
    EXPECT_TRUE(problem.contains(u"cannot be created")) << qPrintable(problem);
}

TEST_F(ExchangeTest, BudgetsComeInEitherLayout) {
    // The third field tells the kind of a record: 1 is the job with its contract, 2 names a
    // category, 3 is an item whose amount adds to the category. One layout has an additional field
    // before the contract amount. Category 110 of the first file gets 1,500.25 + 500.00 =
    // 2,000.25; 120 has no record of kind 2, so its name stays empty.
    const struct {
        QByteArray Text;
        Money Contract;
        const char* Categories;
    } files[] = {
        {"\"300\",\"0\",1,\"House, "
         "new\",\"\",125000,0\n\"300\",\"110\",2,\"Framing\",\"\",0,\"\"\n\"300\",\"110\",3,"
         "\"x\",0,1500.25,0\r\n\"300\",\"110\",3,\"x\",0,500,0\n\"300\",\"120\",3,\"x\",0,70,0\n\x1a",
         125000_usd, "110 Framing $2,000.25|120  $70.00"},
        {"\"300\",\"0\",1,\"House\",99000,0\n\"300\",\"110\",2,\"Framing\",\"\",0\n\"300\",\"110\",3,\"x\",0,"
         "10,0\n",
         99000_usd, "110 Framing $10.00"},
        {"\"300\",\"0\",1,\"House\",\"$99,000.00\",0\n\"300\",\"110\",2,\"Stud "
         "2\"x4\"\",\"\",0\n\"300\",\"110\",3,"
         "\"8\" "
         "o.c.\",0,\"$12,000.00\",0\n\"300\",\"110\",3,\"x\",0,,0\n\"300\",\"110\",3,\"x\",0, $-   "
         ",0\n\"300\",\"110\",3,\"x\",0,(500.00),\"0",
         99000_usd, "110 Stud 2\"x4\" $11,500.00"},
        {"\"300\",\"0\",1,\"House\",\" \",99000,0\n\"300\",\"110\",3,\"x\",0,10,0\n"
         "300,0,1,\"House\",\"\",99000,0\n300,110,3,\"x\",0,5,0\n\x1a"
         "300,110,3,\"x\",0,10,0\n",
         99000_usd, "110  $15.00"}};
    // In the third file an empty amount and a lone dash count as zero and parentheses as negative:
    // 12,000.00 - 500.00 = 11,500.00. In the last one the character 1A ends the data, so the 10
    // after it is not added to 10 + 5.
    for (const auto& file : files) {
        QString problem;
        const auto job = EstimatedJob::Read(File("e.da1", file.Text), problem);
        ASSERT_TRUE(job) << qPrintable(problem);
        EXPECT_EQ(job->Contract, file.Contract);
        QStringList categories;
        for (const auto& category : job->Categories)
            categories << QStringLiteral("%1 %2 %3")
                              .arg(category.Code.trimmed(), category.Name, category.Budget.ToText());
        EXPECT_EQ(categories.join(u'|'), file.Categories);
    }
    // Each text follows the start of a job record, and the number is the line that the message
    // must name. Blank lines count, and a quote that is not closed is reported where it opens.
    // Amounts with commas but without quotes are refused, since 12,500 could as well be two
    // fields; so are a decimal comma and a second job in the file.
    const std::pair<const char*, int> damaged[] = {
        {"99000,0\n\"300\",\"110\",3,\"x\",oops", 2},
        {"1e300,0\n", 1},
        {"nan,0\n", 1},
        {"\"see bid 2\",0\n", 1},
        {"99000,0\n\n\"300\",\"110\",3,\"x\",0,\"see bid 2\",0\n", 3},
        {"99000,0\n\"300\",\"110\",3,\"x\",0,\"12.000,00\",0\n", 2},
        {"99000,0\n\"300\",\"110\",3,\"x\",0,12,000.00,\n", 2},
        {"99000,0\n\"300\",\"110\",3,\"x\",0,12,500,\n", 2},
        {"99,000.00\n", 1},
        {"99000,0\n\"300\",\"110\",3,\"x,0,1500,0\n\"300\",\"120\",3,\"x\",0,70,0\n", 2},
        {"99000,0\n\"300\",\"110\",2,\"x,\"\",0\n\"300\",\"120\",3,\"x\",0,70,0\n", 2},
        {"99000,0\n\"300\",\"110\",3,\"Door 36\", oak\",0,70,0\n\"300\",\"120\",3,\"x\",0,70,0\n", 2},
        {"99000,0\n\"300,\"110\",3,\"2\",0,70,0\n", 2},
        {"99000,0\n\"301\",\"0\",1,\"Next\",99000,0\n\"301\",\"110\",3,\"x\",0,70,0\n", 2},
        {"\",99000,0\n\"300\",\"110\",3,\"x\",0,70,0\n", 1}};
    for (const auto& [text, line] : damaged) {
        QString problem;
        EXPECT_FALSE(
            EstimatedJob::Read(File("e.da1", QByteArray("\"300\",\"0\",1,\"House\",") + text), problem))
            << text;
        EXPECT_TRUE(problem.contains(u"not a correctly formatted") &&
                    problem.contains(QStringLiteral("Line %1: ").arg(line)))
            << text << qPrintable(problem);
    }
    QString problem;
    // The same kind of damage in a file that has no quotes around its numbers.
    EXPECT_FALSE(EstimatedJob::Read(
        File("e.da1", "300,0,1,\"House,\"\",99000,0\n300,110,2,\"x\",\"\",0,\"\"\n"), problem));
    EXPECT_TRUE(problem.contains(u"Line 1: ")) << qPrintable(problem);
}

TEST_F(ExchangeTest, BudgetsAreAddedOrReplaced) {
    clsJCCategory category;
    ASSERT_TRUE(category.Read("=", "200", "100"));
    category.Budget = 300_usd;
    ASSERT_TRUE(category.Save());
    // The estimate has no name for the job and no contract amount. Its empty name must not replace
    // the one on file, which the last check looks at.
    const EstimatedJob estimate{"200", "", {}, EstimatedJob::Quillmark, {{FormatKey("100", 6), "", 300_usd}}};
    // Replacing twice gives 300.00 each time, while adding puts 300.00 on top of the 300.00 there.
    // The order matters, as each step starts from the budget the last one left.
    for (const auto& [replace, budget] : {std::pair{true, 300_usd}, {false, 600_usd}, {true, 300_usd}}) {
        ASSERT_TRUE(estimate.Transfer(QStringLiteral("200"), replace));
        ASSERT_TRUE(category.Read("=", "200", "100"));
        EXPECT_EQ(category.Budget(), budget);
    }
    EstimatedJob enormous = estimate;
    enormous.Categories.first().Budget = 999999999_usd;
    User.Expect("The budget of category 100 is too large.");
    EXPECT_FALSE(enormous.Transfer(QStringLiteral("200"), false));
    ASSERT_TRUE(category.Read("=", "200", "100"));
    // A refused transfer leaves the old budget as it was.
    EXPECT_EQ(category.Budget(), 300_usd);
    clsJCJob job;
    ASSERT_TRUE(job.Read("=", "200"));
    EXPECT_EQ(job.Name(), "House");
}

TEST_F(ExchangeTest, ItemsBecomeOrders) {
    QString problem;
    const auto read = EstimatedItems::Read(
        File("e.da1", "\"1\",\"\",\"A\",\"ACME\",\"100\",\"m\",\"2X4-8\",\"Stud, 8 "
                      "ft\",100,\"\",2.349,\"\",\"\",\"06\",\"\"\n"
                      "\"1\",\"\",\"A\",\"ACME\",\"100\",\"m\",\"FURN\",\"Furnace\",1,\"\","
                      "8700,\"\",\"\",\"\",\"\"\n"
                      "\"1\",\"\",\"A\",\"ACME\",\"100\",\"m\",\"PLUMB\",\"Plumbing\",1,\"\","
                      "\"see bid 2\",\"\",\"\",\"06\",\"\"\n"
                      "1,,A,ACME,100,m,BEAM,Beam,5,MBF,\"450/M\",,,06,\n"
                      "1,,A,ACME,100,m,BEAM,Beam,500,EA,\"450 per M\",,,06,\n"
                      "1,,A,ACME,100,m,BEAM,Beam,5 M,EA,4,,,06,\n"),
        problem);
    ASSERT_TRUE(read) << qPrintable(problem);
    // Records 1 and 4 remain. The cost of 450/M fits the unit MBF of record 4, but not the EA of
    // record 5. Records that are left out don't keep the others from being read.
    EXPECT_EQ(read->LeftOut, QStringList({"Line 2, item FURN: it has no division.",
                                          "Line 3, item PLUMB: its cost \"see bid 2\" is not an amount.",
                                          "Line 5, item BEAM: its cost \"450 per M\" is for another unit.",
                                          "Line 6, item BEAM: its quantity \"5 M\" is in another unit."}));
    ASSERT_EQ(read->Items.size(), 2);
    const OrderItem& item = read->Items.first();
    // The class is raised to a capital, the dash is dropped from the item 2X4-8, and an empty unit
    // becomes EA.
    EXPECT_EQ(item.Class + item.Item.trimmed() + item.Unit + item.Name, "M2X48EAStud, 8 ft");
    // The unit cost is rounded to cents before it is multiplied: 2.349 becomes 2.35, and 100 of
    // them come to 235.00, not 234.90.
    EXPECT_EQ(item.Extended(), 235_usd);

    clsAPVendor vendor;
    ASSERT_TRUE(vendor.Read("=", "ACME"));
    vendor.DiscountRate = 2;
    ASSERT_TRUE(vendor.Save());
    OrderItem freight = item;
    freight.Quantity = 3;
    freight.UnitCost = 10_usd;
    freight.Freight = 5_usd;
    const NewOrder order{"ACME", "200", "Studs", 50100, 6, QDate(2010, 10, 1), {freight, item}};
    EXPECT_EQ(Create({order}), QStringList{"41"});
    clsPOPending stored;
    ASSERT_TRUE(stored.Read("=", "41"));
    EXPECT_EQ(stored.DeliveryDate(), QDate(2010, 10, 1));
    ASSERT_EQ(stored.Lines().size(), 2u);
    // 3 x 10.00 with 6 % tax is 31.80, and the freight of 5.00 is added untaxed. The other line is
    // 235.00 x 1.06 = 249.10.
    EXPECT_EQ(stored.Lines().front().NetAmount(), 36.80_usd);
    EXPECT_EQ(stored.PORevision().NetAmount(), 36.80_usd + 249.10_usd);
    // The order keeps its freight as a rate on the gross amount, which must give back the 5.00.
    EXPECT_EQ(stored.PORevision().GrossAmount().Times(stored.PORevision().FreightRate() / 100), 5_usd);
    // 2 % of 285.90, the total with tax and freight, is 5.718.
    EXPECT_EQ(stored.PORevision().DiscountAmount(), 5.72_usd);

    // Without a category the order is still made; the user is only told that no job bears its
    // cost.
    OrderItem uncharged = item;
    uncharged.Item = "NAIL";
    uncharged.Category = "";
    User.Expect("No job is charged for lines without a category: PO 42.");
    EXPECT_EQ(Create({{"ACME", "200", "Nails", 50100, 0, {}, {uncharged}}}), QStringList{"42"});
}

TEST_F(ExchangeTest, ACorrectedDocumentOrdersNothingTwice) {
    const auto order = [](const char* vendor, const QList<std::pair<const char*, double>>& items) {
        NewOrder made{vendor, FormatKey("200", 6), "Lumber", 50100, 0, {}, {}};
        for (const auto& [item, quantity] : items)
            made.Items << OrderItem{vendor, "100", "M", item, item, "EA", "06", "", quantity, 10_usd, {}};
        return made;
    };
    const NewOrder lumber = order("ACME", {{"STUD", 100}, {"PLATE", 20}, {"NAIL", 5}}),
                   nails = order("ACME", {{"NAIL", 5}}),
                   corrected = order("ACE", {{"STUD", 130}, {"PLATE", 20}, {"JOIST", 2.5}});
    // Nothing is on order yet, so no question comes up.
    EXPECT_EQ(Create({lumber}), QStringList{"41"});
    EXPECT_EQ(Create({nails, nails}), QStringList({"42", "43"})) << "deliveries of one run";
    // PO 41 has 100 of the 130 studs and all the plates, so 30 studs and the joists are named as
    // not covered. That the vendor is now ACE makes no difference. The answer No leaves out this
    // order alone, and the one for the door still gets number 44.
    User.Expect("Job 200: PO 41, without 2.5 EA JOIST, 30 EA STUD\n", AnswerNo);
    EXPECT_EQ(Create({corrected, order("ACE", {{"DOOR", 1}})}), QStringList{"44"});
    // Yes orders the same things once more. The nails of 42 and 43 count as ordered before, too.
    User.Expect("Job 200: PO 41, 42, 43\n", AnswerYes);
    EXPECT_EQ(Create({lumber}), QStringList{"45"});

    // The buyer had put three orders together.
    EXPECT_EQ(Create({order("ACME", {{"ROOF", 1}, {"SIDING", 1}, {"WINDOW", 9}})}), QStringList{"46"});
    User.Expect("Job 200: PO 46\n", AnswerNo);
    // Each of the three is covered by PO 46, so after a No nothing is created. The question comes
    // once for all of them.
    EXPECT_EQ(
        Create({order("ACME", {{"ROOF", 1}}), order("ACME", {{"SIDING", 1}}), order("ACE", {{"WINDOW", 9}})}),
        QStringList());
}

TEST_F(ExchangeTest, AWorkbooksItemsEndAtAnEmptyRow) {
    const QString file = folder.filePath(QStringLiteral("items.xlsx"));
    const auto row = [](int number) {
        return QStringLiteral(
                   "<row r=\"%1\"><c t=\"str\"><v>STUD</v></c><c t=\"str\"><v>Studs</v></c>"
                   "<c><v>3</v></c><c t=\"str\"><v>EA</v></c><c><v>2.5</v></c><c r=\"I%1\"><v>6</v>"
                   "</c></row>")
            .arg(number);
    };
    // Row 1 is taken for the headings, so only row 2 is an item. Row 3 is absent and ends the
    // list; the two rows below it are reported rather than dropped silently.
    WriteWorkbook(file, {{QStringLiteral("Items"), row(1) + row(2) + row(4) + row(5)}});
    QString problem;
    const auto read = EstimatedItems::Read(file, problem);
    ASSERT_TRUE(read) << qPrintable(problem);
    ASSERT_EQ(read->Items.size(), 1);
    EXPECT_EQ(read->Items.first().Extended(), 7.50_usd);
    EXPECT_EQ(read->LeftOut, QStringList("2 rows below row 3, which has no item"));

    // No vendor, class or quantity comes of an error.
    const QString error = "<row><c t=\"str\"><v>#4 REBAR</v></c><c/><c><v>3</v></c><c/><c><v>2</v></c>"
                          "<c t=\"str\"><v>M</v></c><c/><c><f>B9</f></c><c><v>6</v></c></row>";
    // The cells of this row carry no reference, so their place is counted: the formula without a
    // stored value is the eighth, H, and the row after row 2 is 3. An item whose name begins with
    // # is not taken for an error.
    WriteWorkbook(file, {{"Items", row(1) + row(2) + error}});
    const auto second = EstimatedItems::Read(file, problem);
    ASSERT_TRUE(second);
    EXPECT_EQ(second->Items.size(), 1);
    EXPECT_EQ(
        second->LeftOut,
        QStringList("Row 3, item #4 REBAR: its cell H3 shows \"#NOT CALCULATED: SAVE THE FILE IN EXCEL!\"."));
}

TEST_F(ExchangeTest, SalesBecomeJobsWithOrders) {
    SalesDocument document = SalesDocument::Read(Xml(
        "<Sales Company=\"1\"><Project Project=\"P1\" Name=\"Hill\"><Job Job=\"310\" Name=\"Lot 3\" "
        "ContractAmount=\"1.25e+06\" FirstLoanAmount=\"99999999999\" StartDate=\"9/31/2010\" "
        "City=\"Salem\" SalesTaxRate=\"6\"><Item Division=\"06\" ItemCode=\"STUD\" Category=\"110\" "
        "Name=\"Studs\" Class=\"m\" "
        "Budget=\"500\" Vendor=\"ACME\" Quantity=\"3\" UnitCost=\"10\" Freight=\"5\"/><Item Division=\"06\" "
        "ItemCode=\"NAIL\" Category=\"120\" Name=\"Nails\" Class=\"M\" Vendor=\"ACME\" Quantity=\"1000\" "
        "UnitCost=\"2\"/></Job></Project></Sales>"));
    // The first amount is too large and September has 30 days. Only these fields are dropped, and
    // the job is still made, with a loan of 0.00. The exponent in 1.25e+06 is accepted.
    EXPECT_EQ(document.Damaged,
              QStringList({"Job 310: FirstLoanAmount \"99999999999\"", "Job 310: StartDate \"9/31/2010\""}));
    ASSERT_EQ(document.Jobs.size(), 1);
    SalesJob& job = document.Jobs.first();
    job.WIPAccount = 50100;
    job.ShowAmounts();
    // 3 x 10.00 with the job's 6 % tax, and 5.00 of freight.
    EXPECT_EQ(job.Items[0].Amount, 36.80_usd);
    // The second item falls into a group of its own, which makes the two orders 41 and 42 below.
    EXPECT_EQ(job.Items[1].Group, 2);
    QStringList orders;
    ASSERT_TRUE(TakeOver(document.Jobs, orders));
    EXPECT_EQ(orders, QStringList({"41", "42"}));
    clsJCJob made;
    ASSERT_TRUE(made.Read("=", "310"));
    EXPECT_EQ(made.ContractAmount(), 1250000_usd);
    EXPECT_EQ(made.LenderLoan1Amount(), 0_usd);
    EXPECT_EQ(made.City(), "Salem");
    clsJCCategory category;
    ASSERT_TRUE(category.Read("=", "310", "110"));
    EXPECT_EQ(category.Budget(), 500_usd);
    // Two numbers were used from 41 on.
    EXPECT_EQ(ControlInfo().POSystemBasedSequencing(), 43);
}

namespace {

// Creates orders, sends schedules for them and reads back the invoices. An activity on a line ties
// it to the percentage that the schedule reports.
class ScheduleTest : public ExchangeTest {
protected:
    // Orders of 1,000.00 each for job 200, made in one run
    static QStringList Order(const QStringList& activities) {
        // One order for each activity, 100 at 10.00. An empty activity gives an order whose line
        // is tied to none.
        QList<NewOrder> orders;
        for (const QString& activity : activities) {
            const OrderItem item{"ACME", "100", "M", "STUD", "Studs", "EA", "06", activity, 100, 10_usd, {}};
            orders << NewOrder{"ACME", "200", "Studs", 50100, 0, {}, {item}};
        }
        return Create(orders);
    }
    ScheduleRun Receive(const QByteArray& activities) {
        QString problem;
        const auto read = ScheduledPayments::Read(
            Xml("<FromSkein Company=\"1\"><Job Job=\"200\">" + activities + "</Job></FromSkein>"), problem);
        EXPECT_TRUE(read) << qPrintable(problem);
        ScheduleRun run;
        // Read afresh for each document, so that invoice numbers go on from the run before.
        run.NextInvoice = ControlInfo().APNextInvoiceNumber();
        EXPECT_TRUE(run.Process(*read, {FormatKey("200", 6)}));
        return run;
    }
    static QByteArray Activity(const char* code, const char* percent) {
        return QByteArray("<Activity AcctActivityID=\"") + code + "\" PercentPaid=\"" + percent + "\"/>";
    }
    // The processed invoices with what they bill
    static QStringList Invoices() {
        QStringList invoices;
        clsAPInvoice row;
        for (const clsAPInvoice& invoice : Each(row))
            invoices << invoice.Invoice().trimmed() + u' ' + invoice.Gross().ToText();
        return invoices;
    }
};

} // namespace

// Of an order of 1,000.00 the share that is due and not billed yet; the same document again adds nothing.
TEST_F(ScheduleTest, ItSaysWhatIsPaid) {
    const QString number = Order({"100"}).value(0);
    // Anything passed as more says that one record must be skipped, and its text is added to the
    // document. A single space is enough to say so.
    const auto receive = [&](const char* percent, const QByteArray& more = {}) {
        const ScheduleRun run = Receive(
            "<Activity AcctActivityID=\"100\" Description=\"Framing\" PercentPaid=\"" + QByteArray(percent) +
            "\" EarlyStart=\"09/01/2010\" EarlyFinish=\"10/15/2010\" IsMilestone=\"0\"/>" + more);
        EXPECT_EQ(run.Skipped.size(), more.isEmpty() ? 0 : 1);
        return run.Invoices;
    };
    EXPECT_EQ(receive("40", " "), 0) << "the order waits to be issued";
    clsPOPending order;
    ASSERT_TRUE(order.Read("=", number));
    // Only an issued order is billed; until here the share was reported as skipped.
    order.IsProcessed = "1";
    order.Status = POStatuses::Issued;
    ASSERT_TRUE(order.Save());
    EXPECT_EQ(receive("40"), 1);
    clsAPInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "ACME", "900", clsAPInvoice::Processed));
    // 40 % of 1,000.00. Sending 40 again bills nothing, as that share is already covered.
    EXPECT_EQ(invoice.Gross(), 400_usd);
    EXPECT_EQ(receive("40"), 0);
    EXPECT_EQ(receive("40", "<Activity AcctActivityID=\"100\" Vendor=\"NOBODY\" PercentPaid=\"40\"/>"), 0);
    // Two percentages for one activity contradict each other, so neither is used. The next call
    // does the same with two Job elements for job 200.
    EXPECT_EQ(receive("70", "<Activity AcctActivityID=\"100\" PercentPaid=\"80\"/>"), 0);
    EXPECT_EQ(receive("70", "</Job><Job Job=\"200\"><Activity AcctActivityID=\"100\" PercentPaid=\"10\"/>"),
              0);
    EXPECT_EQ(receive("100"), 1);
    ASSERT_TRUE(invoice.Read("=", "ACME", "901", clsAPInvoice::Processed));
    // The whole order less the 400.00 already billed; the refused 70 and 80 left nothing behind.
    EXPECT_EQ(invoice.Gross(), 600_usd);
    // Sums the postings by the normal side of their accounts. The two invoices of 400.00 and
    // 600.00 must stand on both.
    const auto [debits, credits] = std::pair{
        CompanyDatabase()
            .QueryValue(R"(SELECT sum(p.Amount) FROM "GL Postings" p JOIN "GL Accounts" a USING (Account) )"
                        R"(WHERE a."Normal balance" = 'D')")
            .ToMoney(),
        CompanyDatabase()
            .QueryValue(R"(SELECT sum(p.Amount) FROM "GL Postings" p JOIN "GL Accounts" a USING (Account) )"
                        R"(WHERE a."Normal balance" = 'C')")
            .ToMoney()};
    EXPECT_EQ(debits, 1000_usd);
    EXPECT_EQ(credits, 1000_usd);
    clsJCCategory category;
    ASSERT_TRUE(category.Read("=", "200", "100"));
    EXPECT_EQ(category.FinishDate(), QDate(2010, 10, 15));
}

TEST_F(ScheduleTest, ItTakesBackOnlyWhatTheUserAgreesTo) {
    for (const QString& number : Order({"100", "100", "110"})) MarkIssued(qPrintable(number));
    EXPECT_EQ(Receive(Activity("100", "60")).Invoices, 2);
    // From 60 % down to 30 % is -300.00 for each of the two orders.
    const QString question = "PO 41, activity 100: -$300.00\n"
                             "PO 42, activity 100: -$300.00\n\n";
    User.Expect(question, AnswerNo);
    // The No applies to the credits alone. Activity 110 is still billed its 20 %, as invoice 902.
    EXPECT_EQ(Receive(Activity("100", "30") + Activity("110", "20")).Invoices, 1);
    EXPECT_EQ(Invoices(), QStringList({"900 $600.00", "901 $600.00", "902 $200.00"}));
    User.Expect(question, AnswerYes);
    EXPECT_EQ(Receive(Activity("100", "30")).Invoices, 2);
    EXPECT_EQ(Invoices().mid(3), QStringList({"903 -$300.00", "904 -$300.00"}));
    clsAPInvoice credit;
    ASSERT_TRUE(credit.Read("=", "ACME", "903", clsAPInvoice::Processed));
    EXPECT_FALSE(credit.Hold()) << "it lowers what the vendor is paid";

    EXPECT_EQ(Receive(Activity("110", "100")).Invoices, 1);
    // 75 % of an order billed to 100 % is 250.00 too much.
    User.Expect("PO 43, activity 110: -$250.00\n\n", AnswerYes);
    EXPECT_EQ(Receive(Activity("110", "75")).Invoices, 1) << "also of one that is billed whole";
    clsPOPending order;
    ASSERT_TRUE(order.Read("=", "43"));
    // The order stays invoiced after the credit, and a later 100 % bills the 250.00 again.
    EXPECT_EQ(order.Status(), POStatuses::Invoiced);
    EXPECT_EQ(Receive(Activity("110", "100")).Invoices, 1);
    EXPECT_EQ(Invoices().mid(5), QStringList({"905 $800.00", "906 -$250.00", "907 $250.00"}));
}

// The yard has billed one of two lines whole: only what all of them come to is due, or beyond it.
TEST_F(ScheduleTest, ItPaysNoMoreThanTheShareOfAllLines) {
    const OrderItem studs{"ACME", "100", "M", "STUD", "Studs", "EA", "06", "100", 100, 10_usd, {}},
        joists{"ACME", "100", "M", "JOIST", "Joists", "EA", "06", "100", 50, 20_usd, {}};
    Create({{"ACME", "200", "Lumber", 50100, 0, {}, {studs, joists}}});
    MarkIssued("41");
    clsPOPending order;
    ASSERT_TRUE(order.Read("=", "41"));
    // Bills the studs whole, as if the vendor had sent an invoice for them. This is half of the
    // order's 2,000.00.
    order.Lines().front().Bill({100, 1000_usd, 1000_usd, {}});
    order.SaveWhole();
    // Half of 2,000.00 is 1,000.00, which is billed already, even though none of the joists are.
    EXPECT_EQ(Receive(Activity("100", "50")).Invoices, 0);
    // 1,500.00 are due and 1,000.00 billed, so the invoice is for 500.00.
    EXPECT_EQ(Receive(Activity("100", "75")).Invoices, 1);
    // 30 % is 600.00 against 1,500.00 billed.
    User.Expect("PO 41, activity 100: -$900.00\n\n", AnswerNo);
    EXPECT_EQ(Receive(Activity("100", "30")).Invoices, 0);
    EXPECT_EQ(Invoices(), QStringList{"900 $500.00"});
}

TEST_F(ScheduleTest, SharesComeToTheCentsOfTheOrder) {
    // These amounts don't divide evenly: 137 x 2.37 = 324.69, of which 10 % would be 32.469. Tax
    // and freight are rounded as well.
    const OrderItem studs{"ACME", "100", "M", "STUD", "Studs", "EA", "06", "100", 137, 2.37_usd, 15.55_usd},
        joists{"ACME", "110", "M", "JOIST", "Joists", "EA", "06", "110", 7, 13.33_usd, 4.44_usd};
    Create({{"ACME", "200", "Lumber", 50100, 6.25, {}, {studs, joists}}});
    MarkIssued("41");
    for (const char* percent : {"10", "50", "75", "100"})
        Receive(Activity("100", percent) + Activity("110", percent));
    clsPOPending order;
    ASSERT_TRUE(order.Read("=", "41"));
    // After the last share the roundings of four invoices must have cancelled out, or the order
    // would stay open by a cent.
    EXPECT_EQ(order.PORevision().NetInvoiced(), order.PORevision().NetAmount());
}

TEST_F(ScheduleTest, WhatIsTakenBackLeavesEachLineItsFreight) {
    const OrderItem studs{"ACME", "100", "M", "STUD", "Studs", "EA", "06", "100", 100, 10_usd, {}},
        trusses{"ACME", "100", "M", "TRUSS", "Trusses", "EA", "06", "100", 10, 30_usd, 50_usd};
    Create({{"ACME", "200", "Lumber", 50100, 0, {}, {studs, trusses}}});
    MarkIssued("41");
    // 1,000.00 for the studs, and 300.00 with 50.00 of freight for the trusses. The question comes
    // with the second document, which takes everything back.
    User.Expect("PO 41, activity 100: -$1,350.00\n", AnswerYes);
    for (const char* percent : {"100", "0"}) Receive(Activity("100", percent));
    clsPOPending order;
    ASSERT_TRUE(order.Read("=", "41"));
    // The freight must return to the line it came from, and not be spread over both by amount.
    EXPECT_EQ(order.Lines().front().Freight(), 0_usd);
    EXPECT_EQ(order.Lines().back().Freight(), 50_usd);
}

TEST_F(ScheduleTest, AnOrderThatTheUserHasCompletedIsNotPaidOn) {
    for (const QString& number : Order({"100", ""})) {
        MarkIssued(qPrintable(number));
        clsPOPending order;
        ASSERT_TRUE(order.Read("=", number));
        order.IsComplete = true;
        ASSERT_TRUE(order.Save());
    }
    const ScheduleRun run = Receive(Activity("100", "50"));
    EXPECT_EQ(run.Invoices, 0);
    // PO 42 is complete as well, but its line has no activity, and it is not mentioned.
    EXPECT_EQ(run.Skipped, QStringList{"PO 41, activity 100: $500.00 is due, but the order is complete."});
}

TEST_F(ScheduleTest, AnOrderThatCantBePostedDoesntHoldUpTheOthers) {
    for (const QString& number : Order({"100", "100"})) MarkIssued(qPrintable(number));
    clsPOPending order;
    ASSERT_TRUE(order.Read("=", "41"));
    order.GLAccount = 99999;
    ASSERT_TRUE(order.Save());
    const ScheduleRun run = Receive(Activity("100", "50"));
    // Found out before an invoice is numbered: the other order still gets 900.
    EXPECT_EQ(run.Skipped, QStringList{"PO 41, activity 100: 99999 is not a valid GL posting account."});
    EXPECT_EQ(Invoices(), QStringList{"900 $500.00"});
}

TEST_F(ScheduleTest, ItNamesWhatIsNotPaidAndWhatIsOnHold) {
    for (const QString& number : Order({"100", "", "100"})) MarkIssued(qPrintable(number));
    clsAPVendor vendor;
    ASSERT_TRUE(vendor.Read("=", "ACME"));
    vendor.WorkersCompCertificateExpires = QDate(2010, 9, 14);
    ASSERT_TRUE(vendor.Save());
    const ScheduleRun run = Receive(Activity("100", "50") + Activity("120", "50"));
    // Activity 120 has no order, and it is not listed here. PO 42 is named with half of its
    // 1,000.00, so that somebody can give its lines an activity.
    EXPECT_EQ(run.Skipped,
              QStringList{"PO 42, activity 100: $500.00 is due, but its lines have no activity."});
    EXPECT_TRUE(
        run.Remarks().endsWith("ACME: Worker's Comp certificate has expired, General Liability certificate "
                               "is missing (invoice 900, 901)"))
        << qPrintable(run.Remarks());
    clsAPInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "ACME", "901", clsAPInvoice::Processed));
    // Invoices are made despite the certificates but put on hold; once both dates are good, new
    // ones are not held.
    EXPECT_TRUE(invoice.Hold());
    vendor.WorkersCompCertificateExpires = vendor.GeneralLiabInsuranceExpires = QDate(2010, 9, 15);
    ASSERT_TRUE(vendor.Save());
    EXPECT_EQ(Receive(Activity("100", "60")).Held.size(), 0);
}
