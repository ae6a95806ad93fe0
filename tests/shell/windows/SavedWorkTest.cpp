#include "../../TwoUsers.h"
#include "MenuWindows.h"

namespace {

// Agrees to everything, and gives up what can't be read.
class Impatient : public UserInterface {
public:
    Impatient() { SetUserInterface(this); }
    ~Impatient() override { SetUserInterface(nullptr); }
    int Message(const QString& text, int flags, const QString&) override {
        Told << text;
        const int kind = flags & 7;
        return kind == RetryCancel ? AnswerCancel : kind == OKOnly || kind == OKCancel ? AnswerOK : AnswerYes;
    }
    void ProgressBegan(const QString&, int, bool) override {}
    bool ProgressMade(int) override { return true; }
    void ProgressEnded() override {}

    QStringList Told;
};

struct Process {
    const char* Item;
    QList<const char*> Clicks;
    const char* Saved; // finds its work
    bool Closes = true;
};

} // namespace

// In the demonstration company work waits for each of them.
TEST(SavedWorkTest, IsToldTogetherWithWhatFailsAfterIt) {
    const char* posted = R"(SELECT count(*) FROM "GL Postings" WHERE Source <> 'GJ')";
    const Process processes[] = {
        {"mnuAPProc", {"btnOK"}, posted},
        {"mnuAPChecksByRange", {"btnPayAll", "btnOK"}, posted},
        {"mnuARProc", {"btnOK"}, posted},
        {"mnuARVoidReceipts", {"btnVoid"}, posted},
        {"mnuCBProcess", {"btnProcess"}, R"(SELECT min(Processed) FROM "CB Information")"},
        {"mnuTMProcess", {"btnOK"}, R"(SELECT min("Is Processed") = '1' FROM "TM Invoice")"},
        {"mnuPOIssuePrint", {"btnProcess"}, R"(SELECT min("Is Processed") = '1' FROM "PO Pending")", false},
        {"mnuPRPrintChecks", {"btnNext", "btnNext", "optPrinted0", "btnNext", "btnNext"}, posted},
        {"mnuPRVoidChecks", {"btnVoid"}, posted},
        {"mnuGLProcess", {"btnProcess"}, R"(SELECT count(*) = 0 FROM "GL Postings")"}};
    for (const Process& process : processes) {
        SCOPED_TRACE(process.Item);
        const ReportTray tray;
        const FirstStart start;
        Impatient user;
        ASSERT_TRUE(EnterCompany(2, SystemManager));
        BusyColleague bob;
        CommandOf(QString::fromLatin1(process.Item))();
        const QPointer<Window> window = OpenWindows().value(0);
        ASSERT_TRUE(window);
        for (auto* list : window->findChildren<QTreeWidget*>()) list->selectAll();
        bob.StandsStillAfter(process.Saved);
        for (const char* name : process.Clicks) Click(*window, name);
        EXPECT_EQ(user.Told.filter(InUse + QStringLiteral("\n\n") + WorkIsSaved).size(), 1)
            << qPrintable(user.Told.join(u'\n'));
        EXPECT_EQ(user.Told.filter(InUse).size(), 1);
        EXPECT_EQ(window.isNull(), process.Closes);
        delete window;
    }
}

// Nobody thinks that an entry is still to be saved because the window can't get ready for the next one.
TEST(SavedWorkTest, AnEntryThatIsSavedClosesItsWindowWhenWhatFollowsFails) {
    for (const char* button : {"btnSave", "btnExit"}) {
        SCOPED_TRACE(button);
        const FirstStart start;
        Impatient user;
        ASSERT_TRUE(EnterCompany(2, SystemManager));
        BusyColleague bob;
        CommandOf(QStringLiteral("mnuPREmployees"))();
        const QPointer<Window> window = OpenWindows().value(0);
        ASSERT_TRUE(dynamic_cast<EntryWindow&>(*window).OpenKey({QStringLiteral("101")}));
        TypeIn(*window, "fldAddress1", QStringLiteral("12 Elm Street"));
        bob.StandsStillAfter(R"(SELECT count(*) FROM "PR Employees" WHERE "Address 1" = '12 Elm Street')");
        Click(*window, button);
        EXPECT_EQ(user.Told.filter(InUse + QStringLiteral("\n\n") + WorkIsSaved).size(), 1)
            << qPrintable(user.Told.join(u'\n'));
        EXPECT_FALSE(window);
    }
}

// Each is told of, and the next time the program ends all the same. But what the user wants to save isn't lost.
TEST(SavedWorkTest, WhatFailsWhileWindowsCloseKeepsThemOpenOnce) {
    const FirstStart start;
    Impatient user;
    frmTW main;
    main.show();
    ASSERT_TRUE(EnterCompany(2, SystemManager));
    main.Refresh();
    BusyColleague bob;
    const auto failures = [&] {
        user.Told.clear();
        main.close();
        Settle();
        return user.Told.filter(InUse).size();
    };
    CommandOf(QStringLiteral("mnuPRPrintChecks"))();
    CommandOf(QStringLiteral("mnuGLAccounts"))();
    auto& chart = dynamic_cast<EntryWindow&>(*OpenWindows().last());
    ASSERT_TRUE(chart.OpenKey({QStringLiteral("10100"), QStringLiteral("0")}));
    TypeIn(chart, "fldAccount2", QStringLiteral("Cash"));
    bob.StandsStill();
    EXPECT_EQ(failures(), 2);
    EXPECT_EQ(OpenWindows().size(), 2);
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(failures(), i ? 1 : 2);
        EXPECT_EQ(OpenWindows(), QList<Window*>{&chart});
    }
    bob.Ends();
    Click(chart, "btnSave"); // the totals of the chart follow when it closes
    bob.StandsStill();
    EXPECT_EQ(failures(), 1);
    EXPECT_EQ(OpenWindows().size(), 1);
    EXPECT_EQ(failures(), 1);
    EXPECT_TRUE(OpenWindows().isEmpty());
}
