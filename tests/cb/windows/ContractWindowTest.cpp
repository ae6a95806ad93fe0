/*
 * Drives the contract window, and the windows that copy, print and process contracts, by typed
 * keys and clicks, and compares what they show, store and bill. The tests share customer 12 and
 * mostly contract 7; where a test needs a stored contract it prepares one through ContractEdit,
 * saving the schedule items first and the edit as a whole last. PaymentRequestRun then turns the
 * contract into an invoice, and the billing test carries this on to the ledger. A message or
 * question is announced with User.Expect before the key or click that raises it.
 */
#include "ReportWindows.h"
#include "TwoUsers.h"
#include "ar/ARProcess.h"
#include "ar/Receivables.h"
#include "ar/windows/frmARInvoice.h"
#include "cb/PaymentRequests.h"
#include "cb/windows/frmCBInformation.h"
#include "jc/JobReportTables.h"
#include "jc/clsJCJob.h"
#include "shared/window/ReportWindow.h"
#include "shell/windows/frmTW.h"

class ContractWindowTest : public Receivables<WindowTest> {
protected:
    // Gives a row of the schedule as text with its cells parted by "|", so a test can compare a
    // whole row at once or cut columns out of it with section().
    static QString Line(QWidget& window, int row) {
        return GridRow(Find<QAbstractItemView>(window, "gridCB"), row);
    }
};

TEST_F(ContractWindowTest, FollowsWhatIsTypedInTheSchedule) {
    frmCBInformation& window = OpenWindow<frmCBInformation>();
    TypeIn(window, "fldCustomer", "12");
    Press(Qt::Key_Tab);
    Type("7");
    Press(Qt::Key_Tab);
    // The number is made from the contract code on leaving that field: 7 gives CB00000700.
    EXPECT_EQ(Shown(window, "txtRetainageInvoice"), "CB00000700");
    TypeIn(window, "fldProject", "12");
    // Dates are typed as month, day and two-digit year, so 030110 is March 1, 2010.
    TypeIn(window, "fldFrom", "030110");
    TypeIn(window, "fldTo", "033110");
    TypeIn(window, "fldDue", "043010");
    TypeIn(window, "fldWIPRate", "10");
    TypeIn(window, "fldMaterialsRate", "5");
    Press(Qt::Key_Tab);
    Find(window, "gridCB").setFocus();
    Settle();
    // One entry per cell that Tab reaches, where an empty text leaves the cell as it is. The work
    // of the period is left empty on purpose: the 30 percent typed last has to fill it in.
    for (const char* cell : {"1", "", "", "Foundation", "10000", "2000", "", "500", "30"}) {
        Type(cell);
        Press(Qt::Key_Tab);
    }
    // Leaves the row, after which its figures are compared.
    Press(Qt::Key_Down);
    // 30% of 10,000.00 is 3,000.00. Less 2,000.00 of previous work and 500.00 of materials, 500.00
    // is left as the work of the period. Retainage is 10% of 2,500.00 work plus 5% of 500.00
    // materials, thus 250.00 + 25.00 = 275.00.
    EXPECT_EQ(Line(window, 0), "    1||N|Foundation|$10,000.00|$2,000.00|$500.00|$500.00|30.00%|$3,000.00|"
                               "$7,000.00|$275.00");
    // What is unfinished plus what is retained: 7,000.00 + 275.00.
    EXPECT_EQ(Shown(window, "txtBalance"), "$7,275.00");
    Picture(window, "contract");
    // The row has previous work, but nothing says yet that it was billed. No stops the save and
    // leads to the field where the 2,000.00 is then typed, so the second click on Save expects no
    // question.
    User.Expect("Previous work of $2,000.00 will be billed again", AnswerNo);
    Click(window, "btnSave");
    Type("2000"); // where No leads
    Press(Qt::Key_Tab);
    Click(window, "btnSave");
    clsCBInformation contract;
    ASSERT_TRUE(contract.Read("=", "12", "7"));
    // The payment is a total over the items, so it is worked out before it is read: 3,000.00 done
    // less 275.00 retained less 2,000.00 billed before gives 725.00.
    contract.InitTotals();
    EXPECT_EQ(contract.ActualPayment, 725_usd);
    // Typed as 12, kept with leading zeros to four digits.
    EXPECT_EQ(contract.ProjectNo(), "0012");

    // The window loads the contract before the row goes, so it still shows a contract that is no
    // longer stored when Delete is clicked.
    ASSERT_TRUE(window.OpenKey({"12", "7"}) && contract.Delete()); // by a colleague
    for (const char* question : {"Delete this contract?", "This contract has been processed."})
        User.Expect(question, AnswerYes);
    Click(window, "btnDelete");
    EXPECT_FALSE(Find(window, "btnDelete").isEnabled()) << "nothing is left to do";
}

