#include "pr/windows/frmPREmployee.h"

#include "gl/windows/PostingCheck.h"
#include "pr/StateWithholding.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRStateTax.h"
#include "pr/clsPRTimeCardHeader.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include "shared/window/OwnedGridRows.h"
#include "shared/window/PickList.h"
#include "shell/windows/Shell.h"

namespace {

const QStringList FederalStatuses{QStringLiteral("S"), QStringLiteral("M"), QStringLiteral("TE"),
                                  QStringLiteral("FE")};
const QStringList EmployeeTypes{QStringLiteral("H"), QStringLiteral("S"), QStringLiteral("I")};
const QStringList Sexes{QStringLiteral("M"), QStringLiteral("F")};

QString NameOfStatus(const QString& code) {
    const QString name = TaxStatusDescription(code);
    return name.isEmpty() ? code : name;
}

// Shows a stored code as one of the texts, by its place among the codes.
void BindCode(Entry& entry, Field<QString>& field, const QStringList& codes, const QStringList& texts) {
    entry.Bind([&field, codes, texts] { return texts.value(codes.indexOf(field())); },
               [&field, codes, texts](const QString& text) { field = codes.value(texts.indexOf(text)); });
}

QString PickEmployee() {
    if (AnyEmployeeOnFile()) return PickCode(Codes::Employees, {.IncludeInactive = true});
    AppMsgBox(QStringLiteral("List is empty."), InformationIcon, QStringLiteral("Employee Setup"));
    return {};
}

} // namespace

frmPREmployee::frmPREmployee()
    : EntryWindow(QStringLiteral("Employee Setup")), Taxes(ControlInfo().SysDate()) {
    Edits(Employee);
    Code.Key().Pick(PickEmployee).Hint("Enter the employee number, F2 for a list of employees");
    MakePersonal();
    MakeFamily();
    MakeTaxes();
    MakeStates();
    MakeRates();
    Items.Note(
        QStringLiteral("Taxable pays and nontaxable deductions are computed before taxes in the order in "
                       "which they appear in this list.  Then nontaxable pays and taxable deductions are "
                       "computed after taxes in the order in which they appear in this list."));
    Items.Note(QStringLiteral("\"$500.00 of $700.00\" behind an item: so much of its cutoff is used up.  A "
                              "new loan needs an item of its own."));
    Items.Button("btnNew", QStringLiteral("&New"), [] { RunMenuItem("mnuPRDeductions"); });
    Deductions.Changed = [this] { SetChanged(); };
    Notes.Memo("fldNotes", {}, &Employee.Memo, 20);
    MakePerformance();
}

// Pages

void frmPREmployee::MakePersonal() {
    for (Entry* name : {&FirstName, &LastName})
        name->Changed([this] { FullName.SetText((FirstName.Text() + u' ' + LastName.Text()).trimmed()); });
    AddAddress(Personal, "fld",
               {.Address1 = &Employee.Address1,
                .Address2 = &Employee.Address2,
                .City = &Employee.City,
                .State = &Employee.State,
                .Zip = &Employee.Zip,
                .Email = &Employee.Email,
                .Phone = &Employee.Phone,
                .Fax = &Employee.Fax,
                .Mobile = &Employee.Cellular,
                .Pager = &Employee.Beeper});
    for (const auto& entry : Entries())
        if (entry->Widget()->objectName() == u"fldState") MakeState(*entry, Employee.State);
    MakeUserFields(Personal, 1, 6);
}

// A wrong state is told, not dropped; none is allowed.
Entry& frmPREmployee::MakeState(Entry& field, Field<QString>& state) {
    return field.Keys(KeyFilter::UpperCode)
        .Size(2)
        .List(StateList)
        .Bind([&state] { return state(); }, [&state](const QString& typed) { state.Set(typed); })
        .Check([this, &field] {
            if (IsValidStateCode(field.Text(), true)) return true;
            return Refuse(QStringLiteral("Please enter a valid 2 letter state code."));
        });
}

