#include "jc/JobCost.h"

#include "ap/clsAPVendor.h"
#include "ar/clsARInvoice.h"
#include "gl/clsGLPosting.h"
#include "jc/JCLibrary.h"
#include "jc/JobUse.h"
#include "po/clsPOPending.h"
#include "shared/data/Files.h"
#include <QTemporaryDir>

namespace {

class JobCostRecords : public JobCostTest {};

QString Where(const clsJCDetail& detail) {
    return detail.Category().trimmed() + u'/' + detail.Class() + u'/' + detail.Vendor().trimmed();
}

} // namespace

TEST_F(JobCostRecords, ACategorysActualCostFollowsItsDetails) {
    ASSERT_TRUE(Post("100", "M", "ACE", "1", 100_usd));
    EXPECT_EQ(Actual(), 100_usd);
    ASSERT_TRUE(Post("100", "M", "ACE", "1", 80_usd));
    EXPECT_EQ(Actual(), 80_usd);
    ASSERT_TRUE(Post("100", "L", "BOB", "2", 45.25_usd));
    EXPECT_EQ(Actual(), 125.25_usd);

    clsJCDetail detail;
    ASSERT_TRUE(detail.Read("=", "200", "100", "M", "ACE", "1"));
    detail.Amount = 0_usd; // the row's own amount counts, not this one
    EXPECT_TRUE(detail.Delete());
    EXPECT_TRUE(detail.Delete()) << "it is gone";
    EXPECT_EQ(Actual(), 45.25_usd);
}

TEST_F(JobCostRecords, ADetailThatMovesTakesItsWholeAmountAlong) {
    AddCategory("150", "Roof");
    ASSERT_TRUE(Post("100", "M", "ACE", "1", 100_usd));
    clsJCDetail detail;
    ASSERT_TRUE(detail.Read("=", "200", "100", "M", "ACE", "1"));
    detail.Category = "150";
    detail.Amount = 130_usd;
    ASSERT_TRUE(detail.SaveMoved());
    EXPECT_EQ(Actual("100"), 0_usd);
    EXPECT_EQ(Actual("150"), 130_usd);

    detail.Amount.Add(20_usd); // after a save it counts from there
    detail.Save();
    detail.Amount.Add(5_usd);
    detail.Save();
    EXPECT_EQ(Actual("150"), 155_usd);
}

TEST_F(JobCostRecords, PostingsFindTheParentsThatTheyMiss) {
    clsJCPayment payment;
    payment.AddNew();
    payment.Job = "12";
    payment.Category = "ab-1";
    payment.Class = "S";
    payment.Vendor = "smith co";
    payment.Invoice = "000123";
    payment.Check = 55;
    payment.Amount = 70_usd;
    ASSERT_TRUE(payment.Save());
    EXPECT_EQ(Actual("AB1", "12"), 70_usd);

    clsJCDetail detail;
    ASSERT_TRUE(detail.Read("=", "    12", "AB1", "S", "SMITHC", "       123"));
    EXPECT_EQ(detail.Name(), u"unknown");
    EXPECT_EQ(detail.TotalPayments(), 70_usd);
    clsJCCategory category;
    ASSERT_TRUE(category.Read("=", "12", "AB1"));
    EXPECT_EQ(category.Name(), u"unknown category");
    clsJCJob job;
    ASSERT_TRUE(job.Read("=", "12"));
    EXPECT_EQ(job.Name(), u"unknown Job");
    ASSERT_TRUE(job.Delete());
    EXPECT_EQ(payment.RecordCount() + detail.RecordCount() + category.RecordCount("12"), 0);
}

TEST_F(JobCostRecords, ANewRecordOverAnExistingRowLeavesItsTotalsAlone) {
    Post("100", "M", "ACE", "1", 100_usd);
    AddCategory("100", "Frame"); // as an import does
    EXPECT_EQ(Actual(), 100_usd);
    clsJCCategory category;
    category.AddNew();
    category.Job = "200";
    category.Category = "100";
    category.Actual = 5_usd;
    ASSERT_TRUE(category.Save());
    EXPECT_EQ(Actual(), 5_usd);
}

