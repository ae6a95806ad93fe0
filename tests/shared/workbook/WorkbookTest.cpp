/*
 * Checks how workbooks of two formats are opened and read, and how cell codes such as "AA1" are
 * parsed. Each fixture test puts files in a temporary folder, opens them through one shared
 * Workbook, then looks at its cells, or at the reason it gives for refusing. The old format comes
 * from an embedded compressed sample, which some tests also damage or relabel; the new one is
 * built from sheet XML by WriteWorkbook.
 */
#include "shared/workbook/Workbook.h"

#include "Company.h"
#include "Workbooks.h"
#include <QTemporaryDir>

namespace {

// A workbook of the old kind, compressed: sheet "Budgets" with a heading of dates and one account, and an
// empty sheet.
const char* const OldWorkbook =
    "AAAWAHja7VhNSFRRFP7um18nf2amMdJIBjErsxgJoo2OCiYEibUxIiidGSRsRhnHxbQoy2YVQdSqaCPYoo3Vpn+pdi0iw4gg"
    "CGZq2SooaKG+zjnzHo6W4IAJE+973HPPPffv3HPOvfe9927Wl518UJvDCrTBhkW9DM4CmaJUZha8oHpdZ9bM3ZR0CyWFMjc5"
    "0unAs4o3LvYh+zsHDfftr4gCXyidxAh6hhOx4AaiU3ToV6xDq7JT7Gm4TakSNaKXX2hE6Gah96Ttc6HtIrkqtJXaZtUJzIZ7"
    "mg4acXxcq5e6SqIKj6TPJ5G0oBqvOY4vXFP5tg50JM/0ny2xijp7OaZALu2OJWJJLm/CHfZuPB7fm05nEaDCFH7qQeCHuadf"
    "Bi35xsoVSP5rudy1itxNDlwpv6HZgXHopxUHcgZV2G7nGhc6x6KDsdRoBhVQcog70BUfSaXn0UBHOyRReHREIsNjiZQD6Osf"
    "jI2SpKElFNoXCnn4sJfDwbvscKiQLVNONEqzMe+TjeMl/ebvfp87MtAbPiWScbkQ8tfGDtYTOi5yD+pcKTUa8roCTcLvEXpJ"
    "Rt0mfK3QAClPeWNvtcEcmpA2l6W2kebZL3gf3lnA7yI+8+3o47rM1/Bu4qe7c+cC0x/Dk6inayxK/fmZQLNqVrduMp6EzVwZ"
    "B8xnoTV/HDZuzYu8RXTjbqzCAjzC+oTOoE5W6MfbUaaHU0yfCj0wptFCeAwl618a47zmEZkP15OajKjEwizLlzTD3jPYSiUb"
    "lept3P7KB27X6WRH28i+inTzmXHyok3z46GYu73gQl8/H2NVHy+h1HwsNsPfbGbBggULFixYsFDCUMZrOH8O2OUrIf8K6DL+"
    "6yxQWrR+k/y3OIZhelL0WdmFBOVJpIuKny1wKHMstcY+5v9CRh/NnsQQBkSPoaLjl17hVeF61tzRu35bqNj5F4vR8x/P/xsO"
    "+QPY";

// Reads columns 1 to 7 of the first sheet. Blank cells still get their separator, so an empty row
// gives six bars and a shifted column shows up in the comparison.
QString Row(const Workbook& book, int row) {
    QStringList cells;
    for (int column = 1; column <= 7; ++column) cells << book.Cell(1, row, column);
    return cells.join(u'|');
}

class WorkbookTest : public testing::Test {
protected:
    // Each call overwrites the same file, so a returned path holds only the latest content. The
    // name has no extension, so nothing in it tells the format. The file is closed on return,
    // which flushes it before a test opens it.
    QString Write(const QByteArray& content) {
        const QString path = Folder.filePath(QStringLiteral("book"));
        QFile file(path);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(content);
        return path;
    }
    QTemporaryDir Folder;
    Workbook Book;
};

} // namespace

