#include "gl/windows/frmGLBalanceSheet.h"

#include "gl/FinancialStatements.h"
#include "shared/Session.h"
#include "shared/values/RangeList.h"
#include "shared/window/MainWindow.h"
#include "shell/clsSecurity.h"

static const Command balanceSheet("mnuGLBalanceSheet", [] { OpenWindow<frmGLBalanceSheet>(); });

namespace {

const CodeSource companies(Codes::Companies, [](const CodeContext&) {
    CodeList others;
    for (const CompanyEntry& company : Security().Companies())
        if (company.Company != Session().Company)
            others.append({QString::number(company.Company), company.Name});
    return others;
});

QList<GLOtherCompany> OtherCompanies(const QString& list) {
    QList<GLOtherCompany> others;
    if (list.isEmpty()) return others;
    for (const CompanyEntry& company : Security().Companies())
        if (company.Company != Session().Company && KeyInRangeList(list, QString::number(company.Company), 0))
            others.append({company.Company, company.DataFolder + u'/' + CompanyFile(company.Company)});
    return others;
}

} // namespace

frmGLBalanceSheet::frmGLBalanceSheet() : ReportWindow(QStringLiteral("Balance Sheet")) {
    Form& left = Body().Column();
    Form& right = Body().Beside().Column();
    months = new MonthList("lstMonths", false);
    left.AddGrowing(months);
    type = &right.Frame(QStringLiteral("Report Type"))
                .Options("rbnType", {QStringLiteral("Standard"), QStringLiteral("&Trial")});
    type->SetIndex(1);
    suppressZeros =
        &right.CheckBox("chkSuppressZeros", QStringLiteral("Suppress posting accounts with &zero balance."));
    accounts = &right.Range("btnAccounts", QStringLiteral("All &Accounts"), Codes::BalanceSheetAccounts);
    companies = &right.Range("btnCompanies", QStringLiteral("This &Company"), Codes::Companies);
    companies->Before = QStringLiteral("This &company and these other companies");
}

void frmGLBalanceSheet::Print(int destination) {
    months->Refresh();
    const int month = months->Oldest();
    if (month < 0) {
        Message(QStringLiteral("Please select a month for the report."));
        return;
    }
    clsReport report;
    if (!PrepareBalanceSheet(report,
                             {month, month, type->Index() == 1, suppressZeros->IsChecked(), accounts->List()},
                             OtherCompanies(companies->List())))
        return;
    Run(report, destination);
}
