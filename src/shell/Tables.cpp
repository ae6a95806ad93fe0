#include "ap/APOrderInvoice.h"
#include "ap/clsAPCheck.h"
#include "ap/clsAPInvoice.h"
#include "ap/clsAPLine.h"
#include "ap/clsAPPayment.h"
#include "ap/clsAPVendor.h"
#include "ar/clsARCustomer.h"
#include "ar/clsARInvoice.h"
#include "ar/clsARLine.h"
#include "ar/clsARPayment.h"
#include "ar/clsARReceipt.h"
#include "ar/clsARRecurringInvoice.h"
#include "cb/clsCBProcessed.h"
#include "exchange/clsSkein.h"
#include "gl/InvoiceMonths.h"
#include "gl/clsBankAcct.h"
#include "gl/clsGLAccount.h"
#include "gl/clsGLDivision.h"
#include "gl/clsGLPosting.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCClass.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCFormerJob.h"
#include "jc/clsJCJob.h"
#include "jc/clsJCPayment.h"
#include "jc/clsJCProject.h"
#include "po/Catalog.h"
#include "po/PONumbers.h"
#include "po/clsPOCatalog.h"
#include "po/clsPONumberLog.h"
#include "po/clsPOPending.h"
#include "po/clsPORemaining.h"
#include "po/clsPORemarks.h"
#include "pr/clsPRCraft.h"
#include "pr/clsPRDeduction.h"
#include "pr/clsPRDeductionDetail.h"
#include "pr/clsPREmployee.h"
#include "pr/clsPRHistory.h"
#include "pr/clsPRStateTax.h"
#include "pr/clsPRTimeCardHeader.h"
#include "shared/clsControlInfo.h"
#include "shared/clsLock.h"
#include "shared/data/Layouts.h"
#include "tm/clsTMInvoice.h"

// The tables of all modules.

// Jobs are archived whole; parents come before their children.
static void AddJobCostTables(LayoutSet& set) {
    set.Add<clsJCProject>();
    set.Add<clsJCClass>();
    set.Add<clsJCJob>();
    set.Add<clsJCCategory>();
    set.Add<clsJCDetail>();
    set.Add<clsJCPayment>();
}

// By the dates that tell in older files when an invoice was processed and when it was paid.
static const char* const FirstInvoiceMonths = R"(
    SELECT Source, Owner, Invoice, date(Posted, 'start of month', '+1 month', '-1 day') AS Month, sum(Invoiced),
        sum(Settled), max(Entered) FROM (
        SELECT 'AP' AS Source, Vendor AS Owner, Invoice, "Date Processed" AS Posted, Gross + Adjustment -
            "Retainage amount" - "Workers Comp" - "General Liability" AS Invoiced, 0 AS Settled, 1 AS Entered
            FROM "%1"."AP Invoices" WHERE Type = 1
        UNION ALL SELECT 'AP', p.Vendor, p.Invoice, max(p.Date, coalesce(i."Date Processed", '')), 0,
            p.Amount + p.Discount, 0 FROM "%1"."AP Payments" AS p JOIN "%1"."AP Invoices" AS i
            USING (Vendor, Invoice, Type) WHERE i.Type = 1
        UNION ALL SELECT 'AR', CustomerID, InvoiceNumber, "Date Processed", Amount + Adjustment +
            "Sales tax amount" - RetainageAmount, 0, 1 FROM "%1"."AR Invoices" WHERE Processed = 1
        UNION ALL SELECT 'AR', p.CustomerID, p.InvoiceNumber, max(r.DepositDate, coalesce(i."Date Processed", '')),
            0, p.Amount, 0 FROM "%1"."AR Payments" AS p JOIN "%1"."AR Receipts" AS r USING (ReceiptID)
            JOIN "%1"."AR Invoices" AS i USING (CustomerID, InvoiceNumber, Processed) WHERE i.Processed = 1)
    WHERE Posted <> '' GROUP BY Source, Owner, Invoice, Month)";

