/*
 * Tests the prices vendors ask for catalog items and three ways to change them: by a percentage,
 * in an edited list, and from the transfer file of an estimate. Each way has to keep the cost per
 * pricing unit, the cost per ordering unit and the factor between them in step, and Price reads
 * these back as one text. Import writes its lines to a temporary file and runs List, whose
 * settings stay in force for later imports of the same test. The reading of single lines is tested
 * without a company.
 */
#include "po/VendorPrices.h"

#include "Company.h"
#include "ap/clsAPVendor.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCJob.h"
#include "po/Catalog.h"
#include "po/PriceImport.h"
#include <QStringEncoder>
#include <QTemporaryDir>

namespace {

class VendorPricesTest : public CompanyTest {
protected:
    VendorPricesTest() { AddVendor("ACE"); }
    static void AddVendor(const char* code) {
        clsAPVendor vendor;
        vendor.AddNew();
        vendor.Vendor = code;
        ASSERT_TRUE(vendor.Save());
    }
    // Division and code are set on the item only, yet Price finds the row by them, so AddToCatalog
    // has to pass them on to the price. The conversion factor is not set and reads as 0 until a
    // change works it out.
    static void AddPrice(const char* division, const char* code, Money cost, Money pricing = {}) {
        clsPOMasterCatalog item;
        item.AddNew();
        item.Division = division;
        item.ItemCode = code;
        item.UnitPrice = cost;
        clsPOVendorPrices price;
        price.AddNew();
        price.Vendor = "ACE";
        price.OrderingUnitCost = cost;
        price.PricingUnitCost = pricing;
        price.OrderingUnit = "BOX";
        ASSERT_TRUE(AddToCatalog(item, price));
    }
    // Tells the pricing cost, the factor, the ordering cost and the previous ordering cost, for
    // example 2.50 12 30.00 before 25.20.
    static QString Price(const char* division, const char* code, const char* vendor = "ACE") {
        clsPOVendorPrices price;
        if (!price.Read("=", division, vendor, NoRegion, code)) return QStringLiteral("none");
        return QStringLiteral("%1 %2 %3 before %4")
            .arg(price.PricingUnitCost().ToText({}))
            .arg(price.ConversionFactor())
            .arg(price.OrderingUnitCost().ToText({}), price.PreviousCost().ToText({}));
    }
    PriceImport::Result Import(const QByteArray& lines) {
        // Each import overwrites the same file. It is closed before Run so that everything written
        // has left the buffer when it is read.
        List.File = folder.filePath(QStringLiteral("estimate.da1"));
        QFile file(List.File);
        EXPECT_TRUE(file.open(QIODevice::WriteOnly));
        file.write(lines);
        file.close();
        return List.Run();
    }
    // Builds a record of 15 fields. Vendor, item, cost and division come with their own quotation
    // marks or without any, so that both forms can be tested.
    static QByteArray Line(const char* vendor, const char* item, const char* cost,
                           const char* division = "\"10\"") {
        return QByteArray("1,0,\"\",") + vendor + ",400,\"m\"," + item + ",\"Stud 2\"\" x 4\",5,\"Each\"," +
               cost + ",0,0," + division + ",\"\"\r\n";
    }
    PriceImport List{.Job = QStringLiteral("   200")};

private:
    QTemporaryDir folder;
};

} // namespace

TEST_F(VendorPricesTest, AUnitCostFollowsFromWhatWasTyped) {
    // Each row holds pricing cost, factor and ordering cost. The part typed last stands and
    // another follows from it: with 12 to the box, 30.00 typed for the box makes the piece 2.50,
    // and 2.50 typed for the piece makes the box 30.00. Without a factor, two costs yield one, as
    // 10 / 3 does. Without a pricing cost the ordering cost ends at zero.
    const struct {
        UnitCosts Typed;
        UnitCosts::Part Part;
        UnitCosts Result;
    } cases[] = {
        {{0_usd, 0, 0_usd}, UnitCosts::PricingCost, {0_usd, 1, 0_usd}},
        {{0_usd, 0, 5_usd}, UnitCosts::OrderingCost, {0_usd, 1, 0_usd}},
        {{0_usd, 3, 5_usd}, UnitCosts::PricingCost, {0_usd, 3, 0_usd}},
        {{2_usd, 0, 0_usd}, UnitCosts::PricingCost, {2_usd, 0, 0_usd}},
        {{3_usd, 0, 10_usd}, UnitCosts::PricingCost, {3_usd, 3.33333, 10_usd}},
        {{2_usd, 12, 0_usd}, UnitCosts::Conversion, {2_usd, 12, 24_usd}},
        {{2_usd, 12, 30_usd}, UnitCosts::OrderingCost, {2.5_usd, 12, 30_usd}},
        {{2.5_usd, 12, 24_usd}, UnitCosts::PricingCost, {2.5_usd, 12, 30_usd}},
    };
    for (const auto& row : cases) {
        UnitCosts costs = row.Typed;
        costs.Typed(row.Part);
        // The difference of the pointers is the index of the row, which tells the failing case.
        EXPECT_EQ(costs, row.Result) << &row - cases;
    }
}

