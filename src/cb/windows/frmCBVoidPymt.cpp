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
    void ShowMore() override { Application.SetText(QString::number(Contract.ApplicationNo() - 1)); }
    void Act() override {
        if (AppMsgBox(QStringLiteral("Void Last Payment Request?"), YesNo | QuestionIcon, CBTitle) ==
            AnswerYes)
            VoidLastPaymentRequest({Contract.Customer(), Contract.Contract()});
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
        if (AppMsgBox(QStringLiteral("Delete this contract?"), YesNo | QuestionIcon, CBTitle) == AnswerYes)
            Contract.Delete(); // with its lines and the copy of what was processed last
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
