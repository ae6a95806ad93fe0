#include "pr/windows/frmPRManualCheck.h"

#include "ap/windows/frmCheckSetup.h"
#include "gl/windows/PostingCheck.h"
#include "pr/PRLibrary.h"
#include "pr/PayrollChecks.h"
#include "pr/clsPRDistribution.h"
#include "pr/clsPRStateTax.h"
#include "pr/windows/frmPRAccounts.h"
#include "shared/clsControlInfo.h"
#include "shared/window/FormParts.h"
#include "shared/window/MainWindow.h"
#include "shell/windows/Shell.h"
#include <QLabel>
#include <QPushButton>
#include <QTimer>

frmPRManualCheck::frmPRManualCheck()
    : Wizard(QStringLiteral("Handwritten Check Wizard")), PayrollProcess("Payroll Handwritten Check") {
    SetUpFace();
    Body().setMinimumWidth(fontMetrics().averageCharWidth() * 120); // for the widest step
    Hours.Show(Check.Card);
    SetUpPosting();
    SetUpFigures();
    SetUpPrinting();
    Button("btnCalculator", QStringLiteral("Calc&ulator"), ShowCalculator)->setFocusPolicy(Qt::ClickFocus);
    ShowFields();
    ShowItems();
    QTimer::singleShot(0, this, [this] { Payee.Focus(); }); // number and date are mostly right
}

// The face of the check

void frmPRManualCheck::SetUpFace() {
    FacePage.Note(QStringLiteral("For a check that was lost, see \"A payroll check was lost\" in the help."));
    const ReadLock together(CompanyDatabase());
    ShowCompany(Company);
    CodeList employees;
    clsPREmployee row;
    QSet<QString> left;
    for (const clsPREmployee& employee : Each(row)) {
        employees.append({employee.Employee(), employee.FullName()});
        if (employee.EmployeeType() == u"I") left << employee.Employee().trimmed();
    }
    payees = ByName(employees);
    const auto place = [&left](const CodeAndName& each) { // who has left comes after the others of that name
        return std::tuple(NameAlone(each).toCaseFolded(), left.contains(each.Name), each.Code.toCaseFolded());
    };
    std::sort(payees.begin(), payees.end(),
              [&](const CodeAndName& a, const CodeAndName& b) { return place(a) < place(b); });
    working = payees;
    working.removeIf([&](const CodeAndName& each) { return left.contains(each.Name); });
    Number.Check([this] { return NumberLeft(); });
    Date.IfBlank(ProcessingDate).Corrected([this](const QString&) { FollowPeriod(); });
    Payee.List([this] { return payees; }).ShowName().Check([this] {
        FindEmployee();
        return true;
    });
    Amount.Check([this] {
        ShowAmount(Amount.Amount());
        return true;
    });
}

bool frmPRManualCheck::NumberLeft() {
    const QString problem = Check.Card.Check() == 0 ? QString() : Check.NumberProblem();
    if (!problem.isEmpty()) Message(problem);
    return problem.isEmpty();
}

void frmPRManualCheck::FindEmployee() {
    const QString former = Check.Employee.Employee();
    const QString typed = Payee.Text().trimmed();
    const CodeList found = typed.isEmpty() ? CodeList() : MeantByName(typed, working, payees);
    if (found.size() != 1 || !Check.Employee.Read("=", found[0].Name))
        Check.Employee.AddNew();
    else
        Payee.SetText(found[0].Code);
    if (Check.Employee.Employee() != former) FollowPeriod();
}

void frmPRManualCheck::FollowPeriod() {
    if (PeriodStart.IsTouched() || PeriodEnd.IsTouched()) return;
    Check.ProposePeriod();
    for (Entry* date : {&PeriodStart, &PeriodEnd}) date->Refresh();
}

void frmPRManualCheck::ShowAmount(Money amount) {
    Amount.SetAmount(amount);
    const AmountLines words = AmountInWords(amount);
    Words.SetText(words.First);
    MoreWords.SetText(words.Second);
    RefreshCheckTotals();
}

