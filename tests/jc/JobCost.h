/*
 * Sets up books for job cost tests on top of a fixture that has a company open, and offers short
 * ways to add a category, post a cost and read a category's actual cost. Checks in the constructor
 * and in the helpers that return values use EXPECT, since ASSERT needs a function returning void.
 */
#pragma once

#include "Company.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCJob.h"
#include "jc/clsJCPayment.h"

// A company with job 200, "House", and its category 100, "Framing".
template <class Base = CompanyTest> class JobCostBooks : public Base {
protected:
    JobCostBooks() {
        clsJCJob job;
        job.AddNew();
        job.Job = "200";
        job.Name = "House";
        job.Account = 52000;
        EXPECT_TRUE(job.Save());
        AddCategory("100", "Framing");
    }
    static void AddCategory(const char* category, const char* name, const char* job = "200") {
        clsJCCategory row;
        row.AddNew();
        row.Job = job;
        row.Category = category;
        row.Name = name;
        EXPECT_TRUE(row.Save());
    }
    // Sets the keys, tries a read and goes on with a new row, as posting processes do.
    static bool Post(const char* category, const char* costClass, const char* vendor, const char* invoice,
                     Money amount, const char* job = "200", Database& data = CompanyDatabase()) {
        clsJCDetail detail(data);
        detail.AddNew();
        detail.Job = job;
        detail.Category = category;
        detail.Class = costClass;
        detail.Vendor = vendor;
        detail.Invoice = invoice;
        // Comes after the keys, which it looks up, and before Amount, which a row that is found
        // would overwrite. Posting the same keys again thus replaces the amount and adds no second
        // row.
        detail.Read();
        detail.Amount = amount;
        return detail.Save();
    }
    static Money Actual(const char* category = "100", const char* job = "200") {
        clsJCCategory row;
        EXPECT_TRUE(row.Read("=", job, category)) << category;
        return row.Actual();
    }
};
using JobCostTest = JobCostBooks<>;
