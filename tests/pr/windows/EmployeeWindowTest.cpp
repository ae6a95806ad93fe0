/*
 * Works through the employee window as a user would: entering, changing and deleting an employee,
 * with his state filings, deductions and reviews. The fixture stores employee 12 and three
 * deductions. A test adds time cards, checks or payroll runs as it needs them, opens the window by
 * key or by typing the number, and then reads the tables again to see what was saved. Messages and
 * answers are queued before the click or key that brings them up. Several tests also change the
 * tables behind the open window, to see that saving respects what is stored by then.
 */
#include "Windows.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRTimeCardHeader.h"
#include "pr/windows/frmPREmployee.h"
#include "shared/window/PickList.h"

namespace {

class EmployeeWindow : public WindowTest {
protected:
    EmployeeWindow() {
        for (const char* code : {"DUES", "LOAN", "TOOLS"}) {
            clsPRDeduction item;
            item.AddNew();
            item.Deduction = code;
            item.Name = QString::fromLatin1(code).toLower();
            EXPECT_TRUE(item.Save());
        }
        clsPREmployee employee;
        employee.AddNew();
        employee.Employee = "12";
        employee.FirstName = "Ann";
        employee.LastName = "Smith";
        employee.SSN = "331401101";
        employee.EmployeeType = "H";
        employee.FederalMaritalStatus = "M";
        employee.WorkingState = "IL";
        employee.PayRate = 20_usd;
        employee.PayPeriods = 52;
        employee.InsuranceClass = "5645"; // no field shows it
        clsPRStateExemptions& filed = employee.StateExemptions.Add();
        filed.State = "IL";
        filed.Status = "ALL";
        EXPECT_TRUE(employee.Save());
        // "tools" differs from "TOOLS" only in case and counts as the same item, so three codes
        // give two assignments. Their order, TOOLS before DUES, is what the tests with lstSelected
        // start from.
        clsPRDeduction().AssignDeduction("12", {"TOOLS", "DUES", "tools"});
        EXPECT_EQ(clsPRDeductionAssignment().RecordCount(), 2); // each item once
    }
    // There is one static record for all calls. A reference kept from an earlier call shows
    // whatever was read last, so compare its fields before asking for another employee.
    static clsPREmployee& Stored(const char* code) {
        static clsPREmployee employee;
        EXPECT_TRUE(employee.Read("=", code)) << code;
        return employee;
    }
    // A check number of 0 stands for work that is not paid yet and leaves the check date unset.
    // Otherwise the check is dated March 5, 2010, which the tests on year-end reports rely on.
    void AddCard(int process, int check, Money pay) {
        clsPRTimeCardHeader card;
        card.AddNew();
        card.Employee = "12";
        card.Process = process;
        card.Check = check;
        if (check) card.CheckDate = QDate(2010, 3, 5);
        card.RegularPay[ThisCard] = pay;
        EXPECT_TRUE(card.Save());
    }
};

} // namespace

