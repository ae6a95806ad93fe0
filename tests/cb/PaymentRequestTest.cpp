#include "ar/ARProcess.h"
#include "ar/ARReceipts.h"
#include "ar/CashAccountChange.h"
#include "ar/InvoiceEntry.h"
#include "ar/Receivables.h"
#include "ar/clsARRecurringInvoice.h"
#include "cb/ContractEdit.h"
#include "cb/PaymentRequests.h"
#include "gl/GLPeriodClose.h"
#include "tm/TMInvoiceEdit.h"

// Contract 12 of customer 12: 10,000.00 at 10 % retainage on work and 5 % on materials.
class PaymentRequestTest : public ReceivablesTest {
protected:
    const ContractKey Key{QStringLiteral("12"), QStringLiteral("12")};
    const QString Payment1 = QStringLiteral("CB00001201"), Payment2 = QStringLiteral("CB00001202"),
                  Retained = QStringLiteral("CB00001200");

    void Request(Money work, Money stored = {}, int month = 3) {
        ContractEdit edit;
        ASSERT_TRUE(edit.Open(Key.Customer, Key.Contract));
        clsCBInformation& contract = edit.Contract;
        contract.WIPRetainage = 10;
        contract.SMatRetainage = 5;
        contract.PeriodFrom = QDate(2010, month, 1);
        contract.PeriodTo = QDate(2010, month, QDate(2010, month, 1).daysInMonth());
        clsCBDetail& line = edit.Line;
        if (!line.Read("=", Key.Customer, Key.Contract, "1")) {
            line.AddNew();
            line.Customer = Key.Customer;
            line.Contract = Key.Contract;
            line.ItemNo = "1";
            line.Status = "N";
            line.ScheduledValue = 10000_usd;
        }
        line.WIPThisPeriod = work;
        line.MaterialsStored = stored;
        ASSERT_TRUE(line.Save());
        edit.ApplyRates();
        ASSERT_TRUE(edit.Save());
    }
    void Process() {
        PaymentRequestRun run;
        run.Contracts = {Key};
        EXPECT_TRUE(run.Process());
        EXPECT_EQ(run.Processed.size(), 1);
        EXPECT_TRUE(run.WroteInvoices);
    }
    // Begun elsewhere: 2,000.00 were billed, of which the customer has held back 200.00.
    void TakeOver(Money retained) {
        Request(1000_usd);
        clsCBInformation contract;
        ASSERT_TRUE(contract.Read("=", "12", "12"));
        contract.ApplicationNo = 7;
        contract.PriorCompleted = 2000_usd;
        contract.PriorWIPRetainage = retained;
        ASSERT_TRUE(contract.Save());
        clsCBDetail line;
        ASSERT_TRUE(line.Read("=", "12", "12", "1"));
        line.PreviousWIP = 2000_usd;
        line.Retainage = 300_usd;
        ASSERT_TRUE(line.Save());
    }
    void EnterRetained(Money amount) { // as the message says
        InvoiceEntry entry;
        ASSERT_TRUE(entry.Open(Key.Customer, Retained));
        entry.Invoice.Amount = amount;
        entry.Invoice.DueDate = entry.Invoice.InvoiceDate;
        const FieldBase* wrong = nullptr;
        ASSERT_TRUE(entry.Save(wrong));
    }
    void Refuse(const char* why) {
        PaymentRequestRun run;
        run.Contracts = {Key};
        User.Expect(QLatin1String(why));
        EXPECT_FALSE(run.Process());
    }
    static void Post(int month = 3) {
        ARInvoiceBatch batch;
        ASSERT_TRUE(ProcessPendingInvoices(QDate(2010, month, 30), batch));
    }
    void DeleteInvoice(const QString& number) {
        InvoiceEntry entry;
        ASSERT_TRUE(entry.Open(Key.Customer, number));
        User.Expect("Delete this invoice?", AnswerYes);
        ASSERT_TRUE(entry.Delete());
    }
    // What was posted by the months' ends, with all retainage
    static void ExpectBilled(Money march, Money april) {
        for (const auto& [day, sum] : {std::pair{QDate(2010, 3, 31), march}, {QDate(2010, 4, 30), april}})
            for (int account : {int(Receivable), int(Income)})
                EXPECT_EQ(CompanyDatabase()
                              .QueryValue(R"(SELECT sum(Amount) )"
                                          R"(FROM "GL Postings" WHERE Account = ? AND "Posting date" <= ?)",
                                          {account, day})
                              .ToMoney(),
                          sum)
                    << account;
    }
    // "0 3175.00 (5500.00 -525.00 -1800.00)": the copy, its amount and its lines.
    static QString Invoice(const QString& number) {
        QStringList copies;
        for (const auto copy : {clsARInvoice::PendingCopy, clsARInvoice::ProcessedCopy}) {
            clsARInvoice invoice;
            if (!invoice.Read("=", "12", number, copy)) continue;
            QStringList lines;
            for (const Values& row : CompanyDatabase().Query(
                     R"(SELECT Per FROM "AR InvoiceLines" )"
                     R"(WHERE CustomerID = ? AND InvoiceNumber = ? AND Processed = ? ORDER BY Line)",
                     {invoice.Customer(), invoice.Invoice(), copy}))
                lines << row[0].ToMoney().ToText(QString());
            copies << QStringLiteral("%1 %2 (%3)")
                          .arg(copy)
                          .arg(invoice.Amount().ToText(QString()), lines.join(u' '));
        }
        return copies.join(QStringLiteral(", "));
    }
    static clsCBInformation& Totals(clsCBInformation& contract) {
        EXPECT_TRUE(contract.Read("=", "12", "12"));
        contract.InitTotals();
        return contract;
    }
};

