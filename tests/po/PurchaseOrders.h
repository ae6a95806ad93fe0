/*
 * Sets up a company's books for purchase order tests and takes orders through their stages. Begin
 * opens an edit, fills its header and has AddItem append the lines; EnterOrder also saves it, and
 * MarkIssued turns a stored order into an issued one. AddOrder goes past all that and stores a row
 * directly. These routines are static, so a lambda that captures nothing can call them too.
 */
#pragma once

#include "ap/APPosting.h"
#include "ap/Payables.h"
#include "gl/clsGLAccount.h"
#include "jc/JobCost.h"
#include "po/PurchaseOrderEdit.h"
#include "po/clsPONumberLog.h"
#include "po/clsPORemaining.h"

// A company with a job, vendors and their accounts, and routines that store, enter and issue purchase orders.
template <class Base = CompanyTest> class PurchaseOrderBooks : public PayablesBooks<JobCostBooks<Base>> {
protected:
    PurchaseOrderBooks() {
        for (const int number : {20100, 50100}) {
            clsGLAccount account;
            account.AddNew();
            account.Account = number;
            account.AccountType = "P";
            account.NormalBalance = number == 50100 ? "D" : "C";
            account.Name = number == 50100 ? "Materials" : "Payables";
            // EXPECT and not ASSERT, because ASSERT contains a return statement that does not
            // compile in a constructor.
            EXPECT_TRUE(account.Save());
        }
        ControlInfo().APAccount = 20100;
        ControlInfo().APBatchNumber = 1;
        EXPECT_TRUE(ControlInfo().Save());
    }
    // The bare row
    static void AddOrder(const QString& number, const char* job = "200") {
        clsPOPending order;
        order.AddNew();
        order.Number = number;
        order.Job = job;
        order.Status = "0";
        EXPECT_TRUE(order.Save());
    }

    struct Item {
        double Quantity;
        Money Cost; // of one, but of the whole in percent
        const char* Unit = "each";
        const char* Category = "100";
    };
    static void AddItem(PurchaseOrderEdit& edit, const Item& item) {
        const int number = edit.NextLineNumber();
        // For PCT the cost is that of the whole, and one percent of it becomes the unit cost: 100
        // PCT at 200.00 get a unit cost of 2.00 and an extended cost of 200.00, where 100 each
        // would get 20,000.00.
        const bool isShare = qstrcmp(item.Unit, "PCT") == 0;
        clsPOPendingLine& line = edit.Line;
        line.AddNew();
        line.Number = edit.Order.Number();
        line.LineNo = number;
        line.Division = "1";
        line.ItemCode = number == 1 ? "STUD" : "BEAM";
        line.Name = number == 1 ? "Stud 2x4x8" : "Beam, laminated, 24 feet";
        line.Category = item.Category;
        line.OrderingUnit = item.Unit;
        line.QuantityOrdered = item.Quantity;
        line.UnitCost = isShare ? item.Cost.Times(0.01) : item.Cost;
        line.ExtendedCost = isShare ? item.Cost : item.Cost.Times(item.Quantity);
        ASSERT_TRUE(line.Save());
    }
    // An order from ACE for job 200, complete but not saved
    static void Begin(PurchaseOrderEdit& edit, const char* number, const QList<Item>& items, double tax = 0,
                      double freight = 0) {
        ASSERT_TRUE(edit.Open(QString::fromLatin1(number)));
        edit.Order.Vendor = "ACE";
        edit.Order.Job = "200";
        edit.Order.Class = "M";
        edit.Order.GLAccount = 50100;
        edit.Order.Description = "Framing lumber";
        edit.Totals.TaxRate = tax;
        edit.Totals.FreightRate = freight;
        for (const Item& item : items) AddItem(edit, item);
        // A failed ASSERT ends only this routine. The calling test reports it but goes on.
        ASSERT_EQ(edit.Missing(), PurchaseOrderEdit::Nothing);
    }
    // Whatever its category has left
    static void EnterOrder(const char* number, const QList<Item>& items, double tax = 0, double freight = 0) {
        PurchaseOrderEdit edit;
        Begin(edit, number, items, tax, freight);
        edit.Order.OverrunBudget = true;
        ASSERT_TRUE(edit.Save());
    }
    // What the issue of an order leaves
    static void MarkIssued(const char* number) {
        clsPOPending order;
        ASSERT_TRUE(order.Read("=", number));
        // Release gets the order with its stored status and amounts, and Commit gets it once the
        // new ones are saved. What is taken off is thus what the order held before.
        Release(order);
        order.Status = POStatuses::Issued;
        order.IsProcessed = "1";
        order.DateIssued = QDate(2010, 9, 20);
        for (clsPOPendingLine& line : order.Lines()) {
            // The present net becomes the measure of later changes: a line issued at 275.00 and
            // raised to 330.00 shows a change of 55.00.
            line.OriginalNet = line.NetAmount();
            line.AdjustedNet = Money();
        }
        order.SaveWhole();
        Commit(order);
    }
    static void Process(clsAPInvoice& invoice) {
        // Post and Finish share one transaction. If Post returns false the test fails, yet Finish
        // still runs.
        ASSERT_TRUE(RunInTransaction(CompanyDatabase(), QStringLiteral("Process"), [&] {
            APPosting posting(ControlInfo().SysDate());
            EXPECT_TRUE(posting.Post(invoice));
            posting.Finish();
        }));
    }
};
using PurchaseOrderTest = PurchaseOrderBooks<>;
