#include "Windows.h"
#include "shared/clsLock.h"
#include "shared/window/FormParts.h"

namespace {

class clsPart : public Record {
public:
    explicit clsPart(Database& database = CompanyDatabase()) : Record(database, "Parts", "clsPart") {}
    Field<QString> Code{this, "Code", 6, Key<6>};
    Field<QString> Name{this, "Name", 30};
    Field<Money> Price{this, "Price"};
    Field<QDate> Since{this, "Since"};
    Field<bool> Stocked{this, "Stocked"};
    Field<short> Weeks{this, "Weeks"};
    Field<int> Account{this, "Account"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Code"}); }
};

class clsPartLine : public Record {
public:
    explicit clsPartLine(Database& database = CompanyDatabase())
        : Record(database, "Part Lines", "clsPartLine") {}
    Field<QString> Code{this, "Code", 6, Key<6>};
    Field<QString> Vendor{this, "Vendor", 6, Key<6>};
    Field<QString> Note{this, "Note", 30};
    Field<Money> Amount{this, "Amount"};
    Field<bool> Billed{this, "Billed"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Code", "Vendor"}); }
};

// An entry window over one record with a grid of its lines.
class frmPart : public EntryWindow {
public:
    frmPart() : EntryWindow(QStringLiteral("Parts")) {
        Edits(Part, QStringLiteral("M01S1F02"));
        Vendor.Check([this] {
            if (Vendor.Text().trimmed() != u"9") return true;
            Message(QStringLiteral("Not that one."));
            return false;
        });
        Lines.StoringRow = [this](bool isNew) {
            if (isNew) Line.Code = Part.Code();
            return true;
        };
        Lines.CheckRow = [this] {
            if (Vendor.IsBlank() && Amount.IsBlank()) return EntryGrid::Drop;
            if (!Vendor.IsBlank()) return EntryGrid::Store;
            Message(QStringLiteral("Please fill in the vendor"));
            Lines.GoTo(Vendor);
            return EntryGrid::Refuse;
        };
        Lines.RowsChanged = [this] { ShowTotal(); };
    }

    clsPart Part;
    clsPartLine Line;
    Entry& Code = Body().Code("fldCode", "Code", &Part.Code).Key().Hint("Enter the code");
    Entry& Name = Body().Text("fldName", "Name", &Part.Name);
    Entry& Price = Body().Amount("fldPrice", "Price", &Part.Price).Check([this] {
        if (Price.Amount() < 100_usd) return true;
        Message(QStringLiteral("Too dear."));
        return false;
    });
    Entry& Since = Body().Beside().Date("fldSince", "Since", &Part.Since);
    Entry& Stocked = Body().CheckBox("chkStocked", "Kept in stock", &Part.Stocked);
    EntryGrid& Lines = Body().Grid("lstLines", 6);
    GridColumn& Vendor = Lines.Code("Vendor", &Line.Vendor).List([] {
        return CodeList{{"     1", "Ace Lumber"}, {"     2", "Best Concrete"}};
    });
    GridColumn& Note = Lines.Text("Note", &Line.Note);
    GridColumn& Amount = Lines.Amount("Amount", &Line.Amount);
    GridColumn& Billed = Lines.YesOrNo("Billed?", &Line.Billed).Default([] { return QStringLiteral("No"); });
    QString Shown;
    GridColumn& Details = Lines.Amount("Details").Button([this] { Shown = Line.Note() + Vendor.Text(); });
    Entry& Total = Body().Total("txtTotal", "Total");

