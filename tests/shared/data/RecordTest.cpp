#include "Company.h"

namespace {

class clsCost : public Record {
public:
    explicit clsCost(Database& database) : Record(database, "Costs", "clsCost") {}
    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<short> Line{this, "Line"};
    Field<Money> Amount{this, "Amount"};
    Field<QDate> Date{this, "Date"};
    Field<QString> Name{this, "Name", 10};

protected:
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"Job", "Line"});
        layout.Index("By name", {"Name"});
        layout.Index("By date", {"Date", "Line"});
    }
};

class clsBadge : public Record {
public:
    explicit clsBadge(Database& database) : Record(database, "Badges", "clsBadge") {}
    Field<int> Number{this, "Number"};
    Field<QString> Holder{this, "Holder"};
    Field<Money> Spent{this, "Spent"};

protected:
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"Number"});
        layout.Index("By holder", {"Holder"}, true);
        layout.Totals({"Spent"});
    }
};

class RecordTest : public testing::Test {
protected:
    RecordTest() {
        LayoutSet set;
        set.Add<clsCost>();
        set.Add<clsBadge>();
        set.CreateTables(Data);
        for (const auto& [job, line] : std::initializer_list<std::pair<const char*, short>>{
                 {"1", 1}, {"1", 2}, {"2", 1}, {"2", 2}, {"2", 3}, {"ab-c", 1}}) {
            Cost.AddNew();
            Cost.Job = job;
            Cost.Line = line;
            Cost.Amount = Money(line * 10.0);
            Cost.Name = line % 2 ? "odd" : "even";
            EXPECT_TRUE(Cost.Save());
        }
    }
    QString Where() const { return Cost.Job().trimmed() + u'/' + QString::number(Cost.Line()); }

    ScriptedUser User;
    Database Data{Database::InMemory()};
    clsCost Cost{Data};
};

} // namespace

TEST_F(RecordTest, SeeksOnFullAndPartialKeysInBothDirections) {
    struct Case {
        const char* Operation;
        Values Keys;
        const char* Reached;
    };
    for (const Case& c :
         {Case{"=", {"2", 2}, "2/2"}, Case{"=", {"2"}, "2/1"}, Case{">", {"2"}, "2/1"},
          Case{">=", {"2"}, "2/1"}, Case{">", {"2", 3}, "ABC/1"}, Case{"<", {"2"}, "1/2"},
          Case{"<=", {"2"}, "2/3"}, Case{"<", {"2", 2}, "2/1"}, Case{"MoveLast", {"2"}, "2/3"},
          Case{"MoveLast", {}, "ABC/1"}, Case{"=", {"3"}, ""}, Case{"<", {"1"}, ""}}) {
        const bool found = c.Keys.size() == 2   ? Cost.Read(c.Operation, c.Keys[0], c.Keys[1])
                           : c.Keys.size() == 1 ? Cost.Read(c.Operation, c.Keys[0])
                                                : Cost.Read(c.Operation);
        EXPECT_EQ(found ? Where() : QString(), QString::fromLatin1(c.Reached)) << c.Operation;
    }
}

TEST_F(RecordTest, MovesGoOnFromTheRowLastReadAlsoAmongEqualKeys) {
    ASSERT_TRUE(Cost.Read("=", "1", 2));
    Cost.Job = "9";
    ASSERT_TRUE(Cost.MoveNext());
    EXPECT_EQ(Where(), u"2/1");
    Cost.UseIndex("By name");
    QStringList order;
    for (bool found = Cost.MoveFirst(); found; found = Cost.MoveNext()) order << Where();
    EXPECT_EQ(order.join(u' '), u"1/2 2/2 1/1 2/1 2/3 ABC/1");
    ASSERT_TRUE(Cost.Read("<=", "even"));
    EXPECT_EQ(Where(), u"2/2");
    Cost.UseIndex("PrimaryKey");
    ASSERT_TRUE(Cost.MoveNext());
    EXPECT_EQ(Where(), u"2/3");
}

