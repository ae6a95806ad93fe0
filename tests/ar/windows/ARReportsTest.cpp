#include "ReportWindows.h"
#include "ar/Receivables.h"
#include "ar/windows/frmARInvoiceReport.h"
#include "ar/windows/frmARJournal.h"
#include "gl/InvoiceMonths.h"

namespace {

class ARReportsTest : public Receivables<WindowTest> {
protected:
    static void Add(const char* customer, const char* number, Money amount, bool paid = false,
                    int copy = clsARInvoice::ProcessedCopy) {
        clsARInvoice invoice;
        Begin(invoice, number, copy);
        invoice.Customer = customer;
        invoice.Job = "200";
        invoice.DueDate = QDate(2010, 4, 9);
        invoice.DateProcessed = QDate(2010, 3, 10);
        invoice.Amount = amount;
        invoice.SalesTaxAmount = 55_usd;
        invoice.RetainageAmount = 10_usd;
        invoice.Summary = "Kitchen cabinets";
        invoice.Paid = paid;
        ASSERT_TRUE(invoice.Save());
        clsARLine line;
        line.AddNew();
        line.CopyFields(invoice);
        line.Description = "Cabinets, maple, installed";
        line.Quantity = 4;
        line.Unit = "each";
        line.Per = 150_usd;
        ASSERT_TRUE(line.Save());
        if (paid) Pay(invoice, invoice.NetAmount());
    }
    static void Choose(frmARCustomerJobSelect& window, const QStringList& rows) {
        auto& list = Find<QTreeWidget>(window, "lstAll");
        list.clearSelection();
        for (int row = 0; row < list.topLevelItemCount(); ++row)
            if (rows.contains(list.topLevelItem(row)->text(0) + list.topLevelItem(row)->text(1)) ||
                rows.contains(list.topLevelItem(row)->text(0)))
                list.topLevelItem(row)->setSelected(true);
        Click(window, "btnAdd");
        Click(window, "btnOK");
    }
    ReportTray Tray;
};

} // namespace

TEST_F(ARReportsTest, ChosenCodesBecomeRangesOfNeighbours) {
    for (const char* code : {"A", "B", "C", "D", "E"}) AddCustomer(code);
    auto& window = OpenWindow<frmARJournal>();
    Picture(window, "arjournal");
    WhenOpens<frmARCustomerJobSelect>([](auto& select) { Choose(select, {"A", "B", "C", "E"}); });
    Click(window, "btnCustomer");
    EXPECT_EQ(Shown(window, "btnCustomer"), u"C&ustomers: A-C,E");
    WhenOpens<frmARCustomerJobSelect>([](auto& select) {
        EXPECT_EQ(Find<QTreeWidget>(select, "lstSelected").topLevelItemCount(), 4);
        Picture(select, "arselect");
        Choose(select, {"12", "D"});
    });
    Click(window, "btnCustomer");
    EXPECT_EQ(Shown(window, "btnCustomer"), u"All C&ustomers");
}