TEST_F(VendorPricesTest, PricesChangeByAPercentage) {
    AddPrice("10", "STUD", 9.99_usd, 3_usd);
    AddPrice("10", "NAIL", 0.10_usd);
    AddPrice("20", "DOOR", 100_usd);
    const auto quiet = [](const clsPOVendorPrices&, Money) {};
    // Division 20 lies outside the range, so two rows change. The factor of STUD is 9.99 / 3.00 =
    // 3.33, taken from the costs before the change; the rounded new ones, 8.99 / 2.70, would give
    // 3.32963.
    EXPECT_EQ(ChangeVendorPrices(QStringLiteral("ACE"), QStringLiteral("10-15"), -10, quiet), 2);
    EXPECT_EQ(Price("10", "STUD"), u"2.70 3.33 8.99 before 0.00");
    EXPECT_EQ(Price("10", "NAIL"), u"0.00 1 0.09 before 0.00");
    EXPECT_EQ(Price("20", "DOOR"), u"0.00 0 100.00 before 0.00");
}

TEST_F(VendorPricesTest, AnEditedListKeepsTheFormerCosts) {
    AddPrice("10", "NAIL", 1_usd);
    AddPrice("10", "STUD", 10_usd, 5_usd);
    VendorPriceEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("    10"), QStringLiteral("ACE")));
    // Both costs go into the list and not yet into the table, which still tells 10.00 before the
    // save. The previous cost is therefore 10.00 and not 12.00. The factor 10 / 5 = 2 is kept and
    // makes the piece 7.50.
    for (const double cost : {12.0, 15.0}) { // the second thought counts
        ASSERT_TRUE(edit.Last());
        edit.Price.OrderingUnitCost = Money(cost);
        ASSERT_TRUE(edit.Store(edit.Price.BookMark()));
    }
    ASSERT_TRUE(edit.First());
    ASSERT_TRUE(edit.Price.Delete());
    // STUD is still in the list and must not appear twice, while NAIL comes back from the catalog.
    // Although its row was deleted in the list, NAIL gets the stored 1.00 as its previous cost.
    EXPECT_TRUE(edit.Add({QStringLiteral("STUD"), QStringLiteral("NAIL")}));
    ASSERT_TRUE(edit.First());
    edit.Price.OrderingUnitCost = 0.90_usd; // the vendor's, in place of the catalog's
    ASSERT_TRUE(edit.Store(edit.Price.BookMark()));
    EXPECT_EQ(Price("10", "STUD"), u"5.00 0 10.00 before 0.00");
    ASSERT_TRUE(edit.Save());
    EXPECT_EQ(Price("10", "STUD"), u"7.50 2 15.00 before 10.00");
    EXPECT_EQ(Price("10", "NAIL"), u"0.90 1 0.90 before 1.00");
    EXPECT_EQ(clsPOVendorPrices().RecordCount(), 2);
}