TEST_F(PaymentRequestTest, BillsWhatWasDoneSinceTheLastApplication) {
    Request(2000_usd);
    Process();
    EXPECT_EQ(Invoice(Payment1), "0 1,800.00 (2,000.00 -200.00 0.00)");
    EXPECT_EQ(Invoice(Retained), "0 200.00 (200.00)");
    Request(3000_usd, 500_usd);
    clsCBInformation contract;
    EXPECT_EQ(Totals(contract).ActualPayment, 3175_usd);
    EXPECT_EQ(contract.ActualMatRetainage, 25_usd);
    EXPECT_EQ(contract.BalanceToFinish, 5025_usd);
    Process();
    EXPECT_EQ(Invoice(Payment2), "0 3,175.00 (5,500.00 -525.00 -1,800.00)");
    EXPECT_EQ(Invoice(Retained), "0 525.00 (200.00 325.00)");
    EXPECT_EQ(Totals(contract).ApplicationNo(), 3);
    EXPECT_EQ(contract.PriorCompleted(), 5500_usd);
    EXPECT_EQ(contract.PriorPreviousApp(), 1800_usd);
    clsCBDetail line;
    ASSERT_TRUE(line.Read("=", "12", "12", "1"));
    EXPECT_EQ(line.PreviousWIP(), 5000_usd);
    EXPECT_EQ(line.PrevApplications(), 4975_usd);
    EXPECT_EQ(line.Status(), "A");
}

TEST_F(PaymentRequestTest, CreditsAContractThatIsTakenBack) {
    Request(2000_usd);
    Process();
    Post();
    Request(-2000_usd);
    Process();
    EXPECT_EQ(Invoice(Payment2), "0 -1,800.00 (0.00 0.00 -1,800.00)");
    EXPECT_EQ(Invoice(Retained), "0 0.00 (200.00 -200.00), 1 200.00 (200.00)");
    Post();
    EXPECT_EQ(Invoice(Retained), "1 0.00 (200.00 -200.00)");
    Request(Money());
    PaymentRequestRun run;
    run.Contracts = {Key};
    EXPECT_TRUE(run.Process());
    EXPECT_TRUE(run.Processed.isEmpty()); // nothing has changed since
}

TEST_F(PaymentRequestTest, WhatIsSavedWaitsWhateverWasProcessedMeanwhile) {
    Request(2000_usd);
    ContractEdit edit;
    ASSERT_TRUE(edit.Open(Key.Customer, Key.Contract));
    Process();
    edit.Line.Customer = edit.Line.Contract = "12";
    edit.Line.ItemNo = "2";
    edit.Line.ScheduledValue = edit.Line.WIPThisPeriod = 1000_usd;
    edit.Line.Retainage = 100_usd;
    ASSERT_TRUE(edit.Line.Save());
    ASSERT_TRUE(edit.Save());
    Process();
    EXPECT_EQ(Invoice(Payment2), "0 900.00 (3,000.00 -300.00 -1,800.00)");
}

TEST_F(PaymentRequestTest, PaysTheContractToTheCentAfterPosting) {
    Request(3333.33_usd, 111.11_usd);
    Process();
    Post();
    Request(6666.67_usd, Money());
    Process();
    EXPECT_EQ(Invoice(Retained), "0 1,000.00 (338.89 661.11), 1 338.89 (338.89)");
    Post();
    EXPECT_EQ(Invoice(Retained), "1 1,000.00 (338.89 661.11)");
    const Money billed = CompanyDatabase().QueryValue(R"(SELECT sum(Amount) FROM "AR Invoices")").ToMoney();
    EXPECT_EQ(billed, 10000_usd);
}

TEST_F(PaymentRequestTest, LeavesWhatReceivablesCannotTake) {
    Request(2000_usd);
    clsCBInformation contract;
    ASSERT_TRUE(contract.Read("=", "12", "12"));
    contract.CashAccount = 99999;
    ASSERT_TRUE(contract.Save());
    PaymentRequestRun run;
    run.Contracts = {Key};
    User.Expect("its cash account 99999 takes no postings");
    EXPECT_TRUE(run.Process());
    EXPECT_TRUE(run.Processed.isEmpty());
    contract.CashAccount = Cash;
    ASSERT_TRUE(contract.Save());
    clsARInvoice taken;
    Begin(taken, "CB00001201");
    ASSERT_TRUE(taken.Save());
    User.Expect("Invoice CB00001201 exists. Delete that invoice and process again.");
    EXPECT_FALSE(run.Process());
    EXPECT_EQ(Invoice(Retained), "");
    ASSERT_TRUE(contract.Read("=", "12", "12"));
    EXPECT_EQ(contract.Processed(), 0);
}

