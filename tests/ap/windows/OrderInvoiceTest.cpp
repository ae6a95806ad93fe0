/*
 * Bills purchase orders through the invoice entry window and checks what the order and its
 * commitment hold afterwards. Draw types an order and an invoice number, which opens a second
 * window for the quantities to bill; its OK button fills the entry window, Alt+S saves a pending
 * invoice and Process posts it. The steps need that order, because State reads stored records and
 * the invoiced sums move with processing, not with the save. One entry window serves a whole test,
 * so focus and check boxes carry over from one invoice to the next.
 */
#include "Windows.h"
#include "ap/APInvoiceRun.h"
#include "ap/Retainage.h"
#include "ap/windows/frmAPInvoice.h"
#include "ap/windows/frmAPInvoicePO.h"
#include "po/PurchaseOrders.h"
#include "shared/window/PickList.h"

namespace {

// An issued order of 660.00: 12 x 25.00 and 3 x 100.00 with 8 % tax and 2 % freight.
class OrderInvoiceTest : public PurchaseOrderBooks<WindowTest> {
protected:
    OrderInvoiceTest() {
        clsAPVendor vendor;
        // EXPECT and not ASSERT, because the ASSERT macros return from the function and cannot be
        // used in a constructor.
        EXPECT_TRUE(vendor.Read("=", "ACE"));
        vendor.Name = "Ace Lumber & Sons";
        vendor.DaysForPayment = 30;
        EXPECT_TRUE(vendor.Save());
        ControlInfo().POAllowQuantityVariance = true;
        ControlInfo().Save();
        Issue("7", {{12, 25_usd}, {3, 100_usd}}, 8, 2);
        // Tests change retainage rates and control settings while this window is already open, so
        // they also rely on it to notice such changes.
        Window = &OpenWindow<frmAPInvoice>();
        Settle();
    }
    static void Issue(const char* number, const QList<Item>& items, double tax = 0, double freight = 0) {
        EnterOrder(number, items, tax, freight);
        MarkIssued(number);
    }
    static void SetRetainage(double rate) {
        clsAPVendor vendor;
        ASSERT_TRUE(vendor.Read("=", "ACE"));
        vendor.RetainageRate = rate;
        vendor.Save();
    }
    static void Keys(std::initializer_list<const char*> texts) {
        // A Tab follows every text, so an empty text just steps over a field. In the order's
        // window "6", "", "1.5" fills the quantity of the first row, skips its amount and fills
        // the quantity of the second row.
        for (const char* text : texts) {
            Type(QString::fromLatin1(text));
            Press(Qt::Key_Tab);
        }
    }
    // From the empty window to what the invoice bills
    void Draw(const char* order, const char* invoice, std::function<void(frmAPInvoicePO&)> work) {
        // The box stays checked after a save, and a second click would turn it off again.
        if (Text("chkPO") == u"No") Click(*Window, "chkPO");
        // Has to be set before the keys are typed, as the window opens while they are being
        // handled. When Draw returns, the work is done.
        WhenOpens<frmAPInvoicePO>(work);
        Keys({order, invoice});
    }
    static void Process(const char* number) {
        clsAPInvoice pending;
        ASSERT_TRUE(pending.Read("=", "ACE", number, clsAPInvoice::Pending));
        // The base class is named because this method hides its Process; without the name the call
        // would find only the one that takes a number.
        PurchaseOrderBooks::Process(pending);
    }
    // Status, net, invoiced, committed and its invoiced part, open quantities
    static QString State(const char* number = "7") {
        // Reads the order and its commitment anew, so unsaved entries do not show. Each call also
        // checks that the order's net amount is the sum of its lines. The tests expect status 2
        // before an invoice is processed, 3 while an invoiced order has open quantities and 4 when
        // none are left.
        clsPOPending order;
        EXPECT_TRUE(order.Read("=", number));
        clsPORemaining committed;
        committed.Read("=", "200", "100");
        QStringList open;
        Money net;
        for (const clsPOPendingLine& line : order.Lines()) {
            open << QString::number(line.OpenQuantity());
            net += line.NetAmount();
        }
        EXPECT_EQ(order.PORevision().NetAmount(), net);
        return QStringLiteral("%1 %2 %3 %4 %5 | %6")
            .arg(order.Status(), order.PORevision().NetAmount().ToText({}),
                 order.PORevision().NetInvoiced().ToText({}), committed.ActualIssued().ToText({}),
                 committed.ActualInvoiced().ToText({}), open.join(u' '));
    }
    QString Text(const char* name) { return Shown(*Window, name); }
    QString Row(int row) { return GridRow(Find<EntryGrid>(*Window, "gridAP"), row); }

