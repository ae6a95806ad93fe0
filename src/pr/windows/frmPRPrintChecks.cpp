#include "pr/windows/frmPRPrintChecks.h"

#include "ap/windows/frmCheckSetup.h"
#include "pr/PRLibrary.h"
#include "pr/clsPRDistribution.h"
#include "shared/Colleagues.h"
#include "shared/clsControlInfo.h"
#include "shared/clsMultiUser.h"
#include "shared/window/MainWindow.h"
#include <QLabel>
#include <QPlainTextEdit>
#include <QPushButton>

// As high as its lines, or else it scrolls, so that what stands below stays in sight.
class frmPRPrintChecks::NameList : public QPlainTextEdit {
public:
    explicit NameList(QWidget* parent) : QPlainTextEdit(parent) {
        setObjectName(QStringLiteral("lstChanged"));
        setReadOnly(true);
        setFocusPolicy(Qt::ClickFocus);
        setSizePolicy(QSizePolicy::Preferred, QSizePolicy::Fixed);
    }
    void Show(const QStringList& lines) {
        setPlainText(lines.join(u'\n'));
        setVisible(!lines.isEmpty());
        updateGeometry();
    }
    QSize sizeHint() const override {
        const int around =
            2 * (frameWidth() + int(document()->documentMargin())) + fontMetrics().lineSpacing() / 3;
        return {QPlainTextEdit::sizeHint().width(),
                std::min(blockCount(), 6) * fontMetrics().lineSpacing() + around};
    }
    QSize minimumSizeHint() const override { return {0, sizeHint().height()}; }
};

frmPRPrintChecks::frmPRPrintChecks()
    : Wizard(QStringLiteral("Print Payroll Checks")), PayrollProcess("Payroll Print Checks") {
    btnBack->hide();
    PRHistory.ReadUnprocessed();
    nextCheck = NextPayrollCheck(PRHistory);
    Introduce();
    setMinimumWidth(fontMetrics().averageCharWidth() * 70);

    Form& load = Page();
    count = load.Note({}, "txtCount");
    cash = load.Note({}, "txtCash");
    next = load.Note({}, "txtNext");
    somePaid = load.Note(QStringLiteral("Some employees have already been paid."), "txtSomePaid");
    missing = load.Note(QStringLiteral("Changed since the calculation.  If you print now, they get:"),
                        "txtMissing");
    changed = new NameList(&load);
    load.Add(changed);
    advice = load.Note({}, "txtAdvice");
    load.Note(QStringLiteral("Insert checks in your printer now."));
    load.Note(QStringLiteral("When you press Next, your checks will begin printing."));
    Start = &load.Number("fldStart", QStringLiteral("&Start printing on check")).Size(9);
    load.Button("btnAlign", QStringLiteral("&Align Checks"), [] { frmCheckSetup().Run(); });

    Form& look = Page();
    look.Note(QStringLiteral("Look at your printed checks."));
    look.Note(
        QStringLiteral("Make sure that the names, dates and amounts on the checks are correct.  Look at the "
                       "alignment of the text on the check form.  Did every check print?"));
    first = look.Note({}, "txtFirst");
    last = look.Note({}, "txtLast");
    look.Note(QStringLiteral("Did all the checks print correctly?"));
    Answer = &look.Options("optPrinted", {QStringLiteral("&Yes, my checks are printed correctly."),
                                          QStringLiteral("N&o, some or all failed to print correctly.")});

    Form& failed = Page();
    failed.Note(QStringLiteral("Some checks failed to print."));
    FirstFailed = &failed.Number("fldFailed", QStringLiteral("The &first check that failed is")).Size(9);
    NewStart = &failed.Number("fldNewStart", QStringLiteral("&Start printing on new check")).Size(9);
    failed.Note(QStringLiteral(
                    "All checks from the first one that failed are printed again.  Destroy the old forms of "
                    "all these checks, also those that look right: whoever hands them out pays twice."),
                "txtDestroy");

    Form& reports = Page();
    reports.Note(
        QStringLiteral("Your process reports show which employees were paid, which jobs and categories "
                       "they worked on, and which GL accounts were changed."));
    reports.Note(QStringLiteral("Insert plain paper in your printer."));
    reports.Note(QStringLiteral("When you press Finish, your reports will begin printing."));
}

static const QString CalculateAgain =
    QStringLiteral("To correct this, press Cancel and calculate the whole payroll again.");

// When nobody is left who gets a check; empty: nobody has lost his.
static QString NoChecks(const clsPRHistory& run) {
    const QStringList lost = LostChecks(run);
    if (lost.isEmpty()) return {};
    return QStringLiteral("No check until their time cards are calculated again: %1.\n")
               .arg(FirstNames(lost, 20)) +
           CalculateAgain;
}

