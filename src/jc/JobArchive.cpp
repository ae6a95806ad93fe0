#include "jc/JobArchive.h"

#include "jc/JCLibrary.h"
#include "jc/clsJCCategory.h"
#include "jc/clsJCDetail.h"
#include "jc/clsJCFormerJob.h"
#include "jc/clsJCJob.h"
#include "jc/clsJCPayment.h"
#include "jc/clsJCProject.h"
#include "shared/Messages.h"

namespace {

class JobCopier {
public:
    JobCopier(JobsGo way, const QString& title)
        : toArchive(way == JobsGo::ToArchive), title(title), from(toArchive ? "main" : "jobs"),
          to(toArchive ? "jobs" : "main") {}

    // False when it could not be copied; what the user declines, or is no longer there, counts as done.
    bool Copy(const QString& number, Progress& progress) {
        bool declined = false;
        return RunInTransaction(
                   CompanyDatabase(), title,
                   [&] {
                       declined = false;
                       clsJCJob job;
                       job.Schema(from);
                       if (!job.Read("=", number)) return;
                       progress.Reached(
                           QStringLiteral("Copying Job %1 - %2").arg(job.Job().trimmed(), job.Name()));
                       if (declined = !MayReplace(job); declined) return;
                       CopyProject(job.Project());
                       // Once a copy is in the archive, a former job of its number isn't meant any more.
                       const Money removed = TakeRemovedInvoices(job.Job());
                       Delete("JC Jobs", job.Job); // and all that belongs to it
                       CopyRows(job, job.Job);
                       CopyRows(clsJCCategory(), job.Job);
                       CopyRows(clsJCDetail(), job.Job);
                       CopyRows(clsJCPayment(), job.Job);
                       if (toArchive) return;
                       KeepBilled(job, removed);
                       ForgetTyped(job.Job());
                   }) ||
               declined;
    }

private:
    // A number that was given again stands for two jobs, which neither Enter nor an "All" may mix up.
    bool MayReplace(const clsJCJob& copied) {
        clsJCJob job;
        job.Schema(to);
        const QString number = copied.Job();
        if (!job.Read("=", number)) return true;
        const bool isOther = job.Name().trimmed().compare(copied.Name().trimmed(), Qt::CaseInsensitive) != 0;
        if (all && !isOther) return true;
        const QString archive = QStringLiteral("archive file"), company = QStringLiteral("company database");
        QString question =
            QStringLiteral("Job %1 already exists in the %2.\n\nDo you want to completely replace job "
                           "%1\nwith the copy from the %3?\n\n")
                .arg(number.trimmed(), toArchive ? archive : company, toArchive ? company : archive);
        const QString inCompany = Costs("main", number).ToText(), inArchive = Costs("jobs", number).ToText();
        if (isOther) {
            const clsJCJob &ours = toArchive ? copied : job, &archived = toArchive ? job : copied;
            question += QStringLiteral("In the company it is \"%1\" with costs of %2,\nin the archive \"%3\" "
                                       "with costs of %4.")
                            .arg(ours.Name(), inCompany, archived.Name(), inArchive);
            if (toArchive)
                question += QStringLiteral("\n\nTo keep both, answer No and create a new archive for \"%1\".")
                                .arg(ours.Name());
            return AskCarefully(question, title);
        }
        question += QStringLiteral("Its costs are %1 in the company and %2 in the archive.")
                        .arg(inCompany, inArchive);
        const int answer =
            AppMsgBox(question, YesAllNo | QuestionIcon | (toArchive ? 0 : SecondButtonDefault), title);
        all = answer == AnswerAll;
        return answer != AnswerNo && answer != AnswerCancel;
    }

    // Invoices may have been removed since the copy was made.
    static void KeepBilled(const clsJCJob& copied, Money removed) {
        clsJCJob job;
        if (removed <= copied.RemovedInvoices() || !job.Read("=", copied.Job())) return;
        job.RemovedInvoices = removed;
        job.Save();
    }

    // What was typed over a cost counts while its invoice charges what it did then, which may have changed while the
    // job was away.
    static void ForgetTyped(const QString& job) {
        CompanyDatabase().Execute(
            QStringLiteral(
                R"(UPDATE "JC Detail" AS d SET "Typed amount" = 0 WHERE Job = ? )"
                R"(AND Amount - "Typed amount" - "Journal amount" <> (SELECT coalesce(sum(l.Amount), 0) )"
                R"(FROM "AP Lines" AS l WHERE l.Vendor = d.Vendor AND l.Invoice = d.Invoice AND l.Type = 1 )"
                R"(AND l.Job = d.Job AND l.Category = d.Category AND l.Class = d.Class))"),
            {job});
    }

    static Money Costs(const char* schema, const QString& job) {
        return CompanyDatabase()
            .QueryValue(QStringLiteral(R"(SELECT coalesce(sum(Amount), 0) FROM %1."JC Detail" WHERE Job = ?)")
                            .arg(QLatin1String(schema)),
                        {job})
            .ToMoney();
    }

    // The receiving side keeps its project when the other has none to put in its place.
    void CopyProject(const QString& number) {
        clsJCProject project;
        project.Schema(from);
        if (number.trimmed().isEmpty() || !project.Read("=", number)) return;
        Delete("JC Projects", project.Project);
        CopyRows(project, project.Project);
    }

    void Delete(const char* table, const FieldBase& key) {
        CompanyDatabase().Execute(
            QStringLiteral(R"(DELETE FROM %1."%2" WHERE "%3" = ?)")
                .arg(QLatin1String(to), QLatin1String(table), QLatin1String(key.Name())),
            {key.Get()});
    }
    void CopyRows(const Record& rows, const FieldBase& key) {
        CompanyDatabase().Execute(
            QStringLiteral(R"(INSERT INTO %1."%2"(%3) SELECT %3 FROM %4."%2" WHERE "%5" = ?)")
                .arg(QLatin1String(to), QLatin1String(rows.Table()), rows.ColumnList(), QLatin1String(from),
                     QLatin1String(key.Name())),
            {key.Get()});
    }

    const bool toArchive;
    const QString title;
    const char *const from, *const to;
    bool all = false; // the user said "Yes to All"
};

} // namespace

void CopyArchivedJobs(JobsGo way, const QStringList& jobs, const QString& title) {
    Database& company = CompanyDatabase();
    QStringList failed;
    try {
        SeedCostClasses(JobArchiveDatabase());
        company.Attach(JobArchiveDatabase().FileName(), "jobs"); // so that one transaction covers both files
    } catch (const DatabaseError& problem) {
        AppMsgBox(problem.Text(), ExclamationIcon, title);
        return;
    }
    {
        JobCopier copier(way, title);
        Progress progress(QStringLiteral("Copying jobs"), int(jobs.size()));
        for (const QString& job : jobs) {
            if (!copier.Copy(job, progress)) failed << job.trimmed();
            progress.Advance();
        }
    }
    company.Detach("jobs");
    AppMsgBox(
        failed.isEmpty()
            ? QStringLiteral("Process complete.")
            : QStringLiteral("These jobs could not be copied: %1").arg(failed.join(QStringLiteral(", "))),
        failed.isEmpty() ? InformationIcon : ExclamationIcon, title);
}
