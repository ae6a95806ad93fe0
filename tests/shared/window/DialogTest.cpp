#include "Windows.h"
#include "ap/clsAPVendor.h"
#include "jc/clsJCCategory.h"
#include "shared/window/Dialogs.h"
#include "shared/window/FormParts.h"
#include "shared/window/PickList.h"
#include "shared/window/ReportWindow.h"
#include "shared/window/Selection.h"
#include "shared/window/Wizard.h"
#include <QToolTip>

namespace {

const CodeSource ledgerVendors(Codes::Vendors, CodeContext::GL, [](const CodeContext&) {
    return CodeList{{"     5", "Ace Lumber"}};
});

class DialogTest : public WindowTest {
protected:
    DialogTest() {
        for (const auto& [code, name] : {std::pair("1", "Zenith Roofing"), std::pair("5", "Ace Lumber"),
                                         std::pair("12", "best concrete"), std::pair("ABC", "Acme Paint")}) {
            clsAPVendor vendor;
            vendor.AddNew();
            vendor.Vendor = code;
            vendor.Name = name;
            vendor.Save();
        }
    }
};

} // namespace

TEST_F(DialogTest, APickListIsSortedAndSearched) {
    struct Case {
        int Heading; // clicked so many times
        int Times;
        const char* Typed;
        const char* Picked;
    };
    for (const Case& c : {Case{0, 0, "5", "     5"}, Case{0, 0, "lum", "     5"}, Case{0, 0, "a", "ABC"},
                          Case{0, 0, "6", "    12"}, Case{1, 1, "b", "    12"}, Case{1, 2, "ac", "ABC"},
                          Case{1, 1, "5", "     5"}, Case{0, 0, "", "     1"}}) {
        WhenOpens<PickList>([&](PickList& list) {
            auto* header = Find<QTreeWidget>(list, "gridPick").header();
            for (int i = 0; i < c.Times; ++i)
                QTest::mouseClick(header->viewport(), Qt::LeftButton, {},
                                  {header->sectionPosition(c.Heading) + 30, 5});
            Type(QString::fromLatin1(c.Typed));
            Picture(list, "pick");
            Press(Qt::Key_Return);
        });
        EXPECT_EQ(PickCode(Codes::Vendors), QString::fromLatin1(c.Picked)) << c.Typed;
    }
    WhenOpens<PickList>([](PickList& list) {
        Type("zz"); // neither such a row nor one after it
        Press(Qt::Key_Return);
        EXPECT_TRUE(list.isVisible());
        Press(Qt::Key_Escape);
    });
    EXPECT_EQ(PickCode(Codes::Vendors), QString());
    User.Expect("The list is empty.");
    EXPECT_EQ(PickCode(Codes::Employees), QString());
}

TEST_F(DialogTest, WhatNoPickListHasLeadsToTheRowAfterIt) {
    const QList<QStringList> rows{{"10100", "Cash", "10/05/2009", "$900.00"},
                                  {"20100", "Payables", "09/15/2010", "$1,250.00"},
                                  {"40000", "Materials", "11/01/2010", "$20,000.00"}};
    struct Case {
        int Heading;
        const char* Typed;
        const char* Picked;
    };
    for (const Case& c : {Case{0, "3", "40000"}, Case{0, "101005", "20100"}, Case{1, "n", "20100"},
                          Case{2, "9/16/2010", "40000"}, Case{3, "1300", "40000"}}) {
        WhenOpens<PickList>([&](PickList& list) {
            auto* header = Find<QTreeWidget>(list, "gridPick").header();
            if (c.Heading > 0)
                QTest::mouseClick(header->viewport(), Qt::LeftButton, {},
                                  {header->sectionPosition(c.Heading) + 30, 5});
            Type(QString::fromLatin1(c.Typed));
            Press(Qt::Key_Return);
        });
        EXPECT_EQ(PickRow("Accounts", {"Account", "Name", "Date", "Balance"}, rows).value(0), c.Picked)
            << c.Typed;
    }
}

