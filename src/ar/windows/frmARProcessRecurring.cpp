#include "ar/windows/frmARProcessRecurring.h"

#include "ar/RecurringInvoices.h"
#include "ar/clsARCustomer.h"
#include "ar/clsARRecurringInvoice.h"
#include "shared/report/clsReport.h"
#include "shared/window/MainWindow.h"

namespace {

void ShowGroups(TwoLists& lists) {
    CodeList groups;
    for (const QString& group : clsARGroup().List()) groups.append({group, {}});
    lists.Show(groups);
}

const QString NoneChosen = QStringLiteral("No group is selected to process.");

} // namespace

frmARProcessRecurring::frmARProcessRecurring() : Window(QStringLiteral("Process Recurring Invoices")) {
    SetDefault(Button("btnOK", QStringLiteral("&OK"), [this] { Process(); }));
    ExitButton("btnCancel", QStringLiteral("&Cancel"));
    Begin();
}

void frmARProcessRecurring::Begin() {
    ShowGroups(Groups);
    Date.Clear();
    Number.SetText(clsARCustomer().Autonumber()); // of the company's sequence
}

void frmARProcessRecurring::Process() {
    const QStringList groups = Groups.Chosen();
    if (groups.isEmpty()) {
        Message(NoneChosen);
    } else if (!Date.Date().isValid()) {
        Message(QStringLiteral("Please enter invoice date."));
        Date.Focus();
    } else if (Number.IsBlank()) {
        Message(QStringLiteral("Please enter starting invoice number."));
        Number.Focus();
    } else if (!CheckGroups(groups)) {
        return;
    } else if (const int made = GenerateRecurringInvoices(groups, Date.Date(), Number.Text())) {
        AfterSave([this] {
            Message(QStringLiteral("New invoices have been created from the recurring invoice groups."));
            Begin();
            FocusFirstIn(&Body()); // for the next group
        });
        ShowOutcome({{made, "invoice", "created"}});
    }
}

bool frmARProcessRecurring::CheckGroups(const QStringList& groups) {
    QStringList empty;
    for (const QString& group : groups)
        if (!clsARRecurringInvoice().ReadBy("ByGroup", "=", group)) empty << group;
    if (empty.isEmpty()) return true;
    if (empty.size() == groups.size())
        return Refuse(QStringLiteral("No recurring invoices were found in any of the selected groups."));
    return Message((empty.size() == 1 ? QStringLiteral("This group has no recurring invoices: ")
                                      : QStringLiteral("These groups have no recurring invoices: ")) +
                       empty.join(QStringLiteral(", ")) + QStringLiteral("\n\nDo you wish to continue?"),
                   YesNo | QuestionIcon) == AnswerYes;
}

frmARRecurringReport::frmARRecurringReport() : ReportWindow(QStringLiteral("Print Recurring Invoices")) {
    btnPreview->setText(QStringLiteral("Pre&view"));
    btnExit->setText(QStringLiteral("&Cancel"));
    ShowGroups(Groups);
}

void frmARRecurringReport::Print(int destination) {
    const QStringList groups = Groups.Chosen();
    if (groups.isEmpty()) {
        Message(NoneChosen);
        return;
    }
    clsReport report;
    InitReport(report, QStringLiteral("arrecur.rpt"));
    QStringList quoted; // a name may hold commas
    for (const QString& group : groups)
        quoted << u'"' + QString(group).replace(u'"', QStringLiteral("\"\"")) + u'"';
    report.SelectionFormula =
        QStringLiteral("{AR Recurring Invoices.GroupName} in [%1]").arg(quoted.join(u','));
    report.Destination = destination;
    report.Action(true);
}

static const Command process("mnuARProcessRecurring", [] { OpenWindow<frmARProcessRecurring>(); });
static const Command report("mnuARRecurringReport", [] { OpenWindow<frmARRecurringReport>(); });
