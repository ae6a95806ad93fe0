#include "Windows.h"
#include "ar/Receivables.h"
#include "ar/windows/frmARInvoice.h"
#include "ar/windows/frmARNote.h"
#include "ar/windows/frmARPayment.h"
#include "jc/clsJCJob.h"
#include "po/clsPOCatalog.h"
#include "po/windows/frmPOPickItems.h"
#include "shared/clsLock.h"
#include "shared/window/PickList.h"

namespace {

class ARInvoiceTest : public Receivables<WindowTest> {
protected:
    ARInvoiceTest() {
        ControlInfo().ARAutonumber = 2;
        ControlInfo().Save();
        clsARCustomer customer;
        EXPECT_TRUE(customer.Read("=", "12"));
        customer.LastInvoiceNumber = "1000";
        customer.DueOn = 31;
        customer.Note[0] = "Name the purchase order";
        EXPECT_TRUE(customer.Save());
        clsJCJob job;
        job.AddNew();
        job.Job = "200";
        job.Name = "Harper Kitchen";
        job.SalesTaxRate = 5;
        EXPECT_TRUE(job.Save());
        clsPOCatalogDivisions division;
        division.AddNew();
        division.Division = BillingDivision;
        EXPECT_TRUE(division.Save());
        clsPOMasterCatalog item;
        item.AddNew();
        item.Division = BillingDivision;
        item.ItemCode = "LABOR";
        item.Name = "Carpenter";
        item.PricingUnit = "hour";
        item.UnitPrice = 45_usd;
        EXPECT_TRUE(item.Save());
        Window = &OpenWindow<frmARInvoice>();
        Settle();
    }
    static void Keys(std::initializer_list<const char*> texts) {
        for (const char* text : texts) {
            Type(QString::fromLatin1(text));
            Press(Qt::Key_Tab);
        }
    }
    QString Text(const char* name) { return Shown(*Window, name); }
    QString Row(int row) { return GridRow(Find<EntryGrid>(*Window, "gridAR"), row); }
    frmARInvoice* Window;
};

} // namespace

TEST_F(ARInvoiceTest, AnInvoiceIsEnteredByKeyboardWithItsPayment) {
    Keys({"12"});
    EXPECT_EQ(Text("fldInvoice"), u"      1001"); // the next number
    Press(Qt::Key_Up);                            // but for another customer
    EXPECT_EQ(Text("fldInvoice"), QString());
    Press(Qt::Key_Tab);
    Click(*Window, "fldCustomer");
    EXPECT_EQ(Text("fldInvoice"), QString());
    Keys({"12", "", "200"});
    EXPECT_EQ(Text("fldInvoice"), u"      1001");
    EXPECT_EQ(Text("fldSalesTaxRate"), u"5.0000%");
    Keys({"040110"});
    EXPECT_EQ(Text("fldDueDate"), u"04/30/2010");
    Keys({"", "", "", "", "", "", "1000", "-100", "", "", "10", "", "Kitchen cabinets"});
    EXPECT_EQ(Text("fldSalesTaxAmount") + Text("fldRetainageAmount"), u"$45.00$90.00");
    EXPECT_EQ(Text("txtNet"), u"$855.00");
    WhenOpens<frmPOSearch>([](frmPOSearch&) { Press(Qt::Key_Return); });
    WhenOpens<PickList>([](PickList&) { Press(Qt::Key_Return); });
    Press(Qt::Key_F2);
    Keys({"20", ""});
    EXPECT_EQ(Row(0), u"LABOR - Carpenter|20.000|hour|$45.00|$900.00");
    Click(*Window, "btnNotes");
    QPointer<QWidget> notes = QApplication::activeWindow();
    EXPECT_EQ(Shown(*notes, "fldAR0"), u"Name the purchase order");
    Picture(*notes, "notes");
    Picture(*Window, "invoice");

    WhenOpens<frmARPayment>([](frmARPayment& payment) {
        TypeIn(payment, "fldAmount", "855.01");
        Keys({"", "", "77", "031510"});
        Picture(payment, "payment");
        Click(payment, "btnCancel");
        Click(payment, "btnCancel");
    });
    Click(*Window, "btnPayment");
    WhenOpens<frmARPayment>([](frmARPayment& payment) {
        TypeIn(payment, "fldAmount", "200");
        Keys({"", "", "77", "031510"});
        Click(payment, "btnSave");
    });
    Click(*Window, "btnPayment");
    EXPECT_EQ(Focus()->objectName(), u"fldCustomer");
    clsARInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "12", "1001", clsARInvoice::PendingCopy));
    EXPECT_EQ(invoice.Balance(), 655_usd);
    EXPECT_EQ(invoice.Lines().size(), 1);
    EXPECT_EQ(clsLock().RecordCount(), 0);
    EXPECT_FALSE(notes);
}

