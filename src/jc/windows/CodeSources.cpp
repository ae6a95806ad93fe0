#include "jc/JCLibrary.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCJob.h"
#include "jc/clsJCProject.h"
#include "shared/window/Selection.h"

// The jobs, categories, classes and projects that other windows let a user choose from.

namespace {

bool IsJobList(const QString& job) {
    return job.isEmpty() || job.contains(u',') || job.contains(u'-');
}

// Of one job, or of all jobs that a range list takes: each code once.
CodeList Categories(const CodeContext& context) {
    if (!IsJobList(context.Job)) return clsJCCategory().List(context.Job);
    QMap<QString, QString> names;
    clsJCCategory row;
    const ReadLock together(row.DataFile());
    for (const clsJCCategory& category : Each(row))
        if (JobInList(context.Job, category.Job()) && !names.contains(category.Category()))
            names.insert(category.Category(), category.Name());
    CodeList codes;
    for (auto name = names.cbegin(); name != names.cend(); ++name) codes.append({name.key(), name.value()});
    return codes;
}

QString JobName(const QString& code, const CodeContext&) {
    clsJCJob job;
    return job.Read("=", code) ? job.Name() : QString();
}

// Without a job, as the first one that has the category calls it.
QString CategoryName(const QString& code, const CodeContext& context) {
    if (IsJobList(context.Job)) {
        for (const CodeAndName& category : Categories(context))
            if (category.Code == FormatJobNumber(code)) return category.Name;
        return {};
    }
    clsJCCategory category;
    return category.Read("=", context.Job, code) ? category.Name() : QString();
}

const CodeSource jobs(
    Codes::Jobs, [](const CodeContext&) { return clsJCJob().List(); }, JobName);
const CodeSource categories(Codes::Categories, Categories, CategoryName);
const CodeSource classes(Codes::Classes, [](const CodeContext&) { return LoadCostClasses(); });
const CodeSource projects(Codes::Projects, [](const CodeContext&) { return clsJCProject().List(); });

} // namespace