// Pay, taxes and pay items

void frmPRManualCheck::SetUpFigures() {
    for (Entry* figure : {&RegularPay, &OvertimePay, &Federal, &FICA, &Medicare, &State, &SUT, &SDI})
        figure->Check([this] {
            RefreshCheckTotals();
            return true;
        });
    Item.ReadOnly().Skip();
    Items.MayAdd = Items.MayDelete = false;
    ItemAmount.Check([this] {
        RefreshCheckTotals();
        return true;
    });
    Items.RowsChanged = [this] { RefreshCheckTotals(); };
    Others.Button("btnDeduction", QStringLiteral("Create New &Deduction"),
                  [] { RunMenuItem("mnuPRDeductions"); });
    const auto add = [this](Form& form, const char* name, const char* label, std::function<Money()> amount) {
        totals.append({&form.Total(name, QString::fromLatin1(label)), std::move(amount)});
    };
    const auto pay = [this] { return Check.TotalPay(); };
    const auto deductions = [this] { return Check.TotalDeductions(); };
    const auto net = [this] { return Check.NetPay(); };
    add(Pay, "txtTotalPay", "Total pay", pay);
    add(Pay, "txtTotalDeductions", "Total deductions", deductions);
    add(Pay, "txtNetPay", "Net pay", net);
    add(Pay, "txtCheckAmount", "Check amount", [this] { return Amount.Amount(); });
    add(Pay, "txtDifference", "Difference", [this] { return Check.NetPay() - Amount.Amount(); });
    add(PostingPage, "txtPostedPay", "Total pay", pay);
    add(PostingPage, "txtPostedDeductions", "Total deductions", deductions);
    add(PostingPage, "txtPostedNet", "Net pay", net);
    withoutHours = PostingPage.Note({}, "txtWithoutHours");
    advance = PostingPage.Note({}, "txtAdvance");
}

void frmPRManualCheck::ShowItems() {
    QList<QStringList> rows;
    for (const HandwrittenCheck::PayItem& item : std::as_const(Check.Items))
        rows.append({item.Deduction.trimmed() + QStringLiteral(" - ") + item.Name,
                     item.Amount ? item.Amount.ToText() : QString()});
    Items.SetRows(rows);
    RefreshCheckTotals();
}

void frmPRManualCheck::TakeItems() {
    for (int row = 0; row < std::min(Items.RowCount(), int(Check.Items.size())); ++row) {
        const bool isTyped = Items.IsPending() && row == Items.CurrentRow();
        Check.Items[row].Amount = isTyped ? ItemAmount.Amount() : AtoC(Items.TextOf(row, ItemAmount));
    }
}

void frmPRManualCheck::RefreshDeductions() {
    TakeItems();
    Check.ReadItems();
    ShowItems();
}

void frmPRManualCheck::RefreshCheckTotals() {
    TakeItems();
    for (const auto& [total, amount] : std::as_const(totals)) total->SetAmount(amount());
}

// Posting and printing

void frmPRManualCheck::SetUpPosting() {
    Reach.SetIndex(0);
    Reach.Changed([this] { ShowSalary(); });
    Salary.Changed([this] { Check.IsSalary = Salary.IsChecked(); });
    Prints.SetChecked(true);
    Cash.Check(PostingCheck(*this, Cash, "Please enter a valid Payroll cash account number.", false));
    PostingPage.Button("btnAccounts", QStringLiteral("Other Posting &Accounts"),
                       [this] { frmPRAccounts(Check.Run, false).Run(); });
    PostingPage.Beside().Button("btnSetup", QStringLiteral("Check &Form Setup"),
                                [] { frmCheckSetup().Run(); });
}

// What is less than the salary may be an advance.
void frmPRManualCheck::ShowSalary() {
    const bool isWhole = Check.IsWholeSalary(), maybe = ToLedger() && isWhole;
    Salary.Enable(maybe).SetChecked(maybe && Check.IsSalary);
    const bool isPart = ToLedger() && !isWhole && Check.Employee.EmployeeType() == u"S";
    advance->setText(isPart ? QStringLiteral("The next payroll pays the whole salary.  If this check is an "
                                             "advance, see \"An advance on a salary\" in the help.")
                            : QString());
}

