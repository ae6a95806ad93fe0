/*
 * Opens report windows on vendor invoices by their menu items, sets their choices by clicks and
 * typing, and compares chosen lines of the text that Preview puts into the report tray. The
 * fixture's constructor builds one small set of books with a paid invoice, an overdue one and one
 * with retainage, and the expected totals are sums of their amounts. A window stays open from one
 * preview to the next and its check boxes toggle, so a later click may undo an earlier one and the
 * order of clicks within a test matters.
 */
#include "Reports.h"
#include "TwoUsers.h"
#include "Windows.h"
#include "ap/APCheckChanges.h"
#include "ap/Checks.h"
#include "gl/InvoiceMonths.h"
#include "shared/window/ReportWindow.h"

namespace {

// The lines of a report that begin with one of these words, their blanks drawn together.
QStringList Lines(const QString& report, const QStringList& beginnings) {
    // Blanks are drawn together so that expectations do not depend on column widths. Matches come
    // in the order of the report, not of the beginnings. A line that fits two beginnings would be
    // listed twice, so pass words that do not start one another.
    QStringList found;
    for (const QString& line : report.split(u'\n')) {
        const QString text = line.simplified();
        for (const QString& beginning : beginnings)
            if (text.startsWith(beginning)) found << text;
    }
    return found;
}

// The sums behind the expectations: 4711 is 1,000.00 less 20.00 discount and 980.00 paid, balance
// 0.00; 4712 has 70.00 open; 17 is 500.00 less 50.00 retainage, 450.00 open. Together that is
// 1,570.00 gross and 520.00 open.
class APJournals : public CheckRunBooks<WindowTest> {
protected:
    // ACE, a supplier: 4711 paid by check 1001 on October 2nd with the discount, 4712 open, due in July.
    // BOB, a subcontractor: 17 with retainage.
    APJournals() {
        SetType("ACE", "M");
        SetType("BOB", "S");
        // 4711 is split into 600.00 on job 1 and 400.00 on job 2, which the job filter of the
        // first test relies on.
        Bill("ACE", "4711", {{600_usd, "1"}, {400_usd, "2"}}, 20_usd, {2010, 10, 31});
        Bill("ACE", "4712", {{70_usd, "2"}});
        Bill("BOB", "17", {{450_usd, "1"}});
        Change("ACE", "4712", [](clsAPInvoice& invoice) { invoice.PayDate = QDate(2010, 7, 31); });
        // The bill was entered with a single line of 450.00. A gross of 500.00 less 50.00 held
        // back still leaves 450.00 payable, so header and line agree.
        Change("BOB", "17", [](clsAPInvoice& invoice) {
            invoice.Gross = 500_usd;
            invoice.RetainageAmount = 50_usd;
        });
        for (const char* number : {"4711", "4712"})
            Change("ACE", number, [](clsAPInvoice& invoice) { invoice.DateProcessed = QDate(2010, 9, 1); });
        Change("BOB", "17", [](clsAPInvoice& invoice) { invoice.DateProcessed = QDate(2010, 10, 1); });
        // October 2nd is before the discount's last day, October 31st, so the check is for
        // 1,000.00 - 20.00 = 980.00.
        EXPECT_TRUE(RunOf({{"ACE", "4711", APCheckRun::Pay}}, {2010, 10, 2}).Process());
    }
    static void SetType(const char* code, const char* type) {
        clsAPVendor vendor;
        vendor.Read("=", code);
        vendor.Type = type;
        vendor.Save();
    }
    // The allocation has to come after the change and before the save, or the lines would be
    // stored with their shares of the old header amounts.
    static void Change(const char* vendor, const char* number,
                       const std::function<void(clsAPInvoice&)>& change) {
        clsAPInvoice& invoice = Stored(vendor, number);
        change(invoice);
        invoice.AllocateLineAdjustments();
        invoice.SaveWhole();
    }
    // Takes the last window in the list as the new one, so it relies on the command opening a
    // window and adding it at the end.
    static Window& Open(const char* item) {
        CommandOf(QString::fromLatin1(item))();
        Settle();
        return *OpenWindows().last();
    }
    // Expects exactly one new report from the click. If none came, value() gives an empty string
    // instead of reading past the end, and the test goes on with that.
    QString Preview(QWidget& window) {
        const qsizetype before = Tray.Shown.size();
        Click(window, "btnPreview");
        EXPECT_EQ(Tray.Shown.size(), before + 1);
        return Tray.Shown.value(before);
    }
    ReportTray Tray;
};

} // namespace

