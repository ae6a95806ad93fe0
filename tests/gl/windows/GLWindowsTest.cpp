/*
 * Plays a bookkeeper at the general ledger's windows: accounts, divisions, the journal, the
 * processing of postings and the close of a month. Each test sets up small books, open at
 * September 2010 unless it says otherwise, works a window by keys and clicks, and compares the
 * screen, the stored rows and the printed reports. Answers to questions and handlers for further
 * windows are registered before the step that brings them up. Some tests add a colleague who holds
 * the books, to show that nothing is lost or half done when two people work at once.
 */
#include "Reports.h"
#include "TwoUsers.h"
#include "Windows.h"
#include "ap/clsAPInvoice.h"
#include "ar/clsARInvoice.h"
#include "gl/GLBooks.h"
#include "gl/clsGLDivision.h"
#include "gl/windows/frmGLAccount.h"
#include "gl/windows/frmGLDivisionsAndDepartments.h"
#include "gl/windows/frmGLJournal.h"
#include "gl/windows/frmGLPeriodEnd.h"
#include "gl/windows/frmGLProcess.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCJob.h"
#include "jc/windows/QuickAdd.h"
#include "shared/clsLock.h"
#include "shared/window/PickList.h"
#include "shell/windows/frmBackup.h"
#include "shell/windows/frmOverride.h"

namespace {

class GLWindowsTest : public GLBooks<WindowTest> {
protected:
    // Gathers what the windows print, in order, so that a test can look into the reports.
    ReportTray Reports;
};

// Calls up an account by its number and sequence, leaving the cursor in the field after them.
// Callers rely on that and go on with Type, which writes wherever the cursor is.
void Open(EntryWindow& window, const char* account, const char* sequence = "") {
    TypeIn(window, "fldAccount0", account);
    Press(Qt::Key_Tab);
    Type(sequence);
    Press(Qt::Key_Tab);
}

// Gives the first line with that beginning. Without one the result is empty, so the endsWith in
// the tests is false and the check fails.
QString LineOf(const QString& report, const char* beginning) {
    for (const QString& line : report.split(u'\n'))
        if (line.startsWith(QLatin1String(beginning))) return line;
    return {};
}

} // namespace

TEST_F(GLWindowsTest, AnAccountIsEnteredChangedAndDeleted) {
    frmGLAccount& window = OpenWindow<frmGLAccount>();
    // The short number 123 is filled up with zeros to 12300.
    Open(window, "123");
    EXPECT_EQ(Shown(window, "fldAccount0"), u"12300");
    EXPECT_EQ(Shown(window, "txtAcctType"), u"Asset Account");
    Type("Tools");
    Picture(window, "account-new");
    PressAlt(Qt::Key_S);
    clsGLAccount stored;
    ASSERT_TRUE(stored.Read("=", 12300, 0));
    EXPECT_EQ(stored.AccountType() + stored.NormalBalance(), u"PD");

    // Balances of closed months are changed here, that of the open one only by postings.
    stored.Balance(0) = 7_usd;
    stored.Balance(1) = 5_usd;
    stored.Save();
    Open(window, "12300");
    // An account with balances in the open month and the one before can be neither deleted nor
    // given another type.
    EXPECT_FALSE(Find(window, "btnDelete").isEnabled());
    EXPECT_FALSE(Find(window, "fldAccount4").isEnabled());
    Press(Qt::Key_PageDown, Qt::ControlModifier);
    // The fields count months from 0, so September is fldMonth8. It holds Balance(0), the open
    // month, and fldMonth7 holds Balance(1), August.
    EXPECT_EQ(Shown(window, "fldMonth8"), u"$7.00");
    EXPECT_FALSE(Find(window, "fldMonth8").isEnabled());
    // The c marks a credit, which an account with a debit balance shows as a negative amount.
    TypeIn(window, "fldMonth7", "100c");
    stored.Balance(0).Add(1_usd); // a batch is processed meanwhile
    stored.Save();
    Press(Qt::Key_Up);
    EXPECT_EQ(Shown(window, "fldMonth7"), u"-$100.00");
    Picture(window, "account-balances");
    PressAlt(Qt::Key_S);
    ASSERT_TRUE(stored.Read("=", 12300, 0));
    // The window had read $7.00 before the batch made it $8.00. Saving must write just the month
    // that was changed, or the batch's dollar would be lost.
    EXPECT_EQ(stored.Balance(0)(), 8_usd);
    EXPECT_EQ(stored.Balance(1)(), -100_usd);

    AddAccount(12500, "D", 0_usd);
    ASSERT_TRUE(stored.Read("=", 12500, 0));
    // Counted back from September 2010, 9 is December 2009 and 12 is September 2009. The question
    // names the later of the two.
    stored.Balance(9) = stored.Balance(12) = 5_usd; // of the last fiscal year
    stored.Save();
    Open(window, "12500");
    // The first No leaves the account in place; deleting takes both questions and the override
    // after them.
    User.Expect("This account has had activity, the last time in December 2009.", AnswerNo);
    Click(window, "btnDelete");
    User.Expect("This account has had activity", AnswerYes);
    User.Expect("Delete this account?", AnswerYes);
    WhenOpens<frmOverride>([](frmOverride& override) { override.Done(); });
    Click(window, "btnDelete");
    EXPECT_FALSE(stored.Read("=", 12500, 0));
    // Locks taken while accounts were open must be gone once the work is done, or others would be
    // kept out.
    EXPECT_EQ(clsLock().RecordCount(), 0);
}

