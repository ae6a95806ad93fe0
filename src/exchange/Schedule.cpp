/*
 * Exchanges jobs with a scheduling program through XML, and bills what its answer makes due.
 * JobsForSchedule and OrdersForSchedule build the outgoing tree, one from job categories and the
 * other from order lines; ScheduledPayments::Read takes in the document that comes back, with a
 * percentage paid for each activity. From that ScheduleRun::Process stores activities and dates,
 * gathers a DueShare for each activity, asks once about amounts to take back, and then draws the
 * invoices. DueOfOrder subtracts what is billed from the share, so only the difference is
 * invoiced. Each run resets what Remarks tells afterwards.
 */
#include "exchange/Schedule.h"

#include "ap/APOrderInvoice.h"
#include "ap/APPosting.h"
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
    // Rounding first keeps small fractions out of the text, and the 'f' format keeps large amounts
    // from being written with an exponent.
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
        // Without the test a vendor with no city, state and zip would be sent as a bare comma.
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

// Both exports use the same five attributes; JobsForSchedule has no figures of invoices and leaves
// Invoiced empty.
QList<std::pair<QString, QString>> Activity(const QString& code, const QString& name, const QString& vendor,
                                            Money budget, const QString& invoiced) {
    return {{QStringLiteral("Activity"), code},
            {QStringLiteral("Name"), name},
            {QStringLiteral("Vendor"), vendor},
            {QStringLiteral("Budget"), Plain(budget)},
            {QStringLiteral("Invoiced"), invoiced}};
}

} // namespace

// Company 7 at 2:07:09 PM gives ToSkeinfromTW007- and a time that ends in 140709. The digits run
// from year to second, so names of one company sort by age; two within one second are the same.
QString clsSkeinActivity::MakeExportFileName() {
    return QStringLiteral("ToSkeinfromTW%1-%2.xml")
        .arg(Session().Company, 3, 10, QLatin1Char('0'))
        .arg(QDateTime::currentDateTime().toString(QStringLiteral("yyyyMMddhhmmss")));
}

