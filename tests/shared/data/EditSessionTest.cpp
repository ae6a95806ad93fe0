#include "shared/data/EditSession.h"

#include "TwoUsers.h"
#include "jc/JobCost.h"
#include <QTemporaryDir>

namespace {

// Job 200 with categories 100 and 150, two costs and a payment; one user has it open, the other posts.
class EditSessionTest : public JobCostTest {
protected:
    EditSessionTest() {
        AddCategory("150", "Roof");
        Post("100", "M", "ACE", "1", 400_usd);
        Post("150", "L", "BOB", "2", 50_usd);
        Pay(55);
        Open();
    }
    void Open() {
        const QString job = QStringLiteral("   200"), ofJob = QStringLiteral("Job = ?");
        ASSERT_TRUE(Session.Load({RowsOf<clsJCJob>(ofJob, {job}), RowsOf<clsJCCategory>(ofJob, {job}),
                                  RowsOf<clsJCDetail>(ofJob, {job}), RowsOf<clsJCPayment>(ofJob, {job})},
                                 QStringLiteral("Job")));
    }
    static void Pay(int check) {
        clsJCPayment payment;
        payment.AddNew();
        payment.Job = "200";
        payment.Category = "100";
        payment.Class = "M";
        payment.Vendor = "ACE";
        payment.Invoice = "1";
        payment.Check = check;
        payment.Amount = 10_usd;
        EXPECT_TRUE(payment.Save());
    }
    void Rename(const char* from, const char* to) {
        clsJCCategory category(Session.Data());
        ASSERT_TRUE(category.Read("=", "200", from));
        category.Category = to;
        ASSERT_TRUE(category.SaveMoved());
    }
    bool Save() { return Session.Save(QStringLiteral("Save Job")); }
    void ExpectRefusal(const char* reason) { User.Expect(QString::fromUtf8(reason)); }

    EditSession Session;
};

class clsOrder : public Record {
public:
    explicit clsOrder(Database& database) : Record(database, "Orders", "clsOrder") {}
    AutoNumber Number{this, "Number"};
    Field<QString> Name{this, "Name", 20};

protected:
    void Describe(TableLayout&) const override {}
};
class clsOrderLine : public Record {
public:
    explicit clsOrderLine(Database& database) : Record(database, "Order Lines", "clsOrderLine") {}
    Field<int> Number{this, "Number"};
    Field<short> Line{this, "Line"};

protected:
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"Number", "Line"});
        layout.BelongsTo("Orders", {"Number"});
    }
};

} // namespace

TEST_F(EditSessionTest, OpensWhileAColleagueProcesses) {
    BusyColleague bob;
    bob.Books.ExecuteScript(QStringLiteral("BEGIN IMMEDIATE"));
    Open();
}

TEST_F(EditSessionTest, ARenamedKeyTakesAlongWhatOthersPostMeanwhile) {
    Rename("100", "110");
    ASSERT_TRUE(Post("110", "M", "ACE", "1", 450_usd, "200", Session.Data()));
    ASSERT_TRUE(Post("100", "S", "CAL", "9", 25_usd)); // somebody else, under the old number
    Pay(56);
    ASSERT_TRUE(Save());
    EXPECT_EQ(Actual("110"), 475_usd);
    clsJCDetail detail;
    EXPECT_TRUE(detail.Read("=", "200", "110", "S", "CAL", "9"));
    ASSERT_TRUE(detail.Read("=", "200", "110", "M", "ACE", "1"));
    EXPECT_EQ(detail.Amount(), 450_usd);
    EXPECT_EQ(detail.TotalPayments(), 20_usd);
    EXPECT_EQ(clsJCCategory().RecordCount("200"), 2);
}

TEST_F(EditSessionTest, FieldsOfOneRowThatTwoUsersChangeAreMergedOrRefused) {
    clsJCCategory mine(Session.Data()), theirs;
    ASSERT_TRUE(mine.Read("=", "200", "100") && theirs.Read("=", "200", "100"));
    mine.Budget = 500_usd;
    theirs.Name = "Frame";
    ASSERT_TRUE(mine.Save() && theirs.Save());
    theirs.Budget = 600_usd;
    theirs.Save();
    ExpectRefusal("\"Budget\" is now \"$600.00\"");
    EXPECT_FALSE(Save());
    mine.Budget = 0_usd; // as it was loaded: theirs stands
    mine.Vendor = "ACE";
    mine.Save();
    EXPECT_TRUE(Save());
    ASSERT_TRUE(theirs.Read("=", "200", "100"));
    EXPECT_EQ(theirs.Budget(), 600_usd);
    EXPECT_EQ(theirs.Name(), u"Frame");
    EXPECT_EQ(theirs.Vendor(), u"ACE");
}