TEST_F(GLWindowsTest, TheChartIsCheckedAndItsTotalsFollow) {
    AddAccount(10000, "D", 0_usd, "H");
    AddAccount(10100, "D", 500_usd);
    AddAccount(11000, "C", 50_usd);
    BusyColleague bob;
    frmGLAccount& window = OpenWindow<frmGLAccount>();
    Open(window, "10100", "1");
    Type("Cash in hand");
    // An account that has postings of its own at sequence 0 can't be divided into further
    // sequences.
    User.Expect("Account 10100 seq 0 is a posting account.");
    PressAlt(Qt::Key_S);
    User.Expect("Cancel this entry?", AnswerYes);
    Click(window, "btnCancel");

    Open(window, "19999");
    Type("Total assets");
    // A total needs the account at which it starts adding; saving without one is refused.
    TypeIn(window, "fldAccount4", "t");
    User.Expect("'Subtotal from Account number' is blank.");
    PressAlt(Qt::Key_S);
    // Typing 101 in the list leads to account 10100, which Return puts into the field from which
    // F2 was pressed.
    WhenOpens<PickList>([](PickList& list) {
        Type("101");
        Picture(list, "accounts");
        Press(Qt::Key_Return);
    });
    Press(Qt::Key_F2);
    EXPECT_EQ(Shown(window, "fldAccount7"), u"10100");
    Picture(window, "account-total");
    PressAlt(Qt::Key_S);
    // Totals are worked out on leaving the window, and that needs the books free. Answering Cancel
    // therefore keeps the window open instead of leaving a wrong total behind.
    bob.Reports();
    User.Expect(InUse, AnswerCancel);
    Click(window, "btnExit"); // not before the totals are right
    EXPECT_EQ(OpenWindows().size(), 1);
    bob.Ends();
    Click(window, "btnExit");
    // The debit of $500.00 in 10100 less the credit of $50.00 in 11000.
    EXPECT_EQ(Balance(19999), 450_usd);
    clsGLAccount contra;
    ASSERT_TRUE(contra.Read("=", 11000, 0));
    // A credit account among the assets runs against its group, and is marked as a contra account.
    EXPECT_TRUE(contra.ContraAccount());
}