TEST_F(JobCostRecords, NoRowIsStoredWithoutOneOfItsKeyValues) {
    Post("100", "M", "ACE", "1", 100_usd);
    clsJCCategory category;
    category.Job = "200";
    EXPECT_FALSE(category.Save());
    clsJCPayment payment;
    payment.Job = "200";
    payment.Category = "100";
    payment.Class = "M";
    payment.Invoice = "1";
    payment.Amount = 10_usd;
    EXPECT_FALSE(payment.Save());
    clsJCDetail detail;
    ASSERT_TRUE(detail.Read("=", "200", "100", "M", "ACE", "1"));
    detail.Vendor = " ";
    EXPECT_FALSE(detail.SaveMoved());
    EXPECT_EQ(category.RecordCount() + payment.RecordCount(), 1);
    EXPECT_TRUE(detail.Read("=", "200", "100", "M", "ACE", "1"));

    const Transaction posting(CompanyDatabase()); // whose other half would stay
    for (Record* record : std::initializer_list<Record*>{&category, &payment})
        EXPECT_THROW(record->Save(), DatabaseError);
    detail.Vendor = " ";
    EXPECT_THROW(detail.SaveMoved(), DatabaseError);
    EXPECT_FALSE(detail.Post());
}

TEST_F(JobCostRecords, ReadsStayWithinTheirGroupAndAFailedOneKeepsTheValues) {
    AddCategory("150", "Roof");
    for (const char* category : {"100", "150"})
        for (const char* costClass : {"L", "M"}) Post(category, costClass, "ACE", "1", 10_usd);
    clsJCDetail detail;
    EXPECT_FALSE(detail.Read("=", "200", "100", "L", "", "1"));
    EXPECT_EQ(detail.DatErr(), Record::IncompleteKeys);
    ASSERT_TRUE(detail.Read(">=", "200", "100", "", "", ""));
    EXPECT_EQ(Where(detail), u"100/L/ACE");
    ASSERT_TRUE(detail.MoveNext());
    EXPECT_FALSE(detail.MoveNext()); // the next row is another category's
    EXPECT_EQ(Where(detail), u"100/M/ACE");
    ASSERT_TRUE(detail.Read("MoveLast", "200", "150", "", "", ""));
    EXPECT_EQ(Where(detail), u"150/M/ACE");
    detail.Class = "";
    EXPECT_FALSE(detail.Save());

    AddCategory("100", "Framing", "300");
    clsJCCategory category;
    ASSERT_TRUE(category.Read(">", "200"));
    EXPECT_EQ(category.Category(), u"   100");
    ASSERT_TRUE(category.Read(">", "200", "100"));
    EXPECT_FALSE(category.Read(">", "200", "150"));
    EXPECT_EQ(category.Name(), u"Roof");
    EXPECT_TRUE(category.MoveNext());
    EXPECT_EQ(category.Job(), u"   300");
}