TEST_F(DialogTest, AListBeginsAtWhatTheFieldHoldsAndThatTakenAgainChangesNothing) {
    class frmBill : public EntryWindow {
    public:
        frmBill() : EntryWindow(QStringLiteral("Bill")) {
            Vendor.Pick([] { return PickCode(Codes::Vendors); });
            Payee.List(Codes::Vendors);
            Lines.SetRows({{QStringLiteral("    12")}});
        }
        Entry& Vendor = Body().Code("fldVendor", "Vendor");
        EntryGrid& Lines = Body().Grid("lstLines", 3);
        GridColumn& Payee = Lines.Code("Payee");
    };
    frmBill& window = OpenWindow<frmBill>();
    Settle();
    const auto take = [&](const char* held) {
        window.Vendor.SetText(window.Vendor.Rules().Formed(held));
        window.Vendor.Focus();
        WhenOpens<PickList>([](PickList&) { Press(Qt::Key_Return); });
        Press(Qt::Key_F2);
        return window.Vendor.Text();
    };
    EXPECT_EQ(take("12"), u"    12");
    EXPECT_EQ(Focus(), &window.Lines);
    Press(Qt::Key_F2);
    Press(Qt::Key_Return);
    EXPECT_FALSE(Find(window, "btnSave").isEnabled());
    EXPECT_EQ(take("6"), u"    12"); // where typing it leads
    EXPECT_TRUE(Find(window, "btnSave").isEnabled());
    for (const char* held : {"zz", ""}) EXPECT_EQ(take(held), u"     1") << held;
}

TEST_F(DialogTest, AModuleMayHaveItsOwnListOfCodes) {
    CodeContext context;
    EXPECT_EQ(ListOf(Codes::Vendors, context).size(), 4);
    EXPECT_EQ(NameOf(Codes::Vendors, "12", context), u"best concrete");
    context.Module = CodeContext::GL;
    EXPECT_EQ(ListOf(Codes::Vendors, context).size(), 1);
    EXPECT_EQ(NameOf(Codes::Vendors, "12", context), u"");
    context.Database = 1;
    EXPECT_EQ(ListOf(Codes::Vendors, context).size(), 4);
}

TEST_F(DialogTest, AFileToWriteGetsItsEnding) {
    const QTemporaryDir folder;
    WhenOpens<QFileDialog>([](QFileDialog& dialog) {
        dialog.findChild<QLineEdit*>()->setFocus();
        Press(Qt::Key_Return);
    });
    EXPECT_EQ(ChooseFileToWrite("Export", "XML (*.xml);;All files (*.*)", folder.filePath("sent")),
              folder.filePath("sent.xml"));
    WhenOpens<QFileDialog>([](QFileDialog& dialog) {
        EXPECT_EQ(dialog.findChild<QLineEdit*>()->text(), "");
        Press(Qt::Key_Escape);
    });
    EXPECT_EQ(ChooseFile("Import", "XML (*.xml)", folder.filePath("folder not yet made")), QString());
}

