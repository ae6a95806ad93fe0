#include "Windows.h"
#include "gl/clsGLAccount.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCJob.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRTimeCardHeader.h"
#include "pr/windows/frmPRCraft.h"
#include "pr/windows/frmPRDeduction.h"
#include "pr/windows/frmPRTimeCard.h"
#include "shared/Session.h"

namespace {

class PayrollWindowsTest : public WindowTest {
protected:
    PayrollWindowsTest() {
        for (int number : {20500, 50100, 60100}) {
            clsGLAccount account;
            account.Account = number;
            account.Name = number == 50100 ? "Direct labor" : number == 60100 ? "Office wages" : "Union dues";
            account.AccountType = "P";
            account.NormalBalance = number < 30000 ? "C" : "D";
            EXPECT_TRUE(account.Save());
        }
        clsJCJob job;
        job.Job = "100";
        job.Name = "Maple Street 12";
        job.Account = 50100;
        EXPECT_TRUE(job.Save());
        clsJCCategory category;
        category.Job = "100";
        category.Category = "6100";
        category.Name = "Framing";
        EXPECT_TRUE(category.Save());
        AddEmployee("1", "Ann", "Hill", "H", false);
        AddEmployee("2", "Bob", "Stone", "S", true);
        AddEmployee("3", "Carl", "Gone", "I", false);
    }
    static void Deduct(clsPRDeduction& item, const char* name, const char* frequency) { // $100, taxed
        item.Deduction = "H";
        item.Name = name;
        item.Func = "MD";
        item.Frequency = frequency;
        item.Method = "F";
        item.Amount = 100;
        item.Reset = "E";
        item.CreditAccount = 20500;
        item.Taxable = Taxes::All;
        ASSERT_TRUE(item.Save());
    }
    static void AddEmployee(const char* code, const char* first, const char* last, const char* type,
                            bool isVariable) {
        clsPREmployee employee;
        employee.Employee = code;
        employee.FirstName = first;
        employee.LastName = last;
        employee.EmployeeType = type;
        employee.VarRate = isVariable;
        EXPECT_TRUE(employee.Save());
    }
    static void Keys(const QStringList& cells) { // each followed by Tab
        for (const QString& cell : cells) {
            Type(cell);
            Press(Qt::Key_Tab);
        }
    }
    static QStringList Stored(const char* employee) {
        QStringList lines;
        clsPRTimeCardHeader card;
        if (!card.Read("=", employee)) return lines;
        for (const clsPRTimeCardDetail& line : card.Detail())
            lines
                << QStringList{line.Job().trimmed(),     line.Category().trimmed(), line.Class(),
                               line.Account.Text(),      line.RegularHours.Text(),  line.OvertimeHours.Text(),
                               line.PremiumHours.Text(), line.Craft().trimmed(),    line.Day.Text()}
                       .join(u'|');
        return lines;
    }
};

} // namespace

TEST_F(PayrollWindowsTest, HoursAreTypedByKeyboardAlone) {
    frmPRTimeCard& window = OpenWindow<frmPRTimeCard>();
    Click(window, "fldEmployee");
    Keys({"1"});
    EXPECT_EQ(Shown(window, "fldEmployeeName"), QStringLiteral("Ann Hill, hourly"));
    Keys({"1"});
    Keys({"100", "6100", "", "40", "2.5"}); // the job tells the account; no craft or day for a fixed rate
    Keys({"", "60100", "3", ""});
    EXPECT_EQ(Shown(window, "fldRegularTotal"), QStringLiteral("43.00"));
    EXPECT_EQ(Shown(window, "fldOvertimeTotal"), QStringLiteral("2.50"));
    Picture(window, "timecard");
    Press(Qt::Key_Down); // from the empty line on to OK
    ASSERT_EQ(Focus()->objectName(), QStringLiteral("btnSave"));
    Press(Qt::Key_Space);
    EXPECT_EQ(Stored("1"), (QStringList{"100|6100|L|50100|40.00|2.50|0.00||", "||L|60100|3.00|0.00|0.00||"}));
    EXPECT_EQ(Shown(window, "fldRegularTotal"), QString());

    // The next one, at once: a craft that is not on file is added from its cell.
    Keys({"2", "1", "", "60100", "8", "", "1"});
    WhenOpens<frmAddCraft>([](frmAddCraft& add) {
        Click(add, "fldDescription");
        Keys({"Mason", "hours", "20", "30", "40"});
        Picture(add, "addcraft");
        Click(add, "btnOK");
    });
    User.Expect("\"t\" is not a day of the week.");
    Keys({"MASN", "t"});
    Keys({"tu"});
    Picture(window, "timecard-variable");
    User.Expect("Save this entry?", AnswerYes);
    PressAlt(Qt::Key_X);
    EXPECT_EQ(Stored("2"), QStringList{"||L|60100|8.00|0.00|1.00|MASN|Tuesday"});
}

