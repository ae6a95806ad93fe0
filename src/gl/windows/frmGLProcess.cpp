#include "gl/windows/frmGLProcess.h"

#include "gl/GLArchive.h"
#include "gl/GLReports.h"
#include "gl/clsGLAccount.h"
#include "jc/clsJCDetail.h"
#include "shared/clsControlInfo.h"
#include "shared/window/MainWindow.h"
#include <QCheckBox>
#include <QPushButton>

namespace {

const QString Title = QStringLiteral("General Ledger Process Postings");

// Postings that wait for the close of the open month, by their months
QString LaterMonths() {
    const QDate open = ControlInfo().EarliestGLPostingDate();
    QStringList months;
    for (const Values& row : CompanyDatabase().Query(
             QStringLiteral(R"(SELECT min("Posting date") FROM "GL Postings" WHERE "Posting date" >= ? )"
                            R"(GROUP BY substr("Posting date", 1, 7) ORDER BY 1)"),
             {open.addMonths(1)}))
        months << MonthText(row[0].ToDate());
    if (months.isEmpty()) return {};
    return QStringLiteral("\n\nThose of %1 wait.  Close %2 first (\"Close Period\").")
        .arg(months.join(QStringLiteral(", ")), MonthText(open));
}

bool HasWork() {
    ControlInfo().Read();
    if (!IsGLOpenMonthValid()) {
        AppMsgBox(
            QStringLiteral("The current posting month and year in Control Information is invalid.  Please "
                           "re-enter those fields before processing."),
            OKOnly, Title);
        return false;
    }
    if (!clsGLAccount().ThisMonthsPostings(ControlInfo().CurrentlyOpenMonth(),
                                           ControlInfo().CurrentlyOpenYear())) {
        AppMsgBox(QStringLiteral("There are no outstanding postings for the current month.") + LaterMonths(),
                  OKOnly, Title);
        return false;
    }
    return CheckArchivePath();
}

} // namespace

frmGLProcess::frmGLProcess() : Window(Title) {
    Month.SetText(OpenMonthText());
    for (const auto& [code, caption] : {std::pair{"AP", "&Accounts Payable"},
                                        {"AR", "Accounts &Receivable"},
                                        {"PR", "&Payroll"},
                                        {"GJ", "&General Journal"}}) {
        auto* chosen = new QCheckBox(&SourceFrame);
        chosen->setObjectName(QStringLiteral("chk") + QString::fromLatin1(code));
        SourceFrame.Add(chosen, QString::fromLatin1(caption));
        sources.push_back({code, chosen});
    }
    btnProcess = Button("btnProcess", QStringLiteral("Process"), [this] { Process(); });
    SetDefault(btnProcess);
    ExitButton("btnCancel", QStringLiteral("Cancel"));
    CountPostings();
}

int frmGLProcess::Source::Processed() const {
    return Chosen->isChecked() ? Count : 0;
}

void frmGLProcess::CountPostings() {
    const GLWaitingPostings waiting = CountGLPostings();
    const int counts[] = {waiting.AP, waiting.AR, waiting.PR, waiting.GJ};
    const QString month = Month.Text().left(3);
    for (size_t i = 0; i < sources.size(); ++i) {
        const int count = sources[i].Count = counts[i];
        sources[i].Chosen->setChecked(count > 0);
        sources[i].Chosen->setEnabled(count > 0);
        sources[i].Chosen->setText(count == 0   ? QStringLiteral("No postings for %1").arg(month)
                                   : count == 1 ? QStringLiteral("1 posting for %1").arg(month)
                                                : QStringLiteral("%1 postings for %2").arg(count).arg(month));
    }
    if (waiting.Total() > 0) return;
    Message(QStringLiteral("There are no outstanding postings to be processed."));
    btnProcess->setEnabled(false);
}

void frmGLProcess::Process() {
    QStringList chosen;
    for (const Source& source : sources)
        if (source.Processed()) chosen << QString::fromLatin1(source.Code);
    if (chosen.isEmpty()) {
        Message(QStringLiteral(
            "You did not mark which postings to process.\nPlease click on the module to process or "
            "press Cancel."));
        return;
    }
    if (ControlInfo().MayChangeGLOpenMonth() &&
        AppMsgBox(
            QStringLiteral("This is your first Process Postings.  After this process you will not be able to "
                           "change your open month and year in General Ledger.  %1 will automatically change "
                           "your open month after each Close Period.  Do you want to continue?")
                .arg(ProgramTitle),
            YesNo | QuestionIcon, QStringLiteral("Process General Ledger Postings")) != AnswerYes)
        return Close();
    if (!MayProcessJournal(sources[3].Processed())) return;

    PrintPostings(
        chosen,
        QStringLiteral("%1 for the month of %2").arg(chosen.join(QStringLiteral(", ")), OpenMonthText()));
    const bool done = ProcessGLPostings(sources[0].Processed(), sources[1].Processed(),
                                        sources[2].Processed(), sources[3].Processed());
    if (!done) return Done(false);
    AfterSave([this] {
        PrintJobCosts(Title);
        Done();
        ShowStatus(QStringLiteral("General Ledger postings processed."));
    });
}

static const Command postings("mnuGLProcess", HasWork, [] { OpenWindow<frmGLProcess>(); });