TEST_F(ARInvoiceTest, TheListOfItemsBeginsAtThatOfTheLineAndFillsItAnew) {
    clsPOMasterCatalog item;
    item.AddNew();
    item.Division = BillingDivision;
    item.ItemCode = "CRANE";
    EXPECT_TRUE(item.Save());
    Keys({"12", ""});
    Click(*Window, "gridAR");
    Keys({"LABOR - Carpenter", "20", "day", "50"});
    Find<EntryGrid>(*Window, "gridAR").GoTo(*Find<EntryGrid>(*Window, "gridAR").FindColumn("Description"), 0);
    WhenOpens<frmPOSearch>([](frmPOSearch&) { Press(Qt::Key_Return); });
    WhenOpens<PickList>([](PickList&) { Press(Qt::Key_Return); });
    Press(Qt::Key_F2);
    EXPECT_EQ(Row(0), u"LABOR - Carpenter|20.000|hour|$45.00|$900.00");
}

TEST_F(ARInvoiceTest, TheTotalOfTheLinesFollowsEachCellThatIsLeft) {
    Keys({"12", ""});
    auto& lines = Find<EntryGrid>(*Window, "gridAR");
    lines.FocusHere();
    Keys({"Doors", "1", "", "720", "Windows", "1", "", "530"});
    EXPECT_EQ(Text("txtLinesTotal"), u"$1,250.00");
    lines.GoTo(*lines.FindColumn(QStringLiteral("$Per")), 1);
    Type("590");
    Click(*Window, "fldAmount");
    EXPECT_EQ(Text("txtLinesTotal"), u"$1,310.00");
    lines.FocusHere();
    Press(Qt::Key_Escape);
    EXPECT_EQ(Text("txtLinesTotal"), u"$1,250.00");

    const auto ruleColor = [this] { return Find(*Window, "txtLinesRule").palette().windowText(); };
    EXPECT_NE(ruleColor(), Window->palette().windowText()); // they should add up to the amount
    TypeIn(*Window, "fldSalesTaxRate", "5");
    User.Expect("'Amount' is now the total of the lines, $1,250.00, and 'Net Amount' is $1,312.50.");
    Click(*Window, "btnSave");
    lines.GoTo(*lines.FindColumn(QStringLiteral("$Per")), 0);
    Type("750");
    User.Expect("'Amount' is now the total of the lines, $1,280.00,");
    Click(*Window, "btnSave");
    lines.GoTo(*lines.FindColumn(QStringLiteral("$Per")), 0);
    Type("720");
    TypeIn(*Window, "fldAmount", "1200");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Text("txtLinesRule"),
              u"The lines are $50.00 more than 'Amount' and $10.00 less than 'Net Amount'.");
    Picture(*Window, "arinvoice-lines");
    TypeIn(*Window, "fldAmount", "1250");
    Press(Qt::Key_Tab);
    EXPECT_EQ(ruleColor(), Window->palette().windowText());
}

TEST_F(ARInvoiceTest, AClickOnAGreyFieldTakesTheProposedNumber) {
    Type("12");
    QTest::mouseClick(Find<EntryGrid>(*Window, "gridAR").viewport(), Qt::LeftButton);
    Settle();
    EXPECT_EQ(Text("fldInvoice"), u"");
    QTest::mouseClick(&Find(*Window, "fldAmount"), Qt::LeftButton);
    Settle();
    Type("100");
    EXPECT_EQ(Text("fldAmount"), u"100");
    EXPECT_FALSE(Text("fldInvoice").isEmpty());
}

TEST_F(ARInvoiceTest, OneKeyPassesTheEmptyLastLine) {
    Keys({"12", "7"});
    TypeIn(*Window, "fldAmount", "100");
    auto& lines = Find<EntryGrid>(*Window, "gridAR");
    for (const Qt::Key key : {Qt::Key_Tab, Qt::Key_Return}) {
        lines.FocusHere();
        Press(key);
        EXPECT_EQ(Focus()->objectName(), u"btnSave");
    }
    lines.FocusHere();
    Press(Qt::Key_Right);
    Keys({"2", "", "50"}); // a line without a description
    EXPECT_EQ(Row(0), u"|2.000||$50.00|$100.00");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Focus()->objectName(), u"btnSave");
}

TEST_F(ARInvoiceTest, ANumberThatAnotherUserTakesIsProposedNoLonger) {
    Keys({"12"});
    clsARInvoice taken;
    Begin(taken);
    taken.SaveWhole();
    Press(Qt::Key_Tab);
    EXPECT_EQ(Text("fldInvoice"), u"      1002");
    EXPECT_EQ(Text("fldAmount"), u"$0.00");
    Press(Qt::Key_Escape);
    Keys({"12", "1001"});
    EXPECT_EQ(Text("fldAmount"), u"$1,000.00");
}