TEST_F(EmployeeWindow, ANewEmployeeIsEnteredWithTheKeysAlone) {
    auto& window = OpenWindow<frmPREmployee>();
    const auto enter = [](std::initializer_list<const char*> texts) {
        for (const char* text : texts) {
            Type(QString::fromLatin1(text));
            Press(Qt::Key_Tab);
        }
    };
    // Number 13 is not stored, so leaving the field begins a new employee instead of opening one.
    TypeIn(window, "fldEmployee", "13");
    Press(Qt::Key_Tab);
    enter({"Bob", "Jones", "5 Elm Street", "", "Springfield"});
    // The wrong code keeps the focus in the state field. That is why the next list begins with
    // "il" and not with the ZIP code.
    User.Expect("Please enter a valid 2 letter state code.");
    enter({"xx"});
    enter({"il", "62701", "", "2175550111"});
    EXPECT_EQ(Shown(window, "fldPhone"), u"(217) 555-0111");
    EXPECT_EQ(Shown(window, "lblName"), u"Bob Jones");
    Picture(window, QStringLiteral("employee1"));

    User.Expect("Please enter a Social Security number");
    Click(window, "btnSave");
    // Saving leads to the first thing that is missing, on whichever tab it is. The next texts are
    // typed from there without a click.
    EXPECT_EQ(Focus()->objectName(), u"fldSSN");
    User.Expect("There is no State Tax Information for IL yet");
    enter({"331-40-1101", "5", "", "il"});
    // Ann's number is stored as 331401101 and typed here with dashes, so the comparison has to
    // ignore them. The duplicate is reported on saving, not on leaving the field.
    User.Expect("is already assigned to employee Ann Smith.");
    Click(window, "btnSave");
    enter({"12345"});
    // A short number is filled up with zeros on the left to nine digits: 12345 becomes 000012345
    // and is shown as 000-01-2345.
    EXPECT_EQ(Shown(window, "fldSSN"), u"000-01-2345");
    User.Expect("Please enter a state filing status for this employee in IL.");
    Click(window, "btnSave");
    // The refused "zz" leaves the focus in the state column, so the next list starts the same row
    // again with "il".
    User.Expect("ZZ is not a valid state abbreviation.");
    enter({"zz"});
    enter({"il", "", "2", "1"});
    // The status was left empty and became ALL, shown with its name "Any status". The 2 and 1 are
    // the exemptions as typed.
    EXPECT_EQ(GridRow(Find<EntryGrid>(window, "gridStates"), 0), u"IL|ALL|Any status|2|1|0");
    User.Expect("That state is already in the list.");
    enter({"il", "", "1", "1"});
    // Escape leaves the second row for IL behind. The save that follows then has only the pay rate
    // to complain about.
    Press(Qt::Key_Escape);
    Picture(window, QStringLiteral("employee3"));

    User.Expect("Please enter a pay rate");
    Click(window, "btnSave");
    enter({"22.5", "52"});
    Picture(window, QStringLiteral("employee4"));
    Click(window, "btnSave");

    clsPREmployee& bob = Stored("13");
    EXPECT_EQ(bob.State(), "IL");
    // Neither the employee type nor the federal status was typed. H and S are what a new employee
    // gets.
    EXPECT_EQ(bob.EmployeeType(), "H");
    EXPECT_EQ(bob.FederalMaritalStatus(), "S");
    EXPECT_EQ(bob.Rate401k(), 5);
    EXPECT_EQ(bob.PersonalExemptions(), 2);
    EXPECT_EQ(bob.AdditionalExemptions(), 1);
}

TEST_F(EmployeeWindow, ExemptionsFollowTheFederalStatusUntilTheyAreTyped) {
    auto& window = OpenWindow<frmPREmployee>();
    ASSERT_TRUE(window.OpenKey({"13"}));
    window.Body().Tabs()->setCurrentIndex(2);
    Settle();
    // The rows build on each other. Married proposes 3 and the empty text leaves that as a
    // proposal, so Single may change it to 2. Typing 2 then makes it the user's own number
    // although it is the same, and Married no longer turns it into 3.
    const struct {
        const char *Status, *Proposed, *Typed;
    } cases[] = {{"Married", "3", ""}, {"Single", "2", "2"}, {"Married", "2", ""}};
    for (const auto& [status, proposed, typed] : cases) {
        Click(window, "cmbFederalStatus");
        // The click drops the list down. It has to be closed again, so that the typed text and the
        // Tab go to the box itself.
        Press(Qt::Key_Escape); // its list
        Type(QString::fromLatin1(status));
        Press(Qt::Key_Tab);
        EXPECT_EQ(Shown(window, "fldFederalExemptions").toLatin1(), proposed) << status;
        Type(QString::fromLatin1(typed));
        Press(Qt::Key_Tab);
    }
}

