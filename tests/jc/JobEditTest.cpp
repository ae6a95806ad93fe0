/*
 * Tests the editing of a job on its nested levels: JobEdit holds the job and its categories,
 * DetailEdit the costs of one category, and PaymentEdit the payments of one cost. Each level hands
 * its changes up with its own Save, innermost first, and only JobEdit::Save brings them into the
 * company; leaving a level without Save drops them. Several tests post straight to the company
 * while the job is open, to check that saving joins both sides. Expected messages are announced
 * before the call that raises them.
 */
#include "jc/JobEdit.h"

#include "gl/clsGLPosting.h"
#include "jc/JobCost.h"
#include "shared/clsLock.h"

namespace {

// Job 200, category 100, detail M / ACE / 1 of 400.00; the job is open.
class JobEditTest : public JobCostTest {
protected:
    JobEditTest() {
        // Posted before the job is opened, so the edit starts with this cost already in it.
        Post("100", "M", "ACE", "1", 400_usd);
        EXPECT_TRUE(Edit.Open(QStringLiteral("200")));
    }
    // Stores a new row, for which the bookmark is 0. The bookmark returned tests false when the
    // row was refused.
    static Bookmark AddDetail(DetailEdit& details, const char* costClass, const char* vendor,
                              const char* invoice, Money amount) {
        details.Detail.AddNew();
        details.Detail.Class = costClass;
        details.Detail.Vendor = vendor;
        details.Detail.Invoice = invoice;
        details.Detail.Amount = amount;
        return details.Store(0);
    }
    static Bookmark Pay(PaymentEdit& payments, int check, Money amount) {
        payments.Payment.AddNew();
        payments.Payment.Check = check;
        payments.Payment.Amount = amount;
        return payments.Store(0);
    }
    static Bookmark AddCategory(JobEdit& edit, const char* number, Money budget) {
        edit.Category.AddNew();
        edit.Category.Category = number;
        edit.Category.Budget = budget;
        return edit.StoreCategory(0);
    }
    // What the user does in the detail window, up to its Save.
    void EnterDetails() {
        DetailEdit details(Edit, QStringLiteral("100"));
        EXPECT_EQ(details.Caption(), u"Job 200 - House, Category 100 - Framing");
        ASSERT_TRUE(details.FirstDetail());
        details.Detail.Amount = 450_usd;
        ASSERT_TRUE(details.Store(details.Detail.BookMark()));
        const Bookmark bob = AddDetail(details, "L", "BOB", "2", 100_usd);
        PaymentEdit payments(details, bob);
        EXPECT_TRUE(Pay(payments, 55, 100_usd));
        // Has to come before details.Save(), which passes the payments on together with the costs.
        // Category 100 then costs 450 + 100 = 550.00.
        EXPECT_TRUE(payments.Save());
        details.Save();
        ASSERT_TRUE(Edit.FirstCategory());
        EXPECT_EQ(Edit.Category.Actual(), 550_usd);
    }

    JobEdit Edit;
};

} // namespace

TEST_F(JobEditTest, CancellingTheJobUndoesAllLevelsButNotWhatOthersSaved) {
    EnterDetails();
    EXPECT_TRUE(Edit.ChangesInDetail);
    // Written to the company by way of another table while the job is open. Close must take back
    // the edit's own changes and leave this posting in place.
    clsGLPosting posting;
    posting.Account = 52000;
    posting.Amount = 10_usd;
    ASSERT_TRUE(posting.Save());
    Edit.Close();
    EXPECT_EQ(Actual(), 400_usd);
    EXPECT_EQ(clsJCDetail().RecordCount(), 1);
    EXPECT_EQ(clsJCPayment().RecordCount(), 0);
    EXPECT_EQ(posting.RecordCount(), 1);
    EXPECT_EQ(clsLock().RecordCount(), 0);

    ASSERT_TRUE(Edit.Open(QStringLiteral("200")));
    // Works a second time only because Close put the cost back to 400.00 and removed BOB's row;
    // otherwise the new row would meet its own keys.
    EnterDetails();
    ASSERT_TRUE(Edit.Save());
    EXPECT_EQ(Actual(), 550_usd);
    EXPECT_EQ(clsJCDetail().RecordCount(), 2);
    EXPECT_EQ(clsJCPayment().RecordCount(), 1);
    EXPECT_EQ(clsLock().RecordCount(), 0);
}

