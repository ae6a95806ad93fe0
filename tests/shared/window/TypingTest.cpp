#include "TwoUsers.h"
#include "Windows.h"
#include "shared/clsLock.h"
#include "shared/window/FormParts.h"

namespace {

class clsOrder : public Record {
public:
    explicit clsOrder(Database& database = CompanyDatabase()) : Record(database, "Orders", "clsOrder") {}
    Field<QString> Number{this, "Number", 10, Key<10>};
    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> Vendor{this, "Vendor", 6, Key<6>};
    Field<int> Account{this, "Account"};
    Field<QDate> Date{this, "Date"};
    Field<QString> Note{this, "Note", 30};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Number"}); }
};

// An order is numbered after its job, and a new one begins with a note.
class frmOrder : public EntryWindow {
public:
    frmOrder() : EntryWindow(QStringLiteral("Orders")) {
        Edits(Order, QStringLiteral("M01S1F02"));
        Vendor
            .Check([this] {
                ShowFields();
                if (Vendor.Text() != u"X") return true;
                Vendor.SetText({});
                return Refuse(QStringLiteral("No X."));
            })
            .Corrected([this](const QString& former) {
                Corrected << QStringLiteral("Vendor: ") + former.trimmed();
                Note.SetText(QStringLiteral("For ") + Vendor.Text().trimmed());
            });
        Note.Corrected([this](const QString& former) { Corrected << QStringLiteral("Note: ") + former; });
        Text.Check([this] { return Text.Text() != u"X" || Refuse(QStringLiteral("No X.")); })
            .Corrected([this](const QString& former) { Corrected << QStringLiteral("Text: ") + former; });
    }

    clsOrder Order;
    Entry& Job = Body().Code("fldJob", "Job", &Order.Job).BeforeKey();
    Entry& Number = Body().Code("fldNumber", "Number", &Order.Number).Key();
    QStringList Corrected; // "field: former text"
    Entry& Vendor = Body().Code("fldVendor", "Vendor", &Order.Vendor).List([] {
        return CodeList{{"     1", "Ace Lumber"}, {"    10", "Best Concrete"}, {"12A", "Crane Rental"},
                        {"ACME", "Acme Paint"},   {"AC", "Air Cooling"},       {"201005", "Oak Homes"},
                        {"LOT12", "Lot 12"},      {"LOT1A", "Lot 1, garage"}};
    });
    Entry& Account = Body().Number("fldAccount", "Account", &Order.Account).List([] {
        return CodeList{{"1000", "Cash"}, {"1010", "Savings"}, {"2000", "Payables"}};
    });
    Entry& Date = Body().Date("fldDate", "Date", &Order.Date).IfBlank(ProcessingDate);
    Entry& Invoice = Body().Beside().Code("fldInvoice", "Invoice", nullptr, 10).InvoiceNumber();
    Entry& Note = Body().Text("fldNote", "Note", &Order.Note);
    EntryGrid& Lines = Body().Grid("lstLines", 3);
    GridColumn& Text = Lines.Text("Text");
    GridColumn& Due = Lines.Date("Due").IfBlank(ProcessingDate);
    GridColumn& Charged =
        Lines.Amount("Amount").Default([] { return QStringLiteral("$9.00"); }).Check([this] {
            if (Charged.Amount() != 9_usd) return true;
            Message(QStringLiteral("Not nine."));
            return false;
        });
    Form& Setup = Body().Page("Setup");
    Entry& One = Setup.Text("fldOne", "One");
    Form& More = Body().Page("More");
    Entry& Two = More.Text("fldTwo", "Two");

private:
    bool OpenEntry() override {
        if (!EntryWindow::OpenEntry()) return false;
        Lines.SetRows({});
        if (IsFound()) return true;
        Note.SetText(QStringLiteral("As quoted"));
        SetChanged();
        return true;
    }
};

// Types letters at the times at which a person does.
struct TypistsHand {
    quint64 Time = 1000, Pace = 50;
    void Type(const char* letters) {
        Time += 10000;
        for (const char letter : std::string(letters)) {
            Time += letter == '~' ? 5000 : Pace;
            if (letter == '~') continue;
            QKeyEvent press(QEvent::KeyPress, letter == '\b' ? Qt::Key_Backspace : 0, Qt::NoModifier,
                            QString(QLatin1Char(letter)));
            press.setTimestamp(Time);
            QApplication::sendEvent(Focus(), &press);
        }
    }
};

class TypingTest : public WindowTest {
protected:
    TypingTest() {
        LayoutSet set;
        set.Add<clsOrder>();
        set.CreateTables(CompanyDatabase());
        auto* area = new QMdiArea;
        main.setCentralWidget(area);
        main.menuBar()->addMenu(QStringLiteral("&File"))->addAction(QStringLiteral("Nothing"));
        main.resize(900, 700);
        main.show();
        main.activateWindow();
        SetWorkArea(area);
        window = &OpenWindow<frmOrder>();
        Settle();
    }
    ~TypingTest() override {
        delete window;
        SetWorkArea(nullptr);
    }
    QMainWindow main;
    QPointer<frmOrder> window;
    clsOrder Stored;
};

} // namespace