    frmAPInvoice* Window;
};

} // namespace

TEST_F(OrderInvoiceTest, TwoInvoicesCompleteAnOrderAndACreditMemoReopensIt) {
    EXPECT_EQ(Focus()->objectName(), u"fldVendor");
    Draw("7", "A1", [](frmAPInvoicePO& window) {
        EXPECT_EQ(Shown(window, "txtTotal"), u"$660.00");
        // 6 x 25.00 + 1.5 x 100.00 = 300.00, and 8 % tax with 2 % freight makes 330.00. The entry
        // window shows the 30.00 as adjustment, while each line carries its share: 150.00 + 15.00
        // = 165.00 for the first.
        Keys({"6", "", "1.5"});
        Picture(window, "order-invoice");
        EXPECT_EQ(Shown(window, "txtTotal"), u"$330.00");
        Click(window, "btnOK");
    });
    EXPECT_EQ(Text("fldVendor"), u"ACE");
    EXPECT_EQ(Text("fldAmount"), u"$300.00");
    EXPECT_EQ(Text("fldAdjustment"), u"$30.00");
    EXPECT_EQ(Text("fldDueDate"), u"10/15/2010");
    EXPECT_EQ(Row(0), u"   200|   100|M|50100|Materials|6.00000|$25.00|$165.00|No|$0.00");
    Picture(*Window, "order-invoice-entry");
    PressAlt(Qt::Key_S);
    Process("A1");
    EXPECT_EQ(State(), u"3 660.00 330.00 660.00 330.00 | 6 1.5");

    // OK without typing bills all that is open, here 6 and 1.5.
    Draw("7", "A2", [](frmAPInvoicePO& window) { Click(window, "btnOK"); });
    PressAlt(Qt::Key_S);
    Process("A2");
    EXPECT_EQ(State(), u"4 660.00 660.00 660.00 660.00 | 0 0");

    Draw("7", "CM", [](frmAPInvoicePO& window) {
        // Nothing is open, so only the return is billed: -2 x 25.00 and 10 % on it, -55.00. The
        // credit memo shows this as a positive amount; processing it lowers the invoiced sum to
        // 605.00 and opens 2 units again.
        Keys({"-2"});
        Click(window, "btnOK");
    });
    EXPECT_EQ(Text("optCreditMemo"), u"Yes");
    EXPECT_EQ(Row(0), u"   200|   100|M|50100|Materials|2.00000|$25.00|$55.00|No|$0.00");
    PressAlt(Qt::Key_S);
    Keys({"", "7"});
    Press(Qt::Key_Escape); // gives up the order
    EXPECT_EQ(Focus()->objectName(), u"fldPO");
    EXPECT_EQ(Text("fldPO") + Text("fldVendor"), u"");
    Process("CM");
    EXPECT_EQ(State(), u"3 660.00 605.00 660.00 605.00 | 2 0");
}

