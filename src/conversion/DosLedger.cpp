#include "conversion/DosConversion.h"
#include "conversion/Ledger.h"
#include "gl/GLChart.h"
#include "gl/clsGLAccount.h"
#include "gl/clsGLPosting.h"
#include "shared/clsControlInfo.h"

namespace {

// Totals begin at the latest heading or subheading that covers their level.
class Chart {
public:
    void Add(const DosRecord& record, DosConversion::Notes& notes);

private:
    enum Kinds { Posting, Heading, Total, Subheading };
    static constexpr int Levels = 10;
    std::array<int, Levels> starts{}; // account numbers
    int levelAfterTotal = 0;
};

void Chart::Add(const DosRecord& record, DosConversion::Notes& notes) {
    const int kind = record.Small(3);
    if (kind < Posting || kind > Subheading) return;
    int level = std::clamp(record.Small(7), 0, Levels - 1);
    clsGLAccount account;
    account.AddNew();
    account.Account = record.Account(1);
    account.Sequence = quint8(std::clamp(record.Small(2), 0, 255));
    const bool isNew = !account.Read();
    if (isNew) {
        account.SubtotalRanking = level <= 1 ? 1 : level <= 4 ? 2 : 3;
        level = std::max(level, std::exchange(levelAfterTotal, -1));
        account.AccountType = QStringLiteral("PHTS").mid(kind, 1);
        account.Name = ProperCase(record.Text(4));
        account.NormalBalance = record.Small(6) == 2 ? "C" : "D";
        account.BlankLines = quint8(std::clamp(record.Small(8), 0, 9));
    }
    if (account.AccountType() == u"T") {
        if (isNew) {
            int from = starts[size_t(level)];
            // The gross margin takes the income in, too.
            if (account.Account() > 40000 && from >= 40000 && account.Name().toLower() == u"gross margin")
                from = 30000;
            account.SubtotalFrom = from;
            levelAfterTotal = level;
        }
    } else if (account.AccountType() != u"P") {
        std::fill_n(starts.begin(), level + 1, account.Account());
    }
    if (account.AccountType() == u"P") {
        const char side = record.Small(6) == 2 ? 'C' : 'D';
        account.Balance(0) = SignedAmountOf(side, record.Amount(11), account.NormalBalance());
    }
    account.Save();
    if (isNew) notes.Log << QStringLiteral("Account %1 %2").arg(account.Account()).arg(account.Name());
}

// Posted on "month.day"; months before the open one are those of the next year.
QDate PostingDate(double monthAndDay) {
    const int hundredths = int(std::lround(monthAndDay * 100)), month = hundredths / 100;
    const int openYear = ControlInfo().CurrentlyOpenYear();
    return {month >= ControlInfo().CurrentlyOpenMonth() ? openYear : openYear + 1, month, hundredths % 100};
}

void AddPosting(const DosRecord& record, DosConversion::Notes& notes) {
    if (record.Small(9) == -1 || !record.Amount(5)) return;
    const QString shown =
        QStringLiteral("Posting %1 %2").arg(record.Account(1)).arg(record.Amount(5).ToText());
    clsGLAccount account;
    const QDate date = PostingDate(record.Number(3));
    if (!account.IsGLPostingAccount(record.Account(1)) || !date.isValid()) {
        notes.LeftOut << shown + (date.isValid() ? QStringLiteral(": not a posting account")
                                                 : QStringLiteral(": the date is not valid"));
        return;
    }
    clsGLPosting posting;
    posting.AddNew();
    posting.Account = account.Account;
    posting.Sequence = account.Sequence();
    posting.Amount = record.Amount(5);
    const int source = record.Small(2);
    posting.Source =
        source >= 0 && source < 3 ? QStringLiteral("PRAPAR").mid(2 * source, 2) : QStringLiteral("GJ");
    posting.PostingDate = date;
    const QString description = record.Text(6);
    posting.Description = posting.Source() == u"AP" && description.size() > 6
                              ? description.left(6) + ProperCase(description.mid(6))
                              : ProperCase(description);
    posting.Reference = QString::number(record.Whole(4));
    posting.Save();
    notes.Log << shown;
}

// What is missing in the files, or left out, may leave one side of an entry.
void NoteDifference(const QString& what, const char* sum, DosConversion::Notes& notes) {
    const Money debits = CompanyDatabase().QueryValue(QString::fromLatin1(sum)).ToMoney();
    if (debits)
        notes.LeftOut << QStringLiteral("%1 do not balance: the %2 are %3 higher.")
                             .arg(what,
                                  debits > Money() ? QStringLiteral("debits") : QStringLiteral("credits"),
                                  debits.Abs().ToText());
}

} // namespace

void DosConversion::ConvertLedger() {
    const DosFile ledger = File(QStringLiteral("GLEDGER"));
    if (!Require(ledger)) return;
    if (KeepsLedger) {
        const QString kept = QStringLiteral("This company keeps its ledger and Control Information, because "
                                            "it has balances or postings already.");
        Log(kept);
        AppMsgBox(kept, InformationIcon, DosTitle);
        return;
    }
    QStringList damaged;
    const QList<DosRecord> accounts = ledger.Records(32, damaged);
    QList<DosRecord> postings = File(QStringLiteral("GLPOST")).Records(9, damaged);
    postings += File(QStringLiteral("GLPOSTGJ")).Records(9, damaged);
    Convert(QStringLiteral("General Ledger"), damaged, [&](Notes& notes) {
        if (HasLedger()) return; // by now
        Chart chart;
        ForEach(QStringLiteral("Converting General Ledger Accounts"), {}, accounts,
                [&](const DosRecord& record) { chart.Add(record, notes); });
        ForEach(QStringLiteral("Converting General Ledger Postings"), {}, postings,
                [&](const DosRecord& record) { AddPosting(record, notes); });
        if (!RecalculateChart()) throw Abandoned{};
        NameEmptyTotals(notes.LeftOut);
        NoteDifference(QStringLiteral("The balances of the accounts"),
                       R"(SELECT sum(iif("Normal Balance" = 'D', 1, -1) * "Current Month") )"
                       R"(FROM "GL Accounts" WHERE Type = 'P')",
                       notes);
        NoteDifference(QStringLiteral("The unprocessed postings"),
                       R"(SELECT sum(iif("Normal Balance" = 'D', 1, -1) * Amount) )"
                       R"(FROM "GL Postings" JOIN "GL Accounts" USING (Account, Sequence))",
                       notes);
    });
}
