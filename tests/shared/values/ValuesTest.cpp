/*
 * Checks the conversions between typed text and stored values: money, percentages, dates, keys,
 * phones, amounts in words and range lists. Most tests walk a table of inputs and expected results
 * and name the failing input in the message. Two ways of reading stand side by side: the entry
 * readers make the best of what was typed and hold it to limits, while ReadWhole takes a text
 * entirely or not at all. Range lists build on the key format, so a change to FormatKey also shows
 * in the membership, formula and SQL tests.
 */
#include "shared/values/Values.h"
#include "shared/values/RangeList.h"
#include <gtest/gtest.h>

TEST(Values, RoundingGoesHalfAwayFromZero) {
    struct Case {
        double Value;
        int Decimals;
        double Rounded;
    };
    // 1.005 has no exact binary form and lies slightly below the half, so plain scaling and
    // rounding would give 1.00. The cases hold FNR to what the decimal digits say, for both signs.
    for (const Case& c : {Case{1.005, 2, 1.01}, Case{-1.005, 2, -1.01}, Case{0.615, 2, 0.62}, Case{2.5, 0, 3},
                          Case{-0.004, 2, 0}, Case{1234567.885, 2, 1234567.89}, Case{0.1234565, 6, 0.123457}})
        EXPECT_DOUBLE_EQ(FNR(c.Value, c.Decimals), c.Rounded) << c.Value;
    // A cent is 100 units, so -10050 units are -100.5 cents and go away from zero to -101.
    EXPECT_EQ(Money::FromUnits(-10050).Rounded(), Money::FromCents(-101));
    // 333.33 times 0.0825 is 27.499725. The product is rounded to whole cents, giving 27.50.
    EXPECT_EQ(Money::FromCents(33333).Times(0.0825), Money::FromCents(2750));
    // A product too large to hold must stay huge and keep its sign rather than wrap round to the
    // other one.
    for (const int sign : {1, -1}) // at its limit beyond its range
        EXPECT_GT((999999999.99_usd).Times(sign * 1e6).ToDouble() * sign, 9e13);
}

TEST(Values, AmountsAreReadAndShown) {
    struct Case {
        const char* Typed;
        const char* Shown;
    };
    // Reading stops at the first character that no longer fits, so "1.2.3" gives 1.2 and "7 cents"
    // gives 7, while a text without a leading number is zero. Brackets or a minus at either end
    // make the amount negative. Larger amounts are held at 999,999,999.99, and -0.001 rounds to a
    // zero without a sign.
    for (const Case& c :
         {Case{"$1,234.565", "$1,234.57"}, Case{"(12.50)", "-$12.50"}, Case{"", "$0.00"},
          Case{"abc", "$0.00"}, Case{"7 cents", "$7.00"}, Case{"1E3", "$1,000.00"},
          Case{"9999999999", "$999,999,999.99"}, Case{"-9999999999", "-$999,999,999.99"},
          Case{"1.2.3", "$1.20"}, Case{"--5", "$0.00"}, Case{"25.00-", "-$25.00"}, Case{"-0.001", "$0.00"}})
        EXPECT_EQ(AtoC(QString::fromLatin1(c.Typed)).ToText(), QString::fromLatin1(c.Shown)) << c.Typed;
    EXPECT_EQ(AtoC(QString(100000, u'9')).ToText(), u"$999,999,999.99") << "and at once";
    EXPECT_EQ(AtoC(QStringLiteral("1.23456"), 4).ToText({}, 4), u"1.2346");
}