TEST_F(PayrollWindowsTest, ACalculatedCardIsCorrectedInPlace) {
    clsPRTimeCardHeader card;
    card.Employee = "1";
    card.Process = 4;
    clsPRTimeCardDetail& line = card.Detail.Add();
    line.Account = 60100;
    line.RegularHours = 40;
    ASSERT_TRUE(card.Save());
    clsPRHistory run;
    run.Process = 4;
    run.PayrollPeriodEndDate = QDate(2010, 9, 10);
    ASSERT_TRUE(run.Save());
    frmPRTimeCard& window = OpenWindow<frmPRTimeCard>();
    Click(window, "fldEmployee");
    Keys({"1", "2"});
    EXPECT_EQ(Shown(window, "fldRegularTotal"), QStringLiteral("40.00"));
    EXPECT_EQ(Shown(window, "txtPayroll"),
              u"These hours belong to the payroll for the period ending 09/10/2010, whose "
              "checks are not confirmed yet.");
    Picture(window, "timecard-calculated");
    Click(window, "btnSave");
    EXPECT_FALSE(Find(window, "txtPayroll").isVisible());
    EXPECT_EQ(card.RecordCount(), 1);
    ASSERT_TRUE(card.Read("=", "1"));
    EXPECT_EQ(card.Process(), 1);
    EXPECT_EQ(card.WeeksWorked(), 2);
    EXPECT_EQ(Stored("1").size(), 1);

    Keys({"1"});
    User.Expect("Delete this time card?", AnswerYes);
    Click(window, "btnDelete");
    EXPECT_EQ(card.RecordCount(), 0);
    EXPECT_EQ(clsPRTimeCardDetail().RecordCount(), 0);

    User.Expect("That employee is inactive.");
    Keys({"3"});
    User.Expect("That employee is not on file.");
    Keys({"9"});
}

