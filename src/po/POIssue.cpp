#include "po/POIssue.h"

#include "ap/clsAPVendor.h"
#include "gl/GLBatch.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCJob.h"
#include "po/OrderChoice.h"
#include "po/POMessages.h"
#include "po/clsPOPending.h"
#include "po/clsPORemaining.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"

// The work tables of the reports.

// What all chosen orders ask of a job's category.
class clsPOBudget : public Record {
public:
    explicit clsPOBudget(Database& database) : Record(database, "PO Budget", "clsPOBudget") {}

    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> Category{this, "Category", 6, Key<6>};
    Field<Money> VarianceAmount{this, "Variance Amount"};
    Field<Money> Actual{this, "Actual"};                  // without the variance
    Field<Money> OriginalBudget{this, "Original Budget"}; // what was left before this issue
    Field<QString> OverBudget{this, "Over Budget", 1};    // "1" or "0"
    Field<Money> BudgetRemaining{this, "Budget Remaining"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Job", "Category"}); }
};

// An order that has lines in the category, with the totals of the whole order.
class clsPOBudgetLine : public Record {
public:
    explicit clsPOBudgetLine(Database& database) : Record(database, "PO Budget Line", "clsPOBudgetLine") {}

    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> Category{this, "Category", 6, Key<6>};
    Field<QString> Number{this, "Number", 10, Key<10>};
    Field<short> Revision{this, "Revision"};
    Field<QString> POType{this, "Type", 1};
    Field<Money> OriginalNet{this, "Original Net"};
    Field<Money> AdjustedNet{this, "Adjusted Net"};
    Field<Money> TaxAmount{this, "Tax Amount"};
    Field<Money> NetAmount{this, "Net Amount"};
    Field<Money> FreightAmount{this, "Freight Amount"};
    Field<Money> DiscountAmount{this, "Discount Amount"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Job", "Category", "Number"}); }
};

class clsPOIssued : public Record {
public:
    explicit clsPOIssued(Database& database) : Record(database, "PO Issued", "clsPOIssued") {}

    Field<QString> Number{this, "Number", 10, Key<10>};
    Field<QString> POType{this, "Type", 1};
    Field<short> Revision{this, "Revision"};
    Field<QString> Vendor{this, "Vendor", 6, Key<6>};
    Field<QString> VendorName{this, "Vendor Name", 50};
    Field<QString> Name{this, "Name", 50};
    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> JobName{this, "Job Name", 50};
    Field<QString> Class{this, "Class", 1};
    Field<Money> OriginalNet{this, "Original Net"};
    Field<Money> NetAmount{this, "Net Amount"};
    Field<Money> SubTotal{this, "Sub Total"};
    Field<double> TaxRate{this, "Tax Rate"};
    Field<Money> TaxAmount{this, "Tax Amount"};
    Field<double> FreightRate{this, "Freight Rate"};
    Field<Money> FreightAmount{this, "Freight Amount"};
    Field<double> DiscountRate{this, "Discount Rate"};
    Field<Money> DiscountAmount{this, "Discount Amount"};
    Field<Money> AdjustedNet{this, "Adjusted Net"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Number"}); }
};

class clsPOIssuedLine : public Record {
public:
    explicit clsPOIssuedLine(Database& database) : Record(database, "PO Issued Line", "clsPOIssuedLine") {}

