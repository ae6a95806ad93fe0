#include "TwoUsers.h"
#include "Windows.h"
#include "ap/APLibrary.h"
#include "ap/clsAPCheck.h"
#include "ap/windows/frmAPInvoice.h"
#include "ap/windows/frmJCOverBudget.h"
#include "gl/clsGLAccount.h"
#include "jc/JobCost.h"
#include "jc/windows/QuickAdd.h"
#include "shared/clsLock.h"
#include "shared/window/MainWindow.h"
#include "shared/window/PickList.h"

namespace {

// Invoices of a subcontractor whose certificate has expired, with retainage and a discount.
class InvoiceTest : public JobCostBooks<WindowTest> {
protected:
    InvoiceTest() {
        clsAPVendor vendor;
        vendor.AddNew();
        vendor.Vendor = "ACE";
        vendor.Name = "Ace Framing & Sons";
        vendor.Subcontractor(true);
        vendor.RetainageRate = 10;
        vendor.DiscountRate = 2;
        vendor.DaysForDiscount = 10;
        vendor.DaysForPayment = 30;
        vendor.WCLaborPercentage = 40;
        vendor.WCWithholdingRate = 5;
        vendor.WorkersCompCertificateExpires = QDate(2010, 9, 1);
        EXPECT_TRUE(vendor.Save());
        for (const auto& [number, name] : {std::pair(50100, "Materials"), std::pair(52000, "Houses")}) {
            clsGLAccount account;
            account.AddNew();
            account.Account = number;
            account.AccountType = "P";
            account.Name = name;
            EXPECT_TRUE(account.Save());
        }
        Window = &OpenWindow<frmAPInvoice>();
        Settle();
    }
    // Field after field or cell after cell; an empty text passes over one.
    static void Keys(std::initializer_list<const char*> texts) {
        for (const char* text : texts) {
            Type(QString::fromLatin1(text));
            Press(Qt::Key_Tab);
        }
    }
    QString Text(const char* name) { return Shown(*Window, name); }
    QString Row(int row) { return GridRow(Find<EntryGrid>(*Window, "gridAP"), row); }
    static bool Stored(clsAPInvoice& invoice, const char* number = "123") {
        return invoice.Read("=", "ACE", number, clsAPInvoice::Pending);
    }
    frmAPInvoice* Window;
};

} // namespace

TEST_F(InvoiceTest, InvoicesAreEnteredByKeyboardAlone) {
    Keys({"ace", "00123", "Frame", "", "9/20/10", "", "1000"});
    EXPECT_EQ(Text("fldDiscountExpires"), u"09/20/2010");
    EXPECT_EQ(Text("fldDueDate"), u"10/15/2010");
    EXPECT_EQ(Text("txtWarnings"), u"Worker's Comp certificate has expired.");
    Picture(*Window, "invoice");
    Keys({"", "", "50"}); // retainage as an amount
    EXPECT_EQ(Text("fldRetainageRate"), u"5.00%");
    EXPECT_EQ(Text("fldWorkersComp"), u"$19.00");
    Keys({"", "", "", ""});
    EXPECT_EQ(Text("txtAdjustedNet"), u"$912.00");

    Keys({"200", "100", "", "", "600", ""});
    WhenOpens<frmAddCat>([](frmAddCat&) {
        Type("Roof");
        Press(Qt::Key_Return);
    });
    Keys({"200", "300", "m", "50100", "", "y"});
    EXPECT_EQ(Row(0), u"   200|   100|S|52000|Houses|$600.00|No|$0.00");
    EXPECT_EQ(Row(1), u"   200|   300|M|50100|Materials|$350.00|Yes|$0.00");
    EXPECT_EQ(Text("txtJobTotal"), u"$950.00");
    auto& lines = Find<EntryGrid>(*Window, "gridAP");
    lines.GoTo(*lines.FindColumn(QStringLiteral("Amount")), 1);
    Keys({"400"});
    EXPECT_EQ(Text("txtJobTotal") + Text("txtLedgerTotal"), u"$1,000.00$1,000.00");
    Press(Qt::Key_Escape);
    EXPECT_EQ(Text("txtJobTotal") + Text("txtLedgerTotal"), u"$950.00$950.00");
    lines.GoToNewRow();
    Picture(*Window, "invoice-lines");
    Press(Qt::Key_Down); // from the empty row to Save
    EXPECT_EQ(Focus()->objectName(), u"btnSave");
    Press(Qt::Key_Return);

    clsAPInvoice invoice;
    ASSERT_TRUE(Stored(invoice));
    EXPECT_EQ(invoice.AdjustedNet(), 912_usd);
    EXPECT_FALSE(invoice.RetainageRateEntered());
    EXPECT_EQ(clsLock().RecordCount(), 0);

    // The next one of the same vendor
    EXPECT_EQ(Text("fldVendor"), u"ACE");
    EXPECT_EQ(Focus()->objectName(), u"fldInvoice");
    WhenOpens<PickList>([](PickList& list) {
        Picture(list, "invoice-pick");
        Press(Qt::Key_Return);
    });
    Press(Qt::Key_F2);
    EXPECT_EQ(Focus()->objectName(), u"fldDescription");
    EXPECT_EQ(Text("fldRetainageAmount"), u"$50.00");
    EXPECT_TRUE(Text("txtWarnings").startsWith(u"This invoice is waiting to be Processed."));
    User.Expect("Delete this transaction?", AnswerYes);
    PressAlt(Qt::Key_D);
    EXPECT_FALSE(Stored(invoice));
    QString status;
    SetStatusLine([&](int panel, const QString& text) {
        if (panel == 1) status = text;
    });
    Press(Qt::Key_Escape); // gives up the vendor, and no entry
    SetStatusLine({});
    EXPECT_FALSE(status.contains(u"cancelled"));
    EXPECT_EQ(Text("fldVendor"), u"");
    EXPECT_EQ(Focus()->objectName(), u"fldVendor");
    Press(Qt::Key_Escape);
    EXPECT_TRUE(OpenWindows().isEmpty());
}