// What others do while the clerk types costs him no hours, and pays nobody twice.
TEST_F(PayrollWindowsTest, HoursSurviveWhatOthersDoMeanwhile) {
    const auto save = [](int process, double hours, int check = 0) {
        clsPRTimeCardHeader card;
        if (!card.Read("=", "1")) card.Employee = "1";
        card.Process = process;
        card.Check = check;
        SetEntered(card);
        card.Detail().clear();
        clsPRTimeCardDetail& line = card.Detail.Add();
        line.Account = 60100;
        line.RegularHours = hours;
        EXPECT_TRUE(card.Save());
    };
    frmPRTimeCard& window = OpenWindow<frmPRTimeCard>();
    Click(window, "fldEmployee");
    const auto type = [] { Keys({"1", "1", "", "60100", "8"}); };

    type(); // two begin the same card
    save(1, 40);
    User.Expect("has just entered for this employee?", AnswerNo);
    Click(window, "btnSave");
    EXPECT_EQ(Stored("1"), QStringList{"|||60100|40.00|0.00|0.00||"});
    User.Expect("has just entered for this employee?", AnswerYes);
    Click(window, "btnSave");
    EXPECT_EQ(Stored("1"), QStringList{"||L|60100|8.00|0.00|0.00||"});

    Keys({"1", "2"}); // a payroll takes it
    CompanyDatabase().Execute(R"(UPDATE "PR Time card header" SET Process = 5)");
    Click(window, "btnSave");
    clsPRTimeCardHeader card;
    ASSERT_TRUE(card.Read("=", "1", 1));
    EXPECT_EQ(card.WeeksWorked(), 2);
    EXPECT_EQ(card.RecordCount(), 1);

    Keys({"1", "3"}); // another user deletes it
    ASSERT_TRUE(card.Delete());
    Click(window, "btnSave");
    EXPECT_EQ(Stored("1").size(), 1);

    Keys({"1", "4"}); // it is paid
    CompanyDatabase().Execute(R"(UPDATE "PR Time card header" SET Process = 5, "Check" = 900)");
    for (const char* button : {"btnSave", "btnDelete"}) {
        if (qstrcmp(button, "btnDelete") == 0) User.Expect("Delete this time card?", AnswerYes);
        User.Expect("This time card has already been paid.");
        Click(window, button);
    }
    EXPECT_EQ(card.RecordCount(), 1);
    User.Expect("Cancel this entry?", AnswerYes);
    Click(window, "btnCancel");

    type(); // the employee goes
    CompanyDatabase().Execute(R"(UPDATE "PR Employees" SET Type = 'I')");
    User.Expect("This employee is now inactive");
    Click(window, "btnSave");
    EXPECT_EQ(card.RecordCount(), 1);
    ASSERT_TRUE(clsPREmployee().Delete("1"));
    User.Expect("This employee has been deleted.");
    Click(window, "btnSave");
    EXPECT_EQ(card.RecordCount(), 1);
}

TEST_F(PayrollWindowsTest, LinesThatCannotBeStored) {
    frmPRTimeCard& window = OpenWindow<frmPRTimeCard>();
    Click(window, "fldEmployee");
    Keys({"1", "1", "100", ""});
    User.Expect("You have entered a job.  Please enter a category or delete the Job.");
    Press(Qt::Key_Down);
    Keys({"6100", ""});
    User.Expect("Please enter regular, overtime, or premium hours.");
    Press(Qt::Key_Down);
    Keys({"8"});
    Press(Qt::Key_Down);
    Click(window, "btnSave");
    EXPECT_EQ(Stored("1").size(), 1);
}

TEST_F(PayrollWindowsTest, WhoTypesACraftInVainIsToldWhatToTick) {
    clsPRTimeCardHeader card;
    card.Employee = "1";
    card.Detail.Add().RegularHours = 40;
    ASSERT_TRUE(card.Save());
    frmPRTimeCard& window = OpenWindow<frmPRTimeCard>();
    Click(window, "fldEmployee");
    Keys({"1"});
    auto& lines = Find<EntryGrid>(window, "gridPR");
    const auto typeCraft = [&lines] {
        const QModelIndex cell = lines.model()->index(0, lines.FindColumn("Craft")->Index());
        QTest::mouseClick(lines.viewport(), Qt::LeftButton, {}, lines.visualRect(cell).center());
        Type("M");
        return cell.data().toString() + Find<QLineEdit>(lines, "cell").text();
    };
    User.Expect(
        "Ann Hill is not paid by craft.\nTo enter craft, day or premium hours, tick \"Variable rate\"");
    EXPECT_EQ(typeCraft(), "");
    CompanyDatabase().Execute(R"(UPDATE "PR Employees" SET "Variable rate" = 1)");
    EXPECT_EQ(typeCraft(), "M");
    User.Expect("Cancel this entry?", AnswerYes);
    Click(window, "btnCancel");
}