void frmPRPrintChecks::Introduce() {
    Form& page = Page();
    toConfirm = !Printed().isEmpty();
    const bool isTooOld = !toConfirm && ControlInfo().IsInGLOpenMonth(PRHistory.PostDate()) == 0;
    hasChecks = toConfirm || (!Unpaid().isEmpty() && !isTooOld);
    if (hasChecks) {
        page.Note(QStringLiteral("This wizard will help you print payroll checks."));
        page.Note(QStringLiteral(
            "You must have already performed Payroll Calculation (on the Process menu) for any "
            "employees to receive checks."));
        page.Note(QStringLiteral(
            "If some difficulty arises while printing checks, you will have the opportunity to "
            "reprint some or all checks."));
        page.Note(
            QStringLiteral("When you are satisfied with the checks, the postings for those checks will be "
                           "processed into General Ledger and Job Cost."));
        page.Note(QStringLiteral("To begin printing checks, click Next."));
        return;
    }
    if (const QString text = NoChecks(PRHistory); !text.isEmpty() && Unpaid().isEmpty()) {
        page.Note(text, "txtMissing");
    } else if (Unpaid().isEmpty()) {
        page.Note(PRHistory.TakenBack()
                      ? QStringLiteral("The last payroll was taken back.  Calculate it again before you "
                                       "print its checks.")
                  : !PRHistory.Calculated().isEmpty()
                      ? QStringLiteral("Nobody gets a check from the last payroll any more.  If that is "
                                       "wrong, correct the time cards and calculate it again.")
                      : QStringLiteral("Checks have already been printed for all employees paid in the most "
                                       "recent process."),
                  "txtNoChecks");
    } else {
        page.Note(
            QStringLiteral("The last checks you processed were dated before the currently open month in "
                           "General Ledger."));
        page.Note(QStringLiteral("Please process those checks again in the current month."));
    }
    page.Note(QStringLiteral("Press Cancel to return to the Payroll Menu."));
}

QList<PayrollCheck> frmPRPrintChecks::Printed() const {
    QList<PayrollCheck> checks = ChecksOfPayroll(PRHistory);
    checks.removeIf([](const PayrollCheck& check) { return check.Number == 0; });
    std::sort(checks.begin(), checks.end(),
              [](const PayrollCheck& a, const PayrollCheck& b) { return a.Number < b.Number; });
    return checks;
}

QList<PayrollCheck> frmPRPrintChecks::Unpaid() const {
    QList<PayrollCheck> checks = ChecksOfPayroll(PRHistory);
    checks.removeIf([](const PayrollCheck& check) { return check.Number != 0; });
    return checks;
}

void frmPRPrintChecks::Shown(int page) {
    btnNext->setEnabled(hasChecks);
    btnNext->setText(page == Reports ? QStringLiteral("&Finished") : QStringLiteral("&Next >"));
    btnCancel->setEnabled(page != Reports);
    if (page == Introduction && std::exchange(toConfirm, false)) GoTo(Look);
    if (page == Load) ShowCount();
    if (page == Look) ShowPrinted();
    if (page == Failed) {
        const QList<PayrollCheck> printed = Printed();
        for (Entry* field : {FirstFailed, NewStart})
            field->SetText(QString::number(printed.isEmpty() ? nextCheck : printed.first().Number));
    }
}

void frmPRPrintChecks::ShowCount() {
    nextCheck = FreePayrollCheck(nextCheck);
    const QList<PayrollCheck> unpaid = announced = Unpaid();
    Money total;
    for (const PayrollCheck& check : unpaid) total += check.NetPay;
    count->setText(unpaid.size() == 1
                       ? QStringLiteral("There is 1 employee to be paid.")
                       : QStringLiteral("There are %1 employees to be paid.").arg(unpaid.size()));
    cash->setText(QStringLiteral("Total cash required is %1.").arg(total.ToText()));
    next->setText(QStringLiteral("Next available check number is %1.").arg(nextCheck));
    somePaid->setVisible(!Printed().isEmpty());
    ShowChanged();
    Start->SetText(QString::number(nextCheck));
}

// Who doesn't get what he should, and what to do about it.
void frmPRPrintChecks::ShowChanged() {
    QStringList lines;
    bool isLater = false;      // maybe
    if (Printed().isEmpty()) { // else it's too late
        for (const QString& name : LostChecks(PRHistory))
            lines << name + QStringLiteral(": no check until a new calculation");
        const QStringList amounts = ChangedChecks(PRHistory);
        isLater = !amounts.isEmpty();
        lines << amounts;
    }
    changed->Show(lines);
    advice->setText(isLater ? QStringLiteral("If a change begins with a later pay period, go on.  Otherwise "
                                             "press Cancel and calculate the whole payroll again.")
                            : CalculateAgain);
    for (QLabel* label : {missing, advice}) label->setVisible(!lines.isEmpty());
    GrowToFit(*this);
}

void frmPRPrintChecks::ShowPrinted() {
    const QList<PayrollCheck> printed = Printed();
    const auto show = [](QLabel* label, const QString& text, const PayrollCheck& check) {
        label->setText(text.arg(check.Number).arg(check.NetPay.ToText()));
    };
    show(first, QStringLiteral("First check should be #%1 for %2."), printed.first());
    show(last, QStringLiteral("Last check should be #%1 for %2."), printed.last());
    Answer->Clear(); // whoever presses Next at once has not looked
}

