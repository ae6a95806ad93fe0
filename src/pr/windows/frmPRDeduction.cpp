#include "pr/windows/frmPRDeduction.h"

#include "gl/clsGLAccount.h"
#include "pr/clsPREmployee.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include "shared/window/PickList.h"
#include <QComboBox>

namespace {

// What each function is stored as, and what can be said of it.
struct FunctionRule {
    const char* Name;
    const char* Func;
    int AddTax;
    bool HasCredit, HasDebit;
    int TaxBits; // -1: the user chooses
    bool IsOnW2 = true;
};
constexpr FunctionRule Functions[]{
    {"Miscellaneous deduction", "MD", 0, true, false, -1},
    {"Miscellaneous pay", "MP", 0, false, true, -1},
    {"Employer's contribution", "EC", 0, true, true, 0},
    {"Added Federal withholding", "MD", Taxes::Federal, false, false, Taxes::All},
    {"Added State withholding", "MD", Taxes::State, false, false, Taxes::All},
    {"401(k) withholding", "MD", Taxes::x401k, false, false, 0, false},
    {"Added FICA withholding", "MD", Taxes::FICA, false, false, -1},
    {"Added Medicare withholding", "MD", Taxes::Medicare, false, false, -1},
    {"Local withholding", "MD", Taxes::Local, false, false, -1}, // only for items that have it
};

// The rule of an item from older books whose function isn't known
constexpr FunctionRule NoFunction{"", "", 0, true, true, Taxes::All};

const FunctionRule& RuleAt(qsizetype index) {
    return index < 0 ? NoFunction : Functions[index];
}

QStringList FunctionNames() {
    QStringList names;
    for (const FunctionRule& rule : Functions) names << QString::fromLatin1(rule.Name);
    return names;
}

QString NameOfFunction(const clsPRDeduction& item) {
    if (item.Func().isEmpty()) return {};
    for (const FunctionRule& rule : Functions)
        if (item.Func() == QLatin1String(rule.Func) &&
            (item.Func() != u"MD" || item.AddTaxBits() == rule.AddTax))
            return QString::fromLatin1(rule.Name);
    return QString::fromLatin1(Functions[0].Name);
}

const QStringList TaxableNames{QStringLiteral("Taxable"), QStringLiteral("NonTaxable"),
                               QStringLiteral("FICA taxable only")};
constexpr int TaxableBits[]{Taxes::All, 0, Taxes::FICA | Taxes::Medicare};

// Asks from which checks on an item's new taxability holds.
class frmPRTaxableSince : public Window {
public:
    frmPRTaxableSince(clsPRDeduction& item, const QString& caption)
        : Window(caption), last(item.LastCheckDate()) {
        Body().Note(QStringLiteral("%1 is taxed differently now.  Starting when?").arg(item.Name()));
        next = &Body().Option("rbnNext", QStringLiteral("With the &next payroll"));
        earlier = &Body().Option("rbnEarlier", QStringLiteral("With checks &dated on or after"));
        date = &Body().Beside().Date("fldSince", {}).Changed([this] { earlier->SetChecked(true); });
        date->SetDate(YearStart(last));
        Body().Note(QStringLiteral("For past checks, the W-2 and other reports will show different wages.  "
                                   "What was withheld and posted stays."));
        next->SetChecked(true);
        OKAndCancel([this] { return IsValid(); });
    }
    static bool IsNeeded(clsPRDeduction& item) {
        clsPRDeduction stored;
        return stored.Read("=", item.Deduction(), item.State()) && stored.TaxBits() != item.TaxBits() &&
               stored.Func() == item.Func() && stored.HasTaxability() && item.HasTaxability() &&
               item.LastCheckDate() >= First();
    }
    QDate Since() const { return earlier->IsChecked() ? date->Date() : QDate(); } // none: the next payroll

private:
    static QDate First() { return YearStart(ControlInfo().SysDate()).addYears(-1); }
    bool IsValid() {
        if (!earlier->IsChecked() || (date->Date() >= First() && date->Date() <= last)) return true;
        return Refuse(
            QStringLiteral("Please enter a date from %1 to %2, the date of the last check with this item.")
                .arg(DateText(First()), DateText(last)),
            *date);
    }

