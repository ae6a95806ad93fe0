#include "conversion/DosConversion.h"

#include "ap/APLibrary.h"
#include "conversion/Ledger.h"
#include "gl/GLArchive.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include <QCoreApplication>
#include <QDir>

static QString Version() {
    return QCoreApplication::applicationVersion().section(u'.', 0, 1);
}

DosConversion::DosConversion(const QString& folder)
    : ConversionRun(DosTitle,
                    QStringLiteral("Trestlewood conversion from DOS Version 5.x to Windows version %1 on %2.")
                        .arg(Version(), QDate::currentDate().toString(QStringLiteral("MM/dd/yy")))),
      folder(folder), company(Session().Company) {}

static void Say(const QString& text) {
    AppMsgBox(text, InformationIcon, DosTitle);
}

bool DosConversion::Run(bool onlyPayroll) {
    try {
        if (!ConvertControlInformation()) {
            Say(QStringLiteral("Data was NOT converted."));
            return false;
        }
        if (!onlyPayroll) {
            ConvertLedger();
            ConvertPayables();
            ConvertReceivables();
        }
        ConvertPayroll();
        if (!onlyPayroll) ConvertJobCost();
    } catch (const Abandoned&) {
        const QStringList texts{
            QStringLiteral("The conversion was stopped.  To add the rest, convert the data again.")};
        Finish((texts + Reminders()).join(QStringLiteral("\n\n")));
        return false;
    }
    if (payrollConverted)
        Say(QStringLiteral(
            "Payroll data has been converted.\n\nSome information needed to calculate payroll in "
            "Trestlewood for Windows was not available in Trestlewood for DOS.\n\nEnter it "
            "before the first payroll: see \"What is left to do after a conversion\" in the help."));
    const QString outcome = QStringLiteral("Data conversion has been completed.");
    Finish(onlyPayroll ? outcome : Outcome(outcome));
    Log(QStringLiteral("Trestlewood conversion from Version 5.x to Windows version %1 completed.")
            .arg(Version()));
    return true;
}

void DosConversion::Finish(const QString& outcome) {
    Log(outcome);
    Say(outcome);
}

bool DosConversion::HasMarker(const QString& name) const {
    return QFile::exists(FindFile(QDir(FindFile(folder)).filePath(name)));
}

bool DosConversion::Require(const DosFile& file) {
    if (file.IsPresent() && !file.IsEmpty()) return true;
    const QString missing = file.Path + QStringLiteral(" is not present.");
    Log(missing);
    Say(missing);
    return false;
}

bool DosConversion::IsComplete(const DosFile& file, const QString& module) {
    if (file.IsPresent() && !file.IsEmpty()) return true;
    return Confirm(
        file.Path + QStringLiteral(" is not present."),
        QStringLiteral("Do you want to convert %1 without it?  It can't be added later.").arg(module));
}

bool DosConversion::Confirm(const QString& missing, const QString& question) {
    Log(missing);
    return AskCarefully(missing + QStringLiteral("\n\n") + question, DosTitle);
}

DosFile DosConversion::Optional(const QString& name) {
    const DosFile file = File(name);
    if (!file.IsPresent()) Log(file.Path + QStringLiteral(" is not present."));
    return file;
}

void DosConversion::Convert(const QString& module, const QStringList& damaged,
                            const std::function<void(Notes&)>& work) {
    const auto now = [] { return QTime::currentTime().toString(QStringLiteral("hh:mm:ss")); };
    Log(QStringLiteral("%1 conversion began at %2.").arg(module, now()));
    Notes notes;
    const bool done = ConversionRun::Convert(module, [&](QStringList& leftOut) {
        notes = {{}, damaged};
        work(notes);
        leftOut = notes.LeftOut;
    });
    if (!done) throw Abandoned{};
    for (const QString& line : std::as_const(notes.Log)) Log(u' ' + line);
    Log(QStringLiteral("%1 conversion ended at %2.").arg(module, now()));
}

// Control information

// The numbers of the companies whose files lie there
static QStringList CompaniesIn(const QString& folder) {
    QStringList companies;
    for (const QString& name : QDir(FindFile(folder)).entryList({QStringLiteral("GENINFO.DA*")}, QDir::Files))
        if (const QString number = name.mid(qstrlen("GENINFO.DA")); number.toInt() > 0) companies << number;
    return companies;
}

