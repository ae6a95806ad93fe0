#include "Reports.h"
#include "Windows.h"
#include "ar/Receivables.h"
#include "ar/RecurringInvoices.h"
#include "ar/windows/frmARCustomer.h"
#include "ar/windows/frmARGroup.h"
#include "ar/windows/frmARProcessRecurring.h"
#include "ar/windows/frmARRecurringInvoice.h"
#include "jc/clsJCJob.h"
#include "shell/windows/frmOverride.h"
#include "shell/windows/frmTW.h"

namespace {

class RecurringTest : public Receivables<WindowTest> {
protected:
    RecurringTest() {
        AddGroup("MONTHLY");
        AddCustomer("14");
    }
    static void AddGroup(const char* name) {
        clsARGroup group;
        group.AddNew();
        group.Group = name;
        ASSERT_TRUE(group.Save());
    }
    static void AddTemplate(const char* customer, const char* number, int taxAccount = SalesTax) {
        clsARRecurringInvoice invoice;
        invoice.AddNew();
        invoice.Customer = customer;
        invoice.Invoice = number;
        invoice.Group = "MONTHLY";
        invoice.IncomeAccount = Income;
        invoice.ReceivablesAccount = Receivable;
        invoice.CashAccount = Cash;
        invoice.SalesTaxAccount = taxAccount;
        invoice.RetainageAccount = Retainage;
        invoice.Amount = 1000_usd;
        invoice.RetainageRate = 10;
        ASSERT_TRUE(invoice.Save());
        clsARRecurringLine line;
        line.AddNew();
        line.Customer = customer;
        line.Invoice = number;
        line.Description = "Snow removal";
        ASSERT_TRUE(line.Save());
    }
};

} // namespace

TEST_F(RecurringTest, InvoicesOfAGroupTakeTheNextFreeNumbers) {
    clsARInvoice invoice;
    Begin(invoice, "1001");
    ASSERT_TRUE(invoice.Save());
    Begin(invoice, "1002", clsARInvoice::ProcessedCopy);
    ASSERT_TRUE(invoice.Save());
    AddTemplate("12", "A");
    AddTemplate("12", "B", 0);
    AddTemplate("13", "A");
    AddTemplate("14", "A");
    AddGroup("EMPTY");

    auto& window = OpenWindow<frmARProcessRecurring>();
    User.Expect("No group is selected to process.");
    Click(window, "btnOK");
    Find<QTreeWidget>(window, "lstAll").selectAll();
    Click(window, "btnAdd");
    User.Expect("Please enter invoice date.");
    Click(window, "btnOK");
    TypeIn(window, "fldDate", "031510");
    TypeIn(window, "fldNumber", "1001");
    Picture(window, "arprocessrecurring");
    User.Expect("This group has no recurring invoices: EMPTY", AnswerYes);
    User.Expect("Customer 12, Recurring invoice B does not have all account numbers entered.");
    User.Expect("Customer 13, Recurring invoice A belongs to a customer who is not on file.");
    User.Expect("New invoices have been created from the recurring invoice groups.");
    Click(window, "btnOK");
    ASSERT_TRUE(invoice.Read("=", "12", "1003", clsARInvoice::PendingCopy));
    EXPECT_EQ(invoice.RetainageAmount(), 100_usd);
    EXPECT_EQ(invoice.NetAmount(), 900_usd);
    invoice.Amount = 2000_usd;
    invoice.FollowRates();
    EXPECT_EQ(invoice.RetainageAmount(), 200_usd);
    EXPECT_EQ(invoice.Lines().size(), 1);
    EXPECT_TRUE(invoice.Read("=", "14", "1004", clsARInvoice::PendingCopy));
    EXPECT_EQ(invoice.RecordCount(), 4);

    clsARGroup group;
    ASSERT_TRUE(group.Read("=", "MONTHLY"));
    group.Group = "Snow, \"north\"";
    ASSERT_TRUE(group.Save());
    ReportTray tray;
    auto& report = OpenWindow<frmARRecurringReport>();
    Find<QTreeWidget>(report, "lstAll").selectAll();
    Click(report, "btnAdd");
    Click(report, "btnPrint");
    EXPECT_EQ(tray.Printed.value(0).count(u"Snow removal"), 4);
}