    QDate last;
    Entry *next, *earlier, *date;
};

void TellListeners() {
    for (Window* window : OpenWindows())
        if (auto* listener = dynamic_cast<DeductionListener*>(window)) listener->RefreshDeductions();
}

} // namespace

frmPRDeduction::frmPRDeduction()
    : EntryWindow(QStringLiteral("Addition Deduction/Pay")),
      Function(Setup.Choice("cmbFunction", "Function", FunctionNames())) {
    Edits(Item);
    OfferRare();
    Setup.setMinimumWidth(fontMetrics().averageCharWidth() * 120); // room for what an account must be
    Code.Key()
        .Pick([] { return PickCode(Codes::Deductions); })
        .Hint("Enter a new or existing code.  Press F2 for a list.");
    Function
        .Bind([this] { return NameOfFunction(Item); },
              [this](const QString& name) {
                  const FunctionRule& rule = RuleAt(FunctionNames().indexOf(name));
                  Item.Func = rule.Func;
                  Item.AddTax = rule.AddTax;
              })
        .Changed([this] { FunctionChosen(); });
    SetUpAmount();
    W2Box.As([](const QString& typed) { return DigitsToNumber(typed) ? typed : QString(); });
    SetUpAccount(Credit,
                 QStringLiteral("Please enter a liability (20000-29999) or income (30000-39999) account."));
    SetUpAccount(Debit, QStringLiteral("Please enter an asset (10000-19999) or expense (40000+) account."));
    Taxable.Bind(
        [this] {
            const int bits = Item.TaxBits();
            return TaxableNames[bits == TaxableBits[1] ? 1 : bits == TaxableBits[2] ? 2 : 0];
        },
        [this](const QString& name) {
            Item.Taxable = (Item.Taxable() & ~Taxes::All) | TaxableBits[TaxableNames.indexOf(name)];
        });
    Taxable.Changed([this] { chosenBits = Item.TaxBits(); });
    Applies.Note(QStringLiteral("\"All Jobs\" without categories charges no job.  To charge jobs, list them, "
                                "such as from the first to the last.  Other hours are then left out."));
    Gross.Note(QStringLiteral("For your information only: these amounts are not used as limits."));
    Reset.Hint("Choose \"never reset\" for a loan, a garnishment or another total");
    Jobs.Changed = [this] {
        Item.JobParse = Jobs.List();
        SetChanged();
    };
}

Entry& frmPRDeduction::Coded(Form& form, const char* name, const QString& label, Field<QString>& field,
                             const CodeList& codes) {
    QStringList names;
    for (const CodeAndName& code : codes) names << code.Name;
    return form.Choice(name, label, names)
        .Bind(
            [&field, codes] {
                for (const CodeAndName& code : codes)
                    if (code.Code == field()) return code.Name;
                return QString();
            },
            [&field, codes, names](const QString& chosen) {
                field = codes.value(names.indexOf(chosen)).Code;
            });
}

void frmPRDeduction::SetUpAmount() {
    const auto shown = [this](double amount) {
        const int decimals = FNR(amount, 3) != FNR(amount, 2) ? 3 : 2;
        return Item.Method() == u"P" ? PercentageText(std::clamp(amount, -999.99, 999.99), decimals)
                                     : AtoC(amount, decimals).ToText(QStringLiteral("$"), decimals);
    };
    Amount.As([shown](const QString& typed) {
        return typed.trimmed().isEmpty() ? QString() : shown(TextToDouble(typed));
    });
    Amount.Bind([this, shown] { return Item.Amount.IsNull() ? QString() : shown(Item.Amount()); },
                [this](const QString& typed) { Item.Amount = TextToDouble(typed); });
    Method.Changed([this] {
        if (Item.Amount.IsNull()) return;
        Amount.Refresh();
        Item.Amount = TextToDouble(Amount.Text()); // a percentage may have been limited
    });
}