TEST_F(EmployeeWindow, AChangeKeepsWhatTheWindowDoesNotShow) {
    AddCard(1, 0, {});
    AddCard(5, 900, 800_usd);
    auto& window = OpenWindow<frmPREmployee>();
    ASSERT_TRUE(window.OpenKey({"12"}));
    EXPECT_EQ(Shown(window, "lblLastCheck"), u"900");
    window.Body().Tabs()->setCurrentIndex(1);
    Settle();
    Picture(window, QStringLiteral("employee2"));
    window.Body().Tabs()->setCurrentIndex(4);
    Settle();
    auto& assigned = Find<QTreeWidget>(window, "lstSelected");
    ASSERT_EQ(assigned.topLevelItemCount(), 2);
    // The second item is DUES. Moving it up puts it before TOOLS, which is the order that
    // DeductionList must return after the save.
    assigned.setCurrentItem(assigned.topLevelItem(1));
    Click(window, "btnUp");
    Picture(window, QStringLiteral("employee5"));

    window.Body().Tabs()->setCurrentIndex(6);
    Settle();
    Click(window, "gridReviews");
    Type("3/1/10");
    Press(Qt::Key_Tab);
    Type("Spring review");
    Press(Qt::Key_Tab);
    Type("21");
    Press(Qt::Key_Tab);
    Picture(window, QStringLiteral("employee7"));
    window.Body().Tabs()->setCurrentIndex(2);
    Settle();
    // This changes Ann from H to I. Her card without a check goes with the save, while check 900
    // stays as a record of what was paid.
    Click(window, "optType2");
    Click(window, "btnSave");

    clsPREmployee& ann = Stored("12");
    // A record built from the window's fields alone would come back without this class, so the
    // save must start from the stored one.
    EXPECT_EQ(ann.InsuranceClass(), "5645");
    EXPECT_EQ(ann.EmployeeType(), "I");
    ASSERT_EQ(ann.Reviews().size(), 1u);
    EXPECT_EQ(ann.Reviews().front().Pay(), 21_usd);
    EXPECT_EQ(clsPRDeduction().DeductionList("12").first().Code, "DUES");
    clsPRTimeCardHeader card;
    EXPECT_FALSE(card.Read("=", "12", 1)); // nobody is paid for it any more
    EXPECT_TRUE(card.Read("=", "12", 5));
}

TEST_F(EmployeeWindow, WhatCountsTowardsALoanIsShownWithItAlsoBeforeItIsAssigned) {
    clsPRDeduction loan;
    ASSERT_TRUE(loan.Read("=", "LOAN"));
    loan.Cutoff = 500_usd;
    loan.Reset = "N";
    ASSERT_TRUE(loan.Save());
    clsPRHistory run;
    // What was taken so far is found through three records that belong together: the run, a card
    // with a check, and the deduction detail. All carry the run's process number, which is read
    // only after the run is saved.
    run.PostDate = QDate(2010, 3, 5);
    run.StartingCheck = 900;
    ASSERT_TRUE(run.Save());
    AddCard(run.Process(), 900, 800_usd);
    clsPRDeductionDetail taken;
    taken.Employee = "12";
    taken.Process = run.Process();
    taken.Deduction = "LOAN";
    // This equals the cutoff of 500.00, so the loan is used up and shows as "$500.00 of $500.00",
    // in the list of unassigned items as well.
    taken.Amount[0] = 500_usd;
    ASSERT_TRUE(taken.Save());

    auto& window = OpenWindow<frmPREmployee>();
    ASSERT_TRUE(window.OpenKey({"12"}));
    window.Body().Tabs()->setCurrentIndex(4);
    Settle();
    auto& others = Find<QTreeWidget>(window, "lstAll");
    EXPECT_EQ(GridRow(others, 0), u"LOAN|loan  $500.00 of $500.00");
    others.setCurrentItem(others.topLevelItem(0));
    Click(window, "btnAdd");
    // TOOLS and DUES hold rows 0 and 1, so the added loan is in row 2.
    EXPECT_EQ(GridRow(Find<QTreeWidget>(window, "lstSelected"), 2), u"LOAN|loan  $500.00 of $500.00");
    Picture(window, QStringLiteral("employee5-loan"));
    Click(window, "btnSave");
}