// The last month in which something was invoiced after nothing was. What was taken over had been posted before.
static const char* const FirstEntries = R"(
    UPDATE "%1"."Invoice Months" SET Entered = 1 WHERE (Source, Owner, Invoice, Month) IN (
        SELECT Source, Owner, Invoice, max(Month) FROM (SELECT *, sum(Invoiced) OVER (PARTITION BY Source, Owner,
            Invoice ORDER BY Month) - Invoiced AS Former FROM "%1"."Invoice Months" WHERE Source IN ('AP', 'AR')) AS m
        WHERE Invoiced <> 0 AND Former = 0 AND NOT EXISTS (SELECT 1 FROM "%1"."Invoice Months" AS c
            WHERE c.Source = 'C' || substr(m.Source, 2) AND c.Owner = m.Owner AND c.Invoice = m.Invoice)
        GROUP BY Source, Owner, Invoice))";

// As the items and employees are on file; for those that were deleted it isn't known.
static const char* const FirstTakenItems = R"(
    UPDATE "%1"."PR Deduction detail" AS d SET Function = i.Function, Taxable = i.Taxable,
        "Wages taxable" = i.Taxable, "Add to tax" = i."Add to tax"
    FROM "%1"."PR Deductions" AS i WHERE i.Deduction = d.Deduction AND i.State = d.State)";
static const char* const FirstOverheadAccounts = R"(
    UPDATE "%1"."PR Time card header" AS c SET "Undistributed GL expense" = e."Undistributed GL expense",
        "Distributed GL expense" = e."Distributed GL expense"
    FROM "%1"."PR Employees" AS e WHERE e.Employee = c.Employee)";
// The last payroll that gave it. Only payrolls name whom they were calculated for.
static const char* const FirstOneTimeRuns = R"(
    UPDATE "%1"."PR Deductions" AS i SET "First process" = ifnull((SELECT max(d.Process)
        FROM "%1"."PR Deduction detail" AS d JOIN "%1"."PR Time card header" AS c USING (Employee, Process)
        JOIN "%1"."PR History" AS h USING (Process) WHERE d.Deduction = i.Deduction AND d.State = i.State
        AND c.Posted AND h."Calculated employees" <> ''), 0) WHERE Frequency = 'OP')";

// The steps for purchase orders call none of today's processes, whose later changes would change what an older file becomes.
// Only what orders commit of the budgets goes by today's rules, as the next process takes just that back.

static bool HasOpenLines(clsPOPending& order) {
    return std::ranges::any_of(order.Lines(), &clsPOPendingLine::IsOpen);
}

static void WriteLog(clsPOPending& order) {
    clsPONumberLog log(order.DataFile());
    log.Schema(order.Schema());
    if (!log.Read("=", order.Number())) log.AddNew();
    log.CopyFields(order);
    log.NetAmount = order.PORevision().NetAmount();
    log.Save();
}

// What was billed of the orders' goods and freight, as the invoices on file tell it. Those that have been removed had
// their share of tax and freight, as far as is known. Lines that go by their sum know it.
static void FirstBillings(Database& database, const QByteArray& schema) {
    clsPOPending row(database);
    clsAPInvoice drawn(database);
    row.Schema(schema);
    drawn.Schema(schema);
    for (clsPOPending& order : Each(row)) {
        QMap<int, OrderBilling> onFile;
        for (clsAPInvoice& invoice : Each(drawn, "ByOrder", order.Number(), clsAPInvoice::Processed)) {
            invoice.SignOrderCharges();
            for (const clsAPLine& line : invoice.Lines()) onFile[line.LineNo()] += line.Drawn();
        }
        for (clsPOPendingLine& line : order.Lines()) {
            const OrderBilling billed = onFile.value(line.LineNo());
            const Money removed = line.NetInvoiced() - billed.Net;
            const auto shareOf = [&](Money charge) {
                return ShareOf(charge, removed, line.NetAmount()).Rounded();
            };
            line.FreightInvoiced = billed.Freight + shareOf(line.Freight());
            if (!line.GoesBySum())
                line.SumInvoiced =
                    line.NetInvoiced() - line.FreightInvoiced() - billed.Tax() - shareOf(line.SalesTax());
            line.Save();
        }
        clsPORevisions& totals = order.PORevision();
        if (order.Status() != POStatuses::Invoiced || HasOpenLines(order) || !totals.BookMark()) continue;
        order.IsComplete = true;
        order.Status = POStatuses::Complete;
        order.Save();
        totals.Postatus = order.Status();
        totals.Save();
        WriteLog(order);
    }
    CommitAll(database, schema);
}