    GridRows LineRows() {
        return RecordRows(
            Line, [this] { return Line.Read(">=", Part.Code()); },
            [this] { return Line.Code() == Part.Code(); }, [this] { return Line.Read("<=", Part.Code()); });
    }

private:
    bool OpenEntry() override {
        if (!EntryWindow::OpenEntry()) return false;
        Lines.Show(LineRows());
        ShowTotal();
        return true;
    }
    void ShowTotal() {
        Money total;
        for (const QStringList& row : Lines.Rows()) total += AtoC(row[Amount.Index()]);
        Total.SetAmount(total);
    }
};

class EntryTest : public WindowTest {
protected:
    EntryTest() {
        LayoutSet set;
        set.Add<clsPart>();
        set.Add<clsPartLine>();
        set.CreateTables(CompanyDatabase());
        window = &OpenWindow<frmPart>();
        Settle();
    }
    frmPart* window;
    clsPart Stored;
};

} // namespace

TEST_F(EntryTest, AnEntryIsTypedAndSavedByKeyboardAlone) {
    EXPECT_FALSE(window->Name.Widget()->isEnabled());
    Type("7");
    Press(Qt::Key_Tab);
    EXPECT_FALSE(window->Code.Widget()->isEnabled());
    Type("Hinge");
    Press(Qt::Key_Down);
    Type("12a.5");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(*window, "fldPrice"), u"$12.50");
    Type("91510");
    PressAlt(Qt::Key_S); // finishes the date first
    ASSERT_TRUE(Stored.Read("=", "7"));
    EXPECT_EQ(Stored.Name(), u"Hinge");
    EXPECT_EQ(Stored.Price(), 12.5_usd);
    EXPECT_EQ(Stored.Since(), QDate(2010, 9, 15));
    EXPECT_EQ(Focus(), window->Code.Widget());
    EXPECT_EQ(Shown(*window, "fldName"), QString());
    EXPECT_EQ(clsLock().RecordCount(), 0);
}

TEST_F(EntryTest, AKeyLocksTheBooksOnceAndNeverWhileTheProgramWaits) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("TW001.MDB"));
    CompanyDatabase().Execute(QStringLiteral("VACUUM INTO ?"), {path});
    CompanyDatabase().Open(path);
    Database colleague(path);
    const QScopedValueRollback soon(Database::LockedTries, 0);
    QStringList saved;
    const auto trySaving = [&](const char* when) {
        try {
            colleague.Execute(QStringLiteral(R"(UPDATE "Control Information" SET City = 'Reno')"));
            saved << QString::fromLatin1(when);
        } catch (const DatabaseError& problem) {
            EXPECT_TRUE(problem.IsBusy());
        }
    };
    const auto check = [&] {
        Stored.MoveFirst();
        trySaving("between two reads");
        QEventLoop dialog;
        QTimer::singleShot(50, &dialog, [&] {
            trySaving("in a dialog");
            dialog.quit();
        });
        dialog.exec();
        return true;
    };
    window->Name.Check(check);
    window->Note.Check(check);
    Type("7");
    Press(Qt::Key_Tab);
    Type("Hinge");
    Press(Qt::Key_Tab);
    trySaving("after a field");
    window->Lines.FocusHere();
    Type("2");
    Press(Qt::Key_Tab);
    Type("Footing");
    Press(Qt::Key_Tab);
    trySaving("after a cell");
    EXPECT_EQ(saved, QStringList({"in a dialog", "after a field", "in a dialog", "after a cell"}));
    Press(Qt::Key_Escape);
    PressAlt(Qt::Key_S);
    trySaving("after the save");
    EXPECT_EQ(saved.size(), 5);
}

TEST_F(EntryTest, AGridRowIsEnteredByKeyboardAlone) {
    Type("7");
    Press(Qt::Key_Tab);
    window->Lines.FocusHere();
    Type("9"); // refused: back in the cell
    User.Expect("Not that one.");
    Press(Qt::Key_Tab);
    EXPECT_EQ(window->Lines.CurrentRow(), 0);
    Type("2");
    Press(Qt::Key_Return);
    Type("Footing");
    Press(Qt::Key_Tab);
    Type("1250");
    Press(Qt::Key_Tab);
    Press(Qt::Key_Tab);
    Press(Qt::Key_Tab); // over the end of the row
    EXPECT_EQ(GridRow(window->Lines, 0), u"     2|Footing|$1,250.00|No|");
    EXPECT_EQ(Shown(*window, "txtTotal"), u"$1,250.00");
    Type("1");
    Press(Qt::Key_Up); // stored in its place in the order
    EXPECT_EQ(GridRow(window->Lines, 0), u"     1||$0.00|No|");
    Picture(*window, "entry");
    Press(Qt::Key_Down, Qt::ControlModifier);
}

