#include "ar/DemonstrateAR.h"

#include "ar/ARLibrary.h"
#include "ar/ARProcess.h"
#include "ar/ARReceipts.h"
#include "ar/InvoiceEntry.h"
#include "ar/clsARCustomer.h"
#include "ar/clsARRecurringInvoice.h"
#include "gl/GLProcess.h"
#include "jc/clsJCJob.h"
#include "po/clsPOCatalog.h"
#include "shared/Demonstrate.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"

namespace {

enum Accounts {
    HomeIncome = 30100,
    RemodelingIncome = 30200,
    CommercialIncome = 30300,
    ServiceIncome = 30400
};

struct Customer {
    const char *Code, *Job, *Name, *Address, *Phone, *Email, *Note;
    int DueIn, DueOn;
};
const Customer Customers[] = {
    {"HALL", "1015", "Marcus Hall", "77 Ridgely Avenue", "2175550231", "mhall@example.com",
     "Ask for the inspector's report before each draw.", 10, 0},
    {"HARPER", "3027", "Linda Harper", "39 Westgate Place", "2175550247", "linda@harper.example", "", 10, 0},
    {"KELLER", "1014", "Steven and Ann Keller", "902 South Park Street", "2175550218", "keller@example.com",
     "", 10, 0},
    {"LAKEVW", "2003", "Lakeview Dental Associates", "1500 Lakeview Court", "2175550262",
     "office@lakeviewdental.example", "Invoices by the 25th are paid on the 10th.", 0, 10},
    {"OAKTER", "4010", "Oak Terrace Condominiums", "2600 Oak Terrace", "2175550275",
     "manager@oakterrace.example", "Name the unit on every invoice.", 30, 0},
    {"SCHOOL", "4010", "Grant Street School", "415 Grant Street", "2175550283", "",
     "Purchase order required.", 30, 0},
};

struct Item {
    const char *Code, *Name, *Unit;
    double Price;
};
constexpr Item Items[] = {{"CARP", "Carpenter", "hour", 48},    {"HELPER", "Carpenter's helper", "hour", 32},
                          {"LIFT", "Scissor lift", "day", 185}, {"PERMIT", "Building permit", "each", 120},
                          {"TRIP", "Service call", "each", 65}, {"DUMP", "Dump fee", "load", 95}};

void AddCustomers() {
    for (const Customer& plan : Customers) {
        clsARCustomer customer;
        customer.AddNew();
        customer.Customer = plan.Code;
        customer.Job = plan.Job;
        customer.Name = plan.Name;
        customer.Address1 = plan.Address;
        customer.City = "Springfield";
        customer.State = "IL";
        customer.Zip = "62704";
        customer.Phone1 = FormatPhone(QString::fromLatin1(plan.Phone));
        customer.Email = plan.Email;
        customer.Note[0] = plan.Note;
        customer.DueIn = quint8(plan.DueIn);
        customer.DueOn = quint8(plan.DueOn);
        Require(customer.Save());
    }
}

void AddItems() {
    clsPOCatalogDivisions division;
    division.AddNew();
    division.Division = BillingDivision;
    division.Name = "Billing Catalog";
    Require(division.Save());
    for (const Item& plan : Items) {
        clsPOMasterCatalog item;
        item.AddNew();
        item.Division = BillingDivision;
        item.ItemCode = plan.Code;
        item.Name = plan.Name;
        item.OrderUnit = item.PricingUnit = plan.Unit;
        item.OrderFactor = 1;
        item.UnitPrice = Money(plan.Price);
        Require(item.Save());
    }
}

// A draw that was billed at the end of a month and paid three weeks later.
void AddPaidDraw(const clsARCustomer& customer, int number, const QDate& date, Money amount, int income) {
    clsARInvoice invoice;
    invoice.AddNew();
    invoice.Customer = customer.Customer;
    invoice.Invoice = QString::number(number);
    invoice.Processed = clsARInvoice::ProcessedCopy;
    invoice.Job = customer.Job;
    invoice.Summary = QStringLiteral("Work completed in ") + MonthText(date);
    invoice.InvoiceDate = invoice.DateProcessed = date;
    invoice.DueDate = customer.DueDate(date);
    ProposeARAccounts(invoice);
    invoice.IncomeAccount = income;
    invoice.Amount = amount;
    invoice.RetainageRateEntered = invoice.SalesTaxRateEntered = true;
    invoice.FollowRates();
    invoice.Paid = true;
    SetEntered(invoice);
    clsARReceipt receipt;
    receipt.AddNew();
    receipt.Customer = customer.Customer;
    receipt.Check = QString::number(number * 3 % 9000 + 1000);
    receipt.CheckDate = receipt.DepositDate = std::min(date.addDays(21), QDate(2010, 8, 31));
    receipt.Amount = invoice.NetAmount();
    receipt.Applied = receipt.FirstRecord = true;
    receipt.Cleared = receipt.DepositDate() < QDate(2010, 8, 1);
    SetEntered(receipt);
    Require(receipt.Save());
    clsARPayment& payment = invoice.Payments.Add();
    payment.Receipt = receipt.Receipt;
    payment.Amount = receipt.Amount;
    invoice.SaveWhole();

    clsARCustomer billed;
    Require(billed.Read("=", customer.Customer()));
    billed.PurchasesThisYear.Add(invoice.NetAmount());
    billed.LastActivity = receipt.DepositDate;
    Require(billed.Save());
}

// Each contract is billed month by month as its job goes on.
int AddPaidDraws() {
    int number = 2010;
    for (QDate month(2010, 1, 31); month < QDate(2010, 8, 31);
         month = month.addDays(1).addMonths(1).addDays(-1)) {
        clsARCustomer row;
        for (const clsARCustomer& customer : Each(row)) {
            clsJCJob job;
            Require(job.Read("=", customer.Job()));
            const double months = std::ceil(double(job.StartDate().daysTo(job.FinishDate())) / 30);
            if (job.ContractAmount() < 100000_usd || job.StartDate() > month) continue;
            AddPaidDraw(customer, ++number, month,
                        Money(std::round(job.ContractAmount().ToDouble() / months / 100) * 100),
                        customer.Customer() == u"LAKEVW" ? CommercialIncome : HomeIncome);
        }
    }
    return number;
}

struct Line {
    const char* Item;
    double Quantity;
};
struct Bill {
    const char *Customer, *Summary;
    int Day; // of September
    int Income;
    double Amount, Tax, Retainage, Deposit;
    QList<Line> Lines;
};
const Bill Processed[] = {
    {"HALL", "Framing and roof completed", 1, HomeIncome, 37700, 0, 0, 0, {}},
    {"LAKEVW", "Foundation and steel", 1, CommercialIncome, 67300, 0, 10, 0, {}},
    {"HARPER", "Kitchen remodel, second payment", 3, RemodelingIncome, 16200, 0, 0, 5000, {}},
    {"OAKTER", "Unit 14: balcony door", 7, ServiceIncome, 449, 0, 0, 0, {{"TRIP", 1}, {"CARP", 8}}},
    {"SCHOOL", "Gymnasium ceiling", 9, ServiceIncome, 1330, 0, 0, 0, {{"CARP", 20}, {"LIFT", 2}}},
};
const Bill Waiting[] = {
    {"OAKTER", "Unit 3: handrail", 13, ServiceIncome, 257, 0, 0, 0, {{"TRIP", 1}, {"CARP", 4}}},
    {"SCHOOL", "Lift returned a day early", 14, ServiceIncome, -185, 0, 0, 0, {{"LIFT", 1}}},
    {"HARPER", "Cabinet upgrade", 14, RemodelingIncome, 2850, 0, 0, 0, {}},
};

// An invoice or, with a negative amount, a credit memo, as a user enters it. It waits for the process.
void Enter(const Bill& bill, int number) {
    InvoiceEntry entry;
    Require(entry.Open(QString::fromLatin1(bill.Customer), QString::number(number)));
    clsARCustomer customer;
    Require(customer.Read("=", bill.Customer));
    clsARInvoice& invoice = entry.Invoice;
    invoice.InvType = bill.Amount < 0 ? clsARInvoice::CreditMemos : clsARInvoice::Invoices;
    invoice.InvoiceDate = QDate(2010, 9, bill.Day);
    invoice.DueDate = customer.DueDate(invoice.InvoiceDate());
    invoice.IncomeAccount = bill.Income;
    invoice.Summary = bill.Summary;
    invoice.Amount = Money(bill.Amount).Abs();
    invoice.SalesTaxRate = bill.Tax;
    invoice.RetainageRate = bill.Retainage;
    invoice.FollowRates();
    for (const Line& plan : bill.Lines) {
        clsPOMasterCatalog item;
        Require(item.Read("=", BillingDivision, plan.Item));
        clsARLine& line = invoice.Lines.Add();
        line.Description = item.ItemCode().trimmed() + QStringLiteral(" - ") + item.Name();
        line.Quantity = plan.Quantity;
        line.Unit = item.PricingUnit;
        line.Per = item.UnitPrice;
    }
    const FieldBase* wrong = nullptr;
    if (bill.Deposit > 0) {
        entry.OpenPayment();
        entry.Receipt.Amount = Money(bill.Deposit);
        entry.Receipt.Check = "1188";
        entry.Receipt.CheckDate = entry.Receipt.DepositDate = invoice.InvoiceDate;
        Require(entry.TakePayment(wrong));
    }
    Require(entry.Save(wrong));
}

// What two customers are billed every month.
void AddRecurringInvoices() {
    clsARGroup group;
    group.AddNew();
    group.Group = "MONTHLY";
    Require(group.Save());
    for (const auto& [customer, summary, item, quantity] :
         {std::tuple{"OAKTER", "Monthly maintenance", "CARP", 6.0},
          {"SCHOOL", "Monthly inspection", "TRIP", 2.0}}) {
        clsPOMasterCatalog billed;
        Require(billed.Read("=", BillingDivision, item));
        clsARRecurringInvoice invoice;
        invoice.AddNew();
        invoice.Customer = customer;
        invoice.Invoice = "MAINT";
        invoice.Group = group.Group;
        ProposeARAccounts(invoice);
        invoice.IncomeAccount = ServiceIncome;
        invoice.Summary = summary;
        invoice.Amount = billed.UnitPrice().Times(quantity);
        Require(invoice.Save());
        clsARRecurringLine line;
        line.AddNew();
        line.Customer = invoice.Customer;
        line.Invoice = invoice.Invoice;
        line.Description = billed.ItemCode().trimmed() + QStringLiteral(" - ") + billed.Name();
        line.Quantity = quantity;
        line.Unit = billed.PricingUnit;
        line.Per = billed.UnitPrice;
        Require(line.Save());
    }
}

// What came in since the invoices went out, as one deposit.
void Receive() {
    ARReceiptBatch deposit({2010, 9, 13});
    for (const auto& [customer, check, paid] :
         {std::tuple{"OAKTER", "2291", 449.0}, {"HARPER", "1203", 6200.0}}) {
        clsARReceipt receipt;
        receipt.AddNew();
        receipt.Customer = customer;
        receipt.Check = check;
        receipt.CheckDate = QDate(2010, 9, 11);
        receipt.Amount = Money(paid);
        QList<AROpenInvoice> invoices = OpenARInvoices(QString::fromLatin1(customer));
        invoices[0].Payment = Money(paid);
        Require(deposit.Process(receipt, invoices));
    }
    Require(ProcessGLPostings(0, CountGLPostings().AR, 0, 0));
}

} // namespace

void DemonstrateAR() {
    Transaction transaction(CompanyDatabase());
    AddCustomers();
    AddItems();
    AddRecurringInvoices();
    int number = AddPaidDraws();
    transaction.Commit();
    for (const Bill& bill : Processed) Enter(bill, ++number);
    const QDate today = ControlInfo().SysDate();
    ARInvoiceBatch batch;
    Require(ProcessPendingInvoices({2010, 9, 10}, batch));
    Require(ProcessGLPostings(0, CountGLPostings().AR, 0, 0));
    Require(ControlInfo().Update([&](clsControlInfo& information) { information.CompanyDate = today; }));
    Receive();
    for (const Bill& bill : Waiting) Enter(bill, ++number);
}
