#include "tm/TMProcess.h"

#include "gl/GLBatch.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include "shared/window/Window.h"
#include "shell/windows/Shell.h"
#include <QPushButton>

namespace {

class frmTMProcess : public Window {
public:
    frmTMProcess() : Window(QStringLiteral("Time & Material Billing: Process Invoices")) {
        Date.IfBlank(ProcessingDate).SetDate(ControlInfo().SysDate());
        SetDefault(Button("btnOK", QStringLiteral("&Ok"), [this] { Process(); }));
        ExitButton("btnCancel", QStringLiteral("&Cancel"));
    }

private:
    void Process() {
        const QDate date = Date.Date();
        if (!IsYearRight(date, windowTitle())) return Date.Focus();
        if (!CheckPostingDate(date, windowTitle())) return Close();
        TMRun run;
        if (!run.Process()) return;
        if (run.Processed.isEmpty()) return Close();
        AfterSave([&] {
            ControlInfo().UpdateIfFree([&date](clsControlInfo& information) {
                information.MoveSysDate(date);
                information.BeginBatch("TM", date);
            });
            PrintTMRun(run.Processed);
            Message(QStringLiteral("Receivable Invoices have been successfully created."));
            Close();
        });
        ShowOutcome({{run.Processed.size(), "invoice", "processed", run.Billed}});
    }

    QLabel* Explanation = Body().Note(QStringLiteral(
        "This will process all unprocessed invoices and create in AR corresponding invoices as well."));
    Entry& Date = Body().Date("fldDate", QStringLiteral("Posting Date"));
};

class frmRemoveTMInvoices : public Window {
public:
    frmRemoveTMInvoices() : Window(QStringLiteral("Remove T&M Invoices")) {
        First.Size(8).IfBlank([] { return QStringLiteral("1"); }).SetText(QStringLiteral("1"));
        Last.Size(8)
            .IfBlank([] { return QString::number(HighestTMInvoice); })
            .SetText(QString::number(HighestTMInvoice));
        SetDefault(Button("btnRemove", QStringLiteral("&Remove"), [this] { Remove(); }));
        ExitButton("btnCancel", QStringLiteral("&Cancel"));
    }

private:
    void Remove() {
        if (First.Number() > Last.Number()) {
            AppMsgBox(QStringLiteral("Invalid TM invoice range."), ExclamationIcon, TMTitle);
            return Last.Focus();
        }
        if (!SupervisorOverride()) return;
        const auto ask = [](int invoices, const QDate& latest) {
            return ::AskCarefully(
                (invoices == 1
                     ? QStringLiteral("Remove 1 paid T&M invoice for good?\n\nIt")
                     : QStringLiteral("Remove %1 paid T&M invoices for good?\n\nThe latest").arg(invoices)) +
                    QStringLiteral(" was dated or paid on %1.").arg(DateText(latest)),
                TMTitle);
        };
        const int removed = RemoveTMInvoices(First.Text(), Last.Text(), ask);
        if (removed == 0)
            AppMsgBox(QStringLiteral("No qualifying invoices found to be removed."), InformationIcon,
                      TMTitle);
        else if (removed > 0)
            AppMsgBox(QStringLiteral("%1 TM invoices were successfully removed.").arg(removed),
                      InformationIcon, TMTitle);
    }

    QLabel* Explanation = Body().Note(QStringLiteral(
        "Use this function to remove old TM invoices and related paid AR invoices and receipts. "
        "Removing these items will not affect your General Ledger balances or Job Cost Information "
        "in any way. We recommend that you remove old TM invoices once or twice a year and never "
        "remove anything less than six months old.\n\nFor a TM invoice to be removed the paid "
        "related AR invoice will be removed as well along with the payments and receipts."));
    Entry& First = Body().Number("fldFirst", QStringLiteral("First Invoice"));
    Entry& Last = Body().Number("fldLast", QStringLiteral("Last Invoice"));
};

const Command process("mnuTMProcess", HasUnprocessedTMInvoice, [] { OpenWindow<frmTMProcess>(); });
const Command removal("mnuRemoveTM", [] { OpenWindow<frmRemoveTMInvoices>(); });

} // namespace