TEST_F(JobEditTest, WhatPayablesPostedKeepsItsKeysAndStays) {
    // The rows below are changed in the company itself, so the job is closed first and opened
    // again once they are marked read-only.
    Edit.Close();
    clsJCDetail posted;
    ASSERT_TRUE(posted.Read("=", "200", "100", "M", "ACE", "1"));
    posted.ReadOnly = true;
    posted.Save();
    clsJCPayment check;
    check.SetDetail(posted);
    check.Check = -1; // of older books
    check.Amount = 100_usd;
    check.ReadOnly = true;
    check.Save();
    ASSERT_TRUE(Edit.Open(QStringLiteral("200")));
    DetailEdit details(Edit, QStringLiteral("100"));
    ASSERT_TRUE(details.FirstDetail());
    const Bookmark row = details.Detail.BookMark();
    User.Expect(QStringLiteral("You cannot edit this column."));
    EXPECT_FALSE(details.MayChangeKey(row));
    User.Expect(QStringLiteral("You cannot delete it here."));
    EXPECT_FALSE(details.Remove(row));
    User.Expect(QStringLiteral("You cannot edit it here."));
    // The keys are those of the posted row. Being read-only, it gives a different message from the
    // one for a row of the user's own, tried below with invoice 2.
    EXPECT_FALSE(AddDetail(details, "M", "ACE", "1", 1_usd)); // would take its place
    const Bookmark own = AddDetail(details, "M", "ACE", "2", 5_usd);
    User.Expect(QStringLiteral("are already in the list."));
    EXPECT_FALSE(AddDetail(details, "M", "ACE", "2", 9_usd));
    ASSERT_TRUE(details.Detail.GoTo(own));
    // Changing the keys of an existing row to those of the posted one is refused just like adding
    // such a row.
    details.Detail.Invoice = "1";
    User.Expect(QStringLiteral("You cannot edit it here."));
    EXPECT_FALSE(details.Store(own));
    ASSERT_TRUE(details.Detail.GoTo(row));
    details.Detail.Amount = 420_usd; // the amount may change
    EXPECT_TRUE(details.Store(row));

    PaymentEdit payments(details, row);
    ASSERT_TRUE(payments.FirstPayment());
    const Bookmark paid = payments.Payment.BookMark();
    User.Expect(QStringLiteral("You cannot delete it here."));
    EXPECT_FALSE(payments.Remove(paid));
    User.Expect(QStringLiteral("You cannot change the check number here."));
    // Check -1 belongs to the read-only payment, so entering it again would replace that payment.
    EXPECT_FALSE(Pay(payments, -1, 1_usd));
}

TEST_F(JobEditTest, APaymentIsEnteredOnceAndNeverExceedsTheInvoice) {
    DetailEdit details(Edit, QStringLiteral("100"));
    ASSERT_TRUE(details.FirstDetail());
    const Bookmark invoice = details.Detail.BookMark();
    {
        PaymentEdit payments(details, invoice);
        Pay(payments, 300, 350_usd);
        User.Expect(QStringLiteral("That check number is already in the list."));
        EXPECT_FALSE(Pay(payments, 300, 50_usd));
        Pay(payments, 100, 60_usd);
        // 350 + 60 = 410.00. The limit is checked on Save, not when a payment is stored, so both
        // rows stay in the list for correction.
        User.Expect(QStringLiteral("Your payments ($410.00) exceed the invoice amount ($400.00)."));
        EXPECT_FALSE(payments.Save());
        payments.Payment.Check = 300;
        User.Expect(QStringLiteral("That check number is already in the list."));
        EXPECT_FALSE(payments.Store(payments.Payment.BookMark()));
    }
    // The block ended without a successful Save, so none of its payments reached the detail.
    EXPECT_EQ(details.TotalPayments(invoice), 0_usd); // cancelled

    PaymentEdit credit(details, AddDetail(details, "M", "ACE", "9", -100_usd));
    Pay(credit, 400, -60_usd);
    Pay(credit, 401, -50_usd);
    // For a credit the limit applies to the size of the amount: -60 - 50 = -110.00 goes beyond
    // -100.00. With either payment removed, the rest fits.
    User.Expect(QStringLiteral("exceed the invoice amount (-$100.00)"));
    EXPECT_FALSE(credit.Save());
    ASSERT_TRUE(credit.FirstPayment());
    EXPECT_TRUE(credit.Remove(credit.Payment.BookMark()));
    EXPECT_TRUE(credit.Save());
}