TEST_F(ARInvoiceTest, ACreditMemoIsTypedAndShownWithoutSigns) {
    Keys({"12", "7", ""});
    User.Expect("You have just converted your invoice into a credit memo.");
    Click(*Window, "optCreditMemo");
    User.Expect("A negative sign is not required for a credit.");
    TypeIn(*Window, "fldAmount", "-100");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Text("fldAmount"), u"$100.00");
    User.Expect("999 is not a valid GL Posting account.");
    TypeIn(*Window, "fldIncome", "999");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Focus()->objectName(), u"fldIncome");
    Keys({"30100"});
    TypeIn(*Window, "fldDueDate", "");
    Press(Qt::Key_Delete);
    User.Expect("You must enter a valid due date before saving the invoice.");
    Click(*Window, "btnSave");
    EXPECT_EQ(Focus()->objectName(), u"fldDueDate");
    Type("033110");
    Picture(*Window, "creditmemo");
    Click(*Window, "btnSave");
    clsARInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "12", "7", clsARInvoice::PendingCopy));
    EXPECT_EQ(invoice.Amount(), -100_usd);

    WhenOpens<PickList>([](PickList& list) {
        Picture(list, "pickinvoice");
        Press(Qt::Key_Return);
    });
    Keys({"12"});
    Press(Qt::Key_F2);
    EXPECT_EQ(Text("fldAmount") + Text("txtNet"), u"$100.00$100.00");
    EXPECT_EQ(Text("optCreditMemo"), u"Yes");
    User.Expect("Delete this transaction?", AnswerYes);
    Click(*Window, "btnDelete");
    EXPECT_EQ(invoice.RecordCount(), 0);
}

TEST_F(ARInvoiceTest, ATaxFreeInvoiceStaysSo) {
    clsARCustomer customer;
    ASSERT_TRUE(customer.Read("=", "12"));
    customer.Job = "200";
    ASSERT_TRUE(customer.Save());
    Keys({"12", "7", ""});
    EXPECT_EQ(Text("fldSalesTaxRate"), u"5.0000%") << "of the customer's job";
    TypeIn(*Window, "fldAmount", "1000");
    TypeIn(*Window, "fldSalesTaxRate", "0");
    Click(*Window, "fldJob");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Text("txtNet"), u"$1,000.00");
    Click(*Window, "btnSave");
    Keys({"12", "7", "", ""});
    EXPECT_EQ(Text("txtNet"), u"$1,000.00");
    clsJCJob job;
    job.AddNew();
    job.Job = "201";
    job.SalesTaxRate = 6;
    EXPECT_TRUE(job.Save());
    TypeIn(*Window, "fldJob", "201");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Text("txtNet"), u"$1,060.00") << "another job";
}

TEST_F(ARInvoiceTest, TypedTaxAndDueDateStayWhenJobAndDateAreCorrected) {
    clsJCJob job;
    job.AddNew();
    job.Job = "201";
    job.SalesTaxRate = 6;
    EXPECT_TRUE(job.Save());
    Keys({"12", "7", "200"});
    const auto correct = [this](const char* field, const char* text) {
        TypeIn(*Window, field, text);
        Press(Qt::Key_Tab);
        return Text("fldSalesTaxRate") + u' ' + Text("fldDueDate");
    };
    EXPECT_EQ(correct("fldJob", "201"), u"6.0000% 03/31/2010");
    EXPECT_EQ(correct("fldInvoiceDate", "040110"), u"6.0000% 04/30/2010");
    correct("fldSalesTaxRate", "7");
    correct("fldDueDate", "051510");
    EXPECT_EQ(correct("fldJob", "200"), u"7.0000% 05/15/2010");
    EXPECT_EQ(correct("fldInvoiceDate", "040210"), u"7.0000% 05/15/2010");
}