TEST_F(GLWindowsTest, DivisionsAndDepartmentsAreKeptAsATree) {
    frmGLDivisionsAndDepartments& window = OpenWindow<frmGLDivisionsAndDepartments>();
    // Makes a handler that fills in the entry window and confirms it. It captures by value because
    // it runs after enter has returned.
    const auto enter = [](const char* number, const char* name) {
        return [=](frmGLDivisionEntry& entry) {
            TypeIn(entry, "fldNumber", number);
            TypeIn(entry, "fldName", name);
            Press(Qt::Key_Return);
        };
    };
    WhenOpens<frmGLDivisionEntry>(enter("3", "East"));
    Click(window, "btnAddDivision");
    WhenOpens<frmGLDivisionEntry>(enter("2", "Service"));
    Click(window, "btnAddDepartment");
    AddAccount(10100, "D", 0_usd);
    clsGLAccount account;
    ASSERT_TRUE(account.Read("=", 10100, 0));
    // Gives the department an account, which is what forbids deleting it.
    account.Division = 3;
    account.Department = 2;
    account.Save();
    Find(window, "treDivisions").setFocus();
    User.Expect("You may not delete this department");
    Press(Qt::Key_Delete);
    // Moves from the department up to its division, so that F2 changes East and not Service.
    Press(Qt::Key_Up);
    WhenOpens<frmGLDivisionEntry>(enter("4", "East"));
    Press(Qt::Key_F2);
    Picture(window, "divisions");
    ASSERT_TRUE(account.Read("=", 10100, 0));
    // The new number has to reach the accounts and departments that refer to the division, or they
    // would point to one that no longer exists.
    EXPECT_EQ(account.Division(), 4);
    EXPECT_TRUE(clsGLDepartment().Read("=", 4, 2));
    WhenOpens<frmGLDivisionEntry>([&](frmGLDivisionEntry& entry) {
        // Return in the entry window raises this message. The window stays open after it and is
        // left with Cancel.
        User.Expect("Division number 4 is assigned to East");
        enter("4", "West")(entry);
        Picture(entry, "division");
        Click(entry, "btnCancel");
    });
    Click(window, "btnAddDivision");
}

