/*
 * Plays a user at the vendor window, its pick list and the vendor reports: keys and clicks go in,
 * and what the widgets show, the messages raised and the records stored are compared with what is
 * expected. A message, or a handler for a window about to open, has to be announced before the
 * click or key that causes it. Vendor records pass through one static object, so a reference kept
 * from an earlier read shows the vendor read last.
 */
#include "Reports.h"
#include "TwoUsers.h"
#include "Windows.h"
#include "ap/Payables.h"
#include "ap/windows/frmAPVendor.h"
#include "shared/window/PickList.h"
#include "shared/window/ReportWindow.h"
#include "shell/windows/frmOverride.h"

namespace {

class VendorTest : public PayablesBooks<WindowTest> {
protected:
    VendorTest() {
        // These are set before a test opens its window. User[1] has type 2 besides its label, so
        // 5000 typed into fldUser2 is stored as $5,000.00. User[4] gets no label here.
        ControlInfo().APName[0] = "License";
        ControlInfo().APName[1] = "Credit limit";
        ControlInfo().APType[1] = 2;
        ControlInfo().APName[8] = "Agent's mobile";
        ControlInfo().Save();
    }
    // Reads into the one static record, so two names in a test may mean the same object: after
    // Stored("BOB"), a reference called ace holds BOB. Calling it again also refreshes such a
    // reference after the window has saved.
    static clsAPVendor& Stored(const char* code) {
        static clsAPVendor vendor;
        EXPECT_TRUE(vendor.Read("=", code)) << code;
        return vendor;
    }
};

} // namespace

TEST_F(VendorTest, AVendorIsTypedPageAfterPageAndKeepsWhatTheWindowDoesNotShow) {
    clsAPVendor& ace = Stored("ACE");
    ace.Hold = true;
    ace.UnpaidInvoices = true;
    ace.User[4] = "without a label";
    ace.DaysForPayment = 30;
    ace.Subcontractor(true);
    ace.Save();

    auto& window = OpenWindow<frmAPVendor>();
    // The code is put into its stored form while it is typed: capitals, and no hyphen.
    TypeIn(window, "fldVendor", "ac-e");
    EXPECT_EQ(Shown(window, "fldVendor"), u"ACE");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Focus()->objectName(), u"fldName");
    EXPECT_FALSE(Find(window, "btnSave").isEnabled());
    Type("Ace Lumber & Supply Company");
    TypeIn(window, "fldPhone", "9375550114");
    TypeIn(window, "fldUser2", "5000");
    Picture(window, QStringLiteral("vendor1"));
    EXPECT_EQ(Shown(window, "fldPhone"), FormatPhone(QStringLiteral("9375550114")));
    auto& tabs = Find<QTabWidget>(window, "");
    for (int page = 1; page < tabs.count(); ++page) {
        tabs.setCurrentIndex(page);
        Picture(window, QStringLiteral("vendor%1").arg(page + 1));
    }
    EXPECT_EQ(Shown(window, "lblName"), u"Ace Lumber & Supply Company");

    tabs.setCurrentIndex(2);
    EXPECT_EQ(Shown(window, "fldPaymentDays"), u"30");
    TypeIn(window, "fldPaymentDay", "45"); // chooses its option
    // Values beyond a field's range come back as its limit: day 45 as 31, 300 discount days as 255
    // and a rate of 150 as 100.00%.
    TypeIn(window, "fldDiscountDays", "300");
    TypeIn(window, "fldDiscountRate", "2");
    TypeIn(window, "fldRetainageRate", "150");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "optPaymentOn") + Shown(window, "fldPaymentDay"), u"Yes31");
    EXPECT_EQ(Shown(window, "fldDiscountDays"), u"255");
    EXPECT_EQ(Shown(window, "fldRetainageRate"), u"100.00%");
    // The option stays chosen with its day empty, so Save must refuse and put the focus where the
    // next Type supplies the 10.
    Find<QLineEdit>(window, "fldPaymentDay").clear();
    User.Expect("payments are due on some day of the month.  You must now enter the day.");
    Click(window, "btnSave");
    EXPECT_EQ(Focus()->objectName(), u"fldPaymentDay");
    Type("10");
    Click(window, "btnSave");
    EXPECT_EQ(Focus()->objectName(), u"fldVendor");
    Stored("ACE");
    EXPECT_EQ(ace.Name(), u"Ace Lumber & Supply Company");
    EXPECT_TRUE(ace.Hold() && ace.UnpaidInvoices() && ace.Subcontractor());
    EXPECT_EQ(ace.User[1](), u"$5,000.00");
    EXPECT_EQ(ace.User[4](), u"without a label");
    EXPECT_EQ(ace.DaysForPayment(), 0);
    EXPECT_EQ(ace.PaymentDue(), 10);
    EXPECT_EQ(ace.DaysForDiscount(), 255);

    TypeIn(window, "fldVendor", "12");
    Press(Qt::Key_Tab);
    Type("bob");
    User.Expect("That vendor name has already been used by vendor BOB.\nPlease choose");
    Click(window, "btnSave");
    Type("Twelve Oaks");
    Click(window, "btnSave");
    // A code of digits is stored right-aligned in six places, so 12 is read with four blanks
    // before it. M is what a vendor saved without a choice of type gets.
    EXPECT_EQ(Stored("    12").Type(), u"M");
}