TEST_F(RecurringTest, ARunGoesOnWithTheCompanysNumbers) {
    ControlInfo().ARAutonumber = 1;
    ControlInfo().ARLastInvoiceNumber = "1041";
    ControlInfo().Save();
    AddTemplate("12", "A");
    AddTemplate("14", "A");
    clsARInvoice invoice;
    Begin(invoice, "1043");
    ASSERT_TRUE(invoice.Save());

    auto& window = OpenWindow<frmARProcessRecurring>();
    const auto run = [&](const char* date) {
        Find<QTreeWidget>(window, "lstAll").selectAll();
        Click(window, "btnAdd");
        TypeIn(window, "fldDate", QString::fromLatin1(date));
        User.Expect("New invoices have been created");
        Click(window, "btnOK");
    };
    EXPECT_EQ(Shown(window, "fldNumber"), u"1042");
    run("031510");
    EXPECT_TRUE(invoice.Read("=", "12", "1042", clsARInvoice::PendingCopy));
    EXPECT_TRUE(invoice.Delete()); // its number is not used again
    EXPECT_TRUE(invoice.Read("=", "14", "1044", clsARInvoice::PendingCopy));
    EXPECT_EQ(Shown(window, "fldNumber"), u"1045");
    TypeIn(window, "fldNumber", "9000"); // numbers of their own, this once
    run("041510");
    EXPECT_TRUE(invoice.Read("=", "14", "9001", clsARInvoice::PendingCopy));
    EXPECT_EQ(Shown(window, "fldNumber"), u"1045");
}

TEST_F(RecurringTest, ATemplateIsSavedAsAWholeOrNotAtAll) {
    auto& window = OpenWindow<frmARRecurringInvoice>();
    const auto begin = [&] {
        TypeIn(window, "fldCustomer", "12");
        TypeIn(window, "fldInvoice", "RENT");
        Press(Qt::Key_Tab);
    };
    begin();
    TypeIn(window, "fldAmount", "1000");
    TypeIn(window, "fldSalesTaxRate", "8.25");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldSalesTaxAmount"), u"$82.50");
    TypeIn(window, "fldAmount", "2000");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldSalesTaxAmount"), u"$165.00");
    EXPECT_EQ(Shown(window, "txtNet"), u"$2,165.00");
    Click(window, "gridLine");
    Type("Rent");
    User.Expect("Cancel this entry?", AnswerYes);
    Click(window, "btnCancel");
    EXPECT_EQ(clsARRecurringInvoice().RecordCount() + clsARRecurringLine().RecordCount(), 0);

    begin();
    TypeIn(window, "fldAmount", "1000");
    Click(window, "gridLine");
    Type("Rent");
    Press(Qt::Key_Tab);
    Type("2");
    Press(Qt::Key_Tab);
    Press(Qt::Key_Tab);
    Type("500");
    Press(Qt::Key_Tab);
    Picture(window, "arrecurring");
    Press(Qt::Key_Return); // on the empty last line
    EXPECT_EQ(Focus()->objectName(), u"btnSave");
    User.Expect("Couldn't save. Please enter group name.");
    Click(window, "btnSave");
    TypeIn(window, "fldGroup", "monthly");
    TypeIn(window, "fldCash", "12000");
    Press(Qt::Key_Tab);
    ASSERT_TRUE(clsARCustomer().Delete("12"));
    User.Expect("12 is not in the customer file.  Do you want to add it now?", AnswerNo);
    Click(window, "btnSave");
    ControlInfo().Read();
    EXPECT_EQ(ControlInfo().ARCashAccount(), Cash);
    AddCustomer("12");
    Click(window, "btnSave");
    EXPECT_EQ(ControlInfo().ARCashAccount(), Receivable);
    EXPECT_EQ(Focus()->objectName(), u"fldCustomer");
    clsARRecurringInvoice stored;
    ASSERT_TRUE(stored.Read("=", "12", "RENT"));
    EXPECT_EQ(stored.Group(), u"MONTHLY");
    EXPECT_EQ(stored.Amount(), 1000_usd);
    clsARRecurringLine line;
    ASSERT_TRUE(line.MoveFirst());
    EXPECT_EQ(line.Total(), 1000_usd);

    begin();
    EXPECT_EQ(Shown(window, "txtLinesTotal"), u"$1,000.00");
    User.Expect("Delete this recurring invoice?", AnswerYes);
    Click(window, "btnDelete");
    EXPECT_EQ(stored.RecordCount() + line.RecordCount(), 0);
}