// From the journal to the balances, as the books' first month begins.
TEST_F(GLWindowsTest, AJournalEntryIsProvedAndProcessed) {
    AddAccount(10100, "D", 1000_usd);
    AddAccount(40100, "D", 0_usd);
    AddAccount(20100, "C", 400_usd);
    // Amounts are given on the account's normal side: the first is a debit, the second a credit,
    // and together they balance.
    Post("AP", 40100, 120_usd);
    Post("AP", 20100, 120_usd);

    frmGLJournal& journal = OpenWindow<frmGLJournal>();
    TypeIn(journal, "fldAccount", "10100");
    Press(Qt::Key_Tab);
    Type("25.5c");
    Press(Qt::Key_Tab);
    // The credit of $25.50 is taken off the debit balance of $1,000.00 before anything is saved.
    EXPECT_EQ(Shown(journal, "txtAfter"), u"$974.50");
    Type("Nails");
    PressAlt(Qt::Key_S);
    EXPECT_EQ(Shown(journal, "txtProof"), u"-$25.50");
    // The description is carried over, so the other side of the entry needn't repeat it.
    EXPECT_EQ(Shown(journal, "fldDescription"), u"Nails");

    Type("40100");
    Press(Qt::Key_Tab);
    Type("25.50");
    TypeIn(journal, "fldInvoice", "A1");
    // Yes moves the cursor to the job, where the 7 is typed next. An unknown job or category can
    // be added on the spot, each through a small window of its own.
    User.Expect("Do you want to create a Job Cost Posting?", AnswerYes);
    PressAlt(Qt::Key_S);
    Type("7");
    User.Expect("That job is not in Job Cost.", AnswerYes);
    WhenOpens<frmAddJob>([](frmAddJob& job) {
        Type("Garage");
        Picture(job, "add-job");
        Press(Qt::Key_Return);
    });
    Press(Qt::Key_Tab);
    Type("100");
    User.Expect("That category is not in 7.", AnswerYes);
    WhenOpens<frmAddCat>([](frmAddCat& category) {
        Type("Framing");
        Picture(category, "add-category");
        Press(Qt::Key_Return);
    });
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(journal, "fldJobName") + Shown(journal, "fldCategoryName"), u"GarageFraming");
    // A cost posting with an invoice also needs its vendor. Saving is held back until one is
    // given.
    User.Expect("please select a vendor.");
    PressAlt(Qt::Key_S);
    Type("9");
    Press(Qt::Key_Tab);
    Type("A1");
    Press(Qt::Key_Tab);
    EXPECT_TRUE(Find(journal, "btnSave").hasFocus());
    Picture(journal, "journal");
    PressAlt(Qt::Key_S);
    // The debit of $25.50 offsets the credit saved before, so the journal may be left without a
    // question.
    EXPECT_EQ(Shown(journal, "txtProof"), u"$0.00");
    Click(journal, "btnExit");

    frmGLProcess& process = OpenWindow<frmGLProcess>();
    EXPECT_EQ(Find<QCheckBox>(process, "chkGJ").text(), u"2 postings for Sep");
    Picture(process, "process");
    User.Expect("This is your first Process Postings.", AnswerYes);
    Click(process, "btnProcess");
    // Each balance takes in its postings: 1,000.00 - 25.50, then 400.00 + 120.00, then 0 + 120.00
    // + 25.50.
    EXPECT_EQ(Balance(10100), 974.5_usd);
    EXPECT_EQ(Balance(20100), 520_usd);
    EXPECT_EQ(Balance(40100), 145.5_usd);
    // Two postings from payables and two from the journal.
    EXPECT_EQ(Archived("Sep10-1.mdb"), 4);
    clsJCDetail cost;
    ASSERT_TRUE(cost.Read("=", "7", "100", "O", "9", "A1"));
    EXPECT_EQ(cost.Amount(), 25.5_usd);
    ASSERT_EQ(Reports.Printed.size(), 2);
    // Debits are 120.00 and 25.50, both to 40100; credits are 120.00 to 20100 and 25.50 to 10100.
    // Only the journal's debit belongs to a job, hence the 25.50 in the second report.
    EXPECT_TRUE(LineOf(Reports.Printed[0], "All accounts").endsWith("145.50           145.50"));
    EXPECT_TRUE(LineOf(Reports.Printed[1], "All jobs").endsWith("25.50"));
}

TEST_F(GLWindowsTest, PostingsOfLaterMonthsWaitForTheCloseOfTheOpenOne) {
    AddAccount(10100, "D", 0_usd);
    User.Expect("There are no outstanding postings for the current month.");
    EXPECT_FALSE(ConditionOf("mnuGLProcess"));
    // November is posted first and October twice, but the message names each month once and in
    // order of time.
    for (const QDate& date : {QDate(2010, 11, 30), QDate(2010, 10, 29), QDate(2010, 10, 31)})
        Post("GJ", 10100, 75_usd, date, "Crew");
    User.Expect("current month.\n\nThose of October 2010, November 2010 wait.  Close September 2010 first");
    EXPECT_FALSE(ConditionOf("mnuGLProcess"));
}