// Contracts under one code are printed together, unless a customer is chosen.
TEST_F(ContractWindowTest, ContractsOfSeveralCustomersUnderOneCodeAreOneChoice) {
    AddCustomer("13");
    // The first element is spelled out as a pair because the type of the list is deduced from it;
    // the second can then be plain braces.
    for (const auto& [customer, name] : {std::pair("12", "Hall"), {"13", "Garage"}}) {
        clsCBInformation contract;
        contract.AddNew();
        contract.Customer = customer;
        contract.Contract = "7";
        contract.Description = name;
        ASSERT_TRUE(contract.Save());
    }
    const CodeList all = ListOf(Codes::Contracts);
    ASSERT_EQ(all.size(), 1);
    // With no customer chosen, the names are joined into one entry and each is led by its
    // customer. Once a customer is given, as below, the bare name is enough.
    EXPECT_EQ(all[0].Name, u"12: Hall; 13: Garage");
    EXPECT_EQ(ListOf(Codes::Contracts, {.Customer = QStringLiteral("13")})[0].Name, u"Garage");
}

TEST_F(ContractWindowTest, ACopyTakesTheJobOfACorrectedCustomer) {
    AddCustomer("13");
    for (const auto& [code, job] : {std::pair("12", "200"), {"13", "300"}}) {
        clsARCustomer customer;
        ASSERT_TRUE(customer.Read("=", code));
        customer.Job = job;
        ASSERT_TRUE(customer.Save());
        clsJCJob row;
        row.AddNew();
        row.Job = job;
        ASSERT_TRUE(row.Save());
    }
    CommandOf(QStringLiteral("mnuCBCopyContract"))();
    Window& window = *OpenWindows().last();
    // Types into the same window on both calls, so the second call shows that a job filled in for
    // the first customer gives way to that of the next. The result is trimmed so that padding of
    // the code doesn't matter.
    const auto jobOf = [&](const char* customer) {
        TypeIn(window, "fldCustomer", customer);
        Press(Qt::Key_Tab);
        return Shown(window, "fldJob").trimmed();
    };
    EXPECT_EQ(jobOf("12"), u"200");
    EXPECT_EQ(jobOf("13"), u"300");
}

