#include "pr/windows/frmPRVoidChecks.h"

#include "gl/GLBatch.h"
#include "pr/clsPRDistribution.h"
#include "pr/clsPRHistory.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include <QHeaderView>
#include <QPushButton>
#include <QTreeWidget>
#include <set>

frmPRVoidChecks::frmPRVoidChecks()
    : Window(QStringLiteral("Void Checks")), PayrollProcess("Payroll Void Checks"),
      list(new QTreeWidget(&Body())) {
    Body().Note(
        QStringLiteral("To void more than one check, select the first check, then hold the Ctrl key down and "
                       "click on the other check number(s) you want to void.  You may select as many as you "
                       "like."));
    Body().Note(QStringLiteral("For a check that was lost, see \"A payroll check was lost\" in the help."));
    enum Columns { Code, Process, Name, Number, Date, Amount };
    list->setObjectName(QStringLiteral("lstChecks"));
    list->setHeaderLabels({QStringLiteral("ID"), QStringLiteral("Process"), QStringLiteral("Employee"),
                           QStringLiteral("Check"), QStringLiteral("Date"), QStringLiteral("Amount")});
    list->setSelectionMode(QAbstractItemView::ExtendedSelection);
    list->setRootIsDecorated(false);
    list->setUniformRowHeights(true);
    list->setAllColumnsShowFocus(true);
    list->setAlternatingRowColors(true);
    const auto alignFigures = [](QTreeWidgetItem* row) {
        for (const int column : {Process, Number, Amount})
            row->setTextAlignment(column, Qt::AlignRight | Qt::AlignVCenter);
    };
    alignFigures(list->headerItem());
    for (const PayrollCheck& check : std::as_const(checks))
        alignFigures(new QTreeWidgetItem(list, {check.Employee.trimmed(), QString::number(check.Process),
                                                check.Name, QString::number(check.Number),
                                                DateText(check.Date), check.NetPay.ToText()}));
    list->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    list->header()->setStretchLastSection(false);
    list->header()->setSectionResizeMode(Name, QHeaderView::Stretch);
    list->setMinimumWidth(fontMetrics().averageCharWidth() * 90);
    list->setCurrentItem(list->topLevelItem(0));
    Body().AddGrowing(list);
    PostingDate = &Body().Date("ddDate", QStringLiteral("Posting &date")).IfBlank(ProcessingDate);
    connect(list, &QTreeWidget::itemSelectionChanged, this, &frmPRVoidChecks::ProposeDate);
    ProposeDate();

    QPushButton* button = Button("btnVoid", QStringLiteral("&Void Check"), [this] { VoidChecks(); });
    button->setEnabled(!checks.isEmpty());
    SetDefault(button);
    ExitButton("btnCancel", QStringLiteral("Cancel"));
}

// The returns that tell the wages of these checks, when they are of earlier quarters; empty: none.
static QString FormsThatChange(const QList<PayrollCheck>& checks, const QDate& thisQuarter) {
    std::set<QDate> quarters;
    std::set<int> years;
    for (const PayrollCheck& check : checks) {
        if (check.Date >= thisQuarter) continue;
        quarters.insert(QuarterStart(check.Date));
        if (check.Date.year() < thisQuarter.year()) years.insert(check.Date.year());
    }
    if (quarters.empty()) return {};
    QString text = QStringLiteral("\n\nThis changes forms that you may have filed already:\n");
    for (const QDate& quarter : quarters)
        text += QStringLiteral("\nThe 941 and the unemployment reports for the quarter ending ") +
                DateText(QuarterEnd(quarter));
    for (const int year : years) text += QStringLiteral("\nThe W-2s for %1").arg(year);
    return text;
}

QList<PayrollCheck> frmPRVoidChecks::Chosen() const {
    QList<PayrollCheck> chosen;
    const bool isNoneMarked = list->selectedItems().isEmpty(); // then it is the current one
    for (int row = 0; row < list->topLevelItemCount(); ++row)
        if (const QTreeWidgetItem* item = list->topLevelItem(row);
            item->isSelected() || (isNoneMarked && item == list->currentItem()))
            chosen << checks[row];
    return chosen;
}

// A check that is dated ahead is taken back in the same month.
void frmPRVoidChecks::ProposeDate() {
    if (PostingDate->IsTouched()) return;
    QDate date = ControlInfo().SysDate();
    for (const PayrollCheck& check : Chosen()) date = std::max(date, check.Date);
    PostingDate->SetDate(date);
}

void frmPRVoidChecks::VoidChecks() {
    const QDate date = PostingDate->Date();
    if (!CheckPostingDate(date, windowTitle())) return PostingDate->Focus();
    const QList<PayrollCheck> chosen = Chosen();
    const QDate quarter = QuarterStart(std::max(date, ControlInfo().SysDate()));
    QStringList named;
    for (const PayrollCheck& check : chosen)
        named << QStringLiteral("Check %1, %2, %3")
                     .arg(QString::number(check.Number) + (check.Date < quarter
                                                               ? QStringLiteral(" of ") + DateText(check.Date)
                                                               : QString()),
                          check.Name, check.NetPay.ToText());
    if (!AskCarefully(FirstLines(chosen.size() == 1
                                     ? QStringLiteral("Void this check?")
                                     : QStringLiteral("Void these %1 checks?").arg(chosen.size()),
                                 named) +
                      FormsThatChange(chosen, quarter)))
        return;
    QList<clsPRDistribution::VoidedCost> costs;
    QList<PayrollCheck> voided;
    if (!VoidPayrollChecks(chosen, date, &costs, &voided)) return;
    AfterSave([&] {
        clsPRHistory run;
        run.PostDate = date;
        clsPRDistribution::PrintVoided(run, costs);
        Close();
    });
    ShowOutcomeOf(voided, "voided");
}

static const Command voidChecks(
    "mnuPRVoidChecks", [] { return !CheckPayrollFormsClosed<frmPRVoidChecks>(); },
    [] { OpenWindow<frmPRVoidChecks>(); });
