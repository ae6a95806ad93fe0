#include "gl/windows/frmGLBudgetsFromExcel.h"

#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include <QDir>
#include <QLabel>
#include <QPushButton>

static const Command import("mnuGLImportBudgets", [] { OpenWindow<frmGLBudgetsFromExcel>(); });

frmGLBudgetsFromExcel::frmGLBudgetsFromExcel()
    : Wizard(QStringLiteral("General Ledger > Add/Edit > Import Budgets from Excel")) {
    CancelQuestion.clear();
    btnBack->setText(QStringLiteral("<< &Back"));

    Form& first = Page();
    first.Note(QStringLiteral("You are about to replace the budgets in your General Ledger accounts with new "
                              "budgets from a Microsoft® Excel spreadsheet.\n\nTo begin, click the button "
                              "below and select the spreadsheet.\n\nTo leave your budgets as they are, click "
                              "Cancel."));
    first.Button("btnOpen", QStringLiteral("Open Excel Workbook"), [this] { OpenWorkbook(); });
    path = first.Note({}, "txtPath");

    Form& second = Page();
    second.Note(QStringLiteral("The workbook you selected contains more than one spreadsheet."));
    second.Note(QStringLiteral("Which spreadsheet contains the budgets?"));
    sheets = new QListWidget(&second);
    sheets->setObjectName(QStringLiteral("lstSheets"));
    second.AddGrowing(sheets);

    Form& third = Page();
    account = &third.Text("fldAccountCell", QStringLiteral("Which cell contains the first account number?"));
    budget = &third.Text("fldBudgetCell", QStringLiteral("Which cell contains the first budget?"));
    for (Entry* cell : {account, budget}) cell->Keys(KeyFilter::UpperCode).Size(10).Characters(8);
    account->SetText(QStringLiteral("A2"));
    budget->SetText(QStringLiteral("C2"));
    month = &third.Choice("fldMonth", QStringLiteral("What month do the budgets start in?"), TwelveMonths());
    year = &third.Number("fldYear", QStringLiteral("What year do the budgets start in?")).Size(4);
    year->Keys(KeyFilter::Digits);

    Form& last = Page();
    last.Note(QStringLiteral("Trestlewood has all the information it needs to update your General Ledger "
                             "budgets.\n\nPress Finish to replace the budgets currently in your General "
                             "Ledger accounts with those in this spreadsheet."));
    months = last.Note({}, "txtMonths");
}

void frmGLBudgetsFromExcel::OpenWorkbook() {
    const QString file = ChooseFile(QStringLiteral("Open Excel Workbook"),
                                    QStringLiteral("Microsoft Excel Files (*.xls *.xlsx);;All files (*.*)"));
    if (file.isEmpty()) return;
    suggested = false;
    sheet.Sheet = 0;
    const bool isOpen = book.Open(file);
    path->setText(isOpen ? QDir::toNativeSeparators(file) : QString());
    if (!isOpen) {
        Message(QStringLiteral("%1 could not be opened.\n%2")
                    .arg(QDir::toNativeSeparators(file), book.Problem()));
        return;
    }
    const int next = AfterBook();
    if (next == Finished)
        Done();
    else
        GoTo(next);
}

// Past the choice of a sheet when there is only one.
int frmGLBudgetsFromExcel::AfterBook() {
    if (book.Sheets() == 0) {
        Message(QStringLiteral("Please select a workbook before proceeding."));
        return ChooseBook;
    }
    const QList<int> populated = PopulatedSheets(book);
    if (populated.isEmpty()) {
        Message(QStringLiteral("There are no populated spreadsheets in this Excel workbook."));
        return Finished;
    }
    sheets->clear();
    for (int number : populated) {
        auto* row =
            new QListWidgetItem(QStringLiteral("Sheet %1 - %2").arg(number).arg(book.Name(number)), sheets);
        row->setData(Qt::UserRole, number);
        if (number == sheet.Sheet) sheets->setCurrentItem(row);
    }
    if (!sheets->currentItem()) sheets->setCurrentRow(0);
    if (populated.size() > 1) return ChooseSheet;
    sheet.Sheet = populated.first();
    return Places;
}

int frmGLBudgetsFromExcel::Next(int page) {
    if (page == ChooseBook) return AfterBook();
    if (page == ChooseSheet) {
        if (!sheets->currentItem()) {
            Message(QStringLiteral("Please select the spreadsheet containing the budgets."));
            return page;
        }
        const int chosen = sheets->currentItem()->data(Qt::UserRole).toInt();
        suggested = suggested && chosen == sheet.Sheet;
        sheet.Sheet = chosen;
    }
    if (page == Places && !TakePlaces()) return page;
    if (page == Ready) {
        if (!ImportBudgets(sheet, windowTitle())) return page;
        ShowStatus(QStringLiteral("The budgets have been replaced."));
        return Finished;
    }
    return page + 1;
}

int frmGLBudgetsFromExcel::Back(int page) {
    return page == Places && sheets->count() < 2 ? int(ChooseBook) : page - 1;
}

void frmGLBudgetsFromExcel::Shown(int page) {
    btnNext->setText(page == Ready ? QStringLiteral("Finish") : QStringLiteral("&Next >>"));
    if (page == Places && !suggested) Suggest();
    if (page != Ready) return;
    const auto found = FindMonths(sheet).Columns.size(); // a refusal is said by the import
    months->setText(found == 0 ? QString()
                               : QStringLiteral("Months: %1 to %2")
                                     .arg(MonthText(sheet.FirstMonth),
                                          MonthText(sheet.FirstMonth.addMonths(int(found) - 1))));
}

// Where the budgets seem to stand, and the first month of the next fiscal year.
void frmGLBudgetsFromExcel::Suggest() {
    suggested = true;
    sheet.FirstAccount = sheet.FirstBudget = {};
    sheet.FindFirstCells();
    if (sheet.FirstAccount.IsValid()) account->SetText(sheet.FirstAccount.Text());
    if (sheet.FirstBudget.IsValid()) budget->SetText(sheet.FirstBudget.Text());
    ControlInfo().Read();
    const int yearEnd = ControlInfo().MonthFiscalYearEnds() % 12;
    month->SetIndex(yearEnd);
    const bool thisYear = yearEnd >= ControlInfo().SysDate().month();
    year->SetText(QString::number(ControlInfo().CurrentlyOpenYear() + (thisYear ? 0 : 1)));
}

bool frmGLBudgetsFromExcel::TakePlaces() {
    sheet.FirstMonth = QDate(int(year->Number()), month->Index() + 1, 1);
    sheet.FirstAccount = ParseCellCode(account->Text());
    sheet.FirstBudget = ParseCellCode(budget->Text());
    if (!sheet.FirstAccount.IsValid() || !sheet.FirstBudget.IsValid())
        return Refuse(
            QStringLiteral("Please enter a valid cell code (example: A2) for both the first account "
                           "and first budget."),
            sheet.FirstAccount.IsValid() ? *budget : *account);
    if (sheet.FirstAccount.Row != sheet.FirstBudget.Row)
        return Refuse(QStringLiteral("The first account and the first budget must be on the same row."),
                      *budget);
    ControlInfo().Read();
    const QString problem = BudgetMonthProblem(sheet.FirstMonth);
    return problem.isEmpty() || Refuse(problem, *year);
}