TEST_F(DialogTest, AReportRunsOnTheRangesThatItsButtonShows) {
    class frmList : public ReportWindow {
    public:
        frmList() : ReportWindow(QStringLiteral("AP Vendor List")) {}
        RangeButton& Vendors = Body().Range("btnVendors", "All &Vendors", Codes::Vendors);
        Entry& Materials = Body().CheckBox("chkMaterials", "Include material suppliers");
        QString Printed;
        void Print(int destination) override {
            Printed = QString::number(destination) + u' ' + Vendors.List();
            EXPECT_TRUE(QApplication::overrideCursor()); // it waits
        }
    };
    frmList& window = OpenWindow<frmList>();
    WhenOpens<Window>([this](Window& ranges) {
        TypeIn(ranges, "fldVendor", "5-12");
        EXPECT_EQ(Find<QTreeWidget>(ranges, "lstVendor").selectedItems().size(), 2);
        auto& list = Find<QTreeWidget>(ranges, "lstVendor");
        list.topLevelItem(0)->setSelected(true);
        EXPECT_EQ(list.topLevelItem(0)->text(0), u"1"); // without blanks before it
        EXPECT_EQ(Shown(ranges, "fldVendor"), u"1-12");
        Picture(ranges, "ranges");
        list.setFocus();
        Type("6"); // no such vendor, which is not all of them
        User.Expect("6 is not in the list.");
        Press(Qt::Key_Return);
        Type("1-12");
        Press(Qt::Key_Return);
    });
    Click(window, "btnVendors");
    EXPECT_EQ(window.Vendors.text(), u"&Vendors: 1-12");
    Click(window, "btnPrint");
    EXPECT_EQ(window.Printed, u"1 1-12");
    window.Vendors.SetList(
        QStringLiteral("1, 5, 12, 13, 14, 15, 16, 17, 18, 19, 20, 21, 22, 23, 24, 25, 26, 27, 28"));
    EXPECT_TRUE(window.Vendors.text().endsWith(u"..."));
    window.Vendors.SetList(window.Vendors.List() + QStringLiteral("; categories: 100"));
    EXPECT_TRUE(window.Vendors.text().endsWith(u" ...; categories: 100"));
    Picture(window, "report");
    Press(Qt::Key_Escape);
    EXPECT_TRUE(OpenWindows().isEmpty());
}

TEST_F(DialogTest, WhatIsNoCodeIsLookedUpAmongTheNames) {
    for (const auto& [code, name] :
         {std::pair("AMERIC", "American Drywall"), std::pair("AMLUM", "American Lumber"),
          std::pair("LUMBER", "Timber Yard"), std::pair("SMITH", "Smith, Al"), std::pair("9", "84 Supply")}) {
        clsAPVendor vendor;
        vendor.AddNew();
        vendor.Vendor = code;
        vendor.Name = name;
        vendor.Save();
    }
    const struct {
        const char* Typed;
        const char* Taken;
        int Offered = 0; // vendors, beginning at the one meant
    } cases[] = {{"zenith", "1"},
                 {"roof, 5-12, ABC", "1, 5-12, ABC"},
                 {"american lumber", "AMLUM", 2}, // not AMERIC, which is as long as a code can be
                 {"smith, al", "SMITH"},
                 {"ace, supply, acme", "5, 9, ABC"},
                 {"lumber", "lumber"}, // a code
                 {" 5", "5"},
                 {"a-b", "a-b"},
                 {"A-Z", "A-Z"},
                 {"1-AMERIC", "1-AMERIC"}};
    for (const auto& [typed, taken, offered] : cases) {
        WhenOpens<Window>([&, typed = typed, offered = offered](Window& ranges) {
            TypeIn(ranges, "fldVendor", QString::fromLatin1(typed));
            if (offered)
                WhenOpens<PickList>([offered](PickList& several) {
                    EXPECT_EQ(Find<QTreeWidget>(several, "gridPick").topLevelItemCount(), offered);
                    Picture(several, "which-one");
                    Press(Qt::Key_Return);
                });
            Press(Qt::Key_Return);
        });
        QList<RangeChoice> choices{{Codes::Vendors, {}}};
        EXPECT_TRUE(ChooseRanges("Vendors", choices));
        EXPECT_EQ(choices.first().List, QString::fromLatin1(taken)) << typed;
    }
    WhenOpens<Window>([this](Window& ranges) {
        TypeIn(ranges, "fldVendor", "84"); // a mistyped code
        User.Expect("84 is not in the list.");
        Press(Qt::Key_Return);
        TypeIn(ranges, "fldVendor", "american");
        WhenOpens<PickList>([](PickList&) { Press(Qt::Key_Escape); });
        Press(Qt::Key_Return);
        EXPECT_EQ(Shown(ranges, "fldVendor"), u"american");
        auto& list = Find<QTreeWidget>(ranges, "lstVendor"); // a click there chooses, and asks nothing
        QTest::mouseClick(list.viewport(), Qt::LeftButton, {},
                          list.visualItemRect(list.topLevelItem(1)).center());
        EXPECT_EQ(Shown(ranges, "fldVendor"), u"5");
        Press(Qt::Key_Escape);
    });
    QList<RangeChoice> choices{{Codes::Vendors, {}}};
    EXPECT_FALSE(ChooseRanges("Vendors", choices));
}

