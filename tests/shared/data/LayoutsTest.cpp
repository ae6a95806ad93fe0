#include "Company.h"
#include "shared/data/Files.h"
#include <QTemporaryDir>
#include <csignal>
#include <sys/wait.h>
#include <unistd.h>

namespace {

class clsOldBill : public Record {
public:
    explicit clsOldBill(Database& database) : Record(database, "Bills", "clsOldBill") {}
    AutoNumber Key{this, "Key"};
    Field<Money> Amount{this, "Amount"};

protected:
    void Describe(TableLayout&) const override {}
};

class clsBill : public Record {
public:
    explicit clsBill(Database& database) : Record(database, "Bills", "clsBill") {}
    AutoNumber Key{this, "Key"};
    Field<QString> Vendor{this, "Vendor", 6};
    Field<Money> Amount{this, "Amount"};

protected:
    void Describe(TableLayout& layout) const override { layout.Index("By vendor", {"Vendor"}); }
};

class clsBillLine : public Record {
public:
    explicit clsBillLine(Database& database) : Record(database, "Bill Lines", "clsBillLine") {}
    Field<int> Bill{this, "Key"};
    Field<short> Line{this, "Line"};

protected:
    void Describe(TableLayout& layout) const override {
        layout.PrimaryKey({"Key", "Line"});
        layout.BelongsTo("Bills", {"Key"});
    }
};

class LayoutsTest : public testing::Test {
protected:
    LayoutsTest() {
        Older.Add<clsOldBill>();
        Newer.Add<clsBillLine>();
        Newer.Add<clsBill>();
        Data.Open(Path, Database::Create);
        Older.CreateTables(Data);
        clsOldBill bill(Data);
        for (int i = 1; i <= 3; ++i) {
            bill.AddNew();
            bill.Amount = Money(i);
            EXPECT_TRUE(bill.Save());
        }
        EXPECT_TRUE(bill.Delete(3));
    }
    QString Error(const std::function<void()>& work) {
        try {
            work();
            return {};
        } catch (const DatabaseError& problem) {
            return problem.Text();
        }
    }

    ScriptedUser User;
    QTemporaryDir Folder;
    QString Path = Folder.filePath(QStringLiteral("TW009.MDB"));
    // So that an upgrade takes some steps before the file changes
    const QList<NewColumn> OfOtherTables{4, {"Notes", "Text", nullptr}};
    LayoutSet Older, Newer{0, OfOtherTables};
    Database Data;
};

} // namespace

TEST_F(LayoutsTest, AnOlderFileGetsTheMissingTablesAndFieldsWhileOthersHaveItOpen) {
    Database other(Path);
    EXPECT_FALSE(Newer.Matches(Data));
    Newer.Upgrade(Data);
    EXPECT_TRUE(Newer.Matches(Data));
    clsBill bill(other);
    ASSERT_TRUE(bill.Read("=", 2));
    EXPECT_EQ(bill.Amount(), 2_usd);
    bill.AddNew();
    ASSERT_TRUE(bill.Save());
    EXPECT_EQ(bill.Key(), 4) << "the number of a deleted row came again";
    clsBillLine line(Data);
    line.Bill = 4;
    ASSERT_TRUE(line.Save());
    EXPECT_EQ(QDir(Folder.path()).entryList(QDir::AllEntries | QDir::NoDotAndDotDot).size(), 1);
}