TEST_F(InvoiceTest, AClickOnAGreyFieldLeavesTheCursorWhereItWas) {
    const auto clickAndType = [this](const char* typed) {
        QTest::mouseClick(&Find(*Window, "fldDescription"), Qt::LeftButton);
        Settle();
        Type(QString::fromLatin1(typed));
        return Text("fldVendor") + u'|' + Text("fldInvoice");
    };
    Type("ace");
    EXPECT_EQ(clickAndType("1"), u"1ACE|");
    Press(Qt::Key_Backspace);
    Press(Qt::Key_Tab);
    EXPECT_EQ(clickAndType("2"), u"ACE|2");
}

TEST_F(InvoiceTest, AVendorThatAColleagueHasDeletedCanBeAddedAgain) {
    Keys({"ace", "00123", "Frame", "", "9/20/10", "", "1000", "", "", "50", "", "", "", ""});
    Keys({"200", "100", "", "", "950", ""});
    ASSERT_TRUE(clsAPVendor().Delete("ACE"));
    for (int i = 0; i < 2; ++i) {
        User.Expect("ACE is not in this company's list of Vendors.  Do you want to add it now?", AnswerNo);
        Click(*Window, "btnSave");
        EXPECT_EQ(Text("fldVendor"), u"ACE");
    }
    clsAPVendor vendor;
    vendor.Vendor = "ACE";
    vendor.Name = "Ace Framing";
    ASSERT_TRUE(vendor.Save());
    Click(*Window, "btnSave");
    clsAPInvoice invoice;
    EXPECT_TRUE(Stored(invoice));
}

TEST_F(InvoiceTest, AnotherBillUnderTheSameNumberReplacesNoneWithoutAQuestion) {
    AddCategory("100", "Framing", "201");
    const struct {
        const char *Date, *Amount, *Job, *Question = nullptr;
    } bills[] = {
        {"9/13/10", "4000", "200"},
        {"9/14/10", "4000", "200"}, // corrections
        {"9/14/10", "4200", "200"},
        {"9/15/10", "2710", "200",
         "dated 09/14/2010, for $4,200.00.  Change it to 09/15/2010 and $2,710.00?"},
        {"9/15/10", "4200", "201",
         "dated 09/14/2010, for $4,200.00.  Change it to 09/15/2010 and $4,200.00, for another job?"},
    };
    clsAPInvoice stored;
    Keys({"ace"});
    for (const auto& [date, amount, job, question] : bills) {
        Keys({"1"});
        TypeIn(*Window, "fldInvoiceDate", date);
        TypeIn(*Window, "fldAmount", amount);
        TypeIn(*Window, "fldRetainageAmount", "0");
        Press(Qt::Key_Tab);
        auto& lines = Find<EntryGrid>(*Window, "gridAP");
        lines.GoTo(*lines.FindColumn("Job"), 0);
        Keys({job, "100", "", "50100", amount});
        if (question) User.Expect(question, AnswerNo);
        PressAlt(Qt::Key_S);
        EXPECT_TRUE(Stored(stored, "1"));
        EXPECT_EQ(stored.Gross(), question ? 4200_usd : AtoC(QString::fromLatin1(amount)));
        if (!question) continue;
        User.Expect("Cancel this entry?", AnswerYes);
        Click(*Window, "btnCancel");
    }
    EXPECT_EQ(stored.InvoiceDate(), QDate(2010, 9, 14));
}

