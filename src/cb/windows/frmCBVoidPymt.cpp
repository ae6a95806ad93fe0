#include "cb/PaymentRequests.h"
#include "cb/windows/ContractParts.h"
#include "shared/window/MainWindow.h"

namespace {

class frmCBVoidPymt : public ContractWindow {
public:
    frmCBVoidPymt()
        : ContractWindow(QStringLiteral("Contract Billing - Void Payment Requests"),
                         QStringLiteral("btnVoid"), QStringLiteral("&Void")) {}

private:
    ContractKey Key() const { return {Contract.Customer(), Contract.Contract()}; }
    void ShowMore() override {
        const int last = LastPaymentRequest(Key()).Application;
        Application.SetText(last ? QString::number(last) : QString());
    }
    void Act() override {
        const VoidableRequest last = LastPaymentRequest(Key());
        QString question =
            QStringLiteral("Void Last Payment Request?\n\n") +
            (last.IsProcessed
                 ? QStringLiteral("Application %1 was processed.  It will be open again, as it was entered.")
                 : QStringLiteral(
                       "Application %1 was not processed yet.  What was entered for it will be deleted."))
                .arg(last.Application);
        if (last.IsChanged)
            question +=
                QStringLiteral("\n\nWhat was changed in the contract since then will be lost.  Items that "
                               "were added stay, unless the application has one with the same number.");
        if (last.Corrected)
            question +=
                QStringLiteral("\n\n\"Completed & Stored\" in \"Prior\" keeps its change of %1.  If that "
                               "was to bill this application again, or for a credit memo that you have "
                               "deleted, change it back afterwards.")
                    .arg(last.Corrected.ToText());
        if ((last.Application == 0 || ::AskCarefully(question, CBTitle)) && VoidLastPaymentRequest(Key()))
            ShowOutcome({{1, "payment request", "voided"}});
    }
};

class frmCBRemove : public ContractWindow {
public:
    frmCBRemove()
        : ContractWindow(QStringLiteral("Contract Billing - Remove Completed Contracts"),
                         QStringLiteral("btnDelete"), QStringLiteral("&Delete")) {}

private:
    void Act() override {
        const auto say = [](const char* text) {
            AppMsgBox(QString::fromLatin1(text), InformationIcon, CBTitle);
        };
        if (Contract.BalanceToFinish)
            return say("The Actual Contract is not completed. It can't be removed.");
        if (!Contract.Processed()) return say("Contract contains an unprocessed application.");
        // With its lines and the copy of what was processed last
        if (::AskCarefully(QStringLiteral("Delete this contract?"), CBTitle) && Contract.Delete())
            ShowOutcome({{1, "contract", "removed"}});
    }
};

const Command voidPayment("mnuCBVoidPayment", [] { OpenWindow<frmCBVoidPymt>(); });
const Command removal(
    "mnuCBRemove",
    [] {
        if (HasCompletedContract()) return true;
        AppMsgBox(QStringLiteral("There is no completed contract to remove."), InformationIcon, CBTitle);
        return false;
    },
    [] { OpenWindow<frmCBRemove>(); });

} // namespace
