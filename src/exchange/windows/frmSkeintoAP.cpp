#include "ap/windows/PostingAccounts.h"
#include "exchange/Schedule.h"
#include "exchange/windows/OpenDocument.h"
#include "gl/GLBatch.h"
#include "gl/GLReports.h"
#include "jc/clsJCJob.h"
#include "shared/Messages.h"
#include "shared/Session.h"
#include "shared/clsControlInfo.h"
#include "shared/window/FormParts.h"
#include <QPushButton>
#include <QTabWidget>

namespace {

// The jobs of a payments document: the user chooses some, and the document goes once all are done.
class frmSkeintoAP : public Window {
public:
    frmSkeintoAP() : Window(ScheduleTitle) {
        StartPostingDate(Date, Warning);
        Next.Size(9).SetText(QString::number(ControlInfo().APNextInvoiceNumber()));
        SetDefault(Button("btnOK", QStringLiteral("OK"), [this] { Accept(); }));
        ExitButton("btnCancel", QStringLiteral("Cancel"));
    }
    void Show(const OpenedDocument& document, const ScheduledPayments& read) {
        file = document.File;
        written = document.Written;
        payments = read;
        known.clear();
        QStringList unknown;
        for (const ScheduledJob& listed : std::as_const(payments.Jobs))
            if (clsJCJob job; job.Read("=", listed.Job))
                known.append({job.Job(), job.Name()});
            else
                unknown << listed.Job.trimmed();
        Select(false);
        if (!unknown.isEmpty())
            Tell(FirstLines(QStringLiteral("These jobs of the document are not on file:"), unknown));
    }

private:
    void Select(bool all) {
        QStringList chosen;
        if (all)
            for (const auto& job : std::as_const(known)) chosen << job.Code;
        Jobs.Show(known, chosen);
    }
    void Accept() {
        const QStringList chosen = Jobs.Chosen();
        if (chosen.isEmpty()) {
            Message(QStringLiteral("You must select one or more jobs to process."));
            return;
        }
        if (Next.Number() < 1) {
            Message(QStringLiteral("Please enter the next invoice number."));
            return Next.Focus();
        }
        if (!CheckPostingDate(Date.Date(), windowTitle())) return Date.Focus();
        if (!Accounts.Accepts()) return;
        // It ended with the jobs before.
        if (QString reason; !Lock.IsHeld() && !Lock.Take(QStringLiteral("M01S2F01B"), {}, {}, &reason)) {
            Message(reason);
            return;
        }
        ScheduleRun run;
        run.Date = Date.Date();
        run.NextInvoice = int(Next.Number());
        static_cast<APAccounts&>(run) = Accounts.Chosen();
        if (!run.Process(payments, chosen)) return;
        AfterSave([&] { Finish(run, chosen); });
        ShowOutcome({{chosen.size(), "job", "updated"},
                     {run.Added.Items, "invoice", "processed", run.Added.Gross},
                     {run.CreditMemos.Items, "credit memo", "processed", run.CreditMemos.Gross}});
    }
    void Finish(const ScheduleRun& run, const QStringList& chosen) {
        if (const QString remarks = run.Remarks(); !remarks.isEmpty()) Message(remarks, ExclamationIcon);
        known.removeIf([&](const auto& job) { return chosen.contains(job.Code); });
        if (QString problem; known.isEmpty() && !FileAway(file, written, problem))
            Message(QStringLiteral(
                        "The information was imported, but its file could not be moved to \"Processed\"."
                        "\n\n") +
                    problem);
        run.PrintSummary();
        Lock.Release();
        if (run.Invoices > 0) {
            PrintJobCosts(run.Title());
            EndGLBatch(
                {.Source = "AP", .Date = run.Date, .ReportTitle = run.Title(), .Caption = windowTitle()});
        }
        if (known.isEmpty()) return Close();
        Select(false);
        Body().Tabs()->setCurrentIndex(0);
        Next.SetText(QString::number(ControlInfo().APNextInvoiceNumber()));
    }

    QString file;
    QDateTime written;
    ScheduledPayments payments;
    CodeList known; // its jobs that are on file and not done yet
    Form& Selection = Body().Page(QStringLiteral("Select Jobs"));
    QLabel* Explanation = Selection.Note(QStringLiteral("Select the jobs you want to update."));
    TwoLists Jobs{Selection, QStringLiteral("Jobs of the document"), QStringLiteral("To update")};
    QPushButton* btnAll =
        Selection.Button("btnSelectAll", QStringLiteral("&Select All"), [this] { Select(true); });
    Form& Posting = Body().Page(QStringLiteral("Posting Accounts"));
    Entry& Next = Posting.Number("fldNext", QStringLiteral("Next invoice number"));
    Entry& Date = Posting.Date("fldDate", QStringLiteral("Posting date"));
    QLabel* Warning = Posting.Warning("txtWarning");
    PostingAccounts Accounts{*this, Posting, PostingAccounts::OfInvoices};
};

const Command payments("mnuAPUpdateFromScheduling", MayOpenAnother<frmSkeintoAP>, [] {
    const QString name = QStringLiteral("FromSkein%1.xml").arg(Session().Company, 3, 10, QLatin1Char('0'));
    const std::optional<OpenedDocument> document =
        OpenDocument(QStringLiteral("Receive Information from Scheduling"), ScheduleTitle,
                     QStringLiteral("Could not open information from Scheduling"), name);
    if (!document) return;
    QString problem;
    const std::optional<ScheduledPayments> read = ScheduledPayments::Read(document->Root, problem);
    if (!read)
        AppMsgBox(problem, InformationIcon, ScheduleTitle);
    else if (IsForThisCompany(read->Company, ScheduleTitle))
        OpenWindow<frmSkeintoAP>().Show(*document, *read);
});

} // namespace
