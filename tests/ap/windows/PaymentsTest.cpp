#include "../../jc/JobCost.h"
#include "../Payables.h"
#include "Windows.h"
#include "ap/APInvoiceEdit.h"
#include "ap/windows/frmAPInvoice.h"
#include "ap/windows/frmAPPayments.h"
#include "gl/clsGLAccount.h"

namespace {

// An invoice over 1,000.00 less 2 % with lines of 600.00 and 400.00 that waits for the process
class PaymentsTest : public PayablesBooks<JobCostBooks<WindowTest>> {
protected:
    PaymentsTest() {
        clsGLAccount account;
        account.AddNew();
        account.Account = 50100;
        account.AccountType = "P";
        EXPECT_TRUE(account.Save());
        clsAPInvoice invoice;
        invoice.AddNew();
        invoice.Vendor = "ACE";
        invoice.Invoice = "123";
        invoice.Operation = "0";
        invoice.InvoiceDate = invoice.DiscountExpires = QDate(2010, 9, 10);
        invoice.PayDate = QDate(2010, 10, 10);
        invoice.Gross = 1000_usd;
        invoice.DiscountRate = 2;
        invoice.DiscountRateEntered = true;
        invoice.DiscountAmount = 20_usd;
        for (Money amount : {600_usd, 400_usd}) {
            clsAPLine& line = invoice.Lines.Add();
            line.Line = short(invoice.Lines().size());
            line.Account = 50100;
            line.Job = "200";
            line.Category = "100";
            line.Class = "S";
            line.Amount = amount;
        }
        invoice.AllocateLineAdjustments();
        invoice.SaveWhole();
    }
    static void Keys(std::initializer_list<const char*> texts) {
        for (const char* text : texts) {
            Type(QString::fromLatin1(text));
            Press(Qt::Key_Tab);
        }
    }
    static QString Row(QWidget& window, const char* grid, int row = 0) {
        return GridRow(Find<EntryGrid>(window, grid), row);
    }
};

} // namespace

TEST_F(PaymentsTest, AHandWrittenCheckIsEnteredWithItsInvoice) {
    AddCheck(10501, "ACE", 50_usd); // begins as the new one does
    auto& invoice = OpenWindow<frmAPInvoice>();
    Settle();
    Keys({"ace", "123"});
    User.Expect("Check number 1050 is not in the list of AP checks.  Do you want to add it now?", AnswerYes);
    WhenOpens<frmAPPayments>([this](frmAPPayments& window) {
        Keys({"1050", ""});
        EXPECT_EQ(Row(window, "gridPmt"), u"1050|09/15/2010|$980.00|");
        Press(Qt::Key_Tab);
        EXPECT_EQ(Row(window, "gridPmt"), u"1050|09/15/2010|$980.00|$20.00");
        EXPECT_EQ(Row(window, "gridLine", 1), u"2|1050|200/100/S|50100|$0.00|$392.00");
        Press(Qt::Key_Tab);
        Press(Qt::Key_Up);
        Picture(window, QStringLiteral("frmAPPayments"));
        Click(window, "btnOK");
    });
    PressAlt(Qt::Key_P);
    EXPECT_EQ(Shown(invoice, "txtUnpaid"), u"$0.00");
    EXPECT_EQ(Row(invoice, "gridAP", 0).section(u'|', -1), u"$588.00");
    EXPECT_EQ(Focus()->objectName(), u"btnSave");
    Press(Qt::Key_Return);
    clsAPInvoice stored;
    ASSERT_TRUE(stored.Read("=", "ACE", "123", clsAPInvoice::Pending));
    EXPECT_TRUE(stored.Paid());
    EXPECT_EQ(stored.Payments().front().Discount(), 20_usd);
    EXPECT_EQ(stored.Lines().front().Payments().front().Discount(), 12_usd);
    EXPECT_TRUE(clsAPCheck().CheckExists(1050));

    {
        APInvoiceEdit entry;
        ASSERT_TRUE(entry.Open("ACE", "123"));
        APPaymentEdit payments(entry);
        EXPECT_TRUE(payments.ChangeDate(0, {2010, 10, 8})) << "only this invoice has reserved it";
    }
    Keys({"123"}); // and is taken away again
    WhenOpens<frmAPPayments>([this](frmAPPayments& window) {
        Find<EntryGrid>(window, "gridLine").FocusHere();
        Keys({"500"});
        EXPECT_EQ(Row(window, "gridLine"), u"1|1050|200/100/S|50100|$88.00|$500.00");
        EXPECT_EQ(Shown(window, "txtPaid"), u"$892.00");
        Find<EntryGrid>(window, "gridPmt").FocusHere();
        Keys({"", "", "588"});
        EXPECT_EQ(Shown(window, "txtPaid"), u"$980.00");
        Press(Qt::Key_Escape); // undoes the row with what it paid
        EXPECT_EQ(Row(window, "gridPmt"), u"1050|09/15/2010|$980.00|$20.00");
        EXPECT_EQ(Shown(window, "txtPaid"), u"$892.00");
        Find<EntryGrid>(window, "gridPmt").GoTo(*Find<EntryGrid>(window, "gridPmt").FindColumn("Check"));
        User.Expect("Delete this payment?", AnswerNo);
        Press(Qt::Key_Delete);
        Press(Qt::Key_Tab);
        EXPECT_EQ(Row(window, "gridPmt").section(u'|', 0, 0), u"1050");
        User.Expect("Delete this payment?", AnswerYes);
        Press(Qt::Key_Delete, Qt::ControlModifier);
        EXPECT_EQ(Shown(window, "txtRemaining"), u"$980.00");
        User.Expect("Discard your changes?", AnswerNo);
        Press(Qt::Key_Escape);
        Click(window, "btnOK");
    });
    PressAlt(Qt::Key_P);
    EXPECT_EQ(Shown(invoice, "txtUnpaid"), u"$980.00");
    Click(invoice, "chkHold");
    PressAlt(Qt::Key_S);
    Keys({"123"});
    EXPECT_FALSE(Find(invoice, "btnPayments").isEnabled());
    Click(invoice, "chkHold");
    EXPECT_TRUE(Find(invoice, "btnPayments").isEnabled());
    User.Expect("Cancel this entry?", AnswerYes);
    Press(Qt::Key_Escape);
}