void frmPREmployee::MakeFamily() {
    Form& contact = Family.Frame(QStringLiteral("In Case of Emergency, Contact"));
    contact.Text("fldContact", QStringLiteral("Name"), &Employee.ContactName);
    contact.Text("fldContactAddress1", QStringLiteral("Address"), &Employee.ContactAddress1);
    contact.Text("fldContactAddress2", {}, &Employee.ContactAddress2);
    contact.Text("fldContactCity", QStringLiteral("City/St/Zip"), &Employee.ContactCityStZip);
    contact.Text("fldContactPhone", QStringLiteral("Phone"), &Employee.ContactPhone).Characters(21);
    contact.Text("fldRelationship", QStringLiteral("Relationship"), &Employee.Relationship).Characters(30);

    const QStringList sexes{QStringLiteral("Male"), QStringLiteral("Female")};
    BindCode(Family.Frame(QStringLiteral("Sex")).Options("optSex", sexes), Employee.Sex, Sexes, sexes);
    Form& more = Family.Column();
    const QStringList& groups = clsPREmployee::EthnicGroups();
    more.Choice("cmbEthnicGroup", QStringLiteral("Ethnic group"), groups)
        .Bind(
            [this, &groups] {
                bool isPlace = false;
                const int place = Employee.EthnicGroup().toInt(&isPlace);
                return isPlace ? groups.value(place) : QString();
            },
            [this, &groups](const QString& text) {
                Employee.EthnicGroup = QString::number(groups.indexOf(text));
            });
    more.Text("fldChildren", QStringLiteral("Children"), &Employee.Children);
    more.Text("fldDependents", QStringLiteral("Insurance dependents"), &Employee.Dependents);
}

void frmPREmployee::MakeTaxes() {
    Form& own = TaxPage.Column();
    SSN = &own.Text("fldSSN", QStringLiteral("Social Security No."), &Employee.SSN).Keys(KeyFilter::Digits);
    Rate401k = &own.Percent("fldRate401k", QStringLiteral("401(k) rate"), &Employee.Rate401k);
    Amount401k = &own.Amount("fldAmount401k", QStringLiteral("401(k) amount"), &Employee.Amount401k);
    for (Entry* field : {Rate401k, Amount401k})
        field->Hint("For your information only: a pay item \"401(k) withholding\" does the withholding");
    TaxState = &MakeState(own.Text("fldTaxState", QStringLiteral("Tax State"), &Employee.WorkingState),
                          Employee.WorkingState);
    TaxState->Corrected([this](const QString&) {
        const QString state = TaxState->Text();
        if (state.isEmpty() || clsPRStateTax().Read("=", state)) return;
        Message(QStringLiteral("There is no State Tax Information for %1 yet, so no unemployment tax is "
                               "calculated.  Enter it in the menu Payroll under \"State Tax\".")
                    .arg(state));
    });

    Form& middle = TaxPage.Beside().Column();
    Form& federal = middle.Frame(QStringLiteral("Federal Tax Information"));
    QStringList statuses;
    for (const QString& code : FederalStatuses) statuses << NameOfStatus(code);
    FederalStatus = &federal.Choice("cmbFederalStatus", QStringLiteral("Federal status"), statuses);
    BindCode(*FederalStatus, Employee.FederalMaritalStatus, FederalStatuses, statuses);
    Entry& exemptions =
        federal
            .Number("fldFederalExemptions", QStringLiteral("Federal exemptions"), &Employee.FederalExemptions)
            .Hint("W-4 from before 2020: the allowances claimed there.  Later W-4: 2, or 3 if married");
    // For a W-4 of 2020 or later, which names none, the IRS takes 8,600 off the yearly wages, or 12,900 of the married,
    // and 4,300 for each exemption of an older one.
    FederalStatus->Corrected([this, &exemptions](const QString&) {
        if (!IsFound() && !exemptions.IsTouched())
            exemptions.SetText(FederalStatus->Text() == NameOfStatus("M") ? QStringLiteral("3")
                                                                          : QStringLiteral("2"));
    });

    Form& pay = TaxPage.Beside().Frame(QStringLiteral("Paid"));
    const QStringList types{QStringLiteral("Hourly"), QStringLiteral("Salaried"), QStringLiteral("Inactive")};
    Type = &pay.Options("optType", types);
    BindCode(*Type, Employee.EmployeeType, EmployeeTypes, types);
    pay.CheckBox("chkVariableRate", QStringLiteral("Variable rate"), &Employee.VarRate)
        .Hint("For people who are paid by craft and appear on the certified payroll: their time cards take "
              "craft and day");

    MakeAccount(middle, "fldUndistributedGL", "Non Job Related Overhead", Employee.UndistributedGL);
    MakeAccount(middle, "fldDistributedGL", "Job Related Overhead", Employee.DistributedGL);
}