// Told where hours can be entered, and once more: if the check has none, on the last page that leads back there.
QString frmPRManualCheck::WaitingCard(int page) {
    const bool isTold = page == TimeCard || page == (Check.Card.Detail().empty() ? Posting : Recorded);
    const double hours = isTold ? Check.WaitingHours() : 0;
    if (hours == 0) return {};
    return QStringLiteral("\n\n%1 also has a time card with %2 hours.  The next payroll pays them.\n"
                          "If this check pays any of them, %3.")
        .arg(Check.Employee.FullName(), QString::number(hours, 'f', 2),
             page == TimeCard
                 ? QStringLiteral("enter those hours here too, for the jobs, and take them off that "
                                  "time card afterwards")
             : page == Posting ? QStringLiteral("go back and enter those hours, for the jobs")
                               : QStringLiteral("take those hours off that time card afterwards"));
}

void frmPRManualCheck::SetUpPrinting() {
    LoadPage.Note(QStringLiteral("Load the check in your printer now."));
    LoadPage.Note(
        QStringLiteral("If you did not intend to print this check,\nclick the Back button, below, and "
                       "un-check 'Print this check'."));
    PrintedNumber = &LoadPage.Number("fldPrintedNumber", QStringLiteral("Check number"), &Check.Card.Check)
                         .Size(9)
                         .Check([this] { return NumberLeft(); });
    LoadPage.Note(QStringLiteral("When you click Next, your check will begin printing."));

    LookPage.Note(QStringLiteral("Look at your printed check."));
    LookPage.Note(
        QStringLiteral("Make sure that the name, date and amount on the check are correct.  Look at the "
                       "alignment of the text on the check form."));
    LookPage.Note(QStringLiteral("Did the check print correctly?"));
    Answer = &LookPage.Options("optPrinted", {QStringLiteral("&Yes, my check printed correctly."),
                                              QStringLiteral("N&o, my check failed to print correctly.")});

    PaperPage.Note(QStringLiteral("Insert plain paper in your printer now."));
    PaperPage.Note(QStringLiteral("Your audit trail reports will be printed next."));

    RecordedPage.Note(QStringLiteral("Press Finished to record your check."));
    outcome = RecordedPage.Note({}, "txtOutcome");
}

// The steps

void frmPRManualCheck::Shown(int page) {
    btnNext->setText(page == Recorded ? QStringLiteral("&Finished") : QStringLiteral("&Next >"));
    btnNext->setEnabled(true);
    btnBack->setEnabled(page != Face && page != Recorded);
    btnCancel->setEnabled(page != Recorded);
    for (Entry* number : {&Number, PrintedNumber}) number->Refresh();
    if (page == Look) Answer->Clear();
    const QString waiting = WaitingCard(page);
    Optional->setText(QStringLiteral("Time card information is optional.") + waiting);
    withoutHours->setText(waiting.mid(1));
    ShowSalary();
    // An advance is told once more, since taking hours off a time card lowers no salary.
    outcome->setText(
        (ToLedger() ? QStringLiteral("It is then posted to General Ledger and Job Cost, and your audit "
                                     "trail reports are printed.")
                    : QStringLiteral("It is then in Payroll only.  No changes are made to General "
                                     "Ledger or Job Cost.")) +
        waiting + (advance->text().isEmpty() ? QString() : QStringLiteral("\n\n") + advance->text()));
    RefreshCheckTotals();
}