TEST_F(WorkbookTest, BothKindsShowTheSameCells) {
    const QString newer = Folder.filePath(QStringLiteral("new.xlsx"));
    // Only two cells carry a reference. The others follow their predecessor, so after C1 come D, E
    // and F, while B1 stays blank. Day number 40179 with a style shows as 01/01/2010, but 40100
    // without one stays a number.
    WriteWorkbook(newer, {{"Budgets", "<row r=\"1\"><c r=\"A1\" t=\"inlineStr\"><is><t>Account</t></is></c>"
                                      "<c r=\"C1\" s=\"1\"><v>40179</v></c><c s=\"2\"><v>40210</v></c>"
                                      "<c s=\"1\"><v>40238</v></c><c s=\"1\"><v>40269</v></c></row>"
                                      "<row><c><v>40100</v></c><c t=\"s\"><v>0</v></c><c t=\"s\"><v>1</v></c>"
                                      "<c><f>100*2</f><v>200</v></c><c><v>3.005E2</v></c><c><v>400</v></c>"
                                      "<c><v>-0.125</v></c></row>"},
                          {"Empty", ""}});
    // Both files go through the same Book, so the second Open must fully replace what the first
    // one loaded.
    for (const QString& file : {newer, Write(qUncompress(QByteArray::fromBase64(OldWorkbook)))}) {
        ASSERT_TRUE(Book.Open(file)) << qPrintable(Book.Problem());
        ASSERT_EQ(Book.Sheets(), 2);
        EXPECT_EQ(Book.Name(1), u"Budgets");
        EXPECT_EQ(Row(Book, 1), u"Account||01/01/2010|02/01/2010|03/01/2010|04/01/2010|");
        EXPECT_EQ(Row(Book, 2), u"40100|Wages|$100.00|200|300.5|400|-0.125");
        EXPECT_EQ(Row(Book, 3), u"||||||");
    }
}

TEST_F(WorkbookTest, DamagedAndForeignFilesAreRefusedWithAReason) {
    EXPECT_FALSE(Book.Open(Folder.filePath(QStringLiteral("missing.xls"))));
    for (const char* content : {"", "Account,Budget", "PK\3\4 and no more", "\xD0\xCF\x11\xE0 and no more"}) {
        EXPECT_FALSE(Book.Open(Write(content)));
        EXPECT_FALSE(Book.Problem().isEmpty());
        EXPECT_EQ(Book.Sheets(), 0);
    }
    // Whatever is changed in a file, reading it ends, in bounds.
    const QByteArray whole = qUncompress(QByteArray::fromBase64(OldWorkbook));
    // All streams are said to be small, and their table leads back to the first part.
    QByteArray circle = whole;
    // The length 8 is given because the bytes contain zeros, at which a plain string would end.
    // They are two little-endian numbers, 0x7FFFFFFF and 7.
    circle.replace(56, 8, QByteArray("\xFF\xFF\xFF\x7F\7\0\0\0", 8));
    EXPECT_FALSE(Book.Open(Write(circle)));
    // The fixed seed repeats the same damage on every run, so a failure can be reproduced.
    QRandomGenerator random(21);
    int refused = 0;
    for (int round = 0; round < 1000; ++round) {
        QByteArray damaged = whole;
        // Up to six bytes change, since a position can be drawn twice. About half of them become
        // 255, which pushes sizes and links towards their extremes.
        for (int i = 0; i < 6; ++i)
            damaged[random.bounded(int(damaged.size()))] =
                char(random.bounded(2) ? 255 : random.bounded(256));
        refused += !Book.Open(Write(damaged));
    }
    // Damage may hit bytes that don't matter, so a round may still open; only some refusals are
    // required.
    EXPECT_GT(refused, 0);
}