TEST_F(OrderInvoiceTest, ADeliveryThatIsCorrectedToAReturnIsSavedAsACreditMemo) {
    SetRetainage(10);
    Issue("8", {{10, 10_usd}, {10, 20_usd}, {10, 30_usd}});
    const auto amounts = [this] {
        return Text("fldAmount") + u' ' + Text("fldRetainageAmount") + u' ' + Text("txtNet") + u' ' +
               Text("txtLedgerTotal");
    };
    Draw("8", "A1", [](frmAPInvoicePO& window) {
        Keys({"5", "", "2", "", "1"});
        Click(window, "btnOK");
    });
    EXPECT_EQ(amounts(), u"$120.00 $12.00 $108.00 $108.00");
    Find<EntryGrid>(*Window, "gridAP").setFocus();
    // In this grid Tab goes from quantity to quantity. -5 x 10.00 - 2 x 20.00 + 1 x 30.00 =
    // -60.00, and 10 % retainage leaves -54.00.
    Keys({"-5", "-2"});
    EXPECT_EQ(amounts(), u"-$60.00 -$6.00 -$54.00 -$54.00");
    EXPECT_TRUE(Row(2).contains(u"|1.00000|")) << "the next line is as it was";
    Keys({"-1"});
    EXPECT_EQ(amounts(), u"-$120.00 -$12.00 -$108.00 -$108.00");
    Picture(*Window, "order-invoice-return");
    User.Expect("You have just converted your invoice into a credit memo.");
    PressAlt(Qt::Key_S);
    Process("A1");
    // A return adds to the open quantities, even beyond the 10 ordered: 10 + 5, 10 + 2 and 10 + 1.
    EXPECT_TRUE(State("8").endsWith(u"15 12 11")) << qPrintable(State("8"));

    Keys({"8", "A1"});
    EXPECT_EQ(Text("optCreditMemo") + amounts(), u"Yes$120.00 $12.00 $108.00 $108.00");
    // 120.00 - 150.00 = -30.00, of which -3.00 is retainage and -27.00 net. Turning the memo into
    // an invoice flips the signs, but the quantities returned to the order stay the same.
    TypeIn(*Window, "fldAdjustment", "-150");
    Press(Qt::Key_Tab);
    EXPECT_EQ(amounts(), u"$120.00 -$3.00 -$27.00 -$27.00");
    User.Expect("You have just converted your credit memo into an invoice.");
    Click(*Window, "optInvoice");
    EXPECT_EQ(amounts(), u"-$120.00 $3.00 $27.00 $27.00");
    PressAlt(Qt::Key_S);
    EXPECT_TRUE(APInvoiceRun().Process());
    EXPECT_TRUE(State("8").endsWith(u"15 12 11")) << qPrintable(State("8"));
}

TEST_F(OrderInvoiceTest, TaxAndFreightFollowTheQuantityUntilTheyAreTyped) {
    Draw("7", "A1", [this](frmAPInvoicePO& window) {
        // Passing through the fields must not count as typing in them: the tax still follows the
        // quantity, (6 x 25.00 + 3 x 100.00) x 8 % = 36.00.
        for (const char* field : {"fldSalesTax", "fldFreight"}) Click(window, field);
        Click(window, "Grid1");
        Find<EntryGrid>(window, "Grid1")
            .GoTo(*Find<EntryGrid>(window, "Grid1").FindColumn("This Invoice"), 0);
        Keys({"6"});
        EXPECT_EQ(Shown(window, "fldSalesTax"), u"$36.00");
        // From here on the tax is the user's and stays when the quantity goes back to 12. The
        // freight was not typed and returns to 2 % of 600.00.
        TypeIn(window, "fldSalesTax", "40");
        Press(Qt::Key_Tab);
        Find<EntryGrid>(window, "Grid1")
            .GoTo(*Find<EntryGrid>(window, "Grid1").FindColumn("This Invoice"), 0);
        Keys({"12"});
        EXPECT_EQ(Shown(window, "fldSalesTax"), u"$40.00");
        EXPECT_EQ(Shown(window, "fldFreight"), u"$12.00");
        Press(Qt::Key_Escape); // undoes the row
        // Answering No keeps the window open, so that its Cancel button can still be clicked.
        User.Expect("Discard your changes?", AnswerNo);
        Press(Qt::Key_Escape);
        Click(window, "btnCancel");
    });
}

