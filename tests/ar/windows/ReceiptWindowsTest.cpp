#include "Reports.h"
#include "TwoUsers.h"
#include "Windows.h"
#include "ap/clsAPVendor.h"
#include "ap/windows/frmAPCheckDetail.h"
#include "ap/windows/frmAPManualCheck.h"
#include "ar/Receivables.h"
#include "ar/windows/frmARDepositDate.h"
#include "ar/windows/frmARInvoice.h"
#include "ar/windows/frmARProcess.h"
#include "ar/windows/frmARReceipt.h"
#include "ar/windows/frmARVoidReceipts.h"
#include "ar/windows/frmRemoveARPaidItems.h"
#include "jc/clsJCJob.h"

namespace {

class ReceiptWindowsTest : public Receivables<WindowTest> {
protected:
    ReceiptWindowsTest() {
        AddCustomer("14");
        AddInvoice("12", "1001", 655_usd);
        AddInvoice("12", "1002", 1200_usd);
        AddInvoice("12", "1003", Money(-80));
        AddInvoice("14", "1004", 90_usd);
    }
    static void AddInvoice(const char* customer, const char* number, Money amount) {
        clsARInvoice invoice;
        Begin(invoice, number, clsARInvoice::ProcessedCopy);
        invoice.Customer = customer;
        invoice.Amount = amount;
        invoice.Summary = "Kitchen remodel, second payment";
        ASSERT_TRUE(invoice.Save());
    }
    static bool IsCustomerFree() {
        return CompanyDatabase()
            .QueryValue(QStringLiteral(R"(SELECT 1 FROM Locks WHERE "Function" = 'M02S2F02B')"))
            .IsNull();
    }

    ReportTray Tray;
};

} // namespace

TEST_F(ReceiptWindowsTest, AReceiptThatIsRecordedIsNotEnteredAgainWhateverFailsThen) {
    BusyColleague bob;
    const QPointer<Window> window = &OpenWindow<frmARReceipt>(QDate(2010, 3, 20));
    TypeIn(*window, "fldNumber", "4711");
    Press(Qt::Key_Tab);
    Press(Qt::Key_Tab);
    Type("14");
    TypeIn(*window, "fldAmount", "90");
    Press(Qt::Key_Tab);
    Type("90");
    Press(Qt::Key_Return);
    bob.StandsStillAfter(R"(SELECT count(*) FROM "AR Receipts")");
    User.Expect(InUse + QStringLiteral("\n\n") + WorkIsSaved, AnswerCancel);
    Click(*window, "btnProcess");
    EXPECT_FALSE(window);
}

