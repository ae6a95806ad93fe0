#include "exchange/Schedule.h"

#include "ap/APOrderInvoice.h"
#include "ap/clsAPInvoice.h"
#include "ap/clsAPVendor.h"
#include "exchange/clsSkein.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCJob.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/values/RangeList.h"
#include <QLocale>

namespace {

// Without separators and trailing zeros: 1234.5
QString Plain(Money amount) {
    return QString::number(amount.Rounded().ToDouble(), 'f', QLocale::FloatingPointShortest);
}

XmlElement Document(const char* fromOrders) {
    return {QStringLiteral("ToSchedule"),
            {{QStringLiteral("Who"), Session().User},
             {QStringLiteral("When"),
              QDateTime::currentDateTime().toString(QStringLiteral("M/d/yyyy h:mm:ss AP"))},
             {QStringLiteral("Company"), QString::number(Session().Company)},
             {QStringLiteral("CompanyName"), Session().CompanyName},
             {QStringLiteral("FromPO"), QString::fromLatin1(fromOrders)}},
            {}};
}

void Note(QStringList& vendors, const QString& vendor) {
    if (!vendor.trimmed().isEmpty() && !vendors.contains(vendor)) vendors << vendor;
}

void AddVendors(XmlElement& root, const QStringList& vendors) {
    if (vendors.isEmpty()) return;
    XmlElement& list = root.Add("Vendors");
    for (const QString& code : vendors) {
        clsAPVendor vendor;
        if (!vendor.Read("=", code)) vendor.AddNew(); // its code at least
        const QString place =
            vendor.City().isEmpty() && vendor.State().isEmpty() && vendor.Zip().isEmpty()
                ? QString()
                : QStringLiteral("%1, %2 %3").arg(vendor.City(), vendor.State(), vendor.Zip());
        list.Add("Vendor",
                 {{QStringLiteral("Vendor"), code},
                  {QStringLiteral("Name"), vendor.Name()},
                  {QStringLiteral("Address"), (vendor.Address1() + u' ' + vendor.Address2()).trimmed()},
                  {QStringLiteral("CityStateZip"), place},
                  {QStringLiteral("Voice"), vendor.Phone1()},
                  {QStringLiteral("Mobile"), vendor.Phone2()},
                  {QStringLiteral("Pager"), vendor.Phone3()},
                  {QStringLiteral("Email"), vendor.Email()},
                  {QStringLiteral("Fax"), vendor.Fax()}});
    }
}

QList<std::pair<QString, QString>> Activity(const QString& code, const QString& name, const QString& vendor,
                                            Money budget, const QString& invoiced) {
    return {{QStringLiteral("Activity"), code},
            {QStringLiteral("Name"), name},
            {QStringLiteral("Vendor"), vendor},
            {QStringLiteral("Budget"), Plain(budget)},
            {QStringLiteral("Invoiced"), invoiced}};
}

} // namespace

QString clsSkeinActivity::MakeExportFileName() {
    return QStringLiteral("ToSkeinfromTW%1-%2.xml")
        .arg(Session().Company, 3, 10, QLatin1Char('0'))
        .arg(QDateTime::currentDateTime().toString(QStringLiteral("yyyyMMddhhmmss")));
}

XmlElement JobsForSchedule(const QString& jobs) {
    const ReadLock together(CompanyDatabase());
    XmlElement root = Document("No");
    QStringList vendors;
    clsJCJob row;
    clsJCCategory categories;
    for (const clsJCJob& job : Each(row)) {
        if (!KeyInRangeList(jobs, job.Job(), 6)) continue;
        XmlElement& element = root.Add("Job", {{QStringLiteral("Job"), job.Job()},
                                               {QStringLiteral("Name"), job.Name()},
                                               {QStringLiteral("EarlyStart"), DateText(job.StartDate())},
                                               {QStringLiteral("EarlyFinish"), DateText(job.FinishDate())}});
        for (const clsJCCategory& category : Each(categories, "PrimaryKey", job.Job())) {
            if (!category.Budget() && category.Vendor().trimmed().isEmpty()) continue;
            element.Add("Activity", Activity(category.Category(), category.Name(), category.Vendor(),
                                             category.Budget(), {}));
            Note(vendors, category.Vendor());
        }
    }
    AddVendors(root, vendors);
    return root;
}