TEST_F(PayrollWindowsTest, PayItemsKeepWhatTheWindowDoesNotShow) {
    clsPRDeduction item;
    item.Deduction = "7";
    item.Name = "Union dues";
    item.Func = "MD";
    item.Frequency = "EP";
    item.Method = "P";
    item.Reset = "A";
    item.Amount = 2.125;
    item.CreditAccount = 20500;
    item.Taxable = Taxes::All;
    item.CraftParse = "MASN";
    item.PostJob = "100";
    ASSERT_TRUE(item.Save());

    frmPRDeduction& window = OpenWindow<frmPRDeduction>();
    Click(window, "fldCode");
    Keys({"7"});
    EXPECT_EQ(Shown(window, "fldAmount"), QStringLiteral("2.125%"));
    EXPECT_EQ(Shown(window, "cmbCreditName"), QStringLiteral("Union dues"));
    EXPECT_FALSE(Find(window, "cmbDebit").isEnabled());
    Picture(window, "deduction");
    TypeIn(window, "fldAmount", "3");
    Click(window, "btnSave");
    ASSERT_TRUE(item.Read("=", "7"));
    EXPECT_EQ(item.Amount(), 3);
    EXPECT_EQ(item.CraftParse(), QStringLiteral("MASN"));
    EXPECT_EQ(item.PostJob().trimmed(), QStringLiteral("100"));

    // What has become a 401(k) withholding has neither account nor box.
    Keys({"7"});
    Find(window, "cmbFunction").setFocus();
    Type("4");
    EXPECT_EQ(Shown(window, "optTaxable1"), QStringLiteral("Yes"));
    EXPECT_FALSE(Find(window, "cmbCredit").isEnabled());
    Click(window, "btnSave");
    ASSERT_TRUE(item.Read("=", "7"));
    EXPECT_EQ(item.AddTaxBits(), Taxes::x401k);
    EXPECT_EQ(item.CreditAccount(), 0);
    EXPECT_EQ(item.TaxBits(), 0);
}

TEST_F(PayrollWindowsTest, AFunctionPickedByMistakeLeavesTheTaxesAsTheyWereChosen) {
    frmPRDeduction& window = OpenWindow<frmPRDeduction>();
    auto& functions = Find<QComboBox>(window, "cmbFunction");
    const auto choose = [&](const char* function) {
        functions.setCurrentText(QString::fromLatin1(function));
        functions.activated(functions.currentIndex());
    };
    Click(window, "fldCode");
    Keys({"9", "Bonus"});
    for (const char* chosen : {"optTaxable0", "optTaxable1", "optTaxable2"}) {
        Click(window, chosen);
        choose("Employer's contribution");
        EXPECT_EQ(Shown(window, "optTaxable1"), u"Yes");
        choose("Miscellaneous pay");
        EXPECT_EQ(Shown(window, chosen), u"Yes") << chosen;
    }
    User.Expect("Cancel this entry?", AnswerYes);
    Click(window, "btnCancel");

    clsPRDeduction stored;
    stored.Deduction = "8";
    stored.Name = "Bonus";
    stored.Func = "EC";
    ASSERT_TRUE(stored.Save());
    Keys({"8"});
    choose("Miscellaneous pay");
    EXPECT_EQ(Shown(window, "optTaxable0"), u"Yes");
}

