#include "ar/windows/frmARCustomerJobSelect.h"

#include "ar/ARLibrary.h"
#include "ar/clsARCustomer.h"
#include "ar/clsARInvoice.h"
#include "jc/clsJCJob.h"
#include "shared/values/RangeList.h"

namespace {

const char* const Names[] = {"Customer", "Job", "Invoice"};

CodeList AllOf(frmARCustomerJobSelect::Kinds kind) {
    if (kind == frmARCustomerJobSelect::Customers) return clsARCustomer().List();
    if (kind == frmARCustomerJobSelect::Jobs) return clsJCJob().List();
    CodeList invoices;
    const ReadLock together(CompanyDatabase());
    clsARInvoice row;
    for (const clsARInvoice& invoice : Each(row, "ByProcessed", int(clsARInvoice::ProcessedCopy)))
        invoices.append({invoice.Invoice() + u'\t' + invoice.Customer(), invoice.NetAmount().ToText()});
    std::ranges::sort(invoices, {}, &CodeAndName::Code); // by number: those made together are one range
    return invoices;
}

QString CodeOf(const QString& row) {
    return row.section(u'\t', 0, 0).trimmed();
}

// The last number of the latest run
QString NewestInvoice(const QString& customers) {
    const QString query = QStringLiteral(R"(
        SELECT InvoiceNumber, CustomerID FROM "AR Invoices" i WHERE Processed = 1 AND NOT %1
            ORDER BY "Date Processed" DESC, InvoiceNumber GLOB '*[A-Z]*', InvoiceNumber DESC)");
    for (const Values& row : CompanyDatabase().Query(query.arg(QLatin1String(IsContractRetainage))))
        if (KeyInRangeList(customers, row[1].ToText(), 6)) return row[0].ToText() + u'\t' + row[1].ToText();
    return {};
}

} // namespace

frmARCustomerJobSelect::frmARCustomerJobSelect(Kinds kind, const QString& list, const QStringList& kept,
                                               const QString& customers)
    : Window(QStringLiteral("Select %1s").arg(QLatin1String(Names[kind]))), kind(kind), all(AllOf(kind)),
      Number(kind == Invoices ? &Body().Code("fldNumber", "Find Invoice", nullptr, 10) : nullptr),
      Lists(Body(), QStringLiteral("Reference %1 List").arg(QLatin1String(Names[kind])),
            QStringLiteral("Selected %1s").arg(QLatin1String(Names[kind]))) {
    QStringList chosen;
    if (kind == Invoices)
        chosen = kept;
    else if (!list.isEmpty())
        for (const CodeAndName& code : std::as_const(all))
            if (KeyInRangeList(list, code.Code, 6)) chosen << code.Code;
    TellHowToChoose(Body());
    Lists.Show(all, chosen);
    if (Number) {
        if (chosen.isEmpty()) newest = NewestInvoice(customers);
        Number->Changed([this] { Find(); });
        Lists.TypeIn(*Number);
        Lists.Changed = [this] {
            hasMoved = true;
            Number->Clear();
        };
        Find();
    }
    OKAndCancel([this] { return TakeTyped(); });
}

// A number is taken whole: 2030 isn't 2000. The beginning of a customer's code leads to his last invoice.
void frmARCustomerJobSelect::Find() {
    const QString typed = Number->Text().trimmed();
    QStringList found{newest};
    if (!typed.isEmpty()) {
        found.clear();
        QString ofCustomer;
        for (const CodeAndName& row : std::as_const(all)) {
            if (CodeOf(row.Code) == typed) found << row.Code;
            if (!typed[0].isDigit() && row.Code.section(u'\t', 1).startsWith(typed)) ofCustomer = row.Code;
        }
        if (found.isEmpty()) found << ofCustomer;
    }
    Lists.Highlight(found);
}

bool frmARCustomerJobSelect::TakeTyped() {
    if (!Number || Number->IsBlank()) return true;
    const QString typed = Number->Text().trimmed();
    const auto isTyped = [&typed](const QString& row) { return CodeOf(row) == typed; };
    if (Lists.Highlighted().isEmpty() && std::ranges::none_of(Lists.Chosen(), isTyped)) {
        const bool isWaiting = clsARInvoice().ReadBy("ByNumber", "=", FormatKey(typed, 10));
        const QString problem =
            isWaiting ? QStringLiteral("Invoice %1 is waiting to be processed.  Please process it first.")
                      : QStringLiteral("There is no invoice %1.");
        return Refuse(problem.arg(typed), *Number);
    }
    if (!hasMoved) { // what was chosen for the print before gives way
        Lists.Show(all, {});
        Find();
    }
    Lists.Add();
    return true;
}

QString frmARCustomerJobSelect::RangeList() const {
    const QStringList rows = Chosen();
    if (kind != Invoices && rows.size() == all.size()) return {};
    // Several customers may have the same invoice number; in order of the numbers a range holds no others.
    QMap<QString, bool> codes;
    for (const CodeAndName& row : all) codes.insert(row.Code.section(u'\t', 0, 0).toUpper(), false);
    for (const QString& row : rows) codes[row.section(u'\t', 0, 0).toUpper()] = true;
    QStringList items;
    for (auto code = codes.begin(); code != codes.end();) {
        if (!code.value()) {
            ++code;
            continue;
        }
        const QString first = CodeOf(code.key());
        QString last;
        for (; code != codes.end() && code.value(); ++code) last = CodeOf(code.key());
        items << (first == last ? first : first + u'-' + last);
    }
    return items.join(u',');
}

ARReportWindow::ARReportWindow(const QString& caption) : ReportWindow(caption) {
    btnPreview->setText(QStringLiteral("Pre&view"));
    btnExit->setText(QStringLiteral("E&xit"));
}

static QString Choose(frmARCustomerJobSelect::Kinds kind, const QString& list) {
    frmARCustomerJobSelect window(kind, list);
    return window.Run() ? window.RangeList() : list;
}

RangeButton& ARReportWindow::CustomersOf(Form& form) {
    return form.Range("btnCustomer", QStringLiteral("All C&ustomers"),
                      [](const QString& list) { return Choose(frmARCustomerJobSelect::Customers, list); });
}

RangeButton& ARReportWindow::JobsOf(Form& form) {
    return form.Range("btnJob", QStringLiteral("All &Jobs"),
                      [](const QString& list) { return Choose(frmARCustomerJobSelect::Jobs, list); });
}
