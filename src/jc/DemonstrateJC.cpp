#include "jc/DemonstrateJC.h"

#include "ap/clsAPVendor.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCJob.h"
#include "jc/clsJCProject.h"
#include "shared/Demonstrate.h"
#include "shared/clsControlInfo.h"

namespace {

const QDate Today(2010, 9, 1); // the costs before it have been posted
constexpr int CostsAccount = 40600;
constexpr double LaborRate = 26.50;

struct Vendor {
    const char *Code, *Name, *Address, *City, *Contact, *Phone;
    bool Subcontractor;
};
constexpr Vendor Vendors[] = {
    {"BRIGHT", "Brightway Electric", "418 Jefferson Street", "Springfield", "Paul Denton", "2175550114",
     true},
    {"CARD", "Old State Bank Card Center", "20 Old State Plaza", "Springfield", "", "2175550402", false},
    {"CITYSP", "City Building Department", "300 Municipal Plaza", "Springfield", "", "2175550100", false},
    {"COLOR", "Colorcraft Painting", "77 Laurel Avenue", "Chatham", "Rita Gomez", "2175550187", true},
    {"FINELN", "Fine Line Drywall", "2210 Clear Lake Avenue", "Springfield", "Joe Novak", "2175550139", true},
    {"HEART", "Heartwood Equipment Rental", "5800 Old Route 36", "Riverton", "Sue Park", "2175550162", false},
    {"KESSLR", "Kessler Excavating", "RR 2 Box 118", "Sherman", "Dan Kessler", "2175550175", true},
    {"MIDLND", "Midfield Concrete", "900 Quarry Road", "Springfield", "Al Rossi", "2175550121", true},
    {"OAKES", "Oakes Roofing & Siding", "1416 North Grand Avenue", "Springfield", "Tim Oakes", "2175550158",
     true},
    {"PARKWY", "Parkway Properties", "1190 Industrial Parkway", "Springfield", "", "2175550401", false},
    {"PRAIRI", "Prairie Lumber & Supply", "3100 Dirksen Parkway", "Springfield", "Carol Webb", "2175550103",
     false},
    {"SANGAM", "Sangamon Mutual", "1 Old State Plaza", "Springfield", "", "2175550190", false},
    {"SUMMIT", "Summerfield Heating & Air", "642 South 11th Street", "Springfield", "Lee Marsh", "2175550146",
     true},
    {"TRICTY", "Three Creeks Plumbing", "81 Industrial Drive", "Rochester", "Ed Baker", "2175550133", true},
};

// A part of the work: what it takes of a job's budget, and when, in weeks from the job's start.
struct Trade {
    const char *Category, *Name;
    char Class;
    const char* Vendor;
    int Account;
    double Share;
    int Start, Weeks;
};
constexpr Trade Trades[] = {
    {"100", "Permits and Fees", 'O', "CITYSP", CostsAccount, 0.02, 0, 1},
    {"200", "Excavation", 'S', "KESSLR", 40400, 0.04, 1, 2},
    {"250", "Equipment Rental", 'E', "HEART", 40500, 0.02, 1, 12},
    {"300", "Foundation and Flatwork", 'S', "MIDLND", 40400, 0.11, 3, 4},
    {"400", "Framing Materials", 'M', "PRAIRI", 40300, 0.18, 6, 5},
    {"410", "Framing Labor", 'L', "PAYROL", 40100, 0.045, 5, 14},
    {"500", "Roofing and Siding", 'S', "OAKES", 40400, 0.08, 12, 4},
    {"600", "Plumbing", 'S', "TRICTY", 40400, 0.08, 12, 12},
    {"610", "Heating and Air Conditioning", 'S', "SUMMIT", 40400, 0.06, 13, 10},
    {"620", "Electrical", 'S', "BRIGHT", 40400, 0.07, 14, 11},
    {"700", "Drywall", 'S', "FINELN", 40400, 0.06, 19, 4},
    {"800", "Cabinets and Trim", 'M', "PRAIRI", 40300, 0.08, 23, 4},
    {"810", "Finish Carpentry", 'L', "PAYROL", 40100, 0.022, 19, 9},
    {"900", "Painting", 'S', "COLOR", 40400, 0.02, 26, 3},
};

struct JobPlan {
    const char *Number, *Project, *Name, *Address, *Purchaser;
    int Contract;
    QDate Start;
    double Pace; // 1: as the trades say
    const char* Without;
};
const JobPlan Jobs[] = {
    {"1012",
     "MAPLE",
     "Maple Ridge Lot 12",
     "206 Maple Ridge Drive",
     "Dennis Ward",
     241000,
     {2009, 9, 14},
     1,
     ""},
    {"1013",
     "MAPLE",
     "Maple Ridge Lot 13",
     "210 Maple Ridge Drive",
     "Paula and Jim Stone",
     252500,
     {2009, 11, 9},
     1,
     ""},
    {"1014",
     "MAPLE",
     "Maple Ridge Lot 14",
     "214 Maple Ridge Drive",
     "Steven and Ann Keller",
     248500,
     {2010, 2, 1},
     1,
     ""},
    {"1015",
     "MAPLE",
     "Maple Ridge Lot 15",
     "218 Maple Ridge Drive",
     "Marcus Hall",
     263900,
     {2010, 5, 10},
     1,
     ""},
    {"1016",
     "MAPLE",
     "Maple Ridge Lot 16",
     "222 Maple Ridge Drive",
     "Anita Kowalski",
     257000,
     {2010, 3, 29},
     1,
     ""},
    {"2001",
     "",
     "Fairhaven Medical Offices",
     "800 Fairhaven Road",
     "Fairhaven Partners",
     875000,
     {2009, 9, 21},
     1.3,
     ""},
    {"2002",
     "",
     "Cedar Street Shops",
     "1120 Cedar Street",
     "Cedar Street Properties",
     640000,
     {2010, 3, 8},
     1.2,
     ""},
    {"2003",
     "",
     "Lakeview Dental Clinic",
     "1550 Lakeview Court",
     "Lakeview Dental Associates",
     612000,
     {2010, 7, 5},
     1.4,
     ""},
    {"3025",
     "",
     "Whitcomb Addition",
     "17 Orchard Hill",
     "Ruth Whitcomb",
     164000,
     {2010, 1, 11},
     0.8,
     "200 300"},
    {"3026",
     "",
     "Delgado Second Story",
     "508 Bryn Court",
     "Ray and Teresa Delgado",
     148000,
     {2010, 4, 19},
     0.6,
     "200"},
    {"3027",
     "",
     "Harper Kitchen Remodel",
     "39 Westgate Place",
     "Linda Harper",
     48700,
     {2010, 7, 12},
     0.4,
     "200 250 300 500"},
    {"3028",
     "",
     "Grant Street Locker Rooms",
     "415 Grant Street",
     "Grant Street School",
     91500,
     {2010, 6, 21},
     0.5,
     "200 250 300 400 410 500"},
    {"4010", "", "Service and Repair 2010", "", "", 0, {2010, 1, 4}, 1.6, "100 200 250 300 500 700 900"},
};

void AddVendors() {
    for (const Vendor& plan : Vendors) {
        clsAPVendor vendor;
        vendor.AddNew();
        vendor.Vendor = plan.Code;
        vendor.Name = plan.Name;
        vendor.Address1 = plan.Address;
        vendor.City = plan.City;
        vendor.State = "IL";
        vendor.Zip = "62703";
        vendor.Contact = plan.Contact;
        vendor.Phone1 = FormatPhone(QString::fromLatin1(plan.Phone));
        vendor.Subcontractor(plan.Subcontractor);
        vendor.DaysForPayment = 30;
        if (plan.Subcontractor) {
            vendor.Gets1099 = true;
            vendor.RetainageRate = 10;
            vendor.WorkersCompCertificateExpires = vendor.GeneralLiabInsuranceExpires = QDate(2011, 3, 31);
            vendor.WCLaborPercentage = 60;
            vendor.WCWithholdingRate = 8;
            vendor.GLIWithholdingRate = 2;
        } else if (qstrcmp(plan.Code, "PRAIRI") == 0) {
            vendor.DiscountRate = 2;
            vendor.DaysForDiscount = 10;
        }
        Require(vendor.Save());
    }
}

void AddJob(clsJCJob& job, const JobPlan& plan) {
    job.AddNew();
    job.Job = plan.Number;
    job.Project = plan.Project;
    job.Name = plan.Name;
    job.ContractAmount = Money(plan.Contract);
    job.Address1 = plan.Address;
    job.City = "Springfield";
    job.State = "IL";
    job.Zip = "62711";
    job.CityStateZip = "Springfield, IL 62711";
    job.PurchaserName = plan.Purchaser;
    job.StartDate = plan.Start;
    job.FinishDate = plan.Start.addDays(int(29 * 7 * plan.Pace));
    job.PercentComplete = plan.Contract > 100000;
    job.Account = CostsAccount;
    job.UserDefined[0] = "Ray Thomas";
    if (plan.Contract == 0)
        for (int i = 0; i < job.Markup.Count(); ++i) job.Markup[i] = i == 0 ? 45 : 20;
    Require(job.Save());
}

void AddCategories(const clsJCJob& job, const JobPlan& plan) {
    const QStringList without = QString::fromLatin1(plan.Without).split(u' ');
    double shares = 0;
    for (const Trade& trade : Trades)
        if (!without.contains(QLatin1String(trade.Category))) shares += trade.Share;
    const double costs = plan.Contract ? plan.Contract * 0.75 : 90000;
    for (const Trade& trade : Trades) {
        if (without.contains(QLatin1String(trade.Category))) continue;
        const Money budget(qRound(costs * trade.Share / shares / 50) * 50.0);
        clsJCCategory category;
        category.AddNew();
        category.Job = job.Job;
        category.Category = trade.Category;
        category.Project = job.Project;
        category.Name = trade.Name;
        category.Account = trade.Account;
        category.Budget = budget;
        category.StartDate = plan.Start.addDays(int(trade.Start * 7 * plan.Pace));
        category.FinishDate = category.StartDate().addDays(std::max(1, int(trade.Weeks * 7 * plan.Pace) - 1));
        const double done = double(category.StartDate().daysTo(Today)) /
                            double(category.StartDate().daysTo(category.FinishDate()) + 1);
        category.PercentComplete = std::clamp(done, 0.0, 1.0);
        if (trade.Class == 'S') category.Vendor = trade.Vendor;
        Require(category.Save());
    }
}

} // namespace