TEST_F(TypingTest, AnEntryIsOpenedByItsWindowAndSavedAsItWasFilledIn) {
    ASSERT_TRUE(window->Lock.Take(QStringLiteral("T35P3Z4"))); // of the window, not of an entry
    Type("12");
    Press(Qt::Key_Return); // nothing can be saved yet: moves on
    Type("5");
    Press(Qt::Key_Return);
    EXPECT_EQ(Shown(*window, "fldJob"), u"    12");
    Press(Qt::Key_Return);
    ASSERT_TRUE(Stored.Read("=", "5"));
    EXPECT_EQ(Stored.Job(), u"    12");
    EXPECT_EQ(Stored.Note(), u"As quoted");
    EXPECT_EQ(clsLock().RecordCount(), 1);

    EXPECT_TRUE(window->OpenKey({QStringLiteral("5")}));
    EXPECT_EQ(Focus(), window->Vendor.Widget());
    EXPECT_FALSE(Find(*window, "btnSave").isEnabled());
    TypeIn(*window, "fldNote", "Changed");
    User.Expect("Save this entry?", AnswerCancel);
    EXPECT_FALSE(window->OpenKey({QStringLiteral("6")}));
    User.Expect("Save this entry?", AnswerYes);
    EXPECT_TRUE(window->OpenKey({QStringLiteral("6")}));
    EXPECT_EQ(Shown(*window, "fldNumber").trimmed(), u"6");
    ASSERT_TRUE(Stored.Read("=", "5"));
    EXPECT_EQ(Stored.Note(), u"Changed");
}

TEST_F(TypingTest, OnlyDatesAreTakenAndABlankOneIsTheProcessingDate) {
    window->OpenKey({QStringLiteral("5")});
    for (const char* day : {"11/2/10", "11.2.10", "11 2 10", "8/1/10", "8/1", "0801"}) {
        TypeIn(*window, "fldDate", day);
        Press(Qt::Key_Tab);
        EXPECT_EQ(window->Order.Date(), day[0] == '1' ? QDate(2010, 11, 2) : QDate(2010, 8, 1)) << day;
    }
    for (const auto& [slip, problem] : {std::pair("13/45", "is not a date"),
                                        {"9/15/0010", "is not a date"},
                                        {"09/9/12/10/2010", "is not a date"},
                                        {"5/28", "has no year"}, // months away
                                        {"5.28", "has no year"}}) {
        TypeIn(*window, "fldDate", slip);
        User.Expect(QStringLiteral("\"%1\" %2.").arg(QLatin1String(slip), QLatin1String(problem)));
        Press(Qt::Key_Tab);
        EXPECT_EQ(Focus(), window->Date.Widget());
    }
    EXPECT_EQ(window->Order.Date(), QDate(2010, 8, 1));
    ColleagueMovesProcessingDate({2010, 9, 20});
    Press(Qt::Key_Delete);
    Press(Qt::Key_Tab);
    EXPECT_EQ(window->Order.Date(), QDate(2010, 9, 20));

    window->Lines.FocusHere();
    Type("Joists");
    Press(Qt::Key_Tab);
    Press(Qt::Key_Left);
    Press(Qt::Key_Backspace); // empties the cell, as Delete does
    Press(Qt::Key_Tab);
    EXPECT_EQ(GridRow(window->Lines, 0), u"|09/20/2010|");
    Press(Qt::Key_Left);
    Type("Beams");
    Press(Qt::Key_Tab);
    EXPECT_EQ(GridRow(window->Lines, 0), u"Beams|09/20/2010|");
    Type("99");
    User.Expect("\"99\" is not a date.");
    Press(Qt::Key_Tab);
    EXPECT_EQ(window->Lines.CurrentRow(), 0);
    Press(Qt::Key_Delete);
    Press(Qt::Key_Tab);
    EXPECT_EQ(GridRow(window->Lines, 0), u"Beams|09/20/2010|$9.00");
}

TEST_F(TypingTest, AltAndALetterMeanAButtonOrNothing) {
    window->OpenKey({QStringLiteral("5")});
    TypeIn(*window, "fldNote", "Keep");
    window->Note.Focus();
    QTest::keyClick(Focus(), Qt::Key_Q, Qt::AltModifier);
    EXPECT_EQ(Shown(*window, "fldNote"), u"Keep");
    Type("x"); // still there, not in the menu bar
    EXPECT_TRUE(Shown(*window, "fldNote").endsWith(u'x'));
    QTest::keyClick(Focus(), Qt::Key_S, Qt::AltModifier);
    Type("6"); // at once, and for the next entry
    EXPECT_EQ(Stored.RecordCount(), 1);
    EXPECT_EQ(Shown(*window, "fldNumber"), u"6");
}