int frmPRPrintChecks::Next(int page) {
    switch (page) {
    case Load:
        return PrintChecks();
    case Look:
        if (Answer->IsBlank()) {
            Refuse(QStringLiteral("Please choose whether all the checks printed correctly."), *Answer);
            return Look;
        }
        return Answer->Index() == 1 ? Failed : Unpaid().isEmpty() ? Reports : Load;
    case Failed:
        return PrintAgain();
    case Reports:
        return Finish();
    default:
        return Load;
    }
}

int frmPRPrintChecks::PrintChecks() {
    const int number = int(Start->Number());
    if (number == 0) {
        Message(QStringLiteral("Please enter a valid starting check number."));
        Start->Focus();
        return Load;
    }
    if (const QString problem = CheckNumberProblem(number); !problem.isEmpty()) {
        Message(problem);
        Start->SetText(QString::number(nextCheck));
        Start->Focus();
        return Load;
    }
    nextCheck = number;
    PrintPayrollChecks(PRHistory, nextCheck);
    TellLeftOut();
    if (!Printed().isEmpty()) return Look;
    ShowCount(); // not even the first one was printed
    return Load;
}

void frmPRPrintChecks::TellLeftOut() {
    QSet<QString> paid;
    for (const PayrollCheck& check : ChecksOfPayroll(PRHistory)) paid << check.Employee;
    QStringList names;
    for (const PayrollCheck& check : std::as_const(announced))
        if (!paid.contains(check.Employee)) names << check.Name;
    if (names.isEmpty()) return;
    Message(FirstLines(QStringLiteral("These employees got no check, because their time cards were just "
                                      "changed.  The next payroll calculation includes them:"),
                       names));
}

int frmPRPrintChecks::PrintAgain() {
    const int failed = int(FirstFailed->Number()), start = int(NewStart->Number());
    // A mistyped one would leave the checks that failed among the printed ones.
    if (const QList<PayrollCheck> printed = Printed(); !printed.isEmpty() && failed > printed.last().Number) {
        Message(QStringLiteral("Check %1 is not one of these.  The last one printed is %2.")
                    .arg(failed)
                    .arg(printed.last().Number));
        FirstFailed->Focus();
        return Failed;
    }
    if (start < failed) {
        Message(QStringLiteral("You must select a check number greater than %1.").arg(failed - 1));
        NewStart->Focus();
        return Failed;
    }
    if (!TakeBackPayrollChecks(PRHistory, failed)) return Failed;
    nextCheck = start;
    return Load;
}

int frmPRPrintChecks::Finish() {
    if (!ConfirmPayrollChecks(PRHistory, nextCheck))
        return Printed().isEmpty() ? Finished : Look; // where they can be cancelled
    const auto print = [this] {
        clsPRDistribution::PrintPRAuditTrails(PRHistory);
        ShowOutcomeOf(Printed(), "processed");
    };
    return AfterSave(print) ? Finished : Reports;
}

// A colleague to whom this computer seemed to have stopped has confirmed the checks, or is at it.
bool frmPRPrintChecks::IsLeftToOthers() {
    clsPRHistory stored;
    return (stored.Read("=", PRHistory.Process()) && stored.StartingCheck() != 0) || !Lock.Renew().isEmpty();
}

bool frmPRPrintChecks::MayClose() {
    if (!hasChecks || IsLeftToOthers()) return true;
    if (CurrentPage() == Reports)
        return Refuse(QStringLiteral("Please press Finished to post these checks."));
    QList<PayrollCheck> checks = Printed();
    if (PRHistory.IsHandwritten() && checks.isEmpty()) { // waits to be printed again
        checks = Unpaid().mid(0, 1);
        for (PayrollCheck& check : checks) check.Number = PRHistory.EndingCheck();
    }
    if (checks.isEmpty()) return true;
    QList<int> numbers;
    for (const PayrollCheck& check : std::as_const(checks)) numbers << check.Number;
    if (!AskCarefully(
            QStringLiteral(
                "Cancel %1 %2?\n\nWhat was printed will not be recorded, and the %3 will be used again.")
                .arg(checks.size() == 1 ? QStringLiteral("check") : QStringLiteral("checks"),
                     NumbersText(numbers),
                     checks.size() == 1 ? QStringLiteral("number") : QStringLiteral("numbers"))))
        return false;
    if (!CancelPayrollChecks(PRHistory)) throw Abandoned{};
    return true;
}

// A check that another user is writing by hand is not to be confirmed or cancelled here, unless that program has
// ended.
static bool IsBeingWritten() {
    clsPRHistory last;
    HeldLock wizard;
    return last.ReadUnprocessed() && last.IsHandwritten() &&
           !TakeOrAsk(wizard, "M05S2F03",
                      QStringLiteral("Another user is still recording a handwritten check.\n%1"),
                      QStringLiteral("Print Payroll Checks"));
}

static const Command printChecks(
    "mnuPRPrintChecks", [] { return !CheckPayrollFormsClosed<frmPRPrintChecks>() && !IsBeingWritten(); },
    [] { OpenWindow<frmPRPrintChecks>(); });