TEST_F(RecurringTest, AnIncomeAccountThatIsNotProposedStaysAsItIs) {
    AddAccount(30200, "C", {});
    ControlInfo().Update([](clsControlInfo& company) { company.DefaultARIncomeAccount = false; });
    auto& window = OpenWindow<frmARRecurringInvoice>();
    TypeIn(window, "fldCustomer", "12");
    TypeIn(window, "fldInvoice", "RENT");
    Press(Qt::Key_Tab);
    TypeIn(window, "fldGroup", "monthly");
    TypeIn(window, "fldIncome", "30200");
    Press(Qt::Key_Tab);
    Click(window, "btnSave");
    EXPECT_EQ(clsARRecurringInvoice().RecordCount(), 1);
    ControlInfo().Read();
    EXPECT_EQ(ControlInfo().ARIncomeAccount(), Income);
}

TEST_F(RecurringTest, TheNoteBelowTheLinesIsRedWhileTheyAddUpToNeitherAmount) {
    AddTemplate("12", "A");
    clsARRecurringLine line;
    ASSERT_TRUE(line.MoveFirst());
    line.Quantity = 1;
    line.Per = line.Total = 1000_usd;
    ASSERT_TRUE(line.Save());
    auto& window = OpenWindow<frmARRecurringInvoice>();
    const auto isRed = [&] {
        return Find(window, "txtLinesRule").palette().windowText() != window.palette().windowText();
    };
    const auto open = [&] {
        TypeIn(window, "fldCustomer", "12");
        TypeIn(window, "fldInvoice", "A");
        Press(Qt::Key_Tab);
    };
    open();
    EXPECT_FALSE(isRed());
    auto& lines = Find<EntryGrid>(window, "gridLine");
    lines.FocusHere();
    lines.GoTo(*lines.FindColumn(QStringLiteral("$Per")), 0);
    Type("1100"); // the price rises, and nothing would be billed of it
    Press(Qt::Key_Tab);
    EXPECT_TRUE(isRed());
    Picture(window, "arrecurring-price");
    Click(window, "btnSave");
    EXPECT_FALSE(isRed());
    open();
    EXPECT_TRUE(isRed());
    TypeIn(window, "fldAmount", "1100");
    Press(Qt::Key_Tab);
    EXPECT_FALSE(isRed());
    TypeIn(window, "fldAmount", "1000");
    TypeIn(window, "fldSalesTaxRate", "20"); // less 10 % retainage: net 1,100
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "txtNet"), u"$1,100.00");
    EXPECT_FALSE(isRed());
}

TEST_F(RecurringTest, AnEnteredSalesTaxStaysWhenItsFieldsAreOnlyPassed) {
    AddTemplate("12", "A");
    clsARRecurringInvoice stored;
    ASSERT_TRUE(stored.Read("=", "12", "A"));
    stored.Amount = 100000_usd;
    stored.SaleTaxRate = 6.25;
    stored.SalesTaxAmount = 6254.37_usd;
    ASSERT_TRUE(stored.Save());
    clsJCJob job;
    job.AddNew();
    job.Job = "200";
    job.SalesTaxRate = 5;
    ASSERT_TRUE(job.Save());
    AddTemplate("12", "B"); // without tax
    ASSERT_TRUE(stored.Read("=", "12", "B"));
    stored.Job = job.Job;
    ASSERT_TRUE(stored.Save());
    auto& window = OpenWindow<frmARRecurringInvoice>();
    for (const auto& [number, tax] : {std::pair("A", u"$6,254.37"), std::pair("B", u"$0.00")}) {
        TypeIn(window, "fldCustomer", "12");
        TypeIn(window, "fldInvoice", QString::fromLatin1(number));
        Press(Qt::Key_Tab);
        for (const char* field : {"fldJob", "fldAmount", "fldSalesTaxRate", "fldSalesTaxAmount"}) {
            Click(window, field);
            Press(Qt::Key_Tab);
            EXPECT_EQ(Shown(window, "fldSalesTaxAmount"), tax) << field;
        }
        Click(window, "btnCancel");
    }
}

