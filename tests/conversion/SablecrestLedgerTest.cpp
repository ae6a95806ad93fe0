/*
 * Converts small general ledger files with ConvertSablecrestLedger and checks balances, budgets,
 * waiting postings and archived months. WriteBooks sets up a control record, headings and totals,
 * two accounts, pending entries and history files named by year and month, with amounts that match
 * so that the ledger balances. The tests cover a repeated run, one that broke off, closing entries
 * and corrupt input. The last one needs no company books and checks how single fields of a record
 * are read.
 */
#include "SablecrestBooks.h"

namespace {

class SablecrestLedgerTest : public SablecrestBooks<CompanyTest> {
protected:
    static QByteArray Account(const char* number, const char* name, const char* side) {
        return Columns(1586).Put(1, number).Put(7, name).Put(38, side).Put(55, "1");
    }
    // Fiscal year 2005 ends in December, March is open.
    void WriteBooks() {
        // The letters at the start go by fiscal period: C for January and February, O for March
        // and April. The first O gives the earliest posting date, March 1, 2005.
        Write(
            "GLDAT60",
            {Columns(140).Put(1, "C C O O").Put(56, "12").Put(59, "2005").Put(66, "39000").Put(72, "39000")});
        Write("GLDAT50",
              {Columns(65).Put(1, "10000").Put(7, "10").Put(10, "H").Put(16, "Assets").Put(49, "D"),
               Columns(65).Put(1, "10001").Put(10, "C"),
               Columns(65).Put(1, "19999").Put(10, "T").Put(16, "Total").Put(49, "D").Put(51, "20000")});
        // Monthly amounts are 13 columns apart, with the month as the factor: March of this year
        // is at 728 + 13 * 3 = 767. Last year's amounts count from 221 and the budget from 897 in
        // the same way.
        Columns cash(1586), income(1586);
        cash.Put(1, "10100").Put(7, "Cash").Put(38, "D");
        cash.Put(728 + 13 * 3, "      100.00").Put(728 + 13 * 1, "       50.00"); // March, January
        cash.Put(221 + 13 * 12, "        7.00");                                  // December before
        cash.Put(897 + 13 * 12, "       12.00");                                  // budget of December
        income.Put(1, "30100").Put(7, "Income").Put(38, "C").Put(728 + 13 * 3, "      100.00");
        Write("GLDAT10", {cash, income});
        const auto pending = [](const char* account, const char* side) {
            return Columns(106)
                .Put(1, account)
                .Put(7, "2005-03-09")
                .Put(18, "CD")
                .Put(24, "03/10/2005")
                .Put(35, "BOB")
                .Put(44, "REF")
                .Put(58, "       25.00")
                .Put(71, side)
                .Put(73, "Stamps");
        };
        // Account 99999 is not in GLDAT10, so its entry is reported and only two of the three
        // arrive.
        Write("GLDAT80", {pending("10100", "C"), pending("30100", "C"), pending("99999", "D")});
        Write("GLRC0503",
              {Columns(114).Put(1, "10100").Put(7, "2005-03-02").Put(18, "GJ").Put(64, "      100.00"),
               Columns(114).Put(1, "30100").Put(7, "2005-03-02").Put(18, "GJ").Put(64, "      100.00")});
        Write("GLRC0504", // April is open too
              {Columns(114).Put(1, "10100").Put(7, "2005-04-02").Put(18, "AP").Put(64, "       -8.00"),
               Columns(114).Put(1, "30100").Put(7, "2005-04-02").Put(18, "AP").Put(64, "       -8.00")});
        // Counting back from March 2005 as the first, April 2003 is the 24th month and March 2003
        // the 25th. The former is expected in an archive, the latter nowhere.
        Write("GLRC0304", {Columns(114).Put(1, "10100").Put(7, "2003-04-02").Put(64, "        1.00")});
        Write("GLRC0303", {Columns(114).Put(1, "10100").Put(7, "2003-03-02").Put(64, "        1.00")});
    }
    // Fills the caller's object and returns that same object, so a second Read replaces the
    // account that the first one loaded.
    static clsGLAccount& Read(clsGLAccount& account, int number) {
        EXPECT_TRUE(account.IsGLPostingAccount(number));
        return account;
    }
};

} // namespace