TEST_F(DialogTest, CategoriesAreChosenOfTheJobsChosen) {
    for (const auto& [job, category] : {std::pair("1", "10"), std::pair("1", "20"), std::pair("2", "30")}) {
        clsJCCategory row;
        row.AddNew();
        row.Job = job;
        row.Category = category;
        row.Save();
    }
    clsParse parse;
    parse.CategoryParse = QStringLiteral("20");
    WhenOpens<Window>([](Window& ranges) {
        auto& categories = Find<QTreeWidget>(ranges, "lstCategory");
        EXPECT_EQ(categories.topLevelItemCount(), 3);
        TypeIn(ranges, "fldJob", "1");
        EXPECT_EQ(categories.topLevelItemCount(), 2);
        EXPECT_TRUE(categories.topLevelItem(1)->isSelected());
        Press(Qt::Key_Tab); // to the categories, past the list of jobs
        Type("10");
        Picture(ranges, "jobs-and-categories");
        Press(Qt::Key_Return);
    });
    EXPECT_TRUE(parse.ShowForm(clsParse::JobsAndCategories));
    EXPECT_EQ(parse.JobParse, u"1");
    EXPECT_EQ(parse.CategoryParse, u"10");
}

TEST_F(DialogTest, AWizardStaysWhereSomethingIsMissing) {
    class frmWizard : public Wizard {
    public:
        frmWizard() : Wizard(QStringLiteral("Merge")) {}
        Form& First = Page();
        QLabel* Hello = First.Note("This wizard merges archives.");
        Form& Second = Page();
        Entry& Month = Second.Number("fldMonth", "Month");
        int Next(int page) override {
            if (page == 0) return 1;
            if (!Month.IsBlank()) return Finished;
            Message("Which month?");
            return page;
        }
    };
    WhenOpens<frmWizard>([this](frmWizard& wizard) {
        Press(Qt::Key_Return);
        EXPECT_EQ(wizard.CurrentPage(), 1);
        EXPECT_EQ(Focus(), wizard.Month.Widget());
        User.Expect("Which month?");
        Press(Qt::Key_Return);
        User.Expect("Cancel this wizard?", AnswerNo);
        Press(Qt::Key_Escape);
        Picture(wizard, "wizard");
        TypeIn(wizard, "fldMonth", "9");
        Click(wizard, "btnNext");
    });
    EXPECT_TRUE(frmWizard().Run());

    // The second click of a double click was not meant for the page that the first one has shown, nor for what stands
    // there now in the button's place.
    WhenOpens<frmWizard>([](frmWizard& wizard) {
        Click(wizard, "btnNext");
        for (const char* below : {"btnNext", "btnBack"}) {
            QTest::mouseDClick(&Find(wizard, below), Qt::LeftButton);
            QTest::mouseRelease(&Find(wizard, below), Qt::LeftButton);
            EXPECT_EQ(wizard.CurrentPage(), 1);
        }
        Click(wizard, "btnBack");
        Click(wizard, "btnNext");
        EXPECT_EQ(wizard.CurrentPage(), 1);
        TypeIn(wizard, "fldMonth", "9");
        Click(wizard, "btnNext");
    });
    EXPECT_TRUE(frmWizard().Run());
}