Entry& frmPREmployee::MakeAccount(Form& form, const char* name, const char* label, Field<int>& account) {
    Entry& field = form.Account(name, QString::fromLatin1(label), &account);
    return field.Hint("Optional (often expense (40000+) account)")
        .Check(PostingCheck(
            *this, field,
            "That account is not a valid posting account.\nPlease choose an account from the list."));
}

void frmPREmployee::MakeRates() {
    PayRate =
        &Rates.Amount("fldPayRate", QStringLiteral("Pay rate"), &Employee.PayRate)
             .Hint("Enter the hourly rate, or the salary for one pay period.  A new rate holds for all hours "
                   "that aren't paid yet");
    PayPeriods = &Rates.Number("fldPayPeriods", QStringLiteral("Pay periods per year"), &Employee.PayPeriods);
    Form& yearly = Rates.Column();
    yearly.Number("fldVacationYear", QStringLiteral("Vacation hours per year"),
                  &Employee.VacationHoursPerYear);
    yearly.Number("fldSickYear", QStringLiteral("Sick hours per year"), &Employee.SickHoursPerYear);
    Form& remaining = Rates.Beside().Column();
    remaining.Decimal("fldVacationLeft", QStringLiteral("Vacation hours remaining"),
                      &Employee.VacationHoursRemaining);
    remaining.Decimal("fldSickLeft", QStringLiteral("Sick hours remaining"), &Employee.SickHoursRemaining);
    MakeUserFields(Rates, 7, 10);
    LastCheck = &Rates.Display("lblLastCheck", QStringLiteral("Last check number"));
    LastCheckDate = &Rates.Display("lblLastCheckDate", QStringLiteral("Last check date"));
}

void frmPREmployee::MakePerformance() {
    Performance.Date("fldEmployed", QStringLiteral("Employment date"), &Employee.EmploymentDate);
    Performance.Beside().Date("fldTerminated", QStringLiteral("Termination date"), &Employee.TerminationDate);
    Performance.Beside().CheckBox("chkRehire", QStringLiteral("Rehire?"), &Employee.Rehire);

    Form& warnings = Performance.Frame(QStringLiteral("Disciplinary / Safety Warnings"));
    Warnings = &warnings.Grid("gridWarnings", 4);
    Warnings->Date(QStringLiteral("Date"), &clsPRDisciplines::ActionDate).IfBlank(ProcessingDate);
    Warnings->Text(QStringLiteral("Type"), &clsPRDisciplines::ActionType);
    Warnings->Text(QStringLiteral("Description"), &clsPRDisciplines::Description).Stretch();
    Warnings->Text(QStringLiteral("Document"), &clsPRDisciplines::Document);

    Performance.Date("fldNextReview", QStringLiteral("Next review due on"), &Employee.NextReview)
        .As(DateWithYear);
    Form& reviews = Performance.Frame(QStringLiteral("Reviews"));
    Reviews = &reviews.Grid("gridReviews", 4);
    Reviews->Date(QStringLiteral("Date"), &clsPRReviews::ActionDate).IfBlank(ProcessingDate);
    Reviews->Text(QStringLiteral("Description"), &clsPRReviews::Description).Stretch();
    Reviews->Amount(QStringLiteral("Pay"), &clsPRReviews::Pay);
    Reviews->Amount(QStringLiteral("Bonus"), &clsPRReviews::Bonus);
    Reviews->Text(QStringLiteral("Document"), &clsPRReviews::Document);
    for (EntryGrid* grid : {Warnings, Reviews}) {
        GridColumn* date = grid->FindColumn(QStringLiteral("Date"));
        grid->CheckRow = [date] { // the mouse may have passed the date over
            if (date->IsBlank()) date->SetText(ProcessingDate());
            return EntryGrid::Store;
        };
    }
}