TEST_F(LayoutsTest, ValuesOfAnEarlierLayoutAreMendedOnceAndAnEarlierProgramLeavesThemAlone) {
    const NewColumn turned{"Bills", "Amount", R"(UPDATE "%1".Bills SET Amount = -Amount WHERE Amount < 0)",
                           nullptr, 2};
    LayoutSet unnumbered, first(1), second(2, {turned});
    for (LayoutSet* layout : {&unnumbered, &first, &second}) layout->Add<clsBill>();
    for (const LayoutSet* made : {&unnumbered, &first}) {
        const QString path = Folder.filePath(QStringLiteral("made.MDB")),
                      copy = path + QStringLiteral(".copy");
        {
            Database file(path, Database::Create);
            made->CreateTables(file);
            clsBill bill(file);
            bill.AddNew();
            bill.Amount = -3_usd;
            ASSERT_TRUE(bill.Save());
            EXPECT_TRUE(first.Matches(file));
            for (int time = 1; time <= 2; ++time) {
                EXPECT_EQ(second.Matches(file), time == 2);
                second.Upgrade(file);
            }
        }
        ReplaceDatabase(path, copy, Folder.filePath(QStringLiteral("kept")));
        Database file(copy);
        clsBill bill(file);
        ASSERT_TRUE(bill.Read("=", 1));
        EXPECT_EQ(bill.Amount(), 3_usd);
        for (const auto& use : std::initializer_list<std::function<void()>>{[&] { first.Matches(file); },
                                                                            [&] { first.Upgrade(file); }})
            EXPECT_TRUE(Error(use).contains(QStringLiteral("update the program")));
        file.Close();
        QFile::remove(path);
        QFile::remove(copy);
    }
}

TEST_F(LayoutsTest, AnUpgradeThatCannotBeWholeChangesNothing) {
    {
        Database other(Path);
        const Transaction posting(other);
        Database::LockedTries = 0;
        EXPECT_TRUE(Error([&] { Newer.Upgrade(Data); }).contains(QStringLiteral("in use by another user")));
        Database::LockedTries = 20;
    }
    Newer.Upgrade(Data);
    clsBill bill(Data);
    ASSERT_TRUE(bill.Read("=", 1));
    bill.Vendor = "ACE";
    ASSERT_TRUE(bill.Save());
    EXPECT_TRUE(Error([&] { Older.Upgrade(Data); }).contains(QStringLiteral("cannot read")));
    EXPECT_TRUE(Newer.Matches(Data));
    ASSERT_TRUE(bill.Read("=", 1));
    EXPECT_EQ(bill.Vendor(), u"ACE");
    // A name that would end the question whether the table holds something
    Data.ExecuteScript(QStringLiteral(R"(CREATE TABLE "Bills"" WHERE 0 --"(Text);)"
                                      R"(INSERT INTO "Bills"" WHERE 0 --" VALUES('kept'))"));
    EXPECT_TRUE(Error([&] { Newer.Upgrade(Data); }).contains(QStringLiteral("cannot read")));
}

TEST_F(LayoutsTest, WhatAnEndedUpgradeHasLeftGoesWithTheNextOneOfThatFile) {
    struct EndsTheProgram : Consenting {
        bool ProgressMade(int done) override { return done < Last || kill(getpid(), SIGKILL) == 0; }
        int Last = 0;
    } user;
    const QString others = Folder.filePath(QStringLiteral("TW010.MDB.upgrade")),
                  left = Path + QStringLiteral(".upgrade");
    ASSERT_TRUE(QFile(others).open(QFile::WriteOnly));
    Data.Close();
    for (const int step : {1, 2, 5}) {
        user.Last = step;
        const pid_t child = fork();
        if (child == 0) {
            SetUserInterface(&user);
            Database company(Path);
            Newer.Upgrade(company);
            _exit(0);
        }
        int status = 0;
        waitpid(child, &status, 0);
        EXPECT_TRUE(WIFSIGNALED(status));
        EXPECT_TRUE(QFileInfo::exists(left));
        EXPECT_FALSE(QFileInfo::exists(left + QStringLiteral("-journal")));
        EXPECT_EQ(QFileInfo(left).permissions() & (QFile::ReadGroup | QFile::ReadOther), 0);
        Database company(Path);
        EXPECT_TRUE(Older.Matches(company));
    }
    Data.Open(Path);
    Newer.Upgrade(Data);
    EXPECT_EQ(clsBill(Data).RecordCount(), 2);
    EXPECT_FALSE(QFileInfo::exists(left));
    EXPECT_TRUE(QFileInfo::exists(others));
}
