#include "exchange/Estimates.h"
#include "jc/clsJCJob.h"
#include "po/PriceImport.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/clsMultiUser.h"
#include "shared/window/MainWindow.h"
#include "shared/window/Window.h"

namespace {

// The estimate's job may be another one here.
class frmJCNumber : public Window {
public:
    explicit frmJCNumber(const QString& job) : Window(QStringLiteral("New job number")) {
        Body().Note(
            QStringLiteral(
                "The job number from estimating is %1.\nYou may keep that job number or enter another "
                "number now.")
                .arg(job.trimmed()));
        Number = &Body().Code("fldJC", QStringLiteral("Job number"));
        Number->SetText(job);
        OKAndCancel([] { return true; });
    }
    QString Job() const { return FormatKey(Number->Text(), 6); }

private:
    Entry* Number;
};

class frmJobExists : public Window {
public:
    enum Answers { Add, Replace, Cancel };
    frmJobExists(clsJCJob& job, const EstimatedJob& estimate) : Window(QStringLiteral("That Job Exists")) {
        Body().Note(QStringLiteral("Job %1, '%2' already exists.\nWhich would you like to do?")
                        .arg(job.Job().trimmed(), job.Name()));
        Form& figures = Body().Figures();
        const auto show = [&figures](const char* name, const char* label, Money amount) {
            figures.Total(name, QString::fromLatin1(label)).SetAmount(amount);
        };
        show("txtJobContract", "Contract amount of the job", job.ContractAmount());
        show("txtFileContract", "Contract amount of the file", estimate.Contract);
        show("txtJobBudget", "Total budget of the job", job.TotalBudget());
        show("txtFileBudget", "Total budget of the file", estimate.TotalBudget());
        if (estimate.Contract)
            Body().Note(
                QStringLiteral("The job takes its contract amount and name from the file, also with ADD."));
        Choice = &Body().Options("optOperation", {QStringLiteral("ADD these budgets to those in the job."),
                                                  QStringLiteral("REPLACE these budgets in the job."),
                                                  QStringLiteral("CANCEL and make no changes.")});
        Choice->SetIndex(Add);
        OKAndCancel([] { return true; });
    }
    int Answer() const { return Choice->Index(); }

private:
    Entry* Choice;
};

class frmEstimateTransfer : public Window {
public:
    frmEstimateTransfer() : Window(QStringLiteral("Transfer from Estimating")) {
        Source.SetIndex(0);
        SetDefault(Button("btnOK", QStringLiteral("Transfer"), [this] { Transfer(); }));
        ExitButton("btnCancel", QStringLiteral("Cancel"));
    }

private:
    void Transfer() {
        const QString program = Source.Text();
        const QString file = ChooseFile(
            QStringLiteral("Open %1 Export File").arg(program == u"CAD" ? QStringLiteral("Cad") : program),
            QStringLiteral("Data file (e*.da?);;All files (*.*)"), EstimateFolder());
        if (!file.isEmpty()) Import(file, program);
        Close();
    }
    void Import(const QString& file, const QString& program) {
        QString problem;
        const std::optional<EstimatedJob> estimate = EstimatedJob::Read(file, problem);
        if (!estimate) {
            Message(problem);
            return;
        }
        const bool choseQuillmark = Source.Index() == 0;
        if ((estimate->Layout == EstimatedJob::Quillmark && !choseQuillmark) ||
            (estimate->Layout == EstimatedJob::Other && choseQuillmark)) {
            const QString kind =
                choseQuillmark ? QStringLiteral("Corvalane or CAD") : QStringLiteral("Quillmark");
            if (Message(
                    QStringLiteral(
                        "You selected %1. Information from %2 indicates that this is probably a %3 file.  "
                        "Do you want to attempt a %3 import?")
                        .arg(program, file, kind),
                    YesNo | QuestionIcon) != AnswerYes) {
                Message(QStringLiteral("The file import was unsuccessful."));
                return;
            }
        }
        QString number = FormatKey(estimate->Job, 6);
        frmJCNumber other(number);
        if (!other.Run()) return;
        if (!other.Job().isEmpty()) number = other.Job();
        HeldLock lock;
        if (QString reason; !lock.Take(QStringLiteral("M04S1F04"), number, {}, &reason)) {
            Message(
                QStringLiteral("Couldn't create job %1 from estimating\n%2").arg(number.trimmed(), reason));
            return;
        }
        bool replace = false;
        if (clsJCJob job; job.Read("=", number)) {
            frmJobExists question(job, *estimate);
            if (!question.Run() || question.Answer() == frmJobExists::Cancel) return;
            replace = question.Answer() == frmJobExists::Replace;
        }
        if (!estimate->Transfer(number, replace)) return;
        const QString name =
            estimate->Name.trimmed().isEmpty() ? QStringLiteral("unknown job") : estimate->Name;
        Message(QStringLiteral("Job %1, %2 has been updated with budgets from estimating.")
                    .arg(number.trimmed(), name));
    }

    QLabel* Explanation = Body().Note(QStringLiteral("Choose the source of your data"));
    Entry& Source = Body().Options(
        "rbnSource", {QStringLiteral("Quillmark"), QStringLiteral("Corvalane"), QStringLiteral("CAD")});
};

const Command budgets("mnuJCCopyBudgets", [] { OpenWindow<frmEstimateTransfer>(); });

} // namespace