TEST_F(ARInvoiceTest, SalesTaxGoesToTheAccountThatTheJobHadLast) {
    AddAccount(21100, "C", {});
    AddAccount(21200, "C", {});
    clsJCJob job;
    job.AddNew();
    job.Job = "201";
    EXPECT_TRUE(job.Save());
    clsARInvoice taxed;
    for (const auto& [number, account, tax] :
         {std::tuple{"901", 21000, 5}, {"902", 21100, 5}, {"903", 21000, 0}}) {
        Begin(taxed, number);
        taxed.InvoiceDate = QDate(2010, 3, number[2] - '0');
        taxed.Job = "200";
        taxed.SalesTaxAccount = account;
        taxed.SalesTaxRate = tax;
        ASSERT_TRUE(taxed.Save());
    }
    const auto account = [this](const char* ofJob) {
        TypeIn(*Window, "fldJob", ofJob);
        Press(Qt::Key_Tab);
        return Text("fldTaxAccount");
    };
    Keys({"12", "7"});
    EXPECT_EQ(Text("fldTaxAccount"), u"21000");
    EXPECT_EQ(account("200"), u"21100");
    EXPECT_EQ(account("201"), u"21000");
    TypeIn(*Window, "fldTaxAccount", "21200");
    EXPECT_EQ(account("200"), u"21200") << "typed";
    TypeIn(*Window, "fldAmount", "100");
    Click(*Window, "btnSave");
    Keys({"12", "7"});
    EXPECT_EQ(account("201"), u"21200") << "typed before it was saved";

    clsGLAccount closed;
    ASSERT_TRUE(closed.Read("=", 21200, 0));
    closed.AccountType = "H";
    ASSERT_TRUE(closed.Save());
    EXPECT_EQ(SalesTaxAccountOf(QStringLiteral("12"), QStringLiteral("200")), 21000) << "takes no postings";
    EXPECT_EQ(SalesTaxAccountOf(QStringLiteral("13"), QStringLiteral("200")), 21000) << "another customer";
}

TEST_F(ARInvoiceTest, AnUnknownCustomerCanBeAddedOnTheWay) {
    User.Expect("NEW is not in this company's list of customers.  Do you want to add it now?", AnswerNo);
    Keys({"new"});
    EXPECT_EQ(Text("fldCustomer"), QString());
    EXPECT_EQ(Focus()->objectName(), u"fldCustomer");
}

TEST_F(ARInvoiceTest, AChangeKeepsThePaymentsThatAreInTheLedger) {
    clsARInvoice invoice;
    Begin(invoice, "5", clsARInvoice::ProcessedCopy);
    invoice.DueDate = QDate(2010, 4, 10);
    ASSERT_TRUE(invoice.Save());
    clsARReceipt receipt;
    ASSERT_TRUE(receipt.Read("=", Pay(invoice, 100_usd)));
    receipt.Applied = receipt.FirstRecord = true;
    ASSERT_TRUE(receipt.Save());

    Keys({"12", "5"});
    EXPECT_FALSE(Find(*Window, "optCreditMemo").isEnabled());
    EXPECT_FALSE(Find(*Window, "btnPayment").isEnabled());
    TypeIn(*Window, "fldAmount", "1200");
    Pay(invoice, 50_usd); // in another window
    User.Expect("Nothing was saved: another user has changed, paid or processed this invoice");
    Click(*Window, "btnSave");
    EXPECT_EQ(Text("fldAmount") + Text("txtPayments"), u"$1,000.00$150.00");
    TypeIn(*Window, "fldAmount", "1200");
    Click(*Window, "btnSave");

    Keys({"12", "5"});
    EXPECT_EQ(Text("txtWarning"), u"This invoice is waiting to be Processed.");
    EXPECT_FALSE(Find(*Window, "optCreditMemo").isEnabled());
    WhenOpens<frmARPayment>([](frmARPayment& payment) {
        EXPECT_EQ(Shown(payment, "fldAmount"), u"$100.00");
        EXPECT_FALSE(Find(payment, "fldAmount").isEnabled());
        Picture(payment, "payment-processed");
        Click(payment, "btnExit");
    });
    Click(*Window, "btnPayment");
    EXPECT_EQ(Text("txtUnpaid"), u"$1,050.00");
}

TEST_F(ARInvoiceTest, WhatDeleteTakesAwayIsNamed) {
    clsARInvoice invoice;
    Begin(invoice, "5", clsARInvoice::ProcessedCopy);
    invoice.DueDate = QDate(2010, 4, 10);
    ASSERT_TRUE(invoice.Save());
    Keys({"12", "5"});
    TypeIn(*Window, "fldAmount", "1200");
    Click(*Window, "btnSave");
    for (const auto& [button, question] :
         {std::pair("&Delete", "Delete only the change?\nThe invoice stays as it was processed."),
          std::pair("&Delete", "Delete this invoice?"),
          std::pair("UN-&Delete", "Cancel the Delete of this invoice?")}) {
        Keys({"12", "5"});
        EXPECT_EQ(Text("btnDelete"), QLatin1String(button));
        User.Expect(question, AnswerYes);
        Click(*Window, "btnDelete");
        EXPECT_TRUE(invoice.Read("=", "12", "5", clsARInvoice::ProcessedCopy));
    }
    EXPECT_EQ(invoice.RecordCount(), 1);
}
