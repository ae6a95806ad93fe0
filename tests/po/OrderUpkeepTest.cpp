#include "po/OrderUpkeep.h"

#include "Reports.h"
#include "ap/APInvoiceEdit.h"
#include "po/POClone.h"
#include "po/POIssue.h"
#include "po/PONumbers.h"
#include "po/POReprice.h"
#include "po/PurchaseOrders.h"
#include "po/clsPOCatalog.h"

namespace {

class OrderUpkeepTest : public PurchaseOrderTest {
protected:
    OrderUpkeepTest() {
        for (const char* code : {"ACE", "BOB"}) {
            clsAPVendor vendor;
            EXPECT_TRUE(vendor.Read("=", code));
            // The two addresses, ACE Street and BOB Street, later show whose address an order took
            // when its vendor changed.
            vendor.Address1 = QStringLiteral("%1 Street").arg(QLatin1String(code));
            EXPECT_TRUE(vendor.Save());
        }
        ControlInfo().POIssueOverBudget = true;
        EXPECT_TRUE(ControlInfo().Save());
    }
    // Lines of 10.00 each
    static void Enter(const char* number, const QList<double>& quantities = {10}, double tax = 0) {
        QList<Item> items;
        for (const double quantity : quantities) items.append({quantity, 10_usd});
        EnterOrder(number, items, tax);
    }
    static void Issue() {
        POIssue run;
        run.Date = QDate(2010, 9, 20);
        run.PrintForms = false;
        ASSERT_EQ(run.Process(), POIssue::Finished);
    }
    // An invoice on the order's first line, waiting or processed
    static void Bill(const char* number, const char* invoice, double quantity, Money amount,
                     bool processed = true, Money price = 10_usd) {
        clsAPInvoice bill;
        bill.AddNew();
        bill.Vendor = "ACE";
        bill.Invoice = invoice;
        bill.InvType = clsAPInvoice::Pending;
        bill.PO = number;
        bill.InvoiceDate = QDate(2010, 9, 20);
        // Quantity, price and amount are stored as given and not checked against one another. A
        // test can so bill 3 pieces at 10.00 for 32.48, tax included, or 10 pieces for 90.00.
        bill.Gross = amount;
        clsAPLine& line = bill.Lines.Add();
        line.AddNew();
        line.Line = 1;
        line.LineNo = 1;
        line.LineQuantity = quantity;
        line.LineUnitCost = price;
        line.Amount = amount;
        line.Account = 50100;
        bill.SaveWhole();
        if (processed) Process(bill);
    }
    // Undoes a processed invoice of ACE with Reverse followed by Finish, inside one transaction. A
    // failed ASSERT in there leaves just the lambda, not the helper.
    static void TakeBack(const char* number) {
        ASSERT_TRUE(RunInTransaction(CompanyDatabase(), QStringLiteral("Delete"), [&] {
            clsAPInvoice invoice;
            ASSERT_TRUE(invoice.Read("=", "ACE", number, clsAPInvoice::Processed));
            APPosting posting(ControlInfo().SysDate());
            EXPECT_TRUE(posting.Reverse(invoice));
            posting.Finish();
        }));
    }
    // Changes nothing but the description
    static void Correct(const char* number) {
        ASSERT_TRUE(RunInTransaction(CompanyDatabase(), QStringLiteral("Change"), [&] {
            // The same record is read twice because Modify takes the former and the changed state
            // side by side. The second copy is made pending and saved before the posting, while
            // the first keeps what was posted.
            clsAPInvoice processed, pending;
            ASSERT_TRUE(processed.Read("=", "ACE", number, clsAPInvoice::Processed));
            ASSERT_TRUE(pending.Read("=", "ACE", number, clsAPInvoice::Processed));
            pending.MakePending("1");
            pending.Description = "Corrected";
            pending.SaveWhole();
            APPosting posting(ControlInfo().SysDate());
            EXPECT_TRUE(posting.Modify(processed, pending));
            posting.Finish();
        }));
    }
    // Status, net, committed and its invoiced part, ordered quantities. All totals must equal their rows.
    static QString State(const char* number) {
        clsPOPending order;
        clsPONumberLog log;
        // A missing order ends here, before the number log is looked at, so "gone" says nothing
        // about a log entry left behind.
        if (!order.Read("=", number)) return QStringLiteral("gone");
        EXPECT_TRUE(log.Read("=", number));
        const clsPORevisions& totals = order.PORevision();
        Money gross, net, invoiced;
        QStringList ordered;
        for (const clsPOPendingLine& line : order.Lines()) {
            gross += line.ExtendedCost();
            net += line.NetAmount();
            invoiced += line.NetInvoiced();
            ordered << QString::number(line.QuantityOrdered());
        }
        EXPECT_EQ(totals.GrossAmount(), gross);
        EXPECT_EQ(totals.NetAmount(), net);
        // The net of the lines includes their tax and freight, and the totals must meet it to the
        // cent: 100.00 + 8.25 = 108.25 for an order of 100.00 with 8.25 % tax.
        EXPECT_EQ(totals.GrossAmount() + totals.TaxAmount() + totals.FreightAmount(), net);
        EXPECT_EQ(totals.NetInvoiced(), invoiced);
        EXPECT_EQ(log.NetAmount(), net);
        EXPECT_EQ(log.Status(), order.Status());
        EXPECT_EQ(log.IsProcessed(), order.IsProcessed());
        EXPECT_EQ(totals.Postatus(), order.Status());
        return QStringLiteral("%1 %2 %3 | %4")
            .arg(order.Status(), net.ToText({}), Committed(), ordered.join(u' '));
    }
    // The first amount contains the second: an issued order of 100.00 with 40.00 invoiced gives
    // "100.00 40.00". An order that has not been issued adds nothing to either.
    static QString Committed() {
        clsPORemaining committed;
        committed.Read("=", "200", "100");
        return committed.ActualIssued().ToText({}) + u' ' + committed.ActualInvoiced().ToText({});
    }