TEST_F(DialogTest, TheSecondClickOfADoubleClickDoesNothingToWhatTheFirstOneHasOpenedOrUncovered) {
    class frmAsks : public Window {
    public:
        explicit frmAsks(int depth) : Window(QStringLiteral("Question")) {
            Button("btnMore", QStringLiteral("More"), [this, depth] {
                ++Pressed;
                if (depth > 0) frmAsks(depth - 1).Run();
            });
            ExitButton("btnExit", QStringLiteral("Exit"));
        }
        int Pressed = 0;
    };
    const auto second = [](QWidget& button) { Slip(button, {5, 5}, {6, 5}, true); };
    frmAsks& window = OpenWindow<frmAsks>(1);
    QPushButton& more = Find<QPushButton>(window, "btnMore");
    WhenOpens<frmAsks>([&](frmAsks& opened) {
        second(Find(opened, "btnMore"));
        EXPECT_EQ(opened.Pressed, 0);
        Click(opened, "btnMore");
        EXPECT_EQ(opened.Pressed, 1);
        Click(opened, "btnExit");
    });
    Click(window, "btnMore");
    second(more);
    EXPECT_EQ(window.Pressed, 1);
    WhenOpens<frmAsks>([&](frmAsks& opened) { Click(opened, "btnExit"); });
    Click(window, "btnMore");
    EXPECT_EQ(window.Pressed, 2);
}

TEST_F(DialogTest, ADoubleClickPrintsOnceAndMovesARowTwiceAndASlipSelectsNoSecondRow) {
    class frmPrint : public Window {
    public:
        frmPrint() : Window(QStringLiteral("Print")) {
            Button("btnPrint", QStringLiteral("Print"), [this] { ++Printed; });
        }
        int Printed = 0;
        TwoLists Jobs{Body(), "All", "Chosen", true};
    };
    frmPrint& window = OpenWindow<frmPrint>();
    const QStringList jobs{QStringLiteral("1"), QStringLiteral("2"), QStringLiteral("3")};
    window.Jobs.Show({{"1", "Oak"}, {"2", "Elm"}, {"3", "Ash"}}, jobs);
    Settle();
    auto& list = Find<QTreeWidget>(window, "lstSelected");
    const QRect row = list.visualItemRect(list.topLevelItem(2));
    for (const auto& [way, selected] : {std::pair(row.height(), 2), {3, 1}}) {
        Slip(*list.viewport(), row.topLeft() + QPoint(9, 1), row.topLeft() + QPoint(9, 1 - way));
        EXPECT_EQ(list.selectedItems().size(), selected);
    }
    for (const char* name : {"btnPrint", "btnUp"}) {
        Click(window, name);
        Slip(Find(window, name), {12, 9}, {13, 9}, true);
    }
    EXPECT_EQ(window.Printed, 1);
    EXPECT_EQ(window.Jobs.Chosen().join(u' '), u"3 1 2");
}

// The program's own message boxes and progress, in place of the script.
TEST(ScreenTest, MessagesReturnTheButtonPressed) {
    const Dialogs screen;
    struct Case {
        int Flags;
        Qt::Key Key;
        int Answer;
    };
    for (const Case& c :
         {Case{OKOnly, Qt::Key_Return, AnswerOK}, Case{OKCancel, Qt::Key_Escape, AnswerCancel},
          Case{YesNo | QuestionIcon, Qt::Key_Return, AnswerYes}, Case{YesNo, Qt::Key_Escape, AnswerNo},
          Case{YesNo | SecondButtonDefault, Qt::Key_Return, AnswerNo},
          Case{YesNoCancel, Qt::Key_Escape, AnswerCancel}, Case{YesAllNo, Qt::Key_A, AnswerAll},
          Case{YesAllNo | SecondButtonDefault, Qt::Key_Return, AnswerNo}}) {
        QTimer::singleShot(50, [&] {
            QWidget* box = QApplication::activeModalWidget();
            ASSERT_TRUE(box && QTest::qWaitForWindowActive(box)); // Alt keys need it
            QTest::keyClick(box->focusWidget(), c.Key, c.Key == Qt::Key_A ? Qt::AltModifier : Qt::NoModifier);
        });
        EXPECT_EQ(AppMsgBox(QStringLiteral("Save <this> entry?"), c.Flags), c.Answer) << c.Flags;
    }
}

