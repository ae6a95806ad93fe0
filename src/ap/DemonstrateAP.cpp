#include "ap/DemonstrateAP.h"

#include "ap/APCheckRun.h"
#include "ap/APInvoiceEdit.h"
#include "ap/APInvoiceRun.h"
#include "ap/APQuickCheck.h"
#include "ap/clsAPCheck.h"
#include "gl/GLProcess.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCPayment.h"
#include "shared/Demonstrate.h"
#include "shared/clsControlInfo.h"

namespace {

// What Accounts Payable knows of a vendor besides the name and address that the jobs need.
struct Vendor {
    const char *Code, *FedID, *Fax, *Mobile, *Email, *License, *WCClass;
    QDate CertificatesExpire;
};
const Vendor Vendors[] = {
    {"BRIGHT",
     "37-0000114",
     "2175550115",
     "2175550116",
     "paul@brightway.example",
     "E-20417",
     "5190",
     {2011, 3, 31}},
    {"CITYSP", "", "2175550101", "", "permits@springfield.example", "", "", {}},
    {"COLOR", "37-0000187", "", "2175550188", "rita@colorcraft.example", "", "5474", {2011, 1, 15}},
    {"FINELN", "37-0000139", "2175550140", "2175550141", "joe@fineline.example", "", "5445", {2010, 8, 31}},
    {"HEART", "37-0000162", "2175550163", "", "rentals@heartwood.example", "", "", {}},
    {"KESSLR", "37-0000175", "", "2175550176", "dan@kessler.example", "", "6217", {2011, 5, 1}},
    {"MIDLND", "37-0000121", "2175550122", "", "dispatch@midfield.example", "", "5221", {2010, 12, 31}},
    {"OAKES", "37-0000158", "", "2175550159", "tim@oakesroofing.example", "104-9913", "5551", {2010, 11, 30}},
    {"PRAIRI", "37-0000103", "2175550104", "", "orders@prairielumber.example", "", "", {}},
    {"SUMMIT",
     "37-0000146",
     "2175550147",
     "2175550148",
     "lee@summerfield.example",
     "M-3108",
     "5537",
     {2011, 3, 31}},
    {"TRICTY",
     "37-0000133",
     "2175550134",
     "2175550135",
     "ed@threecreeks.example",
     "058-1442",
     "5183",
     {2011, 2, 28}},
};

void DescribeVendors() {
    ControlInfo().APName[0] = "License";
    Require(ControlInfo().Save());
    for (const Vendor& plan : Vendors) {
        clsAPVendor vendor;
        Require(vendor.Read("=", plan.Code));
        vendor.FedID = plan.FedID;
        vendor.Fax = FormatPhone(QString::fromLatin1(plan.Fax));
        vendor.Phone2 = FormatPhone(QString::fromLatin1(plan.Mobile));
        vendor.Email = plan.Email;
        vendor.User[0] = plan.License;
        if (vendor.Subcontractor()) {
            vendor.InsuranceName = "Sangamon Mutual";
            vendor.InsuranceAddress1 = "1 Old State Plaza";
            vendor.InsuranceCity = "Springfield";
            vendor.InsuranceState = "IL";
            vendor.InsuranceZip = "62701";
            vendor.InsurancePhone1 = FormatPhone(QStringLiteral("2175550190"));
            vendor.WCInsuranceClass = plan.WCClass;
            vendor.WCPremiumRate = 7.5;
            vendor.GLIPremiumRate = 1.8;
            vendor.WorkersCompCertificateExpires = vendor.GeneralLiabInsuranceExpires =
                plan.CertificatesExpire;
        }
        Require(vendor.Save());
    }
}

// What the jobs have cost so far came as invoices, and was paid at the end of each month.
void AddPaidInvoice(const clsJCDetail& cost, int check) {
    const QDate paid(cost.InvoiceDate().year(), cost.InvoiceDate().month(), cost.InvoiceDate().daysInMonth());
    clsAPInvoice invoice;
    if (!invoice.Read("=", cost.Vendor(), cost.Invoice(), clsAPInvoice::Processed)) {
        invoice.AddNew();
        invoice.Vendor = cost.Vendor();
        invoice.Invoice = cost.Invoice();
        invoice.InvType = clsAPInvoice::Processed;
        invoice.Paid = true;
        invoice.InvoiceDate = invoice.DiscountExpires = invoice.DateProcessed = cost.InvoiceDate();
        invoice.PayDate = paid;
        clsAPPayment& payment = invoice.Payments.Add();
        payment.Check = check;
        payment.CheckDate = paid;
    }
    clsJCCategory category;
    Require(category.Read("=", cost.Job(), cost.Category()));
    if (invoice.Description().isEmpty()) invoice.Description = category.Name();
    invoice.Gross = invoice.Gross() + cost.Amount();
    clsAPLine& line = invoice.Lines.Add();
    line.Line = invoice.NextLineNumber();
    line.Account = category.Account();
    line.Job = cost.Job();
    line.Category = cost.Category();
    line.Class = cost.Class();
    line.Amount = line.PaymentAmount = cost.Amount();
    clsAPJCPayment& part = line.Payments.Add();
    part.Line = line.Line();
    part.Check = check;
    part.Amount = cost.Amount();
    clsAPPayment& payment = invoice.Payments().front();
    payment.Amount = payment.Amount() + cost.Amount();
    invoice.SaveWhole();

    clsAPCheck written;
    if (!written.Read("=", check)) {
        written.AddNew();
        written.Check = check;
        written.Vendor = cost.Vendor();
        written.CheckDate = paid;
        written.Printed = true;
        written.Cleared = paid < QDate(2010, 7, 31);
    }
    written.Amount = written.Amount() + cost.Amount();
    Require(written.Save());
}

void AddPaidInvoices() {
    clsJCPayment payment;
    clsJCDetail cost;
    for (const clsJCPayment& paid : Each(payment)) {
        Require(cost.Read("=", paid.Job(), paid.Category(), paid.Class(), paid.Vendor(), paid.Invoice()));
        AddPaidInvoice(cost, paid.Check());
    }
}

struct Line {
    int Account;
    const char *Job, *Category, *Class;
    double Amount;
};
struct Bill {
    const char *Vendor, *Invoice, *Description;
    int Day; // of September
    QList<Line> Lines;
};
const Bill Processed[] = {
    {"PRAIRI", "88214", "Joists and decking, first delivery", 2, {{40300, "2003", "400", "M", 18640.50}}},
    {"TRICTY",
     "5521",
     "Rough-in and fixtures",
     3,
     {{40400, "1015", "600", "S", 3150}, {40400, "3027", "600", "S", 890}}},
    {"HEART", "R5093", "Lift, two weeks", 7, {{40500, "2003", "250", "E", 1420}}},
    {"SUMMIT",
     "20317",
     "Ducts and register boxes",
     7,
     {{40400, "1015", "610", "S", 2840}, {40400, "3027", "610", "S", 640}}},
    {"MIDLND", "1187", "Slab, last pour", 8, {{40400, "2003", "300", "S", 11900}}},
    {"PRAIRI", "CM2071", "Joists returned", 9, {{40300, "2003", "400", "M", -412.75}}},
    {"FINELN", "744", "Kitchen ceiling and walls", 10, {{40400, "3027", "700", "S", 2950}}},
};
const Bill Waiting[] = {
    {"BRIGHT",
     "3302",
     "Panels and wiring",
     13,
     {{40400, "1015", "620", "S", 2450}, {40400, "4010", "620", "S", 385}}},
    {"PRAIRI", "88390", "Cabinets and trim", 14, {{40300, "3027", "800", "M", 3875.20}}},
    {"HEART", "CM118", "Lift returned a day early", 14, {{40500, "2003", "250", "E", -95}}},
};

// An invoice or, with a negative amount, a credit memo, as a user enters it by the vendor's terms. It waits
// for the process.
void Enter(const Bill& bill) {
    APInvoiceEdit edit;
    Require(edit.Open(bill.Vendor, bill.Invoice));
    clsAPInvoice& invoice = edit.Invoice;
    const QDate date(2010, 9, bill.Day);
    invoice.Description = bill.Description;
    invoice.InvoiceDate = date;
    invoice.DiscountExpires = edit.Vendor.DefaultDate(date, clsAPVendor::DiscountTerm);
    invoice.PayDate = edit.Vendor.DefaultDate(date, clsAPVendor::PaymentTerm);
    Money gross;
    for (const Line& plan : bill.Lines) gross += Money(plan.Amount);
    edit.CreditMemo = gross < Money();
    invoice.Gross = gross.Abs();
    edit.Recalculate();
    for (const Line& plan : bill.Lines) {
        clsAPLine& line = edit.EmptyLine();
        line.Account = plan.Account;
        line.Job = plan.Job;
        line.Category = plan.Category;
        line.Class = plan.Class;
        line.Amount = Money(plan.Amount).Abs().Times(1 - edit.Vendor.RetainageRate() / 100);
        Require(edit.StoreLine(0) > 0);
    }
    Require(edit.Save());
}

void ProcessInvoices(const QDate& date) {
    const QDate today = ControlInfo().SysDate();
    APInvoiceRun run;
    run.Date = date;
    Require(run.Process());
    Require(clsAPInvoice().TransactionList().isEmpty());
    clsJCDetail().ClearPrintFlag();
    Require(ProcessGLPostings(CountGLPostings().AP, 0, 0, 0));
    Require(ControlInfo().Update([&](clsControlInfo& information) { information.CompanyDate = today; }));
}

// Some of the month's bills; their checks are still to be printed.
void PayInvoices() {
    const clsControlInfo& information = ControlInfo();
    APCheckRun run;
    run.Date = information.SysDate();
    run.FirstCheck = information.NextCheckNumber();
    run.CashAccount = information.APCashAccount();
    run.PayablesAccount = information.APAccount();
    run.DiscountsAccount = information.APDiscountsEarnedAccount();
    APCheckFilter filter;
    filter.Vendors = "HEART, SUMMIT, TRICTY";
    for (const APUnpaidInvoice& invoice : filter.Invoices())
        run.Choices.append({invoice.Vendor, invoice.Invoice, APCheckRun::Pay});
    Require(run.Process() && run.Checks == 3);
    clsJCPayment().ClearPrintFlag();
    Require(ProcessGLPostings(CountGLPostings().AP, 0, 0, 0));
}

// The drywaller fetched a check at the office.
void WriteQuickCheck() {
    APQuickCheck check;
    Require(check.ChooseNumber(ControlInfo().NextCheckNumber()) && check.Open(QStringLiteral("FINELN")) &&
            check.Invoices.size() == 1);
    check.PayInFull(check.Invoices[0]);
    check.Note = "Kitchen, 3027";
    Require(check.Process());
    clsJCPayment().ClearPrintFlag();
    Require(ProcessGLPostings(CountGLPostings().AP, 0, 0, 0));
}

} // namespace

void DemonstrateAP() {
    Transaction transaction(CompanyDatabase());
    DescribeVendors();
    AddPaidInvoices();
    transaction.Commit();
    for (const Bill& bill : Processed) Enter(bill);
    ProcessInvoices(QDate(2010, 9, 10));
    PayInvoices();
    WriteQuickCheck();
    for (const Bill& bill : Waiting) Enter(bill);
}