TEST_F(JobCostRecords, PaymentsStepThroughOneDetailOrByCheck) {
    Post("100", "M", "ACE", "1", 100_usd);
    Post("100", "M", "ACE", "2", 100_usd);
    clsJCPayment payment;
    for (const auto& [invoice, check] :
         std::initializer_list<std::pair<const char*, int>>{{"1", 300}, {"1", 100}, {"2", 200}, {"1", 0}}) {
        payment.AddNew();
        payment.Job = "200";
        payment.Category = "100";
        payment.Class = "M";
        payment.Vendor = "ACE";
        payment.Invoice = invoice;
        payment.Check = check;
        payment.Amount = 10_usd;
        payment.ToPrint = true;
        ASSERT_TRUE(payment.Save());
    }
    EXPECT_EQ(payment.TotalPayments(), 30_usd);
    EXPECT_EQ(payment.PostingsToPrint(), 4);
    payment.ClearPrintFlag();
    EXPECT_EQ(payment.PostingsToPrint(), 0);
    QString checks;
    for (bool found = payment.Read(">", "200", "100", "M", "ACE", "1", 0); found; found = payment.MoveNext())
        checks += QString::number(payment.Check()) + u' ';
    EXPECT_EQ(checks, u"100 300 ");
    ASSERT_TRUE(payment.ReadByCheck(">=", 101));
    EXPECT_EQ(payment.Check(), 200);
    clsJCDetail detail;
    ASSERT_TRUE(detail.Read("=", "200", "100", "M", "ACE", "1"));
    EXPECT_EQ(detail.TotalPayments(), 20_usd);
}

TEST_F(JobCostRecords, CategoriesTakeTheirJobsAccountAndTotalsAreMadeAnew) {
    clsJCCategory category;
    ASSERT_TRUE(category.Read("=", "200", "100"));
    EXPECT_EQ(category.Account(), 52000);
    category.PercentComplete = 0.456;
    category.Actual = 999_usd;
    category.Budget = 1500_usd;
    ASSERT_TRUE(category.Save());
    EXPECT_EQ(category.PercentComplete(), 0.46);
    Post("100", "M", "ACE", "1", 100_usd);
    User.Expect(QStringLiteral("Category totals are now current."));
    RefreshCategoryTotals(true);
    EXPECT_EQ(Actual(), 100_usd);
    clsJCJob job;
    ASSERT_TRUE(job.Read("=", "200"));
    EXPECT_EQ(job.TotalBudget(), 1500_usd);
}

TEST_F(JobCostRecords, CostClassesKeepTheCompanysNames) {
    CompanyDatabase().Execute(QStringLiteral(R"(INSERT INTO "JC Classes" VALUES(2, 'M', 'Supplies'))"));
    SeedCostClasses(CompanyDatabase());
    const CodeList classes = LoadCostClasses();
    ASSERT_EQ(classes.size(), 6);
    EXPECT_EQ(classes[1].Name, u"Supplies");
    EXPECT_EQ(classes[4].Name, u"Change Order");
    EXPECT_EQ(CostClassName(QStringLiteral("m")), u"Material");
}

TEST_F(JobCostRecords, AVendorsTermsGiveTheDates) {
    struct Case {
        int Days, Day;
        QDate Invoice, Due;
    };
    clsAPVendor vendor;
    for (const Case& c :
         {Case{30, 10, {2010, 1, 15}, {2010, 2, 14}}, Case{0, 10, {2010, 1, 10}, {2010, 1, 10}},
          Case{0, 10, {2010, 12, 20}, {2011, 1, 10}}, Case{0, 31, {2010, 2, 5}, {2010, 2, 28}},
          Case{0, 30, {2012, 1, 31}, {2012, 2, 29}}, Case{0, 0, {2010, 1, 5}, {2010, 1, 5}},
          Case{0, 20, {}, {2010, 9, 20}}}) {
        vendor.DaysForPayment = quint8(c.Days);
        vendor.PaymentDue = quint8(c.Day);
        EXPECT_EQ(vendor.DefaultDate(c.Invoice, clsAPVendor::PaymentTerm), c.Due) << c.Days << ' ' << c.Day;
    }
}

TEST_F(JobCostRecords, InsuranceIsWithheldOnceTheCertificateHasExpired) {
    clsAPVendor vendor;
    vendor.GLIWithholdingRate = 2;
    vendor.WCLaborPercentage = 40;
    vendor.WCWithholdingRate = 5;
    const QDate invoice(2010, 1, 15);
    EXPECT_EQ(vendor.GLI(1000_usd, invoice), 20_usd);
    EXPECT_EQ(vendor.WorkersComp(1000_usd, invoice), 20_usd);
    vendor.GeneralLiabInsuranceExpires = invoice;
    vendor.WorkersCompCertificateExpires = QDate(2009, 12, 31);
    EXPECT_EQ(vendor.GLI(1000_usd, invoice), 0_usd);
    EXPECT_EQ(vendor.WorkersComp(1000_usd, invoice), 20_usd);
}