    ReportTray Tray;
};

} // namespace

TEST_F(OrderUpkeepTest, WhatIsOpenGoesByQuantitiesWhateverThePrice) {
    Enter("7", {10, 10});
    Issue();
    for (const Money billed : {120_usd, 200_usd}) {
        // The unit price is a tenth of the amount, so 10 pieces at 12.00 make 120.00. Committed
        // becomes that plus the second line, which is still open: 120.00 + 100.00 = 220.00, and
        // 300.00 for the bill of 200.00. The order's own net stays 200.00.
        Bill("7", "A1", 10, billed, true, billed.Times(0.1));
        EXPECT_EQ(
            State("7"),
            QStringLiteral("3 200.00 %1 %2 | 10 10").arg((billed + 100_usd).ToText({}), billed.ToText({})));
        TakeBack("A1");
        EXPECT_EQ(State("7"), "2 200.00 200.00 0.00 | 10 10");
        EXPECT_EQ(APOrderInvoice(QStringLiteral("7")).Billed(), 200_usd) << "at the ordered price again";
    }
    PurchaseOrderEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("7")));
    // Order 7 has to go here, because its 200.00 would otherwise be part of the committed amounts
    // checked for order 8.
    EXPECT_TRUE(edit.Delete());

    Enter("8", {10}, 8.25);
    Issue();
    // 3 * 10.00 with 8.25 % tax is 32.475, billed as 32.48. With A4 the quantities 3 + 3 + 4 reach
    // 10, so the order is complete at 32.48 + 32.48 + 30.00 = 94.96 although 108.25 was ordered.
    Bill("8", "A2", 3, 32.48_usd);
    Bill("8", "A3", 3, 32.48_usd, true, 12_usd);
    Correct("A2");
    clsPOPendingLine line;
    ASSERT_TRUE(line.Read("=", "8", 1));
    EXPECT_EQ(line.UnitCost(), 12_usd) << "the latest price stays";
    Bill("8", "A4", 4, 30_usd);
    EXPECT_EQ(State("8"), "4 108.25 94.96 94.96 | 10");
    TakeBack("A4");
    // Four pieces are open again at the ordered price with tax, 40.00 + 3.30 = 43.30, and not at
    // the latest price of 12.00. Together with the 64.96 invoiced that is 108.26.
    EXPECT_EQ(State("8"), "3 108.25 108.26 64.96 | 10");

    // One that was changed and ended at once keeps no former amount when its invoice is taken back.
    Enter("9");
    Issue();
    Bill("9", "E1", 4, 40_usd);
    ASSERT_TRUE(edit.Open(QStringLiteral("9")));
    ASSERT_TRUE(edit.Line.MoveFirst());
    edit.Line.QuantityOrdered = 4;
    edit.Line.ExtendedCost = 40_usd;
    edit.Line.Save();
    edit.UpdateTotals();
    edit.Order.IsComplete = true;
    ASSERT_TRUE(edit.Save());
    TakeBack("E1");
    // Order 8 still commits 108.26, and order 9 adds the 40.00 it was changed to. If its former
    // 100.00 had come back, the sum would be 208.26.
    EXPECT_EQ(State("9"), "2 40.00 148.26 64.96 | 4");
}