TEST_F(EntryTest, ARefusedFieldHoldsTheUserOnTheWayToOtherFieldsAndButtonsOnly) {
    Type("7");
    Press(Qt::Key_Tab);
    TypeIn(*window, "fldPrice", "500");
    User.Expect("Too dear.");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Focus(), window->Price.Widget());
    User.Expect("Too dear.");
    Click(*window, "fldName"); // by mouse: back again
    EXPECT_EQ(Focus(), window->Price.Widget());
    User.Expect("Too dear.");
    Click(*window, "btnSave");
    EXPECT_EQ(Stored.RecordCount(), 0);
    User.Expect("Too dear.");
    PressAlt(Qt::Key_S);
    EXPECT_EQ(Stored.RecordCount(), 0);

    User.Expect("Cancel this entry?", AnswerNo); // and no word of the price
    Press(Qt::Key_Escape);
    User.Expect("Save this entry?", AnswerCancel);
    Click(*window, "btnExit");
    User.Expect("Save this entry?", AnswerYes);
    User.Expect("Too dear.");
    Click(*window, "btnExit");
    ASSERT_EQ(OpenWindows().size(), 1);
    EXPECT_EQ(clsLock().RecordCount(), 1);
    User.Expect("Save this entry?", AnswerNo);
    Click(*window, "btnExit");
    EXPECT_TRUE(OpenWindows().isEmpty());
    EXPECT_EQ(clsLock().RecordCount(), 0);
}

TEST_F(EntryTest, EnterSavesOrMovesOnAsTheUserPrefers) {
    Type("7");
    Press(Qt::Key_Tab);
    Type("Hinge");
    Press(Qt::Key_Return);
    EXPECT_EQ(Stored.RecordCount(), 1);
    Session().EnterMovesBetweenFields = true;
    Type("8");
    Press(Qt::Key_Return);
    Type("Latch");
    Press(Qt::Key_Return);
    EXPECT_EQ(Focus(), window->Price.Widget());
    EXPECT_EQ(Stored.RecordCount(), 1);
    EXPECT_TRUE(window->window()->testAttribute(Qt::WA_KeyboardFocusChange))
        << "else no button shows the focus";
}

TEST_F(EntryTest, AnEntryOnFileIsShownChangedAndDeleted) {
    Stored.AddNew();
    Stored.Code = "7";
    Stored.Name = "Hinge";
    Stored.Stocked = true;
    Stored.Save();
    Type("7");
    QTest::mouseClick(window->Name.Widget(), Qt::LeftButton); // not enabled yet: opens the entry all the same
    EXPECT_EQ(Shown(*window, "fldName"), u"Hinge");
    EXPECT_EQ(Shown(*window, "chkStocked"), u"Yes");
    EXPECT_EQ(Focus(), window->Name.Widget());
    EXPECT_FALSE(Find(*window, "btnSave").isEnabled());
    Click(*window, "chkStocked");
    Click(*window, "btnSave");
    ASSERT_TRUE(Stored.Read("=", "7"));
    EXPECT_FALSE(Stored.Stocked());
    Type("7");
    Press(Qt::Key_Tab);
    User.Expect("Delete this entry?", AnswerYes);
    Click(*window, "btnDelete");
    EXPECT_EQ(Stored.RecordCount(), 0);
    Press(Qt::Key_Escape); // nothing to cancel: closes
    EXPECT_TRUE(OpenWindows().isEmpty());
}

TEST_F(EntryTest, AnEntryThatAnotherUserHoldsIsNotOpened) {
    ASSERT_TRUE(MultiUser().LockMe("M01S1F02", "     7", {}, nullptr, "BOB"));
    Type("7");
    User.Expect("BOB");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Focus(), window->Code.Widget());
    EXPECT_TRUE(window->Code.IsBlank());
}

TEST_F(EntryTest, EntriesOfOthersAreNeitherReplacedNorBroughtBack) {
    const auto open = [this](const char* code, const char* name) {
        TypeIn(*window, "fldCode", QString::fromLatin1(code));
        Press(Qt::Key_Tab);
        TypeIn(*window, "fldName", QString::fromLatin1(name));
    };
    open("7", "mine");
    Stored.Code = "7";
    Stored.Name = "theirs";
    ASSERT_TRUE(Stored.Save());
    User.Expect("7 is already on file.");
    Click(*window, "btnSave");
    EXPECT_EQ(Focus(), window->Code.Widget());
    TypeIn(*window, "fldCode", "8");
    Click(*window, "btnSave");
    ASSERT_TRUE(Stored.Read("=", "7"));
    EXPECT_EQ(Stored.Name(), u"theirs");
    ASSERT_TRUE(Stored.Read("=", "8"));
    EXPECT_EQ(Stored.Name(), u"mine");

    open("8", "changed");
    ASSERT_TRUE(Stored.Delete());
    User.Expect("8 has been deleted by another user.");
    Click(*window, "btnSave");
    EXPECT_EQ(Stored.RecordCount(), 1);
    EXPECT_EQ(Shown(*window, "fldName"), u"changed");
    User.Expect("Delete this entry?", AnswerYes);
    Click(*window, "btnDelete");
    EXPECT_TRUE(window->Code.IsBlank()) << "it is gone, as the user wanted";
}

