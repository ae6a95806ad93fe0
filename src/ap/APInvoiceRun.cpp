#include "ap/APInvoiceRun.h"

#include "ap/APLibrary.h"
#include "ap/APPosting.h"
#include "ap/EndedOrder.h"
#include "ap/clsAPCheck.h"
#include "gl/GLPeriodClose.h"
#include "gl/InvoiceMonths.h"
#include "shared/Messages.h"
#include "shared/clsControlInfo.h"
#include "shared/report/clsReport.h"

namespace {

const QString Caption = QStringLiteral("Accounts Payable Process Invoices");

void Drop(clsAPInvoice& pending) {
    FreeChecks(pending);
    pending.Delete();
}

// The bank has paid its checks as they were. Those that the waiting invoices would change as a whole are
// asked about, and after "No" these invoices wait on.
QList<APInvoiceKey> ToProcess() {
    QList<APInvoiceKey> waiting = clsAPInvoice().TransactionList();
    struct Change {
        QString Vendor, Invoice;
        int Check;
        Money Amount;
    };
    QList<Change> changes;
    for (const Values& row : CompanyDatabase().Query(
             QStringLiteral(R"(SELECT i.Vendor, i.Invoice, p."Check", )"
                            R"(sum(CASE p.Type WHEN 1 THEN -p.Amount ELSE p.Amount END) )"
                            R"(FROM "AP Invoices" AS i JOIN "AP Payments" AS p ON p.Vendor = i.Vendor )"
                            R"(AND p.Invoice = i.Invoice JOIN "AP Checks" AS c ON c."Check" = p."Check" )"
                            R"(WHERE i.Type = 0 AND i.Operation IN ('0', '1', '2') )"
                            R"(AND i.Operation <> iif(p.Type = 1, '0', '2') AND c.Cleared = 1 )"
                            R"(GROUP BY i.Vendor, i.Invoice, p."Check")"))) {
        clsAPInvoice pending, processed;
        pending.Read("=", row[0], row[1], clsAPInvoice::Pending);
        const bool exists = processed.Read("=", row[0], row[1], clsAPInvoice::Processed);
        const bool isDeletion = pending.Operation() == clsAPInvoice::Remove;
        if (exists != (pending.Operation() != clsAPInvoice::Add) ||
            !APPosting::Problem(exists ? &processed : nullptr, isDeletion ? nullptr : &pending).isEmpty())
            continue; // it changes nothing
        changes.append({row[0].ToText(), row[1].ToText(), int(row[2].ToInt()), row[3].ToMoney()});
    }
    QSet<int> agreed;
    for (qsizetype at = 0; at < changes.size(); ++at) {
        const int check = changes[at].Check;
        Money sum;
        for (const Change& change : std::as_const(changes))
            if (change.Check == check) sum += change.Amount;
        if (!sum || agreed.contains(check)) continue;
        if (MayChangeCleared(check, sum, Caption)) {
            agreed.insert(check);
            continue;
        }
        const QList<Change> all = changes;
        for (const Change& refused : all) {
            if (refused.Check != check || !refused.Amount) continue;
            const auto isRefused = [&](const auto& item) {
                return item.Vendor == refused.Vendor && item.Invoice == refused.Invoice;
            };
            waiting.removeIf(isRefused);
            changes.removeIf(isRefused);
        }
        at = -1; // the others may have been balanced by these
    }
    return waiting;
}

// What the ledger and the jobs have of an invoice, by account and job. Checks without an account take that of the run.
std::map<QString, Money> PostedOf(clsAPInvoice& invoice, int cashAccount) {
    std::map<QString, Money> posted{{QStringLiteral("discount"), invoice.DiscountTaken()},
                                    {QStringLiteral("compensation"), invoice.WorkersComp()},
                                    {QStringLiteral("liability"), invoice.GeneralLiability()}};
    for (const clsAPLine& line : invoice.Lines())
        posted[QStringList{line.Account.Text(), line.Job(), line.Category(), line.Class()}.join(u'|')] +=
            line.Amount();
    clsAPCheck check;
    for (const clsAPPayment& payment : invoice.Payments()) {
        const bool hasAccount = check.Read("=", payment.Check()) && check.CashAccount();
        posted[QString::number(hasAccount ? check.CashAccount() : cashAccount)] += payment.Amount();
    }
    std::erase_if(posted, [](const auto& part) { return part.second.IsZero(); });
    return posted;
}

} // namespace