TEST_F(TypingTest, AfterALookIntoAMenuAFieldIsAsItWasLeft) {
    window->OpenKey({QStringLiteral("5")});
    window->Account.SetText(QStringLiteral("1000"));
    window->Account.Focus();
    for (QWidget* next : {static_cast<QWidget*>(main.menuBar()), window->Account.Widget()})
        next->setFocus(Qt::MenuBarFocusReason);
    Type("2000");
    EXPECT_EQ(window->Account.Text(), u"2000");
}

TEST_F(TypingTest, TheBeginningOfACodeIsCompletedButNoNumberThatMayStandAlone) {
    struct Case {
        const char *Field, *Typed, *Taken;
    };
    window->OpenKey({QStringLiteral("5")});
    for (const Case& c :
         {Case{"fldVendor", "acm", "ACME"}, Case{"fldVendor", "ac", "AC"}, Case{"fldVendor", "1", "     1"},
          Case{"fldVendor", "12", "    12"}, Case{"fldVendor", "ab", "AB"}, Case{"fldVendor", "lo", "LOT12"},
          Case{"fldVendor", "lot1", "LOT1"}, Case{"fldVendor", "2010", "  2010"},
          Case{"fldAccount", "2", "2000"}, Case{"fldAccount", "101", "1010"}, Case{"fldAccount", "1", "1"}}) {
        TypeIn(*window, c.Field, QString::fromLatin1(c.Typed));
        Press(Qt::Key_Tab);
        EXPECT_EQ(Shown(*window, c.Field), QString::fromLatin1(c.Taken)) << c.Typed;
    }
    TypeIn(*window, "fldVendor", "1");
    Press(Qt::Key_Tab);
    window->Vendor.Focus();
    Press(Qt::Key_End);
    Type("0");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(*window, "fldVendor"), u"    10");
    TypeIn(*window, "fldAccount", "101");
    Press(Qt::Key_Backspace);
    EXPECT_EQ(Shown(*window, "fldAccount"), u"10");
}

TEST_F(TypingTest, AWordLeadsToTheFirstChoiceThatBeginsSoAndAnotherLetterToTheNextOne) {
    class frmPay : public Window {
    public:
        frmPay() : Window(QStringLiteral("Pay")) {}
        Entry& Kind =
            Body().Choice("lstKind", "Kind", {"10 Pay", "1 Pay", "Misc deduction", "Misc pay", "Tax"});
    };
    frmPay& pay = OpenWindow<frmPay>();
    const struct {
        int From;
        const char* Typed;
        int Found;
    } cases[] = {{2, "misc", 2}, {4, "mm", 3}, {3, "mm", 3}, {0, "1 ", 1},
                 {3, "xm", 2},   {2, "mt", 4}, {2, "x", 2}};
    const int moment = QApplication::keyboardInputInterval();
    QApplication::setKeyboardInputInterval(-1); // over before the next letter, as on a slow computer
    for (const bool isOpen : {false, true})
        for (const auto& [from, typed, found] : cases) {
            pay.Kind.Widget()->clearFocus();
            pay.Kind.SetIndex(from);
            pay.Kind.Focus();
            if (isOpen) Press(Qt::Key_F2);
            Type(QString::fromLatin1(typed));
            if (isOpen) Press(Qt::Key_Return);
            EXPECT_EQ(pay.Kind.Index(), found)
                << typed << " from " << from << (isOpen ? " in the open list" : "");
        }
    Press(Qt::Key_F2);
    Type("m");
    Press(Qt::Key_Down); // a word ends with it
    Type("i");
    Press(Qt::Key_Return);
    EXPECT_EQ(pay.Kind.Index(), 3);
    QApplication::setKeyboardInputInterval(moment);

    TypistsHand hand;
    for (const auto& [typed, found] : {std::pair{"mit", 2}, // slips and short forms
                                       {"misc pay", 3},
                                       {"mics  pay", 3},
                                       {"ta x", 4},
                                       {"t\bm", 2},
                                       {"misc d\bp", 3},
                                       {"misc pax\bt", 3},
                                       {"ded", 2},
                                       {"amisc", 0}}) {
        hand.Type(typed);
        EXPECT_EQ(pay.Kind.Index(), found) << typed;
        pay.Kind.SetIndex(0);
    }
    hand.Pace = 700;
    for (const char* typed : {"misqc p", "mjisc p", "ta~misc p"}) {
        hand.Type(typed);
        EXPECT_EQ(pay.Kind.Index(), 3) << typed;
        pay.Kind.SetIndex(0);
    }
}