TEST_F(VendorPricesTest, AnEstimateBringsItemsPricesAndCategories) {
    User.Expect("Prices have been successfully imported.\n\nThese lines were left out:\n\n"
                "1 of vendor NOBODY, who is not on file: Line 2, item NAIL\n"
                "Line 3: it has too many or too few fields.  Check the quotation marks in this line.\n"
                "Line 4, Stud 2\"\" x 4: it has no item code.\n"
                "Line 5, item 7: its cost \"see bid 5\" is not an amount.\n"
                "Line 6, item DOOR: it has no division.");
    // Only the first line is good: its vendor is found despite the small letters, and the
    // parentheses make its cost negative. The others each fail for a reason of their own without
    // stopping the import. The empty line before the end mark is passed over without a message.
    EXPECT_EQ(Import(Line("\"ace\"", "\"STUD\"", "(12.50)") + Line("\"NOBODY\"", "\"NAIL\"", "1") +
                     "1,0,\"\",\"ACE\",400\r\n" + Line("ACE", "\"\"", "1") +
                     Line("ACE", "7", "\"see bid 5\"") + Line("ACE", "DOOR", "1", "\"\"") + "\r\n\x1a"),
              PriceImport::Imported);
    clsPOMasterCatalog item;
    ASSERT_TRUE(item.Read("=", "10", "STUD"));
    EXPECT_EQ(item.RecordCount(), 1);
    EXPECT_EQ(item.Name(), u"Stud 2\"\" x 4");
    EXPECT_EQ(item.OrderUnit() + item.PricingUnit() + item.Class(), u"EACHEachM");
    EXPECT_EQ(Price("10", "STUD"), u"-12.50 1 -12.50 before 0.00");
    clsPOCatalogDivisions division;
    EXPECT_TRUE(division.Read("=", "10"));
    // The import also creates the job named in List and the category 400 of the line, under names
    // that show nobody has entered them.
    clsJCJob job;
    ASSERT_TRUE(job.Read("=", "200"));
    EXPECT_EQ(job.Name(), u"Not on File.");
    clsJCCategory category;
    ASSERT_TRUE(category.Read("=", "200", "400"));
    EXPECT_EQ(category.Name(), u"Not on file.");

    User.Expect("is not a transfer file with prices.\n\nLine 1: it has too many or too few fields.");
    EXPECT_EQ(Import("Dear Sir or Madam,\n"), PriceImport::Failed);
    const QString done = QStringLiteral("successfully imported.");
    User.Expect(done);
    // UpdatePrices is still off, so the vendor's price stays as it is, while the catalog item
    // takes the 11 that the text begins with.
    Import(Line("ACE", "STUD", "\"11 / sq. ft.\""));
    EXPECT_EQ(Price("10", "STUD"), u"-12.50 1 -12.50 before 0.00");
    ASSERT_TRUE(item.Read("=", "10", "STUD"));
    EXPECT_EQ(item.UnitPrice(), 11_usd);
    List.UpdatePrices = true;
    // Only STUD passes both filters: NAIL comes in division 20, and WOOD lies behind T. Both
    // filters also hold for the imports further down.
    List.Divisions = QStringLiteral("10,11");
    List.Items = QStringLiteral("A-T");
    User.Expect(done);
    Import(Line("ACE", "STUD", "11") + Line("ACE", "NAIL", "1", "20") + Line("ACE", "WOOD", "1") + "\x1a" +
           Line("ACE", "STUD", "9")); // a former record behind the end
    EXPECT_EQ(Price("10", "STUD"), u"11.00 1 11.00 before -12.50");
    EXPECT_EQ(item.RecordCount(), 1);
    QStringEncoder wide(QStringConverter::Utf16LE, QStringConverter::Flag::WriteBom);
    const QByteArray encoded = wide(QString::fromLatin1(Line("ACE", "NAIL", "2")));
    User.Expect(done);
    Import(encoded);
    ASSERT_TRUE(item.Read("=", "10", "NAIL"));
    EXPECT_EQ(item.Name(), u"Stud 2\"\" x 4");
    User.Expect(done);
    // Cutting two bytes removes the byte order mark, so the encoding has to be recognized from the
    // text itself.
    EXPECT_EQ(Import(encoded.mid(2)), PriceImport::Imported) << "without a mark too";
}

TEST_F(VendorPricesTest, ABoxAndItsPiecesKeepTheirConversion) {
    AddPrice("10", "BOLT", 24_usd, 2_usd);
    clsPOVendorPrices price;
    ASSERT_TRUE(price.Read("=", "10", "ACE", NoRegion, "BOLT"));
    price.OrderingUnit = "BOX";
    price.PricingUnit = "EACH";
    price.ConversionFactor = 12;
    ASSERT_TRUE(price.Save());
    // A cost for the pricing unit sets the piece and the box follows: 2.10 x 12 = 25.20. A cost
    // for the ordering unit, here Box for BOX, sets the box and the piece follows: 30 / 12 = 2.50.
    // Case is neither of the two, so the row takes 100.00 for both with a factor of 1.
    const auto import = [&](const char* cost, const char* unit) {
        List.UpdatePrices = true;
        User.Expect("successfully imported.");
        Import(Line("ACE", "BOLT", cost).replace("Each", unit));
        return Price("10", "BOLT");
    };
    EXPECT_EQ(import("2.10", "Each"), u"2.10 12 25.20 before 24.00");
    EXPECT_EQ(import("30", "Box"), u"2.50 12 30.00 before 25.20");
    // A percentage leaves the previous cost alone: it stays at 25.20 although the box has just
    // cost 30.00.
    ChangeVendorPrices(QStringLiteral("ACE"), {}, -10, [](const clsPOVendorPrices&, Money) {});
    EXPECT_EQ(Price("10", "BOLT"), u"2.25 12 27.00 before 25.20");
    VendorPriceEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("    10"), QStringLiteral("ACE")) && edit.First());
    edit.Price.OrderingUnitCost = 36_usd;
    ASSERT_TRUE(edit.Store(edit.Price.BookMark()) && edit.Save());
    EXPECT_EQ(Price("10", "BOLT"), u"3.00 12 36.00 before 27.00");
    EXPECT_EQ(import("100", "Case"), u"100.00 1 100.00 before 36.00");
}