TEST_F(EditSessionTest, RemovedRowsTakenKeysAndNewChildrenOfDeletedRowsAreRefused) {
    {
        EditLevel level(Session);
        ASSERT_TRUE(clsJCCategory(Session.Data()).Delete("200", "100"));
        Post("100", "S", "CAL", "9", 25_usd);
        ExpectRefusal("JC Detail 200 / 100 / S / CAL / 9 was added.");
        EXPECT_FALSE(Save());
    }
    {
        EditLevel level(Session);
        Post("150", "M", "NEW", "1", 10_usd, "200", Session.Data());
        Post("150", "M", "NEW", "1", 99_usd);
        ExpectRefusal("JC Detail 200 / 150 / M / NEW / 1 was added.");
        EXPECT_FALSE(Save());
    }
    Post("150", "L", "BOB", "2", 70_usd, "200", Session.Data());
    clsJCDetail().Delete("200", "150", "L", "BOB", "2");
    ExpectRefusal("JC Detail 200 / 150 / L / BOB / 2 was removed.");
    EXPECT_FALSE(Save());
    EXPECT_EQ(Actual("150"), 99_usd);
    EXPECT_EQ(Actual("100"), 425_usd);
}

TEST_F(EditSessionTest, KeysCanBeSwapped) {
    Rename("100", "999");
    Rename("150", "100");
    Rename("999", "150");
    ASSERT_TRUE(Save());
    EXPECT_EQ(Actual("150"), 400_usd);
    EXPECT_EQ(Actual("100"), 50_usd);
}

TEST_F(EditSessionTest, ARowTakesTheKeyThatAnotherOneLeaves) {
    Post("100", "M", "BOB", "1", 30_usd);
    Open();
    clsJCDetail detail(Session.Data());
    for (const auto& [from, to] : {std::pair("BOB", "CAL"), std::pair("ACE", "BOB")}) {
        ASSERT_TRUE(detail.Read("=", "200", "100", "M", from, "1"));
        detail.Vendor = to;
        ASSERT_TRUE(detail.SaveMoved());
    }
    ASSERT_TRUE(Save());
    clsJCDetail saved;
    ASSERT_TRUE(saved.Read("=", "200", "100", "M", "CAL", "1"));
    EXPECT_EQ(saved.Amount(), 30_usd);
    ASSERT_TRUE(saved.Read("=", "200", "100", "M", "BOB", "1"));
    EXPECT_EQ(saved.Amount(), 400_usd);
    EXPECT_EQ(saved.TotalPayments(), 10_usd);
}

TEST_F(EditSessionTest, LoadedAgainItHoldsWhatOthersHaveDoneAndKeepsTheUsersChanges) {
    Post("100", "M", "OLD", "1", 5_usd);
    Open();
    Rename("100", "110");
    Post("110", "M", "ACE", "1", 450_usd, "200", Session.Data());
    Post("110", "S", "NEW", "1", 7_usd, "200", Session.Data());
    Post("150", "L", "BOB", "2", 60_usd); // somebody else from here on
    Post("100", "S", "CAL", "9", 25_usd);
    Post("300", "S", "CAL", "9", 1_usd);
    ASSERT_TRUE(clsJCDetail().Delete("200", "100", "M", "OLD", "1"));
    Open();
    clsJCCategory category(Session.Data());
    ASSERT_TRUE(category.Read("=", "200", "110"));
    EXPECT_EQ(category.Actual(), 482_usd);
    ASSERT_TRUE(category.Read("=", "200", "150"));
    EXPECT_EQ(category.Actual(), 60_usd);
    clsJCDetail detail(Session.Data());
    QStringList costs;
    for (const clsJCDetail& cost : Each(detail))
        costs << cost.Category().trimmed() + cost.Vendor().trimmed() + cost.Amount().ToText();
    EXPECT_EQ(costs.join(u' '), u"110ACE$450.00 110CAL$25.00 110NEW$7.00 150BOB$60.00 300CAL$1.00");
    ASSERT_TRUE(Save());
    EXPECT_EQ(Actual("110"), 482_usd);
    EXPECT_EQ(Actual("150"), 60_usd);
    EXPECT_EQ(clsJCDetail().RecordCount(), 5);
}