TEST(ScreenTest, ATipShowsANameAsItStands) {
    QToolTip::showText({}, QStringLiteral("<img src=x>"));
    const auto tips = QApplication::topLevelWidgets();
    const auto tip =
        std::ranges::find_if(tips, [](const QWidget* w) { return w->windowType() == Qt::ToolTip; });
    ASSERT_NE(tip, tips.end());
    EXPECT_EQ(qobject_cast<QLabel*>(*tip)->textFormat(), Qt::PlainText);
}

TEST(ScreenTest, ALongListLeavesTheQuestionAndItsButtonsInSight) {
    const Dialogs screen;
    QTimer::singleShot(50, [] {
        QWidget* box = QApplication::activeModalWidget();
        ASSERT_TRUE(box && QTest::qWaitForWindowActive(box));
        EXPECT_LT(box->height(), 600);
        Picture(*box, QStringLiteral("longmessage"));
        QTest::keyClick(box->focusWidget(), Qt::Key_Return);
    });
    const QStringList invoices(80, QStringLiteral("Invoice 2022 for job 2003: $6,730.00"));
    EXPECT_EQ(AppMsgBox(FirstLines(QStringLiteral("These will be deleted:"), invoices) +
                            QStringLiteral("\n\nDo you want that?"),
                        YesNo | SecondButtonDefault),
              AnswerNo);
}

// A single long step, such as compacting the books, never gets to show its window.
TEST(ScreenTest, ThePointerWaitsAsLongAsWorkLastsButNotForAnAnswer) {
    const Dialogs screen;
    {
        const Progress work(QStringLiteral("Compacting"), 1);
        EXPECT_TRUE(QApplication::overrideCursor());
        QTimer::singleShot(0, [] {
            EXPECT_FALSE(QApplication::overrideCursor());
            QApplication::activeModalWidget()->close();
        });
        AppMsgBox(QStringLiteral("Bring them back?"));
        EXPECT_TRUE(QApplication::overrideCursor());
    }
    EXPECT_FALSE(QApplication::overrideCursor());
}

TEST(ScreenTest, OnlyCancelReachesTheWindowOfLongWork) {
    const Dialogs screen;
    QPushButton behind;
    behind.show();
    int clicks = 0;
    QObject::connect(&behind, &QPushButton::clicked, [&] { ++clicks; });
    Progress work(QStringLiteral("Refreshing totals"), 100, true);
    EXPECT_TRUE(work.Advance());
    EXPECT_FALSE(QApplication::activeModalWidget()); // not for a moment's work
    QTest::qWait(450);
    EXPECT_TRUE(work.Advance());
    QWidget* window = QApplication::activeModalWidget();
    ASSERT_TRUE(window);
    Picture(*window, QStringLiteral("progress"));
    QTest::qWait(60);
    QTest::mouseClick(behind.windowHandle(), Qt::LeftButton, {}, {5, 5});
    EXPECT_TRUE(work.Advance());
    EXPECT_EQ(clicks, 0);
    QTest::qWait(60);
    {
        Progress inner(QStringLiteral("Job 12"), 5); // cannot be cancelled on its own
        QTest::keyClick(window, Qt::Key_Escape);
        EXPECT_TRUE(inner.Advance());
        EXPECT_TRUE(window->isVisible());
        Picture(*window, QStringLiteral("progress"));
        QTest::qWait(60);
    }
    work.Reached(QStringLiteral("Job 13"));
    EXPECT_TRUE(work.Advance());
    EXPECT_EQ(Shown(*window, "txtItem"), u"Job 13");
    QTest::mouseClick(&Find(*window, "btnCancel"), Qt::LeftButton);
    EXPECT_FALSE(work.Advance());
}