TEST_F(RecurringTest, TheSalesTaxOfTheCustomersJobComesOnce) {
    clsJCJob job;
    job.AddNew();
    job.Job = "200";
    job.SalesTaxRate = 5;
    ASSERT_TRUE(job.Save());
    clsARCustomer customer;
    ASSERT_TRUE(customer.Read("=", "12"));
    customer.Job = job.Job;
    ASSERT_TRUE(customer.Save());
    auto& window = OpenWindow<frmARRecurringInvoice>();
    TypeIn(window, "fldCustomer", "12");
    TypeIn(window, "fldInvoice", "A");
    Press(Qt::Key_Tab);
    TypeIn(window, "fldAmount", "1000"); // past the job
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldSalesTaxAmount"), u"$50.00");
    TypeIn(window, "fldSalesTaxRate", "0");
    Click(window, "fldJob");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldSalesTaxAmount"), u"$0.00");
}

TEST_F(RecurringTest, SalesTaxGoesToTheAccountThatTheJobHadLast) {
    AddAccount(21100, "C", {});
    clsJCJob job;
    job.AddNew();
    job.Job = "200";
    ASSERT_TRUE(job.Save());
    clsARInvoice taxed;
    Begin(taxed);
    taxed.Job = job.Job;
    taxed.SalesTaxAccount = 21100;
    taxed.SalesTaxRate = 5;
    ASSERT_TRUE(taxed.Save());
    auto& window = OpenWindow<frmARRecurringInvoice>();
    TypeIn(window, "fldCustomer", "12");
    TypeIn(window, "fldInvoice", "A");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldTaxAccount"), u"21000");
    TypeIn(window, "fldJob", "200");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldTaxAccount"), u"21100");
}

TEST_F(RecurringTest, ACustomerWhoIsNotOnFileIsAddedUnderTheTypedCode) {
    frmTW main;
    main.show();
    Session().Access = "ARM";
    auto& window = OpenWindow<frmARRecurringInvoice>();
    TypeIn(window, "fldCustomer", "99");
    User.Expect("99 is not in the customer file.  Do you want to add it now?", AnswerYes);
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(OpenWindow<frmARCustomer>(), "fldCustomer").trimmed(), u"99");
    EXPECT_EQ(Shown(window, "fldCustomer"), u"");
}

TEST_F(RecurringTest, TemplatesFollowTheNameOfTheirGroupAndAreDeletedWithIt) {
    AddTemplate("12", "A");
    frmARGroup window;
    window.show();
    window.activateWindow();
    Click(window, "gridLine");
    Type("weekly");
    Press(Qt::Key_Tab);
    EXPECT_TRUE(clsARRecurringInvoice().ReadBy("ByGroup", "=", "WEEKLY"));
    EXPECT_EQ(clsARGroup().List(), QStringList("WEEKLY"));
    Press(Qt::Key_Up);
    User.Expect("If you delete group WEEKLY", AnswerCancel);
    Click(window, "btnDelete");
    EXPECT_EQ(clsARRecurringInvoice().RecordCount(), 1);
    User.Expect("If you delete group WEEKLY", AnswerOK);
    Click(window, "btnDelete");
    EXPECT_EQ(clsARRecurringInvoice().RecordCount() + clsARGroup().RecordCount(), 0);
    Click(window, "gridLine");
    Press(Qt::Key_Tab);
    EXPECT_TRUE(Find(window, "btnOK").hasFocus());
}

