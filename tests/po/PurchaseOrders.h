#pragma once

#include "jc/JobCost.h"
#include "po/clsPOPending.h"

// A company with a job, and routines that store purchase orders.
class PurchaseOrderTest : public JobCostTest {
protected:
    static void AddOrder(const QString& number, const char* job = "200") {
        clsPOPending order;
        order.AddNew();
        order.Number = number;
        order.Job = job;
        order.Status = "0";
        EXPECT_TRUE(order.Save());
    }
};
