#include "ar/windows/frmARInvoiceReport.h"

#include "ar/ARLibrary.h"
#include "ar/clsARInvoice.h"
#include "shared/Session.h"
#include "shared/Settings.h"
#include "shared/report/clsReport.h"
#include "shared/window/MainWindow.h"
#include <QDir>

// The paper chosen last in this company
static QString PaperKey(const QString& caption) {
    return QStringLiteral("Printer/%1%2").arg(caption).arg(Session().Company);
}

CustomerFormWindow::CustomerFormWindow(const QString& caption, const QStringList& captions)
    : ARReportWindow(caption), ownForm(int(captions.size()) - 1) {
    btnExit->setText(QStringLiteral("&Cancel"));
    forms = &Body().Options("optAR", captions);
    ownName = &Body().Text("txtReport", QStringLiteral("Report"));
    paper =
        &Body().Options("optPaper", {QStringLiteral("Use preprinted form. Don't print company information."),
                                     QStringLiteral("Use plain paper. Print company information.")});
    forms->SetIndex(0);
    paper->SetIndex(ProgramSettings().value(PaperKey(caption)).toInt());
    ownName->SetText(QStringLiteral("Standard Form"));
    ownName->Changed([this] {
        forms->SetIndex(ownForm);
        ShowChoice();
    });
    forms->Changed([this] {
        ShowChoice();
        if (IsOwnForm()) ownName->Focus();
    });
}

void CustomerFormWindow::AddMessage(const QString& label) {
    for (size_t line = 0; line < message.size(); ++line)
        message[line] = &Body()
                             .Text(("txtMessage" + QByteArray::number(int(line))).constData(),
                                   line == 0 ? label : QString())
                             .Size(90);
}

void CustomerFormWindow::ShowChoice() {
    paper->Enable(!IsOwnForm());
    for (Entry* line : message) {
        if (IsOwnForm()) line->Clear();
        line->Enable(!IsOwnForm());
    }
}

bool CustomerFormWindow::Begin(clsReport& report, const char* standard) {
    const QString name = IsOwnForm() ? ownName->Text().trimmed() : QString::fromLatin1(standard);
    if (name.isEmpty()) {
        return Refuse(QStringLiteral("Please enter a report file name."), *ownName, ExclamationIcon);
    }
    // Only the names of templates are taken, so no path can lead elsewhere.
    if (IsOwnForm() && !ReportTemplates(QStringLiteral("*.rpt")).contains(name, Qt::CaseInsensitive)) {
        return Refuse(
            QStringLiteral("%1 doesn't exist or isn't a valid report name. Please enter a correct report "
                           "file name (*.rpt).")
                .arg(QDir::toNativeSeparators(
                    QDir(ResolveDataPath(QStringLiteral("Reports"))).filePath(name))),
            *ownName);
    }
    ProgramSettings().setValue(PaperKey(windowTitle()), paper->Index());
    InitReport(report, name);
    for (size_t line = 0; line < message.size(); ++line)
        if (!message[line]->IsBlank())
            report.Formulas(QStringLiteral("MsgLine%1").arg(line + 1), message[line]->Text());
    return true;
}

frmARInvoiceReport::frmARInvoiceReport()
    : CustomerFormWindow(QStringLiteral("Print Invoices"),
                         {QStringLiteral("Invoices with subtotal and sales tax."),
                          QStringLiteral("Invoices without subtotal, sales tax, total."),
                          QStringLiteral("Invoices that use user specified form.")}),
      Invoices(Body().Range("btnInvoice", QStringLiteral("All &Invoices"), [this](const QString& list) {
          frmARCustomerJobSelect window(frmARCustomerJobSelect::Invoices, list,
                                        list.isEmpty() ? QStringList() : kept, Customers.List());
          if (!window.Run()) return list;
          kept = window.Chosen();
          return window.RangeList();
      })) {
    Body().Note(QStringLiteral("To print the retainage of a contract, choose its invoice."));
    AddMessage(QStringLiteral("Invoice Message:"));
}