// Unlike AtoC, which would take 10 from "10\t20\t30", ReadWhole refuses a text that holds more
// than one value or could be read in two ways. Accepted texts come back in one plain form, without
// dollar signs or thousands commas and with a leading minus for brackets. What is allowed depends
// on the kind: the percent sign passes for Percentage but not for Number, and "1010-20" is no
// single number although the hyphen in a phone number is dropped.
TEST(Values, ATextFromElsewhereIsOneValueOrNone) {
    struct Case {
        KeyFilter Kind;
        const char *Text, *Value; // null: none
    };
    for (const Case& c : {Case{KeyFilter::Number, "(12.34)", "-12.34"},
                          Case{KeyFilter::Number, " $1,234.50\r\n", "1234.50"},
                          Case{KeyFilter::Number, " $ (1,234.50)", "-1234.50"},
                          Case{KeyFilter::Number, "12.34-", "-12.34"},
                          Case{KeyFilter::Number, "10\t20\t30", nullptr},
                          Case{KeyFilter::Number, "1.234,50", nullptr},
                          Case{KeyFilter::Number, "(-5)", nullptr},
                          Case{KeyFilter::Number, "5%", nullptr},
                          Case{KeyFilter::Percentage, "57.5%", "57.5"},
                          Case{KeyFilter::SignedAmount, "1,000.00 C", "1000.00C"},
                          Case{KeyFilter::Date, "9/5/2010", "09/05/2010"},
                          Case{KeyFilter::Date, "2010-09-05", "09/05/2010"},
                          Case{KeyFilter::Date, "10.5.2010", nullptr},
                          Case{KeyFilter::Date, "Sep 5, 2010", nullptr},
                          Case{KeyFilter::Date, "13/45/2010", nullptr},
                          Case{KeyFilter::Digits, "1,010", "1010"},
                          Case{KeyFilter::Digits, "1010-20", nullptr},
                          Case{KeyFilter::Digits, "(972) 555-1234", "9725551234"},
                          Case{KeyFilter::UpperCode, " ab12\n", "AB12"},
                          Case{KeyFilter::UpperCode, "INV-1001", "INV1001"},
                          Case{KeyFilter::UpperCode, "AB 12", nullptr},
                          Case{KeyFilter::YesNo, "Yes", "Y"}}) {
        const std::optional<QString> value = ReadWhole(QString::fromLatin1(c.Text), c.Kind);
        EXPECT_EQ(value.value_or(QStringLiteral("none")), QLatin1String(c.Value ? c.Value : "none"))
            << c.Text;
    }
}

TEST(Values, PercentagesAreHeldToTheirBounds) {
    // The upper bound comes before the lower one, then the decimals.
    EXPECT_EQ(AsciiToPercentage(QStringLiteral("57.125%"), 999.99, -999.99, 2), 57.13);
    EXPECT_EQ(AsciiToPercentage(QStringLiteral("1000"), 999.99, -999.99, 2), 999.99);
    // An empty text reads as zero and is then raised to the lower bound, 5.
    EXPECT_EQ(AsciiToPercentage(QString(), 100, 5, 2), 5);
    EXPECT_EQ(AsciiToPercentage(QStringLiteral("10%-"), 100, -100, 2), -10);
    EXPECT_EQ(TextToDouble(QStringLiteral("10-")), -10);
    EXPECT_EQ(PercentageText(57), u"57.00%");
    EXPECT_EQ(PercentageText(3.4, 3), u"3.400%");
}

TEST(Values, DatesAreReadAsMonthDayYear) {
    struct Case {
        const char* Typed;
        const char* Date;
    };
    // Two-digit years up to 67 belong to 2000 and from 68 to 1900. Five digits lack the leading
    // zero of the month, so "90510" is 09/05/10. Years of one or three digits, and days that don't
    // exist such as 2/29/11, give an invalid date, whose text is empty.
    for (const Case& c :
         {Case{"9/5/10", "2010-09-05"}, Case{"09-05-2010", "2010-09-05"}, Case{"090510", "2010-09-05"},
          Case{"90510", "2010-09-05"}, Case{"09052010", "2010-09-05"}, Case{"1 2 67", "2067-01-02"},
          Case{"1/2/68", "1968-01-02"}, Case{"1/2/1965", "1965-01-02"}, Case{"2/29/11", ""}, Case{"", ""},
          Case{"9/5", ""}, Case{"soon", ""}, Case{"13/1/10", ""}, Case{"9/15/201", ""}, Case{"9/15/1", ""}})
        EXPECT_EQ(ParseDateEntry(QString::fromLatin1(c.Typed)).toString(Qt::ISODate),
                  QString::fromLatin1(c.Date))
            << c.Typed;
    EXPECT_EQ(QuarterEnd(QDate(2012, 2, 10)), QDate(2012, 3, 31));
}