TEST_F(GLWindowsTest, AWaitingJournalPostingIsCalledUpAndChanged) {
    AddAccount(10100, "D", 0_usd);
    AddAccount(20100, "C", 0_usd);
    Post("GJ", 10100, 75_usd, QDate(2010, 9, 2), "Wrong account");
    frmGLJournal& window = OpenWindow<frmGLJournal>();
    WhenOpens<PickList>([](PickList& list) {
        Picture(list, "journal-postings");
        Press(Qt::Key_Return);
    });
    Click(window, "btnChange");
    EXPECT_EQ(Shown(window, "fldAmount"), u"$75.00");
    // 10100 is a debit account and 20100 a credit account. The same debit of $75.00 therefore
    // changes its sign on screen, while the side it is posted to stays as it was.
    TypeIn(window, "fldAccount", "20100"); // the debit stays one
    EXPECT_EQ(Shown(window, "fldAmount"), u"-$75.00");
    TypeIn(window, "fldAccount", "10100");
    TypeIn(window, "fldAmount", "75c");
    TypeIn(window, "fldAccount", "20100"); // it stays a credit
    EXPECT_EQ(Shown(window, "fldAmount"), u"$75.00");
    PressAlt(Qt::Key_S);
    // A credit of $75.00 stands alone, so the journal is out of balance and asks before it closes.
    EXPECT_EQ(Shown(window, "txtDebits"), u"-$75.00");
    User.Expect("not in balance.  Do you wish to exit?", AnswerYes);
    // Without the override's consent the journal stays open despite the Yes; the second attempt
    // gets it.
    WhenOpens<frmOverride>([](frmOverride& override) { override.Done(false); });
    Click(window, "btnExit");
    EXPECT_TRUE(window.isVisible());
    User.Expect("not in balance.  Do you wish to exit?", AnswerYes);
    WhenOpens<frmOverride>([](frmOverride& override) { override.Done(); });
    Click(window, "btnExit");
    clsGLPosting changed;
    ASSERT_TRUE(changed.MoveFirst());
    EXPECT_EQ(changed.Account(), 20100);
    EXPECT_EQ(clsLock().RecordCount(), 0);
}

TEST_F(GLWindowsTest, AJournalPostingIsSavedOnceTheBooksAreFree) {
    AddAccount(10100, "D", 0_usd);
    // Lists the amounts of all stored postings, so that a lost, doubled or overwritten one shows
    // at once.
    const auto posted = [] {
        QStringList amounts;
        clsGLPosting row;
        for (const clsGLPosting& posting : Each(row)) amounts << posting.Amount().ToText();
        return amounts.join(u' ');
    };
    BusyColleague bob;
    frmGLJournal& window = OpenWindow<frmGLJournal>();
    TypeIn(window, "fldAccount", "10100");
    TypeIn(window, "fldAmount", "100");
    bob.Reports();
    // Cancel gives up this save, but the entry stays in the window and PressAlt can save it again
    // below.
    User.Expect(InUse, AnswerCancel);
    PressAlt(Qt::Key_S);
    bob.Ends();
    clsGLPosting his(bob.Books); // gets the number that the other one had for a moment
    his.Account = 10100;
    his.Amount = 5_usd;
    ASSERT_TRUE(his.Save());
    PressAlt(Qt::Key_S);
    // The second save must take a new number. With the one from the failed attempt it would
    // collide with the colleague's posting of $5.00.
    EXPECT_EQ(posted(), u"$5.00 $100.00");

    WhenOpens<PickList>([](PickList&) { Press(Qt::Key_Return); });
    Click(window, "btnChange");
    TypeIn(window, "fldAmount", "120");
    bob.Reports();
    // The colleague finishes while the question is open, so the retry succeeds without another
    // keystroke.
    User.Expect(InUse, AnswerRetry, [&] { bob.Ends(); });
    PressAlt(Qt::Key_S);
    EXPECT_EQ(posted(), u"$5.00 $120.00");
}