TEST_F(ARReportsTest, WhereNothingIsMovedTheRowsThatTheUserSelectedAreChosen) {
    AddCustomer("BAKER");
    auto& window = OpenWindow<frmARJournal>();
    const auto choose = [this, &window](const std::function<void(QTreeWidget&)>& work) {
        WhenOpens<frmARCustomerJobSelect>([&work](auto& select) {
            auto& list = Find<QTreeWidget>(select, "lstAll");
            EXPECT_EQ(list.selectedItems().size(), 1); // by itself
            work(list);
            Press(Qt::Key_Return);
        });
        Find<RangeButton>(window, "btnCustomer").SetList({});
        Click(window, "btnCustomer");
        return Shown(window, "btnCustomer");
    };
    const QString all = QStringLiteral("All C&ustomers");
    EXPECT_EQ(choose([](QTreeWidget&) {}), all);
    EXPECT_EQ(choose([](QTreeWidget&) { Press(Qt::Key_Down); }), u"C&ustomers: BAKER");
    EXPECT_EQ(choose([](QTreeWidget&) { Type("1"); }), u"C&ustomers: 12");
    EXPECT_EQ(choose([](QTreeWidget& list) {
                  QTest::mouseClick(list.viewport(), Qt::LeftButton, {},
                                    list.visualItemRect(list.topLevelItem(1)).center());
              }),
              u"C&ustomers: BAKER");
    EXPECT_EQ(choose([](QTreeWidget& list) {
                  Press(Qt::Key_Down);
                  Click(*list.window(), "btnRemove"); // there is nothing to remove
                  list.setFocus();
              }),
              u"C&ustomers: BAKER");
    EXPECT_EQ(choose([](QTreeWidget& list) {
                  Press(Qt::Key_Down);
                  Click(*list.window(), "btnAdd");
                  Find<QTreeWidget>(*list.window(), "lstSelected").selectAll();
                  Click(*list.window(), "btnRemove");
                  list.setFocus();
              }),
              all);
}

TEST_F(ARReportsTest, TheJournalShowsEachProcessedInvoiceOnceWithItsPayments) {
    AddCustomer("14");
    Add("12", "1001", 610_usd);
    Add("12", "1001", 999_usd, false, clsARInvoice::PendingCopy);
    Add("14", "1002", 100_usd, true);
    auto& window = OpenWindow<frmARJournal>();
    Click(window, "btnPrint");
    ASSERT_EQ(Tray.Printed.size(), 1);
    EXPECT_TRUE(Tray.Printed[0].contains(
        QRegularExpression("All customers +710.00 +110.00 +20.00 +800.00 +145.00 +655.00")));
    EXPECT_TRUE(Tray.Printed[0].contains(QRegularExpression(
        "Lines +Quantity +Unit +Price +Line total\n *Cabinets, maple, installed +4 +each +150.00 +600.00")))
        << qPrintable(Tray.Printed[0]);
    EXPECT_FALSE(Tray.Printed[0].contains(u"999"));
    EXPECT_TRUE(Tray.Printed[0].contains(u"Not included: unprocessed customers' invoices (1)\n"));
    Click(window, "chkPaid");
    Click(window, "optSummary");
    EXPECT_FALSE(Find(window, "chkLines").isEnabled());
    Click(window, "btnPrint");
    EXPECT_TRUE(Tray.Printed[1].contains(QRegularExpression("All customers +655.00 +0.00 +655.00")));
    Find<RangeButton>(window, "btnCustomer").SetList("14");
    Click(window, "chkPaid");
    Click(window, "btnPrint");
    EXPECT_FALSE(Tray.Printed.takeLast().contains(u"Not included"));
    Find<RangeButton>(window, "btnCustomer").SetList({});
    Click(window, "chkPaid");
    Click(window, "chkUnpaid");
    User.Expect("You must check either paid invoices, unpaid, or both.");
    Click(window, "btnPrint");
    Click(window, "chkUnpaid");
    TypeIn(window, "InvoiceFrom", "032010");
    User.Expect("You chose a range of invoice dates that ends before it begins.");
    Click(window, "btnPrint");
}