// What a run posts on its date, and on later ones what it corrects of invoices that only those months have.
class APPostings {
public:
    APPostings(const QDate& date, int cashAccount, int cashForReturns)
        : date(date), cashAccount(cashAccount), cashForReturns(cashForReturns) {
        On(date); // refuses a month that was closed meanwhile
    }
    APPosting& On(const QDate& day) {
        const auto [posting, isNew] = postings.try_emplace(day, day, day != date);
        if (isNew) {
            posting->second.CashAccount = cashAccount;
            posting->second.CashForReturns = cashForReturns;
        }
        return posting->second;
    }
    const std::map<QDate, APPosting>& Finish() {
        for (auto& [day, posting] : postings) posting.Finish();
        Corrections.Tell(date, Caption);
        return postings;
    }
    CorrectionMonths Corrections;

private:
    const QDate date;
    const int cashAccount, cashForReturns;
    std::map<QDate, APPosting> postings;
};

APInvoiceRun::APInvoiceRun() : Date(ControlInfo().SysDate()) {}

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

bool APInvoiceRun::Add(APPosting& posting, clsAPInvoice& invoice) {
    Sum change;
    change.Add(invoice);
    const bool isCreditMemo = change.Gross + change.Adjustment + change.WorkersComp + change.Liability -
                                  change.Discount - change.Retainage <
                              Money();
    if (!posting.Post(invoice)) return false;
    (isCreditMemo ? CreditMemos : Added).Add(change);
    return true;
}

void APInvoiceRun::Apply(APPostings& postings, const APInvoiceKey& key) {
    clsAPInvoice pending, processed;
    if (!pending.Read("=", key.Vendor, key.Invoice, clsAPInvoice::Pending)) return;
    const bool exists = processed.Read("=", key.Vendor, key.Invoice, clsAPInvoice::Processed);
    const QString operation = pending.Operation();
    const QDate date = exists ? CorrectionDate("AP", key.Vendor, key.Invoice, Date) : Date;
    const auto drop = [&](const char* attempt, const char* problem) {
        AppMsgBox(QStringLiteral("%1 invoice %2 for Vendor %3.  Invoice %4")
                      .arg(QLatin1String(attempt), key.Invoice.trimmed(), key.Vendor, QLatin1String(problem)),
                  InformationIcon, Caption);
        Drop(pending);
    };
    Sum change;
    bool movesMoney = true;
    const auto count = [&](Sum& corrections) {
        corrections.Add(change);
        if (date != Date && movesMoney) postings.Corrections.NoteLater(key.Vendor, key.Invoice, date);
    };
    if (operation == clsAPInvoice::Add) {
        if (exists) return drop("Adding", "already exists.");
        Add(postings.On(Date), pending);
    } else if (operation == clsAPInvoice::Change) {
        if (!exists) return drop("Modifying", "not found.");
        change.Add(pending);
        change.Add(processed, -1);
        movesMoney = PostedOf(processed, CashAccount) != PostedOf(pending, CashAccount);
        const QDate former = processed.InvoiceDate();
        if (!postings.On(date).Modify(processed, pending)) return;
        count(Modified);
        postings.Corrections.NoteNewDate("AP", key.Vendor, key.Invoice, former, pending.InvoiceDate());
    } else if (operation == clsAPInvoice::Remove) {
        if (!exists) return drop("Deleting", "not found.");
        change.Add(processed);
        if (!postings.On(date).Reverse(processed)) return;
        Drop(pending);
        count(Deleted);
    } else if (operation == clsAPInvoice::Drop) {
        Drop(pending);
    } else {
        drop("Examining", "has an unknown operation code.  No action taken.");
    }
}

bool APInvoiceRun::Process() {
    return Run([this](APPostings& postings) {
        const QList<APInvoiceKey> waiting = ToProcess();
        Progress progress(QStringLiteral("Processing Invoices"), int(waiting.size()));
        for (const APInvoiceKey& key : waiting) {
            Apply(postings, key);
            progress.Advance();
        }
    });
}