TEST_F(ReceiptWindowsTest, AReceiptIsSpreadOverInvoicesAndVoided) {
    ASSERT_TRUE(ConditionOf(QStringLiteral("mnuARQuickReceipts")));
    auto& deposit = OpenWindow<frmARDepositDate>();
    TypeIn(deposit, "dcDate", "022810");
    User.Expect("General Ledger, 03/01/2010");
    Click(deposit, "btnOK");
    TypeIn(deposit, "dcDate", "032010");
    Picture(deposit, "ardeposit");
    Click(deposit, "btnOK");

    auto& window = OpenWindow<frmARReceipt>(QDate());
    EXPECT_EQ(Shown(window, "txtDepositDate"), u"03/20/2010");
    Picture(window, "arreceipt-empty");
    TypeIn(window, "fldNumber", "4711");
    Press(Qt::Key_Tab);
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldCheckDate"), u"03/20/2010");
    Type("14"); // the code does as well
    Press(Qt::Key_Tab);
    User.Expect("You have not processed the receipt for Customer 14.", AnswerYes);
    TypeIn(window, "dcCustomer", "customer 12");
    Press(Qt::Key_Tab);
    auto& grid = Find<EntryGrid>(window, "gridInvoice");
    ASSERT_EQ(grid.RowCount(), 3);
    Click(window, "gridInvoice"); // the check comes first
    EXPECT_EQ(Focus()->objectName(), u"fldNumber");
    Type("4711");
    Press(Qt::Key_Tab);
    Press(Qt::Key_Tab);
    TypeIn(window, "fldAmount", "700");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Focus()->objectName(), u"gridInvoice");
    Type("9999");
    Press(Qt::Key_Return);
    EXPECT_EQ(GridRow(grid, 0), u"1001|03/10/2010|Kitchen remodel, second payment|$655.00|$655.00|$655.00");
    Press(Qt::Key_Down);
    Type("100"); // a credit memo gives its sign
    Press(Qt::Key_Return);
    EXPECT_EQ(Shown(window, "lblTotal"), u"$575.00");
    User.Expect("Cancel this receipt?", AnswerNo);
    Press(Qt::Key_Escape);
    Picture(window, "arreceipt");
    User.Expect("The amount of the receipt ($700.00) is not equal to the total payments against invoices "
                "($575.00).",
                AnswerYes);
    Click(window, "btnProcess");
    EXPECT_EQ(Shown(window, "dcCustomer"), QString());
    EXPECT_FALSE(Find(window, "btnProcess").isEnabled());
    EXPECT_TRUE(IsCustomerFree());
    EXPECT_EQ(Told, u"1 receipt processed: $575.00");
    User.Expect("Process General Ledger postings?", AnswerYes);
    Click(window, "btnExit");
    ASSERT_EQ(Tray.Printed.size(), 2);
    EXPECT_TRUE(Tray.Printed[1].contains(u"Batch 1") && Tray.Printed[1].contains(u"575.00"));
    EXPECT_EQ(Balance(Cash), 575_usd);
    EXPECT_EQ(OutOfBalance(), Money());

    ASSERT_TRUE(ConditionOf(QStringLiteral("mnuARVoidReceipts")));
    auto& voids = OpenWindow<frmARVoidReceipts>();
    User.Expect("Please highlight receipts you want to void.");
    Click(voids, "btnVoid");
    Find<QTreeWidget>(voids, "gridLine").selectAll();
    Picture(voids, "arvoid");
    User.Expect("575.00", AnswerCancel);
    Click(voids, "btnVoid");
    Find<QTreeWidget>(voids, "gridLine").selectAll();
    User.Expect("You are voiding 12's receipt 4711.");
    Click(voids, "btnVoid");
    EXPECT_EQ(Told, u"1 receipt voided: $575.00");
    User.Expect("Process General Ledger postings?", AnswerYes);
    Click(voids, "btnExit");
    EXPECT_EQ(Balance(Cash), Money());
    EXPECT_EQ(Balance(Receivable), Money());
}

TEST_F(ReceiptWindowsTest, TheCodeOfACustomerWhoOwesNothingIsNotCompletedToAnotherOnesName) {
    AddCustomer("CUST");
    auto& window = OpenWindow<frmARReceipt>(QDate(2010, 3, 15));
    TypeIn(window, "dcCustomer", "cust");
    User.Expect("Customer CUST has no open invoice");
    Press(Qt::Key_Tab);
}

TEST_F(ReceiptWindowsTest, WhoOwesIsToldApartFromSomebodyOfTheSameName) {
    AddCustomer("13");
    CompanyDatabase().Execute(
        QStringLiteral(R"(UPDATE "AR Customers" SET Name = 'Smith' WHERE Name <> 'Customer 12')"));
    auto& window = OpenWindow<frmARReceipt>(QDate(2010, 3, 15));
    TypeIn(window, "dcCustomer", "13");
    User.Expect("Smith (13) has no open invoice");
    Press(Qt::Key_Tab);
    TypeIn(window, "dcCustomer", "smit"); // completed from the list
    User.Expect("You have not processed the receipt for Smith (13).", AnswerYes);
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "dcCustomer"), u"Smith (14)");
    TypeIn(window, "fldAmount", "90");
    Click(window, "btnCancel");
    TypeIn(window, "dcCustomer", "smith"); // in full
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "dcCustomer"), u"Smith (14)");
    EXPECT_EQ(Find<EntryGrid>(window, "gridInvoice").RowCount(), 1);

    AddInvoice("13", "1005", 70_usd); // now both owe
    Click(window, "btnCancel");
    const QString which = QStringLiteral("Which one is it?  Please select from the list, or type the name "
                                         "with its code:\n\nSmith (13)\nSmith (14)");
    TypeIn(window, "dcCustomer", "smith");
    User.Expect(which);
    Press(Qt::Key_Tab);
    TypeIn(window, "dcCustomer", "smi");
    EXPECT_EQ(Shown(window, "dcCustomer"), u"Smith") << "none is chosen";
    User.Expect(which);
    Press(Qt::Key_Tab);
    TypeIn(window, "dcCustomer", "13");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "dcCustomer"), u"Smith (13)");
}

