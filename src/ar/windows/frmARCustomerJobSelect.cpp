#include "ar/windows/frmARCustomerJobSelect.h"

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

} // namespace

frmARCustomerJobSelect::frmARCustomerJobSelect(Kinds kind, const QString& list, const QStringList& kept)
    : Window(QStringLiteral("Select %1s").arg(QLatin1String(Names[kind]))), kind(kind), all(AllOf(kind)),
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
    OKAndCancel([] { return true; });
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