// Items of 1,000.00 whose work is half done: the rates hold until retainage is typed, and from then on what was
// typed does.
TEST_F(ContractWindowTest, LetsTheRetainageBeTyped) {
    ContractEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("12"), QStringLiteral("7")));
    edit.Contract.WIPRetainage = 10;
    edit.Contract.ProjectNo = "0012";
    for (Field<QDate>* date : {&edit.Contract.PeriodFrom, &edit.Contract.PeriodTo, &edit.Contract.DueDate})
        *date = QDate(2010, 3, 31);
    for (const char* item : {"1", "2"}) {
        // The same Line object serves for both items; AddNew starts a fresh row, so the keys have
        // to be set again each time.
        edit.Line.AddNew();
        edit.Line.Customer = "12";
        edit.Line.Contract = "7";
        edit.Line.ItemNo = item;
        edit.Line.ScheduledValue = 1000_usd;
        edit.Line.WIPThisPeriod = 500_usd;
        // 10% of the 500.00 of work, which agrees with the rate of the contract. The test can
        // therefore tell a kept amount from a recalculated one.
        edit.Line.Retainage = 50_usd;
        ASSERT_TRUE(edit.Line.Save());
    }
    ASSERT_TRUE(edit.Save());
    frmCBInformation* window = nullptr;
    // Points window at the newly opened one, so that the helpers below, which capture it by
    // reference, follow. A failed ASSERT in a lambda leaves the lambda and not the test, and it
    // needs one that returns nothing.
    const auto open = [&] {
        window = &OpenWindow<frmCBInformation>();
        ASSERT_TRUE(window->OpenKey({QStringLiteral("12"), QStringLiteral("7")}));
    };
    // Goes to a cell by the heading of its column and leaves it with Tab, which makes the entry
    // count and raises its question, if there is one.
    const auto type = [&](const char* column, int row, const char* text) {
        auto& grid = Find<EntryGrid>(*window, "gridCB");
        grid.setFocus();
        grid.GoTo(*grid.FindColumn(QString::fromLatin1(column)), row);
        Settle();
        Type(text);
        Press(Qt::Key_Tab);
    };
    // The retainage is the last column, hence section -1. Both rows are read together to show that
    // a change in one leaves the other alone.
    const auto retained = [&] {
        return Line(*window, 0).section(u'|', -1) + u' ' + Line(*window, 1).section(u'|', -1);
    };
    open();
    // Asked at the first typed retainage. Yes sets the rate to zero, but the other item keeps its
    // 50.00; the second typed amount raises no further question.
    User.Expect("Do you wish to proceed with this new Method?", AnswerYes);
    type("Retainage", 0, "7");
    EXPECT_EQ(Shown(*window, "fldWIPRate"), "0.00%");
    EXPECT_EQ(retained(), "$7.00 $50.00");
    type("Retainage", 1, "8");
    // 1,500.00 is more than the 1,000.00 scheduled. No puts the 500.00 back, which leaves room for
    // the 400.00 of materials typed next.
    User.Expect("Item 1 is Over Budget. Do you wish to keep input?", AnswerNo);
    type("WIP this Period", 0, "1500");
    type("Stored Materials", 0, "400");
    // 700.00 alone would fit, but with the 400.00 of materials it makes 1,100.00, so the question
    // names them.
    User.Expect("Do you wish to keep input?\n\nIts stored materials of $400.00 count too.", AnswerNo);
    type("WIP this Period", 0, "700");
    type("Stored Materials", 0, "0");
    // Both refused entries are gone and the 500.00 of work is back, while the typed 7.00 has
    // survived the changes to work and materials.
    EXPECT_EQ(Line(*window, 0), "    1||N||$1,000.00|$0.00|$500.00|$0.00|50.00%|$500.00|$500.00|$7.00");
    Click(*window, "btnSave");
    open();
    // At 10% this would give 60.00, but the typed 7.00 is expected to hold after saving and
    // opening again too.
    type("WIP this Period", 0, "600");
    type("Retainage", 1, "9");
    Click(*window, "fldWIPRate");
    Press(Qt::Key_Tab); // passes it
    EXPECT_EQ(retained(), "$7.00 $9.00");
    // Typing a rate counts even if it is zero, unlike merely passing the field above: the typed
    // amounts are replaced.
    TypeIn(*window, "fldWIPRate", "0");
    Press(Qt::Key_Tab);
    EXPECT_EQ(retained(), "$0.00 $0.00");
    // A rate that is typed over an unfinished row applies once that is stored.
    Find<EntryGrid>(*window, "gridCB").GoToNewRow();
    // Leaves a third row without an item number, which can't be stored. Going on to the rate
    // therefore raises the message.
    type("Scheduled Value", 2, "100");
    User.Expect("Please enter an item number.");
    TypeIn(*window, "fldWIPRate", "10");
    Press(Qt::Key_Tab);
    type("Item No.", 2, "3");
    Press(Qt::Key_Up);
    // The Up key stored the third row, and the waiting 10% was applied: 60.00 on 600.00 of work
    // and 50.00 on 500.00.
    EXPECT_EQ(retained(), "$60.00 $50.00");
}