// Customer 14 owes 90.00 and sends 18,000.00.
TEST_F(ReceiptWindowsTest, EnterAloneDoesNotLowerTheAmountThatWasTyped) {
    struct EnterPressed : Consenting {
        int Message(const QString& text, int flags, const QString&) override {
            Texts << text;
            return flags & SecondButtonDefault ? AnswerNo : AnswerYes;
        }
        QStringList Texts;
    } enter;
    auto& window = OpenWindow<frmARReceipt>(QDate(2010, 3, 15));
    Click(window, "optCash");
    TypeIn(window, "dcCustomer", "customer 14");
    TypeIn(window, "fldAmount", "18000");
    Press(Qt::Key_Tab);
    Type("18000");
    SetUserInterface(&enter);
    Click(window, "btnProcess");
    EXPECT_EQ(Shown(window, "fldAmount"), u"$18,000.00");
    EXPECT_TRUE(enter.Texts.value(0).endsWith(u"match the payment total?\n\nWith Yes, $17,910.00 is not "
                                              u"recorded.  Is it a deposit?  Answer No, and "
                                              u"see \"A customer pays more than he owes\" in the help."));
    TypeIn(window, "fldAmount", "79.94");
    Click(window, "btnProcess");
    EXPECT_TRUE(
        enter.Texts.last().endsWith(u"total?\n\nWith Yes, $10.06 is recorded that was not received."));
    TypeIn(window, "fldAmount", "0");
    Click(window, "btnProcess");
    EXPECT_TRUE(enter.Texts.last().endsWith(u"match the payment total?"));
    EXPECT_EQ(Balance(Cash) + Balance(Receivable), Money());
    EXPECT_EQ(Shown(window, "dcCustomer"), QString()) << "processed";
    EXPECT_EQ(enter.Texts.size(), 3);
    SetUserInterface(&User);
    User.Expect("Process General Ledger postings?", AnswerYes);
    Click(window, "btnExit");
    EXPECT_EQ(Balance(Cash), 90_usd);
}

namespace {

// A customer holds back 6,730.00 of 72,300.00.
class MoneyBeyondTheListTest : public Receivables<WindowTest> {
protected:
    enum { Deposits = 20300 };

    MoneyBeyondTheListTest() {
        AddAccount(Deposits, "C", {});
        SaveInvoice("2022", "72300", "6730");
        ProcessInvoices();
    }
    // Enters an invoice, or changes it: what is empty stays as it is.
    void SaveInvoice(const char* number, const char* amount, const char* retainage, int income = 0) {
        auto& window = OpenWindow<frmARInvoice>();
        TypeIn(window, "fldCustomer", "12");
        TypeIn(window, "fldInvoice", QString::fromLatin1(number));
        Press(Qt::Key_Tab);
        TypeIn(window, "fldDueDate", "041010");
        if (income) TypeIn(window, "fldIncome", QString::number(income));
        if (*amount) TypeIn(window, "fldAmount", QString::fromLatin1(amount));
        if (*retainage) TypeIn(window, "fldRetainageAmount", QString::fromLatin1(retainage));
        Click(window, "btnSave");
        Click(window, "btnExit");
    }
    static void ProcessInvoices() {
        ASSERT_TRUE(ConditionOf(QStringLiteral("mnuARProc")));
        Click(OpenWindow<frmARProcess>(), "btnOK");
    }
    void Begin(const char* amount) {
        Click(*Window, "optCash");
        TypeIn(*Window, "dcCustomer", "cust");
        TypeIn(*Window, "fldAmount", QString::fromLatin1(amount));
        Press(Qt::Key_Tab);
    }
    void Pay(std::initializer_list<const char*> payments) {
        for (const char* payment : payments) {
            Type(QString::fromLatin1(payment));
            Press(Qt::Key_Return);
        }
        Click(*Window, "btnProcess");
    }