TEST_F(ARReportsTest, TheReconciliationTakesWhatWasOpenAtTheEndOfAMonth) {
    Add("12", "1001", 610_usd);
    Add("12", "1002", 100_usd, true);
    NoteInvoicePosting("AR", FormatKey("12", 6), FormatKey("1002", 10), {2010, 4, 2}, {}, 145_usd);
    auto& window = OpenWindow<frmARRecJournal>();
    TypeIn(window, "cboMonth", "13");
    User.Expect("Invalid specified month.");
    Press(Qt::Key_Tab);
    TypeIn(window, "cboMonth", "feb");
    TypeIn(window, "cboYear", "2100");
    Click(window, "optDetailed");
    EXPECT_EQ(Shown(window, "lblNotice"), u"Will print all open invoices dated up to February 28, 2100");
    Picture(window, "arrecjournal");
    Click(window, "btnPrint");
    EXPECT_TRUE(Tray.Printed[0].contains(u"1001") && !Tray.Printed[0].contains(u"1002"));
    TypeIn(window, "cboMonth", "3");
    TypeIn(window, "cboYear", "2010");
    Click(window, "btnPrint");
    EXPECT_TRUE(Tray.Printed[1].contains(u"1001") && Tray.Printed[1].contains(u"1002"));
    EXPECT_TRUE(Tray.Printed[1].contains(QRegularExpression("All customers .* 0.00 +800.00")));
    for (const char* box : {"chkLines", "chkPayments"}) Click(window, box);
    Click(window, "btnPrint");
    const QString table = Tray.Printed.takeLast(); // each amount below its title
    for (const auto& [title, amount] :
         {std::pair{"Payments", "check 77 .* 145.00"}, {"Net amount", "each .* 600.00"}}) {
        const QRegularExpression row(QStringLiteral("\n(.*%1)\n").arg(QLatin1String(amount)));
        const QRegularExpression heading(QStringLiteral("\n(.*%1)").arg(QLatin1String(title)));
        EXPECT_EQ(row.match(table).capturedLength(1), heading.match(table).capturedLength(1))
            << qPrintable(table);
    }
    TypeIn(window, "cboYear", "10");
    TypeIn(window, "cboMonth", "4");
    Click(window, "btnPrint");
    EXPECT_TRUE(Tray.Printed[2].contains(u"end of April 2010") && !Tray.Printed[2].contains(u"1002"));
}

TEST_F(ARReportsTest, InvoicesPrintOnTheirFormsWithAMessage) {
    ControlInfo().CompanyName = "Test Builders";
    ControlInfo().Address1 = "1 Main Street";
    ControlInfo().City = "Springfield";
    ControlInfo().State = "IL";
    ControlInfo().Save();
    AddCustomer("14");
    Add("12", "1001", 610_usd);
    Add("12", "1003", 610_usd);
    Add("14", "1002", 300_usd);
    Add("14", "1003", 777_usd); // another customer's invoice of the same number
    auto& window = OpenWindow<frmARInvoiceReport>();
    Picture(window, "arinvoicereport");
    WhenOpens<frmARCustomerJobSelect>([](auto& select) {
        Picture(select, "arselect-invoices");
        Choose(select, {"1001", "100312"});
    });
    Click(window, "btnInvoice");
    EXPECT_EQ(Shown(window, "btnInvoice"), u"&Invoices: 1001,1003");
    TypeIn(window, "txtMessage0", "Doors \"B\" follow");
    Click(window, "btnPrint");
    EXPECT_TRUE(Tray.Printed[0].contains(u"Doors \"B\" follow") && Tray.Printed[0].contains(u"$655.00"));
    EXPECT_EQ(Tray.Printed[0].count(u"1003"), 1);
    EXPECT_FALSE(Tray.Printed[0].contains(u"1002") || Tray.Printed[0].contains(u"Customer 14") ||
                 Tray.Printed[0].contains(u"Test Builders"));
    TypeIn(window, "txtReport", "../arinv.rpt");
    User.Expect("doesn't exist or isn't a valid report name.");
    Click(window, "btnPrint");
    TypeIn(window, "txtReport", "ARInvN.rpt");
    Click(window, "btnPrint");
    EXPECT_TRUE(Tray.Printed[1].contains(u"Test Builders") && !Tray.Printed[1].contains(u"Subtotal"));
    EXPECT_FALSE(Tray.Printed[1].contains(u"Customer 14"));
    clsARInvoice().Delete("12", "1003", clsARInvoice::ProcessedCopy); // by somebody else
    User.Expect("\n\n1003 of 12");
    Click(window, "btnPrint");
    EXPECT_TRUE(Tray.Printed[2].contains(u"1001"));
}