// However a new price comes, and however older versions have stored the row
TEST_F(VendorPricesTest, OneUnitHasOnePriceAndABoxThatOfItsPieces) {
    // Stored and Result list ordering cost and unit, pricing cost and unit, and the factor; two
    // blanks together mean an empty pricing unit. Way is a file line with cost and unit, or an
    // edit of the pricing cost (catalog), the ordering cost (vendor) or the ordering unit. Equal
    // units force equal costs and a factor of 1. Between different units a 1 counts as unknown, so
    // 2 typed for a piece of a 24.00 box yields 12.
    const struct {
        const char* Stored; // as Row tells it
        const char *Way, *Result;
    } cases[] = {
        {"3.50 EACH 3.95 EACH 0.88608", "file 3.10 EACH", "3.10 EACH 3.10 EACH 1"},
        {"3.50 EACH 3.95 EACH 0.88608", "catalog 3.10", "3.10 EACH 3.10 EACH 1"},
        {"3.50 EACH 3.95 EACH 0.88608", "vendor 3.10", "3.10 EACH 3.10 EACH 1"},
        {"3.50 each 3.95  0", "catalog 3.10", "3.10 each 3.10  1"},
        {"24.00 EACH 2.00 EACH 12", "unit PACK", "24.00 PACK 2.00 EACH 12"},
        {"24.00 BOX 2.00 EACH 12", "file 2.10 EACH", "25.20 BOX 2.10 EACH 12"},
        {"24.00 BOX 2.00 EACH 0", "catalog 2.10", "25.20 BOX 2.10 EACH 12"},
        // Nobody has told how many pieces are in the box.
        {"24.00 BOX 24.00 EACH 1", "file 2.10 EACH", "2.10 EACH 2.10 EACH 1"},
        {"24.00 BOX 24.00 EACH 1", "file 30 BOX", "30.00 BOX 30.00 EACH 1"},
        {"24.00 BOX 24.00 EACH 1", "catalog 2", "24.00 BOX 2.00 EACH 12"},
        {"24.00 BOX 0.00  1", "catalog 2", "24.00 BOX 2.00  12"},
        {"24.00 BOX 2.00 EACH 12", "catalog 0", "24.00 BOX 0.00 EACH 12"},
    };
    AddPrice("10", "BOLT", 1_usd);
    clsPOVendorPrices price;
    List.UpdatePrices = true;
    for (const auto& [stored, way, result] : cases) {
        // split keeps empty parts, so a missing pricing unit still leaves the factor at index 4.
        const QStringList row = QString::fromLatin1(stored).split(u' '),
                          change = QString::fromLatin1(way).split(u' ');
        // All cases use this one row. It is read again each time because the import or the edit
        // has written to it through another object.
        ASSERT_TRUE(price.Read("=", "10", "ACE", NoRegion, "BOLT"));
        price.OrderingUnitCost = AtoC(row[0]);
        price.OrderingUnit = row[1];
        price.PricingUnitCost = AtoC(row[2]);
        price.PricingUnit = row[3];
        price.ConversionFactor = row[4].toDouble();
        ASSERT_TRUE(price.Save());
        if (change[0] == u"file") {
            User.Expect("successfully imported.");
            // qPrintable points into a temporary that lives until the end of this statement, so
            // its result can't be kept in a variable for later.
            Import(Line("ACE", "BOLT", qPrintable(change[1])).replace("Each", change[2].toLatin1()));
        } else {
            VendorPriceEdit edit;
            ASSERT_TRUE(edit.Open(QStringLiteral("    10"), QStringLiteral("ACE")) && edit.First());
            if (change[0] == u"unit")
                edit.Price.OrderingUnit = change[1];
            else
                (change[0] == u"vendor" ? edit.Price.OrderingUnitCost : edit.Price.PricingUnitCost) =
                    AtoC(change[1]);
            ASSERT_TRUE(edit.Store(edit.Price.BookMark()) && edit.Save());
        }
        ASSERT_TRUE(price.Read("=", "10", "ACE", NoRegion, "BOLT"));
        EXPECT_EQ(QStringLiteral("%1 %2 %3 %4 %5")
                      .arg(price.OrderingUnitCost().ToText({}), price.OrderingUnit(),
                           price.PricingUnitCost().ToText({}), price.PricingUnit())
                      .arg(price.ConversionFactor()),
                  QString::fromLatin1(result))
            << stored << ", " << way;
    }
}