TEST_F(PayrollWindowsTest, AnItemWithoutFunctionIsSavedOnlyWithOne) {
    clsPRDeduction item;
    item.Deduction = "7";
    item.Name = "Cafeteria";
    item.Frequency = "EP";
    item.Method = "P";
    item.Reset = "E";
    item.Amount = 2;
    item.CreditAccount = 20500;
    item.DebitAccount = 60100;
    ASSERT_TRUE(item.Save());
    frmPRDeduction& window = OpenWindow<frmPRDeduction>();
    auto& functions = Find<QComboBox>(window, "cmbFunction");
    Click(window, "fldCode");
    Keys({"7", "", ""}); // passing through
    EXPECT_EQ(functions.currentText(), QString());
    Picture(window, "deduction-without-function");
    TypeIn(window, "fldAmount", "3");
    User.Expect("Please choose a function (deduction, pay, contribution) for this item before saving.");
    Click(window, "btnSave");
    EXPECT_EQ(Focus(), &functions);
    Type("m");
    EXPECT_EQ(functions.currentText(), u"Miscellaneous deduction");
    Click(window, "btnSave");
    ASSERT_TRUE(item.Read("=", "7"));
    EXPECT_EQ(item.Func(), u"MD");
    EXPECT_EQ(item.TaxBits(), Taxes::All);
    EXPECT_EQ(item.CreditAccount(), 20500);
    EXPECT_EQ(item.DebitAccount(), 0);
}

TEST_F(PayrollWindowsTest, LocalWithholdingStaysWithTheItemsThatHaveIt) {
    for (const auto& [code, tax] : {std::pair("7", Taxes::Local), {"8", Taxes::FICA}}) {
        clsPRDeduction item;
        item.AddNew();
        item.Deduction = code;
        item.Name = "City";
        item.Func = "MD";
        item.AddTax = tax;
        ASSERT_TRUE(item.Save());
    }
    frmPRDeduction& window = OpenWindow<frmPRDeduction>();
    const auto& functions = Find<QComboBox>(window, "cmbFunction");
    for (const auto& [code, shown, offered] : {std::tuple("7", u"Local withholding", 9),
                                               {"8", u"Added FICA withholding", 8},
                                               {"7", u"Local withholding", 9}}) {
        Click(window, "fldCode");
        Keys({code});
        EXPECT_EQ(functions.currentText(), shown);
        EXPECT_EQ(functions.count(), offered);
        Click(window, "btnCancel");
    }
}

TEST_F(PayrollWindowsTest, ANewPayItemIsCheckedAndDeleted) {
    frmPRDeduction& window = OpenWindow<frmPRDeduction>();
    Click(window, "fldCode");
    Keys({"8", "Tools"});
    EXPECT_EQ(Shown(window, "optTaxable0"), QStringLiteral("Yes"));
    User.Expect("Please enter an amount for this miscellaneous deduction before saving it.");
    Click(window, "btnSave");
    Type("12.5");
    User.Expect("Please enter a credit account for this miscellaneous deduction before saving.");
    Click(window, "btnSave");
    EXPECT_EQ(Shown(window, "fldAmount"), QStringLiteral("$12.50"));
    Picture(window, "deduction-new");
    Keys({"20500"});
    Find<QTabWidget>(window, "").setCurrentIndex(1);
    Picture(window, "deduction-limits");
    TypeIn(window, "fldStarting", "100");
    User.Expect(
        "The ending gross pay amount ($0.00) can't be less than the starting gross pay amount ($100.00).");
    Click(window, "btnSave");
    TypeIn(window, "fldStarting", "0");
    Click(window, "btnSave");
    clsPRDeduction item;
    ASSERT_TRUE(item.Read("=", "8"));
    EXPECT_EQ(item.TaxBits(), Taxes::All);
    item.AssignDeduction(QStringLiteral("1"), {QStringLiteral("8")});

    Keys({"8"});
    User.Expect("This miscellaneous deduction has been assigned to one or more employees, but not used.",
                AnswerYes);
    Click(window, "btnDelete");
    EXPECT_FALSE(item.Read("=", "8"));
    EXPECT_EQ(clsPRDeductionAssignment().RecordCount(), 0);

    // A payroll has been calculated with it; later it is history.
    ASSERT_TRUE(item.Save());
    clsPRHistory run;
    ASSERT_TRUE(run.Save());
    clsPRTimeCardHeader card;
    card.Employee = "1";
    card.Process = run.Process();
    ASSERT_TRUE(card.Save());
    clsPRDeductionDetail taken;
    taken.Employee = "1";
    taken.Process = run.Process();
    taken.Deduction = "8";
    ASSERT_TRUE(taken.Save());
    Keys({"8"});
    User.Expect("Please print and confirm them with 'Print Checks' first.");
    Click(window, "btnDelete");
    run.StartingCheck = 1001;
    ASSERT_TRUE(run.Save());
    User.Expect("Payroll reports will show its code in place of its name.", AnswerYes);
    Click(window, "btnDelete");
    EXPECT_FALSE(item.Read("=", "8"));
}

