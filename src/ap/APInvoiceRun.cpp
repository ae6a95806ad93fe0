#include "ap/APInvoiceRun.h"

#include "ap/APLibrary.h"
#include "ap/APPosting.h"
#include "shared/Messages.h"
#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"

namespace {

const QString Caption = QStringLiteral("Accounts Payable Process Invoices");

void Drop(clsAPInvoice& pending) {
    FreeChecks(pending);
    pending.Delete();
}

} // namespace

APInvoiceRun::APInvoiceRun() {
    const clsControlInfo& information = ControlInfo();
    Date = information.SysDate();
    CashAccount = information.APCashAccount();
    PayablesAccount = information.APAccount();
    DiscountsAccount = information.APDiscountsEarnedAccount();
    WorkersCompAccount = information.APWCAccount();
    LiabilityAccount = information.APGLIAccount();
}

void APInvoiceRun::Sum::Add(const clsAPInvoice& invoice, int sign) {
    const auto add = [&](Money& sum, Money amount) { sum += sign < 0 ? -amount : amount; };
    add(Gross, invoice.Gross());
    add(Adjustment, invoice.Adjustment());
    add(Discount, invoice.DiscountAmount());
    add(Retainage, invoice.RetainageAmount());
    add(WorkersComp, invoice.WorkersComp());
    add(Liability, invoice.GeneralLiability());
}

void APInvoiceRun::Sum::Add(const Sum& other) {
    ++Items;
    Gross += other.Gross;
    Adjustment += other.Adjustment;
    Discount += other.Discount;
    Retainage += other.Retainage;
    WorkersComp += other.WorkersComp;
    Liability += other.Liability;
}

void APInvoiceRun::Apply(APPosting& posting, const APInvoiceKey& key) {
    clsAPInvoice pending, processed;
    if (!pending.Read("=", key.Vendor, key.Invoice, clsAPInvoice::Pending)) return;
    const bool exists = processed.Read("=", key.Vendor, key.Invoice, clsAPInvoice::Processed);
    const QString operation = pending.Operation();
    const auto drop = [&](const char* attempt, const char* problem) {
        AppMsgBox(QStringLiteral("%1 invoice %2 for Vendor %3.  Invoice %4")
                      .arg(QLatin1String(attempt), key.Invoice.trimmed(), key.Vendor, QLatin1String(problem)),
                  InformationIcon, Caption);
        Drop(pending);
    };
    Sum change;
    if (operation == u"0") {
        if (exists) return drop("Adding", "already exists.");
        change.Add(pending);
        const bool isCreditMemo = change.Gross + change.Adjustment + change.WorkersComp + change.Liability -
                                      change.Discount - change.Retainage <
                                  Money();
        if (posting.Post(pending)) (isCreditMemo ? CreditMemos : Added).Add(change);
    } else if (operation == u"1") {
        if (!exists) return drop("Modifying", "not found.");
        change.Add(pending);
        change.Add(processed, -1);
        if (posting.Modify(processed, pending)) Modified.Add(change);
    } else if (operation == u"2") {
        if (!exists) return drop("Deleting", "not found.");
        change.Add(processed);
        if (!posting.Reverse(processed)) return;
        Drop(pending);
        Deleted.Add(change);
    } else if (operation == u"9") {
        Drop(pending);
    } else {
        drop("Examining", "has an unknown operation code.  No action taken.");
    }
}

bool APInvoiceRun::Process() {
    const QString problem =
        QStringLiteral("Could not access Control Information to save GL account numbers.\n%1");
    return RunWithControlInfo(problem, Caption, [&] {
        Added = Deleted = Modified = CreditMemos = {};
        ControlInfo().Update([&](clsControlInfo& fresh) {
            fresh.SysDate = Date;
            fresh.IncrementBatchNumber(QStringLiteral("AP"));
            fresh.APCashAccount = CashAccount;
            fresh.APAccount = PayablesAccount;
            fresh.APDiscountsEarnedAccount = DiscountsAccount;
            fresh.APWCAccount = WorkersCompAccount;
            fresh.APGLIAccount = LiabilityAccount;
        });
        Batch = ControlInfo().APBatchNumber();
        APPosting posting;
        const QList<APInvoiceKey> waiting = clsAPInvoice().TransactionList();
        Progress progress(QStringLiteral("Processing Invoices"), int(waiting.size()));
        for (const APInvoiceKey& key : waiting) {
            Apply(posting, key);
            progress.Advance();
        }
        posting.Finish();
        Cash = posting.NetCash;
        Payables = posting.NetPayables;
        Discounts = posting.NetDiscount;
        WorkersComp = posting.NetWC;
        Liability = posting.NetGLI;
        Other = posting.NetOther;
        JobCosts = posting.JCPostingTotal;
        LatestCheck = posting.LatestCheck;
    });
}

QString APInvoiceRun::Title() const {
    return QStringLiteral("AP Process Invoices and Credit Memos, Batch %1").arg(Batch);
}

void APInvoiceRun::PrintSummary(const QString& title) const {
    clsReport report;
    InitReport(report, QStringLiteral("approc.rpt"));
    report.Formulas("ReportTitle", title + QStringLiteral(" %1").arg(Batch));
    const std::pair<const char*, const Sum&> columns[] = {
        {"Inv", Added}, {"Del", Deleted}, {"Mod", Modified}, {"CM", CreditMemos}};
    for (const auto& [name, sum] : columns) {
        const QString column = QString::fromLatin1(name);
        report.Formulas(column + QStringLiteral("Items"), sum.Items);
        report.Formulas(column + QStringLiteral("Amt"), sum.Gross);
        report.Formulas(column + QStringLiteral("Adj"), sum.Adjustment);
        report.Formulas(column + QStringLiteral("Disc"), sum.Discount);
        report.Formulas(column + QStringLiteral("Ret"), sum.Retainage);
        report.Formulas(column + QStringLiteral("WC"), sum.WorkersComp);
        report.Formulas(column + QStringLiteral("GLI"), sum.Liability);
    }
    const std::tuple<const char*, int, Money> accounts[] = {{"Cash", CashAccount, Cash},
                                                            {"AP", PayablesAccount, Payables},
                                                            {"Disc", DiscountsAccount, Discounts},
                                                            {"WC", WorkersCompAccount, WorkersComp},
                                                            {"GLI", LiabilityAccount, Liability}};
    for (const auto& [name, account, amount] : accounts) {
        report.Formulas(QLatin1String(name) + QStringLiteral("Acct"), QString::number(account));
        report.Formulas(QLatin1String(name) + QStringLiteral("Amt"), amount);
    }
    report.Formulas("OtherAmt", Other);
    report.Formulas("JCAmt", JobCosts);
    report.Destination = clsReport::Printer;
    report.Action();
}
