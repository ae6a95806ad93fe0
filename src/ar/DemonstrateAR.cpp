#include "ar/DemonstrateAR.h"

#include "ar/ARLibrary.h"
#include "ar/ARProcess.h"
#include "ar/ARReceipts.h"
#include "ar/InvoiceEntry.h"
#include "ar/clsARCustomer.h"
#include "ar/clsARRecurringInvoice.h"
#include "gl/DemonstrateGL.h"
#include "gl/GLProcess.h"
#include "jc/DemonstrateJC.h"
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
    ServiceIncome = 30400,
    RetainedEarnings = 28000
};

struct Customer {
    const char *Code, *Job, *Name, *Address, *Phone, *Email, *Note;
    int DueIn, DueOn, Income;
};
const Customer Customers[] = {
    {"CEDAR", "2002", "Cedar Street Properties", "90 Cedar Street", "2175550268",
     "billing@cedarstreet.example", "", 0, 20, CommercialIncome},
    {"COUNTY", "", "Sangamon Schools", "1 County Square", "2175550290", "", "", 30, 0, CommercialIncome},
    {"DELGAD", "3026", "Ray and Teresa Delgado", "508 Bryn Court", "2175550251", "delgado@example.com", "",
     10, 0, RemodelingIncome},
    {"FAIRHV", "2001", "Fairhaven Partners", "14 Fairhaven Road", "2175550266", "office@fairhaven.example",
     "Holds back 10% until the inspection.", 0, 20, CommercialIncome},
    {"HALL", "1015", "Marcus Hall", "77 Ridgely Avenue", "2175550231", "mhall@example.com",
     "Ask for the inspector's report before each draw.", 10, 0, HomeIncome},
    {"HARPER", "3027", "Linda Harper", "39 Westgate Place", "2175550247", "linda@harper.example", "", 10, 0,
     RemodelingIncome},
    {"KELLER", "1014", "Steven and Ann Keller", "902 South Park Street", "2175550218", "keller@example.com",
     "", 10, 0, HomeIncome},
    {"KOWALS", "1016", "Anita Kowalski", "3300 Wabash Avenue", "2175550216", "anita@kowalski.example", "", 10,
     0, HomeIncome},
    {"LAKEVW", "2003", "Lakeview Dental Associates", "1500 Lakeview Court", "2175550262",
     "office@lakeviewdental.example", "Pays on the 25th.", 0, 25, CommercialIncome},
    {"OAKTER", "4010", "Oak Terrace Condominiums", "2600 Oak Terrace", "2175550275",
     "manager@oakterrace.example", "Name the unit on every invoice.", 30, 0, ServiceIncome},
    {"PARKSD", "", "Parkside Apartments", "75 Parkside Drive", "2175550248", "", "", 30, 0, RemodelingIncome},
    {"RIDGE", "", "Maple Ridge Homes, LLC", "200 Maple Ridge Drive", "2175550210", "",
     "Bought the houses on lots 1 to 11.", 30, 0, HomeIncome},
    {"SCHOOL", "4010", "Grant Street School", "415 Grant Street", "2175550283", "",
     "Purchase order required.", 30, 0, ServiceIncome},
    {"STONE", "1013", "Paula and Jim Stone", "1804 Holmes Avenue", "2175550214", "pstone@example.com", "", 10,
     0, HomeIncome},
    {"WARD", "1012", "Dennis Ward", "206 Maple Ridge Drive", "2175550212", "dward@example.com", "", 10, 0,
     HomeIncome},
    {"WHITCB", "3025", "Ruth Whitcomb", "17 Orchard Hill", "2175550244", "", "", 10, 0, RemodelingIncome},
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

struct Line {
    const char* Item;
    double Quantity;
};
struct Bill {
    const char *Customer, *Summary;
    int Day; // of September
    int Income;
    double Amount, Retainage, Deposit;
    QList<Line> Lines;
};
const Bill Processed[] = {
    {"HALL", "Framing and roof completed", 10, HomeIncome, 37700, 0, 0, {}},
    {"LAKEVW", "Foundation and steel", 10, CommercialIncome, 61200, 10, 0, {}},
    {"HARPER", "Kitchen remodel, third payment", 10, RemodelingIncome, 16300, 0, 5000, {}},
    {"OAKTER", "Unit 14: balcony door", 7, ServiceIncome, 449, 0, 0, {{"TRIP", 1}, {"CARP", 8}}},
    {"SCHOOL", "Gymnasium ceiling", 9, ServiceIncome, 1330, 0, 0, {{"CARP", 20}, {"LIFT", 2}}},
};
const Bill Waiting[] = {
    {"OAKTER", "Unit 3: handrail", 13, ServiceIncome, 257, 0, 0, {{"TRIP", 1}, {"CARP", 4}}},
    {"SCHOOL", "Lift returned a day early", 14, ServiceIncome, -185, 0, 0, {{"LIFT", 1}}},
    {"HARPER", "Cabinet upgrade", 14, RemodelingIncome, 2850, 0, 0, {}},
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

int InvoiceNumber = 1884; // the last one

void BillWork(const Customer& plan, const QDate& date, int income, const QString& summary, Money amount,
              double retainage = 0) {
    if (amount <= Money()) return;
    clsARCustomer customer;
    Require(customer.Read("=", plan.Code));
    clsARInvoice invoice;
    invoice.AddNew();
    invoice.Customer = customer.Customer;
    invoice.Invoice = QString::number(++InvoiceNumber);
    if (clsJCJob job; job.Read("=", customer.Job()) && job.StartDate() <= date) invoice.Job = job.Job;
    invoice.Summary = summary;
    invoice.InvoiceDate = date;
    invoice.DueDate = customer.DueDate(date);
    ProposeARAccounts(invoice);
    invoice.IncomeAccount = income;
    invoice.Amount = amount;
    invoice.RetainageRate = retainage;
    invoice.RetainageRateEntered = invoice.SalesTaxRateEntered = true;
    invoice.FollowRates();
    SetEntered(invoice);
    invoice.SaveWhole();
}

// Each contract is billed in equal parts, from its first month on. Gives what that is this month.
Money Draw(const clsJCJob& job, const QDate& month) {
    const QDate start = job.StartDate();
    const int parts = int(std::ceil(double(start.daysTo(job.FinishDate())) / 30)),
              part = (month.year() - start.year()) * 12 + month.month() - start.month() + 1;
    if (part < 1 || part > parts) return {};
    const Money equal(std::round(job.ContractAmount().ToDouble() / parts / 100) * 100);
    return part < parts ? equal : job.ContractAmount() - equal.Times(parts - 1);
}

// What the customers are billed for a month's work.
void BillMonth(const QDate& month) {
    const QDate date = month.addMonths(1).addDays(-1);
    const bool isOpening = date < ControlInfo().EarliestGLPostingDate();
    const QString summary = QStringLiteral("Work completed in ") + MonthText(date);
    QMap<int, Money> drawn;
    for (const Customer& customer : Customers) {
        const double retainage = customer.Income == CommercialIncome ? 10 : 0;
        clsJCJob job;
        const bool hasJob = job.Read("=", customer.Job) && job.ContractAmount();
        if (hasJob) {
            const Money amount = Draw(job, month);
            BillWork(customer, date, customer.Income, summary, amount, retainage);
            drawn[customer.Income] += amount;
        }
        // Retainage is due when the job is done, or twice a year.
        if (retainage && (hasJob ? job.FinishDate() < month : month.month() % 6 == 0))
            BillWork(customer, date, ControlInfo().RetainageReceivableAccount(), QStringLiteral("Retainage"),
                     RetainageBeyondBalance(QString::fromLatin1(customer.Code), {}));
    }
    for (const Customer& customer : Customers) {
        const bool isServed = customer.Income == ServiceIncome;
        if (isServed ? (qstrcmp(customer.Code, "SCHOOL") == 0) == (month.month() % 2 == 0)
                     : qstrlen(customer.Job) == 0 && month < FirstJobs)
            BillWork(customer, date, isOpening ? RetainedEarnings : customer.Income, summary,
                     DemonstrationAmount(customer.Income, month) - drawn[customer.Income],
                     customer.Income == CommercialIncome ? 10 : 0);
    }
}

// Who was billed for the month before has paid by then.
void Collect(const QDate& date) {
    ARReceiptBatch deposit(date);
    for (const Customer& customer : Customers) {
        QList<AROpenInvoice> invoices = OpenARInvoices(FormatKey(QString::fromLatin1(customer.Code), 6));
        if (invoices.isEmpty()) continue;
        clsARReceipt receipt;
        receipt.AddNew();
        receipt.Customer = customer.Code;
        for (AROpenInvoice& invoice : invoices) {
            invoice.Payment = invoice.Balance;
            receipt.Amount = receipt.Amount() + invoice.Balance;
        }
        receipt.Check = QString::number(invoices[0].Invoice.trimmed().toInt() * 3 % 9000 + 1000);
        receipt.CheckDate = date.addDays(-2);
        receipt.Cleared = date < QDate(2010, 8, 1); // the bank's next statement has the others
        Require(deposit.Process(receipt, invoices));
    }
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

void BeginAR() {
    Transaction transaction(CompanyDatabase());
    AddCustomers();
    AddItems();
    AddRecurringInvoices();
    transaction.Commit();
}

void DemonstrateARMonth(const QDate& month) {
    Collect(month.addDays(20));
    BillMonth(month);
    ARInvoiceBatch batch;
    Require(ProcessPendingInvoices(
        std::max(month.addMonths(1).addDays(-1), ControlInfo().EarliestGLPostingDate()), batch));
}

void DemonstrateAR() {
    for (const Bill& bill : Processed) Enter(bill, ++InvoiceNumber);
    const QDate today = ControlInfo().SysDate();
    ARInvoiceBatch batch;
    Require(ProcessPendingInvoices({2010, 9, 10}, batch));
    Require(ProcessGLPostings(0, CountGLPostings().AR, 0, 0));
    Require(ControlInfo().Update([&](clsControlInfo& information) { information.CompanyDate = today; }));
    Receive();
    for (const Bill& bill : Waiting) Enter(bill, ++InvoiceNumber);
}