TEST_F(PayrollWindowsTest, ACutoffThatCannotDoWhatWasTypedIsAskedAbout) {
    frmPRDeduction& window = OpenWindow<frmPRDeduction>();
    const auto choose = [&](const char* list, const char* text) {
        auto& box = Find<QComboBox>(window, list);
        box.setCurrentText(QString::fromLatin1(text));
        box.activated(box.currentIndex());
    };
    const auto save = [&](const char* question) {
        if (question) User.Expect(QString::fromUtf8(question), AnswerYes);
        Click(window, "btnSave");
        EXPECT_FALSE(Find(window, "fldAmount").isEnabled()) << "it is saved";
    };
    const struct {
        const char *Code, *Method, *Amount, *Cutoff, *Reset, *Question;
    } cases[] = {
        {"LOAN", "Flat amount", "50", "1000", "reset every period",
         "$50.00 is due with every check, without end: the cutoff of $1,000.00 starts anew each time."},
        {"LOAN", "Flat amount", "60", "1000", "never reset", nullptr},
        {"LOAN", "Flat amount", "60", "40", "never reset", nullptr}, // the last of it
        {"HEALTH", "Flat amount", "170", "0", "reset every month",
         "answer No and enter $170.00 as the cutoff too."},
        {"HEALTH", "Flat amount", "170", "0", "reset every month", nullptr}, // as it is on file
        {"HEALTH", "Flat amount", "175", "0", "reset every month", nullptr},
        {"HEALTH", "Flat amount", "175", "175", "reset every month", nullptr},
        {"HEALTH", "Flat amount", "185", "175", "reset every month", "Only $175.00 is due, not $185.00"},
        {"DUES", "Flat amount", "11.25", "45", "reset every month", nullptr},
        {"COURT", "Percentage", "25", "100", "reset every period", nullptr},
    };
    for (const auto& [code, method, amount, cutoff, reset, question] : cases) {
        TypeIn(window, "fldCode", QString::fromLatin1(code));
        Press(Qt::Key_Tab);
        TypeIn(window, "fldDescription", QString::fromLatin1(code));
        choose("cmbMethod", method);
        TypeIn(window, "fldAmount", QString::fromLatin1(amount));
        TypeIn(window, "fldCutoff", QString::fromLatin1(cutoff));
        choose("cmbReset", reset);
        TypeIn(window, "cmbCredit", "20500");
        save(question);
    }

    // For one that is never reset counts what was taken before, also for somebody who has paid back his own loan.
    clsPRHistory run;
    run.PostDate = QDate(2010, 3, 5);
    run.StartingCheck = 900;
    ASSERT_TRUE(run.Save());
    for (const char* employee : {"1", "3"}) {
        clsPRDeduction().AssignDeduction(QString::fromLatin1(employee), {QStringLiteral("LOAN")});
        clsPRTimeCardHeader card;
        card.Employee = employee;
        card.Process = run.Process();
        card.Check = 1000 + run.Process();
        ASSERT_TRUE(card.Save());
        clsPRDeductionDetail taken;
        taken.Employee = employee;
        taken.Process = run.Process();
        taken.Deduction = "LOAN";
        taken.Amount[0] = 500_usd;
        ASSERT_TRUE(taken.Save());
    }
    const auto open = [&](const char* cutoff) {
        TypeIn(window, "fldCode", "LOAN");
        Press(Qt::Key_Tab);
        TypeIn(window, "fldCutoff", QString::fromLatin1(cutoff));
    };
    open("40");
    save(nullptr);
    open("700");
    User.Expect("They count towards the cutoff of $700.00.\n\nAnn Hill: $500.00\n\nIf not", AnswerNo);
    Click(window, "btnSave");
    EXPECT_EQ(Focus()->objectName(), u"fldCutoff");
    save("Were these amounts withheld for the same loan or garnishment?");
    open("700");
    choose("cmbFunction", "Miscellaneous pay");
    choose("cmbFunction", "Miscellaneous deduction");
    TypeIn(window, "cmbCredit", "20500");
    save(nullptr);
}