TEST_F(EntryTest, AGridUndoesDropsAndDeletesRows) {
    Type("7");
    Press(Qt::Key_Tab);
    window->Lines.FocusHere();
    Press(Qt::Key_Tab); // an amount without a vendor
    Press(Qt::Key_Tab);
    Type("5");
    User.Expect("Please fill in the vendor");
    Press(Qt::Key_Up);
    User.Expect("Please fill in the vendor");
    Press(Qt::Key_Down);
    Press(Qt::Key_F2); // the list under the cell
    Type("Best");
    Press(Qt::Key_Return);
    EXPECT_EQ(GridRow(window->Lines, 0), u"     2||$5.00||");
    Click(*window, "btnSave"); // stores the row first
    ASSERT_TRUE(clsPartLine().Read("=", "7", "2"));

    Type("7");
    Press(Qt::Key_Tab);
    window->Lines.FocusHere();
    Type("1");
    Press(Qt::Key_Escape); // the cell, as it was
    EXPECT_EQ(GridRow(window->Lines, 0), u"     2||$5.00|No|");
    User.Expect("Delete this row?", AnswerYes);
    Press(Qt::Key_Delete, Qt::ControlModifier);
    EXPECT_EQ(clsPartLine().RecordCount(), 0);
    EXPECT_EQ(window->Lines.RowCount(), 0);
}

TEST_F(EntryTest, ARowThatOthersHaveDeletedIsLeftByEsc) {
    clsPartLine line;
    for (const char* vendor : {"1", "2"}) {
        line.AddNew();
        line.Code = "7";
        line.Vendor = vendor;
        ASSERT_TRUE(line.Save());
    }
    Type("7");
    Press(Qt::Key_Tab);
    window->Lines.Show(window->LineRows());
    window->Lines.FocusHere();
    Press(Qt::Key_Tab);
    Type("changed");
    ASSERT_TRUE(line.Delete("7", "1"));
    User.Expect("This row has been deleted by another user.  Press Esc");
    Press(Qt::Key_Down);
    EXPECT_EQ(window->Vendor.Number(), 1);
    Press(Qt::Key_Escape);
    Press(Qt::Key_Down);
    EXPECT_EQ(window->Vendor.Number(), 2);
    EXPECT_EQ(line.RecordCount(), 1);
}

TEST_F(EntryTest, AGridReadsItsRowsAsTheyAreNeeded) {
    clsPartLine line;
    for (int i = 1; i <= 450; ++i) {
        line.AddNew();
        line.Code = "7";
        line.Vendor = QString::number(i);
        line.Note = QStringLiteral("Line ") + QString::number(i);
        line.Save();
    }
    Type("7");
    Press(Qt::Key_Tab);
    window->Lines.Show(window->LineRows());
    window->Lines.FocusHere();
    EXPECT_LT(window->Lines.model()->rowCount(), 150);
    Press(Qt::Key_PageDown);
    Press(Qt::Key_End);
    Type("5"); // its column only shows
    EXPECT_EQ(window->Lines.IsPending(), false);
    Press(Qt::Key_F2);
    const int row = window->Lines.CurrentRow();
    EXPECT_EQ(window->Shown.simplified(), QStringLiteral("Line %1 %1").arg(row + 1));
    Press(Qt::Key_End, Qt::ControlModifier);
    EXPECT_LT(window->Lines.model()->rowCount(), 150);
    for (int page = 0; page < 30; ++page) Press(Qt::Key_PageUp);
    const qint64 reached = window->Vendor.Number();
    EXPECT_LT(reached, 350);
    Press(Qt::Key_Up);
    EXPECT_EQ(window->Vendor.Number(), reached - 1);
    Press(Qt::Key_Home, Qt::ControlModifier);
    EXPECT_EQ(window->Vendor.Number(), 1);
    Press(Qt::Key_End, Qt::ControlModifier);
    Type("451");
    EXPECT_TRUE(window->Lines.Reload()); // stores it first
    EXPECT_EQ(window->Vendor.Number(), 451);
    EXPECT_EQ(window->Lines.RowCount(), 451);
}

namespace {

class frmFrames : public Window {
public:
    frmFrames() : Window(QStringLiteral("Frames")) {
        Body().Text("fldLong", "A label longer than those in the frames");
        Body().Frame("Left").Text("fldLeft", "Left");
        Body().Frame("Below").Text("fldBelow", "Below it");
    }
};

} // namespace

