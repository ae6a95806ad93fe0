#include "ap/PrintAPCheck.h"
#include "FullDisk.h"
#include "Payables.h"
#include "Reports.h"
#include "shared/Settings.h"
#include "shared/data/Files.h"

namespace {

// Takes the sheets themselves, and may have no paper.
class Printer : public ReportDevice {
public:
    // The device is registered for the lifetime of this object and taken out again on destruction,
    // so that no pointer to a destroyed printer is left behind.
    Printer() { SetReportDevice(this); }
    ~Printer() override { SetReportDevice(nullptr); }
    void Preview(const std::shared_ptr<const ReportPages>&) override {}
    bool Print(const std::shared_ptr<const ReportPages>& report, bool) override {
        // Holding the shared pointer keeps the pages alive after printing, so a test can still
        // look into them. Without paper nothing is kept and the caller is told of the failure.
        if (HasPaper) Sheets.append(report);
        return HasPaper;
    }
    bool HasPaper = true;
    QList<std::shared_ptr<const ReportPages>> Sheets;
};

class PrintAPCheckTest : public PayablesTest {
protected:
    PrintAPCheckTest() {
        clsAPVendor vendor;
        vendor.Read("=", "ACE");
        vendor.Name = "Ace Lumber";
        vendor.City = "Dayton";
        vendor.State = "OH";
        vendor.Zip = "45402";
        vendor.Save();
        AddCheck(1001, "ACE", 5432.10_usd);
    }
    // Saves an invoice of 6,000.00 gross and a payment on it by check 1001. The description is
    // long on purpose: one test checks that it is cut before the next column.
    void Pay(const QString& number, Money amount, int type = clsAPInvoice::Processed) {
        clsAPInvoice invoice;
        invoice.AddNew();
        invoice.Vendor = "ACE";
        invoice.Invoice = number;
        invoice.InvType = quint8(type);
        invoice.InvoiceDate = QDate(2010, 8, 31);
        invoice.Description = "Framing lumber, studs and joists for both houses on";
        invoice.Gross = 6000_usd;
        EXPECT_TRUE(invoice.Save());
        AddPayment("ACE", number.toLatin1().constData(), 1001, amount, type);
    }
    bool Printed() const {
        clsAPCheck check;
        return check.Read("=", 1001) && check.Printed();
    }

    // What the check's stub and the list of its invoices say
    std::pair<QString, QString> StubAndList() {
        // The check goes first and the list second, which is why the stub is the first sheet and
        // the list the last. Runs of blanks and line breaks are reduced to one blank, so a table
        // row can be compared as plain text.
        EXPECT_TRUE(PrintAPCheck(1001, Overflow));
        PrintInvoicesPaid({1001});
        EXPECT_EQ(Paper.Sheets.size(), 2);
        return {Paper.Sheets.first()->PlainText().simplified(),
                Paper.Sheets.last()->PlainText().simplified()};
    }

    Printer Paper;
    bool Overflow = false;
};

} // namespace

TEST_F(PrintAPCheckTest, AStubShowsWhatTheCheckPays) {
    // Only 77 and 80 belong on the stub: 78 was paid nothing and 79 is still pending. The 5.00 on
    // invoice 77 by check 1002 must not appear as part of this check.
    Pay(QStringLiteral("77"), 5432.10_usd);
    Pay(QStringLiteral("78"), 0_usd);
    Pay(QStringLiteral("79"), 1_usd, clsAPInvoice::Pending);
    Pay(QStringLiteral("80"), 1_usd);
    AddPayment("ACE", "77", 1002, 5_usd); // the rest of it, by another check
    ASSERT_TRUE(PrintAPCheck(1001, Overflow));
    EXPECT_FALSE(Overflow);
    EXPECT_TRUE(Printed());

    const QString text = Paper.Sheets[0]->PlainText();
    QStringList lines;
    for (const QString& line : text.split(u'\n')) lines << line.simplified();
    // The amount comes from the check itself, 5,432.10, and not from the sum of the listed
    // payments, which would be 5,433.10.
    EXPECT_EQ(lines.mid(0, 5).join(u'\n').toStdString(),
              "** Five Thousand **\n"
              "** Four Hundred Thirty-Two Dollars And 10 Cents **\n"
              "09/15/2010 **$5,432.10\n"
              "Ace Lumber\n"
              "Dayton, OH 45402");
    EXPECT_EQ(lines.count(u"Ace Lumber 09/15/2010 $5,432.10 Control #1001"), 2);
    // Two invoices on each of two stubs make four rows.
    EXPECT_EQ(lines.filter(QStringLiteral("08/31/2010")).size(), 4) << text.toStdString();

    const QList<FixedText>& fixed = Paper.Sheets[0]->Pages[0].Fixed;
    const auto gross = std::find_if(fixed.begin(), fixed.end(),
                                    [](const FixedText& shown) { return shown.Text == u"$6,000.00"; });
    // Relies on the order of items on the page, where the description comes right before the gross
    // amount.
    const FixedText& description = *(gross - 1);
    EXPECT_TRUE(description.Text.startsWith(u"Framing lumber, studs"));
    EXPECT_LE(description.Left + description.Width, gross->Left);

    User.Expect("Check 1001 has already been printed.  Do you want to print it again?", AnswerNo);
    EXPECT_FALSE(PrintAPCheck(1001, Overflow));
    EXPECT_EQ(Paper.Sheets.size(), 1);
}

