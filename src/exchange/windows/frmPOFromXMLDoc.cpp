#include "exchange/Sales.h"
#include "exchange/windows/OpenDocument.h"
#include "exchange/windows/OrderGrid.h"
#include "gl/windows/PostingCheck.h"
#include "po/POMessages.h"
#include "po/PONumbers.h"
#include "shared/Messages.h"
#include "shared/clsControlInfo.h"
#include "shared/window/Window.h"
#include <QFileInfo>
#include <QPushButton>
#include <QTabWidget>

namespace {

// The jobs of a sales document: the user chooses some, looks through their items, and takes them over.
class frmPOFromXMLDoc : public Window {
public:
    frmPOFromXMLDoc() : Window(QStringLiteral("Purchase Order: Create Jobs/POs from Sales XML Documents")) {
        RefusalTitle = POTitle;
        List.MayAdd = List.MayDelete = false;
        Name.Stretch();
        for (GridColumn* shown : {&Project, &Job}) shown->Skip().ReadOnly();
        Taken.Letters(QStringLiteral("YN")).Check([this] {
            Enable();
            return true;
        });
        Taken.OnEnter([this] { Toggle(); });
        Name.Check([this] {
            return !Name.IsBlank() || Refuse(QStringLiteral("You must provide a job description."));
        });
        Account.Check(PostingCheck(*this, Account, "%1 is not a valid Posting Account."));
        btnAll = Button("btnSelectAll", QStringLiteral("&Select All"),
                        [this] { Choose([](int) { return true; }); });
        btnNone = Button("btnClearAll", QStringLiteral("C&lear All"),
                         [this] { Choose([](int) { return false; }); });
        btnPrevious = Button("btnPrevious", QStringLiteral("Pre&vious"), [this] { Turn(-1); });
        btnNext = Button("btnNext", QStringLiteral("&Next"), [this] { Turn(1); });
        for (QPushButton* button : {btnPrevious, btnNext}) button->setProperty(Repeats, true);
        btnRefresh = Button("btnRefresh", QStringLiteral("&Refresh"), [this] {
            if (Items.Finish()) Items.Sort();
        });
        btnProcess =
            Button("btnProcess", QStringLiteral("&Process"), [this] { InReview() ? Process() : Review(); });
        btnCancel = Button("btnCancel", QStringLiteral("&Cancel"),
                           [this] { InReview() ? ShowList() : Choose([](int) { return false; }); });
        ExitButton("btnExit", QStringLiteral("&Exit"));
        SetDefault(btnProcess);
    }
    void Show(const OpenedDocument& opened, const SalesDocument& read) {
        document = opened.File;
        written = opened.Written;
        DocumentName->setText(QStringLiteral("XML File: ") + document);
        left = read.Jobs;
        QList<QStringList> rows;
        for (const SalesJob& job : std::as_const(left))
            rows.append(
                {QStringLiteral("No"), job.Project, job.Job, job.Name, PercentageText(job.TaxRate, 4), {}});
        List.SetRows(rows);
        ShowList();
    }

private:
    bool InReview() const { return !chosen.isEmpty(); }
    bool IsTaken(int row) const { return List.TextOf(row, Taken).startsWith(u'Y'); }
    void Choose(const std::function<bool(int)>& isTaken) {
        for (int row = 0; row < List.RowCount(); ++row) {
            const bool taken = isTaken(row);
            List.WithRow(row, [&] { Taken.SetText(taken ? QStringLiteral("Yes") : QStringLiteral("No")); });
        }
        Enable();
    }
    void Toggle() {
        Choose([this](int row) { return IsTaken(row) != (row == List.CurrentRow()); });
    }
    void Enable() {
        const bool review = InReview();
        for (QPushButton* button : {btnAll, btnNone}) button->setVisible(!review);
        for (QPushButton* button : {btnPrevious, btnNext, btnRefresh}) button->setVisible(review);
        btnPrevious->setEnabled(at > 0);
        btnNext->setEnabled(at + 1 < chosen.size());
        SetFirst(btnNext->isEnabled() ? btnNext : btnProcess); // all jobs are reviewed first
        Body().Tabs()->setTabEnabled(0, !review);
        Body().Tabs()->setTabEnabled(1, review);
        Body().Tabs()->setCurrentIndex(review ? 1 : 0);
    }
    void ShowList() {
        chosen.clear();
        at = 0;
        Items.Clear();
        Enable();
    }