TEST_F(WindowTest, AWindowAtRestIsNotLaidOutAgain) {
    struct Counter : QObject {
        int Requests = 0;
        bool eventFilter(QObject*, QEvent* event) override {
            if (event->type() == QEvent::LayoutRequest) ++Requests;
            return false;
        }
    } counter;
    frmFrames& window = OpenWindow<frmFrames>();
    window.installEventFilter(&counter);
    const auto isAtRest = [&] {
        counter.Requests = 0;
        QTest::qWait(50);
        return counter.Requests == 0;
    };
    EXPECT_TRUE(QTest::qWaitFor(isAtRest)); // a busy computer may take a while to show it
}

TEST_F(WindowTest, TabGoesToTheOptionThatIsChosenWhoeverChoseIt) {
    class frmKinds : public Window {
    public:
        frmKinds() : Window(QStringLiteral("Kinds")) { Kind.SetIndex(0); }
        Entry& Name = Body().Text("fldName", "Name");
        Entry& Action = Body().Choice("lstAction", "Action", {"Release", "Confiscate", "Hold"});
        Entry& Kind = Body().Options("optKind", {"Posting", "Total", "Title"});
    };
    frmKinds& window = OpenWindow<frmKinds>();
    Click(window, "optKind1");
    window.Kind.SetIndex(0);
    window.Name.Focus();
    Press(Qt::Key_Down);
    Press(Qt::Key_Down);
    EXPECT_EQ(Focus()->objectName(), u"optKind0");
    Press(Qt::Key_Right);
    EXPECT_EQ(window.Kind.Index(), 1);
    Press(Qt::Key_Up);
    EXPECT_EQ(window.Kind.Index(), 1);
    EXPECT_EQ(Focus(), window.Action.Widget());
    EXPECT_EQ(window.Action.Text(), u"Release");
    Type("h");
    EXPECT_EQ(window.Action.Text(), u"Hold");
    EXPECT_TRUE(window.Action.IsTouched());
    Press(Qt::Key_F2);
    Press(Qt::Key_Up);
    Press(Qt::Key_Return);
    EXPECT_EQ(window.Action.Text(), u"Confiscate");
    Press(Qt::Key_Escape); // there is no button
    EXPECT_TRUE(OpenWindows().isEmpty());
}

TEST_F(WindowTest, WhoGoesOnWithEnterPressesNoButtonAmongTheFieldsOfAnEntryOrBetweenLists) {
    class frmCrew : public EntryWindow {
    public:
        frmCrew() : EntryWindow(QStringLiteral("Crew")) {}
        Entry& Name = Body().Text("fldName", "Name");
        int Reset = 0;
        QPushButton* btnReset = Body().Button("btnReset", "Reset", [this] { ++Reset; });
        Entry& Note = Body().Memo("fldNote", "Note");
        Entry& Phone = Body().Text("fldPhone", "Phone");
    };
    class frmChoice : public Window {
    public:
        frmChoice() : Window(QStringLiteral("Choice")) { Crews.Show({{"1", "Framing"}, {"2", "Roofing"}}); }
        TwoLists Crews{Body(), "All", "Chosen"};
        int Printed = 0;
        QPushButton* btnPrint = Body().Button("btnPrint", "Print", [this] { ++Printed; });
    };
    Session().EnterMovesBetweenFields = true;
    const auto enter = [](std::initializer_list<const char*> names) {
        for (const char* name : names) {
            EXPECT_EQ(Focus()->objectName(), QLatin1String(name));
            Press(Qt::Key_Return);
        }
    };
    frmCrew& crew = OpenWindow<frmCrew>();
    Settle();
    enter({"fldName", "btnReset", "fldNote", "fldPhone"});
    EXPECT_FALSE(Find(crew, "btnSave").isEnabled());
    EXPECT_EQ(crew.Reset, 0);
    crew.btnReset->setFocus();
    Press(Qt::Key_Space);
    EXPECT_EQ(crew.Reset, 1);
    crew.Note.Focus();
    Type("A");
    Press(Qt::Key_Return);
    Type("B");
    EXPECT_EQ(crew.Note.Text(), u"A\nB");
    frmChoice& choice = OpenWindow<frmChoice>();
    Settle();
    enter({"lstAll", "btnAdd", "btnRemove", "lstSelected", "btnPrint"});
    EXPECT_EQ(choice.Crews.Chosen(), QStringList());
    EXPECT_EQ(choice.Printed, 1);
}