// What can't be counted in parts was ordered as one.
static const char* const FirstSums = R"(
    UPDATE "%1"."PO Pending Line" SET "Sum Quantity" = "Quantity Ordered" WHERE "Quantity Ordered" > 0
        AND "Quantity Ordered" < 2 AND "Quantity Ordered" <> 1 AND "Ordering Unit" IN ('LS', 'EA', 'EACH'))";

// The order becomes what is billed, with the invoices that wait.
static void TakeBilled(clsPOPending& order, const QMap<int, OrderBilling>& waiting) {
    Release(order);
    const bool wasTicked = order.IsComplete() && HasOpenLines(order);
    clsPORevisions& totals = order.PORevision();
    totals.GrossAmount = totals.TaxAmount = totals.FreightAmount = Money();
    for (clsPOPendingLine& line : order.Lines()) {
        const OrderBilling billed = line.Billed() + waiting.value(line.LineNo());
        if (line.IsLumpSum()) line.GoesBySum = true;
        line.QuantityOrdered =
            FNR(line.GoesBySum() ? line.QuantityOf(billed.Goods) : billed.Quantity, QuantityDecimals);
        line.ExtendedCost = billed.Goods;
        line.SalesTax = billed.Tax();
        line.Freight = billed.Freight;
        line.FollowSum();
        if (line.SumQuantity() != 0 && line.HasQuantity()) line.SumQuantity = line.QuantityOrdered;
        line.NetAmount = line.OriginalNet = billed.Net;
        line.AdjustedNet = Money();
        totals.GrossAmount = totals.GrossAmount() + billed.Goods;
        totals.TaxAmount = totals.TaxAmount() + billed.Tax();
        totals.FreightAmount = totals.FreightAmount() + billed.Freight;
    }
    totals.NetAmount = totals.GrossAmount() + totals.TaxAmount() + totals.FreightAmount();
    totals.DiscountAmount = totals.NetAmount().Times(totals.DiscountRate() / 100);
    order.IsComplete = wasTicked || !HasOpenLines(order);
    order.Status = order.IsComplete()                                                ? POStatuses::Complete
                   : std::ranges::any_of(order.Lines(), &clsPOPendingLine::IsBilled) ? POStatuses::Invoiced
                   : order.IsProcessed() == u"1"                                     ? POStatuses::Issued
                   : order.DateIssued().isValid() ? POStatuses::RevisedPending
                                                  : POStatuses::Pending;
    if (order.Status() == POStatuses::Pending) order.OriginalNet = totals.NetAmount();
    order.PassTo(totals);
    totals.Postatus = order.Status();
    SaveStamped(order);
    order.Lines.Save();
    SaveStamped(totals);
    WriteLog(order);
    Commit(order);
}

// Complete orders with a last invoice, and those that are complete once it has been processed.
static void FirstEnds(Database& database, const QByteArray& schema) {
    clsPOPending row(database);
    clsAPInvoice drawn(database);
    row.Schema(schema);
    drawn.Schema(schema);
    for (clsPOPending& order : Each(row)) {
        bool hasLast = false;
        for (const clsAPInvoice& invoice : Each(drawn, "ByOrder", order.Number()))
            hasLast |= invoice.EndsOrder();
        if (!hasLast) continue;
        const QMap<int, OrderBilling> waiting = WaitingBilling(order.Number(), database, schema);
        bool isOpen = false, isCorrected = false;
        for (clsPOPendingLine& line : order.Lines()) {
            const OrderBilling billed = line.Billed() + waiting.value(line.LineNo());
            isOpen |= line.IsOpenAfter(billed);
            isCorrected |= line.ExtendedCost() != billed.Goods;
        }
        order.Ended = order.IsComplete() || !isOpen;
        order.Save();
        if (!order.Ended()) continue;
        for (clsPOPendingLine& line : order.Lines()) {
            if (line.UnitCost() || !line.ExtendedCost()) continue;
            line.GoesBySum = true; // a lump sum, whose quantity is that of its invoices
            line.Save();
        }
        if (!isOpen && isCorrected) TakeBilled(order, waiting);
    }
}