TEST_F(InvoiceTest, WhatADateOrAJobHasBroughtFollowsItsCorrection) {
    clsJCJob job;
    job.AddNew();
    job.Job = "300";
    job.Account = 50100;
    EXPECT_TRUE(job.Save());
    job.Job = "301"; // without an account
    job.Account = 0;
    EXPECT_TRUE(job.Save());
    Keys({"ace", "5", "", "", "", "", "1000", ""});
    const auto shown = [this] {
        return QStringList{Text("fldDiscountExpires"), Text("fldDueDate"), Text("fldWorkersComp")}.join(u' ');
    };
    EXPECT_EQ(shown(), u"09/25/2010 10/15/2010 $18.00");
    const auto date = [&](const char* typed) {
        TypeIn(*Window, "fldInvoiceDate", typed);
        Press(Qt::Key_Tab);
        return shown();
    };
    EXPECT_EQ(date("080110"), u"08/11/2010 08/31/2010 $0.00") << "the certificate held";
    EXPECT_EQ(date("091010"), u"09/20/2010 10/10/2010 $18.00");
    TypeIn(*Window, "fldDueDate", "093010");
    TypeIn(*Window, "fldWorkersComp", "20");
    EXPECT_EQ(date("080210"), u"08/12/2010 09/30/2010 $20.00") << "typed";

    auto& lines = Find<EntryGrid>(*Window, "gridAP");
    lines.setFocus();
    Settle();
    Keys({"200", "100", "", "", "600", ""});
    const auto account = [&](const char* number) {
        lines.GoTo(*lines.FindColumn("Job"), 0);
        Settle();
        Keys({number});
        return lines.TextOf(0, *lines.FindColumn("Account"));
    };
    EXPECT_EQ(account("300"), u"50100");
    EXPECT_EQ(account("301"), u"50100");
}

TEST_F(InvoiceTest, TheNextInvoiceBearsTheProcessingDateThatAColleagueHasMoved) {
    ColleagueMovesProcessingDate({2010, 9, 20});
    Keys({"ace", "5"});
    EXPECT_EQ(Text("fldInvoiceDate"), u"09/20/2010");
}

// Whatever waits, also where the certificate has expired and nothing is withheld
TEST_F(InvoiceTest, WhoOnlyLooksAtAnInvoiceChangesNothing) {
    const auto enter = [](const char* number, int type, const char* operation, Money gross) {
        clsAPInvoice invoice;
        invoice.AddNew();
        invoice.Vendor = "ACE";
        invoice.Invoice = number;
        invoice.InvType = quint8(type);
        invoice.Operation = operation;
        invoice.InvoiceDate = invoice.DiscountExpires = invoice.PayDate = QDate(2010, 9, 10);
        invoice.Gross = gross;
        clsAPLine& line = invoice.Lines.Add();
        line.Line = 1;
        line.Account = 50100;
        line.Amount = gross;
        invoice.SaveWhole();
    };
    for (const char* number : {"1", "2", "3"}) enter(number, clsAPInvoice::Processed, "0", 100_usd);
    enter("2", clsAPInvoice::Pending, "1", 120_usd);
    enter("3", clsAPInvoice::Pending, "2", 100_usd);
    enter("4", clsAPInvoice::Pending, "0", 100_usd);
    enter("5", clsAPInvoice::Processed, "0", -100_usd);
    const auto stored = [](const char* number) {
        return StoredInvoice(NormalizeVendorCode("ACE"), NormalizeInvoiceCode(number));
    };
    Keys({"ace"});
    for (const bool enterMoves : {false, true})
        for (const char* number : {"1", "2", "3", "4", "5"}) {
            SCOPED_TRACE(number);
            Session().EnterMovesBetweenFields = enterMoves;
            const QList<Values> before = stored(number);
            Keys({number});
            for (int key = 0; key < 40 && Text("fldInvoice") != u""; ++key) Press(Qt::Key_Return);
            EXPECT_EQ(Focus()->objectName(), u"fldInvoice");
            EXPECT_EQ(stored(number), before);
        }
    Session().EnterMovesBetweenFields = false;

    // A correction that is taken back, at once or the next day
    const auto correct = [&](const char* number, const char* gross) {
        Keys({number});
        TypeIn(*Window, "fldAmount", gross);
        Press(Qt::Key_Tab);
        auto& lines = Find<EntryGrid>(*Window, "gridAP");
        lines.GoTo(*lines.FindColumn("Amount"), 0);
        Keys({gross});
        PressAlt(Qt::Key_S);
    };
    const QList<Values> before = stored("1");
    correct("1", "100");
    EXPECT_EQ(stored("1"), before);
    User.Expect("The Job Cost Total", AnswerYes);
    User.Expect("Do you wish to place this invoice on hold?", AnswerNo);
    correct("1", "110");
    EXPECT_NE(stored("1"), before);
    correct("1", "100");
    EXPECT_EQ(stored("1"), before);
    for (const int answer : {AnswerNo, AnswerYes}) {
        User.Expect("Cancel the Delete of this invoice?", answer);
        correct("3", "100");
        clsAPInvoice deletion;
        EXPECT_EQ(Stored(deletion, "3"), answer == AnswerNo);
    }
    Keys({"2"});
    Click(*Window, "btnExit"); // nothing to save
    EXPECT_TRUE(OpenWindows().isEmpty());
}

