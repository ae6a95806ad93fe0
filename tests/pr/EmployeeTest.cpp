#include "Company.h"
#include "pr/clsPREmployee.h"

namespace {

class Employees : public CompanyTest {
protected:
    void Add(const QString& code, const QString& last, const QString& ssn) {
        clsPREmployee employee;
        employee.AddNew();
        employee.Employee = code;
        employee.FirstName = "Ann";
        employee.LastName = last;
        employee.SSN = ssn;
        employee.EmployeeType = "H";
        employee.WorkingState = "IL";
        clsPRStateExemptions& entry = employee.StateExemptions.Add();
        entry.State = "IL";
        entry.Status = "S";
        entry.Exemptions = 2;
        for (int i = 0; i < 2; ++i) employee.Reviews.Add().ActionDate = QDate(2010, 5, 3);
        ASSERT_TRUE(employee.Save());
    }
};

} // namespace

TEST_F(Employees, TheirStatesAndReviewsAreStoredAndGoWithThem) {
    Add("12", "Smith", "12345");
    Add("13", "Jones", "200-30-4000");
    clsPREmployee employee;
    ASSERT_TRUE(employee.Read("=", "0012"));
    EXPECT_EQ(employee.MaritalStatus(), "S");
    EXPECT_EQ(employee.PersonalExemptions(), 2);
    EXPECT_EQ(employee.FullName(true), "Smith, Ann");

    // The last one taken away is gone for good; what nobody looked at stays.
    employee.StateExemptions().clear();
    ASSERT_TRUE(employee.Save());
    clsPREmployee again;
    ASSERT_TRUE(again.Read("=", "12"));
    EXPECT_TRUE(again.StateExemptions().empty());
    EXPECT_EQ(again.Reviews().size(), 2u);

    ASSERT_TRUE(again.Delete());
    clsPRReviews reviews;
    EXPECT_FALSE(reviews.Read(">=", "12")); // the one found is another employee's
    EXPECT_TRUE(reviews.Read(">=", "13"));
}

TEST_F(Employees, SocialSecurityNumbers) {
    Add("12", "Smith", "12345");
    QString name;
    clsPREmployee employee;
    EXPECT_TRUE(employee.DuplicateSSN("000-01-2345", "13", name));
    EXPECT_EQ(name, "Ann Smith");
    EXPECT_FALSE(employee.DuplicateSSN("000-01-2345", " 12", name));
    for (const char* valid : {"665-10-1000", "728-10-1000", "750-10-1000", "763-10-1000"})
        EXPECT_TRUE(clsPREmployee::IsValidSSN(valid)) << valid;
    for (const char* invalid : {"", "000-10-1000", "666-10-1000", "729-10-1000", "749-10-1000", "764-10-1000",
                                "900-10-1000", "123-45-6789"})
        EXPECT_FALSE(clsPREmployee::IsValidSSN(invalid)) << invalid;
}

TEST_F(Employees, AnUnknownStateLeavesTheOldOne) {
    clsPREmployee employee;
    employee.State = "IL";
    for (const char* none : {"XX", "", "ca"}) employee.State = none;
    employee.State.SetText("ZZ");
    EXPECT_EQ(employee.State(), "IL");
}
