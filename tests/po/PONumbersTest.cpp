/*
 * Tests how purchase order numbers are dealt out and how an order's lines report what is still
 * open. Numbered stores the numbering rules in the control record and Take draws a number in a
 * transaction of its own, so each Take moves the sequence on for the next one.
 */
#include "po/PONumbers.h"
#include "TwoUsers.h"
#include "po/PurchaseOrders.h"

namespace {

class PONumbersTest : public PurchaseOrderTest {
protected:
    static void Numbered(const char* base, int next, const char* position = "P") {
        clsControlInfo& information = ControlInfo();
        information.POForceAutonumbering = true;
        information.PONumberingBase = base;
        information.POSystemBasedSequencing = next;
        information.POJobBasedSequencing = short(next);
        information.PONumberSuffixingJob = position;
        information.Save();
    }
    static QString Take(const char* job = "", JobSuffix suffix = JobSuffix::Plain) {
        QString number;
        RunInTransaction(CompanyDatabase(), QStringLiteral("Test"),
                         [&] { number = TakePONumber(job, suffix); });
        return number.trimmed();
    }
};

TEST_F(PONumbersTest, OneSequenceSkipsNumbersInUse) {
    Numbered("S", 1001);
    AddOrder("1002");
    EXPECT_EQ(NextPONumber(), "      1001");
    EXPECT_EQ(Take(), "1001");
    EXPECT_EQ(NextPONumber(), "      1003");
    EXPECT_EQ(Take(), "1003");
    EXPECT_EQ(ControlInfo().POSystemBasedSequencing(), 1004);
}

TEST_F(PONumbersTest, EachJobHasASequenceBeforeOrAfterItsCode) {
    Numbered("J", 1);
    EXPECT_EQ(Take("123"), "123001");
    EXPECT_EQ(Take("123"), "123002");
    EXPECT_EQ(Take("AB"), "AB001");
    clsPOJobSequencing last;
    ASSERT_TRUE(last.Read("=", "123"));
    last.Sequence = 999;
    last.Save();
    // 999 is followed by 1000, of which three digits are kept: 123000. This order occupies that
    // number, so the sequence goes on to 1001.
    AddOrder("123000");
    EXPECT_EQ(Take("123"), "123001"); // 1001 in three digits

    // AB continues with 2 because its own record has counted the 1 already. The 1 set here starts
    // only jobs without a record.
    Numbered("J", 1, "S");
    EXPECT_EQ(Take("AB"), "2AB");
    EXPECT_EQ(Take("AB", JobSuffix::ThreeDigits), "003AB");
    // It is also the first number of job 12, 1 before 12, so that job has to start with 2.
    AddOrder("112"); // job 2's eleventh
    EXPECT_EQ(Take("12"), "212");
}

TEST_F(PONumbersTest, TwoBuyersAtOnceLoseNoOrder) {
    Numbered("S", 1001);
    AtOnce([] {
        // Each user enters 20, which makes the 40 below. The 1 given here yields to a number from
        // the sequence.
        for (int i = 0; i < 20; ++i) EnterOrder("1", {{1, 5_usd}});
    });
    EXPECT_EQ(clsPOPending().RecordCount(), 40);
}

TEST_F(PONumbersTest, ALineTellsWhatIsStillOpen) {
    AddOrder("7");
    clsPOPending order;
    ASSERT_TRUE(order.Read("=", "7"));
    // Stored out of order, and with a 10, which as text would come before 2.
    for (int number : {10, 1, 2}) {
        clsPOPendingLine line;
        line.AddNew();
        line.Number = "7";
        line.LineNo = number;
        line.QuantityOrdered = 10;
        // 6 of 10 are open: 6 x 2.50 is 15.00, and 6 % tax on that is 0.90.
        line.QuantityInvoiced = 4;
        line.UnitCost = 2.50_usd;
        ASSERT_TRUE(line.Save());
    }
    order.PORevision().TaxRate = 6;
    QString numbers;
    for (const clsPOPendingLine& line : order.Lines()) {
        numbers += line.LineNo.Text() + u' ';
        EXPECT_EQ(line.Gross(), 15_usd);
        EXPECT_EQ(line.TaxAmount(order.PORevision()), 0.90_usd);
    }
    EXPECT_EQ(numbers, "1 2 10 ");
    EXPECT_TRUE(order.Delete());
    EXPECT_EQ(clsPOPendingLine().RecordCount(), 0) << "the lines go with their order";
}

} // namespace