TEST_F(ContractWindowTest, PrintsTheOwnersAddressWholeAndThePeriodWithItsApplication) {
    clsARCustomer owner;
    ASSERT_TRUE(owner.Read("=", "12"));
    owner.Address1 = "1 Elm Street";
    owner.Address2 = "Suite 5";
    owner.City = "Springfield";
    ASSERT_TRUE(owner.Save());
    clsJCJob job;
    job.AddNew();
    job.Job = "200";
    job.Name = "Renovation of the old town hall and its library";
    ASSERT_TRUE(job.Save());
    ContractEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("12"), QStringLiteral("7")));
    edit.Contract.Job = "200";
    edit.Contract.Description = "General construction, with the stairs to the north";
    edit.Contract.PeriodFrom = QDate(2010, 3, 1);
    edit.Contract.PeriodTo = QDate(2010, 3, 31);
    edit.Line.AddNew();
    edit.Line.Customer = "12";
    edit.Line.Contract = "7";
    edit.Line.ItemNo = "1";
    edit.Line.ScheduledValue = edit.Line.WIPThisPeriod = 1000_usd;
    ASSERT_TRUE(edit.Line.Save());
    ASSERT_TRUE(edit.Save());
    ReportTray tray;
    // Opens a report window by its menu command, previews it and returns the text that was shown
    // last. The form is chosen where the window offers a choice; the window is deleted so that the
    // next call finds its own as the last one.
    const auto print = [&](const char* report) {
        CommandOf(QString::fromLatin1(report))();
        Window& window = *OpenWindows().last();
        if (auto* form = window.findChild<QComboBox*>("cboPreview"))
            form->setCurrentText(QStringLiteral("G702"));
        Click(window, "btnPreview");
        delete &window;
        return tray.Shown.last();
    };
    const QString certificate = print("mnuCBCertificate");
    // A dot doesn't match a line break here, so each address line has to stand on one line with
    // the figure or date to its right, and a part that was cut off or moved would fail.
    EXPECT_TRUE(
        certificate.contains(QRegularExpression("Customer 12 .*Application +1\n *1 Elm Street .*03/31/2010\n "
                                                "*Suite 5 .*\n *Springfield .*03/15/2010\n")))
        << qPrintable(certificate);
    EXPECT_HAS(print("mnuCBContractReport"), "Application 1, 03/01/2010 to 03/31/2010");
    PaymentRequestRun run;
    run.Contracts = {{QStringLiteral("12"), QStringLiteral("7")}};
    ASSERT_TRUE(run.Process());
    // The next one has no period yet.
    EXPECT_HAS(print("mnuCBContractReport"), "Application 1, 03/01/2010 to 03/31/2010");
}

// Each month only the work of the period is typed, item after item.
TEST_F(ContractWindowTest, AnApplicationBeginsWithTheWorkOfThePeriod) {
    ContractEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("12"), QStringLiteral("7")));
    edit.Contract.PeriodTo = QDate(2010, 3, 31);
    for (const char* item : {"1", "2"}) {
        edit.Line.AddNew();
        edit.Line.Customer = "12";
        edit.Line.Contract = "7";
        edit.Line.ItemNo = item;
        edit.Line.Status = "A";
        edit.Line.ScheduledValue = 1000_usd;
        ASSERT_TRUE(edit.Line.Save());
    }
    // Line still holds item 2, the last one saved, so that item alone counts as processed.
    edit.Line.Processed = 1;
    ASSERT_TRUE(edit.Line.Save());
    ASSERT_TRUE(edit.Save());
    frmCBInformation& window = OpenWindow<frmCBInformation>();
    ASSERT_TRUE(window.OpenKey({QStringLiteral("12"), QStringLiteral("7")}));
    // The check box comes before the schedule in tab order, so one Tab enters the grid the way a
    // user does.
    Find(window, "chkCB").setFocus();
    Settle();
    Press(Qt::Key_Tab);
    // The cursor starts in the work of the period of item 1. Three empty cells lead to the same
    // column of item 2, and three more to a new row, which begins with its item number instead,
    // since it has none yet.
    for (const char* cell :
         {"300", "", "", "", "400", "", "", "", "3", "1", "A", "Old change order", "500"}) {
        Type(cell);
        Press(Qt::Key_Tab);
    }
    Press(Qt::Key_Up);
    EXPECT_EQ(Line(window, 0).section(u'|', 0, 6), "    1||A||$1,000.00|$0.00|$300.00"); // never processed
    // Item 2 was saved with status A as well, but it was processed, so it now shows N.
    EXPECT_EQ(Line(window, 1).section(u'|', 0, 6), "    2||N||$1,000.00|$0.00|$400.00");
    EXPECT_EQ(Line(window, 2).section(u'|', 0, 6), "    3| 1|A|Old change order|$500.00|$0.00|$0.00");
    Picture(window, "application");
}