// What is no posting account is not kept.
void frmPRDeduction::SetUpAccount(Entry& account, const QString& wanted) {
    account
        .As([](const QString& typed) { return clsGLAccount().IsGLPostingAccount(typed) ? typed : QString(); })
        .ShowName([&account, wanted](const QString& code) {
            if (!account.Widget()->isEnabled()) return QString();
            return DigitsToNumber(code) ? NameOf(Codes::Accounts, code) : wanted;
        });
}

// The last choice of either is there only for items that have it: local withholding withholds nothing, and what is
// left of "this period only" comes by itself.
void frmPRDeduction::OfferRare() {
    const auto offer = [](Entry& choice, const QString& name, bool offered) {
        auto& box = static_cast<QComboBox&>(*choice.Widget());
        const int at = box.findText(name);
        if (offered == (at >= 0)) return;
        if (offered)
            box.addItem(name);
        else
            box.removeItem(at);
        choice.Refresh();
    };
    offer(Function, FunctionNames().last(), Item.IsLocalTax());
    offer(Frequency, RestOfPeriod, Item.Frequency() == u"OP");
}

void frmPRDeduction::EnableForFunction() {
    const FunctionRule& rule = RuleAt(Function.Index());
    Credit.Enable(IsOpen() && rule.HasCredit);
    Debit.Enable(IsOpen() && rule.HasDebit);
    Taxable.Enable(IsOpen() && rule.TaxBits < 0);
    W2Box.Enable(IsOpen() && rule.IsOnW2);
    IRSCode.Enable(IsOpen() && rule.IsOnW2);
    TaxRule->setText(
        rule.TaxBits >= 0 ? QString()
        : qstrcmp(rule.Func, "MP") == 0
            ? QStringLiteral("Taxable: taxed like wages.\nNonTaxable: paid without taxes.\n"
                             "FICA taxable only: paid without income tax.")
            : QStringLiteral(
                  "Taxable: taken after taxes.\nNonTaxable: taken before taxes, so less is taxed.\n"
                  "FICA taxable only: before income tax, after FICA."));
    Credit.Refresh();
    Debit.Refresh();
}

void frmPRDeduction::FunctionChosen() {
    const FunctionRule& rule = RuleAt(Function.Index());
    if (!rule.HasCredit) Item.CreditAccount = 0;
    if (!rule.HasDebit) Item.DebitAccount = 0;
    Item.Taxable = (Item.Taxable() & ~Taxes::All) | (rule.TaxBits >= 0 ? rule.TaxBits : chosenBits);
    if (!rule.IsOnW2) {
        Item.W2Box = 0;
        Item.IRSCode = QString();
    }
    for (Entry* field : {&Taxable, &W2Box, &IRSCode}) field->Refresh();
    EnableForFunction();
}

void frmPRDeduction::EnableEntry(bool isOpen) {
    EntryWindow::EnableEntry(isOpen);
    if (isOpen) EnableForFunction();
}

bool frmPRDeduction::OpenEntry() {
    if (!EntryWindow::OpenEntry()) return false;
    if (!IsFound()) {
        Item.Func = "MD";
        Item.Frequency = "EP";
        Item.Method = "F";
        Item.Reset = "E";
        Item.Taxable = -1;
        ShowFields();
    }
    Jobs.SetList(Item.JobParse());
    OfferRare();
    EnableForFunction();
    chosenBits = Taxable.Widget()->isEnabled() ? Item.TaxBits() : Taxes::All;
    return true;
}

void frmPRDeduction::ClearEntry() {
    EntryWindow::ClearEntry();
    Jobs.SetList({});
}

