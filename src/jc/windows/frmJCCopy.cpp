#include "jc/CopyJobs.h"
#include "jc/clsJCJob.h"
#include "shared/window/Follow.h"
#include "shared/window/FormParts.h"
#include "shared/window/MainWindow.h"
#include <QPushButton>

namespace {

// Creates a job from older ones.
class frmJCCopy : public Window {
public:
    frmJCCopy() : Window(QStringLiteral("Copy Job")) {
        jobs.Show(clsJCJob().List());
        number.Corrected([this](const QString& former) {
            clsJCJob before, job;
            before.Read("=", former);
            job.Read("=", number.Text());
            Follow(name, before.Name(), job.Name());
        });
        SetDefault(Button("btnCopy", QStringLiteral("Copy Job"), [this] { Copy(); }));
        ExitButton("btnCancel", QStringLiteral("Cancel"));
    }

private:
    bool Confirm(const JobCopy& copy) {
        clsJCJob job;
        const QString shown = copy.Job.trimmed();
        QString question = QStringLiteral("Ready to create job %1, %2?").arg(shown, copy.Name);
        if (job.Read("=", copy.Job))
            question = QStringLiteral("Job %1, %2, already exists.  Add to this job?").arg(shown, job.Name());
        else if (copy.From.size() > 1 && copy.WithBudgets)
            question = QStringLiteral("By selecting more than one Job to copy, \nyou will be combining all "
                                      "budgets into job %1.\nDo you want to continue?")
                           .arg(shown);
        return Message(question, YesNo | InformationIcon) == AnswerYes;
    }

    void Copy() {
        const JobCopy copy{jobs.Chosen(), FormatJobNumber(number.Text()), name.Text(), budgets.IsChecked()};
        if (copy.Job.trimmed().isEmpty()) {
            Message(QStringLiteral("Please enter a new job number"));
            number.Focus();
            return;
        }
        if (copy.From.isEmpty()) {
            Message(QStringLiteral("Please select a job to copy."));
            FocusFirstIn(&lists);
            return;
        }
        for (const QString& job : copy.From)
            if (FormatJobNumber(job).compare(copy.Job, Qt::CaseInsensitive) == 0) {
                Message(
                    QStringLiteral("You are attempting to copy job %1 onto itself.").arg(copy.Job.trimmed()));
                number.Focus();
                return;
            }
        if (!Confirm(copy)) return;
        HeldLock lock;
        QString reason;
        if (!lock.Take(QStringLiteral("M04S1F02"), copy.Job.trimmed(), {}, &reason)) {
            Message(
                QStringLiteral("Couldn't create job %1 from old jobs.\n%2").arg(copy.Job.trimmed(), reason));
            for (Entry* field : {&number, &name}) field->SetText({});
            budgets.SetChecked(false);
            return;
        }
        if (!CopyJobs(copy, windowTitle())) return;
        ShowOutcome({{copy.From.size(), "job", "copied"}});
        Done();
    }

    Form& lists = Body().Column();
    TwoLists jobs{lists, QStringLiteral("All jobs"), QStringLiteral("Jobs to copy")};
    Form& made = Body().Frame(QStringLiteral("New Job"));
    Entry& number = made.Code("fldJob", QStringLiteral("Number")).As(FormatJobNumber);
    Entry& name = made.Text("fldName", QStringLiteral("Name")).Size(50);
    Entry& budgets = made.CheckBox("chkBudgets", QStringLiteral("Copy budgets"));
};

const Command copyJob("mnuJCCopy", [] { OpenWindow<frmJCCopy>(); });

} // namespace