    void Review() {
        if (!List.CommitRow()) return;
        QList<SalesJob> taken;
        places.clear();
        for (int row = 0; row < List.RowCount(); ++row) {
            if (!IsTaken(row)) continue;
            SalesJob& job = left[row];
            job.Name = List.TextOf(row, Name);
            job.TaxRate = TextToDouble(List.TextOf(row, Rate));
            job.WIPAccount = int(DigitsToNumber(List.TextOf(row, Account)));
            if (!job.WIPAccount) {
                Refuse(QStringLiteral("All selected jobs require a WIP Account Number."));
                return List.GoTo(Account, row);
            }
            job.ShowAmounts();
            taken << job;
            places << row;
        }
        if (taken.isEmpty()) {
            Refuse(QStringLiteral("There is no information to import."), ExclamationIcon);
            return;
        }
        chosen = taken;
        at = 0;
        ShowItems();
    }
    void ShowItems() {
        SalesJob& job = chosen[at];
        JobName->setText(QStringLiteral("Project: %1     Job: %2  %3")
                             .arg(job.Project.trimmed(), job.Job.trimmed(), job.Name));
        Items.Show(job.Items);
        Enable();
    }
    bool Accepts(qsizetype job) {
        const QString problem = GroupProblem(chosen[job].Items);
        if (problem.isEmpty()) return true;
        if (at != job) {
            at = job;
            ShowItems();
        }
        return Refuse(problem, ExclamationIcon);
    }
    void Turn(int step) {
        if (!Items.Finish() || !Accepts(at)) return;
        at += step;
        ShowItems();
    }
    void Process() {
        if (!Items.Finish()) return;
        for (int i = 0; i < chosen.size(); ++i)
            if (!Accepts(i)) return;
        QStringList orders;
        if (!TakeOver(chosen, orders)) return;
        QList<QStringList> rows = List.Rows();
        for (auto done = places.crbegin(); done != places.crend(); ++done) {
            left.removeAt(*done);
            rows.removeAt(*done);
        }
        List.SetRows(rows);
        ShowList();
        ShowStatus(
            orders.isEmpty()
                ? QStringLiteral("No purchase orders were created.")
                : QStringLiteral("Purchase orders created: %1").arg(orders.join(QStringLiteral(", "))));
        if (left.isEmpty()) AfterSave([this] { Finish(); });
    }
    // The document goes once all its jobs are done.
    void Finish() {
        if (QString problem; !FileAway(document, written, problem))
            Tell(QStringLiteral("The document was imported, but could not be moved to \"Processed\".\n\n") +
                 problem);
        ControlInfo().Update([this](clsControlInfo& information) {
            if (information.XMLFilesLocation().isEmpty())
                information.XMLFilesLocation = QFileInfo(document).absolutePath();
        });
        Close();
    }

    QString document;
    QDateTime written;
    QList<SalesJob> left, chosen;
    QList<int> places; // of the chosen ones in the list
    qsizetype at = 0;  // the one shown
    QLabel* DocumentName = Body().Note({});
    EntryGrid& List = Body().Page(QStringLiteral("Jobs")).Grid("gridJobs", 14);
    GridColumn& Taken = List.YesOrNo(QStringLiteral("Take"));
    GridColumn& Project = List.Code(QStringLiteral("Project"));
    GridColumn& Job = List.Code(QStringLiteral("Job"));
    GridColumn& Name = List.Text(QStringLiteral("Description"));
    GridColumn& Rate = List.Percent(QStringLiteral("Tax Rate"), nullptr, -999.99, 999.99, 4);
    GridColumn& Account = List.Account(QStringLiteral("WIP Acct."));
    Form& ItemPage = Body().Page(QStringLiteral("Items"));
    QLabel* JobName = ItemPage.Note({});
    OrderGrid Items{ItemPage};
    QPushButton *btnAll, *btnNone, *btnPrevious, *btnNext, *btnRefresh, *btnProcess, *btnCancel;
};

const Command sales("mnuPOFromXML", MayOpenAnother<frmPOFromXMLDoc>, [] {
    ControlInfo().Read();
    if (PONumberingNow() == PONumbering::Typed) {
        AppMsgBox(QStringLiteral(
                      "Your Control Information is set for PO Manual Numbering.\nIt must be set to Auto in "
                      "order to use this program."),
                  InformationIcon, POTitle);
        return;
    }
    const std::optional<OpenedDocument> document =
        OpenDocument(QStringLiteral("Receive Information from Sales XML Docs."), POTitle,
                     QStringLiteral("Could not open XML source file."));
    if (!document) return;
    const SalesDocument read = SalesDocument::Read(document->Root);
    if (!read.Damaged.isEmpty())
        AppMsgBox(FirstLines(QStringLiteral("These were left out:"), read.Damaged), ExclamationIcon, POTitle);
    if (read.Jobs.isEmpty())
        AppMsgBox(QStringLiteral("This import file contains no information to process."), InformationIcon,
                  POTitle);
    else if (IsForThisCompany(read.Company, POTitle))
        OpenWindow<frmPOFromXMLDoc>().Show(*document, read);
});

} // namespace