TEST_F(EditSessionTest, LoadedAgainItStillRefusesWhatContradictsOthers) {
    Post("150", "L", "BOB", "2", 70_usd, "200", Session.Data());
    ASSERT_TRUE(clsJCCategory(Session.Data()).Delete("200", "100"));
    Post("150", "L", "BOB", "2", 60_usd);
    Post("100", "S", "CAL", "9", 25_usd);
    Open();
    ExpectRefusal("JC Detail 200 / 100 / S / CAL / 9 was added.");
    EXPECT_FALSE(Save());
    ExpectRefusal("\"Amount\" is now \"$60.00\"");
    EXPECT_FALSE(Save());
    EXPECT_EQ(Actual("100"), 425_usd);
    EXPECT_EQ(Actual("150"), 60_usd);
}

TEST_F(EditSessionTest, ACostThatWentToAnotherJobStaysThereWhenItsFormerOneIsDeleted) {
    clsJCJob other;
    other.Job = "300";
    ASSERT_TRUE(other.Save());
    AddCategory("100", "Walls", "300");
    clsJCDetail moved;
    ASSERT_TRUE(moved.Read("=", "200", "100", "M", "ACE", "1"));
    moved.Job = "300";
    ASSERT_TRUE(moved.SaveMoved());
    {
        EditLevel level(Session);
        ASSERT_TRUE(clsJCJob(Session.Data()).Delete("200"));
        ExpectRefusal("JC Detail 200 / 100 / M / ACE / 1 was removed.");
        EXPECT_FALSE(Save());
    }
    Open();
    EXPECT_FALSE(clsJCDetail(Session.Data()).Read("=", "200", "100", "M", "ACE", "1"));
    ASSERT_TRUE(clsJCJob(Session.Data()).Delete("200"));
    EXPECT_TRUE(Save());
    ASSERT_TRUE(moved.Read("=", "300", "100", "M", "ACE", "1"));
    EXPECT_EQ(moved.Amount(), 400_usd);
}

TEST_F(EditSessionTest, ARowThatTookThePlaceOfARemovedOneIsAnotherOne) {
    clsJCDetail theirs;
    ASSERT_TRUE(theirs.Read("=", "200", "150", "L", "BOB", "2")); // the last one: the next takes its place
    const Bookmark place = theirs.BookMark();
    ASSERT_TRUE(theirs.Delete());
    Post("100", "S", "CAL", "9", 25_usd);
    ASSERT_TRUE(theirs.Read("=", "200", "100", "S", "CAL", "9"));
    ASSERT_EQ(theirs.BookMark(), place);
    EXPECT_FALSE(Session.Knows(theirs));
    Post("150", "L", "BOB", "2", 70_usd, "200", Session.Data());
    ExpectRefusal("JC Detail 200 / 150 / L / BOB / 2 was removed.");
    EXPECT_FALSE(Save());
    EXPECT_EQ(Actual("100"), 425_usd);
}

TEST_F(EditSessionTest, ANewRowJoinsTheOneThatAPostingCreatedMeanwhile) {
    Post("300", "M", "ACE", "1", 7_usd, "200", Session.Data());
    clsJCCategory mine(Session.Data());
    ASSERT_TRUE(mine.Read("=", "200", "300"));
    mine.Name = "Doors";
    mine.Budget = 90_usd;
    ASSERT_TRUE(mine.Save());
    Post("300", "S", "CAL", "9", 25_usd);
    ASSERT_TRUE(Save());
    clsJCCategory category;
    ASSERT_TRUE(category.Read("=", "200", "300"));
    EXPECT_EQ(category.Actual(), 32_usd);
    EXPECT_EQ(category.Budget(), 90_usd);
    EXPECT_EQ(category.Name(), u"Doors");
    EXPECT_EQ(clsJCDetail().RecordCount("200", "300"), 2);
}