TEST_F(APJournals, TheJournalHasFourLayouts) {
    Window& window = Open("mnuAPJournal");
    ColleagueMovesProcessingDate({2010, 9, 15});
    const QStringList totals{QStringLiteral("Total"), QStringLiteral("ACE"), QStringLiteral("BOB"),
                             QStringLiteral("All")};
    EXPECT_EQ(Lines(Preview(window), {QStringLiteral("4711"), QStringLiteral("All")}),
              QStringList({QStringLiteral("4711 08/31/2010 10/02/2010 Lumber 1,000.00 0.00 0.00 20.00 980.00 "
                                          "0.00"),
                           QStringLiteral("All vendors 1,570.00 50.00 0.00 20.00 980.00 520.00")}));
    Click(window, "rbnSummary");
    Click(window, "chkAging");
    // Paid and unpaid are both checked at first, so this click leaves out 4711. Of the rest, 4712
    // was due on July 31st, 46 days before September 15th, and stands in the third column after
    // the total, while BOB's 450.00 stands in the first.
    Click(window, "chkPaid");
    EXPECT_EQ(Lines(Preview(window), totals),
              QStringList({QStringLiteral("ACE ACE 70.00 0.00 0.00 70.00 0.00 0.00"),
                           QStringLiteral("BOB BOB 450.00 450.00 0.00 0.00 0.00 0.00"),
                           QStringLiteral("All vendors 520.00 450.00 0.00 70.00 0.00 0.00")}));
    Click(window, "chkAging");
    // Unchecks the vendors of type M, here ACE, so that BOB's invoice alone makes the total.
    Click(window, "chkMaterial");
    EXPECT_EQ(Lines(Preview(window), totals),
              QStringList({QStringLiteral("BOB BOB 500.00 50.00 0.00 0.00 0.00 450.00"),
                           QStringLiteral("All vendors 500.00 50.00 0.00 0.00 0.00 450.00")}));

    Click(window, "chkMaterial");
    Click(window, "chkPaid");
    Click(window, "rbnDetailed");
    Click(window, "chkLines");
    Click(window, "chkLinePayments");
    // Job 1 has 600.00 of the 1,000.00 on 4711, so payment and discount appear by that share:
    // 980.00 x 0.6 = 588.00 and 20.00 x 0.6 = 12.00. The total adds BOB's line: 600.00 + 450.00 =
    // 1,050.00.
    Find<RangeButton>(window, "btnJobs").SetList(QStringLiteral("1"));
    const QString detail = Preview(window);
    EXPECT_EQ(Lines(detail, {QStringLiteral("Invoice 4711,"), QStringLiteral("paid by"), totals.last()}),
              QStringList({QStringLiteral("paid by check 1001: 588.00 discount 12.00"),
                           QStringLiteral("Invoice 4711, balance 0.00 600.00 600.00 12.00 588.00"),
                           QStringLiteral("All vendors 1,050.00 1,050.00 12.00 588.00")}))
        << detail.toStdString();
    EXPECT_FALSE(detail.contains(u"Classes"));
    Click(window, "chkClass0");
    Click(window, "chkClass4");
    Click(window, "chkClass5");
    EXPECT_TRUE(Preview(window).contains(u"Classes Material, Subcontract, Equipment"));
    // Unchecks the classes again, so that the next preview is not limited to them.
    for (const char* box : {"chkClass0", "chkClass4", "chkClass5"}) Click(window, box);

    APCheckChanges older; // as checks of older books are numbered
    older.Corrections = {{{1001, QStringLiteral("ACE"), {2010, 10, 2}, 980_usd}, -1, {2010, 10, 2}, true}};
    ASSERT_TRUE(older.Process());
    const QString renumbered = Preview(window);
    // A payment has to follow its line even when the check number is negative. As indexOf gives -1
    // for text it does not find, this also fails when the payment is not printed.
    EXPECT_GT(renumbered.indexOf(u"paid by check -1"), renumbered.indexOf(u" 600.00")) << "below the line";
}