    ReportTray Tray;
    frmARReceipt* Window = &OpenWindow<frmARReceipt>(QDate(2010, 3, 15));
};

} // namespace

TEST_F(MoneyBeyondTheListTest, WhoFollowsTheAdviceReceivesRetainageAndBooksNoDeposit) {
    Begin("70570");
    User.Expect("With Yes, $5,000.00 is not recorded.  Is it retainage (invoice 2022 holds $6,730.00) or a "
                "deposit?  Answer No, and see",
                AnswerNo);
    Pay({"65570"});
    Click(*Window, "btnCancel");
    SaveInvoice("2022", "", "1730");
    User.Expect("Customer 12 has no open invoice for this receipt.\n\nThis can't be paid yet:\n\nInvoice "
                "2022 is waiting to be processed.\n\nCancel this receipt, process the invoices");
    Begin("70570");
    Click(*Window, "btnCancel");
    ProcessInvoices();
    Begin("70570");
    Pay({"70570"});
    EXPECT_EQ(Shown(*Window, "dcCustomer"), QString()) << "processed";

    // The last check of the job
    ASSERT_TRUE(ConditionOf(QStringLiteral("mnuARQuickReceipts")));
    User.Expect("receipt.\n\nIs it retainage (invoice 2022 holds $1,730.00) or a deposit?  See ");
    Begin("1730");
    Click(*Window, "btnCancel");
    SaveInvoice("2022", "", "0");
    ProcessInvoices();
    Begin("1730");
    Pay({"1730"});
    User.Expect("Process General Ledger postings?", AnswerYes);
    Click(*Window, "btnExit");
    EXPECT_EQ(Balance(Cash), 72300_usd);
    EXPECT_EQ(Balance(Income), 72300_usd);
    for (int account : {int(Receivable), int(Retainage), int(Deposits)}) EXPECT_EQ(Balance(account), Money());
    User.Expect("There are no unpaid invoices.");
    EXPECT_FALSE(ConditionOf(QStringLiteral("mnuARQuickReceipts")));
}

TEST_F(MoneyBeyondTheListTest, RetainageThatAnotherInvoiceHasBilledLeavesTheDeposit) {
    SaveInvoice("2030", "6730", "", Retainage);
    ProcessInvoices();
    Begin("72800");
    User.Expect("With Yes, $500.00 is not recorded.  Is it a deposit?", AnswerNo);
    Pay({"65570", "6730"});
    Click(*Window, "btnCancel");
    SaveInvoice("2031", "500", "", Deposits);
    ProcessInvoices();
    Begin("72800");
    Pay({"65570", "6730", "500"});
    User.Expect("Process General Ledger postings?", AnswerYes);
    Click(*Window, "btnExit");
    EXPECT_EQ(Balance(Cash), 72800_usd);
    EXPECT_EQ(Balance(Deposits), 500_usd);
    for (int account : {int(Receivable), int(Retainage)}) EXPECT_EQ(Balance(account), Money());
}

namespace {

// Customer 12 has paid nothing yet of an invoice for 4,000.00 with 240.00 of sales tax, for job 200.
class TakenBackTest : public MoneyBeyondTheListTest {
protected:
    static constexpr int BadDebts = 50100;