XmlElement OrdersForSchedule(const QString& jobs) {
    const ReadLock together(CompanyDatabase());
    const SqlCondition chosen = RangeListToSQL(QStringLiteral("p.Job"), jobs, 6);
    XmlElement root = Document("Yes");
    QStringList vendors;
    struct Group {
        QString Job, Activity, Vendor;
        Money Net, Invoiced;
    };
    QList<Group> groups;
    for (const Values& row : CompanyDatabase().Query(
             QStringLiteral(
                 "SELECT p.Job, l.Activity, p.Vendor, l.\"Net Amount\", l.\"Net Invoiced\" FROM \"PO "
                 "Pending\" p JOIN \"PO Pending Line\" l USING (Number) WHERE p.Status > '1' AND "
                 "l.Activity <> ''%1 ORDER BY p.Job, l.Activity, p.Number, l.\"Line No\"")
                 .arg(chosen.Text.isEmpty() ? QString() : QStringLiteral(" AND ") + chosen.Text),
             chosen.Bound)) {
        const QString job = row[0].ToText(), activity = row[1].ToText();
        if (groups.isEmpty() || groups.last().Job != job || groups.last().Activity != activity)
            groups.append({job, activity, {}, {}, {}});
        groups.last().Vendor = row[2].ToText();
        groups.last().Net += row[3].ToMoney().Rounded();
        groups.last().Invoiced += row[4].ToMoney().Rounded();
        Note(vendors, row[2].ToText());
    }
    clsJCJob job;
    clsSkeinActivity activity;
    for (const Group& group : std::as_const(groups)) {
        if (root.Children.isEmpty() || root.Children.last().Value("Job") != group.Job)
            root.Add("Job", {{QStringLiteral("Job"), group.Job},
                             {QStringLiteral("Name"), job.Read("=", group.Job) ? job.Name() : QString()}});
        if (group.Net)
            root.Children.last().Add(
                "Activity",
                Activity(group.Activity, activity.Read("=", group.Activity) ? activity.Name() : QString(),
                         group.Vendor, group.Net, Plain(group.Invoiced)));
    }
    AddVendors(root, vendors);
    return root;
}

std::optional<ScheduledPayments> ScheduledPayments::Read(const XmlElement& root, QString& problem) {
    if (root.Name != u"FromSkein") {
        problem = QStringLiteral("This XML file does not come from Skein Scheduling.");
        return {};
    }
    ScheduledPayments payments{root.Value("Company").toInt(), {}};
    for (const XmlElement& element : root.Named("Job")) {
        const QString code = FormatKey(element.Value("Job"), 6);
        auto job = std::find_if(payments.Jobs.begin(), payments.Jobs.end(),
                                [&](const ScheduledJob& listed) { return listed.Job == code; });
        if (job == payments.Jobs.end()) job = payments.Jobs.insert(job, {code, {}});
        for (const XmlElement& child : element.Children) {
            ScheduledActivity activity;
            activity.Activity = FormatKey(child.Value("AcctActivityID"), 6);
            activity.Description = child.Value("Description");
            activity.Vendor = FormatKey(child.Value("Vendor"), 6);
            activity.Parent = child.Value("Parent");
            const QString paid = child.Value("PercentPaid").remove(u'%').trimmed();
            bool isNumber = false;
            if (const double percent = paid.toDouble(&isNumber); isNumber && percent >= 0)
                activity.PercentPaid = FNR(std::min(percent, 100.0), 2);
            activity.EarlyStart = ParseDateEntry(child.Value("EarlyStart"));
            activity.EarlyFinish = ParseDateEntry(child.Value("EarlyFinish"));
            activity.IsMilestone = TextToBoolean(child.Value("IsMilestone"));
            if (!activity.Activity.isEmpty()) job->Activities.append(activity);
        }
    }
    if (!payments.Jobs.isEmpty()) return payments;
    problem = QStringLiteral("The import file contains no jobs");
    return {};
}