TEST_F(OrderInvoiceTest, ALockedQuantityOrUnitCostNamesItsSetting) {
    ControlInfo().POAllowQuantityVariance = false;
    ControlInfo().Save();
    QString hint;
    SetStatusLine([&](int panel, const QString& text) {
        if (panel == 0) hint = text;
    });
    const auto expectHint = [&](QWidget& window, const char* grid, const char* column,
                                const char* setting = "Invoices may change the unit cost") {
        auto& lines = Find<EntryGrid>(window, grid);
        const QModelIndex cell = lines.model()->index(0, lines.FindColumn(column)->Index());
        // An item view gets its mouse events through the viewport, and visualRect() gives
        // coordinates of the viewport too.
        QTest::mouseClick(lines.viewport(), Qt::LeftButton, {}, lines.visualRect(cell).center());
        EXPECT_TRUE(hint.contains(QString::fromLatin1(setting))) << qPrintable(hint);
    };
    Draw("7", "A1", [&](frmAPInvoicePO& window) {
        expectHint(window, "Grid1", "This Invoice $");
        Click(window, "btnOK");
    });
    expectHint(*Window, "gridAP", "Unit Cost");
    expectHint(*Window, "gridAP", "Quantity", "Invoices may exceed the open quantity");
    // The callback refers to the local hint, so it has to be removed before the test returns.
    SetStatusLine({});
}

TEST_F(OrderInvoiceTest, WhoMayNotBillMoreThanIsOpenIsToldHowToAllowIt) {
    ControlInfo().POAllowQuantityVariance = false;
    ControlInfo().Save();
    Draw("7", "A1", [this](frmAPInvoicePO& window) {
        Type("13");
        User.Expect("answer No and press Cancel.  Then select \"Invoices may exceed the open quantity\" in "
                    "Control Information, page Purchase Orders",
                    AnswerNo);
        Press(Qt::Key_Down);
        Click(window, "btnCancel");
    });
    ControlInfo().POAllowQuantityVariance = true;
    ControlInfo().Save();
    WhenOpens<frmAPInvoicePO>([](frmAPInvoicePO& window) {
        Type("13");
        Press(Qt::Key_Down);
        // 13 x 25.00 + 3 x 100.00 = 625.00, with 50.00 tax and 12.00 freight. The freight stays at
        // the amount of the order, although 2 % would be 12.50.
        EXPECT_EQ(Shown(window, "txtTotal"), u"$687.00");
        Click(window, "btnOK");
    });
    // Cancel kept the order number and put the focus on the invoice number, so only that is typed
    // again.
    Keys({"A1"});
}

TEST_F(OrderInvoiceTest, TheLastInvoiceEndsTheOrderWithItsSave) {
    Draw("7", "A1", [](frmAPInvoicePO& window) {
        Keys({"10", "", "0"});
        Click(window, "optLast");
        Click(window, "btnOK");
    });
    // Choosing the last invoice cuts the order only when the invoice is saved. An entry given up
    // has to leave all 12 and 3 open.
    User.Expect("Cancel this entry?", AnswerYes);
    Press(Qt::Key_Escape);
    EXPECT_EQ(State(), u"2 660.00 0.00 660.00 0.00 | 12 3");
    for (const char* number : {"A1", "A2"}) {
        Draw("7", number, [&](frmAPInvoicePO& window) {
            Keys({"5", "", "0"});
            if (qstrcmp(number, "A2") == 0) Click(window, "optLast");
            Click(window, "btnOK");
        });
        PressAlt(Qt::Key_S);
    }
    // The order shrinks to what both saved invoices bill: 5 + 5 of the first line and none of the
    // second, 250.00 + 10 % = 275.00. Without regard to the pending A1, its 5 units would be cut
    // as well.
    EXPECT_EQ(State(), u"2 275.00 0.00 275.00 0.00 | 10 0") << "another invoice waits too";
    Process("A1");
    Process("A2");
    EXPECT_EQ(State(), u"4 275.00 275.00 275.00 275.00 | 0 0");
}