TEST_F(OrderUpkeepTest, ATypedAmountIsBilledCompletedAndCopiedAsItStands) {
    // As older orders have them: the unit cost was not told of the amount.
    PurchaseOrderEdit edit;
    Begin(edit, "7", {{1, 0_usd}, {10, 25_usd}, {3, 0_usd}, {0, 0_usd}, {7.5, 1.01_usd}}, 8);
    const QList<Money> amounts{500_usd, 240_usd, 500_usd, 60_usd, 7.58_usd};
    for (clsPOPendingLine& line : Each(edit.Line)) {
        line.ExtendedCost = amounts[line.LineNo() - 1];
        ASSERT_TRUE(line.Save());
    }
    edit.Order.OverrunBudget = true;
    ASSERT_TRUE(edit.Save());
    Issue();
    // Checks what the order proposes line by line, types other amounts over it if there are some,
    // and processes the invoice. An empty second list accepts the proposals. The draft is built
    // anew from the order in each call, so its proposals shrink by what earlier calls have billed.
    const auto bill = [&](const char* number, const QList<Money>& proposed, const QList<Money>& typed = {}) {
        APOrderInvoice drawn(QStringLiteral("7"));
        for (qsizetype i = 0; i < proposed.size(); ++i) {
            EXPECT_EQ(drawn.Items[i].Amount, proposed[i]) << number << " " << i;
            if (!typed.isEmpty()) APOrderInvoice::SetAmount(drawn.Items[i], typed[i]);
        }
        // Taken after the amounts are typed, so that the tax goes with them: 8 % of 647.58 is
        // 51.81 and 8 % of 660.00 is 52.80, together the 104.61 of the order.
        drawn.SalesTax = drawn.ProposedSalesTax();
        APInvoiceEdit invoice;
        ASSERT_TRUE(invoice.Open(QStringLiteral("ACE"), QString::fromLatin1(number)));
        invoice.DrawOn(drawn);
        ASSERT_TRUE(invoice.Save());
        clsAPInvoice pending;
        ASSERT_TRUE(pending.Read("=", "ACE", number, clsAPInvoice::Pending));
        Process(pending);
    };
    bill("A1", amounts, {500_usd, 120_usd, 0_usd, 20_usd, 7.58_usd});
    EXPECT_EQ(State("7").first(1), "3");
    bill("A2", {0_usd, 120_usd, 500_usd, 40_usd, 0_usd});
    EXPECT_EQ(State("7"), "4 1,412.19 1,412.19 1,412.19 | 1 10 3 0 7.5");
    POClone run;
    run.Originals.Numbers = "7";
    run.Number = "8";
    ASSERT_EQ(run.Run().size(), 1);
    // The copy is not issued, so the committed amounts are still those of order 7.
    EXPECT_EQ(State("8"), "0 1,412.19 1,412.19 1,412.19 | 1 10 3 0 7.5");
}

TEST_F(OrderUpkeepTest, WhatIsBilledInPartsAddsUpToTheOrder) {
    PurchaseOrderEdit edit;
    Begin(edit, "7", {{3, 0_usd}, {1, 100000_usd}, {0, 0_usd}});
    for (clsPOPendingLine& line : Each(edit.Line)) {
        // The lines of 3 and 0 pieces get 500.00 each, which makes 101,000.00 with the other one.
        // A third of 500.00 or of 100,000.00 is no whole number of cents, so the last invoice has
        // to carry the difference: 100,000.00 - 2 * 33,333.33 = 33,333.34.
        if (line.QuantityOrdered() != 1) line.ExtendedCost = 500_usd;
        ASSERT_TRUE(line.Save());
    }
    edit.Order.OverrunBudget = true;
    ASSERT_TRUE(edit.Save());
    Issue();
    for (const char* number : {"A1", "A2", "A3"}) {
        APOrderInvoice drawn(QStringLiteral("7"));
        APOrderInvoice::SetQuantity(drawn.Items[1], FNR(drawn.Items[1].Open, 5)); // typed as shown
        if (qstrcmp(number, "A3") != 0) {
            APOrderInvoice::SetQuantity(drawn.Items[0], 1);
            APOrderInvoice::SetAmount(drawn.Items[1], Money(33333.33));
            APOrderInvoice::SetAmount(drawn.Items[2], 100_usd);
            APOrderInvoice::SetQuantity(drawn.Items[2], 0);
        }
        APInvoiceEdit invoice;
        ASSERT_TRUE(invoice.Open(QStringLiteral("ACE"), QString::fromLatin1(number)));
        invoice.DrawOn(drawn);
        const Money net = invoice.Invoice.NetAmount();
        // Entering the line's shown quantity and the ordered price again must not move its amount.
        // Multiplied out, 0.33333 * 100,000.00 would be 33,333.00 and lose 33 cents of the
        // 33,333.33 typed above.
        invoice.ChangeOrderLine(2, FNR(drawn.Items[1].Quantity, 5), 100000_usd);
        EXPECT_EQ(invoice.Invoice.NetAmount(), net);
        ASSERT_TRUE(invoice.Save());
        if (qstrcmp(number, "A2") == 0) continue; // waits while the last one is drawn
        clsAPInvoice pending;
        ASSERT_TRUE(pending.Read("=", "ACE", number, clsAPInvoice::Pending));
        Process(pending);
    }
    // A2 is processed after A3, so A3 had to leave out what A2 bills while that was still waiting.
    // Otherwise the invoices would come to more than 101,000.00.
    clsAPInvoice waiting;
    ASSERT_TRUE(waiting.Read("=", "ACE", "A2", clsAPInvoice::Pending));
    Process(waiting);
    EXPECT_EQ(State("7"), "4 101,000.00 101,000.00 101,000.00 | 3 1 0");
}