// Some desktops let Enter open a list and press a button, and a frame keeps it.
TEST_F(WindowTest, EnterGoesOnWhateverTheDesktopMakesOfIt) {
    class Desktop : public QObject {
    public:
        bool eventFilter(QObject*, QEvent* event) override { return event->type() == QEvent::KeyPress; }
    };
    class frmTaxes : public Window {
    public:
        frmTaxes() : Window(QStringLiteral("Taxes")) {}
        Form& Federal = Body().Frame(QStringLiteral("Federal"));
        Entry& Status = Federal.Choice("cmbStatus", "Status", {"Single", "Married"});
        Entry& Exemptions = Federal.Text("fldExemptions", "Exemptions");
        Entry& Varies = Federal.CheckBox("chkVaries", "Varies");
        Entry& Note = Body().Text("fldNote", "Note");
    };
    Session().EnterMovesBetweenFields = true;
    frmTaxes& window = OpenWindow<frmTaxes>();
    Settle();
    Desktop desktop;
    for (QWidget* widget : {window.Federal.parentWidget(), window.Status.Widget(), window.Varies.Widget()})
        widget->installEventFilter(&desktop);
    for (Entry* entry : {&window.Status, &window.Exemptions, &window.Varies, &window.Note}) {
        EXPECT_EQ(Focus(), entry->Widget());
        Press(Qt::Key_Return);
    }
}

TEST_F(WindowTest, AFieldThatIsEnabledLaterHasItsPlaceInTheOrder) {
    class frmChecks : public Window {
    public:
        frmChecks() : Window(QStringLiteral("Checks")) { First.Enable(false); }
        Entry& Name = Body().Text("fldName", "Name");
        Entry& First = Body().Number("fldFirst", "First check");
        Entry& Date = Body().Text("fldDate", "Date");
    };
    frmChecks& window = OpenWindow<frmChecks>();
    window.First.Enable(true);
    Click(window, "fldName");
    for (Entry* field : {&window.Name, &window.First, &window.Date}) {
        EXPECT_EQ(Focus(), field->Widget());
        Press(Qt::Key_Tab);
    }
}

TEST_F(WindowTest, TabGoesOnAsThePartsStandAndThroughAnEmptyList) {
    class frmPostings : public Window {
    public:
        frmPostings() : Window(QStringLiteral("Postings")) {
            Sources.CheckBox("chkAP", "Payables");
            Lines.MayAdd = false;
            Lines.SetRows({});
        }
        Form& Sources = Body().Frame("Sources");
        Form& Period = Body().Beside().Frame("Period");
        Entry& Month = Period.Number("fldMonth", "Month");
        EntryGrid& Lines = Body().Grid("lstLines");
        GridColumn& Description = Lines.Text("Description");
        Entry& Reference = Body().Text("fldReference", "Reference");
    };
    frmPostings& window = OpenWindow<frmPostings>();
    Click(window, "chkAP");
    for (const char* name : {"chkAP", "fldMonth", "lstLines", "fldReference"}) {
        EXPECT_EQ(Focus()->objectName(), QLatin1String(name));
        Press(Qt::Key_Tab);
    }
}

TEST_F(WindowTest, FieldsBesideOthersBeginBelowOneAnother) {
    class frmPhones : public Window {
    public:
        frmPhones() : Window(QStringLiteral("Phones")) {}
        Entry& Phone = Body().Text("fldPhone", "Phone");
        Entry& Fax = Body().Beside().Text("fldFax", "Fax");
        Entry& Mobile = Body().Text("fldMobile", "Mobile");
        Entry& Pager = Body().Beside().Text("fldPager", "Messages");
    };
    frmPhones& window = OpenWindow<frmPhones>();
    Settle();
    EXPECT_EQ(window.Fax.Widget()->x(), window.Pager.Widget()->x());
}

static void ClickFirstRow(EntryGrid& rows, const GridColumn& column) {
    const QModelIndex cell = rows.model()->index(0, column.Index());
    QTest::mouseClick(rows.viewport(), Qt::LeftButton, {}, rows.visualRect(cell).center());
    Settle();
}