bool APInvoiceRun::Process(const std::function<void(const Take&)>& make) {
    return Run([&](APPostings& postings) {
        make([&](clsAPInvoice& invoice) {
            EndedOrder order(invoice.PO());
            order.Enter(invoice);
            invoice.SaveWhole();
            order.Follow();
            if (!Add(postings.On(Date), invoice)) throw Abandoned{};
        });
    });
}

bool APInvoiceRun::Run(const std::function<void(APPostings&)>& post) {
    const QString problem =
        QStringLiteral("Could not access Control Information to save GL account numbers.\n%1");
    const APAccounts chosen = *this;
    return RunWithControlInfo(problem, Caption, [&] {
        static_cast<APAccounts&>(*this) = chosen;
        Added = Deleted = Modified = CreditMemos = {};
        ControlInfo().Update([&](clsControlInfo& fresh) {
            fresh.MoveSysDate(Date);
            BeginGLBatch(fresh, "AP", Date);
            Settle(fresh);
        });
        Batch = ControlInfo().APBatchNumber();
        Cash = OtherCash = Payables = Discounts = WorkersComp = Liability = Other = JobCosts = {};
        LatestCheck = {};
        APPostings postings(Date, CashAccount, chosen.CashAccount);
        post(postings);
        for (const auto& [date, posting] : postings.Finish()) {
            Cash += posting.NetCash;
            OtherCash += posting.OtherCash;
            Payables += posting.NetPayables;
            Discounts += posting.NetDiscount;
            WorkersComp += posting.NetWC;
            Liability += posting.NetGLI;
            Other += posting.NetOther;
            JobCosts += posting.JCPostingTotal;
            LatestCheck = std::max(LatestCheck, posting.LatestCheck);
        }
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
    const std::tuple<const char*, int, Money> accounts[] = {{"Cash", CashAccount, Cash - OtherCash},
                                                            {"AP", PayablesAccount, Payables},
                                                            {"Disc", DiscountsAccount, Discounts},
                                                            {"WC", WorkersCompAccount, WorkersComp},
                                                            {"GLI", LiabilityAccount, Liability}};
    for (const auto& [name, account, amount] : accounts) {
        report.Formulas(QLatin1String(name) + QStringLiteral("Acct"), QString::number(account));
        report.Formulas(QLatin1String(name) + QStringLiteral("Amt"), amount);
    }
    report.Formulas("OtherCashAmt", OtherCash);
    report.Formulas("OtherAmt", Other);
    report.Formulas("JCAmt", JobCosts);
    report.Destination = clsReport::Printer;
    report.Action();
}

QString NoUnpaidInvoices(qsizetype waiting) {
    const QString none = QStringLiteral("There are no unpaid invoices.");
    if (waiting == 0) return none;
    return none + (waiting == 1 ? QStringLiteral("  1 invoice is waiting to be processed.")
                                : QStringLiteral("  %1 invoices are waiting to be processed.").arg(waiting));
}

QString WaitingInvoices(const SqlCondition& vendors) {
    SqlCondition waiting{QStringLiteral("i.Type = 0 AND i.Operation IN ('0', '1') AND NOT i.Paid"), {}};
    waiting &= vendors;
    QStringList names;
    for (const Values& row : CompanyDatabase().Query(
             QStringLiteral(R"(SELECT trim(i.Vendor) || ' ' || trim(i.Invoice) )"
                            R"(FROM "AP Invoices" AS i JOIN "AP Vendors" AS v USING (Vendor) )"
                            R"(WHERE %1 ORDER BY i.Operation DESC, i.Vendor, i.Invoice)")
                 .arg(waiting.Text),
             waiting.Bound))
        names << row[0].ToText();
    return names.isEmpty()
               ? QString()
               : QStringLiteral("Waiting to be processed, so not listed: ") + FirstNames(names, 5);
}

static const WaitsForClose waiting([](const QDate& monthEnd) {
    QStringList texts;
    clsAPInvoice invoice;
    for (const APInvoiceKey& key : invoice.TransactionList())
        if (invoice.Read("=", key.Vendor, key.Invoice, key.Type) &&
            invoice.Operation() != clsAPInvoice::Drop && invoice.InvoiceDate() <= monthEnd)
            texts << WaitingInvoice("Payables", key.Invoice, key.Vendor, invoice.NetAmount(),
                                    invoice.Operation().toInt());
    return texts;
});