TEST_F(DialogTest, ModuleWindowsShareTheMainWindow) {
    class frmFirst : public EntryWindow {
    public:
        frmFirst() : EntryWindow(QStringLiteral("First")) {}
        Entry& One = Body().Page("Setup").Text("fldOne", "One").Hint("Enter one");
        Entry& Two = Body().Page("Balances").Text("fldTwo", "Two");
    };
    class frmSecond : public Window {
    public:
        frmSecond() : Window(QStringLiteral("Second")) {}
        Entry& Other = Body().Text("fldOther", "Other");
    };
    QMainWindow main;
    auto* area = new QMdiArea;
    main.setCentralWidget(area);
    main.resize(700, 500);
    main.show();
    main.activateWindow();
    QString hint;
    SetWorkArea(area);
    SetStatusLine([&](int panel, const QString& text) {
        if (panel == 0) hint = text;
    });
    frmFirst& first = OpenWindow<frmFirst>();
    Settle();
    EXPECT_EQ(hint, u"Enter one");
    OpenWindow<frmSecond>();
    Settle();
    EXPECT_EQ(&OpenWindow<frmFirst>(), &first); // each stands open once
    Settle();
    area->activeSubWindow()->showMinimized();
    OpenWindow<frmSecond>();
    Settle();
    EXPECT_EQ(&OpenWindow<frmFirst>(), &first);
    Settle();
    EXPECT_EQ(area->subWindowList().size(), 2);
    EXPECT_EQ(Focus(), first.One.Widget());
    Press(Qt::Key_Tab); // turns to the page of the next field
    EXPECT_EQ(Focus(), first.Two.Widget());
    Press(Qt::Key_PageUp, Qt::ControlModifier);
    EXPECT_EQ(Focus(), first.One.Widget());
    Type("x");
    Picture(main, "main");
    User.Expect("Save this entry?", AnswerCancel);
    area->activeSubWindow()->close();
    EXPECT_EQ(OpenWindows().size(), 2);
    User.Expect("Save this entry?", AnswerNo);
    Click(first, "btnExit");
    EXPECT_EQ(area->subWindowList().size(), 1);
    SetStatusLine({});
    SetWorkArea(nullptr);
}

TEST(Selection, ANameThatIsTypedLeadsToOneCodeOnly) {
    QStringList names;
    for (const CodeAndName& row :
         ByName({{"1", " Smith"}, {"2", "Adams"}, {"3", "SMITH"}, {"4", "Smith (3)"}}))
        names << row.Code;
    EXPECT_EQ(names, QStringList({"Smith (1)", "Adams", "SMITH (3)", "Smith (3) (4)"}));
}

TEST(Selection, ANameThatSeveralBearMeansTheOnlyLikelyOne) {
    const CodeList all = ByName({{"OAK1", "Oak Homes"},
                                 {"OAK2", "Oak Homes"},
                                 {"OAK3", "Oak Homes West"},
                                 {"ELM", "Elm"},
                                 {"SMITH", "Smith"},
                                 {"SMITH2", "Smith"}});
    const auto meant = [&](const char* typed, const QString& likely) {
        CodeList those = all;
        those.removeIf([&](const CodeAndName& each) { return !likely.split(u' ').contains(each.Name); });
        QStringList codes;
        for (const CodeAndName& each : MeantByName(QString::fromLatin1(typed), those, all))
            codes << each.Name;
        return codes.join(u' ');
    };
    const struct {
        const char *Typed, *Likely, *Meant;
    } cases[] = {{"oak homes", "OAK2", "OAK2"},
                 {"oak homes", "OAK1 OAK2", "OAK1 OAK2"},
                 {"oak homes", "ELM", "OAK1 OAK2"},
                 {"oak", "OAK2 OAK3", "OAK2"},
                 {"oak homes (", "OAK1 OAK2", "OAK1 OAK2"},
                 {"Oak Homes (OAK1)", "OAK2", "OAK1"},
                 {"oak1", "OAK2", "OAK1"},
                 {"oak homes w", "OAK2", "OAK3"},
                 {"smith", "SMITH2", "SMITH2"}, // not the code
                 {"smith (smith)", "SMITH2", "SMITH"},
                 {"ash", "OAK2", ""}};
    for (const auto& [typed, likely, expected] : cases)
        EXPECT_EQ(meant(typed, QString::fromLatin1(likely)), QString::fromLatin1(expected)) << typed;
}