TEST_F(WindowTest, AClickSelectsTheVeryCellAndFillsInNoOther) {
    class frmPrices : public Window {
    public:
        frmPrices() : Window(QStringLiteral("Prices")) {
            Rows.SetRows({{QStringLiteral("Hinge"), QStringLiteral("$1.00"), {}}});
        }
        Entry& Name = Body().Text("fldName", "Name");
        EntryGrid& Rows = Body().Grid("lstRows", 3);
        GridColumn& Item = Rows.Text("Item").Skip();
        GridColumn& Amount = Rows.Amount("Amount").Default([] { return QStringLiteral("$9.00"); });
        GridColumn& Note = Rows.Text("Note").Default([] { return QStringLiteral("As quoted"); });
    };
    frmPrices& window = OpenWindow<frmPrices>();
    Settle();
    const auto click = [&window](const GridColumn& column) { ClickFirstRow(window.Rows, column); };
    click(window.Item);
    Type("2x4");
    EXPECT_EQ(GridRow(window.Rows, 0), u"Hinge|$1.00|");
    Press(Qt::Key_Tab);
    Type("2");
    click(window.Item);
    EXPECT_EQ(GridRow(window.Rows, 0), u"Hinge|$2.00|");
    window.Name.Focus();
    click(window.Note);
    EXPECT_EQ(GridRow(window.Rows, 0), u"Hinge|$2.00|As quoted");
}

TEST_F(WindowTest, AClickInANewRowLeadsThroughWhatIsProposedButForAmounts) {
    class frmCosts : public Window {
    public:
        frmCosts() : Window(QStringLiteral("Costs")) { Rows.SetRows({}); }
        EntryGrid& Rows = Body().Grid("lstRows", 3);
        GridColumn& Job = Rows.Text("Job");
        GridColumn& Class = Rows.Text("Class").Default([] { return QStringLiteral("M"); });
        GridColumn& Account = Rows.Text("Account").Default([] { return QStringLiteral("5000"); });
        GridColumn& Amount = Rows.Amount("Amount").Default([] { return QStringLiteral("$9.00"); });
        GridColumn& Note = Rows.Text("Note");
    };
    frmCosts& window = OpenWindow<frmCosts>();
    Settle();
    const auto click = [&window](const GridColumn& column) { ClickFirstRow(window.Rows, column); };
    click(window.Note); // in an empty row
    click(window.Job);
    EXPECT_EQ(GridRow(window.Rows, 0), u"||||");
    Type("7");
    click(window.Note);
    EXPECT_EQ(GridRow(window.Rows, 0), u"7|M|5000||");
    click(window.Account);
    Press(Qt::Key_Delete);
    click(window.Note);
    EXPECT_EQ(GridRow(window.Rows, 0), u"7|M|||");
    click(window.Account); // proposed again, and looked at
    Press(Qt::Key_F2);
    EXPECT_EQ(Shown(window, "cell"), u"5000");
    click(window.Note);
    EXPECT_EQ(GridRow(window.Rows, 0), u"7|M|5000||");
}

TEST_F(WindowTest, AClickThatSlipsOverTheEdgeOfARowStaysInIt) {
    class frmHours : public Window {
    public:
        frmHours() : Window(QStringLiteral("Hours")) {
            Rows.SetRows({{QStringLiteral("Ann"), QStringLiteral("32.00")}, {QStringLiteral("Bob"), {}}});
        }
        EntryGrid& Rows = Body().Grid("lstRows", 4);
        GridColumn& Name = Rows.Text("Name");
        GridColumn& Hours = Rows.Decimal("Hours");
    };
    frmHours& window = OpenWindow<frmHours>();
    Settle();
    const QRect cell = window.Rows.visualRect(window.Rows.model()->index(0, window.Hours.Index()));
    const QPoint below(0, cell.height());
    Slip(*window.Rows.viewport(), cell.center(), cell.center() + below);
    Type("36");
    Slip(*window.Rows.verticalHeader()->viewport(), {3, cell.center().y()},
         QPoint(3, cell.center().y()) + below);
    EXPECT_EQ(window.Rows.CurrentRow(), 0);
    EXPECT_EQ(window.Rows.selectionModel()->selectedRows().size(), 2);
    Type("4");
    Press(Qt::Key_Down);
    EXPECT_EQ(window.Rows.CurrentRow(), 1);
    EXPECT_EQ(GridRow(window.Rows, 0), u"4|36.00");
}