TEST_F(TypingTest, AnOpenedListIsSearchedAsAChoiceIs) {
    class frmItems : public Window {
    public:
        frmItems() : Window(QStringLiteral("Items")) { Items.Show({{"DUES", "Union"}, {"LOAN", "Truck"}}); }
        TwoLists Items{Body(), "All", "Chosen", true};
    };
    TypistsHand hand;
    window->OpenKey({QStringLiteral("5")});
    for (const auto& [typed, found] : {std::pair{"lot~1a", "LOT1A"}, // "~": a look at the bill
                                       {"lot~201", "201005"},
                                       {"10~12a", "12A"},
                                       {"lot1a\b2", "LOT12"}}) {
        window->Vendor.SetText({});
        window->Vendor.Focus();
        Press(Qt::Key_F2);
        hand.Type(typed);
        Press(Qt::Key_Return);
        EXPECT_EQ(window->Vendor.Text().trimmed(), QLatin1String(found)) << typed;
    }
    frmItems& items = OpenWindow<frmItems>();
    Settle();
    for (const char* item : {"dues", "loan"}) {
        hand.Type(item);
        PressAlt(Qt::Key_A);
    }
    EXPECT_EQ(items.Items.Chosen(), (QStringList{"DUES", "LOAN"}));
    Find(items, "lstSelected").setFocus();
    for (const char* item : {"loan", "dues"}) {
        hand.Time -= 10000; // at once
        hand.Type(item);
        PressAlt(Qt::Key_U);
        EXPECT_EQ(items.Items.Chosen().first().toLower(), QLatin1String(item));
    }
}

TEST_F(TypingTest, WhereOneLetterIsTakenAWordCountsAsItsFirst) {
    class frmLetters : public Window {
    public:
        frmLetters() : Window(QStringLiteral("Letters")) {}
        Entry& Class = Body().Text("fldClass", "Class").Letters("LMCOE").List([] {
            return CodeList{
                {"L", "Labor"}, {"M", "Material"}, {"C", "Change Order"}, {"O", "Other"}, {"E", "Equipment"}};
        });
        Entry& Side = Body().Text("fldSide", "Side").Letters("CD");
    };
    frmLetters& letters = OpenWindow<frmLetters>();
    TypistsHand hand;
    const auto type = [&hand](Entry& field, const char* typed) {
        field.SetText({});
        field.Focus();
        hand.Type(typed);
        return field.Text();
    };
    for (const quint64 pace : {50, 2000}) {
        hand.Pace = pace;
        for (const auto& [typed, letter] : {std::pair{"materials", "M"},
                                            {"mat'l", "M"},
                                            {"lm", "M"},
                                            {"l\bm", "M"},
                                            {"la\bm", "M"},
                                            {"matr\berial", "M"},
                                            {"labro\b\bor", "L"},
                                            {"change order", "C"},
                                            {"co", "C"}})
            EXPECT_EQ(type(letters.Class, typed), QLatin1String(letter)) << typed << ' ' << pace;
        EXPECT_EQ(type(letters.Side, "credit"), u"C");
        letters.Class.SetText(QStringLiteral("C"));
        letters.Class.Focus();
        hand.Type("o");
        EXPECT_EQ(letters.Class.Text(), u"O");
    }
}

TEST_F(TypingTest, WhatIsPastedIsOneValueOrRefused) {
    window->OpenKey({QStringLiteral("5")});
    const auto paste = [](const char* text) {
        QGuiApplication::clipboard()->setText(QString::fromUtf8(text));
        Press(Qt::Key_V, Qt::ControlModifier);
    };
    window->Lines.FocusHere();
    Type("Beams");
    Press(Qt::Key_Tab);
    paste("2010-08-01\n");
    Press(Qt::Key_Tab);
    paste("($1,234.50)");
    Press(Qt::Key_Up);
    EXPECT_EQ(GridRow(window->Lines, 0), u"Beams|08/01/2010|-$1,234.50");

    TypeIn(*window, "fldDate", "8/1/10");
    User.Expect("\"Sep 5, 2010\" cannot be entered here.");
    paste("Sep 5, 2010");
    EXPECT_EQ(Shown(*window, "fldDate"), u"8/1/10");
    QMimeData dragged;
    dragged.setText(QStringLiteral("10.5.2010"));
    const QPoint place = window->Date.Widget()->mapTo(&main, QPoint(5, 5));
    QDragEnterEvent over(place, Qt::CopyAction, &dragged, Qt::LeftButton, {});
    QApplication::sendEvent(main.windowHandle(), &over);
    QDropEvent dropped(place, Qt::CopyAction, &dragged, Qt::LeftButton, {});
    User.Expect("\"10.5.2010\" cannot be entered here.");
    QApplication::sendEvent(main.windowHandle(), &dropped);
    QContextMenuEvent asked(QContextMenuEvent::Mouse, {5, 5},
                            window->Date.Widget()->mapToGlobal(QPoint(5, 5)));
    QApplication::sendEvent(window->Date.Widget(), &asked);
    User.Expect("cannot be entered here.");
    for (QAction* action : QApplication::activePopupWidget()->actions())
        if (action->text().startsWith(u"&Paste")) action->trigger();
    QApplication::activePopupWidget()->close();
}