TEST_F(OrderUpkeepTest, AfterAnInvoiceAtAnotherPriceTheFormStillShowsTheOrderedOne) {
    Enter("7");
    Issue();
    Bill("7", "A1", 4, 48_usd, true, 12_usd);
    // An expected question is announced before the call that asks it.
    User.Expect("Remove paper");
    POIssue().Reprint();
    EXPECT_TRUE(Tray.Printed.last().contains(QRegularExpression(QStringLiteral("each +10.00 +100.00"))))
        << qPrintable(Tray.Printed.last());
    // Six pieces are open, and 6 * 12.00 = 72.00. The copy made below is priced the same way, 10 *
    // 12.00 = 120.00, so the ordered price lives on in the printed form but not in new documents.
    EXPECT_EQ(APOrderInvoice(QStringLiteral("7")).Billed(), 72_usd)
        << "the next invoice has the latest price";
    POClone run;
    run.Originals.Numbers = "7";
    run.Number = "8";
    ASSERT_EQ(run.Run().size(), 1);
    EXPECT_EQ(State("8").first(8), "0 120.00");
}

TEST_F(OrderUpkeepTest, WhoeverBillsWhatAnotherHasBilledMeanwhileIsAsked) {
    Enter("7", {10, 5});
    Issue();
    const auto draw = [](APInvoiceEdit& edit, const char* number, int line) {
        ASSERT_TRUE(edit.Open(QStringLiteral("ACE"), QString::fromLatin1(number)));
        APOrderInvoice drawn(QStringLiteral("7"));
        // The order has two items, so 1 - line is the other one. Setting its quantity to 0 leaves
        // just the chosen line to be billed.
        APOrderInvoice::SetQuantity(drawn.Items[1 - line], 0);
        edit.DrawOn(drawn);
    };
    APInvoiceEdit first, second, other;
    draw(first, "B1", 0);
    draw(second, "B2", 0);
    draw(other, "B3", 1);
    EXPECT_TRUE(first.Save());
    EXPECT_TRUE(other.Save()) << "it bills another line";
    User.Expect("Line 1, Stud 2x4x8: 0 open, was 10", AnswerNo);
    EXPECT_FALSE(second.Save());
    // A refusal keeps the invoice open, so the same edit can be saved below with the other answer.
    EXPECT_TRUE(second.IsOpen());
    User.Expect("Line 1, Stud 2x4x8", AnswerYes);
    EXPECT_TRUE(second.Save());
}

TEST_F(OrderUpkeepTest, AnInvoiceOfAFormerOrderLeavesTheNewOneOfItsNumberAlone) {
    Enter("7");
    Issue();
    Bill("7", "A1", 10, 100_usd);
    EXPECT_EQ(RemovePurchaseOrders({}, Removal::Issued, QDate(2001, 1, 1), QDate::currentDate()), 1);
    Enter("7");
    // A1 was billed on the removed order, but its PO number now leads to a different one. Its
    // 100.00 must not turn up there as invoiced, and the new order must keep status 0.
    Correct("A1");
    EXPECT_EQ(State("7"), "0 100.00 0.00 0.00 | 10");
    Issue();
    PurchaseOrderEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("7")));
    EXPECT_TRUE(edit.Delete());
}

TEST_F(OrderUpkeepTest, RetainageOfOrderedWorkStaysCommittedUntilItIsSettled) {
    clsAPInvoice invoice;
    invoice.AddNew();
    invoice.Vendor = "ACE";
    invoice.Invoice = "A1";
    // The invoice is stored as processed without a posting, and this test enters no order 7, so
    // the -400.00 below comes from the retainage alone.
    invoice.InvType = clsAPInvoice::Processed;
    invoice.PO = "7";
    invoice.RetainageAmount = 400_usd;
    clsAPLine& line = invoice.Lines.Add();
    line.Account = 50100;
    line.Job = "200";
    line.Category = "100";
    line.LineNo = 1;
    line.RetainageAmount = 400_usd;
    invoice.SaveWhole();
    const QString job = FormatKey(QStringLiteral("200"), 6), category = FormatKey(QStringLiteral("100"), 6);
    EXPECT_EQ(RemainingBudgets().Available(job, category), -400_usd);
    // Releasing the line is enough to settle it: the amounts on the line and on the invoice both
    // stay at 400.00.
    line.RetainageReleased = true;
    invoice.SaveWhole();
    EXPECT_EQ(RemainingBudgets().Available(job, category), Money());
}