TEST_F(SablecrestLedgerTest, BringsTwoYearsOnce) {
    WriteBooks();
    AddAccount(10100, "C", {}); // on file, with the other normal balance
    User.Expect(QStringLiteral("Posting to account 99999: $25.00 Stamps\nTotal 19999 Total begins at account "
                               "20000, above its own number"));
    EXPECT_TRUE(ConvertSablecrestLedger(Files(), Conversion));

    ControlInfo().Read();
    EXPECT_EQ(ControlInfo().EarliestGLPostingDate(), QDate(2005, 3, 1));
    EXPECT_EQ(ControlInfo().ProfitLossCreditAccount(), 39000);
    EXPECT_FALSE(ControlInfo().MayChangeGLOpenMonth());
    clsGLAccount account;
    Read(account, 10100);
    // The index counts months back from the open March: 2 is January, 3 last December, and -9 the
    // December ahead. Signs turn because the account on file has a credit balance while the files
    // treat it as debit, so 100.00 becomes -100.00.
    EXPECT_EQ(account.Balance(0)(), -100_usd);
    EXPECT_EQ(account.Balance(2)(), -50_usd);
    EXPECT_EQ(account.Balance(3)(), -7_usd);
    EXPECT_EQ(account.Budget(-9)(), -12_usd);
    EXPECT_EQ(Read(account, 30100).Balance(0)(), 100_usd);
    EXPECT_EQ(account.Sequence(), 50);

    clsGLPosting row;
    QStringList waiting;
    // The pending entries arrive as GJ although the file says CD. The AP pair is the April
    // history: it lies after the open month, so it waits instead of going to an archive. The -8.00
    // of account 10100 becomes 8.00 for the same reason as its balances.
    for (const clsGLPosting& posting : Each(row)) waiting << posting.Source() + posting.Amount().ToText();
    EXPECT_EQ(waiting, (QStringList{QStringLiteral("GJ$25.00"), QStringLiteral("GJ$25.00"),
                                    QStringLiteral("AP$8.00"), QStringLiteral("AP-$8.00")}));
    EXPECT_EQ(Archived("Mar05-1.mdb"), 2);
    EXPECT_EQ(Archived("Apr03-1.mdb"), 1);
    EXPECT_EQ(Archived("Mar03-1.mdb"), 0);

    // A ledger is brought once. The second run still returns true, but the four postings and the
    // archive stay as they were.
    User.Expect(QStringLiteral("keeps its ledger"));
    EXPECT_TRUE(ConvertSablecrestLedger(Files(), Conversion));
    EXPECT_EQ(clsGLPosting().RecordCount(), 4);
    EXPECT_EQ(Archived("Mar05-1.mdb"), 2);
}

TEST_F(SablecrestLedgerTest, CompletesARunThatEndedOnTheWay) {
    WriteBooks();
    // The first run fails at account 30100 and stops partway; the trigger behind this is dropped
    // before the second.
    Forbid(30100);
    User.Expect(QStringLiteral("Disk fault"));
    EXPECT_FALSE(ConvertSablecrestLedger(Files(), Conversion));
    CompanyDatabase().Execute(QStringLiteral("DROP TRIGGER Forbidden"));
    User.Expect(QStringLiteral("Posting to account 99999: $25.00 Stamps\nTotal 19999 Total begins at account "
                               "20000, above its own number"));
    EXPECT_TRUE(ConvertSablecrestLedger(Files(), Conversion));
    // Two and not four: what the broken run may have archived must not be there twice.
    EXPECT_EQ(Archived("Mar05-1.mdb"), 2);
    EXPECT_TRUE(OutOfBalance().IsZero());
}