TEST_F(TypingTest, WhatFollowsFromAFieldIsBroughtOnceWhenItWasCorrected) {
    const auto corrected = [this] { return std::exchange(window->Corrected, {}).join(QStringLiteral(", ")); };
    window->OpenKey({QStringLiteral("5")});
    TypeIn(*window, "fldVendor", QStringLiteral("7"));
    Press(Qt::Key_Tab);
    EXPECT_EQ(corrected(), u"Vendor: ");
    TypeIn(*window, "fldVendor", QStringLiteral("7"));
    Press(Qt::Key_Tab);
    window->Note.Focus(); // filled in by the program
    Press(Qt::Key_Tab);
    EXPECT_EQ(corrected(), QString());
    TypeIn(*window, "fldVendor", QStringLiteral("X"));
    User.Expect("No X.");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(*window, "fldVendor"), QString());
    EXPECT_EQ(corrected(), QString());
    Type("8");
    Press(Qt::Key_Tab);
    EXPECT_EQ(corrected(), u"Vendor: 7");

    window->Lines.FocusHere();
    Type("A");
    Press(Qt::Key_Tab);
    Press(Qt::Key_Backtab);
    Type("X");
    User.Expect("No X.");
    Press(Qt::Key_Tab);
    Type("B");
    Press(Qt::Key_Tab);
    Press(Qt::Key_Backtab);
    Type("B");
    Press(Qt::Key_Tab);
    EXPECT_EQ(corrected(), u"Text: , Text: A");
}

TEST_F(TypingTest, TheFirstClickIntoAValueLeavesAllOfItSelected) {
    const auto clickAtEnd = [] {
        QWidget* field = Focus();
        QTest::mouseClick(field, Qt::LeftButton, {}, {field->width() - 30, field->height() / 2});
        Settle();
    };
    window->OpenKey({QStringLiteral("5")});
    for (Entry* field : {&window->Account, &window->Date, &window->Note}) {
        const bool isValue = field != &window->Note;
        field->SetText(QStringLiteral("1"));
        field->Focus();
        Settle();
        clickAtEnd();
        Type("3");
        EXPECT_EQ(field->Text(), isValue ? u"3" : u"13");
        clickAtEnd();
        Type("4");
        EXPECT_EQ(field->Text(), isValue ? u"34" : u"134");
        field->SetText({});
    }
    window->Lines.FocusHere();
    Type("A");
    Press(Qt::Key_Tab);
    Press(Qt::Key_Tab);
    Press(Qt::Key_F2);
    clickAtEnd();
    Type("7");
    Press(Qt::Key_Up);
    EXPECT_EQ(GridRow(window->Lines, 0), u"A|09/15/2010|$7.00");
}

TEST_F(TypingTest, AClickThatSlipsSelectsAllAndALongerWayWhatItPasses) {
    window->OpenKey({QStringLiteral("5")});
    QWidget& account = *window->Account.Widget();
    const int letter = account.fontMetrics().horizontalAdvance(u'0');
    const QPoint end(letter * 5 + 6, 8);
    for (const auto& [way, text] :
         {std::pair(QPoint(-1, 0), "300"), {QPoint(0, 9), "300"}, {QPoint(-3 * letter, 0), "18300"}}) {
        window->Vendor.Focus();
        window->Account.SetText(QStringLiteral("18640"));
        Slip(account, end, end + way);
        Type("300");
        EXPECT_EQ(window->Account.Text().toLatin1(), text);
    }
    Slip(account, end, end - QPoint(letter * 2 / 3, 0)); // the next click only moves the cursor
    Type("7");
    EXPECT_EQ(window->Account.Text(), u"183007");

    QWidget& date = *window->Date.Widget();
    for (const int slip : {0, 2}) {
        window->Date.SetText(QStringLiteral("09/15/2010"));
        QTest::mouseClick(&date, Qt::LeftButton, {}, {25, 8});
        Slip(date, {25, 8}, {25 + slip, 8}, true);
        Type("9/12/10");
        EXPECT_EQ(window->Date.Text(), u"9/12/10");
    }
    for (const auto& [shown, typed] : {std::pair("37-0000175", "X"), {"Oak Street", "X Street"}}) {
        window->Note.SetText(QString::fromLatin1(shown));
        QTest::mouseClick(window->Note.Widget(), Qt::LeftButton, {}, {12, 8});
        Slip(*window->Note.Widget(), {12, 8}, {14, 8}, true);
        Type("X");
        EXPECT_EQ(window->Note.Text().toLatin1(), typed);
    }
}