TEST(Values, CodesHaveOneStoredForm) {
    struct Case {
        const char *Typed, *Key, *Job;
    };
    // A key drops signs and spaces and is upper case, while a job number keeps its punctuation and
    // case. Both set numbers to the right in six places, so that they sort as text in numeric
    // order. Too long a number keeps its last digits, "1234567" becoming "234567", but other texts
    // keep their first characters: "ab-12345" gives AB1234. "12E3" stays a text and isn't read as
    // 12000.
    for (const Case& c :
         {Case{" 007 ", "     7", "     7"}, Case{"ab-12345", "AB1234", "ab-123"},
          Case{"1234567", "234567", "234567"}, Case{"-5", "     5", "    -5"}, Case{"12E3", "12E3", "12E3"},
          Case{"0.00001", "     1", "0.0000"}, Case{"1.50", "   150", "   1.5"},
          Case{"Smith & Co", "SMITHC", "Smith "}, Case{" - ", "", "-"}, Case{"0", "     0", "     0"},
          Case{"e", "E", "e"}, Case{"", "", ""}}) {
        const QString typed = QString::fromLatin1(c.Typed), key = FormatKey(typed, 6);
        EXPECT_EQ(key, QString::fromLatin1(c.Key)) << c.Typed;
        // Stored keys pass through FormatKey again, so a second pass must change nothing.
        EXPECT_EQ(FormatKey(key, 6), key) << c.Typed;
        EXPECT_EQ(FormatJobNumber(typed), QString::fromLatin1(c.Job)) << c.Typed;
    }
    EXPECT_EQ(FormatKey(QStringLiteral("12345678901234567890"), 10), u"1234567890")
        << "a long number is no float";
    // The last ten digits are 0900000017, whose leading zero then turns into a space. Stopping
    // before that step would give a key that changes when formatted again.
    EXPECT_EQ(FormatKey(QStringLiteral("200900000017"), 10), u" 900000017") << "and the same once more";
}

TEST(Values, PhonesZipCodesAndNamesAreLaidOut) {
    struct Case {
        QString (*Form)(const QString&);
        const char *Typed, *Laid;
    };
    // Digits after the tenth become an extension, and a leading 1 before ten digits is dropped. A
    // phone without usable digits becomes empty. In names the letter after an apostrophe is raised
    // in O'Neil but not in a closing 's, and "the" stays small.
    for (const Case& c :
         {Case{FormatPhone, "5551234567", "(555) 123-4567"}, Case{FormatPhone, "123-4567", "123-4567"},
          Case{FormatPhone, "(555) 123-4567 x89", "(555) 123-4567 x89"},
          Case{FormatPhone, "555123456789", "(555) 123-4567 x89"}, Case{FormatPhone, "0", ""},
          Case{FormatPhone, "1-800-555-1234", "(800) 555-1234"}, Case{FormatPhone, "none", ""},
          Case{FormatZipCode, "627011234", "62701-1234"}, Case{FormatZipCode, "k1a 0b1", "k1a0b1"},
          Case{ProperCase, "o'neil's HOUSE of the oaks", "O'Neil's House Of the Oaks"}})
        EXPECT_EQ(c.Form(QString::fromLatin1(c.Typed)), QString::fromLatin1(c.Laid)) << c.Typed;
}

TEST(Values, CheckAmountsInWords) {
    struct Case {
        double Amount;
        const char *First, *Second;
    };
    // The first line is used when there are thousands or millions and also dollars below a
    // thousand: 1234.05 is split after "One Thousand", but 2000 and 3419000.10 fit whole on the
    // second. Cents have two digits, as in 05, except for the single "1 Cent".
    for (const Case& c :
         {Case{0.5, "", "** No Dollars And 50 Cents **"},
          Case{34.01, "", "** Thirty-Four Dollars And 1 Cent **"},
          Case{2000, "", "** Two Thousand Dollars And No Cents **"},
          Case{1234.05, "** One Thousand **", "** Two Hundred Thirty-Four Dollars And 05 Cents **"},
          Case{12000300, "** Twelve Million **", "** Three Hundred Dollars And No Cents **"},
          Case{3419000.1, "", "** Three Million Four Hundred Nineteen Thousand Dollars And 10 Cents **"}}) {
        const AmountLines lines = AmountInWords(Money(c.Amount));
        EXPECT_EQ(lines.First, QString::fromLatin1(c.First)) << c.Amount;
        EXPECT_EQ(lines.Second, QString::fromLatin1(c.Second)) << c.Amount;
    }
}