bool ScheduleRun::Process(const ScheduledPayments& payments, const QStringList& jobs) {
    const int first = NextInvoice;
    return APInvoiceRun::Process([&](const Take& take) {
        NextInvoice = first; // the run may have begun anew
        Skipped.clear();
        Invoices = 0;
        ControlInfo().Update(
            [this](clsControlInfo& information) { information.APNextInvoiceNumber = NextInvoice; });
        for (const ScheduledJob& job : payments.Jobs) {
            if (!jobs.contains(job.Job)) continue;
            QMap<QString, QList<double>> shares; // of activities that are listed several times
            for (const ScheduledActivity& activity : job.Activities)
                if (!activity.IsMilestone && activity.PercentPaid &&
                    !shares[activity.Activity].contains(*activity.PercentPaid))
                    shares[activity.Activity] << *activity.PercentPaid;
            QStringList paid;
            for (const ScheduledActivity& activity : job.Activities) {
                Update(job.Job, activity);
                if (activity.IsMilestone || paid.contains(activity.Activity)) continue;
                const auto skip = [&](const char* why) {
                    Skipped << QStringLiteral("Job %1, activity %2: %3")
                                   .arg(job.Job.trimmed(), activity.Activity.trimmed(), QLatin1String(why));
                };
                paid << activity.Activity;
                if (!activity.PercentPaid)
                    skip("its percentage can't be read.");
                else if (shares[activity.Activity].size() > 1)
                    skip("it is listed twice with different percentages.");
                else
                    Pay(job.Job, activity, take);
            }
        }
    });
}

void ScheduleRun::Update(const QString& code, const ScheduledActivity& activity) {
    if (activity.IsMilestone) {
        clsSkeinMilestone milestone;
        if (!milestone.Read("=", activity.Activity)) milestone.AddNew();
        milestone.Milestone = activity.Activity;
        milestone.Name = activity.Description;
        milestone.EventDate = activity.EarlyStart;
        milestone.Save();
        return;
    }
    clsSkeinActivity known;
    if (!known.Read("=", activity.Activity)) known.AddNew();
    known.Activity = activity.Activity;
    known.Name = activity.Description;
    known.Milestone = activity.Parent;
    known.Save();

    clsJCCategory category;
    clsJCJob job;
    if (!category.Read("=", code, activity.Activity) || !job.Read("=", code)) return;
    if (clsAPVendor().Read("=", activity.Vendor))
        category.Vendor = activity.Vendor;
    else if (!activity.Vendor.isEmpty())
        Skipped << QStringLiteral("Job %1, activity %2: vendor %3, who is not on file")
                       .arg(code.trimmed(), activity.Activity.trimmed(), activity.Vendor.trimmed());
    if (activity.EarlyStart.isValid()) category.StartDate = activity.EarlyStart;
    if (activity.EarlyFinish.isValid()) category.FinishDate = activity.EarlyFinish;
    if (activity.PercentPaid) category.PercentComplete = *activity.PercentPaid / 100;
    category.Save();
    const QDate start = category.StartDate(), finish = category.FinishDate();
    if (start.isValid() && (!job.StartDate().isValid() || start < job.StartDate())) job.StartDate = start;
    if (finish.isValid() && (!job.FinishDate().isValid() || finish > job.FinishDate()))
        job.FinishDate = finish;
    job.Save();
}