bool frmPRDeduction::IsComplete() {
    const auto please = [this](const char* text) { return QString::fromLatin1(text).arg(FunctionName()); };
    if (Function.IsBlank())
        return Refuse(
            please("Please choose a function (deduction, pay, contribution) for this %1 before saving."),
            Function);
    if (Description.IsBlank()) return Refuse(please("Please name this %1 before saving it."), Description);
    if (Amount.IsBlank())
        return Refuse(please("Please enter an amount for this %1 before saving it."), Amount);
    if (Frequency.IsBlank())
        return Refuse(
            please("Please choose a frequency (every time, this time, save) for this %1 before saving."),
            Frequency);
    if (Method.IsBlank())
        return Refuse(
            please("Please choose a method (percentage, hourly, flat amount) for this %1 before saving."),
            Method);
    if (Reset.IsBlank())
        return Refuse(please("Please choose how often to reset this %1 (each time, monthly, quarterly, etc.) "
                             "before saving."),
                      Reset);
    if (Credit.Widget()->isEnabled() && Credit.Number() == 0)
        return Refuse(please("Please enter a credit account for this %1 before saving."), Credit);
    if (Debit.Widget()->isEnabled() && Debit.Number() == 0)
        return Refuse(please("Please enter a debit account for this %1 before saving."), Debit);
    if (Item.StartGross() > Item.EndGross())
        return Refuse(
            QStringLiteral("The ending gross pay amount (%1) can't be less than the starting gross pay "
                           "amount (%2).")
                .arg(Item.EndGross.Text(), Item.StartGross.Text()),
            Ending);
    return true;
}

bool frmPRDeduction::MeansCutoff() {
    clsPRDeduction stored;
    stored.Read("=", Item.Deduction(), Item.State());
    return Item.Reset() == u"N" ? MeansTotal(stored) : MeansLimit(stored);
}

// Of a flat amount that is due with every check. What stays as it is on file was meant so.
bool frmPRDeduction::MeansLimit(const clsPRDeduction& stored) {
    const auto isDue = [](const clsPRDeduction& item) {
        return item.Frequency() == u"EP" && item.IsOncePerPeriod();
    };
    const Money due(Item.Amount()), cutoff = Item.Cutoff();
    const bool isSame = isDue(stored) && stored.Amount() == Item.Amount() && stored.Cutoff() == cutoff &&
                        stored.Reset() == Item.Reset();
    if (isSame || !isDue(Item) || due <= Money()) return true;

    const QString dueText = due.ToText(), cutoffText = cutoff.ToText();
    QString doubt;
    Entry* wrong = &Cutoff;
    if (!cutoff) {
        if (Item.Reset() != u"M" || stored.Reset() == u"M") return true;
        doubt =
            QStringLiteral("%1 is due with every check, not once a month.\n\nFor once a month, answer No and "
                           "enter %1 as the cutoff too.")
                .arg(dueText);
    } else if (cutoff < due) {
        doubt =
            QStringLiteral("Only %1 is due, not %2: the cutoff is lower.\n\nFor the whole amount, answer No "
                           "and enter %2 as the cutoff too.")
                .arg(cutoffText, dueText);
        if (Item.Reset() == u"M")
            doubt +=
                QStringLiteral("  If this month's %1 has been taken already, the next check takes the other "
                               "%2.")
                    .arg(cutoffText, (due - cutoff).ToText());
    } else if (cutoff > due && Item.Reset() == u"E") {
        doubt = QStringLiteral(
                    "%1 is due with every check, without end: the cutoff of %2 starts anew each time.\n\n"
                    "For a loan, a garnishment or another total, answer No and choose \"never reset\".")
                    .arg(dueText, cutoffText);
        wrong = &Reset;
    }
    if (doubt.isEmpty() || AskCarefully(doubt + QStringLiteral("\n\nSave it as it is?"))) return true;
    wrong->Focus();
    return false;
}