TEST_F(RecordTest, EachGoesThroughAGroupWhateverItsBodyChanges) {
    const auto through = [](EachRow<clsCost> range, const std::function<void()>& body) {
        QStringList order;
        for (const clsCost& cost : range) {
            order << cost.Job().trimmed() + u'/' + QString::number(cost.Line());
            body();
        }
        return order.join(u' ');
    };
    const auto nothing = [] {};
    EXPECT_EQ(through(Each(Cost), nothing), u"1/1 1/2 2/1 2/2 2/3 ABC/1");
    EXPECT_EQ(through(Each(Cost, "PrimaryKey", "ABC"), nothing), u"ABC/1");
    EXPECT_EQ(through(Each(Cost, "By date", QDate(), 1), nothing), u"1/1 2/1 ABC/1");
    clsCost other(Data);
    EXPECT_EQ(through(Each(Cost, "By name", "ODD"),
                      [&] {
                          other.Delete("2", 1);
                          if (other.Read("=", "2", 3)) other.Name = "even";
                          other.Save();
                          Cost.Name = "done";
                          Cost.Save();
                      }),
              u"1/1 ABC/1");
    EXPECT_EQ(through(Each(Cost, "By name", "odd"), nothing), u"");
    EXPECT_EQ(Cost.DatErr(), 0);
}

TEST_F(RecordTest, BlankDatesComeFirstInAnIndexAndAreMovedThrough) {
    for (const auto& [line, day] : std::initializer_list<std::pair<int, int>>{{1, 9}, {2, 5}, {3, 9}}) {
        ASSERT_TRUE(Cost.Read("=", "2", line));
        Cost.Date = QDate(2010, 9, day);
        ASSERT_TRUE(Cost.Save());
    }
    const QStringList order{"1/1", "ABC/1", "1/2", "2/2", "2/1", "2/3"};
    Cost.UseIndex("By date");
    QStringList forward, backward;
    for (bool found = Cost.MoveFirst(); found; found = Cost.MoveNext()) forward << Where();
    for (bool found = Cost.MoveLast(); found; found = Cost.MovePrevious()) backward.prepend(Where());
    EXPECT_EQ(forward.join(u' '), order.join(u' '));
    EXPECT_EQ(backward.join(u' '), order.join(u' '));
    ASSERT_TRUE(Cost.Read("<", QDate(2010, 9, 5)));
    EXPECT_EQ(Where(), u"1/2");
    ASSERT_TRUE(Cost.Read(">", QDate(2010, 9, 6)));
    EXPECT_EQ(Where(), u"2/1");
    EXPECT_FALSE(Cost.Read("=", QDate(2010, 9, 6)));
}

TEST_F(RecordTest, NeverWritesOverARowThatTookTheRowidOfADeletedOne) {
    clsCost other(Data);
    ASSERT_TRUE(Cost.Read("=", "ab-c", 1)); // the last row
    ASSERT_TRUE(other.Delete("ab-c", 1));
    other.AddNew();
    other.Job = "5";
    ASSERT_TRUE(other.Save());
    ASSERT_EQ(other.BookMark(), Cost.BookMark());
    Cost.Name = "mine";
    User.Expect(QStringLiteral("Invalid bookmark"));
    EXPECT_FALSE(Cost.SaveMoved());
    ASSERT_TRUE(Cost.Save());
    ASSERT_TRUE(other.Read("=", "5", 0));
    EXPECT_EQ(other.Name(), u"");
}

TEST_F(RecordTest, SavesOnlyWhatWasSetAndAddsInTheTable) {
    clsCost other(Data);
    ASSERT_TRUE(Cost.Read("=", "1", 1));
    ASSERT_TRUE(other.Read("=", "1", 1));
    other.Name = "theirs";
    other.Amount.Add(5_usd);
    ASSERT_TRUE(other.Save());
    Cost.Amount.Add(2.5_usd);
    Cost.Date = QDate(2010, 9, 1);
    ASSERT_TRUE(Cost.Save());
    ASSERT_TRUE(other.Read("=", "1", 1));
    EXPECT_EQ(other.Amount(), 17.5_usd);
    EXPECT_EQ(other.Name(), u"theirs");
    EXPECT_EQ(other.Date(), QDate(2010, 9, 1));

    other.AddNew(); // a new record over an existing row keeps nothing of it
    other.Job = "1";
    other.Line = 1;
    ASSERT_TRUE(other.Save());
    ASSERT_TRUE(Cost.Read("=", "1", 1));
    EXPECT_EQ(Cost.Amount(), 0_usd);
    EXPECT_FALSE(Cost.Date().isValid());
    EXPECT_EQ(Cost.RecordCount(), 6);
}