int frmPRManualCheck::Next(int page) {
    switch (page) {
    case Face:
        if (!IsPayeeKnown()) return Face;
        if (const QString state = Check.Employee.WorkingState();
            !state.isEmpty() && state != missingState && !clsPRStateTax().Read("=", state)) {
            missingState = state;
            Message(QStringLiteral("There is no State Tax Information for %1, so no unemployment tax is "
                                   "calculated.\nEnter it in the menu Payroll under \"State Tax\".")
                        .arg(state));
        }
        return TimeCard;
    case TimeCard:
        return Lines.CommitRow() ? Figures : TimeCard;
    case Figures:
        return Items.CommitRow() ? Posting : Figures;
    case Posting:
        Check.ReadTaxesAnew();
        if (!ValidateCheck() || !Record()) return CurrentPage();
        return Prints.IsChecked() ? Load : Recorded;
    case Load:
        return PrintCheck();
    case Look:
        if (Answer->IsBlank()) {
            Refuse(QStringLiteral("Please choose whether your check printed correctly."), *Answer);
            return Look;
        }
        return Answer->Index() == 1 ? Load : ToLedger() ? Paper : Recorded;
    case Recorded:
        return Finish();
    default:
        return page + 1;
    }
}

int frmPRManualCheck::Back(int page) {
    return page == TimeCard && !Lines.CommitRow() ? page : page - 1;
}

bool frmPRManualCheck::Refuse(const QString& reason, Pages page, const std::function<void()>& focus) {
    Message(reason);
    if (page != CurrentPage()) GoTo(page);
    focus();
    return false;
}

bool frmPRManualCheck::IsPayeeKnown() {
    return Payee.IsBlank() || Check.Employee.BookMark() != 0 ||
           Refuse(QStringLiteral("Please select an employee from the list."), Face,
                  [this] { Payee.Focus(); });
}

bool frmPRManualCheck::ValidateCheck() {
    const auto at = [](Entry& field) { return [&field] { field.Focus(); }; };
    if (!IsPayeeKnown()) return false;
    const bool isKnown = Check.Employee.BookMark() != 0;
    const int number = Check.Card.Check();
    if (number < 1 || number > 999999999)
        return Refuse(QStringLiteral("Please enter a check number for this check."), Face, at(Number));
    if (const QString problem = Check.NumberProblem(); !problem.isEmpty())
        return Refuse(problem, Face, at(Number));
    ControlInfo().Read();
    if (const QDate earliest = ControlInfo().EarliestGLPostingDate();
        ToLedger() && Check.Card.CheckDate() < earliest)
        return Refuse(QStringLiteral("Please enter a check date on or after %1.\n\nFor a check of an earlier "
                                     "month, choose \"Record this check in Payroll only\".")
                          .arg(DateText(earliest)),
                      Face, at(Date));
    if (!isKnown) return Refuse(QStringLiteral("Please choose an employee to pay."), Face, at(Payee));

    const Money net = Check.NetPay();
    if (Amount.Amount() != net) {
        if (Message(QStringLiteral(
                        "The amount of this check (%1) is not equal to the net pay (%2).\n\nChange the "
                        "check amount to equal the net pay?")
                        .arg(Amount.Amount().ToText(), net.ToText()),
                    YesNo | QuestionIcon) != AnswerYes) {
            GoTo(Face);
            Amount.Focus();
            return false;
        }
        ShowAmount(net);
    }
    const auto atLines = [this] { Lines.FocusHere(); };
    const bool hasItems =
        std::any_of(Check.Items.begin(), Check.Items.end(),
                    [](const HandwrittenCheck::PayItem& item) { return bool(item.Amount); });
    if (hasItems && Check.Employee.EmployeeType() == u"H" && Check.Card.Detail().empty())
        return Refuse(
            QStringLiteral("Hourly employees must have a time card to receive additional deductions and "
                           "pays.\n\nPlease enter time card information or delete the additional "
                           "deductions and pays.  If this check is only a bonus, see \"A bonus for "
                           "everybody\" in the help."),
            TimeCard, atLines);
    const struct {
        const char* Kind;
        Entry& Typed;
        double OnCheck, OnCard;
    } hours[] = {{"regular", RegularHours, Check.Card.RegularHours[ThisCard](), Hours.Total(0)},
                 {"overtime", OvertimeHours, Check.Card.OvertimeHours[ThisCard](), Hours.Total(1)}};
    for (const auto& [kind, typed, onCheck, onCard] : hours)
        if (onCard != 0 && onCard != onCheck)
            return Refuse(
                QStringLiteral("The %1 hours entered for the check (%2)\ndo not match the %1 hours on the "
                               "time card (%3).")
                    .arg(QLatin1String(kind), QString::number(onCheck, 'f', 2),
                         QString::number(onCard, 'f', 2)),
                Figures, at(typed));
    if (!ToLedger()) return true;

    if (net <= Money())
        return Refuse(QStringLiteral("The computed net pay must be a positive amount if posted to GL."),
                      Figures, at(RegularPay));
    if (Check.Run.PayrollCashAccount() == 0)
        return Refuse(QStringLiteral("Please enter a valid GL Cash account."), Posting, at(Cash));
    const QDate start = PeriodStart.Date(), end = PeriodEnd.Date();
    if (!start.isValid() || !end.isValid())
        return Refuse(QStringLiteral("Please enter the pay period."), Posting,
                      at(start.isValid() ? PeriodEnd : PeriodStart));
    return start <= end || Refuse(QStringLiteral("The start date must be on or before the end date."),
                                  Posting, at(PeriodStart));
}

