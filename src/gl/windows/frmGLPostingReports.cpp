#include "gl/LedgerReports.h"
#include "gl/windows/MonthList.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include "shared/window/ReportWindow.h"
#include <QLabel>

namespace {

// The postings that wait for processing.
class frmGLPreview : public ReportWindow {
public:
    frmGLPreview() : ReportWindow(QStringLiteral("General Ledger Posting Preview")) {
        for (const auto& [code, caption] : {std::pair{"AP", "&Accounts Payable"},
                                            {"AR", "Accounts &Receivable"},
                                            {"PR", "Payr&oll"},
                                            {"GJ", "&General Journal"}}) {
            Entry& source = sourceFrame.CheckBox(code, QString::fromLatin1(caption));
            source.SetChecked(true);
            sources.append({QString::fromLatin1(code), &source});
        }
        month.SetText(QString::number(ControlInfo().CurrentlyOpenMonth()));
        year.SetText(QString::number(ControlInfo().CurrentlyOpenYear()));
        year.As([this](const QString& typed) { return QString::number(FullYear(typed)); });
        allMonths.Changed([this] {
            for (Entry* field : {&month, &year}) field->Enable(!allMonths.IsChecked());
        });
    }

protected:
    void Print(int destination) override {
        PostingSelection selection;
        for (const auto& [code, source] : sources)
            if (source->IsChecked()) selection.Sources << code;
        if (selection.Sources.isEmpty()) {
            Message(QStringLiteral("Please select one or more posting sources."));
            return;
        }
        if (!allMonths.IsChecked()) {
            selection.Month = QDate(FullYear(year.Text()), int(month.Number()), 1);
            if (!selection.Month.isValid()) {
                Message(QStringLiteral("Please enter a posting month between 1 and 12."));
                month.Focus();
                return;
            }
        }
        clsReport report;
        if (!PreparePostingPreview(report, selection, windowTitle())) return;
        Run(report, destination);
    }

private:
    // Two digits are enough; what can be no year gives the open one.
    static int FullYear(const QString& typed) {
        const qint64 number = DigitsToNumber(typed);
        if (number >= 0 && number < 50) return int(2000 + number);
        if (number > 50 && number < 100) return int(1900 + number);
        return number < 1980 || number > 2050 ? int(ControlInfo().CurrentlyOpenYear()) : int(number);
    }

    Form& sourceFrame = Body().Frame(QStringLiteral("Posting Source"));
    Form& period = Body().Beside().Frame(QStringLiteral("Posting Period"));
    Entry& month =
        period.Number("fldMonth", QStringLiteral("Posting &Month")).Size(2).Keys(KeyFilter::Digits);
    Entry& year = period.Number("fldYear", QStringLiteral("Posting &Year")).Size(4).Keys(KeyFilter::Digits);
    Entry& allMonths = period.CheckBox("chkAllMonths", QStringLiteral("A&ll months"));
    QList<std::pair<QString, Entry*>> sources;
};

// Reports on the postings that were processed, of one month or several.
class MonthsReport : public ReportWindow {
protected:
    explicit MonthsReport(const QString& caption) : ReportWindow(caption) {
        months = new MonthList("lstMonths", true);
        Body().AddGrowing(months);
        Body().Note(QStringLiteral(
            "To select a month, click on that month.\nTo select a range of months, click on the first "
            "month, then hold the shift key down and click on the last month."));
    }
    virtual bool Prepare(clsReport& report, ArchivedMonths chosen) = 0;

    void Print(int destination) override {
        months->Refresh();
        if (months->Oldest() < 0) {
            Message(QStringLiteral("Please select a month for the report."));
            return;
        }
        clsReport report;
        if (!Prepare(report, {months->Oldest(), months->Newest()})) return;
        Run(report, destination);
    }

private:
    MonthList* months = nullptr;
};

class frmGLAccountDetail : public MonthsReport {
public:
    frmGLAccountDetail() : MonthsReport(QStringLiteral("General Ledger Detail of Ledger Report")) {}

private:
    bool Prepare(clsReport& report, ArchivedMonths chosen) override {
        return PrepareLedgerDetail(report, chosen, accounts.List(), windowTitle());
    }
    RangeButton& accounts = Body().Range("btnAccounts", QStringLiteral("All &Accounts"), Codes::Accounts);
};

class frmGLDetailBatches : public MonthsReport {
public:
    frmGLDetailBatches() : MonthsReport(QStringLiteral("General Ledger Posting Batches")) {}

private:
    bool Prepare(clsReport& report, ArchivedMonths chosen) override {
        return PreparePostingBatches(report, chosen, windowTitle());
    }
};

const Command preview("mnuGLPreview", [] { OpenWindow<frmGLPreview>(); });
const Command detail("mnuGLAccountDetail", [] { OpenWindow<frmGLAccountDetail>(); });
const Command batches("mnuGLDetailBatches", [] { OpenWindow<frmGLDetailBatches>(); });

} // namespace