TEST_F(PaymentsTest, APaidInvoiceIsSplitBetweenTwoJobsAsTheRefusalSays) {
    {
        APInvoiceEdit entry;
        ASSERT_TRUE(entry.Open("ACE", "123"));
        APPaymentEdit payments(entry);
        User.Expect("not in the list of AP checks", AnswerYes);
        payments.ChangeCheck(0, 1050);
        payments.SetAmount(0, 980_usd);
        ASSERT_TRUE(payments.Accept() && entry.Save());
    }
    auto& invoice = OpenWindow<frmAPInvoice>();
    Settle();
    Keys({"ace", "123"});
    auto& lines = Find<EntryGrid>(invoice, "gridAP");
    const auto lower = [&] {
        lines.GoTo(*lines.FindColumn("Amount"), 0);
        Keys({"350", ""});
    };
    User.Expect("The line amount cannot be less than the amount paid, $588.00.\n\nTo charge a part");
    lower();
    Press(Qt::Key_Escape);
    lines.GoToNewRow();
    Keys({"200", "100", "", "50100", "250", "", ""});
    WhenOpens<frmAPPayments>([](frmAPPayments& window) {
        auto& parts = Find<EntryGrid>(window, "gridLine");
        for (const auto& [line, part] : {std::pair(0, "343"), {2, "245"}}) {
            parts.GoTo(*parts.FindColumn("Payment amount"), line);
            Keys({part});
        }
        Picture(window, QStringLiteral("frmAPPayments-split"));
        Click(window, "btnOK");
    });
    PressAlt(Qt::Key_P);
    lower();
    EXPECT_EQ(Shown(invoice, "txtLedgerTotal"), u"$1,000.00");
    Picture(invoice, QStringLiteral("frmAPInvoice-split"));
    PressAlt(Qt::Key_S);
    clsAPInvoice stored;
    ASSERT_TRUE(stored.Read("=", "ACE", "123", clsAPInvoice::Pending));
    EXPECT_TRUE(stored.Paid());
    EXPECT_EQ(stored.Lines().size(), 3u);
}