TEST_F(OrderUpkeepTest, CancellingOpenQuantitiesLeavesWhatIsInvoiced) {
    Enter("7");
    Enter("8");
    Issue();
    // Entered after the issue, so it stays at status 0. Cancelling passes over it although its
    // number is asked for, and its 100.00 is not part of what is committed.
    Enter("9");
    Bill("7", "A1", 4, 40_usd);
    EXPECT_EQ(State("7"), "3 100.00 200.00 40.00 | 10");
    EXPECT_EQ(CancelOpenQuantities({.Numbers = QStringLiteral("7, 9")}), 1);
    // The 6 open pieces are given up, which leaves 4 pieces for 40.00. With the 100.00 of order 8
    // that commits 140.00.
    EXPECT_EQ(State("7"), "4 40.00 140.00 40.00 | 4");
    EXPECT_EQ(State("9"), "0 100.00 140.00 40.00 | 10");

    // What waits for its process is billed all the same, and completes the order.
    Bill("8", "A2", 3, 30_usd, false);
    EXPECT_EQ(APOrderInvoice(QStringLiteral("8")).Billed(), 70_usd) << "is not offered twice";
    // An empty choice names no numbers and so reaches order 8. The 3 pieces of the waiting A2 are
    // kept, and since A2 is not processed yet the status stays 2 instead of 4.
    EXPECT_EQ(CancelOpenQuantities({}), 1);
    EXPECT_EQ(State("8"), "2 30.00 70.00 40.00 | 3");
    clsAPInvoice waiting;
    ASSERT_TRUE(waiting.Read("=", "ACE", "A2", clsAPInvoice::Pending));
    ASSERT_TRUE(waiting.Delete());
    // With A2 deleted its 3 pieces are open again, so a second run cancels them too and the order
    // is complete at nothing. A third run then finds no open quantity and says so.
    EXPECT_EQ(CancelOpenQuantities({}), 1);
    EXPECT_EQ(State("8"), "4 0.00 40.00 40.00 | 0");
    User.Expect("No purchase order meets");
    EXPECT_EQ(CancelOpenQuantities({}), 0);
}

TEST_F(OrderUpkeepTest, ACancelledOrderStaysCompleteWhenItsInvoiceIsDeleted) {
    Enter("7");
    Issue();
    Bill("7", "A1", 5, 50_usd);
    clsAPInvoice deletion;
    ASSERT_TRUE(deletion.Read("=", "ACE", "A1", clsAPInvoice::Processed));
    // The pending record is saved beside the processed one, which TakeBack still has to find after
    // the cancelling.
    deletion.MakePending("2");
    deletion.SaveWhole();
    ASSERT_EQ(CancelOpenQuantities({}), 1);
    TakeBack("A1");
    // Taking back the 5 pieces does not open the order again. It had been cut to what was
    // invoiced, and without the invoice that is 0 pieces for 0.00.
    EXPECT_EQ(State("7"), "4 0.00 0.00 0.00 | 0");
}

TEST_F(OrderUpkeepTest, ACancelledOrderEndsAtTheAmountsOfItsInvoices) {
    Enter("7", {20}, 6.5);
    Issue();
    APInvoiceEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("ACE"), QStringLiteral("A1")));
    APOrderInvoice drawn(QStringLiteral("7"));
    APOrderInvoice::SetQuantity(drawn.Items[0], 9.16);
    drawn.SalesTax = drawn.ProposedSalesTax();
    edit.DrawOn(drawn);
    ASSERT_TRUE(edit.Save());
    clsAPInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "ACE", "A1", clsAPInvoice::Pending));
    Process(invoice);
    ASSERT_EQ(CancelOpenQuantities({}), 1);
    // 9.16 * 10.00 = 91.60, and 6.5 % of that is 5.954, which gives 5.95 tax and 97.55 in all. The
    // order must end at the invoice's own sum, so that no stray cent stays committed.
    EXPECT_EQ(State("7"), "4 97.55 97.55 97.55 | 9.16");
    clsPORevisions totals;
    ASSERT_TRUE(totals.Read("=", "7", 0));
    EXPECT_EQ(totals.GrossAmount(), 91.6_usd);
}

TEST_F(OrderUpkeepTest, ARevisionThatWaitsForItsIssueIsSettledByCancelling) {
    Enter("7");
    Issue();
    Bill("7", "A1", 4, 40_usd);
    PurchaseOrderEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("7")) && edit.Line.MoveFirst());
    edit.Line.QuantityOrdered = 20;
    edit.Line.ExtendedCost = 200_usd;
    ASSERT_TRUE(edit.Line.Save() && edit.Save());
    // The order falls back neither to the 10 pieces that were issued nor to the 20 of the
    // revision, but to the 4 invoiced. The revision is settled with it, so the issue below finds
    // nothing to do.
    EXPECT_EQ(CancelOpenQuantities({}), 1);
    EXPECT_EQ(State("7"), "4 40.00 40.00 40.00 | 4");
    User.Expect("no Pending PO");
    POIssue run;
    run.Date = QDate(2010, 9, 20);
    EXPECT_EQ(run.Process(), POIssue::NothingDone);
}