TEST_F(ARReportsTest, InvoicesAndStatementsEachRememberTheirPaper) {
    Add("12", "1001", 610_usd);
    const auto print = [](Window& window, const char* paper) {
        if (paper) Click(window, paper);
        Click(window, "btnPrint");
        window.Close();
        Settle();
    };
    print(OpenWindow<frmARInvoiceReport>(), "optPaper1");
    print(OpenWindow<frmARStatement>(), nullptr);
    EXPECT_EQ(Shown(OpenWindow<frmARInvoiceReport>(), "optPaper1"), u"Yes");
    EXPECT_EQ(Shown(OpenWindow<frmARStatement>(), "optPaper1"), u"No");
}

TEST_F(ARReportsTest, TheFormWithoutSubtotalAsksForWhatIsOwed) {
    const struct {
        Money Amount, Tax, Retainage;
        QList<Money> Lines;
        const char* Asked;
    } invoices[] = {{67300_usd, {}, 6730_usd, {}, "Work 60,570.00"},
                    {250.50_usd, 15.66_usd, {}, {}, "Work 266.16"},
                    {1000_usd, 62.50_usd, {}, {800_usd, 200_usd}, "Line 200.00 Total due $1,062.50"},
                    {1000_usd, 62.50_usd, {}, {800_usd, 262.50_usd}, "Line 262.50"},
                    {-200_usd, -10_usd, {}, {}, "Work 210.00"},
                    {-200_usd, -10_usd, {}, {200_usd}, "Line 200.00 Total credit $210.00"}};
    int number = 1001;
    for (const auto& plan : invoices) {
        clsARInvoice invoice;
        Begin(invoice, qPrintable(QString::number(number++)), clsARInvoice::ProcessedCopy);
        invoice.InvType = plan.Amount < Money() ? clsARInvoice::CreditMemos : clsARInvoice::Invoices;
        invoice.Summary = "Work";
        invoice.Amount = plan.Amount;
        invoice.SalesTaxAmount = plan.Tax;
        invoice.RetainageAmount = plan.Retainage;
        for (const Money amount : plan.Lines) {
            clsARLine& line = invoice.Lines.Add();
            line.Description = "Line";
            line.Total = amount;
        }
        invoice.SaveWhole();
    }
    for (const char* form : {"arinv.rpt", "arinvn.rpt"}) {
        clsReport report;
        InitReport(report, QString::fromLatin1(form));
        ASSERT_TRUE(report.Action(false));
        const QStringList pages = Tray.Shown.last().split(u'\f');
        for (size_t i = 0; i < std::size(invoices); ++i)
            EXPECT_TRUE(pages.value(int(i)).simplified().endsWith(QLatin1String(invoices[i].Asked)))
                << form << qPrintable(pages.value(int(i)));
    }
}

TEST_F(ARReportsTest, AMonthsInvoicesAreChosenWithTwoClicks) {
    AddCustomer("14");
    for (const char* number : {"995", "997", "999", "1001"}) Add("12", number, 100_usd);
    for (const char* number : {"996", "998", "1000", "1002"}) Add("14", number, 100_usd);
    auto& window = OpenWindow<frmARInvoiceReport>();
    WhenOpens<frmARCustomerJobSelect>([](auto& select) {
        auto& list = Find<QTreeWidget>(select, "lstAll");
        const auto choose = [&](const char* first, const char* last) {
            for (const auto& [number, keys] : {std::pair(first, Qt::NoModifier), {last, Qt::ShiftModifier}})
                QTest::mouseClick(
                    list.viewport(), Qt::LeftButton, keys,
                    list.visualItemRect(list.findItems(QLatin1String(number), Qt::MatchExactly).value(0))
                        .center());
        };
        choose("996", "998"); // by mistake
        Click(select, "btnAdd");
        Find<QTreeWidget>(select, "lstSelected").selectAll();
        Click(select, "btnRemove");
        choose("997", "1000");
        Picture(select, "arselect-month");
        Click(select, "btnOK");
    });
    Click(window, "btnInvoice");
    EXPECT_EQ(Shown(window, "btnInvoice"), u"&Invoices: 997-1000");
    Click(window, "btnPrint");
    for (int number = 995; number <= 1002; ++number)
        EXPECT_EQ(Tray.Printed[0].contains(QRegularExpression(QStringLiteral("\\b%1\\b").arg(number))),
                  number >= 997 && number <= 1000)
            << number;
}