// One invoice for each order that carries the activity, for the share that is due and not billed yet.
void ScheduleRun::Pay(const QString& job, const ScheduledActivity& activity, const Take& take) {
    const double share = *activity.PercentPaid / 100;
    for (const Values& row : CompanyDatabase().Query(
             "SELECT DISTINCT p.Number FROM \"PO Pending\" p JOIN \"PO Pending Line\" l USING (Number) WHERE "
             "l.Activity = ? AND p.Job = ? ORDER BY p.Number",
             {activity.Activity, job})) {
        APOrderInvoice drawn(row[0].ToText());
        clsAPVendor vendor;
        const auto skip = [&](const char* why) {
            Skipped << QStringLiteral("Purchase order %1, activity %2: %3")
                           .arg(drawn.Order.Number().trimmed(), activity.Activity.trimmed(),
                                QLatin1String(why));
        };
        bool hasFallen = false;
        Money charges, freight;
        for (APOrderInvoice::Item& item : drawn.Items) {
            const clsPOPendingLine& line = *item.Ordered;
            const double part = line.PartOf(item.Billed);
            const auto due = [&](Money amount) { return amount.Times(share) - amount.Times(part); };
            item.Quantity = 0;
            item.Amount = {};
            const Money net = due(line.NetAmount()), goods = due(line.ExtendedCost()), more = net - goods;
            if (line.Activity() != activity.Activity || net.Abs() <= 1_usd || !goods) continue;
            item.Quantity = FNR((share - part) * line.QuantityOrdered(), 9);
            item.Amount = goods;
            charges += more;
            freight += ShareOf(more, line.Freight(), line.SalesTax() + line.Freight()).Rounded();
            hasFallen |= net < Money();
        }
        if (!drawn.Billed()) continue;
        if (drawn.Order.WaitsForIssue()) {
            skip("it waits to be issued.");
            continue;
        }
        if (!vendor.Read("=", drawn.Order.Vendor())) {
            skip("its vendor is not on file.");
            continue;
        }
        if (hasFallen && (drawn.Order.IsComplete() || drawn.Order.Ended())) {
            skip("the order is complete; its share has fallen.");
            continue;
        }
        const Money ordered = drawn.Order.PORevision().FreightAmount();
        drawn.SalesTax = charges - freight;
        drawn.Freight =
            drawn.OpenFreight(freight, (freight < Money()) == (ordered < Money()) ? ordered : Money());
        clsAPInvoice invoice;
        while (invoice.ReadBy("PrimaryKey", "=", vendor.Vendor(), QString::number(NextInvoice)))
            ++NextInvoice;
        invoice.Begin(vendor, QString::number(NextInvoice++));
        invoice.InvoiceDate = Date;
        SetEntered(invoice);
        if (drawn.Order.Class().isEmpty()) drawn.Order.Class = vendor.Subcontractor() ? "S" : "M";
        drawn.Fill(invoice, vendor);
        for (clsAPLine& line : invoice.Lines())
            for (const clsPOPendingLine& ordered : drawn.Order.Lines())
                if (ordered.LineNo() == line.LineNo() && !line.Job().isEmpty() && !ordered.Class().isEmpty())
                    line.Class = ordered.Class();
        invoice.DiscountRate = vendor.DiscountRate();
        invoice.ComputeDiscount();
        invoice.Description = activity.Description;
        const auto lacks = [&](Money withheld, const QDate& expires) {
            return !withheld && (!expires.isValid() || invoice.InvoiceDate() > expires);
        };
        invoice.Hold = lacks(invoice.WorkersComp(), vendor.WorkersCompCertificateExpires()) ||
                       lacks(invoice.GeneralLiability(), vendor.GeneralLiabInsuranceExpires());
        invoice.AllocateLineAdjustments();
        take(invoice);
        ++Invoices;
        ControlInfo().Update(
            [this](clsControlInfo& information) { information.APNextInvoiceNumber = NextInvoice; });
    }
}
