#include "ap/windows/frmAPCheckDetail.h"

#include "ap/clsAPVendor.h"
#include "gl/clsGLAccount.h"
#include "jc/windows/JobColumns.h"
#include "shared/values/Spread.h"

frmAPCheckDetail::frmAPCheckDetail(const APQuickCheck& check, APQuickInvoice& invoice, Money typed)
    : Window(QStringLiteral("Detail for Payment - Invoice %1").arg(invoice.Number.trimmed())), check(check),
      invoice(invoice), typed(typed), takesDiscount(invoice.IsNew || invoice.TakesDiscount(check.Date())),
      prorated(invoice.IsNew ? invoice.Discount : invoice.Withheld + invoice.InvoiceDiscount) {
    Line.ReadOnly().Skip();
    Balance.Shows([this] {
        clsGLAccount account;
        return account.IsGLPostingAccount(int(Account.Number())) ? account.NormalBalance() : QString();
    });
    if (invoice.IsNew) {
        SetUpNewLines();
    } else {
        Lines.MayAdd = Lines.MayDelete = false;
        Description.Shows([this] { return NameOf(Codes::Accounts, Account.Text()); });
        for (GridColumn* column : {&Job, &Category, &Class, &Account, &Amount}) column->ReadOnly().Skip();
    }
    Payment.Default([this] { return Proposed(); }).Check([this] {
        Payment.SetAmount(Within(Payment.Amount(), Amount.Amount()));
        ShowTotals();
        return true;
    });
    Lines.RowsChanged = [this] { ShowTotals(); };
    OKAndCancel([this] { return Lines.CommitRow() && Accept(); });
    ShowLines();
}

void frmAPCheckDetail::SetUpNewLines() {
    SetUpJobColumns({.Job = Job,
                     .Category = Category,
                     .Class = &Class,
                     .Account = Account,
                     .Description = &Description,
                     .NewClass =
                         [this] {
                             clsAPVendor vendor;
                             vendor.Read("=", check.Vendor());
                             return vendor.CostClass();
                         },
                     .NotPosting = QStringLiteral("That account number is not in the General Ledger.  Please "
                                                  "choose from the list."),
                     .Title = QStringLiteral("Accounts Payable Validation")});
    Amount
        .Default([this] {
            Money left = invoice.Unpaid - invoice.Discount;
            for (const QStringList& row : Lines.Rows()) left -= AtoC(row[Amount.Index()]);
            return left ? left.ToText() : QString();
        })
        .Check([this] {
            if (!Payment.IsBlank()) Payment.SetAmount(Within(Payment.Amount(), Amount.Amount()));
            ShowTotals();
            return true;
        });
    Lines.CheckRow = [this] { return CheckRow(); };
    Lines.StoringRow = [this](bool isNew) {
        qint64 highest = 0;
        for (const QStringList& row : Lines.Rows())
            highest = std::max(highest, DigitsToNumber(row[Line.Index()]));
        if (isNew) Line.SetText(QString::number(highest + 1));
        if (Payment.IsBlank()) Payment.SetText(Proposed()); // the mouse may have passed it over
        return true;
    };
}

QString frmAPCheckDetail::Proposed() {
    Money left = typed;
    for (const QStringList& row : Lines.Rows()) left -= AtoC(row[Payment.Index()]);
    return typed ? Within(left, Amount.Amount()).ToText() : Amount.Text();
}

EntryGrid::RowCheck frmAPCheckDetail::CheckRow() {
    const auto refuse = [this](const GridColumn& column, const QString& text, const QString& title) {
        AppMsgBox(text, InformationIcon, title);
        Lines.GoTo(column);
        return EntryGrid::Refuse;
    };
    const bool hasAmount = !Amount.Amount().IsZero(), hasCost = Account.Number() != 0 || !Class.IsBlank();
    if (!hasAmount && !hasCost) return EntryGrid::Drop;
    if (!hasCost)
        return refuse(
            Job,
            QStringLiteral("You must enter a job and/or an account before leaving the line.  Changes "
                           "not saved."),
            windowTitle());
    if (!hasAmount)
        return refuse(Amount, QStringLiteral("Cannot save this line without an amount.  Changes not saved."),
                      windowTitle());
    if (Job.IsBlank() || (!Category.IsBlank() && !Class.IsBlank())) return EntryGrid::Store;
    return refuse(Category.IsBlank() ? Category : Class,
                  QStringLiteral("Incomplete job information.  Changes not saved."),
                  QStringLiteral("Invoice Line Validation"));
}

void frmAPCheckDetail::ShowLines() {
    const bool isFull = check.PayLetter(invoice) == u"Y";
    QList<QStringList> rows;
    for (const APQuickLine& line : std::as_const(invoice.Lines)) {
        const Money due = line.Due(takesDiscount), paid = invoice.ByLine ? line.Payment
                                                          : isFull       ? due
                                                                         : Money();
        rows.append({QString::number(line.Number), QString(), line.Job, line.Category, line.Class,
                     line.Account ? QString::number(line.Account) : QString(), QString(), due.ToText(),
                     paid.ToText()});
    }
    Lines.SetRows(rows);
    const auto inParentheses = [](Money amount) { return QStringLiteral("(%1)").arg(amount.ToText()); };
    const Money total = invoice.IsNew ? invoice.Unpaid : invoice.InvoiceNet;
    InvoiceTotal.SetAmount(total);
    InvoiceProrated.SetText(inParentheses(prorated));
    InvoiceNet.SetAmount(total - prorated);
    ShowTotals();
}

void frmAPCheckDetail::ShowTotals() {
    Money ledger, jobs;
    for (const APQuickLine& line : Entered()) {
        if (line.Account) ledger += line.Payment;
        if (!line.Job.isEmpty()) jobs += line.Payment;
    }
    const Money part = ShareOf(prorated, ledger, InvoiceNet.Amount()).Rounded();
    LedgerTotal.SetAmount(ledger);
    JobTotal.SetAmount(jobs);
    PaymentTotal.SetAmount(ledger + part);
    PaymentProrated.SetText(QStringLiteral("(%1)").arg(part.ToText()));
    PaymentNet.SetAmount(ledger);
}

QList<APQuickLine> frmAPCheckDetail::Entered() {
    QList<APQuickLine> lines = invoice.IsNew ? QList<APQuickLine>() : invoice.Lines;
    qsizetype at = 0;
    for (const QStringList& row : Lines.Rows()) {
        if (invoice.IsNew)
            lines.append({short(DigitsToNumber(row[Line.Index()])), int(DigitsToNumber(row[Account.Index()])),
                          row[Job.Index()], row[Category.Index()], row[Class.Index()],
                          AtoC(row[Amount.Index()]), Money(), Money()});
        lines[at++].Payment = AtoC(row[Payment.Index()]);
    }
    return lines;
}

bool frmAPCheckDetail::Accept() {
    return check.PayLines(invoice, Entered());
}