TEST_F(PaymentRequestTest, VoidsWhatThePaymentRequestHasDone) {
    Request(2000_usd);
    Process();
    EXPECT_TRUE(VoidLastPaymentRequest(Key)); // nothing was posted
    EXPECT_EQ(Invoice(Payment1) + Invoice(Retained), "");
    clsCBInformation contract;
    EXPECT_EQ(Totals(contract).ApplicationNo(), 1);
    EXPECT_EQ(contract.ActualPayment, 1800_usd);
    Process();
    Post();
    Request(3000_usd, 500_usd);
    Process();
    EXPECT_TRUE(VoidLastPaymentRequest(Key)); // the first one was posted
    EXPECT_EQ(Invoice(Retained), "0 200.00 (200.00), 1 200.00 (200.00)");
    Process();
    Post();
    User.Expect("first delete invoice CB00001202 in Accounts Receivable and process that.");
    EXPECT_FALSE(VoidLastPaymentRequest(Key));
    clsARInvoice payment;
    ASSERT_TRUE(payment.Read("=", "12", Payment2, clsARInvoice::ProcessedCopy));
    ASSERT_TRUE(payment.Delete()); // in receivables
    EXPECT_TRUE(VoidLastPaymentRequest(Key));
    EXPECT_EQ(Invoice(Retained), "0 200.00 (200.00 325.00 -325.00), 1 525.00 (200.00 325.00)");
    EXPECT_EQ(Totals(contract).ActualPayment, 3175_usd);
    Process();
    EXPECT_EQ(Invoice(Retained), "0 525.00 (200.00 325.00 -325.00 325.00), 1 525.00 (200.00 325.00)");
}

TEST_F(PaymentRequestTest, ARequestWhoseInvoiceWasDeletedIsBilledWithTheNextOneAsTheMessageSays) {
    Request(2000_usd);
    Process();
    Post();
    DeleteInvoice(Payment1);
    Request(3000_usd);
    PaymentRequestRun run;
    run.Contracts = {Key};
    for (const bool isPosted : {false, true}) {
        if (isPosted) Post();
        User.Expect("Contract 12 of customer 12: process it without billing application 1 again?", AnswerNo);
        EXPECT_TRUE(run.Process());
        EXPECT_TRUE(run.Processed.isEmpty());
    }
    const auto lowerPrior = [this](Money deleted) {
        ContractEdit edit;
        ASSERT_TRUE(edit.Open(Key.Customer, Key.Contract));
        edit.Contract.PriorCompleted = edit.Contract.PriorCompleted() - deleted;
        ASSERT_TRUE(edit.Save());
    };
    lowerPrior(1800_usd);
    Process();
    EXPECT_EQ(Invoice(Payment2), "0 4,500.00 (5,000.00 -500.00 0.00)");
    Post();
    ExpectBilled(5000_usd, 5000_usd);

    Request(1000_usd); // an earlier one than the last, too
    Process();
    Post();
    DeleteInvoice(Payment2);
    Request(500_usd);
    lowerPrior(4500_usd);
    Process();
    Post();
    ExpectBilled(6500_usd, 6500_usd);
}

// The next application adds to the retainage invoice, and a void asks for the last payment.
TEST_F(PaymentRequestTest, KeepsPaidInvoicesThatTheContractNeeds) {
    Request(2000_usd);
    Process();
    Post();
    Request(1000_usd);
    Process();
    Post();
    clsARInvoice invoice;
    for (const QString& number : {Payment1, Payment2, Retained}) {
        ASSERT_TRUE(invoice.Read("=", "12", number, clsARInvoice::ProcessedCopy));
        clsARReceipt receipt;
        ASSERT_TRUE(receipt.Read("=", Pay(invoice, invoice.Amount())));
        receipt.CheckDate = receipt.DepositDate = QDate(2010, 3, 31);
        ASSERT_TRUE(receipt.Save());
        invoice.Paid = true;
        if (number == Retained) invoice.Source = QString(); // typed for a contract that was taken over
        ASSERT_TRUE(invoice.Save());
    }
    EXPECT_EQ(RemovePaidReceipts(QDate(2010, 4, 30)), 1);
    EXPECT_EQ(Invoice(Payment1), "");
    EXPECT_NE(Invoice(Payment2), "");
    EXPECT_NE(Invoice(Retained), "");
    ASSERT_TRUE(clsCBInformation().Delete("12", "12"));
    EXPECT_EQ(RemovePaidReceipts(QDate(2010, 4, 30)), 2);
}

