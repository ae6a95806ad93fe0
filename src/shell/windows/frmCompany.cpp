#include "shell/windows/frmCompany.h"

#include "shared/window/MainWindow.h"
#include "shell/clsSecurity.h"
#include "shell/windows/Shell.h"
#include "shell/windows/frmTW.h"
#include <QDir>

namespace {

int NextNumber() {
    int next = 1;
    for (const CompanyEntry& company : Security().Companies()) next = std::max(next, company.Company + 1);
    return std::min(next, 999);
}

QList<CompanyEntry> OtherCompanies() {
    QList<CompanyEntry> companies = Security().Companies();
    companies.removeIf([](const CompanyEntry& company) { return company.Company == Session().Company; });
    return companies;
}

} // namespace

frmNewCompany::frmNewCompany()
    : Window(QStringLiteral("New Company")),
      Month(Body().Choice("fldMonth", QStringLiteral("First &month in the books"), TwelveMonths())),
      FiscalYearEnds(
          Body().Choice("fldFiscalYearEnds", QStringLiteral("Fiscal year &ends in"), TwelveMonths())) {
    Number.SetText(QString::number(NextNumber()));
    Month.SetIndex(Created.OpenMonth - 1);
    Year.SetText(QString::number(Created.OpenYear));
    FiscalYearEnds.SetIndex(11);
    Folder.SetText(QDir::toNativeSeparators(Security().StoreFolder()));
    OKAndCancel([this] { return Create(); });
}

bool frmNewCompany::Create() {
    Created = {int(Number.Number()),
               Name.Text().trimmed(),
               QDir(Security().StoreFolder()).absoluteFilePath(FindFile(Folder.Text())),
               Month.Index() + 1,
               int(Year.Number()),
               FiscalYearEnds.Index() + 1};
    if (Created.Number < 1)
        return Refuse(QStringLiteral("Please enter a company number from 1 to 999."), Number);
    if (Created.Name.isEmpty()) return Refuse(QStringLiteral("Please enter the company's name."), Name);
    if (Created.OpenYear < 1994) return Refuse(QStringLiteral("Please enter a year from 1994 on."), Year);
    const QString failure = CreateCompany(Created);
    if (!failure.isEmpty()) Message(failure, StopIcon);
    return failure.isEmpty();
}

frmDeleteCompany::frmDeleteCompany()
    : Window(QStringLiteral("Delete Company")), companies(OtherCompanies()), Company([this]() -> Entry& {
          QStringList captions;
          for (const CompanyEntry& company : companies)
              captions << QStringLiteral("%1  %2").arg(company.Company).arg(company.Name);
          return Body().Choice("fldCompany", QStringLiteral("&Company"), captions);
      }()) {
    Company.SetIndex(0);
    Body().Note(QStringLiteral(
        "This deletes the company's books, archives and users.  Backups stay, and so do files that "
        "restores and repairs have kept.  They hold pay data too."));
    OKAndCancel([this] {
        const CompanyEntry company = companies.value(Company.Index());
        if (!AskCarefully(
                QStringLiteral("Delete company %1, %2, with all its data?\n\nOnly backups stay, and files "
                               "with \"replaced\" or \"damaged\" in their names, in\n%3\nand in the folder "
                               "of its General Ledger archives.")
                    .arg(company.Company)
                    .arg(company.Name, QDir::toNativeSeparators(company.DataFolder))) ||
            !SupervisorOverride(company.Company))
            return false;
        const QString failure = DeleteCompany(company.Company);
        if (!failure.isEmpty()) Message(failure, StopIcon);
        return failure.isEmpty();
    });
}

static const Command newCompany("mnuNewCompany", [] {
    frmNewCompany window;
    if (window.Run() &&
        AppMsgBox(
            QStringLiteral("Company %1 has been created.  Its system manager has no password yet.\n\nOpen it "
                           "now?")
                .arg(window.CompanyNumber()),
            YesNo | QuestionIcon) == AnswerYes)
        MainWindow()->Enter(window.CompanyNumber(), SystemManager);
});

static const Command deleteCompany("mnuDeleteCompany", [] {
    if (OtherCompanies().isEmpty())
        AppMsgBox(QStringLiteral("There is no other company.  The open one cannot be deleted."),
                  InformationIcon);
    else
        frmDeleteCompany().Run();
});