TEST_F(WorkbookTest, WhatElseIsNamedLikeAWorkbookIsToldFromADamagedOne) {
    // Gives the UTF-16 bytes of the text, two per letter, as names are stored in the old format.
    const auto name = [](const char* text) {
        const QString letters = QString::fromLatin1(text);
        return QByteArray(reinterpret_cast<const char*>(letters.utf16()), letters.size() * 2);
    };
    QByteArray encrypted = qUncompress(QByteArray::fromBase64(OldWorkbook));
    const qsizetype entry = encrypted.indexOf(name("Workbook"));
    ASSERT_GT(entry, 0);
    // The 16 letters take 32 bytes and are padded with zeros to 36, so the replacement keeps the
    // file's length and nothing after it moves.
    encrypted.replace(entry, 36, name("EncryptedPackage").leftJustified(36, 0));
    // The name's length in bytes: 32 for the letters plus 2 for the closing zero.
    encrypted[entry + 64] = 34; // with its end
    for (const auto& [content, reason] :
         {std::pair{encrypted, "protected by a password"},
          {QByteArray("<html><table>"), "open it in Excel, save it there"},
          {QByteArray("Account\tBudget"), "open it in Excel, save it there"}}) {
        EXPECT_FALSE(Book.Open(Write(content)));
        EXPECT_TRUE(Book.Problem().contains(QLatin1String(reason))) << qPrintable(Book.Problem());
    }
}

// A formula without a stored value must not pass for a blank cell. Type "str" is the exception, as
// empty text is a valid result, and an empty value without a formula is simply blank.
TEST_F(WorkbookTest, AFormulaThatWasNeverCalculatedIsAnErrorAndNotBlank) {
    const QString file = Folder.filePath("book.xlsx"), none = "#NOT CALCULATED: SAVE THE FILE IN EXCEL!";
    const std::pair<const char*, QString> cells[] = {
        {"<c><f>1+1</f></c>", none},
        {"<c><f>1+1</f><v></v></c>", none},
        {"<c><f>1+1</f><v/></c>", none},
        {"<c t=\"n\"><f t=\"shared\" si=\"0\"/></c>", none},
        {"<c t=\"b\"><f>A1=2</f><v/></c>", none},
        {"<c t=\"s\"><f>A1</f></c>", none},
        {"<c t=\"str\"><f>\"\"</f><v></v></c>", {}},
        {"<c t=\"str\"><f>\"\"</f></c>", {}},
        {"<c t=\"e\"><f>1/0</f><v>#DIV/0!</v></c>", "#DIV/0!"},
        {"<c><f>1-1</f><v>0</v></c>", "0"},
        {"<c><v/></c>", {}},
    };
    QString row;
    // The cells have no references, so the order of the table decides their columns: the first
    // entry is read back from column 1.
    for (const auto& cell : cells) row += QLatin1String(cell.first);
    WriteWorkbook(file, {{"Budgets", "<row>" + row + "</row>"}});
    ASSERT_TRUE(Book.Open(file)) << qPrintable(Book.Problem());
    int column = 0;
    for (const auto& [xml, text] : cells) {
        EXPECT_EQ(Book.Cell(1, 1, ++column), text) << xml;
        EXPECT_EQ(Workbook::IsError(text), text.startsWith(u'#'));
    }
    // A leading # alone doesn't make an error; ordinary text may start with it too.
    EXPECT_FALSE(Workbook::IsError("#4 rebar"));
}

// Letters count in base 26 with A as 1: AA is 26 + 1 = 27, and XFD is 24 * 676 + 6 * 26 + 4 =
// 16384. Small letters are accepted, but Text gives capitals.
TEST(CellCodeTest, LettersAreTheColumn) {
    for (const auto& [text, row, column] :
         {std::tuple{"A2", 2, 1}, {"z20", 20, 26}, {"AA1", 1, 27}, {"XFD7", 7, 16384}}) {
        const CellCode cell = ParseCellCode(QString::fromLatin1(text));
        EXPECT_EQ(std::pair(cell.Row, cell.Column), std::pair(row, column)) << text;
        EXPECT_EQ(cell.Text(), QString::fromLatin1(text).toUpper());
    }
    // Rows start at 1, so A0 fails, and XFE would be column 16385, one past the last. The long
    // codes check that large values are refused too.
    for (const char* text : {"", "A", "12", "A0", "2A", "A2B", "ZZZZ1", "XFE1", "A99999999"})
        EXPECT_FALSE(ParseCellCode(QString::fromLatin1(text)).IsValid()) << text;
}