TEST_F(OrderUpkeepTest, RepricingChangesRatesVendorAndHisPrices) {
    clsPOVendorPrices price;
    price.AddNew();
    price.Division = "1";
    price.Vendor = "ACE";
    price.Region = NoRegion;
    price.ItemCode = "STUD";
    price.OrderingUnitCost = 9_usd;
    ASSERT_TRUE(price.Save());
    Enter("6");
    Issue();
    Enter("7", {3.333, 3.333, 3.334}, 8);
    Enter("8");
    POReprice run;
    run.Vendor = "BOB";
    run.TaxRate = 5;
    run.DiscountRate = 2;
    run.Numbers = "6, 7";
    run.AuditTrail = POReprice::Detail;
    // Order 6 is named but already issued, so order 7 alone is changed. Its 100.00 with 5 % tax
    // gives 105.00, and 2 % of that is the discount of 2.10 checked below. The 100.00 committed
    // belongs to order 6.
    EXPECT_EQ(run.Run(), 1);
    EXPECT_EQ(State("7"), "0 105.00 100.00 0.00 | 3.333 3.333 3.334");
    clsPOPending order;
    ASSERT_TRUE(order.Read("=", "7"));
    EXPECT_EQ(order.Vendor().trimmed(), "BOB");
    EXPECT_EQ(order.OrderAddress1(), "BOB Street");
    EXPECT_EQ(order.PORevision().DiscountAmount(), 2.1_usd);
    // The price was entered for ACE alone, so the run has carried it over to BOB. The order's
    // lines keep their 10.00 all the same, as the net of 105.00 shows.
    ASSERT_TRUE(price.Read("=", "1", "BOB", NoRegion, "STUD"));
    EXPECT_EQ(price.OrderingUnitCost(), 9_usd);
    ASSERT_EQ(Tray.Printed.size(), 2);
    for (const char* text : {"8.00, now 5.00", "ACE, now BOB", "108.00", "105.00"})
        EXPECT_TRUE(Tray.Printed[1].contains(QLatin1String(text))) << text << qPrintable(Tray.Printed[1]);

    // Without any choice rates and vendor stay.
    POReprice same;
    same.AuditTrail = POReprice::Summary;
    // Without numbers the run takes both unissued orders, 7 and 8, and its report adds them up:
    // 105.00 + 100.00 = 205.00.
    EXPECT_EQ(same.Run(), 2);
    EXPECT_EQ(State("7"), "0 105.00 100.00 0.00 | 3.333 3.333 3.334");
    EXPECT_TRUE(Tray.Printed.last().contains(QStringLiteral("205.00"))) << qPrintable(Tray.Printed.last());

    // What a revised order has committed follows.
    Bill("6", "A1", 5, 60_usd, true, 12_usd);
    PurchaseOrderEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("6")));
    edit.Order.OverrunBudget = true;
    // Saving the issued order 6 turns it into a revision that waits for its issue. The same run
    // that passed over it before therefore changes 2 orders now.
    ASSERT_TRUE(edit.Save());
    EXPECT_EQ(run.Run(), 2);
    const QString committed = Committed();
    // If the rebuild moved the committed amounts, the run would have left them out of step with
    // the stored orders. Order 6 is the hard case, being partly invoiced at 12.00 instead of
    // 10.00.
    EXPECT_TRUE(RebuildNumberLog());
    EXPECT_EQ(Committed(), committed);
}

TEST_F(OrderUpkeepTest, AnOrderHasTheDiscountOfItsVendorUnlessAnotherWasAgreed) {
    for (const auto& [code, rate] : {std::pair("ACE", 2.0), {"BOB", 3.0}}) {
        clsAPVendor vendor;
        ASSERT_TRUE(vendor.Read("=", code));
        vendor.DiscountRate = rate;
        ASSERT_TRUE(vendor.Save());
    }
    const auto discount = [](const char* number) {
        clsPOPending order;
        EXPECT_TRUE(order.Read("=", number));
        const clsPORevisions& totals = order.PORevision();
        // The amount is checked along with the rate, so a rate that changes without its amount
        // being worked out again fails here. It is taken from the net, tax included.
        EXPECT_EQ(totals.DiscountAmount(), totals.NetAmount().Times(totals.DiscountRate() / 100));
        return totals.DiscountRate();
    };
    // Order 7 has just the rate of its vendor ACE, so it follows the vendor and gets 3 with BOB.
    // The 5 of order 8 differs from the vendor's rate and counts as agreed, so it survives both
    // the copy and the repricing.
    for (const auto& [number, agreed] : {std::pair("7", 2.0), {"8", 5.0}}) {
        PurchaseOrderEdit edit;
        Begin(edit, number, {{10, 10_usd}});
        edit.Totals.DiscountRate = agreed;
        edit.Order.OverrunBudget = true;
        ASSERT_TRUE(edit.Save());
    }
    POClone copy;
    copy.Vendor = "BOB";
    for (const auto& [original, number, expected] : {std::tuple("7", "17", 3.0), {"8", "18", 5.0}}) {
        copy.Originals.Numbers = original;
        copy.Number = number;
        ASSERT_EQ(copy.Run().size(), 1);
        EXPECT_EQ(discount(number), expected);
    }
    POReprice run;
    run.Vendor = "BOB";
    run.Numbers = "7, 8";
    run.AuditTrail = POReprice::Detail;
    ASSERT_EQ(run.Run(), 2);
    EXPECT_TRUE(Tray.Printed.last().contains(QStringLiteral("2.00, now 3.00")))
        << qPrintable(Tray.Printed.last());
    EXPECT_EQ(discount("7"), 3);
    EXPECT_EQ(discount("8"), 5);
    run.Vendor = "ACE";
    // ACE's own rate is 2, so the 1 expected for order 7 must come from this field.
    run.DiscountRate = 1;
    ASSERT_EQ(run.Run(), 2);
    EXPECT_EQ(discount("7"), 1) << "what is typed goes before it";
}