// Only who may enter customers gets their window, which begins with the code.
TEST_F(ContractWindowTest, AddsAnUnknownCustomerForThoseWhoMay) {
    frmTW main;
    main.Refresh();
    main.show();
    Session().Access = QStringLiteral("CBM");
    frmCBInformation& window = OpenWindow<frmCBInformation>();
    // The question is announced here but comes when the caller presses Tab and leaves the field,
    // so access can be set beforehand.
    const auto type = [&] {
        TypeIn(window, "fldCustomer", "99");
        User.Expect("99 is not on customer file. Do you want to add it now?", AnswerYes);
    };
    type();
    User.Expect("access to Accounts Receivable add/edit functions.");
    Press(Qt::Key_Tab);
    // The main window isn't counted, and the refused request has opened nothing beside the
    // contract window.
    EXPECT_EQ(OpenWindows().size(), 1);
    Session().Access = QStringLiteral("CBM,ARM");
    type();
    Press(Qt::Key_Tab);
    ASSERT_EQ(OpenWindows().size(), 2);
    EXPECT_EQ(Shown(*OpenWindows().last(), "fldCustomer"), "    99");
    // Deletes the windows while main still exists, which goes at the end of the test.
    for (Window* open : OpenWindows()) delete open;
}

// Half of 10,000.00 is billed, of which the architect approves 4,000.00.
TEST_F(ContractWindowTest, WhatWasCutOffARequestIsBilledAgainAsTheMessageSays) {
    clsJCJob job;
    job.AddNew();
    job.Job = "200";
    job.ContractAmount = 10000_usd;
    ASSERT_TRUE(job.Save());
    // Brings item 1 to a percentage of the whole contract, not of the period, and processes the
    // request: 50, 80 and 100 are totals to date. The first call adds the item, later ones find it
    // and change it.
    const auto request = [](double percentage, double retainage) {
        ContractEdit edit;
        ASSERT_TRUE(edit.Open(QStringLiteral("12"), QStringLiteral("7")));
        edit.Contract.Job = "200";
        edit.Contract.ProjectNo = "0012";
        edit.Contract.PeriodFrom = QDate(2010, 3, 1);
        edit.Contract.PeriodTo = edit.Contract.DueDate = QDate(2010, 3, 31);
        edit.Contract.WIPRetainage = retainage;
        if (!edit.Line.Read("=", "12", "7", "1")) {
            edit.Line.AddNew();
            edit.Line.Customer = "12";
            edit.Line.Contract = "7";
            edit.Line.ItemNo = "1";
            edit.Line.ScheduledValue = 10000_usd;
        }
        // The figures are a local value, so the work worked out for the percentage has to be
        // copied back into the row before it is saved.
        ScheduleFigures figures = edit.Line.Figures();
        figures.Complete(percentage);
        edit.Line.WIPThisPeriod = figures.WIPThisPeriod;
        ASSERT_TRUE(edit.Line.Save());
        edit.ApplyRates();
        ASSERT_TRUE(edit.Save());
        PaymentRequestRun run;
        run.Contracts = {{QStringLiteral("12"), QStringLiteral("7")}};
        ASSERT_TRUE(run.Process());
    };
    const auto post = [] {
        ARInvoiceBatch batch;
        ASSERT_TRUE(ProcessPendingInvoices({2010, 3, 31}, batch));
    };
    // Bills 5,000.00 less 10% retainage, thus 4,500.00.
    request(50, 10);
    post();

    auto& memo = OpenWindow<frmARInvoice>();
    const auto open = [&memo] {
        TypeIn(memo, "fldCustomer", "12");
        TypeIn(memo, "fldInvoice", "1");
        Press(Qt::Key_Tab);
    };
    open();
    TypeIn(memo, "fldJob", "200");
    User.Expect("You have just converted your invoice into a credit memo.");
    Click(memo, "optCreditMemo");
    TypeIn(memo, "fldDueDate", "033110");
    // The architect cut 1,000.00 of work, of which 100.00 was retained, so the customer is
    // credited 900.00 and not 1,000.00.
    TypeIn(memo, "fldAmount", "900");
    User.Expect(
        "The next payment request doesn't bill this again.\n\nIf it is to, open contract 7 in Contract "
        "Billing, and lower \"Completed & Stored\" in its column \"Prior\" by $900.00.");
    Click(memo, "btnSave");
    open();
    TypeIn(memo, "fldSummary", "Cut by the architect");
    Click(memo, "btnSave"); // told once
    post();

    auto& window = OpenWindow<frmCBInformation>();
    ASSERT_TRUE(window.OpenKey({QStringLiteral("12"), QStringLiteral("7")}));
    EXPECT_EQ(Shown(window, "fldPrior3"), u"$5,000.00");
    // 5,000.00 less the 900.00 that the message named. The 900.00 then turns up as due in the
    // current request.
    TypeIn(window, "fldPrior3", "4100");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "txtCurrent7"), u"$900.00");
    Picture(window, "contract-cut");
    Click(window, "btnSave");

    request(80, 10);
    request(100, 0);
    post();
    const auto sum = [](const char* sql) {
        return CompanyDatabase().QueryValue(QString::fromLatin1(sql)).ToMoney();
    };
    // 4,500.00 less the credit of 900.00 leaves 3,600.00, so the last two requests together must
    // bill 6,400.00, with the retainage released by the rate of 0 in the last. Without the
    // correction of the prior amount the sum would fall short by the credit.
    EXPECT_EQ(sum(R"(SELECT sum(Amount) FROM "AR Invoices")"), 10000_usd);
    EXPECT_EQ(sum(R"(SELECT sum(Amount) FROM "GL Postings" WHERE Account = 30100)"), 10000_usd);
    EXPECT_EQ(sum(R"(SELECT sum(Amount) FROM "GL Postings" WHERE Account = 12000)"), 10000_usd);
    ReportTray tray;
    clsReport report;
    InitReport(report, QStringLiteral("jcinvpl.rpt"));
    FillProfitLoss(report.WorkTable<clsJCProfitLoss>(), {});
    ASSERT_TRUE(report.Action(false));
    // simplified() folds runs of blanks, so the check doesn't depend on the column widths of the
    // report.
    EXPECT_HAS(tray.Shown.last().simplified(),
               "Job 200 10,000.00 0.00 10,000.00 0.00 0.00 0.00% 0.00 10,000.00 ");
}