TEST_F(EmployeeWindow, UnpaidWorkIsNamedBeforeItGoes) {
    // Pay without a check number is a calculated check. Together with the card below, Ann has two
    // kinds of unpaid work, and the question has to name both.
    AddCard(5, 0, 942.62_usd);
    clsPRTimeCardHeader card;
    card.AddNew();
    card.Employee = "12";
    // Both lines are on one card and are told as their sum, 40 + 8 = 48.00 hours.
    for (const double hours : {40, 8}) card.Detail.Add().RegularHours = hours;
    ASSERT_TRUE(card.Save());
    auto& window = OpenWindow<frmPREmployee>();
    ASSERT_TRUE(window.OpenKey({"12"}));
    User.Expect("This has not been paid yet and is deleted too:\n\n48.00 hours on the time card", AnswerNo);
    Click(window, "btnDelete");
    window.Body().Tabs()->setCurrentIndex(2);
    Settle();
    Click(window, "optType2");
    const char* const question = "48.00 hours on the time card\na calculated check of $942.62";
    User.Expect(question, AnswerNo);
    Click(window, "btnSave");
    // After a No the window still holds the change and can save it later, while the stored type
    // and both cards are untouched. Only the Yes below removes the two cards and stores I.
    EXPECT_TRUE(Find(window, "btnSave").isEnabled());
    EXPECT_EQ(Stored("12").EmployeeType(), "H");
    EXPECT_EQ(card.RecordCount(), 2);
    User.Expect(question, AnswerYes);
    Click(window, "btnSave");
    EXPECT_EQ(Stored("12").EmployeeType(), "I");
    EXPECT_EQ(card.RecordCount(), 0);
}

// A save has to merge. What the colleague changed while the window was open stays, and only what
// was changed in the window is written over it.
TEST_F(EmployeeWindow, WhatOthersDoToAnOpenEmployeeStays) {
    const auto review = [](clsPREmployee& employee, const char* text) {
        clsPRReviews& added = employee.Reviews.Add();
        added.ActionDate = QDate(2010, 9, 15);
        added.Description = text;
    };
    clsPREmployee theirs;
    ASSERT_TRUE(theirs.Read("=", "12"));
    review(theirs, "first");
    review(theirs, "second");
    // The two reviews get the counters 1 and 2 here. The window reads them before the colleague
    // goes on.
    ASSERT_TRUE(theirs.Save());

    auto& window = OpenWindow<frmPREmployee>();
    ASSERT_TRUE(window.OpenKey({"12"}));
    theirs.PayRate = 23_usd;
    // The colleague drops review 1, rewrites review 2 and adds one that gets counter 3. The window
    // still shows "first" and "second".
    theirs.Reviews().pop_front();
    theirs.Reviews().front().Description = "changed";
    review(theirs, "theirs");
    ASSERT_TRUE(theirs.Save());
    clsPRDeduction().AssignDeduction("12", {"LOAN", "DUES"}); // without "TOOLS"

    TypeIn(window, "fldPhone", "2175550111");
    window.Body().Tabs()->setCurrentIndex(4);
    Settle();
    auto& assigned = Find<QTreeWidget>(window, "lstSelected"); // "TOOLS", "DUES"
    // The window's list is still TOOLS, DUES, so row 1 is DUES. Moving it up is a change of order
    // only, which must neither bring TOOLS back nor drop LOAN.
    assigned.setCurrentItem(assigned.topLevelItem(1));
    Click(window, "btnUp");
    window.Body().Tabs()->setCurrentIndex(6);
    Settle();
    auto& reviews = Find<EntryGrid>(window, "gridReviews");
    reviews.GoToNewRow();
    reviews.FocusHere();
    for (const char* text : {"9/15/10", "mine"}) {
        Type(QString::fromLatin1(text));
        Press(Qt::Key_Tab);
    }
    Click(window, "btnSave");

    clsPREmployee& ann = Stored("12");
    EXPECT_EQ(ann.PayRate(), 23_usd);
    EXPECT_EQ(ann.Phone(), "(217) 555-0111");
    QStringList texts;
    for (const clsPRReviews& row : ann.Reviews()) texts << row.Description() + row.Counter.Text();
    // The digit after each text is its counter. "mine" was typed as the third row of the window
    // but is stored as 4, because 3 is taken by then. Review 1 does not come back, and "second"
    // does not replace "changed".
    EXPECT_EQ(texts.join(u' '), u"changed2 theirs3 mine4");
    QStringList items;
    for (const CodeAndName& item : clsPRDeduction().DeductionList("12")) items << item.Code.trimmed();
    EXPECT_EQ(items.join(u' '), u"DUES LOAN");
}

