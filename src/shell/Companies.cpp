#include "shell/Companies.h"

#include "jc/JCLibrary.h"
#include "shared/Messages.h"
#include "shared/Settings.h"
#include "shared/clsControlInfo.h"
#include "shared/data/Files.h"
#include "shared/data/Layouts.h"
#include "shell/Backup.h"
#include "shell/BackupFile.h"
#include "shell/Opening.h"
#include "shell/Restore.h"
#include "shell/clsSecurity.h"
#include <QDir>
#include <QFileInfo>

namespace {

// Gives what went wrong.
QString CopyFromProgram(const QString& name, const QString& target) {
    return ReasonOfFailure([&] { CopyWhole(FindFile(ProgramFolder() + u'/' + name), target); });
}

// Another company takes the session's place for as long as this lives.
class InCompany {
public:
    explicit InCompany(const CompanyEntry& company) {
        Session() = {};
        Session().Company = company.Company;
        Session().CompanyName = company.Name;
        Session().DataPath = company.DataFolder;
    }
    ~InCompany() { Session() = own; }

private:
    const SessionRecord own = Session();
};

void FillControlInformation(Database& database, const NewCompany& company) {
    clsControlInfo information(database);
    information.AddNew();
    information.CompanyNumber = short(company.Number);
    information.CompanyName = company.Name;
    information.CompanyDate = QDate::currentDate();
    information.CurrentlyOpenMonth = short(company.OpenMonth);
    information.CurrentlyOpenYear = short(company.OpenYear);
    information.MayChangeGLOpenMonth = true;
    information.MonthFiscalYearEnds = short(company.FiscalYearEnds);
    information.NextCheckNumber = 1;
    information.CurrentPurchasingYear = short(company.OpenYear);
    information.CurrentSalesYear = short(company.OpenYear);
    information.ARUseCalendarYear = true;
    information.PayrollOvertimeRate = 1.5;
    information.PayrollPremiumRate = 2;
    information.PONumberingBase = " ";
    information.PONumberSuffixingJob = " ";
    information.Save();
}

} // namespace

void RegisterSampleCompanies() {
    for (const auto& [number, name] : {std::pair{1, QStringLiteral("Construction Company, Inc.")},
                                       std::pair{2, QStringLiteral("Demonstration Company, Inc.")}}) {
        const CompanyEntry company{number, name, Security().StoreFolder()};
        const InCompany inCompany(company);
        const QString target = company.DataFolder + u'/' + CompanyFile(number);
        for (const QString& month : MonthArchives(ProgramFolder()))
            CopyFromProgram(month, company.DataFolder + u'/' + month);
        // Books that somebody has worked in get no new manager, who would have no password.
        if (QFileInfo::exists(FindFile(target))
                ? HoldTheSame(FindFile(target), FindFile(ProgramFolder() + u'/' + CompanyFile(number)))
                : CopyFromProgram(CompanyFile(number), target).isEmpty())
            Security().Register(number, name, company.DataFolder, true);
    }
}

QString CreateCompany(const NewCompany& company) {
    const QString file = company.DataFolder + u'/' + CompanyFile(company.Number);
    if (company.DataFolder.size() > clsCompany().DataPath.Size())
        return QStringLiteral("The name of the folder is too long.");
    if (!MakeSharedFolder(company.DataFolder))
        return QStringLiteral("The folder %1 cannot be created.")
            .arg(QDir::toNativeSeparators(company.DataFolder));
    if (clsCompany().Read("=", company.Number))
        return QStringLiteral("There is already a company %1.").arg(company.Number);
    if (QFileInfo::exists(FindFile(file)))
        return QStringLiteral(
                   "%1 already exists.  Please choose another number, or an empty folder.\n\nTo work in a "
                   "company of another computer, see \"Several computers\" in the help.  To bring back one "
                   "that is no longer in the list, see \"The list of companies is lost\" in the help.")
            .arg(QDir::toNativeSeparators(file));
    const PassingFile unfinished(file + QStringLiteral(".new"));
    if (const QString problem = CopyFromProgram(QStringLiteral("twblank.MDB"), unfinished.Path);
        !problem.isEmpty())
        return problem;
    try {
        Database database(unfinished.Path);
        FillControlInformation(database, company);
        SeedCostClasses(database);
        database.Close();
        QFile::remove(file + QStringLiteral("-journal")); // of a company that was here before
        if (!QFile::rename(unfinished.Path, file))
            return QStringLiteral("%1 cannot be written.").arg(QDir::toNativeSeparators(file));
        Security().Register(company.Number, company.Name, company.DataFolder);
    } catch (const DatabaseError& problem) {
        QFile::remove(file);
        return problem.Text();
    }
    return {};
}

QString DeleteCompany(int number) {
    clsCompany company;
    if (!company.Read("=", number)) return QStringLiteral("There is no company %1.").arg(number);
    const InCompany inCompany({number, company.Name(), company.DataFolder()});
    if (const QStringList users = OthersAtWork(); !users.isEmpty())
        return QStringLiteral("%1 must exit the company first.").arg(users.join(QStringLiteral(", ")));
    const QString file = CompanyDatabasePath();
    const QString archives = ResolveDataPath(ArchivePath().value_or(QString()));
    // Others may reach it, and be at work there.
    for (const QString& folder : QSet<QString>{Session().DataPath, archives})
        if (!QFileInfo(folder).isDir() &&
            !AskCarefully(
                QStringLiteral("The folder %1 cannot be reached.  What lies there stays.  If it isn't lost "
                               "for good, answer No and connect it first.\n\nDelete company %2 all the same?")
                    .arg(QDir::toNativeSeparators(folder))
                    .arg(number),
                QStringLiteral("Delete Company")))
            throw Abandoned{};
    AbandonRestore();
    // What cannot be deleted can be tried again: the company's file, which tells where the archives lie, goes after them,
    // and the company leaves the list last.
    QStringList files;
    for (const QString& month : MonthArchives(archives)) files << archives + u'/' + month;
    files << UpgradePath(file) << file;
    for (const QString& name : std::as_const(files)) {
        if (QFileInfo::exists(name) && !QFile::remove(name))
            return QStringLiteral("%1 cannot be deleted.").arg(QDir::toNativeSeparators(name));
        QFile::remove(name + QStringLiteral("-journal"));
    }
    ForgetBackups();
    Security().Remove(number);
    return {};
}
