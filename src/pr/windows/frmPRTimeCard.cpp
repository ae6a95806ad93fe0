#include "pr/windows/frmPRTimeCard.h"

#include "jc/windows/JobColumns.h"
#include "pr/clsPRHistory.h"
#include "shared/window/MainWindow.h"
#include "shared/window/PickList.h"
#include "shell/windows/Shell.h"
#include <QLabel>
#include <QPushButton>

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
    Button("btnCalculator", QStringLiteral("Calc&ulator"), ShowCalculator)->setFocusPolicy(Qt::ClickFocus);
}

bool frmPRTimeCard::CheckEmployee() {
    if (Employee.IsBlank()) return true;
    const bool isKnown = Person.Read("=", Employee.Text());
    if (isKnown && Person.EmployeeType() != u"I") return true;
    Person.AddNew();
    return Refuse(isKnown ? QStringLiteral("That employee is inactive.")
                          : QStringLiteral("That employee is not on file."));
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
    Hours.Show(Card);
    ShowPayroll();
    return true;
}

// Warns of typing the next week's hours over those that are still to be paid.
void frmPRTimeCard::ShowPayroll() {
    clsPRHistory run;
    Payroll->setVisible(Card.Process() > clsPRTimeCardHeader::Waiting && run.Read("=", Card.Process()));
    Payroll->setText(
        QStringLiteral("These hours belong to the payroll for the period ending %1, whose checks are "
                       "not confirmed yet.")
            .arg(DateText(run.PayrollPeriodEndDate())));
}

bool frmPRTimeCard::SaveEntry() {
    return LinesAreOnFile(
               Lines, Job, Category,
               CompanyDatabase().Query(QStringLiteral(R"(SELECT Job, Category FROM "PR Time Card Detail" )"
                                                      R"(WHERE Employee = ? AND Process = ?)"),
                                       {Card.Employee(), clsPRTimeCardHeader::Waiting})) &&
           Card.SaveTyped(windowTitle());
}

bool frmPRTimeCard::DeleteEntry() {
    return Message(DeleteQuestion, YesNo | QuestionIcon) == AnswerYes && Card.DeleteUnpaid(windowTitle());
}

void frmPRTimeCard::ClearEntry() {
    Person.AddNew();
    Card.AddNew();
    EntryWindow::ClearEntry();
    Hours.ClearTotals();
    ShowPayroll();
}

void frmPRTimeCard::SetUpLines() {
    Lines.setMinimumWidth(fontMetrics().averageCharWidth() * 132);
    Hours.OnlyForCrafts(Premium);
}

static const Command timeCards("mnuPRTimeCards", [] { OpenWindow<frmPRTimeCard>(); });
