#include "jc/JCLibrary.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCJob.h"
#include "jc/clsJCProject.h"
#include "shared/window/Selection.h"

// The jobs, categories, classes and projects that other windows let a user choose from.

namespace {

// Of one job, or of all jobs that a range list takes: each code once.
CodeList Categories(const CodeContext& context) {
    const bool isList = context.Job.isEmpty() || context.Job.contains(u',') || context.Job.contains(u'-');
    if (!isList) return clsJCCategory().List(context.Job);
    QMap<QString, QString> names;
    clsJCCategory category;
    for (bool found = category.MoveFirst(); found; found = category.MoveNext())
        if (JobInList(context.Job, category.Job()) && !names.contains(category.Category()))
            names.insert(category.Category(), category.Name());
    CodeList codes;
    for (auto name = names.cbegin(); name != names.cend(); ++name) codes.append({name.key(), name.value()});
    return codes;
}

const CodeSource jobs(Codes::Jobs, [](const CodeContext&) { return clsJCJob().List(); });
const CodeSource categories(Codes::Categories, Categories);
const CodeSource classes(Codes::Classes, [](const CodeContext&) { return LoadCostClasses(); });
const CodeSource projects(Codes::Projects, [](const CodeContext&) { return clsJCProject().List(); });

} // namespace
