/*
 * Writes vendors, invoices, lines, payments and checks straight into the tables, without the
 * windows or their calculations. Nothing is derived or matched between rows, so a test that needs
 * consistent books has to add the invoice, its lines, the check and both kinds of payment itself,
 * under the same vendor, invoice, type and check number. The base class is a parameter so that
 * these routines can be laid over another fixture.
 */
#pragma once

#include "Company.h"
#include "ap/clsAPCheck.h"
#include "ap/clsAPInvoice.h"
#include "ap/clsAPLine.h"
#include "ap/clsAPPayment.h"
#include "ap/clsAPVendor.h"

// A company with vendors ACE and BOB, and routines that store payables.
template <class Base = CompanyTest> class PayablesBooks : public Base {
protected:
    PayablesBooks() {
        for (const char* vendor : {"ACE", "BOB"}) AddVendor(vendor);
    }
    static void AddVendor(const char* vendor) {
        clsAPVendor row;
        row.AddNew();
        row.Vendor = vendor;
        row.Name = vendor;
        EXPECT_TRUE(row.Save());
    }
    // Sets only the gross; discount, net and lines are not worked out from it.
    static void AddInvoice(const char* vendor, const char* invoice, int type = clsAPInvoice::Processed,
                           Money gross = 100_usd) {
        clsAPInvoice row;
        row.AddNew();
        row.Vendor = vendor;
        row.Invoice = invoice;
        row.InvType = quint8(type);
        row.Gross = gross;
        EXPECT_TRUE(row.Save());
    }
    static void AddLine(const char* vendor, const char* invoice, int line, Money amount,
                        int type = clsAPInvoice::Processed) {
        clsAPLine row;
        row.AddNew();
        row.Vendor = vendor;
        row.Invoice = invoice;
        row.InvType = quint8(type);
        row.Line = short(line);
        row.Account = 50100;
        row.Amount = amount;
        EXPECT_TRUE(row.Save());
    }
    // Stores the payment of the invoice as a whole. The check comes from AddCheck() and the split
    // over lines from AddLinePayment().
    static void AddPayment(const char* vendor, const char* invoice, int check, Money amount,
                           int type = clsAPInvoice::Processed) {
        clsAPPayment row;
        row.AddNew();
        row.Vendor = vendor;
        row.Invoice = invoice;
        // This table keeps in Processed the same value that invoices and lines keep in InvType.
        row.Processed = quint8(type);
        row.Check = check;
        row.Amount = amount;
        EXPECT_TRUE(row.Save());
    }
    static void AddLinePayment(const char* vendor, const char* invoice, int line, int check, Money amount,
                               int type = clsAPInvoice::Processed) {
        clsAPJCPayment row;
        row.AddNew();
        row.Vendor = vendor;
        row.Invoice = invoice;
        row.Processed = quint8(type);
        row.Line = short(line);
        row.Check = check;
        row.Amount = amount;
        EXPECT_TRUE(row.Save());
    }
    static void AddCheck(int check, const char* vendor, Money amount, const QDate& date = {2010, 9, 15}) {
        clsAPCheck row;
        row.AddNew();
        row.Check = check;
        row.Vendor = vendor;
        row.CheckDate = date;
        row.Amount = amount;
        // A failed save is reported but does not stop the test, so later failures may only follow
        // from this one.
        EXPECT_TRUE(row.Save());
    }
};
using PayablesTest = PayablesBooks<>;