TEST_F(EmployeeWindow, WhatCannotBeReadIsNotOpen) {
    auto& window = OpenWindow<frmPREmployee>();
    // The first table holds the employee himself, the second only rows that belong to him. If
    // either cannot be read, the window must not open him with a part of his data.
    for (const char* table : {"PR Employees", "PR Reviews"}) {
        const auto rename = [](const QString& from, const QString& to) {
            CompanyDatabase().Execute(QStringLiteral(R"(ALTER TABLE "%1" RENAME TO "%2")").arg(from, to));
        };
        const QString name = QString::fromLatin1(table);
        rename(name, QStringLiteral("gone"));
        TypeIn(window, "fldEmployee", "12");
        // The second Tab must try to read again. Were the number taken as accepted after the first
        // failure, the focus would move on into an empty employee.
        for (int i = 0; i < 2; ++i) {
            User.Expect("no such table");
            Press(Qt::Key_Tab);
            EXPECT_EQ(Focus()->objectName(), u"fldEmployee");
            EXPECT_FALSE(Find(window, "fldLastName").isEnabled());
        }
        rename(QStringLiteral("gone"), name);
        Press(Qt::Key_Tab);
        EXPECT_EQ(Shown(window, "fldLastName"), u"Smith");
        // The window is emptied here, so that the round for the next table starts with the number
        // typed anew.
        Click(window, "btnCancel");
    }
}

TEST_F(EmployeeWindow, AnEmployeeIsDeletedOnceNobodyAsksForHisChecks) {
    AddCard(1, 0, {});
    AddCard(5, 900, 800_usd);
    auto& window = OpenWindow<frmPREmployee>();
    ASSERT_TRUE(window.OpenKey({"12"}));
    ASSERT_TRUE(ControlInfo().TypeSysDate({2009, 12, 31})); // for reports of that year
    User.Expect("Deleting him would create gaps");
    Click(window, "btnDelete");
    // The check is dated in 2010. Once the company date is in 2011, the refusal becomes a question
    // that can be answered with Yes.
    ControlInfo().CompanyDate = QDate(2011, 1, 4);
    ControlInfo().Save();
    User.Expect("The W-2 and the unemployment reports of 2010 still need", AnswerYes);
    Click(window, "btnDelete");
    EXPECT_FALSE(clsPREmployee().Read("=", "12"));
    EXPECT_TRUE(clsPRDeduction().DeductionList("12").isEmpty());
    clsPRTimeCardHeader card;
    // The unpaid card goes with the employee and his deductions, but the check remains. It is by
    // this check that his number is known again below.
    EXPECT_FALSE(card.Read("=", "12", 1));
    EXPECT_TRUE(card.Read("=", "12", 5)); // a check of last year

    // Whose cutoffs are not for somebody else
    TypeIn(window, "fldEmployee", "12");
    User.Expect("Is this the former employee with number 12, hired again?", AnswerNo);
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "fldEmployee"), QString());
    TypeIn(window, "fldEmployee", "12");
    User.Expect("Is this the former employee with number 12, hired again?", AnswerYes);
    Press(Qt::Key_Tab);
    // After a Yes the old check belongs to him again and shows as his last one. After a No the
    // number was cleared, so that another employee would not inherit these amounts.
    EXPECT_EQ(Shown(window, "lblLastCheck"), u"900");
}

TEST_F(EmployeeWindow, WhoIsGoneAlreadyIsNotToldAsStillThere) {
    auto& window = OpenWindow<frmPREmployee>();
    ASSERT_TRUE(window.OpenKey({"12"}));
    ASSERT_TRUE(clsPREmployee().Delete("12")); // by a colleague
    // This is the only message queued. That the record is no longer there when it is to be deleted
    // brings up no error, and the window is cleared as after any deletion.
    User.Expect("Are you sure you want to delete", AnswerYes);
    Click(window, "btnDelete");
    EXPECT_EQ(Shown(window, "fldEmployee"), QString());
}

