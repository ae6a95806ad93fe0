#include "jc/windows/QuickAdd.h"

#include "jc/clsJCCategory.h"
#include "jc/clsJCJob.h"
#include "jc/clsJCProject.h"

QuickAdd::QuickAdd(const QString& caption, const QString& what, const QString& choice)
    : Window(caption), What(what) {
    Body().Note(QStringLiteral("The %1 number you entered is not in Job Cost.\n%2").arg(what, choice));
}

void QuickAdd::AskFor(const QString& code, std::function<bool(const QString&)> add) {
    Body().Display("txtCode", QStringLiteral("New %1 number:").arg(What)).SetText(code.trimmed());
    Name = &Body().Text("fldName", QStringLiteral("New %1 name").arg(What)).Size(50);
    OKAndCancel([this, add = std::move(add)] { return add(Name->Text().trimmed()); });
}

frmAddProject::frmAddProject(const QString& project)
    : QuickAdd(
          QStringLiteral("Add a Project"), QStringLiteral("project"),
          QStringLiteral("You may enter the name of that project now or press Cancel to choose another.")) {
    AskFor(project, [this, number = FormatJobNumber(project)](const QString& name) {
        if (name.isEmpty()) return Refuse(QStringLiteral("You must enter a project name."));
        clsJCProject added;
        if (added.Read("=", number)) return true;
        added.AddNew();
        added.Project = number;
        added.Name = name;
        return added.Save();
    });
}

frmAddJob::frmAddJob(const QString& job)
    : QuickAdd(QStringLiteral("Add a Job"), QStringLiteral("job"),
               QStringLiteral(
                   "You may enter the name of that job now or press Cancel to choose a different job.")) {
    AskFor(job, [this, job](const QString& name) {
        if (name.isEmpty()) return Refuse(QStringLiteral("You must enter a name for the job."));
        clsJCJob added;
        if (added.Read("=", job)) return true;
        added.AddNew();
        added.Job = job;
        added.Name = name;
        return added.Save();
    });
}

frmAddCat::frmAddCat(const QString& job, const QString& category)
    : QuickAdd(
          QStringLiteral("Add a Category to a Job"), QStringLiteral("category"),
          QStringLiteral("You may enter the category now or press Cancel to choose a different category.")) {
    clsJCJob existing;
    existing.Read("=", job);
    Body().Display("txtJob", QStringLiteral("Existing Job")).SetText(job.trimmed() + u' ' + existing.Name());
    AskFor(category, [this, job, category](const QString& name) {
        clsJCCategory added;
        if (added.Read("=", job, category)) {
            Message(QStringLiteral("Category already exists"));
            return true;
        }
        added.AddNew();
        added.Job = job;
        added.Category = category;
        added.Name = name;
        return added.Save();
    });
}

bool AreOnFile(const QString& job, const QString& category) {
    if (job.trimmed().isEmpty()) return true;
    const auto hasJob = [&] { return clsJCJob().Read("=", job); };
    const auto hasCategory = [&] { return clsJCCategory().Read("=", job, category); };
    return (hasJob() || (frmAddJob(job).Run() && hasJob())) &&
           (category.trimmed().isEmpty() || hasCategory() ||
            (frmAddCat(job, category).Run() && hasCategory()));
}