    TakenBackTest() {
        clsJCJob job;
        job.AddNew();
        job.Job = "200";
        job.SalesTaxRate = 6;
        EXPECT_TRUE(job.Save());
        AddAccount(BadDebts, "D", {});
        Click(*Window, "btnExit");
        Enter("3001", "200", "4000", "240", "400");
        ProcessInvoices();
    }
    void Enter(const char* number, const char* job, const char* amount, const char* tax,
               const char* retainage, bool isMemo = false, int income = Income) {
        auto& window = OpenWindow<frmARInvoice>();
        TypeIn(window, "fldCustomer", "12");
        TypeIn(window, "fldInvoice", QString::fromLatin1(number));
        Press(Qt::Key_Tab);
        if (isMemo) {
            User.Expect("You have just converted your invoice into a credit memo.");
            Click(window, "optCreditMemo");
        }
        TypeIn(window, "fldDueDate", "041010");
        TypeIn(window, "fldJob", QString::fromLatin1(job));
        TypeIn(window, "fldIncome", QString::number(income));
        TypeIn(window, "fldAmount", QString::fromLatin1(amount));
        TypeIn(window, "fldSalesTaxAmount", QString::fromLatin1(tax));
        TypeIn(window, "fldRetainageAmount", QString::fromLatin1(retainage));
        Click(window, "btnSave");
        Click(window, "btnExit");
    }
    // One receipt for these invoices; without money it is "Cash".
    void Receive(const char* amount, const std::map<QString, const char*>& payments) {
        auto& window = OpenWindow<frmARReceipt>(QDate(2010, 3, 15));
        Click(window, "optCash");
        TypeIn(window, "dcCustomer", "12");
        TypeIn(window, "fldAmount", QString::fromLatin1(amount));
        Press(Qt::Key_Tab);
        auto& grid = Find<EntryGrid>(window, "gridInvoice");
        for (int row = 0; row < grid.RowCount(); ++row) {
            const auto payment = payments.find(GridRow(grid, row).section(u'|', 0, 0));
            if (payment != payments.end()) Type(QString::fromLatin1(payment->second));
            Press(Qt::Key_Return);
        }
        Click(window, "btnProcess");
        EXPECT_EQ(Shown(window, "dcCustomer"), QString()) << "processed";
        User.Expect("Process General Ledger postings?", AnswerYes);
        Click(window, "btnExit");
    }
    static QString Open() {
        QStringList open;
        for (const AROpenInvoice& invoice : OpenARInvoices(QStringLiteral("12")))
            if (invoice.Invoice.trimmed() != u"2022")
                open << invoice.Invoice.trimmed() + u' ' + invoice.Balance.ToText();
        return open.join(u' ');
    }
};

} // namespace

TEST_F(TakenBackTest, SalesTaxThatWasPaidGoesBackToAnExemptCustomer) {
    Receive("3740", {{"3001", "3740"}}); // but for 100.00
    auto& window = OpenWindow<frmARInvoice>();
    TypeIn(window, "fldCustomer", "12");
    TypeIn(window, "fldInvoice", "3001");
    Press(Qt::Key_Tab);
    TypeIn(window, "fldSalesTaxAmount", "0");
    User.Expect("exceed the net invoice amount ($3,600.00).\n\nIs it for sales tax?  See");
    Click(window, "btnSave");
    User.Expect("", AnswerNo);
    Click(window, "btnExit");
    auto& taxAlone = OpenWindow<frmARInvoice>();
    TypeIn(taxAlone, "fldCustomer", "12");
    TypeIn(taxAlone, "fldInvoice", "3002");
    Press(Qt::Key_Tab);
    User.Expect("You have just converted your invoice into a credit memo.");
    Click(taxAlone, "optCreditMemo");
    TypeIn(taxAlone, "fldDueDate", "041010");
    TypeIn(taxAlone, "fldSalesTaxAmount", "240");
    User.Expect("must be greater than zero.\n\nIs it for sales tax?  See");
    Click(taxAlone, "btnSave");
    User.Expect("", AnswerNo);
    Click(taxAlone, "btnExit");

    Enter("3002", "200", "4000", "240", "400", true);
    Enter("3003", "200", "4000", "0", "400");
    ProcessInvoices();
    Receive("0", {{"3001", "100"}, {"3002", "3700"}, {"3003", "3600"}});
    EXPECT_EQ(Open(), u"3002 -$140.00");
    EXPECT_EQ(Balance(SalesTax), Money());
    EXPECT_EQ(Balance(Cash), 3740_usd);
    EXPECT_EQ(Balance(Income), 76300_usd);
    EXPECT_EQ(Balance(Retainage), 7130_usd);
    EXPECT_EQ(OutOfBalance(), Money());
}

TEST_F(TakenBackTest, ABadDebtLeavesNothingOpen) {
    Receive("1000", {{"3001", "1000"}});
    Enter("3002", "", "3000", "240", "400", true, BadDebts);
    ProcessInvoices();
    Receive("0", {{"3001", "2840"}, {"3002", "2840"}});
    EXPECT_EQ(Open(), QString());
    EXPECT_EQ(Balance(BadDebts), 3000_usd);
    EXPECT_EQ(Balance(SalesTax), Money());
    EXPECT_EQ(Balance(Retainage), 6730_usd) << "of the other invoice";
    EXPECT_EQ(Balance(Cash), 1000_usd);
    EXPECT_EQ(OutOfBalance(), Money());
    EXPECT_EQ(RetainageBeyondBalance({}, {}), 6730_usd);
}

