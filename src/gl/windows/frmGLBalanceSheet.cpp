#include "gl/windows/frmGLBalanceSheet.h"

#include "gl/FinancialStatements.h"
#include "shared/Session.h"
#include "shared/values/RangeList.h"
#include "shared/window/MainWindow.h"
#include "shell/windows/Shell.h"

static const Command balanceSheet("mnuGLBalanceSheet", [] { OpenWindow<frmGLBalanceSheet>(); });

namespace {

const CodeSource companies(Codes::Companies, [](const CodeContext&) {
    CodeList others;
    for (const CompanyEntry& company : Security().OtherLedgers())
        others.append({QString::number(company.Company), company.Name});
    return others;
});

QList<CompanyEntry> Chosen(const QString& list) {
    if (list.isEmpty()) return {};
    QList<CompanyEntry> others = Security().OtherLedgers();
    others.removeIf([&list](const CompanyEntry& company) {
        return !KeyInRangeList(list, QString::number(company.Company), 0);
    });
    return others;
}

// The list stays as it was when the user does not know the password of a company that he adds.
QString ChooseCompanies(const QString& former) {
    QList<RangeChoice> choices{{Codes::Companies, former}};
    if (!ChooseRanges(QStringLiteral("Select Companies"), choices)) return former;
    const QString list = choices.first().List;
    const QList<CompanyEntry> chosen = Chosen(list);
    if (!list.isEmpty() && chosen.isEmpty())
        AppMsgBox(
            QStringLiteral("You don't have access to the ledger reports of any other company in \"%1\".")
                .arg(list),
            InformationIcon);
    const bool mayRead = std::all_of(chosen.begin(), chosen.end(), MayReadLedgerOf);
    return mayRead && (list.isEmpty() || !chosen.isEmpty()) ? list : former;
}

QList<GLOtherCompany> OtherCompanies(const QString& list) {
    QList<GLOtherCompany> others;
    for (const CompanyEntry& company : Chosen(list))
        if (Session().OtherCompanies.contains(company.Company))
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
    companies = &right.Range("btnCompanies", QStringLiteral("This &Company"), ChooseCompanies);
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