TEST_F(VendorPricesTest, APieceKeepsItsPriceWhenThatOfItsCaseIsTypedAfterTheUnit) {
    AddPrice("10", "BOLT", 2.10_usd, 2.10_usd);
    VendorPriceEdit edit;
    ASSERT_TRUE(edit.Open(QStringLiteral("    10"), QStringLiteral("ACE")) && edit.First());
    edit.Price.OrderingUnit = "CASE";
    // This stores CASE with 2.10 still on both sides and no known factor. The 25.20 typed next
    // therefore leaves the piece alone and yields the factor: 25.20 / 2.10 = 12.
    ASSERT_TRUE(edit.Store(edit.Price.BookMark()) && edit.First()); // the row is left
    edit.Price.OrderingUnitCost = 25.20_usd;
    ASSERT_TRUE(edit.Store(edit.Price.BookMark()) && edit.Save());
    EXPECT_EQ(Price("10", "BOLT"), u"2.10 12 25.20 before 2.10");
}

TEST_F(VendorPricesTest, ALineWithoutVendorNeedsTheBlankOne) {
    const QByteArray lines = Line("ACE", "STUD", "1") + Line("\"\"", "NAIL", "2");
    User.Expect("Line 2, item NAIL: it has no vendor and cannot be processed. Must create 'BLANK' vendor and "
                "try again.");
    // One line without a vendor stops the whole import. Even the good line of ACE before it must
    // add nothing to the catalog.
    EXPECT_EQ(Import(lines), PriceImport::VendorMissing);
    EXPECT_EQ(clsPOMasterCatalog().RecordCount(), 0);
    AddVendor("BLANK");
    User.Expect("successfully imported.");
    EXPECT_EQ(Import(lines), PriceImport::Imported);
    EXPECT_EQ(Price("10", "NAIL", "BLANK"), u"2.00 1 2.00 before 0.00");
}

TEST(EstimateLine, TextsMayHoldCommasAndQuotes) {
    // The texts hold a comma, a quotation mark right before the closing one, a mark in the middle
    // that is not doubled, and a blank between the closing mark and the next comma.
    const QString line =
        QStringLiteral("1,\"\",3,\"Nails, 3\"\",,6,7,\"Stud 2\"x4\"\" ,9,10,11,12,13,14,\"a, b\"");
    // The names follow the order of the members. Fields 1 to 3, 12, 13 and 15 are not among them,
    // which is why the division reads 14.
    const auto& [vendor, category, costClass, item, name, quantity, unit, cost, division, isWhole] =
        EstimateLine::Read(line);
    const QStringList named{vendor, category, costClass, item, name, quantity, unit, cost, division};
    EXPECT_EQ(named.join(u'|'), u"Nails, 3\"||6|7|Stud 2\"x4\"|9|10|11|14");
    EXPECT_TRUE(isWhole);
    EXPECT_EQ(EstimateLine::Read(QString(line).replace("x4\"", " , oak")).Name, u"Stud 2\" , oak");
    // Each change spoils the line in another way: the last field is gone, a text is never closed,
    // or a mark and a comma in the middle of a text make its end uncertain.
    for (const auto& [from, to] : {std::pair{",\"a, b\"", ""}, {"Nails, 3\"\"", "Nails"}, {"x4", "\", x4"}})
        EXPECT_FALSE(
            EstimateLine::Read(QString(line).replace(QLatin1String(from), QLatin1String(to))).IsWhole)
            << from;
    const QString bare = QStringLiteral("1,,3,ACE,,M,STUD,Stud,9,EA,%1,06,");
    EXPECT_TRUE(EstimateLine::Read(bare.arg(u"12,110,")).IsWhole);
    // Thousands separators outside quotation marks split an amount into fields. 12,000.00 with one
    // more comma still gives 15 fields, as 12,110 does above, so the count alone can't tell them
    // apart; the 000.00 has to be recognized as the rest of an amount. The others give 14, 16 and
    // 17 fields.
    for (const char* cut : {"12,000.00", "12,000.00,", "$1,250,,", "1,250,000,,"})
        EXPECT_FALSE(EstimateLine::Read(bare.arg(QLatin1String(cut))).IsWhole) << cut;
}