TEST_F(PaymentRequestTest, LeavesTheRetainageOfAFormerContractAlone) {
    Request(2000_usd);
    Process();
    Post();
    clsARInvoice payment;
    ASSERT_TRUE(payment.Delete("12", Payment1, clsARInvoice::ProcessedCopy)); // paid long ago
    ASSERT_TRUE(clsCBInformation().Delete("12", "12"));
    Request(500_usd);
    Refuse("\"Prior\" shows no retainage");
    EXPECT_EQ(Invoice(Retained), "1 200.00 (200.00)");

    // What Contract Billing has made can only be deleted in receivables.
    clsCBInformation contract;
    ASSERT_TRUE(contract.Read("=", "12", "12"));
    contract.PriorWIPRetainage = 30_usd;
    ASSERT_TRUE(contract.Save());
    Refuse("Delete it in Accounts Receivable and process that.  Then enter it again for $30.00 without sales "
           "tax");
    DeleteInvoice(Retained);
    Post();
    EnterRetained(30_usd);
    Process();
    EXPECT_EQ(Invoice(Retained), "0 50.00 (30.00 20.00)");
}

TEST_F(PaymentRequestTest, ATakenOverContractGoesOnWithTheRetainageInReceivables) {
    TakeOver(200_usd);
    const char* const missing =
        "Contract 12 of customer 12: \"Prior\" shows retainage of $200.00, but invoice CB00001200 is not in "
        "Accounts Receivable.\n\nEnter it there for $200.00 without sales tax";
    Refuse(missing);
    EnterRetained(20_usd);
    Post();
    Refuse("invoice CB00001200 is $20.00.\n\nChange it in Accounts Receivable to $200.00");
    EnterRetained(200_usd);
    Process(); // the invoice still waits
    EXPECT_EQ(Invoice(Retained), "0 300.00 (200.00 100.00), 1 20.00 ()");
    EXPECT_TRUE(VoidLastPaymentRequest(Key));
    EXPECT_EQ(Invoice(Retained), "0 200.00 (200.00), 1 20.00 ()");
    EnterRetained(30_usd);
    Refuse("invoice CB00001200 is $30.00.");
    for (const auto copy : {clsARInvoice::PendingCopy, clsARInvoice::ProcessedCopy})
        ASSERT_TRUE(clsARInvoice().Delete("12", Retained, copy));
    Refuse(missing);
    EnterRetained(200_usd);
    Post();
    Process();
    Post();
    EXPECT_EQ(Invoice(Retained), "1 300.00 (200.00 100.00)");
    ASSERT_TRUE(clsARInvoice().Delete("12", Retained, clsARInvoice::ProcessedCopy)); // on purpose
    Request(500_usd);
    Process();
    EXPECT_EQ(Invoice(Retained), "0 350.00 (350.00)");
}

// Forgotten in "Prior" at first
TEST_F(PaymentRequestTest, TheRetainageOfATakenOverContractIsCorrectedAfterAVoid) {
    TakeOver({});
    Process();
    Post();
    ASSERT_TRUE(clsARInvoice().Delete("12", "CB00001207", clsARInvoice::ProcessedCopy));
    EXPECT_TRUE(VoidLastPaymentRequest(Key));
    const auto correct = [](Money retained) {
        clsCBInformation contract;
        ASSERT_TRUE(contract.Read("=", "12", "12"));
        contract.PriorWIPRetainage = retained;
        ASSERT_TRUE(contract.Save());
    };
    correct(200_usd);
    Refuse("but invoice CB00001200 is $0.00.");
    EnterRetained(200_usd);
    correct({});
    Refuse("\"Prior\" shows no retainage, but invoice CB00001200 is $200.00.");
    correct(200_usd);
    Process();
    EXPECT_EQ(Invoice(Retained), "0 300.00 (300.00 -300.00 200.00 100.00), 1 300.00 (300.00)");
    Post();
    ASSERT_TRUE(clsARInvoice().Delete("12", "CB00001207", clsARInvoice::ProcessedCopy));
    EXPECT_TRUE(VoidLastPaymentRequest(Key));
    ASSERT_TRUE(clsARInvoice().Delete("12", Retained, clsARInvoice::PendingCopy)); // only the change
    Process();
    EXPECT_EQ(Invoice(Retained), "0 300.00 (300.00 -300.00 200.00 100.00 0.00), 1 300.00 (300.00 -300.00 "
                                 "200.00 100.00)");
}

// What was only entered goes; what earlier applications have billed stays.
TEST_F(PaymentRequestTest, AVoidTakesRetainageOffTheMonthThatHasItsRequest) {
    Request(2000_usd);
    Process();
    Post();
    Request(3000_usd, {}, 4);
    Process();
    Post(4); // nobody is told that the retainage has another date now
    ExpectBilled(2000_usd, 5000_usd);

    DeleteInvoice(Payment2);
    User.Expect("CB00001202 of 12: April 2010");
    Post();
    ExpectBilled(2000_usd, 2300_usd);
    ASSERT_TRUE(VoidLastPaymentRequest(Key));
    Request(1000_usd); // is billed in March instead
    Process();
    Post();
    ExpectBilled(3000_usd, 3000_usd);
}

