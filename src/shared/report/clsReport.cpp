#include "shared/report/clsReport.h"

#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/data/Layouts.h"
#include "shared/report/ReportPlan.h"
#include <QDir>
#include <QSet>

namespace {

void Release(const QByteArray& schema) {
    if (!CompanyDatabase().IsOpen()) return;
    try {
        CompanyDatabase().Detach(schema);
    } catch (const DatabaseError& problem) {
        qWarning("%s", qPrintable(problem.Text()));
    }
}

// Numbers of the work schemas in use; freed ones are taken again, since statements are kept for each name.
QSet<int>& WorkNumbers() {
    static QSet<int> numbers;
    return numbers;
}

// The data files stand beside the company database while a report reads them.
class AttachedFiles {
public:
    explicit AttachedFiles(const QMap<int, QString>& files) {
        for (auto file = files.begin(); file != files.end(); ++file) {
            const QByteArray schema = "file" + QByteArray::number(file.key());
            CompanyDatabase().Attach(*file, schema);
            schemas.append(schema);
        }
    }
    ~AttachedFiles() {
        for (const QByteArray& schema : std::as_const(schemas)) Release(schema);
    }

private:
    QList<QByteArray> schemas;
};

QStringList TemplateFolders() {
    return {ResolveDataPath(QStringLiteral("Reports")), ProgramFolder() + QStringLiteral("/Reports")};
}

// What to do about a mistake in a form of the firm that stands in for one of the program
QString OwnFormAdvice(const QString& file) {
    if (!IsOwnForm(file) ||
        !QFileInfo::exists(FindFile(TemplateFolders().last() + u'/' + QFileInfo(file).fileName())))
        return {};
    return QStringLiteral("\n\nThis form is your firm's own.  Rename it to use the program's:\n") +
           QDir::toNativeSeparators(file);
}

} // namespace

bool IsOwnForm(const QString& file) {
    const QString folder = QFileInfo(file).path();
    return folder == TemplateFolders().first() && folder != TemplateFolders().last();
}

void clsReport::Clear() {
    workTables.clear();
    if (!workSchema.isEmpty()) {
        Release(workSchema);
        WorkNumbers().remove(workSchema.mid(4).toInt());
        workSchema.clear();
    }
    formulas.clear();
    files.clear();
    ReportFileName.clear();
    SelectionFormula.clear();
    Chosen.clear();
    Notes.clear();
    Destination = Window;
}

void clsReport::Set(const QString& name, const Value& value, ValueKind kind) {
    formulas[name.trimmed().toLower()] = {name.trimmed(), ConstantFormula(value, kind), QString()};
}

void clsReport::Formulas(const QString& assignment) {
    const qsizetype sign = assignment.indexOf(u'=');
    const QString name = assignment.left(sign).trimmed(), value = assignment.mid(sign + 1).trimmed();
    const bool isText = value.isEmpty() || (value.size() > 1 && (value[0] == u'"' || value[0] == u'\'') &&
                                            value.endsWith(value[0]));
    if (isText)
        Set(name, value.mid(1, value.size() - 2), ValueKind::Text);
    else
        formulas[name.toLower()] = {name, nullptr, value};
}

void clsReport::AddWorkTable(std::unique_ptr<Record> record) {
    if (workSchema.isEmpty()) {
        int number = 1;
        while (WorkNumbers().contains(number)) ++number;
        const QByteArray schema = "work" + QByteArray::number(number);
        CompanyDatabase().Attach(Database::InMemory(), schema);
        WorkNumbers().insert(number);
        workSchema = schema;
    }
    CreateTable(CompanyDatabase(), *record, workSchema);
    record->Schema(workSchema);
    record->LeaveOutIncomplete(); // a list by jobs lacks the orders that have none
    workTables.push_back(std::move(record));
}

std::shared_ptr<const ReportPages> clsReport::LayOut() {
    try {
        const AttachedFiles attached(files);
        const TemplateElement root = ReadTemplate(ReportFileName);
        return LayOutReport(PlanReport(*this, root, CompanyDatabase()), CompanyDatabase());
    } catch (const ReportError& problem) {
        AppMsgBox(problem.Text + OwnFormAdvice(ReportFileName), ExclamationIcon);
    } catch (const DatabaseError& problem) {
        if (IsAfterSave()) throw; // the rest would only fail too
        AppMsgBox(QStringLiteral("%1: %2").arg(ReportFileName, problem.Text()), ExclamationIcon);
    }
    return nullptr;
}

bool clsReport::Action(bool usePrinterSetup) {
    Q_ASSERT(!CompanyDatabase().InTransaction());
    const std::shared_ptr<const ReportPages> pages = LayOut();
    if (!pages) return false;
    if (Destination == Printer)
        return CurrentReportDevice().Print(pages, usePrinterSetup && ControlInfo().UsePrinterSetup());
    CurrentReportDevice().Preview(pages);
    return true;
}

void InitReport(clsReport& report, const QString& fileName) {
    report.Clear();
    for (const QString& folder : TemplateFolders()) {
        report.ReportFileName = FindFile(folder + u'/' + fileName);
        if (QFileInfo::exists(report.ReportFileName)) return;
    }
}

QStringList ReportTemplates(const QString& pattern) {
    QMap<QString, QString> names;
    for (const QString& folder : TemplateFolders())
        for (const QString& name : QDir(folder).entryList({pattern}, QDir::Files))
            if (!names.contains(name.toLower())) names.insert(name.toLower(), name);
    return names.values();
}