// Half of an item of 1,000.00 is done.
static void AddHalfDoneItem(ContractEdit& edit) {
    edit.Line.AddNew();
    edit.Line.Customer = "12";
    edit.Line.Contract = "7";
    edit.Line.ItemNo = "1";
    edit.Line.ScheduledValue = 1000_usd;
    edit.Line.WIPThisPeriod = 500_usd;
    ASSERT_TRUE(edit.Line.Save());
}

TEST_F(ContractWindowTest, AnItemThatWasBilledIsNotDeletedUnawares) {
    ContractEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("12"), QStringLiteral("7")));
    edit.Contract.WIPRetainage = 10;
    edit.Contract.PeriodTo = QDate(2010, 3, 31);
    AddHalfDoneItem(edit);
    // The item was added without retainage; this derives 50.00 from the 10% rate, which is why
    // 450.00 is billed below.
    edit.ApplyRates();
    ASSERT_TRUE(edit.Save());
    const auto remove = [] {
        frmCBInformation& window = OpenWindow<frmCBInformation>();
        ASSERT_TRUE(window.OpenKey({QStringLiteral("12"), QStringLiteral("7")}));
        Find(window, "gridCB").setFocus();
        Settle();
        Press(Qt::Key_Delete, Qt::ControlModifier);
    };
    // No keeps the item, so that there is something to process before the second attempt.
    User.Expect("Delete this item?", AnswerNo);
    remove();
    PaymentRequestRun run;
    run.Contracts = {{QStringLiteral("12"), QStringLiteral("7")}};
    ASSERT_TRUE(run.Process());
    User.Expect("$450.00 was billed for this.", AnswerNo);
    remove();
}

// What was chosen stays, so that the same button can be pressed again.
TEST_F(ContractWindowTest, ARunThatFoundTheBooksInUseCanBeTriedAgain) {
    ContractEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("12"), QStringLiteral("7")));
    AddHalfDoneItem(edit);
    ASSERT_TRUE(edit.Save());
    const ReportTray tray;
    // The colleague takes the books while the first question is being answered, and lets go of
    // them during the message that they are in use. Cancel ends that run, and the next press finds
    // them free.
    BusyColleague bob;
    CommandOf("mnuCBProcess")();
    // A QPointer turns null when its window is destroyed, so it can tell a window that stayed open
    // from one that closed itself after success.
    const QPointer<Window> window = OpenWindows().last();
    const char* question = "Make sure that you have printed the G702 and G703 reports";
    User.Expect(question, AnswerYes, [&] { bob.Reports(); });
    User.Expect(InUse, AnswerCancel, [&] { bob.Ends(); });
    Click(*window, "btnProcess");
    ASSERT_TRUE(window && Find(*window, "btnProcess").isEnabled());
    User.Expect(question, AnswerYes);
    User.Expect("New invoices have been created for the payment requests.");
    Click(*window, "btnProcess");
    EXPECT_FALSE(window);
}