TEST_F(APJournals, TheJournalTellsWhatItLacksAndWhatTheLedgerHas) {
    clsAPVendor vendor;
    vendor.Read("=", "BOB");
    clsAPInvoice bill;
    bill.Begin(vendor, QStringLiteral("NEW"));
    bill.Lines.Add().Line = 1;
    bill.SaveWhole();
    clsAPInvoice& paid = Stored("ACE", "4711");
    paid.MakePending(clsAPInvoice::Remove);
    paid.SaveWhole();
    clsAPInvoice& moved = Stored("BOB", "17");
    moved.MakePending(clsAPInvoice::Change);
    moved.Lines().front().Account = 50200;
    moved.SaveWhole();
    Change("ACE", "4712", [](clsAPInvoice& invoice) {
        invoice.DiscountAmount = 7_usd;
        invoice.DiscountExpires = QDate(2010, 12, 31);
    });
    Window& window = Open("mnuAPJournal");
    const QStringList notes{QStringLiteral("Not included"), QStringLiteral("Balance before")};
    const QString ledger = QStringLiteral(
        "Balance before discounts not taken yet, as in the General Ledger 520.00"); // 513.00 with them
    const auto expect = [&](const QString& lacking) {
        EXPECT_EQ(Lines(Preview(window), notes), QStringList({lacking, ledger}));
    };
    // Three invoices wait: BOB's new bill, the removal of the paid 4711 and the change of 17,
    // which just moves a line to another account. Without lines in the report that last one is not
    // counted.
    expect(QStringLiteral("Not included: unprocessed bills (2)"));
    Click(window, "chkLines");
    EXPECT_EQ(Lines(Preview(window), notes),
              QStringList(QStringLiteral("Not included: unprocessed bills (3)")));
    Click(window, "rbnSummary");
    // Without paid invoices the removal of 4711 drops out as well, and the new bill is left.
    Click(window, "chkPaid");
    expect(QStringLiteral("Not included: unprocessed bills (1)"));
    Click(window, "chkAging");
    expect(QStringLiteral("Not included: unprocessed bills (1)"));
    // The new bill is BOB's, so for ACE nothing is lacking and the balance is that of 4712.
    Find<RangeButton>(window, "btnVendors").SetList(QStringLiteral("ACE"));
    EXPECT_EQ(Lines(Preview(window), notes),
              QStringList(
                  QStringLiteral("Balance before discounts not taken yet, as in the General Ledger 70.00")));
}

TEST_F(APJournals, TheJournalRefusesEmptyChoices) {
    Window& window = Open("mnuAPJournal");
    Click(window, "chkPaid");
    Click(window, "chkUnpaid");
    // A message has to be announced before the click, because it appears while the click is being
    // handled.
    User.Expect("You must check either paid invoices, unpaid, or both.");
    Click(window, "btnPreview");
    // One of the two boxes is enough, so the next preview gets as far as the dates, September 10th
    // to September 5th.
    Click(window, "chkPaid");
    TypeIn(window, "DiscountFrom", QStringLiteral("091010"));
    TypeIn(window, "DiscountTo", QStringLiteral("090510"));
    User.Expect("You chose a range of discount expiration dates that ends before it begins.");
    Click(window, "btnPreview");
    EXPECT_TRUE(Tray.Shown.isEmpty());
}

TEST_F(APJournals, TheReconciliationShowsWhatWasOpenAtTheEndOfTheMonth) {
    NoteInvoicePosting("AP", Stored("BOB", "17").Vendor(), Stored("BOB", "17").Invoice(), {2010, 10, 1},
                       450_usd, {});
    // The correction gives 4712 a processing date in October, yet September must still show it:
    // 1,000.00 + 70.00 = 1,070.00. Invoice 17, posted on October 1st, is not in that sum.
    Change("ACE", "4712",
           [](clsAPInvoice& invoice) { invoice.DateProcessed = QDate(2010, 10, 5); }); // corrected
    Window& window = Open("mnuAPRecJournal");
    TypeIn(window, "cboMonth", QStringLiteral("xyz"));
    User.Expect("Invalid specified month.");
    Press(Qt::Key_Tab);
    TypeIn(window, "cboMonth", QStringLiteral("Sept"));
    Press(Qt::Key_Tab);
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "cboMonth"), u"September");
    EXPECT_TRUE(Shown(window, "lblPeriod").endsWith(u"September 30, 2010"));
    const QStringList total{QStringLiteral("All")};
    const QString expected = QStringLiteral("All vendors 1,070.00 0.00 1,070.00");
    EXPECT_EQ(Lines(Preview(window), total), QStringList(expected)) << "paid only in October";
    Click(window, "rbnContent1");
    EXPECT_EQ(Lines(Preview(window), total), QStringList(expected));
    Click(window, "chkLines");
    EXPECT_EQ(Lines(Preview(window), {QStringLiteral("Invoice 4711,")}),
              QStringList(QStringLiteral("Invoice 4711, payable 1,000.00 1,000.00 0.00 1,000.00")));
    // At the end of October 4711 is paid and 17 is posted, which leaves 70.00 + 450.00 = 520.00.
    TypeIn(window, "cboMonth", QStringLiteral("10"));
    Click(window, "rbnContent0");
    EXPECT_EQ(Lines(Preview(window), total), QStringList(QStringLiteral("All vendors 520.00 0.00 520.00")));

    NoteConvertedInvoice("AP", QStringLiteral("ACE"), QStringLiteral("4711"));
    // September 30th is before the October 2nd named in the note and October 31st is after it, so
    // the note belongs to September alone. No Tab follows the typing: the click on Preview has to
    // take over the month.
    for (const auto& [month, isNoted] : {std::pair("10", false), {"9", true}}) {
        TypeIn(window, "cboMonth", QLatin1String(month));
        EXPECT_EQ(Preview(window).contains(u"older books are shown as they stood on 10/02/2010"), isNoted);
    }
}