TEST_F(JobEditTest, ACategoryNumberTypedAnewShowsWhatWasPostedToItMeanwhile) {
    Post("300", "S", "CAL", "1", 75_usd); // creates it in the company
    User.Expect(QStringLiteral("That category number is already assigned."));
    EXPECT_FALSE(AddCategory(Edit, "100", 1_usd));
    // The open job has no category 300 yet, so this cost can only come from what was posted to the
    // company.
    EXPECT_EQ(Edit.CostsUnder(QStringLiteral("300"), 0), 75_usd);
    const Bookmark row = AddCategory(Edit, "300", 500_usd);
    ASSERT_TRUE(row);
    EXPECT_EQ(Edit.Category.Actual(), 75_usd);
    EXPECT_EQ(Edit.TotalBudget(), 500_usd);
    // Counts 450.00 for this row in place of its stored 500.00, which gives the total while a
    // budget is being changed. Category 100 was created without a budget and adds nothing.
    EXPECT_EQ(Edit.TotalBudget(row, 450_usd), 450_usd);
    ASSERT_TRUE(Edit.Save());
    EXPECT_EQ(Actual("300"), 75_usd);
    EXPECT_EQ(clsJCJob().RecordCount(), 1);
}

TEST_F(JobEditTest, WhatIsPostedWhileAJobIsOpenShowsInItsCostsAndStays) {
    Post("100", "S", "CAL", "1", 75_usd);
    clsJCJob billed;
    ASSERT_TRUE(billed.Read("=", "200"));
    // Edit.Job was read before these two totals were raised. Saving the job must keep the 50.00
    // and 70.00 and not write back its older values.
    billed.BilledFromTM.Add(50_usd);
    billed.RemovedInvoices.Add(70_usd);
    billed.Save();
    {
        // Opening the details is enough to see the cost posted since the job was opened.
        DetailEdit details(Edit, QStringLiteral("100"));
        ASSERT_TRUE(details.Detail.Read("=", "200", "100", "S", "CAL", "1"));
    }
    clsJCJob information(Edit.Session.Data()); // as the window for it works
    // Copies the whole job there and back, older totals included, so that SaveInformation gets
    // every field and not just changed ones.
    information.Assign(Edit.Job);
    Edit.Job.Assign(information);
    Edit.SaveInformation();
    ASSERT_TRUE(Edit.Save());
    EXPECT_EQ(Actual(), 475_usd);
    ASSERT_TRUE(billed.Read("=", "200"));
    EXPECT_EQ(billed.BilledFromTM(), 50_usd);
    EXPECT_EQ(billed.RemovedInvoices(), 70_usd);
}

TEST_F(JobEditTest, CategoriesTakeTheJobsAccountOnlyWhenItIsANewOne) {
    const auto account = [this] { return Edit.FirstCategory() ? Edit.Category.Account() : 0; };
    ASSERT_TRUE(Edit.FirstCategory());
    Edit.Category.Account = 41000;
    ASSERT_TRUE(Edit.StoreCategory(Edit.Category.BookMark()));
    Edit.Job.Project = "7";
    Edit.SaveInformation();
    // Only the project was changed on the job, so the category keeps the account of its own. Once
    // the job's account changes from 52000 to 42000, the category takes it over.
    EXPECT_EQ(account(), 41000);
    // Numbers are stored right-aligned in six places, here five spaces and the 7.
    EXPECT_EQ(Edit.Category.Project(), u"     7");
    Edit.Job.Account = 42000;
    Edit.SaveInformation();
    EXPECT_EQ(account(), 42000);
}

TEST_F(JobEditTest, ANewJobJoinsTheOneThatAPostingCreatedMeanwhile) {
    ASSERT_TRUE(Edit.Open(QStringLiteral("ab1")));
    Edit.Job.Name = "Barn";
    ASSERT_TRUE(AddCategory(Edit, "10", 100_usd));
    // Creates job AB1 and its category 10 in the company, although the edit holds a new job of
    // that number. Saving has to join the two: budget and name from the edit, the 30.00 from the
    // posting.
    Post("10", "M", "ACE", "1", 30_usd, "AB1");
    ASSERT_TRUE(Edit.Save());
    clsJCCategory category;
    ASSERT_TRUE(category.Read("=", "AB1", "10"));
    EXPECT_EQ(category.Budget(), 100_usd);
    EXPECT_EQ(category.Actual(), 30_usd);
    clsJCJob job;
    ASSERT_TRUE(job.Read("=", "AB1"));
    EXPECT_EQ(job.Name(), u"Barn");
}