TEST_F(PayrollWindowsTest, AChangedTaxabilityAsksFromWhichChecksOnItHolds) {
    clsPRDeduction item;
    Deduct(item, "Health insurance", "EP");
    for (const int month : {2, 3}) {
        clsPRTimeCardHeader card;
        card.Employee = "1";
        card.Process = month;
        card.Check = 1000 + month;
        card.CheckDate = QDate(2010, month, 15);
        ASSERT_TRUE(card.Save());
        clsPRDeductionDetail taken;
        taken.Begin(card, item);
        ASSERT_TRUE(taken.Save());
    }
    frmPRDeduction& window = OpenWindow<frmPRDeduction>();
    const auto change = [&](const char* option, const std::function<void(Window&)>& answer) {
        TypeIn(window, "fldCode", "H");
        Press(Qt::Key_Tab);
        Click(window, option);
        WhenOpens<Window>(answer);
        Click(window, "btnSave");
    };
    const auto expect = [&](int february, int march) {
        clsPRDeductionDetail taken;
        ASSERT_TRUE(taken.Read("=", "1", 2, "H"));
        EXPECT_EQ(taken.WagesTaxable() & Taxes::All, february);
        ASSERT_TRUE(taken.Read("=", "1", 3, "H"));
        EXPECT_EQ(taken.WagesTaxable() & Taxes::All, march);
        EXPECT_EQ(taken.Taxable(), Taxes::All) << "a void takes back what was posted";
    };
    change("optTaxable1", [](Window& question) {
        Picture(question, "taxable-since");
        Click(question, "btnOK");
    });
    expect(Taxes::All, Taxes::All);
    ASSERT_TRUE(item.Read("=", "H"));
    EXPECT_EQ(item.TaxBits(), 0);

    change("optTaxable0", [](Window& question) { Click(question, "btnCancel"); });
    ASSERT_TRUE(item.Read("=", "H"));
    EXPECT_EQ(item.TaxBits(), 0);
    Click(window, "optTaxable2");
    WhenOpens<Window>([this](Window& question) {
        TypeIn(question, "fldSince", "04/01/2010");
        User.Expect("Please enter a date from 01/01/2009 to 03/15/2010");
        Click(question, "btnOK");
        TypeIn(question, "fldSince", "03/01/2010");
        Click(question, "btnOK");
    });
    Click(window, "btnSave");
    expect(Taxes::All, Taxes::FICA | Taxes::Medicare);
}

TEST_F(PayrollWindowsTest, WhatIsLeftOfAnItemForOnePeriodCanBeEnded) {
    clsPRDeduction item;
    Deduct(item, "Uniform", "OP");
    frmPRDeduction& window = OpenWindow<frmPRDeduction>();
    TypeIn(window, "fldCode", "H");
    Press(Qt::Key_Tab);
    EXPECT_EQ(Shown(window, "cmbFrequency"), u"This period only, for the rest");
    Picture(window, "deduction-rest");
    Find(window, "cmbFrequency").setFocus();
    Press(Qt::Key_S);
    Press(Qt::Key_Tab);
    Click(window, "btnSave");
    ASSERT_TRUE(item.Read("=", "H"));
    EXPECT_EQ(item.Frequency(), u"SA");
}