TEST_F(JobCostRecords, AnArchiveIsMadeOrOpenedButNeverFromACompanysBooks) {
    const QTemporaryDir folder;
    const QString archive = folder.filePath(QStringLiteral("Old Jobs.mdb"));
    ASSERT_TRUE(OpenJobArchive(archive));
    EXPECT_EQ(clsJCJob(JobArchiveDatabase()).RecordCount(), 0);
    ASSERT_TRUE(OpenJobArchive(archive));
    JobArchiveDatabase().Close();

    const QString company = folder.filePath(QStringLiteral("TW007.MDB"));
    CopyWhole(FindFile(ProgramFolder() + QStringLiteral("/twblank.MDB")), company);
    for (const QString& reserved : {company, folder.filePath(QStringLiteral("twarch.mdb"))}) {
        User.Expect(QStringLiteral("is a reserved file."));
        EXPECT_FALSE(OpenJobArchive(reserved));
    }
    EXPECT_TRUE(Database(company).HasTable(QStringLiteral("AP Vendors")));
}

TEST_F(JobCostRecords, TheUseOfAJobIsNamed) {
    EXPECT_EQ(JobUse(QStringLiteral("200")), u"");
    const auto run = [](const char* sql) { CompanyDatabase().Execute(QString::fromLatin1(sql)); };
    clsGLPosting posting;
    posting.AddNew();
    posting.Job = "200";
    posting.Category = "100";
    posting.Description = "Permit";
    ASSERT_TRUE(posting.Save());
    clsARInvoice invoice;
    invoice.AddNew();
    invoice.Customer = "12";
    invoice.Invoice = "7";
    invoice.Processed = 1;
    invoice.Job = "200";
    ASSERT_TRUE(invoice.Save());
    clsPOPending order;
    order.AddNew();
    order.Number = "31";
    order.Job = "200";
    order.Status = POStatuses::Invoiced; // of which more is to come
    ASSERT_TRUE(order.Save());
    run(R"(INSERT INTO "TM Invoice"(Customer, Invoice, Job, "Is Processed") )"
        R"(VALUES('    12', '       5', '   200', '0'), ('    12', '       6', '   200', '1'))");
    run(R"(INSERT INTO "CB Information"(CustomerID, ContractID, Job) VALUES('    12', '     3', '   200'))");
    EXPECT_EQ(JobUse(QStringLiteral("200")),
              u"\n\nJob 200 is still in use.\nUnpaid invoices: 12 7\nOpen orders: 31\nContracts: 12 3\n"
              u"Waiting entries: journal posting \"Permit\", T&M invoice 5");
    EXPECT_EQ(JobUse(QStringLiteral("200"), QStringLiteral("100")),
              u"\n\nCategory 100 is still in use.\nWaiting entries: journal posting \"Permit\"");
    run(R"(UPDATE "PO Pending" SET Vendor = 'ACE')");
    EXPECT_TRUE(VendorUse(QStringLiteral("ACE")).endsWith(QStringLiteral("\nOpen orders: 31")));
    run(R"(UPDATE "PO Pending" SET Status = '4')");
    EXPECT_EQ(VendorUse(QStringLiteral("ACE")), u"");
    run(R"(UPDATE "AR Invoices" SET Paid = 1)");
    for (const char* table : {"GL Postings", "TM Invoice", "CB Information"})
        CompanyDatabase().Execute(QStringLiteral(R"(DELETE FROM "%1")").arg(QLatin1String(table)));
    EXPECT_EQ(JobUse(QStringLiteral("200")), u"");
}