// Step by step as the help says under "An invoice is in the wrong month"
TEST_F(PaymentRequestTest, ARequestGoesToItsMonthWithItsRetainage) {
    const auto move = [this](const QStringList& invoices, int wrong, int right) {
        for (const QString& number : invoices) DeleteInvoice(number);
        Post(wrong);
        ASSERT_TRUE(VoidLastPaymentRequest(Key));
        Post(wrong);
        Process();
        Post(right);
    };
    Request(2000_usd);
    Process();
    Post(4);
    move({Payment1, Retained}, 4, 3);
    ExpectBilled(2000_usd, 2000_usd);
    Request(3000_usd, {}, 4);
    Process();
    Post(3);
    move({Payment2}, 3, 4);
    ExpectBilled(2000_usd, 5000_usd);
}

TEST_F(PaymentRequestTest, VoidsARequestThatWaits) {
    Request(2000_usd, 400_usd);
    Process();
    Request(3000_usd, 900_usd);
    ContractEdit edit;
    ASSERT_TRUE(edit.Open(Key.Customer, Key.Contract));
    edit.Contract.WIPRetainage = edit.Contract.SMatRetainage = 0; // released too early
    edit.ApplyRates();
    ASSERT_TRUE(edit.Save());
    EXPECT_TRUE(VoidLastPaymentRequest(Key));
    clsCBInformation contract;
    EXPECT_EQ(Totals(contract).ActualPayment, Money());
    EXPECT_EQ(contract.ActualWIPRetainage, 200_usd);
    EXPECT_EQ(contract.ActualMatRetainage, 20_usd); // by the rates that held before
    EXPECT_EQ(contract.ActualCompletedStored, 2400_usd);
    EXPECT_EQ(contract.ApplicationNo(), 2);
}

// A processed request can be voided though the contract was changed since. Nothing is voided twice.
TEST_F(PaymentRequestTest, VoidsTheProcessedRequestOnceNothingWaits) {
    Request(2000_usd);
    Process();
    Request(Money());
    ContractEdit edit;
    ASSERT_TRUE(edit.Open(Key.Customer, Key.Contract));
    edit.Contract.Description = "Changed";
    ASSERT_TRUE(edit.Line.Read("=", "12", "12", "1"));
    edit.Line.ItemNo = "3";
    ASSERT_TRUE(edit.Line.SaveMoved());
    edit.Line.AddNew();
    edit.Line.Customer = edit.Line.Contract = "12";
    edit.Line.ItemNo = "2";
    edit.Line.ScheduledValue = 500_usd;
    ASSERT_TRUE(edit.Line.Save());
    ASSERT_TRUE(edit.Save());
    VoidableRequest last = LastPaymentRequest(Key);
    EXPECT_TRUE(last.Application == 1 && last.IsProcessed && last.IsChanged);
    EXPECT_TRUE(VoidLastPaymentRequest(Key));
    EXPECT_EQ(Invoice(Payment1) + Invoice(Retained), "");
    clsCBInformation contract;
    EXPECT_EQ(Totals(contract).ActualContractTotal, 10500_usd);
    EXPECT_EQ(contract.ActualPayment, 1800_usd);
    EXPECT_EQ(contract.Description(), "");
    last = LastPaymentRequest(Key);
    EXPECT_TRUE(last.Application == 1 && !last.IsProcessed);
    EXPECT_TRUE(VoidLastPaymentRequest(Key));
    User.Expect("Contract 12 of customer 12 has no payment request to void");
    EXPECT_FALSE(VoidLastPaymentRequest(Key));
}

// The architect has cut the first request by 300.00 after the second one was processed.
TEST_F(PaymentRequestTest, AVoidGoesOnWithWhatIsToBeBilledAgain) {
    Request(2000_usd);
    Process();
    Request(1000_usd);
    Process();
    ContractEdit edit;
    ASSERT_TRUE(edit.Open(Key.Customer, Key.Contract));
    edit.Contract.PriorCompleted = edit.Contract.PriorCompleted() - 300_usd;
    ASSERT_TRUE(edit.Save());
    EXPECT_EQ(LastPaymentRequest(Key).Corrected, Money(-300));
    EXPECT_TRUE(VoidLastPaymentRequest(Key));
    clsCBInformation contract;
    EXPECT_EQ(Totals(contract).ActualPayment, 1200_usd);
}

TEST_F(PaymentRequestTest, TellsWhenChangeOrdersWereApproved) {
    Request(2000_usd);
    const struct {
        const char *Item, *Status;
        Money Before, Now;
    } changes[] = {{"2", "N", 4250_usd, 5000_usd},
                   {"3", "A", Money(), 100_usd},
                   {"4", "N", 700_usd, 600_usd},
                   {"5", "N", Money(), -40_usd}};
    for (const auto& change : changes) {
        clsCBDetail line;
        line.AddNew();
        line.Customer = line.Contract = line.COID = "12";
        line.ItemNo = change.Item;
        line.Status = change.Status;
        line.PriorScheduledValue = change.Before;
        line.ScheduledValue = change.Now;
        ASSERT_TRUE(line.Save());
    }
    Database work(Database::InMemory());
    LayoutSet layout;
    layout.Add<clsCBFigures>();
    layout.CreateTables(work);
    clsCBFigures figures(work);
    clsCBInformation contract;
    figures.Add(Totals(contract));
    EXPECT_EQ(figures.AddedBefore(), 5050_usd);
    EXPECT_EQ(figures.DeductedBefore(), Money());
    EXPECT_EQ(figures.AddedNow(), 750_usd);
    EXPECT_EQ(figures.DeductedNow(), -140_usd);
}