TEST_F(TypingTest, TwoSlowClicksAtOneDigitMeanAllOfAValueAndAnyOtherSetsTheCursor) {
    window->OpenKey({QStringLiteral("5")});
    const int letter = window->Account.Widget()->fontMetrics().horizontalAdvance(u'0');
    const QPoint here(letter * 2 + 6, 8), slipped = here + QPoint(2, 1), next = here + QPoint(letter, 0);
    const auto type = [this](Entry& field, const char* shown, const QPoint& last, bool isWhole) {
        const qsizetype place = static_cast<QLineEdit*>(field.Widget())->cursorPositionAt(last);
        Type("3");
        EXPECT_EQ(field.Text(),
                  isWhole ? QStringLiteral("3") : QString::fromLatin1(shown).insert(place, u'3'));
        window->Vendor.Focus();
    };
    const struct {
        QList<QPoint> Clicks; // half a second apart
        int Pause;            // before the last one
        bool IsWhole;
    } cases[] = {{{here}, 0, true},
                 {{here, slipped}, 0, true},
                 {{here, next}, 0, false},
                 {{here, here, here}, 0, false},
                 {{here, here}, 1000, false}};
    for (const auto& [clicks, pause, isWhole] : cases) {
        window->Account.SetText(QStringLiteral("18640"));
        for (qsizetype i = 0; i < clicks.size(); ++i) {
            if (i == clicks.size() - 1) QTest::lastMouseTimestamp += pause;
            QTest::mouseClick(window->Account.Widget(), Qt::LeftButton, {}, clicks[i]);
        }
        type(window->Account, "18640", clicks.last(), isWhole);
    }
    for (const auto& [shown, isWhole] : {std::pair("37-0000175", true), {"Oak Street", false}}) {
        window->Note.SetText(QString::fromLatin1(shown));
        for (int i = 0; i < 2; ++i) QTest::mouseClick(window->Note.Widget(), Qt::LeftButton, {}, here);
        type(window->Note, shown, here, isWhole);
    }
    window->Account.SetText(QStringLiteral("18640"));
    QTest::mouseClick(window->Account.Widget(), Qt::LeftButton, {}, here);
    Slip(*window->Account.Widget(), here, here, true);
    QTest::qWait(QApplication::doubleClickInterval() + 50);
    QTest::lastMouseTimestamp -= 500; // all three within a second
    QTest::mouseClick(window->Account.Widget(), Qt::LeftButton, {}, here);
    type(window->Account, "18640", here, false);
}

TEST_F(TypingTest, AClickThatOpensAnEntrySelectsAllOfAValueThoughTheHandMoves) {
    Stored.AddNew();
    Stored.Number = QStringLiteral("5");
    Stored.Account = 18640;
    ASSERT_TRUE(Stored.Save());
    TypeIn(*window, "fldNumber", "5");
    Slip(*window->Account.Widget(), {25, 8}, {27, 8});
    Type("300");
    EXPECT_EQ(window->Account.Text(), u"300");
}

TEST_F(TypingTest, AClickBackFromAnotherWindowSelectsAllUnlessItIsAMessageOrTheTextIsHalfTyped) {
    window->OpenKey({QStringLiteral("5")});
    const struct {
        const char *Typed, *Then;
        bool IsMessage;
    } cases[] = {{"", "3", false}, {"", "13", true}, {"1", "13", false}};
    for (const auto& [typed, then, isMessage] : cases) {
        window->Vendor.Focus();
        window->Account.SetText(QStringLiteral("1"));
        Click(*window, "fldAccount");
        Type(QString::fromLatin1(typed));
        if (isMessage) WhenOpens<QDialog>([](QDialog& message) { message.close(); });
        QDialog other(&main);
        other.setModal(isMessage);
        other.show();
        other.activateWindow();
        Settle();
        other.close();
        main.activateWindow();
        Settle();
        Click(*window, "fldAccount");
        Type("3");
        EXPECT_EQ(window->Account.Text().toLatin1(), then);
    }
}

TEST_F(TypingTest, TypingReplacesAWholeNumberThatWasDoubleClickedOrShownAnew) {
    window->OpenKey({QStringLiteral("5")});
    window->Lines.SetRows({{QStringLiteral("A"), QStringLiteral("09/15/2010"), QStringLiteral("$1,250.55")}});
    window->Lines.GoTo(window->Charged);
    window->Lines.FocusHere();
    Press(Qt::Key_F2);
    QTest::mouseDClick(Focus(), Qt::LeftButton, {}, {Focus()->width() - 30, Focus()->height() / 2});
    Type("7");
    Press(Qt::Key_Up);
    EXPECT_EQ(GridRow(window->Lines, 0), u"A|09/15/2010|$7.00");

    window->Account.Focus();
    for (const char* shown : {"1000", "1000", "1010"}) window->Account.SetText(QString::fromLatin1(shown));
    Type("3");
    EXPECT_EQ(window->Account.Text(), u"3");
}