XmlElement JobsForSchedule(const QString& jobs) {
    // Held until the function returns, so that jobs, categories and vendors are read in one state.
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
    // The query sorts by job and activity, so the rows of one group follow each other and a look
    // at the last group is enough. Without that order an activity would be split.
    QList<Group> groups;
    for (const Values& row : CompanyDatabase().Query(
             QStringLiteral(
                 R"(SELECT p.Job, l.Activity, p.Vendor, l."Net Amount", l."Net Invoiced" )"
                 R"(FROM "PO Pending" p JOIN "PO Pending Line" l USING (Number) WHERE p.Status > '1' )"
                 R"(AND l.Activity <> ''%1 ORDER BY p.Job, l.Activity, p.Number, l."Line No")")
                 .arg(chosen.Text.isEmpty() ? QString() : QStringLiteral(" AND ") + chosen.Text),
             chosen.Bound)) {
        const QString job = row[0].ToText(), activity = row[1].ToText();
        if (groups.isEmpty() || groups.last().Job != job || groups.last().Activity != activity)
            groups.append({job, activity, {}, {}, {}});
        // The last row wins: if orders 101 and 105 have one activity for different vendors, the
        // activity shows the vendor of 105, while the Vendors list gets both.
        groups.last().Vendor = row[2].ToText();
        groups.last().Net += row[3].ToMoney().Rounded();
        groups.last().Invoiced += row[4].ToMoney().Rounded();
        Note(vendors, row[2].ToText());
    }
    clsJCJob job;
    clsSkeinActivity activity;
    for (const Group& group : std::as_const(groups)) {
        // Groups are sorted by job, so a new element is due only when the last one has another
        // job. It is added before the net is looked at: a job whose activities all come to zero is
        // still sent, without activities.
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
    // A job may be listed in several places; its activities are gathered in one entry. Indexes
    // stay right when the list grows, pointers might not.
    QHash<QString, qsizetype> places; // of the jobs
    for (const XmlElement& element : root.Named("Job")) {
        const QString code = FormatKey(element.Value("Job"), 6);
        if (!places.contains(code)) {
            places.insert(code, payments.Jobs.size());
            payments.Jobs.append({code, {}});
        }
        for (const XmlElement& child : element.Children) {
            ScheduledActivity activity;
            activity.Activity = FormatKey(child.Value("AcctActivityID"), 6);
            activity.Description = child.Value("Description");
            activity.Vendor = FormatKey(child.Value("Vendor"), 6);
            activity.Parent = child.Value("Parent");
            // 45% and 45 both give 45, and 120 counts as 100. Text that is no number, or is below
            // zero, leaves PercentPaid empty, which ScheduleRun::Update reports; it is not the
            // same as 0.
            const QString paid = child.Value("PercentPaid").remove(u'%').trimmed();
            bool isNumber = false;
            if (const double percent = paid.toDouble(&isNumber); isNumber && percent >= 0)
                activity.PercentPaid = FNR(std::min(percent, 100.0), 2);
            activity.EarlyStart = ParseDateEntry(child.Value("EarlyStart"));
            activity.EarlyFinish = ParseDateEntry(child.Value("EarlyFinish"));
            activity.IsMilestone = TextToBoolean(child.Value("IsMilestone"));
            // Without a code it can't be matched to anything on file. The job stays even when none
            // of its activities has one.
            if (!activity.Activity.isEmpty()) payments.Jobs[places[code]].Activities.append(activity);
        }
    }
    if (!payments.Jobs.isEmpty()) return payments;
    problem = QStringLiteral("The import file contains no jobs");
    return {};
}

// The share of an activity that is due by now
struct DueShare {
    QString Job, Activity, Description;
    double Share; // 1 for all of it
};

namespace {

// Lines that come from an estimate have no activity. Their category tells which one they belong to.
enum class Lines { OfActivity, WithoutActivity };

// The bound values follow the order of the marks: the activity's condition comes before the job.
// For lines without an activity the same code is looked for as their category. An order with
// several such lines is given once.
QStringList OrdersWith(Lines lines, const DueShare& due) {
    QStringList numbers;
    for (const Values& row : CompanyDatabase().Query(
             QStringLiteral(R"(SELECT DISTINCT p.Number FROM "PO Pending" p JOIN "PO Pending Line" l )"
                            R"(USING (Number) WHERE %1 AND p.Job = ? ORDER BY p.Number)")
                 .arg(lines == Lines::OfActivity ? QStringLiteral("l.Activity = ?")
                                                 : QStringLiteral("l.Activity = '' AND l.Category = ?")),
             {due.Activity, due.Job}))
        numbers << row[0].ToText();
    return numbers;
}

// What a share makes due of an order and is not billed yet
struct DueOfOrder {
    APOrderInvoice Drawn;
    bool HasFallen = false; // less of a line is due than is billed

    // Turns what the order has billed into what is still open, line by line. Take 100 ordered with
    // goods of 1000, freight of 50 and a net of 1080, a share of 0.6 and 0.25 billed: quantity 35,
    // goods 600 - 250 = 350, freight 30 - 12.50 = 17.50, net 648 - 270 = 378. The charges are 378
    // - 350 = 28, of which 10.50 is tax.
    DueOfOrder(const QString& order, Lines lines, const DueShare& due) : Drawn(order) {
        Money charges, freight; // what comes on top of the goods, and the freight in that
        for (APOrderInvoice::Item& item : Drawn.Items) {
            const clsPOPendingLine& line = *item.Ordered;
            const double part = line.PartOf(item.Billed);
            // Below zero when more is billed than is due: a share of 0.5 with 0.8 billed makes
            // -300 of 1000.
            const auto open = [&](Money amount) { return amount.Times(due.Share) - amount.Times(part); };
            item.Quantity = 0;
            item.Amount = {};
            const bool isMeant = lines == Lines::OfActivity
                                     ? line.Activity() == due.Activity
                                     : line.Activity().isEmpty() && line.Category() == due.Activity;
            const Money net = open(line.NetAmount()), goods = open(line.ExtendedCost());
            // A difference of up to one dollar either way is left alone, so small remainders make
            // no invoice.
            if (!isMeant || net.Abs() <= 1_usd || !goods) continue;
            HasFallen |= due.Share < part;
            item.Quantity = FNR((due.Share - part) * line.QuantityOrdered(), QuantityDecimals);
            item.Amount = goods;
            charges += net - goods;
            freight += open(line.Freight());
        }
        // The order's own freight counts only if it has the sign of the open freight; -12.50 open
        // against 50 ordered passes zero to OpenFreight.
        const Money ordered = Drawn.Order.PORevision().FreightAmount();
        Drawn.SalesTax = charges - freight;
        Drawn.Freight =
            Drawn.OpenFreight(freight, (freight < Money()) == (ordered < Money()) ? ordered : Money());
    }
    // Invoices that were typed may have billed one line whole and another not at all: the sum counts.
    bool TakesBack() const { return HasFallen && Drawn.Total() < Money(); }
    // Ticked so by the user, who expects no more invoices
    bool IsClosed() { return Drawn.Order.IsComplete() && Drawn.Order.HasOpenLines(); }
    // Why it can't be billed; empty when it can
    QString Problem() {
        if (Drawn.Order.WaitsForIssue()) return QStringLiteral("it has not been issued yet.");
        if (!clsAPVendor().Read("=", Drawn.Order.Vendor()))
            return QStringLiteral("its vendor is not on file.");
        // Asked before IsClosed alone, whose text would call a negative amount due.
        if (TakesBack() && (IsClosed() || Drawn.Order.Ended()))
            return QStringLiteral("more was billed than is due, but the order is complete.");
        if (IsClosed()) return Drawn.Total().ToText() + QStringLiteral(" is due, but the order is complete.");
        return {};
    }
    QString Text(const DueShare& due, const QString& what) const {
        return QStringLiteral("PO %1, activity %2: %3")
            .arg(Drawn.Order.Number().trimmed(), due.Activity.trimmed(), what);
    }
};

// An older document, or an invoice that was typed, makes less due than is billed. Nothing is taken back unasked.
bool MayTakeBack(const QList<DueShare>& shares) {
    // Works out the same figures as Pay but draws no invoice. Only orders without a problem are
    // named, since Pay leaves out the others anyway. With nothing to take back no question comes,
    // and the answer is false.
    QStringList amounts;
    for (const DueShare& due : shares)
        for (const QString& number : OrdersWith(Lines::OfActivity, due)) {
            DueOfOrder part(number, Lines::OfActivity, due);
            if (part.TakesBack() && part.Problem().isEmpty())
                amounts << part.Text(due, part.Drawn.Total().ToText());
        }
    return !amounts.isEmpty() &&
           AskCarefully(
               FirstLines(QStringLiteral("Take these amounts back from the vendors?  More was billed than is "
                                         "due by the schedule:"),
                          amounts) +
                   QStringLiteral("\n\n\"No\" leaves them as they are, and updates everything else."),
               ScheduleTitle);
}

// The insurance that neither a certificate nor a withheld premium covers
QStringList Uninsured(const clsAPInvoice& invoice, const clsAPVendor& vendor) {
    QStringList lacking;
    const auto check = [&](const char* insurance, Money withheld, const QDate& expires) {
        // A premium withheld on the invoice covers it by itself. A certificate has to be valid on
        // the invoice's date, and its last day still counts.
        if (!withheld && (!expires.isValid() || invoice.InvoiceDate() > expires))
            lacking << QStringLiteral("%1 certificate %2")
                           .arg(QLatin1String(insurance), expires.isValid() ? QStringLiteral("has expired")
                                                                            : QStringLiteral("is missing"));
    };
    check("Worker's Comp", invoice.WorkersComp(), vendor.WorkersCompCertificateExpires());
    check("General Liability", invoice.GeneralLiability(), vendor.GeneralLiabInsuranceExpires());
    return lacking;
}

} // namespace

bool ScheduleRun::Process(const ScheduledPayments& payments, const QStringList& jobs) {
    // Kept outside the lambda, since Pay raises NextInvoice: a run from 500 that got to 503 and
    // begins anew has to start at 500 again.
    const int first = NextInvoice;
    return APInvoiceRun::Process([&](const Take& take) {
        NextInvoice = first; // the run may have begun anew
        Skipped.clear();
        Held.clear();
        lacksActivities = false;
        Invoices = 0;
        ControlInfo().Update(
            [this](clsControlInfo& information) { information.APNextInvoiceNumber = NextInvoice; });
        QList<DueShare> shares;
        for (const ScheduledJob& job : payments.Jobs)
            if (jobs.contains(job.Job)) Update(job, shares);
        // After each Update, as it needs all shares for its one question, and before the first
        // Pay, so that no invoice is drawn while the user decides.
        const bool takesBack = MayTakeBack(shares);
        for (const DueShare& due : std::as_const(shares)) Pay(due, takesBack, take);
    });
}

QString ScheduleRun::Remarks() const {
    QStringList texts;
    if (!Skipped.isEmpty()) texts << FirstLines(QStringLiteral("These were left out:"), Skipped);
    if (lacksActivities)
        texts << QStringLiteral("Enter the invoices by hand where the lines have no activity.");
    // Held is keyed by vendor and reason, so a vendor with invoices 501 and 502 takes one line
    // that names both numbers.
    QStringList held;
    for (const auto& [reason, invoices] : Held.asKeyValueRange())
        held << QStringLiteral("%1 (invoice %2)").arg(reason, invoices.join(QStringLiteral(", ")));
    if (!held.isEmpty())
        texts << FirstLines(
            QStringLiteral("The invoices of these vendors are on \"Hold\" until you mark them \"Pay\" in "
                           "\"Checks by Range\":"),
            held);
    return texts.join(QStringLiteral("\n\n"));
}

void ScheduleRun::Update(const ScheduledJob& job, QList<DueShare>& due) {
    // Gathered in a pass of its own, because the second pass decides at the first mention of an
    // activity. 50 listed twice is one value and can be paid; 50 and 60 are two, and the activity
    // is left out.
    QMap<QString, QList<double>> percents; // of activities that are listed several times
    for (const ScheduledActivity& activity : job.Activities)
        if (!activity.IsMilestone && activity.PercentPaid &&
            !percents[activity.Activity].contains(*activity.PercentPaid))
            percents[activity.Activity] << *activity.PercentPaid;
    QStringList known;
    for (const ScheduledActivity& activity : job.Activities) {
        Update(job.Job, activity);
        // Milestones get no share. A repeated activity ends here, since a second share would make
        // MayTakeBack name its amounts twice.
        if (activity.IsMilestone || known.contains(activity.Activity)) continue;
        const auto skip = [&](const char* why) {
            Skipped << QStringLiteral("Job %1, activity %2: %3")
                           .arg(job.Job.trimmed(), activity.Activity.trimmed(), QLatin1String(why));
        };
        known << activity.Activity;
        if (!activity.PercentPaid)
            skip("its percentage can't be read.");
        else if (percents[activity.Activity].size() > 1)
            skip("it is listed twice with different percentages.");
        else
            due.append({job.Job, activity.Activity, activity.Description, *activity.PercentPaid / 100});
    }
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
    // Without a category of the same code in this job, only the list of activities is updated.
    if (!category.Read("=", code, activity.Activity) || !job.Read("=", code)) return;
    // A vendor not on file leaves the category's own in place and is reported; an empty one leaves
    // it without a word.
    if (clsAPVendor().Read("=", activity.Vendor))
        category.Vendor = activity.Vendor;
    else if (!activity.Vendor.isEmpty())
        Skipped << QStringLiteral("Job %1, activity %2: vendor %3, who is not on file")
                       .arg(code.trimmed(), activity.Activity.trimmed(), activity.Vendor.trimmed());
    if (activity.EarlyStart.isValid()) category.StartDate = activity.EarlyStart;
    if (activity.EarlyFinish.isValid()) category.FinishDate = activity.EarlyFinish;
    if (activity.PercentPaid) category.PercentComplete = *activity.PercentPaid / 100;
    category.Save();
    // Taken from the category and not the document, so an older date counts where the new one
    // couldn't be read.
    const QDate start = category.StartDate(), finish = category.FinishDate();
    // The job's span only grows: days 10 to 20 with a category from 8 to 15 become 8 to 20. A
    // missing date is filled in.
    if (start.isValid() && (!job.StartDate().isValid() || start < job.StartDate())) job.StartDate = start;
    if (finish.isValid() && (!job.FinishDate().isValid() || finish > job.FinishDate()))
        job.FinishDate = finish;
    job.Save();
}

// One invoice for each order that carries the activity, for the share that is due and not billed yet.
void ScheduleRun::Pay(const DueShare& due, bool takesBack, const Take& take) {
    for (const QString& number : OrdersWith(Lines::OfActivity, due)) {
        DueOfOrder part(number, Lines::OfActivity, due);
        APOrderInvoice& drawn = part.Drawn;
        if (!drawn.Billed()) continue;
        if (const QString problem = part.Problem(); !problem.isEmpty()) {
            Skipped << part.Text(due, problem);
            continue;
        }
        if (part.TakesBack() && !takesBack) continue;
        clsAPVendor vendor;
        vendor.Read("=", drawn.Order.Vendor());
        clsAPInvoice invoice;
        // A number counts as used for this vendor only, as the key has both. With 500 and 501 on
        // file for the vendor, 502 is taken, and later invoices go on from there.
        while (invoice.ReadBy("PrimaryKey", "=", vendor.Vendor(), QString::number(NextInvoice)))
            ++NextInvoice;
        invoice.Begin(vendor, QString::number(NextInvoice));
        invoice.InvoiceDate = Date;
        SetEntered(invoice);
        if (drawn.Order.Class().isEmpty()) drawn.Order.Class = vendor.CostClass();
        drawn.Fill(invoice, vendor);
        // Classes of the order's lines take precedence over what Fill has set. Lines are matched
        // by number, and those without a job keep theirs.
        for (clsAPLine& line : invoice.Lines())
            for (const clsPOPendingLine& ordered : drawn.Order.Lines())
                if (ordered.LineNo() == line.LineNo() && !line.Job().isEmpty() && !ordered.Class().isEmpty())
                    line.Class = ordered.Class();
        invoice.DiscountRate = vendor.DiscountRate();
        invoice.ComputeDiscount();
        invoice.Description = due.Description;
        // What is taken back lowers what the vendor is paid.
        const QStringList uninsured =
            invoice.NetAmount() > Money() ? Uninsured(invoice, vendor) : QStringList();
        // Decided after Fill and the discount, because the check needs the invoice's net amount
        // and withheld premiums.
        invoice.Hold = !uninsured.isEmpty();
        invoice.AllocateLineAdjustments();
        // An invoice that fails here uses up no number: the next order can get it, and Held
        // doesn't name it.
        if (const QString problem = APPosting::Problem(nullptr, &invoice); !problem.isEmpty()) {
            Skipped << part.Text(due, problem);
            continue;
        }
        if (invoice.Hold())
            Held[vendor.Vendor().trimmed() + QStringLiteral(": ") + uninsured.join(QStringLiteral(", "))]
                << invoice.Invoice().trimmed();
        take(invoice);
        ++Invoices;
        ++NextInvoice;
        ControlInfo().Update(
            [this](clsControlInfo& information) { information.APNextInvoiceNumber = NextInvoice; });
    }
    // This loop only reports. Its lines have no activity to bill by, so their amounts are named
    // for entry by hand; totals at or below zero and closed orders are passed over.
    for (const QString& number : OrdersWith(Lines::WithoutActivity, due)) {
        DueOfOrder part(number, Lines::WithoutActivity, due);
        const Money open = part.Drawn.Total();
        if (open <= Money() || part.IsClosed()) continue;
        Skipped << part.Text(due, open.ToText() + QStringLiteral(" is due, but its lines have no activity."));
        lacksActivities = true;
    }
}