// A cutoff that is never reset counts all that the item has ever come to, also as another kind of item.
bool frmPRDeduction::MeansTotal(const clsPRDeduction& stored) {
    if (!Item.Cutoff() ||
        (stored.Reset() == u"N" && stored.Cutoff() == Item.Cutoff() && stored.Func() == Item.Func()))
        return true;
    const QDate period = ControlInfo().PayrollPeriodStartDate(),
                next = period.isValid() ? period : ControlInfo().SysDate();
    QStringList counted;
    {
        const ReadLock together(CompanyDatabase());
        clsPRDeductionAssignment assigned;
        clsPREmployee employee;
        for (const clsPRDeductionAssignment& row : Each(assigned, "By deduction", Item.Deduction())) {
            if (row.State() != Item.State() || !employee.Read("=", row.Employee()) ||
                employee.EmployeeType() == u"I" || employee.HasLeft(next))
                continue;
            if (const Money sum = Item.CountedForGood(row.Employee()))
                counted << QStringLiteral("%1: %2").arg(employee.FullName(), sum.ToText());
        }
    }
    if (counted.isEmpty() ||
        AskCarefully(
            FirstLines(
                QStringLiteral("Were these amounts withheld for the same loan or garnishment?  They count "
                               "towards the cutoff of %1.")
                    .arg(Item.Cutoff().ToText()),
                counted) +
            QStringLiteral(
                "\n\nIf not, answer No: another loan or garnishment needs an item of its own, with a new "
                "code, and so does an advance that was paid out with this one.")))
        return true;
    Cutoff.Focus();
    return false;
}

bool frmPRDeduction::SaveEntry() {
    if (!IsComplete() || !MeansCutoff()) return false;
    QDate since;
    if (frmPRTaxableSince::IsNeeded(Item)) {
        frmPRTaxableSince question(Item, windowTitle());
        if (!question.Run()) return false;
        since = question.Since();
    }
    const bool isSaved = RunInTransaction(CompanyDatabase(), windowTitle(), [&] {
        if (since.isValid()) Item.CorrectWages(since);
        if (!EntryWindow::SaveEntry()) throw Abandoned{};
    });
    if (isSaved) TellListeners();
    return isSaved;
}

bool frmPRDeduction::DeleteEntry() {
    const bool isDeleted = RunInTransaction(CompanyDatabase(), windowTitle(), [this] {
        if (Item.TakenByWaitingPayroll())
            Abandon(QStringLiteral("The last payroll includes this %1, and its checks are not confirmed "
                                   "yet.\nPlease print and confirm them with 'Print Checks' first.")
                        .arg(FunctionName()),
                    windowTitle());
        if (Item.TakenThisYear(ControlInfo().CompanyDate().year())) // whatever year this user still works on
            Abandon(QStringLiteral(
                        "This item has already been used this year.\nDeleting it would create gaps in your "
                        "year-to-date payroll history.\nIt cannot be deleted until next year."),
                    windowTitle());
        const bool isAssigned = clsPRDeductionAssignment().ReadByDeduction("=", Item.Deduction());
        const bool wasTaken = Item.TakenEver();
        QString question = !isAssigned ? QStringLiteral("Are you sure you want to delete this %1?")
                           : wasTaken
                               ? QStringLiteral("This %1 has been assigned to one or more employees, but not "
                                                "used this year.\nDo you want to delete this %1?")
                               : QStringLiteral("This %1 has been assigned to one or more employees, but "
                                                "not used.\nDo you want to delete this %1?");
        if (wasTaken)
            question += QStringLiteral("\n\nPayroll reports will show its code in place of its name.");
        if (!AskCarefully(question.arg(FunctionName()), isAssigned ? int(QuestionIcon) : 0))
            throw Abandoned{};
        Item.Delete();
    });
    if (isDeleted) TellListeners();
    return isDeleted;
}

static const CodeSource items(
    Codes::Deductions, [](const CodeContext&) { return clsPRDeduction().DeductionList(); },
    [](const QString& code, const CodeContext&) {
        clsPRDeduction item;
        return item.Read("=", code) ? item.Name() : QString();
    });

static const Command deductions("mnuPRDeductions", [] { OpenWindow<frmPRDeduction>(); });