    Field<QString> Number{this, "Number", 10, Key<10>};
    Field<QString> Job{this, "Job", 6, Key<6>};
    Field<QString> Category{this, "Category", 6, Key<6>};
    Field<QString> Name{this, "Name", 50};
    Field<Money> Actual{this, "Actual"};
    Field<Money> Budget{this, "Budget"}; // what the orders before this one have left
    Field<Money> Remaining{this, "Remaining"};

protected:
    void Describe(TableLayout& layout) const override { layout.PrimaryKey({"Number", "Job", "Category"}); }
};

namespace {

bool IsOverBudget(clsPOPending& order, clsPOBudget& budget) {
    const QMap<QString, Money> added = AddedByIssue(order);
    return std::any_of(added.keyValueBegin(), added.keyValueEnd(), [&](const auto& item) {
        return item.second > Money() && budget.Read("=", order.Job(), item.first) &&
               budget.OverBudget() == u"1";
    });
}

// Gives what the order commits.
Money AddToAudit(clsPOPending& order, clsPOBudget& budgets, clsPOIssued& issued, clsPOIssuedLine& row,
                 QMap<std::pair<QString, QString>, Money>& left) {
    issued.AddNew();
    issued.Number = order.Number();
    issued.POType = order.POType();
    issued.Revision = order.Revision();
    issued.Vendor = order.Vendor();
    if (clsAPVendor vendor; vendor.Read("=", order.Vendor())) issued.VendorName = vendor.Name();
    issued.Name = order.Description();
    issued.Job = order.Job();
    if (clsJCJob job; job.Read("=", order.Job())) issued.JobName = job.Name();
    issued.Class = order.Class();
    if (order.Status() != POStatuses::Pending) issued.OriginalNet = order.OriginalNet();
    const clsPORevisions& totals = order.PORevision();
    issued.NetAmount = totals.NetAmount();
    issued.SubTotal = totals.GrossAmount();
    issued.TaxRate = totals.TaxRate();
    issued.TaxAmount = totals.TaxAmount();
    issued.FreightRate = totals.FreightRate();
    issued.FreightAmount = totals.FreightAmount();
    issued.DiscountRate = totals.DiscountRate();
    issued.DiscountAmount = totals.DiscountAmount();
    Money adjusted, added;
    for (const clsPOPendingLine& line : order.Lines()) adjusted += line.AdjustedNet();
    for (const auto& [number, amount] : AddedByIssue(order).asKeyValueRange()) {
        const std::pair category(order.Job(), number);
        if (!left.contains(category)) {
            budgets.Read("=", order.Job(), number);
            left.insert(category, budgets.OriginalBudget());
        }
        row.AddNew();
        row.Number = order.Number();
        row.Job = order.Job();
        row.Category = number;
        if (clsJCCategory named; named.Read("=", order.Job(), number)) row.Name = named.Name();
        row.Budget = left[category];
        row.Actual = amount;
        row.Remaining = left[category] -= amount;
        row.Save();
        added += amount;
    }
    issued.AdjustedNet = adjusted;
    issued.Save();
    return added;
}

} // namespace

QStringList POIssue::Chosen(const QString& condition) const {
    return OrderChoice{.Vendors = Vendors, .Numbers = Numbers}.Find(
        {condition + QStringLiteral(" AND Type <> '' AND instr(?, Type) > 0"), {Types}});
}

// True when a category is over budget.
bool POIssue::CheckBudgets(const QStringList& numbers, clsPOBudget& budget, clsPOBudgetLine& lines) {
    bool isOver = false;
    const RemainingBudgets budgets;
    clsPOPending order;
    for (const QString& number : numbers) {
        order.Read("=", number);
        const clsPORevisions& totals = order.PORevision();
        QMap<QString, Money> variances;
        for (const clsPOPendingLine& line : order.Lines())
            variances[line.Category()] += line.VarianceAmount();
        for (const auto& [category, added] : AddedByIssue(order).asKeyValueRange()) {
            if (!budget.Read("=", order.Job(), category)) {
                budget.AddNew();
                budget.Job = order.Job();
                budget.Category = category;
                budget.OverBudget = "0";
                budget.OriginalBudget = budgets.Available(order.Job(), category);
            }
            budget.VarianceAmount = budget.VarianceAmount() + variances[category];
            budget.Actual = budget.Actual() + added - variances[category];
            budget.BudgetRemaining = budget.OriginalBudget() - budget.Actual();
            // One that is not on file has no budget to exceed.
            if (budget.BudgetRemaining() < Money() && added > Money() &&
                clsJCCategory().Read("=", order.Job(), category) && clsJCCategory().HasBudgets(order.Job())) {
                budget.OverBudget = "1";
                isOver = true;
            }
            budget.Save();
            lines.AddNew();
            lines.Job = order.Job();
            lines.Category = category;
            lines.Number = order.Number();
            lines.Revision = order.Revision();
            lines.POType = order.POType();
            lines.OriginalNet = totals.PreviousNet();
            lines.AdjustedNet = totals.NetAmount() - totals.PreviousNet();
            lines.TaxAmount = totals.TaxAmount();
            lines.NetAmount = totals.NetAmount();
            lines.FreightAmount = totals.FreightAmount();
            lines.DiscountAmount = totals.DiscountAmount();
            lines.Save();
        }
    }
    return isOver;
}

void POIssue::Issue(clsPOPending& order) const {
    order.BeginChange();
    for (clsPOPendingLine& line : order.Lines()) {
        line.OriginalNet = line.NetAmount();
        line.AdjustedNet = Money();
    }
    order.DateIssued = Date; // also when the control information could not take it
    order.WhoIssued = Session().User;
    order.IsProcessed = "1";
    order.IsPrinted = false;
    order.EndChange();
}

POIssue::Result POIssue::Process() {
    if (!CheckPostingDate(Date, QStringLiteral("Purchase Order: Issue - Print"))) return MonthIsClosed;
    ControlInfo().Read();

    clsReport verification, audit;
    InitReport(verification,
               VerifyByNumber ? QStringLiteral("Poverifp.rpt") : QStringLiteral("Poverifc.rpt"));
    InitReport(audit, QStringLiteral("Poaudit.rpt"));
    auto& budget = verification.WorkTable<clsPOBudget>();
    auto& budgetLines = verification.WorkTable<clsPOBudgetLine>();
    auto& issued = audit.WorkTable<clsPOIssued>();
    auto& issuedLines = audit.WorkTable<clsPOIssuedLine>();
    bool isOver = false;
    Forms forms;
    const bool done = RunInTransaction(CompanyDatabase(), POTitle, [&] {
        forms.clear();
        Issued = 0;
        Amount = {};
        const QStringList numbers = Chosen(clsPOPending::Waiting);
        if (numbers.isEmpty())
            Abandon(QStringLiteral("There is no Pending PO waiting to be processed."), POTitle);
        isOver = CheckBudgets(numbers, budget, budgetLines) && !ControlInfo().POIssueOverBudget();
        QStringList held;
        QMap<std::pair<QString, QString>, Money> left;
        Progress progress(QStringLiteral("Issuing Purchase Orders"), int(numbers.size()));
        clsPOPending order;
        for (const QString& number : numbers) {
            progress.Advance();
            order.Read("=", number);
            if (isOver && !order.OverrunBudget() && IsOverBudget(order, budget)) {
                held << number.trimmed();
                continue;
            }
            Amount += AddToAudit(order, budget, issued, issuedLines, left);
            ++Issued;
            Issue(order);
            forms[order.FormName().toLower()] << number;
        }
        if (!isOver) return;
        QString text = QStringLiteral("Some job categories on line are Over Budget. POs including those\n"
                                      "categories may not process. You can check the Category Over Budget\n"
                                      "report if requested.");
        if (!held.isEmpty())
            text = FirstLines(
                text + QStringLiteral("\n\nTo issue one anyway, select \"Overrun Budget\" in the order."
                                      "\n\nThese were not issued:"),
                held);
        Say(text);
    });
    if (!done) return NothingDone;
    const auto print = [&] {
        verification.Destination = audit.Destination = clsReport::Printer;
        if (isOver && PrintVerification) verification.Action();
        if (forms.isEmpty()) return;
        ControlInfo().UpdateIfFree([this](clsControlInfo& fresh) {
            fresh.MoveSysDate(Date);
            fresh.BeginBatch("PO", Date);
        });
        if (PrintForms) {
            Print(forms);
            Say(QStringLiteral("Remove forms from the printer and feed it with plain paper."));
        }
        audit.Action();
    };
    AfterSave(print, POTitle);
    return Finished;
}

bool POIssue::Reprint() {
    Forms forms;
    clsPOPending order;
    for (const QString& number : Chosen(clsPOPending::Issued))
        if (order.Read("=", number)) forms[order.FormName().toLower()] << number;
    if (!forms.isEmpty()) return Print(forms);
    Say(QStringLiteral("There is no Issued PO to re-print."));
    return false;
}

bool POIssue::Print(const Forms& forms) {
    const QStringList known = ReportTemplates(QStringLiteral("Poz*.rpt"));
    for (const auto& [form, numbers] : forms.asKeyValueRange()) {
        if (!known.contains(form, Qt::CaseInsensitive)) {
            Say(QStringLiteral("The form \"%1\" is not on file.  Its purchase orders are not printed.")
                    .arg(form),
                ExclamationIcon);
            continue;
        }
        const QString orders = numbers.size() == 1 ? QStringLiteral("1 purchase order")
                                                   : QStringLiteral("%1 purchase orders").arg(numbers.size());
        if (AppMsgBox(QStringLiteral("Print %1?\nRemove paper from the printer and load it with Form %2."
                                     "\n\nIf you have no printed forms, leave plain paper in.  Purchase "
                                     "orders print complete on it.")
                          .arg(orders, form.sliced(3).chopped(4).toUpper()),
                      OKCancel | InformationIcon, POTitle) != AnswerOK)
            return false;
        QStringList quoted;
        for (QString number : numbers) quoted << u'"' + number.replace(u'"', QStringLiteral("\"\"")) + u'"';
        clsReport report;
        InitReport(report, form);
        // An order that someone revises meanwhile waits for its next issue.
        report.SelectionFormula =
            QStringLiteral("({PO Pending.Is Processed} = \"1\" or {PO Pending.Status} = \"4\") and "
                           "{PO Pending.Number} in [%1]")
                .arg(quoted.join(u','));
        report.Destination = clsReport::Printer;
        if (!report.Action(true)) continue;
        RunInTransaction(CompanyDatabase(), POTitle, [&printed = numbers] {
            clsPOPending order;
            for (const QString& number : printed) {
                if (!order.Read("=", number) || order.WaitsForIssue()) continue;
                order.IsPrinted = true;
                order.Save();
                WriteNumberLog(order);
            }
        });
    }
    return true;
}