bool frmPRManualCheck::Record() {
    return Check.Record(ToLedger());
}

int frmPRManualCheck::PrintCheck() {
    if (Check.Card.Check() == 0) {
        Message(QStringLiteral("Please enter a check number for this check."));
        PrintedNumber->Focus();
        return Load;
    }
    // A form that was spoiled takes its number along.
    if (Check.Card.Check() != Check.Run.EndingCheck() && !Record()) return Load;
    onPaper |= Check.Print();
    return Look;
}

int frmPRManualCheck::Finish() {
    if (!Check.Confirm(ToLedger())) return Prints.IsChecked() ? Look : Posting; // to be changed or cancelled
    const auto print = [this] {
        if (ToLedger()) clsPRDistribution::PrintPRAuditTrails(Check.Run);
        ShowOutcomeOf(ChecksOfPayroll(Check.Run), "recorded");
    };
    return AfterSave(print) ? Finished : Recorded;
}

bool frmPRManualCheck::HoldsEntry() {
    return CurrentPage() > Face || Check.IsRecorded() || !Payee.IsBlank() || Amount.Amount();
}

bool frmPRManualCheck::MayClose() {
    if (Check.IsRecorded() && !Lock.Renew().isEmpty()) return true; // it is left to others
    const int page = CurrentPage();
    if (page == Recorded) return Refuse(QStringLiteral("Please press Finished to record this check."));
    const bool isBegun = HoldsEntry();
    const QString question =
        page < Load && !onPaper
            ? QStringLiteral("Cancel this check?")
            : QStringLiteral("If you cancel now, you will not record ANY information about this "
                             "check.\n\nIf you want to save the check information but not print the "
                             "check, \nclick the Back button until you see the question 'Print this "
                             "check?' and then click it.\n\nDo you still want to cancel now?");
    if (onPaper ? !AskCarefully(question) : isBegun && Message(question, YesNo | QuestionIcon) != AnswerYes)
        return false;
    if (!Check.Cancel()) throw Abandoned{};
    return true;
}

static const Command handwrittenCheck(
    "mnuPRManualCheck",
    [] {
        if (CheckPayrollFormsClosed<frmPRManualCheck>()) return false;
        for (Window* window : OpenWindows())
            if (dynamic_cast<frmPRManualCheck*>(window)) return true; // comes forward
        if (AnyEmployeeOnFile()) return HandwrittenCheck::MayBegin();
        AppMsgBox(QStringLiteral("There are no employees in the Payroll module."), InformationIcon,
                  QStringLiteral("Handwritten Check Wizard"));
        return false;
    },
    [] {
        if (HandwrittenCheck::TakeBackPayroll()) OpenWindow<frmPRManualCheck>();
    });
