#include "cb/windows/ContractParts.h"
#include "shared/report/clsReport.h"
#include "shared/window/MainWindow.h"

namespace {

class frmCBInfoReport : public ContractReport {
public:
    frmCBInfoReport() : ContractReport(QStringLiteral("Contract Billing Information Report")) {}

private:
    void Print(int destination) override {
        PrintContracts(ListOnly.IsChecked() ? QStringLiteral("cblist.rpt") : QStringLiteral("cbinfo.rpt"),
                       destination);
    }
    Entry& ListOnly = Box(Body(), "chkListOnly", "Show Contract List Only");
};

class frmCBCertificate : public ContractReport {
public:
    frmCBCertificate() : ContractReport(QStringLiteral("Contract Billing -  Payment Request Certificate")) {
        for (Entry* form : {&Preview, &Printed}) form->SetText(QStringLiteral("G703"));
    }

private:
    void Print(int destination) override {
        if (!HasWaiting()) {
            Message(QStringLiteral("No payment request is waiting to be processed.\n\n\"Void a Payment "
                                   "Request\" brings back the last one of a contract."));
            return;
        }
        const QString chosen = (destination == clsReport::Window ? Preview : Printed).Text();
        const QStringList forms = chosen == u"BOTH"
                                      ? QStringList{QStringLiteral("G702"), QStringLiteral("G703")}
                                      : QStringList{chosen};
        for (const QString& form : forms)
            PrintContracts(QStringLiteral("cb%1.rpt").arg(form.toLower()), destination,
                           QStringLiteral("{CB Information.Processed} = 0"));
        if (forms.size() > 1) Printed.SetText(forms.last());
    }
    Form& Options = Body().Frame(QStringLiteral("Print Options"));
    Entry& Preview = Options.Choice("cboPreview", QStringLiteral("Preview Form"),
                                    {QStringLiteral("G702"), QStringLiteral("G703")});
    Entry& Printed = Options.Choice("cboPrint", QStringLiteral("Print Form"),
                                    {QStringLiteral("G702"), QStringLiteral("G703"), QStringLiteral("BOTH")});
};

class frmCBwSheet : public ContractReport {
public:
    frmCBwSheet()
        : ContractReport(QStringLiteral("Contract Billing -  Work Sheet For Payment Request Certificate")) {}

private:
    void Print(int destination) override { PrintContracts(QStringLiteral("cbg703b.rpt"), destination); }
};

const Command information("mnuCBContractReport", [] { OpenWindow<frmCBInfoReport>(); });
const Command certificate("mnuCBCertificate", [] { OpenWindow<frmCBCertificate>(); });
const Command workSheet("mnuCBWorkSheet", [] { OpenWindow<frmCBwSheet>(); });

} // namespace