TEST_F(OrderUpkeepTest, ACopyBeginsAnewUnderAFreeNumber) {
    Enter("7", {10, 2}, 8);
    Issue();
    Bill("7", "A1", 10, 108_usd);
    clsJCJob job;
    job.AddNew();
    job.Job = "123";
    job.Account = 52000;
    job.Address1 = "4 Hill Street";
    ASSERT_TRUE(job.Save());
    AddCategory("110", "Roof");
    // Order 6 uses category 110 and order 7 category 100. The copy below names no originals and so
    // covers both, which is why the refusal lists two categories.
    EnterOrder("6", {{1, 10_usd, "each", "110"}});
    User.Expect("Job 123 has no categories 110, 100.");
    POClone lacking;
    lacking.Job = "123";
    EXPECT_TRUE(lacking.Run().isEmpty());
    AddCategory("100", "Framing", "123");
    clsPOJobSequencing last;
    last.AddNew();
    last.Job = "123";
    last.Sequence = 1;
    ASSERT_TRUE(last.Save());
    // The job's last sequence is 1, so 123002 would come next. This order occupies it, and the
    // copy has to go on to 123003.
    Enter("123002");
    clsControlInfo& information = ControlInfo();
    information.POForceAutonumbering = true;
    information.PONumberingBase = "J";
    information.PONumberSuffixingJob = "P";
    ASSERT_TRUE(information.Save());

    POClone run;
    run.Originals.Numbers = "7";
    run.Job = "123";
    run.Vendor = "BOB";
    run.TaxRate = 5;
    // With L alone the new rate does not reach these lines, which keep 8 %: 120.00 + 9.60 =
    // 129.60. Once M is added below, they take 5 %: 120.00 + 6.00 = 126.00.
    run.TaxableClasses = "L";
    ASSERT_EQ(run.Run(), QStringList{FormatKey(QStringLiteral("123003"), 10)});
    EXPECT_EQ(State("123003"), "0 129.60 129.60 108.00 | 10 2") << "materials keep their rate";
    clsPOPending copy;
    ASSERT_TRUE(copy.Read("=", "123003"));
    EXPECT_EQ(copy.OrderAddress1() + u'/' + copy.ShippingAddress1(), "BOB Street/4 Hill Street");
    // The original was issued and billed, and none of that may come along: the copy has no issue
    // date and no former net, and its own net counts as the original one.
    EXPECT_FALSE(copy.DateIssued().isValid());
    EXPECT_EQ(copy.OriginalNet(), 129.6_usd);
    EXPECT_EQ(copy.PORevision().PreviousNet(), Money());
    EXPECT_TRUE(Tray.Printed.last().contains(QStringLiteral("123003"))) << qPrintable(Tray.Printed.last());
    run.TaxableClasses = "L, M";
    ASSERT_EQ(run.Run().size(), 1);
    EXPECT_EQ(State("123004"), "0 126.00 129.60 108.00 | 10 2");

    information.POForceAutonumbering = false;
    ASSERT_TRUE(information.Save());
    run.Number = "123002";
    User.Expect("PO already on file.");
    EXPECT_TRUE(run.Run().isEmpty());
    // The refused copy must leave the order that already has this number as it was.
    EXPECT_EQ(State("123002"), "0 100.00 129.60 108.00 | 10");
}