TEST_F(SablecrestLedgerTest, PutsClosingEntriesIntoTheLastPeriodOfTheirYear) {
    Write("GLDAT60",
          {Columns(140).Put(1, "O").Put(56, "06").Put(59, "2005").Put(133, "Y")}); // July 2004 is open
    Write("GLDAT50", {});
    Columns cash(1586), income(1586);
    // 221 + 13 * 12 = 377 is the twelfth period of last year, here June 2004, and 390 is the slot
    // right after it, 221 + 13 * 13.
    for (Columns* account : {&cash, &income}) // last June and what closed it
        account->Put(38, "D")
            .Put(221 + 13 * 12, "       30.00")
            .Put(390, "        5.00")
            .Put(897, "        9.00");
    Write("GLDAT10", {cash.Put(1, "10100"), income.Put(1, "40100")});
    // The 35.00 and 5.00 checked below are both debits with nothing against them, which makes
    // 40.00.
    User.Expect(QStringLiteral("June, 2004: out of balance by $40.00"));
    EXPECT_TRUE(ConvertSablecrestLedger(Files(), Conversion));
    clsGLAccount account;
    // Account 10100 gets 30.00 + 5.00, while 40100 ends June with the closing 5.00 alone. Index 1
    // is the month before the open July.
    EXPECT_EQ(Read(account, 10100).Balance(1)(), 35_usd);
    EXPECT_EQ(Read(account, 40100).Balance(1)(), 5_usd);
    EXPECT_TRUE(account.Balance(0)().IsZero());
}

TEST_F(SablecrestLedgerTest, AsksAboutCorruptRecordsBeforeItWrites) {
    // Files that are not there are reported but are no failure, hence the true.
    User.Expect(QStringLiteral("File not found: ") + Folder.path());
    EXPECT_TRUE(ConvertSablecrestLedger(Files(), Conversion));
    WriteBooks();
    // The first record breaks off after 17 characters, where the others of this file have 65.
    Write("GLDAT50", {"10000 10 H Assets\n" + QByteArray(60, ' ')});
    User.Expect(QStringLiteral("GLDAT50.007 data is corrupt around line 0\n\nRecord: 10000"), AnswerCancel);
    User.Expect(QStringLiteral("Data was NOT converted."));
    EXPECT_FALSE(ConvertSablecrest(Files()));
    EXPECT_EQ(clsGLAccount().RecordCount(), 0);
}

TEST(SablecrestFileTest, ReadsDatesAndNumbers) {
    const auto date = [](const char* text) { return SourceRecord(text).MonthFirst(1); };
    EXPECT_FALSE(date("  /  /    ").isValid());
    EXPECT_FALSE(date("          ").isValid());
    // Parts out of range move to the nearest valid value: February 30 becomes the 28th, month 14
    // December, day 0 the first.
    EXPECT_EQ(date("02/30/2003"), QDate(2003, 2, 28));
    EXPECT_EQ(date("12/31/0049"), QDate(2049, 12, 31));
    EXPECT_EQ(date("14/00/1998"), QDate(1998, 12, 1));
    EXPECT_EQ(SourceRecord("1999-07-31").YearFirst(1), QDate(1999, 7, 31));
    EXPECT_EQ(SourceRecord("  -12.5 x").Number(1, 9), -12.5);
    // The bytes are read as Windows-1252, where 0x92 is a curly apostrophe; in Latin-1 it would be
    // a control character.
    EXPECT_EQ(SourceRecord("M\xfcller\x92s").Text(1, 8), QStringLiteral("M\u00fcller’s"));
    // The length is passed so that both null bytes get into the record; the text has to come out
    // without them.
    EXPECT_EQ(SourceRecord(QByteArray("Ace\0\0", 5)).Text(1, 5), QStringLiteral("Ace"));
    EXPECT_EQ(ClassOfDigit(QStringLiteral("7")), QStringLiteral("M"));
    EXPECT_EQ(ClassOfDigit(QStringLiteral("6")), QStringLiteral("O"));
}