TEST_F(PaymentsTest, ChecksPayLinesWhollyOrAsTheUserSays) {
    AddCheck(900, "BOB", 10_usd);
    AddCheck(901, "ACE", 50_usd, {2010, 9, 3});
    AddCheck(902, "", 0_usd);
    APInvoiceEdit entry;
    ASSERT_TRUE(entry.Open("ACE", "123"));
    APPaymentEdit edit(entry);
    User.Expect("Check 900 has already been written.");
    EXPECT_EQ(edit.ChangeCheck(0, 900), APPaymentEdit::Restore);
    User.Expect("Check 902 has been voided.\nDo you wish to reuse this check?", AnswerYes);
    EXPECT_EQ(edit.ChangeCheck(0, 902), APPaymentEdit::Accepted);
    edit.SetAmount(0, 392_usd); // what the second line takes
    EXPECT_EQ(edit.Payments[0].Parts, (QList<Money>{0_usd, 392_usd}));
    EXPECT_EQ(edit.Payments[0].Discount, 8_usd);
    User.Expect("That check number already appears in this invoice.");
    EXPECT_EQ(edit.ChangeCheck(1, 902), APPaymentEdit::Refused);
    User.Expect("Check number 901 is already assigned.  Add this payment to that check?", AnswerYes);
    EXPECT_EQ(edit.ChangeCheck(0, 901), APPaymentEdit::Accepted);
    User.Expect("Check 901 is dated 09/03/2010.\nChange that date under");
    EXPECT_FALSE(edit.ChangeDate(0, {2010, 9, 4}));
    EXPECT_EQ(edit.Payments[0].Date, QDate(2010, 9, 3));
    edit.SetAmount(0, 980_usd); // corrected to the whole
    EXPECT_EQ(edit.Payments[0].Parts, (QList<Money>{588_usd, 392_usd}));
    edit.SetAmount(0, 100_usd);
    User.Expect("Payment on check 901 for $100.00 does not equal charges to lines ($980.00).");
    EXPECT_FALSE(edit.Accept());
    edit.Payments[0].Parts = {-500_usd, 600_usd};
    User.Expect("Payments against line 2, ($600.00) are greater than the line amount ($392.00).");
    EXPECT_FALSE(edit.Accept());
    edit.Payments[0].Parts = {60_usd, 40_usd};
    EXPECT_TRUE(edit.Accept());
    EXPECT_EQ(entry.Invoice.UnpaidBalance(), 880_usd);
    EXPECT_EQ(entry.Invoice.Lines().front().PaymentAmount(), 60_usd);
    edit.Payments[0].Amount = edit.Payments[0].Discount = {};
    edit.Payments[0].Parts = {5_usd, -5_usd};
    EXPECT_TRUE(edit.Accept());
    EXPECT_EQ(entry.Invoice.Payments().size(), 1u) << "its lines belong to it";
    edit.SetAmount(0, 1000_usd);
    User.Expect(
        "Total payments cannot exceed invoice adjusted net amount ($980.00).\n\nThe discount of $20.00 is "
        "taken off.  If it wasn't taken, press \"Cancel\" and set it to 0 in the invoice first.");
    EXPECT_FALSE(edit.Accept());
    entry.Invoice.DiscountAmount = 0_usd;
    entry.Invoice.DiscountRateEntered = false;
    entry.Recalculate();
    APPaymentEdit again(entry);
    again.SetAmount(0, 1000_usd);
    EXPECT_TRUE(again.Accept());
}

TEST_F(PaymentsTest, ACheckIsDatedTodayUnlessTheInvoiceWasPaidWhenItWasDue) {
    const QDate today(2010, 9, 15), due(2010, 8, 31);
    const auto proposed = [&](const char* operation, const QDate& dueDate) {
        APInvoiceEdit entry;
        EXPECT_TRUE(entry.Open("ACE", "123"));
        entry.Invoice.Operation = operation;
        entry.Invoice.PayDate = dueDate;
        APPaymentEdit edit(entry);
        User.Expect("not in the list of AP checks", AnswerYes);
        EXPECT_EQ(edit.ChangeCheck(0, 1050), APPaymentEdit::Accepted);
        return edit.Payments[0].Date;
    };
    EXPECT_EQ(proposed(clsAPInvoice::Add, due), due);
    EXPECT_EQ(proposed(clsAPInvoice::Add, {2011, 1, 13}), today);
    EXPECT_EQ(proposed(clsAPInvoice::Change, due), today) << "it was open until now";
}

TEST_F(PaymentsTest, AFullPaymentTakesTheDiscountToTheCent) {
    APInvoiceEdit entry;
    ASSERT_TRUE(entry.Open("ACE", "123"));
    entry.Invoice.Gross = 362.75_usd;
    entry.Invoice.DiscountAmount = 7.26_usd; // 2 % of it, rounded up
    entry.Invoice.Lines().front().Amount = -37.25_usd;
    APPaymentEdit edit(entry);
    edit.Payments.append(APPaymentEdit::Payment{.Check = 901, .Parts = {{}, {}}});
    edit.SetAmount(0, 355.49_usd);
    EXPECT_EQ(edit.Payments[0].Discount, 7.26_usd);
}