TEST_F(EditSessionTest, ARowLeavesItsParentBeforeThatIsDeletedAndItsKeyUsedAgain) {
    clsJCDetail detail(Session.Data());
    ASSERT_TRUE(detail.Read("=", "200", "100", "M", "ACE", "1"));
    detail.Category = "300"; // which this creates
    ASSERT_TRUE(detail.SaveMoved());
    ASSERT_TRUE(clsJCCategory(Session.Data()).Delete("200", "100"));
    Post("100", "L", "BOB", "3", 7_usd, "200", Session.Data());
    ASSERT_TRUE(Save());
    EXPECT_EQ(Actual("300"), 400_usd);
    EXPECT_EQ(Actual("100"), 7_usd);
    ASSERT_TRUE(clsJCDetail().Read("=", "200", "300", "M", "ACE", "1"));
    EXPECT_EQ(clsJCPayment().RecordCount(), 1);
}

TEST_F(EditSessionTest, CancellingTheInnerLevelKeepsTheOuterOnesChanges) {
    Post("100", "M", "ACE", "1", 450_usd, "200", Session.Data());
    {
        EditLevel details(Session);
        Post("100", "L", "BOB", "2", 100_usd, "200", Session.Data());
        {
            EditLevel payments(Session);
            ASSERT_TRUE(clsJCPayment(Session.Data()).Delete("200", "100", "M", "ACE", "1", 55));
            payments.Keep();
        }
    }
    {
        EditLevel details(Session);
        Post("100", "L", "BOB", "3", 1_usd, "200", Session.Data());
        details.Keep();
    }
    ASSERT_TRUE(Save());
    EXPECT_EQ(Actual(), 451_usd);
    EXPECT_EQ(clsJCPayment().RecordCount(), 1);
}

TEST_F(EditSessionTest, WhatBelongsToTheSaveMayRefuseIt) {
    Rename("100", "110");
    ExpectRefusal("Not now");
    EXPECT_FALSE(Session.Save(QStringLiteral("Save Job"), [] {
        AppMsgBox(QStringLiteral("Not now"));
        throw Abandoned{};
    }));
    EXPECT_EQ(Actual("100"), 400_usd);
    EXPECT_TRUE(Save());
}

TEST_F(EditSessionTest, AutomaticNumbersAreGivenAtTheSave) {
    LayoutSet set;
    set.Add<clsOrder>();
    set.Add<clsOrderLine>();
    set.CreateTables(CompanyDatabase());
    EditSession orders;
    const QString none = QStringLiteral("Number = ?");
    ASSERT_TRUE(orders.Load({RowsOf<clsOrder>(none, {0}), RowsOf<clsOrderLine>(none, {0})}, {}));
    clsOrder order(orders.Data()), theirs(CompanyDatabase());
    order.AddNew();
    order.Name = "mine";
    ASSERT_TRUE(order.Save());
    clsOrderLine line(orders.Data());
    line.Number = order.Number();
    line.Line = 1;
    ASSERT_TRUE(line.Save());
    theirs.Name = "theirs";
    ASSERT_TRUE(theirs.Save());
    Bookmark number = 0;
    ASSERT_TRUE(orders.Save({}, [&] { number = orders.CompanyRow(order); }));
    EXPECT_EQ(number, 2);
    EXPECT_TRUE(clsOrderLine(CompanyDatabase()).Read("=", 2, 1));
}

TEST_F(EditSessionTest, AnOpenSessionHoldsUpNobody) {
    const QTemporaryDir folder;
    const QString path = folder.filePath(QStringLiteral("TW001.MDB"));
    Database mine(path, Database::Create);
    CompanyLayout().CreateTables(mine);
    Post("100", "M", "ACE", "1", 400_usd, "200", mine);
    EditSession session(mine);
    ASSERT_TRUE(session.Load({RowsOf<clsJCJob>(QStringLiteral("Job = ?"), {"   200"})}, {}));
    clsJCJob job(session.Data());
    ASSERT_TRUE(job.Read("=", "200"));
    job.Name = "House";
    job.Save();
    Database theirs(path);
    theirs.ExecuteScript(QStringLiteral("PRAGMA busy_timeout = 0"));
    EXPECT_TRUE(Post("100", "M", "ACE", "2", 1_usd, "200", theirs));
    EXPECT_TRUE(session.Save({}));
}