TEST_F(TypingTest, AListOpensAtTheFirstCodeThatBeginsAsTyped) {
    window->OpenKey({QStringLiteral("5")});
    window->Account.Focus();
    for (const char* typed : {"20", "10"}) {
        window->Account.SetText(QString::fromLatin1(typed));
        Press(Qt::Key_F2);
        Press(Qt::Key_Return);
        EXPECT_EQ(window->Account.Text(), QString::fromLatin1(typed) + QStringLiteral("00"));
        window->Account.Focus();
    }
}

TEST_F(TypingTest, ALongInvoiceNumberKeepsItsLastDigits) {
    window->OpenKey({QStringLiteral("5")});
    const auto type = [this](const char* number) {
        TypeIn(*window, "fldInvoice", QString::fromLatin1(number));
        Press(Qt::Key_Tab);
        return window->Invoice.Text();
    };
    EXPECT_EQ(type("201009150002"), u"1009150002");
    User.Expect("INVOICE1001 is too long. An invoice number with letters has up to 10 characters.");
    EXPECT_EQ(type("INVOICE-1001"), u"INVOICE1001");
    EXPECT_EQ(Focus(), window->Invoice.Widget());
    EXPECT_EQ(type("INVOICE101"), u"INVOICE101");
}

TEST_F(TypingTest, ARefusedProposalIsNeitherKeptNorStored) {
    window->OpenKey({QStringLiteral("5")});
    window->Lines.FocusHere();
    Type("Beams");
    Press(Qt::Key_Tab);
    Press(Qt::Key_Tab);
    EXPECT_EQ(GridRow(window->Lines, 0), u"Beams|09/15/2010|$9.00");
    User.Expect("Not nine.");
    Press(Qt::Key_Up);
    Press(Qt::Key_Escape);
    EXPECT_EQ(GridRow(window->Lines, 0), u"Beams|09/15/2010|");
    Type("9999999999");
    User.Expect("is too much");
    Press(Qt::Key_Up);
    for (const char* slip : {"12..50", "12-50"}) {
        Type(QLatin1String(slip));
        User.Expect("is not a number.");
        Press(Qt::Key_Up);
    }
    Type("8");
    Press(Qt::Key_F2); // nothing to choose from
    Press(Qt::Key_Up);
    EXPECT_FALSE(window->Lines.IsPending());
    EXPECT_EQ(GridRow(window->Lines, 0), u"Beams|09/15/2010|$8.00");
}

TEST_F(TypingTest, ACellTakesEveryKeyWhateverWasSelectedBefore) {
    window->OpenKey({QStringLiteral("5")});
    window->Lines.FocusHere();
    Type("B");
    static_cast<QLineEdit*>(Focus())->selectAll();
    Press(Qt::Key_Escape);
    Type("Beams");
    Press(Qt::Key_Tab);
    EXPECT_EQ(GridRow(window->Lines, 0), u"Beams|09/15/2010|");
}

TEST_F(TypingTest, AClickBesideTheFieldsLeavesThemAsTheyAre) {
    window->OpenKey({QStringLiteral("5")});
    TypeIn(*window, "fldNote", "Old");
    window->Note.Focus();
    const auto press = [this](QWidget* widget, const QPoint& at) { // finds its widget as a mouse does
        QTest::mouseClick(main.windowHandle(), Qt::LeftButton, {}, widget->mapTo(&main, at));
        Settle();
    };
    press(window, {2, 2});
    Type("N");
    EXPECT_EQ(Shown(*window, "fldNote"), u"N");
    press(main.centralWidget(), {3, main.centralWidget()->height() - 3}); // the background of all windows
    Type("ew");
    EXPECT_EQ(Shown(*window, "fldNote"), u"New");

    QTabBar* tabs = window->Body().Tabs()->tabBar();
    press(tabs, tabs->tabRect(1).center());
    EXPECT_EQ(Focus(), window->Two.Widget());
    TypeIn(*window, "fldDate", "13/45");
    User.Expect("is not a date.");
    press(tabs, tabs->tabRect(0).center());
    EXPECT_EQ(Focus(), window->Date.Widget());
    EXPECT_EQ(tabs->currentIndex(), 1);
    Type("9/15/10");
    QObject::connect(window->Body().Tabs(), &QTabWidget::currentChanged, window,
                     [this] { window->Note.Focus(); });
    press(tabs, tabs->tabRect(0).center());
    EXPECT_EQ(Focus(), window->Note.Widget());
    window->Lines.Clear();
    QTest::mouseDClick(window->Lines.viewport(), Qt::LeftButton, {}, {20, 20}); // where no row is
}