// For work that he has paid, by way of the deposits
TEST_F(MoneyBeyondTheListTest, ACustomerIsRefundedByCheck) {
    for (int account : {20100, 70100}) AddAccount(account, "C", {});
    ControlInfo().Update([](clsControlInfo& company) {
        company.APAccount = 20100;
        company.APCashAccount = Cash;
        company.APDiscountsEarnedAccount = 70100;
        company.CurrentPurchasingYear = 2010;
        company.NextCheckNumber = 1001;
    });
    clsAPVendor vendor;
    vendor.AddNew();
    vendor.Vendor = "CUST";
    vendor.Name = "Customer 12";
    ASSERT_TRUE(vendor.Save());
    Begin("65570");
    Pay({"65570"});

    auto& memo = OpenWindow<frmARInvoice>();
    TypeIn(memo, "fldCustomer", "12");
    TypeIn(memo, "fldInvoice", "2030");
    Press(Qt::Key_Tab);
    User.Expect("You have just converted your invoice into a credit memo.");
    Click(memo, "optCreditMemo");
    TypeIn(memo, "fldDueDate", "041010");
    TypeIn(memo, "fldAmount", "500");
    TypeIn(memo, "fldSalesTaxAmount", "35");
    Click(memo, "btnSave");
    Click(memo, "btnExit");
    SaveInvoice("2031", "535", "", Deposits);
    ProcessInvoices();
    Begin("0");
    Pay({"535", "535"});
    EXPECT_EQ(Shown(*Window, "dcCustomer"), QString()) << "processed";

    auto& check = OpenWindow<frmAPManualCheck>();
    const auto keys = [](std::initializer_list<const char*> texts) {
        for (const char* text : texts) {
            Type(QString::fromLatin1(text));
            Press(Qt::Key_Tab);
        }
    };
    TypeIn(check, "fldPayee", "CUST");
    keys({"", "535", ""});
    keys({"1", "535", ""});
    WhenOpens<frmAPCheckDetail>([&](frmAPCheckDetail& detail) {
        keys({"", "20300", "", ""});
        Click(detail, "btnOK");
    });
    Press(Qt::Key_F2);
    User.Expect("Print this check now?", AnswerNo);
    Click(check, "btnProcess");
    User.Expect("Process General Ledger postings?", AnswerYes);
    Click(check, "btnExit");
    EXPECT_EQ(Balance(Cash), 65035_usd);
    for (int account : {int(Receivable), int(Deposits)}) EXPECT_EQ(Balance(account), Money());
    EXPECT_EQ(OutOfBalance(), Money());
}

TEST_F(MoneyBeyondTheListTest, AnInvoiceThatAColleagueChangesMeanwhileIsNamed) {
    SaveInvoice("2040", "90000", "");
    ProcessInvoices();
    Begin("65570");
    Type("65570");
    Press(Qt::Key_Return);
    SaveInvoice("2022", "72400", "");
    User.Expect("Invoice 2022 was changed or paid since you opened this list.\nNothing was processed.  This "
                "can't be paid yet:\n\nInvoice 2022 is waiting to be processed.");
    Click(*Window, "btnProcess");
    User.Expect("Please apply the receipt amount to invoices.\n\nThis can't be paid yet:\n\nInvoice 2022 is "
                "waiting to be processed.");
    Click(*Window, "btnProcess");
    User.Expect("match the payment total?\n\nWith Yes, $65,000.00 is not recorded.  These invoices can still "
                "take $89,430.00.  This can't be paid yet:\n\nInvoice 2022 is waiting to be processed.",
                AnswerNo);
    Pay({"570"});
}