TEST_F(InvoiceTest, ACreditMemoIsShownPositiveAndStoredNegative) {
    Keys({"ace", "CM1"});
    TypeIn(*Window, "fldAmount", "-100");
    User.Expect("Please use Credit Memo to record a negative invoice.");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Focus()->objectName(), u"fldAmount");
    User.Expect("You have just converted your invoice into a credit memo.");
    PressAlt(Qt::Key_M);
    TypeIn(*Window, "fldAmount", "-100");
    Keys({"", "", "0", "0", "0", "", "0", "0"});
    Picture(*Window, "credit-memo");
    Keys({"", "50100", "", ""});
    User.Expect("The Job Cost Total ($0.00) does not equal the Net amount ($100.00).  Continue?", AnswerNo);
    PressAlt(Qt::Key_S);
    User.Expect("The Job Cost Total", AnswerYes);
    PressAlt(Qt::Key_S);
    clsAPInvoice memo;
    ASSERT_TRUE(Stored(memo, "CM1"));
    EXPECT_EQ(memo.Gross(), -100_usd);
    memo.InvType = clsAPInvoice::Processed;
    memo.SaveMoved();
    Keys({"CM1"});
    EXPECT_EQ(Text("optCreditMemo"), u"Yes");
    EXPECT_EQ(Text("fldAmount"), u"$100.00");
    TypeIn(*Window, "fldDescription", "Returned");
    User.Expect("The Job Cost Total", AnswerYes);
    PressAlt(Qt::Key_S);
    Keys({"CM1"});
    for (const char* question :
         {"Delete only the change?", "Delete this invoice?", "Cancel the Delete of this invoice?"}) {
        User.Expect(question, AnswerYes);
        PressAlt(Qt::Key_D);
        Keys({"CM1"});
    }
    EXPECT_EQ(Text("txtWarnings"), u"This invoice is processed.  For a different one, enter a new number.\n"
                                   u"Worker's Comp certificate has expired.");
}

TEST_F(InvoiceTest, LinesAreCheckedAsTheyAreTyped) {
    clsJCCategory category;
    ASSERT_TRUE(category.Read("=", "200", "100"));
    category.Budget = 1000_usd;
    category.Actual = 950_usd;
    category.Save();
    ControlInfo().JCBudgetCheck = true;
    ControlInfo().Save();

    Keys({"ace", "5", "", "", "", "", "1000", "", "0", "", "", "", "", ""});
    Keys({"200", "100", "", ""});
    WhenOpens<frmJCOverBudget>([](frmJCOverBudget& warning) {
        EXPECT_EQ(Shown(warning, "txtOverBy"), u"$10.00");
        Picture(warning, "over-budget");
        Press(Qt::Key_Return);
    });
    Keys({"60", ""});
    User.Expect("60000 is not a posting account");
    Keys({"", "60000"});
    Keys({"50100", "0"});
    User.Expect("Cannot save this line without an amount.  Changes not saved.");
    Keys({""});
    Press(Qt::Key_Escape); // undoes the row
    EXPECT_EQ(Text("txtLedgerTotal"), u"$60.00");
    User.Expect("The General Ledger Total ($60.00) does not equal the Net amount ($1,000.00).");
    PressAlt(Qt::Key_S);
    EXPECT_EQ(Focus()->objectName(), u"gridAP");
    Press(Qt::Key_Up);
    Press(Qt::Key_Delete, Qt::ControlModifier);
    EXPECT_EQ(Text("txtLedgerTotal"), u"$0.00");
    User.Expect("Save this entry?", AnswerYes);
    User.Expect("Every invoice must have at least one line item.");
    Click(*Window, "btnExit");
    User.Expect("Save this entry?", AnswerNo);
    Click(*Window, "btnExit");
    EXPECT_EQ(clsLock().RecordCount(), 0);
}