void frmPREmployee::MakeUserFields(Form& page, int first, int last) {
    for (int i = first - 1; i < last; ++i) {
        const QString label = ControlInfo().PRName[i]();
        if (!label.trimmed().isEmpty())
            page.UserDefined(("fldUser" + QByteArray::number(i + 1)).constData(), label,
                             ControlInfo().PRType[i](), &Employee.UserDefined[i]);
    }
}

// What is filed for each state. The tax tables tell what the state asks for.

const frmPREmployee::StateRules& frmPREmployee::RulesOf(const QString& state) {
    if (const auto known = rules.constFind(state); known != rules.constEnd()) return *known;
    StateRules found;
    QStringList statuses;
    if (IsValidStateCode(state)) found.Asks = Taxes.EmployeeStateEntry(state, statuses, found.ExemptionKinds);
    // Where the income tax is not known, only those who are exempt from it can be paid.
    const bool isUnknown = HasStateMethod(state) && !Taxes.HasState(state);
    found.Asks |= isUnknown;
    found.AsksStatus = statuses.size() > 1;
    if ((isUnknown || !statuses.isEmpty()) && !statuses.contains(QStringLiteral("TE")))
        statuses << QStringLiteral("TE");
    for (const QString& code : std::as_const(statuses)) found.Statuses.append({code, NameOfStatus(code)});
    return *rules.insert(state, found);
}

void frmPREmployee::MakeStates() {
    States = &TaxPage.Grid("gridStates", 5);
    State = &States->Text(QStringLiteral("State"), &clsPRStateExemptions::State);
    Status = &States->Text(QStringLiteral("Marital status"), &clsPRStateExemptions::Status);
    GridColumn& statusName = States->Text(QStringLiteral("Description"));
    Personal1 = &States->Number(QStringLiteral("Personal exemptions"), &clsPRStateExemptions::Exemptions);
    Added = &States->Number(QStringLiteral("Added exemptions"), &clsPRStateExemptions::AddedExemptions);
    Special = &States->Number(QStringLiteral("Special exemptions"), &clsPRStateExemptions::SpecialExemptions);

    State->Keys(KeyFilter::UpperCode).Size(2).List(StateList).Check([this] {
        if (State->IsBlank() || IsValidStateCode(State->Text())) return true;
        return Refuse(State->Text() +
                      QStringLiteral(" is not a valid state abbreviation.\nPlease enter a correct "
                                     "abbreviation, or choose a state name from the list."));
    });
    Status->Keys(KeyFilter::UpperCode)
        .List([this] { return RulesOf(State->Text()).Statuses; })
        .MayBeNew()       // else M would be the first of several for the married
        .Default([this] { // beside "TE" there is often but one
            const CodeList& statuses = RulesOf(State->Text()).Statuses;
            return statuses.size() == 2 ? statuses.first().Code : QString();
        })
        .Skip([this] { return RulesOf(State->Text()).Statuses.isEmpty(); });
    statusName.Stretch().Shows(
        [this] { return Status->IsBlank() ? QString() : TaxStatusDescription(Status->Text()); });
    for (const auto& [column, kind] :
         {std::pair(Personal1, u'1'), std::pair(Added, u'2'), std::pair(Special, u'3')})
        column->Skip(
            [this, kind = QChar(kind)] { return !RulesOf(State->Text()).ExemptionKinds.contains(kind); });
    States->CheckRow = [this] { return CheckState(); };
}

EntryGrid::RowCheck frmPREmployee::CheckState() {
    const auto refuse = [this](const QString& reason, GridColumn& column) {
        Message(reason);
        States->GoTo(column);
        return EntryGrid::Refuse;
    };
    if (State->IsBlank()) return refuse(QStringLiteral("Please choose a state from the list."), *State);
    for (int row = 0; row < States->RowCount(); ++row)
        if (row != States->CurrentRow() && States->TextOf(row, *State) == State->Text())
            return refuse(QStringLiteral("That state is already in the list."), *State);
    const CodeList& statuses = RulesOf(State->Text()).Statuses;
    const bool isOffered = std::any_of(statuses.begin(), statuses.end(), [this](const CodeAndName& status) {
        return status.Code == Status->Text();
    });
    if (!statuses.isEmpty() && !isOffered)
        return refuse(QStringLiteral("Please choose a marital status from the list."), *Status);
    return EntryGrid::Store;
}