TEST_F(ContractWindowTest, ARunThatLeftAllContractsIsNoSuccess) {
    ContractEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("12"), QStringLiteral("7")));
    AddHalfDoneItem(edit);
    // Makes the run leave this contract out. As it is the only one, the closing message must say
    // that nothing was processed rather than announce new invoices.
    edit.Contract.ApplicationNo = 100;
    ASSERT_TRUE(edit.Save());
    CommandOf("mnuCBProcess")();
    User.Expect("Make sure that you have printed the G702 and G703 reports", AnswerYes);
    User.Expect("Contract 7 of customer 12 was not processed");
    User.Expect("No payment request was processed.");
    Click(*OpenWindows().last(), "btnProcess");
}

TEST_F(ContractWindowTest, AProcessedContractThatOnlyGotAnotherTextBillsNothing) {
    const auto save = [](Money work, double rate, const char* text) {
        ContractEdit edit;
        ASSERT_TRUE(edit.Open(QStringLiteral("12"), QStringLiteral("7")));
        edit.Contract.Description = text;
        edit.Contract.WIPRetainage = rate;
        if (!edit.Line.Read("=", "12", "7", "1")) {
            edit.Line.AddNew();
            edit.Line.Customer = "12";
            edit.Line.Contract = "7";
            edit.Line.ItemNo = "1";
            edit.Line.ScheduledValue = 1000_usd;
        }
        edit.Line.WIPThisPeriod = work;
        ASSERT_TRUE(edit.Line.Save());
        edit.ApplyRates();
        ASSERT_TRUE(edit.Save());
    };
    // Opens the process window and tells whether the contract is ticked for billing. The button
    // must agree with the tick, and Cancel leaves the contract unprocessed for the next step.
    const auto isTicked = [] {
        CommandOf("mnuCBProcess")();
        Window& window = *OpenWindows().last();
        const bool ticked =
            Find<QTreeWidget>(window, "lstContracts").topLevelItem(0)->checkState(0) == Qt::Checked;
        EXPECT_EQ(Find(window, "btnProcess").isEnabled(), ticked);
        Picture(window, "cbprocess");
        Click(window, "btnCancel");
        return ticked;
    };
    save(500_usd, 10, "Hall");
    EXPECT_TRUE(isTicked());
    {
        ReportTray tray; // the office's list names the part that it shows, the customer's form doesn't
        for (const char* report : {"mnuCBContractReport", "mnuCBCertificate"}) {
            CommandOf(QString::fromLatin1(report))();
            Window& window = *OpenWindows().last();
            if (window.findChild<QWidget*>("chkListOnly")) Click(window, "chkListOnly");
            // Both windows get the same choice, so the difference in the printed text comes from
            // the report and not from the selection.
            Find<RangeButton>(window, "btnContracts").SetList(QStringLiteral("7"));
            Click(window, "btnPreview");
            delete &window;
        }
        ASSERT_EQ(tray.Shown.size(), 2);
        EXPECT_TRUE(tray.Shown[0].contains(u"Contracts 7")) << qPrintable(tray.Shown[0]);
        EXPECT_FALSE(tray.Shown[1].contains(u"Contracts 7")) << qPrintable(tray.Shown[1]);
    }
    PaymentRequestRun run;
    run.Contracts = {{QStringLiteral("12"), QStringLiteral("7")}};
    ASSERT_TRUE(run.Process());

    CommandOf("mnuCBCertificate")();
    // After the run there is no new work, so the certificate gives a message instead of a preview.
    User.Expect("No payment request is waiting to be processed.");
    Click(*OpenWindows().last(), "btnPreview");
    delete OpenWindows().last();

    // No work and an unchanged rate: the 450.00 is billed and the 50.00 stays retained, so the new
    // text alone leaves nothing due.
    save({}, 10, "Hall, north");
    EXPECT_FALSE(isTicked());
    // With the rate at zero the 50.00 held back becomes due, which ticks the contract although no
    // work was added.
    save({}, 0, "Hall, north"); // its retainage is released
    EXPECT_TRUE(isTicked());
}