TEST_F(ARReportsTest, TheNewestInvoiceIsProposedAndANumberThatIsNotThereSelectsNothing) {
    AddCustomer("BAKER");
    for (const char* number : {"998", "2000", "2001"}) Add("12", number, 100_usd);
    Add("BAKER", "2002", 100_usd);
    Add("12", "2030", 100_usd, false, clsARInvoice::PendingCopy);
    auto& window = OpenWindow<frmARInvoiceReport>();
    const auto choose = [&](const std::function<void(QWidget&)>& work) {
        WhenOpens<frmARCustomerJobSelect>([&work](auto& select) { work(select); });
        Find<RangeButton>(window, "btnInvoice").SetList({});
        Click(window, "btnInvoice");
        return Find<RangeButton>(window, "btnInvoice").List();
    };
    EXPECT_EQ(choose([](QWidget& select) {
                  Picture(select, "arselect-newest");
                  Press(Qt::Key_Return);
              }),
              u"2002");
    EXPECT_EQ(choose([](QWidget&) { Press(Qt::Key_Escape); }), u"");
    EXPECT_EQ(choose([this](QWidget& select) {
                  Find(select, "lstAll").setFocus();
                  Type("2030");
                  for (int times = 0; times < 2; ++times) { // who presses Enter again prints nothing else
                      User.Expect("Invoice 2030 is waiting to be processed.");
                      Press(Qt::Key_Return);
                  }
                  Type("200");
                  User.Expect("There is no invoice 200.");
                  Press(Qt::Key_Return);
                  Type("2000");
                  Click(select, "btnAdd");
                  TypeIn(select, "fldNumber", "998");
                  Press(Qt::Key_Return);
              }),
              u"998-2000");
    WhenOpens<frmARCustomerJobSelect>([](auto&) { // the next print isn't for those before
        Type("2000");
        Press(Qt::Key_Return);
    });
    Click(window, "btnInvoice");
    EXPECT_EQ(Find<RangeButton>(window, "btnInvoice").List(), u"2000");
    Find<RangeButton>(window, "btnCustomer").SetList(QStringLiteral("12"));
    EXPECT_EQ(choose([](QWidget&) { Press(Qt::Key_Return); }), u"2001");
    Click(window, "btnPrint");
    EXPECT_HAS(Tray.Printed.last(), "2001");
    EXPECT_HAS_NOT(Tray.Printed.last(), "2000");
}