namespace {

class frmPrices : public Window {
public:
    frmPrices() : Window(QStringLiteral("Prices")) { Rows.SetRows({}); }
    clsPart Part;
    Entry& Price = Body().Amount("fldPrice", "Price");
    Entry& Hours = Body().Decimal("fldHours", "Hours");
    Entry& Rate = Body().Percent("fldRate", "Rate");
    Entry& Jobs = Body().Text("fldJobs", "Jobs");
    EntryGrid& Rows = Body().Grid("lstRows", 3);
    GridColumn& Amount = Rows.Amount("Amount");
    GridColumn& Share = Rows.Percent("Share");
    GridColumn& Note = Rows.Text("Note");
    Entry& Weeks = Body().Number("fldWeeks", "Weeks", &Part.Weeks);
    Entry& Account = Body().Number("fldAccount", "Account", &Part.Account);
};

} // namespace

TEST_F(WindowTest, TheDecimalKeyOfTheNumberPadIsThePointInNumbersOnly) {
    frmPrices& window = OpenWindow<frmPrices>();
    Settle();
    const auto type = [](const QString& keys, Qt::KeyboardModifier commaFrom = Qt::KeypadModifier) {
        for (const QChar key : keys)
            QTest::keyClick(Focus(), key.toLatin1(), key == u',' ? commaFrom : Qt::NoModifier);
        Press(Qt::Key_Tab);
    };
    window.Price.Focus();
    for (const char* keys : {"450,50", "7,5", "8,25", "1,3"}) type(QString::fromLatin1(keys));
    for (const char* keys : {",5", "8,25", "1,3"}) type(QString::fromLatin1(keys)); // the first begins a cell
    EXPECT_EQ(window.Price.Text() + u' ' + window.Hours.Text() + u' ' + window.Rate.Text() + u' ' +
                  window.Jobs.Text(),
              u"$450.50 7.50 8.25% 1,3");
    EXPECT_EQ(GridRow(window.Rows, 0), u"$0.50|8.25%|1,3");
    window.Price.Focus();
    type(QStringLiteral("1,450"), Qt::NoModifier);
    EXPECT_EQ(window.Price.Text(), u"$1,450.00");
}

TEST_F(WindowTest, ASlipBesideTheDecimalPointMakesNoOtherAmount) {
    frmPrices& window = OpenWindow<frmPrices>();
    Settle();
    const struct {
        const char *Typed, *Amount, *Refused = nullptr;
    } cases[] = {{"12,50", "", "\"12,50\""}, {"12/50", "", "\"12/50\""},
                 {"12;50", "", "\"12;50\""}, {"7:30", "", "\"7:30\""},
                 {"7 1/2", "", "\"71/2\""},  {"(", "", "\"-\""},
                 {"1,234.50", "$1,234.50"},  {"(50.00)", "-$50.00"},
                 {"-5", "-$5.00"},           {".5", "$0.50"},
                 {"1w2.5=", "$12.50"},       {",;:/", "$12.50"}};
    const auto type = [&](const char* typed, const char* refused) {
        Type(QString::fromLatin1(typed));
        if (refused) User.Expect(QString::fromLatin1(refused) + QStringLiteral(" is not a number."));
        Press(Qt::Key_Tab);
    };
    for (const auto& [typed, amount, refused] : cases) {
        window.Price.Focus();
        type(typed, refused);
        if (refused)
            window.Price.SetText({});
        else
            EXPECT_EQ(window.Price.Text(), QString::fromLatin1(amount)) << typed;

        window.Rows.GoTo(window.Amount);
        window.Rows.FocusHere();
        type(typed, refused);
        if (refused)
            Press(Qt::Key_Escape);
        else
            EXPECT_EQ(window.Rows.TextOf(0, window.Amount), QString::fromLatin1(amount)) << typed;
    }
    window.Hours.Focus();
    type("7:30", "\"7:30\"");
    type("7.5", nullptr);
    type("8/25", "\"8/25\""); // of the rate
}

TEST_F(WindowTest, HoursAndWeeksThatAreNotWholeAreRefusedInsteadOfTenfold) {
    frmPrices& window = OpenWindow<frmPrices>();
    Settle();
    for (const QString typed : {"7.5", "7,5", "7:30", "7 1/2"}) {
        window.Weeks.Focus();
        Type(typed);
        User.Expect(QStringLiteral("is not a whole number."));
        Press(Qt::Key_Tab);
        EXPECT_EQ(window.Part.Weeks(), 0) << typed.toStdString();
        window.Weeks.SetText({});
    }
    window.Weeks.Focus();
    Type(QStringLiteral("1,040"));
    Press(Qt::Key_Tab);
    Type(QStringLiteral("101.00")); // digits that name something are taken without it
    Press(Qt::Key_Tab);
    EXPECT_EQ(window.Weeks.Text() + u' ' + window.Account.Text(), u"1040 10100");
}