TEST_F(MoneyBeyondTheListTest, AnInvoiceThatWaitsToBeDeletedCanBeKept) {
    const auto pressDelete = [this](const char* question) {
        auto& window = OpenWindow<frmARInvoice>();
        TypeIn(window, "fldCustomer", "12");
        TypeIn(window, "fldInvoice", "2022");
        Press(Qt::Key_Tab);
        User.Expect(QString::fromLatin1(question), AnswerYes);
        Click(window, "btnDelete");
        Click(window, "btnExit");
    };
    pressDelete("Delete this invoice?");
    User.Expect("Invoice 2022 is waiting to be deleted.  To keep it, press \"UN-Delete\" in its window");
    Begin("65570");
    Click(*Window, "btnCancel");
    pressDelete("Cancel the Delete of this invoice?");
    Begin("65570");
    Pay({"65570"});
    EXPECT_EQ(Shown(*Window, "dcCustomer"), QString()) << "processed";
}

TEST_F(ReceiptWindowsTest, ARefusedProcessKeepsTheEntryAndReadsTheBalancesAnew) {
    auto& window = OpenWindow<frmARReceipt>(QDate(2010, 3, 15));
    Click(window, "optCard");
    EXPECT_TRUE(Find(window, "fldExpires").isVisible());
    Picture(window, "arreceipt-card");
    Click(window, "optCash");
    TypeIn(window, "dcCustomer", "customer 14");
    TypeIn(window, "fldAmount", "90");
    Press(Qt::Key_Tab);
    Type("90");
    ASSERT_TRUE(MultiUser().LockMe(QStringLiteral("M02S1F03"), QStringLiteral("12"), {}, nullptr,
                                   QStringLiteral("BOB")));
    User.Expect("All other users must exit Accounts Receivable", AnswerOK, [] {
        clsARInvoice invoice;
        ASSERT_TRUE(invoice.Read("=", "14", "1004", clsARInvoice::ProcessedCopy));
        Pay(invoice, 30_usd);
    });
    Click(window, "btnProcess");
    EXPECT_TRUE(GridRow(Find<EntryGrid>(window, "gridInvoice"), 0).endsWith(u"|$90.00|$60.00|$0.00"));
    EXPECT_EQ(Shown(window, "fldAmount"), u"$90.00");
    EXPECT_FALSE(IsCustomerFree());

    // A colleague opens the customer while the message stands.
    const auto opens = [](const char* function, const char* key) {
        return [=] {
            EXPECT_TRUE(MultiUser().LockMe(QString::fromLatin1(function), QString::fromLatin1(key), {},
                                           nullptr, QStringLiteral("BOB")));
        };
    };
    TypeIn(window, "fldAmount", "60");
    Press(Qt::Key_Tab);
    Type("60");
    User.Expect("All other users must exit Accounts Receivable", AnswerOK, opens("M02S1F03", "14"));
    User.Expect("Customer 'Customer 14' is not available");
    Click(window, "btnProcess");
    EXPECT_TRUE(GridRow(Find<EntryGrid>(window, "gridInvoice"), 0).endsWith(u"|$60.00|$60.00"));
    MultiUser().ReleaseAll(QStringLiteral("BOB"));
    Click(window, "btnProcess");
    EXPECT_EQ(Shown(window, "dcCustomer"), QString()) << "processed";
    User.Expect("Process General Ledger postings?", AnswerYes, opens("M03S1F02", "10100"));
    User.Expect("GL Postings couldn't be processed.");
    Click(window, "btnExit");
    EXPECT_TRUE(IsCustomerFree());
    ASSERT_EQ(Tray.Printed.size(), 1);
    EXPECT_TRUE(Tray.Printed[0].contains(u"Receipts") && Tray.Printed[0].contains(u"60.00"));
}

TEST_F(ReceiptWindowsTest, ColleaguesWorkWhileSomebodyReadsWhyAReceiptFailed) {
    auto& window = OpenWindow<frmARReceipt>(QDate(2010, 3, 15));
    Click(window, "optCash");
    TypeIn(window, "dcCustomer", "customer 14");
    TypeIn(window, "fldAmount", "90");
    Press(Qt::Key_Tab);
    Type("90");
    clsARInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "14", "1004", clsARInvoice::ProcessedCopy));
    Pay(invoice, 30_usd);
    User.Expect("Invoice 1004 was changed", AnswerOK, [] { ExpectFree("M02S2F01"); });
    Click(window, "btnProcess");
    EXPECT_FALSE(IsCustomerFree());
    User.Expect("You have begun a receipt.", AnswerYes);
    Click(window, "btnExit");
}

