#include "pr/windows/frmPRTimeCard.h"

#include "jc/windows/JobColumns.h"
#include "pr/PRLibrary.h"
#include "pr/clsPRCraft.h"
#include "pr/windows/frmPRCraft.h"
#include "shared/window/MainWindow.h"
#include "shared/window/OwnedGridRows.h"
#include "shared/window/PickList.h"
#include "shell/windows/Shell.h"
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QScrollBar>

frmPRTimeCard::frmPRTimeCard() : EntryWindow(QStringLiteral("Time Card")) {
    btnSave->setText(QStringLiteral("OK"));
    DeleteQuestion = QStringLiteral("Delete this time card?");
    Employee.Key()
        .List(Codes::Employees)
        .Pick([] { return PickCode(Codes::Employees); })
        .Hint("Enter an employee code.  Press F2 for a list of employees.")
        .ShowName([this](const QString&) {
            const QString name = Person.FullName();
            if (name.isEmpty()) return name;
            return name + (Person.EmployeeType() == u"H"   ? QStringLiteral(", hourly")
                           : Person.EmployeeType() == u"S" ? QStringLiteral(", salaried")
                                                           : QString());
        })
        .Check([this] { return CheckEmployee(); });
    SetUpLines();
    SetUpTotals();
    Button("btnCalculator", QStringLiteral("Calc&ulator"), ShowCalculator)->setFocusPolicy(Qt::ClickFocus);
}

bool frmPRTimeCard::CheckEmployee() {
    if (Employee.IsBlank()) return true;
    const bool isKnown = Person.Read("=", Employee.Text());
    if (isKnown && Person.EmployeeType() != u"I") return true;
    Person.AddNew();
    Message(isKnown ? QStringLiteral("That employee is inactive.")
                    : QStringLiteral("That employee is not on file."));
    return false;
}

bool frmPRTimeCard::OpenEntry() {
    if (!CheckEmployee()) return false;
    SetFound(Card.Read("=", Person.Employee()));
    if (!IsFound()) {
        Card.AddNew();
        Card.Employee = Person.Employee();
    }
    Employee.SetText(Person.Employee());
    ShowFields();
    GridRows rows = OwnedGridRows(Card.Detail);
    rows.Save = [save = rows.Save](Record& line, qint64 id) {
        if (!id) static_cast<clsPRTimeCardDetail&>(line).Class = "L";
        return save(line, id);
    };
    Lines.Show(rows);
    ShowHourTotals();
    return true;
}

bool frmPRTimeCard::SaveEntry() {
    // A card that was calculated leaves its run, and waits for the next calculation.
    Card.Process = clsPRTimeCardHeader::Waiting;
    Card.SetEntered();
    return Card.Save();
}

bool frmPRTimeCard::DeleteEntry() {
    return Message(DeleteQuestion, YesNo | QuestionIcon) == AnswerYes && Card.Delete();
}

void frmPRTimeCard::ClearEntry() {
    Person.AddNew();
    Card.AddNew();
    EntryWindow::ClearEntry();
    for (QLabel* total : {RegularTotal, OvertimeTotal, PremiumTotal}) total->clear();
}

void frmPRTimeCard::SetUpLines() {
    Lines.setMinimumWidth(fontMetrics().averageCharWidth() * 122);
    SetUpJobColumns(
        {.Job = Job,
         .Category = Category,
         .Account = Account,
         .Description = &Description,
         .NotPosting = QStringLiteral("That account is not on file.  Please choose one from the list."),
         .Title = windowTitle()});
    Craft.As(CraftKey).List(Codes::Crafts).Check([this] { return CheckCraft(); });
    Day.Keys(KeyFilter::Any)
        .As([](const QString& typed) {
            return WeekdayField::Number(typed) > 0 ? WeekdayField::Names()[WeekdayField::Number(typed) - 1]
                                                   : typed;
        })
        .List([] {
            CodeList days;
            for (const QString& name : WeekdayField::Names()) days.append({name, {}});
            return days;
        });
    for (GridColumn* column : {&Premium, &Craft, &Day}) column->Skip([this] { return !Person.VarRate(); });
    for (GridColumn* hours : {&Regular, &Overtime, &Premium})
        hours->Check([this] {
            ShowHourTotals();
            return true;
        });
    Lines.CheckRow = [this] { return CheckLine(); };
    Lines.RowsChanged = [this] { ShowHourTotals(); };
}

bool frmPRTimeCard::CheckCraft() {
    const auto isKnown = [this] { return clsPRCraft().Read("=", Craft.Text()); };
    return Craft.IsBlank() || isKnown() || (frmAddCraft(Craft.Text()).Run() && isKnown());
}

EntryGrid::RowCheck frmPRTimeCard::CheckLine() {
    const auto refuse = [this](const QString& reason, const GridColumn& column) {
        Message(reason);
        Lines.GoTo(column);
        return EntryGrid::Refuse;
    };
    if (!Job.IsBlank() && Category.IsBlank())
        return refuse(QStringLiteral("You have entered a job.  Please enter a category or delete the Job."),
                      Category);
    if (Account.Number() == 0) return refuse(QStringLiteral("Please enter an account number."), Account);
    if (Regular.Decimal() == 0 && Overtime.Decimal() == 0 && Premium.Decimal() == 0)
        return refuse(QStringLiteral("Please enter regular, overtime, or premium hours."), Regular);
    return EntryGrid::Store;
}

void frmPRTimeCard::SetUpTotals() {
    QList<std::pair<QLabel*, const GridColumn*>> labels;
    const auto add = [&](const char* name, const GridColumn& column) {
        auto* label = new QLabel(Totals);
        label->setObjectName(QString::fromLatin1(name));
        label->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
        label->setMargin(3);
        labels.append({label, &column});
        return label;
    };
    add("lblTotal", Description)->setText(QStringLiteral("Total"));
    RegularTotal = add("fldRegularTotal", Regular);
    OvertimeTotal = add("fldOvertimeTotal", Overtime);
    PremiumTotal = add("fldPremiumTotal", Premium);
    Body().Add(Totals);
    const auto place = [this, labels] {
        const int height = fontMetrics().height() + 6, left = Lines.viewport()->x();
        Totals->setFixedHeight(height);
        for (const auto& [label, column] : labels)
            label->setGeometry(left + Lines.columnViewportPosition(column->Index()), 0,
                               Lines.columnWidth(column->Index()), height);
    };
    connect(Lines.horizontalHeader(), &QHeaderView::sectionResized, this, place);
    connect(Lines.horizontalHeader(), &QHeaderView::geometriesChanged, this, place);
    connect(Lines.horizontalScrollBar(), &QScrollBar::valueChanged, this, place);
    place();
}

// Of the lines in the grid, as they are typed.
void frmPRTimeCard::ShowHourTotals() {
    const std::pair<const GridColumn*, QLabel*> totals[]{
        {&Regular, RegularTotal}, {&Overtime, OvertimeTotal}, {&Premium, PremiumTotal}};
    for (const auto& [column, total] : totals) {
        double hours = Lines.IsPending() ? column->Decimal() : 0;
        for (int row = 0; row < Lines.RowCount(); ++row)
            if (!Lines.IsPending() || row != Lines.CurrentRow())
                hours += TextToDouble(Lines.TextOf(row, *column));
        total->setText(QString::number(hours, 'f', 2));
    }
}

static const Command timeCards("mnuPRTimeCards", [] { OpenWindow<frmPRTimeCard>(); });
