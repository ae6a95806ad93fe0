#include "Hurried.h"
#include "Reports.h"
#include "Windows.h"
#include "ap/Payables.h"

namespace {

class APHousekeeping : public PayablesBooks<WindowTest> {
protected:
    APHousekeeping() {
        clsAPVendor vendor;
        vendor.Read("=", "ACE");
        vendor.GLIWithheldThisYear = 25_usd;
        vendor.Save();
    }
    static Money Withheld() {
        clsAPVendor vendor;
        vendor.Read("=", "ACE");
        return vendor.GLIWithheldThisYear();
    }
    static Window& Open(const char* item) {
        CommandOf(QString::fromLatin1(item))();
        Settle();
        return *OpenWindows().last();
    }
};

class BrokenPrinter : public ReportDevice {
public:
    BrokenPrinter() { SetReportDevice(this); }
    ~BrokenPrinter() override { SetReportDevice(nullptr); }
    void Preview(const std::shared_ptr<const ReportPages>&) override {}
    bool Print(const std::shared_ptr<const ReportPages>&, bool) override { return false; }
};

} // namespace

TEST_F(APHousekeeping, InsuranceTotalsAreResetOnlyAfterTheirReport) {
    Window& window = Open("mnuAPInsuranceYearEnd");
    Picture(window, QStringLiteral("frmAPInsuranceYearEnd"));
    {
        BrokenPrinter printer;
        Click(window, "btnPrint");
    }
    EXPECT_EQ(Withheld(), 25_usd);
    ReportTray tray;
    Click(window, "btnPrint");
    ASSERT_EQ(tray.Printed.size(), 1);
    EXPECT_TRUE(tray.Printed[0].contains(u"ACE") && !tray.Printed[0].contains(u"BOB"));
    EXPECT_EQ(Withheld(), 0_usd);
    EXPECT_TRUE(OpenWindows().isEmpty());
}

TEST_F(APHousekeeping, PaidItemsStayForHalfAYear) {
    Window& window = Open("mnuRemoveAP");
    EXPECT_EQ(Shown(window, "dcDate"), u"03/15/2010");
    Picture(window, QStringLiteral("frmRemoveAPPaidItems"));
    TypeIn(window, "dcDate", QStringLiteral("032010"));
    User.Expect("less than six months old.");
    Click(window, "btnOK");
    TypeIn(window, "dcDate", QStringLiteral("031910"));
    User.Expect("paid on or before 03/19/2010");
    User.Expect("0 invoices removed.");
    Click(window, "btnOK");
}

TEST_F(APHousekeeping, RetainageIsSettledAfterAQuestion) {
    Window& window = Open("mnuAPRetainage");
    Picture(window, QStringLiteral("frmAPProcessRetainage"));
    AddInvoice("ACE", "1");
    for (const char* action : {"rbnRelease0", "rbnRelease1"}) {
        Click(window, action);
        User.Expect("No retainage is outstanding");
        Click(window, "btnOK");
    }
    clsAPInvoice invoice;
    invoice.Read("=", "ACE", "1", clsAPInvoice::Processed);
    invoice.RetainageAmount = 10_usd;
    invoice.Save();
    AddLine("ACE", "1", 1, 90_usd);
    clsAPLine line;
    line.Read("=", "ACE", "1", clsAPInvoice::Processed, 1);
    line.Job = "7";
    line.RetainageAmount = 10_usd;
    line.Save();
    {
        const Hurried enter;
        Click(window, "btnOK");
        ASSERT_EQ(enter.Asked.size(), 1);
        EXPECT_TRUE(enter.Asked[0].endsWith(u"The vendors lose $10.00.")) << qPrintable(enter.Asked[0]);
    }
    Click(window, "rbnRelease0");
    const QString question = QStringLiteral(
        "You intend to release all outstanding retainage for all Vendors, and all jobs. Do you wish to");
    User.Expect("$10.00 becomes payable.", AnswerNo);
    Click(window, "btnOK");
    User.Expect(question, AnswerYes);
    User.Expect("created 1 transactions.");
    Click(window, "btnOK");
    EXPECT_TRUE(OpenWindows().isEmpty());
}