TEST_F(JobEditTest, ANewJobIsSavedWithItsCategoriesUnderTheNumberItHasThen) {
    ASSERT_TRUE(Edit.Open(QStringLiteral("ab1")));
    EXPECT_TRUE(Edit.IsNew());
    ASSERT_TRUE(AddCategory(Edit, "10", 100_usd));
    // A new job that was not saved yet is renumbered, not dropped: category 10 moves along to AB2,
    // and nothing is left under AB1.
    ASSERT_TRUE(Edit.Open(QStringLiteral("ab2"))); // corrected
    Edit.Job.Name = "Barn";
    Edit.Job.Project = "7";
    Edit.Job.City = "Salem";
    Edit.Job.State = "OR";
    Edit.SaveInformation(); // no account: the categories keep theirs
    EXPECT_TRUE(Edit.SetAllComplete());
    // Returns whether anything changed, so the second call, with all categories complete, gives
    // false.
    EXPECT_FALSE(Edit.SetAllComplete());
    ASSERT_TRUE(Edit.Save());
    clsJCCategory category;
    ASSERT_TRUE(category.Read("=", "AB2", "10"));
    EXPECT_EQ(category.Project(), u"     7");
    EXPECT_EQ(category.PercentComplete(), 1);
    clsJCJob job;
    EXPECT_FALSE(job.Read("=", "AB1"));
    ASSERT_TRUE(job.Read("=", "AB2"));
    EXPECT_EQ(job.CityStateZip(), u"Salem, OR ");
}

TEST_F(JobEditTest, AJobIsDeletedWholeUnlessACostCameMeanwhile) {
    Post("100", "S", "CAL", "1", 75_usd);
    // The cost came after the job was opened, so the user has not seen it. Delete refuses and
    // keeps the job open; after reopening, the cost is known and is deleted with the rest.
    User.Expect(QStringLiteral("JC Detail 200 / 100 / S / CAL / 1 was added."));
    EXPECT_FALSE(Edit.Delete());
    EXPECT_EQ(Edit.Job.Job(), u"   200");
    EXPECT_TRUE(Edit.FirstCategory()); // still open
    Edit.Close();
    ASSERT_TRUE(Edit.Open(QStringLiteral("200")));
    EXPECT_TRUE(Edit.Delete());
    EXPECT_EQ(clsJCJob().RecordCount() + clsJCDetail().RecordCount(), 0);
}

TEST_F(JobEditTest, OneUserAtATimeEditsAJob) {
    Session().User = QStringLiteral("BEN");
    JobEdit other;
    QString reason;
    EXPECT_FALSE(other.Open(QStringLiteral("200"), &reason));
    EXPECT_TRUE(reason.contains(QStringLiteral("ANN")));
    // Set back before Edit goes out of scope, so that it ends under the user who opened it.
    Session().User = QStringLiteral("ANN");
}

TEST_F(JobEditTest, ChangesOfCostsThatWereBilledAreTold) {
    Edit.Close();
    for (const char* invoice : {"2", "3", "4"}) Post("100", "M", "ACE", invoice, 100_usd);
    clsJCDetail cost;
    for (clsJCDetail& each : Each(cost)) {
        each.Billed = true;
        each.Save();
    }
    ASSERT_TRUE(Edit.Open(QStringLiteral("200")));
    DetailEdit details(Edit, QStringLiteral("100"));
    const auto change = [&](const char* invoice, const std::function<void(clsJCDetail&)>& work) {
        // ASSERT_TRUE needs a function without a return value, which this lambda is.
        ASSERT_TRUE(details.Detail.Read("=", "200", "100", "M", "ACE", invoice));
        work(details.Detail);
        ASSERT_TRUE(details.Store(details.Detail.BookMark()));
    };
    change("1", [](clsJCDetail& detail) { detail.Amount = 450_usd; });
    change("2", [](clsJCDetail& detail) { detail.Invoice = "2A"; });
    change("3", [](clsJCDetail& detail) {
        detail.Amount = 150_usd;
        detail.Billed = false; // it is billed anew
    });
    ASSERT_TRUE(details.Detail.Read("=", "200", "100", "M", "ACE", "4"));
    ASSERT_TRUE(details.Remove(details.Detail.BookMark()));
    details.Save();
    // Invoice 1 rose from 400 to 450, which makes +$50.00, and removing invoice 4 makes -$100.00.
    // Invoice 2 got only a new number and invoice 3 is no longer marked as billed, so neither is
    // told. The text from the heading to the closing blank line leaves no room for further
    // entries.
    User.Expect(
        "already billed to the customer:\n\nJob 200, category 100, class M: +$50.00\nJob 200, category "
        "100, class M: -$100.00\n\n");
    EXPECT_TRUE(Edit.Save());
}