TEST_F(ARReportsTest, RetainageThatIsHeldBackIsNotAskedFor) {
    Add("12", "1001", 610_usd);
    Add("12", "1002", 300_usd);
    Add("12", "1002", 200_usd, false, clsARInvoice::PendingCopy);
    Add("12", "CB00000700", 2000_usd);
    clsARInvoice retainage;
    ASSERT_TRUE(retainage.Read("=", "12", "CB00000700", clsARInvoice::ProcessedCopy));
    retainage.Source = "CB";
    ASSERT_TRUE(retainage.Save());
    auto& invoices = OpenWindow<frmARInvoiceReport>();
    User.Expect("Please process their changes or deletions first:\n\n1002 of 12");
    Click(invoices, "btnPrint");
    EXPECT_TRUE(Tray.Printed[0].contains(u"1001") && !Tray.Printed[0].contains(u"1002") &&
                !Tray.Printed[0].contains(u"CB"));
    WhenOpens<frmARCustomerJobSelect>([](auto& select) { Choose(select, {"CB00000700"}); });
    Click(invoices, "btnInvoice");
    Click(invoices, "btnPrint");
    EXPECT_TRUE(Tray.Printed[1].contains(u"CB00000700") && !Tray.Printed[1].contains(u"1001"));
    WhenOpens<frmARCustomerJobSelect>([](auto& select) { Choose(select, {"1001", "1002"}); }); // all of them
    Click(invoices, "btnInvoice");
    User.Expect("Please process their changes or deletions first:\n\n1002 of 12");
    Click(invoices, "btnPrint");
    EXPECT_TRUE(Tray.Printed[2].contains(u"CB00000700") && Tray.Printed[2].contains(u"1001"));

    auto& statements = OpenWindow<frmARStatement>();
    const auto printed = [&] {
        Click(statements, "btnPrint");
        return Tray.Printed.last().simplified();
    };
    const auto placeOfBalance = [&] {
        return Tray.Printed.last().section(QStringLiteral("Balance due"), 0, 0).count(u'\n');
    };
    QString statement = printed();
    const auto place = placeOfBalance();
    EXPECT_HAS(statement, "03/10/2010 CB00000700 Retainage 2,045.00 0.00 2,045.00");
    EXPECT_HAS(statement, "Retainage held back $2,045.00 Balance due $1,000.00");
    auto& journal = OpenWindow<frmARJournal>();
    for (const char* layout : {"optDetailed", "optSummary"}) {
        Click(journal, layout);
        Click(journal, "btnPrint");
        const QString held = QStringLiteral("Retainage held back 2,045.00"); // of the customer, and of all
        EXPECT_EQ(Tray.Printed.last().count(held), 2) << qPrintable(Tray.Printed.last());
    }
    Pay(retainage, 2045_usd); // early, and then the last application bills it
    retainage.Amount = retainage.SalesTaxAmount = retainage.RetainageAmount = Money();
    ASSERT_TRUE(retainage.Save());
    statement = printed();
    EXPECT_HAS(statement, "CB00000700 04/09/2010 0.00 2,045.00");
    EXPECT_HAS(statement, "Balance due ($1,045.00)");
    EXPECT_HAS_NOT(statement, "Retainage");
    EXPECT_EQ(placeOfBalance(), place); // of a preprinted form
}

TEST_F(ARReportsTest, TheJournalNamesRetainageOfPaidInvoicesToo) {
    Add("12", "1001", 610_usd, true);
    auto& journal = OpenWindow<frmARJournal>();
    for (const char* layout : {"optDetailed", "optSummary"}) {
        Click(journal, layout);
        for (const char* paid : {"both", "unpaid"}) {
            if (*paid == 'u') Click(journal, "chkPaid");
            Click(journal, "btnPrint");
            EXPECT_HAS(Tray.Printed.last(), "Retainage that isn't in the balance 10.00");
        }
        Click(journal, "chkPaid");
    }
}

TEST_F(ARReportsTest, AStatementTellsWhatACustomerOwes) {
    Add("12", "1001", 610_usd);
    Add("12", "1002", 100_usd, true);
    Add("12", "1003", 300_usd);
    auto& window = OpenWindow<frmARStatement>();
    Picture(window, "arstatement");
    Click(window, "btnPrint");
    EXPECT_TRUE(Tray.Printed[0].contains(u"$1,000.00") && !Tray.Printed[0].contains(u"1002"));

    // Dated a day after the statement
    clsARInvoice later;
    ASSERT_TRUE(later.Read("=", "12", "1001", clsARInvoice::ProcessedCopy));
    later.InvoiceDate = ControlInfo().SysDate().addDays(1);
    ASSERT_TRUE(later.Save());
    Click(window, "btnPrint");
    EXPECT_TRUE(Tray.Printed[1].contains(u"$345.00") && !Tray.Printed[1].contains(u"1001"));
    TypeIn(window, "txtReport", "arstaten.rpt");
    Click(window, "btnPrint");
    EXPECT_TRUE(Tray.Printed[2].contains(u"$345.00") && !Tray.Printed[2].contains(u"1001"));
}