// Else it would close with half an entry, or seem to have saved nothing.
TEST_F(GLWindowsTest, TheJournalReadsNothingBetweenTwoSidesOfAnEntry) {
    AddAccount(10100, "D", 0_usd);
    BusyColleague bob;
    frmGLJournal& window = OpenWindow<frmGLJournal>();
    TypeIn(window, "fldAccount", "10100");
    TypeIn(window, "fldAmount", "100");
    bob.StandsStillAfter(R"(SELECT count(*) FROM "GL Postings")");
    PressAlt(Qt::Key_S);
    // The first side has been saved and counts in the proof, although the colleague is in the way
    // by now. Only the next save meets him.
    EXPECT_EQ(Shown(window, "txtProof"), u"$100.00");
    User.Expect(InUse, AnswerRetry, [&] { bob.Ends(); });
    TypeIn(window, "fldAccount", "10100");
    TypeIn(window, "fldAmount", "-100");
    PressAlt(Qt::Key_S);
    EXPECT_EQ(Shown(window, "txtProof"), u"$0.00");
    EXPECT_EQ(clsGLPosting().RecordCount("GJ"), 2);
}

TEST_F(GLWindowsTest, WithoutTheRightOnlyTheJournalEntryAtHandIsFinished) {
    AddAccount(10100, "D", 0_usd);
    frmGLJournal& window = OpenWindow<frmGLJournal>();
    int asked = 0;
    // Stands in for the check of the user's rights: it refuses and counts how often it was asked.
    window.MayUse = [&asked] {
        ++asked;
        return false;
    };
    for (const char* amount : {"75", "-75"}) {
        EXPECT_TRUE(window.isVisible());
        TypeIn(window, "fldAccount", "10100");
        TypeIn(window, "fldAmount", amount);
        PressAlt(Qt::Key_S);
        // Begins with 7 only in the first pass, as the other amount starts with a minus sign. Half
        // an entry is in the books then, so the request to change another posting is turned down
        // but the window stays.
        if (*amount == '7') Click(window, "btnChange"); // another one
    }
    EXPECT_EQ(asked, 2);
    EXPECT_EQ(clsGLPosting().RecordCount("GJ"), 2);
    // With both sides saved the entry balances, and the window closes by itself.
    EXPECT_TRUE(OpenWindows().isEmpty());
}

TEST_F(GLWindowsTest, ThePeriodIsClosedOnceItsResultIsPosted) {
    // The month's result is posted to these two accounts: a profit is debited to 49000 and
    // credited to 29500.
    ControlInfo().ProfitLossDebitAccount = 49000;
    ControlInfo().ProfitLossCreditAccount = 29500;
    ControlInfo().Save();
    AddAccount(10100, "D", 300_usd);
    AddAccount(29500, "C", 0_usd);
    AddAccount(30100, "C", 300_usd);
    AddAccount(49000, "D", 0_usd);
    // The profit of $300.00 from 30100 isn't posted yet, so opening the window first offers to do
    // that.
    User.Expect("Make automatic postings?", AnswerYes);
    WhenOpens<frmBackup>([](frmBackup& backup) {
        // While the backup runs, a colleague can't get in. Otherwise postings could change between
        // the backup and the close.
        EXPECT_FALSE(MultiUser().LockMe(QStringLiteral("M01S2F01B"), {}, {}, nullptr, QStringLiteral("BOB")));
        backup.Done();
    });
    frmGLPeriodEnd& window = OpenWindow<frmGLPeriodEnd>();
    Settle();
    EXPECT_EQ(Shown(window, "txtVerdict"), u"You can close the period.");
    Picture(window, "period-end");
    User.Expect("Currently open month has been changed to October, 2010");
    Click(window, "btnOK");
    EXPECT_EQ(Told, u"September, 2010 is closed.");
    // The income account starts October at zero, and its $300.00 has moved back to offset 1, which
    // is now September.
    EXPECT_EQ(Balance(30100), 0_usd);
    EXPECT_EQ(Balance(30100, 1), 300_usd);
    EXPECT_EQ(clsLock().RecordCount(), 0);
    ASSERT_EQ(Reports.Printed.size(), 2);
    EXPECT_TRUE(LineOf(Reports.Printed[1], "Total Balance sheet").endsWith("300.00           300.00"));
}

