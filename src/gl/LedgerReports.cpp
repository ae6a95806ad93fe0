#include "gl/LedgerReports.h"

#include "gl/FinancialStatements.h"
#include "gl/GLArchive.h"
#include "gl/GLLibrary.h"
#include "gl/clsGLAccount.h"
#include "gl/clsGLPosting.h"
#include "shared/Messages.h"
#include "shared/clsControlInfo.h"
#include "shared/values/RangeList.h"
#include <QFileInfo>

namespace {

// Of an account, before and after the postings shown.
class clsGLShownBalance : public Record {
public:
    explicit clsGLShownBalance(Database& database = CompanyDatabase())
        : Record(database, "GL Shown Balances", "clsGLShownBalance") {}

    Field<int> Account{this, "Account"};
    Field<Money> Beginning{this, "Beginning"};
    Field<Money> Ending{this, "Ending"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Account"}); }
};

// Balance sheet accounts end with what the last month left. A balance typed for a month before the firm began here is
// no beginning, as an entry brings it again. Income and expense begin at zero.
void FillShownBalances(clsReport& report, int lastMonth) {
    const clsGLShownBalance& balances = report.WorkTable<clsGLShownBalance>();
    CompanyDatabase().Execute(QStringLiteral(R"(
        INSERT INTO %1."GL Shown Balances"(Account, Beginning, Ending)
        SELECT Account, Ending - Posted, Ending FROM (
            SELECT Account, sum(Amount) AS Posted, coalesce((SELECT "%2" FROM main."GL Accounts" AS a
                WHERE a.Account = p.Account AND Type = 'P' AND Account < ?), sum(Amount)) AS Ending
            FROM %1."GL Postings" AS p GROUP BY Account))")
                                  .arg(QString::fromUtf8(balances.Schema()),
                                       QString::fromLatin1(clsGLAccount::BalanceNames()[lastMonth])),
                              {FirstIncomeAccount});
}

// Gathers the archived postings in the report's work table, month by month; months without an archive are
// passed over. False when there are none, or one month could not be read: its postings must not be missing.
bool GatherPostings(clsReport& report, ArchivedMonths months, const QString& accounts, const QString& title) {
    if (!CheckArchivePath()) return false;
    if (months.Oldest != months.Newest &&
        AppMsgBox(QStringLiteral("It will take some time to consolidate the information required for your "
                                 "report.  Do you want to wait?"),
                  YesNo | QuestionIcon, QStringLiteral("Consolidate Archives")) != AnswerYes)
        return false;
    const clsGLPosting& gathered = report.WorkTable<clsGLPosting>();
    const QString columns = gathered.ColumnList();
    SqlCondition condition = RangeListToSQL(QStringLiteral("Account"), accounts, 0);
    if (condition.Text.isEmpty()) condition.Text = QStringLiteral("1");
    const QDate open = ControlInfo().EarliestGLPostingDate();
    int found = 0;
    Progress progress(QStringLiteral("Consolidating Archives"), months.Oldest - months.Newest + 1);
    for (int back = months.Oldest; back >= months.Newest; --back) {
        const QDate month = open.addMonths(-back);
        if (QFileInfo::exists(FindFile(GLArchiveFileName(month, true)))) {
            const OpenMonthArchive archive(month);
            if (!archive.IsOpen()) return false;
            found += CompanyDatabase().Execute(
                QStringLiteral(R"(INSERT INTO %1."GL Postings"(%2) SELECT %2 FROM archive."GL Postings" )"
                               R"(WHERE %3 ORDER BY Key)")
                    .arg(QString::fromUtf8(gathered.Schema()), columns, condition.Text),
                condition.Bound);
        }
        progress.Advance();
    }
    if (found > 0) return true;
    AppMsgBox(QStringLiteral("There are no postings on file in that date range for those accounts.  The "
                             "report will not be created."),
              InformationIcon, title);
    return false;
}

// Leaves out the months at either end that have no archive, since balances begin and end with the postings,
// and names those between. Tells which months are left.
ArchivedMonths DescribeMonths(clsReport& report, ArchivedMonths months) {
    const QDate open = ControlInfo().EarliestGLPostingDate();
    const auto isMissing = [open](int back) {
        return !QFileInfo::exists(FindFile(GLArchiveFileName(open.addMonths(-back), true)));
    };
    while (months.Oldest > months.Newest && isMissing(months.Oldest)) --months.Oldest;
    while (months.Oldest > months.Newest && isMissing(months.Newest)) ++months.Newest;
    QStringList missing;
    for (int back = months.Oldest; back > months.Newest; --back)
        if (isMissing(back)) missing << MonthText(open.addMonths(-back));
    if (!missing.isEmpty())
        report.Chosen << QStringLiteral("Not included, because the archive is missing: %1")
                             .arg(missing.join(QStringLiteral(", ")));
    const bool isRange = months.Oldest != months.Newest;
    QString dates = QStringLiteral("Includes postings from ") + MonthText(open.addMonths(-months.Oldest));
    if (isRange) dates += QStringLiteral(" to ") + MonthText(open.addMonths(-months.Newest));
    report.Formulas(QStringLiteral("RptParamDates"), dates);
    report.Formulas(QStringLiteral("MoTotals"), isRange);
    return months;
}

} // namespace

bool PreparePostingPreview(clsReport& report, const PostingSelection& selection, const QString& title) {
    const bool allSources = selection.Sources.size() == 4;
    QStringList modules, conditions{QStringLiteral("{GL Accounts.Type} = \"P\"")}, sql{QStringLiteral("1")};
    Values bound;
    for (const QString& source : selection.Sources)
        modules << (source == u"GJ" ? QStringLiteral("GL") : source);
    if (!allSources) {
        QStringList quoted, places;
        for (const QString& source : selection.Sources) {
            quoted << FormulaText(source);
            places << QStringLiteral("?");
            bound << source;
        }
        conditions << QStringLiteral("{GL Postings.Source} in [%1]").arg(quoted.join(u','));
        sql << QStringLiteral("Source IN (%1)").arg(places.join(u','));
    }
    if (const QDate month = selection.Month; month.isValid()) {
        conditions << QStringLiteral("Month({GL Postings.Posting date}) = %1").arg(month.month())
                   << QStringLiteral("Year({GL Postings.Posting date}) = %1").arg(month.year());
        sql << QStringLiteral(R"("Posting date" >= ? AND "Posting date" < ?)");
        bound << month << month.addMonths(1);
    }
    if (CompanyDatabase()
            .QueryValue(QStringLiteral(R"(SELECT 1 FROM "GL Postings" WHERE %1 LIMIT 1)")
                            .arg(sql.join(QStringLiteral(" AND "))),
                        bound)
            .IsNull()) {
        AppMsgBox(sql.size() > 1
                      ? QStringLiteral("There are no postings to process in the range you selected.")
                      : QStringLiteral("There are no postings to process."),
                  InformationIcon, title);
        return false;
    }
    InitReport(report, QStringLiteral("glprevu.rpt"));
    report.Formulas(QStringLiteral("Modules"),
                    QStringLiteral("Modules: ") +
                        (allSources ? QStringLiteral("All") : modules.join(QStringLiteral(", "))));
    report.Formulas(QStringLiteral("MoTotals"), !selection.Month.isValid());
    report.Formulas(
        QStringLiteral("Months"),
        selection.Month.isValid()
            ? QStringLiteral("Month: %1/%2").arg(selection.Month.month()).arg(selection.Month.year())
            : QStringLiteral("Months: All"));
    report.SelectionFormula = conditions.join(QStringLiteral(" and "));
    return true;
}

bool PrepareLedgerDetail(clsReport& report, ArchivedMonths months, const QString& accounts,
                         const QString& title) {
    InitReport(report, QStringLiteral("gldetail.rpt"));
    if (!SelectAccounts(report, accounts, title)) return false;
    report.SelectionFormula.clear(); // the postings are gathered by the list already
    months = DescribeMonths(report, months);
    if (!GatherPostings(report, months, accounts, title)) return false;
    FillShownBalances(report, months.Newest);
    return true;
}

bool PreparePostingBatches(clsReport& report, ArchivedMonths months, const QString& title) {
    InitReport(report, QStringLiteral("glbatch.rpt"));
    months = DescribeMonths(report, months);
    return GatherPostings(report, months, {}, title);
}