bool DosConversion::ConvertControlInformation() {
    if (!QDir(FindFile(folder)).exists()) {
        Say(QStringLiteral("The path %1 is not present.  Company %2 information cannot be found.")
                .arg(folder)
                .arg(company));
        return false;
    }
    const DosFile general = File(QStringLiteral("GENINFO"));
    if (!general.IsPresent()) {
        QString missing = QStringLiteral("Control information for company %1 (%2) is not present.")
                              .arg(company)
                              .arg(general.Path);
        if (const QStringList others = CompaniesIn(folder); !others.isEmpty())
            missing +=
                QStringLiteral("\n\nThe files there are those of company %1.  Convert them in the company of "
                               "that number: see \"Books from the DOS version\" in the help.")
                    .arg(others.join(QStringLiteral(" and ")));
        Say(missing);
        return false;
    }
    QStringList damaged;
    const auto check = [&](const DosFile& file, const DosRecord& values, int fields) {
        if (!values.IsWhole(fields)) damaged << QStringLiteral("%1 is missing or damaged.").arg(file.Path);
        return values;
    };
    const DosFile receivables = File(QStringLiteral("ARINFO")), month = File(QStringLiteral("GLINFO2")),
                  result = File(QStringLiteral("GLPROLOS"));
    const DosRecord info = check(general, general.Line(0), 22);
    const DosRecord accounts = check(receivables, receivables.Values(), 11);
    const DosRecord open = check(month, month.Values(), 2);
    const DosRecord results = check(result, result.Values(), 2);
    const int openMonth = open.Small(1), year = open.Small(2);
    const int openYear = year < 30 ? year + 2000 : year < 100 ? year + 1900 : year; // as dates have it
    const bool isMonth = openMonth >= 1 && openMonth <= 12 && openYear >= 1994;
    if (open.IsWhole(2) && !isMonth)
        damaged << QStringLiteral("%1 has %2/%3 as the open month, which is not valid.")
                       .arg(month.Path)
                       .arg(openMonth)
                       .arg(openYear);

    // The month goes on here, without the postings processed there.
    if (!KeepsLedger && isMonth) OpenMonthArchive begun({openYear, openMonth, 1});
    clsControlInfo::EndOwnSysDate(); // all is taken over on the date that the files have
    Convert(QStringLiteral("Control Information"), damaged, [&](Notes&) {
        ControlInfo().Update([&](clsControlInfo& settings) {
            const DosAddress address(info.Text(7), info.Text(8), info.Text(9));
            if (!KeepsLedger || settings.Address1().isEmpty()) {
                Take(settings.Address1, address.Lines[0]);
                Take(settings.Address2, address.Lines[1]);
                Take(settings.City, address.City);
                Take(settings.State, address.State);
                Take(settings.Zip, address.Zip);
            }
            Take(settings.CompanyName, info.Text(6));
            Take(settings.CompanyDate, info.Date(11));
            // Not one that a check on file has
            if (info.Small(2) > 0 && (!KeepsLedger || settings.NextCheckNumber() <= 1))
                settings.NextCheckNumber = FreeCheckNumber(info.Small(2), false);
            if (const int last = info.Small(5); last >= 1 && last <= 12)
                Take(settings.MonthFiscalYearEnds, short(last));
            Take(settings.FederalTaxID, info.Text(10).left(10).trimmed());
            Take(settings.StateTaxID, info.Text(10).right(10).trimmed().toUpper());
            Take(settings.PayrollPeriodStartDate, info.Date(12));
            Take(settings.PayrollPeriodEndDate, info.Date(13));
            Take(settings.PayrollOvertimeRate, info.Number(3));
            Take(settings.ProfitLossDebitAccount, results.Account(1));
            Take(settings.ProfitLossCreditAccount, results.Account(2));
            Take(settings.APAccount, info.Account(20));
            Take(settings.APCashAccount, info.Account(21));
            Take(settings.APDiscountsEarnedAccount, info.Account(22));
            Take(settings.ARCashAccount, accounts.Account(5));
            Take(settings.SalesTaxAccount, accounts.Account(6));
            Take(settings.RetainageReceivableAccount, accounts.Account(7));
            if (KeepsLedger) return;
            if (isMonth) {
                settings.CurrentlyOpenMonth = short(openMonth);
                settings.CurrentlyOpenYear = short(openYear);
                settings.MayChangeGLOpenMonth = false;
                // The files' totals of vendors and customers are those of that year.
                settings.CurrentPurchasingYear = settings.CurrentSalesYear = short(openYear);
            }
            settings.DetailPayrollPostings = HasMarker(QStringLiteral("JCNOCNSL"));
            settings.DefaultARIncomeAccount = !HasMarker(QStringLiteral("NOINCOME.DAT"));
            settings.JCBudgetCheck = HasMarker(QStringLiteral("JCFAST.DAT"));
        });
        ControlInfo().Read();
        Session().CompanyName = ControlInfo().CompanyName();
    });
    return true;
}

// Codes

QString DosCodes::Add(const QString& dosCode, const std::function<bool(const QString&)>& isFree) {
    const QString key = dosCode.trimmed().toUpper(), natural = FormatKey(key, 6);
    if (natural.isEmpty() || codes.contains(key)) return codes.value(key);
    QString code = natural;
    for (int number = 1; used.contains(code) || (number > 1 && !isFree(code)); ++number) {
        const QString end = QString::number(number);
        code = FormatKey(natural.trimmed().left(6 - end.size()) + end, 6);
    }
    used.insert(code);
    return codes[key] = code;
}

QString DosCodes::operator()(const QString& dosCode) const {
    const QString key = dosCode.trimmed().toUpper();
    if (codes.contains(key)) return codes[key];
    const QString code = FormatKey(key, 6);
    return used.contains(code) ? QString() : code; // that is somebody else
}
