#include "ap/DemonstrateAP.h"

#include "ap/APCheckRun.h"
#include "ap/APInvoiceEdit.h"
#include "ap/APInvoiceRun.h"
#include "ap/APQuickCheck.h"
#include "ap/clsAPCheck.h"
#include "gl/DemonstrateGL.h"
#include "gl/GLProcess.h"
#include "jc/DemonstrateJC.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCPayment.h"
#include "shared/Demonstrate.h"
#include "shared/Session.h"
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
    {"FINELN", "37-0000139", "2175550140", "2175550141", "joe@fineline.example", "", "5445", {2010, 9, 5}},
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

constexpr int PrepaidInsurance = 13000, RetainedEarnings = 28000;

// What the office and the yard need each month. Insurance is paid for a quarter, and most of the rest by card.
struct Supplier {
    const char *Code, *Description;
    QList<int> Accounts;
};
const Supplier Suppliers[] = {
    {"CARD", "Business card", {50500, 50600, 50800, 50900, 51000, 51100, 51200}},
    {"PARKWY", "Rent, office and yard", {50400}},
    {"SANGAM", "Premium for the quarter", {PrepaidInsurance}},
};

using Bills = std::map<QString, clsAPInvoice>; // of a month, one from each vendor

void Add(Bills& bills, const JobCost& cost) {
    if (cost.Amount <= Money()) return;
    clsAPInvoice& invoice = bills[cost.Vendor];
    if (invoice.Vendor().isEmpty()) {
        clsAPVendor vendor;
        Require(vendor.Read("=", cost.Vendor));
        // Each vendor has a series of its own.
        const int series = cost.Vendor[0].unicode() + cost.Vendor[2].unicode(),
                  month = cost.Date.year() * 12 + cost.Date.month();
        invoice.Begin(vendor, QString::number(series * 100 + month % 100));
        invoice.DiscountRate = invoice.RetainageRate = 0;
        invoice.Description = cost.Name;
        const QDate next = cost.Date.addMonths(1);
        invoice.PayDate = QDate(next.year(), next.month(), next.daysInMonth());
        SetEntered(invoice);
    }
    if (!invoice.Description().contains(cost.Name, Qt::CaseInsensitive))
        invoice.Description = invoice.Description() + QStringLiteral(", ") + cost.Name;
    invoice.InvoiceDate = invoice.DiscountExpires = std::max(invoice.InvoiceDate(), cost.Date);
    invoice.Gross = invoice.Gross() + cost.Amount;
    clsAPLine& line = invoice.Lines.Add();
    line.Line = invoice.NextLineNumber();
    line.Account = cost.Account;
    line.Job = cost.Job;
    line.Category = cost.Category;
    line.Class = cost.Class;
    line.Amount = cost.Amount;
}

Bills OfficeBillsOf(const QDate& month) {
    Bills bills;
    for (const Supplier& from : Suppliers)
        for (const int account : from.Accounts) {
            const bool isQuarterly = account == PrepaidInsurance;
            if (isQuarterly && month.month() % 3 != 1) continue;
            Add(bills, {.Name = from.Description,
                        .Vendor = from.Code,
                        .Account = account,
                        .Date = month.addDays(4),
                        .Amount = isQuarterly ? 7200_usd : DemonstrationAmount(account, month)});
        }
    return bills;
}