// Job 200 has account 52000, and the order's lines are charged to 50100 unless the job's is taken.
TEST_F(OrderUpkeepTest, ACopyForTheNextHouseKeepsTheChosenAccountAndNamesWhatHadNotCome) {
    clsJCJob job;
    job.AddNew();
    job.Job = "201";
    job.Account = 20100;
    job.Address1 = "6 Hill Street";
    ASSERT_TRUE(job.Save());
    AddCategory("100", "Framing", "201");
    Enter("7", {10, 2});
    Enter("8");
    clsPOPending order;
    ASSERT_TRUE(order.Read("=", "8"));
    // 52000 is the account of job 200 itself, so copy 18 takes the new job's 20100 in its place.
    // The 50100 of order 7 differs from its job's account, counts as chosen and stays in copy 17.
    // The shipping address follows the new job in both, even where another was typed.
    order.GLAccount = 52000;
    order.ShippingAddress1 = "The yard";
    ASSERT_TRUE(order.Save());
    Issue();
    Bill("7", "A1", 10, 100_usd);
    ASSERT_EQ(CancelOpenQuantities({.Numbers = QStringLiteral("7")}), 1);
    POClone run;
    run.Job = "201";
    User.Expect("PO 17, line 2: Beam, laminated, 24 feet");
    for (const auto& [original, number, account] : {std::tuple("7", "17", 50100), {"8", "18", 20100}}) {
        run.Originals.Numbers = original;
        run.Number = number;
        ASSERT_EQ(run.Run().size(), 1);
        ASSERT_TRUE(order.Read("=", number));
        EXPECT_EQ(order.GLAccount(), account) << number;
        EXPECT_EQ(order.ShippingAddress1(), "6 Hill Street");
    }
}

TEST_F(OrderUpkeepTest, OnlyFinishedOrAbandonedOrdersAreRemoved) {
    for (const char* number : {"1", "2", "3", "4"}) Enter(number);
    Issue();
    Enter("5");
    Enter("6");
    Bill("1", "A1", 10, 100_usd);
    Bill("2", "A2", 10, 90_usd); // in full, but cheaper
    Bill("3", "A3", 4, 40_usd);
    Bill("5", "A5", 1, 10_usd, false);
    const QDate from(2001, 1, 1), today = QDate::currentDate();
    User.Expect("No purchase order meets");
    // The range ends one day before the date Issue gives its orders, so nothing qualifies.
    EXPECT_EQ(RemovePurchaseOrders({}, Removal::Issued, from, QDate(2010, 9, 19)), 0);
    // Orders 1 and 2 are billed in full by quantity and go, even though 2 came to 90.00. Order 3
    // is partly billed and 4 not at all, so both stay and commit 100.00 each.
    EXPECT_EQ(RemovePurchaseOrders({}, Removal::Issued, from, today), 2);
    EXPECT_EQ(State("1") + State("2"), "gonegone");
    EXPECT_EQ(State("3"), "3 100.00 200.00 40.00 | 10") << "only the orders on file count";
    // Orders 5 and 6 were never issued, but a waiting invoice names order 5, so 6 alone is
    // removed.
    EXPECT_EQ(RemovePurchaseOrders({}, Removal::Pending, from, today), 1);
    EXPECT_EQ(State("6"), "gone");
    EXPECT_EQ(State("5").first(1), "0");
    EXPECT_FALSE(clsPORevisions().Read("=", "1", 0));
    EXPECT_FALSE(clsPOPendingLine().Read("=", "1", 1));

    POClone again;
    again.Originals.Numbers = "3";
    again.Number = "1";
    EXPECT_EQ(again.Run().size(), 1);
    EXPECT_FALSE(clsPOPendingLine().Read("=", "1", 1)) << "the invoice of the removed order names that line";
    EXPECT_TRUE(clsPOPendingLine().Read("=", "1", 2));
}

TEST_F(OrderUpkeepTest, TheNumberLogAndTotalsAreRebuilt) {
    Enter("7", {10}, 8);
    Enter("8");
    Enter("9");
    clsPONumberLog log;
    // The records are damaged in different ways: order 7 loses its log entry and gets a false
    // total, 8 loses its totals and 9 its one line, while 99 is a log entry without an order.
    ASSERT_TRUE(log.Delete("7"));
    log.AddNew();
    log.Number = "99";
    ASSERT_TRUE(log.Save());
    clsPORevisions totals;
    ASSERT_TRUE(totals.Read("=", "7", 0));
    totals.GrossAmount = 1_usd;
    ASSERT_TRUE(totals.Save());
    ASSERT_TRUE(totals.Delete("8", 0));
    ASSERT_TRUE(clsPOPendingLine().Delete("9", 1));
    ASSERT_TRUE(RebuildNumberLog());
    EXPECT_EQ(State("7"), "0 108.00 0.00 0.00 | 10");
    EXPECT_EQ(State("8"), "0 100.00 0.00 0.00 | 10");
    // An order without lines is dropped as long as other orders still have theirs.
    EXPECT_EQ(State("9"), "gone");
    EXPECT_EQ(log.RecordCount(), 2);

    // These are the last lines on file. With no lines left at all, the rebuild must keep both
    // orders instead of dropping them as it dropped order 9.
    for (const char* number : {"7", "8"}) ASSERT_TRUE(clsPOPendingLine().Delete(number, 1));
    ASSERT_TRUE(RebuildNumberLog());
    EXPECT_EQ(clsPOPending().RecordCount(), 2) << "lines that are lost take no order along";
}
