/*
 * Sets up the books for the tests of check runs and invoice runs, with helpers to enter invoices,
 * prepare a run and read results back. Bill stores an invoice as already processed but posts
 * nothing, so the accounts start at zero and show only what the runs do. RunOf only prepares a
 * run; the test changes it as needed and calls Process itself.
 */
#pragma once

#include "../gl/GLBooks.h"
#include "Payables.h"
#include "ap/APCheckRun.h"
#include "jc/clsJCCategory.h"

// Unpaid invoices, and accounts for cash, payables and discounts, all at 0.
template <class Base = CompanyTest> class CheckRunBooks : public PayablesBooks<GLBooks<Base>> {
protected:
    CheckRunBooks() {
        // The base class depends on the template parameter, so its members are found only through
        // this->.
        this->AddAccount(10100, "D", 0_usd);
        this->AddAccount(20100, "C", 0_usd);
        this->AddAccount(70100, "C", 0_usd);
        ControlInfo().Update([](clsControlInfo& fresh) {
            fresh.CurrentPurchasingYear = 2010;
            // The same number as FirstCheck in RunOf, so that a plain run starts with the next
            // number.
            fresh.NextCheckNumber = 1001;
            fresh.APCashAccount = 10100;
            fresh.APAccount = 20100;
            fresh.APDiscountsEarnedAccount = 70100;
        });
    }
    struct Line {
        Money Amount;
        const char* Job = "";
        bool Hold = false;
        // With 0 the line is cost for its job only: Bill leaves it out of the gross, and no check
        // pays it.
        int Account = 50100;
    };
    // An invoice that the process has taken in, with a discount until the end of September unless told.
    static void Bill(const char* vendor, const char* number, const QList<Line>& lines, Money discount = {},
                     const QDate& expires = {2010, 9, 30}) {
        clsAPInvoice invoice;
        invoice.AddNew();
        invoice.Vendor = vendor;
        invoice.Invoice = number;
        invoice.InvType = clsAPInvoice::Processed;
        invoice.Description = "Lumber";
        invoice.InvoiceDate = QDate(2010, 8, 31);
        invoice.DiscountExpires = expires;
        invoice.PayDate = QDate(2010, 9, 30);
        invoice.DiscountAmount = discount;
        for (const Line& given : lines) {
            clsAPLine& line = invoice.Lines.Add();
            // Lines are numbered from 1 in the order given.
            line.Line = short(invoice.Lines().size());
            line.Account = given.Account;
            line.Job = given.Job;
            // A job line needs its category on file. It is made only if missing, so that several
            // invoices can share a job.
            if (*given.Job) {
                clsJCCategory category;
                if (!category.Read("=", given.Job, "100")) {
                    category.AddNew();
                    category.Job = given.Job;
                    category.Category = "100";
                    EXPECT_TRUE(category.Save());
                }
                line.Category = "100";
                line.Class = "M";
            }
            line.Amount = given.Amount;
            line.Hold = given.Hold;
            // Lines of 100 and of 80 with account 0 give a gross of 100.
            if (given.Account) invoice.Gross = invoice.Gross() + given.Amount;
        }
        // Has to wait until the lines and the gross are complete, and to come before saving. Tests
        // that change those amounts afterwards call it again.
        invoice.AllocateLineAdjustments();
        invoice.SaveWhole();
    }
    static APCheckRun RunOf(const QList<APCheckRun::Choice>& choices, const QDate& date = {2010, 9, 15}) {
        APCheckRun run;
        run.Choices = choices;
        run.Date = date;
        run.FirstCheck = 1001;
        run.CashAccount = 10100;
        run.PayablesAccount = 20100;
        run.DiscountsAccount = 70100;
        return run;
    }
    // Each call reads into the same object, so a reference kept from an earlier call then shows
    // the newly read invoice, and unsaved changes are lost.
    static clsAPInvoice& Stored(const char* vendor, const char* number) {
        static clsAPInvoice invoice;
        EXPECT_TRUE(invoice.Read("=", vendor, number, clsAPInvoice::Processed));
        return invoice;
    }
    // Adds up all postings to the account, whatever their date. An amount is positive when it
    // raises the account on its own side, debit or credit, so paying an invoice makes both cash
    // and payables negative.
    static Money Posted(int account) {
        return CompanyDatabase()
            .QueryValue(QStringLiteral(R"(SELECT sum(Amount) FROM "GL Postings" WHERE Account = ?)"),
                        {account})
            .ToMoney();
    }
};
