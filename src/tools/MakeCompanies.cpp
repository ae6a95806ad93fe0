#include "ap/DemonstrateAP.h"
#include "ar/DemonstrateAR.h"
#include "bank/DemonstrateBank.h"
#include "cb/DemonstrateCB.h"
#include "exchange/DemonstrateExchange.h"
#include "gl/DemonstrateGL.h"
#include "jc/DemonstrateJC.h"
#include "jc/JCLibrary.h"
#include "po/DemonstratePO.h"
#include "pr/DemonstratePR.h"
#include "pr/clsPRTax.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/data/Layouts.h"
#include "tm/DemonstrateTM.h"
#include <QCoreApplication>
#include <QDir>
#include <QFile>

namespace {

// What each module adds to the demonstration company, in the order in which they need each other: to begin with, in
// each month that is closed, and in the one that is open. A routine works as a user would, through the module's
// records and processes.
const std::initializer_list<void (*)()> Beginnings = {DemonstrateGL, DemonstrateJC, BeginAP, BeginAR};
const std::initializer_list<void (*)(const QDate&)> Months = {DemonstrateAPMonth, DemonstrateARMonth,
                                                              DemonstrateGLMonth};
const std::initializer_list<void (*)()> Demonstrations = {
    DemonstrateOpenMonth, DemonstrateAP, DemonstrateAR,   DemonstrateCB,      DemonstratePO,
    DemonstratePR,        DemonstrateTM, DemonstrateBank, DemonstrateExchange};

void Demonstrate() {
    const QDate today = ControlInfo().SysDate(), thisMonth(today.year(), today.month(), 1);
    for (const auto begin : Beginnings) begin();
    const auto openMonth = [] { return ControlInfo().EarliestGLPostingDate(); };
    DemonstrateAPMonth(openMonth().addMonths(-1)); // what was open when the ledger began
    DemonstrateARMonth(openMonth().addMonths(-1));
    while (openMonth() < thisMonth)
        for (const QDate month = openMonth(); const auto live : Months) live(month);
    for (const auto demonstrate : Demonstrations) demonstrate();
}

// Nobody is there to answer: whatever is said stops the build.
class NobodyThere : public UserInterface {
public:
    int Message(const QString& text, int, const QString& title) override {
        throw std::runtime_error(QStringLiteral("%1: %2").arg(title, text).toStdString());
    }
    void ProgressBegan(const QString&, int, bool) override {}
    bool ProgressMade(int) override { return true; }
    void ProgressEnded() override {}
};

void MakeCompany(const QString& folder, short number, const QString& name) {
    Session() = {};
    Session().Company = number;
    Session().CompanyName = name;
    Session().DataPath = folder;
    Session().User = QStringLiteral("MANAGER");
    Session().Access = QStringLiteral("ALL");

    const QString path = folder + u'/' + CompanyFile(number);
    QFile::remove(path);
    if (!QFile::copy(folder + QStringLiteral("/twblank.MDB"), path))
        throw std::runtime_error("Cannot write " + path.toStdString());
    CompanyDatabase().Open(path);
    // Nobody else works in it, and what is lost in a crash is built anew.
    CompanyDatabase().ExecuteScript(QStringLiteral(
        "PRAGMA synchronous = OFF; PRAGMA journal_mode = MEMORY; PRAGMA locking_mode = EXCLUSIVE"));

    clsControlInfo& information = ControlInfo();
    information.AddNew();
    information.CompanyNumber = number;
    information.CompanyName = name;
    information.CurrentlyOpenMonth = 9;
    information.CurrentlyOpenYear = 2010;
    information.MonthFiscalYearEnds = 12;
    information.CompanyDate = QDate(2010, 9, 15);
    information.NextCheckNumber = 1001;
    information.PayrollCheckNumber = 5001;
    information.PayrollOvertimeRate = 1.5;
    information.PayrollPremiumRate = 2;
    information.CurrentPurchasingYear = 2010;
    information.CurrentSalesYear = 2010;
    information.ARAutonumber = 1;
    information.ARUseCalendarYear = true;
    information.JCBudgetCheck = true;
    information.Save();
    SeedCostClasses(CompanyDatabase());
}

void DescribeDemonstrationCompany() {
    clsControlInfo& information = ControlInfo();
    information.Address1 = "1200 Industrial Parkway";
    information.City = "Springfield";
    information.State = "IL";
    information.Zip = "62701";
    information.FederalTaxID = "37-0000000";
    information.Save();
}

} // namespace

// Fills the program folder: the database templates, the payroll taxes and the sample companies.
int main(int argumentCount, char** arguments) {
    const QCoreApplication application(argumentCount, arguments);
    if (argumentCount != 3) {
        qWarning("makecompanies FOLDER TAXLISTS");
        return 2;
    }
    NobodyThere nobody;
    SetUserInterface(&nobody);
    try {
        const QString folder = QDir(QString::fromLocal8Bit(arguments[1])).absolutePath();
        MakeTemplates(folder);
        MakeTaxDatabase(QString::fromLocal8Bit(arguments[2]), folder);
        MakeCompany(folder, 1, QStringLiteral("Construction Company, Inc."));
        MakeCompany(folder, 2, QStringLiteral("Demonstration Company, Inc."));
        DescribeDemonstrationCompany();
        Demonstrate();
        CompanyDatabase().Close();
        // Each user of the computer begins with copies of them, whoever has built the program.
        for (const QFileInfo& file : QDir(folder).entryInfoList(QDir::Files))
            QFile::setPermissions(file.filePath(), file.permissions() | QFile::ReadGroup | QFile::ReadOther);
        return 0;
    } catch (const std::exception& problem) {
        qWarning("%s", problem.what());
        return 1;
    }
}
