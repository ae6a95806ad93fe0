#include "Windows.h"
#include "ar/Receivables.h"
#include "ar/windows/frmARCustomer.h"
#include "jc/clsJCJob.h"
#include "shared/window/PickList.h"
#include "shell/windows/frmOverride.h"

namespace {

class CustomerTest : public Receivables<WindowTest> {
protected:
    CustomerTest() {
        ControlInfo().ARName[0] = "Salesman";
        ControlInfo().ARName[5] = "Credit limit";
        ControlInfo().ARType[5] = 2;
        ControlInfo().Save();
        clsJCJob job;
        job.AddNew();
        job.Job = "200";
        job.Name = "Harper Kitchen";
        job.PurchaserName = "Linda Harper";
        job.PurchaserCity = "Springfield";
        EXPECT_TRUE(job.Save());
    }
    static clsARCustomer& Stored(const char* code) {
        static clsARCustomer customer;
        EXPECT_TRUE(customer.Read("=", code)) << code;
        return customer;
    }
};

} // namespace

TEST_F(CustomerTest, ANewCustomerIsTheJobsPurchaserAndNeedsTerms) {
    auto& window = OpenWindow<frmARCustomer>();
    TypeIn(window, "fldCustomer", "harp");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Focus()->objectName(), u"fldJob");
    User.Expect("This Job is not on file.");
    Type("999");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldJob"), QString());
    Type("200");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldName"), u"Linda Harper");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Focus()->objectName(), u"fldAddress1"); // not on the next page
    TypeIn(window, "fldZip", "012345678");
    TypeIn(window, "fldPhone", "2175550114");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldZip"), u"01234-5678");
    Picture(window, QStringLiteral("customer1"));
    User.Expect("You must now enter the number of days.");
    Click(window, "btnSave");
    EXPECT_EQ(Focus()->objectName(), u"fldPaymentDays");
    Type("400");
    TypeIn(window, "fldUser6", "5000");
    TypeIn(window, "fldNote1", "Leave invoices at the site office");
    Picture(window, QStringLiteral("customer2"));
    Click(window, "btnSave");
    EXPECT_EQ(Focus()->objectName(), u"fldCustomer");
    Stored("HARP");
    EXPECT_EQ(Stored("HARP").DueIn(), 255);
    EXPECT_EQ(Stored("HARP").City(), u"Springfield");
    EXPECT_EQ(Stored("HARP").User[5](), u"$5,000.00");
}

TEST_F(CustomerTest, AChangeKeepsWhatTheWindowDoesNotShow) {
    clsARCustomer& stored = Stored("12");
    stored.LastInvoiceNumber = "1007";
    stored.User[9] = "without a label";
    stored.DueIn = 30;
    stored.Save();
    auto& window = OpenWindow<frmARCustomer>();
    WhenOpens<PickList>([](PickList& list) {
        EXPECT_EQ(list.windowTitle(), u"Accounts Receivable Customers");
        Picture(list, "pickcustomer");
        Press(Qt::Key_Return);
    });
    Click(window, "fldCustomer");
    Press(Qt::Key_F2);
    TypeIn(window, "fldJob", "200"); // the name stays
    Press(Qt::Key_Tab);
    Find<QTabWidget>(window, "").setCurrentIndex(1);
    EXPECT_EQ(Shown(window, "fldPaymentDays"), u"30");
    TypeIn(window, "fldPaymentDay", "45");
    Click(window, "btnSave");
    Stored("12");
    EXPECT_EQ(stored.Name(), u"Customer 12");
    EXPECT_EQ(stored.City(), QString());
    EXPECT_EQ(stored.DueIn(), 0);
    EXPECT_EQ(stored.DueOn(), 31);
    EXPECT_EQ(stored.LastInvoiceNumber(), u"1007");
    EXPECT_EQ(stored.User[9](), u"without a label");
}

TEST_F(CustomerTest, ACustomerWhoOwesStaysOnFile) {
    clsARInvoice invoice;
    Begin(invoice, "1001", clsARInvoice::ProcessedCopy);
    ASSERT_TRUE(invoice.Save());
    auto& window = OpenWindow<frmARCustomer>();
    TypeIn(window, "fldCustomer", "12");
    Press(Qt::Key_Tab);
    User.Expect("There are unpaid or partially paid invoices for this Customer.  It cannot be deleted.");
    Click(window, "btnDelete");
    invoice.Paid = true;
    ASSERT_TRUE(invoice.Save());
    invoice.RetainageRate = 10;
    ASSERT_TRUE(invoice.Save());
    User.Expect("Delete this Customer?\n\nPaid invoices still show retainage of $100.00", AnswerYes);
    WhenOpens<frmOverride>([](frmOverride& override) { override.Done(); });
    Click(window, "btnDelete");
    EXPECT_FALSE(clsARCustomer().Read("=", "12"));
    EXPECT_EQ(clsARInvoice().RecordCount(), 1);
}