TEST_F(PrintAPCheckTest, WhatWasAddedAndWithheldGivesTheAmount) {
    Pay(QStringLiteral("77"), 2474.46_usd);
    clsAPInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "ACE", "77", clsAPInvoice::Processed));
    invoice.Description = "Stairs";
    // The figures have to account for the payment: 2,750.00 + 200.00 = 2,950.00, less 295.00
    // retainage and less 127.44 + 53.10 = 180.54 insurance, gives 2,474.46.
    invoice.Gross = 2750_usd;
    invoice.Adjustment = 200_usd;
    invoice.RetainageAmount = 295_usd;
    invoice.WorkersComp = 127.44_usd;
    invoice.GeneralLiability = 53.10_usd;
    ASSERT_TRUE(invoice.Save());
    const auto [stub, list] = StubAndList();
    EXPECT_TRUE(
        stub.contains(u"77 08/31/2010 Stairs $2,950.00 $295.00 $2,474.46 Insurance withheld -$180.54"))
        << qPrintable(stub);
    EXPECT_TRUE(list.contains(u"77 08/31/2010 Stairs 2,950.00 295.00 180.54 0.00 0.00 2,474.46"))
        << qPrintable(list);
}

TEST_F(PrintAPCheckTest, ALaterCheckShowsWhatEarlierOnesHavePaid) {
    Pay(QStringLiteral("77"), 600_usd); // the retainage that was released
    AddPayment("ACE", "77", 1000, 5300_usd);
    // Check 1000 now bears a later date than check 1001 but still has to count as paid before, so
    // the check number decides and not the date.
    CompanyDatabase().Execute(
        R"(UPDATE "AP Payments" SET Date = '2010-10-01' WHERE "Check" = 1000)"); // dated ahead
    AddPayment("ACE", "77", 1002, 10_usd);
    clsAPInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "ACE", "77", clsAPInvoice::Processed));
    invoice.Description = "Stairs";
    invoice.WorkersComp = 90_usd;
    ASSERT_TRUE(invoice.Save());
    const auto [stub, list] = StubAndList();
    // 6,000.00 - 90.00 - 5,300.00 leaves 610.00, of which this check pays 600.00. The other 10.00
    // belongs to the later check 1002 and is not mentioned.
    EXPECT_TRUE(stub.contains(u"Stairs $6,000.00 $600.00 Insurance withheld -$90.00 Paid before -$5,300.00"))
        << qPrintable(stub);
    EXPECT_TRUE(list.contains(u"Stairs 6,000.00 0.00 90.00 5,300.00 0.00 600.00")) << qPrintable(list);
}

TEST_F(PrintAPCheckTest, TooManyInvoicesAreAnnouncedOnBothStubs) {
    for (int i = 10; i < 30; ++i) Pay(QString::number(i), 1_usd);
    ASSERT_TRUE(PrintAPCheck(1001, Overflow));
    EXPECT_TRUE(Overflow);
    EXPECT_EQ(Paper.Sheets[0]->PlainText().count(
                  u"Other invoices paid on this check are not shown.  See attached."),
              2);
}

TEST_F(PrintAPCheckTest, TheOffsetMovesEveryItem) {
    Pay(QStringLiteral("77"), 5432.10_usd);
    ASSERT_TRUE(PrintAPCheck(1001, Overflow));
    ASSERT_TRUE(SaveCheckPosition({-144, 72}));
    User.Expect("already been printed", AnswerYes);
    ASSERT_TRUE(PrintAPCheck(1001, Overflow));
    // Both sheets hold the same items in the same order, so they can be compared one by one; the
    // offset applies to the left and top of each.
    const QList<FixedText>&before = Paper.Sheets[0]->Pages[0].Fixed, &after = Paper.Sheets[1]->Pages[0].Fixed;
    for (qsizetype i = 0; i < before.size(); ++i) {
        EXPECT_EQ(after[i].Left - before[i].Left, -144);
        EXPECT_EQ(after[i].Top - before[i].Top, 72);
    }
    const QString file = ProgramSettings().fileName();
    const QStringList saved = ReadLines(file);
    {
        // The limit is the file's present size. Both new values are one character longer than the
        // saved ones, so the file would have to grow and saving has to fail, leaving the old
        // settings complete.
        const FullDisk noRoom(rlim_t(QFileInfo(file).size()));
        EXPECT_FALSE(SaveCheckPosition({-1440, 720}));
    }
    EXPECT_EQ(ReadLines(file), saved);
}

TEST_F(PrintAPCheckTest, WhatDidNotGoOutIsNotPrinted) {
    Paper.HasPaper = false;
    EXPECT_FALSE(PrintAPCheck(1001, Overflow));
    EXPECT_FALSE(Printed());
    Paper.HasPaper = true;
    AddCheck(1002, "", 0_usd); // voided since the list was read
    // A check without a vendor and a number that does not exist are both turned down. Paper is
    // available by now, so the empty list shows that no sheet was even sent.
    EXPECT_FALSE(PrintAPCheck(1002, Overflow) || PrintAPCheck(1003, Overflow));
    EXPECT_TRUE(Paper.Sheets.isEmpty());
}