void frmARInvoiceReport::Print(int destination) {
    clsReport report;
    const char* const templates[2][2] = {{"arinvs.rpt", "arinvsn.rpt"}, {"arinv.rpt", "arinvn.rpt"}};
    if (!Begin(report, IsOwnForm() ? "" : templates[Chosen()][IsPlainPaper()])) return;
    Select(report, "{AR Customers.CustomerID}", Customers.List());
    if (SelectInvoices(report)) Run(report, destination);
}

// What a change or deletion waits to replace is out of date, and retainage is only printed when it was chosen itself.
bool frmARInvoiceReport::SelectInvoices(clsReport& report) {
    const bool isAll = Invoices.List().isEmpty();
    QStringList keys, waiting, gone; // the keys are those chosen; when all are, those left out
    const auto add = [](QStringList& names, const QString& customer, const QString& number) {
        names << QStringLiteral("%1 of %2").arg(number.trimmed(), customer.trimmed());
    };
    const auto keyOf = [](const QString& customer, const QString& number) {
        return FormulaText(customer + u'/' + number); // customers may have invoices of the same number
    };
    if (isAll) {
        const QString query = QStringLiteral(
            R"(SELECT CustomerID, InvoiceNumber, %1 FROM "AR Invoices" i WHERE Processed = 1 )"
            R"(AND (%1 OR EXISTS (SELECT 1 FROM "AR Invoices" p WHERE p.CustomerID = i.CustomerID )"
            R"(AND p.InvoiceNumber = i.InvoiceNumber AND p.Processed = 0)))");
        for (const Values& row : CompanyDatabase().Query(query.arg(QLatin1String(IsContractRetainage)))) {
            const QString customer = row[0].ToText(), number = row[1].ToText();
            if (!KeyInRangeList(Customers.List(), customer, 6)) continue;
            keys << keyOf(customer, number);
            if (!row[2].ToBool()) add(waiting, customer, number);
        }
    } else {
        const ReadLock together(CompanyDatabase());
        clsARInvoice invoice;
        for (const QString& row : std::as_const(kept)) {
            const QString customer = row.section(u'\t', 1), number = row.section(u'\t', 0, 0);
            if (!KeyInRangeList(Customers.List(), customer, 6)) continue;
            if (!invoice.Read("=", customer, number, clsARInvoice::ProcessedCopy))
                add(gone, customer, number);
            else if (invoice.Read("=", customer, number, clsARInvoice::PendingCopy))
                add(waiting, customer, number);
            else
                keys << keyOf(customer, number);
        }
    }
    if (!gone.isEmpty())
        Message(FirstLines(QStringLiteral("These invoices have been deleted since you chose them:"), gone));
    if (!waiting.isEmpty())
        Message(FirstLines(
            QStringLiteral(
                "These invoices were not printed.  Please process their changes or deletions first:"),
            waiting));
    if (keys.isEmpty()) return isAll;
    Select(report, QStringLiteral("%1({AR Invoices.CustomerID} + '/' + {AR Invoices.InvoiceNumber} in [%2])")
                       .arg(isAll ? QStringLiteral("not ") : QString(), keys.join(u',')));
    return true;
}

frmARStatement::frmARStatement()
    : CustomerFormWindow(QStringLiteral("Print Statements"),
                         {QStringLiteral("Standard form"), QStringLiteral("Specified form by user")}) {
    AddMessage(QStringLiteral("Statement Message:"));
    Date.SetText(ProcessingDate());
}

void frmARStatement::Print(int destination) {
    clsReport report;
    if (!Begin(report, IsPlainPaper() ? "arstate.rpt" : "arstaten.rpt")) return;
    report.Formulas("StatementDate", Date.Date());
    Select(report, "{AR Customers.CustomerID}", Customers.List());
    const QDate until = Date.Date().isValid() ? Date.Date() : QDate(9999, 12, 31);
    FillARReportDetail(
        report.WorkTable<clsARDetail>(),
        QStringLiteral("Processed = 1 AND Paid = 0 AND (InvoiceDate IS NULL OR InvoiceDate <= ?)"), {until});
    Run(report, destination);
}

static const Command invoices("mnuARPrintInvoices", [] { OpenWindow<frmARInvoiceReport>(); });
static const Command statements("mnuARStatements", [] { OpenWindow<frmARStatement>(); });