// A state that asks for nothing gets its entry by itself. That of older books may lack its status, which nobody knows
// any more of those who have left.
bool frmPREmployee::IsStateFiled() {
    const StateRules& asked = RulesOf(Employee.WorkingState());
    int row = 0;
    while (row < States->RowCount() && States->TextOf(row, *State) != Employee.WorkingState()) ++row;
    const bool hasEntry = row < States->RowCount();
    const bool needsStatus = asked.AsksStatus && Employee.EmployeeType() != u"I";
    if (hasEntry && !(needsStatus && States->TextOf(row, *Status).isEmpty())) return true;
    if (!hasEntry && !asked.Asks) {
        Employee.StateExemptions.Add().State = Employee.WorkingState;
        States->Reload();
        return true;
    }
    Message(QStringLiteral("Please enter a state filing status for this employee in %1.")
                .arg(Employee.WorkingState()));
    States->FocusHere(); // turns to the page
    if (hasEntry)
        States->GoTo(*Status, row);
    else
        States->GoToNewRow();
    return false;
}

// Employees

bool frmPREmployee::OpenEntry() {
    if (!EntryWindow::OpenEntry()) return false;
    if (!IsFound()) {
        Employee.EmployeeType = "H";
        Employee.Sex = "M";
        Employee.FederalMaritalStatus = "S";
        Employee.FederalExemptions = 2;
        Employee.EthnicGroup = "0";
        Employee.Rehire = true;
        ShowFields();
    }
    FullName.SetText(Employee.FullName());
    const clsPREmployee::IssuedCheck last = Employee.LastCheck();
    LastCheck->SetText(last.Number ? QString::number(last.Number) : QString());
    LastCheckDate->SetDate(last.Date);
    States->Show(OwnedGridRows(Employee.StateExemptions));
    Warnings->Show(OwnedGridRows(Employee.Disciplines));
    Reviews->Show(OwnedGridRows(Employee.Reviews));
    assigned.clear();
    for (const CodeAndName& item : clsPRDeduction().DeductionList(Employee.Employee())) assigned << item.Code;
    Deductions.Show(PayItems(), assigned);
    return true;
}

// Beside each item that is never reset, so that nobody gets another loan under the item of one that is paid off.
CodeList frmPREmployee::PayItems() {
    const ReadLock together(CompanyDatabase());
    clsPRDeduction item;
    CodeList items = item.DeductionList();
    for (CodeAndName& row : items)
        if (const Money counted =
                item.Read("=", row.Code) ? item.CountedForGood(Employee.Employee()) : Money())
            row.Name += QStringLiteral("  %1 of %2").arg(counted.ToText(), item.Cutoff().ToText());
    return items;
}

// Asks about a number that was used before: cutoffs that are never reset go on from what was paid under it.
bool frmPREmployee::MayBegin() {
    return !Employee.LastCheck().Number ||
           AskCarefully(QStringLiteral("Is this the former employee with number %1, hired again?\n\nIf not, "
                                       "answer No and enter another number: there are checks under this one.")
                            .arg(Employee.Employee().trimmed()));
}

void frmPREmployee::RefreshDeductions() {
    Deductions.Show(PayItems(), Deductions.Chosen());
}

void frmPREmployee::ClearEntry() {
    EntryWindow::ClearEntry();
    Deductions.Show(clsPRDeduction().DeductionList());
    Body().Tabs()->setCurrentIndex(0);
}

void frmPREmployee::EnableEntry(bool isOpen) {
    EntryWindow::EnableEntry(isOpen);
    Items.setEnabled(isOpen);
    Body().Tabs()->tabBar()->setEnabled(isOpen);
}