Bills BillsOf(const QDate& month) {
    Bills bills = OfficeBillsOf(month);
    QMap<int, Money> ofJobs;
    for (const JobCost& cost : JobCostsOf(month)) {
        if (cost.Class == u"L") continue;
        Add(bills, cost);
        ofJobs[cost.Account] += cost.Amount;
    }
    if (month >= FirstJobs) return bills;
    const char* const subcontractors[] = {"MIDLND", "BRIGHT", "TRICTY", "OAKES", "SUMMIT", "FINELN"};
    for (const auto& [account, vendor, name] :
         {std::tuple{40300, "PRAIRI", "Materials"},
          {40400, subcontractors[month.month() % 6], "Work on several lots"},
          {40500, "HEART", "Equipment rental"},
          {40600, "CITYSP", "Permits and Fees"}})
        Add(bills, {.Name = name,
                    .Vendor = vendor,
                    .Account = account,
                    .Date = month.addDays(account / 100 % 25),
                    .Amount = DemonstrationAmount(account, month) - ofJobs[account]});
    return bills;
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

void PayAll(const QDate& date, const QString& vendors = {}) {
    const clsControlInfo& information = ControlInfo();
    APCheckRun run;
    run.Date = date;
    run.FirstCheck = information.NextCheckNumber();
    run.CashAccount = information.APCashAccount();
    run.PayablesAccount = information.APAccount();
    run.DiscountsAccount = information.APDiscountsEarnedAccount();
    for (const APInvoiceKey& invoice : clsAPInvoice().UnpaidInvoices(vendors))
        run.Choices.append({invoice.Vendor, invoice.Invoice, APCheckRun::Pay});
    Require(run.Process());
}

// What was billed in the month before is paid on a month's last day.
void PayMonth(const QDate& lastDay) {
    const int first = ControlInfo().NextCheckNumber();
    PayAll(lastDay);
    for (int number = first; number < ControlInfo().NextCheckNumber(); ++number) {
        clsAPCheck check;
        Require(check.Read("=", number));
        check.Printed = true;
        check.Cleared = lastDay < QDate(2010, 7, 31); // the bank's next statement has the others
        Require(check.Save());
    }
}

// The drywaller fetched a check at the office.
void WriteQuickCheck() {
    APQuickCheck check;
    Require(check.ChooseNumber(ControlInfo().NextCheckNumber()) && check.Open(QStringLiteral("FINELN")));
    check.PayInFull(
        *std::find_if(check.Invoices.begin(), check.Invoices.end(), [](const APQuickInvoice& open) {
            return open.Description == u"Kitchen ceiling and walls";
        }));
    check.Note = "Kitchen, 3027";
    Require(check.Process());
    clsJCPayment().ClearPrintFlag();
    Require(ProcessGLPostings(CountGLPostings().AP, 0, 0, 0));
}

} // namespace

void BeginAP() {
    DescribeVendors();
}

void DemonstrateAPMonth(const QDate& month) {
    const QDate lastDay = month.addMonths(1).addDays(-1);
    const bool isOpening = lastDay < ControlInfo().EarliestGLPostingDate();
    if (!isOpening) PayMonth(lastDay);
    APInvoiceRun run;
    run.Date = isOpening ? ControlInfo().EarliestGLPostingDate() : lastDay;
    Bills bills = BillsOf(month);
    Require(run.Process([&](const APInvoiceRun::Take& take) {
        for (auto& [vendor, invoice] : bills) {
            if (isOpening) // its costs belong to the year before
                for (clsAPLine& line : invoice.Lines()) line.Account = RetainedEarnings;
            take(invoice);
        }
    }));
}

void DemonstrateAP() {
    const QDate date(2010, 9, 10);
    APInvoiceRun run;
    run.Date = date;
    Require(run.Process([](const APInvoiceRun::Take& take) {
        for (auto& [vendor, invoice] : OfficeBillsOf(QDate(2010, 9, 1))) take(invoice);
    }));
    for (const Bill& bill : Processed) Enter(bill);
    ProcessInvoices(date);
    // Some of what is owed; the checks are still to be printed.
    PayAll(ControlInfo().SysDate(), QStringLiteral("HEART, SUMMIT, TRICTY"));
    clsJCPayment().ClearPrintFlag();
    Require(ProcessGLPostings(CountGLPostings().AP, 0, 0, 0));
    WriteQuickCheck();
    for (const Bill& bill : Waiting) Enter(bill);
}