TEST_F(VendorTest, AVendorIsPickedFromTheListByCodeOrName) {
    auto& window = OpenWindow<frmAPVendor>();
    // The handler is set up first because F2 opens the list; inside it, b leads to BOB and Return
    // hands the code back to the window.
    WhenOpens<PickList>([](PickList& list) {
        EXPECT_EQ(list.windowTitle(), u"Accounts Payable Vendors");
        Picture(list, "pickvendor");
        Type("b");
        Press(Qt::Key_Return);
    });
    Click(window, "fldVendor");
    Press(Qt::Key_F2);
    EXPECT_EQ(Shown(window, "fldVendor"), u"BOB");
    EXPECT_EQ(Focus()->objectName(), u"fldName");
}

TEST_F(VendorTest, AVendorWithOpenBusinessStaysOnFile) {
    AddInvoice("ACE", "1", clsAPInvoice::Processed);
    AddInvoice("BOB", "1", clsAPInvoice::Pending);
    AddCheck(1, "CAL", 10_usd);
    AddVendor("CAL");
    auto& window = OpenWindow<frmAPVendor>();
    const auto remove = [&](const char* vendor) {
        TypeIn(window, "fldVendor", QString::fromLatin1(vendor));
        Press(Qt::Key_Tab);
        Click(window, "btnDelete");
    };
    User.Expect("There are unpaid or partially paid invoices for this Vendor.  It cannot be deleted.");
    remove("ACE");
    Click(window, "btnCancel");
    User.Expect("There are invoice transactions waiting to be processed for this Vendor.");
    remove("BOB");
    Click(window, "btnCancel");
    clsAPInvoice invoice; // paid but for its retainage
    ASSERT_TRUE(invoice.Read("=", "ACE", "1", clsAPInvoice::Processed));
    // With Paid set the first obstacle is gone, and the 10.00 of retainage now holds the vendor.
    invoice.Paid = true;
    invoice.RetainageAmount = 10_usd;
    invoice.Save();
    User.Expect("Retainage is still owed to this Vendor.");
    remove("ACE");
    Click(window, "btnCancel");
    // A year later 2010 lies in the past, so the check to CAL brings up the 1099 question. Both
    // questions are answered yes and the override window is passed before the record goes.
    ControlInfo().CompanyDate = ControlInfo().SysDate().addYears(1);
    User.Expect("until you print a 1099 for 2010.", AnswerYes);
    User.Expect("Delete this Vendor?", AnswerYes);
    WhenOpens<frmOverride>([](frmOverride& override) { override.Done(); });
    remove("CAL");
    EXPECT_FALSE(clsAPVendor().Read("=", "CAL"));
}