TEST_F(PaymentRequestTest, CopiesTheScheduleWithoutWhatWasBilled) {
    Request(2000_usd);
    Process();
    clsCBDetail change;
    ASSERT_TRUE(change.Read("=", "12", "12", "1"));
    change.ItemNo = "2";
    change.COID = "1";
    change.AddNew();
    change.Customer = change.Contract = "12";
    change.ItemNo = "2";
    change.COID = "1";
    change.ScheduledValue = 500_usd;
    ASSERT_TRUE(change.Save());
    AddCustomer("13");
    const ContractCopy copy{"12", "12", "13", "7", {}, false};
    EXPECT_TRUE(copy.Run());
    EXPECT_FALSE(copy.Run());
    ASSERT_TRUE(change.Read("=", "13", "7", "1"));
    EXPECT_FALSE(change.Processed());
    clsCBInformation contract;
    ASSERT_TRUE(contract.Read("=", "13", "7"));
    contract.InitTotals();
    EXPECT_EQ(contract.ActualContractTotal, 10000_usd);
    EXPECT_EQ(contract.BalanceToFinish, 10000_usd);
    EXPECT_EQ(contract.ActualPayment, Money());
    EXPECT_EQ(contract.ApplicationNo(), 1);
    EXPECT_FALSE(contract.PeriodFrom().isValid() || contract.PeriodTo().isValid() ||
                 contract.DueDate().isValid());
}

TEST_F(PaymentRequestTest, RequestsThatWaitAreToldToWhoeverClosesTheMonthOrReceivesMoney) {
    const auto waiting = [] { return PeriodClose::WaitingInMonth().join(u'|'); };
    const QString request = QStringLiteral("Contract Billing: application 1 of contract 12 of 12, $1,800.00");
    Request(2000_usd);
    EXPECT_EQ(waiting(), request);
    EXPECT_TRUE(HowToReceive(Key.Customer).contains(request));
    EXPECT_FALSE(HowToReceive(QStringLiteral("13")).contains(request));
    Process();
    Post();
    Request({}); // has nothing to bill
    EXPECT_EQ(waiting(), "");
}

TEST_F(PaymentRequestTest, WorkOnOldBillsLeavesTheCompanysAccounts) {
    Request(1000_usd);
    clsARInvoice invoice;
    Begin(invoice);
    invoice.DueDate = invoice.InvoiceDate;
    invoice.SaveWhole();
    ControlInfo().ARCashAccount = Income; // the firm's new bank
    ASSERT_TRUE(ControlInfo().Save());
    const auto bank = [] {
        ControlInfo().Read();
        return ControlInfo().ARCashAccount();
    };
    Request(2000_usd);
    EXPECT_EQ(bank(), Income);
    const std::pair<int, int> cases[] = {
        {Cash, Income}, {Receivable, Receivable}, {Income, Receivable}}; // which is no asset
    for (const auto& [typed, proposed] : cases) {
        InvoiceEntry entry;
        ASSERT_TRUE(entry.Open(QStringLiteral("12"), QStringLiteral("1001")));
        entry.Invoice.Summary = "Corrected";
        entry.Invoice.CashAccount = typed;
        const FieldBase* wrong = nullptr;
        ASSERT_TRUE(entry.Save(wrong));
        EXPECT_EQ(bank(), proposed);
    }
}

// Not bad debts, to which a credit memo is charged, nor what a customer's deposit is owed on
TEST_F(PaymentRequestTest, OnlyAnIncomeAccountIsProposedForLaterIncome) {
    enum { OtherIncome = 30200, BadDebts = 60500, Deposits = 20300 };
    for (const int account : {OtherIncome, BadDebts, Deposits}) AddAccount(account, "C", {});
    const auto enter = [](const char* number, int income, int type = clsARInvoice::Invoices) {
        InvoiceEntry entry;
        EXPECT_TRUE(entry.Open(QStringLiteral("12"), QLatin1String(number)));
        entry.Invoice.InvType = quint8(type);
        entry.Invoice.IncomeAccount = income;
        entry.Invoice.Amount = 100_usd;
        entry.Invoice.DueDate = entry.Invoice.InvoiceDate;
        const FieldBase* wrong = nullptr;
        EXPECT_TRUE(entry.Save(wrong));
        ControlInfo().Read();
        return ControlInfo().ARIncomeAccount();
    };
    EXPECT_EQ(enter("1", BadDebts, clsARInvoice::CreditMemos), Income);
    EXPECT_EQ(enter("2", Deposits), Income);
    EXPECT_EQ(enter("3", OtherIncome), OtherIncome);
}

