#include "ar/clsARCustomer.h"
#include "cb/ContractEdit.h"
#include "jc/clsJCJob.h"
#include "shared/window/Follow.h"
#include "shared/window/MainWindow.h"
#include "shared/window/Window.h"
#include <QPushButton>

namespace {

class frmCBCopyContract : public Window {
public:
    frmCBCopyContract() : Window(QStringLiteral("Contract Billing - Copy New Contracts From Old Contracts")) {
        RefusalTitle = CBTitle;
        SetUp(OldCustomer, OldContract, false);
        SetUp(Customer, Contract, true);
        Job.List(Codes::Jobs).ShowName().Check([this] {
            return Job.IsBlank() || clsJCJob().Read("=", Job.Text()) ||
                   Refuse(QStringLiteral("Job code not on file."));
        });
        btnCopy = Button("btnCopy", QStringLiteral("&Copy"), [this] { Copy(); });
        btnCancel = Button("btnCancel", QStringLiteral("C&ancel"), [this] { Clear(); });
        ExitButton("btnExit", QStringLiteral("&Exit"));
        SetDefault(btnCopy);
        Clear();
    }

private:
    void SetUp(Entry& customer, Entry& contract, bool isNew) {
        customer.List(Codes::Customers).ShowName().Check([this, &customer] {
            return customer.IsBlank() || clsARCustomer().Read("=", customer.Text()) ||
                   Refuse(QStringLiteral("Customer not on file."));
        });
        if (isNew) {
            customer.Corrected([this, &customer](const QString& former) {
                clsARCustomer before, billed;
                before.Read("=", former);
                billed.Read("=", customer.Text());
                Follow(Job, before.Job(), billed.Job());
            });
            contract.MayBeNew();
        }
        contract.List(Codes::Contracts, [&customer] { return CodeContext{.Customer = customer.Text()}; })
            .ShowName([&customer](const QString& code) {
                clsCBInformation known;
                return known.Read("=", customer.Text(), code) ? known.Description() : QString();
            })
            .Check([this, &customer, &contract, isNew] {
                if (contract.IsBlank() ||
                    clsCBInformation().Read("=", customer.Text(), contract.Text()) != isNew)
                    return true;
                return Refuse(isNew ? QStringLiteral("Contract already exists on file.")
                                    : QStringLiteral("Contract not on file."));
            });
    }

    void UserChanged() override {
        const bool chosen = !OldCustomer.IsBlank() && !OldContract.IsBlank();
        btnCopy->setEnabled(chosen);
        btnCancel->setEnabled(chosen);
    }

    void Clear() {
        for (Entry* field : {&OldCustomer, &OldContract, &Customer, &Contract, &Job}) field->Clear();
        ChangeOrders.SetChecked(true);
        UserChanged();
        OldCustomer.Focus();
    }

    void Copy() {
        const auto refuse = [this](Entry& field, const QString& text) {
            Refuse(text, field, ExclamationIcon);
        };
        if (OldCustomer.IsBlank() || OldContract.IsBlank())
            return refuse(OldCustomer, QStringLiteral("The Old Contract is invalid and cannot be cloned."));
        if (Customer.IsBlank())
            return refuse(Customer, QStringLiteral("The New Customer must be a valid one."));
        if (Contract.IsBlank()) Contract.SetText(OldContract.Text());
        if (clsCBInformation().Read("=", Customer.Text(), Contract.Text())) {
            Contract.Clear();
            return refuse(Contract, QStringLiteral("The new contract already exists on file."));
        }
        const ContractCopy copy{OldCustomer.Text(), OldContract.Text(), Customer.Text(),
                                Contract.Text(),    Job.Text(),         ChangeOrders.IsChecked()};
        if (!copy.Run()) return;
        ShowOutcome({{1, "contract", "copied"}});
        Clear();
    }

    Form& Old = Body().Frame(QStringLiteral("Old Contract"));
    Entry& OldCustomer = Old.Code("fldOldCustomer", QStringLiteral("Customer"));
    Entry& OldContract = Old.Code("fldOldContract", QStringLiteral("Contract ID"));
    Form& New = Body().Frame(QStringLiteral("New Contract"));
    Entry& Customer = New.Code("fldCustomer", QStringLiteral("Customer"));
    Entry& Contract = New.Code("fldContract", QStringLiteral("Contract ID"));
    Entry& Job = New.Code("fldJob", QStringLiteral("Job"));
    Entry& ChangeOrders = Body().CheckBox("chkChangeOrders", QStringLiteral("Include Change Orders."));
    QPushButton *btnCopy, *btnCancel;
};

const Command copy("mnuCBCopyContract", [] { OpenWindow<frmCBCopyContract>(); });

} // namespace