TEST_F(EmployeeWindow, AnEmployeeStaysUntilHisPrintedCheckIsConfirmed) {
    AddCard(5, 900, 800_usd);
    // With this run stored for process 5, check 900 belongs to a payroll that still waits for
    // confirmation. That holds up deleting Ann and also changing her type.
    clsPRHistory run;
    run.AddNew();
    run.Process = 5;
    ASSERT_TRUE(run.Save());
    // The year of the check is over by this date, so the refusal comes from the waiting checks and
    // not from the reports of 2010.
    ControlInfo().CompanyDate = QDate(2011, 1, 4);
    ControlInfo().Save();
    auto& window = OpenWindow<frmPREmployee>();
    ASSERT_TRUE(window.OpenKey({"12"}));
    User.Expect("Please confirm or cancel the checks with 'Print Checks' first.");
    Click(window, "btnDelete");
    EXPECT_TRUE(clsPREmployee().Read("=", "12"));
    window.Body().Tabs()->setCurrentIndex(2);
    Settle();
    Click(window, "optType2");
    User.Expect("Please confirm or cancel the checks with 'Print Checks' first.");
    Click(window, "btnSave");
    EXPECT_EQ(Stored("12").EmployeeType(), "H");
}

TEST_F(EmployeeWindow, WhereTheIncomeTaxIsUnknownOneCanBeExempt) {
    auto& window = OpenWindow<frmPREmployee>();
    ASSERT_TRUE(window.OpenKey({"12"}));
    window.Body().Tabs()->setCurrentIndex(2);
    Settle();
    auto& states = Find<EntryGrid>(window, "gridStates");
    states.GoToNewRow();
    states.FocusHere();
    for (const char* text : {"al", "te"}) {
        Type(QString::fromLatin1(text));
        Press(Qt::Key_Tab);
    }
    Click(window, "btnSave");
    // The new row was typed below IL, but AL comes first when the employee is read again. Both
    // codes were typed in lower case and are stored in capitals.
    const clsPRStateExemptions& alabama = Stored("12").StateExemptions().front();
    EXPECT_EQ(alabama.State(), QStringLiteral("AL"));
    EXPECT_EQ(alabama.Status(), QStringLiteral("TE"));
}

TEST_F(EmployeeWindow, AStatusThatOlderBooksLackIsAskedForWhereTheStateOffersSeveral) {
    // Saves the record directly, past the window's checks, to get an employee with an empty filing
    // status. Without a type he is paid by the hour.
    const auto comeOver = [](const char* state, const char* type = "H") {
        clsPREmployee& employee = Stored("12");
        employee.EmployeeType = type;
        employee.WorkingState = employee.StateExemptions().front().State = state;
        employee.StateExemptions().front().Status = "";
        EXPECT_TRUE(employee.Save());
    };
    auto& window = OpenWindow<frmPREmployee>();
    // Tells whether the save went through, by whether the new first name is stored. A refused save
    // leaves the old name and the window open at the message.
    const auto change = [&window](const char* name) {
        EXPECT_TRUE(window.OpenKey({"12"}));
        TypeIn(window, "fldFirstName", name);
        Click(window, "btnSave");
        return Stored("12").FirstName() == QLatin1String(name);
    };
    // The empty status is accepted for OH, and for CA as long as the employee is of type I. Only
    // type H in CA is asked for one.
    comeOver("OH");
    EXPECT_TRUE(change("Anne"));
    comeOver("CA", "I"); // has left
    EXPECT_TRUE(change("Anna"));
    comeOver("CA");
    User.Expect("Please enter a state filing status for this employee in CA.");
    EXPECT_FALSE(change("Ann"));
    // "m" fits more than one status, so it is not completed to either and the save is refused
    // again. "m1" names one of them.
    Type("m\t"); // there are two for the married
    User.Expect("Please choose a marital status from the list.");
    Click(window, "btnSave");
    Type("m1\t");
    Picture(window, QStringLiteral("employee-status"));
    Click(window, "btnSave");
    EXPECT_EQ(Stored("12").MaritalStatus(), "M1");
}

TEST_F(EmployeeWindow, EmployeesArePickedByNumberOrName) {
    auto& window = OpenWindow<frmPREmployee>();
    Click(window, "fldEmployee");
    // The handler has to be in place before F2 opens the list. Typing "smi" finds Ann by her last
    // name, although the list was opened from the number field.
    WhenOpens<PickList>([](PickList& list) {
        Type("smi");
        Picture(list, QStringLiteral("pickemployee"));
        Press(Qt::Key_Return);
    });
    Press(Qt::Key_F2);
    EXPECT_EQ(Shown(window, "fldLastName"), u"Smith");
}