TEST_F(VendorTest, PurchasesAreMadeAnewWithoutLosingWhatWasTyped) {
    ControlInfo().CurrentPurchasingYear = 2010;
    ControlInfo().Save();
    AddCheck(1, "ACE", 700_usd);
    BusyColleague ann;
    auto& window = OpenWindow<frmAPVendor>();
    TypeIn(window, "fldVendor", "ACE");
    Press(Qt::Key_Tab);
    Type("Ace Lumber");
    Find<QTabWidget>(window, "").setCurrentIndex(2);
    // What was paid before the firm began here is typed, and no check backs it.
    clsAPVendor& bob = Stored("BOB");
    bob.PurchasesLastYear = 80_usd;
    bob.Save();
    // The typed 9,700.00 isn't saved yet, but the question has to name it, with the 700.00 that
    // checks account for.
    TypeIn(window, "fldThisYear", "9700");
    User.Expect(", this year: $9,700.00 becomes $700.00\nBOB BOB, last year: $80.00 becomes $0.00", AnswerNo);
    Click(window, "btnResetPurchases");
    EXPECT_EQ(Shown(window, "fldThisYear"), u"$9,700.00");
    EXPECT_EQ(Stored("BOB").PurchasesLastYear(), 80_usd);
    // The function passed along runs while the question is open, so the colleague's report starts
    // between asking and writing. The next one ends it, which lets the following click through.
    User.Expect("will be lower", AnswerYes, [&] { ann.Reports(); });
    User.Expect(InUse, AnswerCancel, [&] { ann.Ends(); });
    Click(window, "btnResetPurchases");
    EXPECT_EQ(Shown(window, "fldThisYear"), u"$9,700.00");
    User.Expect("will be lower", AnswerYes);
    Click(window, "btnResetPurchases");
    EXPECT_EQ(Stored("BOB").PurchasesLastYear(), 0_usd);
    // The figures now agree with the checks, so a plain notice takes the place of the question.
    User.Expect("to each vendor.\n\nChecks removed", AnswerOK);
    Click(window, "btnResetPurchases");
    EXPECT_EQ(Shown(window, "fldThisYear"), u"$700.00");
    clsAPVendor& ace = Stored("ACE");
    ace.PurchasesThisYear.Add(50_usd); // a check run, meanwhile
    ace.Save();
    // The window still shows 700.00. Saving must write the new name without putting that figure
    // back over the 750.00 now stored.
    Click(window, "btnSave");
    EXPECT_EQ(Stored("ACE").Name(), u"Ace Lumber");
    EXPECT_EQ(ace.PurchasesThisYear(), 750_usd);
}

TEST_F(VendorTest, ReportsTakeTheVendorsChosen) {
    clsAPVendor& ace = Stored("ACE");
    ace.Subcontractor(true);
    ace.Gets1099 = true;
    ace.PurchasesThisYear = 700_usd;
    ace.FedID = "37-1234567";
    ace.Contact = "Rita Gomez";
    ace.User[0] = "IL-4711";
    ace.Save();
    Stored("BOB").Subcontractor(false);
    // ace and Stored("BOB") are the same record, so this saves BOB; ACE was saved above.
    ace.Save();
    ReportTray tray;
    CommandOf(QStringLiteral("mnuAPVendorList"))();
    Window* list = OpenWindows().last();
    Picture(*list, QStringLiteral("vendorlist"));
    // Yields an empty string when the click made no new report, so a refused preview isn't
    // mistaken for the one before.
    const auto preview = [&](Window* window) {
        const qsizetype before = tray.Shown.size();
        Click(*window, "btnPreview");
        return tray.Shown.size() > before ? tray.Shown.last() : QString();
    };
    EXPECT_TRUE(preview(list).contains(u"BOB"));
    Click(*list, "chk1099");
    Click(*list, "chkOver600");
    Click(*list, "chkContact");
    AddCheck(1001, "ACE", 100_usd, {2011, 1, 5}); // the year 2010 isn't ended yet
    // The check of January 2011 is counted in the 700.00 of the year still open, so 600.00 is left
    // for 2010. That amount still passes chkOver600 when the box is checked again below.
    Click(*list, "chkOver600");
    const QString all = preview(list);
    EXPECT_TRUE(all.contains(u"Payments 2010") && all.contains(u"Payments 2009") && all.contains(u"600.00") &&
                !all.contains(u"700.00"))
        << qPrintable(all);
    Click(*list, "chkOver600");
    const QString over600 = preview(list);
    EXPECT_TRUE(over600.contains(u"37-1234567") && over600.contains(u"Rita Gomez") &&
                !over600.contains(u"Fax") && !over600.contains(u"BOB"))
        << qPrintable(over600);
    Click(*list, "chkSubcontractors"); // material suppliers get no 1099 condition
    EXPECT_TRUE(preview(list).contains(u"BOB"));
    EXPECT_FALSE(Find(*list, "chkOver600").isEnabled());
    Click(*list, "chkMaterial");
    User.Expect("You must check either material suppliers, subcontractors, or both.");
    EXPECT_EQ(preview(list), QString());

    CommandOf(QStringLiteral("mnuAPVendorInformation"))();
    Window* information = OpenWindows().last();
    Picture(*information, QStringLiteral("vendorinformation"));
    Find<RangeButton>(*information, "btnVendors").SetList(QStringLiteral("A-B"));
    EXPECT_TRUE(preview(information).contains(QRegularExpression(QStringLiteral("License +IL-4711"))))
        << qPrintable(tray.Shown.last());
}