bool frmPREmployee::IsValid() {
    if (LastName.IsBlank())
        return Refuse(QStringLiteral("Please enter a last name for this employee."), LastName);
    if (SSN->IsBlank())
        return Refuse(QStringLiteral("Please enter a Social Security number for this employee."), *SSN);
    QString other;
    if (Employee.DuplicateSSN(Employee.SSN(), Employee.Employee(), other))
        return Refuse(QStringLiteral("Social Security Number %1 is already assigned to employee %2.")
                          .arg(Employee.SSN(), other),
                      *SSN);
    if (Employee.Rate401k() != 0 && Employee.Amount401k())
        return Refuse(QStringLiteral("Each employee may have a 401(k) rate or amount, but not both."),
                      *Rate401k);
    if (TaxState->IsBlank())
        return Refuse(QStringLiteral("Please enter a tax state for this employee."), *TaxState);
    if (FederalStatus->IsBlank())
        return Refuse(QStringLiteral("Please enter a Federal marital status for this employee."),
                      *FederalStatus);
    if (Type->IsBlank())
        return Refuse(
            QStringLiteral("Please choose how this employee is paid: hourly, salaried or inactive."), *Type);
    if (!IsStateFiled()) return false;
    if (Employee.PayRate().IsZero())
        return Refuse(QStringLiteral("Please enter a pay rate for this employee."), *PayRate);
    if (Employee.PayPeriods() == 0)
        return Refuse(QStringLiteral("Please enter the number of pay periods for this employee."),
                      *PayPeriods);
    return true;
}

// If it were cancelled, nobody would calculate it again.
void frmPREmployee::RefuseCheckToConfirm() {
    if (Employee.HasCheckToConfirm())
        Abandon(
            QStringLiteral("A check of %1 has been printed, but not confirmed.\nPlease confirm or cancel the "
                           "checks with 'Print Checks' first.")
                .arg(Employee.FullName()),
            windowTitle());
}

bool frmPREmployee::SaveEntry() {
    if (!IsValid()) return false;
    return RunInTransaction(CompanyDatabase(), windowTitle(), [this] {
        clsPRDeduction().ChangeAssigned(Employee.Employee(), assigned, Deductions.Chosen());
        if (Employee.EmployeeType() == u"I") {
            clsPREmployee stored;
            if (stored.Read("=", Employee.Employee()) && stored.EmployeeType() != u"I")
                RefuseCheckToConfirm();
            const QStringList unpaid = Employee.UnpaidWork();
            if (!unpaid.isEmpty() &&
                !AskCarefully(QStringLiteral(
                                  "Delete this unpaid work of %1?\n\n%2\n\nAn inactive employee is not paid.")
                                  .arg(Employee.FullName(), unpaid.join(u'\n'))))
                throw Abandoned{};
            Employee.DeleteUnpaidCards(Employee.Employee());
        }
        Employee.Save();
    });
}

bool frmPREmployee::DeleteEntry() {
    return RunInTransaction(CompanyDatabase(), windowTitle(), [this] {
        RefuseCheckToConfirm();
        clsPRTimeCardHeader cards;
        cards.Employee = Employee.Employee;
        const bool isMale = Employee.Sex() != u"F";
        const int thisYear = ControlInfo().CompanyDate().year(); // whatever year this user still works on
        if (cards.FirstProcessOfTheYear(thisYear))
            Abandon(
                QStringLiteral("This employee has already been issued a time card this year.\nDeleting %1 "
                               "would create gaps "
                               "in your year-to-date payroll history.\n%2 cannot be deleted until next year.")
                    .arg(isMale ? QStringLiteral("him") : QStringLiteral("her"),
                         isMale ? QStringLiteral("He") : QStringLiteral("She")),
                windowTitle());
        QString question = QStringLiteral("Are you sure you want to delete %1?").arg(Employee.FullName());
        if (const int year = thisYear - 1; cards.FirstProcessOfTheYear(year))
            question += QStringLiteral("\n\nThe W-2 and the unemployment reports of %1 still need this "
                                       "employee's name and Social Security number.")
                            .arg(year);
        if (const QStringList unpaid = Employee.UnpaidWork(); !unpaid.isEmpty())
            question +=
                QStringLiteral("\n\nThis has not been paid yet and is deleted too:\n\n") + unpaid.join(u'\n');
        if (!AskCarefully(question, 0)) throw Abandoned{};
        Employee.Delete();
    });
}

static const Command employees("mnuPREmployees", [] { OpenWindow<frmPREmployee>(); });