TEST_F(OrderInvoiceTest, LinesAreNetOfRetainageToTheCentAndFollowTheirQuantity) {
    SetRetainage(10);
    Issue("8", {{1, 33.3333_usd}, {1, 33.33_usd}, {1, 33.34_usd}});
    Draw("8", "A1", [](frmAPInvoicePO& window) { Click(window, "btnOK"); });
    // Rounded one by one, 90 % of the lines is 30.00 + 30.00 + 30.01 = 90.01, a cent above the net
    // of 90.00. One line has to give up that cent, so the second is expected at 29.99.
    EXPECT_EQ(Text("txtNet"), u"$90.00");
    EXPECT_EQ(Text("txtLedgerTotal"), u"$90.00");
    EXPECT_TRUE(Row(1).contains(u"$29.99"));
    TypeIn(*Window, "fldRetainageRate", "0");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Text("txtLedgerTotal"), u"$100.00");
    TypeIn(*Window, "fldRetainageRate", "10");
    Press(Qt::Key_Tab);
    Find<EntryGrid>(*Window, "gridAP").setFocus();
    // 66.66 + 33.33 + 33.34 = 133.33. The first line doubles its billed 33.33; 2 x 33.3333 would
    // round to 66.67.
    Keys({"2"});
    EXPECT_EQ(Text("fldAmount"), u"$133.33");
    EXPECT_EQ(Text("txtLedgerTotal"), Text("txtNet"));
    PressAlt(Qt::Key_S);
    Process("A1");
    EXPECT_TRUE(State("8").contains(u" 133.33 ")) << qPrintable(State("8"));

    Keys({"8", "A1"}); // a slip, corrected at once
    auto& lines = Find<EntryGrid>(*Window, "gridAP");
    // The quantity goes to 3 and back to the 2 already processed, so the save must not leave a
    // pending correction behind.
    for (const char* quantity : {"3", "2"}) {
        lines.GoTo(*lines.FindColumn("Quantity"), 0);
        Keys({quantity});
    }
    PressAlt(Qt::Key_S);
    clsAPInvoice pending;
    EXPECT_FALSE(pending.Read("=", "ACE", "A1", clsAPInvoice::Pending));
}

TEST_F(OrderInvoiceTest, ACorrectedAdjustmentGoesToTheLines) {
    SetRetainage(10);
    const auto correct = [this](const char* adjustment, const char* net) {
        TypeIn(*Window, "fldAdjustment", QString::fromLatin1(adjustment));
        Press(Qt::Key_Tab);
        EXPECT_EQ(Text("txtNet"), QString::fromLatin1(net));
        EXPECT_EQ(Text("txtLedgerTotal"), Text("txtNet"));
        PressAlt(Qt::Key_S);
        EXPECT_TRUE(APInvoiceRun().Process());
    };
    const auto reopen = [this] { Keys({"7", "A1"}); };
    Draw("7", "A1", [](frmAPInvoicePO& window) {
        Click(window, "optLast");
        Click(window, "btnOK");
    });
    // 600.00 + 75.01 = 675.01, less 67.50 retainage. The adjustment is divided as 48 to 12: 60.01
    // tax and 15.00 freight, which the sums over the lines must meet although the parts are
    // doubles.
    correct("75.01", "$607.51"); // 48.00 tax and 12.00 freight before
    clsAPInvoice invoice;
    ASSERT_TRUE(invoice.Read("=", "ACE", "A1", clsAPInvoice::Processed));
    double tax = 0, freight = 0;
    for (const clsAPLine& line : invoice.Lines()) {
        tax += line.POSalesTax();
        freight += line.POFreight();
    }
    EXPECT_DOUBLE_EQ(tax, 60.01);
    EXPECT_DOUBLE_EQ(freight, 15);
    EXPECT_EQ(State(), u"4 675.01 675.01 675.01 675.01 | 0 0");

    // The release makes the 67.50 payable, so the net becomes the whole 675.01 and later
    // corrections are without retainage.
    EXPECT_EQ(ProcessRetainage(Retainage::Release), 1);
    EXPECT_TRUE(APInvoiceRun().Process());
    reopen();
    EXPECT_EQ(Text("txtNet"), u"$675.01");
    correct("0", "$600.00");
    reopen();
    // A negative adjustment lowers the order as well: 600.00 - 6.00 = 594.00.
    correct("-6", "$594.00");
    EXPECT_EQ(State(), u"4 594.00 594.00 594.00 594.00 | 0 0");
}