TEST_F(APJournals, RetainageAndInsuranceCountProcessedInvoicesOnly) {
    // Invoice 99 stays pending with a line of 90.00 and 10.00 retainage. If a report counted it,
    // the totals below would exceed those of invoice 17.
    AddInvoice("BOB", "99", clsAPInvoice::Pending);
    clsAPInvoice added;
    added.Read("=", "BOB", "99", clsAPInvoice::Pending);
    added.Operation = "0";
    added.Save();
    AddLine("BOB", "99", 1, 90_usd, clsAPInvoice::Pending);
    clsAPLine waiting;
    waiting.Read("=", "BOB", "99", clsAPInvoice::Pending, 1);
    waiting.RetainageAmount = 10_usd;
    waiting.Save();
    clsAPVendor vendor;
    vendor.Read("=", "BOB");
    vendor.WCPremiumRate = 10;
    vendor.WCLaborPercentage = 50;
    vendor.GLIPremiumRate = 2;
    vendor.Save();
    const QStringList total(QStringLiteral("All vendors"));

    Window& retainage = Open("mnuAPRetainageReport");
    EXPECT_EQ(Lines(Preview(retainage), total), QStringList(QStringLiteral("All vendors 500.00 50.00")));
    Click(retainage, "rbnOrder1");
    EXPECT_EQ(Lines(Preview(retainage), {QStringLiteral("All jobs")}),
              QStringList(QStringLiteral("All jobs 500.00 50.00")));
    Window &workersComp = Open("mnuAPWCAnalysis"), &liability = Open("mnuAPGLIAnalysis");
    // Half of 450.00 is labor, 225.00, and 10 % of that is 22.50. The liability report takes 2 %
    // of the full 450.00, which is 9.00.
    EXPECT_EQ(Lines(Preview(workersComp), total),
              QStringList(QStringLiteral("All vendors 450.00 225.00 225.00 22.50 0.00")));
    EXPECT_EQ(Lines(Preview(liability), total),
              QStringList(QStringLiteral("All vendors 450.00 450.00 9.00 0.00")));
    // Valid certificates bring the liability figures to zero. The workers' compensation figures
    // stay, and their last column now shows the 9.00 set on the invoice.
    vendor.WorkersCompCertificateExpires = vendor.GeneralLiabInsuranceExpires = QDate(2030, 1, 1); // renewed
    vendor.Save();
    Change("BOB", "17", [](clsAPInvoice& invoice) { invoice.WorkersComp = 9_usd; });
    EXPECT_EQ(Lines(Preview(workersComp), total),
              QStringList(QStringLiteral("All vendors 450.00 225.00 225.00 22.50 9.00")));
    EXPECT_EQ(Lines(Preview(liability), total),
              QStringList(QStringLiteral("All vendors 450.00 0.00 0.00 0.00")));
    // Here the pending invoice is what counts, with its line of 90.00.
    EXPECT_EQ(Lines(Preview(Open("mnuAPNewItemsReport")), {QStringLiteral("Total Added")}),
              QStringList(QStringLiteral("Total Added 90.00 0.00 0.00 0.00")));
}