// A running contract's retainage may be taken over with it.
TEST_F(PaymentRequestTest, TheRetainageAccountNeverBecomesTheReceivablesAccount) {
    enum { Others = 12100 };
    AddAccount(Others, "D", {});
    for (const auto& [typed, proposed] : {std::pair{int(Retainage), int(Receivable)}, {Others, Others}}) {
        InvoiceEntry invoice;
        ASSERT_TRUE(invoice.Open(Key.Customer, QString::number(typed)));
        invoice.Invoice.ReceivablesAccount = typed;
        invoice.Invoice.Amount = 100_usd;
        invoice.Invoice.DueDate = invoice.Invoice.InvoiceDate;
        const FieldBase* wrong = nullptr;
        ASSERT_TRUE(invoice.Save(wrong));
        ControlInfo().Read();
        EXPECT_EQ(ControlInfo().ARAccount(), proposed);
    }
}

// Time and material goes on proposing it.
TEST_F(PaymentRequestTest, AnIncomeAccountThatIsNotProposedStaysAsItIs) {
    enum { Homes = 30200, Repairs = 30300 };
    for (const int account : {Homes, Repairs}) AddAccount(account, "C", {});
    const auto change = [this](int account) { // in the contract
        ContractEdit edit;
        ASSERT_TRUE(edit.Open(Key.Customer, Key.Contract));
        edit.Contract.IncomeAccount = account;
        EXPECT_TRUE(edit.Save());
    };
    const auto enter = [](int account) {
        InvoiceEntry entry;
        ASSERT_TRUE(entry.Open("12", QString::number(account)));
        EXPECT_EQ(entry.Invoice.IncomeAccount(), 0);
        entry.Invoice.IncomeAccount = account;
        entry.Invoice.Amount = 100_usd;
        entry.Invoice.DueDate = entry.Invoice.InvoiceDate;
        const FieldBase* wrong = nullptr;
        EXPECT_TRUE(entry.Save(wrong));
    };
    struct Case {
        int Known, Typed, Kept;
    };
    for (const std::function<void(int)>& type : {std::function<void(int)>(change), {enter}})
        for (const auto& [known, typed, kept] : {Case{Income, Homes, Income}, {0, Repairs, Repairs}}) {
            ControlInfo().Update([known = known](clsControlInfo& company) {
                company.DefaultARIncomeAccount = false;
                company.ARIncomeAccount = known;
            });
            type(typed);
            ControlInfo().Read();
            EXPECT_EQ(ControlInfo().ARIncomeAccount(), kept);
        }
}

// Each town has its own.
TEST_F(PaymentRequestTest, ASalesTaxAccountIsProposedForOthersOnlyWhenTheCompanyHasNone) {
    enum { OtherTown = 21100 };
    AddAccount(OtherTown, "C", {});
    const auto enter = [](const char* number) {
        InvoiceEntry entry;
        EXPECT_TRUE(entry.Open(QStringLiteral("12"), QLatin1String(number)));
        const int proposed = entry.Invoice.SalesTaxAccount();
        entry.Invoice.SalesTaxAccount = OtherTown;
        entry.Invoice.Amount = 100_usd;
        entry.Invoice.DueDate = entry.Invoice.InvoiceDate;
        const FieldBase* wrong = nullptr;
        EXPECT_TRUE(entry.Save(wrong));
        return proposed;
    };
    const auto change = [this] { // in the contract
        ContractEdit edit;
        EXPECT_TRUE(edit.Open(Key.Customer, Key.Contract));
        edit.Contract.TaxAccount = OtherTown;
        EXPECT_TRUE(edit.Save());
    };
    change();
    EXPECT_EQ(enter("1"), SalesTax);
    EXPECT_EQ(enter("2"), SalesTax);
    ControlInfo().Update([](clsControlInfo& information) { information.SalesTaxAccount = 0; });
    EXPECT_EQ(enter("3"), 0);
    EXPECT_EQ(enter("4"), OtherTown);
}

TEST_F(PaymentRequestTest, TheNextApplicationIsForTheNextPeriod) {
    Request(2000_usd);
    Process();
    const auto day = [](int month, int of) { return QDate(2010, month, of); };
    using Dates = QList<QDate>; // from, to, due
    for (const auto& [before, after] :
         {std::pair(Dates{day(1, 1), day(1, 31), day(2, 28)}, Dates{day(2, 1), day(2, 28), day(3, 31)}),
          {{day(4, 16), day(5, 15), day(6, 10)}, {day(5, 16), day(6, 15), day(7, 10)}},
          {{day(1, 1), day(3, 31), day(4, 15)}, {day(4, 1), day(6, 30), day(7, 15)}},
          {{day(3, 1), day(3, 7), day(3, 20)}, {day(3, 8), day(3, 14), day(3, 27)}},
          {{day(3, 1), day(3, 15), day(3, 25)}, {day(3, 16), day(3, 31), day(4, 10)}},
          {{day(2, 16), day(2, 28), day(3, 10)}, {day(3, 1), day(3, 15), day(3, 25)}},
          {{day(1, 13), day(1, 31), day(2, 28)}, {day(2, 1), day(2, 28), day(3, 31)}},
          {{day(10, 1), day(10, 25), day(11, 10)}, {day(10, 26), day(11, 25), day(12, 10)}}}) {
        clsCBInformation contract;
        ASSERT_TRUE(contract.Read("=", "12", "12"));
        contract.PeriodFrom = before[0];
        contract.PeriodTo = before[1];
        contract.DueDate = before[2];
        contract.Save();
        ContractEdit edit;
        ASSERT_TRUE(edit.Open(Key.Customer, Key.Contract));
        EXPECT_EQ((Dates{edit.Contract.PeriodFrom(), edit.Contract.PeriodTo(), edit.Contract.DueDate()}),
                  after);
    }
}