TEST_F(OrderInvoiceTest, ASubcontractIsBilledByItsPrice) {
    // The cost of a PCT line is for the whole: 100 units at 1,234.50 make 1,234.50, not
    // 123,450.00.
    Issue("9", {{100, 1234.50_usd, "PCT"}});
    ControlInfo().POAllowQuantityVariance = false;
    ControlInfo().Save();
    Draw("9", "A1", [this](frmAPInvoicePO& window) {
        EXPECT_EQ(Shown(window, "txtTotal"), u"$1,234.50");
        Type("110");
        // Yes bills the open 100 instead of the 110 typed, so the total does not move.
        User.Expect("The quantity invoiced (110.00000) is greater than the open quantity (100.00000)",
                    AnswerYes);
        Press(Qt::Key_Down);
        EXPECT_EQ(Shown(window, "txtTotal"), u"$1,234.50");
        Click(window, "btnCancel");
    });
    EXPECT_EQ(Focus()->objectName(), u"fldInvoice");
    EXPECT_EQ(Text("fldPO").trimmed(), u"9");
    WhenOpens<frmAPInvoicePO>([](frmAPInvoicePO& window) { Click(window, "btnOK"); });
    Keys({"A1"});
    PressAlt(Qt::Key_S);
    Process("A1");
    EXPECT_TRUE(State("9").startsWith(u"4 1,234.50 1,234.50"));
}

TEST_F(OrderInvoiceTest, FreightOfFreeGoodsIsNoInvoiceOfTheOrder) {
    Issue("8", {{1, 0_usd}});
    Draw("8", "A1", [this](frmAPInvoicePO& window) {
        TypeIn(window, "fldFreight", "95");
        // The goods are free, so the 95.00 would be all that is billed. OK is refused and the
        // window stays open for a correction.
        User.Expect("enter it without the purchase order.");
        Click(window, "btnOK");
        EXPECT_TRUE(window.isVisible());
        Click(window, "btnCancel");
    });
}

TEST_F(OrderInvoiceTest, WhatATypedAmountLeavesIsBilledToTheCent) {
    clsPOPendingLine line;
    line.QuantityOrdered = 8;
    line.UnitCost = 289_usd;
    line.ExtendedCost = 2312_usd;
    // The item refers to the line by its address, so the line has to outlive it. 999.00 / 289.00
    // is about 3.4567 units with no exact decimal form, yet the remaining quantity must come to
    // 2,312.00 - 999.00 = 1,313.00.
    APOrderInvoice::Item item{&line};
    APOrderInvoice::SetAmount(item, 999_usd);
    APOrderInvoice::SetQuantity(item, 8 - item.Quantity);
    EXPECT_EQ(item.Amount, 1313_usd);
}

TEST_F(OrderInvoiceTest, WhatIsBilledOfASumWithoutAQuantityIsChecked) {
    PurchaseOrderEdit order;
    Begin(order, "8", {{0, 0_usd, "LS"}});
    // With no quantity and no unit cost there is nothing to multiply, so the price is set
    // directly.
    order.Line.ExtendedCost = 7000_usd;
    ASSERT_TRUE(order.Line.Save());
    order.Order.OverrunBudget = true;
    ASSERT_TRUE(order.Save());
    MarkIssued("8");
    ControlInfo().POAllowQuantityVariance = false;
    ControlInfo().Save();
    Draw("8", "A1", [this](frmAPInvoicePO& window) {
        EntryGrid& lines = Find<EntryGrid>(window, "Grid1");
        const auto type = [&](const char* amount) {
            lines.GoTo(*lines.FindColumn("This Invoice $"), 0);
            Type(QString::fromLatin1(amount));
        };
        type("9000");
        // Without a quantity the amount is what gets compared, and Yes replaces it with the open
        // 7,000.00.
        User.Expect("The amount invoiced ($9,000.00) is greater than the open amount ($7,000.00)", AnswerYes);
        Press(Qt::Key_Down);
        EXPECT_EQ(Shown(window, "txtTotal"), u"$7,000.00");
        // A line amount of zero leaves only the freight, which is not accepted as a bill of the
        // order.
        type("0");
        TypeIn(window, "fldFreight", "50");
        User.Expect("Please enter what is billed of the order.");
        Click(window, "btnOK");
        EXPECT_TRUE(window.isVisible());
        Click(window, "btnCancel");
    });
}