TEST_F(ReceiptWindowsTest, OnlyOldItemsAreRemoved) {
    auto& window = OpenWindow<frmRemoveARPaidItems>();
    EXPECT_EQ(Shown(window, "dcDate"), u"09/15/2009");
    Picture(window, "arremove");
    TypeIn(window, "dcDate", "091709"); // 179 days
    User.Expect("You can't remove invoices less than six months old.");
    Click(window, "btnOK");
    ControlInfo().CurrentSalesYear = 2008;
    ControlInfo().Save();
    TypeIn(window, "dcDate", "091609");
    User.Expect("Please enter 12/31/2008 or an earlier date.");
    Click(window, "btnOK");
    ControlInfo().CurrentSalesYear = 2010;
    ControlInfo().Save();
    User.Expect("paid on or before 09/16/2009");
    User.Expect("There are no receipts dated before 09/16/2009");
    Click(window, "btnOK");
}

TEST_F(ReceiptWindowsTest, ReportsShowDepositsCustomersAndNewItems) {
    clsARInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "12", "1001", clsARInvoice::ProcessedCopy));
    Pay(invoice, 655_usd);
    clsARReceipt receipt;
    ASSERT_TRUE(receipt.Read("=", 1));
    receipt.DepositDate = QDate(2010, 3, 12);
    receipt.Cleared = true;
    ASSERT_TRUE(receipt.Save());
    Begin(invoice, "1009");
    ASSERT_TRUE(invoice.Save());
    clsARLine line;
    line.AddNew();
    line.CopyFields(invoice);
    line.Description = "Scissor lift";
    line.Total = 185_usd;
    ASSERT_TRUE(line.Save());
    Pay(invoice, 20_usd);

    const auto open = [](const char* item, const char* picture) -> Window& {
        CommandOf(QString::fromLatin1(item))();
        Window& window = *OpenWindows().last();
        Picture(window, QString::fromLatin1(picture));
        return window;
    };
    Window& deposits = open("mnuARDepositRegister", "ardepreg");
    Click(deposits, "chkAR1");
    Click(deposits, "btnPreview"); // without the cleared one
    Click(deposits, "chkAR3");
    Click(deposits, "btnPreview");
    Click(deposits, "chkAR0");
    Click(deposits, "btnPreview");
    ASSERT_EQ(Tray.Shown.size(), 3);
    EXPECT_FALSE(Tray.Shown[0].contains(u"655.00"));
    EXPECT_TRUE(Tray.Shown[0].contains(u"Cleared receipts are not included"));
    EXPECT_FALSE(Tray.Shown[1].contains(u"not included"));
    EXPECT_TRUE(Tray.Shown[1].contains(u"655.00") && Tray.Shown[1].contains(u"Check, Credit Card"));
    EXPECT_FALSE(Tray.Shown[2].contains(u"655.00"));
    Click(deposits, "chkAR2");
    User.Expect("Please select deposit type.");
    Click(deposits, "btnPreview");

    Click(open("mnuARNewItemsReport", "arnewitems"), "btnPrint");
    ASSERT_EQ(Tray.Printed.size(), 1);
    const QString items = Tray.Printed[0].simplified();
    EXPECT_TRUE(items.contains(u"Scissor lift") && items.contains(u"20.00") && !items.contains(u"1001"));
    EXPECT_TRUE(items.contains(QRegularExpression(QStringLiteral("Total New invoices \\$?1,000.00"))));

    Window& customers = open("mnuARCustomerReport", "arcustomers");
    Click(customers, "btnPreview");
    Click(customers, "chkAR0");
    Click(customers, "btnPreview");
    ASSERT_EQ(Tray.Shown.size(), 5);
    EXPECT_TRUE(Tray.Shown[3].contains(u"Customer Information") && Tray.Shown[3].contains(u"Customer 14"));
    EXPECT_TRUE(Tray.Shown[4].contains(u"Customer List") && Tray.Shown[3].contains(u"Customer 14"));
}