QList<JobCost> JobCostsOf(const QDate& month) {
    QList<JobCost> costs;
    clsJCCategory row;
    for (const clsJCCategory& category : Each(row)) {
        const QDate start = category.StartDate(), end = category.FinishDate().addDays(1),
                    from = std::max(start, month), until = std::min(end, month.addMonths(1));
        if (from >= until) continue;
        const Trade& trade = *std::find_if(std::begin(Trades), std::end(Trades), [&](const Trade& known) {
            return category.Category().trimmed() == QLatin1String(known.Category);
        });
        // A few percent beside the budget
        const double overrun = 0.95 + (category.Job().trimmed().toInt() * 7 + trade.Start * 5) % 14 / 100.0,
                     part = double(from.daysTo(until)) / double(start.daysTo(end));
        costs.append({category.Job(), category.Category(), category.Name(), QChar::fromLatin1(trade.Class),
                      trade.Vendor, trade.Account, until.addDays(-1),
                      category.Budget().Times(part * overrun)});
    }
    return costs;
}

Money PostWages(const QDate& month) {
    Money total;
    for (const JobCost& cost : JobCostsOf(month)) {
        if (cost.Class != u"L") continue;
        clsJCDetail detail;
        detail.AddNew();
        detail.Job = cost.Job;
        detail.Category = cost.Category;
        detail.Class = cost.Class;
        detail.Vendor = cost.Vendor;
        detail.Invoice = QStringLiteral("PR") + cost.Date.toString(QStringLiteral("MMdd"));
        detail.InvoiceDate = detail.ProcessingDate = cost.Date;
        detail.Name = QStringLiteral("Payroll - ") + DateText(cost.Date);
        detail.Amount = cost.Amount;
        detail.Hours = cost.Amount.ToDouble() / LaborRate;
        detail.ReadOnly = true;
        Require(detail.Save());
        total += cost.Amount;
    }
    return total;
}

void DemonstrateJC() {
    Transaction transaction(CompanyDatabase());
    clsControlInfo& information = ControlInfo();
    information.JCName[0] = "Superintendent";
    Require(information.Save());
    AddVendors();
    clsJCProject project;
    project.Project = "MAPLE";
    project.Name = "Maple Ridge Subdivision";
    Require(project.Save());
    for (const JobPlan& plan : Jobs) {
        clsJCJob job;
        AddJob(job, plan);
        AddCategories(job, plan);
    }
    transaction.Commit();
}