TEST_F(GLWindowsTest, WhatSpeaksAgainstClosingAMonthIsShown) {
    // Next year's September is not over on whatever day the test runs.
    const int year = QDate::currentDate().year() + 1;
    ControlInfo().CurrentlyOpenYear = short(year);
    ControlInfo().Save();
    AddAccount(10100, "D", 0_usd);
    // Invoice 78 is dated in October and must not be listed for September. The others show the
    // three kinds of wording: a new invoice, a correction and a deletion.
    for (const auto& [number, month, operation] : {std::tuple("77", 9, clsAPInvoice::Add),
                                                   {"78", 10, clsAPInvoice::Add},
                                                   {"79", 9, clsAPInvoice::Change},
                                                   {"80", 9, clsAPInvoice::Remove}}) {
        clsAPInvoice invoice;
        invoice.AddNew();
        invoice.Vendor = "ACE";
        invoice.Invoice = number;
        invoice.InvoiceDate = QDate(year, month, 30);
        invoice.Gross = 500_usd;
        invoice.Operation = operation;
        ASSERT_TRUE(invoice.Save());
    }
    clsARInvoice billed;
    billed.AddNew();
    billed.Customer = "12";
    billed.Invoice = "1001";
    billed.InvoiceDate = QDate(year, 9, 1);
    billed.Amount = 200_usd;
    ASSERT_TRUE(billed.Save());
    User.Expect(QStringLiteral("Do you wish to process again?\n\nThat closes September, %1.").arg(year),
                AnswerYes);
    WhenOpens<frmBackup>([](frmBackup& backup) { backup.Done(); });
    frmGLPeriodEnd& window = OpenWindow<frmGLPeriodEnd>();
    Settle();
    Picture(window, "period-end-doubts");
    EXPECT_EQ(Shown(window, "txtEarly"), QStringLiteral("September, %1 is not over yet.").arg(year));
    EXPECT_TRUE(
        Shown(window, "txtWaiting")
            .endsWith(u"Payables: invoice 77 of ACE, $500.00\nPayables: correction of invoice 79 of ACE\n"
                      u"Payables: deletion of invoice 80 of ACE\n"
                      u"Receivables: invoice 1001 of 12, $200.00"))
        << qPrintable(Shown(window, "txtWaiting"));
    const QLabel& waiting = Find<QLabel>(window, "txtWaiting");
    // The label must be as high as its wrapped text needs, or the last lines would be cut off.
    EXPECT_GE(waiting.height(), waiting.heightForWidth(waiting.width()));
    EXPECT_TRUE(Find(window, "btnOK").isEnabled());
    window.activateWindow(); // after the backup's
    Settle();
    // The doubts don't forbid closing, as btnOK is enabled, but Return must not do it: the window
    // goes away and the open month is still September.
    Press(Qt::Key_Return);
    EXPECT_TRUE(OpenWindows().isEmpty());
    EXPECT_EQ(ControlInfo().CurrentlyOpenMonth(), 9);
}

TEST_F(GLWindowsTest, ManyWaitingInvoicesLeaveRoomForTheHeading) {
    AddAccount(10100, "D", 0_usd);
    // 300 invoices, of which the window names the first 15, up to 115, and sums up the other 285
    // in one line.
    for (int number = 101; number <= 400; ++number) {
        clsAPInvoice invoice;
        invoice.AddNew();
        invoice.Vendor = "ACE";
        invoice.Invoice = QString::number(number);
        invoice.InvoiceDate = QDate(2010, 9, 30);
        ASSERT_TRUE(invoice.Save());
    }
    User.Expect(QStringLiteral("Do you wish to process again?"), AnswerYes);
    WhenOpens<frmBackup>([](frmBackup& backup) { backup.Done(); });
    frmGLPeriodEnd& window = OpenWindow<frmGLPeriodEnd>();
    Settle();
    const QString waiting = Shown(window, "txtWaiting");
    EXPECT_TRUE(waiting.endsWith(u"invoice 115 of ACE, $0.00\nand 285 more")) << qPrintable(waiting);
}
