#include "cb/ContractEdit.h"
#include "cb/PaymentRequests.h"
#include "gl/GLBatch.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include "shared/window/Window.h"
#include <QPushButton>
#include <QTreeWidget>

namespace {

class frmCBProcess : public Window {
public:
    frmCBProcess() : Window(QStringLiteral("Contract Billing: Process")) {
        List->setObjectName("lstContracts");
        List->setHeaderLabels(
            {QStringLiteral("Customer"), QStringLiteral("Contract"), QStringLiteral("Description")});
        List->setRootIsDecorated(false);
        ListContracts();
        for (int column : {0, 1}) List->resizeColumnToContents(column);
        Body().AddGrowing(List);
        btnProcess = Button("btnProcess", QStringLiteral("&Process"), [this] { Confirm(); });
        Button("btnSelectAll", QStringLiteral("&Select All"), [this] { Tick(Qt::Checked); });
        Button("btnClearAll", QStringLiteral("C&lear All"), [this] { Tick(Qt::Unchecked); });
        ExitButton("btnCancel", QStringLiteral("&Cancel"));
        SetDefault(btnProcess);
        btnProcess->setEnabled(!Chosen().isEmpty());
        connect(List, &QTreeWidget::itemChanged, this,
                [this] { btnProcess->setEnabled(!Chosen().isEmpty()); });
        Date.IfBlank(ProcessingDate).SetDate(ControlInfo().SysDate());
    }

private:
    void ListContracts() {
        const ReadLock together(CompanyDatabase());
        clsCBInformation row;
        for (clsCBInformation& contract : Each(row)) {
            if (contract.Processed()) continue;
            auto* item = new QTreeWidgetItem(
                List, {contract.Customer().trimmed(), contract.Contract().trimmed(), contract.Description()});
            contract.InitTotals();
            item->setCheckState(0, contract.BillsAnything() ? Qt::Checked : Qt::Unchecked);
        }
    }

    QList<ContractKey> Chosen() const {
        QList<ContractKey> chosen;
        for (int i = 0; i < List->topLevelItemCount(); ++i) {
            const QTreeWidgetItem& item = *List->topLevelItem(i);
            if (item.checkState(0) == Qt::Checked) chosen.append({item.text(0), item.text(1)});
        }
        return chosen;
    }

    void Tick(Qt::CheckState state) {
        {
            const QSignalBlocker quiet(List); // it is counted once, not for each row
            for (int i = 0; i < List->topLevelItemCount(); ++i)
                List->topLevelItem(i)->setCheckState(0, state);
        }
        btnProcess->setEnabled(!Chosen().isEmpty());
        List->setFocus();
    }

    void Confirm() {
        if (!IsYearRight(Date.Date(), windowTitle())) return Date.Focus();
        if (Message(
                QStringLiteral("Make sure that you have printed the G702 and G703 reports for ALL "
                               "unprocessed contracts BEFORE proceeding. The current payment request "
                               "information will be moved to 'Previous' when you process. \nDo you want to "
                               "continue?"),
                YesNo | QuestionIcon) != AnswerYes)
            return Close();
        if (!CheckPostingDate(Date.Date(), windowTitle())) return Close();
        const QDate date = Date.Date();
        PaymentRequestRun run;
        run.Contracts = Chosen();
        if (!run.Process()) return;
        if (run.Processed.isEmpty()) {
            AppMsgBox(QStringLiteral("No payment request was processed."), InformationIcon, CBTitle);
            return Close();
        }
        AfterSave([&] {
            ControlInfo().UpdateIfFree([&date](clsControlInfo& information) {
                information.MoveSysDate(date);
                information.BeginBatch("CB", date);
            });
            if (run.WroteInvoices) PrintProcessedRequests(run.Processed);
            AppMsgBox(run.WroteInvoices
                          ? QStringLiteral("New invoices have been created for the payment requests.")
                          : QStringLiteral("Process successfully completed."),
                      InformationIcon, CBTitle);
            Close();
        });
        ShowOutcome({{run.Processed.size(), "payment request", "processed", run.Billed}});
    }

    QLabel* Explanation = Body().Note(
        QStringLiteral("Check all Contracts to Process.  Those with nothing to bill start unchecked."));
    Entry& Date = Body().Date("fldDate", QStringLiteral("Processing date"));
    QTreeWidget* List = new QTreeWidget(this);
    QPushButton* btnProcess;
};

const Command process(
    "mnuCBProcess",
    [] {
        if (HasUnprocessedContract()) return true;
        AppMsgBox(QStringLiteral("There are no items awaiting processing."), InformationIcon,
                  QStringLiteral("Contract Billing Process Invoices and Credit Memos"));
        return false;
    },
    [] { OpenWindow<frmCBProcess>(); });

} // namespace