static const QList<NewColumn>& NewColumns() {
    static const QList<NewColumn> columns{
        {"Invoice Months", "Entered", FirstEntries},
        {"Bank account", "Invoices from",
         R"(UPDATE "%1"."Bank account" SET "Invoices from" = "Statement start date")"},
        {"PR Deduction detail", "Function", FirstTakenItems},
        {"PR Time card header", "Distributed GL expense", FirstOverheadAccounts},
        {"PR Deductions", "First process", FirstOneTimeRuns},
        {"PO Pending Line", "Freight Invoiced", nullptr, FirstBillings},
        {"PO Pending", "Ended", nullptr, FirstEnds},
        {"PO Pending Line", "Sum Quantity", FirstSums},
    };
    return columns;
}

const QList<FormerColumn>& FormerColumns() {
    static const QList<FormerColumn> columns{{"PR History", "Days to payday"}};
    return columns;
}

// Of company files and archives. Whoever changes a table, or adds to NewColumns, raises it: else a program from before
// converts the files back.
constexpr int PresentLayout = FirstLayout;

const LayoutSet& CompanyLayout() {
    static const LayoutSet tables = [] {
        LayoutSet set(PresentLayout, NewColumns());
        set.Add<clsControlInfo>();
        set.Add<clsLock>();
        set.Add<clsGLAccount>();
        set.Add<clsGLPosting>();
        set.Add<clsGLDivision>();
        set.Add<clsInvoiceMonth>(FirstInvoiceMonths);
        set.Add<clsGLDepartment>();
        set.Add<clsBankAcct>();
        set.Add<clsAPVendor>();
        set.Add<clsAPCheck>();
        set.Add<clsAPInvoice>();
        set.Add<clsAPPayment>();
        set.Add<clsAPLine>();
        set.Add<clsAPJCPayment>();
        set.Add<clsARCustomer>();
        set.Add<clsARInvoice>();
        set.Add<clsARLine>();
        set.Add<clsARPayment>();
        set.Add<clsARReceipt>();
        set.Add<clsARGroup>();
        set.Add<clsARRecurringInvoice>();
        set.Add<clsARRecurringLine>();
        set.Add<clsCBInformation>();
        set.Add<clsCBDetail>();
        set.Add<clsCBProcessed>();
        set.Add<clsCBProcessedLine>();
        set.Add<clsTMInvoice>();
        set.Add<clsTMDetail>();
        set.Add<clsTMMarkup>();
        set.Add<clsTMCatalog>();
        set.Add<clsSkeinActivity>();
        set.Add<clsSkeinMilestone>();
        set.Add<clsPRHistory>();
        set.Add<clsPRTimeCardHeader>();
        set.Add<clsPRTimeCardDetail>();
        set.Add<clsPRDeduction>();
        set.Add<clsPRDeductionAssignment>();
        set.Add<clsPRDeductionDetail>();
        set.Add<clsPRDeductionPosting>();
        set.Add<clsPOCatalogDivisions>();
        set.Add<clsPOMasterCatalog>();
        set.Add<clsPOVendorPrices>();
        set.Add<clsPOPricingRegions>();
        set.Add<clsPOPending>();
        set.Add<clsPOPendingLine>();
        set.Add<clsPORevisions>();
        set.Add<clsPONumberLog>();
        set.Add<clsPORemaining>();
        set.Add<clsPOJobSequencing>();
        set.Add<clsPORemarks>();
        set.Add<clsPRStateTax>();
        set.Add<clsPREmployee>();
        set.Add<clsPRStateExemptions>();
        set.Add<clsPRReviews>();
        set.Add<clsPRDisciplines>();
        set.Add<clsPRCraft>();
        AddJobCostTables(set);
        set.Add<clsJCFormerJob>();
        return set;
    }();
    return tables;
}

const LayoutSet& ArchiveLayout() {
    static const LayoutSet tables = [] {
        LayoutSet set(PresentLayout, NewColumns());
        set.Add<clsGLPosting>();
        AddJobCostTables(set);
        return set;
    }();
    return tables;
}