TEST_F(TypingTest, ATickByMouseFinishesTheFieldThatItLeaves) {
    class frmPayment : public Window {
    public:
        frmPayment() : Window(QStringLiteral("Payment")) {
            Amount.Check([this] { return !(Checked = Amount.Text()).isEmpty(); });
        }
        QString Checked;
        Entry& Amount = Body().Amount("fldAmount", "Amount", nullptr);
        Entry& Final = Body().CheckBox("chkFinal", QStringLiteral("Final"));
    };
    auto& payment = OpenWindow<frmPayment>();
    payment.Amount.Focus();
    Type("250");
    const QPoint box = payment.Final.Widget()->mapTo(&main, QPoint(8, payment.Final.Widget()->height() / 2));
    QTest::mousePress(main.windowHandle(), Qt::LeftButton, {}, box);
    Settle();
    QTest::mouseRelease(main.windowHandle(), Qt::LeftButton, {}, box);
    EXPECT_TRUE(payment.Final.IsChecked());
    EXPECT_EQ(payment.Checked, u"$250.00");
}

TEST_F(TypingTest, AClosedWindowChecksNothingAndItsLastWordStays) {
    QStringList status(2);
    SetStatusLine([&](int panel, const QString& text) { status[panel] = text; });
    window->Job.Check([this] { return window->Refuse(QStringLiteral("No such job.")); });
    window->Number.Hint("The order's number");
    Type("99");
    ShowStatus(QStringLiteral("Done."));
    window->Close();
    Settle();
    EXPECT_EQ(status, QStringList({QString(), QStringLiteral("Done.")}));
    SetStatusLine({});
}

TEST_F(TypingTest, AProcessThatHasDoneNothingLeavesTheStatusLine) {
    ShowOutcome({{0, "invoice", "processed"}, {2, "job", "copied"}});
    EXPECT_EQ(Told, u"2 jobs copied.");
    ShowOutcome({{0, "invoice", "processed"}});
    EXPECT_EQ(Told, u"2 jobs copied.");
}

TEST_F(TypingTest, NoFieldOfAClosedEntryIsFinished) {
    window->OpenKey({QStringLiteral("5")});
    window->Note.Focus();
    window->Note.Check([] { return ADD_FAILURE() << "finished", false; });
    QWidget message; // a screen gives the focus back some time after it was answered
    message.show();
    message.activateWindow();
    Settle();
    User.Expect("Cancel this entry?", AnswerYes);
    window->findChild<QPushButton*>(QStringLiteral("btnCancel"))->click();
    main.activateWindow();
    Settle();
    EXPECT_EQ(Focus(), window->Number.Widget());
}

TEST_F(TypingTest, WhatIsHalfTypedInAMinimizedWindowIsSavedWhenItIsClosed) {
    window->OpenKey({QStringLiteral("5")});
    auto* frame = qobject_cast<QMdiSubWindow*>(window->parentWidget());
    const auto close = [frame] {
        frame->showMinimized();
        Settle();
        frame->close();
        Settle();
    };
    window->Lines.FocusHere();
    Type("X");
    User.Expect("Save this entry?", AnswerYes);
    User.Expect("No X.");
    close();
    Type("Beams"); // over what was refused
    User.Expect("Save this entry?", AnswerCancel);
    close();
    frame->showNormal();
    Press(Qt::Key_Tab);
    EXPECT_TRUE(GridRow(window->Lines, 0).startsWith(u"Beams|"));
    window->Note.Focus();
    Type("Roof");
    User.Expect("Save this entry?", AnswerYes);
    close();
    ASSERT_TRUE(Stored.Read("=", "5"));
    EXPECT_EQ(Stored.Note(), u"Roof");
}

TEST_F(TypingTest, WhatAButtonOpensStaysInFront) {
    class frmOther : public Window {
    public:
        frmOther() : Window(QStringLiteral("Other")) {}
        Entry& Only = Body().Text("fldOnly", "Only");
    };
    window->OpenKey({QStringLiteral("5")});
    window->Button("btnOther", QStringLiteral("Other"), [this] {
        OpenWindow<frmOther>();
        window->Note.Focus();
    });
    window->Note.Focus();
    Settle();
    Click(*window, "btnOther");
    EXPECT_EQ(WorkArea()->activeSubWindow()->windowTitle(), u"Other");
    EXPECT_EQ(Focus()->objectName(), u"fldOnly");
}

TEST_F(TypingTest, AnErrorIsSaidAndWhatWasTypedStays) {
    const auto fails = []() -> CodeList { throw DatabaseError(5, QStringLiteral("The file is locked")); };
    window->OpenKey({QStringLiteral("5")});
    window->Vendor.List(fails);
    window->Vendor.Focus();
    User.Expect("The file is locked");
    Type("ACM");
    User.Expect("The file is locked");
    Press(Qt::Key_F2);
    EXPECT_EQ(Shown(*window, "fldVendor"), u"ACM");
    QTimer::singleShot(0, window, [&] { fails(); });
    User.Expect("The file is locked");
    Settle();
}

TEST_F(TypingTest, AWindowOpensAlsoWhereTheCompanyCannotBeRead) {
    CompanyDatabase().Execute(QStringLiteral(R"(DROP TABLE "Control Information")"));
    User.Expect("no such table");
    EXPECT_NO_THROW(frmOrder());
}