TEST(Values, RangeListsBecomeFormulasAndSql) {
    const QString list = QStringLiteral("1, 5-9, 12, aaa-zzz");
    // Keys and bounds are both put in the six-place form before they are compared as text. "bob"
    // becomes BOB and lies between AAA and ZZZ, while "A" sorts before AAA and is left out.
    for (const auto& [key, inList] : std::initializer_list<std::pair<const char*, bool>>{
             {"1", true}, {"7", true}, {"10", false}, {"bob", true}, {"", false}, {"A", false}})
        EXPECT_EQ(KeyInRangeList(list, QString::fromLatin1(key), 6), inList) << key;
    EXPECT_TRUE(KeyInRangeList(QStringLiteral(" , "), QString(), 6)) << "an empty list takes everything";
    // With a length of 0 the bounds are compared as numbers. As text, 10000 would sort before 9000
    // and fall outside.
    EXPECT_TRUE(KeyInRangeList(QStringLiteral("9000-10100"), QStringLiteral("10000"), 0));

    // Ranges come first and single values are gathered in one list at the end, whatever their
    // order in the typed text.
    EXPECT_EQ(
        RangeListToFormula(QStringLiteral("AP Vendors.Vendor"), list, 6),
        u"({AP Vendors.Vendor} in \"     5\" to \"     9\" or {AP Vendors.Vendor} in \"AAA\" to \"ZZZ\" or "
        u"{AP Vendors.Vendor} in [\"     1\",\"    12\"])");
    EXPECT_EQ(RangeListToFormula(QStringLiteral("{GL Accounts.Account}"), QStringLiteral("10100-29999"), 0),
              u"({GL Accounts.Account} in 10100 to 29999)");
    // The values travel apart from the text, so Bound must follow the order of the question marks:
    // both ends of the range, then the single values. The last item is reduced to the key XOR11
    // like any other.
    const SqlCondition condition =
        RangeListToSQL(QStringLiteral("Job"), QStringLiteral("1, 5-9, x' or 1=1"), 6);
    EXPECT_EQ(condition.Text, u"(Job BETWEEN ? AND ? OR Job IN (?,?))");
    EXPECT_EQ(condition.Bound, (Values{"     5", "     9", "     1", "XOR11"}));
    // No condition at all selects everything, in line with KeyInRangeList for an empty list.
    EXPECT_TRUE(RangeListToSQL(QStringLiteral("Job"), QString(), 6).Text.isEmpty());
    EXPECT_TRUE(KeyInRangeList(QStringLiteral("Ann, Mary-Jo"), QStringLiteral("mary-jo"), AsStored));
    EXPECT_FALSE(KeyInRangeList(QStringLiteral("Ann, Mary-Jo"), QStringLiteral("Bob"), AsStored));
    // Names used AsStored aren't turned into keys, so case is levelled on both sides of the
    // comparison, and quotes inside the name are doubled to keep the formula's string whole.
    EXPECT_EQ(
        RangeListToFormula(QStringLiteral("PO Pending.Buyer"), QStringLiteral("J. \"Jo\" Day"), AsStored),
        u"(LowerCase(Trim({PO Pending.Buyer})) in [LowerCase(\"J. \"\"Jo\"\" Day\")])");
    // Each name must survive being put in a list and read back unchanged. Without RangeListItem,
    // "Doe, Jane" would fall into two items at its comma.
    for (const char* name : {"Doe, Jane", "\"Jo\", buyer", "\"Jo\"", "12", "Door-A", "Hot item"}) {
        const QString sought = QString::fromLatin1(name),
                      named = QStringLiteral("Ann, ") + RangeListItem(sought);
        EXPECT_EQ(RangeListToSQL(QStringLiteral("Buyer"), named, AsStored).Bound, (Values{"Ann", sought}))
            << name;
        EXPECT_TRUE(KeyInRangeList(named, sought, AsStored)) << name;
    }
    // Both look at ranges and single values alike: the lowest here is the single 1, the highest
    // the end of aaa-zzz, as padded numbers sort before letters.
    EXPECT_EQ(RangeListLowestFrom(list, 6), u"     1");
    EXPECT_EQ(RangeListHighestTo(list, 6), u"ZZZ");
}
