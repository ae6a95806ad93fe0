#include "po/POIssue.h"

#include "Reports.h"
#include "po/PurchaseOrders.h"

namespace {

const QString LoadForm = QStringLiteral(
                  "Print 1 purchase order?\nRemove paper from the printer and load it with Form F525."),
              PlainPaper = QStringLiteral("plain paper");

class POIssueTest : public PurchaseOrderTest {
protected:
    POIssueTest() {
        clsJCCategory category;
        category.Read("=", "200", "100");
        category.Budget = 5000_usd;
        category.Actual = 1000_usd;
        category.Save();
        clsAPVendor vendor;
        vendor.Read("=", "ACE");
        vendor.Name = "Ace Lumber";
        vendor.Save();
        Run.Date = QDate(2010, 9, 20);
    }
    // 10 x 25.00 and 3 x the cost with 8 % tax and 2 % freight
    static void Enter(const char* number, Money cost = 100_usd, bool overrun = false,
                      const QString& scope = {}) {
        PurchaseOrderEdit edit;
        Begin(edit, number, {{10, 25_usd}, {3, cost}}, 8, 2);
        edit.Order.OverrunBudget = overrun;
        edit.Order.OrderAddress1 = "12 Mill Road";
        edit.Order.OrderCity = "Salem";
        edit.Order.OrderState = "OR";
        edit.Order.ShippingAddress1 = "4 Hill Street";
        edit.Order.RemarkName1 = "Call before delivery";
        edit.Order.MemoField = scope;
        ASSERT_TRUE(edit.Save());
    }
    static void Revise(const char* number, double quantity) {
        PurchaseOrderEdit edit;
        ASSERT_TRUE(edit.Open(QString::fromLatin1(number)));
        ASSERT_TRUE(edit.Line.MoveFirst());
        edit.Line.QuantityOrdered = quantity;
        edit.Line.ExtendedCost = edit.Line.UnitCost().Times(quantity);
        ASSERT_TRUE(edit.Line.Save());
        ASSERT_TRUE(edit.Save());
    }
    // Status of the order, whether it was printed, and what the job has committed
    static QString State(const char* number) {
        clsPOPending order;
        clsPONumberLog log;
        EXPECT_TRUE(order.Read("=", number) && log.Read("=", number));
        EXPECT_EQ(log.Status(), order.Status());
        EXPECT_EQ(log.IsPrinted(), order.IsPrinted());
        EXPECT_EQ(log.IsProcessed(), order.IsProcessed());
        EXPECT_EQ(order.PORevision().Postatus(), order.Status());
        clsPORemaining remaining;
        remaining.Read("=", "200", "100");
        return QStringLiteral("%1 %2 %3")
            .arg(order.Status(),
                 order.IsPrinted() ? QStringLiteral("printed") : QStringLiteral("not printed"),
                 remaining.ActualIssued().ToText({}));
    }

    ReportTray Tray;
    POIssue Run;
};

} // namespace

TEST_F(POIssueTest, AnIssueCommitsTheChangeAndPrintsTheForm) {
    Enter("7");
    User.Expect(LoadForm);
    User.Expect(PlainPaper);
    ASSERT_EQ(Run.Process(), POIssue::Finished);
    EXPECT_EQ(State("7"), "2 printed 605.00");
    ASSERT_EQ(Tray.Printed.size(), 2);
    for (const char* text : {"Test Builders", "PURCHASE ORDER", "Ace Lumber", "Salem, OR", "4 Hill Street",
                             "250.00", "300.00", "550.00", "44.00", "11.00", "605.00", "Call before"})
        EXPECT_TRUE(Tray.Printed[0].contains(QLatin1String(text))) << text << qPrintable(Tray.Printed[0]);
    for (const char* text : {"Ace Lumber", "4,000.00", "605.00", "3,395.00"})
        EXPECT_TRUE(Tray.Printed[1].contains(QLatin1String(text))) << text << qPrintable(Tray.Printed[1]);

    Revise("7", 12);
    clsPOPending revised;
    ASSERT_TRUE(revised.Read("=", "7"));
    Release(revised);
    for (clsPOPendingLine& line : revised.Lines()) {
        line.QuantityInvoiced = line.QuantityOrdered();
        line.NetInvoiced = line.NetAmount();
    }
    revised.SaveWhole();
    Commit(revised);
    Run.PrintForms = false;
    ASSERT_EQ(Run.Process(), POIssue::Finished);
    EXPECT_EQ(State("7"), "4 not printed 660.00") << "invoices have reached the new amount";

    const QDate today = ControlInfo().SysDate();
    Run.Date = today.addDays(5);
    User.Expect("no Pending PO");
    EXPECT_EQ(Run.Process(), POIssue::NothingDone);
    EXPECT_EQ(ControlInfo().SysDate(), today) << "nothing bears the later date";
    User.Expect(LoadForm, AnswerCancel);
    EXPECT_FALSE(Run.Reprint());
    EXPECT_EQ(State("7"), "4 not printed 660.00");
    User.Expect(LoadForm);
    EXPECT_TRUE(Run.Reprint());
    EXPECT_EQ(State("7"), "4 printed 660.00");
}

