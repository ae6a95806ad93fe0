#include "gl/GLLibrary.h"
#include <gtest/gtest.h>

TEST(GLLibrary, ATrailingDebitOrCreditLetterTurnsTheSignOfTheOtherSide) {
    struct Case {
        const char* Typed;
        const char* NormalBalance;
        double Amount;
    };
    for (const Case& c : {Case{"100.00C", "D", -100}, Case{"100.00c", "C", 100}, Case{"100.00", "D", 100},
                          Case{"(50.00)D", "C", 50}, Case{"$1,234.50 d", "C", -1234.5}})
        EXPECT_EQ(SignedAmount(QString::fromLatin1(c.Typed), QString::fromLatin1(c.NormalBalance)),
                  Money(c.Amount))
            << c.Typed;
}

TEST(GLLibrary, AnAccountListTakesEachOfItsItemsInWhateverOrder) {
    const QString list = QStringLiteral("40000, 12000-12999, 10000");
    for (int account : {10000, 12000, 12500, 12999, 40000})
        EXPECT_TRUE(AccountInList(list, account)) << account;
    for (int account : {10001, 11999, 13000, 40001, 0}) EXPECT_FALSE(AccountInList(list, account)) << account;
    EXPECT_TRUE(AccountInList(QString(), 10000));
    EXPECT_EQ(AccountRangeFormula(QStringLiteral("{GL Accounts.Account}"), list),
              u"NumberVar x:={GL Accounts.Account}; x=40000 or x in 12000 to 12999 or x=10000");
}
