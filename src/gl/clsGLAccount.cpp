#include "gl/clsGLAccount.h"

namespace {

QByteArray Ordinal(int number) {
    const int last = number % 10;
    const bool teen = number / 10 == 1;
    return QByteArray::number(number) + (teen || last == 0 || last > 3 ? "th"
                                         : last == 1                   ? "st"
                                         : last == 2                   ? "nd"
                                                                       : "rd");
}

int ClassStart(int account) {
    return account >= 40000 ? 40000 : account - account % 10000;
}

} // namespace

clsGLAccount::clsGLAccount(Database& database) : Record(database, "GL Accounts", "clsGLAcct") {}

void clsGLAccount::Describe(TableLayout& layout) const {
    layout.PrimaryKey({"Account", "Sequence"});
    layout.Index("ByAccount", {"Division", "Department", "Account", "Sequence"});
    layout.Totals(BalanceNames());
}

const QList<QByteArray>& clsGLAccount::BalanceNames() {
    static const QList<QByteArray> names = [] {
        QList<QByteArray> list{"Current Month"};
        for (int i = 1; i < MonthsKept; ++i) list.append(Ordinal(i) + " Previous Month");
        return list;
    }();
    return names;
}

const QList<QByteArray>& clsGLAccount::BudgetNames() {
    static const QList<QByteArray> names = [] {
        QList<QByteArray> list;
        for (int i = MonthsKept; i > 0; --i) list.append(Ordinal(i) + " Following Month Budget");
        list.append("Current Month Budget");
        for (int i = 1; i < MonthsKept; ++i) list.append(Ordinal(i) + " Previous Month Budget");
        return list;
    }();
    return names;
}

QString clsGLAccount::TypeLetter(const QString& text) {
    const QString letter = text.toUpper();
    return letter == u"H" || letter == u"S" || letter == u"T" ? letter : QStringLiteral("P");
}

QString clsGLAccount::SideLetter(const QString& text) {
    return text.toUpper() == u"C" ? QStringLiteral("C") : QStringLiteral("D");
}

char clsGLAccount::ClassSide(int account) {
    const int start = ClassStart(account);
    return start == 10000 || start == 40000 ? 'D' : 'C';
}

bool clsGLAccount::IsGLPostingAccount(int account) {
    if (account == 0 || !Init()) return false;
    const ReadLock together(DataFile());
    const Rows rows = DataFile().Query(
        QStringLiteral("SELECT rowid FROM %1 WHERE Account = ? AND Type = 'P' ORDER BY Sequence")
            .arg(TableName()),
        {account});
    return !rows.IsEmpty() && GoTo(rows[rows.Count() - 1][0].ToInt()) && rows.Count() == 1;
}

Money clsGLAccount::BalanceWithWaiting() const {
    return Balance(0)() +
           CompanyDatabase()
               .QueryValue(QStringLiteral(R"(SELECT sum(Amount) FROM "GL Postings" WHERE Account = ?)"),
                           {Account()})
               .ToMoney();
}

bool clsGLAccount::IsContra() {
    if (Account() == 0 || !Init()) return false;
    const bool isTotal = AccountType() == u"T" && SubtotalFrom() != 0;
    const int from = isTotal ? SubtotalFrom() : Account();
    const int sequence = isTotal ? 127 : Sequence();
    const auto latest = [this](const QString& condition, const Values& bound) {
        return DataFile().QueryValue(
            QStringLiteral(R"(SELECT "Normal Balance" FROM %1 WHERE (Account, Sequence) < (?, ?) %2 )"
                           R"(ORDER BY Account DESC, Sequence DESC LIMIT 1)")
                .arg(TableName(), condition),
            bound);
    };
    const Value heading =
        latest(QStringLiteral("AND Account >= ? AND Type IN ('H', 'S')"), {from, sequence, ClassStart(from)});
    if (!heading.IsNull()) return NormalBalance() != heading.ToText();
    const bool isFirst = latest({}, {Account(), Sequence()}).IsNull(); // of the chart
    return !isFirst && NormalBalance() != QLatin1Char(ClassSide(from));
}

bool clsGLAccount::SetContra() {
    return RunInTransaction(DataFile(), QStringLiteral("GL Accounts"), [this] {
        for (clsGLAccount& account : Each(*this)) {
            const bool contra = account.IsContra();
            if (contra == account.ContraAccount()) continue;
            account.ContraAccount = contra;
            account.Save();
        }
    });
}

QList<GLAccountItem> clsGLAccount::Items(const QString& condition) {
    QList<GLAccountItem> items;
    if (!Init()) return items;
    for (const Values& row :
         DataFile().Query(QStringLiteral(R"(SELECT Account, Sequence, Name, "Normal Balance" FROM %1 %2 )"
                                         R"(ORDER BY Account, Sequence)")
                              .arg(TableName(), condition)))
        items.append({int(row[0].ToInt()), int(row[1].ToInt()), row[2].ToText(), row[3].ToText()});
    return items;
}

QList<GLAccountItem> clsGLAccount::PostingAccounts() {
    return Items(QStringLiteral("WHERE Type = 'P'"));
}

QList<GLAccountItem> clsGLAccount::List() {
    return Items({});
}

bool clsGLAccount::ThisMonthsPostings(int month, int year) {
    const QDate first(year, month, 1);
    return !DataFile()
                .QueryValue(QStringLiteral(R"(SELECT 1 FROM "GL Postings" )"
                                           R"(WHERE "Posting date" >= ? AND "Posting date" < ? LIMIT 1)"),
                            {first, first.addMonths(1)})
                .IsNull();
}