// The firm changes its bank: what is received from then on must reach the new one.
TEST_F(PaymentRequestTest, CustomersMoneyFollowsTheFirmToItsNewBank) {
    constexpr int NewBank = 10200;
    AddAccount(NewBank, "D", {});
    const auto receive = [this](Money most = 100000_usd) { // all, or a part of the first
        QList<AROpenInvoice> open = OpenARInvoices(QStringLiteral("12"));
        clsARReceipt receipt;
        receipt.AddNew();
        receipt.Customer = "12";
        for (AROpenInvoice& invoice : open) {
            invoice.Payment = std::min(invoice.Balance, most);
            most -= invoice.Payment;
            receipt.Amount = receipt.Amount() + invoice.Payment;
        }
        ARReceiptBatch batch(QDate(2010, 3, 20));
        ASSERT_TRUE(batch.Process(receipt, open));
    };
    clsARInvoice invoice;
    for (const char* number : {"1001", "1002"}) {
        Begin(invoice, number);
        ASSERT_TRUE(invoice.Save());
    }
    Request(2000_usd);
    Process();
    Post();
    receive(300_usd); // of 1001
    clsARRecurringInvoice recurring;
    recurring.AddNew();
    recurring.Customer = "12";
    recurring.Invoice = "RENT";
    recurring.CashAccount = Cash;
    ASSERT_TRUE(recurring.Save());
    TMInvoiceEdit bill;
    ASSERT_TRUE(bill.Open(QStringLiteral("12"), {}));
    ASSERT_TRUE(bill.Save());
    InvoiceEntry entry;
    ASSERT_TRUE(entry.Open(Key.Customer, QStringLiteral("1002")));
    entry.Invoice.DueDate = QDate(2010, 4, 10);
    Begin(invoice, "1003"); // paid at once
    invoice.Paid = true;
    ASSERT_TRUE(invoice.Save());
    Pay(invoice, 1000_usd);

    const auto change = [](int account) {
        ASSERT_TRUE(RunInTransaction(CompanyDatabase(), QStringLiteral("Control Information"), [account] {
            ControlInfo().Read();
            const int former = ControlInfo().ARCashAccount();
            ControlInfo().Update([account](clsControlInfo& company) { company.ARCashAccount = account; });
            FollowCashAccount(former);
        }));
    };
    User.Expect("still goes to account 10100 for:\n\n3 open invoices\n1 recurring invoice\n1 contract\n1 T&M "
                "invoice\n\nLet it go to 10200 from now on?\n\n1 open invoice with payments keeps 10100.",
                AnswerYes);
    change(NewBank);
    const FieldBase* wrong = nullptr;
    User.Expect("Nothing was saved: another user has changed");
    EXPECT_FALSE(entry.Save(wrong));
    EXPECT_EQ(entry.Invoice.CashAccount(), NewBank);
    entry.Close();
    ASSERT_TRUE(recurring.Read("=", "12", "RENT"));
    EXPECT_EQ(recurring.CashAccount(), NewBank);
    ASSERT_TRUE(bill.Open(QStringLiteral("12"), QStringLiteral("1")));
    EXPECT_EQ(bill.Invoice.CashAccount(), NewBank);

    const auto posted = [](int account) {
        return CompanyDatabase()
            .QueryValue(R"(SELECT sum(Amount) FROM "GL Postings" WHERE Account = ?)", {account})
            .ToMoney();
    };
    receive();
    EXPECT_EQ(posted(Cash), 1000_usd) << "1001";
    EXPECT_EQ(posted(NewBank), 3000_usd) << "1002, the request and its retainage";
    for (const bool isVoided : {true, false}) { // the next request, which is billed again after a void
        Request(3000_usd);
        Process();
        ASSERT_TRUE(invoice.Read("=", "12", Payment2, clsARInvoice::PendingCopy));
        EXPECT_EQ(invoice.CashAccount(), NewBank);
        if (isVoided) {
            ASSERT_TRUE(VoidLastPaymentRequest(Key));
        }
    }
    Post();
    receive();
    EXPECT_EQ(posted(Cash), 2000_usd) << "1001 and 1003";
    EXPECT_EQ(posted(NewBank), 6000_usd);
}