TEST_F(POIssueTest, OrdersOverBudgetAreHeldBackUnlessAllowed) {
    Enter("7", 1000_usd); // 3,575.00 each
    Enter("8", 1000_usd, true);
    Run.PrintForms = false;
    for (const bool byNumber : {false, true}) {
        Run.VerifyByNumber = byNumber;
        Run.Numbers = byNumber ? QStringLiteral("7") : QString();
        Tray.Printed.clear();
        User.Expect("These were not issued:\n\n7");
        ASSERT_EQ(Run.Process(), POIssue::Finished);
        EXPECT_EQ(State("7"), "0 not printed 3,575.00");
        EXPECT_EQ(State("8"), "2 not printed 3,575.00") << "only what was issued is committed";
        ASSERT_EQ(Tray.Printed.size(), byNumber ? 1 : 2);
        EXPECT_TRUE(Tray.Printed[0].contains(QStringLiteral("(3,150.00)"))) << qPrintable(Tray.Printed[0]);
    }
    ControlInfo().POIssueOverBudget = true;
    ControlInfo().Save();
    Tray.Printed.clear();
    ASSERT_EQ(Run.Process(), POIssue::Finished);
    EXPECT_EQ(State("7"), "2 not printed 7,150.00");
    ASSERT_EQ(Tray.Printed.size(), 1);
    EXPECT_TRUE(Tray.Printed[0].contains(QStringLiteral("425.00"))) << "the audit report has its budget";
}

TEST_F(POIssueTest, AJobWithoutBudgetsHasNoneToExceed) {
    clsJCCategory category;
    ASSERT_TRUE(category.Read("=", "200", "100"));
    category.Budget = Money();
    category.Save();
    Enter("7");
    Run.PrintForms = false;
    ASSERT_EQ(Run.Process(), POIssue::Finished);
    EXPECT_EQ(State("7").left(1), "2");
    AddCategory("150", "Roof");
    ASSERT_TRUE(category.Read("=", "200", "150"));
    category.Budget = 10_usd;
    category.Save();
    PurchaseOrderEdit edit;
    Begin(edit, "8", {{1, 5_usd}});
    User.Expect("categories that are over budget: 100 Framing");
    EXPECT_FALSE(edit.Save()) << "it was not planned";
}

TEST_F(POIssueTest, OnlyWhatAddsToAnExceededBudgetIsHeldBack) {
    Enter("7", 1000_usd);
    Run.PrintForms = false;
    ASSERT_EQ(Run.Process(), POIssue::Finished);
    clsJCCategory category;
    ASSERT_TRUE(category.Read("=", "200", "100"));
    category.Budget = 100_usd;
    category.Save();
    Revise("7", 9);
    ASSERT_EQ(Run.Process(), POIssue::Finished);
    EXPECT_EQ(State("7"), "2 not printed 3,547.50");
}

TEST_F(POIssueTest, ALongScopeIsPrintedOverSeveralPages) {
    QStringList clauses;
    for (int number = 1; number <= 90; ++number) clauses << QStringLiteral("Clause %1 of 90").arg(number);
    Enter("7", 100_usd, false, clauses.join(u'\n'));
    User.Expect(LoadForm);
    User.Expect(PlainPaper);
    ASSERT_EQ(Run.Process(), POIssue::Finished);
    EXPECT_TRUE(Tray.Printed[0].contains(clauses.last()));
    EXPECT_EQ(Tray.Printed[0].count(QStringLiteral("PURCHASE ORDER")), 3);
}

TEST_F(POIssueTest, ALineOrderedForASumIsPrintedWithNothingElse) {
    PurchaseOrderEdit edit;
    Begin(edit, "7", {{0, 100_usd}, {0, 100_usd}});
    ASSERT_TRUE(edit.Line.MoveFirst());
    edit.Line.ExtendedCost = 700_usd;
    ASSERT_TRUE(edit.Line.Save());
    ASSERT_TRUE(edit.Save());
    User.Expect(LoadForm);
    User.Expect(PlainPaper);
    ASSERT_EQ(Run.Process(), POIssue::Finished);
    EXPECT_TRUE(Tray.Printed[0].simplified().contains(
        QStringLiteral("STUD Stud 2x4x8 700.00 BEAM Beam, laminated, 24 feet 0 each 100.00 0.00")))
        << qPrintable(Tray.Printed[0]);
}

TEST_F(POIssueTest, AClosedMonthTakesNoIssue) {
    Enter("7");
    Run.Date = QDate(2010, 8, 31);
    User.Expect("currently open month");
    EXPECT_EQ(Run.Process(), POIssue::MonthIsClosed);
    EXPECT_EQ(State("7"), "0 not printed 0.00");
}