TEST_F(RecurringTest, ADeletedCustomerTakesHisTemplatesAlongAlsoThoseOfAnEarlierTime) {
    AddTemplate("13", "A"); // he was deleted without them
    AddTemplate("13", "RENT");
    for (const char* left : {"A", "RENT"})
        User.Expect(
            QStringLiteral("Customer 13, Recurring invoice %1 belongs to a customer who is not on file.\n\n"
                           "This invoice will not be processed.\n\nTo remove it, add customer 13 again, "
                           "then delete that customer.")
                .arg(QLatin1String(left)));
    EXPECT_FALSE(
        GenerateRecurringInvoices({QStringLiteral("MONTHLY")}, QDate(2010, 3, 15), QStringLiteral("1")));

    AddTemplate("14", "A");
    auto& window = OpenWindow<frmARCustomer>();
    TypeIn(window, "fldCustomer", "13");
    Press(Qt::Key_Tab);
    TypeIn(window, "fldName", "Gone");
    Find<QTabWidget>(window, "").setCurrentIndex(1);
    TypeIn(window, "fldPaymentDays", "30");
    Click(window, "btnSave");
    TypeIn(window, "fldCustomer", "13");
    Press(Qt::Key_Tab);
    User.Expect("Delete this Customer?\n\nThese recurring invoices are deleted too: A, RENT", AnswerYes);
    WhenOpens<frmOverride>([](frmOverride& override) { override.Done(); });
    Click(window, "btnDelete");
    EXPECT_EQ(clsARRecurringInvoice().RecordCount() + clsARRecurringLine().RecordCount(), 2); // those of 14
}

TEST_F(RecurringTest, NobodyIsBilledTwiceForADateUnlessWanted) {
    const auto make = [](int invoices, const QDate& date = {2010, 3, 15}) {
        const bool made = GenerateRecurringInvoices({QStringLiteral("MONTHLY")}, date, QStringLiteral("1"));
        EXPECT_EQ(clsARInvoice().RecordCount(), invoices) << qPrintable(DateText(date));
        return made;
    };
    AddTemplate("12", "A");
    AddTemplate("12", "B"); // the same again is right
    EXPECT_TRUE(make(2));
    AddTemplate("14", "A");
    User.Expect("invoices dated 03/15/2010:\n\nCustomer 12", AnswerNo);
    EXPECT_TRUE(make(3));
    User.Expect("Customer 12\nCustomer 14", AnswerNo);
    User.Expect("There are no other invoices.");
    EXPECT_FALSE(make(3));
    User.Expect("Customer 12\nCustomer 14", AnswerYes);
    EXPECT_TRUE(make(6));
}

TEST_F(RecurringTest, ARunAFewDaysLaterAsksTooAndNamesTheDateOfTheFormerInvoices) {
    const auto make = [](int day, int invoices) {
        GenerateRecurringInvoices({QStringLiteral("MONTHLY")}, QDate(2010, 10, 30).addDays(day),
                                  QStringLiteral("1"));
        EXPECT_EQ(clsARInvoice().RecordCount(), invoices) << day;
    };
    AddTemplate("12", "A");
    make(0, 1);
    AddTemplate("14", "A");
    User.Expect("again for 11/01/2010?  No leaves them out.\n\nThey already have their recurring invoices "
                "dated 10/30/2010:\n\nCustomer 12",
                AnswerYes);
    make(2, 3);
    make(9, 5); // a week later
    User.Expect("invoices dated 11/01/2010:\n\nCustomer 12\nCustomer 14", AnswerNo);
    User.Expect("There are no other invoices.");
    make(3, 5);

    clsARInvoice wrong; // processed, and about to be deleted
    ASSERT_TRUE(wrong.Read("=", "14", "3", clsARInvoice::PendingCopy));
    ASSERT_EQ(wrong.InvoiceDate(), QDate(2010, 11, 1));
    wrong.Processed = clsARInvoice::ProcessedCopy;
    ASSERT_TRUE(wrong.SaveMoved());
    wrong.MakePending(clsARInvoice::Remove);
    wrong.SaveWhole();
    User.Expect("invoices dated 11/01/2010:\n\nCustomer 12", AnswerNo);
    make(3, 7);
    User.Expect("invoices dated 11/01/2010:\n\nCustomer 12", AnswerYes); // each date by itself
    User.Expect("invoices dated 11/02/2010:\n\nCustomer 14", AnswerNo);
    make(3, 8);
}