TEST_F(RecordTest, WhatAnUndoneTransactionHasSavedIsStillToBeSaved) {
    ASSERT_TRUE(Cost.Read("=", "1", 1));
    Cost.Amount.Add(5_usd);
    {
        const Transaction process(Data);
        Cost.Save();
        {
            const Transaction part(Data);
            clsCost gone(Data);
            ASSERT_TRUE(gone.Read("=", "2", 1));
            gone.Name = "gone";
            gone.Save();
            Cost.Name = "mine";
            Cost.Save();
            Cost.Delete();
        }
        EXPECT_TRUE(Cost.Name.IsSet());
        EXPECT_FALSE(Cost.Amount.IsSet()) << "this part still counts";
        Cost.Save();
    }
    clsCost other(Data);
    ASSERT_TRUE(other.Read("=", "1", 1));
    other.Amount.Add(1_usd);
    ASSERT_TRUE(other.Save() && Cost.Save() && other.Read("=", "1", 1));
    EXPECT_EQ(other.Amount(), 16_usd);
    EXPECT_EQ(other.Name(), u"mine");

    Cost.Amount = 20_usd;
    {
        const Transaction process(Data);
        Cost.Save();
        Transaction part(Data);
        Cost.Amount.Add(2_usd);
        Cost.Save();
        part.Commit();
        Cost.Amount.Add(1_usd);
    }
    ASSERT_TRUE(Cost.Save() && other.Read("=", "1", 1));
    EXPECT_EQ(other.Amount(), 23_usd);
}

TEST_F(RecordTest, ARowIsTheOneOfItsKeyAndKeepsFromOthersWhatMustBeUnique) {
    clsBadge badge(Data);
    const auto enter = [&badge](int number, const char* holder) {
        badge.AddNew();
        badge.Number = number;
        badge.Holder = holder;
        badge.Spent.Add(5_usd);
        return badge.Save();
    };
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(enter(1, "Ann"));
    EXPECT_EQ(badge.Spent(), 10_usd);
    User.Expect(QStringLiteral("Error 2067"));
    EXPECT_FALSE(enter(2, "Ann"));
    EXPECT_TRUE(enter(2, "Ben"));
    ASSERT_EQ(badge.RecordCount(), 2);

    // What others have deleted meanwhile comes back whole.
    ASSERT_TRUE(badge.Read("=", 1) && clsBadge(Data).Delete(1));
    badge.Spent.Add(1_usd);
    ASSERT_TRUE(badge.Save() && badge.Read("=", 1));
    EXPECT_EQ(badge.Holder(), u"Ann");
    EXPECT_EQ(badge.Spent(), 11_usd);
}

TEST_F(RecordTest, ABookmarkCarriesChangedKeysAndAFailedReadKeepsTheValues) {
    ASSERT_TRUE(Cost.Read("=", "1", 1));
    const Bookmark place = Cost.BookMark();
    Cost.Job = "7";
    ASSERT_TRUE(Cost.SaveMoved(place));
    EXPECT_FALSE(Cost.Read("=", "1", 1));
    EXPECT_EQ(Where(), u"7/1");
    EXPECT_TRUE(Cost.GoTo(place));
    EXPECT_EQ(Cost.Amount(), 10_usd);

    Cost.Line = 5; // without a bookmark a changed key is another row
    ASSERT_TRUE(Cost.Save());
    EXPECT_EQ(Cost.RecordCount(), 7);
    EXPECT_TRUE(Cost.Delete());
    EXPECT_TRUE(Cost.Delete()) << "it is gone";
    User.Expect(QStringLiteral("Invalid bookmark passed to clsCost.Save.  Changes not saved"));
    EXPECT_FALSE(Cost.SaveMoved(999));
}
